/*
 * Passes calls on the public geoid model handle to the object-layer GeoidModelC behind it. The
 * constructor installs that object, and each getter and setter then reaches it through GetImpl(),
 * so no values are kept or checked at this level.
 */
#include <surveyjob/geoid_model.h>

#include "interface/templates.h"
#include "object_layer/catalogue/geoid_model.h"

namespace ODM {

DbGeoidModelC::DbGeoidModelC(const wchar_t* name, const char* fileName, CoordSystemKindT systemKind,
                             GeodeticDatumKindT datumKind, double lastModified)
    : ObjectHandleC(noObject) {
  // The base starts out with noObject, so this must run before any accessor: they all dereference
  // GetImpl() without testing it.
  hold<GeoidModelC>(*this, name, fileName, systemKind, datumKind, lastModified);
}

const wchar_t* DbGeoidModelC::GetName() const { return GetImpl()->getName(); }
void DbGeoidModelC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
// The file name is narrow text while the model name is wide, so the two cannot be interchanged.
const char* DbGeoidModelC::GetFileName() const { return GetImpl()->getFileName(); }
void DbGeoidModelC::SetFileName(const char* name) { GetImpl()->setFileName(name); }
auto DbGeoidModelC::GetSystemKind() const -> CoordSystemKindT { return GetImpl()->getSystemKind(); }
void DbGeoidModelC::SetSystemKind(CoordSystemKindT kind) { GetImpl()->setSystemKind(kind); }
auto DbGeoidModelC::GetDatumKind() const -> GeodeticDatumKindT { return GetImpl()->getDatumKind(); }
void DbGeoidModelC::SetDatumKind(GeodeticDatumKindT kind) { GetImpl()->setDatumKind(kind); }
double DbGeoidModelC::GetLastModified() const { return GetImpl()->getLastModified(); }
void DbGeoidModelC::SetLastModified(double time) { GetImpl()->setLastModified(time); }

SURVEYJOB_FAMILY(GeoidModel)

}  // namespace ODM
