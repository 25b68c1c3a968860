// Features with their geometries: stored, read, found, changed and deleted; what a failing disk
// leaves; and what the filter lets pass.
#include <bit>
#include <functional>
#include <random>

#include "storage_library/feature_support.h"
#include "storage_library/features/feature_geometry.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using Numbers = std::vector<std::uint32_t>;
using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;

class Features : public FeatureTest {
protected:
  const KV7_FILTERRECTANGLE everywhere = area(-1e6, -1e6, 1e6, 1e6);

  std::uint64_t sizeOf(const char* extension) const {
    return getFile(directory + "Job." + extension).size();
  }
  /// The height on the map of a long line, which tells one from another. -1: it has no geometry.
  double heightOf(std::uint32_t number, int points) {
    const Geometry geometry = geometryOf(read(number));
    const auto* line = dynamic_cast<const GMP::Polyline2DC*>(geometry.get());
    if (!line) {
      return -1;
    }
    EXPECT_EQ(line->GetSegmentCount(), points - 1U);
    return line->GetToPoint()->GetVertex().GetY();
  }
};

/// One geometry of each type, around a place.
std::vector<Geometry> oneOfEach(double x, double y) {
  const auto grid = referenceOf(3, 1);
  const auto at = [&](double dx, double dy) { return GMP::Point3DC(x + dx, y + dy, 1); };
  const auto draw = [&](GMP::SegmentCollectionC& in) {
    GMP::LineC line;
    for (const auto& [from, to] :
         {std::pair{at(0, 0), at(5, 0)}, {at(5, 0), at(5, 5)}, {at(5, 5), at(0, 0)}}) {
      line.Create(from, to);
      in.AddSegment(line);
    }
  };
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  group->SetSpatialReference(grid.get());
  group->AddPoints(std::array{at(0, 0), at(5, 5)});
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(grid.get());
  draw(*line);
  const GMP::RefCountPtrC<GMP::Polyline3DC> road = new GMP::Polyline3DC(grid.get());
  draw(*road);
  draw(*road->GetVerticalAlignment());
  const GMP::RefCountPtrC<GMP::Area2DC> area = new GMP::Area2DC(grid.get());
  draw(*area);
  const GMP::RefCountPtrC<GMP::TerrainModelC> terrain = new GMP::TerrainModelC;
  terrain->SetSpatialReference(grid.get());
  const std::array corners = {GMP::VertexC(x, y, 0), GMP::VertexC(x + 5, y, 0),
                              GMP::VertexC(x, y + 5, 0)};
  const std::array<std::uint32_t, 3> triangle = {0, 1, 2};
  terrain->SetTriangles(corners, {&triangle, 1});
  return {group, line, road, area, terrain};
}

/// The stored form, which tells whether two geometries are equal.
std::string storedForm(const Geometry& geometry) {
  storage::Part stream;
  EXPECT_EQ(KV7_WriteGeometryStream(geometry, {}, stream), storage::Status::ok);
  std::string bytes(static_cast<const char*>(stream.data), stream.size);
  std::free(stream.data);
  return bytes;
}

TEST_F(Features, EveryTypeComesBackAsItWas) {
  std::vector<Geometry> all = oneOfEach(100, 200);
  all.push_back(nullptr);
  for (const Geometry& geometry : all) {
    const std::string id = geometry ? std::to_string(geometry->GetGeometryType()) : "none";
    SCOPED_TRACE(id);
    KV7_FEATURE added = feature(id, geometry.get());
    added.creationTime = 7;
    char blob[] = "result";
    added.blob = blob;
    added.blobSize = sizeof blob;
    ASSERT_EQ(KV7_Add(job, added, 0), KV7_OK);
    added.blob = nullptr;

    KV7_FEATURE found = read(added.key);
    EXPECT_EQ(found.creationTime, 7);
    EXPECT_STREQ(static_cast<const char*>(found.blob), "result");
    KV7_ITERATORSTATE state = {.recordNumber = added.key, .index = 19};
    EXPECT_EQ(KV7_Read(job, found, state, Current, 0), KV7_OK);  // replaces the result
    EXPECT_EQ(KV7_FreeBlobMemory(job, found), KV7_OK);
    EXPECT_EQ(found.GetGeometryType(), geometry ? geometry->GetGeometryType() : 0);
    EXPECT_EQ(found.geometryType, static_cast<std::uint32_t>(found.GetGeometryType()));
    Geometry back;
    ASSERT_EQ(found.GetGeometry(back), geometry ? KV7_OK : KV7_NO_MORE_RECORDS);
    if (geometry) {
      EXPECT_EQ(storedForm(back), storedForm(geometry));
      Geometry again;
      EXPECT_EQ(found.GetGeometry(again), KV7_OK);
      EXPECT_EQ(again.get(), back.get());
    }
  }
  EXPECT_EQ(count(KV7_RECTYPE::Feature), all.size());
}

