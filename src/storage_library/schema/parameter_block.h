// The parameters of transformations and projections in their stored form: the fields of the kind's
// structure one after the other, without gaps, little-endian.
//
// Transformations (kind: stored fields with their bytes; d are f64)
//   1 Helmert 3D      Flags 2, HeightKind 1, 3 d original rotation, 3 d shift, 3 d rotation, Scale,
//                     ModelKind 1
//   2 Helmert 2D      Flags 2, 2 d original rotation, 2 d shift, Rotation, Scale, ModelKind 1
//   3 affine 2D       8 d
//   4 1D              Flags 2, HeightKind 1, 5 d
//   5 hybrid 3D       location and height transformation 4 each, HeightKind 1
//   6 affine 3D       HeightKind 1, 14 d, two counts 4 each
//
// Projections: all fields in their order, f64 but for
//   2 UTM             ZoneNumber 2, Hemisphere 1
//   4 customised      CustPrjKind 2
//   5 oblique M.      AngleChoice 1 at the end
//   10 skewed         Rectify 1 and AngleChoice 1 at the end
//   12 TM with shift  at the end Rotation, ShiftdX, ShiftdY, Scale
#pragma once

#include <surveyjob/records.h>

#include "storage_library/schema/status.h"
#include "storage_library/schema/stored_records.h"

// outOfRange for a kind without parameters, and then nothing is changed; invalidData when the
// stored form is shorter than that of its kind. Unpacking fills only the structure of the kind.

surveyjob::storage::Status KV7_PackTransformBlob(const KV7_TRANSFORM_PARAMS& params,
                                                 surveyjob::storage::PackedParameters& packed,
                                                 std::uint8_t kind);
surveyjob::storage::Status KV7_UnpackTransformBlob(
    KV7_TRANSFORM_PARAMS& params, const surveyjob::storage::PackedParameters& packed,
    std::uint8_t kind);
surveyjob::storage::Status KV7_PackMapPrjBlob(const KV7_MAPPRJ_PARAMS& params,
                                              surveyjob::storage::PackedParameters& packed,
                                              std::uint8_t kind);
surveyjob::storage::Status KV7_UnpackMapPrjBlob(KV7_MAPPRJ_PARAMS& params,
                                                const surveyjob::storage::PackedParameters& packed,
                                                std::uint8_t kind);
