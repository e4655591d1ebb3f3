#include "ui/MacOSMenu.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "platform/display/Display.h"
#include "platform/toolbox/MenuStrip.h"
#include "platform/toolbox/ThemeMenus.h"
#include "platform/toolbox/Windows.h"
#include "platform/wait.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/ContextualMenu.h"
#include "qzruntime/ui/MacOSMenu.h"
#include "qzruntime/ui/application.h"
#include "runtime/RunTimer.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Subclass.h"
#include "support/XServer.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/ContextualMenu.h"
#include "ui/Menu.h"
#include "ui/MenuStateManager.h"
#include "ui/application.h"
#include "ui/eventLayer.h"
#include "ui/menuShortcut.h"
#include "ui/menubar.h"

namespace qz {
namespace {
// ---- Shortcuts ----

std::string Describe(MenuKey key) {
  if (key == MenuKey{}) return "";
  std::string text;
  if (!(key.modifiers & MenuKey::kNoCommand)) text += "Cmd ";
  if (key.modifiers & MenuKey::kShift) text += "Shift ";
  if (key.modifiers & MenuKey::kOption) text += "Opt ";
  if (key.modifiers & MenuKey::kControl) text += "Ctrl ";
  return text + (key.code ? std::to_string(key.code) : std::string(1, static_cast<char>(key.character)));
}

TEST(MenuShortcuts, AreReadAsProgramsWriteThem) {
  struct {
    const char *text, *full, *simple, *shown;
  } cases[] = {{"S", "Cmd S", "Cmd S", "Ctrl+S"},
               {"+", "Cmd +", "Cmd +", "Ctrl++"},
               {"F5", "96", "Cmd 5", "F5"},
               {"Cmd+F5", "Cmd 96", "Cmd 5", "Ctrl+F5"},
               {"ctrl+shift+x", "Shift Ctrl x", "Cmd Shift Ctrl x", "Ctrl+Shift+x"},
               {"Option+Cmd+P", "Cmd Opt P", "Cmd Opt P", "Ctrl+Alt+P"},
               {"Opt+Cmd+P", "Cmd Opt P", "Cmd P", "Ctrl+P"},
               {"Cmd+-", "Cmd -", "Cmd -", "Ctrl+-"},
               {"Cmd++", "Cmd +", "Cmd +", "Ctrl++"},
               {"Cmd+Backspace", "Cmd 51", "Cmd e", "Ctrl+Bksp"},
               {"Cmd-left arrow", "Cmd 123", "Cmd w", "Ctrl+Left Arrow"},
               {"Insert", "114", "Cmd t", "Ins"},
               {"Home", "115", "Cmd e", "Home"},
               {"Ctrl+End", "Ctrl 119", "Cmd Ctrl d", "Ctrl+End"},
               {"Escape", "53", "Cmd e", "Esc"},
               {"PgUp", "116", "Cmd p", "Page Up"},
               {"Shift-Pg Dn", "Shift 121", "Cmd Shift n", "Shift+Page Down"},
               {"Shift+S", "Cmd Shift S", "Cmd Shift S", "Shift+S"},
               {"Option+S", "Opt S", "Cmd Opt S", "Alt+S"},
               {"Shift+F5", "Shift 96", "Cmd Shift 5", "Shift+F5"},
               {"Keypad", "", "Cmd d", "Keypad"},
               {"Cmd+Keypad", "Cmd d", "Cmd d", "Ctrl+Keypad"}};
  for (auto& c : cases) {
    stringStorage* shown = string("before").Detach();
    for (const char* text : {c.text, ""}) Win32InterpretMenuShortcut(string(text).storage(), &shown);
    EXPECT_EQ(Describe(ParseShortcut(c.text)), c.full) << c.text;
    EXPECT_EQ(Describe(ParseSimpleShortcut(c.text)), c.simple) << c.text;
    EXPECT_EQ(string::Adopt(shown).Bytes(), c.shown) << c.text;
  }
}

// ---- Items ----

Object New(ObjectDefinition* itsClass, const char* text, const char* name = "") {
  auto item = Object::Adopt(CreateInstance(itsClass));
  RuntimeMenuItemTextSetter(item.get(), 0, string(text).storage());
  RuntimeMenuItemNameSetter(item.get(), 0, string(name).storage());
  return item;
}
Object Add(const Object& menu, const char* text, const char* name = "", ObjectDefinition* itsClass = MenuItemClass()) {
  Object item = New(itsClass, text, name);
  RuntimeMenuItemAppend(menu.get(), item.get());
  return item;
}

// "File(New Recent(Letter) - Close)": disabled items in brackets, checked ones with a star.
std::string Describe(const MenuRecord& menu) {
  std::string text = menu.title + "(";
  for (const MenuItemRecord& item : menu.items) {
    if (&item != &menu.items[0]) text += " ";
    const std::string shown = item.submenu ? Describe(*item.submenu) : item.isSeparator ? "-" : item.text;
    text += item.enabled || item.isSeparator ? shown : "[" + shown + "]";
    if (item.checked) text += "*";
  }
  return text + ")";
}
std::string Items(const Object& menu) {
  const std::string text = Describe(*BuildMenu(menu.get()));
  return text.substr(text.find('('));
}

TEST(MenuItems, AreChangedByPositionAndName) {
  const Object menu = New(MenuItemClass(), "Menu");
  Add(menu, "A", "Letter");
  const Object b = Add(menu, "B", "Other"), c = New(MenuItemClass(), "C");
  Add(b, "Deep", "Inner");
  RuntimeMenuItemInsert(menu.get(), 0, c.get());
  RuntimeMenuItemAppend(menu.get(), nullptr);
  RuntimeMenuItemAppend(menu.get(), c.get());
  EXPECT_EQ(Items(menu), "(C A B(Deep) C)");
  RuntimeMenuItemRemoveByName(menu.get(), string("inner").storage());
  RuntimeMenuItemRemoveItem(menu.get(), c.get());
  EXPECT_EQ(Items(menu), "(A B(Deep))");
  RuntimeMenuItemSwap(menu.get(), string("LETTER").storage(), c.get());
  EXPECT_EQ(Items(menu), "(C B(Deep))");
  RuntimeMenuItemSwap(menu.get(), string("Other").storage(), nullptr);
  EXPECT_EQ(TakeAlerts().size(), 1u);
  EXPECT_EQ(Items(menu), "(C B(Deep))");
  for (int32_t index : {-1, 2}) {
    EXPECT_EQ(Caught([&] { RuntimeMenuItemItem(menu.get(), index); }), "OutOfBoundsException");
    EXPECT_EQ(Caught([&] { RuntimeMenuItemRemoveIndex(menu.get(), index); }), "OutOfBoundsException");
  }
  EXPECT_EQ(Caught([&] { RuntimeMenuItemInsert(menu.get(), 3, nullptr); }), "OutOfBoundsException");
}

TEST(MenuItems, OfAnArrayAreFoundByTheirIndex) {
  const Object bar = New(MenuBarClass(), ""), menu = Add(bar, "Window");
  for (int32_t i = 0; i < 2; ++i) RuntimeMenuItemIndexSetter(Add(menu, "Letter", "WindowItem").get(), 0, i);
  Add(menu, "Last", "Last");
  auto find = [&](const char* name, int32_t index) {
    return Object::Adopt(RuntimeMenuItemLookupArray(bar.get(), string(name).storage(), index));
  };
  EXPECT_TRUE(find("last", kNoIndex));
  EXPECT_FALSE(find("WindowItem", kNoIndex));
  EXPECT_TRUE(find("windowitem", 1));
  const Object clone = New(MenuItemClass(), "Clone", "WindowItem");
  MenuBarInstallClone(bar.get(), clone.get());
  EXPECT_EQ(Items(menu), "(Letter Letter Clone Last)");
  EXPECT_EQ(find("WindowItem", 2).get(), clone.get());
}

TEST(MenuItems, MayLieInThemselves) {
  const Object bar = New(MenuBarClass(), ""), menu = Add(bar, "Menu"), inner = Add(menu, "Inner");
  RuntimeMenuItemAppend(inner.get(), menu.get());
  Add(inner, "Item");
  EXPECT_EQ(Items(bar), "(Menu(Inner(Item)))");
  EXPECT_FALSE(RuntimeMenuItemLookup(bar.get(), string("Nobody").storage()));
  EXPECT_FALSE(MenuItemLookupByClass(bar.get(), QuitMenuItemClass()));
  RuntimeMenuItemRemoveIndex(inner.get(), 0);  // so that they can be released
}

TEST(MenuItems, KeepTheirCommands) {
  const Object first = New(MenuItemClass(), ""), second = New(MenuItemClass(), "");
  const Object copy = Add(first, "Copy", "EditCopy"), other = Add(second, "Copy", "editcopy"), plain = Add(first, "A");
  const uint32_t command = BuildMenu(first.get())->items[1].command;
  EXPECT_EQ(BuildMenu(first.get())->items[1].command, command);
  EXPECT_EQ(ItemOfCommand(command).get(), plain.get());
  EXPECT_EQ(ItemOfCommand("copy"_type).get(), copy.get());
  BuildMenu(second.get());
  EXPECT_EQ(ItemOfCommand("copy"_type).get(), other.get());
  RuntimeMenuItemRemoveIndex(second.get(), 0);
}

TEST(MenuBars, GiveSpecialItemsToTheApplicationsMenu) {
  const Object bar = New(MenuBarClass(), ""), file = Add(bar, "&File"), hidden = Add(bar, "Hidden");
  RuntimeMenuItemVisibleSetter(hidden.get(), 0, 0);
  Add(file, "&New");
  RuntimeMenuItemVisibleSetter(Add(file, "Gone").get(), 0, 0);
  Add(file, "-");
  Add(file, "Close");
  Add(file, "-");
  Add(file, "Leave", "", QuitMenuItemClass());
  const Object settings = Add(file, "Settings", "", PrefsMenuItemClass());
  const Object about = Add(hidden, "About", "", AppleMenuItemClass());
  Add(about, "Help", "", AppleMenuItemClass());
  Add(hidden, "Updates", "", AppleMenuItemClass());
  const std::vector<MenuRef> menus = BuildMenuBar(bar.get());
  ASSERT_EQ(menus.size(), 2u);
  EXPECT_EQ(Describe(*menus[0]), "tests(About() Help Updates Settings - Quit)");
  EXPECT_EQ(Describe(*menus[1]), "File(New - Close)");
  RuntimeMenuItemVisibleSetter(settings.get(), 0, 0);
  EXPECT_EQ(Describe(*BuildMenuBar(bar.get())[0]), "tests(About() Help Updates - Quit)");
}

// ---- States ----

TEST(MenuStates, TellTheirWidgetsOfChangedItems) {
  struct Widget : MenuWidgetManager {
    using MenuWidgetManager::MenuWidgetManager;
    void StateChanged(uint32_t changes) override { told.push_back(changes); }
    std::vector<uint32_t> told;
  };
  MenuStateManager file, recent, open;
  {
    Widget widget(&file);
    file.AppendChild(&open);
    file.InsertChild(&recent, 9);
    file.InsertChild(&open, 0);
    ++file.deferrals;
    file.RemoveChild(size_t{1});
    --file.deferrals;
    file.RemoveChild(&open);
    file.RemoveChild(&open);  // there is none any more
    EXPECT_EQ(widget.told, std::vector<uint32_t>(4, MenuStateManager::kChildren));
    EXPECT_FALSE(file.ConstructAndAttachMenuWidgets());
  }
  file.AppendChild(&open);  // for nobody
}

// ---- In an application ----

constexpr uint32_t kReturn = 0xFF0D, kEscape = 0xFF1B, kRight = 0xFF53, kDown = 0xFF54;

std::string log;
std::map<std::string, std::function<void(RuntimeObject*)>> handlers;  // by event
uint8_t answer;
int32_t frameOfNext;  // window

template <int number>
uint8_t Handle(RuntimeObject*, int32_t index) {
  constexpr const char* kOwners[] = {"control", "window", "application"};
  log += std::string(kOwners[number]) + (index == kNoIndex ? "" : std::to_string(index)) + " ";
  return answer;
}
uint8_t Act(RuntimeObject*) {
  log += "item ";
  return answer;
}
void Call(const char* event, RuntimeObject* self) {
  if (const auto handler = handlers[event]) handler(self);
}

void Pass() {
  for (int pass = 0; pass < 12; ++pass) RuntimeDoEvents(nullptr, 0);
}

struct MenusOfApplication : testing::Test {
  Object application, bar = New(MenuBarClass(), ""), file = Add(bar, "File");

  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(1000, 800));
    log.clear();
    answer = 1;
    static RuntimeClass* const applications =
        Subclass("App", ApplicationClass(),
                 {On(ApplicationHooks.EnableMenuItems, [](RuntimeObject* self) { Call("Application", self); })});
    application = Object::Adopt(RuntimeNewObject(applications));
    gApplicationObject = application.get();
    AppMenuBarSetter(gApplicationObject, 0, bar.get());
  }
  void TearDown() override {
    handlers.clear();
    AppMenuBarSetter(gApplicationObject, 0, nullptr);
    gApplicationObject = nullptr;
    SetDisplay(nullptr);
  }

