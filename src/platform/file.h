// Files with what the library needs of them: share modes, locks on single bytes, exact transfers,
// flushes, and a short list of reasons why a call failed.
//
// A share mode says what an open file allows everybody else, in this process and in others: a
// file that somebody has open can be neither opened against its mode nor removed, renamed or
// replaced through these functions. All functions are safe to call from several threads; locks and
// share modes belong to the File, not to the process or the thread, and end with it, also when the
// process is killed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

namespace surveyjob::platform {

enum class [[nodiscard]] FileError {
  none,
  notFound,      // no such file, or no such directory on the way to it
  exists,        // the name is taken
  accessDenied,  // the system's permissions, or it is a directory
  readOnlyMedium,
  diskFull,
  tooManyOpen,  // the process or the system has no more handles
  inUse,        // somebody has the file open, or a byte locked, against what was asked for
  shortRead,    // the file ends before the last byte that was asked for
  failed,       // everything else
};

enum class Access { read, readWrite };

/// What others may do with the file while it is open.
enum class Share { none, read, readWrite };

/// What happens when the new name of a file is taken.
enum class Existing { refuse, replace };

/// An open file. Positions are counted from its start; there is no current position.
class File {
public:
  File() = default;
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File() { close(); }

  /// Makes a file that does not exist yet (exists) and opens it for reading and writing. With
  /// Existing::replace a file of that name which nobody has open is removed first (else inUse).
  FileError create(const std::string& path, Share share, Existing existing = Existing::refuse);
  /// Opens a file that exists. inUse when the share modes exclude each other.
  FileError open(const std::string& path, Access access, Share share);
  /// Closes the file and releases its locks; nothing happens when it is not open. What was written
  /// but not flushed still reaches the disk some time.
  void close() noexcept;

  bool isOpen() const { return descriptor_ >= 0; }
  Access access() const { return access_; }
  const std::string& path() const { return path_; }

  /// Reads exactly `size` bytes. On shortRead the bytes that the file has are in `data`, and
  /// `transferred`, if given, tells how many.
  FileError read(std::uint64_t offset, void* data, std::size_t size,
                 std::size_t* transferred = nullptr) const;
  /// False when its medium was out since it was opened: the system then knows it only by its name.
  /// The file must not be empty.
  bool isKnown() const {
    char first = 0;
    return read(0, &first, 1) == FileError::none;
  }
  /// Writes exactly `size` bytes; on any error a part of them may have been written.
  FileError write(std::uint64_t offset, const void* data, std::size_t size);
  /// As write, and returns when these bytes are on the disk. It says nothing about earlier writes.
  FileError writeFlushed(std::uint64_t offset, const void* data, std::size_t size);
  /// Returns when everything written to the file so far, by whomever, is on the disk.
  FileError flush();

  FileError size(std::uint64_t& size) const;
  /// Cuts the file, or lengthens it with zeros.
  FileError setSize(std::uint64_t size);

  /// Locks bytes, which need not exist in the file, against every other File; waits as long as it
  /// takes. The lock is exclusive, but shared with other readers if the file was opened for reading
  /// only. Own locks never stand in the way: locking again changes nothing, one unlock frees.
  FileError lock(std::uint64_t offset, std::uint64_t length = 1);
  /// As lock, but inUse at once when somebody else holds one of the bytes.
  FileError tryLock(std::uint64_t offset, std::uint64_t length = 1);
  FileError unlock(std::uint64_t offset, std::uint64_t length = 1);
  /// Whether another File, in this process or elsewhere, holds one of these bytes, exclusively or
  /// shared. Leaves all locks as they are.
  bool isLockedByOther(std::uint64_t offset, std::uint64_t length = 1) const;

  /// Gives the open file a new name in the same file system. inUse when another File has it open
  /// or, with Existing::replace, has the file of the new name open. The caller flushes the
  /// directory when the name has to outlast a power cut.
  FileError rename(const std::string& newPath, Existing existing);

private:
  friend class SharedMemory;  // maps the file
  friend class Claim;         // locks a directory
  FileError openShared(const std::string& path, int flags, Share share);
  void hold(int descriptor);

  int descriptor_ = -1;
  std::uint32_t process_ = 0;  // that has opened the file; a forked one has it, too
  Access access_ = Access::read;
  std::string path_;
};

// Files by name. Removing, renaming and replacing answer inUse while any File has them open.

FileError removeFile(const std::string& path);
/// Renames within one file system, in one step.
FileError renameFile(const std::string& from, const std::string& to, Existing existing);
/// Gives the file a second name (a hard link), which must be free.
FileError linkFile(const std::string& existing, const std::string& newName);
/// Copies a file that nobody is writing. The copy appears under its name when it is complete and
/// flushed; until then it is called like the target with `~` behind.
FileError copyFile(const std::string& source, const std::string& target,
                   Existing existing = Existing::replace);
/// Writes a small file that appears under its name when it is complete and flushed; until then it
/// is called like it with `~` behind. The caller flushes the directory when the name has to outlast
/// a power cut.
FileError writeFile(const std::string& path, const void* data, std::size_t size,
                    Existing existing = Existing::replace);
/// The size of a regular file.
FileError fileSize(const std::string& path, std::uint64_t& size);
/// Also true when the disk fails to tell: what may be there must not pass for missing.
bool fileExists(const std::string& path);

// Directories. A path may or may not end with `/`.

/// The names of the regular files of a directory, without the directory, in byte order.
FileError listFiles(const std::string& directory, std::vector<std::string>& names);
/// Makes the directory and all missing ones above it.
FileError makeDirectories(const std::string& directory);
bool directoryExists(const std::string& directory);
/// Whether two paths lead to one directory, also through links.
bool isSameDirectory(const std::string& left, const std::string& right);
/// The path of a directory from the root on, without links and with its closing `/`; empty when
/// there is no such directory.
std::string fullPath(const std::string& directory);
/// Returns when the names of the files in this directory are on the disk as they are now.
FileError flushDirectory(const std::string& directory);
/// The directory part of a path, with its closing `/`; "./" when the path has none.
std::string directoryOf(const std::string& path);
/// Where temporary files go, with a closing `/`; empty when there is no such directory.
std::string temporaryDirectory();

}  // namespace surveyjob::platform
