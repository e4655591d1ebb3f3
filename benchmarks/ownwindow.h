// A window of the library on the screen, as an application opens it.
#pragma once
#include "platform/toolbox/Windows.h"
#include "qzruntime/application/yielding.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/ui/ClassLib/RuntimeWindow.h"

inline void UntilDrawn() {
  do {
    RuntimeDoEvents(nullptr, -1);
  } while (qz::AnyWindowNeedsUpdate());
}
inline RuntimeObject* OpenOwn(RuntimeClass* itsClass) {  // in the corner
  RuntimeObject* window = RuntimeNewObject(itsClass);
  WindowDefaultConstructor(window);
  for (intptr_t edge : {0, 1}) windowPosSetter(window, edge, 0);  // now that it has been placed by itself
  return window;
}
inline void Close(RuntimeObject* window) {
  RuntimeCloseWindow(window);
  RuntimeUnlockObject(window);
}
