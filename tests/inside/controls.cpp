// Every control of the theme in every state, in an active window and in another one.
//
//   controls seen.png      a point is a pixel
//   controls seen.png 2    as on a dense screen
#include "platform/toolbox/Controls.h"

#include <cstdlib>

#include "platform/drawing/Port.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Theme.h"
#include "platform/toolbox/ThemeToolbar.h"
#include "player/screenshot.h"

namespace {
using namespace qz;

// A button's caption and state. Whether its window is active is filled in by DrawControls, so one
// table serves both windows.
struct Look {
  const char* name;
  ThemeState state;
};
// Eight looks fill the four columns and two rows exactly. With a ninth, kRows has to grow too, or
// its button lies over the choices below.
constexpr Look kLooks[] = {{"Normal", {}},
                           {"Pressed", {.pressed = true}},
                           {"Focused", {.focused = true}},
                           {"Disabled", {.enabled = false}},
                           {"Default", {.isDefault = true}},
                           {"Pressed", {.pressed = true, .isDefault = true}},
                           {"Focused", {.isDefault = true, .focused = true}},
                           {"A label that is much too long", {}}};
// A column is 90 wide and a row 30 high, which leaves 10 between buttons.
constexpr int16_t kMargin = 20, kWidth = 80, kHeight = 20, kColumn = kWidth + 10, kRow = kHeight + 10;
// Heights of the three parts below the buttons, 290 together. The windows and the screen take
// their heights from the sum, so a part that grows needs only its own number changed.
constexpr int kColumns = 4, kRows = 2, kChoices = 90, kSettings = 140, kGroups = 60,
              kMore = kChoices + kSettings + kGroups;
// 4 * 90 / 3 = 120, the step from one state to the next.
constexpr int kThird = kColumns * kColumn / 3;

// Some controls, as they are, pressed and disabled: draw(place, state) gets each third of a row.
template <class Draw>
void DrawThirds(int top, bool isActive, Draw draw) {
  constexpr ThemeState kStates[] = {{}, {.pressed = true}, {.enabled = false}};
  int left = kMargin;
  for (ThemeState state : kStates) {
    state.active = isActive;
    // The place is relative to the current third: in the second one, with left at 140 and top at
    // 80, place(56, 30, 50, 22) begins at 196, 110. The lambda refers to left, so it has to be
    // used before left moves on.
    draw([&](int x, int y, int width, int height) { return RectAt(left + x, top + y, width, height); }, state);
    left += kThird;
  }
}

// What people choose from, and what lists are made of.
void DrawChoices(int top, bool isActive) {
  // What is drawn here stays within 106 of the 120 points, so that neighbouring thirds do not
  // touch.
  DrawThirds(top, isActive, [](auto place, const ThemeState& state) {
    DrawThemePopupButton(place(0, 0, 106, 22), "Pop-up", state);
    DrawThemeBevelButton(place(0, 30, 50, 22), "Bevel", {}, state);
    DrawThemeBevelButton(place(56, 30, 50, 22), "On", {.isOn = true, .isRound = true}, state);
    DrawThemeHeading(place(0, 60, 40, 20), SortArrow::kUp, state);
    DrawThemeHeading(place(40, 60, 30, 20), SortArrow::kDown, state);
    DrawThemeTriangle(place(76, 60, 12, 20), 0, state);
    DrawThemeTriangle(place(92, 60, 12, 20), 1, state);
  });
}

// What people set.
void DrawSettings(int top, bool isActive) {
  // Being a constant, it can be used in the lambda below without a capture.
  constexpr int kWide = kThird - 14;
  DrawThirds(top, isActive, [](auto place, const ThemeState& state) {
    DrawThemeCheckBox(place(0, 0, kWide / 2, kHeight), "Off", false, state);
    DrawThemeCheckBox(place(kWide / 2, 0, kWide / 2, kHeight), "On", true, state);
    DrawThemeRadioButton(place(0, 24, kWide / 2, kHeight), "Off", false, state);
    DrawThemeRadioButton(place(kWide / 2, 24, kWide / 2, kHeight), "On", true, state);
    DrawThemeSlider(place(0, 50, kWide, 18), place(40, 50, 16, 18), state);
    DrawThemeProgressBar(place(0, 74, kWide, 12), 0.6, state);
    DrawThemeBusyBar(place(0, 90, kWide, 18), 1, state);
    // The squares of 15 lie at both ends, and the thumb covers 30 to 70 between them.
    const ScrollBarParts parts{place(0, 114, 15, 15), place(30, 114, 40, 15), place(kWide - 15, 114, 15, 15)};
    // A scroll bar is pressed in one part at a time, here the thumb.
    DrawThemeScrollBar(place(0, 114, kWide, 15), parts, state.pressed ? kThumbPart : kNoPart, state);
  });
}

// What lies around others.
void DrawGroups(int top, bool isActive) {
  DrawThirds(top, isActive, [](auto place, const ThemeState& state) {
    const Rect bounds = place(0, 0, kThird - 14, kGroups - 10);
    // Only the first third has a title, so the other two show the box without one.
    DrawThemeGroupBox(bounds, state.enabled && !state.pressed ? "A group" : "", state);
    // The ring appears only in the active window, and is drawn before the field, which then covers
    // its middle.
    if (state.pressed && state.active) DrawThemeFocusRing(place(12, 12, kThird - 38, kGroups - 34));
    ThemeState field = state;
    // None of the three states is focused, so the pressed third shows the field with focus
    // instead.
    field.focused = state.pressed;
    DrawThemeField(place(16, 16, kThird - 46, 20), ToRGBColor(theme::kField), false, field);
  });
}

// Draws all parts into the frame's pixels and presents them once at the end. The port's bounds are
// top, left, bottom, right, so the height comes before the width.
void DrawControls(Frame& frame, bool isActive) {
  GrafPort port(frame.Pixels(), {0, 0, ToCoordinate(frame.Bounds().height), ToCoordinate(frame.Bounds().width)});
  SetPort(&port);
  // EraseRect fills with the background colour, so this has to be set first.
  RGBBackColor(ToRGBColor(theme::kWindow));
  EraseRect(port.Bounds());
  int number = 0;
  for (Look look : kLooks) {
    look.state.active = isActive;
    // Left to right, then down: number 5 is in column 1 of row 1, at left 110 and top 50.
    const int left = kMargin + number % kColumns * kColumn, top = kMargin + number / kColumns * kRow;
    DrawThemeButton(OffsetRect({0, 0, kHeight, kWidth}, left, top), look.name, look.state);
    ++number;
  }
  // The parts follow one another at 80, 170 and 310.
  DrawChoices(kMargin + kRows * kRow, isActive);
  DrawSettings(kMargin + kRows * kRow + kChoices, isActive);
  DrawGroups(kMargin + kRows * kRow + kChoices + kSettings, isActive);
  frame.Present(nullptr);
}

// Tabs at each edge, small ones too, below a toolbar; then the parts of the strip below a film.
void DrawTabs(Frame& frame) {
  GrafPort port(frame.Pixels(), {0, 0, ToCoordinate(frame.Bounds().height), ToCoordinate(frame.Bounds().width)});
  SetPort(&port);
  RGBBackColor(ToRGBColor(theme::kWindow));
  EraseRect(port.Bounds());
  theme::DrawToolbarBackground({0, 0, theme::kToolbarHeight, port.Bounds().right});
  int x = 6, number = 0;
  // The first item names its type, which gives the list its type; the others can then be plain
  // braces.
  for (const HIToolbarItem& item : {HIToolbarItem{.label = "Plain"},
                                    {.label = "Pressed"},
                                    {.isSeparator = true},
                                    {.label = "On", .isOn = true},
                                    {.label = "Disabled", .enabled = false}}) {
    // The second tool is the one drawn as pressed; the item itself has no such state.
    theme::DrawTool(RectAt(x, 0, theme::ToolWidth(item), theme::kToolbarHeight - 1), item, ++number == 2);
    x += theme::ToolWidth(item);
  }
  const std::vector<std::string> captions{"One", "Two", "Three"};
  number = 0;
  // Two by two, 190 apart across and 120 down: the third, with tabs at the right, starts the
  // second row.
  for (auto edge : {TabsLook::kTop, TabsLook::kBottom, TabsLook::kRight, TabsLook::kLeft}) {
    const Rect place = RectAt(kMargin + number % 2 * 190, theme::kToolbarHeight + kMargin + number / 2 * 120, 170, 100);
    DrawThemeTabs(place, {captions, edge, number % 2 != 0}, 1, number == 0 ? 2 : 0, {.enabled = number != 3});
    ++number;
  }
  x = kMargin;
  // Two rows of tabs take 120 + 100 = 220, with a margin above and one below.
  const int below = theme::kToolbarHeight + 2 * kMargin + 220;
  for (MovieSign sign : {MovieSign::kSpeaker, MovieSign::kSilent, MovieSign::kPlay, MovieSign::kPause, MovieSign::kBack,
                         MovieSign::kOn, MovieSign::kStrip}) {
    DrawThemeMovieButton(RectAt(x, below, 16, 16), sign, {.pressed = sign == MovieSign::kPause});
    x += 16;
  }
  // Seven signs of 16 bring x to 132, so the strip is 248 wide and ends at 380, level with the
  // tabs above.
  DrawThemeMovieTime(RectAt(x, below, 360 - x + kMargin, 16), RectAt(x + 90, below, 12, 16));
  frame.Present(nullptr);
}
}  // namespace

