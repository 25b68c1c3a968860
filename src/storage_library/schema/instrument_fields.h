// Field templates of instruments, their set-ups and corrections, and of measurements.
//
// These templates are the file format: fields in their order, with letters and keys. One that has
// been released never changes, since records that are stored could not be read with another one.
// The comments are the field numbers.
#pragma once

#include <array>
#include <cstddef>

#include "record_engine/field.h"
#include "storage_library/schema/stored_records.h"

namespace surveyjob::storage {

// The offsets count from the start of R, and spare lies outside data. A bare KV7_ZNT_CORRECTION
// must therefore not be used with this template, since the offsets of field 14 would point beyond
// it. No field is keyed and there is no compound field, so the template offers no index to find a
// correction by its values.
constexpr auto zntCorrectionFields = [] {
  using R = WithPart<KV7_ZNT_CORRECTION>;
  // The letter changes within the values: 1 to 9 are 'D' and the four PPM values in 10 to 13 are
  // 'F'. A line copied from its neighbour needs the letter that fits its own member, since the
  // offset gives no hint when the two disagree.
  return std::array{
      plainField('U', offsetof(R, data.flags)),                     // 0
      plainField('D', offsetof(R, data.CreaTime)),                  // 1
      plainField('D', offsetof(R, data.modificationTime)),          // 2
      plainField('D', offsetof(R, data.RefRadius)),                 // 3
      plainField('D', offsetof(R, data.centralMeridianOffset)),     // 4
      plainField('D', offsetof(R, data.centralMeridianScale)),      // 5
      plainField('D', offsetof(R, data.DryTemp)),                   // 6
      plainField('D', offsetof(R, data.wetTemperature)),            // 7
      plainField('D', offsetof(R, data.pressure)),                  // 8
      plainField('D', offsetof(R, data.refractionCoefficient)),     // 9
      plainField('F', offsetof(R, data.AtmosPPM)),                  // 10
      plainField('F', offsetof(R, data.projectionPPM)),             // 11
      plainField('F', offsetof(R, data.heightReductionPPM)),        // 12
      plainField('F', offsetof(R, data.individualPPM)),             // 13
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),  // 14
  };
}();

// Five of the fields are texts, and each is given the length of its own array through sizeof. A
// change to one of these array lengths in KV7_INSTRUMENT_INFO is therefore a change to the
// template too, although no line here would show it.
constexpr auto instrumentInfoFields = [] {
  using R = WithPart<KV7_INSTRUMENT_INFO>;
  // The firmware versions are not together: one is 6, the others are 9 to 11, with edmSerialNumber
  // and AngAccu between them. Sorting them into one group would give new numbers to fields that
  // code may ask for by number. InstId and serialNumber are plain texts without a key of their
  // own.
  return std::array{
      plainField('P', offsetof(R, data.status)),  // 0
      plainField('P', offsetof(R, data.InsGr)),   // 1: with the first letters of the name, see 2
      textField(offsetof(R, data.InstId), sizeof(R{}.data.InstId)),                    // 2
      textField(offsetof(R, data.InstTy), sizeof(R{}.data.InstTy)),                    // 3
      textField(offsetof(R, data.family), sizeof(R{}.data.family)),                    // 4
      textField(offsetof(R, data.serialNumber), sizeof(R{}.data.serialNumber)),        // 5
      plainField('P', offsetof(R, data.firmwareVersion)),                              // 6
      textField(offsetof(R, data.edmSerialNumber), sizeof(R{}.data.edmSerialNumber)),  // 7
      plainField('F', offsetof(R, data.AngAccu)),                                      // 8
      plainField('P', offsetof(R, data.edmFirmwareVersion)),                           // 9
      plainField('P', offsetof(R, data.lkrFirmwareVersion)),                           // 10
      plainField('P', offsetof(R, data.targetSearchFirmwareVersion)),                  // 11
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),                     // 12
  };
}();

