// The code list, and codes at points, free codes and features, through their handles.
#include <gtest/gtest.h>

#include <cwchar>

#include "interface/handle_rules.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

DbVariantC distance(double metres) {
  return {DbVariantC::VT_Double, metres, DbVariantC::PQ_Distance};
}

using CodeAttributes = HandleRulesTest;

}  // namespace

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
          attribute.Append2ChoiceList(distance(2));
          attribute.Append2ChoiceList(DbVariantC());
          attribute.Append2ChoiceList(distance(4));
        },
        [](const Attribute& attribute) {
          Attribute walked(attribute);
          DbVariantC one, two, none;
          return walked.GetFirstChoiceListItem(one) && walked.GetNextChoiceListItem(two) &&
                 !walked.GetNextChoiceListItem(none) && one == distance(2) && two == distance(4) &&
                 none.GetValueType() == 0 && attribute.GetValueType() == DbVariantC::VT_Double &&
                 attribute.GetPhysicalQuantityKind() == DbVariantC::PQ_Distance;
        }}});

  commit([&] { DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Day"); });
  expectKept<FreeCodeFamily>(
      &DbFreeCodeC::CreateFreeCode,
      {value(&DbFreeCodeC::SetTimeStamp, &DbFreeCodeC::GetTimeStamp, 57484.75),
       reference(&DbFreeCodeC::SetCreatorApplication, &DbFreeCodeC::GetCreatorApplication,
                 first<ApplicationFamily>())});

  using Instance = DbCodeInstanceC;
  const DbFreeCodeRefC owner = first<FreeCodeFamily>();
  expectKept<CodeInstanceFamily>(
      &Instance::CreateCodeInstance,
      {reference(&Instance::SetDescriptor, &Instance::GetDescriptor, first<CodeDescriptorFamily>()),
       {[=](Instance& code) { code.SetOwner(owner); },
        [=](const Instance& code) {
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
