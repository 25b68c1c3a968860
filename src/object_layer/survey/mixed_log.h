// The field log: the technical points, free codes and features of a database, or of one
// application, as one sequence in the order of time. It can be walked in both directions.
#pragma once

#include "object_layer/core/extent.h"
#include "object_layer/survey/timed_stream.h"

namespace ODM {

class MixedLogIteratorC : public d_Iterator_Ref_BaseC {
public:
  using ItemTypeEnumT = MixedLogIteratorTypes::ItemTypeEnumT;

  MixedLogIteratorC() = default;
  /// These take over the place of the other iterator. ERR_Null_Pointer for one that was never
  /// started.
  MixedLogIteratorC(const MixedLogIteratorC& other);
  MixedLogIteratorC& operator=(const MixedLogIteratorC& other);
  API::BaseC* GetApiBase() const override;

  /// To set a log up, in this order; ERR_Invalid_Connection for null.
  void bindDatabase(d_DatabaseC* database);
  void setApplication(const d_RefC<ApplicationC>& application);  // only what that one has created
  void setReturnFreeCodesLast(bool flag) { settings_.freeCodesLast = flag; }
  void setSortOrder(SortorderEnumT order) { settings_.order = order; }
  void setIncludeLogDeletedPoints(bool flag) { settings_.includeLogDeleted = flag; }
  void start(DbAbortTesterI* tester);

  const d_RefC<ApplicationC>& getCreatorApplication() const { return settings_.application; }
  /// Of several items with the same time; the feature follows the point in any case.
  bool getReturnFreeCodesLast() const { return settings_.freeCodesLast; }
  SortorderEnumT getSortOrder() const { return settings_.order; }
  bool getIncludeLogDeletedPoints() const { return settings_.includeLogDeleted; }

  void reset(bool fromEnd = false) override;
  bool not_done() const override { return item_.type != MixedLogIteratorTypes::IT_None; }
  void advance() override { step(!isDescending()); }
  void stepBack() override { step(isDescending()); }

  ItemTypeEnumT getTypeOfCurrentItem() const { return item_.type; }
  /// The current item, or what comes next of the other kinds. ERR_Iterator_Exhausted when the
  /// iterator stands nowhere.
  const d_RefC<TechnicalPointC>& getCurrentTechPoint() const;
  const d_RefC<FreeCodeC>& getCurrentFreeCode() const;
  const d_RefC<FeatureC>& getCurrentFeature() const;

private:
  struct Streams {
    TimedStreamC<TechnicalPointC> points;
    TimedStreamC<FreeCodeC> freeCodes;
    TimedStreamC<FeatureC> features;
  };
  struct Settings {
    bool byApplication = false;
    d_RefC<ApplicationC> application;
    bool freeCodesLast = true;
    bool includeLogDeleted = false;
    SortorderEnumT order = SO_Ascending;
  };

  struct Item {
    double time = 0;
    ItemTypeEnumT type = MixedLogIteratorTypes::IT_None;
  };

  bool isDescending() const { return settings_.order == SO_Descending; }
  template <class Visit>
  void forEachStream(Visit visit);
  void checkPositioned() const;
  void step(bool forwards);
  void choose(bool forwards);
  bool isBefore(const Item& first, const Item& second, bool forwards) const;

  Streams streams_;
  d_DatabaseC* database_ = nullptr;
  Settings settings_;
  Item item_;             // on which it stands
  bool forwards_ = true;  // towards later times, in the last step
};

/// The log of one database.
class MixedLogC : public API::ImplObjectC {
public:
  explicit MixedLogC(d_DatabaseC* database);  // ERR_Invalid_Connection for null
  API::BaseC* GetApiBase() const override;

  /// The iterator stands on the first item then.
  void setupIterator(MixedLogIteratorC& iterator, bool returnFreeCodesLast,
                     SortorderEnumT sortOrder, bool includeLogDeletedPoints,
                     DbAbortTesterI* tester) const;
  void selectByApplication(d_RefC<ApplicationC> application, MixedLogIteratorC& iterator,
                           bool returnFreeCodesLast, SortorderEnumT sortOrder,
                           bool includeLogDeletedPoints, DbAbortTesterI* tester) const;

private:
  d_DatabaseC* database_;
};

}  // namespace ODM
