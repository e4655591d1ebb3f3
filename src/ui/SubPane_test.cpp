#include "ui/SubPane.h"

#include <gtest/gtest.h>

#include <functional>
#include <optional>
#include <string>

#include "controls/RuntimeControl.h"
#include "platform/display/Display.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
std::string log;

struct Part : SubPane {
  Part(SubPane* owner, const char* name, const Rect& bounds, int32_t page = 0)
      : SubPane(owner, page, bounds), name(name) {}
  ~Part() override { log += "~" + name + " "; }
  bool HoldsOthers() const override { return true; }
  void LostFocus() override {
    log += name + " lost ";
    if (onLostFocus) onLostFocus();
  }
  const std::string name;
  std::function<void()> onLostFocus;
};

class Panes : public testing::Test {
 protected:
  void SetUp() override {
    InstallEventQueue();
    SetDisplay(NewMemoryDisplay(400, 300));
    window = new Window("Letter", {50, 50, 250, 350}, Window::kDocument);
    log.clear();
  }
  void TearDown() override {
    if (window) window->Close();
    SetDisplay(nullptr);
  }
  Window* window;
};

TEST_F(Panes, LieInTheLastContainerThatEnclosesThem) {
  auto* outer = new Part(window, "outer", {10, 10, 100, 200});
  auto* inner = new Part(window, "inner", {10, 10, 90, 190});
  auto* page = new Part(window, "page", {0, 0, 200, 300}, 2);
  auto* button = new Part(window, "button", {20, 20, 40, 100});
  auto* wide = new Part(window, "wide", {20, 20, 40, 195});
  auto* other = new Part(outer, "other", {150, 0, 160, 10});
  EXPECT_EQ(inner->GetParent(), outer);
  EXPECT_EQ(page->GetParent(), window);
  EXPECT_EQ(button->GetParent(), inner);
  EXPECT_EQ(wide->GetParent(), outer);
  EXPECT_EQ(other->GetParent(), outer);
  EXPECT_EQ(window->Panes(), (std::vector<SubPane*>{outer, inner, page, button, wide}));
  EXPECT_TRUE(outer->Contains(button, true));
  EXPECT_FALSE(outer->Contains(button, false));

  inner->OrphanChildren();
  EXPECT_EQ(button->GetParent(), outer);
  EXPECT_EQ(window->Panes().size(), 5u);
  outer->Close();  // its children first, from the last one
  EXPECT_EQ(log, "~button ~other ~wide ~inner ~outer ");
}

TEST_F(Panes, LiveWhileTheyAreHeld) {
  auto* box = new Part(window, "box", {10, 10, 100, 200});
  auto* button = new Part(window, "button", {20, 20, 40, 100});
  {
    Hold hold(button);
    button->Close();
    button->Close();
    EXPECT_EQ(log, "");
    EXPECT_TRUE(hold.IsClosing());
  }
  EXPECT_EQ(log, "~button ");
  button = new Part(window, "button", {20, 20, 40, 100});
  log.clear();
  std::optional<Hold> alone(std::vector<SubPane*>{button});
  window->Close();
  window = nullptr;
  EXPECT_EQ(log, "~box ");  // which the button lay in
  EXPECT_EQ(button->GetParent(), nullptr);
  EXPECT_EQ(button->GetWindow(), nullptr);
  button->InvalidatePane();
  alone.reset();
  EXPECT_EQ(log, "~box ~button ");
  (void)box;
}

TEST_F(Panes, CloseEachOtherWhileTheyAreHidden) {
  auto* box = new Part(window, "box", {10, 10, 100, 200});
  auto* field = new Part(window, "field", {20, 20, 40, 100});
  auto* next = new Part(window, "next", {50, 20, 60, 100});
  SetFocusPane(field);
  field->onLostFocus = [&] {
    next->Close();
    box->Close();
  };
  box->ShowPane(false);
  EXPECT_EQ(log, "field lost ~next ~field ~box ");
  EXPECT_EQ(GetFocusPane(), nullptr);
}

