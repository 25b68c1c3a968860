// Imports and lists of files through their handles, on real files.
#include <gtest/gtest.h>

#include <filesystem>
#include <string>

#include "interface/stored_job.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// `source` is bound to the job that is open when the fixture is built, so it may be used only
// until `job` is reset.
struct ImportHandles : StoredJobTest {
  DbDatabaseC& source = job->database;
  StoredJob other{directory, "OTHER", Make::yes};
};

}  // namespace

// The memento, not the content of the target, decides what is still to be copied: the filtered
// import takes Morning, the next one only Evening, the third nothing.
TEST_F(ImportHandles, CopyFromOneJobIntoAnother) {
  DbApplicationRefC morning, evening;
  commit([&] {
    morning = DbApplicationC::CreateApplication(&source);
    morning->SetApplId(L"Morning");
    morning->SetApplType(15001);
    evening = DbApplicationC::CreateApplication(&source);
    evening->SetApplId(L"Evening");
    evening->SetApplType(15002);
  });
  DbJobImportMementoC memento;
  DbJobC::PrepareImport(memento);
  const DbApplTypeFilterC mornings(15001, false);
  const auto import = [&](const DbApplicationFilterC* filter) {
    return DbJobC::ImportApplications(&source, &other.database, memento, filter, false);
  };
  EXPECT_EQ(import(&mornings), 1u);
  DbApplicationRefC copy;
  // Taken between two imports, this copy must know Morning but not Evening. For an unknown object
  // `MapReference` has to clear `copy`, which still holds Evening by then.
  const DbJobImportMementoC former(memento);
  EXPECT_EQ(import(nullptr), 1u);
  EXPECT_EQ(import(nullptr), 0u);
  memento.MapReference(evening, copy);
  commit([&] { EXPECT_STREQ(copy->GetApplId(), L"Evening"); });
  former.MapReference(evening, copy);
  EXPECT_TRUE(copy.IsNull());
  former.MapReference(morning, copy);
  EXPECT_FALSE(copy.IsNull());
  // Going back to the earlier state forgets Evening, so it is copied once more although the target
  // has one already.
  memento = former;
  EXPECT_EQ(import(nullptr), 1u);
  DbJobC::FinishImport(memento);
  memento.MapReference(morning, copy);
  EXPECT_TRUE(copy.IsNull());

  EXPECT_EQ(errorOf([&] {
              DbJobC::ImportTechnicalPoints(nullptr, &other.database, memento, nullptr, false);
            }),
            ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] {
              DbJobC::ImportTechnicalPoints(&source, &other.database, memento, nullptr, true);
            }),
            ERR_Not_Implemented);
  EXPECT_EQ(errorOf([&] { DbJobC::ImportTransformationSet({}, nullptr, memento); }),
            ERR_Invalid_Connection);
  // Both start at 7, so that the zeros can only come from the call.
  std::uint32_t copied = 7, found = 7;
  EXPECT_EQ(
      DbJobC::ImportCodeDescriptors(&source, &other.database, memento, copied, found, nullptr), 0u);
  EXPECT_EQ(copied + found, 0u);
}

TEST_F(ImportHandles, ListTheFilesOfAClosedJob) {
  DbJobFileEnumeratorC files;
  DbConnectionC connection;
  connection.SelectStorageType(nullptr);
  connection.Connect(directory.c_str());
  files.UseConnection(&connection);
  DbFileInfoC file;
  // The list is refused while the fixture has the job open. That is why the attachment is
  // committed first and the job closed before the loop.
  EXPECT_EQ(errorOf([&] { files.QueryFirstFile(file, "JOB", 7); }), ERR_Database_Locked);
  commit([&] {
    DbJobAttachmentC* const photo = DbJobAttachmentC::CreateJobAttachment(&source);
    photo->SetKind(DbJobAttachmentC::K_File);
    photo->SetFilePath("../photo.jpg");
  });
  job.reset();
  std::string last;
  // Files of group 1 must exist on disk. The photo is only a path in an attachment and was not
  // created, so it comes last, in group 4, without a file.
  for (bool more = files.QueryFirstFile(file, "JOB", 7); more; more = files.QueryNextFile(file)) {
    last = file.GetFileName();
    EXPECT_EQ(std::filesystem::exists(last), file.GetFileGroup() == 1) << last;
  }
  EXPECT_EQ(last, "../photo.jpg");
  EXPECT_EQ(files.GetQueryFlags(), 7);
  const DbFileInfoC copy(file);
  EXPECT_EQ(copy.GetFileGroup(), 4);
  EXPECT_EQ(copy.GetFileName(), last);
  // The loop ended the query, so asking for more is an error and not just another false.
  EXPECT_EQ(errorOf([&] { files.QueryNextFile(file); }), ERR_Iterator_Not_Started);
}
