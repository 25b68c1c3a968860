// Where the brackets of several files end as one operation, with one write and one flush.
//
// The file holds one entry for each such operation, from its beginning on. What an entry changes
// goes to its places without a flush; before the file begins anew, everything in it is flushed
// there.
//
//   0    8 bytes: "SJ joint"
//   8    u64 checksum of the whole entry, computed with this field 0
//   16   u64 number of the entry; each is one more than that before it
//   24   u64 length of the entry
//   32   for each record file 8 bytes, the end of its name from the last dot on, u64 length of its
//        list, 16 bytes 0; then the list, as change_list.h draws it
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "platform/file.h"
#include "record_engine/change_list.h"
#include "record_engine/status.h"

class IDX_BRACKET;

namespace surveyjob::engine {
class OpenFile;
}

/// One for files that stand side by side, are called alike up to the last dot, and that nobody else
/// changes.
class IDX_COMMITFILE {
public:
  explicit IDX_COMMITFILE(std::string path) : path_(std::move(path)) {}

  /// Makes the file if it is not there yet; keep does so, too.
  surveyjob::platform::FileError open();
  /// Ends outermost brackets. After a failure nothing of them has happened yet: take them back.
  surveyjob::engine::Status keep(std::span<IDX_BRACKET* const> brackets);
  /// Flushes the files, after which nothing in here is needed. Before one of them is closed.
  surveyjob::engine::Status settle();
  /// After that, when all are closed.
  void remove();
  /// Puts in place what a dead process or a power cut has left. Before any of the files is opened.
  static surveyjob::engine::Status recover(const std::string& path);

private:
  using Lists = std::map<std::string, std::vector<surveyjob::engine::ChangeList>>;  // by extension

  bool write(std::vector<std::uint8_t>& entry);
  static Lists read(const surveyjob::platform::File& file);

  std::string path_;
  surveyjob::platform::File file_;
  bool isOpen_ = false;
  bool isNeeded_ = false;  // a file could not take what stands in here
  std::uint64_t end_ = 0;
  std::uint64_t number_ = 0;
  std::vector<surveyjob::engine::OpenFile*> users_;
};
