#include <surveyjob/code_group.h>

#include "interface/templates.h"
#include "object_layer/catalogue/code_group.h"

namespace ODM {

DbCodeGroupC::DbCodeGroupC(const wchar_t* name) : ObjectHandleC(noObject) {
  hold<CodeGroupC>(*this, name);
}

const wchar_t* DbCodeGroupC::GetName() const { return GetImpl()->getName(); }
void DbCodeGroupC::SetName(const wchar_t* name) { GetImpl()->setName(name); }
std::uint8_t DbCodeGroupC::GetStatus() const {
  return static_cast<std::uint8_t>(GetImpl()->getStatus());
}
void DbCodeGroupC::ModifyStatus(std::uint8_t set, std::uint8_t clear) {
  GetImpl()->modifyStatus(set, clear);
}

SURVEYJOB_FAMILY(CodeGroup)

}  // namespace ODM
