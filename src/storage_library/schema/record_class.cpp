// The rows of the record classes, and what the compiler checks about them.
#include "storage_library/schema/record_class.h"

#include <algorithm>
#include <array>
#include <optional>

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
// Directories and projects are two kinds of record in one name list. They feed different indexes,
// directories 1 and projects 2 and 3, so a search in one of them does not meet records of the
// other kind.
constexpr std::array directoryNameFields = {
    keyed(textField(offsetof(DirectoryRecord, directory), 240), 1, 0, 'U'),
};
// Index 3 holds the directory number, which brings the projects of one directory together.
constexpr std::array projectFields = {
    keyed(textField(offsetof(ProjectNameRecord, fileName), 240), 2, 0),
    keyed(plainField('U', offsetof(ProjectNameRecord, directoryNumber)), 3, 10),
    plainField('U', offsetof(ProjectNameRecord, projectNumber)),
    plainField('U', offsetof(ProjectNameRecord, listKind)),
};

// ---- Texts that callers fill

constexpr TextLimit pointTexts[] = {{offsetof(KV7_PNTINFO, PointID), 49}};
// A limit counts the closing zero: 49 leaves room for 48 characters. Without a third value the
// text must not be empty.
constexpr TextLimit featureTexts[] = {{offsetof(KV7_FEATUREDATA, FeatId), 49}};
constexpr TextLimit featureResultTexts[] = {{offsetof(KV7_FEATURE_RESULTS, Role), 17}};
constexpr TextLimit codeGroupTexts[] = {{offsetof(KV7_CODEGROUP, CGrpName), 97}};
// The identifier must be filled, while the description may stay empty.
constexpr TextLimit codeDescriptorTexts[] = {{offsetof(KV7_CODE_DESCRIPTOR, CDeID), 49},
                                             {offsetof(KV7_CODE_DESCRIPTOR, CDeDescr), 97, true}};
constexpr TextLimit attributeDescriptorTexts[] = {{offsetof(KV7_ATTRIB_DESCRIPTOR, ADeName), 97}};
constexpr TextLimit transformationSetTexts[] = {{offsetof(KV7_TRFSET, name), 97}};
constexpr TextLimit transformationTexts[] = {{offsetof(KV7_TRANSFORM, name), 97}};
constexpr TextLimit mapProjectionTexts[] = {{offsetof(KV7_MAPPRJ, name), 97}};
constexpr TextLimit ellipsoidTexts[] = {{offsetof(KV7_REFELLIPS, name), 97}};
constexpr TextLimit geoidModelTexts[] = {{offsetof(KV7_GEOIDMODEL, name), 97},
                                         {offsetof(KV7_GEOIDMODEL, fileName), 241, true}};
// Both points of a pair need a name; a pair with one side left empty is refused.
constexpr TextLimit controlPointPairTexts[] = {{offsetof(KV7_TRF_CONTROL, dest.PointID), 49},
                                               {offsetof(KV7_TRF_CONTROL, source.PointID), 49}};
constexpr TextLimit localGridModelTexts[] = {{offsetof(KV7_LOCG, name), 97},
                                             {offsetof(KV7_LOCG, fileName), 241, true},
                                             {offsetof(KV7_LOCG, originalFileName), 241, true}};
constexpr TextLimit pointResultTexts[] = {{offsetof(KV7_PNT_RESULTS, Role), 17}};
constexpr TextLimit applicationTexts[] = {{offsetof(KV7_APPLICATION, ApplID), 97}};
constexpr TextLimit vectorTexts[] = {{offsetof(KV7_VECTOR, VectorID), 49}};
// All of these may be empty, so the check only makes sure that each text ends within its field.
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
  // record is the size of what is stored, structure the size of what the caller hands over, and
  // offset the place of the second in the first. Only Coordinate has an offset other than 0,
  // because KV7_COORD lies inside the data of the point record. The braces refuse a size above
  // 65535 at compile time.
  std::uint16_t record, structure, offset = 0;
};
/// A record that begins with the caller's structure.
template <class Record, class Structure = Record>
constexpr Shape shape{sizeof(Record), sizeof(Structure)};

