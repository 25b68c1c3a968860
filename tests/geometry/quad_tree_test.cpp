// The quad tree beside a plain list, in memory and from its file.
#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <memory>
#include <set>
#include <vector>

#include "platform/file.h"
#include "support/disk.h"
#include "support/process.h"

namespace surveyjob::test {
namespace {

using namespace GMP;

// Makes random changes to a quad tree and to a plain map and expects the same answers from both.
// Pair does this in memory: each step changes both sides or queries them, and then moves the
// running walks on by one object. The other tests store the tree and judge the file with readAll,
// after interrupted writes, failed disk calls and overwritten bytes. They expect either an error
// or exactly the points of a stored state. The rest covers disk traffic, refused coordinates and
// iterators that outlive their tree.
constexpr double infinite = std::numeric_limits<double>::infinity();

using FilePtr = RefCountPtrC<DataFileC>;

std::string pathOf(const std::string& name) {
  return testDirectory() + name;
}

FilePtr newFile(const std::string& name) {
  const FilePtr file = new DataFileC;
  EXPECT_EQ(file->Create(pathOf(name).c_str()), 0);
  return file;
}

// The corners must be in order, x1 <= x2 and y1 <= y2, as both methods rely on it. A point has
// equal corners.
struct Rectangle {
  std::uint32_t type;  // 1: a point
  double x1, y1, x2, y2;

  // Borders belong to the rectangle: 0 to 1 and 1 to 2 overlap, because 1 <= 1 holds both ways.
  bool overlaps(const Rectangle& other) const {
    return x1 <= other.x2 && other.x1 <= x2 && y1 <= other.y2 && other.y1 <= y2;
  }
  // For each axis one of the two gaps is positive if the place lies outside, and 0 wins if it lies
  // inside. From (5, 6) to a square from 0 to 2 the gaps are 3 and 4, the distance 5.
  double distance(double x, double y) const {
    return std::hypot(std::max({0.0, x1 - x, x - x2}), std::max({0.0, y1 - y, y - y2}));
  }
};
using Rectangles = std::map<std::uint32_t, Rectangle>;

QuadTreePointC pointOf(std::uint32_t id, double x, double y) {
  QuadTreePointC point;
  point.SetObjectID(id);
  point.SetCoords(x, y);
  return point;
}

EnvelopeC envelopeOf(const Rectangle& rectangle) {
  EnvelopeC envelope;
  envelope.SetXYCoords(rectangle.x1, rectangle.y1, rectangle.x2, rectangle.y2);
  return envelope;
}

QuadTreeRectC rectOf(std::uint32_t id, const Rectangle& rectangle) {
  QuadTreeRectC rect;
  rect.SetObjectID(id);
  rect.SetType(static_cast<QuadTreeObjectC::TypeT>(rectangle.type));
  rect.SetEnvelope(envelopeOf(rectangle));
  return rect;
}

// Walks to the end. Next gives 0 for an object, a positive result at the end and a negative one
// for an error, so the check after the loop tells a finished walk from a broken one.
std::vector<std::uint32_t> found(QuadTreeIteratorC& iterator) {
  std::vector<std::uint32_t> ids;
  QuadTreeObjectC object;
  ResultT result;
  while ((result = iterator.Next(object)) == 0) {
    ids.push_back(object.GetObjectID());
  }
  EXPECT_GT(result, 0);
  return ids;
}

/// A tree and a list that get the same changes, and walks that go on meanwhile.
class Pair {
public:
  // With types equal to 1 the pair works with points, otherwise with rectangles. The tree is only
  // referred to and must outlive the pair.
  Pair(QuadTreeC& tree, std::uint32_t types, std::uint32_t seed)
      : tree_(tree), types_(types), random_(seed) {}

