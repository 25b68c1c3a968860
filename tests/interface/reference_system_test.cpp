// Coordinate systems and what they are made of, and the stations of roads, through their handles.
// Parameters have tests of their own.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <string>
#include <vector>

#include "interface/handle_rules.h"

using namespace ODM;
using namespace surveyjob::test;

namespace {

// Only the id and the first coordinate differ between these points. A deviation of 0.5 is exact in
// a float, so it can be compared with == later.
DbTransformationControlPointC controlPoint(const wchar_t* id, double x) {
  CoordinateQualityC quality;
  quality.standardDeviation = 0.5F;
  return {id, 30, SDI::CoordinateReferenceSystemC(new CoordinateReferenceSystemC(3, 1, 2)),
          SDI::CoordinatePointC(new CoordinatePointC(x, 2, 3)),
          SDI::CoordinateQualityC(new CoordinateQualityC(quality))};
}

// Of the coordinates only x is compared, the one that controlPoint varies. Both points need a
// system, a point and a quality, since their contents are read without a check for null.
bool areEqual(const DbTransformationControlPointC& one, const DbTransformationControlPointC& two) {
  return std::wstring(one.GetPointId()) == two.GetPointId() &&
         one.GetCoordinateClass() == two.GetCoordinateClass() &&
         one.GetCoordinateReferenceSystem().GetImpl()->isEqual(
             *two.GetCoordinateReferenceSystem().GetImpl()) &&
         one.GetCoordinatePoint().GetImpl()->x == two.GetCoordinatePoint().GetImpl()->x &&
         one.GetCoordinateQuality().GetImpl()->standardDeviation ==
             two.GetCoordinateQuality().GetImpl()->standardDeviation;
}

using ReferenceSystems = HandleRulesTest;

}  // namespace

