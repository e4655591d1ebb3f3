// The state of a Graphics, and how it gets into the port and out again.
#include <bit>
#include <utility>

#include "graphics/Graphics.h"
#include "graphics/fonts.h"
#include "platform/toolbox/Printing.h"
#include "runtime/alert.h"

namespace qz {
namespace {
// Null, or the one Graphics whose settings are in the current port. Its before_ then holds what
// the port had, and its destructor clears this.
Graphics* selected = nullptr;

// Subtracts in 64 bits and then holds each edge to 16, so a far origin can't wrap. With the origin
// at h 10, v 20, {20, 10, 70, 110} becomes {0, 0, 50, 100}. The edges keep their order, even a
// wrong one.
Rect Moved(const Rect& rect, const Place& origin) {
  auto moved = [](int16_t edge, int32_t by) { return ToCoordinate(int64_t{edge} - by); };
  return {moved(rect.top, origin.v), moved(rect.left, origin.h), moved(rect.bottom, origin.v),
          moved(rect.right, origin.h)};
}

// Port patterns start at the port's (0, 0). This one has its own (0, 0) at (-h, -v).
Pattern Aligned(const Pattern& pattern, uint32_t h, uint32_t v) {
  Pattern aligned;
  // h and v are unsigned so that % 8 also suits negative places: -1 arrives as 0xFFFFFFFF and
  // counts as 7. With h = 3, a row of 0x80 becomes 0x04; with v = 9, row 0 takes row 1 of the
  // pattern.
  for (size_t row = 0; row < 8; ++row) aligned[row] = std::rotl(pattern[(row + v) % 8], static_cast<int>(h % 8));
  return aligned;
}

// A pane for a port that has none.
class PortPane : public Pane {
 public:
  explicit PortPane(GrafPtr port) : Pane({0, 0, 128, 128}), port_(port) {}
  bool ErasesToNothing() const override { return true; }

