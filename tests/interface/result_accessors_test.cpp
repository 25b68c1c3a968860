// Accessors of results: what they write is part of the files, and what they read may come from
// other programs.
#include <gtest/gtest.h>

#include <cstring>
#include <cwchar>
#include <memory>
#include <string>
#include <type_traits>

#include "interface/job.h"
#include "object_layer/core/stream.h"

using namespace ODM;
using namespace surveyjob::test;
using namespace std::string_literals;

namespace {

// Checks which bytes the accessors write into a result and what they make of bytes written
// elsewhere. resultWith() and pair() build the expected stored form by hand, stored() gets the
// actual one, and foreign() turns bytes back into a result. check() and checkText() use these for
// one setter and getter at a time, on results of their own; some tests also use the member result,
// which is new for each test. An accessor works on the result whose address it was given, so that
// result must outlive it.
struct ResultAccessors : testing::Test {
  Storages storages;
  DbGenericResultC result;
};

// The bytes are taken as they lie in memory, so the type of the argument decides how many there
// are: two for a std::uint16_t. The literals in check() have the low byte first, and the machine
// must do the same.
template <class Number>
std::string bytesOf(Number number) {
  return {reinterpret_cast<const char*>(&number), sizeof number};
}

/// The stored form of a result without type and with these pairs.
std::string resultWith(const std::string& pairs, std::uint16_t count = 1) {
  // The suffix s keeps the zero bytes, at which a plain literal would end.
  return "\x01\0\0"s + bytesOf(count) + pairs;
}
// The key has its length in front, the value has none: pair("_Offset", 8, 1, bytesOf(1.0)) gives 2
// + 7 + 1 + 1 + 8 = 19 bytes.
std::string pair(const std::string& key, std::uint8_t type, std::uint8_t quantity,
                 const std::string& value) {
  return bytesOf(static_cast<std::uint16_t>(key.size())) + key + bytesOf(type) + bytesOf(quantity) +
         value;
}

std::string stored(const DbGenericResultC& result) {
  OutStreamC stream;
  result.Serialize(stream);
  return {stream.buffer(), stream.position()};
}

/// A result as another program has left it.
DbGenericResultC foreign(const std::string& bytes) {
  DbGenericResultC result;
  InStreamC stream(bytes.data(), static_cast<std::uint32_t>(bytes.size()));
  result.Deserialize(stream);
  return result;
}

// The reference is made from a bare number, without an object being created for it. The tests
// store it and ask IsNull(), but never follow it.
DbTechnicalPointRefC pointWithNumber(std::uint32_t number) {
  return DbVariantC(DbVariantC::VT_TechPointRef, number, 0).GetTechPointRefVal();
}

/// Calls one setter and one getter and compares what is stored between them.
template <class Accessor, class Given, class Read>
void check(const char* key, std::uint8_t type, std::uint8_t quantity, void (Accessor::*set)(Given),
           Read (Accessor::*get)() const, std::uint32_t absent = 0) {
  SCOPED_TRACE(key);
  DbGenericResultC result;
  Accessor accessor(&result);
  if constexpr (std::is_same_v<Read, DbTechnicalPointRefC>) {
    EXPECT_TRUE((accessor.*get)().IsNull());
    (accessor.*set)(pointWithNumber(7));
    EXPECT_EQ(stored(result), resultWith(pair(key, type, quantity, bytesOf(7))));
    EXPECT_FALSE((accessor.*get)().IsNull());
  } else {
    // Without a stored pair the getter gives its default, and asking for it mustn't add a pair.
    EXPECT_EQ((accessor.*get)(), static_cast<Read>(absent));
    EXPECT_EQ(stored(result), resultWith("", 0));
    // -0.5 is exact in binary and can be compared for equality. The two bytes of 0x1234 differ,
    // which shows their order and what a narrow type cuts off.
    const double given = std::is_same_v<Read, double> ? -0.5 : 0x1234;
    // Type 2 keeps one byte, so only 0x34 comes back below. Type 3 keeps two, type 8 a double, and
    // the remaining types 5 and 6 four.
    const std::string bytes = type == 2   ? "\x34"s
                              : type == 3 ? "\x34\x12"s
                              : type == 8 ? bytesOf(given)
                                          : "\x34\x12\0\0"s;
    (accessor.*set)(static_cast<Read>(given));
    EXPECT_EQ(stored(result), resultWith(pair(key, type, quantity, bytes)));
    EXPECT_EQ((accessor.*get)(), type == 2 ? Read{0x34} : static_cast<Read>(given));
  }
  // Nobody else's value is taken for this one.
  DbGenericResultC other = foreign(resultWith(pair(key, 1, 0, "\x01")));
  EXPECT_EQ(errorOf([&] { (Accessor(&other).*get)(); }), ERR_Other_Value_Type);
  EXPECT_EQ(errorOf([&] { (Accessor().*get)(); }), ERR_Null_Pointer);
}

template <class Accessor>
void checkText(const char* key, void (Accessor::*set)(const wchar_t*),
               void (Accessor::*get)(wchar_t*) const) {
  SCOPED_TRACE(key);
  DbGenericResultC result;
  Accessor accessor(&result);
  // behind lies directly after the 33 characters, so a getter that writes one too many changes it.
  struct {
    wchar_t text[33];
    wchar_t behind = L'!';
  } buffer;
  const auto read = [&] {
    // The fill keeps a text of an earlier call from passing for the answer of this one.
    std::wmemset(buffer.text, L'?', 33);
    (accessor.*get)(buffer.text);
    EXPECT_EQ(buffer.behind, L'!');
    return std::wstring(buffer.text);
  };
  EXPECT_EQ(read(), L"");
  (accessor.*set)(L"ab");
  // A length in two bytes, then two bytes for each character: "ab" becomes 02 00 61 00 62 00.
  EXPECT_EQ(stored(result), resultWith(pair(key, 9, 0, "\x02\0a\0b\0"s)));
  EXPECT_EQ(read(), L"ab");
  // One character too many: 255 are accepted below. The refusal must leave the former text.
  EXPECT_EQ(errorOf([&] { (accessor.*set)(std::wstring(256, L'x').c_str()); }),
            ERR_Buffer_Too_Long);
  EXPECT_EQ(read(), L"ab");
  (accessor.*set)(std::wstring(255, L'x').c_str());
  // Of the 255 characters the getter gives 32, which with the closing zero fill the 33 places.
  EXPECT_EQ(read(), std::wstring(32, L'x'));
  (accessor.*set)(nullptr);
  EXPECT_EQ(read(), L"");

  // The greatest length that two bytes can tell, far more than the setter takes. The value has 2 +
  // 2 * 65535 = 131072 bytes, and each two of the letters y, 0x79, make one character 0x7979.
  std::string longText = bytesOf(std::uint16_t{0xFFFF});
  longText.resize(2 + 2 * 0xFFFF, 'y');
  result = foreign(resultWith(pair(key, 9, 0, longText)));
  EXPECT_EQ(read(), std::wstring(32, L'\x7979'));
  result = foreign(resultWith(pair(key, 10, 0, "\x01\0a"s)));
  std::wmemset(buffer.text, L'?', 33);
  EXPECT_EQ(errorOf([&] { (accessor.*get)(buffer.text); }), ERR_Other_Value_Type);
  // Nothing may be written when the type is refused. The length is given because the untouched
  // buffer has no closing zero.
  EXPECT_EQ(std::wstring(buffer.text, 33), std::wstring(33, L'?'));
  EXPECT_EQ(errorOf([&] { (Accessor().*set)(L""); }), ERR_Null_Pointer);
}

/// The number of pairs that the stored form tells.
int countOf(const DbGenericResultC& result) {
  // Behind an empty type the count stands at offset 3, as in resultWith(); a type name moves it by
  // its length, to 15 for "SetupResults". Only the low byte is read, which is enough up to 255.
  const std::string bytes = stored(result);
  return static_cast<unsigned char>(bytes.at(3 + std::strlen(result.GetResultType())));
}

}  // namespace