  Object Open(int32_t frame = 0) {
    static RuntimeClass* const windows =
        Subclass("Letter", WindowBaseClass(),
                 {On(WindowHooks.Layout, [](RuntimeObject* self) { View(self)->frame = frameOfNext; }),
                  On(WindowHooks.EnableMenuItems, [](RuntimeObject* self) { Call("Window", self); }),
                  On(WindowHooks.ConstructContextualMenu,
                     [](RuntimeObject*, RuntimeObject* base, int32_t, int32_t) -> uint8_t {
                       Call("Construct", base);
                       return 0;
                     }),
                  On(WindowHooks.ContextualMenuAction, [](RuntimeObject*, RuntimeObject* item) -> uint8_t {
                    log += "window " + std::string(MenuOf(item).text.Bytes());
                    return 1;
                  })});
    frameOfNext = frame;
    auto window = Object::Adopt(RuntimeNewObject(windows));
    RuntimeShowWindow(window.get());
    Pass();
    return window;
  }
  void Press(uint32_t key) { TheDisplay().Post({.kind = Input::kKey, .key = key}); }
  std::string Choose(const Object& item) {
    const bool isHandled = RuntimeMenuItemClick(item.get());
    return std::exchange(log, {}) + (isHandled ? "!" : "");
  }
};

