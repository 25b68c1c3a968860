#include "object_layer/import/copying.h"

#include <algorithm>
#include <cstddef>
#include <memory_resource>
#include <type_traits>
#include <utility>

#include "object_layer/averaging/average_manager.h"
#include "object_layer/catalogue/code_attribute_descriptor.h"
#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/core/database.h"
#include "object_layer/core/extent.h"
#include "object_layer/core/generic_result.h"
#include "object_layer/core/persistent.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

namespace {

/// The object if it is of the class, else null. Much quicker than a dynamic cast.
template <class T, class Object>
auto* as(Object& object) {
  using Wanted = std::conditional_t<std::is_const_v<Object>, const T, T>;
  return object.getObjectId().hasClassId(ClassTraits<T>::id) ? static_cast<Wanted*>(&object)
                                                             : nullptr;
}

/// The parts of an object, in the order in which its class lists them.
class ListedPartsC final : public PartsC {
  std::byte place_[256];  // enough for most objects
  std::pmr::monotonic_buffer_resource memory_{place_, sizeof place_};

public:
  explicit ListedPartsC(d_ObjectC& object) { object.listParts(*this); }

  std::pmr::vector<d_Ref_AnyC*> references{&memory_};
  std::pmr::vector<OwnedResultC*> results{&memory_};

private:
  void take(d_Ref_AnyC& reference) override { references.push_back(&reference); }
  void take(GenericResultC*) override {}
  void take(OwnedResultC& result) override { results.push_back(&result); }
};

/// Of the points that a set-up names only its station comes along.
bool staysBehind(const d_ObjectC& original, const d_Ref_AnyC& reference) {
  const auto* const setup = as<ZNTInstrumentSetupC>(original);
  return setup && reference.getObjectId().hasClassId(ClassTraits<TechnicalPointC>::id) &&
         &reference != &setup->getStationTechPoint();
}

/// A measurement outlives its point, but no other job takes in such a one.
bool hasLostItsPoint(const d_ObjectC& original) {
  const auto* const measurement = as<ZNTMeasurementC>(original);
  return measurement && !measurement->getResultTechPoint().IsInDB();
}

bool isMarkedDeleted(const d_RefC<AbstractPointC>& point) {
  return (point->getStatus() & AbstractPointC::markedDeleted) != 0;
}

/// A point that was marked deleted in the destination is in use again with its next position.
void revive(const d_Ref_AnyC& reference) {
  if (reference.getObjectId().hasClassId(ClassTraits<AbstractPointC>::id)) {
    const d_RefC<AbstractPointC> point(reference);
    if (isMarkedDeleted(point)) {
      point->modifyStatus(0, AbstractPointC::markedDeleted);
    }
  }
}

/// All positions of the points that have an id: several may, if all but one are marked deleted.
std::vector<d_RefC<TechnicalPointC>> positionsNamed(const wchar_t* pointId, d_DatabaseC& job) {
  TechPointIdFilterC named(pointId, false);
  TechPointStatusFilterC deletedToo(0, 0);
  FilterListC<TechnicalPointC> filters;
  filters.appendFilter(&named);
  filters.appendFilter(&deletedToo);
  d_IteratorC<TechnicalPointC> found;
  d_ExtentC<TechnicalPointC>(&job).select(&filters, nullptr, found);
  std::vector<d_RefC<TechnicalPointC>> positions;
  for (d_RefC<TechnicalPointC> each; found.next(each);) {
    positions.push_back(each);
  }
  return positions;
}

/// What a copy does not take over, since it has not been used in its new job yet, or would refuse
/// what comes with it.
void makeFresh(d_ObjectC& copied) {
  if (auto* const point = as<AbstractPointC>(copied)) {
    point->modifyStatus(0, AbstractPointC::markedDeleted);  // its positions could not follow
  } else if (auto* const code = as<CodeDescriptorC>(copied)) {
    code->setLastUsageTime(0);
  } else if (auto* const attribute = as<CodeAttributeDescriptorC>(copied)) {
    attribute->setLastUsedValue(VariantC());
    attribute->modifyCodeAttrDescrStatus(0, CodeAttributeDescriptorC::lastValueUsed);
  }
}

}  // namespace

bool CopyingC::canCome(const d_Ref_AnyC& source) {
  return source.IsInDB() && !hasLostItsPoint(*source.resolve());
}

