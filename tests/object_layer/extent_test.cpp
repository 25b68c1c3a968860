// Queries on the stored objects of a class, and the iterators that walk through their results.
#include "object_layer/core/extent.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <thread>

#include "object_layer/core/locks.h"
#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "support/memory_storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Notes = d_ExtentC<NoteC>;
using NoteIterator = d_IteratorC<NoteC>;
using NoteOrder = SortCriterionC<NoteC>;

// A note passes from the given number upwards, that number included. The using declaration keeps
// the base's other overloads of meets_condition visible, which the override would hide.
class AtLeast : public KindOfFilterC<AtLeast, NoteC, 2001> {
public:
  explicit AtLeast(std::uint32_t number) : number_(number) {}
  using KindOfFilterC::meets_condition;
  bool meets_condition(const NoteC* note) const override { return note->getNumber() >= number_; }

private:
  std::uint32_t number_;
};

// Stored in this order: notes 30, 10, 20 and 10 again, with the unique ids 1 to 4.
struct ExtentTest : testing::Test {
  ExtentTest() {
    // Teaches the storage in memory what criterion 1 means for notes, namely their number. Queries
    // with byNumber depend on it.
    storages.setSortKey<NoteC>(1, [](const d_ObjectC& note) {
      return std::vector<double>{double(static_cast<const NoteC&>(note).getNumber())};
    });
    transaction.begin();
    for (std::uint32_t number : {30, 10, 20, 10}) {
      createObject<NoteC>(&job.database, number);
    }
    // Queries see only what is stored, so the notes must be written before a test starts. A
    // checkpoint does that and leaves the transaction active for the test body.
    transaction.checkpoint();
  }

  // Takes the iterator by value, so the caller's one stays where it is. The walk starts at the
  // current element and not at the first, which lets the tests on find see where a search ended
  // and what follows.
  std::vector<std::uint32_t> walk(NoteIterator iterator) {
    std::vector<std::uint32_t> ids;
    for (d_RefC<NoteC> note; iterator.next(note);) {
      ids.push_back(note.getObjectId().getUniqueId());
    }
    return ids;
  }
  std::uint32_t current(const NoteIterator& iterator) {
    return iterator.get_element().getObjectId().getUniqueId();
  }

  // The order matters: members are destroyed in reverse, so the transaction goes before the job
  // and the job before its storages.
  MemoryStorages storages;
  MemoryJob job{storages};
  d_TransactionC transaction;
  NoteOrder byNumber{SO_Ascending, 1};
};

using Ids = std::vector<std::uint32_t>;

TEST_F(ExtentTest, Queries) {
  const Notes notes(&job.database);
  const AtLeast twenty(20), hundred(100);
  NoteIterator iterator;
  notes.setup_iterator(nullptr, iterator);
  EXPECT_EQ(walk(iterator), (Ids{1, 2, 3, 4}));
  const NoteOrder down(SO_Descending, 1);
  // By number downwards the notes are 30, 20, 10 and 10. The filter keeps the first two, which
  // have the ids 1 and 3.
  notes.select(&twenty, &down, iterator);
  EXPECT_EQ(walk(iterator), (Ids{1, 3}));
  EXPECT_EQ(notes.cardinality(), 4u);
  EXPECT_FALSE(notes.is_empty());
  EXPECT_EQ(notes.count(&twenty), 2u);
  EXPECT_TRUE(notes.exists_element(&twenty));
  EXPECT_FALSE(notes.exists_element(&hundred));
  EXPECT_EQ(notes.select_element(&twenty, &byNumber)->getNumber(), 20u);
  EXPECT_TRUE(notes.select_element(&hundred).is_null());
  EXPECT_EQ(notes.create_ref_for_unique_id(2)->getNumber(), 10u);
  // A reference is made without looking for the object, so an id that no note has still gives one
  // that is not null. Only the id 0 gives a null reference here.
  EXPECT_FALSE(notes.create_ref_for_unique_id(99).is_null());
  EXPECT_TRUE(notes.create_ref_for_unique_id(0).is_null());
}

TEST_F(ExtentTest, IteratorWithoutQuery) {
  NoteIterator iterator;
  d_RefC<NoteC> note;
  // Moving or reading without a query is an invalid iterator, whereas copying or assigning such an
  // iterator, below, is reported as a null pointer.
  const std::function<void()> calls[] = {
      [&] { iterator.not_done(); }, [&] { iterator.reset(); },       [&] { iterator.advance(); },
      [&] { iterator.stepBack(); }, [&] { iterator.get_element(); }, [&] { iterator.next(note); }};
  for (const auto& call : calls) {
    EXPECT_EQ(errorOf(call), ERR_Invalid_Iterator) << "call " << &call - calls;
  }

  NoteIterator target;
  Notes(&job.database).setup_iterator(nullptr, target);
  EXPECT_EQ(errorOf([&] { target = iterator; }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { NoteIterator copy(iterator); }), ERR_Null_Pointer);
  // The refused assignment has left the target its own query and position.
  EXPECT_EQ(current(target), 1u);
}

