// The rules that all classes share, for those that a survey refers to.
#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_attribute_instance.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/feature_relation.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/catalogue/geoid_model.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/catalogue/job_attachment.h"
#include "object_layer/catalogue/locg_model.h"
#include "object_layer/catalogue/projection.h"
#include "object_layer/catalogue/road.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/catalogue/transformation_set.h"
#include "object_layer/class_rules.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Runs the shared checks of ClassRules over the classes of the catalogue. A test names the setter
// and getter of an attribute together with a sample value or a length, adds it to a chain by its
// kind, and ends the chain with check(). Attributes that don't fit a plain pair, such as
// structures, geometries and parameters, go in as two lambdas: one changes an object, the other
// tells whether an object has the change. Both must agree on the sample, which is why the helpers
// and samples stand beside them.
template <class T>
auto setDisplay() {
  return [](T& object) {
    DisplayAttributesC attributes;
    attributes.colour = 7;
    object.setDisplayAttributes(attributes);
  };
}
// Looks at the colour alone, so the 7 here must stay the same as in setDisplay; the other display
// attributes keep their defaults and aren't compared.
template <class T>
auto hasDisplay() {
  return [](const T& object) { return object.getDisplayAttributes().colour == 7; };
}

// One sample serves the range, default, last used value and choice of a descriptor. As they share
// type and quantity, none of them can clash with another when a descriptor holds several.
const VariantC five(VariantTypes::VT_Long, std::int32_t{5}, 0);

}  // namespace

// The 32 is the length that goes with the name; the status needs no sample value because it is
// changed through a modifier instead of a plain setter.
TEST(CatalogueClassesTest, CodeGroup) {
  ClassRules<CodeGroupC>()
      .text(32, &CodeGroupC::setName, &CodeGroupC::getName)
      .flags(&CodeGroupC::modifyStatus, &CodeGroupC::getStatus)
      .check();
}

TEST(CatalogueClassesTest, CodeDescriptor) {
  using Code = CodeDescriptorC;
  // The numbers 2, 12, 2.5 and 3.5 differ, so a getter that reads a neighbouring field is noticed.
  // This is the one chain that hands a mask, 0x8000, to flags().
  ClassRules<Code>()
      .value(&Code::setIntendedUse, &Code::getIntendedUse, 2)
      .text(16, &Code::setCodeId, &Code::getCodeId)
      .text(32, &Code::setDescription, &Code::getDescription)
      .reference(&Code::setCodeGroup, &Code::getCodeGroup)
      .value(&Code::setShortCut, &Code::getShortCut, 12)
      .value(&Code::setLastModificationTime, &Code::getLastModificationTime, 2.5)
      .value(&Code::setLastUsageTime, &Code::getLastUsageTime, 3.5)
      .attribute(setDisplay<Code>(), hasDisplay<Code>())
      .flags(&Code::modifyStatus, &Code::getStatus, 0x8000)
      .check();
}

TEST(CatalogueClassesTest, CodeAttributeDescriptor) {
  using Descriptor = CodeAttributeDescriptorC;
  // Makes a predicate from a getter. The member pointer is captured by value, because the
  // predicate is called after this lambda has returned.
  const auto holds = [](const VariantC& (Descriptor::*get)() const) {
    return [get](const Descriptor& object) { return (object.*get)() == five; };
  };
  // The variants go in as lambdas and not as value() pairs. A new attribute that holds a variant
  // can reuse holds() if its getter is const and returns a const reference; the choice list has no
  // such getter and needs its own predicate.
  ClassRules<Descriptor>()
      .text(32, &Descriptor::setAttrDescrName, &Descriptor::getAttrDescrName)
      .reference(&Descriptor::setCodeDescriptor, &Descriptor::getCodeDescriptor)
      .flags(&Descriptor::modifyCodeAttrDescrStatus, &Descriptor::getCodeAttrDescrStatus)
      .attribute([](Descriptor& object) { object.setRangeFrom(five); },
                 holds(&Descriptor::getRangeFrom))
      .attribute([](Descriptor& object) { object.setRangeTo(five); },
                 holds(&Descriptor::getRangeTo))
      .attribute([](Descriptor& object) { object.setDefault(five); },
                 holds(&Descriptor::getDefault))
      .attribute([](Descriptor& object) { object.setLastUsedValue(five); },
                 holds(&Descriptor::getLastUsedValue))
      .attribute([](Descriptor& object) { object.append2ChoiceList(five); },
                 [](const Descriptor& object) {
                   // Reading the list starts with a call that can't be made on the const object,
                   // so a copy is read. An empty list gives false at once, and the unset item is
                   // never compared.
                   VariantC item;
                   return Descriptor(object).getFirstChoiceListItem(item) && item == five;
                 })
      .check();
}

