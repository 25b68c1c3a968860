// Connecting to a directory, opening and closing databases there.
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include "object_layer/catalogue/job.h"
#include "object_layer/core/extent.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/application.h"
#include "platform/file.h"
#include "platform/shared.h"
#include "storage_binding/database_fixture.h"
#include "support/disk.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Adds a way to try an opening from a second connection to the same directory, beside whatever the
// test itself holds open.
struct DatabasesTest : DatabaseTest {
  // Returns 0 when the database could be opened. The job is local, so a successful try closes
  // again on return and leaves no lock for the next one.
  std::uint32_t errorOfOpening(const char* name, AccessStatusEnumT access = AS_Read_Write) const {
    OpenJob job(directory);
    return errorOf([&] { job.database.open(name, access); });
  }
};

// Makes a database from another process, so that the storage in the test's own process has not
// seen it come. The arguments are the directory and the name; the temporary connection is gone at
// the end of its statement.
const ChildProgram maker("make a database", [](ChildContext& context) {
  startStorageBinding();
  OpenJob(context.arguments[0]).connection.createDatabase(context.arguments[1].c_str());
  return 0;
});

}  // namespace

TEST_F(DatabasesTest, StandInTheDirectoryOfTheirConnection) {
  ConnectionC connection;
  connection.selectStorageType(nullptr);
  // The first two are not absolute, and the last one has 241 characters with its slash.
  for (const std::string& address :
       {std::string("x"), std::string("relative"), '/' + std::string(240, 'a')}) {
    EXPECT_EQ(errorOf([&] { connection.connect(address.c_str()); }), ERR_Invalid_Address)
        << address;
  }
  // The refused addresses have left the connection unconnected.
  EXPECT_EQ(errorOf([&] { connection.createDatabase("JOB"); }), ERR_Not_Connected);
  // Doubled slashes at the end become one, as the address shows, so file names can be appended to
  // it directly.
  connection.connect((directory + "a//").c_str());
  EXPECT_EQ(connection.getAddress(), directory + "a/");
  EXPECT_EQ(errorOf([&] { connection.connect(directory.c_str()); }), ERR_Already_Connected);
  connection.createDatabase("JOB");
  EXPECT_EQ(errorOf([&] { connection.createDatabase("JOB"); }), ERR_Database_Exists);
  EXPECT_TRUE(surveyjob::platform::fileExists(directory + "a/JOB.XCF"));

  // Names that lead elsewhere, and too long ones.
  for (const std::string& name : {std::string(), std::string(".."), std::string("../JOB"),
                                  std::string("a\nb"), std::string(97, 'a')}) {
    EXPECT_EQ(errorOf([&] { connection.createDatabase(name.c_str()); }), ERR_Invalid_Database_Name)
        << name;
    EXPECT_EQ(errorOf([&] { connection.removeDatabase(name.c_str()); }), ERR_Invalid_Database_Name)
        << name;
  }
  // There are two limits: 97 characters are no valid name at all, while 65 pass as a name but
  // can't be stored. For removal such a name is just one that isn't found.
  const std::string longName(65, 'a');
  EXPECT_EQ(errorOf([&] { connection.createDatabase(longName.c_str()); }), ERR_Corrupt_Data);
  EXPECT_EQ(errorOf([&] { connection.removeDatabase(longName.c_str()); }), ERR_Database_Not_Found);
  // 64 characters still fit. This name is also the beginning of longName, so a search that cut the
  // longer name to 64 characters would wrongly find it in the next step.
  connection.createDatabase(longName.substr(1).c_str());
  EXPECT_EQ(errorOf([&] { connection.getSize(longName.c_str()); }), ERR_Database_Not_Found);
  // Only after this can the same connection take another address; before, it was refused with
  // ERR_Already_Connected.
  connection.disconnect();
  connection.connect(directory.c_str());
}

TEST_F(DatabasesTest, AreSharedOrExclusive) {
  const auto first = newJob("JOB", AS_Read_Only);
  // Even a reader keeps out somebody who wants the database alone, while a second user with
  // AS_Read_Write may join it below.
  EXPECT_EQ(errorOfOpening("JOB", AS_Exclusive), ERR_Database_Locked);
  {
    OpenJob second(directory, "JOB");
    EXPECT_TRUE(first->connection.isDatabaseOpen("JOB"));
    EXPECT_EQ(second.database.getAccessStatus(), AccessStatusEnumT{AS_Read_Write});
  }
  // The first one goes on when the second one has left.
  inTransaction([&] { EXPECT_FALSE(first->database.lookup_object("JOB").is_null()); });
  // One database object holds one open database, so it has to be closed before it can be opened
  // with another access.
  EXPECT_EQ(errorOf([&] { first->database.open("JOB", AS_Read_Write); }), ERR_Database_Open);
  first->database.close();
  EXPECT_FALSE(first->connection.isDatabaseOpen("JOB"));

  // Now it is the other way round: who has the database alone keeps out even a reader.
  first->database.open("JOB", AS_Exclusive);
  EXPECT_EQ(errorOfOpening("JOB", AS_Read_Only), ERR_Database_Locked);
  EXPECT_EQ(errorOfOpening("NONE"), ERR_Database_Not_Found);
  EXPECT_EQ(errorOfOpening("JOB", AS_Not_Open), ERR_Access_Status_Refused);
  // Names that differ in case are two names.
  first->connection.createDatabase("job");
  // "JOB" is still held exclusively here, so this works only if the two names also have separate
  // locks.
  EXPECT_EQ(errorOfOpening("job", AS_Exclusive), 0u);
}

