// The library's main job, in few lines. So far: the dates in which a job keeps its times.
#include <surveyjob/storage.h>

#include <cstdio>

int main() {
  const double now = KV7_CurrentTimeMJD();
  _IDX_DATIME date{};
  KV7_MJDtoDT(now, date);
  std::printf("Today is %04d-%02d-%02d, day %.0f of the Modified Julian calendar.\n", date.year,
              date.month, date.day, now);
}
