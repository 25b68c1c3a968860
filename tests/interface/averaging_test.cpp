// Points that were measured several times are averaged through handles.
#include <gtest/gtest.h>

#include <vector>

#include "interface/stored_job.h"
#include "object_layer/measured_point.h"
#include "object_layer/survey/abstract_point.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

/// A list as a program makes it for itself.
class OwnList : public DbAveragePointListI {
public:
  // Like the other overrides, this only hands the call on to a list of the library. The manager
  // thus meets a foreign class whose behaviour is known.
  void AddEntry(DbAveragePointListEntryC* entry) override { entries_.AddEntry(entry); }
  DbAveragePointListEntryC* GetFirstEntry() override { return entries_.GetFirstEntry(); }
  DbAveragePointListEntryC* GetCurrentEntry() override { return entries_.GetCurrentEntry(); }
  DbAveragePointListEntryC* GetNextEntry() override { return entries_.GetNextEntry(); }
  DbAveragePointListEntryC* GetPreviousEntry() override { return entries_.GetPreviousEntry(); }
  bool IsAtBegin() override { return entries_.IsAtBegin(); }
  bool IsAtEnd() override { return entries_.IsAtEnd(); }
  DbAveragePointListEntryC* RemoveCurrentEntry() override { return entries_.RemoveCurrentEntry(); }
  void RemoveAll() override { entries_.RemoveAll(); }
  std::uint32_t GetSize() const override { return entries_.GetSize(); }
  // Gives out the implementation of the inner list, so whoever works on that sees the same entries
  // as the calls above.
  AveragePointListI* GetImplVirtual() const override { return entries_.GetImplVirtual(); }

private:
  DbSimpleAveragePointListC entries_;
};

SDI::PositionC positionOf(const MeasuredPoint& measured) {
  return SDI::PositionC(new PositionC(measured.position));
}
double northingOf(const DbTechnicalPointRefC& point) {
  return point->GetPosition().GetImpl()->point.x;
}

class Averaging : public StoredJobTest {
protected:
  Averaging() {
    // A mark to recognise the prototype by: the average point found after reopening must carry the
    // same status.
    prototype.ModifyStatus(0x40, 0);
    // The manager is given addresses of other members. It is declared after them and so is
    // destroyed first.
    manager.SetAveragePointPrototype(&prototype);
    manager.SetConverter(&converter);
    manager.SetDatabase(&job->database);
  }

  /// Stores the positions of one point; the first one comes back.
  DbTechnicalPointRefC store(const std::vector<MeasuredPoint>& positions) {
    DbTechnicalPointRefC first;
    commit([&] {
      // All positions are tied to this one abstract point, which is what makes them measurements
      // of the same point.
      const d_RefC<AbstractPointC> point(
          createObject<AbstractPointC>(job->database.GetImpl(), L"P1"));
      for (const MeasuredPoint& each : positions) {
        auto* const position = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
        *position->GetImpl() = each.make();
        position->GetImpl()->setAbstractPoint(point);
        if (first.IsNull()) {
          first = position;
        }
      }
    });
    return first;
  }
  // Counts measured and average points alike. It commits a transaction of its own, so it is called
  // outside of any other.
  std::uint32_t stored() {
    std::uint32_t count = 0;
    commit([&] { count = DbTechnicalPointExtentC(&job->database).Cardinality(); });
    return count;
  }

  CVT::ConverterC converter;
  DbTechnicalPointC prototype;
  DbAverageManagerC manager;
};

using Point = MeasuredPoint;

}  // namespace

