/*
 * Turns the parameters of a transformation or projection into their gapless stored form and back,
 * driven by tables instead of code for each kind. The kind is the index into a table of layouts,
 * and a layout lists the runs of bytes to copy in the order in which they are stored. pack and
 * unpack walk the same runs, so both directions change together when a table does. Checks at
 * compile time make sure that a stored form fits its buffer and that each kind has a row, which is
 * why the copying itself tests only the kind and, on reading, the length.
 */
#include "storage_library/schema/parameter_block.h"

#include <bit>
#include <cstddef>
#include <cstring>
#include <span>
#include <variant>

using surveyjob::storage::PackedParameters;
using surveyjob::storage::Status;

namespace {

// Numbers are copied as raw bytes, and the low bytes of a wider number are taken from its start.
// Both give the stored little-endian form only on a machine with that byte order.
static_assert(std::endian::native == std::endian::little);

/// Bytes that stand side by side in the structure and in the stored form. Of a number that is wider
/// in memory these are the low ones.
struct Run {
  // Counted from the start of the kind's structure. The tables are constants in braces, so an
  // offset or length above 255 does not compile.
  std::uint8_t offset;
  std::uint8_t length;
  // Heeded by unpack alone; pack copies the byte as it is.
  bool isFlag = false;  // any value but 0 is true
};

// The runs add up to the stored form, whereas structureSize also covers gaps and high bytes that
// are not stored. The empty layout at index 0 of both tables stands for a kind without parameters.
struct Layout {
  std::size_t structureSize = 0;
  std::span<const Run> runs;
};

constexpr std::uint8_t f64 = 8;

using namespace CVT;

// The run of ten numbers relies on original rotation, shift, rotation and scale standing next to
// each other in the structure. Stored are 2 + 1 + 80 + 1 = 84 bytes.
constexpr Run helmert3d[] = {{offsetof(Helmert3dTrfT, Flags), 2},
                             {offsetof(Helmert3dTrfT, HeightKind), 1},
                             {offsetof(Helmert3dTrfT, RotationOriginalX), 10 * f64},
                             {offsetof(Helmert3dTrfT, ModelKind), 1}};
constexpr Run helmert2d[] = {{offsetof(Helmert2dTrfT, Flags), 2},
                             {offsetof(Helmert2dTrfT, RotationOriginalX), 6 * f64},
                             {offsetof(Helmert2dTrfT, ModelKind), 1}};
constexpr Run affine2d[] = {{0, 8 * f64}};
constexpr Run approx1d[] = {{offsetof(Approx1dTrfT, Flags), 2},
                            {offsetof(Approx1dTrfT, HeightKind), 1},
                            {offsetof(Approx1dTrfT, X0), 5 * f64}};
// The 8 bytes are two transformation numbers of 4 bytes, so HeightTransformation has to follow
// LocationTransformation directly.
constexpr Run hybrid3d[] = {{offsetof(Hybrid3dTrfT, LocationTransformation), 8},
                            {offsetof(Hybrid3dTrfT, HeightKind), 1}};
constexpr Run affineCol3d[] = {{offsetof(AffineCol3dTrfT, HeightKind), 1},
                               {offsetof(AffineCol3dTrfT, X0), 14 * f64},
                               {offsetof(AffineCol3dTrfT, NumberObservations), 8}};

// The position is the kind, so a new kind goes at the end; a row put in between would give stored
// records another meaning.
constexpr Layout transformations[] = {{},
                                      {sizeof(Helmert3dTrfT), helmert3d},
                                      {sizeof(Helmert2dTrfT), helmert2d},
                                      {sizeof(Affine2dTrfT), affine2d},
                                      {sizeof(Approx1dTrfT), approx1d},
                                      {sizeof(Hybrid3dTrfT), hybrid3d},
                                      {sizeof(AffineCol3dTrfT), affineCol3d}};

constexpr Run three[] = {{0, 3 * f64}};
constexpr Run four[] = {{0, 4 * f64}};
constexpr Run five[] = {{0, 5 * f64}};
constexpr Run six[] = {{0, 6 * f64}};
constexpr Run utm[] = {{offsetof(UtmPrjT, ZoneNumber), 2}, {offsetof(UtmPrjT, Hemisphere), 1}};
constexpr Run customised[] = {{offsetof(CustomizedPrjT, CustPrjKind), 2}};
constexpr Run obliqueMercator[] = {{0, 6 * f64}, {offsetof(ObliqueMercatorPrjT, AngleChoice), 1}};
constexpr Run rectifiedSkewed[] = {{0, 6 * f64},
                                   {offsetof(RectifiedSkewedOrthoPrjT, Rectify), 1, true},
                                   {offsetof(RectifiedSkewedOrthoPrjT, AngleChoice), 1}};
// Rotation, the shifts and Scale have runs of their own, so their stored order does not depend on
// where the structure keeps them. Only ShiftdX and ShiftdY must adjoin. Stored are 48 + 8 + 16 + 8
// = 80 bytes.
constexpr Run shifted[] = {{0, 6 * f64},
                           {offsetof(TransverseMercatorXXPrjT, Rotation), f64},
                           {offsetof(TransverseMercatorXXPrjT, ShiftdX), 2 * f64},
                           {offsetof(TransverseMercatorXXPrjT, Scale), f64}};

// Sizes are taken from the KV7 names and offsets from the CVT ones, so the two types of a row must
// have the same layout.
constexpr Layout projections[] = {{},
                                  {sizeof(KV7_TMP), six},
                                  {sizeof(KV7_UTM), utm},
                                  {sizeof(KV7_LAMBERT_ONE), six},
                                  {sizeof(KV7_CUST), customised},
                                  {sizeof(KV7_OBLIQUEMERCATOR), obliqueMercator},
                                  {sizeof(KV7_CASSINISOLDNER), four},
                                  {sizeof(KV7_MERCATOR), three},
                                  {sizeof(KV7_LAMBERT_TWO), six},
                                  {sizeof(KV7_POLARSTEREOGRAPHIC), five},
                                  {sizeof(KV7_RSO), rectifiedSkewed},
                                  {sizeof(KV7_DOUBLESTEREOGRAPHIC), five},
                                  {sizeof(KV7_TMP_XX), shifted}};

// What pack writes for a kind and the least that unpack accepts. For a Helmert 2D this is 2 + 48 +
// 1 = 51, for UTM 2 + 1 = 3.
constexpr std::size_t storedLength(const Layout& layout) {
  std::size_t length = 0;
  for (const Run& run : layout.runs) {
    length += run.length;
  }
  return length;
}

constexpr bool allFit(std::span<const Layout> layouts) {
  for (const Layout& layout : layouts) {
    if (storedLength(layout) > sizeof(PackedParameters::bytes)) {
      return false;
    }
  }
  return true;
}
// pack writes without looking at the room left in the buffer; this check is what keeps it inside.
static_assert(allFit(transformations) && allFit(projections));
// Compares the number of rows with the number of alternatives, with index 0 counted on both sides.
// It does not see two rows that have changed places.
static_assert(std::size(transformations) == std::variant_size_v<TransformationT> &&
                  std::size(projections) == std::variant_size_v<ProjectionT>,
              "A kind has no stored form");

Status pack(std::span<const Layout> layouts, const void* params, PackedParameters& packed,
            std::uint8_t kind) {
  // Row 0 is empty, and the tables end at 6 for transformations and 12 for projections, so 7 and
  // 13 are the first kinds refused at the upper end.
  if (kind == 0 || kind >= layouts.size()) {
    return Status::outOfRange;
  }
  const auto* from = static_cast<const std::uint8_t*>(params);
  std::uint8_t* to = packed.bytes;
  for (const Run& run : layouts[kind].runs) {
    std::memcpy(to, from + run.offset, run.length);
    to += run.length;
  }
  // The size is that of the kind and not of the buffer; bytes behind it keep what they held
  // before.
  packed.size = static_cast<std::uint16_t>(to - packed.bytes);
  return Status::ok;
}

Status unpack(std::span<const Layout> layouts, void* params, const PackedParameters& packed,
              std::uint8_t kind) {
  if (kind == 0 || kind >= layouts.size()) {
    return Status::outOfRange;
  }
  const Layout& layout = layouts[kind];
  // Tested before the structure is touched, so a form that is too short leaves params as they
  // were. A longer one is accepted and its surplus ignored.
  if (packed.size < storedLength(layout)) {
    return Status::invalidData;
  }
  auto* to = static_cast<std::uint8_t*>(params);
  // Clears the gaps and the high bytes of numbers that are stored narrower than they are in
  // memory. Without it, the 2 stored bytes of a wider number would be joined with old bytes above
  // them.
  std::memset(to, 0, layout.structureSize);
  const std::uint8_t* from = packed.bytes;
  for (const Run& run : layout.runs) {
    if (run.isFlag) {
      // A bool in memory may hold only 0 or 1, so a stored 2 must become 1 and cannot be copied as
      // it is.
      to[run.offset] = *from != 0;
    } else {
      std::memcpy(to + run.offset, from, run.length);
    }
    from += run.length;
  }
  return Status::ok;
}

}  // namespace

// The same kind means different things in the two tables: 4 is the 1D transformation here and the
// customised projection in KV7_PackMapPrjBlob. The address of params is taken as the start of the
// kind's structure.
Status KV7_PackTransformBlob(const KV7_TRANSFORM_PARAMS& params, PackedParameters& packed,
                             std::uint8_t kind) {
  return pack(transformations, &params, packed, kind);
}

Status KV7_UnpackTransformBlob(KV7_TRANSFORM_PARAMS& params, const PackedParameters& packed,
                               std::uint8_t kind) {
  return unpack(transformations, &params, packed, kind);
}

Status KV7_PackMapPrjBlob(const KV7_MAPPRJ_PARAMS& params, PackedParameters& packed,
                          std::uint8_t kind) {
  return pack(projections, &params, packed, kind);
}

Status KV7_UnpackMapPrjBlob(KV7_MAPPRJ_PARAMS& params, const PackedParameters& packed,
                            std::uint8_t kind) {
  return unpack(projections, &params, packed, kind);
}
