// A position of a point: measured, imported or computed. Several positions may belong to one point
// (abstract_point.h), which has the id.
//
//   DbAbstractPointC* const point = DbAbstractPointC::CreateAbstractPoint(&database);
//   point->SetPointId(L"P1");
//   DbTechnicalPointC* const measured = DbTechnicalPointC::CreateTechnicalPoint(&database);
//   measured->SetAbstractPoint(point);
//   measured->SetPosition(position);
#pragma once

#include <surveyjob/generic_result.h>
#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class TechPointApplicationFilterC;
class TechPointCodeDescriptorFilterC;
class TechPointCodeGroupFilterC;
class TechPointCoordinateClassFilterC;
class TechPointCoordinateSystemFilterC;
class TechPointDistanceSortFilterC;
class TechPointIdFilterC;
class TechPointIdRangeFilterC;
class TechPointInstrumentGroupFilterC;
class TechPointMainPointFilterC;
class TechPointRectangleFilterC;
class TechPointStatusFilterC;
class TechPointTimeRangeFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbTechnicalPointC : public ObjectHandleC<TechnicalPointFamily>, public TechnicalPointTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbTechnicalPointC() override;
  static DbTechnicalPointC* CreateTechnicalPoint(DbDatabaseC* database);
  static DbTechnicalPointC* CreateTechnicalPoint(DbDatabaseC* database,
                                                 const DbTechnicalPointC* prototype);

  /// ERR_Foreign_Reference for a point, or an application, of another database.
  DbAbstractPointRefC GetAbstractPoint() const;
  void SetAbstractPoint(const DbAbstractPointRefC& point);
  DbApplicationRefC GetCreatorApplication() const;
  void SetCreatorApplication(const DbApplicationRefC& application);
  SDI::PositionC GetPosition() const;
  void SetPosition(const SDI::PositionC& position);
  /// A part of the position, 50 in a new one: rectangles and the order by place leave that class
  /// out. A point has only one position of each class but 35, 40 and 50 (ERR_Duplicate_Key from the
  /// commit).
  SDI::PositionC::CoordinateClassEnumT GetCoordinateClass() const;
  void SetCoordinateClass(SDI::PositionC::CoordinateClassEnumT coordinateClass);
  double GetTimeStamp() const;
  void SetTimeStamp(double time);  // modified Julian date
  std::uint32_t GetStatus() const;
  /// Bit 0x1: the point was deleted from the log. Queries with a filter leave it out then, but its
  /// id stays taken: who measures it again finds it with a DbTechPointStatusFilterC(0, 0) beside.
  void ModifyStatus(std::uint32_t set, std::uint32_t clear);
  std::uint16_t GetAveragingStatus() const;
  void ModifyAveragingStatus(std::uint16_t set, std::uint16_t clear);

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericResult(const char* resultType);
  const DbGenericResultC* PeekGenericResult() const;
  void SetGenericResult(DbGenericResultC* result);  // null is ignored

  /// The satellite measurement of a stored point is read when somebody asks for it. Such a point
  /// keeps the position and time with which it was stored: a commit leaves out later ones.
  bool HasGPSMeasData() const;
  /// Whether there is one; it is copied unless the pointer is null.
  bool GetGPSMeasData(SDI::GPSMeasDataC* data) const;
  void SetGPSMeasData(const SDI::GPSMeasDataC& data);

  bool IsEqual(const DbTechnicalPointC& other, bool compareReferences) const;
};

class DbTechnicalPointRefC : public ReferenceHandleC<TechnicalPointFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbTechnicalPointRefC() override;
};

class DbTechnicalPointIteratorC : public IteratorHandleC<TechnicalPointFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbTechnicalPointIteratorC() override;
};

class DbTechnicalPointSortCriterionC : public SortCriterionHandleC<TechnicalPointFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbTechnicalPointSortCriterionC() override;
  using SortCriterionHandleC::GetSortCrit;
  using SortCriterionHandleC::GetSortOrder;
};

/// A query with a filter leaves out what was deleted from the log, unless a status filter says
/// otherwise; a query without any filter shows all points.
class DbTechnicalPointExtentC : public ExtentHandleC<TechnicalPointFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbTechnicalPointExtentC() override;
};

