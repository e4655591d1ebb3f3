/*
 * Writes numbers as text, either by a pattern or in a plain form with a limited number of digits.
 * For a pattern, SelectFormatSection picks the part for the sign, and Formatter reads that part
 * twice: first to count its places, then to fill them from digits already rounded. FormatNumber
 * works in UTF-8 around this and afterwards sees to the encoding that the caller's format had. The
 * user's separators come from the platform; the remaining functions put them into plain numbers or
 * hand them out.
 */
#include "strings/numberformat.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <string>

#include "platform/datetexts.h"
#include "platform/locale.h"
#include "strings/StringUtils.h"
#include "strings/TextEncodingUtil.h"
#include "strings/bytetext.h"
#include "strings/numbertext.h"
#include "strings/unicode.h"

namespace qz {
namespace {
// The section for positive numbers, negative ones or zero.
std::string_view SelectFormatSection(int sign, std::string_view format) {
  if (ustrcmpi(format, "Scientific") == 0) return "-#.000000E+";
  std::array<std::string_view, 3> sections;
  size_t count = 0, begin = 0, at = 0;
  // Stops at the second semicolon, so the third section takes all the rest. An escaped semicolon
  // separates nothing.
  for (; at < format.size() && count < 2; ++at) {
    if (format[at] == '\\')
      ++at;
    else if (format[at] == ';')
      sections[count++] = format.substr(begin, at - begin), begin = at + 1;
  }
  sections[count++] = format.substr(begin);
  // A missing section falls back to the first, but one that is there and empty is used: by "0;"
  // negative numbers show nothing.
  if (sign < 0 && count > 1) return sections[1];
  return sign == 0 && count > 2 ? sections[2] : sections[0];
}

// To so many places, halves away from zero as Round does: the nearest double to what will be shown. 1.005 becomes 1.01,
// and 1.15 * 0.7 becomes 0.81, though both doubles are a little less; so the last of their 16 digits doesn't count.
// Without places it is what Round answers.
double Rounded(double number, int places) {
  const long double power = std::pow(10.0L, places), units = number * power;
  // Written with a negation so that NaN returns here too.
  if (!(units < 0x1p53L)) return number;  // all of its digits are shown
  // For 1.005 and two places, units is about 100.49999999999999; adding 1e-13 lifts it over 100.5,
  // and it rounds to 101. The cap keeps the addition from growing with large numbers until it
  // changes digits that count.
  const long double inexact = places ? std::min(units * 1e-15L, 0.01L) : 0;
  return static_cast<double>(std::round(units + inexact) / power);
}

class Formatter {
 public:
  Formatter(double number, std::string_view section) : section_(section), number_(number) {
    // Has to come first: the number of places, and with it the rounding, depends on what the
    // section contains. `number_` keeps the sign, while the digits are made without it.
    Survey();
    number = Rounded(std::abs(number), PlacesOf(std::abs(number)));
    WriteDigits(hasPercent_ ? number * 100 : number);
  }

  // Good for one call, as it moves its text out and leaves its counters where they ended.
  // Characters without a meaning here are dropped unless a backslash stands before them.
  std::string Run() {
    for (size_t at = 0; at < section_.size(); ++at) {
      char c = section_[at];
      if (c == '\\') {
        if (++at >= section_.size()) break;
        size_t end = AdvanceUTF8(section_, at, 1);
        out_ += section_.substr(at, end - at);
        // The escaped character may have several bytes; the loop itself adds the last step.
        at = end - 1;
      } else if (c == '#' || c == '0') {
        Place(c == '0');
      } else if (c == '.') {
        // Only the first point counts, and infinity and NaN have none.
        if (inFraction_ || !std::isfinite(number_)) continue;
        out_ += separators_.decimal;
        inFraction_ = true;
        place_ = 0;
      } else if (c == '+' || c == '-') {
        // The sign shows only where the section asks for it: -5 by "#" gives "5", by "-#" it gives
        // "-5". Zero gets neither sign.
        if (number_ < 0) out_ += '-';
        if (c == '+' && number_ > 0) out_ += '+';
      } else if (c == '%' || c == '(' || c == ')') {
        out_ += c;
      } else if ((c == 'E' || c == 'e') && hasExponent_) {
        at += Exponent(c, at + 1 < section_.size() ? section_[at + 1] : 0);
      }
    }
    return std::move(out_);
  }

