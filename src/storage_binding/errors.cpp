/*
 * Turns a status of the storage library into an exception of the object interface. A table gives
 * the kind of error and a readable text for a status; mapReturnCode() looks it up and extends the
 * context, and throwStorageError() picks the exception class from the number of the kind. The
 * caller's default kind is used where the table has no entry, or where the status is 0.
 */
#include "storage_binding/errors.h"

#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <algorithm>
#include <iterator>

#include "object_layer/core/raise.h"

namespace ODM {

namespace {

// One row of the table: the library's status, the kind of error raised for it, and the text that
// goes into the context.
struct Meaning {
  std::int32_t status;
  std::uint32_t kind;
  const char* text;
};

// Several statuses may share a kind: KV7_INVALID_DATA, 3341 and KV7_OUT_OF_RANGE all become
// ERR_Corrupt_Data, and the text tells them apart. The search takes the first match, so a second
// row for the same status would have no effect.
constexpr Meaning meanings[] = {
    {KV7_OK, 0, "(okay)"},
    {KV7_NOT_OFFERED, ERR_Not_Implemented, "(functionality not implemented)"},
    {KV7_CANNOT_WRITE_FILE, ERR_Cannot_Create_Database, "(the database file could not be created)"},
    {KV7_NO_DATABASE, ERR_Database_Closed, "(database is not open)"},
    {KV7_ALREADY_OPEN, ERR_Database_Open, "(database is already open)"},
    {KV7_NO_FILE, ERR_Database_Not_Found, "(database file was not found)"},
    {KV7_PROJECT_EXISTS, ERR_Database_Exists, "(database already exists)"},
    {3333, ERR_Database_Empty, "(database is empty)"},
    {KV7_INVALID_DATA, ERR_Corrupt_Data, "(found or got record with invalid data)"},
    {KV7_REFUSED_IMAGE, ERR_Corrupt_Text, "(uninitialized or bad formatted string passed)"},
    {KV7_BAD_INDEX, ERR_Wrong_Index, "(bad index information)"},
    {KV7_BAD_KEY_TYPE, ERR_Invalid_Reference, "(invalid key for the requested data structure)"},
    {KV7_BAD_SECURITY_LEVEL, ERR_Out_Of_Range, "(values in invalid range)"},
    {KV7_DUPLICATE_KEY, ERR_Duplicate_Key,
     "(a unique-constraint is violated; probably duplicate key)"},
    {3341, ERR_Corrupt_Data, "(record is incomplete)"},
    {3342, ERR_No_Database_Handle, "(invalid database id)"},
    {KV7_BAD_DIRECTORY, ERR_Invalid_Address, "(invalid path name)"},
    {KV7_NO_MORE_RECORDS, ERR_No_Data, "(no data found)"},
    {KV7_NOT_FOUND, ERR_Object_Not_Found, "(the specified object was not found)"},
    {KV7_DISK_FULL, ERR_Disk_Full, "(no more disk space available)"},
    {KV7_CANNOT_CLOSE, ERR_Cannot_Close_Database,
     "(could not close database due to a system error)"},
    {KV7_REFERENCE_VIOLATED, ERR_Reference_Violated,
     "(relations to existing other data are violated)"},
    {KV7_NULL_ARGUMENT, ERR_Null_Pointer, "(got an unexpected null pointer)"},
    {KV7_FORMAT_VERSION, ERR_Unknown_Data_Format,
     "(database has unknown data format; conversion necessary)"},
    {KV7_OUT_OF_RANGE, ERR_Corrupt_Data, "(got an invalid input parameter)"},
    {KV7_NO_MEMORY, ERR_No_Memory, "(no more (memory) space left)"},
    {KV7_NOT_INITIALISED, ERR_Storage_Not_Initialised, "(system not initialized)"},
    {KV7_NO_MORE_KEYS, ERR_No_More_Keys, "(no more primary keys available)"},
    {KV7_SEMANTIC_VERSION, ERR_Other_Semantic_Version,
     "(the database version has a different semantic meaning)"},
};

// A template because throw goes by the static type: handlers for SystemErrorC or LogicalErrorC
// match when the object is thrown as exactly that class.
template <class Error>
[[noreturn]] void throwWith(std::uint32_t kind, const std::string& context, const char* file,
                            std::uint32_t line) {
  Error error(kind);
  error << "\n" << context << "\n\t\tSource: " << file << " (Ln:" << line << ")\n";
  throw error;
}

}  // namespace

std::uint32_t mapReturnCode(std::int32_t status, std::string& context, std::uint32_t defaultKind) {
  // With "KV7_Add()" and 3333 the context becomes "KV7_Add() returned 3333 (database is empty)"
  // and a line feed, and the kind is ERR_Database_Empty. An unlisted status gets "(unspecified
  // error)" and the default kind.
  const auto* const found = std::ranges::find(meanings, status, &Meaning::status);
  const bool isKnown = found != std::end(meanings);
  context += " returned " + std::to_string(status) + ' ' +
             (isKnown ? found->text : "(unspecified error)") + '\n';
  return isKnown ? found->kind : defaultKind;
}

void throwStorageError(std::int32_t status, std::string context, std::uint32_t defaultKind,
                       const char* file, std::uint32_t line) {
  // Status 0 skips the table, so the context stays as the caller wrote it. For other statuses a
  // listed kind takes precedence over the default.
  const std::uint32_t kind =
      status == 0 ? defaultKind : mapReturnCode(status, context, defaultKind);
  if (kind % 10000 != 9999) {  // which are names for a whole group
    // The ten-thousands choose the class: 20001 / 10000 is 2, a LogicalErrorC. 29999 is stopped by
    // the test above and ends in ERR_System_Failure, like a kind outside 1 to 4. The cases need no
    // break, since throwWith() does not return.
    switch (kind / 10000) {
      case 1:
        throwWith<SystemErrorC>(kind, context, file, line);
      case 2:
        throwWith<LogicalErrorC>(kind, context, file, line);
      case 3:
        throwWith<RuntimeErrorC>(kind, context, file, line);
      case 4:
        throwWith<ConstraintErrorC>(kind, context, file, line);
      default:
        break;
    }
  }
  raise(ERR_System_Failure);
}

}  // namespace ODM
