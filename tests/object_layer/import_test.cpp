// Copies between jobs, and the files that make up a job.
#include <gtest/gtest.h>

#include <algorithm>
#include <set>
#include <string>

#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/catalogue/geoid_model.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/catalogue/job_attachment.h"
#include "object_layer/catalogue/job_file_enumerator.h"
#include "object_layer/catalogue/locg_model.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/catalogue/transformation_set.h"
#include "object_layer/core/transaction.h"
#include "object_layer/error_of.h"
#include "object_layer/import/memento.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/vector.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"
#include "object_layer/survey_queries.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Cuts each wide character down to one char, which is enough for the plain ASCII ids used here.
// The text must not be null.
std::string narrow(const wchar_t* text) {
  return std::string(text, text + std::wcslen(text));
}

/// What an object is and what it names, in words that are the same in every job.
class Story final : public PartsC {
public:
  // Does its work while it is built: the class id first, then a name or a time for the four kinds
  // known here, then the parts. listParts calls back into take, which builds a Story of its own
  // for each object it is given, with one less depth. Object ids stay out of the text, since a
  // copy may get another one.
  Story(d_ObjectC& object, int depth) : depth_(depth) {
    text = std::to_string(object.getObjectId().getClassId());
    if (const auto* const application = dynamic_cast<const ApplicationC*>(&object)) {
      text += narrow(application->getApplId());
    } else if (const auto* const point = dynamic_cast<const AbstractPointC*>(&object)) {
      text += narrow(point->getPointId()) + '/' + std::to_string(point->getStatus());
    } else if (const auto* const position = dynamic_cast<const TechnicalPointC*>(&object)) {
      text += '@' + std::to_string(position->getTimeStamp());
    } else if (const auto* const feature = dynamic_cast<const FeatureC*>(&object)) {
      text += narrow(feature->getFeatureId());
    }
    // The depth ends the walk when objects name each other in a circle. From 3 the text reaches
    // three references away; an object at depth 0 gives its name without its parts.
    if (depth > 0) {
      text += '(';
      object.listParts(*this);
      text += ')';
    }
  }

  std::string text;

private:
  void take(d_Ref_AnyC& reference) override {
    d_ObjectC* const object = reference.is_null() ? nullptr : reference.resolve();
    // A null reference and one whose object can't be found both read "- ". So a reference to a
    // deleted point tells the same as one that was never set, which the comparison of a copy with
    // its model relies on.
    text += object ? Story(*object, depth_ - 1).text + ' ' : "- ";
  }
  void take(GenericResultC* result) override {
    text += result ? '[' + std::string(result->getResultType()) + ' ' : "[] ";
    for (const auto& [key, value] : result ? result->getPairs() : GenericResultC::Pairs()) {
      // The type of a value is told, not the value itself. A reference also gets the story of its
      // object, through the same take as the direct parts.
      text += key + '=' + std::to_string(value.getValueType()) + ' ';
      if (value.isReference()) {
        d_Ref_AnyC target(value.getReference());
        take(target);
      }
    }
    text += result ? "] " : "";
  }

  int depth_;
};

// Holds two jobs in one set of storages and the memento that carries the knowledge of earlier
// copies from one import to the next. create puts new objects into the job that current points to,
// so a test that fills another job has to change current first.
struct ImportTest : testing::Test {
  ImportTest() { teachSurveyQueries(storages); }

  template <class T>
  T* create() {
    return createObject<T>(&current->database);
  }
  template <class T>
  static d_RefC<T> ref(const T* object) {
    return d_RefC<T>(object);
  }
  // Makes two objects, the point and its identity, which matters for the counts that the tests
  // expect. The caller must have a transaction open. The creator may be null.
  TechnicalPointC* createPoint(const wchar_t* id, double time, ApplicationC* creator) {
    auto* const point = create<TechnicalPointC>();
    auto* const identity = create<AbstractPointC>();
    identity->setPointId(id);
    point->setAbstractPoint(ref(identity));
    point->setTimeStamp(time);
    point->setCreatorApplication(ref(creator));
    return point;
  }

