/*
 * Passes calls on the handle of a transformation set to the object behind it, which GetImpl finds
 * or else raises. Plain values go through unchanged, apart from the status, which is narrowed to a
 * byte. The links to an ellipsoid, models, a projection and transformations are references: a
 * getter copies one into a new handle, and a setter takes the reference out of the handle it is
 * given. Reading a link, changing the handle and setting it again are therefore three separate
 * steps. The last line makes the template code for the family.
 */
#include <surveyjob/ellipsoid.h>
#include <surveyjob/geoid_model.h>
#include <surveyjob/locg_model.h>
#include <surveyjob/projection.h>
#include <surveyjob/transformation.h>
#include <surveyjob/transformation_set.h>

#include "interface/templates.h"
#include "object_layer/catalogue/transformation_set.h"

namespace ODM {

DbTransformationSetC::DbTransformationSetC(KindT kind, const wchar_t* name, std::uint8_t status,
                                           GeodeticDatumKindT targetDatum, double modificationTime,
                                           ResidualDistributionKindT residualDistributionKind)
    : ObjectHandleC(noObject) {
  // Sets only the plain values. The links to other objects aren't among the arguments and have to
  // be set afterwards, each with its own function.
  hold<TransformationSetC>(*this, kind, name, status, targetDatum, modificationTime,
                           residualDistributionKind);
}

auto DbTransformationSetC::GetKind() const -> KindT { return GetImpl()->getKind(); }
void DbTransformationSetC::SetKind(KindT kind) { GetImpl()->setKind(kind); }
// The pointer comes straight from the object; no copy of the text is made here.
const wchar_t* DbTransformationSetC::GetName() const { return GetImpl()->getName(); }
void DbTransformationSetC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
double DbTransformationSetC::GetModificationTime() const {
  return GetImpl()->getModificationTime();
}
void DbTransformationSetC::SetModificationTime(double time) {
  GetImpl()->setModificationTime(time);
}
std::uint8_t DbTransformationSetC::GetStatus() const {
  // Only the low 8 bits are kept, so 0x1FF would come out as 0xFF.
  return static_cast<std::uint8_t>(GetImpl()->getStatus());
}
void DbTransformationSetC::ModifyStatus(std::uint8_t set, std::uint8_t clear) {
  // Both masks go on in one call, so the object decides what happens to a bit that is in both.
  GetImpl()->modifyStatus(set, clear);
}
auto DbTransformationSetC::GetTargetDatum() const -> GeodeticDatumKindT {
  return GetImpl()->getTargetDatum();
}
void DbTransformationSetC::SetTargetDatum(GeodeticDatumKindT datum) {
  GetImpl()->setTargetDatum(datum);
}
auto DbTransformationSetC::GetResidualDistributionKind() const -> ResidualDistributionKindT {
  return GetImpl()->getResidualDistributionKind();
}
void DbTransformationSetC::SetResidualDistributionKind(ResidualDistributionKindT kind) {
  GetImpl()->setResidualDistributionKind(kind);
}
DbEllipsoidRefC DbTransformationSetC::GetReferenceEllipsoid() const {
  // The new handle has its own copy of the reference, not of the ellipsoid. Both references lead
  // to the same ellipsoid, but assigning to the handle doesn't change the set.
  return copyIn<DbEllipsoidRefC>(GetImpl()->getReferenceEllipsoid());
}
void DbTransformationSetC::SetReferenceEllipsoid(const DbEllipsoidRefC& ellipsoid) {
  // Raises for a handle that holds no ellipsoid reference, before the set is touched.
  GetImpl()->setReferenceEllipsoid(valueOf(ellipsoid));
}
DbGeoidModelRefC DbTransformationSetC::GetGeoidModel() const {
  return copyIn<DbGeoidModelRefC>(GetImpl()->getGeoidModel());
}
void DbTransformationSetC::SetGeoidModel(const DbGeoidModelRefC& model) {
  GetImpl()->setGeoidModel(valueOf(model));
}
DbLOCGModelRefC DbTransformationSetC::GetLOCGModel() const {
  return copyIn<DbLOCGModelRefC>(GetImpl()->getLOCGModel());
}
void DbTransformationSetC::SetLOCGModel(const DbLOCGModelRefC& model) {
  GetImpl()->setLOCGModel(valueOf(model));
}
DbProjectionRefC DbTransformationSetC::GetProjection() const {
  return copyIn<DbProjectionRefC>(GetImpl()->getProjection());
}
void DbTransformationSetC::SetProjection(const DbProjectionRefC& projection) {
  GetImpl()->setProjection(valueOf(projection));
}
DbTransformationRefC DbTransformationSetC::GetDatumTransformation() const {
  // This link and the two below have the same type, so the compiler can't notice when one is
  // passed where another is meant.
  return copyIn<DbTransformationRefC>(GetImpl()->getDatumTransformation());
}
void DbTransformationSetC::SetDatumTransformation(const DbTransformationRefC& transformation) {
  GetImpl()->setDatumTransformation(valueOf(transformation));
}
DbTransformationRefC DbTransformationSetC::GetProjectedTransformation() const {
  return copyIn<DbTransformationRefC>(GetImpl()->getProjectedTransformation());
}
void DbTransformationSetC::SetProjectedTransformation(const DbTransformationRefC& transformation) {
  GetImpl()->setProjectedTransformation(valueOf(transformation));
}
DbTransformationRefC DbTransformationSetC::GetLocalTransformation() const {
  return copyIn<DbTransformationRefC>(GetImpl()->getLocalTransformation());
}
void DbTransformationSetC::SetLocalTransformation(const DbTransformationRefC& transformation) {
  GetImpl()->setLocalTransformation(valueOf(transformation));
}

// Makes the object, reference, iterator, sort criterion and extent handles of this class. There is
// no line for filters, so this source makes no filter or filter list handles for sets.
SURVEYJOB_FAMILY(TransformationSet)

}  // namespace ODM
