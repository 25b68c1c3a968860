#include "object_layer/catalogue/code_group.h"

namespace ODM {

CodeGroupC::CodeGroupC(const wchar_t* name) : name_(checkedText<MAX_NAME_SIZE>(name)) {}

CodeGroupC::CodeGroupC(const ObjectIdC& id, const wchar_t* name, std::uint32_t status)
    : status_(status), name_(checkedText<MAX_NAME_SIZE>(name)) {
  becomeStored(id);
}

}  // namespace ODM