TEST_F(MenusOfApplication, AChoiceGoesFromTheControlToTheItem) {
  static RuntimeClass* const acting = Subclass("Acting", MenuItemClass(), {On(MenuItemHooks.Action, Act)});
  const auto item = Object::Adopt(RuntimeNewObject(acting));
  RuntimeMenuItemNameSetter(item.get(), 0, string("FileNew").storage());
  RuntimeMenuItemAppend(file.get(), item.get());
  ApplicationAddMenuHandler(gApplicationObject, string("FileNew").storage(), reinterpret_cast<void*>(Handle<2>));
  EXPECT_EQ(Choose(item), "application !");

  const Object window = Open();
  WindowAddMenuHandler(window.get(), string("filenew").storage(), reinterpret_cast<void*>(Handle<1>));
  const auto control = Object::Adopt(WindowAllocateObject(window.get(), LookupObjectDefinition(RectControlClass())));
  auto* record = Instance<RuntimeControl>(control.get());
  ControlAddMenuHandler(control.get(), string("FileNew").storage(), reinterpret_cast<void*>(Handle<0>));
  auto* pane = new SubPane(View(window.get())->window);
  pane->SetRunControl(record);
  SetFocusPane(pane);
  EXPECT_EQ(Choose(item), "control !");
  answer = 0;
  RuntimeMenuItemIndexSetter(item.get(), 0, 3);
  EXPECT_EQ(Choose(item), "control3 window3 application3 item ");
  pane->Close();
  RuntimeCloseWindow(window.get());
}

