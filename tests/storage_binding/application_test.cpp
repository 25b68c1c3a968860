// Applications through the object layer, on real files.
#include "object_layer/survey/application.h"

#include <surveyjob/errors.h>

#include <algorithm>
#include <cstring>
#include <sstream>

#include "object_layer/core/extent.h"
#include "object_layer/core/variant.h"
#include "object_layer/error_of.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "storage_binding/database_fixture.h"
#include "storage_binding/storage.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Order = SortCriterionC<ApplicationC>;

// So many bytes in texts of 200.
GenericResultC* resultOf(std::size_t size) {
  // The number of texts is rounded down: 20'000 bytes make 100 texts, named "0" to "99", and 0
  // bytes an empty result. The names come on top, so the whole is larger than size.
  auto* result = new GenericResultC("Test", 100'000);
  const std::string text(200, 'x');
  for (std::size_t i = 0; i < size / text.size(); ++i) {
    result->setVariant(std::to_string(i).c_str(),
                       VariantC(VariantC::VT_ASCIIString, text.c_str(), VariantC::wholeText));
  }
  return result;
}

class ApplicationTest : public DatabaseTest {
protected:
  /// Types 15000 and so on, each created an hour later than the one before.
  void store(std::initializer_list<std::uint32_t> types) {
    inTransaction([&] {
      for (const std::uint32_t type : types) {
        auto* application =
            createObject<ApplicationC>(&job->database, L"Survey", type % 4, 15000 + type);
        // stored counts on over several calls, so later objects stay later. Times are in days: the
        // first is created at 60000 + 1/24, the next an hour after it.
        application->setCreationTime(60000 + ++stored / 24.0);
      }
    });
  }
  /// Of the applications that a query selects, without the 15000.
  std::string typesOf(const FilterC<ApplicationC>* filter, const Order& order = Order()) {
    // Walks in a transaction of its own, so it must be called outside of one. Each type gets a
    // space before it: 15003 and then 15001 become " 3 1", and an empty selection gives "".
    std::string types;
    d_TransactionC transaction;
    transaction.begin();
    d_IteratorC<ApplicationC> iterator;
    d_ExtentC<ApplicationC>(&job->database).select(filter, &order, iterator);
    for (d_RefC<ApplicationC> each; iterator.next(each);) {
      types += ' ' + std::to_string(each->getApplType() - 15000);
    }
    transaction.commit();
    return types;
  }

  std::unique_ptr<OpenJob> job = newJob();
  std::uint32_t stored = 0;
};

TEST_F(ApplicationTest, IsTheSameTomorrow) {
  // As long as an id may be: 32 characters, which take 96 bytes in the file. A longer one is an
  // error in the test of damaged records below.
  const std::wstring id(32, L'\x20AC');  // three bytes each
  std::uint32_t number = 0;
  inTransaction([&] {
    auto* application = createObject<ApplicationC>(&job->database, id.c_str(), 2, 40000);
    application->setVersion(7);
    application->modifyApplInfoFlag(5, 0);
    application->modifyLinkedObjectStatus(0x42, 0);
    application->setCreationTime(60000.25);
    application->setModificationTime(60001.5);
    application->getGenericSettings("Settings")
        ->setVariant("limit", VariantC(VariantC::VT_Double, 0.5, 1));
    application->getGenericResult("Result")->setVariant("count", VariantC(VariantC::VT_Long, 3, 0));
    // Writes the new object without ending the transaction, so that the number read next is that
    // of a stored one.
    d_TransactionC::current()->checkpoint();
    number = application->getObjectId().getUniqueId();
  });
  // Closes the job before it is opened again, so that what is compared below comes from the files
  // and not from objects still in memory.
  job.reset();

  job = std::make_unique<OpenJob>(directory, "JOB");
  d_TransactionC transaction;
  transaction.begin();
  const d_ExtentC<ApplicationC> extent(&job->database);
  EXPECT_EQ(extent.cardinality(), 1u);
  const ApplicationC& application = *extent.create_ref_for_unique_id(number).ptr();
  EXPECT_EQ(application.getApplId(), id);
  EXPECT_EQ(application.getApplDomainKind(), 2u);
  EXPECT_EQ(application.getApplType(), 40000u);
  EXPECT_EQ(application.getVersion(), 7u);
  EXPECT_EQ(application.getApplInfoFlag(), 5u);
  EXPECT_EQ(application.getLinkedObjectStatus(), 0x42u);
  // The times and the 0.5 are exact in binary, so they can be compared without a tolerance.
  EXPECT_EQ(application.getCreationTime(), 60000.25);
  EXPECT_EQ(application.getModificationTime(), 60001.5);
  EXPECT_TRUE(application.getInstrumentInfo().is_null());
  VariantC value;
  ASSERT_TRUE(application.peekGenericSettings());
  EXPECT_TRUE(application.peekGenericSettings()->getVariant("limit", value));
  EXPECT_EQ(value.getDoubleVal(), 0.5);
  ASSERT_TRUE(application.peekGenericResult());
  EXPECT_STREQ(application.peekGenericResult()->getResultType(), "Result");
}

TEST_F(ApplicationTest, IsWalkedInEveryOrderAndFiltered) {
  // Created in this order, which differs from the order of the types, so that a walk by time and
  // one by type cannot be mistaken for each other.
  store({3, 1, 2, 1});
  EXPECT_EQ(typesOf(nullptr), " 3 1 2 1");
  EXPECT_EQ(typesOf(nullptr, Order(SO_Descending)), " 1 2 1 3");
  EXPECT_EQ(typesOf(nullptr, Order(SO_Ascending, 1)), " 1 1 2 3");
  EXPECT_EQ(typesOf(nullptr, Order(SO_Descending, 2)), " 1 2 1 3");
  // The second argument turns the filter round: false keeps the type 15001, true everything else.
  const ApplTypeFilterC ones(15001, false);
  EXPECT_EQ(typesOf(&ones), " 1 1");
  const ApplTypeFilterC others(15001, true);
  EXPECT_EQ(typesOf(&others), " 3 2");
  // The bits stand for domain kinds. 0xA has bits 1 and 3, so of the kinds 3, 1, 2 and 1 only the
  // 2 is left out.
  const ApplDomainFilterC domains(0xA, false);
  EXPECT_EQ(typesOf(&domains), " 3 1 1");
  // 0xF names all four kinds that store() can give, so turned round it leaves nothing.
  const ApplDomainFilterC none(0xF, true);
  EXPECT_EQ(typesOf(&none), "");
}

// They name each other in a circle: the application its set-up, that its station, and that one the
// application.
TEST_F(ApplicationTest, GoesWithItsSetup) {
  inTransaction([&] {
    auto* application = createObject<ApplicationC>(&job->database, L"Survey", 1, 15000);
    auto* instrument = createObject<InstrumentInfoC>(&job->database);
    auto* point = createObject<AbstractPointC>(&job->database, L"S");
    auto* station = createObject<TechnicalPointC>(&job->database);
    station->setAbstractPoint(d_RefC<AbstractPointC>(point));
    station->setCreatorApplication(d_RefC<ApplicationC>(application));
    auto* setup = createObject<ZNTInstrumentSetupC>(&job->database);
    setup->setStationTechPoint(d_RefC<TechnicalPointC>(station));
    setup->setInstrumentInfo(d_RefC<InstrumentInfoC>(instrument));
    application->setInstrumentSetup(d_RefC<ZNTInstrumentSetupC>(setup));
  });
  const d_ExtentC<ApplicationC> extent(&job->database);
  inTransaction([&] {
    d_RefC<ApplicationC> application = extent.select_element(nullptr);
    // Fetched before the application is deleted, and the station before the set-up, since each is
    // reached through the object that goes next.
    d_RefC<ZNTInstrumentSetupC> setup = application->getInstrumentSetup();
    EXPECT_FALSE(setup.is_null());
    application.delete_object();
    d_RefC<TechnicalPointC>(setup->getStationTechPoint()).delete_object();
    setup.delete_object();
  });
  // Looks again in a new transaction, after the deletions have been committed.
  inTransaction([&] {
    EXPECT_TRUE(extent.is_empty());
    EXPECT_TRUE(d_ExtentC<ZNTInstrumentSetupC>(&job->database).is_empty());
  });
}

// A result that a record has no room for is refused, not cut.
TEST_F(ApplicationTest, KeepsItsResultsWhole) {
  // Gives the error code of the whole transaction, with 0 for success. The first argument is the
  // size of the settings, the second that of the result.
  const auto storeResult = [&](std::size_t settings, std::size_t result) {
    return errorOf([&] {
      inTransaction([&] {
        auto* application = createObject<ApplicationC>(&job->database, L"Survey", 1, 15000);
        application->setGenericSettings(resultOf(settings));
        application->setGenericResult(resultOf(result));
      });
    });
  };
  EXPECT_EQ(storeResult(8'000, 20'000), 0u);
  // The same result was accepted beside smaller settings, so it is the larger settings that make
  // the difference.
  EXPECT_EQ(storeResult(20'000, 20'000), ERR_Result_Full);
  // The texts alone make 65'000 and 70'000 bytes, one on each side of 65'536. Both have to be
  // refused, not just one of them.
  EXPECT_EQ(storeResult(0, 65'000), ERR_Result_Full);
  EXPECT_EQ(storeResult(0, 70'000), ERR_Result_Full);
  inTransaction([&] {
    const d_ExtentC<ApplicationC> extent(&job->database);
    // Only the first of the four is there: a refused transaction has left no application behind.
    EXPECT_EQ(extent.cardinality(), 1u);
    const d_RefC<ApplicationC> application = extent.select_element(nullptr);
    GenericResultC& large = *application->peekGenericResult();
    // 20'000 bytes in texts of 200, so not one pair was dropped.
    EXPECT_EQ(large.getPairs().size(), 100u);
    // A result that has been read back can still be changed, here by a small number in place of a
    // long text.
    EXPECT_NO_THROW(large.setVariant("0", VariantC(VariantC::VT_Long, 1, 0)));
  });
}

// Who works with storage.h, too, keeps the filter that he has set there.
TEST_F(ApplicationTest, AFilterOfTheStorageLibraryIsNotForObjects) {
  inTransaction([&] {
    createObject<ApplicationC>(&job->database, L"Survey", 1, 15000);
    createObject<ApplicationC>(&job->database, L"Survey", 1, 15001);
  });
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  KV7_APPLFILTER filter;
  filter.typeMode = 1;
  filter.typeCount = 1;
  filter.types[0] = 15001;
  // Set on the same handle through which the objects are read. From now on this library shows only
  // the type 15001 there.
  ASSERT_EQ(KV7_SetFilter(handle, filter), KV7_OK);
  inTransaction([&] {
    const d_ExtentC<ApplicationC> extent(&job->database);
    d_IteratorC<ApplicationC> all;
    extent.setup_iterator(nullptr, all);
    int count = 0;
    for (d_RefC<ApplicationC> each; all.next(each); ++count) {
    }
    EXPECT_EQ(count, 2);
    // Asks for just the type that the filter above hides. If both filters were applied, the count
    // would be 0.
    const ApplTypeFilterC other(15000, false);
    EXPECT_EQ(extent.count(&other), 1u);
    // The first application, of type 15000, is found by its number as well, although the filter
    // hides it.
    EXPECT_EQ(extent.create_ref_for_unique_id(1)->getApplType(), 15000u);
  });
  KV7_APPLICATION record;
  KV7_ITERATORSTATE state;
  // The walks, the count and the access by number are over, and the filter still holds: the first
  // record is the one of type 15001, not the one stored before it.
  ASSERT_EQ(KV7_Read(handle, record, state, KV7_SEQUENCE::First, 0), KV7_OK);
  EXPECT_EQ(record.Type, 15001u);
}

// Also those that a walk has just met.
TEST_F(ApplicationTest, ObjectsAreAsTheStorageLibraryHasThem) {
  store({0, 1});
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  inTransaction([&] {
    d_IteratorC<ApplicationC> all;
    // The iterator already stands on the first application when the record is changed underneath
    // it.
    d_ExtentC<ApplicationC>(&job->database).setup_iterator(nullptr, all);
    KV7_APPLICATION record;
    KV7_ITERATORSTATE state;
    ASSERT_EQ(KV7_Read(handle, record, state, KV7_SEQUENCE::First, 0), KV7_OK);
    record.version = 7;
    ASSERT_EQ(KV7_Update(handle, record), KV7_OK);
    // The object is asked for only now and must show the version that went past the object layer.
    EXPECT_EQ(all.get_element()->getVersion(), 7u);
    all.advance();
    // Takes the number from the reference, so that the storage library can delete the very record
    // on which the iterator stands.
    record.AplNum = all.get_element().getObjectId().getUniqueId();
    ASSERT_EQ(KV7_DelByKey(handle, record), KV7_OK);
    // The reference itself can still be had; the error comes when the object behind it is wanted.
    EXPECT_EQ(errorOf([&] { all.get_element().ptr(); }), ERR_Object_Not_Found);
  });
}

// What another program has left there.
TEST_F(ApplicationTest, DamageIsAnErrorOfTheOneRecord) {
  const short handle = KV7StorageC::of(job->database.getRegistryHandle()).getDbHandle();
  // Three bytes with the closing zero, and sizeof below counts all three.
  char cut[] = "\x01\xFF";
  // Each record with the error that reading it must give, 0 for none. The byte 0xFF occurs in no
  // UTF-8 text, and the third id has 33 characters, one more than the longest one allowed. Whole
  // records stand at both ends to show that the damaged ones between them do no harm to others.
  const struct {
    const char* id;
    char* settings;
    std::uint32_t error;
  } records[] = {{"whole", nullptr, 0},
                 {"\xFF", nullptr, 30009},
                 {"more than thirty-two characters  ", nullptr, 20027},
                 {"cut", cut, 30007},
                 {"whole too", nullptr, 0}};
  for (const auto& each : records) {
    KV7_APPLICATION record;
    std::strcpy(record.ApplID, each.id);
    record.settings = each.settings;
    record.settingsSize = each.settings ? sizeof cut : 0;
    ASSERT_EQ(KV7_Add(handle, record), KV7_OK);
  }
  inTransaction([&] {
    d_IteratorC<ApplicationC> iterator;
    d_ExtentC<ApplicationC>(&job->database).setup_iterator(nullptr, iterator);
    for (const auto& each : records) {
      // The error belongs to the element and not to the walk: advance() goes on to the next record
      // after it. The walk has to meet the records in the order in which they were added, as they
      // are compared one by one.
      EXPECT_EQ(errorOf([&] { (void)iterator.get_element().ptr(); }), each.error) << each.id;
      iterator.advance();
    }
    EXPECT_FALSE(iterator.not_done());
  });
  std::ostringstream dump;
  KV7StorageC::of(job->database.getRegistryHandle()).getClassMapper(3)->printDBG(dump);
  // The 5 stands for the records, so the damaged ones have a line in the dump as well.
  EXPECT_EQ(std::ranges::count(dump.str(), '\n'), 3 + 1 + 5 + 1);
}

}  // namespace
