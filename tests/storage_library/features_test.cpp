// Features with their geometries: stored, read, found, changed and deleted.
#include <functional>

#include "storage_library/feature_support.h"
#include "storage_library/features/feature_geometry.h"
#include "support/disk.h"

namespace surveyjob::test {
namespace {

using enum KV7_COMPTYPE;
using enum KV7_SEQUENCE;

// Takes features through their life in a job: a geometry is put into a record, added or updated,
// read back, found by key or on the map, and deleted. Results are compared by their stored bytes
// where equality matters, and by height or segment count where a long line only has to be
// recognised. Some tests go below the calls and look at file sizes, flushes or the bytes of a
// record. Others change what surrounds a feature, such as its points, its coordinate system or
// whether the job is open, and check what reading then gives.
class Features : public FeatureTest {
protected:
  std::uint64_t sizeOf(const char* extension) const {
    return getFile(directory + "Job." + extension).size();
  }
};

/// The stored form, which tells whether two geometries are equal.
std::string storedForm(const Geometry& geometry) {
  // The writer hands over a buffer that the caller has to free, so the bytes are copied into the
  // string first.
  storage::Part stream;
  EXPECT_EQ(KV7_WriteGeometryStream(geometry, {}, stream), storage::Status::ok);
  std::string bytes(static_cast<const char*>(stream.data), stream.size);
  std::free(stream.data);
  return bytes;
}

TEST_F(Features, EveryTypeComesBackAsItWas) {
  std::vector<Geometry> all = oneOfEach(100, 200);
  // A feature without a geometry is valid too, and is told apart below by KV7_NO_MORE_RECORDS
  // instead of an error about its data.
  all.push_back(nullptr);
  for (const Geometry& geometry : all) {
    const std::string id = geometry ? std::to_string(geometry->GetGeometryType()) : "none";
    SCOPED_TRACE(id);
    KV7_FEATURE added = feature(id, geometry.get());
    added.creationTime = 7;
    char blob[] = "result";
    added.blob = blob;
    // The size is 7 and includes the closing zero, without which the comparison as text would read
    // past the result.
    added.blobSize = sizeof blob;
    ASSERT_EQ(KV7_Add(job, added, 0), KV7_OK);
    // The array belongs to this turn of the loop, so the record lets go of it once it is stored.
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
      // The record keeps the geometry it has built: a second call gives the same object and not an
      // equal one.
      EXPECT_EQ(again.get(), back.get());
    }
  }
  EXPECT_EQ(count(KV7_RECTYPE::Feature), all.size());
}

TEST_F(Features, RefusesWhatDoesNotFit) {
  const auto addStatus = [&](const std::string& id, const GMP::GeometryBaseC* geometry,
                             std::uint32_t key = 0) {
    // A key of 0 lets the job choose the number; any other asks for that number.
    KV7_FEATURE added = feature(id, geometry);
    added.key = key;
    return KV7_Add(job, added, 0);
  };
  const auto all = oneOfEach(0, 0);
  EXPECT_EQ(addStatus("", nullptr), KV7_INVALID_DATA);
  const std::uint32_t first = addFeature("one", all[1].get());
  EXPECT_EQ(addStatus("one", all[1].get()), KV7_DUPLICATE_KEY);
  // The same name is accepted here because an area is another type than the line: name and
  // geometry type are unique together, not the name alone.
  const std::uint32_t second = addFeature("one", all[3].get());
  EXPECT_EQ(addStatus("two", nullptr, first), KV7_DUPLICATE_KEY);

  const Geometry point = new GMP::Point3DC(1, 2, 3);
  EXPECT_EQ(addStatus("point", point.get()), KV7_INVALID_DATA);
  const GMP::RefCountPtrC<GMP::MultipointC> group = new GMP::MultipointC;
  // The group keeps its points from turn to turn, so the second attempt has 3,300 of them.
  for (const std::size_t points : {1'650, 1'650}) {  // above 31 KB, and then above 65,535 bytes
    group->AddPoints(std::vector<GMP::Point3DC>(points));
    EXPECT_EQ(addStatus("group", group.get()), short{-25});
  }
  KV7_FEATURE other = feature("other", nullptr);
  other.ApplN = 4711;
  EXPECT_EQ(KV7_Add(job, other, 0), KV7_REFERENCE_VIOLATED);
  const Geometry path = new GMP::PathC;
  // A path is refused when it is set, whereas the single point above was accepted by the record
  // and refused only by the job.
  EXPECT_EQ(other.SetGeometry(path.get()), KV7_INVALID_DATA);
  // Only the two named "one" are there, so no refused addition has left a record.
  EXPECT_EQ(count(KV7_RECTYPE::Feature), 2U);

  other = read(second);
  // The area would become a second line named "one", which collides with the first feature.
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
    // The values run against each other so that each key gives its own order: names go from e down
    // to a, creation times up from 10 and modification times down from 20.
    KV7_FEATURE each = feature({char('e' - i)}, all[i].get());
    each.creationTime = 10 + i;
    each.modificationTime = 20 - i;
    // The last two belong to no application and have 0 there, which sorts first. By application
    // and then time the order is therefore 3, 4, 0, 1, 2.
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
      // Copies only the plain data, so the record that is sought has no geometry of its own. Its
      // type must be filled in by hand, as it is part of some keys.
      static_cast<KV7_FEATUREDATA&>(found) = added[i];
      found.geometryType = static_cast<std::uint32_t>(all[i]->GetGeometryType());
      KV7_ITERATORSTATE state;
      EXPECT_EQ(KV7_Find(job, found, state, key, Equal, 0), KV7_OK);
      EXPECT_EQ(found.key, added[i].key);
    }
    // The whole walk is compared, so the relation stored in the same file must not turn up among
    // the features.
    EXPECT_EQ(walk(job, key), expected);
  }
  KV7_FEATURE found;
  KV7_ITERATORSTATE state;
  EXPECT_EQ(KV7_Find(job, found, state, PointId, Equal, 0), KV7_BAD_KEY_TYPE);
}

