/*
 * Keeps points and rectangles in two separate node trees and translates between the interface's
 * objects and their entries. Loading reads only the root object, from which both trees find their
 * nodes when needed. Changes are made in memory and noted in one shared flag; storing does nothing
 * without it. Otherwise the trees write their nodes and tables between the storage's begin and
 * finish, and the root goes last, since it names all the rest.
 */
#include "geometry/quad_tree.h"

#include <array>
#include <cmath>

namespace surveyjob::geometry {

namespace {

constexpr std::uint32_t formVersion = 1;
// The version and two trees of 22 bytes each: 4 + 2 x 22 = 48.
constexpr std::size_t rootSize = 4 + 2 * NodeTree<PointEntry>::storedSize;

// Checked before any tree is touched, because the order of entries is made from the bits of their
// coordinates.
Box boxOf(const GMP::EnvelopeC& envelope) {
  Box box;
  envelope.GetXYCoords(box.x1, box.y1, box.x2, box.y2);
  if (!std::isfinite(box.x1) || !std::isfinite(box.y1) || !std::isfinite(box.x2) ||
      !std::isfinite(box.y2)) {
    throw TreeFailure{GMP::NotFinite};
  }
  return box;
}

}  // namespace

void QuadTree::load(std::uint32_t id) {
  const std::span<const std::byte> content = storage_.readRoot(id);
  ByteReader reader(content);
  if (content.size() != rootSize || reader.take<std::uint32_t>() != formVersion) {
    throw TreeFailure{};
  }
  points_.read(reader);
  rectangles_.read(reader);
  id_ = id;
  isChanged_ = false;
}

void QuadTree::store() {
  if (!isChanged_) {
    return;
  }
  // After a failure the flag stays set, so that the next call tries again. A new tree starts with
  // it set and is stored even when empty.
  try {
    storage_.begin();
    std::array<std::byte, rootSize> content{};
    ByteWriter writer(content.data());
    writer.put<std::uint32_t>(formVersion);
    points_.write(writer);
    rectangles_.write(writer);
    storage_.finish(id_, content, settings_.securityLevel);
  } catch (...) {
    storage_.cancel();
    throw;
  }
  isChanged_ = false;
}

// An identical entry already there changes nothing, while a known id with another position is
// moved. Points and rectangles have separate ids: point 7 and rectangle 7 are two objects.
void QuadTree::add(const GMP::QuadTreeObjectC& object) {
  const Box box = boxOf(object.envelope_);
  const bool isNew =
      object.isPoint_ ? points_.add({box.x1, box.y1, object.id_})
                      : rectangles_.add({box, object.id_, static_cast<std::uint8_t>(object.type_)});
  isChanged_ |= isNew;
}

void QuadTree::remove(const GMP::QuadTreeObjectC& object) {
  const bool wasThere =
      object.isPoint_ ? points_.remove(object.id_) : rectangles_.remove(object.id_);
  isChanged_ |= wasThere;
}

void QuadTree::update(const GMP::QuadTreeObjectC& old, const GMP::QuadTreeObjectC& updated) {
  // In this order, so that a failure leaves at least what was there.
  add(updated);
  // With the same id and kind, adding has already replaced the old entry, and removing would
  // delete the new one.
  if (old.id_ != updated.id_ || old.isPoint_ != updated.isPoint_) {
    remove(old);
  }
}

// Nodes that exist are not rebuilt; the capacities take effect in later splits and merges.
void QuadTree::set(const Settings& settings) {
  settings_ = settings;
  points_.setCapacity(settings.pointsPerNode);
  rectangles_.setCapacity(settings.rectanglesPerNode);
}

void QuadTree::deliver(GMP::QuadTreeObjectC& object, const PointEntry& entry) {
  object.id_ = entry.id;
  object.type_ = GMP::QuadTreeObjectC::Point;
  object.isPoint_ = true;
  object.envelope_.SetXYCoords(entry.x, entry.y, entry.x, entry.y);
}

void QuadTree::deliver(GMP::QuadTreeObjectC& object, const RectangleEntry& entry) {
  object.id_ = entry.id;
  object.type_ = static_cast<GMP::QuadTreeObjectC::TypeT>(entry.typeBits);
  object.isPoint_ = false;
  object.envelope_ = GMP::EnvelopeC();
  object.envelope_.SetXYCoords(entry.extent.x1, entry.extent.y1, entry.extent.x2, entry.extent.y2);
}

}  // namespace surveyjob::geometry
