/*
 * Checks how a date carries its fields, counts seconds, follows time zones and passes through
 * text. Where the current moment or the zone matters, a test sets the clock or TZ before it makes
 * a date, because the constructor reads both. Most results are compared through Read, which itself
 * makes the date carry.
 */
#include "values/DateImp/DateImpMac.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "platform/clock.h"
#include "support/Alerts.h"
#include "support/Environment.h"

namespace qz {
namespace {
// 36525 days lead from 1 January 1904 to 1 January 2004, and 31 + 29 + 6 more to 7 March.
constexpr int64_t kSunday = 36591 * 86400LL;  // 7 March 2004

using Fields = std::array<int, 6>;
// Takes no const date, since GetLongField carries. The loop relies on kYear to kSecond being 0 to
// 5.
Fields Read(DateImp& date) {
  Fields fields;
  for (int i = 0; i < 6; ++i) fields[i] = date.GetLongField(i);
  return fields;
}

TEST(DateImp, IsTheMomentOfItsCreation) {
  // 32700 seconds are 9:05. The hour added once the date exists must not show in it.
  Clock::Test clock({}, kSunday + 32700);
  // TZ counts hours west of Greenwich as positive, so this is GMT-5.
  Environment zone("TZ", "WEST5");
  DateImp date;
  clock.Advance(std::chrono::hours(1));
  EXPECT_EQ(Read(date), (Fields{2004, 3, 7, 9, 5, 0}));
  EXPECT_EQ(date.GetLongField(DateImp::kDayOfWeek), 1);
  EXPECT_EQ(date.GetLongField(DateImp::kDayOfYear), 67);
  EXPECT_EQ(date.GetLongField(DateImp::kWeekOfYear), 11);
  EXPECT_EQ(date.GMTOffset(), -5);
  date.SetGMTOffset(5.5);
  EXPECT_EQ(Read(date), (Fields{2004, 3, 7, 19, 35, 0}));
  EXPECT_EQ(date.GMTOffset(), 5.5);
}

TEST(DateImp, IsInTheZoneOfItsOwnDay) {
  Environment zone("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
  Clock::Test clock({}, kSunday);
  DateImp date;
  EXPECT_EQ(date.GMTOffset(), 1);
  date.SetLongField(DateImp::kMonth, 7);
  EXPECT_EQ(date.GMTOffset(), 2);
  EXPECT_EQ(Read(date), (Fields{2004, 7, 7, 0, 0, 0})) << "its hours stay";
  date.SetGMTOffset(0);
  EXPECT_EQ(Read(date), (Fields{2004, 7, 6, 22, 0, 0}));
  // 6 January is in winter time, for which the zone alone would answer 1.
  date.SetLongField(DateImp::kMonth, 1);
  EXPECT_EQ(date.GMTOffset(), 0) << "the program has chosen it";
}

TEST(DateImp, KnowsWhichOfTwoEqualHoursItWasMadeIn) {
  const time_t ended = time(nullptr) - 600;  // summer time, ten minutes ago
  // The rule wants the end in summer time, an hour ahead of GMT. The clock then went back to GMT,
  // so the hour after the change comes twice, and now is ten minutes into its second run.
  const time_t onItsClock = ended + 3600;
  tm end;
  gmtime_r(&onItsClock, &end);
  const std::string rules = "WIN0SUM," + std::to_string((end.tm_yday + 100) % 365) + "," + std::to_string(end.tm_yday) +
                            "/" + std::to_string(end.tm_hour) + ":" + std::to_string(end.tm_min) + ":" +
                            std::to_string(end.tm_sec);
  Environment zone("TZ", rules.c_str());
  DateImp date, other;
  EXPECT_EQ(date.GMTOffset(), 0);
  // A second before the first date was made, so that no offset kept from a creation applies and
  // the zone has to be asked.
  other.SetTotalSeconds(date.GetTotalSeconds() - 1);
  EXPECT_EQ(other.GMTOffset(), 1) << "nobody knows: the first one";
  other.SetTotalSeconds(date.GetTotalSeconds() + 86400);
  EXPECT_EQ(other.GMTOffset(), 0);
  other.SetTotalSeconds(date.GetTotalSeconds() - 1);
  EXPECT_EQ(other.GMTOffset(), 1) << "whatever was asked before";
}

TEST(DateImp, FieldsCarry) {
  using enum DateImp::Field;
  struct {
    // The order counts: month 3 and then day 0 gives 29 February 2004, but day 0 first goes back
    // to 31 December 2003, and month 3 then makes it 31 March 2003.
    std::vector<std::pair<DateImp::Field, int>> set;  // on 31 January 2004
    Fields want;
  } cases[] = {
      {{{kMonth, 2}, {kDay, 30}}, {2004, 3, 1, 0, 0, 0}},
      {{{kMonth, 2}, {kDay, 7}}, {2004, 2, 7, 0, 0, 0}},
      {{{kYear, 2003}, {kMonth, 13}}, {2004, 1, 31, 0, 0, 0}},
      {{{kMonth, -11}, {kHour, -1}}, {2003, 1, 30, 23, 0, 0}},
      {{{kSecond, -1}, {kMinute, 60}}, {2004, 1, 31, 0, 59, 59}},
      {{{kMonth, 3}, {kDay, 0}}, {2004, 2, 29, 0, 0, 0}},
      {{{kDay, 0}, {kMonth, 3}}, {2003, 3, 31, 0, 0, 0}},
      {{{kYear, 32767}, {kMonth, 32767}}, {32767, 12, 31, 0, 0, 0}},
      {{{kYear, -32768}, {kDay, -32768}}, {-32767, 1, 1, 0, 0, 0}},
      {{{kSecond, 100000}}, {2004, 2, 1, 3, 46, 40}},
      {{{kYear, 65536 + 2005}}, {32767, 12, 31, 0, 0, 0}},
  };
  for (auto& c : cases) {
    DateImp date;
    // 36525 days to the start of 2004 and 30 more.
    date.SetTotalSeconds(36555 * 86400.0);
    for (auto [field, value] : c.set) date.SetLongField(field, value);
    EXPECT_EQ(Read(date), c.want) << testing::PrintToString(c.set);
  }
}

TEST(DateImp, CountsSecondsSince1904) {
  struct {
    double seconds;
    Fields want;
  } cases[] = {{0, {1904, 1, 1, 0, 0, 0}},           {-1, {1903, 12, 31, 23, 59, 59}},
               {2.9, {1904, 1, 1, 0, 0, 2}},         {-2.9, {1903, 12, 31, 23, 59, 58}},
               {2.999999, {1904, 1, 1, 0, 0, 3}},    {-2.999999, {1903, 12, 31, 23, 59, 57}},
               {1e300, {32767, 12, 31, 23, 59, 59}}, {-INFINITY, {-32767, 1, 1, 0, 0, 0}},
               {NAN, {-32767, 1, 1, 0, 0, 0}}};
  for (auto& c : cases) {
    DateImp date;
    date.SetTotalSeconds(c.seconds);
    EXPECT_EQ(Read(date), c.want) << c.seconds;
    double total = date.GetTotalSeconds();
    // Writing back what was read must change nothing, at the limits too.
    date.SetTotalSeconds(total);
    EXPECT_EQ(Read(date), c.want) << total;
  }
}

TEST(DateImp, TakesDaysOfSpreadsheets) {
  constexpr int kDay = 45'000;  // since 1900
  for (int minute = 0; minute < 1440; ++minute) {
    char serial[32];
    snprintf(serial, sizeof serial, "%.15g", kDay + minute / 1440.0);  // as their files have it
    // Fifteen digits leave ten behind the point here, so the text is wrong by up to 5e-11 days,
    // about 4.3e-6 seconds. That is still below the 1e-5 within which SetTotalSeconds rounds.
    for (double each : {kDay + minute / 1440.0, strtod(serial, nullptr)}) {
      DateImp date;
      date.SetTotalSeconds((each - 1462) * 86400);
      ASSERT_EQ(Read(date), (Fields{2023, 3, 15, minute / 60, minute % 60, 0})) << serial;
    }
  }
}

TEST(DateImp, ReportsFieldsThatItDoesNotHave) {
  DateImp date;
  // 9 is the first number behind kWeekOfYear.
  EXPECT_EQ(date.GetLongField(9), 0);
  date.SetLongField(DateImp::kDayOfWeek, 1);
  EXPECT_EQ(TakeAlerts().size(), 2u);
}

TEST(DateImp, WritesAndReadsTexts) {
  DateImp date;
  date.SetTotalSeconds(kSunday);
  Environment german("LC_ALL", "de_DE");
  string text = date.GetDateString(kLongDate);
  EXPECT_EQ(text.Bytes(), "Sonntag, 7. März 2004");
  EXPECT_EQ(text.Encoding(), kUTF8);
  // Another moment, so that a ParseDate that sets nothing would be noticed.
  date.SetTotalSeconds(1);
  EXPECT_TRUE(date.ParseDate(text));
  EXPECT_EQ(date.GetTotalSeconds(), kSunday);
  EXPECT_FALSE(date.ParseDate("soon"));
  EXPECT_EQ(date.GetTotalSeconds(), kSunday);

  Environment japanese("LC_ALL", "ja_JP");
  // The same date as UTF-16, which ParseDate has to convert before it reads it.
  EXPECT_TRUE(date.ParseDate(date.GetDateString(kLongDate).GetUTF16String()));
  EXPECT_EQ(date.GetTotalSeconds(), kSunday);
}
}  // namespace
}  // namespace qz
