// An open job, and the frame in which every exported call works on it.
//
//   short KV7_DelByKey(short db, KV7_FREECODE& structure) {
//     return onJob(db, [&](Job& job) -> Status {
//       StoredRecord record;
//       if (KV7_ReadByKey(job, KV7_RECTYPE::FreeCode, structure.FCNum, record) != Status::ok) {
//         return Status::notFound;
//       }
//       return KV7_DeleteCurrent(job, *record.row);
//     });
//   }
//
// The frame finds the job of the handle. What the call changes in one file is one operation of the
// record engine, with one flush at its end. When the body answers anything but ok, or runs out of
// memory (noMemory), everything that it has changed is taken back. No exception leaves it.
//
// Records are read and written by records/stored_record.h; the map is in spatial_index.h.
#pragma once

#include <surveyjob/storage.h>

#include <array>
#include <bitset>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "platform/shared.h"
#include "record_engine/commit_file.h"
#include "record_engine/record_file.h"
#include "storage_library/jobs/memories.h"
#include "storage_library/schema/record_class.h"
#include "storage_library/schema/status.h"

namespace surveyjob::storage {
class Job;
}

/// The job of a handle: noDatabase, notInitialised.
surveyjob::storage::Status KV7_SelectDatabase(short handle, surveyjob::storage::Job*& job);
/// The same, but handle 0 is the work directory's shared coordinate systems.
surveyjob::storage::Status KV7_SelectCoordSysDb(short handle, surveyjob::storage::Job*& job);
/// Closes one record file that no call under way uses, to free a handle of the system. cannotClose
/// when there is none.
surveyjob::storage::Status KV7_FreeOneFileHandle();

namespace surveyjob::storage {

class Call;
class SpatialIndex;

inline constexpr int spatialIndexFile = 22;  // an object file, see spatial_index.h
inline constexpr int geometryFile = 24;      // an object file: parts of large geometries
inline constexpr int fileCount = 25;
inline constexpr int commitFile = 25;  // no file of records: where several end a call together

/// What all jobs of a directory share.
inline constexpr const char* sharedCoordinateSystemsName = "TRFSET.DAT";

/// The path of a job's file: its directory, its file name and an extension, or the number of one
/// that has one.
inline std::string jobPath(const std::string& directory, const std::string& fileName,
                           const char* extension) {
  return directory + fileName + '.' + extension;
}
inline std::string jobPath(const std::string& directory, const std::string& fileName, int number) {
  const char extension[] = {'X', static_cast<char>('0' + number / 10),
                            static_cast<char>('0' + number % 10), 0};
  return jobPath(directory, fileName, extension);
}

/// Whether a file of the job is there, as the control file keeps it.
enum class FileState : std::uint8_t { unknown = 0, missing = 1, closed = 2, open = 3 };

/// A job that this process has open, or, with handle 0, the coordinate systems that all jobs of a
/// directory share (TRFSET.DAT). Both hold coordinate-system records; everything else is in jobs.
class Job {
public:
  explicit Job(std::string directoryOfJob);
  ~Job();
  Job(const Job&) = delete;
  Job& operator=(const Job&) = delete;

  short handle = 0;
  const std::string directory;  // with its closing '/'
  /// The descriptor. Its name is that of the job's files; times, file states and the headers of the
  /// spatial index behind it are those of now, not those of the control file.
  KV7_PROJECT project;
  KV7_OPENMODE mode = KV7_OPENMODE::Exclusive;
  KV7_SECLEVEL securityLevel = KV7_SECLEVEL::High;
  platform::Claim claim;  // see keepOthersOut

  /// What somebody remembers of the job: a structure that is declared where it is used, made at
  /// first use and kept until the job is closed. What was read from a file stands there with the
  /// file's change mark (IDX_GetChangeMark), and holds as long as that is the same.
  template <class Memory>
  Memory& memory() {
    return memories_.of<Memory>();
  }

  /// As long as this object lives, nobody else can open, remove or rename the job: alreadyOpen;
  /// noMemory when too many are open.
  Status keepOthersOut();

  // ---- Files, opened when they are needed and then until the job is closed

  std::string path(int number) const;
  std::string controlFile() const;
  FileState state(int number) const { return FileState{project.fileStates[number]}; }
  void setState(int number, FileState state) {
    project.fileStates[number] = static_cast<std::uint8_t>(state);
  }
  /// The file that holds the records of a class here.
  int fileOf(const RecordClass& row) const {
    return row.file == coordinateSystemFile && handle == 0 ? sharedCoordinateSystemFile : row.file;
  }

