// Lines, areas and other figures, their parts, and what applications made of them, through their
// handles.
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "interface/found_job.h"
#include "interface/handle_rules.h"
#include "object_layer/survey/abstract_point.h"
#include "object_layer/survey/technical_point.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

using GeometryPtr = DbFeatureC::GeometryPtrC;

/// A point on the grid.
GMP::Point3DC at(double east, double north, std::uint32_t id = 0) {
  // Takes east before north, as x and y. The id names the survey point that the corner belongs to;
  // 0 stands for a corner without one.
  GMP::Point3DC point(east, north, 1);
  point.GetVertex().SetID(static_cast<std::int32_t>(id));
  return point;
}

/// Lines from each point to the next one.
template <class Figure>
GeometryPtr joined(const std::vector<GMP::Point3DC>& points) {
  const GMP::RefCountPtrC<GMP::SpatialReferenceC> grid = new GMP::UnknownCoordinateSystemC(3);
  grid->SetCoordinateReferenceSystem({3, 1, 0});
  const GMP::RefCountPtrC<Figure> figure = new Figure(grid.get());
  // Makes one segment fewer than there are points: four corners give three lines. With no point or
  // a single one the figure stays empty but still has its coordinate system, which figure() makes
  // use of.
  for (std::size_t i = 1; i < points.size(); ++i) {
    GMP::LineC line;
    line.Create(points[i - 1], points[i]);
    figure->AddSegment(line);
  }
  return figure;
}

GMP::EnvelopeC envelopeOf(const GeometryPtr& geometry) {
  GMP::EnvelopeC envelope;
  // A null geometry, or one of another kind, leaves the envelope as it was constructed. Callers
  // that need a real extent test for a geometry or for IsEmpty first.
  if (const auto* const figure = dynamic_cast<const GMP::GeometryC*>(geometry.get())) {
    figure->GetEnvelope(envelope);
  }
  return envelope;
}

SDI::RectangleC rectangle(std::uint32_t system, double south, double west, double north,
                          double east) {
  // Corners are given as north, east in x, y. That is the order of stored positions and the
  // reverse of the geometry's, so maximum.y is the eastern edge.
  return SDI::RectangleC(new RectangleC({system, 1, 0}, {south, west, 0}, {north, east, 0}));
}

using FeatureAttributes = HandleRulesTest;

}  // namespace

TEST_F(FeatureAttributes, AreKept) {
  // Gives first<ApplicationFamily>() below an application to refer to.
  commit([&] { DbApplicationC::CreateApplication(&job->database)->SetApplId(L"Day"); });
  const GeometryPtr line = joined<GMP::Polyline2DC>({at(1, 2), at(3, 4)});
  using Feature = DbFeatureC;
  // Each entry pairs a way to set an attribute with a way to check it. The two written out by
  // hand, display attributes and geometry, have no plain value to compare.
  expectKept<FeatureFamily>(
      &Feature::CreateFeature,
      {text(16, &Feature::SetFeatureId, &Feature::GetFeatureId),
       reference(&Feature::SetCreatorApplication, &Feature::GetCreatorApplication,
                 first<ApplicationFamily>()),
       value(&Feature::SetCreationTime, &Feature::GetCreationTime, 57484.25),
       value(&Feature::SetModificationTime, &Feature::GetModificationTime, 57485.5),
       value(&Feature::SetFeatureType, &Feature::GetFeatureType, 255),
       value(&Feature::SetStoredPointKind, &Feature::GetStoredPointKind, 3),
       flags(&Feature::ModifyStatus, &Feature::GetStatus, 0xFA82),
       {[](Feature& feature) {
          SDI::DisplayAttributesC attributes;
          attributes.GetImpl()->colour = 0xFF8040;
          attributes.GetImpl()->last = 7;
          feature.SetDisplayAttributes(attributes);
        },
        [](const Feature& feature) {
          const SDI::DisplayAttributesC attributes = feature.GetDisplayAttributes();
          return attributes.GetImpl()->colour == 0xFF8040 && attributes.GetImpl()->last == 7;
        }},
       {[=](Feature& feature) { feature.SetGeometry(line); },
        [](const Feature& feature) {
          // The line from (1, 2) to (3, 4) has its centre at (2, 3), and the comparison expects
          // NaN for the height of this flat line. An envelope that is empty is ruled out first.
          return feature.GetGeometry() && !envelopeOf(feature.GetGeometry()).IsEmpty() &&
                 envelopeOf(feature.GetGeometry()).GetCenterPoint() == GMP::Point3DC(2, 3, NAN);
        }},
       value(&Feature::SetGeometryType, &Feature::GetGeometryType, GMP::GeometryBaseC::Polyline2D),
       result(&Feature::GetGenericResult, &Feature::PeekGenericResult, &Feature::SetGenericResult,
              Null::removes)});

  using Relation = DbFeatureRelationC;
  // Parent and child need a feature to refer to, and in this test features are made only by the
  // block above, so the order of the blocks matters. The sequence number has its highest bit set,
  // so a detour through a signed or shorter number would show.
  expectKept<FeatureRelationFamily>(
      &Relation::CreateFeatureRelation,
      {reference(&Relation::SetParentFeature, &Relation::GetParentFeature, first<FeatureFamily>()),
       reference(&Relation::SetChildFeature, &Relation::GetChildFeature, first<FeatureFamily>()),
       value(&Relation::SetChildSequenceNumber, &Relation::GetChildSequenceNumber, 0x87654321),
       flags(&Relation::ModifyRolesOfChildFlag, &Relation::GetRolesOfChildFlag),
       result(&Relation::GetGenericResult, &Relation::PeekGenericResult,
              &Relation::SetGenericResult)});

  using Result = DbFeatureResultC;
  expectKept<FeatureResultFamily>(
      &Result::CreateFeatureResult,
      {text(16, &Result::SetRoleName, &Result::GetRoleName),
       value(&Result::SetTimeStamp, &Result::GetTimeStamp, 57486.5),
       value(&Result::SetSequenceNumber, &Result::GetSequenceNumber, 0x87654321),
       reference(&Result::SetFeature, &Result::GetFeature, first<FeatureFamily>()),
       reference(&Result::SetApplication, &Result::GetApplication, first<ApplicationFamily>()),
       flags(&Result::ModifyFeatureResultFlag, &Result::GetFeatureResultFlag),
       result(&Result::GetGenericFeatureResData, &Result::PeekGenericFeatureResData,
              &Result::SetGenericFeatureResData)});
}

