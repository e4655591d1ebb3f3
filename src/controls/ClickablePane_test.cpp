/*
 * Tests who gets a mouse click: the application's handler, the control itself, or what lies behind
 * it. The first half stacks controls that leave clicks to the application and follows a click,
 * drag and release through them. The second half uses controls that a click presses, inside a
 * group box, with the different mouse buttons and with timers that fire during the press. Handlers
 * write to a shared log, and whenDown lets a test change, hide or close things in the middle of a
 * click.
 */
#include "controls/ClickablePane.h"

#include "controls/Canvas.h"
#include "controls/GroupBox.h"
#include "controls/RuntimeCheckBox.h"
#include "controls/RuntimePopupMenu.h"
#include "controls/RuntimePushButton.h"
#include "controls/RuntimeRadioButton.h"
#include "controls/RuntimeScrollBar.h"
#include "controls/RuntimeTabPanel.h"
#include "controls/StaticText.h"
#include "controls/shapes.h"
#include "platform/wait.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/runtime/RunTimer.h"
#include "runtime/RunTimer.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
namespace {
struct Kind {
  const char* name;
  ObjectDefinition* (*definition)();
  // Whether MouseDown is told even while the control is disabled.
  bool alsoDisabled;
};
void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }

std::string log;
std::string takes;  // the name of the control that does
// Run inside MouseDown after it is logged and before it answers.
std::function<void()> whenDown;

// Logs the name, the event and the place, as in "Above drag 30,10 ". A repeat of the last entry is
// dropped, because the number of drag events depends on timing.
void Tell(RuntimeObject* self, const char* event, int x, int y) {
  const std::string told =
      CString(Instance<RuntimeControl>(self)->name) + (event + std::to_string(x)) + "," + std::to_string(y) + " ";
  if (!log.ends_with(told)) log += told;  // while the mouse stays, the drag goes on
}
// One list serves each class in the test, although its hooks are the canvas's.
const std::vector<HandledEvent> kHandlers = {  // of events that all of them have
    On(CanvasHooks.mouse.MouseDrag, [](RuntimeObject* self, int32_t x, int32_t y) { Tell(self, " drag ", x, y); }),
    On(CanvasHooks.mouse.MouseUp, [](RuntimeObject* self, int32_t x, int32_t y) { Tell(self, " up ", x, y); }),
    On(CanvasHooks.mouse.MouseDown, [](RuntimeObject* self, int32_t x, int32_t y) -> uint8_t {
      Tell(self, ":", x, y);
      if (whenDown) whenDown();
      return takes == CString(Instance<RuntimeControl>(self)->name);
    })};

class ClickablePanes : public ControlWindow, public testing::WithParamInterface<Kind> {
 protected:
  void TearDown() override {
    takes.clear();
    whenDown = nullptr;
    ControlWindow::TearDown();
  }
  // The first Yield handles the press while the mouse is still at 15, 13, so the drag is told
  // there before it is told at 40, 20. For a control with its corner at 10, 10 these are 5,3 and
  // 30,10.
  std::string Drag() {
    log.clear();
    Post(Input::kMove, 15, 13), Post(Input::kDown, 15, 13);
    Yield();
    Post(Input::kMove, 40, 20), Post(Input::kUp, 40, 20);
    Yield();
    return log;
  }
};
INSTANTIATE_TEST_SUITE_P(, ClickablePanes,
                         testing::Values(Kind{"Canvas", CanvasClass, false}, Kind{"StaticText", StaticTextClass, false},
                                         Kind{"GroupBox", GroupBoxClass, true},
                                         Kind{"Rectangle", RectangleClass, false},
                                         Kind{"RoundRectangle", RoundRectClass, false}, Kind{"Oval", OvalClass, false},
                                         Kind{"Line", LineClass, true}));

