// What an application found out about a feature, with the feature's role in that application; the
// results of one application, and their filters.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class FeatureResParentFilterC;
class FeatureResRolenameFilterC;
class FeatureResStatusFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;

class DbFeatureResultC : public ObjectHandleC<FeatureResultFamily>, public FeatureResultTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbFeatureResultC() override;
  static DbFeatureResultC* CreateFeatureResult(DbDatabaseC* database);
  static DbFeatureResultC* CreateFeatureResult(DbDatabaseC* database,
                                               const DbFeatureResultC* prototype);

  const char* GetRoleName() const;
  void SetRoleName(const char* name);  // 16 bytes; a stored result needs one
  double GetTimeStamp() const;
  void SetTimeStamp(double time);
  std::uint32_t GetSequenceNumber() const;
  void SetSequenceNumber(std::uint32_t number);
  /// ERR_Foreign_Reference for a feature, or an application, of another database.
  DbFeatureRefC GetFeature() const;
  void SetFeature(const DbFeatureRefC& feature);
  DbApplicationRefC GetApplication() const;
  void SetApplication(const DbApplicationRefC& application);
  std::uint16_t GetFeatureResultFlag() const;
  void ModifyFeatureResultFlag(std::uint16_t set, std::uint16_t clear);

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericFeatureResData(const char* resultType);
  const DbGenericResultC* PeekGenericFeatureResData() const;
  void SetGenericFeatureResData(DbGenericResultC* result);  // null is ignored
};

class DbFeatureResultRefC : public ReferenceHandleC<FeatureResultFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbFeatureResultRefC() override;
};

class DbFeatureResultIteratorC : public IteratorHandleC<FeatureResultFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbFeatureResultIteratorC() override;
};

class DbFeatureResultSortCriterionC : public SortCriterionHandleC<FeatureResultFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbFeatureResultSortCriterionC() override;
};

class DbFeatureResultExtentC : public ExtentHandleC<FeatureResultFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbFeatureResultExtentC() override;
};

class DbFeatureResultFilterC : public FilterHandleC<FeatureResultFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbFeatureResultFilterC() override;
};

class DbFeatureResultFilterListC : public FilterListHandleC<FeatureResultFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbFeatureResultFilterListC() override;
};

struct FeatureResultRolenameFilterKind {
  using Base = DbFeatureResultFilterC;
  using Class = FeatureResRolenameFilterC;
};

/// Results with exactly this role. An empty name admits everything.
class DbFeatureResultRolenameFilterC : public KindHandleC<FeatureResultRolenameFilterKind> {
public:
  explicit DbFeatureResultRolenameFilterC(const char* name);
  using KindHandleC::KindHandleC;
  ~DbFeatureResultRolenameFilterC() override;

  const char* GetRolename() const;
  void SetRoleName(const char* name);  // 16 bytes
};

struct FeatureResultStatusFilterKind {
  using Base = DbFeatureResultFilterC;
  using Class = FeatureResStatusFilterC;
};

/// Results whose flags have all bits of the positive mask and none of the negative one.
/// ERR_Invalid_Enum_Value from a query with other bits than 1 and 2.
class DbFeatureResultStatusFilterC : public KindHandleC<FeatureResultStatusFilterKind> {
public:
  explicit DbFeatureResultStatusFilterC(std::uint16_t positiveMask = 0,
                                        std::uint16_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbFeatureResultStatusFilterC() override;

  std::uint16_t GetPositiveMask() const;
  void SetPositiveMask(std::uint16_t mask);
  std::uint16_t GetNegativeMask() const;
  void SetNegativeMask(std::uint16_t mask);
};

struct FeatureResultParentFilterKind {
  using Base = DbFeatureResultFilterC;
  using Class = FeatureResParentFilterC;
};

/// The results of one application. Null admits everything.
class DbFeatureResultParentFilterC : public KindHandleC<FeatureResultParentFilterKind> {
public:
  explicit DbFeatureResultParentFilterC(const DbApplicationRefC& application);
  using KindHandleC::KindHandleC;
  ~DbFeatureResultParentFilterC() override;

  DbApplicationRefC GetParent() const;
  void SetParent(const DbApplicationRefC& application);
};

class DbFeatureResultSetC : public ChildSetHandleC<FeatureResultFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbFeatureResultSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
