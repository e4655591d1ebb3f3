/*
 * Drives check boxes and radio buttons with one pane class, told apart by the ControlProc it is
 * made with. A click, a group's reset and a caller's change all end in setValue, which stores the
 * value, lets a radio button turn its group off and tells the delegate last. Drawing falls to
 * OSControl unless RuntimeThreed() holds.
 */
#include "controls/CheckBox.h"

#include "controls/ThreedControl.h"
#include "graphics/Graphics.h"
#include "qzruntime/controls/ThreedControl.h"

namespace qz {
CheckBox::CheckBox(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                   const Rect& bounds, ControlProc kind, const string& caption, int value)
    : OSControl(owner, tabPanelIndex, bounds, {.procID = kind, .value = value, .maximum = RuntimeThreed() ? 2 : 1},
                caption, font),
      delegate_(delegate),
      kind_(kind) {}

void CheckBox::setValue(int value) {
  // The group's handlers, run from RadioBehaviour, may close this box, so the hold is asked before
  // the delegate hears.
  Hold hold(this);
  SetValue(value);
  // Turning off skips this, which keeps ResetRadio's setValue(0) from going round the group again.
  if (IsRadioButton() && getValue()) RadioBehaviour(this);
  if (delegate_ && !hold.IsClosing()) delegate_->CheckBoxChanged(this);
}

void CheckBox::ResetRadio() {
  if (IsRadioButton()) setValue(0);
}

void CheckBox::Redraw(Graphics& graphics) {
  if (!RuntimeThreed()) return OSControl::Redraw(graphics);
  // Put back at the end, since the text colour changes below.
  const DrawingState before = graphics.State();
  const Rect label = DrawThreedMark(graphics, Bounds(), IsRadioButton() ? ThreedMark::kRadio : ThreedMark::kCheck,
                                    getValue(), {.pressed = IsPressed(), .enabled = IsEnabled()});
  graphics.RGBForeColor(ToRGBColor(IsEnabled() ? 0 : 0x888888));
  DrawTitle(graphics, label, false);
  graphics.SetState(before);
}

CheckBox* newCheckBox(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, const string& caption, int value) {
  return new CheckBox(delegate, font, owner, tabPanelIndex, bounds, kCheckBoxProc, caption, value);
}
CheckBox* newRadioButton(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                         const Rect& bounds, const string& caption, int value) {
  return new CheckBox(delegate, font, owner, tabPanelIndex, bounds, kRadioButtonProc, caption, value);
}
}  // namespace qz
