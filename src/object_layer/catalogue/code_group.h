// A named group of codes in a job's code list.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeGroupC : public PersistentC<CodeGroupC> {
public:
  static constexpr std::uint32_t MAX_NAME_SIZE = 32;

  CodeGroupC() = default;
  explicit CodeGroupC(const wchar_t* name);
  /// From storage.
  CodeGroupC(const ObjectIdC& id, const wchar_t* name, std::uint32_t status);

  const wchar_t* getName() const { return name_.wcstr(); }
  void setName(const wchar_t* name) { setText(name_, name); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }

private:
  std::uint32_t status_ = 0;
  WStringC<MAX_NAME_SIZE> name_;
};

}  // namespace ODM
