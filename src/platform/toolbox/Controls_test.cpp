/*
 * Tests controls through their public functions, on a display in memory with mouse events posted
 * by hand. The fixture makes a push button and an owner that counts changes and writes down how
 * the button looked each time it was shown. Its Track queues a whole press, drag and release
 * before tracking starts, so the tests need no second thread. Callbacks from the owner and the
 * action let tests dim or dispose of the control while the mouse is down.
 */
#include "platform/toolbox/Controls.h"

#include <gtest/gtest.h>

#include <functional>

#include "platform/display/Display.h"
#include "platform/toolbox/ControlRecord.h"
#include "platform/toolbox/Events.h"
#include "platform/toolbox/Palette.h"

namespace qz {
namespace {
constexpr Rect kBounds{10, 10, 30, 90};

struct Owner : ControlOwner {
  void ControlChanged() override { ++changes; }
  // Notes the state before the hook runs, as the hook may dispose of the control.
  void ShowControl() override {
    shown += GetControlHilite(control) ? '#' : '.';
    if (whenShown) whenShown();
  }
  Point MouseOverControl() override { return GetGlobalMouse(); }

  ControlRef control = nullptr;
  int changes = 0;
  std::string shown;  // each time: '#' pressed, '.' not
  std::function<void()> whenShown;
};

class ControlManager : public testing::Test {
 protected:
  void SetUp() override {
    SetDisplay(NewMemoryDisplay(400, 300));
    frame_ = TheDisplay().MakeFrame({.bounds = {0, 0, 200, 100}});
    frame_->Show(true);
    // The owner needs the control too, to read its hilite in ShowControl.
    owner.control = control = NewControl(
        {.procID = kPushButtonProc, .bounds = kBounds, .title = "OK", .value = 5, .maximum = 10, .owner = &owner});
  }
  void TearDown() override {
    // Null when a test has already disposed of it.
    if (control) DisposeControl(control);
    frame_.reset();
    SetDisplay(nullptr);
    // Events left over would otherwise reach the next test.
    while (ReceiveNextEvent(Clock::Now())) {
    }
  }
  // The mouse goes down on the control and to these places, at the last of which it is released.
  int Track(std::initializer_list<Point> places, const ControlAction& action = nullptr) {
    Display& display = TheDisplay();
    display.Post({.kind = Input::kDown, .x = 20, .y = 20});
    for (Point place : places) display.Post({.kind = Input::kMove, .x = place.h, .y = place.v});
    display.Post({.kind = Input::kUp, .x = std::rbegin(places)->h, .y = std::rbegin(places)->v});
    // Stops as soon as the button counts as down. The moves and the release stay queued for
    // TrackControl to find.
    while (!Button() && ReceiveNextEvent(Clock::Now())) {
    }
    owner.shown.clear();
    return TrackControl(control, {20, 20}, action);
  }

  Owner owner;
  ControlRef control = nullptr;

