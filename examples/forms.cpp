// A letter's addresses. The form for one is made once, as a container, and stands there three times: for the sender,
// for the receiver, and for a copy on a page of its own. All tell what happens to them.
//
//   forms             for the user to try
//   forms seen.png    does by itself what the script below says, and leaves a picture
#include <map>
#include <string>

#include "compiled.h"
#include "qzruntime/controls/ContainerControl.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/RuntimePushButton.h"
#include "qzruntime/controls/RuntimeTabPanel.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/text/runEditControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
using script::Print;

template <auto use, class... Arguments>
void WithText(const char* text, RuntimeObject* object, Arguments... arguments) {
  stringStorage* made = Literal(text);
  use(object, arguments..., made);
  RuntimeUnlockString(made);
}

RuntimeObject* Add(RuntimeObject* view, RuntimeClass* itsClass, const char* name, int32_t left, int32_t top,
                   int32_t width, int32_t height) {
  RuntimeObject* control = WindowAllocateObject(view, itsClass);
  RuntimeControlMove(control, left, top, width, height);
  ControlVisibleSetter(control, 0, 1);
  controlEnabledSetter(control, 0, 1);
  stringStorage* text = Literal(name);
  WindowAddControl(view, text, control);
  RuntimeUnlockString(text);
  RuntimeUnlockObject(control);  // the view has it
  return control;
}

// ---- The form ----

constexpr int32_t kWidth = 260, kHeight = 140;
std::map<RuntimeObject*, const char*> purposes;  // of the forms

std::string Purpose(RuntimeObject* form) { return purposes[form]; }

std::string TextIn(RuntimeObject* form, const char* name) {
  stringStorage* text = Literal(name);
  RuntimeObject* field = RuntimeControlReference(form, text);
  RuntimeUnlockString(text);
  std::string typed = script::Take(editTextGetter(field, 0));
  RuntimeUnlockObject(field);
  return typed;
}

RuntimeClass* FieldClass() {
  static RuntimeClass* const made = Subclass("Field", "EditField", 0);
  return made;
}
RuntimeClass* ButtonClass() {
  static RuntimeClass* const made = [] {
    RuntimeClass* buttons = Subclass("Check", "PushButton", 0);
    On(buttons, "Action", [](RuntimeObject* self) {
      RuntimeObject* form = controlWindowGetter(self, 0);
      Print(Purpose(form) + ": " + TextIn(form, "Name") + ", " + TextIn(form, "Town"));
      RuntimeUnlockObject(form);
    });
    return buttons;
  }();
  return made;
}

void CreateFields(RuntimeObject* form) {
  static RuntimeClass* const labels = Subclass("Label", "StaticText", 0);
  int32_t top = 12;
  for (const char* name : {"Name", "Street", "Town"}) {
    const std::string label = std::string(name) + "Label";
    WithText<staticCaptionSetter>(name, Add(form, labels, label.c_str(), 12, top + 2, 50, 20), intptr_t{});
    RuntimeObject* field = Add(form, FieldClass(), name, 66, top, kWidth - 78, 22);
    Assign(field, "Border", uint8_t{1});
    Assign(field, "BackColor", uint32_t{0xFFFFFF});
    controlLockLeftSetter(field, 0, 1);
    controlLockRightSetter(field, 0, 1);  // it is as wide as its form allows
    top += 30;
  }
  WithText<pushButtonTitleSetter>("Check", Add(form, ButtonClass(), "Check", 66, top + 2, 80, 22), intptr_t{});
}

RuntimeClass* FormClass() {
  static RuntimeClass* const made = Subclass("AddressForm", "ContainerControl", 0);
  On(made, "Layout", [](RuntimeObject* self) {
    WindowMove(self, 0, 0, kWidth, kHeight);
    WindowVisibleSetter(self, 0, 1);
    windowHasBackColorSetter(self, 0, 1);
    windowBackColorSetter(self, 0, 0xFFFFFF);
  });
  On(made, "CreateControls", CreateFields);
  On(made, "Open", [](RuntimeObject* self) { Print(Purpose(self) + " opens"); });
  On(made, "Close", [](RuntimeObject* self) { Print(Purpose(self) + " closes"); });
  On(made, "KeyDown", [](RuntimeObject* self, stringStorage* key) -> uint8_t {  // that no field has taken
    if (CString(key)[0] == '\r') Print(Purpose(self) + " hears Return");
    return 0;
  });
  return made;
}

RuntimeObject* NewForm(RuntimeObject* window, const char* purpose) {
  RuntimeObject* form = WindowAllocateObject(window, FormClass());
  purposes[form] = purpose;
  return form;
}

// ---- The window ----

void CreateControls(RuntimeObject* window) {
  int32_t left = 20;
  for (const char* purpose : {"Sender", "Receiver"}) {  // as they were placed when the window was designed
    RuntimeObject* form = NewForm(window, purpose);
    windowPosSetter(form, 0, left);
    windowPosSetter(form, 1, 20);
    WithText<[](RuntimeObject* view, RuntimeObject* member, stringStorage* name) {
      WindowAddControl(view, name, member);
    }>(purpose, window, form);
    RuntimeUnlockObject(form);
    left += kWidth + 20;
  }
  RuntimeObject* tabs = Add(window, Subclass("Pages", "TabPanel", 0), "Pages", 20, 180, 2 * kWidth + 20, 200);
  stringStorage* pages = Literal("Copy\nOriginal");
  Assign(tabs, "TabDefinition", pages);
  RuntimeUnlockString(pages);
}

void Open(RuntimeObject* window) {  // the third one comes while the program runs
  RuntimeObject* form = NewForm(window, "Copy");
  stringStorage* name = Literal("Pages");
  EmbedWithinPanel(form, RuntimeControlFetch(window, name), 0, 20, 40, 2 * kWidth - 20, -1);
  RuntimeUnlockString(name);
  RuntimeUnlockObject(form);
  Print("Window opens");
}

const char* picture;

const std::vector<script::Step> kScript = {
    {"mousemove 200 243 click 1 type --args 1 'Anna' "
     "mousemove 200 303 click 1 type --args 1 'Turin' mousemove 200 335 click 1",
     "Window: activate"},
    {"key Return", "Sender: Anna, Turin"},
    {"", "Window hears Return", clearFocus},  // a picture with a caret would depend on the moment
    {"", "", [] {
       MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 200, 580, 400}, picture) ? 0 : 1);
     }}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("Letter", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* window) {
    WindowVisibleSetter(window, 0, 1);
    WindowMove(window, 0, 0, 2 * kWidth + 60, 400);
    WithText<windowTitleSetter>("Addresses", window, intptr_t{});
  });
  On(windowClass, "CreateControls", CreateControls);
  On(windowClass, "Open", Open);
  On(windowClass, "Activate", [](RuntimeObject*) { Print("Window: activate"); });
  On(windowClass, "Close", [](RuntimeObject*) { Print("Window closes"); });
  On(windowClass, "KeyDown", [](RuntimeObject*, stringStorage* key) -> uint8_t {
    if (CString(key)[0] == '\r') Print("Window hears Return");
    return 0;
  });
  RuntimeObject* window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  WindowMove(window, 100, 200, 2 * kWidth + 60, 400);  // now that it has been placed by itself
  RuntimeUnlockObject(window);
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  return RuntimeExit();
}
