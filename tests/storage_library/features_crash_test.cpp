// Processes that die while they change features.
#include <filesystem>
#include <functional>

#include "storage_library/feature_support.h"
#include "support/directory_image.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

// Kills a writing process, or replays its disk writes up to a power cut, and then opens the job to
// see which geometry it holds. A line tells its version by its height on the map, so the height
// shows how far the updates got, and the segment count shows whether the rest belongs to the same
// version. The first test runs the writer in child processes. The other two record disk events and
// build copies of the files as a cut may leave them.
constexpr int updates = 4;

/// Large and small ones in turn: a geometry moves out of its record and back.
GMP::RefCountPtrC<GMP::Polyline2DC> lineOf(std::uint64_t version) {
  // Versions 1 and 2 have 2,000 points, 3 has 3 points, 4 and 5 have 2,000 again. Four updates in
  // a row therefore go from large to small and back, whatever version they start from.
  return longLine(version % 3 == 0 ? 3 : largeLine, static_cast<double>(version));
}

// Serves the child process as well as the tests. The job has the same name everywhere, so the
// directory alone decides whether the original or a copy is opened. ASSERT cannot be used in a
// function that returns a value, hence EXPECT.
short openJob(const std::string& directory) {
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
  KV7_PROJECT project;
  setText(project.name, "Job");
  short handle = 0;
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  return handle;
}

const ChildProgram writer("writer of features", [](ChildContext& context) {
  const short job = openJob(context.arguments[0]);
  KV7_FEATURE feature;
  setText(feature.FeatId, "line");
  feature.key = static_cast<std::uint32_t>(std::stoul(context.arguments[1]));
  const std::uint64_t version = std::stoull(context.arguments[2]);
  for (int i = 1; i <= updates; ++i) {
    feature.SetGeometry(lineOf(version + i).get());
    EXPECT_EQ(KV7_Update(job, feature, 0), KV7_OK);
    // Counts only updates that have returned. A kill between the return and this line leaves the
    // counter one behind the file, which the parent has to allow for.
    ++context.counters[0];
  }
  // Gives the kills an insertion and a deletion to hit as well. A child that dies between the two
  // leaves this feature behind, and the parent removes it before the next round.
  KV7_FEATURE second;
  setText(second.FeatId, "second");
  second.SetGeometry(lineOf(1).get());
  EXPECT_EQ(KV7_Add(job, second, 0), KV7_OK);
  EXPECT_EQ(KV7_DelByKey(job, second, 0), KV7_OK);
  EXPECT_EQ(KV7_Close(job), KV7_OK);
  return 0;
});

using FeaturesCrash = FeatureTest;

