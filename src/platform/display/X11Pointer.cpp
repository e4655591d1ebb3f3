#include "platform/display/X11Display.h"

// After all others.
#include <X11/cursorfont.h>
#include <X11/extensions/Xrender.h>

namespace qz {
Display::Pointer X11Display::Mouse() {
  if (entered_ || pointer_.buttons) return pointer_;
  Window none;
  int x, y, ignored;
  unsigned state;
  if (XQueryPointer(server_, root_, &none, &none, &x, &y, &ignored, &ignored, &state)) {
    pointer_.x = scale_.ToPoints(x);
    pointer_.y = scale_.ToPoints(y);
  }
  connection_.KeepAwake();
  return pointer_;
}

// The newest popup gets the clicks outside our frames. After the last one, a pressed mouse stays with its frame.
void X11Display::GrabPointer() {
  const Frame* grabber = !popups_.empty() ? popups_.back() : !presses_.empty() ? presses_.back().frame : nullptr;
  if (!grabber) {
    XUngrabPointer(server_, CurrentTime);
    return;
  }
  XGrabPointer(server_, static_cast<const X11Frame*>(grabber)->window_, True,
               ButtonPressMask | ButtonReleaseMask | PointerMotionMask, GrabModeAsync, GrabModeAsync, None, None,
               CurrentTime);
  connection_.KeepAwake();
}

void X11Display::ShowPointer() {
  static constexpr unsigned kShapes[] = {
      XC_left_ptr, 0,        XC_left_ptr,          XC_left_ptr,          XC_xterm,   XC_crosshair, XC_watch, XC_hand1,
      XC_fleur,    XC_hand2, XC_sb_h_double_arrow, XC_sb_v_double_arrow, XC_X_cursor};
  const PointerLook& look = GetPointer();
  Cursor before = cursor_;
  if (!look.image && look.shape != PointerLook::kHidden) {
    cursor_ = XCreateFontCursor(server_, kShapes[look.shape]);
  } else {
    cairo_surface_t* image = look.image.get();
    int width = image ? cairo_image_surface_get_width(image) : 1;
    int height = image ? cairo_image_surface_get_height(image) : 1;
    std::vector<uint32_t> pixels(static_cast<size_t>(width) * height);
    Surface copy(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(pixels.data()),
                                                     CAIRO_FORMAT_ARGB32, width, height, width * 4));
    if (image) {
      cairo_t* context = cairo_create(copy.get());
      cairo_set_source_surface(context, image, 0, 0);
      cairo_paint(context);
      cairo_destroy(context);
    }
    cairo_surface_finish(copy.get());
    XImage sent{};
    sent.width = width, sent.height = height;
    sent.format = ZPixmap;
    sent.data = reinterpret_cast<char*>(pixels.data());
    sent.byte_order = sent.bitmap_bit_order = kX11ByteOrder;
    sent.bitmap_unit = sent.bitmap_pad = sent.depth = sent.bits_per_pixel = 32;
    sent.bytes_per_line = width * 4;
    XInitImage(&sent);
    Pixmap pixmap = XCreatePixmap(server_, root_, width, height, 32);
    GC context = XCreateGC(server_, pixmap, 0, nullptr);
    XPutImage(server_, pixmap, context, &sent, 0, 0, 0, 0, width, height);
    XFreeGC(server_, context);
    Picture picture =
        XRenderCreatePicture(server_, pixmap, XRenderFindStandardFormat(server_, PictStandardARGB32), 0, nullptr);
    cursor_ = XRenderCreateCursor(server_, picture, look.hotX, look.hotY);
    XRenderFreePicture(server_, picture);
    XFreePixmap(server_, pixmap);
  }
  for (auto& [window, frame] : frames_) XDefineCursor(server_, window, cursor_);
  if (before) XFreeCursor(server_, before);
}
}  // namespace qz