TEST_F(Features, RefusesWhatDoesNotFit) {
  const auto addStatus = [&](const std::string& id, const GMP::GeometryBaseC* geometry,
                             std::uint32_t key = 0) {
    KV7_FEATURE added = feature(id, geometry);
    added.key = key;
    return KV7_Add(job, added, 0);
  };
  const auto all = oneOfEach(0, 0);
  EXPECT_EQ(addStatus("", nullptr), KV7_INVALID_DATA);
  const std::uint32_t first = addFeature("one", all[1].get());
  EXPECT_EQ(addStatus("one", all[1].get()), KV7_DUPLICATE_KEY);
  const std::uint32_t second = addFeature("one", all[3].get());
  EXPECT_EQ(addStatus("two", nullptr, first), KV7_DUPLICATE_KEY);

  const Geometry point = new GMP::Point3DC(1, 2, 3);
  EXPECT_EQ(addStatus("point", point.get()), KV7_INVALID_DATA);
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  group->AddPoints(std::vector<GMP::Point3DC>(3'300));  // above 65,535 bytes
  EXPECT_EQ(addStatus("group", group.get()), KV7_INVALID_DATA);
  KV7_FEATURE other = feature("other", nullptr);
  other.ApplN = 4711;
  EXPECT_EQ(KV7_Add(job, other, 0), KV7_REFERENCE_VIOLATED);
  const Geometry path = new GMP::PathC;
  EXPECT_EQ(other.SetGeometry(path.get()), KV7_INVALID_DATA);
  EXPECT_EQ(count(KV7_RECTYPE::Feature), 2U);

  other = read(second);
  EXPECT_EQ(other.SetGeometry(all[1].get()), KV7_OK);
  EXPECT_EQ(KV7_Update(job, other, 0), KV7_DUPLICATE_KEY);
  EXPECT_EQ(other.SetGeometry(point.get()), KV7_OK);
  EXPECT_EQ(KV7_Update(job, other, 0), KV7_OK);  // it had a geometry
  other.key = 99;
  EXPECT_EQ(KV7_Update(job, other, 0), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_DelByKey(job, other, 0), KV7_NOT_FOUND);
}

TEST_F(Features, AreFoundByTheirKeys) {
  const std::uint32_t application = addApplication();
  const auto all = oneOfEach(0, 0);
  std::vector<KV7_FEATURE> added;
  for (int i = 0; i < 5; ++i) {
    KV7_FEATURE each = feature({char('e' - i)}, all[i].get());
    each.creationTime = 10 + i;
    each.modificationTime = 20 - i;
    each.ApplN = i < 3 ? application : 0;
    each.FeaTy = static_cast<std::uint8_t>(i);
    ASSERT_EQ(KV7_Add(job, each, 0), KV7_OK);
    added.push_back(each);
  }
  add(KV7_FEATURERELATION{0, added[0].key, added[1].key});  // in the same file
  using enum KV7_KEYTYPE;
  for (const auto& [key, order] : {std::pair{FeatureNumber, Numbers{0, 1, 2, 3, 4}},
                                   {FeatureId, {4, 3, 2, 1, 0}},
                                   {FeatureCreationTime, {0, 1, 2, 3, 4}},
                                   {FeatureModificationTime, {4, 3, 2, 1, 0}},
                                   {FeatureApplicationTime, {3, 4, 0, 1, 2}},
                                   {FeatureTypes, {0, 1, 2, 3, 4}}}) {
    SCOPED_TRACE(static_cast<int>(key));
    Numbers expected;
    for (const std::uint32_t i : order) {
      expected.push_back(added[i].key);
      KV7_FEATURE found;
      static_cast<KV7_FEATUREDATA&>(found) = added[i];
      found.geometryType = static_cast<std::uint32_t>(all[i]->GetGeometryType());
      KV7_ITERATORSTATE state;
      EXPECT_EQ(KV7_Find(job, found, state, key, Equal, 0), KV7_OK);
      EXPECT_EQ(found.key, added[i].key);
    }
    EXPECT_EQ(walk(job, key), expected);
  }
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, found, state, PointId, Equal, 0), KV7_BAD_KEY_TYPE);
}

