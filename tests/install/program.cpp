// What a program outside this tree does: include the public header, link the package, call it.
#include <surveyjob/storage.h>

#include <cstdio>

int main() {
  double day = 0;
  KV7_DTtoMJD({2000, 1, 1, 12, 0, 0, 0}, day);
  std::printf("%.1f\n", day);
  return day == 51544.5 ? 0 : 1;
}