namespace {

// ---- A survey of figures of all types, by another program. What one has shows its number.

constexpr std::uint32_t figures = 24;
// Chosen by i % 7 and matched to the masks in PassTheirFilters. With 0x202 required and 0x8000
// forbidden, 0x202 passes, 0x2 lacks a bit, and 0xEA82 has both required bits but fails on the
// forbidden one.
constexpr std::uint32_t states[] = {0, 0x2, 0x80, 0x202, 0x8000, 0xEA82, 0x400};
// They differ in case or by a letter at the end, so a search for "Role" that ignored case or
// compared only beginnings would find too many.
constexpr const char* roles[] = {"R", "Role", "role", "Roles", "S"};

// Puts the figures on a grid of eight columns, 10 apart, and lets i % 5 choose the type. Number 11
// stands at east 30, north 10 and is a Polyline3DC; number 9 has no geometry at all. The same i
// gives the same figure again, so tests can redraw one and compare.
GeometryPtr figure(std::uint32_t i) {
  const double east = 10.0 * (i % 8), north = 10.0 * (i / 8);
  const std::vector<GMP::Point3DC> corners = {at(east, north), at(east + 5, north),
                                              at(east, north + 5), at(east, north)};
  switch (i % 5) {
    case 0:
      return joined<GMP::Polyline2DC>({corners[0], corners[1]});
    case 1:
      return joined<GMP::Polyline3DC>(corners);
    case 2:
      return joined<GMP::Area2DC>(corners);
    case 3: {
      const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
      // The empty line is made only for its spatial reference, which the group then has in common
      // with the other figures.
      group->SetSpatialReference(joined<GMP::Polyline2DC>({})->GetSpatialReference().get());
      group->AddPoints(corners);
      return group;
    }
    default:
      return {};
  }
}

/// A point with a position on the grid.
DbTechnicalPointC* addPoint(DbDatabaseC& database, const std::wstring& id) {
  // Makes the abstract point with the id and hangs the new technical point on it. Callers that
  // need the point beyond the commit keep it in a DbTechnicalPointRefC.
  auto* const point = DbTechnicalPointC::CreateTechnicalPoint(&database);
  point->GetImpl()->setAbstractPoint(
      d_RefC<AbstractPointC>(createObject<AbstractPointC>(database.GetImpl(), id.c_str())));
  return point;
}
// Takes east before north like at(), and turns them round for the stored position.
void place(DbTechnicalPointC& point, double east, double north) {
  PositionC position;
  position.system = {3, 1, 0};
  position.point = {north, east, 0};
  position.coordinateClass = 35;
  point.GetImpl()->setPosition(position);
}

// Has to run inside a commit. The numbers are spread by fixed rules of i, so tests can work out
// what to expect.
void drawFigures(DbDatabaseC* database) {
  DbApplicationC* const applications[] = {DbApplicationC::CreateApplication(database),
                                          DbApplicationC::CreateApplication(database), nullptr};
  applications[0]->SetApplId(L"Day");
  applications[1]->SetApplId(L"Night");
  const DbCodeGroupC water(L"Water"), roads(L"Roads");
  const DbCodeGroupRefC groups[] = {DbCodeGroupC::CreateCodeGroup(database, &water),
                                    DbCodeGroupC::CreateCodeGroup(database, &roads)};
  std::vector<DbCodeDescriptorC*> codes;
  for (const wchar_t* const id : {L"shore", L"pipe", L"kerb", L"other"}) {
    const DbCodeDescriptorC code(id);
    codes.push_back(DbCodeDescriptorC::CreateCodeDescriptor(database, &code));
    if (codes.size() < 4) {
      // The size is already 1, 2 or 3 here, so "shore" and "pipe" go to Water and "kerb" to Roads.
      // "other" stays without a group.
      codes.back()->SetCodeGroup(groups[codes.size() / 3]);
    }
  }
  std::vector<DbFeatureC*> features;
  for (std::uint32_t i = 0; i < figures; ++i) {
    auto* const feature = DbFeatureC::CreateFeature(database);
    // 7 has no common factor with 24, so each id from F0 to F23 occurs once but not in the order
    // of creation: number 1 is F7 and number 4 is F4. The factors 5 and 11 do the same for the
    // times.
    feature->SetFeatureId((L"F" + std::to_wstring(i * 7 % figures)).c_str());
    // Every third figure gets a null creator, which the application filter is later asked for as
    // well.
    feature->SetCreatorApplication(applications[i % 3]);
    feature->SetCreationTime(i * 5 % figures);
    feature->SetModificationTime(i * 11 % figures);
    feature->SetFeatureType(static_cast<std::uint8_t>(i % 4));
    feature->ModifyStatus(states[i % 7], 0);
    feature->SetGeometry(figure(i));
    for (std::uint32_t code = 0; code < 4; ++code) {
      // The lowest four bits of i choose the codes: figure 5 gets "shore" and "kerb", while 0 and
      // 16 get none.
      if ((i >> code & 1) != 0) {
        codes[code]->CreateCodeInstance(false)->SetOwner(feature);
      }
    }
    features.push_back(feature);
  }
  // The first three figures have the others as parts; the second one is part of the first, too.
  for (std::uint32_t i = 1; i < figures; ++i) {
    auto* const relation = DbFeatureRelationC::CreateFeatureRelation(database);
    // Figures 1 and 2 are parts of figure 0; from 3 on the parent is i % 3, so figure 4 belongs to
    // 1 and figure 5 to 2. This makes 23 relations, one for each figure but the first.
    relation->SetParentFeature(features[i < 3 ? 0 : i % 3]);
    relation->SetChildFeature(features[i]);
    relation->SetChildSequenceNumber(i * 5 % figures);
    relation->ModifyRolesOfChildFlag(i, 0);
  }
  for (std::uint32_t i = 0; i < 40; ++i) {
    auto* const result = DbFeatureResultC::CreateFeatureResult(database);
    // Results alternate between the two applications, which gives each of them 20.
    result->SetApplication(applications[i % 2]);
    result->SetFeature(features[i % 7]);
    result->SetRoleName(roles[i % 5]);
    // 7 has no common factor with 40, so no sequence number occurs twice. The variant stored below
    // holds i itself, from which a reader can compute the number again.
    result->SetSequenceNumber(i * 7 % 40);
    result->SetTimeStamp(i * 3 % 40);
    // Halving i first gives both applications all four flag values. With i % 4 alone, one
    // application would have only even flags and the other only odd ones.
    result->ModifyFeatureResultFlag(static_cast<std::uint16_t>(i / 2 % 4), 0);
    result->GetGenericFeatureResData("length")->SetVariant(
        "metres", DbVariantC(DbVariantC::VT_ULong, i, DbVariantC::PQ_Distance));
  }
}

// The job is written by another program, so the tests that use it read what was stored and not
// objects still in their own memory.
const ChildProgram surveyor("surveyor of features", [](ChildContext& context) {
  return leaveJob(context, [](StoredJob& job) {
    commit([&] { drawFigures(&job.database); });
    // A line whose vertices name survey points.
    std::vector<DbTechnicalPointRefC> points;
    // The points are committed before the fence is drawn, since its vertices carry their unique
    // ids.
    commit([&] {
      for (int i = 0; i < 3; ++i) {
        points.emplace_back(addPoint(job.database, L"P" + std::to_wstring(i)));
        // Far from the 24 figures, so the rectangles used in the filter tests do not reach the
        // fence.
        place(*points.back().Ptr(), 1000 + 10 * i, 1000);
      }
    });
    commit([&] {
      std::vector<GMP::Point3DC> vertices;
      for (int i = 0; i < 3; ++i) {
        vertices.push_back(at(1000 + 10 * i, 1000, points[i]->GetUniqueId()));
      }
      auto* const fence = DbFeatureC::CreateFeature(&job.database);
      fence->SetFeatureId(L"Fence");
      fence->SetGeometry(joined<GMP::Polyline2DC>(vertices));
      fence->ModifyStatus(0x4, 0);
    });
  });
});

struct FoundFeatures : FoundJobTest {
  FoundFeatures() : FoundJobTest(surveyor) {}
};

}  // namespace

