// A disk that tests can look into: it records what is written and flushed, fails when it is told
// to, kills its process in the middle of a call, and says what a power cut would leave.
//
//   DiskImage image(path);            // the file as it is, all of it safe
//   TestDisk disk;                    // sees every file call of this process from now on
//   ...work...
//   for (const DiskEvent& event : disk.events()) {
//     image.apply(event);
//     ...image.afterKill(), image.afterPowerCut(random)...
//   }
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <string>
#include <vector>

#include "platform/file_hook.h"

namespace surveyjob::test {

using Bytes = std::vector<char>;
using Random = std::mt19937;

/// A call that changed a file, a name or what is safe.
struct DiskEvent {
  platform::FileCall call;
  std::string path;
  std::string target;    // rename, link: the new name
  std::uint64_t offset;  // setSize: the new size
  Bytes data;            // what was written
  bool failed = false;   // a flush: the system takes what it could not write for written
};

/// One file and what of it has reached the disk. The file system has written any version of each
/// sector (512 bytes) that it was given since the last flush, and remembers any of the lengths.
class DiskImage {
public:
  /// Begins with the file as it is now; a file that is not there is empty.
  explicit DiskImage(std::string path);

  /// Follows the file: events of other files change nothing, a rename is followed.
  void apply(const DiskEvent& event);

  const std::string& path() const { return path_; }
  /// What other processes see, and what is left when only the process dies.
  const Bytes& afterKill() const { return now_; }
  /// What a power cut leaves; another combination each time.
  Bytes afterPowerCut(Random& random) const;
  /// What the file looks like after a flush that failed: the system has given up some of the
  /// sectors that it could not write, and later flushes don't try them again.
  const Bytes& loseSectors(Random& random);

private:
  static constexpr std::size_t sectorSize = 512;
  using Sector = std::array<char, sectorSize>;

  Sector sectorOf(const Bytes& bytes, std::uint64_t number) const;
  void putSector(Bytes& bytes, std::uint64_t number, const Sector& sector) const;
  void remember(std::uint64_t from, std::uint64_t to);
  void makeSafe(std::uint64_t from, std::uint64_t to);

  std::string path_;
  Bytes now_;
  Bytes safe_;
  std::map<std::uint64_t, std::vector<Sector>> written_;  // since they were last flushed, in order
  std::vector<std::uint64_t> lengths_;                    // any of them may be the one on the disk
};

/// Sees every file call of this process while it lives.
class ScopedHook : public platform::FileHook {
public:
  ScopedHook() : previous_(platform::setFileHook(this)) {}
  ~ScopedHook() override { platform::setFileHook(previous_); }
  ScopedHook(const ScopedHook&) = delete;
  ScopedHook& operator=(const ScopedHook&) = delete;

private:
  platform::FileHook* const previous_;
};

/// Calls that change or flush something are counted from 1.
class TestDisk : public ScopedHook {
public:
  explicit TestDisk(bool recording = true) : recording_(recording) {}

  std::uint64_t calls() const;
  /// What was done, also the written part of a write that failed.
  const std::vector<DiskEvent>& events() const { return events_; }
  void clearEvents() { events_.clear(); }

  /// Lets the call of this number fail, and with `forever` all later ones too. A write moves
  /// `transferred` bytes before it fails.
  void failAt(std::uint64_t call, platform::FileError error = platform::FileError::failed,
              std::size_t transferred = 0, bool forever = false);
  /// After a failed flush of this file some of its unflushed sectors fall back to what the disk has
  /// (see DiskImage::loseSectors).
  void loseSectorsOf(const std::string& path, std::uint32_t seed);
  /// Ends the process (SIGKILL) in this call: before it, or after a part of its sectors was
  /// written.
  void killAt(std::uint64_t call, std::uint32_t seed);

  Verdict before(const platform::FileEvent& event) override;
  void after(const platform::FileEvent& event, platform::FileError result,
             std::size_t transferred) override;

private:
  mutable std::mutex mutex_;
  const bool recording_;
  std::uint64_t calls_ = 0;
  std::vector<DiskEvent> events_;
  std::uint64_t failingCall_ = 0;
  bool failsForever_ = false;
  Verdict failure_;
  std::uint64_t killingCall_ = 0;
  bool dies_ = false;
  Random random_;
  std::unique_ptr<DiskImage> losing_;
};

/// The images of all files in a directory, which ends with `/`.
std::vector<DiskImage> imagesOf(const std::string& directory);

/// Puts bytes into a file past all hooks and locks.
void putFile(const std::string& path, const Bytes& bytes);
Bytes getFile(const std::string& path);

}  // namespace surveyjob::test
