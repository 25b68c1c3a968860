// Walks through a quad tree that may change between two steps. Objects have a fixed order (that of
// the quadrants, or the distance and then the id), so a walk only has to know the last one that it
// has delivered: when the tree has changed, it finds its way to the next one anew.
#pragma once

#include <cstdint>
#include <memory>

#include "geometry/quad_tree.h"

namespace surveyjob::geometry {

struct TreeQuery {
  std::uint32_t types;  // 1: the points, otherwise bits of the rectangles' types
  Box box;
  bool byDistance = false;
  double x = 0, y = 0;
};

class QuadTreeWalk {
public:
  static std::unique_ptr<QuadTreeWalk> make(const std::shared_ptr<QuadTree>& tree,
                                            const TreeQuery& query);
  virtual ~QuadTreeWalk() = default;
  /// False at the end. Throws TreeFailure or std::bad_alloc, and stays where it is.
  virtual bool next(GMP::QuadTreeObjectC& object, double& distance) = 0;
  virtual void reset() = 0;
  /// Gives back the memory without which the next step only takes longer.
  virtual void pause() {}
  virtual bool isIn(const std::shared_ptr<QuadTree>& tree) const = 0;
  /// The rest of this walk, in another tree with the same objects.
  virtual std::unique_ptr<QuadTreeWalk> in(const std::shared_ptr<QuadTree>& tree) const = 0;
};

}  // namespace surveyjob::geometry