TEST_F(FoundFeatures, HavePartsAndResults) {
  const auto features = all<FeatureFamily>();
  // The fence was made last, so the first 24 features are the figures in the order of their
  // numbers and features[i] can be compared with figure(i).
  ASSERT_EQ(features.size(), figures + 1);
  for (std::uint32_t i = 0; i < figures; ++i) {
    SCOPED_TRACE(i);
    const DbFeatureC& feature = *features[i].Ptr();
    const GeometryPtr drawn = figure(i);
    ASSERT_EQ(static_cast<bool>(feature.GetGeometry()), static_cast<bool>(drawn));
    EXPECT_EQ(feature.GetGeometryType(),
              drawn ? drawn->GetGeometryType() : GMP::GeometryBaseC::Unknown);
    if (drawn) {
      // Compares the centres of the envelopes, which is enough to tell the places on the grid
      // apart.
      EXPECT_EQ(envelopeOf(feature.GetGeometry()).GetCenterPoint(),
                envelopeOf(drawn).GetCenterPoint());
    }

    for (const bool isParent : {true, false}) {
      const DbFeatureRelationSetC& set = isParent ? *feature.GetChildrenFeatureRelationSet()
                                                  : *feature.GetParentFeatureRelationSet();
      EXPECT_EQ(set.GetUseParentRelation(), isParent);
      EXPECT_EQ(set.GetParent(), &feature);
      // Takes all relations in the order of the matching criterion and drops those of other
      // features. What is left is in the order the set has to deliver, so the sequence is checked
      // along with the members.
      Numbers expected = allInOrder<FeatureRelationFamily>(
          SO_Ascending,
          isParent ? DbFeatureRelationC::SC_PARENT_FEATURE : DbFeatureRelationC::SC_CHILD_FEATURE);
      std::erase_if(expected, [&](std::uint32_t number) {
        const auto each = DbFeatureRelationExtentC(&job->database).CreateRefForUniqueId(number);
        return (isParent ? each->GetParentFeature() : each->GetChildFeature()).Ptr() != &feature;
      });
      DbFeatureRelationIteratorC iterator;
      const DbFeatureRelationSortCriterionC noOrder;
      set.SetupIterator(&noOrder, iterator);
      EXPECT_EQ(numbersIn(iterator), expected);
      EXPECT_EQ(set.Cardinality(), expected.size());
      EXPECT_EQ(set.IsEmpty(), expected.empty());
      // Only figures 0, 1 and 2 have parts, and only figure 0 is part of nothing.
      EXPECT_EQ(expected.empty(), isParent ? i > 2 : i == 0);
    }
  }
  for (const auto& application : all<ApplicationFamily>()) {
    const DbFeatureResultSetC& set = *application->GetFeatureResultSet();
    EXPECT_EQ(set.GetParent(), application.Ptr());
    EXPECT_EQ(set.Cardinality(), 20u);
    EXPECT_EQ(set.Count(nullptr), 20u);
    DbFeatureResultRolenameFilterC role("Role");
    // 8 of the 40 results have i % 5 == 1 and thus the role "Role"; half of them belong to each
    // application.
    EXPECT_EQ(set.Count(&role), 4u);
    DbFeatureResultIteratorC iterator;
    // Starts as an empty name with 0, which is smaller than any stored result because all roles
    // have letters. Each step must then be strictly greater, so a result that came twice would
    // fail as well.
    std::pair<std::string, std::uint32_t> last;
    set.Select(nullptr, nullptr, iterator);
    for (DbFeatureResultRefC each; iterator.Next(each);) {
      const std::pair<std::string, std::uint32_t> next(each->GetRoleName(),
                                                       each->GetSequenceNumber());
      EXPECT_LT(last, next);
      last = next;
      DbVariantC metres;
      EXPECT_TRUE(each->PeekGenericFeatureResData()->GetVariant("metres", metres));
      // The result made with i = 3 has the length 3 and the sequence number 3 * 7 % 40 = 21. The
      // test shows that the generic data still belong to their own result.
      EXPECT_EQ(metres.GetULongVal() * 7 % 40, each->GetSequenceNumber());
    }
    // The set already restricts its search to one application, so a second filter by parent is
    // refused, even if it names the same one.
    DbFeatureResultParentFilterC again(application);
    EXPECT_EQ(errorOf([&] { set.Count(&again); }), ERR_Filters_Clash);
  }
}

TEST_F(FoundFeatures, ComeInEveryOrder) {
  using Feature = DbFeatureC;
  const auto byId = [](const DbObjectC& object) { return object.GetUniqueId(); };
  expectOrder<FeatureFamily>(Feature::SC_ID, byId);
  // Ids are compared as text, which puts F10 before F2.
  expectOrder<FeatureFamily>(Feature::SC_FEATURE_ID,
                             [](const Feature& f) { return std::wstring(f.GetFeatureId()); });
  expectOrder<FeatureFamily>(Feature::SC_CREATION_TIME, std::mem_fn(&Feature::GetCreationTime));
  expectOrder<FeatureFamily>(Feature::SC_MODIFICATION_TIME,
                             std::mem_fn(&Feature::GetModificationTime));
  // Features of one creator come by time. numberOf turns the reference into a number, so that
  // creators can be compared.
  expectOrder<FeatureFamily>(Feature::SC_APPLICATION_TIME, [](const Feature& f) {
    return std::pair(numberOf(f.GetCreatorApplication()), f.GetCreationTime());
  });
  expectOrder<FeatureFamily>(Feature::SC_TYPE, [](const Feature& f) {
    return std::tuple(f.GetGeometryType(), f.GetFeatureType(), std::wstring(f.GetFeatureId()));
  });

  using Relation = DbFeatureRelationC;
  expectOrder<FeatureRelationFamily>(Relation::SC_ID, byId);
  expectOrder<FeatureRelationFamily>(Relation::SC_PARENT_FEATURE, [](const Relation& r) {
    return std::pair(numberOf(r.GetParentFeature()), r.GetChildSequenceNumber());
  });
  // The key is the child alone, whereas relations by parent are also ordered by their sequence
  // number.
  expectOrder<FeatureRelationFamily>(
      Relation::SC_CHILD_FEATURE, [](const Relation& r) { return numberOf(r.GetChildFeature()); });

  using Result = DbFeatureResultC;
  expectOrder<FeatureResultFamily>(Result::SC_ID, byId);
  expectOrder<FeatureResultFamily>(Result::SC_APPLICATION_ROLE, [](const Result& r) {
    return std::tuple(numberOf(r.GetApplication()), std::string(r.GetRoleName()),
                      r.GetSequenceNumber());
  });
  expectOrder<FeatureResultFamily>(Result::SC_APPLICATION_TIME, [](const Result& r) {
    return std::pair(numberOf(r.GetApplication()), r.GetTimeStamp());
  });
  expectOrder<FeatureResultFamily>(Result::SC_FEATURE,
                                   [](const Result& r) { return numberOf(r.GetFeature()); });
}

