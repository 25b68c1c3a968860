// The shared library's own source: it joins the layers, which are linked in whole, and starts the
// storage library as soon as a program has loaded it. What that closes at its end, it arranges
// itself.
#include <surveyjob/storage.h>

namespace {

struct Start {
  Start() { KV7_Init(INIT_MODE::Normal); }
};
const Start start;

}  // namespace
