// A window in which people choose: a pop-up menu names the button that orders the drink, a check box makes it bold, and
// another one shows and hides the extras.
#include <string>

#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "windows.h"

namespace {
// Opens a window whose controls act on one another. CreateControls stores three of them in these
// pointers, and the handlers reach them there: a drink chosen in the menu renames the order
// button, one check box makes its caption bold, and the other shows or hides the extras. The order
// button prints its current caption, so what it reports follows the menu.
RuntimeObject *drinks, *order, *extras;

void NameButton() { Set(order, "Caption", "Order " + Take(RuntimeComboBoxTextGetter(drinks, 0))); }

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
RuntimeClass* BoldClass() {
  RuntimeClass* made = Subclass("Bold", "CheckBox", 0);
  On(made, "Action", [](RuntimeObject* self) {
    // The handler runs after the box has changed, so this is the new state, not the one before the
    // click.
    const bool isBold = checkBoxValueGetter(self, 0);
    Set(order, "Bold", isBold);
    Print(isBold ? "Bold" : "Plain");
  });
  return made;
}
RuntimeClass* DetailsClass() {
  RuntimeClass* made = Subclass("Details", "CheckBox", 0);
  On(made, "Action", [](RuntimeObject* self) {
    const bool isOpen = checkBoxValueGetter(self, 0);
    Set(extras, "Visible", isOpen);
    Print(isOpen ? "Extras" : "No extras");
  });
  return made;
}

void CreateControls(RuntimeObject* window) {
  // Has no caption yet, since that depends on the chosen drink; NameButton supplies it when the
  // window opens.
  order = Add(window, OrderClass(), "Order", {180, 20, 140, 22});
  drinks = Add(window, DrinksClass(), "Drinks", {20, 20, 140, 22}, {{"InitialValue", "Coffee\nTea\n-\nWater"}});
  Add(window, BoldClass(), "Bold", {240, 60, 80, 22}, {{"Caption", "Bold"}});
  Add(window, DetailsClass(), "Details", {20, 60, 100, 22}, {{"Caption", "Extras"}});
  // Starts hidden. The handler in DetailsClass is the only place that changes this later.
  extras = Add(window, ExtrasClass(), "Extras", {40, 90, 120, 22},
               {{"InitialValue", "Nothing\nSugar\nMilk && sugar"}, {"Visible", false}});
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("Bar", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    // Change reports later choices; this call names the button for the drink the menu starts with.
    // It needs both drinks and order, so CreateControls must have run.
    On(windowClass, "Open", [](RuntimeObject*) { NameButton(); });
    OpenWindow(windowClass, "Bar", {100, 100, 340, 140});
  });
}
