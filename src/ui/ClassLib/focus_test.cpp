// Who has the keys among several windows, whose handlers show dialogs and other windows midway.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

#include "platform/display/Display.h"
#include "platform/wait.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/MessageDialog.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/Subclass.h"
#include "support/Threads.h"
#include "support/XServer.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/Dialog.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
// Checks where the keys go by means of a log. The windows from Focus::Open and the Fields in them
// call Tell, which writes the event down and then runs what the test has set up for it, such as a
// dialog in the middle of a handler; tests compare the text or ask for the focus. Most use a
// display in memory with posted input, one a real X server. RunWindows, at the end, puts the same
// windows through random actions and checks after each pass that focus and activation agree.
std::string log;
std::map<std::string, std::function<void()>> handlers;  // by what the log says, for once
// Unlike those in handlers it stays in place. RunWindows uses it to keep its own account of who is
// active.
std::function<void(const std::string&)> whenTold;

// Writes first and calls after, so whatever the handlers cause comes later in the log than the
// event that set it off.
void Tell(const std::string& what) {
  log += (log.empty() ? "" : " ") + what;
  if (whenTold) whenTold(what);
  // The handler is copied out and erased before it runs. It can therefore install itself again
  // under the same name, and the same event nested within it doesn't start it twice.
  if (const auto handler = handlers[what]) handlers.erase(what), handler();
}

// Created with new and not deleted by the tests, as it goes with its window. It lies 10 to 100
// across and 10 to 30 down inside the window.
struct Field : SubPane {
  Field(Window* window, std::string name) : SubPane(window, 0, {10, 10, 30, 100}), name_(std::move(name)) {}
  // A disabled or hidden field turns the focus down; the random run switches both on and off.
  bool AcceptFocus() const override { return IsEnabled() && IsShown(); }
  void GainedFocus() override { Tell("+" + name_); }
  void LostFocus() override { Tell("-" + name_); }
  bool HandleClick(int, int, int) override { return SetFocus(), true; }
  bool HandleKeyPress(char character, int, int) override {
    if (character != keychar::kTab) Tell(name_ + ":" + character);
    // Tab is left unhandled so that the window can move on to the next field. Other characters are
    // logged, as in "a:x".
    return character != keychar::kTab;
  }
  const std::string name_;
};

constexpr int32_t kMovableModal = 1, kFloating = 3, kGlobalFloating = 7, kDrawer = 10;  // the language's numbers

class Focus : public testing::Test {
 public:
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(1000, 800));
    log.clear();
  }
  void TearDown() override {
    // Cleared before the windows close, or a leftover handler would run then and use a test's
    // variables that are gone.
    handlers.clear();
    FireCloseEvents();
    SetDisplay(nullptr);
  }
  // A frame is that of the language. A modal one is hidden at first.
  static Object Open(const char* name, int left, int32_t frame = 0) {
    // The class is made once, but name, place and frame differ from call to call, so the Layout
    // hook goes through this variable. What it holds refers to Open's arguments and is of use only
    // until Open returns.
    static std::function<void(RuntimeObject*)> layout;
    static RuntimeClass* const letters =
        Subclass("Letter", WindowBaseClass(),
                 {On(WindowHooks.Layout, [](RuntimeObject* self) { layout(self); }),
                  On(WindowHooks.Activate, [](RuntimeObject* self) { Tell("Activate" + Name(self)); }),
                  On(WindowHooks.Deactivate, [](RuntimeObject* self) { Tell("Deactivate" + Name(self)); }),
                  On(WindowHooks.Close, [](RuntimeObject* self) { Tell("Close" + Name(self)); }),
                  On(WindowHooks.CancelClose, [](RuntimeObject* self, uint8_t) -> uint8_t {
                    Tell("CancelClose" + Name(self));
                    return 0;
                  })});
    layout = [&](RuntimeObject* self) {
      View(self)->isPlaced = true;
      View(self)->title = string(name).Detach();
      windowFrameSetter(self, 0, frame);
      WindowMove(self, left, 100, 200, 200);
      // Any frame but 0 starts hidden, palettes and drawers as well as modal ones. Tests have to
      // show them.
      WindowVisibleSetter(self, 0, frame == 0);
    };
    auto window = Object::Adopt(RuntimeNewObject(letters));
    // Lets the events of opening arrive. They land in the log, which is why tests empty it before
    // the part they compare.
    Yield();
    return window;
  }
  static std::string Name(RuntimeObject* window) { return std::string(Bytes(View(window)->title)); }
  // Null once the window has been closed, though the runtime object lives on.
  static Window* Shown(const Object& window) { return View(window.get())->window; }
  static void Yield() {
    // Several rounds without waiting, as one event often posts the next.
    for (int pass = 0; pass < 16; ++pass) RuntimeDoEvents(nullptr, 0);
  }
  static void Click(int x, int y) {
    for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp}) TheDisplay().Post({.kind = kind, .x = x, .y = y});
  }
  static void Type(uint32_t key, const char* text = "") {
    for (Input::Kind kind : {Input::kKey, Input::kKeyUp}) TheDisplay().Post({.kind = kind, .key = key, .text = text});
  }
  static void Ask() {
    // Return is queued before the message opens, since RuntimeMsgBox comes back only after an
    // answer. The brackets in the log enclose what was told while the message was up.
    Type(0xFF0D);
    log += " [";
    RuntimeMsgBox(string("Really?").storage());
    log += " ]";
  }
  // Hands over the log and leaves it empty for the next step.
  static std::string Log() { return std::exchange(log, {}); }
};

