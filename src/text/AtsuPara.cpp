/*
 * Lays out a text and works out where its lines begin only as far as somebody asks. layout_ holds
 * text and styles, breaks_ the sorted offsets where the lines after the first begin, and gaps_ the
 * sorted stretches where these are unknown or guessed. Edits go to layout_ first and then to
 * Changed, which moves the breaks and opens a gap; questions about lines and places close the gaps
 * near them through FindLinesNear and CloseGap. Lines have one common height, so a number gives a
 * line's place by multiplication. Without wrapping there are no gaps, and measured_ counts the
 * units measured from the start.
 */
#include "text/AtsuPara.h"

#include <algorithm>

#include "platform/toolbox/QuickDraw.h"
#include "runtime/alert.h"

namespace qz {
namespace {
// A longer text is measured only as far as somebody asks. Until it is done, its lines are as high as the known ones.
constexpr uint32_t kMostAtOnce = 50'000;
// Who asks about a place far from all known lines gets those that begin so far before it: where a line begins there
// hardly ever matters any more to the ones that are seen.
constexpr uint32_t kRunUp = 10'000;

int32_t Saturated(int64_t number) { return static_cast<int32_t>(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX)); }
// Halves go up: 1.5 becomes 2 and -1.5 becomes -1.
int32_t Round(Fixed fixed) { return Saturated((fixed + IntToFixed(1) / 2) >> 16); }
Fixed ToFixed(int64_t pixels) { return pixels * IntToFixed(1); }

bool IsMark(char16_t unit) { return unit == '\r' || unit == '\n'; }
bool IsWordUnit(char16_t unit) {
  return unit == '_' || (unit >= '0' && unit <= '9') || (unit >= 'A' && unit <= 'Z') || (unit >= 'a' && unit <= 'z');
}

// Reports and may return, so InsertUnicodeText and ApplyStyleChange still handle the bad value
// themselves.
void Check(bool holds, const char* condition) {
  if (!holds) FailedAssertion("ATSUPara", 0, condition);
}
}  // namespace

AtsuPara::AtsuPara() = default;
AtsuPara::~AtsuPara() = default;

// ---- Text ----

uint32_t AtsuPara::GetTextLength() const { return Size(); }
const std::u16string& AtsuPara::GetText() const { return layout_.Text(); }

void AtsuPara::InsertUnicodeText(std::u16string_view units, uint32_t position) {
  Check(position <= Size(), "position <= mTextLength");
  if (units.empty()) return;
  position = std::min(position, Size());
  layout_.InsertText(position, units);
  // Changed reads the new size, so the layout has to have the text by now.
  Changed(position, 0, static_cast<uint32_t>(units.size()));
}

void AtsuPara::DeleteText(uint32_t position, uint32_t count) {
  if (position >= Size() || count == 0) return;
  // Limits the count by what is left instead of adding it to the position, which could overflow
  // when the count is ~0u.
  count = std::min(count, Size() - position);
  layout_.DeleteText({position, count});
  Changed(position, count, 0);
}

std::unique_ptr<AtsuPara> AtsuPara::CopyOf(uint32_t start, uint32_t end) const {
  auto copy = std::make_unique<AtsuPara>();
  // Styles the copy while it is still empty, so that one without any text keeps the font at the
  // start.
  copy->layout_.SetRunStyle({}, layout_.GetRunStyle(start).style);
  copy->layout_.InsertText(0, std::u16string_view(layout_.Text()).substr(start, end - start));
  for (uint32_t at = start; at < end;) {
    const TextLayout::Run& run = layout_.GetRunStyle(at);
    const uint32_t runEnd = std::min(run.range.start + run.range.length, end);
    copy->layout_.SetRunStyle({at - start, runEnd - at}, run.style);
    at = runEnd;
  }
  copy->leftMargin_ = leftMargin_;
  copy->topMargin_ = topMargin_;
  copy->wrapWidth_ = wrapWidth_;
  copy->alignment_ = alignment_;
  // The fields above are set without their setters; this opens one gap over the whole copy.
  copy->ForgetLines();
  return copy;
}

