// The numbers of jobs, kept for all processes in DBM.LST.
#include <algorithm>
#include <cstring>
#include <map>
#include <set>

#include "platform/file.h"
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

// Somebody else may be creating the file just now.
bool openNumberList(IDX_FILE& file) {
  static constexpr IDX_INDEXTREE trees[] = {{1, 1}, {2, 2}, {3, 3}};
  const std::string path = numberListPath();
  const std::span<const IDX_KEYDEF> keys = keysOfFile(nameListFile);
  FileHeader header;
  header.release = nameListRelease;
  header.creationTime = KV7_CurrentTimeMJD();
  const std::vector<std::uint8_t> block = header.bytes();
  for (int attempt = 0; attempt < 100; ++attempt) {
    engine::Status status = IDX_Open(file, path, 'S', 2, keys);
    if (status != engine::Status::ok) {
      status = IDX_Create(file, path, 'S', 1, keys, trees, block);
    }
    if (status != engine::Status::fileExists) {
      file.lockNotRequired = true;
      return status == engine::Status::ok;
    }
    platform::sleepMilliseconds(1);
  }
  // It is damaged, unless somebody has it open.
  return platform::removeFile(path) == platform::FileError::none &&
         IDX_Create(file, path, 'S', 1, keys, trees, block) == engine::Status::ok;
}

// The record number of the directory's record; 0 when it could not be made.
std::uint16_t directoryNumber(IDX_FILE& file, const std::string& directory) {
  if (IDX_Find(file, 1, directory.c_str(), 0, IDX_COMPARE::equal) != engine::Status::ok) {
    DirectoryRecord record;
    copyText(record.directory, directory.c_str(), directory.size());
    file.recordType = DirectoryRecord::typeCode;
    if (IDX_Insert(file, directoryFields, &record) != engine::Status::ok) {
      return 0;
    }
  }
  return static_cast<std::uint16_t>(file.currentRecord);
}

struct NumberedName {
  std::uint32_t record;
  std::uint16_t number;
};

std::map<std::string, NumberedName> numberedNames(IDX_FILE& file, std::uint16_t directory) {
  std::map<std::string, NumberedName> names;
  engine::Status status = IDX_Find(file, 3, &directory, 10, IDX_COMPARE::equal);
  while (status == engine::Status::ok) {
    ProjectNameRecord record;
    if (IDX_Read(file, projectNameFields, &record) == engine::Status::ok) {
      if (record.directoryNumber != directory) {
        break;
      }
      if (record.listKind == projectLists) {
        names.try_emplace(record.fileName, NumberedName{file.currentRecord, record.projectNumber});
      }
    }
    status = IDX_Step(file, 3, IDX_MOVE::next);
  }
  return names;
}

}  // namespace

void removeNumbers() {
  (void)platform::removeFile(numberListPath());
}

}  // namespace surveyjob::storage

using namespace surveyjob::storage;

void KV7_SyncNumberList(ProjectList& list) {
  IDX_FILE file;
  const bool isOpen = openNumberList(file);
  std::optional<IDX_BRACKET> bracket;  // nobody else gives numbers meanwhile
  std::map<std::string, NumberedName> known;
  std::uint16_t directory = 0;
  if (isOpen) {
    bracket.emplace(file);
    directory = directoryNumber(file, list.directory);
    known = numberedNames(file, directory);
  }

  // Jobs that are gone give their numbers back: first of all to those that they are called now.
  std::set<std::string> listed;
  for (const KV7_PROJECT& project : list.projects) {
    listed.insert(project.name);
  }
  std::set<std::uint16_t> taken = {0};
  for (auto entry = known.begin(); entry != known.end();) {
    const bool isThere =
        listed.count(entry->first) != 0 ||
        surveyjob::platform::fileExists(jobPath(list.directory, entry->first, "XCF"));
    if (isThere && taken.insert(entry->second.number).second) {
      ++entry;
      continue;
    }
    file.currentRecord = entry->second.record;
    (void)IDX_Delete(file, projectNameFields);
    entry = known.erase(entry);
  }

  for (KV7_PROJECT& project : list.projects) {
    const auto entry = known.find(project.name);
    if (entry != known.end()) {
      project.projectNumber = entry->second.number;
    } else if (!taken.insert(project.projectNumber).second) {
      project.projectNumber = 0;  // a renamed project keeps its number only while it is free
    }
  }
  std::uint16_t next = firstNumber;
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
    if (isOpen && directory != 0) {
      ProjectNameRecord record;
      copyText(record.fileName, project.name, sizeof project.name);
      record.directoryNumber = directory;
      record.projectNumber = project.projectNumber;
      record.listKind = projectLists;
      file.recordType = ProjectNameRecord::typeCode;
      (void)IDX_Insert(file, projectNameFields, &record);
    }
  }
  for (const KV7_PROJECT& project : list.projects) {
    if (Job* job = library().findJob(list.directory, project.name)) {
      job->project.projectNumber = project.projectNumber;
    }
  }
  if (bracket) {
    (void)bracket->keep();
    bracket.reset();
    (void)IDX_Close(file);
  }
}
