// The table of record classes: what is stored where, under which keys, and which records name each
// other. Everything that adds, finds, reads, changes and deletes records runs from it.
//
//   const RecordClass* row = recordClass(KV7_RECTYPE::FreeCode);
//   RecordBuffer record;                                       // all 0
//   row->take(structure, record);                              // the caller's structure
//   Status s = row->complete(record);                          // what the file has besides
//   ... IDX_Insert(file, row->fields, record.bytes) ...
//   ... IDX_Read(file, row->fields, record.bytes) ...
//   s = row->resolve(record);
//   row->give(record, structure);
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

#include "record_engine/field.h"
#include "record_engine/record_file.h"
#include "storage_library/schema/status.h"
#include "storage_library/schema/stored_records.h"

namespace surveyjob::storage {

/// Files of a job by number: X00 to X24, and two that lie elsewhere.
inline constexpr int sessionFile = 0;
inline constexpr int pointFile = 1;
inline constexpr int attachmentFile = 2;
inline constexpr int freeCodeFile = 3;
inline constexpr int codeListFile = 6;
inline constexpr int applicationFile = 8;
inline constexpr int vectorFile = 9;
inline constexpr int resultFile = 10;
inline constexpr int correctionFile = 11;
inline constexpr int instrumentFile = 12;
inline constexpr int measurementFile = 13;
inline constexpr int codeInstanceFile = 14;
inline constexpr int stationingFile = 15;
inline constexpr int featureFile = 16;
inline constexpr int coordinateSystemFile = 18;        // of a job
inline constexpr int sharedCoordinateSystemFile = 19;  // of the work directory, with the same keys
inline constexpr int roadFile = 20;
inline constexpr int nameListFile = 21;  // of the temporary directory
inline constexpr int keyReservationFile = 23;

/// Whether a file only notes which classes were used: a call that reads needs no more than to have
/// tried.
constexpr bool mayBeLost(int file) {
  return file == keyReservationFile;
}

/// The numbers of the record classes are below this one.
inline constexpr std::size_t recordClassLimit = 81;

/// One value for each record class, by its number.
template <class T>
class ForEachClass {
public:
  constexpr T& operator[](KV7_RECTYPE id) { return values_[static_cast<std::size_t>(id)]; }
  constexpr const T& operator[](KV7_RECTYPE id) const {
    return values_[static_cast<std::size_t>(id)];
  }
  constexpr void fill(const T& value) { values_.fill(value); }

private:
  std::array<T, recordClassLimit> values_ = {};
};

/// Room for a record of any class, all 0 at first.
struct RecordBuffer {
  alignas(8) std::byte bytes[640];

  constexpr RecordBuffer() : bytes{} {}
  /// With anything in it, for who fills it at once.
  enum class Unfilled { yes };
  explicit RecordBuffer(Unfilled) {}

  template <class Record>
  Record& as() {
    static_assert(sizeof(Record) <= sizeof bytes);
    return *reinterpret_cast<Record*>(bytes);
  }
};

/// A text of the caller's structure: it must end within its field.
struct TextLimit {
  std::uint16_t offset;
  std::uint16_t size;  // with the 0 byte
  bool mayBeEmpty = false;
};

struct RecordClass {
  static constexpr int notCounted = -1;
  static constexpr std::size_t mostParts = 4;

  KV7_RECTYPE id;
  std::uint8_t file;
  std::uint8_t typeCode;
  std::int8_t counter;       // place among the counters in the header of the file
  std::uint16_t firstIndex;  // on which reading in sequence steps until a search names another one
  IDX_TEMPLATE fields;
  std::span<const TextLimit> texts;
  std::uint16_t recordSize;
  std::uint16_t structureSize;
  std::uint16_t structureOffset = 0;  // in the record
  std::uint16_t plainSize = 0;        // of the structure, up to its first variable-length part
  Status (*completeRecord)(void* record) = nullptr;
  Status (*resolveRecord)(void* record) = nullptr;
  bool sharesFile = false;  // with records of other types
  std::uint8_t partCount = 0;
  std::array<std::uint8_t, mostParts> partFields = {};  // numbers of the variable-length parts

