// Filters, lists of filters and sort criteria.
#include "object_layer/core/filter.h"

#include <gtest/gtest.h>

#include <memory>

#include "object_layer/error_of.h"

using namespace surveyjob::test;

namespace {

// A class to filter.
class Point;

}  // namespace

// Has to stand before the filters and criteria for Point are used, hence the forward declaration
// of the class above. The id is the one that a Point has by default.
template <>
struct ODM::ClassTraits<Point> {
  static constexpr DomainClassIDEnumT id = 2;
  static constexpr std::int32_t sortCriteria = 5;
  static constexpr std::int32_t filterBase = 0;
};

namespace {

using ODM::AnyFilterListC;

class Point : public ODM::d_ObjectC {
public:
  // Another class id makes an object that is a Point in C++ but not for the filters, which go by
  // the id.
  explicit Point(int value, ODM::DomainClassIDEnumT classId = 2)
      : d_ObjectC(classId), value(value) {}
  d_ObjectC* clone() const override { return new Point(*this); }
  const int value;
};

// The number of filters alive at the moment. Constructors and the destructor of Multiple keep it,
// so that a test can see which lists made copies and whether each was deleted.
int filters = 0;

// Lets multiples pass; its kind is the divisor.
class Multiple : public ODM::FilterC<Point> {
public:
  explicit Multiple(int divisor, bool spatial = false)
      : FilterC(static_cast<std::uint32_t>(divisor)), divisor_(divisor), spatial_(spatial) {
    ++filters;
  }
  // Written out because the implicit copy constructor would not count, while the destructor would
  // still subtract.
  Multiple(const Multiple& other)
      : FilterC(other), divisor_(other.divisor_), spatial_(other.spatial_) {
    ++filters;
  }
  ~Multiple() override { --filters; }
  Multiple* clone() const override { return new Multiple(*this); }
  using FilterC::meets_condition;
  bool meets_condition(const Point* point) const override { return point->value % divisor_ == 0; }
  bool allowsSpatialSort() const override { return spatial_; }

private:
  int divisor_;
  bool spatial_;
};

using PointFilters = ODM::FilterListC<Point>;

TEST(Filters, AllOfAListMustHold) {
  const Point six(6), four(4), stranger(6, 3);
  Multiple two(2), three(3, true);
  PointFilters list;
  EXPECT_TRUE(list.meets_condition(&four)) << "an empty list admits everything";
  EXPECT_FALSE(list.allowsSpatialSort());
  list.appendFilter(&two);
  EXPECT_EQ(list.appendFilter(&three), &two);
  EXPECT_TRUE(list.meets_condition(&six));
  EXPECT_FALSE(list.meets_condition(&four));
  // One filter that allows it is enough: the first one does not, the second does.
  EXPECT_TRUE(list.allowsSpatialSort());

  // Through the base any object can be passed, so null and the class are checked at run time. The
  // stranger's value 6 would satisfy both divisors and still it is refused. An empty list refuses
  // null as well.
  const ODM::AnyFilterC& any = list;
  EXPECT_EQ(errorOf([&] { any.meets_condition(nullptr); }), ODM::ERR_Null_Pointer);
  EXPECT_EQ(errorOf([&] { any.meets_condition(&stranger); }), ODM::ERR_Wrong_Type);
  EXPECT_EQ(errorOf([&] { AnyFilterListC().meets_condition(nullptr); }), ODM::ERR_Null_Pointer);
}

TEST(Filters, OneOfEachKind) {
  Multiple two(2), alsoTwo(2), three(3), five(5);
  PointFilters list, more;
  list.appendFilter(&two);
  EXPECT_EQ(errorOf([&] { list.appendFilter(nullptr); }), ODM::ERR_Null_Reference);
  EXPECT_EQ(errorOf([&] { list.appendFilter(&alsoTwo); }), ODM::ERR_Filters_Clash);
  EXPECT_EQ(errorOf([&] { list.appendFilter(&list); }), ODM::ERR_Filters_Clash);
  // Appending a list adds its filters, not the list itself. An empty one therefore adds nothing,
  // and appending a list to itself, above, clashes on its own filter.
  list.appendFilter(&more);
  EXPECT_EQ(list.getFilters()->size(), 1u);
  // A merge keeps what came before the clash.
  more.appendFilter(&three);
  more.appendFilter(&alsoTwo);
  more.appendFilter(&five);
  // The filter for 3 is taken, then the second one for 2 clashes and the one for 5 is never
  // reached.
  EXPECT_EQ(errorOf([&] { list.appendFilter(&more); }), ODM::ERR_Filters_Clash);
  EXPECT_EQ(*list.getFilters(), (ODM::AnyFilterC::Filters{&two, &three}));
}

TEST(Filters, Cursor) {
  Multiple two(2), three(3);
  PointFilters list;
  EXPECT_EQ(list.getFirstFilter(), nullptr);
  list.appendFilter(&two);
  list.appendFilter(&three);
  EXPECT_EQ(list.getFirstFilter(), &two);
  // Copied while the original's cursor stands on its first filter. The copy does not take the
  // position over and has to start with getFirstFilter.
  PointFilters copy(list);
  EXPECT_EQ(copy.getNextFilter(), nullptr) << "not before getFirstFilter";
  EXPECT_EQ(list.getNextFilter(), &three);
  EXPECT_EQ(list.getNextFilter(), nullptr);
  EXPECT_EQ(list.getNextFilter(), nullptr);
}

TEST(Filters, Ownership) {
  {
    const Point six(6), four(4);
    std::unique_ptr<PointFilters> clone;
    Multiple kept(7);
    // The first list owns clones of what is appended to it, the second only points to the caller's
    // filters, which must outlive its use.
    AnyFilterListC lists[] = {AnyFilterListC(true), AnyFilterListC(false)};
    {
      Multiple two(2), three(3);
      PointFilters borrowing;
      borrowing.appendFilter(&two);
      borrowing.appendFilter(&three);
      clone.reset(borrowing.clone());
      lists[0].appendFilter(&two);
      // Three filters declared here, two copies in the clone and one in the owning list. When the
      // block ends, two and three go, and the clone still works with its own copies.
      EXPECT_EQ(filters, 6);
    }
    EXPECT_TRUE(clone->meets_condition(&six));
    EXPECT_FALSE(clone->meets_condition(&four));

    lists[1].appendFilter(&kept);
    AnyFilterListC owning(lists[0]);
    // Four were left after the block, and the copy of an owning list clones its filter once more.
    EXPECT_EQ(filters, 5);
    owning = lists[1];  // takes over what it is, too
    // The assignment deletes the clone and makes the list a borrowing one, so it now points to the
    // filter kept itself.
    EXPECT_EQ(filters, 4);
    EXPECT_EQ(owning.getFirstFilter(), &kept);
    owning = lists[0];
    EXPECT_EQ(filters, 5);
    EXPECT_NE(owning.getFirstFilter(), lists[0].getFirstFilter());
    EXPECT_EQ(errorOf([&] { owning.appendFilter(&lists[1]); }), ODM::ERR_Null_Reference)
        << "has no clone";
  }
  EXPECT_EQ(filters, 0);
}

TEST(SortCriteria, OnlyThoseOfTheClass) {
  using Criterion = ODM::SortCriterionC<Point>;
  // With five criteria the valid numbers are 0 to 4. Another number becomes 0, while the sort
  // order is kept.
  EXPECT_EQ(Criterion(ODM::SO_Descending, 4).getSortCriterion(), 4u);
  EXPECT_EQ(Criterion(ODM::SO_Descending, 5).getSortCriterion(), 0u);
  EXPECT_EQ(Criterion(ODM::SO_Descending, 5).getSortOrder(), ODM::SO_Descending);
}

}  // namespace
