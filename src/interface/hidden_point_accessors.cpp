/*
 * Gives typed access to the stored results of several ways of determining a hidden point. Each
 * constant pairs a value type (Point, Distance, Angle or Kind) with an entry name, and an accessor
 * hands that constant and itself to read or write. The getter and setter of a property must use
 * the same constant, or a written value will not be read back. InitDefaults passes all the
 * constants of a group to writeDefaults in one call. Some constants serve several classes, so
 * changing one can reach beyond the section that declares it.
 */
#include <surveyjob/result_accessors.h>

#include "interface/stored_values.h"

namespace ODM {

using namespace stored;

// ---- Heights of hidden points

constexpr Point hgtPoint1{"_Hgt_Point1"};
// The strings name the stored entries and do not always match the C++ names: vertDistKind1, for
// example, uses "_VDistKind1". Changing a string makes the accessors look for a different entry,
// so values stored under the old name would no longer be found.
constexpr Point hgtPoint2{"_Hgt_Point2"};
// A Kind constant does not say which enumeration it carries. The accessor signatures settle that:
// HeightKindT here, but DistKindT and HeightOffsetKindT for other Kind entries of the same class.
// A getter and its setter must therefore agree on the type.
constexpr Kind heightKind{"_HeightKind"};
constexpr Kind vertDistKind1{"_VDistKind1"};
// The entries numbered 1 and 2 form two parallel sets, kept apart only by the digit in the string.
// If a copied line kept its old digit, both properties would share one entry and overwrite each
// other.
constexpr Distance diffHeight1{"_DiffHeight1"};
constexpr Distance vertSlopeDist1{"_VSlopeDist1"};
// Angle and Distance are different descriptor types, yet the accessors exchange both as double.
// Using an angle constant in a distance getter would therefore still match the method's signature.
constexpr Angle vertElevAngle1{"_VElevAngle1"};
constexpr Kind vertDistKind2{"_VDistKind2"};
constexpr Distance diffHeight2{"_DiffHeight2"};
constexpr Distance vertSlopeDist2{"_VSlopeDist2"};
constexpr Angle vertElevAngle2{"_VElevAngle2"};
constexpr Kind heightOffsetKind{"_HgtOfstKind"};
constexpr Distance instHeight1{"_InstHeight1"};
constexpr Distance trgtHeight1{"_TrgtHeight1"};
constexpr Distance instHeight2{"_InstHeight2"};
constexpr Distance trgtHeight2{"_TrgtHeight2"};

DbHPntDbResultAccessorC::~DbHPntDbResultAccessorC() = default;
// A class derived from this one reports this same name unless it supplies its own GetAccessorName.
const char* DbHPntDbResultAccessorC::GetAccessorName() const { return "HPntBrngDistPointResult"; }
DbTechnicalPointRefC DbHPntDbResultAccessorC::GetHgtPoint1() const {
  return read(*this, hgtPoint1);
}
void DbHPntDbResultAccessorC::SetHgtPoint1(const DbTechnicalPointRefC& point) {
  write(*this, hgtPoint1, point);
}
DbTechnicalPointRefC DbHPntDbResultAccessorC::GetHgtPoint2() const {
  return read(*this, hgtPoint2);
}
void DbHPntDbResultAccessorC::SetHgtPoint2(const DbTechnicalPointRefC& point) {
  write(*this, hgtPoint2, point);
}
HeightKindT DbHPntDbResultAccessorC::GetHeightKind() const { return read(*this, heightKind); }
void DbHPntDbResultAccessorC::SetHeightKind(HeightKindT value) { write(*this, heightKind, value); }
DistKindT DbHPntDbResultAccessorC::GetVertDistKind1() const { return read(*this, vertDistKind1); }
// Writes the kind alone. The height difference, slope distance and elevation angle of set 1 stay
// as they were, so a caller that changes the kind must also update the values that go with it.
void DbHPntDbResultAccessorC::SetVertDistKind1(DistKindT value) {
  write(*this, vertDistKind1, value);
}
double DbHPntDbResultAccessorC::GetDiffHeight1() const { return read(*this, diffHeight1); }
// SetDiffHeight1(2.5) writes to "_DiffHeight1", which is the entry GetDiffHeight1 reads. The value
// is not checked here, and neither the slope distance nor the elevation angle is recalculated from
// it.
void DbHPntDbResultAccessorC::SetDiffHeight1(double value) { write(*this, diffHeight1, value); }
double DbHPntDbResultAccessorC::GetVertSlopeDist1() const { return read(*this, vertSlopeDist1); }
void DbHPntDbResultAccessorC::SetVertSlopeDist1(double value) {
  write(*this, vertSlopeDist1, value);
}
double DbHPntDbResultAccessorC::GetVertElevAngle1() const { return read(*this, vertElevAngle1); }
void DbHPntDbResultAccessorC::SetVertElevAngle1(double value) {
  write(*this, vertElevAngle1, value);
}
DistKindT DbHPntDbResultAccessorC::GetVertDistKind2() const { return read(*this, vertDistKind2); }
void DbHPntDbResultAccessorC::SetVertDistKind2(DistKindT value) {
  write(*this, vertDistKind2, value);
}
double DbHPntDbResultAccessorC::GetDiffHeight2() const { return read(*this, diffHeight2); }
void DbHPntDbResultAccessorC::SetDiffHeight2(double value) { write(*this, diffHeight2, value); }
double DbHPntDbResultAccessorC::GetVertSlopeDist2() const { return read(*this, vertSlopeDist2); }
void DbHPntDbResultAccessorC::SetVertSlopeDist2(double value) {
  write(*this, vertSlopeDist2, value);
}
double DbHPntDbResultAccessorC::GetVertElevAngle2() const { return read(*this, vertElevAngle2); }
void DbHPntDbResultAccessorC::SetVertElevAngle2(double value) {
  write(*this, vertElevAngle2, value);
}
HeightOffsetKindT DbHPntDbResultAccessorC::GetHeightOffsetKind() const {
  return read(*this, heightOffsetKind);
}
// The offset kind is a single entry for both sets, whereas the instrument and target heights exist
// once for each set.
void DbHPntDbResultAccessorC::SetHeightOffsetKind(HeightOffsetKindT value) {
  write(*this, heightOffsetKind, value);
}
double DbHPntDbResultAccessorC::GetInstHeight1() const { return read(*this, instHeight1); }
void DbHPntDbResultAccessorC::SetInstHeight1(double value) { write(*this, instHeight1, value); }
double DbHPntDbResultAccessorC::GetTrgtHeight1() const { return read(*this, trgtHeight1); }
void DbHPntDbResultAccessorC::SetTrgtHeight1(double value) { write(*this, trgtHeight1, value); }
double DbHPntDbResultAccessorC::GetInstHeight2() const { return read(*this, instHeight2); }
void DbHPntDbResultAccessorC::SetInstHeight2(double value) { write(*this, instHeight2, value); }
double DbHPntDbResultAccessorC::GetTrgtHeight2() const { return read(*this, trgtHeight2); }
void DbHPntDbResultAccessorC::SetTrgtHeight2(double value) { write(*this, trgtHeight2, value); }
// Lists all sixteen constants of the height section. A new height property must be added here too,
// or it will be left out when defaults are written. No values are passed, so the defaults
// themselves are settled by writeDefaults and the descriptors.
void DbHPntDbResultAccessorC::InitDefaults() {
  writeDefaults(*this, hgtPoint1, hgtPoint2, heightKind, vertDistKind1, diffHeight1, vertSlopeDist1,
                vertElevAngle1, vertDistKind2, diffHeight2, vertSlopeDist2, vertElevAngle2,
                heightOffsetKind, instHeight1, trgtHeight1, instHeight2, trgtHeight2);
}

// ---- A bearing and a distance

constexpr Point auxPoint{"_Aux_Point"};
// The names without a digit belong to the single bearing and distance. They are separate entries
// from the numbered ones further down: "_Bearing" is not "_Bearing1", so a value written through
// one is not seen through the other.
constexpr Angle bearing{"_Bearing"};
constexpr Distance horizDist{"_HorizDist"};
constexpr Kind bearingKind{"_BrngKind"};
constexpr Point brngPoint{"_BrngPoint"};
// The string is "_DistKind", without the "Horiz" of the constant's name, whereas the distance
// itself is stored as "_HorizDist".
constexpr Kind horizDistKind{"_DistKind"};
constexpr Distance slopeDist{"_SlopeDist"};
constexpr Angle elevAngle{"_ElevAngle"};

DbHPntBearingAndDistanceAccessorC::~DbHPntBearingAndDistanceAccessorC() = default;
DbTechnicalPointRefC DbHPntBearingAndDistanceAccessorC::GetAuxPoint() const {
  return read(*this, auxPoint);
}
void DbHPntBearingAndDistanceAccessorC::SetAuxPoint(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint, point);
}
double DbHPntBearingAndDistanceAccessorC::GetBearing() const { return read(*this, bearing); }
void DbHPntBearingAndDistanceAccessorC::SetBearing(double value) { write(*this, bearing, value); }
double DbHPntBearingAndDistanceAccessorC::GetHorizDist() const { return read(*this, horizDist); }
void DbHPntBearingAndDistanceAccessorC::SetHorizDist(double value) {
  write(*this, horizDist, value);
}
BearingKindT DbHPntBearingAndDistanceAccessorC::GetBearingKind() const {
  return read(*this, bearingKind);
}
// The kind, the bearing value and the bearing point are three independent entries. Setting one
// neither clears nor checks the other two, so keeping them consistent is up to the caller.
void DbHPntBearingAndDistanceAccessorC::SetBearingKind(BearingKindT value) {
  write(*this, bearingKind, value);
}
DbTechnicalPointRefC DbHPntBearingAndDistanceAccessorC::GetBrngPoint() const {
  return read(*this, brngPoint);
}
void DbHPntBearingAndDistanceAccessorC::SetBrngPoint(const DbTechnicalPointRefC& point) {
  write(*this, brngPoint, point);
}
DistKindT DbHPntBearingAndDistanceAccessorC::GetHorizDistKind() const {
  return read(*this, horizDistKind);
}
void DbHPntBearingAndDistanceAccessorC::SetHorizDistKind(DistKindT value) {
  write(*this, horizDistKind, value);
}
double DbHPntBearingAndDistanceAccessorC::GetSlopeDist() const { return read(*this, slopeDist); }
// The slope distance and elevation angle are stored beside the horizontal distance, not derived
// from it. After SetHorizDist, GetSlopeDist still returns what was stored before.
void DbHPntBearingAndDistanceAccessorC::SetSlopeDist(double value) {
  write(*this, slopeDist, value);
}
double DbHPntBearingAndDistanceAccessorC::GetElevAngle() const { return read(*this, elevAngle); }
void DbHPntBearingAndDistanceAccessorC::SetElevAngle(double value) {
  write(*this, elevAngle, value);
}
// Covers the eight entries of this section only. The height entries are listed in
// DbHPntDbResultAccessorC::InitDefaults, so this body alone does not reset them.
void DbHPntBearingAndDistanceAccessorC::InitDefaults() {
  writeDefaults(*this, auxPoint, bearing, horizDist, bearingKind, brngPoint, horizDistKind,
                slopeDist, elevAngle);
}
DbHPntBrngDistResultAccessorC::~DbHPntBrngDistResultAccessorC() = default;
DbHPntBckBrngDistResultAccessorC::~DbHPntBckBrngDistResultAccessorC() = default;
// The name tells this result apart from "HPntBrngDistPointResult", which differs only by the
// missing "Bck".
const char* DbHPntBckBrngDistResultAccessorC::GetAccessorName() const {
  return "HPntBckBrngDistPointResult";
}

