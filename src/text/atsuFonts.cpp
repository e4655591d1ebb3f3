// Fonts for callers outside the library: by number, by name, and as a menu.
#include "text/atsuFonts.h"

#include <algorithm>
#include <cstring>
#include <functional>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/QuickDrawText.h"
#include "qzruntime/text/atsuText.h"
#include "strings/KOVAstring.h"
#include "ui/ClassLib/window.h"

// Converts between family numbers, font numbers and names, and puts the installed fonts into a
// menu. A font number packs a family with the faces it was designed in, so most functions unpack
// it, look among the family's faces and answer from those. Building the font menu fills the menu
// and, in step with it, a table called the cookie. What the pop-up returns, a menu ID and an item
// counted from 1, is the key with which that table gives the font number back, so the cookie has
// to live as long as choices are looked up.
struct atsuMenu {
  qz::MenuRef root;
};

namespace qz {
namespace {
// Stands for no particular instance. The setter accepts it along with negative numbers, and the
// getter and the font menu hand it out.
constexpr int16_t kDefaultInstance = 32767;

// The face has to match exactly. An empty result means that the family lacks it, which
// atsuFindBestFontName takes as an invalid font.
std::string StyleName(uint32_t font) {
  for (const FontFace& face : GetFontFaces(FamilyOfFontID(font)))
    if (face.face == FaceOfFontID(font)) return face.name;
  return {};
}

// As a menu item can hold it: no character is halved.
std::string CutTo255(std::string name) {
  // If the first byte cut off continues a UTF-8 character, the cut moves back to where that
  // character starts. With 254 ASCII letters and a two-byte character, byte 255 is a continuation,
  // so 254 bytes remain.
  size_t length = std::min<size_t>(name.size(), 255);
  while (length < name.size() && length > 0 && (name[length] & 0xC0) == 0x80) --length;
  name.resize(length);
  return name;
}

// Searches the root and the submenus directly below it, no deeper. The root is tried first, so a
// submenu with the same ID would not be found. The menu keeps ownership of the result.
MenuRecord* MenuWithID(atsuMenu* menu, int16_t id) {
  if (!menu) return nullptr;
  if (menu->root->id == id) return menu->root.get();
  for (const MenuItemRecord& item : menu->root->items)
    if (item.submenu && item.submenu->id == id) return item.submenu.get();
  return nullptr;
}
// Items count from 1, so 0, negative numbers and numbers past the end give null, as does a null
// menu.
const MenuItemRecord* ItemOf(const MenuRecord* menu, int16_t item) {
  return menu && item > 0 && static_cast<size_t>(item) <= menu->items.size() ? &menu->items[size_t(item) - 1] : nullptr;
}
}  // namespace

// ---- By number and by name ----

QZ_EXPORT int32_t atsuFONDtoFontID(int16_t family, int16_t face, uint32_t* font, int16_t* intrinsic) {
  if (intrinsic) *intrinsic = 0;
  if (!font) return kATSUParameterError;
  *font = 0;
  // The number then holds the real family and stays valid when another font takes over the role.
  if (family == kSystemFont || family == kApplicationFont) family = GetFNum(GetFontName(family));  // roles
  const std::vector<FontFace> faces = GetFontFaces(family);
  if (faces.empty()) return kATSUNoFont;
  // Of what is asked for, the most that one of them has.
  const FontFace* best = nullptr;
  // A face qualifies if it has no bit that wasn't asked for, and the highest number wins. With
  // faces 0, 1 and 2 there and 3 asked for, all three qualify and 2 is taken; with 4 asked for,
  // just 0 qualifies.
  for (const FontFace& has : faces)
    if (!(has.face & ~face) && (!best || has.face > best->face)) best = &has;
  // Where nothing qualifies, as when plain is asked of a family that has only bold, the first face
  // stands in, and intrinsic then has bits that the caller didn't ask for.
  const uint8_t byDesign = best ? best->face : faces[0].face;
  *font = ToFontID(family, byDesign);
  if (intrinsic) *intrinsic = byDesign;
  return 0;
}

QZ_EXPORT int32_t atsuFindBestFontName(uint32_t font, uint32_t kind, int32_t* platform, int32_t* script,
                                       int32_t* language, uint32_t maximumLength, char* name, uint32_t* nameLength,
                                       uint32_t* index) {
  // These are inputs here and outputs below. -1 leaves one open, and a script can't be asked for
  // without a platform.
  if (!platform || !script || !language || !index || (*script != -1 && *platform == -1)) return kATSUParameterError;
  const std::string family = font ? GetFontName(FamilyOfFontID(font)) : std::string(), style = StyleName(font);
  // Kinds 1 to 4 pick from this list, so 3 and 4 both give the full name.
  const std::string names[] = {family, style, family + " " + style, family + " " + style};
  if (family.empty() || style.empty() || kind < 1 || kind > std::size(names)) return kATSUInvalidFont;
  const std::string& found = names[kind - 1];
  *platform = 1;
  *script = *language = 0;
  *index = kind - 1;
  // The copy may be cut and gets no zero at its end. The length reported is the full one, so a
  // first call without a buffer tells how much room is needed.
  if (name) memcpy(name, found.data(), std::min<size_t>(found.size(), maximumLength));
  if (nameLength) *nameLength = static_cast<uint32_t>(found.size());
  return 0;
}

QZ_EXPORT int32_t atsuSetStyleFontInstance(atsuStyle* style, uint32_t font, int16_t instance) {
  if (instance >= 0 && instance != kDefaultInstance) return kATSUInvalidFont;
  return atsuSetIntAttribute(style, static_cast<int32_t>(font), kATSUFontTag);
}
QZ_EXPORT int32_t atsuGetStyleFontInstance(atsuStyle* style, uint32_t* font, int16_t* instance) {
  // Stays 0 for a style without a font, since the getter reports success there and leaves the
  // value alone.
  uint32_t found = 0;
  const int32_t status = atsuGetOneAttribute(style, kATSUFontTag, sizeof found, &found);
  if (font) *font = found;
  if (instance) *instance = kDefaultInstance;
  return status;
}

// ---- Menus ----

QZ_EXPORT atsuMenu* atsuNewMenu(int16_t id, const char* title) {
  return new atsuMenu{std::make_shared<MenuRecord>(MenuRecord{.title = title ? title : "", .id = id})};
}
QZ_EXPORT void atsuDisposeMenu(atsuMenu* menu) { delete menu; }
QZ_EXPORT int16_t atsuCountMenuItems(atsuMenu* menu, int16_t menuID) {
  const MenuRecord* found = MenuWithID(menu, menuID);
  return found ? static_cast<int16_t>(found->items.size()) : int16_t{0};
}
QZ_EXPORT stringStorage* atsuGetMenuItemText(atsuMenu* menu, int16_t menuID, int16_t item) {
  const MenuItemRecord* found = ItemOf(MenuWithID(menu, menuID), item);
  return found ? string(found->text, kUTF8).Detach() : nullptr;
}
QZ_EXPORT int16_t atsuGetSubmenuID(atsuMenu* menu, int16_t item) {
  const MenuItemRecord* found = ItemOf(menu ? menu->root.get() : nullptr, item);
  return found && found->submenu ? found->submenu->id : int16_t{0};
}
QZ_EXPORT int16_t atsuPopUpMenu(atsuMenu* menu, int16_t h, int16_t v, int16_t* menuID) {
  if (!menu) return 0;
  const MenuRef shown = menu->root;  // what goes on meanwhile may dispose of the other one
  WindowsAboutToYield();
  const auto choice = PopUpMenuSelect(shown, {v, h});
  // Nothing was chosen; menuID keeps what it had.
  if (!choice) return 0;
  if (menuID) *menuID = choice->menu->id;
  return static_cast<int16_t>(choice->index + 1);
}

// ---- The menu of all fonts ----

QZ_EXPORT int32_t atsuAppendFontMenu(atsuMenu* menu, int16_t firstSubmenuID, int16_t* submenuCount,
                                     atsuHandle** cookie) {
  if (!menu || !cookie) return kATSUParameterError;
  std::vector<FontMenuCookieEntry> entries;
  int16_t submenus = 0;
  auto append = [&](MenuRecord& to, const std::string& text, int16_t family, const FontFace& face) {
    // The item goes in first, so that the size of the list is its number counted from 1. In a menu
    // that already has two items the first font becomes item 3.
    to.items.push_back({.text = CutTo255(text)});
    entries.push_back({to.id, static_cast<int16_t>(to.items.size()), ToFontID(family, face.face), kDefaultInstance});
  };
  MenuRecord& root = *menu->root;
  for (const std::string& name : GetFontFamilies()) {
    if (name.starts_with('.') || name.starts_with('%')) continue;  // hidden
    const int16_t family = GetFNum(name);
    std::vector<FontFace> faces = GetFontFaces(family);
    if (faces.empty()) continue;
    // A lone face needs no submenu and uses up no submenu ID.
    if (faces.size() == 1) {
      append(root, name, family, faces[0]);
      continue;
    }
    std::sort(faces.begin(), faces.end(), [](const FontFace& a, const FontFace& b) { return a.name < b.name; });
    // IDs run on from firstSubmenuID for families with several faces: from 200, three such
    // families get 200, 201 and 202. They must differ from the root's ID, or the lookup confuses
    // their items.
    const auto styles = std::make_shared<MenuRecord>(
        MenuRecord{.title = CutTo255(name), .id = static_cast<int16_t>(firstSubmenuID + submenus++)});
    for (const FontFace& face : faces) append(*styles, face.name, family, face);
    // The item that opens a submenu counts as an item but gets no entry in the table, so looking
    // it up gives font 0.
    root.items.push_back({.text = styles->title, .submenu = styles});
  }
  if (submenuCount) *submenuCount = submenus;
  *cookie = atsuNewHandle(entries.data(), static_cast<uint32_t>(entries.size() * sizeof entries[0]));
  return 0;
}

// Returns 0, the number for no font, if the pair isn't in the table, and then leaves instance as
// it was.
QZ_EXPORT uint32_t atsuGetFontForFontMenuItem(int16_t menuID, int16_t item, atsuHandle* cookie, int16_t* instance) {
  if (!cookie) return 0;
  const auto* entries = static_cast<const FontMenuCookieEntry*>(atsuGetHandleBytes(cookie));
  for (size_t i = 0; i < atsuGetHandleSize(cookie) / sizeof *entries; ++i) {
    if (entries[i].menuID != menuID || entries[i].item != item) continue;
    if (instance) *instance = entries[i].instance;
    return entries[i].font;
  }
  return 0;
}
QZ_EXPORT int32_t atsuDisposeFontMenuLookupCookie(atsuHandle* cookie) {
  atsuDisposeHandle(cookie);
  return 0;
}
}  // namespace qz
