#include "object_layer/catalogue/code_group.h"

namespace ODM {

CodeGroupC::CodeGroupC(wchar_t const* name) : name_(checkedText<MAX_NAME_SIZE>(name)) {}

CodeGroupC::CodeGroupC(ObjectIdC const& id, wchar_t const* name, std::uint32_t status)
    : status_(status), name_(checkedText<MAX_NAME_SIZE>(name)) {
  becomeStored(id);
}

CodeGroupC::~CodeGroupC() = default;

}  // namespace ODM
