// Copies between jobs on real files, and the files that make up a job.
#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <csignal>
#include <cstring>
#include <filesystem>
#include <map>
#include <random>
#include <set>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/catalogue/job_file_enumerator.h"
#include "object_layer/catalogue/transformation_set.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/transaction.h"
#include "object_layer/error_of.h"
#include "object_layer/import/memento.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/point_result.h"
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
  // A TechnicalPointC is a position, and the AbstractPointC that it refers to carries the id.
  // Several positions can share one abstract point, so this makes two objects, but only the
  // position is counted in an extent.
  auto* const position = createObject<TechnicalPointC>(&job);
  position->setAbstractPoint(d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job, id)));
  return position;
}

// Makes a result in the same database as the application, which therefore has to be stored in the
// database of the point as well.
PointResultC* addResult(const ApplicationC* application, const d_RefC<TechnicalPointC>& point) {
  auto* const result =
      createObject<PointResultC>(application->getObjectId().getDatabase().getDatabase());
  result->setApplication(d_RefC<ApplicationC>(application));
  result->setTechnicalPoint(point);
  result->setRoleName("seen");
  return result;
}

// Copies all applications with what belongs to them and returns how many objects were copied. The
// memento knows what has come already, so a later call with the same one brings only the rest.
std::uint32_t importDay(OpenJob& field, OpenJob& office, JobImportMementoC& memento) {
  return JobC::importApplications(&field.database, &office.database, memento, nullptr, false);
}
// The same for the positions and their points. After importDay it brings those that no application
// needed.
std::uint32_t importPoints(OpenJob& field, OpenJob& office, JobImportMementoC& memento) {
  return JobC::importTechnicalPoints(&field.database, &office.database, memento, nullptr, false);
}

// Begins a transaction of its own, so it is called between the transactions of a test. Only
// elements of the extent are counted.
template <class T>
std::uint32_t count(OpenJob& job) {
  std::uint32_t number = 0;
  inTransaction([&] { number = d_ExtentC<T>(&job.database).cardinality(); });
  return number;
}

/// All files of a job, by their names.
std::map<std::string, Bytes> filesOf(const std::string& directory, const std::string& job) {
  std::map<std::string, Bytes> files;
  for (const auto& each : std::filesystem::directory_iterator(directory)) {
    // A job's files share its name and differ in their extension: "FIELD.X18" and "FIELD.X24" both
    // belong to "FIELD".
    if (each.path().stem() == job) {
      files[each.path().filename()] = getFile(each.path());
    }
  }
  return files;
}

/// Each measured point must be the one that its measurement was about.
void expectNoStrangers(d_DatabaseC& office) {
  d_IteratorC<ZNTMeasurementC> all;
  d_ExtentC<ZNTMeasurementC>(&office).setup_iterator(nullptr, all);
  for (d_RefC<ZNTMeasurementC> each; all.next(each);) {
    const TechnicalPointC& point = *each->getResultTechPoint().ptr();
    // The distance tells which point was measured: one of 27 and a bit is cut to 27, and 27 - 20
    // gives "P7". A copy that refers to a wrong point is found this way even if the reference
    // itself is valid.
    const auto number = static_cast<int>(each->getZNTMeasData().getSlopeDistance()) - 20;
    EXPECT_EQ(point.getAbstractPoint()->getPointId(), L"P" + std::to_wstring(number));
    EXPECT_STREQ(point.getCreatorApplication()->getApplId(), L"Survey");
    EXPECT_STREQ(each->getApplication()->getApplId(), L"Survey");
  }
}

// Two open jobs in one directory and the memento of the imports between them. The memento lives as
// long as the test, so that calls in a row act as a continued import; a test that wants a fresh
// start makes its own.
struct ImportedTest : DatabaseTest {
  // The office has a point with the same id that is not the copy of the field's point, so the
  // import must stop and not mix the two.
  void expectRefusal() {
    EXPECT_EQ(errorOf([&] { importPoints(*field, *office, memento); }), ERR_Duplicate_Key);
  }

  std::unique_ptr<OpenJob> field = newJob("FIELD");
  std::unique_ptr<OpenJob> office = newJob("OFFICE");
  JobImportMementoC memento;
};

}  // namespace

TEST_F(ImportedTest, ADayIsWholeInAnotherJob) {
  inTransaction([&] { recordDay(field->database, 1200); });
  inTransaction([&] { addPoint(office->database, L"OWN"); });
  // The old job is let go first. With the assignment alone the new one would be opened while the
  // old one still is.
  field = nullptr;
  // Read-only access must be enough for the source, since an import writes nothing there.
  field = std::make_unique<OpenJob>(directory, "FIELD", AS_Read_Only);
  const std::uint32_t objects =
      importDay(*field, *office, memento) + importPoints(*field, *office, memento);
  // The memento knows all the copies, so a repetition brings nothing.
  EXPECT_EQ(importDay(*field, *office, memento) + importPoints(*field, *office, memento), 0u);
  inTransaction([&] {
    const std::uint32_t copied = expectCopies(field->database, memento);
    EXPECT_EQ(copied + 1201, objects);  // the points themselves are no elements of an extent
    // The one more is the office's own position OWN, which was there before the import.
    EXPECT_EQ(expectWhole(office->database), copied + 1);
  });
}

