/*
 * Checks how records are read by number, searched, linked, counted and taken back inside the
 * storage library. The fixture gives each test a job of its own. A test inserts its records
 * through the job's handle and then, within onJob, calls the functions that work on the open job.
 * Numbers are handed out from 1 upwards in the order of the inserts, and the expectations name
 * records by these numbers, so inserts must not be reordered. Where a test closes the files of the
 * job in between, the next step has to work from what is on disk.
 */
#include "storage_library/records/stored_record.h"
#include "storage_library/jobs/counters.h"
#include "storage_library/records/iteration.h"
#include "storage_library/records/record_by_name.h"
#include "storage_library/records/references.h"

#include <sys/resource.h>

#include <unistd.h>

#include <array>

#include "storage_library/job_support.h"

namespace surveyjob::test {
namespace {

using storage::Job;
using storage::Status;
using storage::StoredRecord;
using enum KV7_RECTYPE;

// Helpers that need a job around them. An ASSERT that fails inside a body leaves just that body,
// and the test goes on behind on().
class RecordSupportTest : public JobTest {
protected:
  /// Runs a body on the job, which must succeed.
  template <class Body>
  void on(Body&& body) {
    ASSERT_EQ(storage::onJob(handle,
                             [&](Job& job) {
                               body(job);
                               return Status::ok;
                             }),
              KV7_OK);
  }
  // Inserts a point and returns its number. The flags decide which halves the record has,
  // identity, coordinate or both; the number of another point in "of" ties a coordinate to the
  // point it belongs to.
  std::uint32_t point(std::uint16_t flags, const char* id = "P", std::uint32_t of = 0,
                      std::uint8_t coordinateClass = 35, std::uint32_t status = 0) {
    KV7_PNTCOORD point;
    std::strcpy(point.info.PointID, id);
    point.info.InfFlg = flags;
    point.coord.APntNum = of;
    point.coord.coordinateClass = coordinateClass;
    point.coord.DatmK = 1;
    point.coord.status = status;
    return insert(handle, Point, point);
  }
  // Without a stored version the structure counts as a new record; with one it counts as a change
  // of that version.
  Status check(KV7_RECTYPE id, const auto& structure, const void* stored = nullptr) {
    Status status = Status::ok;
    // The status leaves through a variable, not as the result of the body: on() expects success,
    // and a failing result would make the job take its changes back.
    on([&](Job& job) { status = KV7_CheckReferences(job, id, &structure, stored); });
    return status;
  }

