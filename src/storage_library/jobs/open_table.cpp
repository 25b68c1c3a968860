#include "storage_library/jobs/open_table.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "storage_library/jobs/file_attempts.h"
#include "storage_library/jobs/project_list.h"

namespace surveyjob::storage {

namespace {

struct Entry {
  char directory[171];
  char name[97];
  char fileName[65];
};

template <std::size_t size>
void set(char (&field)[size], const std::string& text) {
  std::memset(field, 0, size);
  std::memcpy(field, text.data(), std::min(text.size(), size - 1));
}

// Another program may have written the entry: a text never reaches beyond its field.
template <std::size_t size>
std::string get(const char (&field)[size]) {
  return std::string(field, strnlen(field, size));
}

void set(Entry& entry, const OpenJob& job) {
  set(entry.directory, job.directory);
  set(entry.name, job.name);
  set(entry.fileName, job.fileName);
}

bool isClaimed(const std::string& directory, const std::string& fileName) {
  const platform::FileError error =
      withHandles([&] { return platform::Claim::look(directory, fileName); });
  return error != platform::FileError::none && error != platform::FileError::notFound;
}

}  // namespace

struct OpenTable::Layout {
  std::uint8_t count;
  Entry entries[capacity];
};

OpenTable::OpenTable() : mutex_("DBM_MUTEXObjPMTable") {
  static_assert(sizeof(Layout) == 33301);
  if (memory_.open("DBM_FMObjPMTable", sizeof(Layout), [](void*) { removeNumbers(); }) !=
      platform::FileError::none) {
    memory_.close();
  }
}

int OpenTable::find(const OpenJob& job) {
  Layout& table = layout();
  for (int i = 0; i < std::min<int>(table.count, capacity); ++i) {
    const Entry& entry = table.entries[i];
    const bool hasName =
        job.fileName.empty() ? get(entry.name) == job.name : get(entry.fileName) == job.fileName;
    if (hasName && platform::isSameDirectory(get(entry.directory), job.directory)) {
      return i;
    }
  }
  return -1;
}

void OpenTable::drop(int index) {
  Layout& table = layout();
  --table.count;
  if (index != table.count) {
    table.entries[index] = table.entries[table.count];
  }
}

void OpenTable::dropAbandoned() {
  Layout& table = layout();
  table.count = std::min<std::uint8_t>(table.count, capacity);
  for (int i = table.count - 1; i >= 0; --i) {
    const Entry& entry = table.entries[i];
    if (!isClaimed(get(entry.directory), get(entry.fileName))) {
      drop(i);
    }
  }
}

bool OpenTable::contains(const OpenJob& job) {
  if (!job.fileName.empty() && isClaimed(job.directory, job.fileName)) {
    return true;
  }
  platform::MutexGuard guard(mutex_);
  for (int i = find(job); i >= 0; i = find(job)) {
    const Entry& entry = layout().entries[i];
    if (isClaimed(get(entry.directory), get(entry.fileName))) {
      return true;
    }
    drop(i);
  }
  return false;
}

bool OpenTable::isFull() {
  platform::MutexGuard guard(mutex_);
  if (layout().count >= capacity) {
    dropAbandoned();
  }
  return layout().count >= capacity;
}

Status OpenTable::claim(const OpenJob& job, platform::Claim& claim) {
  switch (withHandles([&] { return claim.take(job.directory, job.fileName); })) {
    case platform::FileError::none:
      return Status::ok;
    case platform::FileError::inUse:
      return Status::alreadyOpen;
    case platform::FileError::notFound:  // the directory
      return Status::cannotWriteFile;
    default:
      return Status::noMemory;
  }
}

Status OpenTable::add(const OpenJob& job) {
  platform::MutexGuard guard(mutex_);
  if (const int abandoned = find(job); abandoned >= 0) {
    drop(abandoned);
  }
  if (isFull()) {
    return Status::noMemory;
  }
  set(layout().entries[layout().count++], job);
  return Status::ok;
}

void OpenTable::remove(const std::string& directory, const char* fileName) noexcept {
  platform::MutexGuard guard(mutex_);
  try {
    const int index = find({directory, {}, fileName});
    if (index >= 0) {
      drop(index);
    }
  } catch (const std::bad_alloc&) {  // an entry that nobody claims goes when it is met
  }
}

void OpenTable::replace(const OpenJob& job, const OpenJob& updated) noexcept {
  platform::MutexGuard guard(mutex_);
  try {
    const int index = find(job);
    if (index >= 0) {
      set(layout().entries[index], updated);
    }
  } catch (const std::bad_alloc&) {  // the claim decides
  }
}

}  // namespace surveyjob::storage
