#include "controls/BevelButton.h"

#include "controls/DisclosureTriangle.h"
#include "controls/OSControl.h"
#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "graphics/RuntimeGraphics.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/controls/ThreedControl.h"
#include "qzruntime/controls/services.h"
#include "support/ControlWindow.h"

namespace qz {
namespace {
std::string log;

struct Listener : BevelButtonDelegate {
  void BevelButtonDown(BevelButton*) override { Tell("down"); }
  void BevelButtonClicked(BevelButton*) override { Tell("click"); }
  void BevelMouseDrag(BevelButton*, int x, int y) override {
    Tell("drag" + std::to_string(x) + "," + std::to_string(y));
  }
  void Tell(const std::string& what) {
    log += what + " ";
    if (what == closesAt) button->Close();
  }
  BevelButton* button = nullptr;
  std::string closesAt;
};

// A button that covers {20, 10, 40, 90}.
class BevelButtons : public ControlWindow {
 protected:
  void SetUp() override {
    ControlWindow::SetUp();
    log.clear();
  }
  void TearDown() override {
    ControlWindow::TearDown();
    drawsControlsItself = false;
    ThreedShutdown();
  }
  BevelButton* Make(BevelButtonType type, const char* title = "Name") {
    listener = {};
    listener.button =
        new BevelButton(&listener, GetDefaultControlFont(), View(window)->window, 0, {20, 10, 40, 90}, title, type);
    Yield();
    return listener.button;
  }
  std::string Click(int x, int y, int releaseX, int releaseY) {
    log.clear();
    Post(Input::kMove, x, y), Post(Input::kDown, x, y);
    Yield();
    Post(Input::kMove, releaseX, releaseY);
    Yield();
    Post(Input::kUp, releaseX, releaseY);
    Yield();
    return log;
  }
  Listener listener;
};

TEST_F(BevelButtons, TellWhatTheMouseDoes) {
  for (bool isThreed : {false, true})
    for (BevelButtonType type : {kBevelButtonStandard, kBevelButtonListHeader, kBevelButtonComboArrow}) {
      SCOPED_TRACE(type);
      drawsControlsItself = isThreed;
      BevelButton* button = Make(type);
      std::string told = Click(50, 30, 60, 30);
      EXPECT_TRUE(told.starts_with("down ") && told.find("drag60,30 ") != told.npos && told.ends_with("click "))
          << told;
      told = Click(50, 30, 60, 60);
      EXPECT_TRUE(told.starts_with("down ") && !told.ends_with("click ")) << told;
      EXPECT_EQ(Click(5, 30, 50, 30), "");
      button->HandleAction(SubPane::kDisable);
      EXPECT_EQ(Click(50, 30, 50, 30), "");
      button->Close();
    }
}

TEST_F(BevelButtons, MayEndWhateverIsTold) {
  for (const char* at : {"down", "drag60,30", "click"}) {
    Make(kBevelButtonListHeader);
    listener.closesAt = at;
    EXPECT_TRUE(Click(50, 30, 60, 30).ends_with(at + std::string(" "))) << at << ": " << log;
  }
}

TEST_F(BevelButtons, TurnTheOrderRound) {
  BevelButton* heading = Make(kBevelButtonListHeader);
  struct {
    int32_t set, direction;
  } steps[] = {{0, 1}, {1, 1}, {1, -1}, {1, 1}, {0, 1}, {0, 1}, {2, 1}, {2, 1}};
  for (auto& step : steps) {
    heading->setValue(step.set);
    EXPECT_EQ(heading->getValue(), step.set);
    EXPECT_EQ(heading->sortDirection, step.direction);
  }
}

// Whether something darker than the heading is drawn there, besides its lines.
TEST_F(BevelButtons, ShowTitlesAndOrder) {
  auto inkFrom = [&](int left, int right) {
    Yield();
    int first = -1;
    for (int x = left; x < right && first < 0; ++x)
      for (int y = 23; y < 37; ++y)
        if (ColorAt(x, y) != theme::kHeading) first = x;
    return first;
  };
  BevelButton* heading = Make(kBevelButtonListHeader, "Id");
  EXPECT_LT(inkFrom(11, 70), 20);
  EXPECT_EQ(inkFrom(72, 88), -1);
  heading->setValue(1);
  EXPECT_NE(inkFrom(72, 88), -1) << "the arrow";
  heading->sortDirection = 0;
  heading->InvalidatePane();
  EXPECT_EQ(inkFrom(72, 88), -1);

  heading->SetTextAlignment(BevelButton::kRight, 0);
  EXPECT_GE(inkFrom(11, 88), 65);
  heading->sortDirection = -1;
  heading->InvalidatePane();
  EXPECT_LT(inkFrom(11, 88), 65) << "it makes room for the arrow";
  heading->SetTextAlignment(BevelButton::kCenter, 0);
  EXPECT_NEAR(inkFrom(11, 88), 44, 5);
  heading->setTitle("A long name for a heading");
  heading->SetTextAlignment(BevelButton::kLeft, 0);
  EXPECT_EQ(inkFrom(86, 88), -1) << "no arrow, and no letters at the edge";
}

// ---- Disclosure triangles ----

class Row : public SubPane {  // with a triangle that covers {60, 10, 80, 30}
 public:
  explicit Row(SubPane* owner)
      : SubPane(owner, 0, {50, 0, 100, 200}), triangle(new DisclosureTriangle(true, this, 0, Bounds())) {
    InvalidatePane();
  }
  void Redraw(Graphics& graphics) override {
    ++drawn;
    triangle->drawTriangle(graphics, kPlace, isOpen);
  }
  bool HandleClick(int x, int y, int) override {
    const bool isHit = triangle->handleTriangleClick({ToCoordinate(y), ToCoordinate(x)}, kPlace, isOpen, hasChanged);
    if (hasChanged) triangle->animateChange(kPlace, isOpen = !isOpen);
    return isHit;
  }
  static constexpr Rect kPlace{60, 10, 80, 30};
  DisclosureTriangle* triangle;
  bool isOpen = false, hasChanged = false;
  int drawn = 0;
};

TEST_F(BevelButtons, TrianglesOpenWhatTheyBelongTo) {
  for (bool isThreed : {false, true}) {
    drawsControlsItself = isThreed;
    auto* row = new Row(View(window)->window);
    Yield();
    auto picture = [&] {
      Yield();
      std::string seen;
      for (int y = 60; y < 80; ++y)
        for (int x = 10; x < 30; ++x) seen += ColorAt(x, y) == theme::kWindow ? '.' : '#';
      return seen;
    };
    const std::string closed = picture();
    EXPECT_NE(closed.find('#'), closed.npos);
    row->drawn = 0;
    PostClick(20, 70);
    const std::string open = picture();
    EXPECT_TRUE(row->isOpen);
    EXPECT_GE(row->drawn, 5) << "it turns in steps";
    EXPECT_NE(open, closed);

    Post(Input::kDown, 20, 70), Post(Input::kMove, 120, 70), Post(Input::kUp, 120, 70);
    EXPECT_EQ(picture(), open) << "released beside it";
    EXPECT_FALSE(row->hasChanged);
    PostClick(20, 70);
    EXPECT_EQ(picture(), closed);
    PostClick(50, 70);
    EXPECT_EQ(picture(), closed);
    row->Close();
  }
}

TEST_F(BevelButtons, HoldTheMainLoopWhereTheApplicationWishes) {
  Make(kBevelButtonStandard);
  gFloaterEvent = 1;
  for (const int releaseY : {30, 90}) {
    log.clear();
    Post(Input::kMove, 50, 30), Post(Input::kDown, 50, 30), Post(Input::kMove, 60, releaseY);
    Post(Input::kUp, 60, releaseY);
    RuntimeDoEvents(nullptr, 0);
    RuntimeDoEvents(nullptr, 0);
    EXPECT_EQ(log.find("click") != log.npos, releaseY == 30) << log;
    EXPECT_FALSE(GetCaptureMouse());
  }
  gFloaterEvent = 0;
  listener.button->Close();
}

TEST_F(BevelButtons, CanBeDrawnAsInAnActiveWindow) {
  BevelButton* const button = Make(kBevelButtonListHeader);
  auto picture = [&](bool asActive) {
    DrawableRef drawn = NewDrawablePane(200, 150, 32);
    const auto graphics = Object::Adopt(NewGraphics(drawn->getGraphics()));
    formDrawInto(window, graphics.get(), 0, 0, asActive);
    const PixMap pixels = GetGWorldPixMap(drawn->World());
    return std::string(reinterpret_cast<const char*>(pixels.baseAddr), static_cast<size_t>(pixels.rowBytes) * 150);
  };
  const std::string active = picture(false);
  const auto other = Object::Adopt(RuntimeNewObject(LookupObjectDefinition(WindowBaseClass())));
  RuntimeShowWindow(other.get());
  Yield();
  EXPECT_TRUE(picture(false) != active);
  EXPECT_TRUE(picture(true) == active);
  EXPECT_FALSE(button->IsActive());

  View(window)->window->SetBackgroundColour(0xFF0000);
  HandleUpdateMacWindow(WindowToWindowPtr(other.get()));
  EXPECT_NE(ColorAt(5, 5), 0xFF0000u);
  HandleUpdateMacWindow(WindowToWindowPtr(window));
  EXPECT_EQ(ColorAt(5, 5), 0xFF0000u);
  RuntimeCloseWindow(other.get());
  button->Close();
}
}  // namespace
}  // namespace qz
