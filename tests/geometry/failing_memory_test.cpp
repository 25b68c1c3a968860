// Memory that runs out at any moment: what was stored stays, and it goes on afterwards.
#include <gtest/gtest.h>
#include <surveyjob/geometry.h>

#include <set>
#include <string>

#include "platform/file.h"
#include "support/failing_memory.h"
#include "support/process.h"

namespace surveyjob::test {
namespace {

using namespace GMP;

using FilePtr = RefCountPtrC<DataFileC>;
using Ids = std::set<std::uint32_t>;

// Gives each round an empty file. The result of the removal does not matter, as there may be
// nothing to remove. EXPECT is used because ASSERT cannot stand in a function that returns a
// value.
FilePtr newFile(const std::string& path) {
  const FilePtr file = new DataFileC;
  (void)platform::removeFile(path);
  EXPECT_EQ(file->Create(path.c_str()), 0);
  return file;
}

// 97 and 89 have no common factor, so two numbers share a place only if they differ by a multiple
// of 8633. The consecutive numbers used here, up to 5000, all lie apart.
ResultT add(QuadTreeC& tree, std::uint32_t id) {
  QuadTreePointC point;
  point.SetObjectID(id);
  point.SetCoords(id % 97, id % 89);
  return tree.AddObject(point);
}

/// What a walk through the stored map finds. Each object is then found by its number, too.
Ids stored(const QuadTreeC& tree, DataFileC& file) {
  // A second tree, loaded from the file by the number of the first, so that what is found was
  // really stored and not just held in memory.
  QuadTreeC loaded;
  QuadTreeIteratorC iterator;
  EXPECT_EQ(loaded.Load(tree.GetID(), &file), 0);
  EXPECT_EQ(loaded.QueryObjects(1, EnvelopeC(), iterator), 0);
  Ids ids;
  QuadTreeObjectC object;
  ResultT result;
  while ((result = iterator.Next(object)) == 0) {
    ids.insert(object.GetObjectID());
  }
  // Next() gives 0 for an object, a positive value at the end and a negative one for an error, so
  // this tells a finished walk from a broken one.
  EXPECT_GT(result, 0);
  for (const std::uint32_t id : ids) {
    QuadTreePointC point;
    // The number alone is given, without coordinates: the object must be found through the table
    // of numbers.
    point.SetObjectID(id);
    EXPECT_EQ(loaded.RemoveObject(point), 0);
  }
  iterator.Reset();
  // Each number was removed once, so an object that stood in the map twice, which the set of
  // numbers would hide, is still there and shows up now.
  EXPECT_GT(iterator.Next(object), 0) << object.GetObjectID();
  return ids;
}

// Lets the first allocation fail, then the second and so on, until the change gets through without
// a failure. Thus each allocation in it has had its turn.
TEST(FailingMemory, LeavesAMapThatCanBeStored) {
  const std::string path = testDirectory() + "memory-map";
  bool failed = true;
  for (std::uint64_t allocation = 1; failed; ++allocation) {
    SCOPED_TRACE(allocation);
    const FilePtr file = newFile(path);
    QuadTreeC tree(file.get());
    Ids ids;
    for (std::uint32_t id = 1; id <= 200; ++id) {
      ASSERT_EQ(add(tree, id), 0);
      ids.insert(id);
    }
    ASSERT_EQ(tree.Store(), 0);
    // Added but not yet stored: the failure must spare this one as well as the 200 in the file.
    ASSERT_EQ(add(tree, 201), 0);
    ids.insert(201);
    // Its number is so large that the tables grow by several levels.
    ResultT result = 0;
    failed = failingAt(allocation, [&] { result = add(tree, 5'000'000); });
    ASSERT_EQ(result, failed ? OutOfMemory : 0);
    if (!failed) {
      ids.insert(5'000'000);
    }
    // Storing after the failure must work and must leave no trace of the object that was refused.
    ASSERT_EQ(tree.Store(), 0);
    ASSERT_EQ(stored(tree, *file), ids);
  }
}

// The same walk through all allocations, but with the failure in Store() itself, while half of the
// objects are in the file and half are new.
TEST(FailingMemory, WhileAMapIsStoredCostsNothing) {
  const std::string path = testDirectory() + "memory-store";
  bool failed = true;
  for (std::uint64_t allocation = 1; failed; ++allocation) {
    SCOPED_TRACE(allocation);
    const FilePtr file = newFile(path);
    QuadTreeC tree(file.get());
    // Few objects to a node make many nodes, and so more to store and more moments for a failure.
    tree.SetNumObjectsPerNode(1, 4);
    Ids ids;
    const auto addMore = [&] {
      // The next number follows from the count, which works as long as no object is lost. An
      // ASSERT in here leaves only the lambda, so callers check for it.
      for (std::uint32_t i = 0; i < 1'000; ++i) {
        const std::uint32_t id = static_cast<std::uint32_t>(ids.size() + 1);
        ASSERT_EQ(add(tree, id), 0);
        ids.insert(id);
      }
    };
    ASSERT_NO_FATAL_FAILURE(addMore());
    ASSERT_EQ(tree.Store(), 0);
    ASSERT_NO_FATAL_FAILURE(addMore());
    ResultT result = 0;
    failed = failingAt(allocation, [&] { result = tree.Store(); });
    ASSERT_EQ(result, failed ? OutOfMemory : 0);
    // Harm from a half-finished Store() may show only when later ones use the file again, so the
    // map has to grow and be stored several times more.
    for (int round = 0; round < 3; ++round) {
      ASSERT_NO_FATAL_FAILURE(addMore());
      ASSERT_EQ(tree.Store(), 0);
      ASSERT_EQ(stored(tree, *file), ids);
    }
  }
}

// Each segment starts where the one before ended, 20,000 in all, enough for the geometry to be
// saved in parts.
TEST(FailingMemory, LeavesNoPartOfALargeGeometry) {
  const std::string path = testDirectory() + "memory-parts";
  const FilePtr file = newFile(path);
  Polyline2DC line;
  LineC segment;
  for (int i = 0; i < 20'000; ++i) {
    ASSERT_EQ(segment.Create(Point3DC(i, i % 7, i), Point3DC(i + 1, (i + 1) % 7, i + 1)), 0);
    ASSERT_EQ(line.AddSegment(segment), 0);
  }
  SegmentsPartManagerC manager;
  manager.SetDataFile(file.get());
  ASSERT_EQ(line.SaveSegments(manager), 0);
  // Saving and removing once brings the file to the size this line needs and leaves the room free.
  // Only then is the size measured.
  ASSERT_EQ(manager.RemoveAllParts(), 0);
  std::uint64_t before = 0, after = 0;
  ASSERT_EQ(platform::fileSize(path, before), platform::FileError::none);
  bool failed = true;
  for (std::uint64_t allocation = 1; failed; ++allocation) {
    SCOPED_TRACE(allocation);
    ResultT result = 0;
    failed = failingAt(allocation, [&] { result = line.SaveSegments(manager); });
    ASSERT_EQ(result, failed ? OutOfMemory : 0);
  }
  ASSERT_EQ(platform::fileSize(path, after), platform::FileError::none);
  // The last round saved the whole line, so it must have fitted into the free room. Parts left
  // behind by the failed rounds would have taken some of it and made the file grow.
  EXPECT_EQ(after, before);
}

}  // namespace
}  // namespace surveyjob::test
