// A transformation between two coordinate systems: its name, the parameters of its kind, and the
// control points from which it was computed.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbTransformationC : public ObjectHandleC<TransformationFamily>, public ReferenceSystemTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbTransformationC() override;
  static DbTransformationC* CreateTransformation(DbDatabaseC* database);
  static DbTransformationC* CreateTransformation(DbDatabaseC* database,
                                                 const DbTransformationC* prototype);
};

class DbTransformationRefC : public ReferenceHandleC<TransformationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbTransformationRefC() override;
};

class DbTransformationIteratorC : public IteratorHandleC<TransformationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbTransformationIteratorC() override;
};

class DbTransformationSortCriterionC : public SortCriterionHandleC<TransformationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbTransformationSortCriterionC() override;
};

class DbTransformationExtentC : public ExtentHandleC<TransformationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbTransformationExtentC() override;
};

class DbTransformationFilterC : public FilterHandleC<TransformationFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbTransformationFilterC() override;
};

class DbTransformationFilterListC : public FilterListHandleC<TransformationFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbTransformationFilterListC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
