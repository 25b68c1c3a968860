// The records that cross the procedural interface.
//
// Texts are UTF-8 and end with a 0 byte. Times are Modified Julian Dates: days since 1858-11-17
// 00:00 local time, the fraction being the time of day. The first field of a record is its primary
// key, and a number that names another record is that one's, 0 for none.
//
// A variable-length part is a size and a pointer. Who writes a record keeps the memory; who reads
// one receives memory of the C run time and gives it back with KV7_FreeBlobMemory.
#pragma once

#include <surveyjob/converter.h>
#include <surveyjob/geometry.h>

#include <cstdint>

#pragma GCC visibility push(default)

// ---- What several records hold
//
// What the ordinates X, Y and Z of a position mean, its kinds say:
//
//   CSysK  1 cartesian   2 latitude and longitude in radians   3 grid: northing, easting
//          4 height only   0 unset
//   DatmK  0 WGS 84   1, 2 the job's own
//   HghtK  0 there is no height   1 above the ellipsoid   2 above the sea
//
// The map, on which KV7_KEYTYPE::Spatial searches, has grid positions of the job's own datums and
// geographic ones of WGS 84. All others are stored, but not found there.

struct KV7_CORNER {
  double X{}, Y{}, Z{};
  float undulation{};
  std::uint8_t undulationDatum{};
};

// Where fields stand, programs and the library have to agree on.
static_assert(alignof(KV7_CORNER) == alignof(double),
              "fields are packed: by -fpack-struct, or a #pragma pack before this header");

struct KV7_RECTANGLE {
  std::uint8_t DatmK{}, CSysK{}, HghtK{};
  KV7_CORNER first, second;  // in a filter the smallest and the largest ordinates
};

/// The quality of a position.
struct KV7_QUALITY {
  std::uint8_t
      flags{};    // known variances: 1 of the first ordinate, 2 of the second, 4 of the height
  float scale{};  // factor of the standard deviations
  float cofactors[6]{};  // q11, q12, q13, q22, q23, q33
};

struct KV7_DISPLAYATTRIBUTES {
  std::uint32_t first{};
  std::uint16_t middle[6]{};
  std::uint32_t last{};
};

// ---- Projects and sessions

struct KV7_PROJECT {
  std::uint16_t projectNumber{};
  std::uint16_t statusFlags{};
  std::uint16_t kind{};
  std::uint16_t subKind{};
  char jobName[97]{};
  char description[193]{};
  char creator[97]{};
  char fieldParty[97]{};
  char client[97]{};
  char street[97]{};
  char mapReference[97]{};
  std::uint16_t transformationSet{};
  float timeZone{};
  std::int8_t leapSeconds{};
  std::uint8_t averagingMode{};
  std::uint8_t datumForAveraging{};
  float avgLimitPos{}, avgLimitHgt{};
  float absDiffLimits[6]{};  // easting, northing, height, cartesian X, Y, Z
  double interseptionCircle{};
  std::uint32_t codeDescriptorSorting{};
  char codelistName[97]{};
  double creationTime{};
  char name[68]{};  // of the project's files, at most 64 characters
  std::uint32_t codelistManagerTemplateId{};
  std::uint32_t reserved{};
  KV7_RECTANGLE initialRectangleWGS84, initialRectangleLocal, initialRectangleLocal2;
  std::uint16_t semanticFailure{}, versionFailure{};  // why KV7_Open refuses the project
  /// The library's own book-keeping.
  double lastModificationTime{};
  std::uint8_t fileStates[50]{};
  std::uint32_t quadTreeHeaders[5]{};
};

struct KV7_SESSIONINFO {
  std::uint16_t number{};
  double value1{};
  float value2{};
  char name[97]{};  // unique
  char text1[97]{};
  char text2[97]{};
};

// ---- Points

/// The identity of a point.
struct KV7_PNTINFO {
  std::uint32_t APntNum{};
  char PointID[54]{};      // 1 to 48 bytes
  std::uint16_t InfFlg{};  // 1 deleted, 0x4000 holds an identity, 0x8000 holds a coordinate
};

