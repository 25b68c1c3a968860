// A walk over what a search on the map finds.
//
// The library's search only goes forwards, and all copies of an iterator share it. So the walk
// keeps the numbers that it was given: steps back, the last record and copies come from there. The
// library ends the search when it begins others and the last copy is gone.
//
// A few records that a filter leaves, found in the order of another index, are walked in the same
// way.
#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "storage_binding/stored_class.h"

namespace ODM {

class MapWalkC {
public:
  MapWalkC() = default;
  /// Over these records, in place of a search, from behind so many of them on.
  explicit MapWalkC(std::vector<std::uint32_t> numbers, std::size_t next = 0)
      : found_(std::make_shared<FoundT>(FoundT{std::move(numbers), {}, true})), next_(next) {}

  /// As KV7RecordIteratorC::read, through the filter that the library has just now.
  short read(const StoredClassT& stored, short handle, KV7_SEQUENCE sequence, RecordPtr& record);

private:
  struct FoundT {
    std::vector<std::uint32_t> numbers;
    KV7_ITERATORSTATE search;
    bool isComplete = false;
  };

  static constexpr std::size_t behindAll = SIZE_MAX;

  short begin(const StoredClassT& stored, short handle);
  short findNext(const StoredClassT& stored, short handle, RecordPtr& record);
  short readForwards(const StoredClassT& stored, short handle, std::size_t next, RecordPtr& record);
  short readBackwards(const StoredClassT& stored, short handle, std::size_t before,
                      RecordPtr& record);

  std::shared_ptr<FoundT> found_;  // null until the search begins
  std::size_t next_ = 0;  // behind the current one in the list; behindAll until the end is known
};

}  // namespace ODM
