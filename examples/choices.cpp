// A window in which people choose: a pop-up menu names the button that orders the drink, a bevel button makes it bold,
// and a disclosure triangle shows and hides the extras.
//
//   choices               for the user to try
//   choices seen.png      does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "controls/BevelButton.h"
#include "controls/DisclosureTriangle.h"
#include "controls/OSControl.h"
#include "controls/RuntimeControl.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using namespace qz;
using script::Print;
using script::Take;

RuntimeObject *drinks, *order, *extras;

void NameButton() {
  stringStorage* caption = Literal(("Order " + Take(RuntimeComboBoxTextGetter(drinks, 0))).c_str());
  pushButtonTitleSetter(order, 0, caption);
  RuntimeUnlockString(caption);
}

// ---- The controls ----

RuntimeClass* DrinksClass() {
  RuntimeClass* made = Subclass("Drinks", "PopupMenu", 0);
  On(made, "Change", [](RuntimeObject* self) {
    Print("Drink: " + std::to_string(RuntimeComboBoxSelectionGetter(self, 0)) + ", " +
          Take(RuntimeComboBoxTextGetter(self, 0)));
    NameButton();
  });
  return made;
}
RuntimeClass* ExtrasClass() {
  RuntimeClass* made = Subclass("Extras", "PopupMenu", 0);
  On(made, "Change", [](RuntimeObject* self) { Print("Extra: " + Take(RuntimeComboBoxTextGetter(self, 0))); });
  return made;
}
RuntimeClass* OrderClass() {
  RuntimeClass* made = Subclass("Order", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) { Print(Take(pushButtonTitleGetter(self, 0))); });
  return made;
}

struct BoldSwitch : BevelButtonDelegate {
  void BevelButtonClicked(BevelButton* button) override {
    button->setValue(!button->getValue());
    pushButtonBoldSetter(order, 0, button->getValue() != 0);
    Print(button->getValue() ? "Bold" : "Plain");
  }
};
RuntimeClass* BoldClass() {
  RuntimeClass* made = Subclass("Bold", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    static BoldSwitch onlyOne;
    auto* control = Instance<RuntimeControl>(self);
    control->pane = new BevelButton(&onlyOne, GetDefaultControlFont(), control->parentPane, 0, control->bounds, "Bold",
                                    kBevelButtonStandard);
  });
  return made;
}

class Details : public SubPane {  // a triangle with a title
 public:
  Details(SubPane* owner, const Rect& bounds)
      : SubPane(owner, 0, bounds),
        triangle_(new DisclosureTriangle(false, this, 0, RectAt(bounds.left, bounds.top, 20, Height()))) {}
  void Redraw(Graphics& graphics) override { graphics.DrawString("Extras", Bounds().left + 22, Bounds().top + 15); }
  bool HandleClick(int x, int y, int) override {
    const Rect place = triangle_->Bounds();
    const int32_t value = triangle_->getValue();
    bool hasChanged;
    const bool isHit = triangle_->handleTriangleClick({ToCoordinate(y), ToCoordinate(x)}, place, value, hasChanged);
    if (!hasChanged) return isHit;
    triangle_->setValue(!value);
    ControlVisibleSetter(extras, 0, !value);
    triangle_->animateChange(place, !value);
    Print(value ? "No extras" : "Extras");
    return true;
  }

 private:
  DisclosureTriangle* const triangle_;
};
RuntimeClass* DetailsClass() {
  RuntimeClass* made = Subclass("Details", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    auto* control = Instance<RuntimeControl>(self);
    control->pane = new Details(control->parentPane, control->bounds);
  });
  return made;
}

// ---- The window ----

RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, int32_t left, int32_t top, int32_t width,
                   const char* rows = nullptr) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(object, left, top, width, 22);
  ControlVisibleSetter(object, 0, 1);
  controlEnabledSetter(object, 0, 1);
  if (rows) {
    stringStorage* text = Literal(rows);
    RuntimeComboBoxAddRow(object, text);
    RuntimeUnlockString(text);
  }
  WindowAddControl(window, itsClass->name, object);
  RuntimeUnlockObject(object);  // the window holds it
  return object;
}

const char* picture;

void LeavePicture() { MT_ApplicationQuit(SaveScreenshot(TheDisplay(), {100, 100, 340, 140}, picture) ? 0 : 1); }

const std::vector<script::Step> kScript = {
    {"mousemove 160 131 click 1 mousemove 165 153 click 1", "Window: activate"},
    {"mousemove 160 131 click 1 key Down key Return", "Drink: 1, Tea"},  // over the separator
    {"mousemove 390 131 click 1", "Drink: 3, Water"},
    {"mousemove 390 171 click 1", "Order Water"},
    {"mousemove 130 171 click 1", "Bold"},
    {"mousemove 160 201 mousedown 1 mousemove 165 223 mouseup 1", "Extras"},
    {"", "Extra: Sugar", LeavePicture}};

RuntimeClass* WindowClass() {
  RuntimeClass* made = Subclass("Bar", "Window", 0);
  On(made, "Layout", [](RuntimeObject* self) { WindowVisibleSetter(self, 0, 1); });
  On(made, "CreateControls", [](RuntimeObject* self) {
    order = Add(self, OrderClass(), 180, 20, 140);
    drinks = Add(self, DrinksClass(), 20, 20, 140, "Coffee\nTea\n-\nWater");
    Add(self, BoldClass(), 260, 60, 60);
    Add(self, DetailsClass(), 20, 60, 100);
    extras = Add(self, ExtrasClass(), 40, 90, 120, "Nothing\nSugar\nMilk && sugar");
    ControlVisibleSetter(extras, 0, 0);
  });
  On(made, "Open", [](RuntimeObject*) { NameButton(); });
  On(made, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  return made;
}

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeObject* window = RuntimeNewObject(WindowClass());
  WindowMove(window, 100, 100, 340, 140);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 340, 140);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
