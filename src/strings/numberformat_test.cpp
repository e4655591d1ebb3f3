/*
 * Holds the number functions to tables of inputs and the exact text or value each must give,
 * mostly through the entry points that pass raw storage. Format and Str cover writing; CDbl, Val
 * and CLong cover reading. Format and CDbl follow the user's locale, which the tests set through
 * LC_ALL with an Environment object, while Str and Val keep to the point.
 */
#include "strings/numberformat.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qzruntime/strings/numbertexts.h"
#include "strings/numbervalues.h"
#include "support/Environment.h"

namespace qz {
namespace {
std::string Format(double number, const char* format) {
  return std::string(string::Adopt(StringFormat(number, string(format).storage())).Bytes());
}
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }

// Ties go away from zero: 2.5 becomes "3", where rounding to even would give 2.
// 0.49999999999999994 must stay 0, though adding 0.5 and cutting the fraction would make it 1.
// With 20 places the digits of the stored double itself appear, so 0.1 ends in 555.
TEST(Format, LaysNumbersOut) {
  struct {
    double number;
    const char *format, *want;
  } cases[] = {
      {1234567.891, "#,##0.00", "1,234,567.89"},
      {1234567.891, "0", "1234568"},
      {1234567.891, "#,##0", "1,234,568"},
      {123456, "#,#", "123,456"},
      {0.5, "#.##", "0.5"},
      {1.5, "#.00", "1.50"},
      {5, "0,000", "0,005"},
      {1234, "#.##", "1234."},
      {1.23, "0.0.0", "1.23"},
      {0, "#", "0"},
      {0, "###", "0"},
      {-5, "#", "5"},
      {-5, "-#", "-5"},
      {5, "+#", "+5"},
      {-5, "+#", "-5"},
      {0, "+#", "0"},
      {-5, "#;(#)", "(5)"},
      {0, "#;(#);\\Z\\e\\r\\o", "Zero"},
      {5, "\\;#;-#", ";5"},
      {0.256, "#%", "26%"},
      {1234.5, "Scientific", "1.234500E+3"},
      {-0.00012, "scientific", "-1.200000E-4"},
      {1234.5, "0.00e-0", "1.23e3"},
      {0.0012, "0.0e0", "1.2e-3"},
      {12, "abc", ""},
      {12, "\\a\\b\\c", "abc"},
      {12, "\\", ""},
      {12, "", ""},
      {0.125, "0.00", "0.13"},
      {2.5, "0", "3"},
      {-2.5, "-0", "-3"},
      {1.005, "0.00", "1.01"},  // the double is a little less
      {1.15 * 0.7, "0.00", "0.81"},
      {-0.285, "-0%", "-29%"},
      {0.57 * 50, "0", "28"},  // as Round has it
      {0.49999999999999994, "0", "0"},
      {1250, "0.0e-0", "1.3e3"},
      {4503599627370494.5, "0", "4503599627370495"},
      {1152921504606846976, "0", "1152921504606846976"},
      {0.1, "0.00000000000000000000", "0.10000000000000000555"},
      {5e-324, "0.0e-0", "4.9e-324"},
  };
  for (auto& c : cases) EXPECT_EQ(Format(c.number, c.format), c.want) << c.number << " " << c.format;
  EXPECT_EQ(Format(1e300, "#").size(), 301u);
}

// NaN and INF take the place of digits, point, group marks and exponent, while the percent sign
// and escaped characters stay. NaN shows no sign even where the format has one; minus infinity
// picks the section for negative numbers.
TEST(Format, KeepsWhatStandsAroundNaNAndInfinity) {
  struct {
    double number;
    const char *format, *want;
  } cases[] = {{NAN, "#", "NaN"},
               {NAN, "0.00", "NaN"},
               {NAN, "-###,##0.00%", "NaN%"},
               {NAN, "000000", "NaN"},
               {NAN, ".00", "NaN"},
               {NAN, "0.0E+00\\ \\k\\g", "NaN kg"},
               {INFINITY, "+0.00", "+INF"},
               {INFINITY, "Scientific", "INF"},
               {-INFINITY, "-0.00", "-INF"},
               {-INFINITY, "0.00;(0.00)", "(INF)"}};
  for (auto& c : cases) EXPECT_EQ(Format(c.number, c.format), c.want) << c.number << " " << c.format;
}

TEST(Format, FollowsTheUser) {
  Environment user("LC_ALL", "de_DE.UTF-8");
  EXPECT_EQ(Format(1234.5, "#,##0.00"), "1.234,50");
  EXPECT_EQ(localizedDoubleStr(1.5).Bytes(), "1,5");
  EXPECT_EQ(Take(StringStrDouble(1.5)), "1.5");
  EXPECT_EQ(runCDbl(string("1.234,5").storage()), 1234.5);
  for (const char* arabic : {"ar_EG", "ar_JO"}) {
    Environment other("LC_ALL", arabic);
    string group, decimal, date, time;
    GetDigitSeparators(&group, &decimal, &date, &time);
    EXPECT_EQ((group + decimal + date + time).Bytes(), ",./:") << arabic;
  }
  Environment swiss("LC_ALL", "de_CH");
  // The result keeps the encoding of the format where its characters allow that. Swiss digits are
  // grouped by U+2019, three bytes in UTF-8, so the next result is UTF-8.
  EXPECT_EQ(string::Adopt(StringFormat(1, string("0", kUnknownEncoding).storage())).Encoding(), kUnknownEncoding);
  string formatted = string::Adopt(StringFormat(1234, string("#,##0").storage()));
  // The literal is split because a hex escape takes in all hex digits that follow: "\x99234" would
  // be one escape.
  EXPECT_EQ(formatted.Bytes(),
            "1\xE2\x80\x99"
            "234");
  EXPECT_EQ(formatted.Encoding(), kUTF8);
}

// The group mark must fit the encoding of the format: in ISO Latin 1 it is the single byte A0, the
// no-break space. CDbl then has to read the same bytes back.
TEST(Format, WritesFrenchAmountsInOldEncodings) {
  constexpr uint32_t kISOLatin1 = 0x201;
  Environment user("LC_ALL", "fr_FR");
  const string amount = string::Adopt(StringFormat(1234.5, string("#,##0.00", kISOLatin1).storage()));
  EXPECT_EQ(amount.Encoding(), kISOLatin1);
  EXPECT_EQ(amount.Bytes(),
            "1\xA0"
            "234,50");
  EXPECT_EQ(runCDbl(amount.storage()), 1234.5);
}

// The locale and the digits around a mark decide what it means. In de_DE "1.234" is 1234, but
// "12.50" is 12.5 and "0.125" stays a fraction. In de_CH the comma does not group, so "1,234" is
// 1.234. Reading stops at what does not fit: "1 1/2" gives 1.
TEST(CDbl, ReadsWhatPeopleType) {
  struct {
    const char *locale, *text;
    double want;
  } cases[] = {{"fr_FR", "1 234,56", 1234.56},
               {"fr_FR", "1\u00A0234\u202F567,5", 1234567.5},
               {"fr_FR", "1234.56", 1234.56},
               {"pl_PL", "-1 234,56 zł", -1234.56},
               {"ru_RU", " 1 234 567,5", 1234567.5},
               {"fr_FR", "1 1/2", 1},
               {"sv_SE", "\u22121 234,56", -1234.56},
               {"he_IL", "\u200E-1,234.56\u200F", -1234.56},
               {"de_AT", "1.234.567,5", 1234567.5},
               {"de_DE", "12.50", 12.5},
               {"de_DE", "0.125", 0.125},
               {"en_US", "12,50", 12.5},
               {"en_US", "1,234", 1234},
               {"de_CH", "12,50", 12.5},
               {"de_CH", "1,234", 1.234},
               {"de_DE", "1.234", 1234},
               {"de_DE", "1.234.567", 1234567},
               {"de_CH", "1'234.56", 1234.56},
               {"de_CH", "1’234.56", 1234.56},
               {"de_DE", "1.234,56", 1234.56},
               {"de_DE", "1 234,56", 1},
               {"C", "1,234.56", 1234.56},
               {"C", "1'234", 1},
               {"ar_EG", "١٬٢٣٤٫٥٦", 1234.56},
               {"fa_IR", "۱۲۳۴٫۵۶", 1234.56},
               {"hi_IN", "१,२३४.५", 1234.5},
               {"ja_JP", "－１，２３４．５", -1234.5},
               {"ja_JP", "円", 0},
               {"C", "12\xFF", 12}};
  for (auto& c : cases) {
    Environment user("LC_ALL", c.locale);
    EXPECT_EQ(runCDbl(string(c.text, kUTF8).storage()), c.want) << c.locale << ": " << c.text;
    // The same text in UTF-16 must give the same value, even the one with a stray FF byte.
    EXPECT_EQ(runCDbl(string(c.text, kUTF8).GetUTF16String().storage()), c.want) << c.locale << ": " << c.text;
  }
}

// Seven significant digits turn 123456.789 into "123456.8". One million itself is still plain;
// 1000001 is the first whole number with an exponent.
TEST(Str, WritesSevenDigits) {
  struct {
    double number;
    const char* want;
  } cases[] = {{1234.5, "1234.5"},
               {2, "2"},
               {0, "0"},
               {-0.0, "0"},
               {1.0 / 3, "0.3333333"},
               {1e6, "1000000"},
               {1000001, "1.000001e+6"},
               {1234567, "1.234567e+6"},
               {1e7, "1.000000e+7"},
               {-1.5, "-1.5"},
               {0.00001, "0.00001"},
               {0.000001, "1.000000e-6"},
               {123456.789, "123456.8"},
               {INFINITY, "INF"},
               {NAN, "NaN"}};
  for (auto& c : cases) EXPECT_EQ(Take(StringStrDouble(c.number)), c.want) << c.number;
  EXPECT_EQ(Take(StringStrUInt64(~uint64_t{0})), "18446744073709551615");
  EXPECT_EQ(Take(StringStrInt32(INT32_MIN)), "-2147483648");
  // The width of the type bounds the digits: -1 is "FF" in 8 bits and eight F in 32. In octal, 32
  // bits make ten digits of three bits and a leading one of two, hence the 3.
  EXPECT_EQ(Take(RuntimeHexInt8(-1)), "FF");
  EXPECT_EQ(Take(RuntimeHex(-1)), "FFFFFFFF");
  EXPECT_EQ(Take(RuntimeOct(-1)), "37777777777");
  EXPECT_EQ(Take(RuntimeBinInt64(5)), "101");
  EXPECT_EQ(Take(RuntimeHexDouble(255.9)), "FF");
}

// Value and failure are separate: "12abc" fails but still gives 12. Trailing spaces fail behind
// plain digits and pass behind an exponent, and "&h" without digits is a 0 that does not fail.
TEST(Val, ReadsWhatIsThere) {
  struct {
    const char* text;
    double value;
    bool failed;
  } cases[] = {
      {"&hFF", 255, false}, {"&hFFFFFFFF", -1, false}, {"&b101", 5, false}, {"&o17", 15, false}, {"&x1", 0, true},
      {"&", 0, true},       {"&h", 0, false},          {"&hZ", 35, false},  {"&b102", 2, true},  {" 12", 12, false},
      {"-12", -12, false},  {"+.5", 0.5, false},       {"1.", 1, false},    {".e5", 0, false},   {"1,2,3", 1, false},
      {"1e+", 1, false},    {"1e5 ", 1e5, false},      {"12 ", 12, true},   {"1.5 ", 1.5, true}, {"-", 0, true},
      {".", 0, true},       {"1e", 1, true},           {"e5", 0, true},     {",5", 0, true},     {"", 0, true},
      {" \t", 0, true},     {"12abc", 12, true}};
  for (auto& c : cases) {
    unsigned char failed;
    EXPECT_EQ(StringValHelper(string(c.text).storage(), &failed), c.value) << c.text;
    EXPECT_EQ(failed, c.failed) << c.text;
  }
  EXPECT_EQ(StringVal(string("42").GetUTF16String().storage()), 42);
  EXPECT_EQ(runCDbl(string("1,234.5").storage()), 1234.5);
}

// CLong keeps 64 bits, so "&hFFFFFFFF" is 4294967295, where Val gives -1. It takes a minus but
// neither a plus nor leading spaces, and stops at the first digit outside the base: "&b12" is 1.
TEST(CLong, ReadsAllBits) {
  struct {
    const char* text;
    int64_t value;
  } cases[] = {{"-42", -42},
               {"+42", 0},
               {" 42", 0},
               {"42abc", 42},
               {"&hFFFFFFFFFFFFFFFF", -1},
               {"&hFFFFFFFF", 4294967295},
               {"&b12", 1},
               {"&q1", 0},
               {"&", 0},
               {"", 0},
               {"9223372036854775807", INT64_MAX}};
  for (auto& c : cases) EXPECT_EQ(runCLong(string(c.text).storage()), c.value) << c.text;
}
}  // namespace
}  // namespace qz
