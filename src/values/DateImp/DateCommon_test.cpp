/*
 * Tests the Date class through its exported functions: SQL texts in and out, order, carrying,
 * parsing, Nil and the property table. Most results are compared as SQL texts, which show all six
 * fields at once. Tests that depend on the current time or the locale set these themselves.
 */
#include "values/DateImp/DateCommon.h"

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Environment.h"

namespace qz {
namespace {
std::string SQL(const Object& date) { return string::Adopt(dateSQLDateTimeGetter(date.get(), 0)).CString(); }

// The date setter keeps 01:02:03, while the one with a time replaces it, with midnight if none is
// given. Fields out of range carry: 30 February 2004 is 1 March, and hour 24 makes it 2 March. In
// the row of zeros, month 0 of year 0 is December of year -1, and its day 0 is 30 November.
TEST(Date, ReadsSQLTexts) {
  constexpr auto kDate = dateSQLDateSetter, kDateTime = dateSQLDateTimeSetter;
  struct {
    decltype(&dateSQLDateSetter) set;  // on 31 January 1999, 1:02:03
    const char *text, *want;           // null: refused
  } cases[] = {
      {kDate, "2004-3-7", "2004-03-07 01:02:03"},
      {kDate, "2004-03-07 10:11:12", "2004-03-07 01:02:03"},
      {kDate, "2004-02-30", "2004-03-01 01:02:03"},
      {kDate, "2004/03/07", nullptr},
      {kDate, "2004-03-07-1", nullptr},
      {kDate, "", nullptr},
      {kDateTime, "2004-03-07", "2004-03-07 00:00:00"},
      {kDateTime, "2004-03-07 10:11:12 +0100", "2004-03-07 10:11:12"},
      {kDateTime, "2004-02-30 24:00:00", "2004-03-02 00:00:00"},
      {kDateTime, "0000-00-00 00:00:00", "-0001-11-30 00:00:00"},
      {kDateTime, "2004-03-07 10:11", nullptr},
      {kDateTime, "10:11:12", nullptr},
  };
  for (auto& c : cases) {
    // A fresh date for each case, so a refused text can be seen to have changed nothing.
    Object date = ConstructDate(1999, 1, 31, 1, 2, 3);
    std::string raised = Caught([&] { c.set(date.get(), 0, string(c.text).storage()); });
    EXPECT_EQ(SQL(date), c.want ? c.want : "1999-01-31 01:02:03") << c.text;
    EXPECT_EQ(raised, c.want ? "" : "UnsupportedFormatException") << c.text;
  }
}

TEST(Date, GoesToDatabasesAndBack) {
  // 36591 days after 1 January 1904 is 7 March 2004, and 32700 seconds are 09:05:00. The first
  // check takes its date from this.
  Clock::Test clock({}, 36591 * 86400LL + 32700);
  EXPECT_EQ(SQL(ConstructDate(0, 0, 0, 10, 30, 0)), "2004-03-07 10:30:00");
  EXPECT_EQ(SQL(ConstructDate(2004, 2, 29, 0, 0, 0)), "2004-02-29 00:00:00");
  EXPECT_EQ(MTDateToDBDate(dbDateToMTDate("2004-02-29").get()).Bytes(), "2004-02-29 00:00:00");
  EXPECT_EQ(MTDateToDBDate(nullptr).Bytes(), "0000-00-00 00:00:00");
  // Collects the one alert that the Nil on the line above caused.
  EXPECT_EQ(TakeAlerts().size(), 1u);
  EXPECT_EQ(Caught([] { EXPECT_FALSE(dbDateToMTDate("yesterday")); }), "UnsupportedFormatException");
}

TEST(Date, IsOrdered) {
  // One second apart, the smallest step that ConstructDate can make.
  Object early = ConstructDate(2004, 3, 7, 0, 0, 0), late = ConstructDate(2004, 3, 7, 0, 0, 1);
  EXPECT_EQ(DateCompare(early.get(), late.get()), -1);
  EXPECT_EQ(DateCompare(late.get(), early.get()), 1);
  EXPECT_EQ(DateCompare(late.get(), late.get()), 0);
  EXPECT_EQ(DateCompare(nullptr, early.get()), -1);
  EXPECT_EQ(DateCompare(early.get(), nullptr), 1);
  EXPECT_EQ(DateCompare(nullptr, nullptr), 0);
}

TEST(Date, CarriesWhenItIsToldTo) {
  Object date = ConstructDate(2004, 1, 31, 0, 0, 0);
  dateFieldSetter(date.get(), 1, 2);
  // Turns 31 February into a day in March, so the 5 set next falls in March. Without this call the
  // month would still be February.
  UpdateDate(date.get());
  dateFieldSetter(date.get(), 2, 5);
  EXPECT_EQ(SQL(date), "2004-03-05 00:00:00");
}

TEST(Date, IsReadIntoAVariable) {
  // Fixes the locale, because the order of month and day in "3/7/2003" depends on it.
  Environment locale("LC_ALL", "C");
  RuntimeObject* variable = nullptr;
  EXPECT_FALSE(parseDate(string("soon").storage(), &variable));
  EXPECT_FALSE(variable);
  EXPECT_TRUE(parseDate(string("3/7/2003").storage(), &variable));
  // Reads into a variable that already holds a date, which parseDate has to replace and release.
  EXPECT_TRUE(parseDate(string("March 7, 2004").storage(), &variable));
  EXPECT_EQ(SQL(Object::Adopt(variable)), "2004-03-07 00:00:00");
}

TEST(Date, NilHasNoValue) {
  dateFieldSetter(nullptr, 0, 2004);
  // The text may be null as well, since the setter returns before looking at it.
  dateSQLDateSetter(nullptr, 0, nullptr);
  UpdateDate(nullptr);
  EXPECT_EQ(dateFieldGetter(nullptr, 0), 0);
  EXPECT_EQ(dateTotalSecondsGetter(nullptr, 0), 0);
  EXPECT_FALSE(dateStringGetter(nullptr, 0));
  EXPECT_FALSE(dateSQLDateTimeGetter(nullptr, 0));
}

TEST(Date, PropertiesHaveTheirFields) {
  Object date = ConstructDate(2004, 3, 7, 9, 5, 8);
  std::string values;
  // The first nine properties are the Integer ones, which the cast below depends on; those after
  // them return texts or doubles. Inserting or moving a property among them changes this test.
  for (int i = 0; i < 9; ++i) {
    const RuntimePropertyEntry& property = date->runtimeClass->properties[i];
    auto get = reinterpret_cast<int32_t (*)(RuntimeObject*, intptr_t)>(property.getter);
    values += std::string(Bytes(property.key)) + std::to_string(get(date.get(), property.parameter)) + " ";
  }
  // 7 March 2004 is a Sunday, day 1 of its week, and day 31 + 29 + 7 = 67 of the year. With weeks
  // starting on Sunday and 1 January in week 1, it opens week 11.
  EXPECT_EQ(values,
            "Year%i4%2004 Month%i4%3 Day%i4%7 Hour%i4%9 Minute%i4%5 Second%i4%8 DayOfWeek%i4%1 DayOfYear%i4%67 "
            "WeekOfYear%i4%11 ");
}
}  // namespace
}  // namespace qz
