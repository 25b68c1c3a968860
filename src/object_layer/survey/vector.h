// A measured vector between two technical points.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

// Holds two references to points and the measured values between them. The values are independent:
// no setter derives one from another or checks that they agree, so a caller who changes one
// updates the related ones too.
class VectorC : public PersistentC<VectorC> {
public:
  using BearingC = VectorTypes::BearingC;
  using HorizDistModeT = VectorTypes::HorizDistModeT;
  using SlopeDefinitionKindT = VectorTypes::SlopeDefinitionKindT;
  // The longest id in characters; it sizes the stored text and is the limit that the constructors
  // check.
  static constexpr std::uint32_t MAX_VECTOR_ID_SIZE = 16;

  VectorC() = default;
  // Sets the id alone. Both points stay null, and the numbers, modes and kinds stay 0.
  explicit VectorC(const wchar_t* vectorId);
  /// From storage.
  VectorC(const ObjectIdC& id, const wchar_t* vectorId, const d_RefC<TechnicalPointC>& basePoint,
          const d_RefC<TechnicalPointC>& endPoint, HorizDistModeT horizDistMode,
          double horizDistance, const BearingC& bearing, SlopeDefinitionKindT slopeDefKind,
          float percentage, float h, float v, double heightDiff, double slopeAngle,
          double timeStamp);

  const wchar_t* getVectorId() const { return vectorId_.wcstr(); }
  void setVectorId(const wchar_t* id) { setText(vectorId_, id); }
  bool hasBasePoint() const { return !basePoint_.is_null(); }
  const d_RefC<TechnicalPointC>& getBasePoint() const { return basePoint_; }
  // References go through setReference, not through set as the plain values do. A null reference
  // means that there is no base point, and hasBasePoint then returns false.
  void setBasePoint(const d_RefC<TechnicalPointC>& point) { setReference(basePoint_, point); }
  bool hasEndPoint() const { return !endPoint_.is_null(); }
  const d_RefC<TechnicalPointC>& getEndPoint() const { return endPoint_; }
  void setEndPoint(const d_RefC<TechnicalPointC>& point) { setReference(endPoint_, point); }
  // The mode decides, not the distance: after setHorizDistance(12.5) on a new vector this is still
  // false, until setHorizDistMode gives a mode other than 0.
  bool hasHorizDistance() const { return horizDistMode_ != 0; }
  HorizDistModeT getHorizDistMode() const { return horizDistMode_; }
  void setHorizDistMode(HorizDistModeT mode) { set(horizDistMode_, mode); }
  double getHorizDistance() const { return horizDistance_; }
  void setHorizDistance(double distance) { set(horizDistance_, distance); }
  const BearingC& getBearing() const { return bearing_; }
  // Replaces the whole bearing, with its flag, kind, accuracy and angle; to change one of them,
  // copy the current bearing, edit it and set it again.
  void setBearing(const BearingC& bearing) { set(bearing_, bearing); }
  SlopeDefinitionKindT getSlopeDefKind() const { return slopeDefKind_; }
  void setSlopeDefKind(SlopeDefinitionKindT kind) { set(slopeDefKind_, kind); }
  float getPercentage() const { return percentage_; }
  void setPercentage(float percentage) { set(percentage_, percentage); }
  float getH() const { return h_; }
  void setH(float h) { set(h_, h); }
  float getV() const { return v_; }
  void setV(float v) { set(v_, v); }
  double getHeightDiff() const { return heightDiff_; }
  void setHeightDiff(double difference) { set(heightDiff_, difference); }
  double getSlopeAngle() const { return slopeAngle_; }
  void setSlopeAngle(double angle) { set(slopeAngle_, angle); }
  double getTimeStamp() const { return timeStamp_; }
  void setTimeStamp(double timeStamp) { set(timeStamp_, timeStamp); }

  bool isEqual(const VectorC& other, bool compareReferences) const;

  // Lists both points, whether or not they are set; a further reference member belongs in this
  // list too.
  void listParts(PartsC& parts) override;

private:
  WStringC<MAX_VECTOR_ID_SIZE> vectorId_;
  d_RefC<TechnicalPointC> basePoint_;
  d_RefC<TechnicalPointC> endPoint_;
  // 0 means no horizontal distance, whatever horizDistance_ holds.
  HorizDistModeT horizDistMode_ = 0;
  double horizDistance_ = 0;
  BearingC bearing_;
  SlopeDefinitionKindT slopeDefKind_ = 0;
  float percentage_ = 0;
  float h_ = 0;
  float v_ = 0;
  double heightDiff_ = 0;
  double slopeAngle_ = 0;
  double timeStamp_ = 0;
};

}  // namespace ODM