TEST_F(ExtentTest, IteratorMoves) {
  NoteIterator iterator;
  // By number the ids come as 2, 4, 3, 1, the two tens in the order of their ids. One step leads
  // to 4, where the copy is made, and the next one to 3.
  Notes(&job.database).setup_iterator(&byNumber, iterator);
  iterator.advance();
  NoteIterator copy(iterator);
  iterator.advance();
  EXPECT_EQ(current(copy), 4u) << "moves on its own";
  EXPECT_EQ(current(iterator), 3u);
  // With true the iterator goes to the last element instead of the first, here to the note with
  // number 30.
  iterator.reset(true);
  EXPECT_EQ(current(iterator), 1u);

  d_RefC<NoteC> note = iterator.get_element();
  iterator.advance();
  // At the end, next returns false and leaves the reference as it was, so the note still has the
  // id 1.
  EXPECT_FALSE(iterator.next(note));
  EXPECT_EQ(note.getObjectId().getUniqueId(), 1u);
  EXPECT_EQ(errorOf([&] { iterator.get_element(); }), ERR_Iterator_Exhausted);
  EXPECT_EQ(errorOf([&] { iterator.advance(); }), ERR_Iterator_Exhausted);
  EXPECT_EQ(errorOf([&] { iterator.stepBack(); }), ERR_Iterator_Exhausted)
      << "needs an element as well";
}

TEST_F(ExtentTest, Find) {
  const Notes notes(&job.database);
  const NoteOrder byId, alsoByNumber(byNumber), down(SO_Descending, 1);
  NoteIterator iterator;
  notes.setup_iterator(nullptr, iterator);
  // These two are never stored. They only carry the number to search for.
  const NoteC ten(10), eleven(11);
  // A search without a hit does not move the iterator, which still stands on the first note of its
  // old query.
  EXPECT_FALSE(notes.find(iterator, eleven, &byNumber, CT_Equal));
  EXPECT_EQ(current(iterator), 1u);
  EXPECT_TRUE(notes.find(iterator, eleven, &byNumber, CT_Greater));
  EXPECT_EQ(walk(iterator), (Ids{3, 1}));
  // Found by number, the walk goes on by id.
  EXPECT_TRUE(notes.find(iterator, ten, &byNumber, CT_Equal, &byId));
  EXPECT_EQ(walk(iterator), (Ids{2, 3, 4}));
  // Descending order also turns round notes with equal numbers: the ids come as 1, 3, 4, 2. Note 2
  // is therefore the last one and the walk ends with it.
  EXPECT_TRUE(notes.find(iterator, ten, &byNumber, CT_Equal, &down));
  EXPECT_EQ(walk(iterator), (Ids{2}));
  // A criterion that is a copy of the one searched by gives the same order, so the walk goes on
  // through 2, 4, 3, 1.
  EXPECT_TRUE(notes.find(iterator, ten, &byNumber, CT_Equal, &alsoByNumber));
  EXPECT_EQ(walk(iterator), (Ids{2, 4, 3, 1}));
  // Also one that the transaction has changed, for queries see what is stored; none that is gone.
  d_RefC<NoteC> changed = notes.create_ref_for_unique_id(2);
  changed->setNumber(40);
  EXPECT_TRUE(notes.find(iterator, ten, &byNumber, CT_Equal, &down));
  EXPECT_EQ(walk(iterator), (Ids{2}));
  changed.delete_object();
  // Note 4 also has the number 10, but the first hit decides, and that is the deleted note 2.
  EXPECT_FALSE(notes.find(iterator, ten, &byNumber, CT_Equal, &byId));

  EXPECT_EQ(errorOf([&] { notes.find(iterator, ten, nullptr, CT_Equal); }), ERR_Null_Pointer);
  NoteIterator empty;
  EXPECT_EQ(errorOf([&] { notes.find(empty, ten, &byNumber, CT_Equal); }), ERR_Invalid_Iterator);
}

