// Reference ellipsoids as records.
#include "object_layer/catalogue/ellipsoid.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

struct Ellipsoids {
  using Object = EllipsoidC;
  using Structure = KV7_REFELLIPS;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Ellipsoid;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::EllipsoidNumber),
                                         orderBy<&Structure::name>(KV7_KEYTYPE::EllipsoidName)};
  static constexpr auto nameOf = &Object::getName;

  static void write(const Object& ellipsoid, Structure& record) {
    record.modificationTime = ellipsoid.getLastModified();
    record.status = static_cast<std::uint8_t>(ellipsoid.getStatus());
    putText(record.name, ellipsoid.getName());
    record.semiMajorAxis = ellipsoid.getSemiMajorAxis();
    record.flattening = ellipsoid.getFlattening();
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.name, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(
        id, getText<Object::MAX_ELLIPSOID_NAME_SIZE>(record.name).wcstr(), record.semiMajorAxis,
        record.flattening, record.modificationTime, record.status);
  }
};

}  // namespace

extern constinit const StoredClassT storedEllipsoid = storedClass<Ellipsoids>();

}  // namespace ODM
