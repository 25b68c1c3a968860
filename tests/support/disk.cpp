/*
 * Models one file under power cuts, and hooks into the file calls of the process to record them,
 * let them fail or end the process. TestDisk counts changing calls in before(), where it decides
 * on failure or death, and turns their results into events in after(). DiskImage replays such
 * events on the present bytes, the bytes known to be flushed and the sector versions written
 * since. A flush moves the newest versions into the flushed bytes; a power cut mixes the two by
 * chance.
 */
#include "support/disk.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "platform/file.h"

namespace surveyjob::test {

using platform::FileCall;
using platform::FileError;

std::vector<DiskImage> imagesOf(const std::string& directory) {
  std::vector<std::string> names;
  if (platform::listFiles(directory, names) != platform::FileError::none) {
    throw std::runtime_error("cannot list " + directory);
  }
  std::vector<DiskImage> images;
  for (const std::string& name : names) {
    images.emplace_back(directory + name);
  }
  return images;
}

void putFile(const std::string& path, const Bytes& bytes) {
  const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0666);
  const auto size = static_cast<ssize_t>(bytes.size());
  // One pwrite has to take all the bytes; ftruncate then cuts off what an older, longer file had
  // behind them.
  const bool written = file >= 0 && ::pwrite(file, bytes.data(), bytes.size(), 0) == size &&
                       ::ftruncate(file, size) == 0;
  ::close(file);
  if (!written) {
    throw std::runtime_error("can't write " + path);
  }
}

Bytes getFile(const std::string& path) {
  Bytes bytes;
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file >= 0) {
    bytes.resize(static_cast<std::size_t>(::lseek(file, 0, SEEK_END)));
    const ssize_t size = ::pread(file, bytes.data(), bytes.size(), 0);
    bytes.resize(size < 0 ? 0 : static_cast<std::size_t>(size));
    ::close(file);
  }
  return bytes;
}

DiskImage::DiskImage(std::string path)
    : path_(std::move(path)), now_(getFile(path_)), safe_(now_), lengths_{now_.size()} {}

// Fills up with zeros behind the end: in 700 bytes, sector 1 has 188 bytes of the file and 324
// zeros.
DiskImage::Sector DiskImage::sectorOf(const Bytes& bytes, std::uint64_t number) const {
  Sector sector{};
  const std::uint64_t from = number * sectorSize;
  if (from < bytes.size()) {
    std::memcpy(sector.data(), &bytes[from], std::min(sectorSize, bytes.size() - from));
  }
  return sector;
}

void DiskImage::putSector(Bytes& bytes, std::uint64_t number, const Sector& sector) const {
  const std::uint64_t from = number * sectorSize;
  if (from < bytes.size()) {
    std::memcpy(&bytes[from], sector.data(), std::min(sectorSize, bytes.size() - from));
  }
}

// Sectors are stored whole, also where the range covers a part of them: bytes 500 to 1030 give
// sectors 0, 1 and 2. now_ must have its new contents before this.
void DiskImage::remember(std::uint64_t from, std::uint64_t to) {
  for (std::uint64_t number = from / sectorSize; number * sectorSize < to; ++number) {
    written_[number].push_back(sectorOf(now_, number));
  }
}

void DiskImage::makeSafe(std::uint64_t from, std::uint64_t to) {
  // putSector() drops what lies behind the end, so safe_ has to grow first.
  safe_.resize(std::max(safe_.size(), now_.size()));
  auto i = written_.lower_bound(from / sectorSize);
  while (i != written_.end() && i->first * sectorSize < to) {
    putSector(safe_, i->first, i->second.back());
    i = written_.erase(i);
  }
}

void DiskImage::apply(const DiskEvent& event) {
  if (event.path != path_) {
    return;
  }
  const std::uint64_t end = event.offset + event.data.size();
  switch (event.call) {
    case FileCall::create:
      now_.clear();
      safe_.clear();
      written_.clear();
      lengths_ = {0};
      break;
    case FileCall::write:
    case FileCall::writeFlushed:
      if (event.data.empty()) {
        break;
      }
      if (end > now_.size()) {
        now_.resize(end);
        lengths_.push_back(end);
      }
      std::memcpy(&now_[event.offset], event.data.data(), event.data.size());
      remember(event.offset, end);
      if (event.call == FileCall::writeFlushed) {
        makeSafe(event.offset, end);
        // These bytes are on the disk, so a length that would cut them off is no longer possible.
        for (std::uint64_t& length : lengths_) {
          length = std::max(length, end);
        }
      }
      break;
    case FileCall::setSize: {
      const std::uint64_t before = now_.size();
      now_.resize(event.offset);
      if (event.offset < before) {
        // The part cut off counts as written with zeros, so that its old bytes aren't the newest
        // version if the file grows again.
        remember(event.offset, before);
      }
      lengths_.push_back(event.offset);
      break;
    }
    case FileCall::flush:
      if (event.failed) {
        // Later flushes can't save these sectors, so their versions go; safe_ and the possible
        // lengths stay as they were.
        written_.clear();
        break;
      }
      makeSafe(0, ~std::uint64_t{0});
      safe_.resize(now_.size());
      lengths_ = {now_.size()};
      break;
    case FileCall::rename:
      path_ = event.target;
      break;
    default:
      break;
  }
}

