/*
 * Keeps entries sorted by their OrderKey in a balanced tree whose leaves are all at level 0, while
 * inner nodes hold the first key, box and number of each child. Nodes go by number: one table
 * gives a number's place and checksum in the file, another the leaf of each object id. Nodes are
 * read when first needed and stay in memory; changed ones are noted until they are written, before
 * the tables that name them. An operation first does what can fail, such as reading and reserving,
 * and only then changes anything.
 */
#include "geometry/quad_tree_nodes.h"

#include <optional>
#include <utility>

namespace surveyjob::geometry {

namespace {

template <class Item>
void readAll(ByteReader& reader, std::vector<Item>& items) {
  // Only whole items are read. With 105 bytes left and items of 20, five are read and 5 bytes
  // remain, which makes readNode refuse the node.
  items.resize(reader.left() / Item::storedSize);
  for (Item& item : items) {
    item = Item::read(reader);
  }
}

}  // namespace

// ---- Nodes by number

template <class Entry>
auto NodeTree<Entry>::slot(std::uint32_t number) -> Slot& {
  // The limit keeps a damaged number from demanding a huge list of blocks. Blocks are allocated
  // one by one and never move, so a reference to a slot stays valid while the list grows.
  constexpr std::uint32_t maxNumber = 1u << 28;
  const std::size_t block = number / slotsPerBlock;
  if (number > maxNumber) {
    throw TreeFailure{};
  }
  if (block >= blocks_.size()) {
    blocks_.resize(block + 1);
  }
  if (!blocks_[block]) {
    blocks_[block] = std::make_unique<Block>();
  }
  return (*blocks_[block])[number % slotsPerBlock];
}

template <class Entry>
TreeNode<Entry>& NodeTree<Entry>::node(std::uint32_t number) {
  std::unique_ptr<Node>& node = slot(number).node;
  if (!node) {
    // Reading makes slots for the children, too, which may lengthen the block list under this
    // reference. If it throws, the slot stays empty.
    node = readNode(number);
  }
  return *node;
}

template <class Entry>
TreeNode<Entry>& NodeTree<Entry>::below(const Node& parent, std::size_t branch) {
  Node& child = node(parent.branches[branch].node);
  // Each step must go down exactly one level, so a circle in a damaged file cannot trap a descent,
  // and a path has at most maxLevel + 1 steps.
  if (child.level + 1 != parent.level) {
    throw TreeFailure{};
  }
  return child;
}

template <class Entry>
std::unique_ptr<TreeNode<Entry>> NodeTree<Entry>::readNode(std::uint32_t number) {
  // Number 5 has its place at 10 and its checksum at 11. Entries 0 and 1 would belong to number 0,
  // which is no node, and hold the numbering itself.
  const std::uint64_t place = 2 * std::uint64_t{number};
  const PartLink link{table_.get(place), table_.get(place + 1)};
  ByteReader reader(storage_.read(link));
  auto node = std::make_unique<Node>();
  node->number = number;
  node->place = link.place;
  // Taken before the level byte is read, so that it counts the whole stored node.
  node->size = static_cast<std::uint16_t>(reader.left());
  node->level = reader.take<std::uint8_t>();
  if (node->level == 0) {
    readAll(reader, node->entries);
  } else {
    readAll(reader, node->branches);
  }
  // An inner node without branches would leave a descent nowhere to go. An empty leaf is allowed.
  if (reader.failed() || reader.left() != 0 || node->level > maxLevel ||
      (node->level > 0 && node->branches.empty())) {
    throw TreeFailure{};
  }
  for (const TreeBranch& branch : node->branches) {
    slot(branch.node);  // which may need memory
  }
  for (const TreeBranch& branch : node->branches) {
    // A node has one parent at most. A second one naming it, or the same one twice, means damage.
    if (std::exchange(slot(branch.node).isNamed, true)) {
      throw TreeFailure{};
    }
  }
  return node;
}

template <class Entry>
void NodeTree<Entry>::writeNode(const Node& node, ByteWriter& writer) const {
  writer.put<std::uint8_t>(static_cast<std::uint8_t>(node.level));
  for (const Entry& entry : node.entries) {
    entry.write(writer);
  }
  for (const TreeBranch& branch : node.branches) {
    branch.write(writer);
  }
}

/// Gives the node a number. It fails before anything has changed, or not at all.
template <class Entry>
std::uint32_t NodeTree<Entry>::insertNode(std::unique_ptr<Node> node) {
  // Entry 0 of the table is the next number never used, entry 1 the first one given back; each of
  // those links to the next in its place field. After 3 and then 7 are removed, entry 1 is 7 and
  // entry 14 is 3, so 7 is used next and then 3.
  const std::uint32_t next = std::max(table_.get(0), 1u);
  const std::uint32_t unused = table_.get(1);
  const std::uint32_t number = unused != 0 ? unused : next;
  const std::uint64_t place = 2 * std::uint64_t{number};
  const std::uint32_t following = unused != 0 ? table_.get(place) : 0;
  Slot& free = slot(number);
  // A number given back must be unoccupied and below the next new one, or else the list is
  // damaged.
  if (free.node || free.isNamed || unused >= next) {
    throw TreeFailure{};
  }
  // Brings into memory what is written below; entries 1 and place + 1 count on lying with their
  // neighbours.
  table_.at(0);
  table_.at(place);
  // From here on nothing can fail.
  table_.at(0) = std::max(next, number + 1);
  table_.at(1) = following;
  table_.at(place) = 0;
  table_.at(place + 1) = 0;
  node->number = number;
  // Needs the number set above, and the room that expectChanges() reserved.
  change(*node);
  free = {std::move(node), true};
  return number;
}

/// After expectChanges(); the number's place in the table must be in memory.
template <class Entry>
void NodeTree<Entry>::removeNode(const Node& node) {
  // Copied, because clearing the slot destroys the node behind the reference.
  const std::uint32_t number = node.number;
  const std::uint64_t place = 2 * std::uint64_t{number};
  storage_.drop(node);
  slot(number) = {};
  table_.at(place) = table_.at(1);
  table_.at(place + 1) = 0;
  table_.at(1) = number;
}

/// One operation changes a few nodes on each level.
template <class Entry>
void NodeTree<Entry>::expectChanges() {
  // Room for eight nodes a level. change() must not throw, so its push_back may never need memory.
  // Growing to twice the capacity keeps repeated calls from reallocating each time.
  constexpr std::size_t most = 8 * (maxLevel + 1);
  if (changed_.capacity() - changed_.size() < most) {
    changed_.reserve(2 * changed_.capacity() + most);
  }
  storage_.expectDrops(most);
}

template <class Entry>
void NodeTree<Entry>::change(Node& node) noexcept {
  if (!node.isChanged) {
    node.isChanged = true;
    changed_.push_back(node.number);
  }
}

// ---- Ways through the tree

template <class Entry>
auto NodeTree<Entry>::pathTo(const OrderKey& key) -> Path {
  // The steps lead from the root to a leaf, each with the branch taken. The root must exist. The
  // leaf's index is only a 0 that find() replaces.
  Path path;
  Node* at = &node(root_);
  while (at->level > 0) {
    const std::size_t index = at->branchOf(key);
    path.steps[path.length++] = {at, index};
    at = &below(*at, index);
  }
  path.steps[path.length++] = {at, 0};
  return path;
}

/// Splits what is full on the way, so that the last node can take one more.
template <class Entry>
auto NodeTree<Entry>::pathWithRoom(const OrderKey& key) -> Path {
  if (root_ == 0) {
    root_ = insertNode(std::make_unique<Node>());
  }
  // The root has no parent to take a second half, so it first gets one; the loop below then splits
  // it like any other child.
  if (node(root_).count() >= capacityOf(node(root_))) {
    raise();
  }
  Path path;
  Node* at = &node(root_);
  while (at->level > 0) {
    std::size_t index = at->branchOf(key);
    const Node& child = below(*at, index);
    // Splitting on the way down means that the parent always has room for one more branch, and a
    // split never has to go back up.
    if (child.count() >= capacityOf(child)) {
      split(*at, index);
      // The key may now belong to the new right half.
      index = at->branchOf(key);
    }
    path.steps[path.length++] = {at, index};
    at = &below(*at, index);
  }
  path.steps[path.length++] = {at, 0};
  // So that putIn() can insert without allocating.
  if (at->entries.size() == at->entries.capacity()) {
    at->entries.reserve(2 * at->entries.size() + 4);
  }
  return path;
}

template <class Entry>
const Entry* NodeTree<Entry>::known(std::uint32_t id) {
  const std::uint32_t number = nodeOf_.get(id);
  if (number == 0) {
    return nullptr;
  }
  const Node& leaf = node(number);
  const auto entry = std::ranges::find(leaf.entries, id, &Entry::id);
  // The pointer returned below holds only until the leaf changes, which is why add() and remove()
  // copy the entry. A table that names a leaf without it is damaged.
  if (entry == leaf.entries.end()) {
    throw TreeFailure{};
  }
  return &*entry;
}

template <class Entry>
auto NodeTree<Entry>::find(const Entry& known) -> Path {
  // The way is sought by key, not through the table of objects, because a change needs the parents
  // too. Both must lead to the same object.
  Path path = pathTo(known.key());
  auto& [leaf, index] = path.last();
  index = leaf->entryFrom(known.key());
  if (index == leaf->entries.size() || leaf->entries[index].id != known.id) {
    throw TreeFailure{};
  }
  return path;
}

template <class Entry>
bool NodeTree<Entry>::holds(const Entry& entry) {
  const Entry* const found = known(entry.id);
  return found && *found == entry;
}

// ---- Splitting and merging: the same objects in other nodes

/// A new root above the old one.
template <class Entry>
void NodeTree<Entry>::raise() {
  const Node& old = node(root_);
  if (old.level == maxLevel) {
    throw TreeFailure{};
  }
  auto higher = std::make_unique<Node>();
  higher->level = old.level + 1;
  // The zero key is the lowest there is, so this one branch covers all keys.
  higher->branches.push_back({OrderKey{}, old.box(), root_});
  root_ = insertNode(std::move(higher));
  ++version_;
  ++division_;
}

template <class Entry>
void NodeTree<Entry>::split(Node& parent, std::size_t index) {
  Node& left = below(parent, index);
  // Of 101 entries 50 stay and 51 move. The least capacity of 2 keeps both halves from being
  // empty.
  const auto middle = static_cast<std::ptrdiff_t>(left.count() / 2);
  auto made = std::make_unique<Node>();
  Node& right = *made;
  right.level = left.level;
  if (left.level == 0) {
    right.entries.reserve(left.entries.size());
    right.entries.assign(left.entries.begin() + middle, left.entries.end());
    // Only fetches the places in the table, so that the second loop cannot fail.
    for (const Entry& entry : right.entries) {
      nodeOf_.at(entry.id);
    }
  } else {
    right.branches.assign(left.branches.begin() + middle, left.branches.end());
  }
  parent.branches.reserve(std::max<std::size_t>(branchCapacity, parent.branches.size()) + 1);
  const std::uint32_t number = insertNode(std::move(made));
  // From here on nothing can fail.
  OrderKey begin;
  if (left.level == 0) {
    left.entries.erase(left.entries.begin() + middle, left.entries.end());
    for (const Entry& entry : right.entries) {
      nodeOf_.at(entry.id) = number;
    }
    begin = right.entries.front().key();
  } else {
    left.branches.erase(left.branches.begin() + middle, left.branches.end());
    begin = right.branches.front().begin;
  }
  // The left box may shrink, but both together cover what it covered before, so nothing above the
  // parent changes.
  parent.branches[index].box = left.box();
  parent.branches.insert(parent.branches.begin() + static_cast<std::ptrdiff_t>(index) + 1,
                         {begin, right.box(), number});
  change(left);
  change(parent);
  ++version_;
  ++division_;
}

/// Puts what is behind the branch `index + 1` to what is behind `index`, if it fits well.
template <class Entry>
bool NodeTree<Entry>::merge(Node& parent, std::size_t index) {
  Node& left = below(parent, index);
  Node& right = below(parent, index + 1);
  // The limit of three quarters leaves room, so that the next few additions do not split the node
  // again: with a capacity of 101 at most 75 entries are put together.
  if (left.count() + right.count() > capacityOf(left) * 3 / 4) {
    return false;
  }
  table_.at(1);
  table_.at(2 * std::uint64_t{right.number});
  if (left.level == 0) {
    left.entries.reserve(left.entries.size() + right.entries.size());
    for (const Entry& entry : right.entries) {
      nodeOf_.at(entry.id);
    }
  } else {
    left.branches.reserve(left.branches.size() + right.branches.size());
  }
  // From here on nothing can fail.
  if (left.level == 0) {
    for (const Entry& entry : right.entries) {
      nodeOf_.at(entry.id) = left.number;
    }
    left.entries.insert(left.entries.end(), right.entries.begin(), right.entries.end());
  } else {
    // The parent's key has decided so far what goes to the right node, so it remains the border
    // between the two groups.
    right.branches.front().begin = parent.branches[index + 1].begin;
    left.branches.insert(left.branches.end(), right.branches.begin(), right.branches.end());
  }
  parent.branches[index].box.extend(parent.branches[index + 1].box);
  parent.branches.erase(parent.branches.begin() + static_cast<std::ptrdiff_t>(index) + 1);
  change(left);
  change(parent);
  // Comes last, since it destroys the node whose content was just copied.
  removeNode(right);
  ++version_;
  ++division_;
  return true;
}

/// Merges nodes that have become small, from where the key is up to the root.
template <class Entry>
void NodeTree<Entry>::tidy(const OrderKey& key) noexcept {
  try {
    // Reserves anew, as the operation before has used some of the room. Whatever throws here does
    // so before a merge has changed anything, so giving up leaves a whole tree.
    expectChanges();
    Path path = pathTo(key);
    for (std::size_t step = path.length - 1; step > 0; --step) {
      const Node& small = *path.steps[step].node;
      // With a capacity of 101 a node counts as small from 25 down. If it is larger, or does not
      // merge, its parent has lost no branch and the levels above need no look.
      if (small.count() > capacityOf(small) / 4) {
        break;
      }
      Node& parent = *path.steps[step - 1].node;
      const std::size_t index = path.steps[step - 1].index;
      const bool merged = (index + 1 < parent.branches.size() && merge(parent, index)) ||
                          (index > 0 && merge(parent, index - 1));
      if (!merged) {
        break;
      }
    }
    // A root with a single branch only lengthens every path, so its child takes over, repeatedly
    // if need be.
    while (node(root_).level > 0 && node(root_).branches.size() == 1) {
      const Node& old = node(root_);
      const Node& only = below(old, 0);
      table_.at(1);
      table_.at(2 * std::uint64_t{old.number});
      root_ = only.number;
      removeNode(old);
      ++version_;
      ++division_;
    }
  } catch (...) {  // small nodes do no harm
  }
}

// ---- Changes

template <class Entry>
void NodeTree<Entry>::takeOut(Path& path) noexcept {
  Node* at = path.last().node;
  const auto entry = at->entries.begin() + static_cast<std::ptrdiff_t>(path.last().index);
  const Box gone = entry->box();
  at->entries.erase(entry);
  change(*at);
  for (std::size_t step = path.length - 1; step > 0; --step) {
    const auto& [parent, index] = path.steps[step - 1];
    Box& known = parent->branches[index].box;
    // A box strictly inside set no edge. In a box from 0 to 10 both ways, removing (5, 5) ends
    // here, while removing (10, 5) may move the right edge and has the box computed again.
    if (known.surrounds(gone)) {
      break;
    }
    const Box box = path.steps[step].node->box();
    if (box == known) {
      break;
    }
    known = box;
    change(*parent);
  }
}

template <class Entry>
void NodeTree<Entry>::putIn(Path& path, const Entry& entry) noexcept {
  Node* at = path.last().node;
  // Looked up only now, because takeOut() may have removed an earlier entry from the same leaf.
  const std::size_t index = at->entryFrom(entry.key());
  at->entries.insert(at->entries.begin() + static_cast<std::ptrdiff_t>(index), entry);
  change(*at);
  for (std::size_t step = path.length - 1; step > 0; --step) {
    const auto& [parent, branch] = path.steps[step - 1];
    Box box = parent->branches[branch].box;
    box.extend(entry.box());
    // The boxes above contain this one, so they need no change either.
    if (box == parent->branches[branch].box) {
      break;
    }
    parent->branches[branch].box = box;
    change(*parent);
  }
}

template <class Entry>
bool NodeTree<Entry>::add(const Entry& entry) {
  const Entry* const found = known(entry.id);
  if (found && *found == entry) {
    return false;
  }
  const auto old = found ? std::optional(*found) : std::nullopt;
  expectChanges();
  std::uint32_t& number = nodeOf_.at(entry.id);
  // Must come before the old entry is looked up: splits on this way move entries and would make an
  // earlier path wrong. takeOut() merges nothing, so this path stays good until putIn().
  Path to = pathWithRoom(entry.key());
  if (old) {
    Path from = find(*old);
    // From here on nothing can fail.
    takeOut(from);
  }
  putIn(to, entry);
  number = to.last().node->number;
  ++version_;
  // Only a move can leave a node small. Merging waits until the path to the new entry is no longer
  // needed.
  if (old) {
    tidy(old->key());
  }
  return true;
}

template <class Entry>
bool NodeTree<Entry>::remove(std::uint32_t id) {
  const Entry* const found = known(id);
  if (!found) {
    return false;
  }
  const Entry old = *found;
  expectChanges();
  std::uint32_t& number = nodeOf_.at(id);
  Path path = find(old);
  // From here on nothing can fail.
  takeOut(path);
  // 0 means that there is no such object, which is what known() tests.
  number = 0;
  ++version_;
  tidy(old.key());
  return true;
}

template <class Entry>
void NodeTree<Entry>::setCapacity(std::uint32_t capacity) {
  // 0 asks for the usual number. Otherwise at least 2, so that a split has two halves with
  // something in them, and at most what fits into the largest node.
  capacity_ = capacity == 0 ? Entry::usualCapacity
                            : std::clamp(capacity, 2u, largestNode / Entry::storedSize);
}

// ---- The stored form

template <class Entry>
void NodeTree<Entry>::read(ByteReader& reader) {
  root_ = reader.take<std::uint32_t>();
  table_.read(reader);
  nodeOf_.read(reader);
}

template <class Entry>
void NodeTree<Entry>::write(ByteWriter& writer) {
  // A number is in the list twice when its node was removed and the number given to another.
  // Sorting brings the two together.
  std::ranges::sort(changed_);
  changed_.erase(std::ranges::unique(changed_).begin(), changed_.end());
  std::erase_if(changed_, [this](std::uint32_t number) {  // gone, or stored since
    const Node* node = slot(number).node.get();
    return !node || !node->isChanged;
  });
  std::array<std::byte, ObjectFile::maxObjectSize> bytes;
  for (const std::uint32_t number : changed_) {
    Node& node = *slot(number).node;
    ByteWriter content(bytes.data());
    writeNode(node, content);
    const PartLink link = storage_.write(node, std::span(bytes).first(content.size()));
    const std::uint64_t place = 2 * std::uint64_t{number};
    // The links are known only once the nodes are written, so the tables follow after the loop.
    table_.at(place) = link.place;
    table_.at(place + 1) = link.checksum;
  }
  writer.put<std::uint32_t>(root_);
  table_.write(writer);
  nodeOf_.write(writer);
}

// The bodies of the template are in this file alone, so each kind of entry used elsewhere must be
// instantiated here.
template class NodeTree<PointEntry>;
template class NodeTree<RectangleEntry>;

}  // namespace surveyjob::geometry
