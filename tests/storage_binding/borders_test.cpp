// A walk over the children of one parent reads them alone, and finds what any other walk finds.
#include <algorithm>
#include <random>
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
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::FreeCodeNumber), orderBy<&Structure::Time>(KV7_KEYTYPE::FreeCodeTime),
      orderBy<&Structure::AplNum, &Structure::Time>(KV7_KEYTYPE::FreeCodeApplicationTime)};
  static void write(const Object&, Structure&) {}
  static std::unique_ptr<Object> read(const Structure&, const d_ObjectC::ObjectIdC&) {
    return nullptr;
  }
};
constinit const StoredClassT codes = storedClass<Codes>();

using Numbers = std::vector<std::uint32_t>;

Numbers walk(KV7RecordIteratorC records, short handle, bool isBackwards) {
  Numbers numbers;
  short status = records.read(handle, isBackwards ? KV7_SEQUENCE::Last : KV7_SEQUENCE::First);
  while (status == KV7_OK) {
    if (records.selection().accepts(*records.record())) {
      numbers.push_back(records.record()->number());
    }
    status = records.read(handle, isBackwards ? KV7_SEQUENCE::Previous : KV7_SEQUENCE::Next);
  }
  EXPECT_EQ(status, KV7_NO_MORE_RECORDS);
  return numbers;
}

}  // namespace

using BordersTest = DatabaseTest;

TEST_F(BordersTest, ChangeNoAnswer) {
  const std::unique_ptr<OpenJob> job = newJob();
  std::vector<std::uint32_t> applications;
  inTransaction([&] {
    std::vector<ApplicationC*> made;
    for (int i = 0; i < 5; ++i) {
      made.push_back(createObject<ApplicationC>(&job->database, L"Survey", 0, 15000));
    }
    d_TransactionC::current()->checkpoint();
    for (const ApplicationC* application : made) {
      applications.push_back(application->getObjectId().getUniqueId());
    }
  });

  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  std::mt19937 random(3);
  std::vector<KV7_FREECODE> all;
  for (int i = 0; i < 200; ++i) {
    KV7_FREECODE code;
    code.AplNum = applications[random() % 4];  // the last one has none
    code.Time = static_cast<double>(random() % 50) - 10;
    ASSERT_EQ(KV7_Add(handle, code), KV7_OK);
    all.push_back(code);
  }
  for (const std::uint32_t application : applications) {
    const auto selection = std::make_shared<SelectionC>(codes);
    selection->parent<&KV7_FREECODE::AplNum>(application);
    EXPECT_EQ(&selection->order(0), &codes.orders[2]);
    for (const KeyOrderT& order : codes.orders) {
      Numbers expected;
      std::vector<KV7_FREECODE> children;
      std::ranges::copy_if(all, std::back_inserter(children),
                           [&](const KV7_FREECODE& code) { return code.AplNum == application; });
      if (!order.isByNumber()) {
        std::ranges::stable_sort(children, {}, &KV7_FREECODE::Time);
      }
      std::ranges::transform(children, std::back_inserter(expected), &KV7_FREECODE::FCNum);
      const KV7RecordIteratorC records(codes, selection, order);
      EXPECT_EQ(walk(records, handle, false), expected);
      std::ranges::reverse(expected);
      EXPECT_EQ(walk(records, handle, true), expected);
    }
  }
}
