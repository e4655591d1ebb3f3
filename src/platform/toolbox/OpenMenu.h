// One menu on the screen. Places are those of the screen.
#pragma once
#include <memory>

#include "platform/drawing/Port.h"
#include "platform/toolbox/Menus.h"
#include "platform/toolbox/ThemeMenus.h"

namespace qz {
class OpenMenu {
 public:
  enum class Side : uint8_t {
    kBelow,   // or above, where there is no room
    kBeside,  // at the right, or at the left
    kOver     // the item there, with its text over the text of a pop-up button
  };
  OpenMenu(MenuRef menu, const Rect& owner, Side side, size_t item = 0);

  const MenuRef& Menu() const { return menu_; }
  const Rect& Place() const { return place_; }
  bool Contains(Point at) const { return PtInRect(at, place_); }
  std::optional<size_t> ItemAt(Point at) const;  // also one that can't be chosen
  Rect ItemPlace(size_t item) const;
  bool CanChoose(size_t item) const;

  std::optional<size_t> Selected() const { return selected_; }
  void Select(std::optional<size_t> item);
  void Reveal(size_t item);
  // The next one that can be chosen, round the end, and that fits; nothing: there is none.
  std::optional<size_t> Next(std::optional<size_t> from, int step, const std::function<bool(size_t)>& fits) const;

  // Where a long menu goes on: -1 above, 1 below; 0: the point is on neither arrow, or the menu ends there.
  int ArrowAt(Point at) const;
  void Scroll(int rows);

 private:
  int Length() const { return tops_.back(); }
  int RowsHeight() const { return rows_.bottom - rows_.top; }
  void Draw();
  void DrawItem(size_t item);
  void ScrollTo(int top);
  void InPort(const std::function<void()>& draw);

  MenuRef menu_;
  theme::MenuColumns columns_;
  std::vector<int> tops_;  // of the items, and the end of the last one
  Rect place_{};
  Rect rows_{};  // where they are seen, within the frame
  int scrolled_ = 0;
  std::optional<size_t> selected_;
  std::unique_ptr<Frame> frame_;
  GrafPort port_;
};
}  // namespace qz
