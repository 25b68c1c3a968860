// What the storage knows of a persistent class: one row of data and two conversions.
//
// A class has one short file in classes/. Everything in it that is marked as optional may be
// missing:
//
//   struct Notes {
//     using Object = NoteC;                                       // the persistent class
//     using Structure = KV7_NOTE;                                 // its record
//     static constexpr KV7_RECTYPE type = KV7_RECTYPE::Note;
//     static constexpr KeyOrderT orders[] = {                     // by sort kind
//         byNumber(KV7_KEYTYPE::NoteNumber),
//         orderBy<&Structure::application, &Structure::time>(KV7_KEYTYPE::NoteTime)};
//     /// Numbers, texts and references; the number of the record is there already.
//     static void write(const Object& note, Structure& record);
//     static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id);
//
//     /// Optional: what errors call the class, if not by its own name.
//     static constexpr std::string_view name = "Remark";
//     /// Optional: the name that people know an object by, for errors.
//     static constexpr auto nameOf = &Object::getName;
//     /// Optional: the variable-length parts.
//     static void writeParts(const Object& note, Structure& record);
//     /// Optional: what objects don't have stays as another program has stored it.
//     static void keep(const Structure& stored, Structure& record);
//     /// Optional: the library's filter, and what a filter means for it; see selection.h.
//     using Filter = KV7_NOTEFILTER;
//     static bool select(const AnyFilterC& filter, SelectionC& selection);
//     /// Optional: what holds for every walk. The filter may be null.
//     static void complete(SelectionC& selection, const AnyFilterC* filter);
//     /// Optional: what a search needs of its key object besides, or does without.
//     static void writeKey(const Object& note, Structure& record, CompareTypeEnumT comparison);
//     /// Optional: how many objects there are, if not all records of the class are one.
//     static short count(short handle, std::uint32_t& number);
//     /// Optional: the dump, and its line for a record.
//     static constexpr DumpT dump = {">>>>>> STORED NOTES >>>>>\n\n", "Number | Time \n", 40};
//     static std::string describe(const Structure& record);
//     /// Optional: errors of walks name no operation.
//     static constexpr bool hasPlainReadErrors = true;
//     /// Optional: a refused add raises a ConstraintErrorC, whatever its number.
//     static constexpr bool refusesAsConstraint = true;
//     /// Optional: what others need is given up for a while. This name is nobody else's.
//     static void makeWay(Structure& record, const char* name);
//     /// Optional: an object that is written when others have been deleted, a new one once more.
//     static bool isWrittenLast(const Object& note);
//     /// Optional: a mapper that does more than KV7ClassMapperC.
//     static std::unique_ptr<ClassMapperI> makeMapper(KV7StorageC& storage,
//                                                     const StoredClassT& stored);
//   };
//   extern constinit const StoredClassT storedNote = storedClass<Notes>();
//
// The constant is called as the list of classes in families.h has it. conversions.h has what read
// and write are made of.
#pragma once

#include <cstring>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <type_traits>

#include "object_layer/core/filter.h"
#include "object_layer/core/object.h"
#include "object_layer/core/storage.h"
#include "storage_binding/record.h"

namespace surveyjob::storage {
class Job;
}

namespace ODM {

class KV7StorageC;
class SelectionC;

// ---- Orders

/// A field that a key is made of.
struct KeyFieldT {
  bool (*isSame)(const void* record, const void* other);
  std::uint8_t width;  // in a key of several fields; 0 for texts
};

template <class Structure, class Value>
Structure structureOfField(Value Structure::*);
template <class Structure, class Value>
Structure structureOfField(Value& (*)(Structure&));

/// A member of the structure, or a function that gives a reference to a value in it.
template <auto field>
struct FieldAccess {
  using Structure = decltype(structureOfField(field));
  using Value = std::remove_reference_t<decltype(std::invoke(field, std::declval<Structure&>()))>;