 private:
  void EstablishDrawingSurface() override { SetPort(port_); }
  GrafPtr port_;
};
}  // namespace

Graphics::Graphics(Pane* pane) : pane_(pane) {}
// ownedPane_ is declared before pane_ and so is set first; pane_ must read from it, because owned
// is empty by then.
Graphics::Graphics(std::unique_ptr<Pane> owned) : ownedPane_(std::move(owned)), pane_(ownedPane_.get()) {}
Graphics::Graphics(GrafPtr port) : Graphics(std::make_unique<PortPane>(port)) {}

Graphics::~Graphics() {
  // Runs before the members go, so an owned pane still exists while the port gets its settings
  // back.
  if (selected == this) DeselectGraphics();
}

// ---- State ----

void Graphics::SetState(const DrawingState& state) {
  // The clip, the turn and the pen's place aren't part of the state and stay as they are.
  state_ = state;
  TextHasChanged();
  ApplyState();
}

void Graphics::RGBForeColor(const RGBColor& color) {
  state_.foreColor = color;
  ApplyState();
}

void Graphics::RGBBackColor(const RGBColor& color) {
  state_.backColor = color;
  ApplyState();
}

// The port has no opacity to update; OpenContext reads this for each smooth drawing.
void Graphics::SetAlpha(float alpha) { state_.alpha = alpha; }

void Graphics::PenSize(int32_t width, int32_t height) {
  state_.penWidth = width;
  state_.penHeight = height;
  ApplyState();
}

void Graphics::PenMode(int32_t mode) {
  state_.penMode = mode;
  ApplyState();
}

void Graphics::PenPat(const Pattern& pattern) {
  state_.penPattern = pattern;
  ApplyState();
}

void Graphics::PenPat(PenPattern pattern) {
  // Two alternating rows for each PenPattern, indexed by its value, so the order must match the
  // enum.
  constexpr uint8_t kRows[][2] = {{0xFF, 0xFF}, {0x55, 0xAA}, {0xFF, 0}, {0xAA, 0xAA}};
  const auto [even, odd] = kRows[static_cast<size_t>(pattern)];
  PenPat(Pattern{even, odd, even, odd, even, odd, even, odd});
}

void Graphics::PenNormal() {
  state_.penWidth = state_.penHeight = 1;
  state_.penMode = kPatCopy;
  // This call also puts the width and mode set above into the port. patternAlign stays.
  PenPat(kBlackPattern);
}

void Graphics::SetPatternAlign(int32_t h, int32_t v) {
  state_.patternAlign = {h, v};
  ApplyState();
}

void Graphics::TextFont(const string& name) {
  // An unchanged name keeps the looked-up font and its measurements.
  if (state_.textFont.CompareWithCase(name) == 0) return;
  state_.textFont = name;
  TextHasChanged();
}

void Graphics::TextFont(const FontStructure& font) {
  TextFont(string(font.name));
  TextSize(font.size);
  TextFace(getMacStyle(font));
}

void Graphics::TextSize(int32_t size) {
  // exchange returns the old size, so the caches are dropped only on a real change.
  if (std::exchange(state_.textSize, size) != size) TextHasChanged();
}

void Graphics::TextFace(uint8_t face) {
  if (std::exchange(state_.textFace, face) != face) TextHasChanged();
}

void Graphics::TextMode(int32_t mode) {
  if (std::exchange(state_.textMode, mode) != mode) TextHasChanged();
}

void Graphics::SetOrigin(int32_t h, int32_t v) {
  state_.origin = {h, v};
  ApplyState();
}

void Graphics::UseOldRenderer(bool use) {
  state_.usesOldRenderer = use;
  TextHasChanged();
}

// ---- The clip ----

void Graphics::ClipRect(const Rect& rect) { ClipRgn(Region(Moved(rect, state_.origin))); }

void Graphics::ClipRgn(std::optional<Region> region) {
  clip_ = std::move(region);
  ApplyClip();
}

void Graphics::setVisibleRgn(const Region& region) {
  visible_ = region;
  ApplyClip();
}

void Graphics::ApplyClip() {
  if (selected != this) return;
  // With both limits, only what they share is drawn on. Without either, the clip is opened wide,
  // so that one already in the port doesn't limit this Graphics.
  if (clip_ && visible_) return SetClip(SectRgn(*clip_, *visible_));
  static const Region everything(Rect{INT16_MIN, INT16_MIN, INT16_MAX, INT16_MAX});
  SetClip(clip_ ? *clip_ : visible_ ? *visible_ : everything);
}

// ---- Selecting ----

bool Graphics::SelectGraphics() {
  if (selected == this) return true;
  Pane* pane = OwnerPane();
  if (!pane) {
    // Only a direct call reports a missing pane. BeginReading and Flush check for it first and do
    // nothing.
    FailedAssertion("Common/GraphicsMac", 2347, "mPane");
    return false;
  }
  // The order matters. The pane's port must be current before it is read, and the Graphics
  // selected until now must have given its port back, or its settings would be saved as the port's
  // own. ApplyClip and ApplyState do nothing until selected is this.
  pane->SelectPane();
  before_ = {GetClip(), GetForeColor(), GetBackColor(), GetPortText()};
  selected = this;
  ApplyClip();
  ApplyState();
  return true;
}

void Graphics::SelectFont() {
  if (!SelectGraphics()) return;
  // From now until it is deselected, TextHasChanged passes each change of the text settings on to
  // the port.
  hasTextInPort_ = true;
  SetPortText(ResolvedText());
}

void Graphics::DeselectGraphics() {
  if (!selected) return;
  // Works on the current port, so it has to run before another one is set. Nothing counts as
  // selected while the port is being restored.
  Graphics& last = *std::exchange(selected, nullptr);
  last.hasTextInPort_ = false;
  const PortState before = std::exchange(last.before_, {});
  SetClip(before.clip);
  // Without qz:: the member functions of the same name would be found.
  qz::RGBForeColor(before.foreColor);
  qz::RGBBackColor(before.backColor);
  SetPortText(before.text);
  // The pen isn't among the saved settings; it goes back to normal, whatever it was.
  qz::PenNormal();
}

void Graphics::Flush() {
  if (OwnerPane() && SelectGraphics()) QDFlushPortBuffer(GetPort());
}

void Graphics::ApplyState() {
  if (selected != this) return;
  qz::RGBForeColor(state_.foreColor);
  qz::RGBBackColor(state_.backColor.value_or(before_.backColor));
  qz::PenSize(ToCoordinate(state_.penWidth), ToCoordinate(state_.penHeight));
  qz::PenMode(ToCoordinate(state_.penMode));
  // Unsigned sums may wrap, which does no harm since 2^32 is a multiple of 8. INT32_MAX twice
  // gives 0xFFFFFFFE, which shifts by 6.
  const auto offset = [](int32_t origin, int32_t align) { return uint32_t(origin) + uint32_t(align); };
  qz::PenPat(Aligned(state_.penPattern, offset(state_.origin.h, state_.patternAlign.h),
                     offset(state_.origin.v, state_.patternAlign.v)));
}

void Graphics::TextHasChanged() {
  portText_.reset();
  fontInfo_.reset();
  // The flag is set only while this is selected, so the text can't get into another Graphics'
  // settings.
  if (hasTextInPort_) SetPortText(ResolvedText());
}

const PortText& Graphics::ResolvedText() {
  // Looked up at first use and kept until TextHasChanged drops it, which also ends the life of the
  // returned reference.
  if (!portText_) {
    portText_ = {LookupFont(state_.textFont), LookupFontSize(state_.textFont, state_.textSize), state_.textFace,
                 ToCoordinate(state_.textMode)};
  }
  return *portText_;
}

// ---- Drawing ----

bool Graphics::BeginReading() { return OwnerPane() && OwnerPane()->IsShown() && SelectGraphics(); }

bool Graphics::BeginDrawing() {
  if (!BeginReading()) return false;
  PrintSquarePixels(state_.usesOldRenderer);
  // Announced before anything is drawn. Code that only reads pixels calls BeginReading, which
  // leaves this out.
  OwnerPane()->PixelsWillChange();
  return true;
}

CGContext Graphics::OpenContext() {
  CGContext context = CreateCGContextForPort(GetPort());
  if (!context) return nullptr;
  const double red = state_.foreColor.red / 65535.0, green = state_.foreColor.green / 65535.0,
               blue = state_.foreColor.blue / 65535.0;
  // The opacity is set once for the whole context; the colours keep 1, or it would count twice.
  CGContextSetAlpha(context.get(), state_.alpha);
  CGContextSetRGBFillColor(context.get(), red, green, blue, 1);
  CGContextSetRGBStrokeColor(context.get(), red, green, blue, 1);
  // One width has to serve for both sides of the pen, so it is their mean: 1 x 3 gives 2. The sum
  // is made in double and can't overflow.
  CGContextSetLineWidth(context.get(), (double(state_.penWidth) + state_.penHeight) / 2);
  return context;
}

CGContext Graphics::OpenTurnedContext() {
  CGContext context = OpenContext();
  if (!context || !turn_) return context;
  const Rect bounds = GetPortBounds(GetPort());
  // The centre in the context's coordinates, which count from the lower edge: in a port 20 high, v
  // = 5 becomes 15.
  const double h = turn_->h - state_.origin.h, v = bounds.bottom - bounds.top - (turn_->v - state_.origin.v);
  // The last call acts on the points first: the centre moves to (0, 0), the picture turns, is
  // stretched, and moves back. So across and down apply to what is already turned. The angle is
  // negated because positive ones go against the clock where y grows upwards.
  CGContextTranslateCTM(context.get(), h, v);
  CGContextScaleCTM(context.get(), turn_->across, turn_->down);
  CGContextRotateCTM(context.get(), -turn_->angle);
  CGContextTranslateCTM(context.get(), -h, -v);
  return context;
}

Point Graphics::ToPort(int64_t h, int64_t v) const {
  return {ToCoordinate(v - state_.origin.v), ToCoordinate(h - state_.origin.h)};
}

Rect Graphics::ToPort(const Rect& rect) const {
  // Sorted after the move; holding edges to 16 bits can make two equal but never swaps them.
  const Rect moved = Moved(rect, state_.origin);
  return {std::min(moved.top, moved.bottom), std::min(moved.left, moved.right), std::max(moved.top, moved.bottom),
          std::max(moved.left, moved.right)};
}
}  // namespace qz
