// All stored objects of one class in one database.
#pragma once

#include "storage_binding/iterator.h"

namespace ODM {

// Holds no records and no position: its methods read the storage when called, and the position is
// kept by the iterators that they make.
class KV7ExtentImplC : public ExtentImplI {
public:
  KV7ExtentImplC(const StoredClassT& stored, const DatabaseRegistryHandleC& database)
      : stored_(&stored), opening_(database) {}

  // The copy belongs to the caller and shares the class description with this one.
  KV7ExtentImplC* clone() const override { return new KV7ExtentImplC(*this); }
  std::uint32_t cardinality() override;
  bool isEmpty() override;
  void setupIterator(const AnySortCriterionC* criterion, IteratorImplI*& iterator) override;
  d_Ref_AnyC selectElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                           DbAbortTesterI* tester) override;
  bool existsElement(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                     DbAbortTesterI* tester) override;
  void select(const AnyFilterC* filter, const AnySortCriterionC* criterion,
              IteratorImplI*& iterator, DbAbortTesterI* tester) override;
  bool find(IteratorImplI* iterator, const d_ObjectC* key, const AnySortCriterionC* criterion,
            CompareTypeEnumT comparison) override;
  std::uint32_t count(const AnyFilterC* filter, const AnySortCriterionC* criterion,
                      DbAbortTesterI* tester) override;

private:
  KV7StorageC& enlisted() const;  // the storage, in the transaction of the task
  // Expects the storage mutex to be held and enlisted() to have been called; it does neither
  // itself.
  std::unique_ptr<KV7IteratorImplC> createIterator(const AnyFilterC* filter,
                                                   const AnySortCriterionC* criterion,
                                                   DbAbortTesterI* tester) const;

  // Not owned. The description has to outlive the extent, its clones and their iterators, which
  // are given the same object.
  const StoredClassT* stored_;
  // Remembers the database and lets enlisted() check that it is still open as it was.
  OpeningC opening_;
};

}  // namespace ODM
