// The table of open jobs, which all processes of the user share: who opens a job adds it, and a job
// that is in the table can be neither opened again nor removed.
//
// The shared memory "DBM_FMObjPMTable" holds 33,301 bytes:
//
//   0                u8          entries in use, 0 to 100
//   1 + 333 x i      char[171]   directory, with its closing '/'
//            + 171   char[97]    name of the job
//            + 268   char[65]    file name of the job
//
// Texts end with a NUL; the entries in use stand side by side. Whoever has a job open also holds
// the claim of its file name in its directory, from before its entry is added until after it is
// removed. That decides: other users, and programs that outlive their user's session, have tables
// of their own. An entry without a claim belongs to a process that has died, and is dropped when
// somebody meets it.
#pragma once

#include <string>

#include "platform/shared.h"
#include "storage_library/schema/status.h"

namespace surveyjob::storage {

struct OpenJob {
  std::string directory;
  std::string name;
  std::string fileName;
};

class OpenTable {
public:
  static constexpr int capacity = 100;

  /// Who finds the table new removes the list of numbers: no other process knows numbers of jobs.
  OpenTable();
  OpenTable(const OpenTable&) = delete;
  OpenTable& operator=(const OpenTable&) = delete;

  /// False when the system could not provide the memory or its mutex.
  bool isValid() const { return memory_.isOpen() && mutex_.isValid(); }

  /// Whether anybody has the job open. Directory, by whatever path, and file name decide; the name
  /// counts only when no file name is given.
  bool contains(const OpenJob& job);
  bool isFull();

  /// The right to the job's file name in its directory: alreadyOpen when somebody else has it.
  Status claim(const OpenJob& job, platform::Claim& claim);
  /// For a job that the caller has claimed: noMemory when the table is full.
  Status add(const OpenJob& job);
  void remove(const std::string& directory, const char* fileName) noexcept;
  /// Puts `updated` in the place of `job`; nothing happens when that is not in the table.
  void replace(const OpenJob& job, const OpenJob& updated) noexcept;

private:
  struct Layout;
  Layout& layout() const { return *static_cast<Layout*>(memory_.data()); }
  int find(const OpenJob& job);
  void drop(int index);
  void dropAbandoned();

  platform::NamedMutex mutex_;
  platform::SharedMemory memory_;
};

}  // namespace surveyjob::storage
