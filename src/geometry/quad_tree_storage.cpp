#include "geometry/quad_tree_storage.h"

namespace surveyjob::geometry {

namespace {

void require(GMP::ResultT result) {
  if (result != 0) {
    throw TreeFailure{result};
  }
}

}  // namespace

ObjectFile& TreeStorage::objects() const {
  if (!file_) {
    throw TreeFailure{};
  }
  return ObjectFile::of(*file_);
}

std::span<const std::byte> TreeStorage::read(PartLink link) {
  std::span<const std::byte> content;
  std::uint32_t checksum = 0;
  require(objects().read(link.place, content, &checksum));
  if (checksum != link.checksum) {
    throw TreeFailure{};
  }
  return content;
}

void TreeStorage::expectDrops(std::size_t count) {
  if (dropped_.capacity() - dropped_.size() < count) {
    dropped_.reserve(2 * dropped_.capacity() + count);
  }
}

void TreeStorage::drop(const TreePart& part) noexcept {
  if (part.place != 0) {
    dropped_.push_back(part.place);
  }
}

void TreeStorage::begin() {
  before_ = objects().checkpoint();
  taken_.clear();
}

void TreeStorage::take(TreePart& part, std::size_t size) {
  taken_.push_back(&part);
  require(objects().take(size, part.newPlace));
}

PartLink TreeStorage::write(const TreePart& part, std::span<const std::byte> content) {
  PartLink link{part.newPlace, 0};
  require(objects().write(link.place, content, &link.checksum));
  return link;
}

void TreeStorage::finish(std::uint32_t& root, std::span<const std::byte> content,
                         std::uint32_t level) {
  expectDrops(taken_.size());
  ObjectFile& file = objects();
  ObjectFile::OneFlush flush(file);
  GMP::ResultT result = file.store(root, content);
  if (result == 0) {
    result = file.finish(level);
  }
  const GMP::ResultT flushed = flush.end();
  if (result != 0 || flushed != 0) {
    // Perhaps the file has the new root: its parts keep their places, which nobody knows any more.
    forgetNewPlaces();
    throw TreeFailure{result != 0 ? result : flushed};
  }
  for (TreePart* part : taken_) {
    drop(*part);
    part->place = part->newPlace;
    part->isChanged = false;
  }
  forgetNewPlaces();
  // The tree is stored; places that can't be given back are lost room and no failure.
  static_cast<void>(file.giveBack(dropped_));
  dropped_.clear();
}

void TreeStorage::cancel() noexcept {
  if (!taken_.empty()) {
    ObjectFile::of(*file_).takeBack(before_);
    forgetNewPlaces();
  }
}

void TreeStorage::forgetNewPlaces() noexcept {
  for (TreePart* part : taken_) {
    part->newPlace = 0;
  }
  taken_.clear();
}

}  // namespace surveyjob::geometry
