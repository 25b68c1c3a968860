// A coordinate system as a whole: it names the ellipsoid, the projection, the models and the
// transformations that make it up. A job has one at most: its grid positions are in that.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Describes a complete coordinate system as a few values of its own and references to the parts
// that do the work. A caller creates the set in a database, optionally from a prototype, and then
// links an ellipsoid, two models, a projection and up to three transformations, which have to be
// in the same database. Parts are handed in and out as reference handles. The classes after it are
// the family's handles for referring to, walking and sorting sets; unlike transformations, sets
// get no filter here.
class DbTransformationSetC : public ObjectHandleC<TransformationSetFamily>,
                             public TransformationSetTypes {
public:
  using GeodeticDatumKindT = SDI::CoordinateReferenceSystemC::GeodeticDatumKindT;

  DbTransformationSetC() = default;
  // Takes the set's own values only; the parts are linked through the setters further down.
  DbTransformationSetC(KindT kind, const wchar_t* name, std::uint8_t status,
                       GeodeticDatumKindT targetDatum, double modificationTime,
                       ResidualDistributionKindT residualDistributionKind);
  using ObjectHandleC::ObjectHandleC;
  ~DbTransformationSetC() override;
  static DbTransformationSetC* CreateTransformationSet(DbDatabaseC* database);
  static DbTransformationSetC* CreateTransformationSet(DbDatabaseC* database,
                                                       const DbTransformationSetC* prototype);

  KindT GetKind() const;
  // Numbers up to 255 are kept unchanged. Of a larger one only the low byte may survive, which
  // would make 261 a 5.
  void SetKind(KindT kind);
  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);  // 32 characters
  double GetModificationTime() const;
  void SetModificationTime(double time);
  std::uint8_t GetStatus() const;
  void ModifyStatus(std::uint8_t set, std::uint8_t clear);
  GeodeticDatumKindT GetTargetDatum() const;
  // 0 stands for WGS 84, 1 and 2 for the job's own datums.
  void SetTargetDatum(GeodeticDatumKindT datum);
  ResidualDistributionKindT GetResidualDistributionKind() const;
  void SetResidualDistributionKind(ResidualDistributionKindT kind);

  /// What the system is made of; each may be null. ERR_Foreign_Reference for a part of another
  /// database.
  DbEllipsoidRefC GetReferenceEllipsoid() const;
  void SetReferenceEllipsoid(const DbEllipsoidRefC& ellipsoid);
  DbGeoidModelRefC GetGeoidModel() const;
  void SetGeoidModel(const DbGeoidModelRefC& model);
  DbLOCGModelRefC GetLOCGModel() const;
  void SetLOCGModel(const DbLOCGModelRefC& model);
  DbProjectionRefC GetProjection() const;
  void SetProjection(const DbProjectionRefC& projection);
  DbTransformationRefC GetDatumTransformation() const;
  // This setter and the two for the projected and the local transformation take the same type, so
  // the compiler does not notice when they are mixed up.
  void SetDatumTransformation(const DbTransformationRefC& transformation);
  DbTransformationRefC GetProjectedTransformation() const;
  void SetProjectedTransformation(const DbTransformationRefC& transformation);
  DbTransformationRefC GetLocalTransformation() const;
  void SetLocalTransformation(const DbTransformationRefC& transformation);
};

// Brings in the base's assignments, which the implicit one would hide.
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

// TransformationSetTypes inherits the criteria SC_ID and SC_NAME from ReferenceSystemTypes.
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