TEST_F(Features, ALargeLineHasItsSegmentsBesideTheRecord) {
  const std::uint64_t empty = [&] {
    addFeature("small", oneOfEach(0, 0)[1].get());
    return sizeOf("X24");
  }();
  KV7_FEATURE line = feature("line", longLine(largeLine, 5).get());
  ASSERT_EQ(KV7_Add(job, line, 0), KV7_OK);
  EXPECT_EQ(line.GetData()->segments->GetID(), line.key);
  const std::uint64_t full = sizeOf("X24");
  EXPECT_GT(full, empty + 30'000);
  EXPECT_EQ(heightOf(line.key, largeLine), 5);
  EXPECT_EQ(onMap(job, everywhere).size(), 2U);

  const GMP::RefCountPtrC<GMP::Polyline3DC> road = new GMP::Polyline3DC(referenceOf(3, 1).get());
  static_cast<GMP::Polyline2DC&>(*road) = *longLine(largeLine, 7);
  *road->GetVerticalAlignment() = *longLine(9, 8);
  KV7_FEATURE third = feature("road", road.get());
  ASSERT_EQ(KV7_Add(job, third, 0), KV7_OK);
  EXPECT_TRUE(third.GetData()->verticalAlignment);
  EXPECT_EQ(storedForm(geometryOf(read(third.key))), storedForm(road.get()));
  ASSERT_EQ(KV7_DelByKey(job, third, 0), KV7_OK);

  // Renaming it writes the segments anew, and then frees the old ones.
  std::vector<std::pair<std::uint64_t, std::uint64_t>> sizes;
  for (int i = 0; i <= 100; ++i) {
    KV7_FEATURE renamed = read(line.key);
    setText(renamed.FeatId, "line " + std::to_string(i));
    ASSERT_EQ(KV7_Update(job, renamed, 0), KV7_OK);
    if (i == 0 || i == 100) {
      ASSERT_EQ(KV7_CloseAllPrjFiles(job), KV7_OK);  // an open record file has a longer end
      sizes.emplace_back(sizeOf("X24"), sizeOf("X16"));
    }
  }
  EXPECT_EQ(sizes[1], sizes[0]);
  EXPECT_EQ(heightOf(line.key, largeLine), 5);

  // What a smaller geometry, or none, leaves behind is used again.
  for (int i = 0; i < 10; ++i) {
    KV7_FEATURE changed = read(line.key);
    EXPECT_EQ(changed.SetGeometry(i % 2 == 0 ? oneOfEach(0, 0)[i % 4].get()
                                             : longLine(largeLine, i).get()),
              KV7_OK);
    ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
  }
  ASSERT_EQ(KV7_DelByKey(job, line, 0), KV7_OK);
  addFeature("again", longLine(2 * largeLine, 6).get());
  EXPECT_EQ(sizeOf("X24"), sizes[0].first);
  EXPECT_EQ(onMap(job, everywhere).size(), 2U);
}

TEST_F(Features, AChangeFlushesEachFileOnce) {
  KV7_FEATURE line = feature("line", longLine(largeLine, 1).get());
  ASSERT_EQ(KV7_Add(job, line, 0), KV7_OK);
  const auto flushes = [&](const std::function<short()>& work) {
    TestDisk disk;
    EXPECT_EQ(work(), KV7_OK);
    return std::ranges::count_if(disk.events(), [](const DiskEvent& event) {
      return event.call == platform::FileCall::flush ||
             event.call == platform::FileCall::writeFlushed;
    });
  };
  for (const int points : {largeLine, 3, 4, largeLine}) {
    EXPECT_EQ(line.SetGeometry(longLine(points, 2).get()), KV7_OK);
    EXPECT_EQ(flushes([&] { return KV7_Update(job, line, 0); }), points == largeLine ? 2 : 1);
  }
  EXPECT_EQ(flushes([&] { return KV7_DelByKey(job, line, 0); }), 1);
}

TEST_F(Features, AGeometryBelongsToTheJobAndNotToItsHolder) {
  const std::uint32_t number = addFeature("line", longLine(largeLine, 5).get());
  KV7_FEATURE held = read(number);
  KV7_FEATURE live = read(number);
  const Geometry geometry = geometryOf(std::move(live));
  KV7_FEATURE withoutFile = held;
  withoutFile.GetData()->dataFile = nullptr;
  Geometry none;
  EXPECT_EQ(withoutFile.GetGeometry(none), KV7_NO_FILE);

  ASSERT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_EQ(held.GetGeometry(none), KV7_INVALID_DATA);  // not "no geometry"
  KV7_PROJECT project = named("Job");
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, Equal, 0), KV7_OK);
  setText(project.name, "Other");
  EXPECT_EQ(KV7_Update(project), KV7_OK);  // nobody has a file of it open
  setText(project.name, "Job");
  EXPECT_EQ(KV7_Update(project), KV7_OK);

  const short again = open("Job");
  EXPECT_EQ(held.GetGeometry(none), KV7_OK);
  EXPECT_EQ(storedForm(none).size(), storedForm(geometry).size());

  // It can go on to another job.
  const short other = newJob("Copy");
  KV7_FEATURE copy = read(number, again);
  copy.key = 0;
  ASSERT_EQ(KV7_Add(other, copy, 0), KV7_OK);
  ASSERT_EQ(KV7_Close(again), KV7_OK);
  EXPECT_EQ(
      dynamic_cast<const GMP::Polyline2DC&>(*geometryOf(read(copy.key, other))).GetSegmentCount(),
      largeLine - 1U);
}

// A change can be undone: what was read before goes back, after its stored form is gone.
TEST_F(Features, AGeometryOutlivesItsRecord) {
  const GMP::RefCountPtrC<GMP::Polyline3DC> road = new GMP::Polyline3DC(referenceOf(3, 1).get());
  static_cast<GMP::Polyline2DC&>(*road) = *longLine(largeLine, 7);
  const auto contentOf = [](const Geometry& geometry) {
    std::vector<GMP::VertexC> points;
    std::vector<std::array<std::uint32_t, 3>> corners;
    if (const auto* terrain = dynamic_cast<const GMP::TerrainModelC*>(geometry.get())) {
      EXPECT_GE(terrain->GetTriangles(points, corners), 0);
      return corners.size();
    }
    return std::size_t{dynamic_cast<const GMP::Polyline2DC&>(*geometry).GetSegmentCount()};
  };
  for (const Geometry& geometry : {Geometry(road), oneOfEach(0, 0)[4]}) {
    const std::uint32_t number = addFeature("feature", geometry.get());
    const std::size_t content = contentOf(geometry);
    KV7_FEATURE before = read(number);
    const Geometry old = geometryOf(read(number));
    EXPECT_EQ(before.SetGeometry(old.get()), KV7_OK);

    KV7_FEATURE changed = read(number);
    EXPECT_EQ(changed.SetGeometry(longLine(3, 1).get()), KV7_OK);
    ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
    ASSERT_EQ(KV7_Update(job, before, 0), KV7_OK);
    EXPECT_EQ(contentOf(geometryOf(read(number))), content);
    ASSERT_EQ(KV7_DelByKey(job, changed, 0), KV7_OK);
    ASSERT_EQ(KV7_Add(job, before, 0), KV7_OK);
    EXPECT_EQ(contentOf(geometryOf(read(number))), content);
    ASSERT_EQ(KV7_DelByKey(job, changed, 0), KV7_OK);
  }
}

TEST_F(Features, AStreamThatCannotBeReadIsKept) {
  const std::uint32_t number = addFeature("line", oneOfEach(0, 0)[1].get());
  Geometry geometry;
  KV7_FEATURE found = read(number);
  FeatureDataC& data = *found.GetData();
  for (const std::uint16_t size : {std::uint16_t{17}, std::uint16_t{40}}) {
    data.streamSize = size;
    EXPECT_EQ(found.GetGeometryType(), size == 17 ? 0 : 4);
    EXPECT_EQ(found.GetGeometry(geometry), KV7_INVALID_DATA);
    EXPECT_EQ(KV7_Update(job, found, 0), KV7_INVALID_DATA);
  }
  for (const auto& [type, status] :
       {std::pair{7, KV7_NOT_OFFERED}, {3, KV7_INVALID_DATA}, {0, KV7_INVALID_DATA}}) {
    found = read(number);
    static_cast<char*>(found.GetData()->stream)[16] = static_cast<char>(type);
    EXPECT_EQ(found.GetGeometry(geometry), status);
    EXPECT_FALSE(geometry);
  }
  EXPECT_EQ(geometryOf(read(number))->GetGeometryType(), 4);
}

