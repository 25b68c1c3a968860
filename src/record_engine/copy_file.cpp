// Rebuilds a record file densely in another one. Each index is added in its order, so the pages of
// the new file are full.
#include <cstdio>

#include "record_engine/open_file.h"

namespace surveyjob::engine {

namespace {

// Prints the actual status and answers notFound in its place, so the printed number is the only
// trace of the cause.
Status tellUnread(int index, Status status) {
  std::printf("Error %d reading record in index %d\n", static_cast<int>(status), index);
  return Status::notFound;
}

}  // namespace

// Walks one index with this file's own cursor and adds each entry to the same index of the
// destination. The cursor is moved by this. An unreadable entry ends as notFound, but a refused
// addition keeps its own status.
Status OpenFile::copyIndex(int index, OpenFile& destination) {
  std::uint8_t data[31'232];
  Status status = step(index, IDX_MOVE::first);
  while (status == Status::ok) {
    // A reference, so after each step it shows the entry that the cursor has moved to.
    const Cursor& entry = cursors_[index];
    std::size_t length = 0;
    // The bracket turns a Failure thrown on a damaged page into a status. The length read may
    // exceed the buffer, and such a record is refused as bufferTooSmall instead of being copied
    // cut short.
    status = reading([&] {
      length = tree_.read(locate(index), data, sizeof data);
      return length <= sizeof data ? Status::ok : Status::bufferTooSmall;
    });
    if (status != Status::ok) {
      break;
    }
    // Each entry has its own write bracket, so a failure takes back this entry while those added
    // before it stay in the destination.
    const Status added = destination.writing([&] {
      return destination.tree_.add(index, entry.key, entry.value, data, length) ? Status::ok
                                                                                : Status::duplicate;
    });
    if (added != Status::ok) {
      std::printf("Error %d copying record # %ld\n", static_cast<int>(added),
                  static_cast<long>(static_cast<std::int32_t>(entry.value)));
      return added;
    }
    status = step(index, IDX_MOVE::next);
  }
  // Running past the last entry is the normal end, and an empty index ends here at once.
  if (status == Status::notFound) {
    return Status::ok;
  }
  return tellUnread(index, status);
}

// Whatever goes wrong, the caller gets notFound; the details are only printed.
Status OpenFile::copyTo(OpenFile& destination, const std::string& path) {
  if (const Status status = destination.setSecurityLevel(0); status != Status::ok) {
    std::printf("Error %d setting security level.\n", static_cast<int>(status));
    return Status::notFound;
  }
  // Held across all indexes. The brackets inside copyIndex are then nested and neither take nor
  // release the locks, so no other process can change the source between two indexes.
  if (const Status status = enterRead(); status != Status::ok) {
    return tellUnread(1, status);
  }
  Status copied = Status::ok;
  // The freed numbers are not carried over, which is why freedCount is set to 0 at the end. The
  // first index that fails ends the loop.
  for (int index = 1; index <= indexCount && copied == Status::ok; ++index) {
    if (index != freedIndex) {
      copied = copyIndex(index, destination);
    }
  }
  (void)leaveRead(Status::ok);
  if (copied != Status::ok) {
    return Status::notFound;
  }

  // One counter for all copies of the process.
  static std::uint32_t counter = 0;
  Status result = Status::ok;
  const Header& source = pages_.header;
  ++counter;
  // The higher number wins. If the counter has reached 5 and the source says 3, 5 is written with
  // a warning; if the source says 9, the counter becomes 9 and the next copy starts from 10.
  if (counter > source[Header::nextSerial]) {
    std::printf("WARNING: next record number in output file set to %ld\n",
                static_cast<long>(counter));
  } else {
    counter = source[Header::nextSerial];
  }
  // Runs one header change in a write bracket of the destination. A failed change is remembered in
  // the result, but the later ones are still tried.
  const auto change = [&](auto body) {
    return destination.writing([&] {
      body(destination.pages_.header);
      return Status::ok;
    });
  };
  if (const Status status =
          change([&](Header& header) { header.set(Header::nextSerial, counter); });
      status != Status::ok) {
    std::printf("Error %d setting next record # in destination file %s\n", static_cast<int>(status),
                path.c_str());
    result = Status::notFound;
  }
  if (source.customLength() != 0) {
    if (const Status status = change([&](Header& header) {
          header.setCustomBlock(source.customBlock(), source.customLength());
        });
        status != Status::ok) {
      std::printf("Error %d setting custom header info in destination file %s\n",
                  static_cast<int>(status), path.c_str());
      result = Status::notFound;
    }
  }
  const Status counted = change([&](Header& header) {
    header.set(Header::freedCount, 0);
    header.set(Header::recordCount, source[Header::recordCount]);
  });
  return counted == Status::ok ? result : Status::notFound;
}

}  // namespace surveyjob::engine
