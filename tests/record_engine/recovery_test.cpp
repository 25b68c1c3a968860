// The promise of a record file: after a kill or a power cut at any moment everything that had
// returned is there, and the one operation under way is there wholly or not at all.
#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <cstring>
#include <string_view>

#include "record_engine/bytes.h"
#include "record_engine/change_list.h"
#include "record_engine/items.h"
#include "record_engine/structure.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::engine {
namespace {

using platform::FileCall;
using test::Bytes;
using test::DiskEvent;
using test::DiskImage;
using test::putFile;
using test::testDirectory;
using test::TestDisk;

// Files are copied all the time: without this each copy is mapped and zeroed anew.
const bool largeBlocksAreKept = ::mallopt(M_MMAP_THRESHOLD, 1 << 28) != 0;

// What the next process finds in a file with these bytes.
struct Found {
  State state;
  // Empty when the open and the reading both went well. After a failed open it holds the status
  // number, and state and events stay empty, so a caller has to look at it before it trusts state.
  std::string fault;
  std::vector<DiskEvent> events;  // what it did to the file
};

// Puts the bytes at path, opens the file there as a new process would, and reads everything back.
// What was at path before is replaced, and the open itself may change the file, so callers that
// need the same bytes again put them there anew.
Found open(const std::string& path, const Bytes& bytes, int access = 2) {
  putFile(path, bytes);
  Found found;
  TestDisk disk;
  IDX_FILE file;
  const Status status = IDX_Open(file, path, 'E', access, itemKeys);
  if (status != Status::ok) {
    found.fault = "open: " + std::to_string(static_cast<int>(status));
    return found;
  }
  // Taken before readAll, so that the events are those of the open alone: check replays them as
  // the work that a second death interrupts.
  found.events = disk.events();
  found.state = readAll(file, found.fault);
  return found;
}

// A call during which the process dies: a part of the write, or all of it but not flushed.
DiskEvent interrupted(const DiskEvent& event, Random& random) {
  DiskEvent part = event;
  // A flush that did not return has promised nothing, so its data counts as a plain write, which a
  // later power cut may still lose.
  if (event.call == FileCall::writeFlushed || event.call == FileCall::flush) {
    part.call = FileCall::write;
  }
  // A plain write is shortened each time, because the whole of it is the state after the call,
  // which the callers look at anyway. A flushed one stays whole in half of the cases: written but
  // not flushed is a state of its own.
  if (event.call == FileCall::write || random() % 2 != 0) {
    // Keeps none, a quarter, a half or three quarters of the data, rounded down to blocks of 512
    // bytes. With 4096 bytes and a remainder of 3 it is 8 * 3 / 4 = 6 blocks, or 3072 bytes; data
    // of less than two blocks goes entirely.
    part.data.resize(event.data.size() / 512 * (random() % 4) / 4 * 512);
  }
  return part;
}

// Looks at what a kill and some power cuts leave of a file: one of two states. Then the process
// that finds it dies, too, while it puts things right.
void check(const DiskImage& image, const State& before, const State& after, int cuts,
           Random& random) {
  const std::string path = testDirectory() + "found";
  const auto isGood = [&](const Found& found) {
    return found.fault.empty() && (found.state == before || found.state == after);
  };
  // The rounds -1 and 0 are kills, those from 1 on are power cuts. Access alternates, starting
  // with 1 at round -1, so the kill is looked at with both kinds of access; with cuts = 5 there
  // are seven rounds.
  for (int i = -1; i <= cuts; ++i) {
    const bool kill = i <= 0;
    const Bytes bytes = kill ? image.afterKill() : image.afterPowerCut(random);
    SCOPED_TRACE(kill ? "kill" : "power cut");
    const int access = (i + 1) % 2 + 1;
    const Found found = open(path, bytes, access);
    ASSERT_TRUE(isGood(found)) << found.fault;
    // After a kill the system still holds the writes that were not flushed, so the copy keeps them
    // and a later power cut can take them. After a power cut only the bytes on the disk count, and
    // a new image starts from these. The open above may have changed the file, hence the second
    // putFile.
    DiskImage again = image;
    if (!kill) {
      putFile(path, bytes);
      again = DiskImage(path);
    }
    // With access 1 the open runs to its end; otherwise it dies after a random number of its
    // calls, from none to all of them.
    const std::size_t stop =
        access == 1 ? found.events.size() : random() % (found.events.size() + 1);
    // True if the open came to its end or made a flush before it died. From then on the state that
    // was found must survive the power cut below; before that, the cut may still lead to either of
    // the two states.
    bool flushed = stop == found.events.size();
    for (std::size_t k = 0; k < stop; ++k) {
      DiskEvent event = found.events[k];
      // The events name the file that open worked on, while the image may belong to another one,
      // so they take over its path.
      event.path = again.path();
      again.apply(event);
      flushed |= event.call == FileCall::flush;
    }
    // A kill loses no write, so wherever the first recovery stopped, the next one must come to the
    // same state.
    ASSERT_EQ(open(path, again.afterKill()).state, found.state) << "second death";
    // What somebody has seen stays.
    const Found second = open(path, again.afterPowerCut(random));
    ASSERT_TRUE(flushed ? second.state == found.state : isGood(second))
        << "second death " << second.fault;
  }
}

// A writer has died; other processes, which had opened the file before, read it and go on with it.
void goOn(const Bytes& start, const Bytes& left, const State& before, const State& after,
          Random& random) {
  // Start holds the state before, and left is what the dead writer made of it. Both handles are
  // opened on start, and the file then changes beneath them, so anything they remember of it may
  // be out of date.
  const std::string path = testDirectory() + "others";
  putFile(path, start);
  const TestDisk notRecorded(false);
  IDX_FILE other;
  ASSERT_EQ(IDX_Open(other, path, 'S', 2, itemKeys), Status::ok);
  other.lockNotRequired = true;
  IDX_FILE reader;
  ASSERT_EQ(IDX_Open(reader, path, 'S', 1, itemKeys), Status::ok);
  std::string fault;
  // Makes this process read the old state first, so that it has something to remember when the
  // file changes.
  ASSERT_EQ(readAll(other, fault), before);
  putFile(path, left);
  // The reader comes first, while the file is still as the dead writer left it: nobody with access
  // 2 has put anything right yet.
  const State read = readAll(reader, fault);
  ASSERT_TRUE(fault.empty() && (read == before || read == after)) << "a reader " << fault;
  State state = readAll(other, fault);
  ASSERT_TRUE(fault.empty() && (state == before || state == after)) << "another process " << fault;
  // The operations build on the state that this process saw, whichever of the two it was. The open
  // at the end then shows that they went into a sound file and that nothing of the dead writer's
  // work mixed with them.
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(apply(other, nextOperation(random, state)), Status::ok);
  }
  ASSERT_EQ(open(testDirectory() + "found", test::getFile(path)).state, state);
}

