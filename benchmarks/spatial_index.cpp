// The spatial index beside SQLite's R*Tree: the same points, the same rectangles.
#include <surveyjob/geometry.h>

#include <cmath>
#include <cstdlib>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"

namespace surveyjob::benchmark {
namespace {

// Times the same 100,000 points and 100 rectangle searches in two spatial indexes, each behind an
// add() and a count() of the same shape. The benchmark at the end draws the data once, then fills
// a new pair of indexes for each of three commit sizes. The searches, the comparison of hits and
// the file sizes follow only the fill with a single commit. Ids start at 1, because both count()
// methods leave out an id of 0.
struct Position {
  double x, y;
};

constexpr int pointCount = 100'000;
constexpr int queryCount = 100;
constexpr double width = 20'000;           // metres
constexpr double queryWidth = width / 10;  // holds 1,000 points

/// The R*Tree.
class Peer {
public:
  explicit Peer(const std::string& path) : database(path, Syncing::off) {
    database.run("CREATE VIRTUAL TABLE points USING rtree(id, x1, x2, y1, y2)");
    // ?2 and ?3 each fill both ends of an interval, so a point is a rectangle of no width, and
    // add() binds three values for five columns.
    insert_.emplace(database, "INSERT INTO points VALUES (?1, ?2, ?2, ?3, ?3)");
    // Two intervals overlap when each begins before the other ends; ?1 and ?2 are the low corner,
    // ?3 and ?4 the high one.
    query_.emplace(database,
                   "SELECT id FROM points WHERE x1 <= ?3 AND x2 >= ?1 AND y1 <= ?4 AND y2 >= ?2");
  }

  void add(int id, const Position& position) {
    insert_->bind(id, position.x, position.y);
    insert_->run();
  }
  int count(const Position& corner) {
    query_->bind(corner.x, corner.y, corner.x + queryWidth, corner.y + queryWidth);
    int count = 0;
    for (int id = 0; query_->step();) {
      query_->read(id);
      count += id != 0;
    }
    query_->reset();
    return count;
  }

  // Declared before the statements, so that they are finalized before it closes.
  Sqlite database;

private:
  std::optional<Statement> insert_, query_;
};

class Ours {
public:
  explicit Ours(const std::string& path) {
    check(file_->Create(path.c_str()) == 0, "there is no file for the map");
    store();
  }

  void add(int id, const Position& position) {
    GMP::QuadTreePointC point;
    point.SetObjectID(static_cast<std::uint32_t>(id));
    point.SetCoords(position.x, position.y);
    check(tree_.AddObject(point) == 0, "a point is not added to the map");
  }
  void store() { check(tree_.Store() == 0, "the map is not stored"); }
  int count(const Position& corner) {
    GMP::EnvelopeC envelope;
    envelope.SetXYCoords(corner.x, corner.y, corner.x + queryWidth, corner.y + queryWidth);
    GMP::QuadTreeIteratorC iterator;
    check(tree_.QueryObjects(1, envelope, iterator) == 0, "the map is not searched");
    GMP::QuadTreeObjectC object;
    int count = 0;
    while (iterator.Next(object) == 0) {
      count += object.GetObjectID() != 0;
    }
    return count;
  }

private:
  // The tree takes this pointer when it is made, so the file must be declared first.
  GMP::RefCountPtrC<GMP::DataFileC> file_{new GMP::DataFileC};
  GMP::QuadTreeC tree_{file_.get()};
};

const Benchmark spatialIndex("spatial_index", [] {
  // A fixed seed gives each run the same places. Corners stop at 18,000, so that a rectangle 2,000
  // wide stays inside the square.
  std::mt19937 random(1);
  std::uniform_real_distribution<double> place(0, width), corner(0, width - queryWidth);
  std::vector<Position> points(pointCount), queries(queryCount);
  for (Position& point : points) {
    point = {500'000 + place(random), 5'400'000 + place(random)};
  }
  for (Position& query : queries) {
    query = {500'000 + corner(random), 5'400'000 + corner(random)};
  }

  for (const int together : {pointCount, 1'000, 1}) {
    const std::string ourPath = benchmarkDirectory() + "index" + std::to_string(together);
    const std::string peerPath = ourPath + ".sqlite";
    Ours ours(ourPath);
    Peer peer(peerPath);
    const double ourAdd = nanosecondsEach(pointCount, [&](int i) {
      ours.add(i + 1, points[static_cast<std::size_t>(i)]);
      // With 1,000 together, the first store follows i = 999; with 100,000 there is just one,
      // after the last point.
      if ((i + 1) % together == 0) {
        ours.store();
      }
    });
    const double peerAdd = nanosecondsEach(pointCount, [&](int i) {
      peer.database.commitTogether(i, together,
                                   [&] { peer.add(i + 1, points[static_cast<std::size_t>(i)]); });
    });
    std::string task = "add one of 100,000 points to the map";
    if (together != pointCount) {
      task += together == 1 ? ", store each" : ", store each 1,000";
    }
    printRow(task, ourAdd / 1000, peerAdd / 1000, "us");
    if (together != pointCount) {
      continue;
    }
    // Summed over the 100 searches, about 100,000 hits, so the check lets the sums differ by about
    // 100.
    int hits = 0, peerHits = 0;
    const double ourQuery = nanosecondsEach(
        queryCount, [&](int i) { hits += ours.count(queries[static_cast<std::size_t>(i)]); });
    const double peerQuery = nanosecondsEach(
        queryCount, [&](int i) { peerHits += peer.count(queries[static_cast<std::size_t>(i)]); });
    // The peer keeps 32 bits of a coordinate, so some points on an edge differ.
    check(std::abs(hits - peerHits) <= hits / 1000, "the maps differ");
    printRow("find what lies in a rectangle, " + std::to_string(hits / queryCount) + " points",
             ourQuery / 1000, peerQuery / 1000, "us");
    // Moves the log into the database file, so that sizeOf() finds the points there; our last
    // store() came with the last point.
    peer.database.run("PRAGMA wal_checkpoint(TRUNCATE)");
    printRow("room for a point on the map", sizeOf(ourPath) / pointCount,
             sizeOf(peerPath) / pointCount, "bytes");
  }
});

}  // namespace
}  // namespace surveyjob::benchmark
