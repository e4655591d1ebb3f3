/*
 * Measures, breaks and draws text one character at a time, with glyphs and advances from a cache
 * of fonts. Each advance is rounded to whole points once and used for all three tasks, so a line
 * is drawn as wide as it was measured. The text is bytes in the encoding of the font's script,
 * where a character takes one or two. The settings come from the current port, and drawing also
 * moves its pen.
 */
#include "platform/toolbox/QuickDrawText.h"

#include <hb.h>

#include <cmath>
#include <map>
#include <optional>

#include "platform/drawing/GlyphRuns.h"
#include "platform/drawing/PictureWriter.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/Script.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
// The characters of one font, with the advance that each always has.
class PlainFont {
 public:
  struct Character {
    cairo_scaled_font_t* font = nullptr;  // null: nothing to draw
    unsigned long glyph = 0;
    int width = 0;
  };

  // The reference holds until a call with other settings, which may empty the whole cache. Runs of
  // calls with the same settings skip the search. Styles such as underline aren't part of the key,
  // as they change neither glyphs nor advances here.
  static PlainFont& Of(const PortText& text) {
    using Key = std::tuple<int16_t, int16_t, int16_t, uint8_t>;
    static auto& known = *new std::map<Key, PlainFont>;
    static PlainFont* last = nullptr;
    static Key lastKey;
    const int16_t size = text.size > 0 ? text.size : 12;
    const auto face = static_cast<uint8_t>(text.face & (kBold | kItalic | kCondense | kExtend));
    const Key key(text.font, FamilyOf(text.font), size, face);
    if (last && key == lastKey) return *last;
    constexpr size_t kMostKept = 100;  // each has tables of 10 KB
    if (known.size() >= kMostKept) known.clear();
    last = &known.try_emplace(key, text.font, size, face).first->second;
    lastKey = key;
    return *last;
  }

  PlainFont(int16_t font, int16_t size, uint8_t face)
      : size_(size), extraWidth_(static_cast<int>(ExtraWidth(face) / IntToFixed(1))), script_(FontToScript(font)) {
    FillParseTable(leadBytes_, script_);
    auto description = DescribeFont(font, face, IntToFixed(size));
    fonts_.reset(pango_context_load_fontset(TextContext(), description.get(), nullptr));
    cairo_font_extents_t extents;
    cairo_scaled_font_extents(ScaledFontOf(LoadFont(font, face, IntToFixed(size)).get()).get(), &extents);
    // Metrics are rounded one by one, and the space between lines is kept from falling below zero.
    auto whole = [](double points) { return ToCoordinate(std::lround(points)); };
    info_ = {whole(extents.ascent), whole(extents.descent), whole(extents.max_x_advance),
             whole(std::max(0.0, extents.height - extents.ascent - extents.descent))};
  }

  const FontInfo& Info() const { return info_; }
  int Size() const { return size_; }

  // The text must not be empty. A lead byte with nothing behind it counts as one character, so
  // callers never step past the end.
  size_t SizeAt(std::string_view text) const {  // of the first character, in bytes
    return leadBytes_[static_cast<uint8_t>(text[0])] && text.size() > 1 ? 2 : 1;
  }
  const Character& At(std::string_view bytes) {  // one character's
    const auto first = static_cast<uint8_t>(bytes[0]);
    // Two bytes such as 0x82 and 0xA0 make the key 0x82A0. Entries are looked up on first use and
    // then stay in place as long as the font does.
    auto& place = bytes.size() == 1 ? single_[first] : double_[first << 8 | static_cast<uint8_t>(bytes[1])];
    if (!place) place = Find(bytes);
    return *place;
  }

 private:
  // Only the first code point of the converted text is used. Tabs have a width but no glyph,
  // controls have neither.
  Character Find(std::string_view bytes) {
    char32_t character[4] = {};
    constexpr uint32_t kHostUTF32 = std::endian::native == std::endian::big ? 0x18000100 : 0x1C000100;
    ConvertText(bytes, script_, kHostUTF32, reinterpret_cast<char*>(character), sizeof character);
    if (character[0] == '\t') return {nullptr, 0, static_cast<int>(TabWidth(IntToFixed(size_)) / IntToFixed(1))};
    if (IsControl(character[0])) return {};
    // The set may answer with a substitute font, so each character remembers which one its glyph
    // number belongs to.
    Font font(pango_fontset_get_font(fonts_.get(), character[0]));
    hb_codepoint_t glyph = 0;
    hb_font_get_nominal_glyph(pango_font_get_hb_font(font.get()), character[0], &glyph);
    ScaledFont& scaled = scaled_[font.get()];
    if (!scaled) scaled = ScaledFontOf(font.get());
    cairo_glyph_t placed{glyph, 0, 0};
    cairo_text_extents_t extents;
    cairo_scaled_font_glyph_extents(scaled.get(), &placed, 1, &extents);
    // An advance of 6.6 becomes 7, and with an extra width of -1 it is 6. It can't go below zero,
    // so text never runs backwards.
    return {scaled.get(), glyph, std::max(0, static_cast<int>(std::lround(extents.x_advance)) + extraWidth_)};
  }

