// Pairs of control points as records.
#include "object_layer/catalogue/control_point_pair.h"

#include "object_layer/catalogue/transformation.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Carries pairs of control points between objects and records, with the transformation they belong
// to and the residuals at the destination. Source and destination have the same structure, so
// putControlPoint and getControlPoint serve both. The record also holds undulations, which the
// objects do not know; keep takes them over from the stored record. The pairs of a transformation
// are selected by its number.
void putControlPoint(KV7_CONTROLPOINT& record, const TransformationControlPointC& point) {
  putText(record.PointID, point.getPointId());
  putSystem(record, point.getCoordinateReferenceSystem());
  record.coordinateClass = static_cast<std::uint8_t>(point.getCoordinateClass());
  putPoint(record, point.getCoordinatePoint());
  record.quality = toRecord(point.getCoordinateQuality());
}

// The undulation and its datum are left out here, and an object that is written back cannot supply
// them.
TransformationControlPointC getControlPoint(const KV7_CONTROLPOINT& record) {
  constexpr std::uint32_t longest = TransformationControlPointC::MAX_POINT_ID_SIZE;
  return TransformationControlPointC(getText<longest>(record.PointID).wcstr(),
                                     record.coordinateClass, getSystem(record), getPoint(record),
                                     toQuality(record.quality));
}

/// Objects know no undulation. The stored one stays as long as the point is at the same place.
void keepUndulation(const KV7_CONTROLPOINT& stored, KV7_CONTROLPOINT& record) {
  // The comparison is exact and looks at X and Y only. A point that moves from height 10 to 12
  // keeps its undulation, but one whose X goes from 100 to 100.001 does not get the stored one.
  if (record.X == stored.X && record.Y == stored.Y) {
    record.undulation = stored.undulation;
    record.undulationDatum = stored.undulationDatum;
  }
}

struct ControlPointPairs {
  using Object = ControlPointPairC;
  using Structure = KV7_TRF_CONTROL;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::ControlPointPair;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::ControlPointPairNumber),
      orderBy<&Structure::ulTrfNum>(KV7_KEYTYPE::TransformationNumber)};
  static constexpr DumpT dump = {">>>>>> STORED TRF_CONTROLs >>>>>\n\n",
                                 "Rec-ID | ulTrfNum | Flags | Source-Point-ID | Dest-Point-ID  | "
                                 "ResidX | ResidY | ResidZ \n",
                                 88};

  // Undulations are not set here; that is left to keep.
  static void write(const Object& pair, Structure& record) {
    record.ulTrfNum = numberOf(pair.getTransformation());
    record.Flags = static_cast<std::uint8_t>(pair.getStatus());
    putControlPoint(record.source, pair.getSourcePoint());
    putControlPoint(record.dest, pair.getDestinationPoint());
    // The residual belongs to the destination alone. Its three parts are stored one by one, and
    // read joins them in the same order.
    const CoordinatePointC& residual = pair.getDestinationResidual();
    record.ResidX = residual.x;
    record.ResidY = residual.y;
    record.ResidZ = residual.z;
  }

  // The new coordinates must already be in the record, as they decide whether the undulation still
  // applies. Source and destination are judged separately: when only the source has moved, the
  // destination keeps its value.
  static void keep(const Structure& stored, Structure& record) {
    keepUndulation(stored.source, record.source);
    keepUndulation(stored.dest, record.dest);
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<TransformationC>(id, record.ulTrfNum),
                                    record.Flags, getControlPoint(record.source),
                                    getControlPoint(record.dest),
                                    CoordinatePointC(record.ResidX, record.ResidY, record.ResidZ));
  }

  // The condition is on ulTrfNum, the field that write fills with the number of the
  // transformation.
  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection,
                      selectChildren<&Structure::ulTrfNum, CtrlPntPairParentFilterC>);
  }

  // Flags of 3 are shown as ..HP and flags of 2 as ..H. with a final dot. The point ids are cut at
  // 16 characters so that the columns stay in line.
  static std::string describe(const Structure& record) {
    return format("%6u | %8u   | ..%c%c  | %16.16s| %16.16s| %6.6f | %6.6f | %6.6f \n",
                  record.RecID, record.ulTrfNum, (record.Flags & 2) != 0 ? 'H' : '.',
                  (record.Flags & 1) != 0 ? 'P' : '.', record.source.PointID, record.dest.PointID,
                  record.ResidX, record.ResidY, record.ResidZ);
  }
};

}  // namespace

extern constinit const StoredClassT storedControlPointPair = storedClass<ControlPointPairs>();

}  // namespace ODM
