/*
 * Forwards the calls on the instrument setup handle to its implementation object. The setup data
 * and the references to points and instrument are converted in both directions, by copyIn for
 * results and by valueOf for arguments; the modification time passes as it is. Each setter touches
 * one property only.
 */
#include <surveyjob/instrument_info.h>
#include <surveyjob/technical_point.h>
#include <surveyjob/znt_instrument_setup.h>

#include "interface/templates.h"
#include "object_layer/survey/znt_instrument_setup.h"

namespace ODM {

SDI::ZNTSetupDataC DbZNTInstrumentSetupC::GetZNTSetupData() const {
  return copyIn<SDI::ZNTSetupDataC>(GetImpl()->getZNTSetupData());
}
void DbZNTInstrumentSetupC::SetZNTSetupData(const SDI::ZNTSetupDataC& data) {
  GetImpl()->setZNTSetupData(valueOf(data));
}
double DbZNTInstrumentSetupC::GetModificationTime() const {
  return GetImpl()->getModificationTime();
}
// The time is set by the caller alone: no other setter here calls this one, so a change of data or
// references doesn't update it at this level.
void DbZNTInstrumentSetupC::SetModificationTime(double time) {
  GetImpl()->setModificationTime(time);
}
DbTechnicalPointRefC DbZNTInstrumentSetupC::GetStationTechPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getStationTechPoint());
}
void DbZNTInstrumentSetupC::SetStationTechPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setStationTechPoint(valueOf(point));
}
// Station, source station and back side share one reference type, so the compiler won't notice
// when two of them are mixed up.
DbTechnicalPointRefC DbZNTInstrumentSetupC::GetSourceStationTechPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getSourceStationTechPoint());
}
void DbZNTInstrumentSetupC::SetSourceStationTechPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setSourceStationTechPoint(valueOf(point));
}
DbTechnicalPointRefC DbZNTInstrumentSetupC::GetBackSideTechPoint() const {
  return copyIn<DbTechnicalPointRefC>(GetImpl()->getBackSideTechPoint());
}
void DbZNTInstrumentSetupC::SetBackSideTechPoint(const DbTechnicalPointRefC& point) {
  GetImpl()->setBackSideTechPoint(valueOf(point));
}
DbInstrumentInfoRefC DbZNTInstrumentSetupC::GetInstrumentInfo() const {
  return copyIn<DbInstrumentInfoRefC>(GetImpl()->getInstrumentInfo());
}
void DbZNTInstrumentSetupC::SetInstrumentInfo(const DbInstrumentInfoRefC& info) {
  GetImpl()->setInstrumentInfo(valueOf(info));
}

SURVEYJOB_FAMILY(ZNTInstrumentSetup)

}  // namespace ODM
