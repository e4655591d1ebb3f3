// A window of push buttons. Each prints its Action; one also counts through a binder, without a handler.
#include <string>

#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/binders.h"
#include "windows.h"

namespace {
// Opens a window whose buttons share one class, so a single Action handler prints the caption of
// whichever was pressed. Count ties a Counter object to one button through a binder, and its
// method then prints a running number. CreateControls stores the group box in box, which starts
// disabled until the handler enables it.
RuntimeObject* box;

RuntimeClass* CounterClass() {
  return Implementing("Counter", "actionNotificationReceiver",
                      {{"Counter.PerformAction%%o<Counter>", Code([](RuntimeObject*) {
                          // Static, so the number belongs to the program, not to one Counter: a
                          // second object would go on counting from the first.
                          static int count;
                          Print("Counter: " + std::to_string(++count));
                        })}});
}

void Count(RuntimeObject* button) {
  RuntimeObject *counter = RuntimeNewObject(CounterClass()), *binder = New("actionBinder");
  actionBinderBind(binder, button, counter);
  RuntimeUnlockObject(binder);
  RuntimeUnlockObject(counter);  // the button holds it
}

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) {
    const std::string caption = Take(pushButtonTitleGetter(self, 0));
    // The button is recognised by its caption, ampersand included, so this text must change
    // together with the one in CreateControls.
    if (caption == "&Open box") Set(box, "Enabled", true);
    Print(caption + ": action");
  });
  return made;
}

void CreateControls(RuntimeObject* window) {
  RuntimeClass* buttons = ButtonClass();
  Add(window, buttons, "Plain", {20, 20, 100, 22}, {{"Caption", "Plain"}});
  Count(Add(window, buttons, "Count", {140, 20, 100, 22}, {{"Caption", "Count"}}));
  Add(window, buttons, "Opener", {260, 20, 100, 22}, {{"Caption", "&Open box"}});
  box = Add(window, "GroupBox", "Box", {20, 56, 220, 74}, {{"Caption", "Box"}, {"Enabled", false}});
  RuntimeObject* inside = Add(window, buttons, "Inside", {40, 88, 100, 22}, {{"Caption", "Inside"}});
  // The button's place is given in the window's coordinates and already lies within the box; the
  // parent is set separately, once both exist.
  ControlParentSetter(inside, 0, box);
  Add(window, buttons, "Disabled", {260, 88, 100, 22}, {{"Caption", "Disabled"}, {"Enabled", false}});
  Add(window, buttons, "Cancel", {140, 150, 100, 22}, {{"Caption", "Cancel"}, {"Cancel", true}});
  Add(window, buttons, "OK", {260, 150, 100, 22}, {{"Caption", "OK"}, {"Default", true}});
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("ButtonWindow", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    OpenWindow(windowClass, "Buttons", {100, 100, 380, 190});
  });
}
