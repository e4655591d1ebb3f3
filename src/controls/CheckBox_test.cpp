/*
 * Tests check boxes and radio buttons through the runtime's own calls, in a window with posted
 * clicks. Handlers and listeners append a word to a shared log through Tell, which then runs
 * whatever function the test has stored under that word. Comparing the whole log therefore checks
 * which events come, in what order, and what follows when a handler sets or closes controls. The
 * TEST_P cases run once with drawsControlsItself off and once with it on.
 */
#include "controls/CheckBox.h"

#include "controls/GroupBox.h"
#include "controls/OSControl.h"
#include "controls/RuntimeCheckBox.h"
#include "controls/RuntimeRadioButton.h"
#include "controls/ThreedControl.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/ThreedControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "runtime/notifiers.h"
#include "support/ControlWindow.h"
#include "support/DataControls.h"
#include "support/Subclass.h"

namespace qz {
namespace {
std::string log;
// Keys are the logged words without their trailing space: a control's name, a listener's text,
// "data", "Down" or "Up".
std::map<std::string, std::function<void()>> handlers;  // by what is told
// What the MouseDown handler answers: nonzero gives the click to the application, and the control
// doesn't change.
uint8_t takesClicks;

// The word is logged before its handler runs, so whatever the handler causes stands after it. A
// word without a handler gets an empty function, which isn't called.
void Tell(const std::string& what) {
  log += what + " ";
  if (const auto handler = handlers[what]) handler();  // a copy: it may clear them
}
std::string NameOf(RuntimeObject* control) { return std::string(Bytes(Instance<RuntimeControl>(control)->name)); }

// A template because check boxes and radio buttons keep their events in hooks of different types.
// MouseDown is logged only when it takes the click, which keeps it out of the other tests' logs.
template <class Hooks>
RuntimeClass* Telling(const char* name, ObjectDefinition* super, const Hooks& hooks) {
  return Subclass(name, super,
                  {On(hooks.Action, [](RuntimeObject* self) { Tell(NameOf(self)); }),
                   On(hooks.MouseDown,
                      [](RuntimeObject*, int32_t, int32_t) {
                        if (takesClicks) Tell("Down");
                        return takesClicks;
                      }),
                   On(hooks.MouseUp, [](RuntimeObject*, int32_t, int32_t) -> uint8_t {
                     Tell("Up");
                     return 0;
                   })});
}

struct Listener {
  RuntimeObject object;
  // Not copied, so it has to outlive the listener; the tests pass literals.
  const char* says;
};
void Perform(RuntimeObject* listener) { Tell(Instance<Listener>(listener)->says); }
void DataChanged(RuntimeObject*) { Tell("data"); }
// One class implements both interfaces, so the same kind of object can listen to actions and to
// data. Its definition is made on the first call and then shared.
Object NewListener(const char* says) {
  static ObjectDefinition* const definition =
      Define({.name = "Listener",
              .objectSize = sizeof(Listener),
              .methods = {Method<Perform>("PerformAction()"), Method<DataChanged>("dataChanged()")},
              .interfaces = {ActionNotificationReceiverClass(), DataNotificationReceiverClass()}});
  auto made = Object::Adopt(CreateInstance(definition));
  Instance<Listener>(made.get())->says = says;
  return made;
}

class CheckBoxes : public ControlWindow, public testing::WithParamInterface<bool> {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
  }
  // Handlers go first, as they may refer to a test's locals and closing the window could still
  // call them. The look is a global and would carry over into the next test.
  void TearDown() override {
    handlers.clear();
    takesClicks = 0;
    box = {};
    ControlWindow::TearDown();
    drawsControlsItself = false;
    ThreedShutdown();
  }
  // The rectangle is top, left, bottom, right, so the click at 20, 20 falls inside it.
  Object MakeBox() {
    static RuntimeClass* const boxes = Telling("Box", CheckBoxClass(), CheckBoxHooks);
    return Make(boxes, {10, 10, 30, 110});
  }
  // The test's own reference to the listener ends with the first statement; from then on the part
  // keeps it alive. The unlock gives back the reference to the part that the caller got with it.
  void AddListener(RuntimeObject* part, const char* says, void (*add)(RuntimeObject*, RuntimeObject*)) {
    add(part, NewListener(says).get());
    RuntimeUnlockObject(part);
  }
  // The box is named "Action", so its Action event logs that word. The parts' names are spelt in
  // odd case on purpose: they are found regardless of it.
  void AddBox() {
    box = MakeBox();
    Add(box, "Action");
    checkBoxAddDataNotificationReceiver(box.get(), NewListener("").get());
    AddListener(checkBoxGetBoundPart(box.get(), string("getCheckedACTION").storage()), "on",
                cbaAddActionNotificationReceiver);
    AddListener(checkBoxGetBoundPart(box.get(), string("getuncheckedAction").storage()), "off",
                cbaAddActionNotificationReceiver);
  }
  // Posted input is only handled in Yield, so the log is complete after that and not before.
  std::string After(const std::function<void()>& act) {
    log.clear();
    act();
    Yield();
    return log;
  }
  std::string Click() {
    return After([&] { PostClick(20, 20); });
  }
  void Set(uint8_t value) { checkBoxValueSetter(box.get(), 0, value); }
  bool Value() { return checkBoxValueGetter(box.get(), 0); }