TEST_F(DatabasesTest, OfOtherProgramsAreFound) {
  OpenJob job(directory);
  // The failed search comes first on purpose: the connection must look again after the child has
  // made the database, and not remember that it was missing.
  EXPECT_EQ(errorOf([&] { job.database.open("THEIRS", AS_Read_Write); }), ERR_Database_Not_Found);
  // Returns the name once the child has ended, so that it can stand as an argument. Each call
  // below thus meets a database that came into being just before it: opening, asking for the size,
  // listing and removing must each find it by themselves.
  const auto theirs = [&](const char* name) {
    EXPECT_EQ(ChildProcess(maker, {directory, name}).wait(), 0);
    return name;
  };
  job.database.open(theirs("THEIRS"), AS_Read_Write);
  EXPECT_GT(job.connection.getSize(theirs("MEASURED")), 0u);
  FileInfoC file;
  EXPECT_TRUE(job.connection.getStorage()->queryDatabaseFile(theirs("LISTED"), file, false));
  job.connection.removeDatabase(theirs("REMOVED"));
}

// A program may go through the list with storage.h, and open some of them on its way.
TEST_F(DatabasesTest, AreFoundBesideTheListOfProjects) {
  OpenJob job(directory);
  for (const char* name : {"A", "B", "C"}) {
    job.connection.createDatabase(name);
  }
  KV7_PROJECT project;
  // The position in this list belongs to the storage and is used by KV7_SEQUENCE::Next. The object
  // layer is called between the steps and must leave it where it was: A, then B, then C.
  ASSERT_EQ(KV7_Read(project, KV7_SEQUENCE::First, 0), KV7_OK);
  job.database.open("C", AS_Read_Write);
  ASSERT_EQ(KV7_Read(project, KV7_SEQUENCE::Next, 0), KV7_OK);
  EXPECT_STREQ(project.name, "B");
  DatabaseInfoC info;
  // This begins a list of its own, which must not set the program's list back to A.
  EXPECT_TRUE(job.connection.getFirstDatabaseInfo(&info));
  ASSERT_EQ(KV7_Read(project, KV7_SEQUENCE::Next, 0), KV7_OK);
  EXPECT_STREQ(project.name, "C");
}

TEST_F(DatabasesTest, HaveASecurityLevel) {
  const auto job = newJob();
  const auto level = [&](const d_DatabaseC& database) {
    return std::wstring(database.getSpecificParameter("SecurityLevel"));
  };
  EXPECT_EQ(level(job->database), L"MEDIUM");
  job->database.setSpecificParameter("SecurityLevel", L"LOW");
  EXPECT_EQ(level(job->database), L"LOW");
  // The value is compared with its case, and an unknown key gives the same error as a wrong value.
  // Only the empty key has an error of its own.
  EXPECT_EQ(errorOf([&] { job->database.setSpecificParameter("SecurityLevel", L"low"); }),
            ERR_Invalid_String_Value);
  EXPECT_EQ(errorOf([&] { job->database.setSpecificParameter("Colour", L"LOW"); }),
            ERR_Invalid_String_Value);
  EXPECT_EQ(errorOf([&] { job->database.setSpecificParameter("", L"LOW"); }), ERR_Empty_Key);
  EXPECT_EQ(job->database.getSpecificParameter("Colour"), nullptr);
  // Opening the database a second time puts the level back to MEDIUM, also for the job that had
  // set it to LOW.
  const OpenJob second(directory, "JOB");
  EXPECT_EQ(level(job->database), L"MEDIUM");

  // That of the coordinate systems that all jobs share, once there are any.
  OpenJob shared(directory, job->connection.getGlobalTrafoSetName());
  // The shared database can be opened before it exists, and then has size 0. It has to be closed
  // and opened again after KV7_Create to be of use.
  EXPECT_EQ(shared.database.getSize(), 0u);
  shared.database.close();
  ASSERT_EQ(KV7_Create(short{0}), KV7_OK);
  shared.database.open(job->connection.getGlobalTrafoSetName(), AS_Read_Write);
  EXPECT_EQ(level(shared.database), L"MEDIUM");
  // Writes out what is still in the buffers before the size of the files is asked for.
  shared.database.flushOutWriteBuffersToFiles();
  EXPECT_GT(shared.database.getSize(), 0u);
}

