// A window with three tabs and a toolbar. Its pages have labels and shapes, a canvas that the wheel scrolls, and a box
// of buttons. One button of the toolbar turns the pages, another one stays down until it is clicked again.
//
//   pages             for the user to try
//   pages seen.png    does by itself what the script below says, and leaves a picture
#include <algorithm>
#include <initializer_list>
#include <string>
#include <utility>

#include "compiled.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/GroupBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
RuntimeObject *window, *tabs;

template <class Use>
void WithText(const char* text, Use use) {
  stringStorage* made = Literal(text);
  use(made);
  RuntimeUnlockString(made);
}

template <class Value>
void Set(RuntimeObject* object, const std::string& property, Value value) {
  const RuntimeClass* itsClass = object->runtimeClass;
  for (int32_t i = 0; i < itsClass->propertyCount; ++i) {
    const RuntimePropertyEntry& entry = itsClass->properties[i];
    if (std::string(CString(entry.key)).starts_with(property + "%"))
      reinterpret_cast<void (*)(RuntimeObject*, intptr_t, Value)>(entry.setter)(object, entry.parameter, value);
  }
}

// ---- The pages ----

RuntimeObject* Add(RuntimeClass* itsClass, const char* name, int32_t page, int32_t left, int32_t top, int32_t width,
                   int32_t height) {
  RuntimeObject* control = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(control, left, top, width, height);
  ControlVisibleSetter(control, 0, 1);
  controlEnabledSetter(control, 0, 1);
  ControlTabPanelIndexSetter(control, 0, page);
  WithText(name, [&](stringStorage* text) { WindowAddControl(window, text, control); });
  RuntimeUnlockObject(control);  // the window has it
  return control;
}

// What was sold each week: wider than the canvas that shows it.
constexpr int32_t kHeight = 130, kWeek = 20;
RuntimeObject* sales;
int32_t firstWeek;

RuntimeClass* SalesClass() {
  RuntimeClass* made = Subclass("Sales", "Canvas", 0);
  On(made, "Paint", [](RuntimeObject*, RuntimeObject* graphics) {
    for (int32_t week = firstWeek; week < 52; ++week) {
      const int32_t sold = 30 + week * 37 % 80;
      graphicsForeColorSetter(graphics, 0, week % 4 ? 0x3584E4 : 0x1B6ACB);
      RuntimeGraphicsFillRect(graphics, (week - firstWeek) * kWeek, kHeight - sold, kWeek - 4, sold);
    }
  });
  On(made, "MouseWheel", [](RuntimeObject*, int32_t, int32_t, int32_t, int32_t dy) -> uint8_t {
    const int32_t before = std::exchange(firstWeek, std::clamp(firstWeek + 4 * dy, 0, 35));
    canvasScroll(sales, (before - firstWeek) * kWeek, 0, 0, 0, -10000, -10000, 1);  // Paint draws what this uncovers
    script::Print("From week " + std::to_string(firstWeek + 1));
    return 1;
  });
  return made;
}

void AddPages() {
  RuntimeClass* tabsClass = Subclass("Pages", "TabPanel", 0);
  On(tabsClass, "Change", [](RuntimeObject* self) {
    stringStorage* caption = tabPanelCaptionGetter(self, tabPanelValueGetter(self, 0));
    script::Print(std::string("Page: ") + CString(caption));
    RuntimeUnlockString(caption);
  });
  tabs = Add(tabsClass, "Tabs", 0, 20, 20, 380, 190);
  for (auto lock : {controlLockLeftSetter, controlLockTopSetter, controlLockRightSetter, controlLockBottomSetter})
    lock(tabs, 0, 1);
  WithText("Drinks\nFruit\nBread", [](stringStorage* names) { Set(tabs, "TabDefinition", names); });

  RuntimeClass* buttons = Subclass("Order", "PushButton", 0);
  On(buttons, "Action", [](RuntimeObject* self) {
    stringStorage* caption = pushButtonTitleGetter(self, 0);
    script::Print(std::string("Ordered: ") + CString(caption));
    RuntimeUnlockString(caption);
  });
  auto addButtons = [&](int32_t page, std::initializer_list<const char*> offers) {
    int32_t i = 0;
    for (const char* offer : offers) {
      RuntimeObject* button = Add(buttons, offer, page, 60 + i % 2 * 155, 86 + i / 2 * 40, 145, 24);
      WithText(offer, [&](stringStorage* caption) { pushButtonTitleSetter(button, 0, caption); });
      ++i;
    }
  };

  RuntimeObject* label = Add(Subclass("Label", "StaticText", 0), "Today", 1, 78, 56, 280, 20);
  WithText("Hot and cold, all day", [&](stringStorage* text) { staticCaptionSetter(label, 0, text); });
  Set(Add(Subclass("Dot", "Oval", 0), "Dot", 1, 60, 60, 12, 12), "FillColor", 0xE5A50A);
  addButtons(1, {"Coffee", "Tea", "Milk", "Water"});

  sales = Add(SalesClass(), "Sales", 2, 40, 60, 340, kHeight);

  RuntimeObject* box = Add(Subclass("Box", "GroupBox", 0), "Box", 3, 40, 58, 340, 106);
  WithText("Fresh from the oven", [&](stringStorage* caption) { groupCaptionSetter(box, 0, caption); });
  addButtons(3, {"Rye", "Wheat", "Spelt", "Oats"});
}

