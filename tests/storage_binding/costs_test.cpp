// What commits cost: one flush each, however many files they change, and none where the program
// does without.
#include <malloc.h>
#include <surveyjob/storage.h>

#include <algorithm>
#include <cstring>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/variant.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/storage.h"
#include "support/disk.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using surveyjob::platform::FileCall;

// One transaction with five objects of different classes, so that a commit touches several kinds
// of record. The number goes into the ids and the shortcut, so each call needs one of its own.
void storeSome(d_DatabaseC& database, int number) {
  inTransaction([&] {
    const std::wstring id = L"N" + std::to_wstring(number);
    auto* application = createObject<ApplicationC>(&database, id.c_str(), 1, 15000);
    auto* point = createObject<AbstractPointC>(&database, id.c_str());
    auto* position = createObject<TechnicalPointC>(&database);
    position->setAbstractPoint(d_RefC<AbstractPointC>(point));
    position->setCreatorApplication(d_RefC<ApplicationC>(application));
    auto* feature = createObject<FeatureC>(&database);
    feature->setFeatureId(id.c_str());
    feature->setCreatorApplication(d_RefC<ApplicationC>(application));
    auto* code = createObject<CodeDescriptorC>(&database);
    code->setCodeId(id.c_str());
    code->setShortCut(static_cast<std::uint32_t>(number));
  });
}

// A write that flushes by itself counts like a separate flush, so neither way of flushing slips
// through.
std::ptrdiff_t flushesOf(const std::vector<DiskEvent>& events) {
  return std::ranges::count_if(events, [](const DiskEvent& event) {
    return event.call == FileCall::flush || event.call == FileCall::writeFlushed;
  });
}

}  // namespace

using CostsTest = DatabaseTest;

TEST_F(CostsTest, ACommitIsOneFlush) {
  // The job is made and closed again at once; the next line opens it by name.
  newJob();
  OpenJob job(directory, "JOB");
  // Whatever only a first commit has to do is done here, before anything is counted.
  storeSome(job.database, 0);
  for (const bool isSynced : {true, false}) {
    SCOPED_TRACE(isSynced);
    job.database.setSpecificParameter("SecurityLevel", isSynced ? L"MEDIUM" : L"LOW");
    for (int i = 0; i < 20; ++i) {
      TestDisk disk;
      // The numbers are 100 to 119 and then 200 to 219, so none comes twice.
      storeSome(job.database, (isSynced ? 1 : 2) * 100 + i);
      EXPECT_EQ(flushesOf(disk.events()), isSynced ? 1 : 0) << i;
    }
    job.database.close();
    job.database.open("JOB", AS_Read_Write);
  }
}

// A point gets another number when the position goes in whose record it lived.
TEST_F(CostsTest, ManyMovesTakeNoSquare) {
  const auto job = newJob();
  // No time is measured. Work that grew with the square would come to 400 million steps here and
  // show in how long the test runs.
  constexpr int count = 20000;
  std::vector<d_RefC<TechnicalPointC>> movers, stayers;
  const auto newPoint = [&](wchar_t letter, int number) {
    const std::wstring id = letter + std::to_wstring(number);
    return d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job->database, id.c_str()));
  };
  inTransaction([&] {
    for (int i = 0; i < count; ++i) {
      const d_RefC<AbstractPointC> point = newPoint(L'A', i);
      // Each point gets two positions, the mover first. When the movers leave for new points, the
      // stayers must still find the old one.
      for (auto* positions : {&movers, &stayers}) {
        positions->emplace_back(createObject<TechnicalPointC>(&job->database));
        positions->back()->setAbstractPoint(point);
      }
    }
  });
  inTransaction([&] {
    for (int i = 0; i < count; ++i) {
      movers[i]->setAbstractPoint(newPoint(L'B', i));
    }
  });
  inTransaction([&] {
    // The last index is 19999. Looking at both sides shows that the mover has its new point and
    // that the stayer has not been dragged along or left without one.
    EXPECT_STREQ(movers.back()->getAbstractPoint()->getPointId(), L"B19999");
    EXPECT_STREQ(stayers.back()->getAbstractPoint()->getPointId(), L"A19999");
  });
}

