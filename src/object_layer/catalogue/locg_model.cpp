#include "object_layer/catalogue/locg_model.h"

namespace ODM {

LOCGModelC::LOCGModelC(wchar_t const* name, char const* fileName, char const* originalFileName,
                       LOCGModelKindT modelKind, double lastModified)
    : name_(checkedText<MAX_LOCGMODEL_NAME_SIZE>(name)),
      fileName_(checkedText(fileName, MAX_FILE_NAME_SIZE)),
      originalFileName_(checkedText(originalFileName, MAX_FILE_NAME_SIZE)),
      modelKind_(modelKind),
      lastModified_(lastModified) {}

LOCGModelC::LOCGModelC(ObjectIdC const& id, wchar_t const* name, char const* fileName,
                       char const* originalFileName, LOCGModelKindT modelKind, double lastModified)
    : LOCGModelC(name, nullptr, nullptr, modelKind, lastModified) {
  fileName_ = cutText(fileName, MAX_FILE_NAME_SIZE);
  originalFileName_ = cutText(originalFileName, MAX_FILE_NAME_SIZE);
  becomeStored(id);
}

LOCGModelC::~LOCGModelC() = default;

}  // namespace ODM
