/*
 * Shows a pane's help tag once a second has passed since ShowBalloonHelp last named it, provided
 * the application is in front, and hides it when the pane dies, changes its help or gives way to
 * another or none.
 */
#include "ui/helptags.h"

#include "platform/toolbox/HelpTags.h"
#include "runtime/backgroundTask.h"
#include "ui/application.h"

namespace qz {
namespace {
class Waiting : public BackgroundTask {
 public:
  Waiting() : BackgroundTask(6) {}
  bool NeedsWakeUps() const override { return pane && !isShown; }
  void PerformTask() override {
    constexpr Clock::Span kRest = std::chrono::seconds(1);
    if (isShown && !pane) Forget();  // it has died
    if (!NeedsWakeUps() || Clock::Now() - since < kRest || !IsApplicationForeground()) return;
    isShown = true;
    ShowHelpTag(GetGlobalMouse(), pane->HelpTag().GetUTF8String().Bytes());
  }
  void Forget() {
    pane = nullptr;
    if (std::exchange(isShown, false)) HideHelpTag();
  }

  WeakPointer<SubPane> pane;
  Clock::Span since{};  // when the mouse moved last
  bool isShown = false;
};
Waiting* waiting;  // once a pane had a text
}  // namespace

void ShowBalloonHelp(SubPane* pane) {
  if (!pane) {
    if (waiting) waiting->Forget();
    return;
  }
  if (!waiting) waiting = new Waiting;
  // Movement within the same pane leaves a visible tag alone; only a different pane hides it and
  // begins a new wait.
  if (waiting->pane != pane) waiting->Forget();
  waiting->pane = pane;
  waiting->since = Clock::Now();
}

void BalloonHelpChanged(SubPane* pane) {
  if (waiting && waiting->pane == pane) waiting->Forget();
}
}  // namespace qz
