// What the user and the program do to controls is on the screen before a handler hears of it: until that ends, nothing
// else is drawn. And how controls look in a window that isn't active.
#include "controls/DataControl.h"
#include "controls/RuntimeCheckBox.h"
#include "controls/RuntimePopupMenu.h"
#include "controls/RuntimePushButton.h"
#include "controls/RuntimeRadioButton.h"
#include "controls/RuntimeScrollBar.h"
#include "controls/RuntimeTabPanel.h"
#include "controls/StaticText.h"
#include "listbox/ListboxControl.h"
#include "listbox/RuntimeComboBox.h"
#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeDataControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/listbox/ListboxControl.h"
#include "qzruntime/listbox/RuntimeComboBox.h"
#include "qzruntime/text/runEditControl.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"
#include "text/runEditControl.h"

namespace qz {
namespace {
using Picture = std::vector<uint32_t>;  // of the window's content

// A handler that calls Hear keeps a picture of the window as it is at that moment. The test takes
// another when all is drawn and compares the two: a difference means that the handler ran before
// the screen was up to date. Handlers are plain functions without a capture, so they reach the
// test through static members.
class ShownChanges : public ControlWindow {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    current = this;
  }
  // Lets go of the control and the picture while the window still exists. Tests with several cases
  // call this and SetUp between them, so nothing of one case may remain for the next.
  void TearDown() override {
    control = {};
    heard.reset();
    ControlWindow::TearDown();
  }

  Picture Look() {
    // The pixels are copied out, because the surface is gone when the function returns. Rows of
    // 200 four-byte pixels follow one another without a gap, so the pixel in row r and column c is
    // number r * 200 + c.
    const Surface screen = TheDisplay().Snapshot(Box{kLeft, kTop, 200, 150});
    const auto* pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(screen.get()));
    return {pixels, pixels + 200 * 150};
  }
  // The bounds are top, left, bottom and right. The member holds the control added last; a test
  // that needs two keeps the other itself.
  RuntimeObject* Add(RuntimeClass* itsClass, const Rect& bounds = {10, 10, 120, 180}) {
    control = Make(itsClass, bounds);
    ControlWindow::Add(control, "Control");
    return control.get();
  }

  // Classes live as long as the program.
  static RuntimeClass* HeardClass(ObjectDefinition* super, const std::vector<HandledEvent>& events) {
    // The key is the superclass and the last event alone. The two check box cases therefore share
    // one class, which is right because both handle Action with Hear. Cases with the same key but
    // other handlers would get the class made first.
    static std::map<std::pair<ObjectDefinition*, const char*>, RuntimeClass*> classes;
    RuntimeClass*& made = classes[{super, events.back().declaration}];
    if (!made) made = Subclass("Heard", super, events);
    return made;
  }
  static void Hear(RuntimeObject*) {
    // Only the first picture counts; later handlers leave it alone until a test resets it.
    if (!heard) heard = current->Look();
  }
  static inline std::optional<Picture> heard;  // as the first handler saw it
  static inline ShownChanges* current;
  Object control;
};

// ---- Handlers ----

