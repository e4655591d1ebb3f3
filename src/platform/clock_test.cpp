#include "platform/clock.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/timezone.h"
#include "support/Environment.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

TEST(Clock, MovesOnlyWhenATestSaysSo) {
  Clock::Test clock(10s, 100);
  EXPECT_EQ(Clock::Now(), 10s);
  EXPECT_EQ(Clock::Ticks(), 600u);
  clock.Advance(999ms);
  EXPECT_EQ(Clock::Ticks(), 659u);
  EXPECT_EQ(Clock::DateTime(), 100);
  clock.Advance(1ms);
  EXPECT_EQ(Clock::DateTime(), 101);
  clock.Advance(24h * 365 * 20);  // the ticks have started over by then
  EXPECT_EQ(Clock::Ticks(), static_cast<uint32_t>((11 + 3600LL * 24 * 365 * 20) * 60));
}

TEST(Clock, TellsLocalTime) {
  const char* zone = getenv("TZ");
  std::string before = zone ? zone : "";
  auto now = [](const char* place) {
    setenv("TZ", place, 1), tzset();
    return Clock::DateTime();
  };
  int64_t universal = now("UTC0"), east = now("EAST-5:30");
  EXPECT_NEAR(universal, time(nullptr) + 2'082'844'800, 2);
  EXPECT_NEAR(east - universal, 5.5 * 3600, 2);
  zone ? setenv("TZ", before.c_str(), 1) : unsetenv("TZ");
  tzset();
}

TEST(Clock, FollowsTheMachineToAnotherZone) {
  Environment zone("TZ", "UTC0");
  Clock::Test clock(1s);
  EXPECT_EQ(ZoneOffset(0), 0);
  setenv("TZ", "EAST-5:30", 1);
  clock.Advance(1s);
  EXPECT_EQ(ZoneOffset(0), 19'800);
}
}  // namespace
}  // namespace qz
