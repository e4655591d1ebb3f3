// What the user does to a list with the button down: selects rows, resizes a column, ticks a box or drags rows away. A
// list follows one press at a time (CommonListbox::FollowPress).
#pragma once

namespace qz {
class ListPress {
 public:
  virtual ~ListPress() = default;

  // Places are those of the window's content.
  virtual void Drag(int x, int y) = 0;     // again and again, also while the mouse rests
  virtual void Release(int x, int y) = 0;  // also when something else takes the mouse; the last that it hears
  virtual bool ChangeCursor() const { return false; }  // true: it has one
};
}  // namespace qz
