// The errors of the object interface. Every failure is thrown as one of these classes; the number
// says what went wrong, the message begins with its description. Only a lack of memory may come as
// std::bad_alloc, too.
#pragma once

#include <cstdint>
#include <exception>
#include <string>

#pragma GCC visibility push(default)

namespace ODM {

/// What went wrong, as DbErrorC::GetKind gives it; `DbErrorC(kind).what()` is its description. The
/// first and the last number of each kind are for failures without a number of their own.
using ErrorKindT = std::uint32_t;
enum : ErrorKindT {
  ERR_No_Error = 0,

  // Failures of the system.
  ERR_System_Failure = 10000,
  ERR_No_Memory = 10001,
  ERR_Disk_Full = 10002,
  ERR_Unknown_Class = 10003,           // the database has no class of this id
  ERR_No_More_Keys = 10004,            // new objects of a class get no identity any more
  ERR_Storage_Request_Failed = 10005,  // the storage did not take what a transaction sent it
  ERR_System_Failure_End = 19999,

  // Logical errors: a wrong argument, a wrong state.
  ERR_Logical_Error = 20000,
  ERR_Not_Implemented = 20001,  // also where a class does not offer an operation
  ERR_No_Database_Handle = 20002,
  ERR_Null_Pointer = 20003,
  ERR_No_Input = 20004,    // nothing is given that could be worked on
  ERR_Wrong_Type = 20005,  // an object or a reference of another class
  ERR_Invalid_Enum_Value = 20006,
  ERR_Invalid_String_Value = 20007,
  ERR_Invalid_Extent = 20008,  // the storage has no extent of the class
  ERR_Invalid_Iterator = 20009,
  ERR_Iterator_Exhausted = 20010,
  ERR_Iterator_Not_Started = 20011,    // read before the first element was asked for
  ERR_Too_Many_Filter_Values = 20012,  // in the mask of a filter
  ERR_Invalid_Reference = 20013,       // names no object that its database could have
  ERR_Null_Reference = 20014,
  ERR_Foreign_Reference = 20015,  // into another database than the object's own
  ERR_Empty_Key = 20016,
  ERR_Invalid_Key = 20017,  // a key begins with a character that is reserved
  ERR_Unknown_Blob_Format = 20018,
  ERR_Foreign_Variant = 20019,   // a variant that refers into another database
  ERR_Result_Full = 20020,       // the value would exceed the capacity of a generic result
  ERR_Other_Value_Type = 20021,  // a variant holds a value of another type
  ERR_Buffer_Too_Long = 20022,
  ERR_Filters_Clash = 20023,  // two filters of a list contradict each other
  ERR_Wrong_Coordinate_System = 20024,
  ERR_Value_Does_Not_Fit_Type = 20025,
  ERR_Parent_Without_Child = 20026,  // an object that must be named by another one is named by none
  ERR_Text_Too_Long = 20027,         // for its attribute
  ERR_Invalid_Object_Name = 20028,
  ERR_Invalid_Size = 20029,
  ERR_Wrong_Index = 20030,   // missing or not offered here
  ERR_Out_Of_Range = 20031,  // a position behind the end of a collection
  ERR_Storage_Not_Initialised = 20032,
  ERR_Invalid_Connection = 20033,
  ERR_Connection_In_Use = 20034,
  ERR_Already_Connected = 20035,
  ERR_Invalid_Address = 20036,
  ERR_Cannot_Connect = 20037,
  ERR_Not_Connected = 20038,  // the connection has no storage or is not connected
  ERR_Database_Closed = 20039,
  ERR_Database_Open = 20040,
  ERR_Database_Read_Only = 20041,
  ERR_Invalid_Database_Name = 20042,
  ERR_Access_Status_Refused = 20043,  // when a database is opened
  ERR_Unknown_Data_Format = 20044,
  ERR_Size_Not_Readable = 20045,
  ERR_File_Name_Not_Readable = 20046,
  ERR_No_Transaction = 20047,  // the calling task has none that is active
  ERR_Transaction_Active = 20048,
  ERR_Transaction_Read_Only = 20049,  // it was started for reading only
  ERR_Transaction_Failed = 20050,     // the storage could not begin or end it
  ERR_Wrong_Application_Type = 20051,
  ERR_Wrong_Feature_Type = 20052,
  ERR_Position_Refused = 20100,  // a new point has infinite or unknown coordinates
  ERR_Logical_Error_End = 29999,

