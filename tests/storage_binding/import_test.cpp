// Copies between jobs on real files, and the files that make up a job.
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <cstring>
#include <filesystem>
#include <map>
#include <random>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/catalogue/job_file_enumerator.h"
#include "object_layer/catalogue/transformation_set.h"
#include "object_layer/core/extent.h"
#include "object_layer/error_of.h"
#include "object_layer/import/memento.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "object_layer/survey/znt_measurement.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/storage.h"
#include "storage_binding/survey_day.h"
#include "support/disk.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

/// A position of a new point.
TechnicalPointC* addPoint(d_DatabaseC& job, const wchar_t* id) {
  auto* const position = createObject<TechnicalPointC>(&job);
  position->setAbstractPoint(d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job, id)));
  return position;
}

std::uint32_t importDay(OpenJob& field, OpenJob& office, JobImportMementoC& memento) {
  return JobC::importApplications(&field.database, &office.database, memento, nullptr, false);
}
std::uint32_t importPoints(OpenJob& field, OpenJob& office, JobImportMementoC& memento) {
  return JobC::importTechnicalPoints(&field.database, &office.database, memento, nullptr, false);
}

template <class T>
std::uint32_t count(OpenJob& job) {
  std::uint32_t number = 0;
  inTransaction([&] { number = d_ExtentC<T>(&job.database).cardinality(); });
  return number;
}

struct ImportedTest : DatabaseTest {
  std::unique_ptr<OpenJob> field = newJob("FIELD");
  std::unique_ptr<OpenJob> office = newJob("OFFICE");
  JobImportMementoC memento;
};

}  // namespace

TEST_F(ImportedTest, ADayIsWholeInAnotherJob) {
  inTransaction([&] { recordDay(field->database, 1200); });
  inTransaction([&] { addPoint(office->database, L"OWN"); });
  field = nullptr;
  field = std::make_unique<OpenJob>(directory, "FIELD", AS_Read_Only);
  const std::uint32_t objects =
      importDay(*field, *office, memento) + importPoints(*field, *office, memento);
  EXPECT_EQ(importDay(*field, *office, memento) + importPoints(*field, *office, memento), 0u);
  inTransaction([&] {
    const std::uint32_t copied = expectCopies(field->database, memento);
    EXPECT_EQ(copied + 1201, objects);  // the points themselves are no elements of an extent
    EXPECT_EQ(expectWhole(office->database), copied + 1);
  });
}

TEST_F(ImportedTest, CodeListsAreCompleted) {
  const auto addGroup = [](OpenJob& job, const wchar_t* name) {
    auto* const group = createObject<CodeGroupC>(&job.database);
    group->setName(name);
    return group;
  };
  const auto addCode = [](OpenJob& job, const wchar_t* id, const CodeGroupC* group) {
    auto* const code = createObject<CodeDescriptorC>(&job.database, id);
    code->setIntendedUse(1);
    code->setShortCut(CodeDescriptorC::noShortCut);
    code->setCodeGroup(d_RefC<CodeGroupC>(group));
    return code;
  };
  inTransaction([&] {
    const CodeGroupC* const trees = addGroup(*field, L"Trees");
    for (int i = 0; i < 1500; ++i) {
      addCode(*field, (L"T" + std::to_wstring(i)).c_str(), trees);
    }
    addCode(*field, L"WALL", addGroup(*field, L"Walls"))->setShortCut(7);
    addCode(*office, L"T100", addGroup(*office, L"Trees"));
    addCode(*office, L"FENCE", nullptr)->setShortCut(7);
  });
  std::uint32_t copied = 0, found = 0;
  EXPECT_EQ(JobC::importCodeDescriptors(&field->database, &office->database, memento, copied, found,
                                        nullptr),
            1500u);  // with the group of the walls
  EXPECT_EQ(copied, 1499u);
  EXPECT_EQ(found, 2u);
  EXPECT_EQ(count<CodeGroupC>(*office), 2u);
  EXPECT_EQ(count<CodeDescriptorC>(*office), 1501u);
  inTransaction([&] { expectWhole(office->database); });
}

