/*
 * Runs windows against a display held in memory and compares the events they tell, and the order
 * of these, with expected text. The hooks of two test classes, a window and a control, report to
 * Told, which appends the event to a shared log and then runs the handler that the test has
 * entered under that text. The fixture enters a Layout handler for a visible window; a test adds
 * its own handlers, opens windows, posts input, yields until the waiting events are handled, and
 * takes the log. Handlers have to be entered before the event they are for, and a test gives up
 * the reference to each window it opens.
 */
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <string>

#include "application/eventPump.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Menus.h"
#include "platform/wait.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/MakePane.h"
#include "support/Subclass.h"
#include "support/Threads.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"
#include "ui/menubar.h"

namespace qz {
namespace {
// Events told since the last call of Log(), separated by spaces. The CancelClose hook also reads
// the end of it to choose its answer.
std::string log;
// The key is the whole text that Told gets, so a mouse event includes its place, as in "MouseDown
// 50,50", and KeyDown includes the key.
std::map<std::string, std::function<void(RuntimeObject*)>> handlers;  // by event
// KeyDown returns it as well. SetUp doesn't reset it, so a test that sets it to 1 has to put back
// 0 before it ends.
uint8_t answers;                                                      // of the mouse's events

// The event is logged before its handler runs, so what the handler appends or causes comes after
// it, as in "CancelClose refuse". An event without a handler leaves an empty function in the map,
// which is skipped.
void Told(RuntimeObject* self, const char* event) {
  log += (log.empty() ? "" : " ") + std::string(event);
  const auto handler = handlers[event];  // it may replace itself
  if (handler) handler(self);
}
// Lets a string literal be a template argument, which a plain pointer to one can't be. The size
// counts the terminating zero, so text can be read as a C string.
template <size_t size>
struct Name {
  consteval Name(const char (&name)[size]) { std::copy_n(name, size, text); }
  char text[size];
};
// Hooks get no name of the event they are called for, so the name is part of the function's type:
// one instance for each event.
template <Name event>
void Tell(RuntimeObject* self) {
  Told(self, event.text);
}
// Result comes from the signature of the hook. The cast is valid for void too, so the same
// template serves hooks that answer and hooks that don't.
template <Name event, class Result>
Result TellPlace(RuntimeObject* self, int32_t x, int32_t y) {
  Told(self, (event.text + (" " + std::to_string(x)) + "," + std::to_string(y)).c_str());
  return static_cast<Result>(answers);
}

// The class is made at the first call and shared by the tests after that, so what differs between
// tests has to go into handlers and not into the class.
RuntimeClass* LetterClass() {
  static RuntimeClass* const letters =
      Subclass("Letter", WindowBaseClass(),
               {On(WindowHooks.Layout, Tell<"Layout">), On(WindowHooks.CreateControls, Tell<"CreateControls">),
                On(WindowHooks.SetupBindings, Tell<"SetupBindings">), On(WindowHooks.Open, Tell<"Open">),
                On(WindowHooks.Close, Tell<"Close">), On(WindowHooks.Moved, Tell<"Moved">),
                On(WindowHooks.Resized, Tell<"Resized">), On(WindowHooks.Resizing, Tell<"Resizing">),
                On(WindowHooks.Activate, Tell<"Activate">), On(WindowHooks.Deactivate, Tell<"Deactivate">),
                On(WindowHooks.Maximize, Tell<"Maximize">), On(WindowHooks.Restore, Tell<"Restore">),
                On(WindowHooks.MouseEnter, Tell<"MouseEnter">), On(WindowHooks.MouseExit, Tell<"MouseExit">),
                On(WindowHooks.MouseDown, TellPlace<"MouseDown">), On(WindowHooks.MouseDrag, TellPlace<"MouseDrag">),
                On(WindowHooks.MouseUp, TellPlace<"MouseUp">),
                On(WindowHooks.KeyDown,
                   [](RuntimeObject* self, stringStorage* key) {
                     Told(self, ("KeyDown " + std::string(Bytes(key))).c_str());
                     return answers;
                   }),
                On(WindowHooks.CancelClose, [](RuntimeObject* self, uint8_t) -> uint8_t {
                  Told(self, "CancelClose");
                  // A nonzero answer keeps the window open. A handler refuses by appending "
                  // refuse" to the log; without one the log ends with "CancelClose", and the
                  // window may close.
                  return log.ends_with("refuse");
                })});
  return letters;
}

// Its events bear names of their own, so that the log tells those of a control from those of its
// window.
RuntimeClass* StampClass() {
  static RuntimeClass* const stamps =
      Subclass("Stamp", RectControlClass(),
               {On(ControlHooks.CreatePane, MakePane<SubPane>), On(ControlHooks.Open, Tell<"StampOpen">),
                On(ControlHooks.Close, Tell<"StampClose">), On(ComponentHooks.MouseEnter, Tell<"StampEnter">),
                On(ComponentHooks.MouseExit, Tell<"StampExit">), On(ComponentHooks.MouseMove, TellPlace<"StampMove">)});
  return stamps;
}

// The stamp is filled in before it is added, because adding it to a window that is open already
// opens the stamp at once. Afterwards the reference from the allocation is given back and the
// window's hold on the stamp remains.
void AddStamp(RuntimeObject* window, int32_t index = kNoIndex) {
  RuntimeObject* stamp = WindowAllocateObject(window, StampClass());
  auto* control = Instance<RuntimeControl>(stamp);
  control->bounds = {10, 10, 20, 20};
  control->visible = control->enabled = 1;
  control->index = index;
  WindowAddControl(window, string("Stamp").storage(), stamp);
  RuntimeUnlockObject(stamp);
}

// Gives each test a new display and an empty log, and drops the handlers afterwards, since many of
// them refer to local variables of their test.
class Windows : public testing::Test {
 protected:
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(1000, 800));
    log.clear();
    // This replaces the whole map. A test that enters its own Layout therefore has to make the
    // window visible itself if it wants it shown.
    handlers = {{"Layout", [](RuntimeObject* self) {
                   WindowVisibleSetter(self, 0, 1);
                   WindowMove(self, 100, 100, 300, 200);
                 }}};
  }
  void TearDown() override {
    handlers.clear();
    SetDisplay(nullptr);
  }
  // The constructor tells the events up to Open before it returns, while Activate waits for a
  // later Yield. The caller owns the reference and must adopt or unlock it.
  RuntimeObject* Open() {
    RuntimeObject* window = RuntimeNewObject(LetterClass());
    WindowDefaultConstructor(window);
    return window;
  }
  // One pass wouldn't do: handling an event can cause others, such as Activate after a window
  // appears, and these need passes of their own.
  void Yield() {
    for (int pass = 0; pass < 12; ++pass) RuntimeDoEvents(nullptr, 0);  // one event each
  }
  // Empties the log as it returns it, so that each expectation sees just what came after the
  // previous one.
  std::string Log() { return std::exchange(log, {}); }
};

