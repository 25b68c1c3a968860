/*
 * Checks transactions against storages in memory that record their calls and can be told to fail
 * at one of them. Most tests put a note into a database with store(), change it in a transaction,
 * end that in some way and read the result with storedNumber(). Both helpers begin a transaction
 * of their own, so the calling thread must have none active at that time. The later tests add
 * threads and a child process, which compete for the same right to begin.
 */
#include <gtest/gtest.h>
#include <surveyjob/errors.h>

#include <atomic>
#include <chrono>
#include <thread>

#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "support/memory_storage.h"
#include "support/process.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Commits one note and returns a reference that outlives the transaction. The checkpoint writes
// the note first, so the reference is made from an object that is already stored.
d_RefC<NoteC> store(d_DatabaseC& database, std::uint32_t number) {
  d_TransactionC transaction;
  transaction.begin();
  NoteC* const note = createObject<NoteC>(&database, number);
  transaction.checkpoint();
  const d_RefC<NoteC> reference(note);
  transaction.commit();
  return reference;
}

// What the storage holds, read by a transaction of its own.
std::uint32_t storedNumber(const d_RefC<NoteC>& note) {
  // Ended by its destructor, without a commit. Since one thread can't have two active
  // transactions, begin() would fail if the caller's were still running.
  d_TransactionC transaction;
  transaction.begin();
  return note->getNumber();
}

struct TransactionTest : testing::Test {
  // The order of these members matters: the job uses the storages, and the transaction is
  // destroyed before both.
  MemoryStorages storages;
  MemoryJob job{storages};
  d_TransactionC transaction;
};

// Two databases with one change each. A transaction visits databases in the order of their entries,
// so "1" and "2" stand for the first and the second one.
struct TwoDatabases : testing::Test {
  MemoryStorages storages;
  MemoryJob a{storages, "A"};
  MemoryJob b{storages, "B"};
  // Which database comes first depends on the handles, not on the names. The members a and b must
  // stand above this line, because its initializer reads them.
  bool aIsFirst = a.database.getRegistryHandle() < b.database.getRegistryHandle();
  d_DatabaseC& first = aIsFirst ? a.database : b.database;
  d_DatabaseC& second = aIsFirst ? b.database : a.database;

  // Turns the '1' or '2' of an expectation into the name that the storage knows. If B has the
  // lower handle, aIsFirst is false and '1' gives "B".
  std::string nameOf(char number) const { return (number == '1') == aIsFirst ? "A" : "B"; }
  // Joins the recorded calls into one string and replaces names by positions: with A first, "A:
  // update 34/1" becomes "1 update 34/1". Cutting two characters removes the name and the colon
  // but keeps the space.
  std::string takeCalls() {
    std::string all;
    for (const std::string& call : storages.takeCalls()) {
      const bool isFirst = (call[0] == 'A') == aIsFirst;
      all += (all.empty() ? "" : ", ") + std::string(isFirst ? "1" : "2") + call.substr(2);
    }
    return all;
  }
};

}  // namespace

