#include "platform/clock.h"

#include <ctime>
#include <optional>

namespace qz {
namespace {
struct Moment {
  Clock::Span now;
  Clock::Span dateTime;
};
std::optional<Moment> standing;

constexpr int64_t kFrom1904To1970 = 2'082'844'800;
}  // namespace

Clock::Span Clock::Now() { return standing ? standing->now : std::chrono::steady_clock::now().time_since_epoch(); }

uint32_t Clock::Ticks() {
  using Sixtieths = std::chrono::duration<int64_t, std::ratio<1, 60>>;
  return static_cast<uint32_t>(std::chrono::duration_cast<Sixtieths>(Now()).count());
}

int64_t Clock::DateTime() {
  if (standing) return std::chrono::floor<std::chrono::seconds>(standing->dateTime).count();
  time_t now = time(nullptr);
  tm local;
  localtime_r(&now, &local);
  return now + local.tm_gmtoff + kFrom1904To1970;
}

Clock::Test::Test(Span now, int64_t dateTime) { standing = {now, std::chrono::seconds(dateTime)}; }
Clock::Test::~Test() { standing.reset(); }

void Clock::Test::Advance(Span span) {
  standing->now += span;
  standing->dateTime += span;
}
}  // namespace qz