// An event that comes while the handler of another one lets events through is told once, and never out of turn.
TEST_F(Focus, StaysTrueWhenHandlersAsk) {
  // Which event asks, then the log if the user clicks the other window, then the log if the
  // application loses the keys; null where the event doesn't occur. In the third row b already has
  // the keys, so the first message takes them, "[ -b ]", the second finds nothing to take, "[ ]",
  // and b gets them back before ActivateB is told for the first time.
  constexpr struct {
    const char *event, *toTheOther, *away;
  } kCases[] = {
      {"-a", "DeactivateA -a [ ] [ ] +b ActivateB", "DeactivateA -a [ ] [ ] +a ActivateA"},
      {"DeactivateA", "DeactivateA [ -a ] [ ] +b ActivateB", "DeactivateA [ -a ] [ ] +a ActivateA"},
      {"+b", "DeactivateA -a +b [ -b ] [ ] +b ActivateB", nullptr},
      {"ActivateB", "DeactivateA -a +b ActivateB [ DeactivateB -b ] [ ] +b ActivateB", nullptr},
  };
  for (auto& c : kCases) {
    for (const char* want : {c.toTheOther, c.away}) {
      if (!want) continue;
      SCOPED_TRACE(want);
      const Object a = Open("A", 100), b = Open("B", 400);
      auto *fieldA = new Field(Shown(a), "a"), *fieldB = new Field(Shown(b), "b");
      fieldA->SetFocus();
      fieldB->SetFocus();
      // A spans 100 to 300 each way, and 290 is below its field, so the click brings the window to
      // the front without touching the field. The same goes for 410 and B.
      Click(110, 290);
      Yield();
      Log();
      // Asks twice in a row and then lets events through once more, so that anything told late or
      // twice shows up in the log.
      handlers[c.event] = [] { Ask(), Ask(), RuntimeDoEvents(nullptr, 0); };
      want == c.away ? TheDisplay().Post({.kind = Input::kDeactivated}) : Click(410, 290);
      Yield();
      EXPECT_EQ(Log(), want);
      EXPECT_EQ(Shown(a)->IsActive(), want == c.away);
      EXPECT_EQ(Shown(b)->IsActive(), want != c.away);
      // The log could be right and the keys elsewhere; a typed letter shows where they really go.
      Type('x', "x");
      Yield();
      EXPECT_EQ(Log(), want == c.away ? "a:x" : "b:x");
      for (const Object& each : {a, b}) RuntimeCloseWindow(each.get());
      Yield();
    }
  }
}

