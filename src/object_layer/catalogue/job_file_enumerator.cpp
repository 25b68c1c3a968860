#include "object_layer/catalogue/job_file_enumerator.h"

#include <cstring>

#include "object_layer/catalogue/geoid_model.h"
#include "object_layer/catalogue/job_attachment.h"
#include "object_layer/catalogue/locg_model.h"
#include "object_layer/core/connection.h"
#include "object_layer/core/transaction.h"

namespace ODM {

namespace {

template <class T, class Visit>
void forEachStored(d_DatabaseC& database, const Visit& visit) {
  d_IteratorC<T> iterator;
  d_ExtentC<T>(&database).setup_iterator(nullptr, iterator);
  for (d_RefC<T> object; iterator.next(object);) {
    visit(*object.ptr());
  }
}

/// Closes the database whatever happens; an error while it was read is the one to be told.
class OpenedForReadingC {
public:
  OpenedForReadingC(d_DatabaseC& database, const std::string& name) : database_(database) {
    database.open(name.c_str(), AS_Read_Only);
  }
  ~OpenedForReadingC() {
    try {
      if (!isClosed_) {
        database_.close();
      }
    } catch (...) {
    }
  }
  void close() {
    isClosed_ = true;
    database_.close();
  }

private:
  d_DatabaseC& database_;
  bool isClosed_ = false;
};

}  // namespace

API::BaseC* JobFileEnumeratorC::GetApiBase() const {
  return apiHandle(*this, HandleRole::fileEnumerator);
}

bool JobFileEnumeratorC::first(FileInfoC& info, const char* databaseName, std::uint8_t queryFlags) {
  if (!databaseName) {
    raise(ERR_Null_Pointer);
  }
  // When the connection has ended, only the database knows.
  ConnectionC* const connection = database_.getConnection();
  if (!connection || !connection->getStorage()) {
    raise(ERR_Null_Pointer);
  }
  std::string name = databaseName;  // it may be that of the list before
  if (connection->isDatabaseOpen(name.c_str())) {
    raise(ERR_Database_Locked);
  }
  name_ = std::move(name);
  queryFlags_ = queryFlags;
  group_ = 0;
  files_.clear();
  place_ = 0;
  isActive_ = false;
  return advance(info);
}

bool JobFileEnumeratorC::next(FileInfoC& info) {
  if (!isActive_) {
    raise(ERR_Iterator_Not_Started);
  }
  return advance(info);
}

bool JobFileEnumeratorC::advance(FileInfoC& info) {
  while (place_ == files_.size()) {
    if (group_ == others) {
      isActive_ = false;
      return false;
    }
    const std::uint8_t group = group_ == 0 ? databaseFiles : group_ << 1;
    files_ = (queryFlags_ & group) != 0 ? readGroup(group) : std::vector<std::string>();
    group_ = group;  // one that could not be read is tried again
    place_ = 0;
  }
  FileInfoC found;
  found.group = group_;
  files_[place_++].copy(found.name, sizeof found.name - 1);
  info.group = found.group;
  std::memcpy(info.name, found.name, sizeof info.name);
  isActive_ = true;
  return true;
}

std::vector<std::string> JobFileEnumeratorC::readGroup(std::uint8_t group) {
  return group == databaseFiles || group == others ? readStorage(group) : readJob(group);
}

std::vector<std::string> JobFileEnumeratorC::readStorage(std::uint8_t group) {
  const ConnectionC* const connection = database_.getConnection();
  if (!connection || !connection->getStorage()) {
    raise(ERR_Null_Pointer);
  }
  StorageI& storage = *connection->getStorage();
  const auto query = group == others ? &StorageI::queryFileOfKind8 : &StorageI::queryDatabaseFile;
  std::vector<std::string> files;
  FileInfoC file;
  for (bool isNext = false; (storage.*query)(name_.c_str(), file, isNext); isNext = true) {
    files.emplace_back(file.name);
  }
  return files;
}

// In one look at the job: others may change it before the next file is asked for.
std::vector<std::string> JobFileEnumeratorC::readJob(std::uint8_t group) {
  std::vector<std::string> files;
  OpenedForReadingC job(database_, name_);
  d_TransactionC transaction;
  transaction.begin(false, true);
  if (group == attachments) {
    forEachStored<JobAttachmentC>(database_, [&](const JobAttachmentC& attachment) {
      if (attachment.getKind() == JobAttachmentTypes::K_File) {
        files.emplace_back(attachment.getFilePath());
      } else if (attachment.getKind() == JobAttachmentTypes::K_Item) {
        files.emplace_back();
      }
    });
  } else {
    const auto add = [&](const auto& model) {
      if (*model.getFileName() != 0) {
        files.emplace_back(model.getFileName());
      }
    };
    forEachStored<GeoidModelC>(database_, add);
    forEachStored<LOCGModelC>(database_, add);
  }
  transaction.commit();
  job.close();
  return files;
}

}  // namespace ODM
