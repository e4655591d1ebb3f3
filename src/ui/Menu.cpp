/*
 * Turns a tree of menu items into MenuRecord snapshots and finds the item that belongs to a
 * command coming back from them. The setters and child functions change a Menu and mark the menu
 * bar dirty; BuildMenu and BuildMenuBar later walk the tree through Builder. Building is also what
 * gives an item its command, kept in one process-wide table, so ItemOfCommand can find an item
 * only after it has been built. The destructor of Menu takes the item out of that table again.
 */
#include "ui/Menu.h"

#include <algorithm>
#include <utility>

#include "graphics/runPicture.h"
#include "platform/process.h"
#include "runtime/alert.h"
#include "runtime/stringmap.h"
#include "strings/captions.h"
#include "strings/comparison.h"
#include "ui/MacOSMenu.h"
#include "ui/menuShortcut.h"
#include "ui/menubar.h"
#include "ui/words.h"

namespace qz {
namespace {
constexpr char kFile[] = "MacOSMenu";

// ---- Commands ----

constexpr uint32_t kMostCommands = 32767;

// Which item has which command. The system's own are shared, the others are numbers from 1 on.
struct Commands {
  std::vector<RuntimeObject*> items{nullptr};  // by their numbers; null: the number is free
  size_t last = 0;                             // that was given: an open menu may still show an item that has died
  std::vector<std::pair<uint32_t, RuntimeObject*>> shared;  // the one that was registered last comes last
};
Commands& TheCommands() {
  // Allocated and never deleted, so a Menu that dies during program exit can still give back its
  // command.
  static auto& commands = *new Commands;
  return commands;
}

// Goes round the numbers 1 to 32766, starting after the one given last. If 9 was the last and 5
// has become free, the next item gets 10; 5 comes up again only after the wrap. Place 0 stays null
// because 0 means no command.
uint32_t TakeNumber(RuntimeObject* item) {
  auto& [items, last, shared] = TheCommands();
  for (size_t tried = 1; tried < kMostCommands; ++tried) {
    last = last + 1 < kMostCommands ? last + 1 : 1;
    if (last == items.size()) items.push_back(nullptr);
    if (items[last]) continue;
    items[last] = item;
    return static_cast<uint32_t>(last);
  }
  // Reached when all 32766 numbers are taken. The item keeps command 0, so its next build tries
  // again.
  return FailedAssertion(kFile, 0, "id"), 0;
}

uint32_t SharedCommandOf(const Menu& menu) {  // 0: it has none
  constexpr std::pair<const char*, OSType> kNames[] = {
      {"EditCopy", "copy"_type},      {"EditCut", "cut "_type},  {"EditPaste", "past"_type}, {"EditClear", "clea"_type},
      {"EditSelectAll", "sall"_type}, {"EditUndo", "undo"_type}, {"EditRedo", "redo"_type}};
  if (ObjectIsa(menu.item, QuitMenuItemClass())) return kQuitCommand;
  if (ObjectIsa(menu.item, PrefsMenuItemClass())) return kPreferencesCommand;
  for (auto [name, command] : kNames)
    if (CompareNames(menu.name, name) == 0) return command;
  return 0;
}

// A command stays with its item once assigned, even if the item is renamed later. Numbers below
// kMostCommands are already in the table; a shared command is registered anew on each build.
void AssignCommand(Menu& menu) {
  uint32_t& command = menu.shown.command;
  if (!command) command = SharedCommandOf(menu);
  if (!command) command = TakeNumber(menu.item);
  if (command < kMostCommands) return;
  auto& shared = TheCommands().shared;
  // Erasing first keeps one entry per item and moves it to the end, so the item built most
  // recently answers for the command.
  std::erase(shared, std::pair(command, menu.item));
  shared.emplace_back(command, menu.item);
}

void GiveBackCommand(const Menu& menu) {
  auto& [items, last, shared] = TheCommands();
  const uint32_t command = menu.shown.command;
  // Only this item's own pair goes; other items with the same shared command stay registered.
  if (command >= kMostCommands) std::erase(shared, std::pair(command, menu.item));
  if (command && command < kMostCommands) items[command] = nullptr;
}

// ---- Building ----

// What the bar's menus hold for the application's own menu.
struct ApplicationItems {
  std::vector<MenuItemRecord> first;
  MenuItemRecord preferences,
      quit{.text = std::string(Localized("Quit").Bytes()), .key = {.character = 'q'}, .command = kQuitCommand};
};

std::string ShownText(const string& text) { return std::string(StripAmpersand(text).GetUTF8String().Bytes()); }

class Builder {
 public:
  explicit Builder(ApplicationItems* application) : application_(application) {}  // null: special items stay in place

  // Separators at the end are dropped, including those left there because the items after them
  // were hidden or moved to the application's menu.
  MenuRef Build(const MenuPath& path) {
    const Menu& menu = MenuOf(path.menu.get());
    auto built = std::make_shared<MenuRecord>();
    built->title = menu.shown.text;
    built->enabled = menu.shown.enabled;
    built->items.reserve(menu.children.size());
    ForEachItem(path, [&](RuntimeObject* item) {
      AddItem(path, MenuOf(item), built->items);
      return true;
    });
    while (!built->items.empty() && built->items.back().isSeparator) built->items.pop_back();
    return built;
  }

