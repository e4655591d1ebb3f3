#include "ui/ClassLib/placement.h"

#include <gtest/gtest.h>

#include "platform/display/Display.h"
#include "platform/toolbox/Menus.h"

namespace qz {
namespace {
class Placing : public testing::Test {
 protected:
  void SetUp() override { SetDisplay(NewMemoryDisplay(1000, 800)); }
  void TearDown() override { SetDisplay(nullptr); }
};

constexpr Rect At(int left, int top, int width, int height) {
  return {int16_t(top), int16_t(left), int16_t(top + height), int16_t(left + width)};
}

TEST_F(Placing, MovesByTheDistanceOfThePlacement) {
  const Rect designed = At(0, 0, 200, 100);
  const struct {
    Placement placement;
    int left, top;          // alone
    int nextLeft, nextTop;  // beside a window at (300, 200), 400 x 300
  } cases[] = {{Placement::kDefault, 4, 100, 4, 100},        {Placement::kParent, 400, 175, 400, 230},
               {Placement::kMainScreen, 400, 175, 400, 175}, {Placement::kParentScreen, 400, 175, 400, 175},
               {Placement::kStagger, 10, 50, 320, 220},      {Placement::kCentred, 400, 350, 400, 350}};
  for (auto& c : cases)
    EXPECT_EQ(WindowPlacement(designed, c.placement, Window::kDocument), At(c.left, c.top, 200, 100))
        << int(c.placement);
  auto* window = new Window("", At(300, 200, 400, 300), Window::kDocument);
  for (auto& c : cases)
    EXPECT_EQ(WindowPlacement(designed, c.placement, Window::kDocument), At(c.nextLeft, c.nextTop, 200, 100))
        << int(c.placement);
  EXPECT_EQ(WindowPlacement(designed, Placement::kStagger, Window::kModal), At(10, 50, 200, 100));  // of another sort
  EXPECT_EQ(WindowPlacement(At(7, 9, 200, 100), Placement::kStagger, Window::kModal), At(17, 59, 200, 100));
  window->PlaceWindow(At(600, 500, 390, 290));
  EXPECT_EQ(WindowPlacement(designed, Placement::kStagger, Window::kDocument), At(10, 50, 200, 100));  // no room
  auto* other = new Window("", At(10, 50, 200, 100), Window::kModal);
  EXPECT_EQ(WindowPlacement(designed, Placement::kStagger, Window::kDocument), At(30, 70, 200, 100)) << "not over it";
  other->Close();
  window->Close();
}

TEST_F(Placing, LeavesRoomForTheMenusOfDocuments) {
  ShowMenuBar();
  SetMenuBar({std::make_shared<MenuRecord>(MenuRecord{.title = "File"})});
  const struct {
    Window::Type type;
    int top;
  } cases[] = {{Window::kDocument, 57}, {Window::kModal, 50}};
  for (auto& c : cases)
    EXPECT_EQ(WindowPlacement(At(0, 0, 200, 100), Placement::kStagger, c.type).top, c.top) << int(c.type);
  auto* window =
      new Window("", WindowPlacement(At(0, 0, 200, 100), Placement::kStagger, Window::kDocument), Window::kDocument);
  EXPECT_EQ(GetWindowBounds(window->Ref(), WindowRegion::kStructure).top, 0);
  window->Close();
  SetMenuBar({});
}

TEST_F(Placing, HoldsWindowsOnTheScreen) {
  const struct {
    Constraint constraint;
    Rect bounds, want;
  } cases[] = {{Constraint::kMove, At(-50, 0, 200, 100), At(2, 31, 200, 100)},
               {Constraint::kMove, At(900, 750, 200, 100), At(798, 698, 200, 100)},
               {Constraint::kMove, At(32000, 32000, 200, 100), At(798, 698, 200, 100)},
               {Constraint::kMove, At(-50, 100, 2000, 100), At(0, 100, 2000, 100)},
               {Constraint::kMoveAndCut, At(100, 100, 2000, 1000), {31, 2, 798, 998}},
               {Constraint::kCutBottom, At(100, 700, 200, 200), At(100, 700, 200, 98)},
               {Constraint::kMoveDown, At(100, -10, 200, 100), {2, 100, 90, 300}}};
  for (auto& c : cases) {
    const Rect held = ConstrainRectToAvoidDockEtc(c.bounds, c.constraint);
    EXPECT_EQ(held, c.want) << held.left << " " << held.top << " " << held.right << " " << held.bottom;
  }
}

TEST_F(Placing, FindsTheScreenOfAPoint) {
  Rect room{};
  EXPECT_TRUE(FindDeviceRect(10, 10, &room));
  EXPECT_EQ(room, GetScreens()[0].available);
  EXPECT_FALSE(FindDeviceRect(-10, 10, &room));
}
}  // namespace
}  // namespace qz
