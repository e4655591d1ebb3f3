/*
 * Checks the event queue, the keyboard focus, the mouse capture and the event filters, mostly by
 * way of panes that log the keys, focus changes and mouse calls they get. Input enters as system
 * events, display inputs or ready-made records; a pass pumps it into the queue and drains it, and
 * the resulting string is compared as a whole, so order counts too. The queue outlives each test,
 * while the fixture's panes die with it and so drop out of the focus and the capture, which hold
 * them weakly.
 */
#include "ui/eventLayer.h"

#include <gtest/gtest.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <functional>
#include <optional>
#include <string>

#include "application/eventPump.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Menus.h"
#include "platform/wait.h"
#include "ui/application.h"

namespace qz {
namespace {
struct Pane : SubPane {
  void HandleMouseDrag(int, int) override {
    log += "drag ";
    if (onDrag) onDrag();
  }
  void HandleMouseUp(int x, int y) override {
    log += "up " + std::to_string(x) + "," + std::to_string(y) + " ";
    if (onUp) onUp();
  }
  bool HandleKeyPress(char character, int, int) override { return log += character, true; }
  bool HandleCmdKeyPress(char character, int, int) override { return log += std::string("cmd-") + character, true; }
  void GainedFocus() override { log += "gained "; }
  void LostFocus() override {
    log += "lost ";
    if (onLost) onLost();
  }
  void FocusIdle() override {}
  // The offsets differ so that swapped axes would show: a mouse at 0,0 is logged as -2,-1, with h
  // first.
  Point ToLocal(Point global) const override {
    return {static_cast<int16_t>(global.v - 1), static_cast<int16_t>(global.h - 2)};
  }

