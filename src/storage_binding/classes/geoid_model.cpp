// Geoid models as records.
#include "object_layer/catalogue/geoid_model.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

struct GeoidModels {
  using Object = GeoidModelC;
  using Structure = KV7_GEOIDMODEL;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::GeoidModel;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::GeoidModelNumber),
                                         orderBy<&Structure::name>(KV7_KEYTYPE::GeoidModelName)};
  static constexpr auto nameOf = &Object::getName;
  static constexpr std::uint8_t onlyKind = 2;

  static void write(const Object& model, Structure& record) {
    record.modificationTime = model.getLastModified();
    record.DatmK = static_cast<std::uint8_t>(model.getDatumKind());
    record.CSysK = static_cast<std::uint8_t>(model.getSystemKind());
    record.kind = onlyKind;
    putText(record.name, model.getName());
    putBytes(record.fileName, model.getFileName());
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.name, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(
        id, getText<Object::MAX_GEOIDMODEL_NAME_SIZE>(record.name).wcstr(),
        getBytes(record.fileName), record.CSysK, record.DatmK, record.modificationTime);
  }
};

}  // namespace

extern constinit const StoredClassT storedGeoidModel = storedClass<GeoidModels>();

}  // namespace ODM
