// The value of one attribute of a code at a point, a free code or a feature.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"
#include "object_layer/core/variant.h"

namespace ODM {

class CodeAttributeInstanceC : public PersistentC<CodeAttributeInstanceC> {
public:
  using ComplianceCheckResultT = CodeAttributeInstanceTypes::ComplianceCheckResultT;

  CodeAttributeInstanceC() = default;
  // From storage.
  CodeAttributeInstanceC(ObjectIdC const& id, d_RefC<CodeAttributeDescriptorC> const& descriptor,
                         d_RefC<CodeInstanceC> const& codeInstance, VariantC const& value);
  CodeAttributeInstanceC(CodeAttributeInstanceC const&) = default;
  CodeAttributeInstanceC& operator=(CodeAttributeInstanceC const&) = default;
  ~CodeAttributeInstanceC() override;

  d_RefC<CodeAttributeDescriptorC> const& getCodeAttributeDescriptor() const { return descriptor_; }
  void setCodeAttributeDescriptor(d_RefC<CodeAttributeDescriptorC> const& descriptor) {
    setReference(descriptor_, descriptor);
  }
  d_RefC<CodeInstanceC> const& getCodeInstance() const { return codeInstance_; }
  void setCodeInstance(d_RefC<CodeInstanceC> const& i) { setReference(codeInstance_, i); }
  VariantC const& getAttributeValue() const { return value_; }
  // Any value: whether the descriptor allows it, the check below tells.
  void setAttributeValue(VariantC const& value) { set(value_, value); }

  // Looks at type, quantity and range. The choice list is not searched.
  ComplianceCheckResultT checkComplianceWithDescriptor() const;

  void listParts(PartsC& parts) override;

private:
  d_RefC<CodeAttributeDescriptorC> descriptor_;
  d_RefC<CodeInstanceC> codeInstance_;
  VariantC value_;
};

class CodeAttributeInstanceParentFilterC
    : public KindOfFilterC<CodeAttributeInstanceParentFilterC, CodeAttributeInstanceC, 1001> {
public:
  explicit CodeAttributeInstanceParentFilterC(d_RefC<CodeInstanceC> const& parent)
      : parent_(parent) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(CodeAttributeInstanceC const* instance) const override;

  d_RefC<CodeInstanceC> const& getParent() const { return parent_; }
  void setParent(d_RefC<CodeInstanceC> const& parent) { parent_ = parent; }

private:
  d_RefC<CodeInstanceC> parent_;
};

// The attributes of a code instance.
class CodeAttributeInstanceSetC : public ChildSetC<CodeAttributeInstanceC> {
public:
  explicit CodeAttributeInstanceSetC(d_ObjectC const* owner)
      : ChildSetC(owner, CodeAttributeInstanceTypes::SC_CODE_INSTANCE) {}

  // Leaves the iterator on the value of this attribute, or at its end: false.
  static bool FindByCodeAttributeDescriptor(d_IteratorC<CodeAttributeInstanceC>& iterator,
                                            d_RefC<CodeAttributeDescriptorC> const& descriptor);

protected:
  std::unique_ptr<FilterC<CodeAttributeInstanceC>> parentFilter() const override;
};

}  // namespace ODM
