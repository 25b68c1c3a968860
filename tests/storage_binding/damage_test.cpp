// Jobs whose files somebody has damaged.
#include <cstdint>
#include <string>

#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/core/extent.h"
#include "object_layer/survey/application.h"
#include "storage_binding/database_fixture.h"
#include "support/disk.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

/// How many steps a walk by name takes that looks for the points of each transformation.
std::uint32_t countSteps(d_DatabaseC& job, SortorderEnumT order) {
  // A damaged index may lead in a circle, so the walk gives up here. The limit is ten times the
  // 10000 that the test accepts, so a circle shows as a failed expectation and not as a program
  // that hangs.
  constexpr std::uint32_t mostSteps = 100000;
  std::uint32_t steps = 0;
  // An error is an end of the walk too: the steps taken until then are returned.
  try {
    const SortCriterionC<TransformationC> byName(order, ReferenceSystemTypes::SC_NAME);
    d_IteratorC<TransformationC> all;
    d_ExtentC<TransformationC>(&job).setup_iterator(&byName, all);
    for (d_RefC<TransformationC> each; steps < mostSteps && all.next(each); ++steps) {
      (void)each->getControlPointPairSet().cardinality();
    }
  } catch (const DbErrorC&) {
  }
  return steps;
}

}  // namespace

// An index may lead back to where the walk was.
TEST_F(DatabaseTest, WalksEndWhateverByteIsDamaged) {
  auto job = newJob();
  inTransaction([&] {
    for (int i = 0; i < 12; ++i) {
      createObject<TransformationC>(&job->database, std::to_wstring(i).c_str(), 0, 0u, nullptr);
    }
  });
  // Closes the job, so that the file is read and later overwritten while this test has no
  // connection to it.
  job = nullptr;
  const std::string path = directory + "JOB.X18";
  const Bytes whole = getFile(path);
  for (std::size_t at = 0; at < whole.size(); ++at) {
    if (whole[at] == 0) {
      continue;
    }
    // Each round starts from the whole file, so that exactly one byte is wrong at a time. Flipping
    // its lowest bit turns 0x41 into 0x40, for example.
    Bytes damaged = whole;
    damaged[at] ^= 1;
    putFile(path, damaged);
    // The job may refuse to open, or the transaction may fail; both are accepted as long as the
    // error is a DbErrorC.
    try {
      OpenJob open(directory, "JOB");
      inTransaction([&] {
        for (const SortorderEnumT order : {SO_Ascending, SO_Descending}) {
          EXPECT_LT(countSteps(open.database, order), 10000u) << at;
        }
      });
    } catch (const DbErrorC&) {
    }
  }
}

// What begins anew each time is no walk, however often it happens.
TEST_F(DatabaseTest, SearchesNeverCountAsAWalk) {
  const auto job = newJob();
  inTransaction([&] {
    for (int i = 0; i < 3; ++i) {
      createObject<ApplicationC>(&job->database, L"A", 0, 15000u);
    }
  });
  inTransaction([&] {
    const d_ExtentC<ApplicationC> extent(&job->database);
    const ApplTypeFilterC filter(15000, false);
    const SortCriterionC<ApplicationC> byNumber;
    // The search with CT_Greater needs an application that comes after this one in the order of
    // byNumber, so a single application would not do.
    const d_RefC<ApplicationC> first = extent.select_element(&filter);
    d_IteratorC<ApplicationC> found;
    extent.select(&filter, nullptr, found);
    for (int i = 0; i < 10000; ++i) {
      ASSERT_TRUE(extent.find(found, *first.ptr(), &byNumber, CT_Greater)) << i;
    }
    for (int i = 0; i < 10000; ++i) {
      ASSERT_TRUE(extent.find(found, *first.ptr(), &byNumber, CT_Equal)) << i;
    }
    for (int i = 0; i < 10000; ++i) {
      ASSERT_NO_THROW(found.reset()) << i;
    }
  });
}

// Large geometries stand in a file of their own.
TEST_F(DatabaseTest, FeaturesTellWhyTheirGeometryCanNotBeRead) {
  auto job = newJob();
  d_ObjectC::ObjectIdC id;
  inTransaction([&] {
    const FeatureC::GeometryPtrC geometry(new GMP::Polyline2DC);
    auto& line = static_cast<GMP::Polyline2DC&>(*geometry);
    // Segment i runs from (i, 0, 0) to (i + 1, 0, 0): the 2000 segments join into one line that
    // ends at (2000, 0, 0).
    for (int i = 0; i < 2000; ++i) {
      GMP::LineC segment;
      segment.Create({i * 1.0, 0, 0}, {i + 1.0, 0, 0});
      line.AddSegment(segment);
    }
    auto* const feature = createObject<FeatureC>(&job->database);
    feature->setFeatureId(L"road");
    feature->setGeometry(geometry);
    d_TransactionC::current()->checkpoint();
    id = feature->getObjectId();
  });
  job = nullptr;
  const std::string path = directory + "JOB.X24";
  Bytes bytes = getFile(path);
  // Only this file is cut short. The others still hold the feature, so it is found by its id and
  // the failure comes from its geometry.
  bytes.resize(bytes.size() / 2);
  putFile(path, bytes);
  const OpenJob open(directory, "JOB");
  inTransaction([&] {
    const d_RefC<FeatureC> road(open.database.getRegistryHandle(), id.getUniqueId());
    try {
      (void)road.ptr();
      // Reached only when the reference could be loaded in spite of the damage.
      ADD_FAILURE();
    } catch (const LogicalErrorC& error) {
      EXPECT_EQ(error.GetKind(), ERR_Invalid_Reference);
      EXPECT_NE(std::string(error.what())
                    .find("Cannot read geometry reference; KV7_FEATURE.GetGeometry() returns 3334"),
                std::string::npos)
          << error.what();
    }
  });
}
