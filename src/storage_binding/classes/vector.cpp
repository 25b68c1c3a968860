// Vectors between two points as records.
#include "object_layer/survey/vector.h"

#include "object_layer/survey/technical_point.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Links a VectorC with its record. The two ends are stored as numbers of technical points, so a
// record says nothing about where these points are.
struct Vectors {
  using Object = VectorC;
  using Structure = KV7_VECTOR;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Vector;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::VectorNumber),
                                         orderBy<&Structure::VectorID>(KV7_KEYTYPE::VectorId)};
  static constexpr auto nameOf = &Object::getVectorId;
  static constexpr DumpT dump = {">>>>>> STORED VECTORS >>>>>\n\n",
                                 "VecNum | VectorID         | HDistMode | dHorizDist     \n", 55};

  static void write(const Object& vector, Structure& record) {
    putText(record.VectorID, vector.getVectorId());
    // This is only written: read() builds the vector from the mode and the distance without asking
    // for it.
    record.hasHorizontalDistance = vector.hasHorizDistance() ? 1 : 0;
    record.time = vector.getTimeStamp();
    record.basePoint = numberOf(vector.getBasePoint());
    record.slopeDefinition = static_cast<std::uint8_t>(vector.getSlopeDefKind());
    record.endPoint = numberOf(vector.getEndPoint());
    record.HDistMode = static_cast<std::uint8_t>(vector.getHorizDistMode());
    record.dHorizDist = vector.getHorizDistance();
    // The bearing is one object but four fields of the record: kind, angle, flag and accuracy, the
    // last of which goes to bearingValue4. read() puts it together in that same order.
    const Object::BearingC& bearing = vector.getBearing();
    record.bearingKind = static_cast<std::uint8_t>(bearing.kind);
    record.bearing = bearing.angle;
    record.bearingFlag = bearing.flag ? 1 : 0;
    record.bearingValue4 = bearing.accuracy;
    record.slopeAngle = vector.getSlopeAngle();
    record.slopePercentage = vector.getPercentage();
    record.horizontalComponent = vector.getH();
    record.verticalComponent = vector.getV();
    record.heightDifference = vector.getHeightDiff();
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.VectorID, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // Just the lowest bit of the flag counts: 1 and 3 give true, 0 and 2 give false. write()
    // stores nothing but 0 and 1.
    const Object::BearingC bearing{record.bearingKind, record.bearing,
                                   (record.bearingFlag & 1) != 0, record.bearingValue4};
    // The order is not that of write(): the slope angle comes after the height difference here,
    // but before the percentage there. Go by the constructor when a value is added.
    return std::make_unique<Object>(
        id, getText<Object::MAX_VECTOR_ID_SIZE>(record.VectorID).wcstr(),
        referenceTo<TechnicalPointC>(id, record.basePoint),
        referenceTo<TechnicalPointC>(id, record.endPoint), record.HDistMode, record.dHorizDist,
        bearing, record.slopeDefinition, record.slopePercentage, record.horizontalComponent,
        record.verticalComponent, record.heightDifference, record.slopeAngle, record.time);
  }

  // Four decimals take more room than the width of 4 asks for: 12.5 is printed as 12.5000, and
  // longer numbers push the rest of the line to the right.
  static std::string describe(const Structure& record) {
    return format("  %3u  | %16s | %9u | %4.4f  \n", record.VecNum, record.VectorID,
                  record.HDistMode, record.dHorizDist);
  }
};

}  // namespace

extern constinit const StoredClassT storedVector = storedClass<Vectors>();

}  // namespace ODM