TEST_F(Features, TheReferenceIsThatOfTheJobNow) {
  GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  const std::array point = {GMP::Point3DC(0.1, 0.8, 0)};
  group->AddPoints(point);
  const auto numberIn = [&](const char* id, std::uint32_t system, std::uint32_t datum) {
    group->SetSpatialReference(system == 0 ? nullptr : referenceOf(system, datum).get());
    return addFeature(id, group.get());
  };
  const std::uint32_t grid = numberIn("grid", 3, 2);
  const std::uint32_t local = numberIn("local", 2, 1);
  const std::uint32_t world = numberIn("world", 2, 0);
  const std::uint32_t nowhere = numberIn("nowhere", 0, 0);
  const auto reference = [&](std::uint32_t number) {
    return geometryOf(read(number))->GetSpatialReference();
  };
  const auto isUnknown = [&](std::uint32_t number) {
    return dynamic_cast<const GMP::UnknownCoordinateSystemC*>(reference(number).get()) != nullptr;
  };
  EXPECT_TRUE(isUnknown(grid));
  EXPECT_TRUE(isUnknown(local));
  EXPECT_FALSE(isUnknown(world));
  EXPECT_FALSE(reference(nowhere));

  KV7_REFELLIPS ellipsoid{0, 1, 0, "Bessel \xC3\xA4", 6377397, 1 / 299.15};
  KV7_MAPPRJ projection{0, 1, 1, 0, "grid"};
  projection.params.tmp = {500'000, 0, 0, 0.15, 1, 0.1};
  ASSERT_EQ(KV7_Add(job, ellipsoid), KV7_OK);
  ASSERT_EQ(KV7_Add(job, projection), KV7_OK);
  KV7_TRFSET set{0, "set", 1, 0, 0, 0, ellipsoid.key, projection.key};
  ASSERT_EQ(KV7_Add(job, set), KV7_OK);
  const auto gridNow = reference(grid);
  const auto* projected = dynamic_cast<const GMP::ProjectedCoordinateSystemC*>(gridNow.get());
  ASSERT_TRUE(projected);
  EXPECT_EQ(projected->GetDatumKind(), 2U);
  EXPECT_STREQ(projected->GetProjection()->GetName(), L"grid");
  EXPECT_STREQ(reference(local)->GetReferenceEllipsoid()->GetName(), L"Bessel \xE4");
  EXPECT_FALSE(reference(world)->GetReferenceEllipsoid());
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 3, 2)), Numbers{grid});
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 2, 0)), Numbers{world});

  KV7_FEATURE moved = read(world);  // from one tree to another
  group = new GMP::MultipointC;
  group->AddPoints(point);
  group->SetSpatialReference(referenceOf(3, 2).get());
  EXPECT_EQ(moved.SetGeometry(group.get()), KV7_OK);
  EXPECT_EQ(KV7_Update(job, moved, 0), KV7_OK);
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 3, 2)), (Numbers{grid, world}));
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 2, 0)), Numbers{});
}

TEST_F(Features, LockedOnesFollowTheirPointsWhenTheyAreRead) {
  addPoints();
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  const std::uint32_t locked = addFeature("locked", line.get(), 4);
  const std::uint32_t loose = addFeature("loose", line.get());
  const auto text = [&](std::uint32_t number) {
    return textOf(dynamic_cast<const GMP::Polyline2DC&>(*geometryOf(read(number))));
  };
  setPoint('B', 0, PointState::gone);
  KV7_PNTFILTER noPoint;  // does not hide the others
  noPoint.positiveInfoMode = 1;
  noPoint.positiveInfoMask = 0x10;
  ASSERT_EQ(KV7_SetFilter(job, noPoint), KV7_OK);
  EXPECT_EQ(text(locked), "A-C");
  EXPECT_EQ(text(loose), "A-B B-C");
  KV7_SkipGeometryUpdateOnTheFly(true);
  EXPECT_EQ(text(locked), "A-B B-C");
  KV7_ForceGeometryUpdateOnTheFly(true);
  EXPECT_EQ(text(loose), "A-C");
  KV7_SkipGeometryUpdateOnTheFly(false);
  KV7_ForceGeometryUpdateOnTheFly(false);
  std::uint16_t isActive = 0;
  EXPECT_EQ(KV7_GetPntFilterActive(job, isActive), KV7_OK);
  EXPECT_EQ(isActive, 1);

  // A feature that came through an area filter is not an exception.
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = area(-1e3, -1e3, 1e3, 1e3);
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  EXPECT_EQ(text(locked), "A-C");
  EXPECT_EQ(KV7_SetFeatureFilterActive(job, 0), KV7_OK);

  // A point file that cannot be read is no reason to lose points.
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X01";
  const Bytes whole = getFile(path);
  Bytes damaged = whole;
  std::fill(damaged.begin() + 512, damaged.end(), '\x55');
  putFile(path, damaged);
  short handle = open("Job");
  KV7_FEATURE found = read(locked, handle);
  Geometry geometry;
  EXPECT_EQ(found.GetGeometry(geometry), KV7_INVALID_DATA);
  EXPECT_TRUE(found.GetData()->stream);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  putFile(path, whole);
  handle = open("Job");
  EXPECT_EQ(found.GetGeometry(geometry), KV7_OK);
}

// ---- Failures