// The one that is selected names a point, of which another one is the creator.
TEST_F(ImportedTest, OnlySelectedApplicationsCome) {
  inTransaction([&] { recordDay(field->database, 3); });
  // Selects by the type of the application; the one with the points has type 15000.
  const ApplTypeFilterC check(15001, false);
  JobC::importApplications(&field->database, &office->database, memento, &check, false);
  EXPECT_EQ(count<ApplicationC>(*office), 1u);
  inTransaction([&] {
    expectWhole(office->database);
    const TechPointIdFilterC named(L"P2", false);
    const auto point = d_ExtentC<TechnicalPointC>(&office->database).select_element(&named);
    // The position came because the selected application names it. Its creator did not come, so
    // the reference must be null and not lead to something missing in the office.
    EXPECT_TRUE(point->getCreatorApplication().is_null());
  });
}

TEST_F(ImportedTest, CodeListsAreCompleted) {
  const auto addGroup = [](OpenJob& job, const wchar_t* name) {
    auto* const group = createObject<CodeGroupC>(&job.database);
    group->setName(name);
    return group;
  };
  // Sets the code without a shortcut at first; the callers that want one set it on the returned
  // code.
  const auto addCode = [](OpenJob& job, const wchar_t* id, const CodeGroupC* group) {
    auto* const code = createObject<CodeDescriptorC>(&job.database, id);
    code->setIntendedUse(1);
    code->setShortCut(CodeDescriptorC::noShortCut);
    code->setCodeGroup(d_RefC<CodeGroupC>(group));
    return code;
  };
  d_RefC<CodeGroupC> walls;
  inTransaction([&] {
    const CodeGroupC* const trees = addGroup(*field, L"Trees");
    for (int i = 0; i < 1500; ++i) {
      addCode(*field, (L"T" + std::to_wstring(i)).c_str(), trees);
    }
    walls = d_RefC<CodeGroupC>(addGroup(*field, L"Walls"));
    addCode(*field, L"WALL", walls.ptr())->setShortCut(7);
    addCode(*office, L"T100", addGroup(*office, L"Trees"));
    // The office uses shortcut 7 for FENCE, which collides with that of WALL in the field.
    addCode(*office, L"FENCE", nullptr)->setShortCut(7);
  });
  std::uint32_t copied = 0, found = 0;
  // The field has 1501 codes. T100 is there by its name and WALL is held up by its shortcut, which
  // makes 2 found and 1499 copied. The group "Walls" comes all the same and makes the returned
  // number 1500.
  EXPECT_EQ(JobC::importCodeDescriptors(&field->database, &office->database, memento, copied, found,
                                        nullptr),
            1500u);  // with the group of the walls
  EXPECT_EQ(copied, 1499u);
  EXPECT_EQ(found, 2u);
  EXPECT_EQ(count<CodeGroupC>(*office), 2u);
  // The office's own two codes and the 1499 copies.
  EXPECT_EQ(count<CodeDescriptorC>(*office), 1501u);
  inTransaction([&] { expectWhole(office->database); });

  // The office makes the group anew before the next code of it comes.
  inTransaction([&] {
    d_Ref_AnyC copy;
    // Leads from the group in the field to its copy in the office, which is then deleted there.
    memento.mapReference(walls, copy);
    copy.delete_object();
    // Stores the deletion before a group with the same name is made.
    d_TransactionC::current()->checkpoint();
    addGroup(*office, L"Walls");
    addCode(*field, L"BRICK", walls.ptr());
  });
  // Only BRICK is copied. The copy that the memento knew is gone, and the office's new group of
  // the same name takes its place, so no third group appears.
  EXPECT_EQ(JobC::importCodeDescriptors(&field->database, &office->database, memento, copied, found,
                                        nullptr),
            1u);
  // 1502 codes and 2 groups.
  inTransaction([&] { EXPECT_EQ(expectWhole(office->database), 1504u); });
}

