// Long random runs of everything that can happen to points, beside a simple model in memory, on a
// disk that fails, and under a writer that is killed.
#include <algorithm>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/record_support.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using storage::hasCoordinate;
using storage::hasIdentity;

// The defaulted comparison is exact, also for the two doubles. That works because ordinates go
// into the file and come back as doubles, without arithmetic on them.
struct Coordinate {
  std::string point;
  double x, y;
  bool operator==(const Coordinate&) const = default;
};
// The common form of what readAll finds and what RandomChanges expects. Coordinates name their
// point by id and not by number, so a point whose identity passes to another record changes its
// entry in points alone. The numbers in deleted also stay keys of coordinates, since a coordinate
// that is only marked is still stored.
struct Stored {
  std::map<std::string, std::uint32_t> points;      // by id: the record number
  std::map<std::uint32_t, Coordinate> coordinates;  // by record number
  std::set<std::uint32_t> deleted;                  // coordinates
};

constexpr std::uint16_t sessionCount = 2;

/// Reads all points of a job, and sees that everything resolves and the map agrees. After a kill a
/// session may count too many.
Stored readAll(short job, bool isAfterKill = false) {
  Stored all;
  std::map<std::uint32_t, std::uint32_t> owners;
  // Element 0 takes the coordinates without a session, which nobody counts. With two sessions the
  // valid indexes are 0 to 2, the same range that RandomChanges::session draws from.
  std::uint32_t inSession[sessionCount + 1] = {};
  KV7_PNTCOORD point;
  KV7_ITERATORSTATE state = {.index = 19};
  for (KV7_SEQUENCE next = KV7_SEQUENCE::First; KV7_Read(job, point, state, next, 0) == KV7_OK;
       next = KV7_SEQUENCE::Next) {
    const std::uint32_t number = state.recordNumber;
    // One record can hold an identity, a coordinate or both, so the two flags are looked at
    // separately. A second identity with the same id makes emplace return false and fails the
    // expectation.
    if ((point.info.InfFlg & hasIdentity) != 0) {
      EXPECT_TRUE(all.points.emplace(point.info.PointID, number).second) << point.info.PointID;
    }
    if ((point.info.InfFlg & hasCoordinate) != 0) {
      all.coordinates[number] = {point.info.PointID, point.coord.X, point.coord.Y};
      owners[number] = point.coord.APntNum;
      ++inSession[point.coord.session];
      if ((point.coord.status & 1) != 0) {
        all.deleted.insert(number);
      }
    }
  }
  // Owners are checked after the walk, because the record with a point's identity can come behind
  // its coordinates. If record 7 says id P3 and owner 4, then points must have P3 at 4.
  for (const auto& [number, owner] : owners) {
    const auto point = all.points.find(all.coordinates[number].point);
    EXPECT_TRUE(point != all.points.end() && point->second == owner) << number;
  }
  for (std::uint16_t session = 1; session <= sessionCount; ++session) {
    const std::uint32_t counted = countedIn(job, session);
    // A count that is too high is accepted after a kill, one that is too low never is. With two
    // coordinates found, a count of 3 passes then and a count of 1 fails.
    EXPECT_TRUE(counted == inSession[session] || (isAfterKill && counted > inSession[session]))
        << "session " << session << ": " << counted << ", not " << inSession[session];
  }
  KV7_CODE_INSTANCE code;
  state = {.index = 19};
  for (KV7_SEQUENCE next = KV7_SEQUENCE::First; KV7_Read(job, code, state, next, 0) == KV7_OK;
       next = KV7_SEQUENCE::Next) {
    // Code instances are added to points only in these runs, so each owner has to be the record
    // number of an identity found above. An instance that kept the old number after its point had
    // moved to another record would fail here.
    const bool isThere = std::any_of(all.points.begin(), all.points.end(),
                                     [&](auto& each) { return each.second == code.CInstONum; });
    EXPECT_TRUE(isThere) << "owner " << code.CInstONum;
  }

  KV7_PNTFILTER filter;
  // Ordinates are drawn from 0 to 999, so this rectangle covers them all. Datum and system must be
  // those that coordinateAt writes, or the search would look at another map.
  filter.rectangles[0] = {
      .isSet = 1,
      .rectangle = {
          .DatmK = 1, .CSysK = 3, .first = {.X = -1e6, .Y = -1e6}, .second = {.X = 1e6, .Y = 1e6}}};
  EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  std::set<std::uint32_t> onMap;
  state = {};
  const short found = KV7_Find(job, point, state, KV7_KEYTYPE::Spatial, KV7_COMPTYPE::Equal, 0);
  if (found == KV7_NOT_FOUND && all.points.empty()) {  // there is no point file yet
    return all;
  }
  EXPECT_EQ(found, KV7_OK);
  while (KV7_Read(job, point, state, KV7_SEQUENCE::Next, 0) == KV7_OK) {
    onMap.insert(point.coord.PntNum);
  }
  EXPECT_EQ(KV7_FinalizeIteration(job, KV7_RECTYPE::Point, state), KV7_OK);
  EXPECT_EQ(KV7_ClearFilter(job, KV7_RECTYPE::Point), KV7_OK);
  std::set<std::uint32_t> listed;
  for (const auto& each : all.coordinates) {
    listed.insert(each.first);
  }
  // Equality catches both directions: a coordinate that the map lost, and an entry on the map
  // whose coordinate is gone. Coordinates marked as deleted are expected on the map too, since
  // listed takes them all.
  EXPECT_EQ(onMap, listed);
  return all;
}

