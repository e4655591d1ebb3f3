// Writes what is drawn into a recorder's port.
#pragma once
#include "platform/drawing/Port.h"
#include "platform/toolbox/Pictures.h"

namespace qz {
class PictureRecorder::Writer {
 public:
  Writer(const Rect& frame, int32_t horizontalResolution, int32_t verticalResolution);

  GrafPort port;
  std::string Close();

  void Text(Point at, std::string_view text);  // in the encoding of the port's font
  void Line(Point from, Point to);
  void Rectangle(PictureVerb verb, const Rect& rect);
  void RoundRect(PictureVerb verb, const Rect& rect, int ovalWidth, int ovalHeight);
  void Arc(PictureVerb verb, const Rect& rect, int start, int angle);
  void Polygon(PictureVerb verb, std::span<const Point> points);
  void Area(PictureVerb verb, const Region& region);
  void Bits(GrafPtr source, const Rect& from, const Rect& to, int16_t mode);

 private:
  void Operation(int code);  // begins one; the last one gets an even length
  void Byte(int value) { picture_.push_back(static_cast<char>(value)); }
  void Word(int value);
  void Long(int64_t value);
  void Put(Point point);
  void Put(const Rect& rect);
  void Put(const RGBColor& color);
  void Put(const Region& region);

  void Begin(PictureVerb verb);  // writes what has changed in the port
  void BeginAny();
  void BitsOf(GrafPtr source, const Rect& from, const Rect& to, int16_t mode);

  std::string picture_;
  struct {  // as the player has it
    RGBColor foreColor{}, backColor{0xFFFF, 0xFFFF, 0xFFFF};
    Pattern pattern = kBlackPattern;
    int16_t penWidth = 1, penHeight = 1, penMode = kPatCopy;
    std::optional<PortText> text{};
    Region clip{};
    int ovalWidth = 0, ovalHeight = 0;
  } written_;
};
}  // namespace qz
