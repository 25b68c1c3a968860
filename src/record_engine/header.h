// The header: the first 496 bytes of a record file.
//
//   0    u32 updateCount      counts the operations; never 0
//   8    u32 formatWord       from the creation variant
//   12   u32 treeRoot         28 u32 treeHeight    of tree 0
//   36   u32 nextFreshPage    44 u32 nextSerial    52 u32 pageCount    60 i32 freePageHead
//   64   u32 freedCount       68 u32 recordCount   72 u32 customLength
//   92   243 bytes customBlock
//   335  u8 keyType of index 0 to 21
//   364  u8 tree of index 1 to 20
//   386  u8 height of tree 1 to 20
//   408  u32 root of tree 1 to 20, 0: there is no such tree
//   488  i32 -1, i32 -1
//
// Eight words hold the letters V A L I D A T 1. What is not listed is 0.
//
// The rest of the first 1,024 bytes: 497 to 657 the user slots, 658 to 818 the readers' bytes, 819
// the header's byte; these are only locked, never written. 1010 u16: 13,245 while a writer at
// security level 4 is at work.
#pragma once

#include <cstddef>
#include <cstdint>

namespace surveyjob::engine {

constexpr std::size_t pageSize = 1024;
constexpr int indexCount = 20;
constexpr int freedIndex = 18;
constexpr int recordIndex = 19;
constexpr int lockIndex = 20;

constexpr std::uint64_t userSlotBytes = 497;
constexpr std::uint64_t readerBytes = 658;
constexpr std::uint64_t headerByte = 819;
constexpr int userSlots = 161;
constexpr std::uint64_t markerOffset = 1010;
constexpr std::uint16_t markerValue = 13245;

/// Where page n begins.
constexpr std::uint64_t pageOffset(std::uint64_t page) {
  return (page + 1) * pageSize;
}

class Header {
public:
  static constexpr std::size_t size = 496;
  static constexpr std::size_t customCapacity = 243;

  enum Word : std::uint16_t {
    updateCount = 0,
    formatWord = 8,
    nextFreshPage = 36,
    nextSerial = 44,
    pageCount = 52,
    freePageHead = 60,
    freedCount = 64,
    recordCount = 68,
  };

  /// That of a new file without pages, with the root of tree 0 on page 0.
  static Header ofNewFile(int variant);

  std::uint32_t operator[](Word word) const;
  void set(Word word, std::uint32_t value);

  int keyType(int index) const { return bytes[335 + index] & 31; }
  void setKeyType(int index, int type) { bytes[335 + index] = static_cast<std::uint8_t>(type); }

  int treeOf(int index) const { return bytes[363 + index]; }
  void setTreeOf(int index, int tree) { bytes[363 + index] = static_cast<std::uint8_t>(tree); }
  std::uint32_t root(int tree) const;
  std::uint32_t height(int tree) const;
  void setTree(int tree, std::uint32_t root, std::uint32_t height);

  const std::uint8_t* customBlock() const { return bytes + 92; }
  std::size_t customLength() const;
  void setCustomBlock(const void* data, std::size_t length);

  /// Checks the letters of a header that was read, and clears what is not used.
  bool accept();
  /// Whether two headers differ in nothing but the update count.
  bool sameButForCount(const Header& other) const;
  /// The same, but the next serial may differ, too.
  bool sameButForNumbers(const Header& other) const;

  std::uint8_t bytes[size] = {};
};

/// The update count after this one.
constexpr std::uint32_t countAfter(std::uint32_t count) {
  return count + 1 != 0 ? count + 1 : 1;
}
/// Of two update counts.
constexpr bool isAfter(std::uint32_t a, std::uint32_t b) {
  return static_cast<std::int32_t>(a - b) > 0;
}

}  // namespace surveyjob::engine