  void step() {
    const unsigned action = random_() % 100;
    // Of 100 steps about 50 add, 40 remove, 6 start a walk and 4 compare. Below 20 objects every
    // step adds, so remove never meets an empty list.
    if (action < 50 || list_.size() < 20) {
      add();
    } else if (action < 90) {
      remove();
    } else if (action < 96) {
      startWalk(action < 93);
    } else {
      compare(action < 98);
    }
    walk();
  }
  // Works out the answer from the list first, then ticks off what the tree returns. The order is
  // checked by distance alone, since objects at the same distance may come in either order.
  void compare(bool byDistance) {
    QuadTreeIteratorC iterator;
    const Rectangle query = anyRectangle();
    const double x = coordinate(), y = coordinate();
    ask(iterator, query, byDistance, x, y);
    // A multiset, because several objects can be equally far away and each distance has to be met
    // once for each of them.
    std::multiset<double> distances;
    std::set<std::uint32_t> expected;
    for (const auto& [id, object] : list_) {
      if ((object.type & types_) != 0 && object.overlaps(query)) {
        expected.insert(id);
        distances.insert(object.distance(x, y));
      }
    }
    QuadTreeObjectC object;
    double distance = 0;
    auto nearest = distances.begin();
    std::size_t count = 0;
    while (iterator.Next(object, &distance) == 0) {
      // Fails for an object that does not belong here and also for one that comes a second time.
      // It also keeps nearest from running past the end, as both sets started with one entry for
      // each object.
      ASSERT_EQ(expected.erase(object.GetObjectID()), 1u);
      ASSERT_EQ(object.GetType(), static_cast<int>(list_[object.GetObjectID()].type));
      if (byDistance) {
        ASSERT_DOUBLE_EQ(distance, *nearest++);
      }
      ++count;
    }
    ASSERT_TRUE(expected.empty()) << expected.size() << " missing, " << count << " found";
    if (byDistance) {
      // After a reset the same iterator must give the whole answer again.
      iterator.Reset();
      ASSERT_EQ(found(iterator).size(), count);
    }
  }
  std::size_t size() const { return list_.size(); }

private:
  struct Running {
    QuadTreeIteratorC iterator;
    std::set<std::uint32_t> expected;  // untouched objects that have not come yet
    std::set<std::uint32_t> gone;      // removed and not there again
    std::set<std::uint32_t> touched;
  };

  double coordinate() {
    // Some places are crowded, some far away, and zero lies in the middle.
    switch (random_() % 8) {
      case 0:
        return static_cast<double>(random_() % 5);
      case 1:
        return (random_() % 1000 - 500.0) * 1e-9;
      case 2:
        return random_() % 50 == 0 ? (random_() % 3 - 1.0) * 1e300 : -1e6;
      default:
        return (random_() % 2000000) / 1000.0 - 1000;
    }
  }
  Rectangle anyRectangle() {
    const double x = coordinate(), y = coordinate();
    // The width is a power of two from 0.25 to 2048. The height is 0, 1 or 2 times the width, so
    // flat rectangles occur too.
    const double width = std::ldexp(1.0, static_cast<int>(random_() % 14) - 2);
    return {0, x, y, x + width, y + width * (random_() % 3)};
  }
  // Sends the same question either as a search for the closest objects or as a plain query, so
  // that callers can check both against one expectation.
  void ask(QuadTreeIteratorC& iterator, const Rectangle& query, bool byDistance, double x,
           double y) {
    ASSERT_EQ(byDistance ? tree_.GetClosestObjects(types_, envelopeOf(query),
                                                   Point3DC(x, y, GetQuietNAN4Double()), iterator)
                         : tree_.QueryObjects(types_, envelopeOf(query), iterator),
              0);
  }

