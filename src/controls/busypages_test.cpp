// Panels, toolbars, canvases and lines whose handlers do at random what applications do at the worst moment: close
// their window, themselves or their neighbours, add and remove pages and buttons, handle further events inside their
// own. QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <random>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "controls/Canvas.h"
#include "controls/GroupBox.h"
#include "controls/RuntimePushButton.h"
#include "controls/RuntimeTabPanel.h"
#include "controls/RuntimeToolbar.h"
#include "controls/shapes.h"
#include "platform/display/Display.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "qzruntime/controls/shapes.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/runtime/services.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "ui/ClassLib/CommonRunView.h"

namespace qz {
namespace {
constexpr int kControls = 14, kPasses = 500, kDeepest = 6;

std::mt19937 numbers;
int Random(int below) { return static_cast<int>(numbers() % static_cast<unsigned>(below)); }

Object window;
std::vector<Object> controls;
int depth, calls;

void PostInput() {
  static bool isDown;
  Input input{.kind = Input::kMove, .x = 10 + Random(220), .y = 90 + Random(250)};
  if (Random(2)) input.kind = std::exchange(isDown, !isDown) ? Input::kUp : Input::kDown;
  if (!Random(4)) input.held = Input::kControl;
  TheDisplay().Post(input);
}

void ChangeToolbar(RuntimeObject* toolbar) {
  const int32_t index = Random(ToolbarItemCount(toolbar) + 1);
  const Object item = Object::Adopt(ToolbarGetItem(toolbar, index));
  switch (item ? Random(4) : 0) {
    case 0:
      return ToolbarInsertItem(toolbar, index,
                               Object::Adopt(CreateInstance(Random(4) ? ToolButtonClass() : ToolItemClass())).get());
    case 1:
      return ToolbarRemoveItem(toolbar, index);
    case 2:
      return ToolItemEnabledSetter(item.get(), 0, Random(4) != 0);
    default:
      if (ObjectIsa(item.get(), ToolButtonClass())) ToolButtonStyleSetter(item.get(), 0, Random(3));
  }
}

void ChangePages(RuntimeObject* panel) {
  const int32_t page = Random(5) - 1;
  switch (Random(4)) {
    case 0:
      return PagePanelInsertPage(panel, page);
    case 1:
      return PagePanelRemovePage(panel, page);
    default:
      PagePanelValueSetter(panel, 0, page);
  }
}

void ChangeCanvas(RuntimeObject* canvas) {
  if (Random(2)) return RuntimeSetFocus(canvas);
  const auto kept = Object::Adopt(canvasGraphicsGetter(canvas, 0));
  canvasScroll(canvas, Random(40) - 20, Random(40) - 20, 0, 0, -10000, -10000, static_cast<uint8_t>(Random(2)));
}

void DoAnything() {
  ++calls;
  if (depth == kDeepest || controls.empty()) return;
  ++depth;
  const Object any = controls[static_cast<size_t>(Random(static_cast<int>(controls.size())))];
  switch (Random(16)) {
    case 0:
      RuntimeCloseWindow(window.get());
      break;
    case 1:
      ControlClose(any.get());
      break;
    case 2:
      std::erase_if(controls, [&](const Object& each) { return each.get() == any.get(); });
      break;
    case 3:
      controlEnabledSetter(any.get(), 0, static_cast<uint8_t>(Random(2)));
      break;
    case 4:
      ControlVisibleSetter(any.get(), 0, static_cast<uint8_t>(Random(3) != 0));
      break;
    case 5:
      ControlTabPanelIndexSetter(any.get(), 0, Random(4));
      break;
    case 6:
      RuntimeDoEvents(nullptr, -1);
      break;
    case 7:
      PostInput();
      break;
    default:
      if (ObjectIsa(any.get(), PagePanelClass())) Caught([&] { ChangePages(any.get()); });
      if (ObjectIsa(any.get(), ToolbarClass())) ChangeToolbar(any.get());
      if (ObjectIsa(any.get(), CanvasClass())) ChangeCanvas(any.get());
      if (ObjectIsa(any.get(), LineClass())) linePosSetter(any.get(), Random(4), Random(200));
  }
  --depth;
}

RuntimeClass* Busy(const char* name, ObjectDefinition* super) {
  auto act = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject*) { DoAnything(); });
  auto clicked = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject*, RuntimeObject*) { DoAnything(); });
  auto mouse = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject*, int32_t, int32_t) -> uint8_t {
    DoAnything();
    return Random(4) == 0;
  });
  return Subclass(name, super,
                  {{"Action", super == ToolbarClass() ? clicked : act},
                   {"Change", act},
                   {"Close", act},
                   {"MouseDown", mouse},
                   {"Paint", clicked},
                   {"GotFocus", act},
                   {"LostFocus", act}});
}

