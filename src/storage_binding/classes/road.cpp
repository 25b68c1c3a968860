// The stations, super-elevations and paths of roads as records.
#include "object_layer/catalogue/road.h"

#include "object_layer/catalogue/feature.h"
#include "storage_binding/conversions.h"
#include "storage_binding/stored_class.h"

namespace ODM {

namespace {

// A stationing ties a range of stations to a segment of a polyline and to a centerline. Both lines
// are features, stored by number only.
struct Stationings {
  using Object = RoadStationingC;
  using Structure = KV7_ROAD_STATIONING;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::RoadStationing;
  // Within a polyline the second order sorts by scope before station: scope 1 at station 900 comes
  // before scope 2 at station 100. The third one leads from a polyline to its segments instead.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::RoadStationingNumber),
      orderBy<&Structure::PLineNr, &Structure::Scope, &Structure::Station>(
          KV7_KEYTYPE::RoadStationingStation),
      orderBy<&Structure::PLineNr, &Structure::SegNr>(KV7_KEYTYPE::RoadStationingSegment)};
  static constexpr DumpT dump = {">>>>>> STORED ROAD_STATIONINGs >>>>>\n\n",
                                 " RStatNr | CLineNr | PLineNr | Station | SegNr   | Scope \n", 74};

  static void write(const Object& stationing, Structure& record) {
    record.CLineNr = numberOf(stationing.getCenterline());
    record.PLineNr = numberOf(stationing.getPolyline());
    record.SegNr = stationing.getSegmentNum();
    record.Scope = stationing.getStationScopeId();
    record.Station = stationing.getStationFrom();
    // The end of the range is in no key order and is not printed by describe; it is only carried
    // through write and read.
    record.stationTo = stationing.getStationTo();
  }

  // Centerline and polyline have the same reference type, so swapping them would still compile and
  // silently exchange their roles. Keep the order of the constructor.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<FeatureC>(id, record.CLineNr),
                                    referenceTo<FeatureC>(id, record.PLineNr), record.SegNr,
                                    record.Scope, record.Station, record.stationTo);
  }

  // The values follow the columns of the heading in dump, where Station comes before SegNr and
  // Scope. A changed column has to be changed in both places, and the format must fit the type of
  // the field.
  static std::string describe(const Structure& record) {
    return format("  %4u   |  %4u   |  %4u   |  %4i   |  %4u   |  %4u   \n", record.RStatNr,
                  record.CLineNr, record.PLineNr, record.Station, record.SegNr, record.Scope);
  }
};

// An equation pairs a back station with an ahead station on a centerline, within a scope. Unlike a
// stationing it refers to one line only.
struct StationEquations {
  using Object = RoadStationEquationC;
  using Structure = KV7_ROAD_STATION_EQUATION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::RoadStationEquation;
  // Only the centerline makes up the second key. It brings the equations of one line together but
  // does not sort them by scope or station, so code that walks along it must not count on such an
  // order.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::RoadStationEquationNumber),
      orderBy<&Structure::CLineNr>(KV7_KEYTYPE::RoadStationEquationLine)};
  static constexpr DumpT dump = {">>>>>> STORED ROAD_STATION_EQUATIONs >>>>>\n\n",
                                 " RStatNr | CLineNr | Scope   | StatBac | StatAhe |  \n", 74};

  static void write(const Object& equation, Structure& record) {
    record.CLineNr = numberOf(equation.getCenterline());
    record.Scope = equation.getStationScopeId();
    record.StatBac = equation.getStationBack();
    record.StatAhe = equation.getStationAhead();
  }

  // Back comes before ahead, as in write; exchanged, the equation would be turned round without an
  // error from the compiler.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<FeatureC>(id, record.CLineNr), record.Scope,
                                    record.StatBac, record.StatAhe);
  }

  static std::string describe(const Structure& record) {
    return format("  %4u   |  %4u   |  %4u   |  %4i   |  %4i   \n", record.RStatNr, record.CLineNr,
                  record.Scope, record.StatBac, record.StatAhe);
  }
};

