#include "record_engine/commit_file.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "record_engine/bytes.h"
#include "record_engine/change_list.h"
#include "record_engine/open_file.h"

using namespace surveyjob::engine;
using surveyjob::platform::Access;
using surveyjob::platform::File;
using surveyjob::platform::FileError;
using surveyjob::platform::Share;

namespace {

constexpr char mark[9] = "SJ joint";
constexpr std::size_t headSize = 32;
constexpr std::uint64_t usualSize = std::uint64_t{1} << 20;

bool ok(FileError error) {
  return error == FileError::none;
}

}  // namespace

Status IDX_COMMITFILE::keep(std::span<IDX_BRACKET* const> brackets) {
  return guarded([&] {
    std::vector<std::uint8_t> entry(headSize);
    std::vector<std::uint8_t> list;
    std::vector<OpenFile*> changed;
    users_.reserve(users_.size() + brackets.size());
    for (IDX_BRACKET* bracket : brackets) {
      OpenFile& file = bracket->file();
      if (const Status status = file.prepareEnd(list); status != Status::ok) {
        return status;
      }
      if (!list.empty()) {
        const std::string& path = file.path();
        const std::string name = path.substr(path.rfind('.'));
        const std::size_t at = entry.size();
        entry.resize(at + headSize + list.size());
        std::memcpy(entry.data() + at, name.data(), std::min<std::size_t>(name.size(), 8));
        store<std::uint64_t>(entry.data() + at + 8, list.size());
        std::memcpy(entry.data() + at + headSize, list.data(), list.size());
        changed.push_back(&file);
      }
    }
    if (!changed.empty() && !write(entry)) {
      return Status::writeFailed;
    }
    for (OpenFile* file : changed) {
      if (std::ranges::find(users_, file) == users_.end()) {
        users_.push_back(file);
      }
      file->setJointLists([this, path = file->path()] {
        return newestOf(read(file_)[path.substr(path.rfind('.'))]);
      });
    }
    for (IDX_BRACKET* bracket : brackets) {
      bracket->complete(std::ranges::find(changed, &bracket->file()) != changed.end());
    }
    return Status::ok;
  });
}

FileError IDX_COMMITFILE::open() {
  if (isOpen_) {
    return FileError::none;
  }
  const std::vector<std::uint8_t> zeros(usualSize);
  FileError error = file_.create(path_, Share::none, surveyjob::platform::Existing::replace);
  if (!ok(error)) {
    return error;
  }
  error = file_.write(0, zeros.data(), zeros.size());
  if (ok(error)) {
    error = file_.flush();
  }
  if (ok(error)) {
    error = surveyjob::platform::flushDirectory(surveyjob::platform::directoryOf(path_));
  }
  if (!ok(error)) {
    file_.close();
    (void)surveyjob::platform::removeFile(path_);
    return error;
  }
  isOpen_ = true;
  end_ = 0;
  return error;
}

bool IDX_COMMITFILE::write(std::vector<std::uint8_t>& entry) {
  if (!ok(open())) {
    return false;
  }
  if (end_ + entry.size() > usualSize && end_ != 0 && settle() != Status::ok) {
    return false;
  }
  std::memcpy(entry.data(), mark, 8);
  store<std::uint64_t>(entry.data() + 8, 0);
  store<std::uint64_t>(entry.data() + 16, number_ + 1);
  store<std::uint64_t>(entry.data() + 24, entry.size());
  store(entry.data() + 8, checksum(entry));
  if (!ok(file_.writeFlushed(end_, entry.data(), entry.size()))) {
    const std::uint8_t zeros[headSize] = {};
    if (!ok(file_.write(end_, zeros, sizeof zeros)) || !ok(file_.flush())) {
      // PROTOTYPE: here all files would have to refuse until the job is opened again.
    }
    return false;
  }
  ++number_;
  end_ += entry.size();
  return true;
}

Status IDX_COMMITFILE::settle() {
  for (OpenFile* file : users_) {
    isNeeded_ |= !file->flushPlaces();
  }
  users_.clear();
  end_ = isNeeded_ ? end_ : 0;
  return Status::ok;
}

void IDX_COMMITFILE::remove() {
  if (isOpen_ && users_.empty()) {
    file_.close();
    isOpen_ = false;
    if (!isNeeded_) {
      (void)surveyjob::platform::removeFile(path_);
    } else {
      (void)recover(path_);  // if it fails, it is done at the next opening
    }
  }
}

IDX_COMMITFILE::Lists IDX_COMMITFILE::read(const File& log) {
  Lists files;
  std::uint64_t size = 0;
  require(ok(log.size(size)), Status::pageFailed);
  std::uint64_t number = 0;
  for (std::uint64_t at = 0; at + headSize <= size;) {
    std::uint8_t head[headSize];
    require(ok(log.read(at, head, sizeof head)), Status::pageFailed);
    const auto length = load<std::uint64_t>(head + 24);
    if (std::memcmp(head, mark, 8) != 0 || length > size - at || length % headSize != 0 ||
        (number != 0 && load<std::uint64_t>(head + 16) != number + 1)) {
      break;
    }
    std::vector<std::uint8_t> entry(length);
    require(ok(log.read(at, entry.data(), length)), Status::pageFailed);
    const auto sum = load<std::uint64_t>(entry.data() + 8);
    store<std::uint64_t>(entry.data() + 8, 0);
    if (sum != checksum(entry)) {
      break;
    }
    number = load<std::uint64_t>(head + 16);
    for (std::size_t i = headSize; i + headSize <= length;) {
      const auto* name = reinterpret_cast<const char*>(entry.data() + i);
      const auto listSize = load<std::uint64_t>(entry.data() + i + 8);
      ChangeList list;
      i += headSize;
      require(listSize <= length - i, Status::pageFailed);
      list.bytes.assign(entry.data() + i, entry.data() + i + listSize);
      std::memcpy(list.header.bytes, list.bytes.data() + 24, Header::size);
      require(list.header.accept(), Status::pageFailed);
      files[std::string(name, strnlen(name, 8))].push_back(std::move(list));
      i += listSize;
    }
    at += length;
  }
  return files;
}

Status IDX_COMMITFILE::recover(const std::string& path) {
  return guarded([&] {
    File log;
    const FileError opened = log.open(path, Access::readWrite, Share::none);
    if (opened == FileError::notFound) {
      return Status::ok;
    }
    require(ok(opened), Status::pageFailed);
    for (auto& [name, lists] : read(log)) {
      require(placeJoint(path.substr(0, path.rfind('.')) + name, lists), Status::writeFailed);
    }
    log.close();
    (void)surveyjob::platform::removeFile(path);
    return Status::ok;
  });
}
