// Records, numbers, locks and statuses as callers see them.
#include "record_engine/record_file.h"

#include <gtest/gtest.h>

#include <cstring>

#include "platform/file_hook.h"
#include "record_engine/items.h"
#include "record_engine/structure.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using test::Bytes;
using test::testDirectory;

std::string freshPath() {
  static int number = 0;
  return testDirectory() + "F" + std::to_string(++number);
}

// Keeps a model and a file side by side in nine settings. The two are compared while the file is
// open and again after it is opened anew.
TEST(RecordFile, KeepsWhatRandomOperationsLeaveAtEveryLevel) {
  for (const char mode : {'E', 'S', 'D'}) {
    for (const int level : {0, 3, 4}) {
      const std::string path = freshPath();
      IDX_FILE file;
      ASSERT_EQ(IDX_Create(file, path, mode, 1, itemKeys, itemTrees), Status::ok);
      ASSERT_EQ(file.mode(), mode);
      ASSERT_EQ(IDX_SetSecurityLevel(file, level), Status::ok);
      // The operations take no locks, and mode 'S' refuses a rewrite or a delete without one.
      file.lockNotRequired = true;
      // The seed is the level, so the three modes go through the same operations and a difference
      // between them points to the mode.
      Random random(static_cast<unsigned>(level));
      State state;
      std::string fault;
      for (int i = 0; i < 1500; ++i) {
        ASSERT_EQ(apply(file, nextOperation(random, state)), Status::ok) << mode << level << i;
        if (i % 250 == 0) {
          ASSERT_EQ(readAll(file, fault), state) << mode << level << i;
          ASSERT_EQ(fault, "");
        }
      }
      std::uint64_t length = 0;
      // The length is asked for before closing and must be the size found on the disk afterwards.
      ASSERT_EQ(IDX_GetFileLength(file, length), Status::ok);
      ASSERT_EQ(IDX_Close(file), Status::ok);
      std::uint64_t size = 0;
      ASSERT_EQ(platform::fileSize(path, size), platform::FileError::none);
      EXPECT_EQ(size, length);
      ASSERT_EQ(IDX_Open(file, path, 'E', 1, itemKeys), Status::ok);
      EXPECT_EQ(readAll(file, fault), state);
      EXPECT_EQ(fault, "");
    }
  }
}

// A record of one text, which feeds index 1.
struct Text {
  // Room for 241 characters and the zero behind them; a text field of 243 may not feed an index.
  char text[242] = {};
};
constexpr IDX_FIELD textTemplate[] = {keyed(textField(0, sizeof(Text)), 1, 0)};

// Few entries fit on a page, and above the leaves, too.
TEST(RecordFile, SplitsPagesOfLongKeys) {
  Random random(2);
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, {}), Status::ok);
  ASSERT_EQ(IDX_SetSecurityLevel(file, 0), Status::ok);
  // Pairs sort by text and then by number, the order expected of index 1 when texts are equal.
  std::set<std::pair<std::string, std::uint32_t>> model;
  for (int i = 0; i < 4000; ++i) {
    // One step in five deletes; the first is step 4, when the model already holds four entries to
    // choose from.
    if (i % 5 == 4) {
      const auto entry = std::next(model.begin(), random() % model.size());
      file.currentRecord = entry->second;
      ASSERT_EQ(IDX_Delete(file, textTemplate), Status::ok);
      model.erase(entry);
      continue;
    }
    // At most 3 + 238 = 241 characters, which leaves the last byte of the zeroed record as
    // terminator. The second half adds short texts, at most 13 characters, among the long ones.
    const std::string text = someText(random, 1, 3) + someText(random, 0, i < 2000 ? 238 : 10);
    Text record;
    text.copy(record.text, text.size());
    ASSERT_EQ(IDX_Insert(file, textTemplate, &record), Status::ok);
    model.emplace(text, file.currentRecord);
  }
  IDX_MOVE move = IDX_MOVE::first;
  for (const auto& [text, number] : model) {
    ASSERT_EQ(IDX_Step(file, 1, move), Status::ok);
    move = IDX_MOVE::next;
    ASSERT_EQ(file.currentRecord, number);
    ASSERT_EQ(IDX_SetPosition(file, 1, text.c_str(), number), Status::ok);
  }
  ASSERT_EQ(IDX_Step(file, 1, move), Status::notFound);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  EXPECT_EQ(structureFault(path, {}), "");
}

// ---- Numbers

std::uint32_t addItem(IDX_FILE& file, std::uint32_t preset = IDX_NONE) {
  // Names differ across the whole process, because index 1 refuses a second item of the same name.
  // IDX_NONE leaves the choice of the number to the engine.
  static int count = 0;
  file.presetRecord = preset;
  EXPECT_EQ(insert(file, {"item " + std::to_string(++count), 1, 2, "", ""}), Status::ok);
  return file.currentRecord;
}

void eraseItem(IDX_FILE& file, std::uint32_t number) {
  file.currentRecord = number;
  EXPECT_EQ(erase(file), Status::ok);
}

// Who adds many records reserves their numbers before, one by one.
TEST(RecordNumbers, AreHandedOutWithoutWaitingForTheDisk) {
  // Counts the calls about to be made that are not reads; the empty verdict lets them go on.
  struct Writes : test::ScopedHook {
    Verdict before(const platform::FileEvent& event) override {
      count += event.call != platform::FileCall::read ? 1 : 0;
      return {};
    }
    int count = 0;
  };
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys), Status::ok);
  std::uint32_t number = 0;
  {
    // The hook ends with this block, so calls made by closing the file don't count.
    const Writes writes;
    for (std::uint32_t expected = 1; expected <= 5; ++expected) {
      ASSERT_EQ(IDX_NextSerial(file, number), Status::ok);
      EXPECT_EQ(number, expected);
    }
    EXPECT_EQ(writes.count, 0);
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  // Reserving 1 to 5 wrote nothing at the time, yet it has outlasted the closing: the next number
  // is 6.
  EXPECT_EQ(addItem(file), 6U);
}

