// One record file: records of any kind, found by number and by up to 15 keys, shared by processes.
//
// Everything goes through an IDX_FILE and the operations below. A record is named by its number;
// finding, stepping, inserting or setting `currentRecord` makes one the current record, and read,
// rewrite, delete and lock act on that one:
//
//   IDX_FILE file;
//   Status s = IDX_Open(file, path, 'E', 2, stationKeys);
//   if (s == Status::ok) s = IDX_Find(file, 1, "P17", 0, IDX_COMPARE::equal);
//   if (s == Status::ok) s = IDX_Read(file, stationTemplate, &station);
//
// What an operation changes is on the disk when it returns, wholly or not at all, whatever happens
// to the process or to the power (see IDX_SetSecurityLevel). A call that fails changes nothing. To
// make several calls one operation, with one flush, put an IDX_BRACKET around them.
//
// One thread at a time may use the record files of a process. No operation throws.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "platform/file.h"
#include "record_engine/field.h"
#include "record_engine/status.h"

namespace surveyjob::engine {
class OpenFile;
}

/// No record.
inline constexpr std::uint32_t IDX_NONE = 0xFFFFFFFF;
/// The index that holds the records themselves, in the order of their numbers.
inline constexpr int IDX_RECORDS = 19;
/// The longest stored form of a record.
inline constexpr std::size_t IDX_RECORD_CAPACITY = 31'104;

/// An open record file, or a closed one. Closing by destruction keeps everything acknowledged.
class IDX_FILE {
public:
  IDX_FILE();
  ~IDX_FILE();
  IDX_FILE(const IDX_FILE&) = delete;
  IDX_FILE& operator=(const IDX_FILE&) = delete;

  /// The current record. Callers may set it, to IDX_NONE too.
  std::uint32_t currentRecord = IDX_NONE;
  /// The record-type code: stored with each record written, set by each read.
  std::uint8_t recordType = 0;
  /// The number for the next insert, used once; IDX_NONE or 0: the engine chooses.
  std::uint32_t presetRecord = IDX_NONE;
  /// Lets rewrite and delete go without IDX_LockRecord in the shared modes. A record that another
  /// process has locked stays safe from them. Open and create clear it.
  bool lockNotRequired = false;

  bool isOpen() const { return open_ != nullptr; }
  /// The mode in which the file really works: 'E', 'S' or 'D'; 0 when it is closed.
  char mode() const;
  /// Whether changes are refused with readOnly.
  bool readOnly() const;
  /// From now on changes are refused.
  void forbidChanges();
  /// The path given to the last create or open.
  const std::string& path() const { return path_; }
  /// Why the system refused the last create or open; none when it did not.
  surveyjob::platform::FileError systemError() const { return systemError_; }

private:
  friend class surveyjob::engine::OpenFile;
  std::unique_ptr<surveyjob::engine::OpenFile> open_;
  std::string path_;
  surveyjob::platform::FileError systemError_ = surveyjob::platform::FileError::none;
};

// ---- Files

/// Gives an index a tree of its own, or puts it into that of another; else all share tree 0.
struct IDX_INDEXTREE {
  std::uint8_t index;  // 1 to 20
  std::uint8_t tree;   // 1 to 20
};

/// Makes a file and leaves it open for reading and writing. It appears under its name when it is
/// complete, index trees and custom block included; until then it is called like it with `~`
/// behind. fileExists when the name is taken, or somebody is just creating it.
/// Mode: 'E' nobody else may open the file, 'S' everybody may, 'D' others may only read.
/// Variant: 1, 2 or 3, kept in the header.
surveyjob::engine::Status IDX_Create(IDX_FILE& file, const std::string& path, char mode,
                                     int variant, std::span<const IDX_KEYDEF> keys,
                                     std::span<const IDX_INDEXTREE> trees = {},
                                     std::span<const std::uint8_t> customBlock = {});

/// Opens a file. Access: 1 read, 2 read and write. The keys must be those that the file was created
/// with. Where 'S' or 'D' finds no user slot, or cannot lock, 'E' is tried; mode() tells.
surveyjob::engine::Status IDX_Open(IDX_FILE& file, const std::string& path, char mode, int access,
                                   std::span<const IDX_KEYDEF> keys);

/// Closes the file whatever it answers; pageFailed: changes that waited (level 0) are lost.
surveyjob::engine::Status IDX_Close(IDX_FILE& file);

