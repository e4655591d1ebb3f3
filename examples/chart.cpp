// A window with a chart that the application paints itself, wider than the canvas that shows it: buttons, arrow keys
// and the wheel scroll it, and a click on a month tells its figure in a label.
#include <algorithm>
#include <string>

#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "windows.h"

namespace {
// ---- The figures ----

constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
constexpr int kFirstYear = 2024, kCount = 36;
// Invented figures that stay within the scale of 0 to 100: 25, plus 0 to 59, plus 0 to 11 for
// months 0 to 35, so 95 at most. Month 3 gives 25 + 210 % 60 + 1 = 56.
int FigureOf(int month) { return 25 + (month * 37 + month * month * 11) % 60 + month / 3; }
// Month 14 is "Mar 2025". The parentheses make the right side a std::string first; without them
// two character pointers would be added, which doesn't compile.
std::string NameOf(int month) { return kMonths[month % 12] + (" " + std::to_string(kFirstYear + month / 12)); }

RuntimeObject *chart, *told;

// ---- The chart ----

constexpr int kColumn = 36, kBar = 24, kWidth = 398, kHeight = 150, kFloor = 124;
// 36 * 36 - 398 = 898 pixels.
constexpr int kEnd = kCount * kColumn - kWidth;  // how far it scrolls
// Pixels of the chart that lie to the left of the canvas, from 0 to kEnd. ScrollTo alone changes
// it.
int scrolled;

void ScrollTo(int place) {
  // Callers may ask for a place beyond either end; it is limited here, so they needn't check.
  place = std::max(0, std::min(place, kEnd));
  // Old place minus new one: going from 0 to 36 gives -36, which moves the picture to the left.
  // scrolled has to be updated before canvasScroll, because PaintChart places the bars by it.
  const int by = scrolled - place;
  scrolled = place;
  canvasScroll(chart, by, 0, 0, 0, -10000, -10000, 1);  // Paint draws what this uncovers
  Print("From " + NameOf(scrolled / kColumn));
}

void PaintChart(RuntimeObject*, RuntimeObject* g) {
  graphicsForeColorSetter(g, 0, 0xFFFFFF);
  RuntimeGraphicsFillRect(g, 0, 0, kWidth, kHeight);
  graphicsForeColorSetter(g, 0, 0xE6E3E0);
  // One line for every 25 units, a unit being a pixel: y is 124, 99, 74, 49 and 24, for 0 to 100.
  for (int y = kFloor; y > 0; y -= 25) RuntimeGraphicsDrawLine(g, 0, y, kWidth, y);
  graphicsTextSizeSetter(g, 0, 10);
  for (int month = 0; month < kCount; ++month) {
    const int left = month * kColumn - scrolled + (kColumn - kBar) / 2, height = FigureOf(month);
    // Leaves out months that aren't in view. The limit on the left is a whole column, 36, though a
    // bar is only 24 wide, because the name centred below may stick out beyond its bar.
    if (left <= -kColumn || left >= kWidth) continue;
    // January is darker and has the year in place of its name.
    graphicsForeColorSetter(g, 0, month % 12 ? 0x3584E4 : 0x1B6ACB);
    RuntimeGraphicsFillRect(g, left, kFloor - height, kBar, height);
    graphicsForeColorSetter(g, 0, 0x2E3436);
    const Text name(month % 12 ? kMonths[month % 12] : std::to_string(kFirstYear + month / 12));
    RuntimeGraphicsDrawString(g, name, left + (kBar - RuntimeGraphicsStringWidth(g, name)) / 2, kFloor + 16, 0);
  }
}

RuntimeClass* ChartClass() {
  RuntimeClass* made = Subclass("Chart", "Canvas", 0);
  On(made, "Paint", PaintChart);
  On(made, "GotFocus", [](RuntimeObject*) { Print("Chart: got focus"); });
  On(made, "KeyDown", [](RuntimeObject*, stringStorage* key) -> uint8_t {
    constexpr char kLeft = 28, kRight = 29;
    const char pressed = *CString(key);
    // Other keys return 0 and scroll nothing.
    if (pressed != kLeft && pressed != kRight) return 0;
    ScrollTo(scrolled + (pressed == kLeft ? -kColumn : kColumn));
    return 1;
  });
  On(made, "MouseWheel", [](RuntimeObject*, int32_t, int32_t, int32_t dx, int32_t dy) -> uint8_t {
    // Both directions of the wheel are added, so an ordinary vertical wheel scrolls the chart
    // sideways too, a column per step.
    ScrollTo(scrolled + (dx + dy) * kColumn);
    return 1;
  });
  On(made, "MouseDown", [](RuntimeObject* self, int32_t x, int32_t) -> uint8_t {
    // x counts from the canvas's edge, so the scrolled part is added: x = 100 with 72 scrolled
    // gives 172 / 36 = 4, May 2024. At the far end 397 + 898 still gives 35, the last month.
    const int month = (x + scrolled) / kColumn;
    const std::string text = NameOf(month) + ": " + std::to_string(FigureOf(month));
    Set(told, "Text", text);
    Print(text);
    RuntimeSetFocus(self);
    return 1;
  });
  return made;
}

// ---- The window ----

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) {
    const std::string caption = Take(pushButtonTitleGetter(self, 0));
    // The captions choose the move. Earlier and Later go twelve columns, a year or 432 pixels, and
    // ScrollTo stops them at the ends.
    ScrollTo(caption == "First"  ? 0
             : caption == "Last" ? kEnd
                                 : scrolled + (caption == "Earlier" ? -12 : 12) * kColumn);
  });
  return made;
}

