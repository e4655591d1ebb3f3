#include "platform/locale.h"

#include <libintl.h>
#include <locale.h>
#include <unicode/uchar.h>
#include <unicode/ulocdata.h>
#include <unicode/unum.h>
#include <unicode/ustring.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace qz {
namespace {
const NumberSeparators* known;

std::string Symbol(UNumberFormat* format, UNumberFormatSymbol symbol, const char* otherwise) {
  UChar units[32] = {};
  UErrorCode error = U_ZERO_ERROR;
  int32_t count = format ? unum_getSymbol(format, symbol, units, std::size(units), &error) : 0;
  char text[3 * std::size(units)];
  int32_t length = 0;
  u_strToUTF8(text, sizeof text, &length, units, count, &error);
  return format && U_SUCCESS(error) ? std::string(text, static_cast<size_t>(length)) : otherwise;
}

NumberSeparators Separators(const std::string& locale) {
  UErrorCode error = U_ZERO_ERROR;
  std::string name = locale + "@numbers=latn";  // numbers are written with the digits 0 to 9 in every language
  UNumberFormat* format = unum_open(UNUM_DECIMAL, nullptr, 0, name.c_str(), nullptr, &error);
  if (U_FAILURE(error)) format = nullptr;
  NumberSeparators made = {Symbol(format, UNUM_GROUPING_SEPARATOR_SYMBOL, ","),
                           Symbol(format, UNUM_DECIMAL_SEPARATOR_SYMBOL, ".")};
  unum_close(format);
  if (made.group == "\u202F") made.group = "\u00A0";  // a narrow space that older encodings lack
  return made;
}

UChar32 TakeCharacter(std::string_view& text) {
  int32_t length = 0;
  UChar32 character;
  U8_NEXT_OR_FFFD(text.data(), length, static_cast<int32_t>(text.size()), character);
  text.remove_prefix(static_cast<size_t>(length));
  return character;
}
UChar32 CharacterOf(std::string_view separator) { return separator.empty() ? 0 : TakeCharacter(separator); }

bool IsGroupSeparator(UChar32 character, UChar32 usual) {
  constexpr UChar32 kArabic = 0x66C, kApostrophe = 0x2019;
  return character == usual || character == kArabic || (character == '\'' && usual == kApostrophe) ||
         (u_charType(character) == U_SPACE_SEPARATOR && u_charType(usual) == U_SPACE_SEPARATOR);
}
}  // namespace

std::string UserLocaleName(const char* category) {
  std::string name;
  for (const char* variable : {"LC_ALL", category, "LANG"})
    if (const char* value = getenv(variable); value && *value) {
      name = value;
      break;
    }
  const std::string modifier = name.substr(std::min(name.size(), name.find('@')));
  name.resize(std::min(name.size(), name.find_first_of(".@")));
  for (auto [asked, script] : {std::pair("@latin", "_Latn"), {"@cyrillic", "_Cyrl"}, {"@devanagari", "_Deva"}})
    if (modifier == asked) name.insert(std::min(name.size(), name.find('_')), script);
  return name.empty() || name == "C" || name == "POSIX" ? "en_US" : name;
}

bool UsesLetterPaper() {
  int32_t height = 0, width = 0;  // in millimetres
  UErrorCode error = U_ZERO_ERROR;
  ulocdata_getPaperSize(UserLocaleName("LC_PAPER").c_str(), &height, &width, &error);
  return U_SUCCESS(error) && height == 279;
}

const NumberSeparators& UserNumberSeparators() {
  if (!known) known = new NumberSeparators(Separators(UserLocaleName("LC_NUMERIC")));
  return *known;
}
void ForgetUserNumberSeparators() { delete std::exchange(known, nullptr); }

std::string PlainDigits(std::string_view text) {
  constexpr UChar32 kArabicDecimal = 0x66B, kFirstWide = 0xFF01, kLastWide = 0xFF5E;
  const UChar32 group = CharacterOf(UserNumberSeparators().group);
  const UChar32 decimal = CharacterOf(UserNumberSeparators().decimal);
  std::string plain;
  bool inFraction = false;
  while (!text.empty()) {
    const std::string_view rest = text;
    UChar32 character = TakeCharacter(text);
    if (character >= kFirstWide && character <= kLastWide) character -= kFirstWide - '!';  // typed among ideographs
    if (IsGroupSeparator(character, group)) continue;
    if (const int digit = u_charDigitValue(character); digit >= 0) {
      plain += static_cast<char>('0' + digit);
    } else if (character == decimal || character == kArabicDecimal) {
      if (!std::exchange(inFraction, true)) std::erase(plain, '.');  // "1.234,56", also where groups have spaces
      plain += '.';
    } else if (character < 0x80) {
      plain += static_cast<char>(character);
    } else {
      plain += rest.substr(0, rest.size() - text.size());
    }
  }
  return plain;
}

std::string DesktopWords(const std::string& english) {
  const locale_t users = newlocale(LC_MESSAGES_MASK, "", nullptr);  // null: the system hasn't got it
  if (!users) return {};
  const locale_t before = uselocale(users);  // the program's own may be any
  std::string words;
  for (const char* catalogue : {"gtk30", "gtk40"}) {
    bind_textdomain_codeset(catalogue, "UTF-8");
    const char* found = dgettext(catalogue, english.c_str());
    if (words.empty() && found != english.c_str()) words = found;
  }
  uselocale(before);
  freelocale(users);
  return words;
}
}  // namespace qz
