/*
 * Turns styled text into runs of placed glyphs, and draws them. ShapeText asks the cache
 * ShapedTexts first and has a Shaper do the work on a miss; ShapePart shapes each time, in
 * directions that its caller gives. The Shaper converts the text to UTF-8 for Pango, but its
 * results count in UTF-16 units again. Their edges are running widths, from which DrawGlyphs finds
 * the place of a part. ShowGlyphs then chooses a way to paint by the size in pixels.
 */
#include "platform/drawing/GlyphRuns.h"

#include <cairo-ft.h>
#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "platform/drawing/Port.h"

namespace qz {
namespace {
struct FreeAttributes {
  void operator()(PangoAttrList* list) const { pango_attr_list_unref(list); }
};
struct FreeGlyphs {
  void operator()(PangoGlyphString* glyphs) const { pango_glyph_string_free(glyphs); }
};

// Pango reads UTF-8.
struct UTF8 {
  // hasDirections: the text's directions are known, so that its marks for them need not divide it any more.
  UTF8(std::u16string_view text, bool hasDirections) {
    bytes.reserve(text.size());
    units.reserve(text.size() + 1);
    constexpr int kMostMarks = 100;  // on one letter. HarfBuzz takes the square of their number, and aborts at 32768
    constexpr UChar32 kNoWidth = 0x200B;
    int marks = 0;
    for (size_t i = 0; i < text.size();) {
      uint32_t start = static_cast<uint32_t>(i);
      UChar32 character;
      U16_NEXT(text.data(), i, text.size(), character);
      // Half a surrogate pair has no form in UTF-8, and a zero would end the text.
      if (U_IS_SURROGATE(character) || character == 0) character = 0xFFFD;
      marks = U_GET_GC_MASK(character) & U_GC_M_MASK ? marks + 1 : 0;
      // Replaced, not removed, so that its units still have bytes. The count goes on, so that all
      // marks from the 101st on are replaced until another character comes.
      if (marks > kMostMarks || (hasDirections && IsDirectionMark(character))) character = kNoWidth;
      char letters[4];
      int count = g_unichar_to_utf8(static_cast<gunichar>(character), letters);
      bytes.append(letters, static_cast<size_t>(count));
      units.insert(units.end(), static_cast<size_t>(count), start);
    }
    units.push_back(static_cast<uint32_t>(text.size()));
  }
  // A unit inside a surrogate pair gives the byte behind the pair, and the text's length gives the
  // number of bytes.
  guint ByteAt(uint32_t unit) const {
    return static_cast<guint>(std::lower_bound(units.begin(), units.end(), unit) - units.begin());
  }
  std::string bytes;
  // Example: "aé" takes three bytes, with the units 0, 1, 1 and the end 2. The numbers never fall,
  // which the search in ByteAt needs.
  std::vector<uint32_t> units;  // where each byte's character begins, and the end
};

bool IsRightToLeft(std::u16string_view text) {
  auto direction = ubidi_getBaseDirection(text.data(), static_cast<int32_t>(text.size()));
  return direction == UBIDI_NEUTRAL ? GetSysDirection() : direction == UBIDI_RTL;
}

// The bits that change glyphs or widths. Styles that differ in other bits alone share their
// shapes.
constexpr uint8_t kShapingFaces = kBold | kItalic | kCondense | kExtend;

// Good for one call of Shape, which gives away made_. The text and the styles are views and must
// last until then.
class Shaper {
 public:
  Shaper(std::u16string_view text, std::span<const TextLayout::Run> styles, bool hasDirections = false)
      : text_(text), styles_(styles), utf8_(text, hasDirections), made_(std::make_shared<GlyphRuns>()) {}

  std::shared_ptr<const GlyphRuns> Shape(std::span<const LevelRun> levels, bool isRightToLeft) {
    made_->isRightToLeft = isRightToLeft;
    made_->edges.assign(text_.size() + 1, 0);
    const PangoDirection direction = made_->isRightToLeft ? PANGO_DIRECTION_RTL : PANGO_DIRECTION_LTR;
    const int length = static_cast<int>(utf8_.bytes.size());
    const auto attributes = Attributes();
    GList* items = pango_itemize_with_base_dir(TextContext(), direction, utf8_.bytes.c_str(), 0, length,
                                               attributes.get(), nullptr);
    for (GList* item = items; item; item = item->next) Add(static_cast<PangoItem*>(item->data), levels);
    g_list_free_full(items, [](gpointer item) { pango_item_free(static_cast<PangoItem*>(item)); });
    Fixed before = 0;  // so far each unit's place holds its own width
    // Example: the widths 5 and 7 and the last place's 0 become 0, 5 and 12. So the width of a
    // range is the difference of two edges.
    for (Fixed& edge : made_->edges) before += std::exchange(edge, before);
    // The styles count even without glyphs, so an empty text has the height of its font. The runs
    // may add to it, as Pango takes other fonts for missing letters.
    for (const TextLayout::Run& run : styles_) Include(HeightsOf(run.style.font, run.style.face, run.style.size));
    for (const GlyphRun& run : made_->runs) Include(run.heights);
    return made_;
  }

