// The survey points that the vertices of a geometry name by their ids, as they are now.
#pragma once

#include <surveyjob/converter.h>
#include <surveyjob/geometry.h>

#include <cstdint>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "storage_library/jobs/job.h"

namespace surveyjob::storage {

struct SurveyPoint {
  /// A point without a position is still there: it cuts a line, while a missing one only drops out.
  enum class State : std::uint8_t { usable, unplaced, missing };

  State state = State::missing;
  GMP::Point3DC point;  // in the coordinate system of the geometry; the id is that of the point

  bool isUsable() const { return state == State::usable; }
  bool isMissing() const { return state == State::missing; }
};

/// While it lives, the point filter of the job is off.
class SurveyPoints {
public:
  SurveyPoints(Job& job, GMP::SpatialReferenceC* target);
  ~SurveyPoints();
  SurveyPoints(const SurveyPoints&) = delete;
  SurveyPoints& operator=(const SurveyPoints&) = delete;

  /// The point of a vertex. It stays where it is as long as this object lives. Behind an obstacle
  /// all further points are missing.
  const SurveyPoint& of(const GMP::Point3DC& vertex);
  /// Whether the geometry has to stay as it is.
  bool hasObstacle() const { return obstacle_ != Obstacle::none; }
  /// What an update answers. A conversion that is not possible is no failure.
  Status status() const {
    return obstacle_ == Obstacle::noMemory  ? Status::noMemory
           : obstacle_ == Obstacle::failure ? Status::invalidData
                                            : Status::ok;
  }

  /// The main coordinate of the point with this number, in its own coordinate system. notFound: it
  /// is gone, or has none.
  Status read(std::uint32_t key, GMP::Point3DC& point);

private:
  /// Why a geometry has to stay as it is.
  enum class Obstacle : std::uint8_t {
    none,
    conversion,  // a point cannot be converted into the geometry's coordinate system
    failure,     // a point could not be read
    noMemory
  };

  void find(const GMP::VertexC& vertex, SurveyPoint& found);
  void place(const KV7_COORD& coord, GMP::Point3DC& point);
  GMP::SpatialReferenceC* referenceOf(std::uint32_t system, std::uint32_t datum,
                                      std::uint32_t height);

  Job& job_;
  const GMP::RefCountPtrC<GMP::SpatialReferenceC> target_;
  const std::uint16_t wasFiltered_;
  std::optional<IDX_READBRACKET> reading_;
  std::unordered_map<std::int32_t, SurveyPoint> points_;
  std::vector<GMP::RefCountPtrC<GMP::SpatialReferenceC>> references_;
  std::unique_ptr<CVT::ConverterC> fromCartesian_;
  Obstacle obstacle_ = Obstacle::none;
};

}  // namespace surveyjob::storage