TEST_F(ResultAccessors, StoreTheirValuesInOneForm) {
  using Heights = DbHPntDbResultAccessorC;
  // Keys are part of the stored form and needn't match the method names: GetVertDistKind1 reads
  // _VDistKind1. Type 12 goes with point references, 2 with kinds in one byte, 8 with doubles,
  // where the quantity tells lengths, 1, from angles, 9.
  check("_Hgt_Point1", 12, 0, &Heights::SetHgtPoint1, &Heights::GetHgtPoint1);
  check("_Hgt_Point2", 12, 0, &Heights::SetHgtPoint2, &Heights::GetHgtPoint2);
  check("_HeightKind", 2, 0, &Heights::SetHeightKind, &Heights::GetHeightKind);
  check("_VDistKind1", 2, 0, &Heights::SetVertDistKind1, &Heights::GetVertDistKind1);
  check("_DiffHeight1", 8, 1, &Heights::SetDiffHeight1, &Heights::GetDiffHeight1);
  check("_VSlopeDist1", 8, 1, &Heights::SetVertSlopeDist1, &Heights::GetVertSlopeDist1);
  check("_VElevAngle1", 8, 9, &Heights::SetVertElevAngle1, &Heights::GetVertElevAngle1);
  check("_VDistKind2", 2, 0, &Heights::SetVertDistKind2, &Heights::GetVertDistKind2);
  check("_DiffHeight2", 8, 1, &Heights::SetDiffHeight2, &Heights::GetDiffHeight2);
  check("_VSlopeDist2", 8, 1, &Heights::SetVertSlopeDist2, &Heights::GetVertSlopeDist2);
  check("_VElevAngle2", 8, 9, &Heights::SetVertElevAngle2, &Heights::GetVertElevAngle2);
  check("_HgtOfstKind", 2, 0, &Heights::SetHeightOffsetKind, &Heights::GetHeightOffsetKind);
  check("_InstHeight1", 8, 1, &Heights::SetInstHeight1, &Heights::GetInstHeight1);
  check("_TrgtHeight1", 8, 1, &Heights::SetTrgtHeight1, &Heights::GetTrgtHeight1);
  check("_InstHeight2", 8, 1, &Heights::SetInstHeight2, &Heights::GetInstHeight2);
  check("_TrgtHeight2", 8, 1, &Heights::SetTrgtHeight2, &Heights::GetTrgtHeight2);

  using BearingAndDistance = DbHPntBearingAndDistanceAccessorC;
  check("_Aux_Point", 12, 0, &BearingAndDistance::SetAuxPoint, &BearingAndDistance::GetAuxPoint);
  check("_Bearing", 8, 9, &BearingAndDistance::SetBearing, &BearingAndDistance::GetBearing);
  check("_HorizDist", 8, 1, &BearingAndDistance::SetHorizDist, &BearingAndDistance::GetHorizDist);
  check("_BrngKind", 2, 0, &BearingAndDistance::SetBearingKind,
        &BearingAndDistance::GetBearingKind);
  check("_BrngPoint", 12, 0, &BearingAndDistance::SetBrngPoint, &BearingAndDistance::GetBrngPoint);
  check("_DistKind", 2, 0, &BearingAndDistance::SetHorizDistKind,
        &BearingAndDistance::GetHorizDistKind);
  check("_SlopeDist", 8, 1, &BearingAndDistance::SetSlopeDist, &BearingAndDistance::GetSlopeDist);
  check("_ElevAngle", 8, 9, &BearingAndDistance::SetElevAngle, &BearingAndDistance::GetElevAngle);

  using TwoDistances = DbHPntDblDistResultAccessorC;
  check("_Aux_Point1", 12, 0, &TwoDistances::SetAuxPoint1, &TwoDistances::GetAuxPoint1);
  check("_Aux_Point2", 12, 0, &TwoDistances::SetAuxPoint2, &TwoDistances::GetAuxPoint2);
  check("_HorizDist1", 8, 1, &TwoDistances::SetHorizDist1, &TwoDistances::GetHorizDist1);
  check("_DistKind1", 2, 0, &TwoDistances::SetHorizDistKind1, &TwoDistances::GetHorizDistKind1);
  check("_SlopeDist1", 8, 1, &TwoDistances::SetSlopeDist1, &TwoDistances::GetSlopeDist1);
  check("_ElevAngle1", 8, 9, &TwoDistances::SetElevAngle1, &TwoDistances::GetElevAngle1);
  check("_HorizDist2", 8, 1, &TwoDistances::SetHorizDist2, &TwoDistances::GetHorizDist2);
  check("_DistKind2", 2, 0, &TwoDistances::SetHorizDistKind2, &TwoDistances::GetHorizDistKind2);
  check("_SlopeDist2", 8, 1, &TwoDistances::SetSlopeDist2, &TwoDistances::GetSlopeDist2);
  check("_ElevAngle2", 8, 9, &TwoDistances::SetElevAngle2, &TwoDistances::GetElevAngle2);
  check("_Location", 2, 0, &TwoDistances::SetLocation, &TwoDistances::GetLocation);

  using TwoBearings = DbHPntDblBrngResultAccessorC;
  // The same keys as for the two distances above, so both accessors would share these pairs on one
  // result.
  check("_Aux_Point1", 12, 0, &TwoBearings::SetAuxPoint1, &TwoBearings::GetAuxPoint1);
  check("_Aux_Point2", 12, 0, &TwoBearings::SetAuxPoint2, &TwoBearings::GetAuxPoint2);
  check("_BrngKind1", 2, 0, &TwoBearings::SetBearingKind1, &TwoBearings::GetBearingKind1);
  check("_BrngPoint1", 12, 0, &TwoBearings::SetBrngPoint1, &TwoBearings::GetBrngPoint1);
  check("_Bearing1", 8, 9, &TwoBearings::SetBearing1, &TwoBearings::GetBearing1);
  check("_BrngKind2", 2, 0, &TwoBearings::SetBearingKind2, &TwoBearings::GetBearingKind2);
  check("_BrngPoint2", 12, 0, &TwoBearings::SetBrngPoint2, &TwoBearings::GetBrngPoint2);
  check("_Bearing2", 8, 9, &TwoBearings::SetBearing2, &TwoBearings::GetBearing2);

  using Chainage = DbHPntCngeOffsetResultAccessorC;
  check("_Aux_Point1", 12, 0, &Chainage::SetAuxPoint1, &Chainage::GetAuxPoint1);
  check("_Aux_Point2", 12, 0, &Chainage::SetAuxPoint2, &Chainage::GetAuxPoint2);
  check("_Chainage", 8, 1, &Chainage::SetChainage, &Chainage::GetChainage);
  check("_Offset", 8, 1, &Chainage::SetOffset, &Chainage::GetOffset);
  check("_Location", 2, 0, &Chainage::SetLocation, &Chainage::GetLocation);
  check("_ChainageFrom", 2, 0, &Chainage::SetChainageFrom, &Chainage::GetChainageFrom);

  using Setup = DbSetupApplResultsAccessorC;
  checkText("_STP_JobName", &Setup::SetJobName, &Setup::GetJobName);
  checkText("_STP_LogfileName", &Setup::SetLogfileName, &Setup::GetLogfileName);
  checkText("_STP_Operator", &Setup::SetOperator, &Setup::GetOperator);
  checkText("_STP_SolutnType", &Setup::SetSolutionType, &Setup::GetSolutionType);
  check("_STP_SltnTypeEnm", 5, 0, &Setup::SetSolutionTypeEnum, &Setup::GetSolutionTypeEnum);
  check("_STP_EnteredAz", 8, 9, &Setup::SetEnteredAzimuth, &Setup::GetEnteredAzimuth);
  check("_STP_StdDevEast", 8, 0, &Setup::SetStdDevEast, &Setup::GetStdDevEast);
  check("_STP_StdDevNorth", 8, 0, &Setup::SetStdDevNorth, &Setup::GetStdDevNorth);
  check("_STP_StdDevHt", 8, 0, &Setup::SetStdDevHeight, &Setup::GetStdDevHeight);
  check("_STP_StdDevHzOri", 8, 0, &Setup::SetStdDevHzOrient, &Setup::GetStdDevHzOrient);
  check("_STP_CalcScale", 8, 0, &Setup::SetCalculatedScale, &Setup::GetCalculatedScale);
  check("_STP_PointCount", 3, 0, &Setup::SetPointCount, &Setup::GetPointCount);
  check("_STP_Del_OriCorr", 8, 9, &Setup::SetDeltaOrientationCorrection,
        &Setup::GetDeltaOrientationCorrection);
  check("_STP_ResultInfo", 3, 0, &Setup::SetResultInfo, &Setup::GetResultInfo);
  // The last argument is what the getter gives while nothing is stored, here 1 instead of 0.
  check("_STP_HtWeight", 5, 0, &Setup::SetHeightWeightingKind, &Setup::GetHeightWeightingKind, 1);
  check("_STP_TargetMeas", 5, 0, &Setup::SetTargetMeasMode, &Setup::GetTargetMeasMode, 1);

  using Target = DbSetupPointResultAccessorC;
  check("_STP_DeltAz", 8, 9, &Target::SetDeltaAzimuth, &Target::GetDeltaAzimuth);
  check("_STP_DeltHzDist", 8, 1, &Target::SetDeltaHorizDist, &Target::GetDeltaHorizDist);
  check("_STP_DeltSlDist", 8, 1, &Target::SetDeltaSlopeDist, &Target::GetDeltaSlopeDist);
  check("_STP_DeltEast", 8, 1, &Target::SetDeltaEast, &Target::GetDeltaEast);
  check("_STP_DeltNorth", 8, 1, &Target::SetDeltaNorth, &Target::GetDeltaNorth);
  check("_STP_DeltHt", 8, 1, &Target::SetDeltaHeight, &Target::GetDeltaHeight);
  checkText("_STP_UseFlag", &Target::SetUseFlag, &Target::GetUseFlag);
  check("_STP_UseFlagDef", 6, 0, &Target::SetUseFlagDef, &Target::GetUseFlagDef, 3);
  checkText("_STP_ErrorFlag", &Target::SetErrorFlag, &Target::GetErrorFlag);
  check("_STP_SourceRef", 12, 0, &Target::SetTargetSourceRef, &Target::GetTargetSourceRef);
}

