/*
 * Turns numbers into ASCII text and text into numbers on top of to_chars and from_chars, which
 * ignore the locale. FormatDecimal writes the text that udtoa then shortens. uatod tries the quick
 * ReadPlain first and leaves the rest to from_chars. RuntimeTypeOfNumeric walks a literal by
 * itself and asks uatod just how large a whole number is. The functions share no changing state,
 * so they can be called in any order.
 */
#include "strings/numbertext.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

namespace qz {
namespace {
// 20 characters hold the longest cases, "-9223372036854775808" and "18446744073709551615".
// to_chars writes no final null, so the end it returns bounds the text.
template <class Integer>
string ToText(Integer number) {
  char digits[20];
  char* end = std::to_chars(digits, std::end(digits), number).ptr;
  return {{digits, end}, kASCII};
}

bool IsDigit(char byte) { return byte >= '0' && byte <= '9'; }

// Steps over the sign at the beginning of a text, and tells whether it was a minus.
bool TakeSign(std::string_view& text) {
  bool negative = text.starts_with('-');
  if (negative || text.starts_with('+')) text.remove_prefix(1);
  return negative;
}
}  // namespace

string ultoa(int32_t number) { return ToText(number); }
string ulltoa(int64_t number) { return ToText(number); }
string uulltoa(uint64_t number) { return ToText(number); }

string ultohexa(uint32_t number) {
  char digits[8];
  for (int i = 7; i >= 0; --i, number >>= 4) digits[i] = "0123456789ABCDEF"[number & 15];
  return {{digits, 8}, kASCII};
}

int32_t uatol(std::string_view text) {
  // For a text of nothing but spaces the search returns npos, and min turns that into removing
  // them all.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  bool negative = TakeSign(text);
  uint32_t value = 0;
  for (char byte : text) {
    if (!IsDigit(byte)) break;
    value = value * 10 + (byte - '0');
  }
  return static_cast<int32_t>(negative ? -value : value);
}

// A number of up to 15 digits without an exponent, as most are: then both sides of the division are exact, and the
// result is the nearest double.
static std::optional<double> ReadPlain(std::string_view text) {
  static constexpr double kPowers[] = {1e0, 1e1, 1e2,  1e3,  1e4,  1e5,  1e6,  1e7,
                                       1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};
  uint64_t digits = 0;
  size_t at = 0, point = std::string_view::npos;
  for (; at < text.size(); ++at) {
    if (IsDigit(text[at]))
      digits = digits * 10 + static_cast<uint64_t>(text[at] - '0');
    else if (text[at] == '.' && point == text.npos)
      point = at;
    else
      break;
    // Ends long runs early: at most 17 characters have been taken by now, so the digits still fit
    // 64 bits.
    if (at > 15) return std::nullopt;
  }
  bool hasPoint = point != text.npos;
  // Left to from_chars: a text without digits, such as ".", more than 15 digits, and a number with
  // an exponent mark behind it.
  if (at == hasPoint || at - hasPoint > 15 || (at < text.size() && (text[at] | 0x20) == 'e')) return std::nullopt;
  // "12.34" ends at 5 with its point at 2, so 1234 is divided by the power for 5 - 2 - 1 = 2
  // digits.
  return static_cast<double>(digits) / kPowers[hasPoint ? at - point - 1 : 0];
}

double uatod(std::string_view text) {
  while (!text.empty() && (text[0] == ' ' || text[0] == '\t' || text[0] == '\n' || text[0] == '\r'))
    text.remove_prefix(1);
  bool negative = TakeSign(text);
  if (text.empty() || !(IsDigit(text[0]) || text[0] == '.')) return 0;  // from_chars also reads "nancy" as a number
  if (auto plain = ReadPlain(text)) return negative ? -*plain : *plain;
  double value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc::result_out_of_range) {
    // Too large or too small? Where the first digit stands, and the exponent, tell.
    std::string_view number(text.data(), end);
    size_t mark = std::min(number.find_first_of("eE"), number.size()), point = std::min(number.find('.'), mark);
    // Counts the places from the first digit that is not 0 to the point, then adds the exponent:
    // "1e400" gives 1 + 400, so it is infinite, and "1e-400" gives 1 - 400, so it is 0. The
    // exponent is read as a double, so even twenty digits of it do not overflow.
    double power = static_cast<double>(point) - static_cast<double>(number.find_first_not_of("0."));
    if (mark < number.size()) power += uatod(number.substr(mark + 1));
    value = power > 0 ? HUGE_VAL : 0;
  }
  return negative ? -value : value;
}

