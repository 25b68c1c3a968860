#include "object_layer/survey/timed_stream.h"

#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

double timeOf(ZNTMeasurementC const& measurement) {
  return measurement.getZNTMeasData().getTimeStamp();
}

double timeOf(PointResultC const& result) {
  return result.getTimeStamp();
}

double timeOf(FreeCodeC const& code) {
  return code.getTimeStamp();
}

double timeOf(FeatureResultC const& result) {
  return result.getTimeStamp();
}

double timeOf(TechnicalPointC const& point) {
  return point.getTimeStamp();
}

double timeOf(FeatureC const& feature) {
  return feature.getCreationTime();
}

}  // namespace ODM