// ---- The toolbar ----

RuntimeObject* NewIcon(bool isArrow) {
  RuntimeObject* icon = newPicture(24, 24, 32);
  pictureTransparentSetter(icon, 0, 1);
  RuntimeObject* graphics = pictureGraphicsGetter(icon, 0);
  graphicsForeColorSetter(graphics, 0, isArrow ? 0x3584E4 : 0xE5A50A);
  if (isArrow) {
    RuntimeGraphicsFillRect(graphics, 3, 10, 10, 5);
    for (int32_t x = 0; x < 9; ++x) RuntimeGraphicsFillRect(graphics, 13 + x, 4 + x, 1, 17 - 2 * x);
  } else {
    RuntimeGraphicsFillOval(graphics, 3, 3, 18, 18);
    graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
    RuntimeGraphicsFillOval(graphics, 8, 8, 8, 8);
  }
  RuntimeUnlockObject(graphics);
  return icon;
}

void AddTool(RuntimeObject* toolbar, const char* caption, int32_t style, RuntimeObject* icon, const char* help) {
  stringStorage* name = Literal("ToolButton");
  RuntimeObject* button = RuntimeNewObject(RuntimeLookupClass(name));
  RuntimeUnlockString(name);
  WithText(caption, [&](stringStorage* text) { ToolButtonCaptionSetter(button, 0, text); });
  WithText(help, [&](stringStorage* text) { ToolItemHelpTagSetter(button, 0, text); });
  ToolButtonStyleSetter(button, 0, style);
  ToolButtonIconSetter(button, 0, icon);
  ToolbarAppendItem(toolbar, button);
  RuntimeUnlockObject(button);
  RuntimeUnlockObject(icon);
}

void AddToolbar() {
  RuntimeClass* toolbars = Subclass("Tools", "Toolbar", 0);
  On(toolbars, "Action", [](RuntimeObject* self, RuntimeObject* item) {
    RuntimeObject* first = ToolbarGetItem(self, 0);
    if (item == first)
      tabPanelValueSetter(tabs, 0, (tabPanelValueGetter(tabs, 0) + 1) % PagePanelCountGetter(tabs, 0));
    else
      script::Print(ToolButtonPushedGetter(item, 0) ? "Gift: wrapped" : "Gift: as it is");
    RuntimeUnlockObject(first);
  });
  RuntimeObject* toolbar = Add(toolbars, "Tools", 0, 0, 0, 100, 20);
  AddTool(toolbar, "Next page", kToolStylePushButton, NewIcon(true), "Turns to the next page");
  AddTool(toolbar, "", kToolStyleSeparator, nullptr, "");
  AddTool(toolbar, "Gift", kToolStyleToggleButton, NewIcon(false), "Wraps what is ordered from now on");
}

const char* picture;

void LeavePicture() { MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 148, 420, 282}, picture) ? 0 : 1); }

const std::vector<script::Step> kScript = {{"mousemove 220 298 click 1", "Window: activate"},
                                           {"mousemove 215 235 click 1", "Ordered: Coffee"},
                                           {"mousemove 220 298 click 5", "Page: Fruit"},
                                           {"mousemove 140 174 click 1", "From week 5"},
                                           {"mousemove 220 298 click 1", "Page: Bread"},
                                           {"mousemove 215 174 click 1", "Ordered: Rye"},
                                           {"mousemove 140 174 click 1", "Gift: wrapped"},
                                           {"mousemove 215 174 click 1", "Page: Drinks"},
                                           {"", "Gift: as it is", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("Shop", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) {
    WindowVisibleSetter(view, 0, 1);
    windowGrowIconSetter(view, 0, 1);
    WindowMove(view, 0, 0, 420, 230);
    WithText("Corner shop", [&](stringStorage* title) { windowTitleSetter(view, 0, title); });
  });
  On(windowClass, "CreateControls", [](RuntimeObject* view) {
    window = view;
    AddPages();
    AddToolbar();
  });
  On(windowClass, "Activate", [](RuntimeObject*) { script::Print("Window: activate"); });
  window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 200, 420, 230);  // now that it has been placed by itself
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  RuntimeUnlockObject(window);
  return RuntimeExit();
}
