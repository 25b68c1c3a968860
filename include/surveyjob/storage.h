// The procedural interface: free functions over plain records, with status codes.
//
// One thread of a process at a time may call these functions, and none while others use objects,
// whatever jobs they work on. None may be in a call when the program ends, which closes all jobs.
// Several processes may call them at once, each for jobs of its own.
#pragma once

#include <surveyjob/records.h>

#include <cstdint>
#include <ctime>

#pragma GCC visibility push(default)

namespace ODM {
class PositionC;
}
namespace SDI {
class GPSMeasDataImplC;
}

// ---- Status codes and selectors

/// What the functions return as a short. Negative codes are the record engine's own; -33 says that
/// a file can only be read.
enum KV7_STATUS : short {
  KV7_OK = 0,
  KV7_NOT_OFFERED = 5,           // not for this class or kind
  KV7_CANNOT_WRITE_FILE = 3328,  // a file cannot be created or written
  KV7_NO_DATABASE = 3329,        // the handle names no open database
  KV7_ALREADY_OPEN = 3330,       // the project is open, here or in another process
  KV7_NO_FILE = 3331,            // a database file does not exist
  KV7_PROJECT_EXISTS = 3332,
  KV7_INVALID_DATA = 3334,   // a record breaks its rules, or one that was found is damaged
  KV7_REFUSED_IMAGE = 3335,  // a text or a compound key is too long for the file
  KV7_BAD_INDEX = 3336,      // never returned: an index that the class does not have is empty
  KV7_BAD_KEY_TYPE = 3337,
  KV7_BAD_INIT_MODE = 3338,
  KV7_BAD_SECURITY_LEVEL = 3339,
  KV7_DUPLICATE_KEY = 3340,  // a primary key or unique key that already exists
  KV7_BAD_DIRECTORY = 3343,  // the work directory cannot be used
  KV7_RECORD_LOCKED = 3344,  // by another process
  KV7_NO_MORE_RECORDS = 3346,
  KV7_NOT_FOUND = 3347,
  KV7_DISK_FULL = 3348,
  KV7_CANNOT_CLOSE = 3349,
  KV7_REFERENCE_VIOLATED = 3350,  // a record names one that is missing, or is still named
  KV7_NULL_ARGUMENT = 3351,
  KV7_FORMAT_VERSION = 3352,       // the file's stored format differs from the library's
  KV7_OUT_OF_RANGE = 3353,         // a class id, database kind, sequence or other selector
  KV7_NO_MEMORY = 3354,            // or no file handle, or the table of open projects is full
  KV7_NOT_INITIALISED = 3356,      // the library; also what KV7Compact can't open
  KV7_NO_QUALITY = 3362,           // the stored variances do not give the quality asked for
  KV7_CONTROL_FILE_DENIED = 3363,  // write-protected, locked or access denied
  KV7_CONTROL_FILE_PATH = 3364,    // path, drive or device not found
  KV7_ABORTED = 3365,              // a read that its caller ended; the library never returns it
  KV7_NO_MORE_KEYS = 3367,
  KV7_SCAN_ALLOWANCE_USED = 3368,   // a record is delivered all the same
  KV7_SEMANTIC_VERSION = 3369,      // as KV7_FORMAT_VERSION
  KV7_SPATIAL_INDEX_REFUSED = 3370  // the position of a point
};

/// The record classes.
enum class KV7_RECTYPE : std::int32_t {
  Project = 2,
  Session = 5,
  PointInfo = 6,
  Coordinate = 7,
  Feature = 9,
  FeatureRelation = 11,
  FeatureResult = 12,
  CodeGroup = 14,
  CodeDescriptor = 15,
  AttributeDescriptor = 17,
  TransformationSet = 20,
  Transformation = 21,
  MapProjection = 22,
  Ellipsoid = 23,
  Point = 28,  // both parts of a point record: PointInfo and Coordinate
  GeoidModel = 32,
  FreeCode = 33,
  ControlPointPair = 36,
  LocalGridModel = 40,
  PointResult = 41,
  Application = 42,
  Vector = 43,
  ZntCorrection = 44,
  InstrumentInfo = 45,
  InstrumentSetup = 46,
  ZntCalibration = 47,
  ZntMeasurement = 48,
  CodeInstance = 49,
  AttributeInstance = 50,
  RoadStationing = 52,
  RoadStationEquation = 53,
  GpsReferenceStation = 54,
  Attachment = 55,
  RoadSuperelevation = 56,
  RoadPathStation = 57
};