// Stops after every single call, and within it.
void checkEachPrefix(DiskImage image, const std::vector<DiskEvent>& events, const State& before,
                     const State& after, Random& random) {
  // The file as it was before the first event; goOn needs it in each round for the handles that
  // were opened earlier.
  const Bytes start = image.afterKill();
  bool listed = false;
  // From the moment done is true only the state after is accepted. If both states are equal, as
  // for a close, there is nothing to wait for.
  bool done = before == after;
  // Runs from no call to all of them, hence the <=. A failed ASSERT leaves only the helper that it
  // stands in, so the loop has to ask for it itself.
  for (std::size_t k = 0; k <= events.size() && !testing::Test::HasFatalFailure(); ++k) {
    SCOPED_TRACE("after " + std::to_string(k) + " of " + std::to_string(events.size()));
    check(image, done ? after : before, after, 5 * patience(), random);
    // Gets the true state before even when done is set, because goOn reads start first and expects
    // to find that state in it.
    goOn(start, image.afterKill(), before, after, random);
    if (k < events.size()) {
      DiskImage part = image;
      part.apply(interrupted(events[k], random));
      // Uses done as it was before this call: while a flush is under way, both states are still
      // allowed.
      check(part, done ? after : before, after, 3 * patience(), random);
      image.apply(events[k]);
      const std::string_view data(events[k].data.data(), events[k].data.size());
      // The operation counts as done with the first call from the list on that is not a plain
      // write. If the list is event 3 and a flush is event 4, both states are allowed after 4
      // events and only the new one after 5. A list that is written flushed counts at once.
      listed |= data.starts_with("SJ list");
      done |= listed && events[k].call != FileCall::write;
    }
  }
  // Without a list and a flush the checks above would have accepted the old state to the end, and
  // a lost operation would have gone unnoticed.
  EXPECT_TRUE(done);
}