TEST_F(MenusOfApplication, ItemsAreEnabledWhenSomebodyServesThem) {
  Add(file, "Nobody", "Nobody");
  Add(file, "Served", "Served");
  RuntimeMenuItemAutoEnableSetter(Add(file, "ByHand", "Served").get(), 0, 0);
  const Object kept = Add(file, "Kept"), last = Add(file, "Last");
  ApplicationAddMenuHandler(gApplicationObject, string("Served").storage(), reinterpret_cast<void*>(Handle<2>));
  handlers["Application"] = [&](RuntimeObject*) { RuntimeEnableMenu(kept.get()); };
  handlers["Window"] = [&](RuntimeObject*) { RuntimeEnableMenu(last.get()); };
  enableMenuItems();
  EXPECT_EQ(Items(bar), "(File([Nobody] Served [ByHand] Kept [Last]))");
  constexpr int32_t kModalFrame = 2;
  const Object window = Open(kModalFrame);
  enableMenuItems();
  EXPECT_EQ(Items(bar), "(File([Nobody] [Served] [ByHand] [Kept] Last))");
  RuntimeCloseWindow(window.get());
}

TEST_F(MenusOfApplication, ADocumentThatIsWaitedForKeepsItsOwnItems) {
  Add(file, "Own", "Own");
  Add(file, "Served", "Served");
  Add(file, "Leave", "", QuitMenuItemClass());
  ApplicationAddMenuHandler(gApplicationObject, string("Served").storage(), reinterpret_cast<void*>(Handle<2>));
  const Object document = Open();
  WindowAddMenuHandler(document.get(), string("Own").storage(), reinterpret_cast<void*>(Handle<1>));
  std::string seen;
  auto show = [&] {
    TheDisplay().Post({.kind = Input::kCall, .call = [&] {
                         Pass();
                         seen = Items(bar);
                         RuntimeHideWindow(document.get());
                       }});
    RuntimeShowModal(document.get());
    return seen;
  };
  EXPECT_EQ(show(), "(File(Own Served Leave))") << "nobody else is there";
  const Object behind = Open();
  EXPECT_EQ(show(), "(File(Own [Served] Leave))");
  Pass();
  EXPECT_EQ(Items(bar), "(File([Own] Served Leave))");
  for (const Object& each : {document, behind}) RuntimeCloseWindow(each.get());
}

