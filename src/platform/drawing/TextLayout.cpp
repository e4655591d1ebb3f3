#include "platform/toolbox/TextLayout.h"

#include <unicode/ubidi.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/uloc.h>

#include <algorithm>

#include "platform/drawing/Context.h"
#include "platform/drawing/GlyphRuns.h"
#include "platform/drawing/Port.h"
#include "platform/locale.h"

namespace qz {
namespace {
int16_t Rounded(Fixed fixed) { return ToCoordinate((fixed + IntToFixed(1) / 2) >> 16); }

// Where characters, words or lines may be parted.
class Breaks {
 public:
  Breaks(UBreakIteratorType kind, std::u16string_view text) : found_(Shared(kind)) {
    UErrorCode error = U_ZERO_ERROR;
    ubrk_setText(found_, text.data(), static_cast<int32_t>(text.size()), &error);
  }
  bool Has(uint32_t offset) { return AtOrBefore(offset) == offset; }
  // The next one before or behind; the offset itself when there is none.
  uint32_t Before(uint32_t offset) { return offset ? AtOrBefore(offset - 1) : 0; }
  uint32_t Behind(uint32_t offset) {
    const int32_t found = ubrk_following(found_, static_cast<int32_t>(offset));
    return found == UBRK_DONE ? offset : static_cast<uint32_t>(found);
  }
  // ICU's own functions for this go wrong in the middle of a character of two units.
  uint32_t AtOrBefore(uint32_t offset) {
    return Behind(offset) == offset ? offset : static_cast<uint32_t>(ubrk_previous(found_));
  }

 private:
  static UBreakIterator* Shared(UBreakIteratorType kind) {
    static UBreakIterator* shared[UBRK_LINE + 1];
    UErrorCode error = U_ZERO_ERROR;
    if (!shared[kind]) shared[kind] = ubrk_open(kind, UserLocaleName("LC_CTYPE").c_str(), nullptr, 0, &error);
    return shared[kind];
  }
  UBreakIterator* found_;
};

uint32_t WithoutBlanks(std::u16string_view text, TextRange line) {  // where the blanks at its end begin
  uint32_t end = line.start + line.length;
  while (end > line.start && u_isWhitespace(text[end - 1])) --end;
  return end;
}

// The run that the unit at the offset belongs to.
auto RunAt(const GlyphRuns& text, uint32_t offset) {
  return std::upper_bound(text.runs.begin(), text.runs.end(), offset,
                          [](uint32_t at, const GlyphRun& run) { return at < run.end; });
}

// A line as one sees it: its parts in one direction each, in the order of the text.
class VisualLine {
 public:
  struct Part {
    const GlyphRun* run;
    uint32_t start, end;
    uint8_t level;  // odd: from right to left
    Fixed left;

    Fixed Place(const GlyphRuns& text, uint32_t offset) const {
      return left + (level & 1 ? text.edges[end] - text.edges[offset] : text.edges[offset] - text.edges[start]);
    }
  };

  VisualLine(const GlyphRuns& text, std::u16string_view characters, TextRange range)
      : text_(text),
        start_(range.start),
        end_(range.start + range.length),
        width_(text.edges[end_] - text.edges[start_]),
        blanks_(WithoutBlanks(characters, range)) {
    for (auto run = RunAt(text, start_); run != text.runs.end() && run->start < end_; ++run) {
      const uint32_t from = std::max(run->start, start_), to = std::min(run->end, end_);
      const uint32_t middle = std::clamp(blanks_, from, to);  // blanks at the end follow the paragraph's direction
      if (from < middle) parts_.push_back({&*run, from, middle, run->level, 0});
      if (middle < to) parts_.push_back({&*run, middle, to, text.isRightToLeft, 0});
    }
    if (parts_.size() < 2) return;
    std::vector<UBiDiLevel> levels(parts_.size());
    std::vector<int32_t> order(parts_.size());
    for (size_t i = 0; i < parts_.size(); ++i) levels[i] = parts_[i].level;
    ubidi_reorderVisual(levels.data(), static_cast<int32_t>(levels.size()), order.data());
    Fixed left = 0;
    for (int32_t next : order) {
      Part& part = parts_[static_cast<size_t>(next)];
      part.left = left;
      left += text.edges[part.end] - text.edges[part.start];
    }
  }

  const std::vector<Part>& Parts() const { return parts_; }

  // How far to the right the line begins. The blanks between this line and the next one don't count.
  Fixed Indent(TextFlush flush, Fixed room) const {
    const bool isLast = end_ + 1 == text_.edges.size();
    const Fixed hanging = isLast ? 0 : text_.edges[end_] - text_.edges[blanks_];
    const Fixed left = text_.isRightToLeft ? hanging : 0, right = width_ - (text_.isRightToLeft ? 0 : hanging);
    if (flush == TextFlush::kLeft) return -left;
    const Fixed free = room - left - right;
    return flush == TextFlush::kRight ? room - right : free / 2 & ~Fixed{0xFFFF};
  }

