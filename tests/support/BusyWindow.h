// A window of controls whose handlers do at random what applications do at the worst moment: close their window,
// themselves or their neighbours, handle further events inside their own, and whatever a test adds. One for each
// process.
#pragma once
#include <random>
#include <string>
#include <utility>
#include <vector>

#include "platform/display/Display.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"
#include "ui/ClassLib/CommonRunView.h"

namespace qz::busy {
inline constexpr int kDeepest = 6;

inline std::mt19937 numbers;
inline int Random(int below) { return static_cast<int>(numbers() % static_cast<unsigned>(below)); }

inline Object window;
inline std::vector<Object> controls;
inline int depth, calls;

// Of the test: input somewhere in the window, and a change of a control as its class allows it.
inline void (*postInput)();
inline void (*change)(RuntimeObject* control);

// A move, with a button going down or up every second time.
inline Input NextInput(int x, int y) {
  static bool isDown;
  Input input{.kind = Input::kMove, .x = x, .y = y};
  if (Random(2)) input.kind = std::exchange(isDown, !isDown) ? Input::kUp : Input::kDown;
  return input;
}

inline void DoAnything() {  // what handlers call
  ++calls;
  if (depth == kDeepest || controls.empty()) return;
  ++depth;
  const Object any = controls[static_cast<size_t>(Random(static_cast<int>(controls.size())))];
  switch (Random(14)) {
    case 0:
      RuntimeCloseWindow(window.get());
      break;
    case 1:
      ControlClose(any.get());
      break;
    case 2:
      std::erase_if(controls, [&](const Object& each) { return each.get() == any.get(); });
      break;
    case 3:
      controlEnabledSetter(any.get(), 0, static_cast<uint8_t>(Random(2)));
      break;
    case 4:
      RuntimeDoEvents(nullptr, -1);
      break;
    case 5:
      postInput();
      break;
    default:
      change(any.get());
  }
  --depth;
}

template <class... Arguments>
void Act(RuntimeObject*, Arguments...) {  // a handler of any event without a result
  DoAnything();
}
inline uint8_t MayTakeClick(RuntimeObject*, int32_t, int32_t) {  // a MouseDown handler
  DoAnything();
  return Random(4) == 0;
}

// Opens another window there when the last one has closed. False: it has closed meanwhile, too.
inline bool HasWindow(const Rect& place) {
  if (!window || window.get()->marks & kClosed) {
    controls.clear();
    window = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(WindowBaseClass())));
    WindowMove(window.get(), place.left, place.top, place.right - place.left, place.bottom - place.top);
    RuntimeShowWindow(window.get());
    RuntimeDoEvents(nullptr, -1);
  }
  return !(window.get()->marks & kClosed);
}

inline void Add(const Object& control) {
  static int count;
  controls.push_back(control);
  WindowAddControl(window.get(), string(std::to_string(++count).c_str()).storage(), control.get());
}

inline void Begin(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  SetDisplay(NewMemoryDisplay(400, 400));
}
inline void End() {
  depth = kDeepest;
  controls.clear();
  RuntimeCloseWindow(window.get());
  window = {};
}
}  // namespace qz::busy
