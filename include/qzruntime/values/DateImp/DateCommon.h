/* The Date class. A date and time of day as a clock on the wall shows them, and how far its zone is ahead of GMT. The
 * calendar is the Gregorian one everywhere, also for days before it was introduced.
 *
 * Getters of Nil answer 0 or the empty text, setters do nothing. Fields carry: 30 February is 1 March. */
#pragma once
#include "qzruntime/abi.h"

enum {
  kDateYear = 0,
  kDateMonth = 1,
  kDateDay = 2,
  kDateHour = 3,
  kDateMinute = 4,
  kDateSecond = 5,
  kDateDayOfWeek = 6, /* Sunday is 1. This and the next two are read-only */
  kDateDayOfYear = 7,
  kDateWeekOfYear = 8
};
/* What is set carries at the next question, so that a day and its month can be set in any order; but Day 0 is at once
 * the last day of the month before. */
QZ_EXPORT int32_t dateFieldGetter(RuntimeObject* date, intptr_t field);
QZ_EXPORT void dateFieldSetter(RuntimeObject* date, intptr_t field, int32_t value);

/* Lets carry at once what was set, for plug-ins. */
QZ_EXPORT void UpdateDate(RuntimeObject* date);

/* As the user writes them, in UTF-8. A kShortDate whose year has two digits there has four where parseDate would take
 * two for another century. */
enum { kShortDate = 0, kLongDate = 1, kAbbreviatedDate = 2, kShortTime = 3, kLongTime = 4 };
QZ_EXPORT stringStorage* dateStringGetter(RuntimeObject* date, intptr_t format);

/* Local seconds since 1 January 1904. What is set loses its fraction; but what lies only some millionths beside a whole
 * second, as days with a fraction do when they are multiplied, is that second. */
QZ_EXPORT double dateTotalSecondsGetter(RuntimeObject* date, intptr_t parameter);
QZ_EXPORT void dateTotalSecondsSetter(RuntimeObject* date, intptr_t parameter, double seconds);

/* In hours. Until it is set, it is what the system's zone has then. The hour that comes twice in autumn is taken for
 * the first one, except by a new Date, which is this moment. Setting it moves the time along: the date stays the same
 * moment. */
QZ_EXPORT double dateGMTOffsetGetter(RuntimeObject* date, intptr_t parameter);
QZ_EXPORT void dateGMTOffsetSetter(RuntimeObject* date, intptr_t parameter, double hours);

/* "2004-03-07", which leaves the time of day alone, and "2004-03-07 09:05:00". The time is what follows a blank, not a
 * T; without one it is midnight. Too few or too many "-" or ":" raise UnsupportedFormatException and change nothing. */
QZ_EXPORT stringStorage* dateSQLDateGetter(RuntimeObject* date, intptr_t parameter);
QZ_EXPORT void dateSQLDateSetter(RuntimeObject* date, intptr_t parameter, stringStorage* text);
QZ_EXPORT stringStorage* dateSQLDateTimeGetter(RuntimeObject* date, intptr_t parameter);
QZ_EXPORT void dateSQLDateTimeSetter(RuntimeObject* date, intptr_t parameter, stringStorage* text);

QZ_EXPORT void DateFinalizer(RuntimeObject* date); /* a date holds nothing that it would have to give back */

/* -1, 0 or 1. Nil comes first. */
QZ_EXPORT int32_t DateCompare(RuntimeObject* date, RuntimeObject* other);

/* Reads a date as the user writes it or the functions above do, and puts a new Date into the variable. Where there is
 * none: 0, and the variable stays as it is.
 *
 * "3/7/2004" is in March for some users and in July for others. So a field for a date takes any text, which this reads,
 * and shows the kShortDate of what was read. To tell the order in a label, show the kShortDate of 22 November. */
QZ_EXPORT uint8_t parseDate(stringStorage* text, RuntimeObject** date);
