// Records by their name.
#pragma once

#include "storage_library/records/stored_record.h"

/// Finds a code-list or coordinate-system record by its name, which is ended at the last byte of
/// its field in the structure. Only an equal search looks at more than one entry of a code list.
surveyjob::storage::Status KV7_FindByName(surveyjob::storage::Job& job, KV7_RECTYPE id,
                                          void* structure, KV7_COMPTYPE comparison,
                                          surveyjob::storage::StoredRecord& record);
/// The code descriptor with the same code id and intended use.
surveyjob::storage::Status KV7_FindCodeDescriptorByName(surveyjob::storage::Job& job,
                                                        KV7_CODE_DESCRIPTOR& descriptor,
                                                        surveyjob::storage::StoredRecord& record);
/// Whether a name key has the name part `text` (null: any) and the digit of the intended use
/// (0: any, if there is a text).
bool KV7_MatchNameKey(const char* text, std::uint8_t intendedUse, const char* key);

/// Whether a live coordinate has this point id and coordinate class: ok or notFound.
surveyjob::storage::Status KV7_FindPointById(surveyjob::storage::Job& job, const char* pointId,
                                             std::uint8_t coordinateClass);