// What older programs and presets have left must not keep anybody from adding records.
TEST(RecordNumbers, NeverNameAnotherRecord) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys), Status::ok);
  for (std::uint32_t number = 1; number <= 5; ++number) {
    ASSERT_EQ(addItem(file), number);
  }
  // Leaves 2 and 4 freed and 6 as the next serial. The numbers expected below follow from this,
  // step by step.
  eraseItem(file, 4);
  eraseItem(file, 2);
  EXPECT_EQ(addItem(file, 4), 4U);  // does not stay among the freed ones
  EXPECT_EQ(addItem(file, 7), 7U);  // is passed over later
  EXPECT_EQ(addItem(file), 2U);
  std::uint32_t reserved = 0;
  ASSERT_EQ(IDX_NextSerial(file, reserved), Status::ok);
  EXPECT_EQ(reserved, 6U);
  // 7 would be next but was taken by a preset, so the engine goes on to 8.
  EXPECT_EQ(addItem(file), 8U);
  // A freed number ahead of the next one.
  EXPECT_EQ(addItem(file, 10), 10U);
  eraseItem(file, 10);
  // 9 is the serial; 10 is freed, not new, so the second call passes it over and gives 11. An
  // ordinary insert then takes the freed 10.
  ASSERT_EQ(IDX_NextSerial(file, reserved), Status::ok);
  EXPECT_EQ(reserved, 9U);
  ASSERT_EQ(IDX_NextSerial(file, reserved), Status::ok);
  EXPECT_EQ(reserved, 11U);
  EXPECT_EQ(addItem(file), 10U);
  // Set back to 1, the serial passes over records 1 to 5. 6 and 9 were reserved but no record has
  // them, so they come next, with 7 and 8 passed over.
  ASSERT_EQ(IDX_SetNextSerial(file, 1), Status::ok);
  EXPECT_EQ(addItem(file), 6U);
  EXPECT_EQ(addItem(file), 9U);
  ASSERT_EQ(IDX_Close(file), Status::ok);

  // Freed numbers are counted, but there are none.
  Bytes bytes = test::getFile(path);
  // Records 1 to 10 exist by now. The count of freed numbers says 3 without an entry to go with
  // it; the insert must fall back on the serial, 11, and the count must end at 0.
  bytes[64] = 3;
  test::putFile(path, bytes);
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  EXPECT_EQ(addItem(file), 11U);
  std::uint32_t next = 0;
  std::uint32_t freed = 9;
  ASSERT_EQ(IDX_GetNumbers(file, next, freed), Status::ok);
  EXPECT_EQ(next, 12U);
  EXPECT_EQ(freed, 0U);
}

TEST(RecordNumbers, OfAFailedInsertAreFreeAgain) {
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, freshPath(), 'E', 1, itemKeys), Status::ok);
  ASSERT_EQ(insert(file, {"same", 1, 1, "", ""}), Status::ok);
  eraseItem(file, addItem(file));
  EXPECT_EQ(insert(file, {"same", 2, 2, "", ""}), Status::duplicate);
  file.presetRecord = 2;
  EXPECT_EQ(insert(file, {"same", 2, 2, "", ""}), Status::duplicate);
  // A preset holds for one insert, even one that fails.
  EXPECT_EQ(file.presetRecord, IDX_NONE);
  file.presetRecord = 1;
  EXPECT_EQ(insert(file, {"other", 2, 2, "", ""}), Status::recordExists);
  std::string fault;
  const State state = readAll(file, fault);
  EXPECT_EQ(fault, "");
  // 2 was drawn and given back twice; it must be listed as freed and still be handed out below.
  EXPECT_EQ(state.freed, std::set<std::uint32_t>{2});
  EXPECT_EQ(state.records.size(), 1U);
  EXPECT_EQ(addItem(file), 2U);
}

// ---- Locks of records