TEST_F(Windows, CloseByTheDesktopWhereTheyHaveACloseBox) {
  // The frames, and whether a window with such a frame can have a close box at all.
  constexpr struct {
    int32_t frame;
    bool canHaveOne;
  } kCases[] = {{0, true}, {1, false}, {3, true}, {4, false}, {7, true}, {11, true}};
  for (auto& c : kCases)
    for (bool isDesigned : {false, true})
      for (std::optional<bool> later : {std::optional<bool>(), std::optional(false), std::optional(true)}) {
        // Replaced in every round, because it refers to the variables of the loops. The close box
        // is set here as a designer would, before there is a window.
        handlers["Layout"] = [&](RuntimeObject* self) {
          windowFrameSetter(self, 0, c.frame);
          windowCloseBoxSetter(self, 0, isDesigned);
          WindowVisibleSetter(self, 0, 1);
        };
        const Object window = Object::Adopt(Open());
        Yield();
        // A value set once the window is open takes precedence: designed true and later false
        // means that the click must not close it.
        if (later) windowCloseBoxSetter(window.get(), 0, *later);
        TheDisplay().Post({.kind = Input::kCloseBox, .frame = GetWindowFrame(View(window.get())->window->Ref())});
        Yield();
        // A window that has closed has no platform window left. With frame 1 the click must do
        // nothing, even if both settings are true.
        EXPECT_EQ(View(window.get())->window == nullptr, c.canHaveOne && later.value_or(isDesigned))
            << c.frame << " " << isDesigned << " " << (later ? *later : -1);
        // For the rounds in which the click closed nothing. Closing a window twice has no further
        // effect.
        RuntimeCloseWindow(window.get());
      }
}

TEST_F(Windows, ArentShownOnceTheyHaveClosedThemselvesInOpen) {
  // The window has already closed by the time Open() returns, so the first request to show it
  // comes too late for this opening and is dropped.
  handlers["Open"] = RuntimeCloseWindow;
  for (auto* show : {+[](RuntimeObject* window) { RuntimeShowModal(window); },
                     +[](RuntimeObject* window) { RuntimeShowModalWithinWindow(window, window); }}) {
    const Object window = Object::Adopt(Open());
    // Posted beforehand because showing a modal window doesn't return until it is closed. The
    // first show must leave this call in the queue; the second one waits, takes it, and so ends.
    TheDisplay().Post({.kind = Input::kCall, .call = [&] { RuntimeCloseWindow(window.get()); }});
    Log();
    show(window.get());
    EXPECT_EQ(Log(), "");
    show(window.get());
    EXPECT_TRUE(Log().ends_with("Close")) << "later it is";
  }

  // Static so that the handler below can do without a capture. It is emptied at the end of the
  // test, or the window would outlive the display of the fixture.
  static Object declined;
  declined = Object::Adopt(Open());
  Log();
  const auto button = Object::Adopt(RuntimeNewObject(StampClass()));
  handlers["StampOpen"] = [](RuntimeObject*) { RuntimeShowAsWindow(declined.get()); };
  // Fires the event of a control that belongs to no window. The request to show now comes from a
  // handler other than the one in which the window closed, so it must be obeyed.
  ControlHooks.Open.Fire(button.get());  // another handler, however soon
  Yield();
  // Opening again repeats SetupBindings and Activate, but not Layout, CreateControls or Open.
  EXPECT_EQ(Log(), "StampOpen SetupBindings Activate");
  RuntimeCloseWindow(declined.get());
  declined = {};
}

