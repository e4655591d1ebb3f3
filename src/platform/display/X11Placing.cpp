// Where a frame lies, how much of the screen it takes, and which lie in front. Desktops that know maximised frames and
// full screens are asked for them, and place such a frame themselves; what they tell is adopted when the application
// hears of it.
#include <algorithm>
#include <cstdlib>

// After all others.
#include "platform/display/X11Display.h"

namespace qz {
namespace {
constexpr const char *kFullScreen = "_NET_WM_STATE_FULLSCREEN", *kHigh = "_NET_WM_STATE_MAXIMIZED_VERT",
                     *kWide = "_NET_WM_STATE_MAXIMIZED_HORZ", *kModal = "_NET_WM_STATE_MODAL",
                     *kMinimised = "_NET_WM_STATE_HIDDEN";
constexpr const char* kBorder = "_NET_REQUEST_FRAME_EXTENTS";
constexpr Clock::Span kStill = std::chrono::milliseconds(250);  // then a change of size is over
}  // namespace

// ---- What the window manager knows of it ----

// Some do only what the title bar offers, and nothing for a dialog or a floating window, also when the program asks:
// then it is a document that offers all.
void X11Frame::Describe() {
  const bool isAsked = isCollapsing_ || !state_.extent.IsNormal();
  const bool isDialog = kind_ == FrameKind::kDialog || FollowsOwner(kind_);
  const char* type = Floats() && !isAsked         ? "_NET_WM_WINDOW_TYPE_UTILITY"
                     : kind_ == FrameKind::kPopup ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                     : kind_ == FrameKind::kTag   ? "_NET_WM_WINDOW_TYPE_TOOLTIP"
                     : isDialog && !isAsked       ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                                  : "_NET_WM_WINDOW_TYPE_NORMAL";
  X11Connection& connection = display_.connection_;
  connection.SetNumbers(window_, connection.Named("_NET_WM_WINDOW_TYPE"), XA_ATOM,
                        {static_cast<long>(connection.Named(type))});
  DescribeTitleBar();
}

// By the convention that most window managers took from Motif.
void X11Frame::DescribeTitleBar() {
  const bool isAsked = isCollapsing_ || !state_.extent.IsNormal();
  X11Connection& connection = display_.connection_;
  constexpr long kFunctions = 1, kDecorations = 2, kResize = 2, kMove = 4, kMinimize = 8, kMaximize = 16, kClose = 32;
  const long functions = kMove | (sizable_ || isAsked) * kResize | (offersCollapse_ || isAsked) * kMinimize |
                         (offersZoom_ || isAsked) * kMaximize | offersClose_ * kClose;
  const Atom motif = connection.Named("_MOTIF_WM_HINTS");
  connection.SetNumbers(window_, motif, motif,
                        {kFunctions | kDecorations, functions, HasTitleBar(kind_) && !fillsAlone_, 0, 0});
}

void X11Frame::SetHints() {
  auto pixels = [&](int points) { return display_.scale_.ToPixels(points); };
  const Box box = WishedBounds();
  const Extent& extent = state_.extent;
  // Window managers would hold the application to the user's limits, too.
  const Edges usual{std::min(limits_.left, box.width), std::min(limits_.top, box.height),
                    std::max(limits_.right, box.width), std::max(limits_.bottom, box.height)};
  const Edges limits = extent.fullScreen || (extent.maximised && !sizable_) ? Edges{1, 1, 32000, 32000}
                       : sizable_                                           ? usual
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
  return extent.fullScreen ? display_.Offers(kFullScreen) : extent.maximised && display_.Offers(kHigh);
}

// Where the window manager shall put it, as long as it doesn't find another place by itself.
Box X11Frame::WishedBounds() { return state_.extent.IsNormal() || DesktopPlaces(state_.extent) ? normal_ : bounds_; }

void X11Frame::SetBounds(const Box& box) {
  if (isStretched_ && state_.shown && state_.extent.IsNormal()) AskForExtent();
  SetExtent({}, box);
  Place(box);
  if (question_) AskForAnswer();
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
  if (state_.shown) wish_ = Wish::kOpen, isAwaited_ |= isSized, display_.AskLater();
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
  fillsAlone_ = false;
  if (extent.fullScreen) filled_ = place;
  if (extent.IsNormal()) normal_ = place;
  std::erase_if(display_.queue_, [&](const Input& waiting) {
    return waiting.frame == this && (waiting.kind == Input::kMaximised || waiting.kind == Input::kRestored);
  });
  if (!display_.HasWindowManager()) TellStates();  // to the next one
  if (!DesktopPlaces(before) && !DesktopPlaces(extent)) return Place(place);
  if (!state_.shown) {  // then its place is known as soon as it is
    bounds_ = place;
    return Resize();
  }
  if (!extent.IsNormal()) Describe(), SetHints();
  AskForExtent();
  if (extent.IsNormal()) Describe(), SetHints();
  if (!DesktopPlaces(extent)) Request(place);  // some remember another one, as of a frame that began in full screen
  AskForAnswer();
}

void X11Frame::AskForExtent() {
  auto ask = [&](bool wanted, const char* state, const char* other = nullptr) {
    display_.Ask(window_, "_NET_WM_STATE",
                 {wanted, static_cast<long>(display_.connection_.Named(state)),
                  other ? static_cast<long>(display_.connection_.Named(other)) : 0, 1});
  };
  const Extent& wished = state_.extent;
  if (!wished.fullScreen) ask(false, kFullScreen);                   // first: nothing else is done behind it
  if (std::exchange(isStretched_, false)) ask(false, kHigh, kWide);  // or some would turn each direction over
  ask(wished.maximised, kHigh, kWide);
  if (wished.fullScreen) ask(true, kFullScreen);
  isWished_ = true;
  question_ = question_.value_or(None);
}

// Window managers answer in turn how wide a border they would give a window: then they have heard all that came before.
void X11Frame::AskForAnswer() {
  EndQuestion();
  if (told_ != state_.extent && display_.HasWindowManager()) question_ = None;
  if (!display_.Offers(kBorder)) return;
  XSetWindowAttributes attributes{};
  attributes.event_mask = PropertyChangeMask;
  question_ =
      XCreateWindow(display_.server_, display_.root_, 0, 0, 1, 1, 0, 0, InputOnly, nullptr, CWEventMask, &attributes);
  display_.Ask(*question_, kBorder, {});
}

void X11Frame::EndQuestion() {
  if (question_.value_or(None)) XDestroyWindow(display_.server_, *question_);
  question_.reset();
}

void X11Frame::Collapse(bool collapsed) {
  if (collapsed) {
    isCollapsing_ = true, isSentAway_ = display_.active_ == this;
    Describe();
    XIconifyWindow(display_.server_, window_, DefaultScreen(display_.server_));
  } else if (state_.shown) {
    XMapWindow(display_.server_, window_);
    Raise(true);
  }
}

void X11Frame::Map() {
  waits_ = isManaged_ && display_.HasWindowManager();
  isSeen_ = false, isAwaited_ = true;
  if (waits_) return;  // FollowState hears when it has let the window go
  if (kind_ < FrameKind::kPopup) TellWishes(), TellUser();
  mapped_ = NextRequest(display_.server_);
  XMapRaised(display_.server_, window_);
  if (kind_ < FrameKind::kPopup) display_.AnswerLauncher();
  if (!state_.extent.IsNormal()) isWished_ = true, AskForAnswer();
  if (isModal_ && display_.IsUserElsewhere())
    display_.Ask(window_, "_NET_WM_STATE", {1, static_cast<long>(display_.connection_.Named(kModal)), 0, 1});
  if (Floats()) display_.RaiseModals();
  if (!CanBeActive()) return;
  if (display_.IsUserElsewhere()) StayBehind();
  if (!display_.HasWindowManager()) return Activate();
  // Some leave the keys where they are when a window that is over everything covers the new one, or when the user has
  // come back by a drop alone.
  if (!display_.IsUserElsewhere() && (display_.hasLeft_ || display_.HasGlobalFloating())) Raise(true);
}

// As a window manager reads it when it takes charge of the window.
void X11Frame::TellStates() {
  std::vector<long> states;
  auto add = [&](bool holds, const char* state) {
    if (holds) states.push_back(static_cast<long>(display_.connection_.Named(state)));
  };
  add(isModal_ && !display_.IsUserElsewhere(), kModal);  // some give it the keys whatever it asks
  add(state_.extent.fullScreen, kFullScreen);
  add(state_.extent.maximised, kHigh);
  add(state_.extent.maximised, kWide);
  display_.connection_.SetNumbers(window_, display_.connection_.Named("_NET_WM_STATE"), XA_ATOM, states);
}

// A window manager forgets all of a window that is hidden, and puts it somewhere else.
void X11Frame::TellWishes() {
  told_ = {}, isStretched_ = false;
  TellStates();
  Describe();
  SetHints();
  asked_ = NextRequest(display_.server_);
  Request(WishedBounds());
}

// ---- Which lie in front, and who has the keys ----

bool X11Display::IsUserElsewhere() {
  if (!hasLeft_ || hasClicked_) return false;
  const auto isOpen = [](const auto& each) {
    return each.second->isManaged_ && each.second->CanBeActive() && !each.second->state_.minimised;
  };
  if (std::ranges::any_of(frames_, isOpen)) return true;
  // He may have minimised them and see nothing else, either.
  const std::vector<long> active = connection_.Numbers(root_, "_NET_ACTIVE_WINDOW");
  return !active.empty() && active[0] && !FrameOf(static_cast<Window>(active[0]));
}

// A new window gets the keys, unless the user has gone on to something else. Then it stays with the others of ours,
// too, on whatever desktop they are.
void X11Frame::TellUser() {
  X11Connection& connection = display_.connection_;
  const Atom userTime = connection.Named("_NET_WM_USER_TIME");
  XDeleteProperty(display_.server_, window_, userTime);
  if (const std::string& launch = display_.launchID_; !launch.empty())
    connection.SetBytes(window_, connection.Named("_NET_STARTUP_ID"), connection.Named("UTF8_STRING"), launch);
  const bool isElsewhere = display_.IsUserElsewhere();
  if (isElsewhere || (!display_.active_ && display_.lastTime_))
    connection.SetNumbers(window_, userTime, XA_CARDINAL,
                          {isElsewhere ? 0 : static_cast<long>(display_.lastTime_)});  // 0 asks for no keys
  if (!isElsewhere) return;
  const Atom desktop = connection.Named("_NET_WM_DESKTOP");
  for (auto& [window, each] : display_.frames_) {
    const std::vector<long> its = each->CanBeActive() ? connection.Numbers(window, desktop) : std::vector<long>();
    if (!its.empty()) return connection.SetNumbers(window_, desktop, XA_CARDINAL, its);
  }
}

// Who asks for no keys may still be shown over the window that has them.
void X11Frame::StayBehind() {
  const std::vector<long> active = display_.connection_.Numbers(display_.root_, "_NET_ACTIVE_WINDOW");
  if (active.empty() || !active[0]) return;
  XWindowChanges place{};
  place.sibling = static_cast<Window>(active[0]);
  place.stack_mode = Below;
  XReconfigureWMWindow(display_.server_, window_, DefaultScreen(display_.server_), CWSibling | CWStackMode, &place);
}

// Window managers keep floating frames and dialogs over the documents, but each in front that came there last. Over
// everything lies none while a modal frame is shown, which would have to lie there, too: in front of other programs.
void X11Display::NoteModal(X11Frame* frame) {
  std::erase(modals_, frame);
  if (frame->state_.shown) modals_.push_back(frame);
  for (auto& [window, each] : frames_) each->LieOverEverything();
}

void X11Frame::LieOverEverything() {
  if (kind_ != FrameKind::kGlobalFloating || !isManaged_ || !state_.shown) return;
  const auto above = static_cast<long>(display_.connection_.Named("_NET_WM_STATE_ABOVE"));
  display_.Ask(window_, "_NET_WM_STATE", {display_.modals_.empty() && !owner_, above, 0, 1});
}

bool X11Display::HasGlobalFloating() const {
  return std::ranges::any_of(frames_, [](const auto& each) {
    return each.second->kind_ == FrameKind::kGlobalFloating && each.second->state_.shown;
  });
}

void X11Display::RaiseModals() {
  if (!active_) return;  // nor over what the user has gone to
  for (X11Frame* each : modals_) each->Raise(false);
}

// A floating frame is offered them: the user has clicked it, which brings it to the front, or the active frame has
// closed and the window manager takes this one for the next.
void X11Display::RefuseKeys(Time time) {
  RaiseModals();
  if (active_ || hasLeft_) return;
  const X11Frame* next = nullptr;
  for (auto& [window, each] : frames_)
    if (each->CanBeActive() && each->state_.shown && !each->state_.minimised &&
        (!next || each->activatedAt_ >= next->activatedAt_))
      next = each;
  if (next) XSetInputFocus(server_, next->window_, RevertToParent, time);
}

// ---- What the desktop does ----

void X11Frame::Placed(const XConfigureEvent& event) {
  if (!state_.shown || waits_) return;  // a hidden window is nowhere
  if (event.serial < asked_) return;    // from before the last wish, which brings another one
  wish_ = Wish::kKnown;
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
  if (now == bounds_) return DropNewsOfBounds();
  const bool isSized = now.width != bounds_.width || now.height != bounds_.height;
  if (isSized) sizedAt_ = Clock::Now();
  news_ = now;
  TellBounds();
}

bool X11Frame::IsAnsweredInTurn() { return display_.Offers(kBorder) || (!display_.HasWindowManager() && !hasBorder_); }

// Some window managers refuse a place or a size in silence. Others are only busy: those that answer questions have
// heard the wish when they do.
void X11Frame::AskForPlace() {
  if (wish_ == Wish::kOpen) {
    wish_ = Wish::kAsked;
    if (!question_ && display_.Offers(kBorder)) AskForAnswer();
  }
  if (wish_ == Wish::kKnown || question_.value_or(None)) return;  // TakeAnswer comes back to it
  wish_ = Wish::kKnown;
  XConfigureEvent now{};
  now.serial = asked_;
  now.send_event = True;  // its place is the one on the screen
  XWindowAttributes its;
  Window none;
  if (XGetWindowAttributes(display_.server_, window_, &its) &&
      XTranslateCoordinates(display_.server_, window_, display_.root_, 0, 0, &now.x, &now.y, &none))
    now.width = its.width, now.height = its.height, Placed(now);
  display_.connection_.KeepAwake();
}

// Once they are the last ones, as far as the desktop answers. They come before what is told of a frame that lies there.
void X11Frame::TellBounds() {
  if (!news_ || question_.value_or(None)) return;
  const bool isSized = news_->width != bounds_.width || news_->height != bounds_.height;
  const Input::Kind kind = isSized ? Input::kSized : Input::kMoved;
  const auto waiting = std::ranges::find_if(display_.queue_, [&](const Input& each) { return IsNewsOfBounds(each); });
  if (waiting == display_.queue_.end()) return display_.Post({.kind = kind, .frame = this});
  waiting->kind = kind;
}

bool X11Frame::IsNewsOfBounds(const Input& input) const {
  return input.frame == this && (input.kind == Input::kMoved || input.kind == Input::kSized);
}

void X11Frame::MoveFollowers(int dx, int dy) {
  if (!dx && !dy) return;
  for (auto& [window, each] : display_.frames_)
    if (each->owner_ == this && FollowsOwner(each->kind_)) each->SetBounds(Moved(each->bounds_, dx, dy));
}

void X11Frame::DropNewsOfBounds() {
  news_.reset();
  std::erase_if(display_.queue_, [&](const Input& waiting) { return IsNewsOfBounds(waiting); });
}

bool X11Frame::Adopt(Input& input) {
  if (!news_) return true;
  FollowState();  // some desktops tell the place of a maximised frame before they tell that it is one
  if (!news_ || question_.value_or(None)) return false;
  const Box before = std::exchange(bounds_, *std::exchange(news_, std::nullopt));
  input.moves = bounds_.x != before.x || bounds_.y != before.y;
  if (bounds_.width != before.width || bounds_.height != before.height) Resize();
  if (state_.extent.IsNormal() && told_ == state_.extent && !isStretched_) NoteNormalBounds();
  return true;
}

bool X11Frame::IsBeingSized() const {
  // Under Wayland the X server doesn't hear of a button that the desktop takes.
  if (getenv("WAYLAND_DISPLAY")) return Clock::Now() - sizedAt_ < kStill;
  Window none;
  int x, y;
  unsigned held = 0;
  XQueryPointer(display_.server_, display_.root_, &none, &none, &x, &y, &x, &y, &held);
  display_.connection_.KeepAwake();
  if (held & (Button1Mask | Button2Mask | Button3Mask)) heldAt_ = Clock::Now();
  return Clock::Now() - heldAt_ < kStill;  // some tell the last size only after the button has come up
}

void X11Frame::FollowState(bool isAnswer) {
  X11Connection& connection = display_.connection_;
  const std::vector<long> iconic = connection.Numbers(window_, "WM_STATE");
  const bool wasManaged = std::exchange(isManaged_, !iconic.empty() && iconic[0] != WithdrawnState);
  if (!isManaged_ && waits_) return Map();
  if (isManaged_ && !state_.shown) XWithdrawWindow(display_.server_, window_, DefaultScreen(display_.server_));
  if (!isManaged_ || waits_ || !state_.shown) return;
  if (!wasManaged) LieOverEverything();  // not before: some refuse the keys to all that comes at the same time below it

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

  const Extent& known = state_.extent;
  const bool wasStretched = std::exchange(isStretched_, holds(kHigh) != holds(kWide));
  told_ = {.maximised = holds(kHigh) && holds(kWide), .fullScreen = holds(kFullScreen)};
  if (isAnswer && isWished_ && known.fullScreen && !told_.fullScreen && kind_ != FrameKind::kDocument) {
    fillsAlone_ = true;  // some refuse that to all but documents
    Describe();
    Request(filled_);
  }
  if (!display_.Offers(kFullScreen) || fillsAlone_) told_.fullScreen = known.fullScreen;
  // Some forget it while the frame fills the screen, and remember it afterwards.
  if (!display_.Offers(kHigh) || told_.fullScreen) told_.maximised = known.maximised;
  if (isStretched_ && !wasStretched && !question_ && known.IsNormal()) KeepNormalBounds();
  if (question_ && (*question_ || told_ != known)) return;  // it hasn't come to our last wish
  question_.reset();
  if (told_ == known) return;
  if (!isAnswer) {
    isWished_ = false;
    AskForAnswer();
    if (*question_) return;
    question_.reset();
  }
  AdoptExtent();
}

void X11Frame::AdoptExtent() {
  X11Connection& connection = display_.connection_;
  const bool isTold = told_.maximised != state_.extent.maximised;
  // A handler shall find the frame at its new place, which some tell late. What was refused has no other.
  XEvent event;
  if (isTold && !isWished_ && Clock::Now() - sizedAt_ >= kStill)
    if (connection.WaitFor(ConfigureNotify, window_, event)) Placed(event.xconfigure);
  connection.KeepAwake();
  TellBounds();
  if (state_.extent.IsNormal()) KeepNormalBounds();
  state_.extent = told_;
  if (told_.IsNormal() && !isStretched_ && !news_) NoteNormalBounds();
  Describe();
  SetHints();
  if (isTold) display_.Post({.kind = told_.maximised ? Input::kMaximised : Input::kRestored, .frame = this});
}

void X11Frame::TakeAnswer() {
  EndQuestion();
  if (wish_ == Wish::kAsked) AskForPlace();
  FollowState(true);
  TellBounds();
}

void X11Frame::NoteNormalBounds() {
  earlier_ = normal_;
  normal_ = sizable_ ? bounds_ : Box{bounds_.x, bounds_.y, normal_.width, normal_.height};
}

// Some tell the size first, which then passed for that of a normal frame.
void X11Frame::KeepNormalBounds() {
  if (!news_ && normal_ == bounds_ && Clock::Now() - sizedAt_ < kStill) normal_ = earlier_;
}

// Nobody else takes back what it has told of the frame. It has given all of its windows to the screen again.
void X11Frame::LoseManager() {
  EndQuestion();
  TellBounds();
  isManaged_ = false;
  if (!state_.shown || waits_) XDeleteProperty(display_.server_, window_, display_.connection_.Named("WM_STATE"));
  if (waits_) return Map();
  if (!state_.shown) return;
  isCollapsing_ = false;
  if (std::exchange(state_.minimised, false)) display_.Post({.kind = Input::kExpanded, .frame = this});
  if (!state_.extent.IsNormal()) Request(bounds_);
}
}  // namespace qz
