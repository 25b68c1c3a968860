// Several processes on one file, of which some are killed at any moment.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "record_engine/items.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using test::ChildContext;
using test::ChildProcess;
using test::ChildProgram;
using test::testDirectory;

// Each writer has records of its own: tag and version of each. What it does next follows from what
// it has done, so that the parent knows it, too.
struct Own {
  // The tags now in the file, each with the number of the deed that last wrote it.
  std::map<unsigned, unsigned> versions;
  // Goes up only, so the tag of a removed record does not come back and a name stands for one
  // record for good.
  unsigned nextTag = 1;
};

struct Deed {
  enum { add, change, remove } what;
  unsigned tag;
  unsigned version;
};

// Chooses deed number `number` and enters it in own at once. The choice rests on writer, number
// and own alone, so parent and child get the same deeds if both call this once for each number, in
// order from 0. Writer 2 and deed 3 give the seed 3 * 104729 + 2 = 314189. Another draw from
// random, or a change in the order of draws, changes the deeds for both sides alike.
Deed nextDeed(int writer, unsigned number, Own& own) {
  Random random(number * 104'729 + static_cast<unsigned>(writer));
  const unsigned chance = random() % 100;
  const auto pick = [&] {
    return std::next(own.versions.begin(),
                     static_cast<std::ptrdiff_t>(random() % own.versions.size()))
        ->first;
  };
  Deed deed{Deed::add, 0, number};
  // Below 5 records it adds whatever chance says, so pick() does not meet an empty map. From 5 to
  // 59 records chance 0-39 adds, 40-74 changes and 75-99 removes; from 60 on, 0-74 changes, which
  // keeps the file small.
  if (own.versions.size() < 5 || (chance < 40 && own.versions.size() < 60)) {
    deed.tag = own.nextTag++;
  } else {
    deed.what = chance < 75 ? Deed::change : Deed::remove;
    deed.tag = pick();
  }
  if (deed.what == Deed::remove) {
    own.versions.erase(deed.tag);
  } else {
    own.versions[deed.tag] = number;
  }
  return deed;
}

// The whole record follows from writer, tag and version, and all three can be read back from its
// name and time. So compare() can build the record anew and see whether parts of two versions were
// mixed. About one version in eight asks for the larger size.
Item contentOf(int writer, unsigned tag, unsigned version) {
  Random random(version);
  Item item = someItem(random, random() % 8 != 0 ? 150 : 1500);
  item.name = "w" + std::to_string(writer) + "-" + std::to_string(tag);
  item.time = version;
  return item;
}

// Arguments: path, mode, writer, number of the first deed. It works until counter 1 is set, or
// until it is killed.
const ChildProgram writerProgram("record writer", [](ChildContext& context) {
  const int writer = std::stoi(context.arguments[2]);
  const auto first = static_cast<unsigned>(std::stoul(context.arguments[3]));
  Own own;
  // Goes through the deeds of its forerunners without touching the file, to arrive at the same own
  // that the parent has.
  for (unsigned i = 0; i < first; ++i) {
    nextDeed(writer, i, own);
  }
  IDX_FILE file;
  // The file may come back open in another mode than the one asked for, and that counts as a
  // failure here.
  if (IDX_Open(file, context.arguments[0], context.arguments[1][0], 2, itemKeys) != Status::ok ||
      file.mode() != context.arguments[1][0]) {
    return 2;
  }
  // No writer touches the records of another, so this one changes and removes its own without
  // locking them first.
  file.lockNotRequired = true;
  for (unsigned i = first; context.counters[1] == 0; ++i) {
    const Deed deed = nextDeed(writer, i, own);
    const Item item = contentOf(writer, deed.tag, deed.version);
    Status status = Status::ok;
    // erase() is given no name, so the find has to settle which record is meant. If it fails, the
    // deed is skipped and its status reported below.
    if (deed.what != Deed::add) {
      status = IDX_Find(file, 1, item.name.c_str(), 0, IDX_COMPARE::equal);
    }
    if (status == Status::ok) {
      status = deed.what == Deed::add      ? insert(file, item)
               : deed.what == Deed::change ? rewrite(file, item)
                                           : erase(file);
    }
    if (status != Status::ok) {
      std::fprintf(stderr, "writer %d, deed %u: %d\n", writer, i, static_cast<int>(status));
      return 3;
    }
    // Counted only after the deed has succeeded. A kill between the two leaves the file one deed
    // ahead of the counter, which is the one deed more that compare() allows.
    context.counters[0] = i + 1;
  }
  return IDX_Close(file) == Status::ok ? 0 : 4;
});

// The parent's picture of one writer. It outlives the process: after a kill a new process takes
// over the same id and goes on from done.
struct Writer {
  int id = 0;
  unsigned done = 0;  // deeds that the parent knows of
  Own own;
  std::unique_ptr<ChildProcess> process;

  // Hands over done as the number of the first deed. After a kill, compare() has to run before
  // this, or the new process would repeat deeds that are in the file already.
  void start(const std::string& path, const char* mode, test::KillAt kill = {}) {
    process = std::make_unique<ChildProcess>(
        writerProgram,
        std::vector<std::string>{path, mode, std::to_string(id), std::to_string(done)}, kill);
  }
  // Catches up with the deeds before count. A count that is not above done changes nothing, so a
  // fresh process that has counted little yet does not set the parent back.
  void follow(unsigned count) {
    while (done < count) {
      nextDeed(id, done++, own);
    }
  }
};

// Compares what is in the file with what the writers have said. Of each the one deed more that it
// may have done is there wholly or not at all.
void compare(IDX_FILE& file, std::vector<Writer>& writers) {
  std::vector<unsigned> said;
  std::string fault;
  State state;
  {
    const IDX_READBRACKET bracket(file);
    ASSERT_EQ(bracket.status(), Status::ok);
    // The counters are read inside the bracket, together with the records. Outside it a writer
    // could finish several deeds between the two readings, and more than one deed would have to be
    // forgiven.
    for (const Writer& writer : writers) {
      said.push_back(static_cast<unsigned>(writer.process->counter(0)));
    }
    state = readAll(file, fault);
  }
  ASSERT_EQ(fault, "");
  std::vector<std::map<unsigned, unsigned>> found(writers.size());
  for (const auto& [number, item] : state.records) {
    int id = 0;
    unsigned tag = 0;
    // Takes apart the name that contentOf() made: "w2-17" gives writer 2 and tag 17.
    ASSERT_EQ(std::sscanf(item.name.c_str(), "w%d-%u", &id, &tag), 2);
    const auto version = static_cast<unsigned>(item.time);
    ASSERT_EQ(item, contentOf(id, tag, version)) << "torn";
    found[static_cast<std::size_t>(id)][tag] = version;
  }
  for (Writer& writer : writers) {
    const auto i = static_cast<std::size_t>(writer.id);
    writer.follow(said[i]);
    // Every deed alters the map, since a change stores its own new number. So equality tells
    // whether the uncounted deed took place: with a counter of 7, deeds 0 to 6 are known and deed
    // 7 may be there. If it is, done becomes 8 and a restarted writer begins with deed 8; if not,
    // it does deed 7 again.
    if (found[i] != writer.own.versions) {
      writer.follow(writer.done + 1);
      ASSERT_EQ(found[i], writer.own.versions) << "writer " << i;
    }
  }
}

// Leaves the new file open in the given handle. A test that wants no handle of its own lets it go
// out of scope, or closes it, before the others begin.
std::string newFile(const char* name, char mode, IDX_FILE& file) {
  const std::string path = testDirectory() + name;
  EXPECT_EQ(IDX_Create(file, path, mode, 1, itemKeys, itemTrees), Status::ok);
  return path;
}

TEST(Sharing, WritersAndReadersLoseNothing) {
  IDX_FILE file;
  const std::string path = newFile("shared", 'S', file);
  std::vector<Writer> writers(3);
  for (std::size_t i = 0; i < writers.size(); ++i) {
    writers[i].id = static_cast<int>(i);
    writers[i].start(path, "S");
  }
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2 * patience());
  // An ASSERT inside compare() leaves only compare(), so the loop has to ask whether one has
  // failed.
  while (std::chrono::steady_clock::now() < end && !HasFatalFailure()) {
    compare(file, writers);
  }
  for (Writer& writer : writers) {
    EXPECT_TRUE(writer.process->waitForCounter(0, 100)) << "the others keep a writer out";
  }
  for (Writer& writer : writers) {
    writer.process->counter(1) = 1;
    EXPECT_EQ(writer.process->wait(), 0);
  }
  compare(file, writers);
}

