// A position of a point: measured, imported or computed.
#pragma once

#include <memory>

#include "object_layer/core/persistent.h"
#include "object_layer/survey/gps_meas_data_container.h"

namespace ODM {

class TechnicalPointC : public PersistentC<TechnicalPointC> {
public:
  static constexpr std::uint32_t logDeleted = 0x1;  // status: stored, but out of the field log

  TechnicalPointC() = default;
  /// From storage.
  TechnicalPointC(const ObjectIdC& id, const d_RefC<AbstractPointC>& abstractPoint,
                  const PositionC& position, double timeStamp,
                  const d_RefC<ApplicationC>& creatorApplication, std::uint32_t status,
                  std::uint32_t averagingStatus, std::unique_ptr<GenericResultC> genericResult,
                  std::unique_ptr<GPSMeasDataContainerC> gpsMeasData);
  TechnicalPointC(const TechnicalPointC& other);
  /// Marks the point: it may move to another abstract point. ERR_Foreign_Reference when that is in
  /// another database; a creator application there is dropped.
  TechnicalPointC& operator=(const TechnicalPointC& other);

  const d_RefC<AbstractPointC>& getAbstractPoint() const { return abstractPoint_; }
  void setAbstractPoint(const d_RefC<AbstractPointC>& abstractPoint);
  const d_RefC<ApplicationC>& getCreatorApplication() const { return creatorApplication_; }
  void setCreatorApplication(const d_RefC<ApplicationC>& application) {
    setReference(creatorApplication_, application);
  }
  const PositionC& getPosition() const { return position_; }
  void setPosition(const PositionC& position);
  PositionC::CoordinateClassEnumT getCoordinateClass() const { return position_.coordinateClass; }
  void setCoordinateClass(PositionC::CoordinateClassEnumT coordinateClass);
  double getTimeStamp() const { return timeStamp_; }
  void setTimeStamp(double timeStamp) { set(timeStamp_, timeStamp); }
  std::uint32_t getStatus() const { return status_; }
  void modifyStatus(std::uint32_t set, std::uint32_t clear) { modifyFlags(status_, set, clear); }
  std::uint32_t getAveragingStatus() const { return averagingStatus_; }
  void modifyAveragingStatus(std::uint32_t set, std::uint32_t clear) {
    modifyFlags(averagingStatus_, set, clear);
  }

  GenericResultC* getGenericResult(const char* resultType) {
    return genericResult_.get(resultType);
  }
  GenericResultC* peekGenericResult() const { return genericResult_.peek(); }
  void setGenericResult(GenericResultC* result) { genericResult_.set(result); }

  bool hasGPSMeasData() const { return gpsMeasData_ && gpsMeasData_->hasData(); }
  /// Whether there is a measurement; it is copied unless the pointer is null.
  bool getGPSMeasData(SDI::GPSMeasDataImplC* data) const {
    return gpsMeasData_ && gpsMeasData_->getData(data);
  }
  void setGPSMeasData(const SDI::GPSMeasDataImplC& data);

  bool isEqual(const TechnicalPointC& other, bool compareReferences) const;

  // ---- For the storage; nothing here marks the point.

  /// A stored point may carry the number of its abstract point. When it leaves that one, the
  /// storage gives the abstract point a new number.
  bool isAbstractPointMoved() const { return isAbstractPointMoved_; }
  /// The one that it has left, which has the same number; null when it has not moved.
  d_RefC<AbstractPointC> getPreviousAbstractPoint() const;
  /// Since the point was written.
  bool isPositionModified() const { return isPositionModified_; }
  GPSMeasDataContainerC* getGPSMeasDataContainer() const { return gpsMeasData_.get(); }
  void setGPSMeasDataContainer(std::unique_ptr<GPSMeasDataContainerC> container) {
    gpsMeasData_ = std::move(container);
  }
  void mark_clean() override;
  void listParts(PartsC& parts) override;

protected:
  void enterDatabase(d_DatabaseC& database) override;
  void completeImage(d_ObjectC& image) const override;

private:
  double timeStamp_ = 0;
  std::uint32_t status_ = 0;
  std::uint32_t averagingStatus_ = 0;
  d_RefC<AbstractPointC> abstractPoint_;
  d_RefC<ApplicationC> creatorApplication_;
  PositionC position_;
  bool isAbstractPointMoved_ = false;
  bool isPositionModified_ = false;
  std::unique_ptr<GPSMeasDataContainerC> gpsMeasData_;
  DatabaseRegistryHandleC gpsMeasDatabase_;  // where the measurement's reference station is
  OwnedResultC genericResult_{*this};
};

}  // namespace ODM