// Each call of expectKept gets the function that creates an object and a list of attributes to set
// and read back. The order of the families matters: pairs and sets refer to objects that first()
// takes from the job, and these come from the calls before.
TEST_F(ReferenceSystems, KeepTheirAttributes) {
  using Ellipsoid = DbEllipsoidC;
  expectKept<EllipsoidFamily>(
      &Ellipsoid::CreateEllipsoid,
      {text(32, &Ellipsoid::SetName, &Ellipsoid::GetName),
       value(&Ellipsoid::SetSemiMajorAxis, &Ellipsoid::GetSemiMajorAxis, 6378137),
       value(&Ellipsoid::SetFlattening, &Ellipsoid::GetFlattening, 0.003),
       value(&Ellipsoid::SetLastModified, &Ellipsoid::GetLastModified, 57484.5),
       flags(&Ellipsoid::ModifyStatus, &Ellipsoid::GetStatus)});

  using Geoid = DbGeoidModelC;
  expectKept<GeoidModelFamily>(&Geoid::CreateGeoidModel,
                               {text(32, &Geoid::SetName, &Geoid::GetName),
                                text(240, &Geoid::SetFileName, &Geoid::GetFileName),
                                value(&Geoid::SetSystemKind, &Geoid::GetSystemKind, 3),
                                value(&Geoid::SetDatumKind, &Geoid::GetDatumKind, 255),
                                value(&Geoid::SetLastModified, &Geoid::GetLastModified, 57484.5)});

  using Grid = DbLOCGModelC;
  expectKept<LOCGModelFamily>(
      &Grid::CreateLOCGModel,
      {text(32, &Grid::SetName, &Grid::GetName), text(240, &Grid::SetFileName, &Grid::GetFileName),
       text(240, &Grid::SetOriginalFileName, &Grid::GetOriginalFileName),
       value(&Grid::SetModelKind, &Grid::GetModelKind, 255),
       value(&Grid::SetLastModified, &Grid::GetLastModified, 57484.5)});

  using Projection = DbProjectionC;
  expectKept<ProjectionFamily>(
      &Projection::CreateProjection,
      {text(32, &Projection::SetName, &Projection::GetName),
       value(&Projection::SetModificationTime, &Projection::GetModificationTime, 57484.5),
       flags(&Projection::ModifyStatus, &Projection::GetStatus),
       {[](Projection& projection) {
          // This attribute is checked by its effect: once UTM parameters are set, the projection
          // must report kind 2.
          DbUtmPrjParamC utm;
          projection.SetProjectionParameters(&utm);
        },
        [](const Projection& projection) { return projection.GetProjectionKind() == 2; }}});

  using Transformation = DbTransformationC;
  // The hybrid below needs a stored transformation to refer to, so one is committed beforehand. It
  // is the only one so far, and first() finds it.
  commit([&] { Transformation::CreateTransformation(&job->database)->SetName(L"Height"); });
  const DbTransformationRefC height = first<TransformationFamily>();
  const auto setParts = [](Transformation& transformation, const DbTransformationRefC& part) {
    // Only the height part is set. The location part stays null, and reading back checks that too.
    DbHybrid3dTrfParamC hybrid;
    hybrid.SetHeightTransformation(part);
    transformation.SetTransformationParameters(&hybrid);
  };
  expectKept<TransformationFamily>(
      &Transformation::CreateTransformation,
      {text(32, &Transformation::SetName, &Transformation::GetName),
       value(&Transformation::SetModificationTime, &Transformation::GetModificationTime, 57484.5),
       flags(&Transformation::ModifyStatus, &Transformation::GetStatus),
       {[=](Transformation& transformation) { setParts(transformation, height); },
        [=](const Transformation& transformation) {
          // The cast gives null if the parameters are missing or of another kind, so that the
          // check fails instead of reading something that is not there.
          const auto* const hybrid = dynamic_cast<const DbHybrid3dTrfParamC*>(
              transformation.GetTransformationParameters());
          return hybrid && isSame(hybrid->GetHeightTransformation(), height) &&
                 hybrid->GetLocationTransformation().IsNull();
        },
        ERR_Foreign_Reference,
        [=, foreign = foreignTo(height)](Transformation& transformation) {
          // A reference inside the parameters is held to the same rule as one that is set
          // directly: a handle that belongs elsewhere has to end in ERR_Foreign_Reference.
          setParts(transformation, foreign);
        }}});

  using Pair = DbControlPointPairC;
  const auto point = [](void (Pair::*set)(const DbTransformationControlPointC&),
                        DbTransformationControlPointC (Pair::*get)() const,
                        const DbTransformationControlPointC& point) {
    // Builds the attribute for either point of the pair. After setting, both the point that was
    // passed in and the one that the getter returns are renamed; areEqual would see "other" if the
    // pair shared its point with them.
    return Attribute<Pair>{[=](Pair& pair) {
                             DbTransformationControlPointC given(point);
                             (pair.*set)(given);
                             given.SetPointId(L"other");  // no business of the pair
                             (pair.*get)().SetPointId(L"other");
                           },
                           [=](const Pair& pair) { return areEqual((pair.*get)(), point); }};
  };
  // The two ids try a long and a short text: the first has 16 characters with its full stop, the
  // second has one.
  expectKept<ControlPointPairFamily>(
      &Pair::CreateControlPointPair,
      {reference(&Pair::SetTransformation, &Pair::GetTransformation, first<TransformationFamily>()),
       flags(&Pair::ModifyStatus, &Pair::GetStatus),
       point(&Pair::SetSourcePoint, &Pair::GetSourcePoint, controlPoint(L"sixteen letters.", 7)),
       point(&Pair::SetDestinationPoint, &Pair::GetDestinationPoint, controlPoint(L"D", 8)),
       data(&Pair::SetDestinationResidual, &Pair::GetDestinationResidual,
            SDI::CoordinatePointC(new CoordinatePointC(1, 2, 3)), &CoordinatePointC::z)});

  using Set = DbTransformationSetC;
  // A set refers to nearly everything made above, which is why it comes last. The value 255 fills
  // eight bits, so a narrower or signed byte would not give it back.
  expectKept<TransformationSetFamily>(
      &Set::CreateTransformationSet,
      {value(&Set::SetKind, &Set::GetKind, 255), text(32, &Set::SetName, &Set::GetName),
       value(&Set::SetModificationTime, &Set::GetModificationTime, 57484.5),
       flags(&Set::ModifyStatus, &Set::GetStatus),
       value(&Set::SetTargetDatum, &Set::GetTargetDatum, 255),
       value(&Set::SetResidualDistributionKind, &Set::GetResidualDistributionKind, 255),
       reference(&Set::SetReferenceEllipsoid, &Set::GetReferenceEllipsoid,
                 first<EllipsoidFamily>()),
       reference(&Set::SetGeoidModel, &Set::GetGeoidModel, first<GeoidModelFamily>()),
       reference(&Set::SetLOCGModel, &Set::GetLOCGModel, first<LOCGModelFamily>()),
       reference(&Set::SetProjection, &Set::GetProjection, first<ProjectionFamily>()),
       reference(&Set::SetDatumTransformation, &Set::GetDatumTransformation,
                 first<TransformationFamily>()),
       reference(&Set::SetProjectedTransformation, &Set::GetProjectedTransformation,
                 first<TransformationFamily>()),
       reference(&Set::SetLocalTransformation, &Set::GetLocalTransformation,
                 first<TransformationFamily>())});
  // A set that was made without a database already has a target datum of 1.
  const Set made;
  EXPECT_EQ(made.GetTargetDatum(), 1u);
}

