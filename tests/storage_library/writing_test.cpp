// What an add, a change or a delete refuses, with which status, and what it leaves alone.
#include <ctime>
#include <filesystem>
#include <functional>
#include <limits>

#include "storage_library/jobs/library.h"
#include "storage_library/record_support.h"
#include "storage_library/records/coordinate_systems.h"
#include "storage_library/records/references.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using enum KV7_RECTYPE;

// This is the short cut of a code that has none. Many codes may carry it at once, so the check for
// equal short cuts must pass over it.
constexpr std::uint32_t noShortCut = 0x7FFFFFFF;

// The builders below only fill a structure in memory. Nothing is stored until a test hands the
// result to an add, so a test can still alter single fields to provoke one certain refusal.
class Writing : public RecordTest {
protected:
  /// Changes a record behind the checks of the exported functions.
  template <class Record>
  void change(KV7_RECTYPE id, std::uint32_t number,
              const std::function<void(Record&)>& action) const {
    // Reading makes the record current, and the rewrite then replaces the current record. The
    // action therefore runs between the two and must not move to another record. If the read
    // fails, the action is skipped and its status fails the expectation.
    EXPECT_EQ(storage::onJob(job,
                             [&](storage::Job& open) {
                               storage::StoredRecord record;
                               storage::Status status =
                                   KV7_ReadByKey(open, id, number, record, true);
                               if (status == storage::Status::ok) {
                                 action(record.as<Record>());
                                 status = KV7_RewriteCurrent(open, record);
                               }
                               return status;
                             }),
              KV7_OK);
  }

  // Without a second argument the code gets no short cut, so two such codes can differ in their
  // names alone.
  KV7_CODE_DESCRIPTOR code(const std::string& id, std::uint32_t shortCut = noShortCut) const {
    KV7_CODE_DESCRIPTOR descriptor;
    setText(descriptor.CDeID, id);
    descriptor.CDeSCut = shortCut;
    return descriptor;
  }
  KV7_ATTRIB_DESCRIPTOR attribute(const std::string& name, std::uint32_t ofCode) const {
    KV7_ATTRIB_DESCRIPTOR descriptor;
    setText(descriptor.ADeName, name);
    descriptor.CDeNum = ofCode;
    return descriptor;
  }
  KV7_REFELLIPS ellipsoid(const std::string& name, double time) const {
    KV7_REFELLIPS record;
    setText(record.name, name);
    record.modificationTime = time;
    return record;
  }
};

TEST_F(Writing, TheOrderOfTheChecksDecides) {
  // No job has the handle 99. A code group and an ellipsoid are refused for their missing name
  // before anybody looks at the handle. An application is refused for the handle first, and for
  // its name only once the job is found.
  KV7_CODEGROUP nameless;
  EXPECT_EQ(KV7_Add(99, nameless), KV7_INVALID_DATA);
  KV7_REFELLIPS namelessEllipsoid;
  EXPECT_EQ(KV7_Update(99, namelessEllipsoid), KV7_INVALID_DATA);
  KV7_APPLICATION namelessApplication;
  EXPECT_EQ(KV7_Add(99, namelessApplication), KV7_NO_DATABASE);
  EXPECT_EQ(KV7_Add(job, namelessApplication), KV7_INVALID_DATA);

  // A code that does not exist goes before a number that does, and a missing record before both.
  KV7_ATTRIB_DESCRIPTOR width = attribute("width", add(code("A")));
  // The descriptor now carries a number that is taken and names code 1000, which does not exist.
  // Both are reasons to refuse it, and the status tells which check came first.
  width.ADeNum = add(width);
  width.CDeNum = 1000;
  EXPECT_EQ(KV7_Add(job, width), KV7_REFERENCE_VIOLATED);
  KV7_VECTOR vector;
  setText(vector.VectorID, "V");
  // A vector is checked the other way round: its taken number is reported although base point 1000
  // does not exist either. An update has no use for that check, so there the missing point shows.
  vector.VecNum = add(vector);
  vector.basePoint = 1000;
  EXPECT_EQ(KV7_Add(job, vector), KV7_DUPLICATE_KEY);
  EXPECT_EQ(KV7_Update(job, vector), KV7_REFERENCE_VIOLATED);
  vector.VecNum = 1000;
  EXPECT_EQ(KV7_Update(job, vector), KV7_NOT_FOUND);
  // Neither free code 1000 nor application 1000 exists. Here the reference is reported and not the
  // missing record, unlike with the vector above.
  KV7_FREECODE freeCode{1000, 1000, 1};
  EXPECT_EQ(KV7_Update(job, freeCode), KV7_REFERENCE_VIOLATED);
}

TEST_F(Writing, NumbersAreReservedAndTaken) {
  // Codes and code groups share one file and thus one row of numbers. Reserving for one class
  // moves the next number of the other, so if the code gets 1, the group gets 2.
  KV7_CODE_DESCRIPTOR first = code("A");
  KV7_CODEGROUP second;
  setText(second.CGrpName, "group");
  ASSERT_EQ(KV7_GetPrimaryKey(job, first), KV7_OK);
  ASSERT_EQ(KV7_GetPrimaryKey(job, second), KV7_OK);
  EXPECT_EQ(second.CGrpNum, first.CDeNum + 1);
  const std::uint32_t number = first.CDeNum;
  // An add that brings a reserved number must keep it, as the caller may already have used it
  // elsewhere.
  EXPECT_EQ(KV7_Add(job, first), KV7_OK);
  EXPECT_EQ(first.CDeNum, number);
  second.CGrpNum = number;  // of another class in the same file
  EXPECT_EQ(KV7_Add(job, second), KV7_DUPLICATE_KEY);
  // The count shows that the refused group left no record behind.
  EXPECT_EQ(count(CodeGroup), 0U);

  KV7_VECTOR vector;
  ASSERT_EQ(KV7_GetPrimaryKey(job, vector), KV7_OK);
  EXPECT_EQ(vector.VecNum, 1U);
  // Moves the counter of the file close to its end, which spares the test from reserving some two
  // thousand million numbers.
  const auto setNext = [&](std::uint32_t next) {
    return storage::onJob(job, [&](storage::Job& open) {
      return IDX_SetNextSerial(open.file(9), next) == engine::Status::ok
                 ? storage::Status::ok
                 : storage::Status::invalidData;
    });
  };
  // Just one number is left to hand out from here. The refusal is asked for twice, because a
  // counter that ran on after the first refusal could start again with numbers that are in use.
  ASSERT_EQ(setNext(0x7FFFFFFD), KV7_OK);
  EXPECT_EQ(KV7_GetPrimaryKey(job, vector), KV7_OK);
  EXPECT_EQ(KV7_GetPrimaryKey(job, vector), KV7_NO_MORE_KEYS);
  EXPECT_EQ(KV7_GetPrimaryKey(job, vector), KV7_NO_MORE_KEYS);

  // A coordinate joins a point that has none.
  KV7_PNTCOORD point;
  setText(point.info.PointID, "P");
  point.info.InfFlg = 0x4000;
  KV7_COORD coordinate;
  // The point is stored without a coordinate of its own, so its number is still free for the first
  // coordinate that joins it.
  coordinate.APntNum = insert(job, Point, point);
  ASSERT_EQ(KV7_GetPrimaryKey(job, coordinate), KV7_OK);
  EXPECT_EQ(coordinate.PntNum, coordinate.APntNum);
  KV7_ZNT_MEASUREMENT measurement;
  measurement.ReTPN = coordinate.APntNum;  // that of a coordinate which was deleted
  ASSERT_NE(insert(job, ZntMeasurement, measurement), 0U);
  // The point still has no coordinate, but the measurement names a target with that number.
  // Handing it out again would tie the old measurement to the new coordinate, so a fresh and
  // greater number comes instead.
  ASSERT_EQ(KV7_GetPrimaryKey(job, coordinate), KV7_OK);
  EXPECT_GT(coordinate.PntNum, coordinate.APntNum);
  // This point comes with a coordinate that has taken the common number, so a second one needs a
  // number of its own.
  coordinate.APntNum = addPoint("Q");
  ASSERT_EQ(KV7_GetPrimaryKey(job, coordinate), KV7_OK);
  EXPECT_GT(coordinate.PntNum, coordinate.APntNum);
}

