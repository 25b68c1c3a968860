/*
 * Takes jobs through their life in a real directory and checks status codes, records and the bytes
 * of the files after making, opening, changing, closing, renaming and removing them. Trouble comes
 * from outside the library: files are overwritten, moved or copied between two calls, hooks answer
 * file calls while they are in scope, or the process runs short of file handles. The scopes
 * therefore matter, since a hook or a claim has to end before the step that is to succeed again.
 * Many tests compare record numbers, job handles and project numbers directly, so they depend on
 * the order of the calls before them.
 */
#include <sys/resource.h>
#include <unistd.h>

#include <filesystem>
#include <map>
#include <set>
#include <thread>

#include "storage_library/job_support.h"
#include "storage_library/jobs/counters.h"
#include "storage_library/jobs/library.h"
#include "storage_library/jobs/project_list.h"
#include "storage_library/map_support.h"
#include "storage_library/points/point_functions.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::Job;
using storage::Status;

class LifecycleTest : public JobTest {
protected:
  // The whole directory as a value, contents by file name, so that two states can be compared with
  // one ==.
  std::map<std::string, Bytes> files() const {
    std::vector<std::string> names;
    EXPECT_EQ(platform::listFiles(directory, names), platform::FileError::none);
    std::map<std::string, Bytes> contents;
    for (const std::string& name : names) {
      contents[name] = getFile(directory + name);
    }
    return contents;
  }
  // Numbers run from 1 in a new job, so the result also tells how many codes were added before:
  // the second call gives 2 if the first record was kept.
  static std::uint32_t addCode(short handle) {
    return insert(handle, KV7_RECTYPE::FreeCode, KV7_FREECODE{0, 0, 1.5});
  }
  // A file that cannot be opened counts as 0, just as one without codes. The status is dropped, so
  // a caller that expects 0 cannot tell the two apart.
  static std::uint32_t codes(short handle) {
    std::uint32_t count = 0;
    storage::onJob(handle, [&](Job& job) {
      const Status status = job.open(3);
      count =
          status == Status::ok ? recordCount(job, *storage::recordClass(KV7_RECTYPE::FreeCode)) : 0;
      return status;
    });
    return count;
  }
};

TEST_F(LifecycleTest, NamesAndNumbersWithoutAsking) {
  for (const char* expected : {"PRJ0001", "PRJ0002"}) {
    KV7_PROJECT project;
    ASSERT_EQ(KV7_Create(project), KV7_OK);
    EXPECT_STREQ(project.name, expected);
    // The last digit of the name stands at index 6: '1' gives 10000, '2' gives 10001.
    EXPECT_EQ(project.projectNumber, 10000 + project.name[6] - '1');
  }
  KV7_PROJECT again = named("PRJ0001");
  std::strcpy(again.jobName, "another");
  EXPECT_EQ(KV7_Create(again), KV7_PROJECT_EXISTS);
  // The refused call does not leave the structure as it was: the name given for the new job is
  // gone.
  EXPECT_STREQ(again.jobName, "");
  platform::Claim claim;  // somebody is removing a job of this name
  // The claim lasts until the end of the test. PRJ0003 is passed over although no file has that
  // name, and the next job becomes PRJ0004.
  ASSERT_EQ(storage::library().openTable->claim({directory, {}, "PRJ0003"}, claim), Status::ok);
  KV7_PROJECT next;
  ASSERT_EQ(KV7_Create(next), KV7_OK);
  EXPECT_STREQ(next.name, "PRJ0004");
}

TEST_F(LifecycleTest, NamesThatAreNone) {
  const std::string tooLong(65, 'n');
  for (const char* name : {"../A", "a/b", "a\\b", "a:", "*", "a?", "\"", "<", ">", "|", ".", "..",
                           "a\n", tooLong.c_str()}) {
    KV7_PROJECT project = named(name);
    EXPECT_EQ(KV7_Create(project), KV7_INVALID_DATA) << name;
  }
  // Without its first letter the name has 64, which is still accepted.
  KV7_PROJECT project = named(tooLong.c_str() + 1);
  // 193 letters are one too many for a description. The zero set at index 192 below leaves 192,
  // and the same project can be made.
  std::memset(project.description, 'd', 193);
  EXPECT_EQ(KV7_Create(project), KV7_INVALID_DATA);
  project.description[192] = 0;
  EXPECT_EQ(KV7_Create(project), KV7_OK);
  // The one file is that of the last project: the refused calls have left nothing behind.
  EXPECT_EQ(files().size(), 1U);
}

TEST_F(LifecycleTest, OpensOnceUnderTheLowestHandle) {
  const short first = newJob("A");
  EXPECT_EQ(first, 1);
  EXPECT_EQ(newJob("B"), 2);
  EXPECT_EQ(newJob("C"), 3);
  EXPECT_EQ(KV7_Close(2), KV7_OK);
  // Handles 1 and 3 are still taken, so the freed 2 is given again, not 4.
  EXPECT_EQ(open("B", KV7_OPENMODE::Shared), 2);

  KV7_PROJECT project = named("A");
  short handle = 0;
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_ALREADY_OPEN);
  // A job that is open can be neither opened a second time nor removed, even by the process that
  // has it open.
  EXPECT_EQ(KV7_Remove(project, 0), KV7_ALREADY_OPEN);
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE{'X'}), KV7_INVALID_DATA);
  project = named("D");
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_NO_FILE);
  EXPECT_EQ(KV7_Close(9), KV7_NO_DATABASE);
  EXPECT_EQ(KV7_GetPrjParam(0, &project), KV7_NO_DATABASE);
  EXPECT_EQ(KV7_GetPrjParam(3, &project), KV7_OK);
  EXPECT_STREQ(project.name, "C");
}

