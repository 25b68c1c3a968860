// What is particular to single classes of the catalogue.
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "object_layer/blob_support.h"
#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_attribute_instance.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/feature_filters.h"
#include "object_layer/catalogue/feature_relation.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/catalogue/job.h"
#include "object_layer/catalogue/job_attachment.h"
#include "object_layer/catalogue/projection.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/core/transaction.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey_queries.h"
#include "support/memory_storage.h"

using namespace ODM;
using namespace std::string_literals;
using namespace surveyjob::test;

namespace {

// Checks what sets single classes of the catalogue apart, mostly with jobs in memory. A typical
// test opens a transaction, creates objects in a job, lets a checkpoint write them and then asks
// sets, filters or getters; queries find an object only after that checkpoint. Errors are caught
// with errorOf and compared by their code, often followed by a look at what the refused call left
// behind. Some tests make the storage fail during commit to see whether the former content
// returns. The variants of whole numbers that many of them need are built by number().
VariantC number(std::int32_t value, std::uint32_t quantity = 0) {
  return {VariantTypes::VT_Long, value, quantity};
}

}  // namespace

// A text that is a plain decimal number is kept as that number, so 12 becomes 12. Other texts set
// the top bit and hold their characters as bytes, the first one lowest: AB is 0x41 and 0x42 and
// gives 0x80004241. A leading zero must survive, so 07 counts as text and gives 0x80003730, and so
// does a lone 0. No shortcut at all is 0x7FFFFFFF.
TEST(CodeDescriptorTest, KeepsItsShortcutAsNumberAndText) {
  const struct {
    const wchar_t* given;
    std::uint32_t number;
    const wchar_t* text;
  } texts[] = {{L"", 0x7FFFFFFF, L""},       {L"7", 7, L"7"},
               {L"12", 12, L"12"},           {L"0", 0x80000030, L"0"},
               {L"07", 0x80003730, L"07"},   {L"012", 0x80323130, L"012"},
               {L"AB", 0x80004241, L"AB"},   {L"1a", 0x80006131, L"1a"},
               {L"\x20AC", 0x80000020, L" "}};
  // Sets the text and expects both forms, then starts a second descriptor from the number alone to
  // show that the text can be regained from it.
  for (const auto& each : texts) {
    CodeDescriptorC code;
    code.setWcharShortCut(each.given);
    EXPECT_EQ(code.getShortCut(), each.number) << each.number;
    EXPECT_STREQ(code.getWcharShortCut(), each.text);
    // The euro sign doesn't fit a byte and has become a space. The way back from the number is
    // checked only for the other texts.
    if (each.number != 0x80000020) {
      CodeDescriptorC other;
      other.setShortCut(each.number);
      EXPECT_STREQ(other.getWcharShortCut(), each.text);
    }
  }
  CodeDescriptorC code;
  // A new descriptor has the same number as one that was given an empty text.
  EXPECT_EQ(code.getShortCut(), 0x7FFFFFFFU);
  // As a number the shortcut isn't bound to the length of a text: seven digits are shown here,
  // while a text of four characters is refused below.
  code.setShortCut(4000000);
  EXPECT_STREQ(code.getWcharShortCut(), L"4000000");
  for (const wchar_t* tooLong : {L"abcd", L"ab\U0001F333"}) {  // a tree counts as two characters
    EXPECT_EQ(errorOf([&] { code.setWcharShortCut(tooLong); }), ERR_Text_Too_Long);
  }
  // Both refusals came before any change, so the number set earlier is still there.
  EXPECT_EQ(code.getShortCut(), 4000000U);
}

// The flag lives in the status, next to other bits. After the loop has ended with 1, the status is
// 0x105: the 0x101 from the start plus bit 4. With bits 4 and 8 both set, which modifyStatus(12,
// 0) brings about, no choice is clear and the flag reads 0.
TEST(CodeDescriptorTest, HasAStringableFlag) {
  CodeDescriptorC code;
  code.modifyStatus(0x101, 0);
  // The order passes through 0 from 2 and back, and switches between 1 and 2 directly, so a bit
  // left over from the former flag would show.
  for (const std::uint16_t flag : {1, 2, 0, 2, 1}) {
    code.setStringableFlag(flag);
    EXPECT_EQ(code.getStringableFlag(), flag);
    // A 3 is no valid flag. It is passed over without an error, and the former one stays.
    code.setStringableFlag(3);
    EXPECT_EQ(code.getStringableFlag(), flag);
  }
  EXPECT_EQ(code.getStatus(), 0x105);
  code.modifyStatus(12, 0);
  EXPECT_EQ(code.getStringableFlag(), 0);
}