// The template has no keyed and no compound field. Instrument and point are named by numbers
// inside the record, InfNum in 0 and TPnNum in 1, and neither can be searched for through an index
// declared here.
constexpr auto instrumentSetupFields = [] {
  using R = WithPart<KV7_INSTRUMENT_SETUP>;
  // Four fields have the letter 'L': 0, 1, 12 and 13. The measurements use 'P' for their numbers,
  // so the letter has to be looked up for each record type. Values and the members that tell their
  // source are separate fields and need not be neighbours: OrientCor is 5 with OrCoS in 6, but
  // deltaAzimuthCorrection is 15 and deltaAzimuthSource 17, with deltaAngleRightCorrection between
  // them.
  return std::array{
      plainField('L', offsetof(R, data.InfNum)),                     // 0
      plainField('L', offsetof(R, data.TPnNum)),                     // 1
      plainField('N', offsetof(R, data.ISSt)),                       // 2
      plainField('D', offsetof(R, data.CreaTime)),                   // 3
      plainField('D', offsetof(R, data.modificationTime)),           // 4
      plainField('D', offsetof(R, data.OrientCor)),                  // 5
      plainField('N', offsetof(R, data.OrCoS)),                      // 6
      plainField('D', offsetof(R, data.orientationDeviation)),       // 7
      plainField('F', offsetof(R, data.instrumentHeight)),           // 8
      plainField('N', offsetof(R, data.instrumentHeightSource)),     // 9
      plainField('F', offsetof(R, data.positionAccuracy)),           // 10
      plainField('F', offsetof(R, data.heightAccuracy)),             // 11
      plainField('L', offsetof(R, data.sourceStation)),              // 12
      plainField('L', offsetof(R, data.backSidePoint)),              // 13
      plainField('N', offsetof(R, data.method)),                     // 14
      plainField('D', offsetof(R, data.deltaAzimuthCorrection)),     // 15
      plainField('D', offsetof(R, data.deltaAngleRightCorrection)),  // 16
      plainField('N', offsetof(R, data.deltaAzimuthSource)),         // 17
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),   // 18
  };
}();

// Unlike the set-ups and corrections, this template has a creation time and no modification time.
constexpr auto zntCalibrationFields = [] {
  using R = WithPart<KV7_ZNT_CALIBRATION>;
  // The seven errors in 2 to 8 have the same letter, 'D', and so has the time in 1. The compiler
  // cannot notice two of them in the wrong order, and a stored record would then give one error as
  // another. The field numbers at the ends of the lines are the means to check the order.
  return std::array{
      plainField('L', offsetof(R, data.InfNum)),                             // 0
      plainField('D', offsetof(R, data.CreaTime)),                           // 1
      plainField('D', offsetof(R, data.compensatorLongitudinalIndexError)),  // 2
      plainField('D', offsetof(R, data.compensatorTransversalIndexError)),   // 3
      plainField('D', offsetof(R, data.VtIdxErr)),                           // 4
      plainField('D', offsetof(R, data.hzCollimationError)),                 // 5
      plainField('D', offsetof(R, data.TiltAxErr)),                          // 6
      plainField('D', offsetof(R, data.horizontalLKRError)),                 // 7
      plainField('D', offsetof(R, data.verticalLKRError)),                   // 8
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),           // 9
  };
}();

// The one key is on referenceId, under index number 1. The point in field 0 is a plain field, so
// the way from a point to its reference station does not go through an index of this template.
constexpr auto gpsReferenceStationFields = [] {
  using R = WithPart<KV7_GPS_REFERENCESTATION>;
  // The second number given to keyed goes with the letter: 10 with this 'U', while the keyed 'P'
  // fields have 5, the keyed 'D' fields 7 and the keyed texts 0. A changed letter would need a
  // look at that number as well. The antenna values are spread over 6, 11 to 13 and 15, with the
  // coordinates in 7 to 9.
  return std::array{
      plainField('P', offsetof(R, data.point)),                                // 0
      plainField('N', offsetof(R, data.positionType)),                         // 1
      keyed(plainField('U', offsetof(R, data.referenceId)), 1, 10),            // 2
      plainField('N', offsetof(R, data.DatmK)),                                // 3
      plainField('N', offsetof(R, data.CSysK)),                                // 4
      plainField('N', offsetof(R, data.HghtK)),                                // 5
      plainField('F', offsetof(R, data.antennaHeight)),                        // 6
      plainField('D', offsetof(R, data.X)),                                    // 7
      plainField('D', offsetof(R, data.Y)),                                    // 8
      plainField('D', offsetof(R, data.Z)),                                    // 9
      plainField('N', offsetof(R, data.measuringPoint)),                       // 10
      textField(offsetof(R, data.antennaName), sizeof(R{}.data.antennaName)),  // 11
      plainField('N', offsetof(R, data.antennaMeasurementType)),               // 12
      plainField('N', offsetof(R, data.antennaType)),                          // 13
      plainField('U', offsetof(R, data.status)),                               // 14
      plainField('F', offsetof(R, data.antennaOffset)),                        // 15
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),             // 16
  };
}();

