// What travels by the mouse: texts that are dragged, and the primary selection.
#include "text/AtsuEditControl.h"
#include "ui/Drag.h"
#include "ui/DragItem.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr OSType kText = "utxt"_type, kStyles = "ustl"_type;
}

// ---- Drags ----

void AtsuEditControl::BeginTextDrag() {
  constexpr uint32_t kShown = 60;  // characters
  const uint32_t start = edit_.SelStart(), end = edit_.SelEnd();
  const uint32_t cut = std::min(edit_.CharBehind(start + kShown), end);
  string label = edit_.GetTextString(static_cast<int32_t>(start), static_cast<int32_t>(cut), kUTF8);
  if (cut < end) label += string("\u2026", kUTF8);
  StartDrag(this, edit_.GetSelection(kind_.isStyled, true), label);
}

// By itself. All else that it accepts is for the application.
bool AtsuEditControl::TakesText(const Drag& drag) {
  return IsEnabled() && !edit_.IsReadOnly() && (drag.Data().Has(kText) || drag.Data().Has("TEXT"_type)) &&
         !BringsFiles(*this, drag);
}

SubPane* AtsuEditControl::FindDropRecipient(int x, int y, const Drag& drag) {
  return TakesText(drag) ? this : EditControl::FindDropRecipient(x, y, drag);
}

Rect AtsuEditControl::DropHighlight(const Drag& drag) {  // the caret shows where a text would go
  const Rect& bounds = Bounds();
  return TakesText(drag) ? Rect{} : RectAt(bounds.left - 1, bounds.top - 1, Width() + 2, Height() + 2);
}

// It is called again and again. Near an edge the text scrolls.
void AtsuEditControl::HandleDragOver(int x, int y, const Drag& drag) {
  if (!TakesText(drag)) return;
  constexpr int kEdge = 12;
  constexpr Clock::Span kPeriod = std::chrono::milliseconds(60);
  const Point at = InText(x, y);
  auto beyond = [](int place, int room) { return place < kEdge ? -kEdge : place > room - kEdge ? kEdge : 0; };
  const Rect& bounds = edit_.Bounds();
  const int dh = beyond(at.h, bounds.right - bounds.left);
  const int dv = isMultiline_ ? beyond(at.v, bounds.bottom - bounds.top) : 0;
  if ((dh || dv) && Clock::Now() - scrolledAt_ >= kPeriod) {
    scrolledAt_ = Clock::Now();
    if (edit_.MakeCharPosVisible(edit_.CharPosAtXY(at.h + dh, at.v + dv))) return ShowChanges();
  }
  DrawCaret([&] { edit_.HandleDragTrack(at.h, at.v, drag.Data()); });
}

void AtsuEditControl::HandleDragLeave() {
  DrawCaret([&] { edit_.CancelDragDrop(); });
}

bool AtsuEditControl::HandleDrop(int x, int y, const Drag& drag) {
  if (!TakesText(drag)) return EditControl::HandleDrop(x, y, drag);
  Hold hold(this);
  const UserActs acts(*this);
  HandleDragLeave();
  SetFocus();  // first: the delegate may show another text then
  if (hold.IsClosing()) return false;
  const Point at = InText(x, y);
  const UserEdit::Step step(edit_);
  bool isTaken = false;
  Act([&] { isTaken = edit_.HandleDragDrop(at.h, at.v, drag.Data(), drag.Copies(), kind_.isStyled); });
  return isTaken;
}

void AtsuEditControl::DrawCaret(const std::function<void()>& draw) {
  SelectPane();
  const Region clip = GetClip();
  SetClip(Region(GetVisibleUpdateBounds()));
  draw();
  SetClip(clip);
}

// ---- The primary selection ----

Scrap AtsuEditControl::Selected() const { return edit_.IsPassword() ? Scrap() : edit_.GetSelection(kind_.isStyled); }

// The text is read when somebody wants it, and so is always what is selected then.
void AtsuEditControl::OfferSelection() {
  if (press_ == Press::kSelecting || std::exchange(offeredAt_, edit_.SelChangeCount()) == edit_.SelChangeCount())
    return;
  if (!HasSelection() || edit_.IsPassword() || GetFocusPane() != this) return;
  offered_ = std::make_shared<Scrap>();
  Scrap scrap;
  for (OSType flavor : {kText, kStyles}) {
    scrap.Put(flavor, [pane = WeakPointer<AtsuEditControl>(this), kept = offered_, flavor] {
      return (pane && kept->All().empty() ? pane->Selected() : *kept).Get(flavor);
    });
  }
  SetScrap(scrap, Exchange::kPrimary);
}

// Before a click takes the selection away: it can still be pasted, unless something else has been selected since. No
// other click waits for the copy of a very long one.
void AtsuEditControl::KeepOffered(bool isPasting) {
  constexpr int32_t kQuicklyCopied = 500'000;
  const bool isLive = offered_.use_count() > 1 && offered_->All().empty();
  if (isLive && (isPasting || GetSelLength() < kQuicklyCopied)) *offered_ = Selected();
}

bool AtsuEditControl::HandleMiddleClick(int x, int y, int modifiers) {
  return IsEnabled() && IsInText(x, y) && HandleClick(x, y, modifiers);
}

void AtsuEditControl::PasteSelected(int x, int y) {
  Hold hold(this);
  SetFocus();  // first, as for a drop
  if (hold.IsClosing()) return;
  const Point at = InText(x, y);
  Act([&] { edit_.PasteAt(at.h, at.v, kind_.isStyled, CurrentScrap(Exchange::kPrimary)); });
}
}  // namespace qz