 private:
  // Must skip the same escapes as Run, or the places counted here wouldn't be those filled there.
  void Survey() {
    bool fraction = false, exponent = false;
    for (size_t at = 0; at < section_.size(); ++at) switch (section_[at]) {
        case '\\':
          ++at;
          break;
        case '#':
        case '0':
          // Places behind the exponent's letter don't belong to the digits.
          if (!exponent) ++(fraction ? fractionPlaces_ : integerPlaces_);
          break;
        case '.':
          fraction = true;
          break;
        case '%':
          hasPercent_ = true;
          break;
        case ',':
          isGrouped_ = true;
          break;
        case 'E':
        case 'e':
          exponent = hasExponent_ = true;
      }
  }

  int PlacesOf(double number) const {  // how many behind its point will be shown
    // A percentage shows two places more of the number itself: 0.125 by "0%" is rounded to 0.13
    // first and then shown as 13%.
    if (!hasExponent_) return fractionPlaces_ + (hasPercent_ ? 2 : 0);
    // Can be negative: 1234 by "#.00E+" gives 2 - 3 = -1, so it is rounded to tens, 1230.
    return number > 0 && std::isfinite(number) ? fractionPlaces_ - static_cast<int>(std::floor(std::log10(number))) : 0;
  }

  void WriteDigits(double number) {
    text_ = hasExponent_ ? FormatDecimal(number, DecimalStyle::kFloating, fractionPlaces_ + 1)
                         : FormatDecimal(number, DecimalStyle::kFixed, fractionPlaces_);
    size_t e = text_.find('e');
    if (e != text_.npos) exponent_ = text_.substr(e + 1), text_.resize(e);
    // Place puts zeros back where the section has a '0'; a '#' leaves them out.
    DropLastZeros(text_);
    // Without a point, find answers npos, and the place is behind the last digit.
    point_ = static_cast<int>(std::min(text_.find('.'), text_.size()));
  }

  void Place(bool always) {
    if (exponentShown_) return;
    if (!std::isfinite(number_)) {  // "NaN" has no places; it stands at the first one
      if (!std::exchange(digitsShown_, true)) out_ += text_;
      return;
    }
    // Index into text_. By "000" the number 7 starts at 1 - 3 = -2, so two zeros come before it.
    // By "#" the number 1234 starts at 3, and the loop below first shows the three digits before
    // that.
    int at = (inFraction_ ? point_ + 1 : point_ - integerPlaces_) + place_;
    if (!inFraction_ && place_ == 0)  // digits without a place of their own come with the first one
      for (int extra = 0; extra < at; ++extra) Digit(extra, true);
    Digit(at, always);
    ++place_;
  }

  void Digit(int at, bool always) {  // shows it, or a zero where there is none and one is asked for
    bool isThere = at >= 0 && at < static_cast<int>(text_.size());
    if (!isThere && !always) return;
    // Counts from the point to the left: in 1234 the "2" has three digits from itself to the
    // point, so a separator goes before it. digitsShown_ prevents one at the very front, as in
    // 123.
    if (isGrouped_ && !inFraction_ && digitsShown_ && (point_ - at) % 3 == 0) out_ += separators_.group;
    out_ += isThere ? text_[static_cast<size_t>(at)] : '0';
    digitsShown_ = true;
  }

  size_t Exponent(char letter, char sign) {  // answers how many characters it takes besides
    exponentShown_ = true;
    if (!exponent_.empty()) out_ += letter;
    // "E-" shows a sign only for negative exponents; otherwise a plus stays.
    out_ += sign == '-' && exponent_.starts_with('+') ? exponent_.substr(1) : exponent_;
    // The sign behind the letter is used up here, or Run would take it for the sign of the number.
    return sign == '+' || sign == '-';
  }

