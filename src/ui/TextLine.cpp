#include "ui/TextLine.h"

#include <algorithm>

#include "graphics/Graphics.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "platform/toolbox/Theme.h"
#include "ui/clipboard.h"
#include "ui/eventLayer.h"

namespace qz {
namespace {
constexpr int kMargin = 7;
constexpr Clock::Span kBlink = std::chrono::milliseconds(530);

TextStyle FieldStyle() {
  TextStyle style = kThemeLabel;
  style.color = GetThemeTextColor(1);
  return style;
}
int Points(Fixed length) { return static_cast<int>((length + 0x8000) >> 16); }

string ToText(std::u16string_view units) {
  const std::string_view bytes(reinterpret_cast<const char*>(units.data()), 2 * units.size());
  std::string text(LongestConversion(bytes.size(), kHostUTF16, kUTF8), '\0');
  text.resize(ConvertText(bytes, kHostUTF16, kUTF8, text.data(), text.size()).value_or(0));
  return string(text, kUTF8);
}
}  // namespace

TextLine::TextLine(SubPane* owner, const Rect& bounds) : SubPane(owner, 0, bounds) {
  layout_.SetRunStyle({0, 0}, FieldStyle());
}

string TextLine::Text() const { return ToText(layout_.Text()); }

void TextLine::SetText(const string& text) {
  layout_.SetText(ToUTF16(text.GetUTF8String().Bytes()));
  layout_.SetRunStyle({0, Length()}, FieldStyle());
  MoveTo(Length(), false);
}

void TextLine::Select(uint32_t start, uint32_t end) {
  anchor_ = std::min(start, Length());
  MoveTo(std::min(end, Length()), true);
}

void TextLine::MoveTo(uint32_t offset, bool extends) {
  caret_ = offset;
  if (!extends) anchor_ = offset;
  ShowCaret();
}

// Seen, in sight, and anew from now on.
void TextLine::ShowCaret() {
  const int room = Width() - 2 * kMargin;
  const int caret = Points(layout_.OffsetToPosition({0, Length()}, caret_).upperX);
  const int length = Points(layout_.GetTypographicBounds({0, Length()}).after);
  scrolled_ = std::clamp(scrolled_, caret - room, caret);
  scrolled_ = std::clamp(scrolled_, 0, std::max(length - room, 0));
  isCaretSeen_ = true;
  blinksAt_ = Clock::Now() + kBlink;
  InvalidatePane();
}

void TextLine::GainedFocus() { ShowCaret(); }

void TextLine::FocusIdle() {
  if (Clock::Now() < blinksAt_) return;
  isCaretSeen_ = !isCaretSeen_;
  blinksAt_ = Clock::Now() + kBlink;
  InvalidatePane();
}

void TextLine::Redraw(Graphics& graphics) {
  if (!graphics.BeginDrawing()) return;
  const bool hasFocus = GetFocusPane() == this;
  DrawThemeWell(Bounds(), {.enabled = IsEnabled(), .focused = hasFocus, .active = IsActive()});

  const Region before = GetClip();
  Rect inside = Bounds();
  inside.left = ToCoordinate(inside.left + kMargin - 1), inside.right = ToCoordinate(inside.right - kMargin + 1);
  SetClip(SectRgn(before, Region(inside)));
  const TextRange all{0, Length()};
  const TextBounds measured = layout_.GetTypographicBounds(all);
  const Fixed x = IntToFixed(Bounds().left + kMargin - scrolled_);
  const Fixed y =
      (IntToFixed(Bounds().top + Bounds().bottom) + measured.ascent - measured.descent) / 2 & ~Fixed{0xFFFF};
  if (hasFocus && caret_ != anchor_) {
    const RGBColor color = GetForeColor();
    RGBForeColor(LMGetHiliteRGB());
    PaintRgn(layout_.GetTextHighlight(all, {Start(), End() - Start()}, x, y));
    RGBForeColor(color);
  }
  layout_.DrawText(nullptr, all, x, y);
  if (hasFocus && caret_ == anchor_ && isCaretSeen_) {
    const int at = Points(x + layout_.OffsetToPosition(all, caret_).upperX);
    const RGBColor color = GetForeColor();
    RGBForeColor(GetThemeTextColor(1));
    FillRect(RectAt(at, Points(y - measured.ascent), 1, Points(measured.ascent + measured.descent)));
    RGBForeColor(color);
  }
  SetClip(before);
}

// ---- The mouse ----

uint32_t TextLine::OffsetAt(int x) {
  return layout_.PositionToOffset({0, Length()}, IntToFixed(x - Bounds().left - kMargin + scrolled_));
}

bool TextLine::HandleClick(int x, int, int modifiers) {
  static uint32_t lastClick;
  const uint32_t now = GetCurrentEventTimeInTicks();
  const bool isDouble = GetFocusPane() == this && now - std::exchange(lastClick, now) < GetDblTime();
  SetFocus();
  if (isDouble) return SelectAll(), true;
  MoveTo(OffsetAt(x), modifiers & kShiftKey);
  CaptureMouse(this);
  return true;
}
void TextLine::HandleMouseDrag(int x, int) {
  if (const uint32_t offset = OffsetAt(x); offset != caret_) MoveTo(offset, true);
}

// ---- The keyboard ----

void TextLine::Replace(uint32_t start, uint32_t end, std::u16string_view text) {
  layout_.DeleteText({start, end - start});
  layout_.InsertText(start, text);
  MoveTo(start + static_cast<uint32_t>(text.size()), false);
  if (changed) changed();
}

uint32_t TextLine::Beside(int direction, TextStep step) {
  if (step == TextStep::kWord)
    return (direction < 0) != layout_.IsRightToLeft() ? layout_.StepBack(caret_, step) : layout_.StepOn(caret_, step);
  const TextRange all{0, Length()};
  return direction < 0 ? layout_.LeftwardCursorPosition(all, caret_) : layout_.RightwardCursorPosition(all, caret_);
}

bool TextLine::HandleUnicodeInput(char32_t character, int key, int modifiers) {
  using namespace keychar;
  const bool extends = modifiers & kShiftKey;
  const TextStep step = modifiers & kOptionKey ? TextStep::kWord : TextStep::kCluster;
  const bool hasSelection = caret_ != anchor_;
  switch (character) {
    case kHome:
    case kUp:
      return MoveTo(0, extends), true;
    case kEnd:
    case kDown:
      return MoveTo(Length(), extends), true;
    case kLeft:
      if (hasSelection && !extends) return MoveTo(Start(), false), true;
      return MoveTo(Beside(-1, step), extends), true;
    case kRight:
      if (hasSelection && !extends) return MoveTo(End(), false), true;
      return MoveTo(Beside(1, step), extends), true;
    case kBackspace:
    case kDelete: {
      uint32_t other = anchor_;
      if (!hasSelection)
        other = character == kBackspace ? layout_.StepBack(caret_, step) : layout_.StepOn(caret_, step);
      if (other != caret_) Replace(std::min(other, caret_), std::max(other, caret_), {});
      return true;
    }
  }
  if (character < ' ' || modifiers & (kControlKey | kOptionKey))
    return SubPane::HandleUnicodeInput(character, key, modifiers);
  Replace(Start(), End(), UnitsOf(character));
  return true;
}

bool TextLine::HandleCmdKeyPress(char character, int key, int modifiers) {
  switch (character) {
    case 'a':
      return SelectAll(), true;
    case 'x':
    case 'c':
      if (caret_ != anchor_) Copy();
      if (character == 'x' && caret_ != anchor_) Replace(Start(), End(), {});
      return true;
    case 'v':
      return Paste(), true;
    case keychar::kLeft:  // with Control these go to words here
    case keychar::kRight:
    case keychar::kBackspace:
    case keychar::kDelete:
      return HandleUnicodeInput(static_cast<char32_t>(character), key, (modifiers & ~kCommandKey) | kOptionKey);
    default:
      return SubPane::HandleCmdKeyPress(character, key, modifiers);
  }
}

void TextLine::Copy() const {
  string selected = ToText(std::u16string_view(layout_.Text()).substr(Start(), End() - Start()));
  PutStringOnClipboard(selected, false);
}

void TextLine::Paste() {
  std::u16string text = ToUTF16(GetStringFromClipboard().Bytes());
  text.resize(std::min(text.find_first_of(u"\r\n"), text.size()));  // the first line
  std::erase_if(text, [](char16_t unit) { return unit < ' ' || unit == 127; });
  if (!text.empty()) Replace(Start(), End(), text);
}
}  // namespace qz