  /// A day in the field with two applications; with or without what no import takes along.
  void createDay(MemoryJob& job, bool withWhatStays) {
    // Stays set after the return: later calls of create go into this job too.
    current = &job;
    d_TransactionC transaction;
    transaction.begin();
    auto* const first = create<ApplicationC>();
    first->setApplId(L"set-up");
    auto* const second = create<ApplicationC>();
    second->setApplId(L"survey");
    auto* const instrument = create<InstrumentInfoC>();
    auto* const station = createPoint(L"S1", 1, first);
    auto* const setup = create<ZNTInstrumentSetupC>();
    setup->setInstrumentInfo(ref(instrument));
    setup->setStationTechPoint(ref(station));
    second->setInstrumentSetup(ref(setup));
    auto* const calibration = create<ZNTCalibrationC>();
    calibration->setInstrumentInfo(ref(instrument));
    for (int i = 0; i < 3; ++i) {
      auto* const measurement = create<ZNTMeasurementC>();
      measurement->setApplication(ref(second));
      measurement->setZNTInstrumentSetup(ref(setup));
      measurement->setZNTCalibration(ref(calibration));
      measurement->setResultTechPoint(
          ref(createPoint((L"P" + std::to_wstring(i)).c_str(), 10 + i, second)));
    }
    auto* const vector = create<VectorC>();
    vector->setBasePoint(ref(createPoint(L"START", 19, second)));
    vector->setEndPoint(ref(createPoint(L"END", 20, second)));
    auto* const feature = create<FeatureC>();
    feature->setFeatureId(L"road");
    feature->setCreatorApplication(ref(second));
    feature->getGenericResult("of the road")->setVariant("width", VariantC(7, 3.5f, 1));
    auto* const featureResult = create<FeatureResultC>();
    featureResult->setApplication(ref(second));
    featureResult->setFeature(ref(feature));
    FeatureC* stranger = nullptr;
    TechnicalPointC* deleted = nullptr;
    // Adds what an import of applications leaves behind: a measurement whose result point gets
    // deleted, the back side point of the setup, settings without content, a free code and a
    // feature that names no application.
    if (withWhatStays) {
      deleted = createPoint(L"BAD", 15, second);
      auto* const measurement = create<ZNTMeasurementC>();
      measurement->setApplication(ref(second));
      measurement->setResultTechPoint(ref(deleted));
      setup->setBackSideTechPoint(ref(createPoint(L"FAR", 2, first)));
      second->getGenericSettings("empty one");
      create<FreeCodeC>()->setCreatorApplication(ref(second));
      stranger = create<FeatureC>();
    }
    // Its data names objects that are copied (station, vector) and, with withWhatStays, two that
    // are not. Without it stranger and deleted are null, so the keys are there in both cases and
    // the stories can be equal.
    auto* const result = create<PointResultC>();
    result->setApplication(ref(second));
    result->setTechnicalPoint(ref(station));
    GenericResultC& data = *result->getGenericPointResData("data");
    data.setVariantIntern("a key of more than 16 characters",
                          VariantC(VariantTypes::VT_TechPointRef, ref(station)));
    data.setVariant("vector", VariantC(VariantTypes::VT_VectorRef, ref(vector)));
    data.setVariant("feature", VariantC(VariantTypes::VT_FeatureRef, ref(stranger)));
    data.setVariant("point", VariantC(VariantTypes::VT_TechPointRef, ref(deleted)));
    // Stores the objects, with their references to the point, before the point is deleted. The
    // references to it then lead nowhere, which is the case the import has to cope with.
    transaction.checkpoint();
    d_ObjectC::deleteObject(deleted);  // no matter who names it
    transaction.commit();
  }