TEST_F(MenusOfApplication, ClosePopupWindowsWithThePressThatOpensThem) {
  Add(file, "A");
  ShowMenuBar();
  auto* window = new Window("", {100, 100, 300, 400}, Window::kDocument);
  auto* popup = new Window("", {400, 400, 500, 500}, Window::kPopup);
  Pass();
  const int x = 115, y = GetWindowBounds(window->Ref()).top - 5;
  ASSERT_EQ(TheDisplay().FrameAt(x, y), GetWindowFrame(window->Ref())) << "where the menus are";
  for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp}) TheDisplay().Post({.kind = kind, .x = x, .y = y});
  Pass();
  EXPECT_FALSE(popup->IsWanted());
  popup->Close();
  window->Close();
}

TEST_F(MenusOfApplication, HandlersThatEnableItemsDontBeginAgain) {
  const Object window = Open(), menu = New(MenuItemClass(), "");
  Add(menu, "A");
  int asked = 0;
  handlers["Window"] = [&](RuntimeObject*) {
    ++asked;
    enableMenuItems();
    RuntimeMenuItemPopUp(menu.get(), 50, 50);
  };
  enableMenuItems();
  EXPECT_EQ(asked, 1);
  handlers.clear();
  RuntimeCloseWindow(window.get());
}

TEST_F(MenusOfApplication, HandlersMayChangeTheMenusThatAreWalked) {
  static RuntimeObject* menu;
  menu = file.get();
  static RuntimeClass* const fleeting =
      Subclass("Fleeting", MenuItemClass(), {On(MenuItemHooks.EnableMenu, [](RuntimeObject*) {
                 while (RuntimeMenuItemCount(menu)) RuntimeMenuItemRemoveIndex(menu, 0);
               })});
  for (int i = 0; i < 3; ++i) {
    const auto item = Object::Adopt(RuntimeNewObject(fleeting));
    RuntimeMenuItemAppend(file.get(), item.get());
  }
  enableMenuItems();
  EXPECT_EQ(Items(bar), "(File)");
}

TEST_F(MenusOfApplication, AWindowMayHaveItsOwnBarOrNone) {
  const Object window = Open(), other = Open(), own = New(MenuBarClass(), "");
  Add(own, "Own");
  WindowMenuBarSetter(window.get(), 0, own.get());
  for (const Object& each : {other, window}) {
    windowMenusVisibleSetter(each.get(), 0, 1);
    View(each.get())->window->SelectWindow();
  }
  const auto shown = [&] {  // the titles, and which of the windows have them
    Pass();
    std::string text = GetMenuBar()[1]->title;
    for (const Object& each : {window, other})
      text += GetWindowStrip(View(each.get())->window->Ref()).bounds.bottom ? " x" : " -";
    return text;
  };
  EXPECT_EQ(shown(), "Own x x");
  constexpr int32_t kModalFrame = 2;
  const Object dialog = Open(kModalFrame);
  EXPECT_EQ(shown(), "Own x x") << "a dialog changes nothing behind it";
  RuntimeCloseWindow(dialog.get());
  windowMenusVisibleSetter(window.get(), 0, 0);
  EXPECT_EQ(shown(), "Own - x");
  rmbHideMenuBar();
  EXPECT_EQ(shown(), "Own - -");
  rmbSuspendMenuBar();
  EXPECT_EQ(shown(), "Own - x");
  rmbResumeMenuBar();
  EXPECT_EQ(shown(), "Own - -");
  rmbShowMenuBar();
  View(other.get())->window->SelectWindow();
  EXPECT_EQ(shown(), "File - x");
  for (const Object& each : {window, other}) RuntimeCloseWindow(each.get());
}