TEST(RecordLocks, KeepOthersAway) {
  const std::string path = freshPath();
  // Two handles in one process count as two users of the file, which lets one test play both
  // sides.
  IDX_FILE ours;
  ASSERT_EQ(IDX_Create(ours, path, 'S', 1, itemKeys), Status::ok);
  const std::uint32_t first = addItem(ours);
  const std::uint32_t second = addItem(ours);
  IDX_FILE others;
  ASSERT_EQ(IDX_Open(others, path, 'S', 2, itemKeys), Status::ok);
  const Item changed{"changed", 1, 1, "", ""};

  others.currentRecord = ours.currentRecord = first;
  EXPECT_EQ(rewrite(ours, changed), Status::lockRequired);
  EXPECT_EQ(erase(ours), Status::lockRequired);
  EXPECT_EQ(IDX_RecordLockState(ours), Status::notLocked);
  ASSERT_EQ(IDX_LockRecord(ours), Status::ok);
  // A second lock of the same record succeeds but isn't counted: the one unlock below frees it.
  ASSERT_EQ(IDX_LockRecord(ours), Status::ok);
  EXPECT_EQ(IDX_RecordLockState(ours), Status::lockedByUs);
  EXPECT_EQ(IDX_RecordLockState(others), Status::lockedByOther);
  EXPECT_EQ(IDX_LockRecord(others), Status::lockedByOther);
  EXPECT_EQ(IDX_UnlockRecord(others), Status::lockedByOther);
  // This lifts the need for a lock of one's own, not the respect for another's.
  others.lockNotRequired = true;
  EXPECT_EQ(rewrite(others, changed), Status::lockedByOther);
  Item found;
  EXPECT_EQ(read(others, found), Status::ok);
  EXPECT_EQ(rewrite(ours, changed), Status::ok);
  EXPECT_EQ(read(ours, found), Status::ok);
  EXPECT_EQ(IDX_RecordLockState(ours), Status::lockedByUs) << "reading it keeps the lock";
  ASSERT_EQ(IDX_UnlockRecord(ours), Status::ok);
  EXPECT_EQ(IDX_LockRecord(others), Status::ok);
  ASSERT_EQ(IDX_UnlockRecord(others), Status::ok);

  // Reading or locking another record, moving on, and deleting it release a lock.
  const auto isFree = [&] {
    others.currentRecord = first;
    return IDX_RecordLockState(others) == Status::notLocked;
  };
  // Sets the lock anew for each case below, since the one before has just released it.
  const auto lockFirst = [&] {
    ours.currentRecord = first;
    ASSERT_EQ(IDX_LockRecord(ours), Status::ok);
    EXPECT_FALSE(isFree());
  };
  lockFirst();
  ours.currentRecord = second;
  EXPECT_EQ(read(ours, found), Status::ok);
  EXPECT_TRUE(isFree());
  lockFirst();
  ours.currentRecord = second;
  EXPECT_EQ(IDX_LockRecord(ours), Status::ok);
  EXPECT_TRUE(isFree());
  lockFirst();
  EXPECT_EQ(IDX_Step(ours, IDX_RECORDS, IDX_MOVE::next), Status::ok);
  EXPECT_TRUE(isFree());
  lockFirst();
  EXPECT_EQ(erase(ours), Status::ok);
  // Index 20 lists the locked records; deleting a record must take its entry there with it.
  EXPECT_EQ(IDX_Step(ours, 20, IDX_MOVE::first), Status::notFound);

  // So does closing. What a dead process has locked is free, too.
  ours.currentRecord = second;
  ASSERT_EQ(IDX_LockRecord(ours), Status::ok);
  // Keeps the bytes while the lock is set. Written back after both handles are closed, they make a
  // file as a process leaves it that died holding the lock.
  const Bytes left = test::getFile(path);
  ASSERT_EQ(IDX_Close(ours), Status::ok);
  others.currentRecord = second;
  EXPECT_EQ(IDX_RecordLockState(others), Status::notLocked);
  ASSERT_EQ(IDX_Close(others), Status::ok);
  test::putFile(path, left);
  IDX_FILE reader;
  ASSERT_EQ(IDX_Open(reader, path, 'S', 1, itemKeys), Status::ok);
  reader.currentRecord = second;
  // The mark is still in the bytes, but its owner is gone, so it doesn't count and another user
  // can take the lock.
  EXPECT_EQ(IDX_RecordLockState(reader), Status::notLocked);
  ASSERT_EQ(IDX_Open(others, path, 'S', 2, itemKeys), Status::ok);
  others.currentRecord = second;
  EXPECT_EQ(IDX_LockRecord(others), Status::ok);
  EXPECT_EQ(IDX_RecordLockState(reader), Status::lockedByOther);
}

TEST(RecordLocks, AreMarksInAFileOfOurOwn) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys), Status::ok);
  EXPECT_EQ(IDX_LockRecord(file), Status::noCurrentRecord);
  addItem(file);
  EXPECT_EQ(IDX_RecordLockState(file), Status::notLocked);
  ASSERT_EQ(IDX_LockRecord(file), Status::ok);
  EXPECT_EQ(IDX_RecordLockState(file), Status::lockedByUs);
  // In mode 'E' nobody else can have the file open, so the lock isn't entered in index 20: the
  // step finds nothing although the record is locked.
  EXPECT_EQ(IDX_Step(file, 20, IDX_MOVE::first), Status::notFound);
  file.currentRecord = 1;
  ASSERT_EQ(IDX_UnlockRecord(file), Status::ok);
  EXPECT_EQ(IDX_RecordLockState(file), Status::notLocked);
}

// ---- Modes

TEST(Modes, SayWhoMayOpenAFile) {
  const std::string path = freshPath();
  // Answers the mode the file got, or 0 if opening was refused; a refusal with another status
  // fails the test. The handle is local, so each try ends with the call.
  const auto opens = [&](char mode, int access) {
    IDX_FILE file;
    const Status status = IDX_Open(file, path, mode, access, itemKeys);
    EXPECT_TRUE(status == Status::ok || status == Status::openFailed);
    return file.mode();
  };
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys), Status::ok);
  EXPECT_EQ(opens('S', 1), 0);
  ASSERT_EQ(IDX_Open(file, path, 'S', 2, itemKeys), Status::ok);
  EXPECT_EQ(opens('S', 2), 'S');
  EXPECT_EQ(opens('D', 2), 0);
  EXPECT_EQ(opens('E', 1), 0);
  // Beside a user in mode 'D', mode 'S' is granted with access 1 and refused with access 2.
  ASSERT_EQ(IDX_Open(file, path, 'D', 2, itemKeys), Status::ok);
  EXPECT_EQ(opens('S', 1), 'S');
  EXPECT_EQ(opens('S', 2), 0);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  EXPECT_EQ(opens('D', 1), 'E');
}

