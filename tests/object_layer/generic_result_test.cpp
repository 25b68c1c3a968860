// Generic results: their stored bytes, the rules of their setters, and what their owner learns.
#include "object_layer/core/generic_result.h"

#include <gtest/gtest.h>

#include "object_layer/blob_support.h"
#include "object_layer/core/database.h"
#include "object_layer/core/raise.h"

using namespace surveyjob::test;

namespace {

using namespace std::string_literals;
using ODM::GenericResultAccessorC;
using ODM::GenericResultC;
using ODM::VariantC;

// A variant that refers to object 7 of class 2 in the given database, or in none if the handle is
// empty.
VariantC pointIn(const ODM::DatabaseRegistryHandleC& database) {
  return VariantC(12, ODM::d_Ref_AnyC(ODM::d_ObjectC::ObjectIdC(database, 2, 7)));
}

TEST(GenericResult, StoredForm) {
  GenericResultC result("Kind", 1000);
  EXPECT_EQ(stored(result), "\x01\x04\0Kind\0\0"s);
  result.setVariant("a", VariantC(5, 7, 0));
  result.setVariant("B", VariantC(11, true));
  result.setVariantIntern("_c", VariantC(1, 'x', 1));
  // A format byte, the name behind its length in two bytes with the low one first, and the number
  // of pairs. Each pair has a key with its length, the type, one more byte and the value. Pairs
  // are sorted by key in byte order, so B comes before _c and a. The "1" stands in a literal of
  // its own, as directly after \0 it would become part of the octal escape.
  const std::string whole =
      "\x01\x04\0Kind\x03\0"
      "\x01\0B\x0B\0"
      "1"
      "\x02\0_c\x01\x01x"
      "\x01\0a\x05\0\x07\0\0\0"s;
  EXPECT_EQ(stored(result), whole);
  EXPECT_EQ(result.getPayloadSize(), whole.size());

  GenericResultC read("Former", 10);
  read.setObserver(nullptr);
  const GenericResultC former(read);
  // Each proper beginning of the blob must be refused, wherever it is cut. The comparison with the
  // former result below shows that a failed load changes nothing.
  for (std::size_t size = 0; size < whole.size(); ++size) {
    EXPECT_EQ(errorOf([&] { load(read, whole.substr(0, size)); }), ODM::ERR_Cannot_Read_Blob)
        << size;
  }
  EXPECT_EQ(errorOf([&] { load(read, "\x02" + whole.substr(1)); }), ODM::ERR_Unknown_Blob_Format);
  EXPECT_TRUE(read == former);
  // The blob has 31 bytes and this result a capacity of 10. Loading does not check the capacity,
  // only the setters do.
  load(read, whole);
  EXPECT_TRUE(read == result) << "whatever the capacity";
  EXPECT_EQ(read.getPayloadSize(), whole.size());
}

TEST(GenericResult, DamagedPairs) {
  GenericResultC result("", 1000);
  // A key twice, and 32,768 announced pairs: the count has no sign.
  load(result, "\x01\0\0\x02\0\x01\0k\x01\0a\x01\0k\x01\0b"s);
  VariantC value;
  ASSERT_TRUE(result.getVariant("k", value));
  // Of two pairs with the same key the first one counts.
  EXPECT_EQ(value.getCharVal(), 'a');
  EXPECT_EQ(errorOf([&] { load(result, "\x01\0\0\0\x80"s); }), ODM::ERR_Cannot_Read_Blob);

  load(result, "\x01\0\0\x01\0\x14\0"s + std::string(20, 'k') + "\0\0"s);
  char key[18] = "#################";
  // A stored key may be longer than the setters allow, here 20 characters. The walk hands out the
  // first 16 and a zero, so it fills 17 characters and leaves the last one of this buffer alone.
  ASSERT_TRUE(result.getFirstVariant(key, value));
  EXPECT_EQ(key, std::string(16, 'k'));
  EXPECT_EQ(key[17], 0);
}

TEST(GenericResult, Capacity) {
  // The bare result takes 1 + 2 + 3 + 2 = 8 bytes. A pair with a key of one letter takes 5 and its
  // value, so 9 with a number of four bytes, and the result is then full.
  GenericResultC result("ABC", 8 + 9);
  result.setVariant("a", VariantC(5, 7, 0));
  EXPECT_EQ(result.getPayloadSize(), 17u);
  result.setVariant("a", VariantC(6, 8, 0));
  EXPECT_EQ(result.getPayloadSize(), 17u);
  // Eight bytes of value instead of four would make 21 in place of 17. The refused calls leave the
  // old value, 8, as it was.
  EXPECT_EQ(errorOf([&] { result.setVariant("a", VariantC(8, 1.0, 0)); }), ODM::ERR_Result_Full);
  EXPECT_EQ(errorOf([&] { result.setVariant("b", VariantC()); }), ODM::ERR_Result_Full);
  VariantC value;
  ASSERT_TRUE(result.getVariant("a", value));
  EXPECT_EQ(value.getULongVal(), 8u);
  result.setVariant("a", VariantC());
  EXPECT_EQ(result.getPayloadSize(), 13u);

  GenericResultC large("ABC", 100);
  large.setVariant("a", VariantC(8, 1.0, 0));
  large.setVariant("b", VariantC(8, 1.0, 0));
  // Loads 8 + 13 + 13 = 34 bytes into a capacity of 17. From here a value may be replaced by one
  // of the same size or a smaller one, which gives 30, but growing back to 34 is refused.
  load(result, stored(large));  // now it has more than its capacity
  result.setVariant("a", VariantC(8, 2.0, 0));
  result.setVariant("b", VariantC(5, 7, 0));
  EXPECT_EQ(result.getPayloadSize(), 30u);
  EXPECT_EQ(errorOf([&] { result.setVariant("b", VariantC(8, 1.0, 0)); }), ODM::ERR_Result_Full);
}

TEST(GenericResult, Keys) {
  GenericResultC result(nullptr, 1000);
  // Keys have 1 to 16 characters and may not start with an underscore. Only setVariantIntern takes
  // such a key, as in the test of the stored form.
  const struct {
    std::string key;
    std::uint32_t error;
  } cases[] = {{"", ODM::ERR_Empty_Key},
               {"_x", ODM::ERR_Invalid_Key},
               {std::string(17, 'k'), ODM::ERR_Text_Too_Long},
               {std::string(16, 'k'), 0}};
  for (const auto& each : cases) {
    EXPECT_EQ(errorOf([&] { result.setVariant(each.key.c_str(), VariantC()); }), each.error);
  }
  EXPECT_EQ(errorOf([&] { result.setVariant(nullptr, VariantC()); }), ODM::ERR_Empty_Key);
  // The length of the name is stored in two bytes, so 65,535 is the most it can be, whatever the
  // capacity.
  EXPECT_EQ(errorOf([] { GenericResultC(std::string(65536, 'x').c_str(), 100000); }),
            ODM::ERR_Buffer_Too_Long);
}

TEST(GenericResult, Walk) {
  GenericResultC result("", 1000);
  char key[17];
  VariantC value;
  EXPECT_FALSE(result.getFirstVariant(key, value));
  EXPECT_FALSE(result.getNextVariant(key, value));
  result.setVariant("b", VariantC(5, 2, 0));
  result.setVariant("a", VariantC(5, 1, 0));
  ASSERT_TRUE(result.getFirstVariant(key, value));
  EXPECT_STREQ(key, "a");
  ASSERT_TRUE(result.getNextVariant(key, value));
  EXPECT_STREQ(key, "b");
  EXPECT_EQ(value.getLongVal(), 2);
  EXPECT_FALSE(result.getNextVariant(key, value));
  EXPECT_FALSE(result.getNextVariant(key, value));
}

TEST(GenericResult, References) {
  // Neither is ever opened, yet each has a registry handle of its own, which is all that the
  // references need.
  const ODM::d_DatabaseC first, second;
  const auto job = first.getRegistryHandle(), otherJob = second.getRegistryHandle();
  GenericResultC result("", 1000);
  // A result holds references into one database. This one settles on the first job, accepts a
  // reference without any database, and refuses one into the other job.
  result.setVariant("p", pointIn(job));
  result.setVariant("q", pointIn({}));
  EXPECT_EQ(errorOf([&] { result.setVariant("r", pointIn(otherJob)); }), ODM::ERR_Foreign_Variant);

  const std::string blob = stored(result);
  GenericResultC read("", 1000);
  // The stored form does not say which database a reference belongs to. It has to be set before
  // loading, and the same bytes then refer to object 7 in the other job.
  read.setDatabase(otherJob);
  load(read, blob);
  VariantC value;
  ASSERT_TRUE(read.getVariant("p", value));
  EXPECT_EQ(value.getTechPointRefVal().getObjectId(), ODM::d_ObjectC::ObjectIdC(otherJob, 2, 7));

  // An id from the references' own database leaves everything as it is. One from another database,
  // as in the next call, turns the reference into null.
  read.resolveReferences({otherJob, 3, 1});
  EXPECT_EQ(stored(read), blob);
  read.resolveReferences({job, 3, 1});
  ASSERT_TRUE(read.getVariant("p", value));
  EXPECT_TRUE(value.getTechPointRefVal().is_null());
}

struct Owner : ODM::GenericResultObserverI {
  void notify(std::uint32_t kind, GenericResultC* result) override {
    // Notes the size at the time of the call, which shows whether the owner hears of a change
    // before or after it is made.
    events += kind == 1 ? "destroyed " : "changed from " + std::to_string(result->getPayloadSize());
    if (refuses) {
      ODM::raise(ODM::ERR_No_Transaction);
    }
  }
  std::string events;
  bool refuses = false;
};

TEST(GenericResult, TellsItsOwnerOnce) {
  Owner owner;
  {
    GenericResultC result("", 1000);
    result.setObserver(&owner);
    owner.refuses = true;
    EXPECT_EQ(errorOf([&] { result.setVariant("a", VariantC()); }), ODM::ERR_No_Transaction);
    // The owner is told first and can prevent the change by raising an error: the result still has
    // its bare 5 bytes.
    EXPECT_EQ(result.getPayloadSize(), 5u);
    owner = {};
    result.setVariant("a", VariantC());
    result.setVariant("b", VariantC());
    // Only the first change is reported. The owner hears of the next one after clearModified.
    EXPECT_EQ(owner.events, "changed from 5");

    GenericResultC copy(result);
    copy.setVariant("c", VariantC());
    result.clearModified();
    owner = {};
    result = copy;
    // The size was 15, two pairs of 5 bytes on top of the bare 5, and becomes 20 only after the
    // owner has been told.
    EXPECT_EQ(owner.events, "changed from 15") << "before the change, although assigned";
    EXPECT_EQ(result.getPayloadSize(), 20u);
    copy = result;
    owner = {};
    owner.refuses = true;
  }
  // The copy is destroyed as well but reports nothing, so copies do not take the observer with
  // them. The error that the owner raises on destruction does not get out.
  EXPECT_EQ(owner.events, "destroyed ");
}

TEST(GenericResultAccessor, IsWithoutResultOnceThatIsGone) {
  GenericResultAccessorC accessor;
  VariantC value;
  EXPECT_EQ(errorOf([&] { accessor.getVariant("a", value); }), ODM::ERR_Null_Pointer);
  auto result = std::make_unique<GenericResultC>("", 1000);
  accessor.attach(result.get());
  accessor.setVariant("a", VariantC(5, 7, 0));
  EXPECT_TRUE(result->getVariant("a", value));
  EXPECT_EQ(accessor.detach(), result.get());
  EXPECT_EQ(accessor.detach(), nullptr);
  // An attached result still belongs to the caller. When it is destroyed, the accessor learns of
  // it and is empty again, so it keeps no dangling pointer.
  accessor.attach(result.get());
  result = nullptr;
  EXPECT_EQ(errorOf([&] { accessor.getPayloadSize(); }), ODM::ERR_Null_Pointer);
}

TEST(GenericResultAccessor, OwnsWhatItCreatedUntilItIsDetached) {
  auto first = std::make_unique<GenericResultAccessorC>();
  first->create();
  // A second create is allowed on an accessor that already has a result.
  first->create();
  first->setVariant("a", VariantC());
  GenericResultAccessorC second(*first);
  // The copy must not depend on the accessor it was made from. It still has the bare 5 bytes and
  // one empty pair of 5.
  first = nullptr;
  EXPECT_EQ(second.getPayloadSize(), 10u);
  // Detaching hands the created result over to the caller, who has to delete it from then on.
  std::unique_ptr<GenericResultC> result(second.detach());
  EXPECT_EQ(result->getCapacity(), 15000u);
}

}  // namespace
