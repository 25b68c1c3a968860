// What a quad tree holds, points and rectangles, and the order in which it keeps them.
//
// Halving the plane again and again, both ways in turn, puts objects into the order in which a quad
// tree visits its quadrants. Two objects are compared in it by the highest bit in which one of
// their coordinates differs, so no quadrant is ever made, and no bounds must be known. Rectangles
// are ordered by their size first (in steps of 16), then by their centre: so a long line does not
// blow up the node of a hundred short ones.
#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <limits>

#include "platform/bytes.h"

namespace surveyjob::geometry {

using platform::ByteReader;
using platform::ByteWriter;

struct Box {
  double x1, y1, x2, y2;

  static Box nothing() {
    constexpr double infinite = std::numeric_limits<double>::infinity();
    return {infinite, infinite, -infinite, -infinite};
  }
  static Box everything() {
    constexpr double infinite = std::numeric_limits<double>::infinity();
    return {-infinite, -infinite, infinite, infinite};
  }
  bool overlaps(const Box& other) const {
    return x1 <= other.x2 && other.x1 <= x2 && y1 <= other.y2 && other.y1 <= y2;
  }
  /// Whether the other box lies in this one and does not touch its edges.
  bool surrounds(const Box& other) const {
    return x1 < other.x1 && y1 < other.y1 && other.x2 < x2 && other.y2 < y2;
  }
  void extend(const Box& other) {
    x1 = std::min(x1, other.x1);
    y1 = std::min(y1, other.y1);
    x2 = std::max(x2, other.x2);
    y2 = std::max(y2, other.y2);
  }
  bool operator==(const Box&) const = default;

  void write(ByteWriter& writer) const {
    for (const double edge : {x1, y1, x2, y2}) {
      writer.put<double>(edge);
    }
  }
  static Box read(ByteReader& reader) {
    Box box;
    for (double* const edge : {&box.x1, &box.y1, &box.x2, &box.y2}) {
      *edge = reader.take<double>();
    }
    return box;
  }

  /// Squares of distances from a point. In this type no finite coordinate is too large or small.
  long double nearest(double x, double y) const {
    return square(
        std::max({0.0L, static_cast<long double>(x1) - x, static_cast<long double>(x) - x2}),
        std::max({0.0L, static_cast<long double>(y1) - y, static_cast<long double>(y) - y2}));
  }
  long double farthest(double x, double y) const {
    return square(std::max(static_cast<long double>(x) - x1, static_cast<long double>(x2) - x),
                  std::max(static_cast<long double>(y) - y1, static_cast<long double>(y2) - y));
  }

private:
  static long double square(long double dx, long double dy) { return dx * dx + dy * dy; }
};

/// A place in the order. The id makes it unique, so any number of objects may share a position.
struct OrderKey {
  std::uint64_t x, y;  // rising with the coordinates
  std::uint32_t size;
  std::uint32_t id;

  bool operator<(const OrderKey& other) const {
    if (size != other.size) {
      return size < other.size;
    }
    const std::uint64_t dx = x ^ other.x, dy = y ^ other.y;
    if ((dx | dy) == 0) {
      return id < other.id;
    }
    // Whether the highest bit of dy is above that of dx.
    return dx < dy && dx < (dx ^ dy) ? y < other.y : x < other.x;
  }

  static std::uint64_t rising(double coordinate) {
    const auto bits = std::bit_cast<std::uint64_t>(coordinate + 0.0);  // -0 is 0
    return bits >> 63 ? ~bits : bits | std::uint64_t{1} << 63;
  }
};

struct PointEntry {
  static constexpr std::uint32_t storedSize = 20;
  static constexpr std::uint32_t usualCapacity = 101;  // 2048 bytes

  double x, y;
  std::uint32_t id;

  Box box() const { return {x, y, x, y}; }
  OrderKey key() const { return {OrderKey::rising(x), OrderKey::rising(y), 0, id}; }
  std::uint32_t type() const { return 1; }
  bool operator==(const PointEntry&) const = default;

  void write(ByteWriter& writer) const {
    writer.put<std::uint32_t>(id);
    writer.put<double>(x);
    writer.put<double>(y);
  }
  static PointEntry read(ByteReader& reader) {
    PointEntry entry;
    entry.id = reader.take<std::uint32_t>();
    entry.x = reader.take<double>();
    entry.y = reader.take<double>();
    return entry;
  }
};

struct RectangleEntry {
  static constexpr std::uint32_t storedSize = 37;
  static constexpr std::uint32_t usualCapacity = 54;

  Box extent;
  std::uint32_t id;
  std::uint8_t typeBits;

  const Box& box() const { return extent; }
  OrderKey key() const {
    const double length = std::max(extent.x2 - extent.x1, extent.y2 - extent.y1);
    return {OrderKey::rising(extent.x1 / 2 + extent.x2 / 2),
            OrderKey::rising(extent.y1 / 2 + extent.y2 / 2),
            static_cast<std::uint32_t>(std::bit_cast<std::uint64_t>(length + 0.0) >> 54), id};
  }
  std::uint32_t type() const { return typeBits; }
  bool operator==(const RectangleEntry&) const = default;

  void write(ByteWriter& writer) const {
    writer.put<std::uint8_t>(typeBits);
    writer.put<std::uint32_t>(id);
    extent.write(writer);
  }
  static RectangleEntry read(ByteReader& reader) {
    RectangleEntry entry;
    entry.typeBits = reader.take<std::uint8_t>();
    entry.id = reader.take<std::uint32_t>();
    entry.extent = Box::read(reader);
    return entry;
  }
};

}  // namespace surveyjob::geometry