// With false, an instance is created in the database of its descriptor, and with true it stays
// outside. The transient ones belong to the caller, hence the unique_ptr; the stored ones must not
// be deleted that way.
TEST(CodeDescriptorTest, MakesInstancesWhereItIs) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const code = createObject<CodeDescriptorC>(&job.database);
  auto* const attribute = createObject<CodeAttributeDescriptorC>(&job.database);
  attribute->setDefault(number(3));
  CodeInstanceC* const stored = code->createCodeInstance(false);
  EXPECT_FALSE(stored->getObjectId().isNull());
  EXPECT_EQ(stored->getDescriptor().ptr(), code);
  // A default alone isn't handed on. Value type 0 means that the new instance is empty, although
  // the descriptor has the default 3.
  EXPECT_EQ(attribute->createAttributeInstance(false)->getAttributeValue().getValueType(), 0U);
  // Bit 64 of the status makes the default count, and the next instance starts with 3.
  attribute->modifyCodeAttrDescrStatus(64, 0);
  EXPECT_EQ(attribute->createAttributeInstance(false)->getAttributeValue(), number(3));
  const std::unique_ptr<CodeInstanceC> transient(code->createCodeInstance(true));
  EXPECT_TRUE(transient->getObjectId().isNull());
  // Asking for a stored instance doesn't help if the descriptor itself has no database; the result
  // is transient and needs an owner.
  const std::unique_ptr<CodeInstanceC> ofTransient(CodeDescriptorC().createCodeInstance(false));
  EXPECT_TRUE(ofTransient->getObjectId().isNull());
  transaction.commit();
}

// Range, choices and the rest share one GenericResultC, with names such as _rf for the start of
// the range and _0, _1 and so on for the choices. The container doesn't exist until a first value
// is set, so peeking gives null before.
TEST(CodeAttributeDescriptorTest, KeepsItsValuesInAContainer) {
  CodeAttributeDescriptorC descriptor(L"depth");
  EXPECT_EQ(descriptor.peekValueContainer(), nullptr);
  descriptor.setRangeFrom(number(1, 2));
  descriptor.append2ChoiceList(number(8, 2));
  descriptor.append2ChoiceList(number(9));  // keeps the quantity
  EXPECT_EQ(descriptor.getPhysicalQuantityKind(), 2U);
  std::unique_ptr<GenericResultC> values = descriptor.peekValueContainer();
  EXPECT_STREQ(values->getResultType(), "CodeAttributeDescriptorC");
  EXPECT_EQ(values->getCapacity(), 15000U);
  // The range was set first but stands last, behind the choices _0 and _1. The s at the end is
  // needed: the bytes contain zeros, at which a plain literal would be cut off when compared.
  EXPECT_EQ(stored(*values),
            "\1\x18\0CodeAttributeDescriptorC\3\0"
            "\2\0_0\5\2\x8\0\0\0"
            "\2\0_1\5\0\x9\0\0\0"
            "\3\0_rf\5\2\1\0\0\0"s);

  // What was read back contradicts itself: the second choice has no quantity.
  const d_ObjectC::ObjectIdC id;
  // The constructor takes over the container and compares its values with one another, so the
  // contradiction is met on reading and not at first use.
  EXPECT_EQ(errorOf([&] { CodeAttributeDescriptorC(id, L"", 0, std::move(values), {}); }),
            ERR_Value_Does_Not_Fit_Type);

  // Choice _1 is left out on purpose. Reading goes up from _0 and stops at the first name that
  // isn't there, so the 9 under _2 is never returned.
  auto gap = std::make_unique<GenericResultC>("", 15000);
  gap->setVariantIntern("_0", number(8, 2));
  gap->setVariantIntern("_2", number(9, 2));
  CodeAttributeDescriptorC read(id, L"depth", 1, std::move(gap), {});
  // Nobody told this descriptor its type; it has been taken from the values in the container.
  EXPECT_EQ(read.getValueType(), std::uint32_t{VariantTypes::VT_Long});
  VariantC item;
  // Going on without having begun gives nothing. Only getFirstChoiceListItem starts the reading,
  // and once the end is reached, further calls keep returning false.
  EXPECT_FALSE(read.getNextChoiceListItem(item));
  EXPECT_TRUE(read.getFirstChoiceListItem(item));
  EXPECT_EQ(item, number(8, 2));
  EXPECT_FALSE(read.getNextChoiceListItem(item));
  EXPECT_FALSE(read.getNextChoiceListItem(item));
}

// Fills the list with 0 to 99, so that the next value is the first one too many. The list is then
// passed through a container to a second descriptor to see that nothing was lost or reordered.
TEST(CodeAttributeDescriptorTest, HasAtMost100Choices) {
  CodeAttributeDescriptorC descriptor;
  for (std::int32_t i = 0; i < 100; ++i) {
    descriptor.append2ChoiceList(number(i));
  }
  EXPECT_EQ(errorOf([&] { descriptor.append2ChoiceList(number(100)); }), ERR_Out_Of_Range);
  // An empty variant is passed over before the limit is looked at, so even a full list raises no
  // error.
  descriptor.append2ChoiceList(VariantC());  // nothing to add
  CodeAttributeDescriptorC const read({}, L"", 0, descriptor.peekValueContainer(), {});
  VariantC item;
  std::int32_t count = 0;
  // The walk through the list changes the descriptor's position in it, and the one that was read
  // is const.
  CodeAttributeDescriptorC copy(read);
  for (bool more = copy.getFirstChoiceListItem(item); more;
       more = copy.getNextChoiceListItem(item)) {
    // The choices come back by number. Were their names sorted as texts, _10 would come before _2
    // and the third item would be 10.
    EXPECT_EQ(item, number(count++));
  }
  EXPECT_EQ(count, 100);
}