/// Changes points at random. What a call acknowledges happens to the model as well.
class RandomChanges {
public:
  // The model must describe the job as it is now, which is why callers pass the result of readAll.
  // With mayFail a call may return any status, and the model then follows only what was answered
  // with KV7_OK.
  RandomChanges(short job, std::uint32_t seed, Stored model, bool mayFail = false)
      : job_(job), random_(seed), model_(std::move(model)), mayFail_(mayFail) {}

  const Stored& model() const { return model_; }

  // Adding a coordinate and moving one to another point each get two of the ten numbers, the other
  // changes one. The code matters only if the draw is 0 and a point is added; a code of 0 stands
  // for a point without a code instance.
  void change(std::uint32_t code) {
    switch (random_() % 10) {
      case 0:
        return addPoint(code);
      case 1:
      case 2:
        return addCoordinate();
      case 3:
        return addWhole();
      case 4:
        return rename();
      case 5:
      case 6:
        return moveToOther();
      case 7:
        return moveOnMap();
      case 8:
        return deleteCoordinate();
      default:
        return deletePoint();
    }
  }

private:
  /// Whether a call has done it, which is expected if it can be done.
  bool isDone(short status, bool canBeDone = true, short refusal = KV7_DUPLICATE_KEY) {
    // Without mayFail_ the status must be the predicted one, so a refusal that should not happen
    // fails as much as a success that should not. Renaming to a taken id, for example, must give
    // KV7_DUPLICATE_KEY; the result is then false and the caller leaves the model alone.
    EXPECT_TRUE(mayFail_ || status == (canBeDone ? short{KV7_OK} : refusal)) << status;
    return status == KV7_OK;
  }
  std::uint16_t session() { return static_cast<std::uint16_t>(random_() % (sessionCount + 1)); }
  // Just 40 ids, P0 to P39, so that adding and renaming soon run into ids that are taken.
  std::string newId() { return "P" + std::to_string(random_() % 40); }
  double ordinate() { return static_cast<double>(random_() % 1000); }
  template <class Map>
  typename Map::iterator anyOf(Map& map) {
    // An empty map gives end(), which callers have to check before they use the result. The test
    // also keeps the remainder from dividing by zero.
    return map.empty() ? map.end() : std::next(map.begin(), random_() % map.size());
  }
  // Class '#' may occur many times at one point, so a further coordinate is no duplicate. The
  // record number stays unset, since the add assigns it.
  KV7_COORD coordinateAt(std::uint32_t point) {
    KV7_COORD coord;
    coord.APntNum = point;
    coord.coordinateClass = '#';
    coord.CSysK = 3;
    coord.DatmK = 1;
    coord.X = ordinate();
    coord.Y = ordinate();
    coord.session = session();
    return coord;
  }
  // An update starts from the whole stored record, because the model knows only a few of its
  // fields. Anything left out here would be overwritten with defaults by the update.
  KV7_COORD stored(std::uint32_t number) {
    KV7_COORD coord;
    KV7_ITERATORSTATE state = {.recordNumber = number, .index = 19};
    EXPECT_EQ(KV7_Read(job_, coord, state, KV7_SEQUENCE::Current, 0), KV7_OK);
    return coord;
  }