  // Keeps the object alive after its control has closed, so that its value can still be read and
  // set.
  Object box;
};
INSTANTIATE_TEST_SUITE_P(, CheckBoxes, testing::Bool());  // in both looks

// A setting tells the data listeners first, then the Action event, then the part for the new
// state.
TEST_P(CheckBoxes, TellOfEachSetting) {
  drawsControlsItself = GetParam();
  AddBox();
  EXPECT_EQ(Click(), "data Action on ");
  EXPECT_TRUE(Value());
  EXPECT_EQ(Click(), "data Action off ");
  EXPECT_EQ(After([&] { Set(1), Set(1); }), "data Action on data Action on ") << "also of the same value";

  // Set(1) logs "data" and "Action", where the handler sets 0 without being told of it. The last
  // word is chosen after that, by the value as it now stands, hence "off".
  handlers["Action"] = [&] { Set(0); };
  EXPECT_EQ(After([&] { Set(1); }), "data Action off ") << "what a handler sets isn't told";
  EXPECT_FALSE(Value()) << "but it counts";
  EXPECT_EQ(PaneOf<CheckBox>(box.get())->getValue(), 0);
  EXPECT_EQ(checkBoxGetBoundPart(box.get(), string("getAction").storage()), nullptr);
}

// Closes the box or its whole window from each of the three events in turn. Closing in "data" must
// leave "data " as the end of the log, closing in "on" the full "data Action on ".
TEST_P(CheckBoxes, MayEndInTheirHandlers) {
  for (const char* event : {"data", "Action", "on"}) {
    for (bool closesWindow : {false, true}) {
      drawsControlsItself = GetParam();
      AddBox();
      handlers[event] = [&] { closesWindow ? RuntimeCloseWindow(window) : ControlClose(box.get()); };
      EXPECT_TRUE(Click().ends_with(event + std::string(" "))) << event << ": nothing follows";
      EXPECT_TRUE(Value());
      EXPECT_EQ(After([&] { Set(0); }), "") << "only stored";
      EXPECT_FALSE(Value());
      // Each round needs a new window, as the last one may be closed. TearDown also resets the
      // look, which is why the loop sets it again.
      TearDown();
      SetUp();
    }
  }
}

// The properties are set before there is a pane, and have to reach it when the box is added.
TEST_F(CheckBoxes, ShowWhatIsStored) {
  box = MakeBox();
  Set(1);
  checkBoxTitleSetter(box.get(), 0, string("&Paid").storage());
  checkBoxTextSizeSetter(box.get(), 0, 70000);  // 16 bits are kept
  // 70000 - 65536 = 4464.
  EXPECT_EQ(checkBoxTextSizeGetter(box.get(), 0), 4464);
  checkBoxTextSizeSetter(box.get(), 0, 0);
  Add(box, "Paid");
  EXPECT_EQ(log, "") << "nothing of this is an event";
  EXPECT_EQ(PaneOf<OSControl>(box.get())->getTitle().Bytes(), "Paid");
  // A point inside the mark at the box's left edge: accent colour while on and enabled, window
  // colour once disabled.
  EXPECT_EQ(ColorAt(12, 16), theme::kAccent);
  checkBoxBoldSetter(box.get(), 0, 1);
  PaneOf(box.get())->HandleAction(SubPane::kDisable);
  EXPECT_EQ(Click(), "");
  EXPECT_EQ(ColorAt(12, 16), theme::kWindow);
  PaneOf(box.get())->HandleAction(SubPane::kEnable);
  takesClicks = 1;
  // The application takes the click, so there is no "Paid" from the Action event and the value
  // stays on.
  EXPECT_EQ(Click(), "Down Up ");
  EXPECT_TRUE(Value());
}

// The box must be registered once with the DataControl it names, and with no other, through each
// change of source or field.
TEST_F(CheckBoxes, AreBoundToOneDataControl) {
  RuntimeClass* const dataControls = LookupObjectDefinition(DataControlClass());
  Object source = Make(dataControls, {}), other = Make(dataControls, {});
  Add(source, "Bills");
  Add(other, "Orders");
  const OneRow bill{{"Paid", "true"}, {"Sent", "0"}}, order{{"Paid", "no"}};
  bill.ShowIn(source);
  order.ShowIn(other);
  Add(MakeBox(), "Plain");
  box = MakeBox();
  // Both names differ in case from "Bills" and "Paid", and still have to be found.
  CheckBoxDataSourceSetter(box.get(), 0, string("BILLS").storage());
  CheckBoxDataFieldSetter(box.get(), 0, string("PAID").storage());
  Add(box, "Paid");
  EXPECT_TRUE(Value());
  EXPECT_EQ(BoundTimes(source, box), 1);

  // The steps build on each other: at "Orders" the field is still "Paid", which reads "no" there
  // and so turns the box off.
  struct {
    void (*set)(RuntimeObject*, intptr_t, stringStorage*);
    const char* text;
    bool value;
    int64_t timesToSource, timesToOther;
  } steps[] = {{CheckBoxDataFieldSetter, "Sent", false, 1, 0},
               {CheckBoxDataFieldSetter, "Paid", true, 1, 0},
               {CheckBoxDataSourceSetter, "Orders", false, 0, 1},
               {CheckBoxDataSourceSetter, "Plain", false, 0, 0},  // no DataControl
               {CheckBoxDataSourceSetter, "Bills", true, 1, 0}};
  for (auto& step : steps) {
    step.set(box.get(), 0, string(step.text).storage());
    EXPECT_EQ(Value(), step.value) << step.text;
    EXPECT_EQ(BoundTimes(source, box), step.timesToSource) << step.text;
    EXPECT_EQ(BoundTimes(other, box), step.timesToOther) << step.text;
  }

  // Refers into the pane, so it may only be used until the box is closed below.
  const auto& binding = PaneOf<CheckBox>(box.get())->binding;
  EXPECT_EQ(binding.DataControl(), source.get());
  ControlClose(source.get());
  // Drops the test's own reference, so the binding must notice the end of its source by itself.
  source = {};
  EXPECT_EQ(binding.DataControl(), nullptr);
  CheckBoxDataSourceSetter(box.get(), 0, string("Orders").storage());
  EXPECT_EQ(BoundTimes(other, box), 1) << "the old one has died";
  ControlClose(box.get());
  EXPECT_EQ(BoundTimes(other, box), 0) << "it would be held for ever";
}

// ---- Radio buttons ----

class RadioButtons : public CheckBoxes {
 protected:
  // The buttons lie below one another with tops at 10, 30 and 50, each 20 high, so Click(2) hits
  // the third at y = 60. The look is chosen before they are made. They share the words "on" and
  // "off", so the log tells how many were turned off but not which.
  void SetUp() override {
    CheckBoxes::SetUp();
    drawsControlsItself = GetParam();
    for (const char* name : {"A", "B", "C"}) {
      static RuntimeClass* const radios = Telling("Radio", RadioButtonClass(), RadioHooks);
      const auto top = static_cast<int16_t>(10 + 20 * buttons.size());
      buttons.push_back(Make(radios, {top, 10, static_cast<int16_t>(top + 20), 110}));
      RuntimeObject* button = buttons.back().get();
      Add(buttons.back(), name);
      AddListener(radioGetBoundPart(button, string("getCheckedAction").storage()), "on",
                  rbaAddActionNotificationReceiver);
      AddListener(radioGetBoundPart(button, string("getUncheckedAction").storage()), "off",
                  rbaAddActionNotificationReceiver);
    }
  }
  void TearDown() override {
    buttons.clear();
    CheckBoxes::TearDown();
  }
  std::string Click(int button) {
    return After([&] { PostClick(20, 20 + 20 * button); });
  }
  void Set(int button, uint8_t value) { radioValueSetter(buttons[button].get(), 0, value); }
  // One digit for each button in the order A, B, C: "001" means that C alone is on.
  std::string Values() {
    std::string values;
    for (const Object& each : buttons) values += radioValueGetter(each.get(), 0) ? '1' : '0';
    return values;
  }
  std::vector<Object> buttons;
};
INSTANTIATE_TEST_SUITE_P(, RadioButtons, testing::Bool());

// The others are told "off" even if they were off already, and without an Action event of their
// own.
TEST_P(RadioButtons, TurnEachOtherOff) {
  EXPECT_EQ(Click(0), "off off A on ");
  EXPECT_EQ(Click(2), "off off C on ");
  EXPECT_EQ(Values(), "001");
  EXPECT_EQ(Click(2), "off off C on ") << "also when it was on";
  EXPECT_EQ(After([&] { Set(2, 0); }), "off ");
  EXPECT_EQ(Values(), "000");

  Set(1, 1);
  // Reaches from 5 to 52 and so encloses A (10 to 30) and B (30 to 50), but not C, which starts at
  // 50.
  Add(Make(LookupObjectDefinition(GroupBoxClass()), {5, 5, 52, 120}), "around A and B");
  EXPECT_EQ(After([&] { Set(2, 1); }), "C on ");
  EXPECT_EQ(Values(), "011") << "each group keeps its choice";
  EXPECT_EQ(Click(0), "off A on ");
  EXPECT_EQ(Values(), "101");
  ControlTabPanelIndexSetter(buttons[1].get(), 0, 2);
  EXPECT_EQ(After([&] { Set(1, 1); }), "B on ") << "alone on its page";
  EXPECT_EQ(Values(), "111");
}

TEST_P(RadioButtons, MayCloseAndSetTheirNeighbours) {
  Click(0);
  handlers["C"] = [&] { Set(0, 1); };
  // A and B go off, then C's Action turns A on. That tells B "off" again, but not C, which is
  // still inside its own event; C's last word comes after "A on" and is "off", its value by then.
  EXPECT_EQ(Click(2), "off off C off A on off ") << "C was turned off by its own handler";
  EXPECT_EQ(Values(), "100");

  // Clearing the handlers makes this run once and also removes the one for "C". The first button
  // told closes both, so the second "off" never comes.
  handlers["off"] = [&] {
    handlers.clear();
    ControlClose(buttons[0].get());
    ControlClose(buttons[1].get());
  };
  EXPECT_EQ(Click(2), "off C on ") << "the closed ones hear nothing";
  handlers["C"] = [&] { RuntimeCloseWindow(window); };
  EXPECT_EQ(Click(2), "C ");
}
}  // namespace
}  // namespace qz
