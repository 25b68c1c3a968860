// Random transactions, some with a storage that fails, compared with a plain map after every step.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>

#include "object_layer/core/transaction.h"
#include "object_layer/note.h"
#include "support/memory_storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

struct Expected {
  std::wstring text;
  std::uint32_t next = 0;
};
using Notes = std::map<std::uint32_t, Expected>;  // by number

// Keeps two maps beside the real transaction: notes_ is what the running transaction should see,
// committed_ what remains when it is aborted or fails.
class Model {
public:
  explicit Model(std::uint32_t seed) : random_(seed) { storages_.recordCalls(false); }

  // A checkpoint that succeeds leaves the transaction active, so one run may write several times.
  // The loop ends with a commit, an abort or a failed write.
  void runTransaction() {
    transaction_.begin();
    notes_ = committed_;
    while (transaction_.is_active()) {
      compare();
      change();
    }
  }

private:
  std::uint32_t upTo(std::uint32_t end) { return static_cast<std::uint32_t>(random_() % end); }
  // Numbers start at 1, because last_ is raised before it is used, so 0 can stand for "no note".
  std::uint32_t anyNote() {
    return notes_.empty()
               ? 0
               : std::next(notes_.begin(), upTo(static_cast<std::uint32_t>(notes_.size())))->first;
  }

  void change() {
    const std::uint32_t note = anyNote();
    if (upTo(10) == 0) {  // others may have had the job meanwhile
      job_.database.close();
      job_.database.open("A", AS_Read_Write);
    }
    const std::uint32_t choice = upTo(16);
    // Creating is forced while there are no notes, so the branches below can rely on a valid
    // number.
    if (choice < 4 || note == 0) {
      ++last_;
      references_[last_] = createObject<NoteC>(&job_.database, last_);
      notes_[last_] = {};
    } else if (choice < 7) {
      notes_[note].text = std::wstring(1, static_cast<wchar_t>(L'a' + upTo(26)));
      references_[note]->setText(notes_[note].text.c_str());
    } else if (choice < 10) {
      notes_[note].next = anyNote();
      references_[note]->setNext(references_[notes_[note].next]);
    } else if (choice < 12) {
      d_ObjectC::deleteObject(references_[note].ptr());
      // The reference stays in references_, and notes that had this one as next keep its number.
      // compare() then expects 0 for both.
      notes_.erase(note);
    } else if (choice < 13) {
      transaction_.abort();
    } else {
      write(choice < 15);
    }
  }

  void write(bool isCheckpoint) {
    // One write in three is armed to fail. The chosen call may not occur, for instance a delete
    // when nothing was deleted, so the failure is disarmed below before it can hit a later
    // transaction.
    if (upTo(3) == 0) {
      const char* const calls[] = {"A: insert", "A: update", "A: delete", "A: prepareWrite"};
      storages_.failAt(calls[upTo(std::size(calls))]);
    }
    if (errorOf([&] { isCheckpoint ? transaction_.checkpoint() : transaction_.commit(); }) == 0) {
      // A checkpoint counts as well: an abort after it returns to this state, not to that of
      // begin().
      committed_ = notes_;
    }
    storages_.forgetFailures();
  }

  // References lead to what there is, whenever they were made.
  void compare() {
    const auto numberOf = [](const d_RefC<NoteC>& reference) {
      return reference.IsInDB() ? reference->getNumber() : 0;
    };
    for (const auto& [number, reference] : references_) {
      const auto note = notes_.find(number);
      ASSERT_EQ(numberOf(reference), note != notes_.end() ? number : 0);
      if (note != notes_.end()) {
        ASSERT_EQ(reference->getText(), note->second.text);
        ASSERT_EQ(numberOf(reference->getNext()),
                  notes_.count(note->second.next) != 0 ? note->second.next : 0);
      }
    }
  }

  std::mt19937 random_;
  // Declared before job_, which works on it and so has to be destroyed first.
  MemoryStorages storages_;
  MemoryJob job_{storages_};
  d_TransactionC transaction_;
  Notes committed_;
  Notes notes_;
  std::map<std::uint32_t, d_RefC<NoteC>> references_;  // to all notes that ever were
  std::uint32_t last_ = 0;
};

}  // namespace

TEST(TransactionModel, EveryEndLeavesWhatItSays) {
  // The seed fixes the whole sequence, so the one traced is enough to repeat a failure. ASSERT
  // leaves compare() alone, and the rest of that seed's transactions still run.
  for (std::uint32_t seed = 0; seed < 300 && !testing::Test::HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    Model model(seed);
    for (int i = 0; i < 10; ++i) {
      model.runTransaction();
    }
  }
}
