#include <unistd.h>

#include <algorithm>

#include "platform/display/ThemeDrawing.h"
#include "platform/toolbox/TextEncodingConverter.h"

// After all others.
#include "platform/display/X11Display.h"

namespace qz {
namespace {
constexpr auto kMoment = std::chrono::milliseconds(200);  // some show a window once they have nothing else to do

// In several sizes: the width, the height and the pixels of each, whose colours aren't multiplied by their opacity.
template <class Make>
std::vector<long> IconNumbers(Make make) {
  std::vector<long> numbers;
  for (int scale : {1, 2, 3}) {
    const Surface icon = make(scale);
    const int size = cairo_image_surface_get_width(icon.get());
    const auto* pixels = reinterpret_cast<const uint32_t*>(cairo_image_surface_get_data(icon.get()));
    numbers.insert(numbers.end(), {size, size});
    for (int i = 0; i < size * size; ++i) {
      const uint32_t opacity = pixels[i] >> 24;
      uint32_t pixel = opacity << 24;
      for (int shift : {0, 8, 16})
        if (opacity) pixel |= (pixels[i] >> shift & 0xFF) * 255 / opacity << shift;
      numbers.push_back(static_cast<long>(pixel));
    }
  }
  return numbers;
}

const std::vector<long>& ProgramIcons() {
  static const auto& icons = *new std::vector<long>(IconNumbers(theme::MakeProgramIcon));
  return icons;
}

Surface ScaleIcon(cairo_surface_t* icon, int size) {
  Surface scaled(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, size, size));
  cairo_t* painter = cairo_create(scaled.get());
  const double scale = 1.0 * size / cairo_image_surface_get_width(icon);
  cairo_scale(painter, scale, scale);
  cairo_set_source_surface(painter, icon, 0, 0);
  cairo_pattern_set_filter(cairo_get_source(painter), CAIRO_FILTER_BEST);
  cairo_pattern_set_extend(cairo_get_source(painter), CAIRO_EXTEND_PAD);
  cairo_paint(painter);
  cairo_destroy(painter);
  cairo_surface_flush(scaled.get());
  return scaled;
}
}  // namespace

X11Frame::X11Frame(X11Display& display, const FrameSpec& spec)
    : display_(display),
      kind_(spec.kind),
      sizable_(spec.sizable),
      isModal_(spec.isModal),
      offersCollapse_(spec.collapseBox),
      offersZoom_(spec.zoomBox),
      offersClose_(spec.closeBox),
      bounds_(spec.bounds) {
  normal_ = earlier_ = bounds_;
  Server* server = display_.server_;
  const X11Scale& scale = display_.scale_;
  XSetWindowAttributes attributes{};
  attributes.colormap = display_.colors_;
  attributes.bit_gravity = NorthWestGravity;     // what fits stays when the size changes
  attributes.background_pixel = theme::kWindow;  // of what is new, until it is drawn
  attributes.override_redirect = kind_ == FrameKind::kPopup || kind_ == FrameKind::kTag;
  attributes.event_mask = ExposureMask | StructureNotifyMask | PropertyChangeMask | FocusChangeMask | ButtonPressMask |
                          ButtonReleaseMask | PointerMotionMask | KeyPressMask | KeyReleaseMask | KeymapStateMask |
                          EnterWindowMask | LeaveWindowMask;
  window_ = XCreateWindow(server, display_.root_, scale.ToPixels(bounds_.x), scale.ToPixels(bounds_.y),
                          scale.ToPixels(std::max(bounds_.width, 1)), scale.ToPixels(std::max(bounds_.height, 1)), 0,
                          24, InputOutput, display_.visual_,
                          CWColormap | CWBackPixel | CWBitGravity | CWOverrideRedirect | CWEventMask | CWBorderPixel,
                          &attributes);
  display_.frames_[window_] = this;
  XDefineCursor(server, window_, display_.cursor_);
  Resize();
  auto named = [&](const char* name) { return display_.connection_.Named(name); };
  std::vector<Atom> protocols = {named("WM_DELETE_WINDOW"), named("_NET_WM_PING")};
  // Who is offered the keys may leave them where they are. Of a window that can't have them some window managers give
  // them to the title bar.
  if (!CanBeActive()) protocols.push_back(named("WM_TAKE_FOCUS"));
  XSetWMProtocols(server, window_, protocols.data(), static_cast<int>(protocols.size()));
  XClassHint itsClass{program_invocation_short_name, program_invocation_short_name};
  XSetClassHint(server, window_, &itsClass);
  XWMHints hints{};
  hints.flags = InputHint | WindowGroupHint | StateHint;
  hints.input = CanBeActive();
  hints.window_group = display_.connection_.helper;
  hints.initial_state = NormalState;
  XSetWMHints(server, window_, &hints);

  X11Frame::SetOwner(nullptr);
  display_.connection_.SetNumbers(window_, named("_NET_WM_PID"), XA_CARDINAL, {getpid()});
  if (kind_ < FrameKind::kPopup) display_.drags_.Accept(window_);
  TellIcon();
  Describe();
  SetHints();
  SetTitle(spec.title);
}

