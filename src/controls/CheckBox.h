// Check boxes and radio buttons, as windows see them. The language's classes are RuntimeCheckBox.h and
// RuntimeRadioButton.h.
//
//   struct Wishes : CheckBoxDelegate {
//     void CheckBoxChanged(CheckBox* box) override { ... box->getValue() ... }
//   };
//   CheckBox* box = newCheckBox(&wishes, font, window, 0, bounds, "With &milk", 0);
//
// As a push button, each is a pair of panes: this one lies in the window, and the worker inside it draws and follows
// the mouse.
#pragma once
#include "controls/DataControlBinding.h"
#include "ui/SubPane.h"

namespace qz {
class CheckBox;

// Hears what becomes of one. Places are counted from its corner. It may close it.
class CheckBoxDelegate {
 public:
  virtual void CheckBoxChanged(CheckBox*) {}  // its value has been set, perhaps to the same
  // True: the click is its own. CheckBoxMouseUp ends it, and the value stays.
  virtual bool CheckBoxMouseDown(CheckBox*, int /*x*/, int /*y*/) { return false; }
  virtual void CheckBoxMouseUp(CheckBox*, int /*x*/, int /*y*/) {}

 protected:
  ~CheckBoxDelegate() = default;
};

class CheckBox : public SubPane {
 public:
  using SubPane::SubPane;
  virtual void setValue(int value) = 0;  // 0 or 1; in the older look also 2, neither of them
  virtual int getValue() const = 0;
  virtual void setTitle(const string& caption) = 0;
  virtual void setFont(const FontStructure& font) = 0;

  DataControlBinding binding{DataAwareControl::kCheckBox};  // of a check box
};

// The delegate isn't owned, and outlives the box; null: nobody hears of it. In the caption, "&" marks the mnemonic.
CheckBox* newCheckBox(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                      const Rect& bounds, const string& caption, int value);
// One that turns on turns the others of its group off, of which each is told before it.
CheckBox* newRadioButton(CheckBoxDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
                         const Rect& bounds, const string& caption, int value);
}  // namespace qz