  int16_t size_;
  int extraWidth_;
  uint32_t script_;
  uint8_t leadBytes_[256];
  FontInfo info_;
  std::unique_ptr<PangoFontset, GObjectUnref> fonts_;  // it and what stands in for characters that it lacks
  std::map<PangoFont*, ScaledFont> scaled_;
  std::optional<Character> single_[256];
  std::map<int, std::optional<Character>> double_;
};
}  // namespace

PortText GetPortText() { return GetPort()->text; }
void SetPortText(const PortText& text) { GetPort()->text = text; }
void TextFont(int16_t font) { GetPort()->text.font = font; }
void TextSize(int16_t size) { GetPort()->text.size = size; }
void TextFace(uint8_t face) { GetPort()->text.face = face; }
void TextMode(int16_t mode) { GetPort()->text.mode = mode; }

FontInfo GetFontInfo() { return PlainFont::Of(GetPort()->text).Info(); }

int TextWidth(std::string_view text) {
  PlainFont& font = PlainFont::Of(GetPort()->text);
  int64_t width = 0;
  for (size_t size; !text.empty(); text.remove_prefix(size)) {
    size = font.SizeAt(text);
    width += font.At(text.substr(0, size)).width;
  }
  constexpr int64_t kWidest = 1 << 30;  // any coordinate can be added to it
  return static_cast<int>(std::min(width, kWidest));
}

void DrawText(std::string_view text) {
  GrafPort& port = *GetPort();
  const int width = TextWidth(text);
  const Point from = port.pen;
  // The pen moves on even if the text is recorded or can't be painted, so the next piece starts in
  // the right place.
  port.pen.h = static_cast<int16_t>(from.h + width);
  if (port.recorder) return port.recorder->Text(from, text);
  cairo_t* painter = port.Painter();
  if (!painter || width == 0) return;

  PlainFont& font = PlainFont::Of(port.text);
  const Rect line{ToCoordinate(from.v - font.Info().ascent), from.h, ToCoordinate(from.v + font.Info().descent),
                  ToCoordinate(from.h + width)};
  // Only this mode paints a background, and it must come before the glyphs or it would cover them.
  if (port.text.mode == kSrcCopy) {
    SetSource(painter, port.backColor);
    cairo_new_path(painter);
    cairo_rectangle(painter, line.left, line.top, width, line.bottom - line.top);
    cairo_fill(painter);
  }
  SetSource(painter, port.text.mode == kSrcBic ? port.backColor : port.foreColor);

  // Kept between calls to save allocations; the last show() leaves it empty for the next.
  static auto& glyphs = *new std::vector<cairo_glyph_t>;
  cairo_scaled_font_t* drawn = nullptr;  // the font of those that wait
  auto show = [&] {
    if (!glyphs.empty()) ShowGlyphs(painter, drawn, glyphs);
    glyphs.clear();
  };
  int h = from.h;
  for (size_t size; !text.empty() && h < port.Bounds().right; text.remove_prefix(size)) {
    size = font.SizeAt(text);
    const PlainFont::Character& character = font.At(text.substr(0, size));
    if (character.font) {
      // Glyph numbers mean nothing in another font, so those that wait are shown before the font
      // changes.
      if (character.font != drawn) show();
      drawn = character.font;
      glyphs.push_back({character.glyph, static_cast<double>(h), static_cast<double>(from.v)});
    }
    h += character.width;
  }
  show();
  if (port.text.face & kUnderline) DrawUnderline(painter, from.h, from.v, width, font.Size());
  const int reach = font.Info().descent;  // slanted letters lean out, and high accents
  port.Touch({ToCoordinate(line.top - reach), ToCoordinate(line.left - reach), ToCoordinate(line.bottom + reach),
              ToCoordinate(line.right + reach)});
}

// Gives the number of bytes that fit into the width. Breaks are possible after blanks and on both
// sides of two-byte characters. With 6 points for each character and a width of 20, "ab cde"
// breaks after 3 bytes, behind the blank.
size_t StyledLineBreak(std::string_view text, int width) {
  PlainFont& font = PlainFont::Of(GetPort()->text);
  size_t lastBreak = 0, end = 0;
  for (int64_t reached = 0; end < text.size();) {
    const size_t size = font.SizeAt(text.substr(end));
    const bool isBlank = text[end] == ' ' || text[end] == '\t', isIdeograph = size == 2;
    if (isIdeograph) lastBreak = end;
    reached += font.At(text.substr(end, size)).width;
    // Blanks may stick out at the end of a line. A word that is too long is cut where it stops
    // fitting, but at least one character is taken, so a caller that goes on from there makes
    // progress.
    if (reached > width && !isBlank) return lastBreak ? lastBreak : std::max(end, size);
    end += size;
    if (isBlank || isIdeograph) lastBreak = end;
  }
  return end;
}
}  // namespace qz
