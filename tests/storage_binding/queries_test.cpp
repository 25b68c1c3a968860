// Every query beside the same question to a list in memory: for each class its orders, filters and
// searches, also amid a filtered walk.
#include <algorithm>
#include <functional>
#include <random>
#include <variant>
#include <vector>

#include "object_layer/catalogue/code_descriptor.h"
#include "object_layer/catalogue/code_group.h"
#include "object_layer/catalogue/code_instance.h"
#include "object_layer/catalogue/control_point_pair.h"
#include "object_layer/catalogue/feature_filters.h"
#include "object_layer/catalogue/feature_relation.h"
#include "object_layer/catalogue/feature_result.h"
#include "object_layer/catalogue/transformation.h"
#include "object_layer/core/extent.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/application.h"
#include "object_layer/survey/free_code.h"
#include "object_layer/survey/instrument_info.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/technical_point.h"
#include "object_layer/survey/technical_point_filters.h"
#include "object_layer/survey/znt_calibration.h"
#include "object_layer/survey/znt_correction.h"
#include "object_layer/survey/znt_instrument_setup.h"
#include "object_layer/survey/znt_measurement.h"
#include "storage_binding/database_fixture.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

/// What an index compares, the first value first.
using Key = std::vector<std::variant<double, std::string>>;

/// A filter and what it means. With a parent filter, who asks for order 0 gets this one.
template <class T>
struct Condition {
  // FilterListC is given the bare pointer, so the condition has to stay alive as long as the list
  // that uses its filter.
  std::shared_ptr<FilterC<T>> filter;
  std::function<bool(const T&)> holds;
  // 0 if the filter brings no order of its own. Otherwise the number of a sort kind, counted as in
  // Subject::orders from 1 on.
  std::uint32_t order = 0;
};

/// What the test knows of a class.
template <class T>
struct Subject {
  /// Gives an object random values. No two of the objects have the same index.
  std::function<void(T& object, std::uint32_t index)> fill;
  /// Sort kinds from 1 on.
  std::vector<std::function<Key(const T&)>> orders;
  /// Random ones, each of another kind.
  std::function<std::vector<Condition<T>>()> conditions;
};

std::uint32_t numberOf(const d_Ref_AnyC& reference) {
  return reference.getObjectId().getUniqueId();
}

template <class T>
std::uint32_t numberAt(const d_IteratorC<T>& iterator) {
  return iterator.not_done() ? numberOf(iterator.get_element()) : 0;
}

const CoordinateReferenceSystemC onMap(2, 0, 0);

// Looks at x alone, since the test's places lie on the diagonal and the rectangles are squares on
// it. Borders belong to the area: from 3 to 5 takes 3, 4 and 5, and an area from 3 to 3 takes 3.
bool isIn(const RectangleC& area, const CoordinateReferenceSystemC& system, double place) {
  return area.system.systemKind == system.systemKind && area.minimum.x <= place &&
         place <= area.maximum.x;
}

// Holds twelve objects of each class that the tested objects refer to, and the random choices.
// Tests that describe their class in a Subject leave the rest to compare(), which makes the
// objects and puts each question to the extent and to a list.
class QueriesTest : public DatabaseTest {
protected:
  QueriesTest() {
    inTransaction([&] {
      const auto make = [&]<class T>(std::vector<d_RefC<T>>& list, auto&& setUp) {
        for (std::uint32_t i = 0; i < 12; ++i) {
          auto* const object = createObject<T>(&job->database);
          setUp(*object, L"N" + std::to_wstring(i));
          list.emplace_back(object);
        }
      };
      make(applications, [](ApplicationC& a, const std::wstring& id) { a.setApplId(id.c_str()); });
      make(features, [](FeatureC& f, const std::wstring& id) { f.setFeatureId(id.c_str()); });
      make(groups, [](CodeGroupC& g, const std::wstring& id) { g.setName(id.c_str()); });
      make(transformations,
           [](TransformationC& t, const std::wstring& id) { t.setName(id.c_str()); });
      make(codes, [n = 0u](CodeDescriptorC& c, const std::wstring& id) mutable {
        c.setCodeId(id.c_str());
        c.setShortCut(++n);
      });
      make(points, [&](TechnicalPointC& p, const std::wstring& id) {
        p.setAbstractPoint(
            d_RefC<AbstractPointC>(createObject<AbstractPointC>(&job->database, id.c_str())));
      });
      make(freeCodes, [&](FreeCodeC&, const std::wstring&) {});
      // The order matters: knowNumbers() copies the references, and a copy made before the
      // checkpoint would not know a number yet.
      d_TransactionC::current()->checkpoint();
      knowNumbers(applications, features, groups, transformations, codes, points, freeCodes);
    });
  }

  /// Copies of references know the numbers that their objects have got.
  template <class... References>
  void knowNumbers(std::vector<References>&... lists) {
    (std::vector<References>(lists).swap(lists), ...);
  }