TEST_F(ReferenceSystems, KeepTheStationsOfRoads) {
  // The stationing, equations and other road objects below all refer to a feature, so one must be
  // stored first.
  commit([&] { DbFeatureC::CreateFeature(&job->database)->SetFeatureId(L"Axis"); });
  using Stationing = DbRoadStationingC;
  // 0x87654321 has its highest bit set and would turn negative in a signed number of 32 bits;
  // 65535 fills 16 bits. The stations are negative and differ, so that exchanging the two would
  // show. They also run backwards, from -1 to -2, and must be kept as given.
  expectKept<RoadStationingFamily>(
      &Stationing::CreateRoadStationing,
      {reference(&Stationing::SetCenterline, &Stationing::GetCenterline, first<FeatureFamily>()),
       reference(&Stationing::SetPolyline, &Stationing::GetPolyline, first<FeatureFamily>()),
       value(&Stationing::SetSegmentNum, &Stationing::GetSegmentNum, 0x87654321),
       value(&Stationing::SetStationScopeId, &Stationing::GetStationScopeId, 65535),
       value(&Stationing::SetStationFrom, &Stationing::GetStationFrom, -1),
       value(&Stationing::SetStationTo, &Stationing::GetStationTo, -2)});
  using Equation = DbRoadStationEquationC;
  // 0x7FFFFFFF is the largest signed number of 32 bits, and -1 tries the other side of zero.
  expectKept<RoadStationEquationFamily>(
      &Equation::CreateRoadStationEquation,
      {reference(&Equation::SetCenterline, &Equation::GetCenterline, first<FeatureFamily>()),
       value(&Equation::SetStationScopeId, &Equation::GetStationScopeId, 65535),
       value(&Equation::SetStationBack, &Equation::GetStationBack, -1),
       value(&Equation::SetStationAhead, &Equation::GetStationAhead, 0x7FFFFFFF)});
  using Elevation = DbRoadSuperElevationC;
  // The four values are exact in binary and all different, so a value that lands in the wrong
  // field is noticed.
  expectKept<RoadSuperElevationFamily>(
      &Elevation::CreateRoadSuperElevation,
      {reference(&Elevation::SetFeature, &Elevation::GetFeature, first<FeatureFamily>()),
       value(&Elevation::SetStation, &Elevation::GetStation, 1.5),
       value(&Elevation::SetSuperElevation, &Elevation::GetSuperElevation, 2.5),
       value(&Elevation::SetShiftRight, &Elevation::GetShiftRight, 3.5),
       value(&Elevation::SetShiftHeight, &Elevation::GetShiftHeight, 4.5)});
  using Path = DbRoadPathStationC;
  // The end lies before the start here as well; the object has to store both without putting them
  // in order.
  expectKept<RoadPathStationFamily>(
      &Path::CreateRoadPathStation,
      {reference(&Path::SetFeature, &Path::GetFeature, first<FeatureFamily>()),
       value(&Path::SetPathIndex, &Path::GetPathIndex, 0x87654321),
       value(&Path::SetStartStation, &Path::GetStartStation, 9.5),
       value(&Path::SetEndStation, &Path::GetEndStation, 1.5)});
}