// At 0 there is nothing to keep in front, so it returns null and changes nothing. At the end the
// result is a paragraph without text. SplitBefore has no such case: at 0 it returns an empty one.
std::unique_ptr<AtsuPara> AtsuPara::Split(uint32_t position) {
  if (position == 0) return nullptr;
  position = std::min(position, Size());
  // The copy has to be made before the text is deleted from here.
  std::unique_ptr<AtsuPara> later = CopyOf(position, Size());
  DeleteText(position, Size() - position);
  return later;
}

std::unique_ptr<AtsuPara> AtsuPara::SplitBefore(uint32_t position) {
  position = std::min(position, Size());
  std::unique_ptr<AtsuPara> earlier = CopyOf(0, position);
  DeleteText(0, position);
  return earlier;
}

void AtsuPara::Merge(const AtsuPara& other) { InsertAll(other, Size()); }
void AtsuPara::MergeBefore(const AtsuPara& other) { InsertAll(other, 0); }

void AtsuPara::InsertAll(const AtsuPara& other, uint32_t position) {
  const uint32_t count = other.Size();
  if (count == 0) return;
  layout_.InsertText(position, other.layout_.Text());
  for (uint32_t at = 0; at < count;) {
    const TextLayout::Run& run = other.layout_.GetRunStyle(at);
    // Run offsets count from the beginning of the other text, so they move by the position where
    // it went in.
    layout_.SetRunStyle({position + run.range.start, run.range.length}, run.style);
    at = run.range.start + run.range.length;
  }
  Changed(position, 0, count);
}

// savedText_ is also the sign that the bullets are shown. Text that is changed meanwhile is lost,
// since turning them off puts the saved text back.
void AtsuPara::TempSwitchPassword(bool on) {
  if (on == (savedText_ != nullptr)) return;
  if (on) {
    savedText_ = std::make_unique<std::u16string>(layout_.Text());
    std::u16string bullets = *savedText_;
    // Each unit is replaced by one bullet, so offsets stay valid, and the marks stay so that
    // paragraphs still end where they did.
    for (char16_t& unit : bullets)
      if (!IsMark(unit)) unit = kPasswordChar;
    layout_.SetText(bullets);
  } else {
    layout_.SetText(*savedText_);
    savedText_ = nullptr;
  }
  ForgetLines();
}

// ---- Styles ----

bool AtsuPara::ApplyStyleChange(const StyleSetter* setter, int32_t start, int32_t end) {
  Check(setter, "setter");
  if (!setter) return false;
  const auto size = static_cast<int32_t>(Size());
  if (start < 0) start = size;
  if (end < 0 || end > size) end = size;
  if (start >= end && size > 0) return false;
  auto at = static_cast<uint32_t>(start);
  const auto last = static_cast<uint32_t>(end);
  uint32_t from = last, to = at;  // what takes another shape; a colour needs no new lines
  do {
    // A copy, because setting the style below changes the runs, and the old style is still
    // compared afterwards.
    const TextLayout::Run run = layout_.GetRunStyle(at);
    const uint32_t runEnd = std::min(run.range.start + run.range.length, last);
    TextStyle style = run.style;
    setter->Apply(style);
    layout_.SetRunStyle({at, runEnd - at}, style);
    // Widens the range to be laid out from the first changed shape to the last. If a text of six
    // units is made bold and its first two are bold already, only 2 to 6 is broken again.
    if (!HaveSameShapes(style, run.style)) {
      from = std::min(from, at);
      to = runEnd;
    }
    at = runEnd;
  } while (at < last);
  if (from < to) Changed(from, to - from, to - from);
  // Without text no lines change, but the height of the empty line depends on the font.
  if (size == 0) areHeightsKnown_ = false;
  return true;
}