// Programs write -1 for no number, which the file would not keep.
TEST_F(Features, OneWithANumberThatNoneCanHaveGetsAnother) {
  KV7_FEATURE added = feature("line", longLine(2, 1).get());
  added.key = IDX_NONE;
  ASSERT_EQ(KV7_Add(job, added, 0), KV7_OK);
  // The map must know the feature by the number it was given and not by the one that was asked
  // for.
  EXPECT_EQ(onMap(job, everywhere), Numbers{added.key});
}

TEST_F(Features, ALargeLineHasItsSegmentsBesideTheRecord) {
  // Measured with a small feature already in the job, so that the growth below comes from the
  // segments of the long line and not from setting up the file.
  const std::uint64_t empty = [&] {
    addFeature("small", oneOfEach(0, 0)[1].get());
    return sizeOf("X24");
  }();
  KV7_FEATURE line = feature("line", longLine(largeLine, 5).get());
  ASSERT_EQ(KV7_Add(job, line, 0), KV7_OK);
  // The segments carry the number of their feature, which ties the two files together.
  EXPECT_EQ(line.GetData()->segments->GetID(), line.key);
  const std::uint64_t full = sizeOf("X24");
  EXPECT_GT(full, empty + 30'000);
  EXPECT_EQ(heightOf(line.key, largeLine), 5);
  EXPECT_EQ(onMap(job, everywhere).size(), 2U);

  const GMP::RefCountPtrC<GMP::Polyline3DC> road = new GMP::Polyline3DC(referenceOf(3, 1).get());
  // Assigning through the base replaces only the horizontal line. The vertical alignment is a
  // separate line with its own length, here 8 segments beside 1,999.
  static_cast<GMP::Polyline2DC&>(*road) = *longLine(largeLine, 7);
  *road->GetVerticalAlignment() = *longLine(9, 8);
  KV7_FEATURE third = feature("road", road.get());
  ASSERT_EQ(KV7_Add(job, third, 0), KV7_OK);
  EXPECT_TRUE(third.GetData()->verticalAlignment);
  EXPECT_EQ(storedForm(geometryOf(read(third.key))), storedForm(road.get()));
  ASSERT_EQ(KV7_DelByKey(job, third, 0), KV7_OK);

  // Renaming it writes the segments anew, and then frees the old ones.
  std::vector<std::pair<std::uint64_t, std::uint64_t>> sizes;
  // The first renaming may still need new room, because old and new segments exist side by side
  // for a moment. From then on the freed room has to be enough, so the sizes after renaming 0 and
  // 100 must be equal.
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
    // Even turns store a group or a road in place of the long line, odd ones a long line again, so
    // room is freed and taken up five times.
    KV7_FEATURE changed = read(line.key);
    EXPECT_EQ(changed.SetGeometry(i % 2 == 0 ? oneOfEach(0, 0)[i % 4].get()
                                             : longLine(largeLine, i).get()),
              KV7_OK);
    ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
  }
  ASSERT_EQ(KV7_DelByKey(job, line, 0), KV7_OK);
  // Twice the points need about the room of both copies that a renaming holds at once, so the
  // freed pieces must be usable together for the file to keep its size.
  addFeature("again", longLine(2 * largeLine, 6).get());
  EXPECT_EQ(sizeOf("X24"), sizes[0].first);
  EXPECT_EQ(onMap(job, everywhere).size(), 2U);
}