/// The notes at a point: up to 20 texts of 128 characters, each with a kind of the caller's own.
///
///   DbTechnicalPointGenResultAccessorC notes;
///   notes.AttachTechPointGenResult(point);
///   notes.SetPointAnnotation(0, L"under the bridge", 0);
class DbTechnicalPointGenResultAccessorC : public DbGenericResultAccessorC {
public:
  using AnnotationKindT = std::uint8_t;
  using ReturnCodeT = std::uint32_t;
  enum : ReturnCodeT { RC_OK, RC_No_Annotation, RC_Null_Pointer, RC_Out_Of_Range, RC_Too_Long };

  static const char* const c_szACCESSOR_NAME;
  static const char* const c_szKEY_ANNOTATION;  // with the number of the annotation

  using DbGenericResultAccessorC::DbGenericResultAccessorC;
  ~DbTechnicalPointGenResultAccessorC() override;

  const char* GetAccessorName() const override;

  /// Null is the empty text. ERR_Result_Full when the result has no room left.
  ReturnCodeT SetPointAnnotation(std::uint32_t index, const wchar_t* text, AnnotationKindT kind);
  /// The buffer has 129 characters; what another program has stored is cut to fit. The kind may be
  /// null. ERR_Other_Value_Type for something else than a text.
  ReturnCodeT GetPointAnnotation(std::uint32_t index, wchar_t* buffer, AnnotationKindT* kind) const;
  /// Also those that other programs have stored under higher numbers. `highest`, which may be null,
  /// becomes the highest number, or 0 without annotations.
  std::uint32_t GetNumOfPointAnnotations(std::uint32_t* highest) const;
};

// ---- Filters

class DbTechnicalPointFilterC : public FilterHandleC<TechnicalPointFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbTechnicalPointFilterC() override;
};

class DbTechnicalPointFilterListC : public FilterListHandleC<TechnicalPointFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbTechnicalPointFilterListC() override;
};

struct TechPointIdFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointIdFilterC;
};

/// By the id of the point. With wildcards * stands for any text and ? for one character; an empty
/// text admits everything. ERR_Text_Too_Long for more than 16 characters.
class DbTechPointIdFilterC : public KindHandleC<TechPointIdFilterKind> {
public:
  DbTechPointIdFilterC();  // every id
  DbTechPointIdFilterC(const wchar_t* comparison, bool useWildcards);
  using KindHandleC::KindHandleC;
  ~DbTechPointIdFilterC() override;

  const wchar_t* GetComparisonString() const;
  void SetComparisonString(const wchar_t* text);
  bool GetUseWildcardsFlag() const;
  void SetUseWildcardsFlag(bool flag);
};

struct TechPointStatusFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointStatusFilterC;
};

/// Points with all bits of the positive mask and none of the negative one. ERR_Invalid_Enum_Value
/// from a query with other bits than those of 0x23F.
class DbTechPointStatusFilterC : public KindHandleC<TechPointStatusFilterKind> {
public:
  explicit DbTechPointStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 1);
  using KindHandleC::KindHandleC;
  ~DbTechPointStatusFilterC() override;

  std::uint32_t GetPositiveMask() const;
  void SetPositiveMask(std::uint32_t mask);
  std::uint32_t GetNegativeMask() const;
  void SetNegativeMask(std::uint32_t mask);
};

struct TechPointCoordinateClassFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointCoordinateClassFilterC;
};

/// By the coordinate class, as a mask: 0x01 for class 50, 0x02 for 15, 0x04 for 20, 0x08 for 25,
/// 0x10 for 30, 0x20 for 35, 0x40 for 40, 0x80 for 45. ERR_Invalid_Enum_Value from a query with
/// other bits; a mask of 0 admits everything.
class DbTechPointCoordinateClassFilterC : public KindHandleC<TechPointCoordinateClassFilterKind> {
public:
  explicit DbTechPointCoordinateClassFilterC(std::uint32_t classes = 0);
  using KindHandleC::KindHandleC;
  ~DbTechPointCoordinateClassFilterC() override;

  std::uint32_t GetCoordinateClass() const;
  void SetCoordinateClass(std::uint32_t classes);
};

struct TechPointMainPointFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointMainPointFilterC;
};

