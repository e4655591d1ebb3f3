#include <algorithm>

#include "text/AtsuEdit.h"

namespace qz {
namespace {
constexpr uint32_t kLong = 50'000;  // units; a longer text is laid out only where it is seen

// Further out than any text reaches, but the sum of two still is a place.
constexpr int64_t kFar = 1 << 29;
int32_t Saturated(int64_t place) { return static_cast<int32_t>(std::clamp(place, -kFar, kFar)); }
}  // namespace

// ---- Laying out ----

bool AtsuEdit::IsLong() const { return GetTextLength() > kLong; }

// What grows or shrinks above the top of what is seen takes the scroll position along.
void AtsuEdit::InPlace(size_t index, const Work& work) {
  const int64_t top = paragraphs_.AtIndex(index).top, before = paragraphs_.Height();
  const bool isAbove = top + paragraphs_.Height(index) <= scrollY_;
  const bool isGuessed = paragraphs_.IsGuessed(index);
  if (IsLong() && top < scrollY_ && !isAbove && !isGuessed) return KeepingLine(index, work);
  work();
  if (IsLong() && top < scrollY_ && (isAbove || isGuessed))
    scrollY_ = std::max(Saturated(scrollY_ + paragraphs_.Height() - before), 0);
}

// The first line in sight is in the paragraph: it stays, while others are found before it.
void AtsuEdit::KeepingLine(size_t index, const Work& work) {
  const auto y = static_cast<int32_t>(scrollY_ - paragraphs_.AtIndex(index).top);
  AtsuPara& seen = paragraphs_.LayOut(index);
  const int32_t line = seen.GetLineAtY(y), before = seen.GetLineOrigin(line).v;
  const uint32_t start = seen.GuessCharPosAtLineNum(line);
  work();
  AtsuPara& now = paragraphs_.LayOut(index);
  const int32_t after = now.GetLineOrigin(now.GetLineNumAtCharPos(start)).v;
  if (start < now.GetTextLength()) scrollY_ = std::max(Saturated(int64_t{scrollY_} + after - before), 0);
}

// Likewise sideways, on a very long line.
void AtsuEdit::KeepingColumn(size_t index, const Work& work) {
  const int64_t top = paragraphs_.AtIndex(index).top - scrollY_;
  const bool isSeen = top < bounds_.bottom - bounds_.top && top + paragraphs_.Height(index) > 0;
  if (wrapWidth_ != kNoWrap || paragraphs_.Length(index) <= kLong || !isSeen) return work();
  AtsuPara& seen = paragraphs_.LayOut(index);
  const uint32_t first = seen.GetCharPosAtXY(-LeftOf(seen), 0);
  const Fixed before = seen.OffsetToPosition(first).lowerX;
  work();
  const Fixed after = paragraphs_.LayOut(index).OffsetToPosition(first).lowerX;
  scrollX_ = std::max(scrollX_ + Rounded(after - before), 0);
}

// Of a very long line: what is around an offset, or what is seen.
void AtsuEdit::MeasureAround(size_t index, std::optional<uint32_t> within) {
  if (wrapWidth_ != kNoWrap || paragraphs_.Length(index) <= kLong) return;
  AtsuPara& paragraph = LayOut(index);
  const uint32_t offset = within ? *within : paragraph.GetCharPosAtXY(-LeftOf(paragraph), 0);
  if (!paragraph.IsMeasuredAround(offset)) KeepingColumn(index, [&] { paragraph.MeasureAround(offset); });
}

AtsuPara& AtsuEdit::LayOut(size_t index) {
  if (paragraphs_.IsLaidOut(index)) return paragraphs_.LayOut(index);
  AtsuPara* paragraph = nullptr;
  InPlace(index, [&] { paragraph = &paragraphs_.LayOut(index); });
  constexpr uint32_t kMayBeWide = 1000;
  if (wrapWidth_ == kNoWrap && paragraph->GetTextLength() > kMayBeWide)
    widest_ = std::max(widest_, WidthOf(*paragraph));
  return *paragraph;
}

void AtsuEdit::LayOutChanges() {
  const bool isLong = IsLong();
  for (;;) {
    const size_t next = paragraphs_.NextToLayOut(isLong);
    if (next == paragraphs_.Count()) break;
    LayOut(next);
  }
}

void AtsuEdit::LayOutBefore(size_t index) {
  LayOutChanges();
  if (wrapWidth_ == kNoWrap) return;  // each is one line in any case
  for (;;) {
    const size_t next = paragraphs_.NextToLayOut(false);
    if (next >= index) break;
    InPlace(next, [&] { paragraphs_.LayOutMore(next); });
  }
}

// The paragraph at a height of the bounds. The height of one that was only guessed can show that it is another.
Paragraphs::Place AtsuEdit::PlaceAtY(int64_t y) {
  LayOutChanges();
  for (;;) {
    const Paragraphs::Place place = paragraphs_.AtHeight(y + scrollY_ - paragraphs_.GetLook().topMargin);
    if (!paragraphs_.IsGuessed(place.index)) {
      if (!paragraphs_.IsLaidOut(place.index)) InPlace(place.index, [] {});
      return place;
    }
    LayOut(place.index);
  }
}

// Of a paragraph that doesn't wrap, with its margins. Of a very long one a guess.
int32_t AtsuEdit::WidthOf(AtsuPara& paragraph) {
  const std::u16string& text = paragraph.GetText();
  if (text.size() > kLong)
    return Saturated(static_cast<int64_t>(text.size()) * Rounded(paragraph.GetRunStyle(0).style.size));
  const bool hasMark = !text.empty() && (text.back() == '\r' || text.back() == '\n');
  const auto end = static_cast<uint32_t>(text.size() - hasMark);
  const Fixed left = paragraph.OffsetToPosition(0).lowerX, right = paragraph.OffsetToPosition(end).lowerX;
  return Rounded(std::abs(right - left)) + 2 * paragraphs_.GetLook().leftMargin;
}

// Where a paragraph's left edge is. One that begins at the right because of its script stands at the right of the
// bounds, not of a line without end.
int32_t AtsuEdit::LeftOf(AtsuPara& paragraph) {
  if (wrapWidth_ != kNoWrap || paragraph.GetAlignment() || paragraph.GetShownAlignment() != TextFlush::kRight)
    return -scrollX_;
  return std::max(WidthOf(paragraph), bounds_.right - bounds_.left) - kNoWrap - scrollX_;
}

// ---- Lines ----

int32_t AtsuEdit::GetLineCount() {
  LayOutBefore(paragraphs_.Count());
  return Saturated(paragraphs_.LineCount());
}

int32_t AtsuEdit::GetLineNumAtCharPos(uint32_t offset) {
  offset = std::min(offset, GetTextLength());
  LayOutBefore(SpotOf(offset).index);
  const Paragraphs::Spot spot = SpotOf(offset);
  while (!LayOut(spot.index).IsLaidOutTo(spot.within)) InPlace(spot.index, [&] { paragraphs_.LayOutMore(spot.index); });
  return Saturated(spot.lines + LayOut(spot.index).GetLineNumAtCharPos(spot.within));
}

// The paragraph of a line, whose number is then that inside it.
Paragraphs::Place AtsuEdit::PlaceOfLine(int32_t& line) {
  LayOutChanges();
  for (;;) {
    const Paragraphs::Place place = paragraphs_.AtLine(line);
    const size_t next = wrapWidth_ == kNoWrap ? paragraphs_.Count() : paragraphs_.NextToLayOut(false);
    const int32_t within = Saturated(line - place.lines);
    auto isKnown = [&](AtsuPara& paragraph) { return paragraph.IsLaidOutTo(paragraph.GuessCharPosAtLineNum(within)); };
    if (next > place.index || (next == place.index && isKnown(LayOut(next)))) {
      line = within;
      return place;
    }
    InPlace(next, [&] { paragraphs_.LayOutMore(next); });
  }
}

uint32_t AtsuEdit::GetCharPosAtLineNum(int32_t line) {
  const Paragraphs::Place place = PlaceOfLine(line);
  return paragraphs_.OffsetOf(place, LayOut(place.index).GetCharPosAtLineNum(line));
}

TextPoint AtsuEdit::GetLineOrigin(int32_t line) {
  const Paragraphs::Place place = PlaceOfLine(line);
  AtsuPara& paragraph = LayOut(place.index);
  const TextPoint origin = paragraph.GetLineOrigin(line);
  return {Saturated(place.top + origin.v - scrollY_), LeftOf(paragraph) + origin.h};
}

AtsuEdit::Line AtsuEdit::GetLine(uint32_t offset) {
  LayOutChanges();
  offset = std::min(offset, GetTextLength());
  const auto [index, within] = std::pair(SpotOf(offset).index, SpotOf(offset).within);
  if (!paragraphs_.IsLaidOut(index)) {
    LayOut(index);
    InPlace(index, [&] { paragraphs_.LayOut(index).GetLineNumAtCharPos(within), paragraphs_.LayOut(index); });
  }
  AtsuPara& paragraph = LayOut(index);
  const Paragraphs::Place place = paragraphs_.AtIndex(index);
  const int32_t line = paragraph.GetLineNumAtCharPos(within), ascent = Rounded(paragraph.GetAscent());
  const int64_t top = place.top - scrollY_ - ascent;
  return {paragraphs_.OffsetOf(place, paragraph.GetCharPosAtLineNum(line)),
          paragraphs_.OffsetOf(place, paragraph.GetCharPosAtLineNum(line + 1)),
          Saturated(top + paragraph.GetLineOrigin(line).v), Saturated(top + paragraph.GetLineOrigin(line + 1).v)};
}

std::optional<AtsuEdit::Line> AtsuEdit::GetLineAbove(const Line& line) {
  if (line.start == 0) return {};
  return GetLine(line.start - 1);
}
std::optional<AtsuEdit::Line> AtsuEdit::GetLineBelow(const Line& line) {
  const Line below = GetLine(line.end);
  if (below.start == line.start) return {};
  return below;
}

// ---- Points ----

uint32_t AtsuEdit::CharPosAtXY(int32_t x, int32_t y, bool* leading) {
  x = Saturated(x);
  y = Saturated(y);
  const Paragraphs::Place place = PlaceAtY(y);
  AtsuPara& paragraph = LayOut(place.index);
  const uint32_t offset = paragraphs_.OffsetOf(
      place, paragraph.GetCharPosAtXY(x - LeftOf(paragraph), Saturated(y + scrollY_ - place.top), leading));
  return WholeCharacters(offset, offset).start;  // bullets stand for units
}

AtsuEdit::CaretPlace AtsuEdit::GetPointAtCharPos(uint32_t offset) {
  const Line line = GetLine(offset);
  const Paragraphs::Spot spot = SpotOf(std::min(offset, GetTextLength()));
  MeasureAround(spot.index, spot.within);
  AtsuPara& paragraph = LayOut(spot.index);
  TextCaret second;
  const TextCaret caret = paragraph.OffsetToPosition(spot.within, &second);
  const int32_t left = bounds_.left + LeftOf(paragraph) + paragraphs_.GetLook().leftMargin;
  CaretPlace found;
  found.line = {line.start, line.end, bounds_.top + line.top, bounds_.top + line.bottom};
  found.point = {found.line.top + Rounded(paragraph.GetAscent()), left + Rounded(caret.lowerX)};
  found.top = found.point.v + Rounded(caret.upperY);
  found.bottom = found.point.v + Rounded(caret.lowerY);
  found.second = left + Rounded(second.lowerX);
  return found;
}

TextPoint AtsuEdit::GetCharXY(uint32_t offset) {
  const TextPoint point = GetPointAtCharPos(offset).point;
  return {point.v - bounds_.top, point.h - bounds_.left};
}

// ---- Steps: for who moves or deletes, which nobody does in a text that is being composed ----

// Paragraphs follow each other in the direction of the first one. Where another one's differs, it is entered at the
// side from which the same key goes on through it.
uint32_t AtsuEdit::FindAdjacentChar(uint32_t offset, int32_t direction) {
  offset = std::min(offset, GetTextLength());
  const Paragraphs::Place place = paragraphs_.AtOffset(offset);
  AtsuPara& paragraph = LayOut(place.index);
  const int64_t found = paragraph.FindAdjacentChar(offset - place.start, direction);
  const int64_t length = paragraph.GetTextLength();
  const bool isLast = place.index + 1 == paragraphs_.Count();
  if (found >= 0 && (isLast ? found <= length : found < length)) {
    const uint32_t next = place.start + static_cast<uint32_t>(found);
    return next > offset ? WholeCharacters(offset, next).end : WholeCharacters(next, next).start;
  }
  const bool isRightToLeft = LayOut(0).IsRightToLeft(), isOnwards = (direction < 0) == isRightToLeft;
  if (isOnwards ? isLast : place.index == 0) return offset;
  const Paragraphs::Place other = paragraphs_.AtIndex(isOnwards ? place.index + 1 : place.index - 1);
  AtsuPara& entered = LayOut(other.index);
  if (isOnwards == (entered.IsRightToLeft() == isRightToLeft)) return other.start;
  return other.start + entered.GetTextLength() - (other.index + 1 < paragraphs_.Count());
}

uint32_t AtsuEdit::FindCharStart(uint32_t offset) {
  const uint32_t last = CharBefore(offset);
  if (last == 0) return 0;
  const Paragraphs::Place place = paragraphs_.AtOffset(last);
  const uint32_t found = place.start + LayOut(place.index).FindCharStart(offset - place.start);
  return std::min(found, last);  // bullets stand for units
}
uint32_t AtsuEdit::FindCharEnd(uint32_t offset) {
  const Paragraphs::Place place = paragraphs_.AtOffset(offset);
  const uint32_t found = place.start + LayOut(place.index).FindCharEnd(offset - place.start);
  return std::max(found, CharBehind(offset));
}

bool AtsuEdit::IsRightToLeft(uint32_t offset) { return LayOut(paragraphs_.AtOffset(offset).index).IsRightToLeft(); }

uint32_t AtsuEdit::FindWordStart(uint32_t offset) {
  if (IsPassword() || offset == ~0u) return 0;
  offset = std::min(offset, GetTextLength());
  const Paragraphs::Place place = paragraphs_.AtOffset(offset);
  return place.start + LayOut(place.index).FindWordStart(offset - place.start);
}

uint32_t AtsuEdit::FindWordEnd(uint32_t offset) {
  if (offset == ~0u) offset = 0;
  if (IsPassword() || offset >= GetTextLength()) return GetTextLength();
  const Paragraphs::Place place = paragraphs_.AtOffset(offset);
  return place.start + LayOut(place.index).FindWordEnd(offset - place.start);
}
}  // namespace qz