/// What a search looks for. Each structure knows some of them.
enum class KV7_KEYTYPE : std::int32_t {
  ProjectNumber = 0,
  ProjectFileName = 1,
  SessionName = 4,
  SessionNumber = 5,
  PointId = 6,
  PointNumber = 7,
  Spatial = 8,
  CodeGroupNumber = 20,
  CodeGroupName = 21,
  CodeDescriptorNumber = 22,
  CodeDescriptorId = 23,
  CodeDescriptorDescription = 24,
  CodeDescriptorUsageTime = 25,
  CodeDescriptorShortcut = 26,
  EllipsoidNumber = 27,
  EllipsoidName = 28,
  EllipsoidNameTime = 29,
  MapProjectionNumber = 30,
  MapProjectionName = 31,
  MapProjectionNameTime = 32,
  TransformationNumber = 33,  // of a transformation, or the one that a control-point pair names
  TransformationName = 34,
  TransformationNameTime = 35,
  TransformationSetNumber = 36,
  TransformationSetName = 37,
  TransformationSetNameTime = 38,
  CoordinateTime = 41,
  FreeCodeNumber = 47,
  FreeCodeTime = 48,
  FreeCodeApplicationTime = 49,
  GeoidModelNumber = 52,
  GeoidModelName = 53,
  ControlPointPairNumber = 54,
  LocalGridModelNumber = 57,
  LocalGridModelName = 58,
  ApplicationNumber = 59,
  ApplicationType = 60,
  ApplicationTime = 61,
  PointResultNumber = 62,
  PointResultPoint = 63,
  PointResultRole = 64,  // application, role, sequence
  VectorNumber = 65,
  VectorId = 66,
  ZntCorrectionNumber = 67,
  InstrumentInfoNumber = 69,
  InstrumentSetupNumber = 70,
  ZntCalibrationNumber = 71,
  ZntMeasurementNumber = 72,
  ZntMeasurementPoint = 73,
  ApplicationAndTime = 74,  // of points, results and measurements
  CodeInstanceNumber = 80,
  CodeInstanceDescriptor = 81,
  CodeInstanceOwner = 82,
  CodeInstanceTime = 83,
  AttributeDescriptorNumber = 90,
  AttributeDescriptorCode = 91,
  AttributeInstanceNumber = 100,
  AttributeInstanceCode = 101,
  CodeDescriptorGroup = 110,
  FeatureNumber = 120,
  FeatureId = 121,
  FeatureCreationTime = 122,
  FeatureModificationTime = 123,
  FeatureApplicationTime = 124,
  FeatureTypes = 125,  // geometry type, feature type, id
  FeatureRelationNumber = 126,
  FeatureRelationChild = 127,
  FeatureRelationParent = 128,
  FeatureResultNumber = 130,
  FeatureResultFeature = 131,
  FeatureResultRole = 132,  // application, role, sequence
  RoadStationingNumber = 135,
  RoadStationingStation = 136,  // polyline, scope, station
  RoadStationingSegment = 137,  // polyline, the low 16 bits of the segment
  RoadStationEquationNumber = 140,
  RoadStationEquationLine = 141,
  RoadSuperelevationNumber = 142,
  RoadSuperelevationStation = 143,
  RoadPathStationNumber = 144,
  RoadPathStationPath = 145,
  GpsReferenceStationNumber = 150,
  GpsReferenceStationId = 151,
  AttachmentNumber = 160,
  AttachmentIdentifier = 161
};

enum class KV7_COMPTYPE : std::int32_t {
  Equal = 1,
  Greater = 2,
  GreaterOrEqual = 3,
  Less = 4,
  LessOrEqual = 5
};

enum class KV7_SEQUENCE : std::int32_t { Current = 0, Next = 1, Previous = 2, First = 3, Last = 4 };

/// Exclusive is the one to use. In either mode nobody else can open the job; Shared only takes from
/// KV7_SECLEVEL::Low its speed.
enum class KV7_OPENMODE : std::int32_t { Shared = 'S', Exclusive = 'E' };

/// What is there again after a process was killed, the power has failed, or the medium was out.
enum class KV7_SECLEVEL : std::int32_t {
  High = 0,    // every change whose call has returned; a job that was just opened has this level
  Medium = 1,  // the same
  Low = 2      // what was there when the level was set. Changes wait in memory until the job is
               // closed or gets another level: for imports, dozens of times as fast
};

enum class INIT_MODE : std::int32_t { Normal = 0 };

/// Kinds of database files.
enum class KV7_DBTYPE : std::int32_t {
  ControlFile = 0,
  JobFiles = 1,
  CodeList = 5,
  CoordinateSystems = 6,
  CodeListByName = 7,
  SharedCoordinateSystems = 8  // the work directory's
};

// ---- Small structures that travel with the calls

/// Where an iteration stands; all 0 before its first search.
struct KV7_ITERATORSTATE {
  std::uint32_t recordNumber{};  // of the record last delivered
  std::uint16_t index{};         // 1 to 8 an index of the file, 9 the map, 19 record numbers
  std::uint16_t search{};        // on the map: which search it goes on with
};

