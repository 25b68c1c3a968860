// A walk over the children of one parent reads them alone, and finds what any other walk finds.
#include <algorithm>
#include <map>
#include <optional>
#include <random>
#include <tuple>
#include <vector>

#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/record_iterator.h"
#include "storage_binding/storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Free codes, as far as their order goes.
struct Codes {
  using Object = FreeCodeC;
  using Structure = KV7_FREECODE;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::FreeCode;
  // The tests refer to these orders by place: 0 goes by number, 1 by time, 2 by application and
  // then time. Moving an entry breaks the check on orders[2] in ChangeNoAnswer and the rules of
  // placeOf below.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::FreeCodeNumber), orderBy<&Structure::Time>(KV7_KEYTYPE::FreeCodeTime),
      orderBy<&Structure::AplNum, &Structure::Time>(KV7_KEYTYPE::FreeCodeApplicationTime)};
  // Both tests compare records and ask for no objects, so neither direction converts anything.
  static void write(const Object&, Structure&) {}
  static std::unique_ptr<Object> read(const Structure&, const d_ObjectC::ObjectIdC&) {
    return nullptr;
  }
};
constinit const StoredClassT codes = storedClass<Codes>();

using Numbers = std::vector<std::uint32_t>;

// The iterator comes by value, so each call starts from a copy of its own and one set of records
// serves both directions. The last status must be KV7_NO_MORE_RECORDS, or an error halfway would
// pass for the end of a shorter walk.
Numbers walk(KV7RecordIteratorC records, short handle, bool isBackwards) {
  Numbers numbers;
  short status = records.read(handle, isBackwards ? KV7_SEQUENCE::Last : KV7_SEQUENCE::First);
  while (status == KV7_OK) {
    // The selection is asked about each record that is read, so the numbers are those of the
    // wanted parent even where the order mixes parents.
    if (records.selection().accepts(*records.record())) {
      numbers.push_back(records.record()->number());
    }
    status = records.read(handle, isBackwards ? KV7_SEQUENCE::Previous : KV7_SEQUENCE::Next);
  }
  EXPECT_EQ(status, KV7_NO_MORE_RECORDS);
  return numbers;
}

}  // namespace

class BordersTest : public DatabaseTest {
protected:
  BordersTest() {
    inTransaction([&] {
      std::vector<ApplicationC*> made;
      for (int i = 0; i < 5; ++i) {
        made.push_back(createObject<ApplicationC>(&job->database, L"Survey", 0, 15000));
      }
      // The checkpoint stores the applications while the transaction goes on; their numbers are
      // taken only after it.
      d_TransactionC::current()->checkpoint();
      for (const ApplicationC* application : made) {
        applications.push_back(application->getObjectId().getUniqueId());
      }
    });
  }

  const std::unique_ptr<OpenJob> job = newJob();
  // This is initialised from job, so it has to stay declared behind it.
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  std::vector<std::uint32_t> applications;
  // With a fixed seed each run draws the same records, so a failure can be repeated.
  std::mt19937 random{3};
};

TEST_F(BordersTest, ChangeNoAnswer) {
  std::vector<KV7_FREECODE> all;
  for (int i = 0; i < 200; ++i) {
    KV7_FREECODE code;
    code.AplNum = applications[random() % 4];  // the last one has none
    // The cast comes before the subtraction, as the unsigned remainder would wrap below zero.
    // Times run from -10 to 39, so negative keys are sorted too, and equal times may turn up under
    // one application.
    code.Time = static_cast<double>(random() % 50) - 10;
    // KV7_Add puts the new number into code.FCNum, so the copy for the model is taken only
    // afterwards.
    ASSERT_EQ(KV7_Add(handle, code), KV7_OK);
    all.push_back(code);
  }
  for (const std::uint32_t application : applications) {
    const auto selection = std::make_shared<SelectionC>(codes);
    selection->parent<&KV7_FREECODE::AplNum>(application);
    // With a parent chosen, the selection must offer the order that begins with AplNum first.
    // Addresses are compared, so it has to be that very entry.
    EXPECT_EQ(&selection->order(0), &codes.orders[2]);
    for (const KeyOrderT& order : codes.orders) {
      Numbers expected;
      std::vector<KV7_FREECODE> children;
      std::ranges::copy_if(all, std::back_inserter(children),
                           [&](const KV7_FREECODE& code) { return code.AplNum == application; });
      // The children stand in the order of their numbers already, and the stable sort keeps that
      // among equal times: numbers 1, 2, 3 with times 5, 3, 5 become 2, 1, 3. Within one
      // application orders 1 and 2 agree, so one sort does for both.
      if (!order.isByNumber()) {
        std::ranges::stable_sort(children, {}, &KV7_FREECODE::Time);
      }
      std::ranges::transform(children, std::back_inserter(expected), &KV7_FREECODE::FCNum);
      const KV7RecordIteratorC records(codes, selection, order);
      EXPECT_EQ(walk(records, handle, false), expected);
      // Backwards, ties are turned round as well: 2, 1, 3 must come as 3, 1, 2.
      std::ranges::reverse(expected);
      EXPECT_EQ(walk(records, handle, true), expected);
    }
  }
}

