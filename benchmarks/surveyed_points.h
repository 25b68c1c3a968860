// What the benchmarks of points share: the points themselves, and SQLite's table of them, with
// three indexes and an R*Tree.
#pragma once

#include <surveyjob/records.h>

#include <cmath>
#include <cstdint>
#include <cstdio>
#include <optional>
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "benchmarks/peer.h"
#include "benchmarks/sqlite.h"

namespace surveyjob::benchmark {

// Makes points from their index and keeps them in a SQLite table that can be filled, walked,
// searched and changed. SurveyedPoints stores just the places and computes the rest of a point
// when asked. PointTable keeps a point twice, as a row in points and as a rectangle without width
// in map, joined by the same id; add() and move() write both. Rows come back through take(), whose
// variables must match the order of the columns. Call startAgain() before a new walk, and close()
// before size().
constexpr int pointsInArea = 1'000;

/// Points as a survey makes them: ids and times rise, places are anywhere in a square.
class SurveyedPoints {
public:
  explicit SurveyedPoints(int count) : count(count), places_(static_cast<std::size_t>(count)) {
    // With a fixed seed and one draw after another, the same count gives the same places, and a
    // smaller survey is the start of a larger one.
    std::mt19937 random(1);
    std::uniform_real_distribution<double> ordinate(0, 20'000);
    for (auto& [x, y] : places_) {
      x = ordinate(random);
      y = ordinate(random);
    }
  }

  // i must lie in 0 to count - 1. For i = 250, the name is 0000250, the time 60,000.025 and Z 450.
  // The padding makes the order of names that of numbers up to 9,999,999.
  KV7_PNTCOORD point(int i) const {
    KV7_PNTCOORD made;
    std::snprintf(made.info.PointID, sizeof made.info.PointID, "%07d", i);
    made.coord.coordinateClass = '#';
    made.coord.CSysK = 3;
    made.coord.DatmK = 1;
    made.coord.HghtK = 2;
    made.coord.Time = 60'000 + i / 10'000.0;
    made.coord.X = places_[static_cast<std::size_t>(i)].first;
    made.coord.Y = places_[static_cast<std::size_t>(i)].second;
    made.coord.Z = 400 + i % 100;
    made.coord.quality = {.flags = 7, .scale = 0.01F, .cofactors = {1, 0, 0, 1, 0, 2}};
    return made;
  }
  /// The width of a square with a thousand points.
  double areaWidth() const { return 20'000 * std::sqrt(double{pointsInArea} / count); }

  const int count;

private:
  std::vector<std::pair<double, double>> places_;
};

/// The peer's table, with the same columns and indexes as a point record.
class PointTable {
public:
  /// Walks go by the ids of points, or by their numbers.
  PointTable(const std::string& name, Syncing syncing, const char* order = "name")
      : path_(benchmarkDirectory() + name + ".sqlite"), database(path_, syncing) {
    database.run(
        "CREATE TABLE points (id INTEGER PRIMARY KEY, name TEXT, class, datum, system, height,"
        " time, x, y, z, flags, scale, q1, q2, q3, q4, q5, q6, point, application)");
    database.run(
        "CREATE INDEX i1 ON points (name); CREATE INDEX i2 ON points (time);"
        "CREATE INDEX i3 ON points (application, time);"
        "CREATE VIRTUAL TABLE map USING rtree (id, x1, x2, y1, y2)");
    insert_.emplace(database,
                    "INSERT INTO points VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?,"
                    " ?, ?, ?)");
    place_.emplace(database, "INSERT INTO map VALUES (?1, ?2, ?2, ?3, ?3)");
    // Takes its values in the same order as the statement below, so that move() can bind both in
    // one loop.
    move_.emplace(database, "UPDATE points SET x = ?2, y = ?3 WHERE id = ?1");
    replace_.emplace(database, "UPDATE map SET x1 = ?2, x2 = ?2, y1 = ?3, y2 = ?3 WHERE id = ?1");
    // A column name cannot be bound as a value, so it is joined into the text.
    walk_.emplace(database, std::string("SELECT * FROM points ORDER BY ") + order);
    find_.emplace(database, "SELECT * FROM points WHERE name = ?");
    area_.emplace(database,
                  "SELECT points.* FROM map JOIN points USING (id)"
                  " WHERE x1 <= ?3 AND x2 >= ?1 AND y1 <= ?4 AND y2 >= ?2");
  }

  void add(int number, const KV7_PNTCOORD& point) {
    const KV7_COORD& c = point.coord;
    const float* q = c.quality.cofactors;
    insert_->bind(number, point.info.PointID, c.coordinateClass, c.DatmK, c.CSysK, c.HghtK, c.Time,
                  c.X, c.Y, c.Z, c.quality.flags, c.quality.scale, q[0], q[1], q[2], q[3], q[4],
                  q[5], number, 0);
    // Without a BEGIN around add(), each of the two inserts is a commit of its own.
    insert_->run();
    place_->bind(number, c.X, c.Y);
    place_->run();
  }
  // Finds the row by PntNum, which take() fills and SurveyedPoints::point() does not set.
  void move(const KV7_COORD& coord) {
    for (Statement* statement : {&*move_, &*replace_}) {
      statement->bind(coord.PntNum, coord.X, coord.Y);
      statement->run();
    }
  }
  bool next(KV7_PNTCOORD& point) { return take(*walk_, point); }
  bool find(const char (&id)[54], KV7_PNTCOORD& point) {
    find_->bind(id);
    return take(*find_, point);
  }
  int countIn(double x, double y, double width) {
    area_->bind(x, y, x + width, y + width);
    int count = 0;
    KV7_PNTCOORD point;
    while (take(*area_, point)) {
      ++count;
    }
    area_->reset();
    return count;
  }
  void startAgain() { walk_->reset(); }
  // A walk or find left on a row is an open read, which would keep settle() from its checkpoint,
  // so both are reset first.
  void close() {
    walk_->reset();
    find_->reset();
    database.settle();
  }
  double size() const { return sizeOf(path_); }

private:
  static bool take(Statement& statement, KV7_PNTCOORD& point) {
    if (!statement.step()) {
      return false;
    }
    KV7_COORD& c = point.coord;
    float* q = c.quality.cofactors;
    statement.read(c.PntNum, point.info.PointID, c.coordinateClass, c.DatmK, c.CSysK, c.HghtK,
                   c.Time, c.X, c.Y, c.Z, c.quality.flags, c.quality.scale, q[0], q[1], q[2], q[3],
                   q[4], q[5], c.APntNum, c.ApNum);
    return true;
  }

  // Declared before the database, whose constructor needs it.
  std::string path_;

public:
  // Must stay above the statements: members go in reverse order, and SQLite does not close while a
  // statement is left.
  Sqlite database;

private:
  std::optional<Statement> insert_, place_, move_, replace_, walk_, find_, area_;
};

}  // namespace surveyjob::benchmark
