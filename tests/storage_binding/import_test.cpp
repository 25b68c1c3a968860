// Copies between jobs on real files, and the files that make up a job.
#include <surveyjob/errors.h>

#include "object_layer/catalogue/job.h"
#include "object_layer/core/extent.h"
#include "object_layer/error_of.h"
#include "object_layer/import/memento.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/survey_day.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

struct ImportedTest : DatabaseTest {
  std::uint32_t importDay() {
    return JobC::importApplications(&field->database, &office->database, memento, nullptr, false);
  }
  std::uint32_t importPoints() {
    return JobC::importTechnicalPoints(&field->database, &office->database, memento, nullptr,
                                       false);
  }

  std::unique_ptr<OpenJob> field = newJob("FIELD");
  std::unique_ptr<OpenJob> office = newJob("OFFICE");
  JobImportMementoC memento;
};

}  // namespace

TEST_F(ImportedTest, ADayIsWholeInAnotherJob) {
  inTransaction([&] { recordDay(field->database, 1200); });
  inTransaction([&] {
    const auto* const own = createObject<AbstractPointC>(&office->database, L"OWN");
    createObject<TechnicalPointC>(&office->database)->setAbstractPoint(d_RefC<AbstractPointC>(own));
  });
  const std::uint32_t objects = importDay() + importPoints();
  EXPECT_EQ(importDay() + importPoints(), 0u);
  inTransaction([&] {
    const std::uint32_t copied = expectCopies(field->database, memento);
    EXPECT_EQ(copied + 1201, objects);  // the points themselves are no elements of an extent
    EXPECT_EQ(expectWhole(office->database), copied + 1);
  });
}