TEST_F(Writing, Sessions) {
  // The 7 that the caller brings is ignored: a session gets its number from the add, and the first
  // one gets 1.
  KV7_SESSIONINFO session{7, 0, 0, "first"};
  ASSERT_EQ(KV7_Add(job, session), KV7_OK);
  EXPECT_EQ(session.number, 1);
  KV7_SESSIONINFO other{0, 0, 0, "first"};
  EXPECT_EQ(KV7_Add(job, other), KV7_DUPLICATE_KEY);
  setText(other.name, "second");
  ASSERT_EQ(KV7_Add(job, other), KV7_OK);
  setText(other.name, "first");
  // The check for a taken name must hold for a change as well as for an add, or a rename could
  // bring in the duplicate that the add has refused.
  EXPECT_EQ(DBM_Update(job, other), KV7_DUPLICATE_KEY);

  // The count of points is no field of the exported structure, so it is set behind the checks.
  // While it is not 0, the session can be changed but not deleted.
  change<storage::SessionRecord>(Session, 1,
                                 [](storage::SessionRecord& record) { record.pointCount = 1; });
  setText(session.text2, "changed");
  EXPECT_EQ(DBM_Update(job, session), KV7_OK);
  EXPECT_EQ(KV7_DelByKey(job, session), KV7_REFERENCE_VIOLATED);
  change<storage::SessionRecord>(Session, 1, [](storage::SessionRecord& record) {
    EXPECT_EQ(record.pointCount, 1U);  // an update leaves it
    record.pointCount = 0;
  });
  // Only the number is given, and that is enough to find the session. The delete fills in the
  // structure with what the record held, as the text shows.
  KV7_SESSIONINFO byNumber{1};
  EXPECT_EQ(KV7_DelByKey(job, byNumber), KV7_OK);
  EXPECT_STREQ(byNumber.text2, "changed");
  setText(session.name, "third");
  ASSERT_EQ(KV7_Add(job, session), KV7_OK);
  EXPECT_EQ(session.number, 3);  // a satellite point may still name the deleted one
  byNumber.number = 1000;
  EXPECT_EQ(DBM_Update(job, byNumber), KV7_NOT_FOUND);
}

TEST_F(Writing, WhatMustBeUniqueInACodeList) {
  const std::uint32_t first = add(code("A"));
  // The name alone does not decide. The same name is refused while CDeIntUse is equal, and
  // accepted once it is 2.
  KV7_CODE_DESCRIPTOR second = code("A");
  EXPECT_EQ(KV7_Add(job, second), KV7_DUPLICATE_KEY);
  second.CDeIntUse = 2;
  ASSERT_EQ(KV7_Add(job, second), KV7_OK);

  // Index 2 holds the codes of attributes, too: they must not hide a short cut.
  add(attribute("width", first));
  // A short cut holds the number of another code. Each number may serve as a short cut once, so B
  // takes it and C is refused until it carries the value for none.
  KV7_CODE_DESCRIPTOR shortCut = code("B", first);
  ASSERT_EQ(KV7_Add(job, shortCut), KV7_OK);
  KV7_CODE_DESCRIPTOR sameShortCut = code("C", first);
  EXPECT_EQ(KV7_Add(job, sameShortCut), KV7_DUPLICATE_KEY);
  sameShortCut.CDeSCut = noShortCut;
  ASSERT_EQ(KV7_Add(job, sameShortCut), KV7_OK);
  // An update that brings in a taken short cut is refused like an add.
  sameShortCut.CDeSCut = first;
  EXPECT_EQ(KV7_Update(job, sameShortCut), KV7_DUPLICATE_KEY);
  // One that is stored already does not block other changes.
  change<KV7_CODE_DESCRIPTOR>(CodeDescriptor, sameShortCut.CDeNum,
                              [&](KV7_CODE_DESCRIPTOR& stored) { stored.CDeSCut = first; });
  // The short cut in the structure equals the stored one, so this update does not introduce the
  // duplicate and has to pass. Otherwise such a record could never get a new text.
  setText(sameShortCut.CDeDescr, "text");
  EXPECT_EQ(KV7_Update(job, sameShortCut), KV7_OK);

  KV7_ATTRIB_DESCRIPTOR height = attribute("height", first);
  ASSERT_EQ(KV7_Add(job, height), KV7_OK);
  // The names of attributes are unique within one code only. The first code has a width already,
  // and the second may have its own.
  add(attribute("width", second.CDeNum));
  setText(height.ADeName, "width");
  EXPECT_EQ(KV7_Update(job, height), KV7_DUPLICATE_KEY);
  // The height, now named width, moves to code B, which has no attribute yet. Name and code are
  // judged together, as they will be after the change.
  height.CDeNum = shortCut.CDeNum;
  EXPECT_EQ(KV7_Update(job, height), KV7_OK);
  height.CDeNum = first;  // which has a width
  EXPECT_EQ(KV7_Update(job, height), KV7_DUPLICATE_KEY);

  KV7_CODEGROUP group;
  setText(group.CGrpName, "roads");
  ASSERT_EQ(KV7_Add(job, group), KV7_OK);
  // The update finds the name of the group in the index, but at the record itself. That must not
  // count as a duplicate.
  EXPECT_EQ(KV7_Update(job, group), KV7_OK);
  KV7_CODEGROUP other;
  setText(other.CGrpName, "rails");
  ASSERT_EQ(KV7_Add(job, other), KV7_OK);
  setText(other.CGrpName, "roads");
  EXPECT_EQ(KV7_Update(job, other), KV7_DUPLICATE_KEY);
}

