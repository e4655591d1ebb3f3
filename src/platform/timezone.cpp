#include "platform/timezone.h"

#include <ctime>

namespace qz {
int32_t SecondsAheadOfGMT() {
  time_t now = time(nullptr);
  tm local;
  localtime_r(&now, &local);
  return static_cast<int32_t>(local.tm_gmtoff);
}
}  // namespace qz
