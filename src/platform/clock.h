// The one clock that ticks, timers, sleeps and dates read, so that a test can move it.
#pragma once
#include <chrono>
#include <cstdint>
#include <utility>

namespace qz {
class Clock {
 public:
  using Span = std::chrono::nanoseconds;
  static Span Now();                         // since the system started; steady
  static Span Coarse();                      // the same, up to some milliseconds late; for what is asked all the time
  static uint32_t Ticks(Span time = Now());  // in sixtieths of a second; starts over after 828 days
  static std::pair<Span, Span> TickAround(Span time);  // the beginning and the end of its sixtieth
  static int64_t DateTime();                           // local seconds since 1 January 1904

  static bool StandsStill();      // a test moves it
  static void SkipTo(Span time);  // moves it there, unless it is later already; only while it stands still

  // While one of these lives, time stands still and moves only when told.
  class Test {
   public:
    explicit Test(Span now = {}, int64_t dateTime = 0);
    ~Test();
    Test(const Test&) = delete;
    Test& operator=(const Test&) = delete;
    void Advance(Span span);
  };
};
}  // namespace qz
