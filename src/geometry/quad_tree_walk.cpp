/*
 * Steps through the points or rectangles of a quad tree that match a query, in the order of the
 * quadrants or by rising distance. The factory at the end picks the kind of entry and the order.
 * Both walks share the query, a weak hold on the tree, the last object delivered and the version
 * their position belongs to. Each step first checks that the tree still exists, then rebuilds an
 * outdated position from the last object, then goes on from a stack of nodes or from a heap. A
 * failure while nodes are read leaves the last object as it was, so a later step can find the way
 * again.
 */
#include "geometry/quad_tree_walk.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

namespace surveyjob::geometry {

namespace {

template <class Entry>
class Walk : public QuadTreeWalk {
public:
  Walk(const std::shared_ptr<QuadTree>& tree, const TreeQuery& query)
      : query_(query), owner_(tree), tree_(tree->nodes<Entry>()) {}

  void reset() override {
    last_.reset();
    version_ = 0;
  }
  bool isIn(const std::shared_ptr<QuadTree>& tree) const override {
    // Compares ownership, not addresses, so the answer holds even after the walk's own tree has
    // expired.
    return !owner_.owner_before(tree) && !tree.owner_before(owner_);
  }
  std::unique_ptr<QuadTreeWalk> in(const std::shared_ptr<QuadTree>& tree) const override {
    auto walk = make(tree, query_);
    // The same query makes the same kind of walk, which is why the cast holds. The version stays 0
    // there, so the first step in the other tree looks for its position from this object.
    static_cast<Walk&>(*walk).last_ = last_;
    return walk;
  }

protected:
  bool treeIsGone() const { return owner_.expired(); }
  bool matches(const Entry& entry) const {
    return (entry.type() & query_.types) != 0 && query_.box.overlaps(entry.box());
  }

  TreeQuery query_;
  std::weak_ptr<QuadTree> owner_;
  // Belongs to the tree, which the walk does not keep alive: ask treeIsGone() before using it.
  NodeTree<Entry>& tree_;
  std::optional<Entry> last_;  // delivered
  std::uint64_t version_ = 0;  // of the tree that the position belongs to; 0: none
};

/// In the order of the quadrants.
template <class Entry>
class OrderedWalk : public Walk<Entry> {
public:
  using Walk<Entry>::Walk;

  bool next(GMP::QuadTreeObjectC& object, double& distance) override {
    if (this->treeIsGone()) {
      return false;
    }
    if (this->version_ != this->tree_.version()) {
      seek();
    }
    while (length_ > 0) {
      // These refer into a fixed array, so adding a step below does not invalidate them.
      auto& [node, index] = steps_[length_ - 1];
      if (node->level == 0) {
        while (index < node->entries.size()) {
          const Entry& entry = node->entries[index++];
          if (this->matches(entry)) {
            this->last_ = entry;
            QuadTree::deliver(object, entry);
            distance = 0;
            return true;
          }
        }
        --length_;
        continue;
      }
      while (index < node->branches.size() &&
             !this->query_.box.overlaps(node->branches[index].box)) {
        ++index;
      }
      if (index == node->branches.size()) {
        --length_;
        continue;
      }
      // Read before the index moves on: if this throws, the step still names the same branch and
      // the next call tries it again.
      const Node* below = &this->tree_.below(*node, index);
      ++index;
      steps_[length_++] = {below, 0};
    }
    return false;
  }

private:
  using Node = TreeNode<Entry>;

  struct Step {
    const Node* node;
    std::size_t index;  // of what comes next
  };

  /// Goes to the start, or behind the last object that was delivered.
  void seek() {
    // Stays 0 until the whole way down is known. If reading a node throws, the next call seeks
    // again instead of using half a stack.
    this->version_ = 0;
    length_ = 0;
    const Node* node = this->tree_.root();
    if (node && this->last_) {
      OrderKey from = this->last_->key();
      while (node->level > 0) {
        const std::size_t branch = node->branchOf(from);
        // Coming back up must continue behind the branch that is taken now, hence the + 1.
        steps_[length_++] = {node, branch + 1};
        node = &this->tree_.below(*node, branch);
      }
      std::size_t index = node->entryFrom(from);
      // Steps over the last object itself if it is still there. With keys 3, 5, 8 and 5 delivered,
      // index 1 becomes 2; if 5 has been removed, index 1 is already 8 and stays.
      if (index < node->entries.size() && !(from < node->entries[index].key())) {
        ++index;
      }
      steps_[length_++] = {node, index};
    } else if (node) {
      steps_[length_++] = {node, 0};
    }
    this->version_ = this->tree_.version();
  }

