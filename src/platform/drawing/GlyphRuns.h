// Texts as glyphs: shaped once, then measured and drawn from here. Internal to the drawing of text.
//
// Shaping goes through pango, with one font map for the whole process. What has been shaped lately is remembered by its
// text and fonts, so that a window that is drawn again costs no shaping.
#pragma once
#include <pango/pangocairo.h>

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "platform/toolbox/TextLayout.h"

namespace qz {
// ---- Fonts (Fonts.cpp) ----

PangoContext* TextContext();  // borrowed. How all text is shaped and smoothed

struct FreeFontDescription {
  void operator()(PangoFontDescription* font) const { pango_font_description_free(font); }
};
using FontDescription = std::unique_ptr<PangoFontDescription, FreeFontDescription>;
FontDescription DescribeFont(int16_t font, uint8_t face, Fixed size);  // any number: unknown ones are the system font
// The font's number, and for the system font that of its family. What is remembered of fonts goes by this one: when a
// display opens, the system font becomes the desktop's.
int16_t FamilyOf(int16_t font);

struct GObjectUnref {
  void operator()(void* object) const { g_object_unref(object); }
};
using Font = std::unique_ptr<PangoFont, GObjectUnref>;
Font LoadFont(int16_t font, uint8_t face, Fixed size);

struct FontHeights {
  Fixed ascent = 0, descent = 0;
};
FontHeights HeightsOf(PangoFont* font);
FontHeights HeightsOf(int16_t font, uint8_t face, Fixed size);  // remembered

inline double Points(Fixed fixed) { return static_cast<double>(fixed) / IntToFixed(1); }
Fixed ExtraWidth(uint8_t face);            // what it adds to each character
Fixed TabWidth(Fixed size);                // of every tab, wherever it stands
bool IsControl(char32_t character);        // all but tabs have neither width nor look
bool IsDirectionMark(char32_t character);  // neither, too: it only directs the letters around it

// ---- Glyphs ----

struct DestroyScaledFont {
  void operator()(cairo_scaled_font_t* font) const { cairo_scaled_font_destroy(font); }
};
using ScaledFont = std::unique_ptr<cairo_scaled_font_t, DestroyScaledFont>;
ScaledFont ScaledFontOf(PangoFont* font);

// Neighbouring characters in one font and one direction.
struct GlyphRun {
  uint32_t start, end;  // UTF-16 units
  uint8_t level;        // odd: from right to left
  FontHeights heights;
  ScaledFont font;
  std::vector<cairo_glyph_t> glyphs;  // from left to right, from (0, 0) on
  std::vector<uint32_t> units;        // the first unit of each glyph's characters
};

struct GlyphRuns {
  bool isRightToLeft = false;  // the text as a whole
  std::vector<GlyphRun> runs;  // in the order of the text
  std::vector<Fixed> edges;    // how wide the text before each unit is, and, last, the whole
  // Of the highest. Also where nothing of a style's own font is to be seen, so that all lines of it have its height.
  FontHeights heights;
};

// Neighbouring characters that go in the same direction.
struct LevelRun {
  uint32_t end;
  uint8_t level;  // odd: from right to left
};

// The run of styles that the unit belongs to; at the end of the text the last one.
const TextLayout::Run& StyleAt(std::span<const TextLayout::Run> styles, uint32_t unit);

// The styles are runs without gaps. The same text in the same styles costs next to nothing the next time.
std::shared_ptr<const GlyphRuns> ShapeText(std::u16string_view text, std::span<const TextLayout::Run> styles);
// A part of a longer text, which gives it its directions. It isn't remembered.
std::shared_ptr<const GlyphRuns> ShapePart(std::u16string_view text, std::span<const TextLayout::Run> styles,
                                           std::span<const LevelRun> levels, bool isRightToLeft);

// Draws a part of a run in the painter's colour, its left end at (x, y) on the baseline.
void DrawGlyphs(cairo_t* painter, const GlyphRuns& text, const GlyphRun& run, TextRange part, double x, double y);

// At their places, in the painter's colour.
void ShowGlyphs(cairo_t* painter, cairo_scaled_font_t* font, std::span<const cairo_glyph_t> glyphs);

void DrawUnderline(cairo_t* painter, double x, double y, double width, double size);
}  // namespace qz