// Other programs see each other by the same bytes.
TEST(Modes, LockBytesOfTheHead) {
  const std::string path = freshPath();
  IDX_FILE writer;
  IDX_FILE reader;
  ASSERT_EQ(IDX_Create(writer, path, 'S', 1, itemKeys), Status::ok);
  ASSERT_EQ(IDX_Open(reader, path, 'S', 1, itemKeys), Status::ok);
  // A third opening of the file, outside the engine, sees the locks of both handles as those of
  // others.
  platform::File file;
  ASSERT_EQ(file.open(path, platform::Access::readWrite, platform::Share::readWrite),
            platform::FileError::none);
  const auto locked = [&] {
    std::vector<int> bytes;
    for (int byte = 497; byte < 1024; ++byte) {
      if (file.isLockedByOther(static_cast<std::uint64_t>(byte))) {
        bytes.push_back(byte);
      }
    }
    return bytes;
  };
  EXPECT_EQ(locked(), (std::vector{497, 498}));  // the user slots
  {
    const IDX_READBRACKET reading(writer);
    const IDX_READBRACKET alsoReading(reader);
    // A reader locks the byte 161 behind its user slot: 497 + 161 = 658 and 498 + 161 = 659.
    EXPECT_EQ(locked(), (std::vector{497, 498, 658, 659}));
  }
  {
    const IDX_READBRACKET reading(writer);
    {
      const IDX_BRACKET writing(writer);
      // Writing takes the bytes of the 161 possible readers, 658 to 818, and 819 besides. With the
      // two user slots that makes 164.
      EXPECT_EQ(locked().size(), 2U + 161 + 1);
      EXPECT_EQ(locked().back(), 819);
    }
    // The read bracket outside must have its own byte back when the writer is done.
    EXPECT_EQ(locked(), (std::vector{497, 498, 658}));
  }
  // At level 4 who reads may go on until something is written.
  struct Watch : test::ScopedHook {
    explicit Watch(const platform::File& opened) : file(opened) {}
    Verdict before(const platform::FileEvent& event) override {
      // A read may come at any time, but another call is in order when byte 659, the reader's own,
      // is already locked, which means that readers are shut out.
      ++(event.call == platform::FileCall::read || file.isLockedByOther(659) ? allowed : early);
      return {};
    }
    const platform::File& file;
    int allowed = 0;
    int early = 0;
  };
  ASSERT_EQ(IDX_SetSecurityLevel(writer, 4), Status::ok);
  {
    IDX_BRACKET writing(writer);
    addItem(writer);
    // Inside the bracket 819 is locked at once, while 658 to 818 are still free for readers.
    EXPECT_EQ(locked(), (std::vector{497, 498, 819}));
    // Watches keep() alone, since the insert is already done. The counters show that calls were
    // made and that none but reads came before the lock.
    const Watch watch(file);
    EXPECT_EQ(writing.keep(), Status::ok);
    EXPECT_GT(watch.allowed, 0);
    EXPECT_EQ(watch.early, 0);
  }
  ASSERT_EQ(IDX_Close(writer), Status::ok);
  EXPECT_EQ(locked(), std::vector{498});
}

TEST(Modes, HaveRoomFor161Processes) {
  const std::string path = freshPath();
  // One handle for each user slot from 497 to 657; the next one is refused until a slot is given
  // back.
  std::vector<IDX_FILE> files(161);
  ASSERT_EQ(IDX_Create(files[0], path, 'S', 1, itemKeys), Status::ok);
  for (std::size_t i = 1; i < files.size(); ++i) {
    ASSERT_EQ(IDX_Open(files[i], path, 'S', 1 + static_cast<int>(i % 2), itemKeys), Status::ok);
  }
  IDX_FILE last;
  EXPECT_EQ(IDX_Open(last, path, 'S', 2, itemKeys), Status::openFailed);
  ASSERT_EQ(IDX_Close(files[70]), Status::ok);
  EXPECT_EQ(IDX_Open(last, path, 'S', 2, itemKeys), Status::ok);
  addItem(last);
  std::uint32_t count = 0;
  ASSERT_EQ(IDX_GetRecordCount(files[160], count), Status::ok);
  EXPECT_EQ(count, 1U);
}

// ---- Level 4

// A writer that dies leaves the state before, the one after, or a file that nobody opens any more.
TEST(Level4, MarksInterruptedOperations) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'S', 1, itemKeys, itemTrees), Status::ok);
  ASSERT_EQ(IDX_SetSecurityLevel(file, 4), Status::ok);
  const std::string copy = freshPath();
  test::putFile(copy, test::getFile(path));
  IDX_FILE other;
  ASSERT_EQ(IDX_Open(other, copy, 'S', 2, itemKeys), Status::ok);
  ASSERT_EQ(IDX_SetSecurityLevel(other, 4), Status::ok);

  // Starts from the file as it is now; the recorded events are played onto it one by one below.
  test::DiskImage image(path);
  std::string fault;
  const State before = readAll(file, fault);
  std::vector<test::DiskEvent> events;
  {
    const test::TestDisk disk;
    // The insert runs once for real; what it does to the disk is recorded, and the loop below
    // breaks off after each event.
    addItem(file);
    events = disk.events();
  }
  const State after = readAll(file, fault);
  Random random(1);
  int marked = 0;
  const std::string found = freshPath();
  // A file left behind must be refused as interrupted or hold exactly the state before or after
  // the insert. Half an insert, or a fault among the indexes, fails the test.
  const auto check = [&](const Bytes& bytes) {
    test::putFile(found, bytes);
    IDX_FILE next;
    const Status status = IDX_Open(next, found, 'E', 2, itemKeys);
    if (status == Status::interruptedWriter) {
      ++marked;
    } else {
      ASSERT_EQ(status, Status::ok);
      const State state = readAll(next, fault);
      EXPECT_TRUE(state == before || state == after);
      EXPECT_EQ(fault, "");
    }
  };
  // Runs once more than there are events: i = 0 is the untouched file, and the last round has the
  // whole insert.
  for (std::size_t i = 0; i <= events.size(); ++i) {
    SCOPED_TRACE("after " + std::to_string(i) + " of " + std::to_string(events.size()));
    check(image.afterKill());
    // A power cut has many possible outcomes at the same point, so 150 are drawn at random.
    for (int cut = 0; cut < 150; ++cut) {
      check(image.afterPowerCut(random));
    }
    if (i == events.size() / 2) {  // somebody else has it open at level 4
      test::putFile(copy, image.afterKill());
      // The copy changes beneath a handle that opened it earlier, so the mark must be noticed at
      // the insert and not just on opening.
      EXPECT_EQ(insert(other, {"another", 1, 1, "", ""}), Status::interruptedWriter);
    }
    if (i < events.size()) {
      image.apply(events[i]);
    }
  }
  // Without a marked file the branch above would have gone untested.
  EXPECT_GT(marked, 0);
  check(image.afterKill());
  EXPECT_EQ(readAll(file, fault), after);
}

