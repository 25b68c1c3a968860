// What a storage does with whole databases of its directory.
#include <algorithm>
#include <cstring>

#include "object_layer/core/database.h"
#include "object_layer/core/raise.h"
#include "platform/file.h"
#include "storage_binding/conversions.h"
#include "storage_binding/errors.h"
#include "storage_binding/open_databases.h"
#include "storage_binding/project_scope.h"
#include "storage_binding/storage.h"
#include "storage_library/jobs/job.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/jobs/spatial_index.h"

namespace ODM {

namespace {

constexpr std::uint8_t databaseFiles = 1;     // the group of files
constexpr JobTypes::KindT compactedKind = 1;  // of databases

// The library's field is shorter than what has the form of a name. A longer one is never cut: it
// would be another database.
bool fits(const char* name) {
  // Equal length fails as well, since the terminator needs the last byte. The strcpy() in
  // createDatabase() relies on this test.
  return std::strlen(name) < sizeof KV7_PROJECT::name;
}

template <std::uint32_t N, std::size_t size>
void copyWide(wchar_t (&field)[N], const char (&text)[size]) {
  // N - 1 leaves room for the terminator. A text that isn't UTF-8 raises ERR_Invalid_Utf8 in
  // getText().
  wstrcpy(field, WStringC<N - 1>(getText<255>(text).wcstr()).wcstr());
}

}  // namespace

void KV7StorageC::refuseOpenDatabase(const char* name) const {
  // Asks the common registry instead of this storage's own state, so a database opened through
  // another storage is refused too.
  if (KV7StorageRegistryC::instance().isOpen(makeDatabaseKey(name))) {
    raise(ERR_Database_Locked);
  }
}

KV7_PROJECT KV7StorageC::projectOf(const char* name) {
  // A name too long for the library's field can't belong to one of its databases, so it counts as
  // not found.
  if (!fits(name)) {
    raise(ERR_Database_Not_Found);
  }
  // The outcome of the search is not looked at here. A caller learns of a missing database from
  // the status of the library call that it makes next.
  KV7_PROJECT project;
  (void)findProject(name, project);
  return project;
}

// The buffer brings the prefix and takes the result. At most 51 bytes of prefix, an underscore, 11
// characters of time and one letter make 64, so it needs room for 65 bytes with the terminator.
void KV7StorageC::produceUniqueDatabaseName(char* buffer) {
  constexpr std::size_t longestPrefix = 51;
  constexpr int letters = 26;
  // How often each name was asked for: a clock that is set back brings it again.
  static auto& produced = *new std::map<std::string, int>;

  // The mutex also guards the static map above, which all storages share.
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  std::string prefix(buffer, strnlen(buffer, longestPrefix));
  if (!prefix.empty()) {
    prefix += '_';
  }
  for (;;) {
    std::tm date;
    (void)getCurrentTime(&date);
    char stamp[32];
    std::strftime(stamp, sizeof stamp, "%m%d_%H%M%S", &date);
    std::string name = prefix + stamp;
    // The first request for a name gets it bare, the second has number 1 and gets 'a', and number
    // 26 gets 'z'. After that the loop sleeps until the clock gives another second. The count
    // rises even if the name turns out to be taken, so the next turn tries another letter.
    const int number = produced[name]++;
    if (number <= letters) {
      if (number > 0) {
        name += static_cast<char>('a' + number - 1);
      }
      // Another program may have made it, or one before the clock was set back. With the medium
      // out nothing shows: then it is given, and creating the database fails.
      std::set<std::string> taken;
      (void)surveyjob::storage::takenFileNames(address_, taken);
      if (taken.count(name) == 0) {
        std::strcpy(buffer, name.c_str());
        return;
      }
    }
    sleepMilliseconds(20);
  }
}

void KV7StorageC::createDatabase(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  // A job of this name could not be opened, and who removed it would remove the coordinate systems.
  if (std::strcmp(name, getGlobalTrafoSetName()) == 0) {
    raise(ERR_Database_Exists);
  }
  selectWorkDatabase();
  // KV7_INVALID_DATA has a row in the table of errors.cpp, so the error is of kind
  // ERR_Corrupt_Data; the default named here is not used.
  if (!fits(name)) {
    throwStorageError(KV7_INVALID_DATA, "KV7_Create( Project ) with a name of more than 64 bytes",
                      ERR_Cannot_Create_Database);
  }
  KV7_PROJECT project;
  std::strcpy(project.name, name);
  project.creationTime = getCurrentTime();
  checkStatus(KV7_Create(project), "KV7_Create( Project )", ERR_Cannot_Create_Database);
}

void KV7StorageC::removeDatabase(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  // Comes before anything is removed: files in use by a storage of this process must stay.
  refuseOpenDatabase(name);
  selectWorkDatabase();
  // The shared coordinate systems are no project of the library; they are removed through handle
  // 0, without a search by name.
  if (std::strcmp(name, getGlobalTrafoSetName()) == 0) {
    checkStatus(KV7_Remove(short{0}), "KV7_Remove( 0 )", ERR_Cannot_Remove_Database);
    return;
  }
  KV7_PROJECT project = projectOf(name);
  checkStatus(KV7_Remove(project, 0), "KV7_Remove( Project )", ERR_Cannot_Remove_Database);
}

void KV7StorageC::copyCodelist(const char* targetDatabase, const char* targetDirectory,
                               const char* sourceDatabase, const char* sourceDirectory) {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  checkName(targetDatabase);
  checkName(sourceDatabase);
  selectWorkDatabase();
  // A code list without its job would keep everybody from making one of that name.
  const auto isThere = [](const std::string& directory, const char* name) {
    return surveyjob::platform::fileExists(
        surveyjob::storage::jobPath(directory + '/', name, "XCF"));
  };
  // The target is looked up here if a directory is given for it. Otherwise the library call has to
  // find out whether it exists.
  if (!fits(targetDatabase) || !fits(sourceDatabase) ||
      (targetDirectory && !isThere(targetDirectory, targetDatabase))) {
    raise(ERR_Database_Not_Found);
  }
  const short status =
      KV7_CopyCodelist(targetDatabase, targetDirectory, sourceDatabase, sourceDirectory);
  // These statuses are raised as bare kinds, without the text that checkStatus() would add. The
  // cases need no break because raise() doesn't return.
  switch (status) {
    case KV7_ALREADY_OPEN:
      raise(ERR_Database_Open);
    case KV7_NO_MORE_RECORDS:
      raise(ERR_No_Data);
    case KV7_FORMAT_VERSION:
      raise(ERR_Unknown_Data_Format);
    case 3357:
      raise(ERR_Database_Not_Found);
    case KV7_SEMANTIC_VERSION:
      raise(ERR_Other_Semantic_Version);
    default:
      checkStatus(status, "KV7_CopyCodelist() failed!\n", ERR_Runtime_Error);
  }
}

// ---- Sizes

std::uint32_t KV7StorageC::getSize() {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  // Without an open database there is no name to ask for. The call below takes the mutex a second
  // time.
  checkOpen();
  return getSizeOfOpenDatabase(databaseName_.c_str());
}

std::uint32_t KV7StorageC::getSizeOfOpenDatabase(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  selectWorkDatabase();
  // The registry gives -1 for a database that is not open, 0 for the shared coordinate systems and
  // another number for a project. The last two have separate library calls for their size.
  const short handle = KV7StorageRegistryC::instance().handleOf(makeDatabaseKey(name));
  if (handle == -1) {
    raise(ERR_Database_Closed);
  }
  std::uint32_t size = 0;
  // The arguments 1 and 0 are what getSizeOfTransformationSet() passes for a null reference: the
  // whole, and no number of a single set.
  const short status = handle == 0 ? KV7_GetSizeOfTrafoSet(handle, size, 1, 0)
                                   : KV7_GetSizeOfOpenProject(handle, size, 0);
  if (handle == 0 && status == KV7_NO_FILE) {  // nobody has stored a coordinate system there
    return 0;
  }
  checkStatus(status, "KV7_GetSizeOfOpenProject()", ERR_Size_Not_Readable);
  return size;
}

std::uint32_t KV7StorageC::getSizeOfClosedDatabase(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  selectWorkDatabase();
  // An open database raises ERR_Database_Locked; getSizeOfOpenDatabase() is the way for those.
  refuseOpenDatabase(name);
  KV7_PROJECT project = projectOf(name);
  std::uint32_t size = 0;
  checkStatus(KV7_GetSizeOfProject(project, size, 0), "KV7_GetSizeOfProject()",
              ERR_Size_Not_Readable);
  return size;
}

std::uint32_t KV7StorageC::getSizeOfLocalCodelist(const char* name) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  selectWorkDatabase();
  refuseOpenDatabase(name);
  KV7_PROJECT project = projectOf(name);
  std::uint32_t size = 0;
  const short status = KV7_GetSizeOfCodelist(project, size);
  if (status == KV7_INVALID_DATA) {  // it has none
    return 0;
  }
  checkStatus(status, "KV7_GetSizeOfCodelist()", ERR_Size_Not_Readable);
  return size;
}