// Each field keeps its user until its text is right.
TEST_F(Focus, ReturnsToTheFieldThatAskedForIt) {
  const Object window = Open("A", 100);
  auto *first = new Field(Shown(window), "a"), *second = new Field(Shown(window), "b");
  // Below the first field. A click at 120, 160 is 20 across and 60 down inside the window, and so
  // falls on this one.
  second->MovePane({50, 10, 70, 100});
  first->SetFocus();
  int asked = 0;
  for (auto* each : {first, second}) {
    // The handlers are kept here by name, so that each can put itself back after Tell has erased
    // it.
    static std::map<std::string, std::function<void()>> keep;
    keep[each->name_] = [&asked, each] {
      handlers["-" + each->name_] = keep[each->name_];
      // The limit ends the test if the two fields should send the focus back and forth forever.
      if (++asked < 9) Ask(), each->SetFocus();
    };
    handlers["-" + each->name_] = keep[each->name_];
  }
  for (bool byTab : {false, true}) {
    Log();
    byTab ? Type(0xFF09, "\t") : Click(120, 160);
    Yield();
    // One question for each attempt to leave: 1 after the click, 2 after Tab. A higher count would
    // mean that going back had made a field lose the focus again.
    EXPECT_EQ(asked, 1 + byTab);
    EXPECT_EQ(GetFocusPane(), first) << Log();
  }
  // They refer to asked, which ends with this function.
  handlers.clear();
}

TEST_F(Focus, StaysWithTheLastModalWindow) {
  const Object behind = Open("A", 100);
  const Object outer = Open("M", 300, kMovableModal), inner = Open("N", 600, kMovableModal);
  for (const Object& each : {outer, inner}) RuntimeShowWindow(each.get()), Yield();
  auto* field = new Field(Shown(behind), "a");
  // The first click falls on the outer modal window, the second on the document behind it. Neither
  // may get anything while the inner one is open.
  for (int x : {310, 110}) {
    Click(x, 250);
    Yield();
    EXPECT_TRUE(Shown(inner)->HasKeys() && Shown(inner)->TakesInput()) << x;
    EXPECT_FALSE(Shown(outer)->HasKeys() || Shown(outer)->TakesInput()) << x;
  }
  // The program may ask for the focus behind a modal window. It doesn't get it now, but the choice
  // is kept: the field has the focus once both have closed.
  formSetFocus(behind.get());
  field->SetFocus();
  // The inner window has no field, so the window itself is the focus.
  EXPECT_EQ(GetFocusPane(), Shown(inner));
  RuntimeCloseWindow(inner.get());
  Yield();
  EXPECT_TRUE(Shown(outer)->HasKeys() && Shown(outer)->TakesInput());
  RuntimeCloseWindow(outer.get());
  Yield();
  EXPECT_EQ(GetFocusPane(), field);
}

TEST_F(Focus, ComesBackWhenAModalWindowClosesDuringItsQuestion) {
  const Object behind = Open("A", 100), modal = Open("M", 500, kMovableModal);
  Log();
  auto call = [](std::function<void()> what) { TheDisplay().Post({.kind = Input::kCall, .call = std::move(what)}); };
  // While the modal window is being asked whether it may close, the user clicks the document and
  // the program closes the window a second time. Both are queued before Ask and so take effect
  // while its message is up.
  handlers["CancelCloseM"] = [&] {
    Click(110, 290);
    call([&] { RuntimeCloseWindow(modal.get()); });  // is being asked already
    Ask();
  };
  // Posted beforehand, because RuntimeShowModal keeps control until the window has gone.
  call([&] { Shown(modal)->CloseBoxClicked(); });
  RuntimeShowModal(modal.get());
  Yield();
  // CancelCloseM and CloseM appear once each in spite of the two requests, and A becomes active
  // when all is over.
  EXPECT_EQ(Log(), "DeactivateA ActivateM CancelCloseM [ DeactivateM ] CloseM ActivateA");
  EXPECT_EQ(GetFocusPane(), Shown(behind));
}