// The disk was full, or out of reach, when the connection went. Also what waits is not lost.
TEST_F(DatabasesTest, AreOpenedAgainAfterTheyCouldNotBeClosed) {
  for (const auto& [name, level] : {std::pair{"SAFE", L"MEDIUM"}, {"QUICK", L"LOW"}}) {
    auto job = newJob(name);
    job->database.setSpecificParameter("SecurityLevel", level);
    inTransaction([&] { createObject<ApplicationC>(&job->database, L"Survey", 0, 15000); });
    {
      TestDisk disk(false);
      disk.failAt(1, surveyjob::platform::FileError::failed, 0, true);
      // The last owner goes while the test disk is in force, so the failure hits the closing
      // itself. The transaction was committed before, and its object must be there on both
      // security levels.
      job.reset();
    }
    OpenJob again(directory, name);
    inTransaction(
        [&] { EXPECT_EQ(d_ExtentC<ApplicationC>(&again.database).cardinality(), 1u) << name; });
  }
}

TEST_F(DatabasesTest, AreOpenedAgainAfterAProgramHasClosedThem) {
  const auto job = newJob();
  // Closes the databases underneath the object layer, whose database object still believes that it
  // is open. The next transaction notices it.
  ASSERT_EQ(KV7_UnregisterTask(), KV7_OK);
  EXPECT_EQ(errorOf([&] { inTransaction([&] { createObject<ApplicationC>(&job->database); }); }),
            ERR_Database_Closed);
  // The same database object can be used again, but only after it has been closed on its side too.
  // The object of the failed transaction was not stored.
  job->database.close();
  job->database.open("JOB", AS_Read_Write);
  inTransaction([&] { EXPECT_TRUE(d_ExtentC<ApplicationC>(&job->database).is_empty()); });

  // Also those that could not be closed with their objects.
  inTransaction([&] { createObject<ApplicationC>(&job->database, L"Survey", 0, 15000); });
  {
    TestDisk disk(false);
    disk.failAt(1, surveyjob::platform::FileError::failed, 0, true);
    // The disk fails while the connection closes its database, which still has an object to write.
    job->connection.disconnect();
  }
  ASSERT_EQ(KV7_UnregisterTask(), KV7_OK);
  // The constructor opens the job and would throw if anything of the failed closing stood in the
  // way.
  const OpenJob again(directory, "JOB");
}

TEST_F(DatabasesTest, KnowTheirJob) {
  const auto job = newJob();
  // "JOB" is the name of the root object and not that of the database; in the next test the
  // databases Z and B have one of the same name.
  const d_Ref_AnyC root = job->database.lookup_object("JOB");
  EXPECT_EQ(root.getObjectId().getClassId(), ClassTraits<JobC>::id);
  EXPECT_NE(root.getObjectId().getUniqueId(), 0u);
  EXPECT_TRUE(job->database.lookup_object("job").is_null());
  // An empty name is an error, while an unknown one gives a null reference.
  EXPECT_EQ(errorOf([&] { (void)job->database.lookup_object(""); }), ERR_Invalid_Object_Name);
}

TEST_F(DatabasesTest, KnowTheirJobAfterAllNumbersWereGivenAnew) {
  const auto job = newJob("Z");
  job->connection.createDatabase("B");
  const d_RefC<JobC> kept(job->database.lookup_object("JOB"));
  std::string folder;  // which somebody cleans up
  ASSERT_EQ(surveyjob::platform::privateFolder(folder), surveyjob::platform::FileError::none);
  // Without its list the storage has to number the projects anew, which the child's new database
  // brings about. The reference kept from before must go on leading to Z.
  ASSERT_EQ(surveyjob::platform::removeFile(folder + "DBM.LST"),
            surveyjob::platform::FileError::none);
  ASSERT_EQ(ChildProcess(maker, {directory, "C"}).wait(), 0);
  KV7_ForceProjectListRefresh(false);  // the jobs get their new numbers in the next commit
  inTransaction([&] { kept->setComment(L"of Z"); });
  // Had the comment followed an old number, it could have landed in this job; so both are looked
  // at.
  const OpenJob other(directory, "B");
  inTransaction([&] {
    EXPECT_STREQ(kept->getComment(), L"of Z");
    EXPECT_STREQ(d_RefC<JobC>(other.database.lookup_object("JOB"))->getComment(), L"");
  });
}

TEST_F(DatabasesTest, CanBeUsedAgainAfterACleanUp) {
  // The returned job is dropped at once, so that no database is open when the factories are
  // cleaned up.
  newJob();
  StorageFactoryRegistryC::cleanUp();
  ConnectionC connection;
  EXPECT_FALSE(connection.selectStorageType(nullptr));
  // Registers the storage again, after which the fixture's helpers work as before.
  startStorage();
  EXPECT_EQ(errorOfOpening("JOB"), 0u);
}
