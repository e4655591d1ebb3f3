/*
 * Checks each conversion against fixed tables, with most weight on the edges: limits of the
 * integer types, wrapping, texts that break off, values outside the range of a double, and
 * negative numbers that round to zero. Writing and reading are tested apart, so a failing row
 * points to one direction. The expected texts are exact, down to the length of the exponent.
 */
#include "strings/numbertext.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "qzruntime/strings/numbertexts.h"

namespace qz {
namespace {
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

TEST(NumberText, WritesIntegers) {
  EXPECT_EQ(ultoa(INT32_MIN).Bytes(), "-2147483648");
  EXPECT_EQ(ulltoa(INT64_MIN).Bytes(), "-9223372036854775808");
  EXPECT_EQ(ulltoa(0).Bytes(), "0");
  EXPECT_EQ(uulltoa(UINT64_MAX).Bytes(), "18446744073709551615");
  EXPECT_EQ(ultohexa(0x1234ABCD).Bytes(), "1234ABCD");
  EXPECT_EQ(ultohexa(255).Bytes(), "000000FF");
  EXPECT_EQ(ultoa(7).Encoding(), kASCII);
}

TEST(NumberText, ReadsIntegers) {
  // The last two rows are views into longer literals: the "3" and the "1" behind their ends must
  // not be read. 99999999999 leaves 1215752191 once 23 times 2^32 is taken off.
  struct {
    std::string_view text;
    int32_t want;
  } cases[] = {{"", 0},
               {" ", 0},
               {" -12x", -12},
               {"+7", 7},
               {"+-7", 0},
               {"- 7", 0},
               {"\t7", 0},
               {"-2147483648", INT32_MIN},
               {"2147483648", INT32_MIN},  // wraps
               {"99999999999", 1215752191},
               {std::string_view("123", 2), 12},
               {std::string_view(" -1", 2), 0}};
  for (auto& c : cases) EXPECT_EQ(uatol(c.text), c.want) << c.text;
}

TEST(NumberText, ReadsDoubles) {
  // large is 1e399 and small is 1e-400, though their many zeros alone suggest the opposite. The
  // place of the first digit and the exponent have to be weighed together.
  std::string zeros(500, '0'), large = "0." + zeros + "1e900", small = "1" + zeros + "e-900";
  struct {
    std::string_view text;
    double want;
  } cases[] = {{"", 0},
               {"12abc", 12},
               {" \t\r\n-1.5e3 ", -1500},
               {"+.5", .5},
               {"1.", 1},
               {".e5", 0},
               {"1e", 1},
               {"1e+", 1},
               {"1,5", 1},
               {"+-1", 0},
               {"0x10", 0},
               {"Nancy", 0},
               {"-info", 0},
               {"4.9e-324", 4.9e-324},
               {"1e400", kInfinity},
               {"-1.5e400", -kInfinity},
               {"1e-400", 0},
               {"1e-99999999999999999999", 0},
               {large, kInfinity},
               {small, 0},
               {std::string_view("1234", 2), 12}};
  for (auto& c : cases) EXPECT_EQ(uatod(c.text), c.want) << c.text;
}

TEST(NumberText, FormatDecimalHasTwoStyles) {
  // 9.96 to one digit carries into the exponent and becomes "1e+1". -0.0012 keeps its minus in
  // floating style but loses it in fixed style, where one place leaves just zeros.
  struct {
    double number;
    int digits;
    const char *floating, *fixed;
  } cases[] = {{1234.5, 7, "1.234500e+3", "1234.5000000"},
               {-1500, 3, "-1.50e+3", "-1500.000"},
               {0.00012345, 2, "1.2e-4", "0.00"},
               {-0.0012, 1, "-1e-3", "0.0"},
               {-0.0, 2, "0.0e+0", "0.00"},
               {9.96, 1, "1e+1", "10.0"},
               {kNaN, 3, "NaN", "NaN"},
               {-kInfinity, 3, "-INF", "-INF"}};
  for (auto& c : cases) {
    EXPECT_EQ(FormatDecimal(c.number, DecimalStyle::kFloating, c.digits), c.floating);
    EXPECT_EQ(FormatDecimal(c.number, DecimalStyle::kFixed, c.digits), c.fixed);
  }
  EXPECT_EQ(FormatDecimal(-1e100, DecimalStyle::kFloating, 1), "-1e+100");
  constexpr double kLargest = std::numeric_limits<double>::max();
  // A sign, 309 digits, a point and 50 places make 361 characters, still within the array that
  // FormatDecimal uses up to 64 places.
  EXPECT_EQ(FormatDecimal(-kLargest, DecimalStyle::kFixed, 50).size(), 1 + 309 + 1 + 50u);
}

TEST(NumberText, WritesDoubles) {
  struct {
    double number;
    bool scientificAllowed;
    const char* want;
  } cases[] = {{2.5, true, "2.5"},          {3, false, "3"},
               {-0.0, false, "0"},          {0.1, false, "0.1"},
               {-100, false, "-100"},       {-0.00000001, false, "0"},
               {1e6, true, "1000000"},      {1234567, true, "1.234567e+6"},
               {1234567, false, "1234567"}, {-1e300, false, "-1.000000e+300"},
               {kInfinity, false, "INF"}};
  for (auto& c : cases) EXPECT_EQ(udtoa(c.number, c.scientificAllowed).Bytes(), c.want);
  // A minus and 79 digits; the seven zeros behind the point are dropped together with the point.
  EXPECT_EQ(udtoa(-9.9e78, false).Length(), 80u);
}

TEST(TypeOfNumeric, TellsLiterals) {
  // A sign is no part of a literal, so "-1" has type 0.
  struct {
    const char* text;
    int type;
  } cases[] = {{"12", 1},  {"2147483647", 1}, {"2147483648", 2}, {"1.5", 2},   {"1.", 2}, {".5", 2},    {".", 0},
               {"1e3", 2}, {"&hFF", 1},       {"&hFG", 0},       {"&b102", 0}, {"-1", 0}, {"12abc", 0}, {"", 0}};
  for (auto& c : cases) EXPECT_EQ(RuntimeTypeOfNumeric(string(c.text).storage()), c.type) << c.text;
}
}  // namespace
}  // namespace qz
