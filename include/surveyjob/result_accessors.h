// Accessors for the results of two field programs: how a hidden point was determined, and how an
// instrument was set up.
//
// They have no values of their own, only names for those of the result that they are attached to.
// What nobody has set reads as 0, an empty text or a null reference, unless a comment says
// otherwise. ERR_Other_Value_Type when a result of another origin has something else under the key.
//
//   DbHPntDblDistResultAccessorC accessor;
//   accessor.AttachPointResult(result);
//   accessor.SetAuxPoint1(point);
//   accessor.SetHorizDist1(12.5);
//
// InitDefaults writes the values of its own class. Of a hidden point's heights those are left out:
// accessor.DbHPntDbResultAccessorC::InitDefaults() writes them.
#pragma once

#include <surveyjob/generic_result.h>
#include <surveyjob/technical_point.h>

#pragma GCC visibility push(default)

namespace ODM {

/// The height of a hidden point, from up to two points. Of all kinds the low byte is kept.
class DbHPntDbResultAccessorC : public DbGenericResultAccessorC {
public:
  using DbGenericResultAccessorC::DbGenericResultAccessorC;
  ~DbHPntDbResultAccessorC() override;
  const char* GetAccessorName() const override;
  void InitDefaults() override;

  DbTechnicalPointRefC GetHgtPoint1() const;
  void SetHgtPoint1(const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetHgtPoint2() const;
  void SetHgtPoint2(const DbTechnicalPointRefC& point);
  HeightKindT GetHeightKind() const;
  void SetHeightKind(HeightKindT value);
  DistKindT GetVertDistKind1() const;
  void SetVertDistKind1(DistKindT value);
  double GetDiffHeight1() const;
  void SetDiffHeight1(double value);
  double GetVertSlopeDist1() const;
  void SetVertSlopeDist1(double value);
  double GetVertElevAngle1() const;
  void SetVertElevAngle1(double value);
  DistKindT GetVertDistKind2() const;
  void SetVertDistKind2(DistKindT value);
  double GetDiffHeight2() const;
  void SetDiffHeight2(double value);
  double GetVertSlopeDist2() const;
  void SetVertSlopeDist2(double value);
  double GetVertElevAngle2() const;
  void SetVertElevAngle2(double value);
  HeightOffsetKindT GetHeightOffsetKind() const;
  void SetHeightOffsetKind(HeightOffsetKindT value);
  double GetInstHeight1() const;
  void SetInstHeight1(double value);
  double GetTrgtHeight1() const;
  void SetTrgtHeight1(double value);
  double GetInstHeight2() const;
  void SetInstHeight2(double value);
  double GetTrgtHeight2() const;
  void SetTrgtHeight2(double value);
};

/// What the next two have in common: a bearing and a distance from one point.
class DbHPntBearingAndDistanceAccessorC : public DbHPntDbResultAccessorC {
public:
  using DbHPntDbResultAccessorC::DbHPntDbResultAccessorC;
  ~DbHPntBearingAndDistanceAccessorC() override;
  void InitDefaults() override;

  DbTechnicalPointRefC GetAuxPoint() const;
  void SetAuxPoint(const DbTechnicalPointRefC& point);
  double GetBearing() const;
  void SetBearing(double value);
  double GetHorizDist() const;
  void SetHorizDist(double value);
  BearingKindT GetBearingKind() const;
  void SetBearingKind(BearingKindT value);
  DbTechnicalPointRefC GetBrngPoint() const;
  void SetBrngPoint(const DbTechnicalPointRefC& point);
  DistKindT GetHorizDistKind() const;
  void SetHorizDistKind(DistKindT value);
  double GetSlopeDist() const;
  void SetSlopeDist(double value);
  double GetElevAngle() const;
  void SetElevAngle(double value);
};

class DbHPntBrngDistResultAccessorC : public DbHPntBearingAndDistanceAccessorC {
public:
  using DbHPntBearingAndDistanceAccessorC::DbHPntBearingAndDistanceAccessorC;
  ~DbHPntBrngDistResultAccessorC() override;
};

/// With the bearing from the hidden point back to the other one.
class DbHPntBckBrngDistResultAccessorC : public DbHPntBearingAndDistanceAccessorC {
public:
  using DbHPntBearingAndDistanceAccessorC::DbHPntBearingAndDistanceAccessorC;
  ~DbHPntBckBrngDistResultAccessorC() override;
  const char* GetAccessorName() const override;
};

/// From the distances to two points.
class DbHPntDblDistResultAccessorC : public DbHPntDbResultAccessorC {
public:
  using DbHPntDbResultAccessorC::DbHPntDbResultAccessorC;
  ~DbHPntDblDistResultAccessorC() override;
  void InitDefaults() override;