struct _KV7_RELEASE {
  std::uint8_t format{};
  std::uint8_t secondFormat{};
  std::uint8_t semanticMajor{};
  std::uint8_t semanticMinor{};
  double value{};
  char buildDate[24]{};
};

struct KV7_FILEINFO {
  char path[244]{};
  std::uint32_t size{};
};

/// A record in the database of satellite measurements.
struct KV7_MDB_RECNUM {
  std::uint32_t number{};
  char link[5]{};
};

// ---- Filters: what an all-zero filter is given passes. The arrays stay the caller's.
//
// Modes of a list: 0 off, 1 the listed values pass, 2 they are rejected. Modes of a positive mask:
// 1 all of its bits must be set, 2 one of them. Modes of a negative mask: 1 rejects when all of its
// bits are set, 2 when one is.

struct KV7_APPLFILTER {
  std::uint32_t typeMode{};
  std::uint16_t typeCount{};
  std::uint32_t types[64]{};
  std::uint32_t domainMode{};
  std::uint16_t domainCount{};
  std::uint8_t domains[4]{};
};

struct KV7_PNTRESFILTER {
  std::uint32_t applicationKey{};
  std::uint32_t techPointKey{};
  char roleName[20]{};
  std::uint32_t positiveMode{};
  std::uint16_t positiveMask{};
  std::uint32_t negativeMode{};
  std::uint16_t negativeMask{};
};

struct KV7_FEATURE_RESULT_FILTER {
  std::uint32_t applicationKey{};
  std::uint32_t featureKey{};
  char roleName[20]{};
  std::uint32_t positiveMode{};
  std::uint16_t positiveMask{};
  std::uint32_t negativeMode{};
  std::uint16_t negativeMask{};
};

struct KV7_ZNTMEASFILTER {
  std::uint32_t applicationKey{};
  std::uint32_t techPointKey{};
  std::uint32_t positiveMode{}, positiveMask{};
  std::uint32_t negativeMode{}, negativeMask{};
};

struct KV7_CODEDESCRFILTER {
  std::uint32_t codeGroupMode{};
  std::uint32_t codeGroupCount{};
  const std::uint32_t* codeGroups{};
  std::uint32_t intendedUseMode{};
  std::uint32_t intendedUseCount{};
  std::uint8_t intendedUses[8]{};
};

struct KV7_IDRANGE {
  char first[49]{};
  char last[49]{};  // empty: no upper end
};

struct KV7_TIMERANGE {
  double from{}, to{};
};

struct KV7_FILTERRECTANGLE {
  std::uint8_t isSet{};
  KV7_RECTANGLE rectangle;
};

/// Orders a spatial search by the distance from a point.
struct KV7_DISTANCESORT {
  std::uint8_t DatmK{}, CSysK{}, HghtK{};
  KV7_CORNER point;
  std::uint16_t isOn{};
};

struct KV7_PNTFILTER {
  std::uint16_t pointCount{};
  const std::uint32_t* pointNumbers{};
  const char (*pointIds)[49]{};  // counts without pointNumbers
  std::uint16_t idRangeCount{};
  const KV7_IDRANGE* idRanges{};
  char idPattern[52]{};  // ? one character, * any run
  std::uint32_t codeGroupCount{};
  const std::uint32_t* codeGroups{};
  std::uint32_t codeDescriptorCount{};
  const std::uint32_t* codeDescriptors{};
  std::uint32_t positiveInfoMode{};  // KV7_PNTINFO::InfFlg
  std::uint16_t positiveInfoMask{};
  std::uint32_t negativeInfoMode{};
  std::uint16_t negativeInfoMask{};
  std::uint32_t positiveFlagsMode{};  // KV7_COORD::flags
  std::uint8_t positiveFlagsMask{};
  std::uint32_t negativeFlagsMode{};
  std::uint8_t negativeFlagsMask{};
  std::uint32_t positiveStatusMode{}, positiveStatusMask{};  // KV7_COORD::status
  std::uint32_t negativeStatusMode{}, negativeStatusMask{};
  std::uint16_t mainOnly{};
  std::uint16_t fullMainChoice{};
  std::uint16_t datumCount{};
  std::uint32_t datumMode{};
  std::uint8_t datums[4]{};
  std::uint32_t systemMode{};
  std::uint16_t systemCount{};
  std::uint8_t systems[5]{};
  std::uint32_t heightMode{};
  std::uint16_t heightCount{};
  std::uint8_t heights[3]{};
  std::uint32_t classMode{};
  std::uint16_t classCount{};
  std::uint8_t classes[10]{};
  std::uint32_t instrumentGroupMode{};
  std::uint16_t instrumentGroupCount{};
  std::uint8_t instrumentGroups[7]{};
  std::uint32_t attribute2Mode{};
  std::uint16_t attribute2Count{};
  std::uint8_t attribute2Values[11]{};
  std::uint16_t timeRangeCount{};
  const KV7_TIMERANGE* timeRanges{};
  KV7_FILTERRECTANGLE rectangles[3];
  KV7_DISTANCESORT distanceSort;
};

