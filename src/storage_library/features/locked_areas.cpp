// Rings that follow their survey points. A corner that is gone drops out, and so does one without a
// position; its neighbours are joined. Rings stay closed.
#include "storage_library/features/feature_geometry.h"
#include "storage_library/features/locked_geometry.h"

namespace surveyjob::storage {

namespace {

/// Draws a ring anew, from point to point.
class RingPen {
public:
  RingPen(SurveyPoints& points, GMP::RingC& ring) : points_(points), ring_(ring) {}

  /// `end` is where the old segment ends now.
  void follow(const GMP::SegmentC& segment, const SurveyPoint& end) {
    if (const auto* arc = dynamic_cast<const GMP::CircularArcC*>(&segment)) {
      if (const Vertex middle = middleOf(*arc)) {
        followThreePoints(points_.of(*middle), end);
      } else {
        followArc(*arc, end);
      }
    } else if (const auto* curve = dynamic_cast<const GMP::MultipointCurveC*>(&segment)) {
      followCurve(*curve, end);
    } else {
      lineTo(end);
    }
  }

  void startAt(const SurveyPoint& point) {
    if (!at_ && point.isUsable()) {
      at_ = &point;
    }
  }

  /// Closes a ring that has lost the corner where it began.
  void close() {
    if (ring_.IsEmpty()) {
      return;
    }
    const Vertex from = endOf(*segmentOf(ring_, ring_.GetSegmentCount() - 1));
    const Vertex to = startOf(*segmentOf(ring_, 0));
    if (*from != *to) {
      addLine(*from, *to);
    }
  }

private:
  static void check(GMP::ResultT result) {
    if (result < 0) {  // only for want of memory
      throw std::bad_alloc();
    }
  }
  void add(const GMP::SegmentC& segment) { check(ring_.AddSegment(segment)); }
  void addLine(const GMP::Point3DC& from, const GMP::Point3DC& to) {
    GMP::LineC line;
    check(line.Create(from, to));
    add(line);
  }
  void lineTo(const SurveyPoint& end) {
    if (end.isUsable()) {
      if (at_) {
        addLine(at_->point, end.point);
      }
      at_ = &end;
    }
  }

  void followThreePoints(const SurveyPoint& middle, const SurveyPoint& end) {
    GMP::CircularArcC arc;
    if (at_ && end.isUsable()) {
      if (middle.isUsable() && arc.Create(at_->point, middle.point, end.point) >= 0) {
        add(arc);
        at_ = &end;
      } else {
        lineTo(end);
      }
    } else {
      lineTo(middle);
      lineTo(end);
    }
  }

  void followArc(const GMP::CircularArcC& old, const SurveyPoint& end) {
    GMP::CircularArcC arc;
    if (at_ && end.isUsable() && makeArc(old, *at_, end, points_, arc)) {
      add(arc);
      at_ = &end;
    } else {
      lineTo(end);
    }
  }

  void followCurve(const GMP::MultipointCurveC& old, const SurveyPoint& end) {
    std::vector<const SurveyPoint*> between;
    for (const SurveyPoint* point : pointsOf(old, points_)) {
      if (!point->isUsable()) {
        continue;
      }
      if (at_) {
        between.push_back(point);
      } else {
        at_ = point;
      }
    }
    const SurveyPoint* to = &end;
    if (!end.isUsable() && !between.empty()) {
      to = between.back();
      between.pop_back();
    }
    if (to->isUsable()) {
      if (at_) {
        add(makeCurve(old.GetSubType(), at_->point, between, to->point));
      }
      at_ = to;
    }
  }

  SurveyPoints& points_;
  GMP::RingC& ring_;
  const SurveyPoint* at_ = nullptr;
};

/// Changes the ring in place.
void update(SurveyPoints& points, GMP::RingC& ring) {
  if (isUpdateRequired(points, ring)) {
    const GMP::RingC old = ring;
    ring.RemoveAllSegments();
    RingPen pen(points, ring);
    for (std::uint32_t i = 0; const Segment segment = segmentOf(old, i); ++i) {
      pen.startAt(points.of(*startOf(*segment)));
      pen.follow(*segment, points.of(*endOf(*segment)));
    }
    pen.close();
  } else {
    nameMainCoordinates(points, ring);
  }
  for (std::uint32_t i = 0; i < ring.GetRingCount();) {
    update(points, *ring.GetRing(i));
    if (!ring.GetRing(i)->IsEmpty() || ring.RemoveRing(i) < 0) {
      ++i;
    }
  }
}

}  // namespace

Status updateLockedGeometry(Job& job, GMP::RingC& ring) {
  const auto reference = ring.GetSpatialReference();
  if (!reference) {
    return Status::invalidData;
  }
  SurveyPoints points(job, reference.get());
  GMP::RingC updated = ring;
  update(points, updated);
  if (!points.hasObstacle()) {
    ring = updated;
  }
  return points.status();
}

Status updateLockedGeometry(Job& job, GMP::Area2DC& area) {
  const auto reference = area.GetSpatialReference();
  if (!reference) {
    return Status::invalidData;
  }
  SurveyPoints points(job, reference.get());
  GMP::Area2DC updated = area;
  for (std::uint32_t i = 0; i < updated.GetRingCount();) {
    update(points, *updated.GetRing(i));
    if (!updated.GetRing(i)->IsEmpty() || updated.RemoveRing(i) < 0) {
      ++i;
    }
  }
  if (!points.hasObstacle()) {
    area = updated;
  }
  return points.status();
}

}  // namespace surveyjob::storage