// Jobs and the systems that the jobs of a directory share are alike here.
TEST_F(ImportedTest, CoordinateSystemsGoAnywhere) {
  const char* const shared = field->connection.getGlobalTrafoSetName();
  const auto openShared = [&](const std::string& place) {
    auto job = std::make_unique<OpenJob>(place);
    // KV7_Create makes the shared systems in the directory that was set last, so this has to come
    // before it for each place.
    EXPECT_EQ(KV7_SetWorkDB(place.c_str()), KV7_OK);
    EXPECT_EQ(KV7_Create(short{0}), KV7_OK);
    job->database.open(shared, AS_Read_Write);
    return job;
  };
  std::filesystem::create_directories(directory + "elsewhere");
  const auto here = openShared(directory);
  const auto there = openShared(directory + "elsewhere/");
  std::vector<d_RefC<TransformationSetC>> sets;
  // The references stay valid for the whole test, since the job that they lead to is kept open.
  inTransaction([&] { sets = recordCoordinateSystems(here->database); });
  const auto import = [&](std::size_t i, OpenJob& job, JobImportMementoC& run) {
    return JobC::importTransformationSet(sets[i], &job.database, run);
  };
  EXPECT_EQ(import(0, *there, memento), 8u);
  // The second set needs only itself: everything it refers to came with the first one, which the
  // memento knows. So the one ellipsoid is not doubled.
  EXPECT_EQ(import(1, *there, memento), 1u);
  EXPECT_EQ(count<EllipsoidC>(*there), 1u);
  inTransaction([&] {
    EXPECT_EQ(expectCopies(here->database, memento), 9u);
    EXPECT_EQ(expectWhole(there->database), 9u);
  });
  // A memento speaks of one destination. The office needs its own, or copies that stand in the
  // other directory would count as having come here.
  JobImportMementoC intoJob;
  EXPECT_EQ(import(0, *office, intoJob), 8u);
  inTransaction([&] { EXPECT_EQ(expectWhole(office->database), 8u); });
  const auto getSet = [&] {
    d_IteratorC<TransformationSetC> set;
    d_ExtentC<TransformationSetC>(&office->database).setup_iterator(nullptr, set);
    return set.get_element();
  };
  // The surveyor chooses another system for the job, and then the first one again.
  for (const std::size_t i : {1, 0}) {
    inTransaction([&] { d_Ref_AnyC(getSet()).delete_object(); });
    EXPECT_EQ(import(i, *office, intoJob), 1u);
    EXPECT_EQ(import(i, *office, intoJob), 0u);
    inTransaction([&] {
      EXPECT_STREQ(getSet()->getName(), sets[i]->getName());
      EXPECT_EQ(expectWhole(office->database), 8u);
    });
  }
  inTransaction([&] { d_Ref_AnyC(sets[1]).delete_object(); });  // while a surveyor chooses it
  // The source itself is gone now, which is reported and not passed over.
  EXPECT_EQ(errorOf([&] { import(1, *office, intoJob); }), ERR_Object_Not_Found);
}

// A point can go though a measurement and a result name it.
TEST_F(ImportedTest, DeletedPointsStopNothing) {
  inTransaction([&] {
    recordDay(field->database, 3);
    // Stores the objects, so that the extents below find them.
    d_TransactionC::current()->checkpoint();
    const d_RefC<ApplicationC> application =
        d_ExtentC<ApplicationC>(&field->database).select_element(nullptr);
    const TechPointIdFilterC named(L"P0", false);
    d_IteratorC<TechnicalPointC> each;
    d_ExtentC<TechnicalPointC>(&field->database).select(&named, nullptr, each);
    for (d_RefC<TechnicalPointC> position; each.next(position);) {
      // Lets a result name the position just before it is deleted; a measurement of the day names
      // it already.
      application->getGenericResult("Seen")->setVariant(
          "point", VariantC(VariantC::VT_TechPointRef, position));
      position.delete_object();
    }
  });
  importDay(*field, *office, memento);
  // Of the three measurements the one of P0 is left out, as its point no longer exists. Everything
  // else comes.
  EXPECT_EQ(count<ZNTMeasurementC>(*office), 2u);
  inTransaction([&] { expectWhole(office->database); });
}

