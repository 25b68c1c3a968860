// Free codes and measurements beside SQLite with the same fields and indexes.
#include <surveyjob/storage.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <optional>
#include <random>
#include <tuple>
#include <vector>

#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"

namespace surveyjob::benchmark {
namespace {

constexpr int amount = 100'000;
constexpr int durable = 200;
constexpr int together = 1'000;  // in one commit

// Works for records of which the first four bytes are the number. The call writes that number into
// the local copy, and memcpy reads it from there, whatever the member is called. The result is
// what other records use to refer to this one.
template <class Record>
std::uint32_t add(short job, Record record) {
  check(KV7_Add(job, record) == KV7_OK, "a record cannot be added");
  std::uint32_t number = 0;
  std::memcpy(&number, &record, sizeof number);
  return number;
}

// The project is filled for the caller, who needs it to open the job again after closing. It is
// cleared first, as strncpy leaves the last byte of the name alone.
short openJob(const char* name, KV7_SECLEVEL level, KV7_PROJECT& project) {
  project = {};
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

// Free codes and measurements carry the number of an application, so one has to be added before
// them.
std::uint32_t addApplication(short job) {
  KV7_APPLICATION application;
  std::strcpy(application.ApplID, "application");
  return add(job, application);
}

// ---- What each kind of record has besides: the fields that are stored, and their indexes
//
// The peer has a column for each field. In both the first is the number, the next two are the
// application and the time.

struct FreeCodes {
  using Record = KV7_FREECODE;
  static constexpr const char* name = "free code";
  static constexpr KV7_KEYTYPE key = KV7_KEYTYPE::FreeCodeApplicationTime;
  // A member's place here is its column in the peer: FCNum is c0, AplNum c1 and Time c2.
  // Inserting, updating and reading go through this list, and compare() takes the first two by
  // position, so their order is fixed.
  static constexpr std::tuple fields = {&Record::FCNum, &Record::AplNum, &Record::Time};
  static constexpr const char* indexes =
      "CREATE INDEX i1 ON records (c2); CREATE INDEX i2 ON records (c1, c2)";

  explicit FreeCodes(short job) : application(addApplication(job)) {}
  // The number stays 0, as adding to the job assigns it; where it has to be known, compare() sets
  // it.
  Record make(double time) const { return {0, application, time}; }

  std::uint32_t application;
};

// Makes one measurement with all that it refers to in its constructor; each further one is a copy
// with another time. The records referred to are thus added once and before the timing starts.
struct Measurements {
  using Record = KV7_ZNT_MEASUREMENT;
  static constexpr const char* name = "measurement";
  static constexpr KV7_KEYTYPE key = KV7_KEYTYPE::ApplicationAndTime;
  // These 37 members become columns c0 to c36. A member left out here would be missing in the
  // peer, which would then store less.
  static constexpr std::tuple fields = {&Record::MeasrN,
                                        &Record::ApplN,
                                        &Record::Time,
                                        &Record::ReTPN,
                                        &Record::InsSN,
                                        &Record::CorrN,
                                        &Record::CaliN,
                                        &Record::State,
                                        &Record::horizontalAngle,
                                        &Record::verticalAngle,
                                        &Record::face,
                                        &Record::slopeDistance,
                                        &Record::slopeDistanceSource,
                                        &Record::horizontalDistance,
                                        &Record::horizontalDistanceSource,
                                        &Record::heightDifference,
                                        &Record::reflectorHeight,
                                        &Record::reflectorHeightSource,
                                        &Record::reflectorConstant,
                                        &Record::offsetUp,
                                        &Record::offsetRight,
                                        &Record::offsetLength,
                                        &Record::offsetSource,
                                        &Record::inclinationLength,
                                        &Record::inclinationCross,
                                        &Record::absoluteDistanceAccuracy,
                                        &Record::relativeDistanceAccuracy,
                                        &Record::targetPositionAccuracy,
                                        &Record::targetHeightAccuracy,
                                        &Record::reflectorKind,
                                        &Record::reflectorName,
                                        &Record::MPuMo,
                                        &Record::edmKind,
                                        &Record::edmMode,
                                        &Record::lkrMode,
                                        &Record::spareNumber,
                                        &Record::spareValue};
  static constexpr const char* indexes =
      "CREATE INDEX i1 ON records (c3); CREATE INDEX i2 ON records (c1, c2)";

  // Each record is added before those that hold its number: the instrument's info before the setup
  // and the calibration, the point before the setup.
  explicit Measurements(short job) {
    measured.ApplN = addApplication(job);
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

  // Points have a call with two more arguments, and their number is read from the coordinates, so
  // add() does not serve for them.
  static std::uint32_t addPoint(short job) {
    KV7_PNTCOORD point;
    std::strcpy(point.info.PointID, "P");
    check(KV7_Add(job, point, nullptr, nullptr) == KV7_OK, "a point cannot be added");
    return point.coord.PntNum;
  }

  Record measured;
};

/// The same records in SQLite.
template <class Kind>
class Peer {
public:
  using Record = typename Kind::Record;

  // Builds the SQL from the number of fields. Three fields give the columns c0, c1, c2 and extra,
  // the places ?, ?, ? and 0, and the changes c1 = ?2, c2 = ?3 where c0 = ?1.
  explicit Peer(const std::string& path, Syncing syncing) : database(path, syncing) {
    // Ours has a byte behind each free code, so the peer has a column more, too.
    std::string columns = "c0 INTEGER PRIMARY KEY";
    std::string places = "?";
    std::string changes = "c1 = ?2";
    for (int i = 1; i < count; ++i) {
      columns += ", c" + std::to_string(i);
      places += ", ?";
      // Column i takes parameter i + 1, so the number stays the first parameter and write() can
      // bind an update just as an insert.
      changes += i == 1 ? "" : ", c" + std::to_string(i) + " = ?" + std::to_string(i + 1);
    }
    database.run(("CREATE TABLE records (" + columns + ", extra)").c_str());
    database.run(Kind::indexes);
    // SQLite can prepare a statement only when its table exists, so the statements are made here
    // and not in the initializer list.
    insert_.emplace(database, "INSERT INTO records VALUES (" + places + ", 0)");
    update_.emplace(database, "UPDATE records SET " + changes + " WHERE c0 = ?1");
    walk_.emplace(database, "SELECT * FROM records ORDER BY c1, c2");
    find_.emplace(database, "SELECT * FROM records WHERE c1 = ? AND c2 = ?");
  }

  void add(const Record& record) { write(*insert_, record); }
  void update(const Record& record) { write(*update_, record); }
  bool next(Record& record) { return take(*walk_, record); }
  bool find(std::uint32_t application, double time, Record& record) {
    find_->bind(application, time);
    return take(*find_, record);
  }
  // Both queries could otherwise keep a read transaction open while records are changed or the
  // database settles.
  void endReading() {
    walk_->reset();
    find_->reset();
  }
  // The connection stays open, so the peer can be used again at once, unlike the job.
  void close() {
    endReading();
    database.settle();
  }

  // Declared before the statements, so it is destroyed after them; SQLite wants statements
  // finalized before their connection is closed.
  Sqlite database;

private:
  static constexpr int count = std::tuple_size_v<decltype(Kind::fields)>;

  static void write(Statement& statement, const Record& record) {
    // Turns the list into one call with all the values: for free codes bind(record.FCNum,
    // record.AplNum, record.Time).
    std::apply([&](auto... fields) { statement.bind(record.*fields...); }, Kind::fields);
    statement.run();
  }
  // False when no row is left, with the record as it was. The column extra comes last and is not
  // read.
  static bool take(Statement& statement, Record& record) {
    if (!statement.step()) {
      return false;
    }
    std::apply([&](auto... fields) { statement.read(record.*fields...); }, Kind::fields);
    return true;
  }

  std::optional<Statement> insert_, update_, walk_, find_;
};

/// Work of which the peer does a thousand in each transaction.
template <class Ours, class Peers>
Pair committedTogether(Sqlite& database, Ours ours, Peers peers) {
  return nanosecondsSideBySide(amount, together, ours, [&](int i) {
    database.commitTogether(i, together, [&] { peers(i); });
  });
}

template <class Kind>
void compare() {
  using Record = typename Kind::Record;
  const std::string name = Kind::name;
  // Records come in the order of their times, as a survey makes them; they are found in any order.
  const auto timeAt = [](int i) { return 60'000 + i / 1000.0; };
  // Each record comes once in this order, so each is found once and later changed once.
  std::vector<int> anyOrder(amount);
  std::iota(anyOrder.begin(), anyOrder.end(), 0);
  std::shuffle(anyOrder.begin(), anyOrder.end(), std::mt19937(1));
  const auto any = [&](int i) { return anyOrder[static_cast<std::size_t>(i)]; };
  const auto print = [&](const std::string& task, Pair each) {
    printRow(task, each.ours / 1000, each.peer / 1000, "us");
  };

  KV7_PROJECT project;
  short job = openJob(Kind::name, KV7_SECLEVEL::Low, project);
  const Kind kind(job);
  Peer<Kind> peer(benchmarkDirectory() + name + ".sqlite", Syncing::off);
  // The peer is given its numbers, and i + 1 repeats the job's own count from 1. Updates need the
  // number on both sides to name the record.
  const auto numbered = [&](int i, double time) {
    Record record = kind.make(time);
    record.*std::get<0>(Kind::fields) = static_cast<std::uint32_t>(i + 1);
    return record;
  };
  // Much is written only then.
  const auto close = [&](Pair& work) {
    // One closing is spread over all records: 50 ms for 100,000 adds 500 ns to each. The job has
    // to be opened again before its next use.
    work.ours += nanosecondsEach(
                     1, [&](int) { check(KV7_Close(job) == KV7_OK, "the job cannot be closed"); }) /
                 amount;
    work.peer += nanosecondsEach(1, [&](int) { peer.close(); }) / amount;
  };

  Pair adding = committedTogether(
      peer.database, [&](int i) { add(job, kind.make(timeAt(i))); },
      [&](int i) { peer.add(numbered(i, timeAt(i))); });
  close(adding);
  print("add a " + name + ", 1,000 a commit", adding);
  check(KV7_Open(project, job, KV7_OPENMODE::Exclusive) == KV7_OK &&
            KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low) == KV7_OK,
        "the job cannot be opened");

  Record record = kind.make(0);
  Record peerRecord = record;
  // The read gets no key, only the state, so a search that names the key comes first. No record
  // has the time 0, as times start at 60,000, so the result is ignored.
  KV7_ITERATORSTATE state;
  (void)KV7_Find(job, record, state, Kind::key, KV7_COMPTYPE::Equal, 0);
  const Pair walk = nanosecondsSideBySide(
      amount, together,
      [&](int i) {
        check(KV7_Read(job, record, state, i == 0 ? KV7_SEQUENCE::First : KV7_SEQUENCE::Next, 0) ==
                  KV7_OK,
              "the walk ends early");
      },
      [&](int) { check(peer.next(peerRecord), "the peer's walk ends early"); });
  check(record.Time == timeAt(amount - 1) && peerRecord.Time == record.Time, "the walks differ");
  print("read the next " + name + " by application and time", walk);

  const std::uint32_t application = record.*std::get<1>(Kind::fields);
  const Pair find = nanosecondsSideBySide(
      amount, together,
      [&](int i) {
        record = kind.make(timeAt(any(i)));
        check(KV7_Find(job, record, state, Kind::key, KV7_COMPTYPE::Equal, 0) == KV7_OK,
              "a record is not found");
      },
      [&](int i) {
        check(peer.find(application, timeAt(any(i)), peerRecord), "the peer finds no record");
      });
  peer.endReading();
  print("find a " + name + " by application and time", find);

  Pair updating = committedTogether(
      peer.database,
      [&](int i) {
        // New times start at 61,000 while the old ones end below 60,100, so a changed record never
        // meets the key of an unchanged one. The record is picked from the shuffled order but the
        // time follows i, which mixes the order of numbers and times.
        record = numbered(any(i), timeAt(i) + 1000);
        check(KV7_Update(job, record) == KV7_OK, "a record cannot be changed");
      },
      [&](int i) { peer.update(numbered(any(i), timeAt(i) + 1000)); });
  close(updating);
  print("change the time of a " + name + ", 1,000 a commit", updating);

  const std::string safe = name + " safe";
  // Fills the project anew, so from here on it names this second job; the first stays closed.
  const short safeJob = openJob(safe.c_str(), KV7_SECLEVEL::High, project);
  const Kind safeKind(safeJob);
  // No transaction stands around its inserts, so SQLite commits each one by itself.
  Peer<Kind> safePeer(benchmarkDirectory() + safe + ".sqlite", Syncing::eachCommit);
  print("add a " + name + " durably",
        nanosecondsSideBySide(
            durable, 1, [&](int i) { add(safeJob, safeKind.make(timeAt(i))); },
            [&](int i) { safePeer.add(numbered(i, timeAt(i))); }));
  check(KV7_Close(safeJob) == KV7_OK, "the job cannot be closed");
}

// Both comparisons close their jobs before the task is unregistered.
const Benchmark records("records", [] {
  compare<FreeCodes>();
  compare<Measurements>();
  KV7_UnregisterTask();
});

}  // namespace
}  // namespace surveyjob::benchmark
