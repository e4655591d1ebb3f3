#include "text/ParagraphPlaces.h"

#include <algorithm>
#include <utility>

namespace qz {
namespace {
constexpr uint32_t kLong = 50'000;  // units; a longer text is laid out only where it is seen

// Further out than any text reaches, but the sum of two still is a place.
constexpr int64_t kFar = 1 << 29;
int32_t Saturated(int64_t place) { return static_cast<int32_t>(std::clamp(place, -kFar, kFar)); }

int32_t Aligned(TextFlush flush, int32_t free) {
  return flush == TextFlush::kRight ? free : flush == TextFlush::kCenter ? free / 2 : 0;
}
}  // namespace

// ---- Laying out ----

bool ParagraphPlaces::IsLong() const { return paragraphs_.Length() > kLong; }

// What grows or shrinks above the top of what is seen takes the scroll position along.
void ParagraphPlaces::InPlace(size_t index, const Work& work) {
  const int64_t top = paragraphs_.SeenAtIndex(index).top, before = paragraphs_.Height();
  const bool isAbove = top + paragraphs_.Height(index) <= scrollY_;
  const bool isGuessed = paragraphs_.IsGuessed(index);
  if (IsLong() && top < scrollY_ && !isAbove && !isGuessed) return KeepingLine(index, work);
  work();
  if (IsLong() && top < scrollY_ && (isAbove || isGuessed))
    scrollY_ = std::max(Saturated(scrollY_ + paragraphs_.Height() - before), 0);
}

// The first line in sight is in the paragraph: it stays, while others are found before it.
void ParagraphPlaces::KeepingLine(size_t index, const Work& work) {
  const auto y = static_cast<int32_t>(scrollY_ - paragraphs_.SeenAtIndex(index).top);
  AtsuPara& seen = paragraphs_.LayOut(index);
  const int32_t line = seen.GetLineAtY(y), before = seen.GetLineOrigin(line).v;
  const uint32_t start = seen.GuessCharPosAtLineNum(line);
  work();
  AtsuPara& now = paragraphs_.LayOut(index);
  const int32_t after = now.GetLineOrigin(now.GetLineNumAtCharPos(start)).v;
  if (start < now.GetTextLength()) scrollY_ = std::max(Saturated(int64_t{scrollY_} + after - before), 0);
}

// Likewise sideways, on a very long line.
void ParagraphPlaces::KeepingColumn(size_t index, const Work& work) {
  const int64_t top = paragraphs_.SeenAtIndex(index).top - scrollY_;
  const bool isSeen = top < bounds_.bottom - bounds_.top && top + paragraphs_.Height(index) > 0;
  if (Wraps() || paragraphs_.Length(index) <= kLong || !isSeen) return work();
  AtsuPara& seen = paragraphs_.LayOut(index);
  const uint32_t first = seen.GetCharPosAtXY(-LeftOf(seen), 0);
  const Fixed before = seen.OffsetToPosition(first).lowerX;
  work();
  const Fixed after = paragraphs_.LayOut(index).OffsetToPosition(first).lowerX;
  scrollX_ = std::max(scrollX_ + Rounded(after - before), 0);
}

// Of a very long line: what is around an offset, or what is seen.
void ParagraphPlaces::MeasureAround(size_t index, std::optional<uint32_t> within) {
  if (Wraps() || paragraphs_.Length(index) <= kLong) return;
  AtsuPara& paragraph = LayOut(index);
  const uint32_t offset = within ? *within : paragraph.GetCharPosAtXY(-LeftOf(paragraph), 0);
  if (!paragraph.IsMeasuredAround(offset)) KeepingColumn(index, [&] { paragraph.MeasureAround(offset); });
}

AtsuPara& ParagraphPlaces::LayOut(size_t index) {
  if (paragraphs_.IsLaidOut(index)) return paragraphs_.LayOut(index);
  AtsuPara* paragraph = nullptr;
  InPlace(index, [&] { paragraph = &paragraphs_.LayOut(index); });
  if (!Wraps()) paragraphs_.SetWidth(index, WidthOf(*paragraph));
  return *paragraph;
}

void ParagraphPlaces::LayOutChanges() {
  const bool isLong = IsLong();
  for (;;) {
    const size_t next = paragraphs_.NextToLayOut(isLong);
    if (next == paragraphs_.Count()) break;
    LayOut(next);
  }
}

void ParagraphPlaces::LayOutBefore(size_t index) {
  LayOutChanges();
  if (!Wraps()) return;  // each is one line in any case
  for (;;) {
    const size_t next = paragraphs_.NextToLayOut(false);
    if (next >= index) break;
    InPlace(next, [&] { paragraphs_.LayOutMore(next); });
  }
}

int64_t ParagraphPlaces::CountLines() {
  LayOutBefore(paragraphs_.Count());
  return paragraphs_.LineCount();
}
int64_t ParagraphPlaces::GetHeight() {
  LayOutChanges();
  return paragraphs_.Height();
}

bool ParagraphPlaces::IsAllKnown() const { return !IsLong() || paragraphs_.NextToLayOut(false) == paragraphs_.Count(); }
void ParagraphPlaces::LayOutMore(Clock::Span end) {
  for (size_t next; (next = paragraphs_.NextToLayOut(false)) < paragraphs_.Count();) {
    InPlace(next, [&] { KeepingColumn(next, [&] { paragraphs_.LayOutMore(next); }); });
    if (Clock::Now() >= end) break;
  }
}

int32_t ParagraphPlaces::WidthOf(AtsuPara& paragraph) {
  const std::u16string& text = paragraph.GetText();
  if (text.size() > kLong)
    return Saturated(static_cast<int64_t>(text.size()) * Rounded(paragraph.GetRunStyle(0).style.size));
  const bool hasMark = !text.empty() && (text.back() == '\r' || text.back() == '\n');
  const auto end = static_cast<uint32_t>(text.size() - hasMark);
  const Fixed left = paragraph.OffsetToPosition(0).lowerX, right = paragraph.OffsetToPosition(end).lowerX;
  return Rounded(std::abs(right - left)) + 2 * paragraphs_.GetLook().leftMargin;
}

int32_t ParagraphPlaces::Room() {
  const int32_t width = bounds_.right - bounds_.left;
  const int32_t beyond = (std::max(paragraphs_.Widest() - width, 0) + 1) & ~1;  // even, so that a half is whole
  const int32_t before = std::exchange(beyondBounds_, beyond);
  if (beyond != before && !paragraphs_.HasAtLeft()) {
    const TextFlush flush = *paragraphs_.Alignment(0);
    scrollX_ = std::max(scrollX_ + Aligned(flush, beyond) - Aligned(flush, before), 0);
  }
  return width + beyond;
}

// Where a paragraph's left edge is. It aligns itself on a line without end, and is moved to where there is room. One
// that begins at the right because of its script stands at the right of the bounds.
int32_t ParagraphPlaces::LeftOf(AtsuPara& paragraph) {
  if (Wraps()) return -scrollX_;
  const int32_t room = paragraph.GetAlignment() ? Room() : std::max(WidthOf(paragraph), bounds_.right - bounds_.left);
  return Aligned(paragraph.GetShownAlignment(), room - AtsuPara::kNoWrap) - scrollX_;
}

// ---- Finding ----

// The height of a paragraph that was only guessed can show that it is another.
size_t ParagraphPlaces::FindHeight(int64_t y) {
  for (;;) {
    const size_t index = paragraphs_.AtHeight(y + scrollY_ - paragraphs_.GetLook().topMargin).index;
    if (!paragraphs_.IsGuessed(index)) {
      if (!paragraphs_.IsLaidOut(index)) InPlace(index, [] {});
      return index;
    }
    LayOut(index);
  }
}

size_t ParagraphPlaces::FindLine(int64_t number) {
  for (;;) {
    const Paragraphs::Seen place = paragraphs_.AtLine(number);
    const size_t next = Wraps() ? paragraphs_.NextToLayOut(false) : paragraphs_.Count();
    const int32_t within = Saturated(number - place.lines);
    auto isKnown = [&](AtsuPara& paragraph) { return paragraph.IsLaidOutTo(paragraph.GuessCharPosAtLineNum(within)); };
    if (next > place.index || (next == place.index && isKnown(LayOut(next)))) return place.index;
    InPlace(next, [&] { paragraphs_.LayOutMore(next); });
  }
}

ParagraphPlaces::Found ParagraphPlaces::Find(Wanted what, int64_t where) {
  LayOutChanges();
  size_t index = static_cast<size_t>(where);
  std::optional<uint32_t> within;
  if (what == Wanted::kLine) index = FindLine(where);
  if (what == Wanted::kHeight) index = FindHeight(where);
  if (what == Wanted::kOffset || what == Wanted::kNumberedOffset) {
    const Paragraphs::Spot spot =
        paragraphs_.SpotOf(static_cast<uint32_t>(std::min<int64_t>(where, paragraphs_.Length())));
    index = spot.index, within = spot.within;
    if (what == Wanted::kNumberedOffset) {
      LayOutBefore(index);
      while (!LayOut(index).IsLaidOutTo(*within)) InPlace(index, [&] { paragraphs_.LayOutMore(index); });
    } else if (!paragraphs_.IsLaidOut(index)) {
      LayOut(index);
      InPlace(index, [&] { paragraphs_.LayOut(index).GetLineNumAtCharPos(*within), paragraphs_.LayOut(index); });
    }
  }
  MeasureAround(index, within);
  AtsuPara& paragraph = LayOut(index);
  const int32_t left = LeftOf(paragraph);
  const Paragraphs::Seen place = paragraphs_.SeenAtIndex(index);
  return {
      place,      paragraph, left, Saturated(place.top - scrollY_), within.value_or(0), Saturated(where - place.lines),
      place.lines};
}
}  // namespace qz
