// What the callbacks of types.h need in one place.
#include <surveyjob/types.h>

namespace ODM {

DbAbortTesterI::~DbAbortTesterI() = default;
DatabaseObserverI::~DatabaseObserverI() = default;

}  // namespace ODM