d_Ref_AnyC CopyingC::bring(const d_Ref_AnyC& source) {
  d_Ref_AnyC copied = lookUp(source);
  if (copied.is_null()) {
    copied = copy(source);
    fillOpen();
  }
  return copied;
}

void CopyingC::bringAnew(const d_Ref_AnyC& source) {
  make(source);
  fillOpen();
}

void CopyingC::bringApplication(const d_Ref_AnyC& source) {
  const d_Ref_AnyC known = lookUp(source);
  d_ObjectC* const copied = (known.IsInDB() ? known : make(source)).resolve();
  if (!copied) {
    return;
  }
  copied->mark_modified();
  d_ObjectC* const original = source.resolve();
  const ListedPartsC from(*original), to(*copied);
  for (std::size_t i = 0; i < from.results.size(); ++i) {
    *to.results[i] = *from.results[i];  // there may be more than when the copy was made
  }
  fill({original, copied});
  fillOpen();
}

d_Ref_AnyC CopyingC::lookUp(const d_Ref_AnyC& source) const {
  d_Ref_AnyC found;
  memento_.mapReference(source, found);
  const bool isThere = found.getObjectId().getDatabase() == destination_.getRegistryHandle();
  return isThere ? found : d_Ref_AnyC();
}

// The storage refuses references to deleted objects, so nobody needs to ask before it does.
bool CopyingC::isDeleted(const d_Ref_AnyC& counterpart) const {
  return looksCloser_ && !counterpart.IsInDB();
}

d_Ref_AnyC CopyingC::copy(const d_Ref_AnyC& source) {
  if (source.is_null()) {
    return {};
  }
  if (const d_Ref_AnyC known = lookUp(source); !known.is_null() && !isDeleted(known)) {
    return known;
  }
  return make(source);
}

d_Ref_AnyC CopyingC::make(const d_Ref_AnyC& source) {
  d_ObjectC* const original = source.IsInDB() ? source.resolve() : nullptr;
  if (!original) {
    return {};
  }
  if (hasLostItsPoint(*original)) {  // what it was made with comes all the same
    const ListedPartsC parts(*original);
    for (const d_Ref_AnyC* const reference : parts.references) {
      copy(*reference);
    }
    return {};
  }
  const d_Ref_AnyC present =
      as<AbstractPointC>(*original) ? findPoint(source) : findAverage(*original);
  if (!present.is_null()) {
    memento_.note(source, present);
    return present;
  }
  std::unique_ptr<d_ObjectC> made(original->clone());
  enterObject(*made, destination_);
  d_ObjectC* const copied = made.release();  // the transaction's
  makeFresh(*copied);
  const d_Ref_AnyC reference(copied);
  memento_.note(source, reference);
  ++count_;
  if (!as<ApplicationC>(*original)) {
    open_.push_back({original, copied});
  }
  return reference;
}

// A point has one average, and each job makes its own from the positions that it has.
d_Ref_AnyC CopyingC::findAverage(const d_ObjectC& original) {
  const auto* const position = as<TechnicalPointC>(original);
  if (!position || position->getCoordinateClass() != AverageManagerC::averageClass) {
    return {};
  }
  d_RefC<AbstractPointC> point(lookUp(position->getAbstractPoint()));
  if (!point.IsInDB()) {
    point = d_RefC<AbstractPointC>(findPoint(position->getAbstractPoint()));
  }
  return point.IsInDB() ? AverageManagerC().getAveragePoint(&destination_, point->getPointId(), {})
                        : d_Ref_AnyC();
}