// ---- Two distances

constexpr Point auxPoint1{"_Aux_Point1"};
// Both numbered auxiliary points are also used by the accessors for two bearings and for chainage
// and offset. Renaming either string therefore changes where three classes look.
constexpr Point auxPoint2{"_Aux_Point2"};
constexpr Distance horizDist1{"_HorizDist1"};
constexpr Kind horizDistKind1{"_DistKind1"};
constexpr Distance slopeDist1{"_SlopeDist1"};
constexpr Angle elevAngle1{"_ElevAngle1"};
constexpr Distance horizDist2{"_HorizDist2"};
constexpr Kind horizDistKind2{"_DistKind2"};
constexpr Distance slopeDist2{"_SlopeDist2"};
constexpr Angle elevAngle2{"_ElevAngle2"};
// Shared with the chainage and offset accessor, which reads and writes it as PosLineSideKindT as
// well. The enumeration has to stay the same in both classes.
constexpr Kind location{"_Location"};

DbHPntDblDistResultAccessorC::~DbHPntDblDistResultAccessorC() = default;
DbTechnicalPointRefC DbHPntDblDistResultAccessorC::GetAuxPoint1() const {
  return read(*this, auxPoint1);
}
void DbHPntDblDistResultAccessorC::SetAuxPoint1(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint1, point);
}
DbTechnicalPointRefC DbHPntDblDistResultAccessorC::GetAuxPoint2() const {
  return read(*this, auxPoint2);
}
void DbHPntDblDistResultAccessorC::SetAuxPoint2(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint2, point);
}
double DbHPntDblDistResultAccessorC::GetHorizDist1() const { return read(*this, horizDist1); }
void DbHPntDblDistResultAccessorC::SetHorizDist1(double value) { write(*this, horizDist1, value); }
DistKindT DbHPntDblDistResultAccessorC::GetHorizDistKind1() const {
  return read(*this, horizDistKind1);
}
// As with the single distance, the kind is stored apart from the values it goes with, and set 2
// has its own entry: SetHorizDistKind1 leaves "_DistKind2" alone.
void DbHPntDblDistResultAccessorC::SetHorizDistKind1(DistKindT value) {
  write(*this, horizDistKind1, value);
}
double DbHPntDblDistResultAccessorC::GetSlopeDist1() const { return read(*this, slopeDist1); }
void DbHPntDblDistResultAccessorC::SetSlopeDist1(double value) { write(*this, slopeDist1, value); }
double DbHPntDblDistResultAccessorC::GetElevAngle1() const { return read(*this, elevAngle1); }
void DbHPntDblDistResultAccessorC::SetElevAngle1(double value) { write(*this, elevAngle1, value); }
double DbHPntDblDistResultAccessorC::GetHorizDist2() const { return read(*this, horizDist2); }
void DbHPntDblDistResultAccessorC::SetHorizDist2(double value) { write(*this, horizDist2, value); }
DistKindT DbHPntDblDistResultAccessorC::GetHorizDistKind2() const {
  return read(*this, horizDistKind2);
}
void DbHPntDblDistResultAccessorC::SetHorizDistKind2(DistKindT value) {
  write(*this, horizDistKind2, value);
}
double DbHPntDblDistResultAccessorC::GetSlopeDist2() const { return read(*this, slopeDist2); }
void DbHPntDblDistResultAccessorC::SetSlopeDist2(double value) { write(*this, slopeDist2, value); }
double DbHPntDblDistResultAccessorC::GetElevAngle2() const { return read(*this, elevAngle2); }
void DbHPntDblDistResultAccessorC::SetElevAngle2(double value) { write(*this, elevAngle2, value); }
PosLineSideKindT DbHPntDblDistResultAccessorC::GetLocation() const { return read(*this, location); }
// Unlike the distances, the location is not numbered: one side applies to the result as a whole.
void DbHPntDblDistResultAccessorC::SetLocation(PosLineSideKindT value) {
  write(*this, location, value);
}
// The two shared auxiliary points and the location are included, because this class has to fill
// all eleven entries it exposes, wherever else their constants are used.
void DbHPntDblDistResultAccessorC::InitDefaults() {
  writeDefaults(*this, auxPoint1, auxPoint2, horizDist1, horizDistKind1, slopeDist1, elevAngle1,
                horizDist2, horizDistKind2, slopeDist2, elevAngle2, location);
}