TEST_F(LifecycleTest, ListsMayBeOlderThanTheFiles) {
  KV7_PROJECT a = named("A");
  KV7_PROJECT b = named("B");
  ASSERT_EQ(KV7_Create(a), KV7_OK);
  ASSERT_EQ(KV7_Create(b), KV7_OK);
  // The medium is away for a moment.
  const std::string away = directory.substr(0, directory.size() - 1) + " away";
  std::filesystem::rename(directory, away);
  short handle = 0;
  // The list still has A from its creation, yet the answer follows the files.
  EXPECT_EQ(KV7_Open(a, handle, KV7_OPENMODE::Exclusive), KV7_NO_FILE);
  std::filesystem::rename(away, directory);
  // No refresh is asked for: the failed attempt before must not have made the library forget the
  // job for good.
  EXPECT_EQ(KV7_Close(open("A")), KV7_OK);
  // Another process has removed one and damaged the other.
  ASSERT_EQ(platform::removeFile(directory + "A.XCF"), platform::FileError::none);
  // 400 zero bytes are a file that is there but has no known format, which must be told apart from
  // a missing one.
  putFile(directory + "B.XCF", Bytes(400));
  EXPECT_EQ(KV7_Open(a, handle, KV7_OPENMODE::Exclusive), KV7_NO_FILE);
  EXPECT_EQ(KV7_Open(b, handle, KV7_OPENMODE::Exclusive), KV7_FORMAT_VERSION);
  // Making a job goes by the files as well: the A that was removed behind the library's back does
  // not stand in the way.
  EXPECT_EQ(KV7_Create(a), KV7_OK);
}

TEST_F(LifecycleTest, OtherVersionsAreRefused) {
  KV7_PROJECT project = named("A");
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  const Bytes own = getFile(directory + "A.XCF");
  struct Case {
    std::size_t byte;
    short status;
    int format, semantics;
  };
  // A 3 in byte 4 is a foreign format, in byte 6 or 7 a foreign semantic version, and in byte 5 it
  // does not matter. The case that opens has to be the last one, because its handle stays open and
  // A would then be refused as already open.
  for (const Case& c : {Case{4, KV7_FORMAT_VERSION, 1, 0}, Case{6, KV7_SEMANTIC_VERSION, 0, 1},
                        Case{7, KV7_SEMANTIC_VERSION, 0, 1}, Case{5, KV7_OK, 0, 0}}) {
    Bytes other = own;
    other[c.byte] = 3;
    putFile(directory + "A.XCF", other);
    project = named("A");
    short handle = 0;
    EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), c.status);
    EXPECT_EQ(project.versionFailure, c.format);
    EXPECT_EQ(project.semanticFailure, c.semantics);
    EXPECT_EQ(handle != 0, c.status == KV7_OK);
    if (handle != 0) {
      continue;
    }
    // The list tells it beforehand, and a change would make the file one of ours.
    KV7_ForceProjectListRefresh(true);
    // A fresh structure, so that the two marks can only come from the list and not from the
    // attempt to open.
    KV7_PROJECT listed = named("A");
    ASSERT_EQ(KV7_Find(listed, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
    EXPECT_EQ(listed.versionFailure, c.format);
    EXPECT_EQ(listed.semanticFailure, c.semantics);
    EXPECT_EQ(KV7_Update(listed), c.status);
    // The refused update must not have touched a single byte.
    EXPECT_EQ(getFile(directory + "A.XCF"), other);
  }
}

TEST_F(LifecycleTest, UnchangedFilesStayAsTheyAre) {
  short handle = newJob("A");
  ASSERT_EQ(addCode(handle), 1U);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const auto before = files();
  // The control file and the file of the codes.
  EXPECT_EQ(before.size(), 2U);
  for (KV7_OPENMODE mode : {KV7_OPENMODE::Exclusive, KV7_OPENMODE::Shared}) {
    handle = open("A", mode);
    EXPECT_EQ(codes(handle), 1U);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    // Opening, reading and closing write nothing that stays, in exclusive mode neither, so a job
    // that was merely looked at keeps every byte.
    EXPECT_EQ(files(), before);
  }
}

