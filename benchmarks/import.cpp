// Imports beside SQLite, which copies the same rows from an attached database, with as many
// commits.
#include <string>

#include "benchmarks/object_job.h"
#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"

namespace surveyjob::benchmark {
namespace {

using namespace ODM;

// Builds one survey as a source and times how long it takes to import it into new stores. survey()
// fills the source through the object layer, and Tables::fill() writes matching rows for SQLite;
// neither is timed. imports() then has measure() run two imports, points alone and measurements
// with their points, where each round opens a target under a new name and copies the source into
// it. The number of objects per item, two or three, decides how many commits the peer makes and
// whether it copies measurements.
constexpr int count = 10'000;
constexpr int times = 3;
constexpr int objectsInCommit = 1'000;

double timeOf(int i) {
  return 60'000 + i / 10'000.0;
}

// Makes two objects, the technical point and its abstract point, hence the 2 for a point in
// imports(). The caller must be in a transaction. The name has seven digits and a terminator,
// which fill id exactly.
d_RefC<TechnicalPointC> addPoint(d_DatabaseC& job, const d_RefC<ApplicationC>& application, int i) {
  wchar_t id[8];
  std::swprintf(id, std::size(id), L"%07d", i);
  auto* const point = createObject<TechnicalPointC>(&job);
  point->setAbstractPoint(d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job, id)));
  point->setCreatorApplication(application);
  point->setTimeStamp(timeOf(i));
  PositionC position;
  position.system = {3, 1, 2};
  position.coordinateClass = 35;
  // Neither factor shares a divisor with 20,000, so for i below 20,000 the coordinates scatter and
  // neither comes twice: point 3 lies at 3,757.5 and 14,187.5.
  position.point = {i * 7'919LL % 20'000 + 0.5, i * 104'729LL % 20'000 + 0.5, 400};
  point->setPosition(position);
  return d_RefC<TechnicalPointC>(point);
}