TEST_F(Panes, KeepTheLastWishOfAHandlerThatTheyRun) {
  auto* box = new Part(window, "box", {10, 10, 100, 200});
  auto* field = new Part(window, "field", {20, 20, 40, 100});
  auto* next = new Part(window, "next", {50, 20, 60, 100});
  for (const bool hides : {true, false}) {
    SetFocusPane(field);
    field->onLostFocus = [&] { box->HandleAction(hides ? SubPane::kShow : SubPane::kEnable); };
    log.clear();
    box->HandleAction(hides ? SubPane::kHide : SubPane::kDisable);
    EXPECT_EQ(log, "field lost ");
    for (Part* each : {box, field, next}) EXPECT_TRUE(each->IsShown() && each->IsEnabled()) << each->name << hides;
  }
}

TEST_F(Panes, FollowTheirContainer) {
  RuntimeControl controls[4] = {};
  auto* box = new Part(window, "box", {10, 10, 110, 210});
  const char* const locks[] = {"left top", "right", "left right top bottom", "bottom right"};
  std::vector<Part*> parts;
  for (int i = 0; i < 4; ++i) {
    const std::string lock = locks[i];
    auto has = [&](const char* edge) -> uint8_t { return lock.find(edge) != lock.npos; };
    controls[i].lockLeft = has("left"), controls[i].lockRight = has("right");
    controls[i].lockTop = has("top"), controls[i].lockBottom = has("bottom");
    parts.push_back(new Part(box, locks[i], {20, 20, 40, 60}));
    parts[i]->SetRunControl(&controls[i]);
  }
  box->ResizePane({10, 10, 130, 250});
  EXPECT_EQ(parts[0]->Bounds(), (Rect{20, 20, 40, 60}));
  EXPECT_EQ(parts[1]->Bounds(), (Rect{20, 60, 40, 100}));
  EXPECT_EQ(parts[2]->Bounds(), (Rect{20, 20, 60, 100}));
  EXPECT_EQ(parts[3]->Bounds(), (Rect{40, 60, 60, 100}));
  EXPECT_EQ(controls[3].bounds, parts[3]->Bounds());
  box->ResizePane({15, 30, 115, 230});
  for (Part* each : parts) EXPECT_EQ(each->Bounds(), (Rect{25, 40, 45, 80})) << each->name;
  box->Close();
}

TEST_F(Panes, AllHearThatTheMouseHasLeft) {
  struct Touched : Part {
    using Part::Part;
    void HandleMouseEnter() override { log += "+" + name + " "; }
    void HandleMouseExit() override { log += "-" + name + " "; }
  };
  auto* list = new Touched(window, "list", {0, 0, 100, 100});
  auto* group = new Touched(window, "group", {100, 0, 200, 100});
  auto* button = new Touched(window, "button", {10, 10, 30, 30});
  new Touched(list, "arrow", {0, 0, 100, 50});  // the list's own
  auto moveTo = [&](int x, int y) {
    window->HandleMouseMove(x, y);
    return std::exchange(log, {});
  };
  EXPECT_EQ(moveTo(20, 20), "+list +arrow +button ");
  button->MovePane({110, 10, 130, 30});
  button->FindNewEmbedder(true, true);
  EXPECT_EQ(button->GetParent(), group);
  EXPECT_EQ(moveTo(20, 20), "-button ") << "it jumped away from the mouse";
  EXPECT_EQ(moveTo(20, 120), "-arrow -list +group +button ");
  group->EnablePane(false);
  EXPECT_EQ(moveTo(20, 120), "-group -button ");
}

TEST_F(Panes, ShowWithTheirPageAndContainer) {
  auto* box = new Part(window, "box", {10, 10, 110, 210});
  auto* button = new Part(window, "button", {20, 20, 40, 100});
  auto* onPage = new Part(window, "on page", {20, 20, 40, 100}, 2);
  box->ShowPane(false);
  EXPECT_FALSE(button->IsShown());
  button->ShowPane(true);  // not in a hidden container
  EXPECT_FALSE(button->IsShown());
  box->ShowPane(true);
  EXPECT_TRUE(button->IsShown());
  onPage->SetTabPanelVisible(false);
  onPage->ShowPane(false);
  onPage->ShowPane(true);  // only a wish
  EXPECT_FALSE(onPage->IsShown());
  onPage->SetTabPanelVisible(true);
  EXPECT_TRUE(onPage->IsShown());
  box->EnablePane(false);
  button->EnablePane(true);
  EXPECT_FALSE(button->IsEnabled());
}
}  // namespace
}  // namespace qz
