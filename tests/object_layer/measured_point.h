// Measured points and lists of them, for tests of the averaging.
#pragma once

#include <vector>

#include "object_layer/averaging/average_manager.h"

namespace surveyjob::test {

/// A measurement in a grid with ellipsoidal heights, unless it is told otherwise.
struct MeasuredPoint {
  MeasuredPoint(double x, double y, double z) {
    position.system = {3, 1, 1};
    position.point = {x, y, z};
    position.coordinateClass = 35;
  }
  MeasuredPoint(double x, double y) : MeasuredPoint(x, y, 0) { position.system.heightKind = 0; }

  MeasuredPoint& in(std::uint32_t system, std::uint32_t datum, std::uint32_t height) {
    position.system = {system, datum, height};
    return *this;
  }
  /// Without flags: of all three ordinates.
  MeasuredPoint& quality(float deviation, float q11 = 1, float q22 = 1, float q33 = 1,
                         std::uint8_t flags = 7) {
    position.quality = {deviation, {q11, 0, 0, q22, 0, q33}, flags};
    return *this;
  }
  MeasuredPoint& at(double when) {
    time = when;
    return *this;
  }
  MeasuredPoint& excluded() { return withStatus(ODM::AveragePointListEntryC::excluded); }
  MeasuredPoint& forced() { return withStatus(ODM::AveragePointListEntryC::forced); }
  MeasuredPoint& withStatus(std::uint32_t flags) {
    status |= flags;
    return *this;
  }

  ODM::TechnicalPointC make() const {
    ODM::TechnicalPointC point;
    point.setPosition(position);
    point.setTimeStamp(time);
    point.modifyAveragingStatus(status, 0);
    return point;
  }

  ODM::PositionC position;
  double time = 0;
  std::uint32_t status = 0;
};

/// The list keeps the points themselves too: entries refer to them.
struct MeasuredList : ODM::SimpleAveragePointListC {
  explicit MeasuredList(const std::vector<MeasuredPoint>& measured) {
    points.reserve(measured.size());
    for (const MeasuredPoint& each : measured) {
      points.push_back(each.make());
      addEntry(new ODM::AveragePointListEntryC(&points.back()));
    }
  }
  ODM::AveragePointListEntryC& operator[](std::size_t index) {
    return *ODM::entriesOf(this).at(index);
  }

  std::vector<ODM::TechnicalPointC> points;
};

}  // namespace surveyjob::test
