// Points with their positions, vectors and reference stations through their handles.
#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <iterator>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "interface/handle_rules.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Point = DbTechnicalPointC;

// ---- The program that keeps satellite measurements: here a file for each

std::string satelliteFolder;

// The link number alone leads back to the file. The folder is put in front as it stands, so it
// must end with a separator for the file to lie inside it.
std::string satelliteFile(const SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& point) {
  return satelliteFolder + "satellites." + std::to_string(point.linkNumber);
}
// Called to store a measurement; 0 means success. The link number must be set before
// satelliteFile() is asked, since the name is made from it: record 5 goes to "satellites.1005".
int saveSatellites(const PositionC*, const SDI::GPSMeasDataImplC* data,
                   SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& point) {
  point.linkNumber = point.recordNumber + 1000;
  // Four characters, so that the terminating zero is copied too.
  std::copy_n("sat", 4, point.linkText);
  std::ofstream file(satelliteFile(point), std::ios::binary);
  file << data->referenceStationId << ' ' << std::string(data->data.begin(), data->data.end());
  return file.good() ? 0 : 1;
}
// Reads what saveSatellites() wrote, finding the file by the link number in point.
int readSatellites(SDI::GPSMeasDataImplC* data,
                   SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA& point) {
  std::ifstream file(satelliteFile(point), std::ios::binary);
  file >> data->referenceStationId;
  // Takes just the one blank after the station number. Skipping all white space would eat the
  // beginning of data that starts with some.
  file.get();
  data->data.assign(std::istreambuf_iterator<char>(file), {});
  return file.bad() ? 1 : 0;
}
// Nothing in the files has to change, so this just reports success.
int updateSatellites(const SDI::GPSMeasDataImplC*,
                     SDI::VyxMdbInterface::SDI_ADDITIONAL_POINTDATA&) {
  return 0;
}

/// As long as it lives, satellite measurements are kept in the folder.
struct SatelliteProgram {
  // The folder is a global variable because the functions are plain pointers and get no argument
  // that could carry it. Two of these objects at a time would share the folder, and the first one
  // destroyed would take the functions away from the other.
  explicit SatelliteProgram(const std::string& folder) {
    satelliteFolder = folder;
    program.set_pfSaveMdbPointRecord(saveSatellites);
    program.set_pfReadMdbPointRecord(readSatellites);
    program.set_pfUpdateMdbPointRecord(updateSatellites);
  }
  ~SatelliteProgram() {
    program.set_pfSaveMdbPointRecord(nullptr);
    program.set_pfReadMdbPointRecord(nullptr);
    program.set_pfUpdateMdbPointRecord(nullptr);
  }
  // Initialized before the constructor's body runs, which already uses it.
  SDI::VyxMdbInterface& program = *SDI::VyxMdbInterface::getVyxMdbInterface();
};

// The station is the unique id of a reference station object, not its reference id, wherever the
// station is to be found again.
SDI::GPSMeasDataC satellites(std::uint32_t station, const std::string& data) {
  SDI::GPSMeasDataC made;
  made.GetImpl()->referenceStationId = station;
  made.GetImpl()->data.assign(data.begin(), data.end());
  return made;
}

SDI::CoordinateReferenceSystemC system(std::uint32_t kind, std::uint32_t datum,
                                       std::uint32_t height) {
  return SDI::CoordinateReferenceSystemC(new CoordinateReferenceSystemC(kind, datum, height));
}
SDI::CoordinatePointC place(double x, double y, double z = 0) {
  return SDI::CoordinatePointC(new CoordinatePointC(x, y, z));
}

class Points : public HandleRulesTest {};

}  // namespace

