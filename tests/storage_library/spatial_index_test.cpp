/*
 * Drives a job's spatial index through its add, remove, update and query calls and compares what a
 * search finds with what should be there. Most tests put a small source function in
 * storage::spatialSources, which feeds points to the index when it is built and counts its runs.
 * That count tells an index read back from A.X22 apart from one built anew. Between sessions the
 * tests close the job, cut, damage or remove its files, and open it again. The file globals steer
 * the source, so they must be set before the call that may cause a build.
 */
#include "storage_library/jobs/spatial_index.h"

#include <algorithm>

#include "storage_library/job_support.h"
#include "storage_library/map_support.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::Job;
using storage::noTree;
using storage::Status;

// The y coordinate is fixed at 0, so tests tell points apart by x alone and found() needs only a
// thin strip around that line.
GMP::QuadTreePointC pointAt(std::uint32_t id, double x) {
  GMP::QuadTreePointC point;
  point.SetObjectID(id);
  point.SetCoords(x, 0);
  return point;
}

// What the records would give: points 1 to n, in tree 1.
std::uint32_t sourceCount = 0;
// Runs of source since the last reset; it stays unchanged when a stored index is used.
int builds = 0;
Status sourceStatus = Status::ok;
bool hasGap = false;

// A gap is reported before the first point is handed over. sourceStatus is returned only after all
// points went to the sink, so a failing build fails with its points already delivered, while a
// failing sink ends the run at once.
Status source(Job& job, const storage::SpatialSink& sink) {
  ++builds;
  if (hasGap) {
    job.spatialIndex().leaveGap();
  }
  for (std::uint32_t id = 1; id <= sourceCount; ++id) {
    // The id serves as x too: point 3 lies at (3, 0).
    if (Status status = sink(1, pointAt(id, id)); status != Status::ok) {
      return status;
    }
  }
  return sourceStatus;
}

class SpatialIndexTest : public JobTest {
protected:
  // The exchange runs before newJob in the body, so no build in this job can reach the former
  // sources, and before_ keeps them for the destructor.
  SpatialIndexTest() : before_(std::exchange(storage::spatialSources, {source, nullptr})) {
    sourceCount = 0;
    builds = 0;
    sourceStatus = Status::ok;
    hasGap = false;
    handle = newJob("A");
  }
  ~SpatialIndexTest() override { storage::spatialSources = before_; }

  template <class Body>
  short on(Body&& body) {
    // The body returns a Status, and onJob gives back the matching KV7 code, which is what the
    // tests compare.
    return storage::onJob(handle, [&](Job& job) { return body(job.spatialIndex()); });
  }
  short add(std::uint32_t id, double x, int tree = 1) {
    return on([&](storage::SpatialIndex& index) { return index.add(tree, pointAt(id, x)); });
  }
  // Searches the x range from..to in one tree and returns the ids sorted, so that the expected
  // lists don't depend on the order in which the tree yields them.
  std::vector<std::uint32_t> found(double from = 0, double to = 1e9, int tree = 1) {
    std::vector<std::uint32_t> ids;
    EXPECT_EQ(on([&](storage::SpatialIndex& index) {
                GMP::EnvelopeC envelope;
                // The strip from y = -1 to 1 encloses every point pointAt can make.
                envelope.SetXYCoords(from, -1, to, 1);
                GMP::QuadTreeIteratorC iterator;
                const Status status = index.query(tree, 1, envelope, iterator);
                GMP::QuadTreeObjectC object;
                while (iterator.Next(object) == 0) {
                  ids.push_back(object.GetObjectID());
                }
                return status;
              }),
              KV7_OK);
    std::sort(ids.begin(), ids.end());
    return ids;
  }
  void reopen() {
    // A failed ASSERT leaves only this helper, not the test that called it.
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    handle = open("A");
  }
  using Ids = std::vector<std::uint32_t>;

  short handle = 0;

private:
  const storage::SpatialSources before_;
};

