/*
 * Draws the parts of the theme with cairo: boxes with a line around them, open lines, labels and
 * title bars. Colours are numbers of the form 0xRRGGBB, and the drawing goes into the current
 * port, save in the helpers that are handed a painter or a surface. Small boxes are copied from a
 * store of painted images where the port has pixels to reach directly, and painted afresh
 * elsewhere. A title bar finds its boxes with one function for both drawing and hit testing, so
 * the two agree. The store and the buffer for label text are static and shared by all calls, so
 * drawing has to stay on one thread.
 */
#include "platform/display/ThemeDrawing.h"

#include <algorithm>
#include <map>
#include <numbers>
#include <tuple>

#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "platform/toolbox/TextEncodingConverter.h"

namespace qz::theme {
namespace {
// Adds it to the path, inset on all sides. The radius is the one without the inset.
void AddRounded(cairo_t* painter, const Rect& bounds, double inset, double radius, bool isSquareBelow = false) {
  constexpr double kQuarter = std::numbers::pi / 2;
  const double left = bounds.left + inset, top = bounds.top + inset;
  const double right = bounds.right - inset, bottom = bounds.bottom - inset;
  // Less the inset, the corners stay concentric: 5 at the outer edge becomes 4 within a line of
  // one point. Half the shorter side is the limit, so the arcs of a small box don't run into each
  // other. The inner max keeps that limit from going below 0, which clamp doesn't allow.
  radius = std::clamp(radius - inset, 0.0, std::max(0.0, std::min(right - left, bottom - top) / 2));
  const double lower = isSquareBelow ? 0 : radius;
  // The new sub-path keeps cairo from drawing a line from wherever the last one ended. The arcs go
  // clockwise from the top right, and cairo joins each to the one before with a straight line,
  // which makes the sides. An arc of radius 0 is just the corner's point.
  cairo_new_sub_path(painter);
  cairo_arc(painter, right - radius, top + radius, radius, -kQuarter, 0);
  cairo_arc(painter, right - lower, bottom - lower, lower, 0, kQuarter);
  cairo_arc(painter, left + lower, bottom - lower, lower, kQuarter, 2 * kQuarter);
  cairo_arc(painter, left + radius, top + radius, radius, 2 * kQuarter, 3 * kQuarter);
  cairo_close_path(painter);
}

// Fills from the outside in, each fill covering the middle of the last, so that only rims remain
// of the outer ones. With the focus these are two points of accent and one of the field's colour,
// and the face begins at 3. The radius is meant for the middle of a line one point wide, and its
// outer edge is half a point further out.
void PaintBox(cairo_t* painter, const Rect& bounds, const BoxLook& look) {
  auto fill = [&](double inset, uint32_t color) {
    AddRounded(painter, bounds, inset, look.radius + 0.5);
    SetColor(painter, color);
    cairo_fill(painter);
  };
  cairo_new_path(painter);
  fill(0, look.isFocused ? kAccent : look.line);
  if (look.isFocused) fill(2, kField);
  fill(look.isFocused ? 3 : 1, look.face);
}

// Boxes of one size and look are drawn again and again, and copying their pixels takes a tenth of the time.
cairo_surface_t* PaintedBox(int width, int height, int scale, const BoxLook& look) {
  static auto& painted = *new std::map<std::tuple<int, int, int, BoxLook>, Surface>;
  static int pixels = 0;
  constexpr int kLargest = 1 << 16, kMost = 1 << 20;  // 4 MB
  // In 64 bits, as the product may not fit an int. A box of 100 by 20 at scale 2 has 8,000 pixels
  // and is kept. One of 300 by 60 has 72,000, more than the 65,536 allowed, and the null tells
  // DrawBox to paint it directly.
  const int64_t size = int64_t{width} * height * scale * scale;
  if (size > kLargest) return nullptr;
  const std::tuple key(width, height, scale, look);
  if (auto found = painted.find(key); found != painted.end()) return found->second.get();
  // When the sum gets too large, everything is dropped at once and the count begins again with
  // this box. An image handed out earlier may go with it, so a caller has to use its pointer
  // before asking for the next.
  if ((pixels += static_cast<int>(size)) > kMost) {
    painted.clear();
    pixels = static_cast<int>(size);
  }
  Surface& surface = painted[key];
  surface.reset(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width * scale, height * scale));
  cairo_surface_set_device_scale(surface.get(), scale, scale);
  cairo_t* painter = cairo_create(surface.get());
  // A Rect is top, left, bottom, right, hence the height before the width.
  PaintBox(painter, {0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)}, look);
  cairo_destroy(painter);
  return surface.get();
}