TextLayout::Run AtsuPara::GetRunStyle(uint32_t offset, bool preferPrevious) const {
  const TextLayout::Run& run = layout_.GetRunStyle(offset);
  // At the border of two runs the offset belongs to the later one; this picks the one before it,
  // except at 0.
  return preferPrevious && offset && run.range.start == offset ? layout_.GetRunStyle(offset - 1) : run;
}

// ---- Settings ----

void AtsuPara::SetMargins(int32_t left, int32_t top) {
  // The left margin is taken off both sides of the width, so it changes the lines. The top one
  // only moves them.
  if (left != leftMargin_ && wrapWidth_ != kNoWrap) ForgetLines();
  leftMargin_ = left;
  topMargin_ = top;
}

void AtsuPara::SetWrapWidth(int32_t width) {
  Check(width != 0, "AtsuEdit::kWrapToBounds != wrapWidth");
  if (width == wrapWidth_) return;
  wrapWidth_ = width;
  ForgetLines();
}

void AtsuPara::SetAlignment(std::optional<TextFlush> alignment) { alignment_ = alignment; }
std::optional<TextFlush> AtsuPara::GetAlignment() const { return alignment_; }
TextFlush AtsuPara::GetShownAlignment() {
  if (alignment_) return *alignment_;
  return layout_.IsRightToLeft() ? TextFlush::kRight : TextFlush::kLeft;
}

// The layout isn't told when alignment, margin, width or direction change. Each method that asks
// it for places or draws calls this first.
void AtsuPara::ApplyFlush() {
  layout_.SetLineFlush(GetShownAlignment(), ToFixed(int64_t{wrapWidth_} - 2 * int64_t{leftMargin_}));
}

// ---- Lines ----

void AtsuPara::ForgetLines() {
  breaks_.clear();
  gaps_.clear();
  // The whole text counts as added, so that GuessLines makes estimates for a long one. An empty
  // text has no gap.
  if (Size() > 0 && wrapWidth_ != kNoWrap) gaps_.push_back({0, Size(), Size()});
  measured_ = 0;
  areHeightsKnown_ = false;
}

// To be called after layout_ has changed: start and removed are offsets in the old text, while
// Size() is already the new one.
void AtsuPara::Changed(uint32_t start, uint32_t removed, uint32_t added) {
  areHeightsKnown_ = false;
  measured_ = std::min(measured_, start);
  if (wrapWidth_ == kNoWrap) return;
  const uint32_t behind = start + removed, size = Size();
  // Brings an old offset into the new text. With 4 units removed at 10 and 1 added, 20 becomes 17,
  // 12 becomes 11 and 5 stays.
  auto moved = [&](uint32_t offset) {
    return offset >= behind ? offset - removed + added : std::min(offset, start + added);
  };
  // The line before may take up what has become shorter. And the letters beside the change, in a short text all of
  // them, are shaped anew: blanks and signs can come from another font then, and be wider.
  constexpr uint32_t kContext = 512;
  // The search finds the first break behind the change; two before it is where the previous line
  // begins. With breaks at each hundred and a change at 950 that is 800, and the loop goes on to
  // 400, the last one at least 512 units away. Below 0 the first line is meant.
  auto line = std::upper_bound(breaks_.begin(), breaks_.end(), start) - breaks_.begin() - 2;
  while (line >= 0 && breaks_[static_cast<size_t>(line)] + kContext > start) --line;
  Gap gap{line < 0 ? 0 : breaks_[static_cast<size_t>(line)], std::min(start + added + kContext, size), added};
  std::erase_if(breaks_, [&](uint32_t offset) { return offset >= start && offset < behind; });
  for (uint32_t& offset : breaks_) offset = moved(offset);
  // A break at 0 or at the end would be an empty line: the first line is counted without one, and
  // the end begins none.
  std::erase_if(breaks_, [&](uint32_t offset) { return offset == 0 || offset >= size; });
  std::vector<Gap> others;
  // Gaps that touch or overlap the new one are joined with it and their added units summed, so
  // that many small insertions can also lead to a new guess.
  for (const Gap& old : std::exchange(gaps_, {})) {
    const uint32_t from = moved(old.from), to = moved(old.to);
    if (from > gap.to || to < gap.from)
      others.push_back({from, to, old.added});
    else
      gap = {std::min(from, gap.from), std::max(to, gap.to), gap.added + old.added};
  }
  if (size == 0) return;
  gaps_ = std::move(others);
  // Keeps the gaps sorted by where they begin, as the binary search in FindLinesNear needs.
  gaps_.insert(std::find_if(gaps_.begin(), gaps_.end(), [&](const Gap& other) { return other.from > gap.from; }), gap);
}