 private:
  std::unique_ptr<PangoAttrList, FreeAttributes> Attributes() {
    std::unique_ptr<PangoAttrList, FreeAttributes> list(pango_attr_list_new());
    for (size_t i = 0, next; i < styles_.size(); i = next) {  // a change of colour parts no letters
      const TextStyle& style = styles_[i].style;
      for (next = i + 1; next < styles_.size() && HaveSameShapes(style, styles_[next].style);) ++next;
      auto font = DescribeFont(style.font, style.face, style.size);
      PangoAttribute* attribute = pango_attr_font_desc_new(font.get());
      attribute->start_index = utf8_.ByteAt(styles_[i].range.start);
      // One attribute reaches from the first of the equal styles to the end of the last, so the
      // runs must be in order and without gaps.
      attribute->end_index = utf8_.ByteAt(styles_[next - 1].range.start + styles_[next - 1].range.length);
      pango_attr_list_insert(list.get(), attribute);
    }
    // A caret must find its place between any two letters.
    pango_attr_list_insert(list.get(), pango_attr_font_features_new("liga=0, clig=0"));
    return list;
  }

  void Include(const FontHeights& heights) {
    made_->heights.ascent = std::max(made_->heights.ascent, heights.ascent);
    made_->heights.descent = std::max(made_->heights.descent, heights.descent);
  }

  // In the directions of the levels, if there are any.
  void Add(PangoItem* item, std::span<const LevelRun>& levels) {
    for (; !levels.empty(); levels = levels.subspan(1)) {
      const int end = static_cast<int>(utf8_.ByteAt(levels[0].end));
      if (end >= item->offset + item->length) break;
      if (end <= item->offset) continue;
      const char* start = utf8_.bytes.c_str() + item->offset;
      const int bytes = end - item->offset;
      // Cuts off the front, and item becomes the rest. Example: an item of the bytes 0 to 10, with
      // levels that end at 4 and 10, is shaped as 0 to 4 and 4 to 10.
      PangoItem* first = pango_item_split(item, bytes, static_cast<int>(g_utf8_strlen(start, bytes)));
      first->analysis.level = levels[0].level;
      Add(first);
      pango_item_free(first);
    }
    if (!levels.empty()) item->analysis.level = levels[0].level;
    Add(item);
  }

