// The local-grid model of a coordinate system: a file of grid corrections.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Binds the generic handle templates to the local-grid models of a database, so that a caller gets
// distinct types for a model, a reference to one, and the iterator, sort criterion and extent that
// go with them. The model handle adds just its creating functions to what the bases offer.
class DbLOCGModelC : public ObjectHandleC<LOCGModelFamily>, public LOCGModelTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbLOCGModelC() override;
  static DbLOCGModelC* CreateLOCGModel(DbDatabaseC* database);
  static DbLOCGModelC* CreateLOCGModel(DbDatabaseC* database, const DbLOCGModelC* prototype);
};

class DbLOCGModelRefC : public ReferenceHandleC<LOCGModelFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbLOCGModelRefC() override;
};

class DbLOCGModelIteratorC : public IteratorHandleC<LOCGModelFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbLOCGModelIteratorC() override;
};

class DbLOCGModelSortCriterionC : public SortCriterionHandleC<LOCGModelFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbLOCGModelSortCriterionC() override;
};

class DbLOCGModelExtentC : public ExtentHandleC<LOCGModelFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  // The base's destructor is virtual, as the override demands, so deleting an extent through a
  // base pointer runs this one first.
  ~DbLOCGModelExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
