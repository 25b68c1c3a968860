// Applications through their handles.
#include <gtest/gtest.h>

#include "interface/job.h"
#include "interface/stored_job.h"
#include "object_layer/core/stream.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Sets values on an application through its handle, commits, and looks for them in a later
// transaction. The first tests keep one job open, while the last reopens it so that the values
// must come from storage. Members are destroyed in reverse order, so the transaction goes before
// the job and the job before the storages.
struct Applications : testing::Test {
  Storages storages;
  Job job;
  DbTransactionC transaction;
};

}  // namespace

TEST_F(Applications, KeepWhatIsSet) {
  transaction.Begin();
  DbApplicationC* const application = DbApplicationC::CreateApplication(&job.database);
  application->SetApplId(L"Stakeout");
  application->SetVersion(3);
  application->SetApplDomainKind(2);
  application->SetApplType(20000);
  // Sets the bits of the first argument, then clears those of the second: 0x7 without 0x2 leaves
  // 0x5.
  application->ModifyApplInfoFlag(0x7, 0x2);
  application->ModifyLinkedObjectStatus(0x80000001, 0);
  application->SetCreationTime(57484.75);
  application->SetModificationTime(57485.5);
  application->SetInstrumentInfo(DbInstrumentInfoC::CreateInstrumentInfo(&job.database));
  application->SetInstrumentSetup(DbZNTInstrumentSetupC::CreateZNTInstrumentSetup(&job.database));
  application->GetGenericSettings("S")->SetVariant("n", DbVariantC(DbVariantC::VT_Long, -5, 0));
  application->GetGenericResult("R")->SetVariant("t", DbVariantC(0, L"text", 4));
  transaction.Commit();

  DbTransactionC again;
  again.Begin();
  const DbApplicationRefC found = DbApplicationExtentC(&job.database).SelectElement(nullptr);
  // The copy goes through the same checks as the stored object, so a field that copying forgets
  // shows up here.
  const DbApplicationC copy(*found.Ptr());
  for (const DbApplicationC* each : {static_cast<const DbApplicationC*>(found.Ptr()), &copy}) {
    EXPECT_STREQ(each->GetApplId(), L"Stakeout");
    EXPECT_EQ(each->GetVersion(), 3u);
    EXPECT_EQ(each->GetApplDomainKind(), 2u);
    EXPECT_EQ(each->GetApplType(), 20000u);
    EXPECT_EQ(each->GetApplInfoFlag(), 0x5u);
    EXPECT_EQ(each->GetLinkedObjectStatus(), 0x80000001u);
    EXPECT_EQ(each->GetCreationTime(), 57484.75);
    EXPECT_EQ(each->GetModificationTime(), 57485.5);
    EXPECT_NE(each->GetInstrumentInfo().Ptr(), nullptr);
    EXPECT_NE(each->GetInstrumentSetup().Ptr(), nullptr);
    DbVariantC value;
    EXPECT_TRUE(each->PeekGenericSettings()->GetVariant("n", value));
    EXPECT_EQ(value.GetLongVal(), -5);
    EXPECT_TRUE(each->PeekGenericResult()->GetVariant("t", value));
    EXPECT_STREQ(value.GetWStringVal(), L"text");
    EXPECT_TRUE(each->IsEqual(*found.Ptr(), true));
  }
}

TEST_F(Applications, AreWrittenWhenTheirResultIsReadAnew) {
  transaction.Begin();
  DbApplicationC* const made = DbApplicationC::CreateApplication(&job.database);
  made->GetGenericResult("R")->SetVariant("n", DbVariantC(DbVariantC::VT_Long, 1, 0));
  // Keeps the result while n is still 1. The value is then set to 2 and committed, so only reading
  // these bytes back can bring the 1 again.
  OutStreamC first;
  made->GetGenericResult("R")->Serialize(first);
  made->GetGenericResult("R")->SetVariant("n", DbVariantC(DbVariantC::VT_Long, 2, 0));
  // Holds the application beyond the commit, for use in the next two transactions.
  const DbApplicationRefC application = made;
  transaction.Commit();

  transaction.Begin();
  InStreamC again(first.buffer(), first.position());
  // Changes the result without calling any setter of the application. The application must still
  // count as changed, or the commit would leave the 2 in place.
  application->GetGenericResult("R")->Deserialize(again);
  transaction.Commit();

  // Reads in a new transaction, to see what was committed rather than what was just changed.
  transaction.Begin();
  DbVariantC value;
  EXPECT_TRUE(application->PeekGenericResult()->GetVariant("n", value));
  EXPECT_EQ(value.GetLongVal(), 1);
}

using StoredApplications = StoredJobTest;

TEST_F(StoredApplications, AreFoundAgain) {
  commit([&] { DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Stakeout"); });
  // Without this the application could be found in memory, and the test would say nothing about
  // storage.
  reopen();
  commit([&] {
    const auto found = DbApplicationExtentC(&job->database).SelectElement(nullptr);
    EXPECT_STREQ(found->GetApplId(), L"Stakeout");
  });
}
