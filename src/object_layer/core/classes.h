// What the library knows of a persistent class without its declaration.
#pragma once

#include <surveyjob/families.h>
#include <surveyjob/types.h>

#include <cstdint>

namespace ODM {

template <class T>
struct ClassTraits;

#define SURVEYJOB_CLASS_TRAITS(ID, NAME, CRITERIA, FILTERS) \
  template <>                                               \
  struct ClassTraits<NAME##C> {                             \
    static constexpr DomainClassIDEnumT id = ID;            \
    static constexpr const char* name = #NAME "C";          \
    static constexpr std::int32_t sortCriteria = CRITERIA;  \
    static constexpr std::int32_t filterBase = FILTERS;     \
  };
SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_CLASS_TRAITS)
#undef SURVEYJOB_CLASS_TRAITS

inline constexpr DomainClassIDEnumT numberOfClasses = 33;

}  // namespace ODM