void CreateControls(RuntimeObject* window) {
  Add(window, "StaticText", "Title", {20, 14, 200, 24}, {{"Text", "Three years"}, {"TextSize", 17}, {"Bold", true}});
  Add(window, "Oval", "Dot", {300, 21, 11, 11}, {{"FillColor", 0x3584E4}});
  Add(window, "StaticText", "Unit", {317, 16, 143, 20}, {{"Text", "thousands a month"}});
  Add(window, "Line", "Rule", {},
      {{"X1", 20}, {"X2", 459}, {"Y1", 44}, {"Y2", 44}, {"BorderWidth", 1}, {"LineColor", 0xC6C1BC}});

  // Centres each label on its line in the chart, which starts at y = 60: for 0 the label goes from
  // 175 to 193, and the line is at 60 + 124 = 184.
  for (int figure : {0, 50, 100})
    Add(window, "StaticText", "Figure" + std::to_string(figure), {20, 60 + kFloor - figure - 9, 32, 18},
        {{"Text", std::to_string(figure)}, {"TextAlign", 2}, {"TextSize", 10}});
  // One pixel larger than the chart on every side, so that its border stays visible around it.
  Add(window, "Rectangle", "Frame", {59, 59, kWidth + 2, kHeight + 2},
      {{"BorderWidth", 1}, {"TopLeftColor", 0xC6C1BC}, {"BottomRightColor", 0xC6C1BC}, {"FillColor", 0xFFFFFF}});
  chart =
      Add(window, ChartClass(), "Chart", {60, 60, kWidth, kHeight}, {{"AcceptFocus", true}, {"UseFocusRing", true}});
  told = Add(window, "StaticText", "Told", {60, 218, kWidth, 20}, {{"Text", "Click a month"}, {"TextAlign", 1}});

  Add(window, "GroupBox", "Box", {20, 246, 440, 60}, {{"Caption", "Sho&w"}});
  RuntimeClass* buttons = ButtonClass();
  int32_t left = 36;
  for (const char* caption : {"First", "Earlier", "Later", "Last"}) {
    Add(window, buttons, caption, {left, 272, 92, 22}, {{"Caption", caption}});
    left += 105;
  }
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("ChartWindow", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    OpenWindow(windowClass, "Orders", {100, 100, 480, 324});
  });
}