struct KV7_FEATUREFILTER {
  std::uint16_t featureCount{};
  const std::uint32_t* featureNumbers{};
  const char (*featureIds)[49]{};
  std::uint32_t codeGroupCount{};
  const std::uint32_t* codeGroups{};
  std::uint32_t codeDescriptorCount{};
  const std::uint32_t* codeDescriptors{};
  std::uint32_t positiveStatusMode{}, positiveStatusMask{};
  std::uint32_t negativeStatusMode{}, negativeStatusMask{};
  std::uint16_t geometryTypeCount{};
  std::uint32_t geometryTypes[20]{};
  std::uint32_t geometryTypeMode{};
  std::uint16_t featureTypeCount{};
  std::uint8_t featureTypes[16]{};
  std::uint32_t featureTypeMode{};
  KV7_FILTERRECTANGLE rectangles[3];
  KV7_DISTANCESORT distanceSort;  // kept, not used
};

// ---- The library and its work directory

/// Loading the shared library starts it; a program that links it statically calls this first. A
/// library that could not start answers KV7_NOT_INITIALISED to everything: it needs some room in
/// /dev/shm, or in /tmp where there is none. Containers that share this need to share their process
/// ids, too.
short KV7_Init(INIT_MODE mode);
/// Closes all jobs and forgets everything but that the library has started. Call it before the
/// library is unloaded: what is open then stays open until the program ends.
short KV7_UnregisterTask();

/// The directory of the jobs, made when it is missing; /DATA/ until it is set. It is kept, and
/// given back, as a full path without links and with a closing slash: at most 170 bytes.
short KV7_SetWorkDB(const char* directory);
short KV7_GetWorkDB(char* directory);

// ---- Jobs. Handles are those of open jobs; 0 names the work directory's coordinate systems.

/// Without a file name the project gets the next free one of PRJ0001 to PRJ0999.
short KV7_Create(KV7_PROJECT& project);
short KV7_Create(short handle);  // only with 0
/// Opens the job whose file name is in `project.name`; nothing else of the descriptor counts. Who
/// made or found the project with KV7_Create, KV7_Find or KV7_Read has the name there already.
/// KV7_ALREADY_OPEN: in this process or another one. KV7_NO_FILE: there is no such job, or another
/// program has made it since this one read the list of projects: see KV7_ForceProjectListRefresh.
short KV7_Open(KV7_PROJECT& project, short& handle, KV7_OPENMODE mode);
short KV7_Close(short handle);
/// Closes the files of a job that stays open. They open again when they are needed: so the job goes
/// on after its medium was out for a moment. Then the first call may give KV7_CANNOT_CLOSE.
short KV7_CloseAllPrjFiles(short handle);
/// With attachments 1 the attached files go, too.
short KV7_Remove(KV7_PROJECT& project, std::uint16_t withAttachments);
short KV7_Remove(short handle);  // only with 0
/// A process reads the projects of a directory once and keeps the list. This drops the list of the
/// work directory, so that jobs of other programs are found, too. It is read again at once with
/// `rescan`, else when it is needed.
void KV7_ForceProjectListRefresh(bool rescan);

short KV7_SetSecurityLevel(short handle, KV7_SECLEVEL level);
short KV7_GetSecurityLevel(short handle, KV7_SECLEVEL& level);
/// The descriptor without the library's book-keeping.
short KV7_GetPrjParam(short handle, KV7_PROJECT* project);

short KV7_GetSizeOfFile(const char* path, std::uint32_t& size);
short KV7_GetSizeOfProject(KV7_PROJECT& project, std::uint32_t& size,
                           std::uint16_t withAttachments);
short KV7_GetSizeOfOpenProject(short handle, std::uint32_t& size, std::uint16_t withAttachments);
short KV7_GetSizeOfCodelist(KV7_PROJECT& project, std::uint32_t& size);
/// The files of a closed project, by its file name.
short KV7_GetFirstFileOfProject(const char* fileName, KV7_FILEINFO& info,
                                std::uint16_t withAttachments);
short KV7_GetNextFileOfProject(const char* fileName, KV7_FILEINFO& info,
                               std::uint16_t withAttachments);

