// A transformation between two coordinate systems: its name, the parameters of its kind, and the
// control points from which it was computed.
#pragma once

#include <surveyjob/converter.h>

#include <vector>

#include "object_layer/catalogue/owned_parameters.h"

namespace ODM {

class ControlPointPairSetC;

// Kinds are counted in CVT::TransformationT, a variant of its own: equal numbers of a projection
// kind and a transformation kind have nothing to do with each other.
class TransformationParamC : public ParametersC {
public:
  using AnyValues = CVT::TransformationT;
  TransformationKindT getTransformationKind() const { return getKind(); }

protected:
  using ParametersC::ParametersC;
};

// Same pattern as ProjectionParamOfC, but with the handle role for transformations, which
// GetApiBase passes on together with the kind.
template <class Class, class Values>
using TransformationParamOfC =
    ParametersOfC<Class, TransformationParamC, Values, HandleRole::transformationParameter>;

// Created by OwnedParametersC in place of null, hence default constructible.
class UndefinedTrfParamC : public TransformationParamOfC<UndefinedTrfParamC, CVT::UndefinedTrfT> {};
class Helmert3dTrfParamC : public TransformationParamOfC<Helmert3dTrfParamC, CVT::Helmert3dTrfT> {
public:
  // Sets a start value other than the one from value-initialisation. It holds for new objects
  // only: clone copies whatever HeightKind the caller has set since.
  Helmert3dTrfParamC() { values.HeightKind = 1; }
};
class Helmert2dTrfParamC : public TransformationParamOfC<Helmert2dTrfParamC, CVT::Helmert2dTrfT> {};
class Affine2dTrfParamC : public TransformationParamOfC<Affine2dTrfParamC, CVT::Affine2dTrfT> {};
class Approx1dTrfParamC : public TransformationParamOfC<Approx1dTrfParamC, CVT::Approx1dTrfT> {
public:
  // Starts with 2, where Helmert3dTrfParamC starts with 1; mind this when changing from one kind
  // to the other, since nothing carries the value over.
  Approx1dTrfParamC() { values.HeightKind = 2; }
};
/// One transformation for the location, another one for the height. The record numbers in `values`
/// are the storage's; here the references count.
class Hybrid3dTrfParamC : public TransformationParamOfC<Hybrid3dTrfParamC, CVT::Hybrid3dTrfT> {
public:
  Hybrid3dTrfParamC() { values.HeightKind = 2; }

  const d_RefC<TransformationC>& getLocationTransformation() const { return location; }
  // Assigns without a check and without marking any transformation as modified. To change a
  // transformation's own parameters, set the references here and then pass the pointer to
  // setTransformationParameters, which does both.
  void setLocationTransformation(const d_RefC<TransformationC>& t) { location = t; }
  const d_RefC<TransformationC>& getHeightTransformation() const { return height; }
  void setHeightTransformation(const d_RefC<TransformationC>& t) { height = t; }

  // Copied along with values by clone, so a copy refers to the same transformations rather than to
  // copies of them.
  d_RefC<TransformationC> location;
  d_RefC<TransformationC> height;
};
class AffineCol3dTrfParamC
    : public TransformationParamOfC<AffineCol3dTrfParamC, CVT::AffineCol3dTrfT> {
public:
  AffineCol3dTrfParamC() { values.HeightKind = 2; }
};

class TransformationC
    : public WithParametersC<TransformationC, TransformationParamC, UndefinedTrfParamC> {
public:
  // Starts with UndefinedTrfParamC, so getTransformationKind works at once.
  TransformationC() = default;
  /// ERR_Foreign_Reference when the two parts of a hybrid transformation are in different
  /// databases.
  TransformationC(const wchar_t* name, double modificationTime, std::uint32_t status,
                  const TransformationParamC* parameters);
  /// From storage.
  TransformationC(const ObjectIdC& id, const wchar_t* name, double modificationTime,
                  std::uint32_t status, const TransformationParamC* parameters);

  TransformationKindT getTransformationKind() const { return getParameters()->getKind(); }
  /// The transformation's own.
  TransformationParamC* getTransformationParameters() const { return getParameters(); }
  /// ERR_Foreign_Reference for a hybrid transformation with a part in another database.
  void setTransformationParameters(const TransformationParamC* parameters);
  const ControlPointPairSetC& getControlPointPairSet() const;

  // Adds something for hybrid parameters only; with any other kind the list stays as it was.
  void listParts(PartsC& parts) override;

private:
  // Accepts null and the kinds without references; it only reads the parameters and leaves the
  // transformation unchanged.
  void checkParameters(const TransformationParamC* parameters) const;

  OwnSetC<ControlPointPairSetC> controlPointPairs_;
};

class TrfStatusFilterC : public StatusFilterC<TrfStatusFilterC, TransformationC, 501> {
public:
  using StatusFilterC::StatusFilterC;
};

// Tests the kind against a list. As constructed by default it lets nothing through, because the
// list is empty and exclusion is off.
class TrfKindFilterC : public KindOfFilterC<TrfKindFilterC, TransformationC, 502> {
public:
  TrfKindFilterC() = default;
  // The braces around kind matter: they make a list with that one kind, whereas kinds_(kind) with
  // kind 4 would make four zeros.
  TrfKindFilterC(TransformationKindT kind, bool exclusionMode)
      : kinds_{kind}, exclusionMode_(exclusionMode) {}

  using KindOfFilterC::meets_condition;
  bool meets_condition(const TransformationC* transformation) const override;

  // Doesn't look for duplicates: a kind given twice counts as two in getCount, but the filter
  // decides the same.
  void appendTransformationKind(TransformationKindT kind) { kinds_.push_back(kind); }
  // Keeps the exclusion mode. After this the filter passes every kind when exclusion is on, and
  // none when it is off.
  void clearTransformationKinds() { kinds_.clear(); }
  std::uint32_t getCount() const { return static_cast<std::uint32_t>(kinds_.size()); }
  TransformationKindT getTransformationKindAt(std::uint32_t index) const {
    return valueAt(kinds_, index);
  }
  /// All kinds but these.
  bool getExclusionMode() const { return exclusionMode_; }
  void setExclusionMode(bool flag) { exclusionMode_ = flag; }

private:
  std::vector<TransformationKindT> kinds_;
  bool exclusionMode_ = false;
};

}  // namespace ODM
