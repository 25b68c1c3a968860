// A job with survey points and geometries drawn over them.
//
// Points are letters: A to H stand on a circle around Z. A geometry is written as its segments, and
// paths or rings are separated by a bar:
//
//   "A-B B-C | E-F"   lines
//   "A(B)C"           an arc over a point
//   "A[Z]C"           an arc around a centre
//   "A<>C"            an arc with a radius
//   "A{BC}D"          a curve
#pragma once

#include <surveyjob/values.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "storage_library/record_support.h"

namespace surveyjob::test {

using Geometry = GMP::RefCountPtrC<GMP::GeometryBaseC>;

/// A reference of these kinds that knows nothing of the job.
inline GMP::RefCountPtrC<GMP::SpatialReferenceC> referenceOf(std::uint32_t system,
                                                             std::uint32_t datum) {
  const GMP::RefCountPtrC<GMP::SpatialReferenceC> reference =
      system == 2 ? static_cast<GMP::SpatialReferenceC*>(new GMP::GeographicCoordinateSystemC)
                  : new GMP::UnknownCoordinateSystemC(system);
  reference->SetCoordinateReferenceSystem({system, datum, 0});
  return reference;
}

/// A line through so many points, which tells by its height on the map which one it is.
inline GMP::RefCountPtrC<GMP::Polyline2DC> longLine(int points, double y) {
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  for (int i = 1; i < points; ++i) {
    GMP::LineC segment;
    segment.Create({i - 1.0, y, 0}, {double(i), y, 0});
    line->AddSegment(segment);
  }
  return line;
}
constexpr int largeLine = 2'000;  // too many points for a record

/// One geometry of each type, around a place.
inline std::vector<Geometry> oneOfEach(double x, double y) {
  const auto grid = referenceOf(3, 1);
  const auto at = [&](double dx, double dy) { return GMP::Point3DC(x + dx, y + dy, 1); };
  const auto draw = [&](GMP::SegmentCollectionC& in) {
    GMP::LineC line;
    for (const auto& [from, to] :
         {std::pair{at(0, 0), at(5, 0)}, {at(5, 0), at(5, 5)}, {at(5, 5), at(0, 0)}}) {
      line.Create(from, to);
      in.AddSegment(line);
    }
  };
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  group->SetSpatialReference(grid.get());
  group->AddPoints(std::array{at(0, 0), at(5, 5)});
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(grid.get());
  draw(*line);
  const GMP::RefCountPtrC<GMP::Polyline3DC> road = new GMP::Polyline3DC(grid.get());
  draw(*road);
  draw(*road->GetVerticalAlignment());
  const GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(grid.get());
  draw(*area);
  const GMP::RefCountPtrC<GMP::TerrainModelC> terrain = new GMP::TerrainModelC;
  terrain->SetSpatialReference(grid.get());
  const std::array corners = {GMP::VertexC(x, y, 0), GMP::VertexC(x + 5, y, 0),
                              GMP::VertexC(x, y + 5, 0)};
  const std::array<std::uint32_t, 3> triangle = {0, 1, 2};
  terrain->SetTriangles(corners, {&triangle, 1});
  return {group, line, road, area, terrain};
}

using Numbers = std::vector<std::uint32_t>;

class FeatureTest : public RecordTest {
protected:
  using RecordTest::RecordTest;

  // ---- Features

  static KV7_FEATURE feature(const std::string& id, const GMP::GeometryBaseC* geometry) {
    KV7_FEATURE made;
    setText(made.FeatId, id);
    EXPECT_EQ(made.SetGeometry(geometry), KV7_OK);
    return made;
  }
  std::uint32_t addFeature(const std::string& id, const GMP::GeometryBaseC* geometry,
                           std::uint32_t status = 0) {
    return addFeature(id, geometry, status, job);
  }
  static std::uint32_t addFeature(const std::string& id, const GMP::GeometryBaseC* geometry,
                                  std::uint32_t status, short handle) {
    KV7_FEATURE added = feature(id, geometry);
    added.status = status;
    EXPECT_EQ(KV7_Add(handle, added, 0), KV7_OK) << id;
    return added.key;
  }
  KV7_FEATURE read(std::uint32_t number) { return read(number, job); }
  static KV7_FEATURE read(std::uint32_t number, short handle) {
    KV7_FEATURE found;
    found.key = number;
    KV7_ITERATORSTATE state;
    EXPECT_EQ(KV7_Find(handle, found, state, KV7_KEYTYPE::FeatureNumber, KV7_COMPTYPE::Equal, 0),
              KV7_OK)
        << number;
    return found;
  }
  static Geometry geometryOf(KV7_FEATURE&& record) {
    Geometry geometry;
    EXPECT_EQ(record.GetGeometry(geometry), KV7_OK);
    return geometry;
  }