TEST_F(Writing, WhatMustBeUniqueAmongCoordinateSystems) {
  const KV7_REFELLIPS one = ellipsoid("Bessel", 1);
  const KV7_REFELLIPS later = ellipsoid("Bessel", 2);
  // Handle 0 stands for the shared coordinate systems. There the name alone must be unique, so a
  // second Bessel is refused although its time is 2 and not 1.
  add(one, 0);
  KV7_REFELLIPS refused = later;
  EXPECT_EQ(KV7_Add(0, refused), KV7_DUPLICATE_KEY);

  // In a job, name and time are unique together. Times 1, 3 and 2 live side by side under one
  // name, and only the second record with time 1 is refused.
  add(one);
  add(ellipsoid("Bessel", 3));
  KV7_REFELLIPS second = later;
  ASSERT_EQ(KV7_Add(job, second), KV7_OK);
  refused = one;
  EXPECT_EQ(KV7_Add(job, refused), KV7_DUPLICATE_KEY);
  // The update would give the record the time of another one with the same name, which is refused
  // just as in an add.
  second.modificationTime = 3;
  EXPECT_EQ(KV7_Update(job, second), KV7_DUPLICATE_KEY);
  // A NaN is not equal even to itself. The second update meets the NaN that the first has stored,
  // and must neither take the record for its own duplicate nor fail to find it.
  second.modificationTime = std::numeric_limits<double>::quiet_NaN();
  EXPECT_EQ(KV7_Update(job, second), KV7_OK);
  EXPECT_EQ(KV7_Update(job, second), KV7_OK);

  KV7_TRFSET set{0, "set"};
  // The job refuses a second set although it has another name. The shared file takes both names
  // one after the other.
  add(set);
  setText(set.name, "other");
  EXPECT_EQ(KV7_Add(job, set), KV7_DUPLICATE_KEY);
  add(set, 0);
  setText(set.name, "set");
  add(set, 0);
}

TEST_F(Writing, ParametersThatCannotBeStoredAreNotLost) {
  // A shift of 5 marks the stored parameters. If a refused change had written anything, the mark
  // would be gone.
  KV7_TRANSFORM transformation{0, 0, 1, 0, "shift"};
  transformation.params.helmert3d.ShiftdX = 5;
  ASSERT_EQ(KV7_Add(job, transformation), KV7_OK);
  KV7_TRANSFORM wrong = transformation;
  // There is no way to store parameters of kind 7. The update and the add must say so before they
  // write, or the record would lose the parameters it had.
  wrong.kind = 7;
  EXPECT_EQ(KV7_Update(job, wrong), KV7_OUT_OF_RANGE);
  wrong.key = 0;
  setText(wrong.name, "other");
  EXPECT_EQ(KV7_Add(job, wrong), KV7_OUT_OF_RANGE);
  EXPECT_EQ(count(Transformation), 1U);
  // The record is read again by its number, so that the comparison is with what is stored and not
  // with the structure in memory.
  KV7_TRANSFORM stored{transformation.key};
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, stored, state, KV7_KEYTYPE::TransformationNumber, KV7_COMPTYPE::Equal, 0),
            KV7_OK);
  EXPECT_EQ(stored.params.helmert3d.ShiftdX, 5);
  // With kind 0 the same structure is accepted, which shows that only the kind stood in its way.
  wrong.kind = 0;
  EXPECT_EQ(KV7_Add(job, wrong), KV7_OK);
}

TEST_F(Writing, PartsThatAStructureDoesNotCarryStay) {
  char bytes[] = "from elsewhere";
  char settings[] = "settings";
  KV7_APPLICATION application;
  setText(application.ApplID, "A");
  // The size includes the closing zero, so 9 bytes are stored for the eight letters.
  application.settingsSize = sizeof settings;
  application.settings = settings;
  ASSERT_EQ(KV7_Add(job, application), KV7_OK);
  using Stored = storage::WithPart<KV7_APPLICATION>;
  // The exported structure has no field for this spare part, so the test puts it into the record
  // directly. Its 15 bytes stand for data that a caller of the update cannot know about.
  change<Stored>(Application, application.AplNum, [&](Stored& record) {
    record.spare = {sizeof bytes, std::malloc(sizeof bytes)};
    std::memcpy(record.spare.data, bytes, sizeof bytes);
  });
  // A size of 0 means that the pointer must not be followed. Address 1 would bring the test down
  // if anything read from it.
  application.settingsSize = 0;  // whatever the pointer holds
  application.settings = reinterpret_cast<void*>(1);
  ASSERT_EQ(KV7_Update(job, application), KV7_OK);
  change<Stored>(Application, application.AplNum, [&](Stored& record) {
    // The update emptied the settings, which the structure does carry, and kept the spare part,
    // which it does not. Building the record from the structure alone would drop the spare part
    // without a word.
    ASSERT_EQ(record.spare.size, sizeof bytes);
    EXPECT_STREQ(static_cast<char*>(record.spare.data), bytes);
    EXPECT_EQ(record.data.settingsSize, 0);
  });
}

TEST_F(Writing, ACountIsPartOfItsRecord) {
  const std::uint32_t number = add(KV7_FREECODE{0, 0, 1});
  // Adding the free code has set the time of the last change, which would still be 0 otherwise.
  double changed = 0;
  ASSERT_EQ(KV7_GetPrjUpdate(job, &changed), KV7_OK);
  EXPECT_GT(changed, 0);
  // Replaces the header of file 3, in which the count is kept. The file is announced as changed
  // first, and that status is returned if the header itself could be set.
  const auto setHeader = [&](const std::vector<std::uint8_t>& bytes) {
    EXPECT_EQ(storage::onJob(job,
                             [&](storage::Job& open) {
                               const storage::Status status = open.change(3);
                               return IDX_SetCustomHeader(open.file(3), bytes.data(),
                                                          bytes.size()) == engine::Status::ok
                                          ? status
                                          : storage::Status::invalidData;
                             }),
              KV7_OK);
  };
  // With an empty header there is no count to raise or lower. Add and delete must then fail as a
  // whole, as a record without its count would make the two disagree for good.
  setHeader({});
  KV7_FREECODE code{0, 0, 2};
  EXPECT_EQ(KV7_Add(job, code), KV7_INVALID_DATA);
  code.FCNum = number;
  EXPECT_EQ(KV7_DelByKey(job, code), KV7_INVALID_DATA);
  EXPECT_EQ(count(FreeCode), 0U);  // it cannot be read
  // The count says nothing now, so the records are walked instead. Exactly the first code is
  // there: the refused add left none behind, and the refused delete took none away.
  KV7_FREECODE only{};
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Read(job, only, state, KV7_SEQUENCE::First, 0), KV7_OK);
  EXPECT_EQ(only.Time, 1);
  EXPECT_EQ(KV7_Read(job, only, state, KV7_SEQUENCE::Next, 0), KV7_NO_MORE_RECORDS);
}

