/*
 * Runs one fixed sequence over the attributes, refusals, references and results registered
 * beforehand, reaching the concrete class only through stored functions and virtual hooks. A
 * transient object gets every attribute, then is copied, assigned and cloned. Stored objects in
 * jobs a and b next go through state checks within a first transaction. After its commit, a second
 * transaction resolves them by id and compares again. The steps depend on each other: each state
 * check needs the clean state left by the one before.
 */
#include "object_layer/class_rules.h"

#include "object_layer/core/transaction.h"

namespace surveyjob::test {

using State = ODM::d_ObjectC::State;

// The rules only compare this reference or ask whether it is null, and never resolve it, so number
// 77 needs no object behind it.
ODM::d_Ref_AnyC AnyClassRules::referenceInto(const MemoryJob& job,
                                             ODM::DomainClassIDEnumT classId) {
  return ODM::d_Ref_AnyC(ODM::d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), classId, 77));
}

void AnyClassRules::addResult(const Result& result) {
  results_.push_back(result);
  // The type text "result" serves as the marker: an object that merely exists under another type,
  // such as "first" in checkResult, does not count as present.
  attributes_.push_back({[=](Object& object) {
                           result.set(object, new ODM::GenericResultC("result", result.capacity));
                         },
                         [=](const Object& object) {
                           const ODM::GenericResultC* const present = result.peek(object);
                           return present && std::string(present->getResultType()) == "result";
                         }});
}

void AnyClassRules::checkResult(const Result& result, Object& object) const {
  EXPECT_EQ(result.peek(object), nullptr);
  // The first get creates the object and fixes its type; the second must return that same object
  // and ignore its own type argument.
  ODM::GenericResultC* const first = result.get(object, "first");
  EXPECT_EQ(result.get(object, "second"), first);
  EXPECT_STREQ(first->getResultType(), "first");
  EXPECT_EQ(first->getCapacity(), result.capacity);
  result.set(object, nullptr);
  EXPECT_EQ(result.peek(object), nullptr);
}

void AnyClassRules::expectAll(const Object& object, const char* which) const {
  for (std::size_t i = 0; i < attributes_.size(); ++i) {
    EXPECT_TRUE(attributes_[i].has(object)) << which << ", attribute " << i;
  }
}

void AnyClassRules::check(bool assignmentMarks) {
  const ObjectPtr full = make();  // transient: it accepts anything
  for (std::size_t i = 0; i < attributes_.size(); ++i) {
    SCOPED_TRACE("attribute " + std::to_string(i));
    // Without this check, a test value equal to the default would pass every later comparison even
    // if nothing were copied or stored.
    EXPECT_FALSE(attributes_[i].has(*full));
    attributes_[i].set(*full);
    EXPECT_TRUE(attributes_[i].has(*full));
  }
  const ObjectPtr assigned = make();
  assign(*assigned, *full);
  const ObjectPtr clone(full->clone());
  expectAll(*copy(*full), "copy");
  expectAll(*assigned, "assigned");
  expectAll(*clone, "clone");
  EXPECT_EQ(clone->getState(), State::unsaved);

  ODM::d_TransactionC transaction;
  transaction.begin();
  Object* const stored = create(a.database, *make());  // a copy: a new job would not enter
  Object* const copied = create(a.database, *full);
  Object* const imported = create(b.database, *full);
  // References into job a survive a copy within a, but become null when the object is created in
  // b.
  for (const auto& isNull : references_) {
    EXPECT_FALSE(isNull(*copied));
    EXPECT_TRUE(isNull(*imported));
  }
  // The refusals below expect a clean object, so the new objects' state has to be settled first. A
  // refused call must then leave it clean for the next one.
  transaction.checkpoint();
  for (const auto& [error, call] : refusals_) {
    EXPECT_EQ(errorOf([&] { call(*stored); }), error);
    EXPECT_EQ(stored->getState(), State::clean);
  }
  for (const Result& result : results_) {
    checkResult(result, *stored);
    EXPECT_EQ(stored->getState(), State::modified);
    stored->mark_clean();
  }
  // Another job's numbers mean other objects here: none of them is ever stored.
  const ODM::d_ObjectC::ObjectIdC importedId = imported->getObjectId();
  // Marked by hand, because assignment may mark nothing and the commit should still deal with this
  // object. The error code is dropped; what counts is that the references read back as null.
  imported->mark_modified();
  errorOf([&] { assign(*imported, *full); });  // some classes refuse them already
  // Taken before the assignment, to show that attributes are carried over while the identity
  // stays.
  const ODM::d_ObjectC::ObjectIdC id = stored->getObjectId();
  assign(*stored, *full);
  EXPECT_EQ(stored->getState(), assignmentMarks ? State::modified : State::clean);
  EXPECT_EQ(stored->getObjectId(), id);
  expectAll(*stored, "assigned to a stored one");
  for (const Attribute& each : attributes_) {
    // The object already holds these values from the assignment, so a setter must mark it modified
    // even when the value does not change.
    stored->mark_clean();
    each.set(*stored);
    EXPECT_EQ(stored->getState(), State::modified);
  }
  transaction.commit();

  transaction.begin();
  expectAll(*ODM::d_Ref_AnyC(id).resolve(), "read");
  for (const auto& isNull : references_) {
    EXPECT_TRUE(isNull(*ODM::d_Ref_AnyC(importedId).resolve()));
  }
}

}  // namespace surveyjob::test