Fixed AtsuPara::LineWidth() const {
  return ToFixed(std::max<int64_t>(int64_t{wrapWidth_} - 2 * int64_t{leftMargin_}, 1));
}

void AtsuPara::GuessLines() {
  // Another direction of the paragraph gives all its letters other neighbours, and blanks and signs other fonts.
  if (!gaps_.empty() && layout_.IsRightToLeft() != isBrokenRightToLeft_) {
    isBrokenRightToLeft_ = !isBrokenRightToLeft_;
    ForgetLines();
  }
  for (Gap& gap : gaps_) {
    // Taking the count out means that a gap is guessed once. Short gaps and small additions do
    // without; their old breaks serve until the gap is closed.
    if (std::exchange(gap.added, 0) <= kRunUp || gap.to - gap.from <= kRunUp) continue;
    uint32_t at = gap.from, tried = 0;  // all as long as the first ones are
    while (at < gap.to && tried < 20) at = layout_.BreakLine(at, LineWidth()), ++tried;
    // If 20 lines take 1600 units, a break is put at each 80 up to the end of the gap. The gap
    // stays, since these are only estimates.
    const uint32_t units = std::max((at - gap.from) / tried, 1u);
    std::vector<uint32_t> guessed;
    guessed.reserve((gap.to - gap.from) / units);
    for (at = gap.from; gap.to - at > units;) guessed.push_back(at += units);
    // The break at the beginning of the gap is a known one and is kept, as is one at its end.
    const auto first = std::upper_bound(breaks_.begin(), breaks_.end(), gap.from);
    const auto place = breaks_.erase(first, std::lower_bound(first, breaks_.end(), gap.to));
    breaks_.insert(place, guessed.begin(), guessed.end());
  }
}

// Breaks lines from the beginning of the gap until one begins where an old one did, or until it is
// past upTo. With breaks at 100, 200 and 300 and a gap from 0 to 150, new lines at 90 and 200
// replace just the 100: from 200 on, the old ones hold.
void AtsuPara::CloseGap(size_t number, uint32_t upTo) {
  Gap gap = gaps_[number];
  const auto next = gaps_.begin() + static_cast<ptrdiff_t>(number) + 1;
  auto passed = next;  // the gaps before it
  const auto first = std::upper_bound(breaks_.begin(), breaks_.end(), gap.from);
  auto old = first;
  std::vector<uint32_t> found;
  bool isClosed = false;
  for (uint32_t at = gap.from; !isClosed && at <= upTo;) {
    at = layout_.BreakLine(at, LineWidth());
    old = std::lower_bound(old, breaks_.end(), at);
    // Lines that run into a later gap take it over, and meeting an old break counts only behind
    // the end of that one, too.
    for (; passed != gaps_.end() && passed->from < at; ++passed) gap.to = std::max(gap.to, passed->to);
    // An old break within a gap proves nothing, as it may be a guess.
    isClosed = at >= Size() || (at >= gap.to && old != breaks_.end() && *old == at);
    if (!isClosed) found.push_back(gap.from = at);
  }
  // The last line found begins at an old break, which is in found already and would be there
  // twice.
  if (old != breaks_.end() && !isClosed && *old == gap.from) ++old;
  // Overwrites as many breaks as it can in place and then removes or inserts the difference, so
  // the long rest moves at most once.
  const auto kept = std::min(old - first, static_cast<ptrdiff_t>(found.size()));
  std::copy_n(found.begin(), kept, first);
  if (first + kept != old)
    breaks_.erase(first + kept, old);
  else
    breaks_.insert(old, found.begin() + kept, found.end());
  // If the lines ran past the end without meeting an old break, an empty gap remains, and the
  // search goes on from there the next time.
  gap.to = std::max(gap.to, gap.from);
  // These gaps lie behind the current one, so its number is still right below.
  gaps_.erase(next, passed);
  if (isClosed)
    gaps_.erase(gaps_.begin() + static_cast<ptrdiff_t>(number));
  else
    gaps_[number] = gap;
  areHeightsKnown_ = false;
}