// The descriptor belongs to a database but no transaction is open, so its setters must refuse. The
// value offered has a type and a quantity of 2; both would be taken over from a first value, and
// must still be 0 after the refusal.
TEST(CodeAttributeDescriptorTest, RefusedSettersChangeNothing) {
  MemoryStorages storages;
  MemoryJob job(storages);
  CodeAttributeDescriptorC descriptor(d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), 29, 1),
                                      L"", 0, nullptr, {});
  EXPECT_EQ(errorOf([&] { descriptor.setDefault(number(3, 2)); }), ERR_No_Transaction);
  EXPECT_EQ(errorOf([&] { descriptor.append2ChoiceList(number(3, 2)); }), ERR_No_Transaction);
  EXPECT_EQ(descriptor.getValueType(), 0U);
  EXPECT_EQ(descriptor.getPhysicalQuantityKind(), 0U);
  EXPECT_EQ(descriptor.peekValueContainer(), nullptr);
}

// Returns the first problem found, as a number, or 0. Differing types give 1 and differing
// quantities 2, before anything else is looked at. Then follows what the status asks for: bit 1 a
// choice list (3), bit 2 both ends of the range (4), bit 64 a default (5), bit 128 a last used
// value (6). With all four bits and no values the result is therefore 3.
TEST(CodeAttributeDescriptorTest, ChecksItsConsistencyInOrder) {
  using Descriptor = CodeAttributeDescriptorC;
  const VariantC real(VariantTypes::VT_Double, 1.5, 0);
  const struct {
    std::uint32_t status;
    std::vector<VariantC> values;  // range from and to, default, last used value, choices
    std::uint32_t result;
  } cases[] = {
      {0, {}, 0},
      {1 | 2 | 64 | 128, {}, 3},
      {2 | 64 | 128, {number(1)}, 4},
      {2 | 64, {number(1, 1), number(2, 2)}, 2},
      {64 | 128, {number(1), number(2)}, 5},
      {128, {number(1), number(2), number(1)}, 6},
      {0, {real, number(2), number(1), number(1), number(1)}, 1},
      {0, {number(1), number(2), number(1), number(1), number(1, 4), number(1, 5)}, 2},
      {1 | 2 | 64 | 128, {number(1), number(2), number(1), number(1), number(1)}, 0},
  };
  void (Descriptor::* const setters[])(const VariantC&) = {
      &Descriptor::setRangeFrom, &Descriptor::setRangeTo, &Descriptor::setDefault,
      &Descriptor::setLastUsedValue};
  for (const auto& each : cases) {
    Descriptor descriptor;
    descriptor.modifyCodeAttrDescrStatus(each.status, 0);
    for (std::size_t i = 0; i < each.values.size(); ++i) {
      // The position in the list decides the setter: the first four go to the range, default and
      // last used value, the rest become choices. A case that needs choices must give all four
      // before them.
      i < 4 ? (descriptor.*setters[i])(each.values[i])
            : descriptor.append2ChoiceList(each.values[i]);
    }
    // The difference of the addresses is the index of the case, which names the failing one.
    EXPECT_EQ(descriptor.checkConsistency(), each.result) << &each - cases;
  }
}

// The instance accepts whatever it is given and is judged afterwards. The answer is 0 if the value
// suits, 1 for another type, 2 for another quantity, 3 for a number outside the range and 4 if no
// choice or no descriptor allows it. An empty value suits too.
TEST(CodeAttributeInstanceTest, ComplianceFollowsTheDescriptor) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const descriptor = createObject<CodeAttributeDescriptorC>(&job.database);
  descriptor->setRangeFrom(number(1));
  descriptor->setRangeTo(number(5));
  // Bit 2 makes the range count. Both ends belong to it: 1 and 5 pass, 0 and 6 don't.
  descriptor->modifyCodeAttrDescrStatus(2, 0);
  auto* const instance = descriptor->createAttributeInstance(false);
  const auto check = [&](const VariantC& value) {
    instance->setAttributeValue(value);
    return instance->checkComplianceWithDescriptor();
  };
  EXPECT_EQ(check(VariantC()), 0U);
  EXPECT_EQ(check(VariantC(VariantTypes::VT_Double, 2.5, 0)), 1U);
  EXPECT_EQ(check(number(2, 1)), 2U);
  EXPECT_EQ(check(number(0)), 3U);
  EXPECT_EQ(check(number(1)), 0U);
  EXPECT_EQ(check(number(5)), 0U);
  EXPECT_EQ(check(number(6)), 3U);
  descriptor->append2ChoiceList(number(3));
  // Bit 2 is still set, yet 6 now passes although it lies outside 1 to 5: with bit 1 the range is
  // no longer asked.
  descriptor->modifyCodeAttrDescrStatus(1, 0);  // nothing is searched in the list
  EXPECT_EQ(check(number(6)), 0U);
  descriptor->clearChoiceList();
  // Bit 1 demands a list, and there is none any more. Even 3, a choice until just now, is turned
  // down.
  EXPECT_EQ(check(number(3)), 4U);
  instance->setCodeAttributeDescriptor({});
  EXPECT_EQ(check(number(3)), 4U);
  transaction.abort();
}