// Its longest beginning that fits, with an ellipsis behind it where there is room for one.
void Shorten(TextLayout& layout, Fixed room) {
  TextLayout ellipsis;
  ellipsis.SetText(u"…");
  // Measured in the style of the text's first character, since that is what it will stand beside.
  ellipsis.SetRunStyle({0, 1}, layout.GetRunStyle(0).style);
  // Less than 0 if not even the ellipsis fits. Then the room stays as it was and the text is
  // merely cut.
  const Fixed besides = room - ellipsis.GetTypographicBounds({0, 1}).after;
  if (besides >= 0) room = besides;
  const TextRange all{0, static_cast<uint32_t>(layout.Text().size())};
  const bool isRightToLeft = layout.IsRightToLeft();
  // Positions count from the left, but a right-to-left text begins at the right: of one 120 wide
  // with room for 80, the beginning lies from 40 on.
  uint32_t end = layout.PositionToOffset(all, isRightToLeft ? layout.GetTypographicBounds(all).after - room : room);
  // The offset may lie behind a character that fits only in part, so the beginning is measured
  // again and gives up one cluster if it is too wide. Whole clusters keep an accent with its
  // letter.
  if (layout.GetTypographicBounds({0, end}).after > room) end = layout.StepBack(end, TextStep::kCluster);
  layout.DeleteText({end, all.length - end});
  if (besides >= 0) layout.InsertText(end, u"…");
}

// The signs are 8 points wide around the middle of the box: a cross, a line along the bottom, or a
// square. Colour and line width are those that the painter has already.
void DrawSign(cairo_t* painter, const Box& box, TitleBox which) {
  constexpr double kReach = 4;
  const double x = box.x + box.width / 2.0, y = box.y + box.height / 2.0;
  const double left = x - kReach, top = y - kReach, right = x + kReach, bottom = y + kReach;
  if (which == TitleBox::kClose) {
    cairo_move_to(painter, left, top);
    cairo_line_to(painter, right, bottom);
    cairo_move_to(painter, left, bottom);
    cairo_line_to(painter, right, top);
  } else if (which == TitleBox::kCollapse) {
    cairo_move_to(painter, left, bottom);
    cairo_line_to(painter, right, bottom);
  } else {
    cairo_rectangle(painter, left, top, right - left, bottom - top);
  }
  cairo_stroke(painter);
}

Rect ToRect(const Box& box) {
  return {ToCoordinate(box.y), ToCoordinate(box.x), ToCoordinate(box.y + box.height), ToCoordinate(box.x + box.width)};
}
}  // namespace

