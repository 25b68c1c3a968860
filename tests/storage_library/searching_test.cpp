// Searches, and iterations that begin with them.
#include <malloc.h>

#include <algorithm>
#include <random>

#include "storage_library/record_support.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using enum KV7_RECTYPE;
using enum KV7_KEYTYPE;
using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;

/// An iteration as callers hold it.
template <class Structure>
struct Iteration {
  short job;
  // Both go into each call and come back changed: the record carries the key to search for and
  // then the result, the state says in which index and at which record the iteration stands.
  Structure record{};
  KV7_ITERATORSTATE state{};

  short find(const Structure& wanted, KV7_KEYTYPE key, KV7_COMPTYPE comparison,
             std::uint32_t allowance = 0) {
    // Search key and result share one structure, so `wanted` is copied first. After a failed
    // search the copy still holds the wanted values.
    record = wanted;
    return KV7_Find(job, record, state, key, comparison, allowance);
  }
  short read(KV7_SEQUENCE sequence, std::uint32_t allowance = 0) {
    return KV7_Read(job, record, state, sequence, allowance);
  }
  /// The records in one direction, by what `value` makes of them.
  template <class Value>
  auto all(KV7_SEQUENCE first, Value value) {
    // Goes on in the direction of the first step: Last and Previous are followed by Previous, the
    // others by Next. Any status but KV7_OK ends it, and `record` then still holds the last one
    // delivered.
    std::vector<decltype(value(record))> found;
    for (short status = read(first); status == KV7_OK;
         status = read(first == Last || first == Previous ? Previous : Next)) {
      found.push_back(value(record));
    }
    return found;
  }
};

class Searching : public RecordTest {
protected:
  static double timeOf(const KV7_FREECODE& code) { return code.Time; }
};

TEST_F(Searching, AnIterationBeginsWithASearchThatFindsNothing) {
  Iteration<KV7_FREECODE> codes{job};
  EXPECT_EQ(codes.find({}, FreeCodeTime, Equal), KV7_NOT_FOUND);  // there is no file yet
  // The failed search has chosen the index all the same. Most tests below use this: they search
  // for an empty record, ignore the status and then read in the order of that key.
  EXPECT_EQ(codes.state.index, 3);
  EXPECT_EQ(codes.read(First), KV7_NO_MORE_RECORDS);
  // The records get the numbers 1, 2, 3 in this order, so the order by number differs from that by
  // time.
  for (const double time : {3.0, 1.0, 2.0}) {
    add(KV7_FREECODE{0, 0, time});
  }
  EXPECT_EQ(codes.all(First, timeOf), (std::vector<double>{1, 2, 3}));
  // The last one stays, so that one can turn round there.
  EXPECT_EQ(codes.record.Time, 3);
  // The record with time 3 was added first and so has number 1.
  EXPECT_EQ(codes.state.recordNumber, 1U);
  // Turning round does not deliver the 3 again: Previous starts from the record on which the
  // iteration ended.
  EXPECT_EQ(codes.all(Previous, timeOf), (std::vector<double>{2, 1}));
  EXPECT_EQ(codes.all(Last, timeOf), (std::vector<double>{3, 2, 1}));

  // The same iteration changes to the order of the numbers, which gives the times 3, 1, 2.
  EXPECT_EQ(codes.find({}, FreeCodeNumber, Equal), KV7_NOT_FOUND);
  EXPECT_EQ(codes.state.recordNumber, 0U);
  EXPECT_EQ(codes.all(First, timeOf), (std::vector<double>{3, 1, 2}));
  EXPECT_EQ(codes.read(Current), KV7_OK);
  EXPECT_EQ(codes.record.Time, 2);

  // An unknown key leaves all as it is.
  const KV7_ITERATORSTATE before = codes.state;
  // `find` has copied {1, 2, 3} into the record before the call. The 2 in it below shows that the
  // library wrote nothing there, and the state keeps its old index and place.
  EXPECT_EQ(codes.find({1, 2, 3}, PointId, Equal), KV7_BAD_KEY_TYPE);
  EXPECT_EQ(codes.record.AplNum, 2U);
  EXPECT_EQ(codes.state.recordNumber, before.recordNumber);
  EXPECT_EQ(codes.state.index, before.index);
}

// Who keeps no more than a number goes on from where the file stands.
TEST_F(Searching, ANumberWithoutItsIndexIsNoDamage) {
  for (const double time : {1.0, 2.0, 3.0}) {
    add(KV7_FREECODE{0, 0, time});
  }
  Iteration<KV7_FREECODE> codes{job};
  ASSERT_EQ(codes.read(First), KV7_OK);
  codes.state = {.recordNumber = 3, .index = 0, .search = 0};
  EXPECT_EQ(codes.read(Next), KV7_OK);
  // The state claims record 3, but without an index that is no place. The file stands at record 1
  // after the read above, so the next one is 2.
  EXPECT_EQ(codes.state.recordNumber, 2U);
}

TEST_F(Searching, Comparisons) {
  // These get the numbers 1 to 4, with 2 and 3 sharing the time 20. The cases below expect
  // numbers, and 0 means that nothing is found.
  for (const double time : {10.0, 20.0, 20.0, 30.0}) {
    add(KV7_FREECODE{0, 0, time});
  }
  struct Case {
    double time;
    KV7_COMPTYPE comparison;
    std::uint32_t found;
  };
  // Among equal records the first one counts: LessOrEqual 20 gives 2. Coming from above, the
  // nearest one counts: LessOrEqual 25 gives 3, the second of the pair.
  constexpr Case cases[] = {
      {20, Equal, 2},   {20, Greater, 4},        {20, GreaterOrEqual, 2}, {20, Less, 1},
      {25, Equal, 0},   {25, GreaterOrEqual, 4}, {25, LessOrEqual, 3},    {20, LessOrEqual, 2},
      {30, Greater, 0}, {10, Less, 0},
  };
  for (const Case& one : cases) {
    SCOPED_TRACE(std::to_string(one.time) + " " + std::to_string(int(one.comparison)));
    Iteration<KV7_FREECODE> codes{job};
    EXPECT_EQ(codes.find({0, 0, one.time}, FreeCodeTime, one.comparison),
              one.found != 0 ? KV7_OK : KV7_NOT_FOUND);
    // A search without a result leaves 0 as the record number, so the iteration has no place.
    EXPECT_EQ(codes.state.recordNumber, one.found);
  }
}

