// The drawing context through which the application and the library's own controls draw.
//
//   std::unique_ptr<Graphics> graphics = pane->getGraphics();
//   graphics->RGBForeColor({0xFFFF, 0, 0});
//   graphics->FillRect({10, 10, 40, 90});
//   graphics->DrawString("Hello", 20, 30);
//
// Coordinates are those of the pane's port, counted from the origin; y grows downwards, and a point is a pixel of a
// plain screen. A place that 16 bits can't hold counts as the outermost one that they can.
//
// There are two renderers. The smooth one has soft edges, opacity and every script (CoreGraphics.h, TextLayout.h). The
// old one paints whole pixels, with patterns and pen modes (QuickDraw.h, QuickDrawText.h); the application can choose
// it. Without a pane, or while that doesn't show, nothing is drawn.
//
// One Graphics is selected at a time, by its first call: then its pane is the current one, and the port has its clip,
// colours and pen. When another is selected, the port gets back what it had before.
#pragma once
#include <memory>
#include <optional>
#include <span>

#include "platform/Handles.h"
#include "platform/toolbox/CoreGraphics.h"
#include "platform/toolbox/QuickDrawText.h"
#include "platform/toolbox/TextLayout.h"
#include "qzruntime/abi.h"
#include "strings/KOVAstring.h"
#include "ui/ClassLib/pane.h"

namespace qz {
class Drawable;

constexpr Rect ToRect(int64_t x, int64_t y, int64_t width, int64_t height) {
  return {ToCoordinate(y), ToCoordinate(x), ToCoordinate(y + height), ToCoordinate(x + width)};
}

struct Place {
  int32_t h, v;
  bool operator==(const Place&) const = default;
};
constexpr Place ToPlace(int64_t h, int64_t v) {
  auto hold = [](int64_t place) { return static_cast<int32_t>(std::clamp<int64_t>(place, INT32_MIN, INT32_MAX)); };
  return {hold(h), hold(v)};
}

// How a Graphics draws. A copy brings it all back:
//   DrawingState before = graphics.State(); ... graphics.SetState(before);
struct DrawingState {
  RGBColor foreColor{};
  std::optional<RGBColor> backColor;  // none: the port's own
  float alpha = 1;                    // 1 is opaque; the old renderer has no other

  int32_t penWidth = 1, penHeight = 1;
  int32_t penMode = kPatCopy;
  Pattern penPattern = kBlackPattern;
  Place patternAlign{};  // moves the pattern, which otherwise starts at the origin

  string textFont = "System";  // as in fonts.h
  int32_t textSize = 12;       // 0 or less: the font's usual one
  uint8_t textFace = 0;        // TextFaceBits
  int32_t textMode = kSrcOr;   // for the old renderer

  Place origin{};
  bool usesOldRenderer = false;
};

enum class PenPattern { kSolid, kGray, kRows, kColumns };  // kRows and kColumns: every second one

class Graphics {
 public:
  explicit Graphics(Pane* pane);                   // goes on without it when it dies
  explicit Graphics(std::unique_ptr<Pane> owned);  // and deletes it at its own end
  explicit Graphics(GrafPtr port);  // on a pane of its own: 128 x 128 points of the port, which must outlive it
  ~Graphics();
  Graphics(const Graphics&) = delete;
  Graphics& operator=(const Graphics&) = delete;

  Pane* OwnerPane() const { return pane_; }  // null: it is gone

  // ---- State ----

  const DrawingState& State() const { return state_; }
  void SetState(const DrawingState& state);

  void RGBForeColor(const RGBColor& color);
  void RGBBackColor(const RGBColor& color);
  void SetAlpha(float alpha);
  void PenSize(int32_t width, int32_t height);
  void PenMode(int32_t mode);
  void PenPat(const Pattern& pattern);
  void PenPat(PenPattern pattern);
  void PenNormal();  // as at first
  void SetPatternAlign(int32_t h, int32_t v);
  void TextFont(const string& name);
  void TextFont(const FontStructure& font);  // name, size and face
  void TextSize(int32_t size);
  void TextFace(uint8_t face);
  void TextMode(int32_t mode);
  void SetOrigin(int32_t h, int32_t v);
  void UseOldRenderer(bool use);