/// One coordinate of a point.
struct KV7_COORD {
  std::uint32_t PntNum{};
  std::uint32_t APntNum{};  // the point that it belongs to
  std::uint32_t ApNum{};
  std::uint16_t session{};
  std::uint32_t MdbRecNum{};
  char mdbLink[4]{};       // without a 0 byte when all four are used
  std::uint32_t status{};  // 1 deleted, 0x80000000 never the main coordinate
  std::uint8_t flags{};    // 2: the undulation is valid
  /// The lowest class of a point, 15 to 50, is that of its main coordinate. 35: measured, and
  /// several of them may be compared (KV7_PNTFILTER::fullMainChoice); 50: not on the map.
  std::uint8_t coordinateClass{};
  std::uint8_t attribute2{};
  std::uint16_t averagingStatus{};  // stored: the low byte
  std::uint8_t attribute4{}, attribute5{};
  std::uint8_t instrumentGroup{};
  std::uint8_t DatmK{}, CSysK{}, HghtK{};
  std::uint16_t transformationSet{};
  double Time{};
  double X{}, Y{}, Z{};
  float undulation{};
  std::uint8_t undulationDatum{};
  std::uint8_t spareKind{};
  double spareValue1{}, spareValue2{}, spareValue3{};
  KV7_QUALITY quality{};
  std::uint32_t mainFlags{};  // not stored; 1: KV7_GetMain found several candidates
  std::uint16_t blobSize{};
  void* blob{};
};

/// A whole point record. Without 0x8000 in `info.InfFlg` it has no coordinate.
struct KV7_PNTCOORD {
  KV7_PNTINFO info;
  KV7_COORD coord;
};

struct KV7_PNT_RESULTS {
  std::uint32_t PRNum{};
  std::uint32_t ApNum{};
  std::uint32_t TPNum{};
  std::uint32_t SqN{};
  std::uint16_t PRFlg{};
  double Time{};
  char Role[17]{};
  std::uint16_t blobSize{};
  void* blob{};
};

struct KV7_VECTOR {
  std::uint32_t VecNum{};
  char VectorID[49]{};
  std::uint8_t hasHorizontalDistance{};
  double time{};
  std::uint32_t basePoint{};
  std::uint8_t slopeDefinition{};
  std::uint32_t endPoint{};
  std::uint8_t HDistMode{};
  double dHorizDist{};
  std::uint8_t bearingKind{};
  double bearing{};
  std::uint8_t bearingFlag{};
  float bearingValue4{};
  double slopeAngle{};
  float slopePercentage{};
  float horizontalComponent{}, verticalComponent{};
  double heightDifference{};
};

// ---- Applications and attachments

struct KV7_APPLICATION {
  std::uint32_t AplNum{};
  std::uint32_t Inf{};  // instrument info
  std::uint32_t Set{};  // instrument set-up
  char ApplID[97]{};
  std::uint32_t version{};
  std::uint8_t DomK{};
  std::uint32_t Type{};
  std::uint32_t InfFlg{};
  std::uint32_t LObjStat{};
  double CTime{}, MTime{};
  std::uint16_t settingsSize{};
  void* settings{};
  std::uint16_t resultSize{};
  void* result{};
};

struct KV7_ATTACHMENT {
  std::uint32_t RecNum{};
  char attachedFile[241]{};
  char Identifier[49]{};
  std::uint8_t Kind{};
  std::uint16_t blobSize{};
  void* blob{};
};

// ---- Codes

struct KV7_CODEGROUP {
  std::uint32_t CGrpNum{};
  char CGrpName[97]{};
  std::uint8_t CGrpFlag{};
};

struct KV7_CODE_DESCRIPTOR {
  std::uint32_t CDeNum{};
  std::uint32_t CDeGrpNum{};
  std::uint32_t CDeSCut{};  // unique; 0x7FFFFFFF for none
  double CDeModT{};
  double CDeUsageT{};
  std::uint8_t CDeIntUse{};  // one decimal digit
  std::uint16_t status{};
  char CDeID[49]{};
  char CDeDescr[97]{};
  KV7_DISPLAYATTRIBUTES displayAttributes;
};

struct KV7_ATTRIB_DESCRIPTOR {
  std::uint32_t ADeNum{};
  std::uint32_t CDeNum{};
  char ADeName[97]{};
  std::uint16_t Flags{};
  std::uint16_t blobSize{};
  void* blob{};
};

struct KV7_FREECODE {
  std::uint32_t FCNum{};
  std::uint32_t AplNum{};
  double Time{};
};

struct KV7_CODE_INSTANCE {
  std::uint32_t CInstNum{};
  std::uint8_t CInstOType{};  // 1 point, 2 free code, 3 feature
  std::uint8_t CInstFlag{};
  std::uint32_t CInstONum{};
  std::uint32_t CInstDescrNum{};
  double CIEditTime{};
};

