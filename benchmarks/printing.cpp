// A thousand printed pages, and pictures on them, beside cairo's own PDF surface.
#include "platform/toolbox/Printing.h"

#include <cairo-pdf.h>

#include <filesystem>
#include <fstream>

#include "bench.h"
#include "graphics/Graphics.h"
#include "platform/drawing/Port.h"
#include "platform/saving.h"
#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/Fonts.h"

namespace {
using namespace qz;

// Prints the same content through PrintDocument and through cairo's PDF surface, and reports both
// the time and the size of the file. BenchPrinting first has the pictures compared, then writes
// pages of ovals and text. Each comparison writes ours to a temporary path, notes its size, and
// lets cairo write over the same path, so the size has to be read in between. Coordinates and
// scales on the two sides are matched by hand: whoever changes one must change the other.
constexpr int kPages = 1000, kLines = 40, kBoxes = 20;
constexpr char kLine[] = "The quick brown fox jumps over the lazy dog, and does so again on each line of the page.";

// Lends a Graphics the port of the document: the port becomes current when drawing is set up and
// is given up again afterwards.
struct Page : Pane {
  explicit Page(GrafPtr port) : Pane(GetPortBounds(port)), port(port) {}
  bool IsPaper() const override { return true; }
  void EstablishDrawingSurface() override { SetPort(port); }
  void ResetDrawingSurface() override { SetPort(nullptr); }
  const GrafPtr port;
};

// Soft colours and some noise, as cameras see it.
GWorld NewPhotograph(int16_t width, int16_t height) {
  GWorld world = NewGWorld(32, {0, 0, height, width});
  // A fixed start gives the same noise on each run.
  uint32_t noise = 1;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      noise = noise * 1664525 + 1013904223;
      // The top three bits make a grain of 0 to 7. Red and green reach 239 at most, so with grain
      // they end at 246 and never carry into the next channel. In the middle of a width of 4,000,
      // x = 2000 gives a red of 120.
      const auto grain = noise >> 29, red = uint32_t(x * 240 / width), green = uint32_t(y * 240 / height);
      *world->Direct().At(x, y) = (red + grain) << 16 | (green + grain) << 8 | ((red + green) / 2 + grain);
    }
  return world;
}

// `draw` gets the number of the picture, `paint` a painter too. Each page has so many of them.
template <class Draw, class Paint>
void ComparePictures(const char* work, int pages, int onEach, Draw draw, Paint paint) {
  const std::string path = TemporaryFolder() + "/pictures.pdf";
  const double ours = Measure(
      [&] {
        // The file is declared before the document and outlives it. Both go at the end of the
        // lambda, so everything is flushed before the size is read.
        std::ofstream file(path, std::ios::binary);
        PrintDocument document({.paper = 1}, [&](std::string_view bytes) { return bool(file << bytes); });
        SetPort(document.port());
        for (int i = 0; i < pages * onEach; ++i) {
          // Turns the page before a picture, except the very first, so no empty page is left at
          // the end. With 50 pages of one picture each, it turns 49 times.
          if (i && i % onEach == 0) document.NextPage();
          draw(i);
        }
        Keep(document.Finish());
      },
      1);
  const auto size = std::filesystem::file_size(path);
  const double theirs = Measure(
      [&] {
        const Surface surface(cairo_pdf_surface_create(path.c_str(), 595.28, 841.89));
        // The painter goes before its surface, and cairo finishes the PDF when the surface goes.
        // That happens inside the lambda, so it is measured and the file is complete when its size
        // is taken.
        const std::unique_ptr<cairo_t, CairoDestroy> painter(cairo_create(surface.get()));
        for (int i = 0; i < pages * onEach; ++i) {
          if (i && i % onEach == 0) cairo_show_page(painter.get());
          paint(i, painter.get());
        }
      },
      1);
  Report(work, ours, "cairo", theirs);
  Report("the same in bytes", double(size), "cairo", double(std::filesystem::file_size(path)));
  std::filesystem::remove(path);
}

// Cairo does not copy these pixels, so the world must outlive the surface. RGB24 takes 32 bits a
// pixel, as the world does, and right and bottom serve as width and height because the worlds here
// start at 0, 0.
Surface Wrap(const GWorld& world) {
  const PixMap pixels = GetGWorldPixMap(world.get());
  return Surface(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.baseAddr),
                                                     CAIRO_FORMAT_RGB24, pixels.bounds.right, pixels.bounds.bottom,
                                                     pixels.rowBytes));
}