Bytes DiskImage::afterPowerCut(Random& random) const {
  const auto chance = [&](unsigned percent) { return random() % 100 < percent; };
  Bytes bytes = safe_;
  bytes.resize(lengths_[random() % lengths_.size()]);

  // Disks differ: much or little of the new may be there, in some places all and in others nothing.
  static constexpr unsigned shares[] = {0, 3, 20, 50, 80, 97, 100};
  const unsigned share = shares[random() % std::size(shares)];
  const bool inAreas = chance(33);
  // With 1500 bytes the border is 0 to 3, so the sectors 0 to 2 can all lie above it or all below
  // it.
  const std::uint64_t border = random() % (now_.size() / sectorSize + 2);
  const bool lowIsNew = chance(50);
  for (const auto& [number, versions] : written_) {
    const bool newest = inAreas ? (number < border) == lowIsNew : chance(share);
    if (newest) {
      putSector(bytes, number, versions.back());
    } else if (versions.size() > 1 && chance(50)) {
      // One of the older versions, not the newest; without this the sector stays as it is in
      // safe_.
      putSector(bytes, number, versions[random() % (versions.size() - 1)]);
    }
  }
  return bytes;
}

const Bytes& DiskImage::loseSectors(Random& random) {
  for (auto i = written_.begin(); i != written_.end();) {
    if (random() % 2 == 0) {
      putSector(now_, i->first, sectorOf(safe_, i->first));
      // Forgotten, so that a later makeSafe() doesn't bring the lost version back.
      i = written_.erase(i);
    } else {
      ++i;
    }
  }
  return now_;
}

std::uint64_t TestDisk::calls() const {
  const std::lock_guard lock(mutex_);
  return calls_;
}

void TestDisk::failAt(std::uint64_t call, FileError error, std::size_t transferred, bool forever) {
  failingCall_ = call;
  failure_ = {error, transferred};
  failsForever_ = forever;
}

void TestDisk::loseSectorsOf(const std::string& path, std::uint32_t seed) {
  losing_ = std::make_unique<DiskImage>(path);
  random_.seed(seed);
}

void TestDisk::killAt(std::uint64_t call, std::uint32_t seed) {
  killingCall_ = call;
  random_.seed(seed);
}

platform::FileHook::Verdict TestDisk::before(const platform::FileEvent& event) {
  if (event.call == FileCall::read || event.call == FileCall::open) {
    return {};
  }
  const std::lock_guard lock(mutex_);
  ++calls_;
  if (calls_ == killingCall_) {
    const std::size_t sectors = event.size / 512;
    // A write of 4096 bytes has 8 sectors, of which 0 to 7 are written. 0 means death before the
    // call, as it does for calls of less than two sectors.
    const std::size_t written = sectors > 1 ? random_() % sectors : 0;
    if (written == 0) {
      ::raise(SIGKILL);
    }
    dies_ = true;  // in after()
    // The call still has to move these bytes, so the process can't end here yet.
    return {FileError::failed, written * 512};
  }
  if (calls_ == failingCall_ || (failsForever_ && calls_ > failingCall_)) {
    return failure_;
  }
  return {};
}

void TestDisk::after(const platform::FileEvent& event, FileError result, std::size_t transferred) {
  if (event.call == FileCall::read || event.call == FileCall::open) {
    return;
  }
  const std::lock_guard lock(mutex_);
  if (dies_) {
    ::raise(SIGKILL);
  }
  if (!recording_ && !losing_) {
    return;
  }
  const bool failed = result != FileError::none;
  const bool failedFlush = failed && event.call == FileCall::flush;
  if (!failed || transferred > 0 || failedFlush) {
    const auto* const data = static_cast<const char*>(event.data);
    // What a failed writeFlushed has moved is taken for a plain write, since nothing says that it
    // reached the disk.
    const DiskEvent done{failed && !failedFlush ? FileCall::write : event.call,
                         event.path,
                         event.target ? *event.target : "",
                         event.offset,
                         data ? Bytes(data, data + transferred) : Bytes(),
                         failedFlush};
    // A failed flush would clear the versions that loseSectors() chooses from below.
    if (losing_ && !failedFlush) {
      losing_->apply(done);
    }
    if (recording_) {
      events_.push_back(done);
    }
  }
  if (failed && losing_ && event.path == losing_->path() &&
      (event.call == FileCall::flush || event.call == FileCall::writeFlushed)) {
    putFile(event.path, losing_->loseSectors(random_));
  }
}

}  // namespace surveyjob::test
