#include "storage_library/jobs/attachments.h"

#include <algorithm>
#include <cctype>

#include "platform/file.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/schema/record_class.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint8_t attachedFile = 1;  // the kind of attachment that is a file

// Names come from anywhere: empty for one that does not stay below the directory, or that some job
// needs as its own. Both separators are in use.
std::string pathBelow(const std::string& directory, std::string name) {
  std::replace(name.begin(), name.end(), '\\', '/');
  const bool hasDrive = name.size() > 1 && name[1] == ':';
  if (name.empty() || name[0] == '/' || hasDrive ||
      ('/' + name + '/').find("/../") != std::string::npos ||
      isDatabaseFile(name.substr(name.rfind('/') + 1))) {
    return {};
  }
  return directory + name;
}

}  // namespace

std::vector<std::string> attachmentsOf(const std::string& directory, const std::string& fileName,
                                       IDX_FILE* openFile) {
  std::vector<std::string> paths;
  const RecordClass& row = *recordClass(KV7_RECTYPE::Attachment);
  IDX_FILE own;
  if (!openFile) {
    if (IDX_Open(own, jobPath(directory, fileName, "X02"), 'E', 1, keysOfFile(row.file)) !=
        engine::Status::ok) {
      return paths;
    }
    openFile = &own;
  }
  engine::Status status = IDX_Step(*openFile, IDX_RECORDS, IDX_MOVE::first);
  for (; status == engine::Status::ok; status = IDX_Step(*openFile, IDX_RECORDS, IDX_MOVE::next)) {
    RecordBuffer record;
    if (IDX_ReadRecordHeader(*openFile) != engine::Status::ok ||
        openFile->recordType != row.typeCode ||
        IDX_Read(*openFile, row.fields, record.bytes) != engine::Status::ok) {
      continue;
    }
    const KV7_ATTACHMENT& attachment = record.as<KV7_ATTACHMENT>();
    const std::string path = pathBelow(directory, attachment.attachedFile);
    if (attachment.Kind == attachedFile && !path.empty() && !platform::directoryExists(path)) {
      paths.push_back(path);
    }
  }
  return paths;
}

bool removeAttachments(const std::string& directory, const std::string& fileName) {
  for (const std::string& path : attachmentsOf(directory, fileName)) {
    const platform::FileError error = platform::removeFile(path);
    if (error != platform::FileError::none && error != platform::FileError::notFound) {
      return false;
    }
  }
  return true;
}

}  // namespace surveyjob::storage
