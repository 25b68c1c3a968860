// The job itself: the one object in which a job database keeps its name, its people, its settings
// and its times.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class JobImportMementoC;

class JobC : public PersistentC<JobC> {
public:
  using KindT = JobTypes::KindT;
  using SubKindT = JobTypes::SubKindT;
  using AveragingModeEnumT = JobTypes::AveragingModeEnumT;
  using SortCriterionEnumT = CodeDescriptorTypes::SortCriterionEnumT;
  static constexpr std::uint32_t MAX_JOB_NAME_SIZE = 32;
  static constexpr std::uint32_t MAX_CREATOR_SIZE = 32;
  static constexpr std::uint32_t MAX_FIELD_PARTY_SIZE = 32;
  static constexpr std::uint32_t MAX_CLIENT_SIZE = 32;
  static constexpr std::uint32_t MAX_STREET_SIZE = 32;
  static constexpr std::uint32_t MAX_MAP_REFERENCE_SIZE = 32;
  static constexpr std::uint32_t MAX_COMMENT_SIZE = 64;

  /// Everything that a job says of itself.
  struct HeaderT {
    WStringC<MAX_JOB_NAME_SIZE> name;
    WStringC<MAX_CREATOR_SIZE> creator;
    WStringC<MAX_FIELD_PARTY_SIZE> fieldParty;
    WStringC<MAX_CLIENT_SIZE> client;
    WStringC<MAX_STREET_SIZE> street;
    WStringC<MAX_MAP_REFERENCE_SIZE> mapReference;
    WStringC<MAX_COMMENT_SIZE> comment;
    float timeZone = 0;
    signed char leapSeconds = 0;
    double creationTime = 0;
    double lastModificationTime = 0;
    float avgLimitPos = 0.05f;
    float avgLimitHgt = 0.05f;
    double interseptionCircle = 0;
    KindT kind = 0;
    SubKindT subKind = 0;
    std::uint32_t codelistManagerTemplateId = 0;
    std::uint32_t statusFlag = 0;
    AveragingModeEnumT averagingMode = 0;
    std::uint32_t datumForAveraging = 0;
    SortCriterionEnumT codeDescriptorSorting = 0;
    float absDiffLimitEasting = 0.07f;
    float absDiffLimitNorthing = 0.07f;
    float absDiffLimitHeight = 0.07f;
    float absDiffLimitCartesianX = 0.07f;
    float absDiffLimitCartesianY = 0.07f;
    float absDiffLimitCartesianZ = 0.07f;
    WStringC<MAX_JOB_NAME_SIZE> codelistName;
    RectangleC initialRectangleWGS84;
    RectangleC initialRectangleLocal;
    RectangleC initialRectangleLocal2;
    bool versionFailure = false;   // the database was written by a newer library
    bool semanticFailure = false;  // something in it does not fit together
  };

  /// Never enters a database: a database has its one job already.
  JobC();
  /// From storage.
  JobC(const ObjectIdC& id, const HeaderT& header);

  const wchar_t* getName() const { return header_.name.wcstr(); }
  void setName(const wchar_t* name);  // ERR_Invalid_Object_Name for an empty one
  const wchar_t* getCreator() const { return header_.creator.wcstr(); }
  void setCreator(const wchar_t* creator) { setText(header_.creator, creator); }
  const wchar_t* getFieldParty() const { return header_.fieldParty.wcstr(); }
  void setFieldParty(const wchar_t* party) { setText(header_.fieldParty, party); }
  const wchar_t* getClient() const { return header_.client.wcstr(); }
  void setClient(const wchar_t* client) { setText(header_.client, client); }
  const wchar_t* getStreet() const { return header_.street.wcstr(); }
  void setStreet(const wchar_t* street) { setText(header_.street, street); }
  const wchar_t* getMapReference() const { return header_.mapReference.wcstr(); }
  void setMapReference(const wchar_t* text) { setText(header_.mapReference, text); }
  const wchar_t* getComment() const { return header_.comment.wcstr(); }
  void setComment(const wchar_t* comment) { setText(header_.comment, comment); }
  const wchar_t* getCodelistName() const { return header_.codelistName.wcstr(); }
  void setCodelistName(const wchar_t* name) { setText(header_.codelistName, name); }

  float getTimeZone() const { return header_.timeZone; }
  void setTimeZone(float zone) { set(header_.timeZone, zone); }
  signed char getLeapSeconds() const { return header_.leapSeconds; }
  void setLeapSeconds(signed char seconds) { set(header_.leapSeconds, seconds); }
  /// The two times don't mark the job: they are written with its next change.
  double getCreationTime() const { return header_.creationTime; }
  void setCreationTime(double time) { header_.creationTime = time; }
  double getLastModificationTime() const { return header_.lastModificationTime; }
  void setLastModificationTime(double time) { header_.lastModificationTime = time; }

