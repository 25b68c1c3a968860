#include "storage_library/jobs/job.h"

#include <algorithm>
#include <new>
#include <utility>

#include "geometry/access.h"
#include "platform/file.h"
#include "platform/process.h"
#include "storage_library/jobs/call.h"
#include "storage_library/jobs/control_file.h"
#include "storage_library/jobs/counters.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/project_list.h"
#include "storage_library/jobs/recovery.h"
#include "storage_library/jobs/release.h"
#include "storage_library/jobs/spatial_index.h"

namespace surveyjob::storage {

namespace {

using platform::FileError;

// The list of names is not of a job.
bool isRecordFile(int number) {
  return number != nameListFile && recordFile(number);
}

int engineLevel(KV7_SECLEVEL level) {
  return level == KV7_SECLEVEL::High ? 3 : level == KV7_SECLEVEL::Medium ? 1 : 0;
}

std::uint32_t geometryLevel(KV7_SECLEVEL level) {
  return level == KV7_SECLEVEL::High ? 2 : level == KV7_SECLEVEL::Medium ? 1 : 0;
}

// A control file that is not of this release any more, or cannot be opened, is left alone.
bool isSaved(Status ofTail) {
  return ofTail == Status::ok || ofTail == Status::formatVersion;
}

// After a failure that could not be made good, until the file is opened again.
bool refusesAll(IDX_FILE& file) {
  std::uint32_t records = 0;
  return IDX_GetRecordCount(file, records) != engine::Status::ok;
}

}  // namespace

Job::Job(std::string directoryOfJob)
    : directory(std::move(directoryOfJob)),
      geometry_(new GMP::DataFileC),
      spatialIndex_(std::make_unique<SpatialIndex>(*this)) {
  if (!geometry_) {
    throw std::bad_alloc();
  }
}

Job::~Job() {
  takeBackCalls();
  (void)geometry_->Close();  // also for features that a program still holds
  if (claim.isHeld()) {
    library().openTable->remove(directory, project.name);
  }
}

Status Job::keepOthersOut() {
  platform::MutexGuard guard(*library().opening);
  const OpenJob entry = openEntry(directory, project);
  const Status status = library().openTable->claim(entry, claim);
  return status == Status::ok ? library().openTable->add(entry) : status;
}

std::string Job::path(int number) const {
  return number == sharedCoordinateSystemFile ? directory + sharedCoordinateSystemsName
                                              : jobPath(directory, project.name, number);
}

std::string Job::controlFile() const {
  return jobPath(directory, project.name, "XCF");
}

// From a medium that is away no file is missing. Its folder may be there, empty.
void Job::lookForFile(int number) {
  if (state(number) != FileState::open) {
    std::uint64_t size = 0;
    const FileError error = platform::fileSize(path(number), size);
    const bool isMissing =
        error == FileError::notFound && (handle == 0 || platform::fileExists(controlFile()));
    const FileState found = error == FileError::none ? FileState::closed
                            : isMissing              ? FileState::missing
                                                     : FileState::unknown;
    setState(number, found);
    isLookedFor_[static_cast<std::size_t>(number)] = found != FileState::unknown;
  }
}

// A file that was made just before a process died is not in the control file yet. Nobody else makes
// files of an open job, but for these two.
bool Job::isMissing(int number) {
  if (number == codeListFile || number == sharedCoordinateSystemFile ||
      (state(number) != FileState::closed && !isLookedFor_[static_cast<std::size_t>(number)])) {
    lookForFile(number);
  }
  return state(number) == FileState::missing;
}

char Job::openModeOf(int number) const {
  return number == sharedCoordinateSystemFile ? 'S'
         : number == codeListFile             ? 'E'
                                              : static_cast<char>(mode);
}

Status Job::open(int number) {
  if (handle == 0 && number != sharedCoordinateSystemFile) {
    return Status::noFile;
  }
  if (number == geometryFile) {
    return openGeometry(false);
  }
  if (!isRecordFile(number)) {
    return Status::invalidData;
  }
  usage_[number].lastCall = Call::current();
  if (state(number) == FileState::open) {
    return Status::ok;
  }
  if (isMissing(number)) {
    return Status::noFile;
  }
  if (number == featureFile) {
    const Status status = openGeometry(platform::fileExists(path(featureFile)));
    // When it was lost or is damaged, the large geometries are gone with it, but no more.
    if (status == Status::noFile || status == Status::noMemory) {
      return status;
    }
  }
  return openRecordFile(number);
}

Status Job::openRecordFile(int number) {
  if (number == sharedCoordinateSystemFile) {
    platform::File made;  // who has just made it lets go of it in a moment
    (void)patiently([&] {
      return made.open(path(number), platform::Access::read, platform::Share::readWrite);
    });
    made.close();
    VersionDifference difference;
    const Status status =
        KV7_CheckVersion(KV7_DBTYPE::SharedCoordinateSystems, path(number), difference);
    if (status != Status::ok) {
      return status;
    }
  }
  IDX_FILE& file = files_[number];
  const std::span<const IDX_KEYDEF> keys = keysOfFile(number);
  if (commits_ && commits_->mend(path(number)) != engine::Status::ok) {
    return Status::invalidData;
  }
  if (showsCommits_) {
    if (IDX_Open(file, path(number), 'E', 1, keys) != engine::Status::ok ||
        IDX_COMMITFILE::show(path(commitFile), file) != engine::Status::ok) {
      (void)IDX_Close(file);
      return Status::invalidData;
    }
    setState(number, FileState::open);
    return Status::ok;
  }
  const engine::Status status =
      patiently(file, [&] { return IDX_Open(file, path(number), openModeOf(number), 2, keys); });
  if (status != engine::Status::ok) {
    const FileError error = file.systemError();
    // Without a handle it must not pass for one that is missing: the whole call fails.
    if (error == FileError::tooManyOpen && !mayBeLost(number)) {
      throw std::bad_alloc();
    }
    // What a crash has left in the file may find no room either.
    if (status != engine::Status::writeFailed && error != FileError::accessDenied &&
        error != FileError::readOnlyMedium && error != FileError::diskFull) {
      return status == engine::Status::outOfMemory ? Status::noMemory : Status::invalidData;
    }
    const char readingMode = number == sharedCoordinateSystemFile ? 'S' : 'E';
    if (IDX_Open(file, path(number), readingMode, 1, keys) != engine::Status::ok) {
      return Status::invalidData;
    }
  }
  (void)IDX_SetSecurityLevel(file, engineLevel(securityLevel));
  file.lockNotRequired = true;
  usage_[number].changed = false;
  setState(number, FileState::open);
  mendCounters(*this, number);
  return Status::ok;
}

Status Job::openGeometry(bool mayCreate) {
  if (state(geometryFile) == FileState::open) {
    return Status::ok;
  }
  lookForFile(geometryFile);
  const bool isNew = state(geometryFile) == FileState::missing;
  if (isNew && !mayCreate) {
    return Status::noFile;
  }
  const std::string name = path(geometryFile);
  const GMP::ResultT opened = withHandles(name, [&] {
    return isNew ? geometry_->Create(name.c_str()) : geometry_->Open(name.c_str());
  });
  if (opened < 0) {
    return isNew                        ? Status::cannotWriteFile
           : opened == GMP::OutOfMemory ? Status::noMemory
                                        : Status::invalidData;
  }
  setState(geometryFile, FileState::open);
  return geometry_->SetSecurityLevel(geometryLevel(securityLevel)) < 0 ? Status::invalidData
                                                                       : Status::ok;
}

// A feature must not name parts of its geometry that a power cut can take away.
Status Job::flushGeometry() {
  if (hasNewGeometry && geometry::Access::flush(*geometry_) < 0) {
    return Status::diskFull;
  }
  hasNewGeometry = false;
  return Status::ok;
}

Status Job::create(int number) {
  if (handle == 0 && number != sharedCoordinateSystemFile) {
    return Status::invalidData;
  }
  if (!isRecordFile(number)) {
    return Status::invalidData;
  }
  usage_[number].lastCall = Call::current();
  if (state(number) == FileState::open) {
    return Status::ok;
  }
  if (showsCommits_ && openForWriting(number) != Status::ok) {
    return Status::cannotWriteFile;
  }
  if (number == featureFile) {  // its geometry may be there already, from an attempt that failed
    if (const Status status = openGeometry(true); status != Status::ok) {
      return status;
    }
  }
  if (number == sharedCoordinateSystemFile &&
      platform::makeDirectories(directory) != FileError::none) {
    return Status::cannotWriteFile;
  }
  return isMissing(number) ? createRecordFile(number) : Status::cannotWriteFile;
}

Status Job::createRecordFile(int number) {
  isLookedFor_[static_cast<std::size_t>(number)] = false;  // it may be there even if this fails
  FileHeader header;
  header.isCodeList = number == codeListFile;
  header.release = jobRelease;
  header.creationTime = KV7_CurrentTimeMJD();
  header.projectNumber = project.projectNumber;

  const char openMode = openModeOf(number);
  IDX_FILE& file = files_[number];
  const std::vector<std::uint8_t> block = header.bytes();
  const RecordFile& format = *recordFile(number);
  bool isAgain = false;
  const engine::Status status = patiently(file, [&] {
    // The first attempt may have made the file, and then could not open it.
    return std::exchange(isAgain, true) && platform::fileExists(path(number))
               ? IDX_Open(file, path(number), openMode, 2, format.keys)
               : IDX_Create(file, path(number), openMode, 1, format.keys, format.trees, block);
  });
  if (status != engine::Status::ok) {
    return status == engine::Status::outOfMemory ? Status::noMemory : Status::cannotWriteFile;
  }
  const bool hasLevel =
      IDX_SetSecurityLevel(file, engineLevel(securityLevel)) == engine::Status::ok;
  file.lockNotRequired = true;
  usage_[number].changed = true;
  setState(number, FileState::open);
  const Status saved = saveState();
  return hasLevel ? saved : Status::invalidData;
}

Status Job::openOrCreate(int number) {
  for (int attempt = 0;; ++attempt) {
    const Status opened = open(number);
    if (opened == Status::ok || opened == Status::noMemory) {
      return opened;
    }
    const Status created = create(number);
    // Another process may be making the shared coordinate systems at the same time.
    const FileError error = files_[number].systemError();
    const bool isMadeElsewhere =
        number == sharedCoordinateSystemFile && opened == Status::noFile &&
        (error == FileError::none || error == FileError::exists || error == FileError::inUse);
    if (created != Status::cannotWriteFile || !isMadeElsewhere || attempt == 1000) {
      return created;
    }
    platform::sleepMilliseconds(1);
  }
}

Status Job::saveState() {
  if (handle == 0) {
    return Status::ok;
  }
  return isSaved(KV7_UpdateControlFileTail(*this)) ? Status::ok : Status::invalidData;
}

bool Job::isInDoubt(int number) {
  return (commits_ && commits_->isInDoubt()) ||
         (state(number) == FileState::open && refusesAll(files_[number]));
}

Status Job::close(int number) {
  if (state(number) != FileState::open) {
    return Status::ok;
  }
  if (call_ && call_->holds(number)) {
    return Status::cannotClose;
  }
  // Features that wait name parts of it; those of a failed call are named by nobody.
  if ((number == geometryFile || number == featureFile) && IDX_HasWaiting(files_[featureFile]) &&
      flushGeometry() != Status::ok) {
    return Status::cannotClose;
  }
  if (number == geometryFile) {  // also for features that a program still holds
    setState(number, FileState::closed);
    hasNewGeometry = hasNewGeometry && call_;
    return geometry_->Close() < 0 ? Status::cannotClose : Status::ok;
  }
  IDX_FILE& file = files_[number];
  if (commits_) {
    commits_->settle();
  }
  if (!usage_[number].changed) {
    file.forbidChanges();
  } else if (IDX_Flush(file) != engine::Status::ok && !mayBeLost(number) &&
             (IDX_HasWaiting(file) || !refusesAll(file))) {
    return Status::cannotClose;  // it stays open with what waits, for another attempt
  }
  setState(number, FileState::closed);
  return IDX_Close(file) == engine::Status::ok || mayBeLost(number) ? Status::ok
                                                                    : Status::cannotClose;
}

Status Job::closeUnused() {
  for (int number = 0; number < fileCount; ++number) {
    // A call that has noted its class does not need the note again.
    const bool isInUse =
        Call::current() != 0 && usage_[number].lastCall == Call::current() && !mayBeLost(number);
    if (!isRecordFile(number) || state(number) != FileState::open || isInUse) {
      continue;
    }
    if (!call_ && IDX_HasWaiting(files_[number])) {  // what belongs together goes together
      (void)writeWaiting();
    }
    // One that cannot write what waits stays open; another one may do.
    if (close(number) == Status::ok) {
      return Status::ok;
    }
  }
  return Status::notFound;
}

Status Job::recover() {
  Status status = Status::alreadyOpen;  // others have files of a closed job open only for moments
  for (int wait = 0; wait < 1000 && status == Status::alreadyOpen; ++wait) {
    platform::sleepMilliseconds(wait == 0 ? 0 : 1);
    status = finishCommits(directory, project.name);
  }
  // Without a control file the medium may be away, with what a crash has left.
  KV7_PROJECT descriptor;
  const bool isDone =
      status == Status::ok && KV7_ReadControlFile(controlFile(), descriptor) == Status::ok;
  showsCommits_ = status == Status::diskFull || (showsCommits_ && !isDone);
  if (isDone) {
    std::copy(std::begin(project.name), std::end(project.name), descriptor.name);
    descriptor.projectNumber = project.projectNumber;
    project = descriptor;
  }
  return showsCommits_ ? Status::ok : status;
}

// What a crash has left goes to its place before any record file is opened.
Status Job::openForWriting(int number) {
  std::vector<std::pair<int, std::uint32_t>> closed;  // and on which record they stand
  for (int each = 0; each < fileCount; ++each) {
    const bool isWanted = each == number || (showsCommits_ && each != spatialIndexFile) ||
                          (each == geometryFile && number == featureFile);
    if (isWanted && state(each) == FileState::open) {
      closed.emplace_back(each, files_[each].currentRecord);
      (void)close(each);
    }
  }
  if (showsCommits_) {
    KV7_PROJECT known = project;  // the book-keeping of open files
    (void)recover();
    copyDescriptor(project, known);
    project = known;
  }
  Status result = Status::ok;
  for (const auto& [each, standsOn] : closed) {
    const Status opened = open(each);
    files_[each].currentRecord = standsOn;
    result = each == number ? opened : result;
  }
  return showsCommits_ ? Status::cannotWriteFile : result;
}

// What waits in several files reaches the disk together: one may name records of another.
Status Job::writeWaiting() {
  Call call(*this);
  call.mayWait_ = false;
  Status status = Status::ok;
  for (int number = 0; number < fileCount && status == Status::ok; ++number) {
    if (IDX_HasWaiting(files_[number])) {
      status = call.change(number);
    }
  }
  status = call.end(status);
  return status == Status::controlFileDenied ? Status::ok : status;  // each file by itself, then
}

// Whether it is in again, but files are not known any more that were open then.
bool Job::wasMediumOut() const {
  std::uint32_t mark = 0;
  return readCommitMark(controlFile(), mark) && !std::ranges::all_of(files_, IDX_IsKnown);
}

// What waits in several files belongs together: where one can't take it, none may.
void Job::dropWaiting() {
  std::ranges::for_each(files_, IDX_DropWaiting);
  actions_.afterwards.clear();
  ++losses;
}

Status Job::closeFiles() {
  if (call_) {
    return Status::cannotClose;
  }
  if (!platform::directoryExists(directory)) {  // its medium was taken out
    return std::ranges::any_of(files_, IDX_HasWaiting) ? Status::cannotClose : Status::ok;
  }
  isLookedFor_.reset();
  Status result = Status::ok;
  const auto keepFirst = [&](Status status) {
    if (result == Status::ok) {
      result = status;
    }
  };
  const Status written = writeWaiting();
  keepFirst(written);
  if (std::ranges::any_of(files_, IDX_HasWaiting) && wasMediumOut()) {
    keepFirst(Status::cannotClose);
    dropWaiting();
  }
  // What is lost of the map is made anew at its next use.
  const bool isStored = spatialIndex_->store() == Status::ok;
  for (int number = 0; number < fileCount; ++number) {
    if (number == geometryFile) {
      doWhatIsLater();
    }
    const bool waits = written != Status::ok && IDX_HasWaiting(files_[number]);  // for the others
    if (number != spatialIndexFile && !waits) {
      keepFirst(close(number));
    }
  }
  bool isSettled = true;  // what a later opening puts in place is not on the map
  if (handle != 0 && std::ranges::none_of(files_, &IDX_FILE::isOpen)) {
    isSettled = commits_ ? commits_->remove() : !platform::fileExists(path(commitFile));
    commits_ = nullptr;  // the job may get another name
    if (!isSettled) {    // as after a crash: what had failed may be there, too
      showsCommits_ = true;
    }
  }
  if (handle != 0) {
    if (!commits_ && isSettled && !showsCommits_) {  // else the mark tells whose they are
      (void)writeCommitMark(controlFile(), 0);
    }
    if (state(spatialIndexFile) == FileState::open) {
      setState(spatialIndexFile, FileState::closed);
    }
    const Status saved = KV7_UpdateControlFileTail(*this);
    keepFirst(isSaved(saved) ? Status::ok : Status::cannotClose);
    // The map stays marked when no control file names its trees, and while changes of records wait
    // for another attempt.
    (void)spatialIndex_->close(isStored && saved == Status::ok && result == Status::ok &&
                               isSettled);
  }
  return result;
}

Status Job::setSecurityLevel(KV7_SECLEVEL level) {
  if (level != KV7_SECLEVEL::Low && flushGeometry() != Status::ok) {
    return Status::diskFull;
  }
  // Files in which changes still wait would let later ones wait, too.
  onFailure([this, before = securityLevel] { (void)setSecurityLevel(before); });
  Status result = Status::ok;
  for (int number = 0; number < fileCount && level != KV7_SECLEVEL::Low; ++number) {
    if (IDX_HasWaiting(files_[number]) && change(number) != Status::ok) {
      result = Status::diskFull;  // it waits on
    }
  }
  securityLevel = level;
  for (int number = 0; number < fileCount; ++number) {
    if (state(number) != FileState::open || number == spatialIndexFile) {
      continue;
    }
    const bool isSet =
        number == geometryFile
            ? geometry_->SetSecurityLevel(geometryLevel(level)) >= 0
            : IDX_SetSecurityLevel(files_[number], engineLevel(level)) == engine::Status::ok;
    if (!isSet) {
      result = Status::diskFull;
    }
  }
  spatialIndex_->setSecurityLevel(geometryLevel(level));
  return result;
}

// ---- The call under way

Status Job::change(int number) {
  return call_ ? call_->change(number) : Status::invalidData;
}

Status Job::changeIfThere(int number) {
  return open(number) == Status::ok ? change(number) : Status::ok;
}

void Job::doWhatIsLater() noexcept {
  if (actions_.afterwards.empty() || std::ranges::any_of(files_, IDX_HasWaiting)) {
    return;
  }
  for (const auto& action : std::exchange(actions_.afterwards, {})) {
    try {
      action();
    } catch (...) {  // this costs some room at most
    }
  }
}

void Job::takeBackCalls() {
  while (call_) {
    call_->takeBack();
  }
}

}  // namespace surveyjob::storage