namespace {

/// All that a coordinate system can have, made in one transaction.
void makeSystem(DbDatabaseC* database) {
  // These local objects are only patterns: the stored objects are created from them further down.
  // expectSystem repeats names and numbers from here, so both functions must be changed together.
  const DbEllipsoidC ellipsoid(L"Bessel", 6377397.155, 1 / 299.1528128, 1, 1);
  const DbGeoidModelC geoid(L"Geoid", "geoid.gem", 2, 1, 2);
  const DbLOCGModelC grid(L"Grid", "grid.csc", "original.csc", 1, 3);
  DbTransverseMercatorPrjParamC mercator;
  mercator.SetFalseE(500000);
  const DbProjectionC projection(L"Mercator", 4, 1, &mercator);

  // The set is stored first and gets its parts afterwards, all within the transaction of the
  // caller.
  auto* const system = DbTransformationSetC::CreateTransformationSet(database);
  system->SetName(L"System");
  system->SetReferenceEllipsoid(DbEllipsoidC::CreateEllipsoid(database, &ellipsoid));
  system->SetGeoidModel(DbGeoidModelC::CreateGeoidModel(database, &geoid));
  system->SetLOCGModel(DbLOCGModelC::CreateLOCGModel(database, &grid));
  system->SetProjection(DbProjectionC::CreateProjection(database, &projection));

  DbHelmert2dTrfParamC inPlane;
  inPlane.SetScale(1.5);
  DbApprox1dTrfParamC upwards;
  upwards.SetParA(2.5);
  const DbTransformationC location(L"Location", 5, 1, &inPlane);
  const DbTransformationC height(L"Height", 6, 2, &upwards);
  // The hybrid thus refers to transformations that were created after it, and the commit has to
  // cope with such references forward.
  auto* const both = DbTransformationC::CreateTransformation(database);  // before its parts
  both->SetName(L"Both");
  DbHybrid3dTrfParamC hybrid;
  hybrid.SetLocationTransformation(DbTransformationC::CreateTransformation(database, &location));
  hybrid.SetHeightTransformation(DbTransformationC::CreateTransformation(database, &height));
  both->SetTransformationParameters(&hybrid);
  // The local transformation is left out on purpose of the check in expectSystem that it reads
  // back as null.
  system->SetDatumTransformation(both);
  // Pairs 0, 1 and 2 belong to the hybrid and pair 3 to its height part. The number of a pair is
  // also its status and the x of its source point; the destination lies 10 further. The location
  // part gets no pairs.
  for (int i = 0; i < 4; ++i) {
    const DbControlPointPairC pair(i == 3 ? hybrid.GetHeightTransformation() : both,
                                   static_cast<std::uint8_t>(i), controlPoint(L"S", i),
                                   controlPoint(L"D", i + 10), SDI::CoordinatePointC());
    DbControlPointPairC::CreateControlPointPair(database, &pair);
  }
}

// The names come in the order in which the iterator delivers them and are not sorted here, so a
// caller can test the sorting of the database itself. Names that occur twice are listed twice.
template <class Family>
std::vector<std::wstring> namesIn(const DbDatabaseC& database,
                                  const typename Family::Filter* filter = nullptr) {
  const typename Family::SortCriterion byName(SO_Ascending, ReferenceSystemTypes::SC_NAME);
  typename Family::Iterator iterator;
  const typename Family::Extent extent(&database);
  if (filter) {
    extent.Select(filter, &byName, iterator);
  } else {
    extent.SetupIterator(&byName, iterator);
  }
  std::vector<std::wstring> names;
  for (typename Family::Reference each; iterator.Next(each);) {
    names.emplace_back(each->GetName());
  }
  return names;
}

// Follows the references from the set down to the parameters and control points that makeSystem
// stored. It must run within a transaction, which its caller opens through commit.
void expectSystem(const DbDatabaseC& database) {
  DbTransformationSetIteratorC iterator;
  DbTransformationSetExtentC(&database).SetupIterator(nullptr, iterator);
  // A failed ASSERT leaves only this function, but it does so before the missing element would be
  // used.
  ASSERT_TRUE(iterator.Not_done());
  const DbTransformationSetRefC system = iterator.GetElement();
  EXPECT_STREQ(system->GetName(), L"System");
  EXPECT_EQ(system->GetReferenceEllipsoid()->GetSemiMajorAxis(), 6377397.155);
  EXPECT_STREQ(system->GetGeoidModel()->GetFileName(), "geoid.gem");
  EXPECT_STREQ(system->GetLOCGModel()->GetOriginalFileName(), "original.csc");
  // A cast to a reference throws if the projection has parameters of another kind, which also
  // fails the test. The same holds for the casts below.
  const auto& mercator = dynamic_cast<const DbTransverseMercatorPrjParamC&>(
      *system->GetProjection()->GetProjectionParameters());
  EXPECT_EQ(mercator.GetFalseE(), 500000);
  EXPECT_TRUE(system->GetLocalTransformation().IsNull());

  const DbTransformationRefC both = system->GetDatumTransformation();
  const auto& hybrid =
      dynamic_cast<const DbHybrid3dTrfParamC&>(*both->GetTransformationParameters());
  const DbTransformationRefC location = hybrid.GetLocationTransformation();
  const DbTransformationRefC height = hybrid.GetHeightTransformation();
  EXPECT_EQ(dynamic_cast<const DbHelmert2dTrfParamC&>(*location->GetTransformationParameters())
                .GetScale(),
            1.5);
  EXPECT_EQ(
      dynamic_cast<const DbApprox1dTrfParamC&>(*height->GetTransformationParameters()).GetParA(),
      2.5);

  const DbControlPointPairSetC& pairs = *both->GetControlPointPairSet();
  // The parent must be the very object that the handle points to, not an equal copy.
  EXPECT_EQ(pairs.GetParent(), both.Ptr());
  EXPECT_EQ(pairs.Cardinality(), 3u);
  EXPECT_TRUE(location->GetControlPointPairSet()->IsEmpty());
  EXPECT_EQ(height->GetControlPointPairSet()->Count(nullptr), 1u);
  // A copy of the transformation is an object of its own outside the database. It has no control
  // points, although the original has three.
  EXPECT_EQ(DbTransformationC(*both.Ptr()).GetControlPointPairSet()->Cardinality(), 0u);
  DbControlPointPairIteratorC found;
  // Of the statuses 0, 1 and 2 in this set only 2 contains the bit asked for. Pair 3 has the bit
  // too, but it belongs to the height part and must not turn up here.
  DbCtrlPntPairStatusFilterC second(2);
  pairs.Select(&second, nullptr, found);
  EXPECT_TRUE(areEqual(found.GetElement()->GetSourcePoint(), controlPoint(L"S", 2)));
  EXPECT_TRUE(areEqual(found.GetElement()->GetDestinationPoint(), controlPoint(L"D", 12)));
  // There must be exactly one match, so nothing may follow it.
  found.Advance();
  EXPECT_FALSE(found.Not_done());
}

}  // namespace