// A measurement has two parts: the blob, whose size and data are members of the struct, and spare,
// which WithPart puts beside it. They have separate sizes, so one can be empty while the other is
// not. The members spareNumber and spareValue belong to data and have nothing to do with that
// second part.
constexpr auto zntMeasurementFields = [] {
  using R = WithPart<KV7_ZNT_MEASUREMENT>;
  // Index 2 is read by KV7_DecodeApplTimeKey as application and then time, the fields 0 and 6, and
  // its compound field comes right behind the time as 7. ReTPN alone is index 1. From 8 on a value
  // and its source are often neighbours, as slopeDistance in 10 and slopeDistanceSource in 11, but
  // not always: horizontalDistance is 29 and its source 31, because heightDifference stands
  // between them. Both parts close the list as 37 and 38.
  return std::array{
      plainField('P', offsetof(R, data.ApplN)),                                    // 0
      plainField('P', offsetof(R, data.InsSN)),                                    // 1
      plainField('P', offsetof(R, data.CorrN)),                                    // 2
      plainField('P', offsetof(R, data.CaliN)),                                    // 3
      keyed(plainField('P', offsetof(R, data.ReTPN)), 1, 5),                       // 4
      plainField('P', offsetof(R, data.State)),                                    // 5
      plainField('D', offsetof(R, data.Time)),                                     // 6
      compoundField(2),                                                            // 7
      plainField('D', offsetof(R, data.horizontalAngle)),                          // 8
      plainField('D', offsetof(R, data.verticalAngle)),                            // 9
      plainField('D', offsetof(R, data.slopeDistance)),                            // 10
      plainField('N', offsetof(R, data.slopeDistanceSource)),                      // 11
      plainField('F', offsetof(R, data.reflectorHeight)),                          // 12
      plainField('N', offsetof(R, data.reflectorHeightSource)),                    // 13
      plainField('F', offsetof(R, data.reflectorConstant)),                        // 14
      plainField('D', offsetof(R, data.offsetUp)),                                 // 15
      plainField('D', offsetof(R, data.offsetRight)),                              // 16
      plainField('D', offsetof(R, data.offsetLength)),                             // 17
      plainField('N', offsetof(R, data.offsetSource)),                             // 18
      plainField('D', offsetof(R, data.inclinationLength)),                        // 19
      plainField('D', offsetof(R, data.inclinationCross)),                         // 20
      plainField('F', offsetof(R, data.targetPositionAccuracy)),                   // 21
      plainField('F', offsetof(R, data.targetHeightAccuracy)),                     // 22
      plainField('N', offsetof(R, data.reflectorKind)),                            // 23
      textField(offsetof(R, data.reflectorName), sizeof(R{}.data.reflectorName)),  // 24
      plainField('N', offsetof(R, data.MPuMo)),                                    // 25
      plainField('N', offsetof(R, data.edmKind)),                                  // 26
      plainField('N', offsetof(R, data.edmMode)),                                  // 27
      plainField('N', offsetof(R, data.lkrMode)),                                  // 28
      plainField('D', offsetof(R, data.horizontalDistance)),                       // 29
      plainField('D', offsetof(R, data.heightDifference)),                         // 30
      plainField('N', offsetof(R, data.horizontalDistanceSource)),                 // 31
      plainField('N', offsetof(R, data.face)),                                     // 32
      plainField('U', offsetof(R, data.spareNumber)),                              // 33
      plainField('F', offsetof(R, data.spareValue)),                               // 34
      plainField('F', offsetof(R, data.absoluteDistanceAccuracy)),                 // 35
      plainField('F', offsetof(R, data.relativeDistanceAccuracy)),                 // 36
      partField(offsetof(R, data.blobSize), offsetof(R, data.blob)),               // 37
      partField(offsetof(R, spare.size), offsetof(R, spare.data)),                 // 38
  };
}();

}  // namespace surveyjob::storage
