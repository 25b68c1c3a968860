// Random transactions on points beside a model in memory: points that share a record, move to and
// fro and get other numbers; commits that are refused; several jobs on one connection; and a writer
// that is killed.
#include <surveyjob/errors.h>

#include <algorithm>
#include <cstdlib>
#include <map>
#include <random>
#include <set>
#include <tuple>
#include <vector>

#include "object_layer/catalogue/job.h"
#include "object_layer/core/extent.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "storage_binding/database_fixture.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using PointRef = d_RefC<AbstractPointC>;
using PositionRef = d_RefC<TechnicalPointC>;

/// Points and positions have numbers of the test's own; that of a position is its time stamp.
struct Position {
  int point;
  double x;
  std::uint32_t status;
};
// What the database should hold. RandomSurvey keeps one for the running transaction and one for
// the last successful write, and copies whole values to go back or forward.
struct Survey {
  std::map<int, std::wstring> points;
  std::map<int, Position> positions;

  bool hasPositions(int point) const {
    return std::ranges::any_of(positions, [&](auto& each) { return each.second.point == point; });
  }
  bool hasId(const std::wstring& id) const {
    return std::ranges::any_of(points, [&](auto& each) { return each.second == id; });
  }
};

/// One job, as the test knows it. Its references are kept over transactions.
class RandomSurvey {
public:
  RandomSurvey(d_DatabaseC& database, std::uint32_t seed) : database_(database), random_(seed) {}

  // Makes one to eight changes, then aborts, commits or finds itself refused, and compares in a
  // transaction of its own. The pointers in loaded_ serve one transaction only, so they are
  // dropped at the start.
  void runTransaction() {
    transaction_.begin();
    loaded_.clear();
    isNew_.clear();
    bool isActive = true;
    for (std::uint32_t steps = 1 + below(8); isActive && steps > 0; --steps) {
      change();
      // About one change in fifteen is followed by a checkpoint. If that is refused, the
      // transaction is over and the loop must stop, since a further change or an abort would have
      // no transaction to work in.
      isActive = below(15) != 0 || write();
    }
    if (isActive && below(8) == 0) {
      transaction_.abort();
      // Goes back to the last successful checkpoint, not to the start of the transaction: write()
      // has already moved stored_ forward.
      survey_ = stored_;
    } else if (isActive && write()) {
      transaction_.commit();
    }
    compare();
  }
  /// Numbers of before are of no use any more.
  void forgetFormer() { former_.clear(); }

private:
  std::uint32_t below(std::size_t end) { return static_cast<std::uint32_t>(random_() % end); }
  template <class Map>
  int anyOf(const Map& map) {
    // Numbers start at 1, so 0 can say that the map is empty.
    return map.empty() ? 0 : std::next(map.begin(), below(map.size()))->first;
  }
  std::wstring freeId() {
    std::wstring id;
    do {
      id = L"P" + std::to_wstring(below(300));
    } while (survey_.hasId(id));
    return id;
  }
  // Takes the kept reference once for each transaction. A point made in this transaction stands in
  // loaded_ from addPoint() on; a point in neither map makes at() throw.
  AbstractPointC& load(int point) {
    AbstractPointC*& object = loaded_[point];
    if (!object) {
      object = points_.at(point).ptr();
    }
    return *object;
  }
  /// Now and then one that was kept since the point had another number.
  PointRef referenceTo(int point) {
    const auto former = former_.find(point);
    const bool isUsed =
        former != former_.end() && stored_.points.count(point) != 0 && below(2) != 0;
    return isUsed ? former->second : PointRef(&load(point));
  }