// The folder's shared database takes them like a job.
TEST_F(ReferenceSystems, AreFoundInAJobAndInTheSharedDatabase) {
  // Both names are copied into strings before the loop starts, because the connection that
  // supplies the second one ends with the job in the first turn.
  for (const std::string& name :
       {std::string("JOB"), std::string(job->connection.GetGlobalTrafoSetName())}) {
    SCOPED_TRACE(name);
    job.reset();
    job = std::make_unique<StoredJob>(directory, name.c_str());
    commit([&] { makeSystem(&job->database); });
    // After closing and opening again, expectSystem has to read what was stored instead of meeting
    // the objects that makeSystem left in memory.
    job.reset();
    job = std::make_unique<StoredJob>(directory, name.c_str());
    commit([&] { expectSystem(job->database); });
    DbEllipsoidRefC ellipsoid = first<EllipsoidFamily>();
    try {
      // The set still refers to the ellipsoid, so deleting it has to throw. If it does not, the
      // next line reports the failure.
      commit([&] { ellipsoid.DeleteObject(); });
      ADD_FAILURE();
    } catch (const DbErrorC& error) {
      // The message has to tell which kind of object still holds the reference.
      EXPECT_TRUE(std::strstr(error.what(), "\n\t\tRelation to: TransformationSet\n"))
          << error.what();
    }
  }
}

