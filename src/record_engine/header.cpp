/*
 * Keeps a file header as its raw 496 bytes and reads or writes each value in place, at its fixed
 * offset, so there is no second form that could get out of step. A header comes either from
 * ofNewFile or from bytes that were read, and the latter must pass accept before its other values
 * mean anything. Accept also brings the unused bytes to fixed values, and the comparisons at the
 * end rely on plain memcmp over the whole image.
 */
#include "record_engine/header.h"

#include <cstring>

#include "record_engine/bytes.h"

namespace surveyjob::engine {
namespace {

// Each letter fills a whole 32-bit word, so the other three bytes of the word must be 0 for accept
// to agree.
constexpr struct {
  std::uint16_t offset;
  char letter;
} letters[] = {{4, 'V'},  {16, 'A'}, {20, 'L'}, {24, 'I'},
               {32, 'D'}, {40, 'A'}, {48, 'T'}, {56, '1'}};

}  // namespace

Header Header::ofNewFile(int variant) {
  Header header;
  for (auto [offset, letter] : letters) {
    store<std::uint32_t>(header.bytes + offset, static_cast<std::uint8_t>(letter));
  }
  header.set(updateCount, 1);
  header.set(formatWord, variant == 2 ? 0x01000000 : 1);
  header.setTree(0, 0, 1);
  header.set(nextSerial, 1);
  header.set(freePageHead, 0xFFFFFFFF);
  header.setKeyType(lockIndex, 2);
  std::memset(header.bytes + 488, 0xFF, 8);
  return header;
}

std::uint32_t Header::operator[](Word word) const {
  return load<std::uint32_t>(bytes + word);
}

void Header::set(Word word, std::uint32_t value) {
  store(bytes + word, value);
}

// The roots of trees 1 to 20 fill bytes 408 to 487, right up to the two closing words. Tree 0 has
// its root and height in words of their own.
std::uint32_t Header::root(int tree) const {
  return load<std::uint32_t>(bytes + (tree == 0 ? 12 : 404 + 4 * tree));
}

std::uint32_t Header::height(int tree) const {
  return tree == 0 ? load<std::uint32_t>(bytes + 28) : bytes[385 + tree];
}

void Header::setTree(int tree, std::uint32_t root, std::uint32_t height) {
  if (tree == 0) {
    store(bytes + 12, root);
    store(bytes + 28, height);
  } else {
    store(bytes + 404 + 4 * tree, root);
    bytes[385 + tree] = static_cast<std::uint8_t>(height);
  }
}

// A length beyond the capacity reads as 0, so nobody copies past the block because of a damaged
// header.
std::size_t Header::customLength() const {
  const auto length = load<std::uint32_t>(bytes + 72);
  return length <= customCapacity ? length : 0;
}

// The length must not exceed customCapacity: the key types begin at byte 335, right behind the
// block. Clearing the whole block first leaves no rest of a longer one.
void Header::setCustomBlock(const void* data, std::size_t length) {
  store(bytes + 72, static_cast<std::uint32_t>(length));
  std::memset(bytes + 92, 0, customCapacity);
  if (length != 0) {
    std::memcpy(bytes + 92, data, length);
  }
}

// Changes nothing unless all eight letters match.
bool Header::accept() {
  for (auto [offset, letter] : letters) {
    if (load<std::uint32_t>(bytes + offset) != static_cast<std::uint8_t>(letter)) {
      return false;
    }
  }
  std::memset(bytes + 76, 0, 16);
  std::memset(bytes + 357, 0, 7);
  std::memset(bytes + 384, 0, 2);
  std::memset(bytes + 406, 0, 2);
  std::memset(bytes + 488, 0xFF, 8);
  return true;
}

// Skips the first four bytes, which hold the update count.
bool Header::sameButForCount(const Header& other) const {
  return std::memcmp(bytes + 4, other.bytes + 4, size - 4) == 0;
}

// Gives a copy of the other header this one's serial, so that a difference there disappears before
// the comparison.
bool Header::sameButForNumbers(const Header& other) const {
  Header numbered = other;
  numbered.set(nextSerial, (*this)[nextSerial]);
  return sameButForCount(numbered);
}

}  // namespace surveyjob::engine