  static Value& of(void* record) { return std::invoke(field, *static_cast<Structure*>(record)); }
  static const Value& of(const void* record) { return of(const_cast<void*>(record)); }
};

template <auto field>
inline constexpr KeyFieldT keyField = {
    [](const void* record, const void* other) {
      const auto& one = FieldAccess<field>::of(record);
      const auto& two = FieldAccess<field>::of(other);
      if constexpr (std::is_array_v<typename FieldAccess<field>::Value>) {
        return std::strncmp(one, two, sizeof one) == 0;
      } else {
        return one == two;
      }
    },
    std::is_array_v<typename FieldAccess<field>::Value>
        ? std::uint8_t{0}
        : std::uint8_t{sizeof(typename FieldAccess<field>::Value)}};

/// An order in which records are walked and found.
struct KeyOrderT {
  KV7_KEYTYPE key;
  const KeyFieldT* fields[3] = {};  // of the key, the first one first; none: the record's number
  /// The fields are the whole key, so that equal records stand side by side in their index, and the
  /// key of a structure leads to them.
  bool isWholeKey = true;

  bool isByNumber() const { return fields[0] == nullptr; }
  bool isSameKey(const RecordC& record, const RecordC& other) const;
};

constexpr KeyOrderT byNumber(KV7_KEYTYPE key) {
  return {key};
}
template <auto... fields>
constexpr KeyOrderT orderBy(KV7_KEYTYPE key, bool isWholeKey = true) {
  return {key, {&keyField<fields>...}, isWholeKey};
}

// ---- The row

/// The table that printDBG writes. Without a header it is the heading alone.
struct DumpT {
  const char* heading = nullptr;  // null: nothing is written
  const char* header = nullptr;
  std::uint8_t dashes = 0;      // in the line below the header
  std::uint8_t lastDashes = 0;  // below the records; 0: as many
};

struct StoredClassT {
  DomainClassIDEnumT id;
  std::string_view name;  // without its last C, as in the texts of errors
  RecordFunctionsT record;
  std::span<const KeyOrderT> orders;
  void (*write)(const d_ObjectC& object, void* record);
  /// Null for a class without names.
  const wchar_t* (*nameOf)(const d_ObjectC& object);
  void (*writeParts)(const d_ObjectC& object, void* record);
  void (*keep)(const void* stored, void* record);
  void (*writeKey)(const d_ObjectC& object, void* record, CompareTypeEnumT comparison);
  /// Null: as many as there are records.
  short (*count)(short handle, std::uint32_t& number);
  std::unique_ptr<d_ObjectC> (*read)(const void* record, const d_ObjectC::ObjectIdC& id);
  /// Null for a class without a filter in the library.
  short (*setFilter)(short handle, const void* filter);
  /// Null for a class whose filters are ignored.
  bool (*select)(const AnyFilterC& filter, SelectionC& selection);
  void (*complete)(SelectionC& selection, const AnyFilterC* filter);
  DumpT dump;
  std::string (*describe)(const void* record);
  void (*makeWay)(void* record, const char* name);
  bool (*isWrittenLast)(const d_ObjectC& object);
  bool hasPlainReadErrors;
  /// A refused add raises a ConstraintErrorC, whatever its number.
  bool refusesAsConstraint;
  /// Null for KV7ClassMapperC itself.
  std::unique_ptr<ClassMapperI> (*makeMapper)(KV7StorageC& storage, const StoredClassT& stored);

