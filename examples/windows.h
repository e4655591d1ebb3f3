// What the examples with windows share: an application, its windows, and the controls that were designed into them.
#pragma once
#include <stdio.h>

#include <initializer_list>
#include <string>
#include <utility>

#include "compiled.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"

inline void Print(const std::string& line) {
  puts(line.c_str());
  fflush(stdout);
}

struct Place {
  int32_t left, top, width, height;
};

// A window of that class, with its controls from the class's event CreateControls. It lives until it is closed.
inline RuntimeObject* OpenWindow(RuntimeClass* itsClass, const char* title, const Place& place) {
  RuntimeObject* window = RuntimeNewObject(itsClass);
  Set(window, "Title", title);
  WindowMove(window, place.left, place.top, place.width, place.height);
  WindowDefaultConstructor(window);
  WindowMove(window, place.left, place.top, place.width, place.height);  // now that it has been placed by itself
  RuntimeShowWindow(window);
  RuntimeUnlockObject(window);  // it holds itself while it is open
  return window;
}

// A control in the window, which keeps it. The class is one of the application's, or of the library's.
inline RuntimeObject* Add(RuntimeObject* window, RuntimeClass* itsClass, const std::string& name, const Place& place,
                          std::initializer_list<std::pair<const char*, Value>> properties = {}) {
  RuntimeObject* control = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(control, place.left, place.top, place.width, place.height);
  for (const char* each : {"Visible", "Enabled", "AutoDeactivate"}) Set(control, each, true);
  for (const auto& [property, value] : properties) Set(control, property, value);
  WindowAddControl(window, Text(name), control);
  RuntimeUnlockObject(control);
  return control;
}
inline RuntimeObject* Add(RuntimeObject* window, const char* className, const std::string& name, const Place& place,
                          std::initializer_list<std::pair<const char*, Value>> properties = {}) {
  return Add(window, ClassNamed(className), name, place, properties);
}

// The program: an application whose Open event that is, until its last window is closed.
inline int RunApplication(void (*open)(RuntimeObject* application)) {
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* itsClass = Subclass("App", "Application", 0);
  On(itsClass, "Open", open);
  RuntimeObject* application = RuntimeNewObject(itsClass);
  AppAutoCloseSetter(application, 0, 1);
  RuntimeRegisterAppObject(application);
  RuntimeUnlockObject(application);
  RuntimeRun();
  return RuntimeExit();
}
