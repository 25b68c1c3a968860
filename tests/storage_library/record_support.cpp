/*
 * Compares records and fills a job with them for the tests. `isSame` brings both structures into
 * the stored form of their class and goes through its fields, so bytes that belong to no field
 * make no difference. `countedIn` reads the session's record within the open job. The functions of
 * RecordTest add records with little more than a name and return the number that other records
 * refer to.
 */
#include "storage_library/record_support.h"

namespace surveyjob::test {

bool isSame(KV7_RECTYPE id, const void* a, const void* b) {
  const storage::RecordClass& row = *storage::recordClass(id);
  storage::RecordBuffer one;
  storage::RecordBuffer other;
  row.take(a, one);
  row.take(b, other);
  EXPECT_EQ(row.complete(one), storage::Status::ok);
  EXPECT_EQ(row.complete(other), storage::Status::ok);
  for (const IDX_FIELD& field : row.fields) {
    const std::byte* left = one.bytes + field.offset;
    const std::byte* right = other.bytes + field.offset;
    // A part is held as a pointer with its 16-bit length at another place. The contents are
    // compared, since equal records may point to different memory. With length 0 the pointers are
    // not used.
    if (storage::RecordClass::isPart(field)) {
      std::uint16_t sizes[2];
      const void* data[2];
      std::memcpy(&sizes[0], one.bytes + field.lengthOffset, 2);
      std::memcpy(&sizes[1], other.bytes + field.lengthOffset, 2);
      std::memcpy(&data[0], left, sizeof data[0]);
      std::memcpy(&data[1], right, sizeof data[1]);
      if (sizes[0] != sizes[1] || (sizes[0] != 0 && std::memcmp(data[0], data[1], sizes[0]) != 0)) {
        return false;
      }
      continue;
    }
    if (field.type == 'S') {
      // Ends at the terminating zero: what stands behind it in the field does not count.
      if (std::strncmp(reinterpret_cast<const char*>(left), reinterpret_cast<const char*>(right),
                       field.length) != 0) {
        return false;
      }
      continue;
    }
    // The width follows from the type of the field. X and B get 0, with which memcmp finds no
    // difference, so they are passed over.
    const std::size_t width = field.type == 'N'                        ? 1
                              : field.type == 'U'                      ? 2
                              : field.type == 'D'                      ? 8
                              : field.type == 'X' || field.type == 'B' ? 0
                                                                       : 4;
    if (std::memcmp(left, right, width) != 0) {
      return false;
    }
  }
  // The number is compared apart from the fields, through the row of the class.
  return row.number(a) == row.number(b);
}

std::uint32_t countedIn(short job, std::uint16_t session) {
  std::uint32_t count = 0;
  EXPECT_EQ(storage::onJob(job,
                           [&](storage::Job& open) {
                             storage::StoredRecord record;
                             const storage::Status status =
                                 KV7_ReadByKey(open, KV7_RECTYPE::Session, session, record);
                             count = record.as<storage::SessionRecord>().pointCount;
                             return status;
                           }),
            KV7_OK);
  return count;
}

std::uint32_t RecordTest::addPoint(const std::string& id) {
  KV7_PNTCOORD point;
  setText(point.info.PointID, id);
  EXPECT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
  // KV7_Add has written the new number into the structure that it was given.
  return point.info.APntNum;
}

std::uint32_t RecordTest::addFeature(const std::string& id) {
  KV7_FEATUREDATA feature;
  setText(feature.FeatId, id);
  const std::uint32_t number = insert(job, KV7_RECTYPE::Feature, feature);
  EXPECT_NE(number, 0U);
  return number;
}

std::uint32_t RecordTest::addCodeDescriptor(const std::string& id) {
  KV7_CODE_DESCRIPTOR descriptor;
  setText(descriptor.CDeID, id);
  descriptor.CDeSCut = 0x7FFFFFFF;
  return add(descriptor);
}

}  // namespace surveyjob::test
