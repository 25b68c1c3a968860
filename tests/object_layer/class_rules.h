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
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "object_layer/core/generic_result.h"
#include "object_layer/core/object.h"
#include "object_layer/error_of.h"
#include "support/memory_storage.h"

namespace surveyjob::test {

/// The test itself. It knows nothing of the class, so that it is compiled once.
class AnyClassRules {
public:
  /// Assignment marks nothing, except in classes that say so.
  void check(bool assignmentMarks = false);

protected:
  using Object = ODM::d_ObjectC;
  using ObjectPtr = std::unique_ptr<Object>;

  // One attribute with its class erased: set stores the test value, and has tells whether exactly
  // that value is there. Both must work repeatedly and on different objects.
  struct Attribute {
    std::function<void(Object&)> set;
    std::function<bool(const Object&)> has;
  };
  // A call that must fail with this error on an object stored in job a, leaving its state
  // untouched.
  struct Refusal {
    std::uint32_t error;
    std::function<void(Object&)> call;
  };
  // Access to one result object: get may create it, peek only looks and gives null when there is
  // none, and set replaces it or, with null, removes it.
  struct Result {
    std::function<ODM::GenericResultC*(Object&, const char* type)> get;
    std::function<const ODM::GenericResultC*(const Object&)> peek;
    std::function<void(Object&, ODM::GenericResultC*)> set;
    std::uint32_t capacity;
  };

  // Protected and not virtual: nobody can delete through this base, and the derived template is
  // final.
  ~AnyClassRules() = default;
  // These four hooks are all the base needs from the concrete class. The objects passed in must
  // really be of that class, because the overrides cast without checking.
  virtual ObjectPtr make() const = 0;
  virtual ObjectPtr copy(const Object& object) const = 0;
  virtual void assign(Object& target, const Object& source) const = 0;
  virtual Object* create(ODM::d_DatabaseC& database, const Object& source) const = 0;

  static ODM::d_Ref_AnyC referenceInto(const MemoryJob& job, ODM::DomainClassIDEnumT classId);
  void addResult(const Result& result);

  // Must stay declared before both jobs: they are constructed from it, and members are destroyed
  // in reverse order, so it outlives them.
  MemoryStorages storages;
  MemoryJob a{storages, "A"};
  MemoryJob b{storages, "B"};
  std::vector<Attribute> attributes_;
  std::vector<Refusal> refusals_;
  std::vector<std::function<bool(const Object&)>> references_;  // whether it is null
  std::vector<Result> results_;

private:
  void checkResult(const Result& result, Object& object) const;
  void expectAll(const Object& object, const char* which) const;
};

// Turns typed member pointers into the untyped functions that the base stores. Each registering
// method returns the object itself, so calls chain until check runs them in the order registered.
template <class T>
class ClassRules final : public AnyClassRules {
public:
  // Owner is T, or the base of T that has the attribute.

  /// A value that no new object has.
  template <class Set, class Has>
  ClassRules& attribute(Set set, Has has) {
    // The closures capture by copy, since they run in check, long after the arguments of this call
    // are gone.
    attributes_.push_back(
        {[=](Object& object) { set(static_cast<T&>(object)); },
         [=](const Object& object) { return has(static_cast<const T&>(object)); }});
    return *this;
  }
  // type_identity_t keeps the last argument out of deduction, so Parameter comes from the setter
  // alone and the value converts to it: a plain 1 for a float setter becomes 1.0F. decay_t drops
  // const and reference, so that a copy is kept.
  template <class Owner, class Parameter, class Value>
  ClassRules& value(void (Owner::*set)(Parameter), Value (Owner::*get)() const,
                    std::type_identity_t<std::decay_t<Parameter>> value) {
    return attribute([=](T& object) { (object.*set)(value); },
                     [=](const T& object) { return (object.*get)() == value; });
  }
  /// A text of at most `limit` characters.
  template <class Owner, class Character>
  ClassRules& text(std::size_t limit, void (Owner::*set)(const Character*),
                   const Character* (Owner::*get)() const) {
    // With a limit of 16, sixteen characters must be stored whole and seventeen refused. The limit
    // must be at least 1: in an empty string longest[0] is the terminator, which would not
    // lengthen the text.
    const std::basic_string<Character> longest(limit, 'x');
    refusals_.push_back({ODM::ERR_Text_Too_Long, [=](Object& object) {
                           (static_cast<T&>(object).*set)((longest + longest[0]).c_str());
                         }});
    return attribute([=](T& object) { (object.*set)(longest.c_str()); },
                     [=](const T& object) { return (object.*get)() == longest; });
  }
  // Registers three things: a refusal for a reference into the other job, a null test for objects
  // that change jobs, and the ordinary attribute.
  template <class Target>
  ClassRules& reference(void (T::*set)(const ODM::d_RefC<Target>&),
                        const ODM::d_RefC<Target>& (T::*get)() const) {
    using Reference = ODM::d_RefC<Target>;
    // Both have the same class and number and differ only in the job. The stored object that meets
    // the refusals lives in a, so own fits it and foreign does not.
    const Reference own(referenceInto(a, Reference::classId));
    const Reference foreign(referenceInto(b, Reference::classId));
    refusals_.push_back({ODM::ERR_Foreign_Reference,
                         [=](Object& object) { (static_cast<T&>(object).*set)(foreign); }});
    references_.push_back(
        [=](const Object& object) { return (static_cast<const T&>(object).*get)().is_null(); });
    return attribute([=](T& object) { (object.*set)(own); },
                     [=](const T& object) { return (object.*get)() == own; });
  }
  /// A word of flags whose highest bit is `highest`.
  template <class Owner, class Word>
  ClassRules& flags(void (Owner::*modify)(Word, Word), Word (Owner::*get)() const,
                    std::uint32_t highest = 0x80000000) {
    // By default bits is 0x80000002; modify gets 0x80000003 and 1, and 0x80000002 must remain, so
    // a bit named in both arguments ends up cleared. For a narrower Word pass its own top bit: in
    // 16 bits the default would be cut down to 2, while 0x8000 gives 0x8002.
    const Word bits = static_cast<Word>(highest | 2);
    return attribute([=](T& object) { (object.*modify)(bits | 1, 1); },
                     [=](const T& object) { return (object.*get)() == bits; });
  }
  // Adds no refusal; addResult registers the entry both as a result and as an attribute, so it
  // also takes part in the copy and storage checks.
  template <class Get, class Peek, class Set>
  ClassRules& result(Get get, Peek peek, Set set, std::uint32_t capacity = 15000) {
    addResult(
        {[=](Object& object, const char* type) { return (static_cast<T&>(object).*get)(type); },
         [=](const Object& object) { return (static_cast<const T&>(object).*peek)(); },
         [=](Object& object, ODM::GenericResultC* result) {
           (static_cast<T&>(object).*set)(result);
         },
         capacity});
    return *this;
  }

private:
  ObjectPtr make() const override { return std::make_unique<T>(); }
  ObjectPtr copy(const Object& object) const override {
    return std::make_unique<T>(static_cast<const T&>(object));
  }
  void assign(Object& target, const Object& source) const override {
    // Both sides are cast so that the assignment operator of T runs; through Object only the base
    // part would be assigned.
    static_cast<T&>(target) = static_cast<const T&>(source);
  }
  Object* create(ODM::d_DatabaseC& database, const Object& source) const override {
    return ODM::createObject<T>(&database, static_cast<const T&>(source));
  }
};

}  // namespace surveyjob::test
