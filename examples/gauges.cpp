// A lamp whose brightness is set by the control of a plug-in, over a picture that the plug-in has made.
//
//   gauges             for the user to try
//   gauges seen.png    does by itself what the script below says, and leaves a picture
#include <string>

#include "compiled.h"
#include "qzruntime/controls/Canvas.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/controls/StaticText.h"
#include "qzruntime/plugins/controls.h"
#include "qzruntime/plugins/entrypoints.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "qzruntime/ui/application.h"
#include "screenshot.h"
#include "script.h"

namespace {
RuntimeObject *window, *told;

RuntimeObject* Add(RuntimeClass* itsClass, const char* name, const qz::Box& place) {
  RuntimeObject* control = WindowAllocateObject(window, itsClass);
  RuntimeControlMove(control, place.x, place.y, place.width, place.height);
  ControlVisibleSetter(control, 0, 1);
  stringStorage* text = Literal(name);
  WindowAddControl(window, text, control);
  RuntimeUnlockString(text);
  RuntimeUnlockObject(control);  // the window holds it
  return control;
}

RuntimeClass* ClassOf(const char* name, const char* super) {
  RuntimeClass* made = Subclass(name, super, 0);
  On(made, "Open", [](RuntimeObject* self) { controlEnabledSetter(self, 0, 1); });
  return made;
}

// Dusk(width, height), a function of the plug-in
RuntimeObject* Dusk(int32_t width, int32_t height) {
  stringStorage* name = Literal("Dusk(width As Integer, height As Integer) As Picture");
  auto* function = reinterpret_cast<RuntimeObject* (*)(int32_t, int32_t)>(RuntimeLookupPluginEntrypoint(name));
  RuntimeUnlockString(name);
  return function(width, height);
}

// Class Dimmer Inherits Gauge
RuntimeClass* DimmerClass() {
  RuntimeClass* made = ClassOf("Dimmer", "Gauge");
  On(made, "Changed", [](RuntimeObject*, int32_t value) {
    const std::string text = "The lamp gives " + std::to_string(value) + " % of its light";
    stringStorage* caption = Literal(text.c_str());
    staticCaptionSetter(told, 0, caption);
    RuntimeUnlockString(caption);
    script::Print(text);
  });
  On(made, "Arrived", [](RuntimeObject*) { script::Print("The needle is there"); });
  return made;
}

const char* picture;

void LeavePicture() {
  KOVARefreshWindow(KOVAGetWindowHandle(window));
  MT_ApplicationQuit(SaveScreenshot(qz::TheDisplay(), {100, 100, 360, 280}, picture) ? 0 : 1);
}

const std::vector<script::Step> kScript = {{"mousemove 320 315 click 1", "Window: activate"},
                                           {"key 2", "The needle is there"},
                                           {"key Right", "The needle is there"},
                                           {"mousemove 270 315 mousedown 1", "The needle is there"},
                                           {"mousemove 390 300", "The needle is there"},
                                           {"mouseup 1", "87 %"},
                                           {"", "The needle is there", LeavePicture}};

void AppOpen(RuntimeObject* self) {
  AppAutoCloseSetter(self, 0, 1);
  RuntimeClass* windowClass = Subclass("DuskWindow", "Window", 0);
  On(windowClass, "Layout", [](RuntimeObject* view) { WindowVisibleSetter(view, 0, 1); });
  On(windowClass, "Activate", [](RuntimeObject*) { script::Print("Window: activate"); });
  window = RuntimeNewObject(windowClass);
  WindowDefaultConstructor(window);
  stringStorage* title = Literal("Dusk");
  windowTitleSetter(window, 0, title);
  RuntimeUnlockString(title);
  WindowMove(window, 100, 100, 360, 280);

  RuntimeObject *view = Add(ClassOf("View", "Canvas"), "View", {20, 20, 320, 160}), *dusk = Dusk(320, 160);
  canvasBackdropSetter(view, 0, dusk);
  RuntimeUnlockObject(dusk);
  Add(DimmerClass(), "Dimmer", {20, 196, 320, 40});
  told = Add(ClassOf("Label", "StaticText"), "Told", {20, 246, 320, 18});
  if (picture) script::Play(kScript);
}
}  // namespace

int main(int count, char** arguments) {
  if (count > 1) picture = arguments[1];
  script::Run(AppOpen);
  RuntimeUnlockObject(window);
  return RuntimeExit();
}