// An operation with what it did to the file.
struct Step {
  // Only a reference: a Step must not outlive the operation it was made from.
  const Operation& operation;
  Header before;
  Header after;
  // The number that the operation's last list gives at its byte 16, or 0 if it wrote no list.
  std::size_t pages;
  bool wasLong;  // the list before it
};

// A sort of operation that the test has to meet at least once. The table stays constant; each run
// sets seen in its own copy.
struct Kind {
  const char* name;
  bool (*is)(const Step&);
  bool seen = false;
};

bool takesPages(const Step& step) {
  return step.before[Header::nextFreshPage] < step.after[Header::nextFreshPage];
}

// Kinds on both sides leave out the limit itself: a split has fewer pages than this, a long list
// more.
constexpr std::size_t longList = 31;

// The order matters: if an operation fits several kinds not yet seen, the last of them gets it. A
// split that also makes a new root counts as the new root first, and the plain split waits for
// another operation. So the rarer kinds belong further down.
const Kind allKinds[] = {
    {"more new pages than the list has",
     [](const Step& step) {
       return step.after[Header::nextFreshPage] - step.before[Header::nextFreshPage] > step.pages;
     }},
    {"insert",
     [](const Step& step) { return step.operation.kind == Operation::add && !takesPages(step); }},
    {"rewrite with changed keys, on several leaves",
     [](const Step& step) { return step.operation.kind == Operation::change && step.pages >= 6; }},
    {"delete", [](const Step& step) { return step.operation.kind == Operation::remove; }},
    {"custom block", [](const Step& step) { return step.operation.kind == Operation::setCustom; }},
    {"split", [](const Step& step) { return takesPages(step) && step.pages < longList; }},
    {"new root", [](const Step& step) { return step.before.height(0) < step.after.height(0); }},
    {"growth",
     [](const Step& step) {
       return step.before[Header::pageCount] < step.after[Header::pageCount];
     }},
    {"growth that reaches the lists",
     [](const Step& step) {
       return listPlace(step.before[Header::pageCount], 0) !=
              listPlace(step.after[Header::pageCount], 0);
     }},
    {"long list", [](const Step& step) { return step.pages > longList; }},
    {"long list after a long one",
     [](const Step& step) { return step.pages > longList && step.wasLong; }},
};

// The update count decides which flushes an operation makes: the runs are shifted by one.
class Prefixes : public testing::TestWithParam<int> {};

