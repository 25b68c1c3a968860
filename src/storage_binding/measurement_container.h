// The satellite measurement of a stored point. It stands in the database of another program and is
// read when somebody asks for it.
#pragma once

#include <surveyjob/storage.h>

#include "object_layer/core/registry.h"
#include "object_layer/survey/gps_meas_data_container.h"

namespace ODM {

class KV7GPSMeasDataContainerC : public GPSMeasDataContainerC {
public:
  /// The link is that of a stored measurement, the data are those of a new one; there may be
  /// neither.
  KV7GPSMeasDataContainerC(DatabaseRegistryHandleC database, const KV7_COORD* link,
                           const SDI::GPSMeasDataImplC* data);

  GPSMeasDataContainerC* clone() const override { return new KV7GPSMeasDataContainerC(*this); }
  void setData(const SDI::GPSMeasDataImplC& data) override;
  /// ERR_No_Transaction outside an active transaction. A measurement that can't be read raises
  /// once; from then on there is none.
  bool getData(SDI::GPSMeasDataImplC* data) override;

  /// What has to be saved with the point: null when the other program has it already.
  const SDI::GPSMeasDataImplC* unsaved(bool isPositionModified) const;
  /// Puts the link into the record of the point.
  void putLink(KV7_COORD& record) const;
  /// The point was written so.
  void written(const KV7_COORD& record);

private:
  void load();

  DatabaseRegistryHandleC database_;
  KV7_MDB_RECNUM link_;
  bool isLoaded_;
};

}  // namespace ODM