TEST_F(Windows, TellOneChangeAtATime) {
  const auto window = Object::Adopt(Open());
  Yield();
  // The depth of handlers running now, the greatest depth seen, and the number of events told.
  int inside = 0, deepest = 0, told = 0;
  for (const char* event : {"Moved", "Resized"})
    handlers[event] = [&](RuntimeObject* self) {
      deepest = std::max(deepest, ++inside);
      if (++told < 40) {
        // Left edge and width get a new number each time, 201, 202 and so on, so that every round
        // is a real change. The limit of 40 ends the chain.
        for (int32_t edge : {0, 2}) windowPosSetter(self, edge, 200 + told);
        formRefresh(self, 1);
      }
      --inside;
    };
  windowPosSetter(window.get(), 2, 220);
  formRefresh(window.get(), 1);
  // The refresh tells the new width at once. The handler changes the window and refreshes it
  // again, but that has to wait until the handler has returned.
  EXPECT_EQ(told, 1);
  Yield();
  EXPECT_GT(told, 9) << "each change is told";
  EXPECT_EQ(deepest, 1);
  handlers.erase("Moved"), handlers.erase("Resized");
  RuntimeCloseWindow(window.get());
}

TEST_F(Windows, TellTheirEventsInOrder) {
  handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self); };
  RuntimeObject* window = Open();
  // The controls open after the bindings are set up and before the window's own Open event.
  EXPECT_EQ(Log(), "Layout CreateControls SetupBindings StampOpen Open");
  EXPECT_EQ(windowControlCountGetter(window, 0), 1);
  Yield();
  EXPECT_EQ(Log(), "Activate");
  handlers["CancelClose"] = [](RuntimeObject*) { log += " refuse"; };
  RuntimeCloseWindow(window);
  EXPECT_EQ(Log(), "CancelClose refuse");
  // A refused close leaves the platform window as it was.
  EXPECT_TRUE(WindowHandleGetter(window, 0));
  handlers.erase("CancelClose");
  RuntimeCloseWindow(window);
  // The second call finds the window closed and must tell nothing, not even CancelClose.
  RuntimeCloseWindow(window);
  EXPECT_EQ(Log(), "CancelClose StampClose Close");
  EXPECT_EQ(WindowHandleGetter(window, 0), 0);
  EXPECT_EQ(CountWindows(), 0);
  // The width can still be read without a platform window.
  EXPECT_EQ(windowPosGetter(window, 2), 300);
  RuntimeUnlockObject(window);
}

// Closes a window from within each event in turn. Whatever is left of the opening, moving or
// closing must cope with a window that is gone.
TEST_F(Windows, CloseInsideEachOfTheirEvents) {
  for (const char* event : {"CreateControls", "SetupBindings", "StampOpen", "Open", "Activate", "Moved", "Resized",
                            "CancelClose", "StampClose", "Close", "Deactivate"}) {
    SCOPED_TRACE(event);
    handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self); };
    auto before = handlers;
    // Keeps what the event did before, so that CreateControls still adds its stamp. It takes
    // itself out of the map before closing, as the close may tell the same event again; Told runs
    // a copy, so erasing the entry doesn't destroy the running function.
    handlers[event] = [&, make = handlers[event]](RuntimeObject* self) {
      if (make) make(self);
      handlers.erase(event);
      // The events of a stamp pass the control, not the window, as self.
      RuntimeCloseWindow(std::string(event).starts_with("Stamp") ? Instance<RuntimeControl>(self)->window.get() : self);
    };
    RuntimeObject* window = Open();
    Yield();
    // Causes Moved and Resized for the rounds that need them. In the others the window may be
    // closed by now, and setting its place must still work.
    windowPosSetter(window, 0, 20);
    windowPosSetter(window, 2, 400);
    Yield();
    RuntimeCloseWindow(window);
    Yield();
    EXPECT_EQ(CountWindows(), 0);
    // Just the reference of this test: an interrupted opening or closing must not keep one of its
    // own.
    EXPECT_EQ(window->referenceCount, 1);
    RuntimeUnlockObject(window);
    handlers = before;
  }
}

TEST_F(Windows, ArentWaitedForInTheirCloseEvent) {
  for (auto* show : {+[](RuntimeObject* window) { RuntimeShowModal(window); },
                     +[](RuntimeObject* window) { RuntimeShowModalWithinWindow(window, window); }}) {
    const Object window = Object::Adopt(Open());
    handlers["Close"] = show;
    bool hasWaited = false;
    // If the show did wait, this call would record it and hide the window, so that the test fails
    // instead of hanging. It holds the window itself because it stays in the queue beyond the
    // close.
    TheDisplay().Post({.kind = Input::kCall, .call = [&, held = window] {
                         hasWaited = true;
                         RuntimeHideWindow(held.get());
                       }});
    RuntimeCloseWindow(window.get());
    EXPECT_FALSE(hasWaited);
    // Takes the posted call out of the queue while hasWaited, to which it refers, still exists.
    Yield();
  }
}