// Whatever is waited for, the others can't be clicked, and nothing is typed into them.
TEST_F(Focus, StaysWithWhatShowModalWaitsFor) {
  constexpr int32_t kDocument = 0, kModal = 2, kPlain = 4, kSheet = 8, kModeless = 11;
  // Shown modally, any of these frames must hold the others back, even one that isn't modal by
  // itself.
  for (int32_t frame : {kDocument, kMovableModal, kModal, kFloating, kPlain, kSheet, kDrawer, kModeless}) {
    SCOPED_TRACE(frame);
    const Object behind = Open("A", 100), palette = Open("P", 300, kFloating), dialog = Open("D", 500, frame);
    RuntimeShowWindow(palette.get());
    auto *field = new Field(Shown(behind), "a"), *tool = new Field(Shown(palette), "p");
    field->SetFocus();
    // Runs while RuntimeShowModal waits, and ends that wait by closing the dialog at the end.
    TheDisplay().Post({.kind = Input::kCall, .call = [&] {
                         Yield();
                         Log();
                         // Both points fall on a field, that of the document and that of the
                         // palette, so a letter that got through would be in the log.
                         for (int x : {120, 320}) Click(x, 120), Type('x', "x"), Yield();
                         EXPECT_EQ(log.find(":x"), log.npos) << log;
                         EXPECT_FALSE(Shown(behind)->TakesInput() || Shown(palette)->TakesInput());
                         EXPECT_TRUE(Shown(dialog)->TakesInput());
                         const bool isModalItself = Shown(dialog)->IsModal();
                         const Object help = Open("H", 750);  // which it opens
                         // A window of a modal type also holds back what is opened after it. One
                         // that is merely waited for lets its own new windows work.
                         EXPECT_EQ(Shown(help)->TakesInput(), !isModalItself);
                         RuntimeCloseWindow(help.get());
                         Yield();
                         RuntimeCloseWindow(dialog.get());
                       }});
    RuntimeShowModal(dialog.get());
    Yield();
    // When nobody waits any more, both must take input again, and the document must have its keys
    // back.
    EXPECT_TRUE(Shown(behind)->TakesInput() && Shown(palette)->TakesInput());
    EXPECT_TRUE(Shown(behind)->HasKeys());
    Click(120, 120);
    Type('y', "y");
    Yield();
    EXPECT_TRUE(log.ends_with("a:y")) << log;
    tool->SetFocus();
    EXPECT_EQ(GetFocusPane(), tool);
    for (const Object& each : {palette, behind}) RuntimeCloseWindow(each.get());
    Yield();
  }
}

TEST_F(Focus, GoesToADialogThatLiesOverPalettes) {
  // Names the window on top at 200 down and 300 across. D, P and T all cover that point, and A
  // ends just before it.
  const auto seen = [] {
    Window* window = Window::Of(FindWindow({200, 300}));
    return window ? Name(window->View()) : "";
  };
  for (int32_t floating : {kFloating, kGlobalFloating})
    for (int32_t frame : {0, kMovableModal})
      for (bool isShownBefore : {false, true}) {
        SCOPED_TRACE(testing::Message() << floating << " " << frame << " " << isShownBefore);
        const Object document = Open("A", 100), dialog = Open("D", 180, frame), palette = Open("P", 150, floating);
        // The document frame opens visible and the other one hidden, so both cases are set
        // explicitly.
        isShownBefore ? RuntimeShowWindow(dialog.get()) : RuntimeHideWindow(dialog.get());
        // Shown after the dialog, so the palette lies above it until the dialog is shown modally.
        RuntimeShowWindow(palette.get());
        Yield();
        TheDisplay().Post({.kind = Input::kCall, .call = [&] {
                             Yield();
                             EXPECT_EQ(seen(), "D");
                             // 110 is on the document and 160 on the part of the palette that the
                             // dialog leaves free. Clicking there must not raise either.
                             for (int x : {110, 160}) {
                               Click(x, 200);
                               Yield();
                               EXPECT_EQ(seen(), "D") << x;
                             }
                             const Object tool = Open("T", 170, kFloating);  // the dialog's own
                             RuntimeShowWindow(tool.get());
                             Yield();
                             // A palette opened during the wait comes above a dialog with a
                             // document frame, but stays below one that is modal by its frame.
                             EXPECT_EQ(seen(), frame ? "D" : "T");
                             RuntimeCloseWindow(tool.get());
                             RuntimeCloseWindow(dialog.get());
                           }});
        RuntimeShowModal(dialog.get());
        Yield();
        // The order from before the dialog is back: the palette floats above, even after a click
        // on the document.
        EXPECT_EQ(seen(), "P");
        Click(110, 200);
        Yield();
        EXPECT_EQ(seen(), "P");
        EXPECT_TRUE(Shown(document)->HasKeys());
        for (const Object& each : {palette, document}) RuntimeCloseWindow(each.get());
        Yield();
      }
}

