#include "platform/timezone.h"

#include <ctime>

namespace qz {
constexpr int64_t kFrom1904To1970 = 2'082'844'800;

int64_t LocalFromSystemTime(int64_t time) {
  tm local{};
  localtime_r(&time, &local);
  return time + local.tm_gmtoff + kFrom1904To1970;
}

static tm FieldsOf(int64_t local) {
  int64_t clock = local - kFrom1904To1970;
  tm fields{};
  gmtime_r(&clock, &fields);
  fields.tm_isdst = -1;  // as that day has it
  return fields;
}
int64_t SystemTimeFromLocal(int64_t local) {
  tm fields = FieldsOf(local);
  return mktime(&fields);
}
int32_t SecondsAheadOfGMT(int64_t local) {
  tm fields = FieldsOf(local);
  mktime(&fields);
  return static_cast<int32_t>(fields.tm_gmtoff);
}
}  // namespace qz
