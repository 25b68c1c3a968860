// The geoid model of a coordinate system: a file of undulations.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Ties geoid models to the shared handle templates, so that they can be created, referred to,
// walked and sorted like other objects. Each class inherits its constructors and behaviour from
// the template for GeoidModelFamily; the two factories are the only new functions.
class DbGeoidModelC : public ObjectHandleC<GeoidModelFamily>, public ReferenceSystemTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  // Defined out of line, so the vtable is emitted beside that definition and not in each program
  // that includes this header.
  ~DbGeoidModelC() override;
  static DbGeoidModelC* CreateGeoidModel(DbDatabaseC* database);
  static DbGeoidModelC* CreateGeoidModel(DbDatabaseC* database, const DbGeoidModelC* prototype);
};

// The base's assignments are named again because the class's own implicit assignment would
// otherwise hide them.
class DbGeoidModelRefC : public ReferenceHandleC<GeoidModelFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbGeoidModelRefC() override;
};

class DbGeoidModelIteratorC : public IteratorHandleC<GeoidModelFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbGeoidModelIteratorC() override;
};

class DbGeoidModelSortCriterionC : public SortCriterionHandleC<GeoidModelFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbGeoidModelSortCriterionC() override;
};

class DbGeoidModelExtentC : public ExtentHandleC<GeoidModelFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbGeoidModelExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