TEST_F(MenusOfApplication, WindowsKeepTheirStripsWhicheverIsInFront) {
  AppMenuBarSetter(gApplicationObject, 0, nullptr);
  const Object own = New(MenuBarClass(), ""), item = Add(Add(own, "Own"), "Act", "Act");
  const Object with = Open(), without = Open();
  WindowMenuBarSetter(with.get(), 0, own.get());
  WindowAddMenuHandler(with.get(), string("Act").storage(), reinterpret_cast<void*>(Handle<1>));
  WindowMove(with.get(), 100, 100, 200, 150);
  for (const Object& each : {with, without}) windowMenusVisibleSetter(each.get(), 0, 1);
  const auto frames = [&](const Object& front) {
    View(front.get())->window->SelectWindow();
    Pass();
    std::vector<Box> places;
    for (const Object& each : {with, without})
      places.push_back(GetWindowFrame(View(each.get())->window->Ref())->Bounds());
    return places;
  };
  const std::vector<Box> before = frames(with);
  EXPECT_EQ(before[0], (Box{100, 100 - theme::kStripHeight, 200, 150 + theme::kStripHeight}));
  EXPECT_EQ(frames(without), before);
  constexpr uint32_t kF10 = 0xFFC7;
  for (uint32_t key : {kF10, kReturn}) Press(key);
  Pass();
  EXPECT_EQ(log, "") << "there are no menus in front";
  for (Input::Kind kind : {Input::kDown, Input::kUp}) TheDisplay().Post({.kind = kind, .x = 300 - 5, .y = 90});
  for (uint32_t key : {kF10, kRight, kReturn}) Press(key);
  Pass();
  EXPECT_EQ(log, "window ") << "after a click into the strip";
  EXPECT_EQ(frames(without), before);
  for (const Object& each : {with, without}) RuntimeCloseWindow(each.get());
}

// What the keys of real keyboards run, by their codes: 38 is A on a US keyboard, and so on to the right.
TEST_F(MenusOfApplication, AreReachedFromEachKeyboard) {
  static RuntimeClass* const acting =
      Subclass("Named", MenuItemClass(), {On(MenuItemHooks.Action, [](RuntimeObject* self) -> uint8_t {
                 log += MenuOf(self).text.Bytes();
                 return 1;
               })});
  constexpr const char* kItems[][2] = {{"In", "Cmd++"},   {"Out", "Cmd+-"}, {"Save", "Cmd+S"},        {"Undo", "Cmd+Z"},
                                       {"Note", "Cmd+/"}, {"One", "Cmd+1"}, {"Three", "Shift+Cmd+3"}, {".", "F5"}};
  for (auto& [text, key] : kItems) {
    const auto item = Object::Adopt(RuntimeNewObject(acting));
    RuntimeMenuItemTextSetter(item.get(), 0, string(text).storage());
    RuntimeMenuItemCommandKeySetter(item.get(), 0, string(key).storage());
    RuntimeMenuItemAppend(file.get(), item.get());
  }
  constexpr struct {
    const char *layout, *keys, *chosen;  // F5 follows each key
  } kCases[] = {{"us", "ctrl+39 ctrl+52 ctrl+21 ctrl+shift+21 ctrl+20 ctrl+61 ctrl+10 ctrl+shift+12",
                 "Save.Undo..In.Out.Note.One.Three."},
                {"de", "ctrl+39 ctrl+52 ctrl+29 ctrl+47 ctrl+35 ctrl+61 ctrl+shift+16 ctrl+10 ctrl+shift+12",
                 "Save..Undo..In.Out.Note.One.Three."},
                {"fr", "ctrl+39 ctrl+25 ctrl+11 ctrl+shift+21 ctrl+15 ctrl+shift+60 ctrl+shift+10 ctrl+10 ctrl+19",
                 "Save.Undo..In.Out.Note.One..."},
                {"ru", "ctrl+39 ctrl+52 ctrl+47 ctrl+20 ctrl+10", "...Out.One."},
                {"ru,us", "ctrl+39 ctrl+52 ctrl+47", "Save.Undo.."}};
  SetDisplay(nullptr);
  XServer server;
  SetDisplay(NewX11Display());
  const Object window = Open();
  for (auto& c : kCases) {
    server.Run(std::string("setxkbmap ") + c.layout);
    std::string keys = c.keys;
    for (size_t at = 0; (at = keys.find(' ', at)) != keys.npos; at += 4) keys.replace(at, 1, " F5 ");
    server.Run("xdotool key " + keys + " F5");
    const std::string_view chosen = c.chosen;
    const Clock::Span end = Clock::Now() + std::chrono::seconds(20);
    while (std::ranges::count(log, '.') < std::ranges::count(chosen, '.') && Clock::Now() < end)
      RuntimeDoEvents(nullptr, 1);
    EXPECT_EQ(std::exchange(log, {}), chosen) << c.layout;
  }
  RuntimeCloseWindow(window.get());
  Pass();
}

