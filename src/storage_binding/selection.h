// What a walk asks for: a filter of the object layer, taken apart.
//
// For each kind of filter a class has a function that says what it means for its records: the
// library can test it, or a field has one value.
//
//   void selectFlags(const NoteFlagFilterC& filter, SelectionC& selection) {
//     selection.inLibrary<KV7_NOTEFILTER>().positiveMask = filter.getPositiveMask();
//   }
//   void selectParent(const NoteParentFilterC& filter, SelectionC& selection) {
//     selection.parent<&KV7_NOTE::application>(numberOf(filter.getParent()));
//   }
//
//   bool select(const AnyFilterC& filter, SelectionC& selection) {
//     return selectWith(filter, selection, selectFlags, selectParent);
//   }
//
// Filters without such a function look at the objects themselves.
//
// Fields with one value are more than a test: in an order whose key begins with them, such records
// stand side by side, and the walk reads nothing beyond them.
#pragma once

#include <memory>
#include <vector>

#include "object_layer/core/filter.h"
#include "object_layer/core/raise.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

class SelectionC {
public:
  /// Every record.
  explicit SelectionC(const StoredClassT& stored, DatabaseRegistryHandleC database = {})
      : stored_(stored), database_(std::move(database)), sample_(stored.record) {}
  /// Every object, if the filter is null.
  SelectionC(const StoredClassT& stored, const DatabaseRegistryHandleC& database,
             const AnyFilterC* filter);

  // ---- For the classes

  /// The library's filter, empty at first.
  template <class Filter>
  Filter& inLibrary() {
    if (!libraryFilter_) {
      libraryFilter_ = std::make_shared<Filter>();
    }
    return *static_cast<Filter*>(libraryFilter_.get());
  }
  /// Keeps an array that the library's filter points to.
  template <class Value>
  const Value* keep(std::vector<Value> values) {
    const auto kept = std::make_shared<std::vector<Value>>(std::move(values));
    arrays_.push_back(kept);
    return kept->data();
  }
  /// Only records with this value.
  template <auto field>
  void equal(const typename FieldAccess<field>::Value& value) {
    FieldAccess<field>::of(sample_.data()) = value;
    fields_.push_back(&keyField<field>);
  }
  /// The same; who asks for order 0 gets the one that begins with the field.
  template <auto field>
  void parent(const typename FieldAccess<field>::Value& value) {
    equal<field>(value);
    hasParent_ = true;
  }
  /// Only records that name the object; all, as long as it is null or not stored.
  template <auto field>
  void equalIfStored(const d_Ref_AnyC& object) {
    if (const std::uint32_t number = numberOf(object); number != 0) {
      equal<field>(number);
    }
  }
  /// Only what names this object as its parent: nothing does when it is not stored, or in another
  /// database.
  template <auto field>
  void childrenOf(const d_Ref_AnyC& object) {
    const d_ObjectC::ObjectIdC id = d_Ref_AnyC(object).getObjectId();
    if (id.isStored() && id.getDatabase() == database_) {
      parent<field>(id.getUniqueId());
    } else {
      nothing();
    }
  }
  /// Only records that pass a test. It costs less than the library's filter.
  void only(bool (*isWanted)(const void* record)) { isWanted_ = isWanted; }
  /// No record at all.
  void nothing() { isEmpty_ = true; }
  /// The map can't find all that pass: who asks for its order gets that of the numbers.
  void stayOffMap() { isOffMap_ = true; }
  /// Few records pass, and in the order of this sort kind they stand side by side. What was said
  /// first counts.
  void few(std::uint32_t sortKind) { few_ = few_ ? few_ : &stored_.order(sortKind); }
  /// Besides them some that have this value; an order begins with the field.
  template <auto field>
  void fewBesides(const typename FieldAccess<field>::Value& value) {
    const auto others = std::make_shared<SelectionC>(stored_, database_);
    others->parent<field>(value);
    others_.push_back(others);
  }

  // ---- For walks

  bool isEmpty() const { return isEmpty_; }
  const void* libraryFilter() const { return libraryFilter_.get(); }
  /// Whether records are tested here, too.
  bool tests() const { return isWanted_ || !fields_.empty() || !rest_.empty(); }
  /// May raise what the making of an object raises.
  bool accepts(const RecordC& record) const;
  /// That of a sort kind. With a parent, 0 is the one that begins with it.
  const KeyOrderT& order(std::uint32_t sortKind) const;
  /// An order in which all that may pass stands side by side; null when there is none.
  const KeyOrderT* orderOfFew() const;
  /// Whether these are few. Else nobody knows how many have the value that is asked for.
  bool areFew() const { return few_ != nullptr; }
  /// What may pass besides them.
  const std::vector<std::shared_ptr<const SelectionC>>& besidesFew() const { return others_; }
  /// How many fields at the beginning of an order's key have one value, and a record with them.
  std::size_t fixedFields(const KeyOrderT& order) const;
  const RecordC& sample() const { return sample_; }

private:
  void take(const AnyFilterC& filter);
  const KeyOrderT* orderByFields() const;

  const StoredClassT& stored_;
  DatabaseRegistryHandleC database_;
  std::shared_ptr<void> libraryFilter_;
  std::vector<std::shared_ptr<void>> arrays_;
  RecordC sample_;
  std::vector<const KeyFieldT*> fields_;
  std::vector<std::unique_ptr<AnyFilterC>> rest_;
  bool (*isWanted_)(const void* record) = nullptr;
  const KeyOrderT* few_ = nullptr;
  std::vector<std::shared_ptr<const SelectionC>> others_;
  bool hasParent_ = false;
  bool isEmpty_ = false;
  bool isOffMap_ = false;
};

/// Calls the function for this kind of filter; false when there is none.
template <class... Filters>
bool selectWith(const AnyFilterC& filter, SelectionC& selection,
                void (*... select)(const Filters&, SelectionC&)) {
  return ((filter.getFilterType() == Filters::kind &&
           (select(static_cast<const Filters&>(filter), selection), true)) ||
          ...);
}

/// Filters by parent, in their two forms: see childrenOf and equalIfStored.
template <auto field, class Filter>
void selectChildren(const Filter& filter, SelectionC& selection) {
  selection.childrenOf<field>(filter.getParent());
}
template <auto field, class Filter>
void selectNaming(const Filter& filter, SelectionC& selection) {
  selection.equalIfStored<field>(filter.getParent());
}

/// What the library's filters say of status bits: all of the one mask must be set, none of the
/// other one. ERR_Invalid_Enum_Value for bits that the class does not have.
template <class Mask>
void selectBits(std::uint32_t bits, std::uint32_t allowed, bool mustBeSet, std::uint32_t& mode,
                Mask& mask) {
  if ((bits & ~allowed) != 0) {
    raise(ERR_Invalid_Enum_Value);
  }
  if (bits != 0) {
    mode = mustBeSet ? 1 : 2;
    mask = static_cast<Mask>(bits);
  }
}

/// The numbers of all that a filter lists.
template <class Filter, class ReferenceAt>
std::vector<std::uint32_t> numbersOf(const Filter& filter, ReferenceAt referenceAt) {
  std::vector<std::uint32_t> numbers;
  for (std::uint32_t i = 0; i < filter.getCount(); ++i) {
    numbers.push_back(numberOf(std::invoke(referenceAt, filter, i)));
  }
  return numbers;
}

}  // namespace ODM