// An owner is known by its object and its owner type together. The typed setOwner derives the type
// from the class of the reference, while the general one is told the type.
TEST(CodeInstanceTest, IsFoundByItsOwner) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const freeCode = createObject<FreeCodeC>(&job.database);
  auto* const feature = createObject<FeatureC>(&job.database);
  // Made before the owner is stored and used again later. It asks anew at each call, so the
  // instances created afterwards are found.
  const CodeInstanceSetC codes(freeCode, CodeInstanceTypes::OT_Free_Code);
  EXPECT_EQ(codes.cardinality(), 0U);  // not stored yet
  transaction.checkpoint();
  for (int i = 0; i < 3; ++i) {
    createObject<CodeInstanceC>(&job.database)->setOwner(d_RefC<FreeCodeC>(freeCode));
  }
  createObject<CodeInstanceC>(&job.database)->setOwner(d_RefC<FeatureC>(feature));
  // The same feature, but under type 7. The feature's own set leaves this instance out and counts
  // 1, not 2.
  createObject<CodeInstanceC>(&job.database)->setOwner(d_Ref_AnyC(feature), 7);
  transaction.checkpoint();
  EXPECT_EQ(codes.cardinality(), 3U);
  EXPECT_FALSE(codes.isEmpty());
  EXPECT_EQ(feature->getCodeInstanceSet().cardinality(), 1U);
  transaction.commit();
}

// Three descriptors belong to the code but only the first two get a value. Number 2 is therefore
// the one for which a search must fail.
TEST(CodeInstanceTest, ItsValuesAreFoundByTheirDescriptors) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const code = createObject<CodeDescriptorC>(&job.database);
  auto* const instance = code->createCodeInstance(false);
  CodeAttributeDescriptorC* descriptors[3];
  for (auto*& descriptor : descriptors) {
    descriptor = createObject<CodeAttributeDescriptorC>(&job.database);
    descriptor->setCodeDescriptor(d_RefC<CodeDescriptorC>(code));
  }
  for (int i : {0, 1}) {
    auto* const value = descriptors[i]->createAttributeInstance(false);
    value->setCodeInstance(d_RefC<CodeInstanceC>(instance));
    value->setAttributeValue(number(i));
  }
  transaction.checkpoint();
  EXPECT_EQ(code->getCodeAttributeDescriptorSet().cardinality(), 3U);
  EXPECT_EQ(instance->getCodeAttributeInstanceSet().cardinality(), 2U);
  d_IteratorC<CodeAttributeInstanceC> iterator;
  instance->getCodeAttributeInstanceSet().setupIterator(nullptr, iterator);
  const auto find = [&](int i) {
    // The search moves the iterator that it is given: on success it rests on the value found,
    // otherwise it has run to the end.
    return CodeAttributeInstanceSetC::FindByCodeAttributeDescriptor(
        iterator, d_RefC<CodeAttributeDescriptorC>(descriptors[i]));
  };
  EXPECT_FALSE(find(2));
  EXPECT_FALSE(iterator.not_done());
  // The failed search before has used up the iterator. This one succeeds all the same, and the
  // iterator then points at the value 1.
  EXPECT_TRUE(find(1));  // from the beginning again
  EXPECT_EQ(iterator.get_element()->getAttributeValue(), number(1));
  transaction.commit();
}

// A stored value has no place for the database of what it refers to.
TEST(CodeInstanceTest, ReferencesInValuesStayInTheirJob) {
  // Values are copied within job A and from A to B. A reference keeps its number 5 in its own job
  // and loses it in another, where 5 could be something else. No feature is created, since only
  // the numbers are compared.
  MemoryStorages storages;
  MemoryJob a(storages, "A");
  MemoryJob b(storages, "B");
  const auto featureIn = [](const MemoryJob& job) {
    return VariantC(VariantTypes::VT_FeatureRef,
                    d_Ref_AnyC(d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), 19, 5)));
  };
  VariantC unbound = featureIn(a);
  // Takes the database away from the reference, which leaves it as it is after reading a stored
  // value: just a number.
  unbound.setDatabase({});
  auto values = std::make_unique<GenericResultC>("", 15000);
  values->setVariantIntern("_lu", unbound);
  values->setVariantIntern("_0", unbound);
  const DatabaseRegistryHandleC database = a.database.getRegistryHandle();
  // The object identifiers place both originals in job A. From them the unbound references learn
  // which database they mean.
  const CodeAttributeDescriptorC descriptor({database, 29, 1}, L"", 0, std::move(values), {});
  const CodeAttributeInstanceC instance({database, 30, 1}, {}, {}, unbound);

  d_TransactionC transaction;
  transaction.begin();
  // Creates copies in the given job and returns the numbers in three places: last used value,
  // first choice and value of the instance. All three must follow the same rule.
  const auto storedIn = [&](MemoryJob& job) {
    auto* const copy = createObject<CodeAttributeDescriptorC>(&job.database, descriptor);
    auto* const value = createObject<CodeAttributeInstanceC>(&job.database, instance);
    transaction.checkpoint();
    VariantC item;
    copy->getFirstChoiceListItem(item);
    return std::vector{copy->getLastUsedValue().getFeatureRefVal().getObjectId().getUniqueId(),
                       item.getFeatureRefVal().getObjectId().getUniqueId(),
                       value->getAttributeValue().getFeatureRefVal().getObjectId().getUniqueId()};
  };
  EXPECT_EQ(storedIn(a), (std::vector<std::uint32_t>{5, 5, 5}));
  EXPECT_EQ(storedIn(b), (std::vector<std::uint32_t>{0, 0, 0}));
  transaction.commit();
}

