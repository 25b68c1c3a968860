// A point known in both systems of a transformation, with what the transformation leaves over; the
// pairs of one transformation.
#pragma once

#include <surveyjob/handles.h>

#include <cstdint>

namespace ODM {

class CtrlPntPairParentFilterC;
class CtrlPntPairStatusFilterC;
class TransformationControlPointC;

}  // namespace ODM

#pragma GCC visibility push(default)

namespace ODM {

struct TransformationControlPointKind {
  using Base = API::BaseC;
  using Class = TransformationControlPointC;
};

/// A value: a point in one of the two systems. Changing it changes no pair until it is set there.
class DbTransformationControlPointC : public KindHandleC<TransformationControlPointKind> {
public:
  using CoordinateClassEnumT = SDI::PositionC::CoordinateClassEnumT;

  DbTransformationControlPointC();
  DbTransformationControlPointC(const wchar_t* pointId, CoordinateClassEnumT coordinateClass,
                                const SDI::CoordinateReferenceSystemC& system,
                                const SDI::CoordinatePointC& point,
                                const SDI::CoordinateQualityC& quality);
  using KindHandleC::KindHandleC;
  ~DbTransformationControlPointC() override;

  const wchar_t* GetPointId() const;
  void SetPointId(const wchar_t* id);  // 16 characters
  CoordinateClassEnumT GetCoordinateClass() const;
  void SetCoordinateClass(CoordinateClassEnumT coordinateClass);
  SDI::CoordinateReferenceSystemC GetCoordinateReferenceSystem() const;
  void SetCoordinateReferenceSystem(const SDI::CoordinateReferenceSystemC& system);
  SDI::CoordinatePointC GetCoordinatePoint() const;
  void SetCoordinatePoint(const SDI::CoordinatePointC& point);
  SDI::CoordinateQualityC GetCoordinateQuality() const;
  void SetCoordinateQuality(const SDI::CoordinateQualityC& quality);
};

class DbControlPointPairC : public ObjectHandleC<ControlPointPairFamily>,
                            public ControlPointPairTypes {
public:
  DbControlPointPairC() = default;
  DbControlPointPairC(const DbTransformationRefC& transformation, std::uint8_t status,
                      const DbTransformationControlPointC& source,
                      const DbTransformationControlPointC& destination,
                      const SDI::CoordinatePointC& destinationResidual);
  using ObjectHandleC::ObjectHandleC;
  ~DbControlPointPairC() override;
  static DbControlPointPairC* CreateControlPointPair(DbDatabaseC* database);
  static DbControlPointPairC* CreateControlPointPair(DbDatabaseC* database,
                                                     const DbControlPointPairC* prototype);

  DbTransformationRefC GetTransformation() const;
  /// ERR_Foreign_Reference for a transformation of another database.
  void SetTransformation(const DbTransformationRefC& transformation);
  std::uint8_t GetStatus() const;
  void ModifyStatus(std::uint8_t set, std::uint8_t clear);
  DbTransformationControlPointC GetSourcePoint() const;
  void SetSourcePoint(const DbTransformationControlPointC& point);
  DbTransformationControlPointC GetDestinationPoint() const;
  void SetDestinationPoint(const DbTransformationControlPointC& point);
  SDI::CoordinatePointC GetDestinationResidual() const;
  void SetDestinationResidual(const SDI::CoordinatePointC& residual);
};

class DbControlPointPairRefC : public ReferenceHandleC<ControlPointPairFamily> {
public:
  using ReferenceHandleC::ReferenceHandleC;
  using ReferenceHandleC::operator=;
  ~DbControlPointPairRefC() override;
};

class DbControlPointPairIteratorC : public IteratorHandleC<ControlPointPairFamily> {
public:
  using IteratorHandleC::IteratorHandleC;
  ~DbControlPointPairIteratorC() override;
};

class DbControlPointPairSortCriterionC : public SortCriterionHandleC<ControlPointPairFamily> {
public:
  using SortCriterionHandleC::SortCriterionHandleC;
  ~DbControlPointPairSortCriterionC() override;
};

class DbControlPointPairExtentC : public ExtentHandleC<ControlPointPairFamily> {
public:
  using ExtentHandleC::ExtentHandleC;
  ~DbControlPointPairExtentC() override;
};

class DbControlPointPairFilterC : public FilterHandleC<ControlPointPairFamily> {
public:
  using FilterHandleC::FilterHandleC;
  ~DbControlPointPairFilterC() override;
};

class DbControlPointPairFilterListC : public FilterListHandleC<ControlPointPairFamily> {
public:
  using FilterListHandleC::FilterListHandleC;
  ~DbControlPointPairFilterListC() override;
};

struct CtrlPntPairStatusFilterKind {
  using Base = DbControlPointPairFilterC;
  using Class = CtrlPntPairStatusFilterC;
};

/// Pairs that have any bit of the positive mask, unless that is 0, and none of the negative one.
class DbCtrlPntPairStatusFilterC : public KindHandleC<CtrlPntPairStatusFilterKind> {
public:
  explicit DbCtrlPntPairStatusFilterC(std::uint8_t positiveMask = 0, std::uint8_t negativeMask = 0);
  using KindHandleC::KindHandleC;
  ~DbCtrlPntPairStatusFilterC() override;

  std::uint8_t GetPositiveMask() const;
  void SetPositiveMask(std::uint8_t mask);
  std::uint8_t GetNegativeMask() const;
  void SetNegativeMask(std::uint8_t mask);
};

struct CtrlPntPairParentFilterKind {
  using Base = DbControlPointPairFilterC;
  using Class = CtrlPntPairParentFilterC;
};

/// The pairs of one transformation.
class DbCtrlPntPairParentFilterC : public KindHandleC<CtrlPntPairParentFilterKind> {
public:
  explicit DbCtrlPntPairParentFilterC(const DbTransformationRefC& parent);
  using KindHandleC::KindHandleC;
  ~DbCtrlPntPairParentFilterC() override;

  DbTransformationRefC GetParent() const;
  void SetParent(const DbTransformationRefC& parent);
};

class DbControlPointPairSetC : public ChildSetHandleC<ControlPointPairFamily> {
public:
  using ChildSetHandleC::ChildSetHandleC;
  ~DbControlPointPairSetC() override;
  using ChildSetHandleC::Count;
  using ChildSetHandleC::Select;
};

}  // namespace ODM

#pragma GCC visibility pop
