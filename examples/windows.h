// What the examples with windows share: an application, its windows, and the controls that were designed into them.
#pragma once
#include <stdio.h>

#include <string>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/MessageDialog.h"
#include "qzruntime/ui/application.h"
#include "qzruntime/ui/menubar.h"

inline void Print(const std::string& line) {
  puts(line.c_str());
  fflush(stdout);
}

struct Place {
  int32_t left, top, width, height;
};

// A window of that class as it was designed, with the buttons of a title bar that don't change its size; its controls
// come from the class's event CreateControls. It lives until it is closed.
inline RuntimeObject* OpenWindow(RuntimeClass* itsClass, const char* title, const Place& place,
                                 Properties properties = {}) {
  static struct {
    const char* title;
    Place place;
    Properties properties;
  } design;
  design = {title, place, properties};
  On(itsClass, "Layout", [](RuntimeObject* self) {
    Set(self, "Title", design.title);
    WindowMove(self, design.place.left, design.place.top, design.place.width, design.place.height);
    for (const char* each : {"CloseBox", "MinimizeButton"}) Set(self, each, true);
    Set(self, design.properties);
    Set(self, "Visible", true);
  });
  RuntimeObject* window = RuntimeNewObject(itsClass);
  WindowDefaultConstructor(window);
  WindowMove(window, place.left, place.top, place.width, place.height);  // now that it has been placed by itself
  RuntimeUnlockObject(window);                                           // it holds itself while it is open
  return window;
}

// A control in the window, which keeps it. The class is one of the application's, or of the library's.
inline RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, const std::string& name, const Place& place,
                          Properties properties = {}) {
  RuntimeObject* control = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(control, place.left, place.top, place.width, place.height);
  for (const char* each : {"Visible", "Enabled", "AutoDeactivate"}) Set(control, each, true);
  Set(control, properties);
  WindowAddControl(window, Text(name), control);
  RuntimeUnlockObject(control);
  return control;
}
inline RuntimeObject* Add(RuntimeObject* window, const char* className, const std::string& name, const Place& place,
                          Properties properties = {}) {
  return Add(window, ClassNamed(className), name, place, properties);
}

// An item in the menu, which keeps it. The name is what handlers know it by.
inline RuntimeObject* AddItem(RuntimeObject* menu, const char* text, const char* name = "", const char* key = "",
                              RuntimeClass* itsClass = ClassNamed("MenuItem")) {
  RuntimeObject* item = RuntimeNewObject(itsClass);
  Set(item, {{"Text", text}, {"Name", name}, {"CommandKey", key}});
  RuntimeMenuItemAppend(menu, item);
  RuntimeUnlockObject(item);
  return item;
}

// "Save", "Don't Save" or "Cancel": answers kMDActionButton, kMDAlternateActionButton or kMDCancelButton. Within a
// window it is that one's sheet.
inline int32_t AskToSave(const char* message, RuntimeObject* window = nullptr) {
  RuntimeObject* dialog = New("MessageDialog");
  Set(dialog,
      {{"Message", message}, {"Explanation", "If you don't save them, they are lost."}, {"Icon", GraphicCaution}});
  constexpr std::pair<int32_t, const char*> kButtons[] = {
      {kMDCancelButton, "Cancel"}, {kMDActionButton, "&Save"}, {kMDAlternateActionButton, "&Don't Save"}};
  for (auto [number, caption] : kButtons) {
    RuntimeObject* button = MDButtonGetter(dialog, number);
    Set(button, {{"Visible", true}, {"Caption", caption}});
    RuntimeUnlockObject(button);
  }
  RuntimeObject* pressed = MessageDialogShowModalWithin(dialog, window);
  int32_t answer = kMDCancelButton;
  for (auto [number, caption] : kButtons) {
    RuntimeObject* button = MDButtonGetter(dialog, number);
    if (button == pressed) answer = number;
    RuntimeUnlockObject(button);
  }
  RuntimeUnlockObject(pressed);
  RuntimeUnlockObject(dialog);
  return answer;
}

// The program: an application whose Open event that is, until its last window is closed.
inline int RunApplication(void (*open)(RuntimeObject* application)) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* itsClass = Subclass("App", "Application", 0);
  On(itsClass, "Open", open);
  RuntimeObject* application = RuntimeNewObject(itsClass);
  AppAutoCloseSetter(application, 0, 1);
  RuntimeRegisterAppObject(application);  // fires Open
  RuntimeUnlockObject(application);
  RuntimeRun();
  return RuntimeExit();
}
