/*
 * A table built at compile time says, for a record class and a key type, which index finds the
 * record and how a search walks on from an entry of another class. The table is cut into one slice
 * per class, so a lookup passes over the rows of that class only. This works only while the rows
 * of a class stand together in the order of the class ids, which is checked when the code is
 * built. Nothing here changes at run time. A pair without a row yields null, which the search
 * reports as a bad key type.
 */
#include "storage_library/records/search_keys.h"

#include <algorithm>

#include "storage_library/schema/record_class.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

using enum KV7_RECTYPE;
using enum KV7_KEYTYPE;

// Rows with this value have no index of their own: SearchKey::isNumber() tests for it, and the
// search then reads the record directly by its number instead of building a key.
constexpr int numbers = IDX_RECORDS;
// Fills the last field of a row. The fields are given by position, so a row that uses it must also
// spell out its walk, even where that is the default Walk::key.
constexpr bool isTime = true;

/// Class, key, index, ...
constexpr SearchKey keys[] = {
    {Session, SessionName, 1},
    {Session, SessionNumber, numbers},

    // Points have a search of their own.
    {PointInfo, PointId, 1},
    {PointInfo, PointNumber, numbers},
    {Coordinate, PointNumber, numbers},
    {Coordinate, Spatial, mapIndex},
    {Coordinate, CoordinateTime, 3},
    {Coordinate, ApplicationAndTime, 4},

    {Feature, FeatureNumber, numbers},
    {Feature, FeatureId, 1},
    {Feature, FeatureCreationTime, 2},
    {Feature, FeatureModificationTime, 3},
    {Feature, FeatureApplicationTime, 4},
    {Feature, FeatureTypes, 7},

    {FeatureRelation, FeatureRelationNumber, numbers},
    {FeatureRelation, FeatureRelationChild, 5},
    {FeatureRelation, FeatureRelationParent, 6},

    {FeatureResult, FeatureResultNumber, numbers},
    {FeatureResult, FeatureResultFeature, 1},
    {FeatureResult, FeatureResultRole, 2, Walk::later},
    {FeatureResult, ApplicationAndTime, 3, Walk::later},

    {CodeGroup, CodeGroupNumber, numbers},
    {CodeGroup, CodeGroupName, 1, Walk::name},

    {CodeDescriptor, CodeDescriptorNumber, numbers},
    {CodeDescriptor, CodeDescriptorId, 1, Walk::name},
    {CodeDescriptor, CodeDescriptorDescription, 4},
    {CodeDescriptor, CodeDescriptorUsageTime, 5, Walk::key, isTime},
    {CodeDescriptor, CodeDescriptorShortcut, 2},
    {CodeDescriptor, CodeDescriptorGroup, 6},

    {AttributeDescriptor, AttributeDescriptorNumber, numbers},
    {AttributeDescriptor, AttributeDescriptorCode, 2},

    {TransformationSet, TransformationSetNumber, numbers},
    {TransformationSet, TransformationSetName, 1, Walk::name},
    {TransformationSet, TransformationSetNameTime, 1, Walk::nameAndTime},

    {Transformation, TransformationNumber, numbers},
    {Transformation, TransformationName, 1, Walk::name},
    {Transformation, TransformationNameTime, 1, Walk::nameAndTime},

    {MapProjection, MapProjectionNumber, numbers},
    {MapProjection, MapProjectionName, 1, Walk::name},
    {MapProjection, MapProjectionNameTime, 1, Walk::nameAndTime},

    {Ellipsoid, EllipsoidNumber, numbers},
    {Ellipsoid, EllipsoidName, 1, Walk::name},
    {Ellipsoid, EllipsoidNameTime, 1, Walk::nameAndTime},

    {Point, PointId, 1},
    {Point, PointNumber, numbers},
    {Point, Spatial, mapIndex},
    {Point, CoordinateTime, 3},
    {Point, ApplicationAndTime, 4},

    {GeoidModel, GeoidModelNumber, numbers},
    {GeoidModel, GeoidModelName, 1, Walk::name},

    {FreeCode, FreeCodeNumber, numbers},
    {FreeCode, FreeCodeTime, 3},
    {FreeCode, FreeCodeApplicationTime, 2},

    {ControlPointPair, ControlPointPairNumber, numbers},
    {ControlPointPair, TransformationNumber, 1, Walk::name},

    {LocalGridModel, LocalGridModelNumber, numbers},
    {LocalGridModel, LocalGridModelName, 1, Walk::name},

    {PointResult, PointResultNumber, numbers},
    {PointResult, PointResultPoint, 1},
    {PointResult, PointResultRole, 2, Walk::later},
    {PointResult, ApplicationAndTime, 3, Walk::later},

    {Application, ApplicationNumber, numbers},
    {Application, ApplicationType, 1},
    {Application, ApplicationTime, 2, Walk::key, isTime},

    {Vector, VectorNumber, numbers},
    {Vector, VectorId, 1},

    {ZntCorrection, ZntCorrectionNumber, numbers},
    {InstrumentInfo, InstrumentInfoNumber, numbers},
    {InstrumentSetup, InstrumentSetupNumber, numbers},
    {ZntCalibration, ZntCalibrationNumber, numbers},

    {ZntMeasurement, ZntMeasurementNumber, numbers},
    {ZntMeasurement, ZntMeasurementPoint, 1},
    {ZntMeasurement, ApplicationAndTime, 2},

    {CodeInstance, CodeInstanceNumber, numbers},
    {CodeInstance, CodeInstanceDescriptor, 1},
    {CodeInstance, CodeInstanceOwner, 2},
    {CodeInstance, CodeInstanceTime, 3},

    {AttributeInstance, AttributeInstanceNumber, numbers},
    {AttributeInstance, AttributeInstanceCode, 1},

    {RoadStationing, RoadStationingNumber, numbers},
    {RoadStationing, RoadStationingStation, 1},
    {RoadStationing, RoadStationingSegment, 2},

    {RoadStationEquation, RoadStationEquationNumber, numbers},
    {RoadStationEquation, RoadStationEquationLine, 3},

    {GpsReferenceStation, GpsReferenceStationNumber, numbers},
    {GpsReferenceStation, GpsReferenceStationId, 1},

    {Attachment, AttachmentNumber, numbers},
    {Attachment, AttachmentIdentifier, 1},

    {RoadSuperelevation, RoadSuperelevationNumber, numbers},
    {RoadSuperelevation, RoadSuperelevationStation, 1},

    {RoadPathStation, RoadPathStationNumber, numbers},
    {RoadPathStation, RoadPathStationPath, 8},
};

