// Lines, areas and groups of points as records. The record is a class: it shares the geometry with
// whoever asks for it.
#include "object_layer/catalogue/feature.h"

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/feature_filters.h"
#include "object_layer/survey/application.h"
#include "storage_binding/conversions.h"
#include "storage_binding/errors.h"
#include "storage_binding/selection.h"
#include "storage_library/features/feature_functions.h"

namespace ODM {

namespace {

void selectGeometryTypes(const FeatureGeometryTypeFilterC& filter, SelectionC& selection) {
  constexpr std::uint8_t types[] = {0, 1,  2,  3,  4,  5,  6,  7,  8,
                                    9, 10, 11, 12, 14, 15, 16, 17, 19};  // from the lowest bit on
  const std::uint32_t mask = filter.getGeometryType();
  if (mask >> std::size(types) != 0) {
    raise(ERR_Invalid_Enum_Value);
  }
  if (mask == 0) {
    return;
  }
  std::vector<std::uint32_t> chosen;
  for (std::size_t bit = 0; bit < std::size(types); ++bit) {
    if ((mask >> bit & 1) != 0) {
      chosen.push_back(types[bit]);
    }
  }
  if (chosen.size() == 1 && !filter.getExclusionMode()) {
    selection.equal<&KV7_FEATURE::geometryType>(chosen.front());
    return;
  }
  auto& features = selection.inLibrary<KV7_FEATUREFILTER>();
  features.geometryTypeMode = filter.getExclusionMode() ? 2 : 1;
  features.geometryTypeCount = static_cast<std::uint16_t>(chosen.size());
  std::ranges::copy(chosen, features.geometryTypes);
}

void selectFeatureTypes(const FeatureTypeFilterC& filter, SelectionC& selection) {
  const std::uint32_t count = filter.getCount();
  if (count == 0) {
    return;
  }
  auto& features = selection.inLibrary<KV7_FEATUREFILTER>();
  if (count > std::size(features.featureTypes)) {
    raise(ERR_Too_Many_Filter_Values);
  }
  features.featureTypeMode = filter.getExclusionMode() ? 2 : 1;
  features.featureTypeCount = static_cast<std::uint16_t>(count);
  for (std::uint32_t i = 0; i < count; ++i) {
    features.featureTypes[i] = static_cast<std::uint8_t>(filter.getFeatureTypeAt(i));
  }
}

void selectStatus(const FeatureStatusFilterC& filter, SelectionC& selection) {
  constexpr std::uint32_t known = 0xEE86;
  auto& features = selection.inLibrary<KV7_FEATUREFILTER>();
  selectBits(filter.getPositiveMask(), known, true, features.positiveStatusMode,
             features.positiveStatusMask);
  selectBits(filter.getNegativeMask(), known, false, features.negativeStatusMode,
             features.negativeStatusMask);
}

void selectRectangle(const FeatureRectangleFilterC& filter, SelectionC& selection) {
  if (filter.checkConsistency() == FeatureRectangleFilterC::CR_No_Position) {
    raise(ERR_Wrong_Coordinate_System);
  }
  KV7_FILTERRECTANGLE& rectangle = selection.inLibrary<KV7_FEATUREFILTER>().rectangles[0];
  rectangle.isSet = 1;
  putRectangle(rectangle.rectangle, filter.getRectangle());
  selection.few(FeatureTypes::SC_SPATIAL);
  using enum GMP::GeometryBaseC::TypeT;
  for (const auto notOnMap : {Unknown, Point, TerrainModel}) {
    selection.fewBesides<&KV7_FEATURE::geometryType>(notOnMap);
  }
}

void selectGroups(const FeatureCodeGroupFilterC& filter, SelectionC& selection) {
  const auto groups = numbersOf(filter, &FeatureCodeGroupFilterC::getCodeGroupAt);
  if (!groups.empty()) {
    auto& features = selection.inLibrary<KV7_FEATUREFILTER>();
    features.codeGroupCount = static_cast<std::uint32_t>(groups.size());
    features.codeGroups = selection.keep(groups);
  }
}

void selectCodes(const FeatureCodeDescriptorFilterC& filter, SelectionC& selection) {
  const auto codes = numbersOf(filter, &FeatureCodeDescriptorFilterC::getCodeDescriptorAt);
  if (!codes.empty()) {
    auto& features = selection.inLibrary<KV7_FEATUREFILTER>();
    features.codeDescriptorCount = static_cast<std::uint32_t>(codes.size());
    features.codeDescriptors = selection.keep(codes);
  }
}

void selectApplication(const FeatureApplicationFilterC& filter, SelectionC& selection) {
  selection.parent<&KV7_FEATUREDATA::ApplN>(numberOf(filter.getApplication()));
}

// The status says what is wrong: the file of large geometries may be missing, or its bytes damaged.
[[noreturn]] void raiseGeometryError(const char* action, const char* function, short status) {
  throwStorageError(0,
                    format("Cannot %s geometry reference; KV7_FEATURE.%s() returns %d \n", action,
                           function, status),
                    ERR_Invalid_Reference);
}

struct Features {
  using Object = FeatureC;
  using Structure = KV7_FEATURE;
  using Filter = KV7_FEATUREFILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Feature;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::FeatureNumber),
      orderBy<&Structure::FeatId>(KV7_KEYTYPE::FeatureId),
      orderBy<&Structure::creationTime>(KV7_KEYTYPE::FeatureCreationTime),
      orderBy<&Structure::modificationTime>(KV7_KEYTYPE::FeatureModificationTime),
      orderBy<&Structure::ApplN, &Structure::creationTime>(KV7_KEYTYPE::FeatureApplicationTime),
      orderBy<&Structure::geometryType, &Structure::FeaTy, &Structure::FeatId>(
          KV7_KEYTYPE::FeatureTypes),
      byNumber(KV7_KEYTYPE::Spatial)};
  static constexpr auto nameOf = &Object::getFeatureId;
  static constexpr DumpT dump = {
      ">>>>>> STORED Features >>>>>\n\n",
      "FeatNu |  FeatId   | ApplN | FeaTy | Color | PntKi | Status    | Time \n", 74};

