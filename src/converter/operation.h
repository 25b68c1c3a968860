// One mathematical operation of PROJ, which the rest of the system does not see: a projection, or
// the step from latitude, longitude and height to cartesian coordinates. For one thread at a time.
#pragma once

#include <surveyjob/converter.h>

#include <memory>
#include <string>

namespace surveyjob::converter {

struct Triple {
  double first, second, third;
};

class Operation {
public:
  /// A definition as PROJ reads it, whole: neither its database nor the network is asked. Raises
  /// CVT::ConversionErrorC.
  explicit Operation(const std::string& definition);
  ~Operation();
  Operation(const Operation&) = delete;
  Operation& operator=(const Operation&) = delete;

  /// Longitude, latitude, height to east, north, height or x, y, z, and back. Raises
  /// CVT::ConversionErrorC when the place has no image.
  Triple forward(const Triple& place) const;
  Triple inverse(const Triple& place) const;

private:
  struct Handles;
  Triple transform(int direction, const Triple& place) const;
  std::unique_ptr<Handles> handles_;
};

/// The definitions. They raise CVT::ConversionErrorC for what is not defined.
std::string projectionDefinition(const CVT::ProjectionT& projection,
                                 const CVT::EllipsoidC& ellipsoid);
std::string cartesianDefinition(const CVT::EllipsoidC& ellipsoid);

}  // namespace surveyjob::converter
