// Drawing that is kept as operations: recorded from a port, and played again at any size. The bytes are those of PICT
// files behind their first 512.
//
//   PictureRecorder recorder({0, 0, 50, 100});
//   SetPort(recorder.port());
//   FrameOval({0, 0, 50, 100});
//   std::string picture = recorder.Close();
//   SetPort(window);
//   DrawPicture(picture, {10, 10, 110, 210});
//
//  offset  size
//       0     2  the size; not to be relied on
//       2     8  the frame: top, left, bottom, right
//      10        operations. PicturePlayer.cpp knows all of them, PictureRecorder.cpp writes some
//
// Numbers are big-endian. Texts are in Mac Roman.
#pragma once
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/toolbox/QuickDrawText.h"

namespace qz {
// What its beginning tells. None: it is none, or a side is below 1 or above 32,767.
struct PictureInfo {
  Rect frame;
  int32_t horizontalResolution = 72, verticalResolution = 72;
};
std::optional<PictureInfo> GetPictInfo(std::string_view picture);

enum class PictureVerb : uint8_t { kFrame, kPaint, kErase, kInvert, kFill };

struct PictureText {
  std::string_view bytes;
  const std::string& font;  // its name, whether or not it is installed; empty: the system's
  int16_t size;
  uint8_t face;
};

// What is done with each operation while a picture is played; here it is drawn. The current port has the colours, the
// pen with its place, size, pattern and mode, and the text settings.
class PictureProcs {
 public:
  virtual ~PictureProcs() = default;
  virtual void TextProc(const PictureText& text);
  virtual void LineProc(Point to);
  virtual void RectProc(PictureVerb verb, const Rect& rect);
  virtual void RoundRectProc(PictureVerb verb, const Rect& rect, int16_t ovalWidth, int16_t ovalHeight);
  virtual void OvalProc(PictureVerb verb, const Rect& rect);
  // In degrees, with the clock, from above.
  virtual void ArcProc(PictureVerb verb, const Rect& rect, int16_t start, int16_t angle);
  virtual void PolyProc(PictureVerb verb, std::span<const Point> points);
  virtual void RegionProc(PictureVerb verb, const Region& region);
  virtual void BitsProc(GrafPtr source, const Rect& from, const Rect& to, int16_t mode, const Region* mask);
};

// Into the current port, which is as before afterwards. An operation that doesn't fit into the data ends the picture;
// what has been drawn stays.
void DrawPicture(std::string_view picture, const Rect& target);
void DrawPicture(std::string_view picture, const Rect& target, PictureProcs& procs);

class PictureRecorder {
 public:
  explicit PictureRecorder(const Rect& frame, int32_t horizontalResolution = 72, int32_t verticalResolution = 72);
  ~PictureRecorder();
  PictureRecorder(const PictureRecorder&) = delete;
  PictureRecorder& operator=(const PictureRecorder&) = delete;

  GrafPtr port();  // whatever QuickDraw.h draws into it is recorded, but for blended pixels
  std::string Close();

  class Writer;

 private:
  std::unique_ptr<Writer> writer_;
};
}  // namespace qz
