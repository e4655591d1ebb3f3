#include "platform/display/ThemeDrawing.h"

#include <algorithm>
#include <numbers>

#include "platform/drawing/GlyphRuns.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"

namespace qz::theme {
namespace {
constexpr int kBoxSize = 12, kBoxGap = 8;
constexpr double kButtonRadius = 5;

void RoundedRect(cairo_t* context, double x, double y, double width, double height, double radius) {
  constexpr double kQuarter = std::numbers::pi / 2;
  radius = std::min({radius, width / 2, height / 2});
  cairo_new_path(context);
  cairo_arc(context, x + width - radius, y + radius, radius, -kQuarter, 0);
  cairo_arc(context, x + width - radius, y + height - radius, radius, 0, kQuarter);
  cairo_arc(context, x + radius, y + height - radius, radius, kQuarter, 2 * kQuarter);
  cairo_arc(context, x + radius, y + radius, radius, 2 * kQuarter, 3 * kQuarter);
  cairo_close_path(context);
}

// In the middle of the box; what is too long ends with an ellipsis.
void DrawLabel(cairo_t* context, const Box& box, std::string_view text, int16_t size, uint8_t face) {
  if (text.empty() || box.width <= 0) return;
  std::unique_ptr<PangoLayout, GObjectUnref> layout(pango_layout_new(TextContext()));
  pango_layout_set_font_description(layout.get(), DescribeFont(kSystemFont, face, IntToFixed(size)).get());
  pango_layout_set_single_paragraph_mode(layout.get(), true);
  pango_layout_set_text(layout.get(), text.data(), static_cast<int>(text.size()));
  pango_layout_set_width(layout.get(), box.width * PANGO_SCALE);
  pango_layout_set_ellipsize(layout.get(), PANGO_ELLIPSIZE_END);
  pango_layout_set_alignment(layout.get(), PANGO_ALIGN_CENTER);
  int height;
  pango_layout_get_pixel_size(layout.get(), nullptr, &height);
  cairo_move_to(context, box.x, box.y + (box.height - height) / 2);
  pango_cairo_show_layout(context, layout.get());
  cairo_new_path(context);
}

void DrawSign(cairo_t* context, const Box& box, TitleBox which) {
  double left = box.x + 3, top = box.y + 3, right = box.x + box.width - 3, bottom = box.y + box.height - 3;
  cairo_new_path(context);
  if (which == TitleBox::kClose) {
    cairo_move_to(context, left, top);
    cairo_line_to(context, right, bottom);
    cairo_move_to(context, left, bottom);
    cairo_line_to(context, right, top);
  } else if (which == TitleBox::kCollapse) {
    cairo_move_to(context, left, bottom - 0.5);
    cairo_line_to(context, right, bottom - 0.5);
  } else {
    cairo_rectangle(context, left + 0.5, top + 0.5, right - left - 1, bottom - top - 1);
  }
  cairo_stroke(context);
}
}  // namespace

void SetColor(cairo_t* context, uint32_t color) {
  cairo_set_source_rgb(context, (color >> 16 & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color & 0xFF) / 255.0);
}

Edges TitleBar::Widths() const { return {1, isSmall ? 17 : 23, 1, 1}; }

Box TitleBar::BoundsOf(TitleBox which) const {
  bool isThere = which == TitleBox::kClose      ? closeBox
                 : which == TitleBox::kCollapse ? collapseBox
                                                : which == TitleBox::kZoom && zoomBox;
  if (!isThere) return {};
  int height = Widths().top, step = kBoxSize + kBoxGap;
  int right = content.x + content.width - kBoxGap;  // the close box is the outermost
  int place = which == TitleBox::kClose ? 0 : which == TitleBox::kZoom ? closeBox : closeBox + zoomBox;
  return {right - kBoxSize - place * step, content.y - height + (height - kBoxSize) / 2, kBoxSize, kBoxSize};
}

TitleBox TitleBar::BoxAt(int x, int y) const {
  for (TitleBox which : {TitleBox::kClose, TitleBox::kCollapse, TitleBox::kZoom})
    if (BoundsOf(which).Contains(x, y)) return which;
  return TitleBox::kNone;
}

void TitleBar::Draw(cairo_t* context) const {
  Edges edges = Widths();
  Box outer{content.x - edges.left, content.y - edges.top, content.width + edges.left + edges.right,
            content.height + edges.top + edges.bottom};
  SetColor(context, kLine);
  cairo_rectangle(context, outer.x, outer.y, outer.width, outer.height);
  cairo_fill(context);
  SetColor(context, active ? 0xE2E2E2 : 0xF4F4F4);
  cairo_rectangle(context, content.x, outer.y + 1, content.width, edges.top - 2);
  cairo_fill(context);

  SetColor(context, active ? kText : kDimText);
  cairo_set_line_width(context, 1);
  int boxes = (closeBox + collapseBox + zoomBox) * (kBoxSize + kBoxGap) + kBoxGap;
  for (TitleBox which : {TitleBox::kClose, TitleBox::kCollapse, TitleBox::kZoom})
    if (Box box = BoundsOf(which); box.width) DrawSign(context, box, which);
  DrawLabel(context, {content.x + boxes, outer.y, content.width - 2 * boxes, edges.top}, title, isSmall ? 10 : 12,
            isSmall ? 0 : kBold);
}

void DrawPushButton(cairo_t* context, const Box& bounds, std::string_view label, ThemeButtonState state) {
  struct Look {
    uint32_t face, line, text;
  };
  static constexpr Look kLooks[] = {{0xFFFFFF, 0xA8A8A8, kText},
                                    {0xC8C8C8, 0x8C8C8C, kText},
                                    {0xF4F4F4, 0xD0D0D0, kDimText},
                                    {kAccent, 0x2A5DB4, kAccentText}};
  const Look& look = kLooks[static_cast<int>(state)];
  RoundedRect(context, bounds.x + 0.5, bounds.y + 0.5, bounds.width - 1, bounds.height - 1, kButtonRadius);
  SetColor(context, look.face);
  cairo_fill_preserve(context);
  SetColor(context, look.line);
  cairo_set_line_width(context, 1);
  cairo_stroke(context);
  SetColor(context, look.text);
  DrawLabel(context, bounds, label, 12, 0);
}
}  // namespace qz::theme
