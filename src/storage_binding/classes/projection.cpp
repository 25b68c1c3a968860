// Map projections as records.
#include "object_layer/catalogue/projection.h"

#include "storage_binding/classes/parameter_kinds.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

using Block = KV7_MAPPRJ_PARAMS;
using Kinds =
    ParameterKinds<ProjectionParamC,  //
                   ParameterKind<TransverseMercatorPrjParamC, &Block::tmp>,
                   ParameterKind<UtmPrjParamC, &Block::utm>,
                   ParameterKind<LambertPrjParamC, &Block::lambertOne>,
                   ParameterKind<CustomizedPrjParamC, &Block::cust>,
                   ParameterKind<ObliqueMercatorPrjParamC, &Block::obliqueMercator>,
                   ParameterKind<CassiniSoldnerPrjParamC, &Block::cassiniSoldner>,
                   ParameterKind<MercatorPrjParamC, &Block::mercator>,
                   ParameterKind<Lambert2PrjParamC, &Block::lambertTwo>,
                   ParameterKind<PolarStereographicPrjParamC, &Block::polarStereographic>,
                   ParameterKind<RectifiedSkewedOrthoPrjParamC, &Block::rso>,
                   ParameterKind<DoubleStereographicPrjParamC, &Block::doubleStereographic>,
                   ParameterKind<TransverseMercatorXXPrjParamC, &Block::tmpXX>>;

// The parameters lie in a block in which ePrjType tells what structure is present. Kinds numbers
// its entries from 1 in the order of the list above, so an entry moved there would make stored
// projections read as another kind.
struct Projections {
  using Object = ProjectionC;
  using Structure = KV7_MAPPRJ;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::MapProjection;
  static constexpr KeyOrderT orders[] = {byNumber(KV7_KEYTYPE::MapProjectionNumber),
                                         orderBy<&Structure::name>(KV7_KEYTYPE::MapProjectionName)};
  static constexpr auto nameOf = &Object::getName;
  static constexpr DumpT dump = {
      "(The method KV7ProjectionMapperC::printDBG() is not yet implemented)\n\n"};

  static void write(const Object& projection, Structure& record) {
    putText(record.name, projection.getName());
    record.modificationTime = projection.getModificationTime();
    record.status = static_cast<std::uint8_t>(projection.getStatus());
    // read chooses the structure by this byte, but Kinds::write chooses it by the parameters' own
    // getKind(). The two must agree: with 3 in both, lambertOne is written and lambertOne is read.
    record.ePrjType = static_cast<std::uint8_t>(projection.getProjectionKind());
    // The pointer is dereferenced, so a parameter object is needed even for kind 0, for which
    // nothing is put into the block.
    Kinds::write(*projection.getProjectionParameters(), record.params);
  }

  static void makeWay(Structure& record, const char* name) { putBytes(record.name, name); }

  // A stored kind above 12, the length of the list, raises ERR_Invalid_Enum_Value; kind 0 passes
  // null. The parameters are only lent through get() and are destroyed when this statement ends,
  // so the object has to copy what it wants to keep.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, getText<Object::MAX_NAME_LENGTH>(record.name).wcstr(),
                                    record.modificationTime, record.status,
                                    Kinds::read(record.ePrjType, record.params).get());
  }

  // Answers false for every filter and leaves the selection untouched.
  static bool select(const AnyFilterC&, SelectionC&) { return false; }
};

}  // namespace

extern constinit const StoredClassT storedProjection = storedClass<Projections>();

}  // namespace ODM
