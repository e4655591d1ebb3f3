/*
 * Keeps the process's one display, and does what all kinds of displays have in common. Inputs wait
 * in a queue that Collect, Post and SetActive fill; Next takes them out one by one, keeps the
 * pointer's state up to date and lets Deliver drop some. Whoever leaves something in the queue
 * calls Wake, or the next wait would sleep on it. When a frame dies, Forget takes its traces out
 * of all this.
 */
#include "platform/display/Display.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "platform/wait.h"

namespace qz {
namespace {
Display* opened;  // lives on until the process ends: the last shutdown task may still use it

// Where no display is needed and none is found, opened stays null, so the next call tries again.
Display* Open(bool isNeeded) {
  if (!opened) opened = (IsDisplayInMemory() ? NewMemoryDisplay(1280, 800) : NewX11Display(isNeeded)).release();
  return opened;
}
}  // namespace

bool IsDisplayInMemory() {
  const char* name = getenv("QZ_DISPLAY");
  return name && strcmp(name, "memory") == 0;
}

// A null part copies everything, but an empty region nothing: clipping to a path without
// rectangles leaves no room to paint.
void CopyPixels(cairo_surface_t* from, cairo_surface_t* to, const cairo_region_t* part) {
  cairo_t* context = cairo_create(to);
  ForEachBox(part, [&](const auto& box) { cairo_rectangle(context, box.x, box.y, box.width, box.height); });
  if (part) cairo_clip(context);
  cairo_set_source_surface(context, from, 0, 0);
  cairo_pattern_set_filter(cairo_get_source(context), CAIRO_FILTER_NEAREST);
  cairo_paint(context);
  cairo_destroy(context);
}

void Frame::SetHighlight(std::vector<Box> parts) {
  if (parts == highlight_) return;
  cairo_region_t* changed = cairo_region_create();
  // The old parts have to be presented again as well, or their colour would stay on the screen.
  for (const auto& each : {highlight_, parts}) {
    for (const Box& part : each) {
      const cairo_rectangle_int_t box{part.x, part.y, part.width, part.height};
      cairo_region_union_rectangle(changed, &box);
    }
  }
  // Has to come before Present, which draws what highlight_ holds.
  highlight_ = std::move(parts);
  Present(changed);
  cairo_region_destroy(changed);
}

Display& TheDisplay() { return *Open(true); }
Display* FindDisplay() {
  // The old display goes only once a new server has answered; until then callers keep getting the
  // old one.
  if (opened && opened->IsOutlived())
    if (auto next = NewX11Display(false)) SetDisplay(std::move(next));
  return Open(false);
}
Display* OpenedDisplay() { return opened; }
std::string DisplayFontName() { return opened || IsDisplayInMemory() ? TheDisplay().FontName() : ""; }
void SetDisplay(std::unique_ptr<Display> other) {
  delete opened;
  opened = other.release();
}

bool Display::Next(Input& input) {
  for (;;) {
    // Again in each round, as a call that has just run may have taken a while or queued more.
    Collect();
    AskMethods();
    if (queue_.empty()) break;
    input = std::move(queue_.front());
    // Out of the queue before it is run: a call may itself come to Next, which would otherwise
    // find it again.
    queue_.pop_front();
    if (input.kind == Input::kCall) {
      input.call();
      continue;
    }
    const bool isDrag = input.kind == Input::kDragOver || input.kind == Input::kDrop;
    // These comparisons rest on the order of Input::Kind: kDown to kWheel are the mouse's, and up
    // to kKeyUp the modifier keys are told, too.
    if (isDrag || (input.kind >= Input::kDown && input.kind <= Input::kWheel))
      pointer_.x = input.x, pointer_.y = input.y;
    if (input.kind >= Input::kDown && input.kind <= Input::kKeyUp) pointer_.held = input.held;
    // Button 1 is bit 1, so the main button alone makes 2. This happens before Deliver, so that
    // inputs which end there count as well.
    if (input.kind == Input::kDown) pointer_.buttons |= 1u << input.button;
    if (input.kind == Input::kUp) pointer_.buttons &= ~(1u << input.button);
    if (input.kind == Input::kUp) pointer_.releasedWithMove = input.comesWithMove;
    if (!Deliver(input)) continue;
    if (input.kind == Input::kDown) pressed_ = input.frame;
    if (!queue_.empty()) Wake();
    return true;
  }
  input = {};
  return false;
}

void Display::CollectEarly() {
  Collect();
  if (!queue_.empty()) Wake();
}

// Looks at the raw queue: an input found here may still be dropped by Deliver.
bool Display::HasWaiting(const std::function<bool(const Input&)>& isLike) {
  CollectEarly();
  return std::any_of(queue_.begin(), queue_.end(), isLike);
}

void Display::Post(Input input) {
  if (input.time == Clock::Span()) input.time = Clock::Now();
  queue_.push_back(std::move(input));
  Wake();
}

void Display::SetPointer(std::shared_ptr<const PointerLook> look) {
  // Compares the pointers, not what they point to: a changed look needs a new object to be shown.
  if (look == look_) return;
  look_ = std::move(look);
  ShowPointer();
}

void Display::SetIcon(const Icon& icon) {
  icon_ = icon;
  ShowIcon();
}

uint32_t Display::ColorAt(int x, int y) {
  auto read = [](cairo_surface_t* pixels, int column, int row) {
    double scale, same;
    cairo_surface_get_device_scale(pixels, &scale, &same);
    // Cairo may hold back drawing; only after a flush do the bytes show it.
    cairo_surface_flush(pixels);
    const auto* line = cairo_image_surface_get_data(pixels) +
                       static_cast<ptrdiff_t>(row * scale) * cairo_image_surface_get_stride(pixels);
    return reinterpret_cast<const uint32_t*>(line)[static_cast<ptrdiff_t>(column * scale)] & 0xFFFFFF;
  };
  Frame* frame = FrameAt(x, y);
  const Box content = frame ? frame->Bounds() : Box();
  // FrameAt may also answer for a point in the border, which isn't in Pixels; that is read from
  // the screen.
  if (content.Contains(x, y)) return read(frame->Pixels(), x - content.x, y - content.y);
  return read(Snapshot(Box{x, y, 1, 1}).get(), 0, 0);
}

Surface DrawPointer(const PointerLook& look, double scale) {
  // Rounded up, so that nothing is cut off: 24 points at a scale of 1.1 need 27 pixels.
  const int side = static_cast<int>(std::ceil(PointerLook::kSize * scale));
  Surface image(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, side, side));
  cairo_t* painter = cairo_create(image.get());
  cairo_scale(painter, scale, scale);
  if (look.draw) look.draw(painter);
  cairo_destroy(painter);
  cairo_surface_flush(image.get());
  return image;
}

void Display::SetActive(Frame* frame, std::deque<Input>::iterator tellAt) {
  if (frame == active_) return;
  // An insertion invalidates a deque's iterators, so tellAt is taken anew. It then points at
  // kActivated, and kDeactivated goes in before it: the old frame hears first.
  if (frame) tellAt = queue_.insert(tellAt, {.kind = Input::kActivated, .frame = frame, .time = Clock::Now()});
  if (active_) queue_.insert(tellAt, {.kind = Input::kDeactivated, .frame = active_, .time = Clock::Now()});
  active_ = frame;
  Wake();
}

void Display::Forget(const Frame* frame) {
  // Next will never see these releases, so their buttons are let go here, before the inputs are
  // erased.
  for (const Input& input : queue_)
    if (input.frame == frame && input.kind == Input::kUp) pointer_.buttons &= ~(1u << input.button);
  if (pressed_ == frame) pointer_.buttons = 0;  // nobody may tell of their release
  std::erase_if(queue_, [&](const Input& input) { return input.frame == frame; });
  if (active_ == frame) active_ = nullptr;
  if (whenFrameDies) whenFrameDies(frame);
}
}  // namespace qz
