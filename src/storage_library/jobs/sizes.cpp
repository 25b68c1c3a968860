// How large jobs are, and which files they have.
#include <surveyjob/storage.h>

#include <algorithm>
#include <cstring>

#include "platform/file.h"
#include "storage_library/jobs/attachments.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/removal.h"

using namespace surveyjob::storage;
using surveyjob::platform::FileError;

namespace {

// What is larger than the number can tell counts as the largest one.
std::uint32_t fitted(std::uint64_t size) {
  // The smaller value is picked in 64 bits, before the cast, so nothing wraps: 4294967296 bytes
  // give 4294967295 and not 0.
  return static_cast<std::uint32_t>(std::min<std::uint64_t>(size, UINT32_MAX));
}

// Leaves size as it was when the file can't be measured, so callers set it to 0 beforehand.
Status sizeOf(const std::string& path, std::uint32_t& size) {
  std::uint64_t bytes = 0;
  if (surveyjob::platform::fileSize(path, bytes) != FileError::none) {
    return Status::invalidData;
  }
  size = fitted(bytes);
  return Status::ok;
}

// What stands behind the last page of an open record file goes when it is closed, and so does the
// file of joint changes.
Status sizeOf(Job& job, const std::string& name, std::uint32_t& size) {
  if (job.path(commitFile) == job.directory + name) {
    size = 0;
    return Status::ok;
  }
  // The engine tells the length of a record file that is open. A name that fits no open file, or
  // whose length the engine can't tell, is measured on the disk below.
  for (int number = 0; number < fileCount; ++number) {
    std::uint64_t length = 0;
    if (job.file(number).isOpen() && job.path(number) == job.directory + name &&
        IDX_GetFileLength(job.file(number), length) == surveyjob::engine::Status::ok) {
      size = fitted(length);
      return Status::ok;
    }
  }
  return sizeOf(job.directory + name, size);
}

// The files of a project of the work directory.
Status sumOfFiles(const std::string& fileName, bool withAttachments, std::uint32_t& size) {
  size = 0;
  const std::string& directory = library().workDirectory;
  // Null when the job is not open; the sizes then come straight from the disk.
  Job* const job = library().findJob(directory, fileName);
  std::vector<std::string> names;
  if (filesOfJob(directory, fileName, names) != Status::ok) {
    return Status::invalidData;
  }
  for (const std::string& name : names) {
    std::uint32_t bytes = 0;
    // A file that can't be measured is left out of the sum, and the call still succeeds.
    if ((job ? sizeOf(*job, name, bytes) : sizeOf(directory + name, bytes)) == Status::ok) {
      // Added in 64 bits and capped at each step, so the sum stays at its limit once there:
      // 4294967000 + 1000 gives 4294967295.
      size = fitted(std::uint64_t{size} + bytes);
    }
  }
  if (withAttachments) {
    for (const std::string& path : attachmentsOf(directory, fileName)) {
      std::uint32_t bytes = 0;
      if (sizeOf(path, bytes) == Status::ok) {
        size = fitted(std::uint64_t{size} + bytes);
      }
    }
  }
  return Status::ok;
}

// The enumeration under way, one for the process.
struct Enumeration {
  // Full paths: first those of the job's files, later those of the attachments in their place.
  std::vector<std::string> paths;
  std::size_t next = 0;
  // Set once the attachments have been fetched, so that the end of their list is not taken for the
  // end of the job's files.
  bool hasAttachments = false;
};
Enumeration& enumerationUnderWay() {
  static Enumeration enumeration;
  return enumeration;
}

Status nextFile(const char* fileName, KV7_FILEINFO& info, bool withAttachments) {
  Enumeration& enumeration = enumerationUnderWay();
  // With 3 files and 2 attachments, the fourth call finds next at 3, swaps the list and gives the
  // first attachment. The sixth finds next at 2 with hasAttachments set and ends with notFound.
  if (enumeration.next == enumeration.paths.size() && withAttachments &&
      !enumeration.hasAttachments) {
    enumeration = {attachmentsOf(library().workDirectory, fileName), 0, true};
  }
  if (enumeration.next == enumeration.paths.size()) {
    return withAttachments ? Status::notFound : Status::invalidData;
  }
  // The position moves on before the length is checked, so a path that doesn't fit is passed over
  // and the next call goes on behind it.
  const std::string& path = enumeration.paths[enumeration.next++];
  if (path.size() >= sizeof info.path) {
    return Status::refusedImage;  // which is no end of the list
  }
  // Clearing comes first: it puts the zero behind the copied path and leaves a size of 0 if the
  // file can't be measured.
  info = {};
  std::memcpy(info.path, path.c_str(), path.size());
  (void)sizeOf(path, info.size);
  return Status::ok;
}

Status findByFileName(const char* fileName) {
  KV7_PROJECT project;
  if (!fileName) {
    return Status::nullArgument;
  }
  std::strncpy(project.name, fileName, sizeof project.name - 1);
  return findClosedProject(project);
}

}  // namespace

short KV7_GetSizeOfFile(const char* path, std::uint32_t& size) {
  return onLibrary([&] {
    size = 0;
    return path ? sizeOf(path, size) : Status::nullArgument;
  });
}

short KV7_GetSizeOfProject(KV7_PROJECT& project, std::uint32_t& size,
                           std::uint16_t withAttachments) {
  return onLibrary([&] {
    const Status status = findClosedProject(project);
    return status == Status::ok ? sumOfFiles(project.name, withAttachments != 0, size) : status;
  });
}

short KV7_GetSizeOfOpenProject(short handle, std::uint32_t& size, std::uint16_t withAttachments) {
  return onJob(handle,
               [&](Job& job) { return sumOfFiles(job.project.name, withAttachments != 0, size); });
}

short KV7_GetSizeOfCodelist(KV7_PROJECT& project, std::uint32_t& size) {
  return onLibrary([&] {
    // The code list is one file, so its size on disk is taken without a sum or attachments.
    const Status status = findClosedProject(project);
    return status == Status::ok
               ? sizeOf(jobPath(library().workDirectory, project.name, "X06"), size)
               : status;
  });
}

short KV7_GetFirstFileOfProject(const char* fileName, KV7_FILEINFO& info,
                                std::uint16_t withAttachments) {
  return onLibrary([&] {
    // Emptied before anything can fail, so that a failed start doesn't leave the former list to be
    // continued.
    Enumeration& enumeration = enumerationUnderWay();
    enumeration = {};
    if (Status status = findByFileName(fileName); status != Status::ok) {
      return status;
    }
    const std::string& directory = library().workDirectory;
    std::vector<std::string> names;
    if (Status status = filesOfJob(directory, fileName, names); status != Status::ok) {
      return status;
    }
    for (const std::string& name : names) {
      enumeration.paths.push_back(directory + name);
    }
    return nextFile(fileName, info, withAttachments != 0);
  });
}

short KV7_GetNextFileOfProject(const char* fileName, KV7_FILEINFO& info,
                               std::uint16_t withAttachments) {
  return onLibrary([&] {
    // The name is looked up anew, but the paths are those of the last first call. The name
    // otherwise serves to fetch the attachments.
    const Status status = findByFileName(fileName);
    return status == Status::ok ? nextFile(fileName, info, withAttachments != 0) : status;
  });
}
