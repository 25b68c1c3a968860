// Survey points beside SQLite: the same points with three indexes and an R*Tree.
#include <surveyjob/storage.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "benchmarks/peer.h"
#include "benchmarks/surveyed_points.h"

namespace surveyjob::benchmark {
namespace {

constexpr int durable = 2'000;
constexpr int together = 1'000;  // in one commit
constexpr int areas = 100;

// One job, opened exclusively. Its methods end the program on failure, except next(), whose false
// ends a walk. Searches, walks and map queries share one state, so one has to be over before
// another starts.
class Job {
public:
  Job(const std::string& name, KV7_SECLEVEL level) : path_(benchmarkDirectory() + name) {
    std::strncpy(project_.name, name.c_str(), sizeof project_.name - 1);
    // The order matters: the folder is set before the job is created, and the level needs the
    // handle that opening fills in. The first failure skips the rest.
    check(KV7_Init(INIT_MODE::Normal) == KV7_OK &&
              KV7_SetWorkDB(benchmarkDirectory().c_str()) == KV7_OK &&
              KV7_Create(project_) == KV7_OK &&
              KV7_Open(project_, handle, KV7_OPENMODE::Exclusive) == KV7_OK &&
              KV7_SetSecurityLevel(handle, level) == KV7_OK,
          "a job cannot be made");
  }

  // By value, because the call may write the new point's number into its argument.
  void add(KV7_PNTCOORD point) {
    check(KV7_Add(handle, point, nullptr, nullptr) == KV7_OK, "a point cannot be added");
  }
  void move(KV7_COORD coord) {
    check(KV7_Update(handle, coord, nullptr, nullptr) == KV7_OK, "a point cannot be moved");
  }
  void find(KV7_PNTCOORD& point) {
    check(KV7_Find(handle, point, state, KV7_KEYTYPE::PointId, KV7_COMPTYPE::Equal, 0) == KV7_OK,
          "a point is not found");
  }
  // Any result but KV7_OK gives false, an error as well as the end.
  bool next(KV7_PNTCOORD& point, KV7_SEQUENCE sequence) {
    return KV7_Read(handle, point, state, sequence, 0) == KV7_OK;
  }
  // The filter comes first, as the search and the reads take place under it. Only successful reads
  // count, not the search itself; the iteration is ended before the count is returned.
  int countIn(double x, double y, double width) {
    KV7_PNTFILTER filter;
    filter.rectangles[0] = {.isSet = 1,
                            .rectangle = {.DatmK = 1,
                                          .CSysK = 3,
                                          .first = {.X = x, .Y = y},
                                          .second = {.X = x + width, .Y = y + width}}};
    check(KV7_SetFilter(handle, filter) == KV7_OK, "no filter");
    KV7_PNTCOORD point;
    check(KV7_Find(handle, point, state, KV7_KEYTYPE::Spatial, KV7_COMPTYPE::Equal, 0) == KV7_OK,
          "no search on the map");
    int count = 0;
    while (next(point, KV7_SEQUENCE::Next)) {
      ++count;
    }
    KV7_FinalizeIteration(handle, KV7_RECTYPE::Point, state);
    return count;
  }
  void close() { check(KV7_Close(handle) == KV7_OK, "the job cannot be closed"); }
  // The old position belongs to the closed job, so the state is cleared before the handle is
  // filled anew.
  void openAgain() {
    state = {};
    check(KV7_Open(project_, handle, KV7_OPENMODE::Exclusive) == KV7_OK,
          "the job cannot be opened");
  }
  double size() const { return sizeOf(path_ + ".X01") + sizeOf(path_ + ".X22"); }

