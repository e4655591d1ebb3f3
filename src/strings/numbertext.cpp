#include "strings/numbertext.h"

#include <locale.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>

namespace qz {
namespace {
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
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  bool negative = TakeSign(text);
  uint32_t value = 0;
  for (char byte : text) {
    if (!IsDigit(byte)) break;
    value = value * 10 + (byte - '0');
  }
  return static_cast<int32_t>(negative ? -value : value);
}

double uatod(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\r"), text.size()));
  bool negative = TakeSign(text);
  if (text.empty() || !(IsDigit(text[0]) || text[0] == '.')) return 0;  // from_chars also reads "nancy" as a number
  double value = 0;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error == std::errc::result_out_of_range) {
    // Either too large or too small. Only the C library tells which: infinity or 0.
    static locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    value = strtod_l(std::string(text.data(), end).c_str(), nullptr, plain);
  }
  return negative ? -value : value;
}

std::string FormatDecimal(double number, DecimalStyle style, int digits) {
  if (std::isnan(number)) return "NaN";
  if (std::isinf(number)) return number < 0 ? "-INF" : "INF";
  bool floating = style == DecimalStyle::kFloating;
  auto format = floating ? std::chars_format::scientific : std::chars_format::fixed;
  int precision = std::max(digits - floating, 0);
  std::string text(precision + 320, '\0');  // up to 309 digits stand before the point
  char* end = std::to_chars(text.data(), text.data() + text.size(), number, format, precision).ptr;
  text.resize(end - text.data());
  if (size_t exponent = text.find('e'); exponent != std::string::npos && text[exponent + 2] == '0')
    text.erase(exponent + 2, 1);  // "e+06"
  if (text.starts_with('-') && text.find_first_of("123456789") == std::string::npos) text.erase(0, 1);
  return text;
}

string udtoa(double number, bool scientificAllowed) {
  bool scientific = std::abs(number) > (scientificAllowed ? 1e6 : 1e79);  // the text has 80 characters at most
  if (scientific) return {FormatDecimal(number, DecimalStyle::kFloating, 7), kASCII};
  std::string text = FormatDecimal(number, DecimalStyle::kFixed, 7);
  text.resize(text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.pop_back();
  return {text, kASCII};
}
}  // namespace qz