struct KV7_ATTRIB_INSTANCE {
  std::uint32_t AInNum{};
  std::uint32_t CInNum{};
  std::uint32_t ADeNum{};
  std::uint16_t blobSize{};
  void* blob{};
};

// ---- Instruments and measurements

struct KV7_ZNT_MEASUREMENT {
  std::uint32_t MeasrN{};
  std::uint32_t ApplN{};
  std::uint32_t InsSN{};
  std::uint32_t CorrN{};
  std::uint32_t CaliN{};
  std::uint32_t ReTPN{};
  std::uint32_t State{};
  double Time{};
  double horizontalAngle{};
  double verticalAngle{};
  std::uint8_t face{};
  double slopeDistance{};
  std::uint8_t slopeDistanceSource{};
  double horizontalDistance{};
  std::uint8_t horizontalDistanceSource{};
  double heightDifference{};
  float reflectorHeight{};
  std::uint8_t reflectorHeightSource{};
  float reflectorConstant{};
  double offsetUp{}, offsetRight{}, offsetLength{};
  std::uint8_t offsetSource{};
  double inclinationLength{}, inclinationCross{};
  float absoluteDistanceAccuracy{}, relativeDistanceAccuracy{};
  float targetPositionAccuracy{}, targetHeightAccuracy{};
  std::uint8_t reflectorKind{};
  char reflectorName[49]{};
  std::uint8_t MPuMo{};
  std::uint8_t edmKind{}, edmMode{}, lkrMode{};
  std::uint16_t spareNumber{};
  float spareValue{};
  std::uint16_t blobSize{};
  void* blob{};
};

struct KV7_ZNT_CORRECTION {
  std::uint32_t SetNum{};
  std::uint16_t flags{};
  double CreaTime{};
  double modificationTime{};
  double RefRadius{};
  double centralMeridianOffset{}, centralMeridianScale{};
  double DryTemp{};
  double wetTemperature{};
  double pressure{};
  double refractionCoefficient{};
  float AtmosPPM{};
  float projectionPPM{}, heightReductionPPM{}, individualPPM{};
};

struct KV7_ZNT_CALIBRATION {
  std::uint32_t CalNum{};
  std::uint32_t InfNum{};
  double CreaTime{};
  double compensatorLongitudinalIndexError{};
  double compensatorTransversalIndexError{};
  double VtIdxErr{};
  double hzCollimationError{};
  double TiltAxErr{};
  double horizontalLKRError{};
  double verticalLKRError{};
};

struct KV7_INSTRUMENT_INFO {
  std::uint32_t InfNum{};
  std::uint32_t status{};
  std::uint8_t InsGr{};
  char InstId[49]{};
  char InstTy[17]{};
  char family[17]{};
  char serialNumber[17]{};
  std::uint32_t firmwareVersion{};
  char edmSerialNumber[17]{};
  float AngAccu{};
  std::uint32_t edmFirmwareVersion{}, lkrFirmwareVersion{}, targetSearchFirmwareVersion{};
};

struct KV7_INSTRUMENT_SETUP {
  std::uint32_t SetNum{};
  std::uint32_t InfNum{};
  std::uint32_t TPnNum{};  // the station
  std::uint32_t sourceStation{};
  std::uint32_t backSidePoint{};
  std::uint8_t method{};
  std::uint8_t ISSt{};
  double CreaTime{};
  double modificationTime{};
  double OrientCor{};
  std::uint8_t OrCoS{};
  double deltaAzimuthCorrection{};
  std::uint8_t deltaAzimuthSource{};
  double deltaAngleRightCorrection{};
  double orientationDeviation{};
  float instrumentHeight{};
  std::uint8_t instrumentHeightSource{};
  float positionAccuracy{}, heightAccuracy{};
};

struct KV7_GPS_REFERENCESTATION {
  std::uint32_t key{};
  std::uint32_t point{};
  std::uint16_t status{};
  std::uint8_t positionType{};
  std::uint16_t referenceId{};
  std::uint8_t DatmK{}, CSysK{}, HghtK{};
  double X{}, Y{}, Z{};
  std::uint8_t measuringPoint{};
  float antennaHeight{};
  float antennaOffset{};
  char antennaName[91]{};
  std::uint8_t antennaMeasurementType{};
  std::uint8_t antennaType{};
};

