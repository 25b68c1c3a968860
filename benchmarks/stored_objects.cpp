// Points and measurements as objects beside SQLite: the same columns and indexes, for places its
// R-tree.
#include <algorithm>
#include <optional>
#include <random>
#include <string>
#include <vector>

#include "benchmarks/sqlite.h"
#include "benchmarks/stored_job.h"
#include "object_layer/core/extent.h"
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

constexpr int together = 1'000;  // in one commit
constexpr int commits = 30;
constexpr int count = commits * together;
constexpr int durable = 1'000;
constexpr double width = 20'000;  // of the square in which the points are
constexpr double area = 500;

double ordinate(int i, int which) {
  static const std::vector<double> all = [] {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> anywhere(0, width);
    std::vector<double> made(2 * count);
    std::ranges::generate(made, [&] { return anywhere(random); });
    return made;
  }();
  return all[static_cast<std::size_t>(2 * i + which)];
}

// ---- Points

TechnicalPointC* addPoint(d_DatabaseC& database, int i, const d_RefC<ApplicationC>& application) {
  wchar_t id[17];
  std::swprintf(id, std::size(id), L"%07d", i);
  auto* const point = createObject<AbstractPointC>(&database, id);
  auto* const position = createObject<TechnicalPointC>(&database);
  position->setAbstractPoint(d_RefC<AbstractPointC>(point));
  position->setCreatorApplication(application);
  position->setTimeStamp(60'000 + i / 10'000.0);
  PositionC place;
  place.system = {3, 1, 2};
  place.point = {ordinate(i, 0), ordinate(i, 1), 400.0 + i % 100};
  place.coordinateClass = 35;
  position->setPosition(place);
  return position;
}

class PointTable {
public:
  PointTable(const char* name, Syncing syncing) : database_(benchmarkDirectory() + name, syncing) {
    database_.run(
        "CREATE TABLE applications (id INTEGER PRIMARY KEY, name TEXT, type, created REAL,"
        " modified REAL); CREATE INDEX by_type ON applications (type);"
        "CREATE INDEX by_time ON applications (created);"
        "INSERT INTO applications VALUES (1, 'Survey', 15000, 60000, 60000);"
        "CREATE TABLE points (id INTEGER PRIMARY KEY, name TEXT, class, datum, system, height,"
        " time, x, y, z, flags, scale, q1, q2, q3, q4, q5, q6, point, application);"
        "CREATE INDEX i1 ON points (name); CREATE INDEX i2 ON points (time);"
        "CREATE INDEX i3 ON points (application, time);"
        "CREATE VIRTUAL TABLE map USING rtree (id, x1, x2, y1, y2)");
    insert_.emplace(database_,
                    "INSERT INTO points VALUES (?, ?, 35, 1, 3, 2, ?, ?, ?, ?, 0, 0, 0, 0, 0, 0, 0,"
                    " 0, ?1, 1)");
    place_.emplace(database_, "INSERT INTO map VALUES (?1, ?2, ?2, ?3, ?3)");
    change_.emplace(database_, "UPDATE applications SET modified = ? WHERE id = 1");
    walk_.emplace(database_, "SELECT * FROM points ORDER BY id");
    find_.emplace(database_, "SELECT * FROM points WHERE name = ?");
    area_.emplace(database_,
                  "SELECT points.* FROM map JOIN points USING (id)"
                  " WHERE x1 <= ?3 AND x2 >= ?1 AND y1 <= ?4 AND y2 >= ?2");
  }

  void begin() { database_.run("BEGIN"); }
  void commit() { database_.run("COMMIT"); }
  void add(int i) {
    char name[17];
    std::snprintf(name, sizeof name, "%07d", i);
    const double x = ordinate(i, 0), y = ordinate(i, 1);
    insert_->bind(i + 1, name, 60'000 + i / 10'000.0, x, y, 400 + i % 100);
    insert_->run();
    place_->bind(i + 1, x, y);
    place_->run();
  }
  void changeApplication(int i) {
    change_->bind(60'000.0 + i);
    change_->run();
  }
  int walk() {
    walk_->reset();
    return load(*walk_);
  }
  int find(int i) {
    char name[17];
    std::snprintf(name, sizeof name, "%07d", i);
    find_->bind(name);
    return load(*find_);
  }
  int findIn(double x, double y) {
    area_->bind(x, y, x + area, y + area);
    return load(*area_);
  }

private:
  static int load(Statement& rows) {
    int found = 0;
    for (; rows.step(); ++found) {
      std::int64_t id, kind[4], flags, point, application;
      char name[17] = {};
      double time, x, y, z, scale, q[6];
      rows.read(id, name, kind[0], kind[1], kind[2], kind[3], time, x, y, z, flags, scale, q[0],
                q[1], q[2], q[3], q[4], q[5], point, application);
    }
    return found;
  }

  Sqlite database_;
  std::optional<Statement> insert_, place_, change_, walk_, find_, area_;
};

/// A point's position and its id.
bool load(const d_RefC<TechnicalPointC>& position) {
  return position->getPosition().point.z >= 400 && *position->getAbstractPoint()->getPointId() != 0;
}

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
    d_TransactionC::current()->checkpoint();
    application = d_RefC<ApplicationC>(application);
  });
  return application;
}

