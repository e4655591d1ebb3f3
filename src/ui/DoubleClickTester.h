// Whether a click on a pane is the second one of a double click. The pane keeps one of these. Nothing uses it yet.
#pragma once
#include <cstdint>

namespace qz {
class DoubleClickTester {
 public:
  // How far from each other the two may be.
  DoubleClickTester(int slopX, int slopY) : slopX_(slopX), slopY_(slopY) {}

  // Called for each click. They belong together when the same modifier keys are held.
  bool Clicked(int x, int y, int modifiers);

 private:
  const int slopX_, slopY_;
  int x_ = 0, y_ = 0, modifiers_ = 0;
  uint32_t time_ = 0;
  bool hasBeen_ = false, isContextual_ = false;
};
}  // namespace qz