TEST_F(ResultAccessors, NumberTheTargetsOfASetup) {
  using Setup = DbSetupApplResultsAccessorC;
  check("_STP_TrgtPnt01", 12, 0, &Setup::SetTargetPnt01, &Setup::GetTargetPnt01);
  check("_STP_TrgtPnt10", 12, 0, &Setup::SetTargetPnt10, &Setup::GetTargetPnt10);
  check("_STP_CtrlPnt09", 12, 0, &Setup::SetCtrlPnt09, &Setup::GetCtrlPnt09);
  check("_STP_CtrlPnt10", 12, 0, &Setup::SetCtrlPnt10, &Setup::GetCtrlPnt10);
  check("_STP_TrgtUse01", 5, 0, &Setup::SetTargetUsagePnt01, &Setup::GetTargetUsagePnt01, 1);
  check("_STP_TrgtUse10", 5, 0, &Setup::SetTargetUsagePnt10, &Setup::GetTargetUsagePnt10, 1);

  Setup accessor(&result);
  const DbTechnicalPointRefC point = pointWithNumber(7);
  // All of these lie outside 1 to 10. 107 would meet the key of 07 if only its last two digits
  // were used. Setters must ignore such a number, and the usage is then 3, not the 1 of a valid
  // number without a value.
  for (const unsigned short index : {0, 11, 107, 65535}) {
    accessor.SetTargetPntN(index, point);
    accessor.SetCtrlPntN(index, point);
    accessor.SetTargetNUsage(index, 2);
    EXPECT_TRUE(accessor.GetTargetPntN(index).IsNull());
    EXPECT_TRUE(accessor.GetCtrlPntN(index).IsNull());
    EXPECT_EQ(accessor.GetTargetNUsage(index), 3u);
  }
  EXPECT_EQ(countOf(result), 0);
  // The number is checked before the result: 11 raises nothing even without a result, while 10
  // gets as far as the missing one.
  EXPECT_EQ(errorOf([] { Setup().GetTargetPntN(11); }), 0u);
  EXPECT_EQ(errorOf([] { Setup().GetTargetPntN(10); }), ERR_Null_Pointer);
  // Each of them has a key of its own.
  for (unsigned short index = 1; index <= 10; ++index) {
    accessor.SetTargetPntN(index, point);
    accessor.SetCtrlPntN(index, point);
    accessor.SetTargetNUsage(index, index);
  }
  // Ten numbers in three series; two that shared a key would make it fewer.
  EXPECT_EQ(countOf(result), 30);
  EXPECT_EQ(accessor.GetTargetUsagePnt07(), 7u);
}

