/*
 * Takes notes through their life in databases kept in memory: creation, change, storing, reading
 * again and deletion. Two databases share the same storages, and one transaction serves both,
 * which lets the tests tell what is kept within a database from what is dropped or refused between
 * two. A checkpoint stores the changes and leaves the transaction open, while a commit ends it, so
 * pointers to objects are used before the commit and references after it. Further tests cover the
 * order of ids, the registry of databases and the events that observers get.
 */
#include <gtest/gtest.h>

#include "object_layer/core/database_event.h"
#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "object_layer/survey/technical_point.h"
#include "support/memory_storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using ObjectIdC = d_ObjectC::ObjectIdC;
using State = d_ObjectC::State;

// The order of the members counts: the jobs refer to the storages, and the transaction, declared
// last, is destroyed first.
struct Objects : testing::Test {
  // A stored note, loaded and clean.
  NoteC* storedNote() {
    auto* const note = createObject<NoteC>(&job.database, 1u);
    // Needs a transaction that has begun. The checkpoint gives the note its number and leaves it
    // clean, and the pointer stays usable because the transaction goes on.
    transaction.checkpoint();
    return note;
  }

  MemoryStorages storages;
  MemoryJob job{storages};
  MemoryJob other{storages, "B"};
  d_TransactionC transaction;
};

}  // namespace

TEST_F(Objects, SettersCheckThenMarkThenStore) {
  transaction.begin();
  NoteC* const note = storedNote();
  d_RefC<NoteC> foreign(createObject<NoteC>(&other.database));
  // Belongs to no database. A stored note may refer to it, while a reference into another database
  // is refused.
  const NoteC transient;

  // 17 characters for a text that holds 16. The state is still clean after both errors, so the
  // check comes before the mark.
  EXPECT_EQ(errorOf([&] { note->setText(L"12345678901234567"); }), ERR_Text_Too_Long);
  EXPECT_EQ(errorOf([&] { note->setNext(foreign); }), ERR_Foreign_Reference);
  EXPECT_EQ(note->getState(), State::clean);

  // Changes that each have to mark the note on their own. The text has exactly 16 characters and
  // just fits; the number is set to the value it already has, which marks the note all the same;
  // and get() marks it even before the result is changed.
  const struct {
    const char* name;
    void (*change)(NoteC&, const NoteC&);
  } changes[] = {
      {"text", [](NoteC& each, const NoteC&) { each.setText(L"1234567890123456"); }},
      {"null text", [](NoteC& each, const NoteC&) { each.setText(nullptr); }},
      {"number", [](NoteC& each, const NoteC&) { each.setNumber(each.getNumber()); }},
      {"reference", [](NoteC& each, const NoteC& to) { each.setNext(d_RefC<NoteC>(&to)); }},
      {"result", [](NoteC& each, const NoteC&) { each.result().get("Results"); }},
      {"value", [](NoteC& each, const NoteC&) {
         // The result exists since the case before, so get() returns that one and the name given
         // here has no effect.
         each.result().get("ignored")->setVariant("a", VariantC(5, 7, 0));
       }}};
  for (const auto& each : changes) {
    SCOPED_TRACE(each.name);
    // Without this the mark of the previous change would still be there and the next case would
    // prove nothing.
    note->mark_clean();
    each.change(*note, transient);
    EXPECT_EQ(note->getState(), State::modified);
  }
  EXPECT_EQ(note->getNext().ptr(), &transient);
  // The transient note is not going to be stored, so the reference to it is taken out before the
  // commit writes the note.
  note->setNext({});
  transaction.commit();

  // Nobody marks a transient object, nor a stored one outside a transaction.
  NoteC free;
  free.setNumber(1);
  // The same reference that the stored note refused: with no database of its own, the object has
  // nothing to compare it with.
  free.setNext(foreign);
  EXPECT_EQ(free.getState(), State::unsaved);
  transaction.begin();
  // Built from the bare id: 34 is the class id in ClassTraits<NoteC>, and 1 is the number of the
  // first note stored in this database.
  const d_RefC<NoteC> reference(d_Ref_AnyC(ObjectIdC(job.database.getRegistryHandle(), 34, 1)));
  // The caller owns what readObject() returns, so the object outlives the commit and can be tried
  // outside a transaction.
  const std::unique_ptr<d_ObjectC> loose = transaction.readObject(reference.getObjectId());
  transaction.commit();
  EXPECT_EQ(errorOf([&] { loose->mark_modified(); }), ERR_No_Transaction);
}

