// Spatial references: what the coordinates of a geometry mean, and the way to other ones.
//
// stored: u8 class (0 none, 1 geographic, 2 projected, 3 unknown), u8 system, datum, height kind
#include <surveyjob/converter.h>
#include <surveyjob/geometry.h>
#include <surveyjob/values.h>

#include <mutex>

#include "geometry/access.h"
#include "values/system_kinds.h"

namespace GMP {

using surveyjob::geometry::guarded;

// Copies of a reference share it, and a change makes a new one.
struct SpatialReferenceC::ConversionT {
  std::mutex mutex;  // references belong to several geometries and these to several threads
  // The transformation set is kept in here as well: transformationSet() reads it back from the
  // converter.
  CVT::ConverterC converter;
};

SpatialReferenceC::SpatialReferenceC(ClassT type, std::uint32_t systemKind)
    : class_(type), systemKind_(systemKind) {}

SpatialReferenceC::~SpatialReferenceC() = default;

// Without a conversion this gives one shared empty set, so the getters need no null test and the
// setters have something to start from.
const CVT::TransformationSetC& SpatialReferenceC::transformationSet() const {
  static const auto& none = *new CVT::TransformationSetC;  // also for what ends with the program
  return conversion_ ? conversion_->converter.GetTransformationSet() : none;
}

// The new conversion is filled before it takes the place of the old one, so an exception leaves
// the reference unchanged. Copies that share the former conversion go on using it. Nothing is
// caught here, so callers wrap the call in guarded.
ResultT SpatialReferenceC::setTransformationSet(const CVT::TransformationSetC& set) {
  auto conversion = std::make_shared<ConversionT>();
  conversion->converter.SetTransformationSet(set);
  conversion_ = std::move(conversion);
  return 0;
}

ODM::CoordinateReferenceSystemC SpatialReferenceC::GetCoordinateReferenceSystem() const {
  return {systemKind_, datumKind_, heightKind_};
}

// Changes the three kinds only. The conversion with its ellipsoid, projection and models stays as
// it is.
ResultT SpatialReferenceC::SetCoordinateReferenceSystem(
    const ODM::CoordinateReferenceSystemC& system) {
  systemKind_ = system.systemKind;
  datumKind_ = system.datumKind;
  heightKind_ = system.heightKind;
  return 0;
}

const CVT::EllipsoidC* SpatialReferenceC::GetReferenceEllipsoid() const {
  return transformationSet().GetReferenceEllipsoid();
}

ResultT SpatialReferenceC::SetReferenceEllipsoid(const CVT::EllipsoidC& ellipsoid) {
  return guarded([&] {
    // This has to be a copy: the set in the converter may be shared with other references.
    // Starting from it also keeps the projection and models that were set before.
    CVT::TransformationSetC set = transformationSet();
    set.SetReferenceEllipsoid(ellipsoid);
    return setTransformationSet(set);
  });
}

// The kind given here is a start value, which Access::read overwrites with the stored one.
GeographicCoordinateSystemC::GeographicCoordinateSystemC()
    : SpatialReferenceC(ClassT::Geographic, 2) {}

ProjectedCoordinateSystemC::ProjectedCoordinateSystemC()
    : SpatialReferenceC(ClassT::Projected, 3) {}

const CVT::ProjectionC* ProjectedCoordinateSystemC::GetProjection() const {
  return transformationSet().GetProjection();
}

// Works like SetReferenceEllipsoid: copy the set, change one part, install it in a new conversion.
// The setters can therefore be called in any order without losing what another has set.
ResultT ProjectedCoordinateSystemC::SetProjection(const CVT::ProjectionC& projection) {
  return guarded([&] {
    CVT::TransformationSetC set = transformationSet();
    set.SetProjection(projection);
    return setTransformationSet(set);
  });
}

const CVT::GeoidModelC* ProjectedCoordinateSystemC::GetGeoidModel() const {
  return transformationSet().GetGeoidModel();
}

ResultT ProjectedCoordinateSystemC::SetGeoidModel(const CVT::GeoidModelC& model) {
  return guarded([&] {
    CVT::TransformationSetC set = transformationSet();
    set.SetGeoidModel(model);
    return setTransformationSet(set);
  });
}

const CVT::LOCGModelC* ProjectedCoordinateSystemC::GetLOCGModel() const {
  return transformationSet().GetLOCGModel();
}

ResultT ProjectedCoordinateSystemC::SetLOCGModel(const CVT::LOCGModelC& model) {
  return guarded([&] {
    CVT::TransformationSetC set = transformationSet();
    set.SetLOCGModel(model);
    return setTransformationSet(set);
  });
}

UnknownCoordinateSystemC::UnknownCoordinateSystemC(std::uint32_t systemKind)
    : SpatialReferenceC(ClassT::Unknown, systemKind) {}

// One constant object, made at the first call and shared by all callers, who must not delete it.
const ActiveCoordSysDefC* GetActiveCoordSysDef() {
  static const ActiveCoordSysDefC definition;
  return &definition;
}

}  // namespace GMP