TEST_P(ClickablePanes, HandOnWhatTheyDecline) {
  constexpr Rect kPlace{10, 10, 60, 110};
  static std::map<std::string, RuntimeClass*> classes;
  // A reference into the map, so that the class made below is stored there and found again by a
  // later run.
  RuntimeClass*& telling = classes[GetParam().name];
  if (!telling) telling = Subclass("Telling", GetParam().definition(), kHandlers);
  Object below = Make(telling, kPlace), above = Make(telling, kPlace);
  Add(below, "Below");
  Add(above, "Above");
  // Lies on top of both and has no handlers, so each click has to pass through it first.
  Add(Make(LookupObjectDefinition(GetParam().definition()), kPlace), "Silent");

  EXPECT_EQ(Drag(), "Above:5,3 Below:5,3 ");
  takes = "Below";
  // Above still hears of the click that it declines, but the drag and the release go only to the
  // one that took it.
  EXPECT_EQ(Drag(), "Above:5,3 Below:5,3 Below drag 5,3 Below drag 30,10 Below up 30,10 ");
  takes = "Above";
  EXPECT_EQ(Drag(), "Above:5,3 Above drag 5,3 Above drag 30,10 Above up 30,10 ");

  controlEnabledSetter(above.get(), 0, 0);
  // While disabled, some kinds are still told, and the others let the click go straight to Below.
  EXPECT_EQ(Drag().starts_with("Above"), GetParam().alsoDisabled);
  controlEnabledSetter(above.get(), 0, 1);
  whenDown = [&] { ControlClose(above.get()); };
  // Below hears nothing: a click whose control closed during MouseDown counts as handled.
  EXPECT_EQ(Drag(), "Above:5,3 ") << "it has gone, and the click with it";
}

// ---- Controls that a click presses ----

struct Pressable {
  const char* name;
  ObjectDefinition* (*definition)();
  // A reference, like the next one: the hooks have to outlive the test's parameters.
  const Event<uint8_t(int32_t, int32_t)>& MouseDown;
  const Event<void()>& acts;
  // Gives the control the rows, tabs or range without which a click could change nothing; by
  // default nothing is needed.
  void (*fill)(RuntimeObject* control) = [](RuntimeObject*) {};
};
void PrintTo(const Pressable& kind, std::ostream* out) { *out << kind.name; }

void AddRows(RuntimeObject* menu) {
  for (const char* row : {"One", "Two"}) RuntimeComboBoxAddRow(menu, string(row).storage());
}
void AddTabs(RuntimeObject* panel) {
  for (const char* tab : {"One", "Two"}) TabPanelAppendTab(panel, string(tab).storage());
}
void SetRange(RuntimeObject* scroller) {
  for (intptr_t property : {2, 4}) scrollerPropSetter(scroller, property, 100);  // Maximum and PageStep
}

// The letter is a template argument because the handler is a plain function that can't capture
// one. A "!" would mean that the click still counts as a contextual one while the menu is being
// built; no test expects it.
template <char who>
uint8_t AddNoItem(RuntimeObject*, RuntimeObject*, int32_t, int32_t) {
  log += IsCMMClick() ? "!" : std::string{who, ' '};
  return 0;
}