// Takes plain int for the small numbers so that the table stays readable, and narrows them itself.
// The casts hide a number that is too large, so file and type code must be kept below 256 by
// whoever adds a row. Texts and the two functions may be left out for records that need no check
// or conversion.
template <std::size_t size>
constexpr RecordClass row(KV7_RECTYPE id, int file, int typeCode, int counter, int firstIndex,
                          const std::array<IDX_FIELD, size>& fields, Shape shape,
                          std::span<const TextLimit> texts = {},
                          Status (*complete)(void*) = nullptr, Status (*resolve)(void*) = nullptr) {
  // The row only refers to the template and the texts, which therefore have to be constants of
  // this namespace and not temporaries. sharesFile, plainSize and the list of parts are not set
  // here; rows works them out.
  return {.id = id,
          .file = static_cast<std::uint8_t>(file),
          .typeCode = static_cast<std::uint8_t>(typeCode),
          .counter = static_cast<std::int8_t>(counter),
          .firstIndex = static_cast<std::uint16_t>(firstIndex),
          .fields = fields,
          .texts = texts,
          .recordSize = shape.record,
          .structureSize = shape.structure,
          .structureOffset = shape.offset,
          .completeRecord = complete,
          .resolveRecord = resolve};
}

// For classes that have no counter of their own. Classes that share a file and are counted have
// different counters, as 0 to 3 in the instrument file.
constexpr int none = RecordClass::notCounted;
// Stands in the column of the first index where a class does not start with a key of its file.
// FreeCode starts with 3, as its file has no index 1.
constexpr int numbers = IDX_RECORDS;