TEST_F(Focus, OfTheParentAloneWaitsForWhatIsShownWithinIt) {
  const Object parent = Open("A", 100), other = Open("B", 300), dialog = Open("D", 500);
  // Ends the wait by hiding and not by closing, so that the same dialog can be shown again below.
  TheDisplay().Post({.kind = Input::kCall, .call = [&] {
                       Yield();
                       EXPECT_FALSE(Shown(parent)->TakesInput());
                       EXPECT_TRUE(Shown(other)->TakesInput());
                       RuntimeHideWindow(dialog.get());
                     }});
  RuntimeShowModalWithinWindow(dialog.get(), parent.get());
  EXPECT_TRUE(Shown(parent)->TakesInput());
  RuntimeShowWindow(dialog.get());
  Yield();
  EXPECT_TRUE(Shown(parent)->TakesInput()) << "nobody waits for it now";
}

// Each thread waits for its own, and the one that was shown last is answered first.
TEST_F(Focus, GoesFromOneModalWindowOfAThreadToTheNext) {
  const Object behind = Open("A", 100), first = Open("M", 300), second = Open("N", 500);
  std::vector<Object> threads;
  int ended = 0;
  for (const Object& each : {first, second}) {
    // Each thread holds its window by a copy, since the loop variable is gone by the time it uses
    // it. ended goes up when the wait is over.
    threads.push_back(NewThread([&, each] { Caught([&] { RuntimeShowModal(each.get()); }), ++ended; }));
    threadRun(threads.back().get());
    // Lets the thread reach its wait before the next one starts, so that N is surely the later of
    // the two.
    Yield();
  }
  // Joins the names of the windows that take input, in a fixed order: "AM" means the document and
  // the first dialog, but not the second.
  auto taking = [&] {
    std::string names;
    for (const Object& each : {behind, first, second})
      if (Shown(each) && Shown(each)->TakesInput()) names += Name(each.get());
    return names;
  };
  EXPECT_EQ(taking(), "N");
  RuntimeCloseWindow(second.get());
  while (ended < 1) RuntimeDoEvents(nullptr, 1);
  EXPECT_EQ(taking(), "M");
  // The thread ends while its window is still open, so the wait must be undone without any
  // closing.
  ThreadKill(threads[0].get());
  while (DebuggerThreadCount()) RuntimeDoEvents(nullptr, 1);
  EXPECT_EQ(taking(), "AM") << "it is still there, but nobody waits for it";
}

// A palette takes the keys without being active.
TEST_F(Focus, ReturnsFromWindowsThatGo) {
  for (int32_t frame : {kFloating, kGlobalFloating, kDrawer}) {
    // Both ways of leaving take a window alone, so one loop serves for both; the expected log
    // tells them apart.
    for (auto leave : {RuntimeHideWindow, RuntimeCloseWindow}) {
      SCOPED_TRACE(frame);
      const Object document = Open("A", 100), palette = Open("P", 400, frame);
      auto *field = new Field(Shown(document), "a"), *search = new Field(Shown(palette), "p");
      RuntimeShowWithinWindow(palette.get(), document.get(), Window::kAnyEdge);
      Yield();
      field->SetFocus();
      search->SetFocus();
      Type('x', "x");
      Yield();
      EXPECT_EQ(GetFocusPane(), search) << log;
      Log();
      leave(palette.get());
      Type('y', "y");
      Yield();
      // Closing asks and tells the palette first, and then the focus moves just as it does after
      // hiding. No Deactivate or Activate of A occurs, as the document stayed active throughout.
      EXPECT_EQ(Log(), leave == RuntimeHideWindow ? "-p +a a:y" : "CancelCloseP CloseP -p +a a:y");
      for (const Object& each : {palette, document}) RuntimeCloseWindow(each.get());
      Yield();
    }
  }
}