  void add() {
    // Two ids in three are below 5000 and soon repeat, which tests replacing. The others use the
    // full range of the generator.
    const std::uint32_t id = random_() % 3 != 0 ? random_() % 5000 : random_();
    Rectangle object = anyRectangle();
    // The shift comes after the remainder, so the type is 1, 2, 4, 8 or 16. Type 1 is not in the
    // mask 30 used for rectangles, and queries with that mask must leave such objects out.
    object.type = types_ == 1 ? 1 : 1u << random_() % 5;
    if (types_ == 1) {
      object.x2 = object.x1;
      object.y2 = object.y1;
    }
    const auto old = list_.find(id);
    // Adding a point whose id is already there moves it, so points need no case of their own. A
    // rectangle that exists is replaced through UpdateObject with its old and new form.
    if (types_ == 1) {
      ASSERT_EQ(tree_.AddObject(pointOf(id, object.x1, object.y1)), 0);
    } else if (old != list_.end()) {
      ASSERT_EQ(tree_.UpdateObject(rectOf(id, old->second), rectOf(id, object)), 0);
    } else {
      ASSERT_EQ(tree_.AddObject(rectOf(id, object)), 0);
    }
    list_[id] = object;
    touch(id, false);
  }
  void remove() {
    // Takes the first id at or above a random one and falls back to the lowest id if there is
    // none. The list must not be empty.
    auto object = list_.lower_bound(random_() % 5000);
    if (object == list_.end()) {
      object = list_.begin();
    }
    const std::uint32_t id = object->first;
    // The coordinates do not matter.
    ASSERT_EQ(tree_.RemoveObject(types_ == 1 ? static_cast<QuadTreeObjectC>(pointOf(id, 1, 2))
                                             : rectOf(id, {0, 1, 2, 3, 4})),
              0);
    list_.erase(object);
    touch(id, true);
  }
  // Keeps the running walks fair after a change. A changed object need not come any more, but it
  // may. A removed one must not come until it is added again.
  void touch(std::uint32_t id, bool isGone) {
    for (const auto& running : running_) {
      running->expected.erase(id);
      running->touched.insert(id);
      if (isGone) {
        running->gone.insert(id);
      } else {
        running->gone.erase(id);
      }
    }
  }
  void startWalk(bool byDistance) {
    // At most four walks run at once, which limits the work of each step.
    if (running_.size() >= 4) {
      return;
    }
    // The walk is held by pointer, so its iterator stays at the same address while the vector
    // grows or shrinks.
    running_.push_back(std::make_unique<Running>());
    const Rectangle query = anyRectangle();
    ask(running_.back()->iterator, query, byDistance, coordinate(), coordinate());
    for (const auto& [id, object] : list_) {
      if ((object.type & types_) != 0 && object.overlaps(query)) {
        running_.back()->expected.insert(id);
      }
    }
  }
  // Moves each walk on by one object, so that changes to the tree fall between the calls to Next.
  // An object has to be expected or touched since the start. At the end, nothing untouched may be
  // missing.
  void walk() {
    for (std::size_t i = 0; i < running_.size(); ++i) {
      Running& running = *running_[i];
      QuadTreeObjectC object;
      if (running.iterator.Next(object) == 0) {
        const std::uint32_t id = object.GetObjectID();
        ASSERT_FALSE(running.gone.contains(id));
        ASSERT_TRUE(running.expected.erase(id) == 1 || running.touched.contains(id));
      } else {
        ASSERT_TRUE(running.expected.empty());
        // Erasing moves the next walk to place i. The decrement makes the loop visit that place
        // again, and for i = 0 it wraps around and the loop's increment brings it back to 0.
        running_.erase(running_.begin() + static_cast<std::ptrdiff_t>(i--));
      }
    }
  }

