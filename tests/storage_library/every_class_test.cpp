// Every record class goes through its whole life: added, found by each of its keys, read both ways,
// changed, named by others, deleted.
#include <functional>

#include "storage_library/record_support.h"
#include "storage_library/records/search_keys.h"

namespace surveyjob::test {
namespace {

using enum KV7_RECTYPE;
using enum KV7_SEQUENCE;

// Size of the fixture's arrays and the usual number of records per class. A `make` that indexes
// those arrays relies on i staying below it.
constexpr int amount = 3;

// Fills a job with the records that others refer to, so that a test can hand their numbers to
// `live`. The parameter is the mode in which the job is opened.
class EveryClass : public RecordTest, public testing::WithParamInterface<KV7_OPENMODE> {
protected:
  EveryClass() : RecordTest(GetParam()) {
    // The order matters from here on: a record that names another is added after it, since it
    // needs the number that `add` returned.
    for (int i = 0; i < amount; ++i) {
      const std::string name = std::to_string(i);
      applications[i] = addApplication(i + 1);
      points[i] = addPoint("P" + name);
      features[i] = addFeature("F" + name);
      codes[i] = addCodeDescriptor("C" + name);
      KV7_FREECODE freeCode;
      freeCode.Time = i;
      freeCodes[i] = add(freeCode);
      KV7_CODE_INSTANCE instance;
      // CInstOType 2 goes with the number of a free code in CInstONum.
      instance.CInstOType = 2;
      instance.CInstONum = freeCodes[i];
      instance.CInstDescrNum = codes[i];
      instances[i] = add(instance);
    }
    KV7_ATTRIB_DESCRIPTOR attribute;
    // Takes codes[0] and leaves codes[1] and codes[2] without an attribute for the test of that
    // class.
    attribute.CDeNum = codes[0];
    setText(attribute.ADeName, "width");
    attributeDescriptor = add(attribute);
    KV7_INSTRUMENT_INFO info;
    setText(info.InstTy, "level");
    instrument = add(info);
    KV7_INSTRUMENT_SETUP setup;
    // The setup and the calibration below name the same instrument, and the measurements later
    // name both.
    setup.InfNum = instrument;
    setup.TPnNum = points[0];
    instrumentSetup = add(setup);
    correction = add(KV7_ZNT_CORRECTION{});
    KV7_ZNT_CALIBRATION calibrated;
    calibrated.InfNum = instrument;
    calibration = add(calibrated);
  }

