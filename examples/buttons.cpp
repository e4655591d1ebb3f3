// A window of push buttons. Each prints its Action; one also counts through a binder, without a handler.
//
//   buttons             for the user to try
//   buttons seen.png    does by itself what the script below says, and leaves a picture of a button in each state
#include <string>

#include "compiled.h"
#include "controls/OSControl.h"
#include "controls/RuntimeControl.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/binders.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using namespace qz;

RuntimeClass* ClassNamed(const char* name) {
  stringStorage* text = Literal(name);
  RuntimeClass* found = RuntimeLookupClass(text);
  RuntimeUnlockString(text);
  return found;
}

RuntimeObject *window, *box, *held;

// Class Counter Implements actionNotificationReceiver
RuntimeClass* CounterClass() {
  RuntimeClass* made = RuntimeNewClass(nullptr, 0, 1, 0, 0, 0);
  made->name = Literal("Counter");
  RuntimeEntry* methods = RuntimeNewVtable(1);
  RuntimeEventHandler perform = [](RuntimeObject*) {
    static int count;
    script::Print("Counter: " + std::to_string(++count));
  };
  methods[0] = {reinterpret_cast<RuntimeFunction>(perform), Literal("Counter.PerformAction%%o<Counter>")};
  *Interfaces(made) = {ClassNamed("actionNotificationReceiver"), 1, methods};
  return made;
}

// A frame that other controls lie in.
class BoxPane : public SubPane {
 public:
  using SubPane::SubPane;
  void Redraw(Graphics& graphics) override {
    graphics.RGBForeColor(ToRGBColor(0xA0A0A0));
    graphics.FrameRect(Bounds());
  }
};
RuntimeClass* BoxClass() {
  RuntimeClass* made = Subclass("Box", "RectControl", 0);
  On(made, "CreatePane", [](RuntimeObject* self) {
    auto* control = Instance<RuntimeControl>(self);
    control->pane = new BoxPane(control->parentPane, control->tabPanelIndex, control->bounds);
  });
  return made;
}

RuntimeClass* ButtonClass() {
  RuntimeClass* made = Subclass("Button", "PushButton", 0);
  On(made, "Action", [](RuntimeObject* self) {
    stringStorage* caption = pushButtonTitleGetter(self, 0);
    const std::string name = CString(caption);
    RuntimeUnlockString(caption);
    if (name == "&Open box") controlEnabledSetter(box, 0, 1);
    script::Print(name + ": action");
  });
  return made;
}

RuntimeObject* Add(RuntimeClass* itsClass, const char* caption, int32_t left, int32_t top, int32_t width,
                   int32_t height) {
  RuntimeObject* object = WindowAllocateObject(window, itsClass);
  stringStorage* name = Literal(caption);
  RuntimeControlMove(object, left, top, width, height);
  ControlVisibleSetter(object, 0, 1);
  controlEnabledSetter(object, 0, 1);
  if (*CString(itsClass->super->name) == 'P') pushButtonTitleSetter(object, 0, name);
  WindowAddControl(window, name, object);
  RuntimeUnlockString(name);
  RuntimeUnlockObject(object);
  return object;
}

void AddButtons() {
  RuntimeClass* buttons = ButtonClass();
  held = Add(buttons, "Plain", 20, 20, 100, 22);
  RuntimeObject* counted = Add(buttons, "Count", 140, 20, 100, 22);
  Add(buttons, "&Open box", 260, 20, 100, 22);
  box = Add(BoxClass(), "Box", 20, 60, 220, 70);
  ControlParentSetter(Add(buttons, "Inside", 40, 84, 100, 22), 0, box);
  controlEnabledSetter(box, 0, 0);
  controlEnabledSetter(Add(buttons, "Disabled", 260, 84, 100, 22), 0, 0);
  pushButtonCancelSetter(Add(buttons, "Cancel", 140, 150, 100, 22), 0, 1);
  pushButtonDefaultSetter(Add(buttons, "OK", 260, 150, 100, 22), 0, 1);

  RuntimeObject* counter = RuntimeNewObject(CounterClass());
  RuntimeObject* binder = RuntimeNewObject(ClassNamed("actionBinder"));
  actionBinderBind(binder, counted, counter);
  RuntimeUnlockObject(binder);
  RuntimeUnlockObject(counter);  // the button holds it
}

const char* picture;

void LeavePicture() {
  auto* button = PaneOf<OSControl>(held);
  HiliteControl(button->getControlHandle(), kButtonPart);  // as under the mouse
  button->Refresh();
  MT_ApplicationQuit(SaveScreenshot(TheDisplay(), {100, 100, 380, 190}, picture) ? 0 : 1);
}

const std::vector<script::Step> kScript = {
    {"mousemove 170 131 click 1", "Window: activate"},
    {"mousemove 290 131 click 1", "Plain: action"},
    {"mousemove 190 195 click 1 mousemove 410 131 click 1", "Count: action"},  // the first is still quiet
    {"mousemove 190 195 click 1", "box: action"},
    {"key Return", "Inside: action"},
    {"key Escape", "OK: action"},
    {"", "Cancel: action", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("ButtonWindow", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  On(windowClass, "Activate", [](RuntimeObject*) { script::Print("Window: activate"); });
  window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 100, 380, 190);
  AddButtons();
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  RuntimeUnlockObject(window);
  return RuntimeExit();
}
