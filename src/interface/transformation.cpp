/*
 * Passes calls on handles of transformations, of their parameters and of their filters to the
 * objects behind them. Each call first fetches the object with GetImpl, which raises when there is
 * none, and then converts between handles and object layer values. References to other
 * transformations come back as copies in new handles, so a changed one has to be set again;
 * parameters and control point pairs come back as the handles of the objects themselves. The
 * macros at the end make the template code and the destructors that other sources only see
 * declared.
 */
#include <surveyjob/control_point_pair.h>
#include <surveyjob/transformation.h>

#include "interface/parameters.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/transformation.h"

namespace ODM {

DbTransformationC::DbTransformationC(const wchar_t* name, double modificationTime,
                                     std::uint8_t status, const DbTransformationParamC* parameters)
    : ObjectHandleC(noObject) {
  // Null parameters are allowed and reach the object as null. A parameter handle without an object
  // raises before the transformation is made.
  hold<TransformationC>(*this, name, modificationTime, status, valueOrNull(parameters));
}

const wchar_t* DbTransformationC::GetName() const { return GetImpl()->getName(); }
void DbTransformationC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
double DbTransformationC::GetModificationTime() const { return GetImpl()->getModificationTime(); }
void DbTransformationC::SetModificationTime(double time) { GetImpl()->setModificationTime(time); }
std::uint8_t DbTransformationC::GetStatus() const {
  // Keeps the low 8 bits: a status of 0x103 would come out as 0x03.
  return static_cast<std::uint8_t>(GetImpl()->getStatus());
}
void DbTransformationC::ModifyStatus(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyStatus(set, clear);
}
TransformationKindT DbTransformationC::GetTransformationKind() const {
  return GetImpl()->getTransformationKind();
}
const DbTransformationParamC* DbTransformationC::GetTransformationParameters() const {
  // Null when the transformation has no parameters. Otherwise the handle belongs to the parameter
  // object, and its class depends on the kind of transformation.
  return ownHandle<DbTransformationParamC>(GetImpl()->getTransformationParameters());
}
void DbTransformationC::SetTransformationParameters(const DbTransformationParamC* parameters) {
  TransformationC& transformation = *GetImpl();
  // Null leaves the present parameters as they are, so this function can't remove them. The
  // transformation is fetched before the test, so a handle without one raises in either case.
  if (parameters) {
    transformation.setTransformationParameters(&valueOf(*parameters));
  }
}
const DbControlPointPairSetC* DbTransformationC::GetControlPointPairSet() const {
  // The object gives its set by reference, so there is a set even when it has no pairs.
  return ownHandle<DbControlPointPairSetC>(&GetImpl()->getControlPointPairSet());
}

// ---- Parameters

DbTransformationParamC::~DbTransformationParamC() = default;
TransformationKindT DbTransformationParamC::GetTransformationKind() const {
  return GetImpl()->getTransformationKind();
}
TransformationParamC* DbTransformationParamC::GetImpl() const {
  // The object is of a class for one kind of parameters; implOf finds it through the common base,
  // so this works for each kind.
  return implOf<TransformationParamC>(*this);
}
DbTransformationRefC DbHybrid3dTrfParamC::GetLocationTransformation() const {
  // A copy: assigning to the result leaves the parameters unchanged until
  // SetLocationTransformation is called.
  return copyIn<DbTransformationRefC>(GetImpl()->getLocationTransformation());
}
void DbHybrid3dTrfParamC::SetLocationTransformation(const DbTransformationRefC& transformation) {
  // A reference that points to nothing is passed on like others; only a handle without any
  // reference raises.
  GetImpl()->setLocationTransformation(valueOf(transformation));
}
DbTransformationRefC DbHybrid3dTrfParamC::GetHeightTransformation() const {
  return copyIn<DbTransformationRefC>(GetImpl()->getHeightTransformation());
}
void DbHybrid3dTrfParamC::SetHeightTransformation(const DbTransformationRefC& transformation) {
  GetImpl()->setHeightTransformation(valueOf(transformation));
}

// ---- Filters

DbTrfStatusFilterC::DbTrfStatusFilterC(std::uint8_t positiveMask, std::uint8_t negativeMask) {
  // The base has been made by its default constructor; the filter object is added here, with the
  // masks in the order positive, negative.
  hold<TrfStatusFilterC>(*this, positiveMask, negativeMask);
}
std::uint8_t DbTrfStatusFilterC::GetPositiveMask() const {
  return static_cast<std::uint8_t>(GetImpl()->getPositiveMask());
}
void DbTrfStatusFilterC::SetPositiveMask(std::uint8_t mask) { GetImpl()->setPositiveMask(mask); }
std::uint8_t DbTrfStatusFilterC::GetNegativeMask() const {
  return static_cast<std::uint8_t>(GetImpl()->getNegativeMask());
}
void DbTrfStatusFilterC::SetNegativeMask(std::uint8_t mask) { GetImpl()->setNegativeMask(mask); }

DbTrfKindFilterC::DbTrfKindFilterC() { hold<TrfKindFilterC>(*this); }
DbTrfKindFilterC::DbTrfKindFilterC(TransformationKindT kind, bool exclusion) {
  hold<TrfKindFilterC>(*this, kind, exclusion);
}
void DbTrfKindFilterC::AppendTransformationKind(TransformationKindT kind) {
  GetImpl()->appendTransformationKind(kind);
}
int DbTrfKindFilterC::GetCount() const { return static_cast<int>(GetImpl()->getCount()); }
TransformationKindT DbTrfKindFilterC::GetTransformationKindAt(int index) const {
  // A negative index becomes a very large one, -1 for example 4294967295, so to the object it lies
  // past the end and not before the start.
  return GetImpl()->getTransformationKindAt(static_cast<std::uint32_t>(index));
}
void DbTrfKindFilterC::ClearTrfKinds() { GetImpl()->clearTransformationKinds(); }
bool DbTrfKindFilterC::GetExclusionMode() const { return GetImpl()->getExclusionMode(); }
void DbTrfKindFilterC::SetExclusionMode(bool exclusion) { GetImpl()->setExclusionMode(exclusion); }

// Makes the code of the handle classes, from DbTransformationC and its reference to the filter
// list. A new kind of filter or parameters needs a line of its own here; without it the destructor
// and the template code of its handle have no definition, and the link fails.
SURVEYJOB_FAMILY(Transformation)
SURVEYJOB_FILTERS(Transformation)
SURVEYJOB_KIND(TrfStatusFilter)
SURVEYJOB_KIND(TrfKindFilter)
SURVEYJOB_PARAMETERS(UndefinedTrf)
SURVEYJOB_PARAMETERS(Helmert3dTrf)
SURVEYJOB_PARAMETERS(Helmert2dTrf)
SURVEYJOB_PARAMETERS(Affine2dTrf)
SURVEYJOB_PARAMETERS(Approx1dTrf)
SURVEYJOB_PARAMETERS(Hybrid3dTrf)
SURVEYJOB_PARAMETERS(AffineCol3dTrf)

}  // namespace ODM
