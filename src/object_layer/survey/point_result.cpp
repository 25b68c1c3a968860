/*
 * Builds point results from storage, copies them and lists the objects they refer to. The generic
 * data is held through data_, which is tied to the result that owns it, so it is handed over by
 * that member's own assignment.
 */
#include "object_layer/survey/point_result.h"

namespace ODM {

PointResultC::PointResultC(const ObjectIdC& id, const char* roleName, std::uint32_t sequenceNumber,
                           std::unique_ptr<GenericResultC> data, std::uint32_t flag,
                           const d_RefC<TechnicalPointC>& technicalPoint,
                           const d_RefC<ApplicationC>& application, double timeStamp)
    : roleName_(checkedText(roleName, MAX_ROLE_ID_SIZE)),
      sequenceNumber_(sequenceNumber),
      technicalPoint_(technicalPoint),
      application_(application),
      data_(*this, std::move(data)),
      flag_(flag),
      timeStamp_(timeStamp) {
  becomeStored(id);
}

PointResultC& PointResultC::operator=(const PointResultC& other) {
  if (this == &other) {
    return *this;
  }
  // Asked before data_ is replaced, so the data this result had until now decides, not the data it
  // takes over.
  if (data_.peek()) {
    mark_modified();
  }
  roleName_ = other.roleName_;
  sequenceNumber_ = other.sequenceNumber_;
  takeReference(technicalPoint_, other.technicalPoint_);
  takeReference(application_, other.application_);
  data_ = other.data_;
  flag_ = other.flag_;
  timeStamp_ = other.timeStamp_;
  return *this;
}

void PointResultC::listParts(PartsC& parts) {
  parts.add(technicalPoint_, application_, data_);
}

}  // namespace ODM
