// A window of settings: dragging a scroll bar fills a progress bar, radio buttons turn each other off, a check box
// enables a slider through a binder, without a handler, and a choice from a pop-up menu renames a button.
#include <string>

#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/controls/binders.h"
#include "windows.h"

namespace {
// CreateControls builds the window's controls from subclasses that carry one handler each, and
// SetupBindings then ties two of them together. The handlers are lambdas without captures, so they
// reach other controls through these globals: the scroll bar sets progress, the menu renames test.
// CreateControls must have filled sound and volume before SetupBindings reads them.
RuntimeObject *progress, *test, *sound, *volume;
// Sliders and scroll bars are both read through scrollerPropGetter, which takes this to tell which
// property is meant.
constexpr intptr_t kValue = 1;  // of scroll bars and sliders

void PrintState(const std::string& caption, bool isOn) { Print(caption + (isOn ? ": on" : ": off")); }

// ---- The controls' classes, with their events ----

RuntimeClass* SizeClass() {
  // Made once for three buttons; the handler tells them apart by the title of self.
  RuntimeClass* made = Subclass("Size", "RadioButton", 0);
  On(made, "Action",
     [](RuntimeObject* self) { PrintState(Take(radioTitleGetter(self, 0)), radioValueGetter(self, 0)); });
  return made;
}
RuntimeClass* SoundClass() {
  RuntimeClass* made = Subclass("Sound", "CheckBox", 0);
  // Only prints. The slider is switched by the binder, so nothing here needs to know of it.
  On(made, "Action",
     [](RuntimeObject* self) { PrintState(Take(checkBoxTitleGetter(self, 0)), checkBoxValueGetter(self, 0)); });
  return made;
}
RuntimeClass* VolumeClass() {
  RuntimeClass* made = Subclass("Volume", "Slider", 0);
  On(made, "ValueChanged",
     [](RuntimeObject* self) { Print("Volume: " + std::to_string(scrollerPropGetter(self, kValue))); });
  return made;
}
RuntimeClass* PlaceClass() {
  RuntimeClass* made = Subclass("Place", "ScrollBar", 0);
  On(made, "ValueChanged", [](RuntimeObject* self) {
    const int32_t value = scrollerPropGetter(self, kValue);
    // The value goes over unscaled because both controls have a Maximum of 100; whoever changes
    // one must change the other.
    Set(progress, "Value", value);
    Print("Progress: " + std::to_string(value));
  });
  return made;
}
RuntimeClass* OutputClass() {
  RuntimeClass* made = Subclass("Output", "PopupMenu", 0);
  On(made, "Change", [](RuntimeObject* self) {
    // Take releases the string that the getter returns. Choosing Radio makes the caption "Test
    // Radio".
    const std::string caption = "Test " + Take(RuntimeComboBoxTextGetter(self, 0));
    Set(test, "Caption", caption);
    Print("Button: " + caption);
  });
  return made;
}

// ---- The window ----

void CreateControls(RuntimeObject* window) {
  RuntimeClass* sizes = SizeClass();
  int32_t top = 20;
  // The caption serves as the control's name too. The buttons stand at 20, 46 and 72.
  for (const char* caption : {"&Small", "&Medium", "&Large"}) {
    Add(window, sizes, caption, {20, top, 140, 20}, {{"Caption", caption}});
    top += 26;
  }
  sound = Add(window, SoundClass(), "Sound", {180, 20, 120, 20}, {{"Caption", "S&ound"}});
  // Line breaks separate the entries of the menu.
  Add(window, OutputClass(), "Output", {180, 50, 110, 22}, {{"InitialValue", "Speakers\nRadio\nPhone"}});
  // Starts with the menu's first entry in its caption, since the handler rewrites it only on a
  // Change.
  test = Add(window, "PushButton", "Test", {180, 82, 110, 22}, {{"Caption", "Test Speakers"}});
  // Taller than wide, which makes the slider an upright one.
  volume = Add(window, VolumeClass(), "Volume", {310, 20, 20, 100},
               {{"Maximum", 100}, {"LineStep", 5}, {"PageStep", 20}, {"Value", 30}, {"LiveScroll", true}});
  // Added before Place, whose handler writes to progress.
  progress = Add(window, "ProgressBar", "Progress", {20, 164, 310, 12}, {{"Maximum", 100}});
  // LiveScroll lets ValueChanged come during the drag and not just at its end, so the progress bar
  // follows the mouse.
  Add(window, PlaceClass(), "Place", {20, 138, 310, 15},
      {{"Maximum", 100}, {"LineStep", 5}, {"PageStep", 20}, {"LiveScroll", true}});
}

void SetupBindings(RuntimeObject*) {  // Sound enables Volume
  RuntimeObject* binder = New("enablingBinder");
  enablingBinderBind(binder, sound, volume);
  RuntimeUnlockObject(binder);  // the check box holds it
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    // Both events are attached before OpenWindow, because the window raises them while it is being
    // opened.
    RuntimeClass* windowClass = Subclass("Settings", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    On(windowClass, "SetupBindings", SetupBindings);
    OpenWindow(windowClass, "Settings", {100, 100, 350, 196});
  });
}
