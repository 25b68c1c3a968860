// The local-grid model of a coordinate system: a file of grid corrections.
#pragma once

#include <string>

#include "object_layer/core/persistent.h"

namespace ODM {

// Holds names, a kind and a time; it neither opens the file nor reads a grid. The setters hand
// their field to a helper of PersistentC instead of assigning it, and a new setter should go the
// same way.
class LOCGModelC : public PersistentC<LOCGModelC> {
public:
  using LOCGModelKindT = LOCGModelTypes::LOCGModelKindT;
  // A template argument of the text type, so this limit is fixed at compile time; the file names
  // get theirs as an argument of each call.
  static constexpr std::uint32_t MAX_LOCGMODEL_NAME_SIZE = 32;
  static constexpr std::size_t MAX_FILE_NAME_SIZE = 240;

  LOCGModelC() = default;
  LOCGModelC(const wchar_t* name, const char* fileName, const char* originalFileName,
             LOCGModelKindT modelKind, double lastModified);
  /// From storage. File names that are too long are cut.
  LOCGModelC(const ObjectIdC& id, const wchar_t* name, const char* fileName,
             const char* originalFileName, LOCGModelKindT modelKind, double lastModified);

  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { setText(name_, name); }
  // The pointer leads into the object's own string: setFileName or the end of the object can make
  // it invalid, so copy the text to keep it.
  const char* getFileName() const { return fileName_.c_str(); }
  void setFileName(const char* name) { setText(fileName_, name, MAX_FILE_NAME_SIZE); }
  const char* getOriginalFileName() const { return originalFileName_.c_str(); }
  void setOriginalFileName(const char* name) {
    setText(originalFileName_, name, MAX_FILE_NAME_SIZE);
  }
  LOCGModelKindT getModelKind() const { return modelKind_; }
  void setModelKind(LOCGModelKindT kind) { set(modelKind_, kind); }
  double getLastModified() const { return lastModified_; }
  void setLastModified(double time) { set(lastModified_, time); }

private:
  WStringC<MAX_LOCGMODEL_NAME_SIZE> name_;
  std::string fileName_;
  std::string originalFileName_;
  LOCGModelKindT modelKind_ = 0;
  double lastModified_ = 0;
};

}  // namespace ODM
