// Draws the cells of a list, in the window's coordinates: into the picture that the list keeps, or onto a page.
//
// It goes by where everything was when it was made. The application's handlers may change that, and what the rows hold;
// the list is then drawn again.
#pragma once
#include "listbox/RowsPicture.h"
#include "listbox/events.h"

namespace qz {
class RuntimeListbox::Painter {
 public:
  // hasWholeRows: also what of them is cut off above and below.
  Painter(RuntimeListbox& list, bool hasWholeRows);
  ~Painter() { --list_.painters_; }
  Painter(const Painter&) = delete;
  Painter& operator=(const Painter&) = delete;

  int32_t FirstRow() const { return firstRow_; }
  int32_t EndOfRows() const;  // behind the last one in sight, which may be beyond the list's own
  int32_t TopOf(int32_t row) const { return content_.top + (row - firstRow_) * height_; }
  const Rect& Content() const { return content_; }
  int32_t RowHeight() const { return height_; }
  const ColumnEdges& Edges() const { return columns_; }

  // How a row looks besides what it holds.
  enum Look : uint8_t { kSelected = 1, kHasKeys = 2, kEnabled = 4 };
  uint8_t LookOf(int32_t row) const;

  // Those parts of it. False: the list is closing.
  [[nodiscard]] bool DrawRow(Graphics& graphics, int32_t row, const ColumnEdges::Parts& parts);

 private:
  struct Cell {
    int32_t row;
    int column;
    CellArea area;
    Rect seen;  // what of it can be
    uint8_t look;
    std::optional<string> bound{};  // the text that a provider has there; none: none, or the list has its own rows
  };
  void Clip(Graphics& graphics, const Rect& rect) const;
  void DrawBackground(Graphics& graphics, const Cell& cell) const;
  void DrawContent(Graphics& graphics, const Cell& cell) const;
  void DrawText(Graphics& graphics, const Cell& cell, const CellArea& place) const;

  // ---- CellBorders.cpp ----

  struct Borders;  // around the cells of a row
  void DrawBorders(Graphics& graphics, int32_t row, const ColumnEdges::Parts& parts) const;

  RuntimeListbox& list_;
  const Rect content_, limits_;  // limits_: where it draws
  const int32_t firstRow_, height_;
  const ColumnEdges columns_;
  const bool paintsBackgrounds_, paintsTexts_;  // the application may
  const string decimal_;                        // what parts a number's whole part from the rest
};
}  // namespace qz
