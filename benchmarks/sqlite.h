// SQLite at its best setting: one writer in one thread, statements prepared once, as much memory as
// ours has.
//
//   Sqlite database(path, Syncing::off);
//   database.run("CREATE TABLE codes (id INTEGER PRIMARY KEY, time REAL)");
//   Statement add(database, "INSERT INTO codes VALUES (?, ?)");
//   add.bind(1, 2.5);
//   add.step();
#pragma once

#include <sqlite3.h>

#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

#include "record_engine/page_cache.h"

namespace surveyjob::benchmark {

enum class Syncing { off, eachCommit };

class Sqlite {
public:
  Sqlite(const std::string& path, Syncing syncing) : syncing_(syncing) {
    check(sqlite3_open_v2(path.c_str(), &database_,
                          SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX,
                          nullptr));
    run("PRAGMA locking_mode = EXCLUSIVE");
    run("PRAGMA journal_mode = WAL");
    const std::size_t memory = engine::PageCache::instance().size * sizeof(engine::Page);
    run(("PRAGMA cache_size = -" + std::to_string(memory / 1024)).c_str());
    sync(syncing);
  }
  ~Sqlite() { sqlite3_close(database_); }
  Sqlite(const Sqlite&) = delete;
  Sqlite& operator=(const Sqlite&) = delete;

  /// Puts everything into the file and flushes it, as a job does when it is closed, also when
  /// commits were not synced.
  void settle() {
    sync(Syncing::eachCommit);
    run("PRAGMA wal_checkpoint(TRUNCATE)");
    sync(syncing_);
  }
  void run(const char* text) { check(sqlite3_exec(database_, text, nullptr, nullptr, nullptr)); }
  /// The i-th of many pieces of work, so many of which are one transaction.
  template <class Work>
  void commitTogether(int i, int together, Work work) {
    if (i % together == 0) {
      run("BEGIN");
    }
    work();
    if ((i + 1) % together == 0) {
      run("COMMIT");
    }
  }

  static void check(int result) {
    if (result != SQLITE_OK) {
      std::fprintf(stderr, "SQLite: %s\n", sqlite3_errstr(result));
      std::exit(1);
    }
  }

private:
  friend class Statement;

  void sync(Syncing syncing) {
    run(syncing == Syncing::off ? "PRAGMA synchronous = OFF" : "PRAGMA synchronous = FULL");
  }

  Syncing syncing_;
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
    [[maybe_unused]] int place = 0;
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

  /// Puts the columns of a row into these variables, in order.
  template <class... Values>
  void read(Values&... values) {
    int column = 0;
    (take(column++, values), ...);
  }

private:
  template <class Value>
  void put(int place, Value value) {
    if constexpr (std::is_floating_point_v<Value>) {
      sqlite3_bind_double(statement_, place, value);
    } else {
      sqlite3_bind_int64(statement_, place, value);
    }
  }
  template <std::size_t size>
  void put(int place, const char (&value)[size]) {
    sqlite3_bind_text(statement_, place, value, -1, SQLITE_STATIC);
  }
  /// Values of a fixed size, as a BLOB; they must stay until the statement has run.
  template <class Value>
  void put(int place, const std::vector<Value>& values) {
    sqlite3_bind_blob(statement_, place, values.data(),
                      static_cast<int>(values.size() * sizeof(Value)), SQLITE_STATIC);
  }
  template <class Value>
  void take(int column, std::vector<Value>& values) {
    const void* const bytes = sqlite3_column_blob(statement_, column);
    values.resize(sqlite3_column_bytes(statement_, column) / sizeof(Value));
    std::memcpy(values.data(), bytes, values.size() * sizeof(Value));
  }
  template <class Value>
  void take(int column, Value& value) {
    if constexpr (std::is_floating_point_v<Value>) {
      value = static_cast<Value>(sqlite3_column_double(statement_, column));
    } else {
      value = static_cast<Value>(sqlite3_column_int64(statement_, column));
    }
  }
  template <std::size_t size>
  void take(int column, char (&value)[size]) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(statement_, column));
    std::strncpy(value, text, size - 1);
  }

  sqlite3_stmt* statement_ = nullptr;
};

}  // namespace surveyjob::benchmark