// Returns true if it worked on a gap. That can change breaks near the offset, so callers ask again
// until it returns false.
bool AtsuPara::FindLinesNear(uint32_t offset) {
  GuessLines();
  // Of the gaps that begin before it, the last one matters, unless it ended long ago.
  auto gap =
      std::upper_bound(gaps_.begin(), gaps_.end(), offset, [](uint32_t at, const Gap& g) { return at < g.from; });
  if (gap == gaps_.begin() || (--gap)->to + kRunUp / 2 < offset) return false;
  // Instead of breaking everything up to a distant offset, starts anew about 10,000 units before
  // it and leaves the front part as a gap. For 50,000 that part ends near 40,000, more than kRunUp
  // / 2 away, so the next call doesn't take it up again.
  if (offset - gap->from > 2 * kRunUp) {
    // A line shall begin with a word, if there is one.
    uint32_t start = offset - kRunUp;
    const std::u16string_view before = std::u16string_view(layout_.Text()).substr(start - 200, 200);
    const size_t blank = before.rfind(u' ');
    // A blank at index 150 of the 200 units before 40,000 gives 39,951, right behind it. Without a
    // blank the place may be within a character, so it steps back to a whole cluster.
    start = blank < before.size() ? start - 200 + static_cast<uint32_t>(blank) + 1
                                  : layout_.StepBack(start, TextStep::kCluster);
    const Gap rest{start, std::max(gap->to, start), 0};
    // The second part has taken over the old end already, so it can be overwritten here. Inserting
    // makes the iterator invalid, hence the new one.
    gap->to = start;
    gap = gaps_.insert(gap + 1, rest);
    const auto place = std::lower_bound(breaks_.begin(), breaks_.end(), start);
    if (place == breaks_.end() || *place != start) breaks_.insert(place, start);
  }
  CloseGap(static_cast<size_t>(gap - gaps_.begin()), offset);
  return true;
}

void AtsuPara::RecalculateLineBreaks() { LayOutMore(UINT32_MAX); }
bool AtsuPara::IsLaidOut() const { return wrapWidth_ == kNoWrap ? measured_ == Size() : gaps_.empty(); }
// A gap that begins exactly at the offset counts as not laid out, as the line there has no known
// end yet.
bool AtsuPara::IsLaidOutTo(uint32_t offset) const { return gaps_.empty() || gaps_[0].from > offset; }
// Does a piece of the work and returns whether all is done, so it can be called again and again.
bool AtsuPara::LayOutMore(uint32_t units) {
  if (wrapWidth_ == kNoWrap) {  // one line: only its letters are measured
    const uint32_t more = std::min(units, Size() - measured_);
    if (more > 0) {
      layout_.GetTypographicBounds({measured_, more});
      measured_ += more;
      areHeightsKnown_ = false;
    }
  } else {
    GuessLines();
    while (!gaps_.empty() && units > 0) {
      const uint32_t from = gaps_[0].from, size = Size();
      CloseGap(0, from + std::min(units, size - from));
      // A small amount is spent on one gap. One at least as large as the text goes on until no gap
      // is left.
      if (units < size) units = 0;
    }
  }
  return IsLaidOut();
}