 private:
  std::unique_ptr<Frame> frame_;
};

TEST_F(ControlManager, KeepTheirValuesInRange) {
  using Set = void (*)(ControlRef, int32_t);
  // The steps build on each other, so their order matters. A limit that pushes the value along
  // counts as two changes: a maximum of 4 takes the value from 10 to 4. When the maximum is below
  // the minimum, the minimum wins, so 20 stays.
  struct {
    const char* what;
    Set set;
    int32_t to, value, changes;
  } steps[] = {{"the value", SetControlValue, 7, 7, 1},
               {"the same again", SetControlValue, 7, 7, 0},
               {"one beyond the maximum", SetControlValue, 70000, 10, 1},
               {"a smaller maximum", SetControlMaximum, 4, 4, 2},
               {"a larger one", SetControlMaximum, 100000, 4, 1},
               {"one that 16 bits can't hold", SetControlValue, 70000, 70000, 1},
               {"one below the minimum", SetControlValue, -1, 0, 1},
               {"a larger minimum", SetControlMinimum, 20, 20, 2},
               {"a maximum below it", SetControlMaximum, 3, 20, 1},
               {"any value then", SetControlValue, 10, 20, 0}};
  for (auto& step : steps) {
    owner.changes = 0;
    step.set(control, step.to);
    EXPECT_EQ(GetControlValue(control), step.value) << step.what;
    EXPECT_EQ(owner.changes, step.changes) << step.what;
  }
  // The value 3 is already cut to the maximum that a control has when none is given.
  ControlRef other = NewControl({.procID = kPushButtonProc, .value = 3});
  EXPECT_EQ(GetControlValue(other), 1) << "from the start";
  DisposeControl(other);
  EXPECT_FALSE(NewControl({.procID = 367}));
}

TEST_F(ControlManager, FollowTheMouseUntilItIsReleased) {
  // One mark for the press and one for each place: leaving at the second place gives "##.".
  struct {
    const char* what;
    std::initializer_list<Point> places;
    int part;
    std::string shown;
  } cases[] = {{"released over it", {{20, 40}}, kButtonPart, "##"},
               {"beside it", {{20, 40}, {50, 40}}, kNoPart, "##."},
               {"out and in again", {{50, 40}, {20, 40}}, kButtonPart, "#.#"}};
  for (auto& c : cases) {
    EXPECT_EQ(Track(c.places), c.part) << c.what;
    EXPECT_EQ(owner.shown, c.shown) << c.what;
    EXPECT_EQ(GetControlHilite(control), kNoPart) << c.what;
  }

  std::string told;
  // The action hears 1 for the button and 0 when the mouse leaves. Coming back so soon doesn't
  // call it again.
  EXPECT_EQ(Track({{20, 40}, {50, 40}, {20, 40}}, [&](int part) { told += std::to_string(part); }), kButtonPart);
  EXPECT_EQ(told, "10") << "at once; again only after a while";

  HiliteControl(control, kDimmed);
  EXPECT_EQ(TestControl(control, {20, 20}), kNoPart);
  EXPECT_EQ(Track({{20, 40}}), kNoPart);
  EXPECT_EQ(GetControlHilite(control), kDimmed);
}

TEST_F(ControlManager, MayBeDimmedOrEndWhileTheMouseIsDown) {
  EXPECT_EQ(Track({{20, 40}}, [&](int) { HiliteControl(control, kDimmed); }), kNoPart);
  EXPECT_EQ(GetControlHilite(control), kDimmed) << "it stays so";
  HiliteControl(control, kNoPart);

  // Clears the member first, so that TearDown doesn't dispose of the control twice.
  auto end = [&] { DisposeControl(std::exchange(control, nullptr)); };
  EXPECT_EQ(Track({{20, 40}}, [&](int) { end(); }), kNoPart);
  owner.control = control = NewControl({.procID = kPushButtonProc, .bounds = kBounds, .owner = &owner});
  // The same end, but from the owner's side and without an action. The test for null is there
  // because the hook may be called again.
  owner.whenShown = [&] {
    if (control) end();
  };
  EXPECT_EQ(Track({{20, 40}}), kNoPart);
}

TEST_F(ControlManager, EndWithTheirContainer) {
  ControlRef outer = NewControl({.procID = kPushButtonProc}), other = NewControl({.procID = kPushButtonProc});
  ControlRef inner = NewControl({.procID = kPushButtonProc}), moved = NewControl({.procID = kPushButtonProc});
  // Weak, so they can be asked after the controls are gone.
  const WeakPointer<ControlRecord> innerLives(inner), movedLives(moved);
  EmbedControl(inner, other);
  EmbedControl(other, outer);
  EmbedControl(moved, outer);
  // The last embedding counts: moved leaves outer and so outlives it. inner sits two levels deep
  // and still ends with outer.
  EmbedControl(moved, control);
  DisposeControl(outer);
  EXPECT_FALSE(innerLives);
  EXPECT_TRUE(movedLives);
}

TEST_F(ControlManager, ShowTheirState) {
  GWorld world = NewGWorld(32, {0, 0, 40, 100});
  auto face = [&] {
    SetPort(world.get());
    DrawControlInCurrentPort(control);
    // A place inside the button near its corner, where its face shows rather than the title.
    return ToColor(GetCPixel(14, 14));
  };
  EXPECT_EQ(face(), theme::kButton);
  HiliteControl(control, kButtonPart);
  EXPECT_EQ(face(), theme::kPressedButton);
  HiliteControl(control, kDimmed);
  EXPECT_EQ(face(), theme::kWindow);
  HiliteControl(control, kNoPart);

  owner.changes = 0;
  EXPECT_TRUE(SetControlData(control, kButtonPart, "dflt"_type, true));
  EXPECT_FALSE(SetControlData(control, kButtonPart, "dflt"_type, 1)) << "not its type";
  EXPECT_FALSE(SetControlData(control, kButtonPart, "last"_type, true)) << "another kind has that";
  EXPECT_EQ(face(), theme::kAccent);
  ActivateControl(control, false);
  EXPECT_EQ(face(), theme::kButton);
  // One for the default setting that was accepted and one for the deactivation; the two refused
  // calls add none.
  EXPECT_EQ(owner.changes, 2);
}
}  // namespace
}  // namespace qz
