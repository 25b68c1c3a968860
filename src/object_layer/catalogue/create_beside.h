// Descriptors make their instances where they are themselves.
#pragma once

#include "object_layer/core/object.h"
#include "object_layer/core/raise.h"

namespace ODM {

/// A new object in the database of another one, or a transient one, which the caller owns, when
/// that has none. ERR_Database_Closed when the database is gone.
template <class T>
T* createBeside(const d_ObjectC& object, bool transientOnly) {
  const DatabaseRegistryHandleC& database = object.getObjectId().getDatabase();
  if (transientOnly || database.isNull()) {
    return new T;
  }
  if (!database.getDatabase()) {
    raise(ERR_Database_Closed);
  }
  return createObject<T>(database.getDatabase());
}

}  // namespace ODM
