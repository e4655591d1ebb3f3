#include "controls/ClickablePane.h"

#include "controls/Canvas.h"
#include "controls/GroupBox.h"
#include "controls/StaticText.h"
#include "controls/shapes.h"
#include "qzruntime/controls/RuntimeControl.h"
#include "support/ControlWindow.h"
#include "support/Subclass.h"

namespace qz {
namespace {
struct Kind {
  const char* name;
  ObjectDefinition* (*definition)();
  bool alsoDisabled;
};
void PrintTo(const Kind& kind, std::ostream* out) { *out << kind.name; }

std::string log;
std::string takes;  // the name of the control that does
std::function<void()> whenDown;

void Tell(RuntimeObject* self, const char* event, int x, int y) {
  const std::string told =
      CString(Instance<RuntimeControl>(self)->name) + (event + std::to_string(x)) + "," + std::to_string(y) + " ";
  if (!log.ends_with(told)) log += told;  // while the mouse stays, the drag goes on
}
const std::vector<HandledEvent> kHandlers = {  // of events that all of them have
    On(CanvasHooks.mouse.MouseDrag, [](RuntimeObject* self, int32_t x, int32_t y) { Tell(self, " drag ", x, y); }),
    On(CanvasHooks.mouse.MouseUp, [](RuntimeObject* self, int32_t x, int32_t y) { Tell(self, " up ", x, y); }),
    On(CanvasHooks.mouse.MouseDown, [](RuntimeObject* self, int32_t x, int32_t y) -> uint8_t {
      Tell(self, ":", x, y);
      if (whenDown) whenDown();
      return takes == CString(Instance<RuntimeControl>(self)->name);
    })};

class ClickablePanes : public ControlWindow, public testing::WithParamInterface<Kind> {
 protected:
  void TearDown() override {
    takes.clear();
    whenDown = nullptr;
    ControlWindow::TearDown();
  }
  std::string Drag() {
    log.clear();
    Post(Input::kMove, 15, 13), Post(Input::kDown, 15, 13);
    Yield();
    Post(Input::kMove, 40, 20), Post(Input::kUp, 40, 20);
    Yield();
    return log;
  }
};
INSTANTIATE_TEST_SUITE_P(, ClickablePanes,
                         testing::Values(Kind{"Canvas", CanvasClass, false}, Kind{"StaticText", StaticTextClass, false},
                                         Kind{"GroupBox", GroupBoxClass, true},
                                         Kind{"Rectangle", RectangleClass, false},
                                         Kind{"RoundRectangle", RoundRectClass, false}, Kind{"Oval", OvalClass, false},
                                         Kind{"Line", LineClass, true}));

TEST_P(ClickablePanes, HandOnWhatTheyDecline) {
  constexpr Rect kPlace{10, 10, 60, 110};
  static std::map<std::string, RuntimeClass*> classes;
  RuntimeClass*& telling = classes[GetParam().name];
  if (!telling) telling = Subclass("Telling", GetParam().definition(), kHandlers);
  Object below = Make(telling, kPlace), above = Make(telling, kPlace);
  Add(below, "Below");
  Add(above, "Above");
  Add(Make(LookupObjectDefinition(GetParam().definition()), kPlace), "Silent");

  EXPECT_EQ(Drag(), "Above:5,3 Below:5,3 ");
  takes = "Below";
  EXPECT_EQ(Drag(), "Above:5,3 Below:5,3 Below drag 5,3 Below drag 30,10 Below up 30,10 ");
  takes = "Above";
  EXPECT_EQ(Drag(), "Above:5,3 Above drag 5,3 Above drag 30,10 Above up 30,10 ");

  controlEnabledSetter(above.get(), 0, 0);
  EXPECT_EQ(Drag().starts_with("Above"), GetParam().alsoDisabled);
  controlEnabledSetter(above.get(), 0, 1);
  whenDown = [&] { ControlClose(above.get()); };
  EXPECT_EQ(Drag(), "Above:5,3 ") << "it has gone, and the click with it";
}
}  // namespace
}  // namespace qz
