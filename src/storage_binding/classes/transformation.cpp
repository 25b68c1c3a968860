// Transformations as records.
#include "object_layer/catalogue/transformation.h"

#include "storage_binding/classes/parameter_kinds.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

using Block = KV7_TRANSFORM_PARAMS;
using Kinds = ParameterKinds<TransformationParamC,  //
                             ParameterKind<Helmert3dTrfParamC, &Block::helmert3d>,
                             ParameterKind<Helmert2dTrfParamC, &Block::helmert2d>,
                             ParameterKind<Affine2dTrfParamC, &Block::affine2d>,
                             ParameterKind<Approx1dTrfParamC, &Block::approx1d>,
                             ParameterKind<Hybrid3dTrfParamC, &Block::hybrid3d>,
                             ParameterKind<AffineCol3dTrfParamC, &Block::affineCol3d>>;

// Tells storedClass how a TransformationC and a KV7_TRANSFORM turn into each other. write() and
// read() have to stay mirror images: a field changed in one alone no longer survives the way to
// the record and back.
struct Transformations {
  using Object = TransformationC;
  using Structure = KV7_TRANSFORM;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::Transformation;
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::TransformationNumber),
      orderBy<&Structure::name>(KV7_KEYTYPE::TransformationName)};
  static constexpr auto nameOf = &Object::getName;
  static constexpr DumpT dump = {
      "(The method KV7TransformationMapperC::printDBG() is not yet implemented)\n\n"};
  static constexpr bool refusesAsConstraint = true;

  static void write(const Object& transformation, Structure& record) {
    putText(record.name, transformation.getName());
    record.modificationTime = transformation.getModificationTime();
    // Status and kind are cut to eight bits: 256 would be stored as 0. read() hands the stored
    // numbers on as they are.
    record.status = static_cast<std::uint8_t>(transformation.getStatus());
    record.kind = static_cast<std::uint8_t>(transformation.getTransformationKind());
    // There must be parameters, as the pointer is dereferenced at once.
    const TransformationParamC& parameters = *transformation.getTransformationParameters();
    Kinds::write(parameters, record.params);
    // Hybrid parameters name two other transformations, which the record holds as numbers. They
    // are set after Kinds::write(), so these numbers are what stays in the block.
    if (const auto* const hybrid = dynamic_cast<const Hybrid3dTrfParamC*>(&parameters)) {
      record.params.hybrid3d.LocationTransformation = numberOf(hybrid->location);
      record.params.hybrid3d.HeightTransformation = numberOf(hybrid->height);
    }
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.name, name); }

  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    const std::unique_ptr<TransformationParamC> parameters =
        Kinds::read(record.kind, record.params);
    // For other kinds the cast gives null and the two references are skipped.
    if (auto* const hybrid = dynamic_cast<Hybrid3dTrfParamC*>(parameters.get())) {
      const CVT::Hybrid3dTrfT& numbers = record.params.hybrid3d;
      hybrid->location = referenceTo<TransformationC>(id, numbers.LocationTransformation);
      hybrid->height = referenceTo<TransformationC>(id, numbers.HeightTransformation);
    }
    // The parameters still belong to this function and are freed when it returns, so the pointer
    // is good only while the constructor runs.
    return std::make_unique<Object>(id, getText<Object::MAX_NAME_LENGTH>(record.name).wcstr(),
                                    record.modificationTime, record.status, parameters.get());
  }

  // Neither argument is looked at: the answer is the same for each filter, and the selection stays
  // untouched.
  static bool select(const AnyFilterC&, SelectionC&) { return false; }
};

}  // namespace

extern constinit const StoredClassT storedTransformation = storedClass<Transformations>();

}  // namespace ODM