TEST_F(Windows, AreTheSameWhenOpenedAgain) {
  handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self); };
  RuntimeObject* window = Open();
  windowFullScreenSetter(window, 0, 1);
  Yield();
  int asked = 0;
  handlers["CancelClose"] = [&](RuntimeObject* self) {
    // The bound of 9 keeps a failure from recursing without end.
    if (++asked < 9) RuntimeCloseWindow(self);  // is being asked already
  };
  RuntimeCloseWindow(window);
  EXPECT_EQ(asked, 1);
  EXPECT_EQ(CountWindows(), 0);
  RuntimeShowAsWindow(window);
  Yield();
  // Opening again must not add the stamp a second time.
  EXPECT_EQ(windowControlCountGetter(window, 0), 1);
  EXPECT_EQ(windowPosGetter(window, 2), 1000);
  // The window was closed while it filled the screen 1000 wide; its own width of 300 has to
  // survive the close as well.
  windowFullScreenSetter(window, 0, 0);
  EXPECT_EQ(windowPosGetter(window, 2), 300);
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

// Their Open event, in which they and their controls say what may be dropped on them, comes only once.
TEST_F(Windows, AreWholeWhenTheirHandlerOpensThemAgain) {
  RuntimeControl* stamp = nullptr;
  handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self); };
  handlers["StampOpen"] = [&](RuntimeObject* self) {
    stamp = AsControl(self);
    controlAcceptTextDrop(self);
    controlAcceptFileDrop(self, string("text").storage());
  };
  handlers["Open"] = [](RuntimeObject* self) { formAcceptPictureDrop(self); };
  RuntimeObject* window = Open();
  // Closes and opens within one handler, while the click is still being handled by the window that
  // goes away. At 50, 50 the click misses the stamp, which ends at 20, 20.
  handlers["MouseDown 50,50"] = [](RuntimeObject* self) {
    RuntimeCloseWindow(self);
    RuntimeShowAsWindow(self);
  };
  // The second time checks that a window opened again can go through the same once more.
  for (int time = 0; time < 2; ++time) {
    const int x = windowPosGetter(window, kBoundsLeft) + 50, y = windowPosGetter(window, kBoundsTop) + 50;
    for (Input::Kind kind : {Input::kMove, Input::kDown, Input::kUp}) TheDisplay().Post({.kind = kind, .x = x, .y = y});
    Yield();
    ASSERT_TRUE(stamp->pane);
    // The pane must belong to the new platform window, not to the one that was closed.
    EXPECT_EQ(stamp->pane->GetWindow(), View(window)->window);
    // StampOpen doesn't come again to accept these drops, so they have to be carried over to the
    // new pane and, below, to the new window.
    EXPECT_TRUE(stamp->pane->AcceptedDrops().Contains("utxt") && stamp->pane->AcceptedFiles().Contains("text"));
    EXPECT_TRUE(View(window)->window->AcceptedDrops().Contains("PICT"));
  }
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

