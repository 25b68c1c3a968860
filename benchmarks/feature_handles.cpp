// Lines on a map with their codes, through the exported handles, beside SQLite with an R*Tree and
// indexes on the owners.
#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "benchmarks/object_job.h"
#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"

namespace surveyjob::benchmark {
namespace {

using namespace ODM;

// Times two ways of reading lines back: all lines in a square with their codes and values, and
// single lines by number. LineJob and LineTables build the same lines from an index, through
// pointsOf(), and their constructors store everything before any reading starts. A line is five
// metres long and runs due east, so its length can be read off its envelope, and both sides check
// it for the lines they load. readLinesOnAMap() works on many short lines, loadLines() on fewer
// lines with more points.
constexpr int together = 1'000;  // in one commit
constexpr int columns = 400;     // of lines on the map, ten metres apart

/// The place where a line begins.
double eastOf(int line) {
  return line % columns * 10;
}
double northOf(int line) {
  return line / columns * 10;
}

using Points = std::vector<std::array<double, 3>>;

/// So many points on five metres.
Points pointsOf(int line, int count) {
  // count must be at least 2, as a single point would divide zero by zero. Multiplying before
  // dividing puts the last point exactly 5 east of the first: 5.0 * 19 / 19 for 20 points.
  Points points;
  for (int i = 0; i < count; ++i) {
    points.push_back({eastOf(line) + 5.0 * i / (count - 1), northOf(line), 1});
  }
  return points;
}

/// Lines of so many points each, with one code that has one value.
class LineJob {
public:
  LineJob(const char* name, int lines, int points)
      : job_(name, L"LOW"), grid_(new GMP::UnknownCoordinateSystemC(3)) {
    grid_->SetCoordinateReferenceSystem({3, 1, 0});
    DbCodeDescriptorRefC code;
    DbCodeAttributeDescriptorRefC width;
    inTransaction([&] {
      code = DbCodeDescriptorC::CreateCodeDescriptor(&job_.database);
      code->SetCodeId(L"kerb");
      width = DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job_.database);
      width->SetAttrDescrName(L"width");
      width->SetCodeDescriptor(code);
    });
    // lines has to be a multiple of together, because the inner loop adds a full 1,000 for each
    // start.
    for (int first = 0; first < lines; first += together) {
      inTransaction([&] {
        for (int i = first; i < first + together; ++i) {
          add(i, pointsOf(i, points), *code.Ptr(), *width.Ptr());
        }
      });
    }
  }

  /// The sum of the values at all lines in a square of so many metres, and how many lines these
  /// are.
  double readSquare(int corner, double size, int& count) const {
    // The corners are given north first, while the points have east first. count is added to, so
    // the caller starts it at zero.
    double sum = 0;
    inTransaction([&] {
      const DbFeatureRectangleFilterC square{
          SDI::RectangleC(new RectangleC({3, 1, 0}, {northOf(corner), eastOf(corner), 0},
                                         {northOf(corner) + size, eastOf(corner) + size, 0}))};
      const DbFeatureSortCriterionC byPlace(SO_Ascending, DbFeatureC::SC_SPATIAL);
      DbFeatureIteratorC lines;
      DbFeatureExtentC(&job_.database).Select(&square, &byPlace, lines);
      for (DbFeatureRefC line; lines.Next(line); ++count) {
        check(lengthOf(*line.Ptr()) == 5, "a line has another length");
        sum += sumOfValues(*line.Ptr());
      }
    });
    return sum;
  }

