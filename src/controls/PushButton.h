// Push buttons, as windows see them. The language's class is RuntimePushButton.h.
//
//   struct Answer : PushButtonDelegate {
//     void PushButtonClicked(PushButton*) override { ... }
//   };
//   PushButton* button = newPushButton(&answer, font, window, 0, bounds, "&OK");
//   button->setDefault(true);
//
// A button is a pair of panes: this one lies in the window, and the worker inside it draws and follows the mouse.
#pragma once
#include "ui/SubPane.h"

namespace qz {
class PushButton;

// Hears what becomes of a button. Places are counted from the button's corner. It may close the button.
class PushButtonDelegate {
 public:
  virtual void PushButtonClicked(PushButton*) {}
  // True: the click is its own. PushButtonMouseUp ends it, and there is no PushButtonClicked.
  virtual bool PushButtonMouseDown(PushButton*, int /*x*/, int /*y*/) { return false; }
  virtual void PushButtonMouseUp(PushButton*, int /*x*/, int /*y*/) {}

 protected:
  ~PushButtonDelegate() = default;
};

class PushButton : public SubPane {
 public:
  using SubPane::SubPane;
  virtual void setDefault(bool isDefault) = 0;  // Return presses it
  virtual void setCancel(bool isCancel) = 0;    // Escape does
  virtual void PressButton() = 0;               // shows it pressed for a tenth of a second, and is a click
  virtual void setTitle(const string& caption) = 0;
  virtual void setFont(const FontStructure& font) = 0;
};

// The delegate isn't owned, and outlives the button; null: nobody hears of it. In the caption, "&" marks the mnemonic.
PushButton* newPushButton(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner,
                          int32_t tabPanelIndex, const Rect& bounds, const string& caption);
}  // namespace qz