TEST_F(Features, AChangeFlushesEachFileOnce) {
  KV7_FEATURE line = feature("line", longLine(largeLine, 1).get());
  ASSERT_EQ(KV7_Add(job, line, 0), KV7_OK);
  const auto flushes = [&](const std::function<short()>& work) {
    // Lives only during the work, so flushes from preparing the feature are not counted.
    TestDisk disk;
    EXPECT_EQ(work(), KV7_OK);
    return std::ranges::count_if(disk.events(), [](const DiskEvent& event) {
      return event.call == platform::FileCall::flush ||
             event.call == platform::FileCall::writeFlushed;
    });
  };
  // The line starts out large. Storing segments costs a flush of their own file besides that of
  // the record, so both changes to a large line need 2. Going from large to 3 points needs 1:
  // giving up the old segments must not cost a flush, and the same holds for the deletion below.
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
  // The copy has feature data of its own: taking the file away from it leaves the held record as
  // it was, which is still used below.
  KV7_FEATURE withoutFile = held;
  withoutFile.GetData()->dataFile = nullptr;
  Geometry none;
  EXPECT_EQ(withoutFile.GetGeometry(none), KV7_NO_FILE);

  ASSERT_EQ(KV7_Close(job), KV7_OK);
  EXPECT_EQ(held.GetGeometry(none), KV7_INVALID_DATA);  // not "no geometry"
  KV7_PROJECT project = named("Job");
  ASSERT_EQ(KV7_Find(project, KV7_KEYTYPE::ProjectFileName, Equal, 0), KV7_OK);
  setText(project.name, "Other");
  // Renaming stands for a check that neither the held record nor the geometry keeps a file of the
  // closed job open. The name is then put back so that the job can be opened again.
  EXPECT_EQ(KV7_Update(project), KV7_OK);  // nobody has a file of it open
  setText(project.name, "Job");
  EXPECT_EQ(KV7_Update(project), KV7_OK);

  const short again = open("Job");
  // The held record finds its segments again once its job is open, without being read anew.
  EXPECT_EQ(held.GetGeometry(none), KV7_OK);
  EXPECT_EQ(storedForm(none).size(), storedForm(geometry).size());

  // It can go on to another job.
  const short other = newJob("Copy");
  KV7_FEATURE copy = read(number, again);
  copy.key = 0;
  ASSERT_EQ(KV7_Add(other, copy, 0), KV7_OK);
  // The source is closed before the copy is read, so the segments must have been written to the
  // other job and not merely referred to.
  ASSERT_EQ(KV7_Close(again), KV7_OK);
  EXPECT_EQ(
      dynamic_cast<const GMP::Polyline2DC&>(*geometryOf(read(copy.key, other))).GetSegmentCount(),
      largeLine - 1U);
}