// Each row: the record that is named, and those that name it.
TEST_F(Writing, WhatIsNamedIsNotDeleted) {
  // Features and points are numbered apart, so equal indexes give equal numbers. A check that
  // mixes up the two classes is caught by that further down.
  std::uint32_t points[5];
  std::uint32_t features[9];
  for (int i = 0; i < 9; ++i) {
    features[i] = addFeature("F" + std::to_string(i));
    if (i < 5) {
      points[i] = addPoint("P" + std::to_string(i));
    }
  }
  // Asks the check that a delete uses, without deleting. Handle 0 needs the way through the shared
  // coordinate systems. Any status besides the two expected ones is an error of its own and must
  // not pass as "not named".
  const auto isNamed = [&](KV7_RECTYPE id, std::uint32_t number, short handle) {
    short status = 0;
    const auto check = [&](storage::Job& open) {
      return KV7_CheckNotReferenced(open, id, number, DeleteMode::hard);
    };
    status = handle == 0 ? storage::onCoordinateSystems(0, check) : storage::onJob(job, check);
    EXPECT_TRUE(status == KV7_OK || status == KV7_REFERENCE_VIOLATED);
    return status == KV7_REFERENCE_VIOLATED;
  };
  /// Adds a record that names another one, and deletes it again.
  const auto expectNamed = [&](KV7_RECTYPE id, std::uint32_t number, auto record, short handle) {
    SCOPED_TRACE("class " + std::to_string(static_cast<int>(id)) + " named by a " +
                 typeid(record).name());
    EXPECT_FALSE(isNamed(id, number, handle));
    ASSERT_EQ(KV7_Add(handle, record), KV7_OK);
    EXPECT_TRUE(isNamed(id, number, handle));
    // A number 100 higher belongs to no record that is named. A check that only asks whether the
    // class has any references would fail here.
    EXPECT_FALSE(isNamed(id, number + 100, handle));
    ASSERT_EQ(KV7_DelByKey(handle, record), KV7_OK);
    EXPECT_FALSE(isNamed(id, number, handle));
  };

  const std::uint32_t instrument = add(KV7_INSTRUMENT_INFO{});
  // The first instrument is named by the setup and the calibration for the whole test. This second
  // one is kept free, as the checks must start from a record that nobody names.
  const std::uint32_t unused = add(KV7_INSTRUMENT_INFO{});
  const std::uint32_t setup = add(KV7_INSTRUMENT_SETUP{0, instrument, points[0]});
  const std::uint32_t calibration = add(KV7_ZNT_CALIBRATION{0, instrument});
  const std::uint32_t correction = add(KV7_ZNT_CORRECTION{});
  const std::uint32_t application = addApplication();
  const std::uint32_t otherApplication = addApplication(2);

  KV7_APPLICATION user;
  setText(user.ApplID, "user");
  user.Inf = unused;
  expectNamed(InstrumentInfo, unused, user, job);
  // Only one field names something at a time, so that each is shown to be looked at by itself.
  user.Inf = 0;
  user.Set = setup;
  expectNamed(InstrumentSetup, setup, user, job);
  expectNamed(InstrumentInfo, unused, KV7_ZNT_CALIBRATION{0, unused}, job);
  expectNamed(InstrumentInfo, unused, KV7_INSTRUMENT_SETUP{0, unused, points[0]}, job);

  // Whichever of the three fields names the point.
  expectNamed(Coordinate, points[1], KV7_INSTRUMENT_SETUP{0, instrument, points[1]}, job);
  expectNamed(Coordinate, points[1], KV7_INSTRUMENT_SETUP{0, instrument, points[0], points[1]},
              job);
  expectNamed(Coordinate, points[1], KV7_INSTRUMENT_SETUP{0, instrument, points[0], 0, points[1]},
              job);
  KV7_VECTOR vector;
  setText(vector.VectorID, "V");
  vector.endPoint = points[1];
  expectNamed(Coordinate, points[1], vector, job);
  KV7_GPS_REFERENCESTATION station;
  station.point = points[1];
  expectNamed(Coordinate, points[1], station, job);
  // A feature with the number of a point is another matter.
  ASSERT_EQ(features[2], points[2]);
  // This result stays stored and names feature 2, whose number point 2 has, too. The point must
  // still count as not named until the next line adds a result for it.
  add(KV7_FEATURE_RESULTS{0, application, features[2], 0, 0, 0, "role"});
  expectNamed(Coordinate, points[2], KV7_PNT_RESULTS{0, application, points[2], 0, 0, 0, "role"},
              job);

  // The last value is negative here, as in some of the rows below. A search that began at 0 behind
  // the number of the named record would miss such a record.
  KV7_ZNT_MEASUREMENT measurement{0,           otherApplication, setup, correction,
                                  calibration, points[0],        0,     -1.5};
  expectNamed(ZntCorrection, correction, measurement, job);
  expectNamed(ZntCalibration, calibration, measurement, job);
  expectNamed(InstrumentSetup, setup, measurement, job);
  expectNamed(Application, otherApplication, measurement, job);
  expectNamed(Application, otherApplication, KV7_FREECODE{0, otherApplication, -1}, job);
  expectNamed(Application, otherApplication, KV7_PNT_RESULTS{0, otherApplication, 0, 0, 0, 0, "r"},
              job);
  expectNamed(Application, otherApplication,
              KV7_FEATURE_RESULTS{0, otherApplication, features[0], 0, 0, 0, "r"}, job);

  // Two more applications, as these points and features stay stored and cannot go through the add
  // and delete of the other rows. Each is named in just one way, so each way is proved.
  const std::uint32_t ofPoint = addApplication(3);
  const std::uint32_t ofFeature = addApplication(4);
  KV7_PNTCOORD point;
  setText(point.info.PointID, "by an application");
  point.coord.ApNum = ofPoint;
  insert(job, Point, point);
  KV7_FEATUREDATA feature;
  setText(feature.FeatId, "by an application");
  feature.ApplN = ofFeature;
  insert(job, Feature, feature);
  EXPECT_TRUE(isNamed(Application, ofPoint, job));
  EXPECT_TRUE(isNamed(Application, ofFeature, job));

  // A relation has two ends, and either one holds the feature. The same goes for the two features
  // of a stationing.
  expectNamed(Feature, features[3], KV7_FEATURERELATION{0, features[3], features[4]}, job);
  expectNamed(Feature, features[3], KV7_FEATURERELATION{0, features[4], features[3]}, job);
  expectNamed(Feature, features[3], KV7_FEATURE_RESULTS{0, application, features[3], 0, 0, 0, "r"},
              job);
  expectNamed(Feature, features[3], KV7_ROAD_SUPERELEVATION{0, features[3], -12.5}, job);
  expectNamed(Feature, features[3], KV7_ROAD_PATHSTATION{0, features[3], 7}, job);
  expectNamed(Feature, features[3], KV7_ROAD_STATIONING{0, features[3], features[4]}, job);
  expectNamed(Feature, features[3], KV7_ROAD_STATIONING{0, features[4], features[3]}, job);
  expectNamed(Feature, features[3], KV7_ROAD_STATION_EQUATION{0, features[3]}, job);

  KV7_CODEGROUP group;
  setText(group.CGrpName, "group");
  const std::uint32_t groupNumber = add(group);
  KV7_CODE_DESCRIPTOR grouped = code("grouped");
  grouped.CDeGrpNum = groupNumber;
  expectNamed(CodeGroup, groupNumber, grouped, job);
  const std::uint32_t codeNumber = add(code("A"));
  add(code("B", codeNumber));  // a short cut is no reference
  expectNamed(CodeDescriptor, codeNumber, attribute("width", codeNumber), job);
  const std::uint32_t freeCode = add(KV7_FREECODE{0, application, 1});
  // The second field tells what the fourth one numbers: 2 is a free code, 3 a feature, and 1 a
  // point in a later test. The check has to read both, as equal numbers occur in different
  // classes.
  expectNamed(CodeDescriptor, codeNumber, KV7_CODE_INSTANCE{0, 2, 0, freeCode, codeNumber}, job);
  expectNamed(FreeCode, freeCode, KV7_CODE_INSTANCE{0, 2, 0, freeCode, codeNumber}, job);
  expectNamed(Feature, features[5], KV7_CODE_INSTANCE{0, 3, 0, features[5], codeNumber}, job);
  const std::uint32_t width = add(attribute("width", codeNumber));
  const std::uint32_t instance = add(KV7_CODE_INSTANCE{0, 2, 0, freeCode, codeNumber});
  expectNamed(CodeInstance, instance, KV7_ATTRIB_INSTANCE{0, instance, width}, job);
  expectNamed(AttributeDescriptor, width, KV7_ATTRIB_INSTANCE{0, instance, width}, job);

  // The same rules hold in the shared file and in a job, so each row runs for both handles.
  for (const short handle : {short{0}, job}) {
    const std::uint32_t sphere = add(KV7_REFELLIPS{0, 0, 0, "sphere"}, handle);
    const std::uint32_t projection = add(KV7_MAPPRJ{0, 0, 0, 0, "projection"}, handle);
    const std::uint32_t shift = add(KV7_TRANSFORM{0, 0, 0, 0, "shift"}, handle);
    const std::uint32_t geoid = add(KV7_GEOIDMODEL{0, 0, 0, 0, 0, "geoid"}, handle);
    const std::uint32_t grid = add(KV7_LOCG{0, 0, "grid"}, handle);
    // The name is the number of the shift written as one digit, such as "3" for number 3. Text
    // that looks like the number must not count as naming the shift.
    add(KV7_REFELLIPS{0, 0, 0, {char('0' + shift)}}, handle);  // is no control-point pair
    expectNamed(Ellipsoid, sphere, KV7_TRFSET{0, "set", 0, 0, 0, 0, sphere}, handle);
    expectNamed(MapProjection, projection, KV7_TRFSET{0, "set", 0, 0, 0, 0, 0, projection}, handle);
    expectNamed(Transformation, shift, KV7_TRFSET{0, "set", 0, 0, 0, 0, 0, 0, 0, shift}, handle);
    KV7_TRFSET set{0, "set"};
    set.geoidModel = geoid;
    expectNamed(GeoidModel, geoid, set, handle);
    // The geoid stays set, which does no harm: its own row is done, and this one asks about the
    // grid alone.
    set.localGridModel = grid;
    expectNamed(LocalGridModel, grid, set, handle);
    KV7_TRF_CONTROL pair;
    pair.ulTrfNum = shift;
    setText(pair.source.PointID, "P");
    setText(pair.dest.PointID, "Q");
    expectNamed(Transformation, shift, pair, handle);

    // A transformation of kind 5 is made of others and holds their numbers among its parameters.
    // Each place is tried alone, with 0 meaning that nothing is named there.
    KV7_TRANSFORM hybrid{0, 0, 5, 0, "hybrid"};
    hybrid.params.hybrid3d = {shift, 0, 0};
    expectNamed(Transformation, shift, hybrid, handle);
    hybrid.params.hybrid3d = {0, shift, 0};
    expectNamed(Transformation, shift, hybrid, handle);
    // This hybrid stays, so the shift is named from here on and can no longer serve as a target.
    // The next row asks about the hybrid itself, named by a second one.
    const std::uint32_t first = add(hybrid, handle);
    setText(hybrid.name, "of hybrids");
    hybrid.params.hybrid3d = {first, shift, 0};
    expectNamed(Transformation, first, hybrid, handle);
    // The numbers within the parameters are also checked when the record is added, as
    // transformation 1000 does not exist.
    hybrid.params.hybrid3d = {1000, shift, 0};
    EXPECT_EQ(KV7_Add(handle, hybrid), KV7_REFERENCE_VIOLATED);
  }
}