// ---- Brackets

TEST(Brackets, EndWithTheFile) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'S', 1, itemKeys), Status::ok);
  {
    const IDX_READBRACKET reading(file);
    IDX_BRACKET bracket(file);
    addItem(file);
    ASSERT_EQ(IDX_Close(file), Status::ok);
    ASSERT_EQ(IDX_Open(file, path, 'S', 2, itemKeys), Status::ok);
    // The bracket belonged to the file as it was opened before; keep() must not take the new
    // opening for it.
    EXPECT_EQ(bracket.keep(), Status::notOpen);
  }
  // Number 1 shows that the item added in the bracket is gone along with its number.
  EXPECT_EQ(addItem(file), 1U);
  IDX_FILE other;
  ASSERT_EQ(IDX_Open(other, path, 'S', 2, itemKeys), Status::ok);
  EXPECT_EQ(addItem(other), 2U);
}

// A call that fails inside takes back its own changes, and the outer bracket all of them.
TEST(Brackets, TakeBackWhatTheyHold) {
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, freshPath(), 'S', 1, itemKeys), Status::ok);
  ASSERT_EQ(insert(file, {"first", 1, 1, "", ""}), Status::ok);
  std::string fault;
  const State before = readAll(file, fault);
  {
    IDX_BRACKET outer(file);
    // 5000 characters of data spread the record over several pieces, so more than the first one
    // has to be taken back.
    ASSERT_EQ(insert(file, {"second", 1, 1, "", std::string(5000, 'x')}), Status::ok);
    const State second = readAll(file, fault);
    EXPECT_EQ(insert(file, {"first", 1, 1, "", ""}), Status::duplicate);
    {
      const IDX_BRACKET inner(file);
      ASSERT_EQ(insert(file, {"third", 1, 1, "", std::string(5000, 'x')}), Status::ok);
      file.currentRecord = 1;
      ASSERT_EQ(IDX_LockRecord(file), Status::ok);
      ASSERT_EQ(erase(file), Status::ok);
    }
    // Neither the refused insert nor the inner bracket, which was left without keep(), may have
    // changed anything; the second item stays.
    EXPECT_EQ(readAll(file, fault), second);
  }
  // The outer bracket wasn't kept either, so the second item is gone as well.
  EXPECT_EQ(readAll(file, fault), before);
  EXPECT_EQ(fault, "");
}

// ---- Copies

