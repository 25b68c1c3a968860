/*
 * Fills a job with a sample day's work and compares the objects of two jobs. The recording
 * functions create objects in the running transaction and link them by references. The checks walk
 * the extents class by class with forEachObject and hand each object to a callback. An object is
 * compared in two steps: first its values as bytes with the references cleared, then its
 * references and results through the memento, since a copy names objects of its own job.
 * Differences are reported as test expectations, and the walks return how many objects they
 * counted.
 */
#include "storage_binding/survey_day.h"

#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <memory>
#include <string>
#include <vector>

#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/catalogue/projection.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/catalogue/transformation_set.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/transaction.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/vector.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"
#include "record_engine/record_image.h"
#include "storage_binding/parts_of.h"
#include "storage_binding/record.h"
#include "storage_binding/stored_class.h"
#include "storage_library/records/stored_record.h"

using namespace ODM;

namespace surveyjob::test {

namespace {

template <class T>
d_RefC<T> ref(const T* object) {
  return d_RefC<T>(object);
}

// Gives the point one more position. The coordinates follow from x alone: x = 10 gives 10, 20 and
// 100, so positions made with different x also differ in their values.
TechnicalPointC* addPosition(d_DatabaseC& job, const AbstractPointC* point,
                             const ApplicationC* creator, std::uint32_t datum, double x,
                             double time) {
  auto* const position = createObject<TechnicalPointC>(&job);
  position->setAbstractPoint(ref(point));
  position->setCreatorApplication(ref(creator));
  position->setTimeStamp(time);
  PositionC place;
  place.system = {datum, 1, 1};
  place.point = {x, 2 * x, 100};
  place.coordinateClass = 35;
  position->setPosition(place);
  return position;
}

/// An object without what it names.
std::unique_ptr<d_ObjectC> bareCopy(const d_ObjectC& object) {
  std::unique_ptr<d_ObjectC> copy(object.clone());
  // PartsOf lists pointers to the references inside the copy, so clearing them leaves the object
  // itself as it was.
  const PartsOf parts(*copy);
  for (d_Ref_AnyC* const reference : parts.references) {
    reference->clear();
  }
  return copy;
}

/// The values of an object as they are stored, and those of its geometry.
std::string valuesOf(const d_ObjectC& object) {
  std::string geometry;
  // Without references, because their numbers may differ between two jobs though the objects
  // correspond. expectCopy compares them separately.
  const std::unique_ptr<d_ObjectC> copy = bareCopy(object);
  if (auto* const feature = dynamic_cast<FeatureC*>(copy.get())) {
    if (const auto* const shape = dynamic_cast<GMP::GeometryC*>(feature->getGeometry().get())) {
      // The stream gets only a pointer and a length, so the string must have its full size before
      // Save writes into it.
      geometry.resize(static_cast<std::size_t>(shape->GetStreamSize()));
      GMP::StreamC stream(geometry.data(), static_cast<std::uint32_t>(geometry.size()));
      EXPECT_EQ(shape->Save(stream), 0);
    }
    // Taken out once it is saved, so that the record below is written without it; its bytes are
    // appended at the end.
    feature->setGeometry({});
  }
  const StoredClassT& stored = *storedClass(object.getObjectId().getClassId());
  RecordC record(stored.record);
  stored.write(*copy, record.data());
  const surveyjob::storage::RecordClass& row = *surveyjob::storage::recordClass(stored.record.type);
  surveyjob::storage::StoredRecord whole(row);
  EXPECT_EQ(whole.takeFrom(record.data()), surveyjob::storage::Status::ok);
  surveyjob::engine::RecordImage image;
  EXPECT_TRUE(image.compose(row.fields, surveyjob::engine::signatureOf(row.fields),
                            whole.buffer.bytes, 0, 65535));
  // Built from both ends of the image rather than from a pointer alone, so zero bytes do not cut
  // it short.
  return std::string(image.bytes(), image.bytes() + image.length()) + geometry;
}

void expectSameResult(const GenericResultC* from, const GenericResultC* to,
                      const JobImportMementoC& memento) {
  // Both may lack a result; one alone may not. The assertion leaves only this function, so the
  // caller goes on with its next result.
  ASSERT_EQ(from == nullptr, to == nullptr);
  if (!from) {
    return;
  }
  EXPECT_STREQ(from->getResultType(), to->getResultType());
  // With equal sizes it is enough to look up the keys of the source: an additional key in the copy
  // would mean that one of these is missing, and at() throws for that.
  ASSERT_EQ(from->getPairs().size(), to->getPairs().size());
  for (const auto& [key, value] : from->getPairs()) {
    const VariantC& copied = to->getPairs().at(key);
    if (value.isReference()) {
      // The copy names objects of the other job, so the source's reference is translated before
      // the two are compared.
      d_Ref_AnyC expected;
      memento.mapReference(value.getReference(), expected);
      EXPECT_EQ(copied.getValueType(), value.getValueType());
      // Without this, a target that was not copied would pass if the copy's reference were null as
      // well.
      EXPECT_FALSE(expected.is_null()) << key;
      EXPECT_TRUE(copied.getReference() == expected) << key;
    } else {
      EXPECT_TRUE(copied == value) << key;
    }
  }
}

// Checks one object against its counterpart. The two lists of PartsOf are compared by index, which
// relies on both objects being of the same class and listing their parts in the same order.
void expectCopy(const d_Ref_AnyC& source, const JobImportMementoC& memento) {
  d_Ref_AnyC copy;
  memento.mapReference(source, copy);
  ASSERT_FALSE(copy.is_null());
  d_ObjectC& from = *source.resolve();
  d_ObjectC& to = *copy.resolve();
  EXPECT_EQ(valuesOf(from), valuesOf(to));
  const PartsOf parts(from), copied(to);
  for (std::size_t i = 0; i < parts.references.size(); ++i) {
    d_Ref_AnyC expected;
    memento.mapReference(*parts.references[i], expected);
    // A null reference has to stay null, and one that leads somewhere must have a counterpart; a
    // target that the import left out shows up here.
    EXPECT_EQ(expected.is_null(), parts.references[i]->is_null()) << "reference " << i;
    EXPECT_TRUE(*copied.references[i] == expected) << "reference " << i;
  }
  for (std::size_t i = 0; i < parts.results.size(); ++i) {
    expectSameResult(parts.results[i], copied.results[i], memento);
  }
}

// Visits the objects of one class and gives their number. The trace adds the class name to the
// message of an expectation that fails in the visitor.
template <class T, class Visit>
std::uint32_t forEach(d_DatabaseC& database, const Visit& visit) {
  SCOPED_TRACE(ClassTraits<T>::name);
  std::uint32_t count = 0;
  d_IteratorC<T> all;
  d_ExtentC<T>(&database).setup_iterator(nullptr, all);
  for (d_RefC<T> each; all.next(each); ++count) {
    visit(each);
    // Points have no walk of their own in forEachObject and are reached through their positions. A
    // point with two positions is visited twice, and the count contains the positions only.
    if constexpr (std::is_same_v<T, TechnicalPointC>) {
      visit(each->getAbstractPoint());
    }
  }
  return count;
}

// Adds up the counts of the classes. The operands of + have no fixed order of evaluation, so a
// visitor must not rely on one class coming before another.
template <class... Classes, class Visit>
std::uint32_t forEachOf(d_DatabaseC& database, const Visit& visit) {
  return (forEach<Classes>(database, visit) + ...);
}

template <class Visit>
std::uint32_t forEachObject(d_DatabaseC& database, const Visit& visit) {
  // recordCoordinateSystems makes nine objects of these classes: one ellipsoid, one projection,
  // two transformations, three pairs and two sets.
  const std::uint32_t systems =
      forEachOf<EllipsoidC, ProjectionC, TransformationC, ControlPointPairC, TransformationSetC>(
          database, visit);
  if (std::string(database.getDBName()) == "GLOBAL_TRAFO_SET") {  // has nothing else
    return systems;
  }
  // recordDay makes 13 + 3n objects of these classes for n measurements, as each measured point
  // brings two positions and a measurement. For n = 1 that is 16.
  return systems +
         forEachOf<ApplicationC, InstrumentInfoC, TechnicalPointC, VectorC, ZNTInstrumentSetupC,
                   ZNTCalibrationC, ZNTCorrectionC, ZNTMeasurementC, PointResultC, FeatureC,
                   FeatureResultC, CodeGroupC, CodeDescriptorC, CodeAttributeDescriptorC>(database,
                                                                                          visit);
}

}  // namespace

void recordDay(d_DatabaseC& job, std::uint32_t measurements) {
  // Makes a point with two positions and returns the second one, in the system with datum 3. The
  // first has datum 1 and a time that is half a unit later, so the order of times is not that of
  // creation.
  const auto addPoint = [&](const std::wstring& id, const ApplicationC* creator, double x) {
    const auto* const point = createObject<AbstractPointC>(&job, id.c_str());
    addPosition(job, point, creator, 1, x, x + 0.5);
    return addPosition(job, point, creator, 3, x, x);
  };
  auto* const check = createObject<ApplicationC>(&job, L"Check", 2, 15001);
  auto* const survey = createObject<ApplicationC>(&job, L"Survey", 1, 15000);
  survey->setVersion(7);
  survey->setCreationTime(60000.25);
  auto* const instrument = createObject<InstrumentInfoC>(&job);
  instrument->setInstrumentInfoData(
      InstrumentInfoDataC(L"Total station", 1, "type", "family", "4711", "edm", 0.5f, 2, 3, 4, 5));
  survey->setInstrumentInfo(ref(instrument));
  const TechnicalPointC* const station = addPoint(L"STATION", survey, 1);
  auto* const setup = createObject<ZNTInstrumentSetupC>(&job);
  setup->setInstrumentInfo(ref(instrument));
  setup->setStationTechPoint(ref(station));
  setup->setModificationTime(60000.5);
  survey->setInstrumentSetup(ref(setup));
  auto* const calibration = createObject<ZNTCalibrationC>(&job);
  calibration->setInstrumentInfo(ref(instrument));
  auto* const correction = createObject<ZNTCorrectionC>(&job);
  correction->setModificationTime(60000.5);

  // Starts at the station, so that the vector and the results below have a point to name even when
  // there are no measurements.
  const TechnicalPointC* last = station;
  for (std::uint32_t i = 0; i < measurements; ++i) {
    last = addPoint(L"P" + std::to_wstring(i), survey, 10 + i);
    auto* const measurement = createObject<ZNTMeasurementC>(&job);
    measurement->setApplication(ref(survey));
    measurement->setZNTInstrumentSetup(ref(setup));
    measurement->setZNTCalibration(ref(calibration));
    measurement->setZNTCorrection(ref(correction));
    measurement->setResultTechPoint(ref(last));
    measurement->setMeasurementPurpose(i % 3);
    // Dividing by 86400.0 keeps the fraction, which an integer division would lose: measurement 1
    // comes 1/86400 after measurement 0, a second if days are counted.
    measurement->setZNTMeasData(ZNTMeasDataC(L"Prism", 60001 + i / 86400.0, 1.5, 1.25, 20 + i, 20,
                                             0.5, 1.5f, 0.1, 0.2, 0.3, 0.4, 0.5, 0.034f, 0.001f,
                                             0.002f, 0.003f, 0.004f, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1));
  }

  auto* const vector = createObject<VectorC>(&job, L"V");
  vector->setBasePoint(ref(station));
  vector->setEndPoint(ref(last));
  vector->setHeightDiff(2.5);
  auto* const line = createObject<FeatureC>(&job);
  line->setFeatureId(L"ROAD");
  line->setCreatorApplication(ref(survey));
  line->setCreationTime(60000.75);
  GMP::LineC segment;
  EXPECT_EQ(segment.Create({1, 2, 3}, {4, 5, 6}), 0);
  const GMP::RefCountPtrC<GMP::Polyline2DC> road = new GMP::Polyline2DC;
  EXPECT_EQ(road->AddSegment(segment), 0);
  line->setGeometry(FeatureC::GeometryPtrC(road.get()));
  line->getGenericResult("Road")->setVariant("width", VariantC(VariantC::VT_Float, 3.5f, 1));
  auto* const featureResult = createObject<FeatureResultC>(&job);
  featureResult->setApplication(ref(survey));
  featureResult->setFeature(ref(line));
  featureResult->setRoleName("axis");
  featureResult->setTimeStamp(60002);
  // Both results name the same position in the same role, so only the application and the line
  // tell them apart.
  for (const ApplicationC* const application : {check, survey}) {
    auto* const result = createObject<PointResultC>(&job);
    result->setApplication(ref(application));
    result->setTechnicalPoint(ref(last));
    result->setRoleName("checked");
    result->setTimeStamp(60003);
    GenericResultC& data = *result->getGenericPointResData("Data");
    data.setVariant("deviation", VariantC(VariantC::VT_Double, 0.012, 1));
    data.setVariantIntern("the point that it was compared with",
                          VariantC(VariantC::VT_TechPointRef, ref(station)));
    data.setVariant("vector", VariantC(VariantC::VT_VectorRef, ref(vector)));
    // Only one of the two gets this entry; a result attached to the wrong application therefore
    // differs in its number of pairs.
    if (application == survey) {
      data.setVariant("line", VariantC(VariantC::VT_FeatureRef, ref(line)));
    }
  }
}

std::vector<d_RefC<TransformationSetC>> recordCoordinateSystems(d_DatabaseC& job) {
  const auto* const ellipsoid =
      createObject<EllipsoidC>(&job, L"Bessel", 6377397.155, 1 / 299.15281285, 60000.0, 0u);
  const UtmPrjParamC utm;
  const auto* const projection = createObject<ProjectionC>(&job, L"UTM", 60000.0, 0u, &utm);
  const Helmert3dTrfParamC helmert;
  const auto* const location = createObject<TransformationC>(&job, L"Plan", 60000.0, 0u, &helmert);
  Hybrid3dTrfParamC parts;
  // The part has to exist before the parameters can name it, and the parameters before the whole
  // transformation is created from them.
  parts.setLocationTransformation(ref(location));
  const auto* const whole = createObject<TransformationC>(&job, L"Whole", 60000.0, 0u, &parts);
  // Three pairs with x = 0, 1 and 2. Source and destination are the same point, so the residual is
  // a value to be copied and not one that follows from the coordinates.
  for (double x = 0; x < 3; ++x) {
    auto* const pair = createObject<ControlPointPairC>(&job);
    pair->setTransformation(ref(location));
    const TransformationControlPointC point(L"C", 1, {1, 1, 1}, {x, 2, 3}, {});
    pair->setSourcePoint(point);
    pair->setDestinationPoint(point);
    pair->setDestinationResidual({x, 0, 0});
  }
  std::vector<d_RefC<TransformationSetC>> sets;
  for (const wchar_t* const name : {L"City", L"Country"}) {
    auto* const set = createObject<TransformationSetC>(&job);
    set->setName(name);
    set->setReferenceEllipsoid(ref(ellipsoid));
    // True in the first pass only: the second set keeps its projection and transformation empty
    // and shares just the ellipsoid.
    if (sets.empty()) {
      set->setProjection(ref(projection));
      set->setDatumTransformation(ref(whole));
    }
    sets.push_back(ref(set));
  }
  // The references were taken while the sets were new. The checkpoint writes the sets, and the
  // loop then renews the ids in the references that the caller gets.
  d_TransactionC::current()->checkpoint();
  for (d_RefC<TransformationSetC>& set : sets) {
    set.refreshObjectId();
  }
  return sets;
}

std::uint32_t expectCopies(d_DatabaseC& source, const JobImportMementoC& memento) {
  return forEachObject(source, [&](const d_Ref_AnyC& object) { expectCopy(object, memento); });
}

std::uint32_t expectWhole(d_DatabaseC& job) {
  return forEachObject(job, [](const d_Ref_AnyC& object) {
    const PartsOf parts(*object.resolve());
    for (const d_Ref_AnyC* const reference : parts.references) {
      // Null is allowed, as many objects leave a reference unset. Only one that names something
      // must find it in the database.
      EXPECT_TRUE(reference->is_null() || reference->IsInDB());
    }
    for (const GenericResultC* const result : parts.results) {
      // An object may have no result in one of its places; an empty set of pairs then stands in
      // for it, and the loop does nothing.
      for (const auto& [key, value] : result ? result->getPairs() : GenericResultC::Pairs()) {
        EXPECT_TRUE(value.getReference().is_null() || value.getReference().IsInDB()) << key;
      }
    }
  });
}

}  // namespace surveyjob::test