  std::uint32_t below(std::size_t limit) { return static_cast<std::uint32_t>(random() % limit); }
  // Eight values from -2 to 5 for dozens of objects, so equal times and times below zero both
  // occur.
  double time() { return below(8) - 2.0; }
  /// There is no map of the second one.
  CoordinateReferenceSystemC system() {
    return below(2) != 0 ? onMap : CoordinateReferenceSystemC(1, 0, 0);
  }
  /// For places on its diagonal.
  RectangleC rectangle() {
    // from lies between 0 and 8, and to is at most 4 above it. With the same value for both, the
    // rectangle is a single place.
    const double from = below(9), to = from + below(5);
    return {system(), {from, from, 0}, {to, to, 0}};
  }
  /// One of the first few, or null.
  template <class T>
  d_RefC<T> any(const std::vector<d_RefC<T>>& list, bool orNull = false) {
    // Reaches the entries 0, 3, 6 and 9, so a list needs at least ten. With orNull a fifth value,
    // 4, stands for null; without it null is never drawn.
    const std::uint32_t choice = below(orNull ? 5 : 4);
    return choice == 4 ? d_RefC<T>() : list[choice * 3];
  }

  template <class T>
  struct Row {
    std::uint32_t number;
    // A copy of the object, so that the keys and conditions of the model do not depend on where
    // the iterators stand.
    std::unique_ptr<T> object;
  };

  template <class T>
  void compare(const Subject<T>& subject, std::uint32_t rounds = 300);

  std::mt19937 random{7};
  // Declared before the lists, and therefore destroyed after them: the references go before the
  // job they point into.
  std::unique_ptr<OpenJob> job = newJob();
  std::vector<d_RefC<ApplicationC>> applications;
  std::vector<d_RefC<FeatureC>> features;
  std::vector<d_RefC<CodeGroupC>> groups;
  std::vector<d_RefC<TransformationC>> transformations;
  std::vector<d_RefC<CodeDescriptorC>> codes;
  std::vector<d_RefC<TechnicalPointC>> points;
  std::vector<d_RefC<FreeCodeC>> freeCodes;
};

