/*
 * Runs databases and connections against storages held in memory and compares the error numbers
 * that errorOf returns. A database becomes usable after selectStorageType and connect on a
 * connection, useConnection on the database, and open, in which useConnection may also come before
 * connect. The tests leave out, repeat or undo single steps and look at both ends: what the
 * database reports and how often the storage counts it as opened. The later ones assign one
 * database to another, which then follows the first one's job instead of having its own.
 */
#include <gtest/gtest.h>

#include "object_layer/core/connection.h"
#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "support/memory_storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Each test gets a new fixture, so no stored database carries over to the next one. As a member it
// also outlives the connections and databases that are local to a test body.
struct Databases : testing::Test {
  MemoryStorages storages;
};

}  // namespace

TEST_F(Databases, AConnectionServesOneDatabase) {
  d_DatabaseC database("mine");
  EXPECT_EQ(errorOf([&] { database.useConnection(nullptr); }), ERR_Invalid_Connection);
  EXPECT_EQ(errorOf([&] { database.open("A", AS_Read_Write); }), ERR_Not_Connected);
  // On the heap, so that the test can destroy the connection at its end while the database that
  // uses it lives on.
  auto connection = std::make_unique<ConnectionC>();
  database.useConnection(connection.get());
  // Even the database that already has this connection may not take it a second time, and having
  // it is not enough to open anything until the connection itself is connected.
  EXPECT_EQ(errorOf([&] { database.useConnection(connection.get()); }), ERR_Connection_In_Use);
  EXPECT_EQ(errorOf([&] { database.open("A", AS_Read_Write); }), ERR_Not_Connected);

  EXPECT_EQ(errorOf([&] { connection->connect(""); }), ERR_Storage_Not_Initialised);
  EXPECT_TRUE(connection->selectStorageType(""));
  EXPECT_FALSE(connection->selectStorageType("nobody's"));
  EXPECT_EQ(errorOf([&] { connection->connect(""); }), ERR_Storage_Not_Initialised);
  EXPECT_TRUE(connection->selectStorageType("Varok_Mosda4"));
  // The failure is used up by one connect. It leaves the connection unconnected but usable, so the
  // next connect on the same object succeeds.
  storages.failAt(": connect", ERR_Storage_Not_Found);
  EXPECT_EQ(errorOf([&] { connection->connect(""); }), ERR_Storage_Not_Found);
  EXPECT_FALSE(connection->isConnected());
  connection->connect("here");
  EXPECT_EQ(errorOf([&] { connection->connect(""); }), ERR_Already_Connected);
  EXPECT_STREQ(connection->getAddress(), "here");

  database.open("A", AS_Read_Write);
  EXPECT_STREQ(database.getDBName(), "A");
  EXPECT_EQ(connection->getSize("A"), 1u);
  // Disconnecting closes the database but does not take the connection away from it. That is why
  // connect and open are enough further down, without another useConnection.
  connection->disconnect();
  EXPECT_EQ(database.getDBName(), nullptr);
  EXPECT_EQ(database.getAccessStatus(), AccessStatusEnumT{AS_Not_Open});
  EXPECT_EQ(database.getConnection(), connection.get());
  EXPECT_EQ(errorOf([&] { database.close(); }), ERR_Not_Connected);

  connection->connect("");
  database.open("A", AS_Read_Write);
  ConnectionC another;
  database.useConnection(&another);  // closes it: the storage belongs to the first one
  EXPECT_EQ(database.getDBName(), nullptr);
  // The count in the storage shows that the change of connection really closed the database there,
  // and did not merely make the object forget its name.
  EXPECT_EQ(storages.database("A").opened, 0u);
  database.useConnection(connection.get());
  EXPECT_FALSE(another.isAlreadyUsedByDatabase());

  database.open("A", AS_Read_Write);
  // The connection may go first, even with a database open on it: the database is closed in the
  // storage and its pointer to the connection becomes null, so it does not dangle.
  connection = nullptr;
  EXPECT_EQ(database.getConnection(), nullptr);
  EXPECT_FALSE(database.getRegistryHandle().isOpen());
  EXPECT_EQ(storages.database("A").opened, 0u);
}

