// Points through the exported handles beside SQLite, which stores and reads the same columns.
#include <cwchar>
#include <iterator>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "benchmarks/object_job.h"
#include "benchmarks/peer.h"
#include "benchmarks/surveyed_points.h"

namespace surveyjob::benchmark {
namespace {

using namespace ODM;

constexpr int count = 100'000;
constexpr int together = 1'000;  // in one commit
constexpr int searches = 20'000;
constexpr int areas = 100;

// Writes a number as a wide id of at least seven digits: 42 becomes 0000042. The text lives inside
// the object, so a pointer to the text of a temporary holds only until the end of the full
// statement.
struct IdT {
  explicit IdT(int i) { std::swprintf(text, std::size(text), L"%07d", i); }
  wchar_t text[17];
};

// The abstract point carries the id and has to exist before the technical point that is attached
// to it. Position and time go to the technical point. The caller opens the transaction, as a whole
// run of adds shares one.
void add(DbDatabaseC& database, int i, const KV7_PNTCOORD& values) {
  const KV7_COORD& coord = values.coord;
  SDI::PositionC position;
  PositionC& made = *position.GetImpl();
  made.system = {coord.CSysK, coord.DatmK, coord.HghtK};
  made.point = {coord.X, coord.Y, coord.Z};
  made.quality = {coord.quality.scale, {1, 0, 0, 1, 0, 2}, coord.quality.flags};
  made.coordinateClass = coord.coordinateClass;

  auto* const point = DbAbstractPointC::CreateAbstractPoint(&database);
  point->SetPointId(IdT(i).text);
  auto* const measured = DbTechnicalPointC::CreateTechnicalPoint(&database);
  measured->SetAbstractPoint(point);
  measured->SetPosition(position);
  measured->SetTimeStamp(coord.Time);
}

/// The points that an iterator gives, with position and time.
int readAll(DbTechnicalPointIteratorC& iterator) {
  int found = 0;
  for (DbTechnicalPointRefC each; iterator.Next(each);) {
    const DbTechnicalPointC& point = *each.Ptr();
    // A point counts only if its x is not negative and its time is positive, so a full count shows
    // that both were really read.
    found += point.GetPosition().GetImpl()->point.x >= 0 && point.GetTimeStamp() > 0;
  }
  return found;
}

void comparePoints() {
  const SurveyedPoints survey(count);
  ObjectJob job("POINTS", L"LOW");
  PointTable peer("handles", Syncing::off);
  // One call here is a whole commit, so 100 calls make 100,000 points. The result is per commit:
  // 5,000,000 ns is divided by 1,000 points and then by 1,000 ns, which prints 5 us.
  const Pair adding = nanosecondsSideBySide(
      count / together, 1,
      [&](int commit) {
        inTransaction([&] {
          for (int i = commit * together; i < (commit + 1) * together; ++i) {
            add(job.database, i, survey.point(i));
          }
        });
      },
      [&](int commit) {
        peer.database.run("BEGIN");
        for (int i = commit * together; i < (commit + 1) * together; ++i) {
          peer.add(i + 1, survey.point(i));
        }
        peer.database.run("COMMIT");
      });
  printRow("through handles: add a point, 1,000 a commit", adding.ours / together / 1000,
           adding.peer / together / 1000, "us");

  // All in one transaction, which keeps what it has read.
  DbTransactionC transaction;
  transaction.Begin();
  peer.database.run("BEGIN");
  const DbTechnicalPointExtentC extent(&job.database);
  const DbTechnicalPointSortCriterionC byId(SO_Ascending, DbTechnicalPointC::SC_POINT_ID);
  KV7_PNTCOORD row;
  // One call walks all the points, so the time has to be divided by the count to give the cost of
  // a point.
  const Pair walking = nanosecondsSideBySide(
      1, 1,
      [&](int) {
        DbTechnicalPointIteratorC iterator;
        extent.SetupIterator(&byId, iterator);
        check(readAll(iterator) == count, "a walk misses points");
      },
      [&](int) {
        int found = 0;
        while (peer.next(row)) {
          ++found;
        }
        check(found == count, "the peer misses points");
      });
  printRow("through handles: walk by id, read position and time", walking.ours / count / 1000,
           walking.peer / count / 1000, "us");

  // As 7,919 shares no factor with 100,000, different i below the count give different points,
  // scattered over the whole range: 12 gives 95,028 and 13 gives 2,947.
  const auto wanted = [](int i) { return static_cast<int>(i * 7'919L % count); };
  const Pair finding = nanosecondsSideBySide(
      searches, together,
      [&](int i) {
        const DbTechPointIdFilterC filter(IdT(wanted(i)).text, false);
        check(extent.SelectElement(&filter)->GetTimeStamp() > 0, "a point is not found");
      },
      [&](int i) {
        check(peer.find(survey.point(wanted(i)).info.PointID, row), "the peer finds no point");
      });
  printRow("through handles: find a point by its id", finding.ours / 1000, finding.peer / 1000,
           "us");

  // The fixed seed gives the same corners in each run, and both sides read the same rectangles.
  std::mt19937 random(2);
  std::vector<std::pair<double, double>> corners(areas);
  for (auto& [x, y] : corners) {
    x = random() % 18'000;
    y = random() % 18'000;
  }
  const double width = survey.areaWidth();
  int ours = 0;
  int theirs = 0;
  const Pair reading = nanosecondsSideBySide(
      areas, 1,
      [&](int i) {
        const auto& [x, y] = corners[static_cast<std::size_t>(i)];
        const SDI::RectangleC rectangle(
            new RectangleC({3, 1, 0}, {x, y, 0}, {x + width, y + width, 0}));
        const DbTechPointRectangleFilterC filter(rectangle);
        const DbTechnicalPointSortCriterionC byPlace(SO_Ascending, DbTechnicalPointC::SC_SPATIAL);
        DbTechnicalPointIteratorC iterator;
        extent.Select(&filter, &byPlace, iterator);
        ours += readAll(iterator);
      },
      [&](int i) {
        const auto& [x, y] = corners[static_cast<std::size_t>(i)];
        theirs += peer.countIn(x, y, width);
      });
  // The totals over all 100 rectangles may differ by 100 points: 99,950 against 100,040 passes,
  // 99,900 against 100,040 does not.
  check(std::abs(ours - theirs) <= areas, "the maps differ");  // the peer rounds its places
  printRow("through handles: read the 1,000 points in a rectangle", reading.ours / 1000,
           reading.peer / 1000, "us");
}

const Benchmark objects("objects", comparePoints);

}  // namespace
}  // namespace surveyjob::benchmark
