// Free codes and measurements beside SQLite with the same columns and indexes.
#include <surveyjob/storage.h>

#include <cstring>
#include <random>
#include <vector>

#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"
#include "storage_library/jobs/record_support.h"

namespace surveyjob::benchmark {
namespace {

constexpr int amount = 100'000;
constexpr int durable = 200;
constexpr int together = 1'000;  // in one commit

void check(bool isRight, const char* what) {
  if (!isRight) {
    std::fprintf(stderr, "records: %s\n", what);
    std::exit(1);
  }
}

template <class Record>
std::uint32_t add(short job, Record record) {
  check(KV7_Add(job, record) == KV7_OK, "a record cannot be added");
  std::uint32_t number = 0;
  std::memcpy(&number, &record, sizeof number);
  return number;
}

short openJob(const char* name, KV7_SECLEVEL level) {
  KV7_PROJECT project;
  std::strncpy(project.name, name, sizeof project.name - 1);
  short job = 0;
  check(KV7_Init(INIT_MODE::Normal) == KV7_OK &&
            KV7_SetWorkDB(benchmarkDirectory().c_str()) == KV7_OK &&
            KV7_Create(project) == KV7_OK &&
            KV7_Open(project, job, KV7_OPENMODE::Exclusive) == KV7_OK &&
            KV7_SetSecurityLevel(job, level) == KV7_OK,
        "a job cannot be made");
  return job;
}

// ---- What each kind of record has besides: values, columns, keys

struct FreeCodes {
  using Record = KV7_FREECODE;
  static constexpr const char* name = "free code";
  static constexpr KV7_KEYTYPE key = KV7_KEYTYPE::FreeCodeApplicationTime;
  static constexpr const char* table =
      "CREATE TABLE records (id INTEGER PRIMARY KEY, application INTEGER, time REAL, extra BLOB);"
      "CREATE INDEX byTime ON records (time);"
      "CREATE INDEX byApplication ON records (application, time)";
  static constexpr const char* insert = "INSERT INTO records VALUES (?1, ?2, ?3, x'00')";
  static constexpr const char* update =
      "UPDATE records SET application = ?2, time = ?3 WHERE id = ?1";

  explicit FreeCodes(short job) {
    KV7_APPLICATION applied;
    std::strcpy(applied.ApplID, "application");
    application = add(job, applied);
  }
  Record make(double time) const { return {0, application, time}; }
  static void bind(Statement& statement, const Record& record, int id) {
    statement.bind(id, record.AplNum, record.Time);
  }
  static void read(Statement& row, Record& record) {
    record = {row.key(0), row.key(1), row.value(2)};
  }
  static std::uint32_t& numberOf(Record& record) { return record.FCNum; }

  std::uint32_t application;
};

struct Measurements {
  using Record = KV7_ZNT_MEASUREMENT;
  static constexpr const char* name = "measurement";
  static constexpr KV7_KEYTYPE key = KV7_KEYTYPE::ApplicationAndTime;
  static constexpr const char* table =
      "CREATE TABLE records (id INTEGER PRIMARY KEY, application INTEGER, time REAL, setup INTEGER,"
      " correction INTEGER, calibration INTEGER, point INTEGER, state INTEGER, horizontal REAL,"
      " vertical REAL, distance REAL, reflector REAL, name TEXT);"
      "CREATE INDEX byPoint ON records (point);"
      "CREATE INDEX byApplication ON records (application, time)";
  static constexpr const char* insert =
      "INSERT INTO records VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13)";
  static constexpr const char* update =
      "UPDATE records SET application = ?2, time = ?3, setup = ?4, correction = ?5,"
      " calibration = ?6, point = ?7, state = ?8, horizontal = ?9, vertical = ?10, distance = ?11,"
      " reflector = ?12, name = ?13 WHERE id = ?1";

