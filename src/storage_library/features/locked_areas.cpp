// Rings that follow their survey points. A corner that is gone drops out, and so does one without a
// position; its neighbours are joined. Rings stay closed.
#include "storage_library/features/feature_geometry.h"
#include "storage_library/features/locked_geometry.h"

namespace surveyjob::storage {

namespace {

/// Draws a ring anew, from point to point.
class RingPen {
public:
  // The ring should be empty by now, as the pen only adds to it and close() takes its first
  // segment for the beginning.
  RingPen(SurveyPoints& points, GMP::RingC& ring) : points_(points), ring_(ring) {}

  /// `end` is where the old segment ends now.
  void follow(const GMP::SegmentC& segment, const SurveyPoint& end) {
    // An arc with a middle point is drawn through three points, one without it by radius or
    // centre, and a segment of any other kind becomes a straight line.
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

  // Called before each segment, but it works only until the pen has a position. The first usable
  // corner thus becomes the start.
  void startAt(const SurveyPoint& point) {
    if (!at_ && point.isUsable()) {
      at_ = &point;
    }
  }

  /// Closes a ring that has lost the corner where it began.
  void close() {
    // Example: A, B, C, D with A gone. The pen starts at B and draws B to C and C to D; this adds
    // D to B.
    if (ring_.IsEmpty()) {
      return;
    }
    const Vertex from = endOf(*segmentOf(ring_, ring_.GetSegmentCount() - 1));
    const Vertex to = startOf(*segmentOf(ring_, 0));
    if (*from != *to) {
      addStraight(ring_, *from, *to);
    }
  }

private:
  void add(const GMP::SegmentC& segment) { addSegment(ring_, segment); }
  // An end that cannot be used leaves the pen where it is, and so the next line joins the
  // neighbours. Without a position yet, the pen only moves there.
  void lineTo(const SurveyPoint& end) {
    if (end.isUsable()) {
      if (at_) {
        addStraight(ring_, at_->point, end.point);
      }
      at_ = &end;
    }
  }

  void followThreePoints(const SurveyPoint& middle, const SurveyPoint& end) {
    GMP::CircularArcC arc;
    // With both ends usable, a lost middle or a failed arc gives one straight line. With an end
    // lost, the middle becomes a corner itself: if the end is gone, the line runs from the start
    // to the middle and the pen waits there.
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
      // If the start is gone, the first usable inner point takes its place and is not listed again
      // as an inner one.
      if (at_) {
        between.push_back(point);
      } else {
        at_ = point;
      }
    }
    const SurveyPoint* to = &end;
    // Example: inner points P1, P2, P3 and no usable end. The curve then ends at P3, with P1 and
    // P2 between.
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
  // Points into what `points_` hands out, so those references must stay valid while further points
  // are looked up.
  const SurveyPoint* at_ = nullptr;
};

// Declared ahead because the two functions call each other: a ring can hold further rings.
void update(SurveyPoints& points, GMP::RingC& ring);

void updateRings(SurveyPoints& points, auto& around) {
  for (std::uint32_t i = 0; i < around.GetRingCount();) {
    update(points, *around.GetRing(i));
    // After a removal the next ring has moved to index i, so i stays. If the removal fails, i goes
    // on, or the loop would not end.
    if (!around.GetRing(i)->IsEmpty() || around.RemoveRing(i) < 0) {
      ++i;
    }
  }
}

/// Changes the ring in place.
void update(SurveyPoints& points, GMP::RingC& ring) {
  if (isUpdateRequired(points, ring)) {
    // The pen writes into `ring` while the old segments are still being read, hence the copy.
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
  updateRings(points, ring);
}

// Works on a copy, so that an obstacle leaves the caller's geometry as it was. The status comes
// from the points in both cases.
template <class Geometry>
Status updateWhole(Job& job, Geometry& geometry, void (*update)(SurveyPoints&, Geometry&)) {
  const auto reference = geometry.GetSpatialReference();
  if (!reference) {
    return Status::invalidData;
  }
  SurveyPoints points(job, reference.get());
  Geometry updated = geometry;
  update(points, updated);
  if (!points.hasObstacle()) {
    geometry = updated;
  }
  return points.status();
}

}  // namespace

// Only rings within another geometry are removed when they are empty; this outermost one can come
// back without segments.
Status updateLockedGeometry(Job& job, GMP::RingC& ring) {
  return updateWhole(job, ring, update);
}

Status updateLockedGeometry(Job& job, GMP::Area2DC& area) {
  return updateWhole(job, area, updateRings<GMP::Area2DC>);
}

}  // namespace surveyjob::storage
