// Jobs for the benchmarks of objects below their handles.
#pragma once

#include "benchmarks/object_job.h"
#include "benchmarks/peer.h"
#include "object_layer/core/connection.h"
#include "object_layer/core/database.h"
#include "object_layer/core/transaction.h"
#include "storage_binding/start.h"

namespace surveyjob::benchmark {

/// A new job. Security level L"LOW" is the peer's "without syncing", L"MEDIUM" writes each commit.
class StoredJob {
public:
  StoredJob(const char* name, const wchar_t* securityLevel) {
    ODM::startStorageBinding();
    check(connection_.selectStorageType(nullptr), "there is no storage");
    connection_.connect(benchmarkDirectory().c_str());
    connection_.createDatabase(name);
    database.useConnection(&connection_);
    database.open(name, ODM::AS_Exclusive);
    database.setSpecificParameter("SecurityLevel", securityLevel);
  }

private:
  ODM::ConnectionC connection_;

public:
  ODM::d_DatabaseC database;
};

template <class Action>
void inTransaction(Action action) {
  ODM::d_TransactionC transaction;
  transaction.begin(false);
  action();
  transaction.commit();
}

}  // namespace surveyjob::benchmark
