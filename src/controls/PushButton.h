// Push buttons, as windows see them. The language's class is RuntimePushButton.h.
//
//   struct Answer : PushButtonDelegate {
//     void PushButtonClicked(PushButton*) override { ... }
//   };
//   PushButton* button = newPushButton(&answer, font, window, 0, bounds, "&OK");
//   button->setDefault(true);
#pragma once
#include "controls/OSControl.h"

namespace qz {
class PushButton;

// Hears of clicks. It may close the button.
class PushButtonDelegate {
 public:
  virtual void PushButtonClicked(PushButton*) {}

 protected:
  ~PushButtonDelegate() = default;
};

class PushButton final : public OSControl {
 public:
  // The delegate isn't owned, and outlives the button; null: nobody hears of it.
  PushButton(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner, int32_t tabPanelIndex,
             const Rect& bounds, const string& caption);

  void setDefault(bool isDefault);                         // Return presses it
  void setCancel(bool isCancel) { isCancel_ = isCancel; }  // Escape does
  void PressButton();                                      // shows it pressed for a tenth of a second, and is a click

  void Redraw(Graphics& graphics) override;
  Rect UpdateBounds() const override;
  SubPane* GetDefaultPane() override { return isDefault_ ? this : OSControl::GetDefaultPane(); }
  SubPane* GetCancelPane() override { return isCancel_ ? this : OSControl::GetCancelPane(); }
  void TriggerPane() override { PressButton(); }

 private:
  void Clicked() override;
  void HoldMouse(int x, int y) override { ShowHeld(x, y); }

  PushButtonDelegate* const delegate_;
  bool isDefault_ = false, isCancel_ = false;
};

PushButton* newPushButton(PushButtonDelegate* delegate, const FontStructure& font, SubPane* owner,
                          int32_t tabPanelIndex, const Rect& bounds, const string& caption);
}  // namespace qz
