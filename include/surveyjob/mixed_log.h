// The field log: the technical points, free codes and features of a database, or of one
// application, as one sequence in the order of time. It can be walked in both directions.
//
//   DbMixedLogIteratorC item;
//   DbMixedLogC(&database).SetupIterator(item, true, SO_Ascending, false, nullptr);
//   for (item.Reset(); item.Not_done(); item.Advance()) {
//     switch (item.GetTypeOfCurrentItem()) { ... }
//   }
#pragma once

#include <surveyjob/handles.h>

#include <concepts>

namespace ODM {

class MixedLogC;
class MixedLogIteratorC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// It looks one item ahead in each kind, and may pass over what comes there meanwhile: who watches
/// a job resets it after each event.
class DbMixedLogIteratorC : public DbIterator_Ref_BaseC, public MixedLogIteratorTypes {
public:
  DbMixedLogIteratorC();
  explicit DbMixedLogIteratorC(std::same_as<API::ImplObjectC> auto* iterator)
      : DbIterator_Ref_BaseC(iterator) {}
  /// A copy stands where its source stands. ERR_Null_Pointer for one that was never set up.
  DbMixedLogIteratorC(const DbMixedLogIteratorC& other);
  DbMixedLogIteratorC& operator=(const DbMixedLogIteratorC& other);
  ~DbMixedLogIteratorC() override;

  /// As the log has set them.
  DbApplicationRefC GetCreatorApplication() const;
  bool GetReturnFreeCodesLast() const;
  bool GetIncludeLogDeletedPoints() const;
  SortorderEnumT GetSortOrder() const;

  ItemTypeEnumT GetTypeOfCurrentItem() const;
  /// The current item, or what comes next of the other kinds. ERR_Iterator_Exhausted when the
  /// iterator stands nowhere.
  DbTechnicalPointRefC GetCurrentTechPoint() const;
  DbFreeCodeRefC GetCurrentFreeCode() const;
  DbFeatureRefC GetCurrentFeature() const;
  MixedLogIteratorC* GetImpl() const;
};

/// The log of one database, which must outlive it.
class DbMixedLogC : public API::BaseC {
public:
  explicit DbMixedLogC(const DbDatabaseC* database);  // ERR_Invalid_Connection for null
  explicit DbMixedLogC(std::same_as<API::ImplObjectC> auto* log) : API::BaseC(log) {}
  DbMixedLogC(const DbMixedLogC& other);
  DbMixedLogC& operator=(const DbMixedLogC& other);
  ~DbMixedLogC() override;

  /// Of items with the same time free codes come first, or last; in descending order the other way
  /// round. Averages are left out, and so are points that were deleted from the log unless they are
  /// included. The tester may be null and must outlive the walk.
  void SetupIterator(DbMixedLogIteratorC& iterator, bool returnFreeCodesLast,
                     SortorderEnumT sortOrder, bool includeLogDeletedPoints,
                     DbAbortTesterI* tester) const;
  void SelectByApplication(const DbApplicationRefC& application, DbMixedLogIteratorC& iterator,
                           bool returnFreeCodesLast, SortorderEnumT sortOrder,
                           bool includeLogDeletedPoints, DbAbortTesterI* tester) const;
  MixedLogC* GetImpl() const;
};

}  // namespace ODM

#pragma GCC visibility pop