TEST_P(Prefixes, OfAnOperationLeaveTheStateBeforeOrAfter) {
  std::vector<Kind> kinds(std::begin(allKinds), std::end(allKinds));
  const std::string path = testDirectory() + "prefix";
  (void)platform::removeFile(path);
  TestDisk disk;
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys, itemTrees), Status::ok);
  DiskImage image(path);
  Header header;
  // Reads the header from the image instead of the open file, so it shows the file as far as
  // follow has brought the image.
  const auto readHeader = [&] {
    std::copy_n(image.afterKill().begin(), Header::size, header.bytes);
  };
  readHeader();
  Random random(7);
  State state;
  State last;
  DiskImage then = image;
  std::vector<DiskEvent> events;
  // Moves the events since the last call into image and keeps the image from before them in then.
  // Together, then and events are what checkEachPrefix needs to replay one operation, so follow
  // must run exactly once after each.
  const auto follow = [&] {
    events = disk.events();
    disk.clearEvents();
    then = image;
    for (const DiskEvent& event : events) {
      image.apply(event);
    }
  };
  follow();
  for (int i = 0; i < GetParam(); ++i) {
    // Stores the first 1 + i bytes of i itself. This reads no further than the int as long as the
    // parameter is at most sizeof(int); the runs go up to 3.
    ASSERT_EQ(IDX_SetCustomHeader(file, &i, 1 + static_cast<std::size_t>(i)), Status::ok);
    state.custom.assign(reinterpret_cast<const char*>(&i), 1 + static_cast<std::size_t>(i));
  }
  follow();
  bool missing = true;
  std::size_t lastPages = 0;
  for (int i = 0; missing && i < 1000; ++i) {
    // Must come before the operation is chosen, since addTo and the other makers already change
    // state to what the file should hold afterwards.
    last = state;
    readHeader();
    const Header before = header;
    // After a while large records bring the file near the places of the lists.
    const bool fill = i > 150 && before[Header::nextFreshPage] < 225;
    const Operation operation =
        fill         ? addTo(state, {someText(random, 8, 8), 0, 0, "", std::string(30'000, 'x')})
        : i % 40 < 2 ? severalOperations(random, state, 60)
                     : nextOperation(random, state);
    ASSERT_EQ(apply(file, operation), Status::ok);
    follow();
    readHeader();
    std::size_t pages = 0;
    for (const DiskEvent& event : events) {
      const std::string_view data(event.data.data(), event.data.size());
      if (data.starts_with("SJ list")) {
        pages = load<std::uint32_t>(reinterpret_cast<const std::uint8_t*>(data.data()) + 16);
      }
    }
    const Step step{operation, before, header, pages, lastPages > longList};
    lastPages = pages;
    Kind* kind = nullptr;
    // Worked out before the kind just found is marked, so one more operation follows after the
    // last kind was met. If 1000 operations are not enough, the loop ends and the missing kinds
    // are named below.
    missing = false;
    for (Kind& candidate : kinds) {
      if (!candidate.seen && candidate.is(step)) {
        kind = &candidate;
      }
      missing |= !candidate.seen;
    }
    if (kind) {
      kind->seen = true;
      SCOPED_TRACE(std::string(kind->name) + ", operation " + std::to_string(i));
      checkEachPrefix(then, events, last, state, random);
      if (HasFatalFailure()) {
        return;
      }
    }
  }
  for (const Kind& kind : kinds) {
    EXPECT_TRUE(kind.seen) << kind.name;
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  follow();
  SCOPED_TRACE("close");
  // Closing changes no content, so the same state is given twice and each prefix of the close has
  // to show it.
  checkEachPrefix(then, events, state, state, random);
}

INSTANTIATE_TEST_SUITE_P(Recovery, Prefixes, testing::Range(0, 4));

// Each operation changes a leaf that no other one touches: only its own list, or a flush after it,
// saves it from a power cut.
TEST(Recovery, NoLeafIsLostBehindLaterOperations) {
  const std::string path = testDirectory() + "leaves";
  const std::string copy = testDirectory() + "copy";
  (void)platform::removeFile(path);
  Random random(3);
  State state;
  IDX_FILE file;
  ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys, itemTrees), Status::ok);
  constexpr unsigned records = 20;
  for (unsigned i = 0; i < records; ++i) {
    ASSERT_EQ(apply(file, addTo(state, {someText(random, 8, 8), 0, 0, "", std::string(900, ' ')})),
              Status::ok);
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  for (int life = 0; life < 16 * patience(); ++life) {
    DiskImage image(path);
    // Ordered by the number of events, so that for any event the operations that had returned
    // before it can be told from the one under way.
    std::vector<std::pair<std::size_t, State>> done;  // events so far, and what they led to
    TestDisk disk;
    ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
    done.emplace_back(0, state);
    // The limit is drawn anew at each test: records 1 to 17 are changed in each life, and the last
    // three only as long as the draw allows.
    for (unsigned i = 0; i < records - random() % 4; ++i) {
      Operation change{Operation::change, 1 + i, state.records[1 + i], {}};
      change.item.data = someText(random, 900, 900);
      state.records[1 + i] = change.item;
      ASSERT_EQ(apply(file, change), Status::ok);
      done.emplace_back(disk.events().size(), state);
    }
    // Taken before the close, whose flushes would otherwise be among the calls looked at.
    const std::vector<DiskEvent> events = disk.events();
    std::size_t last = 0;
    Bytes left;
    State leftState;
    for (std::size_t k = 0; k < events.size(); ++k) {
      // Moves last to the newest operation that had returned before event k. If the operations
      // ended after 5 and 9 events, then at k = 5 the first is complete and the second is under
      // way, so its state is the only other one allowed.
      while (last + 1 < done.size() && done[last + 1].first <= k) {
        ++last;
      }
      DiskImage part = image;
      part.apply(interrupted(events[k], random));
      for (int cut = 0; cut < 3; ++cut) {
        const Bytes bytes = part.afterPowerCut(random);
        const Found found = open(copy, bytes);
        ASSERT_EQ(found.fault, "");
        const bool isDone = found.state != done[last].second;
        ASSERT_TRUE(!isDone || (last + 1 < done.size() && found.state == done[last + 1].second))
            << "life " << life << ", event " << k << " of " << events.size();
        // The next life begins with a list that was complete before the flush that it needs.
        if (left.empty() || (isDone && events[k].call != FileCall::write && random() % 4 == 0)) {
          left = bytes;
          leftState = found.state;
        }
      }
      image.apply(events[k]);
    }
    ASSERT_EQ(IDX_Close(file), Status::ok);
    // The regular close is thrown away: the next life starts from what a power cut left, and state
    // has to go back with it.
    putFile(path, left);
    state = leftState;
  }
}

// The name of a new file is given last, to a file that is complete and safe, and is then made safe
// itself.
TEST(Recovery, ANewFileAppearsWhole) {
  const std::string path = testDirectory() + "new";
  // Such a remnant must neither stop the creation nor show up in the new file.
  putFile(path + '~', Bytes(100));  // left by somebody who died
  IDX_FILE file;
  std::vector<DiskEvent> events;
  {
    const TestDisk disk;
    ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys, itemTrees), Status::ok);
    events = disk.events();
  }
  ASSERT_FALSE(platform::fileExists(path + '~'));
  const Bytes whole = test::getFile(path);
  Random random(1);
  const auto named = std::ranges::find(events, FileCall::rename, &DiskEvent::call);
  ASSERT_NE(named, events.end());
  DiskImage image(path + '~');
  // Replays only what came before the rename. If each of the 50 power cuts leaves the whole file,
  // then everything was flushed before it got its name.
  std::for_each(events.begin(), named, [&](const DiskEvent& event) { image.apply(event); });
  for (int i = 0; i < 50; ++i) {
    ASSERT_EQ(image.afterPowerCut(random), whole);
  }
  EXPECT_EQ(std::next(named)->call, FileCall::flushDirectory);

  // Here the file with the ~ is still held open by somebody, unlike the remnant above, so creating
  // has to fail instead of taking it over.
  platform::File other;
  ASSERT_EQ(other.create(testDirectory() + "busy~", platform::Share::none),
            platform::FileError::none);
  EXPECT_EQ(IDX_Create(file, testDirectory() + "busy", 'E', 1, itemKeys), Status::fileExists);
}

