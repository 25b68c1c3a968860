// The shared library's own source: it joins the layers, which are linked in whole, and starts them
// as soon as a program has loaded it. What the storage library closes at its end, it arranges
// itself.
#include <surveyjob/storage.h>

#include "interface/interface.h"
#include "storage_binding/start.h"

namespace {

struct Start {
  Start() {
    KV7_Init(INIT_MODE::Normal);
    ODM::startStorageBinding();
    ODM::startInterface();
  }
};
const Start start;

}  // namespace
