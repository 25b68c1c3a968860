// A code at a point, a free code or a feature; the codes of one of these.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeAttributeInstanceSetC;

class CodeInstanceC : public PersistentC<CodeInstanceC> {
public:
  using CodeOwnerTypeT = CodeInstanceTypes::CodeOwnerTypeT;

  CodeInstanceC() = default;
  // From storage.
  CodeInstanceC(ObjectIdC const& id, d_RefC<CodeDescriptorC> const& descriptor,
                d_Ref_AnyC const& owner, CodeOwnerTypeT ownerType, std::uint32_t status,
                double lastEditTime);
  CodeInstanceC(CodeInstanceC const&) = default;
  CodeInstanceC& operator=(CodeInstanceC const&) = default;
  ~CodeInstanceC() override;

  d_RefC<CodeDescriptorC> const& getDescriptor() const { return descriptor_; }
  void setDescriptor(d_RefC<CodeDescriptorC> const& d) { setReference(descriptor_, d); }
  d_Ref_AnyC const& getOwner() const { return owner_; }
  CodeOwnerTypeT getOwnerType() const { return ownerType_; }
  void setOwner(d_RefC<AbstractPointC> const& owner);
  void setOwner(d_RefC<FreeCodeC> const& owner);
  void setOwner(d_RefC<FeatureC> const& owner);
  void setOwner(d_Ref_AnyC const& owner, CodeOwnerTypeT type);
  std::uint32_t getCodeInstStatus() const { return status_; }
  void modifyCodeInstStatus(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(status_, set, clear);
  }
  double getLastEditTime() const { return lastEditTime_; }
  void setLastEditTime(double time) { set(lastEditTime_, time); }
  CodeAttributeInstanceSetC const& getCodeAttributeInstanceSet() const;

  void listParts(PartsC& parts) override;

private:
  d_RefC<CodeDescriptorC> descriptor_;
  d_Ref_AnyC owner_;
  CodeOwnerTypeT ownerType_ = CodeInstanceTypes::OT_None;
  std::uint32_t status_ = 0;
  double lastEditTime_ = 0;
  OwnSetC<CodeAttributeInstanceSetC> attributeInstances_;
};

// Tests in memory, and looks at the type and the unique id of the owner only.
class CodeInstParentFilterC : public KindOfFilterC<CodeInstParentFilterC, CodeInstanceC, 901> {
public:
  using CodeOwnerTypeT = CodeInstanceTypes::CodeOwnerTypeT;

  CodeInstParentFilterC(d_Ref_AnyC const& parent, CodeOwnerTypeT type)
      : parent_(parent), parentType_(type) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(CodeInstanceC const* instance) const override;

  d_Ref_AnyC const& getParentReference() const { return parent_; }
  CodeOwnerTypeT getParentType() const { return parentType_; }
  void setParent(d_RefC<AbstractPointC> const& parent);
  void setParent(d_RefC<FreeCodeC> const& parent);
  void setParent(d_RefC<FeatureC> const& parent);
  void setParent(d_Ref_AnyC const& parent, CodeOwnerTypeT type);

private:
  d_Ref_AnyC parent_;
  CodeOwnerTypeT parentType_;
};

// The codes at an object.
class CodeInstanceSetC : public ChildSetC<CodeInstanceC> {
public:
  static constexpr std::uint32_t byOwner = 2;  // the set's own order

  CodeInstanceSetC(d_ObjectC const* owner, CodeInstanceTypes::CodeOwnerTypeT ownerType)
      : ChildSetC(owner, byOwner), ownerType_(ownerType) {}

protected:
  std::unique_ptr<FilterC<CodeInstanceC>> parentFilter() const override;

private:
  CodeInstanceTypes::CodeOwnerTypeT ownerType_;
};

}  // namespace ODM
