/*
 * Measures and draws the menu strip, its titles and the items of a menu. MenuColumns goes through
 * a menu's items first and keeps the widest of each column; DrawMenuItem then gets the same
 * columns for each item, so that texts and keys line up. Both take the key's text from MenuKeyName
 * and the fonts from the same styles, so what was measured fits what is drawn.
 */
#include "platform/toolbox/ThemeMenus.h"

#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <algorithm>

#include "platform/display/ThemeDrawing.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Theme.h"

namespace qz::theme {
namespace {
// kLeft has room for the check mark, and kRight for the arrow of a submenu.
constexpr int kTitleMargin = 10, kLeft = 26, kRight = 22, kIcon = 16, kBetween = 8, kBeforeKey = 28;

TextStyle StyleOf(bool enabled, bool isSelected, uint8_t face = 0) {
  TextStyle style = kThemeLabel;
  style.face = face;
  // Disabled comes first: such an item stays dim when selected.
  style.color = ToRGBColor(!enabled ? kDimText : isSelected ? kAccentText : kText);
  return style;
}

void DrawIcon(const CGImageRef& icon, int x, int middle, double alpha) {
  // The longer side is taken as at least 16, so large icons shrink in proportion and small ones
  // keep their size. An icon of 32 x 64 becomes 8 x 16; one of 100 x 2 would get a height of 0 and
  // is given 1.
  const int width = CGImageGetWidth(icon), height = CGImageGetHeight(icon), longer = std::max({width, height, kIcon});
  const int shownWidth = std::max(width * kIcon / longer, 1), shownHeight = std::max(height * kIcon / longer, 1);
  DrawImage(icon, RectAt(0, 0, width, height),
            RectAt(x + (kIcon - shownWidth) / 2, middle - shownHeight / 2, shownWidth, shownHeight), alpha);
}

struct KeyName {
  uint8_t code;
  const char* name;
};
constexpr KeyName kKeyNames[] = {
    {48, "Tab"},  {76, "Enter"}, {49, "Space"},    {117, "Del"},       {36, "Return"}, {51, "Backspace"},
    {53, "Esc"},  {71, "Clear"}, {116, "Page Up"}, {121, "Page Down"}, {123, "Left"},  {124, "Right"},
    {126, "Up"},  {125, "Down"}, {114, "Ins"},     {115, "Home"},      {119, "End"},   {127, "Power"},
    {122, "F1"},  {120, "F2"},   {99, "F3"},       {118, "F4"},        {96, "F5"},     {97, "F6"},
    {98, "F7"},   {100, "F8"},   {101, "F9"},      {109, "F10"},       {103, "F11"},   {111, "F12"},
    {105, "F13"}, {107, "F14"},  {113, "F15"}};
}  // namespace

// ---- The strip ----

int MenuTitleWidth(const MenuRecord& menu) { return LabelWidth(menu.title, kThemeLabel) + 2 * kTitleMargin; }

void DrawStripBackground(const Rect& bounds) {
  Paint(bounds, kWindow);
  Paint({ToCoordinate(bounds.bottom - 1), bounds.left, bounds.bottom, bounds.right}, kDimLine);
}

void DrawMenuTitle(const Rect& bounds, const MenuRecord& menu, bool isOpen) {
  // A closed title paints no background, so that of the strip has to be there before.
  if (isOpen) Paint(bounds, kAccent);
  DrawLabel(bounds, menu.title, StyleOf(menu.enabled, isOpen), TextFlush::kCenter);
}

// ---- A menu ----

MenuColumns::MenuColumns(const MenuRecord& menu) {
  for (const MenuItemRecord& item : menu.items) {
    if (item.isSeparator) continue;
    // One icon is enough to move the texts of all items.
    if (item.icon) icon = kIcon + kBetween;
    // Measured with the item's own face, which can change the width; the other two arguments
    // change just the colour.
    text = std::max(text, LabelWidth(item.text, StyleOf(true, false, item.face)));
    // Without any key the column stays 0, and so does the space before it.
    if (const std::string name = MenuKeyName(item.key); !name.empty())
      key = std::max(key, kBeforeKey + LabelWidth(name, kThemeLabel));
  }
}
int MenuColumns::TextLeft() const { return 1 + kLeft + icon; }
// With a text of 80, a key of 40 and no icon: 26 + 80 + 68 + 22 + 2 = 198.
int MenuColumns::Width() const { return kLeft + icon + text + key + kRight + 2; }  // with the outline

void DrawMenuBackground(const Rect& bounds) { DrawBox(bounds, {.face = kField, .line = kLine, .radius = 0}); }

// The bounds lie inside the menu's outline: here the text starts at kLeft plus the icons, while
// TextLeft counts one more from the menu's edge.
void DrawMenuItem(const Rect& bounds, const MenuItemRecord& item, const MenuColumns& columns, bool isSelected) {
  const int middle = (bounds.top + bounds.bottom) / 2;
  // The whole row is painted each time, which removes the look it had before the selection
  // changed.
  Paint(bounds, isSelected ? kAccent : kField);
  if (item.isSeparator)
    return Paint({ToCoordinate(middle), bounds.left, ToCoordinate(middle + 1), bounds.right}, kDimLine);

  const TextStyle style = StyleOf(item.enabled, isSelected, item.face);
  const double x = bounds.left, y = middle;
  if (item.checked) DrawLines({{x + 9, y}, {x + 12, y + 3.5}, {x + 18, y - 4}}, style.color);
  if (item.icon) DrawIcon(item.icon, bounds.left + kLeft, middle, item.enabled ? 1 : 0.5);
  Rect inside = bounds;
  inside.left = ToCoordinate(bounds.left + kLeft + columns.icon);
  inside.right = ToCoordinate(bounds.right - kRight);
  // The text ends where the key column begins, so a long one can't run into the keys.
  DrawLabel({inside.top, inside.left, inside.bottom, ToCoordinate(inside.right - columns.key)}, item.text, style,
            TextFlush::kLeft);
  // The arrow takes the place of the key.
  if (item.submenu) {
    const double right = bounds.right - 10;
    DrawLines({{right - 4, y - 4}, {right, y}, {right - 4, y + 4}}, style.color);
  } else {
    DrawLabel(inside, MenuKeyName(item.key), StyleOf(item.enabled, isSelected), TextFlush::kRight);
  }
}

// Up or down, at an end of a long menu. The arrow is dim when the menu doesn't go on there.
void DrawMenuArrow(const Rect& bounds, bool isUp, bool goesOn) {
  Paint(bounds, kField);
  const double x = (bounds.left + bounds.right) / 2.0, y = (bounds.top + bounds.bottom) / 2.0, tip = isUp ? -2 : 2;
  DrawLines({{x - 4, y - tip}, {x, y + tip}, {x + 4, y - tip}}, ToRGBColor(goesOn ? kText : kDimLine));
}

std::string MenuKeyName(const MenuKey& key) {
  if (!key.character && !key.code) return {};
  std::string name;
  // This bit works the other way round: the command key belongs to the shortcut unless it is set.
  if (!(key.modifiers & MenuKey::kNoCommand)) name += "Ctrl+";
  if (key.modifiers & MenuKey::kOption) name += "Alt+";
  if (key.modifiers & MenuKey::kControl) name += "Super+";
  if (key.modifiers & MenuKey::kShift) name += "Shift+";
  // A character comes before a key code. An "s" with Shift gives "Ctrl+Shift+S".
  if (key.character) {
    char bytes[U8_MAX_LENGTH];
    int length = 0;
    // The macro checks neither the room nor the character; U8_MAX_LENGTH is enough for one code
    // point.
    U8_APPEND_UNSAFE(bytes, length, u_toupper(static_cast<UChar32>(key.character)));
    return name.append(bytes, static_cast<size_t>(length));
  }
  auto found = std::ranges::find(kKeyNames, key.code, &KeyName::code);
  // For an unknown code the modifiers are dropped too, so that the item shows no key at all.
  return found == std::end(kKeyNames) ? std::string() : name + found->name;
}
}  // namespace qz::theme