  explicit Measurements(short job) {
    KV7_APPLICATION applied;
    std::strcpy(applied.ApplID, "application");
    measured.ApplN = add(job, applied);
    measured.ReTPN = addPoint(job);
    KV7_INSTRUMENT_SETUP setup;
    setup.InfNum = add(job, KV7_INSTRUMENT_INFO{});
    setup.TPnNum = measured.ReTPN;
    measured.InsSN = add(job, setup);
    measured.CorrN = add(job, KV7_ZNT_CORRECTION{});
    KV7_ZNT_CALIBRATION calibration;
    calibration.InfNum = setup.InfNum;
    measured.CaliN = add(job, calibration);
    measured.horizontalAngle = 1.25;
    measured.verticalAngle = 1.5;
    measured.slopeDistance = 123.456;
    measured.reflectorHeight = 1.5;
    std::strcpy(measured.reflectorName, "round prism");
  }
  Record make(double time) const {
    Record record = measured;
    record.Time = time;
    return record;
  }
  static void bind(Statement& statement, const Record& record, int id) {
    static const std::string reflector = record.reflectorName;
    statement.bind(id, record.ApplN, record.Time, record.InsSN, record.CorrN, record.CaliN,
                   record.ReTPN, record.State, record.horizontalAngle, record.verticalAngle,
                   record.slopeDistance, double(record.reflectorHeight), reflector);
  }
  static void read(Statement& row, Record& record) {
    record = {};
    record.MeasrN = row.key(0);
    record.ApplN = row.key(1);
    record.Time = row.value(2);
    record.InsSN = row.key(3);
    record.CorrN = row.key(4);
    record.CaliN = row.key(5);
    record.ReTPN = row.key(6);
    record.State = row.key(7);
    record.horizontalAngle = row.value(8);
    record.verticalAngle = row.value(9);
    record.slopeDistance = row.value(10);
    record.reflectorHeight = static_cast<float>(row.value(11));
    std::strncpy(record.reflectorName, row.text(12), sizeof record.reflectorName - 1);
  }
  static std::uint32_t& numberOf(Record& record) { return record.MeasrN; }

  static std::uint32_t addPoint(short job) {
    std::uint32_t number = 0;
    check(storage::onJob(job,
                         [&](storage::Job& open) {
                           storage::StoredRecord record(*storage::recordClass(KV7_RECTYPE::Point));
                           KV7_PNTCOORD point;
                           std::strcpy(point.info.PointID, "P");
                           point.info.InfFlg = 0xC000;
                           storage::Status status = open.openOrCreate(1);
                           if (status == storage::Status::ok) {
                             status = record.takeFrom(&point);
                           }
                           if (status == storage::Status::ok) {
                             status = KV7_InsertCurrent(open, record);
                           }
                           number = record.number;
                           return status;
                         }) == KV7_OK,
          "a point cannot be added");
    return number;
  }