  std::string log;
  std::function<void()> onLost, onUp, onDrag;
};

constexpr int kOneInput = 5;  // passes that take all of its events, with those that tell of the application
// The last HandleEvents of a pass finds nothing ready, and gives installed filters a null event
// before it returns false.
void HandleEventsOf(int passes) {
  while (passes-- > 0) {
    EventPump(false);
    while (HandleEvents()) {
    }
  }
}

void Press(char character, uint32_t code, uint32_t modifiers = 0) {
  auto key = CreateEvent(kKeyPressed);
  key->Set("kchr"_type, character);
  key->Set("kcod"_type, code);
  key->Set("kmod"_type, modifiers);
  PostEventToQueue(std::move(key));
  HandleEventsOf(1);
}

class EventQueue : public testing::Test {
 protected:
  void SetUp() override { InstallEventQueue(); }
  Pane first, second;
};

TEST_F(EventQueue, BringsKeysToTheFocus) {
  SetFocusPane(&first);
  Press('a', 0);
  Press('s', 1, kCommandKey);
  Press(keychar::kFunctionKey, 0x63);  // F3 copies
  EXPECT_EQ(first.log, "gained acmd-scmd-c");
}

TEST_F(EventQueue, EditsWithF1ToF4WhereNoItemHasThem) {
  constexpr uint32_t kF2 = 120, kF3 = 99, kF4 = 118;
  SetFocusPane(&first);
  // F2 belongs to an item, even a disabled one, so it stays a plain function key. Close has F4
  // only together with Command, which leaves F4 alone free to become Paste.
  SetMenuBar({std::make_shared<MenuRecord>(
      MenuRecord{.title = "File",
                 .items = {{.text = "Rename", .enabled = false, .key = {.code = kF2, .modifiers = MenuKey::kNoCommand}},
                           {.text = "Close", .key = {.code = kF4}}}})});
  for (uint32_t key : {kF2, kF3, kF4}) Press(keychar::kFunctionKey, key);
  Press(keychar::kFunctionKey, kF3, kShiftKey);
  // Shift keeps the last F3 from being translated. The literal is split because the c of cmd would
  // otherwise be read as another hex digit of \x10.
  EXPECT_EQ(first.log,
            "gained \x10"
            "cmd-ccmd-v\x10");
  SetMenuBar({});
}

TEST_F(EventQueue, KeepsKeysThatTypeNothingToItself) {
  SetFocusPane(&first);
  // The plus makes an int of the constant, as both elements of the list need one type.
  for (uint32_t modifiers : {0, +kCommandKey}) Press(0, 127, modifiers);
  EXPECT_EQ(first.log, "gained ");
}

TEST_F(EventQueue, KeepsNoSocketFromBeingSeen) {
  int descriptor = eventfd(1, 0);  // has something to read
  {
    Watched socket(descriptor);
    socket.Want(true, false);
    PostEventToQueue(CreateEvent({"test"_type, 1}));
    EventPump(true);
    EXPECT_TRUE(socket.CanRead());
  }
  close(descriptor);
}

TEST_F(EventQueue, FocusMovedMeanwhileCounts) {
  SetFocusPane(&first);
  first.onLost = [&] { SetFocusPane(&second); };
  SetFocusPane(nullptr);
  EXPECT_EQ(GetFocusPane(), &second);
  // The focus is already null when this runs, so the inner call changes nothing but the
  // generation. That alone tells the outer SetFocusPane that its request for the first pane is
  // outdated.
  second.onLost = [&] { SetFocusPane(nullptr); };
  SetFocusPane(&first);
  EXPECT_EQ(GetFocusPane(), nullptr);
  EXPECT_EQ(first.log, "gained lost ");
}

TEST_F(EventQueue, FocusAndMouseNeverGoToTheDead) {
  std::optional<Pane> next;
  auto die = [&] { next.reset(); };
  for (bool isGone : {false, true}) {
    next.emplace();
    // In the second round the first pane destroys its successor while it is being told of its
    // loss, so the weak pointer to the successor is null when its turn comes.
    if (isGone) first.onLost = first.onUp = die;
    SetFocusPane(&first);
    SetFocusPane(&*next);
    EXPECT_EQ(GetFocusPane() == nullptr, isGone);
    if (isGone) next.emplace();
    CaptureMouse(&first);
    CaptureMouse(&*next);
    EXPECT_EQ(GetCaptureMouse() == nullptr, isGone);
    next.reset();
    EXPECT_FALSE(GetFocusPane() || GetCaptureMouse()) << "they die while they have them";
  }
}

TEST_F(EventQueue, EachThatHadTheMouseHearsOfItsEnd) {
  // The second pane takes the mouse during the release, so CaptureMouse has to loop until nobody
  // holds it: both hear of a mouse-up.
  first.onUp = [&] { CaptureMouse(&second); };
  CaptureMouse(&first);
  CaptureMouse(nullptr);
  EXPECT_EQ(GetCaptureMouse(), nullptr);
  EXPECT_EQ(first.log + second.log, "up -2,-1 up -2,-1 ");
}

TEST_F(EventQueue, NoDragInsideADrag) {
  // Without a press DragMouse could do nothing, as an earlier one may have been marked as over.
  // The record has no frame, so no window gets the click.
  PostLayerEvent({.record = {.what = kMouseDown}});  // a press begins
  HandleEvents();
  first.onDrag = [&] { DragMouse({}); };
  // Each outer drag reaches both panes once. The first ignores its own nested call, and the second
  // is still answering when it gets the mouse back, so its last call is dropped.
  second.onDrag = [&] {
    CaptureMouse(&first);
    DragMouse({});
    CaptureMouse(&second);
    DragMouse({});
  };
  CaptureMouse(&second);
  for (int i = 0; i < 2; ++i) DragMouse({});
  EXPECT_EQ(first.log, "drag up -2,-1 drag up -2,-1 ");
  EXPECT_EQ(second.log, "drag up -2,-1 drag up -2,-1 ");
  CaptureMouse(nullptr);
}

TEST_F(EventQueue, MouseComesBackWhenTheButtonIsUp) {
  CaptureMouse(&first);
  CaptureMouse(&second);
  EXPECT_EQ(first.log, "up -2,-1 ");
  EXPECT_FALSE(AnyCaptureMouse());
  HandleEvents();
  EXPECT_EQ(GetCaptureMouse(), nullptr);
  EXPECT_EQ(second.log, "up -2,-1 ");
}

// Filters stay for good: this one does what a test wants.
std::function<void(EventRecord&, char)> filter;
void Filter(const std::function<void(EventRecord&, char)>& wanted) {
  // Filters can't be removed, so the pair is installed once per process and looks up the current
  // function at each event. The names x and y show the order of registration.
  [[maybe_unused]] static const bool once = [] {
    auto call = [](EventRecord* event, intptr_t name) {
      if (filter) filter(*event, static_cast<char>(name));
    };
    return InstallNativeEventFilter(call, 'x'), InstallNativeEventFilter(call, 'y'), true;
  }();
  filter = wanted;
}

class FilteredEvents : public EventQueue {
 protected:
  void SetUp() override {
    EventQueue::SetUp();
    SetDisplay(NewMemoryDisplay(400, 300));
    frame = OpenedDisplay()->MakeFrame({.bounds = {20, 40, 100, 80}});
    frame->Show(true);
    HandleEventsOf(kOneInput);
  }
  void TearDown() override {
    // The function refers to locals of the test that has just ended.
    filter = nullptr;
    frame.reset();
    SetDisplay(nullptr);
  }
  std::unique_ptr<Frame> frame;
};

TEST_F(FilteredEvents, AreAllThatTheUserDoes) {
  std::string seen;
  // An entry is the event's number, the filter's name, any flags, and a minus where the frame
  // isn't the fixture's. A key press thus gives "3x 3y ".
  Filter([&](EventRecord& event, char name) {
    if (event.what == kNullEvent) return;
    seen += std::to_string(event.what) + name;
    if (event.modifiers & kActiveFlag) seen += "active";
    if (event.what == kSystemEvent) seen += std::to_string(event.message & 1);
    seen += event.frame == frame.get() ? " " : "- ";
  });
  auto after = [&](Input input) {
    seen.clear();
    OpenedDisplay()->Post(std::move(input));
    HandleEventsOf(kOneInput);
    return seen;
  };
  EXPECT_EQ(after({.kind = Input::kKey, .key = 'a', .text = "a"}), "3x 3y ");
  EXPECT_EQ(after({.kind = Input::kKeyUp, .key = 'a', .text = "a"}), "4x 4y ");
  EXPECT_EQ(after({.kind = Input::kDown, .x = 30, .y = 50}), "1x 1y ");
  EXPECT_EQ(after({.kind = Input::kUp, .x = 30, .y = 50}), "2x 2y ");
  EXPECT_TRUE(IsApplicationForeground());
  EXPECT_EQ(after({.kind = Input::kDeactivated}), "8x 8y 15x0- 15y0- ");
  EXPECT_TRUE(InBackground());
  EXPECT_EQ(after({.kind = Input::kActivated}), "15x1- 15y1- 8xactive 8yactive ");
  EXPECT_TRUE(IsApplicationForeground());
  auto update = CreateEvent(kWindowUpdate);
  update->Set("fram"_type, frame.get());
  PostEventToQueue(std::move(update));
  // The empty input only serves to run the passes that bring the update.
  EXPECT_EQ(after({}), "6x 6y ");
}

TEST_F(FilteredEvents, GoAlongWithTheirFrame) {
  std::string seen;
  Filter([&](EventRecord& event, char name) {
    if (event.what != kMouseDown) return;
    seen += name;
    // The first filter destroys the frame while the event is being handled, so the second one must
    // already see null. The other click, still queued, is dropped without reaching a filter, hence
    // a single "xy".
    if (name == 'x') frame.reset();
    EXPECT_EQ(event.frame, nullptr);
  });
  for (int i = 0; i < 2; ++i) {
    OpenedDisplay()->Post({.kind = Input::kDown, .x = 30, .y = 50});
    EventPump(false);
  }
  EXPECT_TRUE(AnyPendingEvents());
  EXPECT_TRUE(HandleEvents());
  EXPECT_FALSE(AnyPendingEvents());
  EXPECT_EQ(seen, "xy");
}
}  // namespace
}  // namespace qz