 private:
  void AddItem(const MenuPath& path, Menu& menu, std::vector<MenuItemRecord>& items) {
    // Comes before the tests for visibility, so hidden items get a command too.
    AssignCommand(menu);
    if (application_ && menu.item->runtimeClass != plain_) {
      // The item's text is not taken over and its visibility is not asked: the quit entry keeps
      // its localized text and is always shown.
      if (menu.shown.command == kQuitCommand) return Change(application_->quit, menu);
      if (menu.shown.command == kPreferencesCommand) {
        if (!menu.visible) return;
        application_->preferences.text = menu.shown.text;
        return Change(application_->preferences, menu);
      }
      if (ObjectIsa(menu.item, AppleMenuItemClass())) return Add(path, menu, application_->first);
    }
    Add(path, menu, items);
  }
  static void Change(MenuItemRecord& special, const Menu& menu) {
    special.command = menu.shown.command;
    special.enabled = menu.shown.enabled;
    // An item without a key leaves the record's own in place, which for quit is 'q'.
    if (!menu.commandKey.empty()) special.key = ParseSimpleShortcut(menu.commandKey);
  }
  void Add(const MenuPath& path, const Menu& menu, std::vector<MenuItemRecord>& items) {
    if (!menu.visible) return;
    MenuItemRecord& item = items.emplace_back(menu.shown);
    if (const PictureContents icon = ContentsOf(menu.icon.get()); icon.pixels)
      item.icon = icon.pixels->Image(icon.whiteIsTransparent);
    if (menu.children.empty()) return;
    item.checked = false;
    item.key = {};
    // The place is remembered because the reference may not survive the nested Build. If an Apple
    // menu item has another one in its submenu, both go into application_->first, and adding the
    // inner one can reallocate that vector.
    const size_t place = items.size() - 1;
    MenuRef submenu = Build({Object(menu.item), &path});  // which may add to these items
    items[place].submenu = std::move(submenu);
  }

  ApplicationItems* const application_;
  RuntimeClass* const plain_ = LookupObjectDefinition(MenuItemClass());
};
}  // namespace

Menu::~Menu() { GiveBackCommand(*this); }

// ---- Changing ----

void SetText(Menu& menu, const string& text) {
  menu.text = text;
  menu.shown.text = ShownText(text);
  // Tested on the stripped text, and again at each change, so a separator becomes an ordinary item
  // when it gets another text.
  menu.shown.isSeparator = menu.shown.text == "-";
  SetMenuBarDirty();
}
void SetCommandKey(Menu& menu, const string& key) {
  menu.commandKey = key;
  menu.shown.key = ParseShortcut(key);
  SetMenuBarDirty();
}
void Enable(RuntimeObject* item, bool enable) {
  MenuOf(item).shown.enabled = enable;
  SetMenuBarDirty();
}

// The index may equal the number of children, which appends; a larger one is not allowed.
void InsertChild(Menu& menu, size_t index, RuntimeObject* item) {
  menu.children.emplace(menu.children.begin() + static_cast<ptrdiff_t>(index), item);
  SetMenuBarDirty();
}
void RemoveChild(Menu& menu, size_t index) {
  // Keeps the item alive until the vector is consistent again, since releasing the last reference
  // can run the item's destruction.
  const Object removed = std::move(menu.children[index]);  // goes last
  menu.children.erase(menu.children.begin() + static_cast<ptrdiff_t>(index));
  SetMenuBarDirty();
}
void RemoveChild(Menu& menu, RuntimeObject* item) {
  // The list may hold the last reference, and the pointer is still compared while entries are
  // being erased. Every occurrence of the item goes.
  const Object held(item);
  if (std::erase_if(menu.children, [&](const Object& each) { return each.get() == item; })) SetMenuBarDirty();
}
// Looks at direct children only; the first match wins, and without one the result is empty.
Object ChildNamed(const Menu& menu, const string& name) {
  for (const Object& child : menu.children)
    if (CompareNames(MenuOf(child.get()).name, name) == 0) return child;
  return {};
}

// ---- For the Menu Manager ----

MenuRef BuildMenu(RuntimeObject* item) { return Builder(nullptr).Build({Object(item)}); }

std::vector<MenuRef> BuildMenuBar(RuntimeObject* menuBar) {
  const std::string path = ExecutablePath();
  // With no slash, rfind gives npos and adding 1 wraps to 0, so the whole path becomes the title.
  auto application = std::make_shared<MenuRecord>(MenuRecord{.title = path.substr(path.rfind('/') + 1)});
  std::vector<MenuRef> menus{application};
  ApplicationItems special;
  Builder builder(&special);
  const MenuPath bar{Object(menuBar)};
  ForEachItem(bar, [&](RuntimeObject* item) {
    // Built even when the menu is hidden, so that quit and preferences items inside it still reach
    // the application's menu.
    MenuRef menu = builder.Build({Object(item), &bar});
    if (MenuOf(item).visible) menus.push_back(std::move(menu));
    return true;
  });
  // The application's record is already first in the list but can be filled only now, after all
  // menus have handed over their special items.
  application->items = std::move(special.first);
  if (special.preferences.command) application->items.push_back(std::move(special.preferences));
  if (!application->items.empty()) application->items.push_back({.isSeparator = true});
  application->items.push_back(std::move(special.quit));
  return menus;
}

Object ItemOfCommand(uint32_t command) {
  const auto& [items, given, shared] = TheCommands();
  if (command < items.size()) return Object(items[command]);
  // Searched from the back to find the latest registration. An unknown command, or a quit without
  // any item behind it, gives an empty Object.
  const auto last = std::find_if(shared.rbegin(), shared.rend(), [&](auto& each) { return each.first == command; });
  return last == shared.rend() ? Object() : Object(last->second);
}
}  // namespace qz
