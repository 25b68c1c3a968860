// Numbers, small structures and callbacks of the object interface that belong to no single class.
//
// An enumeration is another name for a 32-bit number: the values named here have a meaning for the
// library, every other one up to 255 is stored and handed out unchanged. Of larger ones most
// records keep the low byte. What belongs to a handle class stands in a structure of its name and
// is found through the handle too: DbVectorC::BearingC.
#pragma once

#include <cstdint>

namespace ODM {

class DatabaseEventC;  // the library's own: DbDatabaseEventC reads it

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

/// What the opener of a database may do: nothing; read; read and write; the same, as the only one.
using AccessStatusEnumT = std::uint32_t;
enum : AccessStatusEnumT { AS_Not_Open, AS_Read_Only, AS_Read_Write, AS_Exclusive };

using SortorderEnumT = std::uint32_t;
enum : SortorderEnumT { SO_Ascending, SO_Descending };

/// Where a search ends, as seen from the key object; the last one is the key object itself.
using CompareTypeEnumT = std::uint32_t;
enum : CompareTypeEnumT {
  CT_Equal = 1,
  CT_Greater,
  CT_Greater_Equal,
  CT_Less,
  CT_Less_Equal,
  CT_Same_Object
};

using DomainClassIDEnumT = std::uint32_t;  // 1 to 33, the class of a persistent object; 0 for none
using FilterTypeEnumT = std::uint32_t;

/// Of roads; records keep the low byte.
using HeightKindT = std::uint32_t;
using DistKindT = std::uint32_t;
using HeightOffsetKindT = std::uint32_t;
using BearingKindT = std::uint32_t;
using PosLineSideKindT = std::uint32_t;
using ChngFromKindT = std::uint32_t;

/// Of coordinate systems.
using ProjectionKindT = std::uint32_t;
using TransformationKindT = std::uint32_t;
using TransformationModelKindT = std::uint32_t;

struct VariantTypes {
  using ValueTypeT = std::uint32_t;
  enum : ValueTypeT {
    VT_Undefined,
    VT_Char,
    VT_UChar,
    VT_Short,
    VT_UShort,
    VT_Long,
    VT_ULong,
    VT_Float,
    VT_Double,
    VT_WString,
    VT_ASCIIString,
    VT_Boolean,
    VT_TechPointRef,
    VT_VectorRef,
    VT_FeatureRef
  };
  using PhysicalQuantityKindT = std::uint32_t;
  enum : PhysicalQuantityKindT { PQ_None = 0, PQ_Distance = 1, PQ_Angle = 9 };
};

struct DatabaseEventTypes {
  using EventKindT = std::uint32_t;
  enum : EventKindT { EK_Created = 1, EK_Modified, EK_Deleted, EK_Database_Destroyed };
  enum : std::uint32_t { EF_First = 1, EF_Last = 2 };  // of the events of one commit
};

/// How much one commit changed in a database.
struct TransactionInfoC {
  std::uint32_t created = 0;
  std::uint32_t modified = 0;
  std::uint32_t deleted = 0;
  std::uint32_t total = 0;
};

struct JobTypes {
  using KindT = std::uint32_t;
  using SubKindT = std::uint32_t;
  using AveragingModeEnumT = std::uint32_t;
};

struct JobAttachmentTypes {
  using KindT = std::uint32_t;
  enum : KindT { K_File = 1, K_Item = 2 };
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_IDENTIFIER };
};

struct TechnicalPointTypes {
  using SortCriterionEnumT = std::uint32_t;
  /// By place only with a filter that has one: a rectangle or a reference point.
  enum : SortCriterionEnumT { SC_ID, SC_POINT_ID, SC_TIME, SC_APPLICATION_TIME, SC_SPATIAL };
};

/// Of the two filters of technical points that have a place.
struct TechPointPlaceFilterTypes {
  using ReturnCodeT = std::uint32_t;
  enum : ReturnCodeT { RC_OK, RC_Full, RC_Out_Of_Range, RC_Null_Pointer };
  using CheckResultT = std::uint32_t;
#pragma push_macro("CR_OK")  // mysql.h defines it
#undef CR_OK
  enum : CheckResultT { CR_OK, CR_Unsuitable_System, CR_Swapped_Corners };
#pragma pop_macro("CR_OK")
};

struct VectorTypes {
  using HorizDistModeT = std::uint32_t;        // 0: there is no horizontal distance
  using SlopeDefinitionKindT = std::uint32_t;  // 0: there is no slope
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_VECTOR_ID };

  struct BearingC {
    std::uint32_t kind = 0;
    double angle = 0;
    bool flag = false;
    float accuracy = 0;
  };
};

struct ApplicationTypes {
  using ApplDomainKindT = std::uint32_t;
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_TYPE, SC_CREATION_TIME };
};

struct PointResultTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_TECHNICAL_POINT, SC_APPLICATION_ROLE, SC_APPLICATION_TIME };
};

struct ZNTMeasurementTypes {
  using MeasurementPurposeKindT = std::uint32_t;
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_RESULT_TECH_POINT, SC_APPLICATION_TIME };
};

/// Instruments, their set-ups, calibrations and corrections.
struct InstrumentTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID };
};

struct GpsReferenceStationTypes {
  using ReferencePositionTypeT = std::uint32_t;
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_REFERENCE_ID };
};

struct FreeCodeTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_TIME, SC_APPLICATION_TIME };
};

