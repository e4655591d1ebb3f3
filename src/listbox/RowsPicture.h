// What a list keeps of its rows as they were drawn last, so that only what looks different is drawn again.
//
// Each row has a place in the picture for as long as it is in sight; one that comes into view takes that of one that
// has gone. So scrolling by rows moves no pixels, and a row that was cut off at the lower edge is whole already.
#pragma once
#include <array>
#include <bitset>
#include <memory>
#include <vector>

#include "graphics/Graphics.h"
#include "listbox/Columns.h"

namespace qz {
// The columns as they lie in the list's content, from its left edge on. The last part is what is right of them all.
struct ColumnEdges {
  using Parts = std::bitset<Columns::kMost + 1>;
  static constexpr int kRest = Columns::kMost;

  ColumnEdges() = default;
  ColumnEdges(const Columns& columns, int32_t scrolled, int32_t width);

  struct Span {
    int32_t left, right;
  };
  Span Of(int part) const { return part >= count ? Span{edges[count], width} : Span{edges[part], edges[part + 1]}; }
  Span Seen(int part) const;  // empty: nothing of it
  Parts InSight() const;

  std::array<int32_t, Columns::kMost + 1> edges{};
  int count = 0;
  int32_t width = 0;  // of the content
};

class RowsPicture final : public Pane {
 public:
  // For so much content, in rows of that height. It shares the scale of the port, to which it is copied. Null without
  // memory.
  static std::shared_ptr<RowsPicture> Make(int width, int height, int32_t rowHeight, GrafPtr port);
  bool IsFor(int width, int height, int32_t rowHeight) const {
    return width == Width() && height == height_ && rowHeight == rowHeight_;
  }

  struct Row {
    int32_t number = -1;
    uint8_t look = 0;  // whoever draws knows what it means
    ColumnEdges::Parts drawn;
  };
  // Its place now. What is drawn in it changes with its number and its look.
  Row& Find(int32_t number, uint8_t look);
  void Forget(int32_t row, int32_t column);  // -1: every one
  void ForgetFrom(int32_t row);              // and all below it

  void Follow(const ColumnEdges& columns);  // before the rows are drawn: moves what has only moved
  // To draw a row with, as if its top left corner were there.
  Graphics& DrawAt(int32_t number, int left, int top);
  void CopyTo(GrafPtr port, const Rect& content, int32_t firstRow);

 private:
  RowsPicture(GWorld world, int height, int32_t rowHeight);
  void EstablishDrawingSurface() override { SetPort(world_.get()); }
  size_t PlaceOf(int32_t number) const { return static_cast<size_t>(number) % rows_.size(); }

  const GWorld world_;
  const int height_;
  const int32_t rowHeight_;
  std::vector<Row> rows_;
  ColumnEdges columns_;
  Graphics graphics_{this};
};
}  // namespace qz
