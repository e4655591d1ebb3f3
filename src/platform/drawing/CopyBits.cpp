// Copying pixels between ports and within one. Scaled ones keep hard edges: no colour appears that wasn't there.
#include <cstring>

#include "platform/drawing/PageImages.h"
#include "platform/drawing/PictureWriter.h"
#include "platform/drawing/Port.h"
#include "platform/toolbox/QuickDraw.h"

namespace qz {
namespace {
using Pixels = GrafPort::Pixels;

constexpr uint32_t kWhite = 0xFFFFFF;

// The top byte plays no part, so 0x00FFFFFF and 0xFFFFFFFF are both white.
bool IsWhite(uint32_t pixel) { return (pixel & kWhite) == kWhite; }

// ---- Pixel by pixel, between places of the same scale ----

using CopyRow = void (*)(uint32_t* to, const uint32_t* from, const uint32_t* mask, size_t count);

// A row that is moved sideways within one port overlaps itself, which memmove allows for. Which
// row goes first is up to the caller.
void CopyAll(uint32_t* to, const uint32_t* from, const uint32_t*, size_t count) {
  memmove(to, from, count * sizeof *to);
}

// Goes from left to right with no regard for overlap, as Blend does, so it must not write where it
// has yet to read. The region's To sees to that.
void CopyColored(uint32_t* to, const uint32_t* from, const uint32_t*, size_t count) {
  for (size_t i = 0; i < count; ++i) to[i] = IsWhite(from[i]) ? to[i] : from[i];
}

void Blend(uint32_t* to, const uint32_t* from, const uint32_t* mask, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    uint32_t part = Opacity(mask[i]);
    // 255 becomes 256 and 0 stays 0, so full opacity gives exactly the source and none exactly the
    // target. Without this, white over black would come out as 0xFF * 255 >> 8 = 0xFE.
    part += part >> 7;  // up to 256
    // Red and blue share one multiplication, and the gap between them takes the fraction, which
    // the mask then removes. As the weights add up to 256, the sum is at most 0xFF00FF * 256 =
    // 0xFF00FF00 and fits into 32 bits. The top byte of the result is 0.
    auto blend = [&](uint32_t bits) { return ((from[i] & bits) * part + (to[i] & bits) * (256 - part)) >> 8 & bits; };
    to[i] = blend(0xFF00FF) | blend(0xFF00);
  }
}

struct Copying {
  Pixels source{}, target{}, mask{};  // without a mask, its topLeft is null
  CopyRow copyRow = CopyAll;
  int dh = 0, dv = 0;  // the way that the pixels go

  void To(const Rect& part) const;
  void To(const Region& region) const;
};

// Has the part copied, so that writing to where it was does no harm.
std::unique_ptr<uint32_t[]> Keep(Pixels& pixels, const Rect& part) {
  // In pixels, not in units of the port: 10 units at scale 2 make 20.
  ptrdiff_t width = (part.right - part.left) * pixels.scale;
  auto kept = std::make_unique_for_overwrite<uint32_t[]>(width * (part.bottom - part.top) * pixels.scale);
  Pixels copy{kept.get(), width, pixels.scale, part.left, part.top};
  Copying{.source = pixels, .target = copy}.To(part);
  // From here on `pixels` points into the returned memory, under the same coordinates as before.
  // The caller has to hold the result for as long as it reads from there.
  pixels = copy;
  return kept;
}

void Copying::To(const Rect& part) const {
  // The part is in the target's coordinates, and taking the shift away tells where its pixels come
  // from. Nothing is clipped here, so both places must lie within their pixels.
  const uint32_t* from = source.At(part.left - dh, part.top - dv);
  const uint32_t* through = mask.topLeft ? mask.At(part.left - dh, part.top - dv) : nullptr;
  uint32_t* to = target.At(part.left, part.top);
  size_t width = (part.right - part.left) * target.scale;
  int rows = (part.bottom - part.top) * target.scale;
  // When rows move down by one, the last has to go first. Otherwise row 1 would already hold row 0
  // when it is read for row 2.
  bool isBackwards = to > from && to < from + rows * source.stride;  // both places overlap
  for (int i = 0; i < rows; ++i) {
    int row = isBackwards ? rows - 1 - i : i;
    copyRow(to + row * target.stride, from + row * source.stride, through + row * mask.stride, width);
  }
}

void Copying::To(const Region& region) const {
  if (EmptyRgn(region)) return;
  Copying copying = *this;
  // The order of rows and memmove are enough for one plain rectangle. With several, the first one
  // written may cover what the second has yet to read, and the other row functions can't bear
  // overlap at all.
  bool isSimple = copyRow == CopyAll && cairo_region_num_rectangles(ToCairo(region)) == 1;
  auto keep = [&](Pixels& pixels) {
    bool isOverwritten = pixels.topLeft == target.topLeft && !isSimple;
    return isOverwritten ? Keep(pixels, OffsetRect(GetRegionBounds(region), -dh, -dv)) : nullptr;
  };
  // Both must live until the last part is copied, since `copying` now reads from them. The mask is
  // looked at separately because it may be the target while the source isn't.
  auto keptSource = keep(copying.source), keptMask = keep(copying.mask);
  ForEachPart(region, kEverywhere, [&](const Rect& part) { copying.To(part); });
}

// ---- With cairo: scaled, or onto a surface of another kind ----

using Picture = Surface;  // lies where its pixels do on the port

Picture Placed(cairo_surface_t* taken, const Rect& part, int scale) {
  cairo_surface_set_device_scale(taken, scale, scale);
  // The offset counts in pixels. With a left edge of 10 and scale 2 it is -20, so that the port's
  // 10 falls on pixel 10 * 2 - 20 = 0.
  cairo_surface_set_device_offset(taken, -part.left * scale, -part.top * scale);
  return Picture(taken);
}

// Nothing is copied: the surface reads the port's own pixels, which must stay in place while it is
// used.
Picture ColorsOf(const Pixels& pixels, const Rect& part) {
  return Placed(
      cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.At(part.left, part.top)),
                                          CAIRO_FORMAT_RGB24, (part.right - part.left) * pixels.scale,
                                          (part.bottom - part.top) * pixels.scale, static_cast<int>(pixels.stride * 4)),
      part, pixels.scale);
}

