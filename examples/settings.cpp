// A window of settings: dragging a scroll bar fills a progress bar, radio buttons turn each other off, a check box
// enables a slider through a binder, without a handler, and a choice from a pop-up menu renames a button.
//
//   settings             for the user to try
//   settings seen.png    does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeCheckBox.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePopupMenu.h"
#include "qzruntime/controls/RuntimeProgressBar.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeRadioButton.h"
#include "qzruntime/controls/RuntimeScrollBar.h"
#include "qzruntime/controls/binders.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using script::Print;
using script::Take;

RuntimeObject *progress, *test;
enum : intptr_t { kValue = 1, kMaximum, kLineStep, kPageStep };  // of scroll bars and sliders

template <class Caption, class Value>
void PrintState(RuntimeObject* self, Caption captionOf, Value valueOf) {
  Print(Take(captionOf(self, 0)) + (valueOf(self, 0) ? ": on" : ": off"));
}

// ---- The controls' classes, with their events ----

RuntimeClass* SizeClass() {
  RuntimeClass* made = Subclass("Size", "RadioButton", 0);
  On(made, "Action", [](RuntimeObject* self) { PrintState(self, radioTitleGetter, radioValueGetter); });
  return made;
}
RuntimeClass* SoundClass() {
  RuntimeClass* made = Subclass("Sound", "CheckBox", 0);
  On(made, "Action", [](RuntimeObject* self) { PrintState(self, checkBoxTitleGetter, checkBoxValueGetter); });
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
    progressValueSetter(progress, 0, scrollerPropGetter(self, kValue));
    Print("Progress: " + std::to_string(progressValueGetter(progress, 0)));
  });
  return made;
}
RuntimeClass* OutputClass() {
  RuntimeClass* made = Subclass("Output", "PopupMenu", 0);
  On(made, "Change", [](RuntimeObject* self) {
    stringStorage* caption = Literal(("Test " + Take(RuntimeComboBoxTextGetter(self, 0))).c_str());
    pushButtonTitleSetter(test, 0, caption);
    RuntimeUnlockString(caption);
    Print("Button: " + Take(pushButtonTitleGetter(test, 0)));
  });
  return made;
}

// ---- The window ----

using SetCaption = void(RuntimeObject* control, intptr_t, stringStorage* caption);

RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, const char* name, int32_t left, int32_t top,
                   int32_t width, int32_t height, SetCaption* setCaption = nullptr) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  stringStorage* text = Literal(name);
  RuntimeControlMove(object, left, top, width, height);
  ControlVisibleSetter(object, 0, 1);
  controlEnabledSetter(object, 0, 1);
  if (setCaption) setCaption(object, 0, text);
  WindowAddControl(window, text, object);
  RuntimeUnlockString(text);
  RuntimeUnlockObject(object);  // the window has it
  return object;
}

void SetRange(RuntimeObject* scroller, int32_t value) {
  scrollerPropSetter(scroller, kMaximum, 100);
  scrollerPropSetter(scroller, kLineStep, 5);
  scrollerPropSetter(scroller, kPageStep, 20);
  scrollerPropSetter(scroller, kValue, value);
}

RuntimeObject *sound, *volume;

void CreateControls(RuntimeObject* window) {
  RuntimeClass* sizes = SizeClass();
  int32_t top = 20;
  for (const char* caption : {"&Small", "&Medium", "&Large"}) {
    Add(window, sizes, caption, 20, top, 140, 20, radioTitleSetter);
    top += 26;
  }
  sound = Add(window, SoundClass(), "S&ound", 180, 20, 120, 20, checkBoxTitleSetter);
  Add(window, OutputClass(), "Speakers\nRadio\nPhone", 180, 50, 110, 22,
      [](RuntimeObject* menu, intptr_t, stringStorage* rows) { RuntimeComboBoxAddRow(menu, rows); });
  test = Add(window, Subclass("Test", "PushButton", 0), "Test Speakers", 180, 82, 110, 22, pushButtonTitleSetter);
  volume = Add(window, VolumeClass(), "Volume", 310, 20, 20, 100);
  SetRange(volume, 30);
  SliderLiveScrollSetter(volume, 0, 1);

  progress = Add(window, Subclass("Progress", "ProgressBar", 0), "Progress", 20, 164, 310, 12);
  progressMaximumSetter(progress, 0, 100);
  RuntimeObject* place = Add(window, PlaceClass(), "Place", 20, 138, 310, 15);
  SetRange(place, 0);
  ScrollerLiveScrollSetter(place, 0, 1);
}

void SetupBindings(RuntimeObject*) {  // Sound enables Volume
  stringStorage* name = Literal("enablingBinder");
  RuntimeObject* binder = RuntimeNewObject(RuntimeLookupClass(name));
  RuntimeUnlockString(name);
  enablingBinderBind(binder, sound, volume);
  RuntimeUnlockObject(binder);  // the check box holds it
}

const char* picture;
void LeavePicture() { MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 100, 350, 196}, picture) ? 0 : 1); }

const std::vector<script::Step> kScript = {
    {"mousemove 140 156 click 1", "Window: activate"},
    {"mousemove 140 182 click 1", "&Medium: on"},
    {"mousemove 420 145 click 1 mousemove 300 130 click 1", "&Large: on"},  // the slider is still disabled
    {"mousemove 420 188 mousedown 1 mousemove 420 145 mouseup 1", "S&ound: on"},
    {"click 4", "Volume"},
    {"mousemove 330 161 mousedown 1 mousemove 335 205 mouseup 1", "Volume"},
    {"mousemove 170 245 mousedown 1 mousemove 260 250 mouseup 1", "Button"},
    {"mousemove 320 245 click 1", "Progress"},  // behind the thumb
    {"", "Progress", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("Settings", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  On(windowClass, "CreateControls", CreateControls);
  On(windowClass, "SetupBindings", SetupBindings);
  On(windowClass, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  RuntimeObject* window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 350, 196);
  RuntimeUnlockObject(window);  // it holds itself while it is open
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
