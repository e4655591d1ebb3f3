// Dates and times as the user writes them: in the locale that LC_ALL, LC_TIME or LANG names, and the American way where
// there is none. The calendar is the Gregorian one, also for days before it was introduced.
//
// Dates are local seconds since 1 January 1904. Texts are UTF-8.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace qz {
enum DateTextForm {
  kShortDate,        // 3/7/04
  kLongDate,         // Sunday, March 7, 2004
  kAbbreviatedDate,  // Sun, Mar 7, 2004
  kShortTime,        // 9:05 AM
  kLongTime          // 9:05:00 AM
};
std::string DateText(int64_t seconds, DateTextForm form);
std::string SeparatorIn(DateTextForm form);  // between its first two numbers: "/", ":"

// Reads each of the first three forms, also with the month's name shortened or without its accents, without the
// weekday, or without the year: then it is the current one. (Not each of them in the few languages that count their
// months or weekdays.) Short words that say nothing, as in "den 7. März 2004", are passed over where the year has four
// digits. One of two digits is at most 20 years ahead. "2004-3-7" is understood everywhere. A time behind the date is
// passed over: the answer is midnight.
std::optional<int64_t> ReadDate(std::string_view text);

// The same at the time behind it. Nothing, too, where no clock shows that.
std::optional<int64_t> ReadMoment(std::string_view text);

// A time alone, in seconds since midnight: as either form has it, and "21:05" and "9:05 pm" everywhere.
std::optional<int64_t> ReadTime(std::string_view text);
}  // namespace qz
