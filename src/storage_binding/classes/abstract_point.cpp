// Abstract points as records: the part of a point record that holds its identity.
#include "object_layer/survey/abstract_point.h"

#include "storage_binding/conversions.h"
#include "storage_binding/point_mappers.h"
#include "storage_library/schema/record_values.h"

namespace ODM {

namespace {

// Carries abstract points between objects and the point information records, in which write puts
// the name and the status and from which read makes the object again. The status shares its field
// with bits of the library, so both directions mask these out: they never get from an object into
// a record, nor from a record into an object.
struct AbstractPoints {
  using Object = AbstractPointC;
  using Structure = KV7_PNTINFO;
  using Filter = KV7_PNTFILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::PointInfo;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::PointNumber)};
  static constexpr auto nameOf = &Object::getPointId;

  /// The status shares its field with flags of the library.
  static constexpr std::uint16_t libraryFlags =
      surveyjob::storage::hasIdentity | surveyjob::storage::hasCoordinate;

  static void write(const Object& point, Structure& record) {
    // The id is put into a zeroed buffer and copied with its full 49 bytes, so that a shorter id
    // leaves nothing of a longer one behind it.
    char id[49] = {};
    putId(id, point.getPointId());
    std::memcpy(record.PointID, id, sizeof id);
    record.InfFlg = static_cast<std::uint16_t>(point.getStatus() & ~std::uint32_t{libraryFlags});
  }

  // Only the id is replaced; the flags stay as they are.
  static void makeWay(Structure& record, const char* name) { putBytes(record.PointID, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, getText<Object::MAX_POINT_ID_SIZE>(record.PointID),
                                    record.InfFlg & ~std::uint32_t{libraryFlags});
  }

  static std::unique_ptr<ClassMapperI> makeMapper(KV7StorageC& storage,
                                                  const StoredClassT& stored) {
    return std::make_unique<KV7AbstractPointMapperC>(storage, stored);
  }
  static bool isWrittenLast(const Object& point) {  // when its positions are gone
    return (point.getStatus() & Object::markedDeleted) != 0;
  }
};

}  // namespace

extern constinit const StoredClassT storedAbstractPoint = storedClass<AbstractPoints>();

}  // namespace ODM