  /// A record file or X24. noFile when it does not exist.
  Status open(int number);
  Status close(int number);
  /// Closes a record file that no call under way has asked for; notFound when there is none.
  Status closeUnused();
  /// A record file. cannotWriteFile when it exists.
  Status create(int number);
  /// Opens the file; when that fails for any reason, creates it.
  Status openOrCreate(int number);
  /// A record file that is open.
  IDX_FILE& file(int number) { return files_[number]; }
  IDX_FILE& file(const RecordClass& row) { return files_[fileOf(row)]; }
  /// Whether a record file could neither keep its last change nor take it back: only when it is
  /// opened again it tells which of the two it did.
  bool isInDoubt(int number);
  /// X24, the same object as long as the job is open.
  GMP::DataFileC* geometry() { return geometry_.get(); }
  /// X24 has something new that is flushed before the features that name it.
  bool hasNewGeometry = false;
  Status flushGeometry();
  SpatialIndex& spatialIndex() { return *spatialIndex_; }

  /// Puts in place what the last commits have left when their process or the power died. Where
  /// nobody can write, the files show it, and can't be changed. Before any of them is opened.
  Status recover();
  /// Opens a file anew that could only be read, if it is open: the disk may take writes by now.
  /// cannotWriteFile while it does not take what a crash has left, which comes first.
  Status openForWriting(int number = commitFile);
  /// Closes all files, after which they open again when they are needed. What they hold is safe
  /// then, the control file tells what is there, and the map names its trees. cannotClose while a
  /// call is under way.
  Status closeFiles();
  /// How often changes that waited at security level low were lost, because the medium was out.
  std::uint32_t losses = 0;
  Status setSecurityLevel(KV7_SECLEVEL level);

  // ---- The call under way

  /// Makes everything that the call does to this record file one operation. KV7_InsertCurrent and
  /// its like do so themselves. Do it before the checks that a change relies on: then no other
  /// process can change a shared file in between.
  Status change(int number);
  /// The same for a file that may be missing: then there is no record to change.
  Status changeIfThere(int number);
  /// For what the engine does not take back: called when the call fails, the last one first.
  void onFailure(std::function<void()> undo) { actions_.onFailure.push_back(std::move(undo)); }
  /// Called when the outermost call ends well, before anything of it is kept: it can still fail.
  void beforeEnd(std::function<Status()> action) {
    actions_.beforeEnd.push_back(std::move(action));
  }
  /// Called when the outermost call has succeeded and, at security level low, reached the disk.
  void afterwards(std::function<void()> action) {
    actions_.afterwards.push_back(std::move(action));
  }
  /// Takes back all calls under way, whoever holds them. For the end of the library.
  void takeBackCalls();
  /// Notes that the job was changed just now.
  void touch() { project.lastModificationTime = KV7_CurrentTimeMJD(); }

private:
  friend class Call;
  struct Usage {
    bool changed = false;        // since the file was opened
    std::uint32_t lastCall = 0;  // the last call that asked for it
  };

  Status openGeometry(bool mayCreate);
  Status openRecordFile(int number);
  Status createRecordFile(int number);
  void lookForFile(int number);
  bool isMissing(int number);
  char openModeOf(int number) const;
  Status saveState();
  Status writeWaiting();
  bool wasMediumOut() const;
  void dropWaiting();
  void doWhatIsLater() noexcept;

  Memories memories_;
  std::unique_ptr<IDX_COMMITFILE> commits_;  // before the files, which need it to the last
  bool showsCommits_ = false;                // of a process that died, since nobody can write
  std::array<IDX_FILE, fileCount> files_;
  std::array<Usage, fileCount> usage_;
  std::bitset<fileCount> isLookedFor_;  // whether it is there, since the files were last closed
  GMP::RefCountPtrC<GMP::DataFileC> geometry_;
  std::unique_ptr<SpatialIndex> spatialIndex_;
  Call* call_ = nullptr;
  /// What calls under way have asked for. Of `afterwards` also what waits for the disk.
  struct Actions {
    struct Sizes {
      std::size_t onFailure, beforeEnd, afterwards;
    };
    Sizes sizes() const { return {onFailure.size(), beforeEnd.size(), afterwards.size()}; }

    std::vector<std::function<void()>> onFailure;
    std::vector<std::function<Status()>> beforeEnd;
    std::vector<std::function<void()>> afterwards;
  };
  Actions actions_;
};

using JobBody = Status (*)(void* body, Job& job);
short runOnJob(Status (*select)(short, Job*&), short handle, JobBody run, void* body) noexcept;

/// Runs an exported call on the job of a handle. A body that delivers a record although its status
/// is not ok (scanAllowanceUsed) has changed nothing, so nothing is lost.
template <auto select = KV7_SelectDatabase, class Body>
short onJob(short handle, Body&& body) noexcept {
  return runOnJob(
      select, handle,
      [](void* b, Job& job) { return (*static_cast<std::remove_reference_t<Body>*>(b))(job); },
      const_cast<void*>(static_cast<const void*>(&body)));
}

/// The same for the classes of coordinate-system records.
template <class Body>
short onCoordinateSystems(short handle, Body&& body) noexcept {
  return onJob<KV7_SelectCoordSysDb>(handle, body);
}

}  // namespace surveyjob::storage
