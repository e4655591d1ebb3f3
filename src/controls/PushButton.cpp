#include "controls/PushButton.h"

#include <utility>

#include "controls/OSControl.h"
#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "platform/wait.h"
#include "qzruntime/controls/ThreedControl.h"
#include "strings/captions.h"

namespace qz {
namespace {
constexpr Clock::Span kShownPressed = std::chrono::milliseconds(100);

// What both looks have in common: the button among the window's panes, and its delegate.
template <class Look>
class ButtonWorker : public Look {
 public:
  template <class... Arguments>
  explicit ButtonWorker(PushButtonDelegate* delegate, PushButton* owner, Arguments&&... arguments)
      : Look(owner, owner->TabPanelIndex(), owner->Bounds(), std::forward<Arguments>(arguments)...),
        delegate_(delegate) {}

  void SetCancel(bool isCancel) { isCancel_ = isCancel; }
  SubPane* GetDefaultPane() override { return isDefault_ ? this : nullptr; }
  SubPane* GetCancelPane() override { return isCancel_ ? this : nullptr; }

  void TriggerPane() override {
    if (!this->IsEnabled()) return;
    Hold hold(this);
    const Clock::Span until = Clock::Now() + kShownPressed;
    ShowPressed(true);
    SleepUntil(until);
    ShowPressed(false);
    if (!hold.IsClosing()) Clicked();
  }

 protected:
  virtual void ShowPressed(bool isPressed) = 0;  // at once
  void Clicked() override {
    if (delegate_) delegate_->PushButtonClicked(Owner());
  }
  PushButton* Owner() const { return static_cast<PushButton*>(this->GetOwner()); }

  PushButtonDelegate* const delegate_;
  bool isDefault_ = false, isCancel_ = false;
};

class OSPushButton final : public ButtonWorker<OSControl> {
 public:
  OSPushButton(PushButtonDelegate* delegate, const FontStructure& font, PushButton* owner, const string& title)
      : ButtonWorker(delegate, owner, ControlSpec{.procID = kPushButtonProc}, title, font) {}

  void SetDefault(bool isDefault) {
    isDefault_ = isDefault;
    SetControlData(getControlHandle(), kButtonPart, "dflt"_type, isDefault);
  }

 private:
  void ShowPressed(bool isPressed) override {
    isPressed ? HiliteControl(getControlHandle(), kButtonPart) : UpdateControlState();
    Refresh();
  }
  bool MouseDown(int x, int y) override {
    return delegate_ && delegate_->PushButtonMouseDown(Owner(), x - Bounds().left, y - Bounds().top);
  }
  void MouseUp(int x, int y) override {
    if (delegate_) delegate_->PushButtonMouseUp(Owner(), x - Bounds().left, y - Bounds().top);
  }
};

class ThreedButton final : public ButtonWorker<ThreedControl> {
 public:
  ThreedButton(PushButtonDelegate* delegate, const FontStructure& font, PushButton* owner, const string& title)
      : ButtonWorker(delegate, owner, title, font) {}

  void SetDefault(bool isDefault) {
    isDefault_ = isDefault;
    InvalidatePane();
  }

  void Redraw(Graphics& graphics) override {
    const DrawingState before = graphics.State();
    DrawThreedButton(graphics, Bounds(), {.pressed = IsPressed(), .isDefault = isDefault_, .enabled = IsEnabled()});
    graphics.RGBForeColor(ToRGBColor(IsPressed() ? 0xFFFFFF : IsEnabled() ? 0 : 0x888888));
    DrawTitle(graphics, Bounds());
    graphics.SetState(before);
  }

 private:
  void ShowPressed(bool isPressed) override { ThreedControl::ShowPressed(isPressed); }
};

template <class Worker>
class ButtonContainer final : public PushButton {
 public:
  ButtonContainer(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                  const Rect& bounds, const string& caption)
      : PushButton(owner, tabPanelIndex, bounds), worker_(new Worker(delegate, font, this, StripAmpersand(caption))) {
    SetWorkerPane(worker_);
  }
  void setDefault(bool isDefault) override { worker_->SetDefault(isDefault); }
  void setCancel(bool isCancel) override { worker_->SetCancel(isCancel); }
  void PressButton() override { worker_->TriggerPane(); }
  void setTitle(const string& caption) override { worker_->setTitle(StripAmpersand(caption)); }
  void setFont(const FontStructure& font) override { worker_->setFont(font); }

 private:
  Worker* const worker_;
};
}  // namespace

PushButton* newPushButton(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner,
                          int32_t tabPanelIndex, const Rect& bounds, const string& caption) {
  if (RuntimeThreed()) return new ButtonContainer<ThreedButton>(delegate, font, owner, tabPanelIndex, bounds, caption);
  return new ButtonContainer<OSPushButton>(delegate, font, owner, tabPanelIndex, bounds, caption);
}
}  // namespace qz
