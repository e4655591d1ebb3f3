// The language's page panel: pages without anything to choose them by. Tab panels derive from it.
#pragma once
#include "controls/RuntimeControl.h"

namespace qz {
// The fields of an instance.
struct PagePanelControl {
  RuntimeControl control;
  int32_t pageCount;  // a tab panel's are its tabs
  int32_t value;      // the current page, from 0, as last set
};

struct PagePanelEvents {
  Event<void()> Change{"Change()"};
};
inline PagePanelEvents PagePanelHooks;

ObjectDefinition* PagePanelClass();
}  // namespace qz
