// The job itself, its attachments and its applications, and the walks through what belongs to them.
#include <gtest/gtest.h>

#include <vector>

#include "interface/handle_rules.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

class Jobs : public HandleRulesTest {};

// Only `maximum.x` is compared, so each rectangle in the table gets its own `side`: a value that
// went into the wrong one is noticed. The lambdas hold `given` and `side` by value, because they
// run after this function has returned. No error is given, so the check of refusals passes over
// these attributes.
Attribute<DbJobC> rectangle(void (DbJobC::*set)(const SDI::RectangleC&),
                            SDI::RectangleC (DbJobC::*get)() const, double side) {
  const SDI::RectangleC given(new RectangleC({}, {0.1, 0.2, 0}, {side, 1, 0}));
  return {[=](DbJobC& job) { (job.*set)(given); },
          [=](const DbJobC& job) { return (job.*get)().GetImpl()->maximum.x == side; }};
}

}  // namespace

// A database already has its one job object, which is fetched with `GetJobObject` and not created.
// `expectKept` makes its objects itself, so its steps are done here by hand: set, copy, reopen,
// read, refuse.
TEST_F(Jobs, KeepTheirAttributes) {
  using Job = DbJobC;
  // Each value must differ from what a new job has, or the check before setting fails. The limits
  // are all different, from 1.5 to 8.5, so that two mixed up fields show, and these halves are
  // exact as floats, which the comparison with == needs.
  const std::vector<Attribute<Job>> attributes = {
      text(32, &Job::SetName, &Job::GetName),
      text(32, &Job::SetCreator, &Job::GetCreator),
      text(32, &Job::SetFieldParty, &Job::GetFieldParty),
      text(32, &Job::SetClient, &Job::GetClient),
      text(32, &Job::SetStreet, &Job::GetStreet),
      text(32, &Job::SetMapReference, &Job::GetMapReference),
      text(64, &Job::SetComment, &Job::GetComment),
      text(32, &Job::SetCodelistName, &Job::GetCodelistName),
      value(&Job::SetTimeZone, &Job::GetTimeZone, -5.5F),
      value(&Job::SetLeapSeconds, &Job::GetLeapSeconds, -18),
      value(&Job::SetCreationTime, &Job::GetCreationTime, 57484.5),
      value(&Job::SetKind, &Job::GetKind, 1),
      value(&Job::SetSubKind, &Job::GetSubKind, 2),
      flags(&Job::ModifyStatusFlag, &Job::GetStatusFlag),
      value(&Job::SetCodelistManagerTemplateId, &Job::GetCodelistManagerTemplateId, 70'000),
      value(&Job::SetCodeDescriptorSorting, &Job::GetCodeDescriptorSorting, 3),
      value(&Job::SetAveragingMode, &Job::GetAveragingMode, 2),
      flags(&Job::ModifyDatumForAveraging, &Job::GetDatumForAveraging),
      value(&Job::SetAvgLimitPos, &Job::GetAvgLimitPos, 1.5F),
      value(&Job::SetAvgLimitHgt, &Job::GetAvgLimitHgt, 2.5F),
      value(&Job::SetAbsDiffLimitEasting, &Job::GetAbsDiffLimitEasting, 3.5F),
      value(&Job::SetAbsDiffLimitNorthing, &Job::GetAbsDiffLimitNorthing, 4.5F),
      value(&Job::SetAbsDiffLimitHeight, &Job::GetAbsDiffLimitHeight, 5.5F),
      value(&Job::SetAbsDiffLimitCartesian_X, &Job::GetAbsDiffLimitCartesian_X, 6.5F),
      value(&Job::SetAbsDiffLimitCartesian_Y, &Job::GetAbsDiffLimitCartesian_Y, 7.5F),
      value(&Job::SetAbsDiffLimitCartesian_Z, &Job::GetAbsDiffLimitCartesian_Z, 8.5F),
      value(&Job::SetInterseptionCircle, &Job::GetInterseptionCircle, 9.5),
      rectangle(&Job::SetInitialRectangleWGS84, &Job::GetInitialRectangleWGS84, 1.1),
      rectangle(&Job::SetInitialRectangleLocal, &Job::GetInitialRectangleLocal, 1.2),
      rectangle(&Job::SetInitialRectangleLocal2, &Job::GetInitialRectangleLocal2, 1.3),
  };
  // The number in a message is the place in the table, from 0: attribute 8 is the time zone, after
  // the eight texts.
  const auto expectAll = [&](const Job& object, const char* which) {
    for (std::size_t i = 0; i < attributes.size(); ++i) {
      EXPECT_TRUE(attributes[i].has(object)) << "attribute " << i << " of " << which;
    }
  };
  commit([&] {
    Job& stored = *job->database.GetJobObject().Ptr();
    for (std::size_t i = 0; i < attributes.size(); ++i) {
      // Checked just before it is set, when the attributes ahead of it are already in place. This
      // also shows that none of those setters has changed this one to its test value.
      EXPECT_FALSE(attributes[i].has(stored)) << "a new job has attribute " << i;
      attributes[i].set(stored);
    }
    expectAll(stored, "the object");
    expectAll(Job(stored), "a copy");
  });
  // `reopen` replaces the open job, so the job object has to be fetched again from
  // `job->database`. What is read next can only come from the storage.
  reopen();
  commit([&] {
    Job& stored = *job->database.GetJobObject().Ptr();
    expectAll(stored, "the stored job");
    for (const Attribute<Job>& attribute : attributes) {
      // Only the texts have a wrong value here, one character over the limit: 33 for a name, 65
      // for the comment.
      if (attribute.setWrong) {
        EXPECT_EQ(errorOf([&] { attribute.setWrong(stored); }), attribute.error);
      }
    }
    // An empty name is not too long, so it is refused with an error of its own and is tested apart
    // from the table.
    EXPECT_EQ(errorOf([&] { stored.SetName(L""); }), ERR_Invalid_Object_Name);
    expectAll(stored, "a job that refused others");
    EXPECT_GT(stored.GetSize(), 0u);
  });
}

TEST_F(Jobs, KeepAttachmentsAndApplications) {
  using Attachment = DbJobAttachmentC;
  expectKept<JobAttachmentFamily>(
      &Attachment::CreateJobAttachment,
      {value(&Attachment::SetKind, &Attachment::GetKind, Attachment::K_Item),
       text(16, &Attachment::SetIdentifier, &Attachment::GetIdentifier),
       text(240, &Attachment::SetFilePath, &Attachment::GetFilePath)});

  // These objects are what the references of the application will point to. They are made after
  // the first `expectKept`, since that opens the job again, and are committed so that `first` can
  // find them.
  commit([&] {
    DbTechnicalPointC* const station = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    station->SetAbstractPoint(DbAbstractPointC::CreateAbstractPoint(&job->database));
    // The name belongs to the abstract point, so that has to be attached to the station before it
    // can be reached this way.
    station->GetAbstractPoint()->SetPointId(L"Station");
    DbZNTInstrumentSetupC* const setup =
        DbZNTInstrumentSetupC::CreateZNTInstrumentSetup(&job->database);
    setup->SetStationTechPoint(station);
    setup->SetInstrumentInfo(DbInstrumentInfoC::CreateInstrumentInfo(&job->database));
  });
  using Application = DbApplicationC;
  // The two calls of `first` run in transactions of their own before `expectKept` begins. The
  // references they return are compared by unique id, so they still serve after the job has been
  // opened again. 70'000 does not fit into 16 bits, while 65'535 is the largest number that does.
  expectKept<ApplicationFamily>(
      &Application::CreateApplication,
      {text(32, &Application::SetApplId, &Application::GetApplId),
       value(&Application::SetVersion, &Application::GetVersion, 70'000),
       value(&Application::SetApplDomainKind, &Application::GetApplDomainKind, 2),
       value(&Application::SetApplType, &Application::GetApplType, 65'535),
       flags(&Application::ModifyApplInfoFlag, &Application::GetApplInfoFlag),
       flags(&Application::ModifyLinkedObjectStatus, &Application::GetLinkedObjectStatus),
       value(&Application::SetCreationTime, &Application::GetCreationTime, 57484.5),
       value(&Application::SetModificationTime, &Application::GetModificationTime, 57485.5),
       reference(&Application::SetInstrumentInfo, &Application::GetInstrumentInfo,
                 first<InstrumentInfoFamily>()),
       reference(&Application::SetInstrumentSetup, &Application::GetInstrumentSetup,
                 first<ZNTInstrumentSetupFamily>())});
}

TEST_F(Jobs, AreWalkedThroughInTheOrderOfTime) {
  commit([&] {
    DbDatabaseC* const database = &job->database;
    DbApplicationC* const application = DbApplicationC::CreateApplication(database);
    application->SetApplId(L"Day");
    application->SetInstrumentInfo(DbInstrumentInfoC::CreateInstrumentInfo(database));
    // Time 3 gives a code at 3 and a result at 4, time 1 a code at 1 and a result at 2. Made in
    // the order 3, 4, 1, 2, they cannot pass the test by order of creation.
    for (const double time : {3.0, 1.0}) {
      DbFreeCodeC* const code = DbFreeCodeC::CreateFreeCode(database);
      code->SetTimeStamp(time);
      code->SetCreatorApplication(application);
      DbPointResultC* const result = DbPointResultC::CreatePointResult(database);
      result->SetRoleName("Stakeout");
      result->SetTimeStamp(time + 1);
      result->SetApplication(application);
    }
  });
  commit([&] {
    const DbApplicationRefC application =
        DbApplicationExtentC(&job->database).SelectElement(nullptr);
    DbAllIteratorC item;
    std::vector<double> times;
    for (application->SelectAllRelatedItems(item, 0, nullptr); item.Not_done(); item.Advance()) {
      const auto type = item.GetTypeOfCurrentItem();
      // The instrument info counts as 0 and must come first. An item of any other kind would put
      // -1 into the list and fail the comparison.
      times.push_back(
          type == DbAllIteratorC::IT_Free_Code      ? item.GetCurrentFreeCode()->GetTimeStamp()
          : type == DbAllIteratorC::IT_Point_Result ? item.GetCurrentPointResult()->GetTimeStamp()
          : type == DbAllIteratorC::IT_Instrument_Info ? 0
                                                       : -1);
    }
    EXPECT_EQ(times, (std::vector<double>{0, 1, 2, 3, 4}));
    // The application can still be asked for when the walk has run to its end.
    EXPECT_TRUE(isSame(item.GetCreatorApplication(), application));

    const DbMixedLogC log(&job->database);
    DbMixedLogIteratorC entry;
    // The three settings are read back from the iterator below. Of the items of the application
    // only the free codes appear in this log, the point results do not, so 3 and 1 are left, the
    // later first.
    log.SelectByApplication(application, entry, true, SO_Descending, false, nullptr);
    EXPECT_EQ(entry.GetSortOrder(), SO_Descending);
    EXPECT_TRUE(entry.GetReturnFreeCodesLast());
    EXPECT_FALSE(entry.GetIncludeLogDeletedPoints());
    times.clear();
    for (entry.Reset(); entry.Not_done(); entry.Advance()) {
      EXPECT_EQ(entry.GetTypeOfCurrentItem(), DbMixedLogIteratorC::IT_Free_Code);
      times.push_back(entry.GetCurrentFreeCode()->GetTimeStamp());
    }
    EXPECT_EQ(times, (std::vector<double>{3, 1}));
  });
}

// The iterator lives outside the transactions and keeps its place over two commits, while the log
// grows right behind that place.
TEST_F(Jobs, KeepTheOrderOfTheirLogWhenItTurnsBesideANewItem) {
  DbMixedLogIteratorC entry;
  commit([&] {
    DbFreeCodeC::CreateFreeCode(&job->database)->SetTimeStamp(4);
    DbFreeCodeC::CreateFreeCode(&job->database)->SetTimeStamp(5);
  });
  commit([&] {
    DbMixedLogC(&job->database).SetupIterator(entry, true, SO_Descending, false, nullptr);
    // Descending, the walk starts at the code of 5, and this step leads to the code of 4. The
    // feature made next has time 3 and so belongs directly after it.
    entry.Advance();
    DbFeatureC* const fence = DbFeatureC::CreateFeature(&job->database);
    fence->SetFeatureId(L"Fence");
    fence->SetCreationTime(3);
  });
  commit([&] {
    std::vector<std::uint32_t> types;
    // Starts with a step back from the kept place and not with `Reset`: from 4 to 5, then forward
    // over 4 to the feature. A neighbour remembered from before the feature was made would end the
    // walk too early.
    for (entry.StepBack(); entry.Not_done(); entry.Advance()) {
      types.push_back(entry.GetTypeOfCurrentItem());
    }
    EXPECT_EQ(types, (std::vector<std::uint32_t>{2, 2, 3}));  // codes at 5 and 4, the feature
  });
}
