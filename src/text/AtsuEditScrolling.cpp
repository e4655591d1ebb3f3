#include <algorithm>

#include "text/AtsuEdit.h"

namespace qz {
namespace {
int32_t Width(const Rect& rect) { return rect.right - rect.left; }
int32_t Height(const Rect& rect) { return rect.bottom - rect.top; }
constexpr int32_t kFarthest = 1 << 29;
constexpr int32_t kBesideCaret = 40;        // how far inside it comes to stand, when the text scrolls for it
constexpr int32_t kWidestWrapped = 31'999;  // a text that wraps further out scrolls sideways
}  // namespace

// ---- Bounds and wrapping ----

void AtsuEdit::SetBounds(const Rect& bounds) {
  if (bounds == bounds_) return;
  const bool hasSameSize = Width(bounds) == Width(bounds_) && Height(bounds) == Height(bounds_);
  bounds_ = bounds;
  if (!hasSameSize) SetWrapWidth(wrapWidth_);
}

void AtsuEdit::SetBordered(bool bordered) {
  bordered_ = bordered;
  UpdateLook();
}

void AtsuEdit::SetPasswordMode(bool on) {
  password_ = on;
  UpdateLook();
}

void AtsuEdit::SetWrapWidth(int32_t width) {
  wrapWidth_ = std::max(width, 0);
  UpdateLook();
  if (wrapWidth_ != kNoWrap) return;
  const int32_t most = Room() - Width(bounds_);
  const Alignment alignment = GetAlignment(static_cast<int32_t>(selStart_), static_cast<int32_t>(selEnd_));
  scrollX_ = alignment == Alignment::kCenter ? most / 2 : alignment == Alignment::kRight ? most : 0;
}

void AtsuEdit::UpdateLook() {
  const Paragraphs::Look look{.wrapWidth = wrapWidth_ == kWrapToBounds ? std::max(Width(bounds_), 1) : wrapWidth_,
                              .leftMargin = bordered_ ? 3 : 1,
                              .topMargin = bordered_ ? 2 : 0,
                              .showsBullets = password_};
  if (look == paragraphs_.GetLook()) return;
  // The heights of a long text are guesses again: its first line that can be seen stays where it is.
  if (scrollY_ == 0 || !places_.IsLong()) return paragraphs_.SetLook(look);
  const Line first = GetLine(CharPosAtXY(0, 0));
  paragraphs_.SetLook(look);
  scrollY_ = std::max(scrollY_ + GetLine(first.start).top - first.top, 0);
}

// ---- Scrolling ----

void AtsuEdit::SetScrollPosition(int32_t position, bool horizontal) {
  (horizontal ? scrollX_ : scrollY_) = std::clamp(position, 0, kFarthest);
}

// On which lines are aligned.
int32_t AtsuEdit::Room() { return wrapWidth_ == kNoWrap ? places_.Room() : wrapWidth_; }

// Of what there is to see, with the caret behind a line that begins at the left.
int32_t AtsuEdit::RightEdge() {
  const int32_t room = Room();
  return wrapWidth_ == kNoWrap && room > Width(bounds_) && paragraphs_.HasAtLeft() ? room + kBesideCaret : room;
}

int32_t AtsuEdit::GetMaxScrollPosition(bool horizontal) {
  if (horizontal) return std::max(RightEdge() - Width(bounds_), 0);
  AtsuPara& last = places_.Find(Wanted::kOffset, GetTextLength()).paragraph;
  const int64_t height = places_.GetHeight() + 2 * Rounded(last.GetAscent() + last.GetDescent());
  return static_cast<int32_t>(std::clamp<int64_t>(height - Height(bounds_), 0, INT32_MAX));
}

int32_t AtsuEdit::GetTopVisibleRow() {
  const ParagraphPlaces::Found place = places_.Find(Wanted::kHeight, 0);
  AtsuPara& paragraph = place.paragraph;
  const int32_t line = paragraph.GetLineAtY(-place.top);
  const bool isCut = int64_t{place.top} - Rounded(paragraph.GetAscent()) + paragraph.GetLineOrigin(line).v < 0;
  return GetLineNumAtCharPos(place.start + paragraph.GetCharPosAtLineNum(line)) + isCut;
}

void AtsuEdit::SetTopVisibleRow(int32_t row) {
  scrollY_ = 0;
  if (row <= 0) return;
  const Line line = GetLine(GetCharPosAtLineNum(row));  // past the end: the last one
  scrollY_ = std::max(scrollY_ + line.top, 0);
}

bool AtsuEdit::MakeCharPosVisible(uint32_t offset) {
  const int32_t oldX = scrollX_, oldY = scrollY_;
  if (!places_.IsAllKnown()) {  // a wrong guess above it would take it out of sight again as soon as that is drawn
    std::optional<Line> line = GetLine(offset);
    for (int32_t room = Height(bounds_); line && room > 0; line = GetLineAbove(*line)) room -= line->bottom - line->top;
  }
  const CaretPlace caret = GetPointAtCharPos(offset);
  const int32_t h = caret.point.h, column = h - bounds_.left + scrollX_, width = Width(bounds_);
  if (wrapWidth_ <= kWidestWrapped) {
    scrollX_ = 0;
  } else {
    const int32_t margin = std::min(width / 2, kBesideCaret);
    const auto at = static_cast<int32_t>(std::min(offset, GetTextLength()));
    const Alignment alignment = GetAlignment(at, at);
    const int32_t most = Room() - width;
    if (h < bounds_.left || h >= bounds_.right) {
      scrollX_ += h < bounds_.left ? h - bounds_.left - margin : h - bounds_.right + margin;
      if (alignment != Alignment::kLeft) scrollX_ = std::min(scrollX_, most);
    }
    scrollX_ = std::clamp(scrollX_, 0, GetMaxScrollPosition(true));
    if (alignment == Alignment::kLeft && paragraphs_.Count() == 1) {  // what is left of it comes back into sight
      const int32_t beyond = places_.WidthOf(places_.Find(Wanted::kOffset, offset).paragraph) - width;
      scrollX_ = beyond > 0 ? std::min(scrollX_, beyond + margin) : 0;
    }
    if (alignment == Alignment::kRight && paragraphs_.Count() == 1) {  // nor is room left before its beginning
      const int32_t left = std::min(GetPointAtCharPos(0).point.h, GetPointAtCharPos(GetTextLength()).point.h);
      const int32_t start = std::min(scrollX_ + left - bounds_.left - paragraphs_.GetLook().leftMargin, most);
      const int32_t before = column - start;  // of the line, before the caret
      scrollX_ = std::max(start, std::min(scrollX_, start + std::max(before - margin, 0)));
    }
  }
  int32_t top = caret.line.top;
  const int32_t bottom = caret.line.bottom;
  if (bottom > bounds_.bottom) {
    const int32_t down = bottom - (bounds_.bottom - 1);
    scrollY_ += down;
    top -= down;
  }
  if (top < bounds_.top) scrollY_ = std::max(scrollY_ + top - (bounds_.top + 1), 0);
  return scrollX_ != oldX || scrollY_ != oldY;
}
}  // namespace qz