/// Copies into another directory, without the room that deleted records have left:
///
///   CodeListByName  the closed job with this file name. Only its code list gets smaller; its other
///                   files are copied as they are
///   SharedCoordinateSystems  those of the work directory, after KV7_Close(0); `name` is not used
///
/// All other kinds: KV7_NOT_OFFERED.
short KV7Compact(KV7_DBTYPE kind, const char* name, const char* destination);
/// Replaces a job's code list by that of another. Codes at points and lines keep their numbers,
/// which should belong to the same codes in both lists.
short KV7_CopyCodelist(const char* targetName, const char* targetDirectory, const char* sourceName,
                       const char* sourceDirectory);

/// For callers with transactions of their own; they change nothing here.
short KV7_OnStartTransaction(short handle, std::uint32_t transaction);
short KV7_OnCommitTransaction(short handle, std::uint32_t transaction);
short KV7_OnCheckPointTransaction(short handle, std::uint32_t transaction);
short KV7_OnAbortTransaction(short handle, std::uint32_t transaction);

/// The size of a job's coordinate-system file, 0 when there is none. With handle 0 that of the work
/// directory's, or about what one of its transformation sets takes.
short KV7_GetSizeOfTrafoSet(short handle, std::uint32_t& size, std::uint16_t wholeFile,
                            std::uint32_t setNumber);
/// A file name that no job of the work directory has: the first free one of PRJ0001 to PRJ0999.
short KV7_GetNextDBName(KV7_PROJECT& project);
/// When a record of the job was last changed.
short KV7_GetPrjUpdate(short handle, double* time);

/// The release of this library for a kind of database, and that stored in one.
short KV7_GetDBMVersion(KV7_DBTYPE kind, _KV7_RELEASE& release);
short KV7_GetVersion(short handle, KV7_DBTYPE kind, _KV7_RELEASE& release);

// ---- Projects: the descriptors of all jobs in the work directory, open or closed
//
// KV7_Find delivers a project by its number or its file name. KV7_Read goes on from the project
// that was delivered last, in the order of file names. Both ignore the scan allowance.

short KV7_Find(KV7_PROJECT& project, KV7_KEYTYPE key, KV7_COMPTYPE comparison,
               std::uint32_t scanAllowance);
short KV7_Read(KV7_PROJECT& project, KV7_SEQUENCE sequence, std::uint32_t scanAllowance);
/// Replaces the descriptor of the project with this number. Another file name renames the job's
/// files; an empty one keeps them. A job of another release is refused, as KV7_Open does it.
short KV7_Update(KV7_PROJECT& project);

// ---- Sessions of a job. Reading goes on from the session that was found, read or added last.

/// Its number is always a new one.
short KV7_Add(short handle, KV7_SESSIONINFO& session);
short KV7_DelByKey(short handle, KV7_SESSIONINFO& session);
short KV7_Find(short handle, KV7_SESSIONINFO& session, KV7_KEYTYPE key, KV7_COMPTYPE comparison);
short KV7_Read(short handle, KV7_SESSIONINFO& session, KV7_SEQUENCE sequence);
short DBM_Update(short handle, KV7_SESSIONINFO& session);

// ---- Records
//
// All record structures have the same functions. For coordinate systems handle 0 names those of the
// work directory.
//
//   KV7_GetPrimaryKey  reserves a number for a record that is still to be added
//   KV7_Add            adds a record under its number, or with 0 under the next one, which it
//                      receives. What it names must exist
//   KV7_Find           delivers the record whose key compares so with that in the structure, and
//                      begins an iteration there. A number that is there is found with any
//                      comparison; one that is not leads to a neighbour in some classes only
//   KV7_Read           goes on from what the iteration delivered last, which `record` still holds.
//                      Who changes the key along which it goes may meet the record again
//   KV7_Update         replaces the record of this number. A part without bytes is removed
//   KV7_DelByKey       deletes the record of this number, unless another one names it
//
// A search and a read end after looking at 100 records more for each unit of `scanAllowance` (0: no
// limit) that a filter rejects. They deliver the last one, with KV7_SCAN_ALLOWANCE_USED, and the
// iteration can go on.
//
// KV7_DUPLICATE_KEY, besides a number that is taken:
//
//   code groups, vectors   a name that another one has
//   code descriptors       an id that another one with the same CDeIntUse has, in whatever group; a
//                          shortcut that another one has. 0x7FFFFFFF is no shortcut, 0 is one
//   attribute descriptors  a name that another one of the same code has
//   code instances         a code that the object has already
//   attribute instances    an attribute that the code instance has already
//   feature relations      a child that the parent has already
//   coordinate systems     a name that another one of the class has; in a job both may have it if
//                          their modification times differ. A job has one transformation set