int32_t AtsuPara::GetLineCount() {
  if (wrapWidth_ != kNoWrap) RecalculateLineBreaks();
  return EstimateLineCount();
}

// Counts the guessed lines too. The empty line behind a mark at the very end isn't among them:
// "a\r" has one line here, while GetLineNumAtCharPos(2) gives 1, the second.
int32_t AtsuPara::EstimateLineCount() {
  GuessLines();
  return Saturated(static_cast<int64_t>(breaks_.size()) + 1);
}

void AtsuPara::Measure() {
  if (areHeightsKnown_) return;
  constexpr uint32_t kBeginning = 2000;
  const bool isAll = Size() <= kMostAtOnce;
  // Measures a little first, so that there are known heights to take. When more is measured later,
  // areHeightsKnown_ is reset and the lines may become higher.
  if (!isAll) layout_.GetTypographicBounds({0, kBeginning});
  const TextBounds bounds = isAll ? layout_.GetTypographicBounds({0, Size()}) : layout_.GetKnownHeights();
  ascent_ = bounds.ascent;
  descent_ = bounds.descent;
  areHeightsKnown_ = true;
}

Fixed AtsuPara::GetAscent() {
  Measure();
  return ascent_;
}
Fixed AtsuPara::GetDescent() {
  Measure();
  return descent_;
}
int32_t AtsuPara::LineHeight() {
  Measure();
  // At least one pixel, since others divide by it.
  return std::max(Round(ascent_ + descent_), 1);
}

int32_t AtsuPara::GetHeight() {
  RecalculateLineBreaks();
  return EstimateHeight();
}
int32_t AtsuPara::EstimateHeight() { return Saturated(int64_t{LineHeight()} * EstimateLineCount()); }

bool AtsuPara::IsMeasuredAround(uint32_t offset) {
  constexpr uint32_t kBeside = 2000;  // more than a screen shows
  return wrapWidth_ != kNoWrap || Size() <= kMostAtOnce ||
         layout_.IsMeasured({offset - std::min(offset, kBeside), 2 * kBeside});
}
void AtsuPara::MeasureAround(uint32_t offset) {
  // At offset 10,000 this measures 6,000 to 14,000. IsMeasuredAround asks for 2,000 on each side,
  // so the caret can go that far before it is needed again.
  constexpr uint32_t kBeside = 4000;  // so that a step further is no reason to measure again
  layout_.GetTypographicBounds({offset - std::min(offset, kBeside), 2 * kBeside});
  areHeightsKnown_ = false;
}

void AtsuPara::ReleaseShapes() { layout_.ReleaseShapes(); }

TextPoint AtsuPara::GetLineOrigin(int32_t line) {
  return {Saturated(int64_t{line} * LineHeight() + topMargin_ + Round(ascent_)), leftMargin_};
}

uint32_t AtsuPara::GuessCharPosAtLineNum(int32_t line) {
  GuessLines();
  if (line < 1) return 0;
  return static_cast<size_t>(line) > breaks_.size() ? Size() : breaks_[static_cast<size_t>(line) - 1];
}
// Closing a gap before the line can change which offset has this number, so it looks again after
// each one. It asks about start - 1 because a line's beginning depends on what comes before it; 0
// is certain.
uint32_t AtsuPara::GetCharPosAtLineNum(int32_t line) {
  for (;;) {
    const uint32_t start = GuessCharPosAtLineNum(line);
    if (start == 0 || !FindLinesNear(start - 1)) return start;
  }
}

