// A window with a chart that the application paints itself, wider than the canvas that shows it: buttons, arrow keys
// and the wheel scroll it, and a click on a month tells its figure in a label.
//
//   chart             for the user to try
//   chart seen.png    does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/GroupBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/controls/shapes.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
// ---- The figures ----

constexpr const char* kMonths[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
constexpr int kFirstYear = 2024, kCount = 36;
int FigureOf(int month) { return 25 + (month * 37 + month * month * 11) % 60 + month / 3; }
std::string NameOf(int month) { return kMonths[month % 12] + (" " + std::to_string(kFirstYear + month / 12)); }

// ---- The window's controls ----

RuntimeObject *window, *chart, *told;

void SetProperty(RuntimeObject* object, const char* name, int32_t value) {
  for (int32_t i = 0; i < object->runtimeClass->propertyCount; ++i) {
    const RuntimePropertyEntry& each = object->runtimeClass->properties[i];
    if (!std::string(CString(each.key)).starts_with(name + std::string("%"))) continue;
    if (std::string(CString(each.key)).ends_with("%b"))
      reinterpret_cast<void (*)(RuntimeObject*, intptr_t, uint8_t)>(each.setter)(object, each.parameter, value != 0);
    else
      reinterpret_cast<void (*)(RuntimeObject*, intptr_t, int32_t)>(each.setter)(object, each.parameter, value);
  }
}

struct Place {
  int32_t left, top, width, height;
};
RuntimeObject* Add(RuntimeClass* itsClass, const char* name, const Place& place,
                   const std::vector<std::pair<const char*, int32_t>>& properties = {}) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(object, place.left, place.top, place.width, place.height);
  for (const char* flag : {"Visible", "Enabled", "AutoDeactivate"}) SetProperty(object, flag, 1);
  for (auto [property, value] : properties) SetProperty(object, property, value);
  stringStorage* text = Literal(name);
  WindowAddControl(window, text, object);
  RuntimeUnlockString(text);
  RuntimeUnlockObject(object);  // the window has it
  return object;
}

RuntimeObject* AddLabel(const char* text, const Place& place,
                        const std::vector<std::pair<const char*, int32_t>>& properties = {}) {
  static RuntimeClass* const labels = Subclass("Label", "StaticText", 0);
  RuntimeObject* label = Add(labels, text, place, properties);
  stringStorage* caption = Literal(text);
  staticCaptionSetter(label, 0, caption);
  RuntimeUnlockString(caption);
  return label;
}

// ---- The chart ----

constexpr int kColumn = 36, kBar = 24, kWidth = 398, kHeight = 150, kFloor = 124;
constexpr int kEnd = kCount * kColumn - kWidth;  // how far it scrolls
int scrolled;

void ScrollTo(int place) {
  place = std::max(0, std::min(place, kEnd));
  const int by = scrolled - place;
  scrolled = place;
  canvasScroll(chart, by, 0, 0, 0, -10000, -10000, 1);  // Paint draws what this uncovers
  script::Print("From " + NameOf(scrolled / kColumn));
}

void PaintChart(RuntimeObject*, RuntimeObject* g) {
  graphicsForeColorSetter(g, 0, 0xFFFFFF);
  RuntimeGraphicsFillRect(g, 0, 0, kWidth, kHeight);
  graphicsForeColorSetter(g, 0, 0xE6E3E0);
  for (int y = kFloor; y > 0; y -= 25) RuntimeGraphicsDrawLine(g, 0, y, kWidth, y);
  graphicsTextSizeSetter(g, 0, 10);
  for (int month = 0; month < kCount; ++month) {
    const int left = month * kColumn - scrolled + (kColumn - kBar) / 2, height = FigureOf(month);
    if (left <= -kColumn || left >= kWidth) continue;
    graphicsForeColorSetter(g, 0, month % 12 ? 0x3584E4 : 0x1B6ACB);
    RuntimeGraphicsFillRect(g, left, kFloor - height, kBar, height);
    graphicsForeColorSetter(g, 0, 0x2E3436);
    stringStorage* name = Literal(month % 12 ? kMonths[month % 12] : std::to_string(kFirstYear + month / 12).c_str());
    RuntimeGraphicsDrawString(g, name, left + (kBar - RuntimeGraphicsStringWidth(g, name)) / 2, kFloor + 16, 0);
    RuntimeUnlockString(name);
  }
}

