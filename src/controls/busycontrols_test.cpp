// Check boxes, sliders, menus and their like in a busy window, which also get other values and rows there.
// QZ_SEED=<number> repeats one run.
#include <gtest/gtest.h>

#include <string>

#include "controls/RuntimeCheckBox.h"
#include "controls/RuntimePopupMenu.h"
#include "controls/RuntimeProgressBar.h"
#include "controls/RuntimeRadioButton.h"
#include "controls/RuntimeScrollBar.h"
#include "listbox/RuntimeComboBox.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimeProgressBar.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/listbox/RuntimeComboBox.h"
#include "support/BusyWindow.h"
#include "support/InChild.h"
#include "support/Subclass.h"

namespace qz {
namespace {
using namespace busy;

// Fill tops the window up to kControls before each pass. kPasses also sets how many calls
// RunPasses wants to see: more than 3000 / 3 = 1000.
constexpr int kControls = 10, kPasses = 3000;

void ReleaseTag(RuntimeObject*);
Object NewTag() {  // that does anything when it goes
  // The finalizer calls DoAnything, so wherever the last reference to a tag is dropped, other
  // changes can start in the middle of that call.
  static ObjectDefinition* const tags =
      Define({.name = "BusyTag", .objectSize = sizeof(RuntimeObject), .finalizer = Code<ReleaseTag>()});
  return Object::Adopt(CreateInstance(tags));
}

void ChangeRows(RuntimeObject* menu) {
  // The row may equal the count, which is a place to insert at but not a row. With 3 rows it runs
  // from 0 to 3: an insertion may use all four, while removing, replacing and tagging return early
  // at 3.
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
      // Three times in four this is a number from -1 to the last row; otherwise it is a raw draw,
      // which may lie far outside the list.
      return RuntimeComboBoxSelectionSetter(menu, 0, Random(4) ? row - 1 : static_cast<int32_t>(numbers()));
    default:
      if (row == count) return;
      if (what == 5) return RuntimeComboBoxRemoveRow(menu, row);
      if (what == 6) return RuntimeComboBoxSetRow(text.storage(), menu, row);
      setPopupRowTag(menu, row, NewTag().get());
  }
}

void SetAnything(RuntimeObject* control) {
  // Tested before the menu, so that a combo box gets new text one time in four and otherwise goes
  // on to the tests below.
  if (ObjectIsa(control, ComboBoxClass()) && !Random(4))
    return RuntimeComboBoxTextSetter(control, 0, string(std::to_string(Random(20)).c_str()).storage());
  if (ObjectIsa(control, PopupMenuClass())) return ChangeRows(control);
  // Two values in three lie between -10 and 109, the others anywhere in 32 bits. For the boxes and
  // radio buttons value & 1 keeps the lowest bit, so -9 gives 1 and -10 gives 0.
  const int32_t value = Random(3) ? Random(120) - 10 : static_cast<int32_t>(numbers());
  if (ObjectIsa(control, CheckBoxClass())) return checkBoxValueSetter(control, 0, value & 1);
  if (ObjectIsa(control, RadioButtonClass())) return radioValueSetter(control, 0, value & 1);
  // Half the calls set the maximum, and a third of those set it to 0, whatever the value is then.
  if (ObjectIsa(control, ProgressBarClass()))
    return Random(2) ? progressMaximumSetter(control, 0, Random(3) ? value : 0)
                     : progressValueSetter(control, 0, value);
  scrollerPropSetter(control, Random(5), value);
}

void Change(RuntimeObject* control) {
  // Seven calls in eight set a value or a row; the eighth moves the control, with numbers that may
  // be 0.
  if (Random(8)) return SetAnything(control);
  RuntimeControlMove(control, Random(180), Random(180), Random(120), Random(120));
}

void PostInput() {
  // The ranges match the bounds that Fill gives the window: 10 to 209 across and 30 to 229 down.
  Input input = NextInput(10 + Random(200), 30 + Random(200));
  // Each wheel step is between -2 and 2, so an event with no movement at all occurs too.
  if (!Random(6)) input.kind = Input::kWheel, input.wheelY = Random(5) - 2, input.wheelX = Random(5) - 2;
  TheDisplay().Post(input);
  constexpr uint32_t kKeys[] = {0xFF54, 0xFF0D, 0xFF09, 0xFF08};  // Down, Return, Tab, Backspace
  if (!Random(4)) TheDisplay().Post({.kind = Input::kKey, .key = kKeys[Random(std::size(kKeys))]});
  if (!Random(4)) TheDisplay().Post({.kind = Input::kKey, .key = '1', .text = "1"});
}

// Acts before it answers, so the control may have been changed by the time it learns whether the
// key was taken. One key in four is.
uint8_t MayTakeKey(RuntimeObject*, stringStorage*) {
  DoAnything();
  return Random(4) == 0;
}

void ReleaseTag(RuntimeObject*) { DoAnything(); }

RuntimeClass* Busy(const char* name, ObjectDefinition* super, std::vector<HandledEvent> events) {
  // Every class made here also acts on Close, so that changes happen while a control is going
  // away. The list is a copy, and the caller's stays as it was.
  events.push_back(On(ControlHooks.Close, Act));
  return Subclass(name, super, events);
}

void Fill() {
  // Built on the first call only; later passes pick from the same seven classes.
  static RuntimeClass* const classes[] = {
      Busy("BusyBox", CheckBoxClass(), {On(CheckBoxHooks.Action, Act), On(CheckBoxHooks.MouseDown, MayTakeClick)}),
      Busy("BusyRadio", RadioButtonClass(), {On(RadioHooks.Action, Act), On(RadioHooks.MouseDown, MayTakeClick)}),
      Busy("BusySlider", SliderClass(), {On(SliderHooks.ValueChanged, Act), On(SliderHooks.MouseDown, MayTakeClick)}),
      Busy("BusyBar", ScrollBarClass(),
           {On(ScrollBarHooks.ValueChanged, Act), On(ScrollBarHooks.MouseDown, MayTakeClick)}),
      Busy("BusyProgress", ProgressBarClass(), {On(ProgressBarHooks.MouseDown, MayTakeClick)}),
      Busy("BusyMenu", PopupMenuClass(), {On(PopupMenuHooks.Change, Act), On(PopupMenuHooks.MouseDown, MayTakeClick)}),
      Busy("BusyCombo", ComboBoxClass(),
           {On(PopupMenuHooks.Change, Act), On(PopupMenuHooks.MouseDown, MayTakeClick),
            On(PopupMenuHooks.GotFocus, Act), On(PopupMenuHooks.LostFocus, Act), On(ComboBoxHooks.TextChanged, Act),
            On(ComboBoxHooks.KeyDown, MayTakeKey)})};
  // Both conditions are tested again for each control, because the setters below can run handlers
  // that act on the window.
  while (HasWindow({30, 10, 230, 210}) && controls.size() < kControls) {
    auto made = Object::Adopt(WindowAllocateObject(window.get(), classes[Random(std::size(classes))]));
    auto* control = Instance<RuntimeControl>(made.get());
    control->bounds = RectAt(Random(150), Random(150), 10 + Random(90), 10 + Random(90));
    control->visible = control->enabled = 1;
    if (ObjectIsa(made.get(), ComboBoxClass())) RuntimeComboBoxAutoCompleteSetter(made.get(), 0, 1);
    // These changes come before Add, so the setters and handlers also meet a control that hasn't
    // been added yet.
    for (int i = 0; i < 5; ++i) SetAnything(made.get());
    Add(made);
  }
}

void RunPasses(uint32_t seed) {
  Begin(seed);
  postInput = PostInput;
  change = Change;
  for (int pass = 0; pass < kPasses; ++pass) {
    Fill();
    for (int i = 0; i < 4; ++i) PostInput();
    // The Object holds the control during the call; a handler may take it out of the list
    // meanwhile.
    if (!controls.empty()) SetAnything(Object(controls.back()).get());
    RuntimeDoEvents(nullptr, -1);
  }
  End();
  // A run in which hardly any handler was called would prove nothing, so it fails.
  EXPECT_GT(calls, kPasses / 3);
}

TEST(BusyControls, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
