// What an operation changes, written down behind the last page of the file before it is put in its
// places. Closing the file removes it.
//
// There are eight places of 32,768 bytes. The first begins at the first multiple of 262,144 at or
// behind the end of the last page. The list of the operation with update count u stands in place
// u mod 8; what does not fit goes on behind the eighth place.
//
//   0    8 bytes: "SJ list" and a line feed
//   8    u64 checksum of the whole list, computed with this field 0
//   16   u32 number of pages n, u32 0
//   24   the header, 496 bytes; it begins with u
//   520  n times u32 page number
//   ...  from the next multiple of 1,024 on: the n pages
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/file.h"
#include "record_engine/header.h"
#include "record_engine/page.h"

namespace surveyjob::engine {

constexpr std::uint32_t listPlaces = 8;
constexpr std::uint64_t listPlaceSize = 32'768;

struct ChangeList {
  Header header;
  std::vector<std::uint8_t> bytes;

  std::uint32_t count() const { return header[Header::updateCount]; }
  std::size_t size() const;  // number of pages
  std::uint32_t page(std::size_t i) const;
  const std::uint8_t* image(std::size_t i) const;

  /// Takes the header from the bytes. False when these can't be a list, whatever their checksum.
  bool accept();
};

std::uint64_t checksum(const std::vector<std::uint8_t>& bytes);
/// The list of an operation, ready to be written.
void composeList(const Header& header, const std::vector<Page*>& pages,
                 std::vector<std::uint8_t>& bytes);
/// Where the list of this update count begins.
std::uint64_t listPlace(std::uint32_t pageCount, std::uint32_t updateCount);
/// Where the rest of a long list stands.
std::uint64_t longListPlace(std::uint32_t pageCount);
/// Whether a list of this update count has been begun in its place.
bool hasList(const platform::File& file, std::uint32_t pageCount, std::uint32_t updateCount);
/// False if there is no whole list of this update count. Raises Failure when the disk does not
/// tell.
bool readList(const platform::File& file, std::uint32_t pageCount, std::uint32_t updateCount,
              ChangeList& list);
/// Sees to it that no list begins at this place, also when the disk is full. The caller flushes.
bool strikeOut(platform::File& file, std::uint64_t place);

/// What several lists have to put in place.
struct NewestImages {
  std::vector<ChangeList> lists;                       // the newest first
  std::map<std::uint32_t, const std::uint8_t*> pages;  // number and newest image

  bool empty() const { return lists.empty(); }
  const Header& header() const { return lists.front().header; }
  void add(ChangeList&& older);  // than the lists that are there
  const std::uint8_t* find(std::uint32_t page) const;
};

/// What the newest of these lists, and those directly before it, have to put in place.
NewestImages newestOf(std::vector<ChangeList>& lists);
/// The newest list that is not older than the header in the file, and those directly before it.
NewestImages readLists(const platform::File& file, const Header& inFile);

}  // namespace surveyjob::engine
