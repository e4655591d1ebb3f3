/*
 * Holds the pixels of a frame in an XImage and copies parts of them to a window. The constructor
 * first tries memory that the server attaches as well, and falls back to ordinary memory whose
 * pixels are sent with each copy. Cairo surfaces are laid over that memory. With a fractional
 * scale there is a second, larger surface for drawing, and each copy first reduces the part in
 * question to the shown one. Surfaces hold their own share of the memory, so they may outlive the
 * image.
 */
#include "platform/display/X11Image.h"

#include <sys/ipc.h>
#include <sys/shm.h>

#include <algorithm>
#include <cstring>

#include "platform/display/ThemeDrawing.h"

namespace qz {
namespace {
// In steps, so that a window that the user is sizing keeps its memory.
int WithRoom(int pixels) { return (pixels + 127) & ~127; }
}  // namespace

X11Image::X11Image(X11Connection& connection, Visual* visual, int width, int height, X11Scale scale)
    : connection_(connection), scale_(scale) {
  // The room is rounded up to steps of 128 pixels: 800 points at a factor of 1.25 are 1000 pixels
  // and get 1024. Until a size exceeds that, Resize needs no new memory.
  const int columns = WithRoom(scale.ToPixels(std::max(width, 1)));
  const int rows = WithRoom(scale.ToPixels(std::max(height, 1)));
  isShared_ = Share(visual, columns, rows);
  if (isShared_) {
    // Only our own mapping ends with the last holder of memory_. The server's is ended by the
    // destructor.
    memory_.reset(image_->data, shmdt);
  } else {
    memory_.reset(new char[size_t{4} * columns * rows](), std::default_delete<char[]>());
    image_ = XCreateImage(connection.server, visual, 24, ZPixmap, 0, memory_.get(), columns, rows, 32, columns * 4);
    image_->byte_order = kX11ByteOrder;
  }
  MakeSurfaces(width, height);
  Clear();
}

void X11Image::Clear() { theme::Fill(Pixels(), theme::kWindow); }

// The two holders of the memory are memory_ and the share that shown_ carries; a third means that
// an earlier surface still lives. A screen of 1920 x 1080 pixels takes 1920 x 1152 x 4 bytes,
// which is over the limit, so it isn't kept.
bool X11Image::CanServeAgain() const {
  constexpr size_t kMostBytes = 8 << 20;
  const size_t bytes = static_cast<size_t>(image_->bytes_per_line) * static_cast<size_t>(image_->height);
  return bytes <= kMostBytes && memory_.use_count() == 2 && cairo_surface_get_reference_count(shown_.get()) == 1;
}

void X11Image::MakeSurfaces(int width, int height) {
  width = std::max(width, 1), height = std::max(height, 1);
  shown_.reset(cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(image_->data), CAIRO_FORMAT_RGB24,
                                                   scale_.ToPixels(width), scale_.ToPixels(height),
                                                   image_->bytes_per_line));
  // This share goes when the surface does. Without it, whoever still holds the surface would draw
  // into memory that is gone.
  static const cairo_user_data_key_t kMemory{};
  cairo_surface_set_user_data(shown_.get(), &kMemory, new std::shared_ptr<char>(memory_),
                              [](void* memory) { delete static_cast<std::shared_ptr<char>*>(memory); });
  // At a factor of 1.5, 100 points are drawn on 200 pixels and shown on 150. With a whole factor
  // both sizes agree, and drawing goes straight to the image.
  const int drawn = scale_.Drawn();
  if (drawn != scale_.factor)
    drawn_.reset(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width * drawn, height * drawn));
  // From here on drawing counts in points, whatever the scale.
  cairo_surface_set_device_scale(Pixels(), drawn, drawn);
}

