#include "graphics/ShapePlotter.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "graphics/Drawable.h"
#include "graphics/PixMapRotate.h"
#include "graphics/RuntimeGraphics.h"
#include "graphics/runPicture.h"
#include "qzruntime/graphics/RuntimeGraphics.h"
#include "qzruntime/runtime/numbers.h"

namespace qz {
namespace {
constexpr int32_t kDeepest = 128;         // levels of groups
constexpr int32_t kUsualTextSize = 13;    // where a shape has none
constexpr double kUprightWithin = 0.001;  // radians

int32_t Whole(double value) { return RuntimeCvtReal64ToSInt32(value); }
// Cut off, but not by what only got lost on the way through sines and cosines.
int32_t Cut(double value) {
  const double nearest = std::nearbyint(value);
  return Whole(std::abs(value - nearest) < 1e-6 ? nearest : value);
}

bool IsFinite(PointXY point) { return std::isfinite(point.x) && std::isfinite(point.y); }

// ---- The two edges of a wide border ----

struct Segment {
  PointXY from, to;
};

Segment Shifted(const Segment& segment, double distance) {
  const double right = segment.to.y - segment.from.y, up = segment.from.x - segment.to.x;
  const double part = distance / std::hypot(right, up);
  const PointXY by{right * part, up * part};
  return {{segment.from.x + by.x, segment.from.y + by.y}, {segment.to.x + by.x, segment.to.y + by.y}};
}

PointXY Joint(const Segment& a, const Segment& b) {
  const double ax = a.to.x - a.from.x, ay = a.to.y - a.from.y, bx = b.to.x - b.from.x, by = b.to.y - b.from.y;
  const double across = by * ax - bx * ay;
  if (std::abs(across) < 1e-10) return b.from;
  const double along = (bx * (a.from.y - b.from.y) - by * (a.from.x - b.from.x)) / across;
  return {a.from.x + along * ax, a.from.y + along * ay};
}

enum class Ends {
  kNone,  // the outline is closed
  kSquare,
  kRadii  // on the lines from the centre to the first and the last point
};

// The outline moved sideways: one point for each of its own.
Outline Offset(const Outline& points, double distance, Ends ends, PointXY centre) {
  auto segment = [&](size_t from, size_t to) { return Shifted({points[from], points[to]}, distance); };
  const size_t last = points.size() - 1;
  Segment before = ends == Ends::kRadii ? Segment{centre, points[0]} : segment(last, 0);
  Outline moved;
  moved.reserve(points.size());
  for (size_t i = 0; i <= last; ++i) {
    const bool isStart = i == 0 && ends == Ends::kSquare, isEnd = i == last && ends != Ends::kNone;
    const Segment next = !isEnd ? segment(i, i == last ? 0 : i + 1) : Segment{points[i], centre};
    moved.push_back(isStart ? next.from : isEnd && ends == Ends::kSquare ? before.to : Joint(before, next));
    before = next;
  }
  return moved;
}

// ---- Turned images, for the old renderer ----

// What is turned lies in the middle of a square. An even side, so that quarter turns are exact. Null: it would be too
// large, or there is no memory.
DrawableRef NewSquare(int64_t side) {
  side += side % 2;
  return side <= INT16_MAX ? NewDrawablePane(static_cast<int32_t>(side), static_cast<int32_t>(side), 32)
                           : DrawableRef();
}

void Fill(const DrawableRef& square, const Rect& rect, uint32_t color) {
  const std::unique_ptr<Graphics> graphics = square->getGraphics();
  graphics->RGBForeColor(ToRGBColor(color));
  graphics->FillRect(rect);
}

// The pixels around the box repeat its edges, with which the turned ones blend.
void CopyWithEdges(Drawable& image, const Rect& part, const DrawableRef& square, const Rect& box) {
  auto copy = [&](const Rect& from, const Rect& to) { CopyBits(image.World(), square->World(), from, to, kSrcCopy); };
  auto edge = [](int at) { return static_cast<int16_t>(at); };
  copy(part, box);
  copy({part.top, part.left, edge(part.top + 1), part.right}, {edge(box.top - 1), box.left, box.top, box.right});
  copy({edge(part.bottom - 1), part.left, part.bottom, part.right},
       {box.bottom, box.left, edge(box.bottom + 1), box.right});
  copy({part.top, part.left, part.bottom, edge(part.left + 1)}, {box.top, edge(box.left - 1), box.bottom, box.left});
  copy({part.top, edge(part.right - 1), part.bottom, part.right},
       {box.top, box.right, box.bottom, edge(box.right + 1)});
}

void HideWhite(const DrawableRef& colors, const DrawableRef& mask, const Rect& box) {
  constexpr uint32_t kWhite = 0xFFFFFF;
  const PixMap from = GetGWorldPixMap(colors->World()), to = GetGWorldPixMap(mask->World());
  for (int32_t y = box.top; y < box.bottom; ++y)
    for (int32_t x = box.left; x < box.right; ++x)
      to.baseAddr[y * ptrdiff_t{to.rowBytes / 4} + x] =
          (from.baseAddr[y * ptrdiff_t{from.rowBytes / 4} + x] & kWhite) == kWhite ? kWhite : 0;
}
}  // namespace

// ---- Any shape ----

void ShapePlotter::Plot(Object2D* top) {
  for (ShapeWalk walk(top, kDeepest); Object2D* shape = walk.Next();) {
    switch (shape->kind) {
      case ShapeKind::kObject2D:
      case ShapeKind::kGroup:
        break;
      case ShapeKind::kString:
        PlotString(reinterpret_cast<StringShape&>(*shape));
        break;
      case ShapeKind::kPixmap:
        PlotPixmap(reinterpret_cast<PixmapShape&>(*shape));
        break;
      case ShapeKind::kOval:
        PlotOval(reinterpret_cast<RectShape&>(*shape));
        break;
      case ShapeKind::kArc:
        if (reinterpret_cast<ArcShape&>(*shape).IsWhole()) {
          PlotOval(reinterpret_cast<RectShape&>(*shape));
          break;
        }
        [[fallthrough]];
      default:
        PlotOutline(*shape);
    }
  }
}

bool ShapePlotter::Begin(double opacity, int32_t color) {
  if (graphics_.State().usesOldRenderer ? !(opacity >= 0.5) : !(opacity > 0)) return false;
  graphics_.SetAlpha(static_cast<float>(std::min(opacity, 1.0)));
  graphics_.RGBForeColor(ToRGBColor(static_cast<uint32_t>(color)));
  return true;
}
bool ShapePlotter::BeginFill(const Object2D& shape) { return Begin(shape.fill, shape.fillColor); }
bool ShapePlotter::BeginBorder(const Object2D& shape) {
  return shape.borderWidth > 0 && Begin(shape.border, shape.borderColor);
}

std::vector<Place> ShapePlotter::ToPlaces(const Outline& outline) const {
  std::vector<Place> places;
  places.reserve(outline.size() + 1);
  for (const PointXY& point : outline)
    places.push_back(ToPlace(int64_t{Whole(point.x + 0.5)} + origin_.h, int64_t{Whole(point.y + 0.5)} + origin_.v));
  return places;
}

void ShapePlotter::PlotOutline(const Object2D& shape) {
  const Outline outline = OutlineOf(shape);
  if (outline.empty() || !std::all_of(outline.begin(), outline.end(), IsFinite)) return;
  if (BeginFill(shape)) graphics_.DrawPolygon(ToPlaces(outline), true);
  if (BeginBorder(shape)) PlotBorder(shape, outline);
}

void ShapePlotter::PlotBorder(const Object2D& shape, const Outline& outline) {
  const bool isClosed = shape.kind != ShapeKind::kArc && shape.kind != ShapeKind::kCurve;
  Outline line = outline;
  if (!isClosed) line.pop_back();
  const double width = shape.borderWidth * shape.scale;
  if (width < 1.5) {
    graphics_.PenSize(1, 1);
    return isClosed ? graphics_.DrawPolygon(ToPlaces(line), false) : graphics_.DrawLines(ToPlaces(line));
  }

  // What has no length has no direction.
  auto areSame = [](PointXY a, PointXY b) { return std::hypot(a.x - b.x, a.y - b.y) < 1e-9; };
  line.erase(std::unique(line.begin(), line.end(), areSame), line.end());
  if (isClosed && line.size() > 1 && areSame(line.front(), line.back())) line.pop_back();
  if (line.size() < 2) return;

  const Ends ends = shape.kind == ShapeKind::kArc ? Ends::kRadii
                    : isClosed && line.size() > 2 ? Ends::kNone
                                                  : Ends::kSquare;
  std::vector<Place> band;
  band.reserve(2 * line.size() + 2);
  auto append = [&](PointXY point) {
    band.push_back(ToPlace(int64_t{Cut(point.x)} + origin_.h, int64_t{Cut(point.y)} + origin_.v));
  };
  const Outline inner = Offset(line, -width / 2, ends, outline.back()),
                outer = Offset(line, width / 2, ends, outline.back());
  if (!std::all_of(inner.begin(), inner.end(), IsFinite) || !std::all_of(outer.begin(), outer.end(), IsFinite)) return;
  std::for_each(inner.begin(), inner.end(), append);
  if (ends == Ends::kNone) {
    append(inner.front());
    append(outer.front());
  }
  std::for_each(outer.rbegin(), outer.rend(), append);
  graphics_.DrawPolygon(band, true);
}

void ShapePlotter::PlotOval(const RectShape& shape) {
  const Outline corners = RectOutline(shape);
  const double tolerance = (shape.width + shape.height) * shape.shape.scale * 0.01;
  auto isSlanted = [&](PointXY a, PointXY b) {
    return std::abs(a.x - b.x) > tolerance && std::abs(a.y - b.y) > tolerance;
  };
  const auto [left, right] = std::minmax({Cut(corners[0].x), Cut(corners[2].x)});
  const auto [top, bottom] = std::minmax({Cut(corners[0].y), Cut(corners[2].y)});
  const double pen = shape.shape.borderWidth * shape.shape.scale;
  constexpr int32_t kFar = INT16_MAX / 2;  // a Rect ends not much further
  const bool isNear = std::min(left, top) > -kFar && std::max(right, bottom) < kFar && pen < kFar;
  if (isSlanted(corners[0], corners[1]) || isSlanted(corners[1], corners[2]) || !isNear)
    return PlotOutline(shape.shape);
  const int64_t h = int64_t{left} + origin_.h, v = int64_t{top} + origin_.v;
  if (BeginFill(shape.shape)) graphics_.FillOval(ToRect(h, v, right - left, bottom - top));
  if (!BeginBorder(shape.shape)) return;
  const int32_t width = std::max(Whole(pen), 1), out = width / 2;
  graphics_.PenSize(width, width);
  graphics_.FrameOval(ToRect(h - out, v - out, right - left + 2 * out, bottom - top + 2 * out));
}

// ---- Texts ----

void ShapePlotter::PlotString(const StringShape& shape) {
  const auto& [x, y, rotation, scale] = std::tie(shape.shape.x, shape.shape.y, shape.shape.rotation, shape.shape.scale);
  const double size = (shape.textSize > 0 ? shape.textSize : kUsualTextSize) * scale;
  if (!IsFinite({x, y}) || !IsFinite({rotation, size}) || size < 1 || !BeginFill(shape.shape)) return;
  graphics_.TextFont(string(shape.textFont));
  graphics_.TextSize(Whole(size));
  graphics_.TextFace(static_cast<uint8_t>((shape.isBold ? kBold : 0) | (shape.isItalic ? kItalic : 0) |
                                          (shape.isUnderlined ? kUnderline : 0)));
  const string text(shape.text);
  const int32_t width = graphics_.StringWidth(text);
  const Place start = ToPlace(int64_t{Cut(x - width / 2)} + origin_.h, int64_t{Cut(y)} + origin_.v);
  const double turn = std::remainder(rotation, 2 * M_PI);
  if (std::abs(turn) < kUprightWithin) return graphics_.DrawString(text, start.h, start.v);
  if (!graphics_.State().usesOldRenderer) {
    graphics_.SetTurn({{turn, start.h + width / 2.0, double(start.v)}});
    graphics_.DrawString(text, start.h, start.v);
    return graphics_.SetTurn({});
  }

  // As a mask through which its colour is seen. The middle of its baseline is that of the square.
  const DrawableRef letters = NewSquare(int64_t{width} + 2 * graphics_.FontAscent() + 4);
  const DrawableRef colors = letters ? NewSquare(letters->Width()) : letters;
  if (!colors) return;
  const int32_t side = letters->Width();
  Fill(colors, ToRect(0, 0, side, side), static_cast<uint32_t>(shape.shape.fillColor));
  const std::unique_ptr<Graphics> graphics = letters->getGraphics();
  DrawingState black = graphics_.State();
  black.foreColor = {};
  black.origin = {};
  graphics->SetState(black);
  graphics->DrawString(text, (side - width) / 2, side / 2);
  DrawTurned(colors, letters, turn, ToPlace(int64_t{start.h} + width / 2, start.v));
}

// ---- Pictures ----

void ShapePlotter::PlotPixmap(const PixmapShape& shape) {
  const Object2D& object = shape.rect.shape;
  DrawPixels(shape);
  // Without its inside, and only from one half on, whatever the renderer.
  const Outline corners = RectOutline(shape.rect);
  if (object.border >= 0.5 && std::all_of(corners.begin(), corners.end(), IsFinite) && BeginBorder(object))
    PlotBorder(object, corners);
}

void ShapePlotter::DrawPixels(const PixmapShape& shape) {
  const auto& [object, shapeWidth, shapeHeight] = shape.rect;
  const double turn = object.rotation, width = shapeWidth * object.scale, height = shapeHeight * object.scale;
  Drawable* image = ImageOf(shape.image);
  if (!image || !IsFinite({object.x, object.y}) || !IsFinite({width, height}) || !std::isfinite(turn)) return;
  PictureSpan across{0, Whole(width), shape.sourceLeft, shape.sourceWidth};
  PictureSpan down{0, Whole(height), shape.sourceTop, shape.sourceHeight};
  across.place = int64_t{Cut(object.x - across.length / 2)} + origin_.h;
  down.place = int64_t{Cut(object.y - down.length / 2)} + origin_.v;
  const PointXY middle{across.place + across.length / 2.0, down.place + down.length / 2.0};
  const int64_t side = across.length + down.length;
  if (!across.CutTo(image->Width()) || !down.CutTo(image->Height()) || !BeginFill(object)) return;

  const bool hidesWhite = ContentsOf(shape.image).whiteIsTransparent;
  auto target = [&] { return ToRect(across.place, down.place, across.length, down.length); };
  auto part = [&] { return ToRect(across.part, down.part, across.partLength, down.partLength); };
  if (std::abs(turn) <= kUprightWithin) {
    across.CutToPort(0);
    down.CutToPort(0);
    return graphics_.StretchFromOffscreen(target(), *image, part(), hidesWhite);
  }
  constexpr int32_t kLargestSquare = 2000;  // of larger ones too little is seen
  if (!graphics_.State().usesOldRenderer || side > kLargestSquare) {
    graphics_.SetTurn({{turn, middle.x, middle.y}});
    graphics_.StretchFromOffscreen(target(), *image, part(), hidesWhite);
    return graphics_.SetTurn({});
  }

  const Place centre = ToPlace(std::llround(middle.x), std::llround(middle.y));
  const DrawableRef colors = NewSquare(side + 4), mask = colors ? NewSquare(colors->Width()) : colors;
  if (!mask) return;
  const int32_t half = colors->Width() / 2;
  const Rect box = ToRect(across.place - centre.h + half, down.place - centre.v + half, across.length, down.length);
  CopyWithEdges(*image, part(), colors, box);
  if (Drawable* itsMask = image->Mask())
    CopyBits(itsMask->World(), mask->World(), part(), box, kSrcCopy);
  else if (hidesWhite)
    HideWhite(colors, mask, box);
  else
    Fill(mask, box, 0);
  DrawTurned(colors, mask, turn, centre);
}

void ShapePlotter::DrawTurned(const DrawableRef& colors, const DrawableRef& mask, double angle, const Place& centre) {
  const int32_t side = colors->Width();
  const DrawableRef turned = NewDrawablePane(side, side, 32);
  Drawable* turnedMask = turned ? turned->CreateMask() : nullptr;
  if (!turnedMask) return;
  RotatePixMaps(GetGWorldPixMap(colors->World()), GetGWorldPixMap(turned->World()), -angle, OutsidePixels::kOwn);
  RotatePixMaps(GetGWorldPixMap(mask->World()), GetGWorldPixMap(turnedMask->World()), -angle, OutsidePixels::kWhite);
  // They turn around the middle of a pixel, half of one away from the square's.
  const double cos = std::cos(angle), sin = std::sin(angle);
  const int64_t left = centre.h - side / 2 - std::lround((1 - cos + sin) / 2),
                top = centre.v - side / 2 - std::lround((1 - sin - cos) / 2);
  graphics_.StretchFromOffscreen(ToRect(left, top, side, side), *turned.get(), ToRect(0, 0, side, side), false);
}

// ---- For the Graphics class ----

QZ_EXPORT void RuntimeGraphicsDrawObject(RuntimeObject* graphics, RuntimeObject* shape) {
  RuntimeGraphicsDrawObjectXY(graphics, shape, 0, 0);
}
QZ_EXPORT void RuntimeGraphicsDrawObjectXY(RuntimeObject* graphics, RuntimeObject* shape, int32_t deltaX,
                                           int32_t deltaY) {
  Graphics* context = ContextOf(graphics);
  if (!context || !shape) return;
  const Place corner = OffsetOf(graphics);
  ShapePlotter(*context, ToPlace(int64_t{corner.h} + deltaX, int64_t{corner.v} + deltaY))
      .Plot(Instance<Object2D>(shape));
}
}  // namespace qz
