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
  /// From storage.
  CodeAttributeInstanceC(const ObjectIdC& id, const d_RefC<CodeAttributeDescriptorC>& descriptor,
                         const d_RefC<CodeInstanceC>& codeInstance, const VariantC& value);

  const d_RefC<CodeAttributeDescriptorC>& getCodeAttributeDescriptor() const { return descriptor_; }
  void setCodeAttributeDescriptor(const d_RefC<CodeAttributeDescriptorC>& descriptor) {
    setReference(descriptor_, descriptor);
  }
  const d_RefC<CodeInstanceC>& getCodeInstance() const { return codeInstance_; }
  void setCodeInstance(const d_RefC<CodeInstanceC>& i) { setReference(codeInstance_, i); }
  const VariantC& getAttributeValue() const { return value_; }
  /// Any value: whether the descriptor allows it, the check below tells.
  void setAttributeValue(const VariantC& value) { set(value_, value); }

  /// Looks at type, quantity and range. The choice list is not searched.
  ComplianceCheckResultT checkComplianceWithDescriptor() const;

  void listParts(PartsC& parts) override;

private:
  d_RefC<CodeAttributeDescriptorC> descriptor_;
  d_RefC<CodeInstanceC> codeInstance_;
  VariantC value_;
};

class CodeAttributeInstanceParentFilterC
    : public ParentFilterC<CodeAttributeInstanceParentFilterC, CodeAttributeInstanceC, 1001,
                           CodeInstanceC> {
public:
  using ParentFilterC::meets_condition;
  using ParentFilterC::ParentFilterC;
  bool meets_condition(const CodeAttributeInstanceC* instance) const override;
};

/// The attributes of a code instance.
class CodeAttributeInstanceSetC
    : public ChildrenC<CodeAttributeInstanceC, CodeAttributeInstanceParentFilterC,
                       CodeAttributeInstanceTypes::SC_CODE_INSTANCE> {
public:
  using ChildrenC::ChildrenC;

  /// Leaves the iterator on the value of this attribute, or at its end: false.
  static bool FindByCodeAttributeDescriptor(d_IteratorC<CodeAttributeInstanceC>& iterator,
                                            const d_RefC<CodeAttributeDescriptorC>& descriptor);
};

}  // namespace ODM