// Who names what is found without reading all that could, each time.
TEST_F(Writing, OneOfManyCostsNoMoreThanOneOfAFew) {
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  constexpr std::uint32_t many = 10'000;
  // Times are compared with each other and never with a fixed number of seconds, so the test does
  // not depend on how fast the machine is.
  const auto timeOf = [](auto work) {
    const std::clock_t start = std::clock();
    work();
    return std::clock() - start;
  };
  const std::clock_t adding = timeOf([&] {
    for (std::uint32_t i = 0; i < many; ++i) {
      add(KV7_INSTRUMENT_INFO{});
    }
  });
  EXPECT_LT(timeOf([&] {
              // 200 deletes have to take less time than 10,000 adds, so one delete may cost as
              // much as 50 adds. Looking through every record that might name an instrument would
              // cost far more.
              for (std::uint32_t i = 1; i <= many / 50; ++i) {
                KV7_INSTRUMENT_INFO instrument{i};
                EXPECT_EQ(KV7_DelByKey(job, instrument), KV7_OK);
              }
            }),
            adding);

  std::vector<std::uint32_t> codes;
  for (std::uint32_t i = 0; i < many; ++i) {
    codes.push_back(addCodeDescriptor(std::to_string(i)));
  }
  const std::uint32_t owner = add(KV7_FREECODE{});
  // All instances belong to one owner. If each add went through those already there, 10,000 of
  // them would read about 50 million records. The limit allows each the time of 50 plain adds.
  EXPECT_LT(timeOf([&] {
              for (const std::uint32_t code : codes) {
                add(KV7_CODE_INSTANCE{0, 2, 0, owner, code, 0});
              }
            }),
            50 * adding);
}

TEST_F(Writing, AMeasurementOutlivesItsTarget) {
  const std::uint32_t station = addPoint("S");
  KV7_COORD target{.PntNum = addPoint("T")};
  const std::uint32_t instrument = add(KV7_INSTRUMENT_INFO{});
  KV7_ZNT_MEASUREMENT measurement{0,
                                  addApplication(),
                                  add(KV7_INSTRUMENT_SETUP{0, instrument, station}),
                                  add(KV7_ZNT_CORRECTION{}),
                                  add(KV7_ZNT_CALIBRATION{0, instrument}),
                                  target.PntNum};
  ASSERT_EQ(KV7_Add(job, measurement), KV7_OK);
  // Unlike the other references, that of a measurement to its target does not hold the coordinate.
  // The measurement keeps a number that leads nowhere.
  ASSERT_EQ(KV7_DelByKey(job, target), KV7_OK);
  // The missing target is unchanged, so the update lets it pass. One number higher it would be a
  // new reference to a point that does not exist, and that is refused.
  EXPECT_EQ(KV7_Update(job, measurement), KV7_OK);
  ++measurement.ReTPN;
  EXPECT_EQ(KV7_Update(job, measurement), KV7_REFERENCE_VIOLATED);
}