TEST_F(LifecycleTest, ANewRecordFileByteByByte) {
  const short handle = newJob("A");
  ASSERT_EQ(storage::onJob(handle, [](Job& job) { return job.create(11); }), KV7_OK);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const Bytes file = getFile(directory + "A.X11");

  // Eleven pages of 1024 bytes, all zero but for what is set below. Any byte of the new file that
  // is not named here makes the comparison fail.
  Bytes expected(11 * 1024);
  const auto word = [&](std::size_t offset, std::uint32_t value) {
    std::memcpy(expected.data() + offset, &value, sizeof value);
  };
  // Values that differ from run to run are taken from the file itself, here and at byte 116.
  std::memcpy(expected.data(), file.data(), 4);  // counts the operations so far
  // Each letter fills a word of four bytes; the words between them hold numbers.
  for (const auto& [offset, letter] : std::map<std::size_t, char>{
           {4, 'V'}, {16, 'A'}, {20, 'L'}, {24, 'I'}, {32, 'D'}, {40, 'A'}, {48, 'T'}, {56, '1'}}) {
    word(offset, static_cast<std::uint32_t>(letter));
  }
  word(8, 1);
  word(28, 1);
  word(36, 1);
  word(44, 1);
  word(52, 10);
  word(60, 0xFFFFFFFF);
  word(72, 62);
  expected[92] = 4;
  expected[94] = 1;
  std::memcpy(expected.data() + 104, "Apr  6 2016", 12);
  std::memcpy(expected.data() + 116, file.data() + 116, 8);  // when it was made
  // 10000 is 0x2710, low byte first.
  expected[124] = 0x10;                                      // project 10000
  expected[125] = 0x27;
  expected[355] = 2;
  word(488, 0xFFFFFFFF);
  word(492, 0xFFFFFFFF);
  const std::size_t page = 1024;
  word(page + 4, 0xFFFFFFFF);
  word(page + 8, 0xFFFFFFFF);
  word(page + 16, 1006);
  EXPECT_EQ(file, expected);
  // The comparison above cannot find a wrong time, as it was copied from the file. It is checked
  // here on its own, to within one day.
  double created = 0;
  std::memcpy(&created, file.data() + 116, sizeof created);
  EXPECT_NEAR(created, KV7_CurrentTimeMJD(), 1);
}

TEST_F(LifecycleTest, TheHeaderOfANewCodeList) {
  const short handle = newJob("A");
  KV7_CODEGROUP group;
  std::strcpy(group.CGrpName, "Roads");
  ASSERT_EQ(KV7_Add(handle, group), KV7_OK);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const Bytes file = getFile(directory + "A.X06");
  // This is the length of the part that begins at byte 92 and is compared below.
  EXPECT_EQ(file.at(72), 43);
  Bytes expected(43);
  const Bytes begin = {4, 0, 1, 0, 0x0E, 0x0C, 0x0B, 0x0A, 0, 0, 0, 0, 1};  // one group
  std::copy(begin.begin(), begin.end(), expected.begin());
  // Byte 24 of that part is byte 116 of the file, the same place as in the test before.
  std::copy_n(file.begin() + 92 + 24, 8, expected.begin() + 24);  // when it was made
  EXPECT_EQ(Bytes(file.begin() + 92, file.begin() + 92 + 43), expected);
}

// A process died between making the file and saying so in the control file.
TEST_F(LifecycleTest, FindsARecordFileThatTheControlFileDoesNotKnow) {
  KV7_PROJECT project = named("A");
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  // Kept from the time before there was any record file; putting it back later makes the control
  // file older than the codes.
  const Bytes early = getFile(directory + "A.XCF");
  short handle = open("A");
  ASSERT_EQ(addCode(handle), 1U);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  putFile(directory + "A.XCF", early);
  handle = open("A");
  const std::string path = directory + "A.X03";
  // A link that points to itself makes every look at the path fail with an error other than "no
  // such file". The library must not conclude from it that the codes are missing and begin a new
  // file.
  std::filesystem::rename(path, path + "1");
  std::filesystem::create_symlink(path, path);  // the system cannot tell whether it is there
  EXPECT_EQ(codes(handle), 0U);
  // The rename replaces the link, and the same open job finds its code again.
  std::filesystem::rename(path + "1", path);
  EXPECT_EQ(codes(handle), 1U);
  // Number 2 proves that the old file is continued; a new one would begin with 1.
  EXPECT_EQ(addCode(handle), 2U);
}

TEST_F(LifecycleTest, SecurityLevels) {
  const short handle = newJob("A");
  ASSERT_EQ(addCode(handle), 1U);
  KV7_SECLEVEL level = KV7_SECLEVEL::Low;
  EXPECT_EQ(KV7_GetSecurityLevel(handle, level), KV7_OK);
  EXPECT_EQ(level, KV7_SECLEVEL::High);
  EXPECT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL{3}), KV7_BAD_SECURITY_LEVEL);
  EXPECT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  EXPECT_EQ(KV7_GetSecurityLevel(handle, level), KV7_OK);
  EXPECT_EQ(level, KV7_SECLEVEL::Low);
  {
    TestDisk disk;
    ASSERT_EQ(addCode(handle), 2U);
    EXPECT_EQ(disk.calls(), 0U);  // waits for the close
  }
  ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  // The job itself stays open when its files are closed: the handle is still good, and the count
  // opens the file again.
  EXPECT_EQ(codes(handle), 2U);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  EXPECT_EQ(codes(open("A")), 2U);
  // Handle 0 means the coordinate systems, which this directory does not have; 7 is a handle that
  // no job was given. The two are told apart.
  EXPECT_EQ(KV7_SetSecurityLevel(0, KV7_SECLEVEL::Low), KV7_NO_FILE);
  EXPECT_EQ(KV7_SetSecurityLevel(7, KV7_SECLEVEL::Low), KV7_NO_DATABASE);
}

// The disk has no room for changes of one file.
class FullRecordFile : public ScopedHook {
public:
  explicit FullRecordFile(std::string path) : path_(std::move(path)) {}
  Verdict before(const platform::FileEvent& event) override {
    // Opening and reading this file still work, and so does everything with other files, so a test
    // can see what happens to the rest of the job when one file cannot be saved.
    const bool fails = event.path == path_ && (event.call == platform::FileCall::write ||
                                               event.call == platform::FileCall::writeFlushed);
    return {fails ? platform::FileError::diskFull : platform::FileError::none};
  }

private:
  const std::string path_;
};

