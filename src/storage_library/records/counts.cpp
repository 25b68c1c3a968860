// How many records there are, from which release, and when they last changed.
#include "storage_library/jobs/counters.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/release.h"
#include "storage_library/records/record_rules.h"

using namespace surveyjob::storage;

namespace {

// An open file is read through the job's own access. If it is closed, or its header can't be read
// that way, the release is read by path instead.
Status storedRelease(Job& job, KV7_DBTYPE kind, int number, _KV7_RELEASE& release) {
  if (job.file(number).isOpen()) {  // nobody else may read it then
    FileHeader header;
    if (KV7_ReadFileHeaderRecord(job.file(number), number == codeListFile, header) == Status::ok) {
      release = header.release;
      return Status::ok;
    }
  }
  return readRelease(kind, job.path(number), release);
}

/// The first file that can be read speaks for all.
Status releaseOfJobFiles(Job& job, _KV7_RELEASE& release) {
  // Tries the files in the order of their numbers and passes over numbers without a record file.
  // The code list and the coordinate system files are left out because `KV7_GetVersion` asks for
  // them as kinds of their own.
  for (int number = 0; number < fileCount; ++number) {
    const bool isOther = number == codeListFile || number == coordinateSystemFile ||
                         number == sharedCoordinateSystemFile || number == nameListFile;
    if (recordFile(number) && !isOther &&
        storedRelease(job, KV7_DBTYPE::JobFiles, number, release) == Status::ok) {
      return Status::ok;
    }
  }
  return Status::noMoreRecords;
}

}  // namespace

short KV7_GetNumRec(short handle, KV7_RECTYPE id, std::uint32_t& count) {
  count = 0;
  // Projects are counted from the project list, so `handle` plays no part for them.
  if (id == KV7_RECTYPE::Project) {
    return onLibrary([&] {
      ProjectList* list = nullptr;
      const Status status = KV7_GetProjectList(list);
      count = status == Status::ok ? static_cast<std::uint32_t>(list->projects.size()) : 0;
      return status;
    });
  }
  const RecordClass* row = recordClass(id);
  if (!row) {
    return static_cast<short>(statusWithoutRecords(id));
  }
  return onJobOf(*row, handle, [&](Job& job) {
    const Status status = job.open(job.fileOf(*row));
    // A count of 0 means "no records" only together with an ok status; a file that can't be opened
    // gives 0 as well.
    count = status == Status::ok ? recordCount(job, *row) : 0;
    return status;
  });
}

short KV7_GetPrjUpdate(short handle, double* time) {
  return onJob(handle, [&](Job& job) {
    if (!time) {
      return Status::nullArgument;
    }
    *time = job.project.lastModificationTime;
    return Status::ok;
  });
}

// Answers for the library's own release, without any job or file. An unknown kind leaves `release`
// untouched.
short KV7_GetDBMVersion(KV7_DBTYPE kind, _KV7_RELEASE& release) {
  const _KV7_RELEASE* own = libraryRelease(kind);
  if (!own) {
    return KV7_OUT_OF_RANGE;
  }
  release = *own;
  return KV7_OK;
}

short KV7_GetVersion(short handle, KV7_DBTYPE kind, _KV7_RELEASE& release) {
  switch (kind) {
    case KV7_DBTYPE::JobFiles:
      return onJob(handle, [&](Job& job) { return releaseOfJobFiles(job, release); });
    case KV7_DBTYPE::CodeList:
      return onJob(handle,
                   [&](Job& job) { return storedRelease(job, kind, codeListFile, release); });
    case KV7_DBTYPE::CoordinateSystems:
      return onJob(handle, [&](Job& job) {
        return storedRelease(job, kind, coordinateSystemFile, release);
      });
    case KV7_DBTYPE::SharedCoordinateSystems:
      // The shared file hangs on handle 0, so the caller's handle is not used for this kind.
      return onCoordinateSystems(0, [&](Job& job) {
        return storedRelease(job, kind, sharedCoordinateSystemFile, release);
      });
    default:
      return KV7_OUT_OF_RANGE;
  }
}
