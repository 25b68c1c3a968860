// The job itself. It is no record: its data stand in the job's control file.
#include "object_layer/catalogue/job.h"

#include <algorithm>

#include "object_layer/core/locks.h"
#include "storage_binding/conversions.h"
#include "storage_binding/errors.h"
#include "storage_binding/storage.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// In which the sort criteria of code descriptors stand for keys of the library; the first one for
// anything else, too.
constexpr KV7_KEYTYPE sortings[] = {
    KV7_KEYTYPE::CodeDescriptorNumber,      KV7_KEYTYPE::CodeDescriptorId,
    KV7_KEYTYPE::CodeDescriptorDescription, KV7_KEYTYPE::CodeDescriptorUsageTime,
    KV7_KEYTYPE::CodeDescriptorShortcut,    KV7_KEYTYPE::CodeDescriptorGroup};

void write(const JobC& job, KV7_PROJECT& record) {
  putText(record.jobName, job.getName());
  putText(record.creator, job.getCreator());
  putText(record.fieldParty, job.getFieldParty());
  putText(record.client, job.getClient());
  putText(record.street, job.getStreet());
  putText(record.mapReference, job.getMapReference());
  putText(record.description, job.getComment());
  putText(record.codelistName, job.getCodelistName());
  record.statusFlags = static_cast<std::uint16_t>(job.getStatusFlag());
  record.kind = static_cast<std::uint16_t>(job.getKind());
  record.subKind = static_cast<std::uint16_t>(job.getSubKind());
  record.timeZone = job.getTimeZone();
  record.leapSeconds = job.getLeapSeconds();
  record.averagingMode = static_cast<std::uint8_t>(job.getAveragingMode());
  record.datumForAveraging = static_cast<std::uint8_t>(job.getDatumForAveraging());
  record.avgLimitPos = job.getAvgLimitPos();
  record.avgLimitHgt = job.getAvgLimitHgt();
  record.absDiffLimits[0] = job.getAbsDiffLimitEasting();
  record.absDiffLimits[1] = job.getAbsDiffLimitNorthing();
  record.absDiffLimits[2] = job.getAbsDiffLimitHeight();
  record.absDiffLimits[3] = job.getAbsDiffLimitCartesian_X();
  record.absDiffLimits[4] = job.getAbsDiffLimitCartesian_Y();
  record.absDiffLimits[5] = job.getAbsDiffLimitCartesian_Z();
  record.interseptionCircle = job.getInterseptionCircle();
  const std::uint32_t sorting = job.getCodeDescriptorSorting();
  record.codeDescriptorSorting =
      static_cast<std::uint32_t>(sortings[sorting < std::size(sortings) ? sorting : 0]);
  record.creationTime = job.getCreationTime();
  record.codelistManagerTemplateId = job.getCodelistManagerTemplateId();
  putRectangle(record.initialRectangleWGS84, job.getInitialRectangleWGS84());
  putRectangle(record.initialRectangleLocal, job.getInitialRectangleLocal());
  putRectangle(record.initialRectangleLocal2, job.getInitialRectangleLocal2());
}

std::unique_ptr<JobC> read(const KV7_PROJECT& record, const d_ObjectC::ObjectIdC& id) {
  JobC::HeaderT header;
  header.name = getText<JobC::MAX_JOB_NAME_SIZE>(record.jobName);
  header.creator = getText<JobC::MAX_CREATOR_SIZE>(record.creator);
  header.fieldParty = getText<JobC::MAX_FIELD_PARTY_SIZE>(record.fieldParty);
  header.client = getText<JobC::MAX_CLIENT_SIZE>(record.client);
  header.street = getText<JobC::MAX_STREET_SIZE>(record.street);
  header.mapReference = getText<JobC::MAX_MAP_REFERENCE_SIZE>(record.mapReference);
  header.comment = getText<JobC::MAX_COMMENT_SIZE>(record.description);
  header.codelistName = getText<JobC::MAX_JOB_NAME_SIZE>(record.codelistName);
  header.timeZone = record.timeZone;
  header.leapSeconds = record.leapSeconds;
  header.creationTime = record.creationTime;
  header.avgLimitPos = record.avgLimitPos;
  header.avgLimitHgt = record.avgLimitHgt;
  header.interseptionCircle = record.interseptionCircle;
  header.kind = record.kind;
  header.subKind = record.subKind;
  header.codelistManagerTemplateId = record.codelistManagerTemplateId;
  header.statusFlag = record.statusFlags;
  header.averagingMode = record.averagingMode;
  header.datumForAveraging = record.datumForAveraging;
  const auto* const sorting =
      std::ranges::find(sortings, record.codeDescriptorSorting,
                        [](KV7_KEYTYPE key) { return static_cast<std::uint32_t>(key); });
  header.codeDescriptorSorting =
      sorting == std::end(sortings)
          ? 0
          : static_cast<JobC::SortCriterionEnumT>(sorting - std::begin(sortings));
  header.absDiffLimitEasting = record.absDiffLimits[0];
  header.absDiffLimitNorthing = record.absDiffLimits[1];
  header.absDiffLimitHeight = record.absDiffLimits[2];
  header.absDiffLimitCartesianX = record.absDiffLimits[3];
  header.absDiffLimitCartesianY = record.absDiffLimits[4];
  header.absDiffLimitCartesianZ = record.absDiffLimits[5];
  header.initialRectangleWGS84 = getRectangle(record.initialRectangleWGS84);
  header.initialRectangleLocal = getRectangle(record.initialRectangleLocal);
  header.initialRectangleLocal2 = getRectangle(record.initialRectangleLocal2);
  header.versionFailure = record.versionFailure != 0;
  header.semanticFailure = record.semanticFailure != 0;
  return std::make_unique<JobC>(id, header);
}