// With security level low everything waits for the close.
TEST_F(LifecycleTest, AJobThatCannotBeClosedLosesNothing) {
  short handle = newJob("A");
  ASSERT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  ASSERT_EQ(addCode(handle), 1U);
  ASSERT_EQ(addCode(handle), 2U);
  {
    TestDisk disk(false);
    disk.failAt(1, platform::FileError::diskFull);
    // The codes are still in memory at this point, so the close has to write them and must not end
    // the job when that fails.
    EXPECT_EQ(KV7_Close(handle), KV7_CANNOT_CLOSE);
  }
  // The handle has outlived the refused close, and both codes can still be read through it.
  EXPECT_EQ(codes(handle), 2U);
  const std::string away = directory.substr(0, directory.size() - 1) + " away";
  std::filesystem::rename(directory, away);
  // The same holds when the whole directory is missing: the close is refused and can be tried
  // again later.
  EXPECT_EQ(KV7_Close(handle), KV7_CANNOT_CLOSE);
  std::filesystem::rename(away, directory);
  KV7_SECLEVEL level{};
  {
    TestDisk disk(false);
    disk.failAt(1, platform::FileError::diskFull, 0, true);
    // Changing to high means writing what has waited so far. If that fails, the level must stay
    // low, or the job would claim to have saved changes that are still in memory.
    EXPECT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::High), KV7_DISK_FULL);
  }
  EXPECT_EQ(KV7_GetSecurityLevel(handle, level), KV7_OK);
  EXPECT_EQ(level, KV7_SECLEVEL::Low);  // changes go on to wait

  // Nor does it keep others from giving their handles.
  ASSERT_EQ(addToMap(handle, 1), KV7_OK);
  {
    FullRecordFile hook(directory + "A.X01");
    // Runs until no file is left that can be given up. It has to end although the points cannot be
    // written, and it must get past them to the codes.
    while (KV7_FreeOneFileHandle() == Status::ok) {
    }
    const Job& job = *storage::library().findJob(handle);
    // The points keep their handle together with their unsaved changes; the codes could be written
    // and are closed.
    EXPECT_EQ(job.state(1), storage::FileState::open);
    EXPECT_EQ(job.state(3), storage::FileState::closed);
  }
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  handle = open("A");
  EXPECT_EQ(codes(handle), 2U);
  EXPECT_EQ(pointsOnMap(handle), 1U);
}

// It is in the file of joint changes until the job is opened again, also when that is closed while
// an empty folder is in its medium's place. Who changes it next begins with the list of projects.
TEST_F(LifecycleTest, ADescriptorThatFoundNoRoomIsNotLost) {
  const std::string away = directory.substr(0, directory.size() - 1) + " away";
  for (const char* name : {"HERE", "AWAY"}) {
    const short handle = newJob(name);
    ASSERT_EQ(addToMap(handle, 1), KV7_OK);
    KV7_PROJECT project;
    ASSERT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
    std::strcpy(project.description, "text");
    {
      // The hook covers the close, too, so the new text cannot get into the control file by the
      // usual way before the job is opened again.
      const FullRecordFile hook(directory + name + ".XCF~");
      // Reports success although the control file could not be replaced: the text is already kept
      // elsewhere.
      ASSERT_EQ(KV7_Update(project), KV7_OK);
      if (std::strcmp(name, "AWAY") == 0) {
        std::filesystem::rename(directory, away);
        std::filesystem::create_directory(directory);
      }
      ASSERT_EQ(KV7_Close(handle), KV7_OK);
    }
    if (std::filesystem::exists(away)) {
      // This removes a directory only if it is empty and throws otherwise, so it also shows that
      // the close has put no file into the wrong place.
      std::filesystem::remove(directory);
      std::filesystem::rename(away, directory);
    }
    // Opening has to come before the search: it brings the kept text back.
    open(name);
    project = named(name);
    ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
    EXPECT_STREQ(project.description, "text") << name;
  }
}

// The medium was taken out: the system does not know the files any more that were open then. What
// was being saved has reached it all the same.
class LostFiles : public ScopedHook {
public:
  // The set begins empty, so files opened before the hook count as lost until they are opened or
  // made again. A file that gets its name by renaming is known under the new one.
  Verdict before(const platform::FileEvent& event) override {
    using enum platform::FileCall;
    if (event.call == open || event.call == create) {
      known_.insert(event.path);
    } else if (event.call == rename) {
      known_.insert(*event.target);
    }
    const bool needsFile = event.call == read || event.call == write ||
                           event.call == writeFlushed || event.call == flush ||
                           event.call == setSize;
    // The size given with a flushed write lets its bytes reach the file although the call itself
    // fails.
    return {needsFile && !known_.contains(event.path) ? platform::FileError::failed
                                                      : platform::FileError::none,
            event.call == writeFlushed ? event.size : 0};
  }

private:
  std::set<std::string> known_;
};