std::string FormatDecimal(double number, DecimalStyle style, int digits) {
  if (std::isnan(number)) return "NaN";
  if (std::isinf(number)) return number < 0 ? "-INF" : "INF";
  bool floating = style == DecimalStyle::kFloating;
  auto format = floating ? std::chars_format::scientific : std::chars_format::fixed;
  int precision = std::max(digits - floating, 0);
  char usual[384];  // up to 309 digits stand before the point
  // A sign, 309 digits, a point and 64 more make 375 characters, which fit the array. From 65
  // places on the string serves; it has at least 385 characters, more than the array, so max below
  // picks the size of the buffer in use.
  std::string unusual(precision > 64 ? precision + 320 : 0, '\0');
  char* begin = unusual.empty() ? usual : unusual.data();
  char* end = std::to_chars(begin, begin + std::max(sizeof usual, unusual.size()), number, format, precision).ptr;
  std::string text(begin, end);
  if (size_t exponent = text.find('e'); exponent != std::string::npos && text[exponent + 2] == '0')
    text.erase(exponent + 2, 1);  // "e+06"
  if (text.starts_with('-') && text.find_first_of("123456789") == std::string::npos) text.erase(0, 1);
  return text;
}

void DropLastZeros(std::string& decimal) {
  // Without this "100" would become "1". The text must have no exponent, because zeros at its end
  // would go too.
  if (decimal.find('.') == decimal.npos) return;
  decimal.resize(decimal.find_last_not_of('0') + 1);
  if (decimal.ends_with('.')) decimal.pop_back();
}

string udtoa(double number, bool scientificAllowed) {
  // NaN compares as false and takes the fixed way, where it has no point and stays whole.
  bool scientific = std::abs(number) > (scientificAllowed ? 1e6 : 1e79);  // the text has 80 characters at most
  if (scientific) return {FormatDecimal(number, DecimalStyle::kFloating, 7), kASCII};
  std::string text = FormatDecimal(number, DecimalStyle::kFixed, 7);
  DropLastZeros(text);
  return {text, kASCII};
}

// ---- Numbers in source text ----

namespace {
bool HasOnly(std::string_view text, std::string_view digits) { return text.find_first_not_of(digits) == text.npos; }

int32_t TypeOfPrefixed(std::string_view text) {  // "&hFF"
  std::string_view rest = text.substr(std::min<size_t>(2, text.size()));
  switch (text.size() > 1 ? text[1] | 0x20 : 0) {
    case 'h':
      // The bool becomes the type, 1 for an integer. An empty rest passes too, so "&h" alone is 1.
      return HasOnly(rest, "0123456789abcdefABCDEF");
    case 'o':
      return HasOnly(rest, "01234567");
    case 'b':
      return HasOnly(rest, "01");
  }
  return 0;
}
}  // namespace

QZ_EXPORT int32_t RuntimeTypeOfNumeric(stringStorage* literal) {
  std::string_view text = Bytes(literal);
  if (text.starts_with('&')) return TypeOfPrefixed(text);
  size_t at = 0, digits = 0;
  auto skipDigits = [&] {
    for (; at < text.size() && IsDigit(text[at]); ++at) ++digits;
  };
  skipDigits();
  bool isFloating = at < text.size() && text[at] == '.';
  if (isFloating) ++at, skipDigits();
  // Checked before the exponent is read, because its digits go into the same count and would make
  // ".e5" a number.
  if (digits == 0) return 0;
  if (at < text.size() && (text[at] | 0x20) == 'e') {
    isFloating = true;
    ++at;
    if (at < text.size() && (text[at] == '-' || text[at] == '+')) ++at;
    skipDigits();
  }
  if (at < text.size()) return 0;
  return isFloating || uatod(text) > INT32_MAX ? 2 : 1;
}
}  // namespace qz
