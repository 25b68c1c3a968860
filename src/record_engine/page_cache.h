// The pages in memory, of all record files of the process. Pages that differ from their file stay
// whatever the size; of the others the longest unused go first.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

#include "record_engine/page.h"

namespace surveyjob::engine {

class PageCache {
public:
  /// 220 MB, if files are so large; half of it where the machine has less than 4 GB.
  static std::uint32_t defaultSize();

  static PageCache& instance();

  std::uint32_t size = defaultSize();

  /// A page for the caller to fill. May take another one away from its owner.
  Page* acquire();
  /// The page belongs to nobody any more.
  void release(Page* page);
  void use(Page* page) { page->lastUse = ++clock_; }
  /// Pages that may be taken away are listed; those that differ from the file are not.
  void list(Page* page);
  void unlist(Page* page);

  /// How many belong to open files.
  std::size_t inUse() const { return inUse_; }
  /// Frees the memory, unless some of it belongs to open files.
  void freeMemory();

private:
  PageCache();

  /// Whoever works on pages holds pointers to the last few that it asked for.
  static constexpr std::uint64_t heldUses = 256;

  /// The system maps one with a single fault.
  static constexpr std::size_t blockSize = std::size_t{2} << 20;
  struct alignas(blockSize) Block {
    std::byte bytes[blockSize];
  };
  static constexpr std::size_t pagesInBlock = blockSize / sizeof(Page);

  bool takeOldest();
  Page* makePage();

  Page ring_;  // listed pages between its `older` (the newest) and its `newer` (the oldest)
  Page* unused_ = nullptr;
  std::vector<std::unique_ptr<Block>> blocks_;  // with all pages
  std::size_t made_ = pagesInBlock;             // in the last block
  std::size_t listed_ = 0;
  std::size_t inUse_ = 0;
  std::uint64_t clock_ = 0;
};

}  // namespace surveyjob::engine