// ---- Coordinate systems

struct KV7_REFELLIPS {
  std::uint32_t key{};
  double modificationTime{};
  std::uint8_t status{};
  char name[97]{};
  double semiMajorAxis{};
  double flattening{};
};

using KV7_TMP = CVT::TransverseMercatorPrjT;
using KV7_UTM = CVT::UtmPrjT;
using KV7_LAMBERT_ONE = CVT::LambertPrjT;
using KV7_CUST = CVT::CustomizedPrjT;
using KV7_OBLIQUEMERCATOR = CVT::ObliqueMercatorPrjT;
using KV7_CASSINISOLDNER = CVT::CassiniSoldnerPrjT;
using KV7_MERCATOR = CVT::MercatorPrjT;
using KV7_LAMBERT_TWO = CVT::Lambert2PrjT;
using KV7_POLARSTEREOGRAPHIC = CVT::PolarStereographicPrjT;
using KV7_RSO = CVT::RectifiedSkewedOrthoPrjT;
using KV7_DOUBLESTEREOGRAPHIC = CVT::DoubleStereographicPrjT;
using KV7_TMP_XX = CVT::TransverseMercatorXXPrjT;

/// The parameters of a projection; the record's kind says which member counts.
union KV7_MAPPRJ_PARAMS {
  KV7_TMP_XX tmpXX;  // kind 12; the largest, so that an empty block is all 0
  KV7_TMP tmp;       // 1
  KV7_UTM utm;       // 2
  KV7_LAMBERT_ONE lambertOne;
  KV7_CUST cust;
  KV7_OBLIQUEMERCATOR obliqueMercator;
  KV7_CASSINISOLDNER cassiniSoldner;
  KV7_MERCATOR mercator;
  KV7_LAMBERT_TWO lambertTwo;
  KV7_POLARSTEREOGRAPHIC polarStereographic;
  KV7_RSO rso;
  KV7_DOUBLESTEREOGRAPHIC doubleStereographic;  // 11
};

struct KV7_MAPPRJ {
  std::uint32_t key{};
  double modificationTime{};
  std::uint8_t ePrjType{};  // 0 to 12
  std::uint8_t status{};
  char name[97]{};
  KV7_MAPPRJ_PARAMS params{};
};

/// The parameters of a transformation; the record's kind says which member counts.
union KV7_TRANSFORM_PARAMS {
  CVT::AffineCol3dTrfT affineCol3d;  // kind 6; the largest, so that an empty block is all 0
  CVT::Helmert3dTrfT helmert3d;      // 1
  CVT::Helmert2dTrfT helmert2d;
  CVT::Affine2dTrfT affine2d;
  CVT::Approx1dTrfT approx1d;
  CVT::Hybrid3dTrfT hybrid3d;  // 5
};

struct KV7_TRANSFORM {
  std::uint32_t key{};
  double modificationTime{};
  std::uint8_t kind{};  // 0 to 6
  std::uint8_t status{};
  char name[97]{};
  KV7_TRANSFORM_PARAMS params{};
};

struct KV7_TRFSET {
  std::uint32_t key{};
  char name[97]{};
  double modificationTime{};
  std::uint8_t kind{};
  std::uint8_t status{};
  std::uint8_t targetDatum{};
  std::uint32_t ellipsoid{};
  std::uint32_t mapProjection{};
  std::uint32_t datumTransformation{};
  std::uint32_t projectedTransformation{};
  std::uint32_t localTransformation{};
  std::uint8_t residualDistribution{};
  std::uint32_t geoidModel{};
  std::uint32_t localGridModel{};
};

struct KV7_GEOIDMODEL {
  std::uint32_t key{};
  double modificationTime{};
  std::uint8_t DatmK{}, CSysK{};
  std::uint8_t kind{};
  char name[97]{};
  char fileName[241]{};
};

/// A country-specific model: a local grid.
struct KV7_LOCG {
  std::uint32_t key{};
  double modificationTime{};
  char name[97]{};
  char fileName[241]{};
  char originalFileName[241]{};
  std::uint8_t modelKind{};
};

struct KV7_CONTROLPOINT {
  char PointID[49]{};
  std::uint8_t DatmK{}, CSysK{}, HghtK{};
  std::uint8_t coordinateClass{};
  double X{}, Y{}, Z{};
  float undulation{};
  std::uint8_t undulationDatum{};
  KV7_QUALITY quality{};
};

