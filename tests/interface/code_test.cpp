// The code list, and codes at points, free codes and features, through their handles.
#include <gtest/gtest.h>

#include <algorithm>
#include <cwchar>
#include <functional>
#include <utility>

#include "interface/found_job.h"
#include "interface/handle_rules.h"
#include "object_layer/survey/free_code.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// The quantity kind is part of the value: the choice list test below reads PQ_Distance back from
// an attribute that was only given such variants.
DbVariantC distance(double metres) {
  return {DbVariantC::VT_Double, metres, DbVariantC::PQ_Distance};
}

using CodeAttributes = HandleRulesTest;

}  // namespace

// A property is a setter and a check, and may add an error with a second setter that has to raise
// it. The blocks follow the direction of the references: a code takes the first group, an
// attribute the first code, an instance the first free code. Moving a block before the one it
// refers to would leave first() without an object to return.
TEST_F(CodeAttributes, AreKept) {
  expectKept<CodeGroupFamily>(&DbCodeGroupC::CreateCodeGroup,
                              {text(32, &DbCodeGroupC::SetName, &DbCodeGroupC::GetName),
                               flags(&DbCodeGroupC::ModifyStatus, &DbCodeGroupC::GetStatus)});

  using Code = DbCodeDescriptorC;
  expectKept<CodeDescriptorFamily>(
      &Code::CreateCodeDescriptor,
      {text(16, &Code::SetCodeId, &Code::GetCodeId),
       value(&Code::SetIntendedUse, &Code::GetIntendedUse, 6),
       text(32, &Code::SetDescription, &Code::GetDescription),
       reference(&Code::SetCodeGroup, &Code::GetCodeGroup, first<CodeGroupFamily>()),
       {[](Code& code) { code.SetWcharShortCut(L"A1"); },
        [](const Code& code) {
          // The text short cut is packed into the number, first character in the lowest byte, with
          // the top bit set: 'A' is 0x41 and '1' is 0x31, which gives 0x80003141. Three characters
          // still fit, as "ABC" in the table below shows, and four are refused.
          return code.GetShortCut() == 0x80003141 && !std::wcscmp(code.GetWcharShortCut(), L"A1");
        },
        ERR_Text_Too_Long, [](Code& code) { code.SetWcharShortCut(L"ABCD"); }},
       value(&Code::SetLastModificationTime, &Code::GetLastModificationTime, 57484.25),
       value(&Code::SetLastUsageTime, &Code::GetLastUsageTime, 57485.5),
       {[](Code& code) {
          SDI::DisplayAttributesC attributes;
          attributes.GetImpl()->colour = 0xFF8040;
          attributes.GetImpl()->values[5] = 7;
          code.SetDisplayAttributes(attributes);
        },
        [](const Code& code) {
          const SDI::DisplayAttributesC attributes = code.GetDisplayAttributes();
          return attributes.GetImpl()->colour == 0xFF8040 && attributes.GetImpl()->values[5] == 7;
        }},
       {[](Code& code) {
          // The second argument removes bits, so bit 0 is set and taken away again: 0xFFF5 becomes
          // 0xFFF4. The stringable flag is kept in the same word from bit 2 on, so setting it to 2
          // replaces the 4 by an 8 and leaves 0xFFF8. The higher bits must survive that.
          code.ModifyStatus(0xFFF5, 1);
          code.SetStringableFlag(2);
        },
        [](const Code& code) {
          return code.GetStatus() == 0xFFF8 && code.GetStringableFlag() == 2;
        }}});

  using Attribute = DbCodeAttributeDescriptorC;
  expectKept<CodeAttributeDescriptorFamily>(
      &Attribute::CreateCodeAttributeDescriptor,
      {text(32, &Attribute::SetAttrDescrName, &Attribute::GetAttrDescrName),
       reference(&Attribute::SetCodeDescriptor, &Attribute::GetCodeDescriptor,
                 first<CodeDescriptorFamily>()),
       flags(&Attribute::ModifyCodeAttrDescrStatus, &Attribute::GetCodeAttrDescrStatus),
       value(&Attribute::SetRangeFrom, &Attribute::GetRangeFrom, distance(1)),
       value(&Attribute::SetRangeTo, &Attribute::GetRangeTo, distance(9)),
       value(&Attribute::SetDefault, &Attribute::GetDefault, distance(2)),
       value(&Attribute::SetLastUsedValue, &Attribute::GetLastUsedValue, distance(3)),
       {[](Attribute& attribute) {
          // The empty variant in the middle is dropped without an error, so the walk must give 2,
          // then 4, then end. The type and the quantity kind of the attribute are not set anywhere
          // here; they have to follow from its values.
          attribute.Append2ChoiceList(distance(2));
          attribute.Append2ChoiceList(DbVariantC());
          attribute.Append2ChoiceList(distance(4));
        },
        [](const Attribute& attribute) {
          // The walk keeps its position in the attribute itself, since the calls are given nothing
          // but a place for the result. The const attribute is therefore copied first and the copy
          // is walked.
          Attribute walked(attribute);
          DbVariantC one, two, none;
          return walked.GetFirstChoiceListItem(one) && walked.GetNextChoiceListItem(two) &&
                 !walked.GetNextChoiceListItem(none) && one == distance(2) && two == distance(4) &&
                 none.GetValueType() == 0 && attribute.GetValueType() == DbVariantC::VT_Double &&
                 attribute.GetPhysicalQuantityKind() == DbVariantC::PQ_Distance;
        }}});

  // No block above makes an application, and the free code below needs one as its creator, so it
  // has to be committed before first() looks for it.
  commit([&] { DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Day"); });
  expectKept<FreeCodeFamily>(
      &DbFreeCodeC::CreateFreeCode,
      {value(&DbFreeCodeC::SetTimeStamp, &DbFreeCodeC::GetTimeStamp, 57484.75),
       reference(&DbFreeCodeC::SetCreatorApplication, &DbFreeCodeC::GetCreatorApplication,
                 first<ApplicationFamily>())});

  using Instance = DbCodeInstanceC;
  // Held in a variable because setter, check and foreign setter must all speak of the same free
  // code. The lambdas capture it by value.
  const DbFreeCodeRefC owner = first<FreeCodeFamily>();
  expectKept<CodeInstanceFamily>(
      &Instance::CreateCodeInstance,
      {reference(&Instance::SetDescriptor, &Instance::GetDescriptor, first<CodeDescriptorFamily>()),
       {[=](Instance& code) { code.SetOwner(owner); },
        [=](const Instance& code) {
          // The owner type is never set by hand: SetOwner has to derive it from the class of the
          // object that it gets.
          return isSame(code.GetOwner(), owner) && code.GetOwnerType() == Instance::OT_Free_Code;
        },
        ERR_Foreign_Reference,
        [foreign = foreignTo(owner)](Instance& code) { code.SetOwner(foreign); }},
       flags(&Instance::ModifyCodeInstStatus, &Instance::GetCodeInstStatus),
       value(&Instance::SetLastEditTime, &Instance::GetLastEditTime, 57486.5)});

  using Value = DbCodeAttributeInstanceC;
  expectKept<CodeAttributeInstanceFamily>(
      &Value::CreateCodeAttributeInstance,
      {reference(&Value::SetCodeAttributeDescriptor, &Value::GetCodeAttributeDescriptor,
                 first<CodeAttributeDescriptorFamily>()),
       reference(&Value::SetCodeInstance, &Value::GetCodeInstance, first<CodeInstanceFamily>()),
       value(&Value::SetAttributeValue, &Value::GetAttributeValue,
             DbVariantC(DbVariantC::VT_WString, L"text", 4))});
}

namespace {

// ---- A code list and what refers to it, as tables: another program writes it and is killed, this
// one must find all of it.

constexpr const wchar_t* groupNames[] = {L"Water", L"Roads", L"Trees"};

// One code of the list. Other tables name a code by its index in codeRows, so a row put in between
// shifts what they refer to.
struct CodeRow {
  std::wstring id;
  std::uint32_t use;
  int group;  // none: -1
  const wchar_t* shortCut;
  double used;
};

// The rows hold the cases that orders and filters can stumble over: "oak" twice with different
// uses, two codes last used at 9, "17" beside "017", codes without a group, and a use of 7, which
// the filter for uses has no bit for. Two rows have an empty short cut, which is allowed although
// other short cuts may occur only once.
const CodeRow codeRows[] = {
    {L"manhole", 0, 0, L"M", 5}, {L"kerb", 1, 1, L"17", 3},   {L"oak", 2, 2, L"", 9},
    {L"beech", 2, 2, L"2", 9},   {L"oak", 3, 2, L"017", 1},   {L"shore", 4, 0, L"\xFE", 8},
    {L"lamp", 5, 1, L"5", 2},    {L"note", 6, -1, L"ABC", 7}, {L"other", 7, -1, L"", 4},
};

/// Ranges, defaults and choices of all kinds; each belongs to the code in that row.
struct AttributeRow {
  std::size_t code;
  const wchar_t* name;
  // In the rows below, 1 comes with choices, 2 with a range and 64 with a default. A status of 1
  // without any choice would make the commit fail.
  std::uint16_t status;
  DbVariantC from, to, usual;
  std::vector<DbVariantC> choices;
};

DbVariantC text(const wchar_t* value) {
  return {DbVariantC::VT_WString, value, 0xFFFFFFFF};
}

std::vector<AttributeRow> attributeRows() {
  return {{0, L"depth", 2 | 64, distance(0.5), distance(6), distance(1.5), {}},
          {0, L"cover", 1, {}, {}, {}, {text(L"round"), text(L"square")}},
          {2, L"height", 2, distance(1), distance(50), {}, {}},
          {2, L"age", 64, {}, {}, {DbVariantC::VT_Long, 80, 0}, {}},
          {3, L"free", 0, {}, {}, {}, {}}};
}

// The order matters: the value is the index into the array of sets in AreFoundAtTheirOwners, and
// one more than it is the owner type that the library reports.
enum Owner { point, freeCode, feature };

struct ValueRow {
  // Index into attributeRows() as a whole, not among the attributes of one code. The attribute
  // must belong to the code of the use: 2 and 3 are "height" and "age" of row 2.
  std::size_t attribute;
  DbVariantC value;
  DbCodeAttributeInstanceC::ComplianceCheckResultT compliance =
      DbCodeAttributeInstanceC::CC_Compliant;
};

/// A code of the list at an owner, with a value for some of its attributes.
struct UseRow {
  Owner owner;
  std::size_t code;
  double time;
  std::vector<ValueRow> values;
};

// For points and free codes the times fall from row to row, so reading in the order of writing
// would not pass for reading by time. The point's oak has its values in reverse order of their
// attributes. Of the values, 51 lies beyond the upper limit of 50, and a boolean meets the
// attribute "free", which has nothing to take a type from. No owner has the same code twice, as
// that would be a duplicate key.
std::vector<UseRow> useRows() {
  return {{point, 0, 3, {{0, distance(2.5)}, {1, text(L"square")}}},
          {feature, 2, 1, {{2, distance(51), DbCodeAttributeInstanceC::CC_Out_Of_Range}}},
          {freeCode, 7, 5, {}},
          {point, 2, 2, {{3, {DbVariantC::VT_Long, 90, 0}}, {2, distance(7)}}},
          {feature, 0, 4, {{1, text(L"oval")}}},  // choices are not searched
          {freeCode,
           3,
           0,
           {{4, {DbVariantC::VT_Boolean, true}, DbCodeAttributeInstanceC::CC_Other_Value_Type}}}};
}

// Writes the tables in the order of their references: groups, codes, attributes, then owners with
// their uses and values. The vectors keep what was made at the index of its row, which is how
// later rows find it. It is run inside a single commit, so either all of the survey is stored or
// none of it.
void writeSurvey(DbDatabaseC* database) {
  auto* const day = DbApplicationC::CreateApplication(database);
  day->SetApplId(L"Day");
  std::vector<DbCodeGroupRefC> groups;
  for (const wchar_t* const name : groupNames) {
    const DbCodeGroupC prototype(name);
    groups.emplace_back(DbCodeGroupC::CreateCodeGroup(database, &prototype));
  }
  std::vector<DbCodeDescriptorC*> codes;
  for (const CodeRow& row : codeRows) {
    codes.push_back(DbCodeDescriptorC::CreateCodeDescriptor(database));
    codes.back()->SetCodeId(row.id.c_str());
    codes.back()->SetDescription((L"a " + row.id).c_str());
    codes.back()->SetIntendedUse(row.use);
    codes.back()->SetWcharShortCut(row.shortCut);
    codes.back()->SetLastUsageTime(row.used);
    // A group of -1 leaves the reference unset; without the test it would be used as an index.
    if (row.group >= 0) {
      codes.back()->SetCodeGroup(groups[row.group]);
    }
  }
  std::vector<DbCodeAttributeDescriptorC*> attributes;
  for (const AttributeRow& row : attributeRows()) {
    attributes.push_back(DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(database));
    attributes.back()->SetCodeDescriptor(codes[row.code]);
    attributes.back()->SetAttrDescrName(row.name);
    // Nothing is removed, so the status read back later must be exactly that of the row.
    attributes.back()->ModifyCodeAttrDescrStatus(row.status, 0);
    attributes.back()->SetRangeFrom(row.from);
    attributes.back()->SetRangeTo(row.to);
    attributes.back()->SetDefault(row.usual);
    for (const DbVariantC& choice : row.choices) {
      attributes.back()->Append2ChoiceList(choice);
    }
  }

  auto* const corner = DbAbstractPointC::CreateAbstractPoint(database);
  corner->SetPointId(L"P1");
  // The reader gets to the abstract point through the first technical point, so this link is
  // needed for the codes at the point to be found.
  DbTechnicalPointC::CreateTechnicalPoint(database)->SetAbstractPoint(corner);
  // This free code has to be made first: the reader expects the codes at index 0 and an empty set
  // at index 1. The second one has the earlier time and no creator, so that order by time differs
  // from order of making and the filter for applications has a case without one.
  auto* const noted = DbFreeCodeC::CreateFreeCode(database);
  noted->SetTimeStamp(2);
  noted->SetCreatorApplication(day);
  DbFreeCodeC::CreateFreeCode(database)->SetTimeStamp(1);
  auto* const line = DbFeatureC::CreateFeature(database);
  line->SetFeatureId(L"L1");
  for (const UseRow& row : useRows()) {
    // An instance made by a code already refers to that code, so only the owner is left to set.
    // With false it belongs to the database; true would make a transient one that the caller has
    // to delete.
    DbCodeInstanceC* const code = codes[row.code]->CreateCodeInstance(false);
    // The three owners are pointers of different classes, and SetOwner takes the owner type from
    // the class, so each needs a call of its own.
    switch (row.owner) {
      case point:
        code->SetOwner(corner);
        break;
      case freeCode:
        code->SetOwner(noted);
        break;
      default:
        code->SetOwner(line);
    }
    code->SetLastEditTime(row.time);
    for (const ValueRow& value : row.values) {
      // As with codes, the attribute that makes the value is the one it refers to, and only the
      // instance and the value are added.
      auto* const made = attributes[value.attribute]->CreateAttributeInstance(false);
      made->SetCodeInstance(code);
      made->SetAttributeValue(value.value);
    }
  }
}

// Runs in a process of its own, so the tests that use FoundCodes see only what reached the stored
// job and nothing from the memory of the writer. What the lambda captures from here would not
// exist there, so the data comes from the tables that both programs contain.
const ChildProgram surveyor("surveyor of codes", [](ChildContext& context) {
  return leaveJob(context, [](StoredJob& job) { commit([&] { writeSurvey(&job.database); }); });
});

struct FoundCodes : FoundJobTest {
  FoundCodes() : FoundJobTest(surveyor) {}
};

}  // namespace

TEST_F(FoundCodes, HaveAllThatWasSet) {
  const auto codes = all<CodeDescriptorFamily>();
  ASSERT_EQ(codes.size(), std::size(codeRows));
  // Codes are expected in the order in which they were made, so that i is the index of the object
  // as well as of its row.
  for (std::size_t i = 0; i < codes.size(); ++i) {
    const CodeRow& row = codeRows[i];
    const DbCodeDescriptorC& code = *codes[i].Ptr();
    EXPECT_EQ(code.GetCodeId(), row.id);
    EXPECT_EQ(code.GetDescription(), L"a " + row.id);
    EXPECT_EQ(code.GetIntendedUse(), row.use);
    EXPECT_STREQ(code.GetWcharShortCut(), row.shortCut);
    EXPECT_EQ(code.GetLastUsageTime(), row.used);
    const DbCodeGroupC* const group = code.GetCodeGroup().Ptr();
    // EXPECT_STREQ takes two null pointers as equal and a null and a text as different, so a
    // missing group and a wrong group are both noticed.
    EXPECT_STREQ(group ? group->GetName() : nullptr,
                 row.group < 0 ? nullptr : groupNames[row.group]);

    // The attributes, in the order in which they were made.
    const DbCodeAttributeDescriptorSetC& set = *code.GetCodeAttributeDescriptorSet();
    EXPECT_EQ(set.GetParent(), &code);
    DbCodeAttributeDescriptorIteratorC iterator;
    // A null criterion asks for no sorting. The loop below then takes one element for each row of
    // this code, which ties the set to the order of making.
    set.SetupIterator(nullptr, iterator);
    std::uint32_t count = 0;
    for (const AttributeRow& expected : attributeRows()) {
      if (expected.code != i) {
        continue;
      }
      ++count;
      DbCodeAttributeDescriptorRefC found;
      ASSERT_TRUE(iterator.Next(found));
      EXPECT_STREQ(found->GetAttrDescrName(), expected.name);
      EXPECT_EQ(found->GetCodeAttrDescrStatus(), expected.status);
      EXPECT_EQ(found->GetCodeDescriptor().Ptr(), &code);
      const auto isSame = [](const DbVariantC& one, const DbVariantC& two) {
        // An empty variant has type 0, so the sum is 0 only if both are empty. That case is
        // accepted separately, without relying on operator== for variants that hold no value.
        return one == two || one.GetValueType() + two.GetValueType() == 0;
      };
      EXPECT_TRUE(isSame(found->GetRangeFrom(), expected.from));
      EXPECT_TRUE(isSame(found->GetRangeTo(), expected.to));
      EXPECT_TRUE(isSame(found->GetDefault(), expected.usual));
      DbVariantC choice;
      // For an attribute without choices this first call must already return false; the loop is
      // then skipped and the check after it sees that result. Otherwise each pass checks one item
      // and fetches the next, so a surplus item is noticed too.
      bool isThere = found->GetFirstChoiceListItem(choice);
      for (const DbVariantC& item : expected.choices) {
        EXPECT_TRUE(isThere && choice == item);
        isThere = found->GetNextChoiceListItem(choice);
      }
      EXPECT_FALSE(isThere);
    }
    // Also reached by codes without attributes, such as "kerb", for which these lines are the
    // whole check: the iterator is at its end at once and the count is 0.
    EXPECT_FALSE(iterator.Not_done());
    EXPECT_EQ(set.Cardinality(), count);
    EXPECT_EQ(set.IsEmpty(), count == 0);
  }
}

TEST_F(FoundCodes, AreFoundAtTheirOwners) {
  const auto codes = all<CodeDescriptorFamily>();
  const auto attributes = all<CodeAttributeDescriptorFamily>();
  const auto freeCodes = all<FreeCodeFamily>();
  const auto features = all<FeatureFamily>();
  const DbAbstractPointRefC corner = all<TechnicalPointFamily>()[0]->GetAbstractPoint();
  EXPECT_TRUE(freeCodes[1]->GetCodeInstanceSet()->IsEmpty());
  // In the order of the enum Owner, which is used as the index below.
  const DbCodeInstanceSetC* const sets[] = {corner->GetCodeInstanceSet(),
                                            freeCodes[0]->GetCodeInstanceSet(),
                                            features[0]->GetCodeInstanceSet()};
  for (const Owner owner : {point, freeCode, feature}) {
    SCOPED_TRACE(owner);
    std::vector<UseRow> rows = useRows();
    std::erase_if(rows, [&](const UseRow& row) { return row.owner != owner; });
    // The times at one owner all differ, so this order is the only right one. The free code's uses
    // at 5 and 0, for example, must come as 0 and 5.
    std::ranges::sort(rows, {}, &UseRow::time);
    const DbCodeInstanceSortCriterionC byTime(SO_Ascending, DbCodeInstanceC::SC_EDIT_TIME);
    DbCodeInstanceIteratorC iterator;
    sets[owner]->SetupIterator(&byTime, iterator);
    EXPECT_EQ(sets[owner]->Cardinality(), rows.size());
    for (const UseRow& row : rows) {
      DbCodeInstanceRefC code;
      ASSERT_TRUE(iterator.Next(code));
      EXPECT_EQ(code->GetLastEditTime(), row.time);
      EXPECT_EQ(code->GetDescriptor().Ptr(), codes[row.code].Ptr());
      // The enum starts at 0 and the owner types of the library at 1, so freeCode, which is 1,
      // must be reported as 2.
      EXPECT_EQ(code->GetOwnerType(), owner + 1u);
      EXPECT_EQ(sets[owner]->GetParent()->GetUniqueId(),
                code->GetOwner().GetImpl()->getObjectId().getUniqueId());

      const DbCodeAttributeInstanceSetC& values = *code->GetCodeAttributeInstanceSet();
      EXPECT_EQ(values.Cardinality(), row.values.size());
      DbCodeAttributeInstanceIteratorC found;
      values.SetupIterator(nullptr, found);
      // All attributes of the job are looked up, those of other codes too, and must be found
      // exactly when the row has a value for them. The same iterator serves all the searches, so a
      // search may not depend on where the last one stopped: at the point's oak, attribute 2 was
      // stored after attribute 3 but is asked for first.
      for (std::size_t i = 0; i < attributes.size(); ++i) {
        const auto expected = std::ranges::find(row.values, i, &ValueRow::attribute);
        const bool isThere = expected != row.values.end();
        ASSERT_EQ(DbCodeAttributeInstanceSetC::FindByCodeAttributeDescriptor(found, attributes[i]),
                  isThere);
        if (isThere) {
          // A successful search leaves the iterator at the element that it found.
          const DbCodeAttributeInstanceRefC value = found.GetElement();
          EXPECT_TRUE(value->GetAttributeValue() == expected->value);
          EXPECT_EQ(value->CheckComplianceWithDescriptor(), expected->compliance);
        }
      }
    }
    EXPECT_FALSE(iterator.Not_done());
  }
}

// Each call pairs a sort criterion with a function that computes the key expected for it, and
// expectOrder compares the two. A criterion with a second key needs a pair here.
TEST_F(FoundCodes, ComeInEveryOrder) {
  using Signed = std::int32_t;  // numbers from 2^31 on come first
  const auto byId = [](const DbObjectC& object) { return object.GetUniqueId(); };
  expectOrder<CodeGroupFamily>(DbCodeGroupC::SC_ID, byId);
  // The groups were made as Water, Roads, Trees, so by name they come as Roads, Trees, Water and
  // the two orders cannot be confused.
  expectOrder<CodeGroupFamily>(DbCodeGroupC::SC_NAME, [](const DbCodeGroupC& group) {
    return std::wstring(group.GetName());
  });

  using Code = DbCodeDescriptorC;
  expectOrder<CodeDescriptorFamily>(Code::SC_ID, byId);
  // The two codes "oak" have the same identifier; the use decides between them, 2 before 3.
  expectOrder<CodeDescriptorFamily>(Code::SC_CODE_ID, [](const Code& code) {
    return std::pair(std::wstring(code.GetCodeId()), code.GetIntendedUse());
  });
  expectOrder<CodeDescriptorFamily>(
      Code::SC_DESCRIPTION, [](const Code& code) { return std::wstring(code.GetDescription()); });
  expectOrder<CodeDescriptorFamily>(Code::SC_LAST_USAGE_TIME, std::mem_fn(&Code::GetLastUsageTime));
  // A text short cut has its top bit set and so is negative as a signed number: "A1", 0x80003141,
  // comes before 17.
  expectOrder<CodeDescriptorFamily>(
      Code::SC_SHORTCUT, [](const Code& code) { return static_cast<Signed>(code.GetShortCut()); });
  expectOrder<CodeDescriptorFamily>(
      Code::SC_CODE_GROUP, [&](const Code& code) { return numberOf(code.GetCodeGroup()); });

  expectOrder<CodeAttributeDescriptorFamily>(
      DbCodeAttributeDescriptorC::SC_CODE_DESCRIPTOR,
      [&](const DbCodeAttributeDescriptorC& a) { return numberOf(a.GetCodeDescriptor()); });
  using Instance = DbCodeInstanceC;
  expectOrder<CodeInstanceFamily>(Instance::SC_DESCRIPTOR, [&](const Instance& code) {
    return numberOf(code.GetDescriptor());
  });
  // The type is compared before the number, because objects of different classes can have the same
  // number.
  expectOrder<CodeInstanceFamily>(Instance::SC_OWNER, [&](const Instance& code) {
    return std::pair(code.GetOwnerType(), numberOf(code.GetOwner()));
  });
  expectOrder<CodeInstanceFamily>(Instance::SC_EDIT_TIME, std::mem_fn(&Instance::GetLastEditTime));
  expectOrder<CodeAttributeInstanceFamily>(
      DbCodeAttributeInstanceC::SC_CODE_INSTANCE,
      [&](const DbCodeAttributeInstanceC& value) { return numberOf(value.GetCodeInstance()); });
  expectOrder<FreeCodeFamily>(DbFreeCodeC::SC_TIME, std::mem_fn(&DbFreeCodeC::GetTimeStamp));
  expectOrder<FreeCodeFamily>(DbFreeCodeC::SC_APPLICATION_TIME, [&](const DbFreeCodeC& code) {
    return std::pair(numberOf(code.GetCreatorApplication()), code.GetTimeStamp());
  });
}

TEST_F(FoundCodes, PassTheFiltersOfTheCodeList) {
  using Code = DbCodeDescriptorC;
  const auto groups = all<CodeGroupFamily>();
  // The expected result, worked out without the filter's own logic. Without groups it passes all
  // codes, in either mode. A code without a group matches none, so it passes only if the filter
  // excludes. With Water and Trees excluded, "kerb", "lamp", "note" and "other" remain.
  const auto isIn = [](const DbCodeDescrGroupFilterC& filter, const Code& code) {
    for (int i = 0; i < filter.GetCount(); ++i) {
      if (filter.GetCodeGroupAt(i).Ptr() == code.GetCodeGroup().Ptr()) {
        return !filter.GetExclusionMode();
      }
    }
    return filter.GetCount() == 0 || filter.GetExclusionMode();
  };
  const auto isFor = [](const DbCodeDescrIntendedUseFilterC& filter, const Code& code) {
    const std::uint32_t uses = filter.GetIntendedUse();
    // 0x7F has to be treated apart because of the code with use 7: its bit is not in the mask, so
    // the general rule below would refuse it when all uses are wanted and pass it when all are
    // excluded.
    if (uses == 0 || uses == 0x7F) {  // all or none
      return uses == 0 || !filter.GetExclusionMode();
    }
    // The bit at the place of the use tells whether it was chosen. For 0x05 and use 2, 5 >> 2 is
    // 1, so the code passes unless the filter excludes.
    return (uses >> code.GetIntendedUse() & 1) != filter.GetExclusionMode();
  };
  for (const bool exclusion : {false, true}) {
    // The three lowest bits stand for the three groups, so 0 to 7 covers each selection, from none
    // to all.
    for (unsigned chosen = 0; chosen < 8; ++chosen) {
      DbCodeDescrGroupFilterC byGroup;
      byGroup.SetExclusionMode(exclusion);
      for (unsigned i = 0; i < 3; ++i) {
        if ((chosen >> i & 1) != 0) {
          byGroup.AppendCodeGroup(groups[i]);
        }
      }
      SCOPED_TRACE(chosen);
      expectFound<CodeDescriptorFamily>(byGroup,
                                        [&](const Code& code) { return isIn(byGroup, code); });
      for (const std::uint32_t uses : {0x00, 0x05, 0x40, 0x7F}) {
        SCOPED_TRACE(uses);
        // The lowest bit of chosen also sets the mode of this filter, so both of its modes meet
        // both modes of the group filter without another loop.
        DbCodeDescrIntendedUseFilterC byUse(uses, (chosen & 1) != 0);
        expectFound<CodeDescriptorFamily>(byUse,
                                          [&](const Code& code) { return isFor(byUse, code); });
        DbCodeDescriptorFilterListC both;
        // An empty list lets all codes through. With both filters in it, a code must pass the one
        // and the other.
        expectFound<CodeDescriptorFamily>(both, [](const Code&) { return true; });
        both.AppendFilter(&byGroup);
        both.AppendFilter(&byUse);
        expectFound<CodeDescriptorFamily>(
            both, [&](const Code& code) { return isIn(byGroup, code) && isFor(byUse, code); });
      }
    }
  }
  const DbCodeDescriptorExtentC extent(&job->database);
  // The bit for use 7 is not accepted, although a code may have that use. Making the filter
  // succeeds; the error comes only when the extent counts with it.
  const DbCodeDescrIntendedUseFilterC unknown(0x80);
  EXPECT_EQ(errorOf([&] { extent.Count(&unknown); }), ERR_Invalid_Enum_Value);
  // With a single group 0 is the only valid index, so the first one past the end and a negative
  // one are both tried.
  DbCodeDescrGroupFilterC one(groups[0], false);
  EXPECT_EQ(errorOf([&] { one.GetCodeGroupAt(1); }), ERR_Out_Of_Range);
  EXPECT_EQ(errorOf([&] { one.GetCodeGroupAt(-1); }), ERR_Out_Of_Range);
  // Without its group the filter no longer restricts anything, so all codes count again and not
  // just the two in Water.
  one.ClearCodeGroups();
  EXPECT_EQ(extent.Count(&one), std::size(codeRows));
}

TEST_F(FoundCodes, PassTheFiltersOfTheirParents) {
  // Each filter alone, in a list, and beside what an empty list lets through.
  const auto expectChildren = [&]<class Family, class Filter>(Family, Filter filter, auto passes) {
    expectFound<Family>(filter, passes);
    typename Family::FilterList list(true);
    expectFound<Family>(list, [](const auto&) { return true; });
    list.AppendFilter(&filter);
    expectFound<Family>(list, passes);
  };
  for (const auto& code : all<CodeDescriptorFamily>()) {
    expectChildren(CodeAttributeDescriptorFamily(), DbCodeAttributeDescriptorParentFilterC(code),
                   [&](const DbCodeAttributeDescriptorC& attribute) {
                     return attribute.GetCodeDescriptor().Ptr() == code.Ptr();
                   });
  }
  for (const auto& code : all<CodeInstanceFamily>()) {
    expectChildren(CodeAttributeInstanceFamily(), DbCodeAttributeInstanceParentFilterC(code),
                   [&](const DbCodeAttributeInstanceC& value) {
                     return value.GetCodeInstance().Ptr() == code.Ptr();
                   });
    // The number stays that of the real owner while the type runs through all values. The uses
    // here have owners of types 1 to 3, so types 0 and 4 must find nothing, whatever the number.
    for (std::uint32_t type = 0; type < 5; ++type) {  // the same number, but perhaps another class
      expectChildren(CodeInstanceFamily(), DbCodeInstParentFilterC(code->GetOwner(), type),
                     [&](const DbCodeInstanceC& other) {
                       return other.GetOwnerType() == type &&
                              other.GetOwner().GetImpl()->hasNumberOf(*code->GetOwner().GetImpl());
                     });
    }
  }
  DbApplicationRefC day = all<ApplicationFamily>()[0];
  // The first pass asks for free codes of the application. Then day is cleared, and the second
  // pass, with a null reference, must find those without a creator. The lambda captures day by
  // reference and so follows the change.
  for (int i = 0; i < 2; ++i, day.Clear()) {
    const FreeCodeApplicationFilterC filter(*day.GetImpl());  // only the library makes them
    expectChildren(
        FreeCodeFamily(), *dynamic_cast<DbFreeCodeApplicationFilterC*>(filter.GetApiBase()),
        [&](const DbFreeCodeC& code) { return code.GetCreatorApplication().Ptr() == day.Ptr(); });
  }
}

using StoredCodes = StoredJobTest;

TEST_F(StoredCodes, AreInTheSetsOfOwnersThatAreWritten) {
  DbTransactionC transaction;
  transaction.Begin();
  auto* const code = DbCodeDescriptorC::CreateCodeDescriptor(&job->database);
  code->SetCodeId(L"manhole");
  auto* const depth = DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database);
  depth->SetAttrDescrName(L"depth");
  depth->SetCodeDescriptor(code);
  auto* const owner = DbFreeCodeC::CreateFreeCode(&job->database);
  DbCodeInstanceC* const instance = code->CreateCodeInstance(false);
  instance->SetOwner(owner);
  depth->CreateAttributeInstance(false)->SetCodeInstance(instance);
  auto* const corner = DbAbstractPointC::CreateAbstractPoint(&job->database);
  corner->SetPointId(L"P1");
  DbTechnicalPointC::CreateTechnicalPoint(&job->database)->SetAbstractPoint(corner);
  code->CreateCodeInstance(false)->SetOwner(corner);
  auto* const line = DbFeatureC::CreateFeature(&job->database);
  line->SetFeatureId(L"L1");
  code->CreateCodeInstance(false)->SetOwner(line);
  // Takes any number of sets of different classes and makes the iterator that belongs to each, so
  // that count, emptiness and iteration are checked to agree.
  const auto expectEach = [](std::uint32_t count, const auto&... sets) {
    const auto expect = [&](const auto& set, auto iterator) {
      EXPECT_EQ(set.Cardinality(), count);
      EXPECT_EQ(set.IsEmpty(), count == 0);
      set.SetupIterator(nullptr, iterator);
      EXPECT_EQ(iterator.Not_done(), count != 0);
    };
    (expect(*sets, typename std::decay_t<decltype(*sets)>::Iterator()), ...);
  };
  const auto expectAll = [&](std::uint32_t count) {
    expectEach(count, code->GetCodeAttributeDescriptorSet(), owner->GetCodeInstanceSet(),
               corner->GetCodeInstanceSet(), line->GetCodeInstanceSet(),
               instance->GetCodeAttributeInstanceSet());
  };
  // The references are set but nothing has been written, and the sets do not show them yet.
  // Checkpoint writes the objects and keeps the transaction open, so the same pointers can be
  // asked again, and now each set has its one member.
  expectAll(0);
  transaction.Checkpoint();
  expectAll(1);

  // Copying takes the data of the free code but not its codes. The set of the copy must have the
  // copy as its parent, after construction as well as after assignment, and be empty although the
  // set of the original has a member.
  DbFreeCodeC other(*owner);
  other = *owner;
  EXPECT_EQ(other.GetCodeInstanceSet()->GetParent()->DbObjectC::GetImpl(), other.GetImpl());
  expectEach(0, other.GetCodeInstanceSet());
  // A transient instance belongs to the caller, hence the unique_ptr. It may refer to a stored
  // owner, but must not be stored with it: after the commit there are still three instances, one
  // each for the free code, the point and the feature.
  const std::unique_ptr<DbCodeInstanceC> transient(code->CreateCodeInstance(true));
  EXPECT_EQ(transient->GetDescriptor().Ptr(), code);
  transient->SetOwner(owner);
  transaction.Commit();
  transaction.Begin();
  EXPECT_EQ(DbCodeInstanceExtentC(&job->database).Cardinality(), 3u);
}

TEST_F(StoredCodes, AreRefusedWhenTheyContradictThemselves) {
  const std::wstring longText(33, L'x');
  EXPECT_EQ(errorOf([&] { DbCodeGroupC group(longText.c_str()); }), ERR_Text_Too_Long);
  // Leaves 17 of the 33 characters, one more than the 16 that a code identifier may have. Names of
  // groups and attributes may have 32.
  EXPECT_EQ(errorOf([&] { DbCodeDescriptorC code(longText.c_str() + 16); }), ERR_Text_Too_Long);
  EXPECT_EQ(errorOf([&] { DbCodeAttributeDescriptorC depth(longText.c_str()); }),
            ERR_Text_Too_Long);

  DbCodeAttributeDescriptorC full;
  // A list takes 100 choices, here 0 to 99; the next one is refused at once, without a database.
  for (int i = 0; i < 100; ++i) {
    full.Append2ChoiceList(distance(i));
  }
  EXPECT_EQ(errorOf([&] { full.Append2ChoiceList(distance(100)); }), ERR_Out_Of_Range);

  const auto addCode = [&](const wchar_t* id, std::uint32_t use, std::uint32_t shortCut) {
    auto* const code = DbCodeDescriptorC::CreateCodeDescriptor(&job->database);
    code->SetCodeId(id);
    code->SetIntendedUse(use);
    code->SetShortCut(shortCut);
    return code;
  };
  // Identifier and use together form one key, the short cut another. The second "oak" is accepted
  // because its use differs. The two attempts after it each break only one key: the first has a
  // new short cut, the second a new identifier.
  commit([&] { addCode(L"oak", 1, 17); });
  commit([&] { addCode(L"oak", 2, 18); });
  EXPECT_EQ(errorOf([&] { commit([&] { addCode(L"oak", 1, 19); }); }), ERR_Duplicate_Key);
  EXPECT_EQ(errorOf([&] { commit([&] { addCode(L"elm", 1, 17); }); }), ERR_Duplicate_Key);
  const auto addWithoutChoice = [&] {
    const DbCodeAttributeDescriptorC prototype(L"height");
    auto* const height =
        DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database, &prototype);
    height->SetCodeDescriptor(addCode(L"elm", 1, 20));
    height->ModifyCodeAttrDescrStatus(1, 0);
    // The contradiction can be asked for before the commit, which then refuses it with an error of
    // its own.
    EXPECT_EQ(height->CheckConsistency(), DbCodeAttributeDescriptorC::CC_Choice_List_Empty);
  };
  EXPECT_EQ(errorOf([&] { commit(addWithoutChoice); }), ERR_Inconsistent_Object);
  // The same code is added once more. That this fails again as a constraint error, and that only
  // the two oaks are counted afterwards, shows that a refused commit leaves nothing behind.
  EXPECT_THROW(commit(addWithoutChoice), ConstraintErrorC);
  commit([&] { EXPECT_EQ(DbCodeDescriptorExtentC(&job->database).Cardinality(), 2u); });

  // An object has a code once, and a code a value for an attribute.
  const auto addUses = [&](int codes, int values) {
    DbCodeDescriptorC* const code = addCode(L"ash", 1, 21);
    auto* const age = DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database);
    age->SetAttrDescrName(L"age");
    age->SetCodeDescriptor(code);
    auto* const owner = DbFreeCodeC::CreateFreeCode(&job->database);
    DbCodeInstanceC* use = nullptr;
    for (int i = 0; i < codes; ++i) {
      use = code->CreateCodeInstance(false);
      use->SetOwner(owner);
    }
    for (int i = 0; i < values; ++i) {
      age->CreateAttributeInstance(false)->SetCodeInstance(use);
    }
  };
  EXPECT_EQ(errorOf([&] { commit([&] { addUses(2, 1); }); }), ERR_Duplicate_Key);
  EXPECT_EQ(errorOf([&] { commit([&] { addUses(1, 2); }); }), ERR_Duplicate_Key);
  commit([&] { addUses(1, 1); });
}

