// Technical points as records. A record holds a position, the identity of its abstract point, or
// both; here those with a position count.
#include "object_layer/survey/technical_point.h"

#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "storage_binding/classes/technical_point_filters.h"
#include "storage_binding/conversions.h"
#include "storage_binding/measurement_container.h"
#include "storage_binding/point_mappers.h"
#include "storage_binding/selection.h"
#include "storage_library/points/point_functions.h"

namespace ODM {

namespace {

// This bit tells whether the undulation in the record is valid. It is the only bit of flags that
// objects know about; TechnicalPoints::keep carries the others over from the stored record.
constexpr std::uint8_t hasUndulation = 2;  // KV7_COORD::flags
constexpr std::uint8_t noUndulation = 0;

// A member pointer cannot name a field inside the nested info or coord, so orderBy gets functions
// like this one and timeStamp as its key parts.
auto& pointId(KV7_PNTCOORD& record) {
  return record.info.PointID;
}
auto& timeStamp(KV7_PNTCOORD& record) {
  return record.coord.Time;
}

void putPosition(KV7_COORD& record, const PositionC& position) {
  putSystem(record, position.system);
  putPoint(record, position.point);
  // Value and datum of the undulation are written even when it is not valid. The flag alone
  // decides on reading, so it must be set together with them.
  record.flags = position.undulation.isValid() ? hasUndulation : noUndulation;
  record.undulation = position.undulation.getUndulation();
  record.undulationDatum = static_cast<std::uint8_t>(position.undulation.getGeodeticDatum());
  record.coordinateClass = static_cast<std::uint8_t>(position.coordinateClass);
  record.attribute2 = static_cast<std::uint8_t>(position.attribute2);
  record.attribute4 = static_cast<std::uint8_t>(position.attribute4);
  record.attribute5 = static_cast<std::uint8_t>(position.attribute5);
  record.instrumentGroup = static_cast<std::uint8_t>(position.instrumentGroup);
  record.quality = toRecord(position.quality);
}

// Inverse of putPosition: an attribute added to one has to be added to the other, or it is lost on
// the way through the record.
PositionC getPosition(const KV7_COORD& record) {
  PositionC position;
  position.system = getSystem(record);
  position.point = getPoint(record);
  position.quality = toQuality(record.quality);
  position.undulation = {record.undulation, record.undulationDatum,
                         (record.flags & hasUndulation) != 0};
  position.coordinateClass = record.coordinateClass;
  position.attribute2 = record.attribute2;
  position.instrumentGroup = record.instrumentGroup;
  position.attribute4 = record.attribute4;
  position.attribute5 = record.attribute5;
  return position;
}

/// A letter for each bit that is set.
std::string letters(std::uint32_t bits, std::initializer_list<std::pair<std::uint32_t, char>> all) {
  std::string text;
  for (const auto& [bit, letter] : all) {
    // The dot holds the place of a clear bit, so the text has a fixed length. With the status list
    // in describe, 0x11 gives "RD...".
    text += (bits & bit) != 0 ? letter : '.';
  }
  return text;
}

// The record has two halves: coord with the position, filled by write, and info with the identity
// of the abstract point, filled by writeKey. References to the abstract point and the creating
// application are stored as numbers in coord.
struct TechnicalPoints {
  using Object = TechnicalPointC;
  using Structure = KV7_PNTCOORD;
  using Filter = KV7_PNTFILTER;
  static constexpr std::string_view name = "TechPoint";
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Point;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::PointNumber), orderBy<pointId>(KV7_KEYTYPE::PointId, false),
      orderBy<timeStamp>(KV7_KEYTYPE::CoordinateTime, false),
      orderBy<applicationNumber, timeStamp>(KV7_KEYTYPE::ApplicationAndTime, false),
      byNumber(KV7_KEYTYPE::Spatial)};
  static constexpr DumpT dump = {
      ">>>>>> STORED POINTS >>>>>\n\n",
      "PntNum | PointID | InfFlg | APntNum | MdbRecNum | BLB |AvgFlg| TPStat | CSysK | DatmK | "
      "HghtK | QuCls | ApNum | InstG |  Time    |    X     |    Y     |    Z      \n",
      173};

  // A point has no name of its own but shows the id of its abstract point. Without one the result
  // is an empty string, not null.
  static const wchar_t* nameOf(const Object& point) {
    const AbstractPointC* const abstractPoint = point.getAbstractPoint().ptr();
    return abstractPoint ? abstractPoint->getPointId() : L"";
  }

  static void write(const Object& point, Structure& record) {
    KV7_COORD& coord = record.coord;
    coord.PntNum = point.getObjectId().getUniqueId();
    coord.APntNum = numberOf(point.getAbstractPoint());
    coord.ApNum = numberOf(point.getCreatorApplication());
    // Only a container of this storage's own class can put its link into the record. The cast
    // gives null for another class as well as for a missing container, and the link is then left
    // alone.
    if (const auto* const container =
            dynamic_cast<const KV7GPSMeasDataContainerC*>(point.getGPSMeasDataContainer())) {
      container->putLink(coord);
    }
    coord.status = point.getStatus();
    coord.averagingStatus = static_cast<std::uint16_t>(point.getAveragingStatus());
    coord.Time = point.getTimeStamp();
    putPosition(coord, point.getPosition());
  }

