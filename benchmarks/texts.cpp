// Short texts measured and drawn again, as lists and labels do, beside pango called directly with one layout for all.
#include <pango/pangocairo.h>

#include <string>
#include <vector>

#include "bench.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/TextLayout.h"

namespace {
using namespace qz;

constexpr int kWidth = 1280, kHeight = 800, kColumns = 20, kRows = 50;  // 1,000 cells

// The context and font are set up once, so each SetText only replaces the text in the same layout,
// and what pango can keep between texts stays with it.
struct Peer {
  Peer() {
    PangoContext* context = pango_font_map_create_context(pango_cairo_font_map_new());
    layout = pango_layout_new(context);
    PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
    // An absolute size is in device units, 12 pixels here, so it doesn't depend on the resolution
    // as a size in points would.
    pango_font_description_set_absolute_size(font, 12 * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    // The layout has copied the description, so ours can go.
    pango_font_description_free(font);
  }
  void SetText(const std::string& text) { pango_layout_set_text(layout, text.data(), static_cast<int>(text.size())); }
  PangoLayout* layout;
};

template <class Draw>
void DrawList(cairo_t* painter, Draw draw) {
  // The white ground is painted anew for each list and is part of the time on both sides.
  cairo_set_source_rgb(painter, 1, 1, 1);
  cairo_paint(painter);
  // Cells run along the rows, each 1280 / 20 = 64 wide and 800 / 50 = 16 high: cell 21 is in
  // column 1 of row 1, at x = 64, y = 16.
  for (int i = 0; i < kColumns * kRows; ++i)
    draw(i, i % kColumns * (kWidth / kColumns), i / kColumns * (kHeight / kRows));
}
}  // namespace

void BenchTexts() {
  GWorld world = NewGWorld(32, {0, 0, kHeight, kWidth});
  SetPort(world.get());
  // TextWidth and DrawText are given no font below, so they depend on this setting of the port;
  // TextLayout gets the same font and size through style.
  SetPortText({GetFNum("DejaVu Sans"), 12, 0, kSrcOr});
  const TextStyle style{GetFNum("DejaVu Sans"), 0, IntToFixed(12), {}};
  cairo_t* painter = world->Painter();

  std::vector<std::string> texts;
  std::vector<std::u16string> wide;
  for (int i = 0; i < kColumns * kRows; ++i) {
    texts.push_back("Cell " + std::to_string(i));
    // Widening each char by itself is right only because the texts are plain ASCII.
    wide.emplace_back(texts.back().begin(), texts.back().end());
  }
  Peer peer;
  size_t turn = 0;
  // Steps before it returns, so text 1 comes first and text 0 follows text 999. A text comes again
  // only after the 999 others, and the measurements share the turn.
  auto next = [&] { return turn = (turn + 1) % texts.size(); };

  double peers = Measure(
      [&] {
        int width, height;
        peer.SetText(texts[next()]);
        pango_layout_get_size(peer.layout, &width, &height);
        Keep(width);
      },
      10'000);
  double styled = Measure(
      [&] {
        TextLayout layout;
        layout.SetText(wide[next()]);
        layout.SetRunStyle({0, ~0u}, style);
        Keep(layout.GetTypographicBounds({0, ~0u}).after);
      },
      10'000);
  Report("measure a short text again", styled, "pango", peers);
  Report("measure a short plain text", Measure([&] { Keep(TextWidth(texts[next()])); }, 10'000), "pango", peers);

  // The variables are used again for drawing, so the reports above must have taken their values
  // before this.
  peers = Measure(
      [&] {
        DrawList(painter, [&](int cell, int x, int y) {
          cairo_set_source_rgb(painter, 0, 0, 0);
          // Pango draws from the top left corner of the layout, whereas the two others below start
          // on a baseline, 12 lower.
          cairo_move_to(painter, x, y);
          peer.SetText(texts[static_cast<size_t>(cell)]);
          pango_cairo_show_layout(painter, peer.layout);
        });
      },
      20);
  styled = Measure(
      [&] {
        DrawList(painter, [&](int cell, int x, int y) {
          TextLayout layout;
          layout.SetText(wide[static_cast<size_t>(cell)]);
          layout.SetRunStyle({0, ~0u}, style);
          layout.DrawText(nullptr, {0, ~0u}, IntToFixed(x), IntToFixed(y + 12));
        });
      },
      20);
  double plain = Measure(
      [&] {
        DrawList(painter, [&](int cell, int x, int y) {
          // The pen takes the vertical coordinate first.
          world->pen = {static_cast<int16_t>(y + 12), static_cast<int16_t>(x)};
          DrawText(texts[static_cast<size_t>(cell)]);
        });
      },
      20);
  Report("draw a list of 1,000 cells again", styled, "pango", peers);
  Report("draw a list of 1,000 plain cells", plain, "pango", peers);
}
