// What holds for every persistent class, tested from a list of its attributes:
//
//   TEST(VectorTest, FollowsTheCommonRules) {
//     ClassRules<VectorC>()
//         .text(16, &VectorC::setVectorId, &VectorC::getVectorId)
//         .reference(&VectorC::setBasePoint, &VectorC::getBasePoint)
//         .value(&VectorC::setH, &VectorC::getH, 1.5F)
//         .check();
//   }
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <type_traits>
#include <vector>

#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "support/memory_storage.h"

namespace surveyjob::test {

template <class T>
class ClassRules {
public:
  // A value that no new object has. The getter is null for what can't be read so.
  ClassRules& attribute(std::function<void(T&)> set, std::function<bool(T const&)> has) {
    attributes_.push_back({std::move(set), std::move(has)});
    return *this;
  }
  template <class Parameter, class Result>
  ClassRules& value(void (T::*set)(Parameter), Result (T::*get)() const,
                    std::type_identity_t<std::decay_t<Parameter>> value) {
    return attribute([=](T& object) { (object.*set)(value); },
                     [=](T const& object) { return (object.*get)() == value; });
  }
  // A text of at most `limit` characters.
  template <class Character>
  ClassRules& text(std::size_t limit, void (T::*set)(Character const*),
                   Character const* (T::*get)() const) {
    const std::basic_string<Character> longest(limit, 'x');
    refusals_.push_back({20027, [=](T& object) { (object.*set)((longest + longest[0]).c_str()); }});
    return attribute([=](T& object) { (object.*set)(longest.c_str()); },
                     [=](T const& object) { return (object.*get)() == longest; });
  }
  template <class Target>
  ClassRules& reference(void (T::*set)(ODM::d_RefC<Target> const&),
                        ODM::d_RefC<Target> const& (T::*get)() const) {
    refusals_.push_back({20015, [=, this](T& object) { (object.*set)(referenceInto<Target>(b)); }});
    references_.push_back([=](T const& object) { return (object.*get)().is_null(); });
    return attribute(
        [=, this](T& object) { (object.*set)(referenceInto<Target>(a)); },
        [=, this](T const& object) { return (object.*get)() == referenceInto<Target>(a); });
  }
  // A word of flags whose highest bit is `highest`.
  template <class Word>
  ClassRules& flags(void (T::*modify)(Word, Word), Word (T::*get)() const,
                    std::uint32_t highest = 0x80000000) {
    const Word bits = static_cast<Word>(highest | 2);
    return attribute([=](T& object) { (object.*modify)(bits | 1, 1); },
                     [=](T const& object) { return (object.*get)() == bits; });
  }
  template <class Get, class Peek, class Set>
  ClassRules& result(Get get, Peek peek, Set set, std::uint32_t capacity = 15000) {
    results_.push_back([=](T& object) {
      EXPECT_EQ((object.*peek)(), nullptr);
      ODM::GenericResultC* const first = (object.*get)("first");
      EXPECT_EQ((object.*get)("second"), first);
      EXPECT_STREQ(first->getResultType(), "first");
      EXPECT_EQ(first->getCapacity(), capacity);
      (object.*set)(nullptr);
      EXPECT_EQ((object.*peek)(), nullptr);
    });
    return attribute([=](T& object) { (object.*set)(new ODM::GenericResultC("result", capacity)); },
                     [=](T const& object) {
                       ODM::GenericResultC const* const result = (object.*peek)();
                       return result != nullptr && std::string(result->getResultType()) == "result";
                     });
  }

  // Assignment marks nothing, except in classes that say so.
  void check(bool assignmentMarks = false) {
    using State = ODM::d_ObjectC::State;
    T full;  // transient: it accepts anything
    for (std::size_t i = 0; i < attributes_.size(); ++i) {
      SCOPED_TRACE("attribute " + std::to_string(i));
      EXPECT_FALSE(attributes_[i].has(full));
      attributes_[i].set(full);
      EXPECT_TRUE(attributes_[i].has(full));
    }
    T assigned;
    assigned = full;
    const std::unique_ptr<ODM::d_ObjectC> clone(full.clone());
    expectAll(T(full), "copy");
    expectAll(assigned, "assigned");
    expectAll(static_cast<T const&>(*clone), "clone");
    EXPECT_EQ(clone->getState(), State::unsaved);

    ODM::d_TransactionC transaction;
    transaction.begin();
    T* const stored = ODM::createObject<T>(&a.database, T());  // a copy: a new job would not enter
    T* const copied = ODM::createObject<T>(&a.database, full);
    T* const imported = ODM::createObject<T>(&b.database, full);
    for (auto const& isNull : references_) {
      EXPECT_FALSE(isNull(*copied));
      EXPECT_TRUE(isNull(*imported));
    }
    transaction.checkpoint();
    for (auto const& [error, call] : refusals_) {
      EXPECT_EQ(errorOf([&] { call(*stored); }), error);
      EXPECT_EQ(stored->getState(), State::clean);
    }
    for (auto const& testResult : results_) {
      testResult(*stored);
      EXPECT_EQ(stored->getState(), State::modified);
      stored->mark_clean();
    }
    const ODM::d_ObjectC::ObjectIdC id = stored->getObjectId();
    *stored = full;
    EXPECT_EQ(stored->getState(), assignmentMarks ? State::modified : State::clean);
    EXPECT_EQ(stored->getObjectId(), id);
    expectAll(*stored, "assigned to a stored one");
    for (Attribute const& each : attributes_) {
      stored->mark_clean();
      each.set(*stored);
      EXPECT_EQ(stored->getState(), State::modified);
    }
    transaction.commit();

    transaction.begin();
    expectAll(*ODM::d_RefC<T>(ODM::d_Ref_AnyC(id)).ptr(), "read");
  }

  MemoryStorages storages;
  MemoryJob a{storages, "A"};
  MemoryJob b{storages, "B"};

private:
  struct Attribute {
    std::function<void(T&)> set;
    std::function<bool(T const&)> has;
  };

  template <class Target>
  static ODM::d_RefC<Target> referenceInto(MemoryJob const& job) {
    return ODM::d_RefC<Target>(ODM::d_Ref_AnyC(ODM::d_ObjectC::ObjectIdC(
        job.database.getRegistryHandle(), ODM::ClassTraits<Target>::id, 77)));
  }
  void expectAll(T const& object, char const* which) const {
    for (std::size_t i = 0; i < attributes_.size(); ++i) {
      EXPECT_TRUE(attributes_[i].has(object)) << which << ", attribute " << i;
    }
  }

  std::vector<Attribute> attributes_;
  std::vector<std::pair<std::uint32_t, std::function<void(T&)>>> refusals_;
  std::vector<std::function<bool(T const&)>> references_;
  std::vector<std::function<void(T&)>> results_;
};

}  // namespace surveyjob::test
