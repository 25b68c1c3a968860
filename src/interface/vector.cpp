/*
 * Forwards the calls on the public vector handle to the implementation object that GetImpl()
 * returns. Numbers, kinds and the bearing pass straight through, while the two point references
 * have another type on each side: they go out through copyIn and come in through valueOf. The
 * setters check no argument themselves and don't adjust related values, so any such rule has to be
 * kept by the implementation.
 */
#include <surveyjob/technical_point.h>
#include <surveyjob/vector.h>

#include "interface/templates.h"
#include "object_layer/survey/vector.h"

namespace ODM {

// The base starts with noObject, and hold then gives the handle a VectorC made from the id. The
// forwarders below rely on that object.
DbVectorC::DbVectorC(const wchar_t* vectorId) : ObjectHandleC(noObject) {
  hold<VectorC>(*this, vectorId);
}

// Passes on the implementation's own pointer without copying the text, so how long it stays valid
// depends on that object.
const wchar_t* DbVectorC::GetVectorId() const { return GetImpl()->getVectorId(); }
void DbVectorC::SetVectorId(const wchar_t* id) { GetImpl()->setVectorId(id); }
bool DbVectorC::HasBasePoint() const { return GetImpl()->hasBasePoint(); }
DbTechnicalPointRefC DbVectorC::GetBasePoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getBasePoint());
}
void DbVectorC::SetBasePoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setBasePoint(valueOf(point));
}
bool DbVectorC::HasEndPoint() const { return GetImpl()->hasEndPoint(); }
DbTechnicalPointRefC DbVectorC::GetEndPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getEndPoint());
}
void DbVectorC::SetEndPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setEndPoint(valueOf(point));
}
bool DbVectorC::HasHorizDistance() const { return GetImpl()->hasHorizDistance(); }
// A trailing return type is looked up in the scope of the class, so a type nested there needs no
// DbVectorC:: prefix.
auto DbVectorC::GetHorizDistMode() const -> HorizDistModeT { return GetImpl()->getHorizDistMode(); }
void DbVectorC::SetHorizDistMode(HorizDistModeT mode) { GetImpl()->setHorizDistMode(mode); }
double DbVectorC::GetHorizDistance() const { return GetImpl()->getHorizDistance(); }
void DbVectorC::SetHorizDistance(double distance) { GetImpl()->setHorizDistance(distance); }
auto DbVectorC::GetBearing() const -> BearingC { return GetImpl()->getBearing(); }
void DbVectorC::SetBearing(const BearingC& bearing) { GetImpl()->setBearing(bearing); }
auto DbVectorC::GetSlopeDefKind() const -> SlopeDefinitionKindT {
  return GetImpl()->getSlopeDefKind();
}
void DbVectorC::SetSlopeDefKind(SlopeDefinitionKindT kind) { GetImpl()->setSlopeDefKind(kind); }
// Percentage, H and V are float, unlike the distances and the angle: a double 0.1 passed to their
// setters is narrowed to about 0.1000000015 before it is forwarded.
float DbVectorC::GetPercentage() const { return GetImpl()->getPercentage(); }
void DbVectorC::SetPercentage(float percentage) { GetImpl()->setPercentage(percentage); }
float DbVectorC::GetH() const { return GetImpl()->getH(); }
void DbVectorC::SetH(float h) { GetImpl()->setH(h); }
float DbVectorC::GetV() const { return GetImpl()->getV(); }
void DbVectorC::SetV(float v) { GetImpl()->setV(v); }
double DbVectorC::GetHeightDiff() const { return GetImpl()->getHeightDiff(); }
void DbVectorC::SetHeightDiff(double difference) { GetImpl()->setHeightDiff(difference); }
double DbVectorC::GetSlopeAngle() const { return GetImpl()->getSlopeAngle(); }
void DbVectorC::SetSlopeAngle(double angle) { GetImpl()->setSlopeAngle(angle); }
double DbVectorC::GetTimeStamp() const { return GetImpl()->getTimeStamp(); }
void DbVectorC::SetTimeStamp(double time) { GetImpl()->setTimeStamp(time); }
bool DbVectorC::IsEqual(const DbVectorC& other, bool compareReferences) const {
  return GetImpl()->isEqual(valueOf(other), compareReferences);
}

SURVEYJOB_FAMILY(Vector)

}  // namespace ODM