TEST_F(FoundFeatures, PassTheirFilters) {
  using Feature = DbFeatureC;
  using Passes = std::function<bool(const Feature&)>;
  // Each filter stands beside a function that decides the same question through the getters of the
  // feature. What the database finds is compared with what this function lets pass.
  std::vector<std::pair<std::unique_ptr<DbFeatureFilterC>, Passes>> filters;
  // The list takes over the filter; the pointer returned is for setting it up further and stays
  // good as long as the list does.
  const auto add = [&](auto* filter, Passes passes) {
    filters.emplace_back(filter, std::move(passes));
    return filter;
  };

  for (const auto& [positive, negative] :
       {std::pair(0u, 0u), {0x2u, 0u}, {0x202u, 0x8000u}, {0u, 0x2u}}) {
    const auto* const filter =
        add(new DbFeatureStatusFilterC(positive, negative),
            [=, positive = positive, negative = negative](const Feature& f) {
              // All bits of the positive mask must be set and none of the negative one. Two empty
              // masks let everything pass.
              return (f.GetStatus() & positive) == positive && (f.GetStatus() & negative) == 0;
            });
    EXPECT_EQ(filter->GetPositiveMask(), positive);
    EXPECT_EQ(filter->GetNegativeMask(), negative);
  }
  for (const bool exclusion : {false, true}) {
    for (const std::uint32_t mask : {0x0, 0x10, 0x61, 0x3FFFF}) {
      const auto* const filter =
          add(new DbFeatureGeometryTypeFilterC(mask, exclusion), [=](const Feature& f) {
            // The bit with the number of the geometry type decides: 0x61 has bits 0, 5 and 6, so
            // it stands for the types 0, 5 and 6. An empty mask lets everything pass, in exclusion
            // mode too.
            return mask == 0 || ((mask >> f.GetGeometryType() & 1) != 0) != exclusion;
          });
      EXPECT_EQ(filter->GetGeometryFilterType(), mask);
      EXPECT_EQ(filter->GetExclusionMode(), exclusion);
    }
    for (const std::vector<std::uint32_t>& types :
         std::vector<std::vector<std::uint32_t>>{{}, {2}, {1, 3, 3}}) {
      auto* const filter = add(new DbFeatureTypeFilterC, [=](const Feature& f) {
        // The list of types is captured by value, since the function is called long after this
        // loop has ended. As with the mask, an empty list passes all features whatever the mode.
        return types.empty() ||
               (std::ranges::find(types, f.GetFeatureType()) != types.end()) != exclusion;
      });
      filter->SetExclusionMode(exclusion);
      std::ranges::for_each(types, [&](std::uint32_t type) { filter->AppendFeatureType(type); });
      // A type given twice counts twice: {1, 3, 3} has the count 3.
      EXPECT_EQ(filter->GetCount(), static_cast<int>(types.size()));
    }
  }
  // What has no figure is in every rectangle; one with swapped corners is one all the same.
  for (const auto& [south, west, north, east] :
       {std::array{0., 0., 12., 31.}, {12., 31., 0., 0.}, {15., 5., 15., 5.}}) {
    // The geometry has east as x, so the sides are given in another order than to rectangle(). The
    // second set of numbers is the first one with its corners swapped, the third a single point.
    GMP::EnvelopeC area;
    area.SetXYCoords(west, south, east, north);
    const auto* const filter =
        add(new DbFeatureRectangleFilterC(rectangle(3, south, west, north, east)),
            [=](const Feature& f) {
              return !f.GetGeometry() || area.Overlaps(envelopeOf(f.GetGeometry()));
            });
    EXPECT_EQ(filter->CheckConsistency(), north < south
                                              ? DbFeatureRectangleFilterC::CR_Swapped_Corners
                                              : DbFeatureRectangleFilterC::CR_Consistent);
    // The filter keeps the corners as they were given: for the swapped rectangle maximum.y is 0,
    // not 31.
    EXPECT_EQ(filter->GetRectangle().GetImpl()->maximum.y, east);
  }
  const auto codesOf = [](const Feature& f) {
    std::vector<DbCodeDescriptorC*> codes;
    DbCodeInstanceIteratorC iterator;
    f.GetCodeInstanceSet()->SetupIterator(nullptr, iterator);
    for (DbCodeInstanceRefC each; iterator.Next(each);) {
      codes.push_back(each->GetDescriptor().Ptr());
    }
    return codes;
  };
  const auto codes = all<CodeDescriptorFamily>();
  const auto groups = all<CodeGroupFamily>();
  // The two bits choose which of two groups and which of two codes are added; with 0 both filters
  // stay empty and let everything pass.
  for (const unsigned chosen : {0u, 1u, 2u, 3u}) {
    auto* const byGroup = new DbFeatureCodeGroupFilterC;
    add(byGroup, [=](const Feature& f) {
      // The function asks the filter for its groups when it is called, so it also sees those that
      // are appended after add(). The filter outlives it in the same list.
      return chosen == 0 || std::ranges::any_of(codesOf(f), [&](const DbCodeDescriptorC* code) {
               for (int i = 0; i < byGroup->GetCount(); ++i) {
                 if (byGroup->GetCodeGroupAt(i).Ptr() == code->GetCodeGroup().Ptr()) {
                   return true;
                 }
               }
               return false;
             });
    });
    auto* const byCode = new DbFeatureCodeDescriptorFilterC;
    add(byCode, [=](const Feature& f) {
      return chosen == 0 || std::ranges::any_of(codesOf(f), [&](const DbCodeDescriptorC* code) {
               for (int i = 0; i < byCode->GetCount(); ++i) {
                 if (byCode->GetCodeDescriptorAt(i).Ptr() == code) {
                   return true;
                 }
               }
               return false;
             });
    });
    for (unsigned i = 0; i < 2; ++i) {
      if ((chosen >> i & 1) != 0) {
        byGroup->AppendCodeGroup(groups[i]);
        // Numbers 2 and 3 are "kerb" and "other". The groups chosen beside them are Water and
        // Roads, so both filters get features of their own to find.
        byCode->AppendCodeDescriptor(codes[i + 2]);
      }
    }
  }
  auto applications = all<ApplicationFamily>();
  // The null reference added here asks for the features that have no creator.
  applications.emplace_back();
  for (const DbApplicationRefC& application : applications) {
    auto* const filter = add(new DbFeatureApplicationFilterC(application), [=](const Feature& f) {
      return f.GetCreatorApplication().Ptr() == application.Ptr();
    });
    EXPECT_EQ(filter->GetApplication().Ptr(), application.Ptr());
    // Without an object the answer is no, even for the filter that looks for features without a
    // creator.
    EXPECT_FALSE(filter->Meets_condition(nullptr));
    for (const auto& feature : all<FeatureFamily>()) {
      EXPECT_EQ(filter->Meets_condition(feature.Ptr()),
                feature->GetCreatorApplication().Ptr() == application.Ptr());
    }
  }

  for (std::size_t i = 0; i < filters.size(); ++i) {
    auto& [filter, passes] = filters[i];
    SCOPED_TRACE(typeid(*filter).name() + std::to_string(i));
    // States in which order the results are due: by application and time for filters of kind 1208,
    // by number for the rest.
    const auto orderWith = [](std::uint32_t kind) -> std::uint32_t {
      return kind == 1208 ? Feature::SC_APPLICATION_TIME : Feature::SC_ID;
    };
    std::uint32_t order = orderWith(filter->GetFilterType());
    expectFound<FeatureFamily>(*filter, passes, order);
    // Beside others, as far as they are of another kind. Codes count more than their groups.
    DbFeatureFilterListC list(true);
    std::vector<Passes> together;
    // Takes every fifth filter from i on, so the lists mix kinds and differ from round to round.
    for (std::size_t k = i; k < filters.size(); k += 5) {
      const std::uint32_t kind = filters[k].first->GetFilterType();
      // A filter that the list refuses is left out of the expectation as well. Filters of kind
      // 1205 are not tried in lists.
      if (kind != 1205 && errorOf([&] { list.AppendFilter(filters[k].first.get()); }) == 0) {
        together.push_back(filters[k].second);
        // Once a filter of kind 1208 is in the list its order wins. This relies on
        // SC_APPLICATION_TIME being greater than SC_ID.
        order = std::max(order, orderWith(kind));
      }
    }
    // The search runs with the clone, so a copy of a list must bring its filters along.
    const std::unique_ptr<DbAnyFilterC> copy(list.Clone());
    expectFound<FeatureFamily>(
        dynamic_cast<DbFeatureFilterC&>(*copy),
        [&](const Feature& f) {
          return std::ranges::all_of(together, [&](const Passes& test) { return test(f); });
        },
        order);
  }
}