  struct Turn {
    double angle;                 // in radians, with the clock
    double h, v;                  // around this place
    double across = 1, down = 1;  // how many times as wide and as high it becomes afterwards
  };
  // Until it is taken back, the smooth renderer turns texts and pictures; nothing else.
  void SetTurn(std::optional<Turn> turn) { turn_ = turn; }

  // ---- The clip: everything at first ----

  void ClipRect(const Rect& rect);             // from the origin that it has now, whatever that becomes later
  void ClipRgn(std::optional<Region> region);  // in the port's coordinates; none: everything
  const std::optional<Region>& ClipRgn() const { return clip_; }
  void setVisibleRgn(const Region& region);  // limits the drawing besides; in the port's coordinates

  // ---- Selecting ----

  // For whoever draws with QuickDraw.h into the same port. False: there is no pane any more.
  bool SelectGraphics();
  bool BeginDrawing();             // the same before the port changes. False: also where the pane doesn't show
  void SelectFont();               // the same, and the port gets the text settings too
  static void DeselectGraphics();  // whichever is selected
  void Flush();                    // shows at once what has been drawn
  int32_t GetNativeHandle() { return handle_.Number(); }  // where the language has only an Integer for the port

  // ---- Shapes: GraphicsShapes.cpp ----

  // Frames lie inside their rectangle, whose edges may come in any order. The pen hangs below and to the right of its
  // place. Fill... uses the plain fore colour; Paint..., frames and lines the old renderer's pattern and mode too.
  void FrameRect(const Rect& rect);
  void PaintRect(const Rect& rect);
  void FillRect(const Rect& rect);
  void EraseRect(const Rect& rect);
  void InvertRect(const Rect& rect);
  void HighlightRect(const Rect& rect);  // as selected text
  void FrameRoundRect(const Rect& rect, int32_t ovalWidth, int32_t ovalHeight);
  void FillRoundRect(const Rect& rect, int32_t ovalWidth, int32_t ovalHeight);
  void FrameOval(const Rect& rect);
  void FillOval(const Rect& rect);

  void MoveTo(int32_t h, int32_t v) { pen_ = {h, v}; }
  void LineTo(int32_t h, int32_t v);
  void Line(int32_t dh, int32_t dv);
  void DrawPolygon(std::span<const Place> corners, bool fill);  // closed

  // With corners between the pixels, too. The old renderer rounds them.
  struct Spot {
    double h, v;
  };
  enum class Polygon { kOpen, kClosed, kFilled };
  void DrawPolygon(std::span<const Spot> corners, Polygon polygon);

  RGBColor getPixel(int32_t h, int32_t v);  // outside the port: OutOfBoundsException, or white where the clip ends
  void setPixel(int32_t h, int32_t v, const RGBColor& color);

  enum class Icon { kStop, kNote, kCaution, kQuestion };  // as ThemeSign
  void DrawStandardIcon(Icon icon, int32_t h, int32_t v, int32_t width, int32_t height);

  // ---- Text: GraphicsText.cpp. y is the baseline; widths and heights are in points, without a pane 0 ----

  // Lines end with CR, LF or both. With a clip rectangle, those above and below it are left out; it cuts nothing off.
  void DrawString(const string& text, int32_t x, int32_t y, const Rect* clip = nullptr);
  int32_t StringWidth(const string& text);
  int32_t FontAscent();
  int32_t FontDescent();
  int32_t FontLeading();
  int32_t FontHeight();                            // all three; never 0 where something is drawn
  int32_t GetStringDirection(const string& text);  // 0: from left to right, 1: from right to left, -1: unknown
  uint32_t GetDefaultEncoding() const;             // of texts without one

  // ---- Text in a width: WrappedText.cpp, ConstrainedText.cpp ----

  enum class Alignment { kLeft, kCenter, kRight };
  // Paragraphs end with CR or CR LF; a LF alone ends just its line. One that reads from right to left stands at the
  // right, unless it is centred. In a rectangle, the first baseline is the font's ascent below its top. Long texts are
  // scrolled by more than a Rect can hold.
  void DrawWrapText(const string& text, const Rect& rect, Alignment alignment);
  void DrawWrapText(const string& text, int32_t left, int32_t baseline, int32_t width, int32_t bottom = INT16_MAX,
                    Alignment alignment = Alignment::kLeft);
  int32_t GetWrapHeight(const string& text, int32_t width);

