/*
 * Keeps a technical point consistent while it is changed, copied or brought into a database. The
 * satellite measurement sits in a container whose kind depends on the database, and
 * gpsMeasDatabase_ remembers which database its station number belongs to. Two flags record what
 * has changed since the last mark_clean(): the position, and a move away from the abstract point
 * that has the same number as this point.
 */
#include "object_layer/survey/technical_point.h"

#include <cfloat>

#include "object_layer/core/database.h"
#include "object_layer/core/variant.h"
#include "object_layer/survey/abstract_point.h"

namespace ODM {

namespace {

// The satellite measurement, if there is one. Its record belongs to another program: when that
// can't deliver it, the point goes on without.
bool readGPSMeasData(GPSMeasDataContainerC* container, SDI::GPSMeasDataImplC* data) {
  // Only ERR_No_Data counts as having no measurement; other errors go on to the caller.
  try {
    return container && container->getData(data);
  } catch (const DbErrorC& error) {
    if (error.GetKind() != ERR_No_Data) {
      throw;
    }
    return false;
  }
}

// A measurement names its reference station by number: in another database that is a stranger.
void dropForeignStation(SDI::GPSMeasDataImplC& data, const DatabaseRegistryHandleC& from,
                        const DatabaseRegistryHandleC& to) {
  // Station 7 of one database may be a different one in the next, so the number becomes 0. While
  // either database is unknown, it is kept.
  if (!from.isNull() && !to.isNull() && !(from == to)) {
    data.referenceStationId = 0;
  }
}

}  // namespace

TechnicalPointC::TechnicalPointC(const ObjectIdC& id, const d_RefC<AbstractPointC>& abstractPoint,
                                 const PositionC& position, double timeStamp,
                                 const d_RefC<ApplicationC>& creatorApplication,
                                 std::uint32_t status, std::uint32_t averagingStatus,
                                 std::unique_ptr<GenericResultC> genericResult,
                                 std::unique_ptr<GPSMeasDataContainerC> gpsMeasData)
    : timeStamp_(timeStamp),
      status_(status),
      averagingStatus_(averagingStatus),
      abstractPoint_(abstractPoint),
      creatorApplication_(creatorApplication),
      position_(position),
      gpsMeasData_(std::move(gpsMeasData)),
      gpsMeasDatabase_(id.getDatabase()),
      genericResult_(*this, std::move(genericResult)) {
  becomeStored(id);
}

TechnicalPointC::TechnicalPointC(const TechnicalPointC& other)
    : PersistentC(other),
      timeStamp_(other.timeStamp_),
      status_(other.status_),
      averagingStatus_(other.averagingStatus_),
      abstractPoint_(other.abstractPoint_),
      creatorApplication_(other.creatorApplication_),
      position_(other.position_),
      isAbstractPointMoved_(other.isAbstractPointMoved_),
      gpsMeasData_(other.gpsMeasData_ ? other.gpsMeasData_->clone() : nullptr),
      gpsMeasDatabase_(other.gpsMeasDatabase_),
      genericResult_(*this, other.genericResult_) {}

TechnicalPointC& TechnicalPointC::operator=(const TechnicalPointC& other) {
  if (this == &other) {
    return *this;
  }
  SDI::GPSMeasDataImplC gpsMeasData;
  // Read before anything is changed, so an error raised here leaves this point as it was.
  const bool hasGPSMeasData = readGPSMeasData(other.gpsMeasData_.get(), &gpsMeasData);
  setAbstractPoint(other.abstractPoint_);
  timeStamp_ = other.timeStamp_;
  status_ = other.status_;
  averagingStatus_ = other.averagingStatus_;
  takeReference(creatorApplication_, other.creatorApplication_);
  position_ = other.position_;
  isPositionModified_ = true;
  // If only this point has a measurement, it is overwritten with the empty one from above. The
  // local flag hides the method, hence this->.
  if (hasGPSMeasData || this->hasGPSMeasData()) {
    // Has to come before setGPSMeasData(), which records this point's own database as the origin.
    dropForeignStation(gpsMeasData, other.gpsMeasDatabase_, getObjectId().getDatabase());
    setGPSMeasData(gpsMeasData);
  }
  genericResult_ = other.genericResult_;
  return *this;
}

void TechnicalPointC::setAbstractPoint(const d_RefC<AbstractPointC>& abstractPoint) {
  // Checked before the point is marked or changed.
  checkDatabase(abstractPoint);
  mark_modified();
  const d_RefC<AbstractPointC> former = std::exchange(abstractPoint_, abstractPoint);
  const bool carriedItsNumber =
      getObjectId().isStored() && former.getObjectId().getUniqueId() == getObjectId().getUniqueId();
  // Say point 57 is stored under abstract point 57. A move to 80 sets the flag, a further one to
  // 90 leaves it set, since 80 isn't its number, and a return to 57 clears it.
  if (carriedItsNumber && !(abstractPoint_ == former)) {
    isAbstractPointMoved_ = true;
  } else if (isAbstractPointMoved_ && abstractPoint_ == getPreviousAbstractPoint()) {  // it is back
    isAbstractPointMoved_ = false;
  }
}

d_RefC<AbstractPointC> TechnicalPointC::getPreviousAbstractPoint() const {
  const ObjectIdC& id = getObjectId();
  // The former abstract point needs no member of its own: while the flag is set, it has the number
  // of this point.
  return isAbstractPointMoved_ ? d_RefC<AbstractPointC>(id.getDatabase(), id.getUniqueId())
                               : d_RefC<AbstractPointC>();
}

void TechnicalPointC::setPosition(const PositionC& position) {
  set(position_, position);
  isPositionModified_ = true;
}

void TechnicalPointC::setCoordinateClass(PositionC::CoordinateClassEnumT coordinateClass) {
  set(position_.coordinateClass, coordinateClass);
  isPositionModified_ = true;
}

void TechnicalPointC::setGPSMeasData(const SDI::GPSMeasDataImplC& data) {
  mark_modified();
  const DatabaseRegistryHandleC& database = getObjectId().getDatabase();
  gpsMeasDatabase_ = database;
  // An existing container is kept and takes the new data. Otherwise an open database creates one
  // of its kind, and a point without a database gets the plain one in memory.
  if (gpsMeasData_) {
    gpsMeasData_->setData(data);
  } else if (database.isOpen()) {
    gpsMeasData_.reset(database.getDatabase()->createGPSMeasDataContainer(&data));
  } else {
    gpsMeasData_ = std::make_unique<GPSMeasDataContainerC>(&data);
  }
}

// Leaves out the measurement and the generic result; the references count only on request.
bool TechnicalPointC::isEqual(const TechnicalPointC& other, bool compareReferences) const {
  return status_ == other.status_ && averagingStatus_ == other.averagingStatus_ &&
         (!compareReferences || (abstractPoint_ == other.abstractPoint_ &&
                                 creatorApplication_ == other.creatorApplication_)) &&
         compareApprox(timeStamp_, other.timeStamp_, DBL_EPSILON) == 0 &&
         position_.isEqual(other.position_);
}

void TechnicalPointC::mark_clean() {
  // From here on getPreviousAbstractPoint() returns an empty reference, so whoever needs the
  // former point has to ask before.
  isAbstractPointMoved_ = false;
  isPositionModified_ = false;
  d_ObjectC::mark_clean();
}

void TechnicalPointC::listParts(PartsC& parts) {
  parts.add(abstractPoint_, creatorApplication_, genericResult_);
}

void TechnicalPointC::enterDatabase(d_DatabaseC& database) {
  if (gpsMeasData_) {
    SDI::GPSMeasDataImplC data;
    // The old container has to be read before it is replaced, and the station checked before
    // gpsMeasDatabase_ changes below. A measurement that can't be delivered leaves the new
    // container empty.
    const bool hasData = readGPSMeasData(gpsMeasData_.get(), &data);
    dropForeignStation(data, gpsMeasDatabase_, database.getRegistryHandle());
    gpsMeasData_.reset(database.createGPSMeasDataContainer(hasData ? &data : nullptr));
  }
  gpsMeasDatabase_ = database.getRegistryHandle();
  d_ObjectC::enterDatabase(database);
}

// The stored measurement may be overwritten from now on, so the image reads it. A storage that
// takes a commit back by its images writes it once more.
void TechnicalPointC::completeImage(d_ObjectC& image) const {
  GPSMeasDataContainerC* const gpsMeasData =
      static_cast<TechnicalPointC&>(image).gpsMeasData_.get();
  // Passing null makes the container look for its measurement without copying it out; if there is
  // none, nothing is marked.
  if (readGPSMeasData(gpsMeasData, nullptr)) {
    gpsMeasData->setModified();
  }
}

}  // namespace ODM
