// A day in the field, recorded with the functions of the storage library. Importers and tools work
// so; example.cpp beside it does much the same with objects.
//
//   ./dev example --storage [FOLDER]
//
// An instrument stands on a known point and measures a street: the mill, the edge of the road, the
// ground around. All of it is stored in a job, listed and corrected. Then the job is closed and
// opened again, and what was measured is found there. Without a folder the job is kept in a
// temporary one, which goes with the program.
//
// The day as a whole stands at the end, in spendDay.
#include <surveyjob/storage.h>
#include <surveyjob/values.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

// ---- What every caller needs

/// Each call answers KV7_OK, or why it has changed nothing. Here that ends the program.
void must(const std::string& task, short status) {
  if (status != KV7_OK) {
    throw std::runtime_error(task + ": status " + std::to_string(status));
  }
}

/// Whether a search or a read delivered a record: there may be none, or no more.
bool hasFound(const std::string& task, short status) {
  if (status == KV7_NOT_FOUND || status == KV7_NO_MORE_RECORDS) {
    return false;
  }
  must(task, status);
  return true;
}

/// Records hold their texts in fields of fixed size, as UTF-8.
template <std::size_t size>
void setText(char (&field)[size], const std::string& text) {
  if (text.size() >= size) {
    throw std::runtime_error("too long: " + text);
  }
  text.copy(field, text.size());
  field[text.size()] = 0;
}

// ---- In the office: a job, its coordinate system, its codes

KV7_PROJECT createJob() {
  KV7_PROJECT project;  // without a file name it gets the next free one
  setText(project.jobName, "Mill Lane");
  setText(project.creator, "A. Surveyor");
  must("create a job", KV7_Create(project));
  return project;
}

short openJob(KV7_PROJECT& project) {
  short job = 0;
  must("open the job", KV7_Open(project, job, KV7_OPENMODE::Exclusive));
  return job;
}

/// Every record has a number, which it receives when it is added, and records name each other by
/// these. Here a transformation set names its ellipsoid and its projection.
std::uint16_t addCoordinateSystem(short job) {
  KV7_REFELLIPS ellipsoid;
  setText(ellipsoid.name, "WGS 84");
  ellipsoid.semiMajorAxis = 6378137;
  ellipsoid.flattening = 1 / 298.257223563;
  must("add an ellipsoid", KV7_Add(job, ellipsoid));

  KV7_MAPPRJ projection;
  setText(projection.name, "UTM 32 north");
  projection.ePrjType = 2;  // UTM
  projection.params.utm = {.ZoneNumber = 32, .Hemisphere = 0};
  must("add a projection", KV7_Add(job, projection));

  KV7_TRFSET system;
  setText(system.name, "WGS 84 / UTM 32");
  system.ellipsoid = ellipsoid.key;
  system.mapProjection = projection.key;
  must("add a coordinate system", KV7_Add(job, system));
  return static_cast<std::uint16_t>(system.key);
}

struct Codes {
  std::uint32_t corner, road, ground;
};

Codes addCodeList(short job) {
  KV7_CODEGROUP group;
  setText(group.CGrpName, "Topography");
  must("add a code group", KV7_Add(job, group));
  const auto add = [&](const char* id, const char* description) {
    KV7_CODE_DESCRIPTOR code;
    code.CDeGrpNum = group.CGrpNum;
    code.CDeSCut = 0x7FFFFFFF;  // no shortcut
    setText(code.CDeID, id);
    setText(code.CDeDescr, description);
    must("add a code", KV7_Add(job, code));
    return code.CDeNum;
  };
  return {.corner = add("BLD", "corner of a building"),
          .road = add("EDGE", "edge of a road"),
          .ground = add("GND", "point on the ground")};
}

// ---- In the field: the instrument on its station

struct Place {
  double east, north, height;
};

// What the ordinates of a position mean: a grid in the job's own datum, and heights above the sea.
constexpr std::uint8_t grid = 3, ownDatum = 1, aboveSea = 2;

KV7_COORD coordinateAt(const Place& place, std::uint16_t system) {
  KV7_COORD coord;
  coord.CSysK = grid;
  coord.DatmK = ownDatum;
  coord.HghtK = aboveSea;
  coord.transformationSet = system;
  coord.Time = KV7_CurrentTimeMJD();
  coord.X = place.north;  // the first ordinate is the northing
  coord.Y = place.east;
  coord.Z = place.height;
  return coord;
}

struct SetUp {
  Place station;
  double instrumentHeight;
  std::uint16_t system;
  KV7_ZNT_MEASUREMENT common;  // what all its measurements share
};