// What it has measured is found without a look at all that others have, in its order and in that of
// the numbers.
TEST_F(CostsTest, ThePointsOfAnApplicationStandSideBySide) {
  struct Looks : DbAbortTesterI {
    // The count is already positive at the first comparison, so this never asks for an abort and
    // merely counts how often it is asked.
    bool IsAbortRequested() override { return ++count == 0; }
    int count = 0;
  };
  const auto job = newJob();
  d_RefC<ApplicationC> applications[3];
  inTransaction([&] {
    for (d_RefC<ApplicationC>& each : applications) {
      each = createObject<ApplicationC>(&job->database, L"Survey", 1, 15000);
    }
    for (int i = 0; i < 300; ++i) {
      const std::wstring id = std::to_wstring(i);
      auto* const position = createObject<TechnicalPointC>(&job->database);
      position->setAbstractPoint(
          d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job->database, id.c_str())));
      // Positions 0, 100 and 200 go to application 1, the other even ones to 0 and the odd ones to
      // 2. The three that are wanted thus lie scattered among 297 others, of applications made
      // before and after theirs.
      position->setCreatorApplication(applications[i % 100 == 0 ? 1 : i % 2 * 2]);
    }
  });
  for (const std::uint32_t kind :
       {TechnicalPointTypes::SC_APPLICATION_TIME, TechnicalPointTypes::SC_ID}) {
    inTransaction([&] {
      const TechPointApplicationFilterC ofOne(applications[1]);
      const SortCriterionC<TechnicalPointC> order(SO_Descending, kind);
      Looks looks;
      EXPECT_EQ(d_ExtentC<TechnicalPointC>(&job->database).count(&ofOne, &order, &looks), 3U);
      // A look at all 297 others would have asked about 29 times.
      EXPECT_EQ(looks.count, 0);  // it comes with every tenth record that does not count
    });
  }
}

namespace {

std::size_t allocatedBytes() {
  // Large blocks are mapped apart from the heap and counted in hblkhd, so both figures are needed.
  const struct mallinfo2 memory = mallinfo2();
  return memory.uordblks + memory.hblkhd;
}

}  // namespace

// Whatever becomes of a record: it is read, a filter rejects it, its parts are damaged.
TEST_F(CostsTest, ReadingLeavesNothingBehind) {
  const auto job = newJob();
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  char damaged[] = "\x01\xFF";
  for (std::uint32_t i = 0; i < 500; ++i) {
    KV7_APPLICATION record;
    std::strcpy(record.ApplID, "Survey");
    // Five records get 15000 and 495 get 15001, all with the same damaged settings. Reading for
    // 15000 therefore makes the filter reject nearly everything.
    record.Type = i % 100 == 0 ? 15000 : 15001;
    record.settings = damaged;
    record.settingsSize = sizeof damaged;
    ASSERT_EQ(KV7_Add(handle, record), KV7_OK);
  }
  inTransaction([&] {
    // These have sound settings with a long text, so that reading whole objects is measured as
    // well.
    for (int i = 0; i < 500; ++i) {
      createObject<ApplicationC>(&job->database, L"Survey", 0, 15002)
          ->getGenericSettings("Settings")
          ->setVariant("text", VariantC(VariantC::VT_ASCIIString, std::string(200, 'x').c_str(),
                                        VariantC::wholeText));
    }
  });
  const d_ExtentC<ApplicationC> extent(&job->database);
  const auto readAll = [&](std::uint32_t type) {
    inTransaction([&] {
      const ApplTypeFilterC filter(type, false);
      d_IteratorC<ApplicationC> iterator;
      extent.select(&filter, nullptr, iterator);
      for (; iterator.not_done(); iterator.advance()) {
        // Getting the pointer is what reads the object, and damaged settings must then give error
        // 30007. The error is caught for each element, so the walk goes on behind it.
        const std::uint32_t error = errorOf([&] { (void)iterator.get_element().ptr(); });
        ASSERT_EQ(error, type == 15002 ? 0u : 30007u);
      }
    });
  };
  std::size_t before = 0;
  for (int round = 0; round < 50; ++round) {  // 20,000 records of each kind
    // The first ten rounds let caches and pools grow to their size; only the forty after them are
    // measured.
    if (round == 10) {
      before = allocatedBytes();
    }
    for (const std::uint32_t type : {15000u, 15001u, 15002u}) {
      readAll(type);
    }
  }
  // Forty rounds over 500 sound objects make 20,000 reads, so even a single byte lost in each
  // would go far beyond the 5,000 allowed.
  EXPECT_LT(allocatedBytes(), before + 5'000);
}