// A change can be undone: what was read before goes back, after its stored form is gone.
TEST_F(Features, AGeometryOutlivesItsRecord) {
  const GMP::RefCountPtrC<GMP::Polyline3DC> road = new GMP::Polyline3DC(referenceOf(3, 1).get());
  static_cast<GMP::Polyline2DC&>(*road) = *longLine(largeLine, 7);
  // The part that is stored apart from the record is what could be lost, so the triangles of a
  // terrain or the segments of a line are counted.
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
    // Putting the loaded geometry into the record makes it independent of the stored segments,
    // which the next update removes.
    EXPECT_EQ(before.SetGeometry(old.get()), KV7_OK);

    KV7_FEATURE changed = read(number);
    EXPECT_EQ(changed.SetGeometry(longLine(3, 1).get()), KV7_OK);
    ASSERT_EQ(KV7_Update(job, changed, 0), KV7_OK);
    ASSERT_EQ(KV7_Update(job, before, 0), KV7_OK);
    EXPECT_EQ(contentOf(geometryOf(read(number))), content);
    ASSERT_EQ(KV7_DelByKey(job, changed, 0), KV7_OK);
    // The number is free again after the deletion, so the record returns under its old one and is
    // found by it below.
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
  // 17 bytes are too few even to tell the type; with 40 it is known to be 4, but the line is still
  // incomplete. In both cases the update must be refused, or the good geometry in the file would
  // be replaced by a damaged one.
  for (const std::uint16_t size : {std::uint16_t{17}, std::uint16_t{40}}) {
    data.streamSize = size;
    EXPECT_EQ(found.GetGeometryType(), size == 17 ? 0 : 4);
    EXPECT_EQ(found.GetGeometry(geometry), KV7_INVALID_DATA);
    EXPECT_EQ(KV7_Update(job, found, 0), KV7_INVALID_DATA);
  }
  for (const auto& [type, status] :
       {std::pair{7, KV7_NOT_OFFERED}, {3, KV7_INVALID_DATA}, {0, KV7_INVALID_DATA}}) {
    // Read afresh in each turn, so that only the type is wrong and the length is right again.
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
    // System 0 stands for a geometry without any reference.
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
  // The local one was given a geographic system but comes back as unknown, because the job has
  // nothing yet that describes its datum. Datum 0 needs no such description.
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
  // Kept in a variable because the pointer below does not hold the reference alive.
  const auto gridNow = reference(grid);
  const auto* projected = dynamic_cast<const GMP::ProjectedCoordinateSystemC*>(gridNow.get());
  ASSERT_TRUE(projected);
  EXPECT_EQ(projected->GetDatumKind(), 2U);
  EXPECT_STREQ(projected->GetProjection()->GetName(), L"grid");
  // The name is stored as UTF-8 and comes back as wide characters: the bytes C3 A4 become the
  // single character E4.
  EXPECT_STREQ(reference(local)->GetReferenceEllipsoid()->GetName(), L"Bessel \xE4");
  EXPECT_FALSE(reference(world)->GetReferenceEllipsoid());
  // All features stand at the same place, so only the system and datum of the rectangle separate
  // them.
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 3, 2)), Numbers{grid});
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 2, 0)), Numbers{world});

  KV7_FEATURE moved = read(world);  // from one tree to another
  group = new GMP::MultipointC;
  group->AddPoints(point);
  group->SetSpatialReference(referenceOf(3, 2).get());
  EXPECT_EQ(moved.SetGeometry(group.get()), KV7_OK);
  EXPECT_EQ(KV7_Update(job, moved, 0), KV7_OK);
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 3, 2)), (Numbers{grid, world}));
  // The old tree has to be asked as well: an entry left there would not show in the search above.
  EXPECT_EQ(onMap(job, area(0, 0, 1, 1, 2, 0)), Numbers{});
}

