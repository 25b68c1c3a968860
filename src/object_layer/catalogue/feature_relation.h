// A feature's place among the parts of another one; the relations in which a feature is parent or
// child.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

class FeatureRelationC : public PersistentC<FeatureRelationC> {
public:
  FeatureRelationC() = default;
  /// From storage.
  FeatureRelationC(const ObjectIdC& id, const d_RefC<FeatureC>& parent,
                   const d_RefC<FeatureC>& child, std::uint32_t childSequenceNumber,
                   std::unique_ptr<GenericResultC> genericResult, std::uint32_t rolesOfChild);
  FeatureRelationC(const FeatureRelationC& other) : FeatureRelationC() { *this = other; }
  FeatureRelationC& operator=(const FeatureRelationC&) = default;

  const d_RefC<FeatureC>& getParentFeature() const { return parent_; }
  void setParentFeature(const d_RefC<FeatureC>& parent) { setReference(parent_, parent); }
  const d_RefC<FeatureC>& getChildFeature() const { return child_; }
  void setChildFeature(const d_RefC<FeatureC>& child) { setReference(child_, child); }
  std::uint32_t getChildSequenceNumber() const { return childSequenceNumber_; }
  void setChildSequenceNumber(std::uint32_t number) { set(childSequenceNumber_, number); }
  std::uint32_t getRolesOfChildFlag() const { return rolesOfChild_; }
  void modifyRolesOfChildFlag(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(rolesOfChild_, set, clear);
  }

  GenericResultC* getGenericResult(const char* resultType) {
    return genericResult_.get(resultType);
  }
  GenericResultC* peekGenericResult() const { return genericResult_.peek(); }
  void setGenericResult(GenericResultC* result) { genericResult_.set(result); }

  void listParts(PartsC& parts) override;

private:
  d_RefC<FeatureC> parent_;
  d_RefC<FeatureC> child_;
  std::uint32_t childSequenceNumber_ = 0;
  OwnedResultC genericResult_{*this};
  std::uint32_t rolesOfChild_ = 0;
};

/// The relations whose parent, or whose child, is the feature.
class FeatureRelationParentFilterC
    : public KindOfFilterC<FeatureRelationParentFilterC, FeatureRelationC, 1301> {
public:
  FeatureRelationParentFilterC(const d_RefC<FeatureC>& feature, bool useParentRelation)
      : feature_(feature), useParentRelation_(useParentRelation) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(const FeatureRelationC* relation) const override;

  const d_RefC<FeatureC>& getParent() const { return feature_; }
  void setParent(const d_RefC<FeatureC>& feature) { feature_ = feature; }
  bool getUseParentRelation() const { return useParentRelation_; }
  void setUseParentRelation(bool flag) { useParentRelation_ = flag; }

private:
  d_RefC<FeatureC> feature_;
  bool useParentRelation_;
};

class FeatureRelationSetC : public ChildSetC<FeatureRelationC> {
public:
  /// With useParentRelation those whose parent is the owner, else those whose child it is.
  FeatureRelationSetC(const d_ObjectC* owner, bool useParentRelation)
      : ChildSetC(owner, useParentRelation ? FeatureRelationTypes::SC_PARENT_FEATURE
                                           : FeatureRelationTypes::SC_CHILD_FEATURE),
        useParentRelation_(useParentRelation) {}

  bool getUseParentRelation() const { return useParentRelation_; }

protected:
  std::unique_ptr<FilterC<FeatureRelationC>> parentFilter() const override;

private:
  bool useParentRelation_;
};

}  // namespace ODM
