// What commits cost: one flush each, however many files they change, and none where the program
// does without.
#include <algorithm>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/database_fixture.h"
#include "support/disk.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using surveyjob::platform::FileCall;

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

std::ptrdiff_t flushesOf(const std::vector<DiskEvent>& events) {
  return std::ranges::count_if(events, [](const DiskEvent& event) {
    return event.call == FileCall::flush || event.call == FileCall::writeFlushed;
  });
}

}  // namespace

using CostsTest = DatabaseTest;

TEST_F(CostsTest, ACommitIsOneFlush) {
  newJob();
  OpenJob job(directory, "JOB");
  storeSome(job.database, 0);
  for (const bool isSynced : {true, false}) {
    SCOPED_TRACE(isSynced);
    job.database.setSpecificParameter("SecurityLevel", isSynced ? L"MEDIUM" : L"LOW");
    for (int i = 0; i < 20; ++i) {
      TestDisk disk;
      storeSome(job.database, (isSynced ? 1 : 2) * 100 + i);
      EXPECT_EQ(flushesOf(disk.events()), isSynced ? 1 : 0) << i;
    }
    job.database.close();
    job.database.open("JOB", AS_Read_Write);
  }
}