// One in a group box, in a window. All three could bring items for a contextual menu.
class PressableControls : public ControlWindow, public testing::WithParamInterface<Pressable> {
 protected:
  // Opens its own window instead of calling the base's SetUp, because the window's class must have
  // a handler too. The control covers 10 to 190 across and 20 to 40 down, so a click at 115, 30 is
  // well inside.
  void SetUp() override {
    static RuntimeClass* const windows =
        Subclass("Asked", WindowBaseClass(), {On(WindowHooks.ConstructContextualMenu, AddNoItem<'w'>)});
    static RuntimeClass* const boxes =
        Subclass("Around", GroupBoxClass(), {On(ComponentHooks.ConstructContextualMenu, AddNoItem<'b'>)});
    static std::map<std::string, RuntimeClass*> classes;
    RuntimeClass*& itsClass = classes[GetParam().name];
    if (!itsClass)
      itsClass = Subclass(GetParam().name, GetParam().definition(),
                          {On(ComponentHooks.ConstructContextualMenu, AddNoItem<'c'>),
                           On(GetParam().acts, [](RuntimeObject*) { log += "acts "; }),
                           On(GetParam().MouseDown, [](RuntimeObject*, int32_t, int32_t) -> uint8_t {
                             log += IsCMMClick() ? "right " : "down ";
                             if (whenDown) whenDown();
                             // Here any text in takes means yes; there is only one control to
                             // name.
                             return !takes.empty();
                           })});
    Open(NewMemoryDisplay(400, 300), windows);
    Add(Make(boxes, {0, 0, 150, 200}), "Box");
    control = Make(itsClass, {20, 10, 40, 190});
    Add(control, "Control");
    GetParam().fill(control.get());
  }
  void TearDown() override {
    takes.clear();
    whenDown = nullptr;
    control = {};
    ControlWindow::TearDown();
  }
  // The keys are posted together with the click, before Yield, since an open menu waits for input
  // inside it. Down and Return then choose a row.
  std::string Click(int button) {
    constexpr uint32_t kDownArrow = 0xFF54, kReturn = 0xFF0D;
    log.clear();
    for (auto kind : {Input::kMove, Input::kDown, Input::kUp})
      TheDisplay().Post({.kind = kind, .x = kLeft + 115, .y = kTop + 30, .button = button});
    for (uint32_t key : {kDownArrow, kReturn}) PostKey(key);  // to choose from a menu
    Yield();
    return log;
  }
  Object control;
};
INSTANTIATE_TEST_SUITE_P(
    , PressableControls,
    testing::Values(Pressable{"PushButton", PushButtonClass, PushButtonHooks.MouseDown, PushButtonHooks.Action},
                    Pressable{"CheckBox", CheckBoxClass, CheckBoxHooks.MouseDown, CheckBoxHooks.Action},
                    Pressable{"RadioButton", RadioButtonClass, RadioHooks.MouseDown, RadioHooks.Action},
                    Pressable{"ScrollBar", ScrollBarClass, ScrollBarHooks.MouseDown, ScrollBarHooks.ValueChanged,
                              SetRange},
                    Pressable{"Slider", SliderClass, SliderHooks.MouseDown, SliderHooks.ValueChanged, SetRange},
                    Pressable{"PopupMenu", PopupMenuClass, PopupMenuHooks.MouseDown, PopupMenuHooks.Change, AddRows},
                    Pressable{"TabPanel", TabPanelClass, TabPanelHooks.MouseDown, PagePanelHooks.Change, AddTabs}));

TEST_P(PressableControls, AnswerTheLeftButtonAlone) {
  enum { kLeftButton = 1, kRightButton, kMiddleButton };
  // The control is asked for menu items first, then the box around it, then the window.
  EXPECT_EQ(Click(kRightButton), "right c b w ");
  // The middle button doesn't even reach MouseDown.
  EXPECT_EQ(Click(kMiddleButton), "");
  takes = "it";
  // A click that the application takes brings no menu, so nobody is asked for items.
  EXPECT_EQ(Click(kRightButton), "right ");
  takes.clear();

  // Tried once by disabling the control and once by hiding it.
  for (auto* set : {controlEnabledSetter, ControlVisibleSetter}) {
    whenDown = [&] { set(control.get(), 0, 0); };
    EXPECT_EQ(Click(kLeftButton), "down ") << "its own handler has taken it away";
    // The control is still disabled or hidden from the line before, so it isn't told, and only the
    // box and the window are asked.
    EXPECT_EQ(Click(kRightButton), "b w ");
    whenDown = nullptr;
    set(control.get(), 0, 1);
  }
  EXPECT_EQ(Click(kLeftButton), "down acts ");
  whenDown = [&] { RuntimeHideWindow(window); };
  EXPECT_EQ(Click(kLeftButton), "down ") << "with its window";
  RuntimeShowWindow(window);
  whenDown = nullptr;
  Yield();
  // Covers the control, but has no handler and takes no press.
  Add(Make(LookupObjectDefinition(GroupBoxClass()), {0, 0, 150, 200}), "Later");
  EXPECT_EQ(Click(kRightButton), "right c b w ") << "what lies above it has declined the click";
  whenDown = [&] { RuntimeCloseWindow(window); };
  // With the window closed during MouseDown, nobody is left to ask for items.
  EXPECT_EQ(Click(kRightButton), "right ");
}