  // GoogleTest builds a new fixture for every test, so each one starts with an empty job and with
  // number 1.
  const short handle = newJob("A");
};

// Bits of InfFlg. A record with both, 0xC000, is a whole point; with one of them it holds that
// half alone.
constexpr std::uint16_t identity = 0x4000;
constexpr std::uint16_t coordinate = 0x8000;

TEST_F(RecordSupportTest, PartsGoWithTheirRecord) {
  KV7_APPLICATION application;
  char result[] = "result";
  application.result = result;
  // Counts the terminating zero, 7 bytes in all, so that the part can be compared as a string
  // after reading.
  application.resultSize = sizeof result;
  ASSERT_EQ(insert(handle, Application, application), 1U);
  // The pointer is still set, but a size of 0 means no part. Record 2 is read back with a null
  // pointer below.
  application.resultSize = 0;
  ASSERT_EQ(insert(handle, Application, application), 2U);
  on([&](Job& job) {
    StoredRecord record;
    // Without the last argument the parts stay behind: pointer and size are empty although record
    // 1 has a result.
    ASSERT_EQ(KV7_ReadByKey(job, Application, 1, record), Status::ok);
    EXPECT_EQ(record.as<KV7_APPLICATION>().result, nullptr);
    EXPECT_EQ(record.as<KV7_APPLICATION>().resultSize, 0);
    ASSERT_EQ(KV7_ReadByKey(job, Application, 1, record, true), Status::ok);
    KV7_APPLICATION read;
    // Hands the part over to the structure. The record is reused for number 2 right after, and the
    // result in "read" must outlive that; it is then up to KV7_FreeBlob to release it.
    record.giveTo(&read);
    ASSERT_EQ(KV7_ReadByKey(job, Application, 2, record, true), Status::ok);
    EXPECT_EQ(record.as<KV7_APPLICATION>().result, nullptr);
    EXPECT_EQ(read.AplNum, 1U);
    EXPECT_EQ(read.settings, nullptr);
    ASSERT_EQ(read.resultSize, sizeof result);
    EXPECT_STREQ(static_cast<char*>(read.result), result);
    // One of two parts is missing, the other one is freed; then both are missing.
    EXPECT_EQ(KV7_FreeBlob(Application, &read), Status::invalidData);
    EXPECT_EQ(read.result, nullptr);
    EXPECT_EQ(KV7_FreeBlob(Application, &read), Status::invalidData);
    // A class without parts is told apart from a record whose parts are missing.
    EXPECT_EQ(KV7_FreeBlob(CodeGroup, &read), Status::outOfRange);
  });
}

// Points share one numbering whichever halves they have: 1 is an identity, 2 a whole point, 3 a
// coordinate. Asking for PointInfo or Coordinate finds a number only if the record has that half,
// while Point accepts any of them.
TEST_F(RecordSupportTest, ReadsByKeyWhatIsOfTheClass) {
  ASSERT_EQ(point(identity), 1U);
  ASSERT_EQ(point(identity | coordinate), 2U);
  ASSERT_EQ(point(coordinate), 3U);
  ASSERT_EQ(insert(handle, InstrumentSetup, KV7_INSTRUMENT_SETUP{}), 1U);
  ASSERT_EQ(insert(handle, FeatureResult, KV7_FEATURE_RESULTS{}), 1U);
  struct Case {
    KV7_RECTYPE id;
    std::uint32_t number;
    Status status;
  };
  on([&](Job& job) {
    // The type ids accepted here end at 80. That one is known but has no records to read, like
    // Project, and gives notOffered; 81 and 0 lie outside and give outOfRange. Number 0 belongs to
    // no record.
    for (const Case& c :
         {Case{PointInfo, 1, Status::ok}, Case{Coordinate, 1, Status::notFound},
          Case{Point, 1, Status::ok}, Case{PointInfo, 3, Status::notFound},
          Case{Coordinate, 3, Status::ok}, Case{Point, 4, Status::notFound},
          Case{Point, 0, Status::notFound}, Case{InstrumentInfo, 1, Status::notFound},
          Case{InstrumentSetup, 1, Status::ok},
          Case{PointResult, 1, Status::invalidData},  // another template
          Case{FeatureResult, 1, Status::ok}, Case{Vector, 1, Status::notFound},
          Case{Ellipsoid, 1, Status::notFound}, Case{Project, 1, Status::notOffered},
          Case{KV7_RECTYPE{80}, 1, Status::notOffered},
          Case{KV7_RECTYPE{81}, 1, Status::outOfRange},
          Case{KV7_RECTYPE{0}, 1, Status::outOfRange}}) {
      StoredRecord record;
      EXPECT_EQ(KV7_ReadByKey(job, c.id, c.number, record), c.status)
          << static_cast<int>(c.id) << ' ' << c.number;
    }
    StoredRecord record;
    ASSERT_EQ(KV7_ReadByKey(job, Coordinate, 2, record), Status::ok);
    // Both halves of the point carry the record's number, also when just the coordinate was asked
    // for.
    EXPECT_EQ(record.as<storage::PointRecord>().data.info.APntNum, 2U);
    EXPECT_EQ(record.as<storage::PointRecord>().data.coord.PntNum, 2U);
  });
}

// A reference is satisfied by a record that exists, is not deleted and has the half that is
// needed. Whether 0 is allowed depends on the class.
TEST_F(RecordSupportTest, References) {
  const std::uint32_t abstract = point(identity);
  const std::uint32_t deleted = point(identity | 1);
  const std::uint32_t whole = point(identity | coordinate);
  const std::uint32_t technical = point(coordinate);
  KV7_COORD coord;
  const KV7_COORD stored;
  // A new coordinate must name its point, so 0 fails. Against a stored version that has 0 as well
  // nothing has changed, and the same structure passes.
  EXPECT_EQ(check(Coordinate, coord), Status::notFound);
  EXPECT_EQ(check(Coordinate, coord, &stored), Status::ok);
  // Here the number differs from the 0 in the stored version, so it is looked up in both calls. A
  // coordinate needs an identity: the technical point has none and counts as missing, just like
  // the deleted one and 99.
  for (const auto& [number, status] : {std::pair{abstract, Status::ok},
                                       {whole, Status::ok},
                                       {technical, Status::notFound},
                                       {deleted, Status::notFound},
                                       {99U, Status::notFound}}) {
    coord.APntNum = number;
    EXPECT_EQ(check(Coordinate, coord), status) << number;
    EXPECT_EQ(check(Coordinate, coord, &stored), status) << number;
  }
  KV7_VECTOR vector;
  EXPECT_EQ(check(Vector, vector), Status::ok);
  // The ends of a vector need the other half: the point with an identity alone fails and the one
  // with a coordinate alone passes. An end that is left at 0 was accepted above.
  vector.endPoint = abstract;
  EXPECT_EQ(check(Vector, vector), Status::notFound);
  vector.endPoint = technical;
  EXPECT_EQ(check(Vector, vector), Status::ok);

  KV7_CODE_INSTANCE code;
  ASSERT_EQ(insert(handle, CodeDescriptor, KV7_CODE_DESCRIPTOR{}), 1U);
  code.CInstDescrNum = 1;
  EXPECT_EQ(check(CodeInstance, code), Status::notFound);  // no owner
  code.CInstONum = 77;
  EXPECT_EQ(check(CodeInstance, code), Status::ok);  // an owner of no known kind
  // Kind 2 stands for a free code. From here on owner 77 is looked up and not found, until a free
  // code that exists takes its place.
  code.CInstOType = 2;
  EXPECT_EQ(check(CodeInstance, code), Status::notFound);
  code.CInstONum = insert(handle, FreeCode, KV7_FREECODE{});
  EXPECT_EQ(check(CodeInstance, code), Status::ok);

  KV7_TRANSFORM hybrid;
  hybrid.kind = 5;
  hybrid.params.hybrid3d = {};
  hybrid.params.hybrid3d.LocationTransformation = 5;
  EXPECT_EQ(check(Transformation, hybrid), Status::notFound);
  // The 5 is still in the parameters, but for this kind it is not a reference and is not looked
  // up.
  hybrid.kind = 3;
  EXPECT_EQ(check(Transformation, hybrid), Status::ok);
  EXPECT_EQ(check(ControlPointPair, KV7_TRF_CONTROL{}), Status::notFound);

  EXPECT_EQ(check(CodeGroup, KV7_CODEGROUP{}), Status::ok);
  EXPECT_EQ(check(Ellipsoid, KV7_REFELLIPS{}), Status::ok);

  KV7_SESSIONINFO session;
  std::strcpy(session.name, "morning");
  ASSERT_EQ(insert(handle, Session, session), 1U);
  KV7_PNTCOORD combined;
  // Neither point names another one in APntNum, which a Coordinate alone may not do; with Point
  // just the session decides here.
  combined.coord.session = 2;
  EXPECT_EQ(check(Point, combined), Status::notFound);
  combined.coord.session = 1;
  EXPECT_EQ(check(Point, combined), Status::ok);
}

TEST_F(RecordSupportTest, Pairs) {
  // Mind the sense of the answer: KV7_CheckUniquePair returns ok when another record with the same
  // pair was found, not when the pair is free.
  const auto isTaken = [&](KV7_RECTYPE id, const auto& structure) {
    Status status = Status::ok;
    on([&](Job& job) { status = KV7_CheckUniquePair(job, id, &structure); });
    return status == Status::ok;
  };
  KV7_ATTRIB_INSTANCE attribute{0, 7, 1, 0, nullptr};
  EXPECT_FALSE(isTaken(AttributeInstance, attribute));
  KV7_CODE_INSTANCE code{0, 1, 0, 5, 7, 0};  // its descriptor's number is among the same keys
  ASSERT_NE(insert(handle, CodeInstance, code), 0U);
  // All three attributes hang on the same code instance, so each check has to look through several
  // records with equal keys. The order 2, 1, 3 keeps the match from depending on ascending
  // descriptors.
  for (std::uint32_t descriptor : {2U, 1U, 3U}) {
    attribute.ADeNum = descriptor;
    ASSERT_NE(attribute.AInNum = insert(handle, AttributeInstance, attribute), 0U);
    EXPECT_FALSE(isTaken(AttributeInstance, attribute));  // itself
    // With number 0 the structure stands for a new record, so the stored one counts as another and
    // the pair is taken. With its own number the record does not collide with itself.
    attribute.AInNum = 0;
    EXPECT_TRUE(isTaken(AttributeInstance, attribute));
  }
  attribute.CInNum = 8;
  EXPECT_FALSE(isTaken(AttributeInstance, attribute));

  // The number in the structure is still 0, so the stored code instance counts as a different
  // record.
  EXPECT_TRUE(isTaken(CodeInstance, code));
  code.CInstOType = 2;
  EXPECT_FALSE(isTaken(CodeInstance, code));

  KV7_FEATURERELATION relation{0, 3, 4, 0, 0, 0, nullptr};
  ASSERT_NE(insert(handle, FeatureRelation, relation), 0U);
  EXPECT_TRUE(isTaken(FeatureRelation, relation));
  relation.PareNr = 5;
  EXPECT_FALSE(isTaken(FeatureRelation, relation));
  EXPECT_FALSE(isTaken(FreeCode, KV7_FREECODE{}));
}

TEST_F(RecordSupportTest, Names) {
  using enum KV7_COMPTYPE;
  // Each geoid model is named like an ellipsoid with a "+" behind it and so sorts directly after
  // it. A search for ellipsoids must pass over it: greater than "Clarke" is "Everest", not
  // "Clarke+".
  for (const char* name : {"Bessel", "Clarke", "Everest"}) {
    KV7_REFELLIPS ellipsoid;
    std::strcpy(ellipsoid.name, name);
    ASSERT_NE(insert(handle, Ellipsoid, ellipsoid), 0U);
    KV7_GEOIDMODEL model;
    std::strcpy(model.name, name);
    std::strcat(model.name, "+");
    ASSERT_NE(insert(handle, GeoidModel, model), 0U);
  }
  struct Case {
    const char* name;
    KV7_COMPTYPE comparison;
    const char* found;  // null: nothing
  };
  on([&](Job& job) {
    // Names are compared in full, so "Clark" does not equal "Clarke". The wanted name need not
    // exist for the other comparisons: "D" with LessOrEqual gives "Clarke". Beyond either end
    // nothing is found.
    for (const Case& c : {Case{"Clarke", Equal, "Clarke"}, Case{"Clarke+", Equal, nullptr},
                          Case{"Clark", Equal, nullptr}, Case{"Clarke", Greater, "Everest"},
                          Case{"Clarke", GreaterOrEqual, "Clarke"}, Case{"Clarke", Less, "Bessel"},
                          Case{"D", LessOrEqual, "Clarke"}, Case{"A", Less, nullptr},
                          Case{"F", Greater, nullptr}}) {
      KV7_REFELLIPS ellipsoid;
      std::strcpy(ellipsoid.name, c.name);
      StoredRecord record;
      EXPECT_EQ(KV7_FindByName(job, Ellipsoid, &ellipsoid, c.comparison, record),
                c.found ? Status::ok : Status::notFound)
          << c.name;
      if (c.found) {
        EXPECT_STREQ(record.as<KV7_REFELLIPS>().name, c.found);
      }
    }
    KV7_FREECODE none;
    StoredRecord record;
    EXPECT_EQ(KV7_FindByName(job, FreeCode, &none, Equal, record), Status::notOffered);
  });
}

// The id orders the descriptors, and the use picks among those with the same id. The group "Z" and
// the attribute "A" are there to be passed over: a search that runs off either end of the
// descriptors must find nothing instead of one of them.
TEST_F(RecordSupportTest, CodeDescriptorsByIdAndUse) {
  using enum KV7_COMPTYPE;
  const auto descriptor = [](const char* id, std::uint8_t use) {
    KV7_CODE_DESCRIPTOR made;
    std::strcpy(made.CDeID, id);
    made.CDeIntUse = use;
    return made;
  };
  KV7_CODEGROUP group;
  std::strcpy(group.CGrpName, "Z");
  ASSERT_NE(insert(handle, CodeGroup, group), 0U);
  KV7_ATTRIB_DESCRIPTOR attribute;
  std::strcpy(attribute.ADeName, "A");
  ASSERT_NE(insert(handle, AttributeDescriptor, attribute), 0U);
  for (const auto& [id, use] : {std::pair{"A", 1}, {"B", 1}, {"B", 2}, {"C", 3}}) {
    ASSERT_NE(insert(handle, CodeDescriptor, descriptor(id, static_cast<std::uint8_t>(use))), 0U);
  }
  struct Case {
    const char* id;
    std::uint8_t use;
    KV7_COMPTYPE comparison;
    std::string found;
  };
  on([&](Job& job) {
    // Use 0 takes the first descriptor of the id, B1. Greater goes by the id alone: from B1 it
    // leads to C3, past B2. Downwards the last one of an id comes first, so "BB" with LessOrEqual
    // gives B2.
    for (const Case& c :
         {Case{"B", 2, Equal, "B2"}, Case{"A", 2, Equal, ""}, Case{"B", 0, Equal, "B1"},
          Case{"X", 1, Equal, ""}, Case{"B", 1, Greater, "C3"}, Case{"C", 3, Greater, ""},
          Case{"BB", 1, Greater, "C3"}, Case{"B", 1, Less, "A1"}, Case{"A", 1, Less, ""},
          Case{"BB", 1, LessOrEqual, "B2"}, Case{"X", 1, LessOrEqual, "C3"},
          Case{"A", 1, LessOrEqual, "A1"}}) {
      KV7_CODE_DESCRIPTOR wanted = descriptor(c.id, c.use);
      StoredRecord record;
      const Status status = KV7_FindByName(job, CodeDescriptor, &wanted, c.comparison, record);
      const auto& found = record.as<KV7_CODE_DESCRIPTOR>();
      EXPECT_EQ(status == Status::ok ? found.CDeID + std::to_string(found.CDeIntUse) : "", c.found)
          << c.id << +c.use << static_cast<int>(c.comparison);
    }
    StoredRecord record;
    KV7_CODE_DESCRIPTOR wanted = descriptor("B", 2);
    EXPECT_EQ(KV7_FindCodeDescriptorByName(job, wanted, record), Status::ok);
    // Groups, attributes and descriptors are numbered together: Z is 1, the attribute 2, then A1,
    // B1 and B2 follow as 3, 4 and 5.
    EXPECT_EQ(record.number, 5U);
    wanted = descriptor("B", 3);
    EXPECT_EQ(KV7_FindCodeDescriptorByName(job, wanted, record), Status::notFound);
  });
}

// A match needs the exact id, the coordinate class and a coordinate that is not deleted. "P" has
// an identity without a coordinate and a coordinate of class 40, so class 35 fails for it; "PP" of
// class 35 must not be taken for it.
TEST_F(RecordSupportTest, PointsByTheirId) {
  point(identity, "P");
  point(identity | coordinate, "Q", 0, 35, 1);  // deleted
  point(coordinate, "PP", 0, 35);
  point(coordinate, "P", 0, 40);
  on([&](Job& job) {
    EXPECT_EQ(KV7_FindPointById(job, "P", 35), Status::notFound);
    EXPECT_EQ(KV7_FindPointById(job, "P", 40), Status::ok);
    EXPECT_EQ(KV7_FindPointById(job, "Q", 35), Status::notFound);
    EXPECT_EQ(KV7_FindPointById(job, "PP", 35), Status::ok);
  });
}

TEST_F(RecordSupportTest, AnIterationGoesOnWhereItStood) {
  // Numbers 1 to 6; all of them have the same time but the last.
  for (int i = 1; i <= 6; ++i) {
    ASSERT_EQ(insert(handle, FreeCode, KV7_FREECODE{0, 0, i == 6 ? 2.0 : 1.0}), unsigned(i));
  }
  on([&](Job& job) {
    IDX_FILE& file = job.file(3);
    // Rebuilds what a caller brings back between two calls: the last structure with its key, and
    // the state with record number and index.
    const auto restore = [&](std::uint32_t number, double time, std::uint16_t index) {
      KV7_FREECODE last{number, 0, time};
      KV7_ITERATORSTATE state{number, index};
      return KV7_RestoreIteration(job, FreeCode, &last, &state);
    };
    // Gives 0 when there is no further record, which is no valid number.
    const auto step = [&](int index, IDX_MOVE move) {
      return IDX_Step(file, index, move) == engine::Status::ok ? file.currentRecord : 0;
    };
    ASSERT_EQ(restore(3, 1.0, 3), Status::ok);
    EXPECT_EQ(file.currentRecord, 3U);
    EXPECT_EQ(step(3, IDX_MOVE::next), 4U);
    // Moves the position of the file away, so that the next restore has to find number 4 by itself
    // among records with equal times.
    ASSERT_EQ(restore(5, 1.0, 3), Status::ok);  // another iteration
    ASSERT_EQ(restore(4, 1.0, 3), Status::ok);
    EXPECT_EQ(step(3, IDX_MOVE::next), 5U);
    ASSERT_EQ(restore(4, 1.0, IDX_RECORDS), Status::ok);
    EXPECT_EQ(step(IDX_RECORDS, IDX_MOVE::previous), 3U);

    // The record is gone: its neighbours come next.
    for (std::uint16_t index : {std::uint16_t{3}, std::uint16_t{2}, std::uint16_t{IDX_RECORDS}}) {
      const std::uint32_t gone = index == 3 ? 3 : index == 2 ? 2 : 4;
      // KV7_DeleteCurrent works on the current record of the file, so the position has to be set
      // first.
      file.currentRecord = gone;
      ASSERT_EQ(KV7_DeleteCurrent(job, *storage::recordClass(FreeCode)), Status::ok);
      ASSERT_EQ(restore(6, 2.0, 3), Status::ok);
      // The call reports that the record is gone but still leaves the position at its gap. With 3
      // deleted, next gives 4 and previous gives 2.
      EXPECT_EQ(restore(gone, 1.0, index), Status::invalidData);
      const std::uint32_t next = step(index, IDX_MOVE::next);
      // Restored once more because the step before has moved the position off the gap.
      EXPECT_EQ(restore(gone, 1.0, index), Status::invalidData);
      const std::uint32_t previous = step(index, IDX_MOVE::previous);
      EXPECT_LT(previous, gone);
      EXPECT_GT(next, gone);
    }
    EXPECT_EQ(restore(5, 7.0, 3), Status::invalidData);  // stands under another key now
    EXPECT_EQ(restore(5, 1.0, 7), Status::notFound);     // no index of the class
    // Number 0 means that the iteration has not begun; there is no place to look for, and even the
    // unknown index 9 does not matter.
    EXPECT_EQ(restore(0, 0, 9), Status::ok);
    EXPECT_EQ(KV7_RestoreIteration(job, FreeCode, nullptr, nullptr), Status::ok);
    EXPECT_EQ(KV7_RestoreIteration(job, Session, nullptr, nullptr), Status::outOfRange);
  });
}

TEST_F(RecordSupportTest, PointIterationsFindTheirPlaceByTheIdAlone) {
  point(identity, "1");
  const std::uint32_t first = point(identity | coordinate, "2", 0, 36);
  // Same id as the first point but class 35 instead of 36, so it stands before it in the index
  // though it was inserted later.
  const std::uint32_t second = point(coordinate, "2", first, 35);
  const std::uint32_t other = point(identity, "22");
  on([&](Job& job) {
    KV7_PNTCOORD last;  // of an iteration over identities: it knows no coordinate
    std::strcpy(last.info.PointID, "2");
    KV7_ITERATORSTATE state{first, 1};
    IDX_FILE& file = job.file(1);
    ASSERT_EQ(KV7_RestoreIteration(job, PointInfo, &last, &state), Status::ok);
    EXPECT_EQ(file.currentRecord, first);
    ASSERT_EQ(IDX_Step(file, 1, IDX_MOVE::previous), engine::Status::ok);
    EXPECT_EQ(file.currentRecord, second);
    // No record of the id "2" has this number. The position is then behind all of them, and the
    // next step reaches "22".
    state.recordNumber = 99;
    EXPECT_EQ(KV7_RestoreIteration(job, PointInfo, &last, &state), Status::invalidData);
    ASSERT_EQ(IDX_Step(file, 1, IDX_MOVE::next), engine::Status::ok);
    EXPECT_EQ(file.currentRecord, other);
  });
}

TEST_F(RecordSupportTest, AFailedCallTakesEverythingBack) {
  ASSERT_EQ(insert(handle, FreeCode, KV7_FREECODE{}), 1U);
  ASSERT_EQ(insert(handle, Vector, KV7_VECTOR{}), 1U);
  std::string undone;
  // Inserts into two files within one call and then ends it as asked: with a status, or for
  // noMemory with an exception, which onJob has to turn into a result.
  const auto change = [&](Status status) {
    return storage::onJob(handle, [&](Job& job) {
      StoredRecord code(*storage::recordClass(FreeCode));
      StoredRecord vector(*storage::recordClass(Vector));
      EXPECT_EQ(code.takeFrom(std::array{KV7_FREECODE{}}.data()), Status::ok);
      EXPECT_EQ(vector.takeFrom(std::array{KV7_VECTOR{}}.data()), Status::ok);
      // One action is registered before each insert. They run in reverse order, hence "ba", and
      // are dropped without running when the call succeeds.
      job.onFailure([&] { undone += 'a'; });
      EXPECT_EQ(KV7_InsertCurrent(job, code), Status::ok);
      job.onFailure([&] { undone += 'b'; });
      EXPECT_EQ(KV7_InsertCurrent(job, vector), Status::ok);
      if (status == Status::noMemory) {
        throw std::bad_alloc();
      }
      return status;
    });
  };
  // One digit per class, free codes first: "11" means one record of each, as before the failed
  // calls.
  const auto counts = [&] {
    std::string text;
    on([&](Job& job) {
      for (KV7_RECTYPE id : {FreeCode, Vector}) {
        text += std::to_string(recordCount(job, *storage::recordClass(id)));
      }
    });
    return text;
  };
  EXPECT_EQ(change(Status::referenceViolated), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(undone, "ba");
  EXPECT_EQ(counts(), "11");
  undone.clear();
  EXPECT_EQ(change(Status::noMemory), KV7_NO_MEMORY);
  EXPECT_EQ(undone, "ba");
  EXPECT_EQ(counts(), "11");
  undone.clear();
  EXPECT_EQ(change(Status::ok), KV7_OK);
  EXPECT_EQ(undone, "");
  EXPECT_EQ(counts(), "22");
}

TEST_F(RecordSupportTest, WrongCountsAreMendedWhenTheFileOpens) {
  ASSERT_EQ(insert(handle, CodeInstance, KV7_CODE_INSTANCE{}), 1U);
  // Gets 2 although it is the first of its class, because both classes lie in file 14 and share
  // its numbering. Their counts are kept separately.
  ASSERT_EQ(insert(handle, AttributeInstance, KV7_ATTRIB_INSTANCE{}), 2U);
  on([&](Job& job) {
    std::uint8_t header[243];
    std::size_t length = 0;
    ASSERT_EQ(IDX_GetCustomHeader(job.file(14), header, sizeof header, length), engine::Status::ok);
    // Overwrites the low byte of the count of code instances, which the header keeps at a fixed
    // distance from its end. The check after writing proves that the right place was hit: 9
    // instead of 1.
    header[length - 28] = 9;
    ASSERT_EQ(job.change(14), Status::ok);
    ASSERT_EQ(IDX_SetCustomHeader(job.file(14), header, length), engine::Status::ok);
    EXPECT_EQ(recordCount(job, *storage::recordClass(CodeInstance)), 9U);
  });
  // The counts are mended on opening, so the file must be closed first; otherwise the 9 would
  // stay.
  ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  on([&](Job& job) {
    ASSERT_EQ(job.open(14), Status::ok);
    EXPECT_EQ(recordCount(job, *storage::recordClass(CodeInstance)), 1U);
    EXPECT_EQ(recordCount(job, *storage::recordClass(AttributeInstance)), 1U);
  });
}

TEST_F(RecordSupportTest, KeyReservations) {
  // The second pass finds the reservation that the first one stored. Closing the files in between
  // makes it look on disk, and the count below stays at 1 instead of growing to 2.
  for (int i = 0; i < 2; ++i) {
    on([&](Job& job) { EXPECT_EQ(KV7_LoadKeyReservation(job, Application), Status::ok); });
    ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  }
  on([&](Job& job) {
    ASSERT_EQ(job.open(storage::keyReservationFile), Status::ok);
    std::uint32_t count = 0;
    ASSERT_EQ(IDX_GetRecordCount(job.file(storage::keyReservationFile), count), engine::Status::ok);
    EXPECT_EQ(count, 1U);
  });
}

TEST_F(RecordSupportTest, GoesOnWhenTheSystemHasNoMoreHandles) {
  const auto withoutHandles = [](const auto& action) {
    rlimit before;
    EXPECT_EQ(getrlimit(RLIMIT_NOFILE, &before), 0);
    rlimit tight = before;
    // dup() returns the lowest free descriptor. If that is 8, a limit of 8 refuses the next open,
    // while the descriptors from 0 to 7 go on working. Just the soft limit is lowered, as an
    // ordinary process could not raise the hard one again.
    int lowestFree = dup(0);
    close(lowestFree);
    tight.rlim_cur = static_cast<rlim_t>(lowestFree);
    EXPECT_EQ(setrlimit(RLIMIT_NOFILE, &tight), 0);
    // The result is kept so that the old limit is back before anything else needs a descriptor.
    const auto result = action();
    EXPECT_EQ(setrlimit(RLIMIT_NOFILE, &before), 0);
    return result;
  };
  const auto insertInfo = [&] { return insert(handle, InstrumentInfo, KV7_INSTRUMENT_INFO{}); };
  // Opens three files that the insert below does not need, so that one of them can give up its
  // handle for the file of InstrumentInfo. Afterwards a free code can still be inserted.
  for (KV7_RECTYPE id : {FreeCode, Vector, Application}) {
    const auto& row = *storage::recordClass(id);
    ASSERT_EQ(storage::onJob(handle, [&](Job& job) { return job.openOrCreate(job.fileOf(row)); }),
              KV7_OK);
  }
  EXPECT_EQ(withoutHandles(insertInfo), 1U);
  EXPECT_EQ(insert(handle, FreeCode, KV7_FREECODE{}), 1U);

  // Also where only the key reservations are open.
  ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  on([&](Job& job) { EXPECT_EQ(KV7_LoadKeyReservation(job, InstrumentInfo), Status::ok); });
  // Number 2 shows that the insert continues in the file written before, although that had to be
  // opened anew under the limit.
  EXPECT_EQ(withoutHandles(insertInfo), 2U);

  // Where no file can give its handle, records are not taken for missing ones.
  ASSERT_EQ(KV7_CloseAllPrjFiles(handle), KV7_OK);
  const auto findInfo = [&] {
    KV7_INSTRUMENT_INFO info{.InfNum = 1};
    KV7_ITERATORSTATE state;
    return KV7_Find(handle, info, state, KV7_KEYTYPE::InstrumentInfoNumber, KV7_COMPTYPE::Equal, 0);
  };
  // The record exists, as the same search proves once the limit is lifted. A file that cannot be
  // opened must therefore be reported as such and not as a record that was not found.
  EXPECT_EQ(withoutHandles(findInfo), KV7_NO_MEMORY);
  EXPECT_EQ(findInfo(), KV7_OK);
}

}  // namespace
}  // namespace surveyjob::test
