// Texts as an application draws them through its graphics, beside pango called directly with one layout for all.
#include <pango/pangocairo.h>

#include <string>
#include <vector>

#include "bench.h"
#include "graphics/Graphics.h"
#include "platform/drawing/Port.h"

namespace {
using namespace qz;

// Labels and a wrapped paragraph are measured and drawn through two Graphics objects, one of them
// set to the old renderer, and through a Peer that calls pango. BenchLettering passes each pair of
// operations to its report lambda, which repeats both equally often. Font, size of the surface and
// wrapping width are chosen alike, and the Peer changes its single layout for each text.
constexpr int kSize = 400;

struct Peer {
  Peer() : surface(cairo_image_surface_create(CAIRO_FORMAT_RGB24, kSize, kSize)), painter(cairo_create(surface.get())) {
    layout = pango_layout_new(pango_font_map_create_context(pango_cairo_font_map_new()));
    PangoFontDescription* font = pango_font_description_from_string("DejaVu Sans");
    // An absolute size is in device units, here 12 pixels, and so does not depend on the
    // resolution as points would.
    pango_font_description_set_absolute_size(font, 12 * PANGO_SCALE);
    pango_layout_set_font_description(layout, font);
    pango_font_description_free(font);
  }
  int Height(const string& text, int width = -1) {  // -1: as wide as it is
    // Pango counts widths in units of 1/PANGO_SCALE, but -1 must reach it unscaled, since that
    // value turns wrapping off.
    pango_layout_set_width(layout, width < 0 ? width : width * PANGO_SCALE);
    pango_layout_set_text(layout, text.CString(), static_cast<int>(text.Length()));
    int height;
    pango_layout_get_pixel_size(layout, nullptr, &height);
    return height;
  }
  void Draw(const string& text, double alpha = 1, int width = -1) {
    pango_layout_set_width(layout, width < 0 ? width : width * PANGO_SCALE);
    pango_layout_set_text(layout, text.CString(), static_cast<int>(text.Length()));
    cairo_set_source_rgba(painter.get(), 0, 0, 0, alpha);
    cairo_move_to(painter.get(), 10, 10);
    pango_cairo_show_layout(painter.get(), layout);
  }
  // Members are initialized in this order, whatever the constructor's list says. The painter is
  // made from the surface, so the surface has to come first.
  Surface surface;
  std::unique_ptr<cairo_t, CairoDestroy> painter;
  PangoLayout* layout;
};
}  // namespace

void BenchLettering() {
  GWorld world = NewGWorld(32, {0, 0, kSize, kSize});
  // Both objects draw into the same world and differ in the renderer alone.
  Graphics graphics(world.get()), old(world.get());
  graphics.TextFont("DejaVu Sans");
  old.TextFont("DejaVu Sans");
  old.UseOldRenderer(true);
  Peer peer;

  std::vector<string> labels;
  for (int i = 0; i < 100; ++i) labels.emplace_back("Number " + std::to_string(i), kUTF8);
  size_t turn = 0;
  // The index moves on before it is used, so the turn starts with label 1 and wraps from 99 to 0.
  // With 20,000 repetitions each label comes up about 200 times, which lets anything kept from
  // earlier calls help.
  auto next = [&]() -> const string& { return labels[turn = (turn + 1) % labels.size()]; };
  auto report = [&](const char* work, int64_t repetitions, auto ours, auto pangos) {
    Report(work, Measure(ours, repetitions), "pango", Measure(pangos, repetitions));
  };
  report(
      "width of a label", 20'000, [&] { Keep(graphics.StringWidth(next())); }, [&] { Keep(peer.Height(next())); });
  report(
      "draw a label", 20'000, [&] { graphics.DrawString(next(), 10, 20); }, [&] { peer.Draw(next()); });
  report(
      "draw a label, old renderer", 20'000, [&] { old.DrawString(next(), 10, 20); }, [&] { peer.Draw(next()); });
  graphics.SetAlpha(0.5);
  report(
      "draw a label, half transparent", 20'000, [&] { graphics.DrawString(next(), 10, 20); },
      [&] { peer.Draw(next(), 0.5); });
  // The setting lasts from one report to the next, so it is put back before the opaque drawing
  // that follows.
  graphics.SetAlpha(1);
  int number = 0;
  // The counter runs on from our side to pango's, so no text repeats within this report. Both
  // sides also pay for making the string.
  auto unseen = [&] { return string("Number " + std::to_string(++number), kUTF8); };
  report(
      "draw a label for the first time", 5'000, [&] { graphics.DrawString(unseen(), 10, 20); },
      [&] { peer.Draw(unseen()); });

  std::string words;
  // The phrase has 21 characters, and 50 of them give the 1,050 named in the reports.
  for (int i = 0; i < 50; ++i) words += "some ordinary words, ";
  const string paragraph(words, kUTF8);
  report(
      "height of 1,050 wrapped characters", 500, [&] { Keep(graphics.GetWrapHeight(paragraph, 300)); },
      [&] { Keep(peer.Height(paragraph, 300)); });
  report(
      "draw 1,050 wrapped characters", 500,
      [&] {
        // The box runs from 10 to 310 across, which is the width of 300 that pango gets.
        graphics.DrawWrapText(paragraph, {10, 10, kSize, 310}, Graphics::Alignment::kLeft);
      },
      [&] { peer.Draw(paragraph, 1, 300); });
}
