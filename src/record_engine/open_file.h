// An open record file: its locks against other processes, its cursors, and the operations of
// record_file.h on it.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/file.h"
#include "record_engine/failure.h"
#include "record_engine/pages.h"
#include "record_engine/record_file.h"
#include "record_engine/record_image.h"
#include "record_engine/tree.h"

namespace surveyjob::engine {

class OpenFile {
public:
  explicit OpenFile(IDX_FILE& face) : face_(face) {}

  static OpenFile* of(const IDX_FILE& face) { return face.open_.get(); }

  // ---- Files (opening.cpp)

  static Status create(IDX_FILE& face, const std::string& path, char mode, int variant,
                       std::span<const IDX_KEYDEF> keys, std::span<const IDX_INDEXTREE> trees,
                       std::span<const std::uint8_t> customBlock);
  static Status open(IDX_FILE& face, const std::string& path, char mode, int access,
                     std::span<const IDX_KEYDEF> keys);
  static Status close(IDX_FILE& face);
  Status flush();
  Status setSecurityLevel(int level);
  Status setIndexTree(int index, int tree);

  char mode() const { return mode_; }
  bool readOnly() const { return readOnly_; }
  void forbidChanges() { readOnly_ = true; }
  bool isKnown() const { return file_.isKnown(); }
  PageFile& pageFile() { return pageFile_; }
  Pages& pages() { return pages_; }

  // ---- Brackets (sharing.cpp). Whoever entered must leave.

  Status enterRead() {
    if (pageFile_.refuses() && !mended()) {
      return Status::pageFailed;
    }
    if (shared() && isOutside()) {
      if (const Status status = beginReading(); status != Status::ok) {
        return status;
      }
    }
    ++readDepth_;
    return Status::ok;
  }
  Status leaveRead(Status status) {
    if (readDepth_ == 0) {
      return Status::notOpen;  // entered before the file was closed and opened again
    }
    --readDepth_;
    if (shared() && isOutside() && !endReading()) {
      status = Status::lockFailed;
    }
    return result(status);
  }
  Status enterWrite();
  /// Any failure as result takes back what was changed since entering.
  Status leaveWrite(Status result);
  /// The end of the outermost one, after Pages::prepare.
  void completeEnd(bool hasList) noexcept;

  template <class Body>
  Status reading(Body body) {
    const Status entered = enterRead();
    return entered == Status::ok ? leaveRead(guarded(body)) : entered;
  }
  template <class Body>
  Status writing(Body body) {
    const Status entered = enterWrite();
    return entered == Status::ok ? leaveWrite(guarded(body)) : entered;
  }

  // ---- Records (records.cpp)

  Status insert(IDX_TEMPLATE fields, const void* record);
  Status read(IDX_TEMPLATE fields, void* record);
  Status readRecordHeader();
  Status rewrite(IDX_TEMPLATE fields, const void* record);
  Status erase(IDX_TEMPLATE fields);
  Status getField(int keyNo, IDX_TEMPLATE fields, const void* record, int position, IDX_KEY& key);
  Status lockRecord();
  Status unlockRecord();
  Status recordLockState();
  /// The next number that neither a record has nor a deleted one had.
  std::uint32_t takeSerial();
  Status copyTo(OpenFile& destination, const std::string& destinationPath);

  // ---- Cursors (search.cpp)

  Status find(int index, const void* key, int keyType, IDX_COMPARE compare);
  Status step(int index, IDX_MOVE move);
  Status setPosition(int index, const void* key, std::uint32_t record);
  bool standsOn(int index, const void* key, const std::uint32_t* record);
  const IDX_KEY& currentKey(int index) const { return cursors_[index].key; }

private:
  /// A cursor is the identity of an entry, which need not exist any more. While no page has changed
  /// since it was set, it also knows the place.
  struct Cursor {
    enum State : std::uint8_t { unset, beforeFirst, on, behindLast };
    State state = unset;
    IDX_KEY key;
    std::uint32_t value = 0;
    std::uint64_t stamp = 0;
    std::uint32_t page = 0;
    int at = 0;
    struct {
      std::uint64_t crossings = 0;  // pages passed in one direction
      bool forwards = true;
      bool isByKey = false;  // it began at a key that the caller gave
    } walk;
  };

  Status openWith(const std::string& path, char mode, int access, std::span<const IDX_KEYDEF> keys);
  void takeUserSlot();
  Status copyIndex(int index, OpenFile& destination);
  bool mended();
  bool isOutside() const { return readDepth_ == 0 && lockedBefore_.empty(); }
  Status beginReading();
  bool endReading();
  void lockForReading();
  void lockForWriting();
  void unlockAfterWriting();
  void lock(std::uint64_t offset, std::uint64_t length = 1);
  void lockOutOthers();
  bool shared() const { return mode_ != 'E'; }
  std::uint64_t readerByte() const { return readerBytes + static_cast<std::uint64_t>(userSlot_); }
  Status result(Status status) { return rules_.formless ? resultOfFormless(status) : status; }
  Status resultOfFormless(Status status);

  std::uint32_t takeNumber(std::uint32_t preset);
  bool isStored(std::uint32_t record);
  bool addKey(const IDX_FIELD& field, const IDX_KEY& key, std::uint32_t record);
  void removeKey(const IDX_FIELD& field, const IDX_KEY& key, std::uint32_t record);
  void readImage(Spot spot, RecordImage& image, bool copy);
  Spot standOnCurrent();
  Status checkTemplate(IDX_TEMPLATE fields);
  Status checkForWriting(IDX_TEMPLATE fields, const void* record);

  /// Locks of records. The entry of index 20 names the record and the user slot of the owner.
  enum class Owner { nobody, us, other };
  Owner lockOwner(std::uint32_t record);
  void requireLock();
  Status releaseLock(std::uint32_t except = IDX_NONE);
  static IDX_KEY lockKey();

  void set(Cursor& cursor, Spot spot);
  void set(Cursor& cursor, const IDX_KEY& key, std::uint32_t value);
  /// The entry under a cursor; none if it was deleted.
  Spot locate(int index);
  Spot firstPiece(Spot spot, int index);
  Status arrive(int index, Spot spot, Cursor::State otherwise);
  void checkProgress(int index, Spot spot, bool forwards);

  IDX_FILE& face_;
  platform::File file_;
  KeyRules rules_;
  PageFile pageFile_{file_};
  Pages pages_{pageFile_, rules_};
  Tree tree_{pages_, rules_};
  Cursor cursors_[indexCount + 1];
  std::array<SoundTemplate, 8> templates_;
  SoundTemplate* template_ = templates_.data();  // the one that was checked last
  RecordImage image_;
  RecordImage oldImage_;

  char mode_ = 'E';
  bool readOnly_ = false;
  int userSlot_ = -1;
  int readDepth_ = 0;
  std::vector<std::uint32_t> lockedBefore_;  // for each open write bracket
  std::uint32_t lockedRecord_ = IDX_NONE;
  /// No record and no freed number is as high as this; known as long as nobody else changes the
  /// file.
  std::uint32_t unused_ = 0;
  std::uint64_t unusedSince_ = 0;
};

}  // namespace surveyjob::engine
