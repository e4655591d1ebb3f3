/*
 * Keeps track of the current port and, for each port, of where its points lie on a cairo surface
 * and which of them may be drawn on. Open() combines bounds, clip and visible region when first
 * asked, and Painter() takes its transform and clip from there; changes to these go through
 * Replaced(), after which both are worked out again. Touch() collects what was drawn until Show()
 * passes it on. Offscreen worlds are ports on image surfaces with pixels allocated here.
 */
#include "platform/drawing/Port.h"

#include <cstring>
#include <utility>

#include "platform/blocks.h"

namespace qz {
namespace {
// Left allocated for good, so it can still be current while other statics are destroyed at exit.
GrafPtr PortOfNoSize() {
  static auto& port = *new GrafPort;
  return &port;
}
GrafPtr current;
// Holds one function for one call: setting another replaces it, and SetPort() empties the slot.
void (*beforeSetPort)() = nullptr;
}  // namespace

GrafPort::GrafPort(cairo_surface_t* surface, const Rect& bounds, int depth) : depth(depth), bounds_(bounds) {
  SetSurface(surface, 0, 0, bounds.right - bounds.left, bounds.bottom - bounds.top);
}

// Without this, current would point to a destroyed port. A waiting take-back function runs here
// too, while this port is still whole.
GrafPort::~GrafPort() {
  if (current == this) SetPort(nullptr);
}

void GrafPort::SetSurface(cairo_surface_t* surface, int x, int y, int width, int height) {
  // A painter stays bound to the surface it was created for, so it has to be made anew; kept, it
  // would go on drawing on the old one.
  painter_.reset();
  surface_.reset(cairo_surface_reference(surface));
  x_ = x;
  y_ = y;
  bounds_.right = static_cast<int16_t>(bounds_.left + width);
  bounds_.bottom = static_cast<int16_t>(bounds_.top + height);
  touched_ = {};
  Replaced();
}

// Moves no pixels, just renames them: bounds of {10, 20, 60, 120} become {0, 0, 50, 100}. The clip
// keeps its numbers and so covers other pixels, while the visible region stays where it was.
void GrafPort::SetOrigin(int16_t h, int16_t v) {
  if (h == bounds_.left && v == bounds_.top) return;
  bounds_ = OffsetRect(bounds_, h - bounds_.left, v - bounds_.top);
  Replaced();
}

void GrafPort::SetClip(const Region& region) {
  clip_ = region;
  Replaced();
}

void GrafPort::SetVisible(const Region& region) {
  visible_ = region;
  Replaced();
}

void GrafPort::Replaced() {
  open_.reset();
  isPainterReady_ = false;
}

Region GrafPort::Visible() const { return SectRgn(Region(bounds_), OffsetRgn(visible_, bounds_.left, bounds_.top)); }

const Region& GrafPort::Open() {
  static const auto& nothing = *new Region;
  // Tested before the cached region, so changing hidden needs no call of Replaced().
  if (hidden > 0) return nothing;
  if (!open_) open_ = SectRgn(Visible(), clip_);
  return *open_;
}

cairo_t* GrafPort::Painter() {
  const Region& open = Open();
  if (!surface_ || EmptyRgn(open)) return nullptr;
  if (!painter_) painter_.reset(cairo_create(surface_.get()));
  cairo_t* painter = painter_.get();
  if (isPainterReady_) return painter;
  // The painter is reused, and both cairo_translate and cairo_clip add to what is there. Without
  // the two resets, offsets would pile up and the clip could shrink but not grow.
  cairo_reset_clip(painter);
  cairo_identity_matrix(painter);
  cairo_translate(painter, x_ - bounds_.left, y_ - bounds_.top);
  cairo_new_path(painter);
  ForEachPart(open, bounds_, [&](const Rect& part) { AddRect(painter, part); });
  cairo_clip(painter);
  isPainterReady_ = true;
  return painter;
}

GrafPort::Pixels GrafPort::Direct() {
  if (!surface_ || cairo_surface_get_type(surface_.get()) != CAIRO_SURFACE_TYPE_IMAGE) return {};
  // Finishes pending cairo drawing, so that the memory is up to date before it is accessed
  // directly.
  cairo_surface_flush(surface_.get());
  double scale, sameScale;
  cairo_surface_get_device_scale(surface_.get(), &scale, &sameScale);
  Pixels pixels{nullptr, cairo_image_surface_get_stride(surface_.get()) / 4, static_cast<int>(scale), bounds_.left,
                bounds_.top};
  // x_ and y_ are in points: with y_ 5, scale 2 and a stride of 40, the port starts 5 * 2 * 40 =
  // 400 pixels in.
  pixels.topLeft = reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(surface_.get())) +
                   y_ * pixels.scale * pixels.stride + x_ * pixels.scale;
  return pixels;
}

