// The rules that all classes share, for those that hold what is surveyed.
#include "object_layer/class_rules.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/gps_reference_station.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/vector.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"

using namespace ODM;
using namespace surveyjob::test;

// A chain describes the attributes of a class by pointers to their methods, one call for each, and
// check() closes it once the description is complete. An attribute added to a class needs its call
// here to be covered.
TEST(SurveyClassesTest, AbstractPoint) {
  // The number in text() is the length the text may have. Flags come with a modify method in place
  // of a setter, since single bits are changed and the others stay.
  ClassRules<AbstractPointC>()
      .text(16, &AbstractPointC::setPointId, &AbstractPointC::getPointId)
      .flags(&AbstractPointC::modifyStatus, &AbstractPointC::getStatus)
      .check();
}

TEST(SurveyClassesTest, TechnicalPoint) {
  // The two lambdas below refer to this object, so it has to exist until check() has run. One
  // coordinate is enough to tell this position from an untouched one.
  PositionC position;
  position.point.x = 5;
  // The two references go to different classes, and the two sets of flags have separate methods.
  // The coordinate class 35 is one of those that passesClass() in survey_queries.cpp turns into a
  // bit.
  ClassRules<TechnicalPointC>()
      .reference(&TechnicalPointC::setAbstractPoint, &TechnicalPointC::getAbstractPoint)
      .reference(&TechnicalPointC::setCreatorApplication, &TechnicalPointC::getCreatorApplication)
      .attribute([&](TechnicalPointC& point) { point.setPosition(position); },
                 [&](const TechnicalPointC& point) { return point.getPosition().point.x == 5; })
      .value(&TechnicalPointC::setCoordinateClass, &TechnicalPointC::getCoordinateClass, 35)
      .value(&TechnicalPointC::setTimeStamp, &TechnicalPointC::getTimeStamp, 2.5)
      .flags(&TechnicalPointC::modifyStatus, &TechnicalPointC::getStatus)
      .flags(&TechnicalPointC::modifyAveragingStatus, &TechnicalPointC::getAveragingStatus)
      .result(&TechnicalPointC::getGenericResult, &TechnicalPointC::peekGenericResult,
              &TechnicalPointC::setGenericResult)
      .check(true);
}

TEST(SurveyClassesTest, PointResult) {
  // A result comes with three methods instead of two, because besides the setter there are two
  // ways to reach it, get and peek. In NoteC, get marks the object and peek does not.
  ClassRules<PointResultC>()
      .text(16, &PointResultC::setRoleName, &PointResultC::getRoleName)
      .value(&PointResultC::setSequenceNumber, &PointResultC::getSequenceNumber, 3)
      .reference(&PointResultC::setTechnicalPoint, &PointResultC::getTechnicalPoint)
      .reference(&PointResultC::setApplication, &PointResultC::getApplication)
      .flags(&PointResultC::modifyPointResultFlag, &PointResultC::getPointResultFlag)
      .value(&PointResultC::setTimeStamp, &PointResultC::getTimeStamp, 2.5)
      .result(&PointResultC::getGenericPointResData, &PointResultC::peekGenericPointResData,
              &PointResultC::setGenericPointResData)
      .check();
}

TEST(SurveyClassesTest, Measurement) {
  // The time stamp is the second argument. The block is set and read as a whole, so a single value
  // that is not zero shows whether it has arrived.
  const ZNTMeasDataC data(L"prism", 2.5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                          0, 0, 0, 0, 0, 0);
  // Each of the five references has its own pair of methods. The data block goes through
  // attribute(), which takes lambdas, because just one of its values is compared.
  ClassRules<ZNTMeasurementC>()
      .reference(&ZNTMeasurementC::setResultTechPoint, &ZNTMeasurementC::getResultTechPoint)
      .reference(&ZNTMeasurementC::setZNTInstrumentSetup, &ZNTMeasurementC::getZNTInstrumentSetup)
      .reference(&ZNTMeasurementC::setZNTCalibration, &ZNTMeasurementC::getZNTCalibration)
      .reference(&ZNTMeasurementC::setApplication, &ZNTMeasurementC::getApplication)
      .reference(&ZNTMeasurementC::setZNTCorrection, &ZNTMeasurementC::getZNTCorrection)
      .attribute([&](ZNTMeasurementC& object) { object.setZNTMeasData(data); },
                 [&](const ZNTMeasurementC& object) {
                   // An exact comparison works, as 2.5 has an exact binary form; 0.1 would be a
                   // poor choice here.
                   return object.getZNTMeasData().getTimeStamp() == 2.5;
                 })
      .value(&ZNTMeasurementC::setMeasurementPurpose, &ZNTMeasurementC::getMeasurementPurpose, 4)
      .result(&ZNTMeasurementC::getMeasurementResult, &ZNTMeasurementC::peekMeasurementResult,
              &ZNTMeasurementC::setMeasurementResult)
      .check();
}