  /// The height on the map of a long line, which tells one from another. -1: it has no geometry.
  double heightOf(std::uint32_t number, int points) {
    const Geometry geometry = geometryOf(read(number));
    const auto* line = dynamic_cast<const GMP::Polyline2DC*>(geometry.get());
    if (!line) {
      return -1;
    }
    EXPECT_EQ(line->GetSegmentCount(), points - 1U);
    return line->GetToPoint()->GetVertex().GetY();
  }

  /// The numbers of the features that an iteration delivers.
  static std::vector<std::uint32_t> walk(short handle, KV7_KEYTYPE key) {
    KV7_FEATURE found;
    KV7_ITERATORSTATE state;
    const short begun = KV7_Find(handle, found, state, key, KV7_COMPTYPE::Equal, 0);
    EXPECT_TRUE(begun == KV7_OK || begun == KV7_NOT_FOUND) << begun;
    std::vector<std::uint32_t> numbers;
    for (auto next = KV7_SEQUENCE::First; KV7_Read(handle, found, state, next, 0) == KV7_OK;
         next = KV7_SEQUENCE::Next) {
      numbers.push_back(found.key);
    }
    if (key == KV7_KEYTYPE::Spatial && state.index == 9) {
      EXPECT_EQ(KV7_FinalizeIteration(handle, KV7_RECTYPE::Feature, state), KV7_OK);
    }
    return numbers;
  }
  static KV7_FILTERRECTANGLE area(double x1, double y1, double x2, double y2,
                                  std::uint8_t system = 3, std::uint8_t datum = 1) {
    KV7_FILTERRECTANGLE slot;
    slot.isSet = 1;
    slot.rectangle.CSysK = system;
    slot.rectangle.DatmK = datum;
    slot.rectangle.first = {.X = y1, .Y = x1};  // northing first
    slot.rectangle.second = {.X = y2, .Y = x2};
    return slot;
  }
  const KV7_FILTERRECTANGLE everywhere = area(-1e6, -1e6, 1e6, 1e6);
  /// What the map has in an area, without any filter.
  static std::vector<std::uint32_t> onMap(short handle, const KV7_FILTERRECTANGLE& area) {
    KV7_FEATUREFILTER filter;
    filter.rectangles[0] = area;
    EXPECT_EQ(KV7_SetFilter(handle, filter), KV7_OK);
    std::vector<std::uint32_t> numbers = walk(handle, KV7_KEYTYPE::Spatial);
    std::ranges::sort(numbers);
    EXPECT_EQ(KV7_SetFeatureFilterActive(handle, 0), KV7_OK);
    return numbers;
  }

  // ---- Survey points

  enum class PointState { there, unplaced, gone };

  static constexpr const char* letters = "ABCDEFGHZ";

  void addPoints() {
    for (const char* letter = letters; *letter != 0; ++letter) {
      KV7_PNTCOORD point;
      setText(point.info.PointID, std::string(1, *letter));
      point.coord = coordinateOf(*letter, 0);
      ASSERT_EQ(KV7_Add(job, point, nullptr, nullptr), KV7_OK);
      numbers_[*letter] = point.info.APntNum;
    }
  }
  std::uint32_t number(char letter) const { return numbers_[letter]; }

  /// Moves a point to the east and gives it a state.
  void setPoint(char letter, double shift, PointState state = PointState::there) {
    KV7_COORD coord = coordinateOf(letter, shift);
    coord.PntNum = coord.APntNum = number(letter);
    coord.CSysK = state == PointState::unplaced ? 4 : 3;
    coord.status = state == PointState::gone ? 1 : 0;
    ASSERT_EQ(KV7_Update(job, coord, nullptr, nullptr), KV7_OK);
  }

  static KV7_COORD coordinateOf(char letter, double shift) {
    const double angle = (letter - 'A') * std::acos(-1) / 4;
    const double radius = letter == 'Z' ? 0 : 50;
    KV7_COORD coord;
    coord.coordinateClass = '#';
    coord.CSysK = 3;
    coord.DatmK = 1;
    coord.X = radius * std::cos(angle);
    coord.Y = shift + radius * std::sin(angle);
    return coord;
  }
  GMP::Point3DC vertex(char letter, double shift = 0) const {
    const KV7_COORD coord = coordinateOf(letter, shift);
    GMP::Point3DC point(coord.Y, coord.X, GMP::GetQuietNAN4Double());
    point.GetVertex().SetID(static_cast<std::int32_t>(number(letter)));
    return point;
  }

