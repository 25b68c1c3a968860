// What a connection does with whole databases.
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>

#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/job_file_enumerator.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/application.h"
#include "platform/file.h"
#include "storage_binding/database_fixture.h"
#include "support/disk.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Holds a connection to the test directory with no database open, so that each test decides what
// is created, opened and closed, and when.
struct MaintenanceTest : DatabaseTest {
  void create(std::initializer_list<const char*> names) {
    for (const char* name : names) {
      job.connection.createDatabase(name);
    }
  }
  // The buffer serves both ways: the prefix goes in and the unique name replaces it. It has room
  // for 64 characters and the final null, so a prefix must not be longer than that.
  std::string uniqueName(const char* prefix) {
    char buffer[65] = {};
    std::strcpy(buffer, prefix);
    job.connection.produceUniqueDatabaseName(buffer);
    return buffer;
  }
  // A multiset, so that a file listed twice is seen. The first query passes false to start the
  // list and the later ones true to go on. A database without files gives an empty set.
  std::multiset<std::string> files(const char* name) {
    std::multiset<std::string> found;
    FileInfoC file;
    StorageI& storage = *job.connection.getStorage();
    for (bool next = false; storage.queryDatabaseFile(name, file, next); next = true) {
      found.insert(std::filesystem::path(file.name).filename());
    }
    return found;
  }

  OpenJob job{directory};
};

}  // namespace

TEST_F(MaintenanceTest, NamesAreUnique) {
  std::set<std::string> names;
  for (int i = 0; i < 60; ++i) {  // more than a second has letters for
    // No database is created between the calls, so the names must differ without any file on the
    // disk to tell them apart. Prefixes take turns with none at all.
    EXPECT_TRUE(names.insert(uniqueName(i % 2 == 0 ? "JOB" : "")).second);
  }
  for (const std::string& name : names) {
    // The cast is needed because isalnum is undefined for a negative char.
    EXPECT_TRUE(std::ranges::all_of(name, [](char letter) {
      return std::isalnum(static_cast<unsigned char>(letter)) || letter == '_';
    })) << name;
  }
  // Of the 64 letters 51 are kept, which leaves 13 characters of the 64 for the underscore and
  // what follows it.
  EXPECT_EQ(uniqueName(std::string(64, 'a').c_str()).find('_'), 51u);
  for (const char* extension : {"XCF", "X06"}) {  // the latter may be all that is left of one
    const std::string taken = uniqueName(extension) + 'a';  // the next one, unless the second ends
    // An empty file is enough to make the name taken.
    std::ofstream(directory + taken + '.' + extension).close();
    EXPECT_NE(uniqueName(extension), taken);
  }

  // Without the slash at the end, as the path is to name the directory itself once it is replaced
  // by a link.
  const std::string folder = directory.substr(0, directory.size() - 1);
  std::filesystem::rename(folder, folder + "-out");  // as a medium that answers with errors
  // The link points to itself, so looking up a file below it fails with an error instead of the
  // answer that there is no such file.
  std::filesystem::create_symlink(folder, folder);
  EXPECT_NE(uniqueName("NEW"), "NEW");
  // This removes the link and not a target. It has to go before the directory can take its old
  // name again.
  std::filesystem::remove(folder);
  std::filesystem::rename(folder + "-out", folder);
}

TEST_F(MaintenanceTest, AnUnreadableTextHidesNoOtherDatabase) {
  create({"A", "B"});
  KV7_PROJECT project;
  std::strcpy(project.name, "A");
  // The record is found by its key and changed directly, which puts a text into it without going
  // through the connection.
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  // In UTF-8 the byte E9 begins a sequence of three, but here the text ends after it.
  std::strcpy(project.creator, "Mus\xE9");  // no UTF-8
  ASSERT_EQ(KV7_Update(project), KV7_OK);
  DatabaseInfoC info;
  // The call fails and yet has filled in the name, and the list has moved on: the next call gives
  // B and neither A again nor an error.
  EXPECT_EQ(errorOf([&] { job.connection.getFirstDatabaseInfo(&info); }), ERR_Invalid_Utf8);
  EXPECT_STREQ(info.DatabaseName, "A");
  EXPECT_TRUE(job.connection.getNextDatabaseInfo(&info));
  EXPECT_STREQ(info.DatabaseName, "B");
}

