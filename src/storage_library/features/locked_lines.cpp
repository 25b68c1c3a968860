// Lines that follow their survey points. A point that is gone drops out, and its neighbours are
// joined; one without a position cuts the line. A point that is left alone stays as a line from it
// to itself.
#include "storage_library/features/feature_geometry.h"
#include "storage_library/features/locked_geometry.h"

namespace surveyjob::storage {

namespace {

bool isUnplaced(const SurveyPoint& point) {
  return point.state == SurveyPoint::State::unplaced;
}

/// Draws the paths of a line anew, segment by segment.
class LinePen {
public:
  LinePen(SurveyPoints& points, GMP::Polyline2DC& line) : points_(points), line_(line) {}

  // Looks one segment ahead, so that the segment under way knows whether another one can take over
  // its end or a carried point. The start is read from the path for the first segment alone; each
  // later one starts in whatever end_ was left behind, be it the real end or a point that carry()
  // put there.
  void follow(const GMP::PathC& path) {
    Segment segment = segmentOf(path, 0);
    if (!segment) {
      return;
    }
    start_ = &points_.of(*startOf(*segment));
    isCarried_ = false;
    for (std::uint32_t next = 1; segment; ++next) {
      const Segment following = segmentOf(path, next);
      hasNext_ = static_cast<bool>(following);
      end_ = &points_.of(*endOf(*segment));
      // Cleared for each segment, since carry() sets it and nothing else takes it back.
      carries_ = false;
      if (const auto* arc = dynamic_cast<const GMP::CircularArcC*>(segment.get())) {
        followArc(*arc);
      } else if (const auto* curve = dynamic_cast<const GMP::MultipointCurveC*>(segment.get())) {
        followCurve(*curve);
      } else {
        followLine();
      }
      // With A-B-C and B missing, the segment A-B draws nothing and carries A, so end_ is A here;
      // the segment B-C then starts in A and is drawn as A-C.
      start_ = end_;
      isCarried_ = carries_;
      segment = following;
    }
  }

private:
  void add(const GMP::SegmentC& segment) { addSegment(line_, segment); }
  void addLine(const SurveyPoint& from, const SurveyPoint& to) {
    addStraight(line_, from.point, to.point);
  }
  void addAlone(const SurveyPoint& point) { addLine(point, point); }

  /// Whether the new line already ends in the start of the segment.
  bool endsInStart() const {
    if (line_.GetSegmentCount() == 0) {
      return false;
    }
    // Compared by the number of the survey point, not by place: two points with equal coordinates
    // stay two.
    const Vertex end = line_.GetToPoint();
    return made(end.get())->GetVertex().GetID() == start_->point.GetVertex().GetID();
  }
  void addStartAlone() {
    if (!endsInStart()) {
      addAlone(*start_);
    }
  }
  /// The next segment starts in this point instead of its own.
  void carry(const SurveyPoint& point) {
    end_ = &point;
    carries_ = true;
  }

  // A start whose end is unusable stays as a single point, unless it is carried on or the line
  // already ends in it. Two unusable ends draw nothing.
  void followLine() {
    if (start_->isUsable()) {
      if (end_->isUsable()) {
        addLine(*start_, *end_);
      } else if (end_->isMissing() && hasNext_) {
        carry(*start_);
      } else {
        addStartAlone();
      }
    } else if (end_->isUsable() && !hasNext_) {
      // If another segment followed, it would start in this point and draw it.
      addAlone(*end_);
    }
  }

  void followArc(const GMP::CircularArcC& old) {
    if (const Vertex vertex = middleOf(old)) {
      const SurveyPoint& middle = points_.of(*vertex);
      if (start_->isUsable()) {
        followArcFromStart(middle);
      } else {
        followArcWithoutStart(middle);
      }
      return;
    }
    GMP::CircularArcC arc;  // known by its centre or radius
    // A carried start is not the arc's own, while the old centre or radius belongs to the old
    // ends. Then, as when makeArc finds no arc, the rules of a straight line hold.
    if (start_->isUsable() && end_->isUsable() && !isCarried_ &&
        makeArc(old, *start_, *end_, points_, arc)) {
      add(arc);
    } else {
      followLine();
    }
  }

  void followArcFromStart(const SurveyPoint& middle) {
    if (end_->isUsable()) {
      GMP::CircularArcC arc;
      if (middle.isMissing()) {
        addLine(*start_, *end_);
      } else if (isUnplaced(middle)) {
        addStartAlone();
        // No further segment starts in the end, so it would be lost here.
        if (!hasNext_) {
          addAlone(*end_);
        }
      } else if (isCarried_) {
        // The start comes from an earlier segment, so the three points no longer describe the old
        // arc; the way through them is straight.
        addLine(*start_, middle);
        addLine(middle, *end_);
      } else if (arc.Create(start_->point, middle.point, end_->point) >= 0) {
        add(arc);
      }
    } else if (middle.isUsable()) {
      addLine(*start_, middle);
      // An unplaced end is not bridged: the next segment then has an unusable start, which leaves
      // the gap.
      if (end_->isMissing()) {
        carry(middle);
      }
    } else if (end_->isMissing() && middle.isMissing() && hasNext_) {
      carry(*start_);
    } else {
      addStartAlone();
    }
  }