TEST_F(Databases, WithoutAStorageThereIsNothing) {
  d_DatabaseC database;
  ConnectionC connection;
  char name[] = "A";
  std::uint32_t version = 0;
  EXPECT_EQ(errorOf([&] { database.getSize(); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { database.lookup_object("JOB"); }), ERR_Not_Connected);
  // The order of checks shows here: a database reports the missing connection although the
  // argument is null as well, while the two calls with null pointers on the connection below
  // report the pointer first.
  EXPECT_EQ(errorOf([&] { database.createGPSMeasDataContainer(nullptr); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { database.flushOutWriteBuffersToFiles(); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { database.set_object_name({}, name); }), ERR_Not_Implemented);
  EXPECT_EQ(errorOf([&] { connection.getStorageVersion(version); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { connection.createDatabase(name); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { connection.isEmpty(name); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { connection.produceUniqueDatabaseName(nullptr); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { connection.copyCodelist(nullptr, name, name, name); }), ERR_Null_Pointer);
  EXPECT_EQ(connection.getAddress(), nullptr);
  // Unlike the calls above, this one needs no connection and raises nothing.
  connection.disconnect();

  d_DatabaseC::getOOLayerVersion(version);
  EXPECT_EQ(version, 67108867u);
}

TEST_F(Databases, AskTheirStorage) {
  MemoryJob job(storages);
  job.connection.createDatabase("B");
  // The job has opened A by itself. B is only created, which makes it known to the storage but
  // does not open it.
  EXPECT_TRUE(job.connection.isDatabaseOpen("A"));
  EXPECT_FALSE(job.connection.isDatabaseOpen("B"));
  EXPECT_EQ(job.connection.getSize("A"), 1u);
  EXPECT_EQ(job.connection.getSize("B"), 2u);
  EXPECT_EQ(job.connection.getSizeOfLocalCodelist("B"), 3u);
  EXPECT_STREQ(job.connection.getGlobalTrafoSetName(), "GLOBAL_TRAFO_SET");
  DatabaseInfoC info;
  ASSERT_TRUE(job.connection.getFirstDatabaseInfo(&info));
  EXPECT_STREQ(info.DatabaseName, "A");
  ASSERT_TRUE(job.connection.getNextDatabaseInfo(&info));
  EXPECT_STREQ(info.DatabaseName, "B");
  job.connection.removeDatabase("B");
  // The walk had already reached B, the last one, so there is nothing after it, with B removed as
  // well.
  EXPECT_FALSE(job.connection.getNextDatabaseInfo(&info));

  EXPECT_EQ(job.database.getSize(), 1u);
  EXPECT_EQ(job.database.getSizeOfTransformationSet({}), 4u);
  job.database.setSpecificParameter("SecurityLevel", L"HIGH");
  EXPECT_STREQ(job.database.getSpecificParameter("SecurityLevel"), L"HIGH");
  EXPECT_EQ(job.database.lookup_object("JOB").getObjectId(),
            d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), 4, 1));

  // The function pointer set by a temporary connection is still there after that connection is
  // gone. Setting it back to null keeps it from reaching tests that run later in the same process.
  auto* const satellites = SDI::VyxMdbInterface::getVyxMdbInterface();
  ConnectionC().activateStdMDBConnection();
  EXPECT_EQ(satellites->get_pfReadMdbPointRecord(), SDI::readPointRecFromMDB);
  satellites->set_pfReadMdbPointRecord(nullptr);
}

TEST_F(Databases, EmptyMeansAtMostOneFile) {
  MemoryJob job(storages);
  // A database that is open cannot be asked, so the counting below uses B, which this test never
  // opens.
  EXPECT_EQ(errorOf([&] { job.connection.isEmpty("A"); }), ERR_Database_Locked);
  for (const std::size_t files : {0, 1, 2, 3}) {
    storages.database("B").files.assign(files, "B.X01");
    EXPECT_EQ(job.connection.isEmpty("B"), files < 2);
  }
}

TEST_F(Databases, ASecondNameDependsOnTheFirst) {
  // The source must be destroyed before the target further down, which a plain local declared
  // first could not be.
  auto source = std::make_unique<MemoryJob>(storages, "A");
  MemoryJob target(storages, "B");
  // The target gives up its own job first: B is closed and its connection becomes free for use
  // again. From then on both names answer with A and the same registry handle.
  target.database = source->database;
  EXPECT_EQ(storages.database("B").opened, 0u);
  EXPECT_FALSE(target.connection.isAlreadyUsedByDatabase());
  EXPECT_STREQ(target.database.getDBName(), "A");
  EXPECT_EQ(target.database.getRegistryHandle(), source->database.getRegistryHandle());
  // The target only stands for the source, so this assigns the source to itself by a detour. It
  // must not close the job that both of them need.
  source->database = target.database;  // a name for itself
  EXPECT_STREQ(source->database.getDBName(), "A");

  d_TransactionC transaction;
  transaction.begin();
  createObject<NoteC>(&target.database);
  transaction.commit();
  EXPECT_EQ(storages.database("A").objects[34].size(), 1u);

  // Closing a second name only lets go of the job. The first name keeps it open, and the same
  // holds when a second name is destroyed, as the third one is below.
  target.database.close();
  EXPECT_EQ(target.database.getDBName(), nullptr);
  EXPECT_STREQ(source->database.getDBName(), "A");
  {
    d_DatabaseC third;
    third = source->database;
  }
  target.database = source->database;
  EXPECT_STREQ(source->database.getDBName(), "A");
  // With the first name gone, the second has no job left and says so with an error. It can then
  // start afresh on its own connection, which the assignment had released.
  source = nullptr;
  EXPECT_EQ(target.database.getDBName(), nullptr);
  EXPECT_EQ(errorOf([&] { target.database.getSize(); }), ERR_Not_Connected);
  target.database.useConnection(&target.connection);
  target.database.open("B", AS_Read_Write);
  EXPECT_STREQ(target.database.getDBName(), "B");
}

// It may be given before anything is open.
TEST_F(Databases, ASecondNameWaitsForTheFirstJob) {
  ConnectionC connection;
  connection.selectStorageType(nullptr);
  connection.connect("");
  d_DatabaseC database, second;
  database.useConnection(&connection);
  // Nothing is open at this point, so the B that the second name reports later cannot be a copy
  // taken now; it comes from the first name. The failed attempt to open A in between does no harm
  // to the tie.
  second = database;
  storages.failAt("A: openDatabase");
  EXPECT_EQ(errorOf([&] { database.open("A", AS_Read_Write); }), ERR_Corrupt_Data);
  database.open("B", AS_Read_Write);
  EXPECT_STREQ(second.getDBName(), "B");
}

// Names may be given in a row, or in a circle.
TEST_F(Databases, ASecondNameHasNoOtherOnesNames) {
  MemoryJob a(storages, "A"), b(storages, "B"), c(storages, "C");
  // First a stands for b's job B. When b then takes over c's job, B is closed, and a is not passed
  // on to C but ends up with nothing.
  a.database = b.database;
  b.database = c.database;
  EXPECT_EQ(a.database.getDBName(), nullptr);
  EXPECT_STREQ(b.database.getDBName(), "C");
  // Here c gives up its own job for a name that has none. That also takes C away from b, so the
  // circle leaves all three without a job.
  c.database = a.database;
  for (MemoryJob* const job : {&a, &b, &c}) {
    EXPECT_EQ(job->database.getDBName(), nullptr);
  }
}
