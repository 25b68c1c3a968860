// What a walk asks for: a filter of the object layer, taken apart.
//
// A class looks at one filter after the other and says what it means for its records:
//
//   bool select(const AnyFilterC& filter, SelectionC& selection) {
//     switch (filter.getFilterType()) {
//       case 201: {                                     // the library can test it
//         auto& own = static_cast<const PointResultFlagFilterC&>(filter);
//         selection.inLibrary<KV7_PNTRESFILTER>().positiveMask = own.getPositiveMask();
//         return true;
//       }
//       case 402:                                       // one value of a field
//         selection.parent<&KV7_TRF_CONTROL::trfKey>(numberOf(...));
//         return true;
//       default:                                        // the filter itself must look at objects
//         return false;
//     }
//   }
//
// Fields with one value are more than a test: in an order whose key begins with them, such records
// stand side by side, and the walk reads nothing beyond them.
#pragma once

#include <memory>
#include <vector>

#include "object_layer/core/filter.h"
#include "storage_binding/stored_class.h"

namespace ODM {

class SelectionC {
public:
  /// Every record.
  explicit SelectionC(const StoredClassT& stored)
      : stored_(stored), sample_(std::make_unique<RecordC>(stored.record)) {}
  /// Every object, if the filter is null.
  SelectionC(const StoredClassT& stored, const AnyFilterC* filter);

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
    FieldAccess<field>::of(sample_->data()) = value;
    fields_.push_back(&keyField<field>);
  }
  /// The same; who asks for no order gets the one that begins with the field.
  template <auto field>
  void parent(const typename FieldAccess<field>::Value& value) {
    equal<field>(value);
    hasParent_ = true;
  }
  /// No record at all.
  void nothing() { isEmpty_ = true; }

  // ---- For walks

  bool isEmpty() const { return isEmpty_; }
  const void* libraryFilter() const { return libraryFilter_.get(); }
  /// Whether records are tested here, too.
  bool tests() const { return !fields_.empty() || !rest_.empty(); }
  /// May raise what the making of an object raises.
  bool accepts(const RecordC& record, const d_ObjectC::ObjectIdC& id) const;
  const KeyOrderT& order(std::uint32_t sortKind) const;
  /// How many fields at the beginning of an order's key have one value, and a record with them.
  std::size_t fixedFields(const KeyOrderT& order) const;
  const RecordC& sample() const { return *sample_; }

private:
  void take(const AnyFilterC& filter);

  const StoredClassT& stored_;
  std::shared_ptr<void> libraryFilter_;
  std::vector<std::shared_ptr<void>> arrays_;
  std::unique_ptr<RecordC> sample_;
  std::vector<const KeyFieldT*> fields_;
  std::vector<std::unique_ptr<AnyFilterC>> rest_;
  bool hasParent_ = false;
  bool isEmpty_ = false;
};

}  // namespace ODM
