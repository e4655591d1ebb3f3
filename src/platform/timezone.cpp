#include "platform/timezone.h"

#include <chrono>
#include <ctime>
#include <utility>

#include "platform/clock.h"

namespace qz {
constexpr int64_t kFrom1904To1970 = 2'082'844'800;

// The user may travel while a program runs. localtime_r doesn't look whether the machine's zone is still the same, and
// tzset, which does, takes a while.
static void FollowZone() {
  static auto lastLook = Clock::Span::min();
  const auto now = std::chrono::floor<std::chrono::seconds>(Clock::Coarse());
  if (std::exchange(lastLook, now) != now) tzset();
}

int32_t ZoneOffset(int64_t time) {
  FollowZone();
  tm local{};
  localtime_r(&time, &local);
  return static_cast<int32_t>(local.tm_gmtoff);
}

int64_t LocalFromSystemTime(int64_t time) { return time + ZoneOffset(time) + kFrom1904To1970; }
int64_t SystemTimeFromLocal(int64_t local) { return local - kFrom1904To1970 - SecondsAheadOfGMT(local); }

int32_t SecondsAheadOfGMT(int64_t local) {
  constexpr int64_t kDay = 86400;
  const int64_t clock = local - kFrom1904To1970;
  return ZoneOffset(clock - ZoneOffset(clock - kDay));
}
}  // namespace qz
