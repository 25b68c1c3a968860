/*
 * Gives TimedStreamC one name for the time of an object, whatever its type calls it. Its read
 * method picks the overload by the element type, so a further type of stream needs its own
 * overload here.
 */
#include "object_layer/survey/timed_stream.h"

#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

double timeOf(const ZNTMeasurementC& measurement) {
  return measurement.getZNTMeasData().getTimeStamp();
}

double timeOf(const PointResultC& result) {
  return result.getTimeStamp();
}

double timeOf(const FreeCodeC& code) {
  return code.getTimeStamp();
}

double timeOf(const FeatureResultC& result) {
  return result.getTimeStamp();
}

double timeOf(const TechnicalPointC& point) {
  return point.getTimeStamp();
}

// Features are placed by their creation time.
double timeOf(const FeatureC& feature) {
  return feature.getCreationTime();
}

}  // namespace ODM
