// Road alignments: stations along the features that stand for a centreline or another line of a
// road. All values are kept as they are given; ERR_Foreign_Reference for a feature of another
// database.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

/// Which stations of a centreline a piece of a polyline covers. In the order by polyline and
/// station the scope comes before the station. In that by polyline and segment only the low 16 bits
/// of the segment count.
class DbRoadStationingC : public ObjectHandleC<RoadStationingFamily>, public RoadStationingTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  // Declared here without a body, this is the first virtual function of the class that is not
  // inline, so under the C++ ABI of GCC on Linux the unit that defines it also emits the vtable
  // and type information. A body in the header would put copies of both into the units that need
  // them. Declaring the destructor also keeps the compiler from making move operations for this
  // class.
  ~DbRoadStationingC() override;
  static DbRoadStationingC* CreateRoadStationing(DbDatabaseC* database);
  static DbRoadStationingC* CreateRoadStationing(DbDatabaseC* database,
                                                 const DbRoadStationingC* prototype);

  // The reference comes back by value: pointing the result at another feature leaves the
  // centreline of this object as it is, and SetCenterline has to be called for that.
  DbFeatureRefC GetCenterline() const;
  void SetCenterline(const DbFeatureRefC& feature);
  DbFeatureRefC GetPolyline() const;
  void SetPolyline(const DbFeatureRefC& feature);
  std::uint32_t GetSegmentNum() const;
  // Numbers that differ by a multiple of 65536 fall together in the order by polyline and segment:
  // 65539 is 65536 + 3 and sorts as 3. Whoever looks up a segment along that order must still
  // compare the full GetSegmentNum.
  void SetSegmentNum(std::uint32_t number);
  std::uint16_t GetStationScopeId() const;
  // The scope outranks the station in sorting, so scope 1 with station 900 comes before scope 2
  // with station 100. An argument above 65535 is cut to 16 bits on the way in: 65536 arrives as 0.
  void SetStationScopeId(std::uint16_t id);
  std::int32_t GetStationFrom() const;
  // Stations are whole numbers here but double in DbRoadSuperElevationC and DbRoadPathStationC. A
  // double passed without rounding loses its fraction, so 12.75 arrives as 12.
  void SetStationFrom(std::int32_t station);
  std::int32_t GetStationTo() const;
  // Since values are kept as given, an end below the start, such as 500 to 100, stays that way,
  // and code that takes lengths or tests for containment has to allow for it.
  void SetStationTo(std::int32_t station);
};

// The second using-declaration is needed because the assignment operator that the compiler makes
// for this class hides those of the base.
class DbRoadStationingRefC : public ReferenceHandleC<RoadStationingFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbRoadStationingRefC() override;
};

// Unlike the reference class, this one does not bring in the assignments of its base, so another
// type can be assigned only by way of an implicit conversion to this class.
class DbRoadStationingIteratorC : public IteratorHandleC<RoadStationingFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbRoadStationingIteratorC() override;
};

class DbRoadStationingSortCriterionC : public SortCriterionHandleC<RoadStationingFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbRoadStationingSortCriterionC() override;
};

class DbRoadStationingExtentC : public ExtentHandleC<RoadStationingFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbRoadStationingExtentC() override;
};

/// Where the stations of a centreline jump.
class DbRoadStationEquationC : public ObjectHandleC<RoadStationEquationFamily>,
                               public RoadStationEquationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadStationEquationC() override;
  static DbRoadStationEquationC* CreateRoadStationEquation(DbDatabaseC* database);
  static DbRoadStationEquationC* CreateRoadStationEquation(DbDatabaseC* database,
                                                           const DbRoadStationEquationC* prototype);

  DbFeatureRefC GetCenterline() const;
  void SetCenterline(const DbFeatureRefC& feature);
  std::uint16_t GetStationScopeId() const;
  void SetStationScopeId(std::uint16_t id);
  std::int32_t GetStationBack() const;
  void SetStationBack(std::int32_t station);
  std::int32_t GetStationAhead() const;
  // Widen to 64 bits before subtracting the two stations: from -2000000000 back to 2000000000
  // ahead the jump is 4000000000, more than a 32-bit signed integer holds.
  void SetStationAhead(std::int32_t station);
};

