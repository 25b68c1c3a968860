// The rows of the record classes, and what the compiler checks about them.
#include "storage_library/schema/record_class.h"

#include <algorithm>
#include <array>

#include "storage_library/schema/code_fields.h"
#include "storage_library/schema/coordinate_system_fields.h"
#include "storage_library/schema/feature_fields.h"
#include "storage_library/schema/instrument_fields.h"
#include "storage_library/schema/keys.h"
#include "storage_library/schema/point_fields.h"
#include "storage_library/schema/stored_forms.h"

namespace surveyjob::storage {
namespace {

using enum KV7_RECTYPE;

// ---- The fixed templates

constexpr std::array reservationFields = {
    keyed(plainField('P', offsetof(KeyReservationRecord, recordClass)), 1, 5),
    plainField('N', offsetof(KeyReservationRecord, format)),
    plainField('N', offsetof(KeyReservationRecord, secondFormat)),
    plainField('N', offsetof(KeyReservationRecord, zeros[0])),
    plainField('N', offsetof(KeyReservationRecord, zeros[1])),
    plainField('N', offsetof(KeyReservationRecord, zeros[2])),
    plainField('N', offsetof(KeyReservationRecord, zeros[3])),
    partField(offsetof(KeyReservationRecord, spare.size),
              offsetof(KeyReservationRecord, spare.data)),
};
constexpr std::array directoryNameFields = {
    keyed(textField(offsetof(DirectoryRecord, directory), 240), 1, 0, 'U'),
};
constexpr std::array projectFields = {
    keyed(textField(offsetof(ProjectNameRecord, fileName), 240), 2, 0),
    keyed(plainField('U', offsetof(ProjectNameRecord, directoryNumber)), 3, 10),
    plainField('U', offsetof(ProjectNameRecord, projectNumber)),
    plainField('U', offsetof(ProjectNameRecord, listKind)),
};

// ---- Texts that callers fill

constexpr TextLimit pointTexts[] = {{offsetof(KV7_PNTINFO, PointID), 49}};
constexpr TextLimit featureTexts[] = {{offsetof(KV7_FEATUREDATA, FeatId), 49}};
constexpr TextLimit featureResultTexts[] = {{offsetof(KV7_FEATURE_RESULTS, Role), 17}};
constexpr TextLimit codeGroupTexts[] = {{offsetof(KV7_CODEGROUP, CGrpName), 97}};
constexpr TextLimit codeDescriptorTexts[] = {{offsetof(KV7_CODE_DESCRIPTOR, CDeID), 49},
                                             {offsetof(KV7_CODE_DESCRIPTOR, CDeDescr), 97, true}};
constexpr TextLimit attributeDescriptorTexts[] = {{offsetof(KV7_ATTRIB_DESCRIPTOR, ADeName), 97}};
constexpr TextLimit transformationSetTexts[] = {{offsetof(KV7_TRFSET, name), 97}};
constexpr TextLimit transformationTexts[] = {{offsetof(KV7_TRANSFORM, name), 97}};
constexpr TextLimit mapProjectionTexts[] = {{offsetof(KV7_MAPPRJ, name), 97}};
constexpr TextLimit ellipsoidTexts[] = {{offsetof(KV7_REFELLIPS, name), 97}};
constexpr TextLimit geoidModelTexts[] = {{offsetof(KV7_GEOIDMODEL, name), 97},
                                         {offsetof(KV7_GEOIDMODEL, fileName), 241, true}};
constexpr TextLimit controlPointPairTexts[] = {{offsetof(KV7_TRF_CONTROL, dest.PointID), 49},
                                               {offsetof(KV7_TRF_CONTROL, source.PointID), 49}};
constexpr TextLimit localGridModelTexts[] = {{offsetof(KV7_LOCG, name), 97},
                                             {offsetof(KV7_LOCG, fileName), 241, true},
                                             {offsetof(KV7_LOCG, originalFileName), 241, true}};
constexpr TextLimit pointResultTexts[] = {{offsetof(KV7_PNT_RESULTS, Role), 17}};
constexpr TextLimit applicationTexts[] = {{offsetof(KV7_APPLICATION, ApplID), 97}};
constexpr TextLimit vectorTexts[] = {{offsetof(KV7_VECTOR, VectorID), 49}};
constexpr TextLimit instrumentInfoTexts[] = {
    {offsetof(KV7_INSTRUMENT_INFO, InstId), 49, true},
    {offsetof(KV7_INSTRUMENT_INFO, InstTy), 17, true},
    {offsetof(KV7_INSTRUMENT_INFO, family), 17, true},
    {offsetof(KV7_INSTRUMENT_INFO, serialNumber), 17, true},
    {offsetof(KV7_INSTRUMENT_INFO, edmSerialNumber), 17, true}};
constexpr TextLimit measurementTexts[] = {{offsetof(KV7_ZNT_MEASUREMENT, reflectorName), 49, true}};
constexpr TextLimit referenceStationTexts[] = {
    {offsetof(KV7_GPS_REFERENCESTATION, antennaName), 91, true}};
constexpr TextLimit attachmentTexts[] = {{offsetof(KV7_ATTACHMENT, attachedFile), 241, true},
                                         {offsetof(KV7_ATTACHMENT, Identifier), 49, true}};

// ---- The rows

struct Shape {
  std::uint16_t record, structure, offset = 0;
};
/// A record that begins with the caller's structure.
template <class Record, class Structure = Record>
constexpr Shape shape{sizeof(Record), sizeof(Structure)};

template <std::size_t size>
constexpr RecordClass row(KV7_RECTYPE id, int file, int typeCode, int counter,
                          const std::array<IDX_FIELD, size>& fields, Shape shape,
                          std::span<const TextLimit> texts = {},
                          Status (*complete)(void*) = nullptr, Status (*resolve)(void*) = nullptr) {
  return {.id = id,
          .file = static_cast<std::uint8_t>(file),
          .typeCode = static_cast<std::uint8_t>(typeCode),
          .counter = static_cast<std::int8_t>(counter),
          .fields = fields,
          .texts = texts,
          .recordSize = shape.record,
          .structureSize = shape.structure,
          .structureOffset = shape.offset,
          .completeRecord = complete,
          .resolveRecord = resolve};
}

constexpr int none = RecordClass::notCounted;

/// Class, file, record-type code, counter, ...
constexpr std::array table = {
    row(Session, 0, 20, none, sessionFields, shape<SessionRecord, KV7_SESSIONINFO>),
    row(PointInfo, 1, 0, none, pointFields, shape<PointRecord, KV7_PNTINFO>, pointTexts,
        completePoint, resolvePoint),
    row(Coordinate, 1, 0, none, pointFields,
        {sizeof(PointRecord), sizeof(KV7_COORD), offsetof(PointRecord, data.coord)}, {},
        completePoint, resolvePoint),
    row(Feature, 16, 50, 0, featureFields, shape<FeatureRecord, KV7_FEATUREDATA>, featureTexts),
    row(FeatureRelation, 16, 51, 1, featureRelationFields, shape<KV7_FEATURERELATION>),
    row(FeatureResult, 10, 52, 1, featureResultFields, shape<KV7_FEATURE_RESULTS>,
        featureResultTexts),
    row(CodeGroup, codeListFile, 3, 0, codeGroupFields, shape<CodeGroupRecord, KV7_CODEGROUP>,
        codeGroupTexts, completeCodeGroup, resolveCodeGroup),
    row(CodeDescriptor, codeListFile, 4, 1, codeDescriptorFields,
        shape<CodeDescriptorRecord, KV7_CODE_DESCRIPTOR>, codeDescriptorTexts,
        completeCodeDescriptor, resolveCodeDescriptor),
    row(AttributeDescriptor, codeListFile, 5, 2, attributeDescriptorFields,
        shape<AttributeDescriptorRecord, KV7_ATTRIB_DESCRIPTOR>, attributeDescriptorTexts,
        completeAttributeDescriptor, resolveAttributeDescriptor),
    row(TransformationSet, coordinateSystemFile, 16, 3, transformationSetFields,
        shape<WithPart<KV7_TRFSET>, KV7_TRFSET>, transformationSetTexts),
    row(Transformation, coordinateSystemFile, 17, 2, transformationFields,
        shape<TransformationRecord, KV7_TRANSFORM>, transformationTexts, completeTransformation,
        resolveTransformation),
    row(MapProjection, coordinateSystemFile, 18, 1, mapProjectionFields,
        shape<MapProjectionRecord, KV7_MAPPRJ>, mapProjectionTexts, completeMapProjection,
        resolveMapProjection),
    row(Ellipsoid, coordinateSystemFile, 19, 0, ellipsoidFields, shape<KV7_REFELLIPS>,
        ellipsoidTexts),
    row(Point, 1, 0, none, pointFields, shape<PointRecord, KV7_PNTCOORD>, pointTexts, completePoint,
        resolvePoint),
    row(GeoidModel, coordinateSystemFile, 25, 4, geoidModelFields, shape<KV7_GEOIDMODEL>,
        geoidModelTexts),
    row(FreeCode, 3, 26, 0, freeCodeFields, shape<KV7_FREECODE>),
    row(ControlPointPair, coordinateSystemFile, 30, 5, controlPointPairFields,
        shape<ControlPointPairRecord, KV7_TRF_CONTROL>, controlPointPairTexts,
        completeControlPointPair, resolveControlPointPair),
    row(LocalGridModel, coordinateSystemFile, 36, 6, localGridModelFields, shape<KV7_LOCG>,
        localGridModelTexts),
    row(PointResult, 10, 40, 0, pointResultFields,
        shape<WithPart<KV7_PNT_RESULTS>, KV7_PNT_RESULTS>, pointResultTexts),
    row(Application, 8, 0, none, applicationFields,
        shape<WithPart<KV7_APPLICATION>, KV7_APPLICATION>, applicationTexts),
    row(Vector, 9, 39, none, vectorFields, shape<KV7_VECTOR>, vectorTexts),
    row(ZntCorrection, 11, 41, none, zntCorrectionFields,
        shape<WithPart<KV7_ZNT_CORRECTION>, KV7_ZNT_CORRECTION>),
    row(InstrumentInfo, 12, 42, 0, instrumentInfoFields,
        shape<WithPart<KV7_INSTRUMENT_INFO>, KV7_INSTRUMENT_INFO>, instrumentInfoTexts),
    row(InstrumentSetup, 12, 43, 1, instrumentSetupFields,
        shape<WithPart<KV7_INSTRUMENT_SETUP>, KV7_INSTRUMENT_SETUP>),
    row(ZntCalibration, 12, 44, 2, zntCalibrationFields,
        shape<WithPart<KV7_ZNT_CALIBRATION>, KV7_ZNT_CALIBRATION>),
    row(ZntMeasurement, 13, 0, none, zntMeasurementFields,
        shape<WithPart<KV7_ZNT_MEASUREMENT>, KV7_ZNT_MEASUREMENT>, measurementTexts),
    row(CodeInstance, 14, 46, 0, codeInstanceFields, shape<KV7_CODE_INSTANCE>),
    row(AttributeInstance, 14, 47, 1, attributeInstanceFields, shape<KV7_ATTRIB_INSTANCE>),
    row(RoadStationing, 15, 48, 0, roadStationingFields,
        shape<WithPart<KV7_ROAD_STATIONING>, KV7_ROAD_STATIONING>),
    row(RoadStationEquation, 15, 49, 1, roadStationEquationFields,
        shape<KV7_ROAD_STATION_EQUATION>),
    row(GpsReferenceStation, 12, 53, 3, gpsReferenceStationFields,
        shape<WithPart<KV7_GPS_REFERENCESTATION>, KV7_GPS_REFERENCESTATION>, referenceStationTexts),
    row(Attachment, 2, 29, none, attachmentFields, shape<KV7_ATTACHMENT>, attachmentTexts),
    row(RoadSuperelevation, 20, 54, 0, roadSuperelevationFields,
        shape<WithPart<KV7_ROAD_SUPERELEVATION>, KV7_ROAD_SUPERELEVATION>),
    row(RoadPathStation, 20, 55, 1, roadPathStationFields,
        shape<WithPart<KV7_ROAD_PATHSTATION>, KV7_ROAD_PATHSTATION>),
};

constexpr auto rows = [] {
  auto completed = table;
  for (RecordClass& row : completed) {
    row.sharesFile = std::ranges::any_of(table, [&](const RecordClass& other) {
      return other.file == row.file && other.typeCode != row.typeCode;
    });
    row.plainSize = row.structureSize;
    for (const IDX_FIELD& field : row.fields) {
      if (RecordClass::isPart(field) && row.carries(field)) {
        const auto offset = static_cast<std::uint16_t>(field.lengthOffset - row.structureOffset);
        row.plainSize = std::min(row.plainSize, offset);
      }
    }
  }
  return completed;
}();

constexpr std::array<std::span<const IDX_KEYDEF>, 24> keysByFile = [] {
  std::array<std::span<const IDX_KEYDEF>, 24> keys;
  keys[0] = sessionKeys;
  keys[1] = pointKeys;
  keys[2] = attachmentKeys;
  keys[3] = freeCodeKeys;
  keys[codeListFile] = codeListKeys;
  keys[8] = applicationKeys;
  keys[9] = vectorKeys;
  keys[10] = resultKeys;
  keys[12] = instrumentKeys;
  keys[13] = measurementKeys;
  keys[14] = codeKeys;
  keys[15] = stationingKeys;
  keys[16] = featureKeys;
  keys[coordinateSystemFile] = coordinateSystemKeys;
  keys[sharedCoordinateSystemFile] = coordinateSystemKeys;
  keys[20] = roadKeys;
  keys[nameListFile] = nameListKeys;
  keys[keyReservationFile] = keyReservationKeys;
  return keys;
}();

// ---- What the compiler checks: templates and keys fit each other and the records

constexpr std::size_t widthOf(const IDX_FIELD& field) {
  switch (field.type) {
    case 'N':
      return 1;
    case 'U':
      return 2;
    case 'P':
    case 'L':
    case 'F':
      return 4;
    case 'D':
      return 8;
    case 'S':
      return field.length;
    case 'B':
      return field.bytes == IDX_BYTES::behind     ? sizeof(void*)
             : field.bytes == IDX_BYTES::inRecord ? field.length
                                                  : 0;
    default:
      return 0;
  }
}

/// Whether a key, or a part of one, can be made of a field.
constexpr bool feeds(const IDX_FIELD& field, int keyType) {
  const bool isNumber = field.type == 'P' || field.type == 'L';
  switch (keyType) {
    case 0:
      return field.type == 'S';
    case 5:
      return isNumber;
    case 7:
      return field.type == 'D';
    case 10:
      return field.type == 'U' || isNumber;  // its low bytes
    case 22:
      return field.type == 'N';
    default:
      return false;
  }
}

constexpr bool fits(IDX_TEMPLATE fields, std::span<const IDX_KEYDEF> keys, std::size_t recordSize) {
  for (const IDX_FIELD& field : fields) {
    if (field.offset + widthOf(field) > recordSize) {
      return false;
    }
    if (field.keyType == 'N') {
      if (field.type == 'X' || field.keyNo != 0 || field.keyMode != 'N') {
        return false;
      }
      continue;
    }
    const auto key = std::ranges::find(keys, field.keyNo, &IDX_KEYDEF::keyNo);
    if (key == keys.end() || key->keyType != field.keyType) {
      return false;
    }
    if ((field.type == 'X') != (key->keyType == 8) ||
        (field.type != 'X' && !feeds(field, key->keyType))) {
      return false;
    }
    for (const IDX_KEYSEG& segment : key->segments) {
      if (segment.fieldNo >= fields.size() || !feeds(fields[segment.fieldNo], segment.type)) {
        return false;
      }
    }
  }
  return true;
}

constexpr bool fits(const RecordClass& row) {
  return fits(row.fields, keysByFile[row.file], row.recordSize) &&
         row.recordSize <= sizeof(RecordBuffer::bytes);
}

static_assert(std::ranges::all_of(rows, [](const RecordClass& row) { return fits(row); }));
static_assert(fits(reservationFields, keyReservationKeys, sizeof(KeyReservationRecord)));
static_assert(fits(directoryNameFields, nameListKeys, sizeof(DirectoryRecord)));
static_assert(fits(projectFields, nameListKeys, sizeof(ProjectNameRecord)));

constexpr std::size_t idLimit = 81;

constexpr std::array<std::int8_t, idLimit> rowOfId = [] {
  std::array<std::int8_t, idLimit> places;
  places.fill(-1);
  for (std::size_t i = 0; i < std::size(rows); ++i) {
    places[static_cast<std::size_t>(rows[i].id)] = static_cast<std::int8_t>(i);
  }
  return places;
}();

}  // namespace

constinit const IDX_TEMPLATE keyReservationFields = reservationFields;
constinit const IDX_TEMPLATE directoryFields = directoryNameFields;
constinit const IDX_TEMPLATE projectNameFields = projectFields;

const RecordClass* recordClass(KV7_RECTYPE id) {
  const auto place = static_cast<std::uint32_t>(id);
  return place < idLimit && rowOfId[place] >= 0 ? &rows[rowOfId[place]] : nullptr;
}

std::span<const RecordClass> recordClasses() {
  return rows;
}

std::span<const IDX_KEYDEF> keysOfFile(int file) {
  if (file < 0 || static_cast<std::size_t>(file) >= keysByFile.size()) {
    return {};
  }
  return keysByFile[file];
}

std::uint32_t RecordClass::number(const void* structure) const {
  std::uint32_t number = 0;
  std::memcpy(&number, structure, id == Session ? 2 : 4);
  return number;
}

void RecordClass::setNumber(void* structure, std::uint32_t number) const {
  std::memcpy(structure, &number, id == Session ? 2 : 4);
}

Status RecordClass::checkTexts(const void* structure) const {
  for (const TextLimit& limit : texts) {
    const char* text = static_cast<const char*>(structure) + limit.offset;
    const std::size_t length = strnlen(text, limit.size);
    if (length == limit.size || (length == 0 && !limit.mayBeEmpty)) {
      return Status::invalidData;
    }
  }
  return Status::ok;
}

}  // namespace surveyjob::storage