/// Class, file, record-type code, counter, first index, ...
constexpr std::array table = {
    row(Session, sessionFile, 20, none, 1, sessionFields, shape<SessionRecord, KV7_SESSIONINFO>),
    row(PointInfo, pointFile, 0, none, 1, pointFields, shape<PointRecord, KV7_PNTINFO>, pointTexts,
        completePoint, resolvePoint),
    row(Coordinate, pointFile, 0, none, numbers, pointFields,
        {sizeof(PointRecord), sizeof(KV7_COORD), offsetof(PointRecord, data.coord)}, {},
        completePoint, resolvePoint),
    row(Feature, featureFile, 50, 0, numbers, featureFields, shape<FeatureRecord, KV7_FEATUREDATA>,
        featureTexts),
    row(FeatureRelation, featureFile, 51, 1, numbers, featureRelationFields,
        shape<KV7_FEATURERELATION>),
    row(FeatureResult, resultFile, 52, 1, numbers, featureResultFields, shape<KV7_FEATURE_RESULTS>,
        featureResultTexts),
    row(CodeGroup, codeListFile, 3, 0, numbers, codeGroupFields,
        shape<CodeGroupRecord, KV7_CODEGROUP>, codeGroupTexts, completeCodeGroup, resolveCodeGroup),
    row(CodeDescriptor, codeListFile, 4, 1, numbers, codeDescriptorFields,
        shape<CodeDescriptorRecord, KV7_CODE_DESCRIPTOR>, codeDescriptorTexts,
        completeCodeDescriptor, resolveCodeDescriptor),
    row(AttributeDescriptor, codeListFile, 5, 2, numbers, attributeDescriptorFields,
        shape<AttributeDescriptorRecord, KV7_ATTRIB_DESCRIPTOR>, attributeDescriptorTexts,
        completeAttributeDescriptor, resolveAttributeDescriptor),
    row(TransformationSet, coordinateSystemFile, 16, 3, 1, transformationSetFields,
        shape<WithPart<KV7_TRFSET>, KV7_TRFSET>, transformationSetTexts),
    row(Transformation, coordinateSystemFile, 17, 2, 1, transformationFields,
        shape<TransformationRecord, KV7_TRANSFORM>, transformationTexts, completeTransformation,
        resolveTransformation),
    row(MapProjection, coordinateSystemFile, 18, 1, 1, mapProjectionFields,
        shape<MapProjectionRecord, KV7_MAPPRJ>, mapProjectionTexts, completeMapProjection,
        resolveMapProjection),
    row(Ellipsoid, coordinateSystemFile, 19, 0, 1, ellipsoidFields, shape<KV7_REFELLIPS>,
        ellipsoidTexts),
    row(Point, pointFile, 0, none, 1, pointFields, shape<PointRecord, KV7_PNTCOORD>, pointTexts,
        completePoint, resolvePoint),
    row(GeoidModel, coordinateSystemFile, 25, 4, 1, geoidModelFields, shape<KV7_GEOIDMODEL>,
        geoidModelTexts),
    row(FreeCode, freeCodeFile, 26, 0, 3, freeCodeFields, shape<KV7_FREECODE>),
    row(ControlPointPair, coordinateSystemFile, 30, 5, 1, controlPointPairFields,
        shape<ControlPointPairRecord, KV7_TRF_CONTROL>, controlPointPairTexts,
        completeControlPointPair, resolveControlPointPair),
    row(LocalGridModel, coordinateSystemFile, 36, 6, 1, localGridModelFields, shape<KV7_LOCG>,
        localGridModelTexts),
    row(PointResult, resultFile, 40, 0, numbers, pointResultFields,
        shape<WithPart<KV7_PNT_RESULTS>, KV7_PNT_RESULTS>, pointResultTexts),
    row(Application, applicationFile, 0, none, numbers, applicationFields,
        shape<WithPart<KV7_APPLICATION>, KV7_APPLICATION>, applicationTexts),
    row(Vector, vectorFile, 39, none, numbers, vectorFields, shape<KV7_VECTOR>, vectorTexts),
    row(ZntCorrection, correctionFile, 41, none, numbers, zntCorrectionFields,
        shape<WithPart<KV7_ZNT_CORRECTION>, KV7_ZNT_CORRECTION>),
    row(InstrumentInfo, instrumentFile, 42, 0, numbers, instrumentInfoFields,
        shape<WithPart<KV7_INSTRUMENT_INFO>, KV7_INSTRUMENT_INFO>, instrumentInfoTexts),
    row(InstrumentSetup, instrumentFile, 43, 1, numbers, instrumentSetupFields,
        shape<WithPart<KV7_INSTRUMENT_SETUP>, KV7_INSTRUMENT_SETUP>),
    row(ZntCalibration, instrumentFile, 44, 2, numbers, zntCalibrationFields,
        shape<WithPart<KV7_ZNT_CALIBRATION>, KV7_ZNT_CALIBRATION>),
    row(ZntMeasurement, measurementFile, 0, none, numbers, zntMeasurementFields,
        shape<WithPart<KV7_ZNT_MEASUREMENT>, KV7_ZNT_MEASUREMENT>, measurementTexts),
    row(CodeInstance, codeInstanceFile, 46, 0, numbers, codeInstanceFields,
        shape<KV7_CODE_INSTANCE>),
    row(AttributeInstance, codeInstanceFile, 47, 1, numbers, attributeInstanceFields,
        shape<KV7_ATTRIB_INSTANCE>),
    row(RoadStationing, stationingFile, 48, 0, numbers, roadStationingFields,
        shape<WithPart<KV7_ROAD_STATIONING>, KV7_ROAD_STATIONING>),
    row(RoadStationEquation, stationingFile, 49, 1, numbers, roadStationEquationFields,
        shape<KV7_ROAD_STATION_EQUATION>),
    row(GpsReferenceStation, instrumentFile, 53, 3, numbers, gpsReferenceStationFields,
        shape<WithPart<KV7_GPS_REFERENCESTATION>, KV7_GPS_REFERENCESTATION>, referenceStationTexts),
    row(Attachment, attachmentFile, 29, none, numbers, attachmentFields, shape<KV7_ATTACHMENT>,
        attachmentTexts),
    row(RoadSuperelevation, roadFile, 54, 0, numbers, roadSuperelevationFields,
        shape<WithPart<KV7_ROAD_SUPERELEVATION>, KV7_ROAD_SUPERELEVATION>),
    row(RoadPathStation, roadFile, 55, 1, numbers, roadPathStationFields,
        shape<WithPart<KV7_ROAD_PATHSTATION>, KV7_ROAD_PATHSTATION>),
};