TEST_F(Objects, EnteringADatabase) {
  EXPECT_EQ(errorOf([&] { createObject<NoteC>(&job.database); }), ERR_No_Transaction);
  transaction.begin();
  EXPECT_EQ(errorOf([&] { createObject<NoteC>(nullptr); }), ERR_Null_Pointer);
  MemoryJob readOnly(storages, "A", AS_Read_Only);
  // A database that is open for reading and one that is closed are refused with the same error.
  EXPECT_EQ(errorOf([&] { createObject<NoteC>(&readOnly.database); }), ERR_Cannot_Open_Database);
  readOnly.database.close();
  EXPECT_EQ(errorOf([&] { createObject<NoteC>(&readOnly.database); }), ERR_Cannot_Open_Database);

  NoteC* const note = storedNote();
  note->setNumber(5);
  // A reference to itself shows the difference below: the copy in the same database still points
  // to the original note, not to the copy, and the copy in the other database has none.
  note->setNext(d_RefC<NoteC>(note));
  note->result().get("Results")->setVariant("a", VariantC(5, 7, 0));
  NoteC* const copy = createObject<NoteC>(&job.database, *note);
  NoteC* const foreign = createObject<NoteC>(&other.database, *note);
  EXPECT_EQ(copy->getNext().ptr(), note);
  EXPECT_TRUE(foreign->getNext().is_null());
  EXPECT_EQ(foreign->getNumber(), 5u);
  EXPECT_EQ(foreign->getState(), State::unsaved);
  transaction.checkpoint();
  // Taken after the checkpoint, when the object has an id. The pointer is not used after the
  // commit, but the reference finds the object again in the next transaction.
  const d_RefC<NoteC> stored(foreign);
  transaction.commit();

  transaction.begin();
  VariantC value;
  // The result went along into the other database and was stored there. peek() reads it without a
  // mark, which is why the state is still clean below; get() would have modified the note.
  EXPECT_TRUE(stored->result().peek()->getVariant("a", value));
  EXPECT_EQ(value.getLongVal(), 7);
  EXPECT_EQ(stored->getState(), State::clean);
}

TEST_F(Objects, References) {
  transaction.begin();
  NoteC* const note = storedNote();
  auto* const fresh = createObject<NoteC>(&job.database);
  const d_RefC<NoteC> toNote(note);
  const d_RefC<NoteC> toFresh(fresh);
  // Made from the id alone, whereas toNote was made from the pointer; both have to be equal.
  const d_Ref_AnyC byId(note->getObjectId());
  EXPECT_TRUE(toNote == byId);
  EXPECT_FALSE(toNote == toFresh);
  EXPECT_TRUE(toFresh == d_RefC<NoteC>(fresh));
  EXPECT_TRUE(d_RefC<NoteC>().is_null());
  EXPECT_FALSE(d_RefC<NoteC>().IsInDB());
  EXPECT_EQ(d_RefC<NoteC>().ptr(), nullptr);
  // The id carries its class, so the wrong type is noticed when the reference is made, before
  // anything is loaded through it.
  EXPECT_EQ(errorOf([&] { d_RefC<PointResultC> wrong(byId); }), ERR_Wrong_Type);
  EXPECT_EQ(errorOf([&] { d_RefC<PointResultC>() = fresh; }), ERR_Wrong_Type);
  // A null reference has no class that could be wrong and converts to a typed one.
  EXPECT_TRUE(d_RefC<NoteC>(d_Ref_AnyC()).is_null());

  // Copies, such as those in filters, know what has been stored since.
  auto* const stored = createObject<NoteC>(&job.database);
  // Made while the object has no number yet. The checkpoint gives it one, and the copy made from
  // this older reference has to know it.
  const d_RefC<NoteC> early(stored);
  transaction.checkpoint();
  const d_RefC<NoteC> copy(early);
  EXPECT_EQ(copy.getObjectId(), stored->getObjectId());
  EXPECT_TRUE(copy == early);
  EXPECT_TRUE(early == d_RefC<NoteC>(stored));
  EXPECT_FALSE(early == toNote);

  // Values that refer to objects compare as references do, before and after these have a number.
  const auto valueOf = [](const TechnicalPointC* point) {
    return VariantC(VariantTypes::VT_TechPointRef, d_Ref_AnyC(point));
  };
  auto* const one = createObject<TechnicalPointC>(&job.database);
  auto* const two = createObject<TechnicalPointC>(&job.database);
  const VariantC toOne = valueOf(one), toTwo = valueOf(two);
  // The first round compares objects without a number, the second the same values after the
  // checkpoint has given them one.
  for (int numbers = 0; numbers < 2; ++numbers) {
    EXPECT_TRUE(toOne == valueOf(one));
    EXPECT_TRUE(toOne <= valueOf(one));
    EXPECT_FALSE(toOne == toTwo);
    EXPECT_FALSE(toOne == valueOf(nullptr));
    // Which of the two comes first is left open; they just must not count as equal in the order.
    EXPECT_FALSE(toOne <= toTwo && toTwo <= toOne);
    transaction.checkpoint();
  }

  // A reference to an object that is gone is as good as none.
  note->setNext(toFresh);
  // The checkpoints above have stored this one, so a stored object is deleted here; the one below
  // is deleted before it has ever been stored.
  d_ObjectC::deleteObject(fresh);
  EXPECT_EQ(toFresh.ptr(), nullptr);
  EXPECT_EQ(note->getNext().ptr(), nullptr);
  auto* const unsaved = createObject<NoteC>(&job.database);
  const d_RefC<NoteC> toUnsaved(unsaved);
  d_ObjectC::deleteObject(unsaved);
  EXPECT_TRUE(toUnsaved.is_null());
  transaction.commit();
  // Following a reference needs a transaction, even when the object has been used through it
  // before.
  EXPECT_EQ(errorOf([&] { toNote.ptr(); }), ERR_No_Transaction);
}

