// Applications as records.
#include "object_layer/survey/application.h"

#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Carries applications between objects and records, and turns filters on them into the filter of
// the library. An object is written in two steps: write fills the plain fields and the numbers of
// instrument info and set-up, writeParts adds the settings and the result with their sizes. read
// needs the fields of both steps to make the object. For a selection, selectTypes and
// selectDomains each fill their own fields of KV7_APPLFILTER, and a filter that excludes nothing
// leaves the selection untouched.
constexpr std::uint8_t noDomain = 99;

void selectTypes(const ApplTypeFilterC& filter, SelectionC& selection) {
  const std::uint32_t count = filter.getCount();
  if (count == 0) {
    return;
  }
  auto& types = selection.inLibrary<KV7_APPLFILTER>();
  // The list in the library filter has a fixed number of places. A longer one is refused before
  // the loop could write past the end; it is not cut, as that would select something else.
  if (count > std::size(types.types)) {
    raise(ERR_Too_Many_Filter_Values);
  }
  // Mode 1 lets the listed types pass, mode 2 keeps them out.
  types.typeMode = filter.getExclusionMode() ? 2 : 1;
  types.typeCount = static_cast<std::uint16_t>(count);
  for (std::uint32_t i = 0; i < count; ++i) {
    types.types[i] = filter.getApplicationTypeAt(i);
  }
}

// The filter names domains as bits 0 to 3 of a mask, while the library wants a list of domain
// numbers with a count and a mode.
void selectDomains(const ApplDomainFilterC& filter, SelectionC& selection) {
  constexpr std::uint32_t allDomains = 0xF;
  const std::uint32_t mask = filter.getApplicationDomain();
  const bool excludes = filter.getExclusionMode();
  // Bits above the fourth stand for no domain. They raise the error before the selection is
  // changed.
  if ((mask & ~allDomains) != 0) {
    raise(ERR_Invalid_Enum_Value);
  }
  // Without a named domain, or with all four let through, there is no condition to set. Excluding
  // all four is one, and goes on to the case below.
  if (mask == 0 || (mask == allDomains && !excludes)) {
    return;
  }
  auto& domains = selection.inLibrary<KV7_APPLFILTER>();
  domains.domainCount = 0;
  domains.domainMode = excludes ? 2 : 1;
  // Instead of excluding four domains, the list admits a single number, 99, which lies outside 0
  // to 3 and so matches none of them.
  if (mask == allDomains) {  // nothing passes
    domains.domainMode = 1;
    domains.domains[domains.domainCount++] = noDomain;
    return;
  }
  for (std::uint8_t domain = 0; domain < 4; ++domain) {
    // A mask of 0xA has bits 1 and 3 set, so the list becomes 1, 3 and the count 2.
    if ((mask >> domain & 1) != 0) {
      domains.domains[domains.domainCount++] = domain;
    }
  }
}

struct Applications {
  using Object = ApplicationC;
  using Structure = KV7_APPLICATION;
  using Filter = KV7_APPLFILTER;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Application;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::ApplicationNumber),
                                         orderBy<&Structure::Type>(KV7_KEYTYPE::ApplicationType),
                                         orderBy<&Structure::CTime>(KV7_KEYTYPE::ApplicationTime)};
  static constexpr auto nameOf = &Object::getApplId;
  static constexpr DumpT dump = {
      ">>>>>> STORED APPLICATIONS >>>>>\n\n",
      "AplNum |  ApplID  | Inf | Set | DomK | Type | InfFlg | LObjStat | CTime    | MTime \n", 87};

  static void write(const Object& application, Structure& record) {
    record.Inf = numberOf(application.getInstrumentInfo());
    record.Set = numberOf(application.getInstrumentSetup());
    putText(record.ApplID, application.getApplId());
    record.version = application.getVersion();
    record.DomK = static_cast<std::uint8_t>(application.getApplDomainKind());
    record.Type = application.getApplType();
    record.InfFlg = application.getApplInfoFlag();
    record.LObjStat = application.getLinkedObjectStatus();
    record.CTime = application.getCreationTime();
    record.MTime = application.getModificationTime();
  }

  // Size and content belong together: read hands the same pairs to getResult.
  static void writeParts(const Object& application, Structure& record) {
    putResult(record.settingsSize, record.settings, application.peekGenericSettings());
    putResult(record.resultSize, record.result, application.peekGenericResult());
  }

  /// Its positions name the application, its set-up stands on one of them: without the set-up all
  /// can go.
  static void makeWay(Structure& record, const char*) { record.Set = 0; }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, getText<Object::MAX_APPL_ID_SIZE>(record.ApplID),
                                    record.version, record.DomK, record.Type, record.InfFlg,
                                    record.LObjStat, record.CTime, record.MTime,
                                    getResult(id, record.settingsSize, record.settings),
                                    getResult(id, record.resultSize, record.result),
                                    referenceTo<InstrumentInfoC>(id, record.Inf),
                                    referenceTo<ZNTInstrumentSetupC>(id, record.Set));
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectTypes, selectDomains);
  }

  // The bits of LObjStat appear in two groups: the lower ones directly, those from bit 4 on after
  // a shift, so that 0x10 is looked up as bit 0 of the second group.
  static std::string describe(const Structure& record) {
    return format("  %2u   |  %6s  | %3u | %3u |  %2u  | %4u | %s    | %s.%s | %4.4f | %4.4f \n",
                  record.AplNum, record.ApplID, record.Inf, record.Set, record.DomK, record.Type,
                  flagLetters(record.InfFlg, "IMS").c_str(),
                  flagLetters(record.LObjStat, "PGFM").c_str(),
                  flagLetters(record.LObjStat >> 4, "CmR").c_str(), record.CTime, record.MTime);
  }
};

}  // namespace

extern constinit const StoredClassT storedApplication = storedClass<Applications>();

}  // namespace ODM
