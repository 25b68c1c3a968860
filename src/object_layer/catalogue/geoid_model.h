// The geoid model of a coordinate system: a file of undulations.
#pragma once

#include <string>

#include "object_layer/core/persistent.h"

namespace ODM {

class GeoidModelC : public PersistentC<GeoidModelC> {
public:
  using CoordSystemKindT = CoordinateReferenceSystemC::CoordSystemKindT;
  using GeodeticDatumKindT = CoordinateReferenceSystemC::GeodeticDatumKindT;
  static constexpr std::uint32_t MAX_GEOIDMODEL_NAME_SIZE = 32;
  static constexpr std::size_t MAX_FILE_NAME_SIZE = 240;

  GeoidModelC() = default;
  GeoidModelC(const wchar_t* name, const char* fileName, CoordSystemKindT systemKind,
              GeodeticDatumKindT datumKind, double lastModified);
  /// From storage. A file name that is too long is cut.
  GeoidModelC(const ObjectIdC& id, const wchar_t* name, const char* fileName,
              CoordSystemKindT systemKind, GeodeticDatumKindT datumKind, double lastModified);

  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { setText(name_, name); }
  const char* getFileName() const { return fileName_.c_str(); }
  void setFileName(const char* name) { setText(fileName_, name, MAX_FILE_NAME_SIZE); }
  CoordSystemKindT getSystemKind() const { return systemKind_; }
  void setSystemKind(CoordSystemKindT kind) { set(systemKind_, kind); }
  GeodeticDatumKindT getDatumKind() const { return datumKind_; }
  void setDatumKind(GeodeticDatumKindT kind) { set(datumKind_, kind); }
  double getLastModified() const { return lastModified_; }
  void setLastModified(double time) { set(lastModified_, time); }

private:
  WStringC<MAX_GEOIDMODEL_NAME_SIZE> name_;
  std::string fileName_;
  CoordSystemKindT systemKind_ = 2;
  GeodeticDatumKindT datumKind_ = 0;
  double lastModified_ = 0;
};

}  // namespace ODM