// What the timer runs when it fires; press sets it anew each time.
std::function<void()> tick;

// A control that is held down must let timers run, and must cope with what they do to it, its
// window or the input queue.
TEST_P(PressableControls, LetTimersFireWhileTheyAreHeld) {
  const std::string name = GetParam().name;
  if (name == "PopupMenu") return;  // whose menu is open then
  const bool actsAtOnce = name == "ScrollBar" || name == "Slider";
  static RuntimeClass* const timers = Subclass("Once", TimerClass(), {On(Event<void()>("Action()"), [](RuntimeObject*) {
                                                 // "late" would mean that the timer had to wait for
                                                 // the release; no expected text has it.
                                                 log += TheDisplay().Mouse().buttons ? "tick " : "late ";
                                                 tick();
                                               })});
  const auto timer = Object::Adopt(RuntimeNewObject(timers));
  // Starts the timer in MouseDown and sleeps past its period of 1 ms, so it is due as soon as the
  // control starts to follow the mouse.
  whenDown = [&] {
    timerPeriodSetter(timer.get(), 0, 1);
    timerModeSetter(timer.get(), 0, kTimerSingle);
    SleepUntil(Clock::Now() + std::chrono::milliseconds(40));  // timers know nothing smaller than a tick
  };
  const auto press = [&](std::function<void()> act) {
    tick = std::move(act);
    if (name == "RadioButton") radioValueSetter(control.get(), 0, 0);  // these act when they change
    if (name == "TabPanel") tabPanelValueSetter(control.get(), 0, 0);
    if (actsAtOnce) scrollerPropSetter(control.get(), kScrollerValue, 0);
    log.clear();
    Post(Input::kMove, 115, 30), Post(Input::kDown, 115, 30);
    // After the release the mouse moves to 10, 140, below the control. The press must count by
    // where the button went up, not by where the mouse is later.
    Post(Input::kMove, 116, 30), Post(Input::kUp, 116, 30), Post(Input::kMove, 10, 140);
    Yield();
    return log;
  };
  // Scroll bars and sliders change at the press, before the timer; the others act at the release,
  // after it.
  const std::string usual = actsAtOnce ? "down acts tick " : "down tick acts ";
  // What is left if the control is taken away while held: those that act at once have already done
  // so, the others never do.
  const std::string withoutRelease = actsAtOnce ? usual : "down tick ";
  EXPECT_EQ(press([] {}), usual);
  // The timer's own event loop takes the release out of the queue before the control sees it, and
  // the press still has to act.
  EXPECT_EQ(press([] { RuntimeDoEvents(nullptr, -1); }), usual) << "the release was taken, and what came later";
  for (auto* set : {controlEnabledSetter, ControlVisibleSetter}) {
    EXPECT_EQ(press([&] { set(control.get(), 0, 0); }), withoutRelease);
    set(control.get(), 0, 1);
  }
  // The frame is set in Layout, so the window is modal by the time it shows.
  static RuntimeClass* const dialogs =
      Subclass("Question", WindowBaseClass(), {On(WindowHooks.Layout, [](RuntimeObject* self) {
                 constexpr int32_t kModalFrame = 2;
                 View(self)->frame = kModalFrame;
               })});
  // Declared outside the function that fills it, to live on until it is closed below.
  Object dialog;
  const auto ask = [&] { RuntimeShowWindow((dialog = Object::Adopt(RuntimeNewObject(dialogs))).get()); };
  EXPECT_EQ(press(ask), withoutRelease);
  // Otherwise the dialog would keep the next presses from the window.
  RuntimeCloseWindow(dialog.get());
  Yield();
  EXPECT_EQ(press([&] { RuntimeHideWindow(window); }), withoutRelease);
  RuntimeShowWindow(window);
  Yield();
  // Comes last, as nothing can be pressed after it.
  EXPECT_EQ(press([&] { RuntimeCloseWindow(window); }), withoutRelease);
}
}  // namespace
}  // namespace qz
