// Features beside a failing disk and in damaged files: what is lost, and what is not.
#include <bit>
#include <filesystem>
#include <functional>
#include <map>

#include "storage_library/feature_support.h"
#include "storage_library/map_support.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;
using FeatureFailures = FeatureTest;

// Each call to the disk fails once, up to the one that completes the change.
TEST_F(FeatureFailures, AFailingDiskLeavesTheGeometryThatItHad) {
  // With largeLine points a geometry needs room in Job.X24 as well as in Job.X16, so a change
  // touches both files.
  const std::uint32_t number = addFeature("line", longLine(largeLine, 1).get());
  ASSERT_EQ(onMap(job, everywhere), Numbers{number});
  // The features, points and height given are those before the work. They must hold after each
  // failure, since the next attempt starts from them.
  const auto failEachCall = [&](const std::function<short()>& work, const Numbers& features,
                                int points, double height) {
    int failures = 0;
    for (std::uint64_t call = 1;; ++call) {
      SCOPED_TRACE("call " + std::to_string(call));
      short status = 0;
      {
        // The disk fails only inside this block. The checks below read through a sound one, so
        // they see what the failure left behind.
        TestDisk disk(false);
        disk.failAt(call, platform::FileError::diskFull);
        status = work();
      }
      if (status == KV7_OK) {
        break;
      }
      ++failures;
      ASSERT_EQ(heightOf(number, points), height);
      ASSERT_EQ(onMap(job, everywhere), features);
      ASSERT_EQ(walk(job, KV7_KEYTYPE::FeatureNumber), features);
      // Ends the loop if the work keeps failing however late the fault comes.
      ASSERT_LT(call, 300U);
    }
    // Without a failure the checks inside the loop would not have run at all.
    EXPECT_GT(failures, 0);
  };
  std::uint32_t added = 0;
  failEachCall(
      [&] {
        KV7_FEATURE second = feature("second", longLine(largeLine, 2).get());
        const short status = KV7_Add(job, second, 0);
        // A feature gets its number only when it was added, so the caller can't mistake a failed
        // one for a stored one. The last attempt succeeds and leaves its number in added.
        EXPECT_EQ(second.key == 0, status != KV7_OK);
        EXPECT_NE(status, KV7_INVALID_DATA);  // it would seem that the geometry is to blame
        added = second.key;
        return status;
      },
      {number}, largeLine, 1);
  const Numbers both = {number, added};
  const auto change = [&](const Geometry& geometry) {
    // Each attempt reads the feature anew, so it builds on what the files hold after the last
    // failure and not on an object that a failed update has touched.
    return [this, number, geometry] {
      KV7_FEATURE changed = read(number);
      EXPECT_EQ(changed.SetGeometry(geometry.get()), KV7_OK);
      return KV7_Update(job, changed, 0);
    };
  };
  // Large to large, large to small and small to large: each step expects what the one before has
  // stored. The second, for example, must keep largeLine + 1 points at height 3 until it succeeds
  // with 3 points at height 4.
  failEachCall(change(longLine(largeLine + 1, 3)), both, largeLine, 1);
  failEachCall(change(longLine(3, 4)), both, largeLine + 1, 3);
  failEachCall(change(longLine(largeLine, 5)), both, 3, 4);
  // Taken while the parts of both large lines are in the file. If the deletion gives its room back
  // despite all the failed attempts, a third line of the same length fits without growing the
  // file.
  const std::uint64_t size = getFile(directory + "Job.X24").size();
  failEachCall(
      [&] {
        KV7_FEATURE gone;
        gone.key = added;
        return KV7_DelByKey(job, gone, 0);
      },
      both, largeLine, 5);
  EXPECT_EQ(onMap(job, everywhere), Numbers{number});
  addFeature("third", longLine(largeLine, 6).get());
  EXPECT_EQ(getFile(directory + "Job.X24").size(), size);
}

/// From one of its calls on, nothing reaches a file any more.
class DyingFile : public ScopedHook {
public:
  // As many calls as lastCall still succeed. With 2, the count goes to 1 and 0 for two calls that
  // pass, and the third makes it -1 and fails, as do all after it. With 0 the first one fails.
  DyingFile(std::string path, int lastCall) : path_(std::move(path)), left_(lastCall) {}
  // True once a call has been refused. False after a change means that all of its calls got
  // through.
  bool isDead() const { return left_ < 0; }

private:
  Verdict before(const platform::FileEvent& event) override {
    // Reads pass even when the file is dead, and they don't use up the count. Opening is counted,
    // so a file with no calls left can't be opened either.
    const bool isCounted = event.path == path_ && event.call != platform::FileCall::read;
    // The count goes down only for calls that matter, because the left side is checked first.
    return isCounted && --left_ < 0 ? Verdict{platform::FileError::failed} : Verdict{};
  }