TEST_F(Objects, AResultHasOneOwner) {
  transaction.begin();
  NoteC* const note = storedNote();
  NoteC second;
  // get() makes a result when there is none and takes the name for it.
  GenericResultC* const result = note->result().get("Results");
  result->setVariant("a", VariantC(5, 7, 0));
  // The result already belongs to the note, so the second note gets an equal copy with an address
  // of its own. Two owners of one result would both delete it.
  second.result().set(result);
  EXPECT_NE(second.result().peek(), result);
  EXPECT_TRUE(*second.result().peek() == *result);
  second = *note;
  EXPECT_TRUE(*second.result().peek() == *result);

  note->result().set(nullptr);
  EXPECT_EQ(note->result().peek(), nullptr);
  // Nobody owns this one yet, so the note takes over the very object instead of a copy. The get()
  // below returns it although its name is another.
  auto* const given = new GenericResultC("Given", 100);
  note->result().set(given);
  EXPECT_EQ(note->result().peek(), given);
  EXPECT_EQ(note->result().get("Results"), given);
  // Cleaned first, so that the state at the end can come only from the deletion.
  note->mark_clean();
  delete given;  // somebody else does: the owner notices
  EXPECT_EQ(note->result().peek(), nullptr);
  EXPECT_EQ(note->getState(), State::modified);
}

