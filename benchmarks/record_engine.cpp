// The record-file engine beside SQLite: the same records of about 120 bytes with three indexes.
#include <algorithm>
#include <numeric>
#include <random>

#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"
#include "record_engine/record_file.h"

namespace surveyjob::benchmark {
namespace {

using engine::Status;

// The members add up to 118 bytes: 17 + 8 + 4 + 3 * 8 + 65. The texts have room for 16 and 64
// characters and a closing zero, and the initializers clear the bytes behind them.
struct Mark {
  char name[17] = {};     // index 1, unique
  double time = 0;        // index 2
  std::int32_t team = 0;  // index 3
  double x = 0;
  double y = 0;
  double z = 0;
  char note[65] = {};
};

// Ties each member, by its offset, to a field of the file. The two numbers that keyed() gets
// appear again in the key definitions, so they change together: the time has 2 and 7 here and {2,
// 7} there.
constexpr IDX_FIELD fields[] = {
    keyed(textField(offsetof(Mark, name), sizeof Mark::name), 1, 0, 'U'),
    keyed(plainField('D', offsetof(Mark, time)), 2, 7),
    keyed(plainField('I', offsetof(Mark, team)), 3, 3),
    plainField('D', offsetof(Mark, x)),
    plainField('D', offsetof(Mark, y)),
    plainField('D', offsetof(Mark, z)),
    textField(offsetof(Mark, note), sizeof Mark::note),
};
constexpr IDX_KEYDEF keys[] = {{1, 0}, {2, 7}, {3, 3}};
constexpr IDX_INDEXTREE trees[] = {{1, 1}, {2, 2}, {3, 3}};

// The result depends on i alone, so a record can be made again to check what was found. The odd
// factor, taken modulo 2 to the 32nd, gives different i different names: 0 becomes P00000000 and 1
// becomes P9E3779B1.
Mark markOf(int i) {
  Mark mark;
  // Names in no order, each once.
  std::snprintf(mark.name, sizeof mark.name, "P%08X", static_cast<unsigned>(i) * 2'654'435'761U);
  // Times repeat after 977 records and teams after 50, so these two indexes hold many equal keys:
  // 100,000 records have about 102 for each time.
  mark.time = 60'000 + (i % 977) * 0.5;
  mark.team = i % 50;
  mark.x = i;
  mark.y = -i;
  mark.z = 0.25 * i;
  std::snprintf(mark.note, sizeof mark.note, "beside the road, %d m behind the second bridge", i);
  return mark;
}

// One operation each, or so many in a bracket or transaction.
void compare(const std::string& what, int amount, int level, int together) {
  const std::string path = benchmarkDirectory() + "marks" + std::to_string(level);
  const std::string peerPath = path + ".sqlite";
  IDX_FILE file;
  check(IDX_Create(file, path, 'E', 1, keys, trees) == Status::ok, "no file");
  check(IDX_SetSecurityLevel(file, level) == Status::ok, "no level");
  Sqlite peer(peerPath, level == 0 ? Syncing::off : Syncing::eachCommit);
  peer.run(
      "CREATE TABLE marks (id INTEGER PRIMARY KEY, name TEXT, time REAL, team INTEGER, x REAL, "
      "y REAL, z REAL, note TEXT); CREATE UNIQUE INDEX i1 ON marks (name); "
      "CREATE INDEX i2 ON marks (time); CREATE INDEX i3 ON marks (team)");
  // The peer needs no transaction around a single statement.
  const auto commitTogether = [&](int i, auto work) {
    together > 1 ? peer.commitTogether(i, together, work) : work();
  };
  // What has waited at level 0 counts, too.
  const auto finish = [&](int i) {
    // Flushes only in the last call, as the first condition holds for all the others. The flush is
    // thus timed within the loop.
    check(i + 1 != amount || IDX_Flush(file) == Status::ok, "no flush");
  };
  const auto print = [&what](const char* task, Pair each) {
    printRow(task + what, each.ours, each.peer, "ns");
  };

  // The NULL makes SQLite number the rows from 1 as they come, so record i has id i + 1; the
  // update below finds its rows by that.
  Statement insert(peer, "INSERT INTO marks VALUES (NULL, ?, ?, ?, ?, ?, ?, ?)");
  print("insert a record", nanosecondsSideBySide(
                               amount, together,
                               [&](int i) {
                                 const Mark mark = markOf(i);
                                 check(IDX_Insert(file, fields, &mark) == Status::ok, "no insert");
                                 finish(i);
                               },
                               [&](int i) {
                                 commitTogether(i, [&] {
                                   const Mark mark = markOf(i);
                                   insert.bind(mark.name, mark.time, mark.team, mark.x, mark.y,
                                               mark.z, mark.note);
                                   insert.run();
                                 });
                               }));

  std::vector<int> order(static_cast<std::size_t>(amount));
  std::iota(order.begin(), order.end(), 0);
  std::shuffle(order.begin(), order.end(), std::mt19937(1));
  const auto at = [&order](int i) { return order[static_cast<std::size_t>(i)]; };
  Mark found;
  const auto read = [&found](Statement& statement) {
    statement.read(found.name, found.time, found.team, found.x, found.y, found.z, found.note);
  };
  Statement find(peer, "SELECT name, time, team, x, y, z, note FROM marks WHERE name = ?");
  print("find a record by its name",
        nanosecondsSideBySide(
            amount, 1'000,
            [&](int i) {
              const Mark wanted = markOf(at(i));
              // The search makes the record current and the read fetches it, so their order
              // counts. As x is i, comparing it tells whether the right record came.
              check(IDX_Find(file, 1, wanted.name, 0, IDX_COMPARE::equal) == Status::ok &&
                        IDX_Read(file, fields, &found) == Status::ok && found.x == wanted.x,
                    "not found");
            },
            [&](int i) {
              const Mark wanted = markOf(at(i));
              find.bind(wanted.name);
              check(find.step(), "the peer does not find");
              read(find);
              check(found.x == wanted.x, "the peer finds another");
            }));
  // A SELECT that is not reset keeps its read transaction open, which would hold up the checkpoint
  // at the end.
  find.reset();

  check(IDX_Step(file, 2, IDX_MOVE::first) == Status::ok, "no first record");
  Statement walk(peer, "SELECT name, time, team, x, y, z, note FROM marks ORDER BY time");
  walk.bind();
  print("step to the next record by time",
        nanosecondsSideBySide(
            amount, 1'000,
            [&](int i) {
              check(IDX_Read(file, fields, &found) == Status::ok, "no read");
              // The step after the last record has nowhere to go, so its failure is accepted in
              // that call alone.
              check(IDX_Step(file, 2, IDX_MOVE::next) == Status::ok || i + 1 == amount, "no step");
            },
            [&](int) {
              check(walk.step(), "the peer ends early");
              read(walk);
            }));
  walk.reset();

  // Times lie 0.5 apart, so 0.25 more gives a key that no unchanged record has: 60,000.5 becomes
  // 60,000.75. Name and team stay, so one index of three changes.
  const auto changed = [&](int i) {
    Mark mark = markOf(at(i));
    mark.time += 0.25;
    mark.z += 1;
    return mark;
  };
  Statement update(peer,
                   "UPDATE marks SET name = ?, time = ?, team = ?, x = ?, y = ?, z = ?, note = ? "
                   "WHERE id = ?");
  print("rewrite a record and one of its keys",
        nanosecondsSideBySide(
            amount, together,
            [&](int i) {
              const Mark mark = changed(i);
              // Record numbers start at 1 in the order of insertion, so record 41 is number 42.
              // Setting the number directly spares a search by key, as the peer's id does.
              file.currentRecord = static_cast<std::uint32_t>(at(i)) + 1;
              check(IDX_Rewrite(file, fields, &mark) == Status::ok, "no rewrite");
              finish(i);
            },
            [&](int i) {
              commitTogether(i, [&] {
                const Mark mark = changed(i);
                update.bind(mark.name, mark.time, mark.team, mark.x, mark.y, mark.z, mark.note,
                            at(i) + 1);
                update.run();
              });
            }));

  // Both files have to be complete before they are measured: ours is closed, and the checkpoint
  // moves the peer's log into its main file. The sizes include the indexes.
  check(IDX_Close(file) == Status::ok, "no close");
  peer.run("PRAGMA wal_checkpoint(TRUNCATE)");
  printRow("size of a record" + what, sizeOf(path) / amount, sizeOf(peerPath) / amount, "bytes");
}

const Benchmark recordEngine("record_engine", [] {
  compare("", 100'000, 0, 1'000);
  compare(", each on the disk", 2'000, 3, 1);
});

}  // namespace
}  // namespace surveyjob::benchmark