  /// Features are numbered from 1 on.
  double readLength(int line) const {
    // No transaction is begun here, since loadLines() holds one open round all its calls.
    return lengthOf(*DbFeatureExtentC(&job_.database)
                         .CreateRefForUniqueId(static_cast<std::uint32_t>(line + 1))
                         .Ptr());
  }

private:
  void add(int i, const Points& points, DbCodeDescriptorC& code,
           DbCodeAttributeDescriptorC& width) {
    const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(grid_.get());
    for (std::size_t k = 1; k < points.size(); ++k) {
      const auto at = [&](std::size_t point) {
        return GMP::Point3DC(points[point][0], points[point][1], points[point][2]);
      };
      GMP::LineC segment;
      segment.Create(at(k - 1), at(k));
      line->AddSegment(segment);
    }
    auto* const feature = DbFeatureC::CreateFeature(&job_.database);
    feature->SetFeatureId(std::to_wstring(i).c_str());
    feature->SetGeometry(line);
    DbCodeInstanceC* const use = code.CreateCodeInstance(false);
    use->SetOwner(feature);
    DbCodeAttributeInstanceC* const value = width.CreateAttributeInstance(false);
    value->SetCodeInstance(use);
    value->SetAttributeValue(DbVariantC(DbVariantC::VT_Double, i / 16.0, 1));
  }

  // The extent along the first coordinate is the length only because the points of a line share
  // their northing. A geometry that is no polyline makes the cast throw std::bad_cast.
  static double lengthOf(const DbFeatureC& feature) {
    const auto geometry = feature.GetGeometry();
    const auto& line = dynamic_cast<const GMP::Polyline2DC&>(*geometry);
    GMP::EnvelopeC envelope;
    line.GetEnvelope(envelope);
    return envelope.GetDeltaX();
  }

  ObjectJob job_;
  GMP::RefCountPtrC<GMP::SpatialReferenceC> grid_;
};

class LineTables {
public:
  LineTables(const char* name, int lines, int points)
      : database_(benchmarkDirectory() + name, Syncing::off) {
    // An R*Tree keeps coordinates as 32-bit floats. Those stored here are whole numbers below
    // 4,000 and stay exact, which readSquare() needs for lines that lie right on the southern
    // edge.
    database_.run(
        "CREATE TABLE lines (id INTEGER PRIMARY KEY, name TEXT, application INTEGER, created REAL,"
        " modified REAL, type INTEGER, status INTEGER, points BLOB);"
        "CREATE INDEX by_name ON lines (name);"
        "CREATE VIRTUAL TABLE places USING rtree (id, west, east, south, north);"
        "CREATE TABLE codes (id INTEGER PRIMARY KEY, owner INTEGER, code INTEGER, edited REAL);"
        "CREATE INDEX by_owner ON codes (owner);"
        "CREATE TABLE attributes (id INTEGER PRIMARY KEY, instance INTEGER, attribute INTEGER,"
        " value REAL);"
        "CREATE INDEX by_instance ON attributes (instance)");
    Statement addLine(database_, "INSERT INTO lines VALUES (?, ?, 0, 0, 0, 0, 0, ?)");
    Statement addPlace(database_, "INSERT INTO places VALUES (?, ?, ?, ?, ?)");
    Statement addCode(database_, "INSERT INTO codes VALUES (?, ?, 1, 0)");
    Statement addValue(database_, "INSERT INTO attributes VALUES (?, ?, 1, ?)");
    for (int first = 0; first < lines; first += together) {
      database_.run("BEGIN");
      for (int i = first; i < first + together; ++i) {
        char id[17] = {};
        std::snprintf(id, sizeof id, "%d", i);
        const Points line = pointsOf(i, points);
        addLine.bind(i + 1, id, line);
        addLine.run();
        // First and last point serve as the box because the points run from west to east at one
        // northing; an R*Tree refuses a minimum above its maximum.
        addPlace.bind(i + 1, line.front()[0], line.back()[0], line.front()[1], line.back()[1]);
        addPlace.run();
        addCode.bind(i + 1, i + 1);
        addCode.run();
        addValue.bind(i + 1, i + 1, i / 16.0);
        addValue.run();
      }
      database_.run("COMMIT");
    }
    // Two boxes overlap when neither lies wholly beyond an edge of the other; readSquare() binds
    // the edges in the order west, east, south, north. lines.* has the same columns as the query
    // of line_, so read() decodes both.
    square_.emplace(database_,
                    "SELECT lines.* FROM places JOIN lines USING (id) WHERE east >= ? AND west <= ?"
                    " AND north >= ? AND south <= ?");
    codes_.emplace(database_, "SELECT * FROM codes WHERE owner = ?");
    values_.emplace(database_, "SELECT * FROM attributes WHERE instance = ?");
    line_.emplace(database_, "SELECT * FROM lines WHERE id = ?");
  }