// Each call to the disk fails once, up to the one that completes the change.
TEST_F(Features, AFailingDiskLeavesTheGeometryThatItHad) {
  const std::uint32_t number = addFeature("line", longLine(largeLine, 1).get());
  ASSERT_EQ(onMap(job, everywhere), Numbers{number});
  const auto failEachCall = [&](const std::function<short()>& work, const Numbers& features,
                                int points, double height) {
    int failures = 0;
    for (std::uint64_t call = 1;; ++call) {
      SCOPED_TRACE("call " + std::to_string(call));
      short status = 0;
      {
        TestDisk disk(false);
        disk.failAt(call, platform::FileError::diskFull);
        status = work();
      }
      if (status == KV7_OK) {
        break;
      }
      ++failures;
      ASSERT_EQ(heightOf(number, points), height);
      ASSERT_EQ(onMap(job, everywhere), features);
      ASSERT_EQ(walk(job, KV7_KEYTYPE::FeatureNumber), features);
      ASSERT_LT(call, 300U);
    }
    EXPECT_GT(failures, 0);
  };
  std::uint32_t added = 0;
  failEachCall(
      [&] {
        KV7_FEATURE second = feature("second", longLine(largeLine, 2).get());
        const short status = KV7_Add(job, second, 0);
        added = second.key;
        return status;
      },
      {number}, largeLine, 1);
  const Numbers both = {number, added};
  const auto change = [&](const Geometry& geometry) {
    return [this, number, geometry] {
      KV7_FEATURE changed = read(number);
      EXPECT_EQ(changed.SetGeometry(geometry.get()), KV7_OK);
      return KV7_Update(job, changed, 0);
    };
  };
  failEachCall(change(longLine(largeLine + 1, 3)), both, largeLine, 1);
  failEachCall(change(longLine(3, 4)), both, largeLine + 1, 3);
  failEachCall(change(longLine(largeLine, 5)), both, 3, 4);
  const std::uint64_t size = sizeOf("X24");
  failEachCall(
      [&] {
        KV7_FEATURE gone;
        gone.key = added;
        return KV7_DelByKey(job, gone, 0);
      },
      both, largeLine, 5);
  EXPECT_EQ(onMap(job, everywhere), Numbers{number});
  addFeature("third", longLine(largeLine, 6).get());
  EXPECT_EQ(sizeOf("X24"), size);
}

/// From one of its calls on, nothing reaches a file any more.
class DyingFile : public platform::FileHook {
public:
  DyingFile(std::string path, int lastCall)
      : path_(std::move(path)), left_(lastCall), before_(platform::setFileHook(this)) {}
  ~DyingFile() override { platform::setFileHook(before_); }
  bool isDead() const { return left_ < 0; }

private:
  Verdict before(const platform::FileEvent& event) override {
    const bool isCounted = event.path == path_ && event.call != platform::FileCall::read;
    return isCounted && --left_ < 0 ? Verdict{platform::FileError::failed} : Verdict{};
  }

  const std::string path_;
  int left_;
  platform::FileHook* const before_;
};

// Then a change that has failed may be there all the same when the file is opened again.
TEST_F(Features, ADyingRecordFileLeavesAWholeGeometry) {
  const std::uint32_t number = addFeature("line", longLine(largeLine, 0).get());
  int deaths = 0;
  double height = 0;
  for (int lastCall = 0;; ++lastCall) {
    SCOPED_TRACE(lastCall);
    KV7_FEATURE changed = read(number);
    EXPECT_EQ(changed.SetGeometry(longLine(largeLine, height + 1).get()), KV7_OK);
    ASSERT_EQ(onMap(job, everywhere), Numbers{number});
    short status = KV7_OK;
    {
      DyingFile file(directory + "Job.X16", lastCall);
      status = KV7_Update(job, changed, 0);
      if (!file.isDead()) {
        break;
      }
    }
    ++deaths;
    (void)KV7_CloseAllPrjFiles(job);
    const double now = heightOf(number, largeLine);
    ASSERT_TRUE(now == height + 1 || (now == height && status != KV7_OK)) << now;
    ASSERT_EQ(onMap(job, area(0, now, 1, now)), Numbers{number});
    height = now;
  }
  EXPECT_GT(deaths, 2);
}