// The reference is taken while the feature is still waiting to be written. Put into a value after
// the checkpoint, it must lead to the very same object in memory.
TEST(CodeInstanceTest, AValueFindsWhatWasStoredAfterItsReferenceWasMade) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const feature = createObject<FeatureC>(&job.database);
  const d_RefC<FeatureC> reference(feature);
  transaction.checkpoint();
  VariantC value;
  value.setFeatureRefVal(reference);
  EXPECT_EQ(value.getFeatureRefVal().ptr(), feature);
  transaction.commit();
}

TEST(FeatureResultTest, ASelectionKeepsToItsApplication) {
  MemoryStorages storages;
  teachSurveyQueries(storages);
  // Tells the storage in memory how to apply the filter for role names. The casts rely on this
  // test being asked only about that filter and about feature results. Building a std::string
  // makes the comparison one of texts, not of addresses.
  storages.setFilterTest(1401, [](const AnyFilterC& filter, const d_ObjectC& object) {
    return static_cast<const FeatureResRolenameFilterC&>(filter).getRolename() ==
           std::string(static_cast<const FeatureResultC&>(object).getRoleName());
  });
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  // Both applications get the same three roles. A set that forgot its application would count 6
  // results and 4 edges instead of 3 and 2.
  ApplicationC* const applications[] = {createObject<ApplicationC>(&job.database),
                                        createObject<ApplicationC>(&job.database)};
  for (const auto* application : applications) {
    for (const char* role : {"axis", "edge", "edge"}) {
      auto* const result = createObject<FeatureResultC>(&job.database);
      result->setApplication(d_RefC<ApplicationC>(application));
      result->setRoleName(role);
    }
  }
  transaction.checkpoint();
  const FeatureResultSetC& results = applications[0]->getFeatureResultSet();
  FeatureResRolenameFilterC edges("edge");
  // Names the second application, while the set belongs to the first. A set already restricts its
  // results to its own parent, so a further filter for a parent is refused and doesn't simply find
  // nothing.
  FeatureResParentFilterC parent{d_RefC<ApplicationC>(applications[1])};
  EXPECT_EQ(results.cardinality(), 3U);
  EXPECT_EQ(results.count(&edges), 2U);
  EXPECT_EQ(errorOf([&] { results.count(&parent); }), ERR_Filters_Clash);
  transaction.commit();
}

// One relation is seen from both ends. The road is its parent, so it appears among the road's
// relations to children; for the edge the same relation leads to a parent. The other two sets stay
// empty.
TEST(FeatureTest, KnowsItsRelationsOnBothSides) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const road = createObject<FeatureC>(&job.database);
  auto* const edge = createObject<FeatureC>(&job.database);
  transaction.checkpoint();
  auto* const relation = createObject<FeatureRelationC>(&job.database);
  relation->setParentFeature(d_RefC<FeatureC>(road));
  relation->setChildFeature(d_RefC<FeatureC>(edge));
  transaction.checkpoint();
  EXPECT_EQ(road->getChildrenFeatureRelationSet().cardinality(), 1U);
  EXPECT_EQ(road->getParentFeatureRelationSet().cardinality(), 0U);
  EXPECT_EQ(edge->getChildrenFeatureRelationSet().cardinality(), 0U);
  EXPECT_EQ(edge->getParentFeatureRelationSet().cardinality(), 1U);
  transaction.commit();
}

// Its vertices name the points that they follow by their numbers, which are others' in another job.
TEST(FeatureTest, ALockedGeometryFollowsThePointsOfItsJob) {
  // The status tells whether the lock was kept: 5 is bit 1 plus lockedToPoints, and 1 is what
  // remains when the lock is dropped. Bit 1 shows that the rest of the status isn't touched.
  MemoryStorages storages;
  MemoryJob a(storages, "A");
  MemoryJob b(storages, "B");
  d_TransactionC transaction;
  transaction.begin();
  FeatureC locked;
  locked.modifyStatus(FeatureC::lockedToPoints | 1, 0);
  const FeatureC& source = *createObject<FeatureC>(&a.database, locked);
  // The clone is in no database but still knows the job of its points. Stored in A it keeps the
  // lock, stored in B it loses it.
  const std::unique_ptr<d_ObjectC> clone(source.clone());
  const auto& transient = static_cast<const FeatureC&>(*clone);
  EXPECT_EQ(createObject<FeatureC>(&a.database, transient)->getStatus(), 5U);
  EXPECT_EQ(createObject<FeatureC>(&b.database, transient)->getStatus(), 1U);
  auto* const assigned = createObject<FeatureC>(&b.database);
  *assigned = source;
  transaction.checkpoint();
  // Assignment across jobs drops the lock just as creation does, and the source keeps its own.
  EXPECT_EQ(assigned->getStatus(), 1U);
  EXPECT_EQ(source.getStatus(), 5U);
  // A geometry set here belongs to this job, so the lock may be put on again and outlasts the
  // checkpoint. It has to be set before the lock.
  assigned->setGeometry({});  // of points in its own job
  assigned->modifyStatus(FeatureC::lockedToPoints, 0);
  transaction.checkpoint();
  EXPECT_EQ(assigned->getStatus(), 5U);
  transaction.commit();
}

