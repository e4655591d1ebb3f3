// A push button in the library's own dialogs. Those in applications' windows leave the keys to others; this one takes
// them, so that every question can be answered without a mouse: Space and Return press it, and the arrows go on to the
// next one. The character behind the "&" of its caption has a line below it, and presses it from anywhere in the dialog
// where it types nothing.
#pragma once
#include <functional>

#include "ui/SubPane.h"

namespace qz {
class DialogButton final : public SubPane {
 public:
  DialogButton(SubPane* owner, const Rect& bounds, const string& caption, std::function<void()> pressed);

  void SetCaption(const string& caption);
  void SetDefault() { isDefault_ = true; }  // Return presses it, unless another button has the keys
  void SetCancel() { isCancel_ = true; }    // Escape does
  bool PressIfMarked(char32_t character);

  void Redraw(Graphics& graphics) override;
  bool AcceptFocus() const override { return true; }
  void GainedFocus() override { ShowWhatReturnPresses(); }
  void LostFocus() override { ShowWhatReturnPresses(); }
  bool HandleClick(int x, int y, int modifiers) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  bool HandleKeyPress(char character, int key, int modifiers) override;
  SubPane* GetDefaultPane() override { return isDefault_ ? this : nullptr; }
  SubPane* GetCancelPane() override { return isCancel_ ? this : nullptr; }
  void TriggerPane() override;

 private:
  bool IsPressedByReturn() const;
  void ShowWhatReturnPresses();
  void ShowPressed(bool isPressed);

  const std::function<void()> pressed_;
  string label_;
  uint32_t mark_ = 0;  // 0: none
  bool isDefault_ = false, isCancel_ = false, isShownPressed_ = false;
};
}  // namespace qz
