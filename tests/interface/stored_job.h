// Jobs on real files behind handles: what was committed must be found again when they are opened
// once more, by this program or, after it was killed, by another.
#pragma once

#include <gtest/gtest.h>
#include <surveyjob/surveyjob.h>

#include <memory>
#include <string>

#include "interface/interface.h"
#include "object_layer/error_of.h"
#include "storage_binding/start.h"
#include "support/process.h"

namespace surveyjob::test {

enum class Make { no, yes };

/// A connection to a directory with an open job, which is made first if wanted.
struct StoredJob {
  explicit StoredJob(const std::string& directory, const char* name = "JOB", Make make = Make::no) {
    ODM::startStorageBinding();
    ODM::startInterface();
    connection.SelectStorageType(nullptr);
    connection.Connect(directory.c_str());
    if (make == Make::yes) {
      connection.CreateDatabase(name);
    }
    database.UseConnection(&connection);
    database.Open(name, ODM::AS_Read_Write);
  }

  ODM::DbConnectionC connection;
  ODM::DbDatabaseC database;
};

/// Runs an action in a transaction of its own.
template <class Action>
void commit(Action&& action) {
  ODM::DbTransactionC transaction;
  transaction.Begin();
  action();
  transaction.Commit();
}

/// A test with a directory of its own and one job open in it.
class StoredJobTest : public testing::Test {
protected:
  /// Closes the job and opens it again.
  void reopen() {
    job.reset();
    job = std::make_unique<StoredJob>(directory);
  }

  const std::string directory = ownDirectory();
  std::unique_ptr<StoredJob> job = std::make_unique<StoredJob>(directory, "JOB", Make::yes);
};

}  // namespace surveyjob::test
