// The files of a job, for whoever copies, sends or archives it.
//
//   DbJobFileEnumeratorC files;
//   files.UseConnection(&connection);
//   DbFileInfoC file;
//   for (bool more = files.QueryFirstFile(file, "BRIDGE", 7); more;
//        more = files.QueryNextFile(file)) { ... }
#pragma once

#include <surveyjob/values.h>

#include <concepts>
#include <cstdint>

namespace ODM {

class JobFileEnumeratorC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

class DbConnectionC;

class DbFileInfoC : public API::BaseC {
public:
  DbFileInfoC();
  explicit DbFileInfoC(std::same_as<API::ImplObjectC> auto* info) : API::BaseC(info) {}
  DbFileInfoC(const DbFileInfoC& other);
  DbFileInfoC& operator=(const DbFileInfoC& other);
  ~DbFileInfoC() override;

  /// The job's own files are named with their directory. Models and attachments have the names that
  /// somebody has given them in the job, absolute ones or such with ".." too: they come from
  /// outside, and whoever opens such a file checks its name first.
  const char* GetFileName() const;
  /// 1 the job's own files, 2 those of its geoid and grid models, 4 its attachments; one that is no
  /// file has an empty name.
  std::uint8_t GetFileGroup() const;
};

/// Lists the files of a job that nobody has open. Between two calls the job is free: it may be
/// copied, opened or removed.
class DbJobFileEnumeratorC : public API::BaseC {
public:
  DbJobFileEnumeratorC();
  explicit DbJobFileEnumeratorC(std::same_as<API::ImplObjectC> auto* files) : API::BaseC(files) {}
  DbJobFileEnumeratorC(const DbJobFileEnumeratorC&) = default;  // empty
  DbJobFileEnumeratorC& operator=(const DbJobFileEnumeratorC&) = default;
  ~DbJobFileEnumeratorC() override;

  /// The connection serves the enumerator alone: ERR_Connection_In_Use when a database uses it.
  void UseConnection(DbConnectionC* connection);
  /// Begins a list of the groups whose bits are set. False when it is empty; ERR_Database_Locked
  /// for a job that is open, ERR_Null_Pointer without a name or a connection.
  bool QueryFirstFile(DbFileInfoC& info, const char* databaseName, std::uint8_t queryFlags);
  /// False at the end; after that, and before there was a first file, ERR_Iterator_Not_Started.
  /// After any other error the next call tries again. Groups 2 and 4 are read in a transaction:
  /// ERR_Transaction_Active when the task has one.
  bool QueryNextFile(DbFileInfoC& info);
  /// Those of the last list; 1 before.
  std::uint8_t GetQueryFlags() const;
  JobFileEnumeratorC* GetImpl() const;
};

}  // namespace ODM

#pragma GCC visibility pop
