// Jobs for the benchmarks of objects: one through the exported handles, in a directory of its own.
#pragma once

#include <surveyjob/surveyjob.h>

#include <cstdio>
#include <cstdlib>

#include "benchmarks/peer.h"
#include "interface/interface.h"
#include "storage_binding/start.h"

namespace surveyjob::benchmark {

inline void check(bool isRight, const char* what) {
  if (!isRight) {
    std::fprintf(stderr, "objects: %s\n", what);
    std::exit(1);
  }
}

/// A new job. Security level L"LOW" is the peer's "without syncing", L"MEDIUM" writes each commit.
class HandleJob {
public:
  HandleJob(const char* name, const wchar_t* securityLevel) {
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
void inHandleTransaction(Action action) {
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
