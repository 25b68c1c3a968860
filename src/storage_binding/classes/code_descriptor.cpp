// Codes as records.
#include "object_layer/catalogue/code_descriptor.h"

#include "object_layer/catalogue/code_group.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Carries codes between objects and records and turns filters on group and intended use into
// conditions of a selection. An id alone need not name one code, so the key order by id also looks
// at the use, and writeKey decides whether a search names one. Empty descriptions are stored as a
// placeholder, which write puts in and read takes out again. selectUses and selectGroups share one
// library filter but fill separate fields of it.
constexpr const wchar_t* noDescription = L"\uFFFF";  // the library wants one
constexpr std::uint8_t noUse = 99;

void selectGroups(const CodeDescrGroupFilterC& filter, SelectionC& selection) {
  const std::vector<std::uint32_t> groups =
      numbersOf(filter, &CodeDescrGroupFilterC::getCodeGroupAt);
  // A single group that is let through becomes a plain condition on the record field, which also
  // has a key order. Several groups, or excluded ones, need the list in the library filter, and no
  // group at all sets no condition.
  if (groups.size() == 1 && !filter.getExclusionMode()) {
    selection.equal<&KV7_CODE_DESCRIPTOR::CDeGrpNum>(groups.front());
  } else if (!groups.empty()) {
    auto& codes = selection.inLibrary<KV7_CODEDESCRFILTER>();
    codes.codeGroupMode = filter.getExclusionMode() ? 2 : 1;
    codes.codeGroupCount = filter.getCount();
    // The vector ends with this function, so the numbers are handed to the selection to keep for
    // the filter.
    codes.codeGroups = selection.keep(groups);
  }
}

// Uses come as bits 0 to 6 of a mask and leave as a list of numbers; other bits raise an error
// before the selection is changed.
void selectUses(const CodeDescrIntendedUseFilterC& filter, SelectionC& selection) {
  constexpr std::uint32_t allUses = 0x7F;
  const std::uint32_t mask = filter.getIntendedUse();
  const bool excludes = filter.getExclusionMode();
  if ((mask & ~allUses) != 0) {
    raise(ERR_Invalid_Enum_Value);
  }
  if (mask == 0 || (mask == allUses && !excludes)) {
    return;
  }
  auto& codes = selection.inLibrary<KV7_CODEDESCRFILTER>();
  // Excluding all seven uses is written as mode 1 with the single number 99. The loop below yields
  // only 0 to 6, so 99 is none of the seven.
  codes.intendedUseMode = excludes && mask != allUses ? 2 : 1;
  codes.intendedUseCount = 0;
  if (mask == allUses) {  // nothing passes
    codes.intendedUses[codes.intendedUseCount++] = noUse;
    return;
  }
  for (std::uint8_t use = 0; use < 7; ++use) {
    // A mask of 0x41 gives the uses 0 and 6 and a count of 2.
    if ((mask >> use & 1) != 0) {
      codes.intendedUses[codes.intendedUseCount++] = use;
    }
  }
}

// Several codes may have one id, each for a use of its own. Who looks for the id may name a use.
constexpr KeyFieldT useIfNamed = {
    [](const void* record, const void* wanted) {
      // The use is taken from the wanted record: 0 there fits any stored use, while 3 fits only
      // records whose use is 3.
      const std::uint8_t use = static_cast<const KV7_CODE_DESCRIPTOR*>(wanted)->CDeIntUse;
      return use == 0 || use == static_cast<const KV7_CODE_DESCRIPTOR*>(record)->CDeIntUse;
    },
    0};

struct CodeDescriptors {
  using Object = CodeDescriptorC;
  using Structure = KV7_CODE_DESCRIPTOR;
  using Filter = KV7_CODEDESCRFILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::CodeDescriptor;
  // The order by id is spelled out because its second field is compared by useIfNamed and not
  // simply by value.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::CodeDescriptorNumber),
      {KV7_KEYTYPE::CodeDescriptorId, {&keyField<&Structure::CDeID>, &useIfNamed}, false},
      orderBy<&Structure::CDeDescr>(KV7_KEYTYPE::CodeDescriptorDescription),
      orderBy<&Structure::CDeUsageT>(KV7_KEYTYPE::CodeDescriptorUsageTime),
      orderBy<&Structure::CDeSCut>(KV7_KEYTYPE::CodeDescriptorShortcut),
      orderBy<&Structure::CDeGrpNum>(KV7_KEYTYPE::CodeDescriptorGroup)};
  static constexpr auto nameOf = &Object::getCodeId;
  static constexpr DumpT dump = {">>>>>> STORED CODE DESCRIPTORS >>>>>\n\n",
                                 "CDeNum | CDeID  |    CDeDescr    | CDeGrpNum | CDeIntUse |   "
                                 "CDeSCut   | CDeUsageT | CDeModT \n",
                                 93};

  static void write(const Object& code, Structure& record) {
    record.CDeGrpNum = numberOf(code.getCodeGroup());
    record.CDeSCut = code.getShortCut();
    record.CDeModT = code.getLastModificationTime();
    record.CDeUsageT = code.getLastUsageTime();
    record.CDeIntUse = static_cast<std::uint8_t>(code.getIntendedUse());
    record.status = code.getStatus();
    putId(record.CDeID, code.getCodeId());
    // The placeholder is a text of the one character U+FFFF. read compares with the same constant
    // and gives back an empty description, so both places must go on using noDescription.
    putText(record.CDeDescr, *code.getDescription() ? code.getDescription() : noDescription);
    record.displayAttributes = toRecord(code.getDisplayAttributes());
  }

  // The shortcut is given up along with the id, so that neither of them stays occupied by this
  // record.
  static void makeWay(Structure& record, const char* name) {
    putBytes(record.CDeID, name);
    record.CDeSCut = Object::noShortCut;
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    const auto description = getText<Object::MAX_DESCRIPTION_SIZE>(record.CDeDescr);
    return std::make_unique<Object>(
        id, record.CDeIntUse, getText<Object::MAX_CODE_ID_SIZE>(record.CDeID).wcstr(),
        description == noDescription ? L"" : description.wcstr(),
        referenceTo<CodeGroupC>(id, record.CDeGrpNum), record.CDeSCut, record.CDeModT,
        record.CDeUsageT, toAttributes(record.displayAttributes), record.status);
  }

  /// Only who looks for one code names its use.
  static void writeKey(const Object&, Structure& record, CompareTypeEnumT comparison) {
    // With 0 in the key, useIfNamed no longer looks at the use. Otherwise a search by range or
    // order would pass over codes that differ only in their use.
    if (comparison != CT_Equal) {
      record.CDeIntUse = 0;
    }
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectUses, selectGroups);
  }

  static std::string describe(const Structure& record) {
    return format("  %2u   |  %4s  |  %6s  |%8u   |  %8u |  %10u | %5.5f | %5.5f |\n",
                  record.CDeNum, record.CDeID, record.CDeDescr, record.CDeGrpNum, record.CDeIntUse,
                  record.CDeSCut, record.CDeUsageT, record.CDeModT);
  }
};

}  // namespace

extern constinit const StoredClassT storedCodeDescriptor = storedClass<CodeDescriptors>();

}  // namespace ODM
