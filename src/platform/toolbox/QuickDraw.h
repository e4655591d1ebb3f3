// Drawing with whole points into ports: windows, off-screen worlds, printed pages.
//
//   GWorld world = NewGWorld(32, {0, 0, 50, 100});
//   SetPort(world.get());
//   RGBForeColor({0xFFFF, 0, 0});
//   FillRect({10, 10, 40, 90});
//
// One port is the current one. All functions that name no port read, change or draw into it, within its clip and its
// visible region. Each port keeps its own state: colours, pen, text settings (QuickDrawText.h), origin and clip.
//
// Drawing shows on the screen at the latest when the application waits for the next event.
#pragma once
#include <array>
#include <memory>
#include <span>

#include "platform/toolbox/Regions.h"
#include "qzruntime/abi.h"

namespace qz {
// ---- Ports ----

struct GrafPort;  // platform/drawing/Port.h
using GrafPtr = GrafPort*;

// There always is one. At the start, and when the current port has been disposed of, it is a port of no size, which
// measures text but draws nothing.
GrafPtr GetPort();
void SetPort(GrafPtr port);  // null: the one of no size
// Once, before the next SetPort changes anything: the caller has left state in the current port, and takes it back
// then.
void CallBeforeSetPort(void (*takeBack)());

// The point at the port's top left gets these coordinates. The clip keeps its numbers, so it moves along.
void SetOrigin(int16_t h, int16_t v);
Rect GetPortBounds(GrafPtr port);

const Region& GetClip();  // of a new port: everything
void SetClip(const Region& region);
Region GetPortVisibleRegion(GrafPtr port);  // its bounds; while a window is updated, what needs it

Point LocalToGlobal(Point point);  // from the port's coordinates to the screen's
Point GlobalToLocal(Point point);

void QDFlushPortBuffer(GrafPtr port);  // shows at once what has been drawn

// ---- Off-screen worlds ----

struct DisposeGWorld {
  void operator()(GrafPtr world) const;
};
using GWorld = std::unique_ptr<GrafPort, DisposeGWorld>;

// A white one; null when its size is below 1 or beyond the memory. Whatever its depth, it holds 32 bits a pixel; the
// depth is only remembered. isErased false: its pixels are anything, since the caller sets them all.
GWorld NewGWorld(int depth, const Rect& bounds, bool isErased = true);
// Likewise, with as many pixels in a point as another port has: what is copied between them stays as it is.
GWorld NewGWorldLike(GrafPtr port, const Rect& bounds);

struct PixMap {
  uint32_t* baseAddr;  // the top left pixel; 0x00RRGGBB, the upper eight bits mean nothing
  int32_t rowBytes;
  Rect bounds;
  int32_t pixelSize;  // the depth that was asked for
};
PixMap GetGWorldPixMap(GrafPtr world);  // its pixels stay in place, and may be read and written, as long as it lives

// ---- Colours ----

// From and to 0x00RRGGBB.
constexpr RGBColor ToRGBColor(uint32_t color) {
  auto part = [&](int shift) { return static_cast<uint16_t>((color >> shift & 0xFF) * 0x101); };
  return {part(16), part(8), part(0)};
}
constexpr uint32_t ToColor(const RGBColor& color) {
  return static_cast<uint32_t>(color.red >> 8 << 16 | color.green >> 8 << 8 | color.blue >> 8);
}

RGBColor GetForeColor();
RGBColor GetBackColor();
void RGBForeColor(const RGBColor& color);
void RGBBackColor(const RGBColor& color);
RGBColor LMGetHiliteRGB();  // behind selected text

struct ThemeDrawingState {
  RGBColor foreColor, backColor;
};
inline ThemeDrawingState GetThemeDrawingState() { return {GetForeColor(), GetBackColor()}; }
inline void SetThemeDrawingState(const ThemeDrawingState& state) {
  RGBForeColor(state.foreColor);
  RGBBackColor(state.backColor);
}

// ---- The pen ----

// Eight rows of eight pixels, the leftmost in the highest bit; 1 is the fore colour, 0 the back colour. It lies so that
// its top left falls on the port's (0, 0).
using Pattern = std::array<uint8_t, 8>;
constexpr Pattern kBlackPattern{255, 255, 255, 255, 255, 255, 255, 255};
constexpr Pattern kGrayPattern{0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA};

enum TransferMode : int16_t {
  kSrcCopy = 0,
  kSrcOr = 1,   // text: in the fore colour
  kSrcBic = 3,  // text: in the back colour
  kPatCopy = 8,
  kPatXor = 10,      // inverts where the pattern has a 1; the same again restores the pixels
  kTransparent = 36  // CopyBits: pure white leaves the target as it is
};

void PenNormal();  // 1 x 1, kPatCopy, kBlackPattern
void PenSize(int16_t width, int16_t height);
Point GetPenSize();          // its height and width
void PenMode(int16_t mode);  // another than those two: kPatCopy
void PenPat(const Pattern& pattern);

// While hidden, nothing at all is drawn into the port. Each HidePen needs its ShowPen.
void HidePen();
void ShowPen();

// ---- Shapes ----

// The pen hangs below and to the right of its place: one of 1 x 1 at (0, 0) paints the top left pixel. Lines, frames
// and Paint... use its size, mode and pattern.
Point GetPen();
void MoveTo(int16_t h, int16_t v);
void LineTo(int16_t h, int16_t v);
void Line(int16_t dh, int16_t dv);

// Frames lie inside their rectangle, Fill... uses the plain fore colour, Erase... the back colour.
void FrameRect(const Rect& rect);
void PaintRect(const Rect& rect);
void FillRect(const Rect& rect);
void EraseRect(const Rect& rect);
void InvertRect(const Rect& rect);
void HighlightRect(const Rect& rect);  // exchanges the back colour and the one behind selected text

void FrameRoundRect(const Rect& rect, int16_t ovalWidth, int16_t ovalHeight);
void PaintRoundRect(const Rect& rect, int16_t ovalWidth, int16_t ovalHeight);
void FillRoundRect(const Rect& rect, int16_t ovalWidth, int16_t ovalHeight);
void FrameOval(const Rect& rect);
void PaintOval(const Rect& rect);
void FillOval(const Rect& rect);

// Parts of an oval, in degrees, with the clock, from above. A frame leaves out the radii.
void FrameArc(const Rect& rect, int16_t start, int16_t angle);
void PaintArc(const Rect& rect, int16_t start, int16_t angle);

void FramePoly(std::span<const Point> points);  // as they are: the outline closes only where the last is the first
void PaintPoly(std::span<const Point> points);
void FillPoly(std::span<const Point> points);

void FrameRgn(const Region& region);
void PaintRgn(const Region& region);
void EraseRgn(const Region& region);
// What has one of the colours gets the other one, and all else a colour of its own. The same again restores the pixels.
void ExchangeInRgn(const Region& region, const RGBColor& one, const RGBColor& other);

// ---- Pixels ----

RGBColor GetCPixel(int16_t h, int16_t v);  // black outside the port
void SetCPixel(int16_t h, int16_t v, const RGBColor& color);

// Scales when the rectangles differ in size. The colours arrive as they are, whatever the target's own. Source and
// target may be the same port.
void CopyBits(GrafPtr source, GrafPtr target, const Rect& from, const Rect& to, int16_t mode);

// Likewise, through the same part of a mask: black shows the source, white leaves the target, grey blends.
void CopyDeepMask(GrafPtr source, GrafPtr mask, GrafPtr target, const Rect& from, const Rect& to);

// Moves the pixels inside the rectangle, and answers what is left to be drawn there: it is erased, and includes what
// came from outside the clip or the visible region.
[[nodiscard]] Region ScrollRect(const Rect& rect, int16_t dh, int16_t dv);
}  // namespace qz