// Jobs and the systems that the jobs of a directory share are alike here.
TEST_F(ImportedTest, CoordinateSystemsGoAnywhere) {
  const char* const shared = field->connection.getGlobalTrafoSetName();
  const auto openShared = [&](const std::string& place) {
    auto job = std::make_unique<OpenJob>(place);
    EXPECT_EQ(KV7_SetWorkDB(place.c_str()), KV7_OK);
    EXPECT_EQ(KV7_Create(short{0}), KV7_OK);
    job->database.open(shared, AS_Read_Write);
    return job;
  };
  std::filesystem::create_directories(directory + "elsewhere");
  const auto here = openShared(directory);
  const auto there = openShared(directory + "elsewhere/");
  std::vector<d_RefC<TransformationSetC>> sets;
  inTransaction([&] { sets = recordCoordinateSystems(here->database); });
  const auto import = [&](std::size_t i, OpenJob& job, JobImportMementoC& run) {
    return JobC::importTransformationSet(sets[i], &job.database, run);
  };
  EXPECT_EQ(import(0, *there, memento), 8u);
  EXPECT_EQ(import(1, *there, memento), 1u);
  EXPECT_EQ(count<EllipsoidC>(*there), 1u);
  inTransaction([&] {
    EXPECT_EQ(expectCopies(here->database, memento), 9u);
    EXPECT_EQ(expectWhole(there->database), 9u);
  });
  JobImportMementoC intoJob;
  EXPECT_EQ(import(0, *office, intoJob), 8u);
  inTransaction([&] { EXPECT_EQ(expectWhole(office->database), 8u); });
}

// Another program has left a position whose values can't be read.
TEST_F(ImportedTest, DamageStopsAtItsRecord) {
  const short handle = KV7StorageC::of(field->database.getRegistryHandle()).getDbHandle();
  inTransaction([&] {
    addPoint(field->database, L"A");
    addPoint(field->database, L"B");
  });
  char cut[] = "\x01\xFF";
  KV7_PNTCOORD damaged;
  std::strcpy(damaged.info.PointID, "DAMAGED");
  damaged.coord.blob = cut;
  damaged.coord.blobSize = sizeof cut;
  ASSERT_EQ(KV7_Add(handle, damaged, nullptr, nullptr), KV7_OK);
  inTransaction([&] { addPoint(field->database, L"C"); });

  EXPECT_EQ(errorOf([&] { importPoints(*field, *office, memento); }), ERR_Cannot_Read_Blob);
  EXPECT_EQ(count<TechnicalPointC>(*office), 2u);
  inTransaction([&] { expectWhole(office->database); });
  const TechPointIdFilterC whole(L"?", true);
  EXPECT_EQ(
      JobC::importTechnicalPoints(&field->database, &office->database, memento, &whole, false), 2u);
}

// A point that the destination has already, under a number of its own.
TEST_F(ImportedTest, GoesOnWhenTheCauseIsMended) {
  inTransaction([&] { recordDay(field->database, 50); });
  inTransaction([&] { addPoint(office->database, L"P20"); });
  EXPECT_EQ(errorOf([&] { importDay(*field, *office, memento); }), ERR_Duplicate_Key);
  inTransaction([&] {
    expectWhole(office->database);
    const TechPointIdFilterC taken(L"P20", false);
    const auto own = d_ExtentC<TechnicalPointC>(&office->database).select_element(&taken);
    own->getAbstractPoint()->setPointId(L"OWN");
  });
  importDay(*field, *office, memento);
  importPoints(*field, *office, memento);
  inTransaction([&] {
    EXPECT_EQ(expectCopies(field->database, memento) + 1, expectWhole(office->database));
  });
}
