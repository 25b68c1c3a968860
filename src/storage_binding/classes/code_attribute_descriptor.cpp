// What values a code takes, as records.
#include "object_layer/catalogue/code_attribute_descriptor.h"

#include "object_layer/catalogue/code_descriptor.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Carries attribute descriptors between objects and records, and refuses those that are not
// consistent in themselves. write fills name, flags and the number of the code; writeParts adds
// the value container, and read makes the object from all of these. The descriptors of one code
// are selected by CDeNum, for which there is a key order as well.
struct AttributeDescriptors {
  using Object = CodeAttributeDescriptorC;
  using Structure = KV7_ATTRIB_DESCRIPTOR;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::AttributeDescriptor;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::AttributeDescriptorNumber),
      orderBy<&Structure::CDeNum>(KV7_KEYTYPE::AttributeDescriptorCode)};
  static constexpr auto nameOf = &Object::getAttrDescrName;
  static constexpr DumpT dump = {">>>>>> STORED CODE ATTRIBUTE DESCRIPTORS >>>>>\n\n",
                                 "ADeNum | ADeName  |  Flags   | CDeNum \n", 74};

  static void write(const Object& attribute, Structure& record) {
    // The check stands before the first assignment, so a refused descriptor leaves the record as
    // it was.
    if (const auto result = attribute.checkConsistency();
        result != CodeAttributeDescriptorTypes::CC_Consistent) {
      // The number that the check returned goes into the error text, since the error code alone
      // does not tell which condition failed.
      ConstraintErrorC error(ERR_Inconsistent_Object);
      error.appendToErrorString(
          "Consistency check of 'CodeAttributeDescriptorC' object failed with result " +
              std::to_string(result),
          nullptr, __builtin_FILE(), __builtin_LINE());
      throw error;
    }
    record.CDeNum = numberOf(attribute.getCodeDescriptor());
    putText(record.ADeName, attribute.getAttrDescrName());
    record.Flags = static_cast<std::uint16_t>(attribute.getCodeAttrDescrStatus());
  }

  // The container goes into blob together with its size, and getResult needs both when the record
  // is read.
  static void writeParts(const Object& attribute, Structure& record) {
    putResult(record.blobSize, record.blob, attribute.peekValueContainer().get());
  }

  // Only the name gives way; the record still belongs to its code and keeps its flags.
  static void makeWay(Structure& record, const char* name) { putBytes(record.ADeName, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(
        id, getText<Object::MAX_ATTR_DESCR_NAME_SIZE>(record.ADeName).wcstr(), record.Flags,
        getResult(id, record.blobSize, record.blob),
        referenceTo<CodeDescriptorC>(id, record.CDeNum));
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection,
                      selectChildren<&Structure::CDeNum, CodeAttributeDescriptorParentFilterC>);
  }

  static std::string describe(const Structure& record) {
    return format("  %2u   |  %6s  | %s | %2u  \n", record.ADeNum, record.ADeName,
                  flagLetters(record.Flags, "CRMSFHDU").c_str(), record.CDeNum);
  }
};

}  // namespace

extern constinit const StoredClassT storedCodeAttributeDescriptor =
    storedClass<AttributeDescriptors>();

}  // namespace ODM
