#include "platform/display/X11Image.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/display/ThemeDrawing.h"

namespace qz {
namespace {
void Unmap(void* memory) { shmdt(memory); }
}  // namespace

X11Image::X11Image(X11Connection& connection, Visual* visual, int widthInPoints, int heightInPoints, X11Scale scale)
    : connection_(connection), scale_(scale) {
  widthInPoints = std::max(widthInPoints, 1), heightInPoints = std::max(heightInPoints, 1);
  const int width = scale.ToPixels(widthInPoints), height = scale.ToPixels(heightInPoints);
  isShared_ = Share(visual, width, height);
  if (!isShared_) {
    auto* data = static_cast<char*>(calloc(static_cast<size_t>(width) * height, 4));
    image_ = XCreateImage(connection.server, visual, 24, ZPixmap, 0, data, width, height, 32, width * 4);
    image_->byte_order = kX11ByteOrder;
  }
  shown_.reset(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(image_->data), CAIRO_FORMAT_RGB24,
                                                   width, height, image_->bytes_per_line));
  // A port may still draw on the surface when the image has gone: the memory belongs to the surface.
  static const cairo_user_data_key_t kMemory{};
  cairo_surface_set_user_data(shown_.get(), &kMemory, image_->data, isShared_ ? Unmap : free);
  const int drawn = scale.Drawn();
  if (drawn != scale.factor)
    drawn_.reset(cairo_image_surface_create(CAIRO_FORMAT_RGB24, widthInPoints * drawn, heightInPoints * drawn));
  cairo_surface_set_device_scale(Pixels(), drawn, drawn);
  theme::Fill(Pixels(), theme::kWindow);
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

void X11Image::Reduce(const Box& part) {
  cairo_t* context = cairo_create(shown_.get());
  cairo_rectangle(context, part.x, part.y, part.width, part.height);
  cairo_clip(context);
  cairo_scale(context, scale_.factor, scale_.factor);
  cairo_set_source_surface(context, drawn_.get(), 0, 0);
  cairo_pattern_set_extend(cairo_get_source(context), CAIRO_EXTEND_PAD);
  cairo_pattern_set_filter(cairo_get_source(context), CAIRO_FILTER_BILINEAR);  // finer ones take 40 ms for a screen
  cairo_paint(context);
  cairo_destroy(context);
  cairo_surface_flush(shown_.get());
}

// The server refuses a part that isn't all within the image, as a window has that was just enlarged.
void X11Image::Put(Window window, GC context, const Box& part) {
  const int around = drawn_ ? 1 : 0;  // a reduced pixel has something of its neighbours
  const int x = std::max(scale_.ToPixels(part.x - around), 0), y = std::max(scale_.ToPixels(part.y - around), 0);
  const int width = std::min(scale_.ToPixels(part.x + part.width + around), image_->width) - x;
  const int height = std::min(scale_.ToPixels(part.y + part.height + around), image_->height) - y;
  if (width <= 0 || height <= 0) return;
  if (drawn_) Reduce({x, y, width, height});
  if (isShared_)
    XShmPutImage(connection_.server, window, context, image_, x, y, x, y, width, height, False);
  else
    XPutImage(connection_.server, window, context, image_, x, y, x, y, width, height);
}
}  // namespace qz