// Records name no database: what another one's number got into would lead to a stranger here.
TEST_F(Objects, KeepNothingOfAnotherDatabase) {
  // A value that refers to technical point 7 of the given database. No such point has to exist, as
  // only the number is looked at.
  const auto point = [](const MemoryJob& in) {
    return VariantC(VariantTypes::VT_TechPointRef,
                    d_Ref_AnyC(ObjectIdC(in.database.getRegistryHandle(),
                                         ClassTraits<TechnicalPointC>::id, 7)));
  };
  const auto numberIn = [](const GenericResultC& result) {
    VariantC value;
    result.getVariant("point", value);
    return value.getTechPointRefVal().getObjectId().getUniqueId();
  };
  transaction.begin();
  NoteC* const note = storedNote();
  NoteC* const foreign = createObject<NoteC>(&other.database);
  // The foreign note needs an id before it refers to itself below; otherwise there would be no
  // number that could be carried over.
  transaction.checkpoint();
  foreign->setNext(d_RefC<NoteC>(foreign));
  foreign->result().get("Results")->setVariant("point", point(other));

  // The assignment does not pass through the setters, so the note is marked by hand for the
  // checkpoint to store it.
  note->mark_modified();
  *note = *foreign;
  EXPECT_EQ(errorOf([&] { note->result().get("")->setVariant("point", point(other)); }),
            ERR_Foreign_Variant);
  // The second way in: the foreign contents come with the creation instead of an assignment to a
  // stored note.
  NoteC* const copy = createObject<NoteC>(&job.database, *foreign);
  copy->result().peek()->setVariant("own", point(job));
  transaction.checkpoint();
  for (NoteC* each : {note, copy}) {
    EXPECT_TRUE(each->getNext().is_null());
    // The number 7 of the other database has become 0 in what was stored, instead of naming point
    // 7 of this one.
    EXPECT_EQ(numberIn(*each->result().peek()), 0u);
    each->result().peek()->setVariant("point", point(job));
    // The refused value leaves the earlier one in place, as the next line shows.
    EXPECT_EQ(errorOf([&] { each->result().peek()->setVariant("point", point(other)); }),
              ERR_Foreign_Variant);
    EXPECT_EQ(numberIn(*each->result().peek()), 7u);
  }
  // Dropping the numbers from the copies has not touched the object they were taken from.
  EXPECT_EQ(numberIn(*foreign->result().peek()), 7u);
  transaction.commit();
}

TEST_F(Objects, IdsRunFromTheGreatestDown) {
  const DatabaseRegistryHandleC database = job.database.getRegistryHandle();
  // Listed in the expected order. The class counts before the number, so class 5 with number 1
  // comes before class 2 with number 9; within class 2 the 9 precedes the 7. An id without a
  // database comes last, however great its class and number are.
  const ObjectIdC ids[] = {
      {database, 5, 1}, {database, 2, 9}, {database, 2, 7}, {DatabaseRegistryHandleC(), 9, 9}};
  for (std::size_t i = 0; i < std::size(ids); ++i) {
    for (std::size_t k = 0; k < std::size(ids); ++k) {
      EXPECT_EQ(ids[i] < ids[k], i < k);
      EXPECT_EQ(ids[i] == ids[k], i == k);
    }
  }
}

TEST_F(Objects, AnEntryTellsWhetherItsDatabaseIsThere) {
  DatabaseRegistryC& registry = DatabaseRegistryC::instance();
  // Declared outside the block, so that the handle outlives the database it stands for.
  DatabaseRegistryHandleC first;
  {
    d_DatabaseC one("JOB"), two("JOB");
    first = one.getRegistryHandle();
    EXPECT_EQ(first.getDatabase(), &one);
    // Registering a database again returns the entry it has, while a second database of the same
    // name gets an entry and an id of its own.
    EXPECT_TRUE(registry.registerDatabase(&one, "JOB") == first);
    EXPECT_TRUE(registry.findEntry(&one) == first);
    EXPECT_FALSE(two.getRegistryHandle() == first);
    EXPECT_NE(two.getRegistryHandle().getEntry()->getId(), first.getEntry()->getId());
  }
  EXPECT_EQ(first.getDatabase(), nullptr);
  const d_DatabaseC next("JOB");  // in the place of one of them
  // The new database must not revive the old entry, neither by its name nor by a reused address.
  EXPECT_EQ(first.getState(), DatabaseRegistryEntryC::destroyed);
  EXPECT_EQ(first.getDatabase(), nullptr);
  EXPECT_FALSE(next.getRegistryHandle() == first);
  EXPECT_TRUE(registry.findEntry(nullptr).isNull());
}

// ---- Observers

namespace {

// Writes down each event as a text: kind, flags, the present and the original number, and the
// total of the transaction, as far as the event has them. The numbers are read at once, while the
// objects of the event exist. The casts hold because these tests create nothing but notes.
struct Listener : DatabaseObserverI {
  void notify(const DatabaseEventC* event) override {
    std::string text = std::to_string(event->kind) + " flags " + std::to_string(event->flags);
    if (event->object) {
      text += " now " + std::to_string(static_cast<NoteC*>(event->object)->getNumber());
    }
    if (event->originalObject) {
      text += " was " + std::to_string(static_cast<NoteC*>(event->originalObject)->getNumber());
    }
    if (event->transactionInfo) {
      text += " of " + std::to_string(event->transactionInfo->total);
    }
    events.push_back(text);
    // Leaves from inside the notification, while the database is still going through its
    // observers.
    if (leaves) {
      leaves->removeObserver(this);
    }
    // Thrown after each recorded event, so the tests pass only if the database keeps exceptions of
    // observers to itself.
    throw std::runtime_error("an observer must not stop a commit");
  }