// Whatever else happens between two steps.
TEST_F(MaintenanceTest, EveryDatabaseIsListedOnce) {
  create({"A", "B", "C", "D"});
  // The name of the global set is already taken, though the list below, which ends as ABC, does
  // not show it.
  EXPECT_EQ(errorOf([&] { create({job.connection.getGlobalTrafoSetName()}); }),
            ERR_Database_Exists);
  KV7_PROJECT project;
  std::strcpy(project.name, "B");
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, KV7_COMPTYPE::Equal, 0), KV7_OK);
  // Longer than the description that is handed out: of these 150 letters 64 are expected back.
  std::strcpy(project.description, std::string(150, 'd').c_str());
  // C3 A9 is the UTF-8 form of the one character E9 that is expected in the wide text below.
  std::strcpy(project.creator, "Mus\xC3\xA9");
  project.kind = 1;
  ASSERT_EQ(KV7_Update(project), KV7_OK);

  // Keeps C open through a second connection, which is why C alone is expected to report an access
  // status other than 0.
  OpenJob other(directory, "C");
  DatabaseInfoC info;
  EXPECT_EQ(errorOf([&] { job.connection.getNextDatabaseInfo(&info); }), ERR_Iterator_Not_Started);
  std::string names;
  for (bool isThere = job.connection.getFirstDatabaseInfo(&info); isThere;
       isThere = job.connection.getNextDatabaseInfo(&info)) {
    names += info.DatabaseName;
    if (names.back() == 'A') {
      // D goes while the list stands at A, so it must not turn up later. The other connection then
      // starts a list of its own, which must not move this one.
      job.connection.removeDatabase("D");
      DatabaseInfoC own;
      EXPECT_TRUE(other.connection.getFirstDatabaseInfo(&own));
    }
    if (names.back() == 'B') {
      EXPECT_EQ(info.Description, std::wstring(64, L'd'));
      EXPECT_STREQ(info.Creator, L"Mus\xE9");
      EXPECT_EQ(info.Kind, 1u);
      EXPECT_GT(info.CreationTime, 60000);
    }
    EXPECT_EQ(info.MaxAccessStatus, names.back() == 'C' ? AccessStatusEnumT{AS_Read_Write} : 0u);
  }
  EXPECT_EQ(names, "ABC");
  // Having run to its end, the list counts as not started again.
  EXPECT_EQ(errorOf([&] { job.connection.getNextDatabaseInfo(&info); }), ERR_Iterator_Not_Started);
}

TEST_F(MaintenanceTest, DatabasesOfOtherLibrariesAreMarked) {
  create({"A", "B", "C"});
  // One byte is changed in each file, at a different place, so that each database should raise
  // just one of the two flags. C stays as it was for comparison.
  for (const auto& [name, place] : {std::pair{"A.XCF", 4}, std::pair{"B.XCF", 6}}) {
    Bytes file = getFile(directory + name);
    file[place] = 9;  // the format, the rules
    putFile(directory + name, file);
  }
  job.connection.forceDatabaseInfoRefresh(true);
  std::string found;
  DatabaseInfoC info;
  for (bool isThere = job.connection.getFirstDatabaseInfo(&info); isThere;
       isThere = job.connection.getNextDatabaseInfo(&info)) {
    found += info.DatabaseName;
    found += info.VersionFailureFlag ? "v" : "";
    found += info.SemanticFailureFlag ? "s" : "";
  }
  // A has only the version flag, B only the semantic one and C neither.
  EXPECT_EQ(found, "AvBsC");
}

TEST_F(MaintenanceTest, FilesAreListedForEachConnection) {
  create({"A", "B"});
  inTransaction([&] {
    job.database.open("A", AS_Read_Write);
    createObject<ApplicationC>(&job.database, L"Survey", 0, 15000);
  });
  // While A is open its files can be neither listed nor removed, not even through the connection
  // that opened it.
  EXPECT_EQ(errorOf([&] { files("A"); }), ERR_Database_Locked);
  EXPECT_EQ(errorOf([&] { job.connection.removeDatabase("A"); }), ERR_Database_Locked);
  job.database.close();
  // The stored object has given A further files, while B, into which nothing was written, has just
  // the one it was created with.
  EXPECT_GT(files("A").size(), 1u);
  EXPECT_EQ(files("B"), std::multiset<std::string>{"B.XCF"});
  // An unknown name ends the list at once and is no error.
  EXPECT_TRUE(files("NONE").empty());

  // Two lists that take turns.
  OpenJob other(directory);
  FileInfoC file;
  ASSERT_TRUE(job.connection.getStorage()->queryDatabaseFile("A", file, false));
  // A call on the other connection between two steps, which must not disturb the list of the
  // first.
  EXPECT_TRUE(other.connection.isEmpty("B"));
  // Starts at 1 for the file that the query above has already returned.
  std::size_t more = 1;
  for (; job.connection.getStorage()->queryDatabaseFile("A", file, true); ++more) {
    EXPECT_EQ(std::filesystem::path(file.name).stem(), "A");
  }
  EXPECT_EQ(more, files("A").size());
}

