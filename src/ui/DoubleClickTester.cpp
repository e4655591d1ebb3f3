/*
 * Compares a click with the one before it, and then keeps it for the next comparison.
 */
#include "ui/DoubleClickTester.h"

#include <cstdlib>

#include "platform/toolbox/Events.h"
#include "ui/ClassLib/CommonRunView.h"
#include "ui/eventLayer.h"

namespace qz {
bool DoubleClickTester::Clicked(int x, int y, int modifiers) {
  const uint32_t time = GetCurrentEventTimeInTicks();
  const bool isContextual = IsContextualClick();
  // The unsigned difference stays right when the tick count wraps around. A distance equal to the
  // slop still counts.
  const bool isDouble = hasBeen_ && modifiers == modifiers_ && isContextual == isContextual_ &&
                        time - time_ < GetDblTime() && std::abs(x - x_) <= slopX_ && std::abs(y - y_) <= slopY_;
  hasBeen_ = true;
  x_ = x, y_ = y, modifiers_ = modifiers, time_ = time, isContextual_ = isContextual;
  return isDouble;
}
}  // namespace qz