TEST(CatalogueClassesTest, CodeInstance) {
  // The owner is an empty reference, yet its type counts: a d_RefC of FreeCodeC yields owner type
  // 2 without any free code to point at. The predicate can therefore do without a database.
  ClassRules<CodeInstanceC> rules;
  rules.reference(&CodeInstanceC::setDescriptor, &CodeInstanceC::getDescriptor)
      .attribute([](CodeInstanceC& object) { object.setOwner(d_RefC<FreeCodeC>()); },
                 [](const CodeInstanceC& object) { return object.getOwnerType() == 2; })
      .flags(&CodeInstanceC::modifyCodeInstStatus, &CodeInstanceC::getCodeInstStatus)
      .value(&CodeInstanceC::setLastEditTime, &CodeInstanceC::getLastEditTime, 2.5)
      .check();
}

TEST(CatalogueClassesTest, CodeAttributeInstance) {
  using Instance = CodeAttributeInstanceC;
  // The value is set on an instance whose descriptor isn't prepared for it. That works because
  // setAttributeValue only takes the value; whether it suits the descriptor is asked separately,
  // through checkComplianceWithDescriptor.
  ClassRules<Instance>()
      .reference(&Instance::setCodeAttributeDescriptor, &Instance::getCodeAttributeDescriptor)
      .reference(&Instance::setCodeInstance, &Instance::getCodeInstance)
      .attribute([](Instance& object) { object.setAttributeValue(five); },
                 [](const Instance& object) { return object.getAttributeValue() == five; })
      .check();
}

TEST(CatalogueClassesTest, Feature) {
  // Kept by the test for as long as the chain runs, because the predicate compares addresses: a
  // feature passes only if it shares this very geometry. An equal copy would fail.
  const FeatureC::GeometryPtrC line(new GMP::Polyline2DC);
  // The 4096 is the largest capacity that a feature takes for its result;
  // FeatureTest.RefusesLargeResults shows that 4097 is refused. The geometry type is set to
  // Polyline2D, in keeping with the line that serves as sample geometry. Lambdas may capture the
  // line by reference since check() runs before this statement ends.
  ClassRules<FeatureC>()
      .text(16, &FeatureC::setFeatureId, &FeatureC::getFeatureId)
      .reference(&FeatureC::setCreatorApplication, &FeatureC::getCreatorApplication)
      .value(&FeatureC::setCreationTime, &FeatureC::getCreationTime, 2.5)
      .value(&FeatureC::setModificationTime, &FeatureC::getModificationTime, 3.5)
      .value(&FeatureC::setFeatureType, &FeatureC::getFeatureType, 4)
      .value(&FeatureC::setStoredPointKind, &FeatureC::getStoredPointKind, 5)
      .flags(&FeatureC::modifyStatus, &FeatureC::getStatus)
      .attribute(setDisplay<FeatureC>(), hasDisplay<FeatureC>())
      .attribute([&](FeatureC& object) { object.setGeometry(line); },
                 [&](const FeatureC& object) { return object.getGeometry().get() == line.get(); })
      .value(&FeatureC::setGeometryType, &FeatureC::getGeometryType, GMP::GeometryBaseC::Polyline2D)
      .result(&FeatureC::getGenericResult, &FeatureC::peekGenericResult,
              &FeatureC::setGenericResult, 4096)
      .check();
}