// A point gets another number, here or there, when it is deleted and measured anew, or when its
// first position moves to another one. The id alone does not tell that it is the same: something at
// the point must have come from this one or, if this one had no other id then, from one that was
// deleted under this id.
d_Ref_AnyC CopyingC::findPoint(const d_Ref_AnyC& source) {
  if (!looksCloser_) {
    return {};
  }
  const DatabaseRegistryHandleC& job = source.getObjectId().getDatabase();
  if (!origins_) {
    origins_ = memento_.listOrigins(job);
  }
  const wchar_t* const pointId = d_RefC<AbstractPointC>(source)->getPointId();
  d_RefC<AbstractPointC> found;
  std::vector<d_Ref_AnyC> parts;
  for (const auto& position : positionsNamed(pointId, destination_)) {
    const d_RefC<AbstractPointC> point = position->getAbstractPoint();
    if (found.is_null() || (isMarkedDeleted(found) && !isMarkedDeleted(point))) {
      found = point;
      parts = {point};
    }
    if (point == found) {
      parts.push_back(position);
    }
  }
  bool wasDeleted = false, isAnother = false;
  for (const d_Ref_AnyC& part : parts) {
    for (auto [each, end] = origins_->equal_range(part.getObjectId()); each != end; ++each) {
      const auto& [origin, formerPointId] = each->second;
      if (!origin.IsInDB()) {
        wasDeleted = wasDeleted || formerPointId == pointId;
        continue;
      }
      const auto* const position = as<TechnicalPointC>(*origin.resolve());
      if (position && position->getAbstractPoint() == source) {
        return found;
      }
      isAnother = true;
    }
  }
  const auto hadAnotherId = [&](const d_RefC<TechnicalPointC>& position) {
    const auto [from, to] = origins_->equal_range(lookUp(position).getObjectId());
    return position->getAbstractPoint() == source &&
           std::any_of(from, to, [&](const auto& each) { return each.second.pointId != pointId; });
  };
  const bool isSame =
      wasDeleted && !isAnother &&
      std::ranges::none_of(positionsNamed(pointId, *job.getDatabase()), hadAnotherId);
  return isSame ? found : d_Ref_AnyC();
}

d_Ref_AnyC CopyingC::applicationOf(const d_Ref_AnyC& source) {
  const d_Ref_AnyC known = lookUp(source);
  if (known.is_null()) {
    return coming_.count(source.getObjectId()) != 0 ? copy(source) : known;
  }
  return isDeleted(known) ? d_Ref_AnyC() : known;
}

// One after the other, not one within the other: transformations may form chains of any length.
void CopyingC::fillOpen() {
  while (!open_.empty()) {
    const Pair pair = open_.back();
    open_.pop_back();
    fill(pair);
  }
}

void CopyingC::fill(Pair pair) {
  const ListedPartsC from(*pair.original), to(*pair.copied);
  for (std::size_t i = 0; i < from.references.size(); ++i) {
    const d_Ref_AnyC& reference = *from.references[i];
    if (!staysBehind(*pair.original, reference)) {
      const bool isApplication = reference.getObjectId().hasClassId(ClassTraits<ApplicationC>::id);
      *to.references[i] = isApplication ? applicationOf(reference) : copy(reference);
      if (looksCloser_) {
        revive(*to.references[i]);
      }
    }
  }
  // The result of a position keeps its values, but names nothing any more.
  if (!as<TechnicalPointC>(*pair.original)) {
    for (std::size_t i = 0; i < from.results.size(); ++i) {
      const GenericResultC* const result = from.results[i]->peek();
      if (!result || result->getPairs().empty()) {
        to.results[i]->set(nullptr);
      } else {
        setResultReferences(*result, *to.results[i]->peek());
      }
    }
  }
  copyChildren(*pair.original);
}

// Nothing keeps what a result names from being deleted, here or there: the copy's reference is null
// then.
void CopyingC::setResultReferences(const GenericResultC& from, GenericResultC& to) {
  for (const auto& [key, value] : from.getPairs()) {
    if (value.isReference()) {
      d_Ref_AnyC copied = lookUp(value.getReference());
      if (copied.is_null() && value.getValueType() != VariantTypes::VT_FeatureRef) {
        copied = copy(value.getReference());
      }
      if (!copied.IsInDB()) {
        copied.clear();
      }
      to.setVariantIntern(key.c_str(), VariantC(value.getValueType(), copied));
    }
  }
}

void CopyingC::copyChildren(const d_ObjectC& original) {
  if (const auto* const code = as<CodeDescriptorC>(original)) {
    copyAll(code->getCodeAttributeDescriptorSet());
  } else if (const auto* const transformation = as<TransformationC>(original)) {
    copyAll(transformation->getControlPointPairSet());
  }
}

template <class T>
void CopyingC::copyAll(const ChildSetC<T>& children) {
  d_IteratorC<T> child;
  children.select(nullptr, nullptr, child);
  for (d_RefC<T> reference; child.next(reference);) {
    copy(reference);
  }
}

}  // namespace ODM
