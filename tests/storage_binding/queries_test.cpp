// Every query beside the same question to a list in memory.
#include <algorithm>
#include <optional>
#include <random>
#include <vector>

#include "object_layer/core/extent.h"
#include "object_layer/survey/application.h"
#include "storage_binding/database_fixture.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using Order = SortCriterionC<ApplicationC>;
using Iterator = d_IteratorC<ApplicationC>;

struct Row {
  std::uint32_t number;
  std::uint32_t type;
  double time;
  std::uint32_t domain;

  double key(std::uint32_t sortKind) const {
    return sortKind == 1 ? type : sortKind == 2 ? time : number;
  }
};

std::optional<std::uint32_t> numberAt(const Iterator& iterator) {
  return iterator.not_done() ? std::optional(iterator.get_element().getObjectId().getUniqueId())
                             : std::nullopt;
}

class QueriesTest : public DatabaseTest {
protected:
  QueriesTest() {
    inTransaction([&] {
      std::vector<ApplicationC*> made;
      for (int i = 0; i < 60; ++i) {
        Row row{0, 15000 + below(8), 60000.0 + below(10), below(4)};
        made.push_back(createObject<ApplicationC>(&job->database, L"Survey", row.domain, row.type));
        made.back()->setCreationTime(row.time);
        rows.push_back(row);
      }
      d_TransactionC::current()->checkpoint();
      for (std::size_t i = 0; i < made.size(); ++i) {
        rows[i].number = made[i]->getObjectId().getUniqueId();
      }
    });
    inTransaction([&] {  // some numbers are free
      for (int i = 0; i < 15; ++i) {
        const auto gone = rows.begin() + below(rows.size());
        extent.create_ref_for_unique_id(gone->number).delete_object();
        rows.erase(gone);
      }
    });
  }

  /// What a walk is to give.
  std::vector<Row> selected(std::uint32_t sortKind, std::uint32_t domains) const {
    std::vector<Row> all;
    std::ranges::copy_if(rows, std::back_inserter(all), [&](const Row& row) {
      return domains == 0 || (domains >> row.domain & 1) != 0;
    });
    std::ranges::stable_sort(
        all, {}, [&](const Row& row) { return std::pair(row.key(sortKind), row.number); });
    return all;
  }

  std::uint32_t below(std::size_t limit) { return static_cast<std::uint32_t>(random() % limit); }

  std::mt19937 random{7};
  std::unique_ptr<OpenJob> job = newJob();
  d_ExtentC<ApplicationC> extent{&job->database};
  std::vector<Row> rows;
};

TEST_F(QueriesTest, GiveWhatTheModelGives) {
  d_TransactionC transaction;
  transaction.begin();
  for (std::uint32_t round = 0; round < 1200; ++round) {
    SCOPED_TRACE(round);
    const std::uint32_t domains = round % 3 == 0 ? 0 : below(15);
    const ApplDomainFilterC filter(domains, false);
    const std::uint32_t walkKind = below(3);
    Iterator iterator;
    const Order walkOrder(SO_Ascending, walkKind);
    extent.select(domains ? &filter : nullptr, &walkOrder, iterator);
    const std::vector<Row> walked = selected(walkKind, domains);
    ASSERT_EQ(numberAt(iterator), walked.empty() ? std::nullopt : std::optional(walked[0].number));
    if (round % 4 == 0) {
      for (const Row& row : walked) {
        ASSERT_EQ(numberAt(iterator), row.number);
        iterator.advance();
      }
      ASSERT_FALSE(iterator.not_done());
      continue;
    }

    // A search in the middle of the walk, in any order.
    const std::uint32_t kind = below(3);
    const bool isDescending = below(2) != 0;
    const std::vector<Row> found = selected(kind, domains);
    const auto comparison = static_cast<CompareTypeEnumT>(1 + below(6));
    ApplicationC key(below(4), 14999 + below(10));
    key.setCreationTime(59999.0 + below(12));
    Row wanted{below(70), key.getApplType(), key.getCreationTime(), 0};
    if (comparison == CT_Same_Object && below(3) != 0) {
      wanted = rows[below(rows.size())];
      key = ApplicationC(0, wanted.type);
      key.setCreationTime(wanted.time);
    }
    if (wanted.number == 0) {
      wanted.number = 1;
    }
    key.setObjectId({job->database.getRegistryHandle(), 3, wanted.number});

    auto place = found.end();
    const double at = wanted.key(kind);
    const auto first = [&](auto&& qualifies) { return std::ranges::find_if(found, qualifies); };
    const auto atLeast = first([&](const Row& row) { return row.key(kind) >= at; });
    const auto greater = first([&](const Row& row) { return row.key(kind) > at; });
    switch (comparison) {
      case CT_Equal:
        place = atLeast != greater ? atLeast : found.end();
        break;
      case CT_Greater:
        place = greater;
        break;
      case CT_Greater_Equal:
        place = atLeast;
        break;
      case CT_Less:
        place = atLeast == found.begin() ? found.end() : atLeast - 1;
        break;
      case CT_Less_Equal:
        place = greater == found.begin() ? found.end() : greater - 1;
        break;
      default:
        place = first(
            [&](const Row& row) { return row.number == wanted.number && row.key(kind) == at; });
    }
    const Order order(isDescending ? SO_Descending : SO_Ascending, kind);
    const bool isFound = extent.find(iterator, key, &order, comparison);
    ASSERT_EQ(isFound, place != found.end()) << "kind " << kind << " comparison " << comparison;
    if (!isFound) {
      continue;
    }
    ASSERT_EQ(numberAt(iterator), place->number) << "kind " << kind << " comparison " << comparison;
    // The walk goes on from there, in that order.
    Iterator copy(iterator);
    isDescending ? copy.stepBack() : copy.advance();
    ASSERT_EQ(numberAt(copy),
              place + 1 == found.end() ? std::nullopt : std::optional(place[1].number));
    isDescending ? iterator.advance() : iterator.stepBack();
    ASSERT_EQ(numberAt(iterator),
              place == found.begin() ? std::nullopt : std::optional(place[-1].number));
  }
}

}  // namespace
