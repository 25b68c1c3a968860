// A line, an area or another figure of the survey, built from points.
#pragma once

#include <surveyjob/geometry.h>
#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class FeatureApplicationFilterC;
class FeatureCodeDescriptorFilterC;
class FeatureCodeGroupFilterC;
class FeatureDistanceSortFilterC;
class FeatureGeometryTypeFilterC;
class FeatureRectangleFilterC;
class FeatureStatusFilterC;
class FeatureTypeFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;

class DbFeatureC : public ObjectHandleC<FeatureFamily>, public FeatureTypes {
public:
  using GeometryPtrC = GMP::RefCountPtrC<GMP::GeometryBaseC>;
  using GeometryTypeT = GMP::GeometryBaseC::TypeT;

  using ObjectHandleC::ObjectHandleC;
  ~DbFeatureC() override;
  static DbFeatureC* CreateFeature(DbDatabaseC* database);
  static DbFeatureC* CreateFeature(DbDatabaseC* database, const DbFeatureC* prototype);

  const wchar_t* GetFeatureId() const;
  /// 16 characters. ERR_Duplicate_Key from the commit when the first feature of this id has the
  /// same type of geometry, or both have none.
  void SetFeatureId(const wchar_t* id);
  /// ERR_Foreign_Reference for an application of another database.
  DbApplicationRefC GetCreatorApplication() const;
  void SetCreatorApplication(const DbApplicationRefC& application);
  double GetCreationTime() const;
  void SetCreationTime(double time);
  double GetModificationTime() const;
  void SetModificationTime(double time);
  std::uint8_t GetFeatureType() const;
  void SetFeatureType(std::uint8_t type);
  StoredPointKindT GetStoredPointKind() const;
  void SetStoredPointKind(StoredPointKindT kind);
  std::uint32_t GetStatus() const;
  /// Bit 0x4 locks the geometry to survey points: the id of each vertex is the number of an
  /// abstract point or of one of its positions, and who reads the feature finds it where these
  /// points are now, each vertex with the number of the position that it has: of several measured
  /// ones the first, until the point has an average. Vertices without a point, or with a deleted
  /// one, are left out, and gone for good after the next change of the geometry. A vertex goes
  /// along with the position that was measured last at its point when it was drawn, whatever point
  /// this is given later: a figure keeps its shape when ids are corrected. Once that position is
  /// deleted, it goes along with another one of the point. While one of the points can't be
  /// converted into the geometry's system, all vertices stay where they were saved.
  void ModifyStatus(std::uint32_t set, std::uint32_t clear);
  SDI::DisplayAttributesC GetDisplayAttributes() const;
  void SetDisplayAttributes(const SDI::DisplayAttributesC& attributes);

  /// The feature's own geometry, which its copies and whoever set it have, too: who changes it sets
  /// it again. Null for none. Features have groups of points, lines, areas and terrain models: a
  /// commit fails for anything else, also for a new feature with a single point (take a group of
  /// one), and with ERR_Result_Full for a group of more than some 1,000 points. Without a spatial
  /// reference it follows no points, and no rectangle finds it: a line on the job's grid has a
  /// ProjectedCoordinateSystemC with the reference system {3, 1, 2}.
  GeometryPtrC GetGeometry() const;
  void SetGeometry(const GeometryPtrC& geometry);
  /// A commit replaces it by the type of the geometry.
  GeometryTypeT GetGeometryType() const;
  void SetGeometryType(GeometryTypeT type);
  std::uint32_t GetClosestGeometryPart() const;  // not known: 0xFFFFFFFF once it is stored

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericResult(const char* resultType);
  const DbGenericResultC* PeekGenericResult() const;
  /// Null removes the result. ERR_Result_Full for one with a capacity above 4096 bytes.
  void SetGenericResult(DbGenericResultC* result);

  /// What names this feature. The sets belong to it.
  const DbCodeInstanceSetC* GetCodeInstanceSet() const;
  /// The relations in which it is the parent, and those in which it is the child.
  const DbFeatureRelationSetC* GetChildrenFeatureRelationSet() const;
  const DbFeatureRelationSetC* GetParentFeatureRelationSet() const;
};

class DbFeatureRefC : public ReferenceHandleC<FeatureFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFeatureRefC() override;
};

class DbFeatureIteratorC : public IteratorHandleC<FeatureFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFeatureIteratorC() override;
};

class DbFeatureSortCriterionC : public SortCriterionHandleC<FeatureFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFeatureSortCriterionC() override;
  using SortCriterionHandleC::GetSortCrit;
  using SortCriterionHandleC::GetSortOrder;
};

class DbFeatureExtentC : public ExtentHandleC<FeatureFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFeatureExtentC() override;
};

class DbFeatureFilterC : public FilterHandleC<FeatureFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFeatureFilterC() override;
};

class DbFeatureFilterListC : public FilterListHandleC<FeatureFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFeatureFilterListC() override;
};

struct FeatureStatusFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureStatusFilterC;
};

/// Features that have all bits of the positive mask and none of the negative one.
/// ERR_Invalid_Enum_Value from a query with other bits than those of 0xEE86.
class DbFeatureStatusFilterC : public KindHandleC<FeatureStatusFilterKind> {
public:
  explicit DbFeatureStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbFeatureStatusFilterC() override;

  std::uint32_t GetPositiveMask() const;
  void SetPositiveMask(std::uint32_t mask);
  std::uint32_t GetNegativeMask() const;
  void SetNegativeMask(std::uint32_t mask);
};

struct FeatureGeometryTypeFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureGeometryTypeFilterC;
};

