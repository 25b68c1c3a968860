// The classes whose records differ from the structure that callers hold: what a record has in
// another form is filled in before a write (complete) and turned back after a read (resolve).
#pragma once

#include "storage_library/schema/status.h"

namespace surveyjob::storage {

Status completePoint(void* record);
Status resolvePoint(void* record);
Status completeCodeGroup(void* record);
Status resolveCodeGroup(void* record);
Status completeCodeDescriptor(void* record);
Status resolveCodeDescriptor(void* record);
Status completeAttributeDescriptor(void* record);
Status resolveAttributeDescriptor(void* record);
Status completeControlPointPair(void* record);
Status resolveControlPointPair(void* record);
Status completeTransformation(void* record);
Status resolveTransformation(void* record);
Status completeMapProjection(void* record);
Status resolveMapProjection(void* record);

}  // namespace surveyjob::storage
