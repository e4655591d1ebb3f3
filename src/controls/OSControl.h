// The pane of a control of the system: it shows one of platform/toolbox/Controls.h. Most of the library's controls are
// such panes, or have one as their worker.
//
//   class Bell : public OSControl {
//    public:
//     Bell(SubPane* owner, const Rect& bounds) : OSControl(owner, 0, bounds, {.procID = kPushButtonProc}, "Ring") {}
//     void Clicked() override { Beep(); }
//   };
#pragma once
#include "platform/toolbox/Controls.h"
#include "ui/SubPane.h"

namespace qz {
TextStyle ToStyle(const FontStructure& font);  // as the controls of the system take it
const FontStructure& GetDefaultControlFont();  // of controls that are made without one; borrowed

class OSControl : public SubPane, private ControlOwner {
 public:
  // Of the spec: the kind, the values and their range. The rest comes from the others.
  OSControl(SubPane* owner, int32_t tabPanelIndex, const Rect& bounds, ControlSpec spec, const string& title = {},
            const FontStructure& font = GetDefaultControlFont());
  ~OSControl() override;

  ControlRef getControlHandle();  // where the pane is now

  int32_t GetValue() const { return GetControlValue(control_); }
  int32_t GetMinimum() const { return GetControlMinimum(control_); }
  int32_t GetMaximum() const { return GetControlMaximum(control_); }
  virtual void SetValue(int32_t value) { SetControlValue(control_, value); }
  virtual void SetMinimum(int32_t minimum) { SetControlMinimum(control_, minimum); }
  virtual void SetMaximum(int32_t maximum) { SetControlMaximum(control_, maximum); }

  string getTitle() const;  // as it is drawn, without markers for mnemonics
  void setTitle(const string& title);
  void setFont(const FontStructure& font);

  void Redraw(Graphics& graphics) override;
  bool HandleClick(int x, int y, int modifiers) override;
  bool HandleAction(int32_t action) override;
  void EnablePane(bool enable) override;

 protected:
  // The mouse is down on the part, until it is released.
  virtual void TrackControl(int part, int x, int y, int modifiers);
  virtual void Clicked() {}
  // True: the click belongs to the application. Then MouseUp ends it, where the mouse is then, and Clicked isn't
  // called.
  virtual bool MouseDown(int /*x*/, int /*y*/) { return false; }
  virtual void MouseUp(int /*x*/, int /*y*/) {}

  void UpdateControlState();  // hilite and look, as the pane's own state is

 private:
  void ControlChanged() override;
  void ShowControl() override { Refresh(); }
  Point MouseOverControl() override;
  Point CornerOnScreen() override { return ToGlobal({}); }

  const ControlRef control_;
  bool looksActive_ = true;
};
}  // namespace qz
