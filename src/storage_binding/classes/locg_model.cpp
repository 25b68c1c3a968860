// Local-grid models as records.
#include "object_layer/catalogue/locg_model.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Recipe from which storedClass<LocalGridModels>() builds the entry below. write and read mirror
// each other over the name, both file names, the kind and the modification time, so a field added
// to one needs its counterpart in the other.
struct LocalGridModels {
  using Object = LOCGModelC;
  using Structure = KV7_LOCG;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::LocalGridModel;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::LocalGridModelNumber),
      orderBy<&Structure::name>(KV7_KEYTYPE::LocalGridModelName)};
  static constexpr auto nameOf = &Object::getName;

  static void write(const Object& model, Structure& record) {
    record.modificationTime = model.getLastModified();
    putText(record.name, model.getName());
    putBytes(record.fileName, model.getFileName());
    putBytes(record.originalFileName, model.getOriginalFileName());
    // The kind is kept in one byte; a value above 255 would be cut and come back as another kind.
    record.modelKind = static_cast<std::uint8_t>(model.getModelKind());
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.name, name); }

  // The constructor arguments go by position. The wide name comes from a temporary, so its pointer
  // is good only until this statement ends.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id,
                                    getText<Object::MAX_LOCGMODEL_NAME_SIZE>(record.name).wcstr(),
                                    getBytes(record.fileName), getBytes(record.originalFileName),
                                    record.modelKind, record.modificationTime);
  }
};

}  // namespace

extern constinit const StoredClassT storedLOCGModel = storedClass<LocalGridModels>();

}  // namespace ODM
