/*
 * Works out the sheet and resolution of a printout, packs these settings into bytes and back, and
 * turns drawing into a PDF that leaves through a callback. Coordinates are dots with (0, 0) at the
 * corner of the printable page, so the sheet's own corner is negative. cairo hands its output to a
 * stream function, which gathers it in Pages until a block is full. The caller draws through
 * port(), calls NextPage between pages and Finish once at the end; only Finish sends out the last
 * block.
 */
#include "platform/toolbox/Printing.h"

#include <cairo-pdf.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "platform/ByteOrder.h"
#include "platform/drawing/Port.h"
#include "platform/locale.h"

namespace qz {
namespace {
// Upright width and height in points. A flattened format stores the place in this table, so
// another order would give saved formats another paper.
constexpr Paper kPapers[] = {{"A3", "iso_a3_297x420mm", 841.89, 1190.55}, {"A4", "iso_a4_210x297mm", 595.28, 841.89},
                             {"A5", "iso_a5_148x210mm", 419.53, 595.28},  {"Letter", "na_letter_8.5x11in", 612, 792},
                             {"Legal", "na_legal_8.5x14in", 612, 1008},   {"Tabloid", "na_ledger_11x17in", 792, 1224}};
constexpr size_t kA4 = 1, kLetter = 3;
constexpr double kMargin = 18;  // a quarter of an inch
constexpr std::array kResolutions{72, 150, 300, 600, 1200};
constexpr int32_t kSmallest = 25, kLargest = 400;

// offset  size
//      0     4  "QZpf"
//      4     1  the version
//      5     1  the paper: A3, A4, A5, Letter, Legal, Tabloid
//      6     1  1: landscape
//      7     2  scaling
//      9     2  resolution
constexpr std::string_view kMark("QZpf\1", 5);
constexpr size_t kFlatSize = 11;
}  // namespace

std::span<const Paper> Papers() { return kPapers; }
size_t UsualPaper() {
  static const size_t usual = UsesLetterPaper() ? kLetter : kA4;
  return usual;
}

// At one dot to the point, upright Letter gives 0, 0, 756, 576 for the page and -18, -18, 774, 594
// for the sheet (top, left, bottom, right).
Rect PageFormat::RectWithin(double margin) const {
  const Paper& sheet = kPapers[paper];
  const double width = isLandscape ? sheet.height : sheet.width, height = isLandscape ? sheet.width : sheet.height;
  auto dots = [&](double points) { return ToCoordinate(static_cast<int64_t>(points * DotsPerPoint())); };
  const int16_t start = dots(margin - kMargin);
  return {start, start, dots(height - margin - kMargin), dots(width - margin - kMargin)};
}
Rect PageFormat::PageRect() const { return RectWithin(kMargin); }
Rect PageFormat::PaperRect() const { return RectWithin(0); }

// Takes the finest resolution within the limit at which the longer side still fits 16-bit
// coordinates; a limit of 0 or less means none. A4 at 25% would be 28063 dots long at 600 but
// 56126 at 1200, so it gets 600.
void PageFormat::Validate(int32_t mostDots) {
  if (mostDots > 0) mostDots = std::max(mostDots, 72);
  for (int32_t each : kResolutions) {
    if (mostDots > 0 && each > mostDots) break;
    const double longest = std::max(kPapers[paper].width, kPapers[paper].height) * each / 72 * 100 / scaling;
    if (each == 72 || longest <= INT16_MAX) resolution = each;
  }
}

std::string PageFormat::Flatten() const {
  std::string flat(kFlatSize, '\0');
  flat.replace(0, kMark.size(), kMark);
  flat[5] = static_cast<char>(paper);
  flat[6] = isLandscape;
  StoreBig<uint16_t>(&flat[7], static_cast<uint16_t>(scaling));
  StoreBig<uint16_t>(&flat[9], static_cast<uint16_t>(resolution));
  return flat;
}

std::optional<PageFormat> PageFormat::Unflatten(std::string_view flat) {
  if (flat.size() != kFlatSize || !flat.starts_with(kMark)) return {};
  const PageFormat format{static_cast<uint8_t>(flat[5]), flat[6] != 0, LoadBig<uint16_t>(&flat[7]),
                          LoadBig<uint16_t>(&flat[9])};
  // The paper must be checked here, because the other methods use it as an index without looking.
  const bool isPossible = format.paper < std::size(kPapers) && format.scaling >= kSmallest &&
                          format.scaling <= kLargest &&
                          std::ranges::find(kResolutions, format.resolution) != kResolutions.end();
  return isPossible ? std::optional(format) : std::nullopt;
}

// ---- Documents ----

struct PrintDocument::Pages {
  void Take(std::string_view bytes) {  // cairo gives some by the letter
    constexpr size_t kMostWaiting = 1 << 16;
    if (waiting.size() + bytes.size() > kMostWaiting) WriteWaiting();
    waiting += bytes;
  }
  void WriteWaiting() {
    // After one failed write nothing more is sent, so the output never has a gap in its middle.
    isWhole = isWhole && write(waiting);
    waiting.clear();
  }

  // Members go in reverse order: the port before its surface, and the surface before the buffer
  // and callback that its last output may still need.
  Write write;
  std::string waiting{};
  bool isWhole = true;
  Surface surface{};
  std::unique_ptr<GrafPort> port{};
};

PrintDocument::PrintDocument(const PageFormat& format, Write write) : pages_(new Pages{std::move(write)}) {
  const Paper& paper = kPapers[format.paper];
  auto take = [](void* pages, const unsigned char* bytes, unsigned int count) {
    auto& all = *static_cast<Pages*>(pages);
    all.Take({reinterpret_cast<const char*>(bytes), count});
    return all.isWhole ? CAIRO_STATUS_SUCCESS : CAIRO_STATUS_WRITE_ERROR;
  };
  pages_->surface.reset(cairo_pdf_surface_create_for_stream(take, pages_.get(),
                                                            format.isLandscape ? paper.height : paper.width,
                                                            format.isLandscape ? paper.width : paper.height));
  // At 300 dots to the inch and 100% this is 0.24.
  const double pointsPerDot = 72.0 / format.resolution * format.scaling / 100;
  cairo_surface_set_device_scale(pages_->surface.get(), pointsPerDot, pointsPerDot);
  const Rect page = format.PageRect(), sheet = format.PaperRect();
  pages_->port = std::make_unique<GrafPort>(pages_->surface.get(), page);
  pages_->port->SetSurface(pages_->surface.get(), -sheet.left, -sheet.top, page.right, page.bottom);
}
PrintDocument::~PrintDocument() = default;

GrafPtr PrintDocument::port() { return pages_->port.get(); }
void PrintDocument::NextPage() { cairo_surface_show_page(pages_->surface.get()); }

bool PrintDocument::Finish() {
  NextPage();  // an empty last one counts, too
  // The port draws on the surface, so it goes first. Finishing the surface brings cairo's last
  // bytes into the buffer, which can only then be written out.
  pages_->port.reset();
  cairo_surface_finish(pages_->surface.get());
  pages_->WriteWaiting();
  return pages_->isWhole && cairo_surface_status(pages_->surface.get()) == CAIRO_STATUS_SUCCESS;
}
}  // namespace qz