  // Adds one story for each object in the extent of T. The set keeps duplicates, so a copy that is
  // missing or made twice shows even when several objects read the same.
  template <class T>
  void tellAll(d_DatabaseC& database, std::multiset<std::string>& stories) {
    d_IteratorC<T> all;
    d_ExtentC<T>(&database).setup_iterator(nullptr, all);
    for (d_RefC<T> each; all.next(each);) {
      stories.insert(Story(*each.ptr(), 3).text);
    }
  }
  // Needs no order among the objects, as the stories are sorted by their text. The transaction is
  // not committed because nothing is written. A class that is not in this list is told only where
  // a listed object names it.
  std::multiset<std::string> storiesOf(d_DatabaseC& database) {
    d_TransactionC transaction;
    transaction.begin();
    std::multiset<std::string> stories;
    tellAll<ApplicationC>(database, stories);
    tellAll<InstrumentInfoC>(database, stories);
    tellAll<TechnicalPointC>(database, stories);
    tellAll<VectorC>(database, stories);
    tellAll<ZNTInstrumentSetupC>(database, stories);
    tellAll<ZNTCalibrationC>(database, stories);
    tellAll<ZNTMeasurementC>(database, stories);
    tellAll<PointResultC>(database, stories);
    tellAll<FeatureC>(database, stories);
    tellAll<FeatureResultC>(database, stories);
    tellAll<FreeCodeC>(database, stories);
    return stories;
  }
  // Must be called with no transaction open, or the import fails with ERR_Transaction_Active. The
  // false leaves the codes out; asking for them gives ERR_Not_Implemented.
  std::uint32_t importDay(MemoryJob& to, JobImportMementoC& memento) {
    return JobC::importApplications(&source.database, &to.database, memento, nullptr, false);
  }

  // Declared before the jobs, which are built on it and have to be destroyed first.
  MemoryStorages storages;
  MemoryJob source{storages, "A"};
  MemoryJob target{storages, "B"};
  MemoryJob* current = &source;
  JobImportMementoC memento;
};

}  // namespace

// The expected result is a third job with the same day but without what stays behind; the copy
// must tell the same stories as that one.
TEST_F(ImportTest, ApplicationsComeWithTheirLog) {
  createDay(source, true);
  MemoryJob like(storages, "C");
  createDay(like, false);
  // Six points with an identity each make 12. Two applications, instrument, setup, calibration,
  // three measurements, vector, feature, feature result and point result make another 12.
  EXPECT_EQ(importDay(target, memento), 24u);
  EXPECT_EQ(storiesOf(target.database), storiesOf(like.database));
  // The memento knows the copies from the first call, so nothing is copied again.
  EXPECT_EQ(importDay(target, memento), 0u);

  // The points that the log does not name follow, beside the copies of their applications.
  EXPECT_EQ(
      JobC::importTechnicalPoints(&source.database, &target.database, memento, nullptr, false), 2u);
  d_TransactionC transaction;
  transaction.begin();
  d_IteratorC<TechnicalPointC> points;
  d_ExtentC<TechnicalPointC>(&target.database).setup_iterator(nullptr, points);
  for (d_RefC<TechnicalPointC> each; points.next(each);) {
    EXPECT_FALSE(each->getCreatorApplication().is_null());
  }
}

// One after the other, with one memento. Their objects have the same ids.
TEST_F(ImportTest, KeepsApartWhatOneDatabaseOpens) {
  // The database object stays the same while the job behind it changes. A memento that told jobs
  // apart by the address of that object would mix them up.
  const auto change = [](MemoryJob& job, const char* name) {
    job.database.close();
    job.database.open(name, AS_Read_Write);
  };
  createDay(source, false);
  change(source, "C");
  createDay(source, false);
  EXPECT_EQ(importDay(target, memento), 24u);
  // Job A has not been imported yet, so its 24 objects are new to the memento although C had the
  // same ids.
  change(source, "A");
  EXPECT_EQ(importDay(target, memento), 24u);
  // C was imported before A, and what the memento knows of it must have survived the change in
  // between.
  change(source, "C");
  EXPECT_EQ(importDay(target, memento), 0u);
  // The known copies of C are in B. For D they don't count, and the whole day is copied once more.
  change(target, "D");
  EXPECT_EQ(importDay(target, memento), 24u);
  EXPECT_EQ(storiesOf(target.database), storiesOf(source.database));
}