X11Frame::~X11Frame() {
  Show(false);
  EndQuestion();
  display_.ReleaseButtons(this);
  display_.Forget(this);
  display_.frames_.erase(window_);
  for (auto& [window, each] : display_.frames_)
    if (each->owner_ == this) each->SetOwner(nullptr);
  if (display_.entered_ == this) display_.entered_ = nullptr;
  display_.keyboard_.Forget(window_);
  if (image_->CanServeAgain()) display_.spare_ = std::move(image_);
  XDestroyWindow(display_.server_, window_);
}

void X11Frame::Resize() {
  if (image_ && image_->Resize(bounds_.width, bounds_.height)) return;
  if (!image_ && display_.spare_ && display_.spare_->Resize(bounds_.width, bounds_.height)) {
    image_ = std::move(display_.spare_);
    return image_->Clear();
  }
  auto image = std::make_unique<X11Image>(display_.connection_, display_.visual_, bounds_.width, bounds_.height,
                                          display_.scale_);
  if (image_) CopyPixels(Pixels(), image->Pixels(), nullptr);
  image_ = std::move(image);
}

void X11Frame::SetSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) {
  limits_ = {minWidth, minHeight, maxWidth, maxHeight};
  SetHints();
}

void X11Frame::SetTitle(const std::string& title) {
  Xutf8SetWMProperties(display_.server_, window_, title.c_str(), title.c_str(), nullptr, 0, nullptr, nullptr, nullptr);
  X11Connection& connection = display_.connection_;
  connection.SetBytes(window_, connection.Named("_NET_WM_NAME"), connection.Named("UTF8_STRING"), title);
  connection.ShowAtOnce();
}

void X11Frame::SetCloseBox(bool has) {
  if (std::exchange(offersClose_, has) == has) return;
  DescribeTitleBar();
  display_.connection_.ShowAtOnce();
}

void X11Frame::SetIcon(const Icon& icon) {
  icon_ = icon;
  TellIcon();
}

void X11Frame::TellIcon() {
  if (!HasTitleBar(kind_)) return;
  X11Connection& connection = display_.connection_;
  const Icon& icon = icon_ ? icon_ : display_.GetIcon();
  constexpr int kSize = 16;
  auto scaled = [&](int scale) { return ScaleIcon(icon.get(), kSize * scale); };
  connection.SetNumbers(window_, connection.Named("_NET_WM_ICON"), XA_CARDINAL,
                        icon ? IconNumbers(scaled) : ProgramIcons());
  connection.ShowAtOnce();
}

void X11Display::ShowIcon() {
  for (auto& [window, frame] : frames_) frame->TellIcon();
}

void X11Frame::Put(const Box& part) {
  image_->Put(window_, display_.context_, part);
  const X11Scale& scale = display_.scale_;
  if (!highlight_.empty()) XSetForeground(display_.server_, display_.context_, theme::kHighlight);
  for (const Box& each : highlight_) {
    const int x = scale.ToPixels(each.x), y = scale.ToPixels(each.y);
    XFillRectangle(display_.server_, window_, display_.context_, x, y,
                   static_cast<unsigned>(scale.ToPixels(each.x + each.width) - x),
                   static_cast<unsigned>(scale.ToPixels(each.y + each.height) - y));
  }
  // Without a line it can't be told from the window behind it, which has the same colour.
  if (!FollowsOwner(kind_) && (kind_ != FrameKind::kDialog || display_.HasWindowManager())) return;
  XSetForeground(display_.server_, display_.context_, theme::kLine);
  XDrawRectangle(display_.server_, window_, display_.context_, 0, 0, scale.ToPixels(bounds_.width) - 1,
                 scale.ToPixels(bounds_.height) - 1);
}

void X11Frame::Present(const cairo_region_t* changed) {
  cairo_surface_flush(Pixels());
  if (!changed) Put({0, 0, bounds_.width, bounds_.height});
  ForEachBox(changed, [&](const auto& box) { Put({box.x, box.y, box.width, box.height}); });
  if (!image_->IsShared()) return display_.connection_.ShowAtOnce();
  XSync(display_.server_, False);  // the server reads our memory, which the caller may change next
  display_.connection_.KeepAwake();
}

Edges X11Frame::Border() const {
  std::vector<long> sides = display_.connection_.Numbers(window_, "_NET_FRAME_EXTENTS");
  if (sides.size() < 4) return {};
  auto points = [&](long pixels) { return display_.scale_.ToPoints(static_cast<int>(pixels)); };
  return {points(sides[0]), points(sides[2]), points(sides[1]), points(sides[3])};
}

void X11Frame::SetOwner(Frame* owner) {
  owner_ = static_cast<X11Frame*>(owner);
  if (owner_)
    XSetTransientForHint(display_.server_, window_, owner_->window_);
  else if (isModal_ || Floats())
    XSetTransientForHint(display_.server_, window_, display_.root_);  // for all our windows
  else
    XDeleteProperty(display_.server_, window_, XA_WM_TRANSIENT_FOR);
  if (!Floats() || !state_.shown) return;
  LieOverEverything();
  if (!owner_ && !display_.IsUserElsewhere()) XRaiseWindow(display_.server_, window_);  // over all again
}

