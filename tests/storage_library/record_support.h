// A job with some records of every class, which other records can name.
#pragma once

#include <cstring>
#include <string>

#include "storage_library/job_support.h"
#include "storage_library/records/record_functions.h"

namespace surveyjob::test {

template <std::size_t size>
void setText(char (&field)[size], const std::string& text) {
  ASSERT_LT(text.size(), size);
  std::memcpy(field, text.c_str(), text.size() + 1);
}

/// Whether two structures hold the same values in all stored fields.
bool isSame(KV7_RECTYPE id, const void* a, const void* b);

/// How many coordinates a session says that it has.
std::uint32_t countedIn(short job, std::uint16_t session);

class RecordTest : public JobTest {
protected:
  explicit RecordTest(KV7_OPENMODE mode = KV7_OPENMODE::Exclusive) : job(newJob("Job", mode)) {}

  /// Adds a record and gives its number.
  template <class Structure>
  std::uint32_t add(Structure record, short handle) {
    EXPECT_EQ(KV7_Add(handle, record), KV7_OK);
    std::uint32_t number = 0;
    std::memcpy(&number, &record, sizeof number);
    return number;
  }
  template <class Structure>
  std::uint32_t add(const Structure& record) {
    return add(record, job);
  }

  std::uint32_t addPoint(const std::string& id);  // with a coordinate
  std::uint32_t addFeature(const std::string& id);
  std::uint32_t addApplication(double time = 1) {
    KV7_APPLICATION application;
    setText(application.ApplID, "application");
    application.CTime = time;
    return add(application);
  }
  std::uint32_t addCodeDescriptor(const std::string& id);

  std::uint32_t count(KV7_RECTYPE id, short handle) const {
    std::uint32_t records = 0;
    const short status = KV7_GetNumRec(handle, id, records);
    EXPECT_TRUE(status == KV7_OK || status == KV7_NO_FILE) << status;
    return records;
  }
  std::uint32_t count(KV7_RECTYPE id) const { return count(id, job); }

  const short job;
};

}  // namespace surveyjob::test
