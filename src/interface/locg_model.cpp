/*
 * Describes a model by name, two file names, kind and time of last change, all kept in the
 * LOCGModelC behind the handle. Only the constructor does more than forward.
 */
#include <surveyjob/locg_model.h>

#include "interface/templates.h"
#include "object_layer/catalogue/locg_model.h"

namespace ODM {

// The base starts with noObject because hold then supplies the LOCGModelC, built from all five
// arguments. No database is involved at this point.
DbLOCGModelC::DbLOCGModelC(const wchar_t* name, const char* fileName, const char* originalFileName,
                           LOCGModelKindT modelKind, double lastModified)
    : ObjectHandleC(noObject) {
  hold<LOCGModelC>(*this, name, fileName, originalFileName, modelKind, lastModified);
}

const wchar_t* DbLOCGModelC::GetName() const { return GetImpl()->getName(); }
void DbLOCGModelC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
const char* DbLOCGModelC::GetFileName() const { return GetImpl()->getFileName(); }
void DbLOCGModelC::SetFileName(const char* name) { GetImpl()->setFileName(name); }
// Kept apart from the file name: setting one through this handle does not pass anything to the
// other.
const char* DbLOCGModelC::GetOriginalFileName() const { return GetImpl()->getOriginalFileName(); }
void DbLOCGModelC::SetOriginalFileName(const char* name) { GetImpl()->setOriginalFileName(name); }
auto DbLOCGModelC::GetModelKind() const -> LOCGModelKindT { return GetImpl()->getModelKind(); }
void DbLOCGModelC::SetModelKind(LOCGModelKindT kind) { GetImpl()->setModelKind(kind); }
double DbLOCGModelC::GetLastModified() const { return GetImpl()->getLastModified(); }
void DbLOCGModelC::SetLastModified(double time) { GetImpl()->setLastModified(time); }

SURVEYJOB_FAMILY(LOCGModel)

}  // namespace ODM
