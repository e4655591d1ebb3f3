// A field of one line in a dialog, for a name or a number. What an application shows its users are the edit fields.
#pragma once
#include <functional>

#include "platform/toolbox/TextLayout.h"
#include "ui/SubPane.h"

namespace qz {
class TextLine final : public SubPane {
 public:
  TextLine(SubPane* owner, const Rect& bounds);

  string Text() const;                        // in UTF-8
  void SetText(const string& text);           // the caret comes to its end
  void Select(uint32_t start, uint32_t end);  // in UTF-16 units
  void SelectAll() { Select(0, UINT32_MAX); }
  std::function<void()> changed;  // by the user

  void Redraw(Graphics& graphics) override;
  bool AcceptFocus() const override { return true; }
  void GainedFocus() override;
  void LostFocus() override { InvalidatePane(); }
  void TabbedInto() override { SelectAll(); }
  void FocusIdle() override;
  Clock::Span NextIdle() const override { return blinksAt_; }
  bool HandleClick(int x, int y, int modifiers) override;
  void HandleMouseDrag(int x, int y) override;
  bool HandleUnicodeInput(char32_t character, int key, int modifiers) override;
  bool HandleCmdKeyPress(char character, int key, int modifiers) override;

 private:
  uint32_t Start() const { return std::min(caret_, anchor_); }
  uint32_t End() const { return std::max(caret_, anchor_); }
  uint32_t Length() const { return static_cast<uint32_t>(layout_.Text().size()); }
  uint32_t OffsetAt(int x);
  uint32_t Beside(int direction, TextStep step);  // of the caret, as one sees it: -1 is to the left
  void MoveTo(uint32_t offset, bool extends);
  void Replace(uint32_t start, uint32_t end, std::u16string_view text);  // as the user does
  void ShowCaret();
  void Copy() const;
  void Paste();

  TextLayout layout_;
  uint32_t caret_ = 0, anchor_ = 0;  // what is selected lies between them
  int scrolled_ = 0;                 // points
  bool isCaretSeen_ = true;
  Clock::Span blinksAt_{};
};
}  // namespace qz
