// The numbers of jobs, kept for all processes in DBM.LST.
#include <algorithm>
#include <map>
#include <set>

#include "platform/file.h"
#include "platform/process.h"
#include "platform/shared.h"
#include "record_engine/record_file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/project_list.h"
#include "storage_library/jobs/release.h"
#include "storage_library/schema/key_text.h"
#include "storage_library/schema/record_class.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint16_t firstNumber = 10000;
constexpr std::uint16_t projectLists = 1;  // the kind of list that name records belong to

std::string numberListPath() {
  std::string folder;
  if (platform::privateFolder(folder) != platform::FileError::none) {
    folder = library().workDirectory;
  }
  return folder + "DBM.LST";
}

// The header of the list tells the lowest number that it gives.
std::uint16_t lowestNumber() {
  FileHeader header;
  (void)readFileHeader(numberListPath(), header);
  return std::max(header.projectNumber, firstNumber);
}

engine::Status createNumberList(IDX_FILE& file, std::uint16_t lowest) {
  FileHeader header;
  header.release = nameListRelease;
  header.creationTime = KV7_CurrentTimeMJD();
  header.projectNumber = lowest;
  const std::vector<std::uint8_t> block = header.bytes();
  const RecordFile& format = *recordFile(nameListFile);
  return IDX_Create(file, numberListPath(), 'S', 1, format.keys, format.trees, block);
}

// Puts a new list in the place of a damaged one. Programs may still use the numbers that are lost:
// they must not lead to other jobs, so the new list gives higher ones.
void replaceNumberList(IDX_FILE& file) {
  (void)IDX_Close(file);
  const int lowest = lowestNumber() + 1000;
  if (platform::removeFile(numberListPath()) == platform::FileError::none) {
    (void)createNumberList(file, lowest < 60'000 ? lowest : firstNumber);
  }
}

// Somebody else may be creating the file just now.
void openNumberList(IDX_FILE& file) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    engine::Status status = IDX_Open(file, numberListPath(), 'S', 2, keysOfFile(nameListFile));
    if (status != engine::Status::ok) {
      status = createNumberList(file, firstNumber);
    }
    if (status != engine::Status::fileExists) {
      return;
    }
    platform::sleepMilliseconds(1);
  }
  replaceNumberList(file);  // it is damaged, unless somebody has it open
}

// Whether this is no sign of damage. A full disk is none.
bool isSound(engine::Status status) {
  if (status == engine::Status::outOfMemory) {
    throw std::bad_alloc();
  }
  return status == engine::Status::ok || status == engine::Status::notFound ||
         status == engine::Status::writeFailed;
}

// The number of the directory's record; 0 when it could not be made.
engine::Status findDirectory(IDX_FILE& file, const std::string& directory, std::uint16_t& number) {
  engine::Status status = IDX_Find(file, 1, directory.c_str(), 0, IDX_COMPARE::equal);
  if (status == engine::Status::notFound) {
    DirectoryRecord record;
    copyText(record.directory, directory.c_str(), directory.size());
    file.recordType = DirectoryRecord::typeCode;
    status = IDX_Insert(file, directoryFields, &record);
  }
  number = status == engine::Status::ok ? static_cast<std::uint16_t>(file.currentRecord) : 0;
  return status;
}

struct NumberedName {
  std::uint32_t record;
  std::uint16_t number;
};
using NumberedNames = std::map<std::string, NumberedName>;

engine::Status readNames(IDX_FILE& file, std::uint16_t directory, NumberedNames& names) {
  engine::Status status = IDX_Find(file, 3, &directory, 10, IDX_COMPARE::equal);
  while (status == engine::Status::ok) {
    ProjectNameRecord record;
    status = IDX_Read(file, projectNameFields, &record);
    if (status != engine::Status::ok || record.directoryNumber != directory) {
      break;
    }
    if (record.listKind == projectLists) {
      names.try_emplace(record.fileName, NumberedName{file.currentRecord, record.projectNumber});
    }
    status = IDX_Step(file, 3, IDX_MOVE::next);
  }
  return status;
}

