#include "ui/menuShortcut.h"

#include <algorithm>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "strings/bytetext.h"
#include "strings/unicode.h"

namespace qz {
namespace {
struct Key {
  const char* name;
  uint8_t code;
};
constexpr Key kKeys[] = {
    {"Tab", 48},        {"TabRight", 48},    {"TabLeft", 48},     {"Enter", 76},       {"Space", 49},
    {"Del", 117},       {"Return", 36},      {"ReturnRight", 36}, {"ReturnLeft", 36},  {"Bksp", 51},
    {"Esc", 53},        {"Escape", 53},      {"Clear", 71},       {"Home", 115},       {"End", 119},
    {"PageUp", 116},    {"Page Up", 116},    {"PgUp", 116},       {"Pg Up", 116},      {"PageDown", 121},
    {"Page Down", 121}, {"PageDn", 121},     {"PgDn", 121},       {"Pg Dn", 121},      {"Left", 123},
    {"LeftArrow", 123}, {"Left Arrow", 123}, {"Right", 124},      {"RightArrow", 124}, {"Right Arrow", 124},
    {"Help", 114},      {"Ins", 114},        {"Up", 126},         {"UpArrow", 126},    {"Up Arrow", 126},
    {"Down", 125},      {"DownArrow", 125},  {"Down Arrow", 125}, {"Power", 127},      {"F1", 122},
    {"F2", 120},        {"F3", 99},          {"F4", 118},         {"F5", 96},          {"F6", 97},
    {"F7", 98},         {"F8", 100},         {"F9", 101},         {"F10", 109},        {"F11", 103},
    {"F12", 111},       {"F13", 105},        {"F14", 107},        {"F15", 113}};

struct Rename {
  std::string_view from, to;
};
constexpr Rename kShortNames[] = {{"Insert", "Ins"}, {"Backspace", "Bksp"}, {"Bsp", "Bksp"}, {"Delete", "Del"}};
constexpr Rename kShownNames[] = {
    {"Escape", "Esc"},           {"Left Arrow", "Left Arrow"}, {"Right Arrow", "Right Arrow"},
    {"Up Arrow", "Up Arrow"},    {"Down Arrow", "Down Arrow"}, {"Left", "Left Arrow"},
    {"LeftArrow", "Left Arrow"}, {"Right", "Right Arrow"},     {"RightArrow", "Right Arrow"},
    {"Up", "Up Arrow"},          {"UpArrow", "Up Arrow"},      {"Down", "Down Arrow"},
    {"DownArrow", "Down Arrow"}, {"PgUp", "Page Up"},          {"Pg Up", "Page Up"},
    {"PageUp", "Page Up"},       {"PgDn", "Page Down"},        {"Pg Dn", "Page Down"},
    {"PageDown", "Page Down"},   {"PageDn", "Page Down"}};

// The text in small letters, to look for the words in it.
class Words {
 public:
  explicit Words(std::string_view text) : text_(text) {
    std::ranges::transform(text_, text_.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; });
  }
  bool HasOne(std::initializer_list<std::string_view> words) const {
    return std::ranges::any_of(words, [&](std::string_view word) { return text_.find(word) != text_.npos; });
  }
  uint8_t Modifiers(std::string_view option) const {
    return (HasOne({"ctrl", "control"}) ? MenuKey::kControl : 0) | (HasOne({"shift", "shft"}) ? MenuKey::kShift : 0) |
           (HasOne({option, "alt"}) ? MenuKey::kOption : 0);
  }

 private:
  std::string text_;
};

std::string_view NameIn(std::span<const Rename> renames, std::string_view name) {
  for (const Rename& each : renames)
    if (ustrcmpi(each.from, name) == 0) return each.to;
  return name;
}

// What stands behind the last separator, which may itself be the key. It is looked for up to `end`.
std::string_view KeyName(std::string_view text, size_t end) {
  const size_t separator = text.substr(0, end).find_last_of("+-");
  if (separator == text.npos || separator == 0) return NameIn(kShortNames, text);
  const std::string_view name = text.substr(separator + 1);
  return name.empty() ? text.substr(separator) : NameIn(kShortNames, name);
}

char32_t LastCharacter(std::string_view text) {
  return text.empty() ? 0 : UTF8Decode(text.substr(BackupUTF8(text, text.size(), 1)));
}
}  // namespace

MenuKey ParseShortcut(const string& shortcut) {
  const string utf8 = shortcut.GetUTF8String();
  const std::string_view text = utf8.Bytes();
  if (text.empty()) return {};
  const Words words(text);
  MenuKey key{.modifiers = words.Modifiers("opt")};
  if (CountUTF8(text) > 1 && !words.HasOne({"command", "cmd"})) key.modifiers |= MenuKey::kNoCommand;
  const std::string_view name = KeyName(text, text.size());
  for (const Key& each : kKeys)
    if (ustrcmpi(each.name, name) == 0) key.code = each.code;
  if (key.code) return key;
  const bool isHeld = !(key.modifiers & MenuKey::kNoCommand) || key.modifiers & (MenuKey::kControl | MenuKey::kOption);
  if (CountUTF8(name) > 1 && !isHeld) return {};  // an unknown key: its last letter alone could no longer be typed
  key.character = LastCharacter(name);
  if (!isHeld) key.modifiers &= ~MenuKey::kNoCommand;  // "Shift+S", beside "S": else no capital S could be typed
  return key;
}

MenuKey ParseSimpleShortcut(const string& shortcut) {
  const string utf8 = shortcut.GetUTF8String();
  return {.character = LastCharacter(utf8.Bytes()), .modifiers = Words(utf8.Bytes()).Modifiers("option")};
}

QZ_EXPORT void Win32InterpretMenuShortcut(stringStorage* shortcut, stringStorage** shown) {
  const string utf8 = string(shortcut).GetUTF8String();
  const std::string_view text = utf8.Bytes();
  if (text.empty() || !shown) return;
  const Words words(text);
  const bool isSingle = CountUTF8(text) == 1;
  std::string made;
  if (isSingle || words.HasOne({"ctrl", "control", "cmd", "command"})) made += "Ctrl+";
  if (words.HasOne({"shift", "shft"})) made += "Shift+";
  if (words.HasOne({"option", "alt"})) made += "Alt+";
  made += isSingle ? text : NameIn(kShownNames, KeyName(text, text.size() - 1));
  RemoveReference(std::exchange(*shown, string(made, kUTF8).Detach()));
}
}  // namespace qz