/// A pair of corresponding points of a transformation.
struct KV7_TRF_CONTROL {
  std::uint32_t RecID{};
  std::uint32_t ulTrfNum{};
  std::uint8_t Flags{};
  KV7_CONTROLPOINT source, dest;
  double ResidX{}, ResidY{}, ResidZ{};
};

// ---- Roads

struct KV7_ROAD_STATIONING {
  std::uint32_t RStatNr{};
  std::uint32_t CLineNr{};
  std::uint32_t PLineNr{};
  std::uint32_t SegNr{};
  std::uint16_t Scope{};
  std::int32_t Station{};
  std::int32_t stationTo{};
};

struct KV7_ROAD_STATION_EQUATION {
  std::uint32_t RStatNr{};
  std::uint32_t CLineNr{};
  std::uint16_t Scope{};
  std::int32_t StatBac{};
  std::int32_t StatAhe{};
};

struct KV7_ROAD_SUPERELEVATION {
  std::uint32_t RStatNr{};
  std::uint32_t Feature{};
  double Station{};
  double SuperElev{};
  double shiftRight{};
  double shiftHeight{};
};

struct KV7_ROAD_PATHSTATION {
  std::uint32_t RStatNr{};
  std::uint32_t Feature{};
  std::uint32_t PathIndex{};
  double StartStation{};
  double EndStation{};
};

// ---- Features

struct KV7_FEATURERELATION {
  std::uint32_t FeatNr{};  // of the relation
  std::uint32_t PareNr{};
  std::uint32_t ChldNr{};
  std::uint32_t ChldSq{};
  std::uint32_t Roles{};
  std::uint16_t blobSize{};
  void* blob{};
};

struct KV7_FEATURE_RESULTS {
  std::uint32_t FeReNr{};
  std::uint32_t ApplNr{};
  std::uint32_t FeatNr{};
  std::uint32_t Sequence{};
  std::uint16_t Flag{};
  double Time{};
  char Role[17]{};
  std::uint16_t blobSize{};
  void* blob{};
};

/// The plain part of a feature.
struct KV7_FEATUREDATA {
  std::uint32_t key{};
  char FeatId[49]{};
  std::uint32_t status{};  // 4: the geometry is locked to survey points
  std::uint32_t ApplN{};
  double creationTime{};
  double modificationTime{};
  std::uint8_t FeaTy{};
  std::uint8_t storedPointKind{};
  KV7_DISPLAYATTRIBUTES displayAttributes;
  std::uint32_t geometryType{};  // GMP::GeometryBaseC::TypeT
  std::uint16_t blobSize{};      // the generic result
  void* blob{};
};

/// The geometry of a feature: live, as a stream, or both; a live one counts. Copies share it.
class FeatureDataC {
public:
  FeatureDataC();
  FeatureDataC(const FeatureDataC& other);
  FeatureDataC& operator=(const FeatureDataC& other);
  ~FeatureDataC();

  char directory[171]{};  // of the feature's database
  char projectName[65]{};
  std::uint16_t streamSize{};
  void* stream{};
  GMP::RefCountPtrC<GMP::DataFileC> dataFile;
  GMP::RefCountPtrC<GMP::GeometryBaseC> geometry;
  GMP::RefCountPtrC<GMP::SegmentsPartManagerKV7C> segments;           // set while the segments live
  GMP::RefCountPtrC<GMP::SegmentsPartManagerKV7C> verticalAlignment;  // in the data file

  static GMP::RefCountPtrC<GMP::SpatialReferenceC> m_spGC;

  /// The handle of the open job that the feature came from; false, and -1, when there is none.
  bool GetDatabaseID(short& handle) const;

  // ---- Geometries locked to survey points: the id of a vertex is the number of its point.
  //
  // Results are those of the geometry library. A failure changes nothing, and neither does an
  // update of a geometry whose points cannot be converted into its coordinate system.