  static void writeParts(const Object& point, Structure& record) {
    putResult(record.coord.blobSize, record.coord.blob, point.peekGenericResult());
  }

  // Rescues fields that the object does not hold and that an update would otherwise wipe out. It
  // has to run after write, since the old flags are added to the new ones: stored flags of 7 and
  // new flags of 0 give 5, because the undulation bit comes from the object alone.
  static void keep(const Structure& stored, Structure& record) {
    const KV7_COORD& before = stored.coord;
    KV7_COORD& coord = record.coord;
    coord.flags |= before.flags & ~hasUndulation;
    coord.session = before.session;
    coord.transformationSet = before.transformationSet;
    coord.spareKind = before.spareKind;
    coord.spareValue1 = before.spareValue1;
    coord.spareValue2 = before.spareValue2;
    coord.spareValue3 = before.spareValue3;
  }

  /// When it was deleted: lines that it was taken out of must not seem to have lost it before. A
  /// new one was in none.
  static bool isWrittenLast(const Object& point) {
    return point.getObjectId().getUniqueId() != 0 && (point.getStatus() & Object::logDeleted) != 0;
  }

  /// Points are found by the id of their abstract point, too.
  static void writeKey(const Object& point, Structure& record, CompareTypeEnumT) {
    // The entry for abstract points does the writing, so the id looks in info exactly as that
    // class stores it. Without an abstract point info stays as it is.
    if (const AbstractPointC* const abstractPoint = point.getAbstractPoint().ptr()) {
      storedClass(ClassTraits<AbstractPointC>::id)->write(*abstractPoint, &record.info);
    }
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    const KV7_COORD& coord = record.coord;
    std::unique_ptr<GPSMeasDataContainerC> measurement;
    // The container is created only for a record with a link; otherwise the object gets a null
    // pointer and so knows that there is no measurement.
    if (surveyjob::storage::isLinked(coord)) {
      measurement = std::make_unique<KV7GPSMeasDataContainerC>(id.getDatabase(), &coord, nullptr);
    }
    return std::make_unique<Object>(
        id, referenceTo<AbstractPointC>(id, coord.APntNum), getPosition(coord), coord.Time,
        referenceTo<ApplicationC>(id, coord.ApNum), coord.status, coord.averagingStatus,
        getResult(id, coord.blobSize, coord.blob), std::move(measurement));
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectTechnicalPoints(filter, selection);
  }
  static void complete(SelectionC& selection, const AnyFilterC* filter) {
    completeTechnicalPoints(selection, filter);
  }

  // The count comes back through number, while the returned short is the result of onJob.
  // Coordinates are counted, because records that hold only an abstract point do not belong to
  // this class.
  static short count(short handle, std::uint32_t& number) {
    return surveyjob::storage::onJob(
        handle, [&](surveyjob::storage::Job& job) { return countCoordinates(job, number); });
  }

  static std::unique_ptr<ClassMapperI> makeMapper(KV7StorageC& storage,
                                                  const StoredClassT& stored) {
    return std::make_unique<KV7TechPointMapperC>(storage, stored);
  }

  static std::string describe(const Structure& record) {
    const auto& [info, coord] = record;
    // The first character decides for both: if it is zero, two dots are printed, so an absent link
    // shows as "o..+".
    const auto link = [&](int i) { return coord.mdbLink[0] != 0 ? coord.mdbLink[i] : '.'; };
    // The order of the bits in the braces is the order of the printed letters, not that of their
    // values: an InfFlg of 0x8001 prints ".T.D.". The temporary strings behind c_str() live until
    // format has returned.
    return format(
        "%6u | %-7s | %s  |  %6u | o%c%c+%5u |  %c  |  %s  | %s  |  %2u   |  %2u   |  %2u   |  %2u "
        "  |  %3u  |  %3u  | % 8.3f | % 8.3f | % 8.3f | % 8.3f \n",
        info.APntNum, info.PointID,
        letters(info.InfFlg, {{0x4000, 'A'}, {0x8000, 'T'}, {2, 'R'}, {1, 'D'}, {4, 'I'}}).c_str(),
        coord.APntNum, link(0), link(1), coord.MdbRecNum, coord.blobSize != 0 ? 'B' : '-',
        letters(coord.averagingStatus, {{1, 'N'}, {2, 'A'}}).c_str(),
        letters(coord.status, {{0x10, 'R'}, {1, 'D'}, {2, 'X'}, {4, 'S'}, {8, '+'}}).c_str(),
        coord.CSysK, coord.DatmK, coord.HghtK, coord.coordinateClass, coord.ApNum,
        coord.instrumentGroup, coord.Time, coord.X, coord.Y, coord.Z);
  }
};

}  // namespace

extern constinit const StoredClassT storedTechnicalPoint = storedClass<TechnicalPoints>();

}  // namespace ODM
