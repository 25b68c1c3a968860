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
  static constexpr std::uint32_t markedDeleted = 0x1;  // status: the point is there, but out of use

  AbstractPointC() = default;
  explicit AbstractPointC(const wchar_t* pointId);
  /// From storage.
  AbstractPointC(const ObjectIdC& id, const WStringC<MAX_POINT_ID_SIZE>& pointId,
                 std::uint32_t status);

  const wchar_t* getPointId() const { return pointId_.wcstr(); }
  void setPointId(const wchar_t* pointId) { setText(pointId_, pointId); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }

  const CodeInstanceSetC& getCodeInstanceSet() const;

  /// No point is chosen as the main one: always null.
  d_RefC<TechnicalPointC> getCurrentMainPoint(const QualityClassFilterC*) const { return {}; }
  d_RefC<TechnicalPointC> getCurrentMainPoint(CoordinateReferenceSystemC::GeodeticDatumKindT,
                                              const QualityClassFilterC*) const {
    return {};
  }

  bool isEqual(const AbstractPointC& other) const;

private:
  WStringC<MAX_POINT_ID_SIZE> pointId_;
  std::uint32_t status_ = 0;
  OwnSetC<CodeInstanceSetC> codeInstances_;
};

}  // namespace ODM