  /// Where a point is now. Failed: it is gone.
  GMP::ResultT GetSurveyPoint(short handle, std::uint32_t key, GMP::Point3DC& point) const;
  GMP::ResultT UpdateLockedGeometry(short handle,
                                    GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry) const;
  GMP::ResultT UpdateMultipoint(short handle, GMP::MultipointC& points) const;
  GMP::ResultT UpdateLockedPolyline(short handle, GMP::RefCountPtrC<GMP::Polyline2DC>& line) const;
  GMP::ResultT UpdateLockedArea(short handle, GMP::RefCountPtrC<GMP::Area2DC>& area) const;
  GMP::ResultT UpdateLockedRing(short handle, GMP::RefCountPtrC<GMP::RingC>& ring) const;
  /// Frees one curve of a path from points that are gone, with the coordinates that it has.
  GMP::ResultT Handle3PtCurves(short handle, GMP::PathC* path, std::uint32_t index) const;
  GMP::ResultT HandleMultiPointCurves(short handle, GMP::PathC* path, std::uint32_t index) const;

  // ---- Coordinate-system records as the converter has them. False: there is none, or it is of an
  // unknown kind.

  static bool MapKV7Ellipsoid2VYX(const KV7_REFELLIPS& record, CVT::EllipsoidC& ellipsoid);
  static bool MapKV7MapProjection2VYX(const KV7_MAPPRJ& record, CVT::ProjectionC& projection);
  static bool MapKV7GeoidModel2VYX(const KV7_GEOIDMODEL& record, CVT::GeoidModelC& model);
  static bool MapKV7LOCG2VYX(const KV7_LOCG& record, CVT::LOCGModelC& model);

  /// The parameters of each projection.
  static void mapTransverseMercatorParamFromStruct(const KV7_TMP& from,
                                                   CVT::TransverseMercatorPrjParamC* to);
  static void mapTransverseMercatorXXParamFromStruct(const KV7_TMP_XX& from,
                                                     CVT::TransverseMercatorXXPrjParamC* to);
  static void mapUtmParamFromStruct(const KV7_UTM& from, CVT::UtmPrjParamC* to);
  static void mapLambertParamFromStruct(const KV7_LAMBERT_ONE& from, CVT::LambertPrjParamC* to);
  static void mapCustomizedParamFromStruct(const KV7_CUST& from, CVT::CustomizedPrjParamC* to);
  static void mapObliqueMercatorParamFromStruct(const KV7_OBLIQUEMERCATOR& from,
                                                CVT::ObliqueMercatorPrjParamC* to);
  static void mapCassiniSoldnerParamFromStruct(const KV7_CASSINISOLDNER& from,
                                               CVT::CassiniSoldnerPrjParamC* to);
  static void mapMercatorParamFromStruct(const KV7_MERCATOR& from, CVT::MercatorPrjParamC* to);
  static void mapLambert2ParamFromStruct(const KV7_LAMBERT_TWO& from, CVT::Lambert2PrjParamC* to);
  static void mapPolarStereographicParamFromStruct(const KV7_POLARSTEREOGRAPHIC& from,
                                                   CVT::PolarStereographicPrjParamC* to);
  static void mapRectifiedSkewedOrthoParamFromStruct(const KV7_RSO& from,
                                                     CVT::RectifiedSkewedOrthoPrjParamC* to);
  static void mapDoubleStereographicParamFromStruct(const KV7_DOUBLESTEREOGRAPHIC& from,
                                                    CVT::DoubleStereographicPrjParamC* to);
};

/// A feature. Its destructor leaves the plain part's memory to KV7_FreeBlobMemory.
struct KV7_FEATURE : KV7_FEATUREDATA {
  KV7_FEATURE();
  KV7_FEATURE(const KV7_FEATURE& other);
  KV7_FEATURE& operator=(const KV7_FEATURE& other);
  KV7_FEATURE& operator=(const KV7_FEATUREDATA& other);  // the geometry stays
  ~KV7_FEATURE();

  /// Shares what a RefCountPtrC of the caller holds; null takes it away, after which GetGeometry
  /// reads what is stored if it has not done so before. KV7_NOT_OFFERED, KV7_INVALID_DATA: features
  /// have none of this type.
  short SetGeometry(const GMP::GeometryBaseC* geometry);
  /// The geometry in the coordinate systems of its job and, when it is locked to survey points,
  /// where these are now. KV7_NO_MORE_RECORDS: the feature has none.
  short GetGeometry(GMP::RefCountPtrC<GMP::GeometryBaseC>& geometry);
  GMP::GeometryBaseC::TypeT GetGeometryType() const;
  std::int32_t GetClosestGeometryPart() const;
  FeatureDataC* GetData() const { return data_; }

private:
  FeatureDataC* data_;  // null only when memory had run out
};

#pragma GCC visibility pop
