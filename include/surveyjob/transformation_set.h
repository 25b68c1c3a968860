// A coordinate system as a whole: it names the ellipsoid, the projection, the models and the
// transformations that make it up.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbTransformationSetC : public ObjectHandleC<TransformationSetFamily>,
                             public TransformationSetTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbTransformationSetC() override;
  static DbTransformationSetC* CreateTransformationSet(DbDatabaseC* database);
  static DbTransformationSetC* CreateTransformationSet(DbDatabaseC* database,
                                                       const DbTransformationSetC* prototype);
};

class DbTransformationSetRefC : public ReferenceHandleC<TransformationSetFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbTransformationSetRefC() override;
};

class DbTransformationSetIteratorC : public IteratorHandleC<TransformationSetFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbTransformationSetIteratorC() override;
};

class DbTransformationSetSortCriterionC : public SortCriterionHandleC<TransformationSetFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbTransformationSetSortCriterionC() override;
};

class DbTransformationSetExtentC : public ExtentHandleC<TransformationSetFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbTransformationSetExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
