/*
 * Makes mouse pointers and decides which of them the display shows. A pointer is either one of the
 * built-in drawings, made of cairo paths, or is read from a black-and-white or colour resource
 * into 16 by 16 pixels that are painted as squares. The functions at the end change shared state:
 * the established pointer, a count of hidings, a busy flag and the place where the pointer was
 * obscured. ShowOnDisplay then chooses from all of these, so each change has to be followed by a
 * call to it.
 */
#include "platform/toolbox/Cursors.h"

#include <algorithm>
#include <array>
#include <initializer_list>
#include <numbers>
#include <optional>
#include <utility>

#include "platform/display/Display.h"
#include "platform/display/ThemeDrawing.h"
#include "platform/toolbox/ColorTable.h"
#include "platform/toolbox/QuickDraw.h"

namespace qz {
namespace {
constexpr uint32_t kDark = 0x1E1E1E, kLight = 0xFFFFFF, kForbidden = 0xC01C28;

// ---- Drawings. Dark with a light rim, or the other way round: so they are seen on any colour ----

void PaintStroke(cairo_t* painter, uint32_t color, double width) {
  cairo_set_line_cap(painter, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(painter, CAIRO_LINE_JOIN_ROUND);
  theme::SetColor(painter, color);
  cairo_set_line_width(painter, width);
  // Keeps the path, so that callers can stroke it again more narrowly or fill it. Whoever draws
  // something else next must drop it first.
  cairo_stroke_preserve(painter);
}

// These use up the current path.
void PaintShape(cairo_t* painter) {
  // Half of the stroke lies outside the outline. The dark filling covers the inner half, which
  // leaves a rim 1 wide.
  PaintStroke(painter, kLight, 2);
  theme::SetColor(painter, kDark);
  cairo_fill(painter);
}
void PaintLines(cairo_t* painter, double width, uint32_t color = kDark) {
  // The wider light line goes first and shows by 1 on each side of the coloured one.
  PaintStroke(painter, kLight, width + 2);
  PaintStroke(painter, color, width);
  cairo_new_path(painter);
}

void AddLine(cairo_t* painter, std::initializer_list<std::array<double, 2>> points) {
  // Without a current point the first cairo_line_to only moves there, so no line joins this to
  // what the path already holds.
  cairo_new_sub_path(painter);
  for (auto [x, y] : points) cairo_line_to(painter, x, y);
}
void AddShape(cairo_t* painter, std::initializer_list<std::array<double, 2>> points) {
  AddLine(painter, points);
  cairo_close_path(painter);
}
void AddCircle(cairo_t* painter, double x, double y, double radius) {
  // Otherwise cairo_arc would draw a line from the current point to the start of the circle.
  cairo_new_sub_path(painter);
  cairo_arc(painter, x, y, radius, 0, 2 * std::numbers::pi);
}

void DrawArrow(cairo_t* painter) {
  // The tip is at (1, 1), which is also the hot spot in the table of GetCursor. Moving one means
  // moving the other.
  AddShape(painter, {{1, 1}, {1, 15.5}, {4.3, 12.5}, {6.5, 17.5}, {9, 16.4}, {6.8, 11.5}, {11.5, 11.5}});
  PaintShape(painter);
}

// Beside the arrow, what a drop will do.
void DrawBadge(cairo_t* painter) {
  DrawArrow(painter);
  AddCircle(painter, 17, 17, 5);
  PaintStroke(painter, kLight, 2);
  theme::SetColor(painter, theme::kAccent);
  // Filling ends the path, so the callers can add their marks to an empty one.
  cairo_fill(painter);
}
void DrawCopy(cairo_t* painter) {
  DrawBadge(painter);
  AddLine(painter, {{14, 17}, {20, 17}});
  AddLine(painter, {{17, 14}, {17, 20}});
  PaintStroke(painter, kLight, 1.6);
}
void DrawAlias(cairo_t* painter) {
  DrawBadge(painter);
  AddLine(painter, {{14.8, 19.2}, {19.2, 14.8}});
  AddLine(painter, {{15.8, 14.8}, {19.2, 14.8}, {19.2, 18.2}});
  PaintStroke(painter, kLight, 1.6);
}

void DrawIBeam(cairo_t* painter) {
  AddLine(painter, {{5.5, 2.5}, {7.5, 2.5}, {8.5, 3.5}, {9.5, 2.5}, {11.5, 2.5}});
  AddLine(painter, {{8.5, 3.5}, {8.5, 17.5}});
  AddLine(painter, {{5.5, 18.5}, {7.5, 18.5}, {8.5, 17.5}, {9.5, 18.5}, {11.5, 18.5}});
  PaintLines(painter, 1);
}

void DrawWatch(cairo_t* painter) {
  AddShape(painter, {{8, 2}, {15, 2}, {16, 11.5}, {15, 21}, {8, 21}, {7, 11.5}});
  PaintShape(painter);
  AddCircle(painter, 11.5, 11.5, 6.5);
  // Both strokes lie around the radius 6.5 and the filling hides their inner halves. What remains
  // is a dark ring from 6.5 to 7.5 and a light one from there to 8.5.
  PaintStroke(painter, kLight, 4);
  PaintStroke(painter, kDark, 2);
  theme::SetColor(painter, kLight);
  cairo_fill(painter);
  AddLine(painter, {{11.5, 7.5}, {11.5, 11.5}, {14.5, 13}});
  PaintStroke(painter, kDark, 1.3);
}

// From the forefinger to the little one, where each tip is; then the thumb's.
void DrawHand(cairo_t* painter, const std::array<double, 4>& tips, std::array<double, 2> thumb) {
  constexpr double kFirst = 8, kApart = 3, kFinger = 2.6, kKnuckles = 13;
  // The whole hand is painted dark and 2 wider first, then light on top. Doing it finger by finger
  // would leave dark outlines where the parts overlap.
  for (bool isInside : {false, true}) {
    const double line = isInside ? 0 : 2;
    cairo_new_path(painter);
    // The round end reaches half a width beyond the line, so starting lower by that much puts the
    // light finger's end exactly at its tip: 4 starts at 5.3.
    for (size_t i = 0; i < tips.size(); ++i)
      AddLine(painter, {{kFirst + kApart * i, tips[i] + kFinger / 2}, {kFirst + kApart * i, kKnuckles}});
    AddLine(painter, {thumb, {8.5, 17}});
    PaintStroke(painter, isInside ? kLight : kDark, kFinger + line);
    // PaintStroke has kept the fingers, and they must not be stroked again with the palm's width.
    cairo_new_path(painter);
    AddShape(painter, {{7.7, 12}, {17.3, 12}, {17.3, 16}, {15.5, 20}, {10, 20}, {7.7, 16.5}});
    PaintStroke(painter, isInside ? kLight : kDark, 1 + line);
    cairo_fill(painter);
  }
  for (size_t i = 1; i < tips.size(); ++i) {
    const double between = kFirst + kApart * (i - 0.5);
    // y grows downwards, so the larger tip is the lower one. Between tips at 4 and 2.5 the line
    // starts at 5, where both fingers are beside it.
    AddLine(painter, {{between, std::max(tips[i - 1], tips[i]) + 1}, {between, kKnuckles}});
  }
  PaintStroke(painter, kDark, 0.8);
}
void DrawOpenHand(cairo_t* painter) { DrawHand(painter, {4, 2.5, 3, 5}, {4, 11.5}); }
void DrawClosedHand(cairo_t* painter) { DrawHand(painter, {8.5, 8, 8, 8.5}, {6, 13}); }
void DrawPointingHand(cairo_t* painter) { DrawHand(painter, {1.5, 8, 8.5, 9.5}, {4, 12}); }

void DrawNotAllowed(cairo_t* painter) {
  AddCircle(painter, 10.5, 10.5, 7);
  // The ends are 4.9 from the middle both ways, which is where a circle of radius 7 crosses the
  // diagonal.
  AddLine(painter, {{5.6, 5.6}, {15.4, 15.4}});
  PaintLines(painter, 2.6, kForbidden);
}

// By eighths of a circle, around the middle of the pixel (hot, hot).
void TurnAround(cairo_t* painter, int hot, int eighths) {
  // The drawings that follow have their middle at (0, 0). The half moves it from the corner of the
  // hot pixel to its centre.
  cairo_translate(painter, hot + 0.5, hot + 0.5);
  cairo_rotate(painter, eighths * std::numbers::pi / 4);
}

void DrawSplit(cairo_t* painter, int eighths) {
  TurnAround(painter, 11, eighths);
  // Each half is the mirror image of the other. The bars start 0.5 from the middle, which leaves a
  // gap of one pixel between them.
  for (double side : {-1, 1}) {
    AddShape(painter, {{side * 3.5, -1},
                       {side * 5.5, -1},
                       {side * 5.5, -3.5},
                       {side * 9.5, 0},
                       {side * 5.5, 3.5},
                       {side * 5.5, 1},
                       {side * 3.5, 1}});
    AddShape(painter, {{side * 0.5, -7.5}, {side * 1.5, -7.5}, {side * 1.5, 7.5}, {side * 0.5, 7.5}});
  }
  // Painted once for all four shapes, so that no light rim falls on a neighbour that is already
  // dark.
  PaintShape(painter);
}
void DrawSplitLeftRight(cairo_t* painter) { DrawSplit(painter, 0); }
void DrawSplitUpDown(cairo_t* painter) { DrawSplit(painter, 2); }

void AddDoubleArrow(cairo_t* painter) {
  AddShape(painter,
           {{-6.5, 0}, {-3, -3}, {-3, -0.5}, {3, -0.5}, {3, -3}, {6.5, 0}, {3, 3}, {3, 0.5}, {-3, 0.5}, {-3, 3}});
}
// The number is a template argument because the table in GetCursor takes functions with the
// painter alone.
template <int eighths>
void DrawDoubleArrow(cairo_t* painter) {
  TurnAround(painter, 7, eighths);
  AddDoubleArrow(painter);
  PaintShape(painter);
}
void DrawAllDirections(cairo_t* painter) {
  TurnAround(painter, 7, 0);
  AddDoubleArrow(painter);
  // Turns only what is added from here on; the first arrow stays where it was laid. Painting both
  // together then leaves no rim across the middle where they cross.
  cairo_rotate(painter, std::numbers::pi / 2);
  AddDoubleArrow(painter);
  PaintShape(painter);
}

void DrawMagnifySmaller(cairo_t* painter) {
  AddLine(painter, {{9.5, 9.5}, {13.5, 13.5}});
  PaintLines(painter, 2.4);
  // Comes after the handle, so that the lens covers the handle's end.
  AddCircle(painter, 5.5, 5.5, 4.5);
  PaintStroke(painter, kLight, 3.2);
  PaintStroke(painter, kDark, 1.4);
  theme::SetColor(painter, kLight);
  cairo_fill(painter);
  AddLine(painter, {{4, 5.5}, {7, 5.5}});
  PaintStroke(painter, kDark, 1);
}
void DrawMagnifyLarger(cairo_t* painter) {
  DrawMagnifySmaller(painter);
  // The minus is still the current path. It is painted already, and the upright line added here
  // makes it a plus.
  cairo_new_path(painter);
  AddLine(painter, {{5.5, 4}, {5.5, 7}});
  PaintStroke(painter, kDark, 1);
}

// ---- Resources ----

constexpr int kSide = 16;
using Pixels = std::array<std::optional<uint32_t>, kSide * kSide>;  // row by row, 0x00RRGGBB; nothing: transparent

MouseCursor NewCursor(const Pixels& pixels, const char* hotSpot) {
  // A hot spot outside the picture moves to its nearest edge: -3 becomes 0 and 40 becomes 15.
  auto place = [](const char* from) { return std::clamp<int>(LoadBig<int16_t>(from), 0, kSide - 1); };
  // Takes a copy of the pixels, since the drawing may be called long after this function has
  // returned.
  auto draw = [pixels](cairo_t* painter) {
    // Smoothing would leave faint seams between neighbouring squares when the painter is scaled by
    // a fraction.
    cairo_set_antialias(painter, CAIRO_ANTIALIAS_NONE);
    for (int i = 0; i < kSide * kSide; ++i) {
      if (!pixels[i]) continue;
      theme::SetColor(painter, *pixels[i]);
      cairo_rectangle(painter, i % kSide, i / kSide, 1, 1);
      cairo_fill(painter);
    }
  };
  // The resource has the place down before the one across, so the two are swapped here.
  return std::make_shared<PointerLook>(PointerLook{nullptr, place(hotSpot + 2), place(hotSpot), draw});
}

// The highest bit of a byte is leftmost: place 10 is in byte 1, shifted right by 5.
bool BitAt(const char* rows, int place) { return rows[place / 8] >> (7 - place % 8) & 1; }

// Black where the mask leaves out a black pixel, which was meant to invert what lies behind.
Pixels ReadBits(const char* image, const char* mask) {
  Pixels pixels;
  for (int i = 0; i < kSide * kSide; ++i)
    if (BitAt(image, i) || BitAt(mask, i)) pixels[i] = BitAt(image, i) ? 0 : kLight;
  return pixels;
}
}  // namespace

MouseCursor GetCursor(SystemCursor which) {
  // The place in this table is the number of the SystemCursor, so both must be kept in the same
  // order. A null name means that there is only the drawing.
  static const PointerLook* const looks = new PointerLook[]{{"left_ptr", 1, 1, DrawArrow},
                                                            {"copy", 1, 1, DrawCopy},
                                                            {"alias", 1, 1, DrawAlias},
                                                            {"xterm", 8, 10, DrawIBeam},
                                                            {"watch", 11, 11, DrawWatch},
                                                            {"grabbing", 11, 11, DrawClosedHand},
                                                            {"grab", 11, 11, DrawOpenHand},
                                                            {"hand2", 7, 1, DrawPointingHand},
                                                            {"sb_h_double_arrow", 11, 11, DrawSplitLeftRight},
                                                            {"sb_v_double_arrow", 11, 11, DrawSplitUpDown},
                                                            {"not-allowed", 10, 10, DrawNotAllowed},
                                                            {nullptr, 7, 7, DrawDoubleArrow<0>},
                                                            {nullptr, 7, 7, DrawDoubleArrow<2>},
                                                            {nullptr, 7, 7, DrawDoubleArrow<-1>},
                                                            {nullptr, 7, 7, DrawDoubleArrow<1>},
                                                            {nullptr, 7, 7, DrawAllDirections},
                                                            {nullptr, 5, 5, DrawMagnifyLarger},
                                                            {nullptr, 5, 5, DrawMagnifySmaller},
                                                            {nullptr, 0, 0, nullptr}};
  // Shares ownership with an empty pointer: the result isn't null, yet it counts nothing and
  // deletes nothing.
  return {std::shared_ptr<void>(), &looks[static_cast<size_t>(which)]};  // they live for ever
}

//   0  image: 16 rows of 2 bytes    32  mask, likewise    64  hot spot: down, across; 2 bytes each
MouseCursor ReadCursor(std::string_view resource) {
  // Two bitmaps of 32 bytes and 4 for the hot spot. Anything shorter gives null, which
  // EstablishCursor ignores.
  if (resource.size() < 68) return nullptr;
  return NewCursor(ReadBits(resource.data(), resource.data() + 32), resource.data() + 64);
}

//   0  kind    2  where the description of the pixels is    6  where they are    20  a 'CURS' for old screens
//
// The description; what isn't named here plays no part:
//
//   4  bytes in a row, below the two highest bits    6  bounds: top, left, bottom, right    32  bits of a pixel
//   42  where the table of their colours is
MouseCursor ReadColorCursor(std::string_view resource) {
  constexpr size_t kOldCursor = 20, kDescription = 50;
  // substr throws for a start beyond the end. Cut to the size, a wrong offset gives an empty view,
  // which the length checks then catch.
  auto from = [&](size_t place) { return resource.substr(std::min(place, resource.size())); };
  auto placeAt = [](std::string_view bytes, size_t at) { return size_t{LoadBig<uint32_t>(bytes.data() + at)}; };
  // Serves as the answer whenever the colours can't be used. It also proves that the resource has
  // at least 88 bytes, so the offsets at 2 and 6 may be read after it.
  const MouseCursor plain = ReadCursor(from(kOldCursor));
  if (!plain) return nullptr;

  const std::string_view description = from(placeAt(resource, 2));
  if (description.size() < kDescription) return plain;
  auto number = [&](size_t at) { return LoadBig<uint16_t>(description.data() + at); };
  const size_t rowBytes = number(4) & 0x3FFF, depth = number(32);
  const bool hasSize = number(10) - number(6) == kSide && number(12) - number(8) == kSide;
  const std::string_view rows = from(placeAt(resource, 6));
  // A row of 16 pixels needs 2 bytes for each bit of depth, so 8 at depth 4. Together with the
  // total size this keeps every index in the loop below within rows.
  if (!hasSize || !(depth == 1 || depth == 2 || depth == 4 || depth == 8) || rowBytes < kSide * depth / 8 ||
      rows.size() < rowBytes * kSide)
    return plain;

  // Numbers that the table doesn't name stay 0, which is black.
  std::array<uint32_t, 256> colors{};
  for (const ColorSpec& each : ReadColorTable(from(placeAt(description, 42))))
    if (each.value < colors.size()) colors[each.value] = ToColor(each.rgb);
  Pixels pixels;
  for (size_t i = 0; i < pixels.size(); ++i) {
    // Opacity comes from the old cursor's mask, 32 bytes after its image; the colours have no say
    // in it.
    if (!BitAt(resource.data() + kOldCursor + 32, static_cast<int>(i))) continue;
    const size_t bit = i % kSide * depth;
    const auto byte = static_cast<uint8_t>(rows[i / kSide * rowBytes + bit / 8]);
    // At depth 4, pixel 19 is column 3 of row 1: bit 12, so byte 1 of that row, shifted by 8 - 4 -
    // 4 = 0 and masked with 15.
    pixels[i] = colors[byte >> (8 - depth - bit % 8) & ((1u << depth) - 1)];
  }
  return NewCursor(pixels, resource.data() + kOldCursor + 64);
}

// ---- On the screen ----

namespace {
MouseCursor& Established() {
  // Made at the first use and never destroyed, so it can be used at any time while the program
  // starts or ends.
  static auto& cursor = *new MouseCursor(GetCursor(SystemCursor::kArrow));
  return cursor;
}
// How many calls of HideCursor still wait for their ShowCursor.
int hidden;
bool isBusy;
std::optional<std::pair<int, int>> obscuredAt;

// As it was last told: asking the X server with each key would take longer than drawing the letter.
std::pair<int, int> KnownMouse(Display& display) {
  // Naming the class calls its own Mouse() even if the display overrides it.
  const Display::Pointer mouse = display.Display::Mouse();
  return {static_cast<int>(mouse.x), static_cast<int>(mouse.y)};
}

void ShowOnDisplay() {
  Display* display = OpenedDisplay();
  // The state has been changed by then, so the next call with a display open takes it into
  // account.
  if (!display) return;
  // Obscuring ends when this runs with the mouse in another place. Only whole pixels are compared.
  if (obscuredAt && *obscuredAt != KnownMouse(*display)) obscuredAt.reset();
  // Hiding beats everything. The watch shows even while the pointer is obscured, and the
  // established pointer only when nothing else applies.
  display->SetPointer(isBusy && !hidden      ? GetCursor(SystemCursor::kWatch)
                      : hidden || obscuredAt ? GetCursor(SystemCursor::kInvisible)
                                             : Established());
}
}  // namespace

void EstablishCursor(const MouseCursor& cursor) {
  if (!cursor) return;
  Established() = cursor;
  ShowOnDisplay();
}
void HideCursor() {
  ++hidden;
  ShowOnDisplay();
}
void ShowCursor() {
  // Stops at 0, so that a call too many doesn't swallow the next HideCursor.
  hidden = std::max(hidden - 1, 0);
  // Ends the obscuring even if the mouse hasn't moved and other hidings still count.
  obscuredAt.reset();
  ShowOnDisplay();
}
void ShowBusyCursor(bool shows) {
  // Setting the same state again leaves the display alone. It isn't counted: one false ends any
  // number of trues.
  if (std::exchange(isBusy, shows) != shows) ShowOnDisplay();
}
void ObscureCursor() {
  if (Display* display = OpenedDisplay()) obscuredAt = KnownMouse(*display);
  ShowOnDisplay();
}
}  // namespace qz