TEST(CatalogueClassesTest, FeatureRelation) {
  using Relation = FeatureRelationC;
  // Parent and child are two references with a pair of their own, so neither can stand in for the
  // other. No capacity is named for the result, in contrast to the feature.
  ClassRules<Relation>()
      .reference(&Relation::setParentFeature, &Relation::getParentFeature)
      .reference(&Relation::setChildFeature, &Relation::getChildFeature)
      .value(&Relation::setChildSequenceNumber, &Relation::getChildSequenceNumber, 3)
      .flags(&Relation::modifyRolesOfChildFlag, &Relation::getRolesOfChildFlag)
      .result(&Relation::getGenericResult, &Relation::peekGenericResult,
              &Relation::setGenericResult)
      .check();
}

TEST(CatalogueClassesTest, FeatureResult) {
  using Result = FeatureResultC;
  // The container is reached by three members: one getter, one that peeks and one setter. Their
  // names differ from those of the other classes, so they are passed as pointers like the rest.
  ClassRules<Result>()
      .text(16, &Result::setRoleName, &Result::getRoleName)
      .value(&Result::setSequenceNumber, &Result::getSequenceNumber, 3)
      .reference(&Result::setFeature, &Result::getFeature)
      .reference(&Result::setApplication, &Result::getApplication)
      .flags(&Result::modifyFeatureResultFlag, &Result::getFeatureResultFlag)
      .value(&Result::setTimeStamp, &Result::getTimeStamp, 2.5)
      .result(&Result::getGenericFeatureResData, &Result::peekGenericFeatureResData,
              &Result::setGenericFeatureResData)
      .check();
}

TEST(CatalogueClassesTest, Job) {
  // Minimum and maximum differ in every coordinate but the last. The y of the maximum is 5 and
  // that of the minimum is 2, so one number is enough to tell that the corners weren't exchanged.
  const RectangleC rectangle({3, 1, 0}, {1, 2, 0}, {4, 5, 0});
  // Builds the same predicate for the three rectangles of a job. Only the getter varies, and it is
  // captured by value to outlive this call.
  const auto isRectangle = [](const RectangleC& (JobC::*get)() const) {
    return [get](const JobC& job) { return (job.*get)().maximum.y == 5; };
  };
  // The plain numbers run from 1 to 14 without repetition, so a setter paired with the wrong
  // getter, say northing with easting, gives 10 where 9 is expected. Time zone and leap seconds
  // are negative to show that the sign survives. The times of creation and last modification
  // aren't in the chain: their setters leave the state clean, which JobTest.ItsTimesDontMarkIt
  // checks.
  ClassRules<JobC>()
      .text(32, &JobC::setName, &JobC::getName)
      .text(32, &JobC::setCreator, &JobC::getCreator)
      .text(32, &JobC::setFieldParty, &JobC::getFieldParty)
      .text(32, &JobC::setClient, &JobC::getClient)
      .text(32, &JobC::setStreet, &JobC::getStreet)
      .text(32, &JobC::setMapReference, &JobC::getMapReference)
      .text(64, &JobC::setComment, &JobC::getComment)
      .text(32, &JobC::setCodelistName, &JobC::getCodelistName)
      .value(&JobC::setTimeZone, &JobC::getTimeZone, -3.5F)
      .value(&JobC::setLeapSeconds, &JobC::getLeapSeconds, -18)
      .value(&JobC::setAvgLimitPos, &JobC::getAvgLimitPos, 1)
      .value(&JobC::setAvgLimitHgt, &JobC::getAvgLimitHgt, 2)
      .value(&JobC::setInterseptionCircle, &JobC::getInterseptionCircle, 3)
      .value(&JobC::setKind, &JobC::getKind, 4)
      .value(&JobC::setSubKind, &JobC::getSubKind, 5)
      .value(&JobC::setCodelistManagerTemplateId, &JobC::getCodelistManagerTemplateId, 6)
      .flags(&JobC::modifyStatusFlag, &JobC::getStatusFlag)
      .value(&JobC::setAveragingMode, &JobC::getAveragingMode, 7)
      .flags(&JobC::modifyDatumForAveraging, &JobC::getDatumForAveraging)
      .value(&JobC::setCodeDescriptorSorting, &JobC::getCodeDescriptorSorting, 8)
      .value(&JobC::setAbsDiffLimitEasting, &JobC::getAbsDiffLimitEasting, 9)
      .value(&JobC::setAbsDiffLimitNorthing, &JobC::getAbsDiffLimitNorthing, 10)
      .value(&JobC::setAbsDiffLimitHeight, &JobC::getAbsDiffLimitHeight, 11)
      .value(&JobC::setAbsDiffLimitCartesian_X, &JobC::getAbsDiffLimitCartesian_X, 12)
      .value(&JobC::setAbsDiffLimitCartesian_Y, &JobC::getAbsDiffLimitCartesian_Y, 13)
      .value(&JobC::setAbsDiffLimitCartesian_Z, &JobC::getAbsDiffLimitCartesian_Z, 14)
      .attribute([&](JobC& job) { job.setInitialRectangleWGS84(rectangle); },
                 isRectangle(&JobC::getInitialRectangleWGS84))
      .attribute([&](JobC& job) { job.setInitialRectangleLocal(rectangle); },
                 isRectangle(&JobC::getInitialRectangleLocal))
      .attribute([&](JobC& job) { job.setInitialRectangleLocal2(rectangle); },
                 isRectangle(&JobC::getInitialRectangleLocal2))
      .check();
}

