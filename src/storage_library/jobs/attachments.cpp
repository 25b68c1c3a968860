#include "storage_library/jobs/attachments.h"

#include <algorithm>

#include "platform/file.h"
#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/removal.h"
#include "storage_library/schema/record_class.h"

namespace surveyjob::storage {

namespace {

constexpr std::uint8_t attachedFile = 1;  // the kind of attachment that is a file
constexpr const char* removed = ".DEL~";  // behind the name of a file that goes or comes back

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

std::vector<std::string> attachmentsOf(const std::string& directory, const std::string& fileName) {
  std::vector<std::string> paths;
  const RecordClass& row = *recordClass(KV7_RECTYPE::Attachment);
  IDX_FILE other;
  IDX_FILE* const file = recordsOf(directory, fileName, row.file, other);
  if (!file) {
    return paths;
  }
  engine::Status status = IDX_Step(*file, IDX_RECORDS, IDX_MOVE::first);
  for (; status == engine::Status::ok; status = IDX_Step(*file, IDX_RECORDS, IDX_MOVE::next)) {
    RecordBuffer record;
    if (IDX_ReadRecordHeader(*file) != engine::Status::ok || file->recordType != row.typeCode ||
        IDX_Read(*file, row.fields, record.bytes) != engine::Status::ok) {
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
  using platform::Existing;
  using platform::FileError;
  // What can't be removed can't be renamed either.
  const std::vector<std::string> paths = attachmentsOf(directory, fileName);
  const auto stays = std::ranges::find_if(paths, [](const std::string& path) {
    const FileError error =
        patiently([&] { return platform::renameFile(path, path + removed, Existing::replace); });
    return error != FileError::none && error != FileError::notFound;
  });
  const bool isWhole = stays == paths.end();
  std::for_each(paths.begin(), stays, [&](const std::string& path) {
    (void)(isWhole ? platform::removeFile(path + removed)
                   : platform::renameFile(path + removed, path, Existing::refuse));
  });
  return isWhole;
}

bool areAttachmentsHalfRemoved(const std::string& directory, const std::string& fileName) {
  return std::ranges::any_of(attachmentsOf(directory, fileName), [](const std::string& path) {
    return platform::fileExists(path + removed);
  });
}

}  // namespace surveyjob::storage
