/*
 * Times locking and unlocking a free named mutex beside the same pair of calls on a file lock in
 * the benchmark folder, and prints both costs as one row.
 */
#include "benchmarks/peer.h"
#include "platform/file.h"
#include "platform/shared.h"

namespace surveyjob::benchmark {
namespace {

const Benchmark locks("locks", [] {
  platform::NamedMutex mutex("benchmark");
  platform::File file;
  if (!mutex.isValid() || file.create(benchmarkDirectory() + "lock", platform::Share::readWrite) !=
                              platform::FileError::none) {
    // Without both locks there is nothing to compare, so no row appears.
    return;
  }
  const double ours = nanosecondsEach(2000000, [&](int) {
    (void)mutex.lock();
    mutex.unlock();
  });
  const double peer = nanosecondsEach(200000, [&](int) {
    (void)file.lock(0);
    (void)file.unlock(0);
  });
  printRow("lock and unlock a free named mutex (peer: a file lock)", ours, peer, "ns");
});

}  // namespace
}  // namespace surveyjob::benchmark