// The office deletes a point that came in the morning; work of the afternoon names it.
TEST_F(ImportedTest, WhatNewWorkNamesComesAgain) {
  d_RefC<TechnicalPointC> seen, other;
  // Makes an application with one result. The result is about one point, and mentions the other
  // one only as a value among its data; the test depends on this difference.
  const auto measure = [&](const wchar_t* name) {
    auto* const application = createObject<ApplicationC>(&field->database, name, 0, 15000);
    addResult(application, seen)
        ->getGenericPointResData("Data")
        ->setVariant("other", VariantC(VariantC::VT_TechPointRef, other));
  };
  inTransaction([&] {
    seen = addPoint(field->database, L"SEEN");
    other = addPoint(field->database, L"OTHER");
    measure(L"Morning");
  });
  importDay(*field, *office, memento);
  importPoints(*field, *office, memento);
  inTransaction([&] {
    // The result goes first, since it names the position that is deleted after it.
    d_ExtentC<PointResultC>(&office->database).select_element(nullptr).delete_object();
    d_TransactionC::current()->checkpoint();
    d_IteratorC<TechnicalPointC> each;
    d_ExtentC<TechnicalPointC>(&office->database).setup_iterator(nullptr, each);
    for (d_RefC<TechnicalPointC> position; each.next(position);) {
      // Has to be fetched before the position goes, because it is reached through it.
      d_RefC<AbstractPointC> point = position->getAbstractPoint();
      position.delete_object();
      point.delete_object();
    }
  });
  inTransaction([&] { measure(L"Afternoon"); });
  // SEEN comes once more because the new result is about it. OTHER is only mentioned and stays
  // away.
  EXPECT_EQ(importDay(*field, *office, memento), 4u);  // application, result, point, position
  // What the office has deleted is not brought back merely because the field still has it.
  EXPECT_EQ(importPoints(*field, *office, memento), 0u);
  EXPECT_EQ(count<TechnicalPointC>(*office), 1u);
  EXPECT_EQ(count<PointResultC>(*office), 1u);
  inTransaction([&] {  // the field goes on with an application that has come
    // This application has its copy in the office, so only the new result is copied and is put to
    // that copy.
    const ApplicationC* const morning =
        d_ExtentC<ApplicationC>(&field->database).select_element(nullptr).ptr();
    addResult(morning, seen);
  });
  EXPECT_EQ(importDay(*field, *office, memento), 1u);
  inTransaction([&] { expectWhole(office->database); });
}

// Both jobs have averaged a point since it came.
TEST_F(ImportedTest, EachJobKeepsItsAverages) {
  inTransaction([&] { addPoint(field->database, L"P"); });
  importPoints(*field, *office, memento);
  // Adds a second position to the same point in each job, so both sides now have an average that
  // the other one doesn't know.
  for (OpenJob* const job : {office.get(), field.get()}) {
    inTransaction([&] {
      auto* const average = createObject<TechnicalPointC>(&job->database);
      average->setAbstractPoint(
          d_ExtentC<TechnicalPointC>(&job->database).select_element(nullptr)->getAbstractPoint());
      average->setCoordinateClass(30);
    });
  }
  inTransaction([&] { addPoint(field->database, L"NEXT"); });
  // The point NEXT and its position. The field's average is not among them.
  EXPECT_EQ(importPoints(*field, *office, memento), 2u);
  // The copy of P, the office's own average and NEXT.
  EXPECT_EQ(count<TechnicalPointC>(*office), 3u);
}

namespace {

// Takes the id literally, without wildcards, and returns one position even if the point has
// several. Needs a transaction, and objects that are stored already.
d_RefC<TechnicalPointC> find(OpenJob& job, const wchar_t* id) {
  const TechPointIdFilterC named(id, false);
  return d_ExtentC<TechnicalPointC>(&job.database).select_element(&named);
}

// Adds another position to the point with this id. The first one must be stored before, or it
// would not be found, hence the checkpoints in the callers.
d_RefC<TechnicalPointC> measureAgain(OpenJob& job, const wchar_t* id) {
  auto* const position = createObject<TechnicalPointC>(&job.database);
  position->setAbstractPoint(find(job, id)->getAbstractPoint());
  return d_RefC<TechnicalPointC>(position);
}

// Hangs a position on another point. The point that it leaves stays, possibly without any
// position; no number changes.
void moveFirst(OpenJob& job, const wchar_t* from, const wchar_t* to) {
  find(job, from)->setAbstractPoint(find(job, to)->getAbstractPoint());
}

/// With its only position.
void deletePoint(OpenJob& job, const wchar_t* id) {
  d_RefC<TechnicalPointC> position = find(job, id);
  // Kept before the position is deleted, since there is no other way from here to the point.
  d_RefC<AbstractPointC> point = position->getAbstractPoint();
  position.delete_object();
  point.delete_object();
}

void markDeleted(OpenJob& job, const wchar_t* id) {
  // Marks the position and its point but leaves both in the job, unlike deletePoint.
  const d_RefC<TechnicalPointC> position = find(job, id);
  position->modifyStatus(TechnicalPointC::logDeleted, 0);
  position->getAbstractPoint()->modifyStatus(AbstractPointC::markedDeleted, 0);
}

}  // namespace