void points() {
  {
    StoredJob job("PLOW", L"LOW");
    PointTable peer("points-low.sqlite", Syncing::off);
    const d_RefC<ApplicationC> application = addApplication(job.database);
    const Pair adding = nanosecondsSideBySide(
        commits, 1,
        [&](int commit) {
          inTransaction([&] {
            for (int i = 0; i < together; ++i) {
              addPoint(job.database, commit * together + i, application);
            }
          });
        },
        [&](int commit) {
          peer.begin();
          for (int i = 0; i < together; ++i) {
            peer.add(commit * together + i);
          }
          peer.commit();
        });
    printRow("add a point, 1,000 a commit, without syncing", adding.ours / together / 1000,
             adding.peer / together / 1000, "us");

    const Pair walking = nanosecondsSideBySide(
        3, 1,
        [&](int) {
          inTransaction(
              [&] { check(loadAll(job.database, nullptr, 0) == count, "a walk misses points"); });
        },
        [&](int) { check(peer.walk() == count, "the peer misses points"); });
    printRow("walk and load a point", walking.ours / count / 1000, walking.peer / count / 1000,
             "us");

    const Pair finding = nanosecondsSideBySide(
        5'000, 500,
        [&](int i) {
          inTransaction([&] {
            wchar_t id[17];
            std::swprintf(id, std::size(id), L"%07d", i * 7 % count);
            const TechPointIdFilterC filter(id, false);
            const SortCriterionC<TechnicalPointC> byId(SO_Ascending, 1);
            check(load(d_ExtentC<TechnicalPointC>(&job.database).select_element(&filter, &byId)),
                  "a point is not found");
          });
        },
        [&](int i) { check(peer.find(i * 7 % count) == 1, "the peer finds no point"); });
    printRow("find a point by id and load it", finding.ours / 1000, finding.peer / 1000, "us");

    constexpr std::uint32_t onMap = 4;
    int found = 0;
    const Pair searching = nanosecondsSideBySide(
        500, 50,
        [&](int i) {
          const double x = ordinate(i, 0) * 0.97, y = ordinate(i, 1) * 0.97;
          const TechPointRectangleFilterC filter(
              RectangleC({3, 1, 2}, {x, y, 0}, {x + area, y + area, 0}));
          inTransaction([&] { found += loadAll(job.database, &filter, onMap); });
        },
        [&](int i) { found -= peer.findIn(ordinate(i, 0) * 0.97, ordinate(i, 1) * 0.97); });
    check(found == 0, "areas differ");
    printRow("load the 20 points of a rectangle", searching.ours / 1000, searching.peer / 1000,
             "us");
  }
  StoredJob job("PDURABLE", L"MEDIUM");
  PointTable peer("points-durable.sqlite", Syncing::eachCommit);
  const d_RefC<ApplicationC> application = addApplication(job.database);
  for (const bool changes : {false, true}) {
    const Pair adding = nanosecondsSideBySide(
        durable, 100,
        [&](int i) {
          inTransaction([&] {
            addPoint(job.database, i + changes * durable, application);
            if (changes) {
              application->setModificationTime(60'000.0 + i);
            }
          });
        },
        [&](int i) {
          peer.begin();
          peer.add(i + changes * durable);
          if (changes) {
            peer.changeApplication(i);
          }
          peer.commit();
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
    database_.run(
        "CREATE TABLE measurements (id INTEGER PRIMARY KEY, application, setup, correction,"
        " calibration, point, status, time REAL, horizontal REAL, vertical REAL, distance REAL,"
        " reflector TEXT);"
        "CREATE INDEX by_point ON measurements (point);"
        "CREATE INDEX by_application ON measurements (application, time)");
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
      char reflector[17] = {};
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
  StoredJob job("MEASURED", L"LOW");
  MeasurementTable peer;
  std::vector<d_RefC<ApplicationC>> parents;
  d_RefC<TechnicalPointC> point;
  d_RefC<ZNTInstrumentSetupC> setup;
  d_RefC<ZNTCalibrationC> calibration;
  d_RefC<ZNTCorrectionC> correction;
  inTransaction([&] {
    const d_RefC<InstrumentInfoC> instrument(createObject<InstrumentInfoC>(&job.database));
    point = addPoint(job.database, 0, {});
    setup = createObject<ZNTInstrumentSetupC>(&job.database);
    setup->setStationTechPoint(point);
    setup->setInstrumentInfo(instrument);
    calibration = createObject<ZNTCalibrationC>(&job.database);
    calibration->setInstrumentInfo(instrument);
    correction = createObject<ZNTCorrectionC>(&job.database);
    for (int i = 0; i < applications; ++i) {
      parents.emplace_back(createObject<ApplicationC>(&job.database, L"Survey", 0, 15'000));
    }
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
          for (const d_RefC<ApplicationC>& parent : parents) {
            auto* const made = createObject<ZNTMeasurementC>(&job.database);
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
          d_ExtentC<ZNTMeasurementC>(&job.database).select(&filter, &byTime, iterator);
          int found = 0;
          for (d_RefC<ZNTMeasurementC> each; iterator.next(each);) {
            found += each->getZNTMeasData().getSlopeDistance() == 3.5;
          }
          check(found == measurements, "an application misses measurements");
        });
      },
      [&](int i) { check(peer.read(i) == measurements, "the peer misses measurements"); });
  printRow("read the 200 measurements of one application among 100,000", reading.ours / 1000,
           reading.peer / 1000, "us");
}

const Benchmark objects("objects", [] {
  points();
  measure();
});

}  // namespace
}  // namespace surveyjob::benchmark
