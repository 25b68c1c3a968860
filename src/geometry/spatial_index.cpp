// The quad tree and its iterators as the interface shows them.
#include <cmath>

#include "geometry/access.h"
#include "geometry/quad_tree.h"
#include "geometry/quad_tree_walk.h"

namespace GMP {

using surveyjob::geometry::Box;
using surveyjob::geometry::QuadTree;
using surveyjob::geometry::QuadTreeWalk;
using surveyjob::geometry::TreeFailure;
using surveyjob::geometry::TreeQuery;

namespace {

// Positive, so a caller that tests for failure with result < 0 does not take the end of a walk for
// an error.
constexpr ResultT noMore = 1;

// The inner catch turns a TreeFailure into the result it carries before guarded gets to see it;
// anything else the action throws passes on to guarded. Both returns must have one type for the
// lambda's type to be deduced, so the actions write ResultT{0} and not a plain 0.
template <class Action>
ResultT attempt(Action action) {
  return surveyjob::geometry::guarded([&] {
    try {
      return action();
    } catch (const TreeFailure& failure) {
      return failure.result;
    }
  });
}

// An empty envelope stands for no limit at all, not for an area in which nothing lies.
Box queried(const EnvelopeC& envelope) {
  if (envelope.IsEmpty()) {
    return Box::everything();
  }
  Box box;
  envelope.GetXYCoords(box.x1, box.y1, box.x2, box.y2);
  return box;
}

}  // namespace

QuadTreeIteratorC::QuadTreeIteratorC() = default;
QuadTreeIteratorC::~QuadTreeIteratorC() = default;

ResultT QuadTreeIteratorC::Next(QuadTreeObjectC& object, double* distance) {
  return attempt([&] {
    double found = 0;
    // walk_ is null until a query has filled the iterator, and such an iterator ends at once.
    if (!walk_ || !walk_->next(object, found)) {
      return noMore;
    }
    if (distance) {
      *distance = found;
    }
    return ResultT{0};
  });
}

void QuadTreeIteratorC::Reset() {
  if (walk_) {
    walk_->reset();
  }
}

QuadTreeC::QuadTreeC(DataFileC* file) : tree_(std::make_shared<QuadTree>(file)) {}
QuadTreeC::~QuadTreeC() = default;

// The new tree is built aside and swapped in last, so a failure in load or set leaves the current
// tree in place.
ResultT QuadTreeC::Load(std::uint32_t id, DataFileC* file) {
  return attempt([&] {
    auto tree = std::make_shared<QuadTree>(file);
    tree->load(id);
    // The loaded tree takes over the settings of the one it replaces, so a security level or node
    // count set before Load still holds after it.
    tree->set(tree_->settings());
    tree_.swap(tree);
    return ResultT{0};
  });
}

ResultT QuadTreeC::Store() {
  return attempt([&] {
    tree_->store();
    return ResultT{0};
  });
}

std::uint32_t QuadTreeC::GetID() const {
  return tree_->id();
}

std::uint32_t QuadTreeC::GetSecurityLevel() const {
  return tree_->settings().securityLevel;
}

void QuadTreeC::SetSecurityLevel(std::uint32_t level) {
  // Settings are handed over as a whole, so they are read first to keep the other values.
  QuadTree::Settings settings = tree_->settings();
  settings.securityLevel = level;
  tree_->set(settings);
}

// Only the exact value 1 asks for points; 2 or 3, for example, both give rectanglesPerNode.
std::uint32_t QuadTreeC::GetNumObjectsPerNode(std::uint32_t types) const {
  return types == 1 ? tree_->settings().pointsPerNode : tree_->settings().rectanglesPerNode;
}

void QuadTreeC::SetNumObjectsPerNode(std::uint32_t types, std::uint32_t count) {
  QuadTree::Settings settings = tree_->settings();
  (types == 1 ? settings.pointsPerNode : settings.rectanglesPerNode) = count;
  tree_->set(settings);
}

ResultT QuadTreeC::AddObject(const QuadTreeObjectC& object) {
  return attempt([&] {
    tree_->add(object);
    return ResultT{0};
  });
}

ResultT QuadTreeC::RemoveObject(const QuadTreeObjectC& object) {
  return attempt([&] {
    tree_->remove(object);
    return ResultT{0};
  });
}

ResultT QuadTreeC::UpdateObject(const QuadTreeObjectC& old, const QuadTreeObjectC& updated) {
  return attempt([&] {
    tree_->update(old, updated);
    return ResultT{0};
  });
}

ResultT QuadTreeC::QueryObjects(std::uint32_t types, const EnvelopeC& envelope,
                                QuadTreeIteratorC& iterator) {
  return attempt([&] {
    // The assignment comes after make has returned, so when make throws the iterator keeps its
    // former walk.
    iterator.walk_ = QuadTreeWalk::make(tree_, {types, queried(envelope)});
    return ResultT{0};
  });
}

ResultT QuadTreeC::GetClosestObjects(std::uint32_t types, const EnvelopeC& envelope,
                                     const Point3DC& point, QuadTreeIteratorC& iterator) {
  return attempt([&] {
    const double x = point.GetVertex().GetX(), y = point.GetVertex().GetY();
    // NaN compares false with every number, so distances from such a point could not be put in
    // order. The iterator is left as it was.
    if (!std::isfinite(x) || !std::isfinite(y)) {
      return NotFinite;
    }
    iterator.walk_ = QuadTreeWalk::make(tree_, {types, queried(envelope), true, x, y});
    return ResultT{0};
  });
}

}  // namespace GMP

// Load puts another tree object behind the same QuadTreeC. A walk begun in the former one is
// exchanged here for one in the present tree; a walk that is already there stays untouched.
GMP::ResultT surveyjob::geometry::Access::goOn(GMP::QuadTreeIteratorC& iterator,
                                               const GMP::QuadTreeC& tree) {
  return guarded([&] {
    if (iterator.walk_ && !iterator.walk_->isIn(tree.tree_)) {
      iterator.walk_ = iterator.walk_->in(tree.tree_);
    }
    return 0;
  });
}

void surveyjob::geometry::Access::pause(GMP::QuadTreeIteratorC& iterator) {
  if (iterator.walk_) {
    iterator.walk_->pause();
  }
}
