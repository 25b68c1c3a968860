#include "storage_library/records/search_keys.h"

#include <algorithm>

#include "record_engine/record_file.h"
#include "storage_library/schema/record_values.h"

namespace surveyjob::storage {

namespace {

using enum KV7_RECTYPE;
using enum KV7_KEYTYPE;

constexpr int numbers = IDX_RECORDS;
constexpr bool isTime = true;

/// Class, key, index, ...
constexpr SearchKey keys[] = {
    {Session, SessionName, 1, Walk::none},
    {Session, SessionNumber, numbers, Walk::number},

    // Points have a search of their own.
    {PointInfo, PointId, 1, Walk::forward},
    {PointInfo, PointNumber, numbers, Walk::number},
    {Coordinate, PointNumber, numbers, Walk::number},
    {Coordinate, Spatial, mapIndex, Walk::none},
    {Coordinate, CoordinateTime, 3, Walk::forward},
    {Coordinate, ApplicationAndTime, 4, Walk::forward},

    {Feature, FeatureNumber, numbers, Walk::number},
    {Feature, FeatureId, 1, Walk::forward},
    {Feature, FeatureCreationTime, 2, Walk::forward},
    {Feature, FeatureModificationTime, 3, Walk::forward},
    {Feature, FeatureApplicationTime, 4, Walk::forward},
    {Feature, FeatureTypes, 7, Walk::forward},

    {FeatureRelation, FeatureRelationNumber, numbers, Walk::number},
    {FeatureRelation, FeatureRelationChild, 5, Walk::equalKeys},
    {FeatureRelation, FeatureRelationParent, 6, Walk::forward},

    {FeatureResult, FeatureResultNumber, numbers, Walk::number},
    {FeatureResult, FeatureResultFeature, 1, Walk::equalKeys},
    {FeatureResult, FeatureResultRole, 2, Walk::forward},
    {FeatureResult, ApplicationAndTime, 3, Walk::forward},

    {CodeGroup, CodeGroupNumber, numbers, Walk::number},
    {CodeGroup, CodeGroupName, 1, Walk::name},

    {CodeDescriptor, CodeDescriptorNumber, numbers, Walk::number},
    {CodeDescriptor, CodeDescriptorId, 1, Walk::name},
    {CodeDescriptor, CodeDescriptorDescription, 4, Walk::none},
    {CodeDescriptor, CodeDescriptorUsageTime, 5, Walk::none, isTime},
    {CodeDescriptor, CodeDescriptorShortcut, 2, Walk::equalKeys},
    {CodeDescriptor, CodeDescriptorGroup, 6, Walk::none},

    {AttributeDescriptor, AttributeDescriptorNumber, numbers, Walk::number},
    {AttributeDescriptor, AttributeDescriptorCode, 2, Walk::equalKeys},

    {TransformationSet, TransformationSetNumber, numbers, Walk::number},
    {TransformationSet, TransformationSetName, 1, Walk::name},
    {TransformationSet, TransformationSetNameTime, 1, Walk::nameAndTime},

    {Transformation, TransformationNumber, numbers, Walk::number},
    {Transformation, TransformationName, 1, Walk::name},
    {Transformation, TransformationNameTime, 1, Walk::nameAndTime},

    {MapProjection, MapProjectionNumber, numbers, Walk::number},
    {MapProjection, MapProjectionName, 1, Walk::name},
    {MapProjection, MapProjectionNameTime, 1, Walk::nameAndTime},

    {Ellipsoid, EllipsoidNumber, numbers, Walk::number},
    {Ellipsoid, EllipsoidName, 1, Walk::name},
    {Ellipsoid, EllipsoidNameTime, 1, Walk::nameAndTime},

    {Point, PointId, 1, Walk::forward},
    {Point, PointNumber, numbers, Walk::number},
    {Point, Spatial, mapIndex, Walk::none},
    {Point, CoordinateTime, 3, Walk::forward},
    {Point, ApplicationAndTime, 4, Walk::forward},

    {GeoidModel, GeoidModelNumber, numbers, Walk::number},
    {GeoidModel, GeoidModelName, 1, Walk::name},

    {FreeCode, FreeCodeNumber, numbers, Walk::number},
    {FreeCode, FreeCodeTime, 3, Walk::type},
    {FreeCode, FreeCodeApplicationTime, 2, Walk::type},

    {ControlPointPair, ControlPointPairNumber, numbers, Walk::number},
    {ControlPointPair, TransformationNumber, 1, Walk::name},

    {LocalGridModel, LocalGridModelNumber, numbers, Walk::number},
    {LocalGridModel, LocalGridModelName, 1, Walk::name},

    {PointResult, PointResultNumber, numbers, Walk::number},
    {PointResult, PointResultPoint, 1, Walk::equalKeys},
    {PointResult, PointResultRole, 2, Walk::forward},
    {PointResult, ApplicationAndTime, 3, Walk::forward},

    {Application, ApplicationNumber, numbers, Walk::number},
    {Application, ApplicationType, 1, Walk::none},
    {Application, ApplicationTime, 2, Walk::none, isTime},

    {Vector, VectorNumber, numbers, Walk::number},
    {Vector, VectorId, 1, Walk::none},

    {ZntCorrection, ZntCorrectionNumber, numbers, Walk::number},
    {InstrumentInfo, InstrumentInfoNumber, numbers, Walk::number},
    {InstrumentSetup, InstrumentSetupNumber, numbers, Walk::number},
    {ZntCalibration, ZntCalibrationNumber, numbers, Walk::number},

    {ZntMeasurement, ZntMeasurementNumber, numbers, Walk::number},
    {ZntMeasurement, ZntMeasurementPoint, 1, Walk::none},
    {ZntMeasurement, ApplicationAndTime, 2, Walk::none},

    {CodeInstance, CodeInstanceNumber, numbers, Walk::number},
    {CodeInstance, CodeInstanceDescriptor, 1, Walk::equalKeys},
    {CodeInstance, CodeInstanceOwner, 2, Walk::forward},
    {CodeInstance, CodeInstanceTime, 3, Walk::forward},

    {AttributeInstance, AttributeInstanceNumber, numbers, Walk::number},
    {AttributeInstance, AttributeInstanceCode, 1, Walk::equalKeys},

    {RoadStationing, RoadStationingNumber, numbers, Walk::number},
    {RoadStationing, RoadStationingStation, 1, Walk::forward},
    {RoadStationing, RoadStationingSegment, 2, Walk::forward},

    {RoadStationEquation, RoadStationEquationNumber, numbers, Walk::number},
    {RoadStationEquation, RoadStationEquationLine, 3, Walk::equalKeys},

    {GpsReferenceStation, GpsReferenceStationNumber, numbers, Walk::number},
    {GpsReferenceStation, GpsReferenceStationId, 1, Walk::equalKeys},

    {Attachment, AttachmentNumber, numbers, Walk::number},
    {Attachment, AttachmentIdentifier, 1, Walk::none},

    {RoadSuperelevation, RoadSuperelevationNumber, numbers, Walk::number},
    {RoadSuperelevation, RoadSuperelevationStation, 1, Walk::forward},

    {RoadPathStation, RoadPathStationNumber, numbers, Walk::number},
    {RoadPathStation, RoadPathStationPath, 8, Walk::forward},
};

static_assert(std::ranges::is_sorted(keys, {}, &SearchKey::id));

}  // namespace

const SearchKey* searchKey(KV7_RECTYPE id, KV7_KEYTYPE key) {
  const auto [first, last] = std::ranges::equal_range(keys, id, {}, &SearchKey::id);
  const auto found =
      std::find_if(first, last, [&](const SearchKey& one) { return one.key == key; });
  return found == last ? nullptr : found;
}

}  // namespace surveyjob::storage