/// The main position of each point: of the lowest class, and of several measured ones (35) the one
/// with the most ordinates, then the surest, then the latest. It is chosen among those that the
/// other filters of a list admit; the application is looked at afterwards, and in the order by
/// place the rectangle, too. What was deleted from the log never is one.
class DbTechPointMainPointFilterC : public KindHandleC<TechPointMainPointFilterKind> {
public:
  DbTechPointMainPointFilterC();
  using KindHandleC::KindHandleC;
  ~DbTechPointMainPointFilterC() override;
};

struct TechPointIdRangeFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointIdRangeFilterC;
};

/// From one id of points to another one. ERR_Text_Too_Long for more than 16 characters.
class DbTechPointIdRangeFilterC : public KindHandleC<TechPointIdRangeFilterKind> {
public:
  DbTechPointIdRangeFilterC();  // every id
  DbTechPointIdRangeFilterC(const wchar_t* start, const wchar_t* end);
  using KindHandleC::KindHandleC;
  ~DbTechPointIdRangeFilterC() override;

  const wchar_t* GetStartPointId() const;
  void SetStartPointId(const wchar_t* id);
  const wchar_t* GetEndPointId() const;
  void SetEndPointId(const wchar_t* id);
};

struct TechPointCoordinateSystemFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointCoordinateSystemFilterC;
};

/// Points whose position is in the system. Its kinds are compared one by one, unless ignored.
class DbTechPointCoordinateSystemFilterC : public KindHandleC<TechPointCoordinateSystemFilterKind> {
public:
  DbTechPointCoordinateSystemFilterC();
  DbTechPointCoordinateSystemFilterC(const SDI::CoordinateReferenceSystemC& system,
                                     bool ignoreHeightKind, bool ignoreDatumKind,
                                     bool ignoreSystemKind);
  using KindHandleC::KindHandleC;
  ~DbTechPointCoordinateSystemFilterC() override;

  SDI::CoordinateReferenceSystemC GetCoordinateReferenceSystem() const;
  void SetCoordinateReferenceSystem(const SDI::CoordinateReferenceSystemC& system);
  bool GetIgnoreHeightKindFlag() const;
  void SetIgnoreHeightKindFlag(bool flag);
  bool GetIgnoreDatumKindFlag() const;
  void SetIgnoreDatumKindFlag(bool flag);
  bool GetIgnoreSystemKindFlag() const;
  void SetIgnoreSystemKindFlag(bool flag);
};

struct TechPointTimeRangeFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointTimeRangeFilterC;
};

/// By the time stamp, from start to end.
class DbTechPointTimeRangeFilterC : public KindHandleC<TechPointTimeRangeFilterKind> {
public:
  DbTechPointTimeRangeFilterC();  // every time from 0 on
  DbTechPointTimeRangeFilterC(double start, double end);
  using KindHandleC::KindHandleC;
  ~DbTechPointTimeRangeFilterC() override;

  double GetStartDateTime() const;
  void SetStartDateTime(double time);
  double GetEndDateTime() const;
  void SetEndDateTime(double time);
};

struct TechPointApplicationFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointApplicationFilterC;
};

/// By the creator application. A null reference finds the points without one.
class DbTechPointApplicationFilterC : public KindHandleC<TechPointApplicationFilterKind> {
public:
  DbTechPointApplicationFilterC();
  explicit DbTechPointApplicationFilterC(const DbApplicationRefC& application);
  using KindHandleC::KindHandleC;
  ~DbTechPointApplicationFilterC() override;

  DbApplicationRefC GetApplication() const;
  void SetApplication(const DbApplicationRefC& application);
};

struct TechPointCodeGroupFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointCodeGroupFilterC;
};

/// Points that have a code of one of the groups. Without groups it admits everything, and so it
/// does beside a filter by codes.
class DbTechPointCodeGroupFilterC : public KindHandleC<TechPointCodeGroupFilterKind> {
public:
  DbTechPointCodeGroupFilterC();
  explicit DbTechPointCodeGroupFilterC(const DbCodeGroupRefC& group);
  using KindHandleC::KindHandleC;
  ~DbTechPointCodeGroupFilterC() override;

  void AppendCodeGroup(const DbCodeGroupRefC& group);
  int GetCount() const;
  DbCodeGroupRefC GetCodeGroupAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearCodeGroups();
};

struct TechPointCodeDescriptorFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointCodeDescriptorFilterC;
};

/// Points that have one of the codes. Without codes it admits everything.
class DbTechPointCodeDescriptorFilterC : public KindHandleC<TechPointCodeDescriptorFilterKind> {
public:
  DbTechPointCodeDescriptorFilterC();
  explicit DbTechPointCodeDescriptorFilterC(const DbCodeDescriptorRefC& descriptor);
  using KindHandleC::KindHandleC;
  ~DbTechPointCodeDescriptorFilterC() override;

  void AppendCodeDescriptor(const DbCodeDescriptorRefC& descriptor);
  int GetCount() const;
  DbCodeDescriptorRefC GetCodeDescriptorAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearCodeDescriptors();
};

struct TechPointRectangleFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointRectangleFilterC;
};

/// The points in one of up to three appended rectangles; without any, those in the main one. Edges
/// belong to a rectangle, points of coordinate class 50 are in none. Allows the order by place.
///
/// Nothing is converted: a rectangle finds positions of its own system and datum. In the order by
/// place it is on a grid in the job's datum, or has latitudes and longitudes in WGS 84:
/// ERR_Corrupt_Data from a query with any other one.
class DbTechPointRectangleFilterC : public KindHandleC<TechPointRectangleFilterKind>,
                                    public TechPointPlaceFilterTypes {
public:
  DbTechPointRectangleFilterC();
  explicit DbTechPointRectangleFilterC(const SDI::RectangleC& rectangle);
  using KindHandleC::KindHandleC;
  ~DbTechPointRectangleFilterC() override;

  /// The main one.
  SDI::RectangleC GetRectangle() const;
  void SetRectangle(const SDI::RectangleC& rectangle);
  /// The appended ones.
  ReturnCodeT AppendRectangle(const SDI::RectangleC& rectangle);
  ReturnCodeT GetRectangleAt(std::uint32_t index, SDI::RectangleC* rectangle) const;
  std::uint32_t GetNumOfRectangles() const;
  void ClearRectangles();
  /// Of the rectangles that count. A query with a system without positions raises
  /// ERR_Wrong_Coordinate_System.
  CheckResultT CheckConsistency() const;
};

struct TechPointDistanceSortFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointDistanceSortFilterC;
};

/// Makes the order by place one by the distance from a point. It leaves no point out.
class DbTechPointDistanceSortFilterC : public KindHandleC<TechPointDistanceSortFilterKind>,
                                       public TechPointPlaceFilterTypes {
public:
  DbTechPointDistanceSortFilterC();
  DbTechPointDistanceSortFilterC(const SDI::CoordinateReferenceSystemC& system,
                                 const SDI::CoordinatePointC& point);
  using KindHandleC::KindHandleC;
  ~DbTechPointDistanceSortFilterC() override;

  SDI::CoordinateReferenceSystemC GetCRS() const;
  void SetCRS(const SDI::CoordinateReferenceSystemC& system);
  SDI::CoordinatePointC GetReferencePoint() const;
  void SetReferencePoint(const SDI::CoordinatePointC& point);
  CheckResultT CheckConsistency() const;
};

struct TechPointInstrumentGroupFilterKind {
  using Base = DbTechnicalPointFilterC;
  using Class = TechPointInstrumentGroupFilterC;
};

/// Points that instruments of certain groups have measured, or of all others.
/// ERR_Too_Many_Filter_Values from a query with more than 7 groups; without groups it admits
/// everything.
class DbTechPointInstrumentGroupFilterC : public KindHandleC<TechPointInstrumentGroupFilterKind> {
public:
  using InstrumentGroupKindT = SDI::PositionC::InstrumentGroupKindT;

  DbTechPointInstrumentGroupFilterC();
  DbTechPointInstrumentGroupFilterC(InstrumentGroupKindT group, bool exclusion);
  using KindHandleC::KindHandleC;
  ~DbTechPointInstrumentGroupFilterC() override;

  void AppendInstrumentGroup(InstrumentGroupKindT group);
  int GetCount() const;
  std::uint32_t GetInstrumentGroupAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearInstrumentGroups();
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

}  // namespace ODM

#pragma GCC visibility pop