TEST_F(Focus, IsNotTakenByHiddenWindows) {
  const Object document = Open("A", 100), hidden = Open("H", 400, kMovableModal);
  auto *field = new Field(Shown(document), "a"), *other = new Field(Shown(hidden), "h");
  field->SetFocus();
  // The hidden window's field doesn't get the focus now, but it is remembered and gets it as soon
  // as the window is shown.
  other->SetFocus();
  EXPECT_EQ(GetFocusPane(), field);
  RuntimeShowWindow(hidden.get());
  Yield();
  EXPECT_EQ(GetFocusPane(), other);
}

TEST(FocusOnADesktop, StaysTrueWhenHandlersAsk) {
  InstallEventQueue();
  for (bool hasWindowManager : {false, true}) {
    SCOPED_TRACE(hasWindowManager);
    // Declared before all else in the round, so it goes last, after the windows are closed and the
    // display is let go of.
    XServer server;
    SetDisplay(NewX11Display());
    if (hasWindowManager) server.StartWindowManager("openbox");
    auto until = [](auto isSo) {
      for (int i = 0; i < 200 && !isSo(); ++i) RuntimeDoEvents(nullptr, 25);
      return isSo();
    };
    {
      const Object a = Focus::Open("A", 100), b = Focus::Open("B", 400);
      auto *fieldA = new Field(Focus::Shown(a), "a"), *fieldB = new Field(Focus::Shown(b), "b");
      fieldB->SetFocus();
      EXPECT_TRUE(until([&] { return GetFocusPane() == fieldB; }));
      server.Run("xdotool mousemove 110 290 click 1");
      EXPECT_TRUE(until([&] { return Focus::Shown(a)->HasKeys(); }));
      fieldA->SetFocus();
      int asked = 0;
      // Return can't be queued in advance as in Ask, because xdotool sends it to whoever has the
      // keys at that moment. So this posts itself again until the focus is in a Dialog, and only
      // then presses the key.
      std::function<void()> answer = [&] {  // once the message has the keys
        SubPane* focus = GetFocusPane();
        const bool hasThem = focus && dynamic_cast<Dialog*>(focus->GetWindow());
        hasThem ? server.Run("xdotool sleep 0.6 key Return")
                : TheDisplay().Post({.kind = Input::kCall, .call = answer});
      };
      handlers["-a"] = [&] {
        for (int i = 0; i < 2; ++i) {
          answer();
          RuntimeMsgBox(string("Really?").storage());
          ++asked;
        }
      };
      server.Run("xdotool mousemove 410 290 click 1");
      // Either field may end up with the focus, depending on how the desktop settles it. What
      // counts is that a typed letter arrives and that just one of the windows believes it has the
      // keys.
      EXPECT_TRUE(until([&] { return asked == 2 && (GetFocusPane() == fieldA || GetFocusPane() == fieldB); }));
      log.clear();
      server.Run("xdotool key x");
      EXPECT_TRUE(until([&] { return log.ends_with(":x"); })) << log;
      EXPECT_NE(Focus::Shown(a)->HasKeys(), Focus::Shown(b)->HasKeys());

      const Object outer = Focus::Open("M", 700, kMovableModal), inner = Focus::Open("N", 950, kMovableModal);
      for (const Object& each : {outer, inner}) {
        RuntimeShowWindow(each.get());
        EXPECT_TRUE(until([&] { return GetFocusPane() == Focus::Shown(each); }));
      }
      (new Field(Focus::Shown(inner), "n"))->SetFocus();
      // One point on the outer modal window and one on the document; the keys must stay with the
      // inner one both times.
      for (const char* place : {"710 250", "110 290"}) {
        log.clear();
        server.Run("xdotool mousemove " + std::string(place) + " click 1");
        // Types another x in each round, until one arrives at the inner window's field.
        EXPECT_TRUE(until([&] { return server.Run("xdotool key x"), log.ends_with("n:x"); })) << place;
        EXPECT_EQ(log.find("a:x"), log.npos);
        EXPECT_TRUE(Focus::Shown(inner)->HasKeys());
      }
      for (const Object& each : {inner, outer, b, a}) RuntimeCloseWindow(each.get());
    }
    handlers.clear();
    log.clear();
    SetDisplay(nullptr);
  }
}

