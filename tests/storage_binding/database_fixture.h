// What tests of the storage begin with: an empty directory and databases on real files.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "object_layer/core/connection.h"
#include "object_layer/core/database.h"
#include "object_layer/core/transaction.h"
#include "storage_binding/start.h"
#include "support/process.h"

namespace surveyjob::test {

/// A connection to a directory, and a database on it.
struct OpenJob {
  explicit OpenJob(const std::string& directory, const char* name = nullptr,
                   ODM::AccessStatusEnumT access = ODM::AS_Read_Write) {
    connection.selectStorageType(nullptr);
    connection.connect(directory.c_str());
    database.useConnection(&connection);
    if (name) {
      database.open(name, access);
    }
  }

  ODM::ConnectionC connection;
  ODM::d_DatabaseC database;
};

class DatabaseTest : public testing::Test {
protected:
  DatabaseTest() { ODM::startStorageBinding(); }

  /// Makes a database and opens it.
  std::unique_ptr<OpenJob> newJob(const char* name = "JOB",
                                  ODM::AccessStatusEnumT access = ODM::AS_Read_Write) const {
    auto job = std::make_unique<OpenJob>(directory);
    job->connection.createDatabase(name);
    job->database.open(name, access);
    return job;
  }

  const std::string directory = ownDirectory();
};

/// Runs an action in a transaction of its own.
template <class Action>
void inTransaction(Action&& action) {
  ODM::d_TransactionC transaction;
  transaction.begin();
  action();
  transaction.commit();
}

}  // namespace surveyjob::test
