// Controls whose handlers do at random what applications do at the worst moment: close their window, themselves or
// their neighbours, set other values, handle further events inside their own. QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <utility>
#include <vector>

#include "controls/RuntimeCheckBox.h"
#include "controls/RuntimePopupMenu.h"
#include "controls/RuntimeProgressBar.h"
#include "controls/RuntimeRadioButton.h"
#include "controls/RuntimeScrollBar.h"
#include "platform/display/Display.h"
#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimeProgressBar.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/runtime/backgroundTask.h"
#include "qzruntime/runtime/services.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "ui/ClassLib/CommonRunView.h"

namespace qz {
namespace {
constexpr int kControls = 10, kPasses = 3000, kDeepest = 6;

std::mt19937 numbers;
int Random(int below) { return static_cast<int>(numbers() % static_cast<unsigned>(below)); }

Object window;
std::vector<Object> controls;
int depth, calls;

void ReleaseTag(RuntimeObject*);
Object NewTag() {  // that does anything when it goes
  static ObjectDefinition* const tags =
      Define({.name = "BusyTag", .objectSize = sizeof(RuntimeObject), .finalizer = Code<ReleaseTag>()});
  return Object::Adopt(CreateInstance(tags));
}

void ChangeRows(RuntimeObject* menu) {
  const int32_t count = RuntimeComboBoxCountGetter(menu, 0), row = Random(count + 1);
  const string text(std::to_string(Random(20)).c_str());
  switch (const int what = Random(8)) {
    case 0:
      return RuntimeComboBoxEmpty(menu);
    case 1:
    case 2:
      return RuntimeComboBoxAddRow(menu, text.storage());
    case 3:
      return RuntimeComboBoxInsertRow(menu, row, text.storage());
    case 4:
      return RuntimeComboBoxSelectionSetter(menu, 0, Random(4) ? row - 1 : static_cast<int32_t>(numbers()));
    default:
      if (row == count) return;
      if (what == 5) return RuntimeComboBoxRemoveRow(menu, row);
      if (what == 6) return RuntimeComboBoxSetRow(text.storage(), menu, row);
      setPopupRowTag(menu, row, NewTag().get());
  }
}

void SetAnything(RuntimeObject* control) {
  if (ObjectIsa(control, PopupMenuClass())) return ChangeRows(control);
  const int32_t value = Random(3) ? Random(120) - 10 : static_cast<int32_t>(numbers());
  if (ObjectIsa(control, CheckBoxClass())) return checkBoxValueSetter(control, 0, value & 1);
  if (ObjectIsa(control, RadioButtonClass())) return radioValueSetter(control, 0, value & 1);
  if (ObjectIsa(control, ProgressBarClass()))
    return Random(2) ? progressMaximumSetter(control, 0, Random(3) ? value : 0)
                     : progressValueSetter(control, 0, value);
  scrollerPropSetter(control, Random(5), value);
}

void PostInput() {
  static bool isDown;
  Input input{.kind = Input::kMove, .x = 10 + Random(200), .y = 30 + Random(200)};
  if (Random(2)) input.kind = std::exchange(isDown, !isDown) ? Input::kUp : Input::kDown;
  if (!Random(6)) input.kind = Input::kWheel, input.wheelY = Random(5) - 2, input.wheelX = Random(5) - 2;
  TheDisplay().Post(input);
}

void DoAnything() {
  ++calls;
  if (depth == kDeepest || controls.empty()) return;
  ++depth;
  const Object any = controls[static_cast<size_t>(Random(static_cast<int>(controls.size())))];
  switch (Random(14)) {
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
      RuntimeControlMove(any.get(), Random(180), Random(180), Random(120), Random(120));
      break;
    case 5:
      RuntimeDoEvents(nullptr, -1);
      break;
    case 6:
    case 7:
      PostInput();
      break;
    default:
      SetAnything(any.get());
  }
  --depth;
}

void ReleaseTag(RuntimeObject*) { DoAnything(); }

RuntimeClass* Busy(const char* name, ObjectDefinition* super) {
  using MouseHandler = uint8_t (*)(RuntimeObject*, int32_t, int32_t);
  auto act = reinterpret_cast<RuntimeFunction>(+[](RuntimeObject*) { DoAnything(); });
  auto mouse = reinterpret_cast<RuntimeFunction>(MouseHandler([](RuntimeObject*, int32_t, int32_t) {
    DoAnything();
    return static_cast<uint8_t>(Random(4) == 0);
  }));
  return Subclass(name, super,
                  {{"Action", act}, {"ValueChanged", act}, {"Change", act}, {"Close", act}, {"MouseDown", mouse}});
}

void Fill() {
  static RuntimeClass* const classes[] = {
      Busy("BusyBox", CheckBoxClass()),  Busy("BusyRadio", RadioButtonClass()),    Busy("BusySlider", SliderClass()),
      Busy("BusyBar", ScrollBarClass()), Busy("BusyProgress", ProgressBarClass()), Busy("BusyMenu", PopupMenuClass())};
  if (!window || window.get()->marks & kClosed) {
    controls.clear();
    window = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(WindowBaseClass())));
    WindowMove(window.get(), 10, 30, 200, 200);
    RuntimeShowWindow(window.get());
    RuntimeDoEvents(nullptr, -1);
  }
  static int count;
  while (controls.size() < kControls && !(window.get()->marks & kClosed)) {
    auto made = Object::Adopt(WindowAllocateObject(window.get(), classes[Random(std::size(classes))]));
    auto* control = Instance<RuntimeControl>(made.get());
    control->bounds = RectAt(Random(150), Random(150), 10 + Random(90), 10 + Random(90));
    control->visible = control->enabled = 1;
    for (int i = 0; i < 5; ++i) SetAnything(made.get());
    controls.push_back(made);
    WindowAddControl(window.get(), string(std::to_string(++count).c_str()).storage(), made.get());
  }
}

void RunPasses(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(400, 300));
  for (int pass = 0; pass < kPasses; ++pass) {
    Fill();
    for (int i = 0; i < 4; ++i) PostInput();
    if (!controls.empty()) SetAnything(Object(controls.back()).get());
    RuntimeDoEvents(nullptr, -1);
  }
  depth = kDeepest;
  controls.clear();
  RuntimeCloseWindow(window.get());
  window = {};
  EXPECT_GT(calls, kPasses / 3);
}

TEST(BusyControls, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
