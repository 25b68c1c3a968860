// What holds for the attributes of every class through its handle, tested from a list of them: what
// is set is read back from the object, from its copies, and from the job that was opened again;
// what is refused changes nothing.
//
//   class GroupTest : public HandleRulesTest {};
//
//   TEST_F(GroupTest, KeepsWhatIsSet) {
//     expectKept<CodeGroupFamily>(&DbCodeGroupC::CreateCodeGroup,
//                                 {text(32, &DbCodeGroupC::SetName, &DbCodeGroupC::GetName),
//                                  flags(&DbCodeGroupC::ModifyStatus, &DbCodeGroupC::GetStatus)});
//   }
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <vector>

#include "interface/stored_job.h"
#include "object_layer/core/database.h"
#include "object_layer/core/object.h"

namespace surveyjob::test {

template <class Object>
struct Attribute {
  std::function<void(Object&)> set;  // to a value that no new object has
  std::function<bool(const Object&)> has;
  std::uint32_t error = 0;  // 0: nothing is refused
  std::function<void(Object&)> setWrong = nullptr;
};

class HandleRulesTest : public StoredJobTest {
protected:
  template <class Object, class Parameter, class Value>
  static Attribute<Object> value(void (Object::*set)(Parameter), Value (Object::*get)() const,
                                 std::type_identity_t<std::decay_t<Parameter>> value) {
    return {[=](Object& object) { (object.*set)(value); },
            [=](const Object& object) { return (object.*get)() == value; }};
  }
  /// A text of at most `limit` characters.
  template <class Object, class Character>
  static Attribute<Object> text(std::size_t limit, void (Object::*set)(const Character*),
                                const Character* (Object::*get)() const) {
    const std::basic_string<Character> longest(limit, 'x');
    return {[=](Object& object) { (object.*set)(longest.c_str()); },
            [=](const Object& object) { return (object.*get)() == longest; },
            ODM::ERR_Text_Too_Long,
            [=](Object& object) { (object.*set)((longest + longest[0]).c_str()); }};
  }
  /// The wrong one is of another database.
  template <class Object, class Reference>
  Attribute<Object> reference(void (Object::*set)(const Reference&),
                              Reference (Object::*get)() const,
                              const std::type_identity_t<Reference>& reference) {
    return {[=](Object& object) { (object.*set)(reference); },
            [=](const Object& object) { return isSame((object.*get)(), reference); },
            ODM::ERR_Foreign_Reference,
            [=, foreign = foreignTo(reference)](Object& object) { (object.*set)(foreign); }};
  }
  /// A word of flags, all of which are stored.
  template <class Object, class Word>
  static Attribute<Object> flags(void (Object::*modify)(Word, Word), Word (Object::*get)() const,
                                 std::type_identity_t<Word> bits = static_cast<Word>(~Word{1})) {
    return {[=](Object& object) { (object.*modify)(bits | 1, 1); },
            [=](const Object& object) { return (object.*get)() == bits; }};
  }
  /// Data of many values, which are copied as a whole: one that no default has tells them apart.
  template <class Object, class Data, class Part>
  static Attribute<Object> data(void (Object::*set)(const Data&), Data (Object::*get)() const,
                                const std::type_identity_t<Data>& data, Part part) {
    return {[=](Object& object) { (object.*set)(data); },
            [=](const Object& object) {
              return std::invoke(part, (object.*get)().GetImpl()) ==
                     std::invoke(part, data.GetImpl());
            }};
  }

  /// A generic result that belongs to the object. What null does to it, classes differ in.
  enum class Null { isIgnored, removes };
  template <class Object>
  static Attribute<Object> result(ODM::DbGenericResultC* (Object::*get)(const char*),
                                  const ODM::DbGenericResultC* (Object::*peek)() const,
                                  void (Object::*set)(ODM::DbGenericResultC*),
                                  Null null = Null::isIgnored) {
    return {[=](Object& object) {
              ODM::DbGenericResultC given("type", 4096);
              given.SetVariant("n", ODM::DbVariantC(ODM::DbVariantC::VT_Long, 5, 0));
              (object.*set)(&given);
              if (null == Null::isIgnored) {
                (object.*set)(nullptr);
              }
              EXPECT_STREQ((object.*get)("another type")->GetResultType(), "type");
            },
            [=](const Object& object) {
              ODM::DbVariantC value;
              const ODM::DbGenericResultC* const found = (object.*peek)();
              return found && found->GetVariant("n", value) && value.GetLongVal() == 5;
            }};
  }

