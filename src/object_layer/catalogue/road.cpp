/*
 * Fills road records from stored values and names the features they refer to. The constructors
 * copy their arguments into the fields as they come and call becomeStored with the id at the end.
 * The listParts methods hand the reference members to PartsC, while station numbers, indexes and
 * scope ids stay out of it.
 */
#include "object_layer/catalogue/road.h"

namespace ODM {

RoadStationingC::RoadStationingC(const ObjectIdC& id, const d_RefC<FeatureC>& centerline,
                                 const d_RefC<FeatureC>& polyline, std::uint32_t segmentNum,
                                 std::uint16_t stationScopeId, std::int32_t stationFrom,
                                 std::int32_t stationTo)
    : centerline_(centerline),
      polyline_(polyline),
      segmentNum_(segmentNum),
      stationScopeId_(stationScopeId),
      stationFrom_(stationFrom),
      stationTo_(stationTo) {
  // Runs after the initialisers, so the record is complete when it takes its id.
  becomeStored(id);
}

void RoadStationingC::listParts(PartsC& parts) {
  // Has to be kept in step with the class: a further d_RefC member that isn't added here would be
  // missed by whoever goes through the parts.
  parts.add(centerline_, polyline_);
}

RoadStationEquationC::RoadStationEquationC(const ObjectIdC& id, const d_RefC<FeatureC>& centerline,
                                           std::uint16_t stationScopeId, std::int32_t stationBack,
                                           std::int32_t stationAhead)
    : centerline_(centerline),
      stationScopeId_(stationScopeId),
      stationBack_(stationBack),
      stationAhead_(stationAhead) {
  becomeStored(id);
}

void RoadStationEquationC::listParts(PartsC& parts) {
  // The centreline is the only reference; the scope is a plain id and not a part.
  parts.add(centerline_);
}

RoadSuperElevationC::RoadSuperElevationC(const ObjectIdC& id, const d_RefC<FeatureC>& feature,
                                         double station, double superElevation, double shiftRight,
                                         double shiftHeight)
    : feature_(feature),
      station_(station),
      superElevation_(superElevation),
      shiftRight_(shiftRight),
      shiftHeight_(shiftHeight) {
  becomeStored(id);
}

void RoadSuperElevationC::listParts(PartsC& parts) {
  parts.add(feature_);
}

RoadPathStationC::RoadPathStationC(const ObjectIdC& id, const d_RefC<FeatureC>& feature,
                                   std::uint32_t pathIndex, double startStation, double endStation)
    : feature_(feature),
      pathIndex_(pathIndex),
      startStation_(startStation),
      endStation_(endStation) {
  becomeStored(id);
}

void RoadPathStationC::listParts(PartsC& parts) {
  // The path itself is no part: it is known only by its index beside the feature.
  parts.add(feature_);
}

}  // namespace ODM
