// Record files are made, opened, flushed and closed here.
#include <algorithm>
#include <cstring>

#include "record_engine/open_file.h"

namespace surveyjob::engine {

using platform::Access;
using platform::Existing;
using platform::FileError;
using platform::Share;

Status OpenFile::open(IDX_FILE& face, const std::string& path, char mode, int access,
                      std::span<const IDX_KEYDEF> keys) {
  if (face.open_) {
    (void)close(face);
  }
  face.path_ = path;
  face.systemError_ = FileError::none;
  face.currentRecord = IDX_NONE;
  face.presetRecord = IDX_NONE;
  face.lockNotRequired = false;
  if (mode == 'D' && access == 1) {
    mode = 'E';
  }
  // Without a user slot, or without locks, it may still work alone. Not so where it could not be
  // opened: somebody else may have had it alone, and who is it after him keeps all others out.
  Status status = Status::openFailed;
  for (const char tried : {mode, 'E'}) {
    auto file = std::make_unique<OpenFile>(face);
    status = file->openWith(path, tried, access, keys);
    if (status == Status::ok) {
      face.open_ = std::move(file);
      face.systemError_ = FileError::none;
      return status;
    }
    if (status != Status::noUserSlot && status != Status::lockFailed) {
      break;
    }
  }
  return status == Status::lockFailed ? Status::openFailed : status;
}

Status OpenFile::openWith(const std::string& path, char mode, int access,
                          std::span<const IDX_KEYDEF> keys) {
  mode_ = mode;
  readOnly_ = access == 1;
  pages_.alone = mode == 'E';
  pages_.securityLevel = mode == 'E' ? 3 : 1;
  const Share share = mode == 'E' ? Share::none : mode == 'S' ? Share::readWrite : Share::read;
  const FileError error = file_.open(path, readOnly_ ? Access::read : Access::readWrite, share);
  if (error != FileError::none) {
    face_.systemError_ = error;
    return Status::openFailed;
  }
  auto body = [&] {
    // Others may be writing, or may have died while writing: nothing is read before all is in
    // place.
    if (shared()) {
      lockOutOthers();
    }
    pages_.refresh();
    if (pageFile_.interrupted()) {
      return Status::interruptedWriter;
    }
    const Status status = rules_.adopt(keys, pages_.header);
    if (status != Status::ok) {
      return status;
    }
    pages_.putInPlace();
    if (shared()) {
      takeUserSlot();
    }
    return Status::ok;
  };
  const Status status = guarded(body);
  if (shared()) {
    (void)file_.unlock(readerBytes, userSlots + 1);
  }
  return status == Status::lockFailed && !shared() ? Status::pageFailed : status;
}

Status OpenFile::close(IDX_FILE& face) {
  if (!face.open_) {
    return Status::notOpen;
  }
  OpenFile& file = *face.open_;
  Status status = Status::ok;
  // Brackets of the caller that are still open end without effect.
  while (!file.lockedBefore_.empty()) {
    (void)file.leaveWrite(Status::notFound);
  }
  if (file.file_.access() == Access::readWrite) {
    file.readOnly_ = false;
    const Status released = file.releaseLock();
    status = guarded([&] { return file.flush(); });
    if (status == Status::ok) {
      status = file.writing([&] { return file.pageFile_.tidy(); });
    }
    if (status == Status::ok) {
      status = released;
    }
  }
  face.open_ = nullptr;
  face.currentRecord = IDX_NONE;
  return status == Status::ok ? status : Status::pageFailed;
}

Status OpenFile::flush() {
  if (!lockedBefore_.empty()) {
    return Status::ok;  // the end of the bracket writes
  }
  if (pageFile_.refuses() && !mended()) {
    return Status::pageFailed;
  }
  return pages_.writeWaiting();
}

Status OpenFile::setSecurityLevel(int level) {
  if (level < 0 || level > 4) {
    return Status::notFound;
  }
  if (shared() && (level == 2 || level == 3)) {
    level = 1;
  }
  if (level != 0) {
    if (const Status status = flush(); status != Status::ok) {
      return status;
    }
  }
  pages_.securityLevel = level;
  return Status::ok;
}

Status OpenFile::setIndexTree(int index, int tree) {
  if (index < 1 || index > indexCount || tree < 1 || tree > indexCount) {
    return Status::outOfRange;
  }
  return writing([&] {
    tree_.setTree(index, tree);
    return Status::ok;
  });
}

// ---- Creating

namespace {

// The whole new file: header, an empty leaf for each tree, and pages in reserve.
std::vector<std::uint8_t> newFile(Header& header, std::span<const IDX_INDEXTREE> trees) {
  std::uint32_t fresh = 1;
  std::uint32_t count = 10;
  for (const IDX_INDEXTREE& tree : trees) {
    if (header.root(tree.tree) == 0) {
      header.setTree(tree.tree, fresh++, 1);
      if (count - fresh < 2) {
        count += 10;
      }
    }
    header.setTreeOf(tree.index, tree.tree);
  }
  header.set(Header::nextFreshPage, fresh);
  header.set(Header::pageCount, count);
  std::vector<std::uint8_t> bytes(pageOffset(count));
  std::memcpy(bytes.data(), header.bytes, Header::size);
  Page leaf;
  leaf.clear(0);
  for (std::uint32_t page = 0; page < fresh; ++page) {
    std::memcpy(bytes.data() + pageOffset(page), leaf.bytes, pageSize);
  }
  return bytes;
}

// A half-made file could be neither opened nor created.
FileError makeWhole(const std::string& path, const std::vector<std::uint8_t>& bytes) {
  if (platform::fileExists(path)) {
    return FileError::exists;
  }
  FileError error = platform::writeFile(path, bytes.data(), bytes.size(), Existing::refuse);
  if (error == FileError::none) {
    error = platform::flushDirectory(platform::directoryOf(path));
    if (error != FileError::none) {
      (void)platform::removeFile(path);
    }
  }
  return error;
}

}  // namespace

Status OpenFile::create(IDX_FILE& face, const std::string& path, char mode, int variant,
                        std::span<const IDX_KEYDEF> keys, std::span<const IDX_INDEXTREE> trees,
                        std::span<const std::uint8_t> customBlock) {
  if (variant < 1 || variant > 3) {
    return Status::badVariant;
  }
  const auto isBad = [](const IDX_INDEXTREE& tree) {
    return tree.index < 1 || tree.index > indexCount || tree.tree < 1 || tree.tree > indexCount;
  };
  if (customBlock.size() > Header::customCapacity || std::ranges::any_of(trees, isBad)) {
    return Status::outOfRange;
  }
  Header header = Header::ofNewFile(variant);
  Status status = KeyRules::declare(keys, header);
  if (status == Status::ok) {
    status = KeyRules().adopt(keys, header);
  }
  if (status != Status::ok) {
    return status;
  }
  header.setCustomBlock(customBlock.data(), customBlock.size());
  if (face.open_) {
    (void)close(face);
  }
  face.path_ = path;
  face.systemError_ = makeWhole(path, newFile(header, trees));
  switch (face.systemError_) {
    case FileError::none:
      return open(face, path, mode, 2, keys);
    case FileError::exists:
    case FileError::inUse:  // somebody else is just making it
      return Status::fileExists;
    default:
      return Status::writeFailed;
  }
}

}  // namespace surveyjob::engine
