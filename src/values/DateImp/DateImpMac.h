// What a Date holds: date and time as a clock on the wall shows them.
#pragma once
#include <cstdint>
#include <optional>

#include "platform/datetexts.h"
#include "strings/KOVAstring.h"

namespace qz {
class DateImp {
 public:
  enum Field { kYear, kMonth, kDay, kHour, kMinute, kSecond, kDayOfWeek, kDayOfYear, kWeekOfYear };

  DateImp();  // the current moment, in the system's zone

  // What is set carries into the other fields at the next question: until then 31 February waits for its month. But day
  // 0 is at once the last day of the month before.
  int32_t GetLongField(intptr_t field);
  void SetLongField(intptr_t field, int32_t value);  // up to kSecond
  void Update() { SetTotal(Total()); }               // carries at once

  // Local seconds since 1 January 1904. Beyond the years -32767 and 32767 it is their first or last second.
  double GetTotalSeconds() const { return static_cast<double>(Total()); }
  void SetTotalSeconds(double seconds);

  string GetDateString(DateTextForm form) const;     // in UTF-8
  [[nodiscard]] bool ParseDate(const string& text);  // as the user writes it; false: it stays as it was

  double GMTOffset() const;         // hours. Until one is set it is the system's, as that day has it
  void SetGMTOffset(double hours);  // the same moment in another zone

 private:
  int64_t Total() const;
  void SetTotal(int64_t seconds);

  int32_t fields_[kWeekOfYear + 1];
  std::optional<double> gmtOffset_;
  int64_t made_;  // the moment of its creation, whose clock time may come twice, and how far the zone was ahead then
  int32_t madeAheadOfGMT_;
};
}  // namespace qz
