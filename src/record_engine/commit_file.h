// Where the brackets of several files end as one operation, with one write and one flush.
//
// The file holds one entry for each such operation, from its beginning on. What an entry changes
// goes to its places without a flush; before the file begins anew, everything in it is flushed
// there. Numbers tell where the entries end: what stands behind the last one is older.
//
//   0    8 bytes: "SJ joint"
//   8    u64 checksum of the whole entry, computed with this field 0
//   16   u64 number of the entry; each is one more than that before it. Its upper half is the mark
//            of the file
//   24   u64 length of the entry
//   32   its parts, each at a multiple of 32:
//          8 bytes  the end of a file's name from the last dot on
//          u64      length of what follows
//          u64      0: the list of a record file, as change_list.h draws it; 1: a whole small file
//          u64      0
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "platform/file.h"
#include "record_engine/change_list.h"
#include "record_engine/status.h"

class IDX_BRACKET;
class IDX_FILE;

namespace surveyjob::engine {
class PageFile;
}

/// One for files that stand side by side, are called alike up to the last dot, and that nobody else
/// changes.
class IDX_COMMITFILE {
public:
  /// A small file that an operation writes anew. Who keeps the operation does so afterwards and
  /// tells it here; if that fails, it is made good when this file is removed or recovered.
  struct Whole {
    std::string extension;  // with its dot
    std::span<const std::byte> bytes;
  };

  /// Asked for its mark whenever the file is made. It tells later to which files this one belongs.
  using MakesMark = std::function<std::uint32_t()>;
  explicit IDX_COMMITFILE(std::string path, MakesMark makeMark = nullptr)
      : path_(std::move(path)), makeMark_(std::move(makeMark)) {}

  /// Makes the file if it is not there yet; keep does so, too. exists: another program has left one
  /// while the medium was out, for recover.
  surveyjob::platform::FileError open();
  /// Ends outermost brackets; at level 0 all of them may wait. After a failure nothing of them has
  /// happened yet: take them back.
  surveyjob::engine::Status keep(std::span<IDX_BRACKET* const> brackets, bool mayWait,
                                 const Whole* whole = nullptr);
  void tellWritten(const Whole& whole);
  /// Puts in place what a file could not take, before it is opened again.
  surveyjob::engine::Status mend(const std::string& path);
  /// Flushes the files, after which nothing in here is needed. Before one of them is closed.
  void settle();
  /// Whether a power cut may bring back an operation that has failed. Further ones fail as long as
  /// that is so.
  bool isInDoubt() const { return isInDoubt_; }
  /// The end, when all the files are closed. False when there is something to be made good yet:
  /// then it stays for recover.
  bool remove();

  /// Puts in place what a dead process or a power cut has left. Before any of the files is opened,
  /// copied or replaced. lockedByOther: some file is in use; readOnly: nobody may write there.
  /// What has a mark that is refused goes unused: the files are others now.
  using AcceptsMark = std::function<bool(std::uint32_t mark)>;
  static surveyjob::engine::Status recover(const std::string& path,
                                           const AcceptsMark& accepts = nullptr);
  /// Where that is impossible: a file that was opened for reading shows what it should hold.
  static surveyjob::engine::Status show(const std::string& path, IDX_FILE& file);

private:
  /// By the end of the file's name; the newest last.
  struct Content {
    std::map<std::string, std::vector<surveyjob::engine::ChangeList>> lists;
    std::map<std::string, std::vector<std::uint8_t>> wholes;
    std::uint32_t mark = 0;
  };

  bool write(std::vector<std::uint8_t>& entry);
  bool strikeOut();
  static Content read(const surveyjob::platform::File& file);
  static void putInPlace(const std::string& path, Content content);
  surveyjob::engine::NewestImages imagesOf(const std::string& path);

  std::string path_;
  MakesMark makeMark_;
  surveyjob::platform::File file_;
  bool isNeeded_ = false;    // a file could not take what stands in here
  bool needsWhole_ = false;  // nor could the whole one be written
  bool isInDoubt_ = false;
  std::uint64_t end_ = 0;
  std::uint64_t number_ = 0;
  std::vector<surveyjob::engine::PageFile*> users_;  // since the file began anew
};