TEST_F(Writing, APointIsHeldByItsCoordinates) {
  KV7_PNTINFO identity;
  setText(identity.PointID, "1");
  const std::uint32_t point = add(identity);
  // The name "10" begins with "1". Its coordinate must not be taken for one of point "1".
  addPoint("10");
  KV7_PNTCOORD other;
  setText(other.info.PointID, "1");
  other.info.InfFlg = 0x8000;
  other.coord.APntNum = point;
  other.coord.status = 2;
  const std::uint32_t coordinate = insert(job, Point, other);
  const auto check = [&](DeleteMode mode) {
    return storage::onJob(job, [&](storage::Job& open) {
      const storage::Status status = KV7_CheckNotReferenced(open, PointInfo, point, mode);
      // The check walks through other records and has to come back to the point. Whoever deletes
      // the current record afterwards would hit a wrong one otherwise.
      EXPECT_EQ(open.file(1).currentRecord, point);
      return status;
    });
  };
  EXPECT_EQ(check(DeleteMode::hard), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(check(DeleteMode::soft), KV7_REFERENCE_VIOLATED);  // although it has a status
  using Stored = storage::PointRecord;
  // A soft delete passes over coordinates of status 3 but not of status 2. A hard delete is held
  // up by either.
  change<Stored>(Point, coordinate, [](Stored& record) { record.data.coord.status = 3; });
  EXPECT_EQ(check(DeleteMode::hard), KV7_REFERENCE_VIOLATED);
  EXPECT_EQ(check(DeleteMode::soft), KV7_OK);
  // A code at the point holds it in any mode, whatever the status of its coordinates.
  add(KV7_CODE_INSTANCE{0, 1, 0, point, add(code("A"))});
  EXPECT_EQ(check(DeleteMode::soft), KV7_REFERENCE_VIOLATED);
}

// The records of points have 16 bits for their session.
TEST_F(Writing, SessionsHaveNumbersThatPointsCanName) {
  KV7_SESSIONINFO session{0, 0, 0, "first"};
  ASSERT_EQ(KV7_Add(job, session), KV7_OK);
  ASSERT_EQ(storage::onJob(job,
                           [](storage::Job& open) {
                             // The counter belongs to the file and not to the class, so the number
                             // of the file is looked up first.
                             const int file = storage::recordClass(Session)->file;
                             const storage::Status status = open.change(file);
                             (void)IDX_SetNextSerial(open.file(file), 0xFFFF);
                             return status;
                           }),
            KV7_OK);
  // 0xFFFF is the greatest number that 16 bits can hold and is still given out. The next would be
  // 0x10000, which a point would keep as 0, so it is refused and the structure stays without a
  // number.
  session = {0, 0, 0, "last"};
  EXPECT_EQ(KV7_Add(job, session), KV7_OK);
  EXPECT_EQ(session.number, 0xFFFF);
  session = {0, 0, 0, "one too many"};
  EXPECT_EQ(KV7_Add(job, session), KV7_NO_MORE_KEYS);
  EXPECT_EQ(session.number, 0);
  EXPECT_EQ(count(Session), 2U);
}

// Each call to the disk fails once, up to the one that completes the change.
TEST_F(Writing, AFailingDiskLeavesAllAsItWas) {
  KV7_REFELLIPS sphere = ellipsoid("sphere", 0);
  ASSERT_EQ(KV7_Add(job, sphere), KV7_OK);
  // Repeats the work with the first call to the disk failing, then the second, and so on, until it
  // succeeds. If five calls have to succeed, there are five failures and the sixth round stores
  // the change. So the change has been made exactly once when this returns.
  const auto failEachCall = [&](const std::function<short()>& work,
                                const std::function<void()>& checkNothingChanged) {
    int failures = 0;
    for (std::uint64_t call = 1;; ++call) {
      SCOPED_TRACE("call " + std::to_string(call));
      short status = 0;
      {
        // The failing disk ends with this block, so the checks that follow read from one that
        // works.
        TestDisk disk(false);
        disk.failAt(call);
        status = work();
      }
      if (status == KV7_OK) {
        break;
      }
      ++failures;
      checkNothingChanged();
      // Work that never succeeds would keep the loop going for ever.
      ASSERT_LT(call, 100U);
    }
    // Without a single failure the work would not have touched the disk at all, and the checks
    // would have proved nothing.
    EXPECT_GT(failures, 0);
  };
  // The job keeps its coordinate system in memory beside the file. A failed change must leave both
  // alone, and a completed one must reach both.
  const auto cached = [&] {
    storage::Job& state = *storage::library().findJob(job);
    return std::string(storage::coordinateSystemsOf(state).ellipsoid.name);
  };
  KV7_TRFSET set{0, "set", 0, 0, 0, 0, sphere.key};
  KV7_TRFSET first = set;  // makes the key reservation, which may fail without harm
  ASSERT_EQ(KV7_Add(job, first), KV7_OK);
  ASSERT_EQ(KV7_DelByKey(job, first), KV7_OK);
  failEachCall([&] { return KV7_Add(job, set); },
               [&] {
                 EXPECT_EQ(count(TransformationSet), 0U);
                 EXPECT_EQ(cached(), "");
                 EXPECT_EQ(set.key, 0U);  // another record may get that number
               });
  EXPECT_EQ(cached(), "sphere");
  setText(sphere.name, "other");
  // The set itself is not touched here, only the ellipsoid that it names. The copy in memory has
  // to follow that as well, but not before the change is complete.
  failEachCall([&] { return KV7_Update(job, sphere); }, [&] { EXPECT_EQ(cached(), "sphere"); });
  EXPECT_EQ(cached(), "other");
  failEachCall([&] { return KV7_DelByKey(job, set); },
               [&] {
                 EXPECT_EQ(count(TransformationSet), 1U);
                 EXPECT_EQ(cached(), "other");
               });
  EXPECT_EQ(cached(), "");
  // Closing and opening again shows what the file holds, apart from anything still in memory.
  EXPECT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_EQ(count(Ellipsoid, open("Job")), 1U);
}

// The first search of a class makes its key reservation, which the answer does not need.
TEST_F(Writing, ReadingNeedsNoRoomOnTheDisk) {
  addPoint("P");  // the file of the reservations is there
  KV7_ROAD_SUPERELEVATION road;
  road.Feature = addFeature("road");
  add(road);
  TestDisk disk(false);
  // The disk has no room from the first call on. The reservation that the search would like to
  // make fails, and the search must answer all the same.
  disk.failAt(1, platform::FileError::diskFull, 0, true);
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Read(job, road, state, KV7_SEQUENCE::First, 0), KV7_OK);
  const std::uint64_t calls = disk.calls();
  EXPECT_EQ(KV7_Read(job, road, state, KV7_SEQUENCE::First, 0), KV7_OK);
  EXPECT_EQ(disk.calls(), calls);  // each attempt would wait for the disk
  // No instrument is stored, and the answer has to be just that and not the error of the disk. The
  // add below does need to write, so there the error is reported.
  KV7_INSTRUMENT_INFO instrument;
  EXPECT_EQ(KV7_Read(job, instrument, state, KV7_SEQUENCE::First, 0), KV7_NO_MORE_RECORDS);
  EXPECT_EQ(KV7_Add(job, instrument), KV7_CANNOT_WRITE_FILE);
}