  void Add(PangoItem* item) {
    const auto offset = static_cast<size_t>(item->offset);
    const uint32_t end = utf8_.units[offset + static_cast<size_t>(item->length)];
    GlyphRun run{utf8_.units[offset],
                 end,
                 item->analysis.level,
                 HeightsOf(item->analysis.font),
                 ScaledFontOf(item->analysis.font),
                 {},
                 {}};
    std::unique_ptr<PangoGlyphString, FreeGlyphs> shaped(pango_glyph_string_new());
    // The whole text goes along, since neighbouring letters can decide a shape, as in Arabic.
    // Positions are rounded for the screen, but not for paper.
    pango_shape_item(item, utf8_.bytes.c_str(), static_cast<int>(utf8_.bytes.size()), nullptr, shaped.get(),
                     StyleAt(styles_, run.start).style.isForPaper ? PANGO_SHAPE_NONE : PANGO_SHAPE_ROUND_POSITIONS);
    const auto count = static_cast<size_t>(shaped->num_glyphs);
    auto unitOf = [&](size_t glyph) { return utf8_.units[offset + static_cast<size_t>(shaped->log_clusters[glyph])]; };
    const bool isRightToLeft = run.level & 1;
    run.glyphs.reserve(count);
    run.units.reserve(count);
    Fixed left = 0;
    uint32_t previous = end;
    for (size_t first = 0, next; first < count; first = next) {  // glyphs of the same characters
      const uint32_t unit = unitOf(first);
      for (next = first + 1; next < count && unitOf(next) == unit;) ++next;
      // Glyphs go from left to right, so from right to left their units fall. Example: groups at
      // 2, 1 and 0 in a run of 3 units end at 3, 2 and 1, each where the one before it began.
      const uint32_t unitsEnd = isRightToLeft ? previous : next < count ? unitOf(next) : end;
      previous = unit;
      const TextStyle& style = StyleAt(styles_, unit).style;
      Fixed width = 0;
      // Asked first, as IsControl holds for a tab too. Other control characters get neither glyph
      // nor width.
      if (text_[unit] == '\t') {
        width = TabWidth(style.size);
      } else if (!IsControl(text_[unit])) {
        for (size_t i = first; i < next; ++i) {
          const PangoGlyphInfo& glyph = shaped->glyphs[i];
          const double x = Points(left + width) + glyph.geometry.x_offset / kPangoUnits;
          width += Fixed{glyph.geometry.width} * (IntToFixed(1) / PANGO_SCALE);
          // Has nothing to draw, but its width counts and is already added.
          if (glyph.glyph == PANGO_GLYPH_EMPTY) continue;
          // No font has the character: the font's sign for that.
          const unsigned long index = glyph.glyph & PANGO_GLYPH_UNKNOWN_FLAG ? 0 : glyph.glyph;
          run.glyphs.push_back({index, x, glyph.geometry.y_offset / kPangoUnits});
          run.units.push_back(unit);
        }
        // Once for the group, not for each glyph. A condensed mark without a width would otherwise
        // get -1, and the edges would run backwards.
        width = std::max<Fixed>(width + ExtraWidth(style.face), 0);
      }
      left += width;
      // A caret inside takes an even share.
      const Fixed units = unitsEnd - unit;
      // The difference of rounded totals loses nothing: a width of 10 over 3 units gives 3, 3 and
      // 4.
      for (Fixed i = 0; i < units; ++i) made_->edges[unit + i] = width * (i + 1) / units - width * i / units;
    }
    made_->runs.push_back(std::move(run));
  }

  static constexpr double kPangoUnits = PANGO_SCALE;
  std::u16string_view text_;
  std::span<const TextLayout::Run> styles_;
  UTF8 utf8_;
  std::shared_ptr<GlyphRuns> made_;
};

// Two generations: what is used moves to the young one. When that is full, it becomes the old one, which goes.
class ShapedTexts {
 public:
  // Gives the key's place, which is empty if the text is new; the caller then fills it, before it
  // asks for another.
  std::shared_ptr<const GlyphRuns>& Of(const std::u16string& key) {
    if (auto found = young_.find(key); found != young_.end()) return found->second;
    // Counts the units of the young keys. Example: 131 keys of 1000 units fit; the 132nd would
    // make 132000, more than 131072, and begins a new generation.
    if (size_ += key.size(); size_ > kMostUnits) {
      old_ = std::exchange(young_, {});
      size_ = key.size();
    }
    auto& place = young_[key];
    if (auto found = old_.find(key); found != old_.end()) place = found->second;
    return place;
  }

