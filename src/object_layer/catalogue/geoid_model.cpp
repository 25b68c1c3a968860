#include "object_layer/catalogue/geoid_model.h"

namespace ODM {

GeoidModelC::GeoidModelC(const wchar_t* name, const char* fileName, CoordSystemKindT systemKind,
                         GeodeticDatumKindT datumKind, double lastModified)
    : name_(checkedText<MAX_GEOIDMODEL_NAME_SIZE>(name)),
      fileName_(checkedText(fileName, MAX_FILE_NAME_SIZE)),
      systemKind_(systemKind),
      datumKind_(datumKind),
      lastModified_(lastModified) {}

GeoidModelC::GeoidModelC(const ObjectIdC& id, const wchar_t* name, const char* fileName,
                         CoordSystemKindT systemKind, GeodeticDatumKindT datumKind,
                         double lastModified)
    : GeoidModelC(name, nullptr, systemKind, datumKind, lastModified) {
  fileName_ = cutText(fileName, MAX_FILE_NAME_SIZE);
  becomeStored(id);
}

}  // namespace ODM