void SetProperty(RuntimeObject* object, std::string_view key, uint8_t value) {
  for (const RuntimePropertyEntry& each :
       std::span(object->runtimeClass->properties, object->runtimeClass->propertyCount))
    if (Bytes(each.key).starts_with(key))
      reinterpret_cast<void (*)(RuntimeObject*, intptr_t, uint8_t)>(each.setter)(object, each.parameter, value);
}

void Fill() {
  static RuntimeClass* const classes[] = {Busy("BusyTabs", TabPanelClass()), Busy("BusyPages", PagePanelClass()),
                                          Busy("BusyTools", ToolbarClass()), Busy("BusyButton", PushButtonClass()),
                                          Busy("BusyCanvas", CanvasClass()), Busy("BusyBox", GroupBoxClass()),
                                          Busy("BusyLine", LineClass())};
  if (!window || window.get()->marks & kClosed) {
    controls.clear();
    window = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(WindowBaseClass())));
    WindowMove(window.get(), 10, 120, 220, 200);
    RuntimeShowWindow(window.get());
    RuntimeDoEvents(nullptr, -1);
  }
  static int count;
  while (controls.size() < kControls && !(window.get()->marks & kClosed)) {
    const int kind = Random(7);
    auto made = Object::Adopt(WindowAllocateObject(window.get(), classes[kind]));
    auto* control = Instance<RuntimeControl>(made.get());
    control->bounds = kind < 2 ? RectAt(Random(40), Random(40), 120 + Random(60), 120 + Random(40))
                               : RectAt(Random(150), Random(150), 10 + Random(40), 10 + Random(20));
    control->tabPanelIndex = Random(4);
    control->visible = control->enabled = 1;
    if (ObjectIsa(made.get(), CanvasClass())) SetProperty(made.get(), "AcceptFocus%", 1);
    controls.push_back(made);
    WindowAddControl(window.get(), string(std::to_string(++count).c_str()).storage(), made.get());
    for (int i = kind < 2 ? 3 : 0; i--;) PagePanelAppendPage(made.get());
  }
}

// What is on a page is seen with it.
void ExpectOrder() {
  for (const Object& each : controls) {
    SubPane* pane = PaneOf(each.get());
    if (!pane || !pane->GetParent()) continue;
    EXPECT_EQ(pane->TabPanelIndex(), Instance<RuntimeControl>(each.get())->tabPanelIndex);
    const SubPane* parent = pane->GetParent();
    const bool isElsewhere = parent->ShownPage() >= 0 && parent->ShownPage() != pane->TabPanelIndex();
    EXPECT_FALSE(pane->IsShown() && (isElsewhere || !parent->IsShown()));
    if (!ObjectIsa(each.get(), TabPanelClass())) continue;
    EXPECT_LE(pane->ShownPage(), PagePanelCountGetter(each.get(), 0));
  }
}

void RunPasses(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(400, 400));
  for (int pass = 0; pass < kPasses && !testing::Test::HasFailure(); ++pass) {
    Fill();
    for (int i = 0; i < 4; ++i) PostInput();
    DoAnything();
    RuntimeDoEvents(nullptr, -1);
    ExpectOrder();
  }
  depth = kDeepest;
  controls.clear();
  RuntimeCloseWindow(window.get());
  window = {};
  EXPECT_GT(calls, kPasses);
}

TEST(BusyPages, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