  // Of the caret. Where the direction changes, an offset has two places; this is the one beside the text that goes the
  // paragraph's way, so that each place belongs to one offset.
  Fixed Place(uint32_t offset) const {
    const Part* before = offset > start_ ? PartOf(offset - 1) : nullptr;
    const Part* behind = offset < end_ ? PartOf(offset) : nullptr;
    const uint8_t level = text_.isRightToLeft;
    if ((behind ? behind->level : level) <= (before ? before->level : level))
      return behind ? behind->Place(text_, offset) : text_.isRightToLeft ? 0 : width_;
    return before ? before->Place(text_, offset) : text_.isRightToLeft ? width_ : 0;
  }

  const Part* PartAt(Fixed place) const {  // the nearest; null when nothing is on the line
    const Part* found = nullptr;
    for (const Part& part : parts_) {
      const bool hasWidth = text_.edges[part.end] > text_.edges[part.start];  // a line's end has none
      if (hasWidth && part.left <= std::max<Fixed>(place, 0) && (!found || part.left >= found->left)) found = &part;
    }
    return found || parts_.empty() ? found : &parts_[0];
  }

 private:
  const Part* PartOf(uint32_t offset) const {
    return &*std::upper_bound(parts_.begin(), parts_.end(), offset,
                              [](uint32_t at, const Part& part) { return at < part.end; });
  }