  /// The first object of a class in the job as it is open now.
  template <class Family>
  typename Family::Reference first() {
    typename Family::Reference found;
    commit([&] {
      typename Family::Iterator iterator;
      typename Family::Extent(&job->database).SetupIterator(nullptr, iterator);
      found = iterator.GetElement();
    });
    return found;
  }
  /// By unique id, whatever the database.
  static bool isSame(const ODM::DbRefAnyC& one, const ODM::DbRefAnyC& two) {
    return one.API::BaseC::GetImpl() && implOf(one).hasNumberOf(implOf(two));
  }
  /// A reference of the same class into another job.
  template <class Reference>
  Reference foreignTo(const Reference&) {
    return referenceTo<Reference>(other_.database, 1);
  }

  /// The table is for an object that the storage accepts once all of it is set. Afterwards the job
  /// has been opened again.
  template <class Family, class Object = typename Family::Object>
  void expectKept(Object* (*create)(ODM::DbDatabaseC*, const Object*),
                  const std::vector<Attribute<std::type_identity_t<Object>>>& attributes) {
    SCOPED_TRACE(typeid(Object).name());
    const auto expectAll = [&](const Object& object, const char* which) {
      for (std::size_t i = 0; i < attributes.size(); ++i) {
        EXPECT_TRUE(attributes[i].has(object)) << "attribute " << i << " of " << which;
      }
    };
    Object made;
    for (std::size_t i = 0; i < attributes.size(); ++i) {
      EXPECT_FALSE(attributes[i].has(made)) << "a new object has attribute " << i;
      attributes[i].set(made);
    }
    expectAll(made, "the object");
    expectAll(Object(made), "a copy");
    if constexpr (!std::is_same_v<Family, ODM::ZNTMeasurementFamily>) {  // these are not assigned
      Object assigned;
      assigned = made;
      expectAll(assigned, "an assigned object");
    }
    const std::unique_ptr<ODM::DbObjectC> clone(made.Clone());
    expectAll(dynamic_cast<const Object&>(*clone), "a clone");

    std::uint32_t id = 0;
    typename Family::Reference stored;
    commit([&] {
      stored = create(&job->database, &made);
      expectAll(*stored.Ptr(), "an object in a job");
    });
    commit([&] { id = stored->GetUniqueId(); });
    reopen();
    commit([&] {
      Object& found = *referenceTo<typename Family::Reference>(job->database, id).Ptr();
      expectAll(found, "the stored object");
      for (std::size_t i = 0; i < attributes.size(); ++i) {
        if (attributes[i].setWrong) {
          EXPECT_EQ(errorOf([&] { attributes[i].setWrong(found); }), attributes[i].error) << i;
        }
      }
      EXPECT_EQ(found.DbObjectC::GetImpl()->getState(), ODM::d_ObjectC::State::clean);
      expectAll(found, "an object that refused others");
    });
  }

private:
  template <class Reference>
  static Reference referenceTo(const ODM::DbDatabaseC& database, std::uint32_t id) {
    ODM::DbRefAnyC any;
    any.GetImpl()->setObjectId(
        {database.GetImpl()->getRegistryHandle(), Reference().GetImpl()->classId, id});
    return Reference(any);
  }
  static ODM::d_Ref_AnyC& implOf(const ODM::DbRefAnyC& reference) {
    return *reference.DbRefAnyC::GetImpl();
  }

  StoredJob other_{directory, "OTHER", Make::yes};
};

}  // namespace surveyjob::test