// The slices below are found by binary search, which needs rows ordered by class id. A new row
// must go into the block of its class; within the block the order of the keys is free, as the
// lookup there is linear.
static_assert(std::ranges::is_sorted(keys, {}, &SearchKey::id));

// A class without rows keeps its empty span, so a lookup for it finds nothing and needs no special
// case.
constexpr ForEachClass<std::span<const SearchKey>> keysOfClass = [] {
  ForEachClass<std::span<const SearchKey>> found;
  for (const SearchKey& key : keys) {
    // Each row of a class computes the same slice again, which costs only compile time. The two
    // Session rows, for example, both yield the slice of the first two rows.
    const auto [first, last] = std::ranges::equal_range(keys, key.id, {}, &SearchKey::id);
    found[key.id] = {first, last};
  }
  return found;
}();

}  // namespace

// The key type alone does not fix the index: ApplicationAndTime means index 4 for Coordinate, 3
// for FeatureResult and 2 for ZntMeasurement. So the class must be known first. If a class had two
// rows with the same key type, the first one would win.
const SearchKey* searchKey(KV7_RECTYPE id, KV7_KEYTYPE key) {
  for (const SearchKey& one : keysOfClass[id]) {
    if (one.key == key) {
      return &one;
    }
  }
  // searchRecord turns this into badKeyType before it touches the file or the state of the caller.
  return nullptr;
}

}  // namespace surveyjob::storage
