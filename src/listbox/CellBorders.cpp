// The lines between the cells of a list. Two cells share each edge, and the heavier of their borders is drawn; where
// neither has one, the list's own grid.
#include <algorithm>

#include "listbox/CellPainter.h"
#include "platform/toolbox/Palette.h"
#include "qzruntime/listbox/ListboxControl.h"

namespace qz {
namespace {
struct Edge {
  int32_t style = 0;
  bool isGrid = false;
  // How far it reaches to both sides: upwards or to the left, and downwards or to the right.
  int Before() const {
    return style == kBorderDoubleThinSolid ? 2 : style >= kBorderThinDotted && style <= kBorderThickSolid;
  }
  int Behind() const { return style == kBorderThickSolid || style == kBorderDoubleThinSolid; }
};
}  // namespace

struct RuntimeListbox::Painter::Borders {
  // What three rows hold in each column; null: nothing. The row in question is the middle one.
  std::array<std::array<const CellEntry*, Columns::kMost + 2>, 3> cells{};
  int32_t row, gridAcross, gridDown;
  bool hasAny = false;

  Borders(const RuntimeListbox& list, int32_t row)
      : row(row), gridAcross(list.owner_->gridLinesHorizontal), gridDown(list.owner_->gridLinesVertical) {
    hasAny = std::max(gridAcross, gridDown) >= kBorderThinDotted;
    for (int i = 0; i < 3; ++i) {
      const int32_t number = row - 1 + i;
      if (number < 0 || number >= list.GetRowCount()) continue;
      const RowEntry* entry = list.FindEntry(number);
      for (const CellEntry* cell = entry ? entry->cells : nullptr; cell; cell = cell->next) {
        if (cell->column >= Columns::kMost) continue;
        cells[i][cell->column + 1] = cell;
        hasAny |= std::ranges::any_of(cell->borders, [](int32_t style) { return style >= kBorderThinDotted; });
      }
    }
  }

  int32_t StyleOf(int at, int column, CellEntry::Border side) const {
    const CellEntry* cell = at >= 0 && at < 3 ? cells[at][column + 1] : nullptr;
    return cell ? cell->borders[side] : 0;
  }
  static Edge Heavier(int32_t one, int32_t other, int32_t grid) {
    const int32_t own = std::max(one, other);
    return own ? Edge{own, false} : Edge{grid, true};
  }
  // Left of the column, in the row above (0), this one (1) or the one below. The list's own left edge has none.
  Edge LeftOf(int at, int column) const {
    if (column <= 0) return {};
    return Heavier(StyleOf(at, column - 1, CellEntry::kRight), StyleOf(at, column, CellEntry::kLeft), gridDown);
  }
  // Above this row (1) or the one below (2). Nor has its upper edge.
  Edge Above(int at, int column) const {
    if (row - 1 + at <= 0) return {};
    return Heavier(StyleOf(at - 1, column, CellEntry::kBottom), StyleOf(at, column, CellEntry::kTop), gridAcross);
  }
};

void RuntimeListbox::Painter::DrawBorders(Graphics& graphics, int32_t row, const ColumnEdges::Parts& parts) const {
  const Borders borders(list_, row);
  if (!borders.hasAny) return;
  const int32_t top = TopOf(row), bottom = top + height_;
  const int64_t downTheList = int64_t{row} * height_ - top;  // dots keep their places when the list is scrolled

  // One edge, as far as it lies within that part of a cell.
  auto draw = [&](const Edge& edge, bool isUpright, int32_t at, const Rect& within) {
    if (!edge.Before()) return;
    graphics.RGBForeColor(ToRGBColor(edge.isGrid ? theme::kLine : theme::kText));
    const int32_t first = at - edge.Before(), end = at + edge.Behind();
    auto fill = [&](int32_t from, int32_t to) {
      Rect line = within;
      (isUpright ? line.left : line.top) = ToCoordinate(std::max<int32_t>(from, isUpright ? within.left : within.top));
      (isUpright ? line.right : line.bottom) =
          ToCoordinate(std::min<int32_t>(to, isUpright ? within.right : within.bottom));
      if (EmptyRect(line)) return;
      if (edge.style != kBorderThinDotted) return graphics.FillRect(line);
      for (int v = line.top; v < line.bottom; ++v)
        for (int h = line.left; h < line.right; ++h)
          if (!((h - content_.left - columns_.edges[0] + v + downTheList) & 1)) graphics.FillRect(RectAt(h, v, 1, 1));
    };
    if (edge.style != kBorderDoubleThinSolid) return fill(first, end);
    fill(first, first + 1);
    fill(end - 1, end);
  };

  for (int part = 0; part <= ColumnEdges::kRest; ++part) {
    if (!parts[part]) continue;
    const int column = std::min(part, columns_.count);
    const bool isRest = part == ColumnEdges::kRest;  // the last column's right edge reaches into it
    const auto span = columns_.Of(part);
    const int32_t left = content_.left + span.left, right = content_.left + span.right;
    const Rect cell =
        SectRect({ToCoordinate(top), ToCoordinate(left), ToCoordinate(bottom), ToCoordinate(right)}, limits_);
    if (EmptyRect(cell)) continue;
    draw(borders.LeftOf(1, column), true, left, cell);
    if (!isRest) {
      draw(borders.LeftOf(1, column + 1), true, right, cell);
      draw(borders.Above(1, column), false, top, cell);
      draw(borders.Above(2, column), false, bottom, cell);
    }
    // Where two edges of other cells meet at a corner of this one, their ends reach into it.
    for (const bool isBelow : {false, true}) {
      for (const bool isRight : {false, true}) {
        if (isRight && isRest) continue;
        const Edge upright = borders.LeftOf(isBelow ? 2 : 0, column + isRight);
        const Edge level = borders.Above(1 + isBelow, column + (isRight ? 1 : -1));
        const int width = isRight ? upright.Before() : upright.Behind(),
                  height = isBelow ? level.Before() : level.Behind();
        if (!width || !height) continue;
        const int32_t h = isRight ? right : left, v = isBelow ? bottom : top;
        const Rect corner = SectRect(RectAt(isRight ? h - width : h, isBelow ? v - height : v, width, height), cell);
        draw(upright, true, h, corner);
        draw(level, false, v, corner);
      }
    }
  }
}
}  // namespace qz