TEST_F(MaintenanceTest, SizesAreThoseOfTheFiles) {
  create({"A"});
  const std::uint32_t size = job.connection.getSize("A");
  // A new database consists of this one file, so the two sizes must agree.
  EXPECT_EQ(size, std::filesystem::file_size(directory + "A.XCF"));
  EXPECT_EQ(job.connection.getSizeOfLocalCodelist("A"), 0u);
  job.database.open("A", AS_Read_Write);
  EXPECT_EQ(job.database.getSize(), size);
  EXPECT_EQ(job.connection.getStorage()->getSizeOfOpenDatabase("A"), size);
  inTransaction([&] {  // changes several files
    createObject<ApplicationC>(&job.database, L"Survey", 0, 15000);
    createObject<CodeGroupC>(&job.database)->setName(L"Trees");
  });
  // Taken while the database is open and compared after closing, so closing must not change the
  // size any more.
  const std::uint32_t larger = job.database.getSize();
  job.database.close();
  EXPECT_EQ(job.connection.getSize("A"), larger);
  job.database.open("A", AS_Read_Write);
  // Each of the two calls refuses the other state: A is open here, and B was never opened.
  EXPECT_EQ(errorOf([&] { job.connection.getStorage()->getSizeOfClosedDatabase("A"); }),
            ERR_Database_Locked);
  EXPECT_EQ(errorOf([&] { job.connection.getStorage()->getSizeOfOpenDatabase("B"); }),
            ERR_Database_Closed);
}

// Also a job without a code list is copied whole.
TEST_F(MaintenanceTest, JobsAreCompactedIntoADirectory) {
  create({"A"});
  job.database.open("A", AS_Read_Write);
  inTransaction([&] { createObject<ApplicationC>(&job.database, L"Survey", 0, 15000); });
  DatabaseInfoC info;
  std::strcpy(info.DatabaseName, "A");
  const std::string target = directory + "copy/";
  ASSERT_EQ(surveyjob::platform::makeDirectories(target), surveyjob::platform::FileError::none);
  // Takes info by reference, so the kind set further down counts for the later call.
  const auto compact = [&] { job.connection.compactDatabase(&info, target.c_str()); };
  // The open database is refused first. Once it is closed, the same call gets as far as the kind,
  // which is still the one info was constructed with.
  EXPECT_EQ(errorOf(compact), ERR_Database_Open);
  job.database.close();
  EXPECT_EQ(errorOf(compact), ERR_Invalid_Database_Name);  // not of the kind that is compacted
  info.Kind = 1;
  OpenJob copy(target);
  copy.connection.createDatabase("B");
  DatabaseInfoC listed;
  // Lists the target before the copy arrives, so that the second listing shows whether this
  // connection notices a database that another one has put there.
  EXPECT_TRUE(copy.connection.getFirstDatabaseInfo(&listed));
  compact();
  EXPECT_TRUE(copy.connection.getFirstDatabaseInfo(&listed));
  EXPECT_STREQ(listed.DatabaseName, "A");

  copy.database.open("A", AS_Read_Write);
  inTransaction([&] { EXPECT_EQ(d_ExtentC<ApplicationC>(&copy.database).cardinality(), 1u); });
}

TEST_F(MaintenanceTest, CodeListsAreCopied) {
  create({"A", "B"});
  job.database.open("A", AS_Read_Write);
  inTransaction([&] { createObject<CodeGroupC>(&job.database)->setName(L"Trees"); });
  OpenJob other(directory, "B");
  // Gives the error code, or 0 when the copy succeeds.
  const auto copyTo = [&](const char* target, const char* source) {
    return errorOf(
        [&] { job.connection.copyCodelist(target, directory.c_str(), source, directory.c_str()); });
  };
  // An open target is refused. A stays open in job all the while and may still be the source.
  EXPECT_EQ(copyTo("B", "A"), ERR_Database_Open);
  other.database.close();
  // A missing source and a missing target give different errors.
  EXPECT_EQ(copyTo("B", "C"), ERR_No_Data);
  EXPECT_EQ(copyTo("C", "A"), ERR_Database_Not_Found);
  EXPECT_EQ(copyTo("../B", "A"), ERR_Invalid_Database_Name);
  EXPECT_EQ(copyTo("B", "A"), 0u);
  // The open job writes first what it keeps back, whichever path leads to it.
  const std::string detour = directory + "../" + directory.substr(testDirectory().size());
  job.database.setSpecificParameter("SecurityLevel", L"LOW");
  inTransaction([&] { createObject<CodeGroupC>(&job.database)->setName(L"Trees2"); });
  job.connection.copyCodelist("B", detour.c_str(), "A", detour.c_str());
  other.database.open("B", AS_Read_Write);
  // Two and not three: B already had Trees from the first copy, so the second replaces the list
  // instead of adding to it.
  inTransaction([&] { EXPECT_EQ(d_ExtentC<CodeGroupC>(&other.database).cardinality(), 2u); });
}
