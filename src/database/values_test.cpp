#include "database/values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "strings/TextEncodingUtil.h"

namespace qz::database {
namespace {
struct Held {
  uint8_t type;
  std::string data;
  operator Value() const { return {type, data}; }
};
template <class T>
Held Make(uint8_t type, const T& value) {
  return {type, std::string(reinterpret_cast<const char*>(&value), sizeof value)};
}
template <class... Parts>
Held Moment(uint8_t type, Parts... parts) {
  return Make(type, std::array{static_cast<int16_t>(parts)...});
}

TEST(Values, HaveOneOrder) {
  std::vector<Held> ascending = {
      {kDBNull, ""},
      Make<uint8_t>(kDBBoolean, 0),
      Make<uint8_t>(kDBBoolean, 1),
      Make(kDBDouble, std::nan("")),
      Make(kDBInt64, INT64_MIN),
      Make<int32_t>(kDBInteger, -2),
      Make(kDBDouble, -1.5),
      Make(kDBDouble, -0.0),
      Make<int64_t>(kDBCurrency, 5000),
      Make<int16_t>(kDBSmallInt, 2),
      Make(kDBFloat, 2.5f),
      Make(kDBInt64, INT64_MAX - 1),
      Make(kDBInt64, INT64_MAX),
      Moment(kDBTime, 9, 5, 0),
      Moment(kDBTime, 9, 5, 1),
      Moment(kDBDate, 2004, 3, 7),
      Moment(kDBTimestamp, 2004, 3, 7, 9, 5, 0),
      Moment(kDBDate, 2004, 3, 8),
      {kDBText, ""},
      {kDBText, "A"},
      {kDBLongText, "a"},
      {kDBText, "a long text"},
      {kDBText, "a long text with more"},
      {kDBText, "B"},
      {kDBBinary, "a"},
      {kDBBinary, "b"},
  };
  for (size_t i = 0; i < ascending.size(); ++i)
    for (size_t j = 0; j < ascending.size(); ++j) {
      const Value a = ascending[i], b = ascending[j];
      EXPECT_EQ(CompareValues(a, b), (i > j) - (i < j)) << i << " and " << j;
      EXPECT_TRUE(MarkOf(a) == MarkOf(b) || (MarkOf(a) < MarkOf(b)) == (i < j)) << i << " and " << j;
    }
  const std::pair<Held, Held> equals[] = {{Make<int32_t>(kDBInteger, 2), Make(kDBDouble, 2.0)},
                                          {Make(kDBFloat, 19.99f), Make(kDBDouble, 19.99)}};
  for (auto& [a, b] : equals) {
    EXPECT_EQ(CompareValues(a, b), 0) << TextOf(a).Bytes();
    EXPECT_EQ(HashOf(a), HashOf(b)) << TextOf(a).Bytes();
  }
}

TEST(Values, MeetConditions) {
  struct {
    Held value;
    int32_t operation;
    const char* text;
    bool want;
  } cases[] = {
      {{kDBNull, ""}, kDBEqual, "", false},
      {{kDBNull, ""}, kDBNotEqual, "1", false},
      {{kDBNull, ""}, kDBIsNull, "", true},
      {Make<int32_t>(kDBInteger, 5), kDBLess, "5.5", true},
      {Make(kDBInt64, INT64_MAX), kDBEqual, "9223372036854775807", true},
      {Make(kDBInt64, INT64_MAX), kDBEqual, "9223372036854775806", false},
      {Make(kDBInt64, INT64_MAX), kDBLess, "9223372036854775807.1", true},
      {Make<int32_t>(kDBInteger, -2), kDBGreater, "-2.00001", true},
      {Make<int32_t>(kDBInteger, 1'500'000), kDBEqual, "1.500000e+6", true},
      {Make<int64_t>(kDBCurrency, 123'400), kDBEqual, "12.34", true},
      {Make<int64_t>(kDBCurrency, 123'400), kDBLess, "12.34001", true},
      {Make(kDBFloat, 0.1f), kDBEqual, "0.1", true},
      {Make(kDBDouble, std::nan("")), kDBEqual, "5", false},
      {Make(kDBDouble, 0.1), kDBEqual, "0.10000000000000001", true},
      {Make<uint8_t>(kDBBoolean, 1), kDBEqual, "TRUE", true},
      {Make<uint8_t>(kDBBoolean, 1), kDBEqual, "1", true},
      {Make<uint8_t>(kDBBoolean, 0), kDBNotEqual, "0", false},
      {Make<uint8_t>(kDBBoolean, 0), kDBEqual, "no", false},
      {Make<int32_t>(kDBInteger, 1), kDBEqual, "true", true},
      {Make<int32_t>(kDBInteger, 0), kDBEqual, "True", false},
      {Moment(kDBDate, 2003, 12, 31), kDBGreaterOrEqual, "2004-1-1", false},
      {Moment(kDBDate, 2004, 1, 1), kDBGreaterOrEqual, "2004-1-1 0:00:00", true},
      {Moment(kDBTimestamp, 2004, 1, 1, 9, 5, 0), kDBGreater, "2004-01-01 09:04:59", true},
      {Moment(kDBTime, 9, 5, 0), kDBEqual, "9:05", true},
      {Moment(kDBDate, 2004, 1, 1), kDBNotEqual, "soon", false},
      {{kDBText, "abc"}, kDBLike, "a%c", true},
      {{kDBText, "abbc"}, kDBLike, "a_c", false},
      {{kDBText, "K\xC3\xB6ln"}, kDBLike, "%K_ln", true},
      {{kDBText, "K\x9Aln"}, kDBLike, "K_ln", true},
      {{kDBText, "Abc"}, kDBNotLike, "a%", true},
      {{kDBText, std::string(100'000, 'a')}, kDBLike, "%a%a%a%a%a%a%a%a%b", false},
  };
  for (auto& c : cases)
    EXPECT_EQ(Meets(c.value, c.operation, kDBNoFold, c.text), c.want) << c.operation << " " << c.text;
  EXPECT_TRUE(Meets(Held{kDBText, "Abc"}, kDBEqual, kDBUpper, "ABC"));
  EXPECT_TRUE(Meets(Held{kDBText, "\xC3\x8ELE"}, kDBEqual, kDBUpper, "\xC3\x8ELE"));
  EXPECT_TRUE(Meets(Held{kDBLongText, "\xC3\x8ELE"}, kDBEqual, kDBLower, "\xC3\xAEle"));
}

TEST(Values, AsText) {
  struct {
    Held value;
    const char* want;
  } cases[] = {{Make<int64_t>(kDBCurrency, -123'400), "-12.34"},
               {Moment(kDBDate, 2004, 3, 7), "2004-03-07"},
               {Moment(kDBTimestamp, 2004, 3, 7, 9, 5, 0), "2004-03-07 09:05:00"},
               {Moment(kDBTime, 9, 5, 10), "09:05:10"},
               {Make<uint8_t>(kDBBoolean, 1), "true"},
               {{kDBPicture, "x"}, ""}};
  for (auto& c : cases) EXPECT_EQ(TextOf(c.value).Bytes(), c.want);
  for (int64_t amount : {INT64_MAX, INT64_MIN, int64_t{1}, int64_t{-10'000}, int64_t{0}})
    EXPECT_EQ(CurrencyIn(TextOf(Make(kDBCurrency, amount))), amount);
  for (double number :
       {0.1, 1234567.0, 0.29, 1.2345678901234567e-5, 5e-324, 1.7976931348623157e308, -0.0, HUGE_VAL, 1.0 / 3}) {
    EXPECT_EQ(DoubleIn(TextOf(number)), number);
    EXPECT_EQ(DoubleIn(ExactTextOf(number * 1.1)), number * 1.1);
    const auto single = static_cast<float>(number);
    EXPECT_EQ(static_cast<float>(DoubleIn(TextOf(Make(kDBFloat, single)))), single);
  }
  EXPECT_TRUE(std::isnan(DoubleIn(TextOf(std::nan("")))));
  std::pair<double, const char*> const written[] = {{100'000, "100000"},
                                                    {1234567.89, "1234567.89"},
                                                    {-123456789.12, "-123456789.12"},
                                                    {999'999'999'999'999, "999999999999999"},
                                                    {1e20, "1e+20"},
                                                    {0.000001, "0.000001"},
                                                    {-1.25e-15, "-0.00000000000000125"},
                                                    {59.97, "59.97"},
                                                    {24 * 1.1, "26.4"},
                                                    {50 - 49.9, "0.1"},
                                                    {459.85 - 458.46, "1.39"},
                                                    {173.45 - 163.46, "9.99"},
                                                    {1.00005000000001, "1.00005000000001"},
                                                    {2.0 / 3, "0.6666666666666666"},
                                                    {-0.0, "0"}};
  for (auto& [number, text] : written) EXPECT_EQ(TextOf(Make(kDBDouble, number)).Bytes(), text);
  std::pair<float, const char*> const singles[] = {
      {19.99f, "19.99"}, {24.95f, "24.95"}, {123456.79f, "123456.79"}, {16777216, "16777216"}, {1e10f, "10000000000"}};
  for (auto& [number, text] : singles) EXPECT_EQ(TextOf(Make(kDBFloat, number)).Bytes(), text);
}

TEST(Values, AreNumbersInTexts) {
  struct {
    const char* text;
    double number;
    int64_t whole, currency;
  } cases[] = {
      {"", 0, 0, 0},
      {"none", 0, 0, 0},
      {".", 0, 0, 0},
      {" \t+12.50 EUR", 12.5, 12, 125'000},
      {"-.5", -0.5, 0, -5'000},
      {"1.23456", 1.23456, 1, 12'345},
      {"1.2.3", 1.2, 1, 12'000},
      {"1.234567e+6", 1'234'567, 1'234'567, 12'345'670'000},
      {"-25E-1x", -2.5, -2, -25'000},
      {"3e", 3, 3, 30'000},
      {"3e+-1", 3, 3, 30'000},
      {"0.28999999999999998002", 0.29, 0, 2'900},
      {"9007199254740993", 9007199254740992, 9007199254740993, INT64_MAX},
      {"9223372036854775807.9", 0x1p63, INT64_MAX, INT64_MAX},
      {"-92233720368547758080", -92233720368547758080.0, INT64_MIN, INT64_MIN},
      {"123456789012345.67891", 123456789012345.67891, 123456789012345, 1234567890123456789},
      {"1e99999999999", HUGE_VAL, INT64_MAX, INT64_MAX},
      {"1e-99999999999", 0, 0, 0},
      {"0e99999999999", 0, 0, 0},
      {"-INF", -HUGE_VAL, INT64_MIN, INT64_MIN},
      {"&hFF", 255, 255, 2'550'000},
      {"TRUE", 1, 1, 10'000},
  };
  for (auto& c : cases) {
    EXPECT_EQ(DoubleIn(c.text), c.number) << c.text;
    EXPECT_EQ(IntegerIn(c.text), c.whole) << c.text;
    EXPECT_EQ(CurrencyIn(c.text), c.currency) << c.text;
  }
  EXPECT_EQ(IntegerIn(ConvertText("42", kASCII, kUTF16)), 42);
}

TEST(Values, AreLabelledWhereTheyAreUTF8) {
  struct {
    Held value;
    uint32_t want;
  } cases[] = {{{kDBText, "Koeln"}, kUTF8},
               {{kDBLongText, "K\xC3\xB6ln"}, kUTF8},
               {{kDBChar, "K\x9Aln"}, kUnknownEncoding},
               {{kDBText, "K\xC3"}, kUnknownEncoding},
               {{kDBLongBinary, "Koeln"}, kUnknownEncoding}};
  for (auto& c : cases) EXPECT_EQ(TextOf(c.value).Encoding(), c.want) << c.value.data;
}
}  // namespace
}  // namespace qz::database