TEST(CopyFile, IsDenseAndHasNoFreedNumbers) {
  const std::string path = freshPath();
  IDX_FILE source;
  IDX_FILE copy;
  std::string fault;
  ASSERT_EQ(IDX_Create(source, path, 'E', 1, itemKeys), Status::ok);
  ASSERT_EQ(IDX_SetSecurityLevel(source, 0), Status::ok);
  Random random(4);
  State state;
  for (int i = 0; i < 100; ++i) {
    ASSERT_EQ(apply(source, addTo(state, someItem(random, i % 10 != 0 ? 100 : 20'000))),
              Status::ok);
  }
  for (std::uint32_t number = 40; number < 60; ++number) {
    eraseItem(source, number);
    // The numbers aren't entered as freed in the model, because the copy is to have none.
    state.records.erase(number);
  }
  ASSERT_EQ(IDX_SetCustomHeader(source, "custom", 6), Status::ok);
  state.custom = "custom";

  testing::internal::CaptureStdout();
  ASSERT_EQ(IDX_Create(copy, path + "copy", 'E', 1, itemKeys), Status::ok);
  ASSERT_EQ(IDX_CopyFile(source, copy), Status::ok);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
  EXPECT_EQ(state.serial, 101U);
  EXPECT_EQ(readAll(copy, fault), state);
  EXPECT_EQ(fault, "");
  std::uint64_t length = 0;
  std::uint64_t sourceLength = 0;
  ASSERT_EQ(IDX_GetFileLength(copy, length), Status::ok);
  ASSERT_EQ(IDX_GetFileLength(source, sourceLength), Status::ok);
  // The copy leaves out the room of the twenty erased records.
  EXPECT_LT(length, sourceLength);

  // The counter of the process goes on.
  testing::internal::CaptureStdout();
  ASSERT_EQ(IDX_Create(copy, path + "second", 'E', 1, itemKeys), Status::ok);
  ASSERT_EQ(IDX_CopyFile(source, copy), Status::ok);
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "WARNING: next record number in output file set to 102\n");
  state.serial = 102;
  EXPECT_EQ(readAll(copy, fault), state);

  // A second copy into the same file finds its entries there.
  testing::internal::CaptureStdout();
  EXPECT_EQ(IDX_CopyFile(source, copy), Status::notFound);
  // 0 is the place where the text is found: the output must begin with it.
  EXPECT_EQ(testing::internal::GetCapturedStdout().find("Error -1 copying record # "), 0U);
}

// ---- Statuses

TEST(Statuses, OfAClosedFile) {
  IDX_FILE file;
  IDX_FILE other;
  IDX_KEY key;
  Text text;
  char buffer[10];
  std::uint32_t number = 0;
  std::size_t length = 0;
  // The handle was never opened. The list makes its calls in the order written, and each must
  // refuse the closed file.
  for (const Status status : {IDX_Close(file),
                              IDX_Flush(file),
                              IDX_SetSecurityLevel(file, 1),
                              IDX_SetIndexAttribute(file, 1, 1),
                              IDX_CopyFile(file, other),
                              IDX_Insert(file, textTemplate, &text),
                              IDX_Read(file, textTemplate, &text),
                              IDX_ReadRecordHeader(file),
                              IDX_Rewrite(file, textTemplate, &text),
                              IDX_Delete(file, textTemplate),
                              IDX_LockRecord(file),
                              IDX_UnlockRecord(file),
                              IDX_RecordLockState(file),
                              IDX_GetField(file, 1, textTemplate, &text, -1, key),
                              IDX_Find(file, 1, "", 0, IDX_COMPARE::equal),
                              IDX_Step(file, 1, IDX_MOVE::next),
                              IDX_SetPosition(file, 1, "", 1),
                              IDX_NextSerial(file, number),
                              IDX_GetNumbers(file, number, number),
                              IDX_SetNextSerial(file, 1),
                              IDX_GetRecordCount(file, number),
                              IDX_SetRecordCount(file, 1),
                              IDX_GetCustomHeader(file, buffer, 10, length),
                              IDX_SetCustomHeader(file, buffer, 10),
                              IDX_BRACKET(file).status(),
                              IDX_READBRACKET(file).status()}) {
    EXPECT_EQ(status, Status::notOpen);
  }
  EXPECT_FALSE(IDX_StandsOnKey(file, 1, ""));
}

TEST(Statuses, OfCreateAndOpen) {
  const std::string path = freshPath();
  IDX_FILE file;
  constexpr IDX_KEYSEG noSegmentType[] = {{24, 0}};
  const auto create = [&](std::vector<IDX_KEYDEF> keys, int variant = 1,
                          std::vector<IDX_INDEXTREE> trees = {}) {
    return IDX_Create(file, path, 'E', variant, keys, trees);
  };
  EXPECT_EQ(create({}, 0), Status::badVariant);
  EXPECT_EQ(create({}, 4), Status::badVariant);
  EXPECT_EQ(create({{16, 0}}), Status::badKeyNumber);
  EXPECT_EQ(create({{1, 24}}), Status::badKeyType);
  // Key type 8 is the compound one and needs segments; without them, or with a segment of type 24,
  // it is refused.
  EXPECT_EQ(create({{1, 8}}), Status::badSegments);
  EXPECT_EQ(create({{1, 8, noSegmentType}}), Status::badSegments);
  EXPECT_EQ(create({}, 1, {{1, 21}}), Status::outOfRange);
  EXPECT_EQ(create({}, 1, {{0, 1}}), Status::outOfRange);
  EXPECT_FALSE(platform::fileExists(path));
  EXPECT_EQ(IDX_Open(file, path, 'S', 2, {}), Status::openFailed);
  EXPECT_EQ(file.systemError(), platform::FileError::notFound);

  ASSERT_EQ(create({{2, 3}}), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  const Bytes good = test::getFile(path);
  EXPECT_EQ(create({}), Status::fileExists);
  EXPECT_EQ(test::getFile(path), good);
  const auto open = [&](std::vector<IDX_KEYDEF> keys) {
    return IDX_Open(file, path, 'E', 2, keys);
  };
  // Callers must name the keys the file was made with: leaving out index 2 or giving it another
  // type is refused.
  EXPECT_EQ(open({}), Status::badKeyType);
  EXPECT_EQ(open({{2, 4}}), Status::badKeyType);
  EXPECT_EQ(open({{16, 0}}), Status::badKeyNumber);
  EXPECT_FALSE(file.isOpen());
  EXPECT_EQ(open({{2, 3}}), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);

  // Writes four bytes into a fresh copy of the good file, so damages don't add up.
  const auto openDamaged = [&](std::size_t offset, std::uint32_t value) {
    Bytes bytes = good;
    std::memcpy(&bytes[offset], &value, 4);
    test::putFile(path, bytes);
    return open({{2, 3}});
  };
  EXPECT_EQ(openDamaged(56, 50), Status::notARecordFile);
  EXPECT_EQ(openDamaged(1010, 13'245), Status::interruptedWriter);
  // The damaged root is not judged on opening; the first step on the index meets it. As a signed
  // number 0x80000000 is negative.
  EXPECT_EQ(openDamaged(12, 0x80000000), Status::ok);  // the root of tree 0
  EXPECT_EQ(IDX_Step(file, 1, IDX_MOVE::first), Status::negativePage);
  EXPECT_EQ(openDamaged(12, 1), Status::ok);
  EXPECT_EQ(IDX_Step(file, 1, IDX_MOVE::first), Status::freshPage);
  std::string data(2'000, 'x');
  // Holds a length at 0 and a pointer at 8, where alignment puts it on a 64-bit platform; the
  // template below relies on that.
  const std::pair<std::uint16_t, char*> large{2'000, data.data()};
  constexpr IDX_FIELD largeTemplate[] = {partField(0, 8)};
  EXPECT_EQ(openDamaged(60, 5), Status::ok);  // the first free page, beyond the used ones
  EXPECT_EQ(IDX_Insert(file, largeTemplate, &large), Status::pageOutOfOrder);
  // One more than the 243 a custom block may have; it is read as empty.
  EXPECT_EQ(openDamaged(72, 244), Status::ok);  // length of the custom block
  std::size_t length = 1;
  EXPECT_EQ(IDX_GetCustomHeader(file, nullptr, 0, length), Status::ok);
  EXPECT_EQ(length, 0U);
  EXPECT_EQ(IDX_Insert(file, largeTemplate, &large), Status::ok);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  Bytes broken = test::getFile(path);
  // Page 0 begins at 1024, behind the head. The byte changed is 1024 + 18 + 251 + 2 = 1295.
  broken[1024 + 18 + 251 + 2] = 5;  // the second piece of the record
  test::putFile(path, broken);
  EXPECT_EQ(open({{2, 3}}), Status::ok);
  file.currentRecord = 1;
  std::pair<std::uint16_t, char*> found{};
  EXPECT_EQ(IDX_Read(file, largeTemplate, &found), Status::brokenPieces);
  EXPECT_EQ(openDamaged(1024 + 14, 200), Status::ok);  // entries of page 0
  EXPECT_EQ(IDX_Step(file, 1, IDX_MOVE::first), Status::badPage);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  // Cuts the file inside page 0, which begins at 1024: the head is whole, so opening works and the
  // step finds too little.
  test::putFile(path, Bytes(good.begin(), good.begin() + 1500));
  EXPECT_EQ(open({{2, 3}}), Status::ok);
  EXPECT_EQ(IDX_Step(file, 1, IDX_MOVE::first), Status::shortRead);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  // 400 bytes are less than the head, so opening itself refuses the file.
  test::putFile(path, Bytes(400));
  EXPECT_EQ(open({{2, 3}}), Status::notARecordFile);
}

TEST(Statuses, OfRecordsAndKeys) {
  const std::string path = freshPath();
  IDX_FILE file;
  constexpr IDX_KEYDEF keys[] = {{2, 3}, {3, 12}};
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, keys), Status::ok);
  Text text{"some"};
  std::string part(40'000, 'x');
  struct Large {
    std::uint16_t length;
    char* part;
  } large{31'000, part.data()};
  constexpr IDX_FIELD largeTemplate[] = {partField(0, offsetof(Large, part))};
  constexpr IDX_FIELD otherTemplate[] = {plainField('I', 0)};

  EXPECT_EQ(IDX_Read(file, textTemplate, &text), Status::noCurrentRecord);
  EXPECT_EQ(IDX_ReadRecordHeader(file), Status::noCurrentRecord);
  EXPECT_EQ(IDX_Rewrite(file, textTemplate, &text), Status::noCurrentRecord);
  EXPECT_EQ(IDX_Delete(file, textTemplate), Status::noCurrentRecord);
  // No record has this number. Reading says notFound, while changing and deleting say
  // recordMissing.
  file.currentRecord = 5;
  EXPECT_EQ(IDX_Read(file, textTemplate, &text), Status::notFound);
  EXPECT_EQ(IDX_Rewrite(file, textTemplate, &text), Status::recordMissing);
  EXPECT_EQ(IDX_Delete(file, textTemplate), Status::recordMissing);

  // The longest record has 128 pieces.
  const auto insertLarge = [&](std::size_t image) {
    // image is the size of the record as stored, 11 bytes more than the part. 31'244 leaves a part
    // of 31'233, the length a text field below is refused for, too.
    large.length = static_cast<std::uint16_t>(image - 11);
    return IDX_Insert(file, largeTemplate, &large);
  };
  EXPECT_EQ(insertLarge(IDX_RECORD_CAPACITY + 1), Status::outOfRange);
  EXPECT_EQ(insertLarge(31'200), Status::bufferTooSmall);
  EXPECT_EQ(insertLarge(31'244), Status::badFieldLength);
  EXPECT_EQ(insertLarge(IDX_RECORD_CAPACITY), Status::ok);
  EXPECT_EQ(file.currentRecord, 1U);
  EXPECT_EQ(IDX_Read(file, otherTemplate, &text), Status::otherTemplate);
  // On reading, length says how much room there is; the part stored is longer than 31'000.
  large.length = 31'000;
  EXPECT_EQ(IDX_Read(file, largeTemplate, &large), Status::damagedRecord) << "no room for it";

  // Templates of one field and what inserting with them answers. The order counts: the last two
  // rows feed index 3 alike, and the second finds an entry to be compared with.
  struct {
    IDX_FIELD field;
    Status status;
  } const fields[] = {
      {plainField('Q', 0), Status::badFieldType},
      {{.type = 'C' | IDX_FIELD::notStored}, Status::badFieldType},
      {keyed(plainField('I', 0), 2, 4), Status::keyTypeDiffers},
      {keyed(plainField('I', 0), 2, 3, 'X'), Status::badKeyMode},
      {keyed(plainField('I', 0), 16, 3), Status::badKeyNumber},
      {textField(0, 31'233), Status::badFieldLength},
      {keyed(textField(0, 243), 1, 0), Status::badFieldLength},
      {textField(0, 4), Status::textTooLong},
      {keyed(textField(0, 5), 1, 'S'), Status::ok},
      {keyed(plainField('I', 0), 3, 12), Status::ok},  // nothing to compare it with
      {keyed(plainField('I', 0), 3, 12), Status::formless},
  };
  for (const auto& [field, status] : fields) {
    // formless leaves the record in the file though its key could not be compared, so the count
    // goes up as it does for ok. In the rows above "some" needs 5 bytes with its zero, which is
    // why 4 is refused and 5 isn't.
    const bool isWritten = status == Status::ok || status == Status::formless;
    std::uint32_t before = 0;
    std::uint32_t after = 0;
    ASSERT_EQ(IDX_GetRecordCount(file, before), Status::ok);
    EXPECT_EQ(IDX_Insert(file, {&field, 1}, &text), status);
    ASSERT_EQ(IDX_GetRecordCount(file, after), Status::ok);
    EXPECT_EQ(after, before + (isWritten ? 1 : 0));
  }

  IDX_KEY key;
  // The template feeds index 1 and not 2, and has one field, number 0; asking for another gives
  // noField.
  EXPECT_EQ(IDX_GetField(file, 2, textTemplate, &text, -1, key), Status::noField);
  EXPECT_EQ(IDX_GetField(file, 0, textTemplate, &text, 1, key), Status::noField);
  large.part = nullptr;
  EXPECT_EQ(IDX_GetField(file, 0, largeTemplate, &large, 0, key), Status::noField);
  const std::int32_t number = 1;
  // Index 2 was made for type 3, so type 4 is refused. With the right type the search runs, but no
  // insert has fed the index.
  EXPECT_EQ(IDX_Find(file, 2, &number, 4, IDX_COMPARE::equal), Status::keyTypeDiffers);
  EXPECT_EQ(IDX_Find(file, 2, &number, 3, IDX_COMPARE::equal), Status::notFound);
  EXPECT_EQ(IDX_Find(file, 1, part.data(), 0, IDX_COMPARE::equal), Status::textTooLong);
  EXPECT_EQ(IDX_Find(file, 21, "", 0, IDX_COMPARE::equal), Status::outOfRange);
  EXPECT_EQ(IDX_Find(file, 1, "", 0, IDX_COMPARE{6}), Status::outOfRange);
  EXPECT_EQ(IDX_Step(file, 0, IDX_MOVE::next), Status::outOfRange);
  EXPECT_EQ(IDX_Step(file, 1, IDX_MOVE{0}), Status::outOfRange);
  EXPECT_EQ(IDX_SetIndexAttribute(file, 1, 21), Status::outOfRange);
  EXPECT_EQ(IDX_SetSecurityLevel(file, 5), Status::notFound);

  // From here on calls that would change the file are refused, locks and brackets among them,
  // although this handle has created and changed it.
  file.forbidChanges();
  file.currentRecord = 1;
  std::uint32_t serial = 0;
  for (const Status status :
       {IDX_Insert(file, textTemplate, &text), IDX_Rewrite(file, textTemplate, &text),
        IDX_Delete(file, textTemplate), IDX_LockRecord(file), IDX_UnlockRecord(file),
        IDX_NextSerial(file, serial), IDX_SetNextSerial(file, 1), IDX_SetRecordCount(file, 1),
        IDX_SetCustomHeader(file, "", 0), IDX_BRACKET(file).status()}) {
    EXPECT_EQ(status, Status::readOnly);
  }
}

// A text read into less room is cut; a key that gets too long refuses the record.
TEST(RecordFile, TextsKeepWithinTheirFields) {
  struct Texts {
    char first[200] = {};
    char second[200] = {};
  } texts;
  // static, because the constexpr key definitions refer to this array and need a lasting address.
  static constexpr IDX_KEYSEG segments[] = {{0, 0}, {0, 1}};
  constexpr IDX_KEYDEF keys[] = {{1, 8, segments}};
  constexpr IDX_FIELD fields[] = {textField(0, 200), textField(200, 200), compoundField(1)};
  constexpr IDX_FIELD shorter[] = {textField(0, 10), textField(200, 200), compoundField(1)};
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, freshPath(), 'E', 1, keys), Status::ok);
  // The compound key joins both texts. 12 + 199 characters fit; 50 + 199 below are too many.
  std::memset(texts.first, 'a', 12);
  std::memset(texts.second, 'b', 199);
  file.recordType = 77;
  ASSERT_EQ(IDX_Insert(file, fields, &texts), Status::ok);
  std::memset(texts.first, 'a', 50);
  EXPECT_EQ(IDX_Insert(file, fields, &texts), Status::textTooLong);
  EXPECT_EQ(IDX_Rewrite(file, fields, &texts), Status::textTooLong);
  file.recordType = 0;
  // 77 coming back shows that the current record is still the one inserted first.
  ASSERT_EQ(IDX_ReadRecordHeader(file), Status::ok);
  EXPECT_EQ(file.recordType, 77);
  // The stored text has 12 characters and the field has room for 10, so 9 and the zero arrive.
  // Place 10 still has the 'a' from filling 50 places.
  ASSERT_EQ(IDX_Read(file, shorter, &texts), Status::ok);
  EXPECT_STREQ(texts.first, "aaaaaaaaa");
  EXPECT_EQ(texts.first[10], 'a') << "behind the field";
}

TEST(Statuses, OfTheCustomBlockAndTheCache) {
  const std::string path = freshPath();
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'S', 1, itemKeys), Status::ok);
  const std::string block(244, 'b');
  EXPECT_EQ(IDX_SetCustomHeader(file, block.data(), 244), Status::outOfRange);
  IDX_FILE other;
  ASSERT_EQ(IDX_Open(other, path, 'S', 2, itemKeys), Status::ok);
  ASSERT_EQ(IDX_SetCustomHeader(other, block.data(), 20), Status::ok);
  // Ten dashes show how far the answer is written: five bytes without a terminator, while length
  // tells the full 20.
  char found[11] = "----------";
  std::size_t length = 0;
  EXPECT_EQ(IDX_GetCustomHeader(file, found, 5, length), Status::bufferTooSmall);
  EXPECT_EQ(length, 20U);
  EXPECT_STREQ(found, "bbbbb-----");

  addItem(file);
  EXPECT_EQ(IDX_SetCacheSize(10), Status::notFound) << "pages are in use";
  // These settings outlive the handles, so they are reset before going on and at the end; other
  // tests in the process would meet them otherwise.
  IDX_SetCacheSettings(0);
  ASSERT_EQ(IDX_Open(other, path, 'S', 2, itemKeys), Status::pageFailed);
  IDX_ResetCacheSettings();
  ASSERT_EQ(IDX_Close(file), Status::ok);
  EXPECT_EQ(IDX_SetCacheSize(10), Status::ok);
  EXPECT_EQ(IDX_GetCacheSettings(), 10U);
  IDX_ResetCacheSettings();
}

}  // namespace
}  // namespace surveyjob::engine
