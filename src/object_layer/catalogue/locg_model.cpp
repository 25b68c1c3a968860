/*
 * Builds grid-model objects in two ways: from a caller's values, where all texts pass through
 * checkedText, and from storage, where the file names pass through cutText instead and the object
 * takes its id last.
 */
#include "object_layer/catalogue/locg_model.h"

namespace ODM {

LOCGModelC::LOCGModelC(const wchar_t* name, const char* fileName, const char* originalFileName,
                       LOCGModelKindT modelKind, double lastModified)
    : name_(checkedText<MAX_LOCGMODEL_NAME_SIZE>(name)),
      fileName_(checkedText(fileName, MAX_FILE_NAME_SIZE)),
      originalFileName_(checkedText(originalFileName, MAX_FILE_NAME_SIZE)),
      modelKind_(modelKind),
      lastModified_(lastModified) {}

LOCGModelC::LOCGModelC(const ObjectIdC& id, const wchar_t* name, const char* fileName,
                       const char* originalFileName, LOCGModelKindT modelKind, double lastModified)
    : LOCGModelC(name, nullptr, nullptr, modelKind, lastModified) {
  // The delegated constructor got null for both file names, so the stored ones never meet
  // checkedText; the model's name still does.
  fileName_ = cutText(fileName, MAX_FILE_NAME_SIZE);
  originalFileName_ = cutText(originalFileName, MAX_FILE_NAME_SIZE);
  becomeStored(id);
}

}  // namespace ODM
