// The job itself: the one object in which a job database keeps its name, its people, its settings
// and its times.
#pragma once

#include <surveyjob/handles.h>
#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <cstdint>

#pragma GCC visibility push(default)

namespace ODM {

class DbJobC : public ObjectHandleC<JobFamily>, public JobTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbJobC() override;
  /// A database has its one job already (DbDatabaseC::GetJobObject), so the new one never enters
  /// it: it goes with its handle, which the caller deletes.
  static DbJobC* CreateJob(DbDatabaseC* database);
  static DbJobC* CreateJob(DbDatabaseC* database, const DbJobC* prototype);

  /// 32 characters each, the comment 64. ERR_Invalid_Object_Name for an empty name.
  const wchar_t* GetName() const;
  void SetName(const wchar_t* name);
  const wchar_t* GetCreator() const;
  void SetCreator(const wchar_t* creator);
  const wchar_t* GetFieldParty() const;
  void SetFieldParty(const wchar_t* party);
  const wchar_t* GetClient() const;
  void SetClient(const wchar_t* client);
  const wchar_t* GetStreet() const;
  void SetStreet(const wchar_t* street);
  const wchar_t* GetMapReference() const;
  void SetMapReference(const wchar_t* reference);
  const wchar_t* GetComment() const;
  void SetComment(const wchar_t* comment);
  const wchar_t* GetCodelistName() const;
  void SetCodelistName(const wchar_t* name);

  float GetTimeZone() const;
  void SetTimeZone(float zone);
  signed char GetLeapSeconds() const;
  void SetLeapSeconds(signed char seconds);
  /// The two times don't mark the job as modified: they are written with its next change.
  double GetCreationTime() const;
  void SetCreationTime(double time);
  double GetLastModificationTime() const;
  void SetLastModificationTime(double time);
  KindT GetKind() const;
  void SetKind(KindT kind);
  SubKindT GetSubKind() const;
  void SetSubKind(SubKindT kind);
  std::uint16_t GetStatusFlag() const;
  void ModifyStatusFlag(std::uint16_t set, std::uint16_t clear);

  /// Of the job's code list.
  std::uint32_t GetCodelistManagerTemplateId() const;
  void SetCodelistManagerTemplateId(std::uint32_t id);
  CodeDescriptorTypes::SortCriterionEnumT GetCodeDescriptorSorting() const;
  void SetCodeDescriptorSorting(CodeDescriptorTypes::SortCriterionEnumT criterion);

  /// How points are averaged, and how far measurements may lie apart (metres).
  AveragingModeEnumT GetAveragingMode() const;
  void SetAveragingMode(AveragingModeEnumT mode);
  std::uint8_t GetDatumForAveraging() const;
  void ModifyDatumForAveraging(std::uint8_t set, std::uint8_t clear);
  float GetAvgLimitPos() const;
  void SetAvgLimitPos(float limit);
  float GetAvgLimitHgt() const;
  void SetAvgLimitHgt(float limit);
  float GetAbsDiffLimitEasting() const;
  void SetAbsDiffLimitEasting(float limit);
  float GetAbsDiffLimitNorthing() const;
  void SetAbsDiffLimitNorthing(float limit);
  float GetAbsDiffLimitHeight() const;
  void SetAbsDiffLimitHeight(float limit);
  float GetAbsDiffLimitCartesian_X() const;
  void SetAbsDiffLimitCartesian_X(float limit);
  float GetAbsDiffLimitCartesian_Y() const;
  void SetAbsDiffLimitCartesian_Y(float limit);
  float GetAbsDiffLimitCartesian_Z() const;
  void SetAbsDiffLimitCartesian_Z(float limit);
  double GetInterseptionCircle() const;
  void SetInterseptionCircle(double circle);

  /// The area that a program shows first.
  SDI::RectangleC GetInitialRectangleWGS84() const;
  void SetInitialRectangleWGS84(const SDI::RectangleC& rectangle);
  SDI::RectangleC GetInitialRectangleLocal() const;
  void SetInitialRectangleLocal(const SDI::RectangleC& rectangle);
  SDI::RectangleC GetInitialRectangleLocal2() const;
  void SetInitialRectangleLocal2(const SDI::RectangleC& rectangle);

  /// The database was written by a library whose format, or whose rules, this one does not know.
  bool GetVersionFailureFlag() const;
  bool GetSemanticFailureFlag() const;
  /// The size of the job's database in bytes; 0 for a job of the caller's own.
  std::uint32_t GetSize() const;
};

class DbJobRefC : public ReferenceHandleC<JobFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbJobRefC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