// Makes 50 objects, deletes 10, and copies the whole extent into rows. Each round then picks
// random conditions and an order, walks the extent beside the same selection from rows, and
// finally searches from the filtered iterator in an order drawn anew. Objects with equal keys are
// expected in the order of their numbers.
template <class T>
void QueriesTest::compare(const Subject<T>& subject, std::uint32_t rounds) {
  using Order = SortCriterionC<T>;
  const d_ExtentC<T> extent(&job->database);
  std::vector<d_RefC<T>> made;
  inTransaction([&] {
    for (std::uint32_t i = 0; i < 50; ++i) {
      made.emplace_back(createObject<T>(&job->database));
      subject.fill(*made.back().ptr(), i);
    }
    d_TransactionC::current()->checkpoint();
    knowNumbers(made);
  });
  inTransaction([&] {  // some numbers are free
    for (int i = 0; i < 10; ++i) {
      const auto gone = made.begin() + below(made.size());
      gone->delete_object();
      made.erase(gone);
    }
  });

  d_TransactionC transaction;
  transaction.begin();
  std::vector<Row<T>> rows;  // in the order of their numbers
  d_IteratorC<T> all;
  extent.setup_iterator(nullptr, all);
  for (d_RefC<T> each; all.next(each);) {
    rows.push_back({numberOf(each), std::make_unique<T>(*each.ptr())});
  }
  // The extent may also hold the twelve objects of the constructor or those of an earlier
  // compare(), so there can be more rows than were made here.
  ASSERT_GE(rows.size(), made.size());

  using Rows = std::vector<const Row<T>*>;
  const auto keyOf = [&](std::uint32_t kind, const T& object, std::uint32_t number) {
    return kind == 0 ? Key{double(number)} : subject.orders[kind - 1](object);
  };
  const auto select = [&](const std::vector<Condition<T>>& conditions, std::uint32_t kind) {
    Rows found;
    for (const Row<T>& row : rows) {
      if (std::ranges::all_of(conditions, [&](auto& each) { return each.holds(*row.object); })) {
        found.push_back(&row);
      }
    }
    // rows is in the order of the numbers, and a stable sort keeps that among equal keys. If the
    // numbers 4, 7 and 9 have the keys 2, 1 and 2, the result is 7, 4, 9.
    std::ranges::stable_sort(
        found, {}, [&](const Row<T>* row) { return keyOf(kind, *row->object, row->number); });
    return found;
  };
  for (std::uint32_t round = 0; round < rounds; ++round) {
    SCOPED_TRACE(round);
    std::vector<Condition<T>> conditions;
    FilterListC<T> filters(true);
    for (Condition<T>& each : subject.conditions()) {
      if (below(3) == 0) {
        // The list gets the pointer first and the condition moves after it. Moving the shared
        // pointer leaves the filter where it is, and conditions, declared before filters, outlives
        // the list.
        filters.appendFilter(each.filter.get());
        conditions.push_back(std::move(each));
      }
    }
    std::uint32_t kind = below(subject.orders.size() + 1);
    const bool isDescending = below(2) != 0;
    const Order order(isDescending ? SO_Descending : SO_Ascending, kind);
    auto iterator = std::make_unique<d_IteratorC<T>>();
    // A null order is only passed where it means the same as the order asked for: kind 0,
    // ascending.
    const bool asksForOrder = kind != 0 || isDescending || below(2) != 0;
    extent.select(conditions.empty() ? nullptr : &filters, asksForOrder ? &order : nullptr,
                  *iterator);
    // An explicit kind stays. For kind 0 the first filter with an order of its own decides: with
    // the condition of FreeCodeC, which names 2, the walk is by application and time.
    for (const Condition<T>& each : conditions) {
      kind = kind == 0 ? each.order : kind;
    }
    Rows walked = select(conditions, kind);
    // Descending turns the whole list round, equal keys included, so ties then run from the
    // highest number down.
    if (isDescending) {
      std::ranges::reverse(walked);
    }
    d_IteratorC<T> copy(*iterator);
    for (std::size_t i = 0; i < walked.size(); ++i) {
      ASSERT_EQ(numberAt(copy), walked[i]->number) << "kind " << kind << " at " << i;
      // Halfway the original iterator is replaced by one made from copy. Moving the new one back
      // and to the last element must leave copy where it is, as the loop goes on with it. At i = 0
      // the step back leaves the walk, hence the 0.
      if (i == walked.size() / 2) {
        iterator = std::make_unique<d_IteratorC<T>>(copy);  // its source goes
        iterator->stepBack();
        ASSERT_EQ(numberAt(*iterator), i == 0 ? 0 : walked[i - 1]->number);
        iterator->reset(true);
        ASSERT_EQ(numberAt(*iterator), walked.back()->number);
      }
      copy.advance();
    }
    ASSERT_FALSE(copy.not_done());

    // A search in the middle of the walk, in any order.
    const std::uint32_t other = below(subject.orders.size() + 1);
    // The iterator still carries the filters of this round, so the search must only find objects
    // that pass them.
    const Rows found = select(conditions, other);
    const auto comparison = static_cast<CompareTypeEnumT>(1 + below(6));
    T key;
    subject.fill(key, below(50));
    // Numbers up to 80 can also name objects that are deleted or never were there, so that a
    // search may find nothing.
    std::uint32_t number = 1 + below(80);
    // One time in three the key is a copy of an existing row with its number, which gives the
    // comparison for the same object a chance to succeed.
    if (below(3) == 0) {
      const Row<T>& like = rows[below(rows.size())];
      key = *like.object;
      number = like.number;
    }
    key.setObjectId({job->database.getRegistryHandle(), ClassTraits<T>::id, number});
    const Key wanted = keyOf(other, key, number);
    const auto first = [&](auto&& qualifies) {
      return std::ranges::find_if(found, [&](const Row<T>* row) {
        return qualifies(keyOf(other, *row->object, row->number), row->number);
      });
    };
    // Start and end of the run of equal keys. With the keys 1, 3, 3, 5 and 3 wanted, atLeast is at
    // index 1 and greater at 3. CT_Equal then gives 1, CT_Less 0, CT_Less_Equal 2, the last of the
    // run, CT_Greater 3 and CT_Greater_Equal 1.
    const auto atLeast = first([&](const Key& each, std::uint32_t) { return each >= wanted; });
    const auto greater = first([&](const Key& each, std::uint32_t) { return each > wanted; });
    // Nothing lies before the first element, and end() stands for not found. This covers an empty
    // list, too.
    const auto before = [&](auto place) {
      return place == found.begin() ? found.end() : place - 1;
    };
    // Whatever is not named here asks for the very object: number and key must both agree. An
    // object with the right number whose key in this order differs from the one given does not
    // count.
    const auto place = comparison == CT_Equal           ? atLeast != greater ? atLeast : found.end()
                                 : comparison == CT_Greater ? greater
                       : comparison == CT_Greater_Equal ? atLeast
                       : comparison == CT_Less          ? before(atLeast)
                       : comparison == CT_Less_Equal
                           ? before(greater)
                           : first([&](const Key& each, std::uint32_t its) {
                               return its == number && each == wanted;
                             });
    const bool isBackwards = below(2) != 0;
    // The direction has no part in choosing place: a descending search is expected to find the
    // same object as an ascending one. It only turns round where the iterator goes afterwards.
    const Order searched(isBackwards ? SO_Descending : SO_Ascending, other);
    const bool isFound = extent.find(*iterator, key, &searched, comparison);
    ASSERT_EQ(isFound, place != found.end()) << "kind " << other << " comparison " << comparison;
    if (!isFound) {
      continue;
    }
    ASSERT_EQ(numberAt(*iterator), (*place)->number)
        << "kind " << other << " comparison " << comparison;
    // Both neighbours are checked, one on a copy and one on the iterator itself. In a descending
    // order stepBack() leads to greater keys, so the calls swap while place[1] and place[-1] stay
    // as they are.
    d_IteratorC<T> onwards(*iterator);  // in that order
    isBackwards ? onwards.stepBack() : onwards.advance();
    ASSERT_EQ(numberAt(onwards), place + 1 == found.end() ? 0 : place[1]->number);
    isBackwards ? iterator->advance() : iterator->stepBack();
    ASSERT_EQ(numberAt(*iterator), place == found.begin() ? 0 : place[-1]->number);
  }
}

// Each positive bit must be set and each negative bit clear, so bits 3 pass for 1 and 0 but fail
// for 1 and 2. Two masks of 0 let everything through.
bool passes(std::uint32_t bits, std::uint32_t positive, std::uint32_t negative) {
  return (bits & positive) == positive && (bits & negative) == 0;
}

