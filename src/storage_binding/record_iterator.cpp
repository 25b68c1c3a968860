/*
 * Walks through the selected records of one class and can set the walk at a key. At its start,
 * read may list the numbers of a selection that promises few; otherwise it goes through the map or
 * the library's index, and record_ and state_ carry the place from one read to the next.
 * beginSearch moves that place and tells the caller which sequences to read with, first and
 * onwards. KV7_SCAN_ALLOWANCE_USED means that there is a place to go on from, but no hit.
 */
#include "storage_binding/record_iterator.h"

#include <algorithm>

#include "object_layer/core/raise.h"
#include "storage_library/records/search_keys.h"
#include "storage_library/records/spatial_searches.h"
#include "storage_library/schema/record_values.h"

namespace ODM {

namespace {

using surveyjob::storage::Job;

constexpr std::uint32_t scanAllowance = 100;  // which are 10,001 records

bool isDelivered(short status) {
  return status == KV7_OK || status == KV7_SCAN_ALLOWANCE_USED;
}

bool isBackwards(CompareTypeEnumT comparison) {
  return comparison == CT_Less || comparison == CT_Less_Equal;
}

std::size_t fieldCount(const KeyOrderT& order) {
  return std::ranges::find(order.fields, nullptr) - std::begin(order.fields);
}

// Of the beginning of a key, up to its first text.
std::uint8_t widthOf(const KeyOrderT& order, std::size_t fields) {
  // With widths 4, 2 and 0 for a text, three fields give 6.
  std::uint8_t width = 0;
  for (std::size_t i = 0; i < fields && order.fields[i]->width != 0; ++i) {
    width += order.fields[i]->width;
  }
  return width;
}

}  // namespace

// borderOfSelection reads selection_ and order_, so both members must be initialised before
// border_.
KV7RecordIteratorC::KV7RecordIteratorC(const StoredClassT& stored,
                                       std::shared_ptr<const SelectionC> selection,
                                       const KeyOrderT& order)
    : stored_(&stored),
      selection_(std::move(selection)),
      order_(&order),
      border_(borderOfSelection()) {
  state_.index = indexOf(order);
}

std::uint16_t KV7RecordIteratorC::indexOf(const KeyOrderT& order) const {
  const auto* const key = surveyjob::storage::searchKey(stored_->record.type, order.key);
  if (!key && order.key != KV7_KEYTYPE::Spatial) {
    raise(ERR_Wrong_Index);
  }
  return key ? key->index : surveyjob::storage::mapIndex;
}

short KV7RecordIteratorC::read(short handle, KV7_SEQUENCE sequence) {
  if (selection_->isEmpty()) {
    record_ = nullptr;
    return KV7_NO_MORE_RECORDS;
  }
  const bool isCurrent = sequence == KV7_SEQUENCE::Current;
  // Without a filter the current record needs no second read; only a wanted key can still reject
  // it.
  if (isCurrent && !selection_->libraryFilter()) {
    return delivered(KV7_OK);
  }
  // The end of an index walk clears record_, so going on then needs First, Last or a search.
  if (!record_ && (sequence == KV7_SEQUENCE::Next || sequence == KV7_SEQUENCE::Previous)) {
    raise(ERR_Iterator_Not_Started);
  }
  const bool begins = sequence == KV7_SEQUENCE::First || sequence == KV7_SEQUENCE::Last;
  if (begins) {
    RecordPtr only;
    listMark_ = 0;
    // The listed numbers are sorted, so they can stand in only for the first order of the class.
    if (selection_->orderOfFew() && order_ == &stored_->orders[0]) {
      listFew(handle, only);
    }
    if (only) {
      record_ = std::move(only);
      return KV7_OK;
    }
  }
  if (const short status = prepareFilters(handle); status != KV7_OK) {
    return status;
  }
  const FilterScope scope(stored_->record.type, handle, filters_);
  if (scope.status() != KV7_OK) {
    return scope.status();
  }
  // With 5, 9 and 40 listed and 9 read last, a changed mark sends the walk from 9 into the index,
  // where it can meet a new 12.
  if (listMark_ != 0 && !begins && !isCurrent && !selection_->areFew() &&
      listMark_ != stored_->changeMark(scope.job())) {
    // More may have come that pass: from here on all records are read.
    listMark_ = 0;
    state_ = {.recordNumber = record_->number(), .index = indexOf(*order_), .search = 0};
  }
  if ((order_->key == KV7_KEYTYPE::Spatial || listMark_ != 0) && !isCurrent) {
    return mapWalk_.read(*stored_, handle, sequence, record_);
  }
  return readFromIndex(scope.job(), handle, sequence);
}

// The current record is read once more, so that the filter looks at it.
short KV7RecordIteratorC::readFromIndex(Job& job, short handle, KV7_SEQUENCE sequence) {
  const bool isCurrent = sequence == KV7_SEQUENCE::Current;
  // Records once handed out are shared, so each read fills a new one, which starts with the plain
  // part of the current one.
  auto next = std::make_shared<RecordC>(stored_->record);
  if (record_) {
    next->takePlain(*record_);
  }
  if (goesInCircles(job, sequence)) {
    return KV7_INVALID_DATA;
  }
  // A border at the wanted key ends the walk behind the last equal one. It is made only when the
  // walk goes on, as a search that stops at its first hit needs none.
  if (wanted_ && !isCurrent && !border_ && order_->isWholeKey) {  // it was not the first one
    border_ = std::make_shared<surveyjob::storage::Border>(wanted_->data());
  }
  const KV7_ITERATORSTATE before = state_;
  // The border is lent for one read: border_ may be replaced later, and filters_ holds only a bare
  // pointer.
  filters_->border = isCurrent ? nullptr : border_.get();
  // By the place of its state the library knows the iteration that it has served last.
  const short status = stored_->record.read(handle, next->data(), state_, sequence, scanAllowance);
  filters_->border = nullptr;
  if (isDelivered(status)) {
    record_ = std::move(next);
    return delivered(status);
  }
  state_ = before;
  if (status == KV7_NO_MORE_RECORDS) {
    if (isCurrent) {
      return KV7_SCAN_ALLOWANCE_USED;  // the filter has rejected it
    }
    state_.recordNumber = 0;
    record_ = nullptr;
  }
  return status;
}

// Others may have the same entry in an index that keeps a part of the key.
short KV7RecordIteratorC::delivered(short status) const {
  // With a whole key the border ends the walk, so a differing record is just passed over.
  // Otherwise wanted_ has no border, and the first differing record is the end.
  return !wanted_ || order_->isSameKey(*record_, *wanted_) ? status
         : order_->isWholeKey                              ? short{KV7_SCAN_ALLOWANCE_USED}
                                                           : short{KV7_NO_MORE_RECORDS};
}

// The library looks at a filter when it is set: once for a walk.
short KV7RecordIteratorC::prepareFilters(short handle) {
  if (filters_) {
    return KV7_OK;
  }
  const void* const filter = selection_->libraryFilter();
  if (!filter) {
    filters_ = noFilters();
    return KV7_OK;
  }
  auto filters = std::make_shared<surveyjob::storage::RecordFilters>();
  const FilterScope scope(stored_->record.type, handle, filters);
  const short status =
      scope.status() != KV7_OK ? scope.status() : stored_->setFilter(handle, filter);
  // Kept only on success, so that the next read tries a refused filter again.
  if (status == KV7_OK) {
    filters_ = std::move(filters);
  }
  return status;
}

// The index of a damaged file may lead to the same records again and again. So a walk ends when it
// has taken more steps than the file has room for records. That is looked at now and then.
bool KV7RecordIteratorC::goesInCircles(Job& job, KV7_SEQUENCE sequence) {
  constexpr std::uint64_t stepsBetweenLooks = 4096;
  constexpr std::uint64_t smallestRecord = 16;
  const bool isStep = sequence == KV7_SEQUENCE::Next || sequence == KV7_SEQUENCE::Previous;
  // A turn or a new start sets the count to 0. A file of 65,536 bytes has room for 4,096 records
  // of 16 bytes: the look at step 4,096 lets the walk go on, the one at 8,192 ends it.
  const std::uint64_t steps = isStep && sequence == sequence_ ? steps_ + 1 : 0;
  if (steps != 0 && steps % stepsBetweenLooks == 0) {
    std::uint64_t length = 0;
    (void)IDX_GetFileLength(job.file(*surveyjob::storage::recordClass(stored_->record.type)),
                            length);
    if (steps > length / smallestRecord) {
      return true;
    }
  }
  sequence_ = sequence;
  steps_ = steps;
  return false;
}

// Without this, who looks for one of a million would read them all. One that is alone is handed out
// at once. None are listed where reading all costs less, or is the only way, as without a map.
void KV7RecordIteratorC::listFew(short handle, RecordPtr& only) {
  std::uint32_t many = 10'000;
  if (!selection_->areFew()) {  // a list pays only for a small part of all
    (void)KV7_GetNumRec(handle, stored_->record.type, many);
    // Of 4,000 records fewer than 500 hits are worth a list, of 80,000 at most 1,000.
    many = std::min(many / 8, 1'000U);
  }
  std::vector<std::uint32_t> numbers;
  // The order of the few must not be the first order, or this read would begin to list again
  // without end. A list counts only if it ends with KV7_NO_MORE_RECORDS; a used allowance or a
  // reached limit makes it incomplete.
  const auto list = [&](KV7RecordIteratorC few) {
    short status = few.read(handle, KV7_SEQUENCE::First);
    for (; status == KV7_OK && numbers.size() < many;
         status = few.read(handle, KV7_SEQUENCE::Next)) {
      only = numbers.empty() ? few.record() : nullptr;
      numbers.push_back(few.record()->number());
    }
    return status == KV7_NO_MORE_RECORDS;
  };
  bool isWhole = list({*stored_, selection_, *selection_->orderOfFew()});
  const std::size_t tested = numbers.size();
  for (const auto& others : selection_->besidesFew()) {
    isWhole = isWhole && list({*stored_, others, others->order(0)});
  }
  // Only the first walk tests its records against this selection. One that besidesFew has added is
  // left to the map walk instead of being handed out at once.
  if (!isWhole || numbers.size() != tested) {
    only = nullptr;
  }
  if (isWhole) {
    std::ranges::sort(numbers);
    // The only record is handed out now, so the walk begins behind it.
    mapWalk_ = MapWalkC(std::move(numbers), only ? 1 : 0);
    const FilterScope scope(stored_->record.type, handle, noFilters());
    // A mark of 0 stands for no list, so a failure here leads back to the index.
    listMark_ = scope.status() == KV7_OK ? stored_->changeMark(scope.job()) : 0;
  }
}

KV7RecordIteratorC::BorderPtr KV7RecordIteratorC::borderOfSelection() const {
  if (order_->isByNumber()) {
    return nullptr;
  }
  const std::size_t fixed = selection_->fixedFields(*order_);
  const bool isWhole = order_->isWholeKey && fixed == fieldCount(*order_);
  // Length 0 stands for the whole key. With widths 4 and 0, a fixed first field gives a border of
  // 4 bytes; a text in front gives none unless the whole key is fixed.
  const std::uint8_t length = isWhole ? 0 : widthOf(*order_, fixed);
  return isWhole || length != 0
             ? std::make_shared<surveyjob::storage::Border>(selection_->sample().data(), length)
             : nullptr;
}

short KV7RecordIteratorC::beginSearch(short handle, const RecordPtr& key, const KeyOrderT& order,
                                      CompareTypeEnumT comparison, SearchT& search) {
  const bool isSame = comparison == CT_Same_Object;
  if (isSame && key->number() == 0) {
    raise(ERR_Null_Reference);
  }
  const FilterScope scope(stored_->record.type, handle, noFilters());
  if (scope.status() != KV7_OK) {
    return scope.status();
  }
  // The search runs without the filter, so the caller begins with Current to have the found record
  // tested.
  search = {KV7_SEQUENCE::Current,
            isBackwards(comparison) ? KV7_SEQUENCE::Previous : KV7_SEQUENCE::Next};
  steps_ = 0;
  listMark_ = 0;
  wanted_ = nullptr;
  border_ = nullptr;
  return isSame || order.isByNumber() ? searchNumber(handle, key, order, comparison, search)
                                      : searchKey(handle, key, order, comparison, search);
}

short KV7RecordIteratorC::searchNumber(short handle, const RecordPtr& key, const KeyOrderT& order,
                                       CompareTypeEnumT comparison, SearchT& search) {
  if (comparison != CT_Less && comparison != CT_Greater) {
    const bool isOnlyOne = comparison == CT_Same_Object || comparison == CT_Equal;
    std::shared_ptr<RecordC> found;
    const short status = stored_->find(handle, key->number(), found);
    if (status == KV7_OK) {
      if (!order.isSameKey(*found, *key)) {
        return KV7_NOT_FOUND;
      }
      standOn(found, order);
      if (isOnlyOne) {
        search.onwards.reset();
      }
      return KV7_OK;
    }
    if (status != KV7_NOT_FOUND || isOnlyOne) {
      return status;
    }
  }
  if (isBackwards(comparison) && key->number() == 0) {
    return KV7_NOT_FOUND;
  }
  // The key need not exist: with records 3 and 8 and a key of 5, Next leads to 8 and Previous to
  // 3.
  standOn(key, order);  // or into its gap
  search.first = *search.onwards;
  return KV7_OK;
}

short KV7RecordIteratorC::searchKey(short handle, const RecordPtr& key, const KeyOrderT& order,
                                    CompareTypeEnumT comparison, SearchT& search) {
  const auto found = std::make_shared<RecordC>(stored_->record);
  found->takePlain(*key);
  KV7_ITERATORSTATE state;
  // A step back from what comes behind them leads to those before a key.
  const KV7_COMPTYPE place = comparison == CT_Equal           ? KV7_COMPTYPE::Equal
                             : comparison == CT_Greater_Equal ? KV7_COMPTYPE::GreaterOrEqual
                             : comparison == CT_Less          ? KV7_COMPTYPE::GreaterOrEqual
                                                              : KV7_COMPTYPE::Greater;
  // Among the keys 2, 4, 4 and 7, a search for less than 4 finds the first 4 and steps back to 2;
  // for less or equal it finds 7 and steps back to the last 4.
  const short status = stored_->record.find(handle, found->data(), state, order.key, place, 0);
  const std::size_t fixed = selection_->fixedFields(order);
  const auto isWithinBorder = [&](const RecordC& record) {
    return std::all_of(order.fields, order.fields + fixed, [&](const KeyFieldT* field) {
      return field->isSame(record.data(), selection_->sample().data());
    });
  };
  const bool hasBorder = fixed != 0 && comparison != CT_Equal && isWithinBorder(*key);
  if (status == KV7_OK && !(isBackwards(comparison) && hasBorder && !isWithinBorder(*found))) {
    standOn(found, order);
    if (isBackwards(comparison)) {
      search.first = KV7_SEQUENCE::Previous;
    }
  } else if ((status == KV7_OK || status == KV7_NOT_FOUND) && isBackwards(comparison)) {
    // Nothing lies behind the key, or only what is outside the border, so the walk begins with the
    // last record inside. With the first field fixed at 1, less or equal to (1, 9) may find (2,
    // 0); Last then leads back into the ones with 1.
    order_ = &order;
    state_ = {.recordNumber = 0, .index = indexOf(order), .search = 0};
    search.first = KV7_SEQUENCE::Last;
  } else {
    return status;
  }
  if (comparison == CT_Equal) {
    wanted_ = key;
  } else if (hasBorder) {
    // The border depends on order_, which has been set above.
    border_ = borderOfSelection();
  }
  return KV7_OK;
}

// The number is taken before the record is moved away, so state_ must be set first.
void KV7RecordIteratorC::standOn(RecordPtr record, const KeyOrderT& order) {
  order_ = &order;
  state_ = {.recordNumber = record->number(), .index = indexOf(order), .search = 0};
  record_ = std::move(record);
}

// The wanted key no longer limits the walk; the selection's border for the present order does.
void KV7RecordIteratorC::endSearch() {
  wanted_ = nullptr;
  border_ = borderOfSelection();
}

}  // namespace ODM
