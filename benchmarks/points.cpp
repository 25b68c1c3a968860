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
#include "benchmarks/sqlite.h"
#include "platform/file.h"

namespace surveyjob::benchmark {
namespace {

constexpr int durable = 2'000;
constexpr int together = 1'000;  // in one commit
constexpr int areas = 100;
constexpr int pointsInArea = 1'000;

void check(bool isRight, const char* what) {
  if (!isRight) {
    std::fprintf(stderr, "points: %s\n", what);
    std::exit(1);
  }
}

/// Points as a survey makes them: ids and times rise, places are anywhere in a square.
class Survey {
public:
  explicit Survey(int count) : count(count), places_(static_cast<std::size_t>(count)) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> ordinate(0, 20'000);
    for (auto& [x, y] : places_) {
      x = ordinate(random);
      y = ordinate(random);
    }
  }

  KV7_PNTCOORD point(int i) const {
    KV7_PNTCOORD made;
    std::snprintf(made.info.PointID, sizeof made.info.PointID, "%07d", i);
    made.coord.coordinateClass = '#';
    made.coord.CSysK = 3;
    made.coord.DatmK = 1;
    made.coord.HghtK = 2;
    made.coord.Time = 60'000 + i / 10'000.0;
    made.coord.X = places_[static_cast<std::size_t>(i)].first;
    made.coord.Y = places_[static_cast<std::size_t>(i)].second;
    made.coord.Z = 400 + i % 100;
    made.coord.quality = {.flags = 7, .scale = 0.01F, .cofactors = {1, 0, 0, 1, 0, 2}};
    return made;
  }
  /// The width of a square with a thousand points.
  double areaWidth() const { return 20'000 * std::sqrt(double{pointsInArea} / count); }

  const int count;

private:
  std::vector<std::pair<double, double>> places_;
};

class Job {
public:
  Job(const std::string& name, KV7_SECLEVEL level) : path_(benchmarkDirectory() + name) {
    std::strncpy(project_.name, name.c_str(), sizeof project_.name - 1);
    check(KV7_Init(INIT_MODE::Normal) == KV7_OK &&
              KV7_SetWorkDB(benchmarkDirectory().c_str()) == KV7_OK &&
              KV7_Create(project_) == KV7_OK &&
              KV7_Open(project_, handle, KV7_OPENMODE::Exclusive) == KV7_OK &&
              KV7_SetSecurityLevel(handle, level) == KV7_OK,
          "a job cannot be made");
  }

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
  bool next(KV7_PNTCOORD& point, KV7_SEQUENCE sequence) {
    return KV7_Read(handle, point, state, sequence, 0) == KV7_OK;
  }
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
  void openAgain() {
    state = {};
    check(KV7_Open(project_, handle, KV7_OPENMODE::Exclusive) == KV7_OK,
          "the job cannot be opened");
  }
  double size() const {
    double bytes = 0;
    for (const char* extension : {".X01", ".X22"}) {
      std::uint64_t size = 0;
      (void)platform::fileSize(path_ + extension, size);
      bytes += static_cast<double>(size);
    }
    return bytes;
  }

  short handle = 0;
  KV7_ITERATORSTATE state;

private:
  std::string path_;
  KV7_PROJECT project_;
};

class Peer {
public:
  Peer(const std::string& name, Syncing syncing)
      : path_(benchmarkDirectory() + name + ".sqlite"), database(path_, syncing) {
    database.run(
        "CREATE TABLE points (id INTEGER PRIMARY KEY, name TEXT, class, datum, system, height,"
        " time, x, y, z, flags, scale, q1, q2, q3, q4, q5, q6, point, application)");
    database.run(
        "CREATE INDEX i1 ON points (name); CREATE INDEX i2 ON points (time);"
        "CREATE INDEX i3 ON points (application, time);"
        "CREATE VIRTUAL TABLE map USING rtree (id, x1, x2, y1, y2)");
    insert_.emplace(database,
                    "INSERT INTO points VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?,"
                    " ?, ?, ?)");
    place_.emplace(database, "INSERT INTO map VALUES (?1, ?2, ?2, ?3, ?3)");
    move_.emplace(database, "UPDATE points SET x = ?2, y = ?3 WHERE id = ?1");
    replace_.emplace(database, "UPDATE map SET x1 = ?2, x2 = ?2, y1 = ?3, y2 = ?3 WHERE id = ?1");
    walk_.emplace(database, "SELECT * FROM points ORDER BY name");
    find_.emplace(database, "SELECT * FROM points WHERE name = ?");
    area_.emplace(database,
                  "SELECT points.* FROM map JOIN points USING (id)"
                  " WHERE x1 <= ?3 AND x2 >= ?1 AND y1 <= ?4 AND y2 >= ?2");
  }