TEST_F(FeaturesCrash, AKilledWriterLeavesTheOldGeometryOrTheNewOne) {
  const std::uint32_t number = addFeature("line", lineOf(0).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  std::uint64_t version = 0;
  bool isDone = false;
  int kills = 0;
  // The number goes up by two until a child lives to its end, so later rounds let the writer get
  // further.
  for (std::uint64_t call = 1; !isDone; call += 2) {
    SCOPED_TRACE(call);
    ChildProcess child(writer, {directory, std::to_string(number), std::to_string(version)},
                       {call, static_cast<std::uint32_t>(call)});
    isDone = child.wait() == 0;
    kills += isDone ? 0 : 1;

    const short handle = openJob(directory);
    const Geometry geometry = geometryOf(read(number, handle));
    const auto* line = dynamic_cast<const GMP::Polyline2DC*>(geometry.get());
    ASSERT_TRUE(line);
    const auto stored = static_cast<std::uint64_t>(line->GetToPoint()->GetVertex().GetY());
    const std::uint64_t known = version + child.counter(0);
    // With version 4 and a counter of 2, version 6 was acknowledged and must be there; 7 may be,
    // if its update was under way. After all four updates nothing newer can exist, so the upper
    // bound drops to the known version.
    ASSERT_GE(stored, known);
    ASSERT_LE(stored, known + (child.counter(0) < updates ? 1 : 0));
    ASSERT_EQ(line->GetSegmentCount(), lineOf(stored)->GetSegmentCount());
    // The next child counts on from what is really stored, not from what was acknowledged.
    version = stored;

    Numbers all = walk(handle, KV7_KEYTYPE::FeatureNumber);
    ASSERT_EQ(onMap(handle, area(-1e6, -1e6, 1e6, 1e6)), all);
    const auto height = static_cast<double>(stored);
    // The map must deliver the feature once at the height just read, so its entry there has to
    // match the record.
    const Numbers there = onMap(handle, area(0, height - 0.1, 1, height + 0.1));
    ASSERT_EQ(std::ranges::count(there, number), 1);
    ASSERT_LE(all.size(), 2U);
    if (all.size() == 2) {
      KV7_FEATURE second = read(all[0] == number ? all[1] : all[0], handle);
      Geometry whole;
      ASSERT_EQ(second.GetGeometry(whole), KV7_OK);
      ASSERT_EQ(KV7_DelByKey(handle, second, 0), KV7_OK);
    }
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
  // Guards against a loop that ends early and proves nothing: more than 20 children must have died
  // first.
  EXPECT_GT(kills, 20);
}

// At security level low geometries and records wait. Whatever ends that makes both safe.
TEST_F(FeaturesCrash, APowerCutTakesNoGeometryThatWaitsNoMore) {
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string copy = directory + "copy/";
  std::uint32_t features = 0;
  short handle = 0;
  // Closing comes last because the other two leave a handle that the next round still uses.
  const std::function<short()> ends[] = {
      [&] { return KV7_SetSecurityLevel(handle, KV7_SECLEVEL::High); },
      [&] { return KV7_CloseAllPrjFiles(handle); },
      [&] { return KV7_Close(handle); },
  };
  KV7_PROJECT project;
  setText(project.name, "Job");
  ASSERT_EQ(KV7_Remove(project, 0), KV7_OK);
  Random random(5);
  DirectoryImage image;
  TestDisk disk;
  // The job is created anew while the disk is being recorded, because the image starts empty and
  // can only know files whose events it has seen from the beginning.
  ASSERT_EQ(KV7_Create(project), KV7_OK);
  handle = openJob(directory);
  for (const auto& end : ends) {
    ASSERT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
    addFeature("line" + std::to_string(++features), lineOf(1).get(), 0, handle);
    KV7_FEATURE first = read(1, handle);
    first.SetGeometry(lineOf(features).get());
    ASSERT_EQ(KV7_Update(handle, first, 0), KV7_OK);
    ASSERT_EQ(end(), KV7_OK);
    for (const DiskEvent& event : disk.events()) {
      if (event.path.starts_with(directory)) {
        image.apply(event);
      }
    }
    for (int cut = 0; cut < 5; ++cut) {
      ASSERT_EQ(platform::makeDirectories(copy), platform::FileError::none);
      for (const auto& [path, bytes] : image.afterPowerCut(random)) {
        putFile(copy + path.substr(directory.size()), bytes);
      }
      KV7_ForceProjectListRefresh(false);
      const short left = openJob(copy);
      const Numbers all = walk(left, KV7_KEYTYPE::FeatureNumber);
      ASSERT_EQ(all.size(), features);
      for (const std::uint32_t number : all) {
        const Geometry geometry = geometryOf(read(number, left));
        const auto* line = dynamic_cast<const GMP::Polyline2DC*>(geometry.get());
        ASSERT_TRUE(line);
        // Feature 1 is redrawn in each round and the others stay at height 1. In round 3 it stands
        // at 3, and features 2 and 3 at 1.
        ASSERT_EQ(line->GetToPoint()->GetVertex().GetY(), number == 1 ? features : 1);
      }
      ASSERT_EQ(KV7_Close(left), KV7_OK);
      std::filesystem::remove_all(copy);
    }
    ASSERT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
    // The copy lies below the directory, so its events would pass the path filter above and get
    // into the image in the next round.
    disk.clearEvents();
  }
}

// The files lose their unflushed writes independently of each other.
TEST_F(FeaturesCrash, APowerCutLeavesTheOldGeometryOrTheNewOne) {
  const std::uint32_t number = addFeature("line", lineOf(1).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  std::vector<DiskImage> images = imagesOf(directory);

  std::vector<DiskEvent> events;
  std::vector<std::size_t> acknowledged;  // the events before the update of each version returned
  {
    const short handle = openJob(directory);
    // Read before the recording starts, so that the events begin with the first update.
    KV7_FEATURE feature = read(number, handle);
    TestDisk disk;
    for (std::uint64_t version = 2; version <= 5; ++version) {
      feature.SetGeometry(lineOf(version).get());
      ASSERT_EQ(KV7_Update(handle, feature, 0), KV7_OK);
      acknowledged.push_back(disk.events().size());
    }
    // Taken before the job is closed, so that what closing writes cannot help the last update.
    events = disk.events();
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }

  const std::string copy = directory + "copy/";
  ASSERT_EQ(platform::makeDirectories(copy), platform::FileError::none);
  Random random(5);
  for (std::size_t done = 0; done <= events.size(); ++done) {
    SCOPED_TRACE(done);
    for (const DiskImage& image : images) {
      const std::string path = copy + image.path().substr(directory.size());
      (void)platform::removeFile(path);
      putFile(path, image.afterPowerCut(random));
    }
    const short handle = openJob(copy);
    const Geometry geometry = geometryOf(read(number, handle));
    const auto* line = dynamic_cast<const GMP::Polyline2DC*>(geometry.get());
    ASSERT_TRUE(line);
    const auto stored = static_cast<std::uint64_t>(line->GetToPoint()->GetVertex().GetY());
    // With updates that returned after 8 and 15 events, a cut after 16 gives 1 + 2 = 3: version 3
    // must be there and version 4 may be. Inside the lambda, events is one of these counts and
    // hides the vector.
    const auto known = 1 + static_cast<std::uint64_t>(std::ranges::count_if(
                               acknowledged, [&](std::size_t events) { return events <= done; }));
    ASSERT_GE(stored, known);
    ASSERT_LE(stored, known + 1);
    ASSERT_EQ(line->GetSegmentCount(), lineOf(stored)->GetSegmentCount());
    const auto height = static_cast<double>(stored);
    ASSERT_EQ(onMap(handle, area(0, height, 1, height)), Numbers{number});
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    // Applied after the check, so the first round sees the files before any update and the last
    // one sees them with all events.
    if (done < events.size()) {
      for (DiskImage& image : images) {
        image.apply(events[done]);
      }
    }
  }
  EXPECT_GT(events.size(), 20U);
}

}  // namespace
}  // namespace surveyjob::test
