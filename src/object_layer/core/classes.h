// The one list of the persistent classes: class id, name, number of sort criteria, base number of
// the filters. Whatever exists once for each class is made from it.
#pragma once

#include <surveyjob/types.h>

#include <cstdint>

// A class without filters has the base number -1. Abstract points and jobs have no extent, and so
// no sort criteria either.
#define SURVEYJOB_PERSISTENT_CLASSES(X)   \
  X(1, AbstractPointC, 0, -1)             \
  X(2, TechnicalPointC, 5, 0)             \
  X(3, ApplicationC, 3, 100)              \
  X(4, JobC, 0, -1)                       \
  X(5, PointResultC, 4, 200)              \
  X(6, VectorC, 2, -1)                    \
  X(7, ZNTMeasurementC, 3, 300)           \
  X(8, InstrumentInfoC, 1, -1)            \
  X(9, ZNTInstrumentSetupC, 1, -1)        \
  X(10, ZNTCalibrationC, 1, -1)           \
  X(11, ZNTCorrectionC, 1, -1)            \
  X(12, EllipsoidC, 2, -1)                \
  X(13, GeoidModelC, 2, -1)               \
  X(14, LOCGModelC, 2, -1)                \
  X(15, ControlPointPairC, 2, 400)        \
  X(16, TransformationC, 2, 500)          \
  X(17, TransformationSetC, 2, -1)        \
  X(18, ProjectionC, 2, 600)              \
  X(19, FeatureC, 7, 1200)                \
  X(20, FeatureRelationC, 3, 1300)        \
  X(21, FeatureResultC, 4, 1400)          \
  X(22, RoadStationingC, 3, -1)           \
  X(23, RoadStationEquationC, 2, -1)      \
  X(24, RoadSuperElevationC, 2, -1)       \
  X(25, RoadPathStationC, 2, -1)          \
  X(26, CodeGroupC, 2, -1)                \
  X(27, CodeDescriptorC, 6, 700)          \
  X(28, CodeInstanceC, 4, 900)            \
  X(29, CodeAttributeDescriptorC, 2, 800) \
  X(30, CodeAttributeInstanceC, 2, 1000)  \
  X(31, FreeCodeC, 3, 1100)               \
  X(32, GpsReferenceStationC, 2, -1)      \
  X(33, JobAttachmentC, 2, -1)

namespace ODM {

/// What the library knows of a persistent class without its declaration.
template <class T>
struct ClassTraits;

#define SURVEYJOB_CLASS_TRAITS(ID, CLASS, CRITERIA, FILTERS) \
  class CLASS;                                               \
  template <>                                                \
  struct ClassTraits<CLASS> {                                \
    static constexpr DomainClassIDEnumT id = ID;             \
    static constexpr const char* name = #CLASS;              \
    static constexpr std::int32_t sortCriteria = CRITERIA;   \
    static constexpr std::int32_t filterBase = FILTERS;      \
  };
SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_CLASS_TRAITS)
#undef SURVEYJOB_CLASS_TRAITS

inline constexpr DomainClassIDEnumT numberOfClasses = 33;

}  // namespace ODM