// Keys hold UTF-8, which std::string compares byte by byte as unsigned values.
std::string narrow(const wchar_t* text) {
  char bytes[200];
  WStringC<64>(text).convertToUtf8(bytes, sizeof bytes);
  return bytes;
}

TEST_F(QueriesTest, Applications) {
  compare<ApplicationC>(
      {[&](ApplicationC& object, std::uint32_t) {
         object.setApplId(L"Survey");
         object.setApplType(15000 + below(8));
         object.setCreationTime(time());
         object.setApplDomainKind(below(4));
       },
       {[](auto& object) { return Key{double(object.getApplType())}; },
        [](auto& object) { return Key{object.getCreationTime()}; }},
       [&] {
         // domains is a mask with a bit for each of the kinds 0 to 3. For 5, which has the bits 0
         // and 2, an application of kind 2 holds, and fails if without is set.
         const std::uint32_t type = 15000 + below(8), domains = below(16);
         const bool without = below(2) != 0;
         return std::vector<Condition<ApplicationC>>{
             {std::make_shared<ApplTypeFilterC>(type, without),
              [=](auto& object) { return (object.getApplType() == type) != without; }},
             {std::make_shared<ApplDomainFilterC>(domains, without), [=](auto& object) {
                // An empty mask asks for nothing and lets everything through, whatever without
                // says.
                return domains == 0 || (domains >> object.getApplDomainKind() & 1) != without;
              }}};
       }});
}

TEST_F(QueriesTest, FreeCodes) {
  compare<FreeCodeC>(
      {[&](FreeCodeC& object, std::uint32_t) {
         object.setCreatorApplication(any(applications, true));
         object.setTimeStamp(time());
       },
       {[](auto& object) { return Key{object.getTimeStamp()}; },
        [](auto& object) {
          return Key{double(numberOf(object.getCreatorApplication())), object.getTimeStamp()};
        }},
       [&] {
         // null is a question of its own here: it selects the free codes that have no application.
         // In the tests of results and measurements a null parent selects everything.
         const d_RefC<ApplicationC> parent = any(applications, true);
         return std::vector<Condition<FreeCodeC>>{
             {std::make_shared<FreeCodeApplicationFilterC>(parent),
              [=](auto& object) { return object.getCreatorApplication() == parent; }, 2}};
       }});
}

TEST_F(QueriesTest, CodeInstances) {
  // Even indexes give features with owner type 3, odd ones free codes with type 2, four of each.
  // Index 5 gives freeCodes[2], and from 8 on the eight owners come round again.
  const auto owner = [&](std::uint32_t index) -> std::pair<d_Ref_AnyC, std::uint32_t> {
    return index % 2 == 0 ? std::pair(d_Ref_AnyC(features[index / 2 % 4]), 3u)
                          : std::pair(d_Ref_AnyC(freeCodes[index / 2 % 4]), 2u);
  };
  compare<CodeInstanceC>(
      {[&](CodeInstanceC& object, std::uint32_t index) {
         const auto [reference, type] = owner(index);
         object.setOwner(reference, type);
         // The owner repeats after eight indexes and the descriptor changes then, so no two
         // objects have both in common. Index 49 still needs only codes[6].
         object.setDescriptor(codes[index / 8]);
         object.setLastEditTime(time());
       },
       {[](auto& object) { return Key{double(numberOf(object.getDescriptor()))}; },
        [](auto& object) {
          return Key{double(object.getOwnerType()), double(numberOf(object.getOwner()))};
        },
        [](auto& object) { return Key{object.getLastEditTime()}; }},
       [&] {
         const auto parent = owner(below(8));
         return std::vector<Condition<CodeInstanceC>>{
             {std::make_shared<CodeInstParentFilterC>(parent.first, parent.second),
              [=](auto& object) {
                return object.getOwnerType() == parent.second && object.getOwner() == parent.first;
              },
              2}};
       }});
}

/// Those of points and of features stand in the same indexes.
template <class Result, class RoleFilter, class StatusFilter, class ParentFilter>
Subject<Result> resultsOf(std::function<void(Result&)> fill,
                          std::function<d_RefC<ApplicationC>(bool)> application,
                          std::function<std::uint32_t(std::size_t)> below,
                          std::uint32_t (Result::*flags)() const,
                          std::function<Key(const Result&)> target, std::size_t byTarget) {
  // The lambdas capture by value, because the subject outlives this call. That holds for the
  // member pointer flags and for the functions passed in, too.
  Subject<Result> subject;
  subject.fill = [=](Result& object, std::uint32_t) {
    fill(object);
    object.setApplication(application(false));
    object.setRoleName(below(2) != 0 ? "Role" : "Another");
    object.setSequenceNumber(below(4));
    object.setTimeStamp(below(8) - 2.0);
  };
  subject.orders = {[](auto& object) {
                      return Key{double(numberOf(object.getApplication())),
                                 std::string(object.getRoleName()),
                                 double(object.getSequenceNumber())};
                    },
                    [](auto& object) {
                      return Key{double(numberOf(object.getApplication())), object.getTimeStamp()};
                    }};
  // Puts the order by target where the class has it among its sort kinds. For points, 0 makes it
  // kind 1 and moves the others to 2 and 3; for features, 2 makes it kind 3.
  subject.orders.insert(subject.orders.begin() + static_cast<std::ptrdiff_t>(byTarget), target);
  subject.conditions = [=] {
    const std::string role = below(2) != 0 ? "Role" : "Another";
    const std::uint32_t positive = below(4), negative = below(4);
    const d_RefC<ApplicationC> parent = application(true);
    return std::vector<Condition<Result>>{
        {std::make_shared<RoleFilter>(role.c_str()),
         [=](auto& object) { return object.getRoleName() == role; }},
        {std::make_shared<StatusFilter>(positive, negative),
         [=](auto& object) { return passes((object.*flags)(), positive, negative); }},
        {std::make_shared<ParentFilter>(parent),
         [=](auto& object) { return parent.is_null() || object.getApplication() == parent; }}};
  };
  return subject;
}

