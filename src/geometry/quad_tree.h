// A quad tree: the points and the rectangles of a spatial index, each in nodes of their own.
//
// Its root is an object of 48 bytes, small enough to be written over in one piece:
//
//    0  u32  version, 1
//    4  the points: u32 root node; the table of nodes, then that of objects: u32 place,
//       u32 checksum, u8 level of the top page
//   26  the rectangles, likewise
#pragma once

#include <cstdint>
#include <type_traits>

#include "geometry/quad_tree_nodes.h"
#include "geometry/quad_tree_storage.h"
#include "surveyjob/geometry.h"

namespace surveyjob::geometry {

class QuadTree {
public:
  explicit QuadTree(GMP::DataFileC* file) : storage_(file) {}

  /// These throw TreeFailure or std::bad_alloc, and then nothing has changed.
  void load(std::uint32_t id);
  void store();
  void add(const GMP::QuadTreeObjectC& object);
  void remove(const GMP::QuadTreeObjectC& object);
  void update(const GMP::QuadTreeObjectC& old, const GMP::QuadTreeObjectC& updated);

  std::uint32_t id() const { return id_; }
  template <class Entry>
  NodeTree<Entry>& nodes() {
    if constexpr (std::is_same_v<Entry, PointEntry>) {
      return points_;
    } else {
      return rectangles_;
    }
  }

  struct Settings {
    std::uint32_t securityLevel = 0;
    std::uint32_t pointsPerNode = 0;
    std::uint32_t rectanglesPerNode = 0;
  };
  const Settings& settings() const { return settings_; }
  void set(const Settings& settings);

  static void deliver(GMP::QuadTreeObjectC& object, const PointEntry& entry);
  static void deliver(GMP::QuadTreeObjectC& object, const RectangleEntry& entry);

private:
  TreeStorage storage_;
  NodeTree<PointEntry> points_{storage_};
  NodeTree<RectangleEntry> rectangles_{storage_};
  Settings settings_;
  std::uint32_t id_ = 0;
  bool isChanged_ = true;
};

}  // namespace surveyjob::geometry
