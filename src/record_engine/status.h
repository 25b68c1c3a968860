// What an operation on a record file answers.
#pragma once

#include <cstdint>

namespace surveyjob::engine {

/// Where one number has two meanings it has two names here; the operation tells which one it is.
enum class [[nodiscard]] Status : std::int32_t;
enum class Status : std::int32_t {
  ok = 0,
  formless = 1,             // compared under a key type that has no form (11 to 15)
  notFound = -1,            // nothing qualifies, or the index ends here
  duplicate = -1,           // insert, rewrite: a unique key is taken
  outOfRange = -2,          // index, step mode, comparison, tree, or data too long for an entry
  notOpen = -3,             // the object is not an open record file
  pageFailed = -4,          // a page or the header could not be read, written or taken
  notARecordFile = -5,      // the letters in the header are wrong
  writeFailed = -8,         // the disk is full or failed; nothing of the operation is in the file
  shortRead = -9,           // the file ends too early
  brokenPieces = -12,       // the pieces of a value do not follow one another
  noField = -14,            // no such field, or it has no value
  noCurrentRecord = -16,    // no current record, or it does not exist (locks)
  recordMissing = -18,      // rewrite, delete: the current record does not exist
  recordExists = -18,       // insert: the preset number names a stored record
  otherTemplate = -20,      // the record was stored with another template
  damagedRecord = -21,      // wrong checksum, or a part longer than its place
  badFieldType = -22,       // template: unknown type letter
  keyTypeDiffers = -23,     // template, find: not the key type of the file
  badKeyMode = -24,         // template: key mode is not 'D', 'U' or 'N'
  badFieldLength = -25,     // template: capacity out of range
  textTooLong = -26,        // a text longer than its field, or a key above 241 bytes
  badKeyNumber = -27,       // key number above 15
  bufferTooSmall = -28,     // the record or the custom block does not fit
  fileExists = -29,         // create: the name is taken
  badPage = -30,            // a page is unusable
  pageOutOfOrder = -31,     // a page taken for a split lies beyond the pages in use
  badVariant = -32,         // create: variant is not 1, 2 or 3
  readOnly = -33,           // the file is open for reading only
  outOfMemory = -34,        //
  badKeyType = -35,         // key type above 23, or not the one of the file
  badSegments = -37,        // bad segment list, or a segment type without a form
  interruptedWriter = -40,  // a writer at level 4 stopped in the middle of an operation
  negativePage = -43,       //
  freshPage = -47,          // a page that was never used
  openFailed = -101,        // shared and exclusive
  lockFailed = -102,        // taking or releasing a lock, or reading the header anew
  lockedByOther = -104,     //
  lockedByUs = -105,        //
  notLocked = -106,         //
  lockRequired = -107,      // rewrite, delete in a shared mode without the record's lock
  noUserSlot = -109,        // 161 others have the file open
  releaseFailed = -116,     // the record lock could not be released when the cursor moved
};

}  // namespace surveyjob::engine
