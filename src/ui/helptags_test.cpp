#include "ui/helptags.h"

#include "platform/toolbox/Palette.h"
#include "support/ControlWindow.h"

namespace qz {
namespace {
using namespace std::literals;

using HelpTags = ControlWindow;

TEST_F(HelpTags, GoWithAKeyAndWithTheKeys) {
  static Clock::Span begin = Clock::Now();
  Clock::Test clock(begin += 1min);  // also when the test is run again: tasks know when they ran last
  View(window)->window->SetHelpTag("Explained");
  auto isShown = [&] {  // below the mouse, after a while
    clock.Advance(2s);
    Yield();
    return ColorAt(52, 82) == theme::kField;
  };
  int x = 45;
  for (Input::Kind kind : {Input::kKey, Input::kDeactivated}) {
    TheDisplay().Post({.kind = Input::kActivated});
    Post(Input::kMove, ++x, 50);
    Yield();
    EXPECT_TRUE(isShown()) << kind;
    TheDisplay().Post({.kind = kind, .key = 'x', .text = "x"});
    Yield();
    EXPECT_FALSE(isShown()) << kind;
  }
}
}  // namespace
}  // namespace qz