  void begin() { database_.run("BEGIN"); }
  // Three statements are open at a time, one a level, so binding an inner one leaves the outer
  // rows in place. count is added to, as in LineJob.
  double readSquare(int corner, double size, int& count) {
    double sum = 0;
    square_->bind(eastOf(corner), eastOf(corner) + size, northOf(corner), northOf(corner) + size);
    for (; square_->step(); ++count) {
      std::int64_t number = 0;
      check(read(*square_, number) == 5, "the peer's line has another length");
      for (codes_->bind(number); codes_->step();) {
        std::int64_t id = 0, owner = 0, code = 0;
        double edited = 0;
        codes_->read(id, owner, code, edited);
        for (values_->bind(id); values_->step();) {
          std::int64_t own = 0, instance = 0, attribute = 0;
          double value = 0;
          values_->read(own, instance, attribute, value);
          sum += value;
        }
      }
    }
    return sum;
  }
  double readLength(int line) {
    std::int64_t number = 0;
    line_->bind(line + 1);
    check(line_->step(), "the peer finds no line");
    return read(*line_, number);
  }

private:
  static double read(Statement& row, std::int64_t& number) {
    char name[17] = {};
    std::int64_t application = 0, type = 0, status = 0;
    double created = 0, modified = 0;
    Points points;
    row.read(number, name, application, created, modified, type, status, points);
    double west = points[0][0], east = west, south = points[0][1], north = south;  // an envelope
    for (const auto& [x, y, z] : points) {
      west = std::min(west, x);
      east = std::max(east, x);
      south = std::min(south, y);
      north = std::max(north, y);
    }
    check(south <= north, "the peer's line has no envelope");
    return east - west;
  }

  Sqlite database_;
  std::optional<Statement> square_, codes_, values_, line_;
};

void readLinesOnAMap() {
  constexpr int lines = 100'000;
  const LineJob job("MAP", lines, 2);
  LineTables peer("map.sqlite", lines, 2);
  // Ten lines begin within 95 metres in either direction, at 0, 10 and so on up to 90, and the
  // next at 100 lies outside, so a square holds 10 * 10 = 100.
  constexpr double size = 95;
  constexpr int queries = 200;
  const auto cornerOf = [](int i) { return i * 977 % 200 * columns + i * 131 % 380; };
  const Pair reading = nanosecondsSideBySide(
      queries, 10,
      [&](int i) {
        int count = 0;
        check(job.readSquare(cornerOf(i), size, count) > 0 && count == 100, "a square is wrong");
      },
      [&](int i) {
        int count = 0;
        check(peer.readSquare(cornerOf(i), size, count) > 0 && count == 100,
              "the peer's square is wrong");
      });
  printRow("read 100 of 100,000 lines in a square, with codes and values", reading.ours / 1000,
           reading.peer / 1000, "us");
}

void loadLines() {
  constexpr int lines = 5'000;
  const LineJob job("LINES", lines, 20);
  LineTables peer("lines.sqlite", lines, 20);
  // One transaction round all calls keeps beginning and committing out of the measured loads. It
  // is declared last, so it ends before the job closes.
  DbTransactionC transaction;
  transaction.Begin();
  peer.begin();
  // 7 and 5,000 share no factor, so 5,000 successive values of i reach each line once.
  const Pair loading = nanosecondsSideBySide(
      lines, 500, [&](int i) { check(job.readLength(i * 7 % lines) == 5, "a line is wrong"); },
      [&](int i) { check(peer.readLength(i * 7 % lines) == 5, "the peer's line is wrong"); });
  printRow("load a line of 20 points", loading.ours / 1000, loading.peer / 1000, "us");
}

const Benchmark objects("objects", [] {
  readLinesOnAMap();
  loadLines();
});

}  // namespace
}  // namespace surveyjob::benchmark