bool X11Image::Resize(int width, int height) {
  // Nothing has changed yet when this fails, so the caller can still copy the old pixels.
  if (scale_.ToPixels(width) > image_->width || scale_.ToPixels(height) > image_->height) return false;
  // MakeSurfaces lets go of the old surface, whose size and pixels are needed after it.
  const Surface before(cairo_surface_reference(Pixels()));
  const int oldWidth = cairo_image_surface_get_width(before.get()) / scale_.Drawn();
  const int oldHeight = cairo_image_surface_get_height(before.get()) / scale_.Drawn();
  MakeSurfaces(width, height);
  // Without drawn_ the new surface lies over the same memory with the same row length, so the old
  // pixels are in place already.
  if (drawn_) CopyPixels(before.get(), Pixels(), nullptr);
  cairo_t* context = cairo_create(Pixels());
  theme::SetColor(context, theme::kWindow);
  // What is new is a strip on the right and one below. From 100 x 50 to 120 x 80 they are 20 x 80
  // at x = 100, and 100 x 30 at y = 50. Where the size shrinks, they are empty.
  cairo_rectangle(context, oldWidth, 0, std::max(width - oldWidth, 0), height);
  cairo_rectangle(context, 0, oldHeight, oldWidth, std::max(height - oldHeight, 0));
  cairo_fill(context);
  cairo_destroy(context);
  return true;
}

// When it fails, it has undone what it began, and the constructor must give image_ a new value.
bool X11Image::Share(Visual* visual, int width, int height) {
  ::Display* server = connection_.server;
  // A server can know the extension and still be unable to reach our memory. Only the answer to
  // the attachment below tells.
  if (!XShmQueryExtension(server)) return false;
  image_ = XShmCreateImage(server, visual, 24, ZPixmap, nullptr, &segment_, width, height);
  if (!image_) return false;
  segment_.shmid = shmget(IPC_PRIVATE, static_cast<size_t>(image_->bytes_per_line) * height, IPC_CREAT | 0600);
  void* memory = segment_.shmid < 0 ? nullptr : shmat(segment_.shmid, nullptr, 0);
  if (memory == reinterpret_cast<void*>(-1)) memory = nullptr;
  bool isShared = false;
  if (memory) {
    segment_.shmaddr = image_->data = static_cast<char*>(memory);
    // The number must be read before the request is made, so that a refusal can be matched with
    // it.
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
  // XDestroyImage would free the pixels of an ordinary image too, but they belong to memory_.
  image_->data = nullptr;
  XDestroyImage(image_);
}

void X11Image::Reduce(const Box& part) {
  cairo_t* context = cairo_create(shown_.get());
  // The part is in pixels, so it must be set before the scale. After that, units are points, as
  // drawn_ has its own device scale.
  cairo_rectangle(context, part.x, part.y, part.width, part.height);
  cairo_clip(context);
  cairo_scale(context, scale_.factor, scale_.factor);
  cairo_set_source_surface(context, drawn_.get(), 0, 0);
  // Otherwise the pixels at the edge would be mixed with the emptiness outside.
  cairo_pattern_set_extend(cairo_get_source(context), CAIRO_EXTEND_PAD);
  cairo_pattern_set_filter(cairo_get_source(context), CAIRO_FILTER_BILINEAR);  // finer ones take 40 ms for a screen
  cairo_paint(context);
  cairo_destroy(context);
  cairo_surface_flush(shown_.get());
}

// The server refuses a part that isn't all within the image, as a window has that was just enlarged.
void X11Image::Put(Window window, GC context, const Box& part) {
  const int around = drawn_ ? 1 : 0;  // a reduced pixel has something of its neighbours
  // Both edges are rounded separately, and the size is their difference. At a factor of 1.5 with
  // drawn_, a part at 3 that is 4 wide reaches from ToPixels(2) = 3 to ToPixels(8) = 12, so 9
  // pixels are copied.
  const int x = std::max(scale_.ToPixels(part.x - around), 0), y = std::max(scale_.ToPixels(part.y - around), 0);
  const int width =
      std::min(scale_.ToPixels(part.x + part.width + around), cairo_image_surface_get_width(shown_.get())) - x;
  const int height =
      std::min(scale_.ToPixels(part.y + part.height + around), cairo_image_surface_get_height(shown_.get())) - y;
  if (width <= 0 || height <= 0) return;
  if (drawn_) Reduce({x, y, width, height});
  // The server reads the memory later and sends no event when it is done. X11Frame::Present waits
  // with XSync before the pixels may change.
  if (isShared_)
    return void(XShmPutImage(connection_.server, window, context, image_, x, y, x, y, width, height, False));
  connection_.AwaitSentPixels();
  XPutImage(connection_.server, window, context, image_, x, y, x, y, width, height);
  connection_.CountSentPixels(size_t{4} * static_cast<size_t>(width) * static_cast<size_t>(height));
}
}  // namespace qz