// One was deleted in the field, the first position of another one moved away in the office, that of
// the third one in both jobs: all have other numbers when they are measured anew. The office has
// marked another one as deleted, and has the first position of the last one elsewhere; the field
// has deleted the second one.
TEST_F(ImportedTest, PointsThatHaveComeTakeInWhatIsMeasuredAnew) {
  d_RefC<TechnicalPointC> second;
  inTransaction([&] {
    for (const wchar_t* const id :
         {L"DELETED", L"LEFT", L"CORRECTED", L"OTHER", L"MARKED", L"TWICE"}) {
      addPoint(field->database, id);
    }
    d_TransactionC::current()->checkpoint();
    second = measureAgain(*field, L"TWICE");
    measureAgain(*field, L"LEFT");
    measureAgain(*field, L"CORRECTED");
  });
  importPoints(*field, *office, memento);
  inTransaction([&] {
    deletePoint(*field, L"DELETED");
    moveFirst(*office, L"LEFT", L"OTHER");
    moveFirst(*office, L"CORRECTED", L"OTHER");
    moveFirst(*field, L"CORRECTED", L"OTHER");
    markDeleted(*office, L"MARKED");
    second.delete_object();
    moveFirst(*office, L"TWICE", L"OTHER");
  });
  // Closing the office drops what the open database held in memory. The memento alone must be
  // enough to find the copies again.
  office->database.close();
  office->database.open("OFFICE", AS_Read_Write);
  inTransaction([&] {
    addPoint(field->database, L"DELETED");
    measureAgain(*field, L"LEFT");
    measureAgain(*field, L"CORRECTED");
    measureAgain(*field, L"MARKED");
    measureAgain(*field, L"TWICE");
  });
  // One new position for each of the five ids. No point is among the new objects: each position is
  // put to the point that the office has already, even though DELETED has a new point with another
  // number in the field.
  EXPECT_EQ(importPoints(*field, *office, memento), 5u);
}

TEST_F(ImportedTest, APointIsNotTheOneThatHadItsId) {
  inTransaction([&] {
    for (const wchar_t* const id : {L"OLD", L"WRONG", L"OTHER"}) {
      addPoint(field->database, id);
    }
  });
  importPoints(*field, *office, memento);
  // The point that came as OLD is now called RIGHT in both jobs, and each job has a new OLD of its
  // own. These two have the same id but nothing to do with each other.
  for (OpenJob* const job : {office.get(), field.get()}) {  // both measure another one under its id
    inTransaction([&] {
      find(*job, L"OLD")->getAbstractPoint()->setPointId(L"RIGHT");
      addPoint(job->database, L"OLD");
    });
  }
  expectRefusal();
  // That the field no longer has the old point must not make the office's new OLD look like its
  // copy.
  inTransaction([&] { deletePoint(*field, L"RIGHT"); });
  expectRefusal();
  inTransaction([&] {  // the field corrects a measurement that the office has at WRONG
    deletePoint(*field, L"OLD");
    // Kept so that the point can be deleted once its position has moved to OTHER. The field then
    // has a new WRONG, while the office still has the old one with its position.
    d_RefC<AbstractPointC> left = find(*field, L"WRONG")->getAbstractPoint();
    moveFirst(*field, L"WRONG", L"OTHER");
    left.delete_object();
    addPoint(field->database, L"WRONG");
  });
  expectRefusal();
  // RIGHT, WRONG, OTHER and the office's new OLD: the three refusals have added nothing.
  EXPECT_EQ(count<TechnicalPointC>(*office), 4u);
}

TEST_F(ImportedTest, WhatIsMeasuredAnewReplacesOnlyItsOwnPoint) {
  inTransaction([&] {
    for (const wchar_t* const id : {L"MARKED", L"DELETED", L"COME", L"OTHER"}) {
      addPoint(field->database, id);
    }
    d_TransactionC::current()->checkpoint();
    // Gives COME a second position before the import, so the point can still be found when the
    // first one is moved away later.
    measureAgain(*field, L"COME");
  });
  importPoints(*field, *office, memento);
  inTransaction([&] {  // the office gives the id of a point that it has marked to its own one
    markDeleted(*office, L"MARKED");
    addPoint(office->database, L"OWN");
    deletePoint(*field, L"MARKED");
    // The deletion has to be stored before the id is used again in either job.
    d_TransactionC::current()->checkpoint();
    find(*office, L"OWN")->getAbstractPoint()->setPointId(L"MARKED");
    addPoint(field->database, L"MARKED");
  });
  // The office has two candidates for MARKED: the copy that it marked, and its own point, which
  // has the id now. The field's new point must not be put to the latter.
  expectRefusal();
  inTransaction([&] {  // the field gives the id of a point that it has deleted to one that has come
    deletePoint(*field, L"MARKED");
    deletePoint(*field, L"DELETED");
    moveFirst(*field, L"COME", L"OTHER");
    d_TransactionC::current()->checkpoint();
    measureAgain(*field, L"COME");
    // COME keeps its number and only changes its id. In the office that id still belongs to the
    // copy of the point that the field has deleted.
    find(*field, L"COME")->getAbstractPoint()->setPointId(L"DELETED");
  });
  expectRefusal();
}

