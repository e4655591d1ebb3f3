// A window with three tabs and a toolbar. One of its buttons turns the pages, another one stays down until it is
// clicked again.
//
//   pages             for the user to try
//   pages seen.png    does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/runtime/application.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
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

void SetText(RuntimeObject* object, const std::string& property, const char* text) {
  const RuntimeClass* itsClass = object->runtimeClass;
  for (int32_t i = 0; i < itsClass->propertyCount; ++i) {
    const RuntimePropertyEntry& entry = itsClass->properties[i];
    if (!std::string(CString(entry.key)).starts_with(property + "%")) continue;
    auto set = reinterpret_cast<void (*)(RuntimeObject*, intptr_t, stringStorage*)>(entry.setter);
    WithText(text, [&](stringStorage* value) { set(object, entry.parameter, value); });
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
  if (page) WithText(name, [&](stringStorage* caption) { pushButtonTitleSetter(control, 0, caption); });
  WithText(name, [&](stringStorage* text) { WindowAddControl(window, text, control); });
  RuntimeUnlockObject(control);  // the window has it
  return control;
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
  SetText(tabs, "TabDefinition", "Drinks\nFruit\nBread");

  RuntimeClass* buttons = Subclass("Order", "PushButton", 0);
  On(buttons, "Action", [](RuntimeObject* self) {
    stringStorage* caption = pushButtonTitleGetter(self, 0);
    script::Print(std::string("Ordered: ") + CString(caption));
    RuntimeUnlockString(caption);
  });
  const char* const kOffers[][4] = {
      {"Coffee", "Tea", "Milk", "Water"}, {"Apples", "Pears", "Plums", "Cherries"}, {"Rye", "Wheat", "Spelt", "Oats"}};
  int32_t page = 0;
  for (auto& offers : kOffers) {
    ++page;
    for (int32_t i = 0; i < 4; ++i) Add(buttons, offers[i], page, 50 + i % 2 * 170, 80 + i / 2 * 50, 150, 24);
  }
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

const std::vector<script::Step> kScript = {{"mousemove 220 292 click 1", "Window: activate"},
                                           {"mousemove 215 235 click 1", "Ordered: Coffee"},
                                           {"mousemove 220 292 click 1", "Page: Fruit"},
                                           {"mousemove 140 174 click 1", "Ordered: Apples"},
                                           {"mousemove 215 174 click 1", "Page: Bread"},
                                           {"mousemove 140 174 click 1", "Gift: wrapped"},
                                           {"mousemove 215 174 click 1", "Page: Drinks"},
                                           {"mousemove 215 174 click 1", "Gift: as it is"},
                                           {"", "Gift: wrapped", LeavePicture}};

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
