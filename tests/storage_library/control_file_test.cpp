/*
 * Pins down the layout of a job's control file byte by byte, and how the reader and the tail
 * writer cope with files that do not keep to it. The tests write A.XCF, compare or alter its raw
 * bytes with getFile and putFile, and read it back. KV7_WriteControlFile puts down the whole file,
 * while writeControlFileTail replaces the end of one that is already there and complete. The
 * damage test also creates an intact project, so that the list has something to show while A.XCF
 * is broken.
 */
#include "storage_library/jobs/control_file.h"

#include <initializer_list>
#include <random>

#include "storage_library/job_support.h"
#include "storage_library/jobs/project_list.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::Status;

// Builds the wanted file image. The methods append in the order they are called and return the
// object, so a chain reads like the file from front to back.
struct Expected {
  Bytes bytes;
  Expected& hex(std::initializer_list<int> values) {
    for (int value : values) {
      bytes.push_back(static_cast<char>(value));
    }
    return *this;
  }
  Expected& text(const char* text) {
    // The + 1 takes the terminating zero along, so "job" becomes four bytes.
    bytes.insert(bytes.end(), text, text + std::strlen(text) + 1);
    return *this;
  }
  Expected& zeros(std::size_t count) {
    bytes.resize(bytes.size() + count);
    return *this;
  }
};

class ControlFileTest : public JobTest {
protected:
  const std::string path = directory + "A.XCF";
};

TEST_F(ControlFileTest, HasTheseBytes) {
  KV7_PROJECT project = named("A");
  project.projectNumber = 10000;  // not stored, as the file name
  // Where a number has two bytes they differ, so a swapped order shows: 0x0102 must come out as 2,
  // 1.
  project.statusFlags = 0x0102;
  project.kind = 0x0304;
  project.subKind = 0x0506;
  std::strcpy(project.jobName, "job");
  std::strcpy(project.description, "text");
  std::strcpy(project.creator, "c1");
  std::strcpy(project.fieldParty, "f2");
  std::strcpy(project.client, "c3");
  std::strcpy(project.street, "s4");
  std::strcpy(project.mapReference, "m5");
  project.transformationSet = 7;
  project.timeZone = 1.0F;
  project.leapSeconds = -1;
  project.averagingMode = 8;
  project.datumForAveraging = 9;
  project.avgLimitHgt = 2.0F;
  project.absDiffLimits[5] = 1.0F;
  project.interseptionCircle = 1.0;
  project.codeDescriptorSorting = 0x0A;
  std::strcpy(project.codelistName, "l6");
  project.creationTime = 2.0;
  project.codelistManagerTemplateId = 0x0B;
  project.reserved = 0x0C;
  project.initialRectangleWGS84.HghtK = 0x0D;
  project.initialRectangleLocal.first.undulationDatum = 0x0E;
  project.initialRectangleLocal2.second.Z = 1.0;
  project.lastModificationTime = 2.0;
  project.quadTreeHeaders[4] = 0x0F;
  project.fileStates[0] = 1;
  project.fileStates[49] = 2;
  ASSERT_EQ(KV7_WriteControlFile(path, project, platform::Existing::refuse), Status::ok);

  // The first 16 bytes are a header that ends in L, low byte first: 0x6D, 0x01 is 365. With empty
  // texts 346 bytes follow the header, and the texts add 3 + 2 + 2 + 2 + 2 + 2 + 4 + 2 = 19
  // characters. Note that subKind stands before kind.
  Expected expected;
  expected
      .hex({0x0D, 0x0C, 0x0B, 0x0A, 4, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0x6D, 0x01})  // L = 346 + 19
      .text("job")
      .hex({2, 1, 6, 5, 4, 3})
      .text("c1")
      .text("c3")
      .text("s4")
      .text("m5")
      .hex({7, 0, 0, 0, 0, 0, 0, 0, 0, 0x40})
      .text("f2")
      .text("text")
      .hex({0, 0, 0x80, 0x3F, 0xFF, 8, 9, 0, 0, 0, 0, 0, 0, 0, 0x40})
      .zeros(20)
      .hex({0, 0, 0x80, 0x3F, 0, 0, 0, 0, 0, 0, 0xF0, 0x3F, 0x0A, 0, 0, 0, 0x0B, 0, 0, 0})
      .hex({0x0C, 0, 0, 0})
      .text("l6")
      .hex({0, 0, 0x0D})
      .zeros(58)
      .zeros(31)
      .hex({0x0E})
      .zeros(29)
      .zeros(3 + 29 + 16)
      .hex({0, 0, 0, 0, 0, 0, 0xF0, 0x3F})
      .zeros(5)
      .hex({0, 0, 0, 0, 0, 0, 0, 0x40})
      .zeros(16)
      .hex({0x0F, 0, 0, 0, 1})
      .zeros(48)
      .hex({2, 0, 0});
  EXPECT_EQ(getFile(path), expected.bytes);

  KV7_PROJECT read;
  ASSERT_EQ(KV7_ReadControlFile(path, read), Status::ok);
  // The file does not hold the name, so it is set by hand. Encoding both projects again then
  // compares the stored fields in one go.
  EXPECT_STREQ(read.name, "");
  std::strcpy(read.name, "A");
  EXPECT_EQ(storage::controlFileBytes(read), storage::controlFileBytes(project));
}

