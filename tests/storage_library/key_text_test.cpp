/*
 * Checks how record fields become the keys of the indexes and how they are read back. Text keys
 * are built in a caller's buffer, compared with the expected text and mostly parsed again; the
 * point key is built and parsed in one and the same array. Compound keys are decoded from bytes
 * written out by hand. None of this needs a job, a file or a started library.
 */
#include "storage_library/schema/key_text.h"

#include <gtest/gtest.h>

#include <string>

#include "storage_library/schema/record_class.h"

namespace surveyjob::storage {
namespace {

using enum KV7_RECTYPE;

struct PointId {
  std::string id;
  int datumKind;
  int coordinateClass;
  std::string key;  // empty: there is no room
};

TEST(KeyText, PointId) {
  const std::string longest(48, 'x');
  // The array has 54 bytes with the closing zero: 48 letters and "\n50\n9" make 53 characters and
  // fit, "\n100\n9" or "\n50\n10" make 54 and do not. With 47 letters class 100 fits again.
  const PointId cases[] = {
      {"P17", 2, 35, "P17\n35\n2"},
      {"P17\n20\n1", 2, 35, "P17\n35\n2"},  // a key takes other numbers
      {longest, 9, 50, longest + "\n50\n9"},
      {longest, 9, 100, ""},
      {longest, 10, 50, ""},
      {longest.substr(1), 9, 100, longest.substr(1) + "\n100\n9"},
  };
  for (const PointId& point : cases) {
    SCOPED_TRACE(point.id);
    char text[54] = {};
    // copy writes no closing zero, so the array is cleared first.
    point.id.copy(text, sizeof text);
    const auto datumKind = static_cast<std::uint8_t>(point.datumKind);
    const auto coordinateClass = static_cast<std::uint8_t>(point.coordinateClass);
    if (point.key.empty()) {
      EXPECT_EQ(KV7_BuildPointIdKey(text, datumKind, coordinateClass), Status::invalidData);
      EXPECT_EQ(text, point.id);
      continue;
    }
    ASSERT_EQ(KV7_BuildPointIdKey(text, datumKind, coordinateClass), Status::ok);
    EXPECT_EQ(text, point.key);
    std::uint8_t datumRead = 0;
    std::uint8_t classRead = 0;
    KV7_ParsePointIdKey(text, datumRead, classRead);
    // Parsing cuts the text back to its first line: "P17\n20\n1" comes back as "P17", not as it
    // was given.
    EXPECT_EQ(text, point.id.substr(0, KV7_firstLineLength(point.id.c_str())));
    EXPECT_EQ(datumRead, datumKind);
    EXPECT_EQ(classRead, coordinateClass);
  }
}

TEST(KeyText, ATextWithoutTwoLineFeedsIsNoPointKey) {
  char text[54] = "P17\n35";
  // Starting at 1 shows that the call itself sets both numbers to 0.
  std::uint8_t datumKind = 1;
  std::uint8_t coordinateClass = 1;
  KV7_ParsePointIdKey(text, datumKind, coordinateClass);
  EXPECT_STREQ(text, "P17\n35");
  EXPECT_EQ(datumKind, 0);
  EXPECT_EQ(coordinateClass, 0);
}

TEST(KeyText, CodeDescriptor) {
  // The group is written as a signed number and the use follows it without a separator: 12 and 3
  // give "123", 0x80000000 and 0 give "-21474836480".
  struct {
    std::string id;
    std::uint32_t group;
    std::uint8_t intendedUse;
    std::string key;
  } cases[] = {
      {"A", 12, 3, "4A\n123"},
      {std::string(48, 'x'), 0x80000000, 0, "4" + std::string(48, 'x') + "\n-21474836480"},
  };
  for (const auto& one : cases) {
    KV7_CODE_DESCRIPTOR descriptor;
    one.id.copy(descriptor.CDeID, sizeof descriptor.CDeID);
    descriptor.CDeGrpNum = one.group;
    descriptor.CDeIntUse = one.intendedUse;
    char key[107];
    ASSERT_EQ(writeCodeDescriptorKey(key, descriptor), Status::ok);
    EXPECT_EQ(key, one.key);
    KV7_CODE_DESCRIPTOR read;
    readCodeDescriptorKey(key, read);
    EXPECT_EQ(read.CDeID, one.id);
    EXPECT_EQ(read.CDeIntUse, one.intendedUse);
  }
}

TEST(KeyText, NamesAndNumbers) {
  char name[97] = {};
  std::string(96, 'x').copy(name, sizeof name);
  char key[107];
  writeNameKey(key, '3', name);
  EXPECT_EQ(key, "3" + std::string(96, 'x'));
  char read[97];
  readNameKey(key, read);
  EXPECT_STREQ(read, name);

  writeNumberKey(key, 12);
  EXPECT_STREQ(key, "12");
  // Numbers from 0x80000000 on are written as negative ones and must come back unchanged.
  writeNumberKey(key, 0xFFFFFFFE);
  EXPECT_STREQ(key, "-2");
  EXPECT_EQ(readNumberKey(key), 0xFFFFFFFE);
}

/// A compound key: `bytes` behind their length.
IDX_KEY compoundKey(const std::string& bytes) {
  IDX_KEY key;
  key.bytes[0] = static_cast<std::uint8_t>(bytes.size());
  std::memcpy(key.bytes + 1, bytes.data(), bytes.size());
  // The length byte counts in the key's length, but not in its own value.
  key.length = bytes.size() + 1;
  return key;
}

TEST(KeyText, CompoundKeys) {
  using namespace std::string_literals;
  std::uint32_t number = 0;
  std::uint8_t kind = 0;
  double time = 0;
  char role[17];
  char id[49];

  // Numbers have their low byte first: 01 02 00 00 is 0x201. The suffix s keeps the zeros within
  // the literals.
  KV7_DecodeResultKey(compoundKey("\x01\x02\0\0Resection\0\x07\0\0\0"s), number, role);
  EXPECT_EQ(number, 0x201U);
  EXPECT_STREQ(role, "Resection");
  KV7_DecodeApplTimeKey(compoundKey("\x03\0\0\0\0\0\0\0\0\0\xF0\x3F"s), number, time);
  EXPECT_EQ(number, 3U);
  EXPECT_EQ(time, 1.0);
  KV7_DecodeByteNumberKey(compoundKey("\x02\x04\0\0\0"s), kind, number);
  EXPECT_EQ(kind, 2);
  EXPECT_EQ(number, 4U);
  KV7_DecodeFeatureKey(compoundKey("\x05\0\0\0\x06L1\0"s), number, kind, id);
  EXPECT_EQ(number, 5U);
  EXPECT_EQ(kind, 6);
  EXPECT_STREQ(id, "L1");

  // No key, one that ends early, and texts longer than their place or without an end.
  KV7_DecodeFeatureKey(IDX_KEY{}, number, kind, id);
  EXPECT_EQ(number + kind, 0U);
  EXPECT_STREQ(id, "");
  // One byte of the time's eight is there: the number before it still counts, the time becomes 0.
  KV7_DecodeApplTimeKey(compoundKey("\x03\0\0\0\x01"s), number, time);
  EXPECT_EQ(number, 3U);
  EXPECT_EQ(time, 0.0);
  KV7_DecodeResultKey(compoundKey("\x03\0\0\0"s + std::string(237, 'x')), number, role);
  EXPECT_EQ(role, std::string(16, 'x'));
}

}  // namespace
}  // namespace surveyjob::storage
