/*
 * Holds the data of one application, guards its type number and compares applications with each
 * other. Result and measurement sets are asked for by passing the application itself, and the has
 * methods only test them for emptiness. selectAllRelatedItems hands the application to a walk and
 * starts it, which needs a stored application.
 */
#include "object_layer/survey/application.h"

#include <cfloat>

#include "object_layer/catalogue/feature_result.h"
#include "object_layer/core/raise.h"
#include "object_layer/core/variant.h"
#include "object_layer/survey/all_iterator.h"
#include "object_layer/survey/point_result.h"
#include "object_layer/survey/znt_measurement.h"

namespace ODM {

namespace {

// Types from here up to lastType may be set later through setApplType; lower ones come in through
// a constructor only.
constexpr std::uint32_t firstFreeType = 15000;
constexpr std::uint32_t lastType = 65535;

std::uint32_t checkedType(std::uint32_t type) {
  if (type > lastType) {
    raise(ERR_Wrong_Application_Type);
  }
  return type;
}

// Whether the one has no results, or the other has equal ones.
bool covers(const OwnedResultC& other, const OwnedResultC& own) {
  return !own.peek() || (other.peek() && *own.peek() == *other.peek());
}

}  // namespace

ApplicationC::ApplicationC(ApplDomainKindT domainKind, std::uint32_t type)
    : domainKind_(domainKind), type_(checkedType(type)) {}

ApplicationC::ApplicationC(const wchar_t* applId, ApplDomainKindT domainKind, std::uint32_t type)
    : applId_(checkedText<MAX_APPL_ID_SIZE>(applId)),
      domainKind_(domainKind),
      type_(checkedType(type)) {}

// The type is taken as stored, without the range check of the other constructors. becomeStored
// comes last, when the members have their values.
ApplicationC::ApplicationC(const ObjectIdC& id, const WStringC<MAX_APPL_ID_SIZE>& applId,
                           std::uint32_t version, ApplDomainKindT domainKind, std::uint32_t type,
                           std::uint32_t infoFlag, std::uint32_t linkedObjectStatus,
                           double creationTime, double modificationTime,
                           std::unique_ptr<GenericResultC> genericSettings,
                           std::unique_ptr<GenericResultC> genericResult,
                           const d_RefC<InstrumentInfoC>& instrumentInfo,
                           const d_RefC<ZNTInstrumentSetupC>& instrumentSetup)
    : applId_(applId),
      version_(version),
      domainKind_(domainKind),
      type_(type),
      infoFlag_(infoFlag),
      linkedObjectStatus_(linkedObjectStatus),
      creationTime_(creationTime),
      modificationTime_(modificationTime),
      genericSettings_(*this, std::move(genericSettings)),
      genericResult_(*this, std::move(genericResult)),
      instrumentInfo_(instrumentInfo),
      instrumentSetup_(instrumentSetup) {
  becomeStored(id);
}

void ApplicationC::setApplType(std::uint32_t type) {
  // Zero counts as not given yet. So 0 may become 15000 and 20000 may become 30000, but 1200 stays
  // for good. Going from 20000 to 1200 is refused here, and 70000 by checkedType below.
  const bool isFixed = type_ != 0 && type_ < firstFreeType;
  if (isFixed || type < firstFreeType) {
    raise(ERR_Wrong_Application_Type);
  }
  set(type_, checkedType(type));
}

const PointResultSetC& ApplicationC::getPointResultSet() const {
  return pointResults_.get(this);
}

const FeatureResultSetC& ApplicationC::getFeatureResultSet() const {
  return featureResults_.get(this);
}

const ZNTMeasurementSetC& ApplicationC::getZNTMeasurementSet() const {
  return measurements_.get(this);
}

bool ApplicationC::hasPointResults() const {
  return !getPointResultSet().isEmpty();
}

bool ApplicationC::hasFeatureResults() const {
  return !getFeatureResultSet().isEmpty();
}

bool ApplicationC::hasZNTMeasurements() const {
  return !getZNTMeasurementSet().isEmpty();
}

void ApplicationC::selectAllRelatedItems(AllIteratorC& walk, std::uint32_t excludeMask,
                                         DbAbortTesterI* tester) const {
  const ObjectIdC& id = getObjectId();
  // An application that isn't stored has no database to offer; the null makes bindDatabase raise
  // ERR_Invalid_Connection.
  walk.bindDatabase(id.isStored() ? id.getDatabase().getDatabase() : nullptr);
  // This has to stand between the two calls: bindDatabase clears the application, and start raises
  // ERR_Null_Reference without one.
  walk.setApplication(d_RefC<ApplicationC>(this));
  // Bits are added and none cleared: a walk that already has mask 4 and gets 1 here leaves out by
  // mask 5.
  walk.modifyExcludeMask(excludeMask, 0);
  walk.start(tester);
}

// The comparison has a direction. If only b has settings and all else agrees, a.isEqual(b) is true
// but b.isEqual(a) is false, because covers asks only for what the object itself has.
bool ApplicationC::isEqual(const ApplicationC& other, bool compareReferences) const {
  return domainKind_ == other.domainKind_ && infoFlag_ == other.infoFlag_ &&
         linkedObjectStatus_ == other.linkedObjectStatus_ && type_ == other.type_ &&
         version_ == other.version_ &&
         (!compareReferences || (instrumentInfo_ == other.instrumentInfo_ &&
                                 instrumentSetup_ == other.instrumentSetup_)) &&
         applId_ == other.applId_ &&
         compareApprox(creationTime_, other.creationTime_, DBL_EPSILON) == 0 &&
         compareApprox(modificationTime_, other.modificationTime_, DBL_EPSILON) == 0 &&
         covers(other.genericSettings_, genericSettings_) &&
         covers(other.genericResult_, genericResult_);
}

// Names the two references and the two owned results. The point result, feature result and
// measurement sets are not among the parts.
void ApplicationC::listParts(PartsC& parts) {
  parts.add(instrumentInfo_, instrumentSetup_, genericResult_, genericSettings_);
}

}  // namespace ODM