TEST_F(Averaging, KeepsAnAveragePoint) {
  DbSimpleAveragePointListC simple;
  OwnList own;
  const DbTechnicalPointRefC point = store({Point(1, 2, 5).at(1), Point(1.04, 2, 5).at(2)});
  DbTechnicalPointRefC average;
  // The second round finds the average of the first and updates it. The number stored stays at 3,
  // two measured and one average, whichever kind of list is used.
  for (DbAveragePointListI* const list :
       {static_cast<DbAveragePointListI*>(&simple), static_cast<DbAveragePointListI*>(&own)}) {
    manager.SetAveragePointList(list);
    // Compares the implementations, since the handle given back need not be the object that was
    // set.
    EXPECT_EQ(manager.GetAveragePointList()->GetImplVirtual(), list->GetImplVirtual());
    average = manager.MaintainAveragePoint(point);
    // The manager leaves the list empty when it is done.
    EXPECT_EQ(list->GetSize(), 0u);
    EXPECT_EQ(stored(), 3u);
  }
  manager.SetAveragePointPrototype(nullptr);
  // The average is made after a prototype, so without one the call is refused.
  EXPECT_EQ(errorOf([&] { manager.MaintainAveragePoint(point); }), ERR_Null_Pointer);

  manager.SetAveragePointPrototype(&prototype);
  commit([&] {
    // Maintaining the average cannot be done inside an open transaction. Recalculating the
    // position, just below, can.
    EXPECT_EQ(errorOf([&] { manager.MaintainAveragePoint(point); }), ERR_Transaction_Active);
    SDI::PositionC mean;
    DbAverageManagerC::CalcInfoT information;
    manager.RecalcAveragePosition(*point.Ptr(), &mean, &information);
    // (1 + 1.04) / 2 = 1.02, from both positions.
    EXPECT_NEAR(mean.GetImpl()->point.x, 1.02, 1e-9);
    EXPECT_EQ(information.ulNumUsed, 2u);
    EXPECT_EQ(manager.GetAveragePoint(&job->database, point.Ptr()).Ptr(), average.Ptr());
  });

  // The average must now come from storage, found by name alone.
  reopen();
  commit([&] {
    const auto found = manager.GetAveragePoint(&job->database, L"P1", {});
    EXPECT_NEAR(northingOf(found), 1.02, 1e-9);
    EXPECT_EQ(found->GetStatus(), 0x40u);
  });
}

// What a program does that shows the positions and lets the user decide.
TEST_F(Averaging, TellsHowFarEachPositionIsFromTheMean) {
  const DbTechnicalPointRefC point =
      store({Point(1, 2, 5).at(1), Point(1.04, 2, 5).at(2), Point(4.02, 6, 7).at(3)});
  commit([&] {
    OwnList list;
    ASSERT_EQ(manager.BuildAvrgPointList(&job->database, point.Ptr(), &list, true, nullptr, true),
              3u);
    // The list runs from the newest time to the oldest, so the third position comes first.
    DbAveragePointListEntryC* const newest = list.GetFirstEntry();
    EXPECT_EQ(newest->GetTimeStamp(), 3);
    // Takes the far position out of the mean for now. The technical point keeps its own status
    // until the change is transferred at the end.
    newest->SetTempAveragingStatus(1);
    EXPECT_TRUE(newest->DiffersTempStatusFromOrigStatus());
    EXPECT_EQ(manager.CountEntriesWithModifiedStatus(&list), 1u);

    // The order matters from here: choose a system, bring the entries into it, then average them.
    // The differences checked below are there only after that.
    const SDI::CoordinateReferenceSystemC target = manager.AutoDetermineTargetCRS(&list, nullptr);
    EXPECT_EQ(target.GetImpl()->systemKind, 3u);
    EXPECT_EQ(manager.HomogenizeAvrgPointList(&list, target), 0u);
    SDI::PositionC mean;
    DbAverageManagerC::CalcInfoT information;
    ASSERT_TRUE(manager.CalculateAveragePosition(&list, &mean, &information));
    // Two of three entries count: (1 + 1.04) / 2. With 4.02 included it would be 2.02.
    EXPECT_NEAR(mean.GetImpl()->point.x, 1.02, 1e-9);
    EXPECT_EQ(information.ulNumEntries, 3u);
    EXPECT_EQ(information.ulNumUsed, 2u);

    // Differences are mean minus position: 1.02 - 4.02 = -3, 2 - 6 = -4 and 5 - 7 = -2. The
    // distance in the plane is the root of 9 + 16, which is 5. An entry left out of the mean gets
    // them as well.
    EXPECT_NEAR(newest->GetDiffOrd1(), -3, 1e-9);
    EXPECT_NEAR(newest->GetDiffOrd2(), -4, 1e-9);
    EXPECT_NEAR(newest->GetDiffOrd3(), -2, 1e-9);
    EXPECT_NEAR(newest->GetDiffPos(), 5, 1e-9);
    EXPECT_NEAR(newest->GetDiffHgt(), -2, 1e-9);
    EXPECT_EQ(newest->GetAveragingResultState(), 6u);
    // Sets the list back to its start, so that the next entry is the one of time 2: 1.02 - 1.04 =
    // -0.02.
    list.GetFirstEntry();
    EXPECT_NEAR(list.GetNextEntry()->GetDiffOrd1(), -0.02, 1e-9);

    // Only the entry whose temporary status differs from the original is written, hence 1.
    EXPECT_EQ(manager.TransferTempStatusToTechPoints(&list), 1u);
    EXPECT_EQ(newest->GetTechPoint()->GetAveragingStatus(), 1u);
  });
}

