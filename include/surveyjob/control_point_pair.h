// A point known in both systems of a transformation, with what the transformation leaves over; the
// pairs of one transformation.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Ties the handle templates to control point pairs through ControlPointPairFamily, the argument of
// each handle base. Beyond its two creating functions the object class declares no access to
// values itself; what else it offers comes from its bases. Filters, a filter list and a child set
// stand beside the object, reference, iterator, sort criterion and extent.
class DbControlPointPairC : public ObjectHandleC<ControlPointPairFamily>,
                            public ControlPointPairTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbControlPointPairC() override;
  static DbControlPointPairC* CreateControlPointPair(DbDatabaseC* database);
  static DbControlPointPairC* CreateControlPointPair(DbDatabaseC* database,
                                                     const DbControlPointPairC* prototype);
};

class DbControlPointPairRefC : public ReferenceHandleC<ControlPointPairFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  // With this destructor declared, the compiler generates no move operations for the class.
  ~DbControlPointPairRefC() override;
};

class DbControlPointPairIteratorC : public IteratorHandleC<ControlPointPairFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbControlPointPairIteratorC() override;
};

class DbControlPointPairSortCriterionC : public SortCriterionHandleC<ControlPointPairFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbControlPointPairSortCriterionC() override;
};

class DbControlPointPairExtentC : public ExtentHandleC<ControlPointPairFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbControlPointPairExtentC() override;
};

class DbControlPointPairFilterC : public FilterHandleC<ControlPointPairFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbControlPointPairFilterC() override;
};

class DbControlPointPairFilterListC : public FilterListHandleC<ControlPointPairFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbControlPointPairFilterListC() override;
};

// The using-declarations for Count and Select bring in all overloads of these names as public
// members, so callers can use them on this set even where the base keeps them protected.
class DbControlPointPairSetC : public ChildSetHandleC<ControlPointPairFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbControlPointPairSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