class DbRoadStationEquationRefC : public ReferenceHandleC<RoadStationEquationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbRoadStationEquationRefC() override;
};

class DbRoadStationEquationIteratorC : public IteratorHandleC<RoadStationEquationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbRoadStationEquationIteratorC() override;
};

class DbRoadStationEquationSortCriterionC : public SortCriterionHandleC<RoadStationEquationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbRoadStationEquationSortCriterionC() override;
};

class DbRoadStationEquationExtentC : public ExtentHandleC<RoadStationEquationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbRoadStationEquationExtentC() override;
};

/// How far the road tilts and shifts at a station.
class DbRoadSuperElevationC : public ObjectHandleC<RoadSuperElevationFamily>,
                              public RoadSuperElevationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadSuperElevationC() override;
  static DbRoadSuperElevationC* CreateRoadSuperElevation(DbDatabaseC* database);
  static DbRoadSuperElevationC* CreateRoadSuperElevation(DbDatabaseC* database,
                                                         const DbRoadSuperElevationC* prototype);

  DbFeatureRefC GetFeature() const;
  void SetFeature(const DbFeatureRefC& feature);
  double GetStation() const;
  // As a double, a station that was computed may miss an equal-looking one: 0.1 + 0.2 does not
  // compare equal to 0.3. Compare with a tolerance, or reuse the value that GetStation returned.
  void SetStation(double station);
  double GetSuperElevation() const;
  void SetSuperElevation(double superElevation);
  double GetShiftRight() const;
  void SetShiftRight(double shift);
  double GetShiftHeight() const;
  void SetShiftHeight(double shift);
};

class DbRoadSuperElevationRefC : public ReferenceHandleC<RoadSuperElevationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbRoadSuperElevationRefC() override;
};

class DbRoadSuperElevationIteratorC : public IteratorHandleC<RoadSuperElevationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbRoadSuperElevationIteratorC() override;
};

class DbRoadSuperElevationSortCriterionC : public SortCriterionHandleC<RoadSuperElevationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbRoadSuperElevationSortCriterionC() override;
};

class DbRoadSuperElevationExtentC : public ExtentHandleC<RoadSuperElevationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbRoadSuperElevationExtentC() override;
};

/// The stations at which a path of a feature begins and ends. In the order by feature and path,
/// indexes from 2^31 on come first.
class DbRoadPathStationC : public ObjectHandleC<RoadPathStationFamily>,
                           public RoadPathStationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadPathStationC() override;
  static DbRoadPathStationC* CreateRoadPathStation(DbDatabaseC* database);
  static DbRoadPathStationC* CreateRoadPathStation(DbDatabaseC* database,
                                                   const DbRoadPathStationC* prototype);

  DbFeatureRefC GetFeature() const;
  void SetFeature(const DbFeatureRefC& feature);
  std::uint32_t GetPathIndex() const;
  // The order treats the index as a signed number: 2147483648 counts as -2147483648 and comes
  // first, 4294967295 counts as -1 and comes just before 0. An argument of -1 turns into
  // 4294967295.
  void SetPathIndex(std::uint32_t index);
  double GetStartStation() const;
  void SetStartStation(double station);
  double GetEndStation() const;
  void SetEndStation(double station);
};

class DbRoadPathStationRefC : public ReferenceHandleC<RoadPathStationFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbRoadPathStationRefC() override;
};

class DbRoadPathStationIteratorC : public IteratorHandleC<RoadPathStationFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbRoadPathStationIteratorC() override;
};

class DbRoadPathStationSortCriterionC : public SortCriterionHandleC<RoadPathStationFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbRoadPathStationSortCriterionC() override;
};

class DbRoadPathStationExtentC : public ExtentHandleC<RoadPathStationFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbRoadPathStationExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
