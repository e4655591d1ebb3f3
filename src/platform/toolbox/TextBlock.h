// A text of several lines, in one style: its paragraphs, each broken into lines that aren't too long.
//
//   const TextBlock text("Letter\rA longer explanation", kThemeLabel, 300);
//   text.Draw(x, y);  // into the current port; Width() x Height() points
#pragma once
#include <memory>
#include <string_view>
#include <vector>

#include "platform/toolbox/TextLayout.h"

namespace qz {
class TextBlock {
 public:
  TextBlock(std::string_view text, const TextStyle& style, int mostWidth);  // UTF-8; lines end with CR, LF or both

  int Width() const { return static_cast<int>((width_ + 0xFFFF) >> 16); }
  int Height() const { return static_cast<int>((height_ + 0xFFFF) >> 16); }
  void Draw(int x, int y) const;  // its top left corner there

 private:
  struct Line {
    TextLayout* layout;
    TextRange range;
    TextBounds bounds;
  };
  std::vector<std::unique_ptr<TextLayout>> paragraphs_;
  std::vector<Line> lines_;
  Fixed width_ = 0, height_ = 0;
};
}  // namespace qz
