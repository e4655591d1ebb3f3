// Where a new window goes. Rectangles are those of a window's content.
#pragma once
#include "ui/ClassLib/window.h"

namespace qz {
enum class Placement : int32_t { kDefault, kParent, kMainScreen, kParentScreen, kStagger, kCentred };

// What `bounds` becomes: moved by the distance that the placement gives, so that its own left and top still count, and
// then onto a screen. The parent is the front window of the same sort.
Rect WindowPlacement(const Rect& bounds, Placement placement, Window::Type type);

enum class Constraint : int32_t {
  kMove,        // wholly onto the screen; the title bar and the left edge count first
  kMoveAndCut,  // likewise, and what is still too large is cut
  kCutBottom,   // at the lower end of the screen
  kMoveDown     // when it begins above the screen
};
Rect ConstrainRectToAvoidDockEtc(const Rect& bounds, Constraint constraint, int stripHeight = 0);  // for menus

// The screen that shows most of it, or else the nearest one; 0 is the main one.
size_t GetBestScreenNumForRect(const Rect& bounds);
bool FindDeviceRect(int16_t h, int16_t v, Rect* room);  // of the screen that holds the point; false: none does
}  // namespace qz