  short handle = 0;
  KV7_ITERATORSTATE state;

private:
  std::string path_;
  KV7_PROJECT project_;
};

/// The rows are printed when all is measured: what is written last belongs to the first one.
void compare(int count, const std::string& amount) {
  const SurveyedPoints survey(count);
  Job job("points" + std::to_string(count), KV7_SECLEVEL::Low);
  PointTable peer("points" + std::to_string(count), Syncing::off);

  // A turn is as long as the peer's commit, so each turn of the peer holds a whole transaction.
  Pair add = nanosecondsSideBySide(
      count, together, [&](int i) { job.add(survey.point(i)); },
      [&](int i) {
        peer.database.commitTogether(i, together, [&] { peer.add(i + 1, survey.point(i)); });
      });

  KV7_PNTCOORD point;
  KV7_PNTCOORD peerPoint;
  // No search precedes this walk, so the index that it follows is set by hand.
  job.state = {.index = 1};
  const Pair walk = nanosecondsSideBySide(
      count, together,
      [&](int i) {
        check(job.next(point, i == 0 ? KV7_SEQUENCE::First : KV7_SEQUENCE::Next), "the walk ends");
      },
      [&](int) { check(peer.next(peerPoint), "the peer's walk ends"); });
  // Both now hold the last point of the walk; the same id and X show that both ended at the same
  // point.
  check(std::strcmp(point.info.PointID, peerPoint.info.PointID) == 0 &&
            point.coord.X == peerPoint.coord.X,
        "the walks differ");

  constexpr int searches = 100'000;
  std::mt19937 random(2);
  const auto any = [&] { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  std::vector<int> wanted(searches);
  std::ranges::generate(wanted, any);
  // Reads the wanted ids at the time of the call, so filling them anew between two calls makes the
  // second look for other points. Both sides make the key from the survey, which costs them the
  // same.
  const auto search = [&](int calls) {
    return nanosecondsSideBySide(
        calls, together,
        [&](int i) {
          point = survey.point(wanted[static_cast<std::size_t>(i)]);
          job.find(point);
        },
        [&](int i) {
          point = survey.point(wanted[static_cast<std::size_t>(i)]);
          check(peer.find(point.info.PointID, peerPoint), "the peer finds no point");
        });
  };
  const Pair find = search(searches);
  std::ranges::generate(wanted, any);
  const Pair findAgain = search(searches);

  const double width = survey.areaWidth();
  std::vector<std::pair<double, double>> corners;
  for (int i = 0; i < areas; ++i) {
    corners.emplace_back(random() % 18'000, random() % 18'000);
  }
  long ourHits = 0;
  long peerHits = 0;
  const auto countIn = [&](auto& in, int i) {
    const auto& [x, y] = corners[static_cast<std::size_t>(i)];
    return in.countIn(x, y, width);
  };
  const Pair area = nanosecondsSideBySide(
      areas, 1, [&](int i) { ourHits += countIn(job, i); },
      [&](int i) { peerHits += countIn(peer, i); });
  check(std::labs(ourHits - peerHits) <= areas, "the maps differ");  // the peer rounds its places

  // Numbers start at 1, so point 41 of the survey has number 42. The shift starts from the
  // survey's place, not from the present one, so a point drawn twice ends where it was after the
  // first move.
  const auto moved = [&](int i) {
    KV7_COORD coord = survey.point(wanted[static_cast<std::size_t>(i)]).coord;
    coord.PntNum = coord.APntNum =
        static_cast<std::uint32_t>(wanted[static_cast<std::size_t>(i)] + 1);
    coord.X += 0.5;
    coord.Y -= 0.25;
    return coord;
  };
  const Pair move = nanosecondsSideBySide(
      20 * together, together, [&](int i) { job.move(moved(i)); },
      [&](int i) { peer.database.commitTogether(i, together, [&] { peer.move(moved(i)); }); });

  // Closing is timed once and spread over the added points: 200 ms for 100,000 points adds 2,000
  // ns to each.
  add.ours += nanosecondsEach(1, [&](int) { job.close(); }) / count;
  add.peer += nanosecondsEach(1, [&](int) { peer.close(); }) / count;
  job.openAgain();
  peer.database.run("PRAGMA shrink_memory");  // it forgets all pages, too
  // Uses the ids of the second drawing, of which the first 20,000 are those just moved.
  const Pair findCold = search(20 * together);
  job.close();
  const auto print = [&](const char* task, Pair each, double unit, const char* unitName) {
    printRow(amount + " points: " + task, each.ours / unit, each.peer / unit, unitName);
  };
  print("add one, 1,000 a commit", add, 1000, "us");
  print("go on to the next one by id", walk, 1000, "us");
  print("find one by id", find, 1000, "us");
  print("find one by id, job just opened", findCold, 1000, "us");
  print("find one by id, warm", findAgain, 1000, "us");
  print("move one, 1,000 a commit", move, 1000, "us");
  print("read the 1,000 in a rectangle", area, 1000, "us");
  // Sizes are taken after our job is closed and pass through the same printing with a unit of 1.
  print("room for one", {job.size() / count, peer.size() / count}, 1, "bytes");
}

// Each point is a commit of its own here, and the turn is 1, so the two sides alternate after
// every point.
void compareDurably() {
  const SurveyedPoints survey(durable);
  Job job("safe points", KV7_SECLEVEL::High);
  PointTable peer("safe points", Syncing::eachCommit);
  const Pair add = nanosecondsSideBySide(
      durable, 1, [&](int i) { job.add(survey.point(i)); },
      [&](int i) {
        peer.database.commitTogether(i, 1, [&] { peer.add(i + 1, survey.point(i)); });
      });
  printRow("2,000 points: add one, safe on the disk", add.ours / 1000, add.peer / 1000, "us");
  job.close();
}

// The task is unregistered once, after all three comparisons have closed their jobs; each of them
// calls KV7_Init again.
const Benchmark points("points", [] {
  compare(100'000, "100,000");
  compare(1'000'000, "1,000,000");
  compareDurably();
  KV7_UnregisterTask();
});

}  // namespace
}  // namespace surveyjob::benchmark