TEST_F(QueriesTest, Results) {
  const auto application = [&](bool orNull) { return any(applications, orNull); };
  const auto random = [&](std::size_t limit) { return below(limit); };
  const auto ofPoints = resultsOf<PointResultC, PointResRolenameFilterC, PointResStatusFilterC,
                                  PointResParentFilterC>(
      [&](PointResultC& object) {
        object.setTechnicalPoint(any(points, true));
        object.modifyPointResultFlag(below(4), 0);
      },
      application, random, &PointResultC::getPointResultFlag,
      [](const PointResultC& object) { return Key{double(numberOf(object.getTechnicalPoint()))}; },
      0);
  const auto ofFeatures = resultsOf<FeatureResultC, FeatureResRolenameFilterC,
                                    FeatureResStatusFilterC, FeatureResParentFilterC>(
      [&](FeatureResultC& object) {
        object.setFeature(any(features));
        object.modifyFeatureResultFlag(below(4), 0);
      },
      application, random, &FeatureResultC::getFeatureResultFlag,
      [](const FeatureResultC& object) { return Key{double(numberOf(object.getFeature()))}; }, 2);
  // Both classes stand in the same indexes. The second comparison of points runs with feature
  // results between them, and with the objects that the first one left.
  compare(ofPoints, 100);
  compare(ofFeatures);
  compare(ofPoints);
}

TEST_F(QueriesTest, Measurements) {
  d_RefC<ZNTInstrumentSetupC> setup;
  d_RefC<ZNTCalibrationC> calibration;
  d_RefC<ZNTCorrectionC> correction;
  inTransaction([&] {
    // A measurement refers to a setup, a calibration and a correction. One of each serves all the
    // objects, since no order or filter here looks at them.
    const d_RefC<InstrumentInfoC> instrument(createObject<InstrumentInfoC>(&job->database));
    setup = createObject<ZNTInstrumentSetupC>(&job->database);
    setup->setStationTechPoint(points[0]);
    setup->setInstrumentInfo(instrument);
    calibration = createObject<ZNTCalibrationC>(&job->database);
    calibration->setInstrumentInfo(instrument);
    correction = createObject<ZNTCorrectionC>(&job->database);
    d_TransactionC::current()->checkpoint();
    setup = d_RefC<ZNTInstrumentSetupC>(setup);
    calibration = d_RefC<ZNTCalibrationC>(calibration);
    correction = d_RefC<ZNTCorrectionC>(correction);
  });
  const auto statusOf = [](const ZNTMeasurementC& object) {
    return object.getZNTMeasData().getMeasurementStatus();
  };
  compare<ZNTMeasurementC>(
      {[&](ZNTMeasurementC& object, std::uint32_t) {
         object.setApplication(any(applications));
         object.setResultTechPoint(any(points));
         object.setZNTInstrumentSetup(setup);
         object.setZNTCalibration(calibration);
         object.setZNTCorrection(correction);
         // Besides the id, just the time and the last argument but one are not fixed at 0. The
         // latter is a mask of the bits 2 and 4, like those that the status filter gets below.
         object.setZNTMeasData(ZNTMeasDataC(L"P", time(), 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                                            0, 0, 0, 0, 0, 0, 0, 0, 0, 0, below(4) * 2, 0));
       },
       {[](auto& object) { return Key{double(numberOf(object.getResultTechPoint()))}; },
        [](auto& object) {
          return Key{double(numberOf(object.getApplication())),
                     object.getZNTMeasData().getTimeStamp()};
        }},
       [&] {
         const std::uint32_t positive = below(4) * 2, negative = below(4) * 2;
         const d_RefC<TechnicalPointC> point = any(points, true);
         const d_RefC<ApplicationC> parent = any(applications, true);
         return std::vector<Condition<ZNTMeasurementC>>{
             {std::make_shared<ZNTMeasStatusFilterC>(positive, negative),
              [=](auto& object) { return passes(statusOf(object), positive, negative); }},
             {std::make_shared<ZNTMeasTechPointFilterC>(point),
              [=](auto& object) {
                return point.is_null() || object.getResultTechPoint() == point;
              }},
             {std::make_shared<ZNTMeasParentFilterC>(parent),
              [=](auto& object) { return parent.is_null() || object.getApplication() == parent; }}};
       }});
}