// ---- Two bearings

constexpr Kind bearingKind1{"_BrngKind1"};
// Each bearing has a kind, a reference to a point and an angle value, and the digit ties the three
// together. The auxiliary points come from the two-distances section above.
constexpr Point brngPoint1{"_BrngPoint1"};
constexpr Angle bearing1{"_Bearing1"};
constexpr Kind bearingKind2{"_BrngKind2"};
constexpr Point brngPoint2{"_BrngPoint2"};
constexpr Angle bearing2{"_Bearing2"};

DbHPntDblBrngResultAccessorC::~DbHPntDblBrngResultAccessorC() = default;
DbTechnicalPointRefC DbHPntDblBrngResultAccessorC::GetAuxPoint1() const {
  return read(*this, auxPoint1);
}
// Uses the same constant as the two-distances accessor. If both accessors work on the same stored
// data, a point set through one is also what the other reads.
void DbHPntDblBrngResultAccessorC::SetAuxPoint1(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint1, point);
}
DbTechnicalPointRefC DbHPntDblBrngResultAccessorC::GetAuxPoint2() const {
  return read(*this, auxPoint2);
}
void DbHPntDblBrngResultAccessorC::SetAuxPoint2(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint2, point);
}
BearingKindT DbHPntDblBrngResultAccessorC::GetBearingKind1() const {
  return read(*this, bearingKind1);
}
void DbHPntDblBrngResultAccessorC::SetBearingKind1(BearingKindT value) {
  write(*this, bearingKind1, value);
}
DbTechnicalPointRefC DbHPntDblBrngResultAccessorC::GetBrngPoint1() const {
  return read(*this, brngPoint1);
}
void DbHPntDblBrngResultAccessorC::SetBrngPoint1(const DbTechnicalPointRefC& point) {
  write(*this, brngPoint1, point);
}
double DbHPntDblBrngResultAccessorC::GetBearing1() const { return read(*this, bearing1); }
// Stores the number as given, with no range check or normalisation here. SetBearingKind1 and
// SetBrngPoint1 have to be called separately if those entries change too.
void DbHPntDblBrngResultAccessorC::SetBearing1(double value) { write(*this, bearing1, value); }
BearingKindT DbHPntDblBrngResultAccessorC::GetBearingKind2() const {
  return read(*this, bearingKind2);
}
void DbHPntDblBrngResultAccessorC::SetBearingKind2(BearingKindT value) {
  write(*this, bearingKind2, value);
}
DbTechnicalPointRefC DbHPntDblBrngResultAccessorC::GetBrngPoint2() const {
  return read(*this, brngPoint2);
}
void DbHPntDblBrngResultAccessorC::SetBrngPoint2(const DbTechnicalPointRefC& point) {
  write(*this, brngPoint2, point);
}
double DbHPntDblBrngResultAccessorC::GetBearing2() const { return read(*this, bearing2); }
void DbHPntDblBrngResultAccessorC::SetBearing2(double value) { write(*this, bearing2, value); }
// Eight entries: the two shared auxiliary points and the six declared in this section.
void DbHPntDblBrngResultAccessorC::InitDefaults() {
  writeDefaults(*this, auxPoint1, auxPoint2, bearingKind1, brngPoint1, bearing1, bearingKind2,
                brngPoint2, bearing2);
}

