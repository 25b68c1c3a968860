// A measurement of a total station, with what applied when it was taken; the measurements of one
// application, and their filters.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class ZNTMeasParentFilterC;
class ZNTMeasStatusFilterC;
class ZNTMeasTechPointFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;

class DbZNTMeasurementC : public ObjectHandleC<ZNTMeasurementFamily>, public ZNTMeasurementTypes {
public:
  DbZNTMeasurementC() = default;
  using ObjectHandleC::ObjectHandleC;
  DbZNTMeasurementC(const DbZNTMeasurementC&) = default;
  /// Copies nothing, unlike that of other objects: a measurement keeps what it has.
  DbZNTMeasurementC& operator=(const DbZNTMeasurementC&) { return *this; }
  ~DbZNTMeasurementC() override;
  static DbZNTMeasurementC* CreateZNTMeasurement(DbDatabaseC* database);
  static DbZNTMeasurementC* CreateZNTMeasurement(DbDatabaseC* database,
                                                 const DbZNTMeasurementC* prototype);

  /// To be stored it needs all five. ERR_Foreign_Reference for an object of another database.
  DbTechnicalPointRefC GetResultTechPoint() const;
  void SetResultTechPoint(const DbTechnicalPointRefC& point);
  DbZNTInstrumentSetupRefC GetZNTInstrumentSetup() const;
  void SetZNTInstrumentSetup(const DbZNTInstrumentSetupRefC& setup);
  DbZNTCalibrationRefC GetZNTCalibration() const;
  void SetZNTCalibration(const DbZNTCalibrationRefC& calibration);
  DbApplicationRefC GetApplication() const;
  void SetApplication(const DbApplicationRefC& application);
  DbZNTCorrectionRefC GetZNTCorrection() const;
  void SetZNTCorrection(const DbZNTCorrectionRefC& correction);
  SDI::ZNTMeasDataC GetZNTMeasData() const;
  void SetZNTMeasData(const SDI::ZNTMeasDataC& data);
  MeasurementPurposeKindT GetMeasurementPurpose() const;
  void SetMeasurementPurpose(MeasurementPurposeKindT purpose);  // files keep the low byte

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetMeasurementResult(const char* resultType);
  const DbGenericResultC* PeekMeasurementResult() const;
  void SetMeasurementResult(DbGenericResultC* result);  // null is ignored
};

class DbZNTMeasurementRefC : public ReferenceHandleC<ZNTMeasurementFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbZNTMeasurementRefC() override;
};

class DbZNTMeasurementIteratorC : public IteratorHandleC<ZNTMeasurementFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbZNTMeasurementIteratorC() override;
};

class DbZNTMeasurementSortCriterionC : public SortCriterionHandleC<ZNTMeasurementFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbZNTMeasurementSortCriterionC() override;
};

class DbZNTMeasurementExtentC : public ExtentHandleC<ZNTMeasurementFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbZNTMeasurementExtentC() override;
};

class DbZNTMeasurementFilterC : public FilterHandleC<ZNTMeasurementFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbZNTMeasurementFilterC() override;
};

class DbZNTMeasurementFilterListC : public FilterListHandleC<ZNTMeasurementFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbZNTMeasurementFilterListC() override;
};

struct ZNTMeasStatusFilterKind {
  using Base = DbZNTMeasurementFilterC;
  using Class = ZNTMeasStatusFilterC;
};

/// Measurements whose data have a status with all bits of the positive mask and none of the
/// negative one. ERR_Invalid_Enum_Value from a query with other bits than 0x7FE6.
class DbZNTMeasStatusFilterC : public KindHandleC<ZNTMeasStatusFilterKind> {
public:
  explicit DbZNTMeasStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbZNTMeasStatusFilterC() override;

  std::uint32_t GetPositiveMask() const;
  void SetPositiveMask(std::uint32_t mask);
  std::uint32_t GetNegativeMask() const;
  void SetNegativeMask(std::uint32_t mask);
};

struct ZNTMeasTechPointFilterKind {
  using Base = DbZNTMeasurementFilterC;
  using Class = ZNTMeasTechPointFilterC;
};

/// The measurements that resulted in one point. Null admits everything, and so does a point that is
/// not stored.
class DbZNTMeasTechPointFilterC : public KindHandleC<ZNTMeasTechPointFilterKind> {
public:
  explicit DbZNTMeasTechPointFilterC(const DbTechnicalPointRefC& point);
  using KindHandleC::KindHandleC;
  ~DbZNTMeasTechPointFilterC() override;

  DbTechnicalPointRefC GetTechPointRef() const;
  void SetTechPointRef(const DbTechnicalPointRefC& point);
};

struct ZNTMeasParentFilterKind {
  using Base = DbZNTMeasurementFilterC;
  using Class = ZNTMeasParentFilterC;
};

/// The measurements of one application. Null admits everything, and so does one that is not stored;
/// ERR_Wrong_Type for a reference to anything else.
class DbZNTMeasParentFilterC : public KindHandleC<ZNTMeasParentFilterKind> {
public:
  explicit DbZNTMeasParentFilterC(const DbRefAnyC& parent);
  using KindHandleC::KindHandleC;
  ~DbZNTMeasParentFilterC() override;

  DbRefAnyC GetParent() const;
  void SetParent(const DbRefAnyC& parent);
};

class DbZNTMeasurementSetC : public ChildSetHandleC<ZNTMeasurementFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbZNTMeasurementSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
