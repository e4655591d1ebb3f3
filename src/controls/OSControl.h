// The pane of a control of the system: it shows one of platform/toolbox/Controls.h. Most of the library's controls are
// such panes.
//
//   class Bell : public OSControl {
//    public:
//     Bell(SubPane* owner, const Rect& bounds) : OSControl(owner, 0, bounds, {.procID = kPushButtonProc}, "&Ring") {}
//     void Clicked() override { Beep(); }
//   };
//
// In the older look (ThreedControl.h) it keeps its control, but subclasses draw themselves.
#pragma once
#include "controls/ClickablePane.h"
#include "platform/toolbox/Controls.h"

namespace qz {
TextStyle ToStyle(const FontStructure& font);  // as the controls of the system take it
const FontStructure& GetDefaultControlFont();  // of controls that are made without one; borrowed

void DrawControlIntoGraphics(Graphics& graphics, ControlRef control);  // where it is

class OSControl : public ClickablePane, private ControlOwner {
 public:
  // Of the spec: the kind, the values and their range. The rest comes from the others. Without a kind the pane shows no
  // such control: then it has no value, title or font either.
  OSControl(SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, ControlSpec spec = {},
            const string& caption = {}, const FontStructure& font = GetDefaultControlFont());
  ~OSControl() override;

  ControlRef getControlHandle();  // where the pane is now; null: there is none

  int32_t GetValue() const { return GetControlValue(control_); }
  int32_t GetMinimum() const { return GetControlMinimum(control_); }
  int32_t GetMaximum() const { return GetControlMaximum(control_); }
  virtual void SetValue(int32_t value) { SetControlValue(control_, value); }
  virtual void SetMinimum(int32_t minimum) { SetControlMinimum(control_, minimum); }
  virtual void SetMaximum(int32_t maximum) { SetControlMaximum(control_, maximum); }

  string getTitle() const;               // as it is drawn
  void setTitle(const string& caption);  // in which "&" marks the mnemonic; it is dropped
  virtual void setFont(const FontStructure& font);

  void Redraw(Graphics& graphics) override;
  bool HandleAction(int32_t action) override;
  void EnablePane(bool enable) override;

 protected:
  virtual void Clicked() {}
  void UpdateControlState();  // hilite and look, as the pane's own state is
  bool IsPressed() const { return GetControlHilite(control_) == kButtonPart; }

  void DrawTitle(Graphics& graphics, const Rect& bounds, bool isCentered);  // of the older look

  bool CanPress(int x, int y) override;
  void Press(int x, int y, int modifiers) override;  // Clicked follows, where it is released on the same part
  void ShowHeld(int x, int y);                       // pressed until it is released, with HandleMouseUp at the end

 private:
  void ControlChanged() override;
  void ShowControl() override;
  Point MouseOverControl() override;
  Point CornerOnScreen() override { return ToGlobal({}); }

  const ControlRef control_;
  FontStructure font_{};  // its name is owned
  bool looksActive_ = true;
};
}  // namespace qz