void X11Frame::SetComposing(const std::optional<Box>& caret) {
  const X11Scale& scale = display_.scale_;
  std::optional<Box> pixels = caret;
  if (caret && *caret != Box{})
    pixels = {scale.ToPixels(caret->x), scale.ToPixels(caret->y), scale.ToPixels(caret->width),
              scale.ToPixels(caret->height)};
  display_.keyboard_.SetComposing(window_, pixels);
}

std::u16string X11Frame::EndComposing() {
  const std::u16string kept = ToUTF16(display_.keyboard_.EndComposing(window_));
  for (Input& waiting : display_.queue_)
    if (waiting.frame == this) waiting.composed.reset();  // it is from before
  return kept;
}

void X11Frame::Show(bool shown) {
  if (shown == state_.shown) return;
  if (shown && kind_ < FrameKind::kPopup) {
    // The user may have gone while a handler worked. What comes of the frame itself is still that of a hidden one.
    XSync(display_.server_, False);
    if (!display_.connection_.IsLost()) display_.CollectEarly();
  }
  state_.shown = shown;
  if (isModal_) display_.NoteModal(this);
  Server* server = display_.server_;
  if (!shown) {
    XWithdrawWindow(server, window_, DefaultScreen(server));
    if (display_.active_ == this && !display_.HasWindowManager())
      if (X11Frame* next = display_.FrontFrame()) next->Activate();
    waits_ = false;
    if (!display_.HasWindowManager()) LoseManager();
    DropNewsOfBounds();
    UncoverOthers();
    display_.connection_.ShowAtOnce();
  } else {
    Map();
  }
  if (kind_ != FrameKind::kPopup) return;
  std::erase(display_.popups_, this);
  if (shown) display_.popups_.push_back(this);
  display_.GrabPointer();
}

void X11Frame::AwaitSight() {
  using std::chrono::steady_clock;  // the application's clock may stand still
  display_.CollectEarly();          // the server may ask for other pixels that it has lost
  if (!std::exchange(isAwaited_, false)) return;
  const auto end = steady_clock::now() + std::chrono::seconds(1);
  const bool hasUser = IsBeingSized();  // whose hand may count for more than a wish
  auto waitWhile = [&](auto isOpen) {
    while (state_.shown && isOpen() && !display_.connection_.IsLost() && steady_clock::now() < end) {
      if (!XPending(display_.server_)) display_.connection_.AwaitInput();
      display_.CollectEarly();
    }
  };
  auto isAsking = [&] { return question_.value_or(None) != None; };
  waitWhile([&] { return waits_; });
  if (!isSeen_ && display_.HasWindowManager()) {
    // It may lie where nobody looks. Who answers has shown it by then, or does so in a moment.
    if (kind_ < FrameKind::kPopup) AskForAnswer();
    const bool answers = isAsking();
    waitWhile([&] { return !isSeen_ && isAsking(); });
    const auto last = answers ? std::min(end, steady_clock::now() + kMoment) : end;
    waitWhile([&] { return !isSeen_ && steady_clock::now() < last; });
    isSeen_ = true;  // one wait is enough
  }
  if (!hasUser && IsAnsweredInTurn()) AskForPlace();  // who refuses it, or has nothing to change, may say nothing
  waitWhile([&] { return wish_ != Wish::kKnown && !hasUser; });
  if (kind_ < FrameKind::kPopup) AskForAnswer();  // some show it behind the others, and bring it to the front then
  waitWhile(isAsking);
  XSync(display_.server_, False);  // the pixels of what has grown are asked for right behind the news of it
  display_.CollectEarly();
}

// The server asks for what lay below a menu, but a handler may work before anybody hears of it. Other frames go only
// once a window manager has taken note, and over a network the pixels would be sent twice.
void X11Frame::UncoverOthers() {
  if ((kind_ != FrameKind::kPopup && kind_ != FrameKind::kTag) || !image_->IsShared()) return;
  for (auto& [window, each] : display_.frames_) {
    const Box there = each->news_.value_or(each->bounds_);
    if (each->state_.shown) each->Put(Moved(bounds_, -there.x, -there.y));
  }
}

void X11Frame::Activate() {
  XRaiseWindow(display_.server_, window_);
  XSetInputFocus(display_.server_, window_, RevertToPointerRoot, CurrentTime);
}

void X11Frame::Raise(bool activate) {
  XRaiseWindow(display_.server_, window_);
  if (!activate || !CanBeActive()) return;
  if (!display_.HasWindowManager()) return Activate();
  constexpr long kFromApplication = 1;
  display_.Ask(window_, "_NET_ACTIVE_WINDOW", {kFromApplication, static_cast<long>(display_.lastTime_)});
}
}  // namespace qz
