// Which feature is part of which, as records.
#include "object_layer/catalogue/feature_relation.h"

#include "object_layer/catalogue/feature.h"
#include "storage_binding/conversions.h"
#include "storage_binding/selection.h"

namespace ODM {

namespace {

struct FeatureRelations {
  using Object = FeatureRelationC;
  using Structure = KV7_FEATURERELATION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::FeatureRelation;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::FeatureRelationNumber),
      orderBy<&Structure::PareNr, &Structure::ChldSq>(KV7_KEYTYPE::FeatureRelationParent),
      orderBy<&Structure::ChldNr>(KV7_KEYTYPE::FeatureRelationChild)};
  static constexpr DumpT dump = {">>>>>> STORED FEATURE_RELATIONs >>>>>\n\n",
                                 "FeatNr | PareNr | ChldNr  | ChldSq | Roles  \n", 74};

  static void write(const Object& relation, Structure& record) {
    record.PareNr = numberOf(relation.getParentFeature());
    record.ChldNr = numberOf(relation.getChildFeature());
    record.ChldSq = relation.getChildSequenceNumber();
    record.Roles = relation.getRolesOfChildFlag();
  }

  static void writeParts(const Object& relation, Structure& record) {
    putResult(record.blobSize, record.blob, relation.peekGenericResult());
  }

  /// A feature is part of another one only once: this one is part of itself.
  static void makeWay(Structure& record, const char*) { record.PareNr = record.ChldNr; }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<FeatureC>(id, record.PareNr),
                                    referenceTo<FeatureC>(id, record.ChldNr), record.ChldSq,
                                    getResult(id, record.blobSize, record.blob), record.Roles);
  }

  static void selectParent(const FeatureRelationParentFilterC& filter, SelectionC& selection) {
    if (filter.getUseParentRelation()) {
      selection.childrenOf<&Structure::PareNr>(filter.getParent());
    } else {
      selection.childrenOf<&Structure::ChldNr>(filter.getParent());
    }
  }
  static bool select(const AnyFilterC& filter, SelectionC& selection) {
    return selectWith(filter, selection, selectParent);
  }

  static std::string describe(const Structure& record) {
    return format("  %2u   |  %2u   |  %2u   |  %2u   | %s \n", record.FeatNr, record.PareNr,
                  record.ChldNr, record.ChldSq, flagLetters(record.Roles, "KBCXUF").c_str());
  }
};

}  // namespace

extern constinit const StoredClassT storedFeatureRelation = storedClass<FeatureRelations>();

}  // namespace ODM