  // Point and code instance are two calls, each acknowledged for itself. The point enters the
  // model before the instance is tried, so a failure of the second call leaves a point without a
  // code, which is a valid state.
  void addPoint(std::uint32_t code) {
    KV7_PNTINFO info;
    setText(info.PointID, newId());
    if (isDone(KV7_Add(job_, info), model_.points.count(info.PointID) == 0)) {
      model_.points[info.PointID] = info.APntNum;
      KV7_CODE_INSTANCE instance;
      instance.CInstOType = 1;
      instance.CInstONum = info.APntNum;
      instance.CInstDescrNum = code;
      if (code != 0) {
        isDone(KV7_Add(job_, instance));
      }
    }
  }
  void addWhole() {
    KV7_PNTCOORD point = {.info = {}, .coord = coordinateAt(0)};
    setText(point.info.PointID, newId());
    // Success alone is followed here, and a refusal is accepted without a check of its status. The
    // new point and its coordinate share one record, so the same number becomes the value in
    // points and the key in coordinates.
    if (KV7_Add(job_, point, nullptr, nullptr) == KV7_OK) {
      model_.points[point.info.PointID] = point.info.APntNum;
      model_.coordinates[point.info.APntNum] = {point.info.PointID, point.coord.X, point.coord.Y};
    }
  }
  void addCoordinate() {
    const auto point = anyOf(model_.points);
    if (point == model_.points.end()) {
      return;
    }
    KV7_COORD coord = coordinateAt(point->second);
    if (KV7_Add(job_, coord, nullptr, nullptr) == KV7_OK) {
      model_.coordinates[coord.PntNum] = {point->first, coord.X, coord.Y};
    }
  }
  void rename() {
    const auto point = anyOf(model_.points);
    KV7_PNTINFO info;
    setText(info.PointID, newId());
    // A point's own id is in the model as well, so a rename to it would be predicted as a
    // duplicate. Such a draw is skipped.
    if (point == model_.points.end() || point->first == info.PointID) {
      return;
    }
    info.APntNum = point->second;
    if (isDone(KV7_Update(job_, info), model_.points.count(info.PointID) == 0)) {
      // The coordinates have to follow before the point is erased, because the loop still reads
      // the old id through the iterator.
      for (auto& [number, coordinate] : model_.coordinates) {
        if (coordinate.point == point->first) {
          coordinate.point = info.PointID;
        }
      }
      model_.points.erase(point);
      model_.points[info.PointID] = info.APntNum;
    }
  }
  void moveToOther() {
    const auto coordinate = anyOf(model_.coordinates);
    const auto target = anyOf(model_.points);
    // This one check covers target too: a coordinate cannot exist without its point, so points is
    // not empty if coordinates is not. The target may be the point that the coordinate belongs to
    // already.
    if (coordinate == model_.coordinates.end()) {
      return;
    }
    KV7_COORD coord = stored(coordinate->first);
    coord.APntNum = target->second;
    coord.X = ordinate();
    coord.session = session();
    std::uint32_t leftPoint = 0;
    const bool isDeleted = random_() % 8 == 0;
    // The inner functions are called instead of KV7_Update because they report leftPoint, the new
    // record number of the point that was left. It stays 0 if that point keeps its record. One
    // move in eight also marks the coordinate as deleted in the same step.
    const short status = storage::onJob(job_, [&](storage::Job& job) {
      return isDeleted ? softDeleteCoordinate(job, coord, leftPoint)
                       : updateCoordinate(job, coord, {}, leftPoint, random_() % 2 == 0);
    });
    if (!isDone(status)) {
      return;
    }
    if (isDeleted) {
      model_.deleted.insert(coord.PntNum);
    }
    // If the coordinate's record was the home of its old point, the identity now stands elsewhere.
    // With P1 at record 5 and coordinates 5 and 8, moving 5 away can leave P1 at 8. This must come
    // before the assignment below, which overwrites the old id.
    if (leftPoint != 0) {
      model_.points[coordinate->second.point] = leftPoint;
    }
    coordinate->second = {target->first, coord.X, coord.Y};
  }
  void moveOnMap() {
    const auto coordinate = anyOf(model_.coordinates);
    if (coordinate != model_.coordinates.end()) {
      KV7_COORD coord = stored(coordinate->first);
      coord.X = ordinate();
      if (isDone(KV7_Update(job_, coord, nullptr, nullptr))) {
        coordinate->second.x = coord.X;
      }
    }
  }
  void deleteCoordinate() {
    const auto coordinate = anyOf(model_.coordinates);
    if (coordinate == model_.coordinates.end()) {
      return;
    }
    KV7_COORD coord{.PntNum = coordinate->first};
    // About a third of the deletions only set the mark: the coordinate stays in the model and its
    // number joins deleted. The others remove the record's coordinate, so both entries go; erasing
    // a number that was not marked does nothing.
    if (random_() % 3 == 0) {
      if (isDone(KV7_DeleteTechnicalPoint(job_, coord))) {
        model_.deleted.insert(coord.PntNum);
      }
    } else if (isDone(KV7_DelByKey(job_, coord))) {
      model_.deleted.erase(coord.PntNum);
      model_.coordinates.erase(coordinate);
    }
  }
  void deletePoint() {
    const auto point = anyOf(model_.points);
    if (point != model_.points.end()) {
      KV7_PNTINFO info{.APntNum = point->second};
      const short status = KV7_DelByKey(job_, info);
      const bool hasCoordinates =
          std::any_of(model_.coordinates.begin(), model_.coordinates.end(),
                      [&](auto& each) { return each.second.point == point->first; });
      EXPECT_FALSE(status == KV7_OK && hasCoordinates);
      // The model holds no codes, so it does not predict the refusal. Either KV7_OK or
      // KV7_REFERENCE_VIOLATED passes, anything else fails. The firm rule is the one before: a
      // point that still has coordinates must not go.
      if (isDone(status, status != KV7_REFERENCE_VIOLATED, KV7_REFERENCE_VIOLATED)) {
        model_.points.erase(point);
      }
    }
  }