TEST_F(LifecycleTest, AJobGoesOnAfterItsMediumWasOut) {
  const short handle = newJob("A");
  ASSERT_EQ(addToMap(handle, 1), KV7_OK);
  const LostFiles lost;
  EXPECT_NE(addToMap(handle, 2), KV7_OK);
  // The first call tells of the loss and lets go of the dead files; the second finds nothing left
  // to fail. After that the job opens its files anew and works under the same handle, with the
  // hook still in place.
  EXPECT_EQ(KV7_CloseAllPrjFiles(handle), KV7_CANNOT_CLOSE);
  EXPECT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  EXPECT_EQ(addToMap(handle, 2), KV7_OK);
  EXPECT_EQ(pointsOnMap(handle), 2U);

  // What waited in memory is lost, as if the program had been killed.
  ASSERT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  // At the low level point 3 is in memory and not yet in any file.
  ASSERT_EQ(addToMap(handle, 3), KV7_OK);
  // Counts the records of coordinates, while pointsOnMap asks the map. Both are compared because
  // they must lose the same changes.
  const auto coordinates = [&] {
    std::uint32_t count = 0;
    const auto ask = [&](Job& job) { return countCoordinates(job, count); };
    EXPECT_EQ(storage::onJob(handle, ask), KV7_OK);
    return count;
  };
  EXPECT_EQ(coordinates(), 3U);
  // A second hook starts without known files, so those opened since the first one are lost again.
  const LostFiles lostAgain;
  EXPECT_EQ(KV7_CloseAllPrjFiles(handle), KV7_CANNOT_CLOSE);
  EXPECT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  EXPECT_EQ(pointsOnMap(handle), 2U);
  // Records and map have both gone back to two points. Had one of them kept the third, they would
  // contradict each other.
  EXPECT_EQ(coordinates(), 2U);
  EXPECT_EQ(addToMap(handle, 3), KV7_OK);
  EXPECT_EQ(KV7_Close(handle), KV7_OK);
}

// The medium was in another computer meanwhile, whose power failed: what was saved last there is
// only in its file of joint changes. The job here was only read, or has one, too, or would need it.
TEST_F(LifecycleTest, WhatOthersHaveSavedWhileTheMediumWasOutStays) {
  const std::string here = directory.substr(0, directory.size() - 1);
  const std::string there = here + " there";
  // The names choose the case: READ has no changes, WAITS has point 2 in memory, and the last has
  // point 1 saved as well before point 2 waits.
  for (const std::string name : {"READ", "WAITS", "SAVED AND WAITS"}) {
    SCOPED_TRACE(name);
    const short handle = newJob(name.c_str());
    KV7_SESSIONINFO session{.number = 1, .name = "day"};
    ASSERT_EQ(KV7_Add(handle, session), KV7_OK);
    ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
    // After the files were closed, this count opens them again, so the job holds open files when
    // the medium goes.
    EXPECT_EQ(pointsOnMap(handle), 0U);
    if (name.starts_with("SAVED")) {
      ASSERT_EQ(addToMap(handle, 1, session.number), KV7_OK);
    }
    if (name.ends_with("WAITS")) {
      ASSERT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
      ASSERT_EQ(addToMap(handle, 2, session.number), KV7_OK);
    }

    std::filesystem::copy(here, there);
    ASSERT_EQ(KV7_SetWorkDB(there.c_str()), KV7_OK);
    KV7_ForceProjectListRefresh(true);
    const short other = open(name.c_str());
    // What the copy holds when the other computer begins, which depends on the case.
    const std::uint32_t before = pointsOnMap(other);
    ASSERT_EQ(addToMap(other, 3, session.number), KV7_OK);
    // The first directory gets the state after point 3. Point 4 is then added in the copy, and of
    // its files just the one with the joint changes is brought over, so here point 4 exists
    // nowhere else.
    std::filesystem::remove_all(here);
    std::filesystem::copy(there, here);
    ASSERT_EQ(addToMap(other, 4, session.number), KV7_OK);
    const std::string changes = "/" + name + ".X25";
    std::filesystem::copy_file(there + changes, here + changes,
                               std::filesystem::copy_options::overwrite_existing);
    ASSERT_EQ(KV7_Close(other), KV7_OK);
    std::filesystem::remove_all(there);

    ASSERT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
    // From here on the files that the first job had open are dead, and it has to look at what is
    // now in the directory.
    const LostFiles lost;
    (void)KV7_CloseAllPrjFiles(handle);
    // Points 3 and 4 are added to what the other job found. Point 2, which waited in memory here,
    // must not overwrite them and is not added.
    EXPECT_EQ(pointsOnMap(handle), before + 2);
    EXPECT_EQ(KV7_Close(handle), KV7_OK);
  }
}

// Another program may have looked into the job just before it was opened.
TEST_F(LifecycleTest, WaitsForAFileThatSomebodyElseHasForAMoment) {
  short handle = newJob("A");
  ASSERT_EQ(addCode(handle), 1U);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  platform::File other;
  // Nobody else can open the file while this is held. Opening the job below succeeds all the same,
  // as it is the count that needs the codes.
  ASSERT_EQ(other.open(directory + "A.X03", platform::Access::read, platform::Share::none),
            platform::FileError::none);
  handle = open("A");
  std::thread program([&] {
    platform::sleepMilliseconds(20);
    other.close();
  });
  // The file is let go after 20 milliseconds. The count has to wait for it; giving up at once
  // would return 0.
  EXPECT_EQ(codes(handle), 1U);
  program.join();
}