// Completes a copy of the table at compile time with what follows from the templates, so that
// these values cannot disagree with them. The rest of the code must use rows and not table, whose
// derived members are unset.
constexpr auto rows = [] {
  auto completed = table;
  for (RecordClass& row : completed) {
    // Compares type codes and not just files. CodeGroup and CodeDescriptor have codes 3 and 4 in
    // one file and so share it; Point, PointInfo and Coordinate all have code 0 in the point file,
    // being views of the same record, and do not count as sharing.
    row.sharesFile = std::ranges::any_of(table, [&](const RecordClass& other) {
      return other.file == row.file && other.typeCode != row.typeCode;
    });
    // Begins with the whole structure, which remains the answer for a class without a part of
    // variable length, such as Vector.
    row.plainSize = row.structureSize;
    for (std::size_t i = 0; i < row.fields.size(); ++i) {
      const IDX_FIELD& field = row.fields[i];
      if (!RecordClass::isPart(field)) {
        continue;
      }
      // Notes each part by its position in the template, also a spare part that the caller does
      // not see. A template with more parts than partFields can hold does not compile, as this
      // runs at compile time.
      row.partFields[row.partCount++] = static_cast<std::uint8_t>(i);
      // A part that lies outside the caller's structure must not shorten the plain stretch of it.
      if (row.carries(field)) {
        // Field offsets count from the record, plainSize from the structure. If coord began at
        // byte 64 of the point record and its blobSize stood at 264, the plain stretch of a
        // Coordinate would be 200 bytes.
        const auto offset = static_cast<std::uint16_t>(field.lengthOffset - row.structureOffset);
        // The smallest offset wins, whatever the order of the parts in the template: plain is what
        // lies before the first size field.
        row.plainSize = std::min(row.plainSize, offset);
      }
    }
  }
  return completed;
}();

// Indexed by file number. A number without an entry stays empty, which is different from a file
// without keys.
constexpr std::array<std::optional<RecordFile>, 24> files = [] {
  constexpr std::span<const IDX_INDEXTREE> own = ownTrees;
  std::array<std::optional<RecordFile>, 24> found;
  // No trees are given, so the one index lies in tree 0.
  found[sessionFile] = {sessionKeys, {}};
  found[pointFile] = {pointKeys, pointTrees};
  found[attachmentFile] = {attachmentKeys, own.first(1)};
  // The keys of this file are 2 and 3, so the first pair is skipped: subspan(1, 2) gives {2, 2}
  // and {3, 3}. first(2) would name an index 1 that the file does not have.
  found[freeCodeFile] = {freeCodeKeys, own.subspan(1, 2)};
  // Has a list of its own because key number 3 is left out.
  found[codeListFile] = {codeListKeys, codeListTrees};
  found[applicationFile] = {applicationKeys, own.first(2)};
  found[vectorFile] = {vectorKeys, own.first(1)};
  found[resultFile] = {resultKeys, own.first(3)};
  // The file exists but has no index; recordFile finds it, with an empty list of keys.
  found[correctionFile] = RecordFile{};
  found[instrumentFile] = {instrumentKeys, own.first(1)};
  found[measurementFile] = {measurementKeys, own.first(2)};
  // Indexes 2 and 3 share tree 2 here, which no part of ownTrees can express.
  found[codeInstanceFile] = {codeKeys, codeTrees};
  found[stationingFile] = {stationingKeys, own.first(3)};
  found[featureFile] = {featureKeys, own.first(7)};
  found[coordinateSystemFile] = {coordinateSystemKeys, {}};
  // Laid out like the other coordinate system file. No row of the table names it, since the
  // classes are entered under coordinateSystemFile.
  found[sharedCoordinateSystemFile] = {coordinateSystemKeys, {}};
  found[roadFile] = {roadKeys, own};
  found[nameListFile] = {nameListKeys, own.first(3)};
  found[keyReservationFile] = {keyReservationKeys, own.first(1)};
  return found;
}();

