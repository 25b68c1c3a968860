// The ways from an object of the survey to its generic results.
#include "object_layer/core/persistent.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

// All methods here work alike: requiredObject() turns the pointer into the owner, whose getter
// finds the result by its type name, and attach() takes what comes back.
void GenericResultAccessorC::attachApplSettings(ApplicationC* owner, const char* resultType) {
  attach(requiredObject(owner).getGenericSettings(resultType));
}

// An application has settings and results apart, hence two methods for the same owner.
void GenericResultAccessorC::attachApplResult(ApplicationC* owner, const char* resultType) {
  attach(requiredObject(owner).getGenericResult(resultType));
}

void GenericResultAccessorC::attachTechPointGenResult(TechnicalPointC* owner,
                                                      const char* resultType) {
  attach(requiredObject(owner).getGenericResult(resultType));
}

// Uses the getter that takes a type, as peekGenericPointResData() can't be asked for one.
void GenericResultAccessorC::attachPointResult(PointResultC* owner, const char* resultType) {
  attach(requiredObject(owner).getGenericPointResData(resultType));
}

void GenericResultAccessorC::attachZNTMeasResult(ZNTMeasurementC* owner, const char* resultType) {
  attach(requiredObject(owner).getMeasurementResult(resultType));
}

}  // namespace ODM