// Otherwise it may lack what the records hold.
TEST_F(LifecycleTest, AMapIsOnlyTrustedAfterACleanClose) {
  short handle = newJob("A");
  ASSERT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  ASSERT_EQ(addToMap(handle, 1), KV7_OK);
  ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  const auto before = files();
  KV7_COORD place{.PntNum = 1};
  // The deletion waits in memory, while the files on the disk still have the point.
  ASSERT_EQ(KV7_DelByKey(handle, place), KV7_OK);
  {
    FullRecordFile hook(directory + "A.X01");
    EXPECT_EQ(KV7_CloseAllPrjFiles(handle), KV7_CANNOT_CLOSE);
  }
  const Bytes map = getFile(directory + "A.X22");
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  // The map is from after the failed close, all other files from before the deletion. The records
  // therefore hold a point that the map may lack.
  for (const auto& [name, bytes] : before) {  // as if the program had been killed then
    putFile(directory + name, name == "A.X22" ? map : bytes);
  }
  handle = open("A");
  // One point is right, as the records say. A map taken over as it stands could answer 0.
  EXPECT_EQ(pointsOnMap(handle), 1U);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);

  handle = newJob("B");
  ASSERT_EQ(addToMap(handle, 1), KV7_OK);
  const Bytes control = getFile(directory + "B.XCF");
  // The control file is empty during the close and is put back afterwards. At the next opening the
  // map must still show the point.
  putFile(directory + "B.XCF", Bytes());
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  putFile(directory + "B.XCF", control);
  EXPECT_EQ(pointsOnMap(open("B")), 1U);
}

TEST_F(LifecycleTest, OneDirectoryUnderTwoNames) {
  // The job stays open for the whole test; its handle is not needed.
  newJob("A");
  const std::string link = testDirectory() + "link";
  ASSERT_EQ(::symlink(directory.c_str(), link.c_str()), 0);
  // A symbolic link and a path with a doubled slash lead to the same directory. Comparing the
  // paths as text would take A for another job and let it be opened twice or removed while in use.
  for (const std::string& name : {link, directory + "/"}) {
    ASSERT_EQ(KV7_SetWorkDB(name.c_str()), KV7_OK);
    KV7_PROJECT project = named("A");
    short handle = 0;
    EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Shared), KV7_ALREADY_OPEN);
    EXPECT_EQ(KV7_Remove(project, 0), KV7_ALREADY_OPEN);
  }
}

// Takes all handles that the process may still have, but a few.
class FewHandles {
public:
  explicit FewHandles(int left) {
    ::getrlimit(RLIMIT_NOFILE, &before_);
    rlimit limit = before_;
    // A low limit keeps the loop below short.
    limit.rlim_cur = 200;
    ::setrlimit(RLIMIT_NOFILE, &limit);
    // Copies descriptor 0 until the system refuses, then gives back as many as the caller wants
    // left.
    for (int taken = ::dup(0); taken >= 0; taken = ::dup(0)) {
      taken_.push_back(taken);
    }
    for (; left > 0 && !taken_.empty(); --left) {
      ::close(taken_.back());
      taken_.pop_back();
    }
  }
  // The copies have to be closed while the object still knows them; then the old limit returns.
  ~FewHandles() {
    for (int taken : taken_) {
      ::close(taken);
    }
    ::setrlimit(RLIMIT_NOFILE, &before_);
  }

private:
  rlimit before_;
  std::vector<int> taken_;
};

TEST_F(LifecycleTest, AJobIsNotWrittenOverWhenHandlesAreShort) {
#ifdef __SANITIZE_ADDRESS__
  GTEST_SKIP();  // the checks for undefined behaviour need handles, too
#endif
  KV7_PROJECT project = named("A");
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  const Bytes controlFile = getFile(directory + "A.XCF");
  const short handle = newJob("B");
  int exists = 0;
  // With 0 to 11 handles left, making the job fails at a different step in each round. In none of
  // them may the existing A be taken for missing and overwritten.
  for (int left = 0; left < 12; ++left) {
    ASSERT_NE(addCode(handle), 0U);  // a file that can be closed for another
    short status = 0;
    {
      // Ends before the file is compared, since reading it needs a handle as well.
      FewHandles handles(left);
      project = named("A");
      std::strcpy(project.jobName, "other");
      status = KV7_Create(project);
    }
    // Any refusal will do, because with too few handles the library may be unable to tell that A
    // exists.
    EXPECT_NE(status, KV7_OK) << left;
    exists += status == KV7_PROJECT_EXISTS ? 1 : 0;
    ASSERT_EQ(getFile(directory + "A.XCF"), controlFile) << left;
  }
  // More than half of the twelve rounds must get as far as finding the job, so that the test does
  // not pass on early failures alone.
  EXPECT_GT(exists, 5);
  // Jobs that are open give theirs for another one.
  ASSERT_NE(insert(handle, KV7_RECTYPE::CodeGroup, KV7_CODEGROUP{}), 0U);
  // Records of different classes make job B hold several files open, which it can then give up.
  ASSERT_NE(insert(handle, KV7_RECTYPE::Application, KV7_APPLICATION{}), 0U);
  ASSERT_NE(insert(handle, KV7_RECTYPE::Vector, KV7_VECTOR{}), 0U);
  ASSERT_NE(insert(handle, KV7_RECTYPE::ZntCorrection, KV7_ZNT_CORRECTION{}), 0U);
  ASSERT_NE(insert(handle, KV7_RECTYPE::InstrumentInfo, KV7_INSTRUMENT_INFO{}), 0U);
  ASSERT_NE(insert(handle, KV7_RECTYPE::Ellipsoid, KV7_REFELLIPS{}), 0U);
  // Nothing is left to take from the system: what job A needs from here on has to come from B.
  FewHandles handles(0);
  const short other = open("A");
  KV7_PNTCOORD point;  // needs files for points, for their numbers and for the map
  std::strcpy(point.info.PointID, "P");
  point.coord.CSysK = 3;
  point.coord.DatmK = 1;
  EXPECT_EQ(KV7_Add(other, point, nullptr, nullptr), KV7_OK);
  // One code came from each of the twelve rounds. B can still read them all after giving its
  // handles away.
  EXPECT_EQ(codes(handle), 12U);
  EXPECT_EQ(KV7_Close(other), KV7_OK);
}

