// A code that was recorded for itself, at no point and no feature.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeInstanceSetC;

class FreeCodeC : public PersistentC<FreeCodeC> {
public:
  // A new code starts at time 0 and without an application; only the constructor below calls
  // becomeStored().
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
  // Reached through getCodeInstanceSet(), which names this object as the owner; listParts()
  // doesn't list it.
  OwnSetC<CodeInstanceSetC> codeInstances_;
};

// Selects the free codes of one creator application, as the mixed log does when it is limited to
// one.
class FreeCodeApplicationFilterC
    : public CreatorFilterC<FreeCodeApplicationFilterC, FreeCodeC, 1102> {
public:
  using CreatorFilterC::CreatorFilterC;
};

}  // namespace ODM
