// Where a frame lies, and how much of the screen it takes. Desktops that know maximised frames and full screens are
// asked for them, and place such a frame themselves; what they tell is adopted when the application hears of it.
#include <algorithm>
#include <cstdlib>

// After all others.
#include "platform/display/X11Display.h"

namespace qz {
namespace {
constexpr const char *kFullScreen = "_NET_WM_STATE_FULLSCREEN", *kHigh = "_NET_WM_STATE_MAXIMIZED_VERT",
                     *kWide = "_NET_WM_STATE_MAXIMIZED_HORZ", *kMinimised = "_NET_WM_STATE_HIDDEN";
}  // namespace

// ---- What the window manager knows of it ----

// Some do only what the title bar offers, and nothing for a dialog, also when the program asks: then it is a document
// that offers all.
void X11Frame::Describe() {
  const bool isAsked = isCollapsing_ || !state_.extent.IsNormal();
  const bool isDialog = kind_ == FrameKind::kDialog || FollowsOwner(kind_);
  const char* type = Floats()                     ? "_NET_WM_WINDOW_TYPE_UTILITY"
                     : kind_ == FrameKind::kPopup ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                     : kind_ == FrameKind::kTag   ? "_NET_WM_WINDOW_TYPE_TOOLTIP"
                     : isDialog && !isAsked       ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                                  : "_NET_WM_WINDOW_TYPE_NORMAL";
  X11Connection& connection = display_.connection_;
  connection.SetNumbers(window_, connection.Named("_NET_WM_WINDOW_TYPE"), XA_ATOM,
                        {static_cast<long>(connection.Named(type))});

  // By the convention that most window managers took from Motif.
  constexpr long kFunctions = 1, kDecorations = 2, kResize = 2, kMove = 4, kMinimize = 8, kMaximize = 16, kClose = 32;
  const long functions = kMove | (sizable_ || isAsked) * kResize | (offersCollapse_ || isAsked) * kMinimize |
                         (offersZoom_ || isAsked) * kMaximize | offersClose_ * kClose;
  const Atom motif = connection.Named("_MOTIF_WM_HINTS");
  connection.SetNumbers(window_, motif, motif, {kFunctions | kDecorations, functions, HasTitleBar(kind_), 0, 0});
}

void X11Frame::SetHints() {
  auto pixels = [&](int points) { return display_.scale_.ToPixels(points); };
  const Box box = WishedBounds();
  const Extent& extent = state_.extent;
  const Edges limits = extent.fullScreen || (extent.maximised && !sizable_) ? Edges{1, 1, 32000, 32000}
                       : sizable_                                           ? limits_
                                  : Edges{box.width, box.height, box.width, box.height};
  XSizeHints hints{};
  hints.flags = USPosition | PPosition | PSize | PMinSize | PMaxSize | PWinGravity;
  hints.x = pixels(box.x), hints.y = pixels(box.y);
  hints.width = pixels(box.width), hints.height = pixels(box.height);
  hints.min_width = pixels(limits.left), hints.min_height = pixels(limits.top);
  hints.max_width = pixels(limits.right), hints.max_height = pixels(limits.bottom);
  hints.win_gravity = StaticGravity;  // the place is the content's, not the title bar's
  XSetWMNormalHints(display_.server_, window_, &hints);
}

// ---- What the application wishes ----

bool X11Frame::DesktopPlaces(const Extent& extent) {
  return !extent.IsNormal() && (!extent.fullScreen || display_.Offers(kFullScreen)) &&
         (!extent.maximised || display_.Offers(kHigh));
}

// Where the window manager shall put it, as long as it doesn't find another place by itself.
Box X11Frame::WishedBounds() { return state_.extent.IsNormal() || DesktopPlaces(state_.extent) ? normal_ : bounds_; }

void X11Frame::SetBounds(const Box& box) {
  SetExtent({}, box);
  Place(box);
}

void X11Frame::Place(const Box& box) {
  bool isSized = box.width != bounds_.width || box.height != bounds_.height;
  const int dx = box.x - bounds_.x, dy = box.y - bounds_.y;
  bounds_ = box;
  if (state_.extent.IsNormal()) normal_ = box;
  MoveFollowers(dx, dy);
  DropNewsOfBounds();
  SetHints();
  asked_ = NextRequest(display_.server_);
  Request(box);
  if (isSized) Resize();
}

void X11Frame::Request(const Box& box) {
  const X11Scale& scale = display_.scale_;
  XMoveResizeWindow(display_.server_, window_, scale.ToPixels(box.x), scale.ToPixels(box.y),
                    scale.ToPixels(std::max(box.width, 1)), scale.ToPixels(std::max(box.height, 1)));
}

void X11Frame::SetExtent(const Extent& extent, const Box& place) {
  const Extent before = state_.extent;
  if (extent == before) return;
  state_.extent = extent;
  if (extent.IsNormal()) normal_ = place;
  if (!DesktopPlaces(extent.IsNormal() ? before : extent)) return Place(place);
  if (!state_.shown) {  // then its place is known as soon as it is
    bounds_ = place;
    return Resize();
  }
  askedAt_ = Clock::Now();
  if (!extent.IsNormal()) Describe(), SetHints();
  auto ask = [&](bool wanted, const char* state, const char* other = nullptr) {
    display_.Ask(window_, "_NET_WM_STATE",
                 {wanted, static_cast<long>(display_.connection_.Named(state)),
                  other ? static_cast<long>(display_.connection_.Named(other)) : 0, 1});
  };
  if (before.fullScreen && !extent.fullScreen) ask(false, kFullScreen);  // first: nothing else is done behind it
  if (extent.maximised != before.maximised) ask(extent.maximised, kHigh, kWide);
  if (extent.fullScreen && !before.fullScreen) ask(true, kFullScreen);
  if (extent.fullScreen && kind_ == FrameKind::kDialog) Request(place);  // where a dialog is refused the state
  if (!extent.IsNormal()) return;
  Describe();
  SetHints();
  Request(place);  // some remember another one, as of a frame that began in full screen
}

void X11Frame::Collapse(bool collapsed) {
  if (collapsed) {
    isCollapsing_ = true;
    Describe();
    XIconifyWindow(display_.server_, window_, DefaultScreen(display_.server_));
  } else if (state_.shown) {
    XMapWindow(display_.server_, window_);
    Raise(true);
  }
}

void X11Frame::Map() {
  waits_ = isManaged_ && display_.HasWindowManager();
  if (waits_) return;  // FollowState hears when it has let the window go
  if (kind_ < FrameKind::kPopup) {
    display_.AnswerLauncher(window_);
    TellWishes();
  }
  XMapRaised(display_.server_, window_);
  if (CanBeActive() && !display_.HasWindowManager()) Activate();
}

// A window manager forgets all of a window that is hidden, and puts it somewhere else.
void X11Frame::TellWishes() {
  std::vector<long> states;
  auto add = [&](bool holds, const char* state) {
    if (holds) states.push_back(static_cast<long>(display_.connection_.Named(state)));
  };
  told_ = {};
  const Extent asked = DesktopPlaces(state_.extent) ? state_.extent : Extent{};
  add(isModal_, "_NET_WM_STATE_MODAL");
  add(Floats(), "_NET_WM_STATE_ABOVE");  // also those of documents, which are hidden together with the application
  add(asked.fullScreen, kFullScreen);
  add(asked.maximised, kHigh);
  add(asked.maximised, kWide);
  display_.connection_.SetNumbers(window_, display_.connection_.Named("_NET_WM_STATE"), XA_ATOM, states);
  Describe();
  SetHints();
  asked_ = NextRequest(display_.server_);
  Request(WishedBounds());
}

// ---- What the desktop does ----

void X11Frame::Placed(const XConfigureEvent& event) {
  if (!state_.shown || waits_) return;  // a hidden window is nowhere
  if (event.serial < asked_) return;    // from before the last wish, which brings another one
  // In the window manager's title bar and border the event tells the place in there, unless the window manager sent it.
  // Only then is it asked for: before, the answer would already be that of a border which has yet to find its place.
  int x = event.x, y = event.y;
  Window none;
  if (hasBorder_ && !event.send_event &&
      !XTranslateCoordinates(display_.server_, window_, display_.root_, 0, 0, &x, &y, &none))
    return;  // it has gone
  display_.connection_.KeepAwake();
  const X11Scale& scale = display_.scale_;
  const Box before = news_.value_or(bounds_);
  const Box now{scale.ToPoints(x), scale.ToPoints(y), scale.ToPoints(event.width), scale.ToPoints(event.height)};
  MoveFollowers(now.x - before.x, now.y - before.y);
  DropNewsOfBounds();
  if (now == bounds_) return;
  news_ = now;
  const bool isSized = now.width != bounds_.width || now.height != bounds_.height;
  if (isSized) sizedAt_ = Clock::Now();
  display_.Post({.kind = isSized ? Input::kSized : Input::kMoved, .frame = this});
}

void X11Frame::MoveFollowers(int dx, int dy) {
  if (!dx && !dy) return;
  for (auto& [window, each] : display_.frames_)
    if (each->owner_ == this && FollowsOwner(each->kind_)) each->SetBounds(Moved(each->bounds_, dx, dy));
}

void X11Frame::DropNewsOfBounds() {
  news_.reset();
  std::erase_if(display_.queue_, [&](const Input& waiting) {
    return waiting.frame == this && (waiting.kind == Input::kMoved || waiting.kind == Input::kSized);
  });
}

void X11Frame::Adopt(Input& input) {
  if (!news_) return;
  FollowState();  // some desktops tell the place of a maximised frame before they tell that it is one
  const Box before = std::exchange(bounds_, *std::exchange(news_, std::nullopt));
  input.moves = bounds_.x != before.x || bounds_.y != before.y;
  if (bounds_.width != before.width || bounds_.height != before.height) Resize();
  if (!state_.extent.IsNormal() || told_ != state_.extent) return;
  normal_ = sizable_ ? bounds_ : Box{bounds_.x, bounds_.y, normal_.width, normal_.height};
}

bool X11Frame::IsBeingSized() const {
  constexpr Clock::Span kStill = std::chrono::milliseconds(250);
  // Under Wayland the X server doesn't hear of a button that the desktop takes.
  if (getenv("WAYLAND_DISPLAY")) return Clock::Now() - sizedAt_ < kStill;
  Window none;
  int x, y;
  unsigned held = 0;
  XQueryPointer(display_.server_, display_.root_, &none, &none, &x, &y, &x, &y, &held);
  display_.connection_.KeepAwake();
  return held & (Button1Mask | Button2Mask | Button3Mask);
}

void X11Frame::FollowState() {
  X11Connection& connection = display_.connection_;
  const std::vector<long> iconic = connection.Numbers(window_, "WM_STATE");
  isManaged_ = !iconic.empty() && iconic[0] != WithdrawnState;
  if (!isManaged_ && waits_) return Map();
  if (!isManaged_ || waits_ || !state_.shown) return;

  const std::vector<long> states = connection.Numbers(window_, "_NET_WM_STATE");
  auto holds = [&](const char* state) {
    return std::ranges::count(states, static_cast<long>(connection.Named(state))) > 0;
  };
  // On another desktop than the one in sight a window may be iconic, and behind a tab hidden: it isn't minimised.
  const bool isMinimised = iconic[0] == IconicState && (!display_.Offers(kMinimised) || holds(kMinimised));
  if (isMinimised != std::exchange(state_.minimised, isMinimised)) {
    if (!isMinimised && std::exchange(isCollapsing_, false)) Describe();
    display_.Post({.kind = isMinimised ? Input::kCollapsed : Input::kExpanded, .frame = this});
  }

  const Extent now{.maximised = holds(kHigh) && holds(kWide), .fullScreen = holds(kFullScreen)};
  if (now == std::exchange(told_, now)) return;
  if (now == state_.extent) return void(askedAt_ = {});
  constexpr Clock::Span kPatience = std::chrono::seconds(1);
  if (Clock::Now() - askedAt_ < kPatience) return;  // on the way to what we have asked for
  const Extent before = std::exchange(state_.extent, now);
  Describe();
  SetHints();
  if (now.maximised != before.maximised)
    display_.Post({.kind = now.maximised ? Input::kMaximised : Input::kRestored, .frame = this});
}
}  // namespace qz
