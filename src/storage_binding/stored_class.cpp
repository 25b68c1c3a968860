#include "storage_binding/stored_class.h"

#include <algorithm>
#include <iterator>

namespace ODM {

// One for each file of a class.
extern const StoredClassT abstractPointClass;
extern const StoredClassT applicationClass;
extern const StoredClassT codeAttributeDescriptorClass;
extern const StoredClassT codeAttributeInstanceClass;
extern const StoredClassT codeDescriptorClass;
extern const StoredClassT codeGroupClass;
extern const StoredClassT codeInstanceClass;
extern const StoredClassT controlPointPairClass;
extern const StoredClassT ellipsoidClass;
extern const StoredClassT featureClass;
extern const StoredClassT featureRelationClass;
extern const StoredClassT featureResultClass;
extern const StoredClassT freeCodeClass;
extern const StoredClassT geoidModelClass;
extern const StoredClassT gpsReferenceStationClass;
extern const StoredClassT instrumentInfoClass;
extern const StoredClassT jobAttachmentClass;
extern const StoredClassT jobClass;
extern const StoredClassT locgModelClass;
extern const StoredClassT pointResultClass;
extern const StoredClassT projectionClass;
extern const StoredClassT roadPathStationClass;
extern const StoredClassT roadStationEquationClass;
extern const StoredClassT roadStationingClass;
extern const StoredClassT roadSuperElevationClass;
extern const StoredClassT technicalPointClass;
extern const StoredClassT transformationClass;
extern const StoredClassT transformationSetClass;
extern const StoredClassT vectorClass;
extern const StoredClassT zntCalibrationClass;
extern const StoredClassT zntCorrectionClass;
extern const StoredClassT zntInstrumentSetupClass;
extern const StoredClassT zntMeasurementClass;

namespace {

// By class id, from 1 on.
constexpr const StoredClassT* classes[] = {&abstractPointClass,
                                           &technicalPointClass,
                                           &applicationClass,
                                           &jobClass,
                                           &pointResultClass,
                                           &vectorClass,
                                           &zntMeasurementClass,
                                           &instrumentInfoClass,
                                           &zntInstrumentSetupClass,
                                           &zntCalibrationClass,
                                           &zntCorrectionClass,
                                           &ellipsoidClass,
                                           &geoidModelClass,
                                           &locgModelClass,
                                           &controlPointPairClass,
                                           &transformationClass,
                                           &transformationSetClass,
                                           &projectionClass,
                                           &featureClass,
                                           &featureRelationClass,
                                           &featureResultClass,
                                           &roadStationingClass,
                                           &roadStationEquationClass,
                                           &roadSuperElevationClass,
                                           &roadPathStationClass,
                                           &codeGroupClass,
                                           &codeDescriptorClass,
                                           &codeInstanceClass,
                                           &codeAttributeDescriptorClass,
                                           &codeAttributeInstanceClass,
                                           &freeCodeClass,
                                           &gpsReferenceStationClass,
                                           &jobAttachmentClass};
static_assert(std::size(classes) == numberOfClasses);

}  // namespace

const StoredClassT* storedClass(DomainClassIDEnumT id) {
  return id >= 1 && id <= numberOfClasses ? classes[id - 1] : nullptr;
}

bool KeyOrderT::isSameKey(const RecordC& record, const RecordC& other) const {
  if (isByNumber()) {
    return record.number() == other.number();
  }
  return std::ranges::all_of(fields, [&](const KeyFieldT* field) {
    return !field || field->isSame(record.data(), other.data());
  });
}

}  // namespace ODM