void BenchPrintedPictures() {
  const Rect all{0, 0, 3000, 4000};
  const GWorld photograph = NewPhotograph(all.right, all.bottom);
  // Adding i + 1 to a corner of 160,000 pixels gives each photograph content of its own, so that
  // none can be stored once and used again. A carry from blue into green does no harm, as the
  // pixels only have to differ.
  auto change = [&](int i) {  // into another one
    for (int x = 0; x < 400; ++x)
      for (int y = 0; y < 400; ++y) *photograph->Direct().At(x, y) += static_cast<uint32_t>(i + 1);
  };
  // Rows are 30 apart and pictures 36 high, so neighbours overlap a little. The last one, i = 24,
  // covers 720 to 756 and still fits the page.
  auto top = [](int i) { return static_cast<int16_t>(i * 30); };
  ComparePictures(
      "25 photographs of 12 megapixels, printed small", 1, 25,
      [&](int i) {
        change(i);
        DrawImage(CreateCGImageForWorld(photograph.get(), nullptr), all,
                  {top(i), 0, static_cast<int16_t>(top(i) + 36), 48}, 1);
      },
      [&](int i, cairo_t* page) {  // which has them made smaller first
        change(i);
        const Surface small(cairo_image_surface_create(CAIRO_FORMAT_RGB24, 200, 150)), large = Wrap(photograph);
        const std::unique_ptr<cairo_t, CairoDestroy> painter(cairo_create(small.get()));
        // 4,000 x 3,000 times 0.05 fills the 200 x 150 surface; times 0.24 on the page that
        // becomes 48 x 36, the size our side prints.
        cairo_scale(painter.get(), 0.05, 0.05);
        cairo_set_source_surface(painter.get(), large.get(), 0, 0);
        cairo_paint(painter.get());
        // Without save and restore, the move and the scale would add up from picture to picture.
        cairo_save(page);
        cairo_translate(page, 0, top(i));
        cairo_scale(page, 0.24, 0.24);
        cairo_set_source_surface(page, small.get(), 0, 0);
        cairo_paint(page);
        cairo_restore(page);
      });

  const GWorld logo = NewGWorld(32, {0, 0, 200, 300});
  SetPort(logo.get());
  for (int16_t i = 0; i < 10; ++i) {
    // Each channel rises on its own without a carry: the tenth oval has 0xB08884.
    GetPort()->foreColor = ToRGBColor(0x204060u + static_cast<uint32_t>(i) * 0x100804);
    PaintOval({static_cast<int16_t>(i * 10), static_cast<int16_t>(i * 15), 200, 300});
  }
  // One image serves all pages, as one surface does for cairo, so either side has the chance to
  // store the logo just once.
  const CGImageRef image = CreateCGImageForWorld(logo.get(), nullptr);
  const Surface same = Wrap(logo);
  for (int pages : {1, 50})
    ComparePictures(
        pages == 1 ? "a page with a logo" : "50 pages with it", pages, 1,
        [&](int) {
          DrawImage(image, {0, 0, 200, 300}, {10, 10, 60, 85}, 1);
        },
        [&](int, cairo_t* page) {
          cairo_save(page);
          cairo_scale(page, 0.25, 0.25);
          // The offset is scaled too: 40 times 0.25 is 10, and 300 x 200 becomes 75 x 50, the
          // rectangle from 10, 10 to 85, 60 above.
          cairo_set_source_surface(page, same.get(), 40, 40);
          cairo_paint(page);
          cairo_restore(page);
        });
}
}  // namespace

void BenchPrinting() {
  BenchPrintedPictures();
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
          // The last oval ends at 19 * 10 + 40 = 230, above the first line of text at 250.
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
            // Cairo wants a centre where our side gives a corner: half of 60 x 40 is added, and
            // the unit circle is stretched to radii of 30 and 20.
            cairo_translate(painter, i * 20 + 30, i * 10 + 20);
            cairo_scale(painter, 30, 20);
            cairo_new_sub_path(painter);
            cairo_arc(painter, 0, 0, 1, 0, 6.2831853);
            // The path survives the restore but the scale does not. Stroked before it, the line
            // would be 30 times as wide in one direction and 20 in the other.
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