std::uint32_t KV7StorageC::getSizeOfTransformationSet(const d_Ref_AnyC& transformationSet) {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  selectWorkDatabase();
  checkOpen();
  std::uint32_t size = 0;
  // A null reference asks for the whole and passes the number 0; otherwise the number picks the
  // set.
  const short status = KV7_GetSizeOfTrafoSet(handle_, size, transformationSet.is_null(),
                                             numberOf(transformationSet));
  // Here the end of the records means that the number belongs to no set. The table of errors.cpp
  // would make ERR_No_Data of it, and ERR_Corrupt_Data of KV7_INVALID_DATA below, so both are
  // handled before checkStatus().
  if (status == KV7_NO_MORE_RECORDS) {
    raise(ERR_Invalid_Reference);
  }
  if (status == KV7_INVALID_DATA) {
    raise(ERR_Runtime_Error);
  }
  checkStatus(status, "KV7_GetSizeOfTrafoSet()", ERR_Runtime_Error);
  return size;
}

// ---- Files

// The library has one list of files for the process. So the names are read at once.
bool KV7StorageC::queryDatabaseFile(const char* name, FileInfoC& info, bool next) {
  const ObjectLayerLock lock(getStorageMutex());
  checkName(name);
  selectWorkDatabase();
  // Cleared before anything else, so the name is empty when false is returned. It also supplies
  // the terminator, since the copy below writes none and stops one byte before the end; a longer
  // path is cut there.
  std::memset(info.name, 0, sizeof info.name);
  refuseOpenDatabase(name);
  if (!next) {
    listedFiles_.clear();
    KV7_PROJECT project;
    if (findProject(name, project) == KV7_NOT_FOUND) {
      return false;
    }
    KV7_FILEINFO file;
    short status = KV7_GetFirstFileOfProject(name, file, 0);
    for (; status == KV7_OK; status = KV7_GetNextFileOfProject(name, file, 0)) {
      listedFiles_.emplace_back(file.path);
    }
    if (status == KV7_ALREADY_OPEN) {
      raise(ERR_Database_Locked);
    }
    // Both statuses are an ordinary end of the list, even if no file was found.
    if (status != KV7_NO_FILE && status != KV7_INVALID_DATA) {
      checkStatus(status, "KV7_GetFirstFileOfProject()", ERR_File_Name_Not_Readable);
    }
    // Names are taken from the back, so the list is turned round to give them in the library's
    // order: A, B, C is kept as C, B, A.
    std::ranges::reverse(listedFiles_);
  }
  if (listedFiles_.empty()) {
    return false;
  }
  info.group = databaseFiles;
  listedFiles_.back().copy(info.name, sizeof info.name - 1);
  listedFiles_.pop_back();
  return true;
}