TEST_F(StoredCodes, AreDeletedWhenNobodyUsesThem) {
  DbCodeDescriptorRefC used, unused;
  commit([&] {
    const DbCodeDescriptorC oak(L"oak"), elm(L"elm");
    used = DbCodeDescriptorC::CreateCodeDescriptor(&job->database, &oak);
    unused = DbCodeDescriptorC::CreateCodeDescriptor(&job->database, &elm);
    auto* const height = DbCodeAttributeDescriptorC::CreateCodeAttributeDescriptor(&job->database);
    height->SetAttrDescrName(L"height");
    height->SetCodeDescriptor(used);
    DbCodeInstanceC* use = nullptr;
    // Two uses are made so that the last one gets the same number as "elm", the second code. The
    // value is attached to that use, and its reference must not be mistaken for one to "elm" when
    // that is deleted.
    for (int i = 0; i < 2; ++i) {
      use = used->CreateCodeInstance(false);
      use->SetOwner(DbFreeCodeC::CreateFreeCode(&job->database));
    }
    height->CreateAttributeInstance(false)->SetCodeInstance(use);
    DbTransactionC::Current()->Checkpoint();
    // What has a value is no code, though it has the number of one.
    EXPECT_EQ(use->GetUniqueId(), unused->GetUniqueId());
  });
  // An attribute and two uses still refer to "oak", so deleting it must fail, while "elm" can go.
  EXPECT_EQ(errorOf([&] { commit([&] { used.DeleteObject(); }); }), ERR_Reference_Violated);
  commit([&] { unused.DeleteObject(); });
}