TEST_F(FoundFeatures, AreFoundByPlace) {
  const DbFeatureExtentC extent(&job->database);
  DbFeatureFilterListC list;
  DbFeatureStatusFilterC anything;
  DbFeatureRectangleFilterC area(rectangle(3, 0, 0, 12, 31));
  list.AppendFilter(&anything);
  DbFeatureIteratorC iterator;
  const DbFeatureSortCriterionC byPlace(SO_Ascending, DbFeatureC::SC_SPATIAL);
  const DbFeatureSortCriterionC backwards(SO_Descending, DbFeatureC::SC_SPATIAL);
  // Order by place needs a rectangle to search in; a list with only a status filter is refused.
  EXPECT_EQ(errorOf([&] { extent.Select(&list, &byPlace, iterator); }), ERR_Wrong_Index);
  list.AppendFilter(&area);
  EXPECT_EQ(errorOf([&] { extent.Select(&list, &backwards, iterator); }), ERR_Not_Implemented);
  extent.Select(&list, &byPlace, iterator);
  Numbers found = numbersIn(iterator);
  // Sorted by number before the comparison: the test fixes which features are found by place, not
  // in which sequence.
  std::ranges::sort(found);
  extent.Select(&area, nullptr, iterator);
  Numbers expected = numbersIn(iterator);
  // Features without a geometry pass the rectangle filter but have no place, so they are missing
  // when the search goes by place.
  std::erase_if(expected, [&](std::uint32_t number) {
    return !extent.CreateRefForUniqueId(number)->GetGeometry();
  });
  EXPECT_EQ(found, expected);
  EXPECT_GT(found.size(), 3u);
  EXPECT_EQ(errorOf([&] { extent.Find(iterator, DbFeatureC(), &byPlace, CT_Equal); }),
            ERR_Wrong_Index);
}

