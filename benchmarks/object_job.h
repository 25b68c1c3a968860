// Jobs for the benchmarks of objects, with their handles and below them.
#pragma once

#include <surveyjob/surveyjob.h>

#include "benchmarks/peer.h"
#include "interface/interface.h"
#include "storage_binding/start.h"

namespace surveyjob::benchmark {

/// A new job. Security level L"LOW" is the peer's "without syncing", L"MEDIUM" writes each commit.
class ObjectJob {
public:
  ObjectJob(const char* name, const wchar_t* securityLevel) {
    ODM::startStorageBinding();
    ODM::startInterface();
    check(connection_.SelectStorageType(nullptr), "there is no storage");
    connection_.Connect(benchmarkDirectory().c_str());
    connection_.CreateDatabase(name);
    database.UseConnection(&connection_);
    database.Open(name, ODM::AS_Exclusive);
    database.SetSpecificParameter("SecurityLevel", securityLevel);
  }

private:
  ODM::DbConnectionC connection_;

public:
  ODM::DbDatabaseC database;
};

template <class Action>
void inTransaction(Action action) {
  ODM::DbTransactionC transaction;
  transaction.Begin();
  action();
  transaction.Commit();
}

/// The sum of all values that the codes of a feature have.
inline double sumOfValues(const ODM::DbFeatureC& feature) {
  double sum = 0;
  ODM::DbCodeInstanceIteratorC codes;
  feature.GetCodeInstanceSet()->SetupIterator(nullptr, codes);
  for (ODM::DbCodeInstanceRefC code; codes.Next(code);) {
    ODM::DbCodeAttributeInstanceIteratorC values;
    code->GetCodeAttributeInstanceSet()->SetupIterator(nullptr, values);
    for (ODM::DbCodeAttributeInstanceRefC value; values.Next(value);) {
      sum += value->GetAttributeValue().GetDoubleVal();
    }
  }
  return sum;
}

}  // namespace surveyjob::benchmark