  Record measured;
};

template <class Kind>
void compare() {
  using Record = typename Kind::Record;
  const std::string name = Kind::name;
  std::mt19937 random(1);
  std::vector<double> times(amount);
  for (int i = 0; i < amount; ++i) {
    times[static_cast<std::size_t>(i)] = 60'000 + i / 1000.0;
  }
  std::vector<int> order(amount);
  for (int i = 0; i < amount; ++i) {
    order[static_cast<std::size_t>(i)] = i;
  }
  std::shuffle(order.begin(), order.end(), random);
  const auto timeAt = [&](int i) {
    return times[static_cast<std::size_t>(order[static_cast<std::size_t>(i)])];
  };

  const short job = openJob(Kind::name, KV7_SECLEVEL::Low);
  const Kind kind(job);
  Sqlite database(benchmarkDirectory() + Kind::name + ".sqlite", Syncing::off);
  database.run(Kind::table);
  Statement insert(database, Kind::insert);
  printRow("add a " + name + ", 1,000 a commit, not synced",
           nanosecondsEach(amount, [&](int i) { add(job, kind.make(timeAt(i))); }) / 1000,
           nanosecondsEach(amount,
                           [&](int i) {
                             if (i % together == 0) {
                               database.run("BEGIN");
                             }
                             Kind::bind(insert, kind.make(timeAt(i)), i + 1);
                             insert.run();
                             if ((i + 1) % together == 0) {
                               database.run("COMMIT");
                             }
                           }) /
               1000,
           "us");

  Record record = kind.make(0);
  KV7_ITERATORSTATE state;
  (void)KV7_Find(job, record, state, Kind::key, KV7_COMPTYPE::Equal, 0);
  Statement walk(database, "SELECT * FROM records ORDER BY application, time");
  Record peerRecord;
  const double ourWalk = nanosecondsEach(amount, [&](int i) {
    check(KV7_Read(job, record, state, i == 0 ? KV7_SEQUENCE::First : KV7_SEQUENCE::Next, 0) ==
              KV7_OK,
          "the walk ends early");
  });
  const double peerWalk = nanosecondsEach(amount, [&](int) {
    check(walk.step(), "the peer's walk ends early");
    Kind::read(walk, peerRecord);
  });
  walk.reset();
  check(record.Time == times.back() && peerRecord.Time == record.Time, "the walks differ");
  printRow("read the next " + name + " by application and time", ourWalk / 1000, peerWalk / 1000,
           "us");

  Statement find(database, "SELECT * FROM records WHERE application = ? AND time = ?");
  Statement update(database, Kind::update);
  const auto ourFind = [&](int i) {
    record = kind.make(timeAt(i));
    check(KV7_Find(job, record, state, Kind::key, KV7_COMPTYPE::Equal, 0) == KV7_OK,
          "a record is not found");
  };
  const auto peerFind = [&](int i) {
    find.bind(1, timeAt(i));
    check(find.step(), "the peer finds no record");
    Kind::read(find, peerRecord);
  };
  printRow("find a " + name + " by application and time", nanosecondsEach(amount, ourFind) / 1000,
           nanosecondsEach(amount, peerFind) / 1000, "us");
  find.reset();

  const double ourUpdate = nanosecondsEach(amount, [&](int i) {
    record = kind.make(timeAt(i) + 1000);
    const auto number = static_cast<std::uint32_t>(i + 1);
    Kind::numberOf(record) = number;
    check(KV7_Update(job, record) == KV7_OK, "a record cannot be changed");
  });
  const double peerUpdate = nanosecondsEach(amount, [&](int i) {
    if (i % together == 0) {
      database.run("BEGIN");
    }
    Kind::bind(update, kind.make(timeAt(i) + 1000), i + 1);
    update.run();
    if ((i + 1) % together == 0) {
      database.run("COMMIT");
    }
  });
  printRow("change the time of a " + name + ", 1,000 a commit, not synced", ourUpdate / 1000,
           peerUpdate / 1000, "us");
  check(KV7_Close(job) == KV7_OK, "the job cannot be closed");

  const std::string safe = name + " safe";
  const short safeJob = openJob(safe.c_str(), KV7_SECLEVEL::High);
  const Kind safeKind(safeJob);
  Sqlite safeDatabase(benchmarkDirectory() + safe + ".sqlite", Syncing::eachCommit);
  safeDatabase.run(Kind::table);
  Statement safeInsert(safeDatabase, Kind::insert);
  // In turns, since the disk has its moods.
  double ours = 0, peer = 0;
  for (int i = 0; i < durable; ++i) {
    ours += nanosecondsEach(1, [&](int) { add(safeJob, safeKind.make(timeAt(i))); });
    peer += nanosecondsEach(1, [&](int) {
      Kind::bind(safeInsert, safeKind.make(timeAt(i)), i + 1);
      safeInsert.run();
    });
  }
  printRow("add a " + name + " durably", ours / durable / 1000, peer / durable / 1000, "us");
  check(KV7_Close(safeJob) == KV7_OK, "the job cannot be closed");
}

const Benchmark records("records", [] {
  compare<FreeCodes>();
  compare<Measurements>();
  KV7_UnregisterTask();
});

}  // namespace
}  // namespace surveyjob::benchmark
