// The abstract points of one commit.
//
// Such a point lives in the record of one of its technical points. It gets its number when the
// first one is written, and another one when that moves to another point. Everybody who knows the
// old number follows; references that a program has kept find the new one here when they are
// written.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <unordered_map>

#include "object_layer/core/object.h"
#include "object_layer/core/unit_of_work.h"

namespace ODM {

class KV7StorageC;

/// The new point that a position refers to; null for one that has a number.
AbstractPointC* newPointOf(const TechnicalPointC& position);

/// The mappers find it in their storage as long as it lives.
class AbstractPointsC {
public:
  /// The objects of the unit refer to the points by their present numbers, also when those change
  /// meanwhile.
  AbstractPointsC(KV7StorageC& storage, UnitOfWorkC& unit);
  ~AbstractPointsC();
  AbstractPointsC(const AbstractPointsC&) = delete;
  AbstractPointsC& operator=(const AbstractPointsC&) = delete;

  /// Whether only changed positions refer to a new point that has no number yet: then it gets a
  /// record of its own. A new position that waits will bring it along. ERR_Parent_Without_Child
  /// when there are none.
  bool isAlone(const AbstractPointC& point);
  /// A point has another number from now on.
  void renumber(std::uint32_t from, std::uint32_t to);

private:
  void follow(d_ObjectC& object) const;
  void listNaming(const d_TransactionC& transaction);

  KV7StorageC& storage_;
  UnitOfWorkC& unit_;
  /// Objects and images that name points, by the number that they name; made when it is needed.
  std::unordered_multimap<std::uint32_t, d_ObjectC*> naming_;
  std::size_t listed_ = 0;  // how many objects of the transaction have been looked at
  /// New points to which positions refer, and whether one of these is new; made when it is needed.
  std::map<const AbstractPointC*, bool> named_;
};

}  // namespace ODM