#define KV7_RECORD_FUNCTIONS(Structure)                                                            \
  short KV7_GetPrimaryKey(short handle, Structure& record);                                        \
  short KV7_Add(short handle, Structure& record);                                                  \
  short KV7_Find(short handle, Structure& record, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,       \
                 KV7_COMPTYPE comparison, std::uint32_t scanAllowance);                            \
  short KV7_Read(short handle, Structure& record, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence, \
                 std::uint32_t scanAllowance);                                                     \
  short KV7_Update(short handle, Structure& record);                                               \
  short KV7_DelByKey(short handle, Structure& record);

KV7_RECORD_FUNCTIONS(KV7_FEATURERELATION)
KV7_RECORD_FUNCTIONS(KV7_FEATURE_RESULTS)
KV7_RECORD_FUNCTIONS(KV7_CODEGROUP)
KV7_RECORD_FUNCTIONS(KV7_CODE_DESCRIPTOR)
KV7_RECORD_FUNCTIONS(KV7_ATTRIB_DESCRIPTOR)
KV7_RECORD_FUNCTIONS(KV7_TRFSET)
KV7_RECORD_FUNCTIONS(KV7_TRANSFORM)
KV7_RECORD_FUNCTIONS(KV7_MAPPRJ)
KV7_RECORD_FUNCTIONS(KV7_REFELLIPS)
KV7_RECORD_FUNCTIONS(KV7_GEOIDMODEL)
KV7_RECORD_FUNCTIONS(KV7_FREECODE)
KV7_RECORD_FUNCTIONS(KV7_TRF_CONTROL)
KV7_RECORD_FUNCTIONS(KV7_LOCG)
KV7_RECORD_FUNCTIONS(KV7_PNT_RESULTS)
KV7_RECORD_FUNCTIONS(KV7_APPLICATION)
KV7_RECORD_FUNCTIONS(KV7_VECTOR)
KV7_RECORD_FUNCTIONS(KV7_ZNT_CORRECTION)
KV7_RECORD_FUNCTIONS(KV7_INSTRUMENT_INFO)
KV7_RECORD_FUNCTIONS(KV7_INSTRUMENT_SETUP)
KV7_RECORD_FUNCTIONS(KV7_ZNT_CALIBRATION)
KV7_RECORD_FUNCTIONS(KV7_ZNT_MEASUREMENT)
KV7_RECORD_FUNCTIONS(KV7_CODE_INSTANCE)
KV7_RECORD_FUNCTIONS(KV7_ATTRIB_INSTANCE)
KV7_RECORD_FUNCTIONS(KV7_ROAD_STATIONING)
KV7_RECORD_FUNCTIONS(KV7_ROAD_STATION_EQUATION)
KV7_RECORD_FUNCTIONS(KV7_GPS_REFERENCESTATION)
KV7_RECORD_FUNCTIONS(KV7_ATTACHMENT)
KV7_RECORD_FUNCTIONS(KV7_ROAD_SUPERELEVATION)
KV7_RECORD_FUNCTIONS(KV7_ROAD_PATHSTATION)
#undef KV7_RECORD_FUNCTIONS

// ---- Points
//
// A point has an identity (KV7_PNTINFO) and any number of coordinates (KV7_COORD), each of which
// names it. One record can hold both (KV7_PNTCOORD): the first coordinate joins the record of its
// point. Moving a coordinate to another point keeps the coordinate's number; that of the point that
// it leaves can change. Corners of locked features go along with the coordinate that was the last
// one of their point when they were drawn.
//
// The id of a point has 1 to 48 bytes, and no other point has it. A point has one coordinate of
// each class, but any number of those of the classes 35, 40 and 50.
//
// To delete a point, delete first what names it or its coordinates (codes, results, set-ups,
// vectors, reference stations), then its coordinates, then its identity. KV7_REFERENCE_VIOLATED
// says that something is left. Measurements of a coordinate do not keep it.
//
// Satellite measurements of a coordinate belong to another program (SDI::VyxMdbInterface): what a
// caller knows of a new one is passed on, and may be null. The place of a coordinate that has one
// belongs to it, too: KV7_Update changes only the point, application, status, averaging status and
// variable-length part.

short KV7_Add(short handle, KV7_PNTINFO& point);
short KV7_Add(short handle, KV7_COORD& coordinate, const SDI::GPSMeasDataImplC* data,
              const ODM::PositionC* position);
/// KV7_SPATIAL_INDEX_REFUSED: the position is not a number.
short KV7_Add(short handle, KV7_PNTCOORD& point, const SDI::GPSMeasDataImplC* data,
              const ODM::PositionC* position);
/// A new id reaches all coordinates of the point.
short KV7_Update(short handle, KV7_PNTINFO& point);
/// Another point's number moves the coordinate to that point, 0 keeps it where it is.
short KV7_Update(short handle, KV7_COORD& coordinate, const SDI::GPSMeasDataImplC* data,
                 const ODM::PositionC* position);