TEST_F(SpatialIndexTest, KeepsItsTreesBetweenSessions) {
  EXPECT_EQ(add(7, 7), KV7_OK);
  EXPECT_EQ(add(8, 8), KV7_OK);
  EXPECT_EQ(add(9, 9, 2), KV7_OK);
  // noTree is accepted and stores nothing, whereas tree 3 on the next line is an error.
  EXPECT_EQ(add(9, 9, noTree), KV7_OK);
  EXPECT_EQ(add(9, 9, 3), KV7_INVALID_DATA);
  // The division gives infinity, which the index refuses as a coordinate; tree 1 still holds just
  // 7 and 8 afterwards.
  EXPECT_EQ(add(9, 1 / 0.0), KV7_SPATIAL_INDEX_REFUSED);
  EXPECT_EQ(builds, 1);
  reopen();
  EXPECT_EQ(found(), (Ids{7, 8}));
  EXPECT_EQ(found(0, 9, 2), Ids{9});
  EXPECT_EQ(found(0, 9, 0), Ids{});
  ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  EXPECT_EQ(found(0, 7.5), Ids{7});
  // The source has no points here, so a second build would also have lost 7, 8 and 9.
  EXPECT_EQ(builds, 1);

  // A search alone changes no byte.
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const Bytes file = getFile(directory + "A.X22");
  const Bytes control = getFile(directory + "A.XCF");
  handle = open("A");
  EXPECT_EQ(found(), (Ids{7, 8}));
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  EXPECT_EQ(getFile(directory + "A.X22"), file);
  EXPECT_EQ(getFile(directory + "A.XCF"), control);
  handle = open("A");
}