// A first import records which storage calls are made. Then each different call is made to fail
// once in a run of its own, and a second import with the same memento has to complete the job as
// if nothing had happened.
TEST_F(ImportTest, GoesOnAfterAnyFailure) {
  createDay(source, true);
  // Drops the calls made by createDay, so that the list below holds those of the import.
  storages.takeCalls();
  importDay(target, memento);
  const Calls calls = storages.takeCalls();
  const std::multiset<std::string> whole = storiesOf(target.database);
  int failures = 0;
  for (const std::string& call : std::set<std::string>(calls.begin(), calls.end())) {
    // A new name for each run, so the target starts out empty.
    const std::string name = "copy " + std::to_string(++failures);
    MemoryJob again(storages, name.c_str());
    JobImportMementoC run;
    // Calls on the first target start with its name B, which has to become the name of this run's
    // target: "B: read" turns into "copy 1: read". Calls on the source A stay as they are.
    storages.failAt(call[0] == 'B' ? name + call.substr(1) : call);
    errorOf([&] { importDay(again, run); });  // none when a group that was refused is taken apart
    // The chosen call may not have come up again, and its failure must not hit the second import.
    storages.forgetFailures();
    importDay(again, run);
    EXPECT_EQ(storiesOf(again.database), whole) << call;
  }
}

TEST_F(ImportTest, RefusesBeforeItReads) {
  const auto import = [&](d_DatabaseC* from, d_DatabaseC* to, bool codes) {
    return errorOf([&] { JobC::importApplications(from, to, memento, nullptr, codes); });
  };
  EXPECT_EQ(import(nullptr, &target.database, false), ERR_Null_Pointer);
  EXPECT_EQ(import(&source.database, nullptr, false), ERR_Null_Pointer);
  EXPECT_EQ(import(&source.database, &target.database, true), ERR_Not_Implemented);
  // An empty reference is no error by itself: with a target it copies 0 objects, and it is the
  // null target that is refused here.
  EXPECT_EQ(errorOf([&] { JobC::importTransformationSet({}, nullptr, memento); }),
            ERR_Invalid_Connection);
  EXPECT_EQ(JobC::importTransformationSet({}, &target.database, memento), 0u);
  d_TransactionC transaction;
  transaction.begin();
  EXPECT_EQ(import(&source.database, &target.database, false), ERR_Transaction_Active);
}

// Two points share one identity, which makes three objects. The first import puts copies into the
// source itself, so the second finds six there.
TEST_F(ImportTest, PointsOfOneJobAreCopiedOnce) {
  storages.makeContainer = [](const SDI::GPSMeasDataImplC* data) {
    return new GPSMeasDataContainerC(data);
  };
  d_TransactionC transaction;
  transaction.begin();
  auto* const deleted = createPoint(L"P", 1, nullptr);
  // The copy is expected to keep 0x4 and to lose markedDeleted, as the status read at the end
  // shows.
  deleted->getAbstractPoint()->modifyStatus(AbstractPointC::markedDeleted | 0x4, 0);
  deleted->setGPSMeasData([] {
    SDI::GPSMeasDataImplC data;
    data.referenceStationId = 7;
    return data;
  }());
  auto* const second = create<TechnicalPointC>();
  second->setAbstractPoint(deleted->getAbstractPoint());
  transaction.commit();
  // Into the job itself: the walk does not meet the copies.
  EXPECT_EQ(
      JobC::importTechnicalPoints(&source.database, &source.database, memento, nullptr, false), 3u);
  memento.clear();
  EXPECT_EQ(
      JobC::importTechnicalPoints(&source.database, &target.database, memento, nullptr, false), 6u);
  transaction.begin();
  d_IteratorC<TechnicalPointC> points;
  d_ExtentC<TechnicalPointC>(&target.database).setup_iterator(nullptr, points);
  // The first element has to be the copy of the point with measurement data, as the second point
  // got none. The data comes along, but the station id goes from 7 to 0.
  const d_RefC<TechnicalPointC> copy = points.get_element();
  EXPECT_EQ(copy->getAbstractPoint()->getStatus(), 0x4u);
  SDI::GPSMeasDataImplC data;
  ASSERT_TRUE(copy->getGPSMeasData(&data));
  EXPECT_EQ(data.referenceStationId, 0u);
}