TEST_F(ShownChanges, AreSeenByHandlers) {
  // The two mouse handlers work as a pair: take answers 1 to MouseDown, and release looks at the
  // window on MouseUp and answers 0.
  static const auto release = [](RuntimeObject* self, int32_t, int32_t) -> uint8_t { return Hear(self), 0; };
  static const auto take = [](RuntimeObject*, int32_t, int32_t) -> uint8_t { return 1; };
  // The point lies inside the default bounds, 10 to 180 across and 10 to 120 down, and close to
  // the top, where a tab panel has its tabs.
  const auto click = [this](RuntimeObject*) { PostClick(85, 20); };
  const auto addRows = [](RuntimeObject* control, auto add) {
    for (const char* each : {"Pear", "Fig"}) add(control, string(each).storage());
  };
  const struct {
    const char* what;
    ObjectDefinition* super;
    std::vector<HandledEvent> events;
    std::function<void(RuntimeObject*)> act, prepare = {};
  } cases[] = {
      {"button", PushButtonClass(), {On(PushButtonHooks.Action, Hear)}, click},
      {"released button",
       PushButtonClass(),
       {On(PushButtonHooks.MouseDown, take), On(PushButtonHooks.MouseUp, release)},
       click},
      {"check box", CheckBoxClass(), {On(CheckBoxHooks.Action, Hear)}, click},
      {"checked by the program",
       CheckBoxClass(),
       {On(CheckBoxHooks.Action, Hear)},
       [](RuntimeObject* box) { checkBoxValueSetter(box, 0, 1); }},
      {"radio button", RadioButtonClass(), {On(RadioHooks.Action, Hear)}, click},
      {"slider",
       SliderClass(),
       {On(SliderHooks.ValueChanged, Hear)},
       [](RuntimeObject* slider) { scrollerPropSetter(slider, 1, 50); },
       [](RuntimeObject* slider) { scrollerPropSetter(slider, 2, 100); }},
      {"pop-up menu",
       PopupMenuClass(),
       {On(PopupMenuHooks.Change, Hear)},
       [](RuntimeObject* menu) { RuntimeComboBoxSelectionSetter(menu, 0, 1); },
       [&](RuntimeObject* menu) { addRows(menu, RuntimeComboBoxAddRow); }},
      {"tab",
       TabPanelClass(),
       {On(PagePanelHooks.Change, Hear)},
       click,
       [&](RuntimeObject* panel) { addRows(panel, TabPanelAppendTab); }},
      {"row",
       ListboxClass(),
       {On(ListboxHooks.Change, Hear)},
       [this](RuntimeObject*) { PostKey(0xFF54); },
       [&](RuntimeObject* list) { addRows(list, RuntimeListAddRow), RuntimeSetFocus(list); }},
  };
  for (const auto& c : cases) {
    RuntimeObject* heardOf = Add(HeardClass(c.super, c.events));
    // Brings the control to a state in which the act can change something, such as a list with
    // rows to select.
    if (c.prepare) c.prepare(heardOf);
    Yield();
    // Drops what handlers saw during the preparation, so that the picture compared is the one from
    // the act.
    heard.reset();
    c.act(heardOf);
    Yield();
    // Has to end the test on failure, because the next line reads the picture.
    ASSERT_TRUE(heard) << c.what;
    EXPECT_TRUE(*heard == Look()) << c.what;
    TearDown(), SetUp();
  }
}

TEST_F(ShownChanges, IncludeTypedText) {
  // This event passes a row and a column as well, so Hear can't be its handler directly.
  static const auto hearCell = [](RuntimeObject* list, int32_t, int32_t) { Hear(list); };
  // Typing is tried in a field of its own and in the cell of a list, which reach the screen by
  // different controls.
  for (const bool isCell : {false, true}) {
    if (isCell) {
      RuntimeObject* list = Add(HeardClass(ListboxClass(), {On(ListboxHooks.CellTextChange, hearCell)}));
      RuntimeListAddRow(list, string("Selected").storage());
      listCellTypeSetter(list, 0, 0, 3);
      listEditCell(list, 0, 0);
    } else {
      RuntimeObject* field = Add(HeardClass(EditClass(), {On(EditHooks.TextChange, Hear)}));
      // Large text makes one letter change many pixels, far more than a caret does.
      editTextSizeSetter(field, 0, 60);
      editBackColorSetter(field, 0, 0xFFFFFF);
      RuntimeSetFocus(field);
    }
    Yield();
    // Taken when the field or cell is ready for typing, so the letter is the main difference from
    // what the handler sees.
    const Picture before = Look();
    TheDisplay().Post({.kind = Input::kKey, .key = 'm', .text = "m"});
    Yield();
    ASSERT_TRUE(heard) << isCell;
    int changed = 0;
    // Counts the pixels that differ: each comparison adds 0 or 1, out of 30000.
    for (size_t i = 0; i < before.size(); ++i) changed += before[i] != (*heard)[i];
    EXPECT_GT(changed, 300) << "more than the caret, which blinks; " << isCell;
    TearDown(), SetUp();
  }
}

