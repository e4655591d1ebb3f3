/*
 * Tests scroll bars and sliders through the language's classes, with posted clicks, drags and
 * wheel turns. The handlers write each changed value, and mouse events if wanted, into a shared
 * log, which After clears before an act and returns once the events have been handled. So a text
 * expected from it is what was told during that act alone.
 */
#include "controls/Scroller.h"

#include "controls/RuntimeScrollBar.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
namespace {
enum : intptr_t { kMinimum, kValue, kMaximum, kLineStep, kPageStep, kAcceptFocus };
std::string log;
std::function<void()> whenChanged;
uint8_t takesClicks;

// Silent unless a test takes the clicks, so that the other logs hold values alone.
void Tell(const char* what, int32_t x, int32_t y) {
  if (takesClicks) log += what + std::to_string(x) + "," + std::to_string(y) + " ";
}
RuntimeClass* Telling(const char* name, ObjectDefinition* super, const ScrollerEvents& hooks) {
  return Subclass(name, super,
                  {On(hooks.ValueChanged,
                      [](RuntimeObject* self) {
                        log += std::to_string(scrollerPropGetter(self, kValue)) + " ";
                        if (whenChanged) whenChanged();
                      }),
                   On(hooks.MouseDown,
                      [](RuntimeObject*, int32_t x, int32_t y) {
                        Tell("Down", x, y);
                        return takesClicks;
                      }),
                   On(hooks.MouseDrag, [](RuntimeObject*, int32_t x, int32_t y) { Tell("Drag", x, y); }),
                   On(hooks.MouseUp, [](RuntimeObject*, int32_t x, int32_t y) { Tell("Up", x, y); })});
}

// A scroll bar at the lower edge of a window, and an upright slider at its right one, both from 0 to 100. The bar's
// thumb is 25 points long and has 125 to move, behind an arrow of 15; the slider's is 16 and has 84, from below.
class Scrollers : public ControlWindow {
 protected:
  void SetUp() override {
    static RuntimeClass* const bars = Telling("Bar", ScrollBarClass(), ScrollBarHooks);
    static RuntimeClass* const sliders = Telling("Level", SliderClass(), SliderHooks);
    ControlWindow::SetUp();
    log.clear();
    bar = Make(bars, {130, 10, 145, 190});
    slider = Make(sliders, {10, 170, 110, 190});
    for (const Object& each : {bar, slider}) {
      // Before the value, so that 40 lies within the range when it is set.
      Set(each, kMaximum, 100);
      Set(each, kLineStep, 5);
      Set(each, kPageStep, 20);
      Set(each, kValue, 40);
      ScrollerLiveScrollSetter(each.get(), 0, 1);
    }
  }
  void TearDown() override {
    whenChanged = nullptr;
    takesClicks = 0;
    bar = slider = {};
    ControlWindow::TearDown();
  }
  void Open() { Add(bar, "Bar"), Add(slider, "Level"); }
  static void Set(const Object& scroller, intptr_t which, int32_t value) {
    scrollerPropSetter(scroller.get(), which, value);
  }
  static int32_t Get(const Object& scroller, intptr_t which = kValue) {
    return scrollerPropGetter(scroller.get(), which);
  }
  std::string After(const std::function<void()>& act) {
    log.clear();
    act();
    Yield();
    return log;
  }
  // Points are written v first: {135, 80} is 80 across and 135 down. A move to the first place
  // follows the press.
  std::string Drag(std::initializer_list<Point> places) {  // from the first one to the last
    return After([&] {
      Post(Input::kDown, places.begin()->h, places.begin()->v);
      for (Point place : places) Post(Input::kMove, place.h, place.v);
      Post(Input::kUp, std::rbegin(places)->h, std::rbegin(places)->v);
    });
  }
  std::string Click(int h, int v) { return Drag({{ToCoordinate(v), ToCoordinate(h)}}); }