void GrafPort::Touch(const Rect& drawn) {
  if (!show) return;
  const Region& open = Open();
  const int dh = -bounds_.left, dv = -bounds_.top;
  // From here on relative to the top left corner, as touched_ is, so a later SetOrigin() doesn't
  // disturb what is waiting to be shown.
  const Rect seen = OffsetRect(SectRect(drawn, GetRegionBounds(open)), dh, dv);
  if (EmptyRect(seen)) return;
  // Small drawings come by the thousand, mostly where something has been drawn already.
  const cairo_rectangle_int_t box{seen.left, seen.top, seen.right - seen.left, seen.bottom - seen.top};
  if (!EmptyRgn(touched_) && cairo_region_contains_rectangle(ToCairo(touched_), &box) == CAIRO_REGION_OVERLAP_IN)
    return;
  touched_ = UnionRgn(touched_, OffsetRgn(SectRgn(open, Region(drawn)), dh, dv));
  constexpr int kMostParts = 32;  // with more, showing what lies between them costs less than keeping them apart
  if (!EmptyRgn(touched_) && cairo_region_num_rectangles(ToCairo(touched_)) > kMostParts)
    touched_ = Region(GetRegionBounds(touched_));
}

void GrafPort::Show() {
  // Emptied before the call, so whatever show itself touches is kept for the next time.
  if (show && !EmptyRgn(touched_)) show(std::exchange(touched_, {}));
}

GrafPtr PortInUse() { return current; }
GrafPtr GetPort() {
  if (!current) SetPort(nullptr);
  return current;
}
void SetPort(GrafPtr port) {
  // Runs while the old port is still current. The slot is cleared first, so a function that calls
  // SetPort() itself isn't called again.
  if (auto takeBack = std::exchange(beforeSetPort, nullptr)) takeBack();
  current = port ? port : PortOfNoSize();
}
void CallBeforeSetPort(void (*takeBack)()) { beforeSetPort = takeBack; }

void SetOrigin(int16_t h, int16_t v) { GetPort()->SetOrigin(h, v); }
Rect GetPortBounds(GrafPtr port) { return port->Bounds(); }
const Region& GetClip() { return GetPort()->Clip(); }
void SetClip(const Region& region) { GetPort()->SetClip(region); }
Region GetPortVisibleRegion(GrafPtr port) { return port->Visible(); }
void QDFlushPortBuffer(GrafPtr port) { port->Show(); }

namespace {
Point Moved(Point point, int dh, int dv) {
  return {static_cast<int16_t>(point.v + dv), static_cast<int16_t>(point.h + dh)};
}
}  // namespace

Point LocalToGlobal(Point point) {
  const GrafPort& port = *GetPort();
  return Moved(point, port.onScreen.h - port.Bounds().left, port.onScreen.v - port.Bounds().top);
}

Point GlobalToLocal(Point point) {
  const GrafPort& port = *GetPort();
  return Moved(point, port.Bounds().left - port.onScreen.h, port.Bounds().top - port.onScreen.v);
}

void DisposeGWorld::operator()(GrafPtr world) const { delete world; }

namespace {
GWorld MakeWorld(int depth, const Rect& bounds, int scale, bool isErased) {
  if (EmptyRect(bounds)) return nullptr;
  int width = (bounds.right - bounds.left) * scale, height = (bounds.bottom - bounds.top) * scale;
  int stride = cairo_format_stride_for_width(CAIRO_FORMAT_RGB24, width);
  size_t size = static_cast<size_t>(stride) * height;
  auto* pixels = static_cast<unsigned char*>(AllocateBlock(size));
  if (!pixels) return nullptr;
  if (isErased) memset(pixels, 0xFF, size);
  Surface surface(cairo_image_surface_create_for_data(pixels, CAIRO_FORMAT_RGB24, width, height, stride));
  static const cairo_user_data_key_t kPixels = {};
  // From here the pixels belong to the surface and are freed with its last reference; if that
  // can't be arranged, they are freed by hand.
  if (cairo_surface_set_user_data(surface.get(), &kPixels, pixels, FreeBlock) != CAIRO_STATUS_SUCCESS) {
    FreeBlock(pixels);
    return nullptr;
  }
  cairo_surface_set_device_scale(surface.get(), scale, scale);
  return GWorld(new GrafPort(surface.get(), bounds, depth));
}
}  // namespace
GWorld NewGWorld(int depth, const Rect& bounds, bool isErased) { return MakeWorld(depth, bounds, 1, isErased); }
GWorld NewGWorldLike(GrafPtr port, const Rect& bounds) {
  // The scale is 1 when the port's surface isn't an image.
  return MakeWorld(port->depth, bounds, port->Direct().scale, true);
}

PixMap GetGWorldPixMap(GrafPtr world) {
  // The depth is the one asked for, though each pixel takes four bytes whatever it says.
  GrafPort::Pixels pixels = world->Direct();
  return {pixels.topLeft, static_cast<int32_t>(pixels.stride * 4), world->Bounds(), world->depth};
}
}  // namespace qz