template <class OpacityOf>
Picture OpacitiesOf(const Pixels& pixels, const Rect& part, OpacityOf opacityOf) {
  int width = (part.right - part.left) * pixels.scale, height = (part.bottom - part.top) * pixels.scale;
  cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, width, height);
  unsigned char* row = cairo_image_surface_get_data(surface);
  const uint32_t* from = pixels.At(part.left, part.top);
  // If cairo couldn't make the surface, there is no data and the loop is skipped. PaintScaled then
  // finds the error in its status.
  for (int i = 0; row && i < height; ++i, from += pixels.stride, row += cairo_image_surface_get_stride(surface))
    std::transform(from, from + width, row, [&](uint32_t pixel) { return static_cast<uint8_t>(opacityOf(pixel)); });
  // cairo has to be told about pixels that were written behind its back.
  cairo_surface_mark_dirty(surface);
  return Placed(surface, part, pixels.scale);
}

struct DestroyPattern {
  void operator()(cairo_pattern_t* pattern) const { cairo_pattern_destroy(pattern); }
};

// The rectangle `from` fills `to`; there is nothing outside the part.
void PaintScaled(cairo_t* painter, const Picture& colors, const Picture& opacities, const Rect& from, const Rect& to,
                 const Rect& part) {
  auto isWhole = [](const Picture& picture) { return cairo_surface_status(picture.get()) == CAIRO_STATUS_SUCCESS; };
  if (!isWhole(colors) || (opacities && !isWhole(opacities))) return;  // it would spoil the painter for ever
  // Units of the source for each unit of the target: 3 columns spread over 6 give 0.5. `to` must
  // not be empty, which Copy has made sure of.
  double h = 1.0 * (from.right - from.left) / (to.right - to.left);
  double v = 1.0 * (from.bottom - from.top) / (to.bottom - to.top);
  cairo_matrix_t toSource;
  // Between two pixels cairo would take now one, now the other, depending on the clip.
  constexpr double kAside = 1.0 / 256;
  // A pattern's matrix leads from the target back to the source. At half size, the centre of the
  // first pixel, 0.5, leads to 1.0, just between pixels 0 and 1; the small step aside makes it
  // 0.996 and so pixel 0.
  cairo_matrix_init(&toSource, h, 0, 0, v, from.left - to.left * h - kAside, from.top - to.top * v - kAside);
  const bool isPage = IsPage(painter);
  if (isPage) PrepareForPage(colors.get(), opacities.get(), false);
  auto scaled = [&](const Picture& picture) {
    std::unique_ptr<cairo_pattern_t, DestroyPattern> pattern(cairo_pattern_create_for_surface(picture.get()));
    cairo_pattern_set_matrix(pattern.get(), &toSource);
    cairo_pattern_set_filter(pattern.get(), CAIRO_FILTER_NEAREST);
    if (!isPage) cairo_pattern_set_extend(pattern.get(), CAIRO_EXTEND_PAD);  // rounding may lead over the edge
    return pattern;
  };
  cairo_save(painter);
  cairo_set_antialias(painter, CAIRO_ANTIALIAS_NONE);
  cairo_new_path(painter);
  // Where the part ends up in the target. If columns -3 to 6 go to 1 to 4 and the source begins at
  // 0 and ends at 3, this is 1 + 3 / 3 = 2, one column wide. The clip also stops the padded edge
  // from spreading further.
  cairo_rectangle(painter, to.left + (part.left - from.left) / h, to.top + (part.top - from.top) / v,
                  (part.right - part.left) / h, (part.bottom - part.top) / v);
  cairo_clip(painter);
  cairo_set_source(painter, scaled(colors).get());
  opacities ? cairo_mask(painter, scaled(opacities).get()) : cairo_paint(painter);
  cairo_restore(painter);
}