// A super-elevation belongs to a feature at a station and carries two shifts beside the elevation
// itself.
struct SuperElevations {
  using Object = RoadSuperElevationC;
  using Structure = KV7_ROAD_SUPERELEVATION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::RoadSuperelevation;
  // Sorting by feature and then station makes the super-elevations of one feature readable in the
  // direction of rising stations.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::RoadSuperelevationNumber),
      orderBy<&Structure::Feature, &Structure::Station>(KV7_KEYTYPE::RoadSuperelevationStation)};
  static constexpr DumpT dump = {
      ">>>>>> STORED ROAD_SUPER_ELEVATIONs >>>>>\n\n",
      " RStatNr | Feature |   Station    |  SuperElev   |  Shift right | Shift left   |  \n", 74};

  static void write(const Object& elevation, Structure& record) {
    record.Feature = numberOf(elevation.getFeature());
    record.Station = elevation.getStation();
    record.SuperElev = elevation.getSuperElevation();
    record.shiftRight = elevation.getShiftRight();
    record.shiftHeight = elevation.getShiftHeight();
  }

  // Four plain numbers follow the reference. They are told apart by position alone, so their order
  // has to match the constructor: station, super-elevation, shift to the right, shift in height.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<FeatureC>(id, record.Feature), record.Station,
                                    record.SuperElev, record.shiftRight, record.shiftHeight);
  }

  static std::string describe(const Structure& record) {
    return format("  %4u   |  %4u   |  %4.4f   |  %4.4f   |  %4.4f   |  %4.4f   \n", record.RStatNr,
                  record.Feature, record.Station, record.SuperElev, record.shiftRight,
                  record.shiftHeight);
  }
};

// Gives the start and end station of one path of a feature; the path is identified by its index
// together with the feature, not by the index alone.
struct PathStations {
  using Object = RoadPathStationC;
  using Structure = KV7_ROAD_PATHSTATION;
  static constexpr KV7_RECTYPE type = KV7_RECTYPE::RoadPathStation;
  // With the second order the paths of feature 5 come as (5, 0), (5, 1), (5, 2), before those of
  // feature 6.
  static constexpr KeyOrderT orders[] = {
      byNumber(KV7_KEYTYPE::RoadPathStationNumber),
      orderBy<&Structure::Feature, &Structure::PathIndex>(KV7_KEYTYPE::RoadPathStationPath)};
  static constexpr DumpT dump = {">>>>>> STORED ROAD_PATH_STATIONs >>>>>\n\n",
                                 " RStatNr | Feature |  PathIndex   | StartStation | EndStation \n",
                                 62, 74};

  static void write(const Object& path, Structure& record) {
    record.Feature = numberOf(path.getFeature());
    record.PathIndex = path.getPathIndex();
    record.StartStation = path.getStartStation();
    record.EndStation = path.getEndStation();
  }

  // The start goes before the end, as the constructor expects; write fills the same four fields,
  // so a record read and written again keeps them.
  static std::unique_ptr<Object> read(const Structure& record, const d_ObjectC::ObjectIdC& id) {
    return std::make_unique<Object>(id, referenceTo<FeatureC>(id, record.Feature), record.PathIndex,
                                    record.StartStation, record.EndStation);
  }

  static std::string describe(const Structure& record) {
    return format("  %4u   |  %4u   |  %4u    |  %4.4f   |  %4.4f   | \n", record.RStatNr,
                  record.Feature, record.PathIndex, record.StartStation, record.EndStation);
  }
};

}  // namespace

// A const object at namespace scope has internal linkage unless extern says otherwise, so without
// it other translation units could not refer to these four. constinit makes the compiler refuse an
// initializer that would have to run at start-up, so they are ready before dynamic initialization
// begins.
extern constinit const StoredClassT storedRoadStationing = storedClass<Stationings>();
extern constinit const StoredClassT storedRoadStationEquation = storedClass<StationEquations>();
extern constinit const StoredClassT storedRoadSuperElevation = storedClass<SuperElevations>();
extern constinit const StoredClassT storedRoadPathStation = storedClass<PathStations>();

}  // namespace ODM