TEST_F(ExtentTest, NothingToReadFrom) {
  EXPECT_EQ(errorOf([] { Notes extent(nullptr); }), ERR_Null_Pointer);
  d_DatabaseC closed;
  EXPECT_EQ(errorOf([&] { Notes extent(&closed); }), ERR_Not_Connected);

  // A class number that is not known at all and a known class that has no extent, such as JobC,
  // are different errors.
  EXPECT_EQ(errorOf([&] { d_Extent_BaseC unknown(&job.database, 99); }), ERR_Unknown_Class);
  EXPECT_EQ(errorOf([&] { d_ExtentC<JobC> none(&job.database); }), ERR_Invalid_Extent);

  const Notes notes(&job.database);
  NoteIterator iterator;
  notes.setup_iterator(nullptr, iterator);
  transaction.commit();
  job.database.close();
  const std::function<void()> calls[] = {[&] { notes.cardinality(); }, [&] { Notes copy(notes); },
                                         [&] { iterator.not_done(); },
                                         [&] { NoteIterator copy(iterator); }};
  for (const auto& call : calls) {
    EXPECT_EQ(errorOf(call), ERR_Database_Closed) << "call " << &call - calls;
  }
  // Opening the same database again does not revive anything. Extents and iterators belong to the
  // opening they were made in, and even copying them fails from its end on.
  job.database.open("A", AS_Read_Write);
  for (const auto& call : calls) {
    EXPECT_EQ(errorOf(call), ERR_Database_Closed) << "call " << &call - calls;
  }
}

// They would take the storage's lock first otherwise, and this one inside.
TEST_F(ExtentTest, QueriesWaitForTheTransactionOfAnotherTask) {
  const Notes notes(&job.database);
  std::atomic<int> done = 0;
  // The counter goes up only after the query has returned, so it stays 0 as long as both threads
  // wait.
  std::thread others[] = {std::thread([&] { notes.is_empty(), ++done; }),
                          std::thread([&] { notes.exists_element(nullptr), ++done; })};
  // Gives the threads time to get through if they did not wait. A thread that starts late cannot
  // make the check fail, it can only make it less strict.
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  EXPECT_EQ(done, 0);
  transaction.commit();
  for (std::thread& other : others) {
    other.join();
  }
}

// The children are the notes whose number is at least the owner's. The filter is built from the
// owner's number when the set asks for it.
struct NextNotes : ChildSetC<NoteC> {
  explicit NextNotes(const d_ObjectC* owner) : ChildSetC(owner, 0) {}
  std::unique_ptr<FilterC<NoteC>> parentFilter() const override {
    return std::make_unique<AtLeast>(static_cast<const NoteC*>(getOwner())->getNumber());
  }
};

TEST_F(ExtentTest, ChildrenOfAnObject) {
  const NoteC* owner = Notes(&job.database).create_ref_for_unique_id(3).ptr();
  // The owner has the number 20, so its set holds the note with 30 and also the owner itself.
  EXPECT_EQ(NextNotes(owner).cardinality(), 2u);
  NoteIterator iterator;
  NextNotes(owner).setupIterator(&byNumber, iterator);
  EXPECT_EQ(walk(iterator), (Ids{3, 1}));

  // One that is not stored yet has none.
  NextNotes newOnes(createObject<NoteC>(&job.database, 0u));
  // The new note has the number 0, so its filter would admit all four stored notes. The set is
  // empty only because the owner is not stored.
  EXPECT_EQ(newOnes.cardinality(), 0u);
  newOnes.setupIterator(nullptr, iterator);
  EXPECT_FALSE(iterator.not_done());
  iterator.reset();
  EXPECT_EQ(errorOf([&] { iterator.advance(); }), ERR_Iterator_Exhausted);
  // The bare implementation raises its own error. Through an iterator one sees
  // ERR_Iterator_Exhausted instead.
  EXPECT_EQ(errorOf([] { IteratorImplForEmptySetC().advance(); }), ERR_No_Data);

  // One whose job is not open any more still has some.
  job.database.close();
  // The same database object is open again, but with another job. The owner still belongs to A, so
  // the query must fail and not count the notes of B.
  job.database.open("B", AS_Read_Write);
  EXPECT_EQ(errorOf([&] { NextNotes(owner).cardinality(); }), ERR_Database_Closed);
}

TEST_F(ExtentTest, CopiesStandOnTheirOwn) {
  MemoryJob other(storages, "B");
  auto notes = std::make_unique<Notes>(&job.database);
  const Notes copy(*notes);
  Notes assigned(&other.database);
  EXPECT_TRUE(assigned.is_empty());
  // The extent moves from B, which has no notes, to A. It goes on working after the extent it was
  // assigned from is gone.
  assigned = *notes;
  notes = nullptr;
  EXPECT_EQ(copy.cardinality(), 4u);
  EXPECT_EQ(assigned.cardinality(), 4u);
  EXPECT_EQ(assigned.create_ref_for_unique_id(2)->getNumber(), 10u);
}

}  // namespace