  Object bar, slider;
};

TEST_F(Scrollers, StepWhereTheyAreClicked) {
  Open();
  EXPECT_EQ(log, "") << "what was stored is no change";
  // Each row starts from the value that the one before left: the bar goes 40, 35, 40, 20, 40 with
  // steps of 5 and 20, the slider 40, 60, 40.
  struct {
    const char* what;
    int h, v;
    const char* told;
  } clicks[] = {{"the arrow at the left", 15, 135, "35 "},
                {"the one at the right", 185, 135, "40 "},
                {"before the thumb", 30, 135, "20 "},
                {"behind it", 170, 135, "40 "},
                {"the thumb", 85, 135, ""},
                {"above a slider's thumb", 180, 15, "60 "},
                {"below it", 180, 105, "40 "},
                {"beside both", 100, 50, ""}};
  for (auto& click : clicks) EXPECT_EQ(Click(click.h, click.v), click.told) << click.what;

  // 98 + 5 is held to 100, and a further step tells nothing.
  Set(bar, kValue, 98);
  EXPECT_EQ(Click(185, 135), "100 ");
  EXPECT_EQ(Click(185, 135), "") << "it is at its end";
  auto wheel = [&](int h, int v, int x, int y) {
    return After([&] {
      TheDisplay().Post({.kind = Input::kMove, .x = kLeft + h, .y = kTop + v});
      TheDisplay().Post({.kind = Input::kWheel, .x = kLeft + h, .y = kTop + v, .wheelX = x, .wheelY = y});
    });
  };
  EXPECT_EQ(wheel(100, 135, 2, 0), "90 ") << "to the left";
  EXPECT_EQ(wheel(100, 135, 0, 1), "") << "it lies";
  EXPECT_EQ(wheel(180, 50, 0, 1), "45 ") << "a slider's thumb goes up with the wheel";
}

TEST_F(Scrollers, FollowTheMouse) {
  Open();
  // One point is 0.8 on the bar: 25 points to the right of the press make 40 into 60, and 50 make
  // it 80. Past the end it is 100, and back at the press 40 again; leaving the bar sideways
  // doesn't matter.
  EXPECT_EQ(Drag({{135, 80}, {135, 105}, {10, 130}, {135, 500}, {135, 80}}), "60 80 100 40 ");
  // 21 of 84 points up are 25 more.
  EXPECT_EQ(Drag({{60, 180}, {39, 180}, {500, 180}}), "65 0 ") << "up is more";
  ScrollerLiveScrollSetter(bar.get(), 0, 0);
  EXPECT_EQ(Drag({{135, 80}, {135, 105}, {135, 130}}), "80 ") << "only at the end";

  // The handler rounds down to tens while the thumb is held. From 80, 5 points to the left give
  // 76, which becomes 70; 13 points give 69.6, again 70, so nothing more is told.
  whenChanged = [&] { Set(bar, kValue, Get(bar) / 10 * 10); };
  ScrollerLiveScrollSetter(bar.get(), 0, 1);
  EXPECT_EQ(Drag({{135, 130}, {135, 125}, {135, 117}}), "76 ") << "it has chosen 70, where the mouse goes next";
  EXPECT_EQ(Get(bar), 70);

  // From 70, 20 points to the left are 16 less. The window is closed in that first event, and the
  // later moves tell nothing.
  whenChanged = [&] { RuntimeCloseWindow(window); };
  EXPECT_EQ(Drag({{135, 120}, {135, 100}, {135, 60}, {135, 30}}), "54 ") << "that has ended it";
  EXPECT_EQ(Get(bar), 54) << "also without a window";
}

TEST_F(Scrollers, KeepTheirValue) {
  Open();
  for (const Object& each : {bar, slider}) {
    Set(each, kValue, 70);
    EXPECT_EQ(After([&] { Set(each, kMaximum, 200), Set(each, kMinimum, -50), Set(each, kValue, 70); }), "");
    EXPECT_EQ(Get(each), 70);
    // 70 is cut to 60 by the maximum, then lifted to 65 by the minimum.
    EXPECT_EQ(After([&] { Set(each, kMaximum, 60), Set(each, kMinimum, 65); }), "60 65 ") << "it left the range";
    EXPECT_EQ(Get(each, kMinimum), 65);
  }
}

TEST_F(Scrollers, BearAnyRange) {
  Open();
  for (const Object& each : {bar, slider}) {
    Set(each, kMinimum, INT32_MIN);
    Set(each, kMaximum, INT32_MAX);
    Set(each, kPageStep, INT32_MAX);
    Set(each, kLineStep, INT32_MIN);
    Set(each, kValue, INT32_MAX - 1);
  }
  // 2147483646 less a page of 2147483647 is -1. The arrow then adds -2147483648, which would go
  // below 32 bits and is held to the lowest value.
  EXPECT_EQ(Click(30, 135), "-1 ");
  EXPECT_EQ(Click(185, 135), "-2147483648 ");
  EXPECT_EQ(Click(180, 15), "") << "the thumb stands for more values than one";
  EXPECT_EQ(Drag({{15, 180}, {200, 180}, {0, 180}}), "-2147483648 2147483647 ");

  Set(bar, kValue, 5);
  RuntimeControlMove(bar.get(), 10, 130, 9, 9);  // no room for the thumb to move
  Set(bar, kPageStep, -1);
  EXPECT_EQ(Drag({{134, 14}, {134, 190}}), "");
  RuntimeControlMove(slider.get(), 170, 10, 4, 4);
  EXPECT_EQ(Drag({{12, 172}, {100, 172}}), "");
  for (const Object& each : {bar, slider}) RuntimeControlMove(each.get(), 0, 0, 0, 0);
  Yield();
}

TEST_F(Scrollers, LeaveClicksToTheApplication) {
  Open();
  takesClicks = 1;
  // The bar's corner is at 10 across and 130 down, so a press at 80 and 135 is told as 70,5.
  const std::string told = Drag({{135, 80}, {140, 90}});
  EXPECT_TRUE(told.starts_with("Down70,5 Drag") && told.ends_with("Drag80,10 Up80,10 ")) << told;
  // The 7 comes back as 1, as a Boolean would; 6 is none of the properties above and gives 0.
  Set(bar, kAcceptFocus, 7);
  EXPECT_EQ(Get(bar, kAcceptFocus), 1);
  EXPECT_EQ(Get(bar, 6), 0);
}
}  // namespace
}  // namespace qz
