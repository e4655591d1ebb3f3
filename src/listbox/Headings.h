// The row of headings above a list. A click on one sorts the list, and by the edges between them its user resizes the
// columns. They are children of the list, which hands its clicks on to them.
#pragma once
#include <vector>

#include "controls/BevelButton.h"

namespace qz {
class CommonListbox;

class Headings final : BevelButtonDelegate {
 public:
  explicit Headings(CommonListbox& list) : list_(list) {}
  ~Headings();
  Headings(const Headings&) = delete;
  Headings& operator=(const Headings&) = delete;

  void SetFont(const FontStructure& font);
  void Mark();    // something about the columns has changed
  void Adjust();  // if so

  // Places are those of the window's content.
  bool HandleClick(int x, int y, int modifiers);  // false: there is none
  bool ChangeCursor(int x, int y);                // false: it isn't there

 private:
  class Resizing;  // the press that drags an edge
  void BevelButtonClicked(BevelButton* button) override;
  int32_t RightEdge(int column) const;
  int ResizedAt(int x) const;  // the column whose edge is there; -1: none that can be moved
  bool IsInRow(int x, int y) const;

  CommonListbox& list_;
  std::vector<BevelButton*> buttons_;  // of the columns, and one that fills the rest of the row
  FontStructure font_{};               // its name is owned
  bool isDue_ = true;
};
}  // namespace qz
