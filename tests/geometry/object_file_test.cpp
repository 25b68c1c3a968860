// The object file: what is stored is found again, whatever happens to the process, the disk or the
// bytes.
#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "platform/file.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::test {
namespace {

using GMP::DataFileC;
using GMP::DataObjectC;
using GMP::RefCountPtrC;
using Objects = std::map<std::uint32_t, std::string>;

/// Objects hold their file, so it must not stand on the stack.
struct File {
  RefCountPtrC<DataFileC> pointer{new DataFileC};
  // Constant itself, but gives a file that can be changed, so the tests can declare each File as
  // const.
  DataFileC* operator->() const { return pointer.get(); }
  operator DataFileC&() const { return *pointer; }
};

std::string pathOf(const std::string& name) {
  return testDirectory() + name;
}

// Bytes of all values, zeros included, so anything that treated the text as a C string would cut
// it short. A fixed seed gives the same texts in each run.
std::string textOf(Random& random, std::size_t size) {
  std::string text(size, '\0');
  for (char& byte : text) {
    byte = static_cast<char>(random());
  }
  return text;
}

/// Stores the text in a new object (id 0) or another one; gives its id, 0 after a failure.
std::uint32_t store(DataFileC& file, std::uint32_t id, const std::string& text) {
  DataObjectC object;
  if (id != 0 && file.GetObjectByID(id, object) != 0) {
    return 0;
  }
  // The steps stop at the first failure. As 0 is the answer to a failure, it can never be the
  // number of an object.
  const bool stored = object.SetDataFile(&file) == 0 &&
                      object.Write(text.data(), static_cast<std::uint32_t>(text.size())) == 0 &&
                      object.Store() == 0;
  return stored ? object.GetID() : 0;
}

// False means that the object is not there or cannot be read; a wrong text is for the caller to
// notice.
bool read(DataFileC& file, std::uint32_t id, std::string& text) {
  DataObjectC object;
  if (file.GetObjectByID(id, object) != 0) {
    return false;
  }
  text.resize(object.GetSize());
  return object.Read(text.data(), object.GetSize()) == 0;
}

bool remove(DataFileC& file, std::uint32_t id) {
  DataObjectC object;
  return file.GetObjectByID(id, object) == 0 && object.Delete() == 0;
}

// Compares inside ASSERT_TRUE so that a failure prints the number and not thousands of random
// bytes. A failure only ends this function; callers that must stop wrap the call.
void expectObjects(DataFileC& file, const Objects& objects) {
  for (const auto& [id, text] : objects) {
    std::string found;
    ASSERT_TRUE(read(file, id, found)) << id;
    ASSERT_TRUE(found == text) << id;
  }
}

/// One random change, made to the file and to what is expected of it.
bool change(DataFileC& file, Objects& objects, Random& random) {
  // Short, middle and long texts up to 15360 bytes, the longest that an object takes.
  static constexpr std::size_t sizes[] = {9, 48, 49, 300, 600, 2000, 5000, 15360};
  const std::string text = textOf(random, sizes[random() % std::size(sizes)]);
  // 0 adds, 1 replaces, 2 removes. With fewer than four objects it always adds, so the random
  // choices below never divide by a size of zero.
  const auto action = objects.size() < 4 ? 0 : random() % 3;
  auto object = objects.begin();
  std::advance(object, action == 0 ? 0 : random() % objects.size());
  const std::uint32_t id = action == 0 ? 0 : object->first;
  // Here and below, the expected objects change only after the file reported success. After a
  // failure they are as before, which the test with the failing disk builds on.
  if (action == 2) {
    if (!remove(file, id)) {
      return false;
    }
    objects.erase(id);
    return true;
  }
  const std::uint32_t stored = store(file, id, text);
  if (stored == 0) {
    return false;
  }
  // A replaced object keeps its number, and a new one must not get a number in use.
  EXPECT_TRUE(id != 0 ? stored == id : !objects.contains(stored)) << stored;
  objects[stored] = text;
  return true;
}

TEST(ObjectFile, KeepsObjectsOfAllSizes) {
  const std::string path = pathOf("sizes");
  const File file;
  EXPECT_LT(file->Open(path.c_str()), 0);
  ASSERT_EQ(file->Create(path.c_str()), 0);
  EXPECT_EQ(file->Open(path.c_str()), 0);
  EXPECT_EQ(file->Open(nullptr), 0);
  Random random(1);
  Objects objects;
  // Besides the empty text, one byte and the longest, these are pairs on either side of a border,
  // such as 48 and 49.
  for (const std::size_t size : {0, 1, 48, 49, 112, 113, 4080, 4081, 15360}) {
    const std::string text = textOf(random, size);
    objects[store(file, 0, text)] = text;
  }
  // The map is sorted by number, so nine entries mean nine different numbers.
  EXPECT_EQ(objects.size(), 9u);
  EXPECT_EQ(store(file, 0, std::string(15361, 'x')), 0u);
  // The mark has to outlive closing: the second file object looks for it after opening.
  EXPECT_EQ(file->SetMark(true), 0);

  const File second;
  EXPECT_LT(second->Create(path.c_str()), 0);
  EXPECT_LT(second->Open(path.c_str()), 0) << "somebody has it open";
  EXPECT_EQ(file->Close(), 0);
  EXPECT_LT(file->Open(nullptr), 0) << "closed for everybody";
  DataObjectC object;
  EXPECT_LT(file->GetObjectByID(objects.begin()->first, object), 0);
  ASSERT_EQ(second->Open(path.c_str()), 0);
  EXPECT_TRUE(second->IsMarked());
  EXPECT_EQ(second->SetMark(false), 0);
  expectObjects(second, objects);

  // Numbers that are no objects.
  for (const std::uint32_t id : {0u, objects.begin()->first + 1000, 0xFFFFFFFFu}) {
    EXPECT_LT(second->GetObjectByID(id, object), 0) << id;
  }
}

TEST(ObjectFile, UsesRoomAgain) {
  // Stores, resizes and removes 40 objects in each of four rounds. Room that was not used again
  // would make the file grow round by round.
  const std::string path = pathOf("room");
  const File file;
  ASSERT_EQ(file->Create(path.c_str()), 0);
  Random random(2);
  std::uint64_t before = 0, after = 0;
  for (int round = 0; round < 4; ++round) {
    std::vector<std::uint32_t> ids;
    for (int i = 0; i < 40; ++i) {
      // The sizes run against each other: the first object goes from 0 to 15000 bytes, the last
      // from 14820 down to 3300. So some grow and some shrink.
      ids.push_back(store(file, 0, textOf(random, i * 380)));
      ASSERT_NE(ids.back(), 0u);
      // Longer ones move, and keep their number.
      ASSERT_EQ(store(file, ids.back(), textOf(random, 15000 - i * 300)), ids.back());
    }
    for (const std::uint32_t id : ids) {
      ASSERT_TRUE(remove(file, id));
    }
    ASSERT_EQ(platform::fileSize(path, after), platform::FileError::none);
    if (round == 0) {
      before = after;
    }
  }
  // The first round sets the measure, and the three after it may add 16384 bytes at most, all
  // together.
  EXPECT_LE(after, before + 16384);
}

TEST(ObjectFile, KillsAndPowerCutsCostNoObject) {
  const std::string path = pathOf("cuts"), copy = pathOf("cuts-copy");
  const File file;
  ASSERT_EQ(file->Create(path.c_str()), 0);
  ASSERT_EQ(file->SetSecurityLevel(2), 0);
  // Starts from the file as created and is brought forward one recorded event at a time, so it can
  // show the disk at each moment of the run.
  DiskImage image(path);
  Random random(3);
  // After each change, the number of events so far and the objects that must then exist. The first
  // entry is the empty file.
  std::vector<std::pair<std::size_t, Objects>> history{{0, {}}};
  std::vector<DiskEvent> events;
  {
    // Records what reaches the disk. It ends with this block, before the copies are opened and
    // written.
    TestDisk disk;
    Objects objects;
    for (int i = 0; i < 120; ++i) {
      ASSERT_TRUE(change(file, objects, random));
      history.emplace_back(disk.events().size(), objects);
    }
    events = disk.events();
  }
  std::size_t done = 0;
  for (std::size_t event = 0; event <= events.size(); ++event) {
    // Moves on to the last change whose events are all in the image. If changes ended at events 5
    // and 9, then at event 7 the first is done and the second under way.
    while (done + 1 < history.size() && history[done + 1].first <= event) {
      ++done;
    }
    // What the change under way touches may be there or not, but not half.
    const Objects& old = history[done].second;
    // After the last change nothing is under way, and next is the same as old.
    const Objects& next = history[std::min(done + 1, history.size() - 1)].second;
    for (int cut = 0; cut < 5; ++cut) {
      // A kill has one outcome, but what a power cut leaves is a matter of chance, so four are
      // drawn for each moment.
      putFile(copy, cut == 0 ? image.afterKill() : image.afterPowerCut(random));
      const File again;
      ASSERT_EQ(again->Open(copy.c_str()), 0) << event << " " << cut << " " << getFile(copy).size();
      Objects objects = old;
      for (const auto& [id, text] : old) {
        const auto changed = next.find(id);
        // Only objects that the change under way replaces or removes are looked at here. The
        // others are checked with the new ones below.
        if (changed == next.end() || changed->second != text) {
          std::string found;
          if (read(again, id, found)) {
            ASSERT_TRUE(found == text || (changed != next.end() && found == changed->second));
            objects[id] = found;
          } else {
            // An object may be gone only if the change was its removal; one being replaced must
            // still be there, old or new.
            ASSERT_TRUE(changed == next.end()) << "event " << event << ", object " << id;
            objects.erase(id);
          }
        }
      }
      // It goes on, and what comes new takes nobody's place.
      for (const std::size_t size : {20, 100, 200, 400, 1000, 2000, 4000, 8000, 15000}) {
        const std::string text = textOf(random, size);
        const std::uint32_t id = store(again, 0, text);
        // emplace() fails if the number is already taken, so this also finds a new object that was
        // given the number of an old one.
        ASSERT_TRUE(id != 0 && objects.emplace(id, text).second);
      }
      ASSERT_NO_FATAL_FAILURE(expectObjects(again, objects)) << "event " << event << " cut " << cut;
    }
    // The image moves on only after all cuts of this state. The loop runs once more than there are
    // events, to test the finished file too.
    if (event < events.size()) {
      image.apply(events[event]);
    }
  }
}

TEST(ObjectFile, FailingDiskCostsNoObject) {
  const std::string path = pathOf("failing");
  const File file;
  ASSERT_EQ(file->Create(path.c_str()), 0);
  ASSERT_EQ(file->SetSecurityLevel(2), 0);
  Random random(4);
  Objects objects;
  int failures = 0;
  for (int i = 0; i < 400; ++i) {
    TestDisk disk;
    disk.failAt(1 + random() % 6, platform::FileError::diskFull, random() % 100);
    // Works on a copy, so that after a failure the objects from before are at hand for comparison.
    Objects changed = objects;
    if (change(file, changed, random)) {
      objects = changed;
      continue;
    }
    ++failures;
    // The one object that was to change may be the old or the new one, or be gone.
    int others = 0;
    // Compares each object with the file and takes over what is found, so that the next round
    // starts from the true state.
    for (auto object = objects.begin(); object != objects.end();) {
      std::string found;
      const bool isThere = read(file, object->first, found);
      others += !isThere || found != object->second;
      object->second = found;
      object = isThere ? std::next(object) : objects.erase(object);
    }
    ASSERT_LE(others, 1);
  }
  // Makes sure that the disk really failed often enough for the test to mean something.
  EXPECT_GT(failures, 50);
  // Opened anew, so that the last comparison does not rest on what the file object kept in memory.
  ASSERT_EQ(file->Close(), 0);
  ASSERT_EQ(file->Open(path.c_str()), 0);
  expectObjects(file, objects);
}

// The header is all that knows of free room, but no object needs it.
TEST(ObjectFile, ADamagedHeaderCostsNoObject) {
  const std::string path = pathOf("header");
  const File file;
  ASSERT_EQ(file->Create(path.c_str()), 0);
  Random random(3);
  Objects objects;
  for (int round = 0; round < 30; ++round) {
    for (int i = 0; i < 20; ++i) {
      ASSERT_TRUE(change(file, objects, random));
    }
    // The file has to be closed before its bytes are changed from outside, and opened again to
    // read them.
    file->Close();
    Bytes bytes = getFile(path);
    // One of the bytes 5 to 59. Adding 1 always changes it, which writing a random value would
    // not.
    const std::size_t place = 5 + random() % 55;
    bytes[place] = static_cast<char>(bytes[place] + 1);
    putFile(path, bytes);
    ASSERT_EQ(file->Open(path.c_str()), 0);
    EXPECT_TRUE(file->IsMarked());  // it may have been
    ASSERT_NO_FATAL_FAILURE(expectObjects(file, objects));
    // Cleared again, so that the mark seen in the next round comes from the damage and not from
    // this one.
    EXPECT_EQ(file->SetMark(false), 0);
  }
}

// A power cut may keep an object and lose the header that was written before it.
TEST(ObjectFile, AnOldHeaderLeavesTheLastObjectItsWholePlace) {
  const std::string path = pathOf("old-header");
  const File file;
  ASSERT_EQ(file->Create(path.c_str()), 0);
  // The bytes of a file without objects, taken before the first one is stored.
  const Bytes header = getFile(path);
  const std::uint32_t last = store(file, 0, std::string(300, 'a'));
  file->Close();
  Bytes bytes = getFile(path);
  // Puts the old header over the new one and leaves the object behind it as it is, so the header
  // knows nothing of it.
  std::ranges::copy(header, bytes.begin());
  putFile(path, bytes);
  ASSERT_EQ(file->Open(path.c_str()), 0);
  const std::string next(300, 'b'), longer(430, 'c');
  const std::uint32_t id = store(file, 0, next);
  // Growing from 300 to 430 bytes is the test: had the next object been put too close behind this
  // one, the longer text would run into it.
  ASSERT_EQ(store(file, last, longer), last);
  expectObjects(file, {{id, next}, {last, longer}});
}

TEST(ObjectFile, DamageIsNoticed) {
  const std::string path = pathOf("damaged"), copy = pathOf("damaged-copy");
  const File file;
  ASSERT_EQ(file->Create(path.c_str()), 0);
  Random random(5);
  Objects objects;
  for (int i = 0; i < 60; ++i) {
    ASSERT_TRUE(change(file, objects, random));
  }
  file->Close();
  const Bytes sound = getFile(path);
  for (int round = 0; round < 200; ++round) {
    // Starts from the sound file each time, so that damage does not add up over the rounds.
    Bytes bytes = sound;
    if (round % 4 == 0) {
      bytes.resize(random() % bytes.size());
    }
    // Heads of places and the header are the interesting bytes.
    for (int i = 0; i < 40 && !bytes.empty(); ++i) {
      // Even rounds hit any byte. Odd ones hit the first 16 bytes of a block of 64: 1000 / 64 * 64
      // is 960, plus 0 to 15.
      const std::size_t place = round % 2 == 0 ? random() % bytes.size()
                                               : random() % bytes.size() / 64 * 64 + random() % 16;
      // The start of a block plus 15 may lie past the end. The first 64 bytes are spared except in
      // each eighth round, so that most files get past opening.
      if (place < bytes.size() && (place >= 64 || round % 8 == 0)) {
        // Small values are more likely to pass for real entries than random bytes are.
        bytes[place] = static_cast<char>(random() % 5);
      }
    }
    putFile(copy, bytes);
    const File damaged;
    // Refusing the whole file is an allowed answer to damage.
    if (damaged->Open(copy.c_str()) != 0) {
      continue;
    }
    for (const auto& [id, text] : objects) {
      std::string found;
      // An object may be lost to damage, but a wrong text must never be given out as a good one.
      ASSERT_TRUE(!read(damaged, id, found) || found == text);
    }
    Objects others;
    for (int i = 0; i < 20; ++i) {
      // A damaged file may refuse a change, so the result is not checked. What it does report as
      // stored is in the map and must be readable afterwards.
      static_cast<void>(change(damaged, others, random));
    }
    ASSERT_NO_FATAL_FAILURE(expectObjects(damaged, others));
  }
}

}  // namespace
}  // namespace surveyjob::test