bool KV7StorageC::queryFileOfKind8(const char*, FileInfoC&, bool) {
  // There are no such files here; the info is left untouched.
  return false;
}

// ---- The list of databases

void KV7StorageC::fillDatabaseInfo(const KV7_PROJECT& project, DatabaseInfoC& info) const {
  // Starts from a fresh info, so nothing of the previous database remains. The copy of the name
  // leaves out the last byte of the field.
  info = DatabaseInfoC();
  std::memcpy(info.DatabaseName, project.name, sizeof info.DatabaseName - 1);
  info.CreationTime = project.creationTime;
  info.Kind = project.kind;
  info.SubKind = project.subKind;
  // Comes from the registry and not from the database itself: the strongest access that the
  // storages of this process have at the moment.
  info.MaxAccessStatus =
      KV7StorageRegistryC::instance().strongestAccessMode(makeDatabaseKey(project.name));
  info.VersionFailureFlag = project.versionFailure != 0;
  info.SemanticFailureFlag = project.semanticFailure != 0;
  // Whoever gets an error for one of these texts knows whose it is.
  copyWide(info.JobName, project.jobName);
  copyWide(info.Creator, project.creator);
  copyWide(info.Description, project.description);
}

// The library's place in its list moves with every search. So the names are noted at once, and each
// step tells of the next database that is still there.
bool KV7StorageC::getFirstDatabaseInfo(DatabaseInfoC* info) {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  selectWorkDatabase();
  listedDatabases_.clear();
  const ProjectScope scope;
  KV7_PROJECT project;
  short status = KV7_Read(project, KV7_SEQUENCE::First, 0);
  for (; status == KV7_OK; status = KV7_Read(project, KV7_SEQUENCE::Next, 0)) {
    listedDatabases_.emplace_back(project.name);
  }
  // Either status is a normal end, also for a directory without databases; the list is then empty
  // and the call below returns false.
  if (status != KV7_NO_MORE_RECORDS && status != KV7_NOT_FOUND) {
    throwStorageError(status, "KV7_Read( Prj, FIRST )", ERR_Cannot_List_Databases);
  }
  std::ranges::reverse(listedDatabases_);
  // From here on getNextDatabaseInfo() may be called. It also checks the pointer, so a null one is
  // reported after the list was made.
  isListing_ = true;
  return getNextDatabaseInfo(info);
}

