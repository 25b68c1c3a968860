// Points and measurements as objects beside SQLite with the same columns and indexes.
#include <cstdlib>
#include <cwchar>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "benchmarks/object_job.h"
#include "benchmarks/sqlite.h"
#include "benchmarks/surveyed_points.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"

namespace surveyjob::benchmark {
namespace {

using namespace ODM;

// Times objects and SQLite tables at the same work and checks that both find what was put in.
// points() adds, walks, finds and searches points without syncing, then adds more durably in a
// second job; measure() adds measurements to 500 applications and reads them back by application.
// Objects are made and loaded inside inTransaction(), and the peer gets a BEGIN and COMMIT around
// the same amount of adding. References that later transactions need are copied again after a
// checkpoint.
constexpr int together = 1'000;  // in one commit
constexpr int commits = 30;
constexpr int count = commits * together;
constexpr int durable = 1'000;
// There are 30,000 points in a square 20,000 wide, so one of 500 holds 30,000 * 500 * 500 /
// (20,000 * 20,000) = 18.75 on average.
constexpr double area = 500;

// Built at the first call and shared after that, so both sides take identical points; i must stay
// below count.
const SurveyedPoints& survey() {
  static const SurveyedPoints all(count);
  return all;
}

// ---- Points

TechnicalPointC* addPoint(d_DatabaseC& database, int i, const d_RefC<ApplicationC>& application) {
  const KV7_COORD coord = survey().point(i).coord;
  wchar_t id[17];
  // Pads to seven digits like SurveyedPoints::point(), 42 to 0000042, so that both sides know a
  // point by the same id.
  std::swprintf(id, std::size(id), L"%07d", i);
  // The id is in one object and the place in another that refers to it; the peer also writes
  // twice, a row and an entry in its R*Tree.
  auto* const point = createObject<AbstractPointC>(&database, id);
  auto* const position = createObject<TechnicalPointC>(&database);
  position->setAbstractPoint(d_RefC<AbstractPointC>(point));
  position->setCreatorApplication(application);
  position->setTimeStamp(coord.Time);
  PositionC place;
  place.system = {coord.CSysK, coord.DatmK, coord.HghtK};
  place.point = {coord.X, coord.Y, coord.Z};
  place.quality = {coord.quality.scale, {1, 0, 0, 1, 0, 2}, coord.quality.flags};
  place.coordinateClass = coord.coordinateClass;
  position->setPosition(place);
  return position;
}

/// A point's position and its id.
bool load(const d_RefC<TechnicalPointC>& position) {
  // Reads from both objects. Heights run from 400 to 499 and no id is empty, so the result is true
  // for each point that was loaded properly.
  return position->getPosition().point.z >= 400 && *position->getAbstractPoint()->getPointId() != 0;
}

// A null filter takes all points, and the order number goes to the sort criterion. Both callers
// open a transaction first. The result adds up load() rather than steps, so a point with wrong
// contents makes it too small.
int loadAll(d_DatabaseC& database, const FilterC<TechnicalPointC>* filter, std::uint32_t order) {
  const SortCriterionC<TechnicalPointC> criterion(SO_Ascending, order);
  d_IteratorC<TechnicalPointC> iterator;
  d_ExtentC<TechnicalPointC>(&database).select(filter, &criterion, iterator);
  int found = 0;
  for (d_RefC<TechnicalPointC> each; iterator.next(each);) {
    found += load(each);
  }
  return found;
}

d_RefC<ApplicationC> addApplication(d_DatabaseC& database) {
  d_RefC<ApplicationC> application;
  inTransaction([&] {
    application = createObject<ApplicationC>(&database, L"Survey", 0, 15'000);
    // The copy below must follow the checkpoint, since a copy knows the number that the object has
    // by then; the result serves in later transactions.
    d_TransactionC::current()->checkpoint();
    application = d_RefC<ApplicationC>(application);
  });
  return application;
}

void points() {
  {
    // The braces end this job and its peer before the durable pair is opened.
    ObjectJob job("PLOW", L"LOW");
    d_DatabaseC& database = *job.database.GetImpl();
    PointTable peer("points-low", Syncing::off, "id");
    const d_RefC<ApplicationC> application = addApplication(database);
    const Pair adding = nanosecondsSideBySide(
        commits, 1,
        [&](int commit) {
          inTransaction([&] {
            for (int i = 0; i < together; ++i) {
              // Commit 2 makes points 2,000 to 2,999, so the 30 commits cover 0 to 29,999 without
              // a gap.
              addPoint(database, commit * together + i, application);
            }
          });
        },
        [&](int commit) {
          peer.database.run("BEGIN");
          for (int i = commit * together; i < (commit + 1) * together; ++i) {
            peer.add(i + 1, survey().point(i));
          }
          peer.database.run("COMMIT");
        });
    // The times are per commit: 3,000,000 ns for 1,000 points would be 3 us each.
    printRow("add a point, 1,000 a commit, without syncing", adding.ours / together / 1000,
             adding.peer / together / 1000, "us");

    KV7_PNTCOORD row;
    const Pair walking = nanosecondsSideBySide(
        3, 1,
        [&](int) {
          inTransaction(
              [&] { check(loadAll(database, nullptr, 0) == count, "a walk misses points"); });
        },
        [&](int) {
          int found = 0;
          for (peer.startAgain(); peer.next(row);) {
            ++found;
          }
          check(found == count, "the peer misses points");
        });
    printRow("walk and load a point", walking.ours / count / 1000, walking.peer / count / 1000,
             "us");

    const Pair finding = nanosecondsSideBySide(
        5'000, 500,
        [&](int i) {
          inTransaction([&] {
            wchar_t id[17];
            // 7 shares no factor with 30,000, so 5,000 rounds ask for 5,000 different ids, seven
            // apart; 4,286 * 7 = 30,002 wraps to 2.
            std::swprintf(id, std::size(id), L"%07d", i * 7 % count);
            const TechPointIdFilterC filter(id, false);
            const SortCriterionC<TechnicalPointC> byId(SO_Ascending, 1);
            check(load(d_ExtentC<TechnicalPointC>(&database).select_element(&filter, &byId)),
                  "a point is not found");
          });
        },
        [&](int i) {
          // The temporary lives to the end of this expression, which find() needs, because the id
          // is bound without a copy.
          check(peer.find(survey().point(i * 7 % count).info.PointID, row),
                "the peer finds no point");
        });
    printRow("find a point by id and load it", finding.ours / 1000, finding.peer / 1000, "us");

    constexpr std::uint32_t onMap = 4;
    // 0.97 pulls the corner towards the origin: it is at most 19,400, and with 500 added the
    // rectangle still ends inside the square of 20,000.
    const auto corner = [](int i) {
      const KV7_COORD coord = survey().point(i).coord;
      return std::pair(coord.X * 0.97, coord.Y * 0.97);
    };
    // Our hits are added and the peer's taken away, so equal answers leave 0.
    int found = 0;
    const Pair searching = nanosecondsSideBySide(
        500, 50,
        [&](int i) {
          const auto [x, y] = corner(i);
          const TechPointRectangleFilterC filter(
              RectangleC({3, 1, 2}, {x, y, 0}, {x + area, y + area, 0}));
          inTransaction([&] { found += loadAll(database, &filter, onMap); });
        },
        [&](int i) {
          const auto [x, y] = corner(i);
          found -= peer.countIn(x, y, area);
        });
    check(std::abs(found) <= 5, "areas differ");  // the peer rounds its places
    printRow("load the 20 points of a rectangle", searching.ours / 1000, searching.peer / 1000,
             "us");
  }
  ObjectJob job("PDURABLE", L"MEDIUM");
  d_DatabaseC& database = *job.database.GetImpl();
  PointTable peer("points-durable", Syncing::eachCommit);
  // The application is one row with indexes on type and created. The update below changes
  // modified, which neither index holds, so no index has to follow.
  peer.database.run(
      "CREATE TABLE applications (id INTEGER PRIMARY KEY, name TEXT, type, created REAL,"
      " modified REAL); CREATE INDEX by_type ON applications (type);"
      "CREATE INDEX by_time ON applications (created);"
      "INSERT INTO applications VALUES (1, 'Survey', 15000, 60000, 60000)");
  Statement change(peer.database, "UPDATE applications SET modified = ? WHERE id = 1");
  const d_RefC<ApplicationC> application = addApplication(database);
  // false and true count as 0 and 1: the first round adds points 0 to 999, the second 1,000 to
  // 1,999, so no row number comes twice.
  for (const bool changes : {false, true}) {
    const Pair adding = nanosecondsSideBySide(
        durable, 100,
        [&](int i) {
          inTransaction([&] {
            addPoint(database, i + changes * durable, application);
            if (changes) {
              // The time differs for each i, so there is a new value to write; it shares the
              // commit with the point, as in the peer.
              application->setModificationTime(60'000.0 + i);
            }
          });
        },
        [&](int i) {
          peer.database.run("BEGIN");
          peer.add(i + changes * durable + 1, survey().point(i + changes * durable));
          if (changes) {
            change.bind(60'000.0 + i);
            change.run();
          }
          peer.database.run("COMMIT");
        });
    printRow(changes ? "add a point durably and change its application, one a commit"
                     : "add a point durably, one a commit",
             adding.ours / 1000, adding.peer / 1000, "us");
  }
}

// ---- Measurements

constexpr int applications = 500;
constexpr int measurements = 200;  // of each

class MeasurementTable {
public:
  MeasurementTable() : database_(benchmarkDirectory() + "measurements.sqlite", Syncing::off) {
    // by_application holds time second, so read() can get its rows in order without a sort.
    // by_point answers no query here and counts only in the cost of adding.
    database_.run(
        "CREATE TABLE measurements (id INTEGER PRIMARY KEY, application, setup, correction,"
        " calibration, point, status, time REAL, horizontal REAL, vertical REAL, distance REAL,"
        " reflector TEXT);"
        "CREATE INDEX by_point ON measurements (point);"
        "CREATE INDEX by_application ON measurements (application, time)");
    // NULL lets SQLite choose the row number. The constants repeat the 1.5, 2.5, 3.5, 2 and P that
    // measure() gives its objects.
    add_.emplace(database_,
                 "INSERT INTO measurements VALUES (NULL, ?, 1, 1, 1, 1, 2, ?, 1.5, 2.5, 3.5, 'P')");
    read_.emplace(database_, "SELECT * FROM measurements WHERE application = ? ORDER BY time");
  }

  void begin() { database_.run("BEGIN"); }
  void commit() { database_.run("COMMIT"); }
  void add(int application, double time) {
    add_->bind(application, time);
    add_->run();
  }
  int read(int application) {
    read_->bind(application);
    int found = 0;
    for (; read_->step(); ++found) {
      std::int64_t id, own, setup, correction, calibration, point, status;
      double time, horizontal, vertical, distance;
      // Zeroed, because take() copies at most 16 characters and leaves the last byte alone.
      char reflector[17] = {};
      // The variables must follow the 12 columns of the table in order, since read() goes by
      // position.
      read_->read(id, own, setup, correction, calibration, point, status, time, horizontal,
                  vertical, distance, reflector);
    }
    return found;
  }

private:
  Sqlite database_;
  std::optional<Statement> add_, read_;
};

void measure() {
  ObjectJob job("MEASURED", L"LOW");
  d_DatabaseC& database = *job.database.GetImpl();
  MeasurementTable peer;
  std::vector<d_RefC<ApplicationC>> parents;
  d_RefC<TechnicalPointC> point;
  d_RefC<ZNTInstrumentSetupC> setup;
  d_RefC<ZNTCalibrationC> calibration;
  d_RefC<ZNTCorrectionC> correction;
  inTransaction([&] {
    const d_RefC<InstrumentInfoC> instrument(createObject<InstrumentInfoC>(&database));
    point = addPoint(database, 0, {});
    setup = createObject<ZNTInstrumentSetupC>(&database);
    setup->setStationTechPoint(point);
    setup->setInstrumentInfo(instrument);
    calibration = createObject<ZNTCalibrationC>(&database);
    calibration->setInstrumentInfo(instrument);
    correction = createObject<ZNTCorrectionC>(&database);
    for (int i = 0; i < applications; ++i) {
      parents.emplace_back(createObject<ApplicationC>(&database, L"Survey", 0, 15'000));
    }
    // All objects are made first, then one checkpoint, then the copies, which replace the
    // references taken before it.
    d_TransactionC::current()->checkpoint();
    std::vector<d_RefC<ApplicationC>>(parents).swap(parents);  // copies know the numbers
    point = d_RefC<TechnicalPointC>(point);
    setup = d_RefC<ZNTInstrumentSetupC>(setup);
    calibration = d_RefC<ZNTCalibrationC>(calibration);
    correction = d_RefC<ZNTCorrectionC>(correction);
  });
  const Pair adding = nanosecondsSideBySide(
      measurements, 1,
      [&](int i) {
        inTransaction([&] {
          // One measurement for each application in each commit, so the 200 of one application are
          // spread over 200 commits, between those of the others.
          for (const d_RefC<ApplicationC>& parent : parents) {
            auto* const made = createObject<ZNTMeasurementC>(&database);
            made->setApplication(parent);
            made->setResultTechPoint(point);
            made->setZNTInstrumentSetup(setup);
            made->setZNTCalibration(calibration);
            made->setZNTCorrection(correction);
            made->setZNTMeasData(ZNTMeasDataC(L"P", 60'000.0 + i, 1.5, 2.5, 3.5, 0, 0, 0, 0, 0, 0,
                                              0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0));
          }
        });
      },
      [&](int i) {
        peer.begin();
        for (int parent = 0; parent < applications; ++parent) {
          peer.add(parent, 60'000.0 + i);
        }
        peer.commit();
      });
  printRow("add a measurement, 500 a commit, without syncing", adding.ours / applications / 1000,
           adding.peer / applications / 1000, "us");

  const Pair reading = nanosecondsSideBySide(
      applications, 50,
      [&](int i) {
        inTransaction([&] {
          const ZNTMeasParentFilterC filter(parents[static_cast<std::size_t>(i)]);
          const SortCriterionC<ZNTMeasurementC> byTime(SO_Ascending, 2);
          d_IteratorC<ZNTMeasurementC> iterator;
          d_ExtentC<ZNTMeasurementC>(&database).select(&filter, &byTime, iterator);
          int found = 0;
          for (d_RefC<ZNTMeasurementC> each; iterator.next(each);) {
            // 3.5 is exact in binary, so == holds for the value stored above, and the sum shows
            // that contents were loaded too.
            found += each->getZNTMeasData().getSlopeDistance() == 3.5;
          }
          check(found == measurements, "an application misses measurements");
        });
      },
      [&](int i) { check(peer.read(i) == measurements, "the peer misses measurements"); });
  // Not divided by 200: the row gives the time for reading all measurements of one application.
  printRow("read the 200 measurements of one application among 100,000", reading.ours / 1000,
           reading.peer / 1000, "us");
}

const Benchmark objects("objects", [] {
  points();
  measure();
});

}  // namespace
}  // namespace surveyjob::benchmark