TEST_F(FoundFeatures, AreSearchedForWhatThereIs) {
  const DbFeatureExtentC features(&job->database);
  const auto errorWith = [&](const DbFeatureFilterC& filter) {
    return errorOf([&] { features.Count(&filter); });
  };
  // A bit that is unknown is an error in either mask, and it shows when the search starts, not
  // when the filter is made.
  for (const std::uint32_t unknown : {0x1u, 0x100u, 0x10000u}) {
    EXPECT_EQ(errorWith(DbFeatureStatusFilterC(unknown)), ERR_Invalid_Enum_Value);
    EXPECT_EQ(errorWith(DbFeatureStatusFilterC(0, unknown)), ERR_Invalid_Enum_Value);
  }
  // The first bit above 0x3FFFF, which PassTheirFilters uses as a valid mask.
  EXPECT_EQ(errorWith(DbFeatureGeometryTypeFilterC(0x40000)), ERR_Invalid_Enum_Value);
  DbFeatureTypeFilterC types(7, false);
  // One type comes from the constructor and 15 from here, which makes the 16 that a search
  // accepts.
  for (int i = 1; i < 16; ++i) {
    types.AppendFeatureType(7);
  }
  EXPECT_EQ(errorWith(types), 0u);
  types.AppendFeatureType(7);
  // The 17th value is taken when it is appended and refused only by the search. It can still be
  // read at index 16.
  EXPECT_EQ(errorWith(types), ERR_Too_Many_Filter_Values);
  EXPECT_EQ(types.GetFeatureTypeAt(16), 7u);
  EXPECT_EQ(errorOf([&] { types.GetFeatureTypeAt(17); }), ERR_Out_Of_Range);
  types.ClearFeatureTypes();
  // Emptied, the filter works again and lets all 25 features pass, the fence included.
  EXPECT_EQ(features.Count(&types), figures + 1);
  EXPECT_EQ(errorOf([] { DbFeatureCodeGroupFilterC().GetCodeGroupAt(0); }), ERR_Out_Of_Range);
  EXPECT_EQ(errorOf([] { DbFeatureCodeDescriptorFilterC().GetCodeDescriptorAt(-1); }),
            ERR_Out_Of_Range);
  for (const std::uint32_t system : {0u, 4u}) {
    const DbFeatureRectangleFilterC nowhere(rectangle(system, 0, 0, 1, 1));
    EXPECT_EQ(nowhere.CheckConsistency(), DbFeatureRectangleFilterC::CR_No_Position);
    EXPECT_EQ(errorWith(nowhere), ERR_Wrong_Coordinate_System);
  }
  // The constructor itself refuses, so a handle of this type exists only around a given
  // implementation, here a null one.
  EXPECT_EQ(errorOf([] { DbFeatureDistanceSortFilterC filter; }), ERR_Not_Implemented);
  const DbFeatureDistanceSortFilterC none(static_cast<API::ImplObjectC*>(nullptr));
  EXPECT_EQ(errorOf([&] { none.CheckConsistency(); }), ERR_Null_Pointer);

  // Relations by either end, and results by what is known of them.
  for (const auto& feature : all<FeatureFamily>()) {
    for (const bool isParent : {true, false}) {
      DbFeatureRelationParentFilterC filter(DbFeatureRefC(), !isParent);
      // A relation filter without a parent finds nothing. The filter of results by application
      // further down behaves the other way and then passes everything.
      expectFound<FeatureRelationFamily>(filter, [](const auto&) { return false; });
      filter.SetParent(feature);
      // Turns round the direction that the constructor was given, so the setter has to take effect
      // for the search below to be right.
      filter.SetUseParentRelation(isParent);
      EXPECT_EQ(filter.GetParent().Ptr(), feature.Ptr());
      EXPECT_EQ(filter.GetUseParentRelation(), isParent);
      expectFound<FeatureRelationFamily>(
          filter,
          [&](const DbFeatureRelationC& r) {
            return (isParent ? r.GetParentFeature() : r.GetChildFeature()).Ptr() == feature.Ptr();
          },
          isParent ? DbFeatureRelationC::SC_PARENT_FEATURE : DbFeatureRelationC::SC_CHILD_FEATURE);
    }
  }
  using Result = DbFeatureResultC;
  for (const char* const name : {"Role", "R", "nobody", ""}) {
    DbFeatureResultRolenameFilterC role("");
    role.SetRoleName(name);
    EXPECT_STREQ(role.GetRolename(), name);
    const auto hasRole = [=](const Result& r) {
      // An empty role name is no restriction, while "nobody" is a role that no result has.
      return *name == 0 || std::string(r.GetRoleName()) == name;
    };
    expectFound<FeatureResultFamily>(role, hasRole);
    for (const auto& [positive, negative] : {std::pair(0, 0), {1, 0}, {3, 0}, {1, 2}, {0, 3}}) {
      DbFeatureResultStatusFilterC status(static_cast<std::uint16_t>(positive));
      status.SetNegativeMask(static_cast<std::uint16_t>(negative));
      EXPECT_EQ(status.GetPositiveMask(), positive);
      EXPECT_EQ(status.GetNegativeMask(), negative);
      // The comparison serves as an index: pairs without a negative mask use the second
      // application, the others the first.
      const auto application = all<ApplicationFamily>()[negative == 0];
      DbFeatureResultParentFilterC parent{DbApplicationRefC()};
      expectFound<FeatureResultFamily>(parent, [](const Result&) { return true; });
      parent.SetParent(application);
      EXPECT_EQ(parent.GetParent().Ptr(), application.Ptr());
      DbFeatureResultFilterListC list;
      // The search must work with a list that has no filters yet, and it then finds all results.
      expectFound<FeatureResultFamily>(list, [](const Result&) { return true; });
      list.AppendFilter(&role);
      list.AppendFilter(&status);
      list.AppendFilter(&parent);
      expectFound<FeatureResultFamily>(
          list, [&, positive = positive, negative = negative](const Result& r) {
            return hasRole(r) && r.GetApplication().Ptr() == application.Ptr() &&
                   (r.GetFeatureResultFlag() & positive) == positive &&
                   (r.GetFeatureResultFlag() & negative) == 0;
          });
    }
  }
  // The flags in use go up to 3; 4 is the next bit and is refused.
  const DbFeatureResultStatusFilterC unknown(4);
  EXPECT_EQ(errorOf([&] { DbFeatureResultExtentC(&job->database).Count(&unknown); }),
            ERR_Invalid_Enum_Value);
  // 17 characters, one more than the 16 that AreKept stores as a role name.
  EXPECT_EQ(errorOf([] { DbFeatureResultRolenameFilterC role("seventeen letters"); }),
            ERR_Text_Too_Long);
}

TEST_F(FoundFeatures, FollowTheirPoints) {
  // The fence is the last feature that the surveyor made.
  const DbFeatureRefC fence = all<FeatureFamily>().back();
  const auto endOf = [](const DbFeatureRefC& feature) {
    const auto line = feature->GetGeometry();
    return dynamic_cast<const GMP::Polyline2DC&>(*line).GetToPoint();
  };
  EXPECT_EQ(endOf(fence)->GetVertex().GetX(), 1020);
  // The transaction of the fixture ends before commit() opens one of its own, and a new one begins
  // for reading.
  transaction.Commit();
  // The last point lay at east 1020, north 1000. Only the point is moved and the fence is not
  // touched, yet its end must lie at the new place.
  commit([&] { place(*all<TechnicalPointFamily>().back().Ptr(), 1025, 1007); });
  transaction.Begin();
  EXPECT_EQ(endOf(fence)->GetVertex().GetX(), 1025);
  EXPECT_EQ(endOf(fence)->GetVertex().GetY(), 1007);
}

using StoredFeatures = StoredJobTest;