struct CodeGroupTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_NAME };
};

struct CodeDescriptorTypes {
  using IntendedUseKindT = std::uint32_t;  // the filter knows 0 to 6
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT {
    SC_ID,
    SC_CODE_ID,
    SC_DESCRIPTION,
    SC_LAST_USAGE_TIME,
    SC_SHORTCUT,
    SC_CODE_GROUP
  };
};

struct CodeAttributeDescriptorTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_CODE_DESCRIPTOR };

  using ConsistencyCheckResulT = std::uint32_t;
  enum : ConsistencyCheckResulT {
    CC_Consistent,
    CC_Other_Value_Type,
    CC_Other_Quantity,
    CC_Choice_List_Empty,
    CC_Range_Undefined,
    CC_Default_Undefined,
    CC_Last_Value_Undefined
  };
};

struct CodeInstanceTypes {
  using CodeOwnerTypeT = std::uint32_t;
  enum : CodeOwnerTypeT { OT_None, OT_Abstract_Point, OT_Free_Code, OT_Feature };
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_DESCRIPTOR, SC_OWNER, SC_EDIT_TIME };
};

struct CodeAttributeInstanceTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_CODE_INSTANCE };

  using ComplianceCheckResultT = std::uint32_t;
  enum : ComplianceCheckResultT {
    CC_Compliant,
    CC_Other_Value_Type,
    CC_Other_Quantity,
    CC_Out_Of_Range,
    CC_No_Descriptor
  };
};

struct FeatureTypes {
  using StoredPointKindT = std::uint32_t;
  using SortCriterionEnumT = std::uint32_t;
  /// SC_TYPE: the type of the geometry, then that of the feature, then the id. By place only with a
  /// filter by rectangle, and only ascending.
  enum : SortCriterionEnumT {
    SC_ID,
    SC_FEATURE_ID,
    SC_CREATION_TIME,
    SC_MODIFICATION_TIME,
    SC_APPLICATION_TIME,
    SC_TYPE,
    SC_SPATIAL
  };
};

struct FeatureRectangleFilterTypes {
  using CheckResultT = std::uint32_t;
  enum : CheckResultT { CR_Consistent, CR_No_Position, CR_Swapped_Corners };
};

struct FeatureRelationTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_PARENT_FEATURE, SC_CHILD_FEATURE };
};

struct FeatureResultTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_APPLICATION_ROLE, SC_APPLICATION_TIME, SC_FEATURE };
};

/// Ellipsoids, geoid models, projections, transformations and their sets.
struct ReferenceSystemTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_NAME };
};

struct LOCGModelTypes : ReferenceSystemTypes {
  using LOCGModelKindT = std::uint32_t;
};

struct TransformationSetTypes : ReferenceSystemTypes {
  using KindT = std::uint32_t;
  using ResidualDistributionKindT = std::uint32_t;
};

struct ControlPointPairTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_TRANSFORMATION };
};

struct RoadStationingTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_POLYLINE_STATION, SC_POLYLINE_SEGMENT };
};

struct RoadStationEquationTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_CENTERLINE };
};

struct RoadSuperElevationTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_FEATURE_STATION };
};

struct RoadPathStationTypes {
  using SortCriterionEnumT = std::uint32_t;
  enum : SortCriterionEnumT { SC_ID, SC_FEATURE_PATH_INDEX };
};

/// The walk over everything that belongs to an application. Bit n - 1 of its exclude mask leaves
/// out the items of type n.
struct AllIteratorTypes {
  using ItemTypeEnumT = std::uint32_t;
  enum : ItemTypeEnumT {
    IT_None,
    IT_Instrument_Info,
    IT_ZNT_Instrument_Setup,
    IT_ZNT_Calibration,
    IT_ZNT_Correction,
    IT_ZNT_Measurement,
    IT_Point_Result,
    IT_Free_Code,
    IT_Feature_Result
  };
};

struct MixedLogIteratorTypes {
  using ItemTypeEnumT = std::uint32_t;
  enum : ItemTypeEnumT { IT_None, IT_Technical_Point, IT_Free_Code, IT_Feature };
};

struct AverageManagerTypes {
  struct CalcInfoT {
    std::uint32_t ulNumEntries = 0;       // in the list
    std::uint32_t ulNumUsed = 0;          // took part in the mean
    std::uint32_t ulNumWithinLimits = 0;  // of those
    std::uint32_t ulNumDatumKinds = 0;    // different ones among those used
    std::uint32_t ulNumSystemKinds = 0;   // the same
    std::uint32_t ulNumIterations = 0;    // passes of the calculation
  };
};

/// Asked now and then while a query passes over records: true ends it, as if there were no more.
class DbAbortTesterI {
public:
  virtual ~DbAbortTesterI();
  virtual bool IsAbortRequested() = 0;
};

/// Told what a commit has changed in a database, by the task that commits and before its Commit
/// returns. The event is valid during the call only, and what an observer throws is ignored. It may
/// read, but not change objects: that is lost, unless the same object is changed again after a
/// Checkpoint. It hears of what is stored anew through the DbDatabaseC that it is registered with:
/// not of a line that goes along with a moved point, nor of a point that only gets another number.
class DatabaseObserverI {
public:
  virtual void notify(const DatabaseEventC* event) = 0;
  virtual ~DatabaseObserverI();
};

}  // namespace ODM

#pragma GCC visibility pop