TEST_F(Features, ADamagedRecordHidesNoOther) {
  constexpr std::size_t all = 20;
  for (std::size_t i = 0; i < all; ++i) {
    addFeature("F" + std::to_string(10 + i), longLine(2, 1'000.5 + static_cast<double>(i)).get());
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X16";
  Bytes bytes = getFile(path);
  const auto height = std::bit_cast<std::array<char, 8>>(1'005.5);  // near the end of a record
  const auto place = std::find_end(bytes.begin(), bytes.end(), height.begin(), height.end());
  ASSERT_NE(place, bytes.end());
  ++place[18];  // the record's checksum tells only what its last bytes are
  putFile(path, bytes);
  const short handle = open("Job");
  for (const bool isFiltered : {false, true}) {
    ASSERT_EQ(KV7_SetFilter(handle, KV7_FEATUREFILTER()), KV7_OK);
    ASSERT_EQ(KV7_SetFeatureFilterActive(handle, isFiltered), KV7_OK);
    for (const auto key : {KV7_KEYTYPE::FeatureNumber, KV7_KEYTYPE::FeatureId}) {
      EXPECT_EQ(walk(handle, key).size(), all - 1);
    }
  }
}

TEST_F(Features, ADamagedPartCostsOnlyItsOwnGeometry) {
  const std::uint32_t broken = addFeature("broken", longLine(largeLine, 1).get());
  const std::uint32_t sound = addFeature("sound", longLine(3, 2).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X24";
  Bytes bytes = getFile(path);
  std::fill(bytes.begin() + static_cast<std::ptrdiff_t>(bytes.size() / 2), bytes.end(), '\x55');
  putFile(path, bytes);
  ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  const short handle = open("Job");

  KV7_FEATURE found = read(broken, handle);
  Geometry geometry;
  EXPECT_EQ(found.GetGeometry(geometry), KV7_INVALID_DATA);
  setText(found.FeatId, "renamed");
  EXPECT_EQ(KV7_Update(handle, found, 0), KV7_INVALID_DATA);  // or it would lose its geometry
  EXPECT_STREQ(read(broken, handle).FeatId, "broken");
  EXPECT_EQ(onMap(handle, everywhere), Numbers{sound});
  KV7_FEATUREFILTER filter;  // read in order, it is in every area
  filter.rectangles[0] = area(1e5, 1e5, 2e5, 2e5);
  EXPECT_EQ(KV7_SetFilter(handle, filter), KV7_OK);
  EXPECT_EQ(walk(handle, KV7_KEYTYPE::FeatureNumber), Numbers{broken});
  EXPECT_EQ(KV7_SetFeatureFilterActive(handle, 0), KV7_OK);

  EXPECT_EQ(found.SetGeometry(longLine(4, 3).get()), KV7_OK);
  EXPECT_EQ(KV7_Update(handle, found, 0), KV7_OK);
  EXPECT_EQ(onMap(handle, everywhere), (Numbers{broken, sound}));
  EXPECT_EQ(KV7_DelByKey(handle, found, 0), KV7_OK);
  EXPECT_EQ(onMap(handle, everywhere), Numbers{sound});
}

TEST_F(Features, WithoutTheMapItIsBuiltAnewLater) {
  const auto all = oneOfEach(0, 0);
  const std::uint32_t first = addFeature("first", all[1].get());
  ASSERT_EQ(KV7_SetQuadTreeActive(job, 0), KV7_OK);
  const std::uint32_t second = addFeature("second", all[3].get());
  KV7_FEATURE gone = read(first);
  ASSERT_EQ(KV7_DelByKey(job, gone, 0), KV7_OK);
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_EQ(onMap(open("Job"), everywhere), Numbers{second});
}

TEST_F(Features, ALostPartsFileCostsOnlyWhatWasInIt) {
  const std::uint32_t small = addFeature("small", longLine(3, 1).get());
  const std::uint32_t large = addFeature("large", longLine(largeLine, 2).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X24";
  Bytes bytes = getFile(path);
  std::fill_n(bytes.begin() + 8, 50, 'x');  // what its header knows of free room
  putFile(path, bytes);
  short handle = open("Job");
  EXPECT_EQ(geometryOf(read(small, handle))->GetGeometryType(), 4);
  EXPECT_EQ(geometryOf(read(large, handle))->GetGeometryType(), 4);
  KV7_FEATURE more = feature("more", longLine(largeLine, 3).get());
  EXPECT_EQ(KV7_Add(handle, more, 0), KV7_OK);
  EXPECT_EQ(geometryOf(read(large, handle))->GetGeometryType(), 4);

  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  ASSERT_EQ(platform::removeFile(path), platform::FileError::none);
  handle = open("Job");
  EXPECT_EQ(geometryOf(read(small, handle))->GetGeometryType(), 4);
  Geometry lost;
  EXPECT_EQ(read(large, handle).GetGeometry(lost), KV7_INVALID_DATA);
  more.key = 0;
  setText(more.FeatId, "again");
  EXPECT_EQ(KV7_Add(handle, more, 0), KV7_OK);
}

// The map is built when a point is added, and features cannot be read at that moment.
TEST_F(Features, ComeBackToTheMapWhenTheirFilesDo) {
  const std::uint32_t number = addFeature("line", longLine(3, 1).get());
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  ASSERT_EQ(platform::removeFile(directory + "Job.X22"), platform::FileError::none);
  const std::string path = directory + "Job.X24";
  const Bytes whole = getFile(path);
  putFile(path, Bytes(whole.size(), 'x'));
  short handle = open("Job");
  KV7_PNTCOORD point;
  setText(point.info.PointID, "P");
  point.coord = coordinateOf('A', 0);
  EXPECT_EQ(KV7_Add(handle, point, nullptr, nullptr), KV7_OK);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  putFile(path, whole);
  handle = open("Job");
  EXPECT_EQ(onMap(handle, everywhere), Numbers{number});
}

// ---- The map and the filter

// Each place of the map's file is damaged once. What is not met at the start of a search is met
// when it goes on.
TEST_F(Features, ADamagedMapHidesNothing) {
  Numbers all;
  ASSERT_EQ(KV7_SetSecurityLevel(job, KV7_SECLEVEL::Low), KV7_OK);
  for (int i = 0; i < 500; ++i) {
    all.push_back(addFeature("F" + std::to_string(i), longLine(2, i).get()));
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X22";
  const Bytes sound = getFile(path);
  const Bytes control = getFile(directory + "Job.XCF");  // names the trees
  for (std::size_t place = 64; place + 64 < sound.size(); place += 1'024) {
    SCOPED_TRACE(place);
    Bytes damaged = sound;
    std::fill_n(damaged.begin() + static_cast<std::ptrdiff_t>(place), 64, 'x');
    putFile(path, damaged);
    putFile(directory + "Job.XCF", control);
    const short handle = open("Job");
    ASSERT_EQ(onMap(handle, everywhere), all);
    ASSERT_EQ(KV7_Close(handle), KV7_OK);
  }
}

// The index is built anew under a search, since nobody knows where a damaged feature was.
TEST_F(Features, ASearchGoesOnWhenTheMapIsBuiltAnew) {
  addFeature("large", longLine(largeLine, 20.5).get());
  for (int i = 0; i < 40; ++i) {
    addFeature("F" + std::to_string(i), longLine(2, i).get());
  }
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X24";
  Bytes bytes = getFile(path);
  std::fill(bytes.begin() + 64, bytes.end(), 'x');
  putFile(path, bytes);
  const short handle = open("Job");
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = everywhere;
  ASSERT_EQ(KV7_SetFilter(handle, filter), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(handle, found, state, KV7_KEYTYPE::Spatial, Equal, 0), KV7_OK);
  std::vector<std::string> ids;
  while (KV7_Read(handle, found, state, Next, 0) == KV7_OK) {
    ids.emplace_back(found.FeatId);
    if (ids.size() == 10) {
      KV7_FEATURE damaged;
      damaged.key = 1;
      ASSERT_EQ(KV7_DelByKey(handle, damaged, 0), KV7_OK);
      addFeature("more", longLine(2, 100).get(), 0, handle);
    }
  }
  std::ranges::sort(ids);
  EXPECT_EQ(std::ranges::unique(ids).size(), 0U);
  std::erase(ids, "large");  // it may have been delivered before
  EXPECT_GE(ids.size(), 40U);
}

TEST_F(Features, AnObjectWithoutARecordHidesNoOther) {
  for (int i = 0; i < 150; ++i) {
    addFeature("F" + std::to_string(i), longLine(2, i).get());
  }
  const std::uint32_t last = addFeature("last", longLine(2, 150).get());
  ASSERT_EQ(onMap(job, everywhere).size(), 151U);
  EXPECT_EQ(storage::onJob(job,
                           [&](storage::Job& in) {
                             storage::Status status = storage::Status::ok;
                             IDX_FILE& file = in.file(16);
                             for (file.currentRecord = 1;
                                  status == storage::Status::ok && file.currentRecord < last;) {
                               const std::uint32_t number = file.currentRecord;
                               status = KV7_DeleteCurrent(
                                   in, *storage::recordClass(KV7_RECTYPE::Feature));
                               file.currentRecord = number + 1;
                             }
                             return status;
                           }),
            KV7_OK);
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = everywhere;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  ASSERT_EQ(KV7_Find(job, found, state, KV7_KEYTYPE::Spatial, Equal, 0), KV7_OK);
  EXPECT_EQ(KV7_Read(job, found, state, First, 1), KV7_OK);
  EXPECT_EQ(found.key, last);
}

TEST_F(Features, TheFilterSelectsTheSameInOrderAndOnTheMap) {
  std::mt19937 random(7);
  const auto number = [&](int limit) { return static_cast<int>(random() % limit); };
  std::vector<std::uint32_t> others;  // never found on the map
  for (int i = 0; i < 60; ++i) {
    const Geometry geometry = oneOfEach(number(100), number(100))[i % 5];
    KV7_FEATURE each = feature("F" + std::to_string(i), geometry.get());
    each.FeaTy = static_cast<std::uint8_t>(number(3));
    each.status = static_cast<std::uint32_t>(number(4)) << 9;
    ASSERT_EQ(KV7_Add(job, each, 0), KV7_OK);
    if (geometry->GetGeometryType() == GMP::GeometryBaseC::TerrainModel) {
      others.push_back(each.key);
    }
  }
  std::size_t found = 0;
  for (int round = 0; round < 200; ++round) {
    KV7_FEATUREFILTER filter;
    const int areas = 1 + number(3);
    for (int i = 0; i < areas; ++i) {  // corners in any order
      filter.rectangles[i] = area(number(110), number(110), number(110), number(110));
    }
    filter.geometryTypeMode = static_cast<std::uint32_t>(number(3));
    filter.geometryTypeCount = static_cast<std::uint16_t>(number(3));
    filter.geometryTypes[0] = 4 + number(2);
    filter.geometryTypes[1] = 6;
    filter.featureTypeMode = static_cast<std::uint32_t>(number(3));
    filter.featureTypeCount = 1;
    filter.negativeStatusMode = static_cast<std::uint32_t>(number(3));
    filter.negativeStatusMask = 0x600;
    ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    Numbers inOrder = walk(job, KV7_KEYTYPE::FeatureNumber);
    Numbers byTypes = walk(job, KV7_KEYTYPE::FeatureTypes);
    std::ranges::sort(byTypes);
    EXPECT_EQ(byTypes, inOrder);
    std::erase_if(inOrder, [&](auto each) { return std::ranges::count(others, each) > 0; });
    Numbers onTheMap = walk(job, KV7_KEYTYPE::Spatial);
    std::ranges::sort(onTheMap);
    EXPECT_EQ(onTheMap, inOrder) << "round " << round;
    found += inOrder.size();
  }
  EXPECT_GT(found, 500U);
}

TEST_F(Features, ASearchWithoutAnAreaFindsAllOfATree) {
  const std::uint32_t number = addFeature("line", longLine(3, 1).get());
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = area(5, 5, 6, 6);
  filter.rectangles[0].isSet = 0;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  ASSERT_EQ(KV7_SetFeatureFilterActive(job, 0), KV7_OK);
  EXPECT_EQ(walk(job, KV7_KEYTYPE::Spatial), Numbers{number});
  ASSERT_EQ(KV7_ClearFilter(job, KV7_RECTYPE::Feature), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, found, state, KV7_KEYTYPE::Spatial, Equal, 0), KV7_INVALID_DATA);
}

TEST_F(Features, TheFilterKnowsManyConditions) {
  const auto all = oneOfEach(0, 0);
  const std::uint32_t a = addFeature("a", all[1].get(), 0x2);
  const std::uint32_t b = addFeature("b", all[2].get(), 0x6);
  KV7_FEATURE third = feature("c", all[3].get());
  third.status = 0x4;
  third.FeaTy = 7;
  ASSERT_EQ(KV7_Add(job, third, 0), KV7_OK);
  const std::uint32_t c = third.key;
  KV7_CODEGROUP group;
  setText(group.CGrpName, "group");
  KV7_CODE_DESCRIPTOR descriptor;
  setText(descriptor.CDeID, "code");
  descriptor.CDeSCut = 0x7FFFFFFF;
  descriptor.CDeGrpNum = add(group);
  const std::uint32_t code = add(descriptor);
  add(KV7_CODE_INSTANCE{0, 3, 0, b, code});
  add(KV7_CODE_INSTANCE{0, 1, 0, addPoint("P"), code});
  const auto selected = [&](const std::function<void(KV7_FEATUREFILTER&)>& set) {
    KV7_FEATUREFILTER filter;
    set(filter);
    EXPECT_EQ(KV7_SetFilter(job, filter), KV7_OK);
    return walk(job, KV7_KEYTYPE::FeatureTypes);
  };
  using Filter = KV7_FEATUREFILTER;
  EXPECT_EQ(selected([](Filter&) {}), (Numbers{a, b, c}));
  const char ids[][49] = {"c", "a"};
  const std::uint32_t numbers[] = {b, a};
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.featureCount = 2;
              filter.featureIds = ids;
            }),
            (Numbers{a, c}));
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.featureCount = 2;
              filter.featureIds = ids;
              filter.featureNumbers = numbers;
            }),
            Numbers{a});
  const std::uint32_t otherGroup = 4711;
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.codeDescriptorCount = filter.codeGroupCount = 1;
              filter.codeDescriptors = &code;
              filter.codeGroups = &otherGroup;  // codes win
            }),
            Numbers{b});
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.codeGroupCount = 1;
              filter.codeGroups = &descriptor.CDeGrpNum;
            }),
            Numbers{b});
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.codeGroupCount = 1;
              filter.codeGroups = &otherGroup;
            }),
            Numbers{});
  for (const auto& [mode, expected] : {std::pair{1, Numbers{c}}, {2, Numbers{a, b}}}) {
    EXPECT_EQ(selected([&](Filter& filter) {
                filter.featureTypeMode = static_cast<std::uint32_t>(mode);
                filter.featureTypeCount = 1;
                filter.featureTypes[0] = 7;
              }),
              expected);
  }
  for (const auto& [mode, positive, negative] :
       {std::tuple{1, Numbers{b}, Numbers{a, c}}, {2, Numbers{a, b, c}, Numbers{}}}) {
    EXPECT_EQ(selected([&](Filter& filter) {
                filter.positiveStatusMode = static_cast<std::uint32_t>(mode);
                filter.positiveStatusMask = 0x6;
              }),
              positive);
    EXPECT_EQ(selected([&](Filter& filter) {
                filter.negativeStatusMode = static_cast<std::uint32_t>(mode);
                filter.negativeStatusMask = 0x6;
              }),
              negative);
  }
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.negativeStatusMode = 2;
              filter.negativeStatusMask = 0x4;
            }),
            Numbers{a});
  EXPECT_EQ(selected([&](Filter& filter) {
              filter.geometryTypeMode = 2;
              filter.geometryTypeCount = 2;
              filter.geometryTypes[0] = 4;
              filter.geometryTypes[1] = 6;
            }),
            Numbers{b});
  // Touching is enough, and other coordinate systems don't count.
  EXPECT_EQ(selected([&](Filter& filter) { filter.rectangles[2] = area(5, 5, 9, 9); }).size(), 3U);
  EXPECT_EQ(selected([&](Filter& filter) { filter.rectangles[0] = area(5.1, 5, 9, 9); }).size(),
            0U);
  EXPECT_EQ(selected([&](Filter& filter) { filter.rectangles[0] = area(0, 0, 9, 9, 3, 2); }).size(),
            0U);
}

