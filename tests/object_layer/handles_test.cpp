/*
 * Checks which classes get handles, that an owner keeps one handle and that the handle goes away
 * with its owner. The fixture puts in a maker for seven roles; a maker builds a Handle, which
 * keeps the number it was given and counts itself in living. The tests get handles from the create
 * functions or from GetApiBase and then look at the number and the count. The count is shared by
 * the tests, so each has to end with its handles destroyed.
 */
#include "object_layer/core/handles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <thread>
#include <vector>

#include "object_layer/catalogue/job.h"
#include "object_layer/core/database.h"
#include "object_layer/core/filter.h"
#include "object_layer/core/object.h"

using namespace ODM;

namespace {

std::atomic<int> living = 0;

struct Handle : API::BaseC {
  Handle(std::uint32_t handleNumber, API::ImplObjectC* object)
      : BaseC(object), number(handleNumber) {
    ++living;
  }
  ~Handle() override { --living; }
  std::uint32_t number;
};

struct Handles : testing::Test {
  static constexpr HandleRole roles[] = {
      HandleRole::object,        HandleRole::reference,  HandleRole::extent,  HandleRole::iterator,
      HandleRole::sortCriterion, HandleRole::filterList, HandleRole::database};
  Handles() {
    for (HandleRole role : roles) {
      setHandleMaker(role, [](std::uint32_t number, API::ImplObjectC* object) -> API::BaseC* {
        return new Handle(number, object);
      });
    }
  }
  // Makers are kept outside the fixture, so they are taken out again before another test runs.
  ~Handles() override {
    for (HandleRole role : roles) {
      setHandleMaker(role, nullptr);
    }
  }
};

}  // namespace

TEST_F(Handles, WhichClassesHaveWhich) {
  const auto madeFor = [](API::BaseC* (*create)(DomainClassIDEnumT, API::ImplObjectC*)) {
    std::string classes;
    // The position in the text is the class id: a '-' at 4 means that the function gave null for
    // class 4.
    for (DomainClassIDEnumT id = 0; id <= 35; ++id) {
      const std::unique_ptr<API::BaseC> handle(create(id, nullptr));
      classes += handle ? 'x' : '-';
    }
    return classes;
  };
  //                                     0123456789012345678901234567890123456
  EXPECT_EQ(madeFor(createApiRef), "-xxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxxx--");
  // Compared with createApiRef, classes 1 and 4 drop out: they get a handle for a reference but
  // none of the next three kinds.
  const std::string stored = "--xx-xxxxxxxxxxxxxxxxxxxxxxxxxxxxx--";
  EXPECT_EQ(madeFor(createApiExtent), stored);
  EXPECT_EQ(madeFor(createApiIterator), stored);
  EXPECT_EQ(madeFor(createApiSortCriterion), stored);
  EXPECT_EQ(madeFor(createApiFilterList), "--xx-x-x-------xx-xxxx-----xxxxx----");
  EXPECT_EQ(createApiRefForType(typeid(d_Ref_AnyC), nullptr), nullptr);
  const std::unique_ptr<API::BaseC> handle(createApiRefForType(typeid(d_RefC<FeatureC>), nullptr));
  EXPECT_EQ(static_cast<Handle*>(handle.get())->number, 19u);
}

TEST_F(Handles, TasksShareThatOfADatabase) {
  for (int round = 0; round < 100; ++round) {
    const d_DatabaseC database;
    std::array<API::BaseC*, 4> handles{};
    std::vector<std::thread> tasks;
    for (API::BaseC*& handle : handles) {
      tasks.emplace_back([&] { handle = database.GetApiBase(); });
    }
    for (std::thread& task : tasks) {
      task.join();
    }
    // Four tasks raced for the first handle. If more than one was made, the surplus must be gone
    // by now.
    ASSERT_EQ(living, 1);
    ASSERT_EQ(std::count(handles.begin(), handles.end(), database.GetApiBase()), 4);
  }
}

TEST_F(Handles, AnObjectHasOneOfItsOwn) {
  {
    const d_RefC<FeatureC> reference;
    API::BaseC* const handle = reference.GetApiBase();
    ASSERT_NE(handle, nullptr);
    EXPECT_EQ(reference.GetApiBase(), handle);
    EXPECT_EQ(handle->GetImpl(), &reference);
    EXPECT_EQ(static_cast<Handle*>(handle)->number, 19u);
    // The criterion is a temporary, so its handle is gone again when living is read below.
    EXPECT_EQ(SortCriterionC<FeatureC>().GetApiBase() == nullptr, false);
    EXPECT_EQ(DatabaseInfoC().GetApiBase(), nullptr);  // nobody makes handles for these
    EXPECT_EQ(living, 1);
    const JobC job;  // has no class id, but a class
    EXPECT_EQ(static_cast<Handle*>(job.GetApiBase())->number, 4u);
  }
  EXPECT_EQ(living, 0);
}