TEST_F(TwoDatabases, StoragesAreCalledInOrder) {
  const std::string write1 =
      "1 startTransaction (false), 1 prepareWrite, 1 commitUnitOfWork (true), 1 update 34/1";
  const std::string write2 =
      "2 startTransaction (false), 2 prepareWrite, 2 commitUnitOfWork (true), 2 update 34/1";
  const std::string back1 =
      ", 1 startTransaction (false), 1 prepareWrite, 1 flushUnitOfWork (true), 1 update 34/1";
  // If the second database fails before its update, it has no object to restore, so this sequence
  // ends without an update.
  const std::string emptyBack2 =
      ", 2 startTransaction (false), 2 prepareWrite, 2 flushUnitOfWork (true)";
  const std::string back2 = emptyBack2 + ", 2 update 34/1";
  const std::string ended = ", 1 abortTransaction, 2 abortTransaction";
  const std::string both = write1 + ", " + write2;
  // Both databases pass this step before either is committed. A failure up to here is taken back
  // in both; a failure in commitTransaction comes too late for that.
  const std::string safe = ", 1 checkpointTransaction, 2 checkpointTransaction";
  // kind is what the storage is told to fail with, error what the caller of the transaction gets.
  // They may differ: ERR_Transaction_Failed in commitTransaction arrives as
  // ERR_Storage_Request_Failed.
  const struct {
    std::string end, failing;
    std::uint32_t kind, error;
    std::string calls;
  } cases[] = {
      {"commit", "", 0, 0, both + safe + ", 1 commitTransaction, 2 commitTransaction" + ended},
      {"checkpoint", "", 0, 0, both + safe},
      {"abort", "", 0, 0, "1 abortTransaction, 2 abortTransaction" + ended},
      // A failure while writing: what was written is taken back, from the last database on.
      {"commit", "2: update", ERR_Cannot_Modify_Object, ERR_Cannot_Modify_Object,
       both + back2 + back1 + ended + ended},
      {"commit", "2: startTransaction", ERR_Transaction_Active, ERR_Transaction_Active,
       write1 + ", 2 startTransaction (false)" + emptyBack2 + back1 + ended + ended},
      {"checkpoint", "2: update", 0, 1, both + back2 + back1 + ended + ended},
      {"commit", "2: checkpointTransaction", 10002, 10002,
       both + safe + back2 + back1 + ended + ended},
      // A failure at the end of one database does not touch the other one.
      {"commit", "1: commitTransaction", ERR_Transaction_Failed, ERR_Storage_Request_Failed,
       both + safe + ", 1 commitTransaction, 1 abortTransaction, 2 commitTransaction" + ended},
      // The abort fails too.
      {"abort", "1: abortTransaction", ERR_Transaction_Failed, ERR_Transaction_Failed,
       "1 abortTransaction, 2 abortTransaction" + ended},
  };
  const d_RefC<NoteC> inFirst = store(first, 1);
  const d_RefC<NoteC> inSecond = store(second, 1);
  for (const auto& each : cases) {
    SCOPED_TRACE(each.end + " " + each.failing);
    d_TransactionC transaction;
    transaction.begin();
    // Read anew for each case, because successful cases raise the stored number: it is 1 at first,
    // 2 after the commit and 3 after the checkpoint, and the abort leaves it at 3.
    const std::uint32_t before = inFirst->getNumber();
    inFirst->setNumber(before + 1);
    inSecond->setNumber(before + 1);
    // Drops the calls made by reading, so that the expected ones start with the end of the
    // transaction.
    takeCalls();
    if (!each.failing.empty()) {
      // For "2: update" the digit selects the database and ": update" is appended to its name.
      storages.failAt(nameOf(each.failing[0]) + each.failing.substr(1), each.kind);
    }
    const std::uint32_t error = errorOf([&] {
      each.end == "commit"       ? transaction.commit()
      : each.end == "checkpoint" ? transaction.checkpoint()
                                 : transaction.abort();
    });
    EXPECT_EQ(error, each.error);
    EXPECT_EQ(takeCalls(), each.calls);

    // Everybody can begin at once, here and elsewhere.
    EXPECT_EQ(transaction.is_active(), each.end == "checkpoint" && each.error == 0);
    // A checkpoint leaves the transaction active, and storedNumber() below could not begin beside
    // it.
    if (transaction.is_active()) {
      transaction.abort();
    }
    std::thread([&] { EXPECT_EQ(errorOf([&] { d_TransactionC().begin(); }), 0u); }).join();
    // A failed commitTransaction still counts as written, since both databases had passed their
    // checkpoint. The bool adds 1 or 0 to the former number.
    const bool isWritten =
        each.end != "abort" && (each.error == 0 || each.error == ERR_Storage_Request_Failed);
    EXPECT_EQ(storedNumber(inFirst), before + isWritten);
    EXPECT_EQ(storedNumber(inSecond), before + isWritten);
  }
}

