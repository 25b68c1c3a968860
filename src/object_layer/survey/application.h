// A run of a field program: what it was, what it worked with and what it left behind.
#pragma once

#include <memory>
#include <vector>

#include "object_layer/core/persistent.h"

namespace ODM {

// Declarations are enough here, since the signatures below use these classes by reference. Code
// that works with a walk or a set has to include its header.
class AllIteratorC;
class FeatureResultSetC;
class PointResultSetC;
class ZNTMeasurementSetC;

// The setters pass their values through set, setText, setReference or modifyFlags, or through the
// owned result, and don't assign the fields directly. A new setter should keep to this.
class ApplicationC : public PersistentC<ApplicationC> {
public:
  using ApplDomainKindT = ApplicationTypes::ApplDomainKindT;
  // Both the size of applId_ and the limit that the constructor gives to checkedText.
  static constexpr std::uint32_t MAX_APPL_ID_SIZE = 32;

  /// ERR_Wrong_Application_Type for a type above 65535.
  explicit ApplicationC(ApplDomainKindT domainKind = 0, std::uint32_t type = 0);
  ApplicationC(const wchar_t* applId, ApplDomainKindT domainKind, std::uint32_t type);
  /// From storage.
  ApplicationC(const ObjectIdC& id, const WStringC<MAX_APPL_ID_SIZE>& applId, std::uint32_t version,
               ApplDomainKindT domainKind, std::uint32_t type, std::uint32_t infoFlag,
               std::uint32_t linkedObjectStatus, double creationTime, double modificationTime,
               std::unique_ptr<GenericResultC> genericSettings,
               std::unique_ptr<GenericResultC> genericResult,
               const d_RefC<InstrumentInfoC>& instrumentInfo,
               const d_RefC<ZNTInstrumentSetupC>& instrumentSetup);
  // Starts from the default constructor so that the initialisers below tie both owned results to
  // the new object, not to the other one. Only then does the assignment bring in the contents.
  ApplicationC(const ApplicationC& other) : ApplicationC() { *this = other; }
  ApplicationC& operator=(const ApplicationC&) = default;

  const wchar_t* getApplId() const { return applId_.wcstr(); }
  void setApplId(const wchar_t* id) { setText(applId_, id); }
  std::uint32_t getVersion() const { return version_; }
  void setVersion(std::uint32_t version) { set(version_, version); }
  ApplDomainKindT getApplDomainKind() const { return domainKind_; }
  void setApplDomainKind(ApplDomainKindT kind) { set(domainKind_, kind); }
  std::uint32_t getApplType() const { return type_; }
  /// Types below 15000 are given once, to the constructor: ERR_Wrong_Application_Type.
  void setApplType(std::uint32_t type);
  std::uint32_t getApplInfoFlag() const { return infoFlag_; }
  void modifyApplInfoFlag(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(infoFlag_, set, clear);
  }
  std::uint32_t getLinkedObjectStatus() const { return linkedObjectStatus_; }
  void modifyLinkedObjectStatus(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(linkedObjectStatus_, set, clear);
  }
  double getCreationTime() const { return creationTime_; }
  void setCreationTime(double time) { set(creationTime_, time); }
  double getModificationTime() const { return modificationTime_; }
  void setModificationTime(double time) { set(modificationTime_, time); }
  const d_RefC<InstrumentInfoC>& getInstrumentInfo() const { return instrumentInfo_; }
  void setInstrumentInfo(const d_RefC<InstrumentInfoC>& i) { setReference(instrumentInfo_, i); }
  const d_RefC<ZNTInstrumentSetupC>& getInstrumentSetup() const { return instrumentSetup_; }
  void setInstrumentSetup(const d_RefC<ZNTInstrumentSetupC>& s) {
    setReference(instrumentSetup_, s);
  }

  // The type name is handed on to the owned result, and the method isn't const. To look at the
  // settings of a const application, or without naming a type, use peekGenericSettings.
  GenericResultC* getGenericSettings(const char* resultType) {
    return genericSettings_.get(resultType);
  }
  GenericResultC* peekGenericSettings() const { return genericSettings_.peek(); }
  void setGenericSettings(GenericResultC* settings) { genericSettings_.set(settings); }
  // Differs from peekGenericResult in the same way as the pair for the settings.
  GenericResultC* getGenericResult(const char* resultType) {
    return genericResult_.get(resultType);
  }
  GenericResultC* peekGenericResult() const { return genericResult_.peek(); }
  void setGenericResult(GenericResultC* result) { genericResult_.set(result); }

