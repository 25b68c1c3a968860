/*
 * Forwards the public road classes to the implementation objects behind them: a getter or setter
 * makes one call on GetImpl() and adds no state or check of its own. Plain numbers pass through
 * unchanged, while feature references are converted at the border, by copyIn on the way out and by
 * valueOf on the way in. This layer asks for no order among the setters. The macro lines at the
 * end name the same four classes by their stems.
 */
#include <surveyjob/feature.h>
#include <surveyjob/road.h>

#include "interface/templates.h"
#include "object_layer/catalogue/road.h"

namespace ODM {

DbFeatureRefC DbRoadStationingC::GetCenterline() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getCenterline());
}
// valueOf gives the implementation's form of the reference, which is what its setter takes. The
// centerline and the polyline go through separate calls, so a caller that replaces both has to set
// both.
void DbRoadStationingC::SetCenterline(const DbFeatureRefC& feature) {
  GetImpl()->setCenterline(valueOf(feature));
}
DbFeatureRefC DbRoadStationingC::GetPolyline() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getPolyline());
}
void DbRoadStationingC::SetPolyline(const DbFeatureRefC& feature) {
  GetImpl()->setPolyline(valueOf(feature));
}
std::uint32_t DbRoadStationingC::GetSegmentNum() const { return GetImpl()->getSegmentNum(); }
void DbRoadStationingC::SetSegmentNum(std::uint32_t number) { GetImpl()->setSegmentNum(number); }
std::uint16_t DbRoadStationingC::GetStationScopeId() const {
  return GetImpl()->getStationScopeId();
}
void DbRoadStationingC::SetStationScopeId(std::uint16_t id) { GetImpl()->setStationScopeId(id); }
// Stations are signed 32-bit integers here and in the station equation, but doubles in the
// super-elevation and path-station classes. A double handed to these integer setters is converted
// by C++, so 12.75 would arrive as 12.
std::int32_t DbRoadStationingC::GetStationFrom() const { return GetImpl()->getStationFrom(); }
void DbRoadStationingC::SetStationFrom(std::int32_t station) { GetImpl()->setStationFrom(station); }
std::int32_t DbRoadStationingC::GetStationTo() const { return GetImpl()->getStationTo(); }
// The two ends aren't compared here: a from of 500 with a to of 100 is passed on as given.
void DbRoadStationingC::SetStationTo(std::int32_t station) { GetImpl()->setStationTo(station); }

DbFeatureRefC DbRoadStationEquationC::GetCenterline() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getCenterline());
}
void DbRoadStationEquationC::SetCenterline(const DbFeatureRefC& feature) {
  GetImpl()->setCenterline(valueOf(feature));
}
std::uint16_t DbRoadStationEquationC::GetStationScopeId() const {
  return GetImpl()->getStationScopeId();
}
void DbRoadStationEquationC::SetStationScopeId(std::uint16_t id) {
  GetImpl()->setStationScopeId(id);
}
std::int32_t DbRoadStationEquationC::GetStationBack() const { return GetImpl()->getStationBack(); }
// Back and ahead are set by separate calls, so between the two a new value stands beside an old
// one.
void DbRoadStationEquationC::SetStationBack(std::int32_t station) {
  GetImpl()->setStationBack(station);
}
std::int32_t DbRoadStationEquationC::GetStationAhead() const {
  return GetImpl()->getStationAhead();
}
void DbRoadStationEquationC::SetStationAhead(std::int32_t station) {
  GetImpl()->setStationAhead(station);
}

DbFeatureRefC DbRoadSuperElevationC::GetFeature() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getFeature());
}
void DbRoadSuperElevationC::SetFeature(const DbFeatureRefC& feature) {
  GetImpl()->setFeature(valueOf(feature));
}
double DbRoadSuperElevationC::GetStation() const { return GetImpl()->getStation(); }
void DbRoadSuperElevationC::SetStation(double station) { GetImpl()->setStation(station); }
double DbRoadSuperElevationC::GetSuperElevation() const { return GetImpl()->getSuperElevation(); }
void DbRoadSuperElevationC::SetSuperElevation(double superElevation) {
  GetImpl()->setSuperElevation(superElevation);
}
double DbRoadSuperElevationC::GetShiftRight() const { return GetImpl()->getShiftRight(); }
void DbRoadSuperElevationC::SetShiftRight(double shift) { GetImpl()->setShiftRight(shift); }
double DbRoadSuperElevationC::GetShiftHeight() const { return GetImpl()->getShiftHeight(); }
void DbRoadSuperElevationC::SetShiftHeight(double shift) { GetImpl()->setShiftHeight(shift); }

DbFeatureRefC DbRoadPathStationC::GetFeature() const {
  return copyIn<DbFeatureRefC>(GetImpl()->getFeature());
}
void DbRoadPathStationC::SetFeature(const DbFeatureRefC& feature) {
  GetImpl()->setFeature(valueOf(feature));
}
std::uint32_t DbRoadPathStationC::GetPathIndex() const { return GetImpl()->getPathIndex(); }
// The index is unsigned: a caller's -1 would arrive as 4294967295.
void DbRoadPathStationC::SetPathIndex(std::uint32_t index) { GetImpl()->setPathIndex(index); }
double DbRoadPathStationC::GetStartStation() const { return GetImpl()->getStartStation(); }
void DbRoadPathStationC::SetStartStation(double station) { GetImpl()->setStartStation(station); }
double DbRoadPathStationC::GetEndStation() const { return GetImpl()->getEndStation(); }
void DbRoadPathStationC::SetEndStation(double station) { GetImpl()->setEndStation(station); }

SURVEYJOB_FAMILY(RoadStationing)
SURVEYJOB_FAMILY(RoadStationEquation)
SURVEYJOB_FAMILY(RoadSuperElevation)
SURVEYJOB_FAMILY(RoadPathStation)

}  // namespace ODM
