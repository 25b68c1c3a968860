// The one list of the persistent classes, and the handles that each of them has: the object, a
// reference to it, the extent of all objects of the class in a database, iterators, sort criteria,
// filters, and the set of those that belong to one object. Whatever exists once for each class is
// made from this list.
#pragma once

// Class id, name, number of sort criteria, base number of the filters. A class without filters has
// the base number -1. Abstract points and jobs have no extent, and so no sort criteria either.
#define SURVEYJOB_PERSISTENT_CLASSES(X)  \
  X(1, AbstractPoint, 0, -1)             \
  X(2, TechnicalPoint, 5, 0)             \
  X(3, Application, 3, 100)              \
  X(4, Job, 0, -1)                       \
  X(5, PointResult, 4, 200)              \
  X(6, Vector, 2, -1)                    \
  X(7, ZNTMeasurement, 3, 300)           \
  X(8, InstrumentInfo, 1, -1)            \
  X(9, ZNTInstrumentSetup, 1, -1)        \
  X(10, ZNTCalibration, 1, -1)           \
  X(11, ZNTCorrection, 1, -1)            \
  X(12, Ellipsoid, 2, -1)                \
  X(13, GeoidModel, 2, -1)               \
  X(14, LOCGModel, 2, -1)                \
  X(15, ControlPointPair, 2, 400)        \
  X(16, Transformation, 2, 500)          \
  X(17, TransformationSet, 2, -1)        \
  X(18, Projection, 2, 600)              \
  X(19, Feature, 7, 1200)                \
  X(20, FeatureRelation, 3, 1300)        \
  X(21, FeatureResult, 4, 1400)          \
  X(22, RoadStationing, 3, -1)           \
  X(23, RoadStationEquation, 2, -1)      \
  X(24, RoadSuperElevation, 2, -1)       \
  X(25, RoadPathStation, 2, -1)          \
  X(26, CodeGroup, 2, -1)                \
  X(27, CodeDescriptor, 6, 700)          \
  X(28, CodeInstance, 4, 900)            \
  X(29, CodeAttributeDescriptor, 2, 800) \
  X(30, CodeAttributeInstance, 2, 1000)  \
  X(31, FreeCode, 3, 1100)               \
  X(32, GpsReferenceStation, 2, -1)      \
  X(33, JobAttachment, 2, -1)

namespace ODM {

// The library's own classes. What is declared outside the exported part stays hidden in it.
#define SURVEYJOB_CLASS(ID, NAME, CRITERIA, FILTERS) class NAME##C;
SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_CLASS)
#undef SURVEYJOB_CLASS

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

// Not every class has all of these: the others are declared and never defined.
#define SURVEYJOB_FAMILY(ID, NAME, CRITERIA, FILTERS) \
  class Db##NAME##C;                                  \
  class Db##NAME##RefC;                               \
  class Db##NAME##ExtentC;                            \
  class Db##NAME##IteratorC;                          \
  class Db##NAME##SortCriterionC;                     \
  class Db##NAME##FilterC;                            \
  class Db##NAME##FilterListC;                        \
  class Db##NAME##SetC;                               \
  struct NAME##Family {                               \
    using Class = NAME##C;                            \
    using Object = Db##NAME##C;                       \
    using Reference = Db##NAME##RefC;                 \
    using Extent = Db##NAME##ExtentC;                 \
    using Iterator = Db##NAME##IteratorC;             \
    using SortCriterion = Db##NAME##SortCriterionC;   \
    using Filter = Db##NAME##FilterC;                 \
    using FilterList = Db##NAME##FilterListC;         \
    using Set = Db##NAME##SetC;                       \
  };
SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_FAMILY)
#undef SURVEYJOB_FAMILY

}  // namespace ODM

#pragma GCC visibility pop
