// The error classes and what each kind of error is called.
#include <surveyjob/errors.h>

#include <cstdio>
#include <cstring>

#include "object_layer/core/raise.h"

namespace ODM {

namespace {

struct Description {
  ErrorKindT kind;
  const char* text;
};

constexpr Description descriptions[] = {
    {ERR_No_Error, "No Error has occured"},
    {ERR_System_Failure, "A severe system failure has occured."},
    {ERR_No_Memory, "Cannot allocate memory"},
    {ERR_Disk_Full, "There is no more disk space available."},
    {ERR_Unknown_Class, "The database does not have the schema information about a class."},
    {ERR_No_More_Keys, "Cannot generate new primary keys."},
    {ERR_Storage_Request_Failed, "Cannot put request to storage."},
    {ERR_System_Failure_End, "A severe system failure has occured."},
    {ERR_Logical_Error,
     "A logical error has occured. Make sure that all parameters are correctly set."},
    {ERR_Not_Implemented, "The requested functionality is not implemented in the current version."},
    {ERR_No_Database_Handle, "The database handle is missing or is invald."},
    {ERR_Null_Pointer, "Got an unexpected null pointer."},
    {ERR_No_Input, "Input data required for processing."},
    {ERR_Wrong_Type, "The type is invalid and cannot be safely converted to the requested type"},
    {ERR_Invalid_Enum_Value, "An enumeration member variable has an invalid value."},
    {ERR_Invalid_String_Value, "A string constant has an invalid value."},
    {ERR_Invalid_Extent, "The extent is invalid"},
    {ERR_Invalid_Iterator, "The iterator is invalid"},
    {ERR_Iterator_Exhausted, "The iterator is exhausted"},
    {ERR_Iterator_Not_Started, "Cannot read because iterator was not initialized."},
    {ERR_Too_Many_Filter_Values, "Filtermask contains too many values."},
    {ERR_Invalid_Reference, "The reference is invalid and the database cannot resolve it."},
    {ERR_Null_Reference, "The reference is null."},
    {ERR_Foreign_Reference,
     "References (d_RefC<>) across different databases are not allowed. d_RefCs must belong to the "
     "same d_DatabaseC-instance."},
    {ERR_Empty_Key, "The key string is empty."},
    {ERR_Invalid_Key, "Naming convention for key string hurt."},
    {ERR_Unknown_Blob_Format, "The BLOB format of the BLOB tried to deserialize is not supported."},
    {ERR_Foreign_Variant,
     "The Db handle set by the new set variant object differs from internal Db handle."},
    {ERR_Result_Full,
     "The variant tried to strore in the GenericResult is too big (BLOB size exceeded)."},
    {ERR_Filters_Clash, "The integrity rules of filter list were hurt"},
    {ERR_Wrong_Coordinate_System,
     "A CoordinateReferenceSystem is used which is inappropriate here."},
    {ERR_Other_Value_Type, "The variant object hosts value of another type than the requested."},
    {ERR_Buffer_Too_Long, "The buffer for insert has too many characters."},
    {ERR_Value_Does_Not_Fit_Type, "Cannot host this value as the type you want to store it."},
    {ERR_Parent_Without_Child,
     "Cannot create lonely parent object. At least one child-object must refer to the parent."},
    {ERR_Text_Too_Long, "String value exceed the specified max size for the attribute."},
    {ERR_Invalid_Object_Name, "The passed name is not valid for a registered object."},
    {ERR_Invalid_Size, "The specified size for an object is not valid."},
    {ERR_Wrong_Index, "The index was either not specified or is wrong in this context."},
    {ERR_Out_Of_Range,
     "A position within a collection has been supplied that exceeds the range of the index"},
    {ERR_Storage_Not_Initialised, "The physical storage was not initialized."},
    {ERR_Invalid_Connection, "The connection to the storage is invalid."},
    {ERR_Connection_In_Use, "The connection is already used by a different database."},
    {ERR_Already_Connected, "The connection was already connected to a specific storage."},
    {ERR_Invalid_Address, "The specified address to connect to the storage has no valid format."},
    {ERR_Cannot_Connect, "Cannot connect to Storage."},
    {ERR_Not_Connected, "There is no connection to a physical storage."},
    {ERR_Database_Closed, "The database is closed; objects cannot be accessed."},
    {ERR_Database_Open, "The storage holds an open database."},
    {ERR_Database_Read_Only,
     "The database was opened in Read-Only-Mode. Write-Access is not possible."},
    {ERR_Invalid_Database_Name, "The specified name of the database has no valid format."},
    {ERR_Access_Status_Refused,
     "The requested access status was not accepted when trying to open the database."},
    {ERR_Unknown_Data_Format,
     "The database has an unknown data format. Conversion is probably necessary."},
    {ERR_Size_Not_Readable, "The size of the job or the codelist cannot be read."},
    {ERR_File_Name_Not_Readable, "Name of database file cannot be read."},
    {ERR_No_Transaction, "The transaction is not active."},
    {ERR_Transaction_Active, "A transaction is already active."},
    {ERR_Transaction_Read_Only,
     "The active transaction was started in flag 'AllowDirtyReadOnly'. Write-Access is not "
     "possible."},
    {ERR_Transaction_Failed, "An internal error occured. Cannot handle transaction."},
    {ERR_Wrong_Application_Type, "The application type value is not allowed in this context"},
    {ERR_Wrong_Feature_Type, "The feature type value is not allowed in this context"},
    {ERR_Position_Refused, "The position has no place on the map."},
    {ERR_Logical_Error_End,
     "A logical error has occured. Make sure that all parameters are correctly set."},
    {ERR_Runtime_Error, "A runtime error occured."},
    {ERR_No_Data, "No data was found."},
    {ERR_Object_Not_Found, "Cannot load persistent object from database. Object not found."},
    {ERR_Corrupt_Data, "The data object is corrupted and cannot be read."},
    {ERR_Corrupt_Text,
     "The data object has a string field that is uninitialized or badly formatted."},
    {ERR_Cannot_Write_Stream,
     "The attempt to write an element to stream failed. A fatal error occured."},
    {ERR_Cannot_Read_Stream,
     "The attempt to read an element from stream failed. A fatal error occured."},
    {ERR_Cannot_Read_Blob, "The attempt to read an element from BLOB failed."},
    {ERR_Cannot_Set_Caching, "Cannot set caching policy."},
    {ERR_Invalid_Utf8,
     "The received character buffer cannot be converted from UTF8-Format to a wide character "
     "string."},
    {ERR_Lock_Timeout,
     "The requested shared resource could not be acquired within the specified time."},
    {ERR_Lock_Lost,
     "The task holding the lock yielded execution to a concurrent task and could not regain the "
     "lock."},
    {ERR_Mutex_Not_Initialised, "The requested mutex could not be initialized."},
    {ERR_Storage_Not_Found, "The requested storage cannot be found."},
    {ERR_Database_Exists, "Database already exist"},
    {ERR_Database_Not_Found, "Database not found"},
    {ERR_Database_Locked, "Database locked by another task"},
    {ERR_Database_Empty, "The database file is empty. No information can be retrieved."},
    {ERR_Cannot_Open_Database, "Cannot open the database"},
    {ERR_Cannot_Close_Database, "Cannot close the database"},
    {ERR_Cannot_Create_Database, "Cannot create the database."},
    {ERR_Cannot_Remove_Database, "Cannot remove the database."},
    {ERR_Cannot_List_Databases, "Cannot get information about existing databases."},
    {ERR_Cannot_Rename_Database, "The database name cannot be changed."},
    {ERR_Other_Semantic_Version,
     "Cannot open the database because its semantics version number differs from that of the KV7 "
     "library."},
    {ERR_Runtime_Error_End, "A runtime error occured."},
    {ERR_Constraint_Violated, "A database constraint was violated. "},
    {ERR_Cannot_Create_Object, "Cannot create persistent object in database"},
    {ERR_Cannot_Modify_Object, "Cannot modify persistent object in database"},
    {ERR_Cannot_Delete_Object, "Cannot delete persistent object in database"},
    {ERR_Duplicate_Key, "A unique constraint was violated."},
    {ERR_Reference_Violated, "The referential integrity was violated."},
    {ERR_Commit_Failed, "Error on transaction commit"},
    {ERR_Checkpoint_Failed, "Error on transaction checkpoint"},
    {ERR_Inconsistent_Object, "The internal state of a persistent object is not consistent."},
    {ERR_Constraint_Violated_End, "A database constraint was violated."},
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
