// Connections, databases, transactions, events and dates.
#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "interface/job.h"
#include "object_layer/core/connection.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Googletest builds a new fixture for each test, so the storages are there before a body starts
// and outlast the jobs and connections it declares.
struct Frame : testing::Test {
  Storages storages;
};

}  // namespace

TEST_F(Frame, ConnectionsListTheirDatabases) {
  EXPECT_STREQ(DbConnectionC::c_szKV7STORAGE_FACTORY_NAME, "Varok_Mosda4");
  DbConnectionC connection;
  EXPECT_EQ(errorOf([&] { connection.Connect(""); }), ERR_Storage_Not_Initialised);
  EXPECT_FALSE(connection.SelectStorageType("nobody's"));
  EXPECT_TRUE(connection.SelectStorageType(""));
  DbDatabaseInfoC info;
  EXPECT_EQ(errorOf([&] { connection.GetFirstDatabaseInfo(info, true); }), ERR_Not_Connected);
  connection.Connect("here");
  // With false the listing finds nothing here, with true it finds Default, so the second argument
  // decides whether this database shows up.
  EXPECT_FALSE(connection.GetFirstDatabaseInfo(info, false));
  EXPECT_TRUE(connection.GetFirstDatabaseInfo(info, true));
  EXPECT_STREQ(info.GetDatabaseName(), "Default");
  EXPECT_FALSE(connection.GetNextDatabaseInfo(info));
  // The info still names the database found above. That A is then listed alone proves Default is
  // gone.
  connection.RemoveDatabase(info);
  connection.CreateDatabase("A");
  EXPECT_TRUE(connection.GetFirstDatabaseInfo(info, true));
  EXPECT_STREQ(info.GetDatabaseName(), "A");
  EXPECT_FALSE(connection.GetNextDatabaseInfo(info));

  // Copying itself succeeds; the error comes with the first call that needs a storage.
  const DbConnectionC copy(connection);  // has no storage to share
  EXPECT_EQ(errorOf([&] { copy.IsConnected(); }), ERR_Null_Pointer);
}

TEST_F(Frame, InformationCutsTextsAndKeepsItsMark) {
  DbDatabaseInfoC info;
  info.SetDatabaseName(std::string(70, 'n').c_str());
  info.SetJobName(std::wstring(40, L'j').c_str());
  info.SetCreator(nullptr);
  info.SetDescription(std::wstring(70, L'd').c_str());
  EXPECT_EQ(info.GetDatabaseName(), std::string(64, 'n'));
  EXPECT_EQ(info.GetJobName(), std::wstring(32, L'j'));
  EXPECT_STREQ(info.GetCreator(), L"");
  EXPECT_EQ(info.GetDescription(), std::wstring(64, L'd'));
  info.SetKind(1);
  info.SetSubKind(2);
  info.SetMaxAccessStatus(AS_Exclusive);
  info.SetVersionFailureFlag(true);
  info.SetRS232Flag();
  // The constructor copies the texts but not the RS232 mark. The assignment below leaves the
  // target's own mark alone, so info still has it although copy has none.
  DbDatabaseInfoC copy(info);
  EXPECT_EQ(copy.GetJobName(), std::wstring(32, L'j'));
  EXPECT_FALSE(copy.IsRS232());
  info = copy;
  info.Clear();
  EXPECT_STREQ(info.GetDatabaseName(), "");
  EXPECT_FALSE(info.GetVersionFailureFlag());
  // Clear empties the name and the version flag but not these numbers: kind 1 and subkind 2 leave
  // 3 for the access status.
  EXPECT_EQ(info.GetKind() + info.GetSubKind() + info.GetMaxAccessStatus(), 6u);
  EXPECT_TRUE(info.IsRS232());

  Job job("A");
  DbDatabaseC marked;
  DbConnectionC connection;
  connection.SelectStorageType(nullptr);
  connection.Connect("");
  // The connection must be set before Open: once a database is open, as job's is below, another
  // one is refused.
  marked.UseConnection(&connection);
  info.SetDatabaseName("B");
  // The mark passes from the info to the database opened with it.
  marked.Open(info, AS_Read_Only);
  EXPECT_STREQ(marked.GetDBName(), "B");
  EXPECT_TRUE(marked.IsRS232());
  EXPECT_FALSE(job.database.IsRS232());
  EXPECT_EQ(errorOf([&] { job.database.UseConnection(&connection); }), ERR_Connection_In_Use);
}

