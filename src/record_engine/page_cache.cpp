#include "record_engine/page_cache.h"

#include <sys/mman.h>
#include <unistd.h>

#include <new>

#include "record_engine/pages.h"

namespace surveyjob::engine {

std::uint32_t PageCache::defaultSize() {
  // What the system tells is less than what is built in: it keeps some to itself.
  constexpr std::int64_t enough = std::int64_t{7} << 29;  // 3.5 GB
  const std::int64_t memory = std::int64_t{::sysconf(_SC_PHYS_PAGES)} * ::sysconf(_SC_PAGESIZE);
  return memory >= enough ? 131'072 : 65'536;
}

PageCache& PageCache::instance() {
  // Never destroyed: a record file may be closed by a static object's destructor.
  static PageCache* cache = new PageCache;
  return *cache;
}

PageCache::PageCache() {
  ring_.newer = ring_.older = &ring_;
}

void PageCache::list(Page* page) {
  page->listed = clock_;
  page->older = ring_.older;
  page->newer = &ring_;
  ring_.older->newer = page;
  ring_.older = page;
  ++listed_;
}

void PageCache::unlist(Page* page) {
  page->older->newer = page->newer;
  page->newer->older = page->older;
  page->older = page->newer = nullptr;
  --listed_;
}

bool PageCache::takeOldest() {
  for (std::size_t i = listed_; i != 0; --i) {
    Page* page = ring_.newer;
    // The operation that has read a page uses it several times: that counts once.
    if (page->lastUse > page->listed + heldUses) {
      unlist(page);
      list(page);
    } else if (page->lastUse + heldUses < clock_) {
      page->owner->forget(*page);
      return true;
    } else {
      break;
    }
  }
  return false;
}

Page* PageCache::acquire() {
  while (listed_ >= size && takeOldest()) {
  }
  Page* page = unused_;
  if (page) {
    unused_ = page->older;
    page->older = nullptr;
  } else {
    page = makePage();
  }
  ++inUse_;
  return page;
}

Page* PageCache::makePage() {
  if (made_ == pagesInBlock) {
    blocks_.push_back(std::make_unique_for_overwrite<Block>());
    (void)::madvise(blocks_.back().get(), blockSize, MADV_HUGEPAGE);
    made_ = 0;
  }
  return new (blocks_.back()->bytes + made_++ * sizeof(Page)) Page;
}

void PageCache::release(Page* page) {
  if (page->older) {
    unlist(page);
  }
  page->owner = nullptr;
  page->dirty = false;
  page->savepoint = 0;
  page->older = unused_;
  unused_ = page;
  --inUse_;
}

void PageCache::freeMemory() {
  if (inUse_ == 0) {
    unused_ = nullptr;
    blocks_.clear();
    made_ = pagesInBlock;
  }
}

}  // namespace surveyjob::engine