// A walk goes on, to and fro, from the place where its last record stood, whatever has come,
// changed or gone meanwhile.
TEST_F(BordersTest, HoldWhileRecordsChange) {
  using Place = std::tuple<std::uint32_t, double, std::uint32_t>;
  struct Walk {
    KV7RecordIteratorC records;
    std::size_t order;
    std::uint32_t application;  // 0: all
    // Empty before the first read and after a read that found nothing; the next read then starts
    // from an end.
    std::optional<Place> last;

    // What the order does not look at becomes 0, so comparing tuples gives the order of the walk,
    // with the number to settle ties. Code 7 of application 3 at time 5 stands at {0, 0, 7} in
    // order 0, {0, 5, 7} in order 1 and {3, 5, 7} in order 2.
    Place placeOf(const KV7_FREECODE& code) const {
      return {order == 2 ? code.AplNum : 0, order != 0 ? code.Time : 0, code.FCNum};
    }
  };
  std::map<std::uint32_t, KV7_FREECODE> all;
  std::vector<Walk> walks;
  for (int step = 0; step < 10'000; ++step) {
    // This is end() while there are no codes. The branches that use it are reached only with at
    // least ten, because the first one adds until then.
    const auto any = all.empty() ? all.end() : std::next(all.begin(), random() % all.size());
    KV7_FREECODE code;
    // 0 to 9 give the first application, 30 and 31 the fourth, so about one code in sixteen goes
    // there.
    code.AplNum = applications[random() % 32 / 10];  // the last one has few
    code.Time = static_cast<double>(random() % 12);
    const std::uint32_t choice = random() % 20;
    if (step % 10 == 9) {  // as when handles of the system run out
      ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
    }
    // The number of codes stays between 10 and 60 once it has got there. At 60, choices 0 and 1
    // fall through to the next branch and change a code instead.
    if (all.size() < 10 || (choice < 2 && all.size() < 60)) {
      ASSERT_EQ(KV7_Add(handle, code), KV7_OK);
      all[code.FCNum] = code;
    } else if (choice < 4) {
      // The number stays while application and time are drawn anew, so the record may jump past
      // walks that stand near it in orders 1 and 2.
      code.FCNum = any->first;
      ASSERT_EQ(KV7_Update(handle, code), KV7_OK);
      any->second = code;
    } else if (choice < 6) {
      ASSERT_EQ(KV7_DelByKey(handle, any->second), KV7_OK);
      all.erase(any);
    } else if (choice == 6 || walks.empty()) {
      const auto selection = std::make_shared<SelectionC>(codes);
      const std::uint32_t application = random() % 3 != 0 ? applications[random() % 4] : 0;
      if (application != 0) {
        selection->parent<&KV7_FREECODE::AplNum>(application);
      }
      const std::size_t order = random() % 3;
      // Walks are never taken away, so an old one may lie through many changes before it is read
      // again.
      walks.push_back({{codes, selection, codes.orders[order]}, order, application, {}});
    } else {
      Walk& walk = walks[random() % walks.size()];
      const bool isBackwards = random() % 2 != 0;
      std::optional<Place> expected;
      // The model's answer is the nearest place beyond the last one. With numbers 3, 7 and 9 and
      // the walk at 7, that is 9 forwards and 3 backwards, and it stays so when 7 has been
      // deleted.
      for (const auto& [number, each] : all) {
        const Place place = walk.placeOf(each);
        if ((walk.application == 0 || walk.application == each.AplNum) &&
            (!walk.last || (isBackwards ? place < *walk.last : place > *walk.last)) &&
            (!expected || (isBackwards ? place > *expected : place < *expected))) {
          expected = place;
        }
      }
      const KV7_SEQUENCE begin = isBackwards ? KV7_SEQUENCE::Last : KV7_SEQUENCE::First;
      const KV7_SEQUENCE onwards = isBackwards ? KV7_SEQUENCE::Previous : KV7_SEQUENCE::Next;
      short status = walk.records.read(handle, walk.last ? onwards : begin);
      while (status == KV7_OK && !walk.records.selection().accepts(*walk.records.record())) {
        status = walk.records.read(handle, onwards);
      }
      // When nothing was found, last stays empty and has to match an empty expected.
      walk.last.reset();
      if (status == KV7_OK) {
        walk.last = walk.placeOf(walk.records.record()->as<KV7_FREECODE>());
      }
      ASSERT_EQ(walk.last, expected) << "at step " << step << " in order " << walk.order;
    }
  }
}
