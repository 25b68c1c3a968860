// A storage in memory, for tests of what stands above storages. It records its calls, fails where
// it is told to, and evaluates filters and orders that the test explains to it.
//
//   MemoryStorages storages;
//   MemoryJob job(storages, "A");          // a database, open for writing
//   storages.failAt("A: commitTransaction");
//   ...
//   EXPECT_EQ(storages.takeCalls(), Calls({"A: startTransaction (false)", ...}));
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "object_layer/core/connection.h"
#include "object_layer/core/database.h"
#include "object_layer/core/filter.h"
#include "object_layer/core/storage.h"

namespace surveyjob::test {

using Calls = std::vector<std::string>;

/// One database: images of the stored objects.
struct MemoryDatabase {
  using Objects = std::map<std::uint32_t, std::unique_ptr<ODM::d_ObjectC>>;  // by unique id

  std::recursive_mutex guard;
  std::map<ODM::DomainClassIDEnumT, Objects> objects;
  std::uint32_t lastId = 0;
  std::uint32_t opened = 0;  // times at present
  std::vector<std::string> files{"JOB.X01", "JOB.X02"};
};

/// All storages with their databases. It is their factory too, registered as the default one.
class MemoryStorages : public ODM::AbstractStorageFactoryI {
public:
  /// Whether the object passes; the filter is of the kind that the test is for.
  using FilterTest = std::function<bool(const ODM::AnyFilterC&, const ODM::d_ObjectC&)>;
  /// What objects are sorted by.
  using SortKey = std::function<std::vector<double>(const ODM::d_ObjectC&)>;

  MemoryStorages() {
    unregisterFactory();  // an earlier test may have left that of jobs on files
    registerFactory();
  }
  ~MemoryStorages() override { unregisterFactory(); }

  ODM::StorageI* createStorage() override;
  bool registerFactory() override;
  bool unregisterFactory() override;

  /// Calls that change something or can fail, each with the name of its database:
  /// "A: startTransaction (false)", "A: insert 2/7" (class and unique id), "A: read 2/7".
  Calls takeCalls();
  void recordCalls(bool flag) { records_ = flag; }
  /// The next call that begins so fails with the kind of error, once; 0 throws a
  /// std::runtime_error.
  void failAt(std::string call, std::uint32_t kind = ODM::ERR_Corrupt_Data);
  void forgetFailures() { failures_.clear(); }

  /// For filters that have no test of their own.
  void setFilterTest(ODM::FilterTypeEnumT kind, FilterTest test) { filterTests_[kind] = test; }
  /// Without a key objects are sorted by their unique ids. Equal ones always are.
  template <class T>
  void setSortKey(std::uint32_t criterion, SortKey key) {
    sortKeys_[{ODM::ClassTraits<T>::id, criterion}] = key;
  }
  /// Makes the containers of satellite measurements; null ones otherwise.
  std::function<ODM::GPSMeasDataContainerC*(const SDI::GPSMeasDataImplC*)> makeContainer;

  MemoryDatabase& database(const std::string& name);

private:
  friend class MemoryStorage;
  friend class MemoryExtent;

  void call(const std::string& text);

  std::mutex guard_;
  std::map<std::string, MemoryDatabase> databases_;
  bool records_ = true;
  Calls calls_;
  std::deque<std::pair<std::string, std::uint32_t>> failures_;
  std::map<ODM::FilterTypeEnumT, FilterTest> filterTests_;
  std::map<std::pair<ODM::DomainClassIDEnumT, std::uint32_t>, SortKey> sortKeys_;
};

/// A connection with an open database.
struct MemoryJob {
  explicit MemoryJob(MemoryStorages& storages, const char* name = "A",
                     ODM::AccessStatusEnumT access = ODM::AS_Read_Write);

  ODM::ConnectionC connection;
  ODM::d_DatabaseC database;
};

}  // namespace surveyjob::test
