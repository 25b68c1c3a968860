// The nodes of a quad tree: objects of one kind, points or rectangles, in the order of quadrants
// (quad_tree_entries.h), cut into nodes and held together like a B-tree. A branch knows the box
// around everything below it.
//
//   node:   u8 level, and then
//           level 0: the objects. A point: u32 id, f64 x, y; a rectangle: u8 type, u32 id, f64 x1,
//                    y1, x2, y2
//           above:   branches: u32 node, f64 x1, y1, x2, y2, and where the branch begins in the
//                    order: u64 x, y, u16 size, u32 id
//
// Nodes have numbers, so that one can be stored elsewhere without a change to those that name it.
// Number n stands at places 2n and 2n + 1 of the table of nodes (place, checksum; of an unused
// number the next unused one and 0), which begins with the number to be given next and the first
// unused one. A second table has the node of each object.
//
// A change first reads, splits and reserves all that it needs, which may fail and changes nothing
// that anybody sees, and then cannot fail any more.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "geometry/quad_tree_entries.h"
#include "geometry/quad_tree_numbers.h"
#include "geometry/quad_tree_storage.h"

namespace surveyjob::geometry {

struct TreeBranch {
  static constexpr std::uint32_t storedSize = 58;

  OrderKey begin;
  Box box;
  std::uint32_t node;

  void write(ByteWriter& writer) const {
    writer.put<std::uint32_t>(node);
    box.write(writer);
    writer.put<std::uint64_t>(begin.x);
    writer.put<std::uint64_t>(begin.y);
    writer.put<std::uint16_t>(static_cast<std::uint16_t>(begin.size));
    writer.put<std::uint32_t>(begin.id);
  }
  static TreeBranch read(ByteReader& reader) {
    TreeBranch branch;
    branch.node = reader.take<std::uint32_t>();
    branch.box = Box::read(reader);
    branch.begin.x = reader.take<std::uint64_t>();
    branch.begin.y = reader.take<std::uint64_t>();
    branch.begin.size = reader.take<std::uint16_t>();
    branch.begin.id = reader.take<std::uint32_t>();
    return branch;
  }
};

template <class Entry>
struct TreeNode : TreePart {
  std::uint32_t number = 0;
  unsigned level = 0;
  std::vector<Entry> entries;        // of level 0
  std::vector<TreeBranch> branches;  // of the others

  std::size_t count() const { return level == 0 ? entries.size() : branches.size(); }
  Box box() const {
    Box box = Box::nothing();
    for (const Entry& entry : entries) {
      box.extend(entry.box());
    }
    for (const TreeBranch& branch : branches) {
      box.extend(branch.box);
    }
    return box;
  }
  /// The branch in whose part of the order the key lies.
  std::size_t branchOf(const OrderKey& key) const {
    const auto next =
        std::upper_bound(branches.begin() + 1, branches.end(), key,
                         [](const OrderKey& a, const TreeBranch& b) { return a < b.begin; });
    return static_cast<std::size_t>(next - branches.begin()) - 1;
  }
  /// The first entry that does not come before the key.
  std::size_t entryFrom(const OrderKey& key) const {
    const auto entry =
        std::lower_bound(entries.begin(), entries.end(), key,
                         [](const Entry& a, const OrderKey& b) { return a.key() < b; });
    return static_cast<std::size_t>(entry - entries.begin());
  }
};

template <class Entry>
class NodeTree {
public:
  using Node = TreeNode<Entry>;
  static constexpr unsigned maxLevel = 15;

  explicit NodeTree(TreeStorage& storage) : storage_(storage), table_(storage), nodeOf_(storage) {}

  /// Both say whether anything is different now. An object that is there already is moved.
  bool add(const Entry& entry);
  bool remove(std::uint32_t id);

  /// When nodes are split; 0: as usual.
  void setCapacity(std::uint32_t capacity);

  /// For walks.
  std::uint64_t version() const { return version_; }    // changes with every object
  std::uint64_t division() const { return division_; }  // changes when nodes come, go or part
  bool holds(const Entry& entry);                       // exactly so
  Node* root() { return root_ == 0 ? nullptr : &node(root_); }
  Node& below(const Node& parent, std::size_t branch);

  /// The stored form of a tree: its root and two tables. Writing it stores the nodes and pages that
  /// have changed.
  static constexpr std::uint32_t storedSize = 4 + 2 * NumberTable::storedSize;
  void read(ByteReader& reader);
  void write(ByteWriter& writer);

private:
  static constexpr std::uint32_t branchCapacity = 70;
  static constexpr std::uint32_t largestNode = ObjectFile::maxObjectSize - 1;
  static constexpr std::uint32_t slotsPerBlock = 256;
  struct Slot {
    std::unique_ptr<Node> node;  // once it was needed
    /// By one branch. In a damaged file two may name a node: it would be walked through twice, and
    /// what is below it over and over.
    bool isNamed = false;
  };
  using Block = std::array<Slot, slotsPerBlock>;

  struct Step {
    Node* node;
    std::size_t index;  // of the branch that was taken, or of the entry
  };
  struct Path {
    std::array<Step, maxLevel + 1> steps;  // from the root
    std::size_t length = 0;
    Step& last() { return steps[length - 1]; }
  };

  Slot& slot(std::uint32_t number);
  Node& node(std::uint32_t number);
  std::unique_ptr<Node> readNode(std::uint32_t number);
  void writeNode(const Node& node, ByteWriter& writer) const;
  std::uint32_t insertNode(std::unique_ptr<Node> node);
  void removeNode(const Node& node);

  void expectChanges();
  void change(Node& node) noexcept;
  std::size_t capacityOf(const Node& node) const {
    return node.level == 0 ? capacity_ : branchCapacity;
  }
  Path pathTo(const OrderKey& key);
  Path pathWithRoom(const OrderKey& key);
  const Entry* known(std::uint32_t id);  // null: not there
  Path find(const Entry& known);
  void raise();
  void split(Node& parent, std::size_t index);
  void takeOut(Path& path) noexcept;
  void putIn(Path& path, const Entry& entry) noexcept;
  void tidy(const OrderKey& key) noexcept;
  bool merge(Node& parent, std::size_t index);

  TreeStorage& storage_;
  NumberTable table_;
  NumberTable nodeOf_;
  std::uint32_t root_ = 0;
  std::uint32_t capacity_ = Entry::usualCapacity;
  std::uint64_t version_ = 1;
  std::uint64_t division_ = 1;
  std::vector<std::unique_ptr<Block>> blocks_;  // all nodes by number
  std::vector<std::uint32_t> changed_;          // their numbers, some more than once
};

extern template class NodeTree<PointEntry>;
extern template class NodeTree<RectangleEntry>;

}  // namespace surveyjob::geometry
