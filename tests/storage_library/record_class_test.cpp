/*
 * Checks the tables that describe the record classes: how a class is found by its number, where
 * its texts must end, how wide its number is and which records it names. The main loops run over
 * the rows of `recordClasses()` and `links()`, so that a new row is tested without a change here.
 * For the links, `fieldAt` turns a place in the structure into a field of the template, which is
 * then compared with the key definitions of the file.
 */
#include "storage_library/schema/record_class.h"

#include <gtest/gtest.h>

#include <string>

namespace surveyjob::storage {
namespace {

using enum KV7_RECTYPE;

TEST(RecordClass, Lookup) {
  for (const RecordClass& row : recordClasses()) {
    // Compares addresses, so a second row with the same id would fail.
    EXPECT_EQ(recordClass(row.id), &row);
  }
  for (const int id : {-1, 0, 1, 2, 4, 80, 81, 1000}) {
    EXPECT_EQ(recordClass(KV7_RECTYPE(id)), nullptr) << id;
  }
  EXPECT_TRUE(keysOfFile(-1).empty());
  EXPECT_TRUE(keysOfFile(11).empty());
  EXPECT_TRUE(keysOfFile(24).empty());
}

TEST(RecordClass, TextsEndWithinTheirFields) {
  for (const RecordClass& row : recordClasses()) {
    RecordBuffer structure;
    char* bytes = reinterpret_cast<char*>(structure.bytes);
    // Each text gets one character first, because some may not be empty. After that a refusal can
    // only come from the field under test.
    for (const TextLimit& limit : row.texts) {
      bytes[limit.offset] = 'x';
    }
    EXPECT_EQ(row.checkTexts(bytes), Status::ok);
    for (const TextLimit& limit : row.texts) {
      SCOPED_TRACE(std::to_string(static_cast<int>(row.id)) + " at " +
                   std::to_string(limit.offset));
      char* text = bytes + limit.offset;
      const std::string before(text, limit.size);
      std::memset(text, 'x', limit.size);
      EXPECT_EQ(row.checkTexts(bytes), Status::invalidData);
      // The longest text allowed: the last byte of the field is the terminating zero.
      text[limit.size - 1] = 0;
      EXPECT_EQ(row.checkTexts(bytes), Status::ok);
      text[0] = 0;
      EXPECT_EQ(row.checkTexts(bytes), limit.mayBeEmpty ? Status::ok : Status::invalidData);
      // Puts the field back, so that the next one is judged alone.
      before.copy(text, limit.size);
    }
  }
}

TEST(RecordClass, TheNumberOfASessionHas16Bits) {
  KV7_SESSIONINFO session;
  // 0x10002 does not fit into 16 bits; the lower half, 2, remains. A free code keeps all 32 bits.
  recordClass(Session)->setNumber(&session, 0x10002);
  EXPECT_EQ(session.number, 2);
  KV7_FREECODE code;
  recordClass(FreeCode)->setNumber(&code, 0x10002);
  EXPECT_EQ(code.FCNum, 0x10002U);
  EXPECT_EQ(recordClass(FreeCode)->number(&code), 0x10002U);
}

/// The field of the template that stands at a place of the structure, -1 without one.
int fieldAt(const RecordClass& row, std::size_t offset) {
  for (std::size_t i = 0; i < row.fields.size(); ++i) {
    // The offsets of the template count from the start of the record, those of a link from the
    // start of the structure, hence the sum.
    if (row.fields[i].type != 'X' && row.fields[i].type != 'B' &&
        row.fields[i].offset == row.structureOffset + offset) {
      return static_cast<int>(i);
    }
  }
  return -1;
}

// A delete relies on it: with another index it would not find who names the record.
TEST(Links, TheirIndexesBeginWithTheNumber) {
  for (const Link& link : links()) {
    if (link.index == 0 || link.from == ControlPointPair) {  // that one's key is a text
      continue;
    }
    SCOPED_TRACE(static_cast<int>(link.from));
    const RecordClass& row = *recordClass(link.from);
    const int field = fieldAt(row, link.offset);
    ASSERT_GE(field, 0);
    const IDX_KEYDEF* key = nullptr;
    for (const IDX_KEYDEF& one : keysOfFile(row.file)) {
      if (one.keyNo == link.index) {
        key = &one;
      }
    }
    ASSERT_NE(key, nullptr);
    // Unless the key has type 8, the field itself names its index. Otherwise the segments of the
    // key tell.
    if (key->keyType != 8) {
      EXPECT_EQ(row.fields[field].keyNo, link.index);
      continue;
    }
    std::size_t segment = 0;
    // With a selector, segment 0 must be its field and the number follows as segment 1. Without
    // one the number is segment 0.
    if (link.selectorValue != 0) {
      EXPECT_EQ(static_cast<int>(key->segments[segment++].fieldNo),
                fieldAt(row, link.selectorOffset));
    }
    EXPECT_EQ(static_cast<int>(key->segments[segment].fieldNo), field);
  }
}

TEST(Links, OfOneClass) {
  EXPECT_EQ(linksFrom(ZntMeasurement).size(), 5U);
  EXPECT_EQ(linksFrom(ZntMeasurement)[1].to, ZntCorrection);
  EXPECT_TRUE(linksFrom(CodeGroup).empty());
}

}  // namespace
}  // namespace surveyjob::storage