  void add(int number, const KV7_PNTCOORD& point) {
    const KV7_COORD& c = point.coord;
    const float* q = c.quality.cofactors;
    insert_->bind(number, point.info.PointID, c.coordinateClass, c.DatmK, c.CSysK, c.HghtK, c.Time,
                  c.X, c.Y, c.Z, c.quality.flags, c.quality.scale, q[0], q[1], q[2], q[3], q[4],
                  q[5], number, 0);
    insert_->run();
    place_->bind(number, c.X, c.Y);
    place_->run();
  }
  void move(const KV7_COORD& coord) {
    for (Statement* statement : {&*move_, &*replace_}) {
      statement->bind(coord.PntNum, coord.X, coord.Y);
      statement->run();
    }
  }
  bool next(KV7_PNTCOORD& point) { return take(*walk_, point); }
  bool find(const char (&id)[54], KV7_PNTCOORD& point) {
    find_->bind(id);
    return take(*find_, point);
  }
  int countIn(double x, double y, double width) {
    area_->bind(x, y, x + width, y + width);
    int count = 0;
    KV7_PNTCOORD point;
    while (take(*area_, point)) {
      ++count;
    }
    area_->reset();
    return count;
  }
  void close() {
    walk_->reset();
    find_->reset();
    database.run("PRAGMA wal_checkpoint(TRUNCATE)");
  }
  double size() const {
    std::uint64_t size = 0;
    (void)platform::fileSize(path_, size);
    return static_cast<double>(size);
  }

private:
  static bool take(Statement& statement, KV7_PNTCOORD& point) {
    if (!statement.step()) {
      return false;
    }
    KV7_COORD& c = point.coord;
    float* q = c.quality.cofactors;
    statement.read(c.PntNum, point.info.PointID, c.coordinateClass, c.DatmK, c.CSysK, c.HghtK,
                   c.Time, c.X, c.Y, c.Z, c.quality.flags, c.quality.scale, q[0], q[1], q[2], q[3],
                   q[4], q[5], c.APntNum, c.ApNum);
    return true;
  }

  std::string path_;

public:
  Sqlite database;

private:
  std::optional<Statement> insert_, place_, move_, replace_, walk_, find_, area_;
};

/// The rows are printed when all is measured: what is written last belongs to the first one.
void compare(int count, const std::string& amount) {
  const Survey survey(count);
  Job job("points" + std::to_string(count), KV7_SECLEVEL::Low);
  Peer peer("points" + std::to_string(count), Syncing::off);

  Pair add = nanosecondsSideBySide(
      count, together, [&](int i) { job.add(survey.point(i)); },
      [&](int i) {
        if (i % together == 0) {
          peer.database.run("BEGIN");
        }
        peer.add(i + 1, survey.point(i));
        if ((i + 1) % together == 0) {
          peer.database.run("COMMIT");
        }
      });

  KV7_PNTCOORD point;
  KV7_PNTCOORD peerPoint;
  job.state = {.index = 1};
  const Pair walk = nanosecondsSideBySide(
      count, together,
      [&](int i) {
        check(job.next(point, i == 0 ? KV7_SEQUENCE::First : KV7_SEQUENCE::Next), "the walk ends");
      },
      [&](int) { check(peer.next(peerPoint), "the peer's walk ends"); });
  check(std::strcmp(point.info.PointID, peerPoint.info.PointID) == 0 &&
            point.coord.X == peerPoint.coord.X,
        "the walks differ");

  constexpr int searches = 100'000;
  std::mt19937 random(2);
  const auto any = [&] { return static_cast<int>(random() % static_cast<unsigned>(count)); };
  std::vector<int> wanted(searches);
  std::ranges::generate(wanted, any);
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
      [&](int i) {
        if (i % together == 0) {
          peer.database.run("BEGIN");
        }
        peer.move(moved(i));
        if ((i + 1) % together == 0) {
          peer.database.run("COMMIT");
        }
      });

  add.ours += nanosecondsEach(1, [&](int) { job.close(); }) / count;
  add.peer += nanosecondsEach(1, [&](int) { peer.close(); }) / count;
  job.openAgain();
  peer.database.run("PRAGMA shrink_memory");  // it forgets all pages, too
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
  print("room for one", {job.size() / count, peer.size() / count}, 1, "bytes");
}

void compareDurably() {
  const Survey survey(durable);
  Job job("safe points", KV7_SECLEVEL::High);
  Peer peer("safe points", Syncing::eachCommit);
  const Pair add = nanosecondsSideBySide(
      durable, 1, [&](int i) { job.add(survey.point(i)); },
      [&](int i) {
        peer.database.run("BEGIN");
        peer.add(i + 1, survey.point(i));
        peer.database.run("COMMIT");
      });
  printRow("2,000 points: add one, safe on the disk", add.ours / 1000, add.peer / 1000, "us");
  job.close();
}

const Benchmark points("points", [] {
  compare(100'000, "100,000");
  compare(1'000'000, "1,000,000");
  compareDurably();
  KV7_UnregisterTask();
});

}  // namespace
}  // namespace surveyjob::benchmark