RuntimeClass* ChartClass() {
  RuntimeClass* made = Subclass("Chart", "Canvas", 0);
  On(made, "Paint", PaintChart);
  On(made, "GotFocus", [](RuntimeObject*) { script::Print("Chart: got focus"); });
  On(made, "KeyDown", [](RuntimeObject*, stringStorage* key) -> uint8_t {
    constexpr char kLeft = 28, kRight = 29;
    const char pressed = *CString(key);
    if (pressed != kLeft && pressed != kRight) return 0;
    ScrollTo(scrolled + (pressed == kLeft ? -kColumn : kColumn));
    return 1;
  });
  On(made, "MouseWheel", [](RuntimeObject*, int32_t, int32_t, int32_t dx, int32_t dy) -> uint8_t {
    ScrollTo(scrolled + (dx + dy) * kColumn);
    return 1;
  });
  On(made, "MouseDown", [](RuntimeObject* self, int32_t x, int32_t) -> uint8_t {
    const int month = (x + scrolled) / kColumn;
    const std::string text = NameOf(month) + ": " + std::to_string(FigureOf(month));
    stringStorage* caption = Literal(text.c_str());
    staticCaptionSetter(told, 0, caption);
    RuntimeUnlockString(caption);
    script::Print(text);
    RuntimeSetFocus(self);
    return 1;
  });
  return made;
}

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) {
    stringStorage* caption = pushButtonTitleGetter(self, 0);
    const std::string name = CString(caption);
    RuntimeUnlockString(caption);
    ScrollTo(name == "First" ? 0 : name == "Last" ? kEnd : scrolled + (name == "Earlier" ? -12 : 12) * kColumn);
  });
  return made;
}

void AddControls() {
  AddLabel("Three years", {20, 14, 200, 24}, {{"TextSize", 17}, {"Bold", 1}});
  RuntimeClass* const ovals = Subclass("Dot", "Oval", 0);
  Add(ovals, "Dot", {300, 21, 11, 11}, {{"FillColor", 0x3584E4}});
  AddLabel("thousands a month", {317, 16, 143, 20});
  Add(Subclass("Rule", "Line", 0), "Rule", {},
      {{"X1", 20}, {"X2", 459}, {"Y1", 44}, {"Y2", 44}, {"BorderWidth", 1}, {"LineColor", 0xC6C1BC}});

  for (int figure : {0, 50, 100})
    AddLabel(std::to_string(figure).c_str(), {20, 60 + kFloor - figure - 9, 32, 18},
             {{"TextAlign", 2}, {"TextSize", 10}});
  Add(Subclass("Frame", "Rectangle", 0), "Frame", {59, 59, kWidth + 2, kHeight + 2},
      {{"BorderWidth", 1}, {"TopLeftColor", 0xC6C1BC}, {"BottomRightColor", 0xC6C1BC}, {"FillColor", 0xFFFFFF}});
  chart = Add(ChartClass(), "Chart", {60, 60, kWidth, kHeight}, {{"AcceptFocus", 1}, {"UseFocusRing", 1}});
  told = AddLabel("Click a month", {60, 218, kWidth, 20}, {{"TextAlign", 1}});

  RuntimeObject* box = Add(Subclass("Box", "GroupBox", 0), "Box", {20, 246, 440, 60});
  stringStorage* caption = Literal("Sho&w");
  groupCaptionSetter(box, 0, caption);
  RuntimeUnlockString(caption);
  RuntimeClass* buttons = ButtonClass();
  int32_t left = 36;
  for (const char* name : {"First", "Earlier", "Later", "Last"}) {
    stringStorage* title = Literal(name);
    pushButtonTitleSetter(Add(buttons, name, {left, 272, 92, 22}), 0, title);
    RuntimeUnlockString(title);
    left += 105;
  }
}

const char* picture;

void LeavePicture() { MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 100, 480, 324}, picture) ? 0 : 1); }

const std::vector<script::Step> kScript = {
    {"mousemove 390 383 click 1", "Window: activate"},  // Later
    {"mousemove 250 260 click 1", "From Jan 2025"},    {"key Right", "Mar 2025: 63"},      {"click 5", "From Feb 2025"},
    {"mousemove 500 383 click 1", "From Mar 2025"},  // Last
    {"mousemove 180 383 click 1", "From Jan 2026"},  // First
    {"mousemove 390 383 click 1", "From Jan 2024"},    {"", "From Jan 2025", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("ChartWindow", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  On(windowClass, "Activate", [](RuntimeObject*) { script::Print("Window: activate"); });
  window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  stringStorage* title = Literal("Orders");
  windowTitleSetter(window, 0, title);
  RuntimeUnlockString(title);
  WindowMove(window, 100, 100, 480, 324);
  AddControls();
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  RuntimeUnlockObject(window);
  return RuntimeExit();
}
