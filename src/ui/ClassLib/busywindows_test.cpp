// Windows and controls whose handlers do at random what applications do at the worst moment: close, hide, move, refresh
// and release any of them, show one within another, let events through. QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <cstdlib>
#include <map>
#include <random>
#include <string>

#include "platform/display/Display.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/runtime/services.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "runtime/backgroundTask.h"
#include "runtime/eventLayer.h"
#include "support/InChild.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/windows.h"

namespace qz {
namespace {
constexpr size_t kWindows = 8;
constexpr int kPasses = 1500, kDeepest = 10;

std::mt19937 numbers;
int Random(size_t below) { return static_cast<int>(numbers() % below); }

std::vector<Object> windows, controls;  // that the application holds; many are closed
std::map<std::string, int> calls;
int depth;

Object Any(const std::vector<Object>& objects) {
  return objects.empty() ? Object() : objects[static_cast<size_t>(Random(objects.size()))];
}

void DoAnything(RuntimeObject* window);

void Handle(const char* event, RuntimeObject* self) {
  ++calls[event];
  if (depth >= kDeepest) return;
  ++depth;
  RuntimeControl* control = AsControl(self);
  const Object window(control ? control->window.get() : self);
  DoAnything(window.get());
  --depth;
}
#define QZ_BUSY(event)                                                                          \
  {                                                                                             \
    event, reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) { Handle(event, self); }) \
  }

RuntimeClass* Subclass(const char* name, ObjectDefinition* super, std::map<std::string, RuntimeFunction> events) {
  RuntimeClass* base = LookupObjectDefinition(super);
  RuntimeClass* made = NewClass({base, base->methodCount, base->interfaceCount, base->eventCount,
                                 base->memberFunctionCount, base->propertyCount});
  made->name = string(name).Detach();
  for (int32_t i = 0; i < made->eventCount; ++i)
    if (auto found = events.find(std::string(Bytes(made->events[i].name))); found != events.end())
      made->events[i].code = found->second;
  return made;
}

Rect AnyPlace(int size) { return RectAt(Random(400), Random(300), 10 + Random(size), 10 + Random(size)); }

void AddControl(RuntimeObject* window) {
  static RuntimeClass* const itsClass =
      Subclass("Stamp", ControlClass(),
               {{"CreatePane", reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) {
                   auto* control = Instance<RuntimeControl>(self);
                   control->pane = new SubPane(control->parentPane, control->tabPanelIndex, control->bounds);
                 })},
                QZ_BUSY("Open"),
                QZ_BUSY("Close")});
  auto made = Object::Adopt(WindowAllocateObject(window, itsClass));
  auto* control = Instance<RuntimeControl>(made.get());
  control->bounds = AnyPlace(200);
  control->visible = control->enabled = 1;
  control->lockRight = control->lockBottom = Random(2) != 0;
  controls.push_back(made);
  WindowAddControl(window, string("Stamp").storage(), made.get());
}

void OpenWindow() {
  static RuntimeClass* const itsClass = Subclass(
      "Letter", WindowBaseClass(),
      {{"Layout", reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) {
          WindowVisibleSetter(self, 0, Random(4) != 0);
          const Rect place = AnyPlace(300);
          WindowMove(self, place.left, place.top, place.right - place.left, place.bottom - place.top);
          windowFrameSetter(self, 0, Random(12));
          windowHasBackColorSetter(self, 0, Random(2) != 0);
        })},
       {"CreateControls", reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self) {
          for (int i = Random(4); i--;) AddControl(self);
          Handle("CreateControls", self);
        })},
       {"CancelClose", reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self, uint8_t) -> uint8_t {
          Handle("CancelClose", self);
          return Random(8) == 0;
        })},
       {"Paint",
        reinterpret_cast<RuntimeFunction>(+[](RuntimeObject* self, RuntimeObject*) { Handle("Paint", self); })},
       QZ_BUSY("SetupBindings"),
       QZ_BUSY("Open"),
       QZ_BUSY("Close"),
       QZ_BUSY("Moved"),
       QZ_BUSY("Resized"),
       QZ_BUSY("Activate"),
       QZ_BUSY("Deactivate"),
       QZ_BUSY("Minimize"),
       QZ_BUSY("Restore")});
  auto made = Object::Adopt(RuntimeNewObject(itsClass));
  windows.push_back(made);
  WindowDefaultConstructor(made.get());
}

void Release(std::vector<Object>& objects) {
  if (objects.empty()) return;
  std::swap(objects[static_cast<size_t>(Random(objects.size()))], objects.back());
  const Object last = std::move(objects.back());  // its destructor may change the list
  objects.pop_back();
}

// With the window whose handler this is, or any other.
void DoAnything(RuntimeObject* own) {
  const Object other = Any(windows), held(own && Random(2) ? own : other.get());
  RuntimeObject* window = held.get();
  if (!window) return;
  switch (Random(18)) {
    case 0:
    case 1:
      return RuntimeCloseWindow(window);
    case 2:
      return Release(windows);
    case 3:
      return Release(controls);
    case 4:
      return windowPosSetter(window, Random(4), Random(400));
    case 5:
      return RuntimeShowWindow(window);
    case 6:
      return RuntimeHideWindow(window);
    case 7:
      return RuntimeShowWithinWindow(window, other.get(), Random(5) - 1);
    case 8:
      return RuntimeShowAsWindow(window);
    case 9:
      return formRefresh(window, 1);
    case 10:
      return windowFullScreenSetter(window, 0, Random(2) != 0);
    case 11:
      return Random(2) ? WindowMinimize(window) : WindowRestore(window);
    case 12:
      return AddControl(window);
    case 13:
      return WindowFocusSetter(window, 0, Any(controls).get());
    case 14:
      if (View(window)->window) View(window)->window->CloseWindowLater();
      return;
    case 15:
      return windowFrameSetter(window, 0, Random(12));
    default:
      RuntimeDoEvents(nullptr, -1);
  }
}

void RunPasses(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(400, 300));
  for (int pass = 0; pass < kPasses; ++pass) {
    while (windows.size() < kWindows) OpenWindow();
    while (controls.size() > 50) Release(controls);
    OpenedDisplay()->Post({.kind = Random(2) ? Input::kDown : Input::kUp, .x = Random(400), .y = Random(300)});
    DoAnything(nullptr);
    RuntimeDoEvents(nullptr, -1);
  }
  depth = kDeepest;
  controls.clear();
  FireCloseEvents();
  EXPECT_EQ(CountWindows(), 0);
  for (const Object& each : windows) EXPECT_EQ(each.get()->referenceCount, 1);
  windows.clear();
  EXPECT_EQ(Window::All().size(), 0u);
  for (const char* each : {"CreateControls", "SetupBindings", "Open", "Close", "Moved", "Resized", "Activate",
                           "Deactivate", "CancelClose", "Paint"})
    EXPECT_GT(calls[each], kPasses / 100) << each;
}

TEST(BusyWindows, BreakNothing) {
  const char* chosen = getenv("QZ_SEED");
  const uint32_t first = chosen ? static_cast<uint32_t>(strtoul(chosen, nullptr, 10)) : 1;
  for (uint32_t seed = first; seed < first + (chosen ? 1 : 4); ++seed) {
    Ended ended = InChild([&] { RunPasses(seed); });
    EXPECT_EQ(ended.status, 0) << "QZ_SEED=" << seed << "\n" << ended.output << ended.errors;
  }
}
}  // namespace
}  // namespace qz
