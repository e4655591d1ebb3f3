#include "platform/clock.h"

#include <ctime>
#include <optional>

#include "platform/timezone.h"

namespace qz {
namespace {
struct Moment {
  Clock::Span now;
  Clock::Span dateTime;
};
std::optional<Moment> standing;

using Sixtieths = std::chrono::duration<int64_t, std::ratio<1, 60>>;
}  // namespace

Clock::Span Clock::Now() { return standing ? standing->now : std::chrono::steady_clock::now().time_since_epoch(); }

Clock::Span Clock::Coarse() {
  if (standing) [[unlikely]]
    return standing->now;
  timespec time;
  clock_gettime(CLOCK_MONOTONIC_COARSE, &time);
  return Span(time.tv_sec * 1'000'000'000 + time.tv_nsec);
}

uint32_t Clock::Ticks(Span time) { return static_cast<uint32_t>(std::chrono::floor<Sixtieths>(time).count()); }

std::pair<Clock::Span, Clock::Span> Clock::TickAround(Span time) {
  auto tick = std::chrono::floor<Sixtieths>(time);
  return {std::chrono::ceil<Span>(tick), std::chrono::ceil<Span>(tick + Sixtieths(1))};
}

int64_t Clock::DateTime() {
  if (standing) return std::chrono::floor<std::chrono::seconds>(standing->dateTime).count();
  return LocalFromSystemTime(time(nullptr));
}

bool Clock::StandsStill() { return standing.has_value(); }

void Clock::SkipTo(Span time) {
  if (time <= standing->now) return;
  standing->dateTime += time - standing->now;
  standing->now = time;
}

Clock::Test::Test(Span now, int64_t dateTime) { standing = {now, std::chrono::seconds(dateTime)}; }
Clock::Test::~Test() { standing.reset(); }

void Clock::Test::Advance(Span span) {
  standing->now += span;
  standing->dateTime += span;
}
}  // namespace qz