// The families are tried in an order that matters: technical points refer to an abstract point and
// an application stored before them, and vectors and reference stations refer to the first
// technical point.
TEST_F(Points, KeepTheirAttributes) {
  // Has to live as long as the test, since the measurement given to the technical points below is
  // saved and read through its functions.
  const SatelliteProgram program(directory);
  using Abstract = DbAbstractPointC;
  // A point is stored with its first position.
  expectKept<AbstractPointFamily>(
      +[](DbDatabaseC* database, const Abstract* prototype) {
        // The plus before the lambda makes it a plain function pointer, like the address of a
        // Create method used for the other families.
        auto* const point = Abstract::CreateAbstractPoint(database, prototype);
        Point::CreateTechnicalPoint(database)->SetAbstractPoint(point);
        return point;
      },
      {text(16, &Abstract::SetPointId, &Abstract::GetPointId),
       flags(&Abstract::ModifyStatus, &Abstract::GetStatus, 0x3FFE)});

  DbAbstractPointRefC abstractPoint;
  // Provides what the technical points below refer to. The iterator is used for its first element
  // only; the reference to the abstract point is kept beyond the transaction.
  commit([&] {
    DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Day");
    DbTechnicalPointIteratorC iterator;
    DbTechnicalPointExtentC(&job->database).SetupIterator(nullptr, iterator);
    abstractPoint = iterator.GetElement()->GetAbstractPoint();
  });
  // The fields get values other than zero, so that one lost on the way to the job makes isEqual()
  // fail.
  SDI::PositionC position;
  PositionC& values = *position.GetImpl();
  values.system = {3, 1, 2};
  values.point = {1.5, -2.5, 3.5};
  values.quality = {0.5F, {1, 2, 3, 4, 5, 6}, 7};
  values.undulation = {45.25F, 2, true};
  values.coordinateClass = 35;
  values.attribute2 = 2;
  values.instrumentGroup = 3;
  values.attribute4 = 4;
  values.attribute5 = 5;
  const SDI::GPSMeasDataC measured = satellites(7, "seen from the sky");
  expectKept<TechnicalPointFamily>(
      &Point::CreateTechnicalPoint,
      {reference(&Point::SetAbstractPoint, &Point::GetAbstractPoint, abstractPoint),
       reference(&Point::SetCreatorApplication, &Point::GetCreatorApplication,
                 first<ApplicationFamily>()),
       {[=](Point& point) { point.SetPosition(position); },
        [=](const Point& point) {
          // Compares the contents, since GetPosition() need not hand back the implementation that
          // was given.
          return point.GetPosition().GetImpl()->isEqual(*position.GetImpl());
        }},
       value(&Point::SetTimeStamp, &Point::GetTimeStamp, 57484.5),
       flags(&Point::ModifyStatus, &Point::GetStatus),
       flags(&Point::ModifyAveragingStatus, &Point::GetAveragingStatus, 0xFE),
       result(&Point::GetGenericResult, &Point::PeekGenericResult, &Point::SetGenericResult),
       {[=](Point& point) { point.SetGPSMeasData(measured); },
        [=](const Point& point) {
          // With null the method merely tells whether there is a measurement; with an object it
          // also fills it. Both ways are tried before the contents are compared.
          SDI::GPSMeasDataC found;
          return point.HasGPSMeasData() && point.GetGPSMeasData(nullptr) &&
                 point.GetGPSMeasData(&found) && found.GetImpl()->referenceStationId == 7 &&
                 found.GetImpl()->data == measured.GetImpl()->data;
        }}});
  // The coordinate class has a setter of its own but is part of the position, so it must show up
  // there.
  Point other;
  other.SetCoordinateClass(20);
  EXPECT_EQ(other.GetPosition().GetImpl()->coordinateClass, 20u);

  using Vector = DbVectorC;
  // Compares field by field, as BearingC is a plain structure of four values.
  const auto is = [](const VectorTypes::BearingC& a, const VectorTypes::BearingC& b) {
    return a.kind == b.kind && a.angle == b.angle && a.flag == b.flag && a.accuracy == b.accuracy;
  };
  const VectorTypes::BearingC bearing{2, 1.25, true, 0.5F};
  expectKept<VectorFamily>(
      &Vector::CreateVector,
      {text(16, &Vector::SetVectorId, &Vector::GetVectorId),
       reference(&Vector::SetBasePoint, &Vector::GetBasePoint, first<TechnicalPointFamily>()),
       reference(&Vector::SetEndPoint, &Vector::GetEndPoint, first<TechnicalPointFamily>()),
       value(&Vector::SetHorizDistMode, &Vector::GetHorizDistMode, 2),
       value(&Vector::SetHorizDistance, &Vector::GetHorizDistance, 1.5),
       {[=](Vector& vector) { vector.SetBearing(bearing); },
        [=](const Vector& vector) { return is(vector.GetBearing(), bearing); }},
       value(&Vector::SetSlopeDefKind, &Vector::GetSlopeDefKind, 3),
       value(&Vector::SetPercentage, &Vector::GetPercentage, 4.5F),
       value(&Vector::SetH, &Vector::GetH, 5.5F),
       value(&Vector::SetV, &Vector::GetV, 6.5F),
       value(&Vector::SetHeightDiff, &Vector::GetHeightDiff, 7.5),
       value(&Vector::SetSlopeAngle, &Vector::GetSlopeAngle, 8.5),
       value(&Vector::SetTimeStamp, &Vector::GetTimeStamp, 57484.5)});

  using Station = DbGpsReferenceStationC;
  expectKept<GpsReferenceStationFamily>(
      &Station::CreateGpsReferenceStation,
      {value(&Station::SetReferenceId, &Station::GetReferenceId, 0xFEDC),
       value(&Station::SetReferencePositionType, &Station::GetReferencePositionType, 2),
       data(&Station::SetCoordinateReferenceSystem, &Station::GetCoordinateReferenceSystem,
            system(1, 2, 0), &CoordinateReferenceSystemC::datumKind),
       data(&Station::SetCoordinates, &Station::GetCoordinates, place(1, 2, 3),
            &CoordinatePointC::z),
       value(&Station::SetAntennaHeight, &Station::GetAntennaHeight, 1.5F),
       value(&Station::SetHorizontalAntennaOffset, &Station::GetHorizontalAntennaOffset, 0.5F),
       text(30, &Station::SetAntennaName, &Station::GetAntennaName),
       value(&Station::SetAntennaType, &Station::GetAntennaType, 200),
       value(&Station::SetAntennaMeasType, &Station::GetAntennaMeasType, 5),
       flags(&Station::ModifyStatus, &Station::GetStatus, 0xFE),
       value(&Station::SetMeasuringPoint, &Station::GetMeasuringPoint, 3),
       reference(&Station::SetStationPoint, &Station::GetStationPoint,
                 first<TechnicalPointFamily>())});
}

TEST_F(Points, AreEqualByTheirValues) {
  // IsEqual() goes by the values: the two differ while one has an id and the other none, and agree
  // after the assignment.
  DbAbstractPointC one(L"P1"), two;
  EXPECT_FALSE(one.IsEqual(two));
  two = one;
  EXPECT_TRUE(one.IsEqual(two));
  // The point is in no database, so neither form of the call can find a main point; the answer is
  // a null reference and not an error.
  EXPECT_TRUE(one.GetCurrentMainPoint(nullptr).IsNull());
  EXPECT_TRUE(one.GetCurrentMainPoint(1, nullptr).IsNull());
  EXPECT_TRUE(one.GetCodeInstanceSet()->IsEmpty());
  // The set must lead back to the very point it belongs to, so the implementations are compared
  // and not the values.
  EXPECT_TRUE(one.GetCodeInstanceSet()->GetParent()->GetImpl() == one.DbObjectC::GetImpl());
  // The text has 17 characters, one more than an id may have.
  EXPECT_EQ(errorOf([] { DbAbstractPointC(L"seventeen letters"); }), ERR_Text_Too_Long);
  EXPECT_EQ(errorOf([] { DbVectorC(L"seventeen letters"); }), ERR_Text_Too_Long);

  Point first, second;
  // The second argument of IsEqual() decides whether references count. The two points differ in
  // their abstract point alone, so they are equal with false and different with true.
  first.SetAbstractPoint(&one);
  EXPECT_TRUE(first.IsEqual(second, false));
  EXPECT_FALSE(first.IsEqual(second, true));
  DbVectorC base(L"V"), end(L"V");
  base.SetBasePoint(&first);
  EXPECT_TRUE(base.HasBasePoint());
  EXPECT_FALSE(base.HasEndPoint() || base.HasHorizDistance());
  EXPECT_TRUE(base.IsEqual(end, false));
  EXPECT_FALSE(base.IsEqual(end, true));
  // The bearing is a value and no reference, so a difference there counts even with false.
  end.SetBearing({.kind = 1});
  EXPECT_FALSE(base.IsEqual(end, false));
}

