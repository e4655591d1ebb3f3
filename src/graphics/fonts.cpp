#include "graphics/fonts.h"

#include <strings.h>

#include <optional>
#include <string>
#include <vector>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"

namespace qz {
namespace {
std::optional<ThemeFont> RoleOf(const string& name) {
  for (const char* role : {"System", "System.UTF8", "System.UTF16"})
    if (!strcasecmp(name.CString(), role)) return ThemeFont::kSystem;
  for (const char* role : {"SmallSystem", "SmallSystem.UTF8", "SmallSystem.UTF16"})
    if (!strcasecmp(name.CString(), role)) return ThemeFont::kSmallSystem;
  return {};
}

// A kerning table without any kerning marks a font that is meant for the system alone.
bool IsHidden(int16_t font) {
  char kerning[4];
  const size_t size = ATSFontGetTable(font, "kern"_type, kerning, sizeof kerning);
  return size >= 4 && size < 8 && std::string_view(kerning, 4) == std::string_view("\0\1\0\0", 4);
}

const std::vector<std::string>& Listed() {  // stays the same while the application runs
  static const auto& listed = *new std::vector<std::string>([] {
    std::vector<std::string> names = GetFontFamilies();
    std::erase_if(names, [](const std::string& name) { return IsHidden(GetFNum(name)); });
    return names;
  }());
  return listed;
}
}  // namespace

int16_t LookupFont(const string& name) {
  if (auto role = RoleOf(name)) return GetFNum(GetThemeFont(*role).name);
  if (!strcasecmp(name.CString(), "System.SystemFont")) return kSystemFont;
  if (!strcasecmp(name.CString(), "System.ApplicationFont")) return kApplicationFont;
  return GetFNum(name.GetUTF8String().Bytes());
}

int16_t LookupFontSize(const string& name, int32_t size) {
  if (size > 0) return static_cast<int16_t>(std::min(size, 0x7FFF));
  return GetThemeFont(RoleOf(name).value_or(ThemeFont::kSystem)).size;
}

bool CopyFont(FontStructure& target, const FontStructure& other) {
  const string name(other.name);
  if (!string(target.name).CompareWithCase(name) && target.size == other.size && target.bold == other.bold &&
      target.italic == other.italic && target.underline == other.underline)
    return false;
  const string before = string::Adopt(target.name);  // may be the other's
  target = other;
  target.name = string(name).Detach();
  return true;
}

void EstablishFont(const FontStructure& font) {
  const string name(font.name);
  TextFont(LookupFont(name));
  TextSize(LookupFontSize(name, font.size));
  TextFace(getMacStyle(font));
}

uint8_t getMacStyle(const FontStructure& font) {
  return static_cast<uint8_t>((font.bold ? kBold : 0) | (font.italic ? kItalic : 0) |
                              (font.underline ? kUnderline : 0));
}

void SetMacStyle(FontStructure& font, uint8_t style) {
  if (style & kBold) font.bold = 1;
  if (style & kItalic) font.italic = 1;
  if (style & kUnderline) font.underline = 1;
}

QZ_EXPORT int32_t getFontCount() { return static_cast<int32_t>(Listed().size()); }

QZ_EXPORT stringStorage* getFontName(int32_t index) {
  if (index < 0 || index >= getFontCount()) return RaiseOutOfBounds();
  return string(Listed()[static_cast<size_t>(index)], kUTF8).Detach();
}
}  // namespace qz
