// A thousand printed pages beside cairo's own PDF surface.
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/Printing.h"

#include <cairo-pdf.h>

#include <filesystem>
#include <fstream>

#include "bench.h"
#include "graphics/Graphics.h"
#include "platform/drawing/Port.h"
#include "platform/files.h"

namespace {
using namespace qz;

constexpr int kPages = 1000, kLines = 40, kBoxes = 20;
constexpr char kLine[] = "The quick brown fox jumps over the lazy dog, and does so again on each line of the page.";

struct Page : Pane {
  explicit Page(GrafPtr port) : Pane(GetPortBounds(port)), port(port) {}
  bool IsPaper() const override { return true; }
  void EstablishDrawingSurface() override { SetPort(port); }
  void ResetDrawingSurface() override { SetPort(nullptr); }
  const GrafPtr port;
};
}  // namespace

void BenchPrinting() {
  const std::string path = TemporaryFolder() + "/pages.pdf";
  const double ours = Measure(
      [&] {
        std::ofstream file(path, std::ios::binary);
        PrintDocument document({.paper = 1}, [&](std::string_view bytes) {
          file << bytes;
          return true;
        });
        Graphics graphics(std::make_unique<Page>(document.port()));
        for (int page = 0; page < kPages; ++page) {
          if (page) document.NextPage();
          for (int i = 0; i < kBoxes; ++i) graphics.FrameOval(ToRect(i * 20, i * 10, 60, 40));
          for (int i = 0; i < kLines; ++i) graphics.DrawString(kLine, 10, 250 + i * 13);
        }
        Graphics::DeselectGraphics();
        Keep(document.Finish());
      },
      1);
  const auto size = std::filesystem::file_size(path);

  const std::string name = GetThemeFont(ThemeFont::kSystem).name;
  const double theirs = Measure(
      [&] {
        const Surface surface(cairo_pdf_surface_create(path.c_str(), 595.28, 841.89));
        const std::unique_ptr<cairo_t, CairoDestroy> owner(cairo_create(surface.get()));
        cairo_t* painter = owner.get();
        cairo_select_font_face(painter, name.c_str(), CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
        cairo_set_font_size(painter, 12);
        cairo_set_line_width(painter, 1);
        for (int page = 0; page < kPages; ++page) {
          for (int i = 0; i < kBoxes; ++i) {
            cairo_save(painter);
            cairo_translate(painter, i * 20 + 30, i * 10 + 20);
            cairo_scale(painter, 30, 20);
            cairo_new_sub_path(painter);
            cairo_arc(painter, 0, 0, 1, 0, 6.2831853);
            cairo_restore(painter);
            cairo_stroke(painter);
          }
          for (int i = 0; i < kLines; ++i) {
            cairo_move_to(painter, 10, 250 + i * 13);
            cairo_show_text(painter, kLine);
          }
          cairo_show_page(painter);
        }
      },
      1);
  Report("PDF of 1,000 pages of text and shapes", ours, "cairo", theirs);
  Report("the same in bytes", double(size), "cairo", double(std::filesystem::file_size(path)));
  std::filesystem::remove(path);
}
