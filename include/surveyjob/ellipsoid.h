// The ellipsoid of a coordinate system.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// EllipsoidFamily gives the base template the sibling handle types, which families.h has already
// declared.
class DbEllipsoidC : public ObjectHandleC<EllipsoidFamily>, public ReferenceSystemTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  // Defined out of line, so that the vtable is emitted once, beside that definition.
  ~DbEllipsoidC() override;
  static DbEllipsoidC* CreateEllipsoid(DbDatabaseC* database);
  static DbEllipsoidC* CreateEllipsoid(DbDatabaseC* database, const DbEllipsoidC* prototype);
};

// Without the using for operator=, the implicit assignment of this class would hide those of the
// base.
class DbEllipsoidRefC : public ReferenceHandleC<EllipsoidFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbEllipsoidRefC() override;
};

class DbEllipsoidIteratorC : public IteratorHandleC<EllipsoidFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbEllipsoidIteratorC() override;
};

// Ellipsoids have two sort criteria but the filter base -1, hence no filter classes here.
class DbEllipsoidSortCriterionC : public SortCriterionHandleC<EllipsoidFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbEllipsoidSortCriterionC() override;
};

class DbEllipsoidExtentC : public ExtentHandleC<EllipsoidFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  // A declared destructor suppresses the implicit moves: an rvalue is copied, if the base allows
  // it.
  ~DbEllipsoidExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
