#include "object_layer/catalogue/geoid_model.h"

namespace ODM {

GeoidModelC::GeoidModelC(wchar_t const* name, char const* fileName, CoordSystemKindT systemKind,
                         GeodeticDatumKindT datumKind, double lastModified)
    : name_(checkedText<MAX_GEOIDMODEL_NAME_SIZE>(name)),
      fileName_(checkedText(fileName, MAX_FILE_NAME_SIZE)),
      systemKind_(systemKind),
      datumKind_(datumKind),
      lastModified_(lastModified) {}

GeoidModelC::GeoidModelC(ObjectIdC const& id, wchar_t const* name, char const* fileName,
                         CoordSystemKindT systemKind, GeodeticDatumKindT datumKind,
                         double lastModified)
    : GeoidModelC(name, nullptr, systemKind, datumKind, lastModified) {
  fileName_ = cutText(fileName, MAX_FILE_NAME_SIZE);
  becomeStored(id);
}

GeoidModelC::~GeoidModelC() = default;

}  // namespace ODM