// Callers change the geometry that a feature has and set it again, perhaps after something else.
TEST(FeatureTest, TakesBackTheFormerGeometry) {
  // A commit that fails must give the stored feature its former geometry, even though the caller
  // set the same pointer again. Addresses are compared, as the content of both geometries is
  // alike.
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const feature = createObject<FeatureC>(&job.database);
  feature->setGeometry(new GMP::MultipointC);
  auto* const application = createObject<ApplicationC>(&job.database);
  transaction.checkpoint();
  // Reaches past the transaction to the object that the storage itself holds and gives it a
  // geometry of its own. Only so can the former one be told from the one that the feature has in
  // memory.
  const auto& stored = storages.database("A").objects[19].at(feature->getObjectId().getUniqueId());
  const FeatureC::GeometryPtrC former(new GMP::MultipointC);
  static_cast<FeatureC&>(*stored).setGeometry(former);

  feature->setFeatureId(L"changed");
  // Setting the feature's own geometry again must not hide that the storage had another one.
  feature->setGeometry(feature->getGeometry());
  // Gives the commit a deletion, the step at which the storage is told to fail. By then the
  // feature may have been written and has to be put back.
  d_ObjectC::deleteObject(application);
  storages.failAt("A: delete");
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Corrupt_Data);
  EXPECT_EQ(static_cast<const FeatureC&>(*stored).getGeometry().get(), former.get());
}

// The limit for a feature is a capacity of 4096, one less than here; what the container holds
// doesn't matter, for it is empty.
TEST(FeatureTest, RefusesLargeResults) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  auto* const feature = createObject<FeatureC>(&job.database);
  transaction.checkpoint();
  GenericResultC large("", 4097);
  EXPECT_EQ(errorOf([&] { feature->setGenericResult(&large); }), ERR_Result_Full);
  EXPECT_EQ(feature->peekGenericResult(), nullptr);
  // The refused call has left a trace: the feature was clean after the checkpoint and now counts
  // as modified, though its result is still null.
  EXPECT_EQ(feature->getState(), d_ObjectC::State::modified);
  transaction.commit();
}

// The answer is 1 for a kind of coordinates that the filter can't use, such as 0 or 4, and 2 if
// the corners are in the wrong order, as with y from 2 to 1. A rectangle may shrink to a point:
// equal corners give 0.
TEST(FeatureFiltersTest, CheckWhatTheyAreGiven) {
  const auto check = [](std::uint32_t kind, const CoordinatePointC& from,
                        const CoordinatePointC& to) {
    return FeatureRectangleFilterC(RectangleC({kind, 1, 0}, from, to)).checkConsistency();
  };
  EXPECT_EQ(check(0, {0, 0, 0}, {1, 1, 0}), 1U);
  EXPECT_EQ(check(4, {0, 0, 0}, {1, 1, 0}), 1U);
  EXPECT_EQ(check(3, {0, 2, 0}, {1, 1, 0}), 2U);
  EXPECT_EQ(check(3, {1, 1, 0}, {1, 1, 0}), 0U);
  EXPECT_EQ(errorOf([] { FeatureDistanceSortFilterC({}, {}); }), ERR_Not_Implemented);
  // The filter was made with one type, which has index 0, so index 1 is already outside.
  EXPECT_EQ(errorOf([] { FeatureTypeFilterC(3, false).getFeatureTypeAt(1); }), ERR_Out_Of_Range);
}

// The references have a number but no database, so nothing could be loaded through them. The
// filter has to decide by comparing numbers.
TEST(FeatureFiltersTest, AnApplicationIsFoundByItsNumber) {
  const auto numbered = [](std::uint32_t number) {
    return d_RefC<ApplicationC>(d_Ref_AnyC(d_ObjectC::ObjectIdC({}, 3, number)));
  };
  FeatureC feature;
  // A filter without an application asks for features that have none. It isn't a filter that lets
  // everything pass, as the next check shows.
  EXPECT_TRUE(FeatureApplicationFilterC().meets_condition(&feature));
  feature.setCreatorApplication(numbered(7));
  EXPECT_FALSE(FeatureApplicationFilterC().meets_condition(&feature));
  EXPECT_FALSE(FeatureApplicationFilterC(numbered(8)).meets_condition(&feature));
  const FeatureApplicationFilterC filter(numbered(7));
  EXPECT_TRUE(filter.meets_condition(&feature));
  // The cast gives the null pointer a type, and with it the call for features. Null is an error
  // here and not a mere mismatch.
  EXPECT_EQ(errorOf([&] { filter.meets_condition(static_cast<FeatureC*>(nullptr)); }),
            ERR_Null_Pointer);
}