bool KV7StorageC::getNextDatabaseInfo(DatabaseInfoC* info) {
  const ObjectLayerLock lock(getStorageMutex());
  if (!isListing_) {
    raise(ERR_Iterator_Not_Started);
  }
  checkConnected();
  if (!info) {
    raise(ERR_Null_Pointer);
  }
  selectWorkDatabase();
  const ProjectScope scope;
  while (!listedDatabases_.empty()) {
    KV7_PROJECT project;
    listedDatabases_.back().copy(project.name, sizeof project.name - 1);
    // Taken off before the search, so an error for one database doesn't block the list: the next
    // call goes on with the one behind it. A database that has been removed meanwhile is passed
    // over.
    listedDatabases_.pop_back();
    const short status = KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0);
    if (status == KV7_OK) {
      fillDatabaseInfo(project, *info);
      return true;
    }
    if (status != KV7_NOT_FOUND) {
      throwStorageError(status, "KV7_Read( Project, KV7_NEXT )", ERR_Cannot_List_Databases);
    }
  }
  // Another call after the end raises ERR_Iterator_Not_Started until getFirstDatabaseInfo() makes
  // a new list.
  isListing_ = false;
  return false;
}

void KV7StorageC::forceDatabaseInfoRefresh(bool flag) {
  const ObjectLayerLock lock(getStorageMutex());
  selectWorkDatabase();
  KV7_ForceProjectListRefresh(flag);
}

// ---- Compaction

void KV7StorageC::compactDatabase(const DatabaseInfoC* database, const char* directory) {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  if (!database) {
    raise(ERR_Null_Pointer);
  }
  checkName(database->DatabaseName);
  // This looks at the storage's own state: it must have no database open, whichever one is to be
  // compacted.
  if (access_ != AS_Not_Open) {
    raise(ERR_Database_Open);
  }
  selectWorkDatabase();
  // The kind is taken from the info that the caller passes, as fillDatabaseInfo() has set it; the
  // database isn't asked again.
  if (database->Kind != compactedKind) {
    raise(ERR_Invalid_Database_Name);
  }
  const short status = KV7Compact(KV7_DBTYPE::CodeListByName, database->DatabaseName, directory);
  if (status != KV7_OK) {
    // The table of errors.cpp is not used here. KV7_NOT_INITIALISED is reported as a wrong name,
    // and the other failures as a database that could not be created.
    raise(status == KV7_NOT_INITIALISED ? ERR_Invalid_Database_Name : ERR_Cannot_Create_Database);
  }
}

void KV7StorageC::compactGlobalTrafoSet(const char* directory) {
  const ObjectLayerLock lock(getStorageMutex());
  checkConnected();
  // As in compactDatabase(), the storage must have nothing open.
  if (access_ != AS_Not_Open) {
    raise(ERR_Database_Open);
  }
  selectWorkDatabase();
  if (KV7Compact(KV7_DBTYPE::SharedCoordinateSystems, getGlobalTrafoSetName(), directory) !=
      KV7_OK) {
    raise(ERR_Cannot_Create_Database);
  }
}

void KV7StorageC::setNumRectObjectsPerQuadTreeNode(std::uint32_t count, bool check) {
  const ObjectLayerLock lock(getStorageMutex());
  // Without the check the value is set even while the storage is not connected or has a database
  // open.
  if (check) {
    checkConnected();
    if (access_ != AS_Not_Open) {
      raise(ERR_Database_Open);
    }
  }
  // No handle goes with the count, so it is a setting of the library and not of one database.
  KV7_SetQuadTreeNodeCapacity(count);
}

}  // namespace ODM