// What a writer has begun behind the last page, growth or a list, does not stay there.
TEST(Recovery, ClosedFilesEndWithTheirPages) {
  const std::string path = testDirectory() + "begun";
  State state;
  ASSERT_TRUE(makeFile(path, 50, 3, state));
  const Bytes closed = test::getFile(path);
  DiskImage image(path);
  IDX_FILE file;
  ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
  std::vector<DiskEvent> events;
  {
    const TestDisk disk;
    const Item item{"new", 0, 0, "", std::string(8'000, 'x')};
    ASSERT_EQ(insert(file, item), Status::ok);
    events = disk.events();
  }
  ASSERT_EQ(IDX_Close(file), Status::ok);
  int begun = 0;
  for (const DiskEvent& event : events) {
    DiskEvent part = event;
    // The start of each write is enough to make the file longer, but not enough to complete the
    // operation, so opening and closing must bring back the old bytes exactly.
    part.data.resize(std::min<std::size_t>(event.data.size(), 512));
    DiskImage left = image;
    left.apply(part);
    if (left.afterKill().size() > closed.size()) {
      ++begun;
      putFile(path, left.afterKill());
      ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
      ASSERT_EQ(IDX_Close(file), Status::ok);
      ASSERT_EQ(test::getFile(path), closed);
    }
    // With the whole list in place the insert may count as done, and the file would rightly differ
    // from closed. The cut list itself has been tried just above.
    if (std::string_view(event.data.data(), event.data.size()).starts_with("SJ list")) {
      break;
    }
    image.apply(event);
  }
  // Guards against a test that compares nothing: at least two writes must have reached behind the
  // old end.
  EXPECT_GT(begun, 1);
}

// Several processes write in turn, and now and then one closes the file, which removes the lists,
// and opens it again.
TEST(Recovery, WhatSeveralWritersDidSurvivesAPowerCut) {
  const std::string path = testDirectory() + "several";
  const std::string copy = testDirectory() + "copy";
  for (int seed = 1; seed <= 25 * patience(); ++seed) {
    Random random(static_cast<unsigned>(seed));
    (void)platform::removeFile(path);
    IDX_FILE files[3];
    ASSERT_EQ(IDX_Create(files[0], path, 'S', 1, itemKeys, itemTrees), Status::ok);
    DiskImage image(path);
    TestDisk disk;
    State state;
    std::vector<std::pair<std::size_t, State>> done = {{0, state}};
    // In about a third of the runs a file is closed rarely, which leaves more operations between
    // two closes.
    const unsigned closing = random() % 3 == 0 ? 40 : 8;
    for (int i = 0; i < 80; ++i) {
      IDX_FILE& file = files[random() % 3];
      if (file.isOpen() && random() % closing == 0) {
        ASSERT_EQ(IDX_Close(file), Status::ok);
        continue;
      }
      if (!file.isOpen()) {
        ASSERT_EQ(IDX_Open(file, path, 'S', 2, itemKeys), Status::ok);
        ASSERT_EQ(file.mode(), 'S');
      }
      file.lockNotRequired = true;
      ASSERT_EQ(apply(file, nextOperation(random, state, seed % 2 == 0 ? 30 : 0)), Status::ok);
      done.emplace_back(disk.events().size(), state);
    }
    const std::vector<DiskEvent> events = disk.events();
    std::size_t last = 0;
    for (std::size_t k = 0; k < events.size(); ++k) {
      while (last + 1 < done.size() && done[last + 1].first <= k) {
        ++last;
      }
      // A sample of one event in eight keeps the run short; each event still goes into the image,
      // so the later ones start from the right bytes.
      if (random() % 8 == 0) {
        DiskImage part = image;
        part.apply(interrupted(events[k], random));
        const Found found = open(copy, part.afterPowerCut(random));
        ASSERT_EQ(found.fault, "") << "seed " << seed << ", event " << k;
        // After the last operation there is no next state, so the index stays at the last entry.
        ASSERT_TRUE(found.state == done[last].second ||
                    found.state == done[std::min(last + 1, done.size() - 1)].second)
            << "seed " << seed << ", event " << k;
      }
      image.apply(events[k]);
    }
  }
}

// One writer after the other works on a file; each dies at some call.
TEST(Recovery, EachWriterFindsWhatTheLastOneLeft) {
  const std::string path = testDirectory() + "life";
  const std::string copy = testDirectory() + "copy";
  int deaths = 0;
  for (int seed = 1; seed <= 24 * patience(); ++seed) {
    // Large operations flush more than they need for the small ones between them.
    const int partsMost = seed % 4 == 0 ? 30 : 0;
    Random random(static_cast<unsigned>(seed));
    IDX_FILE file;
    (void)platform::removeFile(path);
    ASSERT_EQ(IDX_Create(file, path, 'E', 1, itemKeys, itemTrees), Status::ok);
    ASSERT_EQ(IDX_Close(file), Status::ok);
    if (seed % 4 == 1) {  // the update count begins anew
      Bytes bytes = test::getFile(path);
      // Puts the count at most 63 below its largest value: with a remainder of 5 it is 0xFFFFFFFA,
      // and six steps of one lead to 0.
      const std::uint32_t count = 0xFFFFFFFF - random() % 64;
      std::memcpy(bytes.data(), &count, sizeof count);
      putFile(path, bytes);
    }
    State state;
    State older;  // comes back if the power fails before anybody has seen the newer one
    // Lives on through kills, so that writes which an earlier life left unflushed can still be
    // lost in a later power cut.
    auto image = std::make_unique<DiskImage>(path);
    for (int life = 0; life < 25; ++life, ++deaths) {
      TestDisk disk;
      ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
      // A point at which everything up to state is safe, with the number of events that led there.
      // Operations between two such points have no entry, so at level 0 they must come back
      // together or not at all.
      struct Done {
        std::size_t events;
        State state;
      };
      std::vector<Done> done = {{disk.events().size(), state}};
      // At level 0 only a flush or the close makes things safe.
      const bool waits = random() % 4 == 0;
      ASSERT_EQ(IDX_SetSecurityLevel(file, waits ? 0 : 3), Status::ok);
      for (unsigned left = random() % 40; left != 0; --left) {
        ASSERT_EQ(apply(file, nextOperation(random, state, partsMost)), Status::ok);
        if (!waits || random() % 8 == 0) {
          ASSERT_EQ(IDX_Flush(file), Status::ok);
          done.push_back({disk.events().size(), state});
        }
      }
      ASSERT_EQ(IDX_Close(file), Status::ok);
      done.push_back({disk.events().size(), state});

      const std::vector<DiskEvent>& events = disk.events();
      // The number of calls that the writer gets through before it dies, from none to all, the
      // close included.
      const std::size_t stop = events.empty() ? 0 : random() % (events.size() + 1);
      for (std::size_t i = 0; i < stop; ++i) {
        image->apply(events[i]);
      }
      if (stop < events.size() && random() % 2 != 0) {
        image->apply(interrupted(events[stop], random));
      }
      std::size_t last = 0;
      while (last + 1 < done.size() && done[last + 1].events <= stop) {
        ++last;
      }
      const bool cut = random() % 2 != 0;
      // Until the open has returned, nobody in this life has seen the file. The only doubt is then
      // whether a power cut brings back older; a kill has to leave exactly what the last life
      // found.
      const bool hasOpened = stop >= done[0].events;
      const State& before = done[last].state;
      // With entries at 4, 10 and 17 events and a stop at 12, before is the second entry and after
      // the third. Past the last entry both are the same.
      const State& after = hasOpened ? done[std::min(last + 1, done.size() - 1)].state
                           : cut     ? older
                                     : before;
      const Bytes bytes = cut ? image->afterPowerCut(random) : image->afterKill();
      // Both kinds of access get the same bytes and must find an allowed state; what the second
      // finds is where the next life begins.
      for (const int access : {1, 2}) {
        const Found found = open(copy, bytes, access);
        ASSERT_EQ(found.fault, "") << "seed " << seed << " life " << life << " cut " << cut;
        ASSERT_TRUE(found.state == before || found.state == after)
            << "seed " << seed << " life " << life << " cut " << cut;
        state = found.state;
      }
      putFile(path, bytes);
      // A power cut leaves nothing unflushed, so the image starts again from the bytes. After a
      // kill it must stay, or its open writes would count as safe.
      if (cut) {
        image = std::make_unique<DiskImage>(path);
      }
      if (cut || hasOpened) {
        // If the writer was killed before its open returned, older keeps its value, since nothing
        // newer has become safe.
        older = cut ? state : before;
      }
    }
    ASSERT_EQ(IDX_Open(file, path, 'E', 2, itemKeys), Status::ok);
    // One more ordinary update after all the deaths, so that the structure is checked in a file
    // that was written and closed normally.
    ASSERT_EQ(IDX_SetCustomHeader(file, "end", 3), Status::ok);
    ASSERT_EQ(IDX_Close(file), Status::ok);
    ASSERT_EQ(structureFault(path, itemKeys), "") << "seed " << seed;
  }
  std::printf("%d deaths\n", deaths);
}

}  // namespace
}  // namespace surveyjob::engine
