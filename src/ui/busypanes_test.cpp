// Panes whose handlers do at random what applications do at the worst moment: close the pane that comes next, the
// parent or themselves, move the focus and the mouse, handle further events inside their own. QZ_SEED=<number> repeats
// one run.
#include <gtest/gtest.h>

#include <algorithm>
#include <map>
#include <random>
#include <string>

#include "platform/display/Display.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/application/yielding.h"
#include "support/InChild.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
// Fill brings the panes and frames back up to these numbers before each pass, as the handlers keep
// closing them.
constexpr size_t kPanes = 12, kFrames = 3;
// Handlers nested this deep only count their call and do nothing more.
constexpr int kPasses = 3000, kDeepest = 12;

std::mt19937 numbers;
// Not for 0, which would divide by zero; AnyPane therefore tests for an empty list first.
int Random(size_t below) { return static_cast<int>(numbers() % below); }

class BusyPane;
// Not owned: the constructor enters a pane and the destructor takes it out.
std::vector<BusyPane*> panes;  // that live
std::vector<std::unique_ptr<Frame>> frames;
std::map<std::string, int> calls;
int depth;

void DoAnything(BusyPane* self);

class BusyPane : public SubPane {
 public:
  BusyPane() { panes.push_back(this); }
  ~BusyPane() override {
    LoseReferences();
    // Out of the list before Handle runs, so that AnyPane can't choose this half destroyed pane;
    // null for self keeps Close from it as well.
    std::erase(panes, this);
    Handle("end", nullptr);  // its fields may release objects, whose destructors do what they like
  }

  bool HandleKeyPress(char, int, int) override { return Handle("key", this); }
  bool HandleCmdKeyPress(char, int, int) override { return Handle("command", this); }
  void GainedFocus() override {
    // Checked before Handle, which may move the focus on or destroy this pane.
    EXPECT_EQ(GetFocusPane(), this);
    Handle("gained", this);
  }
  void LostFocus() override {
    EXPECT_NE(GetFocusPane(), this);
    Handle("lost", this);
  }
  void FocusIdle() override { Handle("idle", this); }
  void HandleMouseDrag(int, int) override {
    EXPECT_FALSE(dragging_) << "a drag inside a drag";
    dragging_ = true;
    // The handler may destroy this pane, and then dragging_ must not be written any more.
    WeakPointer<BusyPane> self = this;
    Handle("drag", this);
    if (self) self->dragging_ = false;
  }
  void HandleMouseUp(int, int) override { Handle("up", this); }
  Point ToLocal(Point global) const override { return global; }

 private:
  // Static, and self isn't touched after DoAnything, which may have destroyed it. The random
  // answer lets a key count as handled or not.
  static bool Handle(const char* name, BusyPane* self) {
    ++calls[name];
    if (depth < kDeepest) {
      ++depth;
      DoAnything(self);
      --depth;
    }
    return Random(2);
  }
  bool dragging_ = false;
};

BusyPane* AnyPane() { return panes.empty() ? nullptr : panes[static_cast<size_t>(Random(panes.size()))]; }

void Close(SubPane* pane) {
  if (pane) pane->Close();
}

void PostInput() {
  const int x = Random(400), y = Random(300);
  // Random(3) is 0 one time in three, and then Control is held.
  const uint32_t held = Random(3) ? 0u : Input::kControl;
  switch (Random(6)) {
    case 0:
      return OpenedDisplay()->Post({.kind = Input::kDown, .x = x, .y = y});
    case 1:
      return OpenedDisplay()->Post({.kind = Input::kUp, .x = x, .y = y});
    case 2:
      return OpenedDisplay()->Post({.kind = Input::kMove, .x = x, .y = y});
    case 3:
      return OpenedDisplay()->Post({.kind = Input::kKeyUp, .held = held, .key = 'a'});
    default:
      return OpenedDisplay()->Post({.kind = Input::kKey, .held = held, .key = 'a', .text = "a"});
  }
}

// Self: the pane whose handler this is, or null.
void DoAnything(BusyPane* self) {
  // 8 to 11 go to the default, so a third of the draws post new input.
  switch (Random(12)) {
    case 0:
      Close(AnyPane());
      break;
    case 1:
      Close(self);
      break;
    case 2:
      if (self) Close(self->GetParent());
      break;
    case 3:
      // One frame is left at least.
      if (frames.size() > 1) frames.erase(frames.begin() + Random(frames.size()));
      break;
    case 4:
    case 5:
      // One time in five nobody gets the focus.
      SetFocusPane(Random(5) ? AnyPane() : nullptr);
      break;
    case 6:
      CaptureMouse(Random(5) ? AnyPane() : nullptr);
      break;
    case 7:
    case 8:
      RuntimeDoEvents(nullptr, -1);
      break;
    default:
      PostInput();
  }
}

void Fill() {
  while (panes.size() < kPanes) {
    // Chosen before the new pane exists, which enters itself in the list and could otherwise
    // become its own parent.
    BusyPane* parent = Random(2) ? AnyPane() : nullptr;
    auto* pane = new BusyPane;
    if (parent) parent->AddChild(pane);
  }
  while (frames.size() < kFrames) {
    frames.push_back(OpenedDisplay()->MakeFrame({.bounds = {Random(200), Random(200), 150, 100}}));
    frames.back()->Show(true);
  }
}

void RunPasses(uint32_t seed) {
  numbers.seed(seed);
  RuntimeInit();
  // PostInput draws its points from the same 400 by 300.
  SetDisplay(NewMemoryDisplay(400, 300));
  auto click = [](EventRecord* event, intptr_t) {  // in the place of the windows, which bring the mouse to their panes
    if (event->what == kMouseDown && !panes.empty()) CaptureMouse(AnyPane());
    if (event->what != kNullEvent) DoAnything(nullptr);
  };
  InstallNativeEventFilter(click, 0);
  for (int pass = 0; pass < kPasses; ++pass) {
    Fill();
    PostInput();
    RuntimeDoEvents(nullptr, -1);
  }
  // From here Handle only counts, so closing the rest sets off no further random work.
  depth = kDeepest;
  while (!panes.empty()) panes.back()->Close();
  frames.clear();
  // 3000 / 100: a handler that ran 30 times or less was hardly tested, and a run without it would
  // prove little.
  for (const char* each : {"key", "command", "gained", "lost", "idle", "drag", "up", "end"})
    EXPECT_GT(calls[each], kPasses / 100) << each;
}

TEST(BusyPanes, BreakNothing) { RunSeeds(RunPasses); }
}  // namespace
}  // namespace qz