void SetColor(cairo_t* painter, uint32_t color) {
  cairo_set_source_rgb(painter, (color >> 16 & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0);
}

void Fill(cairo_surface_t* surface, uint32_t color) {
  cairo_t* painter = cairo_create(surface);
  SetColor(painter, color);
  cairo_paint(painter);
  cairo_destroy(painter);
}

void Paint(const Rect& rect, uint32_t color) {
  // The port's colour is put back, so that a caller's own drawing goes on as before.
  const RGBColor before = GetForeColor();
  RGBForeColor(ToRGBColor(color));
  FillRect(rect);
  RGBForeColor(before);
}

void SetOutlineColor(cairo_t* painter) { cairo_set_source_rgba(painter, 0, 0, 0, 0.25); }

void DrawBox(const Rect& bounds, const BoxLook& look) {
  GrafPort& port = *GetPort();
  cairo_t* painter = port.Painter();
  if (!painter || EmptyRect(bounds)) return;
  const GrafPort::Pixels pixels = port.Direct();  // none on paper, where edges are finer than our points
  const int width = bounds.right - bounds.left, height = bounds.bottom - bounds.top;
  if (cairo_surface_t* painted = pixels.topLeft ? PaintedBox(width, height, pixels.scale, look) : nullptr) {
    cairo_set_source_surface(painter, painted, bounds.left, bounds.top);
    // The image was painted at the port's scale, so its pixels match one to one and need no
    // blending. Outside its round corners it is transparent, and filling the whole rectangle
    // leaves there what was behind.
    cairo_pattern_set_filter(cairo_get_source(painter), CAIRO_FILTER_NEAREST);
    cairo_new_path(painter);
    AddRect(painter, bounds);
    cairo_fill(painter);
  } else {
    PaintBox(painter, bounds, look);
  }
  port.Touch(bounds);
}

void DrawLines(std::initializer_list<std::pair<double, double>> points, const RGBColor& color) {
  cairo_t* painter = GetPort()->Painter();
  if (!painter) return;
  cairo_save(painter);
  cairo_new_path(painter);
  // After cairo_new_path there is no current point, and the first cairo_line_to then acts as a
  // move. So the loop needs no special case for the first point.
  for (auto [x, y] : points) cairo_line_to(painter, x, y);
  SetSource(painter, color);
  cairo_set_line_width(painter, 1.6);
  cairo_set_line_cap(painter, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(painter, CAIRO_LINE_JOIN_ROUND);
  cairo_stroke(painter);
  cairo_restore(painter);
}

namespace {
// The range of the whole text.
TextRange SetLabel(TextLayout& layout, std::string_view text, const TextStyle& style) {
  static auto& units = *new std::u16string;
  units.resize(text.size());  // UTF-8 never has fewer bytes
  constexpr uint32_t kUTF8 = 0x08000100;
  // The converter counts bytes, so the size is halved for units of 16 bits. If it fails, the 0
  // leaves an empty text, for which the callers draw and measure nothing.
  const size_t size =
      ConvertText(text, kUTF8, kHostUTF16, reinterpret_cast<char*>(units.data()), 2 * units.size()).value_or(0);
  units.resize(size / 2);
  // Has to come before the replacement, or a pair would become two spaces. This way "a\r\nb" loses
  // its \r and ends up as "a b".
  for (size_t at; (at = units.find(u"\r\n")) != units.npos;) units.erase(at, 1);
  std::ranges::replace_if(
      units, [](char16_t unit) { return unit == '\r' || unit == '\n'; }, u' ');
  const TextRange all{0, static_cast<uint32_t>(units.size())};
  if (units.empty()) return all;
  layout.SetText(units);
  layout.SetRunStyle(all, style);
  return all;
}
}  // namespace

int LabelWidth(std::string_view text, const TextStyle& style) {
  TextLayout layout;
  const TextRange all = SetLabel(layout, text, style);
  // Rounds up to whole points, Fixed having 16 bits of fraction: 10.25 is 0xA4000, with 0xFFFF
  // added 0xB3FFF, which gives 11.
  return all.length ? static_cast<int>((layout.GetTypographicBounds(all).after + 0xFFFF) >> 16) : 0;
}

void DrawLabel(const Rect& bounds, std::string_view text, const TextStyle& style, TextFlush flush, int mark) {
  TextLayout layout;
  TextRange all = SetLabel(layout, text, style);
  if (!all.length) return;
  // The mark counts UTF-16 units of the converted text, not bytes of the UTF-8. It is set before
  // measuring and shortening, and after SetLabel, which gives the whole text one style.
  if (mark >= 0) {
    TextStyle marked = style;
    marked.face |= kUnderline;
    layout.SetRunStyle({static_cast<uint32_t>(mark), 1}, marked);
  }
  const Fixed room = IntToFixed(bounds.right - bounds.left);
  TextBounds measured = layout.GetTypographicBounds(all);
  if (measured.after > room) {
    Shorten(layout, room);
    all.length = static_cast<uint32_t>(layout.Text().size());
  }
  layout.SetLineFlush(flush, room);
  constexpr Fixed kHalf = IntToFixed(1) / 2;
  // Puts the middle between ascent and descent at the middle of the bounds, then rounds to a whole
  // point. From 10 to 30 with an ascent of 12 and a descent of 3 that is (40 + 12 - 3) / 2 = 24.5,
  // so 25.
  const Fixed baseline = (IntToFixed(bounds.top + bounds.bottom) + measured.ascent - measured.descent) / 2 + kHalf;
  layout.DrawText(nullptr, all, IntToFixed(bounds.left), baseline & ~Fixed{0xFFFF});
}

// A window on a tile.
Surface MakeProgramIcon(int scale) {
  constexpr int16_t kSize = 16;
  Surface icon(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, kSize * scale, kSize * scale));
  cairo_surface_set_device_scale(icon.get(), scale, scale);
  cairo_t* painter = cairo_create(icon.get());
  PaintBox(painter, {0, 0, kSize, kSize}, {.face = kAccent, .line = kAccentLine, .radius = 3.5});
  SetColor(painter, kAccentText);
  cairo_rectangle(painter, 4, 4, 8, 2);
  cairo_rectangle(painter, 4, 7, 8, 5);
  cairo_fill(painter);
  cairo_destroy(painter);
  cairo_surface_flush(icon.get());
  return icon;
}

// The top is one point of outline and then the bar, of 18 or 30 points.
Edges TitleBar::Widths() const { return {1, isLine ? 1 : isSmall ? 19 : 31, 1, 1}; }

Box TitleBar::BoundsOf(TitleBox which) const {
  const bool isThere = isLine                         ? false
                       : which == TitleBox::kClose    ? closeBox
                       : which == TitleBox::kCollapse ? collapseBox
                                                      : which == TitleBox::kZoom && zoomBox;
  if (!isThere) return {};
  const int height = Widths().top - 1, width = isSmall ? 18 : 28, gap = isSmall ? 2 : 6;
  // The close box is the outermost.
  const int place = which == TitleBox::kClose ? 1 : which == TitleBox::kZoom ? closeBox + 1 : closeBox + zoomBox + 1;
  return {content.x + content.width - gap - place * width, content.y - height, width, height};
}

TitleBox TitleBar::BoxAt(int x, int y) const {
  for (TitleBox which : {TitleBox::kClose, TitleBox::kCollapse, TitleBox::kZoom})
    if (BoundsOf(which).Contains(x, y)) return which;
  return TitleBox::kNone;
}

// The outline is filled as a whole shape, over the place of the content too, so this has to be
// drawn before the content.
void TitleBar::Draw() const {
  cairo_t* painter = GetPort()->Painter();
  if (!painter) return;
  const Edges edges = Widths();
  constexpr double kRadius = 7;
  const Rect outer = ToRect({content.x - edges.left, content.y - edges.top, content.width + edges.left + edges.right,
                             content.height + edges.top + edges.bottom});
  if (isLine) {
    SetOutlineColor(painter);
    cairo_new_path(painter);
    AddRect(painter, outer);
    cairo_fill(painter);
    return;
  }
  // Leaves out the outline's point at the top and ends where the content begins. Its radius is one
  // less than the outer one, which keeps the outline even around the corners.
  Rect bar = ToRect({content.x, content.y - edges.top + 1, content.width, edges.top - 1});
  cairo_save(painter);
  cairo_new_path(painter);
  AddRounded(painter, outer, 0, kRadius + 1, true);
  SetOutlineColor(painter);
  cairo_fill(painter);
  AddRounded(painter, bar, 0, kRadius, true);
  SetColor(painter, kTitleBar);
  cairo_fill(painter);
  SetColor(painter, kLine);
  cairo_rectangle(painter, content.x, content.y - 1, content.width, 1);
  cairo_fill(painter);

  SetColor(painter, active ? kText : kDimText);
  cairo_set_line_width(painter, 1.4);
  int boxes = 0;
  for (TitleBox which : {TitleBox::kClose, TitleBox::kCollapse, TitleBox::kZoom})
    if (Box box = BoundsOf(which); box.width) {
      DrawSign(painter, box, which);
      boxes = std::max(boxes, content.x + content.width - box.x);
    }
  cairo_restore(painter);
  // Both sides give up what the boxes take at the right, so the title stays centred over the
  // window. Three boxes of normal size take 6 + 3 * 28 = 90, which leaves 120 of a width of 300.
  bar.left = ToCoordinate(bar.left + boxes);
  bar.right = ToCoordinate(bar.right - boxes);
  DrawLabel(bar, title,
            {.face = isSmall ? uint8_t{0} : uint8_t{kBold},
             .size = IntToFixed(isSmall ? kSmallSystemFontSize : kSystemFontSize),
             .color = ToRGBColor(active ? kText : kDimText)},
            TextFlush::kCenter);
}
}  // namespace qz::theme