// ---- Handlers that do anything ----

std::mt19937 numbers;
// Gives 0 to below - 1; below must be positive.
int Random(int below) { return static_cast<int>(numbers() % static_cast<unsigned>(below)); }

// Bounds how far DoAnything nests. Setting depth to this value silences it altogether, which
// RunWindows does whenever it needs peace.
constexpr int kDeepest = 5;
int depth;
std::vector<Object> windows;
// Weak, as the fields go with their windows, which any handler may close.
std::vector<WeakPointer<SubPane>> fields;

void DoAnything();
// It acts instead of writing to the log, so a change of focus within a window can upset things as
// much as one between windows.
struct BusyField : Field {
  using Field::Field;
  void GainedFocus() override { DoAnything(); }
  void LostFocus() override { DoAnything(); }
};

void PostAnything() {
  // The windows reach from 100 to 300 down, so 80 to 329 also gives clicks just above and below
  // them.
  const int x = Random(1000), y = 80 + Random(250);
  switch (Random(6)) {
    case 0:
      return Focus::Type(0xFF09, "\t");
    case 1:
      return Focus::Type(0xFF0D, "\r");
    case 2:
      return TheDisplay().Post({.kind = Random(2) ? Input::kActivated : Input::kDeactivated});
    // 3 to 5 end up here, so half of what is posted are clicks.
    default:
      Focus::Click(x, y);
  }
}

void OpenAny() {
  static int count;
  // The names are running numbers, so each window of a run has its own, as the account in
  // RunWindows requires. All twelve frames occur.
  auto window = Focus::Open(std::to_string(++count).c_str(), Random(800), Random(12));
  windows.push_back(window);
  // Up to two fields. Whether the window is still there is asked anew each time, since it may have
  // been closed during Open or since the last field.
  for (int i = Random(3); i-- && Focus::Shown(window);) {
    auto* field = new BusyField(Focus::Shown(window), "f");
    // i has been lowered already, so of two fields the first lies 40 down and the second 10.
    field->MovePane(RectAt(10, 10 + 30 * i, 100, 20));
    fields.emplace_back(field);
  }
}

template <class Type>
Type Any(const std::vector<Type>& all) {
  // An empty list gives an empty object or pointer, which has to be tested before use.
  return all.empty() ? Type() : all[static_cast<size_t>(Random(static_cast<int>(all.size())))];
}

void DoAnything() {
  // Does nothing in a third of the calls, so that chains of handlers also come to an end by
  // themselves.
  if (depth >= kDeepest || windows.empty() || Random(3) == 0) return;
  ++depth;
  // A reference of its own, as the actions below may close the window and drop it from the list.
  const Object window = Any(windows);
  const WeakPointer<SubPane> any = Any(fields);
  // Null if the field has gone. Each case uses it once and at once, because the plain pointer
  // isn't told when the field goes later.
  SubPane* field = any;
  const int what = Random(14);
  // Braces show what happened within what: "{4:7 {9:3}}" is action 4 on window 7, with action 9 on
  // window 3 in its course. A failing pass prints this.
  log += " {" + std::to_string(what) + ":" + Focus::Name(window.get());
  switch (what) {
    case 0:
      RuntimeCloseWindow(window.get());
      break;
    case 1:
      RuntimeHideWindow(window.get());
      break;
    case 2:
      RuntimeShowWindow(window.get());
      break;
    case 3:
      // The other window may be the same one.
      RuntimeShowWithinWindow(window.get(), Any(windows).get(), Random(5) - 1);
      break;
    case 4:  // as ShowModal does it
      RuntimeShowWindow(window.get());
      for (int i = 0; i < 10; ++i) PostAnything(), RuntimeDoEvents(nullptr, 0);
      RuntimeHideWindow(window.get());
      break;
    case 5:
    case 6:
      // Posted before the question, so that it reaches the message while that is open.
      PostAnything();
      Focus::Ask();
      break;
    case 7:
      if (field) field->EnablePane(Random(2));
      break;
    case 8:
      if (field) field->ShowPane(Random(2));
      break;
    case 9:
    case 10:
      if (field) field->SetFocus();
      break;
    case 11:
      if (windows.size() < 8) OpenAny();
      break;
    default:
      PostAnything();
      RuntimeDoEvents(nullptr, 0);
  }
  --depth;
  log += "}";
}