TEST_F(ResultAccessors, HaveNamesAndDefaults) {
  // defaults is the number of pairs that InitDefaults() leaves in a new result. For the first six
  // rows it equals the number of keys checked above; for the setup, 12 is that number without its
  // four texts.
  const struct {
    std::unique_ptr<DbGenericResultAccessorC> accessor;
    const char* name;
    int defaults;
  } rows[] = {
      {std::make_unique<DbHPntDbResultAccessorC>(), "HPntBrngDistPointResult", 16},
      {std::make_unique<DbHPntBrngDistResultAccessorC>(), "HPntBrngDistPointResult", 8},
      {std::make_unique<DbHPntBckBrngDistResultAccessorC>(), "HPntBckBrngDistPointResult", 8},
      {std::make_unique<DbHPntDblDistResultAccessorC>(), "HPntBrngDistPointResult", 11},
      {std::make_unique<DbHPntDblBrngResultAccessorC>(), "HPntBrngDistPointResult", 8},
      {std::make_unique<DbHPntCngeOffsetResultAccessorC>(), "HPntBrngDistPointResult", 6},
      {std::make_unique<DbSetupApplResultsAccessorC>(), "SetupResults", 12},
      {std::make_unique<DbSetupPointResultAccessorC>(), "SetupTargetResults", 0},
  };
  for (const auto& [accessor, name, defaults] : rows) {
    SCOPED_TRACE(name);
    // A new owner for each row, so that the pairs of one accessor don't count for the next.
    DbApplicationC owner;
    accessor->AttachApplResult(&owner);
    accessor->InitDefaults();
    EXPECT_STREQ(owner.PeekGenericResult()->GetResultType(), name);
    EXPECT_EQ(countOf(*owner.PeekGenericResult()), defaults);
  }
  DbHPntDblDistResultAccessorC distances(&result);
  distances.InitDefaults();
  // The qualified call runs the version of the base class, which the derived one doesn't include.
  // 11 + 16 = 27 shows that the two sets have no key in common.
  distances.DbHPntDbResultAccessorC::InitDefaults();
  EXPECT_EQ(countOf(result), 27);
  DbSetupApplResultsAccessorC setup(&result);
  // Any value but the default would do: InitDefaults() must overwrite what is there, not just fill
  // gaps.
  setup.SetTargetMeasMode(5);
  setup.InitDefaults();
  EXPECT_EQ(setup.GetTargetMeasMode(), 1u);
}