// The second database fails to update, and then the first one fails while the work is being
// undone. The caller gets the error of the later failure. For abortTransaction it depends on how
// the transaction was to end: a commit and a checkpoint report different errors.
TEST_F(TwoDatabases, ASecondFailureReplacesTheFirst) {
  const struct {
    bool isCheckpoint;
    std::string failing;
    std::uint32_t error;
  } cases[] = {{false, ": flushUnitOfWork", ERR_Storage_Request_Failed},
               {true, ": flushUnitOfWork", ERR_Storage_Request_Failed},
               {false, ": abortTransaction", ERR_Storage_Request_Failed},
               {true, ": abortTransaction", ERR_Checkpoint_Failed}};
  const d_RefC<NoteC> note = store(second, 1);
  for (const auto& each : cases) {
    d_TransactionC transaction;
    transaction.begin();
    // Gives the first database a change of its own, so that there is something to take back when
    // the second one fails.
    createObject<NoteC>(&first);
    note->setNumber(2);
    storages.failAt(nameOf('2') + ": update", ERR_Cannot_Modify_Object);
    storages.failAt(nameOf('1') + each.failing, ERR_Transaction_Failed);
    EXPECT_EQ(errorOf([&] { each.isCheckpoint ? transaction.checkpoint() : transaction.commit(); }),
              each.error);
    EXPECT_FALSE(transaction.is_active());
    // Reading in another thread also shows that the failed transaction no longer keeps others from
    // beginning.
    std::thread([&] { EXPECT_EQ(storedNumber(note), 1u); }).join();
  }
}

// It would take along what the transaction has in the storage, and leave it the storage's lock.
TEST_F(TransactionTest, ADatabaseClosesWhenNoOtherTaskWorksInIt) {
  transaction.begin();
  // close() has to wait here until the transaction of the main thread has ended, or the commit
  // below would find its database closed.
  std::thread other([&] { job.database.close(); });
  // Gives the other thread time to reach close(). If it is slower than that, the test still passes
  // but no longer shows the waiting.
  std::this_thread::sleep_for(std::chrono::milliseconds(50));
  EXPECT_EQ(errorOf([&] {
              createObject<NoteC>(&job.database);
              transaction.commit();
            }),
            0u);
  other.join();
  // A closed database has no name, which tells that close() did finish after the commit.
  EXPECT_EQ(job.database.getDBName(), nullptr);
}

TEST_F(TransactionTest, ChangesAreWrittenOrForgotten) {
  const d_RefC<NoteC> note = store(job.database, 7);
  storages.takeCalls();

  // Reading writes nothing and deletes nothing.
  transaction.begin();
  EXPECT_EQ(note->getNumber(), 7u);
  // The second ptr() must not read again: the calls expected below hold a single read.
  EXPECT_EQ(note.ptr(), note.ptr());
  transaction.commit();
  // A commit without changes ends the storage's transaction with an abort. No prepareWrite
  // appears, so nothing was written.
  EXPECT_EQ(storages.takeCalls(),
            Calls({"A: startTransaction (false)", "A: read 34/1", "A: abortTransaction"}));

  transaction.begin();
  note->setNumber(8);
  note->setText(L"new");
  createObject<NoteC>(&job.database, 9u);
  transaction.abort();
  // The note with number 9 was created and aborted, so it never reached the storage; the one from
  // store() is still alone.
  EXPECT_EQ(storages.database("A").objects[34].size(), 1u);

  transaction.begin();
  EXPECT_EQ(note->getNumber(), 7u);
  EXPECT_STREQ(note->getText(), L"");
  d_ObjectC::deleteObject(note.ptr());
  // Inside the deleting transaction ptr() gives null. Once the deletion is committed, ptr() in a
  // later transaction fails with ERR_Object_Not_Found instead, as the end of this test shows.
  EXPECT_EQ(note.ptr(), nullptr);
  EXPECT_FALSE(note.IsInDB());
  transaction.abort();
  EXPECT_EQ(storedNumber(note), 7u);

  transaction.begin();
  // Deletes through a copy, so the original reference has to learn from the database that its
  // object is gone.
  d_RefC<NoteC>(note).delete_object();
  transaction.commit();
  transaction.begin();
  EXPECT_FALSE(note.IsInDB());
  EXPECT_EQ(errorOf([&] { note.ptr(); }), ERR_Object_Not_Found);
}