  /// `make` gives the records, with different keys, and `change` something new to write. `text` is
  /// the last byte that the longest text must leave 0.
  template <class Structure>
  void live(KV7_RECTYPE id, const std::function<Structure(int)>& make,
            const std::function<void(Structure&)>& change, short handle, int most = amount) {
    // Takes one class through adding, finding, reading, changing and deleting, and ends with the
    // count it began with. The trace names the class, as the same lines run for many.
    SCOPED_TRACE("class " + std::to_string(static_cast<int>(id)));
    // The table row tells where the class has its texts and how to get at the number in a record,
    // so nothing below has to know the structure.
    const storage::RecordClass& row = *storage::recordClass(id);
    // The constructor may already have added records of this class, so later counts are compared
    // with this one and not with 0.
    const std::uint32_t before = count(id, handle);

    std::vector<Structure> records;
    for (int i = 0; i < most; ++i) {
      Structure record = make(i);
      // Runs before the record itself is added. It adds a copy and deletes it again; if the copy
      // stayed, keys it shares with the record could make the add below fail.
      for (const storage::TextLimit& limit : row.texts) {
        checkLimit(row, limit, record, handle);
      }
      ASSERT_EQ(KV7_Add(handle, record), KV7_OK);
      // KV7_Add writes the new number into the record it is given. The copies in `records` are
      // taken after that, so they can be looked up by number later.
      EXPECT_NE(row.number(&record), 0U);
      records.push_back(record);
      // The same contents a second time must be refused, and the count below shows that nothing
      // was added.
      EXPECT_EQ(KV7_Add(handle, record), KV7_DUPLICATE_KEY);
    }
    EXPECT_EQ(count(id, handle), before + most);

    KV7_ITERATORSTATE state;
    int keys = 0;
    // Tries key types 0 to 199, whether or not the class has them. One that searchKey knows must
    // find the record, and another must give KV7_BAD_KEY_TYPE.
    for (int key = 0; key < 200; ++key) {
      SCOPED_TRACE("key " + std::to_string(key));
      const auto keyType = static_cast<KV7_KEYTYPE>(key);
      const bool isKnown = storage::searchKey(id, keyType) != nullptr;
      keys += isKnown;
      for (const Structure& record : records) {
        // The search takes its key from the structure that receives the result, so that starts as
        // a copy of the record. A blob pointer in it still aims at the record's own bytes, which
        // is why release follows only a successful find.
        Structure found = record;
        state = {};
        const short status = KV7_Find(handle, found, state, keyType, KV7_COMPTYPE::Equal, 0);
        ASSERT_EQ(status, isKnown ? KV7_OK : KV7_BAD_KEY_TYPE);
        if (isKnown) {
          // Demands this very record and not just a match, so `make` has to give values that
          // differ in each key the class has.
          EXPECT_EQ(state.recordNumber, row.number(&record));
          EXPECT_TRUE(isSame(id, &record, &found));
          release(found);
        }
      }
    }
    // Without this the loop would also pass for a class with no known key, with KV7_BAD_KEY_TYPE
    // throughout.
    EXPECT_GT(keys, 0);

    // Walks the class from one end and collects the numbers. `place` keeps the position between
    // calls. Any other status than KV7_OK ends the walk, so an error shows up as missing numbers
    // in the checks below.
    const auto readAll = [&](KV7_SEQUENCE first, KV7_SEQUENCE onwards) {
      std::vector<std::uint32_t> numbers;
      Structure record{};
      KV7_ITERATORSTATE place{.recordNumber = 0, .index = 19};
      KV7_SEQUENCE sequence = first;
      while (KV7_Read(handle, record, place, sequence, 0) == KV7_OK) {
        numbers.push_back(place.recordNumber);
        // The same structure takes the next record, so its blob memory must go back first.
        release(record);
        sequence = onwards;
      }
      return numbers;
    };
    std::vector<std::uint32_t> forwards = readAll(First, Next);
    std::vector<std::uint32_t> backwards = readAll(Last, Previous);
    EXPECT_EQ(forwards.size(), before + most);
    // Reversed, the walk from the end must equal the one from the start: 7, 6, 5 becomes 5, 6, 7.
    std::reverse(backwards.begin(), backwards.end());
    EXPECT_EQ(forwards, backwards);

    // A copy, so that records[0] keeps the old contents for the comparison below.
    Structure changed = records[0];
    change(changed);
    ASSERT_EQ(KV7_Update(handle, changed), KV7_OK);
    Structure found{};
    state = {.recordNumber = row.number(&changed), .index = 19};
    ASSERT_EQ(KV7_Read(handle, found, state, Current, 0), KV7_OK);
    EXPECT_TRUE(isSame(id, &changed, &found));
    // Makes sure that `change` altered something that isSame looks at; otherwise an update that
    // wrote nothing would pass too.
    EXPECT_FALSE(isSame(id, &records[0], &found));
    release(found);

    for (Structure& record : records) {
      // records[0] still has its contents from before the change, such as "group0" where "other"
      // is stored by now. It must be deleted all the same, so the number decides.
      ASSERT_EQ(KV7_DelByKey(handle, record), KV7_OK);
      EXPECT_EQ(KV7_DelByKey(handle, record), KV7_NOT_FOUND);
      EXPECT_EQ(KV7_Update(handle, record), KV7_NOT_FOUND);
    }
    EXPECT_EQ(count(id, handle), before);
  }

  // Tries one text of a record at its limit. Filled to the last byte it has no terminating zero
  // and is refused; with a zero in that byte it is accepted. A field of 16 bytes thus takes 15
  // characters.
  template <class Structure>
  void checkLimit(const storage::RecordClass& row, const storage::TextLimit& limit,
                  const Structure& record, short handle) {
    Structure tooLong = record;
    char* text = reinterpret_cast<char*>(&tooLong) + limit.offset;
    std::memset(text, 'x', limit.size);
    EXPECT_EQ(KV7_Add(handle, tooLong), KV7_INVALID_DATA);
    text[limit.size - 1] = 0;
    ASSERT_EQ(KV7_Add(handle, tooLong), KV7_OK);
    EXPECT_NE(row.number(&tooLong), 0U);
    // Deleted again, so that the caller can add the record with its other keys unchanged.
    EXPECT_EQ(KV7_DelByKey(handle, tooLong), KV7_OK);
  }