  void followArcWithoutStart(const SurveyPoint& middle) {
    if (end_->isUsable()) {
      if (middle.isUsable()) {
        addLine(middle, *end_);
      } else if (!hasNext_) {
        addAlone(*end_);
      }
    } else if (middle.isUsable()) {
      if (end_->isMissing() && hasNext_) {
        // Nothing is drawn yet: the next segment starts in the middle point and draws it, alone if
        // need be.
        carry(middle);
      } else {
        addAlone(middle);
      }
    }
  }

  // Collects the usable inner points in `between` and draws them when the curve is cut or ends; a
  // missing one is passed over. `between` is filled only while the start is usable and not
  // carried. For a start A, inner points P, Q and R with Q unplaced, and an end B: P is collected,
  // Q closes a curve A-P and takes the start away, R becomes the new start, and R-B is drawn at
  // the end.
  void followCurve(const GMP::MultipointCurveC& old) {
    const auto addCurve = [&](const std::vector<const SurveyPoint*>& between,
                              const SurveyPoint& to) {
      add(makeCurve(old.GetSubType(), start_->point, between, to.point));
    };
    std::vector<const SurveyPoint*> between;
    for (const SurveyPoint* point : pointsOf(old, points_)) {
      if (!start_->isUsable()) {
        if (point->isUsable()) {
          start_ = point;
          isCarried_ = false;
        }
      } else if (point->isUsable()) {
        if (isCarried_) {  // a straight way to the first point that the curve still has
          addLine(*start_, *point);
          start_ = point;
          isCarried_ = false;
        } else {
          between.push_back(point);
        }
      } else if (isUnplaced(*point)) {  // the curve is cut here
        if (!between.empty()) {
          // Refers to the survey point itself, not to the entry of the vector, and so outlives
          // pop_back.
          const SurveyPoint& last = *between.back();
          between.pop_back();
          addCurve(between, last);
          between.clear();
        } else if (isCarried_) {
          addStartAlone();
        } else if (!endsInStart()) {
          addCurve({}, *start_);
        }
        start_ = &nowhere_;
      }
    }

    if (!start_->isUsable()) {
      if (end_->isUsable()) {
        if (hasNext_) {
          carry(*end_);
        } else {
          start_ = end_;
          addCurve({}, *end_);
        }
      }
    } else if (isCarried_) {
      // Still carried means that no inner point was usable, so nothing is left of the curve but
      // its end.
      followLine();
    } else if (end_->isUsable()) {
      addCurve(between, *end_);
    } else if (!between.empty()) {
      const SurveyPoint& last = *between.back();
      between.pop_back();
      addCurve(between, last);
      if (end_->isMissing()) {
        carry(last);
      }
    } else if (end_->isMissing() && hasNext_) {
      carry(*start_);
    } else if (!endsInStart()) {
      addCurve({}, *start_);
    }
  }

  SurveyPoints& points_;
  GMP::Polyline2DC& line_;
  // Missing by default and so not usable: as a start it makes followCurve wait for the next usable
  // point behind a cut.
  const SurveyPoint nowhere_;

  // Of the segment under way.
  const SurveyPoint* start_ = nullptr;
  const SurveyPoint* end_ = nullptr;
  bool isCarried_ = false;  // the start comes from an earlier segment, whose end is gone
  bool hasNext_ = false;
  // Becomes isCarried_ of the next segment.
  bool carries_ = false;
};

}  // namespace

// Searches for the first path with a moved point. If there is one, all paths are drawn into a line
// of their own, which replaces the old one only when no obstacle turned up on the way.
Status updateLockedGeometry(Job& job, GMP::Polyline2DC& line) {
  const auto reference = line.GetSpatialReference();
  if (!reference) {
    return Status::invalidData;
  }
  SurveyPoints points(job, reference.get());
  GMP::RefCountPtrC<GMP::PathC> path;
  std::uint32_t index = 0;
  while (line.GetPath(index, path) >= 0 && !isUpdateRequired(points, *path)) {
    ++index;
  }
  GMP::Polyline2DC updated(reference.get());
  // The loop ended either at a path that needs an update or behind the last one; asking again for
  // the same index tells which.
  if (line.GetPath(index, path) >= 0) {
    LinePen pen(points, updated);
    for (index = 0; line.GetPath(index, path) >= 0; ++index) {
      pen.follow(*path);
    }
    if (!points.hasObstacle()) {
      line = updated;  // a 3D line keeps its vertical alignment
    }
  } else {
    nameMainCoordinates(points, line);
  }
  return points.status();
}

}  // namespace surveyjob::storage
