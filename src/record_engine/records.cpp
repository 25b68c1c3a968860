// Records of an open file: their images under index 19, their keys, their numbers, their locks.
#include <algorithm>
#include <cstring>

#include "record_engine/open_file.h"

namespace surveyjob::engine {
namespace {

// The key of indexes that are ordered by their values alone.
constexpr IDX_KEY noKey = {{0}, 1};

// The engine orders numbers as signed ones.
constexpr std::uint32_t highestNumber = 0x7FFFFFFE;

// Longer images would fit no record; the last bytes of the room tell them from those that need
// more pieces than there are.
constexpr std::size_t imageCapacity = 31'124;

// Stricter than what compose goes by: a field with key number 0 may be in the image and yet feed
// no index.
bool hasKey(const IDX_FIELD& field) {
  return field.keyType != 'N' && field.keyType != 'E' && field.keyNo != 0 &&
         (field.type & IDX_FIELD::notStored) == 0;
}

// One for each field with a key number, plus one for the record itself: key numbers 1, 2 and 0
// give 3.
std::uint32_t pagesFor(IDX_TEMPLATE fields) {
  return static_cast<std::uint32_t>(
             std::ranges::count_if(fields, [](const IDX_FIELD& f) { return f.keyNo != 0; })) +
         1;
}

}  // namespace

// ---- Numbers

bool OpenFile::isStored(std::uint32_t record) {
  return static_cast<bool>(tree_.find(recordIndex, noKey.bytes, record));
}

std::uint32_t OpenFile::takeSerial() {
  // The searches below may change lastTree; the caller gets it back as it was.
  const int tree = tree_.lastTree;
  // unused_ is the bound from which on no number is stored or freed. It holds for one generation
  // of the pages and is worked out again when that has changed.
  if (unusedSince_ != pages_.generation()) {
    unused_ = 1;
    for (const int index : {freedIndex, recordIndex}) {
      const Spot last = tree_.before({index, Bound::behindIndex});
      // In an empty index the spot found may belong to another one, hence isOf. Values above the
      // highest number are passed over, so adding 1 stays in range.
      if (last.isOf(index) && last.entry().value() <= highestNumber) {
        unused_ = std::max(unused_, last.entry().value() + 1);
      }
    }
    unusedSince_ = pages_.generation();
  }
  Header& header = pages_.header;
  std::uint32_t number = std::max(header[Header::nextSerial], 1U);
  // Numbers preset by callers, and files of older programs, may have gone ahead.
  while (number < unused_ &&
         (isStored(number) || static_cast<bool>(tree_.find(freedIndex, noKey.bytes, number)))) {
    ++number;
  }
  require(number <= highestNumber, Status::pageFailed);
  header.set(Header::nextSerial, number + 1);
  tree_.lastTree = tree;
  return number;
}

std::uint32_t OpenFile::takeNumber(std::uint32_t preset) {
  Header& header = pages_.header;
  if (preset != IDX_NONE && preset != 0) {
    require(preset <= highestNumber, Status::outOfRange);
    const int tree = tree_.lastTree;
    // A preset number that was once freed must leave the freed index, or a later insert could be
    // handed it again. Whether it is in use shows only when insert adds the record.
    if (header[Header::freedCount] != 0 && tree_.remove(freedIndex, noKey, preset)) {
      header.set(Header::freedCount, header[Header::freedCount] - 1);
    }
    tree_.lastTree = tree;
    return preset;
  }
  // Takes the first entry of the freed index each time. If the count promises entries that the
  // index does not have, it is set to 0 and a serial number is used. Numbers that are 0, too high
  // or stored again are dropped, and the next is tried.
  while (header[Header::freedCount] != 0) {
    const Spot first = tree_.behind({freedIndex, Bound::beforeIndex});
    const std::uint32_t number = first.isOf(freedIndex) ? first.entry().value() : 0;
    if (!first.isOf(freedIndex) || !tree_.remove(freedIndex, noKey, number)) {
      header.set(Header::freedCount, 0);
      break;
    }
    header.set(Header::freedCount, header[Header::freedCount] - 1);
    if (number != 0 && number <= highestNumber && !isStored(number)) {
      return number;
    }
  }
  return takeSerial();
}

// ---- Keys

bool OpenFile::addKey(const IDX_FIELD& field, const IDX_KEY& key, std::uint32_t record) {
  const int index = field.keyNo;
  // Only mode 'D' allows equal keys. The rules, not the bytes, decide what is equal.
  if (field.keyMode != 'D') {
    const Spot there = tree_.behind({index, Bound::beforeKey, key.bytes});
    if (there.isOf(index) && rules_.compare(index, there.entry().key(), key.bytes) == 0) {
      return false;
    }
  }
  set(cursors_[index], key, record);
  return tree_.add(index, key, record, nullptr, 0);
}

void OpenFile::removeKey(const IDX_FIELD& field, const IDX_KEY& key, std::uint32_t record) {
  set(cursors_[field.keyNo], key, record);
  tree_.remove(field.keyNo, key, record);
}

// The same templates come again and again, one for each class of records that share the file.
Status OpenFile::checkTemplate(IDX_TEMPLATE fields) {
  // On success template_ points to the template given; composing and reading rely on it, so this
  // has to run before them. A failure leaves template_ as it was.
  if (template_->is(fields)) {
    return Status::ok;
  }
  const auto known = std::ranges::find_if(
      templates_, [&](const SoundTemplate& sound) { return sound.is(fields); });
  if (known != templates_.end()) {
    template_ = &*known;
    return Status::ok;
  }
  const Status status = engine::checkTemplate(fields, rules_);
  if (status == Status::ok) {
    // Overwrites the slots in turn, going from the last back to the first, so with more than one
    // slot the template used just before is not the one lost.
    template_ = template_ == &templates_.back() ? &templates_.front() : template_ + 1;
    *template_ = SoundTemplate(fields);
  }
  return status;
}

Status OpenFile::checkForWriting(IDX_TEMPLATE fields, const void* record) {
  const Status status = checkTemplate(fields);
  return status == Status::ok ? checkValues(fields, record) : status;
}

Status OpenFile::getField(int keyNo, IDX_TEMPLATE fields, const void* record, int position,
                          IDX_KEY& key) {
  if (const Status status = checkTemplate(fields); status != Status::ok) {
    return status;
  }
  auto at = static_cast<std::size_t>(position);
  // A negative position asks for the first field with this key number; if there is none, find
  // gives the end and the next check answers noField.
  if (position < 0) {
    at = static_cast<std::size_t>(
        std::ranges::find(fields, keyNo, [](const IDX_FIELD& f) { return int{f.keyNo}; }) -
        fields.begin());
  }
  if (at >= fields.size()) {
    return Status::noField;
  }
  const auto valueOf = [&](std::uint32_t number, KeySource& value) {
    if (number >= fields.size()) {
      return Status::noField;
    }
    value = valueIn(fields[number], record);
    return value.bytes ? Status::ok : Status::noField;
  };
  const IDX_FIELD& field = fields[at];
  // Comes before valueOf, which would find no bytes for an 'X' and report noField.
  if ((field.type & 0x7F) == 'X') {
    return rules_.buildCompound(field.keyNo, valueOf, key);
  }
  KeySource value;
  if (const Status status = valueOf(static_cast<std::uint32_t>(at), value); status != Status::ok) {
    return status;
  }
  if (field.keyNo != 0) {
    return rules_.build(field.keyNo, value, key);
  }
  const std::uint8_t type = field.type & 0x7F;
  if (type == 'S' || type == 'B') {
    return KeyRules::buildOfType(type == 'S' ? 0 : 2, value, key);
  }
  key.length = value.length;
  std::memcpy(key.bytes, value.bytes, value.length);
  return Status::ok;
}

// ---- Records

Status OpenFile::insert(IDX_TEMPLATE fields, const void* record) {
  if (readOnly_) {
    return Status::readOnly;
  }
  Status status = checkForWriting(fields, record);
  if (status != Status::ok) {
    return status;
  }
  const std::uint32_t preset = face_.presetRecord;
  // The preset serves one insert: it is gone even if the writing fails, but stays if the checks
  // above refuse the call.
  face_.presetRecord = IDX_NONE;
  std::uint32_t number = IDX_NONE;
  status = writing([&] {
    number = takeNumber(preset);
    // Comes before the keys, which are built from the image rather than from the record.
    if (!image_.compose(fields, template_->signature(), record, face_.recordType, imageCapacity)) {
      return Status::bufferTooSmall;
    }
    tree_.reserve(pagesFor(fields));
    IDX_KEY key;
    for (std::size_t i = 0; i < fields.size(); ++i) {
      if (!hasKey(fields[i])) {
        continue;
      }
      if (const Status made = image_.key(fields, i, rules_, key); made != Status::ok) {
        return made;
      }
      if (!addKey(fields[i], key, number)) {
        return Status::duplicate;
      }
    }
    // Fails if the number already has a record, which can happen with a preset one.
    if (!tree_.add(recordIndex, noKey, number, image_.bytes(), image_.length())) {
      return Status::recordExists;
    }
    set(cursors_[recordIndex], noKey, number);
    Header& header = pages_.header;
    header.set(Header::recordCount, header[Header::recordCount] + 1);
    unused_ = std::max(unused_, number + 1);
    return releaseLock();
  });
  if (status == Status::ok || status == Status::formless) {
    face_.currentRecord = number;
  }
  return status;
}

// Takes a record apart, with the template that was checked last. Without a copy what it gives is
// good until a page is changed.
void OpenFile::readImage(Spot spot, RecordImage& image, bool copy) {
  const Entry entry = spot.entry();
  const std::uint8_t* bytes = entry.bytes + 8;
  auto length = static_cast<std::size_t>(entry.size() - 8);
  // A record in one piece is parsed where it lies in the page. Several pieces have to be joined in
  // the buffer, and a caller that changes pages while it uses the image needs a copy.
  if (copy || !entry.last() || entry.piece() != 0) {
    std::uint8_t* buffer = image.buffer(imageCapacity);
    length = tree_.read(spot, buffer, imageCapacity);
    require(length <= imageCapacity, Status::bufferTooSmall);
    bytes = buffer;
  }
  const Status status = image.parse(*template_, bytes, length);
  require(status == Status::ok, status);
}

Status OpenFile::read(IDX_TEMPLATE fields, void* record) {
  Status status = checkTemplate(fields);
  if (status != Status::ok) {
    return status;
  }
  // A lock on the current record is kept; one on another record is given up by moving on.
  if (releaseLock(face_.currentRecord) != Status::ok) {
    return Status::releaseFailed;
  }
  return reading([&] {
    const Spot spot = standOnCurrent();
    if (!spot) {
      return face_.currentRecord == IDX_NONE ? Status::noCurrentRecord : Status::notFound;
    }
    readImage(spot, image_, false);
    const Status extracted = image_.extract(*template_, record);
    if (extracted == Status::ok) {
      face_.recordType = image_.recordType();
    }
    return extracted;
  });
}

Status OpenFile::readRecordHeader() {
  return reading([&] {
    const Spot spot = standOnCurrent();
    if (!spot) {
      return face_.currentRecord == IDX_NONE ? Status::noCurrentRecord : Status::notFound;
    }
    const Entry entry = spot.entry();
    // The image begins after eight bytes of the entry and has the record type at 4. Neither
    // template nor checksum is looked at, so no template is needed.
    require(entry.size() > 8 + 4, Status::damagedRecord);
    face_.recordType = entry.bytes[8 + 4];
    return Status::ok;
  });
}

// Sets the cursor of the records on the current one; none: it is not there.
Spot OpenFile::standOnCurrent() {
  if (face_.currentRecord == IDX_NONE) {
    return {};
  }
  Cursor& cursor = cursors_[recordIndex];
  if (cursor.state != Cursor::on || cursor.value != face_.currentRecord) {
    cursor.walk = {};
    // If the page under the cursor is unchanged, the record is looked for there first, which
    // spares a full search when neighbours are read in a row.
    if (cursor.state == Cursor::on && cursor.stamp == pages_.stamp()) {
      if (const Spot spot = tree_.recordIn(cursor.page, face_.currentRecord)) {
        cursor.value = face_.currentRecord;  // all else is the same
        cursor.at = spot.at;
        return spot;
      }
    }
    set(cursor, noKey, face_.currentRecord);
  }
  return locate(recordIndex);
}

Status OpenFile::rewrite(IDX_TEMPLATE fields, const void* record) {
  if (readOnly_) {
    return Status::readOnly;
  }
  if (const Status status = checkForWriting(fields, record); status != Status::ok) {
    return status;
  }
  if (face_.currentRecord == IDX_NONE) {
    return Status::noCurrentRecord;
  }
  return writing([&] {
    requireLock();
    tree_.reserve(pagesFor(fields));
    const Spot spot = standOnCurrent();
    if (!spot) {
      return Status::recordMissing;
    }
    const std::uint32_t number = face_.currentRecord;
    if (!image_.compose(fields, template_->signature(), record, face_.recordType, imageCapacity)) {
      return Status::bufferTooSmall;
    }
    // Copied, since removing and adding keys below changes pages while the old values are still
    // needed.
    readImage(spot, oldImage_, true);
    // The same bytes mean the same keys, so nothing has to change.
    if (oldImage_.length() == image_.length() &&
        std::memcmp(oldImage_.bytes(), image_.bytes(), image_.length()) == 0) {
      return Status::ok;
    }
    IDX_KEY newKey;
    IDX_KEY oldKey;
    for (std::size_t i = 0; i < fields.size(); ++i) {
      if (!hasKey(fields[i])) {
        continue;
      }
      Status status = image_.key(fields, i, rules_, newKey);
      const bool had = oldImage_.has(i);
      if (status == Status::ok && had) {
        status = oldImage_.key(fields, i, rules_, oldKey);
      }
      if (status != Status::ok) {
        return status;
      }
      // In modes other than 'D' an unchanged key must be skipped: addKey would meet the record's
      // own entry and report a duplicate.
      if (had && oldKey.length == newKey.length &&
          std::memcmp(oldKey.bytes, newKey.bytes, newKey.length) == 0) {
        continue;
      }
      // The old key goes first, so that a new one that compares equal to it is not taken for a
      // duplicate.
      if (had) {
        removeKey(fields[i], oldKey, number);
      }
      if (!addKey(fields[i], newKey, number)) {
        return Status::duplicate;
      }
    }
    tree_.remove(recordIndex, noKey, number);
    require(tree_.add(recordIndex, noKey, number, image_.bytes(), image_.length()));
    return Status::ok;
  });
}

Status OpenFile::erase(IDX_TEMPLATE fields) {
  if (readOnly_) {
    return Status::readOnly;
  }
  if (const Status status = checkTemplate(fields); status != Status::ok) {
    return status;
  }
  if (face_.currentRecord == IDX_NONE) {
    return Status::noCurrentRecord;
  }
  const Status status = writing([&] {
    requireLock();
    const Spot spot = standOnCurrent();
    if (!spot) {
      return Status::recordMissing;
    }
    const std::uint32_t number = face_.currentRecord;
    readImage(spot, oldImage_, true);
    IDX_KEY key;
    for (std::size_t i = 0; i < fields.size(); ++i) {
      // A key that cannot be built does not stop the erasing; its field is passed over.
      if (hasKey(fields[i]) && oldImage_.has(i) &&
          oldImage_.key(fields, i, rules_, key) == Status::ok) {
        removeKey(fields[i], key, number);
      }
    }
    tree_.remove(recordIndex, noKey, number);
    Header& header = pages_.header;
    // Stops at 0: 5 becomes 4, 0 stays 0.
    header.set(Header::recordCount, std::max(header[Header::recordCount], 1U) - 1);
    // The count grows only if the entry was added, to keep in step with what takeNumber finds.
    if (tree_.add(freedIndex, noKey, number, nullptr, 0)) {
      header.set(Header::freedCount, header[Header::freedCount] + 1);
    }
    return releaseLock();
  });
  if (status == Status::ok || status == Status::formless) {
    face_.currentRecord = IDX_NONE;
  }
  return status;
}

// ---- Locks of records

// Names the entry that is locked: its index, and its key without the last byte.
IDX_KEY OpenFile::lockKey() {
  return {{1, recordIndex}, 2};
}

OpenFile::Owner OpenFile::lockOwner(std::uint32_t record) {
  if (lockedRecord_ == record) {
    return Owner::us;
  }
  if (!shared()) {
    return Owner::nobody;
  }
  const int tree = tree_.lastTree;
  Owner owner = Owner::nobody;
  if (const Spot spot = tree_.find(lockIndex, lockKey().bytes, record)) {
    std::uint8_t data[2] = {};
    tree_.read(spot, data, sizeof data);
    const auto slot = load<std::uint16_t>(data);
    if (slot == userSlot_) {
      owner = Owner::us;
    } else if (slot < userSlots && file_.isLockedByOther(userSlotBytes + slot)) {
      // A lock entry counts only while its owner holds the lock on the byte of its slot in the
      // file. When a process ends the system drops that lock, and the entry no longer binds
      // anyone.
      owner = Owner::other;
    }
  }
  tree_.lastTree = tree;
  return owner;
}

// In the shared modes a record is changed only by who has locked it, or may do without.
void OpenFile::requireLock() {
  if (!shared() || lockedRecord_ == face_.currentRecord) {
    return;
  }
  // Going without a lock has to be allowed by the caller, and even then another user's lock is
  // respected.
  require(face_.lockNotRequired, Status::lockRequired);
  require(lockOwner(face_.currentRecord) != Owner::other, Status::lockedByOther);
}

Status OpenFile::releaseLock(std::uint32_t except) {
  if (lockedRecord_ == IDX_NONE || lockedRecord_ == except) {
    return Status::ok;
  }
  if (!shared()) {
    lockedRecord_ = IDX_NONE;
    return Status::ok;
  }
  // Also reached from inside the writing of insert, erase and lockRecord, so writing has to work
  // when nested.
  return writing([&] {
    tree_.remove(lockIndex, lockKey(), lockedRecord_);
    lockedRecord_ = IDX_NONE;
    return Status::ok;
  });
}

Status OpenFile::lockRecord() {
  return writing([&] {
    if (!standOnCurrent()) {
      return Status::noCurrentRecord;
    }
    const std::uint32_t record = face_.currentRecord;
    // One record is locked at a time: the earlier lock goes before the new one is taken, unless it
    // is on the same record.
    if (const Status status = releaseLock(record); status != Status::ok) {
      return status;
    }
    if (lockedRecord_ != record && shared()) {
      if (lockOwner(record) == Owner::other) {
        return Status::lockedByOther;
      }
      tree_.remove(lockIndex, lockKey(), record);  // left by a process that ended
      std::uint8_t slot[2];
      store(slot, static_cast<std::uint16_t>(userSlot_));
      require(tree_.add(lockIndex, lockKey(), record, slot, sizeof slot));
    }
    lockedRecord_ = record;
    return Status::ok;
  });
}

Status OpenFile::unlockRecord() {
  if (readOnly_) {
    return Status::readOnly;
  }
  // With no lock remembered here there is nothing to remove: an unlocked record gives ok, another
  // user's lock is reported.
  if (lockedRecord_ == IDX_NONE) {
    const Status state = recordLockState();
    return state == Status::notLocked ? Status::ok : state;
  }
  return releaseLock();
}

Status OpenFile::recordLockState() {
  // Carries the answer out of the reading. Success is told as one of three lock states, never as
  // ok.
  Owner owner = Owner::nobody;
  const Status status = reading([&] {
    if (!standOnCurrent()) {
      return Status::noCurrentRecord;
    }
    owner = lockOwner(face_.currentRecord);
    return Status::ok;
  });
  if (status != Status::ok) {
    return status;
  }
  return owner == Owner::us      ? Status::lockedByUs
         : owner == Owner::other ? Status::lockedByOther
                                 : Status::notLocked;
}

}  // namespace surveyjob::engine