// ---- What the compiler checks: templates and keys fit each other and the records

constexpr std::size_t widthOf(const IDX_FIELD& field) {
  // The bytes that a field takes in the record in memory, by its letter.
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
      // Data that lies behind the record is present only as a pointer, so the pointer has to fit
      // and not the data.
      return field.bytes == IDX_BYTES::behind     ? sizeof(void*)
             : field.bytes == IDX_BYTES::inRecord ? field.length
                                                  : 0;
    // A compound field has no bytes of its own; its key is made from other fields.
    default:
      return 0;
  }
}

/// Whether a key, or a part of one, can be made of a field.
constexpr bool feeds(const IDX_FIELD& field, int keyType) {
  // Both letters are 4 bytes wide and serve alike as a number in a key.
  const bool isNumber = field.type == 'P' || field.type == 'L';
  switch (keyType) {
    case 0:
      return field.type == 'S';
    case 5:
      return isNumber;
    case 7:
      return field.type == 'D';
    case 10:
      // Numbers that differ by 65536 get the same key: 70000 is entered as 4464. A record found by
      // such a key must still be compared with the full number.
      return field.type == 'U' || isNumber;  // its low bytes
    case 22:
      return field.type == 'N';
    // A key type that is not listed here fails the check, so a new one has to be added before a
    // template can use it.
    default:
      return false;
  }
}

constexpr bool fits(IDX_TEMPLATE fields, std::span<const IDX_KEYDEF> keys, std::size_t recordSize) {
  for (const IDX_FIELD& field : fields) {
    // Guards against reading or writing past the record, for instance when a structure becomes
    // shorter than its template.
    if (field.offset + widthOf(field) > recordSize) {
      return false;
    }
    // 'N' as key type means that the field feeds no index. A number or mode given all the same is
    // a contradiction, and a compound field without a key would have no purpose.
    if (field.keyType == 'N') {
      if (field.type == 'X' || field.keyNo != 0 || field.keyMode != 'N') {
        return false;
      }
      continue;
    }
    // Looked up by number and not by position, as the numbers have gaps: the keys of the code list
    // go from 2 to 4.
    const auto key = std::ranges::find(keys, field.keyNo, &IDX_KEYDEF::keyNo);
    if (key == keys.end() || key->keyType != field.keyType) {
      return false;
    }
    // A compound key must come from a compound field and from no other; a simple key needs a field
    // of a suitable type.
    if ((field.type == 'X') != (key->keyType == 8) ||
        (field.type != 'X' && !feeds(field, key->keyType))) {
      return false;
    }
    // Segments point at positions in this very template. For index 4 of the points, {5, 4} meets
    // field 4, a 'P', and {7, 7} meets field 7, a 'D', so both pass. Since the loop outside goes
    // over fields, a key that no field feeds is not looked at.
    for (const IDX_KEYSEG& segment : key->segments) {
      if (segment.fieldNo >= fields.size() || !feeds(fields[segment.fieldNo], segment.type)) {
        return false;
      }
    }
  }
  return true;
}