TEST(JobTest, ANewOneNeverEntersADatabase) {
  MemoryStorages storages;
  MemoryJob memory(storages);
  d_TransactionC transaction;
  transaction.begin();
  // Although a database is given, the new job isn't put into it. It has no identifier and no size
  // there, and the caller must delete it.
  const std::unique_ptr<JobC> job(createObject<JobC>(&memory.database));
  EXPECT_TRUE(job->getObjectId().isNull());
  EXPECT_EQ(job->getSize(), 0U);
  // The limits are floats, so they are compared with float literals; 0.05 as a double would be a
  // different number.
  EXPECT_EQ(job->getAvgLimitPos(), 0.05F);
  EXPECT_EQ(job->getAbsDiffLimitCartesian_Z(), 0.07F);
  EXPECT_EQ(errorOf([&] { job->setName(L""); }), ERR_Invalid_Object_Name);
  // One character more than the 32 that fit. An empty name is refused as well, whereas the name of
  // the codelist may be empty.
  EXPECT_EQ(errorOf([&] { job->setName(std::wstring(33, L'x').c_str()); }), ERR_Text_Too_Long);
  job->setName(std::wstring(32, L'x').c_str());
  job->setCodelistName(L"");
  transaction.commit();
}

// Creating from an existing job does put a copy into the database, unlike creating a new one.
// After the checkpoint it is clean, so a later change of state comes from the setter just called.
TEST(JobTest, ItsTimesDontMarkIt) {
  MemoryStorages storages;
  MemoryJob memory(storages);
  d_TransactionC transaction;
  transaction.begin();
  const JobC stored({}, JobC::HeaderT());
  auto& job = *createObject<JobC>(&memory.database, stored);
  transaction.checkpoint();
  job.setCreationTime(2.5);
  job.setLastModificationTime(3.5);
  EXPECT_EQ(job.getState(), d_ObjectC::State::clean);
  EXPECT_EQ(job.getCreationTime(), 2.5);
  // The first argument sets bits and the second clears them afterwards: 3 sets bits 1 and 2, then
  // 1 is removed and 2 remains. This does mark the job.
  job.modifyDatumForAveraging(3, 1);
  EXPECT_EQ(job.getState(), d_ObjectC::State::modified);
  EXPECT_EQ(job.getDatumForAveraging(), 2U);
}

// The constructor cuts the path to 240 of its 300 characters without an error. The attachment has
// no result, so setting null changes nothing and leaves it clean.
TEST(JobAttachmentTest, ItsOwnResultMarksNothing) {
  JobAttachmentC attachment({}, 1, L"photo", std::string(300, 'x').c_str(), nullptr);
  EXPECT_EQ(std::string(attachment.getFilePath()).size(), 240U);
  attachment.setGenericResult(nullptr);
  EXPECT_EQ(attachment.getState(), d_ObjectC::State::clean);
}

TEST(ProjectionTest, KeepsACopyOfItsParameters) {
  ProjectionC projection;
  EXPECT_EQ(projection.getProjectionKind(), 0U);
  RectifiedSkewedOrthoPrjParamC skewed;
  // On unless changed; it is looked at again at the end, to show that the copies carry every value
  // along and not just the one that was set.
  EXPECT_TRUE(skewed.values.Rectify);
  skewed.values.AngleChoice = 1;
  projection.setProjectionParameters(&skewed);
  // Hands the projection its own parameters. They have to be copied before the old ones are given
  // up, or the source would be gone.
  projection.setProjectionParameters(projection.getProjectionParameters());
  ProjectionC const copy(projection);
  // Null removes the parameters, and the kind falls back to 0. The copy made before has parameters
  // of its own and still reports 10.
  projection.setProjectionParameters(nullptr);
  EXPECT_EQ(projection.getProjectionKind(), 0U);
  EXPECT_EQ(copy.getProjectionKind(), 10U);
  const auto& own =
      dynamic_cast<const RectifiedSkewedOrthoPrjParamC&>(*copy.getProjectionParameters());
  EXPECT_EQ(own.values.AngleChoice, 1U);
  EXPECT_TRUE(own.values.Rectify);
  // The kind is fixed by the class of the parameters and needs no setting.
  EXPECT_EQ(TransverseMercatorXXPrjParamC().getProjectionKind(), 12U);
  EXPECT_EQ(AffineCol3dTrfParamC().getTransformationKind(), 6U);
}

