// Single lines of text, and their measures. The smooth renderer takes UTF-16, the old one bytes in its font's script.
#include "graphics/Graphics.h"
#include "graphics/KovaCoreGraphics.h"
#include "graphics/fonts.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/Script.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
// Takes the first line off the text. It ends with CR, LF or both.
template <class Text>
Text TakeLine(Text& text) {
  auto end = std::find_if(text.begin(), text.end(), [](auto unit) { return unit == '\r' || unit == '\n'; });
  const Text line = text.substr(0, static_cast<size_t>(end - text.begin()));
  if (end != text.end() && *end++ == '\r' && end != text.end() && *end == '\n') ++end;
  text.remove_prefix(static_cast<size_t>(end - text.begin()));
  return line;
}
}  // namespace

uint32_t Graphics::EncodingToRead(const string& text) const {
  if (text.Encoding() != kUnknownEncoding) return qz::EncodingToRead(text);
  return qz::EncodingToRead(string(text.Bytes(), kASCII)) == kUTF8 ? kUTF8 : GetDefaultEncoding();
}

// ---- Measures ----

uint32_t Graphics::GetDefaultEncoding() const {
  const uint32_t encoding = GetEncodingFromFont(state_.textFont);
  return encoding == kUnknownEncoding ? FontToScript(LookupFont(state_.textFont)) : encoding;
}

const FontInfo& Graphics::Info() {
  if (fontInfo_) return *fontInfo_;
  if (state_.usesOldRenderer) {
    SelectFont();
    fontInfo_ = GetFontInfo();
  } else {
    const PortText& text = ResolvedText();
    TextLayout sample;  // the other one may be in use
    sample.SetRunStyle({}, {text.font, text.face, IntToFixed(text.size), {}});
    const TextBounds bounds = sample.GetTypographicBounds({});
    auto whole = [](Fixed height) { return ToCoordinate(height / IntToFixed(1)); };
    fontInfo_ = {whole(bounds.ascent), whole(bounds.descent), 0, 0};
  }
  return *fontInfo_;
}

int32_t Graphics::FontAscent() { return OwnerPane() ? Info().ascent : 0; }
int32_t Graphics::FontDescent() { return OwnerPane() ? Info().descent : 0; }
int32_t Graphics::FontLeading() { return OwnerPane() ? Info().leading : 0; }
int32_t Graphics::FontHeight() {
  return OwnerPane() ? std::max(Info().ascent + Info().descent + Info().leading, 1) : 0;
}

int32_t Graphics::StringWidth(const string& text) {
  if (text.empty() || !OwnerPane()) return 0;
  if (state_.usesOldRenderer) return TextWidth(ToFontScript(text).Bytes());
  const TextBounds bounds = LayOut(ToUniChars(text)).GetTypographicBounds({0, ~0u});
  return static_cast<int32_t>((bounds.after - bounds.before + IntToFixed(1) - 1) / IntToFixed(1));
}

int32_t Graphics::GetStringDirection(const string& text) {
  if (text.empty()) return GetSysDirection();
  return state_.usesOldRenderer ? -1 : LayOut(ToUniChars(text)).IsRightToLeft();
}

// ---- Drawing ----

void Graphics::DrawString(const string& text, int32_t x, int32_t y, const Rect* clip) {
  if (!BeginDrawing()) return;
  const int32_t height = FontHeight();
  auto drawLines = [&](auto rest) {
    for (int64_t baseline = y; !rest.empty() && (!clip || baseline <= clip->bottom); baseline += height) {
      const auto line = TakeLine(rest);
      if (!line.empty() && (!clip || baseline >= clip->top - height) && CanSeeLine(x, baseline))
        DrawLine(line, x, baseline);
    }
  };
  if (state_.usesOldRenderer)
    drawLines(ToFontScript(text).Bytes());
  else
    drawLines(std::u16string_view(ToUniChars(text)));
}

bool Graphics::CanSeeLine(int64_t x, int64_t y) {
  if (turn_) return true;
  x -= state_.origin.h;
  y -= state_.origin.v;
  const FontInfo& font = Info();
  const int reach = font.descent;  // of slanted letters and high accents, beyond the line
  const Rect line{ToCoordinate(y - font.ascent - reach), ToCoordinate(x - reach),
                  ToCoordinate(y + font.descent + reach), INT16_MAX};
  return RectInRgn(SectRect(line, GetPortBounds(GetPort())), GetClip());
}

// ---- The old renderer ----

string Graphics::ToFontScript(const string& text) {
  SelectFont();
  const uint32_t from = EncodingToRead(text), to = FontScript();
  return from == to || from == kASCII ? text : ConvertText(text, from, to);
}

void Graphics::DrawLine(std::string_view line, int64_t x, int64_t y) {
  const Point at = ToPort(x, y);
  qz::MoveTo(at.h, at.v);
  DrawText(line);
}

// ---- The smooth renderer ----

std::u16string Graphics::ToUniChars(const string& text) const {
  return qz::ToUniChars(text.Bytes(), EncodingToRead(text));
}

TextLayout& Graphics::LayOut(std::u16string_view line) {
  const PortText& text = ResolvedText();
  layout_.SetText(line);
  const bool isForPaper = pane_ && pane_->IsPaper();
  layout_.SetRunStyle({0, ~0u}, {text.font, text.face, IntToFixed(text.size), state_.foreColor, isForPaper});
  layout_.SetLineFlush(TextFlush::kLeft, 0);
  return layout_;
}

void Graphics::DrawLine(std::u16string_view line, int64_t x, int64_t y) {
  LayOut(line);
  DrawLine(TextRange{0, ~0u}, x, y);
}

void Graphics::DrawLine(TextRange part, int64_t x, int64_t y) {
  const Point at = ToPort(x, y);
  const Fixed h = IntToFixed(at.h), v = IntToFixed(at.v);
  SelectFont();
  if (state_.alpha == 1 && !turn_) return layout_.DrawText(nullptr, part, h, v);  // faster
  const CGContext context = OpenTurnedContext();
  if (!context) return;
  const Rect bounds = GetPortBounds(GetPort());
  layout_.DrawText(context.get(), part, h, IntToFixed(bounds.bottom - bounds.top) - v);
}
}  // namespace qz