TEST_F(ShownChanges, TurnOffTheOtherRadioButton) {
  // Turned on before it joins the window, and placed in rows 40 to 60, so that the click at 20, 20
  // hits only the button added below.
  const Object other = Make(LookupObjectDefinition(RadioButtonClass()), {40, 10, 60, 180});
  radioValueSetter(other.get(), 0, 1);
  ControlWindow::Add(other, "Other");
  Add(HeardClass(RadioButtonClass(), {On(RadioHooks.Action, Hear)}), {10, 10, 30, 180});
  PostClick(20, 20);
  Yield();
  // The other button must be off by value as well; otherwise equal pictures could both show it
  // still on.
  ASSERT_TRUE(heard && !radioValueGetter(other.get(), 0));
  EXPECT_TRUE(*heard == Look());
}

// A program that fills a list and sets a check box in between shows the list once, when it is whole.
TEST_F(ShownChanges, LeaveOtherControlsForLater) {
  const Object label = Make(LookupObjectDefinition(StaticTextClass()), {40, 10, 60, 180});
  ControlWindow::Add(label, "Label");
  Add(HeardClass(CheckBoxClass(), {On(CheckBoxHooks.Action, Hear)}), {10, 10, 30, 180});
  const Picture before = Look();
  // Changes the label but doesn't yield, so its new text is still waiting to be drawn when the
  // check box is set.
  StaticTextSetString(label.get(), string("Half").storage());
  // The handler runs inside this call: the picture is read below with no Yield in between.
  checkBoxValueSetter(control.get(), 0, 1);
  // Cuts out rows 40 to 59, the label's height, over the whole width: pixels 8000 to 11999.
  auto labelIn = [](const Picture& all) { return Picture(all.begin() + 40 * 200, all.begin() + 60 * 200); };
  EXPECT_TRUE(labelIn(*heard) == labelIn(before));
  Yield();
  // Shows that the label's change was only put off and not lost.
  EXPECT_FALSE(labelIn(Look()) == labelIn(before));
}

// ---- Windows that aren't active ----

TEST_F(ShownChanges, FollowTheWindowWhereTheyShall) {
  // Each control is given something to draw, such as a text, a heading or the mark of a default
  // button, since an empty one might look the same in both states.
  const struct {
    ObjectDefinition* itsClass;
    std::function<void(RuntimeObject*)> prepare;
  } cases[] = {
      {StaticTextClass(), [](RuntimeObject* label) { StaticTextSetString(label, string("Name").storage()); }},
      {EditClass(), [](RuntimeObject* field) { editTextSetter(field, 0, string("Name").storage()); }},
      {ComboBoxClass(), [](RuntimeObject* box) { RuntimeComboBoxTextSetter(box, 0, string("Name").storage()); }},
      {TabPanelClass(), [](RuntimeObject* panel) { TabPanelAppendTab(panel, string("Name").storage()); }},
      {PushButtonClass(), [](RuntimeObject* button) { pushButtonDefaultSetter(button, 0, 1); }},
      {ListboxClass(), [](RuntimeObject* list) { listHasHeadingSetter(list, 0, 1); }},
      {DataControlClass(), [](RuntimeObject* bar) { DataControlCaptionSetter(bar, 0, string("Name").storage()); }},
  };
  for (const auto& c : cases) {
    for (const bool follows : {false, true}) {
      RuntimeClass* const itsClass = LookupObjectDefinition(c.itsClass);
      // Names the class in the message of any failure below, as the expectations don't.
      SCOPED_TRACE(std::string(Bytes(itsClass->name)));
      RuntimeObject* shown = Add(itsClass);
      c.prepare(shown);
      controlAutoDeactivateSetter(shown, 0, follows);
      InvalidateFocus();
      Yield();
      const Picture active = Look();
      TheDisplay().Post({.kind = Input::kDeactivated});
      Yield();
      // A control that follows the window must look different now, and one that doesn't must look
      // the same.
      EXPECT_EQ(Look() == active, !follows);
      // The window stays inactive while the setting is turned round, so the expectation turns
      // round too: a control that followed goes back to its active look, and the other one loses
      // it.
      controlAutoDeactivateSetter(shown, 0, !follows);
      Yield();
      EXPECT_EQ(Look() == active, follows) << "changed at run time";
      TearDown(), SetUp();
    }
  }
}
}  // namespace
}  // namespace qz
