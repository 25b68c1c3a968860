// The object layer's cursor over the records of a class.
//
// Long walks let others in: where the transaction allows dirty reading, both mutexes are handed
// back between two batches, and an abort tester is asked. What has happened meanwhile is looked at
// anew.
#pragma once

#include "object_layer/core/extent.h"
#include "object_layer/core/locks.h"
#include "storage_binding/record_iterator.h"

namespace ODM {

class KV7StorageC;

class KV7IteratorImplC : public IteratorImplI {
public:
  KV7IteratorImplC(const StoredClassT& stored, const DatabaseRegistryHandleC& database,
                   KV7RecordIteratorC records, bool isDescending, DbAbortTesterI* tester);

  KV7IteratorImplC* clone() const override { return new KV7IteratorImplC(*this); }
  void reset(bool fromEnd) override;
  bool notDone() const override { return isValid_; }
  void advance() override;
  void stepBack() override;
  void getElement(d_Ref_AnyC& reference) const override;

  RecordPtr record() const { return records_.record(); }  // of the element
  /// Moves to the first record that compares so to the key; the walk goes on in that order.
  bool find(const RecordPtr& key, const KeyOrderT& order, bool isDescending,
            CompareTypeEnumT comparison);

private:
  KV7StorageC& storage() const;  // ERR_Database_Closed when the database is not the one that it was
  void move(KV7_SEQUENCE sequence);
  short readOn(ObjectLayerLock& lock, KV7_SEQUENCE sequence, std::optional<KV7_SEQUENCE> onwards);
  /// False when the tester ends the walk.
  bool letOthersIn(ObjectLayerLock& lock) const;
  [[noreturn]] void raiseReadError(short status, const char* operation) const;

  const StoredClassT* stored_;
  OpeningC opening_;
  KV7RecordIteratorC records_;
  bool isDescending_;
  DbAbortTesterI* tester_;
  bool isValid_ = false;
  std::uint32_t current_ = 0;  // the number of the element, when it is valid
};

}  // namespace ODM
