// A run of a field program: what it was, what it worked with and what it left behind.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class AllIteratorC;
class ApplDomainFilterC;
class ApplTypeFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbAllIteratorC;
class DbGenericResultC;

class DbApplicationC : public ObjectHandleC<ApplicationFamily>, public ApplicationTypes {
public:
  /// ERR_Wrong_Application_Type for a type above 65535.
  explicit DbApplicationC(ApplDomainKindT domainKind = 0, std::uint32_t type = 0);
  DbApplicationC(const wchar_t* id, ApplDomainKindT domainKind, std::uint32_t type);
  using ObjectHandleC::ObjectHandleC;
  ~DbApplicationC() override;
  static DbApplicationC* CreateApplication(DbDatabaseC* database);
  static DbApplicationC* CreateApplication(DbDatabaseC* database, const DbApplicationC* prototype);

  const wchar_t* GetApplId() const;
  void SetApplId(const wchar_t* id);  // 32 characters; a stored application needs one
  std::uint32_t GetVersion() const;
  void SetVersion(std::uint32_t version);
  ApplDomainKindT GetApplDomainKind() const;
  void SetApplDomainKind(ApplDomainKindT kind);
  std::uint32_t GetApplType() const;
  /// 15000 to 65535; types below are given once, to the constructor: ERR_Wrong_Application_Type.
  void SetApplType(std::uint32_t type);
  std::uint32_t GetApplInfoFlag() const;
  void ModifyApplInfoFlag(std::uint32_t set, std::uint32_t clear);
  std::uint32_t GetLinkedObjectStatus() const;
  void ModifyLinkedObjectStatus(std::uint32_t set, std::uint32_t clear);
  double GetCreationTime() const;
  void SetCreationTime(double time);
  double GetModificationTime() const;
  void SetModificationTime(double time);
  /// ERR_Foreign_Reference for an instrument, or a set-up, of another database.
  DbInstrumentInfoRefC GetInstrumentInfo() const;
  void SetInstrumentInfo(const DbInstrumentInfoRefC& info);
  DbZNTInstrumentSetupRefC GetInstrumentSetup() const;
  void SetInstrumentSetup(const DbZNTInstrumentSetupRefC& setup);

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericSettings(const char* resultType);
  const DbGenericResultC* PeekGenericSettings() const;
  void SetGenericSettings(DbGenericResultC* settings);  // null removes them
  DbGenericResultC* GetGenericResult(const char* resultType);
  const DbGenericResultC* PeekGenericResult() const;
  void SetGenericResult(DbGenericResultC* result);  // null is ignored

  /// What the application has left behind. The sets belong to it.
  const DbPointResultSetC* GetPointResultSet() const;
  const DbFeatureResultSetC* GetFeatureResultSet() const;
  const DbZNTMeasurementSetC* GetZNTMeasurementSet() const;
  bool HasPointResults() const;
  bool HasFeatureResults() const;
  bool HasZNTMeasurements() const;
  /// Starts a walk through all of that and the instruments. The mask adds to what the walk leaves
  /// out already; the tester, which may be null, must outlive the walk.
  void SelectAllRelatedItems(DbAllIteratorC& iterator, std::uint32_t excludeMask,
                             DbAbortTesterI* tester) const;

  /// Settings and results that only the other application has don't count.
  bool IsEqual(const DbApplicationC& other, bool compareReferences) const;
};

class DbApplicationRefC : public ReferenceHandleC<ApplicationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbApplicationRefC() override;
};

class DbApplicationIteratorC : public IteratorHandleC<ApplicationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbApplicationIteratorC() override;
};

class DbApplicationSortCriterionC : public SortCriterionHandleC<ApplicationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbApplicationSortCriterionC() override;
};

class DbApplicationExtentC : public ExtentHandleC<ApplicationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbApplicationExtentC() override;
};

class DbApplicationFilterC : public FilterHandleC<ApplicationFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbApplicationFilterC() override;
};