// Only the part counts, which may be one of very many.
bool IsPhotograph(GrafPtr source, const Rect& part) {
  PixMap pixels = GetGWorldPixMap(source);
  if (!pixels.baseAddr) return false;
  // Steps to the part's first pixel, counting in pixels of four bytes: 2 rows down and 3 to the
  // right, with 128 bytes a row, make 2 * 32 + 3 = 67. The part must lie within the bounds.
  pixels.baseAddr += ptrdiff_t{part.top - pixels.bounds.top} * (pixels.rowBytes / 4) + part.left - pixels.bounds.left;
  pixels.bounds = part;
  return IsPhotograph(pixels);
}

// First cuts `from` to what exists, then takes the cheapest way that will do: row by row if sizes,
// scales and formats agree, otherwise through cairo.
void Copy(GrafPtr source, GrafPtr mask, GrafPtr target, const Rect& from, const Rect& to, CopyRow copyRow) {
  Copying copying{source->Direct(), target->Direct(), mask ? mask->Direct() : Pixels(), copyRow};
  Pixels& pixels = copying.source;
  Rect part = SectRect(from, source->Bounds());
  if (mask) part = SectRect(part, mask->Bounds());
  cairo_t* painter = target->Painter();
  if (!painter || !pixels.topLeft || (mask && !copying.mask.topLeft) || EmptyRect(part) || EmptyRect(to)) return;
  if (IsPage(painter) && IsPhotograph(source, part))
    return PrintPhotograph(*target, source, mask, copyRow == CopyColored, from, to);

  if (to.right - to.left == from.right - from.left && to.bottom - to.top == from.bottom - from.top) {
    copying.dh = to.left - from.left;
    copying.dv = to.top - from.top;
    Region shown = SectRgn(target->Open(), Region(OffsetRect(part, copying.dh, copying.dv)));
    if (EmptyRgn(shown)) return;
    // A surface with opacity can't be written to directly: the top byte of these pixels may be 0,
    // which would make them transparent there.
    bool isSameKind = copying.target.topLeft && copying.target.scale == pixels.scale &&
                      (!mask || copying.mask.scale == pixels.scale) &&
                      cairo_image_surface_get_format(cairo_get_target(painter)) == CAIRO_FORMAT_RGB24;
    if (isSameKind) {
      copying.To(shown);
      return target->Touch(to);
    }
    part = OffsetRect(GetRegionBounds(shown), -copying.dh, -copying.dv);  // the rest need not be looked at
  }

  Picture opacities;
  if (mask) opacities = OpacitiesOf(copying.mask, part, Opacity);
  // Doesn't replace the mask's opacities, because CopyColored comes without a mask.
  if (copyRow == CopyColored) opacities = OpacitiesOf(pixels, part, [](uint32_t p) { return IsWhite(p) ? 0 : 255; });
  // cairo would otherwise read pixels that it has just painted. The opacities are copies already,
  // so this may come after them, but it must come before ColorsOf.
  auto kept = source == target ? Keep(pixels, part) : nullptr;
  PaintScaled(painter, ColorsOf(pixels, part), opacities, from, to, part);
  target->Touch(to);
}
}  // namespace

void CopyBits(GrafPtr source, GrafPtr target, const Rect& from, const Rect& to, int16_t mode) {
  // While the target has a recorder, the copy goes there and no pixel changes.
  if (target->recorder) return target->recorder->Bits(source, from, to, mode);
  Copy(source, nullptr, target, from, to, mode == kTransparent ? CopyColored : CopyAll);
}

void CopyDeepMask(GrafPtr source, GrafPtr mask, GrafPtr target, const Rect& from, const Rect& to) {
  Copy(source, mask, target, from, to, Blend);
}

Region ScrollRect(const Rect& rect, int16_t dh, int16_t dv) {
  GrafPort& port = *GetPort();
  Pixels pixels = port.Direct();
  Region area = SectRgn(port.Open(), Region(rect));
  // What stays is visible now and comes from a place that was visible too. A shift larger than the
  // area leaves nothing, and neither does a port without direct pixels, so that all of it is to be
  // drawn anew.
  Region kept = pixels.topLeft ? SectRgn(area, OffsetRgn(area, dh, dv)) : Region();
  Copying{.source = pixels, .target = pixels, .dh = dh, .dv = dv}.To(kept);
  Region rest = DiffRgn(area, kept);
  // Only after the copying, since the strip that is erased may hold pixels that had to move first.
  EraseRgn(rest);
  port.Touch(rect);
  return rest;
}
}  // namespace qz
