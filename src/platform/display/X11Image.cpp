#include "platform/display/X11Image.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

namespace qz {
namespace {
void Unmap(void* memory) { shmdt(memory); }
}  // namespace

X11Image::X11Image(X11Connection& connection, Visual* visual, int width, int height, int scale)
    : connection_(connection) {
  width = std::max(width, 1) * scale;
  height = std::max(height, 1) * scale;
  isShared_ = Share(visual, width, height);
  if (!isShared_) {
    auto* data = static_cast<char*>(calloc(static_cast<size_t>(width) * height, 4));
    image_ = XCreateImage(connection.server, visual, 24, ZPixmap, 0, data, width, height, 32, width * 4);
    image_->byte_order = kX11ByteOrder;
  }
  memset(image_->data, 0xFF, static_cast<size_t>(image_->bytes_per_line) * height);
  surface_.reset(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(image_->data), CAIRO_FORMAT_RGB24,
                                                     width, height, image_->bytes_per_line));
  cairo_surface_set_device_scale(surface_.get(), scale, scale);
  // A port may still draw on the surface when the image has gone: the memory belongs to the surface.
  static const cairo_user_data_key_t kMemory{};
  cairo_surface_set_user_data(surface_.get(), &kMemory, image_->data, isShared_ ? Unmap : free);
}

bool X11Image::Share(Visual* visual, int width, int height) {
  ::Display* server = connection_.server;
  if (!XShmQueryExtension(server)) return false;
  image_ = XShmCreateImage(server, visual, 24, ZPixmap, nullptr, &segment_, width, height);
  if (!image_) return false;
  segment_.shmid = shmget(IPC_PRIVATE, static_cast<size_t>(image_->bytes_per_line) * height, IPC_CREAT | 0600);
  void* memory = segment_.shmid < 0 ? nullptr : shmat(segment_.shmid, nullptr, 0);
  if (memory == reinterpret_cast<void*>(-1)) memory = nullptr;
  bool isShared = false;
  if (memory) {
    segment_.shmaddr = image_->data = static_cast<char*>(memory);
    unsigned long request = NextRequest(server);
    XShmAttach(server, &segment_);
    isShared = !connection_.HasRefused(request);
  }
  if (segment_.shmid >= 0) shmctl(segment_.shmid, IPC_RMID, nullptr);  // it goes when both have let go
  if (isShared) return true;
  if (memory) shmdt(memory);
  image_->data = nullptr;
  XDestroyImage(image_);
  return false;
}

X11Image::~X11Image() {
  if (isShared_) XShmDetach(connection_.server, &segment_);
  image_->data = nullptr;
  XDestroyImage(image_);
}

// The server refuses a part that isn't all within the image, as a window has that was just enlarged.
void X11Image::Put(Window window, GC context, int x, int y, int width, int height) {
  width = std::min(x + width, image_->width) - std::max(x, 0);
  height = std::min(y + height, image_->height) - std::max(y, 0);
  x = std::max(x, 0), y = std::max(y, 0);
  if (width <= 0 || height <= 0) return;
  if (isShared_)
    XShmPutImage(connection_.server, window, context, image_, x, y, x, y, width, height, False);
  else
    XPutImage(connection_.server, window, context, image_, x, y, x, y, width, height);
}
}  // namespace qz