// It catches the exceptions by which it should leave, and doesn't come back.
TEST_F(Windows, GoOnAfterAThreadWasKilledInTheirHandler) {
  Ended ended = InChild([] {
    // These are static because the hooks take functions without captures.
    static bool stays;
    static int painted;
    static const auto handle = [] {
      while (stays) Caught([] { DispatchRuntimeThreads(); });
    };
    RuntimeClass* stubborn =
        Subclass("Stubborn", WindowBaseClass(),
                 {On(WindowHooks.Paint, [](RuntimeObject*, RuntimeObject*) { ++painted, handle(); }),
                  On(WindowHooks.CancelClose, [](RuntimeObject*, uint8_t) -> uint8_t {
                    handle();
                    return 0;
                  })});
    auto window = Object::Adopt(RuntimeNewObject(stubborn));
    WindowMove(window.get(), 100, 100, 300, 200);
    RuntimeShowWindow(window.get());
    RuntimeDoEvents(nullptr, 0);
    // The refresh gets the thread stuck in the Paint handler, the close in the CancelClose
    // handler.
    for (auto call : {+[](RuntimeObject* self) { formRefresh(self, 1); }, RuntimeCloseWindow}) {
      auto thread = NewThread([&] { call(window.get()); });
      // Must be set before the thread runs, or the handler would return at once and there would be
      // nothing to kill.
      stays = true;
      threadRun(thread.get());
      LetThreadsRun(3);
      ThreadKill(thread.get());
      // Lets handlers return from now on, so that the calls from the main thread below can't get
      // stuck too.
      stays = false;
    }
    // Both handlers were left in the middle. The window must not count as still being painted or
    // still being asked, or it would neither paint nor close again.
    painted = 0;
    formRefresh(window.get(), 1);
    EXPECT_EQ(painted, 1);
    RuntimeCloseWindow(window.get());
    EXPECT_EQ(CountWindows(), 0);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST_F(Windows, ChangeOnceWhateverOneHandlerDoes) {
  RuntimeObject* window = Open();
  Yield();
  Log();
  // Changes made before the next yield are summed up: three moves give one Moved, and a width that
  // goes to 0 and back to 300 gives no Resized.
  for (int32_t left : {10, 20, 30}) windowPosSetter(window, 0, left);
  windowPosSetter(window, 2, 0);
  windowPosSetter(window, 2, 300);
  RuntimeHideWindow(window);
  RuntimeShowWindow(window);
  Yield();
  EXPECT_EQ(Log(), "Moved Deactivate Activate");
  EXPECT_EQ(windowPosGetter(window, 0), 30);
  EXPECT_EQ(windowPosGetter(window, 2), 300);
  windowPosSetter(window, 0, 40000);  // beyond the old system's coordinates: the size holds
  // The right edge stops at 32767, so the left one ends at 32767 - 300 = 32467.
  EXPECT_EQ(windowPosGetter(window, 0), 32767 - 300);
  EXPECT_EQ(windowPosGetter(window, 2), 300);
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);

  // A window hidden before the first yield must not become active at all.
  window = Open();
  RuntimeHideWindow(window);
  Yield();
  EXPECT_EQ(Log().find("Activate"), std::string::npos);
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

TEST_F(Windows, AppearInAHandlerOnceItAsksForTheirPicture) {
  handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self); };
  auto refreshStamp = [](RuntimeObject* self) { RuntimeControlRefresh(FindControl(self, "Stamp"), 1); };
  auto isShown = [](RuntimeObject* window) { return IsWindowVisible(View(window)->window->Ref()); };
  using Call = void (*)(RuntimeObject*);
  // Four ways to ask for the picture: the whole window, its buffer, a part of it, and one control.
  for (Call ask : {Call([](RuntimeObject* self) { formRefresh(self, 1); }), Call(WindowForceUpdateFrontBuffer),
                   Call([](RuntimeObject* self) { formRefreshRect(self, 0, 0, 9, 9, 1); }), Call(refreshStamp)}) {
    // While it is opened, one of its controls may have a new value before the others have theirs.
    handlers["StampOpen"] = [&](RuntimeObject* self) {
      RuntimeControlRefresh(self, 1);
      EXPECT_FALSE(isShown(Instance<RuntimeControl>(self)->window.get()));
    };
    const auto other = Object::Adopt(Open()), progress = Object::Adopt(Open());
    // A change that is still pending when the picture is asked for: it must be told and applied
    // first, so that the window appears 320 wide.
    windowPosSetter(progress.get(), 2, 320);
    Log();
    ask(progress.get());
    EXPECT_EQ(Log(), "Resized");
    // Asking for one window's picture must not bring up the other, which waits for the next yield.
    EXPECT_TRUE(isShown(progress.get()) && !isShown(other.get()));
    const WindowRef window = View(progress.get())->window->Ref();
    EXPECT_EQ(GetWindowBounds(window).right - GetWindowBounds(window).left, 320);
    // The window is painted by now, not just marked for painting.
    EXPECT_FALSE(NeedsUpdate(window));
    Yield();
    EXPECT_TRUE(isShown(other.get()));
    // It appeared before the other one, and must still end up in front of it.
    EXPECT_EQ(Window::FrontNonFloating(), View(progress.get())->window) << "it was opened last";
    RuntimeHideWindow(progress.get());
    // A refresh brings forward a pending appearance; it must not undo a hide.
    ask(progress.get());
    EXPECT_FALSE(isShown(progress.get()));
    for (const Object& each : {other, progress}) RuntimeCloseWindow(each.get());
  }

  // Unlike the refresh alone in the handler above, an explicit show makes the window appear even
  // while it is being opened.
  handlers["StampOpen"] = [&](RuntimeObject* self) {  // a splash window that works in there
    RuntimeObject* window = Instance<RuntimeControl>(self)->window.get();
    RuntimeShowWindow(window);
    RuntimeControlRefresh(self, 1);
    EXPECT_TRUE(isShown(window));
  };
  const auto splash = Object::Adopt(Open());
  RuntimeCloseWindow(splash.get());
}

TEST_F(Windows, PaintAgainWhenTheyComeBack) {
  static int painted;
  static RuntimeClass* const painting = Subclass(
      "Painting", WindowBaseClass(), {On(WindowHooks.Paint, [](RuntimeObject*, RuntimeObject*) { ++painted; })});
  const auto window = Object::Adopt(RuntimeNewObject(painting));
  WindowMove(window.get(), 100, 100, 300, 200);
  RuntimeShowWindow(window.get());
  Yield();
  // Hides and shows the window once by the calls and once by its Visible property, which must act
  // alike.
  for (bool byProperty : {false, true}) {
    painted = 0;
    byProperty ? WindowVisibleSetter(window.get(), 0, 0) : RuntimeHideWindow(window.get());
    Yield();
    byProperty ? WindowVisibleSetter(window.get(), 0, 1) : RuntimeShowWindow(window.get());
    Yield();
    EXPECT_EQ(painted, 1);
    RuntimeShowWindow(window.get());
    Yield();
    EXPECT_EQ(painted, 1) << "it was there all the time";
  }
  RuntimeCloseWindow(window.get());
}

TEST_F(Windows, TellWhoResizesThem) {
  handlers["CreateControls"] = [](RuntimeObject* self) {
    AddStamp(self);
    // The right edge of the stamp keeps its distance from that of the window, so its position
    // shows whether controls have been laid out.
    Instance<RuntimeControl>(FindControl(self, "Stamp"))->lockRight = 1;
  };
  handlers["Resizing"] = [](RuntimeObject* self) {  // all is in its new place already
    log += " " + std::to_string(windowPosGetter(self, 2)) + "," +
           std::to_string(Instance<RuntimeControl>(FindControl(self, "Stamp"))->bounds.right);
  };
  RuntimeObject* window = Open();
  Yield();
  // The first change of width goes unchecked and its events are discarded; the expectations start
  // from the next one.
  windowPosSetter(window, 2, 310);
  Yield();
  Log();
  windowPosSetter(window, 2, 320);
  Yield();
  EXPECT_EQ(Log(), "Resized");
  Window* shown = View(window)->window;
  // Acts as the desktop does: it changes the platform window directly, then sends the event that
  // reports the new size.
  auto drag = [&](int width) {
    SetWindowBounds(shown->Ref(), {100, 100, 300, ToCoordinate(100 + width)});
    SystemEvent event(kWindowBoundsChanged, {});
    event.Set("attr"_type, uint32_t{kBoundsChangeSizeChanged});
    shown->HandleEvent(event);
    Yield();
    return Log();
  };
  EXPECT_EQ(drag(300), "Resized") << "in one step";
  auto hold = [&](Input::Kind kind) {
    OpenedDisplay()->Post({.kind = kind, .x = 900, .y = 700});
    Yield();
    return Log();
  };
  // While the button is down, each step is told as Resizing; Resized follows once, on release.
  hold(Input::kDown);
  // The stamp ended at 20 in a width of 300, so in 350 it ends at 20 + 50 = 70.
  EXPECT_EQ(drag(350), "Resizing 350,70");
  EXPECT_EQ(drag(340), "Resizing 340,60");
  EXPECT_EQ(hold(Input::kUp), "Resized");
  hold(Input::kDown);
  // The window closes in the middle of the drag, after which no Resized may come from it, neither
  // now nor on release.
  handlers["Resizing"] = RuntimeCloseWindow;
  EXPECT_EQ(drag(360).find("Resized"), std::string::npos);
  hold(Input::kUp);
  EXPECT_EQ(CountWindows(), 0);
  RuntimeUnlockObject(window);
}

TEST_F(Windows, HaveNoLimitsBelowZero) {
  RuntimeObject* window = Open();
  // The same window gets both values: 300 is stored as a limit, and -5 must then remove it and
  // bring back the default.
  for (int32_t value : {300, -5}) {
    for (intptr_t limit : {0, 3}) windowMinMaxWidthHeightSetter(window, limit, value);
    const SizeLimits limits = View(window)->window->Limits();
    EXPECT_EQ(limits.minWidth, value > 0 ? 300 : SizeLimits().minWidth);
    EXPECT_EQ(limits.maxHeight, value > 0 ? 300 : SizeLimits().maxHeight);
  }
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

// A splash window may close before the first wait. Then, too, the user has to reach Quit.
TEST_F(Windows, LeaveTheMenusBehind) {
  // In a child process, so that the menu bar set here doesn't reach the other tests.
  Ended ended = InChild([] {
    auto splash = Object::Adopt(RuntimeNewObject(LetterClass()));
    RuntimeCloseWindow(splash.get());
    RuntimeDoEvents(nullptr, 0);  // takes the bar of the application, which has none
    SetMenuBar({std::make_shared<MenuRecord>(MenuRecord{.title = "File"})});
    ShowMenuBar();
    // Gives the pump an event to take, so that its wait ends.
    TheDisplay().Post({.kind = Input::kMove});
    EventPump(true);
    // The only window of this process has been closed, and still a frame must be found there.
    EXPECT_TRUE(TheDisplay().FrameAt(70, 70));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST_F(Windows, AnswerTheMouse) {
  handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self); };  // at 10, 10, ten points wide and high
  RuntimeObject* window = Open();
  Yield();
  Log();
  const int left = windowPosGetter(window, 0), top = windowPosGetter(window, 1);
  // Takes places relative to the window and posts them relative to the screen.
  auto post = [&](Input::Kind kind, int x, int y) {
    OpenedDisplay()->Post({.kind = kind, .x = left + x, .y = top + y});
    Yield();
    return Log();
  };
  EXPECT_EQ(post(Input::kMove, 5, 5), "MouseEnter");
  // The stamp hears places relative to its own corner: 12 - 10 = 2 and 13 - 10 = 3.
  EXPECT_EQ(post(Input::kMove, 12, 13), "StampEnter StampMove 2,3");
  EXPECT_EQ(post(Input::kMove, 30, 13), "StampExit");
  EXPECT_EQ(ComputeWakeTime(), kForever) << "a still mouse costs time";
  EXPECT_EQ(post(Input::kDown, 30, 13), "MouseDown 30,13");
  // With answers at 0 MouseDown wasn't accepted, so neither MouseDrag nor MouseUp follows.
  EXPECT_EQ(post(Input::kUp, 30, 13), "");
  answers = 1;
  // The 32 characters cover the first two events with their trailing space. How often MouseDrag
  // repeats while the button is held is left open.
  EXPECT_EQ(post(Input::kDown, 30, 13).substr(0, 32), "MouseDown 30,13 MouseDrag 30,13 ");
  // An accepted press keeps the mouse with the window even outside of it, hence the negative
  // place.
  post(Input::kMove, -50, 7);
  EXPECT_TRUE(post(Input::kUp, -50, 7).ends_with("MouseUp -50,7"));

  // Behind another window a click only brings it forward; behind a modal one, not even that.
  RuntimeObject* other = Open();
  // Covers the first window from 100, 100 on, so that 5, 5 still hits the first one.
  WindowMove(other, left + 100, top + 100, 100, 100);
  Yield();
  Log();
  EXPECT_EQ(post(Input::kDown, 5, 5), "Deactivate Activate");
  post(Input::kUp, 5, 5);
  EXPECT_TRUE(post(Input::kDown, 5, 5).starts_with("MouseDown"));
  post(Input::kUp, 5, 5);
  RuntimeCloseWindow(other);
  // Makes the other window modal. It is closed at this point because the frame holds for the next
  // platform window.
  windowFrameSetter(other, 0, 2);
  RuntimeShowAsWindow(other);
  Yield();
  Log();
  WindowMinimize(other);
  Yield();
  EXPECT_FALSE(IsWindowCollapsed(View(other)->window->Ref())) << "then nothing would answer";
  // Twice, since a first click that brought the window forward would let the second one through.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(post(Input::kDown, 5, 5).find("MouseDown"), std::string::npos);
    post(Input::kUp, 5, 5);
  }
  // Sent straight to the blocked window, past whatever the display would do with a click.
  View(window)->window->HandleEvent({kWindowCloseBox, {}});
  EXPECT_EQ(CountWindows(), 2) << "nor can the user close it";
  answers = 0;
  for (RuntimeObject* each : {window, other}) RuntimeCloseWindow(each), RuntimeUnlockObject(each);
}

// A pane that can have the focus and logs the characters it takes, without an event name. It
// declines the tab, which is thereby left to move the focus.
struct Field : SubPane {
  using SubPane::SubPane;
  bool AcceptFocus() const override { return true; }
  bool HandleKeyPress(char character, int, int) override { return character != '\t' && (log += character, true); }
};

TEST_F(Windows, GiveKeysToTheirPanesFirst) {
  RuntimeObject* window = Open();
  Yield();
  auto* shown = View(window)->window;
  auto *first = new Field(shown, 0, Rect{0, 0, 10, 10}), *second = new Field(shown, 0, Rect{0, 20, 10, 30});
  Log();
  // Presses and releases a key, and returns what was told.
  auto press = [&](uint32_t key, const char* text, uint32_t held = 0) {
    OpenedDisplay()->Post({.kind = Input::kKey, .held = held, .key = key, .text = text});
    OpenedDisplay()->Post({.kind = Input::kKeyUp, .key = key});
    Yield();
    return Log();
  };
  constexpr uint32_t kTabKey = 0xFF09;
  EXPECT_EQ(GetFocusPane(), shown);  // the window comes first
  EXPECT_EQ(press('a', "a"), "KeyDown a");
  press(kTabKey, "\t");
  EXPECT_EQ(GetFocusPane(), first);
  // Without "KeyDown": the pane took the character, so the window's event isn't told.
  EXPECT_EQ(press('a', "a"), "a");
  EXPECT_EQ(press('u', "\u00fc"), "KeyDown \u00fc");  // only the window's own event takes these
  EXPECT_EQ(press('u', "\U0001F600"), "KeyDown \U0001F600");
  // The focus goes round from the window to first and second. Backwards from first, one step leads
  // to the window and the next to second.
  press(kTabKey, "\t", Input::kShift);
  press(kTabKey, "\t", Input::kShift);
  EXPECT_EQ(GetFocusPane(), second);
  second->ShowPane(false);
  // A hidden pane loses the focus, and no other gets it until the next tab.
  EXPECT_EQ(GetFocusPane(), nullptr);
  press(kTabKey, "\t", Input::kShift);
  EXPECT_EQ(GetFocusPane(), shown) << "the window comes first in either direction";
  first->SetFocus();
  // The window remembers first while it is inactive. As that is disabled meanwhile, activating
  // must not give it the focus back.
  shown->Deactivate();
  first->EnablePane(false);
  shown->Activate();
  EXPECT_EQ(GetFocusPane(), shown) << "it can't use the focus any more";
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

TEST_F(Windows, FillTheScreen) {
  handlers["Layout"] = [](RuntimeObject* self) {
    windowFullScreenSetter(self, 0, 1);  // holds once there is a window, so that the place below still counts
    WindowMove(self, 100, 100, 300, 200);
  };
  RuntimeObject* window = Open();
  EXPECT_EQ(windowPosGetter(window, 2), 1000);
  windowPosSetter(window, 2, 50);
  // The new width is dropped while the window fills the screen, and isn't kept for later either:
  // below, 300 comes back, not 50.
  EXPECT_EQ(windowPosGetter(window, 2), 1000);
  windowFullScreenSetter(window, 0, 0);
  EXPECT_EQ(windowPosGetter(window, 2), 300);
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}

TEST_F(Windows, HangAtTheirParent) {
  RuntimeObject *parent = Open(), *sheet = Open(), *drawer = Open();
  Yield();
  constexpr int32_t kSheet = 8, kDrawer = 10, kLeftEdge = 3;
  for (RuntimeObject* each : {sheet, drawer}) RuntimeCloseWindow(each);  // a kind holds for the next window
  windowFrameSetter(sheet, 0, kSheet);
  windowFrameSetter(drawer, 0, kDrawer);
  windowPosSetter(sheet, 2, 200);
  windowPosSetter(drawer, 2, 50);
  RuntimeShowWithinWindow(sheet, parent, -1);
  RuntimeShowWithinWindow(drawer, parent, kLeftEdge);
  Yield();
  auto place = [](RuntimeObject* window) { return std::pair(windowPosGetter(window, 0), windowPosGetter(window, 1)); };
  EXPECT_EQ(place(parent), std::pair(110, 150));  // placed by the distance from the corner
  // Centred below the top of its parent: 110 + (300 - 200) / 2 = 160.
  EXPECT_EQ(place(sheet), std::pair(160, 150));
  // One point away from the left edge of its parent: 110 - 50 - 1 = 59.
  EXPECT_EQ(windowPosGetter(drawer, 0), 59);
  WindowMove(parent, 300, 200, 400, 200);
  Yield();
  // Both follow their parent: the sheet goes to 300 + (400 - 200) / 2 = 400, the drawer to 300 -
  // 50 - 1 = 249.
  EXPECT_EQ(place(sheet), std::pair(400, 200));
  EXPECT_EQ(windowPosGetter(drawer, 0), 249);
  WindowMaximize(sheet);
  Yield();
  WindowRestore(sheet);
  Yield();
  EXPECT_EQ(place(sheet), std::pair(400, 200));
  EXPECT_EQ(windowPosGetter(sheet, 2), 200);
  const Rect screen = GetScreens()[0].available;
  WindowMove(parent, screen.right - 50, 200, 420, 200);
  Yield();
  // Centred, it would start 60 points beyond the right edge of the screen: -50 + (420 - 200) / 2.
  // So it is moved back until its 200 points fit.
  EXPECT_EQ(windowPosGetter(sheet, 0), screen.right - 200) << "all of it can be reached";

  EXPECT_TRUE(BringSheetForward());  // before the application can quit
  RuntimeCloseWindow(parent);
  Yield();
  EXPECT_TRUE(WindowVisibleGetter(sheet, 0));  // answers its question alone
  for (RuntimeObject* each : {parent, sheet, drawer}) RuntimeCloseWindow(each), RuntimeUnlockObject(each);
}

TEST_F(Windows, KnowTheirMembersByName) {
  handlers["CreateControls"] = [](RuntimeObject* self) { AddStamp(self, 0), AddStamp(self, 1); };
  RuntimeObject* window = Open();
  Log();
  // Asks for 7 but gets 2, as 0 and 1 are taken.
  AddStamp(window, 7);  // the first free index counts
  EXPECT_EQ(Log(), "StampOpen");
  EXPECT_EQ(windowControlCountGetter(window, 0), 3);
  RuntimeObject* last = windowControl(window, 2);
  EXPECT_EQ(Instance<RuntimeControl>(last)->index, 2);
  EXPECT_TRUE(Instance<RuntimeControl>(last)->pane);
  // Names are found whatever their case.
  EXPECT_EQ(FindControl(window, "stamp$2"), last);
  EXPECT_EQ(Caught([&] { windowControl(window, 3); }), "OutOfBoundsException");
  // Leaves a gap behind the window's back. The next stamp has to fill it with index 1, and the one
  // after that gets 3, as 0 to 2 are taken again.
  View(window)->controls->Delete("Stamp$1");
  for (int32_t index : {1, 3}) {
    AddStamp(window);
    EXPECT_TRUE(FindControl(window, "Stamp$" + string(std::to_string(index).c_str())));
    EXPECT_EQ(windowControlCountGetter(window, 0), index == 1 ? 3 : 4);
  }
  for (int added = 0; added < 2; ++added)  // other objects too: none takes another's place
    WindowAddControl(window, string("Item").storage(), Object::Adopt(CreateInstance(MenuItemClass())).get());
  EXPECT_TRUE(View(window)->controls->Contains("Item$0") && View(window)->controls->Contains("Item$1"));
  RuntimeCloseWindow(window);
  // The reference from windowControl keeps the stamp alive beyond the close, so that its missing
  // pane can be checked.
  EXPECT_EQ(Instance<RuntimeControl>(last)->pane, nullptr);
  RuntimeUnlockObject(last);
  RuntimeUnlockObject(window);
}

// The name stands for one window, the first to open, and not for others of the same class. Once
// that one closes, the name is free even though the second is still open, and the next to open
// takes it.
TEST_F(Windows, AreFoundByTheNameOfTheirClass) {
  const string name("Letter");
  EXPECT_EQ(RuntimeGetImplicitWindow(name.storage()), nullptr);
  RuntimeObject *first = Open(), *second = Open();
  RuntimeObject* found = RuntimeGetImplicitWindow(name.storage());
  EXPECT_EQ(found, first);
  // The search returned a reference of its own, besides the one from Open().
  RuntimeUnlockObject(found);
  RuntimeCloseWindow(first);
  EXPECT_EQ(RuntimeGetImplicitWindow(name.storage()), nullptr);
  RuntimeObject* third = Open();  // is it now
  for (RuntimeObject* each : {first, second, third}) RuntimeCloseWindow(each), RuntimeUnlockObject(each);
}
}  // namespace
}  // namespace qz
