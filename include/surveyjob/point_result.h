// What an application found out about a technical point, with the point's role in that application;
// the results of one application, and their filters.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class PointResParentFilterC;
class PointResRolenameFilterC;
class PointResStatusFilterC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbGenericResultC;

class DbPointResultC : public ObjectHandleC<PointResultFamily>, public PointResultTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbPointResultC() override;
  static DbPointResultC* CreatePointResult(DbDatabaseC* database);
  static DbPointResultC* CreatePointResult(DbDatabaseC* database, const DbPointResultC* prototype);

  const char* GetRoleName() const;
  void SetRoleName(const char* name);  // 16 bytes; a stored result needs one
  double GetTimeStamp() const;
  void SetTimeStamp(double time);
  std::uint32_t GetSequenceNumber() const;
  void SetSequenceNumber(std::uint32_t number);
  /// ERR_Foreign_Reference for a point, or an application, of another database.
  DbTechnicalPointRefC GetTechnicalPoint() const;
  void SetTechnicalPoint(const DbTechnicalPointRefC& point);
  DbApplicationRefC GetApplication() const;
  void SetApplication(const DbApplicationRefC& application);
  std::uint16_t GetPointResultFlag() const;
  void ModifyPointResultFlag(std::uint16_t set, std::uint16_t clear);

  /// Get... makes a result of the type when there is none yet, Peek... gives null then.
  DbGenericResultC* GetGenericPointResData(const char* resultType);
  const DbGenericResultC* PeekGenericPointResData() const;
  void SetGenericPointResData(DbGenericResultC* result);  // null is ignored
};

class DbPointResultRefC : public ReferenceHandleC<PointResultFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbPointResultRefC() override;
};

class DbPointResultIteratorC : public IteratorHandleC<PointResultFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbPointResultIteratorC() override;
};

class DbPointResultSortCriterionC : public SortCriterionHandleC<PointResultFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbPointResultSortCriterionC() override;
};

class DbPointResultExtentC : public ExtentHandleC<PointResultFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbPointResultExtentC() override;
};

class DbPointResultFilterC : public FilterHandleC<PointResultFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbPointResultFilterC() override;
};

class DbPointResultFilterListC : public FilterListHandleC<PointResultFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbPointResultFilterListC() override;
};

struct PointResRolenameFilterKind {
  using Base = DbPointResultFilterC;
  using Class = PointResRolenameFilterC;
};

/// Results with exactly this role. An empty name admits everything.
class DbPointResRolenameFilterC : public KindHandleC<PointResRolenameFilterKind> {
public:
  explicit DbPointResRolenameFilterC(const char* name);
  using KindHandleC::KindHandleC;
  ~DbPointResRolenameFilterC() override;

  const char* GetRolename() const;
  void SetRolename(const char* name);  // 16 bytes
};

struct PointResStatusFilterKind {
  using Base = DbPointResultFilterC;
  using Class = PointResStatusFilterC;
};

/// Results whose flags have all bits of the positive mask and none of the negative one.
/// ERR_Invalid_Enum_Value from a query with other bits than 0x3.
class DbPointResStatusFilterC : public KindHandleC<PointResStatusFilterKind> {
public:
  explicit DbPointResStatusFilterC(std::uint16_t positiveMask = 0, std::uint16_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbPointResStatusFilterC() override;

  std::uint16_t GetPositiveMask() const;
  void SetPositiveMask(std::uint16_t mask);
  std::uint16_t GetNegativeMask() const;
  void SetNegativeMask(std::uint16_t mask);
};

struct PointResParentFilterKind {
  using Base = DbPointResultFilterC;
  using Class = PointResParentFilterC;
};

/// The results of one application. Null admits everything, and so does one that is not stored.
class DbPointResParentFilterC : public KindHandleC<PointResParentFilterKind> {
public:
  explicit DbPointResParentFilterC(const DbApplicationRefC& application);
  using KindHandleC::KindHandleC;
  ~DbPointResParentFilterC() override;

  DbApplicationRefC GetParent() const;
  void SetParent(const DbApplicationRefC& application);
};

class DbPointResultSetC : public ChildSetHandleC<PointResultFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbPointResultSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