  static void write(const Object& feature, Structure& record) {
    if (const short status = record.SetGeometry(feature.getGeometry().get()); status != KV7_OK) {
      raiseGeometryError("store", "SetGeometry", status);
    }
    putText(record.FeatId, feature.getFeatureId());
    record.status = feature.getStatus();
    record.ApplN = numberOf(feature.getCreatorApplication());
    record.creationTime = feature.getCreationTime();
    record.modificationTime = feature.getModificationTime();
    record.FeaTy = feature.getFeatureType();
    record.storedPointKind = static_cast<std::uint8_t>(feature.getStoredPointKind());
    record.displayAttributes = toRecord(feature.getDisplayAttributes());
    record.geometryType = feature.getGeometryType();
  }

  static void writeParts(const Object& feature, Structure& record) {
    putResult(record.blobSize, record.blob, feature.peekGenericResult());
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.FeatId, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // The record, which others share, does not get the live geometry: callers may change that.
    surveyjob::storage::StoredGeometry stored;
    Object::GeometryPtrC geometry;
    switch (const short status = surveyjob::storage::readGeometry(record, stored)) {
      case KV7_OK:
        geometry = stored.geometry;
        break;
      case KV7_NO_MORE_RECORDS:
        break;
      case KV7_NO_MEMORY:
        raise(ERR_No_Memory);
      default:
        raiseGeometryError("read", "GetGeometry", status);
    }
    return std::make_unique<Object>(
        id, getText<Object::MAX_FEATURE_ID_SIZE>(record.FeatId),
        referenceTo<ApplicationC>(id, record.ApplN), record.creationTime, record.modificationTime,
        record.FeaTy, record.storedPointKind, record.status, toAttributes(record.displayAttributes),
        getResult(id, record.blobSize, record.blob), geometry,
        static_cast<std::uint32_t>(record.GetClosestGeometryPart()),
        static_cast<Object::GeometryTypeT>(record.geometryType));
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectStatus, selectGeometryTypes, selectFeatureTypes,
                      selectRectangle, selectGroups, selectCodes, selectApplication);
  }

  static std::string describe(const Structure& record) {
    const std::uint32_t bits = record.status;
    const std::string status = flagLetters(bits >> 1, "RL") + flagLetters(bits >> 7, "I") +
                               flagLetters(bits >> 9, "WTS") + flagLetters(bits >> 13, "123");
    return format("  %3u  | %8s  |  %3u  |  %3d  |  %3d  |  %3d  | %s | %4.4f \n", record.key,
                  record.FeatId, record.ApplN, record.FeaTy, record.displayAttributes.first,
                  record.storedPointKind, status.c_str(), record.creationTime);
  }
};

}  // namespace

extern constinit const StoredClassT storedFeature = storedClass<Features>();

}  // namespace ODM