// There is one job, as long as its database. Its id is the number that it had when that was opened:
// numbers are given anew when somebody cleans the temporary files.
class KV7JobMapperC : public ClassMapperI {
public:
  explicit KV7JobMapperC(KV7StorageC& storage) : storage_(storage) {}

  void reservePrimaryKeys(std::uint16_t) override { raise(ERR_Not_Implemented); }
  d_ObjectC::ObjectIdC createObjectId() override { raise(ERR_Not_Implemented); }
  void returnObjectId(const d_ObjectC::ObjectIdC&) override {}
  void insertObject(d_ObjectC*) override { raise(ERR_Not_Implemented); }
  void deleteObject(const d_ObjectC::ObjectIdC&) override { raise(ERR_Not_Implemented); }
  void resetWriteFlag() override {}
  ExtentImplI* createExtentImpl() override { return nullptr; }
  DomainClassIDEnumT getClassId() const override { return ClassTraits<JobC>::id; }

  d_ObjectC* readObject(const d_ObjectC::ObjectIdC& id) override {
    const ObjectLayerLock lock(getStorageMutex());
    checkId(id);
    storage_.checkOpen();
    if (storage_.lookupRegisteredObject("JOB").getUniqueId() != id.getUniqueId()) {
      throwStorageError(KV7_NOT_FOUND, "KV7_Find()", ERR_Object_Not_Found);
    }
    std::unique_ptr<JobC> job = read(descriptor(), id);
    double lastChange = 0;
    (void)KV7_GetPrjUpdate(storage_.getDbHandle(), &lastChange);
    job->setLastModificationTime(lastChange);
    return job.release();
  }

  void updateObject(d_ObjectC* object) override {
    storage_.checkWritable();
    if (!object) {
      raise(ERR_Null_Pointer);
    }
    checkId(object->getObjectId());
    storage_.selectWorkDatabase();
    // The list of jobs may be read anew now, which can give this one another number.
    KV7_PROJECT none;
    (void)KV7_Find(none, KV7_KEYTYPE::ProjectNumber, KV7_COMPTYPE::Equal, 0);
    KV7_PROJECT record = descriptor();  // with what a job does not know
    write(static_cast<const JobC&>(*object), record);
    short status = KV7_Update(record);
    if (status == KV7_REFERENCE_VIOLATED) {  // its transformation set is gone
      record.transformationSet = 0;
      status = KV7_Update(record);
    }
    checkStatus(status, "KV7_Update()", ERR_Cannot_Modify_Object);
  }

private:
  static void checkId(const d_ObjectC::ObjectIdC& id) {
    if (!id.hasClassId(ClassTraits<JobC>::id)) {
      raise(ERR_Wrong_Type);
    }
    if (id.getUniqueId() == 0) {
      raise(ERR_Null_Reference);
    }
  }
  KV7_PROJECT descriptor() const {
    KV7_PROJECT record;
    checkStatus(KV7_GetPrjParam(storage_.getDbHandle(), &record), "KV7_GetPrjParam()",
                ERR_Object_Not_Found);
    return record;
  }

  KV7StorageC& storage_;
};

constexpr StoredClassT makeJobClass() {
  StoredClassT stored{};
  stored.id = ClassTraits<JobC>::id;
  stored.name = "Job";
  stored.makeMapper = [](KV7StorageC& storage,
                         const StoredClassT&) -> std::unique_ptr<ClassMapperI> {
    return std::make_unique<KV7JobMapperC>(storage);
  };
  return stored;
}

}  // namespace

extern constinit const StoredClassT storedJob = makeJobClass();

}  // namespace ODM
