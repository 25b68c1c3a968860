// The spatial index beside SQLite's R*Tree: the same points, the same rectangles.
#include <sqlite3.h>
#include <surveyjob/geometry.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

#include "benchmarks/peer.h"
#include "platform/file.h"

namespace surveyjob::benchmark {
namespace {

struct Position {
  double x, y;
};

constexpr int pointCount = 100'000;
constexpr int queryCount = 100;
constexpr double width = 20'000;           // metres
constexpr double queryWidth = width / 10;  // holds 1,000 points

/// The R*Tree, at its best setting: one writer, no syncing.
class Peer {
public:
  explicit Peer(const std::string& path) {
    check(sqlite3_open(path.c_str(), &database_));
    run("PRAGMA locking_mode = EXCLUSIVE");
    run("PRAGMA journal_mode = WAL");
    run("PRAGMA synchronous = OFF");
    run("CREATE VIRTUAL TABLE points USING rtree(id, x1, x2, y1, y2)");
    prepare("INSERT INTO points VALUES (?1, ?2, ?2, ?3, ?3)", insert_);
    prepare("SELECT id FROM points WHERE x1 <= ?3 AND x2 >= ?1 AND y1 <= ?4 AND y2 >= ?2", query_);
  }
  ~Peer() {
    sqlite3_finalize(insert_);
    sqlite3_finalize(query_);
    sqlite3_close(database_);
  }
  Peer(const Peer&) = delete;
  Peer& operator=(const Peer&) = delete;

  void run(const char* text) { check(sqlite3_exec(database_, text, nullptr, nullptr, nullptr)); }
  void add(int id, const Position& position) {
    sqlite3_bind_int(insert_, 1, id);
    sqlite3_bind_double(insert_, 2, position.x);
    sqlite3_bind_double(insert_, 3, position.y);
    sqlite3_step(insert_);
    check(sqlite3_reset(insert_));
  }
  int count(const Position& corner) {
    sqlite3_bind_double(query_, 1, corner.x);
    sqlite3_bind_double(query_, 2, corner.y);
    sqlite3_bind_double(query_, 3, corner.x + queryWidth);
    sqlite3_bind_double(query_, 4, corner.y + queryWidth);
    int count = 0;
    while (sqlite3_step(query_) == SQLITE_ROW) {
      count += sqlite3_column_int(query_, 0) != 0;
    }
    check(sqlite3_reset(query_));
    return count;
  }

private:
  static void check(int result) {
    if (result != SQLITE_OK) {
      std::fprintf(stderr, "SQLite: %s\n", sqlite3_errstr(result));
      std::exit(1);
    }
  }
  void prepare(const char* text, sqlite3_stmt*& statement) {
    check(sqlite3_prepare_v2(database_, text, -1, &statement, nullptr));
  }

  sqlite3* database_ = nullptr;
  sqlite3_stmt* insert_ = nullptr;
  sqlite3_stmt* query_ = nullptr;
};

void check(GMP::ResultT result) {
  if (result != 0) {
    std::fprintf(stderr, "spatial index: %08x\n", static_cast<unsigned>(result));
    std::exit(1);
  }
}

class Ours {
public:
  explicit Ours(const std::string& path) {
    check(file_->Create(path.c_str()));
    check(tree_.Store());
  }

  void add(int id, const Position& position) {
    GMP::QuadTreePointC point;
    point.SetObjectID(static_cast<std::uint32_t>(id));
    point.SetCoords(position.x, position.y);
    check(tree_.AddObject(point));
  }
  void store() { check(tree_.Store()); }
  int count(const Position& corner) {
    GMP::EnvelopeC envelope;
    envelope.SetXYCoords(corner.x, corner.y, corner.x + queryWidth, corner.y + queryWidth);
    GMP::QuadTreeIteratorC iterator;
    check(tree_.QueryObjects(1, envelope, iterator));
    GMP::QuadTreeObjectC object;
    int count = 0;
    while (iterator.Next(object) == 0) {
      count += object.GetObjectID() != 0;
    }
    return count;
  }

private:
  GMP::RefCountPtrC<GMP::DataFileC> file_{new GMP::DataFileC};
  GMP::QuadTreeC tree_{file_.get()};
};

double sizeOf(const std::string& path) {
  std::uint64_t size = 0;
  (void)platform::fileSize(path, size);
  return static_cast<double>(size);
}

const Benchmark spatialIndex("spatial_index", [] {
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
      if ((i + 1) % together == 0) {
        ours.store();
      }
    });
    const double peerAdd = nanosecondsEach(pointCount, [&](int i) {
      if (i % together == 0) {
        peer.run("BEGIN");
      }
      peer.add(i + 1, points[static_cast<std::size_t>(i)]);
      if ((i + 1) % together == 0) {
        peer.run("COMMIT");
      }
    });
    std::string task = "add one of 100,000 points to the map";
    if (together != pointCount) {
      task += together == 1 ? ", store each" : ", store each 1,000";
    }
    printRow(task, ourAdd / 1000, peerAdd / 1000, "us");
    if (together != pointCount) {
      continue;
    }
    int hits = 0, peerHits = 0;
    const double ourQuery = nanosecondsEach(
        queryCount, [&](int i) { hits += ours.count(queries[static_cast<std::size_t>(i)]); });
    const double peerQuery = nanosecondsEach(
        queryCount, [&](int i) { peerHits += peer.count(queries[static_cast<std::size_t>(i)]); });
    // The peer keeps 32 bits of a coordinate, so some points on an edge differ.
    if (std::abs(hits - peerHits) > hits / 1000) {
      std::fprintf(stderr, "spatial index: %d hits, the peer has %d\n", hits, peerHits);
      std::exit(1);
    }
    printRow("find what lies in a rectangle, " + std::to_string(hits / queryCount) + " points",
             ourQuery / 1000, peerQuery / 1000, "us");
    peer.run("PRAGMA wal_checkpoint(TRUNCATE)");
    printRow("room for a point on the map", sizeOf(ourPath) / pointCount,
             sizeOf(peerPath) / pointCount, "bytes");
  }
});

}  // namespace
}  // namespace surveyjob::benchmark