TEST_F(LifecycleTest, SharedCoordinateSystems) {
  // In this form of the call 0 is the one number accepted.
  EXPECT_EQ(KV7_Create(short{1}), KV7_INVALID_DATA);
  EXPECT_EQ(KV7_Create(short{0}), KV7_OK);
  EXPECT_EQ(KV7_Create(short{0}), KV7_PROJECT_EXISTS);
  KV7_REFELLIPS ellipsoid;
  std::strcpy(ellipsoid.name, "Bessel");
  EXPECT_EQ(insert(0, KV7_RECTYPE::Ellipsoid, ellipsoid), 1U);
  EXPECT_EQ(KV7_Close(0), KV7_OK);
  // The close before did not need to be undone: adding opens the file again and goes on counting
  // at 2.
  EXPECT_EQ(insert(0, KV7_RECTYPE::Ellipsoid, ellipsoid), 2U);
  EXPECT_EQ(KV7_Close(0), KV7_OK);

  Bytes file = getFile(directory + "TRFSET.DAT");
  // One foreign byte in the part that begins at 92 is enough for the file to be refused. It can
  // still be removed.
  file[92 + 3] = 2;
  putFile(directory + "TRFSET.DAT", file);
  EXPECT_EQ(insert(0, KV7_RECTYPE::Ellipsoid, ellipsoid), 0U);
  EXPECT_EQ(KV7_Remove(short{0}), KV7_OK);
  EXPECT_EQ(KV7_Remove(short{0}), KV7_NO_FILE);

  // Where there are none, a copy would be a file that nobody can open.
  const std::string copies = directory + "copies/";
  ASSERT_EQ(platform::makeDirectories(copies), platform::FileError::none);
  EXPECT_EQ(KV7Compact(KV7_DBTYPE::SharedCoordinateSystems, "", copies.c_str()),
            KV7_NOT_INITIALISED);
  EXPECT_TRUE(std::filesystem::is_empty(copies));
}

TEST_F(LifecycleTest, WorkDirectory) {
  char text[256];
  EXPECT_EQ(KV7_GetWorkDB(nullptr), KV7_NULL_ARGUMENT);
  EXPECT_EQ(KV7_SetWorkDB(nullptr), KV7_BAD_DIRECTORY);
  // The 170 letters make the path too long, and the directory set before stays in use.
  EXPECT_EQ(KV7_SetWorkDB((directory + std::string(170, 'd')).c_str()), KV7_BAD_DIRECTORY);
  // Both missing levels are made, and the path is given back with a slash at its end.
  EXPECT_EQ(KV7_SetWorkDB((directory + "new/below").c_str()), KV7_OK);
  EXPECT_EQ(KV7_GetWorkDB(text), KV7_OK);
  EXPECT_EQ(text, directory + "new/below/");
  EXPECT_TRUE(platform::directoryExists(text));
  // A relative path means the same wherever the program goes.
  const std::filesystem::path before = std::filesystem::current_path();
  std::filesystem::current_path(directory);
  EXPECT_EQ(KV7_SetWorkDB("relative"), KV7_OK);
  // The program has moved on, but the path was completed when it was set.
  std::filesystem::current_path(before);
  EXPECT_EQ(KV7_GetWorkDB(text), KV7_OK);
  EXPECT_EQ(text, directory + "relative/");
  KV7_UnregisterTask();
  // Leaving the library forgets the directory that was set; the question is still answered, with
  // the one it starts from.
  EXPECT_EQ(KV7_GetWorkDB(text), KV7_OK);
  EXPECT_STREQ(text, "/DATA/");
  EXPECT_EQ(KV7_Init(INIT_MODE{1}), KV7_BAD_INIT_MODE);
}

