// Which records name which: one list for the check before a write and the one before a delete.
#include <algorithm>

#include "storage_library/schema/record_class.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {
namespace {

using enum KV7_RECTYPE;
using enum Need;

// With blocks in the sixth column, a record that still holds the number stands in the way of
// deleting the record it names.
constexpr bool blocks = true;
// With letsGo the target may be deleted although it is still named. The Point rows use it because
// the Coordinate rows read the same stored record, so one blocking row per record is enough there.
constexpr bool letsGo = false;

// A link's field counts from the start of the caller's structure, while the two numbers of a
// hybrid transformation lie inside its parameters. Adding this offset to the one within
// Hybrid3dTrfT gives the place in KV7_TRANSFORM. The sum means something only while kind is
// hybridTransformation, which is why both rows carry a selector; for other kinds the same bytes
// belong to other parameters.
constexpr std::size_t hybridParts = offsetof(KV7_TRANSFORM, params);

// Rows stand in ascending order of their first column. An index is one of the file of the first
// class and must begin with the linked field: Coordinate gives 4 for ApNum because key 4 of the
// point file starts with field 4. Rows without an index have no such key to search by. The owner
// number of a CodeInstance has a row for each owner class, told apart by CInstOType; index 2 there
// starts with that type byte, so the type is needed for the search too. The row with an empty
// class has no selector and covers the number for whatever type.
constexpr Link list[] = {
    // from, field, its width, to, need, blocks a delete, index, selector
    {Coordinate, offsetof(KV7_COORD, APntNum), 4, PointInfo, requiredWhenAdded, blocks},
    {Coordinate, offsetof(KV7_COORD, ApNum), 4, Application, optional, blocks, 4},
    {Coordinate, offsetof(KV7_COORD, transformationSet), 2, TransformationSet, optional, letsGo},
    {Coordinate, offsetof(KV7_COORD, session), 2, Session, optional, letsGo},

    {Feature, offsetof(KV7_FEATUREDATA, ApplN), 4, Application, optional, blocks, 4},

    {FeatureRelation, offsetof(KV7_FEATURERELATION, PareNr), 4, Feature, required, blocks, 6},
    {FeatureRelation, offsetof(KV7_FEATURERELATION, ChldNr), 4, Feature, required, blocks, 5},

    {FeatureResult, offsetof(KV7_FEATURE_RESULTS, ApplNr), 4, Application, required, blocks, 2},
    {FeatureResult, offsetof(KV7_FEATURE_RESULTS, FeatNr), 4, Feature, required, blocks, 1},

    {CodeDescriptor, offsetof(KV7_CODE_DESCRIPTOR, CDeGrpNum), 4, CodeGroup, optional, blocks, 6},

    {AttributeDescriptor, offsetof(KV7_ATTRIB_DESCRIPTOR, CDeNum), 4, CodeDescriptor, required,
     blocks, 2},

    {TransformationSet, offsetof(KV7_TRFSET, ellipsoid), 4, Ellipsoid, optional, blocks},
    {TransformationSet, offsetof(KV7_TRFSET, mapProjection), 4, MapProjection, optional, blocks},
    {TransformationSet, offsetof(KV7_TRFSET, datumTransformation), 4, Transformation, optional,
     blocks},
    {TransformationSet, offsetof(KV7_TRFSET, localTransformation), 4, Transformation, optional,
     blocks},
    {TransformationSet, offsetof(KV7_TRFSET, projectedTransformation), 4, Transformation, optional,
     blocks},
    {TransformationSet, offsetof(KV7_TRFSET, geoidModel), 4, GeoidModel, optional, blocks},
    {TransformationSet, offsetof(KV7_TRFSET, localGridModel), 4, LocalGridModel, optional, blocks},

    {Transformation, hybridParts + offsetof(CVT::Hybrid3dTrfT, LocationTransformation), 4,
     Transformation, optional, blocks, 0, offsetof(KV7_TRANSFORM, kind), hybridTransformation},
    {Transformation, hybridParts + offsetof(CVT::Hybrid3dTrfT, HeightTransformation), 4,
     Transformation, optional, blocks, 0, offsetof(KV7_TRANSFORM, kind), hybridTransformation},

    // The same record as Coordinate, which blocks for both.
    {Point, offsetof(KV7_PNTCOORD, coord.ApNum), 4, Application, optional, letsGo, 4},
    {Point, offsetof(KV7_PNTCOORD, coord.transformationSet), 2, TransformationSet, optional,
     letsGo},
    {Point, offsetof(KV7_PNTCOORD, coord.session), 2, Session, optional, letsGo},

    {FreeCode, offsetof(KV7_FREECODE, AplNum), 4, Application, optional, blocks, 2},

    // Index 1 holds the number as a text.
    {ControlPointPair, offsetof(KV7_TRF_CONTROL, ulTrfNum), 4, Transformation, required, blocks, 1},

    {PointResult, offsetof(KV7_PNT_RESULTS, ApNum), 4, Application, required, blocks, 2},
    {PointResult, offsetof(KV7_PNT_RESULTS, TPNum), 4, Coordinate, optional, blocks, 1},

    {Application, offsetof(KV7_APPLICATION, Inf), 4, InstrumentInfo, optional, blocks},
    {Application, offsetof(KV7_APPLICATION, Set), 4, InstrumentSetup, optional, blocks},

    {Vector, offsetof(KV7_VECTOR, basePoint), 4, Coordinate, optional, blocks},
    {Vector, offsetof(KV7_VECTOR, endPoint), 4, Coordinate, optional, blocks},

    {InstrumentSetup, offsetof(KV7_INSTRUMENT_SETUP, TPnNum), 4, Coordinate, required, blocks},
    {InstrumentSetup, offsetof(KV7_INSTRUMENT_SETUP, InfNum), 4, InstrumentInfo, required, blocks},
    {InstrumentSetup, offsetof(KV7_INSTRUMENT_SETUP, sourceStation), 4, Coordinate, optional,
     blocks},
    {InstrumentSetup, offsetof(KV7_INSTRUMENT_SETUP, backSidePoint), 4, Coordinate, optional,
     blocks},

    {ZntCalibration, offsetof(KV7_ZNT_CALIBRATION, InfNum), 4, InstrumentInfo, required, blocks},

    {ZntMeasurement, offsetof(KV7_ZNT_MEASUREMENT, ApplN), 4, Application, required, blocks, 2},
    {ZntMeasurement, offsetof(KV7_ZNT_MEASUREMENT, CorrN), 4, ZntCorrection, required, blocks},
    {ZntMeasurement, offsetof(KV7_ZNT_MEASUREMENT, CaliN), 4, ZntCalibration, required, blocks},
    {ZntMeasurement, offsetof(KV7_ZNT_MEASUREMENT, ReTPN), 4, Coordinate, required, letsGo, 1},
    {ZntMeasurement, offsetof(KV7_ZNT_MEASUREMENT, InsSN), 4, InstrumentSetup, required, blocks},

    {CodeInstance, offsetof(KV7_CODE_INSTANCE, CInstDescrNum), 4, CodeDescriptor, required, blocks,
     1},
    {CodeInstance, offsetof(KV7_CODE_INSTANCE, CInstONum), 4, KV7_RECTYPE{}, required, letsGo},
    {CodeInstance, offsetof(KV7_CODE_INSTANCE, CInstONum), 4, PointInfo, required, blocks, 2,
     offsetof(KV7_CODE_INSTANCE, CInstOType), ownerPoint},
    {CodeInstance, offsetof(KV7_CODE_INSTANCE, CInstONum), 4, FreeCode, required, blocks, 2,
     offsetof(KV7_CODE_INSTANCE, CInstOType), ownerFreeCode},
    {CodeInstance, offsetof(KV7_CODE_INSTANCE, CInstONum), 4, Feature, required, blocks, 2,
     offsetof(KV7_CODE_INSTANCE, CInstOType), ownerFeature},

    {AttributeInstance, offsetof(KV7_ATTRIB_INSTANCE, CInNum), 4, CodeInstance, required, blocks,
     1},
    {AttributeInstance, offsetof(KV7_ATTRIB_INSTANCE, ADeNum), 4, AttributeDescriptor, required,
     blocks},

    {RoadStationing, offsetof(KV7_ROAD_STATIONING, CLineNr), 4, Feature, required, blocks},
    {RoadStationing, offsetof(KV7_ROAD_STATIONING, PLineNr), 4, Feature, required, blocks, 2},

    {RoadStationEquation, offsetof(KV7_ROAD_STATION_EQUATION, CLineNr), 4, Feature, required,
     blocks, 3},

    {GpsReferenceStation, offsetof(KV7_GPS_REFERENCESTATION, point), 4, Coordinate, optional,
     blocks},

    {RoadSuperelevation, offsetof(KV7_ROAD_SUPERELEVATION, Feature), 4, Feature, required, blocks,
     1},

    {RoadPathStation, offsetof(KV7_ROAD_PATHSTATION, Feature), 4, Feature, required, blocks, 8},
};

// linksFrom searches by halving, which finds a class only if its rows stand together and in the
// order of the KV7_RECTYPE values. A row added at the wrong place stops the build here instead of
// being passed over in a search. Rows of one class may stand in any order among themselves.
static_assert(std::ranges::is_sorted(list, {}, &Link::from));

}  // namespace

// The way to look from the target's side. The list is not ordered by target, and Application, for
// one, is named in rows of many classes, so whoever asks who names a class has to go through the
// whole list.
std::span<const Link> links() {
  return list;
}

// The rows of one class as a part of the same list, found by binary search. A class that names no
// other, such as Session, gives an empty span and not an error; CodeInstance gives five rows, of
// which the selector decides which owner rows hold for a given record.
std::span<const Link> linksFrom(KV7_RECTYPE from) {
  const auto [first, last] = std::ranges::equal_range(list, from, {}, &Link::from);
  // Both ends point into the constant list, so the span stays valid for the whole run of the
  // program.
  return {first, last};
}

}  // namespace surveyjob::storage
