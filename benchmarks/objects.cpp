// Persistent objects beside SQLite: the same columns and indexes, the same work in a transaction.
#include <optional>
#include <string>

#include "benchmarks/object_job.h"
#include "benchmarks/sqlite.h"
#include "object_layer/core/extent.h"
#include "object_layer/survey/application.h"

namespace surveyjob::benchmark {
namespace {

using namespace ODM;

// Compares storing, walking and finding application records in objects below the handles and in an
// SQLite table, and walks them through the handles as well. Both sides derive a record from its
// index, with a creation time of its own and a type other than zero, so a walk can count the types
// it read and show that nothing is missing. applications() fills one pair of stores in large
// commits and uses it for the walks and the search, then takes a fresh pair for adding one record
// a commit.
constexpr int together = 1'000;  // in one commit
constexpr int commits = 50;
constexpr int durable = 1'000;

// ---- Applications

void addApplication(d_DatabaseC& database, int i) {
  // Needs an open transaction. Types run from 15,000 to 15,099, so the walks can tell a loaded
  // record by a type other than zero; i = 250 gives 2 and 15,050.
  auto* const application =
      createObject<ApplicationC>(&database, L"Survey", static_cast<std::uint32_t>(i % 4),
                                 static_cast<std::uint32_t>(15'000 + i % 100));
  application->setCreationTime(60'000 + i / 10'000.0);
  application->setModificationTime(60'000 + i / 10'000.0);
}

class ApplicationTable {
public:
  ApplicationTable(const char* name, Syncing syncing)
      : database_(benchmarkDirectory() + name, syncing) {
    database_.run(
        "CREATE TABLE applications (id INTEGER PRIMARY KEY, info INTEGER, setup INTEGER, name TEXT,"
        " version INTEGER, domain INTEGER, type INTEGER, flags INTEGER, status INTEGER,"
        " created REAL, modified REAL, settings BLOB, result BLOB);"
        "CREATE INDEX by_type ON applications (type);"
        "CREATE INDEX by_time ON applications (created)");
    // NULL as the id lets SQLite number the rows itself. The parameters are name, domain, type and
    // the two times.
    add_.emplace(
        database_,
        "INSERT INTO applications VALUES (NULL, 0, 0, ?, 0, ?, ?, 0, 0, ?, ?, NULL, NULL)");
    walk_.emplace(database_, "SELECT * FROM applications ORDER BY id");
    find_.emplace(database_, "SELECT * FROM applications WHERE created = ?");
  }

  void begin() { database_.run("BEGIN"); }
  void commit() { database_.run("COMMIT"); }
  void add(int i) {
    const double time = 60'000 + i / 10'000.0;
    add_->bind("Survey", i % 4, 15'000 + i % 100, time, time);
    add_->run();
  }
  int walk() {
    int count = 0;
    // The walk runs several times on one statement, and the reset makes it start again from the
    // first row.
    for (walk_->reset(); walk_->step(); ++count) {
      load(*walk_);
    }
    return count;
  }
  void find(int i) {
    // The same expression as in add(), so the double matches exactly; i = 7 looks for 60,000.0007.
    find_->bind(60'000 + i / 10'000.0);
    check(find_->step(), "the peer finds nothing");
    load(*find_);
  }

private:
  static void load(Statement& row) {
    // Eleven variables take the eleven columns before the two blobs, which are NULL in these rows.
    std::int64_t number = 0, info = 0, setup = 0, version = 0, domain = 0, type = 0, flags = 0;
    char name[97] = {};
    std::int64_t status = 0;
    double created = 0, modified = 0;
    row.read(number, info, setup, name, version, domain, type, flags, status, created, modified);
  }

  Sqlite database_;
  std::optional<Statement> add_, walk_, find_;
};

void applications() {
  {
    ObjectJob job("LOW", L"LOW");
    d_DatabaseC& database = *job.database.GetImpl();
    ApplicationTable peer("low.sqlite", Syncing::off);
    const Pair adding = nanosecondsSideBySide(
        commits, 1,
        [&](int commit) {
          inTransaction([&] {
            for (int i = 0; i < together; ++i) {
              addApplication(database, commit * together + i);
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
    printRow("add an application, 1,000 a commit, without syncing", adding.ours / together / 1000,
             adding.peer / together / 1000, "us");

    constexpr int count = commits * together;
    const Pair walking = nanosecondsSideBySide(
        3, 1,
        [&](int) {
          inTransaction([&] {
            d_IteratorC<ApplicationC> iterator;
            d_ExtentC<ApplicationC>(&database).setup_iterator(nullptr, iterator);
            int found = 0;
            for (d_RefC<ApplicationC> each; iterator.next(each);) {
              // The comparison adds 1 for a type other than zero, so reading a field of each
              // object is part of the work that is timed.
              found += each->getApplType() != 0;
            }
            check(found == count, "a walk misses applications");
          });
        },
        [&](int) { check(peer.walk() == count, "the peer misses applications"); });
    printRow("walk and load an application", walking.ours / count / 1000,
             walking.peer / count / 1000, "us");

    const Pair handles = nanosecondsSideBySide(
        3, 1,
        [&](int) {
          inTransaction([&] {
            DbApplicationIteratorC iterator;
            DbApplicationExtentC(&job.database).SetupIterator(nullptr, iterator);
            int found = 0;
            for (DbApplicationRefC each; iterator.Next(each);) {
              found += each->GetApplType() != 0;
            }
            check(found == count, "a walk through handles misses applications");
          });
        },
        [&](int) { check(peer.walk() == count, "the peer misses applications"); });
    printRow("the same through handles", handles.ours / count / 1000, handles.peer / count / 1000,
             "us");

    // One transaction stays open round the searches, so beginning and committing are not measured.
    DbTransactionC transaction;
    transaction.Begin();
    peer.begin();
    const d_ExtentC<ApplicationC> extent(&database);
    const SortCriterionC<ApplicationC> byTime(SO_Ascending, ApplicationTypes::SC_CREATION_TIME);
    d_IteratorC<ApplicationC> iterator;
    // Set up once, by time; find() gets the same criterion and this same iterator for all its
    // searches.
    extent.setup_iterator(&byTime, iterator);
    const Pair finding = nanosecondsSideBySide(
        5'000, 500,
        [&](int i) {
          ApplicationC key;
          // The remainder is taken on integers before the division, so i = 10 gives 60,000.007, a
          // time that addApplication() stored. For 5,000 searches i * 7 stays below 50,000, so no
          // record is sought twice.
          key.setCreationTime(60'000 + i * 7 % count / 10'000.0);
          check(extent.find(iterator, key, &byTime, CT_Equal), "an application is not found");
          check(iterator.get_element()->getApplType() != 0, "an application is not loaded");
        },
        [&](int i) { peer.find(i * 7 % count); });
    printRow("find an application by time and load it", finding.ours / 1000, finding.peer / 1000,
             "us");
  }
  // These stores start empty; the block above has ended, and with it the other pair.
  ObjectJob job("DURABLE", L"MEDIUM");
  d_DatabaseC& database = *job.database.GetImpl();
  ApplicationTable peer("durable.sqlite", Syncing::eachCommit);
  const Pair adding = nanosecondsSideBySide(
      durable, 100, [&](int i) { inTransaction([&] { addApplication(database, i); }); },
      [&](int i) {
        peer.begin();
        peer.add(i);
        peer.commit();
      });
  printRow("add an application durably, one a commit", adding.ours / 1000, adding.peer / 1000,
           "us");
}

const Benchmark objects("objects", [] { applications(); });

}  // namespace
}  // namespace surveyjob::benchmark