int main(int count, char** arguments) {
  if (count < 2) return 1;
  // 290 + 2 * 290 = 870 high, enough for both windows of controls, one below the other.
  constexpr Box kScreen{0, 0, 860, 290 + 2 * kMore};
  std::unique_ptr<Display> display =
      NewMemoryDisplay(kScreen.width, kScreen.height, count > 2 ? atoi(arguments[2]) : 1);
  Box bounds{20, 50, 2 * kMargin + kColumns * kColumn - 10, 2 * kMargin + kRows * kRow - 10 + kMore};
  auto other = display->MakeFrame({.bounds = bounds, .title = "Another window"});
  // Each window is 380 high. The first ends at 430, and the second goes from 470 to 850.
  bounds.y += 130 + kMore;
  auto active = display->MakeFrame({.bounds = bounds, .title = "The active window"});
  for (Frame* frame : {other.get(), active.get()}) {
    frame->Show(true);
    DrawControls(*frame, frame == active.get());
  }
  // The windows of controls end at 20 + 390 = 410, so this one at 440 is clear of them.
  auto tabs = display->MakeFrame({.bounds = {440, 50, 400, 336}, .title = "Tabs and tools"});
  tabs->Show(true);
  DrawTabs(*tabs);
  return SaveScreenshot(*display, kScreen, arguments[1]) ? 0 : 1;
}