  // ---- Drawings

  /// Adds the segments of a text to a line, an area, a path or a ring.
  void draw(GMP::SegmentCollectionC& in, const std::string& text) const {
    for (std::size_t at = 0; at < text.size(); ++at) {
      if (text[at] == ' ' || text[at] == '|') {
        continue;
      }
      const GMP::Point3DC from = vertex(text[at]);
      const char kind = text[++at];
      GMP::LineC line;
      GMP::CircularArcC arc;
      GMP::MultipointCurveC curve;
      const GMP::SegmentC* segment = &arc;
      GMP::ResultT result = 0;
      if (kind == '-') {
        segment = &line;
        result = line.Create(from, vertex(text[++at]));
      } else if (kind == '(') {
        result = arc.Create(from, vertex(text[at + 1]), vertex(text[at + 3]));
        at += 3;
      } else if (kind == '[') {
        result = arc.Create(from, vertex(text[at + 3]), vertex(text[at + 1]), true, 0.001);
        at += 3;
      } else if (kind == '<') {
        result = arc.Create(from, vertex(text[at + 2]), 50, true);
        at += 2;
      } else {
        segment = &curve;
        curve.SetFromPoint(from);
        while (text[++at] != '}') {
          curve.AddPoints(std::array{vertex(text[at])});
        }
        curve.SetToPoint(vertex(text[++at]));
      }
      ASSERT_GE(result, 0) << text;
      ASSERT_GE(in.AddSegment(*segment), 0) << text;
    }
  }

  /// The text of what stands there. A vertex that is not where its point is now is a '?'; one with
  /// the number of another coordinate is known by its place.
  std::string textOf(const GMP::PathC& path, double shift = 0) const {
    const auto name = [&](const GMP::Point3DC& point) {
      char found = '!';
      for (const char* letter = letters; *letter != 0; ++letter) {
        const bool isThere = point == vertex(*letter, shift);
        if (static_cast<std::int32_t>(number(*letter)) == point.GetVertex().GetID()) {
          return isThere ? *letter : '?';
        }
        found = isThere ? *letter : found;
      }
      return found;
    };
    std::string text;
    GMP::RefCountPtrC<GMP::SegmentC> segment;
    for (std::uint32_t i = 0; path.GetSegment(i, segment) >= 0; ++i) {
      text += text.empty() ? "" : " ";
      text += name(*segment->GetFromPoint());
      if (const auto* arc = dynamic_cast<const GMP::CircularArcC*>(segment.get())) {
        text += arc->GetMidPoint()      ? std::string("(") + name(*arc->GetMidPoint()) + ')'
                : arc->GetCenterPoint() ? std::string("[") + name(*arc->GetCenterPoint()) + ']'
                                        : "<>";
      } else if (const auto* curve = dynamic_cast<const GMP::MultipointCurveC*>(segment.get())) {
        text += '{';
        GMP::Point3DC point;
        for (std::uint32_t j = 0; curve->GetPoint(j, point) >= 0; ++j) {
          text += name(point);
        }
        text += '}';
      } else {
        text += '-';
      }
      text += name(*segment->GetToPoint());
    }
    return text;
  }
  std::string textOf(const GMP::Polyline2DC& line, double shift = 0) const {
    std::string text;
    GMP::RefCountPtrC<GMP::PathC> path;
    for (std::uint32_t i = 0; line.GetPath(i, path) >= 0; ++i) {
      text += (i == 0 ? "" : " | ") + textOf(*path, shift);
    }
    return text;
  }
  /// Inner rings stand in brackets behind their ring.
  std::string textOf(const GMP::RingC& ring, double shift = 0) const {
    std::string text = textOf(static_cast<const GMP::PathC&>(ring), shift);
    for (std::uint32_t i = 0; i < ring.GetRingCount(); ++i) {
      text += " (" + textOf(*ring.GetRing(i), shift) + ")";
    }
    return text;
  }
  std::string textOf(const GMP::Area2DC& area, double shift = 0) const {
    std::string text;
    for (std::uint32_t i = 0; i < area.GetRingCount(); ++i) {
      text += (i == 0 ? "" : " | ") + textOf(*area.GetRing(i), shift);
    }
    return text;
  }

private:
  std::array<std::uint32_t, 128> numbers_ = {};
};

}  // namespace surveyjob::test
