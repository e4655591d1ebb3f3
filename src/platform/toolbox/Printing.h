// Printed pages: a port for each, which draws into a PDF.
//
//   PrintDocument document(format, [&](std::string_view bytes) { return file.Write(bytes) == kNoFileError; });
//   SetPort(document.port());
//   FrameRect({0, 0, 100, 100});
//   document.NextPage();
//   if (!document.Finish()) ...
//
// Lengths are in dots: the resolution tells how many make an inch of unscaled paper.
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/toolbox/QuickDraw.h"

namespace qz {
struct Paper {
  const char *name, *media;  // for people, and for the print service
  double width, height;      // in points
};
std::span<const Paper> Papers();
size_t UsualPaper();  // where the user lives

struct PageFormat {
  size_t paper = UsualPaper();
  bool isLandscape = false;
  int32_t scaling = 100;  // percent: 25 to 400
  int32_t resolution = 72;

  Rect PageRect() const;   // what can be printed on; it begins at (0, 0)
  Rect PaperRect() const;  // with the margins around it

  // The best resolution below the limit that leaves the paper within a Rect; a limit of 0 or less is none, and below 72
  // it is 72.
  void Validate(int32_t mostDots);

  // To be kept: a mark, the version, paper, orientation, scaling and resolution.
  std::string Flatten() const;
  static std::optional<PageFormat> Unflatten(std::string_view flat);  // nothing: it is none

 private:
  double DotsPerPoint() const { return resolution / 72.0 * 100 / scaling; }
  Rect RectWithin(double margin) const;
};

class PrintDocument {
 public:
  using Write = std::function<bool(std::string_view bytes)>;
  PrintDocument(const PageFormat& format, Write write);  // with its first page
  ~PrintDocument();
  PrintDocument(const PrintDocument&) = delete;
  PrintDocument& operator=(const PrintDocument&) = delete;

  GrafPtr port();
  void NextPage();
  [[nodiscard]] bool Finish();  // false: not all could be written

 private:
  struct Pages;
  std::unique_ptr<Pages> pages_;
};

// Sets whether copies of many colours to the current port show each pixel as a square on the page, unless they get
// smaller than their pixels. At first they are smooth. All others have square pixels anyway.
void PrintSquarePixels(bool areSquare);

// ---- Printers: none where the print service is missing, or doesn't answer within seconds ----

struct Printer {
  std::string name;
  bool isUsual;
};
std::vector<Printer> Printers();
std::string UsualPrinter();  // empty: there is none
// Hands a PDF over. Empty, or why it wasn't taken.
std::string SendToPrinter(const std::string& printer, const std::string& path, const std::string& title, int copies,
                          const PageFormat& format);
}  // namespace qz