  const PointResultSetC& getPointResultSet() const;
  const FeatureResultSetC& getFeatureResultSet() const;
  const ZNTMeasurementSetC& getZNTMeasurementSet() const;
  bool hasPointResults() const;
  bool hasFeatureResults() const;
  bool hasZNTMeasurements() const;
  /// Starts the walk over everything that belongs to the application. The mask adds to what the
  /// walk leaves out already. ERR_Invalid_Connection for an application without database.
  void selectAllRelatedItems(AllIteratorC& walk, std::uint32_t excludeMask,
                             DbAbortTesterI* tester) const;

  /// Settings and results that only the other application has don't count.
  bool isEqual(const ApplicationC& other, bool compareReferences) const;

  void listParts(PartsC& parts) override;

private:
  WStringC<MAX_APPL_ID_SIZE> applId_;
  std::uint32_t version_ = 0;
  // This field and type_ have no initialiser, so each constructor has to set them; the copy
  // constructor does so by way of the default one.
  ApplDomainKindT domainKind_;
  // 0 can still be replaced, 1 to 14999 are fixed, and 15000 to 65535 can be changed within that
  // range.
  std::uint32_t type_;
  std::uint32_t infoFlag_ = 0;
  std::uint32_t linkedObjectStatus_ = 0;
  double creationTime_ = 0;
  double modificationTime_ = 0;
  // Tied to this application from construction on. The constructor for stored objects replaces
  // this initialiser and passes the loaded settings along with the same tie.
  OwnedResultC genericSettings_{*this};
  OwnedResultC genericResult_{*this};
  // A walk reports this instrument and the set-up ahead of all else, unless its mask leaves them
  // out, and later ones only where they differ.
  d_RefC<InstrumentInfoC> instrumentInfo_;
  d_RefC<ZNTInstrumentSetupC> instrumentSetup_;
  // The three sets are obtained with the application as argument, so no constructor fills them,
  // and isEqual doesn't look at them.
  OwnSetC<PointResultSetC> pointResults_;
  OwnSetC<FeatureResultSetC> featureResults_;
  OwnSetC<ZNTMeasurementSetC> measurements_;
};

// A list of application types and a flag that turns its meaning round: with 3 and 7 in the list
// and the flag set, all types except 3 and 7 are meant.
class ApplTypeFilterC : public KindOfFilterC<ApplTypeFilterC, ApplicationC, 101> {
public:
  ApplTypeFilterC() = default;
  ApplTypeFilterC(std::uint32_t type, bool exclusionMode)
      : types_{type}, exclusionMode_(exclusionMode) {}

  // Neither range nor repetition is checked: appending 7 twice gives a count of 2.
  void appendApplicationType(std::uint32_t type) { types_.push_back(type); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(types_.size()); }
  std::uint32_t getApplicationTypeAt(std::uint32_t index) const { return valueAt(types_, index); }
  // The exclusion mode stays as it was; only the list is emptied.
  void clearApplTypes() { types_.clear(); }
  /// All types but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  // Kept in the order of appending, which is what getApplicationTypeAt goes by.
  std::vector<std::uint32_t> types_;
  bool exclusionMode_ = false;
};

/// A mask of domain kinds: bit n is kind n.
class ApplDomainFilterC : public KindOfFilterC<ApplDomainFilterC, ApplicationC, 102> {
public:
  // For kinds 0 and 3 the mask is 1 + 8 = 9. The default of 0 names no kind at all.
  explicit ApplDomainFilterC(std::uint32_t domains = 0, bool exclusionMode = false)
      : domains_(domains), exclusionMode_(exclusionMode) {}

  std::uint32_t getApplicationDomain() const { return domains_; }
  // Replaces the whole mask. To add kind 2 to a mask of 9, pass 9 | 4, which is 13.
  void setApplicationDomain(std::uint32_t domains) { domains_ = domains; }
  /// All kinds but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  // With 32 bits the mask can name the kinds 0 to 31.
  std::uint32_t domains_;
  bool exclusionMode_;
};

}  // namespace ODM