TEST_F(SpatialIndexTest, AFailedCallLeavesItAsItWas) {
  ASSERT_EQ(add(1, 1), KV7_OK);
  ASSERT_EQ(add(2, 2), KV7_OK);
  // All three changes succeed inside the call, and only the status returned at the end makes it
  // fail. The searches below must then find points 1 and 2 in tree 1 and nothing in tree 2.
  EXPECT_EQ(on([&](storage::SpatialIndex& index) {
              EXPECT_EQ(index.remove(1, pointAt(1, 1)), Status::ok);
              EXPECT_EQ(index.update(1, pointAt(2, 2), 2, pointAt(2, 5)), Status::ok);
              EXPECT_EQ(index.add(1, pointAt(3, 3)), Status::ok);
              return Status::referenceViolated;
            }),
            KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(found(), (Ids{1, 2}));
  EXPECT_EQ(found(0, 9, 2), Ids{});
  EXPECT_EQ(on([&](storage::SpatialIndex& index) {
              return index.update(1, pointAt(2, 2), 1, pointAt(2, 5));
            }),
            KV7_OK);
  EXPECT_EQ(found(4, 6), Ids{2});
  // Still one build: the changes were taken back without asking the source, which would have
  // delivered no points.
  EXPECT_EQ(builds, 1);
}

TEST_F(SpatialIndexTest, IsBuiltAnewWhenItCannotBeTrusted) {
  sourceCount = 3;
  // Point 4 is unknown to the source, so its absence later proves that the index was built from
  // the source and not read from the file.
  ASSERT_EQ(add(4, 4), KV7_OK);
  EXPECT_EQ(found(), (Ids{1, 2, 3, 4}));
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const Bytes sound = getFile(directory + "A.X22");

  // Expects the job to be closed and leaves it closed. The first session must build once; the
  // second must find the same points with the count still at 1, which shows that the new index was
  // stored.
  const auto expectBuilt = [&](const char* why) {
    builds = 0;
    handle = open("A");
    EXPECT_EQ(found(), (Ids{1, 2, 3})) << why;
    EXPECT_EQ(builds, 1) << why;
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    handle = open("A");
    EXPECT_EQ(found(), (Ids{1, 2, 3})) << why;
    EXPECT_EQ(builds, 1) << why;
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  };
  ASSERT_EQ(platform::removeFile(directory + "A.X22"), platform::FileError::none);
  expectBuilt("missing");
  putFile(directory + "A.X22", Bytes(sound.begin(), sound.begin() + 100));
  expectBuilt("cut");
  Bytes damaged = sound;
  // The first 64 bytes and the length stay as they were, so neither a short file nor a changed
  // start gives the damage away.
  std::fill(damaged.begin() + 64, damaged.end(), 'x');
  putFile(directory + "A.X22", damaged);
  expectBuilt("damaged");

  // Changes while it was switched off.
  handle = open("A");
  // The add reports success although the index is off. Point 9 is not among the source's points,
  // so the build in the next session yields 1, 2 and 3 again.
  EXPECT_EQ(on([](storage::SpatialIndex& index) {
              index.isOn = false;
              return index.add(1, pointAt(9, 9));
            }),
            KV7_OK);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  expectBuilt("switched off");
  handle = open("A");
}

// It may be met by a change long after the index was opened.
TEST_F(SpatialIndexTest, ADamagedNodeRefusesNoChange) {
  sourceCount = 1'000;
  EXPECT_EQ(found().size(), sourceCount);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const Bytes sound = getFile(directory + "A.X22");
  const Bytes control = getFile(directory + "A.XCF");  // names the trees
  int rebuilt = 0;
  // Each round spoils 100 bytes, 1,000 further on than the last; the condition keeps the spoilt
  // stretch inside the file.
  for (std::size_t place = 100; place + 100 < sound.size(); place += 1'000) {
    SCOPED_TRACE(place);
    Bytes damaged = sound;
    std::fill_n(damaged.begin() + static_cast<std::ptrdiff_t>(place), 100, 'x');
    putFile(directory + "A.X22", damaged);
    // The round before may have rewritten the control file, so it is put back along with the map
    // it belongs to.
    putFile(directory + "A.XCF", control);
    sourceCount = 1'000;
    builds = 0;
    handle = open("A");
    for (std::uint32_t id = 1; id <= 1'000; id += 50) {  // the second change relies on the first
      EXPECT_EQ(on([&](storage::SpatialIndex& index) {
                  // Every 50th point goes to tree 2 and back within one call, so a build set off
                  // by either change must not lose the other. Afterwards tree 1 must hold all
                  // 1,000 points and tree 2 none.
                  const Status status = index.update(1, pointAt(id, id), 2, pointAt(id, id));
                  return status == Status::ok ? index.update(2, pointAt(id, id), 1, pointAt(id, id))
                                              : status;
                }),
                KV7_OK);
    }
    EXPECT_EQ(found().size(), sourceCount);
    EXPECT_EQ(found(0, 1e9, 2), Ids{});
    rebuilt += builds;
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
  // Guards against a run in which the damage was hardly ever met and the checks above proved
  // little.
  EXPECT_GT(rebuilt, 5);
  handle = open("A");
}

// What is missing then may be readable the next time.
TEST_F(SpatialIndexTest, WithAGapItIsBuiltAgainInTheNextSession) {
  sourceCount = 3;
  hasGap = true;
  EXPECT_EQ(found(), (Ids{1, 2, 3}));
  EXPECT_EQ(add(3, 3), KV7_OK);
  // Within the session the index with a gap is used as it is, for searches and changes alike.
  EXPECT_EQ(builds, 1);
  sourceCount = 4;
  hasGap = false;
  reopen();
  EXPECT_EQ(found(), (Ids{1, 2, 3, 4}));
  reopen();
  EXPECT_EQ(found(), (Ids{1, 2, 3, 4}));
  // The second build had no gap, so the last reopening reads the stored index instead of building
  // a third time.
  EXPECT_EQ(builds, 2);
}

TEST_F(SpatialIndexTest, ABuildThatFailsIsReportedAndTriedAgain) {
  sourceStatus = Status::noMemory;
  EXPECT_EQ(add(1, 1), KV7_NO_MEMORY);
  EXPECT_FALSE(exists("A.X22"));
  EXPECT_FALSE(exists("A.X22~"));
  // This source throws instead of returning a status; the caller must still get KV7_NO_MEMORY, and
  // no A.X22~ may remain.
  storage::spatialSources.features = [](Job&, const storage::SpatialSink&) -> Status {
    throw std::bad_alloc();
  };
  sourceStatus = Status::ok;
  EXPECT_EQ(add(1, 1), KV7_NO_MEMORY);
  EXPECT_FALSE(exists("A.X22~"));
  storage::spatialSources.features = nullptr;
  sourceStatus = Status::ok;
  // The same open job recovers as soon as the sources work, without being reopened.
  EXPECT_EQ(add(1, 1), KV7_OK);
  EXPECT_EQ(found(), Ids{1});
}

// One place of the records cannot be read. Who can add points with a sound map can do so without.
TEST_F(JobTest, ABadSectorKeepsNoPointFromTheMap) {
  // Fails each read of one file that covers the byte at place. With place 2048, a read of 1,024
  // bytes from 2048 fails, while one from 1024 ends just before it and passes.
  struct BadSector : ScopedHook {
    BadSector(std::string file, std::uint64_t offset) : path(std::move(file)), place(offset) {}
    Verdict before(const platform::FileEvent& event) override {
      const bool fails = event.call == platform::FileCall::read && event.path == path &&
                         event.offset <= place && place < event.offset + event.size;
      return {fails ? platform::FileError::failed : platform::FileError::none};
    }
    const std::string path;
    const std::uint64_t place;
  };
  short handle = newJob("A");
  std::array<char, 1'500> blob{};  // more than a page holds
  for (int number = 1; number <= 20; ++number) {
    KV7_PNTCOORD point;
    std::snprintf(point.info.PointID, sizeof point.info.PointID, "B%d", number);
    // System 3 with datum 1 belongs to tree 1, so these points do go on the map.
    point.coord.CSysK = 3;
    point.coord.DatmK = 1;
    point.coord.X = number;
    point.coord.blob = blob.data();
    point.coord.blobSize = blob.size();
    ASSERT_EQ(KV7_Add(handle, point, nullptr, nullptr), KV7_OK);
  }
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  const std::string records = directory + "A.X01";
  const std::string map = directory + "A.X22";
  const Bytes sound[] = {getFile(records), getFile(map), getFile(directory + "A.XCF")};
  int compared = 0;
  for (std::uint64_t place = 1024; place < sound[0].size(); place += 1024) {
    // Restores all three files first, so both runs start from the same state. Without the map an
    // empty file is written in its place. The hook is set after opening and lasts until the job is
    // closed, so opening itself meets no bad read.
    const auto addWith = [&](bool hasMap) {
      putFile(records, sound[0]);
      putFile(map, hasMap ? sound[1] : Bytes());
      putFile(directory + "A.XCF", sound[2]);
      handle = open("A");
      const BadSector bad(records, place);
      const short status = addToMap(handle, 101);
      EXPECT_EQ(KV7_Close(handle), KV7_OK);
      return status;
    };
    // Where the add fails even with the map, the bad place hits something it needs anyway, and
    // there is nothing to compare.
    if (addWith(true) == KV7_OK) {
      EXPECT_EQ(addWith(false), KV7_OK) << place;
      ++compared;
    }
  }
  EXPECT_GT(compared, 5);
  handle = open("A");  // the sector was replaced
  EXPECT_GE(pointsOnMap(handle), 20U);
}

// Counters: 0 objects added.
const ChildProgram mapper("mapper", [](ChildContext& context) {
  // The child runs outside the fixture and has to install the source itself.
  storage::spatialSources = {source, nullptr};
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(context.arguments[0].c_str()), KV7_OK);
  KV7_PROJECT project;
  std::strcpy(project.name, "A");
  short handle = 0;
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  for (std::uint32_t id = 1; id <= 5; ++id) {
    EXPECT_EQ(storage::onJob(handle,
                             [&](Job& job) { return job.spatialIndex().add(1, pointAt(id, id)); }),
              KV7_OK);
    // Counted only after the add has returned, so the counter never runs ahead of the finished
    // adds.
    ++context.counters[0];
  }
  EXPECT_EQ(KV7_Close(handle), KV7_OK);
  return 0;
});

TEST_F(SpatialIndexTest, AKilledProcessLeavesAMark) {
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  bool isDone = false;
  // Each round starts the child with the next value of call, until one runs to its end and returns
  // 0.
  for (std::uint64_t call = 1; !isDone; ++call) {
    ChildProcess child(mapper, {directory}, {call, 1});
    isDone = child.wait() == 0;
    // The source now yields just the points whose adds were finished. With a counter of 3 the
    // search must find three points; a leftover map holding a fourth would fail the check.
    sourceCount = static_cast<std::uint32_t>(child.counter(0));
    handle = open("A");
    ASSERT_EQ(found().size(), sourceCount) << call;
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    (void)platform::removeFile(directory + "A.X22");
  }
  handle = open("A");
}

TEST_F(SpatialIndexTest, ChoosesTreesByKind) {
  KV7_COORD coord;
  // Each row holds system, datum and the expected tree.
  for (const auto& [system, datum, tree] : {std::array{2, 0, 0},
                                            {3, 1, 1},
                                            {3, 2, 2},
                                            {3, 0, noTree},
                                            {2, 2, noTree},
                                            {0, 0, noTree}}) {
    coord.CSysK = static_cast<std::uint8_t>(system);
    coord.DatmK = static_cast<std::uint8_t>(datum);
    EXPECT_EQ(KV7_PointQuadTree(coord), tree);
  }
  coord.CSysK = 2;
  coord.DatmK = 0;
  // The same system and datum gave tree 0 in the first row; the coordinate class alone now keeps
  // the point off the map.
  coord.coordinateClass = '2';
  EXPECT_EQ(KV7_PointQuadTree(coord), noTree);
}

}  // namespace
}  // namespace surveyjob::test
