/*
 * Keeps a wall-clock date as separate fields, and turns them into one count of seconds since 1904
 * and back. Setters store raw numbers; Total adds them up even when they are out of range, and
 * SetTotal splits a sum into proper fields, so one after the other carries. The offset from GMT
 * stands apart from the fields.
 */
#include "values/DateImp/DateImpMac.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <ctime>

#include "platform/clock.h"
#include "platform/timezone.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
using namespace std::chrono;
constexpr char kFile[] = "DateImpMac";

constexpr sys_days k1904 = 1904y / January / 1;
constexpr int64_t kFirst = seconds(sys_days(year::min() / January / 1) - k1904).count();
constexpr int64_t kLast = seconds(sys_days(year::max() / December / 31) + days(1) - k1904).count() - 1;
constexpr int64_t kFirstMonth = int(year::min()) * 12, kLastMonth = int(year::max()) * 12 + 11;
}  // namespace

// made_ is declared before madeAheadOfGMT_, so it is ready when the second initializer reads it.
DateImp::DateImp()
    : made_(Clock::DateTime()),
      madeAheadOfGMT_(Clock::StandsStill() ? SecondsAheadOfGMT(made_) : ZoneOffset(time(nullptr))) {
  SetTotal(made_);
}

int64_t DateImp::Total() const {
  auto value = [this](Field field) { return int64_t{fields_[field]}; };
  // Month 13 of 2003 is 2003 * 12 + 12 = 24048, January 2004. The clamp keeps the year within what
  // the calendar type holds; days and smaller units are added as they are.
  int64_t month = std::clamp(value(kYear) * 12 + value(kMonth) - 1, kFirstMonth, kLastMonth);
  sys_days first = (year(0) / January + months(month)) / 1;
  return seconds(first - k1904 + days(value(kDay) - 1) + hours(value(kHour)) + minutes(value(kMinute)) +
                 seconds(value(kSecond)))
      .count();
}

void DateImp::SetTotal(int64_t total) {
  sys_seconds moment = k1904 + seconds(std::clamp(total, kFirst, kLast));
  // A cast would round towards zero: before 1970 that gives the next day and a negative time.
  auto day = floor<days>(moment);
  year_month_day date = day;
  hh_mm_ss time(moment - day);
  sys_days newYear = date.year() / January / 1;
  // On 7 March 2004, 66 days have passed since a Thursday (4): day 67, week (66 + 4) / 7 + 1 = 11.
  auto passed = (day - newYear).count();
  auto set = [this](Field field, auto value) { fields_[field] = static_cast<int32_t>(value); };
  set(kYear, int(date.year()));
  set(kMonth, unsigned(date.month()));
  set(kDay, unsigned(date.day()));
  set(kHour, time.hours().count());
  set(kMinute, time.minutes().count());
  set(kSecond, time.seconds().count());
  set(kDayOfWeek, weekday(day).c_encoding() + 1);
  set(kDayOfYear, passed + 1);
  set(kWeekOfYear, (passed + weekday(newYear).c_encoding()) / 7 + 1);  // a new week begins on Sunday
}

int32_t DateImp::GetLongField(intptr_t field) {
  Update();
  if (field >= kYear && field <= kWeekOfYear) return fields_[field];
  FailedAssertion(kFile, 0, "0");
  return 0;
}

void DateImp::SetLongField(intptr_t field, int32_t value) {
  // SetTotal derives the fields behind kSecond from the day, so they can be read but not set.
  if (field < kYear || field > kSecond) return FailedAssertion(kFile, 0, "0");
  fields_[field] = value;
  if (field == kDay && value == 0) Update();
}

void DateImp::SetTotalSeconds(double total) {
  // Days with a fraction, as spreadsheets have them, tell most minutes a little less or more exactly: 299.999999 is
  // 300.
  constexpr double kInexact = 1e-5;
  if (const double whole = std::round(total); std::abs(total - whole) < kInexact) total = whole;
  // In this order what is no number becomes the first second.
  SetTotal(static_cast<int64_t>(std::min(std::max<double>(kFirst, total), double{kLast})));
}

string DateImp::GetDateString(DateTextForm form) const { return string(DateText(Total(), form), kUTF8); }

bool DateImp::ParseDate(const string& text) {
  std::optional<int64_t> read = ReadDate(ConvertText(text, EncodingToRead(text), kUTF8).Bytes());
  if (read) SetTotal(*read);
  return read.has_value();
}

double DateImp::GMTOffset() const {
  if (gmtOffset_) return *gmtOffset_;
  return (Total() == made_ ? madeAheadOfGMT_ : SecondsAheadOfGMT(Total())) / 3600.0;
}
void DateImp::SetGMTOffset(double hours) {
  // The old offset must be read before the new one is stored, or the difference is 0. From -5 to
  // 5.5 hours, 9:05 becomes 19:35.
  SetTotalSeconds(GetTotalSeconds() + (hours - GMTOffset()) * 3600);
  gmtOffset_ = hours;
}
}  // namespace qz
