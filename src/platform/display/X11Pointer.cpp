#include <dlfcn.h>

#include "platform/display/X11Display.h"

// After all others.
#include <X11/extensions/Xrender.h>

namespace qz {
Display::Pointer X11Display::Mouse() {
  if (entered_ || pointer_.buttons) return pointer_;
  Window none;
  int x, y, ignored;
  unsigned state = 0;
  if (XQueryPointer(server_, root_, &none, &none, &x, &y, &ignored, &ignored, &state)) {
    CollectEarly();
    if (entered_) return pointer_;  // it has just come into a frame, and is there once the event has told so
    pointer_.x = scale_.ToPoints(x);
    pointer_.y = scale_.ToPoints(y);
  }
  connection_.KeepAwake();
  Pointer seen = pointer_;
  seen.isHeldElsewhere = state & (Button1Mask | Button2Mask | Button3Mask);
  return seen;
}

// The newest popup gets the clicks outside our frames. After the last one, a pressed mouse stays with its frame.
void X11Display::GrabPointer() {
  const Frame* grabber = !popups_.empty() ? popups_.back() : !presses_.empty() ? presses_.back().frame : nullptr;
  hasGrabbed_ = grabber;
  if (!grabber) {
    XUngrabPointer(server_, CurrentTime);
    return connection_.ShowAtOnce();
  }
  XGrabPointer(server_, static_cast<const X11Frame*>(grabber)->window_, True,
               ButtonPressMask | ButtonReleaseMask | PointerMotionMask, GrabModeAsync, GrabModeAsync, None, None,
               CurrentTime);
  connection_.KeepAwake();
}

// A button that is down meanwhile may come up where we don't hear of it.
void X11Display::Pause(bool paused) {
  if (paused && hasGrabbed_) {
    for (auto& [window, frame] : frames_) ReleaseButtons(frame);
    XUngrabPointer(server_, CurrentTime);
  } else if (!paused && !popups_.empty()) {
    GrabPointer();
  }
  XFlush(server_);
}

namespace {
// 0: there is none of that name. Xlib loads this library by itself as well, where it is installed.
Cursor LoadFromTheme(Server* server, const char* name) {
  using Load = Cursor(Server*, const char*);
  static void* const library = dlopen("libXcursor.so.1", RTLD_LAZY);
  static Load* const load = library ? reinterpret_cast<Load*>(dlsym(library, "XcursorLibraryLoadCursor")) : nullptr;
  return load ? load(server, name) : 0;
}
}  // namespace

void X11Display::ShowPointer() {
  const PointerLook* look = GetPointer().get();
  const char* name = look ? look->name : "left_ptr";
  const Cursor before = std::exchange(drawnCursor_, 0);
  auto [kept, isNew] = themeCursors_.try_emplace(name ? name : "");  // an animated one takes 10 ms to load
  if (isNew && name) kept->second = LoadFromTheme(server_, name);
  cursor_ = kept->second;
  if (!cursor_ && look) cursor_ = drawnCursor_ = MakeCursor(*look);
  for (auto& [window, frame] : frames_) XDefineCursor(server_, window, cursor_);
  if (before) XFreeCursor(server_, before);
  connection_.ShowAtOnce();
}

Cursor X11Display::MakeCursor(const PointerLook& look) {
  const Surface image = DrawPointer(look, scale_.factor);
  XImage sent{};
  sent.width = cairo_image_surface_get_width(image.get());
  sent.height = cairo_image_surface_get_height(image.get());
  sent.format = ZPixmap;
  sent.data = reinterpret_cast<char*>(cairo_image_surface_get_data(image.get()));
  sent.byte_order = sent.bitmap_bit_order = kX11ByteOrder;
  sent.bitmap_unit = sent.bitmap_pad = sent.depth = sent.bits_per_pixel = 32;
  sent.bytes_per_line = cairo_image_surface_get_stride(image.get());
  XInitImage(&sent);
  const Pixmap pixmap = XCreatePixmap(server_, root_, sent.width, sent.height, 32);
  GC context = XCreateGC(server_, pixmap, 0, nullptr);
  XPutImage(server_, pixmap, context, &sent, 0, 0, 0, 0, sent.width, sent.height);
  XFreeGC(server_, context);
  const Picture picture =
      XRenderCreatePicture(server_, pixmap, XRenderFindStandardFormat(server_, PictStandardARGB32), 0, nullptr);
  const Cursor cursor = XRenderCreateCursor(server_, picture, scale_.ToPixels(look.hotX), scale_.ToPixels(look.hotY));
  XRenderFreePicture(server_, picture);
  XFreePixmap(server_, pixmap);
  return cursor;
}
}  // namespace qz
