// Menus whose handlers do at random what applications do at the worst moment: change the menus that are walked or open,
// put one into itself, close the window, show a modal one, pop up another menu, let events through, raise. Timers do
// the same while the user is in a menu. QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <string>

#include "platform/display/Display.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/MacOSMenu.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/ExceptionClasses.h"
#include "runtime/RunTimer.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/MacOSMenu.h"
#include "ui/Menu.h"
#include "ui/application.h"
#include "ui/menubar.h"

namespace qz {
namespace {
constexpr size_t kItems = 30, kWindows = 4;
constexpr int kPasses = 3000, kDeepest = 6;

std::mt19937 numbers;
int Random(size_t below) { return static_cast<int>(numbers() % below); }

std::vector<Object> items, bars, windows;  // that the application holds
std::map<std::string, int> calls;
int depth;

Object Any(const std::vector<Object>& objects) {
  return objects.empty() ? Object() : objects[static_cast<size_t>(Random(objects.size()))];
}
Object AnyMenu() { return Any(Random(3) ? items : bars); }
string AnyName() { return string(std::string(1, static_cast<char>('a' + Random(5))).c_str()); }

void DoAnything();
void Handle(const char* event) {
  ++calls[event];
  if (depth >= kDeepest || Random(2)) return;
  ++depth;
  DoAnything();
  --depth;
}

template <const char* event, class... Arguments>
void Hear(RuntimeObject*, Arguments...) {
  Handle(event);
}
template <const char* event, class... Arguments>
uint8_t Answer(RuntimeObject*, Arguments...) {
  Handle(event);
  return Random(2) != 0;
}
constexpr char kAction[] = "Action", kEnableMenu[] = "EnableMenu", kEnableItems[] = "EnableMenuItems",
               kChosen[] = "ContextualMenuAction", kTimer[] = "timer", kHandler[] = "menu handler";

uint8_t HandleMenu(RuntimeObject*, int32_t) {
  Handle(kHandler);
  return Random(2) != 0;
}

void MakeItem() {
  static RuntimeClass* const plain =
      Subclass("BusyItem", MenuItemClass(),
               {On(MenuItemHooks.Action, Answer<kAction>), On(MenuItemHooks.EnableMenu, Hear<kEnableMenu>)});
  static RuntimeClass* const special = LookupObjectDefinition(Random(2) ? PrefsMenuItemClass() : AppleMenuItemClass());
  auto item = Object::Adopt(RuntimeNewObject(Random(8) ? plain : special));
  RuntimeMenuItemNameSetter(item.get(), 0, AnyName().storage());
  RuntimeMenuItemTextSetter(item.get(), 0, string(Random(6) ? "Item" : "-").storage());
  if (Random(2)) RuntimeMenuItemCommandKeySetter(item.get(), 0, AnyName().storage());
  items.push_back(item);
  if (const Object menu = AnyMenu()) RuntimeMenuItemAppend(menu.get(), item.get());
}

void OpenWindow(bool isModal) {
  static bool modal;
  static RuntimeClass* const itsClass =
      Subclass("Letter", WindowBaseClass(),
               {On(WindowHooks.Layout,
                   [](RuntimeObject* self) {
                     WindowMove(self, 20 + Random(100), 60 + Random(60), 300, 150);
                     windowFrameSetter(self, 0, modal ? 1 : 0);
                     WindowVisibleSetter(self, 0, 1);
                   }),
                On(WindowHooks.AddMenuHandlers,
                   [](RuntimeObject* self, RuntimeObject*) {
                     for (int i = 0; i < 3; ++i)
                       WindowAddMenuHandler(self, AnyName().storage(), reinterpret_cast<void*>(HandleMenu));
                   }),
                On(WindowHooks.EnableMenuItems, Hear<kEnableItems>),
                On(WindowHooks.ConstructContextualMenu,
                   [](RuntimeObject*, RuntimeObject* base, int32_t, int32_t) -> uint8_t {
                     if (const Object item = Any(items)) RuntimeMenuItemAppend(base, item.get());
                     Handle("ConstructContextualMenu");
                     return Random(2) != 0;
                   }),
                On(WindowHooks.ContextualMenuAction, Answer<kChosen>)});
  modal = isModal;
  auto made = Object::Adopt(RuntimeNewObject(itsClass));
  windows.push_back(made);
  WindowDefaultConstructor(made.get());
}

void Empty(RuntimeObject* menu) {
  while (RuntimeMenuItemCount(menu)) RuntimeMenuItemRemoveIndex(menu, 0);
}
void Release(std::vector<Object>& objects) {
  if (objects.empty()) return;
  std::swap(objects[static_cast<size_t>(Random(objects.size()))], objects.back());
  const Object last = std::move(objects.back());
  objects.pop_back();
}

void PostAnything() {
  constexpr uint32_t kKeys[] = {0xFFC7, 0xFFC7, 0xFF0D, 0xFF0D, 0xFF1B, 0xFF51, 0xFF52, 0xFF53, 0xFF54, 0xFF54};
  const int x = Random(400), y = Random(300);
  switch (Random(8)) {
    case 0:
      OpenedDisplay()->Post({.kind = Input::kDown, .x = x, .y = y, .button = 1 + Random(2)});
      return OpenedDisplay()->Post({.kind = Input::kUp, .x = x, .y = y});
    case 1:
      return OpenedDisplay()->Post({.kind = Input::kMove, .x = x, .y = y});
    case 2: {
      const auto letter = static_cast<uint32_t>('a' + Random(5));
      return OpenedDisplay()->Post({.kind = Input::kKey,
                                    .held = Random(2) ? Input::kControl : 0u,
                                    .key = letter,
                                    .text = std::string(1, static_cast<char>(letter))});
    }
    default:
      OpenedDisplay()->Post({.kind = Input::kKey, .key = kKeys[Random(std::size(kKeys))]});
  }
}

void DoAnything() {
  const Object menu = AnyMenu(), item = Any(items), window = Any(windows);
  if (!menu || !item || !window) return;
  switch (Random(22)) {
    case 0:
      return void(RaiseOutOfBounds());
    case 1:
      return RuntimeCloseWindow(window.get());
    case 2:
      return OpenWindow(Random(3) == 0);
    case 3:
      return RuntimeHideWindow(window.get());
    case 4:
    case 5:
      return RuntimeMenuItemAppend(menu.get(), item.get());  // perhaps to itself
    case 6:
    case 7:
      return RuntimeMenuItemRemoveItem(menu.get(), item.get());
    case 8:
      return RuntimeCloseMenuItem(item.get());
    case 9:
      return Empty(menu.get());
    case 10:
      Empty(item.get());  // or else it may keep itself
      std::erase_if(items, [&](const Object& each) { return each.get() == item.get(); });
      return;
    case 11:
      return AppMenuBarSetter(gApplicationObject, 0, Random(4) ? Any(bars).get() : nullptr);
    case 12:
      return WindowMenuBarSetter(window.get(), 0, Random(2) ? Any(bars).get() : nullptr);
    case 13:
      return windowMenusVisibleSetter(window.get(), 0, Random(4) != 0);
    case 14:
      return RuntimeMenuItemVisibleSetter(item.get(), 0, Random(4) != 0);
    case 15:
      return enableMenuItems();
    case 16:
    case 17:
      for (uint32_t key : {0xFF54, 0xFF0D}) OpenedDisplay()->Post({.kind = Input::kKey, .key = key});
      return RuntimeUnlockObject(RuntimeMenuItemPopUp(menu.get(), Random(400), Random(300)));
    case 18:
      return MenuBarInstallClone(menu.get(), item.get());
    default:
      PostAnything();
      RuntimeDoEvents(nullptr, -1);
  }
}

void RunPasses(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(400, 300));
  RuntimeClass* itsClass =
      Subclass("App", ApplicationClass(),
               {On(ApplicationHooks.EnableMenuItems, Hear<kEnableItems>),
                On(ApplicationHooks.UnhandledException, [](RuntimeObject*, RuntimeObject*) -> uint8_t { return 1; })});
  RuntimeRegisterAppObject(Object::Adopt(RuntimeNewObject(itsClass)).get());
  for (int i = 0; i < 3; ++i)
    ApplicationAddMenuHandler(gApplicationObject, AnyName().storage(), reinterpret_cast<void*>(HandleMenu));
  const auto timer =
      Object::Adopt(RuntimeNewObject(Subclass("Tick", TimerClass(), {On(Event<void()>("Action()"), Hear<kTimer>)})));
  timerPeriodSetter(timer.get(), 0, 1);
  timerModeSetter(timer.get(), 0, 2);
  for (int i = 0; i < 3; ++i) bars.push_back(Object::Adopt(CreateInstance(MenuBarClass())));
  AppMenuBarSetter(gApplicationObject, 0, bars[0].get());

  for (int pass = 0; pass < kPasses; ++pass) {
    if (pass % 50 == 0) FireCloseEvents();  // else a modal window keeps all input away
    while (items.size() < kItems) MakeItem();
    while (windows.size() > kWindows) Release(windows);
    while (windows.size() < kWindows) Caught([] { OpenWindow(false); });
    for (int i = Random(6); i--;) PostAnything();
    Caught([] {
      if (Random(2)) DoAnything();
      RuntimeDoEvents(nullptr, -1);
    });
  }
  depth = kDeepest;
  timerModeSetter(timer.get(), 0, 0);
  FireCloseEvents();
  windows.clear();
  AppMenuBarSetter(gApplicationObject, 0, nullptr);
  for (auto* menus : {&items, &bars})
    for (const Object& each : *menus) Empty(each.get());
  for (const char* each : {kEnableMenu, kEnableItems, kTimer}) EXPECT_GT(calls[each], 0) << each;
  EXPECT_GT(calls[kAction] + calls[kHandler], 0);
}

TEST(BusyMenus, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
