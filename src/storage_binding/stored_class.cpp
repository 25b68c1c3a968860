#include "storage_binding/stored_class.h"

#include <algorithm>
#include <iterator>

namespace ODM {

// One for each file of a class.
extern const StoredClassT abstractPointClass;
extern const StoredClassT applicationClass;
extern const StoredClassT gpsReferenceStationClass;
extern const StoredClassT instrumentInfoClass;
extern const StoredClassT jobAttachmentClass;
extern const StoredClassT jobClass;
extern const StoredClassT technicalPointClass;

namespace {

constexpr const StoredClassT* classes[] = {
    &abstractPointClass, &applicationClass, &gpsReferenceStationClass, &instrumentInfoClass,
    &jobAttachmentClass, &jobClass,         &technicalPointClass,
};

}  // namespace

const StoredClassT* storedClass(DomainClassIDEnumT id) {
  const auto found =
      std::ranges::find_if(classes, [id](const StoredClassT* stored) { return stored->id == id; });
  return found != std::end(classes) ? *found : nullptr;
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