  const std::string path_;
  int left_;
};

// Then a change that has failed may be there all the same when the file is opened again.
TEST_F(FeatureFailures, ADyingRecordFileLeavesAWholeGeometry) {
  const std::uint32_t number = addFeature("line", longLine(largeLine, 0).get());
  int deaths = 0;
  double height = 0;
  for (int lastCall = 0;; ++lastCall) {
    SCOPED_TRACE(lastCall);
    // Read before the file begins to die, so the calls counted below belong to the update.
    KV7_FEATURE changed = read(number);
    EXPECT_EQ(changed.SetGeometry(longLine(largeLine, height + 1).get()), KV7_OK);
    ASSERT_EQ(onMap(job, everywhere), Numbers{number});
    short status = KV7_OK;
    {
      DyingFile file(directory + "Job.X16", lastCall);
      status = KV7_Update(job, changed, 0);
      // The update needed no more than lastCall calls, so every earlier point of death has been
      // tried.
      if (!file.isDead()) {
        break;
      }
    }
    ++deaths;
    (void)KV7_CloseAllPrjFiles(job);
    // The files were closed after the death, so this comes from the file and not from what the job
    // had in memory.
    const double now = heightOf(number, largeLine);
    // The new height is right with any status, the old one only if the update reported a failure.
    // An update that says KV7_OK and leaves the old height would have lost data.
    ASSERT_TRUE(now == height + 1 || (now == height && status != KV7_OK)) << now;
    // The area is flat and lies exactly at the height found, so a map that still has the line at
    // the other height fails here.
    ASSERT_EQ(onMap(job, area(0, now, 1, now)), Numbers{number});
    // The next round starts from whichever height survived. One more than that always tells new
    // from old.
    height = now;
  }
  EXPECT_GT(deaths, 2);
}

TEST_F(FeatureFailures, AFileOfGeometriesThatTakesNothingCanBeClosed) {
  // Three points need no room in Job.X24, so that file comes into play only with the larger
  // geometry set next.
  KV7_FEATURE changed = read(addFeature("line", longLine(3, 0).get()));
  ASSERT_EQ(changed.SetGeometry(longLine(largeLine, 1).get()), KV7_OK);
  {
    const DyingFile file(directory + "Job.X24", 0);
    EXPECT_NE(KV7_Update(job, changed, 0), KV7_OK);
    (void)KV7_CloseAllPrjFiles(job);
    // The file is still dead, but the first closing has given up what couldn't be written.
    // Otherwise a job could not be closed as long as its disk fails.
    EXPECT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  }
  // First a record of another kind, then the same update: neither may suffer from the failure once
  // the file takes writes again.
  KV7_FREECODE code;
  EXPECT_EQ(KV7_Add(job, code), KV7_OK);
  EXPECT_EQ(KV7_Update(job, changed, 0), KV7_OK);
}