  DbTechnicalPointRefC GetAuxPoint1() const;
  void SetAuxPoint1(const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetAuxPoint2() const;
  void SetAuxPoint2(const DbTechnicalPointRefC& point);
  double GetHorizDist1() const;
  void SetHorizDist1(double value);
  DistKindT GetHorizDistKind1() const;
  void SetHorizDistKind1(DistKindT value);
  double GetSlopeDist1() const;
  void SetSlopeDist1(double value);
  double GetElevAngle1() const;
  void SetElevAngle1(double value);
  double GetHorizDist2() const;
  void SetHorizDist2(double value);
  DistKindT GetHorizDistKind2() const;
  void SetHorizDistKind2(DistKindT value);
  double GetSlopeDist2() const;
  void SetSlopeDist2(double value);
  double GetElevAngle2() const;
  void SetElevAngle2(double value);
  PosLineSideKindT GetLocation() const;
  void SetLocation(PosLineSideKindT value);
};

/// From the bearings at two points.
class DbHPntDblBrngResultAccessorC : public DbHPntDbResultAccessorC {
public:
  using DbHPntDbResultAccessorC::DbHPntDbResultAccessorC;
  ~DbHPntDblBrngResultAccessorC() override;
  void InitDefaults() override;

  DbTechnicalPointRefC GetAuxPoint1() const;
  void SetAuxPoint1(const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetAuxPoint2() const;
  void SetAuxPoint2(const DbTechnicalPointRefC& point);
  BearingKindT GetBearingKind1() const;
  void SetBearingKind1(BearingKindT value);
  DbTechnicalPointRefC GetBrngPoint1() const;
  void SetBrngPoint1(const DbTechnicalPointRefC& point);
  double GetBearing1() const;
  void SetBearing1(double value);
  BearingKindT GetBearingKind2() const;
  void SetBearingKind2(BearingKindT value);
  DbTechnicalPointRefC GetBrngPoint2() const;
  void SetBrngPoint2(const DbTechnicalPointRefC& point);
  double GetBearing2() const;
  void SetBearing2(double value);
};

/// From a chainage along the line between two points, and an offset from it.
class DbHPntCngeOffsetResultAccessorC : public DbHPntDbResultAccessorC {
public:
  using DbHPntDbResultAccessorC::DbHPntDbResultAccessorC;
  ~DbHPntCngeOffsetResultAccessorC() override;
  void InitDefaults() override;

  DbTechnicalPointRefC GetAuxPoint1() const;
  void SetAuxPoint1(const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetAuxPoint2() const;
  void SetAuxPoint2(const DbTechnicalPointRefC& point);
  double GetChainage() const;
  void SetChainage(double value);
  double GetOffset() const;
  void SetOffset(double value);
  PosLineSideKindT GetLocation() const;
  void SetLocation(PosLineSideKindT value);
  ChngFromKindT GetChainageFrom() const;
  void SetChainageFrom(ChngFromKindT value);
};

/// A set-up as a whole. Texts have at most 255 characters, ERR_Buffer_Too_Long; the buffers that
/// they are read into have 33, and a longer text is cut.
class DbSetupApplResultsAccessorC : public DbGenericResultAccessorC {
public:
  using SolutionT = std::uint32_t;
  using HeightWeightingMethodT = std::uint32_t;  // 1 unless set
  using TargetMeasModeT = std::uint32_t;         // 1 unless set
  using TargetUsageT = std::uint32_t;            // 1 unless set

  using DbGenericResultAccessorC::DbGenericResultAccessorC;
  ~DbSetupApplResultsAccessorC() override;
  const char* GetAccessorName() const override;
  void InitDefaults() override;