  const GlyphRuns& text_;
  uint32_t start_, end_;
  Fixed width_;
  uint32_t blanks_;
  std::vector<Part> parts_;
};
}  // namespace

TextLayout::TextLayout() : runs_(1) {}
TextLayout::~TextLayout() = default;

// ---- Text and styles ----

void TextLayout::SetText(std::u16string_view text) {
  text_ = text;
  TrimRuns();
}

void TextLayout::InsertText(uint32_t offset, std::u16string_view text) {
  const auto length = static_cast<uint32_t>(text.size());
  offset = std::min(offset, static_cast<uint32_t>(text_.size()));
  text_.insert(offset, text);
  for (Run& run : runs_) {
    const uint32_t end = run.range.start + run.range.length;
    if (run.range.start >= offset && run.range.start > 0)
      run.range.start += length;
    else if (end >= offset)
      run.range.length += length;
  }
  shaped_ = nullptr;
}

void TextLayout::DeleteText(TextRange range) {
  range = Within(range);
  text_.erase(range.start, range.length);
  auto moved = [&](uint32_t offset) {
    return offset <= range.start ? offset : std::max(offset, range.start + range.length) - range.length;
  };
  for (Run& run : runs_) {
    const uint32_t end = moved(run.range.start + run.range.length);
    run.range.start = moved(run.range.start);
    run.range.length = end - run.range.start;
  }
  TrimRuns();
}

void TextLayout::TrimRuns() {
  const auto end = static_cast<uint32_t>(text_.size());
  const TextStyle first = runs_[0].style;
  std::erase_if(runs_, [&](const Run& run) { return run.range.start >= end || run.range.length == 0; });
  if (runs_.empty()) runs_.push_back({{}, first});
  runs_.back().range.length = end - runs_.back().range.start;
  shaped_ = nullptr;
}

const TextLayout::Run& TextLayout::GetRunStyle(uint32_t offset) const { return StyleAt(runs_, offset); }

size_t TextLayout::RunFrom(uint32_t offset) {
  if (offset >= text_.size()) return runs_.size();
  const auto number = static_cast<size_t>(&GetRunStyle(offset) - runs_.data());
  Run& run = runs_[number];
  if (run.range.start == offset) return number;
  Run rest = run;
  run.range.length = offset - run.range.start;
  rest.range = {offset, rest.range.length - run.range.length};
  runs_.insert(runs_.begin() + static_cast<ptrdiff_t>(number) + 1, rest);
  return number + 1;
}

void TextLayout::SetRunStyle(TextRange range, const TextStyle& style) {
  shaped_ = nullptr;
  if (text_.empty()) runs_[0].style = style;
  range = Within(range);
  if (range.length == 0) return;
  const size_t first = RunFrom(range.start), behind = RunFrom(range.start + range.length);
  runs_[first] = {range, style};
  runs_.erase(runs_.begin() + static_cast<ptrdiff_t>(first) + 1, runs_.begin() + static_cast<ptrdiff_t>(behind));
}

TextRange TextLayout::Within(TextRange range) const {
  const auto size = static_cast<uint32_t>(text_.size());
  range.start = std::min(range.start, size);
  return {range.start, std::min(range.length, size - range.start)};
}

const GlyphRuns& TextLayout::Shaped() {
  if (!shaped_) shaped_ = ShapeText(text_, runs_);
  return *shaped_;
}

// ---- Measures ----

TextBounds TextLayout::GetTypographicBounds(TextRange range) {
  range = Within(range);
  const GlyphRuns& text = Shaped();
  const uint32_t end = range.start + range.length;
  TextBounds bounds{0, text.edges[end] - text.edges[range.start], 0, 0};
  auto include = [&](const FontHeights& heights) {
    bounds.ascent = std::max(bounds.ascent, heights.ascent);
    bounds.descent = std::max(bounds.descent, heights.descent);
  };
  uint32_t offset = range.start;
  do {  // also where nothing of the style's own font is to be seen, so that all lines of a style have its height
    const Run& run = GetRunStyle(offset);
    include(HeightsOf(run.style.font, run.style.face, run.style.size));
    offset = run.range.start + run.range.length;
  } while (offset < end);
  for (auto run = RunAt(text, range.start); run != text.runs.end() && run->start < end; ++run) include(run->heights);
  return bounds;
}

bool TextLayout::IsRightToLeft() { return Shaped().isRightToLeft; }

uint32_t TextLayout::BreakLine(uint32_t start, Fixed width) {
  const auto size = static_cast<uint32_t>(text_.size());
  if (start >= size) return size;
  const std::vector<Fixed>& edges = Shaped().edges;
  auto behind = std::upper_bound(edges.begin() + start + 1, edges.end(), edges[start] + width);
  const auto fitting = static_cast<uint32_t>(behind - edges.begin()) - 1 - start;
  // From here on offsets count from the line's start. The search for breaks may go back to the start of its text.
  const std::u16string_view text = std::u16string_view(text_).substr(start);
  constexpr uint32_t kContext = 100;  // what follows a break may forbid it, but not from far
  uint32_t end = fitting;
  while (end < text.size() && u_isWhitespace(text[end])) ++end;
  if (end < text.size()) end = Breaks(UBRK_LINE, text.substr(0, end + kContext)).AtOrBefore(end);
  if (end == 0) {
    Breaks clusters(UBRK_CHARACTER, text);
    end = clusters.AtOrBefore(fitting);
    if (end == 0) end = clusters.Behind(0);
  }
  // A line ends at such a character in any case.
  const size_t mark = text.substr(0, end).find_first_of(u"\n\v\f\r\u0085\u2028\u2029");
  if (mark != text.npos) end = static_cast<uint32_t>(mark) + (text.substr(mark, 2) == u"\r\n" ? 2 : 1);
  return start + end;
}

// ---- Places on a line ----

void TextLayout::SetLineFlush(TextFlush flush, Fixed lineWidth) {
  flush_ = flush;
  lineWidth_ = lineWidth;
}

TextCaret TextLayout::OffsetToPosition(TextRange range, uint32_t offset) {
  range = Within(range);
  const VisualLine line(Shaped(), text_, range);
  const Fixed x =
      line.Indent(flush_, lineWidth_) + line.Place(std::clamp(offset, range.start, range.start + range.length));
  const TextStyle& style = GetRunStyle(offset ? offset - 1 : 0).style;
  const FontHeights heights = HeightsOf(style.font, style.face, style.size);
  return {x, -heights.ascent, x, heights.descent};
}

uint32_t TextLayout::PositionToOffset(TextRange range, Fixed x, bool* leading) {
  range = Within(range);
  const GlyphRuns& text = Shaped();
  const VisualLine line(text, text_, range);
  x -= line.Indent(flush_, lineWidth_);
  const VisualLine::Part* part = line.PartAt(x);
  if (leading) *leading = true;
  if (!part) return range.start;
  const std::vector<Fixed>& edges = text.edges;
  const Fixed place = part->level & 1 ? edges[part->end] + part->left - x : edges[part->start] - part->left + x;
  auto behind = std::upper_bound(edges.begin() + part->start + 1, edges.begin() + part->end, place);
  Breaks clusters(UBRK_CHARACTER, text_);
  const uint32_t first = std::max(clusters.AtOrBefore(static_cast<uint32_t>(behind - edges.begin()) - 1), part->start);
  const uint32_t next = std::min(clusters.Behind(first), part->end);
  const bool isFirstHalf = place * 2 < edges[first] + edges[next];
  if (leading) *leading = isFirstHalf;
  const uint32_t offset = isFirstHalf ? first : next;
  // Where the direction changes, the caret that is drawn here may belong to the neighbour's offset.
  const Fixed seen = part->Place(text, offset);
  if (line.Place(offset) != seen)
    for (const VisualLine::Part& other : line.Parts())
      for (uint32_t end : {other.start, other.end})
        if (line.Place(end) == seen) return end;
  return offset;
}

Region TextLayout::GetTextHighlight(TextRange range, TextRange selected, Fixed x, Fixed y) {
  range = Within(range);
  const GlyphRuns& text = Shaped();
  const VisualLine line(text, text_, range);
  x += line.Indent(flush_, lineWidth_);
  // As high as the highest line, so that no gap shows between two of them.
  const TextBounds bounds = GetTypographicBounds({0, static_cast<uint32_t>(text_.size())});
  Region region;
  for (const VisualLine::Part& part : line.Parts()) {
    const uint32_t from = std::max(part.start, selected.start);
    const uint32_t to = std::min(part.end, selected.start + selected.length);
    if (from >= to) continue;
    auto [left, right] = std::minmax({part.Place(text, from), part.Place(text, to)});
    region = UnionRgn(region, Region({Rounded(y - bounds.ascent), Rounded(x + left), Rounded(y + bounds.descent),
                                      Rounded(x + right)}));
  }
  return region;
}

uint32_t TextLayout::LeftwardCursorPosition(uint32_t offset, TextStep step) { return Step(offset, step, false); }
uint32_t TextLayout::RightwardCursorPosition(uint32_t offset, TextStep step) { return Step(offset, step, true); }

uint32_t TextLayout::Step(uint32_t offset, TextStep step, bool rightwards) {
  const GlyphRuns& text = Shaped();
  const auto size = static_cast<uint32_t>(text_.size());
  offset = std::min(offset, size);
  const bool isMixed = std::any_of(text.runs.begin(), text.runs.end(),
                                   [&](const GlyphRun& run) { return run.level != text.isRightToLeft; });
  if (!isMixed) {
    Breaks breaks(step == TextStep::kWord ? UBRK_WORD : UBRK_CHARACTER, text_);
    return rightwards != text.isRightToLeft ? breaks.Behind(offset) : breaks.Before(offset);
  }
  const VisualLine line(text, text_, {0, size});
  std::vector<std::pair<Fixed, uint32_t>> carets;
  Breaks clusters(UBRK_CHARACTER, text_);
  offset = clusters.AtOrBefore(offset);
  for (uint32_t at = 0;; at = clusters.Behind(at)) {
    carets.emplace_back(line.Place(at), at);
    if (at == size) break;
  }
  std::sort(carets.begin(), carets.end());
  auto found = std::find_if(carets.begin(), carets.end(), [&](auto& caret) { return caret.second == offset; });
  Breaks words(UBRK_WORD, text_);
  do {
    if (rightwards ? found + 1 == carets.end() : found == carets.begin()) break;
    found += rightwards ? 1 : -1;
  } while (step == TextStep::kWord && !words.Has(found->second));
  return found->second;
}

// ---- Drawing ----

void TextLayout::DrawText(CGContextRef context, TextRange range, Fixed x, Fixed y) {
  range = Within(range);
  const GlyphRuns& text = Shaped();
  const VisualLine line(text, text_, range);
  x += line.Indent(flush_, lineWidth_);
  auto draw = [&](cairo_t* painter, double origin, double baseline, double alpha) {
    for (const VisualLine::Part& part : line.Parts())
      for (uint32_t from = part.start, to; from < part.end; from = to) {
        const Run& run = GetRunStyle(from);
        to = std::min(part.end, run.range.start + run.range.length);
        SetSource(painter, run.style.color, alpha);
        const double start = origin + Points(std::min(part.Place(text, from), part.Place(text, to)));
        DrawGlyphs(painter, text, *part.run, {from, to - from}, start, baseline);
        if (run.style.face & kUnderline)
          DrawUnderline(painter, start, baseline, Points(text.edges[to] - text.edges[from]), Points(run.style.size));
      }
  };
  const TextBounds bounds = GetTypographicBounds(range);
  const Fixed reach = bounds.descent;  // slanted letters lean out, and accents pile up
  const Fixed left = x - reach, right = x + bounds.after + reach;
  const Fixed above = bounds.ascent + reach, below = bounds.descent + reach;
  if (context) {
    const CGRect drawn{Points(left), Points(y - below), Points(right - left), Points(above + below)};
    DrawInContext(context, drawn, [&](const ContextPainter& target) {
      cairo_matrix_t saved;
      cairo_get_matrix(target.painter, &saved);
      cairo_translate(target.painter, Points(x), Points(y));
      cairo_scale(target.painter, 1, -1);  // letters stand upright where y grows upwards
      draw(target.painter, 0, 0, target.alpha);
      cairo_set_matrix(target.painter, &saved);
    });
  } else if (cairo_t* painter = GetPort()->Painter()) {
    draw(painter, Points(x), Points(y), 1);
    GetPort()->Touch({Rounded(y - above), Rounded(left), Rounded(y + below), Rounded(right)});
  }
}

bool GetSysDirection() { return uloc_isRightToLeft(UserLocaleName("LC_CTYPE").c_str()); }
}  // namespace qz
