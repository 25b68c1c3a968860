// The numbers of abstract points.
//
// Such a point lives in the record of one of its technical points. It gets its number when the
// first one is written, and another one when that moves to another point. Everybody who knows the
// old number follows; references that a program has kept find the new one here when they are
// written.
#pragma once

#include <cstdint>
#include <unordered_map>

#include "object_layer/core/object.h"
#include "object_layer/core/ordered_set.h"
#include "object_layer/core/unit_of_work.h"

namespace ODM {

class CommitStepsC;
class KV7StorageC;

class AbstractPointsC {
public:
  explicit AbstractPointsC(KV7StorageC& storage) : storage_(storage) {}

  /// A new point waits until the first technical point that refers to it is written.
  void addNew(AbstractPointC& point) { new_.add(&point); }
  /// Null for a reference to another one than those that wait.
  AbstractPointC* takeNew(const d_Ref_AnyC& reference);
  /// Its technical point was refused, and may be tried again.
  void giveBack(AbstractPointC& point) { refused_.add(&point); }
  /// ERR_Reference_Violated for a reference to such a point, which has no number yet.
  void checkWritten(const d_Ref_AnyC& reference) const;
  /// The rest, to which only changed technical points refer; ERR_Parent_Without_Child for one
  /// without any.
  void writeRest(UnitOfWorkC& unit, CommitStepsC& steps);

  /// A point has another number from now on.
  void renumber(std::uint32_t from, std::uint32_t to);

  /// The objects of the unit refer to the points by their present numbers, also when those change
  /// meanwhile.
  class UnitScope {
  public:
    UnitScope(AbstractPointsC& points, UnitOfWorkC& unit);
    ~UnitScope();
    UnitScope(const UnitScope&) = delete;
    UnitScope& operator=(const UnitScope&) = delete;

  private:
    AbstractPointsC& points_;
  };
  /// The commit is safe, or was dropped.
  void clear();

private:
  void follow(d_ObjectC& object) const;
  void listNaming(const d_TransactionC& transaction);

  KV7StorageC& storage_;
  UnitOfWorkC* unit_ = nullptr;
  /// Objects and images that name points, by the number that they name; made when it is needed.
  std::unordered_multimap<std::uint32_t, d_ObjectC*> naming_;
  std::size_t listed_ = 0;  // how many objects of the transaction have been looked at
  OrderedSetC<AbstractPointC*> new_;
  OrderedSetC<AbstractPointC*> refused_;
};

}  // namespace ODM