  void GetJobName(wchar_t* buffer) const;
  void SetJobName(const wchar_t* text);
  void GetLogfileName(wchar_t* buffer) const;
  void SetLogfileName(const wchar_t* text);
  void GetOperator(wchar_t* buffer) const;
  void SetOperator(const wchar_t* text);
  void GetSolutionType(wchar_t* buffer) const;
  void SetSolutionType(const wchar_t* text);
  SolutionT GetSolutionTypeEnum() const;
  void SetSolutionTypeEnum(SolutionT value);
  double GetEnteredAzimuth() const;
  void SetEnteredAzimuth(double value);
  double GetStdDevEast() const;
  void SetStdDevEast(double value);
  double GetStdDevNorth() const;
  void SetStdDevNorth(double value);
  double GetStdDevHeight() const;
  void SetStdDevHeight(double value);
  double GetStdDevHzOrient() const;
  void SetStdDevHzOrient(double value);
  double GetCalculatedScale() const;
  void SetCalculatedScale(double value);
  short GetPointCount() const;
  void SetPointCount(short value);
  double GetDeltaOrientationCorrection() const;
  void SetDeltaOrientationCorrection(double value);
  short GetResultInfo() const;
  void SetResultInfo(short value);
  HeightWeightingMethodT GetHeightWeightingKind() const;
  void SetHeightWeightingKind(const HeightWeightingMethodT& value);
  TargetMeasModeT GetTargetMeasMode() const;
  void SetTargetMeasMode(const TargetMeasModeT& value);

  /// Ten targets and ten control points, counted from 1. With another index nothing is set; read
  /// are null references and the usage 3.
  DbTechnicalPointRefC GetTargetPntN(unsigned short index) const;
  void SetTargetPntN(unsigned short index, const DbTechnicalPointRefC& point);
  DbTechnicalPointRefC GetCtrlPntN(unsigned short index) const;
  void SetCtrlPntN(unsigned short index, const DbTechnicalPointRefC& point);
  TargetUsageT GetTargetNUsage(unsigned short index) const;
  void SetTargetNUsage(unsigned short index, TargetUsageT usage);