/// Writes what waits at level 0 and flushes the file.
surveyjob::engine::Status IDX_Flush(IDX_FILE& file);
/// Whether changes wait at level 0.
bool IDX_HasWaiting(const IDX_FILE& file);
/// Gives them up: the file is as it was before them.
void IDX_DropWaiting(IDX_FILE& file);
/// False for a file whose medium was out since it was opened: the system does not know it any more.
bool IDX_IsKnown(const IDX_FILE& file);

/// How soon changes reach the disk; open and create set 3 ('E') or 1.
///   1 to 3  each operation is on the disk when it returns
///   0       alone ('E'): changes wait for IDX_Flush, close, or until many wait; a kill or a power
///           cut loses them, and nothing older. Shared: as 1
///   4       a killed writer leaves the file unusable (interruptedWriter)
surveyjob::engine::Status IDX_SetSecurityLevel(IDX_FILE& file, int level);

/// As the trees of IDX_Create, for a file without records.
surveyjob::engine::Status IDX_SetIndexAttribute(IDX_FILE& file, int index, int tree);

/// Adds all entries of the source to a newly created file with the same keys, densely and without
/// freed numbers. Failures are also told on standard output; the answer is then notFound. The
/// destination is left at level 0.
surveyjob::engine::Status IDX_CopyFile(IDX_FILE& source, IDX_FILE& destination);

// ---- Several calls as one operation

/// Everything done to a file between construction and keep() reaches the disk together, or not at
/// all. Brackets may be nested; only the end of the outermost one writes. A call that fails inside
/// takes back only its own changes. Another process sees a number handed out or a record added
/// inside only after the end, so name it in another file only then.
class [[nodiscard]] IDX_BRACKET {
public:
  explicit IDX_BRACKET(IDX_FILE& file);
  /// Takes back everything if neither keep nor takeBack was called.
  ~IDX_BRACKET();
  IDX_BRACKET(const IDX_BRACKET&) = delete;
  IDX_BRACKET& operator=(const IDX_BRACKET&) = delete;

  /// Whether the bracket could be entered. If not, calls inside work one by one, and keep answers
  /// this status.
  surveyjob::engine::Status status() const { return status_; }
  /// Whether its changes may wait in memory when it ends (level 0).
  bool canWait() const;
  /// Ends the bracket. On any failure nothing of it has happened.
  surveyjob::engine::Status keep();
  /// Ends the bracket as if nothing in it had happened. Current record and cursors stay.
  void takeBack();

private:
  friend class IDX_COMMITFILE;
  surveyjob::engine::OpenFile& file() const;
  void complete(bool hasList) noexcept;

  IDX_FILE* file_;
  surveyjob::engine::Status status_;
};

/// Keeps other processes from changing the file between several reading calls, and spares the
/// locks of each. Nestable, also with the bracket above; ends with it.
class [[nodiscard]] IDX_READBRACKET {
public:
  explicit IDX_READBRACKET(IDX_FILE& file);
  ~IDX_READBRACKET();
  IDX_READBRACKET(const IDX_READBRACKET&) = delete;
  IDX_READBRACKET& operator=(const IDX_READBRACKET&) = delete;
  surveyjob::engine::Status status() const { return status_; }

private:
  IDX_FILE* file_;
  surveyjob::engine::Status status_;
};

// ---- Records

/// Adds a record; it becomes the current one. duplicate: a unique key is taken; recordExists: the
/// preset number is.
surveyjob::engine::Status IDX_Insert(IDX_FILE& file, IDX_TEMPLATE fields, const void* record);
/// Reads the current record. notFound: there is none of this number. On a failure the record
/// keeps what it held.
surveyjob::engine::Status IDX_Read(IDX_FILE& file, IDX_TEMPLATE fields, void* record);
/// Sets only `recordType`, from the current record.
surveyjob::engine::Status IDX_ReadRecordHeader(IDX_FILE& file);
/// Replaces the current record.
surveyjob::engine::Status IDX_Rewrite(IDX_FILE& file, IDX_TEMPLATE fields, const void* record);
/// Removes the current record; there is none afterwards. Its number will be used again. The
/// template tells which keys go with it; otherTemplate if the record was not written with it.
surveyjob::engine::Status IDX_Delete(IDX_FILE& file, IDX_TEMPLATE fields);

/// Keeps others from locking, rewriting or deleting the current record until it is unlocked,
/// another record is read or locked, the file is closed, or the process ends.
surveyjob::engine::Status IDX_LockRecord(IDX_FILE& file);
surveyjob::engine::Status IDX_UnlockRecord(IDX_FILE& file);
/// lockedByOther, lockedByUs or notLocked; noCurrentRecord.
surveyjob::engine::Status IDX_RecordLockState(IDX_FILE& file);