// Codes are compared with those in the target by shortcut, or by code id together with the
// intended use. A match counts as existing and is not copied; the rest is copied with its
// attributes.
TEST_F(ImportTest, CodesMeetThoseThatAreThere) {
  // Sorts by the first letter. Trees and Walls differ in it, but OAK and OTHER both give 79, so
  // for codes the key alone does not tell them apart.
  storages.setSortKey<CodeGroupC>(CodeGroupTypes::SC_NAME, [](const d_ObjectC& group) {
    return std::vector<double>{double(static_cast<const CodeGroupC&>(group).getName()[0])};
  });
  // Turns a getter into a sort key for codes, so that shortcut and code id can share the cast and
  // the conversion.
  const auto codeKey = [](auto get) {
    return [get](const d_ObjectC& code) {
      return std::vector<double>{double(get(static_cast<const CodeDescriptorC&>(code)))};
    };
  };
  storages.setSortKey<CodeDescriptorC>(CodeDescriptorTypes::SC_SHORTCUT,
                                       codeKey([](auto& code) { return code.getShortCut(); }));
  storages.setSortKey<CodeDescriptorC>(CodeDescriptorTypes::SC_CODE_ID,
                                       codeKey([](auto& code) { return code.getCodeId()[0]; }));
  const auto createCode = [&](const wchar_t* id, std::uint32_t use, std::uint32_t shortCut,
                              const CodeGroupC* group) {
    auto* const code = create<CodeDescriptorC>();
    code->setCodeId(id);
    code->setIntendedUse(use);
    code->setShortCut(shortCut);
    code->setCodeGroup(ref(group));
    code->setLastUsageTime(5);
    return code;
  };
  const auto createGroup = [&](const wchar_t* name) {
    auto* const group = create<CodeGroupC>();
    group->setName(name);
    return group;
  };
  constexpr std::uint32_t none = CodeDescriptorC::noShortCut;
  d_TransactionC transaction;
  transaction.begin();
  const CodeGroupC* const trees = createGroup(L"Trees");
  const CodeGroupC* const walls = createGroup(L"Walls");
  auto* const oak = createCode(L"OAK", 1, 1, trees);
  auto* const height = create<CodeAttributeDescriptorC>();
  height->setCodeDescriptor(ref(oak));
  height->setLastUsedValue(VariantC(7, 3.5f, 1));
  // The flag and the value above belong to the use of the code in the source job. In the copy the
  // status must be down to 1 and the value to type 0, just as the last usage time of the oak goes
  // from 5 to 0.
  height->modifyCodeAttrDescrStatus(CodeAttributeDescriptorC::lastValueUsed | 1, 0);
  createCode(L"BRICK", 1, 2, walls);
  createCode(L"FENCE", 1, none, walls);
  createCode(L"GATE", 2, none, nullptr);
  current = &target;
  createGroup(L"Trees");
  createCode(L"OTHER", 1, 2, nullptr);  // the shortcut of BRICK
  createCode(L"FENCE", 1, none, nullptr);
  createCode(L"GATE", 1, none, nullptr);  // for another use
  transaction.commit();

  // They start above zero to show that the import adds to the counters: OAK and GATE take 10 to
  // 12, BRICK and FENCE take 20 to 22. Groups and attributes are in the returned number but not in
  // these two.
  std::uint32_t imported = 10, existing = 20;
  const auto import = [&] {
    return JobC::importCodeDescriptors(&source.database, &target.database, memento, imported,
                                       existing, nullptr);
  };
  // Walls comes over although both of its codes are met by codes in the target. Trees is there
  // already and is used for the oak.
  EXPECT_EQ(import(), 4u);  // walls, the oak with its height, the gate
  EXPECT_EQ(imported, 12u);
  EXPECT_EQ(existing, 22u);
  EXPECT_EQ(import(), 0u);
  EXPECT_EQ(existing, 23u);  // only what shares its shortcut has no counterpart

  transaction.begin();
  d_IteratorC<CodeAttributeDescriptorC> attributes;
  d_ExtentC<CodeAttributeDescriptorC>(&target.database).setup_iterator(nullptr, attributes);
  const d_RefC<CodeAttributeDescriptorC> copy = attributes.get_element();
  EXPECT_EQ(copy->getCodeAttrDescrStatus(), 1u);
  EXPECT_EQ(copy->getLastUsedValue().getValueType(), 0u);
  EXPECT_STREQ(copy->getCodeDescriptor()->getCodeId(), L"OAK");
  EXPECT_EQ(copy->getCodeDescriptor()->getLastUsageTime(), 0);
  EXPECT_STREQ(copy->getCodeDescriptor()->getCodeGroup()->getName(), L"Trees");
}