// Each point was measured under the id of the one before it.
TEST_F(StoredFeatures, KeepTheirShapeWhenAllIdsAreCorrected) {
  constexpr int count = 1'000;
  std::vector<DbTechnicalPointRefC> points;
  DbFeatureRefC fence;
  commit([&] {
    for (int i = 0; i < count; ++i) {
      points.emplace_back(addPoint(job->database, L"P" + std::to_wstring(i)));
      place(*points.back().Ptr(), i, i % 7);
    }
  });
  commit([&] {
    std::vector<GMP::Point3DC> vertices;
    for (int i = 0; i < count; ++i) {
      // The corners name the technical points, so they must stay with these when the points are
      // put under other ids.
      vertices.push_back(at(i, i % 7, points[i]->GetUniqueId()));
    }
    auto* const feature = DbFeatureC::CreateFeature(&job->database);
    feature->SetFeatureId(L"Fence");
    feature->SetGeometry(joined<GMP::Polyline2DC>(vertices));
    feature->ModifyStatus(0x4, 0);
    fence = feature;
  });
  commit([&] {
    DbAbstractPointRefC next = DbAbstractPointC::CreateAbstractPoint(&job->database);
    next->SetPointId(L"Last");
    // Goes from the last point down, saving each id before it is replaced. Point 999 gets "Last",
    // point 998 the former id of 999, and so on, so that in the end point i has the id that i + 1
    // had.
    for (int i = count - 1; i >= 0; --i) {
      const DbAbstractPointRefC own = points[i]->GetAbstractPoint();
      points[i]->SetAbstractPoint(next);
      next = own;
    }
    points[7]->ModifyStatus(0x1, 0);  // goes from the log, and comes back
  });
  // Opens the same files a second time while the first job stays open, so the fence can be changed
  // through another database than the points.
  const StoredJob second(directory);
  DbFeatureRefC wall;
  commit([&] {
    points[7]->ModifyStatus(0, 0x1);
    // A second measurement under the id that point 5 now has. It lies at east 6 and point 5 at
    // east 5, so a corner that went over to it would fail the check at the end.
    DbTechnicalPointRefC again = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    again->SetAbstractPoint(points[5]->GetAbstractPoint());
    place(*again.Ptr(), 6, 5);
    wall = DbFeatureExtentC(&second.database).CreateRefForUniqueId(fence->GetUniqueId());
  });
  commit([&] {
    wall->SetFeatureId(L"Wall");
    // Points 1 and 2 exchange their ids in the same commit that renames the feature through the
    // second database. The old id is kept in own, as the first assignment overwrites it.
    const DbAbstractPointRefC own = points[1]->GetAbstractPoint();
    points[1]->SetAbstractPoint(points[2]->GetAbstractPoint());
    points[2]->SetAbstractPoint(own);
    const DbAbstractPointRefC right = DbAbstractPointC::CreateAbstractPoint(&job->database);
    right->SetPointId(L"Right");
    points[5]->SetAbstractPoint(right);
  });
  commit([&] {
    const auto geometry = fence->GetGeometry();
    const auto& line = dynamic_cast<const GMP::Polyline2DC&>(*geometry);
    ASSERT_EQ(line.GetSegmentCount(), count - 1U);
    for (int i = 1; i < count; ++i) {
      GMP::RefCountPtrC<GMP::SegmentC> segment;
      line.GetSegment(static_cast<std::uint32_t>(i - 1), segment);
      // Segment i - 1 ends at corner i, which was placed at east i. Any corner that followed an id
      // instead of its point would be off.
      ASSERT_EQ(segment->GetToPoint()->GetVertex().GetX(), i);
    }
  });
  EXPECT_LT(std::filesystem::file_size(directory + "JOB.X24"), 1'000'000U);  // written once
}

// A post was measured under the id of the last one.
TEST_F(StoredFeatures, GoThroughThePointsThatTheirCommitHasCorrected) {
  DbTechnicalPointRefC posts[2];
  commit([&] {
    posts[0] = addPoint(job->database, L"Post 7");
    posts[1] = DbTechnicalPointC::CreateTechnicalPoint(&job->database);
    // Both posts lie under the id "Post 7", at east 7 and 8, until the next commit corrects the
    // second one.
    posts[1]->SetAbstractPoint(posts[0]->GetAbstractPoint());
    place(*posts[0].Ptr(), 7, 0);
    place(*posts[1].Ptr(), 8, 0);
  });
  DbFeatureRefC fence;
  commit([&] {
    const DbAbstractPointRefC right = DbAbstractPointC::CreateAbstractPoint(&job->database);
    right->SetPointId(L"Post 8");
    // The correction and the fence belong to one commit, so when the fence is stored its second
    // corner names a point whose new id is itself not stored yet.
    posts[1]->SetAbstractPoint(right);
    fence = DbFeatureC::CreateFeature(&job->database);
    fence->SetFeatureId(L"Fence");
    fence->SetGeometry(joined<GMP::Polyline2DC>(
        {at(7, 0, posts[0]->GetUniqueId()), at(8, 0, posts[1]->GetUniqueId())}));
    fence->ModifyStatus(0x4, 0);
  });
  commit([&] {
    const auto line = fence->GetGeometry();
    GMP::RefCountPtrC<GMP::SegmentC> part;
    dynamic_cast<const GMP::Polyline2DC&>(*line).GetSegment(0, part);
    EXPECT_EQ(part->GetFromPoint()->GetVertex().GetX(), 7);
    EXPECT_EQ(part->GetToPoint()->GetVertex().GetX(), 8);
  });
}

// Results go from one owner to another, and everybody may go in any order.
TEST_F(StoredFeatures, OwnTheirResults) {
  // Works for any owner whose set, get and peek members are passed in. It leaves the result "next"
  // with the owner, and the checks after the three calls build on that.
  const auto give = [](auto& owner, auto set, auto get, auto peek) {
    using Owner = std::decay_t<decltype(owner)>;
    auto given = std::make_unique<DbGenericResultC>("given", 4096);
    (owner.*set)(given.get());
    // With a result in place, get returns that one and disregards the name asked for.
    EXPECT_EQ((owner.*get)("other"), (owner.*peek)());
    (owner.*set)((owner.*get)("other"));  // its own one
    // The handle that was given away still works, since the owner now has its object; setting the
    // owner's own result again must not have destroyed it.
    EXPECT_STREQ(given->GetResultType(), "given");
    auto second = std::make_unique<Owner>();
    ((*second).*set)((owner.*get)(""));  // a copy, since it belongs to somebody
    EXPECT_NE(((*second).*peek)(), (owner.*peek)());
    // A second handle on the result that is about to be replaced. The assignment below deletes
    // that result, and the handle then reports a null pointer instead of reading what is gone.
    const DbGenericResultC view(((*second).*peek)()->API::BaseC::GetImpl());
    *second = owner;
    EXPECT_EQ(errorOf([&] { view.GetResultType(); }), ERR_Null_Pointer);
    const Owner copy(*second);
    // The copy has a result of its own, so it outlives the owner it was copied from.
    second.reset();
    EXPECT_STREQ((copy.*peek)()->GetResultType(), "given");
    DbGenericResultC next("next", 4096);
    (owner.*set)(&next);
    // Setting another result deletes the earlier one, and its old handle is left empty. The handle
    // can still be destroyed afterwards.
    EXPECT_EQ(errorOf([&] { given->GetResultType(); }), ERR_Null_Pointer);
    given.reset();
    EXPECT_STREQ((owner.*peek)()->GetResultType(), "next");
  };
  DbFeatureC feature;
  give(feature, &DbFeatureC::SetGenericResult, &DbFeatureC::GetGenericResult,
       &DbFeatureC::PeekGenericResult);
  DbFeatureRelationC relation;
  give(relation, &DbFeatureRelationC::SetGenericResult, &DbFeatureRelationC::GetGenericResult,
       &DbFeatureRelationC::PeekGenericResult);
  DbFeatureResultC result;
  give(result, &DbFeatureResultC::SetGenericFeatureResData,
       &DbFeatureResultC::GetGenericFeatureResData, &DbFeatureResultC::PeekGenericFeatureResData);

  DbGenericResultC large("large", 4097);
  // 4097 is one more than the 4096 used above. The feature refuses it and keeps the result it had.
  EXPECT_EQ(errorOf([&] { feature.SetGenericResult(&large); }), ERR_Result_Full);
  EXPECT_STREQ(feature.PeekGenericResult()->GetResultType(), "next");
  feature.SetGenericResult(nullptr);
  EXPECT_EQ(feature.PeekGenericResult(), nullptr);
  relation.SetGenericResult(&large);
  // Null removes the result of a feature but leaves that of a relation in place. The relation also
  // takes the size that the feature refuses.
  relation.SetGenericResult(nullptr);
  EXPECT_STREQ(relation.PeekGenericResult()->GetResultType(), "large");
}

