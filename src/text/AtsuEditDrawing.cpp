#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <utility>

#include "platform/toolbox/Events.h"
#include "platform/toolbox/Palette.h"
#include "text/AtsuEdit.h"

namespace qz {
namespace {
// Puts back what drawing changes in the current port, and draws only inside a region.
class DrawingScope {
 public:
  explicit DrawingScope(const Region& where) : clip_(GetClip()), colors_(GetThemeDrawingState()) {
    SetClip(SectRgn(clip_, where));
    PenNormal();
  }
  ~DrawingScope() {
    PenNormal();
    SetThemeDrawingState(colors_);
    SetClip(clip_);
  }
  DrawingScope(const DrawingScope&) = delete;
  DrawingScope& operator=(const DrawingScope&) = delete;

 private:
  Region clip_;
  ThemeDrawingState colors_;
};

// How light people see a colour, from 0 to 1.
double LightnessOf(const RGBColor& color) {
  auto part = [](uint16_t value) { return std::pow(value / 65535.0, 2.2); };
  return 0.21 * part(color.red) + 0.72 * part(color.green) + 0.07 * part(color.blue);
}

// Black, or white where that stands out more.
RGBColor CaretOn(const RGBColor& background) {
  constexpr double kMiddle = 0.18;  // as far from black as from white
  return LightnessOf(background) > kMiddle ? RGBColor{} : ToRGBColor(0xFFFFFF);
}

// What lies behind selected text: letters that can be read on the background can be read on this, too, and it differs
// from the background.
RGBColor HighlightOn(const RGBColor& background, const RGBColor& letters) {
  const bool isLight = LightnessOf(background) >= LightnessOf(letters);
  const RGBColor usual = isLight ? LMGetHiliteRGB() : ToRGBColor(theme::kAccentLine);
  auto distance = [](uint16_t a, uint16_t b) { return std::abs(a - b) >> 8; };
  constexpr int kSeen = 80;
  const bool isSeen = distance(usual.red, background.red) + distance(usual.green, background.green) +
                          distance(usual.blue, background.blue) >
                      kSeen;
  return isSeen ? usual : ToRGBColor(isLight ? theme::kAccent : theme::kText);
}

template <class... Parts>
uint64_t Mixed(uint64_t look, Parts... parts) {
  ((look = (look ^ static_cast<uint64_t>(parts)) * 0x9E3779B97F4A7C15, look ^= look >> 32), ...);
  return look;
}
uint64_t Mixed(uint64_t look, const RGBColor& color) { return Mixed(look, color.red, color.green, color.blue); }

// In some scripts the text beside a line decides on the shapes of what is in it.
uint64_t LookOf(std::u16string_view paragraph, uint32_t start, uint32_t end) {
  constexpr uint32_t kBeside = 30, kFirstOfThem = 0x590;
  const uint32_t from = start - std::min(start, kBeside);
  const std::u16string_view around = paragraph.substr(from, end + kBeside - from);
  const bool isAlone = std::all_of(around.begin(), around.end(), [](char16_t unit) { return unit < kFirstOfThem; });
  const std::hash<std::u16string_view> hash;
  return isAlone ? hash(paragraph.substr(start, end - start)) : Mixed(hash(around), start - from, end - start);
}
}  // namespace

// ---- Text ----

// Goes over the paragraphs that show between two heights of the port: draw(paragraph, place, left, top).
template <class Visit>
void AtsuEdit::VisitSeen(int32_t from, int32_t to, Visit visit) {
  auto findEach = [&](auto use) {
    size_t index = places_.Find(Wanted::kHeight, from - bounds_.top).index;
    for (; index < paragraphs_.Count(); index = paragraphs_.NextSeen(index)) {
      const ParagraphPlaces::Found found = places_.Find(Wanted::kIndex, static_cast<int64_t>(index));
      if (bounds_.top + found.top >= to) break;
      use(found);
    }
  };
  // Finding a line that is wider or very long can move the others.
  for (std::pair<int32_t, int32_t> before{-1, -1}, now; (now = {scrollX_, Room()}) != before; before = now)
    findEach([](const auto&) {});
  findEach([&](const ParagraphPlaces::Found& found) {
    visit(found.paragraph, found, bounds_.left + found.left, bounds_.top + found.top);
  });
}

Region AtsuEdit::GetSelectionRegion() {
  Region region;
  if (!HasSelection() || IsComposing()) return region;
  VisitSeen(
      bounds_.top, bounds_.bottom, [&](AtsuPara& paragraph, const Paragraphs::Place& place, int32_t left, int32_t top) {
        const uint32_t end = place.start + paragraph.GetTextLength();
        if (selEnd_ <= place.start || selStart_ >= end) return;
        region = UnionRgn(region, paragraph.GetHighlightRgn(std::max(selStart_, place.start) - place.start,
                                                            std::min(selEnd_, end) - place.start, left, top, bounds_));
      });
  return region;
}

void AtsuEdit::Paint(const Region& where) {
  const Region painted = SectRgn(where, Paintable());
  if (EmptyRgn(painted)) return;
  const DrawingScope scope(painted);
  RGBForeColor(backColor_);
  PaintRect(bounds_);
  if (ShowsSelection()) {
    RGBForeColor(HighlightOn(backColor_, plainColor_ ? *plainColor_ : GetTextColor(selStart_, selEnd_)));
    IsFocused() ? PaintRgn(GetSelectionRegion()) : FrameRgn(GetSelectionRegion());
  }
  const Rect drawn = GetRegionBounds(painted);
  VisitSeen(drawn.top, drawn.bottom,
            [&](AtsuPara& paragraph, const Paragraphs::Place& place, int32_t left, int32_t top) {
              int32_t below = top;
              paragraph.DrawText(left, below, drawn.bottom, false, plainColor_ ? &*plainColor_ : nullptr);
              UnderlineComposed(paragraph, place.index, left, top);
            });
  for (ShownCaret* caret : {&caret_, &dropCaret_}) {
    caret->pixels = DiffRgn(caret->pixels, painted);
    if (EmptyRgn(caret->pixels)) caret->offset.reset();
  }
}

// ---- What has changed ----

// What each line in sight looks like, as numbers that differ where the picture does.
std::vector<AtsuEdit::SeenLine> AtsuEdit::LooksOfLines() {
  uint64_t view = Mixed(Mixed(1, bounds_.left, bounds_.right, bounds_.top, bounds_.bottom, wrapWidth_), backColor_);
  if (plainColor_) view = Mixed(view, *plainColor_);
  std::vector<SeenLine> lines;
  int32_t below = bounds_.top;
  VisitSeen(
      bounds_.top, bounds_.bottom, [&](AtsuPara& paragraph, const Paragraphs::Place& place, int32_t left, int32_t top) {
        const std::u16string_view text = paragraph.GetText();
        const auto ascent = Rounded(paragraph.GetAscent());
        const auto alignment = static_cast<int>(paragraph.GetShownAlignment());
        const bool isRightToLeft = paragraph.IsRightToLeft();  // which the first line decides for all
        for (int32_t number = paragraph.GetLineAtY(bounds_.top - top);; ++number) {
          SeenLine line;
          line.top = top + paragraph.GetLineOrigin(number).v - ascent;
          line.bottom = top + paragraph.GetLineOrigin(number + 1).v - ascent;
          const uint32_t start = paragraph.GetCharPosAtLineNum(number), end = paragraph.GetCharPosAtLineNum(number + 1);
          if (line.top >= bounds_.bottom || (start == end && number > 0)) break;
          constexpr uint32_t kShort = 5000;  // a longer line counts as changed whenever anything is
          const bool isShort = end - start <= kShort;
          // A longer line keeps its look while guesses about what stands far before the place that is seen come true.
          const bool isGuessed = !isShort && paragraph.GetAlignment().value_or(TextFlush::kLeft) == TextFlush::kLeft;
          const uint32_t first = isGuessed ? paragraph.GetCharPosAtXY(bounds_.left - left, line.top - top) : start;
          const Fixed x = isShort || isGuessed ? paragraph.OffsetToPosition(first).lowerX : 0;
          line.look = Mixed(view, left + x / IntToFixed(1), first - start, alignment, isRightToLeft, end == text.size(),
                            isShort ? LookOf(text, start, end) : changeCount_);
          for (uint32_t at = start; at < end;) {
            const TextLayout::Run run = paragraph.GetRunStyle(at);
            at = std::min(run.range.start + run.range.length, end);
            line.look =
                Mixed(Mixed(line.look, at - start, run.style.font, run.style.face, run.style.size), run.style.color);
          }
          for (uint32_t at = start; isShort && at < end;) {  // text that is far away can decide on them
            const TextLayout::Direction direction = paragraph.GetDirection(at);
            at = std::min(direction.end, end);
            line.look = Mixed(line.look, at - start, direction.level);
          }
          const uint32_t from = std::clamp(selStart_, place.start + start, place.start + end);
          const uint32_t to = std::clamp(selEnd_, place.start + start, place.start + end);
          if (from < to && !IsComposing())
            line.look = Mixed(line.look, from - place.start - start, to - from, IsFocused(), showInactiveSelection_);
          if (const auto composed = paragraphs_.ComposedIn(place.index))
            for (const ComposedText::Part& part : composed_.parts)
              line.look = Mixed(line.look, std::clamp(*composed + part.start, start, end) - start,
                                std::clamp(*composed + part.start + part.length, start, end) - start, part.look);
          below = line.bottom;
          lines.push_back(line);
        }
      });
  lines.push_back({below, std::max<int32_t>(below, bounds_.bottom), view});
  return lines;
}

Region AtsuEdit::Paintable() const {
  return SectRgn(Region(bounds_), SectRgn(GetClip(), GetPortVisibleRegion(GetPort())));
}

Region AtsuEdit::BandOf(const SeenLine& line) const {
  constexpr int32_t kOverhang = 3;  // accents and tails can reach out of their line
  const Rect band{ToCoordinate(line.top - kOverhang), bounds_.left, ToCoordinate(line.bottom + kOverhang),
                  bounds_.right};
  return Region(SectRect(band, bounds_));
}

void AtsuEdit::Draw() {
  Paint(Region(bounds_));
  Remember(LooksOfLines());
}

Region AtsuEdit::FindChanges() {
  Region changes;
  for (const SeenLine& line : LooksOfLines())
    if (!HasSeen(line)) changes = UnionRgn(changes, BandOf(line));
  return changes;
}

void AtsuEdit::DrawCopy(const Rect& bounds) {
  const Rect before = std::exchange(bounds_, bounds);
  const ShownCaret caret = std::exchange(caret_, {}), dropCaret = std::exchange(dropCaret_, {});
  Paint(Region(bounds_));
  bounds_ = before;
  caret_ = caret;
  dropCaret_ = dropCaret;
}

bool AtsuEdit::HasSeen(const SeenLine& line) const {
  return std::find(seen_.begin(), seen_.end(), line) != seen_.end();
}

void AtsuEdit::Remember(std::vector<SeenLine> lines) {
  // What the port didn't let be drawn still looks as it did, or nobody knows how.
  const Region painted = Paintable();
  for (SeenLine& line : lines)
    if (!EmptyRgn(DiffRgn(BandOf(line), painted)) && !HasSeen(line)) line.look = 0;
  seen_ = std::move(lines);
  paragraphs_.ReleaseUnused();
}

uint32_t AtsuEdit::DrawBlock() {
  const DrawingScope scope((Region(bounds_)));
  uint32_t drawn = 0;
  int32_t top = bounds_.top;
  for (size_t i = 0; i < paragraphs_.Count() && top < bounds_.bottom; i = paragraphs_.NextSeen(i)) {
    const ParagraphPlaces::Found found = places_.Find(Wanted::kIndex, static_cast<int64_t>(i));
    const uint32_t within = found.paragraph.DrawText(bounds_.left + scrollX_ + found.left, top, bounds_.bottom, true);
    drawn = paragraphs_.OffsetOf(found, within);
    if (within < found.paragraph.GetTextLength()) break;
  }
  paragraphs_.ReleaseUnused();
  return drawn;
}

// ---- Carets ----

void AtsuEdit::Show(ShownCaret& caret, std::optional<uint32_t> offset) {
  const DrawingScope scope((Region(bounds_)));
  ExchangeInRgn(caret.pixels, backColor_, CaretOn(backColor_));
  caret.pixels = {};
  caret.offset = offset;
  if (!offset) return;
  const CaretPlace place = GetPointAtCharPos(*offset);
  const Rect line = SectRect({ToCoordinate(place.top), ToCoordinate(place.point.h), ToCoordinate(place.bottom + 1),
                              ToCoordinate(place.point.h + 1)},
                             bounds_);
  if (EmptyRect(line)) return;
  caret.pixels = Region(line);
  ExchangeInRgn(caret.pixels, backColor_, CaretOn(backColor_));
}

void AtsuEdit::HideCaret() {
  if (!EmptyRgn(caret_.pixels)) Show(caret_, {});
}
void AtsuEdit::ShowDropCaret(std::optional<uint32_t> offset) {
  if (offset != dropCaret_.offset) Show(dropCaret_, offset);
}

void AtsuEdit::SetFocus(bool focused) {
  if (focused) active_ = true;
  focused_ = focused;
}

void AtsuEdit::Idle() {
  if (LayOutSome() && !seen_.empty()) {
    // The first line in sight has kept its place, but others can have moved, or all have become higher.
    if (const Region moved = FindChanges(); !EmptyRgn(moved)) {
      HideCaret();
      const DrawingScope scope(moved);
      Draw();
      isCaretDue_ = true;
    }
  }
  if (!HasCaret()) return HideCaret();
  const uint32_t now = Clock::Ticks();
  const bool isElsewhere = caret_.offset && caret_.offset != selStart_;
  if (!isCaretDue_ && !isElsewhere && now - caretTick_ <= GetCaretTime()) return;
  const bool show = isCaretDue_ || isElsewhere || !caret_.offset;
  Show(caret_, show ? std::optional(selStart_) : std::nullopt);
  caretTick_ = now;
  isCaretDue_ = false;
}

Clock::Span AtsuEdit::NextIdle() const {
  if (!places_.IsAllKnown()) return {};
  if (!HasCaret()) return Clock::Span::max();
  if (isCaretDue_) return {};
  const int64_t left = int64_t{GetCaretTime()} + 1 - (Clock::Ticks() - caretTick_);
  return std::max<int64_t>(left, 0) * std::chrono::nanoseconds(std::chrono::seconds(1)) / 60;
}

bool AtsuEdit::LayOutSome() {
  constexpr Clock::Span kTurn = std::chrono::milliseconds(3);
  if (places_.IsAllKnown()) return false;
  // Who is writing looks at the line of the caret: that one stays, others can be found above it.
  const uint32_t active = ActiveEnd();
  const bool isSeen = wrapWidth_ != kNoWrap && IsFocused() && GetLine(CharPosAtXY(0, 0)).start <= active &&
                      active <= GetLine(CharPosAtXY(0, bounds_.bottom - bounds_.top - 1)).end;
  const int32_t top = isSeen ? GetLine(active).top : 0;
  places_.LayOutMore(Clock::Now() + kTurn);
  if (isSeen) scrollY_ = std::max(scrollY_ + GetLine(active).top - top, 0);
  return true;
}
}  // namespace qz
