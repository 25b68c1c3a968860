// What the library itself knows of a job's coordinate systems.
#include "storage_library/records/coordinate_systems.h"

#include "storage_library/jobs/counters.h"
#include "storage_library/records/key_run.h"
#include "storage_library/records/reading.h"
#include "storage_library/schema/record_values.h"

using namespace surveyjob::storage;
using EngineStatus = surveyjob::engine::Status;

namespace {

using enum KV7_RECTYPE;

/// A job has one at most. `known` is the number that it had last.
bool findTransformationSet(Job& job, std::uint32_t known, KV7_TRFSET& set) {
  const RecordClass& row = *recordClass(TransformationSet);
  StoredRecord record;
  // The number from last time is tried first, which spares the walk through the index. If that
  // record is gone or can't be read, the search below starts afresh.
  if (known != 0 && succeeded(KV7_ReadByKey(job, row.id, known, record))) {
    record.giveTo(&set);
    return true;
  }
  if (recordCount(job, row) == 0) {
    return false;
  }
  IDX_FILE& file = job.file(row);
  EngineStatus status = IDX_Step(file, nameIndex, IDX_MOVE::first);
  // The index can hold entries of other classes, so the walk passes over them. It also ends when a
  // step no longer leads to an entry, hence the second look at `status` below.
  while (isAtEntry(status) && !standsOnClass(job, row)) {
    status = IDX_Step(file, nameIndex, IDX_MOVE::next);
  }
  if (!isAtEntry(status) || !succeeded(KV7_FetchRecord(job, row, false, record))) {
    return false;
  }
  record.giveTo(&set);
  return true;
}

/// A number that names nothing leaves a key of 0.
template <class Structure>
void read(Job& job, KV7_RECTYPE id, std::uint32_t number, Structure& structure) {
  StoredRecord record;
  if (number != 0 && succeeded(KV7_ReadByKey(job, id, number, record))) {
    record.giveTo(&structure);
  }
}

CVT::TransformationT transformationOf(Job& job, std::uint32_t number) {
  KV7_TRANSFORM record;
  read(job, Transformation, number, record);
  // A number of 0 isn't such a failure: it goes on to the switch with the structure as
  // constructed.
  if (number != 0 && record.key == 0) {  // one that can't be read is made of unknown parts
    return CVT::Hybrid3dTrfT{};
  }
  switch (record.kind) {
    case 1:
      return record.params.helmert3d;
    case 2:
      return record.params.helmert2d;
    case 3:
      return record.params.affine2d;
    case 4:
      return record.params.approx1d;
    case 5:
      return record.params.hybrid3d;
    case 6:
      return record.params.affineCol3d;
    default:
      return {};
  }
}

Status fileLength(Job& job, int number, std::uint32_t& size) {
  std::uint64_t length = 0;
  if (IDX_GetFileLength(job.file(number), length) != EngineStatus::ok) {
    return Status::invalidData;
  }
  size = static_cast<std::uint32_t>(length);
  return Status::ok;
}

std::uint32_t countPairs(Job& job, std::uint32_t transformation) {
  if (transformation == 0) {
    return 0;
  }
  KV7_TRF_CONTROL pair;
  pair.ulTrfNum = transformation;
  KeyRun run(job, *recordClass(ControlPointPair), nameIndex, &pair);
  std::uint32_t count = 0;
  while (run.next()) {
    ++count;
  }
  return count;
}

// Takes the first row that is not smaller than the count, so the rows must stay in ascending
// order: 20 pairs give 21,000 bytes, 21 give 31,000. Above 500 the size grows with the count, and
// 501 * 410 = 205,410 joins on closely to the last row.
std::uint32_t estimatedSize(std::uint32_t pairs) {
  struct Size {
    std::uint32_t pairs, bytes;
  };
  constexpr Size sizes[] = {{0, 11'264},   {20, 21'000},   {50, 31'000},  {100, 52'000},
                            {200, 82'000}, {300, 134'000}, {500, 205'000}};
  for (const Size& size : sizes) {
    if (pairs <= size.pairs) {
      return size.bytes;
    }
  }
  return pairs * 410;
}

}  // namespace

namespace surveyjob::storage {

const JobCoordinateSystems& coordinateSystemsOf(Job& job) {
  auto& systems = job.memory<JobCoordinateSystems>();
  const Status opened = job.open(coordinateSystemFile);
  // A missing file isn't a failure: its mark of 0 equals the initial `changeMark`, so a job that
  // never had one gets the empty structure without a search.
  if (!succeeded(opened) && opened != Status::noFile) {
    // What was read before holds. Without the control file, too, the medium is away for a moment.
    if (systems.changeMark == 0 && !platform::fileExists(job.controlFile())) {
      throw ReadFailure();
    }
    return systems;
  }
  IDX_FILE& file = job.file(coordinateSystemFile);
  const std::uint64_t mark = IDX_GetChangeMark(file);  // 0 where there is no file
  if (systems.changeMark == mark) {
    return systems;
  }
  // The reads below can move the file's current record, so it is noted here and put back
  // afterwards.
  const std::uint32_t standsOn = file.currentRecord;
  // Filled apart from `systems`, whose old set number still serves as the hint for the search and
  // which stays whole if a read throws.
  JobCoordinateSystems found;
  KV7_TRFSET set;
  if (findTransformationSet(job, systems.transformationSet, set)) {
    found.transformationSet = set.key;
    read(job, Ellipsoid, set.ellipsoid, found.ellipsoid);
    read(job, MapProjection, set.mapProjection, found.projection);
    read(job, GeoidModel, set.geoidModel, found.geoidModel);
    read(job, LocalGridModel, set.localGridModel, found.localGridModel);
    found.datumTransformation = transformationOf(job, set.datumTransformation);
    found.projectedTransformation = transformationOf(job, set.projectedTransformation);
    found.localTransformation = transformationOf(job, set.localTransformation);
  }
  file.currentRecord = standsOn;
  // The mark is stored even when no set was found, so the absence is remembered too. It was taken
  // before the reads, so a later change of the mark leads to another reading.
  found.changeMark = mark;
  systems = found;
  return systems;
}

}  // namespace surveyjob::storage

// For a job, `size` is the length of its coordinate system file, whatever `wholeFile` and
// `setNumber` say. Handle 0 stands for the shared file, where a single set can be asked for.
short KV7_GetSizeOfTrafoSet(short handle, std::uint32_t& size, std::uint16_t wholeFile,
                            std::uint32_t setNumber) {
  return onCoordinateSystems(handle, [&](Job& job) {
    size = 0;
    if (handle != 0) {
      if (job.open(coordinateSystemFile) == Status::ok) {
        (void)fileLength(job, coordinateSystemFile, size);
      }
      return Status::ok;
    }
    if (Status status = job.open(sharedCoordinateSystemFile); status != Status::ok) {
      return status;
    }
    if (wholeFile != 0) {
      return fileLength(job, sharedCoordinateSystemFile, size);
    }
    StoredRecord record;
    if (KV7_ReadByKey(job, TransformationSet, setNumber, record) != Status::ok) {
      return Status::noMoreRecords;
    }
    const auto& set = record.as<KV7_TRFSET>();
    // One estimate is made for the sum, not one for each transformation: 12, 0 and 9 pairs make 21
    // and give 31,000 bytes.
    size = estimatedSize(countPairs(job, set.datumTransformation) +
                         countPairs(job, set.projectedTransformation) +
                         countPairs(job, set.localTransformation));
    return Status::ok;
  });
}
