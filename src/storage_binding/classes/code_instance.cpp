// The codes at points, lines and moments as records.
#include "object_layer/catalogue/code_instance.h"

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/feature.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/free_code.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

// Carries codes between objects and records, each with its owner: an abstract point, a free code
// or a feature. An owner is stored as type and number, as the number alone does not tell which
// class it counts in. From the type this function picks the class of the reference that read hands
// to the object; other types give an empty one. Selecting by parent and the key order by owner use
// the same two fields.
d_Ref_AnyC ownerOf(const KV7_CODE_INSTANCE& record, const d_ObjectC::ObjectIdC& id) {
  switch (record.CInstOType) {
    case CodeInstanceTypes::OT_Abstract_Point:
      return referenceTo<AbstractPointC>(id, record.CInstONum);
    case CodeInstanceTypes::OT_Free_Code:
      return referenceTo<FreeCodeC>(id, record.CInstONum);
    case CodeInstanceTypes::OT_Feature:
      return referenceTo<FeatureC>(id, record.CInstONum);
    default:
      return {};
  }
}

struct CodeInstances {
  using Object = CodeInstanceC;
  using Structure = KV7_CODE_INSTANCE;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::CodeInstance;
  // In the order by owner the type comes first, so the codes of one owner stand next to each
  // other.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::CodeInstanceNumber),
      orderBy<&Structure::CInstDescrNum>(KV7_KEYTYPE::CodeInstanceDescriptor),
      orderBy<&Structure::CInstOType, &Structure::CInstONum>(KV7_KEYTYPE::CodeInstanceOwner),
      orderBy<&Structure::CIEditTime>(KV7_KEYTYPE::CodeInstanceTime)};
  static constexpr DumpT dump = {
      ">>>>>> STORED CODE INSTANCES >>>>>\n\n",
      "CInstNum | CInstOType | CInstONum | CInstDescrNum | CInstFlag | CIEditTime\n", 74};

  // Type and number of the owner have to describe the same object, since ownerOf reads the number
  // in the light of the type.
  static void write(const Object& code, Structure& record) {
    record.CInstOType = static_cast<std::uint8_t>(code.getOwnerType());
    record.CInstFlag = static_cast<std::uint8_t>(code.getCodeInstStatus());
    record.CInstONum = numberOf(code.getOwner());
    record.CInstDescrNum = numberOf(code.getDescriptor());
    record.CIEditTime = code.getLastEditTime();
  }

  /// An object has a code only once: this one is at no object, which its own number tells apart.
  static void makeWay(Structure& record, const char*) {
    // Records 12 and 13 become the pairs OT_None, 12 and OT_None, 13. With a fixed number instead,
    // two records that make way would get the same owner.
    record.CInstOType = CodeInstanceTypes::OT_None;
    record.CInstONum = record.CInstNum;
  }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // A type beyond OT_Feature reaches the object as 0. ownerOf has no case for it and returns an
    // empty reference, so type and owner agree.
    const bool isKnown = record.CInstOType <= CodeInstanceTypes::OT_Feature;
    return std::make_unique<Object>(id, referenceTo<CodeDescriptorC>(id, record.CInstDescrNum),
                                    ownerOf(record, id), isKnown ? record.CInstOType : 0,
                                    record.CInstFlag, record.CIEditTime);
  }

  // Both conditions are needed: number 7 may be that of a point and also that of a feature.
  static void selectParent(const CodeInstParentFilterC& filter, SelectionC& selection) {
    selection.equal<&Structure::CInstOType>(static_cast<std::uint8_t>(filter.getParentType()));
    selection.parent<&Structure::CInstONum>(numberOf(filter.getParentReference()));
  }
  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectParent);
  }

  static std::string describe(const Structure& record) {
    return format("  %4u   |  %7u   |  %8u |  %12u | %9u |%5.5f   \n", record.CInstNum,
                  record.CInstOType, record.CInstONum, record.CInstDescrNum, record.CInstFlag,
                  record.CIEditTime);
  }
};

}  // namespace

extern constinit const StoredClassT storedCodeInstance = storedClass<CodeInstances>();

}  // namespace ODM
