/*
 * Finds the survey points that vertices name and brings them into the coordinate system of the
 * geometry. of() keeps one entry for each id and has find() fill it once; find() takes the main
 * coordinate from read(), which lets place() and referenceOf() turn the stored values into a
 * point, and projects it. The first obstacle stops further lookups and decides the status. The
 * job's point filter is switched off by the constructor and put back by the destructor.
 */
#include "storage_library/features/survey_points.h"

#include <surveyjob/values.h>

#include "geometry/access.h"
#include "storage_library/features/feature_geometry.h"
#include "storage_library/features/spatial_references.h"
#include "storage_library/points/anchors.h"
#include "storage_library/points/point_functions.h"
#include "storage_library/points/point_record.h"
#include "storage_library/records/coordinate_systems.h"
#include "storage_library/records/references.h"
#include "values/system_kinds.h"

namespace surveyjob::storage {

namespace {

using ODM::SystemKinds;

constexpr std::uint32_t ellipsoidalHeight = 1;

}  // namespace

SurveyPoints::SurveyPoints(Job& job, GMP::SpatialReferenceC* target)
    : job_(job), target_(target), wasFiltered_(filtersOf(job).points.isOn) {
  // A failure is not reported here: read() opens the file again and answers for it.
  if (succeeded(job.open(pointFile))) {
    reading_.emplace(job.file(pointFile));
  }
  // After a constructor that raised no destructor runs, and nothing would put the filter back.
  filtersOf(job).points.isOn = 0;  // last: what raises before leaves it on
}

SurveyPoints::~SurveyPoints() {
  // The saved value, not simply "on": an inner object that lives within an outer one leaves the
  // filter off.
  filtersOf(job_).points.isOn = wasFiltered_;
}

const SurveyPoint& SurveyPoints::of(const GMP::Point3DC& vertex) {
  // A new entry starts as missing and stays so behind an obstacle. The map may grow without moving
  // its entries, which is why callers can keep references to them.
  const auto [place, isNew] = points_.try_emplace(geometry::Access::storedId(vertex.GetVertex()));
  if (isNew && obstacle_ == Obstacle::none) {
    find(vertex.GetVertex(), place->second);
  }
  return place->second;
}

void SurveyPoints::find(const GMP::VertexC& vertex, SurveyPoint& found) {
  std::uint32_t number = geometry::Access::storedId(vertex);
  if (geometry::Access::follows(vertex)) {  // its anchor may have been replaced since
    number = presentAnchor(job_, number);
  }
  const Status status = read(number, found.point);
  if (status != Status::ok) {
    // A point that is gone is an ordinary case and stays missing. After any other failure nobody
    // knows whether it is there, so the geometry must not change.
    if (status != Status::notFound) {
      obstacle_ = status == Status::noMemory ? Obstacle::noMemory : Obstacle::failure;
    }
    return;
  }
  const auto project = [&] {
    return found.point.Project(target_.get(), GMP::GetActiveCoordSysDef()->GetTransformationSet());
  };
  GMP::ResultT result = project();
  if (result == GMP::NoConversion) {  // of the height, perhaps: then the vertex keeps its own
    GMP::VertexC& place = found.point.GetVertex();
    // NaN stands for an unknown height, as in place(), so that the second attempt has the position
    // alone to convert.
    place.SetCoords(place.GetX(), place.GetY(), std::numeric_limits<double>::quiet_NaN());
    result = project();
    // Follows the second attempt, so X and Y are the converted ones; the height comes from the
    // geometry and is in its system already.
    place.SetCoords(place.GetX(), place.GetY(), vertex.GetZ());
  }
  if (result >= 0) {
    found.state = SurveyPoint::State::usable;
  } else if (result == GMP::NoConversion || result == GMP::OutOfMemory) {
    obstacle_ = result == GMP::NoConversion ? Obstacle::conversion : Obstacle::noMemory;
  } else {
    // Concerns this point alone: it cuts a line, but is no obstacle to the rest.
    found.state = SurveyPoint::State::unplaced;
  }
}

Status SurveyPoints::read(std::uint32_t key, GMP::Point3DC& point) {
  if (key == 0) {
    return Status::notFound;
  }
  if (Status status = job_.open(pointFile); status != Status::ok) {
    return status == Status::noFile ? Status::notFound : status;
  }
  IDX_FILE& file = job_.file(pointFile);
  file.currentRecord = key;
  // Tells a record that is gone from one that cannot be read; for the other results
  // KV7_FetchRecord gives the status.
  const engine::Status there = IDX_ReadRecordHeader(file);
  if (there == engine::Status::notFound || there == engine::Status::noCurrentRecord) {
    return Status::notFound;
  }
  StoredRecord record;
  Status status = KV7_FetchRecord(job_, pointClass(), false, record);
  if (status != Status::ok) {
    return status;
  }
  if (isFlagged(dataOf(record).info, isDeleted)) {  // one of its coordinates may be
    return Status::notFound;
  }
  StoredRecord main;
  // The key may be that of one coordinate among several, so the main one is looked up by the id of
  // the point.
  status = KV7_GetMainWorker(job_, dataOf(record).info.PointID, main);
  if (status != Status::ok) {
    return status;
  }
  const auto& [info, coord] = dataOf(record);
  // A record with an identity is the point itself; another one names its point in APntNum. If
  // coordinate 9 names point 7, and the id now leads to a main coordinate of point 12, then 12 is
  // not 7 and the point counts as gone.
  const std::uint32_t owner = isFlagged(info, hasIdentity) ? record.number : coord.APntNum;
  if (dataOf(main).coord.APntNum != owner) {  // another one has the id of a deleted point
    return Status::notFound;
  }
  GMP::Point3DC found;
  place(dataOf(main).coord, found);
  // The id stays the number that was asked for, while the main coordinate is noted beside it.
  // `point` is assigned last, so a failure leaves it unchanged.
  found.GetVertex().SetID(static_cast<std::int32_t>(key));
  geometry::Access::follow(found.GetVertex(), static_cast<std::int32_t>(main.number));
  point = found;
  return Status::ok;
}

void SurveyPoints::place(const KV7_COORD& coord, GMP::Point3DC& point) {
  constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
  if (coord.CSysK == SystemKinds::cartesian) {
    // Made at the first cartesian coordinate and kept for the others.
    if (!fromCartesian_) {
      CVT::TransformationSetC set;
      CVT::EllipsoidC ellipsoid;
      if (FeatureDataC::MapKV7Ellipsoid2VYX(coordinateSystemsOf(job_).ellipsoid, ellipsoid)) {
        set.SetReferenceEllipsoid(ellipsoid);
      }
      fromCartesian_ = std::make_unique<CVT::ConverterC>();
      fromCartesian_->SetTransformationSet(set);
    }
    SDI::PositionC source;
    SDI::PositionC place;
    source.GetImpl()->system = {SystemKinds::cartesian, coord.DatmK, ellipsoidalHeight};
    source.GetImpl()->point = {coord.X, coord.Y, coord.Z};
    const SDI::CoordinateReferenceSystemC target(new ODM::CoordinateReferenceSystemC(
        SystemKinds::ellipsoidal, coord.DatmK, ellipsoidalHeight));
    try {
      fromCartesian_->Convert2(source, target, place);
      const ODM::CoordinatePointC& converted = place.GetImpl()->point;
      // Stored coordinates and geometries have their axes the other way round: the stored Y
      // becomes X, and the stored X becomes Y.
      point.GetVertex().SetCoords(converted.y, converted.x, converted.z);
      point.SetSpatialReference(
          referenceOf(SystemKinds::ellipsoidal, coord.DatmK, ellipsoidalHeight));
    } catch (const CVT::ConversionErrorC&) {  // without an ellipsoid
      point.GetVertex().SetCoords(coord.Y, coord.X, coord.Z);
      point.SetSpatialReference(nullptr);
    }
    return;
  }
  const bool hasPosition =
      coord.CSysK != SystemKinds::unset && coord.CSysK != SystemKinds::heightOnly;
  // What is not known becomes NaN. A point with a height only, say 12.5, gets NaN, NaN and 12.5.
  point.GetVertex().SetCoords(hasPosition ? coord.Y : unknown, hasPosition ? coord.X : unknown,
                              coord.HghtK != 0 ? coord.Z : unknown);
  point.SetSpatialReference(referenceOf(coord.CSysK, coord.DatmK, coord.HghtK));
}

GMP::SpatialReferenceC* SurveyPoints::referenceOf(std::uint32_t system, std::uint32_t datum,
                                                  std::uint32_t height) {
  // The shared one tells no height kind. A line must know it: its heights may be of another one.
  if (!target_ && system == SystemKinds::ellipsoidal && datum == 0 && FeatureDataC::m_spGC) {
    return FeatureDataC::m_spGC.get();
  }
  // One reference serves all points with the same three kinds. It keeps what the job's coordinate
  // systems were when it was made.
  for (const auto& each : references_) {
    if (each->GetSystemKind() == system && each->GetDatumKind() == datum &&
        each->GetHeightKind() == height) {
      return each.get();
    }
  }
  references_.push_back(makeReference(coordinateSystemsOf(job_), {system, datum, height}));
  return references_.back().get();
}

}  // namespace surveyjob::storage
