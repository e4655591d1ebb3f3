// A window with three tabs and a toolbar. Its pages have labels and shapes, a canvas that the wheel scrolls, and a box
// of buttons. One button of the toolbar turns the pages, another one stays down until it is clicked again.
#include <algorithm>
#include <initializer_list>
#include <string>
#include <utility>

#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/RuntimePagePanel.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/RuntimeToolbar.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "windows.h"

namespace {
// Builds a window whose tab panel and toolbar work on each other through this one pointer.
// AddPages creates the panel and the controls of its three pages, and AddToolbar adds the buttons
// whose handler turns those pages. Each kind of control that reacts gets a subclass with its
// handlers attached, and these print what was done. The sales chart keeps its scroll position
// outside the control, so that painting and scrolling agree on it.
RuntimeObject* tabs;

// ---- The pages ----

// What was sold each week: wider than the canvas that shows it.
constexpr int32_t kHeight = 130, kWeek = 20;
// The week at the canvas's left edge, counted from 0. MouseWheel changes it and Paint starts from
// it.
int32_t firstWeek;

RuntimeClass* SalesClass() {
  RuntimeClass* made = Subclass("Sales", "Canvas", 0);
  On(made, "Paint", [](RuntimeObject*, RuntimeObject* graphics) {
    for (int32_t week = firstWeek; week < 52; ++week) {
      // The product is taken modulo 80 before 30 is added, so bars are 30 to 109 high and fit in
      // 130. Week 2 gives 30 + 74 = 104.
      const int32_t sold = 30 + week * 37 % 80;
      graphicsForeColorSetter(graphics, 0, week % 4 ? 0x3584E4 : 0x1B6ACB);
      // The bar stands on the bottom edge, and 4 of its 20 units stay free as a gap.
      RuntimeGraphicsFillRect(graphics, (week - firstWeek) * kWeek, kHeight - sold, kWeek - 4, sold);
    }
  });
  On(made, "MouseWheel", [](RuntimeObject* self, int32_t, int32_t, int32_t, int32_t dy) -> uint8_t {
    // A canvas 340 wide shows 17 weeks, so 35 is the last start that fills it: 35 + 17 = 52. The
    // exchange stores the new start before the scroll, because Paint needs it, and hands back the
    // old one.
    const int32_t before = std::exchange(firstWeek, std::clamp(firstWeek + 4 * dy, 0, 35));
    // One step from week 0 leads to week 4 and moves the picture by -80, to the left. At the ends
    // the move shrinks to what the clamp allows, down to 0.
    canvasScroll(self, (before - firstWeek) * kWeek, 0, 0, 0, -10000, -10000, 1);  // Paint draws what this uncovers
    Print("From week " + std::to_string(firstWeek + 1));
    return 1;
  });
  return made;
}

void AddPages(RuntimeObject* window) {
  RuntimeClass* tabsClass = Subclass("Pages", "TabPanel", 0);
  On(tabsClass, "Change",
     [](RuntimeObject* self) { Print("Page: " + Take(tabPanelCaptionGetter(self, tabPanelValueGetter(self, 0)))); });
  tabs = Add(window, tabsClass, "Tabs", {20, 20, 380, 190},
             {{"TabDefinition", "Drinks\nFruit\nBread"},
              {"LockLeft", true},
              {"LockTop", true},
              {"LockRight", true},
              {"LockBottom", true}});

  RuntimeClass* buttons = Subclass("Order", "PushButton", 0);
  On(buttons, "Action", [](RuntimeObject* self) { Print("Ordered: " + Take(pushButtonTitleGetter(self, 0))); });
  // Pages are counted from 1 for TabPanelIndex, while the panel's own value starts at 0.
  auto addButtons = [&](int32_t page, std::initializer_list<const char*> offers) {
    int32_t i = 0;
    for (const char* offer : offers) {
      // Two columns, filled row by row: the fourth offer has i = 3 and lies at 60 + 155 = 215 and
      // 86 + 40 = 126.
      Add(window, buttons, offer, {60 + i % 2 * 155, 86 + i / 2 * 40, 145, 24},
          {{"Caption", offer}, {"TabPanelIndex", page}});
      ++i;
    }
  };
  Add(window, "StaticText", "Today", {78, 56, 280, 20}, {{"Text", "Hot and cold, all day"}, {"TabPanelIndex", 1}});
  Add(window, "Oval", "Dot", {60, 60, 12, 12}, {{"FillColor", 0xE5A50A}, {"TabPanelIndex", 1}});
  addButtons(1, {"Coffee", "Tea", "Milk", "Water"});
  Add(window, SalesClass(), "Sales", {40, 60, 340, kHeight}, {{"TabPanelIndex", 2}});
  Add(window, "GroupBox", "Box", {40, 58, 340, 106}, {{"Caption", "Fresh from the oven"}, {"TabPanelIndex", 3}});
  addButtons(3, {"Rye", "Wheat", "Spelt", "Oats"});
}

// ---- The toolbar ----

RuntimeObject* NewIcon(bool isArrow) {
  // The caller owns the picture that is returned; AddTool releases it.
  RuntimeObject* icon = newPicture(24, 24, 32);
  pictureTransparentSetter(icon, 0, 1);
  RuntimeObject* graphics = pictureGraphicsGetter(icon, 0);
  graphicsForeColorSetter(graphics, 0, isArrow ? 0x3584E4 : 0xE5A50A);
  if (isArrow) {
    RuntimeGraphicsFillRect(graphics, 3, 10, 10, 5);
    // The arrow's head: nine columns, each 2 shorter than the one before and starting 1 lower,
    // from 17 down to 1. That keeps them centred on the shaft.
    for (int32_t x = 0; x < 9; ++x) RuntimeGraphicsFillRect(graphics, 13 + x, 4 + x, 1, 17 - 2 * x);
  } else {
    RuntimeGraphicsFillOval(graphics, 3, 3, 18, 18);
    graphicsForeColorSetter(graphics, 0, 0xFFFFFF);
    // Both discs are centred on 12, so a ring 5 wide is left.
    RuntimeGraphicsFillOval(graphics, 8, 8, 8, 8);
  }
  RuntimeUnlockObject(graphics);
  return icon;
}

// Takes over the caller's reference to the icon, so the caller mustn't use it afterwards. The
// separator passes null for it.
void AddTool(RuntimeObject* toolbar, const char* caption, int32_t style, RuntimeObject* icon, const char* help) {
  RuntimeObject* button = New("ToolButton");
  Set(button, "Caption", caption);
  Set(button, "HelpTag", help);
  Set(button, "Style", style);
  Set(button, "Icon", icon);
  ToolbarAppendItem(toolbar, button);
  RuntimeUnlockObject(button);
  RuntimeUnlockObject(icon);
}

void AddToolbar(RuntimeObject* window) {
  RuntimeClass* toolbars = Subclass("Tools", "Toolbar", 0);
  On(toolbars, "Action", [](RuntimeObject* self, RuntimeObject* item) {
    // Items are told apart by their place, so the button that turns pages has to be appended
    // first. It steps through 0, 1, 2 and back to 0; any other item is treated as the toggle.
    RuntimeObject* first = ToolbarGetItem(self, 0);
    if (item == first)
      tabPanelValueSetter(tabs, 0, (tabPanelValueGetter(tabs, 0) + 1) % PagePanelCountGetter(tabs, 0));
    else
      Print(ToolButtonPushedGetter(item, 0) ? "Gift: wrapped" : "Gift: as it is");
    RuntimeUnlockObject(first);
  });
  RuntimeObject* toolbar = Add(window, toolbars, "Tools", {0, 0, 100, 20});
  AddTool(toolbar, "Next page", kToolStylePushButton, NewIcon(true), "Turns to the next page");
  AddTool(toolbar, "", kToolStyleSeparator, nullptr, "");
  AddTool(toolbar, "Gift", kToolStyleToggleButton, NewIcon(false), "Wraps what is ordered from now on");
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("Shop", "Window", 0);
    On(windowClass, "CreateControls", [](RuntimeObject* self) {
      // The pages come first because they set tabs, which the toolbar's handler uses.
      AddPages(self);
      AddToolbar(self);
    });
    OpenWindow(windowClass, "Corner shop", {100, 200, 420, 230}, {{"GrowIcon", true}});
  });
}