TEST_F(TransactionTest, NewObjectsAreFoundByTheirIdAfterACheckpoint) {
  transaction.begin();
  auto* const second = createObject<NoteC>(&job.database, 2u);  // is written first
  auto* const first = createObject<NoteC>(&job.database, 1u);
  d_RefC<NoteC> reference(second);
  first->setNext(reference);
  // Two ways to drop a new object before it is written. Neither note may reach the storage, which
  // is why two of four are expected after the checkpoint.
  d_ObjectC::deleteObject(createObject<NoteC>(&job.database, 3u));
  delete createObject<NoteC>(&job.database, 4u);
  EXPECT_EQ(reference.ptr(), second);
  EXPECT_TRUE(reference.isInTransaction());

  transaction.checkpoint();
  EXPECT_EQ(storages.database("A").objects[34].size(), 2u);
  // The checkpoint must not replace the object in memory: the pointer from createObject stays
  // valid, and the reference leads to that same object.
  EXPECT_EQ(reference.resolveAndCache(), second);
  EXPECT_EQ(reference.getObjectId(), second->getObjectId());
  second->setNumber(22);  // after the checkpoint, so it is written again
  const d_RefC<NoteC> firstReference(first);
  transaction.commit();

  transaction.begin();
  EXPECT_EQ(firstReference->getNext()->getNumber(), 22u);
}

TEST_F(TransactionTest, EarlyReferencesLeadToWhatWasCommitted) {
  transaction.begin();
  auto* const note = createObject<NoteC>(&job.database, 7u);
  // Made before the note has been written, so the commit has to supply what the reference needs to
  // find it later.
  const d_RefC<NoteC> reference(note);
  EXPECT_EQ(reference.ptr(), note);
  transaction.commit();
  EXPECT_FALSE(reference.is_null());
  transaction.begin();
  EXPECT_EQ(reference->getNumber(), 7u);

  const d_RefC<NoteC> refused(createObject<NoteC>(&job.database));
  d_RefC<NoteC>(reference).delete_object();
  // The new note and the deletion belong to one commit. When the deletion fails, the insertion is
  // undone too, and the reference to the new note becomes null.
  storages.failAt("A: delete");
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Corrupt_Data);
  EXPECT_TRUE(refused.is_null());
  transaction.begin();
  // An abort has the same effect as the failed commit above: a reference to an object that was
  // never stored turns null.
  const d_RefC<NoteC> forgotten(createObject<NoteC>(&job.database));
  transaction.abort();
  EXPECT_TRUE(forgotten.is_null());
}