  DbTechnicalPointRefC GetTargetPnt01() const { return GetTargetPntN(1); }
  void SetTargetPnt01(const DbTechnicalPointRefC& point) { SetTargetPntN(1, point); }
  DbTechnicalPointRefC GetTargetPnt02() const { return GetTargetPntN(2); }
  void SetTargetPnt02(const DbTechnicalPointRefC& point) { SetTargetPntN(2, point); }
  DbTechnicalPointRefC GetTargetPnt03() const { return GetTargetPntN(3); }
  void SetTargetPnt03(const DbTechnicalPointRefC& point) { SetTargetPntN(3, point); }
  DbTechnicalPointRefC GetTargetPnt04() const { return GetTargetPntN(4); }
  void SetTargetPnt04(const DbTechnicalPointRefC& point) { SetTargetPntN(4, point); }
  DbTechnicalPointRefC GetTargetPnt05() const { return GetTargetPntN(5); }
  void SetTargetPnt05(const DbTechnicalPointRefC& point) { SetTargetPntN(5, point); }
  DbTechnicalPointRefC GetTargetPnt06() const { return GetTargetPntN(6); }
  void SetTargetPnt06(const DbTechnicalPointRefC& point) { SetTargetPntN(6, point); }
  DbTechnicalPointRefC GetTargetPnt07() const { return GetTargetPntN(7); }
  void SetTargetPnt07(const DbTechnicalPointRefC& point) { SetTargetPntN(7, point); }
  DbTechnicalPointRefC GetTargetPnt08() const { return GetTargetPntN(8); }
  void SetTargetPnt08(const DbTechnicalPointRefC& point) { SetTargetPntN(8, point); }
  DbTechnicalPointRefC GetTargetPnt09() const { return GetTargetPntN(9); }
  void SetTargetPnt09(const DbTechnicalPointRefC& point) { SetTargetPntN(9, point); }
  DbTechnicalPointRefC GetTargetPnt10() const { return GetTargetPntN(10); }
  void SetTargetPnt10(const DbTechnicalPointRefC& point) { SetTargetPntN(10, point); }
  DbTechnicalPointRefC GetCtrlPnt01() const { return GetCtrlPntN(1); }
  void SetCtrlPnt01(const DbTechnicalPointRefC& point) { SetCtrlPntN(1, point); }
  DbTechnicalPointRefC GetCtrlPnt02() const { return GetCtrlPntN(2); }
  void SetCtrlPnt02(const DbTechnicalPointRefC& point) { SetCtrlPntN(2, point); }
  DbTechnicalPointRefC GetCtrlPnt03() const { return GetCtrlPntN(3); }
  void SetCtrlPnt03(const DbTechnicalPointRefC& point) { SetCtrlPntN(3, point); }
  DbTechnicalPointRefC GetCtrlPnt04() const { return GetCtrlPntN(4); }
  void SetCtrlPnt04(const DbTechnicalPointRefC& point) { SetCtrlPntN(4, point); }
  DbTechnicalPointRefC GetCtrlPnt05() const { return GetCtrlPntN(5); }
  void SetCtrlPnt05(const DbTechnicalPointRefC& point) { SetCtrlPntN(5, point); }
  DbTechnicalPointRefC GetCtrlPnt06() const { return GetCtrlPntN(6); }
  void SetCtrlPnt06(const DbTechnicalPointRefC& point) { SetCtrlPntN(6, point); }
  DbTechnicalPointRefC GetCtrlPnt07() const { return GetCtrlPntN(7); }
  void SetCtrlPnt07(const DbTechnicalPointRefC& point) { SetCtrlPntN(7, point); }
  DbTechnicalPointRefC GetCtrlPnt08() const { return GetCtrlPntN(8); }
  void SetCtrlPnt08(const DbTechnicalPointRefC& point) { SetCtrlPntN(8, point); }
  DbTechnicalPointRefC GetCtrlPnt09() const { return GetCtrlPntN(9); }
  void SetCtrlPnt09(const DbTechnicalPointRefC& point) { SetCtrlPntN(9, point); }
  DbTechnicalPointRefC GetCtrlPnt10() const { return GetCtrlPntN(10); }
  void SetCtrlPnt10(const DbTechnicalPointRefC& point) { SetCtrlPntN(10, point); }
  TargetUsageT GetTargetUsagePnt01() const { return GetTargetNUsage(1); }
  void SetTargetUsagePnt01(TargetUsageT usage) { SetTargetNUsage(1, usage); }
  TargetUsageT GetTargetUsagePnt02() const { return GetTargetNUsage(2); }
  void SetTargetUsagePnt02(TargetUsageT usage) { SetTargetNUsage(2, usage); }
  TargetUsageT GetTargetUsagePnt03() const { return GetTargetNUsage(3); }
  void SetTargetUsagePnt03(TargetUsageT usage) { SetTargetNUsage(3, usage); }
  TargetUsageT GetTargetUsagePnt04() const { return GetTargetNUsage(4); }
  void SetTargetUsagePnt04(TargetUsageT usage) { SetTargetNUsage(4, usage); }
  TargetUsageT GetTargetUsagePnt05() const { return GetTargetNUsage(5); }
  void SetTargetUsagePnt05(TargetUsageT usage) { SetTargetNUsage(5, usage); }
  TargetUsageT GetTargetUsagePnt06() const { return GetTargetNUsage(6); }
  void SetTargetUsagePnt06(TargetUsageT usage) { SetTargetNUsage(6, usage); }
  TargetUsageT GetTargetUsagePnt07() const { return GetTargetNUsage(7); }
  void SetTargetUsagePnt07(TargetUsageT usage) { SetTargetNUsage(7, usage); }
  TargetUsageT GetTargetUsagePnt08() const { return GetTargetNUsage(8); }
  void SetTargetUsagePnt08(TargetUsageT usage) { SetTargetNUsage(8, usage); }
  TargetUsageT GetTargetUsagePnt09() const { return GetTargetNUsage(9); }
  void SetTargetUsagePnt09(TargetUsageT usage) { SetTargetNUsage(9, usage); }
  TargetUsageT GetTargetUsagePnt10() const { return GetTargetNUsage(10); }
  void SetTargetUsagePnt10(TargetUsageT usage) { SetTargetNUsage(10, usage); }
};

/// What a set-up tells about one of its targets. There are no defaults to write. Texts as above.
class DbSetupPointResultAccessorC : public DbGenericResultAccessorC {
public:
  using TargetUsageT = std::uint32_t;  // 3 unless set

  using DbGenericResultAccessorC::DbGenericResultAccessorC;
  ~DbSetupPointResultAccessorC() override;
  const char* GetAccessorName() const override;

  double GetDeltaAzimuth() const;
  void SetDeltaAzimuth(double value);
  double GetDeltaHorizDist() const;
  void SetDeltaHorizDist(double value);
  double GetDeltaSlopeDist() const;
  void SetDeltaSlopeDist(double value);
  double GetDeltaEast() const;
  void SetDeltaEast(double value);
  double GetDeltaNorth() const;
  void SetDeltaNorth(double value);
  double GetDeltaHeight() const;
  void SetDeltaHeight(double value);
  void GetUseFlag(wchar_t* buffer) const;
  void SetUseFlag(const wchar_t* text);
  TargetUsageT GetUseFlagDef() const;
  void SetUseFlagDef(TargetUsageT value);
  void GetErrorFlag(wchar_t* buffer) const;
  void SetErrorFlag(const wchar_t* text);
  DbTechnicalPointRefC GetTargetSourceRef() const;
  void SetTargetSourceRef(const DbTechnicalPointRefC& point);
};

}  // namespace ODM

#pragma GCC visibility pop
