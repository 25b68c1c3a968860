// A job in memory behind handles, as the tests of this folder use it.
#pragma once

#include <surveyjob/surveyjob.h>

#include "interface/interface.h"
#include "object_layer/error_of.h"
#include "support/memory_storage.h"

namespace surveyjob::test {

/// A connection with an open database.
struct Job {
  explicit Job(const char* name = "A") {
    connection.SelectStorageType(nullptr);
    connection.Connect("");
    database.UseConnection(&connection);
    database.Open(name, ODM::AS_Read_Write);
  }

  ODM::DbConnectionC connection;
  ODM::DbDatabaseC database;
};

/// The storages, with handles for everything.
struct Storages : MemoryStorages {
  Storages() { ODM::startInterface(); }
};

/// The object behind a handle, from which other handles can be made.
inline API::ImplObjectC* objectOf(const API::BaseC& handle) {
  return handle.API::BaseC::GetImpl();
}

}  // namespace surveyjob::test
