// The error classes and what each kind of error is called.
#include <surveyjob/errors.h>

#include <cstdio>
#include <cstring>

#include "object_layer/core/raise.h"

namespace ODM {

namespace {

struct Description {
  std::uint32_t kind;
  const char* text;
};

constexpr Description descriptions[] = {
    {0, "No Error has occured"},
    {10000, "A severe system failure has occured."},
    {10001, "Cannot allocate memory"},
    {10002, "There is no more disk space available."},
    {10003, "The database does not have the schema information about a class."},
    {10004, "Cannot generate new primary keys."},
    {10005, "Cannot put request to storage."},
    {19999, "A severe system failure has occured."},
    {20000, "A logical error has occured. Make sure that all parameters are correctly set."},
    {20001, "The requested functionality is not implemented in the current version."},
    {20002, "The database handle is missing or is invald."},
    {20003, "Got an unexpected null pointer."},
    {20004, "Input data required for processing."},
    {20005, "The type is invalid and cannot be safely converted to the requested type"},
    {20006, "An enumeration member variable has an invalid value."},
    {20007, "A string constant has an invalid value."},
    {20008, "The extent is invalid"},
    {20009, "The iterator is invalid"},
    {20010, "The iterator is exhausted"},
    {20011, "Cannot read because iterator was not initialized."},
    {20012, "Filtermask contains too many values."},
    {20013, "The reference is invalid and the database cannot resolve it."},
    {20014, "The reference is null."},
    {20015,
     "References (d_RefC<>) across different databases are not allowed. d_RefCs must belong to the "
     "same d_DatabaseC-instance."},
    {20016, "The key string is empty."},
    {20017, "Naming convention for key string hurt."},
    {20018, "The BLOB format of the BLOB tried to deserialize is not supported."},
    {20019, "The Db handle set by the new set variant object differs from internal Db handle."},
    {20020, "The variant tried to strore in the GenericResult is too big (BLOB size exceeded)."},
    {20023, "The integrity rules of filter list were hurt"},
    {20024, "A CoordinateReferenceSystem is used which is inappropriate here."},
    {20021, "The variant object hosts value of another type than the requested."},
    {20022, "The buffer for insert has too many characters."},
    {20025, "Cannot host this value as the type you want to store it."},
    {20026,
     "Cannot create lonely parent object. At least one child-object must refer to the parent."},
    {20027, "String value exceed the specified max size for the attribute."},
    {20028, "The passed name is not valid for a registered object."},
    {20029, "The specified size for an object is not valid."},
    {20030, "The index was either not specified or is wrong in this context."},
    {20031, "A position within a collection has been supplied that exceeds the range of the index"},
    {20032, "The physical storage was not initialized."},
    {20033, "The connection to the storage is invalid."},
    {20034, "The connection is already used by a different database."},
    {20035, "The connection was already connected to a specific storage."},
    {20036, "The specified address to connect to the storage has no valid format."},
    {20037, "Cannot connect to Storage."},
    {20038, "There is no connection to a physical storage."},
    {20039, "The database is closed; objects cannot be accessed."},
    {20040, "The storage holds an open database."},
    {20041, "The database was opened in Read-Only-Mode. Write-Access is not possible."},
    {20042, "The specified name of the database has no valid format."},
    {20043, "The requested access status was not accepted when trying to open the database."},
    {20044, "The database has an unknown data format. Conversion is probably necessary."},
    {20045, "The size of the job or the codelist cannot be read."},
    {20046, "Name of database file cannot be read."},
    {20047, "The transaction is not active."},
    {20048, "A transaction is already active."},
    {20049,
     "The active transaction was started in flag 'AllowDirtyReadOnly'. Write-Access is not "
     "possible."},
    {20050, "An internal error occured. Cannot handle transaction."},
    {20051, "The application type value is not allowed in this context"},
    {20052, "The feature type value is not allowed in this context"},
    {29999, "A logical error has occured. Make sure that all parameters are correctly set."},
    {30000, "A runtime error occured."},
    {30001, "No data was found."},
    {30002, "Cannot load persistent object from database. Object not found."},
    {30003, "The data object is corrupted and cannot be read."},
    {30004, "The data object has a string field that is uninitialized or badly formatted."},
    {30005, "The attempt to write an element to stream failed. A fatal error occured."},
    {30006, "The attempt to read an element from stream failed. A fatal error occured."},
    {30007, "The attempt to read an element from BLOB failed."},
    {30008, "Cannot set caching policy."},
    {30009,
     "The received character buffer cannot be converted from UTF8-Format to a wide character "
     "string."},
    {30010, "The requested shared resource could not be acquired within the specified time."},
    {30011,
     "The task holding the lock yielded execution to a concurrent task and could not regain the "
     "lock."},
    {30012, "The requested mutex could not be initialized."},
    {30013, "The requested storage cannot be found."},
    {30014, "Database already exist"},
    {30015, "Database not found"},
    {30016, "Database locked by another task"},
    {30017, "The database file is empty. No information can be retrieved."},
    {30018, "Cannot open the database"},
    {30019, "Cannot close the database"},
    {30020, "Cannot create the database."},
    {30021, "Cannot remove the database."},
    {30022, "Cannot get information about existing databases."},
    {30023, "The database name cannot be changed."},
    {30024,
     "Cannot open the database because its semantics version number differs from that of the KV7 "
     "library."},
    {39999, "A runtime error occured."},
    {40000, "A database constraint was violated. "},
    {40001, "Cannot create persistent object in database"},
    {40002, "Cannot modify persistent object in database"},
    {40003, "Cannot delete persistent object in database"},
    {40004, "A unique constraint was violated."},
    {40005, "The referential integrity was violated."},
    {40006, "Error on transaction commit"},
    {40007, "Error on transaction checkpoint"},
    {40008, "The internal state of a persistent object is not consistent."},
    {49999, "A database constraint was violated."},
};

template <class Error>
[[noreturn]] void throwAs(std::uint32_t kind, const char* text, const char* function,
                          const char* file, std::uint32_t line) {
  Error error(kind);
  error.appendToErrorString(text, function, file, line);
  throw error;
}

}  // namespace

DbErrorC::DbErrorC() : DbErrorC(0) {}
DbErrorC::DbErrorC(std::uint32_t kind) {
  set_kind(kind);
}
DbErrorC::DbErrorC(const DbErrorC&) = default;
DbErrorC& DbErrorC::operator=(const DbErrorC&) = default;
DbErrorC::~DbErrorC() = default;
SystemErrorC::~SystemErrorC() = default;
LogicalErrorC::~LogicalErrorC() = default;
RuntimeErrorC::~RuntimeErrorC() = default;
ConstraintErrorC::~ConstraintErrorC() = default;

void DbErrorC::set_kind(std::uint32_t kind) {
  kind_ = kind;
  const char* const description = findDescription(kind);
  message_ = description ? description : "";
}

const char* DbErrorC::findDescription(std::uint32_t kind) {
  for (const Description& description : descriptions) {
    if (description.kind == kind) {
      return description.text;
    }
  }
  return nullptr;
}

DbErrorC& DbErrorC::operator<<(const char* text) {
  if (text) {
    message_ += text;
  }
  return *this;
}

DbErrorC& DbErrorC::operator<<(std::string text) {
  message_ += text;
  return *this;
}

DbErrorC& DbErrorC::operator<<(const DbErrorC& other) {
  message_ += other.message_;
  return *this;
}

DbErrorC& DbErrorC::operator<<(char character) {
  message_ += character;
  return *this;
}

DbErrorC& DbErrorC::operator<<(short number) {
  return *this << std::int32_t{number};
}
DbErrorC& DbErrorC::operator<<(unsigned short number) {
  return *this << std::uint32_t{number};
}
DbErrorC& DbErrorC::operator<<(std::int32_t number) {
  return *this << std::to_string(number);
}
DbErrorC& DbErrorC::operator<<(std::uint32_t number) {
  return *this << std::to_string(number);
}
DbErrorC& DbErrorC::operator<<(float number) {
  return *this << double{number};
}

DbErrorC& DbErrorC::operator<<(double number) {
  char text[32];
  std::snprintf(text, sizeof text, "%G", number);
  return *this << text;
}

void DbErrorC::appendToErrorString(const char* text, const char* function, const char* file,
                                   std::uint32_t line) {
  const auto isGiven = [](const char* part) { return part && *part != 0; };
  if (isGiven(function) && std::strcmp(function, "<unknown function>") != 0) {
    *this << "\nFunction: " << function;
  }
  if (isGiven(text)) {
    *this << "\n" << text;
  }
  if (isGiven(file)) {
    *this << "\nSource: " << file << ", line " << line;
  }
}

void DbErrorC::appendToErrorString(const std::string& text, const char* function, const char* file,
                                   std::uint32_t line) {
  appendToErrorString(text.c_str(), function, file, line);
}

void DbErrorC::throwSpecializedError(std::uint32_t kind, const char* text, const char* function,
                                     const char* file, std::uint32_t line) {
  if (kind < 20000) {
    throwAs<SystemErrorC>(kind, text, function, file, line);
  }
  if (kind >= 30000 && kind < 40000) {
    throwAs<RuntimeErrorC>(kind, text, function, file, line);
  }
  throwAs<LogicalErrorC>(kind, text, function, file, line);
}

void DbErrorC::throwSpecializedError(std::uint32_t kind, const std::string& text,
                                     const char* function, const char* file, std::uint32_t line) {
  throwSpecializedError(kind, text.c_str(), function, file, line);
}

void raise(int kind, const char* file, std::uint32_t line) {
  DbErrorC::throwSpecializedError(static_cast<std::uint32_t>(kind), "", "", file, line);
}

}  // namespace ODM