  // Frees what a read or find allocated. The requires expression asks whether KV7_FreeBlobMemory
  // takes this structure; for one without a blob the body is empty.
  template <class Structure>
  void release(Structure& record) {
    if constexpr (requires { KV7_FreeBlobMemory(job, record); }) {
      (void)KV7_FreeBlobMemory(job, record);
    }
  }

  std::uint32_t applications[amount], points[amount], features[amount], codes[amount];
  std::uint32_t freeCodes[amount], instances[amount];
  std::uint32_t attributeDescriptor, instrument, instrumentSetup, correction, calibration;
  // Blob for the records, which hold a pointer to it. A size of 7 covers the six characters and
  // the zero, a size of 3 just "a p".
  char part[8] = "a part";
};

TEST_P(EveryClass, Codes) {
  live<KV7_CODEGROUP>(
      CodeGroup,
      [](int i) {
        KV7_CODEGROUP group;
        setText(group.CGrpName, "group" + std::to_string(i));
        return group;
      },
      [](KV7_CODEGROUP& group) { setText(group.CGrpName, "other"); }, job);
  live<KV7_CODE_DESCRIPTOR>(
      CodeDescriptor,
      [&](int i) {
        // Each descriptor gets a group of its own. `make` may add records of other classes, but
        // not of the class under test, as the count was taken before it runs.
        KV7_CODE_DESCRIPTOR code;
        KV7_CODEGROUP group;
        setText(group.CGrpName, "of codes" + std::to_string(i));
        code.CDeGrpNum = add(group);
        setText(code.CDeID, "code" + std::to_string(i));
        setText(code.CDeDescr, "text" + std::to_string(i));
        code.CDeSCut = 100 + i;
        code.CDeUsageT = 100 + i;
        return code;
      },
      [](KV7_CODE_DESCRIPTOR& code) { code.CDeSCut = 200; }, job);
  live<KV7_ATTRIB_DESCRIPTOR>(
      AttributeDescriptor,
      [&](int i) {
        KV7_ATTRIB_DESCRIPTOR attribute;
        setText(attribute.ADeName, "attribute" + std::to_string(i));
        // Two records only, on codes[1] and codes[2]. codes[0] has the fixture's "width", so no
        // two attributes share a descriptor.
        attribute.CDeNum = i == 0 ? codes[1] : codes[2];
        attribute.blobSize = 7;
        attribute.blob = part;
        return attribute;
      },
      [](KV7_ATTRIB_DESCRIPTOR& attribute) { attribute.blobSize = 0; }, job, 2);
  // Times from 100 on keep clear of 0, 1 and 2, which the constructor gave to its free codes.
  live<KV7_FREECODE>(
      FreeCode, [&](int i) { return KV7_FREECODE{0, applications[i], 100.0 + i}; },
      [](KV7_FREECODE& code) { code.Time = 200; }, job);
  live<KV7_CODE_INSTANCE>(
      CodeInstance,
      [&](int i) {
        return KV7_CODE_INSTANCE{
            0, 1, 0, points[i], addCodeDescriptor("D" + std::to_string(i)), 100.0 + i};
      },
      [](KV7_CODE_INSTANCE& instance) { instance.CInstFlag = 1; }, job);
  live<KV7_ATTRIB_INSTANCE>(
      AttributeInstance,
      [&](int i) { return KV7_ATTRIB_INSTANCE{0, instances[i], attributeDescriptor, 7, part}; },
      [](KV7_ATTRIB_INSTANCE& instance) { instance.blobSize = 3; }, job);
}

TEST_P(EveryClass, ApplicationsAndResults) {
  live<KV7_APPLICATION>(
      Application,
      [&](int i) {
        KV7_APPLICATION application;
        // The three share a name on purpose. Each key must still find its own record, which leaves
        // Type and CTime to tell them apart.
        setText(application.ApplID, "same name");
        application.Inf = instrument;
        application.Set = instrumentSetup;
        application.Type = 100 + i;
        application.CTime = 100 + i;
        application.settingsSize = 3;
        application.settings = part;
        application.resultSize = 7;
        application.result = part;
        return application;
      },
      [](KV7_APPLICATION& application) { application.resultSize = 0; }, job);
  live<KV7_PNT_RESULTS>(
      PointResult,
      [&](int i) {
        KV7_PNT_RESULTS result{0, applications[i], points[i], 1, 2, 100.0 + i, "role", 7, part};
        return result;
      },
      [](KV7_PNT_RESULTS& result) { result.PRFlg = 9; }, job);
  live<KV7_FEATURE_RESULTS>(
      FeatureResult,
      [&](int i) {
        return KV7_FEATURE_RESULTS{0,         applications[i], features[i], 1,   2,
                                   100.0 + i, "role",          7,           part};
      },
      [](KV7_FEATURE_RESULTS& result) { result.blobSize = 0; }, job);
  live<KV7_VECTOR>(
      Vector,
      [&](int i) {
        KV7_VECTOR vector;
        setText(vector.VectorID, "vector" + std::to_string(i));
        // Base and end point are the same for the three vectors, so the VectorID distinguishes
        // them.
        vector.basePoint = points[0];
        vector.endPoint = points[1];
        return vector;
      },
      [](KV7_VECTOR& vector) { vector.bearing = 2.5; }, job);
  live<KV7_ATTACHMENT>(
      Attachment,
      [&](int i) {
        KV7_ATTACHMENT attachment;
        setText(attachment.attachedFile, "a.jpg");
        setText(attachment.Identifier, "picture" + std::to_string(i));
        attachment.blobSize = 7;
        attachment.blob = part;
        return attachment;
      },
      [](KV7_ATTACHMENT& attachment) { attachment.Kind = 1; }, job);
}

TEST_P(EveryClass, Instruments) {
  live<KV7_ZNT_CORRECTION>(
      ZntCorrection, [](int i) { return KV7_ZNT_CORRECTION{0, 0, 100.0 + i}; },
      [](KV7_ZNT_CORRECTION& changed) { changed.pressure = 1013; }, job);
  live<KV7_INSTRUMENT_INFO>(
      InstrumentInfo, [](int i) { return KV7_INSTRUMENT_INFO{0, std::uint32_t(i)}; },
      [](KV7_INSTRUMENT_INFO& info) { info.AngAccu = 2; }, job);
  live<KV7_INSTRUMENT_SETUP>(
      InstrumentSetup,
      [&](int i) { return KV7_INSTRUMENT_SETUP{0, instrument, points[i], 0, points[0]}; },
      [](KV7_INSTRUMENT_SETUP& setup) { setup.instrumentHeight = 1.5; }, job);
  live<KV7_ZNT_CALIBRATION>(
      ZntCalibration, [&](int i) { return KV7_ZNT_CALIBRATION{0, instrument, 100.0 + i}; },
      [](KV7_ZNT_CALIBRATION& changed) { changed.TiltAxErr = 0.5; }, job);
  live<KV7_GPS_REFERENCESTATION>(
      GpsReferenceStation,
      [&](int i) {
        KV7_GPS_REFERENCESTATION station;
        station.point = points[i];
        station.referenceId = static_cast<std::uint16_t>(100 + i);
        return station;
      },
      [](KV7_GPS_REFERENCESTATION& station) { station.antennaHeight = 2; }, job);
  live<KV7_ZNT_MEASUREMENT>(
      ZntMeasurement,
      [&](int i) {
        // Names a record of five other classes, from the application to the point, which is why
        // the fixture builds the whole chain.
        KV7_ZNT_MEASUREMENT measurement{
            0, applications[i], instrumentSetup, correction, calibration, points[i], 1, 100.0 + i};
        measurement.blobSize = 7;
        measurement.blob = part;
        return measurement;
      },
      [](KV7_ZNT_MEASUREMENT& measurement) { measurement.face = 1; }, job);
}

TEST_P(EveryClass, FeaturesAndRoads) {
  live<KV7_FEATURERELATION>(
      FeatureRelation,
      [&](int i) {
        // Shifts one side by one, giving the pairs 1 and 0, 2 and 1, 0 and 2: no feature is
        // related to itself, and each appears once on either side.
        return KV7_FEATURERELATION{0, features[(i + 1) % amount], features[i], 1, 2, 7, part};
      },
      [](KV7_FEATURERELATION& relation) { relation.Roles = 5; }, job);
  live<KV7_ROAD_STATIONING>(
      RoadStationing,
      [&](int i) {
        // 0x10000 and up does not fit in 16 bits. The cast is there because braces do not let a
        // variable int turn into an unsigned value by itself.
        return KV7_ROAD_STATIONING{0, features[0], features[i], std::uint32_t(0x10000 + i),
                                   1, -5 + i};
      },
      [](KV7_ROAD_STATIONING& stationing) { stationing.stationTo = 9; }, job);
  live<KV7_ROAD_STATION_EQUATION>(
      RoadStationEquation,
      [&](int i) { return KV7_ROAD_STATION_EQUATION{0, features[i], 1, 2, 3}; },
      [](KV7_ROAD_STATION_EQUATION& equation) { equation.StatAhe = -4; }, job);
  live<KV7_ROAD_SUPERELEVATION>(
      RoadSuperelevation,
      [&](int i) { return KV7_ROAD_SUPERELEVATION{0, features[i], -1.5, 2, 3, 4}; },
      [](KV7_ROAD_SUPERELEVATION& superelevation) { superelevation.SuperElev = 7; }, job);
  live<KV7_ROAD_PATHSTATION>(
      RoadPathStation, [&](int i) { return KV7_ROAD_PATHSTATION{0, features[i], 1, 2, 3}; },
      [](KV7_ROAD_PATHSTATION& station) { station.EndStation = 7; }, job);
}

TEST_P(EveryClass, CoordinateSystems) {
  // The whole round runs twice, with handle 0 and with the job's own. short{0} gives both elements
  // one type, without which the list could not be deduced.
  for (const short handle : {short{0}, job}) {
    live<KV7_REFELLIPS>(
        Ellipsoid,
        [](int i) { return KV7_REFELLIPS{0, 100.0 + i, 1, {char('a' + i)}, 6378137, 298.25}; },
        [](KV7_REFELLIPS& ellipsoid) { ellipsoid.flattening = 300; }, handle);
    live<KV7_MAPPRJ>(
        MapProjection, [](int i) { return KV7_MAPPRJ{0, 100.0 + i, 1, 1, {char('a' + i)}}; },
        [](KV7_MAPPRJ& projection) { projection.status = 7; }, handle);
    live<KV7_TRANSFORM>(
        Transformation, [](int i) { return KV7_TRANSFORM{0, 100.0 + i, 6, 1, {char('a' + i)}}; },
        [](KV7_TRANSFORM& transformation) { transformation.status = 7; }, handle);
    live<KV7_GEOIDMODEL>(
        GeoidModel,
        [](int i) { return KV7_GEOIDMODEL{0, 100.0 + i, 1, 2, 3, {char('a' + i)}, "a.gem"}; },
        [](KV7_GEOIDMODEL& model) { model.kind = 7; }, handle);
    live<KV7_LOCG>(
        LocalGridModel,
        [](int i) { return KV7_LOCG{0, 100.0 + i, {char('a' + i)}, "a.csc", "b.csc", 1}; },
        [](KV7_LOCG& model) { model.modelKind = 7; }, handle);
    std::uint32_t transformations[amount];
    for (int i = 0; i < amount; ++i) {
      // Added under the same handle as the pairs and sets that will name them. They come after the
      // round for transformations, whose counts they would upset, and stay in place.
      transformations[i] = add(KV7_TRANSFORM{0, 1, 0, 0, {char('x' + i)}}, handle);
    }
    live<KV7_TRF_CONTROL>(
        ControlPointPair,
        [&](int i) {
          KV7_TRF_CONTROL pair;
          pair.ulTrfNum = transformations[i];
          setText(pair.source.PointID, "P");
          setText(pair.dest.PointID, "Q");
          return pair;
        },
        [](KV7_TRF_CONTROL& pair) { pair.ResidX = 0.01; }, handle);
    // With handle 0 three sets are added, with the job just one, so there `make` runs for i = 0
    // alone.
    live<KV7_TRFSET>(
        TransformationSet,
        [&](int i) {
          KV7_TRFSET set{0, {char('a' + i)}, 100.0 + i};
          set.datumTransformation = transformations[i];
          return set;
        },
        [](KV7_TRFSET& set) { set.kind = 7; }, handle, handle == 0 ? amount : 1);
  }
}

// Runs the five tests in both modes. The last argument names the runs, so a failure reads
// Codes/Shared and not Codes/1.
INSTANTIATE_TEST_SUITE_P(, EveryClass,
                         testing::Values(KV7_OPENMODE::Exclusive, KV7_OPENMODE::Shared),
                         [](const auto& info) {
                           return info.param == KV7_OPENMODE::Shared ? "Shared" : "Exclusive";
                         });

}  // namespace
}  // namespace surveyjob::test