// Another program has left a position whose values can't be read.
TEST_F(ImportedTest, DamageStopsAtItsRecord) {
  // The handle of the storage beneath the open job; with it a record can be written past the
  // object layer, which would not produce such a one.
  const short handle = KV7StorageC::of(field->database.getRegistryHandle()).getDbHandle();
  inTransaction([&] {
    addPoint(field->database, L"A");
    addPoint(field->database, L"B");
  });
  char cut[] = "\x01\xFF";
  KV7_PNTCOORD damaged;
  std::strcpy(damaged.info.PointID, "DAMAGED");
  damaged.coord.blob = cut;
  // Three bytes, as the zero at the end of the string counts too.
  damaged.coord.blobSize = sizeof cut;
  ASSERT_EQ(KV7_Add(handle, damaged, nullptr, nullptr), KV7_OK);
  inTransaction([&] { addPoint(field->database, L"C"); });

  // The import stops at the damaged record. A and B were stored before it and have come; C stands
  // behind it.
  EXPECT_EQ(errorOf([&] { importPoints(*field, *office, memento); }), ERR_Cannot_Read_Blob);
  EXPECT_EQ(count<TechnicalPointC>(*office), 2u);
  inTransaction([&] { expectWhole(office->database); });
  // A pattern for ids of a single character: it matches C but not DAMAGED, so the import gets past
  // the record. The 2 are the point and the position of C.
  const TechPointIdFilterC whole(L"?", true);
  EXPECT_EQ(
      JobC::importTechnicalPoints(&field->database, &office->database, memento, &whole, false), 2u);
}

TEST_F(ImportedTest, NeedsOpenJobs) {
  inTransaction([&] { addPoint(field->database, L"A"); });
  office = nullptr;
  office = std::make_unique<OpenJob>(directory, "OFFICE", AS_Read_Only);
  // Each call uses the state that the two jobs have at that moment, so the cases below differ only
  // in what was opened or closed in between.
  const auto error = [&] { return errorOf([&] { importPoints(*field, *office, memento); }); };
  EXPECT_EQ(error(), ERR_Cannot_Open_Database);
  office->database.close();
  EXPECT_EQ(error(), ERR_Cannot_Open_Database);
  office->database.open("OFFICE", AS_Read_Write);
  field->database.close();
  // A closed source has another error than a closed or read-only destination.
  EXPECT_EQ(error(), ERR_Not_Connected);
  field->database.open("FIELD", AS_Read_Write);
  // The refusals have left nothing behind that would hinder the import once both jobs are open.
  EXPECT_EQ(error(), 0u);
}

// A point that the destination has already, under a number of its own.
TEST_F(ImportedTest, GoesOnWhenTheCauseIsMended) {
  inTransaction([&] { recordDay(field->database, 50); });
  inTransaction([&] { addPoint(office->database, L"P20"); });
  // The import gets as far as P20 and stops there; what came before it stays in the office.
  EXPECT_EQ(errorOf([&] { importDay(*field, *office, memento); }), ERR_Duplicate_Key);
  const std::uint32_t applications = count<ApplicationC>(*office);
  JobImportMementoC anew;  // the points that have come are in its way
  // An empty memento doesn't recognise the copies of the first try, so it meets them as foreign
  // points. It must stop without bringing the application a second time.
  EXPECT_EQ(errorOf([&] { importDay(*field, *office, anew); }), ERR_Duplicate_Key);
  EXPECT_EQ(count<ApplicationC>(*office), applications);
  inTransaction([&] {
    expectWhole(office->database);
    const TechPointIdFilterC taken(L"P20", false);
    const auto own = d_ExtentC<TechnicalPointC>(&office->database).select_element(&taken);
    // Mends the cause: the id P20 is free for the point from the field.
    own->getAbstractPoint()->setPointId(L"OWN");
  });
  inTransaction([&] {  // the field goes on
    const ApplTypeFilterC survey(15000, false);
    // Changes an application that may have come in part already, to see that the continued import
    // also brings what was added since.
    const VariantC station(VariantC::VT_TechPointRef,
                           d_ExtentC<TechnicalPointC>(&field->database).select_element(nullptr));
    d_ExtentC<ApplicationC>(&field->database)
        .select_element(&survey)
        ->getGenericResult("Day")
        ->setVariant("station", station);
  });
  importDay(*field, *office, memento);
  importPoints(*field, *office, memento);
  inTransaction([&] {
    // The office has one position more than was copied, its own one.
    EXPECT_EQ(expectCopies(field->database, memento) + 1, expectWhole(office->database));
  });
}

// An application whose first measurement is refused.
TEST_F(ImportedTest, WhatIsRefusedLeavesNothing) {
  const ApplTypeFilterC survey(15000, false);
  inTransaction([&] {
    recordDay(field->database, 1);
    d_TransactionC::current()->checkpoint();
    const auto application = d_ExtentC<ApplicationC>(&field->database).select_element(&survey);
    // Without these two the application has less to bring before its first measurement, where the
    // refusal comes.
    application->setInstrumentInfo({});
    application->setInstrumentSetup({});
    // The office has a point with the id that the day uses for its station.
    addPoint(office->database, L"STATION");
  });
  EXPECT_EQ(errorOf([&] {
              JobC::importApplications(&field->database, &office->database, memento, &survey,
                                       false);
            }),
            ERR_Duplicate_Key);
  // Only the office's STATION is left. An application without any of its measurements would make
  // this 2.
  inTransaction([&] { EXPECT_EQ(expectWhole(office->database), 1u); });
}