TEST(SurveyClassesTest, InstrumentSetup) {
  // The first argument is the creation time, which is part of the block.
  const ZNTSetupDataC data(2.5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
  using Setup = ZNTInstrumentSetupC;
  // The modification time lies outside the block and has its own setter; 3.5 keeps it apart from
  // the creation time of 2.5. Three of the four references are to technical points, so the types
  // alone would not reveal a mix-up between them.
  ClassRules<Setup>()
      .attribute(
          [&](Setup& object) { object.setZNTSetupData(data); },
          [&](const Setup& object) { return object.getZNTSetupData().getCreationTime() == 2.5; })
      .value(&Setup::setModificationTime, &Setup::getModificationTime, 3.5)
      .reference(&Setup::setStationTechPoint, &Setup::getStationTechPoint)
      .reference(&Setup::setSourceStationTechPoint, &Setup::getSourceStationTechPoint)
      .reference(&Setup::setBackSideTechPoint, &Setup::getBackSideTechPoint)
      .reference(&Setup::setInstrumentInfo, &Setup::getInstrumentInfo)
      .check();
}

TEST(SurveyClassesTest, Calibration) {
  // The creation time comes first here too; the seven other values stay at zero.
  const ZNTCalibrationDataC data(2.5, 0, 0, 0, 0, 0, 0, 0);
  // Apart from the block there is just the reference to the instrument. Unlike the setup and the
  // correction, a calibration has no modification time in this list.
  ClassRules<ZNTCalibrationC>()
      .attribute([&](ZNTCalibrationC& object) { object.setZNTCalibrationData(data); },
                 [&](const ZNTCalibrationC& object) {
                   return object.getZNTCalibrationData().getCreationTime() == 2.5;
                 })
      .reference(&ZNTCalibrationC::setInstrumentInfo, &ZNTCalibrationC::getInstrumentInfo)
      .check();
}

TEST(SurveyClassesTest, Correction) {
  // Thirteen values as in the setup data, again with the creation time in front, but of a type of
  // its own.
  const ZNTCorrectionDataC data(2.5, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
  // No reference leads away from a correction; measurements point to it through
  // setZNTCorrection().
  ClassRules<ZNTCorrectionC>()
      .attribute([&](ZNTCorrectionC& object) { object.setZNTCorrectionData(data); },
                 [&](const ZNTCorrectionC& object) {
                   return object.getZNTCorrectionData().getCreationTime() == 2.5;
                 })
      .value(&ZNTCorrectionC::setModificationTime, &ZNTCorrectionC::getModificationTime, 3.5)
      .check();
}

TEST(SurveyClassesTest, InstrumentInfo) {
  // The name is the first argument and the one that is compared.
  const InstrumentInfoDataC data(L"name", 0, "", "", "", "", 0, 0, 0, 0, 0);
  // The group is not part of the block, so it is described as a value of its own.
  ClassRules<InstrumentInfoC>()
      .attribute([&](InstrumentInfoC& object) { object.setInstrumentInfoData(data); },
                 [&](const InstrumentInfoC& object) {
                   return object.getInstrumentInfoData().getInstrumentName() == L"name";
                 })
      .value(&InstrumentInfoC::setInstrumentGroup, &InstrumentInfoC::getInstrumentGroup, 2)
      .check();
}

TEST(SurveyClassesTest, GpsReferenceStation) {
  using Station = GpsReferenceStationC;
  // The position type 300 does not fit into one byte, which would turn it into 44. For the status
  // a mask is given, 0x80, a single bit. The coordinates 1, 2, 3 differ from each other, so z can
  // be 3 only if they keep their order.
  ClassRules<Station>()
      .value(&Station::setReferenceId, &Station::getReferenceId, 9)
      .value(&Station::setReferencePositionType, &Station::getReferencePositionType, 300)
      .attribute([](Station& object) { object.setCoordinateReferenceSystem({3, 1, 1}); },
                 [](const Station& object) {
                   // Compares the whole structure, unlike the lambdas that look at one member.
                   return object.getCoordinateReferenceSystem().isEqual({3, 1, 1});
                 })
      .attribute([](Station& object) { object.setCoordinates({1, 2, 3}); },
                 [](const Station& object) { return object.getCoordinates().z == 3; })
      .value(&Station::setAntennaHeight, &Station::getAntennaHeight, 1.5F)
      .value(&Station::setHorizontalAntennaOffset, &Station::getHorizontalAntennaOffset, 0.5F)
      .text(30, &Station::setAntennaName, &Station::getAntennaName)
      .value(&Station::setAntennaType, &Station::getAntennaType, 4)
      .value(&Station::setAntennaMeasType, &Station::getAntennaMeasType, 2)
      .flags(&Station::modifyStatus, &Station::getStatus, 0x80)
      .value(&Station::setMeasuringPoint, &Station::getMeasuringPoint, 5)
      .reference(&Station::setStationPoint, &Station::getStationPoint)
      .check();
}

TEST(SurveyClassesTest, Vector) {
  // The values from the percentage to the time stamp run from 3.5 to 8.5 and are all different.
  // Those with an F are floats; halves are exact in float and double alike, so they come back
  // equal. The bearing is a structure, of which the angle, its second member, is compared.
  ClassRules<VectorC>()
      .text(16, &VectorC::setVectorId, &VectorC::getVectorId)
      .reference(&VectorC::setBasePoint, &VectorC::getBasePoint)
      .reference(&VectorC::setEndPoint, &VectorC::getEndPoint)
      .value(&VectorC::setHorizDistMode, &VectorC::getHorizDistMode, 1)
      .value(&VectorC::setHorizDistance, &VectorC::getHorizDistance, 2.5)
      .attribute([](VectorC& object) { object.setBearing({1, 2.5, true, 0.5F}); },
                 [](const VectorC& object) { return object.getBearing().angle == 2.5; })
      .value(&VectorC::setSlopeDefKind, &VectorC::getSlopeDefKind, 2)
      .value(&VectorC::setPercentage, &VectorC::getPercentage, 3.5F)
      .value(&VectorC::setH, &VectorC::getH, 4.5F)
      .value(&VectorC::setV, &VectorC::getV, 5.5F)
      .value(&VectorC::setHeightDiff, &VectorC::getHeightDiff, 6.5)
      .value(&VectorC::setSlopeAngle, &VectorC::getSlopeAngle, 7.5)
      .value(&VectorC::setTimeStamp, &VectorC::getTimeStamp, 8.5)
      .check();
}

TEST(SurveyClassesTest, Application) {
  // The type 15000 needs more than one byte. The class has two sets of flags, two times and two
  // results, each described with its own methods and, for the times, with different values: 2.5
  // and 3.5.
  ClassRules<ApplicationC>()
      .text(32, &ApplicationC::setApplId, &ApplicationC::getApplId)
      .value(&ApplicationC::setVersion, &ApplicationC::getVersion, 3)
      .value(&ApplicationC::setApplDomainKind, &ApplicationC::getApplDomainKind, 2)
      .value(&ApplicationC::setApplType, &ApplicationC::getApplType, 15000)
      .flags(&ApplicationC::modifyApplInfoFlag, &ApplicationC::getApplInfoFlag)
      .flags(&ApplicationC::modifyLinkedObjectStatus, &ApplicationC::getLinkedObjectStatus)
      .value(&ApplicationC::setCreationTime, &ApplicationC::getCreationTime, 2.5)
      .value(&ApplicationC::setModificationTime, &ApplicationC::getModificationTime, 3.5)
      .reference(&ApplicationC::setInstrumentInfo, &ApplicationC::getInstrumentInfo)
      .reference(&ApplicationC::setInstrumentSetup, &ApplicationC::getInstrumentSetup)
      .result(&ApplicationC::getGenericSettings, &ApplicationC::peekGenericSettings,
              &ApplicationC::setGenericSettings)
      .result(&ApplicationC::getGenericResult, &ApplicationC::peekGenericResult,
              &ApplicationC::setGenericResult)
      .check();
}

TEST(SurveyClassesTest, FreeCode) {
  // The time and the application are also what teachSurveyQueries() sorts free codes by.
  ClassRules<FreeCodeC>()
      .value(&FreeCodeC::setTimeStamp, &FreeCodeC::getTimeStamp, 2.5)
      .reference(&FreeCodeC::setCreatorApplication, &FreeCodeC::getCreatorApplication)
      .check();
}
