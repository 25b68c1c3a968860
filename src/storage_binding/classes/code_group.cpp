// Code groups as records.
#include "object_layer/catalogue/code_group.h"

#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Carries code groups between objects and records that hold little more than a name and a status.
// They refer to no other object and have no parts with a size of their own, so write and read
// cover them completely. The key orders are by number and by name.
struct CodeGroups {
  using Object = CodeGroupC;
  using Structure = KV7_CODEGROUP;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::CodeGroup;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::CodeGroupNumber),
                                         orderBy<&Structure::CGrpName>(KV7_KEYTYPE::CodeGroupName)};
  static constexpr auto nameOf = &Object::getName;
  static constexpr DumpT dump = {">>>>>> STORED CODE GROUPS >>>>>\n\n",
                                 "CGrpNum | CGrpName  |    CGrpFlag    \n", 74};

  static void write(const Object& group, Structure& record) {
    putText(record.CGrpName, group.getName());
    // The record keeps the status in one byte, so bits 0 to 7 are what read can give back.
    record.CGrpFlag = static_cast<std::uint8_t>(group.getStatus());
  }

  // The name is replaced as bytes, without the conversion that write applies; the flag stays.
  static void makeWay(Structure& record, const char* name) { putBytes(record.CGrpName, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, getText<Object::MAX_NAME_SIZE>(record.CGrpName).wcstr(),
                                    record.CGrpFlag);
  }

  static std::string describe(const Structure& record) {
    // Bit 0 of the flag decides between the letter and the dot.
    return format("  %2u   |  %16s  |  %c |\n", record.CGrpNum, record.CGrpName,
                  (record.CGrpFlag & 1) != 0 ? 'I' : '.');
  }
};

}  // namespace

extern constinit const StoredClassT storedCodeGroup = storedClass<CodeGroups>();

}  // namespace ODM