  void take(const void* structure, RecordBuffer& record) const {
    std::memcpy(record.bytes + structureOffset, structure, structureSize);
  }
  void give(const RecordBuffer& record, void* structure) const {
    std::memcpy(structure, record.bytes + structureOffset, structureSize);
  }
  /// Before a write: fills in what is stored in another form than the structure has it. Fails when
  /// it cannot be stored.
  Status complete(RecordBuffer& record) const {
    return completeRecord ? completeRecord(record.bytes) : Status::ok;
  }
  /// After a read: the way back. Fails when the stored form cannot be understood.
  Status resolve(RecordBuffer& record) const {
    return resolveRecord ? resolveRecord(record.bytes) : Status::ok;
  }

  /// The record number, the first field of each structure. That of a session has 16 bits.
  std::uint32_t number(const void* structure) const;
  void setNumber(void* structure, std::uint32_t number) const {
    if (id == KV7_RECTYPE::Session) {
      std::memcpy(structure, &number, 2);
    } else {
      std::memcpy(structure, &number, 4);
    }
  }

  /// invalidData when a text is too long, or empty where it must not be.
  Status checkTexts(const void* structure) const;

  /// Whether a field is a variable-length part: bytes behind a pointer of the record.
  static constexpr bool isPart(const IDX_FIELD& field) { return field.bytes == IDX_BYTES::behind; }
  /// Calls action(field, i) for each of them.
  template <class Action>
  void forEachPart(Action&& action) const {
    for (std::size_t i = 0; i < partCount; ++i) {
      action(fields[partFields[i]], i);
    }
  }
  /// Whether the caller's structure carries it. The parts of a feature's geometry and those that
  /// are written empty stand behind the structure.
  constexpr bool carries(const IDX_FIELD& part) const {
    return part.offset >= structureOffset && part.offset < structureOffset + structureSize;
  }
  /// Whether callers must free parts of the structure.
  constexpr bool carriesParts() const { return plainSize != structureSize; }
};

/// The row of a class, null for numbers without records. A project has none: it is no record of a
/// record file.
const RecordClass* recordClass(KV7_RECTYPE id);
std::span<const RecordClass> recordClasses();

/// What an exported call answers for a number without records: notOffered or outOfRange.
Status statusWithoutRecords(KV7_RECTYPE id);

struct RecordFile {
  std::span<const IDX_KEYDEF> keys;
  std::span<const IDX_INDEXTREE> trees;  // in which a new file keeps its indexes
};

/// Null for numbers without a record file.
const RecordFile* recordFile(int number);
/// The keys of a file, empty for numbers without a record file.
std::span<const IDX_KEYDEF> keysOfFile(int file);

extern const IDX_TEMPLATE keyReservationFields;  // KeyReservationRecord
extern const IDX_TEMPLATE directoryFields;       // DirectoryRecord
extern const IDX_TEMPLATE projectNameFields;     // ProjectNameRecord

/// What a link asks of the record number that it holds.
enum class Need : std::uint8_t {
  optional,          // 0 names nothing
  required,          // 0 is refused
  requiredWhenAdded  // an update accepts 0
};

/// A field that names another record.
struct Link {
  KV7_RECTYPE from;
  std::uint16_t offset;  // of the number in the structure
  std::uint8_t width;    // 2 or 4 bytes
  KV7_RECTYPE to;        // KV7_RECTYPE{}: any number but 0 will do
  Need need;
  /// Whether a record that is named here cannot be deleted.
  bool blocksDelete;
  /// Index of the file of `from` that begins with this field, behind the selector if there is one;
  /// 0: there is none.
  std::uint8_t index = 0;
  /// The link counts only in records that hold this value in the byte at this offset.
  std::uint16_t selectorOffset = 0;
  std::uint8_t selectorValue = 0;  // 0: it always counts

  bool countsIn(const void* structure) const {
    return selectorValue == 0 ||
           static_cast<const std::uint8_t*>(structure)[selectorOffset] == selectorValue;
  }
  std::uint32_t numberIn(const void* structure) const {
    std::uint32_t number = 0;
    std::memcpy(&number, static_cast<const std::byte*>(structure) + offset, width);
    return number;
  }
};

/// All links. Those of one class stand together, in the order in which they are checked.
std::span<const Link> links();
std::span<const Link> linksFrom(KV7_RECTYPE from);

}  // namespace surveyjob::storage