  void change() {
    const int point = anyOf(survey_.points);
    const int position = anyOf(survey_.positions);
    // More than 40 points or 60 positions leave just the choices 12 and 13, deleting a position or
    // a point. That keeps the survey small, with far fewer ids in use than the 300 that freeId()
    // draws from.
    const bool areMany = survey_.points.size() > 40 || survey_.positions.size() > 60;
    switch (point == 0 || position == 0 ? 0 : areMany ? 12 + below(2) : below(15)) {
      case 0:
      case 1:
        addPosition(addPoint());
        break;
      case 2:
      case 3:
        addPosition(point);
        break;
      case 4:
        rename(point, freeId());
        break;
      case 5:
      case 6:
      case 7:
      case 8:
        // The point left behind may lose its last position. If it is new since the last write, the
        // next write() expects a refusal.
        move(position, point);
        break;
      case 9:
        move(position, addPoint());
        break;
      case 10:
        positions_[position]->setPosition(at(survey_.positions[position].x = below(1000)));
        break;
      case 11:
        positions_[position]->modifyStatus(survey_.positions[position].status = 1, 0);
        break;
      case 12:
        // Puts the point into loaded_, so that the next write() takes a fresh reference to it; its
        // number may change when a position leaves it.
        load(survey_.positions[position].point);
        // The entry in positions_ stays, because an abort or a refusal brings the position back
        // and compare() then needs its reference.
        PositionRef(positions_[position]).delete_object();
        survey_.positions.erase(position);
        break;
      case 14: {
        // Two points exchange ids. If the same point is drawn twice, both calls give it its own id
        // again.
        const int other = anyOf(survey_.points);
        const std::wstring id = survey_.points[point];
        rename(point, survey_.points[other]);
        rename(other, id);
        break;
      }
      default:
        if (!survey_.hasPositions(point)) {
          d_ObjectC::deleteObject(&load(point));
          loaded_.erase(point);
          survey_.points.erase(point);
        }
    }
  }
  static PositionC at(double x) {
    PositionC position;
    position.system = {3, 1, 0};
    position.coordinateClass = 35;
    position.point = {x, x, 0};
    return position;
  }
  int addPoint() {
    // Points and positions draw from one counter that never goes back, not even after an abort, so
    // no number returns for another object.
    const int point = ++last_;
    survey_.points[point] = freeId();
    loaded_[point] = createObject<AbstractPointC>(&database_, survey_.points[point].c_str());
    isNew_.insert(point);
    return point;
  }
  void rename(int point, const std::wstring& id) {
    load(point).setPointId((survey_.points[point] = id).c_str());
  }
  void addPosition(int point) {
    const int position = ++last_;
    const PointRef reference = referenceTo(point);
    auto* object = createObject<TechnicalPointC>(&database_);
    object->setAbstractPoint(reference);
    object->setTimeStamp(position);
    survey_.positions[position] = {point, static_cast<double>(below(1000)), 0};
    object->setPosition(at(survey_.positions[position].x));
    positions_[position] = PositionRef(object);
  }
  void move(int position, int point) {
    load(survey_.positions[position].point);
    positions_[position]->setAbstractPoint(referenceTo(point));
    survey_.positions[position].point = point;
  }

  /// A new point without a position is refused, and everything since the last time with it. Then
  /// the transaction has ended.
  bool write() {
    // Reckoned before the checkpoint, from the model alone. Old points may stand without
    // positions; a new point that was deleted again does not count.
    const bool isRefused = std::ranges::any_of(isNew_, [&](int point) {
      return survey_.points.count(point) != 0 && !survey_.hasPositions(point);
    });
    try {
      transaction_.checkpoint();
      EXPECT_FALSE(isRefused);
    } catch (const DbErrorC& error) {
      EXPECT_TRUE(isRefused) << error.what();
      survey_ = stored_;
      return false;
    }
    isNew_.clear();
    stored_ = survey_;
    // Objects may have got other numbers with the checkpoint, so references to the loaded points
    // are taken anew.
    for (const auto& [point, object] : loaded_) {
      if (object && survey_.points.count(point) != 0) {
        know(point, PointRef(object));
      }
    }
    return true;
  }

  void know(int point, const PointRef& reference) {
    points_[point] = reference;
    // emplace() keeps the first reference since forgetFormer(), whereas points_ has the latest.
    // referenceTo() draws on the older one.
    former_.emplace(point, reference);
  }

  // Reads the survey twice, in a plain walk and through map and status filters with criterion 4,
  // and holds both against survey_. It also renews the references to the points of the positions
  // it meets.
  void compare() {
    using Row = std::tuple<int, std::wstring, double, std::uint32_t>;
    std::set<Row> expected, found, onMap;
    for (const auto& [number, position] : survey_.positions) {
      expected.emplace(number, survey_.points[position.point], position.x, position.status);
    }
    transaction_.begin();
    const d_ExtentC<TechnicalPointC> extent(&database_);
    EXPECT_EQ(extent.cardinality(), expected.size());
    const auto walk = [&](const FilterC<TechnicalPointC>* filter, std::uint32_t criterion,
                          std::set<Row>& rows) {
      const SortCriterionC<TechnicalPointC> order(SO_Ascending, criterion);
      d_IteratorC<TechnicalPointC> iterator;
      extent.select(filter, &order, iterator);
      for (PositionRef each; iterator.next(each);) {
        const int number = static_cast<int>(each->getTimeStamp());
        EXPECT_TRUE(rows.emplace(number, each->getAbstractPoint()->getPointId(),
                                 each->getPosition().point.x, each->getStatus())
                        .second);
        // The reference was made before the position was first written, and must still be equal to
        // the one that a query gives.
        EXPECT_TRUE(each == positions_[number]) << number;
        know(survey_.positions[number].point, each->getAbstractPoint());
      }
    };
    walk(nullptr, 0, found);
    EXPECT_EQ(found, expected);
    // Places run from 0 to 999, so this area holds every position, and masks of 0 ask for no
    // status. Both filters together must let everything through.
    TechPointRectangleFilterC everywhere(RectangleC({3, 1, 0}, {-1, -1, 0}, {1000, 1000, 0}));
    TechPointStatusFilterC anyStatus(0, 0);
    FilterListC<TechnicalPointC> all;
    all.appendFilter(&everywhere);
    all.appendFilter(&anyStatus);
    walk(&all, 4, onMap);
    EXPECT_EQ(onMap, expected);
    // Includes points without positions, which the walks above do not reach.
    for (const auto& [point, id] : survey_.points) {
      EXPECT_EQ(points_[point]->getPointId(), id);
    }
    transaction_.commit();
  }