  const short job_;
  std::mt19937 random_;
  Stored model_;
  const bool mayFail_;
};

class PointsModel : public RecordTest {
protected:
  PointsModel() : code(addCodeDescriptor("C")) {
    // The two sessions are expected to get the numbers 1 and 2, which readAll counts and
    // RandomChanges draws.
    for (int i = 0; i < sessionCount; ++i) {
      KV7_SESSIONINFO session;
      setText(session.name, std::to_string(i));
      EXPECT_EQ(KV7_Add(job, session), KV7_OK);
    }
  }
  void expectModel(const RandomChanges& changes) {
    const Stored found = readAll(job);
    EXPECT_EQ(found.points, changes.model().points);
    EXPECT_EQ(found.coordinates, changes.model().coordinates);
    EXPECT_EQ(found.deleted, changes.model().deleted);
    std::uint32_t count = 0;
    EXPECT_EQ(storage::onJob(job, [&](auto& each) { return countCoordinates(each, count); }),
              KV7_OK);
    // Coordinates marked as deleted count as well, because found.coordinates contains them.
    EXPECT_EQ(count, found.coordinates.size());
  }
  const std::uint32_t code;
};

TEST_F(PointsModel, LongRunsOfRandomChanges) {
  for (std::uint32_t seed = 1; seed <= 4; ++seed) {
    SCOPED_TRACE(seed);
    // All four seeds work on the same job, so from the second one on a run starts with the points
    // that the earlier ones left. The model is read from the job for that reason.
    RandomChanges changes(job, seed, readAll(job));
    for (int step = 0; step < 300; ++step) {
      changes.change(step % 5 == 0 ? code : 0);
      expectModel(changes);
      ASSERT_FALSE(HasFailure()) << step;
    }
  }
}

// One call can change points, the count of a session and codes.
TEST_F(PointsModel, ACallThatFailsChangesNothingInAnyFile) {
  RandomChanges changes(job, 1, readAll(job), true);
  std::mt19937 random(1);
  for (int step = 0; step < 1500; ++step) {
    {
      TestDisk disk(false);
      // The disk fails at one of its calls 1 to 12. A change that makes fewer calls than that
      // succeeds, so both outcomes occur. The disk goes out of scope before the model is compared,
      // which lets the comparison read without failures. Its own generator keeps these draws out
      // of the sequence of changes.
      disk.failAt(1 + random() % 12);
      changes.change(step % 2 == 0 ? code : 0);
    }
    expectModel(changes);
    ASSERT_FALSE(HasFailure()) << step;
  }
}

short openAgain(const std::string& directory) {
  EXPECT_EQ(KV7_Init(INIT_MODE::Normal), KV7_OK);
  EXPECT_EQ(KV7_SetWorkDB(directory.c_str()), KV7_OK);
  KV7_PROJECT project;
  setText(project.name, "Job");
  short handle = 0;
  EXPECT_EQ(KV7_Open(project, handle, KV7_OPENMODE::Exclusive), KV7_OK);
  return handle;
}

