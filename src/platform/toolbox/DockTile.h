// The icon by which the desktop shows the application's windows, or one of them, as a picture to draw on.
//
//   DockTile tile(nullptr);
//   SetPort(tile.Port());
//   ... draw a number ...
//   tile.Show();
#pragma once
#include <vector>

#include "platform/toolbox/QuickDraw.h"
#include "platform/toolbox/Windows.h"

namespace qz {
class DockTile {
 public:
  explicit DockTile(WindowRef window);  // null: all windows

  GrafPtr Port() const { return drawn_.get(); }  // 128 x 128 points, which begin with the icon that the windows have
  void Show();                                   // as it is drawn now
  void Restore();                                // the icon from before, in the picture too

 private:
  const bool isOfAll_;
  const WeakPointer<Frame> frame_;
  const GWorld drawn_;
  std::vector<uint32_t> icon_, onWhite_;  // from before: with the icon's opacity, and as the picture began
};
}  // namespace qz