TEST(CatalogueClassesTest, JobAttachment) {
  using Attachment = JobAttachmentC;
  // The 240 for the path is the same length to which the constructor cuts a longer path;
  // JobAttachmentTest gives it 300 characters and finds 240.
  ClassRules<Attachment>()
      .value(&Attachment::setKind, &Attachment::getKind, 2)
      .text(16, &Attachment::setIdentifier, &Attachment::getIdentifier)
      .text(240, &Attachment::setFilePath, &Attachment::getFilePath)
      .result(&Attachment::getGenericResult, &Attachment::peekGenericResult,
              &Attachment::setGenericResult)
      .check();
}

TEST(CatalogueClassesTest, Ellipsoid) {
  // The three samples are exact in binary, so comparing them for equality is sound, and they
  // differ to tell axis, flattening and time apart.
  ClassRules<EllipsoidC>()
      .text(32, &EllipsoidC::setName, &EllipsoidC::getName)
      .value(&EllipsoidC::setSemiMajorAxis, &EllipsoidC::getSemiMajorAxis, 2.5)
      .value(&EllipsoidC::setFlattening, &EllipsoidC::getFlattening, 3.5)
      .value(&EllipsoidC::setLastModified, &EllipsoidC::getLastModified, 4.5)
      .flags(&EllipsoidC::modifyStatus, &EllipsoidC::getStatus)
      .check();
}

TEST(CatalogueClassesTest, GeoidModel) {
  // System kind and datum kind are given different numbers, 3 and 1, because a mix-up of two
  // neighbouring kinds would otherwise pass unnoticed.
  ClassRules<GeoidModelC>()
      .text(32, &GeoidModelC::setName, &GeoidModelC::getName)
      .text(240, &GeoidModelC::setFileName, &GeoidModelC::getFileName)
      .value(&GeoidModelC::setSystemKind, &GeoidModelC::getSystemKind, 3)
      .value(&GeoidModelC::setDatumKind, &GeoidModelC::getDatumKind, 1)
      .value(&GeoidModelC::setLastModified, &GeoidModelC::getLastModified, 4.5)
      .check();
}

