// A part of a window, as far as the event queue talks to it.
#pragma once
#include <cstdint>

#include "platform/toolbox/Events.h"

namespace qz {
class SubPane {
 public:
  virtual ~SubPane() = default;
  virtual void HandleMouseDrag(int x, int y) = 0;  // while it holds the mouse; in its own coordinates
  virtual void HandleMouseUp(int x, int y) = 0;
  virtual bool HandleKeyPress(char character, int key, int modifiers) = 0;  // true: handled
  virtual bool HandleCmdKeyPress(char character, int key, int modifiers) = 0;
  virtual void GainedFocus() = 0;
  virtual void LostFocus() = 0;
  virtual void FocusIdle() = 0;

  virtual Point ToLocal(Point global) const = 0;
};
}  // namespace qz