TEST_F(Searching, ByNumberTheNeighbourWillDo) {
  for (const std::uint32_t number : {10U, 20U}) {
    KV7_ZNT_CORRECTION correction;
    // The number of a correction is set by the caller, which allows a gap. The cases search within
    // it, below it and above it.
    correction.SetNum = number;
    EXPECT_EQ(KV7_Add(job, correction), KV7_OK);
  }
  struct Case {
    std::uint32_t number;
    KV7_COMPTYPE comparison;
    std::uint32_t found;
  };
  constexpr Case cases[] = {{15, Equal, 0},   {15, Greater, 20}, {15, GreaterOrEqual, 20},
                            {15, Less, 10},   {0, Greater, 10},  {0, Less, 0},
                            {25, Greater, 0}, {25, Less, 20},    {5, LessOrEqual, 0}};
  for (const Case& one : cases) {
    SCOPED_TRACE(std::to_string(one.number) + " " + std::to_string(int(one.comparison)));
    Iteration<KV7_ZNT_CORRECTION> corrections{job};
    EXPECT_EQ(corrections.find({one.number}, ZntCorrectionNumber, one.comparison),
              one.found != 0 ? KV7_OK : KV7_NOT_FOUND);
    // When nothing is found, the structure keeps the number that was searched for.
    EXPECT_EQ(corrections.record.SetNum, one.found != 0 ? one.found : one.number);
  }
  // Others want the very record.
  add(KV7_FREECODE{0, 0, 1});
  Iteration<KV7_FREECODE> codes{job};
  // Only record 1 exists here. For a free code a search by number does not look for neighbours.
  EXPECT_EQ(codes.find({7}, FreeCodeNumber, Greater), KV7_NOT_FOUND);
}

// Index 1 of this file holds the codes of objects and, under the numbers of these, their
// attributes.
TEST_F(Searching, TwoClassesInOneIndex) {
  KV7_ATTRIB_DESCRIPTOR width;
  setText(width.ADeName, "width");
  std::uint32_t codes[3];
  for (int i = 0; i < 3; ++i) {
    codes[i] = addCodeDescriptor("C" + std::to_string(i));  // 1, 2, 3
  }
  width.CDeNum = codes[0];
  std::uint32_t attributes[3];
  for (int i = 0; i < 3; ++i) {
    setText(width.ADeName, "attribute" + std::to_string(i));
    attributes[i] = add(width);
  }
  const std::uint32_t owner = add(KV7_FREECODE{0, 0, 1});
  std::uint32_t instances[3];
  for (int i = 0; i < 3; ++i) {
    // Each instance of a code is entered in the index under the number of its code: 1, 2 and 3.
    instances[i] = add(KV7_CODE_INSTANCE{0, 2, 0, owner, codes[i]});  // 1, 2, 3
  }
  // The test needs this clash: an attribute of instance 3 gets the same key, 3, as the instance
  // that has code 3, though the two are of different classes.
  ASSERT_EQ(instances[2], codes[2]);
  std::uint32_t last = 0;
  // Three attributes under instance 1. The last of them is the one that searches from above must
  // arrive at.
  for (int i = 0; i < 3; ++i) {
    last = add(KV7_ATTRIB_INSTANCE{0, instances[0], attributes[i]});
  }
  Iteration<KV7_ATTRIB_INSTANCE> iteration{job};
  const KV7_ATTRIB_INSTANCE ofFirst{0, instances[0]};
  ASSERT_EQ(iteration.find(ofFirst, AttributeInstanceCode, Equal), KV7_OK);
  EXPECT_EQ(iteration.record.ADeNum, attributes[0]);
  // The last one of a parent: the first greater one is of the other class, and there is none.
  EXPECT_EQ(iteration.find(ofFirst, AttributeInstanceCode, Greater), KV7_NOT_FOUND);
  ASSERT_EQ(iteration.read(Last), KV7_OK);
  EXPECT_EQ(iteration.record.AInNum, last);
  // An attribute under instance 3. Between it and those of instance 1 stand only entries of the
  // other class, which both directions have to pass over.
  const std::uint32_t other = add(KV7_ATTRIB_INSTANCE{0, instances[2], attributes[0]});
  ASSERT_EQ(iteration.find(ofFirst, AttributeInstanceCode, Greater), KV7_OK);
  EXPECT_EQ(iteration.record.AInNum, other);
  ASSERT_EQ(iteration.read(Previous), KV7_OK);
  EXPECT_EQ(iteration.record.AInNum, last);
  // The equal entry of the other class comes first.
  ASSERT_EQ(iteration.find({0, instances[2]}, AttributeInstanceCode, LessOrEqual), KV7_OK);
  EXPECT_EQ(iteration.record.AInNum, other);
  // Below key 3 comes key 2, which only a code instance has. The search goes on down to the
  // attributes of instance 1.
  ASSERT_EQ(iteration.find({0, instances[2]}, AttributeInstanceCode, Less), KV7_OK);
  EXPECT_EQ(iteration.record.CInNum, instances[0]);
  // Key 2 does exist in the index, but only for the other class.
  EXPECT_EQ(iteration.find({0, instances[1]}, AttributeInstanceCode, Equal), KV7_NOT_FOUND);
}

