#include "controls/ProgressBar.h"

#include <algorithm>

#include "controls/OSControl.h"
#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "platform/toolbox/Windows.h"
#include "qzruntime/controls/ThreedControl.h"
#include "runtime/backgroundTask.h"
#include "ui/ClassLib/window.h"
#include "ui/eventLayer.h"

namespace qz {
class ProgressBar::Ticker final : public BackgroundTask {
 public:
  explicit Ticker(ProgressBar& bar) : BackgroundTask(10), bar_(bar) {}
  bool NeedsWakeUps() const override {
    const Window* window = bar_.GetWindow();
    return bar_.maximum_ == 0 && bar_.IsShown() && window && IsWindowVisible(window->Ref()) &&
           !IsWindowCollapsed(window->Ref());
  }
  void PerformTask() override {
    if (!NeedsWakeUps()) return;
    bar_.phase_ = (bar_.phase_ + 1) % kBusyPhases;
    bar_.ShowState();
    bar_.Refresh();
  }

 private:
  ProgressBar& bar_;
};

ProgressBar::ProgressBar(ProgressBarDelegate* delegate, SubPane* owner, int32_t tabPanelIndex, const Rect& bounds,
                         int32_t value, int32_t maximum)
    : SubPane(owner, tabPanelIndex, bounds), delegate_(delegate), value_(value), maximum_(maximum) {
  if (!RuntimeThreed()) SetWorkerPane(bar_ = new OSControl(this, tabPanelIndex, bounds, {.procID = kProgressBarProc}));
  ShowState();
}
ProgressBar::~ProgressBar() = default;

void ProgressBar::ShowState() {
  if ((maximum_ <= 0) != !!ticker_) ticker_ = ticker_ ? nullptr : std::make_unique<Ticker>(*this);
  if (!bar_) return InvalidatePane();
  SetControlData(bar_->getControlHandle(), 0, "busy"_type, maximum_ <= 0 ? phase_ : -1);
  if (maximum_ <= 0) return;
  bar_->SetMaximum(maximum_);
  bar_->SetValue(value_);
}

void ProgressBar::SetValue(int32_t value) {
  if (std::exchange(value_, value) != value) ShowState();
}
void ProgressBar::SetMaximum(int32_t maximum) {
  if (std::exchange(maximum_, maximum) != maximum) ShowState();
}

int ProgressBar::CalcBarPos() const {
  return static_cast<int>(int64_t{std::clamp(value_, 0, maximum_)} * (Width() - 3) / maximum_);
}
void ProgressBar::Redraw(Graphics& graphics) {
  if (bar_) return;
  const DrawingState before = graphics.State();
  if (maximum_ > 0)
    DrawThreedProgressBar(graphics, Bounds(), CalcBarPos());
  else
    DrawThreedBusyBar(graphics, Bounds(), 4 * phase_);
  graphics.SetState(before);
}

bool ProgressBar::HandleClick(int x, int y, int) {
  if (!delegate_) return false;
  Hold hold(this);
  const bool isTaken = delegate_->ProgressBarMouseDown(this, x - Bounds().left, y - Bounds().top);
  if (hold.IsClosing()) return true;
  if (isTaken) CaptureMouse(this);
  return isTaken;
}
void ProgressBar::HandleMouseDrag(int x, int y) {
  if (delegate_) delegate_->ProgressBarMouseDrag(this, x - Bounds().left, y - Bounds().top);
}
void ProgressBar::HandleMouseUp(int x, int y) {
  if (delegate_) delegate_->ProgressBarMouseUp(this, x - Bounds().left, y - Bounds().top);
}
}  // namespace qz