namespace surveyjob::geometry {

// Each kind is stored in a single byte. A system kind of 300 would be cut to 300 - 256 = 44 and
// read back as a different system, so it is refused here. No reference at all can be stored, as
// class 0.
bool Access::canStore(const GMP::SpatialReferenceC* reference) {
  return !reference || (reference->systemKind_ <= 0xFF && reference->datumKind_ <= 0xFF &&
                        reference->heightKind_ <= 0xFF);
}

// The casts drop higher bits silently, so canStore has to be asked first. A null reference takes
// four bytes too, which lets read take the same length in every case.
void Access::write(ByteWriter& writer, const GMP::SpatialReferenceC* reference) {
  writer.put<std::uint8_t>(reference ? static_cast<std::uint8_t>(reference->class_) : 0);
  writer.put<std::uint8_t>(reference ? static_cast<std::uint8_t>(reference->systemKind_) : 0);
  writer.put<std::uint8_t>(reference ? static_cast<std::uint8_t>(reference->datumKind_) : 0);
  writer.put<std::uint8_t>(reference ? static_cast<std::uint8_t>(reference->heightKind_) : 0);
}

GMP::ResultT Access::read(ByteReader& reader,
                          GMP::RefCountPtrC<GMP::SpatialReferenceC>& reference) {
  using Class = GMP::SpatialReferenceC::ClassT;
  // All four bytes are taken before the class is looked at, so the reader stands behind the whole
  // record even when the class is 0 or not known. A number outside the enumeration ends in the
  // default branch.
  const auto type = static_cast<Class>(reader.take<std::uint8_t>());
  const auto system = reader.take<std::uint8_t>();
  const auto datum = reader.take<std::uint8_t>();
  const auto height = reader.take<std::uint8_t>();
  GMP::SpatialReferenceC* made = nullptr;
  switch (type) {
    case Class::Missing:
      reference = nullptr;
      return reader.failed() ? GMP::Failed : 0;
    case Class::Geographic:
      made = new GMP::GeographicCoordinateSystemC;
      break;
    case Class::Projected:
      made = new GMP::ProjectedCoordinateSystemC;
      break;
    case Class::Unknown:
      made = new GMP::UnknownCoordinateSystemC(system);
      break;
    default:
      return GMP::Failed;
  }
  if (!made) {
    return GMP::OutOfMemory;
  }
  made->systemKind_ = system;
  made->datumKind_ = datum;
  made->heightKind_ = height;
  // From here on the counted pointer holds the object; the plain assignments before it cannot
  // throw and lose it. The reference is set even if the reader has failed, so callers must go by
  // the result.
  reference = made;
  return reader.failed() ? GMP::Failed : 0;
}

// The guarded way in from outside the class, since the private method lets its exceptions through.
GMP::ResultT Access::setTransformationSet(GMP::SpatialReferenceC& reference,
                                          const CVT::TransformationSetC& set) {
  return guarded([&] { return reference.setTransformationSet(set); });
}

bool Access::transformsDatum(const GMP::SpatialReferenceC& reference) {
  return !std::holds_alternative<CVT::UndefinedTrfT>(
      reference.transformationSet().GetDatumTransformation());
}

// Converts x and y in place, with from and to as the system kinds of the two sides and the
// reference's own datum kind on both. The coordinates are written only after Convert2 has
// returned, so they keep their values on every failure.
GMP::ResultT Access::convert(const GMP::SpatialReferenceC& reference, std::uint32_t from,
                             std::uint32_t to, double& x, double& y) {
  if (reference.class_ == GMP::SpatialReferenceC::ClassT::Unknown || reference.datumKind_ > 2) {
    return GMP::NoConversion;
  }
  if (reference.systemKind_ == ODM::SystemKinds::ellipsoidal) {
    return 0;  // latitude and longitude pass from datum to datum as they are
  }
  // Anything but a grid has no way through the converter, and a grid needs a conversion that one
  // of the setters has installed.
  if (reference.systemKind_ != ODM::SystemKinds::grid || !reference.conversion_) {
    return GMP::NoConversion;
  }
  try {
    SDI::PositionC source, result;
    source.GetImpl()->system = {from, reference.datumKind_, 0};
    // The position takes the two coordinates in the opposite order: x = 500 and y = 200 go in as
    // {200, 500, 0}. The assignments after the conversion swap them back, so both places must
    // change together.
    source.GetImpl()->point = {y, x, 0};
    const SDI::CoordinateReferenceSystemC target(
        new ODM::CoordinateReferenceSystemC(to, reference.datumKind_, 0));
    // The mutex belongs to the conversion and not to the reference, because copies of a reference
    // use the same converter.
    const std::lock_guard lock(reference.conversion_->mutex);
    reference.conversion_->converter.Convert2(source, target, result);
    x = result.GetImpl()->point.y;
    y = result.GetImpl()->point.x;
    return 0;
  } catch (const std::bad_alloc&) {
    return GMP::OutOfMemory;
  } catch (const std::exception&) {
    return GMP::NoConversion;
  }
}

}  // namespace surveyjob::geometry
