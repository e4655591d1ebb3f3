#include "qzruntime/runtime/entrypoints.h"

#include <algorithm>
#include <cctype>
#include <string_view>

#include "graphics/theme.h"
#include "platform/process.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/eventLayer.h"
#include "strings/KOVAstring.h"
#include "strings/numbertext.h"
#include "system/sound.h"
#include "ui/windows.h"

namespace qz {
namespace {
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

bool HasOnly(std::string_view text, std::string_view digits) { return text.find_first_not_of(digits) == text.npos; }

int32_t TypeOfPrefixed(std::string_view text) {  // "&hFF"
  std::string_view rest = text.substr(std::min<size_t>(2, text.size()));
  switch (text.size() > 1 ? text[1] | 0x20 : 0) {
    case 'h':
      return HasOnly(rest, "0123456789abcdefABCDEF");
    case 'o':
      return HasOnly(rest, "01234567");
    case 'b':
      return HasOnly(rest, "01");
  }
  return 0;
}

bool HasScheme(std::string_view url) {  // so that no text is taken for an option
  size_t length = 0;
  while (length < url.size() && (std::isalnum(static_cast<unsigned char>(url[length])) || url[length] == '+' ||
                                 url[length] == '-' || url[length] == '.'))
    ++length;
  return length > 0 && length < url.size() && url[length] == ':' && std::isalpha(static_cast<unsigned char>(url[0]));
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

QZ_EXPORT void RuntimeBeep() { SysBeep(); }

QZ_EXPORT void GlobalShowURL(stringStorage* url) { LaunchURL(url); }
QZ_EXPORT void LaunchURL(stringStorage* url) {
  string text = string(url).GetUTF8String();
  if (HasScheme(text.Bytes())) OpenWithDesktop(text.CString());
}

QZ_EXPORT RuntimeObject* RuntimeControlFetch(RuntimeObject* window, stringStorage* name) {
  return window ? FindControl(window, string(name)) : nullptr;
}
QZ_EXPORT RuntimeObject* RuntimeControlReference(RuntimeObject* window, stringStorage* name) {
  return RuntimeLockObject(RuntimeControlFetch(window, name));
}
QZ_EXPORT RuntimeObject* RuntimeControlArrayItemReference(RuntimeObject* window, stringStorage* name, int32_t index) {
  return RuntimeControlReference(window, (string(name) + "$" + ultoa(index)).storage());
}

QZ_EXPORT int32_t getWindowCount() { return CountWindows(); }
QZ_EXPORT RuntimeObject* getWindow(int32_t index) { return RuntimeLockObject(WindowAt(index)); }
QZ_EXPORT uint8_t IsCMMClick() { return IsContextualClick(); }
QZ_EXPORT void clearFocus() { SetFocusPane(nullptr); }

QZ_EXPORT uint32_t getFrameColor() { return ThemeColor(ThemePart::kFrame); }
QZ_EXPORT uint32_t getFillColor() { return ThemeColor(ThemePart::kFill); }
QZ_EXPORT uint32_t getTextColor() { return ThemeColor(ThemePart::kText); }
QZ_EXPORT uint32_t getLightTingeColor() { return ThemeColor(ThemePart::kLightTinge); }
QZ_EXPORT uint32_t getDarkTingeColor() { return ThemeColor(ThemePart::kDarkTinge); }
QZ_EXPORT uint32_t getLightBevelColor() { return ThemeColor(ThemePart::kLightBevel); }
QZ_EXPORT uint32_t getDarkBevelColor() { return ThemeColor(ThemePart::kDarkBevel); }
QZ_EXPORT uint32_t GetDisabledTextColor() { return ThemeColor(ThemePart::kDisabledText); }
QZ_EXPORT uint32_t getHilightColor() { return ThemeColor(ThemePart::kHighlight); }

QZ_EXPORT void lineTrace() {}
}  // namespace qz