// Jobs that are gone give their numbers back: those that were renamed take them again. False when
// the file is damaged.
bool dropGone(IDX_FILE& file, const ProjectList& list, NumberedNames& known,
              std::set<std::uint16_t>& taken) {
  std::set<std::string> listed;
  for (const KV7_PROJECT& project : list.projects) {
    listed.insert(project.name);
  }
  bool isWhole = true;
  for (auto entry = known.begin(); entry != known.end();) {
    const bool isThere = listed.count(entry->first) != 0 ||
                         platform::fileExists(jobPath(list.directory, entry->first, "XCF"));
    if (isThere && taken.insert(entry->second.number).second) {
      ++entry;
      continue;
    }
    file.currentRecord = entry->second.record;
    isWhole = isSound(IDX_Delete(file, projectNameFields)) && isWhole;
    entry = known.erase(entry);
  }
  return isWhole;
}

engine::Status addName(IDX_FILE& file, std::uint16_t directory, const KV7_PROJECT& project) {
  ProjectNameRecord record;
  copyText(record.fileName, project.name, sizeof project.name);
  record.directoryNumber = directory;
  record.projectNumber = project.projectNumber;
  record.listKind = projectLists;
  file.recordType = ProjectNameRecord::typeCode;
  return IDX_Insert(file, projectNameFields, &record);
}

// Without an open file the numbers hold for this process alone. False when the file is damaged;
// numbers that it could tell have reached the projects then.
bool giveNumbers(IDX_FILE& file, ProjectList& list) {
  std::optional<IDX_BRACKET> bracket;  // nobody else gives numbers meanwhile
  NumberedNames known;
  std::uint16_t directory = 0;
  std::uint16_t next = firstNumber;
  bool isWhole = true;
  if (file.isOpen()) {
    next = lowestNumber();
    file.lockNotRequired = true;
    bracket.emplace(file);
    isWhole = isSound(findDirectory(file, list.directory, directory)) &&
              isSound(readNames(file, directory, known));
  }
  if (!isWhole) {
    for (KV7_PROJECT& project : list.projects) {
      if (const auto entry = known.find(project.name); entry != known.end()) {
        project.projectNumber = entry->second.number;
      }
    }
    return false;
  }

  std::set<std::uint16_t> taken = {0};
  isWhole = dropGone(file, list, known, taken);
  for (KV7_PROJECT& project : list.projects) {
    const auto entry = known.find(project.name);
    if (entry != known.end()) {
      project.projectNumber = entry->second.number;
    } else if (!taken.insert(project.projectNumber).second) {
      project.projectNumber = 0;  // a renamed project keeps its number only while it is free
    }
  }
  for (KV7_PROJECT& project : list.projects) {
    if (known.count(project.name) != 0) {
      continue;
    }
    if (project.projectNumber == 0) {
      while (next != 0 && taken.count(next) != 0) {
        ++next;
      }
      project.projectNumber = next;
      taken.insert(next);
    }
    if (directory != 0) {
      isWhole = isSound(addName(file, directory, project)) && isWhole;
    }
  }
  return !bracket || (isWhole && isSound(bracket->keep()));
}

}  // namespace

void removeNumbers() {
  (void)platform::removeFile(numberListPath());
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

void KV7_SyncNumberList(ProjectList& list) {
  IDX_FILE file;
  openNumberList(file);
  if (!giveNumbers(file, list)) {
    replaceNumberList(file);
    if (!giveNumbers(file, list)) {
      (void)IDX_Close(file);
      (void)giveNumbers(file, list);
    }
  }
  for (const KV7_PROJECT& project : list.projects) {
    if (Job* job = library().findJob(list.directory, project.name)) {
      job->project.projectNumber = project.projectNumber;
    }
  }
}
