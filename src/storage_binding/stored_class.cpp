/*
 * Gathers the constants of the class files into one table ordered by class id and answers from it.
 * An id leads to its row by position, while a record type is searched for. The row then serves the
 * rest: its name and nameOf make the text by which errors call an object, and its record functions
 * make and find a record. Nothing here changes after the start, so no call has to come before
 * another.
 */
#include "storage_binding/stored_class.h"

#include <algorithm>
#include <iterator>

#include "storage_binding/conversions.h"
#include "storage_library/jobs/job.h"

namespace ODM {

// Each stands in the file of its class.
#define SURVEYJOB_STORED_CLASS(ID, NAME, CRITERIA, FILTERS) extern const StoredClassT stored##NAME;
SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_STORED_CLASS)
#undef SURVEYJOB_STORED_CLASS

namespace {

// By class id, from 1 on.
#define SURVEYJOB_STORED_CLASS(ID, NAME, CRITERIA, FILTERS) &stored##NAME,
constexpr const StoredClassT* classes[] = {SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_STORED_CLASS)};
#undef SURVEYJOB_STORED_CLASS
static_assert(std::size(classes) == numberOfClasses);

}  // namespace

const StoredClassT* storedClass(DomainClassIDEnumT id) {
  // Id 1 stands at index 0. Id 0 and ids past the last class give null, which callers have to
  // test.
  return id >= 1 && id <= numberOfClasses ? classes[id - 1] : nullptr;
}

std::string_view nameOfClass(KV7_RECTYPE type) {
  // Positions are stored with their points.
  const KV7_RECTYPE stored = type == KV7_RECTYPE::Coordinate ? KV7_RECTYPE::Point : type;
  const auto* const found = std::ranges::find(
      classes, stored, [](const StoredClassT* each) { return each->record.type; });
  // The zero type has no name, whatever the search has found.
  return type == KV7_RECTYPE{} || found == std::end(classes) ? std::string_view() : (*found)->name;
}

std::string describe(const d_ObjectC& object) {
  // The row is used without a test for null, so the object has to be of a stored class.
  const StoredClassT& stored = *storedClass(object.getObjectId().getClassId());
  const std::string text(stored.name);
  if (!stored.nameOf) {
    return text;
  }
  if (*stored.nameOf(object) == 0) {
    return text + " without id or name";
  }
  char name[1024];  // no text of an object needs more
  putText(name, stored.nameOf(object));
  return text + ' ' + name;
}

short StoredClassT::find(short handle, std::uint32_t number,
                         std::shared_ptr<RecordC>& found) const {
  // The record is made before the search, so found is set even when nothing matches: only the
  // status tells.
  found = std::make_shared<RecordC>(record);
  found->setNumber(number);
  KV7_ITERATORSTATE state;
  // Only the number is filled in, so the first order of a class has to be one that the number
  // leads through.
  return record.find(handle, found->data(), state, orders[0].key, KV7_COMPTYPE::Equal, 0);
}

std::uint64_t StoredClassT::changeMark(surveyjob::storage::Job& job) const {
  return IDX_GetChangeMark(job.file(*surveyjob::storage::recordClass(record.type)));
}

bool KeyOrderT::isSameKey(const RecordC& record, const RecordC& other) const {
  if (isByNumber()) {
    return record.number() == other.number();
  }
  return std::ranges::all_of(fields, [&](const KeyFieldT* field) {
    // Unused places among the three are null and count as equal: with two fields, only these two
    // decide.
    return !field || field->isSame(record.data(), other.data());
  });
}

}  // namespace ODM
