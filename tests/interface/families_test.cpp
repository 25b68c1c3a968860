// What the handles of all persistent classes have in common.
#include <gtest/gtest.h>

#include <memory>

#include "interface/job.h"
#include "object_layer/core/classes.h"
#include "object_layer/core/filter.h"
#include "object_layer/core/object.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// The members are destroyed in reverse order: the transaction first, then the job, then the
// storages.
struct Families : testing::Test {
  Storages storages;
  Job job;
  DbTransactionC transaction;
};

// An object keeps a handle of its own, which is another one than the handle passed in but has the
// same type and leads back to the same object.
template <class Handle>
void expectOwnHandle(const Handle& handle) {
  API::BaseC* const own = objectOf(handle)->GetApiBase();
  ASSERT_NE(own, nullptr);
  EXPECT_NE(own, &handle);
  EXPECT_EQ(typeid(*own), typeid(Handle));
  EXPECT_EQ(objectOf(*own), objectOf(handle));
}

template <class Family>
void expectObjects() {
  typename Family::Object object;
  expectOwnHandle(object);
  EXPECT_EQ(object.GetUniqueId(), 0u);
  const typename Family::Object copy(object);
  EXPECT_NE(objectOf(copy), objectOf(object));
  object = copy;
  // Assigns the object to itself, after which it must still be good for the clone below.
  object = *&object;
  const std::unique_ptr<DbObjectC> clone(object.Clone());
  EXPECT_EQ(typeid(*clone), typeid(typename Family::Object));
  // Here the handle that the object knows is the clone itself, unlike the handles that
  // expectOwnHandle looks at.
  EXPECT_EQ(objectOf(*clone)->GetApiBase(), clone.get());

  typename Family::Reference reference(&object);
  expectOwnHandle(reference);
  EXPECT_FALSE(reference.IsNull());
  EXPECT_EQ(objectOf(*reference.Ptr()), objectOf(object));
  reference = nullptr;
  EXPECT_TRUE(reference.IsNull());
  EXPECT_EQ(reference.Ptr(), nullptr);
  EXPECT_EQ(errorOf([&] { reference->GetUniqueId(); }), ERR_Null_Reference);

  // The cast picks the constructor that takes an implementation; the result is a handle without an
  // object.
  typename Family::Object empty(static_cast<API::ImplObjectC*>(nullptr));
  EXPECT_EQ(errorOf([&] { empty.Clone(); }), ERR_Null_Pointer);
  // Assignment from an empty handle is refused except for ZNTMeasurementFamily, where it passes
  // without an error.
  const bool copiesValues = !std::is_same_v<Family, ZNTMeasurementFamily>;
  EXPECT_EQ(errorOf([&] { object = empty; }), copiesValues ? ERR_Null_Pointer : 0u);
  EXPECT_EQ(errorOf([&] { reference = &empty; }), ERR_Null_Pointer);
}

template <class Family>
void expectReferences(const typename Family::Reference& found) {
  const DbRefAnyC any = found;
  typename Family::Reference reference = any;
  reference = any;
  EXPECT_EQ(reference.Ptr(), found.Ptr());
  // Tries assignment from the general reference, assignment from a pointer and construction. All
  // must be refused and leave the target null, so the family under test must not be that of the
  // job.
  const auto refuse = [&]<class Other>(Other wrong) {
    EXPECT_EQ(errorOf([&] { wrong = any; }), ERR_Wrong_Type);
    EXPECT_EQ(errorOf([&] { wrong = found.Ptr(); }), ERR_Wrong_Type);
    EXPECT_EQ(errorOf([&] { Other made(any); }), ERR_Wrong_Type);
    EXPECT_TRUE(wrong.IsNull());
  };
  refuse(DbJobRefC());
}

template <class Family, int criteria>
void expectQueries(const DbDatabaseC& database) {
  // For classes without sort criteria the body is not instantiated, so their families need no
  // extent, iterator or criterion.
  if constexpr (criteria > 0) {
    const auto criterion = [](std::uint32_t number) {
      const typename Family::SortCriterion handle(SO_Descending, number);
      expectOwnHandle(handle);
      return handle.GetImpl()->getSortCriterion();
    };
    EXPECT_EQ(criterion(criteria - 1), criteria - 1u);
    // The first number beyond the range falls back to 0: with three criteria, 2 stays 2 and 3
    // becomes 0.
    EXPECT_EQ(criterion(criteria), 0u);

    const typename Family::Extent extent(&database);
    expectOwnHandle(extent);
    // Relies on AreAlike having created exactly one object of the class.
    EXPECT_EQ(extent.Cardinality(), 1u);
    typename Family::Iterator iterator;
    expectOwnHandle(iterator);
    const bool hasFilters = ClassTraits<typename Family::Class>::filterBase >= 0;
    extent.Select(nullptr, nullptr, iterator);
    // Without filters Select leaves an invalid iterator and the other queries find nothing,
    // whereas SetupIterator below works for all these classes.
    EXPECT_EQ(errorOf([&] { iterator.Not_done(); }), hasFilters ? 0u : ERR_Invalid_Iterator);
    EXPECT_EQ(extent.Count(nullptr), hasFilters ? 1u : 0u);
    EXPECT_EQ(extent.ExistsElement(nullptr), hasFilters);
    EXPECT_EQ(extent.SelectElement(nullptr).IsNull(), !hasFilters);

    extent.SetupIterator(nullptr, iterator);
    const typename Family::Reference found = iterator.GetElement();
    expectReferences<Family>(found);
    typename Family::Reference next;
    // GetElement has not moved the iterator, so the first Next still delivers the one object and
    // the second finds the end.
    EXPECT_TRUE(iterator.Next(next));
    EXPECT_FALSE(iterator.Next(next));
    EXPECT_EQ(next.Ptr(), found.Ptr());
    EXPECT_EQ(extent.CreateRefForUniqueId(found->GetUniqueId()).Ptr(), found.Ptr());
    EXPECT_EQ(errorOf([&] { iterator.GetElement(); }), ERR_Iterator_Exhausted);
    EXPECT_EQ(errorOf([&] { extent.Find(iterator, *found.Ptr(), nullptr, CT_Equal); }),
              ERR_Null_Pointer);
    const typename Family::SortCriterion byId;
    // Find puts the exhausted iterator back on the object.
    EXPECT_TRUE(extent.Find(iterator, *found.Ptr(), &byId, CT_Equal));
    EXPECT_EQ(iterator.GetElement().Ptr(), found.Ptr());
  }
}

}  // namespace

TEST_F(Families, AreAlike) {
  // One transaction spans both passes. The checkpoint between them makes the created objects
  // visible to the queries.
  transaction.Begin();
#define EXPECT_OBJECTS(ID, NAME, CRITERIA, FILTERS)              \
  {                                                              \
    SCOPED_TRACE(#NAME);                                         \
    expectObjects<NAME##Family>();                               \
    auto* const made = Db##NAME##C::Create##NAME(&job.database); \
    if (ID == 4) { /* a job belongs to its handle */             \
      delete made;                                               \
    }                                                            \
  }
  SURVEYJOB_PERSISTENT_CLASSES(EXPECT_OBJECTS)
#undef EXPECT_OBJECTS
  transaction.Checkpoint();
#define EXPECT_QUERIES(ID, NAME, CRITERIA, FILTERS)      \
  {                                                      \
    SCOPED_TRACE(#NAME);                                 \
    expectQueries<NAME##Family, CRITERIA>(job.database); \
  }
  SURVEYJOB_PERSISTENT_CLASSES(EXPECT_QUERIES)
#undef EXPECT_QUERIES
}