TEST_F(MenusOfApplication, PopUpsAnswerWhatNobodyHandled) {
  const Object menu = New(MenuItemClass(), ""), a = Add(menu, "A"), b = Add(menu, "B", "Known");
  ApplicationAddMenuHandler(gApplicationObject, string("Known").storage(), reinterpret_cast<void*>(Handle<2>));
  auto popUp = [&](std::initializer_list<uint32_t> keys) {
    for (uint32_t key : keys) Press(key);
    return Object::Adopt(RuntimeMenuItemPopUp(menu.get(), 50, 50));
  };
  EXPECT_EQ(popUp({kDown, kReturn}).get(), a.get());
  EXPECT_FALSE(popUp({kDown, kDown, kReturn}));
  EXPECT_EQ(log, "application ");
  EXPECT_FALSE(popUp({kDown, kEscape}));
  EXPECT_FALSE(popUp({}));
}

// ---- While a menu is open ----

std::function<void()> tick;

// Calls act() once, as a timer, while the menu is open; then the keys arrive. Answers what was chosen.
std::string PopUpBeside(const Object& menu, std::function<void()> act) {
  static RuntimeClass* const timers =
      Subclass("Once", TimerClass(), {On(Event<void()>("Action()"), [](RuntimeObject*) { tick(); })});
  const auto timer = Object::Adopt(RuntimeNewObject(timers));
  tick = std::move(act);
  timerPeriodSetter(timer.get(), 0, 1);
  timerModeSetter(timer.get(), 0, 1);
  SleepUntil(Clock::Now() + std::chrono::milliseconds(40));  // timers know nothing smaller than a tick
  for (uint32_t key : {kDown, kReturn}) TheDisplay().Post({.kind = Input::kKey, .key = key});
  const auto chosen = Object::Adopt(RuntimeMenuItemPopUp(menu.get(), 50, 50));
  Pass();
  return chosen ? std::string(MenuOf(chosen.get()).text.Bytes()) : "";
}

TEST_F(MenusOfApplication, TimersGoOnBesideAnOpenMenu) {
  const Object menu = New(MenuItemClass(), "");
  Add(menu, "A");
  Object window = Open();
  struct {
    const char* what;
    std::function<void()> act;
    std::string chosen;
  } cases[] = {
      {"nothing special", [] { log += "tick"; }, "A"},
      {"events go on to the menu", [] { RuntimeDoEvents(nullptr, -1); }, "A"},
      {"the menu changes", [&] { RuntimeMenuItemTextSetter(Add(menu, "B").get(), 0, string("C").storage()); }, "A"},
      {"another menu", [&] { EXPECT_TRUE(Object::Adopt(RuntimeMenuItemPopUp(menu.get(), 9, 9))); }, ""},
      {"a window shows", [&] { RuntimeShowWindow((window = Open()).get()); }, ""},
      {"the window closes", [&] { RuntimeCloseWindow(window.get()); }, ""},
      {"the item dies",
       [&] {
         RuntimeMenuItemRemoveIndex(menu.get(), 0);
         BuildMenu(Add(New(MenuItemClass(), ""), "Another").get());
       },
       ""}};
  for (auto& c : cases) EXPECT_EQ(PopUpBeside(menu, c.act), c.chosen) << c.what;
  EXPECT_EQ(log, "tick");
  while (CountWindows()) RuntimeCloseWindow(WindowAt(0));
}

TEST_F(MenusOfApplication, BehindAModalWindowServeNothing) {
  const Object item = Add(file, "New", "New", MenuItemClass());
  RuntimeMenuItemCommandKeySetter(item.get(), 0, string("F5").storage());
  ApplicationAddMenuHandler(gApplicationObject, string("New").storage(), reinterpret_cast<void*>(Handle<2>));
  const Object document = Open();
  windowMenusVisibleSetter(document.get(), 0, 1);
  WindowMove(document.get(), 100, 100, 300, 200);
  constexpr uint32_t kF5 = 0xFFC2, kF10 = 0xFFC7;
  const auto use = [&] {
    View(document.get())->window->SelectWindow();  // as a desktop may do
    Pass();
    for (uint32_t key : {kF5, kF10, kRight, kReturn}) Press(key);
    Pass();
    return std::exchange(log, {});
  };
  EXPECT_EQ(use(), "application application ");
  constexpr int32_t kModalFrame = 2;
  const Object dialog = Open(kModalFrame);
  EXPECT_EQ(use(), "");
  RuntimeCloseWindow(dialog.get());
  EXPECT_EQ(use(), "application application ");
  RuntimeCloseWindow(document.get());
}