// Names of coordinate systems stand in one index, whatever their class.
TEST_F(Searching, AtMostANameFindsTheEqualOne) {
  add(KV7_REFELLIPS{0, 0, 0, "a"});
  add(KV7_GEOIDMODEL{.name = "b"});
  add(KV7_REFELLIPS{0, 0, 0, "b"});
  add(KV7_GEOIDMODEL{.name = "c"});
  add(KV7_LOCG{.name = "b"});
  Iteration<KV7_REFELLIPS> ellipsoids{job};
  // "b" is held by three classes, and the ellipsoid among them has to be found. "c" belongs to a
  // geoid model only, so the search goes back to "b". "aa" lies between "a" and "b".
  for (const auto& [name, found] : {std::pair{"b", "b"}, {"c", "b"}, {"aa", "a"}}) {
    KV7_REFELLIPS wanted;
    setText(wanted.name, name);
    ASSERT_EQ(ellipsoids.find(wanted, EllipsoidName, LessOrEqual), KV7_OK) << name;
    EXPECT_STREQ(ellipsoids.record.name, found) << name;
  }
}

TEST_F(Searching, NamesOfACodeListStandByClass) {
  // Groups and codes get the same two names, so a walk that strayed into the other class would
  // deliver names twice.
  for (const char* name : {"b", "a"}) {
    KV7_CODEGROUP group;
    setText(group.CGrpName, name);
    add(group);
    addCodeDescriptor(name);
  }
  Iteration<KV7_CODEGROUP> groups{job};
  EXPECT_EQ(groups.find({}, CodeGroupName, Equal), KV7_NOT_FOUND);
  const auto nameOf = [](const KV7_CODEGROUP& group) { return std::string(group.CGrpName); };
  EXPECT_EQ(groups.all(First, nameOf), (std::vector<std::string>{"a", "b"}));
  // Last means the end of the class and not the end of the index.
  EXPECT_EQ(groups.all(Last, nameOf), (std::vector<std::string>{"b", "a"}));
  Iteration<KV7_CODE_DESCRIPTOR> codes{job};
  EXPECT_EQ(codes.find({}, CodeDescriptorId, Equal), KV7_NOT_FOUND);
  const auto idOf = [](const KV7_CODE_DESCRIPTOR& code) { return std::string(code.CDeID); };
  EXPECT_EQ(codes.all(Last, idOf), (std::vector<std::string>{"b", "a"}));
}

TEST_F(Searching, ByNameAndTime) {
  for (const double time : {1.0, 2.0, 3.0}) {
    add(KV7_REFELLIPS{0, time, 0, "Bessel"});
    // The map projections have the same names and times as the ellipsoids, so name and time alone
    // do not tell the two classes apart.
    add(KV7_MAPPRJ{0, time, 0, 0, "Bessel"});
  }
  add(KV7_REFELLIPS{0, 4, 0, "Clarke"});
  Iteration<KV7_REFELLIPS> ellipsoids{job};
  for (const KV7_COMPTYPE comparison : {Equal, GreaterOrEqual, LessOrEqual}) {
    ASSERT_EQ(ellipsoids.find({0, 2, 0, "Bessel"}, EllipsoidNameTime, comparison), KV7_OK);
    EXPECT_EQ(ellipsoids.record.modificationTime, 2);
  }
  // Time 4 exists, but under "Clarke". Both parts of the key have to fit.
  EXPECT_EQ(ellipsoids.find({0, 4, 0, "Bessel"}, EllipsoidNameTime, Equal), KV7_NOT_FOUND);
}

// Three iterations over the same records see what is added and changed before them, nothing twice
// and nothing that is gone.
TEST_F(Searching, IterationsGoOnWhileRecordsChange) {
  // A fixed seed, so that a failure comes again in the next run. `model` holds what the job should
  // contain.
  std::mt19937 random(7);
  std::vector<KV7_FREECODE> model;
  const std::uint32_t application = addApplication();
  double nextTime = 0;
  const auto newCode = [&] {
    // Each time is greater than those before by 1 to 5, so no two records are equal and the
    // expected order is clear.
    KV7_FREECODE code{0, application, nextTime += 1 + random() % 5};
    // The call fills in the number of the record. The model has to take the code after it, as it
    // looks records up by that number.
    EXPECT_EQ(KV7_Add(job, code), KV7_OK);
    model.push_back(code);
  };
  for (int i = 0; i < 300; ++i) {
    newCode();
  }
  Iteration<KV7_FREECODE> forwards{job};
  Iteration<KV7_FREECODE> backwards{job};
  Iteration<KV7_FREECODE> byNumber{job};
  // All codes belong to one application, so the order by application and time is here the order by
  // time.
  EXPECT_EQ(forwards.find({}, FreeCodeApplicationTime, Equal), KV7_NOT_FOUND);
  EXPECT_EQ(backwards.find({}, FreeCodeTime, Equal), KV7_NOT_FOUND);
  EXPECT_EQ(byNumber.find({}, FreeCodeNumber, Equal), KV7_NOT_FOUND);
  // Finds the right answer without an index: of the records behind the place reached, the one
  // nearest to it. 0 means that the end has been reached.
  const auto expected = [&](auto isBehind, auto isNearer) {
    const KV7_FREECODE* nearest = nullptr;
    for (const KV7_FREECODE& code : model) {
      if (isBehind(code) && (!nearest || isNearer(code, *nearest))) {
        nearest = &code;
      }
    }
    return nearest ? nearest->FCNum : 0;
  };
  const auto check = [](short status, std::uint32_t wanted, const KV7_FREECODE& record) {
    ASSERT_EQ(status, wanted != 0 ? KV7_OK : KV7_NO_MORE_RECORDS);
    if (wanted != 0) {
      ASSERT_EQ(record.FCNum, wanted);
    }
  };
  bool isFirst = true;
  // The bounds lie outside the times in use, so that the first step takes the first or last
  // record.
  double upper = 1e9;
  double lower = -1;
  std::uint32_t number = 0;
  for (int i = 0; i < 250; ++i) {
    std::uint32_t wanted = expected([&](const auto& code) { return code.Time > lower; },
                                    [](const auto& a, const auto& b) { return a.Time < b.Time; });
    ASSERT_NO_FATAL_FAILURE(check(forwards.read(isFirst ? First : Next), wanted, forwards.record));
    wanted = expected([&](const auto& code) { return code.Time < upper; },
                      [](const auto& a, const auto& b) { return a.Time > b.Time; });
    ASSERT_NO_FATAL_FAILURE(
        check(backwards.read(isFirst ? Last : Previous), wanted, backwards.record));
    wanted = expected([&](const auto& code) { return code.FCNum > number; },
                      [](const auto& a, const auto& b) { return a.FCNum < b.FCNum; });
    ASSERT_NO_FATAL_FAILURE(check(byNumber.read(isFirst ? First : Next), wanted, byNumber.record));
    isFirst = false;
    // The places are the keys as they were when delivered. If the record is then changed or
    // deleted, the iteration must still go on from the old key.
    lower = forwards.record.Time;
    upper = backwards.record.Time;
    number = byNumber.record.FCNum;

    // Also what the iterations stand on goes and gets other keys.
    for (int change = 0; change < 3; ++change) {
      // One change in four is aimed at the record on which `forwards` stands. If that one is gone,
      // the search gives model.size(), which the remainder turns into place 0.
      const std::size_t place =
          random() % 4 == 0
              ? static_cast<std::size_t>(
                    std::ranges::find(model, forwards.record.FCNum, &KV7_FREECODE::FCNum) -
                    model.begin()) %
                    model.size()
              : random() % model.size();
      switch (random() % 3) {
        case 0:
          newCode();
          break;
        case 1:
          ASSERT_EQ(KV7_DelByKey(job, model[place]), KV7_OK);
          model.erase(model.begin() + static_cast<std::ptrdiff_t>(place));
          break;
        default:
          // The new time is greater than those before or, negated, less than those before. A
          // record thus jumps ahead of one of the walks by time, and no two times become equal.
          model[place].Time = nextTime += 0.5;
          if (random() % 2 == 0) {
            model[place].Time = -nextTime;
          }
          ASSERT_EQ(KV7_Update(job, model[place]), KV7_OK);
      }
    }
  }
}