TEST_F(QueriesTest, ControlPointPairs) {
  // The order compares the number of the transformation as decimal text, so 10 comes before 9.
  compare<ControlPointPairC>(
      {[&](ControlPointPairC& object, std::uint32_t) {
         object.setTransformation(transformations[below(12)]);
         object.modifyStatus(below(4), 0);
         TransformationControlPointC point;
         point.setPointId(L"P");
         object.setSourcePoint(point);
         object.setDestinationPoint(point);
       },
       {[](auto& object) { return Key{std::to_string(numberOf(object.getTransformation()))}; }},
       [&] {
         const std::uint32_t positive = below(4), negative = below(4);
         const d_RefC<TransformationC> parent = transformations[below(12)];
         return std::vector<Condition<ControlPointPairC>>{
             {std::make_shared<CtrlPntPairStatusFilterC>(positive, negative),
              [=](auto& object) {
                // One of the positive bits is enough here, unlike in passes(). A status of 1 holds
                // for the mask 3, and a positive mask of 0 asks for nothing.
                return (object.getStatus() & negative) == 0 &&
                       (positive == 0 || (object.getStatus() & positive) != 0);
              }},
             {std::make_shared<CtrlPntPairParentFilterC>(parent),
              [=](auto& object) { return object.getTransformation() == parent; }, 1}};
       }});
}

TEST_F(QueriesTest, Transformations) {
  compare<TransformationC>(
      {[&](TransformationC& object, std::uint32_t index) {
         object.setName((L"T" + std::to_wstring(below(9))).c_str());
         object.setModificationTime(1.0 + index);
         if (below(2) != 0) {
           const Helmert2dTrfParamC parameters;
           object.setTransformationParameters(&parameters);
         }
       },
       {[](auto& object) { return Key{narrow(object.getName())}; }},
       [&] {
         const std::uint32_t kind = below(2) * 2;
         const bool without = below(2) != 0;
         return std::vector<Condition<TransformationC>>{
             {std::make_shared<TrfKindFilterC>(kind, without),
              [=](auto& object) { return (object.getTransformationKind() == kind) != without; }}};
       }});
}

TEST_F(QueriesTest, CodeDescriptors) {
  compare<CodeDescriptorC>(
      {[&](CodeDescriptorC& object, std::uint32_t index) {
         object.setCodeId((L"C" + std::to_wstring(index)).c_str());
         object.setDescription(below(4) == 0 ? L"" : (L"D" + std::to_wstring(below(5))).c_str());
         object.setCodeGroup(any(groups, true));
         object.setIntendedUse(index % 7);  // a search for an equal id looks at it, too
         object.setLastUsageTime(time());
         // 7 and 50 have no common factor, so the indexes 0 to 49 give 50 different short cuts
         // from 100 to 149, clear of the constructor's 1 to 12. Index 8 gives 56 % 50 = 6, so 106.
         object.setShortCut(100 + index * 7 % 50);
       },
       {[](auto& object) { return Key{narrow(object.getCodeId())}; },
        [](auto& object) {
          // Codes without a description come last. U+FFFF begins with the byte 0xEF in UTF-8 and
          // so sorts behind the D of the others.
          return Key{narrow(*object.getDescription() ? object.getDescription() : L"\uFFFF")};
        },
        [](auto& object) { return Key{object.getLastUsageTime()}; },
        [](auto& object) { return Key{double(object.getShortCut())}; },
        [](auto& object) { return Key{double(numberOf(object.getCodeGroup()))}; }},
       [&] {
         // A mask of seven bits for the uses 0 to 6. As with the domains of applications, 0 lets
         // everything through, and without turns any other mask round.
         const std::uint32_t uses = below(128);
         const d_RefC<CodeGroupC> group = any(groups, true);
         const bool without = below(2) != 0;
         return std::vector<Condition<CodeDescriptorC>>{
             {std::make_shared<CodeDescrIntendedUseFilterC>(uses, without),
              [=](auto& object) {
                return uses == 0 || (uses >> object.getIntendedUse() & 1) != without;
              }},
             {std::make_shared<CodeDescrGroupFilterC>(group, without),
              [=](auto& object) { return (object.getCodeGroup() == group) != without; }}};
       }});
}