TEST_F(ImportTest, CoordinateSystemsShareWhatTheyShared) {
  d_TransactionC transaction;
  transaction.begin();
  auto* const ellipsoid = create<EllipsoidC>();
  TransformationSetC* sets[2] = {};
  // Two hybrid transformations that name each other.
  auto* const first = create<TransformationC>();
  auto* const second = create<TransformationC>();
  // First names second and second names first, so an import that follows references comes back to
  // where it began and has to notice it.
  for (auto* const each : {first, second}) {
    Hybrid3dTrfParamC parts;
    parts.setLocationTransformation(ref(each == first ? second : first));
    each->setTransformationParameters(&parts);
  }
  // The pair names the transformation, not the other way round. It has to be found through the set
  // of pairs that name second.
  create<ControlPointPairC>()->setTransformation(ref(second));
  for (TransformationSetC*& set : sets) {
    set = create<TransformationSetC>();
    set->setReferenceEllipsoid(ref(ellipsoid));
    set->setDatumTransformation(ref(first));
  }
  const d_RefC<TransformationSetC> references[] = {ref(sets[0]), ref(sets[1])};
  transaction.commit();

  const auto import = [&](int i) {
    return JobC::importTransformationSet(d_RefC<TransformationSetC>(references[i]),
                                         &target.database, memento);
  };
  // The set, its ellipsoid, both transformations and the control point pair. The second set shares
  // these parts, so it adds nothing but itself.
  EXPECT_EQ(import(0), 5u);
  EXPECT_EQ(import(1), 1u);
  EXPECT_EQ(import(1), 0u);
  transaction.begin();
  d_Ref_AnyC copy;
  // Asks the memento for the copy of the second set, which was made by a later call than the parts
  // it names.
  memento.mapReference(references[1], copy);
  const auto datum = d_RefC<TransformationSetC>(copy)->getDatumTransformation();
  const auto partOf = [](const d_RefC<TransformationC>& hybrid) {
    return dynamic_cast<Hybrid3dTrfParamC&>(*hybrid->getTransformationParameters())
        .getLocationTransformation();
  };
  // Twice round the circle leads back to the start, so the copies name each other. The next check
  // makes sure that they are in the target and don't lead back into the source.
  EXPECT_EQ(partOf(partOf(datum)), datum);
  EXPECT_EQ(datum.getObjectId().getDatabase(), target.database.getRegistryHandle());
  EXPECT_EQ(partOf(datum)->getControlPointPairSet().cardinality(), 1u);
}

