// A measured vector between two technical points.
#pragma once

#include <surveyjob/handles.h>

#pragma GCC visibility push(default)

namespace ODM {

// Declares the typed handles of one object family: object, reference, iterator, sort criterion and
// extent. Each takes its general behaviour from a handle template, and the shared VectorFamily
// argument ties the five together. DbVectorC alone adds data access, and it reaches its base and
// end points through DbTechnicalPointRefC references.
class DbVectorC : public ObjectHandleC<VectorFamily>, public VectorTypes {
public:
  explicit DbVectorC(const wchar_t* vectorId);
  using ObjectHandleC::ObjectHandleC;
  ~DbVectorC() override;
  static DbVectorC* CreateVector(DbDatabaseC* database);
  static DbVectorC* CreateVector(DbDatabaseC* database, const DbVectorC* prototype);

  // Returns a raw pointer, so == compares addresses; compare the text with wcscmp.
  const wchar_t* GetVectorId() const;
  void SetVectorId(const wchar_t* id);  // 16 characters
  /// ERR_Foreign_Reference for a point of another database.
  bool HasBasePoint() const;
  DbTechnicalPointRefC GetBasePoint() const;
  void SetBasePoint(const DbTechnicalPointRefC& point);
  bool HasEndPoint() const;
  DbTechnicalPointRefC GetEndPoint() const;
  void SetEndPoint(const DbTechnicalPointRefC& point);
  bool HasHorizDistance() const;  // whether there is a mode
  HorizDistModeT GetHorizDistMode() const;
  void SetHorizDistMode(HorizDistModeT mode);
  // HasHorizDistance goes by the mode, so 0.0 here is no sign that the distance is absent.
  double GetHorizDistance() const;
  void SetHorizDistance(double distance);
  BearingC GetBearing() const;
  void SetBearing(const BearingC& bearing);
  SlopeDefinitionKindT GetSlopeDefKind() const;
  void SetSlopeDefKind(SlopeDefinitionKindT kind);
  // Single precision, unlike the distances: 0.1 reads back as about 0.100000001 once widened to
  // double.
  float GetPercentage() const;
  void SetPercentage(float percentage);
  float GetH() const;
  void SetH(float h);
  float GetV() const;
  void SetV(float v);
  double GetHeightDiff() const;
  void SetHeightDiff(double difference);
  double GetSlopeAngle() const;
  void SetSlopeAngle(double angle);
  // Counts days with the time of day as a fraction, so six hours add 0.25.
  double GetTimeStamp() const;
  void SetTimeStamp(double time);  // modified Julian date

  bool IsEqual(const DbVectorC& other, bool compareReferences) const;
};

// The implicit assignment operator would hide those of the base, so operator= is brought in by
// name.
class DbVectorRefC : public ReferenceHandleC<VectorFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbVectorRefC() override;
};

class DbVectorIteratorC : public IteratorHandleC<VectorFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbVectorIteratorC() override;
};

class DbVectorSortCriterionC : public SortCriterionHandleC<VectorFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbVectorSortCriterionC() override;
};

class DbVectorExtentC : public ExtentHandleC<VectorFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbVectorExtentC() override;
};

}  // namespace ODM

#pragma GCC visibility pop
