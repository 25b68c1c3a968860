// The job itself: the one object in which a job database keeps its name, its people, its settings
// and its times.
#pragma once

#include <surveyjob/handles.h>
#include <surveyjob/types.h>
#include <surveyjob/values.h>

#include <concepts>
#include <cstdint>

namespace ODM {

class JobImportMementoC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// What an import run has copied: it leads from objects of one job to their counterparts in the
/// other.
class DbJobImportMementoC : public API::BaseC {
public:
  DbJobImportMementoC();
  explicit DbJobImportMementoC(std::same_as<API::ImplObjectC> auto* memento)
      : API::BaseC(memento) {}
  DbJobImportMementoC(const DbJobImportMementoC& other);
  DbJobImportMementoC& operator=(const DbJobImportMementoC& other);
  ~DbJobImportMementoC() override;

  /// The destination becomes the counterpart of the source's object, or null when there is none.
  /// Who looks for a point asks for one of its positions: the number of the point may have changed
  /// since.
  void MapReference(const DbRefAnyC& source, DbRefAnyC& destination) const;
  JobImportMementoC* GetImpl() const;
};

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

  // ---- Copies from one open job into another
  //
  //   DbJobImportMementoC memento;
  //   DbJobC::PrepareImport(memento);
  //   DbJobC::ImportApplications(&field, &office, memento, nullptr, false);
  //   DbJobC::ImportTechnicalPoints(&field, &office, memento, nullptr, false);
  //   DbJobC::FinishImport(memento);
  //
  // Any imports in any order make a run. With one memento no object is copied twice, and references
  // of copies lead to copies; one to what has not come by then is null. What an application has
  // left behind since it came, the next import brings. A copy that was deleted in the destination
  // meanwhile comes again when a new one can't do without it. Each import gives the number of new
  // objects.
  //
  // The memento knows jobs by their DbDatabaseC, which may close and open them between two imports:
  // through another one the same job counts as a new one, whose points are refused or come twice.
  // It can't be stored: when the program begins anew, the field begins a new job, too.
  //
  // Only code groups, codes and the averages of points are matched with what the destination has,
  // and points that have come before and were measured anew. Anything else that it has already
  // under the same name, such as a point id, is refused (ERR_Duplicate_Key), since it may be
  // another thing; also a known station that the source has got from there. So work that shares
  // points with an earlier import needs that one's memento.
  //
  // When something is refused, give what is there another name, and call again. If both are the
  // same point, move the positions from there to the one that has come, and delete the point that
  // they leave: later imports of both jobs find the one that is left. Of a coordinate class that a
  // point has only once, the position that is there gets class 35 before another one can come.
  //
  // What stays behind: codes at points and features, free codes, relations of features, features
  // that no result names, reference stations, attachments, the files of models, measurements whose
  // point was deleted, and of the points that a set-up names all but its station. The memento tells
  // a program where to add it. Nor does the destination hear what becomes of things that have come:
  // a line that went on ends where it did, and a measurement that the field has deleted as wrong is
  // still there.
  //
  // Coordinates come as they are. Nothing is converted where the destination has another grid: a
  // program compares the transformation sets of the two jobs first. Lines come with the corners
  // that they have, and are not locked to points any more.
  //
  // The copies are committed in groups of some 1,000, and other tasks and programs work in between.
  // An import runs transactions of its own: ERR_Transaction_Active when the task has one. The
  // destination must be open for writing (ERR_Cannot_Open_Database), the source need not.
  //
  // After an error all that was committed stays. Mend the cause and call again with the same
  // memento: then comes what is missing, and nothing a second time.
  //
  // When the program is killed, the source is as it was. The destination opens and has the groups
  // committed so far; no reference in it leads astray, but an application may lack a part of its
  // log. The memento is gone, so the import can't go on: begin again with the destination as it was
  // before, of which a careful program has a copy.

  /// Both empty the memento.
  static void PrepareImport(DbJobImportMementoC& memento);
  static void FinishImport(DbJobImportMementoC& memento);
  /// Applications with their settings and results and all that they have left behind: instruments,
  /// set-ups, calibrations, corrections, measurements, results of points and features, and the
  /// points, vectors and features that these name. Null stands for no filter here and below.
  /// ERR_Not_Implemented with `importCodes`.
  static std::uint32_t ImportApplications(DbDatabaseC* source, DbDatabaseC* destination,
                                          DbJobImportMementoC& memento,
                                          const DbApplicationFilterC* filter, bool importCodes);
  /// Without a filter deleted points come, too.
  static std::uint32_t ImportTechnicalPoints(DbDatabaseC* source, DbDatabaseC* destination,
                                             DbJobImportMementoC& memento,
                                             const DbTechnicalPointFilterC* filter,
                                             bool importCodes);
  /// All code groups, and codes with their attributes. A group that the destination has by name is
  /// used there; a code is found, and not copied, when its shortcut is taken or its id is there for
  /// the same use: the memento knows it, but not its attributes. The two numbers tell how many
  /// codes were copied and how many found, also after an error.
  static std::uint32_t ImportCodeDescriptors(DbDatabaseC* source, DbDatabaseC* destination,
                                             DbJobImportMementoC& memento,
                                             std::uint32_t& descriptorsCopied,
                                             std::uint32_t& descriptorsFound,
                                             const DbCodeDescriptorFilterC* filter);
  /// A coordinate system: the set, its ellipsoid, models, projection and transformations, and their
  /// control points. ERR_Object_Not_Found when it has been deleted. Who gives a job another system
  /// deletes the present one first, with its parts: the new ones may need their names.
  static std::uint32_t ImportTransformationSet(const DbTransformationSetRefC& set,
                                               DbDatabaseC* destination,
                                               DbJobImportMementoC& memento);
};

class DbJobRefC : public ReferenceHandleC<JobFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbJobRefC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
