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
  /// From storage.
  CodeInstanceC(const ObjectIdC& id, const d_RefC<CodeDescriptorC>& descriptor,
                const d_Ref_AnyC& owner, CodeOwnerTypeT ownerType, std::uint32_t status,
                double lastEditTime);

  const d_RefC<CodeDescriptorC>& getDescriptor() const { return descriptor_; }
  void setDescriptor(const d_RefC<CodeDescriptorC>& d) { setReference(descriptor_, d); }
  const d_Ref_AnyC& getOwner() const { return owner_; }
  CodeOwnerTypeT getOwnerType() const { return ownerType_; }
  void setOwner(const d_RefC<AbstractPointC>& owner);
  void setOwner(const d_RefC<FreeCodeC>& owner);
  void setOwner(const d_RefC<FeatureC>& owner);
  void setOwner(const d_Ref_AnyC& owner, CodeOwnerTypeT type);
  std::uint32_t getCodeInstStatus() const { return status_; }
  void modifyCodeInstStatus(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(status_, set, clear);
  }
  double getLastEditTime() const { return lastEditTime_; }
  void setLastEditTime(double time) { set(lastEditTime_, time); }
  const CodeAttributeInstanceSetC& getCodeAttributeInstanceSet() const;

  void listParts(PartsC& parts) override;

private:
  d_RefC<CodeDescriptorC> descriptor_;
  d_Ref_AnyC owner_;
  CodeOwnerTypeT ownerType_ = CodeInstanceTypes::OT_None;
  std::uint32_t status_ = 0;
  double lastEditTime_ = 0;
  OwnSetC<CodeAttributeInstanceSetC> attributeInstances_;
};

/// Tests in memory, and looks at the type and the unique id of the owner only.
class CodeInstParentFilterC : public KindOfFilterC<CodeInstParentFilterC, CodeInstanceC, 901> {
public:
  using CodeOwnerTypeT = CodeInstanceTypes::CodeOwnerTypeT;

  CodeInstParentFilterC(const d_Ref_AnyC& parent, CodeOwnerTypeT type)
      : parent_(parent), parentType_(type) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(const CodeInstanceC* instance) const override;

  const d_Ref_AnyC& getParentReference() const { return parent_; }
  CodeOwnerTypeT getParentType() const { return parentType_; }
  void setParent(const d_RefC<AbstractPointC>& parent);
  void setParent(const d_RefC<FreeCodeC>& parent);
  void setParent(const d_RefC<FeatureC>& parent);
  void setParent(const d_Ref_AnyC& parent, CodeOwnerTypeT type);

private:
  d_Ref_AnyC parent_;
  CodeOwnerTypeT parentType_;
};

/// The codes at an object.
class CodeInstanceSetC : public ChildSetC<CodeInstanceC> {
public:
  CodeInstanceSetC(const d_ObjectC* owner, CodeInstanceTypes::CodeOwnerTypeT ownerType)
      : ChildSetC(owner, CodeInstanceTypes::SC_OWNER), ownerType_(ownerType) {}

protected:
  std::unique_ptr<FilterC<CodeInstanceC>> parentFilter() const override;

private:
  CodeInstanceTypes::CodeOwnerTypeT ownerType_;
};

}  // namespace ODM
