#include "controls/CheckBox.h"

#include <algorithm>
#include <utility>

#include "controls/OSControl.h"
#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/ThreedControl.h"
#include "strings/captions.h"

namespace qz {
namespace {
// What both looks have in common: the box among the window's panes, and its delegate.
template <class Look>
class BoxWorker : public Look {
 public:
  template <class... Arguments>
  explicit BoxWorker(CheckBoxDelegate* delegate, CheckBox* owner, ControlProc kind, Arguments&&... arguments)
      : Look(owner, owner->TabPanelIndex(), owner->Bounds(), std::forward<Arguments>(arguments)...),
        delegate_(delegate),
        kind_(kind) {}

  bool IsRadioButton() const { return kind_ == kRadioButtonProc; }
  virtual int Value() const = 0;
  void Set(int value) {
    Hold hold(this);
    Show(value);
    if (IsRadioButton() && Value()) RadioBehaviour(Owner());
    if (delegate_ && !hold.IsClosing()) delegate_->CheckBoxChanged(Owner());
  }

 protected:
  virtual void Show(int value) = 0;
  void Clicked() override { Set(IsRadioButton() || !Value()); }
  CheckBox* Owner() const { return static_cast<CheckBox*>(this->GetOwner()); }

  CheckBoxDelegate* const delegate_;
  const ControlProc kind_;
};

class OSCheckBox final : public BoxWorker<OSControl> {
 public:
  OSCheckBox(CheckBoxDelegate* delegate, const FontStructure& font, CheckBox* owner, ControlProc kind,
             const string& title, int value)
      : BoxWorker(delegate, owner, kind, ControlSpec{.procID = kind, .value = value}, title, font) {}
  int Value() const override { return GetValue(); }

 private:
  void Show(int value) override { SetValue(value); }
  bool MouseDown(int x, int y) override {
    return delegate_ && delegate_->CheckBoxMouseDown(Owner(), x - Bounds().left, y - Bounds().top);
  }
  void MouseUp(int x, int y) override {
    if (delegate_) delegate_->CheckBoxMouseUp(Owner(), x - Bounds().left, y - Bounds().top);
  }
};

class ThreedCheckBox final : public BoxWorker<ThreedControl> {
 public:
  ThreedCheckBox(CheckBoxDelegate* delegate, const FontStructure& font, CheckBox* owner, ControlProc kind,
                 const string& title, int value)
      : BoxWorker(delegate, owner, kind, title, font), value_(std::clamp(value, 0, 2)) {}
  int Value() const override { return value_; }

  void Redraw(Graphics& graphics) override {
    const DrawingState before = graphics.State();
    const Rect label = DrawThreedMark(graphics, Bounds(), IsRadioButton() ? ThreedMark::kRadio : ThreedMark::kCheck,
                                      value_, {.pressed = IsPressed(), .enabled = IsEnabled()});
    graphics.RGBForeColor(ToRGBColor(IsEnabled() ? 0 : 0x888888));
    DrawTitle(graphics, label, false);
    graphics.SetState(before);
  }

 private:
  void Show(int value) override {
    value = std::clamp(value, 0, 2);
    if (std::exchange(value_, value) != value) InvalidatePane();
  }
  int value_;
};

template <class Worker>
class BoxContainer final : public CheckBox {
 public:
  BoxContainer(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
               const Rect& bounds, ControlProc kind, const string& caption, int value)
      : CheckBox(owner, tabPanelIndex, bounds),
        worker_(new Worker(delegate, font, this, kind, StripAmpersand(caption), value)) {
    SetWorkerPane(worker_);
  }
  void setValue(int value) override { worker_->Set(value); }
  int getValue() const override { return worker_->Value(); }
  void setTitle(const string& caption) override { worker_->setTitle(StripAmpersand(caption)); }
  void setFont(const FontStructure& font) override { worker_->setFont(font); }
  void ResetRadio() override {
    if (worker_->IsRadioButton()) worker_->Set(0);
  }

 private:
  Worker* const worker_;
};

CheckBox* New(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
              const Rect& bounds, ControlProc kind, const string& caption, int value) {
  if (RuntimeThreed())
    return new BoxContainer<ThreedCheckBox>(delegate, font, owner, tabPanelIndex, bounds, kind, caption, value);
  return new BoxContainer<OSCheckBox>(delegate, font, owner, tabPanelIndex, bounds, kind, caption, value);
}
}  // namespace

CheckBox* newCheckBox(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, const string& caption, int value) {
  return New(delegate, font, owner, tabPanelIndex, bounds, kCheckBoxProc, caption, value);
}
CheckBox* newRadioButton(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                         const Rect& bounds, const string& caption, int value) {
  return New(delegate, font, owner, tabPanelIndex, bounds, kRadioButtonProc, caption, value);
}
}  // namespace qz