TEST_F(Features, ScanAllowances) {
  for (int i = 0; i < 250; ++i) {
    KV7_FEATURE each = feature("F" + std::to_string(i), longLine(2, i).get());
    each.FeaTy = i == 240 ? 1 : 0;
    ASSERT_EQ(KV7_Add(job, each, 0), KV7_OK);
  }
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = area(-1, -1, 1, 1000);
  filter.featureTypeMode = 1;
  filter.featureTypeCount = 1;
  filter.featureTypes[0] = 1;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  for (const auto key : {KV7_KEYTYPE::Spatial, KV7_KEYTYPE::FeatureNumber}) {
    KV7_FEATURE found;
    KV7_ITERATORSTATE state;
    (void)KV7_Find(job, found, state, key, Equal, 0);
    int calls = 1;
    short status = KV7_Read(job, found, state, First, 1);
    while (status == KV7_SCAN_ALLOWANCE_USED) {
      EXPECT_EQ(found.FeaTy, 0);
      status = KV7_Read(job, found, state, Next, 1);
      ++calls;
    }
    EXPECT_EQ(status, KV7_OK);
    EXPECT_EQ(found.FeaTy, 1);
    EXPECT_LE(calls, 3);
    EXPECT_EQ(KV7_Read(job, found, state, Next, 0), KV7_NO_MORE_RECORDS);
    EXPECT_EQ(found.FeaTy, 1);
  }
  // Index 7 begins anew with each geometry type: only that ends a reading.
  addFeature("area", oneOfEach(0, 0)[3].get());
  filter = {};
  filter.geometryTypeMode = 1;
  filter.geometryTypeCount = 1;
  filter.geometryTypes[0] = 2;
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, found, state, KV7_KEYTYPE::FeatureTypes, Equal, 0), KV7_NOT_FOUND);
  EXPECT_EQ(KV7_Read(job, found, state, First, 1), KV7_NO_MORE_RECORDS);
}

}  // namespace
}  // namespace surveyjob::test
