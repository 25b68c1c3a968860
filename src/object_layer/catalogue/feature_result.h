// What an application found out about a feature, with the feature's role in that application; the
// results of one application, and their filters.
#pragma once

#include <memory>
#include <string>

#include "object_layer/core/persistent.h"

namespace ODM {

class FeatureResultC : public PersistentC<FeatureResultC> {
public:
  static constexpr std::size_t MAX_ROLE_ID_SIZE = 16;

  FeatureResultC() = default;
  /// From storage.
  FeatureResultC(const ObjectIdC& id, const char* roleName, std::uint32_t sequenceNumber,
                 std::unique_ptr<GenericResultC> data, std::uint32_t flag,
                 const d_RefC<FeatureC>& feature, const d_RefC<ApplicationC>& application,
                 double timeStamp);
  FeatureResultC(const FeatureResultC& other) : FeatureResultC() { *this = other; }
  FeatureResultC& operator=(const FeatureResultC&) = default;

  const char* getRoleName() const { return roleName_.c_str(); }
  void setRoleName(const char* name) { setText(roleName_, name, MAX_ROLE_ID_SIZE); }
  std::uint32_t getSequenceNumber() const { return sequenceNumber_; }
  void setSequenceNumber(std::uint32_t number) { set(sequenceNumber_, number); }
  const d_RefC<FeatureC>& getFeature() const { return feature_; }
  void setFeature(const d_RefC<FeatureC>& feature) { setReference(feature_, feature); }
  const d_RefC<ApplicationC>& getApplication() const { return application_; }
  void setApplication(const d_RefC<ApplicationC>& a) { setReference(application_, a); }
  std::uint32_t getFeatureResultFlag() const { return flag_; }
  void modifyFeatureResultFlag(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(flag_, set, clear);
  }
  double getTimeStamp() const { return timeStamp_; }
  void setTimeStamp(double timeStamp) { set(timeStamp_, timeStamp); }

  GenericResultC* getGenericFeatureResData(const char* resultType) { return data_.get(resultType); }
  GenericResultC* peekGenericFeatureResData() const { return data_.peek(); }
  void setGenericFeatureResData(GenericResultC* result) { data_.set(result); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<ApplicationC> application_;
  d_RefC<FeatureC> feature_;
  std::string roleName_;
  std::uint32_t sequenceNumber_ = 0;
  std::uint32_t flag_ = 0;
  double timeStamp_ = 0;
  OwnedResultC data_{*this};
};

class FeatureResRolenameFilterC
    : public KindOfFilterC<FeatureResRolenameFilterC, FeatureResultC, 1401> {
public:
  /// ERR_Text_Too_Long for more than 16 characters.
  explicit FeatureResRolenameFilterC(const char* name) { setRoleName(name); }

  const char* getRolename() const { return name_.c_str(); }
  void setRoleName(const char* name) {
    name_ = checkedText(name, FeatureResultC::MAX_ROLE_ID_SIZE);
  }

private:
  std::string name_;
};

class FeatureResStatusFilterC : public MaskFilterC<FeatureResStatusFilterC, FeatureResultC, 1402> {
public:
  explicit FeatureResStatusFilterC(std::uint32_t positiveMask = 0, std::uint32_t negativeMask = 0)
      : MaskFilterC(positiveMask, negativeMask) {}
};

class FeatureResParentFilterC
    : public ParentFilterC<FeatureResParentFilterC, FeatureResultC, 1403, ApplicationC> {
public:
  using ParentFilterC::ParentFilterC;
};

/// The feature results of an application, in the order of their roles.
class FeatureResultSetC : public ChildrenC<FeatureResultC, FeatureResParentFilterC,
                                           FeatureResultTypes::SC_APPLICATION_ROLE> {
public:
  using ChildrenC::ChildrenC;
};

}  // namespace ODM