/// Files can't grow. Some disks need room also to write over what a file has.
struct FullDisk : ScopedHook {
  // With true, only writes beyond the end of a file fail. With false, every write does.
  explicit FullDisk(bool writesOver) : writesOver_(writesOver) {}
  Verdict before(const platform::FileEvent& event) override {
    using enum platform::FileCall;
    // In a file of 4096 bytes, 1024 bytes at 3072 end at 4096 and pass. The same bytes at 4096
    // would end at 5120, so the file would have to grow and the write fails.
    const bool fails =
        (event.call == write || event.call == writeFlushed) &&
        (!writesOver_ || event.offset + event.size > std::filesystem::file_size(event.path));
    return {fails ? platform::FileError::diskFull : platform::FileError::none};
  }

private:
  const bool writesOver_;
};

TEST_F(Writing, AJobThatWasOnlyReadIsClosedOnAFullDisk) {
  addPoint("P");
  KV7_ROAD_SUPERELEVATION road;
  road.Feature = addFeature("road");
  add(road);
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  // The disk is full before the job is opened, so opening, reading and closing all have to do
  // without a longer file.
  const FullDisk disk(true);
  const short handle = open("Job");
  ASSERT_EQ(KV7_SetSecurityLevel(handle, KV7_SECLEVEL::Low), KV7_OK);
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Read(handle, road, state, KV7_SEQUENCE::First, 0), KV7_OK);
  EXPECT_EQ(KV7_Close(handle), KV7_OK);
}

/// What a process leaves of a file that dies when its change is safe, but not in its place.
Bytes leftByDeath(const std::string& path, const std::function<void()>& change) {
  // The image is taken before the change, and the recorded calls are applied to it up to the first
  // flushed write. The change itself runs to its end in the real file, so the caller has to close
  // that file and put the result in its place.
  DiskImage file(path);
  TestDisk disk;
  change();
  for (const DiskEvent& event : disk.events()) {
    file.apply(event);
    if (event.call == platform::FileCall::writeFlushed) {
      break;
    }
  }
  return file.afterKill();
}

// What is safe already may still have to go to its place.
TEST_F(Writing, WhatACrashHasLeftIsReadOnAFullDisk) {
  add(KV7_FREECODE{0, 0, 1});
  ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  const std::string path = directory + "Job.X03";
  const Bytes left = leftByDeath(path, [&] { add(KV7_FREECODE{0, 0, 2}); });
  // The job must be closed before the file is replaced. Otherwise it could go on with pages it
  // still holds, or write them over the bytes put there.
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  putFile(path, left);
  short handle = 0;
  {
    const FullDisk disk(false);
    handle = open("Job");
    // Both codes are seen although the second never reached its place and cannot be written there
    // now. Reading has to take it from where it is safe.
    EXPECT_EQ(count(FreeCode, handle), 2U);
    KV7_FREECODE code;
    EXPECT_NE(KV7_Add(handle, code), KV7_OK);
  }
  // Now there is room again. What was left waiting must not stand in the way of changes through
  // the same open job.
  EXPECT_EQ(storage::onJob(handle,
                           [](storage::Job& open) {  // as codes follow their point
                             storage::StoredRecord code;
                             const storage::Status found = KV7_ReadByKey(open, FreeCode, 2, code);
                             return found == storage::Status::ok ? KV7_RewriteCurrent(open, code)
                                                                 : found;
                           }),
            KV7_OK);
  add(KV7_FREECODE{0, 0, 3}, handle);
  // Three codes: the one from before, the one that the crash left, and the one just added. The add
  // that was refused on the full disk has left nothing.
  EXPECT_EQ(count(FreeCode, handle), 3U);
}

// On a full disk a descriptor is safe beside the job, but has no room for a file of its own.
TEST_F(Writing, ADescriptorThatHasNoRoomHoldsNobodyUpLater) {
  struct NoNewFile : ScopedHook {
    Verdict before(const platform::FileEvent& event) override {
      // Every call for such a path fails, not only writes, while all other files work as usual.
      return {event.path.ends_with("XCF~") ? platform::FileError::diskFull
                                           : platform::FileError::none};
    }
  };
  // The first round makes no further change to the descriptor, so what waited has to arrive. The
  // second makes a newer one, which has to win.
  for (const std::string last : {"new", "newer"}) {
    short handle = newJob(last.c_str());
    KV7_PNTINFO point;
    setText(point.PointID, "P");
    add(point, handle);
    KV7_PROJECT project;
    {
      const NoNewFile disk;
      ASSERT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
      setText(project.description, "new");
      // The update and the close succeed although the descriptor cannot get its own file, as it is
      // safe beside the job by then.
      ASSERT_EQ(KV7_Update(project), KV7_OK);
      ASSERT_EQ(KV7_Close(handle), KV7_OK);
      handle = open(last.c_str());
      EXPECT_EQ(count(Point, handle), 1U);
    }
    {  // The medium is away for a moment.
      // The directory ends with a separator, which has to go before the new name is formed. While
      // it is renamed, no path of the job leads anywhere.
      const std::string away = directory.substr(0, directory.size() - 1) + " away";
      std::filesystem::rename(directory, away);
      EXPECT_NE(KV7_Add(handle, point), KV7_OK);
      std::filesystem::rename(away, directory);
    }
    if (last == "newer") {  // what has waited must not come over it
      setText(project.description, last);
      EXPECT_EQ(KV7_Update(project), KV7_OK);
    }
    // These changes go to different files of the job. Both have to succeed, so the descriptor that
    // waited must hold up neither.
    add(KV7_FREECODE{}, handle);
    setText(point.PointID, "Q");
    add(point, handle);
    EXPECT_EQ(KV7_GetPrjParam(handle, &project), KV7_OK);
    EXPECT_EQ(project.description, last);
  }
}

// Where nobody can write, others must be able to read, too.
TEST_F(Writing, SharedCoordinateSystemsStayOpenToAllOnAFullDisk) {
  // Frees one open file after another until none is left, so that the next access has to open its
  // file anew.
  const auto closeFiles = [] {
    while (KV7_FreeOneFileHandle() == storage::Status::ok) {
    }
  };
  add(ellipsoid("a", 1), 0);
  const std::string path = directory + storage::sharedCoordinateSystemsName;
  const Bytes left = leftByDeath(path, [&] { add(ellipsoid("b", 1), 0); });
  // The files are closed before the bytes are replaced, so the count below comes from the file
  // that the crash left.
  closeFiles();
  putFile(path, left);
  const FullDisk disk(false);
  EXPECT_EQ(count(Ellipsoid, 0), 2U);
  // The library still has the file open after counting. A second opening for shared use succeeds
  // only if the first has not kept the file for itself while it could not write.
  IDX_FILE other;
  EXPECT_EQ(IDX_Open(other, path, 'S', 1, storage::keysOfFile(storage::sharedCoordinateSystemFile)),
            engine::Status::ok);
}