// Which of them is found depends on the use that the key names, and on the filter.
TEST_F(QueriesTest, CodesWithOneId) {
  inTransaction([&] {
    for (const std::uint32_t use : {1, 2, 3}) {
      auto* const code = createObject<CodeDescriptorC>(&job->database);
      code->setCodeId(L"oak");
      code->setIntendedUse(use);
      code->setCodeGroup(groups[9 - use]);
    }
  });
  // Use 2 is wanted in the first three: it is found without a restriction and with a filter that
  // allows 2, but not with one that allows only 3. With 0 wanted, the filter alone decides, and a
  // mask for use 4 leaves none.
  const struct {
    std::uint32_t wanted, allowed, found;  // 0: any, 0: all, 0: none
  } searches[] = {{2, 0, 2},      {2, 1 << 2, 2}, {2, 1 << 3, 0}, {0, 1 << 1, 1},
                  {0, 1 << 2, 2}, {0, 1 << 3, 3}, {0, 1 << 4, 0}};
  d_TransactionC transaction;
  transaction.begin();
  const d_ExtentC<CodeDescriptorC> extent(&job->database);
  const SortCriterionC<CodeDescriptorC> byId(SO_Ascending, 1);
  for (const auto& [wanted, allowed, found] : searches) {
    SCOPED_TRACE(testing::Message() << wanted << " among " << allowed);
    CodeDescriptorC key;
    key.setCodeId(L"oak");
    key.setIntendedUse(wanted);
    const CodeDescrIntendedUseFilterC filter(allowed, false);
    d_IteratorC<CodeDescriptorC> iterator;
    extent.select(&filter, &byId, iterator);
    ASSERT_EQ(extent.find(iterator, key, &byId, CT_Equal), found != 0);
    if (found != 0) {
      EXPECT_EQ(iterator.get_element()->getIntendedUse(), found);
    }
  }
  // Its place in the order of ids does not depend on the use.
  d_IteratorC<CodeDescriptorC> iterator;
  extent.setup_iterator(&byId, iterator);
  // The change is not written by a checkpoint before the search, which must still find the object
  // by its id.
  codes[0]->setIntendedUse(5);
  EXPECT_TRUE(extent.find(iterator, *codes[0].ptr(), &byId, CT_Same_Object));

  // A walk goes on in another order also from a code that the transaction has changed.
  const SortCriterionC<CodeDescriptorC> byUsageTime(SO_Ascending, 3);
  CodeDescriptorC oak;
  oak.setCodeId(L"oak");
  ASSERT_TRUE(extent.find(iterator, oak, &byId, CT_Equal));
  iterator.get_element()->setLastUsageTime(9);
  EXPECT_TRUE(extent.find(iterator, oak, &byId, CT_Equal, &byUsageTime));
}

TEST_F(QueriesTest, Features) {
  const GMP::RefCountPtrC<GMP::SpatialReferenceC> reference(new GMP::GeographicCoordinateSystemC);
  reference->SetCoordinateReferenceSystem(onMap);
  // Gives the least x of the envelope, which for a single point is its place. The object must have
  // a geometry, so the rectangle condition below checks the geometry type first.
  const auto placeOf = [](const FeatureC& object) {
    GMP::EnvelopeC envelope;
    (void)dynamic_cast<const GMP::GeometryC&>(*object.getGeometry()).GetEnvelope(envelope);
    double place = 0, others = 0;
    envelope.GetXYCoords(place, others, others, others);
    return place;
  };
  compare<FeatureC>(
      {[&](FeatureC& object, std::uint32_t index) {
         object.setFeatureId((L"F" + std::to_wstring(index)).c_str());
         object.setCreatorApplication(any(applications, true));
         object.setCreationTime(time());
         object.setModificationTime(time());
         object.setFeatureType(static_cast<std::uint8_t>(below(3)));
         object.modifyStatus(below(4) * 0x200, 0);  // bits that leave the geometry alone
         const double place = below(9);
         FeatureC::GeometryPtrC geometry;
         // A quarter of the features get a terrain, half a multipoint, and for 3 geometry stays
         // empty. Then no geometry type is set either, and the conditions below count on 0 for
         // such a feature.
         if (const std::uint32_t kind = below(4); kind == 0) {  // which the map does not have
           const GMP::RefCountPtrC<GMP::TerrainModelC> terrain(new GMP::TerrainModelC);
           const GMP::VertexC vertex(place, place, 0);
           terrain->SetTriangles({&vertex, 1}, {});
           geometry = terrain;
         } else if (kind < 3) {
           const GMP::RefCountPtrC<GMP::MultipointC> group(new GMP::MultipointC);
           const GMP::Point3DC point(place, place, 0);
           group->AddPoints({&point, 1});
           geometry = group;
         }
         if (geometry) {
           geometry->SetSpatialReference(reference.get());
           object.setGeometry(geometry);
           object.setGeometryType(geometry->GetGeometryType());
         }
       },
       {[](auto& object) { return Key{narrow(object.getFeatureId())}; },
        [](auto& object) { return Key{object.getCreationTime()}; },
        [](auto& object) { return Key{object.getModificationTime()}; },
        [](auto& object) {
          return Key{double(numberOf(object.getCreatorApplication())), object.getCreationTime()};
        },
        [](auto& object) {
          return Key{double(object.getGeometryType()), double(object.getFeatureType()),
                     narrow(object.getFeatureId())};
        }},
       [&] {
         const std::uint32_t positive = below(4) * 0x200, negative = below(4) * 0x200,
                             type = below(3);
         // The filter takes a mask with the bit of one geometry type, the condition the type
         // itself. 0 asks for features without a geometry.
         const std::uint32_t geometry = below(2) != 0 ? GMP::GeometryBaseC::Multipoint : 0;
         const bool without = below(2) != 0;
         const d_RefC<ApplicationC> parent = any(applications, true);
         const RectangleC area = rectangle();
         return std::vector<Condition<FeatureC>>{
             {std::make_shared<FeatureStatusFilterC>(positive, negative),
              [=](auto& object) { return passes(object.getStatus(), positive, negative); }},
             {std::make_shared<FeatureGeometryTypeFilterC>(1u << geometry, without),
              [=](auto& object) {
                return (geometry == static_cast<std::uint32_t>(object.getGeometryType())) !=
                       without;
              }},
             {std::make_shared<FeatureTypeFilterC>(type, without),
              [=](auto& object) { return (object.getFeatureType() == type) != without; }},
             {std::make_shared<FeatureRectangleFilterC>(area),
              [=](auto& object) {
                // Features without a geometry pass each rectangle, and the check for them has to
                // come before placeOf(), which reads the geometry. An area in the other system
                // lets only these through.
                return object.getGeometryType() == 0 || isIn(area, onMap, placeOf(object));
              }},
             {std::make_shared<FeatureApplicationFilterC>(parent),
              [=](auto& object) { return object.getCreatorApplication() == parent; }, 4}};
       }});
}

