#include "platform/timezone.h"

#include <ctime>

namespace qz {
int32_t SecondsAheadOfGMT() {
  time_t now = time(nullptr);
  tm local;
  localtime_r(&now, &local);
  return static_cast<int32_t>(local.tm_gmtoff);
}

constexpr int64_t kFrom1904To1970 = 2'082'844'800;

int64_t LocalFromSystemTime(int64_t time) {
  tm local{};
  localtime_r(&time, &local);
  return time + local.tm_gmtoff + kFrom1904To1970;
}
int64_t SystemTimeFromLocal(int64_t local) {
  int64_t clock = local - kFrom1904To1970;
  tm fields{};
  if (!gmtime_r(&clock, &fields)) return -1;
  fields.tm_isdst = -1;  // as that day has it
  return mktime(&fields);
}
}  // namespace qz