TEST_F(TransactionTest, WhoMayBegin) {
  transaction.begin();
  d_TransactionC second;
  // One task has at most one active transaction. Beginning the same one twice is refused just like
  // beginning a second one.
  EXPECT_EQ(errorOf([&] { transaction.begin(); }), ERR_Transaction_Active);
  EXPECT_EQ(errorOf([&] { second.begin(); }), ERR_Transaction_Active);
  EXPECT_EQ(d_TransactionC::current(), &transaction);
  transaction.commit();
  EXPECT_FALSE(transaction.is_active());
  // Ending a transaction does not clear current(); the object stays there, inactive, and may begin
  // again.
  EXPECT_EQ(d_TransactionC::current(), &transaction);
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_No_Transaction);
  EXPECT_EQ(errorOf([&] { transaction.checkpoint(); }), ERR_No_Transaction);
  EXPECT_EQ(errorOf([&] { transaction.abort(); }), ERR_No_Transaction);

  // A transaction that ends in another task leaves the slot of the one that began it.
  auto elsewhere = std::make_unique<d_TransactionC>();
  elsewhere->begin(true, true);
  // The destructor runs in the other thread, yet current() of this thread has to become null, or
  // it would point to a destroyed object.
  std::thread([&] { elsewhere = nullptr; }).join();
  EXPECT_EQ(d_TransactionC::current(), nullptr);
}

TEST_F(TransactionTest, DirtyReadersChangeNothing) {
  const d_RefC<NoteC> note = store(job.database, 7);
  transaction.begin(true, true);
  EXPECT_EQ(note->getNumber(), 7u);
  transaction.commit();

  for (const bool isCheckpoint : {false, true}) {
    transaction.begin(true, true);
    // The change itself is accepted, in memory. It is refused when the transaction tries to write
    // it, and that also ends the transaction.
    note->setNumber(8);
    storages.takeCalls();
    EXPECT_EQ(errorOf([&] { isCheckpoint ? transaction.checkpoint() : transaction.commit(); }),
              ERR_Transaction_Read_Only);
    // Two aborts and no prepareWrite: the refusal comes before anything is sent to the storage.
    EXPECT_EQ(storages.takeCalls(), Calls({"A: abortTransaction", "A: abortTransaction"}));
    EXPECT_FALSE(transaction.is_active());
  }
  EXPECT_EQ(storedNumber(note), 7u);
}

TEST_F(TransactionTest, ADatabaseMayEndFirst) {
  const d_RefC<NoteC> note = store(job.database, 7);
  MemoryJob other(storages, "B");
  auto gone = std::make_unique<MemoryJob>(storages, "C");

  // Without changes nobody misses it.
  transaction.begin();
  // Copied while the transaction is active, so a second reference to the note exists when its
  // database closes.
  const d_RefC<NoteC> copy(note);
  EXPECT_EQ(note->getNumber(), 7u);
  job.database.close();
  createObject<NoteC>(&other.database);
  transaction.commit();
  EXPECT_EQ(storages.database("B").objects[34].size(), 1u);

  // Opened again, it takes part again.
  transaction.begin();
  job.database.open("A", AS_Read_Write);
  note->setNumber(8);
  job.database.close();
  job.database.open("A", AS_Read_Write);
  // The change made before the database was closed and this new note are written by the same
  // commit.
  createObject<NoteC>(&job.database);
  transaction.commit();
  EXPECT_EQ(storedNumber(note), 8u);

  // Changes without their database: nothing at all is written.
  for (MemoryJob* lost : {&job, gone.get()}) {
    transaction.begin();
    // This database stays open and could be written. Its count must still be 1 afterwards, since a
    // commit writes all changes or none.
    createObject<NoteC>(&other.database);
    createObject<NoteC>(&lost->database);
    // The cast gives both branches the type void. After the second branch lost points to a
    // destroyed job and must not be used again.
    lost == &job ? lost->database.close() : void(gone = nullptr);
    EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Database_Closed);
    EXPECT_FALSE(transaction.is_active());
    EXPECT_EQ(storages.database("B").objects[34].size(), 1u);
  }
  transaction.begin();
  // The first round of the loop closed this database and nothing has opened it since.
  EXPECT_EQ(errorOf([&] { note.ptr(); }), ERR_Database_Closed);
}