// ---- Searching

/// The key that a record has: of the field at `position`, or with -1 of the first one that feeds
/// index `keyNo`.
surveyjob::engine::Status IDX_GetField(IDX_FILE& file, int keyNo, IDX_TEMPLATE fields,
                                       const void* record, int position, IDX_KEY& key);

enum class IDX_COMPARE { equal = 1, greater, greaterOrEqual, less, lessOrEqual };
enum class IDX_MOVE { next = 1, previous, first, last };

/// Sets the cursor of an index on the first entry whose key compares so with the one given
/// (`less`, and `lessOrEqual` without an equal one: on the last), and makes its record the current
/// one. A compound key may end early: it is then equal to all keys that begin like it. `keyType` is
/// that of the index, or 'N' to go without this check. On a failure there is no current record.
/// Whether greaterOrEqual and lessOrEqual found the very key, IDX_StandsOnKey tells.
surveyjob::engine::Status IDX_Find(IDX_FILE& file, int index, const void* key, int keyType,
                                   IDX_COMPARE compare);
/// Moves the cursor of an index; the entry's record becomes the current one. notFound at the end of
/// the index, and then there is no current record. After a delete next and previous give the
/// neighbours of the deleted entry. On a cursor that was never set next gives the first entry.
surveyjob::engine::Status IDX_Step(IDX_FILE& file, int index, IDX_MOVE move);

/// Whether the cursor of an index stands on an entry with exactly this key.
bool IDX_StandsOnKey(IDX_FILE& file, int index, const void* key);
/// Whether the cursor of an index stands on an entry of this record.
bool IDX_StandsOnRecord(IDX_FILE& file, int index, std::uint32_t record);
/// Sets the cursor of an index on the entry of this key and record. If there is none, the answer
/// is notFound, and the cursor stays where the entry would be: next and previous give its
/// neighbours.
surveyjob::engine::Status IDX_SetPosition(IDX_FILE& file, int index, const void* key,
                                          std::uint32_t record);
/// Another number after each change of the file, and each time it is opened: what is remembered
/// with its mark holds as long as that is the same. Changes by other processes show after a call
/// that reads, and within an IDX_READBRACKET at once. 0 when the file is not open.
std::uint64_t IDX_GetChangeMark(IDX_FILE& file);
/// The key of the entry under the cursor of an index; length 0 when it stands on none.
const IDX_KEY& IDX_CurrentKey(IDX_FILE& file, int index);

// ---- Values of the header

/// Hands out a record number that no insert will choose by itself. A file that nobody shares is not
/// written for that alone: a number that no record has got may come again after a kill.
surveyjob::engine::Status IDX_NextSerial(IDX_FILE& file, std::uint32_t& number);
/// The number that is handed out next, and how many numbers of deleted records wait for reuse.
surveyjob::engine::Status IDX_GetNumbers(IDX_FILE& file, std::uint32_t& next, std::uint32_t& freed);
surveyjob::engine::Status IDX_SetNextSerial(IDX_FILE& file, std::uint32_t number);
surveyjob::engine::Status IDX_GetRecordCount(IDX_FILE& file, std::uint32_t& count);
surveyjob::engine::Status IDX_SetRecordCount(IDX_FILE& file, std::uint32_t count);
/// Up to 243 bytes of the caller's, kept in the header. `length` is that of the whole block;
/// bufferTooSmall when only its beginning fitted.
surveyjob::engine::Status IDX_GetCustomHeader(IDX_FILE& file, void* buffer, std::size_t size,
                                              std::size_t& length);
surveyjob::engine::Status IDX_SetCustomHeader(IDX_FILE& file, const void* data, std::size_t length);
/// The length of the file without what stands behind its last page while it is open.
surveyjob::engine::Status IDX_GetFileLength(IDX_FILE& file, std::uint64_t& length);

// ---- The page cache, one for all record files of the process

/// How many pages it keeps. Pages of an operation under way stay beyond that.
std::uint32_t IDX_GetCacheSettings();
void IDX_SetCacheSettings(std::uint32_t count);
/// Back to the default, and empty.
void IDX_ResetCacheSettings();
/// As IDX_SetCacheSettings, but notFound while pages of an open file are in the cache. With 0 pages
/// every access fails with pageFailed.
surveyjob::engine::Status IDX_SetCacheSize(std::uint32_t count);
/// Gives the memory back; notFound while pages of an open file are in the cache.
surveyjob::engine::Status IDX_FreeCache();