TEST_F(Features, LockedOnesFollowTheirPointsWhenTheyAreRead) {
  addPoints();
  const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(referenceOf(3, 1).get());
  draw(*line, "A-B B-C");
  // Status 4 locks a feature to its points. The loose twin has the same drawing and shows what is
  // stored.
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
  // With the update skipped the old drawing appears, so reading has changed only the geometry it
  // returned and not the record.
  EXPECT_EQ(text(locked), "A-B B-C");
  KV7_ForceGeometryUpdateOnTheFly(true);
  EXPECT_EQ(text(loose), "A-C");
  // These switches take no job and so apply to everything that follows; they must be set back.
  KV7_SkipGeometryUpdateOnTheFly(false);
  KV7_ForceGeometryUpdateOnTheFly(false);
  std::uint16_t isActive = 0;
  EXPECT_EQ(KV7_GetPntFilterActive(job, isActive), KV7_OK);
  // Looking up the points had to get round the filter, and must leave it switched on afterwards.
  EXPECT_EQ(isActive, 1);

  // A feature that came through an area filter is not an exception.
  KV7_FEATUREFILTER filter;
  filter.rectangles[0] = area(-1e3, -1e3, 1e3, 1e3);
  ASSERT_EQ(KV7_SetFilter(job, filter), KV7_OK);
  EXPECT_EQ(text(locked), "A-C");
  EXPECT_EQ(KV7_SetFeatureFilterActive(job, 0), KV7_OK);

  // What follows no point, and what has lost its only one, is read as it was stored.
  const std::uint32_t terrain = addFeature("terrain", oneOfEach(0, 0).back().get(), 4);
  EXPECT_EQ(geometryOf(read(terrain))->GetGeometryType(), GMP::GeometryBaseC::TerrainModel);
  KV7_FEATURE single = read(loose);
  single.status = 4;
  GMP::Point3DC place = vertex('B');
  place.SetSpatialReference(referenceOf(3, 1).get());
  ASSERT_EQ(single.SetGeometry(new GMP::Point3DC(place)), KV7_OK);
  // A single point can only get in by an update, since adding one is refused. Its point B is
  // already gone here.
  ASSERT_EQ(KV7_Update(job, single, 0), KV7_OK);
  EXPECT_EQ(static_cast<const GMP::Point3DC&>(*geometryOf(read(loose))), place);

  // A point file that cannot be read is no reason to lose points.
  ASSERT_EQ(KV7_Close(job), KV7_OK);
  const std::string path = directory + "Job.X01";
  const Bytes whole = getFile(path);
  Bytes damaged = whole;
  // The first 512 bytes stay as they are, so the job still opens and the failure comes only when
  // points are looked up.
  std::fill(damaged.begin() + 512, damaged.end(), '\x55');
  putFile(path, damaged);
  short handle = open("Job");
  KV7_FEATURE found = read(locked, handle);
  Geometry geometry;
  EXPECT_EQ(found.GetGeometry(geometry), KV7_INVALID_DATA);
  // The stored form must remain in the record, as the same record is read again below once the
  // file is whole.
  EXPECT_TRUE(found.GetData()->stream);
  ASSERT_EQ(KV7_Close(handle), KV7_OK);
  putFile(path, whole);
  handle = open("Job");
  EXPECT_EQ(found.GetGeometry(geometry), KV7_OK);
}

}  // namespace
}  // namespace surveyjob::test