TEST_F(LifecycleTest, NumbersStayWithTheirJobs) {
  // Names that differ in case are different jobs. The numbers follow the order of creation: b
  // 10000, B 10001, a 10002.
  for (const char* name : {"b", "B", "a"}) {
    KV7_PROJECT project = named(name);
    ASSERT_EQ(KV7_Create(project), KV7_OK);
  }
  const auto numbers = [] {
    storage::ProjectList* list = nullptr;
    EXPECT_EQ(KV7_GetProjectList(list), Status::ok);
    std::string text;
    for (const KV7_PROJECT& project : list->projects) {
      // Name and number in one text, so that a comparison checks the order of the list as well.
      text += project.name + std::to_string(project.projectNumber) + ' ';
    }
    return text;
  };
  EXPECT_EQ(numbers(), "B10001 a10002 b10000 ");
  KV7_PROJECT project = named("B");
  ASSERT_EQ(KV7_Remove(project, 0), KV7_OK);
  KV7_ForceProjectListRefresh(true);
  EXPECT_EQ(numbers(), "a10002 b10000 ");
  // A medium that was away has its jobs again.
  const std::string away = directory.substr(0, directory.size() - 1) + " away";
  std::filesystem::rename(directory, away);
  KV7_ForceProjectListRefresh(true);
  EXPECT_EQ(numbers(), "");
  std::filesystem::rename(away, directory);
  // Again without asking for a refresh: an empty list is not taken as the last word.
  EXPECT_EQ(numbers(), "a10002 b10000 ");
  // Renaming keeps the number, also for a job that is open.
  const short handle = open("b");
  ASSERT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
  std::strcpy(project.name, "c");
  ASSERT_EQ(KV7_UpdateProject(project), Status::ok);
  EXPECT_EQ(numbers(), "a10002 c10000 ");
  KV7_ForceProjectListRefresh(false);
  EXPECT_EQ(numbers(), "a10002 c10000 ");

  // The list of numbers is damaged: a new one takes its place. What is open keeps its number, and
  // one that is lost comes to no other job.
  std::string folder;
  ASSERT_EQ(platform::privateFolder(folder), platform::FileError::none);
  putFile(folder + "DBM.LST", Bytes(3000, 'x'));
  KV7_ForceProjectListRefresh(true);
  // Job c is open and keeps 10000. The number of a is lost with the file, and it gets 11000, well
  // away from those given before.
  EXPECT_EQ(numbers(), "a11000 c10000 ");
  project = named("A");
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  KV7_ForceProjectListRefresh(true);
  // Numbering goes on from there, so the new job has 11001.
  EXPECT_EQ(numbers(), "A11001 a11000 c10000 ");
}

TEST_F(LifecycleTest, ADamagedListGivesNoNumberToAnotherJob) {
  std::map<std::string, std::uint16_t> before;
  for (int i = 0; i < 40; ++i) {
    // 17 and 40 have no common factor, so the forty names are all different and come in mixed
    // order: J10, J27, J44, J21. Numbers and names are therefore sorted differently.
    KV7_PROJECT project = named(("J" + std::to_string(10 + i * 17 % 40)).c_str());
    ASSERT_EQ(KV7_Create(project), KV7_OK);
    before[project.name] = project.projectNumber;
  }
  std::string folder;
  ASSERT_EQ(platform::privateFolder(folder), platform::FileError::none);
  const Bytes good = getFile(folder + "DBM.LST");
  // One page after the other is spoiled, each time in a good copy, so damages do not add up. The
  // first page is left as it is.
  for (std::size_t page = 1024; page < good.size(); page += 1024) {
    Bytes bytes = good;
    std::fill_n(&bytes[page], 1024, 'x');
    putFile(folder + "DBM.LST", bytes);
    KV7_ForceProjectListRefresh(true);
    storage::ProjectList* list = nullptr;
    ASSERT_EQ(KV7_GetProjectList(list), Status::ok);
    ASSERT_EQ(list->projects.size(), before.size());
    for (const KV7_PROJECT& project : list->projects) {
      for (const auto& [name, number] : before) {
        // A job may get a new number when its own is lost. What must not happen is that it gets
        // one that belonged to another name.
        EXPECT_TRUE(project.projectNumber != number || name == project.name)
            << "page " << page / 1024 << ": " << project.name << " has the number of " << name;
      }
    }
  }
}

// Counts what is read.
struct ReadHook : ScopedHook {
  // Adds the sizes asked for and lets every call go on as usual.
  Verdict before(const platform::FileEvent& event) override {
    bytes += event.call == platform::FileCall::read ? event.size : 0;
    return {};
  }
  std::size_t bytes = 0;
};

TEST_F(LifecycleTest, OpeningALargeJobReadsNoMore) {
  std::vector<std::size_t> read;
  for (const auto& [name, count] : {std::pair{"small", 100}, {"large", 20'000}}) {
    short handle = newJob(name);
    ASSERT_EQ(
        storage::onJob(handle,
                       [&, points = count](Job& job) {
                         storage::StoredRecord record(*storage::recordClass(KV7_RECTYPE::Point));
                         KV7_PNTCOORD point;
                         Status status = job.openOrCreate(1);
                         for (int i = 0; i < points && status == Status::ok; ++i) {
                           std::snprintf(point.info.PointID, 49, "P%d", i);
                           point.coord.Time = i;
                           status = record.takeFrom(&point);
                           // The same record object serves all points, so the number of the last
                           // one is cleared before the next is added.
                           record.number = 0;
                           if (status == Status::ok) {
                             status = KV7_InsertCurrent(job, record);
                           }
                         }
                         return status;
                       }),
        KV7_OK);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    // Starts after the close, so that the work of filling the job is not counted.
    ReadHook hook;
    handle = open(name);
    ASSERT_EQ(storage::onJob(handle, [](Job& job) { return job.open(1); }), KV7_OK);
    read.push_back(hook.bytes);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
  // If nothing was counted, the comparison below would say nothing.
  EXPECT_GT(read[0], 0U);
  // 200 times as many points may cost two pages more, so opening must not go through the records.
  EXPECT_LE(read[1], read[0] + 2 * 1024);
}

}  // namespace
}  // namespace surveyjob::test
