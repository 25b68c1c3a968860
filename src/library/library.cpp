// The shared library's own source: it joins the layers, which are linked in whole, and starts them
// as soon as a program has loaded it. What the storage library closes at its end, it arranges
// itself.
#include <surveyjob/storage.h>

#include "interface/interface.h"
#include "object_layer/core/locks.h"
#include "storage_binding/start.h"
#include "storage_library/jobs/library.h"

namespace {

struct Start {
  Start() {
    KV7_Init(INIT_MODE::Normal);
    ODM::startStorageBinding();
    ODM::startInterface();
  }
  /// A program may end while its tasks still work. They wait from now on: what is open is closed
  /// next, under their feet.
  ~Start() {
    if (!surveyjob::storage::library().jobs.empty()) {
      if (ODM::NamedMutexC* const mutex = ODM::getStorageMutex()) {
        mutex->shutOutOtherTasks();
      }
    }
  }
};
const Start start;

}  // namespace
