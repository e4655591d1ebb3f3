#include "database/values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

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
  EXPECT_EQ(CompareValues(Make<int32_t>(kDBInteger, 2), Make(kDBDouble, 2.0)), 0);
  EXPECT_EQ(HashOf(Make<int32_t>(kDBInteger, 2)), HashOf(Make(kDBDouble, 2.0)));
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
      {Make<int64_t>(kDBCurrency, 123'400), kDBEqual, "12.34", true},
      {Make(kDBDouble, 0.1), kDBEqual, "0.10000000000000001", true},
      {Make<uint8_t>(kDBBoolean, 1), kDBEqual, "TRUE", true},
      {Moment(kDBDate, 2003, 12, 31), kDBGreaterOrEqual, "2004-1-1", false},
      {Moment(kDBDate, 2004, 1, 1), kDBGreaterOrEqual, "2004-1-1 0:00:00", true},
      {Moment(kDBTimestamp, 2004, 1, 1, 9, 5, 0), kDBGreater, "2004-01-01 09:04:59", true},
      {Moment(kDBTime, 9, 5, 0), kDBEqual, "9:05", true},
      {Moment(kDBDate, 2004, 1, 1), kDBNotEqual, "soon", false},
      {{kDBText, "abc"}, kDBLike, "a%c", true},
      {{kDBText, "abbc"}, kDBLike, "a_c", false},
      {{kDBText, "Abc"}, kDBNotLike, "a%", true},
      {{kDBText, std::string(100'000, 'a')}, kDBLike, "%a%a%a%a%a%a%a%a%b", false},
  };
  for (auto& c : cases)
    EXPECT_EQ(Meets(c.value, c.operation, kDBNoFold, c.text), c.want) << c.operation << " " << c.text;
  EXPECT_TRUE(Meets(Held{kDBText, "Abc"}, kDBEqual, kDBUpper, "ABC"));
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
  for (int64_t amount : {INT64_MAX, INT64_MIN + 1, int64_t{1}, int64_t{-10'000}, int64_t{0}})
    EXPECT_EQ(CurrencyIn(TextOf(Make(kDBCurrency, amount))), amount);
  EXPECT_EQ(CurrencyIn("1.23456"), 12'345);
  EXPECT_EQ(CurrencyIn("1e3"), 10'000'000);
}
}  // namespace
}  // namespace qz::database
