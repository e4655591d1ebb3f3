/*
 * Connects the exported text and number functions to the shared conversions. Reading goes through
 * StringValHelper, which brings the text to a readable encoding, and Value, which tells prefixed
 * numbers from decimal ones; runCDbl first has the user's way of writing turned into plain digits.
 * runCLong reads by itself, to keep 64 bits. The writing functions detach their result, so the
 * caller owns it and has to release it.
 */
#include "strings/numbervalues.h"

#include <charconv>

#include "platform/locale.h"
#include "qzruntime/runtime/numbers.h"
#include "qzruntime/strings/numbertexts.h"
#include "strings/TextEncodingUtil.h"
#include "strings/comparison.h"
#include "strings/lettercase.h"
#include "strings/numberformat.h"
#include "strings/numbertext.h"

namespace qz {
namespace {
bool IsSpace(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsExponentMark(char c) { return c == 'e' || c == 'E' || c == 'd' || c == 'D'; }

// 16 for "&h", 8 for "&o", 2 for "&b", otherwise 0.
uint32_t BaseOf(std::string_view text) {
  if (text.size() < 2) return 0;
  // Setting this bit makes a capital letter small, so "&HFF" works as well. The callers have
  // already checked the "&".
  char letter = static_cast<char>(text[1] | 0x20);
  return letter == 'h' ? 16 : letter == 'o' ? 8 : letter == 'b' ? 2 : 0;
}

// Spaces, a sign, digits with commas, a point and digits, an exponent that spaces may follow.
bool IsNumber(std::string_view text) {
  size_t at = 0;
  auto more = [&] { return at < text.size(); };
  while (more() && IsSpace(text[at])) ++at;
  if (!more() || !(IsDigit(text[at]) || text[at] == '-' || text[at] == '+' || text[at] == '.')) return false;
  bool inFraction = text[at] == '.';
  if (!IsDigit(text[at]) && ++at == text.size()) return false;

  bool anyDigit = false;
  // Commas pass anywhere before the point, though uatod stops at the first: "1,2,3" is accepted
  // and gives 1.
  for (; more() && !inFraction && !IsExponentMark(text[at]); ++at) {
    if (text[at] == '.')
      inFraction = true;
    else if (IsDigit(text[at]))
      anyDigit = true;
    else if (text[at] != ',')
      return false;
  }
  while (inFraction && more() && IsDigit(text[at])) ++at;
  if (!more()) return true;
  // A point is enough before the mark, so ".e5" passes, while "1e" with nothing behind it fails. A
  // sign alone will do: "1e+".
  if (!IsExponentMark(text[at]) || (!inFraction && !anyDigit) || ++at == text.size()) return false;
  if (text[at] == '-' || text[at] == '+') ++at;
  while (more() && (IsDigit(text[at]) || IsSpace(text[at]))) ++at;
  return !more();
}

// Other texts than these have their digits where ASCII has them.
bool IsOtherUnicode(stringStorage* text) { return EncodingOf(text) != kUTF8 && EncodingOf(text) & 0x100; }

// 64 characters are enough for 64 bits in binary. The digits are filled in from the end, and the
// loop runs at least once, so 0 gives "0". For 4 bits the mask is 15; 5 taken in single bits gives
// 1, 0, 1.
template <class Unsigned>
stringStorage* Digits(Unsigned value, int bitsEach) {
  char text[64];
  char* begin = std::end(text);
  do *--begin = "0123456789ABCDEF"[value & ((Unsigned{1} << bitsEach) - 1)];
  while ((value = static_cast<Unsigned>(value >> bitsEach)));
  return string({begin, std::end(text)}, kASCII).Detach();
}

double Value(std::string_view text, unsigned char* failed) {
  bool isBad = text.empty();
  double value = 0;
  if (text.size() > 1 && text[0] == '&') {
    uint32_t base = BaseOf(text);
    isBad = !base;
    if (base) value = ReadDigits(text.substr(2), base, &isBad);
  } else {
    // Without a place for the failure the check is left out. The value is read even from a bad
    // text, as far as it goes: "12abc" is 12.
    if (failed) isBad = !IsNumber(text);
    value = uatod(text);
  }
  if (failed) *failed = isBad;
  return value;
}
}  // namespace

// 255 is above every base, so one comparison rejects a character that is no digit. Letters count
// up to z, which is 35.
uint32_t DigitValue(char digit) {
  if (IsDigit(digit)) return static_cast<uint32_t>(digit - '0');
  char lower = static_cast<char>(digit | 0x20);
  return lower >= 'a' && lower <= 'z' ? static_cast<uint32_t>(lower - 'a' + 10) : 255;
}

// The value wraps at 32 bits, and eight F become -1. failed is set but not cleared here, so it
// must start as false.
int32_t ReadDigits(std::string_view digits, uint32_t base, bool* failed) {
  uint32_t value = 0;
  for (char each : digits) {
    uint32_t digit = DigitValue(each);
    // In base 16 the letters after F count too: "&h1G" is 16 + 16 = 32. Other characters are left
    // out and reading goes on, so "&b102" gives 2 and reports failure.
    if (digit < (base == 16 ? 36 : base))
      value = value * base + digit;
    else if (failed)
      *failed = true;
  }
  return static_cast<int32_t>(value);
}

string PlainNumber(const string& text) { return {PlainDigits(ReadAsUTF8(text).Bytes()), kUTF8}; }

bool IsAsStrWrites(const string& text) {
  const string number = TrimWhitespace(ReadAsUTF8(text), true, true);
  unsigned char failed = 0;
  StringValHelper(number.storage(), &failed);
  // IsNumber lets commas pass, but uatod would stop at them, so they are ruled out here.
  return !failed && number.Bytes().find(',') == std::string_view::npos;
}
string AmountForPrograms(const string& typed, bool mayHavePercent) {
  bool hasPercent = false;
  std::string number = PlainAmount(ReadAsUTF8(typed).Bytes(), mayHavePercent ? &hasPercent : nullptr);
  // Added to the text instead of dividing the value, so that it is rounded once: "12" with a
  // percent sign becomes "12e-2" and then "0.12".
  if (hasPercent) number += "e-2";
  if (!IsAsStrWrites({number, kUTF8})) return typed;
  if (!hasPercent) return {number, kUTF8};
  char digits[384];  // up to 324 stand behind the point
  // Without a precision to_chars writes the shortest digits that read back as the same double.
  return {{digits, std::to_chars(digits, std::end(digits), uatod(number), std::chars_format::fixed).ptr}, kUTF8};
}

double StringValHelper(stringStorage* text, unsigned char* failed) {
  // The converted string lives until the whole expression ends, so the view into it holds while
  // Value runs.
  return IsOtherUnicode(text) ? Value(ConvertEncoding(string(text), kUTF8).Bytes(), failed)
                              : Value(Bytes(text), failed);
}

QZ_EXPORT double StringVal(stringStorage* text) { return StringValHelper(text, nullptr); }

QZ_EXPORT double runCDbl(stringStorage* text) { return StringVal(PlainNumber(string(text)).storage()); }

QZ_EXPORT int64_t runCLong(stringStorage* source) {
  string ascii = ConvertEncoding(string(source), kASCII);
  std::string_view text = ascii.Bytes();
  uint32_t base = 10;
  bool isNegative = text.starts_with('-');
  if (isNegative) text.remove_prefix(1);
  // Behind a minus the prefix is not recognized: "&" is no digit of base 10, and "-&hFF" gives 0.
  if (text.starts_with('&') && !isNegative) {
    if (!(base = BaseOf(text))) return 0;
    text.remove_prefix(2);
  }
  uint64_t value = 0;
  for (char each : text) {
    uint32_t digit = DigitValue(each);
    // Unlike in ReadDigits, the first character outside the base ends the number, and base 16
    // stops at F.
    if (digit >= base) break;
    value = value * base + digit;
  }
  return static_cast<int64_t>(isNegative ? -value : value);
}

QZ_EXPORT stringStorage* StringFormat(double number, stringStorage* format) {
  return FormatNumber(number, string(format)).Detach();
}
QZ_EXPORT stringStorage* StringStrDouble(double value) { return doubleStr(value).Detach(); }
QZ_EXPORT stringStorage* StringStrSingle(double value) { return doubleStr(value).Detach(); }
QZ_EXPORT stringStorage* StringStrInt8(int32_t value) { return ultoa(value).Detach(); }
QZ_EXPORT stringStorage* StringStrUInt8(int32_t value) { return ultoa(value).Detach(); }
QZ_EXPORT stringStorage* StringStrInt16(int32_t value) { return ultoa(value).Detach(); }
QZ_EXPORT stringStorage* StringStrUInt16(int32_t value) { return ultoa(value).Detach(); }
QZ_EXPORT stringStorage* StringStrInt32(int32_t value) { return ultoa(value).Detach(); }
// Takes the 64-bit way, because ultoa has a signed parameter and 4294967295 would come out as -1.
QZ_EXPORT stringStorage* StringStrUInt32(uint32_t value) { return uulltoa(value).Detach(); }
QZ_EXPORT stringStorage* StringStrInt64(int64_t value) { return ulltoa(value).Detach(); }
QZ_EXPORT stringStorage* StringStrUInt64(uint64_t value) { return uulltoa(value).Detach(); }

// The type given to Digits cuts the value to its width, so -1 is 32 ones here and eight from
// RuntimeBinInt8.
QZ_EXPORT stringStorage* RuntimeBin(int32_t value) { return Digits<uint32_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinInt8(int32_t value) { return Digits<uint8_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinInt16(int32_t value) { return Digits<uint16_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinInt64(int64_t value) { return Digits<uint64_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinUInt8(uint32_t value) { return Digits<uint8_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinUInt16(uint32_t value) { return Digits<uint16_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinUInt32(uint32_t value) { return Digits<uint32_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinUInt64(uint64_t value) { return Digits<uint64_t>(value, 1); }
QZ_EXPORT stringStorage* RuntimeBinSingle(double value) { return RuntimeBin(RuntimeCvtReal64ToSInt32(value)); }
QZ_EXPORT stringStorage* RuntimeBinDouble(double value) { return RuntimeBin(RuntimeCvtReal64ToSInt32(value)); }

// Three bits do not divide the widths evenly. The first digit of a full 8-bit or 32-bit value
// holds two bits, that of a 16-bit or 64-bit value one, so -1 begins with 3 or with 1.
QZ_EXPORT stringStorage* RuntimeOct(int32_t value) { return Digits<uint32_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctInt8(int32_t value) { return Digits<uint8_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctInt16(int32_t value) { return Digits<uint16_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctInt64(int64_t value) { return Digits<uint64_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctUInt8(uint32_t value) { return Digits<uint8_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctUInt16(uint32_t value) { return Digits<uint16_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctUInt32(uint32_t value) { return Digits<uint32_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctUInt64(uint64_t value) { return Digits<uint64_t>(value, 3); }
QZ_EXPORT stringStorage* RuntimeOctSingle(double value) { return RuntimeOct(RuntimeCvtReal64ToSInt32(value)); }
QZ_EXPORT stringStorage* RuntimeOctDouble(double value) { return RuntimeOct(RuntimeCvtReal64ToSInt32(value)); }

// No zeros are put in front, unlike in ultohexa: 255 is "FF" and not "000000FF".
QZ_EXPORT stringStorage* RuntimeHex(int32_t value) { return Digits<uint32_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexInt8(int32_t value) { return Digits<uint8_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexInt16(int32_t value) { return Digits<uint16_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexInt64(int64_t value) { return Digits<uint64_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexUInt8(uint32_t value) { return Digits<uint8_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexUInt16(uint32_t value) { return Digits<uint16_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexUInt32(uint32_t value) { return Digits<uint32_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexUInt64(uint64_t value) { return Digits<uint64_t>(value, 4); }
QZ_EXPORT stringStorage* RuntimeHexSingle(double value) { return RuntimeHex(RuntimeCvtReal64ToSInt32(value)); }
QZ_EXPORT stringStorage* RuntimeHexDouble(double value) { return RuntimeHex(RuntimeCvtReal64ToSInt32(value)); }
}  // namespace qz
