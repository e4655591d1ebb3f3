/*
 * Checks how DateText writes dates and times for the user's locale, and how ReadDate, ReadTime and
 * ReadMoment read them back. The locale comes from environment variables that each test sets, and
 * today from a Clock::Test, on which short and missing years depend. The tests go from fixed texts
 * to round trips through many locales, then to tables of handwritten input, where refusing a text
 * counts as much as reading it. The last one bounds the time that a long text may take.
 */
#include "platform/datetexts.h"

#include <gtest/gtest.h>

#include <ctime>
#include <vector>

#include "platform/clock.h"
#include "support/Environment.h"

namespace qz {
namespace {
constexpr int64_t kDay = 86400;
// Days count from 1 January 1904: 36525 of them lead to 1 January 2004, and 31 + 29 + 6 more to 7
// March.
constexpr int64_t kSunday = 36591 * kDay;  // 7 March 2004

TEST(DateTexts, FollowTheUser) {
  struct {
    const char* locale;
    // Indexed by DateTextForm, from kShortDate to kLongTime, so the order here has to follow that
    // of the enumerators.
    const char* texts[5];
  } cases[] = {{"C", {"3/7/04", "Sunday, March 7, 2004", "Sun, Mar 7, 2004", "9:05 AM", "9:05:08 AM"}},
               {"POSIX", {"3/7/04", "Sunday, March 7, 2004", "Sun, Mar 7, 2004", "9:05 AM", "9:05:08 AM"}},
               {"de_DE.UTF-8@euro", {"07.03.04", "Sonntag, 7. März 2004", "So., 7. März 2004", "09:05", "09:05:08"}},
               {"es_ES", {"7/3/04", "domingo, 7 de marzo de 2004", "dom, 7 mar 2004", "9:05", "9:05:08"}},
               {"sr_RS", {"7.3.04.", "недеља, 7. март 2004.", "нед, 7. мар 2004.", "09:05", "09:05:08"}},
               {"sr_RS.UTF-8@latin", {"7.3.04.", "nedelja, 7. mart 2004.", "ned, 7. mar 2004.", "09:05", "09:05:08"}},
               {"ja_JP", {"2004/03/07", "2004年3月7日日曜日", "2004年3月7日(日)", "9:05", "9:05:08"}}};
  for (auto& c : cases) {
    Environment locale("LC_ALL", c.locale);
    // 32708 seconds are 9:05:08: the single digits show which locales pad the hour with a zero.
    for (int form = kShortDate; form <= kLongTime; ++form)
      EXPECT_EQ(DateText(kSunday + 32708, static_cast<DateTextForm>(form)), c.texts[form]) << c.locale;
  }
  {
    // An overlong name that fits no locale has to end in the same text as "C".
    Environment absurd("LC_ALL", std::string(500, 'a').c_str());
    EXPECT_EQ(DateText(kSunday, kShortDate), "3/7/04");
  }
  Environment all("LC_ALL", ""), time("LC_TIME", "de_DE"), language("LANG", "es_ES");
  // LC_TIME decides over LANG: in Spanish this would be 7/3/04.
  EXPECT_EQ(DateText(kSunday, kShortDate), "07.03.04");
  // With today in 2004, two digits stand for 1925 to 2024. So 1925 can be written as 25, while
  // 1924 and 2025 need all four digits, or they would be read back a century off.
  Clock::Test clock({}, kSunday);
  EXPECT_EQ(DateText(7671 * kDay, kShortDate), "01.01.25");
  EXPECT_EQ(DateText(7305 * kDay, kShortDate), "01.01.1924") << "\"24\" is in 2024";
  EXPECT_EQ(DateText((36525 + 7671) * kDay, kShortDate), "01.01.2025");
  // The day before the Gregorian calendar began, 15 October 1582. Its rules are carried on
  // backwards, without the jump to the Julian 4 October.
  EXPECT_EQ(DateText(-117321 * kDay, kLongDate), "Donnerstag, 14. Oktober 1582");
}

// What DateText writes has to give the same number when it is read under the same locale, whatever
// order, script or digits that one uses.
TEST(DateTexts, AreReadAgain) {
  Clock::Test clock({}, kSunday);
  for (const char* name : {"C",     "en_GB", "de_DE", "fr_FR", "es_ES",       "it_IT", "ca_ES", "sv_SE",
                           "ru_RU", "ja_JP", "zh_CN", "da_DK", "ko_KR",       "ar_EG", "ar_JO", "he_IL",
                           "hu_HU", "th_TH", "tr_TR", "el_GR", "sr_RS@latin", "fi_FI", "vi_VN", "fr_CA"}) {
    Environment locale("LC_ALL", name);
    std::vector<int64_t> days;
    // Steps of five days through a year meet each month and, as 5 and 7 share no factor, each
    // weekday.
    for (int i = 0; i < 366; i += 5) days.push_back(kSunday + i * kDay);
    // Steps of about ten years, from 1913 to 2094, also reach years that two digits can't tell, on
    // both sides of the range around today.
    for (int year = -90; year < 100; year += 10) days.push_back(kSunday + year * 366 * kDay);
    for (int hour = 0; hour < 24; ++hour) {
      // Five minutes and seven seconds past each hour, so midnight and noon are among them, where
      // a 12-hour clock writes 12.
      const int64_t time = hour * 3600 + 307;
      EXPECT_EQ(ReadTime(DateText(time, kLongTime)), time) << name << ": " << DateText(time, kLongTime);
      // The short form has no seconds, so the 7 are lost on the way: 0:05:07 comes back as 300,
      // not 307.
      EXPECT_EQ(ReadTime(DateText(time, kShortTime)), time - 7) << name << ": " << DateText(time, kShortTime);
      for (DateTextForm form : {kShortDate, kLongDate, kAbbreviatedDate}) {
        const std::string text = DateText(kSunday, form) + " " + DateText(time, kLongTime);
        EXPECT_EQ(ReadMoment(text), kSunday + time) << name << ": " << text;
      }
    }
    // ReadDate has to give the bare day also where a time follows, here 47108 seconds, which is
    // 13:05.
    for (int64_t day : days)
      for (DateTextForm form : {kShortDate, kLongDate, kAbbreviatedDate})
        for (const std::string& text : {DateText(day, form), DateText(day, form) + " " + DateText(47108, kShortTime)})
          EXPECT_EQ(ReadDate(text), day) << name << ": " << text;
  }
}

// The locale settles the order of day and month: 3/7 is 7 March in "C", as 7/3 is in Sweden. A
// missing year is that of the clock. A text that could mean two dates, such as "7 jui 04", or a
// day that doesn't exist, such as 2/30/2004, is refused and not guessed at.
TEST(DateTexts, ReadWhatPeopleWrite) {
  Clock::Test clock({}, kSunday);
  // Stands for a refusal. It can't be mistaken for a date, as those are whole multiples of kDay.
  constexpr int64_t kNone = -1;
  struct {
    const char *locale, *text;
    int64_t want;
  } cases[] = {
      {"C", " 3-7-2004 ", kSunday},
      {"C", "2004-03-07 10:30", kSunday},
      {"C", "7 MARCH 2004", kSunday},
      {"C", "mar.7", kSunday},
      {"C", "3/7", kSunday},
      {"C", "Feb 29, 2004", kSunday - 7 * kDay},
      {"C", "1/1/24", (36525 + 7305) * kDay},
      {"C", "1/1/25", 7671 * kDay},
      {"de_DE", "7.3.2004", kSunday},
      {"de_DE", "2004-03-07", kSunday},
      {"de_DE", "7. mär 04", kSunday},
      {"de_DE", "7. Mrz 04", kSunday},
      {"de_AT", "7. Mrz. 2004", kSunday},
      {"de_AT", "7. Januar 2004", kSunday - 60 * kDay},
      {"de_AT", "7. Jan 04", kSunday - 60 * kDay},
      {"de_AT", "7. Jänner 2004", kSunday - 60 * kDay},
      {"fr_FR", "7 jui 04", kNone},  // June or July
      {"fr_FR", "7e mars 2004", kSunday},
      {"fr_FR", "1er mars 2004", kSunday - 6 * kDay},
      {"es_ES", "7º de marzo de 2004", kSunday},
      {"C", "March 7th, 2004", kSunday},
      {"C", "3rd of March", kNone},
      {"zh_CN", "2004年3月7日", kSunday},
      {"zh_CN", "3月7日", kSunday},
      {"zh_CN", "3/7/2004", kSunday},
      {"tr_TR", "7 MART 2004", kSunday},
      {"tr_TR", "7 KASIM 2003", kSunday - 121 * kDay},
      {"tr_TR", "7 HAZİRAN 2003", kSunday - 274 * kDay},
      {"el_GR", "7 ΜΑΡΤΙΟΥ 2004", kSunday},
      {"sv_SE", "7/3 2004", kSunday},
      {"sv_SE", "7/3", kSunday},
      {"sv_SE", "2004-03-07", kSunday},
      {"sv_SE", "04-03-07", kSunday},
      {"sv_SE", "7/3-04", kSunday},
      {"sv_SE", "7 mars 04", kSunday},
      {"sv_SE", "den 7 mars 2004", kSunday},
      {"en_ZA", "7/3/2004", kSunday},
      {"en_ZA", "31/12/03", kSunday - 67 * kDay},
      {"fr_CA", "07/03/04", kSunday},
      {"hu_HU", "7/3/04", kSunday},
      {"hu_HU", "04. márc. 7.", kSunday},
      {"ja_JP", "04/3/7", kSunday},
      {"fi_FI", "4.3.7", 37683 * kDay},  // no year 7
      {"fr_FR", "7 fevrier 2004", kSunday - 29 * kDay},
      {"tr_TR", "7 Kasim 2003", kSunday - 121 * kDay},
      {"vi_VN", "ngày 7 tháng 3 năm 2004", kSunday},
      {"zh_CN", "2004年3月7号", kSunday},
      {"ru_RU", "7 марта 2004 года", kSunday},
      {"C", "7th of March 2004", kSunday},
      {"C", "Sales of March 2004: 7", kNone},
      {"C", "Sun Mar 7 10:00:00 2004", kSunday},
      {"C", "Mar 7 10:00:00 +0100", kSunday},
      {"C", "", kNone},
      {"C", "March", kNone},
      {"C", "March 2050", kNone},
      {"C", "3/2050", kNone},
      {"C", "7", kNone},
      {"C", "13/7/2004", kNone},
      {"C", "2/30/2004", kNone},
      {"C", "3/7/2004/1", kNone},
      {"C", "3/7/99999999999", kNone},
      {"C", "Ma 7, 2004", kNone},
      {"C", "March 7 or 8", kNone},
      {"C", "3/7/2004 \xFF\xC3", kSunday},
  };
  for (auto& c : cases) {
    Environment locale("LC_ALL", c.locale);
    // A refusal becomes kNone here, so that one comparison serves both kinds of rows.
    EXPECT_EQ(ReadDate(c.text).value_or(kNone), c.want) << c.text;
  }
}

TEST(DateTexts, ReadTheTimeBehindADate) {
  Clock::Test clock({}, kSunday);
  // 32700 seconds are 9:05, and half a day more makes 21:05, so a missed PM shows as exactly
  // twelve hours.
  constexpr int64_t kNone = -1, kMorning = kSunday + 32700, kEvening = kMorning + kDay / 2;
  struct {
    const char *locale, *text;
    int64_t want;
  } cases[] = {{"en_US", "3/7/2004 9:05 PM", kEvening},
               {"en_US", "Sunday, March 7, 2004 at 9:05 p.m.", kEvening},
               {"en_US", "3/7/2004 9:05pm", kEvening},
               {"en_US", "3/7/2004 12:05 AM", kSunday + 300},
               {"en_US", "3/7/2004 12:05 PM", kSunday + kDay / 2 + 300},
               {"en_US", "3/7/2004 21:05 PM", kEvening},
               {"en_US", "3/7/2004 21:05 AM", kNone},
               {"de_DE", "7.3.2004 21:05", kEvening},
               {"de_DE", "7. März 2004 um 9:05", kMorning},
               {"de_DE", "7.3.2004", kSunday},
               {"de_DE", "7.3.2004 25:61", kNone},
               {"de_DE", "7.3.2004 9:60", kNone},
               {"de_DE", "7.3.2004 9:05:60", kNone},
               {"de_DE", "7.3.2004 9:05 abends", kNone},
               {"de_DE", "9:05", kNone},
               {"de_DE", "2004-03-07T21:05:00", kEvening},
               {"de_DE", "Sun Mar 7 10:00:00 2004", kNone},
               {"fi_FI", "7.3.2004 21.05", kEvening},
               {"fi_FI", "7.3.2004 25.61", kNone},
               {"fi_FI", "7.3.04", kSunday},
               {"ko_KR", "2004. 3. 7. 오후 9:05", kEvening},
               {"zh_TW", "2004/3/7 晚上9:05", kEvening},
               {"fr_CA", "2004-03-07 21 h 05", kEvening}};
  for (auto& c : cases) {
    Environment locale("LC_ALL", c.locale);
    EXPECT_EQ(ReadMoment(c.text).value_or(kNone), c.want) << c.locale << ": " << c.text;
  }
}

// Each sentence offers a weekday and a time but no date, so a reader that tries again at every
// word would take far too long on 100,000 bytes.
TEST(DateTexts, RefuseAPageAtOnce) {
  std::string page;
  while (page.size() < 100'000) page += "Tuesday at 9:05 is too late. ";
  // This counts the processor time of the process, so that other programs on a busy machine don't
  // make the test fail.
  const clock_t begin = clock();
  EXPECT_FALSE(ReadMoment(page));
  // The division drops the fraction: anything below two full seconds passes.
  EXPECT_LT((clock() - begin) / CLOCKS_PER_SEC, 2);
}
}  // namespace
}  // namespace qz
