/*
 * Builds, places, checks and reads back the lists that hold an operation's header and changed
 * pages. composeList lays a list out in one buffer; readList looks for it by update count and
 * takes it only when beginning, length, checksum and page numbers agree. readLists and newestOf
 * join lists of consecutive counts, newest first, into a NewestImages, whose map points into the
 * buffers of the lists it owns. While reading lists, a file that ends too early just has none, but
 * a disk that fails raises Failure.
 */
#include "record_engine/change_list.h"

#include <algorithm>
#include <cstring>
#include <type_traits>

#include "record_engine/bytes.h"
#include "record_engine/failure.h"

namespace surveyjob::engine {
namespace {

using platform::FileError;

constexpr char mark[9] = "SJ list\n";
constexpr std::size_t headerAt = 24;
constexpr std::size_t numbersAt = headerAt + Header::size;

// Rounds the end of the page numbers up to a whole page. With numbers from byte 520 on, 126 pages
// end exactly at 1,024, while 127 end at 1,028 and move the images to 2,048.
constexpr std::size_t imagesAt(std::size_t pages) {
  return (numbersAt + pages * 4 + pageSize - 1) / pageSize * pageSize;
}

// Pages that end at 262,144 have their first place right there; one page more moves it to 524,288.
// Between two such steps the file can grow without its places moving.
std::uint64_t firstPlace(std::uint32_t pageCount) {
  constexpr std::uint64_t unit = listPlaces * listPlaceSize;
  return (pageOffset(pageCount) + unit - 1) / unit * unit;
}

// Whether the file has what was read. A list that the disk fails to read is not missing: without it
// the file would lose what was safe.
bool isThere(FileError error) {
  require(error == FileError::none || error == FileError::shortRead, Status::pageFailed);
  return error == FileError::none;
}

}  // namespace

// Four sums side by side, so that the processor need not wait for each multiplication.
std::uint64_t checksum(const std::vector<std::uint8_t>& bytes) {
  // Each round takes 32 bytes, so the size must be a multiple of 32, as it is for lists and joint
  // entries. Multiplying by an odd number and folding in the shifted half can both be undone, so a
  // change within a single word always changes the result.
  std::uint64_t sums[4] = {1, 2, 3, 4};
  for (std::size_t i = 0; i < bytes.size(); i += 32) {
    for (std::size_t lane = 0; lane < 4; ++lane) {
      const auto word = load<std::uint64_t>(bytes.data() + i + lane * 8);
      sums[lane] = (sums[lane] ^ word) * 0x9E3779B97F4A7C15;
      sums[lane] ^= sums[lane] >> 32;
    }
  }
  std::uint64_t result = bytes.size();
  for (const std::uint64_t sum : sums) {
    result = (result ^ sum) * 0xD6E8FEB86659FD93;
    result ^= result >> 29;
  }
  return result;
}

namespace {

// Whether these first bytes begin the list of this update count.
bool begins(const std::uint8_t* bytes, std::uint32_t updateCount) {
  return std::memcmp(bytes, mark, 8) == 0 && load<std::uint32_t>(bytes + headerAt) == updateCount;
}

}  // namespace

std::size_t ChangeList::size() const {
  return load<std::uint32_t>(bytes.data() + 16);
}

std::uint32_t ChangeList::page(std::size_t i) const {
  return load<std::uint32_t>(bytes.data() + numbersAt + i * 4);
}

const std::uint8_t* ChangeList::image(std::size_t i) const {
  return bytes.data() + imagesAt(size()) + i * pageSize;
}

bool ChangeList::accept() {
  if (bytes.size() < numbersAt) {
    return false;
  }
  std::memcpy(header.bytes, bytes.data() + headerAt, Header::size);
  const std::size_t pages = size();
  // The length must be exact before page() may trust the count: 3 pages take 1,024 bytes of head
  // and 3,072 of images, 4,096 in all.
  if (!header.accept() || bytes.size() != imagesAt(pages) + pages * pageSize) {
    return false;
  }
  const std::uint32_t end = std::min(header[Header::nextFreshPage], header[Header::pageCount]);
  for (std::size_t i = 0; i < pages; ++i) {
    if (page(i) >= end) {
      return false;
    }
  }
  return true;
}

void composeList(const Header& header, const std::vector<Page*>& pages,
                 std::vector<std::uint8_t>& bytes) {
  const std::size_t images = imagesAt(pages.size());
  bytes.resize(images + pages.size() * pageSize);
  // The buffer may still hold an earlier list, and resize clears only what it adds. Zeros are
  // needed in the checksum field, which is summed as 0, and in the gap before the images.
  std::memset(bytes.data(), 0, images);
  std::memcpy(bytes.data(), mark, 8);
  store(bytes.data() + 16, static_cast<std::uint32_t>(pages.size()));
  std::memcpy(bytes.data() + headerAt, header.bytes, Header::size);
  for (std::size_t i = 0; i < pages.size(); ++i) {
    store(bytes.data() + numbersAt + i * 4, pages[i]->number);
    std::memcpy(bytes.data() + images + i * pageSize, pages[i]->bytes, pageSize);
  }
  store(bytes.data() + 8, checksum(bytes));
}

// Update count 13 goes to place 5, which is 163,840 bytes behind the first. Eight operations later
// the same place is used again.
std::uint64_t listPlace(std::uint32_t pageCount, std::uint32_t updateCount) {
  return firstPlace(pageCount) + updateCount % listPlaces * listPlaceSize;
}

// The rest of every long list stands here, whatever its update count, so a later one overwrites
// that of an earlier one, whose checksum then no longer fits.
std::uint64_t longListPlace(std::uint32_t pageCount) {
  return firstPlace(pageCount) + listPlaces * listPlaceSize;
}

// Looks at the mark and the count only, so a torn list counts as well. A failed read means no
// here, where readList would raise.
bool hasList(const platform::File& file, std::uint32_t pageCount, std::uint32_t updateCount) {
  std::uint8_t begin[headerAt + 4];
  return file.read(listPlace(pageCount, updateCount), begin, sizeof begin) == FileError::none &&
         begins(begin, updateCount);
}

bool readList(const platform::File& file, std::uint32_t pageCount, std::uint32_t updateCount,
              ChangeList& list) {
  const std::uint64_t place = listPlace(pageCount, updateCount);
  std::uint8_t begin[numbersAt];
  if (!isThere(file.read(place, begin, sizeof begin)) || !begins(begin, updateCount)) {
    return false;
  }
  std::memcpy(list.header.bytes, begin + headerAt, Header::size);
  const auto pages = load<std::uint32_t>(begin + 16);
  const std::uint64_t length = imagesAt(pages) + std::uint64_t{pages} * pageSize;
  // 31 pages fill a place exactly, with 1,024 + 31,744 bytes; with 32 pages the last 1,024 bytes
  // stand in the long place. The length is compared with the file's size before the buffer is
  // made, so that a damaged count can't ask for gigabytes.
  const std::uint64_t first = std::min(length, listPlaceSize);
  std::uint64_t fileSize = 0;
  // A list that belongs here has grown the file before; its pages end before the places.
  if (!list.header.accept() ||
      firstPlace(list.header[Header::pageCount]) != firstPlace(pageCount) ||
      !isThere(file.size(fileSize)) || length > fileSize) {
    return false;
  }
  list.bytes.resize(length);
  if (!isThere(file.read(place, list.bytes.data(), first)) ||
      (length > first &&
       !isThere(file.read(longListPlace(pageCount), list.bytes.data() + first, length - first)))) {
    return false;
  }
  const auto sum = load<std::uint64_t>(list.bytes.data() + 8);
  // The sum was computed with this field 0, so it has to be cleared before the comparison.
  store<std::uint64_t>(list.bytes.data() + 8, 0);
  return sum == checksum(list.bytes) && list.accept();
}

bool strikeOut(platform::File& file, std::uint64_t place) {
  const std::uint8_t zeros[headerAt] = {};
  std::uint8_t begin[headerAt] = {};
  std::uint64_t size = 0;
  if (file.size(size) != FileError::none) {
    return false;
  }
  // Zeros go no further than the file reaches, so striking out never makes it grow. At or behind
  // its end the length is 0 and there is nothing to strike.
  const auto length = std::min<std::uint64_t>(sizeof zeros, size - std::min(place, size));
  // A full disk may not even take zeros where nothing was written yet.
  return length == 0 || file.write(place, zeros, length) == FileError::none ||
         (file.read(place, begin, length) == FileError::none && std::ranges::equal(begin, zeros));
}

void NewestImages::add(ChangeList&& older) {
  // The vector may move its lists, but never the images.
  static_assert(std::is_nothrow_move_constructible_v<ChangeList>);
  const ChangeList& list = lists.emplace_back(std::move(older));
  // try_emplace leaves a page that is already there alone. As lists come newest first, the newest
  // image of each page wins.
  for (std::size_t i = 0; i < list.size(); ++i) {
    pages.try_emplace(list.page(i), list.image(i));
  }
}

const std::uint8_t* NewestImages::find(std::uint32_t page) const {
  const auto found = pages.find(page);
  return found != pages.end() ? found->second : nullptr;
}

// Newest list last. What other operations have done between two lists is in the file.
NewestImages newestOf(std::vector<ChangeList>& lists) {
  NewestImages images;
  // Takes lists from the back as long as each directly precedes the one before. Of counts 4, 6 and
  // 7 it takes 7 and 6; 4 stays in the vector, because 5 is missing.
  while (!lists.empty() &&
         (images.empty() || countAfter(lists.back().count()) == images.lists.back().count())) {
    images.add(std::move(lists.back()));
    lists.pop_back();
  }
  return images;
}

// Works in two passes: the first finds the newest whole list among the eight places, the second
// walks back from it by update count. Nothing is returned when the first finds none.
NewestImages readLists(const platform::File& file, const Header& inFile) {
  const std::uint32_t pageCount = inFile[Header::pageCount];
  const std::uint32_t inPlace = inFile[Header::updateCount];
  std::uint32_t newest = 0;
  for (std::uint32_t place = 0; place < listPlaces; ++place) {
    std::uint8_t begin[headerAt + 4];
    if (!isThere(file.read(listPlace(pageCount, place), begin, sizeof begin))) {
      continue;
    }
    const auto count = load<std::uint32_t>(begin + headerAt);
    ChangeList list;
    // A count must belong to the place where it stands and be no older than the header in the
    // file. The cheap tests come first, so that only a list newer than the best so far is read
    // whole.
    if (count != 0 && count % listPlaces == place && !isAfter(inPlace, count) &&
        (newest == 0 || isAfter(count, newest)) && readList(file, pageCount, count, list)) {
      newest = count;
    }
  }
  NewestImages images;
  // Goes back one count at a time, also below the one in the file, until a list is missing or all
  // eight are taken. Count 0 stands for no list and ends it at once.
  for (std::uint32_t count = newest; images.lists.size() < listPlaces; --count) {
    ChangeList list;
    if (count == 0 || !readList(file, pageCount, count, list)) {
      break;
    }
    images.add(std::move(list));
  }
  return images;
}

}  // namespace surveyjob::engine
