// What programs write as arguments: this source must compile, and each literal must mean what it
// means in the header.
#include <gtest/gtest.h>

#include <type_traits>

#include "interface/job.h"

using namespace ODM;
using namespace surveyjob::test;

// Constructibility is asserted at compile time because a call that must not compile cannot stand
// in a test body. With these forms refused, a stray bool, int or nullptr cannot become a job, a
// variant or a filter by way of a conversion.
static_assert(!std::is_constructible_v<DbJobC, bool>);
static_assert(!std::is_constructible_v<DbVariantC, int>);
static_assert(!std::is_constructible_v<DbVariantC, std::nullptr_t>);
static_assert(!std::is_constructible_v<DbApplicationSortCriterionC, std::nullptr_t>);
static_assert(!std::is_constructible_v<DbApplicationFilterListC, std::nullptr_t>);
// Convertible means implicitly convertible, so this says nothing about an explicit construction
// from the pointer.
static_assert(!std::is_convertible_v<API::ImplObjectC*, DbRefAnyC>);
static_assert(!std::is_copy_constructible_v<DbDatabaseC>);
// The copy-initialisation of a feature reference from DbRefAnyC in the test below needs this
// conversion to be implicit.
static_assert(std::is_convertible_v<DbRefAnyC, DbFeatureRefC>);

TEST(Literals, AreNeverObjectsOfTheLibrary) {
  const Storages storages;
  // The literal 0 is an int but also a null pointer constant, so an overload for pointers can
  // compete with one for numbers. Here it has to count as a number, while DbApplicationRefC(0)
  // below has to be a null reference.
  EXPECT_EQ(DbApplicationC(0).GetApplDomainKind(), 0u);
  EXPECT_EQ(DbApplicationC(1, 15000).GetApplType(), 15000u);
  EXPECT_STREQ(DbApplicationC(nullptr, 0, 0).GetApplId(), L"");
  EXPECT_TRUE(DbApplicationRefC(nullptr).IsNull());
  EXPECT_TRUE(DbApplicationRefC(0).IsNull());
  EXPECT_TRUE(DbRefAnyC(nullptr).IsNull());
  EXPECT_TRUE(DbRefAnyC(0).IsNull());
  DbFeatureC feature;
  DbFeatureRefC reference = DbRefAnyC(&feature);
  // The line above constructs and this one assigns, and overloads are resolved separately for the
  // two. The same holds for nullptr and 0 below.
  reference = DbRefAnyC(&feature);
  EXPECT_NE(reference.Ptr(), nullptr);
  reference = nullptr;
  reference = 0;
  EXPECT_TRUE(reference.IsNull());
  EXPECT_EQ(DbTechnicalPointSortCriterionC(0).GetSortOrder(), 0u);
  EXPECT_EQ(DbTechnicalPointSortCriterionC(1, 4).GetSortCrit(), 4u);
  EXPECT_EQ(DbFeatureSortCriterionC(SO_Descending, DbFeatureC::SC_SPATIAL).GetSortCrit(), 6u);
  EXPECT_TRUE(DbApplicationFilterListC(true).IsFilterList());
  EXPECT_TRUE(DbApplicationFilterListC(0).IsFilterList());
  EXPECT_EQ(DbApplDomainFilterC(3, true).GetApplicationDomain(), 3u);

  EXPECT_STREQ(DbGenericResultC(0).GetResultType(), "");
  EXPECT_STREQ(DbGenericResultC(nullptr, 100).GetResultType(), "");
  // Construction and call are both inside the lambda, so the test leaves open which of them
  // reports the null.
  EXPECT_EQ(errorOf([] { DbGenericResultAccessorC(nullptr).GetCapacity(); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([] { DbGenericResultAccessorC(0).GetCapacity(); }), ERR_Null_Pointer);
  EXPECT_EQ(DbVariantC(DbVariantC::VT_Long, 0).GetLongVal(), 0);
  EXPECT_EQ(DbVariantC(5, 7, 0).GetLongVal(), 7);
  EXPECT_EQ(DbVariantC(5, -7, DbVariantC::PQ_None).GetLongVal(), -7);
  // The third argument depends on the second: after 0.5 the 1 is the physical quantity, but after
  // L"text" the 2 is a length and leaves L"te".
  EXPECT_EQ(DbVariantC(8, 0.5, 1).GetPhysicalQuantity(), 1u);
  EXPECT_TRUE(DbVariantC(11, true).GetBooleanVal());
  EXPECT_STREQ(DbVariantC(10, "text", 4).GetASCIIStringVal(), "text");
  EXPECT_STREQ(DbVariantC(9, L"text", 2).GetWStringVal(), L"te");
  DbVariantC value;
  // These calls have no expectation: they need to compile without ambiguity and to run without an
  // exception.
  value.SetULongVal(1);
  value.SetShortVal(1);
  value.SetASCIIStringVal(nullptr);
  value.SetWStringVal(0, 0);

  DbDatabaseC named("name"), unnamed(nullptr), zero(0);
  unnamed.UseConnection(nullptr);
  unnamed.UseConnection(0);
  // No usable connection was set, so both calls fail for that reason, and the null name in the
  // second one does not change the error.
  EXPECT_EQ(errorOf([&] { unnamed.Open("A", 2); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([&] { unnamed.Open(nullptr, AS_Read_Only); }), ERR_Not_Connected);
  EXPECT_EQ(errorOf([] { DbMixedLogC log(nullptr); }), ERR_Invalid_Connection);
  EXPECT_EQ(errorOf([] { DbApplicationExtentC extent(nullptr, 0); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([] { DbApplicationC::CreateApplication(0); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([] { DbApplicationC::CreateApplication(nullptr, nullptr); }), ERR_Null_Pointer);
  EXPECT_EQ(errorOf([] { DbDatabaseEventC(nullptr).GetEventKind(); }), ERR_Null_Pointer);
  EXPECT_EQ(DbYmdhmsC(0).year, 0);
  EXPECT_EQ(DbModjulC(1).modifiedJulianDate, 1.0);
}
