// A surveyor's day, kept with objects.
//
//   ./dev example [FOLDER]
//
// In the morning the job gets its coordinate system and its codes. In the field an instrument
// stands on a known point and measures a road; a line follows the measured points. In the evening
// the job is listed and searched, and goes into the office's job. Without a folder both jobs are
// kept in a temporary one, which goes with the program. storage.cpp beside it shows the functions
// below the objects.
#include <surveyjob/surveyjob.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <numbers>
#include <string>
#include <vector>

using namespace ODM;

namespace {

/// A new job in a folder, open. Each database has a connection of its own.
struct Job {
  Job(const std::string& folder, const char* name) {
    connection.SelectStorageType(nullptr);
    connection.Connect(folder.c_str());
    connection.CreateDatabase(name);
    database.UseConnection(&connection);
    database.Open(name, AS_Exclusive);
  }

  DbConnectionC connection;
  DbDatabaseC database;
};

/// Everything that the work changes reaches the disk with the commit. When it throws, nothing does.
template <class Work>
void commit(Work work) {
  DbTransactionC transaction;
  transaction.Begin();
  work();
  transaction.Commit();
}

/// Metres in the job's own grid: the first ordinate is the northing.
SDI::PositionC positionAt(double north, double east, double height, std::uint32_t coordinateClass) {
  SDI::PositionC position;
  position.GetImpl()->system = {3, 1, 2};  // a grid in the job's datum, heights above the sea
  position.GetImpl()->point = {north, east, height};
  position.GetImpl()->coordinateClass = coordinateClass;
  return position;
}
constexpr std::uint32_t given = 20, measured = 35;  // the higher, the less it counts

DbTechnicalPointC* addPoint(DbDatabaseC& database, const DbAbstractPointRefC& point,
                            const SDI::PositionC& position) {
  DbTechnicalPointC* const added = DbTechnicalPointC::CreateTechnicalPoint(&database);
  added->SetAbstractPoint(point);  // what has the id; it may have several positions
  added->SetPosition(position);
  added->SetTimeStamp(KV7_CurrentTimeMJD());
  return added;
}

DbAbstractPointC* addId(DbDatabaseC& database, const std::wstring& id) {
  DbAbstractPointC* const added = DbAbstractPointC::CreateAbstractPoint(&database);
  added->SetPointId(id.c_str());
  return added;
}

/// The job's coordinate system as the converter takes it, which knows no database. Each projection
/// has a class of parameters here and there.
CVT::TransformationSetC systemOf(const DbTransformationSetRefC& set) {
  CVT::EllipsoidC ellipsoid;
  ellipsoid.SetSemiMajorAxis(set->GetReferenceEllipsoid()->GetSemiMajorAxis());
  ellipsoid.SetFlattening(set->GetReferenceEllipsoid()->GetFlattening());
  const auto& stored =
      dynamic_cast<const DbUtmPrjParamC&>(*set->GetProjection()->GetProjectionParameters());
  CVT::UtmPrjParamC utm;
  utm.SetZoneNumber(stored.GetZoneNumber());
  utm.SetHemisphere(stored.GetHemisphere());
  CVT::ProjectionC projection;
  projection.SetProjectionParameters(utm);
  CVT::TransformationSetC system;
  system.SetReferenceEllipsoid(ellipsoid);
  system.SetProjection(projection);
  return system;
}

void print(const DbTechnicalPointRefC& point) {
  const CoordinatePointC place = point->GetPosition().GetImpl()->point;
  std::printf("  %-5ls %11.3f %11.3f %7.3f\n", point->GetAbstractPoint()->GetPointId(), place.x,
              place.y, place.z);
}

void spendDay(const std::string& folder) {
  Job job(folder, "MILL_LANE");
  DbDatabaseC& database = job.database;

  // ---- In the morning: what the day is measured in, and what is going to be measured
  DbTransformationSetRefC system;
  DbCodeDescriptorRefC edge;
  commit([&] {
    database.GetJobObject()->SetCreator(L"A. Surveyor");
    DbUtmPrjParamC utm;
    utm.SetZoneNumber(32);
    DbProjectionC* const projection = DbProjectionC::CreateProjection(&database);
    projection->SetName(L"UTM 32 north");
    projection->SetProjectionParameters(&utm);
    const DbEllipsoidC wgs84(L"WGS 84", 6378137, 1 / 298.257223563, 0, 0);
    DbTransformationSetC* const set = DbTransformationSetC::CreateTransformationSet(&database);
    set->SetName(L"WGS 84 / UTM 32");
    set->SetReferenceEllipsoid(DbEllipsoidC::CreateEllipsoid(&database, &wgs84));
    set->SetProjection(projection);
    system = set;

    DbCodeGroupC* const group = DbCodeGroupC::CreateCodeGroup(&database);
    group->SetName(L"Topography");
    DbCodeDescriptorC* const code = DbCodeDescriptorC::CreateCodeDescriptor(&database);
    code->SetCodeGroup(group);
    code->SetCodeId(L"EDGE");
    code->SetDescription(L"edge of a road");
    edge = code;
  });

  // ---- In the field: the instrument on its station, with what corrects its readings
  const double north = 5'932'400, east = 565'200, height = 12.5, instrumentHeight = 1.6;
  DbApplicationRefC survey;
  DbZNTCalibrationRefC calibration;
  DbZNTCorrectionRefC weather;
  commit([&] {
    DbInstrumentInfoC* const instrument = DbInstrumentInfoC::CreateInstrumentInfo(&database);
    DbZNTInstrumentSetupC* const setup = DbZNTInstrumentSetupC::CreateZNTInstrumentSetup(&database);
    setup->SetInstrumentInfo(instrument);
    setup->SetStationTechPoint(
        addPoint(database, addId(database, L"S1"), positionAt(north, east, height, given)));
    calibration = DbZNTCalibrationC::CreateZNTCalibration(&database);
    calibration->SetInstrumentInfo(instrument);
    weather = DbZNTCorrectionC::CreateZNTCorrection(&database);
    const DbApplicationC program(L"Survey", 0, 20'000);  // what the surveyor works with
    survey = DbApplicationC::CreateApplication(&database, &program);
    survey->SetInstrumentInfo(instrument);
    survey->SetInstrumentSetup(setup);
    survey->SetCreationTime(KV7_CurrentTimeMJD());
  });

  // ---- Measuring: each point is safe before the next one is aimed at
  std::vector<DbTechnicalPointRefC> road;
  for (int i = 0; i < 12; ++i) {
    // What the instrument reads: two angles and a distance, to a reflector 2 m above the ground.
    const double direction = 0.4 + i * 0.1, zenith = 1.56, distance = 40 + i * 2.5;
    const float reflector = 2;
    const double level = distance * std::sin(zenith);
    const double up = instrumentHeight + distance * std::cos(zenith) - reflector;
    commit([&] {
      DbAbstractPointC* const id = addId(database, L"E" + std::to_wstring(101 + i));
      DbTechnicalPointC* const point =
          addPoint(database, id,
                   positionAt(north + level * std::cos(direction),
                              east + level * std::sin(direction), height + up, measured));
      point->SetCreatorApplication(survey);
      DbZNTMeasurementC* const reading = DbZNTMeasurementC::CreateZNTMeasurement(&database);
      reading->SetApplication(survey);
      reading->SetZNTInstrumentSetup(survey->GetInstrumentSetup());
      reading->SetZNTCalibration(calibration);
      reading->SetZNTCorrection(weather);
      reading->SetResultTechPoint(point);
      reading->SetZNTMeasData(SDI::ZNTMeasDataC(
          new ZNTMeasDataC(L"Prism", KV7_CurrentTimeMJD(), direction, zenith, distance, level, up,
                           reflector, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0)));
      edge->CreateCodeInstance(false)->SetOwner(id);
      road.push_back(point);
    });
  }

  // ---- A line that is locked to its points: when one of them moves, the line goes with it
  DbFeatureRefC lane;
  commit([&] {
    const GMP::RefCountPtrC<GMP::SpatialReferenceC> grid = new GMP::ProjectedCoordinateSystemC;
    grid->SetCoordinateReferenceSystem({3, 1, 2});
    const GMP::RefCountPtrC<GMP::Polyline2DC> line = new GMP::Polyline2DC(grid.get());
    GMP::Point3DC from;
    for (const DbTechnicalPointRefC& point : road) {
      const CoordinatePointC place = point->GetPosition().GetImpl()->point;
      GMP::Point3DC to(place.y, place.x, place.z);
      to.GetVertex().SetID(static_cast<std::int32_t>(point->GetAbstractPoint()->GetUniqueId()));
      if (&point != &road.front()) {
        GMP::LineC side;
        side.Create(from, to);
        line->AddSegment(side);
      }
      from = to;
    }
    lane = DbFeatureC::CreateFeature(&database);
    lane->SetFeatureId(L"Mill Lane");
    lane->SetGeometry(line.get());
    lane->ModifyStatus(4, 0);
  });

  // ---- A second look at the first point: its average is kept from now on
  DbTechnicalPointRefC again;
  const DbTechPointIdFilterC first(L"E101", false);
  commit([&] {
    const DbTechnicalPointRefC point = DbTechnicalPointExtentC(&database).SelectElement(&first);
    const CoordinatePointC place = point->GetPosition().GetImpl()->point;
    again = addPoint(database, point->GetAbstractPoint(),
                     positionAt(place.x + 0.012, place.y - 0.008, place.z + 0.004, measured));
  });
  CVT::ConverterC converter;
  DbTechnicalPointC prototype;
  DbSimpleAveragePointListC list;
  DbAverageManagerC averaging;
  averaging.SetDatabase(&database);
  averaging.SetConverter(&converter);
  averaging.SetAveragePointPrototype(&prototype);
  averaging.SetAveragePointList(&list);
  const DbTechnicalPointRefC mean = averaging.MaintainAveragePoint(again);

  // ---- In the evening: what is there?
  commit([&] {
    const DbTechnicalPointExtentC points(&database);
    std::printf("%s: %u positions\n", database.GetDBName(), points.Cardinality());
    const DbTechnicalPointSortCriterionC byId(SO_Ascending, DbTechnicalPointC::SC_POINT_ID);
    DbTechnicalPointIteratorC each;
    points.SetupIterator(&byId, each);
    for (DbTechnicalPointRefC point; each.Next(point);) {
      print(point);
    }

    std::printf("\nThe average of E101\n");
    print(mean);

    std::printf("\nWithin 20 m around 5932430 565230\n");
    SDI::RectangleC area;
    *area.GetImpl() = {{3, 1, 2}, {5'932'410, 565'210, 0}, {5'932'450, 565'250, 0}};
    const DbTechPointRectangleFilterC inArea(area);
    points.Select(&inArea, &byId, each);
    for (DbTechnicalPointRefC point; each.Next(point);) {
      print(point);
    }
    std::printf("\n%ls has %zu corners", lane->GetFeatureId(), road.size());

    converter.SetTransformationSet(systemOf(system));
    SDI::PositionC place;
    const SDI::CoordinateReferenceSystemC geographic(new CoordinateReferenceSystemC(2, 1, 2));
    converter.Convert2(road.front()->GetPosition(), geographic, place);
    const double degrees = 180 / std::numbers::pi;
    std::printf(" and begins at %.7f N %.7f E\n", place.GetImpl()->point.x * degrees,
                place.GetImpl()->point.y * degrees);
  });

  // ---- And into the office's job, with everything that belongs to it
  Job office(folder, "OFFICE");
  DbJobImportMementoC memento;  // which object has become which: nothing comes twice
  DbJobC::PrepareImport(memento);
  const std::uint32_t copied =
      DbJobC::ImportTransformationSet(system, &office.database, memento) +
      DbJobC::ImportApplications(&database, &office.database, memento, nullptr, false) +
      DbJobC::ImportTechnicalPoints(&database, &office.database, memento, nullptr, false);
  DbJobC::FinishImport(memento);
  std::printf("%s has got %u objects\n", office.database.GetDBName(), copied);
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
