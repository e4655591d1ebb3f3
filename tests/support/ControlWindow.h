// A window in memory, 200 x 150 points, for tests of what lies in windows.
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>

#include "application/eventPump.h"
#include "platform/display/Display.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
class ControlWindow : public testing::Test {
 protected:
  void SetUp() override { Open(NewMemoryDisplay(400, 300)); }
  void Open(std::unique_ptr<Display> display, RuntimeClass* itsClass = LookupObjectDefinition(WindowBaseClass())) {
    InstallEventQueue();
    SetDisplay(std::move(display));
    window = RuntimeNewObject(itsClass);
    WindowMove(window, kLeft, kTop, 200, 150);
    RuntimeShowWindow(window);
    Yield();
  }
  void TearDown() override {
    RuntimeCloseWindow(window);
    RuntimeUnlockObject(window);
    Yield();
    SetDisplay(nullptr);
  }

  Object Make(RuntimeClass* itsClass, const Rect& bounds) {  // not yet a part of the window
    auto made = Object::Adopt(WindowAllocateObject(window, itsClass));
    auto* control = Instance<RuntimeControl>(made.get());
    control->bounds = bounds;
    control->visible = control->enabled = control->autoDeactivate = 1;
    return made;
  }
  void Add(const Object& control, const char* name) {
    WindowAddControl(window, string(name).storage(), control.get());
    Yield();
  }

  void Yield() {
    for (int pass = 0; pass < 12; ++pass) RuntimeDoEvents(nullptr, 0);
  }
  // The mouse, in the window's content.
  void Post(Input::Kind kind, int x, int y) { TheDisplay().Post({.kind = kind, .x = kLeft + x, .y = kTop + y}); }
  void PostClick(int x, int y) { Post(Input::kMove, x, y), Post(Input::kDown, x, y), Post(Input::kUp, x, y); }
  void PostKey(uint32_t key) { TheDisplay().Post({.kind = Input::kKey, .key = key}); }
  uint32_t ColorAt(int x, int y) {
    Surface screen = TheDisplay().Snapshot();
    const auto* row =
        cairo_image_surface_get_data(screen.get()) + (kTop + y) * cairo_image_surface_get_stride(screen.get());
    return reinterpret_cast<const uint32_t*>(row)[kLeft + x] & 0xFFFFFF;
  }

  static constexpr int kLeft = 50, kTop = 80;
  RuntimeObject* window = nullptr;
};
}  // namespace qz