constexpr bool fits(const RecordClass& row) {
  // A row that names a file without an entry fails as well, because an empty optional cannot be
  // read in a constant expression. The second condition lets any class be read into the common
  // RecordBuffer.
  return fits(row.fields, files[row.file]->keys, row.recordSize) &&
         row.recordSize <= sizeof(RecordBuffer::bytes);
}

static_assert(std::ranges::all_of(rows, [](const RecordClass& row) { return fits(row); }));
// These three templates belong to no record class, so the check over rows does not reach them.
static_assert(fits(reservationFields, keyReservationKeys, sizeof(KeyReservationRecord)));
static_assert(fits(directoryNameFields, nameListKeys, sizeof(DirectoryRecord)));
static_assert(fits(projectFields, nameListKeys, sizeof(ProjectNameRecord)));

// Makes the search by class a single access. The pointers lead into rows, which lives as long as
// the program. If two rows had the same id, the later one would hide the earlier.
constexpr ForEachClass<const RecordClass*> rowOfId = [] {
  ForEachClass<const RecordClass*> found;
  for (const RecordClass& row : rows) {
    found[row.id] = &row;
  }
  return found;
}();

}  // namespace

// Set at compile time, so code that runs while other global objects are being built can already
// use the templates.
constinit const IDX_TEMPLATE keyReservationFields = reservationFields;
constinit const IDX_TEMPLATE directoryFields = directoryNameFields;
constinit const IDX_TEMPLATE projectNameFields = projectFields;

// Null for a number outside the range and for a class without a row; statusWithoutRecords tells
// the two apart.
const RecordClass* recordClass(KV7_RECTYPE id) {
  // The cast turns a negative number into a very large one, so one comparison covers both ends.
  return static_cast<std::uint32_t>(id) < recordClassLimit ? rowOfId[id] : nullptr;
}

std::span<const RecordClass> recordClasses() {
  return rows;
}

// Does not look whether the class has a row, so it is to be asked only after recordClass has given
// null.
Status statusWithoutRecords(KV7_RECTYPE id) {
  const auto number = static_cast<std::uint32_t>(id);
  // 0 is no class and is out of range like a number beyond the limit.
  return number >= 1 && number < recordClassLimit ? Status::notOffered : Status::outOfRange;
}

const RecordFile* recordFile(int number) {
  // The range is tested first, since the array may not be accessed outside its 24 entries.
  const bool isThere = number >= 0 && number < std::ssize(files) && files[number];
  return isThere ? &*files[number] : nullptr;
}

// Empty both for a file without keys and for a number without a file. Where the difference
// matters, recordFile has to be asked.
std::span<const IDX_KEYDEF> keysOfFile(int file) {
  const RecordFile* found = recordFile(file);
  return found ? found->keys : std::span<const IDX_KEYDEF>{};
}

// Relies on the structure beginning with the record's own number.
std::uint32_t RecordClass::number(const void* structure) const {
  std::uint32_t number = 0;
  // Only 2 bytes belong to the number of a session; the bytes behind them are other data. The
  // bytes 05 01 give 261, as the upper half stays 0 from the line above and the low bytes come
  // first. Copying also avoids any demand on the alignment of the pointer.
  std::memcpy(&number, structure, id == Session ? 2 : 4);
  return number;
}

// Expects the caller's structure and not the stored record. Point uses the limits written for
// KV7_PNTINFO, so KV7_PNTCOORD has to begin with that structure. Coordinate has no limits and
// passes at once.
Status RecordClass::checkTexts(const void* structure) const {
  for (const TextLimit& limit : texts) {
    const char* text = static_cast<const char*>(structure) + limit.offset;
    // Stops at the end of the field, so a text without a closing zero is not read beyond it.
    const std::size_t length = strnlen(text, limit.size);
    // A length equal to the limit means that no zero was found. With a limit of 49, 48 characters
    // pass and 49 do not.
    if (length == limit.size || (length == 0 && !limit.mayBeEmpty)) {
      return Status::invalidData;
    }
  }
  return Status::ok;
}

}  // namespace surveyjob::storage
