// Whether a click on a pane is the second one of a double click. The pane keeps one of these.
#pragma once
#include <cstdint>

namespace qz {
class DoubleClickTester {
 public:
  // How far from each other the two may be.
  DoubleClickTester(int slopX, int slopY) : slopX_(slopX), slopY_(slopY) {}
  void SetSlop(int x, int y) { slopX_ = x, slopY_ = y; }

  // Called for each click. They belong together when the same modifier keys are held.
  bool Clicked(int x, int y, int modifiers);

 private:
  int slopX_, slopY_;
  int x_ = 0, y_ = 0, modifiers_ = 0;
  uint32_t time_ = 0;
  bool hasBeen_ = false, isContextual_ = false;
};
}  // namespace qz