/// A disk that fails in one read.
struct FailingRead : ScopedHook {
  explicit FailingRead(int read) : left(read) {}
  Verdict before(const platform::FileEvent& event) override {
    // Only reads are counted down, as the second half is skipped for other calls. Exactly one read
    // fails, when the count reaches 0. Later reads make it negative and succeed.
    const bool fails = event.call == platform::FileCall::read && --left == 0;
    return {fails ? platform::FileError::failed : platform::FileError::none};
  }
  // Above 0 at the end, this tells that there were fewer reads than asked for, so none has failed.
  int left;
};

// Whoever opens the file while the disk fails must not close it without what was safe.
TEST_F(Writing, WhatACrashHasLeftOutlastsADiskThatFailsOnce) {
  add(KV7_FREECODE{0, 0, 1});
  ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);
  const std::string path = directory + "Job.X03";
  const Bytes left = leftByDeath(path, [&] { add(KV7_FREECODE{0, 0, 2}); });
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  bool fails = true;
  // Each round lets a later read fail. With 12 reads in all, rounds 1 to 12 fail one each, and
  // round 13 ends with 1 left over, which stops the loop.
  for (int read = 1; fails; ++read) {
    // Each round needs the state after the crash again, as the round before may have completed the
    // change in the file.
    putFile(path, left);
    {
      const FailingRead hook(read);
      KV7_PROJECT project = named("Job");
      short handle = 0;
      // Opening may fail or succeed, depending on which read is hit, and both are fine. What
      // counts is what the next opening finds.
      if (KV7_Open(project, handle, KV7_OPENMODE::Exclusive) == KV7_OK) {
        KV7_FREECODE code;
        KV7_ITERATORSTATE state;
        (void)KV7_Read(handle, code, state, KV7_SEQUENCE::First, 0);
        (void)KV7_Close(handle);
      }
      fails = hook.left <= 0;
    }
    // The disk works again. If a close had dropped what was safe but not yet in its place, only
    // one code would be left here.
    const short handle = open("Job");
    EXPECT_EQ(count(FreeCode, handle), 2U) << read;
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
}

// Each read fails once. A name that could not be looked for may be taken.
TEST_F(Writing, WhatCannotBeReadIsNotMissing) {
  KV7_CODEGROUP group;
  setText(group.CGrpName, "trees");
  add(group);
  for (int read = 1; read <= 15; ++read) {
    while (KV7_FreeOneFileHandle() == storage::Status::ok) {  // so that all must be read again
    }
    const FailingRead hook(read);
    // The name is taken. If the search for it fails and that passes for "not found", the group is
    // stored a second time, so any status but success will do here.
    KV7_CODEGROUP again = group;
    EXPECT_NE(KV7_Add(job, again), KV7_OK) << read;
  }
  EXPECT_EQ(count(CodeGroup), 1U);
  addFeature("path");
  for (int read = 1; read <= 15; ++read) {
    while (KV7_FreeOneFileHandle() == storage::Status::ok) {
    }
    // Features are added by a call of their own with a further argument, so the same is shown for
    // them.
    const FailingRead hook(read);
    KV7_FEATURE again;
    setText(again.FeatId, "path");
    EXPECT_NE(KV7_Add(job, again, 0), KV7_OK) << read;
  }
}

TEST_F(Writing, DamageHidesNoReference) {
  KV7_APPLICATION used{addApplication()};
  for (int i = 0; i < 200; ++i) {
    add(KV7_FREECODE{0, used.AplNum, 1.0 * i});
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X03";
  const Bytes sound = getFile(path);
  for (std::size_t page = 0; page < sound.size(); page += 1024) {
    SCOPED_TRACE(page);
    // One page of 1024 bytes is spoilt at a time, always starting from the sound file, so each
    // round tells about that page alone.
    Bytes bytes = sound;
    std::fill_n(&bytes[page], 1024, 'x');
    putFile(path, bytes);
    const short handle = open("Job");
    // Whether the reference is found or the damage is noticed depends on the page. In neither case
    // may the application go while 200 codes name it.
    EXPECT_NE(KV7_DelByKey(handle, used), KV7_OK);
    KV7_FREECODE code;
    // The walk goes along an index. If its page is spoilt, an error is right and a record is
    // right, but "no more records" would tell the caller that the file is empty.
    KV7_ITERATORSTATE state = {.recordNumber = 0, .index = 19};
    EXPECT_NE(KV7_Read(handle, code, state, KV7_SEQUENCE::First, 0), KV7_NO_MORE_RECORDS);
    EXPECT_EQ(KV7_Close(handle), KV7_OK);
  }
}

TEST_F(Writing, ARecordThatAnotherProcessHasLocked) {
  const short shared = newJob("Shared", KV7_OPENMODE::Shared);
  KV7_FREECODE code{0, 0, 1};
  KV7_REFELLIPS sphere{0, 0, 0, "sphere"};
  ASSERT_EQ(KV7_Add(shared, code), KV7_OK);
  ASSERT_EQ(KV7_Add(shared, sphere), KV7_OK);
  // These open the same files a second time beside the library, as another process would, so that
  // their locks count against it.
  IDX_FILE other[2];
  const auto lock = [&](IDX_FILE& file, int number, const char* name, std::uint32_t record) {
    EXPECT_EQ(IDX_Open(file, directory + name, 'S', 2, storage::keysOfFile(number)),
              engine::Status::ok);
    // The lock is taken on the current record and has no argument for a number, so the record is
    // set first.
    file.currentRecord = record;
    EXPECT_EQ(IDX_LockRecord(file), engine::Status::ok);
  };
  lock(other[0], 3, "Shared.X03", code.FCNum);
  lock(other[1], 18, "Shared.X18", sphere.key);
  // The status depends on the class and the call: deleting a locked free code gives invalid data,
  // while changing it or deleting a locked ellipsoid tells of the lock. In each case the record
  // stays.
  EXPECT_EQ(KV7_DelByKey(shared, code), KV7_INVALID_DATA);
  EXPECT_EQ(KV7_Update(shared, code), KV7_RECORD_LOCKED);
  EXPECT_EQ(KV7_DelByKey(shared, sphere), KV7_RECORD_LOCKED);
  EXPECT_EQ(count(FreeCode, shared), 1U);
  // Only the lock on the free code is given back. The delete that was refused before now passes,
  // so the refusal has left nothing behind that blocks it.
  EXPECT_EQ(IDX_UnlockRecord(other[0]), engine::Status::ok);
  EXPECT_EQ(KV7_DelByKey(shared, code), KV7_OK);
}

}  // namespace
}  // namespace surveyjob::test