// Its number would go to the next new one, and the hybrid with it.
TEST_F(ReferenceSystems, KeepWhatAHybridIsMadeOf) {
  const auto add = [&](const wchar_t* name) {
    const DbTransformationC made(name, 0, 0, nullptr);
    return DbTransformationC::CreateTransformation(&job->database, &made);
  };
  DbTransformationRefC location, height, hybrid, ownPart;
  // Two hybrids are made: one from location and height, the other from location and itself. The
  // variable parts is changed and used again for the second, so the first must have kept its own
  // copy; otherwise nothing would refer to height any more, and the refusal expected below would
  // not come.
  commit([&] {
    location = add(L"location");
    height = add(L"height");
    hybrid = add(L"hybrid");
    ownPart = add(L"own part");
    DbHybrid3dTrfParamC parts;
    parts.SetLocationTransformation(location);
    parts.SetHeightTransformation(height);
    hybrid->SetTransformationParameters(&parts);
    parts.SetHeightTransformation(ownPart);
    ownPart->SetTransformationParameters(&parts);
  });
  for (const DbTransformationRefC& part : {location, height}) {
    // DeleteObject needs a handle that it can change, hence the copy of the constant one. Each
    // attempt has a transaction of its own, and after both failures all four transformations must
    // still be there.
    EXPECT_EQ(errorOf([&] { commit([&] { DbTransformationRefC(part).DeleteObject(); }); }),
              ERR_Reference_Violated);
  }
  commit([&] {
    // Within one transaction the order does not matter: location goes before the hybrids that name
    // it, and height after them. What counts is that nothing left at the end refers to a deleted
    // object. The transformation that names itself must not stand in its own way either.
    location.DeleteObject();
    hybrid.DeleteObject();
    ownPart.DeleteObject();
    height.DeleteObject();
  });
  commit([&] { EXPECT_TRUE(DbTransformationExtentC(&job->database).IsEmpty()); });
}

