// What an observer of a database is told.
#pragma once

#include <surveyjob/types.h>
#include <surveyjob/values.h>

namespace ODM {

class d_DatabaseC;
class d_ObjectC;

/// Owns nothing: what it points to is valid during the notification only.
class DatabaseEventC : public API::ImplObjectC {
public:
  DatabaseEventC() = default;
  DatabaseEventC(DatabaseEventTypes::EventKindT eventKind, std::uint32_t eventFlags,
                 d_DatabaseC* eventDatabase, DomainClassIDEnumT eventClassId,
                 std::uint32_t eventUniqueId, d_ObjectC* eventObject,
                 d_ObjectC* eventOriginalObject, const TransactionInfoC* info)
      : kind(eventKind),
        flags(eventFlags),
        database(eventDatabase),
        classId(eventClassId),
        uniqueId(eventUniqueId),
        object(eventObject),
        originalObject(eventOriginalObject),
        transactionInfo(info) {}
  API::BaseC* GetApiBase() const override;

  DatabaseEventTypes::EventKindT kind = 0;
  std::uint32_t flags = 0;
  d_DatabaseC* database = nullptr;
  DomainClassIDEnumT classId = 0;
  std::uint32_t uniqueId = 0;
  d_ObjectC* object = nullptr;          // created or modified
  d_ObjectC* originalObject = nullptr;  // as it was before, when an image was taken
  const TransactionInfoC* transactionInfo = nullptr;
};

}  // namespace ODM
