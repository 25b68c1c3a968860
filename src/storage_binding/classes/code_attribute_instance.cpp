// The values of a code at one object as records.
#include "object_layer/catalogue/code_attribute_instance.h"

#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_instance.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Carries the value of an attribute at one code instance between object and record, with the
// numbers of that instance and of the descriptor. These instances define no name, so the key
// orders are by their own number and by the code instance. Selecting by parent uses the latter
// field, CInNum.
struct AttributeInstances {
  using Object = CodeAttributeInstanceC;
  using Structure = KV7_ATTRIB_INSTANCE;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::AttributeInstance;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::AttributeInstanceNumber),
      orderBy<&Structure::CInNum>(KV7_KEYTYPE::AttributeInstanceCode)};
  static constexpr DumpT dump = {">>>>>> STORED CODE ATTRIBUTE INSTANCES >>>>>\n\n",
                                 "AInNum | ADeNum | CInNum | \n", 74};

  static void write(const Object& attribute, Structure& record) {
    record.CInNum = numberOf(attribute.getCodeInstance());
    record.ADeNum = numberOf(attribute.getCodeAttributeDescriptor());
  }

  // The value is written by putValue and read by getValue, not by the pair for results that the
  // descriptors use. Whoever changes one side has to change the other.
  static void writeParts(const Object& attribute, Structure& record) {
    putValue(record.blobSize, record.blob, attribute.getAttributeValue());
  }

  // The descriptor comes before the code instance here, the other way round than in write.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<CodeAttributeDescriptorC>(id, record.ADeNum),
                                    referenceTo<CodeInstanceC>(id, record.CInNum),
                                    getValue(id, record.blobSize, record.blob));
  }

  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection,
                      selectChildren<&Structure::CInNum, CodeAttributeInstanceParentFilterC>);
  }

  static std::string describe(const Structure& record) {
    return format("  %2u   |   %2u   |  %2u   \n", record.AInNum, record.ADeNum, record.CInNum);
  }
};

}  // namespace

extern constinit const StoredClassT storedCodeAttributeInstance = storedClass<AttributeInstances>();

}  // namespace ODM