/// One application with measured points.
void survey(d_DatabaseC& job) {
  d_RefC<ApplicationC> application;
  // A pattern with the links that all measurements share. It and the application stay outside the
  // lambda because later transactions use them too.
  ZNTMeasurementC like;
  inTransaction([&] {
    application = createObject<ApplicationC>(&job, L"Survey", 1u, 15'000u);
    const d_RefC<InstrumentInfoC> instrument(createObject<InstrumentInfoC>(&job));
    auto* const setup = createObject<ZNTInstrumentSetupC>(&job);
    setup->setInstrumentInfo(instrument);
    // The station takes the number after the last measured point, so the job holds 10,001 points.
    setup->setStationTechPoint(addPoint(job, application, count));
    auto* const calibration = createObject<ZNTCalibrationC>(&job);
    calibration->setInstrumentInfo(instrument);
    like.setApplication(application);
    like.setZNTInstrumentSetup(d_RefC<ZNTInstrumentSetupC>(setup));
    like.setZNTCalibration(d_RefC<ZNTCalibrationC>(calibration));
    like.setZNTCorrection(d_RefC<ZNTCorrectionC>(createObject<ZNTCorrectionC>(&job)));
  });
  for (int i = 0; i < count;) {
    inTransaction([&] {
      // Ends the commit when i reaches a multiple of 1,000, so count must be one too, or the last
      // round would run past it.
      do {
        auto* const measurement = createObject<ZNTMeasurementC>(&job, std::as_const(like));
        measurement->setResultTechPoint(addPoint(job, application, i));
        measurement->setZNTMeasData(ZNTMeasDataC(L"Prism", timeOf(i), 1.5, 1.25, 20, 20, 0.5, 1.5f,
                                                 0, 0, 0, 0, 0, 0.034f, 0, 0, 0, 0, 1, 1, 1, 1, 1,
                                                 1, 1, 1, 1, 1));
      } while (++i % objectsInCommit != 0);
    });
  }
}

/// The same rows, with the indexes of our records.
class Tables {
public:
  Tables(const std::string& name, Syncing syncing)
      : database(benchmarkDirectory() + name, syncing) {
    database.run(
        "CREATE TABLE points (id INTEGER PRIMARY KEY, name TEXT, class, datum, system, height,"
        " time, x, y, z, flags, scale, q1, q2, q3, q4, q5, q6, point, application);"
        "CREATE INDEX i1 ON points (name); CREATE INDEX i2 ON points (time);"
        "CREATE INDEX i3 ON points (application, time);"
        "CREATE VIRTUAL TABLE map USING rtree (id, x1, x2, y1, y2);"
        "CREATE TABLE measurements (id INTEGER PRIMARY KEY, application, setup, correction,"
        " calibration, point, state, time, h, v, slope, s1, height, s2, constant, o1, o2, o3, s3,"
        " i1, i2, a1, a2, kind, name TEXT, purpose, edm, mode, lkr, distance, difference, s4, face,"
        " a3, a4);"
        "CREATE INDEX i4 ON measurements (application, time);"
        "CREATE INDEX i5 ON measurements (point, time)");
  }
  // Rows follow the formulas of addPoint() and timeOf(), with ids one above i. map stays empty
  // here, as copyFrom() builds it from the coordinates.
  void fill() {
    database.run(
        ("WITH n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < " +
         std::to_string(count - 1) +
         ") INSERT INTO points SELECT i + 1, printf('%07d', i), 35, 3, 1, 2, 60000 + i / 10000.0,"
         " i * 7919 % 20000 + 0.5, i * 104729 % 20000 + 0.5, 400, 0, 0, 0, 0, 0, 0, 0, 0, i + 1, 1"
         " FROM n;"
         "INSERT INTO measurements SELECT id, 1, 0, 0, 0, id, 0, time, 1.5, 1.25, 20.0, 1, 1.5, 1,"
         " 0.034, 0.0, 0.0, 0.0, 1, 0.0, 0.0, 0.0, 0.0, 1, 'Prism', 0, 1, 1, 1, 20.0, 0.5, 1, 1,"
         " 0.0, 0.0 FROM points")
            .c_str());
  }
  /// Copies the rows in as many commits.
  void copyFrom(const std::string& name, int commits, bool withMeasurements) {
    database.run(("ATTACH '" + benchmarkDirectory() + name + "' AS field").c_str());
    for (int i = 0; i < commits; ++i) {
      // Each range starts where the one before it ended, so rounding loses no row: 30 commits take
      // ids 1 to 333, 334 to 666, 667 to 1,000 and so on up to 10,000. The semicolon at the end of
      // rows closes the statement it is put in.
      const std::string rows = " WHERE id > " + std::to_string(i * count / commits) +
                               " AND id <= " + std::to_string((i + 1) * count / commits) + ';';
      database.run(
          ("BEGIN; INSERT INTO points SELECT * FROM field.points" + rows +
           "INSERT INTO map SELECT id, x, x, y, y FROM field.points" + rows +
           (withMeasurements ? "INSERT INTO measurements SELECT * FROM field.measurements" + rows
                             : "") +
           "COMMIT")
              .c_str());
    }
  }

  Sqlite database;
};

void measure(const char* task, const std::string& name, int objectsOfEach, auto&& work) {
  // 10,000 points of two objects make 20 commits, and measurements of three make 30.
  const int commits = count * objectsOfEach / objectsInCommit;
  const Pair taken = nanosecondsSideBySide(
      times, 1,
      [&](int i) {
        ObjectJob office((name + std::to_string(i)).c_str(), L"MEDIUM");
        DbJobImportMementoC memento;
        // The source also holds the station and the objects it needs, so the result may be above
        // the product.
        check(work(office.database, memento) >= static_cast<std::uint32_t>(count * objectsOfEach),
              "an import misses objects");
      },
      [&](int i) {
        Tables office(name + std::to_string(i) + ".sqlite", Syncing::eachCommit);
        office.copyFrom("field.sqlite", commits, objectsOfEach > 2);
      });
  printRow(task, taken.ours / count / 1000, taken.peer / count / 1000, "us");
}

void imports() {
  ObjectJob field("FIELD", L"LOW");
  survey(*field.database.GetImpl());
  {
    // The block closes field.sqlite before copyFrom() attaches it.
    Tables peer("field.sqlite", Syncing::off);
    peer.fill();
  }
  measure("import a point", "POINTS", 2, [&](DbDatabaseC& office, DbJobImportMementoC& memento) {
    return DbJobC::ImportTechnicalPoints(&field.database, &office, memento, nullptr, false);
  });
  // A measurement with its technical and abstract point counts as three objects.
  measure("import a measurement with its point", "DAY", 3,
          [&](DbDatabaseC& office, DbJobImportMementoC& memento) {
            return DbJobC::ImportApplications(&field.database, &office, memento, nullptr, false);
          });
}

const Benchmark objects("objects", imports);

}  // namespace
}  // namespace surveyjob::benchmark
