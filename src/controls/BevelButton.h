// Buttons that belong to other controls: the headings of a list's columns and the arrow of a combo box; and plain ones,
// which can stay down.
//
//   struct Table : BevelButtonDelegate {
//     void BevelButtonClicked(BevelButton* heading) override {
//       for (BevelButton* each : headings)
//         if (each != heading) each->setValue(0);
//       heading->setValue(1);                         of the column that is sorted already: turns the order round
//       Sort(heading->sortDirection);
//     }
//   };
#pragma once
#include "controls/ClickablePane.h"
#include "platform/toolbox/Controls.h"

namespace qz {
class BevelButton;

// Hears what becomes of a button, which it may close. Places are those of the window's content.
class BevelButtonDelegate {
 public:
  virtual void BevelButtonDown(BevelButton*) {}                       // the mouse is down on it
  virtual void BevelButtonClicked(BevelButton*) {}                    // and was released on it
  virtual void BevelMouseDrag(BevelButton*, int /*x*/, int /*y*/) {}  // in between, wherever it is

 protected:
  ~BevelButtonDelegate() = default;
};

enum BevelButtonType {
  kBevelButtonStandard,
  kBevelButtonListHeader,
  kBevelButtonComboArrow,
  kBevelButtonAquaVariant  // with round corners
};

class BevelButton final : public ClickablePane {
 public:
  enum Alignment : int32_t { kDefault, kLeft, kCenter, kRight, kDecimal };  // as a list's columns have them

  // The delegate isn't owned, and outlives the button; null: nobody hears of it.
  BevelButton(BevelButtonDelegate* delegate, const FontStructure& font, SubPane* parent, int32_t tabPanelIndex,
              const Rect& bounds, const string& title, BevelButtonType type);
  ~BevelButton() override;

  void setTitle(const string& title);
  void setFont(const FontStructure& font);
  void setIcon(const CGImageRef& icon);                        // only plain ones show it; null: none
  void SetTextAlignment(Alignment alignment, int32_t offset);  // moved to the right by so much

  // Other than 0: it stays down; the list is sorted by that column. Setting 1 again turns the sort direction round.
  int32_t getValue() const { return value_; }
  void setValue(int32_t value);
  int32_t sortDirection = 1;  // 1: upwards, -1: downwards, 0: shows none

  bool IsHovered() const { return isHovered_; }

  void Redraw(Graphics& graphics) override;
  void HandleMouseDrag(int x, int y) override;
  void HandleMouseUp(int x, int y) override;
  void HandleMouseEnter() override;
  void HandleMouseExit() override;
  bool HandleAction(int32_t action) override;

 private:
  bool CanPress(int x, int y) override { return PtInRect({ToCoordinate(y), ToCoordinate(x)}, Bounds()); }
  void Press(int x, int y, int modifiers) override;
  void ShowPressed(bool isPressed);
  Rect ShownPart() const;
  void DrawBody(Graphics& graphics, bool titleFits);
  void DrawInRelief(Graphics& graphics, bool titleFits);  // the older look
  void DrawTitle(Graphics& graphics);

  BevelButtonDelegate* const delegate_;
  const BevelButtonType type_;
  const bool isThreed_;
  const ControlRef control_;  // that draws a plain one; null: another one
  string title_;
  FontStructure font_{};  // its name is owned
  int32_t value_ = 0;
  Alignment alignment_ = kDefault;
  int32_t offset_ = 0;
  bool isPressed_ = false, isHovered_ = false;
};
}  // namespace qz
