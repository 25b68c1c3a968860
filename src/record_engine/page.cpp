#include "record_engine/page.h"

#include <cstring>

#include "record_engine/keys.h"

namespace surveyjob::engine {

void Page::setCount(int count) {
  count_ = count;
  store(bytes + 14, static_cast<std::int16_t>(count));
  store(bytes + 16, static_cast<std::int16_t>(free()));
}

void Page::clear(std::uint16_t level) {
  std::memset(bytes, 0, sizeof bytes);
  setNext(noPage);
  setPrevious(noPage);
  store(bytes + 12, level);
  starts_[0] = entriesAt;
  setCount(0);
}

void Page::insert(int at, const std::uint8_t* entry) {
  const int size = entry[0] + 1;
  std::uint8_t* place = bytes + starts_[at];
  std::memmove(place + size, place, static_cast<std::size_t>(starts_[count_] - starts_[at]));
  std::memcpy(place, entry, static_cast<std::size_t>(size));
  for (int i = count_; i >= at; --i) {
    starts_[i + 1] = static_cast<std::uint16_t>(starts_[i] + size);
  }
  setCount(count_ + 1);
}

void Page::erase(int at) {
  const int size = entry(at).size();
  const int end = starts_[count_];
  std::uint8_t* place = bytes + starts_[at];
  std::memmove(place, place + size, static_cast<std::size_t>(end - starts_[at + 1]));
  std::memset(bytes + end - size, 0, static_cast<std::size_t>(size));
  for (int i = at + 1; i < count_; ++i) {
    starts_[i] = static_cast<std::uint16_t>(starts_[i + 1] - size);
  }
  setCount(count_ - 1);
}

void Page::moveTail(int at, Page& to) {
  const int begin = starts_[at];
  const int length = starts_[count_] - begin;
  const int target = to.starts_[to.count_];
  std::memcpy(to.bytes + target, bytes + begin, static_cast<std::size_t>(length));
  std::memset(bytes + begin, 0, static_cast<std::size_t>(length));
  for (int i = at; i <= count_; ++i) {
    to.starts_[to.count_ + i - at] = static_cast<std::uint16_t>(starts_[i] - begin + target);
  }
  to.setCount(to.count_ + count_ - at);
  setCount(at);
}

bool Page::accept(const KeyRules& rules) {
  const int count = load<std::int16_t>(bytes + 14);
  const std::uint16_t level = this->level();
  if (count < 0 || count > 143 || level == freeLevel) {
    return false;
  }
  int at = entriesAt;
  for (int i = 0; i < count; ++i) {
    starts_[i] = static_cast<std::uint16_t>(at);
    const int size = bytes[at] + 1;
    if (size < 7 || at + size > static_cast<int>(pageSize)) {
      return false;
    }
    const int index = bytes[at + 1];
    const int behindKey = level == 0 ? 0 : 4;
    if (index < 1 || index > indexCount || size < 7 + behindKey) {
      return false;
    }
    const auto available = static_cast<std::size_t>(size - 7 - behindKey);
    const int key = rules.length(index, bytes + at + 7, available);
    if (key < 0 || (level != 0 && key != static_cast<int>(available))) {
      return false;
    }
    at += size;
  }
  starts_[count] = static_cast<std::uint16_t>(at);
  count_ = count;
  return load<std::int16_t>(bytes + 16) == free();
}

void Page::restore(const std::uint8_t* before) {
  count_ = load<std::int16_t>(before + 14);
  int at = entriesAt;
  for (int i = 0; i < count_; ++i) {
    starts_[i] = static_cast<std::uint16_t>(at);
    at += before[at] + 1;
  }
  starts_[count_] = static_cast<std::uint16_t>(at);
  std::memcpy(bytes, before, used());
  std::memset(bytes + used(), 0, sizeof bytes - used());
}

}  // namespace surveyjob::engine