/// Features with geometries of certain types, or of all others. Bits 0 to 12 of the mask stand for
/// the types of these numbers, bits 13 to 17 for 14 to 17 and 19; ERR_Invalid_Enum_Value from a
/// query with other bits. A mask of 0 admits everything.
class DbFeatureGeometryTypeFilterC : public KindHandleC<FeatureGeometryTypeFilterKind> {
public:
  explicit DbFeatureGeometryTypeFilterC(std::uint32_t mask = 0, bool exclusion = false);
  using KindHandleC::KindHandleC;
  ~DbFeatureGeometryTypeFilterC() override;

  std::uint32_t GetGeometryFilterType() const;
  void SetGeometryFilterType(std::uint32_t mask);
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

struct FeatureTypeFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureTypeFilterC;
};

/// Features of certain types, or of all others. ERR_Too_Many_Filter_Values from a query with more
/// than 16 types; without types it admits everything.
class DbFeatureTypeFilterC : public KindHandleC<FeatureTypeFilterKind> {
public:
  DbFeatureTypeFilterC();
  DbFeatureTypeFilterC(std::uint32_t type, bool exclusion);
  using KindHandleC::KindHandleC;
  ~DbFeatureTypeFilterC() override;

  void AppendFeatureType(std::uint32_t type);
  int GetCount() const;
  std::uint32_t GetFeatureTypeAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearFeatureTypes();
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

struct FeatureRectangleFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureRectangleFilterC;
};

/// Features whose envelope touches a rectangle of the geometry's system, as with points: a slanting
/// line may pass beside it. One that is locked to points counts where it was when the feature was
/// last saved, with the vertices of deleted points: who has moved many points, or changed the
/// projection, saves their features again. Those without geometry pass, too. The order by place has
/// neither these nor terrain models. The first ordinate of a corner is its north.
/// ERR_Wrong_Coordinate_System from a query when CheckConsistency gives CR_No_Position.
class DbFeatureRectangleFilterC : public KindHandleC<FeatureRectangleFilterKind>,
                                  public FeatureRectangleFilterTypes {
public:
  DbFeatureRectangleFilterC();
  explicit DbFeatureRectangleFilterC(const SDI::RectangleC& rectangle);
  using KindHandleC::KindHandleC;
  ~DbFeatureRectangleFilterC() override;

  SDI::RectangleC GetRectangle() const;
  void SetRectangle(const SDI::RectangleC& rectangle);
  CheckResultT CheckConsistency() const;
};

struct FeatureCodeGroupFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureCodeGroupFilterC;
};

/// Features with a code of one of these groups. Without groups it admits everything, and so it does
/// beside a filter by codes.
class DbFeatureCodeGroupFilterC : public KindHandleC<FeatureCodeGroupFilterKind> {
public:
  DbFeatureCodeGroupFilterC();
  explicit DbFeatureCodeGroupFilterC(const DbCodeGroupRefC& group);
  using KindHandleC::KindHandleC;
  ~DbFeatureCodeGroupFilterC() override;

  void AppendCodeGroup(const DbCodeGroupRefC& group);
  int GetCount() const;
  DbCodeGroupRefC GetCodeGroupAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearCodeGroups();
};

struct FeatureCodeDescriptorFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureCodeDescriptorFilterC;
};

/// Features with one of these codes. Without codes it admits everything.
class DbFeatureCodeDescriptorFilterC : public KindHandleC<FeatureCodeDescriptorFilterKind> {
public:
  DbFeatureCodeDescriptorFilterC();
  explicit DbFeatureCodeDescriptorFilterC(const DbCodeDescriptorRefC& descriptor);
  using KindHandleC::KindHandleC;
  ~DbFeatureCodeDescriptorFilterC() override;

  void AppendCodeDescriptor(const DbCodeDescriptorRefC& descriptor);
  int GetCount() const;
  DbCodeDescriptorRefC GetCodeDescriptorAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearCodeDescriptors();
};

struct FeatureDistanceSortFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureDistanceSortFilterC;
};

/// Features are not sorted by their distance from a point yet: there is no such filter. Every
/// constructor raises ERR_Not_Implemented.
class DbFeatureDistanceSortFilterC : public KindHandleC<FeatureDistanceSortFilterKind>,
                                     public FeatureRectangleFilterTypes {
public:
  DbFeatureDistanceSortFilterC();
  DbFeatureDistanceSortFilterC(const SDI::CoordinateReferenceSystemC& system,
                               const SDI::CoordinatePointC& point);
  using KindHandleC::KindHandleC;
  ~DbFeatureDistanceSortFilterC() override;

  SDI::CoordinateReferenceSystemC GetCRS() const;
  void SetCRS(const SDI::CoordinateReferenceSystemC& system);
  SDI::CoordinatePointC GetReferencePoint() const;
  void SetReferencePoint(const SDI::CoordinatePointC& point);
  CheckResultT CheckConsistency() const;
};

struct FeatureApplicationFilterKind {
  using Base = DbFeatureFilterC;
  using Class = FeatureApplicationFilterC;
};

/// The features that an application has created; with null those without application.
class DbFeatureApplicationFilterC : public KindHandleC<FeatureApplicationFilterKind> {
public:
  DbFeatureApplicationFilterC();
  explicit DbFeatureApplicationFilterC(const DbApplicationRefC& application);
  using KindHandleC::KindHandleC;
  ~DbFeatureApplicationFilterC() override;

  DbApplicationRefC GetApplication() const;
  void SetApplication(const DbApplicationRefC& application);
  virtual bool Meets_condition(const DbFeatureC* feature) const;  // false for null
};

}  // namespace ODM

#pragma GCC visibility pop