TEST_F(ReferenceSystems, PassTheirFilters) {
  // No bit, single bits, two combinations, the highest bit alone and all bits at once.
  constexpr std::uint8_t states[] = {0, 1, 2, 3, 6, 0x80, 0xFF};
  commit([&] {
    const DbUtmPrjParamC utm;
    const DbHelmert3dTrfParamC helmert;
    const DbAffine2dTrfParamC affine;
    const DbTransformationParamC* const parameters[] = {nullptr, &helmert, &affine};
    DbTransformationRefC parents[3];
    for (int i = 0; i < 21; ++i) {
      // 5 and 21 have no common factor, so all 21 names differ, but they are not made in sorted
      // order: T0, T5, T10, T15, T20, T4 and so on.
      const std::wstring name = L"T" + std::to_wstring(i * 5 % 21);
      const DbProjectionC projection(name.c_str(), i, states[i % 7], &utm);
      DbProjectionC::CreateProjection(&job->database, &projection);
      // Parameters repeat after 3 objects and states after 7, so among 21 objects each state meets
      // each kind of parameters exactly once.
      const DbTransformationC made(name.c_str(), i, states[i % 7], parameters[i % 3]);
      // Later objects replace earlier ones, so the parents are the last three transformations.
      // Each of them gets 7 of the 21 pairs.
      parents[i % 3] = DbTransformationC::CreateTransformation(&job->database, &made);
    }
    for (int i = 0; i < 21; ++i) {
      const DbControlPointPairC pair(parents[i % 3], states[i % 7], controlPoint(L"S", i),
                                     controlPoint(L"D", i), SDI::CoordinatePointC());
      DbControlPointPairC::CreateControlPointPair(&job->database, &pair);
    }
  });
  reopen();
  DbTransactionC transaction;
  transaction.Begin();

  // Compares a filter with a plain condition that states the same rule. It goes through all
  // objects, and for each one that passes the condition the selection must deliver that same
  // object next, so number, identity and order are all checked. This is done with the filter
  // itself and again with a list that holds only its clone.
  const auto expect = [&]<class Family>(Family, const typename Family::Filter& filter,
                                        auto passes) {
    const typename Family::Extent extent(&job->database);
    // The clone belongs to this pointer, and the list merely uses it. Declared before the list, it
    // also outlives it.
    const std::unique_ptr<DbAnyFilterC> copy(filter.Clone());
    typename Family::FilterList list(true);
    list.AppendFilter(dynamic_cast<typename Family::Filter*>(copy.get()));
    typename Family::Iterator all, selected;
    for (const typename Family::Filter* const each :
         {&filter, static_cast<const typename Family::Filter*>(&list)}) {
      extent.SetupIterator(nullptr, all);
      extent.Select(each, nullptr, selected);
      std::uint32_t count = 0;
      for (typename Family::Reference object, found; all.Next(object);) {
        if (passes(*object.Ptr())) {
          ++count;
          ASSERT_TRUE(selected.Next(found));
          EXPECT_EQ(found.Ptr(), object.Ptr());
        }
      }
      // An object that the filter lets through against the condition would still be waiting here.
      EXPECT_FALSE(selected.Not_done());
      EXPECT_EQ(extent.Count(each), count);
    }
  };
  for (const int positive : {0, 1, 3, 0x80}) {
    for (const int negative : {0, 2, 0xFF}) {
      const auto has = static_cast<std::uint8_t>(positive);
      const auto lacks = static_cast<std::uint8_t>(negative);
      const auto hasAll = [=](const auto& object) {
        // All the wanted bits must be set and none of the unwanted ones. With 3 wanted and 0
        // unwanted, the states 3 and 0xFF pass.
        return (object.GetStatus() & has) == has && (object.GetStatus() & lacks) == 0;
      };
      expect(ProjectionFamily(), DbPrjStatusFilterC(has, lacks), hasAll);
      expect(TransformationFamily(), DbTrfStatusFilterC(has, lacks), hasAll);
      expect(ControlPointPairFamily(), DbCtrlPntPairStatusFilterC(has, lacks),
             [=](const DbControlPointPairC& pair) {  // one bit is enough
               // For pairs the same 3 also lets 1, 2 and 6 through. Zero needs a case of its own,
               // because no status shares a bit with it and nothing would pass.
               return (has == 0 || (pair.GetStatus() & has) != 0) &&
                      (pair.GetStatus() & lacks) == 0;
             });
    }
  }
  for (const bool exclusion : {false, true}) {
    DbTrfKindFilterC kinds;
    kinds.SetExclusionMode(exclusion);
    // While the list of kinds is empty, the filter passes nothing, or everything if it excludes.
    expect(TransformationFamily(), kinds, [=](const auto&) { return exclusion; });
    // Adding the same kind again raises the count to 2 but must not change what is selected.
    for (const int repeated : {1, 2}) {
      kinds.AppendTransformationKind(1);
      EXPECT_EQ(kinds.GetCount(), repeated);
      expect(TransformationFamily(), kinds, [=](const DbTransformationC& transformation) {
        return (transformation.GetTransformationKind() == 1) != exclusion;
      });
    }
    // With two entries only the positions 0 and 1 exist, so 2 and -1 try both edges.
    EXPECT_EQ(errorOf([&] { kinds.GetTransformationKindAt(2); }), ERR_Out_Of_Range);
    EXPECT_EQ(errorOf([&] { kinds.GetTransformationKindAt(-1); }), ERR_Out_Of_Range);
  }
  DbTransformationIteratorC iterator;
  DbTransformationExtentC(&job->database).SetupIterator(nullptr, iterator);
  for (DbTransformationRefC parent; iterator.Next(parent);) {
    // The filter starts with a null parent, so the selection can be right only if SetParent takes
    // effect. For 18 of the 21 transformations it has to find no pair at all.
    DbCtrlPntPairParentFilterC filter{DbTransformationRefC()};
    filter.SetParent(parent);
    expect(ControlPointPairFamily(), filter, [&](const DbControlPointPairC& pair) {
      return pair.GetTransformation().Ptr() == parent.Ptr();
    });
  }

  // The order is that of text, not of numbers, so T10 comes before T2. The transformations were
  // given the same names as the projections and must yield the same list.
  const auto names = namesIn<ProjectionFamily>(job->database);
  EXPECT_EQ(names.size(), 21u);
  EXPECT_TRUE(std::ranges::is_sorted(names));
  EXPECT_EQ(namesIn<TransformationFamily>(job->database), names);
}