// The third post is measured under the id of the second one. The program keeps the fence and sets
// it anew with each post, the last one at its other end.
TEST_F(StoredFeatures, HaveAllTheirCornersWhenOneIdIsCorrected) {
  std::vector<DbTechnicalPointRefC> posts;
  std::vector<GMP::Point3DC> vertices;
  DbFeatureRefC fence;
  // Post 0 comes last but belongs at the front. The list of posts therefore holds 1, 2, 3, 4, 0,
  // so posts[1] is post 2 and posts[2] is post 3.
  for (const int i : {1, 2, 3, 4, 0}) {
    commit([&] {
      const DbTechnicalPointRefC post =
          i == 3 ? DbTechnicalPointC::CreateTechnicalPoint(&job->database)
                 : addPoint(job->database, L"P" + std::to_wstring(i));
      if (i == 3) {
        post->SetAbstractPoint(posts[1]->GetAbstractPoint());
      }
      place(*post.Ptr(), i, 0);
      posts.push_back(post);
    });
    commit([&] {
      // Here the corners carry the id of the abstract point, not of the technical one as in the
      // tests above. Posts 2 and 3 share it at this stage, so their corners name the same id.
      vertices.insert(i == 0 ? vertices.begin() : vertices.end(),
                      at(i, 0, posts.back()->GetAbstractPoint()->GetUniqueId()));
      // A line needs two corners, so the fence is created with the second post. Until then the
      // reference is null and the geometry below must not be set.
      if (i == 2) {
        fence = DbFeatureC::CreateFeature(&job->database);
        fence->SetFeatureId(L"Fence");
        fence->ModifyStatus(0x4, 0);
      }
      if (i != 1) {
        fence->SetGeometry(joined<GMP::Polyline2DC>(vertices));
      }
    });
  }
  commit([&] {
    const DbAbstractPointRefC right = DbAbstractPointC::CreateAbstractPoint(&job->database);
    right->SetPointId(L"Right");
    // Moves post 3 to an id of its own. Its corner must stay at east 3 and that of post 2 at east
    // 2, although both were stored under one id.
    posts[2]->SetAbstractPoint(right);
  });
  commit([&] {
    const auto geometry = fence->GetGeometry();
    const auto& line = dynamic_cast<const GMP::Polyline2DC&>(*geometry);
    for (int i = 1; i < 5; ++i) {
      GMP::RefCountPtrC<GMP::SegmentC> segment;
      line.GetSegment(static_cast<std::uint32_t>(i - 1), segment);
      EXPECT_EQ(segment->GetToPoint()->GetVertex().GetX(), i);
    }
  });
}

// Lines of any length have room in another file, a group of points stays in the record.
TEST_F(StoredFeatures, SayThatAGroupIsTooLarge) {
  // Returns the error of a whole commit with a group of that many points, or 0. The failure is
  // thus caught wherever it arises, while setting the geometry or while storing it.
  const auto store = [&](std::size_t count) {
    return errorOf([&] {
      commit([&] {
        const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
        group->AddPoints(std::vector<GMP::Point3DC>(count, GMP::Point3DC(1, 2, 3)));
        auto* const feature = DbFeatureC::CreateFeature(&job->database);
        feature->SetFeatureId(std::to_wstring(count).c_str());
        feature->SetGeometry(group.get());
      });
    });
  };
  EXPECT_EQ(store(1000), 0u);
  EXPECT_EQ(store(1500), ERR_Result_Full);
  EXPECT_EQ(store(5000), ERR_Result_Full);  // also too long for the length of a part
}

TEST_F(StoredFeatures, ShareTheirGeometryAndHaveSetsOfTheirOwn) {
  const GeometryPtr line = joined<GMP::Polyline2DC>({at(0, 0), at(1, 1)});
  DbTransactionC transaction;
  transaction.Begin();
  auto* const feature = DbFeatureC::CreateFeature(&job->database);
  feature->SetFeatureId(L"Whole");
  feature->SetGeometry(line);
  // Contradicts the line set just before. The type given here does not last: after the checkpoint
  // the feature answers with the type of its geometry.
  feature->SetGeometryType(GMP::GeometryBaseC::Area2D);
  const DbFeatureC copy(*feature);
  EXPECT_EQ(feature->GetGeometry().get(), line.get());
  // The copy points to the same geometry object and does not duplicate it.
  EXPECT_EQ(copy.GetGeometry().get(), line.get());
  auto* const part = DbFeatureC::CreateFeature(&job->database, feature);
  part->SetFeatureId(L"Part");
  auto* const relation = DbFeatureRelationC::CreateFeatureRelation(&job->database);
  relation->SetParentFeature(feature);
  relation->SetChildFeature(part);
  auto* const application = DbApplicationC::CreateApplication(&job->database);
  application->SetApplId(L"Day");
  auto* const result = DbFeatureResultC::CreateFeatureResult(&job->database);
  result->SetApplication(application);
  result->SetFeature(feature);
  result->SetRoleName("axis");
  // Relations and results are found in the sets only once they have been stored, so before the
  // checkpoint the sets are empty and Find fails.
  EXPECT_TRUE(feature->GetChildrenFeatureRelationSet()->IsEmpty());
  DbFeatureRelationIteratorC parts;
  feature->GetChildrenFeatureRelationSet()->SetupIterator(nullptr, parts);
  const DbFeatureRelationSortCriterionC byParent(SO_Ascending, relation->SC_PARENT_FEATURE);
  EXPECT_FALSE(
      DbFeatureRelationExtentC(&job->database).Find(parts, *relation, &byParent, CT_Greater_Equal));
  EXPECT_EQ(application->GetFeatureResultSet()->Count(nullptr), 0u);
  transaction.Checkpoint();
  EXPECT_EQ(feature->GetGeometryType(), GMP::GeometryBaseC::Polyline2D);  // what it is
  EXPECT_EQ(feature->GetChildrenFeatureRelationSet()->Cardinality(), 1u);
  EXPECT_EQ(feature->GetParentFeatureRelationSet()->Cardinality(), 0u);
  // The copy shares the line but is not the feature that was stored, so it has no parts.
  EXPECT_EQ(copy.GetChildrenFeatureRelationSet()->Cardinality(), 0u);
  EXPECT_EQ(application->GetFeatureResultSet()->Count(nullptr), 1u);
  // Keeps hold of the feature beyond the commit; the plain pointer is not used after it.
  const DbFeatureRefC stored(feature);
  transaction.Commit();
  transaction.Begin();
  EXPECT_EQ(stored->GetGeometryType(), GMP::GeometryBaseC::Polyline2D);
  // In the new transaction the geometry is read from the store again, so it is equal in type but
  // another object than the line drawn at the start.
  EXPECT_NE(stored->GetGeometry().get(), line.get());
}