// The office deletes the half that has come.
TEST_F(ImportedTest, AnApplicationComesAgainForTheRestOfItsLog) {
  inTransaction([&] {
    const auto* const application = createObject<ApplicationC>(&field->database, L"A", 0, 15000);
    for (const wchar_t* const id : {L"P1", L"P2"}) {
      addResult(application, d_RefC<TechnicalPointC>(addPoint(field->database, id)));
    }
    // Stops the import at the second result, after the application and its first result have come.
    addPoint(office->database, L"P2");
  });
  EXPECT_EQ(errorOf([&] { importDay(*field, *office, memento); }), ERR_Duplicate_Key);
  inTransaction([&] {
    // The result names the application, so it is deleted first.
    d_ExtentC<PointResultC>(&office->database).select_element(nullptr).delete_object();
    d_ExtentC<ApplicationC>(&office->database).select_element(nullptr).delete_object();
    const TechPointIdFilterC own(L"P2", false);
    d_ExtentC<TechnicalPointC>(&office->database)
        .select_element(&own)
        ->getAbstractPoint()
        ->setPointId(L"OWN");
  });
  // The application is needed again for the result of P2, and comes with it, the point and its
  // position. The result of P1, which had come and was deleted by the office, is not repeated.
  EXPECT_EQ(importDay(*field, *office, memento), 4u);  // application, result, point, position
}

namespace {

// Runs one import in a process that can be killed. The memento begins empty, since each round gets
// a new copy of both jobs.
const ChildProgram importer("importer", [](ChildContext& context) {
  startStorageBinding();
  OpenJob field(context.arguments[0], "FIELD", AS_Read_Only);
  OpenJob office(context.arguments[0], "OFFICE");
  JobImportMementoC memento;
  importDay(field, office, memento);
  return 0;
});

}  // namespace

TEST_F(ImportedTest, AKillLeavesWholeJobs) {
  inTransaction([&] { recordDay(field->database, 700); });
  inTransaction([&] { addPoint(office->database, L"OWN"); });
  // Both jobs are closed before their files are read, so that the copies are complete and can be
  // opened in another directory.
  field = nullptr;
  office = nullptr;
  const auto source = filesOf(directory, "FIELD"), destination = filesOf(directory, "OFFICE");
  // A fixed seed, so that the rounds ask for the same numbers in every run.
  std::mt19937 random(1);
  bool isCutShort = false;
  for (int round = 0; round < 12; ++round) {
    SCOPED_TRACE(round);
    // Each round has its own directory, so nothing that an earlier kill left can influence it.
    const std::string own = directory + std::to_string(round) + '/';
    std::filesystem::create_directories(own);
    for (const auto& files : {source, destination}) {
      for (const auto& [name, bytes] : files) {
        putFile(own + name, bytes);
      }
    }
    // The first of the two numbers lies between 1 and 160, since the remainder goes from 0 to 159.
    ChildProcess child(importer, {own}, {1 + random() % 160, static_cast<std::uint32_t>(random())});
    const int status = child.wait();
    // The child either came to its end or was killed. Any other status means that it failed by
    // itself.
    EXPECT_TRUE(status == 0 || status == -SIGKILL) << status;
    isCutShort = isCutShort || status != 0;
    // Whatever happened, the source is the same byte for byte.
    EXPECT_EQ(filesOf(own, "FIELD"), source);
    OpenJob left(own, "OFFICE");
    inTransaction([&] {
      // At least OWN must be left; how much of the day came depends on the moment of the kill.
      EXPECT_GE(expectWhole(left.database), 1u);
      expectNoStrangers(left.database);
    });
  }
  // If every child had finished, the rounds would have said nothing about kills.
  EXPECT_TRUE(isCutShort);
}

// Whatever the disk refuses once, the next call brings it.
TEST_F(ImportedTest, GoesOnWhenTheDiskDoes) {
  inTransaction([&] { recordDay(field->database, 300); });
  std::uint32_t failures = 0;
  // Tries the calls 1, 5, 9 and so on up to 89, which makes 23 rounds.
  for (std::uint64_t call = 1; call < 90; call += 4) {
    SCOPED_TRACE(call);
    // A new destination for each round, with a memento of its own to go with it.
    const std::unique_ptr<OpenJob> copy = newJob(("COPY" + std::to_string(call)).c_str());
    JobImportMementoC run;
    const auto importAll = [&] {
      importDay(*field, *copy, run);
      importPoints(*field, *copy, run);
    };
    {
      TestDisk disk(false);
      disk.failAt(call, surveyjob::platform::FileError::diskFull);
      // Adds 1 for a failed round. The import may also succeed, when the failing call was not
      // reached or did no harm.
      failures += errorOf(importAll) != 0;
    }
    // The same call with the same memento, now with a working disk: it must bring the rest without
    // doubling what had come.
    importAll();
    inTransaction(
        [&] { EXPECT_EQ(expectCopies(field->database, run), expectWhole(copy->database)); });
  }
  // Guards the test itself: more than 5 of the 23 rounds must really have failed.
  EXPECT_GT(failures, 5u);
}

