#include "storage_binding/errors.h"

#include <surveyjob/errors.h>
#include <surveyjob/storage.h>

#include <algorithm>
#include <iterator>

#include "object_layer/core/raise.h"

namespace ODM {

namespace {

struct Meaning {
  std::int32_t status;
  std::uint32_t kind;
  const char* text;
};

constexpr Meaning meanings[] = {
    {KV7_OK, 0, "(okay)"},
    {KV7_NOT_OFFERED, 20001, "(functionality not implemented)"},
    {KV7_CANNOT_WRITE_FILE, 30020, "(the database file could not be created)"},
    {KV7_NO_DATABASE, 20039, "(database is not open)"},
    {KV7_ALREADY_OPEN, 20040, "(database is already open)"},
    {KV7_NO_FILE, 30015, "(database file was not found)"},
    {KV7_PROJECT_EXISTS, 30014, "(database already exists)"},
    {3333, 30017, "(database is empty)"},
    {KV7_INVALID_DATA, 30003, "(found or got record with invalid data)"},
    {KV7_REFUSED_IMAGE, 30004, "(uninitialized or bad formatted string passed)"},
    {KV7_BAD_INDEX, 20030, "(bad index information)"},
    {KV7_BAD_KEY_TYPE, 20013, "(invalid key for the requested data structure)"},
    {KV7_BAD_SECURITY_LEVEL, 20031, "(values in invalid range)"},
    {KV7_DUPLICATE_KEY, 40004, "(a unique-constraint is violated; probably duplicate key)"},
    {3341, 30003, "(record is incomplete)"},
    {3342, 20002, "(invalid database id)"},
    {KV7_BAD_DIRECTORY, 20036, "(invalid path name)"},
    {KV7_NO_MORE_RECORDS, 30001, "(no data found)"},
    {KV7_NOT_FOUND, 30002, "(the specified object was not found)"},
    {KV7_DISK_FULL, 10002, "(no more disk space available)"},
    {KV7_CANNOT_CLOSE, 30019, "(could not close database due to a system error)"},
    {KV7_REFERENCE_VIOLATED, 40005, "(relations to existing other data are violated)"},
    {KV7_NULL_ARGUMENT, 20003, "(got an unexpected null pointer)"},
    {KV7_FORMAT_VERSION, 20044, "(database has unknown data format; conversion necessary)"},
    {KV7_OUT_OF_RANGE, 30003, "(got an invalid input parameter)"},
    {KV7_NO_MEMORY, 10001, "(no more (memory) space left)"},
    {KV7_NOT_INITIALISED, 20032, "(system not initialized)"},
    {KV7_NO_MORE_KEYS, 10004, "(no more primary keys available)"},
    {KV7_SEMANTIC_VERSION, 30024, "(the database version has a different semantic meaning)"},
};

template <class Error>
[[noreturn]] void throwWith(std::uint32_t kind, const std::string& context, const char* file,
                            std::uint32_t line) {
  Error error(kind);
  error << "\n" << context << "\n\t\tSource: " << file << " (Ln:" << line << ")\n";
  throw error;
}

}  // namespace

std::uint32_t mapReturnCode(std::int32_t status, std::string& context, std::uint32_t defaultKind) {
  const auto* const found = std::ranges::find(meanings, status, &Meaning::status);
  const bool isKnown = found != std::end(meanings);
  context += " returned " + std::to_string(status) + ' ' +
             (isKnown ? found->text : "(unspecified error)") + '\n';
  return isKnown ? found->kind : defaultKind;
}

void throwStorageError(std::int32_t status, std::string context, std::uint32_t defaultKind,
                       const char* file, std::uint32_t line) {
  const std::uint32_t kind =
      status == 0 ? defaultKind : mapReturnCode(status, context, defaultKind);
  if (kind % 10000 != 9999) {  // which are names for a whole group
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
  raise(10000);
}

}  // namespace ODM
