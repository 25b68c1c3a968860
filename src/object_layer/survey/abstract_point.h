// The point as such: its id, its status and its codes. Its positions are technical points that
// refer to it.
#pragma once

#include "object_layer/core/persistent.h"

namespace ODM {

class CodeInstanceSetC;
class QualityClassFilterC;

class AbstractPointC : public PersistentC<AbstractPointC> {
public:
  static constexpr std::uint32_t MAX_POINT_ID_SIZE = 16;

  AbstractPointC() = default;
  explicit AbstractPointC(wchar_t const* pointId);
  // From storage.
  AbstractPointC(ObjectIdC const& id, wchar_t const* pointId, std::uint32_t status);
  AbstractPointC(AbstractPointC const&) = default;
  AbstractPointC& operator=(AbstractPointC const&) = default;
  ~AbstractPointC() override;

  wchar_t const* getPointId() const { return pointId_.wcstr(); }
  void setPointId(wchar_t const* pointId) { setText(pointId_, pointId); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }

  CodeInstanceSetC const& getCodeInstanceSet() const;

  // No point is chosen as the main one: always null.
  d_RefC<TechnicalPointC> getCurrentMainPoint(QualityClassFilterC const*) const { return {}; }
  d_RefC<TechnicalPointC> getCurrentMainPoint(CoordinateReferenceSystemC::GeodeticDatumKindT,
                                              QualityClassFilterC const*) const {
    return {};
  }

  bool isEqual(AbstractPointC const& other) const;

private:
  WStringC<MAX_POINT_ID_SIZE> pointId_;
  std::uint32_t status_ = 0;
  OwnSetC<CodeInstanceSetC> codeInstances_;
};

}  // namespace ODM
