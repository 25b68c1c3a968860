// What the classes do differently when their records are added, found, read, changed and deleted:
// one row for each class, beside that of schema/record_class.h. All the rest is the same for all.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "storage_library/records/filters.h"

namespace surveyjob::storage {

/// The checks before a write. The first one that fails decides about the status.
enum class Check : std::uint8_t {
  number,      // add: no other record has the number. Update: there is a record of the number
  duplicates,  // no other record has what must be unique
  references   // every record that this one names exists
};
using Checks = std::array<Check, 3>;

/// Who is asked for a key-reservation record of the class.
enum class Reservation : std::uint8_t { none, reads, all };

struct RecordRules {
  KV7_RECTYPE id = {};
  Checks add = {Check::number, Check::duplicates, Check::references};
  Checks update = {Check::number, Check::duplicates, Check::references};
  Reservation reservation = Reservation::none;
  /// duplicateKey when another record has what must be unique in this one.
  Status (*checkDuplicates)(Job& job, const RecordClass& row, void* structure,
                            bool isNew) = nullptr;
  /// Of the modification time in the structure, for classes that are found by name and time.
  std::size_t timeOffset = 0;
  const FilterRules* filter = nullptr;
  /// A search by number that finds none delivers the neighbour, unless it was for an equal one.
  bool findsNeighbours = false;
};

const RecordRules& recordRules(KV7_RECTYPE id);
/// The modification time in a structure whose class has an offset for it.
double modificationTime(KV7_RECTYPE id, const void* structure);

inline bool isCodeList(const RecordClass& row) {
  return row.file == codeListFile;
}
inline bool isCoordinateSystem(const RecordClass& row) {
  return row.file == coordinateSystemFile;
}

/// Runs an exported call on the job, or the coordinate systems, that a class belongs to.
template <class Body>
short onJobOf(const RecordClass& row, short handle, Body&& body) noexcept {
  return isCoordinateSystem(row) ? onCoordinateSystems(handle, body) : onJob(handle, body);
}

}  // namespace surveyjob::storage
