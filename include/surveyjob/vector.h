// A measured vector between two technical points.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbVectorC : public ObjectHandleC<VectorFamily>, public VectorTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbVectorC() override;
  static DbVectorC* CreateVector(DbDatabaseC* database);
  static DbVectorC* CreateVector(DbDatabaseC* database, const DbVectorC* prototype);
};

class DbVectorRefC : public ReferenceHandleC<VectorFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbVectorRefC() override;
};

class DbVectorIteratorC : public IteratorHandleC<VectorFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbVectorIteratorC() override;
};

class DbVectorSortCriterionC : public SortCriterionHandleC<VectorFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbVectorSortCriterionC() override;
};

class DbVectorExtentC : public ExtentHandleC<VectorFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbVectorExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
