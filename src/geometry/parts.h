// Content of any size in an object file, as a chain of objects:
//
//   u32 stamp, u32 next object (0: the last one), a slice of the content
//
// The stamp is random. So whoever names parts that are gone neither reads nor removes those of a
// stranger, which may have taken their numbers.
#pragma once

#include <surveyjob/geometry.h>

#include <span>
#include <vector>

namespace surveyjob::geometry {

/// All of it or nothing. These may raise std::bad_alloc.
GMP::ResultT storeParts(GMP::DataFileC* file, std::span<const std::byte> content,
                        StoredParts& parts);
GMP::ResultT loadParts(GMP::DataFileC* file, const StoredParts& parts,
                       std::vector<std::byte>& content);
/// Success too when they are gone already. Afterwards `parts` names none.
GMP::ResultT removeParts(GMP::DataFileC* file, StoredParts& parts);

}  // namespace surveyjob::geometry
