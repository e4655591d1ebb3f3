/*
 * Defines two drawing functions under Xlib's own names, so calls that resolve to them are counted
 * before they go on to the library. Both add to the one total that CountSentPixels answers, which
 * is never reset: a test compares the values before and after.
 */
#include "support/SentPixels.h"

#include <dlfcn.h>

// After all others.
#include <X11/Xlib.h>
#include <X11/extensions/XShm.h>

namespace {
int64_t sent;

template <class Function>
Function* Real(const char* name) {
  // RTLD_NEXT searches only behind this object; an ordinary lookup could find the replacement
  // itself and recurse without end.
  return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}
}  // namespace

int64_t CountSentPixels() { return sent; }

// In place of Xlib's, which do the work.
extern "C" {
__attribute__((visibility("default"))) int XPutImage(Display* server, Drawable target, GC context, XImage* image,
                                                     int fromX, int fromY, int x, int y, unsigned width,
                                                     unsigned height) {
  // Widened before multiplying, so large sizes don't overflow; 800 x 600 adds 480000.
  sent += int64_t{width} * height;
  static auto* const put = Real<decltype(XPutImage)>("XPutImage");
  return put(server, target, context, image, fromX, fromY, x, y, width, height);
}

__attribute__((visibility("default"))) Bool XShmPutImage(Display* server, Drawable target, GC context, XImage* image,
                                                         int fromX, int fromY, int x, int y, unsigned width,
                                                         unsigned height, Bool tells) {
  sent += int64_t{width} * height;
  static auto* const put = Real<decltype(XShmPutImage)>("XShmPutImage");
  return put(server, target, context, image, fromX, fromY, x, y, width, height, tells);
}
}