 private:
  static constexpr size_t kMostUnits = 1 << 17;  // about 6 MB in each generation
  using Texts = std::unordered_map<std::u16string, std::shared_ptr<const GlyphRuns>>;
  Texts young_, old_;
  size_t size_ = 0;
};

bool HasColors(cairo_scaled_font_t* font) {
  // A face that was locked must be unlocked again on each way out; null means that there is
  // nothing to unlock.
  const FT_Face face = cairo_ft_scaled_font_lock_face(font);
  if (!face) return false;
  const bool hasColors = FT_HAS_COLOR(face);
  cairo_ft_scaled_font_unlock_face(font);
  return hasColors;
}

// Cairo keeps images of the 16,384 glyphs drawn last. That is fast, and takes no more than 64 MB as long as none of
// them is larger than this. Emoji, of which a text has few, may be twice as large.
constexpr double kLargestImage = 64, kLargestEmoji = 128;  // pixels

// How many pixels high an image takes the font's letters; 0 for a page, which keeps its text.
double SizeInPixels(cairo_surface_t* target, const cairo_matrix_t& size) {
  if (cairo_surface_get_type(target) != CAIRO_SURFACE_TYPE_IMAGE) return 0;
  double scale, sameScale;
  cairo_surface_get_device_scale(target, &scale, &sameScale);
  return size.yy * scale;
}

// They are pictures, without a path. So those of one size are enlarged.
void ShowLargeEmoji(cairo_t* painter, cairo_scaled_font_t* font, const cairo_matrix_t& size,
                    std::span<const cairo_glyph_t> glyphs) {
  const double enlarged = size.yy / kLargestEmoji;
  // Exactly the same for all sizes, so that cairo knows it again.
  const auto scaled = [&](double part) { return part / size.yy * kLargestEmoji; };
  // Example: a size of 256 becomes 128 here and is enlarged by 2 when painted. The other parts
  // keep their ratio to yy.
  const cairo_matrix_t small{scaled(size.xx), scaled(size.yx), scaled(size.xy), kLargestEmoji, 0, 0};
  const cairo_matrix_t same{1, 0, 0, 1, 0, 0};
  cairo_font_options_t* options = cairo_font_options_create();
  cairo_scaled_font_get_font_options(font, options);
  const ScaledFont smaller(cairo_scaled_font_create(cairo_scaled_font_get_font_face(font), &small, &same, options));
  cairo_font_options_destroy(options);
  for (const cairo_glyph_t& glyph : glyphs) {
    cairo_glyph_t drawn{glyph.index, 0, 0};
    cairo_text_extents_t extents;
    cairo_scaled_font_glyph_extents(smaller.get(), &drawn, 1, &extents);
    // Example: ink that begins at 3.5 is moved by 1 - 3 = -2 to 1.5. The 3 in withEdges makes room
    // for an empty pixel on both sides and for such a fraction.
    drawn.x = 1 - std::floor(extents.x_bearing);  // with an empty pixel around it
    drawn.y = 1 - std::floor(extents.y_bearing);
    auto withEdges = [](double length) { return static_cast<int>(std::ceil(length)) + 3; };
    const Surface picture(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, withEdges(extents.width), withEdges(extents.height)));
    const std::unique_ptr<cairo_t, CairoDestroy> context(cairo_create(picture.get()));
    cairo_set_source(context.get(), cairo_get_source(painter));
    cairo_set_scaled_font(context.get(), smaller.get());
    cairo_show_glyphs(context.get(), &drawn, 1);
    cairo_save(painter);
    cairo_translate(painter, glyph.x, glyph.y);
    cairo_scale(painter, enlarged, enlarged);
    // Shifted back, so that the glyph's origin and not the picture's corner lies at the glyph's
    // place.
    cairo_set_source_surface(painter, picture.get(), -drawn.x, -drawn.y);
    cairo_paint(painter);
    cairo_restore(painter);
  }
}
}  // namespace

bool IsControl(char32_t character) {
  return character < ' ' || (character >= 0x7F && character < 0xA0) || character == 0x2028 || character == 0x2029;
}

bool IsDirectionMark(char32_t character) {
  return character == 0x061C || character == 0x200E || character == 0x200F ||
         (character >= 0x202A && character <= 0x202E) || (character >= 0x2066 && character <= 0x2069);
}

// Needs at least one run, in the order of their starts. The search begins at the second, so
// behind[-1] exists for every unit. Example: with starts 0, 5 and 9, unit 7 finds 9 and gives the
// run from 5.
const TextLayout::Run& StyleAt(std::span<const TextLayout::Run> styles, uint32_t unit) {
  auto behind = std::upper_bound(styles.begin() + 1, styles.end(), unit,
                                 [](uint32_t at, const TextLayout::Run& run) { return at < run.range.start; });
  return behind[-1];
}

// What is compared here must also be in the key of ShapeText, or texts of different shapes would
// share a place.
bool HaveSameShapes(const TextStyle& a, const TextStyle& b) {
  return a.font == b.font && a.size == b.size && a.isForPaper == b.isForPaper &&
         ((a.face ^ b.face) & kShapingFaces) == 0;
}