TEST_F(Points, ExchangeReferenceStationsWithReceivers) {
  DbGpsReferenceStationC station, copy;
  station.SetReferenceId(12);
  // Thirty letters are the longest antenna name, so the exchange must not cut off the last one.
  station.SetAntennaName(std::wstring(30, L'a').c_str());
  station.SetAntennaMeasType(5);
  // Nine bits are asked for, but the status keeps the lower eight: 0x1FF becomes 0xFF.
  station.ModifyStatus(0x1FF, 0);
  station.SetHorizontalAntennaOffset(2);
  EXPECT_EQ(station.GetStatus(), 0xFF);
  SDI::GPSRefStationDataC data;
  station.GetStationData(data);
  // Given beforehand to show that the exchange leaves it alone: the data do not carry the
  // horizontal offset, so copy keeps its 3 and does not get the 2 of station.
  copy.SetHorizontalAntennaOffset(3);
  copy.SetStationData(data);
  EXPECT_EQ(copy.GetReferenceId(), 12);
  EXPECT_STREQ(copy.GetAntennaName(), station.GetAntennaName());
  EXPECT_EQ(copy.GetStatus(), 0xFF);
  // The measurement type 5 does not come through the exchange as it was; the receiver's side gives
  // 1.
  EXPECT_EQ(copy.GetAntennaMeasType(), 1);
  EXPECT_EQ(copy.GetHorizontalAntennaOffset(), 3);
}

TEST_F(Points, AreCopiedWithoutASatelliteMeasurementThatNobodyKeeps) {
  {
    // Lives for this block only. The measurement is saved by its functions during the commit, and
    // they are gone when the point is copied below.
    const SatelliteProgram program(directory);
    commit([&] {
      const DbAbstractPointC id(L"P1");
      auto* const point = Point::CreateTechnicalPoint(&job->database);
      point->SetAbstractPoint(DbAbstractPointC::CreateAbstractPoint(&job->database, &id));
      point->SetCoordinateClass(35);
      point->SetGPSMeasData(satellites(7, "orbits"));
    });
  }
  const DbTechnicalPointRefC point = first<TechnicalPointFamily>();
  commit([&] {
    // That there is a measurement is known from the point itself, even while nobody can read it.
    // The copy would need its contents and so is made without one, instead of failing.
    EXPECT_TRUE(point->HasGPSMeasData());
    EXPECT_FALSE(Point::CreateTechnicalPoint(&job->database, point.Ptr())->HasGPSMeasData());
  });
}

TEST_F(Points, AreRefusedWithoutAPlace) {
  // Stores a whole point in a transaction of its own, so both calls below go through the same
  // steps and differ in x alone.
  const auto add = [&](double x) {
    commit([&] {
      const DbAbstractPointC id(L"P1");
      SDI::PositionC position;
      position.GetImpl()->system = {3, 1, 2};
      position.GetImpl()->point = {x, 1, 0};
      position.GetImpl()->coordinateClass = 35;
      auto* const point = Point::CreateTechnicalPoint(&job->database);
      point->SetAbstractPoint(DbAbstractPointC::CreateAbstractPoint(&job->database, &id));
      point->SetPosition(position);
    });
  };
  // An infinite coordinate has no place and is refused. The same id is then stored with x = 1, so
  // the refused attempt must leave nothing behind that stands in its way.
  EXPECT_EQ(errorOf([&] { add(INFINITY); }), ERR_Position_Refused);
  EXPECT_EQ(errorOf([&] { add(1); }), ERR_No_Error);
}

// ---- Annotations