TEST(CatalogueClassesTest, LocalGridModel) {
  // The current and the original file name are separate texts with the same length of 240, and
  // setting one must not be mistaken for setting the other.
  ClassRules<LOCGModelC>()
      .text(32, &LOCGModelC::setName, &LOCGModelC::getName)
      .text(240, &LOCGModelC::setFileName, &LOCGModelC::getFileName)
      .text(240, &LOCGModelC::setOriginalFileName, &LOCGModelC::getOriginalFileName)
      .value(&LOCGModelC::setModelKind, &LOCGModelC::getModelKind, 1)
      .value(&LOCGModelC::setLastModified, &LOCGModelC::getLastModified, 4.5)
      .check();
}

TEST(CatalogueClassesTest, ControlPointPair) {
  using Pair = ControlPointPairC;
  // The identifier has exactly 16 characters. The predicate below looks only at the coordinate
  // class, so 35 is the number that marks a point as this one.
  const TransformationControlPointC point(L"1234567890123456", 35, {}, {}, {});
  const auto isPoint = [](const TransformationControlPointC& other) {
    return other.getCoordinateClass() == 35;
  };
  // Gives the predicate its worth: a point that nobody has set has class 50, so 35 can't come from
  // an untouched pair.
  EXPECT_EQ(TransformationControlPointC().getCoordinateClass(), 50U);
  // Source and destination get the same point but are read through their own getters. For the
  // residual, the middle one of 1, 2 and 3 is read, so a shifted order of coordinates shows up as
  // 1 or 3.
  ClassRules<Pair>()
      .reference(&Pair::setTransformation, &Pair::getTransformation)
      .flags(&Pair::modifyStatus, &Pair::getStatus)
      .attribute([&](Pair& object) { object.setSourcePoint(point); },
                 [&](const Pair& object) { return isPoint(object.getSourcePoint()); })
      .attribute([&](Pair& object) { object.setDestinationPoint(point); },
                 [&](const Pair& object) { return isPoint(object.getDestinationPoint()); })
      .attribute([](Pair& object) { object.setDestinationResidual({1, 2, 3}); },
                 [](const Pair& object) { return object.getDestinationResidual().y == 2; })
      .check();
}

TEST(CatalogueClassesTest, Projection) {
  // Filled in before the chain starts and handed over by address. The zone of 32 is what the
  // predicate looks for in the parameters that the projection returns.
  UtmPrjParamC utm;
  utm.values.ZoneNumber = 32;
  ClassRules<ProjectionC>()
      .text(32, &ProjectionC::setName, &ProjectionC::getName)
      .value(&ProjectionC::setModificationTime, &ProjectionC::getModificationTime, 2.5)
      .flags(&ProjectionC::modifyStatus, &ProjectionC::getStatus)
      .attribute([&](ProjectionC& object) { object.setProjectionParameters(&utm); },
                 [](const ProjectionC& object) {
                   // The cast checks the class of the parameters as well as their content. It
                   // gives null for a projection without parameters or with others, and the test
                   // for null must come before the zone is read.
                   auto* const own =
                       dynamic_cast<const UtmPrjParamC*>(object.getProjectionParameters());
                   return own && own->values.ZoneNumber == 32;
                 })
      .check();
}

TEST(CatalogueClassesTest, Transformation) {
  // Works like the projection above: the shift of 2.5 must come back out of parameters of the same
  // class. The number is exact in binary, so it can be compared directly.
  Helmert2dTrfParamC helmert;
  helmert.values.ShiftdY = 2.5;
  ClassRules<TransformationC>()
      .text(32, &TransformationC::setName, &TransformationC::getName)
      .value(&TransformationC::setModificationTime, &TransformationC::getModificationTime, 2.5)
      .flags(&TransformationC::modifyStatus, &TransformationC::getStatus)
      .attribute([&](TransformationC& object) { object.setTransformationParameters(&helmert); },
                 [](const TransformationC& object) {
                   // Null stands for no parameters or for those of another class; both count as
                   // not having the attribute.
                   auto* const own = dynamic_cast<const Helmert2dTrfParamC*>(
                       object.getTransformationParameters());
                   return own && own->values.ShiftdY == 2.5;
                 })
      .check();
}

