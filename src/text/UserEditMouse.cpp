/*
 * Turns places of the mouse into selections by characters, words or lines. HandleClick counts the
 * clicks and keeps in pressed_ what they select; HandleDrag then stretches the selection from
 * there to the place that is hit now. A press on selected text changes nothing until EndClick, in
 * case a drag begins.
 */
#include <algorithm>
#include <cstdlib>

#include "platform/toolbox/Events.h"
#include "text/UserEdit.h"

namespace qz {
bool UserEdit::HandleClick(int32_t x, int32_t y, int modifiers) {
  const Hit hit = FindHit(x, y);
  const uint32_t now = Clock::Ticks();
  constexpr int32_t kSteady = 4;  // a hand moves less between the clicks of a double click
  // The difference of unsigned ticks stays right when they wrap, and the wider type keeps the
  // distances from overflowing.
  const bool follows = now - lastClickTick_ < GetDblTime() && std::abs(int64_t{x} - lastClick_.h) < kSteady &&
                       std::abs(int64_t{y} - lastClick_.v) < kSteady;
  lastClick_ = {y, x};
  lastClickTick_ = now;
  clickCount_ = follows ? clickCount_ + 1 : 1;
  const bool extends = modifiers & kShiftKey;
  // A second click has to get past this, or no word could be selected within a selection.
  if (clickCount_ == 1 && !extends && CouldDrag(x, y)) return false;
  pressed_ = extends ? Range{AnchorEnd(), AnchorEnd()} : Around(hit);
  SelectTo(hit);
  return true;
}

void UserEdit::EndClick(int32_t x, int32_t y) {
  const Hit hit = FindHit(x, y);
  // Set before SelectTo, whose Around goes by it.
  clickCount_ = 1;
  pressed_ = {hit.offset, hit.offset};
  SelectTo(hit);
}

bool UserEdit::HandleDrag(int32_t x, int32_t y) {
  const uint32_t before = SelChangeCount();
  SelectTo(FindHit(x, y));
  return SelChangeCount() != before;
}

bool UserEdit::CouldDrag(int32_t x, int32_t y) {
  const Point point{ToCoordinate(Bounds().top + y), ToCoordinate(Bounds().left + x)};
  return !IsPassword() && ShowsSelection() && PtInRgn(point, GetSelectionRegion());
}

int32_t UserEdit::OnLine(int32_t y) {
  const Line first = GetLine(0);
  return WrapWidth() == kNoWrap && !GetLineBelow(first) ? (first.top + first.bottom) / 2 : y;
}

UserEdit::Hit UserEdit::FindHit(int32_t x, int32_t y) {
  bool leading = true;
  const uint32_t offset = CharPosAtXY(x, OnLine(y), &leading);
  // On the trailing half the caret goes behind the character, so the one hit is that before the
  // offset.
  return {offset, leading ? offset : CharBefore(offset)};
}

UserEdit::Range UserEdit::Around(const Hit& hit) {
  if (clickCount_ > 2) {
    const Line line = GetLine(hit.unit);
    return {line.start, line.end};
  }
  const std::u16string unit = GetUnicodeText(hit.unit, 1);
  if (clickCount_ == 1 || unit.empty() || unit == u"\r" || unit == u"\n") return {hit.offset, hit.offset};
  return {FindWordStart(CharBehind(hit.unit)), FindWordEnd(hit.unit)};
}

// The far end of pressed_ is the anchor: with 4 to 7 pressed and a hit at 1 in "one two", it
// selects from 7 to 0.
void UserEdit::SelectTo(const Hit& hit) {
  const Range to = Around(hit);
  if (to.start < pressed_.start)
    SetSelection(pressed_.end, to.start);
  else
    SetSelection(pressed_.start, std::max(to.end, pressed_.end));
  ShowCaretSoon();
  MakeCharPosVisible(hit.offset);
}
}  // namespace qz