  // Errors at run time: data, locks, databases, streams.
  ERR_Runtime_Error = 30000,
  ERR_No_Data = 30001,  // or a cursor stands on no element
  ERR_Object_Not_Found = 30002,
  ERR_Corrupt_Data = 30003,
  ERR_Corrupt_Text = 30004,  // not initialised or badly formatted
  ERR_Cannot_Write_Stream = 30005,
  ERR_Cannot_Read_Stream = 30006,
  ERR_Cannot_Read_Blob = 30007,
  ERR_Cannot_Set_Caching = 30008,
  ERR_Invalid_Utf8 = 30009,
  ERR_Lock_Timeout = 30010,           // a shared resource was not free in time
  ERR_Lock_Lost = 30011,              // never raised: see ERR_Lock_Timeout
  ERR_Mutex_Not_Initialised = 30012,  // no room in /dev/shm, or no right to it
  ERR_Storage_Not_Found = 30013,
  ERR_Database_Exists = 30014,
  ERR_Database_Not_Found = 30015,
  ERR_Database_Locked = 30016,  // somebody has it open, perhaps the caller
  ERR_Database_Empty = 30017,
  ERR_Cannot_Open_Database = 30018,
  ERR_Cannot_Close_Database = 30019,
  ERR_Cannot_Create_Database = 30020,
  ERR_Cannot_Remove_Database = 30021,
  ERR_Cannot_List_Databases = 30022,
  ERR_Cannot_Rename_Database = 30023,
  ERR_Other_Semantic_Version = 30024,  // of the database's files
  ERR_Runtime_Error_End = 39999,

  // Violated constraints of a database.
  ERR_Constraint_Violated = 40000,
  ERR_Cannot_Create_Object = 40001,
  ERR_Cannot_Modify_Object = 40002,
  ERR_Cannot_Delete_Object = 40003,
  ERR_Duplicate_Key = 40004,
  ERR_Reference_Violated = 40005,  // an object names one that is missing, or is still named
  ERR_Commit_Failed = 40006,       // never raised: a commit raises what was wrong
  ERR_Checkpoint_Failed = 40007,
  ERR_Inconsistent_Object = 40008,  // the object contradicts itself
  ERR_Constraint_Violated_End = 49999
};

/// Kinds below 20000 are failures of the system, those from 20000 on logical errors, from 30000 on
/// errors at run time, from 40000 on violated constraints of a database.
class DbErrorC : public std::exception {
public:
  DbErrorC();
  explicit DbErrorC(std::uint32_t kind);
  DbErrorC(const DbErrorC&);
  DbErrorC& operator=(const DbErrorC&);
  ~DbErrorC() override;

  std::uint32_t GetKind() const { return kind_; }
  /// The message becomes the description of the kind, without any details.
  void set_kind(std::uint32_t kind);
  const char* what() const noexcept override { return message_.c_str(); }

  /// Appends to the message.
  DbErrorC& operator<<(const char* text);
  DbErrorC& operator<<(std::string text);
  DbErrorC& operator<<(const DbErrorC& other);
  DbErrorC& operator<<(char character);
  DbErrorC& operator<<(short number);
  DbErrorC& operator<<(unsigned short number);
  DbErrorC& operator<<(std::int32_t number);
  DbErrorC& operator<<(std::uint32_t number);
  DbErrorC& operator<<(float number);
  DbErrorC& operator<<(double number);
  /// Appends where and why it happened; what is null or empty is left out.
  void appendToErrorString(const char* text, const char* function, const char* file,
                           std::uint32_t line);
  void appendToErrorString(const std::string& text, const char* function, const char* file,
                           std::uint32_t line);

  /// Throws the class that belongs to the kind, from 40000 on a LogicalErrorC.
  [[noreturn]] static void throwSpecializedError(std::uint32_t kind, const char* text,
                                                 const char* function, const char* file,
                                                 std::uint32_t line);
  [[noreturn]] static void throwSpecializedError(std::uint32_t kind, const std::string& text,
                                                 const char* function, const char* file,
                                                 std::uint32_t line);

protected:
  /// Null for a kind without description.
  static const char* findDescription(std::uint32_t kind);

private:
  std::uint32_t kind_;
  std::string message_;
};

class SystemErrorC : public DbErrorC {
public:
  explicit SystemErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  SystemErrorC(const SystemErrorC&) = default;
  ~SystemErrorC() override;
};

class LogicalErrorC : public DbErrorC {
public:
  explicit LogicalErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  LogicalErrorC(const LogicalErrorC&) = default;
  ~LogicalErrorC() override;
};

class RuntimeErrorC : public DbErrorC {
public:
  explicit RuntimeErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  RuntimeErrorC(const RuntimeErrorC&) = default;
  ~RuntimeErrorC() override;
};

class ConstraintErrorC : public DbErrorC {
public:
  explicit ConstraintErrorC(std::uint32_t kind) : DbErrorC(kind) {}
  ConstraintErrorC(const ConstraintErrorC&) = default;
  ~ConstraintErrorC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