TEST(Sharing, OthersGoOnWhenAWriterIsKilled) {
  IDX_FILE file;
  const std::string path = newFile("killed", 'S', file);
  std::vector<Writer> writers(3);
  for (std::size_t i = 0; i < writers.size(); ++i) {
    writers[i].id = static_cast<int>(i);
    writers[i].start(path, "S");
  }
  Random random(11);
  for (int kill = 0; kill < 120 * patience(); ++kill) {
    // Up to 12 ms, so that the kill meets a writer while it opens the file, in the middle of a
    // deed or between two.
    std::this_thread::sleep_for(std::chrono::microseconds(random() % 12'000));
    Writer& writer = writers[random() % writers.size()];
    // Fails if the process was gone already, which means that it met an error and returned its
    // code.
    ASSERT_TRUE(writer.process->kill()) << "the writer ended by itself";
    // In about a third of the rounds the other two get time to work after the death before the
    // parent looks into the file.
    if (random() % 3 == 0) {
      std::this_thread::sleep_for(std::chrono::microseconds(random() % 4'000));
    }
    compare(file, writers);
    if (HasFatalFailure()) {
      FAIL() << "kill " << kill;
    }
    writer.start(path, "S");
  }
}

// Who may only read sees what a killed writer has left in its list, until the next one puts it in
// place.
TEST(Sharing, ReadersGoOnWhenAWriterIsKilled) {
  std::string path;
  {
    IDX_FILE file;
    path = newFile("read", 'E', file);
  }
  std::vector<Writer> writers(1);
  Random random(13);
  IDX_FILE reader;
  ASSERT_EQ(IDX_Open(reader, path, 'S', 1, itemKeys), Status::ok);
  for (int kill = 0; kill < 150 * patience(); ++kill) {
    const char* const mode = random() % 2 != 0 ? "D" : "S";
    // The process is killed at a point from 1 to 200 that is drawn here, not after a time, so with
    // the fixed seed of random the same points are drawn in each run.
    writers[0].start(path, mode, {1 + random() % 200, static_cast<std::uint32_t>(random())});
    // Looks twice on average, while the writer may still be at work or already dead.
    while (random() % 3 != 0) {
      compare(reader, writers);
    }
    // Any other value would be an exit code, so the writer would have given up before it was
    // killed.
    ASSERT_EQ(writers[0].process->wait(), -SIGKILL);
    compare(reader, writers);
    IDX_FILE second;
    ASSERT_EQ(IDX_Open(second, path, 'S', 1, itemKeys), Status::ok);
    // If the compare through the first handle counted the last deed as done, this one starts from
    // there and expects a newly opened file to show it as well.
    compare(second, writers);
    if (HasFatalFailure()) {
      FAIL() << "kill " << kill;
    }
  }
}

TEST(Sharing, TheNextWriterFindsWhatAKilledOneLeft) {
  std::vector<Writer> writers(1);
  std::string path;
  {
    IDX_FILE file;
    path = newFile("alone", 'E', file);
  }
  Random random(12);
  for (int kill = 0; kill < 200 * patience(); ++kill) {
    writers[0].start(path, "E", {1 + random() % 300, static_cast<std::uint32_t>(random())});
    ASSERT_EQ(writers[0].process->wait(), -SIGKILL);
    IDX_FILE file;
    // Opens with 1, as the readers above do, or with 2, as the writers do; what the killed one
    // left has to be readable either way.
    ASSERT_EQ(IDX_Open(file, path, 'E', static_cast<int>(1 + random() % 2), itemKeys), Status::ok);
    compare(file, writers);
    if (HasFatalFailure()) {
      FAIL() << "kill " << kill;
    }
  }
}

// Adds 1 to the times of some records, each under its lock. Arguments: path, seed.
const ChildProgram counterProgram("record counter", [](ChildContext& context) {
  IDX_FILE file;
  if (IDX_Open(file, context.arguments[0], 'S', 2, itemKeys) != Status::ok) {
    return 2;
  }
  Random random(static_cast<unsigned>(std::stoul(context.arguments[1])));
  while (context.counters[1] == 0) {
    // One of the three records that the test inserts before it starts any process.
    file.currentRecord = 1 + static_cast<std::uint32_t>(random() % 3);
    Status status = IDX_LockRecord(file);
    // Does not wait for the other process but draws again, perhaps another record.
    if (status == Status::lockedByOther) {
      continue;
    }
    Item item;
    if (status == Status::ok) {
      // Read only once the lock is held. A time read earlier could be out of date by the rewrite,
      // and the change of another process would be lost.
      status = read(file, item);
    }
    if (status == Status::ok) {
      item.time += 1;
      status = rewrite(file, item);
    }
    if (status != Status::ok) {
      return 3;
    }
    ++context.counters[0];
    // In about half of the rounds the lock is kept, so the next one begins with a lock still held
    // and a kill often meets a process that holds one.
    if (random() % 2 == 0 && IDX_UnlockRecord(file) != Status::ok) {
      return 4;
    }
  }
  return 0;
});

// A lock makes reading and rewriting one step; the lock of a killed process holds up nobody.
TEST(Sharing, LockedRecordsCountEachChange) {
  IDX_FILE file;
  const std::string path = newFile("counted", 'S', file);
  for (const char* name : {"one", "two", "three"}) {
    // The times start at 0, so their sum at the end is the number of changes that reached the
    // file.
    ASSERT_EQ(insert(file, {name, 0, 0, "", ""}), Status::ok);
  }
  std::vector<std::unique_ptr<ChildProcess>> processes;
  unsigned seed = 0;
  const auto start = [&] {
    return std::make_unique<ChildProcess>(counterProgram,
                                          std::vector<std::string>{path, std::to_string(++seed)});
  };
  for (int i = 0; i < 3; ++i) {
    processes.push_back(start());
  }
  std::uint64_t least = 0;
  std::uint64_t most = 0;
  Random random(14);
  for (int kill = 0; kill < 60 * patience(); ++kill) {
    auto& process = processes[random() % processes.size()];
    // Waits until the process has made some changes, so that the kill does not just meet it while
    // it starts.
    ASSERT_TRUE(process->waitForCounter(0, 1 + random() % 100));
    ASSERT_TRUE(process->kill());
    // A killed process may have rewritten a record without counting it: a counter of 40 stands for
    // 40 or 41 changes. Those that end by themselves below are exact and add the same to both
    // bounds.
    least += process->counter(0);
    most += process->counter(0) + 1;
    process = start();
  }
  for (auto& process : processes) {
    process->counter(1) = 1;
    EXPECT_EQ(process->wait(), 0);
    least += process->counter(0);
    most += process->counter(0);
  }
  std::string fault;
  std::uint64_t found = 0;
  for (const auto& [number, item] : readAll(file, fault).records) {
    found += static_cast<std::uint64_t>(item.time);
  }
  EXPECT_EQ(fault, "");
  // A sum below least means that a change was lost, one above most that a change was made twice.
  EXPECT_GE(found, least);
  EXPECT_LE(found, most);
}

// Who finds the file in use for a moment comes again. To take it alone when it is free a moment
// later would keep everybody else out.
TEST(Sharing, NobodyIsAloneWhoWantsToShare) {
  IDX_FILE file;
  const std::string path = newFile("free", 'S', file);
  ASSERT_EQ(IDX_Close(file), Status::ok);
  std::atomic<bool> isDone = false;
  // Takes the file for itself and lets it go again, over and over, so that many of the opens below
  // come at a bad moment.
  std::thread other([&] {
    while (!isDone) {
      platform::File alone;
      (void)alone.open(path, platform::Access::readWrite, platform::Share::none);
    }
  });
  // Only opens that succeed count; one that finds the file taken is simply tried again.
  for (int opened = 0; opened < 1000;) {
    if (IDX_Open(file, path, 'S', 2, itemKeys) == Status::ok) {
      ++opened;
      EXPECT_EQ(file.mode(), 'S');
      EXPECT_EQ(IDX_Close(file), Status::ok);
    }
  }
  // Has to come before join(), as the thread ends on nothing else.
  isDone = true;
  other.join();
}

}  // namespace
}  // namespace surveyjob::engine