  // One line, condensed when it is too wide, and cut in front of the ellipsis when it still is.
  string FittingStart(const string& text, int32_t width);  // all of it, or whole characters
  void DrawConstrainedString(const string& text, int32_t x, int32_t y, int32_t width, const string& ellipsis,
                             const Rect* clip = nullptr);

  // ---- Pictures ----

  // The part of the picture, scaled to the target. transparent: its pure white doesn't show.
  void StretchFromOffscreen(const Rect& target, Drawable& picture, const Rect& part, bool transparent);

 private:
  bool BeginReading();  // selects, as BeginDrawing does: one of them comes before each use of the port
  // For one call of the smooth renderer, in the fore colour, the alpha and the pen's width. y grows upwards from the
  // port's lower edge. Null: the port has no pixels.
  CGContext OpenContext();
  CGContext OpenTurnedContext();
  bool DrawRecorded(const std::string& recorded, const Drawable& picture, const Rect& part, const Rect& to);
  void DrawTurned(const CGImageRef& image, const Rect& part, const Rect& to);
  Point ToPort(int64_t h, int64_t v) const;  // less the origin
  Rect ToPort(const Rect& rect) const;       // and its edges in order

  void ApplyClip();
  void ApplyState();  // colours and pen
  void TextHasChanged();
  const PortText& ResolvedText();  // the text settings with the font's number

  Handle<Graphics> handle_{this};
  std::unique_ptr<Pane> ownedPane_;
  WeakPointer<Pane> pane_;
  DrawingState state_;
  Place pen_{};
  std::optional<Turn> turn_;
  std::optional<Region> clip_, visible_;
  std::optional<PortText> portText_;  // none: to be looked up

  struct PortState {
    Region clip;
    RGBColor foreColor{}, backColor{};
    PortText text;
  };
  PortState before_;  // of the port, while this is selected
  bool hasTextInPort_ = false;

  // ---- GraphicsText.cpp ----

  // Files and sockets give UTF-8 without a label. Other texts without one are in the font's letters.
  uint32_t EncodingToRead(const string& text) const;
  const FontInfo& Info();
  bool CanSeeLine(int64_t x, int64_t y);  // whether some of a line that begins there could show

  // The old renderer draws bytes in the font's script.
  string ToFontScript(const string& text);  // for the port's text, which gets the text settings
  void DrawLine(std::string_view line, int64_t x, int64_t y);

  // The smooth one draws UTF-16, or a part of what is in the layout.
  std::u16string ToUniChars(const string& text) const;
  TextLayout& LayOut(std::u16string_view line);
  void DrawLine(std::u16string_view line, int64_t x, int64_t y);
  void DrawLine(TextRange part, int64_t x, int64_t y);

  template <class Take>
  void TakeWrappedLines(const string& text, int32_t width, Take take);  // WrappedText.cpp

  std::optional<FontInfo> fontInfo_;  // none: to be measured
  TextLayout layout_;
};

// Gives a Graphics its present clip back at the end of the scope. With a part, only what lies in that is drawn on until
// then.
class GraphicsClipSaver {
 public:
  explicit GraphicsClipSaver(Graphics& graphics) : graphics_(graphics), clip_(graphics.ClipRgn()) {}
  GraphicsClipSaver(Graphics& graphics, const Rect& part) : GraphicsClipSaver(graphics) {
    graphics.ClipRect(part);
    if (clip_) graphics.ClipRgn(SectRgn(*graphics.ClipRgn(), *clip_));
  }
  ~GraphicsClipSaver() { graphics_.ClipRgn(clip_); }
  GraphicsClipSaver(const GraphicsClipSaver&) = delete;
  GraphicsClipSaver& operator=(const GraphicsClipSaver&) = delete;

 private:
  Graphics& graphics_;
  const std::optional<Region> clip_;
};
}  // namespace qz
