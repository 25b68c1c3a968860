// A code that was recorded for itself, at no point and no feature.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeInstanceSetC;

class FreeCodeC : public PersistentC<FreeCodeC> {
public:
  FreeCodeC() = default;
  /// From storage.
  FreeCodeC(const ObjectIdC& id, double timeStamp, const d_RefC<ApplicationC>& creatorApplication);

  double getTimeStamp() const { return timeStamp_; }
  void setTimeStamp(double timeStamp) { set(timeStamp_, timeStamp); }
  const d_RefC<ApplicationC>& getCreatorApplication() const { return creatorApplication_; }
  void setCreatorApplication(const d_RefC<ApplicationC>& application) {
    setReference(creatorApplication_, application);
  }
  const CodeInstanceSetC& getCodeInstanceSet() const;

  void listParts(PartsC& parts) override;

private:
  double timeStamp_ = 0;
  d_RefC<ApplicationC> creatorApplication_;
  OwnSetC<CodeInstanceSetC> codeInstances_;
};

/// Tests in memory, and looks at unique ids only: null finds the codes without application.
class FreeCodeApplicationFilterC
    : public KindOfFilterC<FreeCodeApplicationFilterC, FreeCodeC, 1102> {
public:
  explicit FreeCodeApplicationFilterC(const d_RefC<ApplicationC>& application)
      : application_(application) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(const FreeCodeC* code) const override;

  const d_RefC<ApplicationC>& getApplication() const { return application_; }

private:
  d_RefC<ApplicationC> application_;
};

}  // namespace ODM