// A database object may open one database after the other, in which the same numbers belong to
// other objects.
TEST_F(TransactionTest, ObjectsStayOutOfAnotherDatabase) {
  const auto reopen = [&](const char* name) {
    job.database.close();
    job.database.open(name, AS_Read_Write);
  };
  // Looks straight into the storage, without a transaction, so it also works for a database that
  // is not open.
  const auto numberIn = [&](const char* name) {
    return static_cast<NoteC&>(*storages.database(name).objects[34].at(1)).getNumber();
  };
  const d_RefC<NoteC> note = store(job.database, 1);
  reopen("B");
  // Both notes have the number 1 in their storage. Their contents, 1 and 100, tell them apart.
  const d_RefC<NoteC> noteInB = store(job.database, 100);

  reopen("A");
  transaction.begin();
  note->setNumber(2);
  // The same database object now leads to B while a change for A is pending. Writing it would put
  // 2 into the note of B that has the same key, so the commit must refuse and leave both databases
  // as they were.
  reopen("B");
  noteInB->setNumber(200);
  EXPECT_EQ(errorOf([&] { transaction.commit(); }), ERR_Database_Closed);
  EXPECT_EQ(numberIn("A"), 1u);
  EXPECT_EQ(numberIn("B"), 100u);

  transaction.begin();
  EXPECT_EQ(errorOf([&] { note.ptr(); }), ERR_Database_Closed);
  // The refused call changes nothing, so the commit after it succeeds.
  EXPECT_EQ(errorOf([&] { noteInB->setNext(note); }), ERR_Foreign_Reference);
  transaction.commit();

  reopen("A");  // where the reference leads again
  transaction.begin();
  note->setNumber(3);
  transaction.commit();
  EXPECT_EQ(numberIn("A"), 3u);
  EXPECT_EQ(numberIn("B"), 100u);

  // The name does not identify a database: B is removed and made again under the same name, and
  // references into the former one must not lead into the new one.
  job.connection.removeDatabase("B");
  reopen("B");  // a new one
  const d_RefC<NoteC> noteInNext = store(job.database, 300);
  transaction.begin();
  EXPECT_EQ(errorOf([&] { noteInB.ptr(); }), ERR_Database_Closed);
  transaction.abort();

  job.database.close();
  // This time the database is replaced without help from the database object, which must notice
  // the change when it opens B.
  job.connection.createDatabase("B");  // another program has removed it
  job.database.open("B", AS_Read_Write);
  transaction.begin();
  EXPECT_EQ(errorOf([&] { noteInNext.ptr(); }), ERR_Database_Closed);
}

// Nobody would write its changes.
TEST_F(TransactionTest, AnObjectOfTheCallersIsNotChanged) {
  const d_RefC<NoteC> note = store(job.database, 1);
  transaction.begin();
  // readObject() hands the object to the caller, and the transaction does not keep track of it.
  // Setting a value, getting a result from it and deleting it are therefore refused, although a
  // transaction is active.
  const std::unique_ptr<d_ObjectC> own = transaction.readObject(note.getObjectId());
  EXPECT_EQ(errorOf([&] { static_cast<NoteC&>(*own).setNumber(2); }), ERR_No_Transaction);
  EXPECT_EQ(errorOf([&] { static_cast<NoteC&>(*own).result().get("Results"); }),
            ERR_No_Transaction);
  EXPECT_EQ(errorOf([&] { d_ObjectC::deleteObject(own.get()); }), ERR_No_Transaction);
  EXPECT_EQ(static_cast<NoteC&>(*own).getNumber(), 1u);
  transaction.commit();
  EXPECT_EQ(storedNumber(note), 1u);
}

