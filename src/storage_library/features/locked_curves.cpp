// Curves that no longer depend on survey points that are gone. They are straightened or shortened
// with the coordinates that they have.
#include <surveyjob/records.h>

#include "storage_library/features/locked_geometry.h"

using namespace surveyjob::storage;

namespace {

/// One curve of a path. The first failure counts.
class CurveRepair {
public:
  CurveRepair(Job& job, GMP::PathC& path, std::uint32_t index)
      : points_(job, nullptr), path_(path), index_(index) {}

  // Replaces an arc that has lost any of its three points by two straight lines over the old
  // coordinates, from start to middle and from middle to end. An arc with all its points stays as
  // it is.
  GMP::ResultT straightenArc() {
    const Segment segment = segmentOf(path_, index_);
    const auto* arc = dynamic_cast<const GMP::CircularArcC*>(segment.get());
    const Vertex middle = arc ? middleOf(*arc) : nullptr;
    if (!middle || !path_.GetSpatialReference()) {
      return GMP::Failed;
    }
    const Vertex from = startOf(*arc);
    const Vertex to = endOf(*arc);
    // The first point that is not there ends the reading. As isPresent() also says false when a
    // read fails, hasFailed_ must be asked before the arc is changed.
    const bool isWhole = isPresent(*from) && isPresent(*middle) && isPresent(*to);
    if (isWhole || hasFailed_) {
      return hasFailed_ ? GMP::Failed : 0;
    }
    // Example with index 3: segment 3 becomes the second half, then the first half is inserted at
    // 3 and pushes the other to 4. The path has one segment more.
    const GMP::ResultT result = path_.UpdateSegment(index_, lineOf(*middle, *to));
    return result < 0 ? GMP::Failed : insert(index_, *from, *middle);
  }

  // Drops the inner points that are gone. For an end that is gone, the nearest remaining inner
  // point becomes the curve's end, and a straight line covers the rest.
  GMP::ResultT shortenCurve() {
    const Segment segment = segmentOf(path_, index_);
    auto* curve = dynamic_cast<GMP::MultipointCurveC*>(segment.get());
    if (!curve || !path_.GetSpatialReference()) {
      return GMP::Failed;
    }
    bool isChanged = false;
    GMP::Point3DC point;
    // Runs backwards, so that a removal does not shift the points still to be looked at; a count
    // of 0 skips the loop.
    for (std::uint32_t i = curve->GetPointCount(); i-- > 0;) {
      if (curve->GetPoint(i, point) >= 0 && !isPresent(point)) {
        (void)curve->RemovePoints(i, 1);
        isChanged = true;
      }
    }
    const Vertex from = startOf(*curve);
    const Vertex to = endOf(*curve);
    const bool startsInPoint = isPresent(*from);
    const bool endsInPoint = isPresent(*to);
    // Tested after all reads and before the first change to the path, so that a failed read does
    // not pass for a point that is gone.
    if (hasFailed_) {
      return GMP::Failed;
    }
    if (!startsInPoint) {
      if (curve->GetPoint(0, point) < 0) {
        return remove();
      }
      // The line takes the curve's place and moves the curve back by one, which is why index_ goes
      // up. The point where they meet becomes the curve's start and must then leave the inner
      // points.
      if (const GMP::ResultT result = insert(index_, *from, point); result < 0) {
        return result;
      }
      ++index_;
      (void)curve->SetFromPoint(point);
      (void)curve->RemovePoints(0, 1);
      isChanged = true;
    }
    if (!endsInPoint) {
      // Counted anew, because the start may just have used up an inner point.
      const std::uint32_t count = curve->GetPointCount();
      if (count == 0) {
        return remove();
      }
      (void)curve->GetPoint(count - 1, point);
      if (index_ + 1 < path_.GetSegmentCount()) {  // the end of a path is not led on to
        // The line goes in behind the curve, so index_ still names the curve for the update below.
        if (const GMP::ResultT result = insert(index_ + 1, point, *to); result < 0) {
          return result;
        }
      }
      (void)curve->SetToPoint(point);
      (void)curve->RemovePoints(count - 1, 1);
      isChanged = true;
    }
    return isChanged && path_.UpdateSegment(index_, *curve) < 0 ? GMP::Failed : 0;
  }

private:
  // Only notFound means that the point is gone. Any other failure also answers false but sets
  // hasFailed_, which stays set; callers must check it before they act on a false.
  bool isPresent(const GMP::Point3DC& vertex) {
    GMP::Point3DC now;
    const Status status = points_.read(static_cast<std::uint32_t>(vertex.GetVertex().GetID()), now);
    hasFailed_ |= status != Status::ok && status != Status::notFound;
    return status == Status::ok;
  }
  static GMP::LineC lineOf(const GMP::Point3DC& from, const GMP::Point3DC& to) {
    GMP::LineC line;
    (void)line.Create(from, to);
    return line;
  }
  // Lack of memory is passed on as such; every other failure becomes Failed.
  GMP::ResultT insert(std::uint32_t index, const GMP::Point3DC& from, const GMP::Point3DC& to) {
    const GMP::ResultT result = path_.InsertSegment(index, lineOf(from, to));
    return result < 0 && result != GMP::OutOfMemory ? GMP::Failed : result;
  }
  GMP::ResultT remove() { return path_.RemoveSegment(index_) < 0 ? GMP::Failed : 0; }

  SurveyPoints points_;
  GMP::PathC& path_;
  std::uint32_t index_;
  bool hasFailed_ = false;
};

// The result leaves through the captured variable, as the step itself answers ok to the job in
// every case. It stays Failed when the path is null or the step does not run.
GMP::ResultT repair(short handle, GMP::PathC* path, std::uint32_t index,
                    GMP::ResultT (CurveRepair::*action)()) {
  GMP::ResultT result = GMP::Failed;
  if (path) {
    (void)onJob(handle, [&](Job& job) {
      result = (CurveRepair(job, *path, index).*action)();
      return Status::ok;
    });
  }
  return result;
}

}  // namespace

GMP::ResultT FeatureDataC::Handle3PtCurves(short handle, GMP::PathC* path,
                                           std::uint32_t index) const {
  return repair(handle, path, index, &CurveRepair::straightenArc);
}

GMP::ResultT FeatureDataC::HandleMultiPointCurves(short handle, GMP::PathC* path,
                                                  std::uint32_t index) const {
  return repair(handle, path, index, &CurveRepair::shortenCurve);
}
