// What the tests of jobs begin with: a started library and an empty work directory.
#pragma once

#include <gtest/gtest.h>
#include <surveyjob/storage.h>

#include <cstring>
#include <string>

#include "platform/file.h"
#include "platform/process.h"
#include "storage_library/records/stored_record.h"
#include "support/process.h"

namespace surveyjob::test {

/// Adds a record without any of the checks that the exported functions make; its number, 0 when
/// that failed. Handle 0 is the work directory's coordinate systems.
template <class Structure>
std::uint32_t insert(short handle, KV7_RECTYPE id, const Structure& structure) {
  std::uint32_t number = 0;
  const auto add = [&](storage::Job& job) {
    storage::StoredRecord record(*storage::recordClass(id));
    storage::Status status = job.openOrCreate(job.fileOf(*record.row));
    if (status == storage::Status::ok) {
      status = record.takeFrom(&structure);
    }
    if (status == storage::Status::ok) {
      status = KV7_InsertCurrent(job, record);
      number = record.number;
    }
    return status;
  };
  const short status =
      handle == 0 ? storage::onCoordinateSystems(handle, add) : storage::onJob(handle, add);
  return status == KV7_OK ? number : 0;
}

class JobTest : public testing::Test {
protected:
  JobTest() {
    EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
    EXPECT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
  }
  ~JobTest() override { KV7_UnregisterTask(); }

  static KV7_PROJECT named(const char* fileName) {
    KV7_PROJECT project;
    std::strncpy(project.name, fileName, sizeof project.name - 1);
    return project;
  }
  static short open(const char* fileName, KV7_OPENMODE mode = KV7_OPENMODE::Exclusive) {
    KV7_PROJECT project = named(fileName);
    short handle = 0;
    EXPECT_EQ(KV7_Open(project, handle, mode), KV7_OK);
    return handle;
  }
  /// Makes a job and opens it.
  static short newJob(const char* fileName, KV7_OPENMODE mode = KV7_OPENMODE::Exclusive) {
    KV7_PROJECT project = named(fileName);
    EXPECT_EQ(KV7_Create(project), KV7_OK);
    return open(fileName, mode);
  }
  bool exists(const std::string& name) const { return platform::fileExists(directory + name); }

  const std::string directory = ownDirectory();
};

}  // namespace surveyjob::test
