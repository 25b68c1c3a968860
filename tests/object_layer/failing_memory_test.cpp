// Memory that runs out: each allocation of a transaction fails once.
#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "object_layer/core/transaction.h"
#include "object_layer/import/memento.h"
#include "object_layer/note.h"
#include "support/memory_storage.h"

#ifndef __SANITIZE_ADDRESS__  // which has its own operators

#include "support/failing_memory.h"

using namespace ODM;
using namespace surveyjob::test;

TEST(FailingMemory, ATransactionIsWrittenWhollyOrNotAtAll) {
  MemoryStorages storages;
  storages.recordCalls(false);
  MemoryJob a(storages, "A");
  MemoryJob b(storages, "B");
  d_TransactionC transaction;
  d_RefC<NoteC> notes[3];
  transaction.begin();
  for (d_RefC<NoteC>& note : notes) {
    note = createObject<NoteC>(&a.database);
  }
  transaction.commit();

  int failures = 0;
  std::uint32_t written = 0;  // the number that all stored notes have
  // In each round one allocation later than before fails. Once the transaction needs fewer than
  // the countdown allows, something is left of it, and that ends the loop after a round without
  // failure.
  for (std::uint32_t allocation = 1, left = 0; left == 0; ++allocation) {
    SCOPED_TRACE(allocation);
    // An abort does not restore the test's own variables, so the reference to the previous third
    // note is kept here and put back if nothing was written.
    const d_RefC<NoteC> former(notes[2]);
    untilFailure = allocation;
    const std::uint32_t error = errorOf([&] {
      transaction.begin();
      notes[0]->setNumber(allocation);
      notes[1]->result().get("Results")->setVariant("a", VariantC(5, 7, 0));
      notes[1]->setNumber(allocation);
      notes[2].delete_object();
      notes[2] = createObject<NoteC>(&a.database, allocation);
      notes[2]->setNext(notes[0]);
      // The second database makes the transaction span two storages, so that one can fail to end
      // after the data is written.
      createObject<NoteC>(&b.database, allocation);
      transaction.commit();
    });
    // Must come right after the call, because the allocations of the abort and the checks below
    // have to succeed.
    left = std::exchange(untilFailure, 0);  // not all have been needed
    failures += error != 0;
    if (transaction.is_active()) {
      transaction.abort();
    }
    // ERR_Storage_Request_Failed: it is written, but a storage could not end its transaction.
    if (error == 0 || error == ERR_Storage_Request_Failed) {
      written = allocation;
    } else {
      notes[2] = former;
    }
    // A thread of its own reads through its own transaction and so sees what is stored, not the
    // objects held by this one. One note is deleted and one created per round, so there are three
    // either way.
    std::thread([&] {
      d_TransactionC other;
      other.begin();
      EXPECT_EQ(storages.database("A").objects[34].size(), 3u);
      for (const auto& [id, note] : storages.database("A").objects[34]) {
        EXPECT_EQ(static_cast<NoteC&>(*note).getNumber(), written);
      }
    }).join();
  }
  // Guards against a loop that ends early without having tested much.
  EXPECT_GT(failures, 50);
}

// The copies are stored by then.
TEST(FailingMemory, AnImportNeedsNoneToKnowWhatHasCome) {
  MemoryStorages storages;
  MemoryJob job(storages, "A");
  d_TransactionC transaction;
  transaction.begin();
  std::vector<d_RefC<NoteC>> notes;
  while (notes.size() < 30) {
    notes.emplace_back(createObject<NoteC>(&job.database));
  }
  transaction.commit();
  for (std::size_t count = 1; count <= notes.size(); ++count) {
    JobImportMementoC memento;
    for (std::size_t i = 0; i < count; ++i) {
      memento.note(notes[i], notes[i]);
    }
    // The very first allocation would fail, so false means that keepNotes made none. Each count
    // from 1 to 30 is tried, since a need for memory might show only at some sizes.
    EXPECT_FALSE(failingAt(1, [&] { memento.keepNotes(); })) << count;
  }
}

#endif