TEST(CatalogueClassesTest, TransformationSet) {
  using Set = TransformationSetC;
  // The set ties together an ellipsoid, two models, a projection and three transformations. Datum,
  // projected and local transformation each have a reference of their own, and another one would
  // need its own line here.
  ClassRules<Set>()
      .value(&Set::setKind, &Set::getKind, 2)
      .text(32, &Set::setName, &Set::getName)
      .value(&Set::setModificationTime, &Set::getModificationTime, 2.5)
      .flags(&Set::modifyStatus, &Set::getStatus)
      .value(&Set::setTargetDatum, &Set::getTargetDatum, 2)
      .reference(&Set::setReferenceEllipsoid, &Set::getReferenceEllipsoid)
      .reference(&Set::setGeoidModel, &Set::getGeoidModel)
      .reference(&Set::setLOCGModel, &Set::getLOCGModel)
      .reference(&Set::setProjection, &Set::getProjection)
      .reference(&Set::setDatumTransformation, &Set::getDatumTransformation)
      .reference(&Set::setProjectedTransformation, &Set::getProjectedTransformation)
      .reference(&Set::setLocalTransformation, &Set::getLocalTransformation)
      .value(&Set::setResidualDistributionKind, &Set::getResidualDistributionKind, 3)
      .check();
}

TEST(CatalogueClassesTest, Roads) {
  using Stationing = RoadStationingC;
  // The stations are -4 and 5: a station may lie before zero, and two different numbers keep the
  // beginning and the end apart. The four classes of roads are checked one after another, with a
  // chain for each.
  ClassRules<Stationing>()
      .reference(&Stationing::setCenterline, &Stationing::getCenterline)
      .reference(&Stationing::setPolyline, &Stationing::getPolyline)
      .value(&Stationing::setSegmentNum, &Stationing::getSegmentNum, 2)
      .value(&Stationing::setStationScopeId, &Stationing::getStationScopeId, 3)
      .value(&Stationing::setStationFrom, &Stationing::getStationFrom, -4)
      .value(&Stationing::setStationTo, &Stationing::getStationTo, 5)
      .check();
  using Equation = RoadStationEquationC;
  // Back and ahead take the same two numbers as above, again to tell the sides apart and to keep a
  // negative station.
  ClassRules<Equation>()
      .reference(&Equation::setCenterline, &Equation::getCenterline)
      .value(&Equation::setStationScopeId, &Equation::getStationScopeId, 3)
      .value(&Equation::setStationBack, &Equation::getStationBack, -4)
      .value(&Equation::setStationAhead, &Equation::getStationAhead, 5)
      .check();
  using Elevation = RoadSuperElevationC;
  // Four doubles stand side by side here, so their samples rise from 1.5 to 4.5 and an exchange of
  // any two is seen.
  ClassRules<Elevation>()
      .reference(&Elevation::setFeature, &Elevation::getFeature)
      .value(&Elevation::setStation, &Elevation::getStation, 1.5)
      .value(&Elevation::setSuperElevation, &Elevation::getSuperElevation, 2.5)
      .value(&Elevation::setShiftRight, &Elevation::getShiftRight, 3.5)
      .value(&Elevation::setShiftHeight, &Elevation::getShiftHeight, 4.5)
      .check();
  using Path = RoadPathStationC;
  // The index is a whole number and the stations are fractions; start and end differ so that they
  // can't be swapped unseen.
  ClassRules<Path>()
      .reference(&Path::setFeature, &Path::getFeature)
      .value(&Path::setPathIndex, &Path::getPathIndex, 1)
      .value(&Path::setStartStation, &Path::getStartStation, 2.5)
      .value(&Path::setEndStation, &Path::getEndStation, 3.5)
      .check();
}