void RunWindows(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(1000, 800));
  std::map<std::string, int> active;   // by name, as the events tell it
  std::set<std::string> wereInactive;  // a new window may have the keys behind a modal one
  // Active must go from 0 to 1 and back: a second Activate without a Deactivate makes 2, and a
  // Deactivate without an Activate makes -1. The numbers cut off the words: 8 letters of Activate,
  // 10 of Deactivate, 5 of Close. CancelClose matches none of them.
  whenTold = [&](const std::string& what) {
    if (what.starts_with("Activate")) {
      EXPECT_EQ(++active[what.substr(8)], 1) << what;
    } else if (what.starts_with("Deactivate")) {
      EXPECT_EQ(--active[what.substr(10)], 0) << what;
      wereInactive.insert(what.substr(10));
    } else if (what.starts_with("Close")) {
      // A window may close while it is active, so its entry simply goes.
      active.erase(what.substr(5));
      wereInactive.erase(what.substr(5));
    }
    // After the account is up to date, since what this does may tell of further events at once.
    DoAnything();
  };
  // Stops at the first failure, so that the log printed is that of the pass which failed.
  for (int pass = 0; pass < 150 && !testing::Test::HasFailure(); ++pass) {
    std::erase_if(windows, [](const Object& each) { return !Focus::Shown(each); });
    std::erase_if(fields, [](const WeakPointer<SubPane>& each) { return !each; });
    // Silent while windows are added, so that each pass starts with at least four, then free again
    // for the random part.
    depth = kDeepest;
    while (windows.size() < 4) OpenAny();
    depth = 0;
    log.clear();
    PostAnything();
    DoAnything();
    Focus::Yield();

    depth = kDeepest;  // now all comes to rest, with the application in front
    TheDisplay().Post({.kind = Input::kActivated});
    // 160 rounds in all, so that what is still queued is worked off before anything is checked.
    for (int i = 0; i < 10; ++i) Focus::Yield();
    int withKeys = 0;
    for (const Object& each : windows) {
      Window* window = Focus::Shown(each);
      // Palettes, popups and drawers may have the keys without being active, so the rules below
      // don't hold for them.
      if (!window || !IsWindowVisible(window->Ref()) || window->Floats()) continue;
      if (window->GetType() == Window::kPopup || window->GetType() == Window::kDrawer) continue;
      const std::string name = Focus::Name(each.get());
      SCOPED_TRACE(name + " of type " + std::to_string(window->GetType()));
      withKeys += window->HasKeys();
      // Three accounts must agree: who has the keys, who counts as active, and what the events
      // have told.
      EXPECT_EQ(window->HasKeys(), window->IsActive());
      EXPECT_EQ(window->HasKeys(), active[name] == 1);
      // What belonged to a modal window keeps them when that has gone.
      const bool belongs = window->Parent() || window->GetType() == Window::kSheet;
      if (window->HasKeys() && !belongs && wereInactive.contains(name)) {
        EXPECT_TRUE(window->TakesInput());
      }
    }
    // Exactly one of them has the keys if any window that doesn't float is there, and none
    // otherwise.
    EXPECT_EQ(withKeys, Window::FrontNonFloating() ? 1 : 0);
    const SubPane* focus = GetFocusPane();
    if (focus && Window::FrontNonFloating() && focus->GetWindow()->GetType() != Window::kDrawer) {
      EXPECT_TRUE(IsWindowVisible(focus->GetWindow()->Ref()));
    }
    if (testing::Test::HasFailure()) printf("pass %d:%s\n", pass, log.c_str());
  }
  // Closing the windows still tells events, and these must not open new ones or act on the list
  // that is about to be emptied.
  depth = kDeepest;
  FireCloseEvents();
  windows.clear();
}

TEST(BusyFocus, IsWhereTheKeysGo) { RunSeeds(RunWindows); }
}  // namespace
}  // namespace qz