  float getAvgLimitPos() const { return header_.avgLimitPos; }
  void setAvgLimitPos(float limit) { set(header_.avgLimitPos, limit); }
  float getAvgLimitHgt() const { return header_.avgLimitHgt; }
  void setAvgLimitHgt(float limit) { set(header_.avgLimitHgt, limit); }
  double getInterseptionCircle() const { return header_.interseptionCircle; }
  void setInterseptionCircle(double circle) { set(header_.interseptionCircle, circle); }
  KindT getKind() const { return header_.kind; }
  void setKind(KindT kind) { set(header_.kind, kind); }
  SubKindT getSubKind() const { return header_.subKind; }
  void setSubKind(SubKindT kind) { set(header_.subKind, kind); }
  std::uint32_t getCodelistManagerTemplateId() const { return header_.codelistManagerTemplateId; }
  void setCodelistManagerTemplateId(std::uint32_t id) {
    set(header_.codelistManagerTemplateId, id);
  }
  std::uint32_t getStatusFlag() const { return header_.statusFlag; }
  void modifyStatusFlag(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(header_.statusFlag, set, clear);
  }
  AveragingModeEnumT getAveragingMode() const { return header_.averagingMode; }
  void setAveragingMode(AveragingModeEnumT mode) { set(header_.averagingMode, mode); }
  std::uint32_t getDatumForAveraging() const { return header_.datumForAveraging; }
  void modifyDatumForAveraging(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(header_.datumForAveraging, set, clear);
  }
  SortCriterionEnumT getCodeDescriptorSorting() const { return header_.codeDescriptorSorting; }
  void setCodeDescriptorSorting(SortCriterionEnumT c) { set(header_.codeDescriptorSorting, c); }
  float getAbsDiffLimitEasting() const { return header_.absDiffLimitEasting; }
  void setAbsDiffLimitEasting(float limit) { set(header_.absDiffLimitEasting, limit); }
  float getAbsDiffLimitNorthing() const { return header_.absDiffLimitNorthing; }
  void setAbsDiffLimitNorthing(float limit) { set(header_.absDiffLimitNorthing, limit); }
  float getAbsDiffLimitHeight() const { return header_.absDiffLimitHeight; }
  void setAbsDiffLimitHeight(float limit) { set(header_.absDiffLimitHeight, limit); }
  float getAbsDiffLimitCartesian_X() const { return header_.absDiffLimitCartesianX; }
  void setAbsDiffLimitCartesian_X(float limit) { set(header_.absDiffLimitCartesianX, limit); }
  float getAbsDiffLimitCartesian_Y() const { return header_.absDiffLimitCartesianY; }
  void setAbsDiffLimitCartesian_Y(float limit) { set(header_.absDiffLimitCartesianY, limit); }
  float getAbsDiffLimitCartesian_Z() const { return header_.absDiffLimitCartesianZ; }
  void setAbsDiffLimitCartesian_Z(float limit) { set(header_.absDiffLimitCartesianZ, limit); }

  const RectangleC& getInitialRectangleWGS84() const { return header_.initialRectangleWGS84; }
  void setInitialRectangleWGS84(const RectangleC& r) { set(header_.initialRectangleWGS84, r); }
  const RectangleC& getInitialRectangleLocal() const { return header_.initialRectangleLocal; }
  void setInitialRectangleLocal(const RectangleC& r) { set(header_.initialRectangleLocal, r); }
  const RectangleC& getInitialRectangleLocal2() const { return header_.initialRectangleLocal2; }
  void setInitialRectangleLocal2(const RectangleC& r) { set(header_.initialRectangleLocal2, r); }

  bool getVersionFailureFlag() const { return header_.versionFailure; }
  bool getSemanticFailureFlag() const { return header_.semanticFailure; }

  /// The size of the job's database in bytes; 0 for a transient job, ERR_Database_Closed when the
  /// database is gone.
  std::uint32_t getSize() const;

  // ---- Copies from one open job into another (object_layer/import)

  /// One run: prepare, any of the imports in any order, finish, with one memento. Each import runs
  /// transactions of its own (ERR_Transaction_Active when the task has one) and gives the number of
  /// new objects in the destination. After an error the next call with the same memento brings what
  /// is missing.
  static void prepareImport(JobImportMementoC& memento);
  /// Null stands for no filter. ERR_Null_Pointer without a database; ERR_Not_Implemented for the
  /// codes of points.
  static std::uint32_t importApplications(d_DatabaseC* source, d_DatabaseC* destination,
                                          JobImportMementoC& memento,
                                          const FilterC<ApplicationC>* filter, bool importCodes);
  static std::uint32_t importTechnicalPoints(d_DatabaseC* source, d_DatabaseC* destination,
                                             JobImportMementoC& memento,
                                             const FilterC<TechnicalPointC>* filter,
                                             bool importCodes);
  /// Counts up, too, how many code descriptors were copied and how many were there already.
  static std::uint32_t importCodeDescriptors(d_DatabaseC* source, d_DatabaseC* destination,
                                             JobImportMementoC& memento, std::uint32_t& numImported,
                                             std::uint32_t& numExisting,
                                             const FilterC<CodeDescriptorC>* filter);
  static std::uint32_t importTransformationSet(const d_RefC<TransformationSetC>& source,
                                               d_DatabaseC* destination,
                                               JobImportMementoC& memento);
  static void finishImport(JobImportMementoC& memento);

protected:
  void enterDatabase(d_DatabaseC& database) override;

private:
  HeaderT header_;
};

}  // namespace ODM