short KV7_DelByKey(short handle, KV7_PNTINFO& point);
short KV7_DelByKey(short handle, KV7_COORD& coordinate);
short KV7_DelByKey(short handle, KV7_PNTCOORD& point);  // KV7_NOT_OFFERED: delete the two parts
/// These only mark the record, a point after its coordinates. A structure with nothing but the
/// number stands for the stored one; any other is stored with the mark.
short KV7_DeleteAbstractPoint(short handle, KV7_PNTINFO& point);
short KV7_DeleteTechnicalPoint(short handle, KV7_COORD& coordinate);

/// With KV7_KEYTYPE::Spatial the point filter's first rectangle, or its distance sort, begins a
/// search on the map: KV7_Read delivers what it finds, and KV7_FinalizeIteration ends it.
short KV7_Find(short handle, KV7_PNTINFO& point, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance);
short KV7_Find(short handle, KV7_COORD& coordinate, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance);
short KV7_Find(short handle, KV7_PNTCOORD& point, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance);
short KV7_Read(short handle, KV7_PNTINFO& point, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance);
short KV7_Read(short handle, KV7_COORD& coordinate, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance);
short KV7_Read(short handle, KV7_PNTCOORD& point, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance);
short KV7_FinalizeIteration(short handle, KV7_RECTYPE recordClass, KV7_ITERATORSTATE& state);

/// The coordinate that counts among those of a point: of the lowest class. Of several measured ones
/// (35) it is the first; or, with KV7_PNTFILTER::fullMainChoice in an active filter, the one of the
/// highest dimension, then the surest, then the latest.
short KV7_GetMain(short handle, const char* pointId, KV7_PNTCOORD& point);
/// Reads the satellite measurement that a coordinate is linked to.
short KV7_ReadMDBRecord(short handle, const KV7_MDB_RECNUM& link, SDI::GPSMeasDataImplC* data);

// ---- Features
//
// A feature is stored with its geometry, which KV7_FEATURE::GetGeometry makes when it is asked for.
// KV7_DUPLICATE_KEY: the first feature of this id has the same type of geometry, or both have none.
// KV7_INVALID_DATA from KV7_Add: it has a single point; take a group of one (GMP::MultipointC).
//
// A geometry that is locked to survey points follows them only if it has a spatial reference
// (GMP::SpatialReferenceC) that all of them can be converted to. Filters and the map have it where
// it was when it was stored.

/// The last argument of these three is not used.
short KV7_Add(short handle, KV7_FEATURE& feature, std::uint32_t task);
short KV7_Update(short handle, KV7_FEATURE& feature, std::uint32_t task);
short KV7_DelByKey(short handle, KV7_FEATURE& feature, std::uint32_t task);
/// These two free the variable-length part that the feature still holds. With KV7_KEYTYPE::Spatial
/// the rectangles of the feature filter begin a search on the map, as for points.
short KV7_Find(short handle, KV7_FEATURE& feature, KV7_ITERATORSTATE& state, KV7_KEYTYPE key,
               KV7_COMPTYPE comparison, std::uint32_t scanAllowance);
short KV7_Read(short handle, KV7_FEATURE& feature, KV7_ITERATORSTATE& state, KV7_SEQUENCE sequence,
               std::uint32_t scanAllowance);

/// Whether KV7_FEATURE::GetGeometry moves geometries to their survey points: not at all, all of
/// them, or, at first, those that are locked. Forcing wins. One setting for all jobs.
void KV7_SkipGeometryUpdateOnTheFly(bool skip);
bool KV7_IsGeometryUpdateOnTheFlySkipped();
void KV7_ForceGeometryUpdateOnTheFly(bool force);
bool KV7_IsGeometryUpdateOnTheFlyForced();

// ---- All records

short KV7_GetPrimaryKey(short handle, KV7_PNTINFO& point);
short KV7_GetPrimaryKey(short handle, KV7_PNTCOORD& point);
/// The number of the point itself while that has no coordinate yet, unless measurements still name
/// a deleted one.
short KV7_GetPrimaryKey(short handle, KV7_COORD& coordinate);
short KV7_GetPrimaryKey(short handle, KV7_FEATURE& feature);