TEST_F(ControlFileTest, EmptyTextsAndLongOnes) {
  ASSERT_EQ(KV7_WriteControlFile(path, {}, platform::Existing::refuse), Status::ok);
  Bytes bytes = getFile(path);
  // 16 bytes of header and L = 346, in which an empty text still takes its terminating zero.
  EXPECT_EQ(bytes.size(), 362U);

  // Another program's name of 120 characters is cut, and what follows is still found.
  bytes.insert(bytes.begin() + 16, 120, 'n');
  // L must grow with the inserted characters. Its low byte goes from 0x5A (346 is 0x015A) to 0xD2,
  // without a carry into byte 15.
  bytes[14] = static_cast<char>(bytes[14] + 120);
  // The 50 file states end two bytes before the end of the file, so counting from there finds
  // state 21 behind the longer name. A stored 3 must be read as 2.
  bytes[bytes.size() - 2 - 50 + 21] = 3;
  putFile(path, bytes);
  KV7_PROJECT project;
  ASSERT_EQ(KV7_ReadControlFile(path, project), Status::ok);
  EXPECT_EQ(std::string(project.jobName), std::string(96, 'n'));
  EXPECT_EQ(project.fileStates[21], 2);
}

TEST_F(ControlFileTest, TailInPlace) {
  KV7_PROJECT project;
  std::strcpy(project.jobName, "job");
  EXPECT_EQ(KV7_WriteControlFile(path, project), Status::cannotWriteFile);  // its medium is away
  ASSERT_EQ(KV7_WriteControlFile(path, project, platform::Existing::refuse), Status::ok);
  project.fileStates[3] = 2;
  std::strcpy(project.jobName, "no");  // not part of the tail
  ASSERT_EQ(storage::writeControlFileTail(path, project), Status::ok);
  KV7_PROJECT read;
  ASSERT_EQ(KV7_ReadControlFile(path, read), Status::ok);
  EXPECT_STREQ(read.jobName, "job");
  EXPECT_EQ(read.fileStates[3], 2);
}

TEST_F(ControlFileTest, DamagedOnesAreSkippedNeverFollowed) {
  KV7_PROJECT project = named("GOOD");
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  std::strcpy(project.jobName, "job");
  ASSERT_EQ(KV7_WriteControlFile(path, project, platform::Existing::refuse), Status::ok);
  const Bytes whole = getFile(path);
  // The refresh comes first, so that the count reflects the file just put down. The check is an
  // EXPECT because ASSERT macros need a function that returns void.
  const auto listed = [&] {
    KV7_ForceProjectListRefresh(true);
    storage::ProjectList* list = nullptr;
    EXPECT_EQ(KV7_GetProjectList(list), Status::ok);
    return list->projects.size();
  };
  // Cuts the file at each length from 0 to one byte short. The created project stays the one
  // listed, and the tail writer must refuse without changing the length.
  for (std::size_t length = 0; length < whole.size(); ++length) {
    putFile(path, Bytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)));
    ASSERT_EQ(listed(), 1U) << length;
    ASSERT_EQ(storage::writeControlFileTail(path, project), Status::formatVersion) << length;
    ASSERT_EQ(getFile(path).size(), length);
  }
  // The fixed seed makes a failing round repeatable.
  std::mt19937 random(1);
  for (int round = 0; round < 2000; ++round) {
    Bytes noisy = whole;
    // Spoils 1 to 40 places behind the header, so that the reader gets past the header and meets
    // the noise in the body.
    for (int i = 0; i < 1 + round % 40; ++i) {
      noisy[16 + random() % (noisy.size() - 16)] = static_cast<char>(random());
    }
    if (round % 4 == 0) {
      // Each fourth round also spoils L, its two bytes in turn: round 0 hits byte 14, round 4 byte
      // 15, round 8 byte 14 again.
      noisy[14 + round / 4 % 2] = static_cast<char>(random());
    }
    putFile(path, noisy);
    KV7_PROJECT read;
    (void)KV7_ReadControlFile(path, read);  // the sanitizers look on
    (void)storage::writeControlFileTail(path, read);
    ASSERT_EQ(getFile(path).size(), noisy.size());
  }
  // A damaged control file still keeps its name.
  putFile(path, Bytes(100));
  // A.XCF is now 100 zero bytes, yet a new project "A" must not take its place.
  project = named("A");
  EXPECT_EQ(KV7_Create(project), KV7_PROJECT_EXISTS);
}

}  // namespace
}  // namespace surveyjob::test
