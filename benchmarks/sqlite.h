// SQLite at its best setting: one writer, statements prepared once.
//
//   Sqlite database(path, Syncing::off);
//   database.run("CREATE TABLE codes (id INTEGER PRIMARY KEY, time REAL)");
//   Statement add(database, "INSERT INTO codes VALUES (?, ?)");
//   add.bind(1, 2.5);
//   add.step();
#pragma once

#include <sqlite3.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <string>

namespace surveyjob::benchmark {

enum class Syncing { off, eachCommit };

class Sqlite {
public:
  Sqlite(const std::string& path, Syncing syncing) {
    check(sqlite3_open(path.c_str(), &database_));
    run("PRAGMA locking_mode = EXCLUSIVE");
    run("PRAGMA journal_mode = WAL");
    run("PRAGMA cache_size = -100000");
    run(syncing == Syncing::off ? "PRAGMA synchronous = OFF" : "PRAGMA synchronous = FULL");
  }
  ~Sqlite() { sqlite3_close(database_); }
  Sqlite(const Sqlite&) = delete;
  Sqlite& operator=(const Sqlite&) = delete;

  void run(const char* text) { check(sqlite3_exec(database_, text, nullptr, nullptr, nullptr)); }

  static void check(int result) {
    if (result != SQLITE_OK) {
      std::fprintf(stderr, "SQLite: %s\n", sqlite3_errstr(result));
      std::exit(1);
    }
  }

private:
  friend class Statement;
  sqlite3* database_ = nullptr;
};

class Statement {
public:
  Statement(Sqlite& database, const std::string& text) {
    Sqlite::check(sqlite3_prepare_v2(database.database_, text.c_str(), -1, &statement_, nullptr));
  }
  ~Statement() { sqlite3_finalize(statement_); }
  Statement(const Statement&) = delete;
  Statement& operator=(const Statement&) = delete;

  /// Begins anew with these values.
  template <class... Values>
  void bind(const Values&... values) {
    reset();
    int place = 0;
    (put(++place, values), ...);
  }
  /// Whether there is a row.
  bool step() {
    const int result = sqlite3_step(statement_);
    if (result != SQLITE_ROW && result != SQLITE_DONE) {
      Sqlite::check(result);
    }
    return result == SQLITE_ROW;
  }
  void run() {
    (void)step();
    reset();
  }
  void reset() { Sqlite::check(sqlite3_reset(statement_)); }

  std::uint32_t key(int column) {
    return static_cast<std::uint32_t>(sqlite3_column_int64(statement_, column));
  }
  double value(int column) { return sqlite3_column_double(statement_, column); }
  const char* text(int column) {
    return reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
  }

private:
  void put(int place, double value) { sqlite3_bind_double(statement_, place, value); }
  void put(int place, std::int64_t value) { sqlite3_bind_int64(statement_, place, value); }
  void put(int place, std::uint32_t value) { sqlite3_bind_int64(statement_, place, value); }
  void put(int place, int value) { sqlite3_bind_int(statement_, place, value); }
  void put(int place, const std::string& value) {
    sqlite3_bind_text(statement_, place, value.c_str(), static_cast<int>(value.size()),
                      SQLITE_STATIC);
  }

  sqlite3_stmt* statement_ = nullptr;
};

}  // namespace surveyjob::benchmark