  d_DatabaseC& database_;
  std::mt19937 random_;
  d_TransactionC transaction_;
  Survey survey_, stored_;
  int last_ = 0;
  std::map<int, AbstractPointC*> loaded_;  // by the transaction
  std::set<int> isNew_;
  std::map<int, PointRef> points_, former_;
  std::map<int, PositionRef> positions_;
};

// A text that is no number gives 0, and then the loops do not run at all.
int stepsFrom(const char* variable, int usual) {
  const char* const steps = std::getenv(variable);
  return steps ? std::atoi(steps) : usual;
}

class PointsModelTest : public DatabaseTest {};

TEST_F(PointsModelTest, TransactionsOnSeveralJobsOfAConnection) {
  OpenJob job(directory);
  job.connection.createDatabase("A");
  job.connection.createDatabase("B");
  RandomSurvey surveys[] = {{job.database, 1}, {job.database, 2}};
  for (int step = 0; step < stepsFrom("SURVEYJOB_POINT_STEPS", 600); ++step) {
    SCOPED_TRACE(step);
    // Steps 0 to 49 work on A, 50 to 99 on B, 100 to 149 on A again. points_ and positions_
    // outlive the closing and must still lead to their objects.
    const bool isSecond = step / 50 % 2 == 1;
    if (step % 50 == 0) {
      if (step != 0) {
        job.database.close();
      }
      job.database.open(isSecond ? "B" : "A", AS_Read_Write);
      surveys[isSecond].forgetFormer();
    }
    surveys[isSecond].runTransaction();
    ASSERT_FALSE(HasFailure());
  }
}

// Takes the directory and the seed as arguments. It may also reach its end before it is killed.
const ChildProgram writer("random survey", [](ChildContext& context) {
  startStorageBinding();
  OpenJob job(context.arguments[0], "JOB");
  RandomSurvey survey(job.database, static_cast<std::uint32_t>(std::stoul(context.arguments[1])));
  for (int step = 0; step < 150; ++step) {
    survey.runTransaction();
  }
  return 0;
});

// Every position has its point, and stands in all indexes and on the map.
TEST_F(PointsModelTest, AKilledWriterLeavesAWholeSurvey) {
  std::mt19937 random(1);
  for (int round = 0; round < stepsFrom("SURVEYJOB_POINT_KILLS", 10); ++round) {
    SCOPED_TRACE(round);
    const std::string own = directory + std::to_string(round) + '/';
    OpenJob(own).connection.createDatabase("JOB");
    ChildProcess child(writer, {own, std::to_string(round)},
                       {1 + random() % 2000, static_cast<std::uint32_t>(random())});
    (void)child.wait();

    // Nobody knows how far the writer came, so there is no expected survey: the answers in four
    // orders are compared with each other.
    OpenJob job(own, "JOB");
    inTransaction([&] {
      const d_ExtentC<TechnicalPointC> extent(&job.database);
      TechPointRectangleFilterC everywhere(RectangleC({3, 1, 0}, {-1, -1, 0}, {1000, 1000, 0}));
      TechPointStatusFilterC anyStatus(0, 0);
      FilterListC<TechnicalPointC> all;
      all.appendFilter(&everywhere);
      all.appendFilter(&anyStatus);
      std::vector<std::set<std::tuple<double, std::wstring, double>>> rows;
      for (const std::uint32_t criterion : {0u, 1u, 2u, 4u}) {
        rows.emplace_back();
        const SortCriterionC<TechnicalPointC> order(SO_Ascending, criterion);
        d_IteratorC<TechnicalPointC> iterator;
        extent.select(criterion == 4 ? &all : nullptr, &order, iterator);
        for (PositionRef each; iterator.next(each);) {
          rows.back().emplace(each->getTimeStamp(), each->getAbstractPoint()->getPointId(),
                              each->getPosition().point.x);
        }
      }
      // Time stamps tell positions apart, so a row missing in favour of a doubled one makes the
      // set smaller than the extent.
      EXPECT_EQ(rows[0].size(), extent.cardinality());
      for (const auto& other : rows) {
        EXPECT_EQ(other, rows[0]);
      }
    });
  }
}

}  // namespace
