// Check boxes and radio buttons, as windows see them. The language's classes are RuntimeCheckBox.h and
// RuntimeRadioButton.h.
//
//   struct Wishes : CheckBoxDelegate {
//     void CheckBoxChanged(CheckBox* box) override { ... box->getValue() ... }
//   };
//   CheckBox* box = newCheckBox(&wishes, font, window, 0, bounds, "With &milk", 0);
#pragma once
#include "controls/DataControlBinding.h"
#include "controls/OSControl.h"

namespace qz {
class CheckBox;

// Hears what becomes of one, which it may close.
class CheckBoxDelegate {
 public:
  virtual void CheckBoxChanged(CheckBox*) {}  // its value has been set, perhaps to the same

 protected:
  ~CheckBoxDelegate() = default;
};

class CheckBox final : public OSControl {
 public:
  // The delegate isn't owned, and outlives the box; null: nobody hears of it.
  CheckBox(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
           const Rect& bounds, ControlProc kind, const string& caption, int value);

  void setValue(int value);  // 0 or 1; in the older look also 2, neither of them
  int getValue() const { return GetValue(); }

  void Redraw(Graphics& graphics) override;
  bool IsRadioButton() const override { return kind_ == kRadioButtonProc; }
  void ResetRadio() override;

  DataControlBinding binding;  // of a check box

 private:
  void Clicked() override { setValue(IsRadioButton() || !getValue()); }
  void HoldMouse(int x, int y) override { ShowHeld(x, y); }

  CheckBoxDelegate* const delegate_;
  const ControlProc kind_;
};

CheckBox* newCheckBox(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, const string& caption, int value);
// One that turns on turns the others of its group off, of which each is told before it.
CheckBox* newRadioButton(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                         const Rect& bounds, const string& caption, int value);
}  // namespace qz
