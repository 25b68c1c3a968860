// How the library's objects get their handles. A class of handles that the public headers define is
// found through the list of persistent classes; filters and whatever has no family have a line of
// their own.
#include <surveyjob/surveyjob.h>

#include <algorithm>
#include <iterator>
#include <type_traits>
#include <variant>

#include "interface/interface.h"
#include "object_layer/core/handles.h"

namespace ODM {

namespace {

using Maker = API::BaseC* (*)(API::ImplObjectC* object);

// Handle must derive from API::BaseC and be constructible from an implementation object. The new
// handle is returned as a raw pointer, so whoever asked for it takes care of it.
template <class Handle>
API::BaseC* make(API::ImplObjectC* object) {
  return new Handle(object);
}

/// Null for a class of handles that is only declared.
template <class Handle>
constexpr Maker makerOf() {
  // For an incomplete type sizeof is invalid, so the condition is false and the result is null
  // instead of a compile error. The definitions must therefore be included above: a handle class
  // that is merely declared here silently loses its maker.
  if constexpr (requires { sizeof(Handle); }) {
    return make<Handle>;
  } else {
    return nullptr;
  }
}

// Stands in for makerOf in the set column because one family needs an exception. Without it, a
// class that is itself a persistent object would be registered as a set of children.
template <class Family>
constexpr Maker makerOfSet() {
  if constexpr (std::is_same_v<Family, TransformationFamily>) {
    return nullptr;  // DbTransformationSetC is an object
  } else {
    return makerOf<typename Family::Set>();
  }
}

/// What one class has; the first row, with the number 0, is for untyped objects.
struct ClassRow {
  // Each field is selected by a pointer to member in startInterface, which ties it to a handle
  // role.
  Maker object;
  Maker reference;
  Maker extent;
  Maker iterator;
  Maker sortCriterion;
  Maker filterList;
  // Used for the role childSet.
  Maker set;
};

// The seven values are matched to ClassRow by position. All have the type Maker, so swapping two
// of them, or inserting a field in one place only, can compile and still produce handles of the
// wrong class.
template <class Family>
constexpr ClassRow rowOf() {
  return {makerOf<typename Family::Object>(),
          makerOf<typename Family::Reference>(),
          makerOf<typename Family::Extent>(),
          makerOf<typename Family::Iterator>(),
          makerOf<typename Family::SortCriterion>(),
          makerOf<typename Family::FilterList>(),
          makerOfSet<Family>()};
}

// Uses the name alone: InstrumentInfo becomes rowOf<InstrumentInfoFamily>(). The ID is dropped, so
// the row's position has to equal the class number. The list must run from 1 upwards in order and
// without gaps.
#define SURVEYJOB_CLASS_ROW(ID, NAME, CRITERIA, FILTERS) rowOf<NAME##Family>(),
// The explicit first row takes index 0, which moves the first class of the list to index 1. For
// number 0 a reference gets DbRefAnyC, while object, extent and set have no maker.
constexpr ClassRow classes[] = {{nullptr, make<DbRefAnyC>, nullptr, make<DbIterator_Ref_BaseC>,
                                 make<DbAnySortCriterionC>, make<DbAnyFilterListC>, nullptr},
                                SURVEYJOB_PERSISTENT_CLASSES(SURVEYJOB_CLASS_ROW)};
#undef SURVEYJOB_CLASS_ROW

// The column is a template argument, so every instance is an ordinary function with the signature
// setHandleMaker expects, and no column has to be stored at run time.
template <Maker ClassRow::* maker>
API::BaseC* makeForClass(std::uint32_t classId, API::ImplObjectC* object) {
  // The bound is tested before the array is indexed, so an unknown class number gives null. A
  // known class without a handle for this role also ends as null: class 0 with the column object
  // finds a null maker, and nothing is constructed.
  const Maker found = classId < std::size(classes) ? classes[classId].*maker : nullptr;
  return found ? found(object) : nullptr;
}

// Carries its number explicitly, unlike ClassRow, because the filter kinds have gaps and could not
// serve as an index.
struct KindRow {
  std::uint32_t kind;
  Maker make;
};

/// In ascending order of the kinds.
constexpr KindRow filters[] = {
    {1, make<DbTechPointIdFilterC>},
    {2, make<DbTechPointStatusFilterC>},
    {3, make<DbTechPointCoordinateClassFilterC>},
    {4, make<DbTechPointMainPointFilterC>},
    {5, make<DbTechPointIdRangeFilterC>},
    {6, make<DbTechPointCoordinateSystemFilterC>},
    {7, make<DbTechPointTimeRangeFilterC>},
    {8, make<DbTechPointApplicationFilterC>},
    {9, make<DbTechPointCodeGroupFilterC>},
    {10, make<DbTechPointCodeDescriptorFilterC>},
    {11, make<DbTechPointRectangleFilterC>},
    {12, make<DbTechPointDistanceSortFilterC>},
    {13, make<DbTechPointInstrumentGroupFilterC>},
    {101, make<DbApplTypeFilterC>},
    {102, make<DbApplDomainFilterC>},
    {201, make<DbPointResRolenameFilterC>},
    {202, make<DbPointResStatusFilterC>},
    {203, make<DbPointResParentFilterC>},
    {301, make<DbZNTMeasStatusFilterC>},
    {302, make<DbZNTMeasTechPointFilterC>},
    {303, make<DbZNTMeasParentFilterC>},
    {401, make<DbCtrlPntPairStatusFilterC>},
    {402, make<DbCtrlPntPairParentFilterC>},
    {501, make<DbTrfStatusFilterC>},
    {502, make<DbTrfKindFilterC>},
    {601, make<DbPrjStatusFilterC>},
    {701, make<DbCodeDescrIntendedUseFilterC>},
    {702, make<DbCodeDescrGroupFilterC>},
    {801, make<DbCodeAttributeDescriptorParentFilterC>},
    {901, make<DbCodeInstParentFilterC>},
    {1001, make<DbCodeAttributeInstanceParentFilterC>},
    {1102, make<DbFreeCodeApplicationFilterC>},
    {1201, make<DbFeatureStatusFilterC>},
    {1202, make<DbFeatureGeometryTypeFilterC>},
    {1203, make<DbFeatureTypeFilterC>},
    {1204, make<DbFeatureRectangleFilterC>},
    {1205, make<DbFeatureCodeGroupFilterC>},
    {1206, make<DbFeatureCodeDescriptorFilterC>},
    {1207, make<DbFeatureDistanceSortFilterC>},
    {1208, make<DbFeatureApplicationFilterC>},
    {1301, make<DbFeatureRelationParentFilterC>},
    {1401, make<DbFeatureResultRolenameFilterC>},
    {1402, make<DbFeatureResultStatusFilterC>},
    {1403, make<DbFeatureResultParentFilterC>},
};

/// By the kind itself.
constexpr KindRow projectionParameters[] = {
    {0, make<DbUndefinedPrjParamC>},
    {1, make<DbTransverseMercatorPrjParamC>},
    {2, make<DbUtmPrjParamC>},
    {3, make<DbLambertPrjParamC>},
    {4, make<DbCustomizedPrjParamC>},
    {5, make<DbObliqueMercatorPrjParamC>},
    {6, make<DbCassiniSoldnerPrjParamC>},
    {7, make<DbMercatorPrjParamC>},
    {8, make<DbLambert2PrjParamC>},
    {9, make<DbPolarStereographicPrjParamC>},
    {10, make<DbRectifiedSkewedOrthoPrjParamC>},
    {11, make<DbDoubleStereographicPrjParamC>},
    {12, make<DbTransverseMercatorXXPrjParamC>},
};
// Seven rows for the kinds 0 to 6.
constexpr KindRow transformationParameters[] = {
    {0, make<DbUndefinedTrfParamC>},   {1, make<DbHelmert3dTrfParamC>},
    {2, make<DbHelmert2dTrfParamC>},   {3, make<DbAffine2dTrfParamC>},
    {4, make<DbApprox1dTrfParamC>},    {5, make<DbHybrid3dTrfParamC>},
    {6, make<DbAffineCol3dTrfParamC>},
};
// Ties both tables to the variants: with 13 projection rows, a fourteenth alternative in
// CVT::ProjectionT stops the build until a row is added. Just the counts are compared, so the
// numbers and the order still need care.
static_assert(std::size(projectionParameters) == std::variant_size_v<CVT::ProjectionT> &&
              std::size(transformationParameters) == std::variant_size_v<CVT::TransformationT>);

// The table is a template argument by reference, which gives one function per table, again with
// the common signature.
template <const auto& rows>
API::BaseC* makeForKind(std::uint32_t kind, API::ImplObjectC* object) {
  // Searches by the number in the row and not by position. Kind 101 is found although it is the
  // fourteenth filter row, and kind 14, which has no row, gives null.
  const auto row = std::ranges::find(rows, kind, &KindRow::kind);
  return row != std::end(rows) ? row->make(object) : nullptr;
}

// For roles with a single class of handles. The number is accepted to fit the common signature and
// then ignored.
template <class Handle>
API::BaseC* makeOnly(std::uint32_t, API::ImplObjectC* object) {
  return new Handle(object);
}

}  // namespace

// Registers one maker per role. The functions are fixed at compile time, so another call registers
// the same ones again. A new role needs a line here besides its class.
void startInterface() {
  // These seven roles read the number as a class number, each through its own column of the same
  // table.
  setHandleMaker(HandleRole::object, makeForClass<&ClassRow::object>);
  setHandleMaker(HandleRole::reference, makeForClass<&ClassRow::reference>);
  setHandleMaker(HandleRole::extent, makeForClass<&ClassRow::extent>);
  setHandleMaker(HandleRole::iterator, makeForClass<&ClassRow::iterator>);
  setHandleMaker(HandleRole::sortCriterion, makeForClass<&ClassRow::sortCriterion>);
  setHandleMaker(HandleRole::filterList, makeForClass<&ClassRow::filterList>);
  setHandleMaker(HandleRole::childSet, makeForClass<&ClassRow::set>);
  // From here the number means a kind, and each of the three roles has its own numbering: 1 is a
  // point filter, a projection or a transformation depending on the role.
  setHandleMaker(HandleRole::filter, makeForKind<filters>);
  setHandleMaker(HandleRole::projectionParameter, makeForKind<projectionParameters>);
  setHandleMaker(HandleRole::transformationParameter, makeForKind<transformationParameters>);

  // The remaining roles have one class each, so the number plays no part.
  setHandleMaker(HandleRole::connection, makeOnly<DbConnectionC>);
  setHandleMaker(HandleRole::database, makeOnly<DbDatabaseC>);
  setHandleMaker(HandleRole::databaseInfo, makeOnly<DbDatabaseInfoC>);
  setHandleMaker(HandleRole::databaseEvent, makeOnly<DbDatabaseEventC>);
  setHandleMaker(HandleRole::transaction, makeOnly<DbTransactionC>);
  setHandleMaker(HandleRole::variant, makeOnly<DbVariantC>);
  setHandleMaker(HandleRole::genericResult, makeOnly<DbGenericResultC>);
  setHandleMaker(HandleRole::genericResultAccessor, makeOnly<DbGenericResultAccessorC>);
  setHandleMaker(HandleRole::fileInfo, makeOnly<DbFileInfoC>);
  setHandleMaker(HandleRole::fileEnumerator, makeOnly<DbJobFileEnumeratorC>);
  setHandleMaker(HandleRole::jobImport, makeOnly<DbJobImportMementoC>);
  setHandleMaker(HandleRole::transformationControlPoint, makeOnly<DbTransformationControlPointC>);
  setHandleMaker(HandleRole::averageManager, makeOnly<DbAverageManagerC>);
  setHandleMaker(HandleRole::averagePointList, makeOnly<DbSimpleAveragePointListC>);
  setHandleMaker(HandleRole::averagePoint, makeOnly<DbAveragePointListEntryC>);
  setHandleMaker(HandleRole::allIterator, makeOnly<DbAllIteratorC>);
  setHandleMaker(HandleRole::mixedLog, makeOnly<DbMixedLogC>);
  setHandleMaker(HandleRole::mixedLogIterator, makeOnly<DbMixedLogIteratorC>);
}

}  // namespace ODM
