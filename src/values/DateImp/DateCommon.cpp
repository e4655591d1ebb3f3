/*
 * Wraps DateImp, which does the calendar work, as the runtime's Date class and converts dates to
 * and from SQL texts. The property table gives each field or text form a number, and a shared
 * getter or setter receives it as its parameter. The exported accessors accept Nil: getters return
 * zero or no text, and setters do nothing. The functions for the library's own use build a new
 * object first and then fill its value, so they have to deal with a failed creation as well.
 */
#include "values/DateImp/DateCommon.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <string>

#include "platform/datetexts.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/numbertext.h"
#include "values/DateImp/DateImpMac.h"

namespace qz {
namespace {
constexpr char kFile[] = "DateCommon";

// The value lies inside the object's own memory, and AutoInitDate gives it its first contents when
// an object is made.
struct DateObject {
  RuntimeObject object;
  DateImp value;
};
DateImp& ValueOf(RuntimeObject* date) { return Instance<DateObject>(date)->value; }

void AutoInitDate(RuntimeObject* date) { ValueOf(date) = DateImp(); }

QZ_RAISES Raised RaiseUnsupportedFormat() { return RaiseExceptionClass(UnsupportedFormatExceptionClass()); }

using Parts = std::array<std::string_view, 3>;
// Demands exactly two separators, but the pieces may be empty: "2004-3-7" gives "2004", "3" and
// "7", while "2004-03-07-1" is refused. The pieces are views into the text, which has to outlive
// them.
std::optional<Parts> SplitInThree(std::string_view text, char separator) {
  size_t first = text.find(separator), second = text.find(separator, first + 1);
  if (first == text.npos || second == text.npos || text.find(separator, second + 1) != text.npos) return std::nullopt;
  return Parts{text.substr(0, first), text.substr(first + 1, second - first - 1), text.substr(second + 1)};
}

// Relies on the field constants being consecutive: year, month, day, and likewise hour, minute,
// second.
void SetFields(DateImp& value, DateImp::Field first, const Parts& parts) {
  for (size_t i = 0; i < parts.size(); ++i) value.SetLongField(first + i, uatol(parts[i]));
}

[[nodiscard]] bool SetSQLDateTime(DateImp& value, const string& text) {
  // Must stay alive to the end of the function, because the views below point into it.
  string bytes = text.GetUTF8String();
  std::string_view day = bytes.Bytes(), time;
  if (size_t blank = day.find(' '); blank != day.npos) {
    time = day.substr(blank + 1);
    // Drops whatever follows a second blank, so "10:11:12 +0100" is read as 10:11:12 and the
    // offset is ignored.
    time = time.substr(0, time.find(' '));
    day = day.substr(0, blank);
  }
  // Both halves are split before either is stored, so a refused text leaves the value as it was.
  std::optional<Parts> date = SplitInThree(day, '-'), clock = SplitInThree(time.empty() ? "0:0:0" : time, ':');
  if (!date || !clock) return false;
  SetFields(value, DateImp::kYear, *date);
  SetFields(value, DateImp::kHour, *clock);
  return true;
}

// Nil gives zeros because dateFieldGetter returns 0 for it.
string SQLText(RuntimeObject* date, bool withTime) {  // all zeros for Nil
  std::string text;
  for (int field = DateImp::kYear; field <= (withTime ? DateImp::kSecond : DateImp::kDay); ++field) {
    // The separator that goes before each field: a dash for month and day, a blank for hour, a
    // colon for minute and second. The index works because kYear is 0.
    if (field > DateImp::kYear) text += "-- ::"[field - 1];
    int value = dateFieldGetter(date, field);
    // The sign goes ahead of the padding, so the year -1 becomes "-0001".
    if (value < 0) text += '-';
    std::string digits = std::to_string(std::abs(value));
    size_t places = field == DateImp::kYear ? 4 : 2;
    // The minimum keeps the unsigned subtraction from wrapping when there are more digits than
    // places: the year 12004 gets no padding.
    text.append(places - std::min(places, digits.size()), '0') += digits;
  }
  return string(text, kASCII);
}

// May return an empty Object after reporting the failure, so callers have to test it.
Object NewDate() {
  auto made = Object::Adopt(CreateInstance(DateClass()));
  if (!made) FailedAssertion(kFile, 0, "rv");
  return made;
}
}  // namespace

// Properties listed with a getter alone, such as DayOfWeek and the text forms, are read-only. The
// number after a declaration is what reaches the getter or setter as its second argument.
ObjectDefinition* DateClass() {
  static ObjectDefinition* const definition =
      Define({.name = "Date",
              .objectSize = sizeof(DateObject),
              .initializer = Code<AutoInitDate>(),
              .properties = {Property<dateFieldGetter, dateFieldSetter>("Year As Integer", DateImp::kYear),
                             Property<dateFieldGetter, dateFieldSetter>("Month As Integer", DateImp::kMonth),
                             Property<dateFieldGetter, dateFieldSetter>("Day As Integer", DateImp::kDay),
                             Property<dateFieldGetter, dateFieldSetter>("Hour As Integer", DateImp::kHour),
                             Property<dateFieldGetter, dateFieldSetter>("Minute As Integer", DateImp::kMinute),
                             Property<dateFieldGetter, dateFieldSetter>("Second As Integer", DateImp::kSecond),
                             Property<dateFieldGetter>("DayOfWeek As Integer", DateImp::kDayOfWeek),
                             Property<dateFieldGetter>("DayOfYear As Integer", DateImp::kDayOfYear),
                             Property<dateFieldGetter>("WeekOfYear As Integer", DateImp::kWeekOfYear),
                             Property<dateStringGetter>("ShortDate As String", kShortDate),
                             Property<dateStringGetter>("LongDate As String", kLongDate),
                             Property<dateStringGetter>("AbbreviatedDate As String", kAbbreviatedDate),
                             Property<dateStringGetter>("ShortTime As String", kShortTime),
                             Property<dateStringGetter>("LongTime As String", kLongTime),
                             Property<dateTotalSecondsGetter, dateTotalSecondsSetter>("TotalSeconds As Double"),
                             Property<dateSQLDateGetter, dateSQLDateSetter>("SQLDate As String"),
                             Property<dateSQLDateTimeGetter, dateSQLDateTimeSetter>("SQLDateTime As String"),
                             Property<dateGMTOffsetGetter, dateGMTOffsetSetter>("GMTOffset As Double")},
              .methods = {Method<DateCompare>("Operator_Compare(other As Date) As Integer")},
              .entryPoints = {Code<DateFinalizer>()}});
  return definition;
}

Object ConstructDate(int32_t year, int32_t month, int32_t day, int32_t hour, int32_t minute, int32_t second) {
  Object made = NewDate();
  if (!made) return made;
  DateImp& value = ValueOf(made.get());
  // A new date already holds the current moment, so skipping this block keeps today's date. A
  // single zero is enough to ignore the other two.
  if (year && month && day) {
    value.SetLongField(DateImp::kYear, year);
    value.SetLongField(DateImp::kMonth, month);
    value.SetLongField(DateImp::kDay, day);
  }
  value.SetLongField(DateImp::kHour, hour);
  value.SetLongField(DateImp::kMinute, minute);
  value.SetLongField(DateImp::kSecond, second);
  return made;
}

Object ReadSQLDate(const string& text) {
  Object made = NewDate();
  // A refused text drops the new object and returns an empty one.
  return made && SetSQLDateTime(ValueOf(made.get()), text) ? made : Object();
}
Object dbDateToMTDate(const string& text) {
  Object made = ReadSQLDate(text);
  if (!made) return RaiseUnsupportedFormat();
  return made;
}

// Nil is reported as a failed assertion, yet the call still goes on to return the text of zeros.
string MTDateToDBDate(RuntimeObject* date) {
  if (!date) FailedAssertion(kFile, 0, "date");
  return SQLText(date, true);
}

// Does nothing; the class lists it among its entry points, not as its finalizer.
QZ_EXPORT void DateFinalizer(RuntimeObject*) {}

QZ_EXPORT int32_t dateFieldGetter(RuntimeObject* date, intptr_t field) {
  return date ? ValueOf(date).GetLongField(field) : 0;
}
QZ_EXPORT void dateFieldSetter(RuntimeObject* date, intptr_t field, int32_t value) {
  if (date) ValueOf(date).SetLongField(field, value);
}

// Lets a caller settle fields that have run over, such as 31 February, before setting another one.
// Without it, a day set next would replace the surplus before it had moved the month.
QZ_EXPORT void UpdateDate(RuntimeObject* date) {
  if (date) ValueOf(date).Update();
}

// The format is a DateTextForm put in the property table, and the caller takes over the returned
// text.
QZ_EXPORT stringStorage* dateStringGetter(RuntimeObject* date, intptr_t format) {
  return date ? ValueOf(date).GetDateString(static_cast<DateTextForm>(format)).Detach() : nullptr;
}

QZ_EXPORT double dateTotalSecondsGetter(RuntimeObject* date, intptr_t) {
  return date ? ValueOf(date).GetTotalSeconds() : 0;
}
QZ_EXPORT void dateTotalSecondsSetter(RuntimeObject* date, intptr_t, double seconds) {
  if (date) ValueOf(date).SetTotalSeconds(seconds);
}

QZ_EXPORT double dateGMTOffsetGetter(RuntimeObject* date, intptr_t) { return date ? ValueOf(date).GMTOffset() : 0; }
QZ_EXPORT void dateGMTOffsetSetter(RuntimeObject* date, intptr_t, double hours) {
  if (date) ValueOf(date).SetGMTOffset(hours);
}

QZ_EXPORT stringStorage* dateSQLDateGetter(RuntimeObject* date, intptr_t) {
  return date ? SQLText(date, false).Detach() : nullptr;
}
QZ_EXPORT void dateSQLDateSetter(RuntimeObject* date, intptr_t, stringStorage* text) {
  if (!date) return;
  string bytes = string(text).GetUTF8String();
  std::optional<Parts> parts = SplitInThree(bytes.Bytes(), '-');
  if (!parts) return void(RaiseUnsupportedFormat());
  // Cuts off a time that may follow the day: "07 10:11:12" becomes "07". Only the three date
  // fields are set below, so the time of day stays.
  parts->back() = parts->back().substr(0, 2);
  SetFields(ValueOf(date), DateImp::kYear, *parts);
}

QZ_EXPORT stringStorage* dateSQLDateTimeGetter(RuntimeObject* date, intptr_t) {
  return date ? SQLText(date, true).Detach() : nullptr;
}
QZ_EXPORT void dateSQLDateTimeSetter(RuntimeObject* date, intptr_t, stringStorage* text) {
  // The date is unchanged when this raises, since nothing is stored before the whole text has been
  // split.
  if (date && !SetSQLDateTime(ValueOf(date), string(text))) return void(RaiseUnsupportedFormat());
}

QZ_EXPORT int32_t DateCompare(RuntimeObject* date, RuntimeObject* other) {
  // Nil sorts before every date, and two Nils are equal: for Nil against a date this is 0 - 1, or
  // -1.
  if (!date || !other) return (date != nullptr) - (other != nullptr);
  double a = ValueOf(date).GetTotalSeconds(), b = ValueOf(other).GetTotalSeconds();
  // Built from comparisons because a difference cast to an integer would lose fractions: dates
  // half a second apart would seem equal.
  return (a > b) - (a < b);
}

QZ_EXPORT uint8_t parseDate(stringStorage* text, RuntimeObject** date) {
  auto read = Object::Adopt(CreateInstance(DateClass()));
  // On failure the caller's variable is left alone.
  if (!read || !ValueOf(read.get()).ParseDate(string(text))) return 0;
  // The new date is in place before the old one is released at the end of the scope. The variable
  // must therefore hold null or a reference that it owns.
  auto before = Object::Adopt(std::exchange(*date, read.Detach()));
  return 1;
}
}  // namespace qz
