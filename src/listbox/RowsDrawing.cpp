// How a list is drawn, and what of it has to be drawn again.
#include "controls/DisclosureTriangle.h"
#include "listbox/CellEditor.h"
#include "listbox/CellPainter.h"
#include "platform/toolbox/Palette.h"
#include "platform/toolbox/Theme.h"
#include "ui/eventLayer.h"

namespace qz {
Rect RuntimeListbox::UpdateBounds() const {
  const Rect& bounds = Bounds();
  return {ToCoordinate(bounds.top - kFocusRing), ToCoordinate(bounds.left - kFocusRing),
          ToCoordinate(bounds.bottom + kFocusRing), ToCoordinate(bounds.right + kFocusRing)};
}

void RuntimeListbox::VisibilityChanged(bool visible) {
  if (!visible) picture_.reset();  // it takes much memory
  NuListbox::VisibilityChanged(visible);
}

void RuntimeListbox::InvalidateCell(int32_t row, int32_t column) {
  if (picture_) picture_->Forget(row, column);
  if (row < 0) return InvalidateContent();
  const Rect content = GetContentRect();
  const int64_t below = int64_t{row} - GetScrollRow();  // the first one in sight
  if (below < 0 || below > (content.bottom - content.top) / GetRowHeight()) return;
  const CellArea cell = GetCellArea(row, std::max(column, 0));
  InvalidateInContent(SectRect({ToCoordinate(cell.top), column < 0 ? content.left : ToCoordinate(cell.left),
                                ToCoordinate(cell.bottom), column < 0 ? content.right : ToCoordinate(cell.right)},
                               content));
}

// What the handlers that paint set themselves is drawn, but doesn't call them once more: that might have no end.
void RuntimeListbox::CellChanged(int32_t row, int32_t column) {
  InvalidateCell(row, paintsCells_ && !IsPainting() ? -1 : column);
}

// Without such handlers only the pictures of rows, in column 0, may have been drawn into.
void RuntimeListbox::ForgetDrawing() {
  if (picture_ && !IsPainting()) picture_->Forget(-1, paintsCells_ ? -1 : 0);
  NuListbox::ForgetDrawing();
}

void RuntimeListbox::InvalidateRowAndAllAfter(int32_t row) {
  --row;  // it shares an edge with the next one, which is another one now
  if (picture_) picture_->ForgetFrom(row);
  InvalidateContent();
}

void RuntimeListbox::Redraw(Graphics& graphics) {
  Hold hold(this);
  BeginRedraw();
  if (editor_) editor_->Follow();
  if (!owner_ || !graphics.BeginDrawing()) return;
  const bool isOnWindow = graphics.OwnerPane() == this;
  if (!isOnWindow || !DrawThroughPicture(graphics)) {
    Painter painter(*this, false);
    GraphicsClipSaver clip(graphics);
    for (int32_t row = painter.FirstRow(); row < painter.EndOfRows() && !hold.IsClosing(); ++row)
      if (!painter.DrawRow(graphics, row, painter.Edges().InSight())) return;
  }
  if (hold.IsClosing()) return;
  if (isOnWindow) DrawDropMarker(graphics);
  const DrawingState before = graphics.State();
  graphics.RGBForeColor(ToRGBColor(theme::kLine));
  graphics.FrameRect(Bounds());
  graphics.SetState(before);
  if (isOnWindow && owner_->useFocusRing && GetFocusPane() == this && graphics.BeginDrawing())
    DrawThemeFocusRing(Bounds());
}

bool RuntimeListbox::DrawThroughPicture(Graphics& window) {
  Painter painter(*this, true);
  const Rect& content = painter.Content();
  if (EmptyRect(content) || !window.BeginDrawing()) return true;
  const int width = content.right - content.left, height = content.bottom - content.top;
  if (!picture_ || !picture_->IsFor(width, height, painter.RowHeight()))
    picture_ = RowsPicture::Make(width, height, painter.RowHeight(), GetPort());
  const std::shared_ptr<RowsPicture> picture = picture_;  // a handler may bring another one about
  if (!picture) return false;
  picture->Follow(painter.Edges());

  // A triangle that is followed looks different each time, also the first time that it no longer is.
  const Rect busy = triangle_ ? triangle_->BusyPlace() : Rect();
  if (busyRow_ >= 0) picture->Forget(busyRow_, 0);
  busyRow_ = EmptyRect(busy) ? -1 : painter.FirstRow() + (busy.top - content.top) / painter.RowHeight();
  if (busyRow_ >= 0) picture->Forget(busyRow_, 0);

  const ColumnEdges::Parts inSight = painter.Edges().InSight();
  for (int32_t row = painter.FirstRow(); row < painter.EndOfRows(); ++row) {
    RowsPicture::Row& place = picture->Find(row, painter.LookOf(row));
    const ColumnEdges::Parts missing = inSight & ~place.drawn;
    if (missing.none()) continue;
    place.drawn |= missing;  // now: a handler may ask for it once more
    if (!painter.DrawRow(picture->DrawAt(row, content.left, painter.TopOf(row)), row, missing)) return true;
  }
  if (window.BeginDrawing()) picture->CopyTo(GetPort(), content, painter.FirstRow());
  return true;
}
}  // namespace qz
