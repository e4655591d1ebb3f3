/*
 * Checks InRect and SmallerRect against one 20 by 20 rectangle, with shared edges and with each
 * edge crossed by one point.
 */
#include "platform/toolbox/Rect.h"

#include <gtest/gtest.h>

namespace qz {
namespace {
TEST(Rect, InAndSmaller) {
  constexpr Rect kOuter = {10, 20, 30, 40};
  // The last case is 65,535 wide and high: differences cut to 16 bits would be -1, and wrongly
  // count as smaller.
  struct {
    Rect rect;
    bool in, smaller;
  } cases[] = {{kOuter, true, false},           {{11, 21, 29, 39}, true, true},
               {{10, 21, 30, 39}, true, false}, {{9, 20, 19, 30}, false, true},
               {{10, 19, 20, 30}, false, true}, {{20, 20, 31, 30}, false, true},
               {{10, 30, 20, 41}, false, true}, {{-32768, -32768, 32767, 32767}, false, false}};
  for (auto& c : cases) {
    // The index tells which case failed.
    EXPECT_EQ(InRect(c.rect, kOuter), c.in) << &c - cases;
    EXPECT_EQ(SmallerRect(c.rect, kOuter), c.smaller) << &c - cases;
  }
}
}  // namespace
}  // namespace qz