TEST_F(Averaging, OfOneSystemLeavesOutTheOthers) {
  // The second position lies in datum 2, the other two in datum 1.
  const DbTechnicalPointRefC point =
      store({Point(1, 2, 5).at(1), Point(3, 2, 5).at(2).in(3, 2, 1), Point(1.04, 2, 5).at(3)});
  DbSimpleAveragePointListC list;
  manager.SetAveragePointList(&list);
  manager.SetDoHomogenousAveraging(true);
  const DbTechnicalPointRefC average = manager.MaintainAveragePoint(point);
  commit([&] {
    // Only the two positions of one system are used. All three together would give 5.04 / 3 =
    // 1.68.
    EXPECT_NEAR(northingOf(average), 1.02, 1e-9);
    const auto in = [&](std::uint32_t datum) {
      return manager.GetAveragePoint(
          &job->database, L"P1",
          SDI::CoordinateReferenceSystemC(new CoordinateReferenceSystemC(3, datum, 1)));
    };
    EXPECT_EQ(in(1).Ptr(), average.Ptr());
    // While averaging keeps to one system, a search in another finds nothing. Once that is
    // switched off, the same search returns the average of datum 1.
    EXPECT_TRUE(in(2).IsNull());
    manager.SetDoHomogenousAveraging(false);
    EXPECT_EQ(in(2).Ptr(), average.Ptr());
    const auto countIn = [&](const DbTechPointCoordinateSystemFilterC* constraints) {
      // The list is used for several counts, and entries of the last one would be counted again.
      list.RemoveAll();
      return manager.BuildAvrgPointList(&job->database, point.Ptr(), &list, true, constraints,
                                        false);
    };
    // Four points are stored by now, but the average itself does not go into the list.
    EXPECT_EQ(countIn(nullptr), 3u);
    const SDI::CoordinateReferenceSystemC other(new CoordinateReferenceSystemC(3, 2, 1));
    const DbTechPointCoordinateSystemFilterC constraints(other, false, false, false);
    // Only the position in datum 2 meets the constraint.
    EXPECT_EQ(countIn(&constraints), 1u);
  });
}

TEST_F(Averaging, HasSettings) {
  // A manager of its own, as the one of the fixture has already been given a prototype, a
  // converter and a database.
  DbAverageManagerC fresh;
  EXPECT_EQ(fresh.GetPreferredDatum(), 1u);
  EXPECT_FALSE(fresh.GetDoHomogenousAveraging());
  EXPECT_FALSE(fresh.GetUseFixedWeights());
  EXPECT_EQ(fresh.GetAvgLimitHorDist(), 0.1);
  EXPECT_EQ(fresh.GetAvgLimitVertDist(), 0.1);
  EXPECT_EQ(fresh.GetConverter(), nullptr);
  EXPECT_EQ(fresh.GetDatabase(), nullptr);
  EXPECT_EQ(fresh.GetAveragePointPrototype(), nullptr);
  EXPECT_EQ(fresh.GetTargetCrsConstraints(), nullptr);
  EXPECT_EQ(fresh.GetAveragePointList(), nullptr);

  DbTechPointCoordinateSystemFilterC constraints;
  manager.SetTargetCRSConstraints(&constraints);
  manager.SetPreferredDatum(5);
  manager.SetUseFixedWeights(true);
  manager.SetAvgLimitHorDist(0.5);
  manager.SetAvgLimitVertDist(0.25);
  // Here and below implementations are compared, as a getter may answer with another handle to the
  // same object.
  EXPECT_EQ(manager.GetTargetCrsConstraints()->GetImpl(), constraints.GetImpl());
  EXPECT_EQ(manager.GetPreferredDatum(), 5u);
  EXPECT_TRUE(manager.GetUseFixedWeights());
  EXPECT_EQ(manager.GetAvgLimitHorDist(), 0.5);
  EXPECT_EQ(manager.GetAvgLimitVertDist(), 0.25);
  EXPECT_EQ(manager.GetConverter(), &converter);
  EXPECT_EQ(manager.GetDatabase()->GetImpl(), job->database.GetImpl());
  EXPECT_EQ(manager.GetAveragePointPrototype()->GetImpl(), prototype.GetImpl());

  // Assignment carries nothing over: the preferred datum stays 1 although the other manager has 5.
  fresh = manager;
  EXPECT_EQ(fresh.GetPreferredDatum(), 1u);
  // A copied manager has no implementation behind it, so even a plain getter reports a null
  // pointer.
  EXPECT_EQ(errorOf([&] { DbAverageManagerC(manager).GetPreferredDatum(); }), ERR_Null_Pointer);
}