  QuadTreeC& tree_;
  std::uint32_t types_;
  std::mt19937 random_;
  Rectangles list_;
  std::vector<std::unique_ptr<Running>> running_;
};

TEST(QuadTree, AnswersLikeAList) {
  const FilePtr file = newFile("list");
  auto tree = std::make_unique<QuadTreeC>(file.get());
  ASSERT_EQ(tree->Store(), 0);
  const std::uint32_t root = tree->GetID();
  // Both pairs work on one tree, so changes to rectangles must not show up among the points, nor
  // the other way round.
  Pair points(*tree, 1, 1), rectangles(*tree, 30, 2);
  const std::uint32_t capacities[] = {1, 5, 0, 0xFFFFFFFF};
  for (int i = 0; i < 50000; ++i) {
    // Every 12500 steps the node capacity changes for both kinds while the tree is full of
    // objects. The extremes 0 and 0xFFFFFFFF must work as well.
    if (i % 12500 == 0) {
      tree->SetNumObjectsPerNode(1, capacities[i / 12500]);
      tree->SetNumObjectsPerNode(30, capacities[i / 12500]);
    }
    ASSERT_NO_FATAL_FAILURE(points.step()) << i;
    ASSERT_NO_FATAL_FAILURE(rectangles.step()) << i;
    if (i % 1000 == 0) {
      ASSERT_EQ(tree->Store(), 0);
    }
    if (i % 5000 == 4999) {
      // From the file, node by node; the walks of the tree before are at their end.
      QuadTreeIteratorC left;
      ASSERT_EQ(tree->QueryObjects(1, EnvelopeC(), left), 0);
      ASSERT_EQ(tree->Store(), 0);
      // Storing must not change the id of the tree, as it is the only thing needed to load it
      // again.
      ASSERT_EQ(tree->GetID(), root);
      // This tree knows only the file, so its count shows that the last Store wrote everything.
      QuadTreeC other;
      ASSERT_EQ(other.Load(root, file.get()), 0);
      QuadTreeIteratorC all;
      ASSERT_EQ(other.QueryObjects(1, EnvelopeC(), all), 0);
      ASSERT_EQ(found(all).size(), points.size());
    }
  }
}

/// The ids of all points, or nothing when a part of the tree can't be read.
bool readAll(DataFileC& file, std::uint32_t root, std::set<std::uint32_t>& ids) {
  QuadTreeC tree;
  QuadTreeIteratorC iterator;
  // A successful Load does not settle it: a damaged node may only show up when the walk gets
  // there.
  if (tree.Load(root, &file) != 0 || tree.QueryObjects(1, EnvelopeC(), iterator) != 0) {
    return false;
  }
  QuadTreeObjectC object;
  ResultT result;
  ids.clear();
  while ((result = iterator.Next(object)) == 0) {
    ids.insert(object.GetObjectID());
  }
  return result > 0;
}

TEST(QuadTree, KillsLeaveWhatWasStored) {
  const FilePtr file = newFile("tree-cuts");
  const std::string copy = pathOf("tree-cuts-copy");
  QuadTreeC tree(file.get());
  tree.SetSecurityLevel(2);
  ASSERT_EQ(tree.Store(), 0);
  Random random(6);
  // Makes at most 200 changes. The limit is drawn anew for each turn, so most runs end much
  // earlier. Removing a point that is not there has to succeed as well. In the end ids holds what
  // the tree itself reports just before it is stored.
  const auto changeAndStore = [&random](QuadTreeC& tree, std::set<std::uint32_t>& ids) {
    for (unsigned i = 0; i < 1 + random() % 200; ++i) {
      const std::uint32_t id = random() % 3000;
      const QuadTreePointC point = pointOf(id, random() % 1000, random() % 1000);
      ASSERT_EQ(random() % 3 == 0 ? tree.RemoveObject(point) : tree.AddObject(point), 0);
      ids.insert(id);
    }
    QuadTreeIteratorC iterator;
    ASSERT_EQ(tree.QueryObjects(1, EnvelopeC(), iterator), 0);
    const auto left = found(iterator);
    ids = std::set(left.begin(), left.end());
    ASSERT_EQ(tree.Store(), 0);
  };

  // Taken before the events are recorded, so it begins with the file as it is after the first,
  // empty Store.
  DiskImage image(pathOf("tree-cuts"));
  // Each entry pairs the number of disk events so far with the ids stored by then. The first
  // stands for the empty tree before any event.
  std::vector<std::pair<std::size_t, std::set<std::uint32_t>>> history{{0, {}}};
  std::vector<DiskEvent> events;
  {
    TestDisk disk;
    std::set<std::uint32_t> ids;
    for (int i = 0; i < 25; ++i) {
      const std::size_t before = disk.events().size();
      ASSERT_NO_FATAL_FAILURE(changeAndStore(tree, ids));
      history.emplace_back(disk.events().size(), ids);
      const auto all = disk.events();
      // One Store may make the disk flush at most once, however many nodes it writes.
      ASSERT_LE(std::count_if(all.begin() + static_cast<std::ptrdiff_t>(before), all.end(),
                              [](const DiskEvent& event) {
                                return event.call == platform::FileCall::flush ||
                                       event.call == platform::FileCall::writeFlushed;
                              }),
                1);
    }
    events = disk.events();
  }
  std::size_t done = 0;
  int damaged = 0, sound = 0;
  for (std::size_t event = 0; event <= events.size(); ++event) {
    // Moves on to the last Store whose events have all been applied. With entries at 0, 12 and 30
    // events, event 20 gives done = 1, and the entry at 30 is the one under way.
    while (done + 1 < history.size() && history[done + 1].first <= event) {
      ++done;
    }
    const auto& next = history[std::min(done + 1, history.size() - 1)].second;
    // The first round is a kill, the other two are power cuts that draw on the random generator.
    for (int cut = 0; cut < 3; ++cut) {
      putFile(copy, cut == 0 ? image.afterKill() : image.afterPowerCut(random));
      const FilePtr again = new DataFileC;
      ASSERT_EQ(again->Open(copy.c_str()), 0);
      std::set<std::uint32_t> ids;
      // Only the power can take a part from a tree, and then it is noticed.
      if (!readAll(*again, tree.GetID(), ids)) {
        ASSERT_NE(cut, 0) << event;
        ++damaged;
        continue;
      }
      ++sound;
      // Either the last finished Store or the one under way must be there in full, never a
      // mixture.
      ASSERT_TRUE(ids == history[done].second || ids == next) << event << " " << cut;
      // Now and then the tree found after a kill is changed and stored, to show that it can be
      // worked on and not just read.
      if (cut == 0 && event % 8 == 0) {
        QuadTreeC other;
        ASSERT_EQ(other.Load(tree.GetID(), again.get()), 0);
        ASSERT_NO_FATAL_FAILURE(changeAndStore(other, ids));
        std::set<std::uint32_t> stored;
        ASSERT_TRUE(readAll(*again, tree.GetID(), stored) && stored == ids);
      }
    }
    if (event < events.size()) {
      image.apply(events[event]);
    }
  }
  // Without this limit the test would pass even if nearly every power cut made the tree
  // unreadable.
  EXPECT_LT(damaged, sound / 4);
}

TEST(QuadTree, StoresAgainAfterAFailure) {
  const FilePtr file = newFile("tree-failing");
  QuadTreeC tree(file.get());
  ASSERT_EQ(tree.Store(), 0);
  Random random(7);
  std::set<std::uint32_t> ids, stored;
  for (int i = 0; i < 300; ++i) {
    for (int k = 0; k < 20; ++k) {
      const std::uint32_t id = random() % 5000;
      ASSERT_EQ(tree.AddObject(pointOf(id, random() % 1000, random() % 1000)), 0);
      ids.insert(id);
    }
    TestDisk disk;
    // Picks one of the first twenty disk calls to fail. A Store that needs fewer calls succeeds,
    // so both outcomes occur.
    disk.failAt(1 + random() % 20, platform::FileError::diskFull, random() % 1000);
    std::set<std::uint32_t> found;
    // After a failed Store the file must still give the points of the last good one. The tree
    // keeps its unsaved changes, so the next good Store brings the file up to all of ids.
    if (tree.Store() == 0) {
      stored = ids;
    }
    ASSERT_TRUE(readAll(*file, tree.GetID(), found)) << i;
    ASSERT_TRUE(found == stored) << i;
  }
  ASSERT_EQ(tree.Store(), 0);
  ASSERT_TRUE(readAll(*file, tree.GetID(), stored) && stored == ids);
}

TEST(QuadTree, DamageIsNoticed) {
  const FilePtr file = newFile("tree-damaged");
  const std::string copy = pathOf("tree-damaged-copy");
  QuadTreeC tree(file.get());
  Random random(8);
  std::set<std::uint32_t> ids;
  for (std::uint32_t id = 0; id < 5000; ++id) {
    ASSERT_EQ(tree.AddObject(pointOf(id, random() % 1000, random() % 1000)), 0);
    ids.insert(id);
  }
  ASSERT_EQ(tree.Store(), 0);
  const Bytes sound = getFile(pathOf("tree-damaged"));
  for (int round = 0; round < 300; ++round) {
    Bytes bytes = sound;
    for (unsigned i = 0; i < 1 + random() % 20; ++i) {
      // Leaves the first 64 bytes alone, as the file still has to open below.
      bytes[64 + random() % (bytes.size() - 64)] = static_cast<char>(random());
    }
    putFile(copy, bytes);
    const FilePtr damaged = new DataFileC;
    ASSERT_EQ(damaged->Open(copy.c_str()), 0);
    std::set<std::uint32_t> found;
    ASSERT_TRUE(!readAll(*damaged, tree.GetID(), found) || found == ids);
    QuadTreeC other;
    if (other.Load(tree.GetID(), damaged.get()) == 0) {
      // Changes to a damaged tree may succeed or fail, so their results are dropped. What counts
      // is that they return at all.
      for (std::uint32_t id = 0; id < 5100; id += 10) {
        static_cast<void>(other.AddObject(pointOf(id, 5, 5)));
        static_cast<void>(other.RemoveObject(pointOf(id + 3, 5, 5)));
      }
      static_cast<void>(other.Store());
    }
  }
}

/// Counts what is read and written.
struct Traffic : ScopedHook {
  // Counts the call and returns an empty verdict, so that it goes ahead as usual.
  Verdict before(const platform::FileEvent&) override {
    ++calls;
    return {};
  }
  void after(const platform::FileEvent&, platform::FileError, std::size_t transferred) override {
    bytes += transferred;
  }