namespace {

// Stores in a job of its own, object by object, until the parent says that it is enough.
const ChildProgram neighbour("neighbour", [](ChildContext& context) {
  startStorageBinding();
  OpenJob job(context.arguments[0], "OTHER");
  // The parent stops the loop through counter 1. Counter 0 goes up after each commit, so it counts
  // only what has been stored.
  while (context.counters[1] == 0) {
    inTransaction([&] { createObject<ApplicationC>(&job.database, L"Other", 0, 15000); });
    ++context.counters[0];
  }
  return 0;
});

}  // namespace

TEST_F(ImportedTest, OthersWaitForOneGroupAtMost) {
  inTransaction([&] { recordDay(field->database, 5000); });
  newJob("OTHER");
  ChildProcess other(neighbour, {directory});
  // Waits for the first commit, so that the start of the child is not part of what is measured.
  ASSERT_TRUE(other.waitForCounter(0, 1));
  FileInfoC file;
  // The other process has the database open, so its files can't be listed now.
  EXPECT_EQ(
      errorOf([&] { field->connection.getStorage()->queryDatabaseFile("OTHER", file, false); }),
      ERR_Database_Locked);
  const std::uint64_t before = other.counter(0);
  const std::uint32_t objects = importDay(*field, *office, memento);
  const std::uint64_t stored = other.counter(0) - before;
  // Ends the child before the result is judged, so that it doesn't go on when the expectation
  // fails.
  other.counter(1) = 1;
  EXPECT_EQ(other.wait(), 0);
  // For example, 23000 objects make 23 groups of 1000, and half of that, cut to 11, is asked for:
  // the neighbour must get to store about once in every other group.
  EXPECT_GE(stored, objects / 1000 / 2);  // half of them, since the system has its moods
}

TEST_F(ImportedTest, AllFilesAreTheJob) {
  std::uint32_t objects = 0;
  inTransaction([&] {
    recordDay(field->database, 10);
    recordDay(office->database, 2);
    // Everything has to be stored before it is counted, as the number is compared with that of the
    // copied job at the end.
    d_TransactionC::current()->checkpoint();
    objects = expectWhole(field->database);
  });
  // With both jobs closed, their files no longer change and may be listed and copied.
  field = nullptr;
  office = nullptr;

  // Two lists in turn, each through a connection of its own.
  struct ListT {
    const char* name;
    std::unique_ptr<ConnectionC> connection = std::make_unique<ConnectionC>();
    std::unique_ptr<JobFileEnumeratorC> files = std::make_unique<JobFileEnumeratorC>();
    std::set<std::string> found = {};
    bool isOver = false;
  } lists[] = {{"FIELD"}, {"OFFICE"}};
  for (ListT& list : lists) {
    list.connection->selectStorageType(nullptr);
    list.connection->connect(directory.c_str());
    list.files->useConnection(list.connection.get());
  }
  // The two lists advance by turns, so each enumerator must keep its own position and may not
  // share it with the other.
  while (!lists[0].isOver || !lists[1].isOver) {
    for (ListT& list : lists) {
      FileInfoC file;
      if (!list.isOver) {
        // An empty set means that the list has not begun. After a successful first() it has an
        // entry, so next() follows from then on.
        list.isOver =
            list.found.empty() ? !list.files->first(file, list.name, 15) : !list.files->next(file);
      }
      if (!list.isOver) {
        list.found.insert(std::filesystem::path(file.name).filename());
      }
    }
  }
  // The two lists are taken down in opposite orders: here the connection goes before its
  // enumerator, in the other one the enumerator goes first. Both must be possible.
  lists[0].connection = nullptr;
  lists[1].files = nullptr;

  const std::string archive = directory + "archive/";
  std::filesystem::create_directories(archive);
  for (const ListT& list : lists) {
    std::set<std::string> all;
    for (const auto& [name, bytes] : filesOf(directory, list.name)) {
      all.insert(name);
    }
    // Neither a file too few nor one too many: the list must agree with what stands in the
    // directory.
    EXPECT_EQ(list.found, all);
  }
  // Copies just the files that were listed. That the copy opens and has the same number of objects
  // shows that they are enough.
  for (const std::string& name : lists[0].found) {
    std::filesystem::copy_file(directory + name, archive + name);
  }
  OpenJob copy(archive, "FIELD");
  inTransaction([&] { EXPECT_EQ(expectWhole(copy.database), objects); });
}