int32_t AtsuPara::GetLineNumAtCharPos(uint32_t offset) {
  offset = std::min(offset, Size());
  // Whoever draws the line asks about the ones above it, too. That shall not change its number any more.
  constexpr uint32_t kAbove = 2000;
  for (const uint32_t near : {offset - std::min(offset, kAbove), offset})
    while (FindLinesNear(near)) {
    }
  // Counts the breaks up to the offset, so one that lies on a break belongs to the line that
  // begins there.
  const auto line = std::upper_bound(breaks_.begin(), breaks_.end(), offset) - breaks_.begin();
  const bool isBehindMark = offset > 0 && offset == Size() && IsMark(layout_.Text().back());
  return static_cast<int32_t>(line) + isBehindMark;
}

int32_t AtsuPara::GetLineAtY(int32_t y) {
  return Saturated(std::max<int64_t>((int64_t{y} - topMargin_) / LineHeight(), 0));
}

// Behind the last line both offsets are the size and the length is 0, which the loops that go
// through the lines take as their end.
TextRange AtsuPara::Line(int32_t number) {
  const uint32_t start = GetCharPosAtLineNum(number);
  return {start, GetCharPosAtLineNum(number + (number < INT32_MAX)) - start};
}

// ---- Places ----

uint32_t AtsuPara::GetCharPosAtXY(int32_t x, int32_t y, bool* leading) {
  if (leading) *leading = true;
  if (y < 0) return 0;
  const TextRange line = Line(GetLineAtY(y));
  if (line.length == 0) return line.start;
  ApplyFlush();
  const uint32_t found = layout_.PositionToOffset(line, ToFixed(int64_t{x} - leftMargin_), leading);
  const uint32_t end = line.start + line.length;
  // The end of a line is the beginning of the next one, which isn't where the point is.
  const bool isOnNextLine = found == end && (end < Size() || IsMark(layout_.Text()[end - 1]));
  return isOnNextLine ? std::max(layout_.StepBack(end, TextStep::kCluster), line.start) : found;
}

TextCaret AtsuPara::OffsetToPosition(uint32_t offset, TextCaret* second) {
  ApplyFlush();
  Fixed secondX;
  const TextCaret caret = layout_.OffsetToPosition(Line(GetLineNumAtCharPos(offset)), offset, &secondX);
  if (second) *second = {secondX, caret.upperY, secondX, caret.lowerY};
  return caret;
}

// Returns -1 before the beginning and the size plus one behind the end, so a caller can tell these
// from any offset in the text.
int32_t AtsuPara::FindAdjacentChar(uint32_t offset, int32_t direction) {
  offset = std::min(offset, Size());
  auto step = [&](TextRange line, uint32_t from) {
    return direction < 0 ? layout_.LeftwardCursorPosition(line, from) : layout_.RightwardCursorPosition(line, from);
  };
  int32_t number = GetLineNumAtCharPos(offset);
  // The empty line behind the last mark has nothing to step over; the line before it ends at the
  // same offset and is used instead.
  const bool isBehindMark = number > 0 && GetCharPosAtLineNum(number) == Size();
  if (isBehindMark) --number;
  uint32_t found = step(Line(number), offset);
  if (found != offset) return static_cast<int32_t>(found);
  // A step that goes nowhere is at an edge of the line. The end of a line already counts as the
  // next one's beginning, so forward this happens only at the end of the text. Backward, the line
  // before is tried from the same offset: 10 becomes 9.
  const bool isForward = (direction < 0) == layout_.IsRightToLeft();
  if (isForward) return static_cast<int32_t>(Size()) + 1;
  // A line begins where the one before it ends.
  return number == 0 ? -1 : static_cast<int32_t>(step(Line(number - 1), offset));
}

uint32_t AtsuPara::FindWordStart(uint32_t offset) {
  const std::u16string& text = layout_.Text();
  uint32_t at = std::min(offset, Size());
  // The layout may see a word border beside an underscore or a digit. It goes on while both sides
  // are word units, so "two_3" stays whole.
  do at = layout_.StepBack(at, TextStep::kWord);
  while (at > 0 && IsWordUnit(text[at]) && IsWordUnit(text[at - 1]));
  return at;
}