class DbApplicationFilterListC : public FilterListHandleC<ApplicationFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbApplicationFilterListC() override;
};

struct ApplTypeFilterKind {
  using Base = DbApplicationFilterC;
  using Class = ApplTypeFilterC;
};

/// Applications of certain types, or of all others. ERR_Too_Many_Filter_Values from a query with
/// more than 64 types; without types it admits everything.
class DbApplTypeFilterC : public KindHandleC<ApplTypeFilterKind> {
public:
  DbApplTypeFilterC();
  DbApplTypeFilterC(std::uint32_t type, bool exclusion);
  using KindHandleC::KindHandleC;
  ~DbApplTypeFilterC() override;

  void AppendApplicationType(std::uint32_t type);
  int GetCount() const;
  std::uint32_t GetApplicationTypeAt(int index) const;  // ERR_Out_Of_Range outside the list
  void ClearApplTypes();
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

struct ApplDomainFilterKind {
  using Base = DbApplicationFilterC;
  using Class = ApplDomainFilterC;
};

/// Applications of certain domain kinds, or of all others. The mask has bit n for kind n, 0 to 3;
/// ERR_Invalid_Enum_Value from a query with other bits. A mask of 0 admits everything.
class DbApplDomainFilterC : public KindHandleC<ApplDomainFilterKind> {
public:
  explicit DbApplDomainFilterC(std::uint32_t domain = 0, bool exclusion = false);
  using KindHandleC::KindHandleC;
  ~DbApplDomainFilterC() override;

  std::uint32_t GetApplicationDomain() const;
  void SetApplicationDomain(std::uint32_t domain);
  bool GetExclusionMode() const;
  void SetExclusionMode(bool exclusion);
};

/// The walk over everything that belongs to one application, in the order of time: first the
/// instrument and the set-up of the application itself, then its measurements, point results, free
/// codes and feature results. Before a measurement comes whatever has changed since the last one:
/// instrument, set-up, calibration, correction.
///
///   DbAllIteratorC walk;
///   for (application->SelectAllRelatedItems(walk, 0, nullptr); walk.Not_done(); walk.Advance()) {
///     switch (walk.GetTypeOfCurrentItem()) { ... }
///   }
class DbAllIteratorC : public DbIterator_Ref_BaseC, public AllIteratorTypes {
public:
  DbAllIteratorC();
  explicit DbAllIteratorC(std::same_as<API::ImplObjectC> auto* walk) : DbIterator_Ref_BaseC(walk) {}
  /// A copy stands where its source stands. ERR_Null_Pointer for a walk that was never started.
  DbAllIteratorC(const DbAllIteratorC& other);
  DbAllIteratorC& operator=(const DbAllIteratorC& other);
  ~DbAllIteratorC() override;

  DbApplicationRefC GetCreatorApplication() const;
  /// Bit n - 1 leaves out the items of type n. It stays from one walk to the next.
  std::uint32_t GetExcludeMask() const;
  void ModifyExcludeMask(std::uint32_t set, std::uint32_t clear);

  ItemTypeEnumT GetTypeOfCurrentItem() const;
  /// The last item of each kind that the walk has met. ERR_Iterator_Exhausted when the walk stands
  /// nowhere.
  DbInstrumentInfoRefC GetCurrentInstrumentInfo() const;
  DbZNTInstrumentSetupRefC GetCurrentZNTInstrumentSetup() const;
  DbZNTCalibrationRefC GetCurrentZNTCalibration() const;
  DbZNTCorrectionRefC GetCurrentZNTCorrection() const;
  DbZNTMeasurementRefC GetCurrentZNTMeasurement() const;
  DbPointResultRefC GetCurrentPointResult() const;
  DbFreeCodeRefC GetCurrentFreeCode() const;
  DbFeatureResultRefC GetCurrentFeatureResult() const;
  AllIteratorC* GetImpl() const;
};

}  // namespace ODM

#pragma GCC visibility pop
