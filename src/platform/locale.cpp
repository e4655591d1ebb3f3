#include "platform/locale.h"

#include <unicode/unum.h>
#include <unicode/ustring.h>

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
  return made;
}
}  // namespace

std::string UserLocaleName(const char* category) {
  std::string name;
  for (const char* variable : {"LC_ALL", category, "LANG"})
    if (const char* value = getenv(variable); value && *value) {
      name = value;
      break;
    }
  name.resize(std::min(name.size(), name.find_first_of(".@")));
  return name.empty() || name == "C" || name == "POSIX" ? "en_US" : name;
}

const NumberSeparators& UserNumberSeparators() {
  if (!known) known = new NumberSeparators(Separators(UserLocaleName("LC_NUMERIC")));
  return *known;
}
void ForgetUserNumberSeparators() { delete std::exchange(known, nullptr); }
}  // namespace qz