TEST_F(Frame, ATaskHasOneTransaction) {
  Job job;
  DbTransactionC first, second;
  EXPECT_EQ(errorOf([&] { first.Commit(); }), ERR_No_Transaction);
  EXPECT_EQ(errorOf([&] { DbApplicationC::CreateApplication(&job.database); }), ERR_No_Transaction);
  first.Begin();
  EXPECT_EQ(errorOf([&] { first.Begin(); }), ERR_Transaction_Active);
  EXPECT_EQ(errorOf([&] { second.Begin(); }), ERR_Transaction_Active);
  EXPECT_EQ(objectOf(*DbTransactionC::Current()), objectOf(first));
  DbApplicationC::CreateApplication(&job.database);
  // Checkpoint keeps what was done so far and leaves the transaction active. Abort then drops only
  // the second application, so one remains.
  first.Checkpoint();
  EXPECT_TRUE(first.Is_active());
  DbApplicationC::CreateApplication(&job.database);
  first.Abort();
  EXPECT_FALSE(first.Is_active());
  EXPECT_EQ(DbApplicationExtentC(&job.database).Cardinality(), 1u);

  second.Begin(true, true);
  EXPECT_TRUE(second.GetAllowDirtyReadOnly());
  DbApplicationC::CreateApplication(&job.database);
  // The object could be created; only Commit refuses it. The failed Commit also ends the
  // transaction.
  EXPECT_EQ(errorOf([&] { second.Commit(); }), ERR_Transaction_Read_Only);
  EXPECT_FALSE(second.Is_active());
}

TEST_F(Frame, ObserversReadWhatACommitHasChanged) {
  struct Observer : DatabaseObserverI {
    void notify(const DatabaseEventC* event) override {
      const DbDatabaseEventC received(event);
      events.push_back(received);
      database = received.GetDatabase();
      // Gives -1 for a null object as well as for one of another class, since dynamic_cast of null
      // is null. So -1 in a pair means there is no such application.
      const auto version = [](DbObjectC* object) {
        const auto* const application = dynamic_cast<DbApplicationC*>(object);
        return application ? static_cast<int>(application->GetVersion()) : -1;
      };
      versions.push_back({version(received.GetObjectA()), version(received.GetOriginalObject())});
      // Not every event need carry this, so counts holds the last one received.
      if (const TransactionInfoC* const info = received.GetTransactionInfo()) {
        counts = *info;
      }
      // The exception leaves notify on every call, yet the commit finishes and the later events
      // still arrive.
      throw 1;  // nobody minds
    }
    std::vector<DbDatabaseEventC> events;
    std::vector<std::pair<int, int>> versions;
    TransactionInfoC counts;
    DbDatabaseC* database = nullptr;
  } observer;
  // Held by pointer so that the job can be destroyed while the observer, declared earlier, is
  // still alive to hear of it.
  auto job = std::make_unique<Job>();
  DbTransactionC transaction;
  transaction.Begin();
  const DbApplicationRefC changed = DbApplicationC::CreateApplication(&job->database);
  changed->SetVersion(1);
  DbApplicationRefC deleted = DbApplicationC::CreateApplication(&job->database);
  deleted->SetVersion(2);
  // Committed before the observer is registered, so the next commit has one object to change and
  // one to delete, not just new ones.
  transaction.Commit();

  EXPECT_TRUE(job->database.RegisterObserver(&observer));
  EXPECT_FALSE(job->database.RegisterObserver(&observer));
  DatabaseObserverI* registered = nullptr;
  EXPECT_TRUE(job->database.RetrieveObserver(0, &registered));
  EXPECT_EQ(registered, &observer);
  transaction.Begin();
  changed->SetVersion(3);
  deleted.DeleteObject();
  DbApplicationC::CreateApplication(&job->database)->SetVersion(4);
  transaction.Commit();

  ASSERT_EQ(observer.events.size(), 3u);
  EXPECT_EQ(objectOf(*observer.database), objectOf(job->database));
  // Events come as created, changed, deleted, not in the order of the calls. Each pair is the
  // version now and the one before: {4, -1} is new, {3, 1} went from 1 to 3, {-1, 2} is deleted.
  EXPECT_EQ(observer.versions, (std::vector<std::pair<int, int>>{{4, -1}, {3, 1}, {-1, 2}}));
  EXPECT_EQ(observer.counts.created, 1u);
  EXPECT_EQ(observer.counts.total, 3u);
  const std::uint32_t flags[] = {DbDatabaseEventC::EF_First, 0, DbDatabaseEventC::EF_Last};
  for (std::uint32_t i = 0; i < 3; ++i) {
    EXPECT_EQ(observer.events[i].GetEventKind(), i + 1);
    EXPECT_EQ(observer.events[i].GetEventFlags(), flags[i]);
    EXPECT_EQ(observer.events[i].GetClassId(), 3u);
    EXPECT_NE(observer.events[i].GetUniqueId(), 0u);
  }
  // The observer was never unregistered, so destroying the database calls it a fourth time.
  job = nullptr;
  ASSERT_EQ(observer.events.size(), 4u);
  EXPECT_EQ(observer.events[3].GetEventKind(), DbDatabaseEventC::EK_Database_Destroyed);
}

