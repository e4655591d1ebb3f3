/*
 * Clicks at 10, 10 and then once more under a clock set by the test, and checks for each case
 * whether the two make a double click.
 */
#include "ui/DoubleClickTester.h"

#include <gtest/gtest.h>

#include "platform/clock.h"
#include "platform/toolbox/Events.h"
#include "ui/ClassLib/CommonRunView.h"

namespace qz {
namespace {
using namespace std::chrono_literals;

TEST(DoubleClickTester, KnowsClicksThatBelongTogether) {
  struct {
    const char* what;
    Clock::Span after;
    int x, y, modifiers;
    bool isContextual, isDouble;
  } cases[] = {{"close by", 80ms, 12, 9, 0, false, true},
               {"the same, too late", 600ms, 10, 10, 0, false, false},
               {"too far across", 80ms, 13, 10, 0, false, false},
               {"too far down", 80ms, 10, 12, 0, false, false},
               {"another key", 80ms, 10, 10, kShiftKey, false, false},
               {"for a menu", 80ms, 10, 10, 0, true, false}};
  for (auto& c : cases) {
    Clock::Test clock(1h);
    DoubleClickTester tester(2, 1);
    EXPECT_FALSE(tester.Clicked(10, 10, 0)) << c.what;
    Clock::SkipTo(1h + c.after);
    const bool before = ExchangeContextualClick(c.isContextual);
    EXPECT_EQ(tester.Clicked(c.x, c.y, c.modifiers), c.isDouble) << c.what;
    // The flag outlives the tester, so it is put back for the next case.
    ExchangeContextualClick(before);
  }
}
}  // namespace
}  // namespace qz