  // One step for each level, from the root down to level 0.
  std::array<Step, NodeTree<Entry>::maxLevel + 1> steps_;
  std::size_t length_ = 0;
};

/// By rising distance: a heap of nodes and objects, the nearest on top.
template <class Entry>
class NearestWalk : public Walk<Entry> {
public:
  using Walk<Entry>::Walk;

  bool next(GMP::QuadTreeObjectC& object, double& distance) override {
    if (this->treeIsGone()) {
      return false;
    }
    // A new version alone keeps the heap, and the objects waiting in it are checked one by one
    // below. Only a new division makes the waiting nodes useless.
    if (this->version_ == 0 || division_ != this->tree_.division()) {
      waiting_.clear();
      if (const Node* root = this->tree_.root()) {
        push({0, root, wholeNode, {}});
      }
      this->version_ = this->tree_.version();
      division_ = this->tree_.division();
    }
    while (!waiting_.empty()) {
      // A copy, because pop() and push() rearrange the vector.
      const Item item = waiting_.front();
      if (!item.node) {
        const bool isThere =
            this->version_ == this->tree_.version() || this->tree_.holds(item.entry);
        pop();
        if (!isThere) {
          continue;
        }
        this->last_ = item.entry;
        QuadTree::deliver(object, item.entry);
        distance = static_cast<double>(std::sqrt(item.distance));
        return true;
      }
      try {
        open(item);
      } catch (...) {
        this->version_ = 0;  // some of what is below may wait already
        throw;
      }
    }
    return false;
  }

  void pause() override {
    waiting_ = std::vector<Item>();
    this->version_ = 0;
  }

private:
  using Node = TreeNode<Entry>;

  // As the branch of an item: the node itself is meant, not one below it. Only the root is pushed
  // this way.
  static constexpr std::size_t wholeNode = SIZE_MAX;
  struct Item {
    long double distance;  // its square
    const Node* node;      // null for an object
    std::size_t branch;    // of the node: what is below has not been read yet
    Entry entry;

    bool isBehind(const Item& other) const {
      if (distance != other.distance) {
        return distance > other.distance;
      }
      if (!node && !other.node) {
        return entry.id > other.entry.id;
      }
      return !node && other.node;  // nodes first: they may hold objects at this distance
    }
  };
  // The heap functions put the greatest element on top; with "behind" as the order that is the
  // nearest one.
  static bool isBehind(const Item& a, const Item& b) { return a.isBehind(b); }

  void push(const Item& item) {
    waiting_.push_back(item);
    std::push_heap(waiting_.begin(), waiting_.end(), isBehind);
  }
  void pop() {
    std::pop_heap(waiting_.begin(), waiting_.end(), isBehind);
    waiting_.pop_back();
  }

  /// Replaces a node by what is in it.
  void open(const Item& item) {
    pop();
    const Node& opened =
        item.branch == wholeNode ? *item.node : this->tree_.below(*item.node, item.branch);
    const double x = this->query_.x, y = this->query_.y;
    // Without a last object -1 lies below every square, so the comparison of ids, which needs one,
    // is not reached.
    const long double reached = this->last_ ? this->last_->box().nearest(x, y) : -1;
    for (const Entry& entry : opened.entries) {
      const long double distance = entry.box().nearest(x, y);
      // Takes only what comes after the last object. If that had square 25 and id 7, an entry with
      // 25 and id 9 or with 26 is taken, one with 25 and id 3 is not.
      if (this->matches(entry) &&
          (distance > reached || (distance == reached && entry.id > this->last_->id))) {
        push({distance, nullptr, 0, entry});
      }
    }
    for (std::size_t i = 0; i < opened.branches.size(); ++i) {
      const Box& box = opened.branches[i].box;
      // Leaves out branches that lie wholly nearer than the last object. Equality must pass, since
      // an object at the same distance may have a higher id.
      if (this->query_.box.overlaps(box) && box.farthest(x, y) >= reached) {
        push({box.nearest(x, y), &opened, i, {}});
      }
    }
  }

  std::vector<Item> waiting_;
  std::uint64_t division_ = 0;  // of the tree that the waiting nodes belong to
};

template <class Entry>
std::unique_ptr<QuadTreeWalk> makeWalk(const std::shared_ptr<QuadTree>& tree,
                                       const TreeQuery& query) {
  if (query.byDistance) {
    return std::make_unique<NearestWalk<Entry>>(tree, query);
  }
  return std::make_unique<OrderedWalk<Entry>>(tree, query);
}

}  // namespace

std::unique_ptr<QuadTreeWalk> QuadTreeWalk::make(const std::shared_ptr<QuadTree>& tree,
                                                 const TreeQuery& query) {
  return query.types == 1 ? makeWalk<PointEntry>(tree, query)
                          : makeWalk<RectangleEntry>(tree, query);
}

}  // namespace surveyjob::geometry