  /// The record with a number, unless the library's present filter rejects it. Its status.
  short find(short handle, std::uint32_t number, std::shared_ptr<RecordC>& found) const;
  /// That of the file with the records: another one after each change (IDX_GetChangeMark).
  std::uint64_t changeMark(surveyjob::storage::Job& job) const;
  /// That of a sort kind, or the first one.
  const KeyOrderT& order(std::uint32_t sortKind) const {
    return orders[sortKind < orders.size() ? sortKind : 0];
  }
};

/// Null for a class that is not stored.
const StoredClassT* storedClass(DomainClassIDEnumT id);
/// What the class of these records is called in the texts of errors; empty for none.
std::string_view nameOfClass(KV7_RECTYPE type);
/// "CodeDescriptor EDGE", or that it has no name.
std::string describe(const d_ObjectC& object);

template <class Class>
constexpr StoredClassT storedClass() {
  using Object = typename Class::Object;
  using Structure = typename Class::Structure;
  constexpr std::string_view name = ClassTraits<Object>::name;
  StoredClassT stored{};
  stored.id = ClassTraits<Object>::id;
  stored.name = name.substr(0, name.size() - 1);
  stored.record = recordFunctions<Structure>(Class::type);
  stored.orders = Class::orders;
  stored.write = [](const d_ObjectC& object, void* record) {
    Class::write(static_cast<const Object&>(object), *static_cast<Structure*>(record));
  };
  stored.read = [](const void* record,
                   const d_ObjectC::ObjectIdC& id) -> std::unique_ptr<d_ObjectC> {
    return Class::read(*static_cast<const Structure*>(record), id);
  };
  if constexpr (requires { Class::name; }) {
    stored.name = Class::name;
  }
  if constexpr (requires { Class::nameOf; }) {
    stored.nameOf = [](const d_ObjectC& object) {
      return std::invoke(Class::nameOf, static_cast<const Object&>(object));
    };
  }
  if constexpr (requires { &Class::writeParts; }) {
    stored.writeParts = [](const d_ObjectC& object, void* record) {
      Class::writeParts(static_cast<const Object&>(object), *static_cast<Structure*>(record));
    };
  }
  if constexpr (requires { &Class::keep; }) {
    stored.keep = [](const void* before, void* record) {
      Class::keep(*static_cast<const Structure*>(before), *static_cast<Structure*>(record));
    };
  }
  if constexpr (requires { &Class::writeKey; }) {
    stored.writeKey = [](const d_ObjectC& object, void* record, CompareTypeEnumT comparison) {
      Class::writeKey(static_cast<const Object&>(object), *static_cast<Structure*>(record),
                      comparison);
    };
  }
  if constexpr (requires { &Class::count; }) {
    stored.count = Class::count;
  }
  if constexpr (requires { typename Class::Filter; }) {
    using Filter = typename Class::Filter;
    stored.setFilter = [](short handle, const void* filter) {
      return KV7_SetFilter(handle, *static_cast<const Filter*>(filter));
    };
  }
  if constexpr (requires { &Class::select; }) {
    stored.select = Class::select;
  }
  if constexpr (requires { &Class::complete; }) {
    stored.complete = Class::complete;
  }
  if constexpr (requires { Class::dump; }) {
    stored.dump = Class::dump;
  }
  if constexpr (requires { &Class::describe; }) {
    stored.describe = [](const void* record) {
      return Class::describe(*static_cast<const Structure*>(record));
    };
  }
  if constexpr (requires { &Class::makeWay; }) {
    stored.makeWay = [](void* record, const char* name) {
      Class::makeWay(*static_cast<Structure*>(record), name);
    };
  }
  if constexpr (requires { &Class::isWrittenLast; }) {
    stored.isWrittenLast = [](const d_ObjectC& object) {
      return Class::isWrittenLast(static_cast<const Object&>(object));
    };
  }
  if constexpr (requires { Class::hasPlainReadErrors; }) {
    stored.hasPlainReadErrors = Class::hasPlainReadErrors;
  }
  if constexpr (requires { Class::refusesAsConstraint; }) {
    stored.refusesAsConstraint = Class::refusesAsConstraint;
  }
  if constexpr (requires { &Class::makeMapper; }) {
    stored.makeMapper = Class::makeMapper;
  }
  return stored;
}

}  // namespace ODM
