// Header and pages of one record file on the disk, and how the changes of an operation get there:
//
//   1  growth: zero pages behind the last page; new pages in great number as they are
//   2  the list: the header and all other changed pages (change_list.h). It goes behind the last
//      page or, when several files end an operation together, into their joint one (commit_file.h)
//   3  flush. The operation is done: whoever finds the list puts it in place
//   4  the pages in their places
//   5  the header
//
// Steps 4 and 5 are flushed some time later. Should they fail, or be lost with a process or the
// power, they are done once more from the lists.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "platform/file.h"
#include "record_engine/change_list.h"
#include "record_engine/failure.h"
#include "record_engine/header.h"
#include "record_engine/page.h"

namespace surveyjob::engine {

class PageFile {
public:
  explicit PageFile(platform::File& file) : file_(file) {}

  /// The header that the file has, or would have if we might write.
  const Header& header() const { return notInPlace_.empty() ? inFile_ : notInPlace_.header(); }
  platform::FileError read(std::uint32_t page, std::uint8_t* bytes) const;
  /// Reads pages that stand side by side, as many as there are, and answers how many.
  std::uint32_t readMany(std::uint32_t first, std::uint32_t count, std::uint8_t* bytes) const;
  /// How many pages there is room for.
  std::uint64_t length() const;

  // ---- Operations. On failure the file is as before, but may have grown.

  /// Writes the header, which gets its update count, and the pages that an operation has changed.
  Status write(Header& header, std::vector<Page*>& pages);
  /// Level 4: a mark stays in the file if the writer dies.
  Status writeMarked(Header& header, std::vector<Page*>& pages);
  /// The same in two steps, for files that end an operation together: in between the caller makes
  /// the list safe, and after that nothing fails any more.
  Status prepare(Header& header, std::vector<Page*>& pages, std::vector<std::uint8_t>& list,
                 bool isJoint = true);
  void complete(const Header& header, const std::vector<Page*>& pages) noexcept;
  /// Where the lists of such operations are found.
  std::function<NewestImages()> jointLists;
  /// Makes what went to its places safe. False when it could not be made good either.
  bool flushPlaces() noexcept;

  /// After a failure that could not be repaired all operations are refused until it can. In a
  /// shared file the operation that failed is in doubt then: if its list can be seen, it is done.
  bool refuses() const { return refuses_; }
  /// Tries that again: the disk may be well by now.
  void mend(bool isAlone);

  // ---- What others did

  /// Reads the header. False when nobody has changed the file since the last time.
  bool refresh();
  /// Whether a writer died before everything was in its place. Call putInPlace then, under the
  /// writer's locks.
  bool interruptedList() const;
  /// Finishes what a dead writer, or a power cut, left behind: the file's own lists, or joint ones
  /// if they are newer. Who may not write keeps it in memory.
  void putInPlace(NewestImages joint = {});
  /// Whether a writer at level 4 stopped in the middle.
  bool interrupted() const;
  /// Before the file is closed: flushes it and cuts off what stands behind the last page.
  Status tidy();

private:
  bool flush();
  bool flushed() { return !unflushed_ || flush(); }
  bool put(std::uint64_t offset, const void* data, std::size_t size);
  bool setMark(std::uint16_t value);
  std::vector<Page*> takeFresh(std::vector<Page*>& sorted, std::size_t mostBytes) const;
  bool grow(std::uint32_t newCount, const std::vector<Page*>& fresh);
  bool writeInPlace(const std::vector<Page*>& pages);
  void putOut(const Header& header, const std::vector<Page*>& pages) noexcept;
  /// Whether the last operation has ended with other files.
  bool wasJoint() const { return joint_ != 0 && joint_ == inFile_[Header::updateCount]; }
  void repair() noexcept;
  bool accept(Header& header) const;
  bool place(const NewestImages& images);

  platform::File& file_;
  Header inFile_;            // as it stands in the file
  NewestImages notInPlace_;  // what we may not write, but the file needs
  std::uint32_t joint_ = 0;  // the last operation that ended with other files
  bool unflushed_ = false;   // something has been written since the last flush
  bool written_ = false;     // or since the file was tidied up
  bool isMarked_ = false;    // by us, at level 4
  bool refuses_ = false;
  std::uint64_t failedList_ = 0;  // what stands there must not be put in place; 0: nothing does
};

}  // namespace surveyjob::engine