std::shared_ptr<const GlyphRuns> ShapeText(std::u16string_view text, std::span<const TextLayout::Run> styles) {
  static auto& known = *new ShapedTexts;
  static auto& key = *new std::u16string;
  // The number of runs tells how much of the key is styles, so that letters can't be taken for
  // one.
  key.assign(1, static_cast<char16_t>(styles.size()));
  for (const TextLayout::Run& run : styles) {
    // Each field has its own bits. Without the cast to uint16_t, the sign of a negative font
    // number would fill the fields above it. FamilyOf makes the system font miss the cache once
    // another family stands behind it.
    const uint64_t numbers[] = {uint64_t{run.range.start} << 32 | static_cast<uint64_t>(run.style.isForPaper) << 24 |
                                    static_cast<uint64_t>(run.style.face & kShapingFaces) << 16 |
                                    static_cast<uint16_t>(FamilyOf(run.style.font)),
                                static_cast<uint64_t>(run.style.size)};
    key.append(reinterpret_cast<const char16_t*>(numbers), sizeof numbers / (sizeof(char16_t)));
  }
  key += text;
  auto& place = known.Of(key);
  if (!place) place = Shaper(text, styles).Shape({}, IsRightToLeft(text));
  return place;
}

// The levels must be in order, and their ends count in units from the start of this text.
std::shared_ptr<const GlyphRuns> ShapePart(std::u16string_view text, std::span<const TextLayout::Run> styles,
                                           std::span<const LevelRun> levels, bool isRightToLeft) {
  return Shaper(text, styles, true).Shape(levels, isRightToLeft);
}

void DrawGlyphs(cairo_t* painter, const GlyphRuns& text, const GlyphRun& run, TextRange part, double x, double y) {
  const uint32_t start = part.start, end = part.start + part.length;
  size_t first = 0, last = run.glyphs.size();
  const bool isRightToLeft = run.level & 1;
  if (start > run.start || end < run.end) {
    auto place = [&](uint32_t unit) {  // of the first glyph that isn't before it
      // Here the units fall, so the search is for the first glyph below the unit. Example: with
      // units 2, 1, 0 and the part 0 to 2, first becomes 1 and last 3.
      auto found = isRightToLeft ? std::lower_bound(run.units.begin(), run.units.end(), unit, std::greater_equal<>())
                                 : std::lower_bound(run.units.begin(), run.units.end(), unit);
      return static_cast<size_t>(found - run.units.begin());
    };
    first = place(isRightToLeft ? end : start);
    last = place(isRightToLeft ? start : end);
    // What lies to the left of the part, as x is meant for the part and glyphs are placed from the
    // run's left edge. Example: with edges 0, 10, 20, 30, the part 1 to 3 has 10 before it; from
    // right to left, the part 0 to 2 has 30 - 20 = 10.
    Fixed before = isRightToLeft ? text.edges[run.end] - text.edges[end] : text.edges[start] - text.edges[run.start];
    x -= Points(before);
  }
  if (first >= last) return;
  static auto& placed = *new std::vector<cairo_glyph_t>;  // moving the painter instead would cost it its font
  placed.assign(run.glyphs.begin() + static_cast<ptrdiff_t>(first), run.glyphs.begin() + static_cast<ptrdiff_t>(last));
  for (cairo_glyph_t& glyph : placed) {
    glyph.x += x;
    glyph.y += y;
  }
  ShowGlyphs(painter, run.font.get(), placed);
}

// Small glyphs and those for a page go to cairo as they are, larger emoji are enlarged pictures,
// and larger letters are filled outlines. At 100 pixels, letters are filled, while emoji still go
// to cairo.
void ShowGlyphs(cairo_t* painter, cairo_scaled_font_t* font, std::span<const cairo_glyph_t> glyphs) {
  cairo_set_scaled_font(painter, font);
  cairo_matrix_t size;
  cairo_scaled_font_get_font_matrix(font, &size);
  const double pixels = SizeInPixels(cairo_get_target(painter), size);
  const bool areEmoji = pixels > kLargestImage && HasColors(font);
  if (pixels <= (areEmoji ? kLargestEmoji : kLargestImage))
    return cairo_show_glyphs(painter, glyphs.data(), static_cast<int>(glyphs.size()));
  if (areEmoji) return ShowLargeEmoji(painter, font, size, glyphs);
  for (const cairo_glyph_t& glyph : glyphs) {  // one by one is faster
    // A path that the painter still has would be filled along with the glyph.
    cairo_new_path(painter);
    cairo_glyph_path(painter, &glyph, 1);
    cairo_fill(painter);
  }
}

void DrawUnderline(cairo_t* painter, double x, double y, double width, double size) {
  // Example: size 12 gives the least thickness, 1, and size 40 gives 2. The line begins one
  // thickness below y.
  const double thickness = std::max(1.0, std::floor(size / 16));
  cairo_new_path(painter);
  cairo_rectangle(painter, x, y + thickness, width, thickness);
  cairo_fill(painter);
}
}  // namespace qz
