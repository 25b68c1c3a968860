// A code that was recorded for itself, at no point and no feature.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeInstanceSetC;

class FreeCodeC : public PersistentC<FreeCodeC> {
public:
  FreeCodeC() = default;
  // From storage.
  FreeCodeC(ObjectIdC const& id, double timeStamp, d_RefC<ApplicationC> const& creatorApplication);
  FreeCodeC(FreeCodeC const&) = default;
  FreeCodeC& operator=(FreeCodeC const&) = default;
  ~FreeCodeC() override;

  double getTimeStamp() const { return timeStamp_; }
  void setTimeStamp(double timeStamp) { set(timeStamp_, timeStamp); }
  d_RefC<ApplicationC> const& getCreatorApplication() const { return creatorApplication_; }
  void setCreatorApplication(d_RefC<ApplicationC> const& application) {
    setReference(creatorApplication_, application);
  }
  CodeInstanceSetC const& getCodeInstanceSet() const;

  void listParts(PartsC& parts) override;

private:
  double timeStamp_ = 0;
  d_RefC<ApplicationC> creatorApplication_;
  OwnSetC<CodeInstanceSetC> codeInstances_;
};

// Tests in memory, and looks at unique ids only: null finds the codes without application.
class FreeCodeApplicationFilterC
    : public KindOfFilterC<FreeCodeApplicationFilterC, FreeCodeC, 1102> {
public:
  explicit FreeCodeApplicationFilterC(d_RefC<ApplicationC> const& application)
      : application_(application) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(FreeCodeC const* code) const override;

  d_RefC<ApplicationC> const& getApplication() const { return application_; }

private:
  d_RefC<ApplicationC> application_;
};

}  // namespace ODM