/// Gives back the memory of the variable-length parts that a record was delivered with.
/// KV7_INVALID_DATA: one of them was not there.
short KV7_FreeBlobMemory(short handle, KV7_COORD& record);
short KV7_FreeBlobMemory(short handle, KV7_PNTCOORD& record);
short KV7_FreeBlobMemory(short handle, KV7_FEATURE& record);
short KV7_FreeBlobMemory(short handle, KV7_FEATURERELATION& record);
short KV7_FreeBlobMemory(short handle, KV7_FEATURE_RESULTS& record);
short KV7_FreeBlobMemory(short handle, KV7_CODEGROUP& record);  // has none: KV7_OUT_OF_RANGE
short KV7_FreeBlobMemory(short handle, KV7_ATTRIB_DESCRIPTOR& record);
short KV7_FreeBlobMemory(short handle, KV7_PNT_RESULTS& record);
short KV7_FreeBlobMemory(short handle, KV7_APPLICATION& record);
short KV7_FreeBlobMemory(short handle, KV7_ZNT_MEASUREMENT& record);
short KV7_FreeBlobMemory(short handle, KV7_ATTRIB_INSTANCE& record);
short KV7_FreeBlobMemory(short handle, KV7_ATTACHMENT& record);
short KV7_FreeBlobMemory(short handle, KV7_ROAD_SUPERELEVATION& record);
short KV7_FreeBlobMemory(short handle, KV7_ROAD_PATHSTATION& record);

/// How many records of a class there are. Both parts of a point count every point record.
short KV7_GetNumRec(short handle, KV7_RECTYPE recordClass, std::uint32_t& count);

// ---- Filters of a job. Searches and reads of their classes pass over what an active one rejects.

/// Sets a filter and switches it on. KV7_INVALID_DATA: the filter before stays, switched on.
short KV7_SetFilter(short handle, const KV7_PNTFILTER& filter);
short KV7_SetFilter(short handle, const KV7_APPLFILTER& filter);
short KV7_SetFilter(short handle, const KV7_PNTRESFILTER& filter);
short KV7_SetFilter(short handle, const KV7_ZNTMEASFILTER& filter);
short KV7_SetFilter(short handle, const KV7_CODEDESCRFILTER& filter);
short KV7_SetFilter(short handle, const KV7_FEATUREFILTER& filter);
short KV7_SetFilter(short handle, const KV7_FEATURE_RESULT_FILTER& filter);

short KV7_GetFilter(short handle, KV7_PNTFILTER& filter);
short KV7_GetFilter(short handle, KV7_APPLFILTER& filter);
short KV7_GetFilter(short handle, KV7_PNTRESFILTER& filter);
short KV7_GetFilter(short handle, KV7_ZNTMEASFILTER& filter);
short KV7_GetFilter(short handle, KV7_CODEDESCRFILTER& filter);
short KV7_GetFilter(short handle, KV7_FEATUREFILTER& filter);
short KV7_GetFilter(short handle, KV7_FEATURE_RESULT_FILTER& filter);

/// Empties the filter of a class, and leaves it on or off.
short KV7_ClearFilter(short handle, KV7_RECTYPE recordClass);

short KV7_SetPntFilterActive(short handle, std::uint16_t isActive);
short KV7_GetPntFilterActive(short handle, std::uint16_t& isActive);
short KV7_SetApplFilterActive(short handle, std::uint16_t isActive);
short KV7_GetApplFilterActive(short handle, std::uint16_t& isActive);
short KV7_SetPntResFilterActive(short handle, std::uint16_t isActive);
short KV7_GetPntResFilterActive(short handle, std::uint16_t& isActive);
short KV7_SetZNTMeasFilterActive(short handle, std::uint16_t isActive);
short KV7_GetZNTMeasFilterActive(short handle, std::uint16_t& isActive);
short KV7_SetCodeDescrFilterActive(short handle, std::uint16_t isActive);
short KV7_GetCodeDescrFilterActive(short handle, std::uint16_t& isActive);
short KV7_SetFeatureFilterActive(short handle, std::uint16_t isActive);
short KV7_GetFeatureFilterActive(short handle, std::uint16_t& isActive);
short KV7_SetFeatureResultFilterActive(short handle, std::uint16_t isActive);
short KV7_GetFeatureResultFilterActive(short handle, std::uint16_t& isActive);
/// Whether points and features keep the job's map in step and are searched on it. On at first.
short KV7_SetQuadTreeActive(short handle, std::uint16_t isActive);

// ---- Dates

/// A date and time as a program reads it.
struct _IDX_DATIME {
  std::int16_t year;
  std::int16_t month;  // 1 to 12
  std::int16_t day;    // 1 to 31
  std::int16_t hour;
  std::int16_t minute;
  std::int16_t second;
  std::int16_t hundredths;
};

/// The result of the conversions is always 0. All threads may ask for dates at once.
short KV7_DTtoMJD(const _IDX_DATIME& date, double& modifiedJulianDate);
/// To the nearest hundredth of a second; all fields are 0 for a time that is not above 0.
short KV7_MJDtoDT(double modifiedJulianDate, _IDX_DATIME& date);
short KV7_TmToMJD(const std::tm& date, double& modifiedJulianDate);
/// The local time now, to the second.
double KV7_CurrentTimeMJD();

#pragma GCC visibility pop