TEST_F(FeatureFailures, ADamagedRecordHidesNoOther) {
  constexpr std::size_t all = 20;
  // The heights run from 1000.5 to 1019.5, so the bytes of one height lead to one feature.
  for (std::size_t i = 0; i < all; ++i) {
    addFeature("F" + std::to_string(10 + i), longLine(2, 1'000.5 + static_cast<double>(i)).get());
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X16";
  Bytes bytes = getFile(path);
  // The height of the feature with i = 5, in the bytes that a double has in memory. The last
  // occurrence is taken, in case the file has the value more than once.
  const auto height = std::bit_cast<std::array<char, 8>>(1'005.5);  // near the end of a record
  const auto place = std::find_end(bytes.begin(), bytes.end(), height.begin(), height.end());
  ASSERT_NE(place, bytes.end());
  // Adding one changes the byte whatever it was, so the record is surely damaged.
  ++place[18];  // the record's checksum tells only what its last bytes are
  putFile(path, bytes);
  const short handle = open("Job");
  // Reading with and without the filter and in the order of two indexes must each pass over the
  // damaged record and go on to the other 19.
  for (const bool isFiltered : {false, true}) {
    ASSERT_EQ(KV7_SetFilter(handle, KV7_FEATUREFILTER()), KV7_OK);
    ASSERT_EQ(KV7_SetFeatureFilterActive(handle, isFiltered), KV7_OK);
    for (const auto key : {KV7_KEYTYPE::FeatureNumber, KV7_KEYTYPE::FeatureId}) {
      EXPECT_EQ(walk(handle, key).size(), all - 1);
    }
  }
}

TEST_F(FeatureFailures, ADamagedPartCostsOnlyItsOwnGeometry) {
  // The large line has its parts in Job.X24 and the small one doesn't, so damage to that file
  // meets just one of them.
  const std::uint32_t broken = addFeature("broken", longLine(largeLine, 1).get());
  const std::uint32_t sound = addFeature("sound", longLine(3, 2).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X24";
  Bytes bytes = getFile(path);
  // The first half stays as it was, so the file can still be opened and the damage shows when the
  // geometry is read.
  std::fill(bytes.begin() + static_cast<std::ptrdiff_t>(bytes.size() / 2), bytes.end(), '\x55');
  putFile(path, bytes);
  // Without this file the next search has to build the map from the features, and so meets the
  // broken geometry.
  ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  short handle = open("Job");
  {
    TestDisk disk(false);
    // Even a map that can't be written properly has to give the right answer to this search.
    disk.failAt(1, platform::FileError::diskFull, 0, true);
    EXPECT_EQ(onMap(handle, everywhere), Numbers{sound});
  }
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  handle = open("Job");

  // The record itself is whole: number and name can be read, and the error comes when the geometry
  // is asked for.
  KV7_FEATURE found = read(broken, handle);
  Geometry geometry;
  EXPECT_EQ(found.GetGeometry(geometry), KV7_INVALID_DATA);
  setText(found.FeatId, "renamed");
  EXPECT_EQ(KV7_Update(handle, found, 0), KV7_INVALID_DATA);  // or it would lose its geometry
  EXPECT_STREQ(read(broken, handle).FeatId, "broken");
  EXPECT_EQ(onMap(handle, everywhere), Numbers{sound});
  KV7_FEATUREFILTER filter;  // read in order, it is in every area
  // Far from both lines, so the sound one is left out. The broken one passes because nobody can
  // tell where it is, and leaving it out would hide it from the user.
  filter.rectangles[0] = area(1e5, 1e5, 2e5, 2e5);
  EXPECT_EQ(KV7_SetFilter(handle, filter), KV7_OK);
  EXPECT_EQ(walk(handle, KV7_KEYTYPE::FeatureNumber), Numbers{broken});
  EXPECT_EQ(KV7_SetFeatureFilterActive(handle, 0), KV7_OK);

  // With a new geometry there is nothing left to lose, so the update refused above is now accepted
  // and the feature comes back to the map.
  EXPECT_EQ(found.SetGeometry(longLine(4, 3).get()), KV7_OK);
  EXPECT_EQ(KV7_Update(handle, found, 0), KV7_OK);
  EXPECT_EQ(onMap(handle, everywhere), (Numbers{broken, sound}));
  EXPECT_EQ(KV7_DelByKey(handle, found, 0), KV7_OK);
  EXPECT_EQ(onMap(handle, everywhere), Numbers{sound});
}

TEST_F(FeatureFailures, WithoutTheMapItIsBuiltAnewLater) {
  const auto all = oneOfEach(0, 0);
  const std::uint32_t first = addFeature("first", all[1].get());
  // From here on changes don't reach the map. It still has the first feature, which is deleted
  // below, and lacks the second, so using it unchanged after opening would be wrong in both ways.
  ASSERT_EQ(KV7_SetQuadTreeActive(job, 0), KV7_OK);
  const std::uint32_t second = addFeature("second", all[3].get());
  KV7_FEATURE gone = read(first);
  ASSERT_EQ(KV7_DelByKey(job, gone, 0), KV7_OK);
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_EQ(onMap(open("Job"), everywhere), Numbers{second});
}

TEST_F(FeatureFailures, ALostPartsFileCostsOnlyWhatWasInIt) {
  const std::uint32_t small = addFeature("small", longLine(3, 1).get());
  const std::uint32_t large = addFeature("large", longLine(largeLine, 2).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X24";
  Bytes bytes = getFile(path);
  std::fill_n(bytes.begin() + 8, 50, 'x');  // what its header knows of free room
  putFile(path, bytes);
  short handle = open("Job");
  EXPECT_EQ(geometryOf(read(small, handle))->GetGeometryType(), 4);
  EXPECT_EQ(geometryOf(read(large, handle))->GetGeometryType(), 4);
  // Room for this one has to be found without the header's knowledge. Taking a place that is in
  // use would destroy the large line, which is therefore read again afterwards.
  KV7_FEATURE more = feature("more", longLine(largeLine, 3).get());
  EXPECT_EQ(KV7_Add(handle, more, 0), KV7_OK);
  EXPECT_EQ(geometryOf(read(large, handle))->GetGeometryType(), 4);

  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  // Read again, since the file now has the parts of the third line too.
  bytes = getFile(path);
  Geometry lost;
  // An empty file and one of zeros with the full length. Both exist but can't be used, which is
  // not the same as a file that is gone.
  for (const Bytes& damaged : {Bytes(), Bytes(bytes.size(), 0)}) {
    putFile(path, damaged);
    handle = open("Job");
    EXPECT_EQ(geometryOf(read(small, handle))->GetGeometryType(), 4);
    EXPECT_EQ(read(large, handle).GetGeometry(lost), KV7_INVALID_DATA);
    // A large geometry is refused rather than written into a file whose contents are unknown. The
    // small one below does without the file and is accepted.
    KV7_FEATURE refused = feature("refused", longLine(largeLine, 4).get());
    EXPECT_EQ(KV7_Add(handle, refused, 0), KV7_INVALID_DATA);
    addFeature("small" + std::to_string(damaged.size()), longLine(3, 5).get(), 0, handle);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
  // The rounds above must not have touched the record of the large line: with its parts back, it
  // is whole again.
  putFile(path, bytes);
  handle = open("Job");
  EXPECT_EQ(geometryOf(read(large, handle))->GetGeometryType(), 4);

  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  // A file that is gone is replaced by a new one, so large geometries can be added again, though
  // the old parts stay lost.
  ASSERT_EQ(platform::removeFile(path), platform::FileError::none);
  handle = open("Job");
  EXPECT_EQ(geometryOf(read(small, handle))->GetGeometryType(), 4);
  EXPECT_EQ(read(large, handle).GetGeometry(lost), KV7_INVALID_DATA);
  // The number from the first adding is taken away, so this counts as a new feature.
  more.key = 0;
  setText(more.FeatId, "again");
  EXPECT_EQ(KV7_Add(handle, more, 0), KV7_OK);
}

// A process that is killed loses what waits at security level low, but not what was there before.
TEST_F(FeatureFailures, FormerPartsStayUntilTheChangeIsOnTheDisk) {
  KV7_FEATURE changed = read(addFeature("changed", longLine(largeLine, 1).get()));
  KV7_FEATURE deleted = read(addFeature("deleted", longLine(largeLine, 2).get()));
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  changed.SetGeometry(longLine(largeLine, 3).get());
  ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
  ASSERT_EQ(KV7_DelByKey(job, deleted, 0), KV7_OK);
  const std::string features = directory + "Job.X16";
  const std::string parts = directory + "Job.X24";
  // Both files as a killed process would leave them, taken before closing writes what still waits.
  const Bytes killed[] = {getFile(features), getFile(parts)};
  ASSERT_EQ(KV7_Close(job), KV7_OK);

  // The file now has room for three large lines, at heights 1, 2 and 3. The first two are free
  // after a regular closing, so the two lines added next must fit without growing it.
  const std::size_t size = getFile(parts).size();
  short handle = open("Job");
  for (const char* id : {"second", "third"}) {  // in the room of the former ones
    addFeature(id, longLine(largeLine, 4).get(), 0, handle);
  }
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  EXPECT_EQ(getFile(parts).size(), size);

  // Back to the moment of the kill. The records there still point to the former parts, which must
  // not have been overwritten or given away by then.
  putFile(features, killed[0]);
  putFile(parts, killed[1]);
  handle = open("Job");
  // The heights from before the update and the deletion: neither had reached the disk.
  for (const auto& [number, height] : {std::pair{changed.key, 1}, {deleted.key, 2}}) {
    const Geometry geometry = geometryOf(read(number, handle));
    const auto& line = dynamic_cast<const GMP::Polyline2DC&>(*geometry);
    EXPECT_EQ(line.GetToPoint()->GetVertex().GetY(), height);
  }
}

// The map is built when a point is added, and features cannot be read at that moment.
TEST_F(FeatureFailures, ComeBackToTheMapWhenTheirFilesDo) {
  const std::uint32_t number = addFeature("line", longLine(3, 1).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  // Makes the next change to the map build it from the files, at a moment when the features are
  // unreadable.
  ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  const std::string path = directory + "Job.X16";
  const Bytes whole = getFile(path);
  // The length stays the same, so it is the contents that can't be used.
  putFile(path, Bytes(whole.size(), 'x'));
  short handle = open("Job");
  KV7_PNTCOORD point;
  setText(point.info.PointID, "P");
  point.coord = coordinateOf('A', 0);
  // A point doesn't depend on the features, so their damage must not keep it from being added.
  EXPECT_EQ(KV7_Add(handle, point, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  putFile(path, whole);
  // A map built without the features must not pass for complete, or the line would stay hidden
  // from now on.
  handle = open("Job");
  EXPECT_EQ(onMap(handle, everywhere), Numbers{number});

  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  handle = open("Job");
  {
    // This time the contents are whole, but the file can't be opened while the map is built.
    const DyingFile file(path, 0);
    EXPECT_EQ(addToMap(handle, 1), KV7_OK);
  }
  EXPECT_EQ(onMap(handle, everywhere), Numbers{number});  // it can be opened again
}

// What is on a medium that is away for a moment is not missing, neither now nor later. The system
// may leave an empty folder in its place.
TEST_F(FeatureFailures, AreOverWhenTheMediumIsBack) {
  ASSERT_EQ(addToMap(job, 1), KV7_OK);
  const Numbers all = {addFeature("line", longLine(3, 1).get())};
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  const short handle = open("Job");
  // The directory ends with a separator, which is cut off so that the new name lies beside it and
  // not inside it.
  const std::string away = directory.substr(0, directory.size() - 1) + " away";
  for (const bool isThere : {false, true}) {
    // On the way back the rename has to replace the empty folder. On POSIX systems this works only
    // while it is empty, so the job must not have created a file there.
    isThere ? std::filesystem::rename(away, directory) : std::filesystem::rename(directory, away);
    std::filesystem::create_directory(directory);
    KV7_FEATURE found;
    KV7_ITERATORSTATE state;
    // While the medium is away this has to be an error. A report that there are no records would
    // look like an empty job.
    EXPECT_EQ(KV7_Read(handle, found, state, First, 0), isThere ? KV7_OK : KV7_INVALID_DATA);
    EXPECT_EQ(onMap(handle, everywhere), isThere ? all : Numbers());
  }
}

// A medium that was write-protected when the job was opened, with or without its map.
TEST_F(FeatureFailures, AreOverWhenTheDiskTakesWrites) {
  struct Protected : ScopedHook {
    Verdict before(const platform::FileEvent& event) override {
      // Limits the refused openings to the job's own files. Creating a file fails wherever it is.
      const bool isOfJob = event.path.find("Job.X") != std::string::npos;
      const bool fails =
          event.call == platform::FileCall::create ||
          (event.call == platform::FileCall::open && isOfJob && !event.path.ends_with("CF") &&
           ++opened[event.path] % 2 == 1);  // the second attempt is only to read
      return {fails ? platform::FileError::readOnlyMedium : platform::FileError::none};
    }
    // Counted for each path, so every file has its own first attempt to write and second one to
    // read.
    std::map<std::string, int> opened;
  };
  Numbers all = {addFeature("first", longLine(largeLine, 1).get())};
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  // The first round opens the job with its map. The second does without, because the end of the
  // first removes it.
  for (const char* const id : {"second", "third"}) {
    short handle = 0;
    {
      const Protected disk;
      handle = open("Job");
      EXPECT_EQ(onMap(handle, everywhere), all);
    }
    // The same handle goes on after the protection has ended, so the files must be opened for
    // writing without closing the job.
    all.push_back(addFeature(id, longLine(largeLine, 2).get(), 0, handle));
    EXPECT_EQ(onMap(handle, everywhere), all);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  }
}

// Each place of the map's file is damaged once. What is not met at the start of a search is met
// when it goes on.
TEST_F(FeatureFailures, ADamagedMapHidesNothing) {
  Numbers all;
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  for (int i = 0; i < 500; ++i) {
    all.push_back(addFeature("F" + std::to_string(i), longLine(2, i).get()));
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X22";
  const Bytes sound = getFile(path);
  // Put back with the map in each round, since building the map anew may change it. The two have
  // to belong together.
  const Bytes control = getFile(directory + "Job.XCF");  // names the trees
  // The first 64 bytes are left alone. Then 64 bytes in every 1024 are overwritten, from 64 to
  // 127, from 1088 to 1151 and so on, as long as they fit into the file.
  for (std::size_t place = 64; place + 64 < sound.size(); place += 1'024) {
    SCOPED_TRACE(place);
    Bytes damaged = sound;
    std::fill_n(damaged.begin() + static_cast<std::ptrdiff_t>(place), 64, 'x');
    putFile(path, damaged);
    putFile(directory + "Job.XCF", control);
    const short handle = open("Job");
    ASSERT_EQ(onMap(handle, everywhere), all);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
}

// The index is built anew under a search, since nobody knows where a damaged feature was.
TEST_F(FeatureFailures, ASearchGoesOnWhenTheMapIsBuiltAnew) {
  // At 20.5 it lies amid the small lines at heights 0 to 39, and it is the only one with parts in
  // Job.X24.
  addFeature("large", longLine(largeLine, 20.5).get());
  for (int i = 0; i < 40; ++i) {
    addFeature("F" + std::to_string(i), longLine(2, i).get());
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X24";
  Bytes bytes = getFile(path);
  std::fill(bytes.begin() + 64, bytes.end(), 'x');
  putFile(path, bytes);
  const short handle = open("Job");
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = everywhere;
  ASSERT_EQ(KV7_SetFilter(handle, filter), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(handle, found, state, KV7_KEYTYPE::Spatial, Equal, 0), KV7_OK);
  std::vector<std::string> ids;
  while (KV7_Read(handle, found, state, Next, 0) == KV7_OK) {
    ids.emplace_back(found.FeatId);
    // In the middle of the search the damaged feature is deleted and another added, so the map
    // changes under a state that still refers to the old one.
    if (ids.size() == 10) {
      KV7_FEATURE damaged;
      damaged.key = 1;
      ASSERT_EQ(KV7_DelByKey(handle, damaged, 0), KV7_OK);
      addFeature("more", longLine(2, 100).get(), 0, handle);
    }
  }
  std::ranges::sort(ids);
  // No feature may come twice, even if the search had to start over in a new map. The names are
  // sorted first because unique compares neighbours only.
  EXPECT_EQ(std::ranges::unique(ids).size(), 0U);
  std::erase(ids, "large");  // it may have been delivered before
  // The small lines must all be there. The one added during the search may or may not have been
  // met, so more than 40 is fine.
  EXPECT_GE(ids.size(), 40U);
}

TEST_F(FeatureFailures, AnObjectWithoutARecordHidesNoOther) {
  for (int i = 0; i < 150; ++i) {
    addFeature("F" + std::to_string(i), longLine(2, i).get());
  }
  const std::uint32_t last = addFeature("last", longLine(2, 150).get());
  ASSERT_EQ(onMap(job, everywhere).size(), 151U);
  // The records are deleted beneath the public functions, so the map isn't told and keeps 150
  // objects that lead to nothing.
  EXPECT_EQ(storage::onJob(job,
                           [&](storage::Job& in) {
                             storage::Status status = storage::Status::ok;
                             IDX_FILE& file = in.file(16);
                             for (file.currentRecord = 1;
                                  status == storage::Status::ok && file.currentRecord < last;) {
                               // Kept beforehand, so that the loop goes on to the next number
                               // wherever the deletion leaves the current record.
                               const std::uint32_t number = file.currentRecord;
                               status = KV7_DeleteCurrent(
                                   in, *storage::recordClass(KV7_RECTYPE::Feature));
                               file.currentRecord = number + 1;
                             }
                             return status;
                           }),
            KV7_OK);
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = everywhere;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, found, state, KV7_KEYTYPE::Spatial, Equal, 0), KV7_OK);
  // An allowance of 1 can end a reading early with KV7_SCAN_ALLOWANCE_USED. Here the first call
  // has to get past all the objects without a record.
  EXPECT_EQ(KV7_Read(job, found, state, First, 1), KV7_OK);
  EXPECT_EQ(found.key, last);
}

}  // namespace
}  // namespace surveyjob::test
