// The geoid model of a coordinate system: a file of undulations.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

/// The file is only named here, and name and kinds are kept as they are given.
class DbGeoidModelC : public ObjectHandleC<GeoidModelFamily>, public ReferenceSystemTypes {
public:
  using CoordSystemKindT = SDI::CoordinateReferenceSystemC::CoordSystemKindT;
  using GeodeticDatumKindT = SDI::CoordinateReferenceSystemC::GeodeticDatumKindT;

  DbGeoidModelC() = default;
  DbGeoidModelC(const wchar_t* name, const char* fileName, CoordSystemKindT systemKind,
                GeodeticDatumKindT datumKind, double lastModified);
  using ObjectHandleC::ObjectHandleC;
  ~DbGeoidModelC() override;
  static DbGeoidModelC* CreateGeoidModel(DbDatabaseC* database);
  static DbGeoidModelC* CreateGeoidModel(DbDatabaseC* database, const DbGeoidModelC* prototype);

  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  const char* GetFileName() const;
  void SetFileName(const char* name);  // 240 bytes; null is the empty name
  CoordSystemKindT GetSystemKind() const;
  void SetSystemKind(CoordSystemKindT kind);
  GeodeticDatumKindT GetDatumKind() const;
  void SetDatumKind(GeodeticDatumKindT kind);
  double GetLastModified() const;
  void SetLastModified(double time);
};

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
