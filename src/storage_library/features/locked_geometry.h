// Brings geometries that are locked to survey points to where these points are now.
//
// A geometry changes as a whole: after a failure it is as it was, and so it is when one of its
// points cannot be converted into its coordinate system, which is no failure. invalidData for a
// geometry that has no coordinate system.
#pragma once

#include <set>

#include "geometry/access.h"
#include "storage_library/features/survey_points.h"

namespace surveyjob::storage {

constexpr std::uint32_t isLocked = 4;  // in the status of a feature

/// notFound: a single point that is gone, or a terrain model, which has no survey points. Both stay
/// as they are.
Status updateLockedGeometry(Job& job, GMP::GeometryBaseC& geometry);
Status updateLockedGeometry(Job& job, GMP::Point3DC& point);
/// Points that are gone leave the group.
Status updateLockedGeometry(Job& job, GMP::MultipointC& group);
Status updateLockedGeometry(Job& job, GMP::Polyline2DC& line);
/// Rings without a point leave the area, or the ring that they are in.
Status updateLockedGeometry(Job& job, GMP::Area2DC& area);
Status updateLockedGeometry(Job& job, GMP::RingC& ring);

/// A copy with other ids of its vertices.
GMP::RefCountPtrC<GMP::GeometryBaseC> withIds(const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
                                              const geometry::Access::ChangeVertex& change);
/// A copy as it is stored: each vertex names its anchor (points/anchors.h). `stored` is what the
/// line has been so far, or null. A corner that it has had keeps its anchor, whether the line was
/// read or is drawn anew, and one that waits for a position stays in a line that was read and has
/// only gone on since.
GMP::RefCountPtrC<GMP::GeometryBaseC> withAnchors(
    Job& job, const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry,
    const GMP::RefCountPtrC<GMP::GeometryBaseC>& stored);
/// After a feature was written with this geometry: who has read all lines need not do so again. The
/// mark is that of their file before.
void noteCorners(Job& job, std::uint64_t markBefore, const KV7_FEATUREDATA& feature,
                 const GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry);
/// See moveCorners.
Status moveToPresentAnchors(Job& job, const std::set<std::uint32_t>& former);

// ---- What these are made of. All of it raises std::bad_alloc: what the geometry library leaves
// null for want of memory must not pass for a part that a geometry does not have.

using Segment = GMP::RefCountPtrC<GMP::SegmentC>;
using Vertex = GMP::RefCountPtrC<GMP::Point3DC>;

/// Null behind the last one.
Segment segmentOf(const GMP::PathC& path, std::uint32_t index);
Vertex startOf(const GMP::SegmentC& segment);
Vertex endOf(const GMP::SegmentC& segment);
/// The point in the middle of an arc that was made of three; null for any other.
Vertex middleOf(const GMP::CircularArcC& arc);

void addSegment(GMP::SegmentCollectionC& to, const GMP::SegmentC& segment);
void addStraight(GMP::SegmentCollectionC& to, const GMP::Point3DC& from, const GMP::Point3DC& end);

/// Whether a point of a path is not where the path has it.
bool isUpdateRequired(SurveyPoints& points, const GMP::PathC& path);
/// Vertices that have stayed where they are name their points, as they are stored; who reads them
/// finds the main coordinates, as at those that have moved.
void nameMainCoordinates(SurveyPoints& points, GMP::SegmentCollectionC& segments);
/// The points between the ends of a curve.
std::vector<const SurveyPoint*> pointsOf(const GMP::MultipointCurveC& curve, SurveyPoints& points);
/// A curve with these ends.
GMP::MultipointCurveC makeCurve(std::uint32_t subType, const GMP::Point3DC& from,
                                const std::vector<const SurveyPoint*>& between,
                                const GMP::Point3DC& to);
/// An arc between two points like one that is known by its centre or its radius. False when there
/// is none.
bool makeArc(const GMP::CircularArcC& like, const SurveyPoint& from, const SurveyPoint& to,
             SurveyPoints& points, GMP::CircularArcC& arc);

}  // namespace surveyjob::storage
