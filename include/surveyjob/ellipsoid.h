// The ellipsoid of a coordinate system.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbEllipsoidC : public ObjectHandleC<EllipsoidFamily>, public ReferenceSystemTypes {
public:
  DbEllipsoidC() = default;
  DbEllipsoidC(const wchar_t* name, double semiMajorAxis, double flattening, double lastModified,
               std::uint8_t status);
  using ObjectHandleC::ObjectHandleC;
  ~DbEllipsoidC() override;
  static DbEllipsoidC* CreateEllipsoid(DbDatabaseC* database);
  static DbEllipsoidC* CreateEllipsoid(DbDatabaseC* database, const DbEllipsoidC* prototype);

  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  double GetSemiMajorAxis() const;
  void SetSemiMajorAxis(double axis);
  double GetFlattening() const;
  void SetFlattening(double flattening);
  double GetLastModified() const;
  void SetLastModified(double time);
  std::uint8_t GetStatus() const;
  void ModifyStatus(std::uint8_t set, std::uint8_t clear);
};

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

class DbEllipsoidSortCriterionC : public SortCriterionHandleC<EllipsoidFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbEllipsoidSortCriterionC() override;
};

class DbEllipsoidExtentC : public ExtentHandleC<EllipsoidFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbEllipsoidExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
