/*
 * Checks the runtime's number functions against C++ values: conversions between floating point,
 * integers and currency, 64-bit arithmetic, mathematics at its limits, maximum and minimum, and
 * the random generator. Currency is an int64_t that counts ten-thousandths, so 1.5 is 15'000. The
 * tables concentrate on inputs where plain C++ would be undefined or where rounding shows. The Rnd
 * tests share one generator in the process, so each seeds it before drawing and ends with srnd(0),
 * which seeds it from the clock again.
 */
#include "qzruntime/runtime/numbers.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <vector>

#include "platform/clock.h"

namespace qz {
namespace {
constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();
constexpr int64_t kLowest = INT64_MIN;

// Fractions are cut towards zero and values out of range stop at the nearest limit, with two
// exceptions. A negative value becomes a uint32 by way of int32, so -2.9 gives the bits of -2,
// 0xFFFFFFFE, while as a uint64 it gives 0. NaN gives the lowest signed value, or the top bit
// alone in the unsigned types.
TEST(Numbers, FloatingPointTruncatesAndSaturates) {
  struct {
    double value;
    int32_t int32;
    uint32_t uint32;
    int64_t int64;
    uint64_t uint64;
  } cases[] = {
      {2.9, 2, 2, 2, 2},
      {-0.9, 0, 0, 0, 0},
      {-2.9, -2, 0xFFFFFFFE, -2, 0},
      {2147483647.5, INT32_MAX, 0x7FFFFFFF, 2147483647, 2147483647},
      {3e9, INT32_MAX, 3'000'000'000, 3'000'000'000, 3'000'000'000},
      {4294967295.9, INT32_MAX, UINT32_MAX, 4294967295, 4294967295},
      {-2147483648.9, INT32_MIN, 0x80000000, -2147483648, 0},
      {-5e9, INT32_MIN, 0x80000000, -5'000'000'000, 0},
      {0x1p63, INT32_MAX, UINT32_MAX, INT64_MAX, 1ull << 63},
      {0x1.8p63, INT32_MAX, UINT32_MAX, INT64_MAX, 3ull << 62},
      {-0x1p63, INT32_MIN, 0x80000000, kLowest, 0},
      {0x1p64, INT32_MAX, UINT32_MAX, INT64_MAX, UINT64_MAX},
      {kInfinity, INT32_MAX, UINT32_MAX, INT64_MAX, UINT64_MAX},
      {-kInfinity, INT32_MIN, 0x80000000, kLowest, 0},
      {kNaN, INT32_MIN, 0x80000000, kLowest, 1ull << 63},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.value);
    EXPECT_EQ(RuntimeCvtReal64ToSInt32(c.value), c.int32);
    EXPECT_EQ(RuntimeCvtReal64ToUInt32(c.value), c.uint32);
    EXPECT_EQ(RuntimeCvtReal64ToSInt64(c.value), c.int64);
    EXPECT_EQ(RuntimeCvtReal64ToUInt64(c.value), c.uint64);
    // A float can't hold some of these values: 2147483647.5 would round to 2147483648 and miss the
    // expected int64. The rows therefore hold only if the argument arrives as a double.
    EXPECT_EQ(RuntimeCvtReal32ToSInt32(c.value), c.int32);
    EXPECT_EQ(RuntimeCvtReal32ToUInt32(c.value), c.uint32);
    EXPECT_EQ(RuntimeCvtReal32ToSInt64(c.value), c.int64);
    EXPECT_EQ(RuntimeCvtReal32ToUInt64(c.value), c.uint64);
  }
}

// From 2^63 on, neighbouring doubles are 2048 apart. An addend of 1024 is thus exactly halfway and
// 1025 is just past it, which tells rounding to nearest from cutting off.
TEST(Numbers, LargeIntegersBecomeTheNearestReal64) {
  EXPECT_EQ(RuntimeCvtUInt64ToReal64(UINT64_MAX), 0x1p64);
  EXPECT_EQ(RuntimeCvtUInt64ToReal64((1ull << 63) + 1024), 0x1p63);  // halfway, to even
  EXPECT_EQ(RuntimeCvtUInt64ToReal64((1ull << 63) + 1025), 0x1p63 + 2048);
  EXPECT_EQ(RuntimeCvtSInt64ToReal64(kLowest), -0x1p63);
  EXPECT_EQ(RuntimeCvtUInt32ToReal64(UINT32_MAX), 4294967295.0);
}

// Digits past the fourth decimal are cut, not rounded: 1.23456 is 12345.6 units and gives 12'345.
// Yet 0.7 + 0.1 is slightly below 0.8 as a double and must still give 8'000, so the conversion has
// to forgive the error of binary fractions. 1.23459999, or 12345.9999 units, bounds how much it
// may forgive.
TEST(Numbers, FloatingPointBecomesCurrency) {
  struct {
    double value;
    int64_t want;
  } cases[] = {{1.5, 15'000},          {1.23456, 12'345},  {-1.23456, -12'345}, {1.23459999, 12'345},
               {19.99, 199'900},       {-19.99, -199'900}, {0.7 + 0.1, 8'000},  {0.00009, 0},
               {-0.00009, 0},          {1e-300, 0},        {1e300, INT64_MAX},  {-kInfinity, kLowest},
               {kInfinity, INT64_MAX}, {kNaN, kLowest}};
  for (auto& c : cases) EXPECT_EQ(RuntimeCvtReal64ToCurrency(c.value), c.want) << c.value;

  EXPECT_EQ(RuntimeCvtReal32ToCurrency(1.23456f), 12'345);
  // Each cent from -1000.00 to 1000.00 has to come out exact, though few of them have an exact
  // binary form. ASSERT stops at the first miss instead of reporting up to 200'001 of them.
  for (int32_t cents = -100'000; cents <= 100'000; ++cents) {
    ASSERT_EQ(RuntimeCvtReal64ToCurrency(cents / 100.0), cents * 100);
    ASSERT_EQ(RuntimeCvtReal32ToCurrency(cents / 100.0f), cents * 100);
  }
}

TEST(Numbers, CurrencyAndIntegersConvertBothWays) {
  EXPECT_EQ(RuntimeCvtSInt32ToCurrency(INT32_MIN), -21'474'836'480'000);
  EXPECT_EQ(RuntimeCvtUInt32ToCurrency(UINT32_MAX), 42'949'672'950'000);
  EXPECT_EQ(RuntimeCvtSInt64ToCurrency(-3), -30'000);
  // The product is taken modulo 2^64: (2^63 - 1) * 10'000 is 5'000 * 2^64 - 10'000, which leaves
  // -10'000.
  EXPECT_EQ(RuntimeCvtSInt64ToCurrency(INT64_MAX), -10'000);  // wraps
  EXPECT_EQ(RuntimeCvtUInt64ToCurrency(UINT64_MAX), -10'000);

  EXPECT_EQ(RuntimeCvtCurrencyToReal64(-15'000), -1.5);
  EXPECT_EQ(RuntimeCvtCurrencyToSInt32(-15'000), -1);
  EXPECT_EQ(RuntimeCvtCurrencyToUInt32(-15'000), UINT32_MAX);
  // Unlike the conversions from floating point, this one keeps the low 32 bits instead of stopping
  // at the limit: the whole part is 2^32 + 7, which leaves 7.
  EXPECT_EQ(RuntimeCvtCurrencyToSInt32((1ll << 32) * 10'000 + 70'000), 7);
  EXPECT_EQ(RuntimeCvtCurrencyToSInt64(kLowest), -922'337'203'685'477);
  EXPECT_EQ(RuntimeCvtCurrencyToUInt64(-15'000), UINT64_MAX);
}

// Quotients are cut towards zero and the remainder takes the sign of the dividend: -7 is 2 * -3 -
// 1. Division by zero gives 0 for quotient and remainder alike, and the lowest value divided by -1
// wraps to itself. Both are undefined for the operators of C++, so the functions must catch them
// first.
TEST(Numbers, Divide) {
  struct {
    int64_t a, b, quotient, remainder;
  } cases[] = {{-7, 2, -3, -1},          {7, -2, -3, 1}, {7, -1, -7, 0},    {kLowest, -1, kLowest, 0},
               {kLowest, 1, kLowest, 0}, {5, 0, 0, 0},   {kLowest, 0, 0, 0}};
  for (auto& c : cases) {
    EXPECT_EQ(RuntimeDivSInt64(c.a, c.b), c.quotient) << c.a << " / " << c.b;
    EXPECT_EQ(RuntimeModSInt64(c.a, c.b), c.remainder) << c.a << " / " << c.b;
  }
  EXPECT_EQ(RuntimeDivUInt64(UINT64_MAX, 2), UINT64_MAX >> 1);
  EXPECT_EQ(RuntimeModUInt64(UINT64_MAX, 10), 5u);
  EXPECT_EQ(RuntimeDivUInt64(5, 0), 0u);
  EXPECT_EQ(RuntimeModUInt64(5, 0), 0u);
}

TEST(Numbers, ProductsWrap) {
  EXPECT_EQ(RuntimeMulSInt64(-3, 4), -12);
  EXPECT_EQ(RuntimeMulSInt64(kLowest, -1), kLowest);
  EXPECT_EQ(RuntimeMulUInt64(UINT64_MAX, 2), UINT64_MAX - 1);
}

// A product is a * b / 10'000, cut towards zero. A million squared passes through 10^20, beyond
// int64_t, so the intermediate result needs more than 64 bits. A quotient keeps its whole part
// only: 5 / 2 gives 20'000, not 25'000. In the last row the quotient 2^63 times 10'000 is a
// multiple of 2^64, so it wraps to 0.
TEST(Numbers, MultiplyAndDivideCurrency) {
  struct {
    int64_t a, b, product, quotient;
  } cases[] = {{15'000, 20'000, 30'000, 0},
               {50'000, 20'000, 100'000, 20'000},
               {-1, 9'999, 0, 0},
               {10'000'000'000, 10'000'000'000, 10'000'000'000'000'000, 10'000},  // a million squared
               {10'000, 0, 0, 0},
               {kLowest, -1, 922'337'203'685'477, 0}};
  for (auto& c : cases) {
    EXPECT_EQ(RuntimeMulCurrency(c.a, c.b), c.product) << c.a << " * " << c.b;
    EXPECT_EQ(RuntimeDivCurrency(c.a, c.b), c.quotient) << c.a << " / " << c.b;
  }
}

TEST(Numbers, MathAtItsEdges) {
  // The bits are compared because NaN equals nothing, not even itself, and because the sign and
  // payload of the result matter here.
  EXPECT_EQ(std::bit_cast<uint64_t>(RuntimeACos(1.0000001)), 0x7FF8000000000000);
  EXPECT_EQ(std::bit_cast<uint64_t>(RuntimeASin(-1.0000001)), 0x7FF8000000000000);
  EXPECT_DOUBLE_EQ(RuntimeACos(-1), M_PI);
  EXPECT_DOUBLE_EQ(RuntimeATan2(1, -1), M_PI * 3 / 4);
  EXPECT_TRUE(std::isnan(RuntimeLog(-1)));
  // Halves go away from zero, not to the even neighbour: 2.5 gives 3 and -0.5 gives -1.
  EXPECT_EQ(RuntimeRound(2.5), 3);
  EXPECT_EQ(RuntimeRound(-0.5), -1);
  EXPECT_EQ(RuntimeSign(-0.0), 0);
  EXPECT_EQ(RuntimeSign(-1e-300), -1);
  EXPECT_EQ(RuntimeSign(kNaN), 0);
}

// Stands for an array of doubles: the record and the two operations that are asked for.
struct Doubles {
  // The array record points into this vector and at the table beside it, so a copied or moved
  // Doubles would still refer to the members of the old one.
  std::vector<double> elements;
  RuntimeArrayTable table{};
  RuntimeArray array{};
  explicit Doubles(std::vector<double> values) : elements(std::move(values)) {
    RuntimeArrayGetDouble get = [](RuntimeArray* array, int32_t i) {
      return reinterpret_cast<double*>(array->data)[i];
    };
    // The getter is stored under the general function type, so whoever calls it must cast it back
    // to RuntimeArrayGetDouble first.
    table.Get = reinterpret_cast<RuntimeFunction>(get);
    // Dimensions count from 1, the bounds in the record from 0.
    table.UBound = [](RuntimeArray* array, int32_t dimension) { return array->upperBounds[dimension - 1]; };
    // The upper bound is the last index, so an empty vector gives -1 and a loop up to it reads
    // nothing.
    array = {1, &table, reinterpret_cast<unsigned char*>(elements.data()), 1, 0, 0, {int32_t(elements.size()) - 1}};
  }
};

TEST(Numbers, MaxAndMin) {
  struct {
    double a, b;
    std::vector<double> more;
    double max, min;
  } cases[] = {{1, 2, {}, 2, 1}, {2, 1, {}, 2, 1}, {1, 2, {5, 3}, 5, 1}, {1, 2, {0, 1.5, -4}, 2, -4}};
  for (auto& c : cases) {
    Doubles more(c.more);
    EXPECT_EQ(RuntimeMax(c.a, c.b, &more.array), c.max);
    EXPECT_EQ(RuntimeMin(c.a, c.b, &more.array), c.min);
  }
  EXPECT_EQ(RuntimeMax(1, 2, nullptr), 2);
  EXPECT_EQ(RuntimeMin(1, 2, nullptr), 1);
}

TEST(Rnd, IsTheMinimalStandardGenerator) {
  srnd(1);
  EXPECT_EQ(rnd(), 16'807 / 0x1p31);
  // Starts at 1 because one number has been drawn already. After 10'000 draws srnd returns the
  // state that it replaces.
  for (int i = 1; i < 10'000; ++i) rnd();
  EXPECT_EQ(srnd(0), 1'043'618'065);  // its published check value
}

// 0.25 cut to an integer is 0, and 2147483647 and 4294967294 are multiples of the modulus 2^31 -
// 1. A state of 0 would stay 0 through every multiplication, so such seeds have to be moved off
// it.
TEST(Rnd, TakesAnySeed) {
  for (double seed : {0.25, -1.0, 2147483647.0, 4294967294.0, 1e300, -kInfinity, kNaN}) {
    srnd(seed);
    for (int i = 0; i < 3; ++i) {
      double number = rnd();
      EXPECT_TRUE(number > 0 && number < 1) << seed << " gives " << number;
    }
  }
  srnd(0);
}

// The top bit of the time is dropped, so 0x80000005 seeds like 5; what is left of 0x80000000 is 0,
// which is replaced by 1.
TEST(Rnd, WithoutASeedTakesTheClock) {
  struct {
    uint32_t dateTime;
    double seed;
  } cases[] = {{0x80000005, 5}, {0x80000000, 1}};
  for (auto& c : cases) {
    Clock::Test clock({}, c.dateTime);
    srnd(0);
    double number = rnd();
    srnd(c.seed);
    // With the first clock argument empty, srnd(0) passes over seven numbers, so its first draw
    // equals the eighth after the plain seed.
    for (int i = 0; i < 7; ++i) rnd();
    EXPECT_EQ(number, rnd()) << c.seed;
  }
  srnd(0);
}

// Both rounds have the same second, 5, and differ by one microsecond, so the finer clock has to
// influence the sequence too.
TEST(Rnd, DiffersInProgramsThatStartInOneSecond) {
  double numbers[2];
  for (int i : {0, 1}) {
    Clock::Test clock(std::chrono::microseconds(i), 5);
    srnd(0);
    numbers[i] = rnd();
  }
  EXPECT_NE(numbers[0], numbers[1]);
  srnd(0);
}
}  // namespace
}  // namespace qz
