#include <algorithm>

#include "text/AtsuEdit.h"

namespace qz {
namespace {
int32_t Saturated(int64_t place) { return static_cast<int32_t>(std::clamp<int64_t>(place, INT32_MIN, INT32_MAX)); }
}  // namespace

// ---- Lines ----

int32_t AtsuEdit::GetLineCount() { return Saturated(places_.CountLines()); }

int32_t AtsuEdit::GetLineNumAtCharPos(uint32_t offset) {
  const ParagraphPlaces::Found found = places_.Find(Wanted::kNumberedOffset, offset);
  return Saturated(found.lines + found.paragraph.GetLineNumAtCharPos(found.within));
}

uint32_t AtsuEdit::GetCharPosAtLineNum(int32_t line) {
  const ParagraphPlaces::Found found = places_.Find(Wanted::kLine, line);
  return paragraphs_.OffsetOf(found, found.paragraph.GetCharPosAtLineNum(found.line));
}

TextPoint AtsuEdit::GetLineOrigin(int32_t line) {
  const ParagraphPlaces::Found found = places_.Find(Wanted::kLine, line);
  const TextPoint origin = found.paragraph.GetLineOrigin(found.line);
  return {Saturated(int64_t{found.top} + origin.v), found.left + origin.h};
}

AtsuEdit::Line AtsuEdit::GetLine(uint32_t offset) {
  const ParagraphPlaces::Found found = places_.Find(Wanted::kOffset, offset);
  AtsuPara& paragraph = found.paragraph;
  const int32_t line = paragraph.GetLineNumAtCharPos(found.within);
  const int64_t top = int64_t{found.top} - Rounded(paragraph.GetAscent());
  return {paragraphs_.OffsetOf(found, paragraph.GetCharPosAtLineNum(line)),
          paragraphs_.OffsetOf(found, paragraph.GetCharPosAtLineNum(line + 1)),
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
  const ParagraphPlaces::Found found = places_.Find(Wanted::kHeight, y);
  const uint32_t offset = paragraphs_.OffsetOf(
      found,
      found.paragraph.GetCharPosAtXY(Saturated(int64_t{x} - found.left), Saturated(int64_t{y} - found.top), leading));
  return WholeCharacters(offset, offset).start;  // bullets stand for units
}

AtsuEdit::CaretPlace AtsuEdit::GetPointAtCharPos(uint32_t offset) {
  const Line line = GetLine(offset);
  const ParagraphPlaces::Found in = places_.Find(Wanted::kOffset, offset);
  TextCaret second;
  const TextCaret caret = in.paragraph.OffsetToPosition(in.within, &second);
  const int32_t left = bounds_.left + in.left + paragraphs_.GetLook().leftMargin;
  CaretPlace found;
  found.line = {line.start, line.end, bounds_.top + line.top, bounds_.top + line.bottom};
  found.point = {found.line.top + Rounded(in.paragraph.GetAscent()), left + Rounded(caret.lowerX)};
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
  const ParagraphPlaces::Found place = places_.Find(Wanted::kOffset, offset);
  AtsuPara& paragraph = place.paragraph;
  const int64_t found = paragraph.FindAdjacentChar(place.within, direction);
  const int64_t length = paragraph.GetTextLength();
  const bool isLast = place.index + 1 == paragraphs_.Count();
  if (found >= 0 && (isLast ? found <= length : found < length)) {
    const uint32_t next = place.start + static_cast<uint32_t>(found);
    return next > offset ? WholeCharacters(offset, next).end : WholeCharacters(next, next).start;
  }
  const bool isRightToLeft = IsRightToLeft(0), isOnwards = (direction < 0) == isRightToLeft;
  if (isOnwards ? isLast : place.index == 0) return offset;
  const ParagraphPlaces::Found other =
      places_.Find(Wanted::kIndex, static_cast<int64_t>(isOnwards ? place.index + 1 : place.index - 1));
  AtsuPara& entered = other.paragraph;
  if (isOnwards == (entered.IsRightToLeft() == isRightToLeft)) return other.start;
  return other.start + entered.GetTextLength() - (other.index + 1 < paragraphs_.Count());
}

uint32_t AtsuEdit::FindCharStart(uint32_t offset) {
  const uint32_t last = CharBefore(offset);
  if (last == 0) return 0;
  const ParagraphPlaces::Found place = places_.Find(Wanted::kOffset, last);
  const uint32_t found = place.start + place.paragraph.FindCharStart(offset - place.start);
  return std::min(found, last);  // bullets stand for units
}
uint32_t AtsuEdit::FindCharEnd(uint32_t offset) {
  const ParagraphPlaces::Found place = places_.Find(Wanted::kOffset, offset);
  const uint32_t found = place.start + place.paragraph.FindCharEnd(place.within);
  return std::max(found, CharBehind(offset));
}

bool AtsuEdit::IsRightToLeft(uint32_t offset) {
  return places_.Find(Wanted::kOffset, offset).paragraph.IsRightToLeft();
}

uint32_t AtsuEdit::FindWordStart(uint32_t offset) {
  if (IsPassword() || offset == ~0u) return 0;
  offset = std::min(offset, GetTextLength());
  const ParagraphPlaces::Found place = places_.Find(Wanted::kOffset, offset);
  return place.start + place.paragraph.FindWordStart(place.within);
}

uint32_t AtsuEdit::FindWordEnd(uint32_t offset) {
  if (offset == ~0u) offset = 0;
  if (IsPassword() || offset >= GetTextLength()) return GetTextLength();
  const ParagraphPlaces::Found place = places_.Find(Wanted::kOffset, offset);
  return place.start + place.paragraph.FindWordEnd(place.within);
}
}  // namespace qz
