// The frame that some systems have around all windows of an application.
#pragma once
#include "runtime/ObjectModel/Event.h"

namespace qz {
struct MDIWindowEvents {  // never fired: nothing happens to a frame that isn't there
  Event<void()> Open{"Open()"};
  Event<void()> Resized{"Resized()"};
  Event<void()> Moved{"Moved()"};
  Event<void()> Minimize{"Minimize()"};
  Event<void()> Maximize{"Maximize()"};
  Event<void()> Restore{"Restore()"};
};
inline MDIWindowEvents MDIWindowHooks;

ObjectDefinition* MDIWindowClass();
}  // namespace qz
