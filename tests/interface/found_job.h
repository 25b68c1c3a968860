// A job that another program has written through handles before it was killed. This one must find
// all of it: by every filter, in every order, always against a plain loop over all objects.
//
//   const ChildProgram surveyor("surveyor of codes", [](ChildContext& context) {
//     return leaveJob(context, [](StoredJob& job) { commit([&] { ... }); });
//   });
//
//   struct FoundCodes : FoundJobTest {
//     FoundCodes() : FoundJobTest(surveyor) {}
//   };
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "interface/stored_job.h"
#include "object_layer/core/classes.h"
#include "object_layer/core/object.h"

namespace surveyjob::test {

/// What such a program does: it makes a job, says so, and waits for its end.
inline int leaveJob(ChildContext& context, void (*write)(StoredJob& job)) {
  StoredJob job(context.arguments[0], "JOB", Make::yes);
  write(job);
  context.counters[0] = 1;
  for (;;) {
    ::pause();
  }
}

class FoundJobTest : public testing::Test {
protected:
  using Numbers = std::vector<std::uint32_t>;

  explicit FoundJobTest(const ChildProgram& program) {
    const std::string directory = ownDirectory();
    ChildProcess child(program, {directory});
    EXPECT_TRUE(child.waitForCounter(0, 1));
    EXPECT_TRUE(child.kill());
    job = std::make_unique<StoredJob>(directory);
    transaction.Begin();
  }

  template <class Iterator>
  static Numbers numbersIn(Iterator& iterator) {
    Numbers numbers;
    for (typename Iterator::Reference each; iterator.Next(each);) {
      numbers.push_back(each->GetUniqueId());
    }
    return numbers;
  }

  /// How many orders a class has that need no filter: the last one of features is that by place.
  template <class Family>
  static constexpr std::uint32_t orders = ODM::ClassTraits<typename Family::Class>::sortCriteria -
                                          (std::is_same_v<Family, ODM::FeatureFamily> ? 1 : 0);

  template <class Family>
  Numbers allInOrder(ODM::SortorderEnumT order, std::uint32_t criterion) {
    const typename Family::SortCriterion sorting(order, criterion);
    typename Family::Iterator iterator;
    typename Family::Extent(&job->database).SetupIterator(&sorting, iterator);
    return numbersIn(iterator);
  }

  template <class Family>
  std::vector<typename Family::Reference> all() {
    std::vector<typename Family::Reference> found;
    for (const std::uint32_t number : allInOrder<Family>(ODM::SO_Ascending, 0)) {
      found.push_back(typename Family::Extent(&job->database).CreateRefForUniqueId(number));
    }
    return found;
  }

  /// Numbers from 2^31 on come first in every order.
  static std::int32_t numberOf(const ODM::DbRefAnyC& reference) {
    return static_cast<std::int32_t>(reference.GetImpl()->getObjectId().getUniqueId());
  }

  /// The key is what the objects are sorted by.
  template <class Family, class Key>
  void expectOrder(std::uint32_t criterion, Key key) {
    const typename Family::Extent extent(&job->database);
    Numbers numbers = allInOrder<Family>(ODM::SO_Ascending, criterion);
    EXPECT_EQ(numbers.size(), extent.Cardinality());
    EXPECT_TRUE(std::ranges::is_sorted(numbers, {}, [&](std::uint32_t number) {
      return key(*extent.CreateRefForUniqueId(number).Ptr());
    })) << criterion;
    std::ranges::reverse(numbers);
    EXPECT_EQ(allInOrder<Family>(ODM::SO_Descending, criterion), numbers) << criterion;
  }

  /// Whatever the order, the filter gives what a loop over all objects does. With a parent filter
  /// criterion 0 is the order of the parent's children.
  template <class Family, class Passes>
  void expectFound(const typename Family::Filter& filter, Passes passes,
                   std::uint32_t ofChildren = 0) {
    const typename Family::Extent extent(&job->database);
    for (const ODM::SortorderEnumT order : {ODM::SO_Ascending, ODM::SO_Descending}) {
      for (std::uint32_t criterion = 0; criterion < orders<Family>; ++criterion) {
        Numbers expected = allInOrder<Family>(order, criterion == 0 ? ofChildren : criterion);
        std::erase_if(expected, [&](std::uint32_t number) {
          return !passes(*extent.CreateRefForUniqueId(number).Ptr());
        });
        const typename Family::SortCriterion sorting(order, criterion);
        typename Family::Iterator iterator;
        extent.Select(&filter, &sorting, iterator);
        EXPECT_EQ(numbersIn(iterator), expected) << order << ' ' << criterion;
        EXPECT_EQ(extent.Count(&filter, &sorting), expected.size());
        EXPECT_EQ(extent.ExistsElement(&filter, &sorting), !expected.empty());
        const typename Family::Reference first = extent.SelectElement(&filter, &sorting);
        EXPECT_EQ(first.IsNull() ? 0 : first->GetUniqueId(), expected.empty() ? 0 : expected[0]);
      }
    }
  }

  std::unique_ptr<StoredJob> job;
  ODM::DbTransactionC transaction;
};

}  // namespace surveyjob::test