TEST_F(ImportTest, ListsTheFilesOfAJob) {
  d_TransactionC transaction;
  transaction.begin();
  create<GeoidModelC>()->setFileName("");
  create<LOCGModelC>()->setFileName("../MODEL.LOC");
  // Three attachments give two entries in the full list: photo.jpg and one without a name. The
  // path "unseen" turns up nowhere.
  for (std::uint32_t kind = 1; kind <= 3; ++kind) {
    auto* const attachment = create<JobAttachmentC>();
    attachment->setKind(kind);
    attachment->setFilePath(kind == 1 ? "photo.jpg" : "unseen");
  }
  transaction.commit();

  // Walks through the files as "group:name " and checks that asking once more after the end is an
  // error, not another false.
  const auto list = [](JobFileEnumeratorC& files, std::uint8_t flags, const char* name = "A") {
    std::string all;
    FileInfoC info;
    for (bool found = files.first(info, name, flags); found; found = files.next(info)) {
      all += std::to_string(info.group) + ':' + info.name + ' ';
    }
    EXPECT_EQ(errorOf([&] { files.next(info); }), ERR_Iterator_Not_Started);
    return all;
  };
  auto connection = std::make_unique<ConnectionC>();
  connection->selectStorageType(nullptr);
  connection->connect("");
  JobFileEnumeratorC files;
  EXPECT_EQ(files.getQueryFlags(), 1);
  EXPECT_EQ(errorOf([&] { list(files, 1); }), ERR_Null_Pointer);
  files.useConnection(connection.get());
  EXPECT_EQ(errorOf([&] { list(files, 1, nullptr); }), ERR_Null_Pointer);
  // The fixture still has job A open. The enumerator opens the job itself and can't do so until it
  // is closed below.
  EXPECT_EQ(errorOf([&] { list(files, 1); }), ERR_Database_Locked);
  source.database.close();
  EXPECT_EQ(list(files, 0), "");
  // The flags are bits that choose groups: 1 gives group 1, 2 gives group 2, and 15 adds group 4.
  // The geoid model has an empty file name and is not listed.
  EXPECT_EQ(list(files, 1), "1:JOB.X01 1:JOB.X02 ");
  EXPECT_EQ(list(files, 2), "2:../MODEL.LOC ");
  EXPECT_EQ(list(files, 15), "1:JOB.X01 1:JOB.X02 2:../MODEL.LOC 4:photo.jpg 4: ");
  EXPECT_EQ(files.getQueryFlags(), 15);

  // A group that could not be read is asked for again, and the job is closed in any case.
  FileInfoC info;
  ASSERT_TRUE(files.first(info, "A", 3));
  ASSERT_TRUE(files.next(info));
  // Both files of group 1 have been handed out, so the next call has to read the job for group 2
  // and runs into the failure.
  storages.failAt("A: read");
  EXPECT_EQ(errorOf([&] { files.next(info); }), ERR_Corrupt_Data);
  EXPECT_EQ(storages.database("A").opened, 0u);
  // The failure does not come a second time, and the enumerator has kept its place: it tries group
  // 2 again and does not skip it.
  ASSERT_TRUE(files.next(info));
  EXPECT_STREQ(info.name, "../MODEL.LOC");
  // The enumerator was given a plain pointer to the connection. After the reset, next ends the
  // list and a new start fails as if no connection had been set.
  connection.reset();
  EXPECT_FALSE(files.next(info));
  EXPECT_EQ(errorOf([&] { list(files, 1); }), ERR_Null_Pointer);
}