TEST_F(Frame, WhatLivesOutlastsACleanUp) {
  EXPECT_EQ(OOMosdaC::getVersion(), 67108867u);
  Job job;
  DbTransactionC transaction;
  transaction.Begin();
  const DbApplicationRefC reference = DbApplicationC::CreateApplication(&job.database);
  transaction.Commit();
  // Made before the clean-up and destroyed only after the new init, so its destructor has to cope
  // with both.
  auto gone = std::make_unique<DbDatabaseC>("gone");

  OOMosdaC::cleanUp();
  DbConnectionC connection;
  EXPECT_FALSE(connection.SelectStorageType(nullptr));
  // The lambda captures nothing, so it reaches the fixture's storages through a static pointer.
  static MemoryStorages* starts;
  starts = &storages;
  setStorageStarter([] { starts->registerFactory(); });
  OOMosdaC::init();
  // Taken back at once, because starts would dangle after this test and a later init would call
  // the starter.
  setStorageStarter(nullptr);
  EXPECT_TRUE(connection.SelectStorageType(nullptr));

  gone = nullptr;
  transaction.Begin();
  reference->SetVersion(2);
  transaction.Commit();
}

TEST(Dates, AreReadAndWritten) {
  // Day 0 is 17 November 1858, and weekdays run from Monday as 1. 51543.99999 is 0.864 seconds
  // before midnight, so 23:59:59.136 gives 14 hundredths. 2100 has no leap day, so 1 March is 59
  // days after 1 January.
  const struct {
    double mjd;
    int year, month, day, hour, minute, second, hundredths, weekday;
  } rows[] = {
      {51544.0, 2000, 1, 1, 0, 0, 0, 0, 6},        {51544.5, 2000, 1, 1, 12, 0, 0, 0, 6},
      {57484.75, 2016, 4, 6, 18, 0, 0, 0, 3},      {15020.0, 1900, 1, 1, 0, 0, 0, 0, 1},
      {1.0, 1858, 11, 18, 0, 0, 0, 0, 4},          {51543.99999, 1999, 12, 31, 23, 59, 59, 14, 5},
      {51543.99999999, 2000, 1, 1, 0, 0, 0, 0, 6},  // rounded into the next day
      {88128.0, 2100, 3, 1, 0, 0, 0, 0, 1}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.mjd);
    DbYmdhmsC date(row.mjd);
    EXPECT_EQ((std::vector<int>{date.year, date.month, date.day, date.hour, date.minute,
                                date.second, date.hundredths, date.weekday}),
              (std::vector<int>{row.year, row.month, row.day, row.hour, row.minute, row.second,
                                row.hundredths, row.weekday}));
    // A wrong weekday shows that the way back ignores it, and serves below to tell whether an
    // assignment wrote anything.
    date.weekday = 99;
    // Rounding to hundredths costs up to 0.005 seconds; 0.006 leaves room for floating point, and
    // 86400 turns seconds into days.
    EXPECT_NEAR(DbModjulC(date).modifiedJulianDate, row.mjd, 0.006 / 86400);
    // Zero, negative, NaN and huge values leave the date as it was, including the 99.
    for (const double none : {0.0, -1.0, std::nan(""), 1e300}) {
      date = none;
      EXPECT_EQ(date.year, row.year);
      EXPECT_EQ(date.weekday, 99);
    }
    date = DbModjulC(row.mjd);
    EXPECT_EQ(date.weekday, row.weekday);
  }
  // A new date has no earlier value to keep, so its month stays 0.
  EXPECT_EQ(DbYmdhmsC(DbModjulC(-1)).month, 0);
}