TEST_F(MenusOfApplication, CopyWhatIsTypedIntoAPaletteThatIsADialog) {
  struct Field : SubPane {
    using SubPane::SubPane;
    bool HandleRuntimeMenuCommand(RuntimeObject*) override { return log += "copied ", true; }
  };
  constexpr int32_t kFloatingFrame = 3;
  const Object copy = Add(file, "Copy", "EditCopy"), document = Open(), palette = Open(kFloatingFrame);
  auto* behind = new Field(View(document.get())->window);
  auto* field = new Field(View(palette.get())->window);
  const auto copyIn = [&](SubPane* pane) { return SetFocusPane(pane), Choose(copy); };
  EXPECT_EQ(copyIn(behind) + copyIn(field), "copied !copied !");
  std::string copied;
  TheDisplay().Post({.kind = Input::kCall, .call = [&] {
                       copied = copyIn(behind) + "|" + copyIn(field);
                       RuntimeHideWindow(palette.get());
                     }});
  RuntimeShowModal(palette.get());
  EXPECT_EQ(copied, "|copied !") << "the document waits";
  for (const Object& each : {palette, document}) RuntimeCloseWindow(each.get());
}

TEST_F(MenusOfApplication, AContextualMenuTellsTheTextOfTheRow) {
  static RuntimeClass* const menus = Subclass(
      "Rows", ContextualMenuClass(), {On(ContextualMenuHooks.Action, [](RuntimeObject* self, stringStorage* text) {
        contextualMenuResetContent(self);
        log += Bytes(text);
      })});
  const auto menu = Object::Adopt(RuntimeNewObject(menus));
  contextualMenuOpen(menu.get());
  EXPECT_EQ(log, "");
  contextualMenuAddRow(menu.get(), string("A").storage());
  contextualMenuAddSeparator(menu.get());
  contextualMenuAddRow(menu.get(), string("B").storage());
  for (uint32_t key : {kDown, kDown, kReturn}) Press(key);
  contextualMenuOpen(menu.get());
  EXPECT_EQ(log, "B");
}

TEST_F(MenusOfApplication, AMenuOfTheLibraryTellsItsListener) {
  struct : ContextualMenuImp::Listener {
    void ItemChosen(ContextualMenuImp&, RuntimeObject* item) override { log += MenuOf(item).name.Bytes(); }
    void NothingChosen(ContextualMenuImp&) override { log += " nothing"; }
  } listener;
  ContextualMenuImp menu;
  menu.listener = &listener;
  RuntimeMenuItemAppend(menu.root.get(), CreateRunMenuItem("Letter", "A").get());
  const Point place{50, 50};
  for (uint32_t key : {kDown, kReturn}) Press(key);
  EXPECT_TRUE(menu.ShowContextualMenu(&place));
  EXPECT_FALSE(menu.ShowContextualMenu(nullptr));
  EXPECT_EQ(log, "Letter nothing");
}

TEST_F(MenusOfApplication, ARightClickAsksTheWindowForItems) {
  const Object window = Open();
  handlers["Construct"] = [](RuntimeObject* base) { Add(Object(base), "-"); };
  EXPECT_FALSE(DisplayObjectContextualMenu(window.get(), 10, 10));
  handlers["Construct"] = [](RuntimeObject* base) { Add(Object(base), "Bigger"); };
  for (uint32_t key : {kDown, kReturn}) Press(key);
  EXPECT_TRUE(DisplayObjectContextualMenu(window.get(), 10, 10));
  EXPECT_EQ(log, "window Bigger");

  // A ContainerControl in it is asked first, for what lies in there.
  const auto host = Object::Adopt(WindowAllocateObject(window.get(), LookupObjectDefinition(RectControlClass())));
  const Object inner = Open();
  RuntimeCloseWindow(inner.get());
  View(inner.get())->shownBy = WeakReference(host.get());
  const auto inside = Object::Adopt(WindowAllocateObject(inner.get(), LookupObjectDefinition(RectControlClass())));
  std::string rows;
  handlers["Construct"] = [&](RuntimeObject* base) {
    Add(Object(base), rows.empty() ? "Inner" : "Outer"), rows += "x";
  };
  for (uint32_t key : {kDown, kDown, kReturn}) Press(key);
  log.clear();
  EXPECT_TRUE(DisplayObjectContextualMenu(inside.get(), 10, 10));
  EXPECT_EQ(log, "window Outer");
  RuntimeCloseWindow(window.get());
}
}  // namespace
}  // namespace qz