  std::string_view section_;
  double number_;
  const NumberSeparators& separators_ = UserNumberSeparators();
  int integerPlaces_ = 0, fractionPlaces_ = 0;
  bool hasPercent_ = false, isGrouped_ = false, hasExponent_ = false;
  std::string text_, exponent_;  // the digits with their point
  int point_ = 0;                // where it stands, or would
  int place_ = 0;                // how many places of this part came already
  bool inFraction_ = false, digitsShown_ = false, exponentShown_ = false;
  std::string out_;
};
}  // namespace

string FormatNumber(double number, const string& format) {
  bool isASCII = format.ContainsOnlyASCII();
  string spec = isASCII ? format : ConvertText(format, EncodingToRead(format), kUTF8);
  // NaN compares false both times and so counts as zero, as does -0.0.
  int sign = (number > 0) - (number < 0);
  std::string text = Formatter(number, SelectFormatSection(sign, spec.Bytes())).Run();
  bool isPlain = ContainsOnlyLowBytes(text.data(), text.size());
  if (isPlain && format.Encoding() == kUnknownEncoding) return {text, kUnknownEncoding};
  // High bytes can come from the user's separators even if the format is ASCII, and then the label
  // has to be kUTF8.
  string made(text, isPlain && format.Encoding() == kASCII ? kASCII : kUTF8);
  if (format.Encoding() != kASCII) (void)ConvertWhole(made, format.Encoding());  // unless that lacks a separator
  return made;
}

bool HasPercentSign(const string& format) {
  const std::string_view text = format.Bytes();
  for (size_t at = 0; at < text.size(); ++at) {
    if (text[at] == '%') return true;
    // An escaped percent sign is only text and doesn't scale the number.
    if (text[at] == '\\') ++at;
  }
  return false;
}

string doubleStr(double number, NumberForm form, int digits) {
  double size = std::abs(number);
  if (form == NumberForm::kAutomatic) {
    // Whole numbers up to a million fit an int32_t easily. NaN fails the comparison and goes on to
    // the fixed form.
    if (size <= 1e6 && number == std::trunc(number)) return ultoa(static_cast<int32_t>(number));
    form = size > 1e6 || size < 1e-5 ? NumberForm::kFloating : NumberForm::kFixed;
  }
  if (form == NumberForm::kFloating) return {FormatDecimal(number, DecimalStyle::kFloating, digits), kASCII};
  // Turns a count of digits into places behind the point: with 7 digits, 123.4 has three before it
  // and keeps 4.
  for (double power = 1; size >= power && digits > 0; power *= 10) --digits;
  std::string text = FormatDecimal(number, DecimalStyle::kFixed, digits);
  DropLastZeros(text);
  return {text, kASCII};
}

string WithUsersSeparator(const string& text) {
  const std::string& decimal = UserNumberSeparators().decimal;
  size_t point = text.Bytes().find('.');
  if (decimal == "." || point == text.Bytes().npos) return text;
  std::string localized(text.Bytes());
  // The user's separator may be longer than one byte, hence the replacement in a copy.
  localized.replace(point, 1, decimal);
  return {localized, ContainsOnlyLowBytes(localized.data(), localized.size()) ? kASCII : kUTF8};
}

string localizedDoubleStr(double number) { return WithUsersSeparator(doubleStr(number)); }

void GetDigitSeparators(string* group, string* decimal, string* date, string* time) {
  auto set = [](string* to, std::string_view text) {
    if (to) *to = string(text, kUTF8);
  };
  set(group, UserNumberSeparators().group);
  set(decimal, UserNumberSeparators().decimal);
  // `set` would bear null as well; asking first spares looking up a separator nobody wants.
  if (date) set(date, SeparatorIn(kShortDate));
  if (time) set(time, SeparatorIn(kShortTime));
}
}  // namespace qz
