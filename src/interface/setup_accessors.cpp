/*
 * Gives typed access to the results of a set-up and of its targets, which are kept as key and
 * value pairs in a generic result. A constant holds the key, the stored type and the fallback;
 * getters and setters hand it to read, readText or write, which look up the attached result on
 * each call, so a result has to be attached first. The accessors cache nothing here. Points and
 * usages that exist ten times have no constants: their keys are built from a stem and a number.
 */
#include <surveyjob/result_accessors.h>

#include <string>

#include "interface/stored_values.h"

namespace ODM {

using namespace stored;

// ---- Set-ups

constexpr Text jobName{"_STP_JobName"};
constexpr Text logfileName{"_STP_LogfileName"};
// The trailing underscore is needed because operator is a C++ keyword.
constexpr Text operator_{"_STP_Operator"};
// The solution is kept as text here and as a number under the next key. Each has its own setter
// and writing one leaves the other as it was, so a caller has to set both to keep them in step.
constexpr Text solutionType{"_STP_SolutnType"};
constexpr Choice solutionTypeEnum{"_STP_SltnTypeEnm"};
constexpr Angle enteredAzimuth{"_STP_EnteredAz"};
// Number writes PQ_None as its quantity, whereas Angle and Distance mark the stored double as an
// angle or a distance. Changing the type of a constant therefore changes what is written, even
// though the C++ side stays a double.
constexpr Number stdDevEast{"_STP_StdDevEast"};
constexpr Number stdDevNorth{"_STP_StdDevNorth"};
constexpr Number stdDevHeight{"_STP_StdDevHt"};
constexpr Number stdDevHzOrient{"_STP_StdDevHzOri"};
constexpr Number calculatedScale{"_STP_CalcScale"};
constexpr Count pointCount{"_STP_PointCount"};
constexpr Angle deltaOrientationCorrection{"_STP_Del_OriCorr"};
constexpr Count resultInfo{"_STP_ResultInfo"};
// The 1 is what a getter returns while the key is missing; number constants without a second value
// fall back to 0.
constexpr Choice heightWeightingKind{"_STP_HtWeight", 1};
constexpr Choice targetMeasMode{"_STP_TargetMeas", 1};

DbSetupApplResultsAccessorC::~DbSetupApplResultsAccessorC() = default;
const char* DbSetupApplResultsAccessorC::GetAccessorName() const { return "SetupResults"; }
// The text passes through a WStringC<32>, and no size is given, so the caller must supply room for
// 32 characters and the terminating null. The same holds for the other text getters.
void DbSetupApplResultsAccessorC::GetJobName(wchar_t* buffer) const {
  readText(*this, jobName, buffer);
}
void DbSetupApplResultsAccessorC::SetJobName(const wchar_t* text) { write(*this, jobName, text); }
void DbSetupApplResultsAccessorC::GetLogfileName(wchar_t* buffer) const {
  readText(*this, logfileName, buffer);
}
void DbSetupApplResultsAccessorC::SetLogfileName(const wchar_t* text) {
  write(*this, logfileName, text);
}
void DbSetupApplResultsAccessorC::GetOperator(wchar_t* buffer) const {
  readText(*this, operator_, buffer);
}
void DbSetupApplResultsAccessorC::SetOperator(const wchar_t* text) {
  write(*this, operator_, text);
}
void DbSetupApplResultsAccessorC::GetSolutionType(wchar_t* buffer) const {
  readText(*this, solutionType, buffer);
}
void DbSetupApplResultsAccessorC::SetSolutionType(const wchar_t* text) {
  write(*this, solutionType, text);
}
auto DbSetupApplResultsAccessorC::GetSolutionTypeEnum() const -> SolutionT {
  return read(*this, solutionTypeEnum);
}
// write casts the value to the variant's long, so the numbers behind the choices become part of
// the stored result and renumbering them would change the meaning of existing ones.
void DbSetupApplResultsAccessorC::SetSolutionTypeEnum(SolutionT value) {
  write(*this, solutionTypeEnum, value);
}
double DbSetupApplResultsAccessorC::GetEnteredAzimuth() const {
  return read(*this, enteredAzimuth);
}
void DbSetupApplResultsAccessorC::SetEnteredAzimuth(double value) {
  write(*this, enteredAzimuth, value);
}
double DbSetupApplResultsAccessorC::GetStdDevEast() const { return read(*this, stdDevEast); }
void DbSetupApplResultsAccessorC::SetStdDevEast(double value) { write(*this, stdDevEast, value); }
double DbSetupApplResultsAccessorC::GetStdDevNorth() const { return read(*this, stdDevNorth); }
void DbSetupApplResultsAccessorC::SetStdDevNorth(double value) { write(*this, stdDevNorth, value); }
double DbSetupApplResultsAccessorC::GetStdDevHeight() const { return read(*this, stdDevHeight); }
void DbSetupApplResultsAccessorC::SetStdDevHeight(double value) {
  write(*this, stdDevHeight, value);
}
double DbSetupApplResultsAccessorC::GetStdDevHzOrient() const {
  return read(*this, stdDevHzOrient);
}
void DbSetupApplResultsAccessorC::SetStdDevHzOrient(double value) {
  write(*this, stdDevHzOrient, value);
}
double DbSetupApplResultsAccessorC::GetCalculatedScale() const {
  return read(*this, calculatedScale);
}
void DbSetupApplResultsAccessorC::SetCalculatedScale(double value) {
  write(*this, calculatedScale, value);
}
short DbSetupApplResultsAccessorC::GetPointCount() const { return read(*this, pointCount); }
void DbSetupApplResultsAccessorC::SetPointCount(short value) { write(*this, pointCount, value); }
double DbSetupApplResultsAccessorC::GetDeltaOrientationCorrection() const {
  return read(*this, deltaOrientationCorrection);
}
void DbSetupApplResultsAccessorC::SetDeltaOrientationCorrection(double value) {
  write(*this, deltaOrientationCorrection, value);
}
short DbSetupApplResultsAccessorC::GetResultInfo() const { return read(*this, resultInfo); }
void DbSetupApplResultsAccessorC::SetResultInfo(short value) { write(*this, resultInfo, value); }
auto DbSetupApplResultsAccessorC::GetHeightWeightingKind() const -> HeightWeightingMethodT {
  return read(*this, heightWeightingKind);
}
void DbSetupApplResultsAccessorC::SetHeightWeightingKind(const HeightWeightingMethodT& value) {
  write(*this, heightWeightingKind, value);
}
auto DbSetupApplResultsAccessorC::GetTargetMeasMode() const -> TargetMeasModeT {
  return read(*this, targetMeasMode);
}
void DbSetupApplResultsAccessorC::SetTargetMeasMode(const TargetMeasModeT& value) {
  write(*this, targetMeasMode, value);
}
// Overwrites the listed values: texts get a null pointer as their text and numbers their fallback,
// so targetMeasMode becomes 1 and the other numbers 0. solutionTypeEnum, resultInfo,
// heightWeightingKind and the numbered keys aren't listed and keep what they hold; while one of
// them is missing, its getter supplies the fallback, such as 1 for heightWeightingKind.
void DbSetupApplResultsAccessorC::InitDefaults() {
  writeDefaults(*this, jobName, logfileName, operator_, solutionType, enteredAzimuth, stdDevEast,
                stdDevNorth, stdDevHeight, stdDevHzOrient, calculatedScale, pointCount,
                targetMeasMode);
}

// Those that exist ten times get their keys from their numbers.

namespace {

// Numbers start at 1, so 0 is refused just like 11.
bool isNumbered(unsigned short index) { return index >= 1 && index <= 10; }

/// "_STP_TrgtPnt" and 7 make "_STP_TrgtPnt07".
std::string keyOf(const char* stem, unsigned short index) {
  // Only one-digit numbers get the zero: 10 makes "_STP_TrgtPnt10", which keeps the keys of a stem
  // equally long.
  return stem + std::string(index < 10 ? "0" : "") + std::to_string(index);
}

DbTechnicalPointRefC readPoint(const DbGenericResultAccessorC& accessor, const char* stem,
                               unsigned short index) {
  // Point keeps just a char pointer. The string from keyOf is a temporary that lives until the end
  // of the full expression, so the key is valid during read; putting the Point into a variable
  // first would leave its pointer dangling.
  return isNumbered(index) ? read(accessor, Point{keyOf(stem, index).c_str()}) : nullptr;
}
// A number outside 1 to 10 is dropped silently: nothing is written and the caller gets no sign of
// it.
void writePoint(const DbGenericResultAccessorC& accessor, const char* stem, unsigned short index,
                const DbTechnicalPointRefC& point) {
  if (isNumbered(index)) {
    write(accessor, Point{keyOf(stem, index).c_str()}, point);
  }
}

}  // namespace

DbTechnicalPointRefC DbSetupApplResultsAccessorC::GetTargetPntN(unsigned short index) const {
  return readPoint(*this, "_STP_TrgtPnt", index);
}
void DbSetupApplResultsAccessorC::SetTargetPntN(unsigned short index,
                                                const DbTechnicalPointRefC& point) {
  writePoint(*this, "_STP_TrgtPnt", index, point);
}
DbTechnicalPointRefC DbSetupApplResultsAccessorC::GetCtrlPntN(unsigned short index) const {
  return readPoint(*this, "_STP_CtrlPnt", index);
}
void DbSetupApplResultsAccessorC::SetCtrlPntN(unsigned short index,
                                              const DbTechnicalPointRefC& point) {
  writePoint(*this, "_STP_CtrlPnt", index, point);
}
auto DbSetupApplResultsAccessorC::GetTargetNUsage(unsigned short index) const -> TargetUsageT {
  // There are two fallbacks: 1 for a valid number whose key is missing and 3 for a number out of
  // range. With an empty result, 4 gives 1 and 11 gives 3.
  return isNumbered(index) ? read(*this, Choice{keyOf("_STP_TrgtUse", index).c_str(), 1}) : 3;
}
void DbSetupApplResultsAccessorC::SetTargetNUsage(unsigned short index, TargetUsageT usage) {
  if (isNumbered(index)) {
    // The fallback is left out because write doesn't use it.
    write(*this, Choice{keyOf("_STP_TrgtUse", index).c_str()}, usage);
  }
}

// ---- Targets of a set-up

constexpr Angle deltaAzimuth{"_STP_DeltAz"};
constexpr Distance deltaHorizDist{"_STP_DeltHzDist"};
constexpr Distance deltaSlopeDist{"_STP_DeltSlDist"};
constexpr Distance deltaEast{"_STP_DeltEast"};
constexpr Distance deltaNorth{"_STP_DeltNorth"};
constexpr Distance deltaHeight{"_STP_DeltHt"};
constexpr Text useFlag{"_STP_UseFlag"};
// Reads as 3 while missing, where a numbered usage of the set-up reads as 1, and is kept as an
// unsigned long instead of a long.
constexpr UnsignedChoice useFlagDef{"_STP_UseFlagDef", 3};
constexpr Text errorFlag{"_STP_ErrorFlag"};
constexpr Point targetSourceRef{"_STP_SourceRef"};

DbSetupPointResultAccessorC::~DbSetupPointResultAccessorC() = default;
const char* DbSetupPointResultAccessorC::GetAccessorName() const { return "SetupTargetResults"; }
// A missing delta reads as 0, so the returned value alone can't tell it from a stored difference
// of 0.
double DbSetupPointResultAccessorC::GetDeltaAzimuth() const { return read(*this, deltaAzimuth); }
void DbSetupPointResultAccessorC::SetDeltaAzimuth(double value) {
  write(*this, deltaAzimuth, value);
}
double DbSetupPointResultAccessorC::GetDeltaHorizDist() const {
  return read(*this, deltaHorizDist);
}
void DbSetupPointResultAccessorC::SetDeltaHorizDist(double value) {
  write(*this, deltaHorizDist, value);
}
double DbSetupPointResultAccessorC::GetDeltaSlopeDist() const {
  return read(*this, deltaSlopeDist);
}
void DbSetupPointResultAccessorC::SetDeltaSlopeDist(double value) {
  write(*this, deltaSlopeDist, value);
}
double DbSetupPointResultAccessorC::GetDeltaEast() const { return read(*this, deltaEast); }
void DbSetupPointResultAccessorC::SetDeltaEast(double value) { write(*this, deltaEast, value); }
double DbSetupPointResultAccessorC::GetDeltaNorth() const { return read(*this, deltaNorth); }
void DbSetupPointResultAccessorC::SetDeltaNorth(double value) { write(*this, deltaNorth, value); }
double DbSetupPointResultAccessorC::GetDeltaHeight() const { return read(*this, deltaHeight); }
void DbSetupPointResultAccessorC::SetDeltaHeight(double value) { write(*this, deltaHeight, value); }
void DbSetupPointResultAccessorC::GetUseFlag(wchar_t* buffer) const {
  readText(*this, useFlag, buffer);
}
// The flag's text and its number in useFlagDef have separate keys; setting one doesn't update the
// other.
void DbSetupPointResultAccessorC::SetUseFlag(const wchar_t* text) { write(*this, useFlag, text); }
auto DbSetupPointResultAccessorC::GetUseFlagDef() const -> TargetUsageT {
  return read(*this, useFlagDef);
}
void DbSetupPointResultAccessorC::SetUseFlagDef(TargetUsageT value) {
  write(*this, useFlagDef, value);
}
void DbSetupPointResultAccessorC::GetErrorFlag(wchar_t* buffer) const {
  readText(*this, errorFlag, buffer);
}
void DbSetupPointResultAccessorC::SetErrorFlag(const wchar_t* text) {
  write(*this, errorFlag, text);
}
DbTechnicalPointRefC DbSetupPointResultAccessorC::GetTargetSourceRef() const {
  return read(*this, targetSourceRef);
}
void DbSetupPointResultAccessorC::SetTargetSourceRef(const DbTechnicalPointRefC& point) {
  write(*this, targetSourceRef, point);
}

}  // namespace ODM