// A record gets another key while two iterations stand on it: the one that met it before goes on
// where it was then.
TEST_F(Searching, IterationsMeetOnARecordThatMoves) {
  for (const double time : {1.0, 2.0, 3.0}) {
    add(KV7_FREECODE{0, 0, time});
  }
  Iteration<KV7_FREECODE> before{job};
  Iteration<KV7_FREECODE> after{job};
  (void)before.find({}, FreeCodeTime, Equal);
  (void)after.find({}, FreeCodeTime, Equal);
  ASSERT_EQ(before.read(First), KV7_OK);
  KV7_FREECODE moved = before.record;
  moved.Time = 4;
  // The order by time is now 2, 3, 4, and the record just read has moved from the front to the
  // end.
  ASSERT_EQ(KV7_Update(job, moved), KV7_OK);
  ASSERT_EQ(after.read(Last), KV7_OK);
  ASSERT_EQ(after.record.FCNum, before.record.FCNum);
  // `before` met the record at time 1, so 2 comes next. Had it taken over the new key from
  // `after`, it would be at the end.
  ASSERT_EQ(before.read(Next), KV7_OK);
  EXPECT_EQ(before.record.Time, 2);

  const std::uint32_t first = addPoint("A");
  addPoint("B");
  addPoint("C");
  Iteration<KV7_PNTCOORD> points{job};
  // Two structures that show the same point, read through the same index. What one iteration
  // learns about the renamed point must not move the other.
  Iteration<KV7_PNTINFO> identities{job};
  (void)points.find({}, PointId, Equal);
  (void)identities.find({}, PointId, Equal);
  ASSERT_EQ(points.read(First), KV7_OK);
  KV7_PNTINFO renamed = points.record.info;
  ASSERT_EQ(renamed.APntNum, first);
  setText(renamed.PointID, "D");
  ASSERT_EQ(KV7_Update(job, renamed), KV7_OK);
  ASSERT_EQ(identities.read(Last), KV7_OK);
  ASSERT_EQ(identities.record.APntNum, first);
  // `points` met the point as "A" and goes on with "B", although it is called "D" by now and
  // stands at the end.
  ASSERT_EQ(points.read(Next), KV7_OK);
  EXPECT_STREQ(points.record.info.PointID, "B");
}

