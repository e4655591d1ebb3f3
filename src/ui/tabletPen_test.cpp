/*
 * Posts mouse and pen input and checks after each what is known of the pen. The steps depend on
 * their order: the second brings no pen, so it has to repeat the values of the first.
 */
#include "ui/tabletPen.h"

#include <gtest/gtest.h>

#include "application/eventPump.h"
#include "platform/display/Display.h"

namespace qz {
namespace {
TEST(TabletPen, IsKeptUntilTheNextNews) {
  SetDisplay(NewMemoryDisplay(100, 100));
  struct {
    Input input;
    double pressure;
    int32_t type;
    uint32_t buttons;
  } steps[] = {{{.kind = Input::kMove, .x = 5, .pen = Pen{Pen::kTip, 32768, 1}}, 50, 1, 1},
               {{.kind = Input::kMove, .x = 6}, 50, 1, 1},
               {{.kind = Input::kPen, .pen = Pen{Pen::kEraser, 16384, 2}}, 25, 2, 2},
               {{.kind = Input::kMove, .x = 7, .pen = Pen{}}, 0, 0, 0}};
  for (auto& step : steps) {
    TheDisplay().Post(step.input);
    // Several rounds, so that the input has come through the queue before the pen is asked.
    for (int i = 0; i < 3; ++i) EventPump(false);
    EXPECT_EQ(TabletPenPressure(), step.pressure);
    EXPECT_EQ(TabletPenType(), step.type);
    EXPECT_EQ(TabletPenButtons(), step.buttons);
  }
  SetDisplay(nullptr);
}
}  // namespace
}  // namespace qz