TEST_F(Averaging, HasEntriesWithValues) {
  *prototype.GetImpl() = Point(1, 2, 3).at(4).forced().make();
  // The entry takes its time, status and positions from the point it is made for.
  DbAveragePointListEntryC entry(&prototype);
  // The entry refers to the same point and does not hold a copy, which is why implementations are
  // compared.
  EXPECT_EQ(entry.GetTechPoint().Ptr()->GetImpl(), prototype.GetImpl());
  EXPECT_EQ(entry.GetTimeStamp(), 4);
  EXPECT_EQ(entry.GetOrigAveragingStatus(), 2u);
  EXPECT_EQ(entry.GetTempAveragingStatus(), 2u);
  // Until something is converted or set, all three positions are those of the point.
  for (const SDI::PositionC& position :
       {entry.GetOrigPosistion(), entry.GetHomoPosistion(), entry.GetCachePosistion()}) {
    EXPECT_EQ(position.GetImpl()->point.z, 3);
  }

  DbTechnicalPointC other;
  entry.SetTechPoint(&other);
  entry.SetOrigAveragingStatus(65535);
  entry.SetTempAveragingStatus(65535);
  entry.SetOrigPosistion(positionOf(Point(5, 0)));
  entry.SetHomoPosistion(positionOf(Point(6, 0)));
  entry.SetTimeStamp(7);
  entry.SetDiffOrd1(8);
  entry.SetDiffOrd2(9);
  entry.SetDiffOrd3(10);
  entry.SetDiffPos(11);
  entry.SetDiffHgt(12);
  entry.SetAveragingResultState(0x80000000);
  entry.SetAveragingInternalState(0x40000000);
  // The loop below asks both entries the same questions, so a value lost in copying is noticed.
  DbAveragePointListEntryC copy(entry);
  for (const DbAveragePointListEntryC* const each : {&entry, &copy}) {
    EXPECT_EQ(each->GetTechPoint().Ptr()->GetImpl(), other.GetImpl());
    EXPECT_EQ(each->GetOrigAveragingStatus(), 65535u);
    // Both statuses were set to the same number, so they do not count as different.
    EXPECT_FALSE(each->DiffersTempStatusFromOrigStatus());
    EXPECT_EQ(each->GetOrigPosistion().GetImpl()->point.x, 5);
    EXPECT_EQ(each->GetHomoPosistion().GetImpl()->point.x, 6);
    EXPECT_EQ(each->GetTimeStamp(), 7);
    EXPECT_EQ(each->GetDiffOrd1(), 8);
    EXPECT_EQ(each->GetDiffOrd2(), 9);
    EXPECT_EQ(each->GetDiffOrd3(), 10);
    EXPECT_EQ(each->GetDiffPos(), 11);
    EXPECT_EQ(each->GetDiffHgt(), 12);
    EXPECT_EQ(each->GetAveragingResultState(), 0x80000000u);
    EXPECT_EQ(each->GetAveragingInternalState(), 0x40000000u);
  }
  // An entry may exist without a point; its reference is then null.
  DbAveragePointListEntryC empty(nullptr);
  EXPECT_TRUE(empty.GetTechPoint().IsNull());
  copy = empty;  // copies nothing
  // Still the time set above, so assigning an empty entry leaves the target untouched.
  EXPECT_EQ(copy.GetTimeStamp(), 7);
}