TEST_F(QueriesTest, FeatureRelations) {
  compare<FeatureRelationC>(
      {[&](FeatureRelationC& object, std::uint32_t index) {
         // Parents repeat after 7 indexes and the child changes then, so no two objects have the
         // same pair. Index 16 gives parent 2 and child 3; index 1 gives feature 1 in both roles.
         object.setParentFeature(features[index % 7]);
         object.setChildFeature(features[index / 7 % 8 + 1]);
         // About half of the numbers have the top bit set. The order takes them as signed, so
         // 0x80000002 counts as -2147483646 and comes before 0.
         object.setChildSequenceNumber(below(2) != 0 ? below(5) : 0x80000000 + below(5));
       },
       {[](auto& object) {
          return Key{double(numberOf(object.getParentFeature())),
                     double(static_cast<std::int32_t>(object.getChildSequenceNumber()))};
        },
        [](auto& object) { return Key{double(numberOf(object.getChildFeature()))}; }},
       [&] {
         const bool byParent = below(2) != 0;
         // Features 7 and 8 are no parents and feature 0 is no child, so some questions have an
         // empty answer.
         const d_RefC<FeatureC> feature = features[below(9)];
         return std::vector<Condition<FeatureRelationC>>{
             {std::make_shared<FeatureRelationParentFilterC>(feature, byParent),
              [=](auto& object) {
                return (byParent ? object.getParentFeature() : object.getChildFeature()) == feature;
              },
              byParent ? 1u : 2u}};
       }});
}

// The first position of each point shares its record with it.
TEST_F(QueriesTest, TechnicalPoints) {
  std::vector<d_RefC<AbstractPointC>> owners;
  PositionC position;
  position.coordinateClass = 35;  // those of one id are in the order of their classes
  inTransaction([&] {
    for (const d_RefC<TechnicalPointC>& point : points) {
      // The constructor's points get the same coordinate class as the new ones. With different
      // classes, points of one id would not stand in the order of their numbers, which the model
      // expects.
      owners.push_back(point->getAbstractPoint());
      point->setPosition(position);
    }
  });
  const auto idOf = [](const TechnicalPointC& object) {
    return narrow(object.getAbstractPoint()->getPointId());
  };
  compare<TechnicalPointC>(
      {[&](TechnicalPointC& object, std::uint32_t) {
         // The new positions belong to the points N0, N3, N6 and N9, so several share an id, while
         // the constructor's other points keep a single position.
         object.setAbstractPoint(any(owners));
         object.setCreatorApplication(any(applications, true));
         object.setTimeStamp(time());
         position.system = system();
         position.point.x = position.point.y = below(9);
         object.setPosition(position);
       },
       {[=](auto& object) { return Key{idOf(object)}; },
        [](auto& object) { return Key{object.getTimeStamp()}; },
        [](auto& object) {
          return Key{double(numberOf(object.getCreatorApplication())), object.getTimeStamp()};
        }},
       [&] {
         // The range ends at text such as N31, for 3. Compared as text, N0 to N31 holds N0, N1,
         // N10, N11, N2 and N3 of the twelve ids. No id comes before N0, so the condition only
         // looks at the upper end.
         const std::wstring id = L"N" + std::to_wstring(below(10)), other = id + L"1";
         const double from = time(), to = from + 3;
         const d_RefC<ApplicationC> parent = any(applications, true);
         const RectangleC area = rectangle();
         return std::vector<Condition<TechnicalPointC>>{
             {std::make_shared<TechPointIdFilterC>(id.c_str(), false),
              [=](auto& object) { return idOf(object) == narrow(id.c_str()); }},
             {std::make_shared<TechPointIdRangeFilterC>(L"N0", other.c_str()),
              [=](auto& object) { return idOf(object) <= narrow(other.c_str()); }},
             {std::make_shared<TechPointTimeRangeFilterC>(from, to),
              [=](auto& object) {
                return object.getTimeStamp() >= from && object.getTimeStamp() <= to;
              }},
             {std::make_shared<TechPointRectangleFilterC>(area),
              [=](auto& object) {
                const PositionC& its = object.getPosition();
                return isIn(area, its.system, its.point.x);
              }},
             {std::make_shared<TechPointApplicationFilterC>(parent),
              [=](auto& object) { return object.getCreatorApplication() == parent; }}};
       }});
}

}  // namespace