const ChildProgram changer("changes points", [](ChildContext& context) {
  const short job = openAgain(context.arguments[0]);
  RandomChanges changes(job, static_cast<std::uint32_t>(std::stoul(context.arguments[1])),
                        readAll(job, true));
  // The loop ends by itself only after a failed expectation. The parent expects a negative result
  // from wait, so the 0 returned here tells it that the child found something wrong instead of
  // being killed.
  while (!testing::Test::HasFailure()) {
    changes.change(0);
    ++context.counters[0];
  }
  return 0;
});

TEST_F(PointsModel, AKilledWriterLeavesPointsThatResolve) {
  // The child opens the job exclusively, so the job must be closed here first, and again at the
  // end of each round.
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  std::mt19937 random(7);
  for (std::uint32_t round = 0; round < 40; ++round) {
    SCOPED_TRACE(round);
    // The kill comes at a call between 200 and 2199. Each round goes on with what the one before
    // left on the disk, so damage that a single kill does not show can still add up.
    ChildProcess child(changer, {directory, std::to_string(round)},
                       {.call = 200 + random() % 2000, .seed = round});
    ASSERT_LT(child.wait(), 0);
    const short handle = openAgain(directory);
    // The child's model died with it, so there is nothing to compare with. What remains to check
    // is that the records, counts, codes and the map agree with each other.
    readAll(handle, true);
    ASSERT_FALSE(HasFailure());
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
}

// Each file loses its unflushed writes for itself.
TEST_F(PointsModel, APowerCutLeavesWhatWasAcknowledged) {
  RandomChanges first(job, 5, readAll(job));
  for (int i = 0; i < 60; ++i) {
    first.change(0);
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  // The images are taken while the job is closed. They are the state to which the recorded events
  // are applied one by one below.
  std::vector<DiskImage> images = imagesOf(directory);

  std::vector<DiskEvent> events;
  std::vector<std::pair<std::size_t, Stored>> acknowledged;  // after so many events
  {
    const short handle = openAgain(directory);
    RandomChanges changes(handle, 9, readAll(handle));
    // The entry for 0 events covers a cut before the first change has written anything.
    acknowledged.emplace_back(0, changes.model());
    TestDisk disk;
    for (int i = 0; i < 60; ++i) {
      changes.change(0);
      acknowledged.emplace_back(disk.events().size(), changes.model());
    }
    // Taken before the close, so that the cuts fall among the changes and not into what closing
    // writes.
    events = disk.events();
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }

  const std::string copy = directory + "copy/";
  ASSERT_EQ(platform::makeDirectories(copy), platform::FileError::none);
  Random random(5);
  auto last = acknowledged.begin();
  for (std::size_t done = 0; done <= events.size(); ++done) {
    SCOPED_TRACE(done);
    // Moves to the newest model whose events have all happened. With entries at 0, 4 and 9 events,
    // a cut after 6 stands at 4, and the next one is 9. Entries with equal counts, from changes
    // that wrote nothing, are passed in one go.
    while (std::next(last) != acknowledged.end() && std::next(last)->first <= done) {
      ++last;
    }
    for (const DiskImage& image : images) {
      putFile(copy + image.path().substr(directory.size()), image.afterPowerCut(random));
    }
    const short handle = openAgain(copy);
    const Stored found = readAll(handle, true);
    // The change under way at the cut may already have reached the disk without being
    // acknowledged, so its result is accepted beside the last acknowledged one. Behind the last
    // entry there is no such change.
    const auto next = std::next(last) == acknowledged.end() ? last : std::next(last);
    EXPECT_TRUE(found.coordinates == last->second.coordinates ||
                found.coordinates == next->second.coordinates);
    EXPECT_TRUE(found.points == last->second.points || found.points == next->second.points);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
    ASSERT_FALSE(HasFailure());
    if (done < events.size()) {
      // A file made during the changes has no image yet. It gets an empty one before the event is
      // applied, so that later writes to it are not lost.
      if (events[done].call == platform::FileCall::create) {
        images.emplace_back(events[done].path);
      }
      for (DiskImage& image : images) {
        image.apply(events[done]);
      }
    }
  }
}

}  // namespace
}  // namespace surveyjob::test