// An iteration that is given the number 0 would begin anew, again and again.
TEST_F(Searching, ADamagedNumberLeadsInNoCircle) {
  // The bytes of 0x01020304, the lowest first, as they stand in the file. It is the number of the
  // first of the three records below; the other two end in 05 and 06.
  const std::string number = "\x04\x03\x02\x01";
  for (const std::uint32_t last : {4U, 5U, 6U}) {
    add(KV7_FREECODE{0x01020300 + last, 0, double(last)});
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  Bytes bytes = getFile(directory + "Job.X03");
  int places = 0;
  for (auto at = bytes.begin();
       (at = std::search(at, bytes.end(), number.begin(), number.end())) != bytes.end(); ++places) {
    at = std::fill_n(at, 4, 0);
  }
  ASSERT_GE(places, 3);  // the record and its keys
  putFile(directory + "Job.X03", bytes);
  for (const KV7_KEYTYPE key : {FreeCodeNumber, FreeCodeTime}) {
    Iteration<KV7_FREECODE> codes{open("Job")};
    (void)codes.find({}, key, Equal);
    ASSERT_EQ(codes.read(First), KV7_OK);
    // The record with number 0 is passed over: reading starts with time 5, and after 6 comes the
    // end.
    EXPECT_EQ(codes.record.Time, 5);
    EXPECT_EQ(codes.read(Next), KV7_OK);
    EXPECT_EQ(codes.read(Next), KV7_NO_MORE_RECORDS);
    EXPECT_EQ(KV7_Close(codes.job), KV7_OK);
  }
}

// The key of a record, or the record itself, is damaged: it then has another key than its index.
TEST_F(Searching, ADamagedKeyHoldsNoIterationUp) {
  for (const char* id : {"AAA1", "AAA2", "AAA3"}) {
    addPoint(id);
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X01";
  const Bytes sound = getFile(path);
  const std::string id = "AAA3";
  int places = 0;
  // Each round damages one occurrence in a fresh copy of the sound file, so that the entry and the
  // record part ways one at a time.
  for (auto at = sound.begin();
       (at = std::search(at, sound.end(), id.begin(), id.end())) != sound.end(); ++at, ++places) {
    Bytes damaged = sound;
    // "AAA3" becomes "AAA4", which differs from its counterpart but keeps its place in the order.
    damaged[static_cast<std::size_t>(at - sound.begin()) + 3] = '4';
    putFile(path, damaged);
    const short handle = open("Job");
    const auto expectEnd = [&](auto iteration) {
      (void)iteration.find({}, PointId, Equal);
      EXPECT_EQ(iteration.read(First), KV7_OK);
      int behind = 0;
      // The limit of 5 ends the loop if the walk goes in a circle. With three points no more than
      // two can follow the first.
      while (behind < 5 && iteration.read(Next) == KV7_OK) {
        ++behind;
      }
      EXPECT_LE(behind, 2);
    };
    expectEnd(Iteration<KV7_PNTCOORD>{handle});
    expectEnd(Iteration<KV7_PNTINFO>{handle});
    EXPECT_EQ(KV7_Close(handle), KV7_OK);
  }
  EXPECT_GE(places, 2);
}

TEST_F(Searching, SessionsAreReadFromTheLastOne) {
  // Sessions are read without a state of the caller: the job itself keeps the place and the order.
  KV7_SESSIONINFO session;
  EXPECT_EQ(KV7_Read(job, session, First), KV7_NO_MORE_RECORDS);
  // These get the numbers 1, 2 and 3, so that order by name (a, b, c) and order by number (b, c,
  // a) can be told apart.
  for (const char* name : {"b", "c", "a"}) {
    KV7_SESSIONINFO added{0, 0, 0, {}};
    setText(added.name, name);
    add(added);
  }
  EXPECT_EQ(KV7_Close(job), KV7_OK);
  const short again = open("Job");
  EXPECT_EQ(KV7_Read(again, session, Current), KV7_OK);
  const auto read = [&](KV7_SEQUENCE sequence) {
    return KV7_Read(again, session, sequence) == KV7_OK ? std::string(session.name) : "";
  };
  EXPECT_EQ(read(First), "a");
  EXPECT_EQ(read(Next), "b");
  EXPECT_EQ(read(Next), "c");
  EXPECT_EQ(read(Next), "");
  // The place stayed on "c" when Next found nothing.
  EXPECT_EQ(read(Previous), "b");
  KV7_SESSIONINFO wanted{2};
  ASSERT_EQ(KV7_Find(again, wanted, SessionNumber, Equal), KV7_OK);
  EXPECT_STREQ(wanted.name, "c");
  EXPECT_EQ(read(Next), "a");  // now by numbers
  KV7_PNTCOORD point;
  setText(point.info.PointID, "P");
  point.coord.session = 1;  // which counts it
  ASSERT_EQ(KV7_Add(again, point, nullptr, nullptr), KV7_OK);
  // The addition has changed session 1 while the job stood on session 3. That must not move the
  // place, nor change the order: Previous then gives session 2.
  EXPECT_EQ(read(Current), "a");
  EXPECT_EQ(read(Previous), "c");
  wanted = {0, 0, 0, "b"};
  // The search by name finds "c" and also returns to the order of names, in which "b" comes before
  // it.
  ASSERT_EQ(KV7_Find(again, wanted, SessionName, Greater), KV7_OK);
  EXPECT_EQ(read(Previous), "b");
  wanted.number = 0;
  EXPECT_EQ(KV7_Find(again, wanted, SessionNumber, Equal), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_Find(again, wanted, PointId, Equal), KV7_BAD_KEY_TYPE);
}

// ---- Filters

class Filtering : public Searching {
protected:
  /// Results with a block each, the flags are their sequence numbers.
  void addResults(int amount) {
    char block[100] = "block";
    for (int i = 0; i < amount; ++i) {
      // Sequence number, flags and time are all `i`, so a test can tell from the record how far a
      // reading has come.
      add(KV7_PNT_RESULTS{0, application, 0, std::uint32_t(i), std::uint16_t(i), double(i), "role",
                          sizeof block, block});
    }
  }
  std::uint32_t application = addApplication();
};

TEST_F(Filtering, AConditionOfEachKind) {
  const std::uint32_t other = addApplication(2);
  const std::uint32_t points[] = {addPoint("P"), addPoint("Q")};
  // The flags are 1, 3 and 7, in bits 001, 011 and 111, with the sequence numbers 1, 2 and 3. Mask
  // 6 thus meets none, one and both of its bits.
  const KV7_PNT_RESULTS results[] = {{0, application, points[0], 1, 1, 1, "first"},
                                     {0, application, points[1], 2, 3, 2, "second"},
                                     {0, other, points[0], 3, 7, 3, "first"}};
  for (const KV7_PNT_RESULTS& result : results) {
    add(result);
  }
  struct Case {
    KV7_PNTRESFILTER filter;
    std::vector<std::uint32_t> passes;  // sequence numbers
  };
  // After the role come two pairs of mode and mask: bits that must be set and bits that must not.
  // With mode 0 the mask does not count, so in the last case the 6 and the 1 change nothing.
  const Case cases[] = {
      {{}, {1, 2, 3}},
      {{application}, {1, 2}},
      {{0, points[0]}, {1, 3}},
      {{0, 0, "first"}, {1, 3}},
      {{0, 0, "first of all"}, {}},
      {{0, 0, "", 1, 3}, {2, 3}},        // all of the bits
      {{0, 0, "", 2, 6}, {2, 3}},        // one of them
      {{0, 0, "", 0, 0, 1, 6}, {1, 2}},  // not all of them
      {{0, 0, "", 0, 0, 2, 6}, {1}},     // none of them
      {{0, 0, "", 0, 6, 0, 1}, {1, 2, 3}},
  };
  for (const Case& one : cases) {
    ASSERT_EQ(KV7_SetFilter(job, one.filter), KV7_OK);
    // The filter must pass the same records whichever index is read. They come in different
    // orders, hence the sorting.
    for (const KV7_KEYTYPE key :
         {PointResultNumber, PointResultPoint, PointResultRole, ApplicationAndTime}) {
      SCOPED_TRACE(std::to_string(&one - cases) + " by " + std::to_string(int(key)));
      Iteration<KV7_PNT_RESULTS> iteration{job};
      (void)iteration.find({}, key, Equal);
      auto found = iteration.all(First, [](const auto& result) { return result.SqN; });
      std::ranges::sort(found);
      EXPECT_EQ(found, one.passes);
      // Backwards the same number has to pass as forwards.
      EXPECT_EQ(iteration.all(Last, [](const auto& result) { return result.SqN; }).size(),
                one.passes.size());
    }
  }
  EXPECT_EQ(KV7_SetPntResFilterActive(job, 0), KV7_OK);
  Iteration<KV7_PNT_RESULTS> iteration{job};
  EXPECT_EQ(iteration.all(First, [](const auto& result) { return result.SqN; }).size(), 3U);
}

TEST_F(Filtering, OtherClasses) {
  for (const std::uint32_t type : {5U, 6U, 7U}) {
    KV7_APPLICATION typed;
    setText(typed.ApplID, "A");
    typed.Type = type;
    // Types 5 and 7 get 1 and type 6 gets 0, so that the second condition can split the types of
    // the first.
    typed.DomK = static_cast<std::uint8_t>(type % 2);
    add(typed);
  }
  Iteration<KV7_APPLICATION> applications{job};
  const auto types = [&](const KV7_APPLFILTER& filter) {
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    (void)applications.find({}, ApplicationType, Equal);
    return applications.all(First, [](const auto& found) { return found.Type; });
  };
  using Types = std::vector<std::uint32_t>;
  // Mode 1 passes the listed types and mode 2 those not listed. The 0 in the results is the
  // application of the fixture, whose type was not set. With mode 0 or an empty list the condition
  // falls away.
  EXPECT_EQ(types({1, 2, {5, 7}}), (Types{5, 7}));
  EXPECT_EQ(types({2, 2, {5, 7}}), (Types{0, 6}));
  EXPECT_EQ(types({1, 0, {5, 7}}), (Types{0, 5, 6, 7}));
  EXPECT_EQ(types({0, 2, {5, 7}}), (Types{0, 5, 6, 7}));
  // Both conditions have to hold: types 5 and 6 are let in, and then 5 is rejected for its 1 in
  // `DomK`.
  EXPECT_EQ(types({1, 2, {5, 6}, 2, 1, {1}}), (Types{6}));

  // A filter that is refused leaves the old one, switched on.
  KV7_APPLFILTER tooMany{1, 65, {}};
  // Switched off first, so that the 1 read below shows that the refused calls have switched it on.
  EXPECT_EQ(KV7_SetApplFilterActive(job, 0), KV7_OK);
  EXPECT_EQ(KV7_SetFilter(job, tooMany), KV7_INVALID_DATA);
  EXPECT_EQ(KV7_SetFilter(job, KV7_APPLFILTER{3}), KV7_INVALID_DATA);
  std::uint16_t isOn = 0;
  EXPECT_EQ(KV7_GetApplFilterActive(job, isOn), KV7_OK);
  EXPECT_EQ(isOn, 1);
  KV7_APPLFILTER kept;
  EXPECT_EQ(KV7_GetFilter(job, kept), KV7_OK);
  // The 6 comes from the last filter that was accepted, {5, 6}.
  EXPECT_EQ(kept.types[1], 6U);
  EXPECT_EQ(KV7_ClearFilter(job, Application), KV7_OK);
  EXPECT_EQ(KV7_GetFilter(job, kept), KV7_OK);
  EXPECT_EQ(kept.typeCount, 0U);
  // Free codes have no filter, which is told apart from a number that is no record type.
  EXPECT_EQ(KV7_ClearFilter(job, FreeCode), KV7_NOT_OFFERED);
  EXPECT_EQ(KV7_ClearFilter(job, KV7_RECTYPE(81)), KV7_OUT_OF_RANGE);

  KV7_CODEGROUP group;
  setText(group.CGrpName, "group");
  const std::uint32_t groups[] = {add(group)};
  for (int i = 0; i < 4; ++i) {
    KV7_CODE_DESCRIPTOR code;
    code.CDeID[0] = static_cast<char>('A' + i);
    // A and B are in the group, C and D in none; B and D have use 1. Leaving out the group and
    // asking for use 1 therefore leaves D alone.
    code.CDeGrpNum = i < 2 ? groups[0] : 0;
    code.CDeIntUse = static_cast<std::uint8_t>(i % 2);
    code.CDeSCut = 0x7FFFFFFF;
    add(code);
  }
  Iteration<KV7_CODE_DESCRIPTOR> codes{job};
  const auto ids = [&](const KV7_CODEDESCRFILTER& filter, KV7_KEYTYPE key) {
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    (void)codes.find({}, key, Equal);
    std::string all;
    for (const char id : codes.all(First, [](const auto& found) { return found.CDeID[0]; })) {
      all += id;
    }
    return all;
  };
  for (const KV7_KEYTYPE key : {CodeDescriptorNumber, CodeDescriptorId, CodeDescriptorGroup}) {
    EXPECT_EQ(ids({1, 1, groups}, key), "AB");
    EXPECT_EQ(ids({2, 1, groups, 1, 1, {1}}, key), "D");
  }
}

TEST_F(Filtering, ASearchPassesOverWhatIsRejected) {
  for (const double time : {1.0, 2.0, 2.0, 2.0, 3.0}) {
    KV7_APPLICATION timed;
    setText(timed.ApplID, "A");
    timed.CTime = time;
    timed.Type = count(Application);  // 1 to 5; the first application has time 1 and type 0
    add(timed);
  }
  const auto find = [&](const std::vector<std::uint32_t>& rejected, double time,
                        KV7_COMPTYPE comparison) {
    // Mode 2 rejects the listed types and passes the rest.
    KV7_APPLFILTER filter{2, static_cast<std::uint16_t>(rejected.size()), {}};
    std::ranges::copy(rejected, filter.types);
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    Iteration<KV7_APPLICATION> found{job};
    KV7_APPLICATION wanted;
    wanted.CTime = time;
    const short status = found.find(wanted, ApplicationTime, comparison);
    EXPECT_EQ(found.state.index, 2);
    // A failure comes back as the negated status, so that one number tells both results apart.
    return status == KV7_OK ? static_cast<int>(found.record.Type) : -status;
  };
  EXPECT_EQ(find({}, 2, Equal), 2);
  EXPECT_EQ(find({2}, 2, Equal), 3);  // the next one with the same time
  EXPECT_EQ(find({2, 3, 4}, 2, Equal), -KV7_NOT_FOUND);
  // With all three of time 2 rejected, the search goes on in the direction of the comparison: up
  // to type 5 or, for LessOrEqual, down to type 1, the later of the two with time 1.
  EXPECT_EQ(find({2, 3, 4}, 2, GreaterOrEqual), 5);
  EXPECT_EQ(find({2, 3, 4}, 2, LessOrEqual), 1);
  // Type 4 still has the wanted time, so it comes before the lesser ones although two equal ones
  // were rejected.
  EXPECT_EQ(find({2, 3}, 2, LessOrEqual), 4);
  EXPECT_EQ(find({0, 1}, 2, Less), -KV7_NOT_FOUND);

  KV7_CODE_DESCRIPTOR code;
  code.CDeSCut = 0x7FFFFFFF;
  // Each of A and B exists twice, first with use 1 and then with use 2. The filter passes use 2
  // only.
  for (const std::uint8_t use : {1, 2}) {
    code.CDeIntUse = use;
    for (const char id : {'A', 'B'}) {
      code.CDeID[0] = id;
      add(code);
    }
  }
  KV7_CODEDESCRFILTER filter{.intendedUseMode = 1, .intendedUseCount = 1, .intendedUses = {2}};
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  Iteration<KV7_CODE_DESCRIPTOR> codes{job};
  KV7_CODE_DESCRIPTOR wanted;
  setText(wanted.CDeID, "B");
  // The first "B" is rejected. The search has to try the second "B" before it goes down to "A".
  ASSERT_EQ(codes.find(wanted, CodeDescriptorId, LessOrEqual), KV7_OK);
  EXPECT_STREQ(codes.record.CDeID, "B");
}

TEST_F(Filtering, AUsageTimeMayDifferALittle) {
  std::uint32_t group = 0;
  for (const double time : {1.0, 1.0000005, 2.0, 2.00001}) {
    KV7_CODE_DESCRIPTOR code;
    setText(code.CDeID, std::to_string(time * 1e7));
    code.CDeUsageT = time;
    code.CDeSCut = 0x7FFFFFFF;
    // Gives 0, 1, 0, 1, so the filter below rejects the exact times 1.0 and 2.0 and leaves their
    // neighbours.
    code.CDeIntUse = static_cast<std::uint8_t>(group++ % 2);
    add(code);
  }
  KV7_CODEDESCRFILTER filter;
  filter.intendedUseMode = 1;
  filter.intendedUseCount = 1;
  filter.intendedUses[0] = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  Iteration<KV7_CODE_DESCRIPTOR> codes{job};
  KV7_CODE_DESCRIPTOR wanted;
  wanted.CDeUsageT = 1;
  EXPECT_EQ(codes.find(wanted, CodeDescriptorUsageTime, Equal), KV7_OK);
  // 1.0000005 is 0.0000005 away and counts as equal. 2.00001 is 0.00001 away, which is too much.
  EXPECT_EQ(codes.record.CDeUsageT, 1.0000005);
  wanted.CDeUsageT = 2;
  EXPECT_EQ(codes.find(wanted, CodeDescriptorUsageTime, Equal), KV7_NOT_FOUND);
}

TEST_F(Filtering, TheScanAllowance) {
  addResults(250);
  KV7_PNTRESFILTER filter;
  filter.positiveMode = 1;
  // The flags run from 0 to 249 and never have this bit, so each record is rejected and the
  // allowance is used up.
  filter.positiveMask = 0x8000;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  Iteration<KV7_PNT_RESULTS> results{job};
  (void)results.find({}, PointResultRole, Equal);
  EXPECT_EQ(results.read(First, 1), KV7_SCAN_ALLOWANCE_USED);
  EXPECT_EQ(results.record.SqN, 100U);  // the 101st
  EXPECT_EQ(results.record.blobSize, 100);
  // A record also comes with its block when the allowance ends the reading, and the caller has to
  // free it. A second time is refused.
  EXPECT_EQ(KV7_FreeBlobMemory(job, results.record), KV7_OK);
  EXPECT_EQ(KV7_FreeBlobMemory(job, results.record), KV7_INVALID_DATA);
  EXPECT_EQ(results.read(Next, 1), KV7_SCAN_ALLOWANCE_USED);
  // Another 100 records, 101 to 200, were passed over. Only 48 are left behind this one, so the
  // next reading reaches the end before the allowance does.
  EXPECT_EQ(results.record.SqN, 201U);
  EXPECT_EQ(KV7_FreeBlobMemory(job, results.record), KV7_OK);
  EXPECT_EQ(results.read(Next, 1), KV7_NO_MORE_RECORDS);
  EXPECT_EQ(results.record.SqN, 201U);

  // A search is limited in the same way and leaves the state where it stopped, so that reading can
  // go on from there.
  EXPECT_EQ(results.find({0, application, 0, 0, 0, 0, "role"}, PointResultRole, GreaterOrEqual, 1),
            KV7_SCAN_ALLOWANCE_USED);
  EXPECT_EQ(results.state.recordNumber, results.record.PRNum);
  EXPECT_EQ(KV7_FreeBlobMemory(job, results.record), KV7_OK);
  // Allowance 0 sets no limit: the rest is read through in one call.
  EXPECT_EQ(results.read(Next, 0), KV7_NO_MORE_RECORDS);
}

TEST_F(Filtering, ReadingLeavesNoMemoryBehind) {
  constexpr int amount = 100;
  addResults(amount);
  const auto readAll = [&](std::uint16_t mask) {
    // All bits of the mask are required: mask 0 passes each record, and 0x8000 none, as the flags
    // end at 99.
    EXPECT_EQ(KV7_SetFilter(job, KV7_PNTRESFILTER{0, 0, "", 1, mask}), KV7_OK);
    Iteration<KV7_PNT_RESULTS> results{job};
    int delivered = 0;
    short status = results.read(First);
    for (; status == KV7_OK; status = results.read(Next)) {
      // Delivered blocks are freed by the caller. Those of rejected records never get here, so the
      // library has to free them itself.
      EXPECT_EQ(KV7_FreeBlobMemory(job, results.record), KV7_OK);
      ++delivered;
    }
    return delivered;
  };
  // Both readings run once before the measurement, so that memory taken once and kept does not
  // count.
  EXPECT_EQ(readAll(0), amount);
  EXPECT_EQ(readAll(0x8000), 0);
  const auto before = mallinfo2().uordblks;
  for (int i = 0; i < 1000; ++i) {
    ASSERT_EQ(readAll(0), amount);
    ASSERT_EQ(readAll(0x8000), 0);
  }
  // One block of 100 bytes lost in each of the 1000 rounds would already make 100,000 bytes.
  EXPECT_LT(mallinfo2().uordblks, before + 10'000);
}

// An iteration that has lost its place finds it by the key of its record. Where damage has parted a
// record from its entry, or the entries are out of order, it must not come to the same records for
// ever.
TEST_F(Searching, NoWalkThroughADamagedIndexIsEndless) {
  constexpr int points = 60;
  for (int i = 0; i < points; ++i) {
    // 7 and 60 have no common factor, so each name from P0 to P59 comes once, but out of order:
    // P0, P7, P14 and so on.
    addPoint("P" + std::to_string(i * 7 % points));
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X01";
  const Bytes sound = getFile(path);
  int errors = 0;
  const auto walk = [&](const Bytes& damaged) {
    putFile(path, damaged);
    const short handle = open("Job");
    for (const std::uint16_t index : {1, 4, 19}) {
      for (const bool beginsAnotherWalk : {false, true}) {
        // Names the index directly, with no record yet, so the walk needs no search to begin.
        const KV7_ITERATORSTATE start{.recordNumber = 0, .index = index, .search = 0};
        Iteration<KV7_PNTCOORD> all{handle, {}, start};
        KV7_PNTCOORD wanted;
        wanted.info.APntNum = 1;
        int delivered = 0;
        short status = all.read(First);
        // The second limit only ends a walk that goes in circles. The check below is stricter: no
        // more records than there are points.
        for (; status == KV7_OK && delivered <= 2 * points; ++delivered) {
          // Another iteration comes between each two steps, so that the file no longer stands
          // where `all` left it and `all` has to find its place again.
          Iteration<KV7_PNTCOORD> other{handle, {}, start};
          (void)(beginsAnotherWalk ? other.read(First) : other.find(wanted, PointNumber, Equal));
          status = all.read(Next);
        }
        EXPECT_LE(delivered, points) << index;
        // Counts the walks that ended because the damage was noticed. The check after the first
        // series wants at least one, to show that the changes hit something that matters.
        errors += status == KV7_INVALID_DATA ? 1 : 0;
      }
    }
    (void)KV7_Close(handle);
  };
  // Changes one bit in every 61st byte and leaves the first 1024 bytes alone. Each round starts
  // from the sound file.
  for (std::size_t place = 1024; place < sound.size(); place += 61) {
    SCOPED_TRACE(place);
    Bytes damaged = sound;
    damaged[place] ^= 4;
    walk(damaged);
  }
  EXPECT_GT(errors, 0);
  for (std::size_t from = 1024; from < sound.size(); from += 1024) {
    // Puts each block of 1024 bytes in the place of each other one. Its entries then stand twice
    // or out of order, and links between blocks may lead back.
    for (std::size_t to = 1024; to < sound.size(); to += 1024) {
      SCOPED_TRACE(std::to_string(from) + " to " + std::to_string(to));
      Bytes damaged = sound;
      std::copy_n(sound.begin() + static_cast<std::ptrdiff_t>(from), 1024,
                  damaged.begin() + static_cast<std::ptrdiff_t>(to));
      walk(damaged);
    }
  }
}

}  // namespace
}  // namespace surveyjob::test