// No time is measured. Work that grew with the square of the count would take some 10,000,000,000
// steps here, and the test would visibly stall.
TEST_F(TransactionTest, ManyChangesTakeNoSquare) {
  storages.recordCalls(false);
  constexpr std::uint32_t count = 100000;
  transaction.begin();
  std::vector<NoteC*> notes;
  for (std::uint32_t i = 0; i < count; ++i) {
    notes.push_back(createObject<NoteC>(&job.database, i));
  }
  transaction.checkpoint();
  for (NoteC* note : notes) {
    note->setNumber(0);
  }
  // Every second note is deleted right after it was changed, so the commit has to drop 50000
  // pending updates in favour of deletions.
  for (std::uint32_t i = 0; i < count; i += 2) {
    d_ObjectC::deleteObject(notes[i]);
  }
  transaction.commit();
  EXPECT_EQ(storages.database("A").objects[34].size(), count / 2);
}

// ---- Tasks and processes

namespace {

// Runs in a process of its own and has its own storages in memory; what it shares with the test is
// the right to begin a transaction. The counter tells that it holds that right, and the long sleep
// keeps it until the process is killed.
const ChildProgram holder("transaction holder", [](ChildContext& context) {
  MemoryStorages storages;
  MemoryJob job(storages);
  d_TransactionC transaction;
  transaction.begin();
  createObject<NoteC>(&job.database);
  ++context.counters[0];
  std::this_thread::sleep_for(std::chrono::minutes(5));
  return 0;
});

}  // namespace

TEST_F(TransactionTest, AKilledProcessHoldsNobodyUp) {
  ChildProcess child(holder, {});
  ASSERT_TRUE(child.waitForCounter(0, 1));
  // Confirms that the child really holds the mutex; without this the test could pass with nothing
  // to take over.
  EXPECT_EQ(getTransactionMutex()->lock(0), NamedMutexC::timedOut);
  // A killed process runs no destructors, so its transaction never ends in the regular way.
  ASSERT_TRUE(child.kill());
  const auto start = std::chrono::steady_clock::now();
  transaction.begin();
  createObject<NoteC>(&job.database);
  transaction.commit();
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
}

TEST_F(TwoDatabases, EightTasksShareTwoDatabases) {
  storages.recordCalls(false);
  const d_RefC<NoteC> sums[] = {store(first, 0), store(second, 0)};
  std::atomic<std::uint32_t> committed{0};
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
  std::vector<std::thread> tasks;
  for (std::uint32_t task = 0; task < 8; ++task) {
    tasks.emplace_back([&, task] {
      // Each thread has its own copies, so that no reference object is used by two threads at
      // once.
      const d_RefC<NoteC> mine[] = {sums[0], sums[1]};
      d_TransactionC transaction;
      // Starting at the task's own number makes the threads take different branches at the same
      // time.
      for (std::uint32_t round = task; std::chrono::steady_clock::now() < end; ++round) {
        // Every fifth round reads dirty. Round 7, for example, is a normal one that creates its
        // note in the second database and commits; round 9 is a dirty one and ends early.
        transaction.begin(true, round % 5 == 4);
        const std::uint32_t before = mine[0]->getNumber();
        const std::uint32_t other = mine[1]->getNumber();
        if (transaction.getAllowDirtyReadOnly()) {  // may see what lies between two commits
          transaction.commit();
          continue;
        }
        // The two numbers are raised together in one transaction, so a difference would mean that
        // another task's half-finished work was visible.
        EXPECT_EQ(other, before);
        mine[0]->setNumber(before + 1);
        mine[1]->setNumber(before + 1);
        // The new note and its next must be in the same database, as setNext() refuses foreign
        // references. Both choices therefore depend on the same parity.
        createObject<NoteC>(round % 2 == 0 ? &first : &second)->setNext(mine[round % 2]);
        if (round % 3 == 0) {
          transaction.abort();
        } else {
          transaction.commit();
          ++committed;
        }
      }
    });
  }
  for (std::thread& task : tasks) {
    task.join();
  }
  EXPECT_GT(committed, 8u);
  // Each counted commit adds exactly 1. If two tasks had started from the same number, the sum
  // would be smaller than the count.
  EXPECT_EQ(storedNumber(sums[0]), committed);
  EXPECT_EQ(storedNumber(sums[1]), committed);
}