// ---- A chainage and an offset

constexpr Distance chainage{"_Chainage"};
// A constexpr variable at namespace scope has internal linkage, so short names such as offset and
// location do not clash with other source files at link time. Within this file they must stay
// unique, and a parameter of the same name would hide the constant.
constexpr Distance offset{"_Offset"};
constexpr Kind chainageFrom{"_ChainageFrom"};

DbHPntCngeOffsetResultAccessorC::~DbHPntCngeOffsetResultAccessorC() = default;
DbTechnicalPointRefC DbHPntCngeOffsetResultAccessorC::GetAuxPoint1() const {
  return read(*this, auxPoint1);
}
void DbHPntCngeOffsetResultAccessorC::SetAuxPoint1(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint1, point);
}
DbTechnicalPointRefC DbHPntCngeOffsetResultAccessorC::GetAuxPoint2() const {
  return read(*this, auxPoint2);
}
void DbHPntCngeOffsetResultAccessorC::SetAuxPoint2(const DbTechnicalPointRefC& point) {
  write(*this, auxPoint2, point);
}
double DbHPntCngeOffsetResultAccessorC::GetChainage() const { return read(*this, chainage); }
void DbHPntCngeOffsetResultAccessorC::SetChainage(double value) { write(*this, chainage, value); }
double DbHPntCngeOffsetResultAccessorC::GetOffset() const { return read(*this, offset); }
// The offset and the side are separate entries. The sign of the value is not examined here, and
// SetLocation is not called from it.
void DbHPntCngeOffsetResultAccessorC::SetOffset(double value) { write(*this, offset, value); }
PosLineSideKindT DbHPntCngeOffsetResultAccessorC::GetLocation() const {
  return read(*this, location);
}
void DbHPntCngeOffsetResultAccessorC::SetLocation(PosLineSideKindT value) {
  write(*this, location, value);
}
ChngFromKindT DbHPntCngeOffsetResultAccessorC::GetChainageFrom() const {
  return read(*this, chainageFrom);
}
// Changes only the entry saying where the chainage counts from. A chainage already stored is not
// converted, so the caller has to set a matching value.
void DbHPntCngeOffsetResultAccessorC::SetChainageFrom(ChngFromKindT value) {
  write(*this, chainageFrom, value);
}
// Only three of these six entries are declared in this section; the auxiliary points and the
// location come from the two-distances section.
void DbHPntCngeOffsetResultAccessorC::InitDefaults() {
  writeDefaults(*this, auxPoint1, auxPoint2, chainage, offset, location, chainageFrom);
}

}  // namespace ODM
