// All files that make up a job, for whoever copies, sends or archives it. The job must be closed,
// and between two calls it is free.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "object_layer/core/database.h"
#include "object_layer/core/storage.h"

namespace ODM {

class JobFileEnumeratorC : public API::ImplObjectC {
public:
  using FileInfoC = ODM::FileInfoC;
  enum GroupT : std::uint8_t { databaseFiles = 1, modelFiles = 2, attachments = 4, others = 8 };

  API::BaseC* GetApiBase() const override;

  /// The connection serves the enumerator alone: ERR_Connection_In_Use when a database uses it.
  void useConnection(ConnectionC* connection) { database_.useConnection(connection); }
  /// The first file of the groups whose bits are set; false when there is none. ERR_Null_Pointer
  /// without name or connection, ERR_Database_Locked for a job that is open.
  bool first(FileInfoC& info, const char* databaseName, std::uint8_t queryFlags);
  /// ERR_Iterator_Not_Started before a first one was found, and after the end.
  bool next(FileInfoC& info);
  /// Those of the last list; 1 before.
  std::uint8_t getQueryFlags() const { return queryFlags_; }

private:
  bool advance(FileInfoC& info);
  std::vector<std::string> readGroup(std::uint8_t group);
  std::vector<std::string> readStorage(std::uint8_t group);
  std::vector<std::string> readJob(std::uint8_t group);

  std::string name_;
  d_DatabaseC database_;  // opened to read a group
  std::uint8_t queryFlags_ = databaseFiles;
  std::uint8_t group_ = 0;          // the one that was read last
  std::vector<std::string> files_;  // of that group
  std::size_t place_ = 0;           // behind the file that was given last
  bool isActive_ = false;
};

}  // namespace ODM
