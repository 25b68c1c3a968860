// Road alignments: stations along the features that stand for a centreline or another line of a
// road.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

class DbRoadStationingC : public ObjectHandleC<RoadStationingFamily>, public RoadStationingTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadStationingC() override;
  static DbRoadStationingC* CreateRoadStationing(DbDatabaseC* database);
  static DbRoadStationingC* CreateRoadStationing(DbDatabaseC* database,
                                                 const DbRoadStationingC* prototype);
};

class DbRoadStationingRefC : public ReferenceHandleC<RoadStationingFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbRoadStationingRefC() override;
};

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

class DbRoadStationEquationC : public ObjectHandleC<RoadStationEquationFamily>,
                               public RoadStationEquationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadStationEquationC() override;
  static DbRoadStationEquationC* CreateRoadStationEquation(DbDatabaseC* database);
  static DbRoadStationEquationC* CreateRoadStationEquation(DbDatabaseC* database,
                                                           const DbRoadStationEquationC* prototype);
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

class DbRoadSuperElevationC : public ObjectHandleC<RoadSuperElevationFamily>,
                              public RoadSuperElevationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadSuperElevationC() override;
  static DbRoadSuperElevationC* CreateRoadSuperElevation(DbDatabaseC* database);
  static DbRoadSuperElevationC* CreateRoadSuperElevation(DbDatabaseC* database,
                                                         const DbRoadSuperElevationC* prototype);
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

class DbRoadPathStationC : public ObjectHandleC<RoadPathStationFamily>,
                           public RoadPathStationTypes {
public:
  using ObjectHandleC::ObjectHandleC;
  ~DbRoadPathStationC() override;
  static DbRoadPathStationC* CreateRoadPathStation(DbDatabaseC* database);
  static DbRoadPathStationC* CreateRoadPathStation(DbDatabaseC* database,
                                                   const DbRoadPathStationC* prototype);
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