  Calls events;
  d_DatabaseC* leaves = nullptr;  // as soon as it is told anything
};

}  // namespace

TEST_F(Objects, ObserversHearOfEveryChangeOnce) {
  transaction.begin();
  NoteC* const changed = createObject<NoteC>(&job.database, 1u);
  NoteC* const deleted = createObject<NoteC>(&job.database, 2u);
  transaction.checkpoint();
  const d_RefC<NoteC> toChanged(changed);
  const d_RefC<NoteC> toDeleted(deleted);
  transaction.commit();

  Listener first;
  Listener second;
  auto observed = std::make_unique<MemoryJob>(storages, "C");
  // The second addObserver() of the same listener returns false and must not lead to events told
  // twice.
  for (Listener* each : {&first, &second}) {
    EXPECT_TRUE(job.database.addObserver(each));
    EXPECT_FALSE(job.database.addObserver(each));
    observed->database.addObserver(each);
  }
  EXPECT_FALSE(job.database.addObserver(nullptr));

  transaction.begin(false);
  toChanged->setNumber(11);
  // Two changes of one object give one event, with the last number, 12, and the one from before
  // the transaction, 1.
  toChanged->setNumber(12);
  toDeleted->setNumber(22);
  // A change followed by a deletion is told as a deletion with the stored number 2; the 22 does
  // not appear.
  d_ObjectC::deleteObject(toDeleted.ptr());
  createObject<NoteC>(&job.database, 3u);
  // Created and deleted within the transaction, this one gives no event and is not in the total of
  // 3.
  d_ObjectC::deleteObject(createObject<NoteC>(&job.database, 4u));
  transaction.commit();
  // New objects come first, then changed and deleted ones. Flag 1 marks the first event of a
  // transaction and flag 2 the last, so the one in the middle has 0 and a single event has 3.
  const Calls expected = {"1 flags 1 now 3 of 3", "2 flags 0 now 12 was 1 of 3",
                          "3 flags 2 was 2 of 3"};
  EXPECT_EQ(first.events, expected);
  EXPECT_EQ(second.events, expected);

  first.events.clear();
  EXPECT_TRUE(job.database.removeObserver(&second));
  EXPECT_FALSE(job.database.removeObserver(&second));
  transaction.begin();
  toChanged->setNumber(13);
  // The event is sent at the checkpoint; the abort after it adds none.
  transaction.checkpoint();
  transaction.abort();
  // Destroying a database tells its observers too, with an event that has neither objects nor a
  // total.
  observed = nullptr;
  EXPECT_EQ(first.events, Calls({"2 flags 3 now 13 was 12 of 1", "4 flags 0"}));
  // Three events from the first commit and the end of the other database; the change to 13 came
  // after it had left.
  EXPECT_EQ(second.events.size(), 4u);
  // The listener is destroyed at the end of the test, before the job of the fixture, which would
  // otherwise tell it of its own end.
  job.database.removeObserver(&first);
}

TEST_F(Objects, AnObserverMayLeaveWhenItIsTold) {
  Listener first;
  Listener second;
  {
    d_DatabaseC database;
    // The end of this block destroys the database, and the first listener leaves while that is
    // being told.
    first.leaves = &database;
    database.addObserver(&first);
    database.addObserver(&second);
  }
  job.database.addObserver(&first);
  job.database.addObserver(&second);
  first.leaves = &job.database;
  transaction.begin();
  createObject<NoteC>(&job.database, 1u);
  createObject<NoteC>(&job.database, 2u);
  transaction.commit();
  // The first listener hears one of the two events and is gone for the other. The second, which
  // stands behind it, misses none.
  EXPECT_EQ(first.events, Calls({"4 flags 0", "1 flags 1 now 1 of 2"}));
  EXPECT_EQ(second.events, Calls({"4 flags 0", "1 flags 1 now 1 of 2", "1 flags 2 now 2 of 2"}));
  job.database.removeObserver(&second);
}