  std::size_t calls = 0, bytes = 0;
};

TEST(QuadTree, SizeHardlyMatters) {
  std::size_t calls[2], bytes[2];
  for (const int large : {0, 1}) {
    const std::string name = large ? "large" : "small";
    const std::uint32_t count = large ? 1000000 : 10000;
    std::uint32_t root;
    {
      const FilePtr file = newFile(name);
      QuadTreeC tree(file.get());
      Random random(9);
      // The side grows with the root of the count, 1000 for 10000 points and 10000 for a million.
      // That leaves one point for every 100 square units in both trees.
      const double width = std::sqrt(count) * 10;  // the same density
      for (std::uint32_t id = 1; id <= count; ++id) {
        ASSERT_EQ(tree.AddObject(pointOf(id, 5e5 + random() * 0x1p-32 * width,
                                         5.4e6 + random() * 0x1p-32 * width)),
                  0);
      }
      const Traffic traffic;
      ASSERT_EQ(tree.Store(), 0);
      EXPECT_LT(traffic.calls, count / 40) << "one for each node and page";
      root = tree.GetID();
    }
    // The first tree and its file are gone by now, so everything has to be read anew. Counting
    // starts before the file is opened and covers that too.
    const Traffic traffic;
    const FilePtr file = new DataFileC;
    ASSERT_EQ(file->Open(pathOf(name).c_str()), 0);
    QuadTreeC tree;
    ASSERT_EQ(tree.Load(root, file.get()), 0);
    QuadTreeIteratorC iterator;
    EnvelopeC envelope;
    // A square of 100 by 100 units holds about 100 points at this density.
    envelope.SetXYCoords(5e5 + 300, 5.4e6 + 300, 5e5 + 400, 5.4e6 + 400);
    ASSERT_EQ(tree.QueryObjects(1, envelope, iterator), 0);
    EXPECT_NEAR(static_cast<double>(found(iterator).size()), 100, 40);
    ASSERT_EQ(tree.GetClosestObjects(1, EnvelopeC(), Point3DC(5e5 + 700, 5.4e6 + 100, 0), iterator),
              0);
    // Takes only the three nearest points and leaves the walk unfinished, so a search that reads
    // the whole tree first would show in the traffic.
    for (int i = 0; i < 3; ++i) {
      QuadTreeObjectC object;
      ASSERT_EQ(iterator.Next(object), 0);
    }
    ASSERT_EQ(tree.AddObject(pointOf(count + 1, 5e5 + 50, 5.4e6 + 800)), 0);
    ASSERT_EQ(tree.Store(), 0);
    ASSERT_EQ(file->Close(), 0);
    calls[large] = traffic.calls;
    bytes[large] = traffic.bytes;
  }
  // A hundred times as many points may cost at most three times the calls and bytes.
  EXPECT_LE(calls[1], 3 * calls[0]);
  EXPECT_LE(bytes[1], 3 * bytes[0]);
}

TEST(QuadTree, RefusesWhatIsNotFinite) {
  QuadTreeC tree;
  EXPECT_LT(tree.Store(), 0) << "no file";
  ASSERT_EQ(tree.AddObject(pointOf(7, 1, 2)), 0);
  for (const double bad : {infinite, -infinite, GetQuietNAN4Double()}) {
    // Point 7 is already there, and the refusal must leave it where it was. The query at (1, 2)
    // below checks that.
    EXPECT_EQ(tree.AddObject(pointOf(7, bad, 2)), NotFinite);
    EXPECT_EQ(tree.AddObject(pointOf(8, 1, bad)), NotFinite);
    EXPECT_EQ(tree.UpdateObject(pointOf(7, 1, 2), pointOf(7, 1, bad)), NotFinite);
  }
  EXPECT_EQ(tree.AddObject(QuadTreeRectC()), NotFinite);
  QuadTreeIteratorC iterator;
  // A default point is refused as the place to search from, while a default envelope is a valid
  // query for everything.
  EXPECT_EQ(tree.GetClosestObjects(1, EnvelopeC(), Point3DC(), iterator), NotFinite);
  EnvelopeC there;
  there.SetXYCoords(1, 2, 1, 2);
  ASSERT_EQ(tree.QueryObjects(1, there, iterator), 0);
  EXPECT_EQ(found(iterator), std::vector<std::uint32_t>{7});

  // A point and a rectangle of type 1 may have the same id.
  ASSERT_EQ(tree.AddObject(rectOf(7, {1, 5, 5, 6, 6})), 0);
  // Finds the point by its id alone, as it lies at (1, 2) and not at (0, 0). The update may also
  // give it a new id.
  ASSERT_EQ(tree.UpdateObject(pointOf(7, 0, 0), pointOf(9, 3, 3)), 0);
  ASSERT_EQ(tree.QueryObjects(1, EnvelopeC(), iterator), 0);
  EXPECT_EQ(found(iterator), std::vector<std::uint32_t>{9});
  // Mask 1 asks for points. Mask 3 asks for rectangles, even those of type 1, so point 9 does not
  // come.
  ASSERT_EQ(tree.QueryObjects(3, EnvelopeC(), iterator), 0);
  EXPECT_EQ(found(iterator), std::vector<std::uint32_t>{7});
}

TEST(QuadTree, IteratorOutlivesIt) {
  QuadTreeIteratorC iterator;
  QuadTreeObjectC object;
  EXPECT_GT(iterator.Next(object), 0);
  {
    QuadTreeC tree;
    for (std::uint32_t id = 0; id < 1000; ++id) {
      // All points lie at one place, where no split can separate them.
      ASSERT_EQ(tree.AddObject(pointOf(id, 1, 1)), 0);
    }
    ASSERT_EQ(tree.QueryObjects(1, EnvelopeC(), iterator), 0);
    EXPECT_EQ(iterator.Next(object), 0);
  }
  // When the tree is gone the walk is simply at its end, without an error, and a reset does not
  // bring it back.
  EXPECT_GT(iterator.Next(object), 0);
  iterator.Reset();
  EXPECT_GT(iterator.Next(object), 0);
}

}  // namespace
}  // namespace surveyjob::test
