// Road alignments: stations along the features that stand for a centreline or another line of a
// road. These classes keep their values unchecked and compute nothing.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

/// Which stations of a centreline a piece of a polyline covers.
class RoadStationingC : public PersistentC<RoadStationingC> {
public:
  // Leaves the numbers at 0 and takes no id; the setters supply the rest.
  RoadStationingC() = default;
  /// From storage.
  RoadStationingC(const ObjectIdC& id, const d_RefC<FeatureC>& centerline,
                  const d_RefC<FeatureC>& polyline, std::uint32_t segmentNum,
                  std::uint16_t stationScopeId, std::int32_t stationFrom, std::int32_t stationTo);

  // Gives the member itself, not a copy: a caller that holds on to the result sees the new feature
  // after setCenterline. Copy the d_RefC to keep the old one.
  const d_RefC<FeatureC>& getCenterline() const { return centerline_; }
  // References go through setReference and plain values through set; keep to this when adding a
  // field.
  void setCenterline(const d_RefC<FeatureC>& feature) { setReference(centerline_, feature); }
  const d_RefC<FeatureC>& getPolyline() const { return polyline_; }
  void setPolyline(const d_RefC<FeatureC>& feature) { setReference(polyline_, feature); }
  std::uint32_t getSegmentNum() const { return segmentNum_; }
  // Kept as given: nothing here looks whether the polyline has such a segment.
  void setSegmentNum(std::uint32_t number) { set(segmentNum_, number); }
  std::uint16_t getStationScopeId() const { return stationScopeId_; }
  // The parameter has 16 bits, so a larger number is reduced before it gets here: 65536 arrives as
  // 0.
  void setStationScopeId(std::uint16_t id) { set(stationScopeId_, id); }
  std::int32_t getStationFrom() const { return stationFrom_; }
  // Stations are whole numbers here, but double in RoadSuperElevationC and RoadPathStationC. A
  // value such as 12.5 taken over from there arrives as 12.
  void setStationFrom(std::int32_t station) { set(stationFrom_, station); }
  std::int32_t getStationTo() const { return stationTo_; }
  // Each end is set on its own and not compared with the other. Moving 100 to 200 into 300 to 400
  // passes through 300 to 200 when the start is set first.
  void setStationTo(std::int32_t station) { set(stationTo_, station); }

  // Covers both the centreline and the polyline, which may be different features.
  void listParts(PartsC& parts) override;

private:
  d_RefC<FeatureC> centerline_;
  d_RefC<FeatureC> polyline_;
  std::uint32_t segmentNum_ = 0;
  std::uint16_t stationScopeId_ = 0;
  std::int32_t stationFrom_ = 0;
  std::int32_t stationTo_ = 0;
};

/// Where the stations of a centreline jump.
class RoadStationEquationC : public PersistentC<RoadStationEquationC> {
public:
  // Both stations start at 0, which describes no jump until the setters are called.
  RoadStationEquationC() = default;
  /// From storage.
  RoadStationEquationC(const ObjectIdC& id, const d_RefC<FeatureC>& centerline,
                       std::uint16_t stationScopeId, std::int32_t stationBack,
                       std::int32_t stationAhead);

  const d_RefC<FeatureC>& getCenterline() const { return centerline_; }
  void setCenterline(const d_RefC<FeatureC>& feature) { setReference(centerline_, feature); }
  std::uint16_t getStationScopeId() const { return stationScopeId_; }
  void setStationScopeId(std::uint16_t id) { set(stationScopeId_, id); }
  std::int32_t getStationBack() const { return stationBack_; }
  // Only the two numbers are kept. With 1000 back and 1200 ahead, the difference of 200 is for the
  // reader to work out, and nothing demands that ahead is the larger one.
  void setStationBack(std::int32_t station) { set(stationBack_, station); }
  std::int32_t getStationAhead() const { return stationAhead_; }
  void setStationAhead(std::int32_t station) { set(stationAhead_, station); }

  // Lists one reference, unlike RoadStationingC with its two.
  void listParts(PartsC& parts) override;

private:
  d_RefC<FeatureC> centerline_;
  std::uint16_t stationScopeId_ = 0;
  std::int32_t stationBack_ = 0;
  std::int32_t stationAhead_ = 0;
};

/// How far the road tilts and shifts at a station.
class RoadSuperElevationC : public PersistentC<RoadSuperElevationC> {
public:
  // Tilt and shifts start at 0, as does the station, so a default record can't be told by its
  // numbers from one set to zero on purpose.
  RoadSuperElevationC() = default;
  /// From storage.
  RoadSuperElevationC(const ObjectIdC& id, const d_RefC<FeatureC>& feature, double station,
                      double superElevation, double shiftRight, double shiftHeight);

  const d_RefC<FeatureC>& getFeature() const { return feature_; }
  // Leaves the station as it was, although it was meant for the former feature; set both when
  // moving a record.
  void setFeature(const d_RefC<FeatureC>& feature) { setReference(feature_, feature); }
  double getStation() const { return station_; }
  void setStation(double station) { set(station_, station); }
  double getSuperElevation() const { return superElevation_; }
  // The class fixes neither unit nor sign, so writer and reader have to agree on them.
  void setSuperElevation(double value) { set(superElevation_, value); }
  double getShiftRight() const { return shiftRight_; }
  // Independent of the height shift: changing one leaves the other untouched.
  void setShiftRight(double shift) { set(shiftRight_, shift); }
  double getShiftHeight() const { return shiftHeight_; }
  void setShiftHeight(double shift) { set(shiftHeight_, shift); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<FeatureC> feature_;
  double station_ = 0;
  double superElevation_ = 0;
  double shiftRight_ = 0;
  double shiftHeight_ = 0;
};

/// The stations at which a path of a feature begins and ends.
class RoadPathStationC : public PersistentC<RoadPathStationC> {
public:
  RoadPathStationC() = default;
  /// From storage.
  RoadPathStationC(const ObjectIdC& id, const d_RefC<FeatureC>& feature, std::uint32_t pathIndex,
                   double startStation, double endStation);

  const d_RefC<FeatureC>& getFeature() const { return feature_; }
  // The feature and the path index together name the path. Another feature keeps the old index,
  // which may not exist there, so set the index too.
  void setFeature(const d_RefC<FeatureC>& feature) { setReference(feature_, feature); }
  std::uint32_t getPathIndex() const { return pathIndex_; }
  // Unsigned and unchecked: -1 would be kept as 4294967295.
  void setPathIndex(std::uint32_t index) { set(pathIndex_, index); }
  double getStartStation() const { return startStation_; }
  // Start and end are never swapped or compared: a start of 250 with an end of 100 stays so, and a
  // reader must cope with it.
  void setStartStation(double station) { set(startStation_, station); }
  double getEndStation() const { return endStation_; }
  void setEndStation(double station) { set(endStation_, station); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<FeatureC> feature_;
  std::uint32_t pathIndex_ = 0;
  double startStation_ = 0;
  double endStation_ = 0;
};

}  // namespace ODM
