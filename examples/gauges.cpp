// A lamp whose brightness is set by the control of a plug-in, over a picture that the plug-in has made.
#include <string>

#include "qzruntime/controls/Canvas.h"
#include "qzruntime/plugins/entrypoints.h"
#include "windows.h"

namespace {
RuntimeObject* told;

// Dusk(width, height), a function of the plug-in
RuntimeObject* Dusk(int32_t width, int32_t height) {
  auto* function = reinterpret_cast<RuntimeObject* (*)(int32_t, int32_t)>(
      RuntimeLookupPluginEntrypoint(Text("Dusk(width As Integer, height As Integer) As Picture")));
  return function(width, height);
}

// Class Dimmer Inherits Gauge
RuntimeClass* DimmerClass() {
  RuntimeClass* made = Subclass("Dimmer", "Gauge", 0);
  On(made, "Changed", [](RuntimeObject*, int32_t value) {
    const std::string text = "The lamp gives " + std::to_string(value) + " % of its light";
    Set(told, "Text", text);
    Print(text);
  });
  On(made, "Arrived", [](RuntimeObject*) { Print("The needle is there"); });
  return made;
}

void CreateControls(RuntimeObject* window) {
  RuntimeObject* dusk = Dusk(320, 160);
  Add(window, "Canvas", "View", {20, 20, 320, 160}, {{"Backdrop", dusk}});
  RuntimeUnlockObject(dusk);
  Add(window, DimmerClass(), "Dimmer", {20, 196, 320, 40});
  told = Add(window, "StaticText", "Told", {20, 246, 320, 18});
}
}  // namespace

int main() {
  return RunApplication([](RuntimeObject*) {
    RuntimeClass* windowClass = Subclass("DuskWindow", "Window", 0);
    On(windowClass, "CreateControls", CreateControls);
    OpenWindow(windowClass, "Dusk", {100, 100, 360, 280});
  });
}