SetUp setUpInstrument(short job, std::uint16_t system) {
  SetUp setUp = {{565'200, 5'932'400, 12.5}, 1.6, system, {}};

  KV7_PNTCOORD station;
  setText(station.info.PointID, "S1");
  station.coord = coordinateAt(setUp.station, system);
  station.coord.coordinateClass = 20;  // given: it counts before what is measured
  must("add the station", KV7_Add(job, station, nullptr, nullptr));

  KV7_INSTRUMENT_INFO instrument;
  setText(instrument.InstTy, "Total station");
  setText(instrument.serialNumber, "4711");
  must("add the instrument", KV7_Add(job, instrument));

  KV7_ZNT_CALIBRATION calibration;
  calibration.InfNum = instrument.InfNum;
  must("add its calibration", KV7_Add(job, calibration));

  KV7_ZNT_CORRECTION weather;
  weather.DryTemp = 18;
  weather.pressure = 1013;
  must("add the corrections", KV7_Add(job, weather));

  KV7_INSTRUMENT_SETUP place;
  place.InfNum = instrument.InfNum;
  place.TPnNum = station.coord.PntNum;
  place.instrumentHeight = static_cast<float>(setUp.instrumentHeight);
  must("add the set-up", KV7_Add(job, place));

  KV7_APPLICATION survey;  // the program on the instrument that the surveyor works with
  setText(survey.ApplID, "Survey");
  survey.Inf = instrument.InfNum;
  survey.Set = place.SetNum;
  survey.CTime = KV7_CurrentTimeMJD();
  must("add the application", KV7_Add(job, survey));

  setUp.common.ApplN = survey.AplNum;
  setUp.common.InsSN = place.SetNum;
  setUp.common.CorrN = weather.SetNum;
  setUp.common.CaliN = calibration.CalNum;
  setUp.common.reflectorHeight = 2;
  return setUp;
}

// ---- Measuring

/// There is no instrument here. This is what it would read.
KV7_ZNT_MEASUREMENT aim(const SetUp& setUp, const Place& target) {
  KV7_ZNT_MEASUREMENT reading = setUp.common;
  const double east = target.east - setUp.station.east;
  const double north = target.north - setUp.station.north;
  const double up =
      target.height + reading.reflectorHeight - setUp.station.height - setUp.instrumentHeight;
  reading.horizontalAngle = std::atan2(east, north);
  reading.verticalAngle = std::atan2(std::hypot(east, north), up);  // from the zenith
  reading.slopeDistance = std::hypot(east, north, up);
  reading.Time = KV7_CurrentTimeMJD();
  return reading;
}

Place placeOf(const SetUp& setUp, const KV7_ZNT_MEASUREMENT& reading) {
  const double level = reading.slopeDistance * std::sin(reading.verticalAngle);
  const double up = reading.slopeDistance * std::cos(reading.verticalAngle);
  return {setUp.station.east + level * std::sin(reading.horizontalAngle),
          setUp.station.north + level * std::cos(reading.horizontalAngle),
          setUp.station.height + setUp.instrumentHeight + up - reading.reflectorHeight};
}

/// Stores a point, the measurement that it comes from, and its code. Answers it as the corner of a
/// geometry, which knows the point by its number.
GMP::Point3DC measure(short job, const SetUp& setUp, const std::string& id, std::uint32_t code,
                      KV7_ZNT_MEASUREMENT reading) {
  KV7_PNTCOORD point;
  setText(point.info.PointID, id);
  point.coord = coordinateAt(placeOf(setUp, reading), setUp.system);
  point.coord.coordinateClass = '#';  // measured
  point.coord.ApNum = reading.ApplN;
  must("add point " + id, KV7_Add(job, point, nullptr, nullptr));

  reading.ReTPN = point.coord.PntNum;
  must("add its measurement", KV7_Add(job, reading));

  KV7_CODE_INSTANCE given;
  given.CInstOType = 1;  // to a point
  given.CInstONum = point.info.APntNum;
  given.CInstDescrNum = code;
  must("give it a code", KV7_Add(job, given));

  GMP::Point3DC corner(point.coord.Y, point.coord.X, point.coord.Z);
  corner.GetVertex().SetID(static_cast<std::int32_t>(point.info.APntNum));
  return corner;
}

struct Street {
  std::vector<GMP::Point3DC> mill, road;
};

Street measureStreet(short job, const SetUp& setUp, const Codes& codes) {
  const auto shoot = [&](char letter, int number, std::uint32_t code, double east, double north) {
    const auto& [x, y, height] = setUp.station;
    std::string id = std::to_string(1000 + number);
    id[0] = letter;
    const double slope = east / 50 + std::sin(north / 20) / 4;
    return measure(job, setUp, id, code, aim(setUp, {x + east, y + north, height + slope}));
  };
  Street street;
  constexpr double corners[6][2] = {{20, 15}, {32, 15}, {32, 24}, {27, 24}, {27, 29}, {20, 29}};
  for (int i = 0; i < 6; ++i) {
    street.mill.push_back(shoot('B', i + 1, codes.corner, corners[i][0], corners[i][1]));
  }
  for (int i = 0; i < 34; ++i) {
    street.road.push_back(shoot('E', i + 1, codes.road, i * 5 - 80, i * i / 200.0 + 6));
  }
  for (int i = 0; i < 160; ++i) {
    shoot('G', i + 1, codes.ground, i % 16 * 10 - 75, i / 16 * -8 - 4);
  }
  return street;
}

// ---- Drawing

/// Features are lines and areas. One that is locked to survey points follows them: where these are
/// now counts, not where its corners were drawn.
template <class Geometry>
void draw(short job, const std::string& id, const std::vector<GMP::Point3DC>& corners) {
  constexpr std::uint32_t lockedToPoints = 4;
  const GMP::RefCountPtrC<GMP::SpatialReferenceC> reference = new GMP::ProjectedCoordinateSystemC;
  reference->SetCoordinateReferenceSystem({grid, ownDatum, aboveSea});
  const GMP::RefCountPtrC<Geometry> geometry = new Geometry(reference.get());
  for (std::size_t i = 1; i < corners.size(); ++i) {
    GMP::LineC side;
    side.Create(corners[i - 1], corners[i]);
    geometry->AddSegment(side);
  }
  KV7_FEATURE feature;
  setText(feature.FeatId, id);
  feature.status = lockedToPoints;
  must("give " + id + " its geometry", feature.SetGeometry(geometry.get()));
  must("add " + id, KV7_Add(job, feature, 0));
}

void printFeature(short job, const std::string& id) {
  KV7_FEATURE feature;
  setText(feature.FeatId, id);
  KV7_ITERATORSTATE state;
  must("find " + id, KV7_Find(job, feature, state, KV7_KEYTYPE::FeatureId, KV7_COMPTYPE::Equal, 0));
  GMP::RefCountPtrC<GMP::GeometryBaseC> geometry;
  must("make the geometry of " + id, feature.GetGeometry(geometry));

  const auto& sides = dynamic_cast<const GMP::SegmentCollectionC&>(*geometry);
  double length = 0;
  GMP::RefCountPtrC<GMP::SegmentC> side;
  for (std::uint32_t i = 0; sides.GetSegment(i, side) >= 0; ++i) {
    const GMP::VertexC from = side->GetFromPoint()->GetVertex();
    const GMP::VertexC to = side->GetToPoint()->GetVertex();
    length += std::hypot(to.GetX() - from.GetX(), to.GetY() - from.GetY());
  }
  std::printf("  %s: %u sides, %.2f m\n", id.c_str(), sides.GetSegmentCount(), length);
}

// ---- In the evening: what is there?

void printPoint(const KV7_PNTCOORD& point) {
  std::printf("  %-4s %9.2f %10.2f %5.2f", point.info.PointID, point.coord.Y, point.coord.X,
              point.coord.Z);
}

/// A search delivers a record and begins an iteration, in which reads go on by the same key. (What
/// records have of variable length is freed with KV7_FreeBlobMemory. Those of this day have none.)
void printPointsWith(short job, const KV7_CODE_DESCRIPTOR& code) {
  KV7_CODE_INSTANCE given;
  given.CInstDescrNum = code.CDeNum;
  KV7_ITERATORSTATE state;
  short status =
      KV7_Find(job, given, state, KV7_KEYTYPE::CodeInstanceDescriptor, KV7_COMPTYPE::Equal, 0);
  std::string first, last;
  int count = 0;
  while (hasFound("read the codes of points", status) && given.CInstDescrNum == code.CDeNum) {
    KV7_PNTCOORD point;
    point.info.APntNum = given.CInstONum;
    KV7_ITERATORSTATE one;
    must("find a point by its number",
         KV7_Find(job, point, one, KV7_KEYTYPE::PointNumber, KV7_COMPTYPE::Equal, 0));
    last = point.info.PointID;
    first = ++count == 1 ? last : first;
    status = KV7_Read(job, given, state, KV7_SEQUENCE::Next, 0);
  }
  std::printf("  %-4s %-21s %3d points, %s to %s\n", code.CDeID, code.CDeDescr, count,
              first.c_str(), last.c_str());
}

void printJob(short job, const KV7_PROJECT& project) {
  std::uint32_t points = 0, measurements = 0;
  must("count the points", KV7_GetNumRec(job, KV7_RECTYPE::Point, points));
  must("count the measurements", KV7_GetNumRec(job, KV7_RECTYPE::ZntMeasurement, measurements));
  KV7_TRFSET system;  // without a name: the first one is not less
  KV7_ITERATORSTATE state;
  must("find the coordinate system",
       KV7_Find(job, system, state, KV7_KEYTYPE::TransformationSetName,
                KV7_COMPTYPE::GreaterOrEqual, 0));
  KV7_PNTCOORD station;
  must("find the station", KV7_GetMain(job, "S1", station));
  std::printf("%s: %u points in %s, %u measurements from\n", project.jobName, points, system.name,
              measurements);
  printPoint(station);
  std::printf("\n");

  KV7_CODE_DESCRIPTOR code;
  state = {};
  short status =
      KV7_Find(job, code, state, KV7_KEYTYPE::CodeDescriptorId, KV7_COMPTYPE::GreaterOrEqual, 0);
  while (hasFound("read the code list", status)) {
    printPointsWith(job, code);
    status = KV7_Read(job, code, state, KV7_SEQUENCE::Next, 0);
  }
}

/// The pole did not stand on the edge of the road.
void correctPoint(short job, const std::string& id, double toTheNorth) {
  KV7_PNTCOORD point;
  must("find " + id, KV7_GetMain(job, id.c_str(), point));
  point.coord.X += toTheNorth;
  must("correct " + id, KV7_Update(job, point.coord, nullptr, nullptr));
  std::printf("\n%s goes %.2f m to the north, and the line with it\n", id.c_str(), toTheNorth);
}

// ---- The next day

void findPoint(short job, const std::string& id) {
  KV7_PNTCOORD point;
  must("find " + id, KV7_GetMain(job, id.c_str(), point));
  KV7_ZNT_MEASUREMENT reading;
  reading.ReTPN = point.coord.PntNum;
  KV7_ITERATORSTATE state;
  must("find its measurement",
       KV7_Find(job, reading, state, KV7_KEYTYPE::ZntMeasurementPoint, KV7_COMPTYPE::Equal, 0));
  printPoint(point);
  std::printf(", measured over %.3f m\n", reading.slopeDistance);
}

/// With a rectangle in the job's point filter, a search delivers from the map what lies in it.
void findPointsIn(short job, const Place& from, const Place& to) {
  KV7_PNTFILTER filter;
  filter.rectangles[0] = {.isSet = 1,
                          .rectangle = {.DatmK = ownDatum,
                                        .CSysK = grid,
                                        .first = {.X = from.north, .Y = from.east},
                                        .second = {.X = to.north, .Y = to.east}}};
  must("set the filter", KV7_SetFilter(job, filter));
  KV7_PNTCOORD point;
  KV7_ITERATORSTATE state;
  must("search on the map",
       KV7_Find(job, point, state, KV7_KEYTYPE::Spatial, KV7_COMPTYPE::Equal, 0));
  std::printf("  from %.0f %.0f to %.0f %.0f:", from.east, from.north, to.east, to.north);
  while (hasFound("read", KV7_Read(job, point, state, KV7_SEQUENCE::Next, 0))) {
    std::printf(" %s", point.info.PointID);
  }
  std::printf("\n");
  must("end the search", KV7_FinalizeIteration(job, KV7_RECTYPE::Point, state));
  must("switch the filter off", KV7_SetPntFilterActive(job, 0));
}

// ---- The whole day

void spendDay(const std::string& folder) {
  must("use the folder " + folder, KV7_SetWorkDB(folder.c_str()));
  KV7_PROJECT project = createJob();
  short job = openJob(project);
  const std::uint16_t system = addCoordinateSystem(job);
  const Codes codes = addCodeList(job);

  const SetUp setUp = setUpInstrument(job, system);
  Street street = measureStreet(job, setUp, codes);
  street.mill.push_back(street.mill.front());  // an area ends where it begins
  draw<GMP::Area2DC>(job, "Mill", street.mill);
  draw<GMP::Polyline2DC>(job, "Mill Lane", street.road);

  printJob(job, project);
  std::printf("\nFeatures\n");
  printFeature(job, "Mill");
  printFeature(job, "Mill Lane");
  correctPoint(job, "E017", 0.5);
  printFeature(job, "Mill Lane");
  must("close the job", KV7_Close(job));

  job = openJob(project);
  std::printf("\nClosed, opened again, and found\n");
  findPoint(job, "E017");
  const auto& [east, north, height] = setUp.station;
  findPointsIn(job, {east, north, height}, {east + 30, north + 30, height});
  must("close the job", KV7_Close(job));
}

}  // namespace

int main(int count, char** arguments) {
  namespace files = std::filesystem;
  const bool isGiven = count > 1;
  std::string folder = isGiven ? files::absolute(arguments[1])
                               : files::temp_directory_path() / "surveyjob-example-XXXXXX";
  if (!isGiven && !::mkdtemp(folder.data())) {
    std::fprintf(stderr, "no temporary folder\n");
    return 1;
  }
  int result = 0;
  try {
    spendDay(folder);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    result = 1;
  }
  if (!isGiven) {
    files::remove_all(folder);
  }
  return result;
}