uint32_t AtsuPara::FindWordEnd(uint32_t offset) {
  const std::u16string& text = layout_.Text();
  uint32_t at = std::min(offset, Size());
  do at = layout_.StepOn(at, TextStep::kWord);
  while (at < Size() && IsWordUnit(text[at]) && IsWordUnit(text[at - 1]));
  return at;
}

// ---- Drawing ----

// Calls use(above, left, right) for each piece of a line that [start, end) covers.
template <class Use>
void AtsuPara::VisitSpans(uint32_t start, uint32_t end, int32_t left, int32_t top, const Rect& visible, Use use) {
  if (end <= start || EmptyRect(visible)) return;
  ApplyFlush();
  const int64_t height = LineHeight(), first = int64_t{top} + topMargin_;
  const Fixed x = ToFixed(int64_t{left} + leftMargin_);
  // The layout counts from the beginning of the line, so the visible part is moved there.
  const TextLayout::Span seen{ToFixed(visible.left) - x, ToFixed(visible.right) - x};
  for (int32_t number = GetLineAtY(Saturated(int64_t{visible.top} - top));; ++number) {
    const int64_t above = first + number * height;
    const TextRange line = Line(number);
    // Lines come from top to bottom, so the first one below the visible part or behind the range
    // ends the search.
    if (above >= visible.bottom || line.length == 0 || line.start >= end) break;
    for (const auto& span : layout_.GetHighlightSpans(line, {start, end - start}, seen))
      use(above, Round(x + span.left), Round(x + span.right));
  }
}

Region AtsuPara::GetHighlightRgn(uint32_t start, uint32_t end, int32_t left, int32_t top, const Rect& visible) {
  Region region;
  VisitSpans(start, end, left, top, visible, [&](int64_t above, int32_t from, int32_t to) {
    region = UnionRgn(region, Region({ToCoordinate(above), ToCoordinate(from), ToCoordinate(above + LineHeight()),
                                      ToCoordinate(to)}));
  });
  return region;
}

Region AtsuPara::GetUnderlineRgn(uint32_t start, uint32_t end, int32_t left, int32_t top, const Rect& visible,
                                 int32_t thickness) {
  Region region;
  VisitSpans(start, end, left, top, visible, [&](int64_t above, int32_t from, int32_t to) {
    // The strip reaches one pixel below the line: with a line from 20 to 35 and a thickness of 2
    // it covers 34 to 36. It begins one pixel late, which keeps neighbouring pieces apart, and a
    // piece of one pixel has none.
    const int64_t below = above + LineHeight() + 1;
    if (from + 1 < to)
      region = UnionRgn(region, Region({ToCoordinate(below - thickness), ToCoordinate(from + 1), ToCoordinate(below),
                                        ToCoordinate(to)}));
  });
  return region;
}

// Returns where the first line that wasn't drawn begins, or the size if none is left, and moves
// top to that line's place without the top margin.
uint32_t AtsuPara::DrawText(int32_t left, int32_t& top, int32_t bottom, bool wholeLinesOnly, const RGBColor* color) {
  ApplyFlush();
  const int64_t height = LineHeight(), first = int64_t{top} + topMargin_, start = top;
  const int32_t ascent = Round(ascent_);
  // Accents and tails of the line above the visible ones can reach into these.
  const int64_t seen = GetRegionBounds(GetClip()).top - height;
  // With a clip from 100 on and lines of 15 from 0, it starts at 85 / 15 = 5, the line from 75 to
  // 90, just above the first visible one.
  for (int32_t number = Saturated(std::max<int64_t>((seen - first) / height, 0));; ++number) {
    const int64_t above = first + number * height;
    const TextRange line = Line(number);
    top = Saturated(start + number * height);
    if (line.length == 0 || above >= bottom || (wholeLinesOnly && above + height > bottom)) return line.start;
    layout_.DrawText(nullptr, line, ToFixed(int64_t{left} + leftMargin_), ToFixed(above + ascent), color);
  }
}
}  // namespace qz
