#include "geometry/quad_tree_storage.h"

#include <exception>

namespace surveyjob::geometry {

namespace {

void require(GMP::ResultT result) {
  if (result != 0) {
    throw TreeFailure{result};
  }
}

}  // namespace

TreeStorage::~TreeStorage() {
  if (!file_ || ObjectFile::of(*file_).session() != session_) {
    return;
  }
  try {
    for (const Spares& spares : spares_) {
      if (!spares.ids.empty()) {
        static_cast<void>(ObjectFile::of(*file_).giveBack(spares.ids));
      }
    }
  } catch (const std::exception&) {  // lost room
  }
}

/// The tree belongs to the file that it met first, not to one that was opened in its place.
ObjectFile& TreeStorage::objects() {
  if (!file_) {
    throw TreeFailure{};
  }
  ObjectFile& objects = ObjectFile::of(*file_);
  if (session_ == 0 && objects.isOpen()) {
    session_ = objects.session();
  }
  if (session_ != objects.session()) {
    throw TreeFailure{};
  }
  return objects;
}

std::span<const std::byte> TreeStorage::readRoot(std::uint32_t root) {
  std::span<const std::byte> content;
  require(objects().read(root, content));
  return content;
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
    dropped_.push_back({part.place, ObjectFile::sizeClass(part.size)});
  }
}

void TreeStorage::begin() {
  objects().begin();
  written_.clear();
}

PartLink TreeStorage::write(TreePart& part, std::span<const std::byte> content) {
  written_.push_back({&part, 0, static_cast<std::uint16_t>(content.size())});
  Spares& spares = spares_[ObjectFile::sizeClass(content.size())];
  PartLink link;
  if (spares.taken < spares.ids.size()) {
    link.place = spares.ids[spares.ids.size() - ++spares.taken];
    require(objects().write(link.place, content, &link.checksum));
  } else {
    require(objects().add(content, link.place, &link.checksum));
  }
  written_.back().place = link.place;
  return link;
}

void TreeStorage::finish(std::uint32_t& root, std::span<const std::byte> content,
                         std::uint32_t level) {
  // Once the file has the new tree, nothing may need memory any more.
  expectDrops(written_.size());
  for (Spares& spares : spares_) {
    spares.ids.reserve(mostSpares);
  }
  std::vector<std::uint32_t> rest;
  rest.reserve(dropped_.size() + written_.size());
  ObjectFile& file = objects();
  // The root is short enough to be written over in one piece.
  GMP::ResultT result = root == 0 ? file.add(content, root) : file.write(root, content);
  if (result == 0) {
    result = file.finish(level);
  }
  if (result != 0) {
    // Perhaps the file has the new root: nobody may write to the places that it names.
    endWriting(false);
    throw TreeFailure{result};
  }
  for (const auto& [part, place, size] : written_) {
    drop(*part);
    part->place = place;
    part->size = size;
    part->isChanged = false;
  }
  endWriting(false);

  for (const Place& place : dropped_) {
    std::vector<std::uint32_t>& ids = spares_[place.sizeClass].ids;
    (ids.size() < mostSpares ? ids : rest).push_back(place.id);
  }
  dropped_.clear();
  if (!rest.empty()) {
    // The tree is stored; places that can't be given back are lost room and no failure.
    static_cast<void>(file.giveBack(rest));
  }
}

void TreeStorage::cancel() noexcept {
  if (!written_.empty()) {
    ObjectFile::of(*file_).takeBack();
    endWriting(true);
  }
}

/// Spare places that were written to are spare again, or belong to the tree now.
void TreeStorage::endWriting(bool spareAgain) noexcept {
  written_.clear();
  for (Spares& spares : spares_) {
    if (!spareAgain) {
      spares.ids.resize(spares.ids.size() - spares.taken);
    }
    spares.taken = 0;
  }
}

}  // namespace surveyjob::geometry