// Callers change the parameters that an object has and set them again, perhaps after something
// else.
TEST(ProjectionTest, TakesBackTheFormerParameters) {
  // The parameters are changed in place, behind the back of the setters, and a failed commit must
  // still restore what was stored. The projection is then marked by another setter, the
  // transformation by setting its own parameters again.
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  const RectifiedSkewedOrthoPrjParamC skewed;
  const Hybrid3dTrfParamC hybrid;
  const ProjectionC projection(L"", 0, 0, &skewed);
  const TransformationC transformation(L"", 0, 0, &hybrid);
  auto* const ofProjection = createObject<ProjectionC>(&job.database, projection);
  auto* const ofTransformation = createObject<TransformationC>(&job.database, transformation);
  auto* const application = createObject<ApplicationC>(&job.database);
  transaction.checkpoint();

  // Returns a reference into the parameters, which the explicit auto& is for; otherwise a copy
  // would be changed. Serves to write the value first and to read the stored one later.
  const auto angle = [](const ProjectionC& object) -> auto& {
    return dynamic_cast<RectifiedSkewedOrthoPrjParamC&>(*object.getProjectionParameters())
        .values.AngleChoice;
  };
  const auto height = [](const TransformationC& object) -> auto& {
    return dynamic_cast<Hybrid3dTrfParamC&>(*object.getTransformationParameters())
        .values.HeightKind;
  };
  angle(*ofProjection) = 1;
  ofProjection->setName(L"changed");
  height(*ofTransformation) = 1;
  ofTransformation->setTransformationParameters(ofTransformation->getTransformationParameters());
  // The deletion is what fails, after two changed objects have been handed to the same commit.
  d_ObjectC::deleteObject(application);
  storages.failAt("A: delete");
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Corrupt_Data);
  auto& objects = storages.database("A").objects;
  // Only one projection and one transformation were created, so the first entry is the right one.
  // The angle is 0 again and the height kind 2, their values before the change.
  EXPECT_EQ(angle(static_cast<ProjectionC&>(*objects[18].begin()->second)), 0U);
  EXPECT_EQ(height(static_cast<TransformationC&>(*objects[16].begin()->second)), 2U);
}

// A hybrid consists of references to other transformations, and these must lie in a single job,
// the one of the object that holds them. Setting foreign parts is an error, while copying the
// whole object into another job quietly empties them.
TEST(TransformationTest, HybridPartsStandBesideIt) {
  MemoryStorages storages;
  MemoryJob a(storages, "A");
  MemoryJob b(storages, "B");
  const auto in = [](const MemoryJob& job) {
    return d_RefC<TransformationC>(
        d_Ref_AnyC(d_ObjectC::ObjectIdC(job.database.getRegistryHandle(), 16, 9)));
  };
  Hybrid3dTrfParamC hybrid;
  EXPECT_EQ(hybrid.values.HeightKind, 2U);
  hybrid.location = in(a);
  hybrid.height = in(b);
  // The two parts come from A and B, so even a transformation outside any database can't take
  // them.
  EXPECT_EQ(errorOf([&] { TransformationC(L"", 0, 0, &hybrid); }), ERR_Foreign_Reference);
  hybrid.height = in(a);
  const TransformationC transient(L"", 0, 0, &hybrid);

  d_TransactionC transaction;
  transaction.begin();
  auto* const stored = createObject<TransformationC>(&b.database);
  // Both parts are in A now, but the object is in B. The refusal leaves it without parameters, as
  // the kind of 0 shows.
  EXPECT_EQ(errorOf([&] { stored->setTransformationParameters(&hybrid); }), ERR_Foreign_Reference);
  EXPECT_EQ(stored->getTransformationKind(), 0U);
  const auto partsOf = [](const TransformationC& object) -> const Hybrid3dTrfParamC& {
    return dynamic_cast<const Hybrid3dTrfParamC&>(*object.getTransformationParameters());
  };
  const auto& kept = partsOf(*createObject<TransformationC>(&a.database, transient));
  EXPECT_EQ(kept.location, in(a));
  // The same transient object that kept its parts in A loses both here; no error is raised.
  const auto& dropped = partsOf(*createObject<TransformationC>(&b.database, transient));
  EXPECT_TRUE(dropped.location.is_null());
  EXPECT_TRUE(dropped.height.is_null());
  transaction.abort();
}

// Both objects have status 1 and get the same filters. For control point pairs one of the positive
// bits is enough, for projections all are needed: with 3 the pair passes and the projection
// doesn't. A negative bit that is set excludes either of them, even if it is also asked for, and 0
// asks for nothing.
TEST(StatusFiltersTest, AskForAnyOrAllBits) {
  ControlPointPairC pair;
  pair.modifyStatus(1, 0);
  ProjectionC projection;
  projection.modifyStatus(1, 0);
  const struct {
    std::uint32_t positive, negative;
    bool any, all;
  } cases[] = {{0, 0, true, true},   {3, 0, true, false},  {1, 0, true, true},
               {2, 0, false, false}, {1, 1, false, false}, {0, 2, true, true}};
  for (const auto& each : cases) {
    EXPECT_EQ(CtrlPntPairStatusFilterC(each.positive, each.negative).meets_condition(&pair),
              each.any);
    EXPECT_EQ(PrjStatusFilterC(each.positive, each.negative).meets_condition(&projection),
              each.all);
  }
  TransformationC transformation;
  // The transformation has no parameters and so kind 0. The filter without arguments doesn't match
  // it; with true as second argument the filter matches the kinds other than the one given, so 1
  // lets this one through.
  EXPECT_FALSE(TrfKindFilterC().meets_condition(&transformation));
  EXPECT_TRUE(TrfKindFilterC(1, true).meets_condition(&transformation));
  EXPECT_TRUE(TrfKindFilterC(0, false).meets_condition(&transformation));
}
