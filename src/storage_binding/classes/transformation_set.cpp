// Transformation sets, each a coordinate system as a whole, as records.
#include "object_layer/catalogue/transformation_set.h"

#include "object_layer/catalogue/ellipsoid.h"
#include "object_layer/catalogue/geoid_model.h"
#include "object_layer/catalogue/locg_model.h"
#include "object_layer/catalogue/projection.h"
#include "object_layer/catalogue/transformation.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// Links a TransformationSetC with its flat record. The parts of a set are objects of their own, so
// write() stores just their numbers and read() turns each number back into a reference.
struct TransformationSets {
  using Object = TransformationSetC;
  using Structure = KV7_TRFSET;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::TransformationSet;
  // The second order is taken from record.name, which both write() and makeWay() set, so either of
  // them can move a record within it.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::TransformationSetNumber),
      orderBy<&Structure::name>(KV7_KEYTYPE::TransformationSetName)};
  static constexpr auto nameOf = &Object::getName;
  static constexpr DumpT dump = {
      "(The method KV7TransformationSetMapperC::printDBG() is not yet implemented)\n\n"};

  static void write(const Object& set, Structure& record) {
    putText(record.name, set.getName());
    record.modificationTime = set.getModificationTime();
    // Kind, status and target datum take one byte each. A value above 255 loses its upper bits:
    // 257 would come back as 1.
    record.kind = static_cast<std::uint8_t>(set.getKind());
    record.status = static_cast<std::uint8_t>(set.getStatus());
    record.targetDatum = static_cast<std::uint8_t>(set.getTargetDatum());
    record.ellipsoid = numberOf(set.getReferenceEllipsoid());
    record.mapProjection = numberOf(set.getProjection());
    record.datumTransformation = numberOf(set.getDatumTransformation());
    record.projectedTransformation = numberOf(set.getProjectedTransformation());
    record.localTransformation = numberOf(set.getLocalTransformation());
    record.residualDistribution = static_cast<std::uint8_t>(set.getResidualDistributionKind());
    record.geoidModel = numberOf(set.getGeoidModel());
    record.localGridModel = numberOf(set.getLOCGModel());
  }

  // Replaces the name alone; the references and the other fields of the record stay as they were.
  static void makeWay(Structure& record, const char* name) { putBytes(record.name, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    // The seven references go in by name, not by position. Three of them are of the same type,
    // TransformationC, and the compiler would not notice if two of these were swapped.
    Object::ComponentsT components;
    components.referenceEllipsoid = referenceTo<EllipsoidC>(id, record.ellipsoid);
    components.geoidModel = referenceTo<GeoidModelC>(id, record.geoidModel);
    components.locgModel = referenceTo<LOCGModelC>(id, record.localGridModel);
    components.projection = referenceTo<ProjectionC>(id, record.mapProjection);
    components.datumTransformation = referenceTo<TransformationC>(id, record.datumTransformation);
    components.projectedTransformation =
        referenceTo<TransformationC>(id, record.projectedTransformation);
    components.localTransformation = referenceTo<TransformationC>(id, record.localTransformation);
    // Here position counts again: status and target datum are both plain numbers from the record,
    // so they have to keep the order that the constructor expects.
    return std::make_unique<Object>(
        id, record.kind, components, getText<Object::MAX_NAME_LENGTH>(record.name).wcstr(),
        record.status, record.targetDatum, record.modificationTime, record.residualDistribution);
  }
};

}  // namespace

extern constinit const StoredClassT storedTransformationSet = storedClass<TransformationSets>();

}  // namespace ODM