TEST_F(Points, HaveAnnotations) {
  using Notes = DbTechnicalPointGenResultAccessorC;
  Point point;
  Notes notes;
  // An annotation has up to 128 characters and a terminating zero, which makes 129; the last
  // element is there to notice writing beyond them.
  wchar_t text[130] = L"untouched";
  Notes::AnnotationKindT kind = 9;
  std::uint32_t highest = 9;
  // Without a result attached the accessor has nothing to work on, which is reported as an error
  // and not as a return code.
  EXPECT_EQ(errorOf([&] { notes.SetPointAnnotation(0, L"a", 0); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { notes.GetPointAnnotation(0, text, nullptr); }), ERR_Null_Pointer);
  // Attaching gives the point a generic result of this type if it has none, still without
  // annotations.
  notes.AttachTechPointGenResult(&point);
  EXPECT_STREQ(point.PeekGenericResult()->GetResultType(), "TPGenRes");
  EXPECT_EQ(notes.GetNumOfPointAnnotations(&highest), 0u);
  EXPECT_EQ(highest, 0u);

  // 64 characters of two units each are as many as fit.
  const std::wstring longest(64, L'\x1F4CD');
  EXPECT_EQ(notes.SetPointAnnotation(0, L"under the bridge", 200), Notes::RC_OK);
  // A null text is stored as an empty annotation: it is read back as "" below and counts as one of
  // the three.
  EXPECT_EQ(notes.SetPointAnnotation(3, nullptr, 1), Notes::RC_OK);
  EXPECT_EQ(notes.SetPointAnnotation(19, longest.c_str(), 2), Notes::RC_OK);
  // Annotations are written at 0 to 19, so 20 is the first number refused.
  EXPECT_EQ(notes.SetPointAnnotation(20, L"a", 0), Notes::RC_Out_Of_Range);
  // The 64 characters take 128 units, and one more letter makes 129.
  EXPECT_EQ(notes.SetPointAnnotation(19, (longest + L"a").c_str(), 0), Notes::RC_Too_Long);
  // The number is looked at before the pointer: 20 with null is out of range, while 0 with null is
  // a null pointer.
  EXPECT_EQ(notes.GetPointAnnotation(20, nullptr, nullptr), Notes::RC_Out_Of_Range);
  EXPECT_EQ(notes.GetPointAnnotation(0, nullptr, nullptr), Notes::RC_Null_Pointer);
  // Where there is no annotation, the text and the kind of the caller stay untouched.
  EXPECT_EQ(notes.GetPointAnnotation(1, text, &kind), Notes::RC_No_Annotation);
  EXPECT_STREQ(text, L"untouched");
  EXPECT_EQ(kind, 9);
  EXPECT_EQ(notes.GetPointAnnotation(0, text, &kind), Notes::RC_OK);
  EXPECT_STREQ(text, L"under the bridge");
  EXPECT_EQ(kind, 200);
  EXPECT_EQ(notes.GetPointAnnotation(3, text, nullptr), Notes::RC_OK);
  EXPECT_STREQ(text, L"");
  EXPECT_EQ(notes.GetPointAnnotation(19, text, nullptr), Notes::RC_OK);
  EXPECT_EQ(text, longest);
  // The annotations are 0, 3 and 19, so their number and the highest one are different things.
  EXPECT_EQ(notes.GetNumOfPointAnnotations(&highest), 3u);
  EXPECT_EQ(highest, 19u);
  EXPECT_EQ(notes.GetNumOfPointAnnotations(nullptr), 3u);

  // What other programs have written.
  DbGenericResultC foreign("theirs");
  const DbVariantC value(DbVariantC::VT_WString, std::wstring(255, L'x').c_str(), 255);
  // Only "_an" followed by digits names an annotation, so just the first two of these count.
  const char* const keys[] = {"_an1", "_an500", "_an", "_anx", "an7", "_a", "", "_an-3"};
  for (const char* const key : keys) {
    foreign.FW_setVariantIntern(key, value);
  }
  // Counts as an annotation by its key, but reading it as text is an error since it holds a
  // number.
  foreign.FW_setVariantIntern("_an2", DbVariantC(DbVariantC::VT_Long, 5, 0));
  notes.Attach(&foreign);
  // A mark behind the 129 characters that may be written. The 255 stored ones must be cut to 128
  // and a zero, leaving the mark in place.
  text[129] = L'|';
  EXPECT_EQ(notes.GetPointAnnotation(1, text, nullptr), Notes::RC_OK);
  EXPECT_EQ(text, std::wstring(128, L'x'));
  EXPECT_EQ(text[129], L'|');
  EXPECT_EQ(errorOf([&] { notes.GetPointAnnotation(2, text, nullptr); }), ERR_Other_Value_Type);
  EXPECT_EQ(notes.GetNumOfPointAnnotations(&highest), 3u);
  // Reading has no limit of 20: "_an1", "_an2" and "_an500" are counted, and the highest is 500.
  EXPECT_EQ(highest, 500u);
  foreign.FW_setVariantIntern(("_an" + std::string(40, '9')).c_str(), value);
  EXPECT_EQ(notes.GetNumOfPointAnnotations(&highest), 4u);
  // Forty digits do not fit into 32 bits; the number must stop at the largest value and not wrap
  // around to a small one.
  EXPECT_EQ(highest, 0xFFFFFFFF);

  // With a limit of 100 the 128 units of the text find no room. The failed attempt must not leave
  // an annotation behind.
  DbGenericResultC full("TPGenRes", 100);
  notes.Attach(&full);
  EXPECT_EQ(errorOf([&] { notes.SetPointAnnotation(0, longest.c_str(), 0); }), ERR_Result_Full);
  EXPECT_EQ(notes.GetNumOfPointAnnotations(nullptr), 0u);
}

// ---- A day in the field, whose program was killed in the evening

namespace {

constexpr int pointCount = 60;
// The place in the list is the number of the bit: 0x21 has the bits 0 and 5 and so stands for the
// classes 50 and 35.
constexpr std::uint32_t classes[] = {50, 15, 20, 25, 30, 35, 40, 45};  // as in the filter's mask

/// What a program could have recorded; the numbers only have to differ.
void recordDay(DbDatabaseC* database) {
  // The third entry stays null, so that every third measured point has no creator.
  DbApplicationC* applications[3] = {};
  for (int i = 0; i < 2; ++i) {
    applications[i] = DbApplicationC::CreateApplication(database);
    applications[i]->SetApplId(i == 0 ? L"Topo" : L"Stakeout");
  }
  DbCodeDescriptorC* codes[3];
  for (int i = 0; i < 3; ++i) {
    codes[i] = DbCodeDescriptorC::CreateCodeDescriptor(database);
    codes[i]->SetCodeId(i == 0 ? L"TREE" : i == 1 ? L"BUSH" : L"ROAD");
    // BUSH gets no group, which lets the filters tell a code without a group from a point without
    // a code.
    if (i != 1) {
      const DbCodeGroupC group(i == 0 ? L"Plants" : L"Ways");
      codes[i]->SetCodeGroup(DbCodeGroupC::CreateCodeGroup(database, &group));
    }
  }
  // i counts the points and time the measured positions of all of them. A point has i % 3 + 1
  // positions, which is six for three points in a row and 120 for all 60.
  for (int i = 0, time = 0; i < pointCount; ++i) {
    auto* const point = DbAbstractPointC::CreateAbstractPoint(database);
    // Every third id begins with a letter outside ASCII, for example Ö12, while 59 gives P59.
    point->SetPointId(((i % 3 == 0 ? L"Ö" : L"P") + std::to_wstring(i)).c_str());
    // Every fourth point has no code. The others get one each: 5 % 4 - 1 is 0, so point 5 is a
    // TREE.
    if (i % 4 != 0) {
      codes[i % 4 - 1]->CreateCodeInstance(false)->SetOwner(point);
    }
    for (int k = 0; k <= i % 3; ++k, ++time) {
      auto* const measured = Point::CreateTechnicalPoint(database);
      measured->SetAbstractPoint(point);
      // 37 and 101 have no common divisor, so the times of up to 101 positions in a row are all
      // different but out of order. Position 3 gives 111 % 101 = 10 and so 57010.
      measured->SetTimeStamp(57000 + time * 37 % 101);
      if (DbApplicationC* const application = applications[time % 3]) {
        measured->SetCreatorApplication(application);
      }
      SDI::PositionC position;
      // The positions of a point are in one system, local or geographic.
      position.GetImpl()->system = {i % 5 == 0 ? 2u : 3u, i % 5 == 0 ? 2u : 1u, i % 2 + 1u};
      // The remainder is taken in whole numbers before the division, which spreads the places over
      // 0 to 0.99 in steps of 0.01. Position 7 has x = 119 % 100 / 100 = 0.19 and y = 203 % 100 /
      // 100 = 0.03.
      position.GetImpl()->point = {time * 17 % 100 / 100.0, time * 29 % 100 / 100.0, 1.0 * i};
      // Of several measured ones (35) the last one is the main one.
      position.GetImpl()->coordinateClass = i % 7 == 0 ? 35 : classes[(i + 3 * k) % 8];
      position.GetImpl()->instrumentGroup = static_cast<std::uint32_t>(time % 4);
      measured->SetPosition(position);
      // The two bits are set independently so that all combinations occur: position 1 has 0x10,
      // position 5 has 0x11 and position 11 has 1.
      measured->ModifyStatus(time % 6 == 5 ? 1 : 0, 0);
      measured->ModifyStatus(time % 4 == 1 ? 0x10 : 0, 0);
    }
  }
}

// Runs as a process of its own, which the constructor of Day kills. Neither the job nor the
// satellite program is closed in an orderly way, so Day has to work with what the two commits have
// left.
const ChildProgram surveyor("surveyor of points", [](ChildContext& context) {
  const SatelliteProgram program(context.arguments[0]);
  StoredJob job(context.arguments[0], "JOB", Make::yes);
  DbGpsReferenceStationRefC station;
  commit([&] {
    recordDay(&job.database);
    // The ids are out of order, and station stays at the last one, 20. Its unique id goes into the
    // measurement below, by which the station is found again later.
    for (const std::uint16_t id : {30, 10, 20}) {
      station = DbGpsReferenceStationC::CreateGpsReferenceStation(&job.database);
      station->SetReferenceId(id);
    }
  });
  // A second transaction, so that the point is looked up in the job with a filter after it has
  // been stored.
  commit([&] {
    const DbTechnicalPointExtentC points(&job.database);
    const DbTechPointIdFilterC last(L"P59", false);
    // P59 has three positions. The test by reference takes the first one in the order of SC_ID and
    // expects it to be this one.
    Point& measured = *points.SelectElement(&last).Ptr();
    measured.SetGPSMeasData(satellites(station->GetUniqueId(), "orbits"));
    DbTechnicalPointGenResultAccessorC notes;
    notes.AttachTechPointGenResult(&measured);
    notes.SetPointAnnotation(4, L"near the Öresund", 2);
    // B is created before A, so that the order by id is not the order of creation.
    for (const wchar_t* const id : {L"B", L"A"}) {
      auto* const vector = DbVectorC::CreateVector(&job.database);
      vector->SetVectorId(id);
      vector->SetBasePoint(&measured);
    }
  });
  // Tells the parent that both transactions are done. Set any earlier, the kill could come before
  // everything is recorded.
  context.counters[0] = 1;
  // pause() returns after a signal that was handled, so it has to be called again.
  for (;;) {
    ::pause();  // until it is killed
  }
  return 0;
});

/// The points of the job as a plain loop finds them.
using Found = std::vector<Point*>;
using Meaning = std::function<bool(const Point&)>;

/// A filter with what it means.
struct Case {
  // The filter is held by pointer because its class differs from case to case; the meaning judges
  // a single point without using the filter.
  std::unique_ptr<DbTechnicalPointFilterC> filter;
  Meaning meaning;
};

// The filter types, as GetFilterType() tells them, that the expectations below treat in a special
// way.
constexpr FilterTypeEnumT statusFilter = 2, mainFilter = 4, creatorFilter = 8, rectangleFilter = 11,
                          nearFilter = 12;

/// Each point's main position: that of the lowest class, of measured ones the last.
Found mainOf(const Found& points) {
  std::map<std::uint32_t, Point*> found;
  for (Point* const point : points) {
    // A reference into the map: the first position of a point finds a null pointer here, and the
    // assignment below fills the entry itself.
    Point*& present = found[point->GetAbstractPoint()->GetUniqueId()];
    // The smaller pair wins: first the lower class, then the later time, whose sign is turned for
    // that. Point 1 has the classes 15 and 30, so 15 is chosen. Equal classes within a point occur
    // only where i is divisible by 7 and all are 35; there the time decides.
    const auto rank = [](const Point* each) {
      return std::pair(each->GetCoordinateClass(), -each->GetTimeStamp());
    };
    if (!present || rank(point) < rank(present)) {
      present = point;
    }
  }
  Found chosen;
  for (const auto& [id, point] : found) {
    chosen.push_back(point);
  }
  return chosen;
}

// Has the day recorded by a program that is then killed, and keeps the job open with one
// transaction for the whole test. The selections are compared with all_ by address, so the same
// object must always come as the same pointer while that transaction lasts.
class Day : public testing::Test {
protected:
  Day() {
    ChildProcess child(surveyor, {directory_});
    // The child must not be killed before its counter says that everything is stored.
    EXPECT_TRUE(child.waitForCounter(0, 1));
    child.kill();
    job_ = std::make_unique<StoredJob>(directory_);
    extent_ = std::make_unique<DbTechnicalPointExtentC>(&job_->database);
    // Begun before the first object is read and left open, as all_ holds plain pointers to the
    // objects.
    transaction_.Begin();
    DbTechnicalPointIteratorC iterator;
    extent_->SetupIterator(nullptr, iterator);
    for (DbTechnicalPointRefC each; iterator.Next(each);) {
      all_.push_back(each.Ptr());
    }
  }

  // Gathers what the database itself selects, in its order and with any duplicates. A null filter
  // lets all positions through, even those with status bit 1.
  Found select(const DbTechnicalPointFilterC* filter, std::uint32_t order) const {
    const DbTechnicalPointSortCriterionC criterion(SO_Ascending, order);
    DbTechnicalPointIteratorC iterator;
    extent_->Select(filter, &criterion, iterator);
    Found found;
    for (; iterator.Not_done(); iterator.Advance()) {
      found.push_back(iterator.GetElement().Ptr());
    }
    return found;
  }

  // Keeps a copy of the filter, so addCases() can go on changing its own one and add it again with
  // another meaning.
  template <class Filter>
  void add(const Filter& filter, Meaning meaning) {
    cases_.push_back({std::make_unique<Filter>(filter), std::move(meaning)});
  }
  void addCases();

  /// What a loop finds that asks for all of it. The main positions are chosen before the creators
  /// are looked at.
  Found expected(const std::vector<const Case*>& asked) const {
    // Gives the case with a filter of this type, or null if none was asked for.
    const auto find = [&](FilterTypeEnumT type) {
      const auto found = std::ranges::find(
          asked, type, [](const Case* each) { return each->filter->GetFilterType(); });
      return found != asked.end() ? *found : nullptr;
    };
    const Case* const creator = find(creatorFilter);
    Found found;
    for (Point* const point : all_) {
      // Any filter leaves out positions with status bit 1 unless a status filter is among those
      // asked; then that one alone decides. The creator is put off until the main positions are
      // chosen.
      if ((find(statusFilter) || (point->GetStatus() & 1) == 0) &&
          std::ranges::all_of(
              asked, [&](const Case* each) { return each == creator || each->meaning(*point); })) {
        found.push_back(point);
      }
    }
    // Chosen among what the other filters have left, not among all positions. If the main position
    // has another creator, the point drops out below and no lesser position takes its place.
    if (find(mainFilter)) {
      found = mainOf(found);
    }
    if (creator) {
      std::erase_if(found, [=](const Point* point) { return !creator->meaning(*point); });
    }
    return found;
  }

  void expectFound(const DbTechnicalPointFilterC& filter, const std::vector<const Case*>& asked) {
    const Found found = expected(asked);
    // Sets, because the expected points come in another order than the selected ones.
    const std::set<Point*> points(found.begin(), found.end());
    for (const std::uint32_t order : {Point::SC_ID, Point::SC_POINT_ID}) {
      const Found selected = select(&filter, order);
      EXPECT_EQ(std::set(selected.begin(), selected.end()), points) << "in order " << order;
      // The sets would hide a position that comes twice, for example from two overlapping
      // rectangles; the sizes show it.
      EXPECT_EQ(selected.size(), points.size()) << "in order " << order;
    }
    EXPECT_EQ(extent_->Count(&filter), points.size());
    // Only a rectangle or a nearby place gives the spatial order something to search by. Without
    // either the selection must be refused.
    const bool hasPlace = std::ranges::any_of(asked, [](const Case* each) {
      const FilterTypeEnumT type = each->filter->GetFilterType();
      return type == rectangleFilter || type == nearFilter;
    });
    EXPECT_EQ(errorOf([&] { select(&filter, Point::SC_SPATIAL); }),
              hasPlace ? ERR_No_Error : ERR_Wrong_Index);
  }

  // Members are destroyed from the last to the first, so the transaction goes before the extent
  // and the job it was used with. The directory must come first because the constructor needs its
  // name.
  const std::string directory_ = ownDirectory();
  std::unique_ptr<StoredJob> job_;
  std::unique_ptr<DbTechnicalPointExtentC> extent_;
  DbTransactionC transaction_;
  Found all_;
  std::vector<Case> cases_;
};

// The borders belong to the rectangle. Positions of another datum kind or of class 50 are in no
// rectangle, whatever their coordinates.
bool isIn(const Point& point, double x1, double y1, double x2, double y2) {
  const SDI::PositionC position = point.GetPosition();
  // position has to be a variable of its own, as the implementation is read through it; the
  // reference keeps the temporary pair alive.
  const auto& [x, y] = std::pair(position.GetImpl()->point.x, position.GetImpl()->point.y);
  return position.GetImpl()->system.datumKind == 1 && point.GetCoordinateClass() != 50 && x1 <= x &&
         x <= x2 && y1 <= y && y <= y2;
}
SDI::RectangleC rectangle(double x1, double y1, double x2, double y2) {
  return SDI::RectangleC(new RectangleC({3, 1, 0}, {x1, y1, 0}, {x2, y2, 0}));
}
// Returns a string, so that comparisons go by the letters and not by the pointers.
std::wstring idOf(const Point& point) {
  return point.GetAbstractPoint()->GetPointId();
}
/// The code at a point; null without one.
DbCodeDescriptorC* codeOf(const Point& point) {
  // Looks at the first code only, which is enough because recordDay() gives a point one code at
  // most.
  DbCodeInstanceIteratorC codes;
  point.GetAbstractPoint()->GetCodeInstanceSet()->SetupIterator(nullptr, codes);
  return codes.Not_done() ? codes.GetElement()->GetDescriptor().Ptr() : nullptr;
}

// Each case states in plain code what its filter should mean. Positions with status bit 1 are not
// mentioned in most of them, since expected() already takes care of these.
void Day::addCases() {
  const Meaning every = [](const Point&) { return true; };
  add(DbTechPointIdFilterC(), every);
  add(DbTechPointIdFilterC(L"P?*", true), [](const Point& p) { return idOf(p)[0] == L'P'; });
  // The question mark stands for exactly one character, so P2 fits but P32 does not.
  add(DbTechPointIdFilterC(L"?2", true),
      [](const Point& p) { return idOf(p).size() == 2 && idOf(p)[1] == L'2'; });
  add(DbTechPointIdFilterC(L"Ö12", false), [](const Point& p) { return idOf(p) == L"Ö12"; });
  // Without wildcards the question mark is an ordinary character, which no id contains.
  add(DbTechPointIdFilterC(L"P?", false), [](const Point&) { return false; });

  add(DbTechPointStatusFilterC(), [](const Point& p) { return (p.GetStatus() & 1) == 0; });
  // Asks for no bit at all and so also brings the positions with status bit 1, which the default
  // status filter leaves out.
  add(DbTechPointStatusFilterC(0, 0), every);
  // The first number holds the bits that must be set, the second those that must not. Position 5
  // with 0x11 fits here, position 11 with 1 fits the next filter.
  add(DbTechPointStatusFilterC(0x11, 0), [](const Point& p) { return p.GetStatus() == 0x11; });
  add(DbTechPointStatusFilterC(1, 0x10), [](const Point& p) { return p.GetStatus() == 1; });

  add(DbTechPointCoordinateClassFilterC(), every);
  add(DbTechPointCoordinateClassFilterC(0x21),
      [](const Point& p) { return p.GetCoordinateClass() == 50 || p.GetCoordinateClass() == 35; });

  // Which position is the main one cannot be seen from a single point, so expected() chooses it
  // with mainOf() afterwards.
  add(DbTechPointMainPointFilterC(), [](const Point& p) { return (p.GetStatus() & 1) == 0; });

  add(DbTechPointIdRangeFilterC(), every);
  // The ids are compared letter by letter: P20 lies between P2 and P5, while P50 comes after P5
  // and is left out.
  add(DbTechPointIdRangeFilterC(L"P2", L"P5"),
      [](const Point& p) { return L"P2" <= idOf(p) && idOf(p) <= L"P5"; });

  add(DbTechPointCoordinateSystemFilterC(system(3, 1, 2), false, false, false),
      [](const Point& p) { return p.GetPosition().GetImpl()->system.isEqual({3, 1, 2}); });
  // The three flags make the filter ignore the kind, the datum and the height in turn. Here the
  // datum 2 alone counts, and the two nines do not matter.
  add(DbTechPointCoordinateSystemFilterC(system(9, 2, 9), true, false, true),
      [](const Point& p) { return p.GetPosition().GetImpl()->system.datumKind == 2; });
  add(DbTechPointCoordinateSystemFilterC(system(9, 9, 9), true, true, true), every);

  add(DbTechPointTimeRangeFilterC(), every);
  // Both ends belong to the range; position 3 has the time 57010 exactly.
  add(DbTechPointTimeRangeFilterC(57010, 57060),
      [](const Point& p) { return 57010 <= p.GetTimeStamp() && p.GetTimeStamp() <= 57060; });

  DbApplicationIteratorC application;
  DbApplicationExtentC(&job_->database).SetupIterator(nullptr, application);
  const DbApplicationRefC creator = application.GetElement();
  add(DbTechPointApplicationFilterC(creator),
      [=](const Point& p) { return p.GetCreatorApplication().Ptr() == creator.Ptr(); });
  // Without an application the filter asks for positions that have no creator, and not for all of
  // them, unlike the empty filters for codes and groups.
  add(DbTechPointApplicationFilterC(),
      [](const Point& p) { return p.GetCreatorApplication().IsNull(); });

  DbCodeGroupIteratorC group;
  DbCodeGroupExtentC(&job_->database).SetupIterator(nullptr, group);
  const DbCodeGroupRefC plants = group.GetElement();
  DbTechPointCodeGroupFilterC grown(plants);
  add(grown,
      [=](const Point& p) { return codeOf(p) && codeOf(p)->GetCodeGroup().Ptr() == plants.Ptr(); });
  group.Advance();
  // With both groups the filter takes any code that has a group, so BUSH and points without a code
  // are left out.
  grown.AppendCodeGroup(group.GetElement());
  add(grown, [](const Point& p) { return codeOf(p) && !codeOf(p)->GetCodeGroup().IsNull(); });
  add(DbTechPointCodeGroupFilterC(), every);
  DbCodeDescriptorIteratorC code;
  DbCodeDescriptorExtentC(&job_->database).SetupIterator(nullptr, code);
  const DbCodeDescriptorRefC tree = code.GetElement();
  add(DbTechPointCodeDescriptorFilterC(tree),
      [=](const Point& p) { return codeOf(p) == tree.Ptr(); });
  add(DbTechPointCodeDescriptorFilterC(), every);

  DbTechPointRectangleFilterC areas(rectangle(0.2, 0.1, 0.8, 0.7));
  add(areas, [](const Point& p) { return isIn(p, 0.2, 0.1, 0.8, 0.7); });
  // Appended rectangles replace the one from the constructor: (0.25, 0.65) was inside that one but
  // is in neither of these. The two overlap from 0.3 to 0.5 and from 0.2 to 0.3, where a position
  // must still be found just once.
  areas.AppendRectangle(rectangle(0, 0, 0.5, 0.3));
  areas.AppendRectangle(rectangle(0.3, 0.2, 1, 1));
  add(areas, [](const Point& p) { return isIn(p, 0, 0, 0.5, 0.3) || isIn(p, 0.3, 0.2, 1, 1); });

  // By itself this filter excludes nothing in the orders by id; its effect shows in the spatial
  // order.
  add(DbTechPointDistanceSortFilterC(system(3, 1, 0), place(0.5, 0.5)), every);

  DbTechPointInstrumentGroupFilterC instruments(2, false);
  add(instruments, [](const Point& p) { return p.GetPosition().GetImpl()->instrumentGroup == 2; });
  instruments.AppendInstrumentGroup(3);
  // Now the listed groups 2 and 3 are those left out. The recorded groups run from 0 to 3, so 0
  // and 1 remain.
  instruments.SetExclusionMode(true);
  add(instruments, [](const Point& p) { return p.GetPosition().GetImpl()->instrumentGroup < 2; });
  add(DbTechPointInstrumentGroupFilterC(), every);
}

}  // namespace

TEST_F(Day, IsFoundAgainByEachFilterAndByLists) {
  // One, two or three positions in turn make two for each point on average. No filter is given, so
  // those with status bit 1 are counted too.
  EXPECT_EQ(select(nullptr, Point::SC_ID).size(), pointCount * 2u);
  addCases();
  std::set<FilterTypeEnumT> types;
  for (const Case& one : cases_) {
    types.insert(one.filter->GetFilterType());
    SCOPED_TRACE("filter " + std::to_string(&one - cases_.data()) + " of type " +
                 std::to_string(one.filter->GetFilterType()));
    // The clone must select the same as the filter it was made from; the cast to a reference
    // throws if it is of another class.
    const std::unique_ptr<DbAnyFilterC> clone(one.filter->Clone());
    expectFound(*one.filter, {&one});
    expectFound(dynamic_cast<DbTechnicalPointFilterC&>(*clone), {&one});
    for (const Case& other : cases_) {
      // Skips pairs of the same type, and takes any other pair once instead of twice.
      if (one.filter->GetFilterType() >= other.filter->GetFilterType()) {
        continue;
      }
      SCOPED_TRACE("with filter " + std::to_string(&other - cases_.data()));
      DbTechnicalPointFilterListC list;
      list.AppendFilter(other.filter.get());
      list.AppendFilter(one.filter.get());
      expectFound(list, {&one, &other});
    }
  }
  // Fails if addCases() no longer covers each of the 13 types of filters.
  EXPECT_EQ(types.size(), 13u);
}

TEST_F(Day, IsFoundAgainInEveryOrder) {
  // The key is what the order should sort by. Equal keys may come in any order, since is_sorted()
  // accepts them.
  const auto expectOrder = [&](std::uint32_t criterion, auto key) {
    const Found found = select(nullptr, criterion);
    EXPECT_EQ(found.size(), all_.size());
    EXPECT_TRUE(std::ranges::is_sorted(found, {}, key)) << criterion;
  };
  expectOrder(Point::SC_ID, [](const Point* p) { return p->GetUniqueId(); });
  expectOrder(Point::SC_POINT_ID, [](const Point* p) { return idOf(*p); });
  expectOrder(Point::SC_TIME, &Point::GetTimeStamp);
  expectOrder(Point::SC_APPLICATION_TIME, [](const Point* p) {
    const DbApplicationRefC creator = p->GetCreatorApplication();
    // Positions without a creator count as 0 and so have to come first; within one creator the
    // time decides.
    return std::pair(creator.IsNull() ? 0 : creator->GetUniqueId(), p->GetTimeStamp());
  });

  // By place only what is on the map of the system, the nearest first.
  const DbTechPointDistanceSortFilterC near(system(3, 1, 0), place(0.5, 0.5));
  const Found found = select(&near, Point::SC_SPATIAL);
  // All recorded coordinates are between 0 and 0.99, so this rectangle excludes by datum kind and
  // class 50 alone. Unlike the selections above, this one has a filter and so leaves out status
  // bit 1.
  EXPECT_EQ(found.size(), std::ranges::count_if(all_, [](const Point* p) {
              return isIn(*p, 0, 0, 1, 1) && (p->GetStatus() & 1) == 0;
            }));
  EXPECT_TRUE(std::ranges::is_sorted(found, {}, [](const Point* p) {
    const SDI::PositionC position = p->GetPosition();
    const CoordinatePointC& at = position.GetImpl()->point;
    // Rounded to millionths, so that tiny differences in calculating equal distances do not look
    // like a wrong order.
    return std::lround(1e6 * std::hypot(at.x - 0.5, at.y - 0.5));  // some are equally far
  }));
}

TEST_F(Day, IsFoundAgainByReference) {
  // The functions of the killed program are gone with its process. They are set here again for the
  // same folder, where its files still lie.
  const SatelliteProgram program(directory_);
  const DbTechPointIdFilterC last(L"P59", false);
  const Found found = select(&last, Point::SC_ID);
  ASSERT_FALSE(found.empty());
  DbTechnicalPointGenResultAccessorC notes;
  notes.AttachTechPointGenResult(found[0]);
  // Room for the longest annotation of 128 characters and its terminating zero.
  wchar_t text[129];
  DbTechnicalPointGenResultAccessorC::AnnotationKindT kind;
  EXPECT_EQ(notes.GetPointAnnotation(4, text, &kind), notes.RC_OK);
  EXPECT_STREQ(text, L"near the Öresund");
  EXPECT_EQ(kind, 2);
  SDI::GPSMeasDataC measured;
  ASSERT_TRUE(found[0]->GetGPSMeasData(&measured));
  EXPECT_EQ(measured.GetImpl()->data.size(), 6u);
  const DbGpsReferenceStationExtentC stations(&job_->database);
  // The measurement holds the unique id of the station that was created last, and that one has the
  // reference id 20.
  EXPECT_EQ(stations.CreateRefForGPSMeasData(measured)->GetReferenceId(), 20);
  // A measurement that names no station gives a null reference and no error.
  EXPECT_TRUE(stations.CreateRefForGPSMeasData({}).IsNull());
  DbGpsReferenceStationIteratorC station;
  const DbGpsReferenceStationSortCriterionC byReference(SO_Descending,
                                                        DbGpsReferenceStationC::SC_REFERENCE_ID);
  stations.SetupIterator(&byReference, station);
  EXPECT_EQ(station.GetElement()->GetReferenceId(), 30);

  DbVectorIteratorC vector;
  const DbVectorSortCriterionC byId(SO_Ascending, DbVectorC::SC_VECTOR_ID);
  DbVectorExtentC(&job_->database).SetupIterator(&byId, vector);
  // A comes first although B was created before it.
  EXPECT_STREQ(vector.GetElement()->GetVectorId(), L"A");
  EXPECT_EQ(vector.GetElement()->GetBasePoint().Ptr(), found[0]);
}

// What the filters themselves tell.
TEST_F(Points, HaveFiltersThatRefuseWrongValues) {
  DbTechPointIdFilterC id;
  EXPECT_STREQ(id.GetComparisonString(), L"*");
  EXPECT_TRUE(id.GetUseWildcardsFlag());
  // A refused text must leave the former one in place, as the next check shows.
  EXPECT_EQ(errorOf([&] { id.SetComparisonString(L"seventeen letters"); }), ERR_Text_Too_Long);
  EXPECT_STREQ(id.GetComparisonString(), L"*");
  DbTechPointIdRangeFilterC range;
  // The default range reaches from the smallest to the largest character and so holds any ordinary
  // id.
  EXPECT_STREQ(range.GetStartPointId(), L"\x1");
  EXPECT_STREQ(range.GetEndPointId(), L"\xFFFF");
  EXPECT_EQ(errorOf([&] { range.SetEndPointId(L"seventeen letters"); }), ERR_Text_Too_Long);
  EXPECT_EQ(DbTechPointTimeRangeFilterC().GetEndDateTime(), 1.7e308);
  // An empty list has no valid place, not even 0, and a negative one is refused as well.
  EXPECT_EQ(errorOf([] { DbTechPointCodeGroupFilterC().GetCodeGroupAt(0); }), ERR_Out_Of_Range);
  EXPECT_EQ(errorOf([] { DbTechPointCodeDescriptorFilterC().GetCodeDescriptorAt(-1); }),
            ERR_Out_Of_Range);
  const DbTechPointInstrumentGroupFilterC group(5, true);
  EXPECT_EQ(group.GetInstrumentGroupAt(0), 5u);
  EXPECT_EQ(errorOf([&] { group.GetInstrumentGroupAt(1); }), ERR_Out_Of_Range);

  using Areas = DbTechPointRectangleFilterC;
  Areas areas;
  // A filter without a rectangle has no coordinate system to search in.
  EXPECT_EQ(areas.CheckConsistency(), Areas::CR_Unsuitable_System);
  SDI::RectangleC found;
  // Three rectangles are as many as can be appended. Their right sides 1, 2 and 3 tell them apart
  // when they are read back.
  for (const double x : {1, 2, 3}) {
    EXPECT_EQ(areas.AppendRectangle(rectangle(0, 0, x, 1)), Areas::RC_OK);
  }
  EXPECT_EQ(areas.CheckConsistency(), Areas::CR_OK);  // the main one does not count any more
  EXPECT_EQ(areas.AppendRectangle(found), Areas::RC_Full);
  // Here the pointer is looked at before the number, the other way round than for the annotations
  // of a point.
  EXPECT_EQ(areas.GetRectangleAt(3, nullptr), Areas::RC_Null_Pointer);
  EXPECT_EQ(areas.GetRectangleAt(3, &found), Areas::RC_Out_Of_Range);
  EXPECT_EQ(areas.GetRectangleAt(2, &found), Areas::RC_OK);
  EXPECT_EQ(found.GetImpl()->maximum.x, 3);
  areas.ClearRectangles();
  EXPECT_EQ(areas.GetNumOfRectangles(), 0u);
  // The first corner has the greater x, 1 against 0, which the filter reports as swapped corners.
  areas.SetRectangle(rectangle(1, 0, 0, 1));
  EXPECT_EQ(areas.CheckConsistency(), Areas::CR_Swapped_Corners);

  commit([&] {
    const DbTechnicalPointExtentC extent(&job->database);
    // An empty rectangle has no system, so counting must fail instead of finding nothing.
    areas.SetRectangle({});
    DbTechPointInstrumentGroupFilterC many;
    // Appending eight groups is accepted; the error comes when the filter is used.
    for (std::uint32_t i = 0; i < 8; ++i) {
      many.AppendInstrumentGroup(i);
    }
    const DbTechPointDistanceSortFilterC nowhere;
    const DbTechPointStatusFilterC status(0x40000000);
    // The eight classes take the bits 0 to 7, so 0x100 is the first one that stands for no class.
    const DbTechPointCoordinateClassFilterC classes(0x100);
    EXPECT_EQ(errorOf([&] { extent.Count(&areas); }), ERR_Wrong_Coordinate_System);
    EXPECT_EQ(errorOf([&] { extent.Count(&nowhere); }), ERR_Wrong_Coordinate_System);
    EXPECT_EQ(errorOf([&] { extent.Count(&many); }), ERR_Too_Many_Filter_Values);
    EXPECT_EQ(errorOf([&] { extent.Count(&status); }), ERR_Invalid_Enum_Value);
    EXPECT_EQ(errorOf([&] { extent.Count(&classes); }), ERR_Invalid_Enum_Value);
  });
}
