// The ellipsoid of a coordinate system.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class EllipsoidC : public PersistentC<EllipsoidC> {
public:
  static constexpr std::uint32_t MAX_ELLIPSOID_NAME_SIZE = 32;

  EllipsoidC() = default;
  EllipsoidC(const wchar_t* name, double semiMajorAxis, double flattening, double lastModified,
             std::uint32_t status);
  /// From storage.
  EllipsoidC(const ObjectIdC& id, const wchar_t* name, double semiMajorAxis, double flattening,
             double lastModified, std::uint32_t status);

  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { setText(name_, name); }
  double getSemiMajorAxis() const { return semiMajorAxis_; }
  void setSemiMajorAxis(double axis) { set(semiMajorAxis_, axis); }
  double getFlattening() const { return flattening_; }
  void setFlattening(double flattening) { set(flattening_, flattening); }
  double getLastModified() const { return lastModified_; }
  void setLastModified(double time) { set(lastModified_, time); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }

private:
  WStringC<MAX_ELLIPSOID_NAME_SIZE> name_;
  double semiMajorAxis_ = 0;
  double flattening_ = 0;
  double lastModified_ = 0;
  std::uint32_t status_ = 0;
};

}  // namespace ODM