TEST_F(ResultAccessors, ReadBesideKeysOfAnyForm) {
  const std::string longKey(300, '_');
  // The wanted key stands between an empty one and one of 300 characters, whose type 77 no
  // accessor above uses. That pair comes last and has no value, so nothing has to be found behind
  // it.
  DbGenericResultC other =
      foreign(resultWith(pair("", 8, 1, bytesOf(1.0)) + pair("_HorizDist", 8, 1, bytesOf(12.5)) +
                             pair(longKey, 77, 1, ""),
                         3));
  DbHPntBckBrngDistResultAccessorC accessor(&other);
  EXPECT_EQ(accessor.GetHorizDist(), 12.5);
  // Must replace the value in its pair; a second pair would raise the final count to four.
  accessor.SetHorizDist(13);
  EXPECT_EQ(DbHPntBrngDistResultAccessorC(&other).GetHorizDist(), 13);
  // Room for 16 characters and the closing zero, so the long key has to be cut.
  struct {
    char text[17];
    char behind = '!';
  } key;
  DbVariantC value;
  int count = 0;
  for (bool found = accessor.GetFirstVariant(key.text, value); found;
       found = accessor.GetNextVariant(key.text, value)) {
    EXPECT_EQ(key.behind, '!');
    ++count;
  }
  EXPECT_EQ(count, 3);
}
