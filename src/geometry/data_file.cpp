// The object file and its objects as the interface shows them.
#include <algorithm>

#include "geometry/access.h"
#include "geometry/object_file.h"

namespace GMP {

using surveyjob::geometry::guarded;
using surveyjob::geometry::ObjectFile;

DataFileC::DataFileC() : file_(std::make_unique<ObjectFile>()) {}
DataFileC::~DataFileC() = default;

ResultT DataFileC::Create(const char* path) {
  return guarded([&] { return path ? file_->create(path) : Failed; });
}

ResultT DataFileC::Open(const char* path) {
  // An open file accepts a null path or the path it was opened with and stays as it is; another
  // path fails instead of changing files under the objects that refer to this one.
  return guarded([&] {
    if (file_->isOpen()) {
      return !path || file_->path() == path ? 0 : Failed;
    }
    return path ? file_->open(path) : Failed;
  });
}

ResultT DataFileC::Close() {
  file_->close();
  return 0;
}

std::uint32_t DataFileC::GetSecurityLevel() const {
  return file_->securityLevel();
}

ResultT DataFileC::SetSecurityLevel(std::uint32_t level) {
  if (level > 2) {
    return Failed;
  }
  file_->setSecurityLevel(level);
  return 0;
}

bool DataFileC::IsMarked() const {
  return file_->isMarked();
}

ResultT DataFileC::SetMark(bool marked) {
  return guarded([&] { return file_->setMark(marked); });
}

ResultT DataFileC::GetObjectByID(std::uint32_t id, DataObjectC& object) {
  return guarded([&] {
    std::span<const std::byte> content;
    const ResultT status = file_->read(id, content);
    if (status == 0) {
      // The content is a view into the file's own buffer, which the next read or write reuses, so
      // the object needs a copy. It is made before the object changes: if memory runs out, the
      // object keeps its old content, file and id.
      std::vector<std::byte> copy(content.begin(), content.end());
      object.content_.swap(copy);
      object.file_ = this;
      object.id_ = id;
    }
    return status;
  });
}

std::uint32_t DataFileC::GetMaxObjectSize() {
  return ObjectFile::maxObjectSize;
}

DataObjectC::DataObjectC() = default;
DataObjectC::~DataObjectC() = default;

RefCountPtrC<DataFileC> DataObjectC::GetDataFile() const {
  return file_;
}

ResultT DataObjectC::SetDataFile(DataFileC* file) {
  if (file != file_.get()) {
    // With id 0, Store adds a new object to the new file instead of replacing whatever has the
    // same id there.
    id_ = 0;  // it is no object of that file yet
    file_ = file;
  }
  return 0;
}

// Replaces the content in memory only; the file learns of it with Store.
ResultT DataObjectC::Write(const void* bytes, std::uint32_t count) {
  return guarded([&] {
    if (count > ObjectFile::maxObjectSize || (count != 0 && !bytes)) {
      return Failed;
    }
    const auto* first = static_cast<const std::byte*>(bytes);
    std::vector<std::byte> content(first, first + count);
    content_.swap(content);
    return ResultT{0};
  });
}

ResultT DataObjectC::Store() {
  // An id of 0 makes store add an object and fill in id_; otherwise the object is replaced and
  // keeps its id.
  return guarded([&] { return file_ ? ObjectFile::of(*file_).store(id_, content_) : Failed; });
}

ResultT DataObjectC::Delete() {
  return guarded([&] {
    // This comes before file_ is used, because an object without an id may have no file. A nonzero
    // id goes together with a file.
    if (id_ == 0) {
      return ResultT{0};
    }
    const ResultT status = ObjectFile::of(*file_).remove(id_);
    if (status == 0) {
      // The content stays in memory, so a later Store adds it again as a new object.
      id_ = 0;
    }
    return status;
  });
}

std::uint32_t DataObjectC::GetID() const {
  return id_;
}

std::uint32_t DataObjectC::GetSize() const {
  return static_cast<std::uint32_t>(content_.size());
}

// Copies the first size bytes. Asking for more than there is fails and copies nothing.
ResultT DataObjectC::Read(void* buffer, std::uint32_t size) {
  if (size > content_.size() || (size != 0 && !buffer)) {
    return Failed;
  }
  std::copy_n(content_.data(), size, static_cast<std::byte*>(buffer));
  return 0;
}

}  // namespace GMP

GMP::ResultT surveyjob::geometry::Access::flush(GMP::DataFileC& file) {
  // Level 2 makes finish flush even if the file's own security level is lower.
  return file.file_->finish(2);
}
