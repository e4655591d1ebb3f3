// The display of a desktop, through Xlib. Frames draw in memory that the X server shares; where it can't, as from
// another machine, their pixels are sent.
//
// Window managers differ. Frames say what they are and what they wish, and live with what becomes of it. Without a
// window manager, a click activates a frame and raises it.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>

#include "platform/display/Display.h"
#include "platform/display/X11Clipboard.h"
#include "platform/display/X11Connection.h"
#include "platform/display/X11Image.h"
#include "platform/display/X11Keyboard.h"

// After all others.
#include <X11/Xresource.h>
#include <X11/cursorfont.h>
#include <X11/extensions/Xrender.h>

namespace qz {
namespace {
using Server = ::Display;

// ---- The display ----

class X11Frame;

// Collect reads the server's events and Handle turns them into Inputs in queue_, while Deliver
// fills in what an Input still lacks, such as its frame. X counts in pixels, and Boxes and Inputs
// count in points of scale_ pixels each, so each call to Xlib multiplies and each event divides.
class X11Display : public Display {
 public:
  X11Display(Server* server, Visual* visual);
  ~X11Display() override;

  std::unique_ptr<Frame> MakeFrame(const FrameSpec& spec) override;
  std::vector<Screen> Screens() override;
  int Scale() const override { return scale_; }
  bool IsAttended() const override { return !connection_.IsLost(); }
  Pointer Mouse() override;

  // Another program may have taken the clipboard over: Collect hears of it.
  void SetClipboard(ClipboardData data) override { clipboard_.Set(std::move(data)); }
  std::vector<std::string> ClipboardTypes() override { return CollectEarly(), clipboard_.Types(); }
  std::optional<std::string> Clipboard(const std::string& type) override {
    return CollectEarly(), clipboard_.Get(type);
  }
  void Beep() override { XBell(server_, 0); }
  Surface Snapshot() override;

 protected:
  void Collect() override;
  bool Deliver(Input& input) override;
  void ShowPointer() override;

 private:
  friend class X11Frame;
  void Handle(XEvent& event);
  void HandleButton(const XButtonEvent& event, X11Frame* frame);
  void ReleaseButtons(const X11Frame* frame);
  void AddMove(X11Frame* frame, int x, int y, unsigned state, Time time);
  Input MakeInput(Input::Kind kind, X11Frame* frame, int x, int y, unsigned state, Time time);
  Clock::Span ToClock(Time time);

  // Window managers that follow the EWMH set this property on the root window. One that doesn't
  // counts as none, and frames then raise and focus themselves.
  bool HasWindowManager() { return !connection_.Numbers(root_, "_NET_SUPPORTING_WM_CHECK").empty(); }
  X11Frame* FrameOf(Window window) const;
  X11Frame* FrameAt(int x, int y);
  void GrabPointer();

  // This must stay the first member: root_, keyboard_ and clipboard_ are initialized from it, in
  // the order of declaration, and it is destroyed after them.
  X11Connection connection_;
  Server* const server_;
  const Window root_;
  X11Keyboard keyboard_{connection_};
  X11Clipboard clipboard_{connection_};
  Visual* visual_;
  Colormap colors_;
  GC context_;
  Cursor cursor_ = 0;
  int scale_ = 1;
  // Frames enter themselves in their constructor and leave in their destructor, so a pointer found
  // here is that of a living frame. The display must outlive its frames, which hold a reference to
  // it.
  std::map<Window, X11Frame*> frames_;
  std::vector<X11Frame*> popups_;      // that are shown, the newest last
  const X11Frame* entered_ = nullptr;  // by the mouse
  std::vector<Input> presses_;         // of the buttons that are down; their frame hears of the release
  Time lastTime_ = CurrentTime;        // of what the user did
  std::optional<Clock::Span> epoch_;   // of the server's time
};

// A window can move or grow before the application knows. Placed records that in real_ and posts
// an Input, and only when Deliver passes this on does Adopt bring bounds_ and the image up to
// date. Until then, the application draws with the size it knows.
class X11Frame : public Frame {
 public:
  X11Frame(X11Display& display, const FrameSpec& spec);
  ~X11Frame() override;

  cairo_surface_t* Pixels() override { return image_->Pixels(); }
  void Present(const cairo_region_t* changed) override;
  Box Bounds() const override { return bounds_; }
  Edges Border() const override;
  void SetBounds(const Box& box) override;
  void SetSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) override;
  void SetTitle(const std::string& title) override;
  void Show(bool shown) override;
  void Raise(bool activate) override;
  void Lower() override { XLowerWindow(display_.server_, window_); }
  void Collapse(bool collapsed) override;

  bool CanBeActive() const {
    return kind_ != FrameKind::kPopup && kind_ != FrameKind::kFloating && kind_ != FrameKind::kGlobalFloating;
  }
  void Activate();                                // without a window manager
  void Put(int x, int y, int width, int height);  // in points
  void Placed(const XConfigureEvent& event);
  void Adopt();             // where the window is by now
  void DropNewsOfBounds();  // that waits
  void CheckCollapsed();

 private:
  friend class X11Display;
  void SetHints();
  void Resize();

  X11Display& display_;
  const FrameKind kind_;
  const bool sizable_;
  Box bounds_, real_;  // as the application knows them, and as they are
  // As sizes, not edges: left and top hold the least width and height, right and bottom the
  // greatest.
  Edges limits_{1, 1, 32000, 32000};
  Window window_;
  unsigned long asked_ = 0;  // the request that placed it last
  std::unique_ptr<X11Image> image_;
  bool shown_ = false, collapsed_ = false;
};

// ---- Frames ----

X11Frame::X11Frame(X11Display& display, const FrameSpec& spec)
    : display_(display), kind_(spec.kind), sizable_(spec.sizable), bounds_(spec.bounds), real_(spec.bounds) {
  Server* server = display_.server_;
  int scale = display_.scale_;
  XSetWindowAttributes attributes{};
  attributes.colormap = display_.colors_;
  attributes.bit_gravity = NorthWestGravity;  // what fits stays when the size changes
  // The window manager leaves such a window alone: it gets no title bar and appears just where it
  // was put.
  attributes.override_redirect = kind_ == FrameKind::kPopup;
  attributes.event_mask = ExposureMask | StructureNotifyMask | PropertyChangeMask | FocusChangeMask | ButtonPressMask |
                          ButtonReleaseMask | PointerMotionMask | KeyPressMask | KeyReleaseMask | EnterWindowMask |
                          LeaveWindowMask;
  // X refuses windows without width or height, hence the 1. The border pixel, 0 here, and the
  // colormap are given because a window whose depth or visual differs from its parent's can't
  // inherit them: the server would answer BadMatch.
  window_ =
      XCreateWindow(server, display_.root_, bounds_.x * scale, bounds_.y * scale, std::max(bounds_.width, 1) * scale,
                    std::max(bounds_.height, 1) * scale, 0, 24, InputOutput, display_.visual_,
                    CWColormap | CWBitGravity | CWOverrideRedirect | CWEventMask | CWBorderPixel, &attributes);
  display_.frames_[window_] = this;
  XDefineCursor(server, window_, display_.cursor_);
  // Makes the first image. There is no earlier one to copy from yet.
  Resize();
  auto named = [&](const char* name) { return display_.connection_.Named(name); };
  // With WM_DELETE_WINDOW, the close box sends a message, which Handle turns into kCloseBox.
  // Without it, a window manager may cut the whole connection instead.
  Atom protocols[] = {named("WM_DELETE_WINDOW"), named("_NET_WM_PING")};
  XSetWMProtocols(server, window_, protocols, std::size(protocols));
  XClassHint itsClass{program_invocation_short_name, program_invocation_short_name};
  XSetClassHint(server, window_, &itsClass);
  XWMHints hints{};
  hints.flags = InputHint | WindowGroupHint | StateHint;
  // Tells the window manager not to give the keyboard to popups and floating frames.
  hints.input = CanBeActive();
  hints.window_group = display_.connection_.helper;
  hints.initial_state = NormalState;
  XSetWMHints(server, window_, &hints);

  bool isFloating = kind_ == FrameKind::kFloating || kind_ == FrameKind::kGlobalFloating;
  // The first match counts: a popup with an owner is still a popup menu, and an owner makes a
  // dialog of any kind that is neither floating nor a popup.
  const char* type = isFloating                    ? "_NET_WM_WINDOW_TYPE_UTILITY"
                     : kind_ == FrameKind::kPopup  ? "_NET_WM_WINDOW_TYPE_POPUP_MENU"
                     : spec.owner                  ? "_NET_WM_WINDOW_TYPE_DIALOG"
                     : kind_ == FrameKind::kDialog ? "_NET_WM_WINDOW_TYPE_DIALOG"
                                                   : "_NET_WM_WINDOW_TYPE_NORMAL";
  display_.connection_.SetNumbers(window_, named("_NET_WM_WINDOW_TYPE"), XA_ATOM, {static_cast<long>(named(type))});
  // Window managers read this when the window is mapped, so it must be set before Show.
  if (kind_ == FrameKind::kGlobalFloating)
    display_.connection_.SetNumbers(window_, named("_NET_WM_STATE"), XA_ATOM,
                                    {static_cast<long>(named("_NET_WM_STATE_ABOVE"))});
  // A window that is transient for the root belongs to its whole group by convention, so floating
  // frames stay with all windows that share the window_group set above.
  if (isFloating || spec.owner)
    XSetTransientForHint(server, window_, isFloating ? display_.root_ : static_cast<X11Frame*>(spec.owner)->window_);

  // What the title bar offers, by the convention that most window managers took from Motif.
  constexpr long kFunctions = 1, kDecorations = 2, kResize = 2, kMove = 4, kMinimize = 8, kMaximize = 16, kClose = 32;
  // Each bool counts as 0 or 1. A sizable frame with only a close box gets 4 + 2 + 32 = 38.
  long functions =
      kMove | sizable_ * kResize | spec.collapseBox * kMinimize | spec.zoomBox * kMaximize | spec.closeBox * kClose;
  Atom motif = named("_MOTIF_WM_HINTS");
  // The numbers are flags, functions, decorations, input mode and status. As decorations, 1 asks
  // for all of them and 0 for none.
  display_.connection_.SetNumbers(window_, motif, motif,
                                  {kFunctions | kDecorations, functions, HasTitleBar(kind_), 0, 0});
  SetHints();
  SetTitle(spec.title);
}

// The order matters. Show(false) takes a popup off popups_ and passes the grab on while the window
// still exists. ReleaseButtons posts Inputs that name this frame, so Forget comes after it. Once
// the window has left frames_, its last events find no frame and are dropped.
X11Frame::~X11Frame() {
  Show(false);
  display_.ReleaseButtons(this);
  display_.Forget(this);
  display_.frames_.erase(window_);
  if (display_.entered_ == this) display_.entered_ = nullptr;
  display_.keyboard_.Forget(window_);
  image_.reset();
  XDestroyWindow(display_.server_, window_);
}

// Needs bounds_ to be set already. The old pixels are copied so that the frame has something to
// show until it is drawn anew. Pixels returns another surface from here on, so callers mustn't
// keep the former one.
void X11Frame::Resize() {
  auto image = std::make_unique<X11Image>(display_.connection_, display_.visual_, bounds_.width, bounds_.height,
                                          display_.scale_);
  if (image_) CopyPixels(Pixels(), image->Pixels(), nullptr);
  image_ = std::move(image);
}

// A frame that isn't sizable gets its own size as both limits: 300 by 200 points at a scale of 2
// means at least and at most 600 by 400 pixels. So the hints must follow each new size that the
// application sets.
void X11Frame::SetHints() {
  int scale = display_.scale_;
  XSizeHints hints{};
  hints.flags = USPosition | PPosition | PSize | PMinSize | PMaxSize | PWinGravity;
  hints.x = bounds_.x * scale, hints.y = bounds_.y * scale;
  hints.width = bounds_.width * scale, hints.height = bounds_.height * scale;
  hints.min_width = (sizable_ ? limits_.left : bounds_.width) * scale;
  hints.min_height = (sizable_ ? limits_.top : bounds_.height) * scale;
  hints.max_width = (sizable_ ? limits_.right : bounds_.width) * scale;
  hints.max_height = (sizable_ ? limits_.bottom : bounds_.height) * scale;
  hints.win_gravity = StaticGravity;  // the place is the content's, not the title bar's
  XSetWMNormalHints(display_.server_, window_, &hints);
}

void X11Frame::SetSizeLimits(int minWidth, int minHeight, int maxWidth, int maxHeight) {
  limits_ = {minWidth, minHeight, maxWidth, maxHeight};
  SetHints();
}

// The title is set twice: WM_NAME is for older window managers, _NET_WM_NAME is always UTF-8 and
// takes precedence in newer ones. The null pointers leave the size, state and class hints as they
// were set elsewhere.
void X11Frame::SetTitle(const std::string& title) {
  Xutf8SetWMProperties(display_.server_, window_, title.c_str(), title.c_str(), nullptr, 0, nullptr, nullptr, nullptr);
  X11Connection& connection = display_.connection_;
  connection.SetBytes(window_, connection.Named("_NET_WM_NAME"), connection.Named("UTF8_STRING"), title);
}

void X11Frame::Put(int x, int y, int width, int height) {
  int scale = display_.scale_;
  image_->Put(window_, display_.context_, x * scale, y * scale, width * scale, height * scale);
}

// Null means the whole frame. The flush makes cairo finish its drawing in memory before the server
// reads it.
void X11Frame::Present(const cairo_region_t* changed) {
  cairo_surface_flush(Pixels());
  if (!changed) Put(0, 0, bounds_.width, bounds_.height);
  ForEachBox(changed, [&](const auto& box) { Put(box.x, box.y, box.width, box.height); });
  XSync(display_.server_, False);  // the server reads our memory, which the caller may change next
  display_.connection_.KeepAwake();
}

// The property lists left, right, top, bottom, while Edges takes left, top, right, bottom: 1, 1,
// 24, 1 becomes {1, 24, 1, 1} at a scale of 1. It is empty until a window manager has set it, and
// then the border counts as nothing.
Edges X11Frame::Border() const {
  std::vector<long> sides = display_.connection_.Numbers(window_, "_NET_FRAME_EXTENTS");
  if (sides.size() < 4) return {};
  auto points = [&](long pixels) { return static_cast<int>(pixels) / display_.scale_; };
  return {points(sides[0]), points(sides[2]), points(sides[1]), points(sides[3])};
}

// The application's wish holds at once, so news of earlier places is dropped. The hints go first,
// or a window manager could hold a frame of fixed size to its old one. If it places the window
// otherwise, Placed hears of it.
void X11Frame::SetBounds(const Box& box) {
  bool isSized = box.width != bounds_.width || box.height != bounds_.height;
  bounds_ = real_ = box;
  DropNewsOfBounds();
  SetHints();
  int scale = display_.scale_;
  // This must directly precede XMoveResizeWindow, so that it is the number of that very request.
  // Any request in between would make asked_ too low, and Placed would take old events for new
  // ones.
  asked_ = NextRequest(display_.server_);
  XMoveResizeWindow(display_.server_, window_, box.x * scale, box.y * scale, std::max(box.width, 1) * scale,
                    std::max(box.height, 1) * scale);
  if (isSized) Resize();
}

void X11Frame::Placed(const XConfigureEvent& event) {
  // An event's serial is that of the last request the server had handled. If asked_ is 120, an
  // event with 118 tells of the time before and one with 120 counts.
  if (event.serial < asked_) return;  // from before the last SetBounds, which brings another one
  int scale = display_.scale_, x = 0, y = 0;
  Window none;
  // The event's own position is relative to the parent, which is often a window of the window
  // manager's, so the server is asked where the content's corner lies on the root window.
  if (!XTranslateCoordinates(display_.server_, window_, display_.root_, 0, 0, &x, &y, &none)) return;  // it has gone
  display_.connection_.KeepAwake();
  real_ = {x / scale, y / scale, event.width / scale, event.height / scale};
  // At most one such Input waits per frame, however many steps a drag brings, and none if the
  // window is back where the application believes it to be.
  DropNewsOfBounds();
  if (real_ == bounds_) return;
  bool isSized = real_.width != bounds_.width || real_.height != bounds_.height;
  display_.Post({.kind = isSized ? Input::kSized : Input::kMoved, .frame = this});
}

void X11Frame::DropNewsOfBounds() {
  std::erase_if(display_.queue_, [&](const Input& waiting) {
    return waiting.frame == this && (waiting.kind == Input::kMoved || waiting.kind == Input::kSized);
  });
}

// Deliver calls this just before the application hears of the change, so bounds_ and the image
// change together and not while it is drawing.
void X11Frame::Adopt() {
  bool isSized = real_.width != bounds_.width || real_.height != bounds_.height;
  bounds_ = real_;
  if (isSized) Resize();
}

void X11Frame::Show(bool shown) {
  if (shown == shown_) return;
  shown_ = shown;
  Server* server = display_.server_;
  if (!shown) {
    // Unlike a plain unmap, this also tells the window manager by a message, so that it lets go of
    // a window that is collapsed and thus already unmapped.
    XWithdrawWindow(server, window_, DefaultScreen(server));
  } else {
    XMapRaised(server, window_);
    // Only after mapping: X refuses the focus to a window that can't be seen.
    if (CanBeActive() && !display_.HasWindowManager()) Activate();
  }
  if (kind_ != FrameKind::kPopup) return;
  // The list must change before GrabPointer reads it. When the newest popup closes, the grab goes
  // to the one below it.
  std::erase(display_.popups_, this);
  if (shown) display_.popups_.push_back(this);
  display_.GrabPointer();
}

void X11Frame::Activate() {
  XRaiseWindow(display_.server_, window_);
  XSetInputFocus(display_.server_, window_, RevertToPointerRoot, CurrentTime);
}

// With a window manager, activation is a request sent to the root window, which it may turn down.
// The time of the user's last action lets it see whether the wish is older than what the user did
// elsewhere.
void X11Frame::Raise(bool activate) {
  XRaiseWindow(display_.server_, window_);
  if (!activate || !CanBeActive()) return;
  if (!display_.HasWindowManager()) return Activate();
  XEvent wish{};
  wish.xclient.type = ClientMessage;
  wish.xclient.window = window_;
  wish.xclient.message_type = display_.connection_.Named("_NET_ACTIVE_WINDOW");
  wish.xclient.format = 32;
  wish.xclient.data.l[0] = 1;  // from an application
  wish.xclient.data.l[1] = static_cast<long>(display_.lastTime_);
  XSendEvent(display_.server_, display_.root_, False, SubstructureNotifyMask | SubstructureRedirectMask, &wish);
}

void X11Frame::Collapse(bool collapsed) {
  if (collapsed) {
    XIconifyWindow(display_.server_, window_, DefaultScreen(display_.server_));
  } else if (shown_) {
    // Mapping is how a program asks for a collapsed window back. It happens only for a frame that
    // should be shown, as it would otherwise bring a hidden one up.
    XMapWindow(display_.server_, window_);
    Raise(true);
  }
}

// The window manager keeps this property. Since only a change against collapsed_ is posted,
// writing the same state again has no effect. Any state but IconicState counts as expanded.
void X11Frame::CheckCollapsed() {
  std::vector<long> state = display_.connection_.Numbers(window_, "WM_STATE");
  if (state.empty() || (state[0] == IconicState) == collapsed_) return;
  collapsed_ = !collapsed_;
  display_.Post({.kind = collapsed_ ? Input::kCollapsed : Input::kExpanded, .frame = this});
}

// ---- Opening and closing ----

X11Display::X11Display(Server* server, Visual* visual)
    : connection_(server),
      server_(server),
      root_(connection_.root),
      visual_(visual),
      colors_(XCreateColormap(server, root_, visual, AllocNone)) {
  // A graphics context works only with drawables of the depth it was made for. Frames are 24 deep,
  // but the root window needn't be, so a pixmap of that depth stands in for them and can go at
  // once.
  Pixmap sample = XCreatePixmap(server, root_, 1, 1, 24);
  context_ = XCreateGC(server, sample, 0, nullptr);
  XFreePixmap(server, sample);
  XSetGraphicsExposures(server, context_, False);
  // 96 dpi is a scale of 1. Division drops the rest, so 144 still gives 1 and 192 gives 2. Text
  // that isn't a number gives 0, which the clamp lifts to 1.
  if (const char* dpi = XGetDefault(server, "Xft", "dpi")) scale_ = std::clamp(atoi(dpi) / 96, 1, 4);
  ToClock(connection_.Now());
  ShowPointer();
}

// Runs before the members are destroyed, so connection_ is still there.
X11Display::~X11Display() { XFreeGC(server_, context_); }

std::unique_ptr<Frame> X11Display::MakeFrame(const FrameSpec& spec) { return std::make_unique<X11Frame>(*this, spec); }

// ---- Events ----

void X11Display::Collect() {
  while (!connection_.IsLost() && XPending(server_)) {
    XEvent event;
    XNextEvent(server_, &event);
    // The connection can break within XNextEvent, and the event then means nothing, so this is
    // checked again. XFilterEvent lets an input method keep keys that it is still composing into a
    // character.
    if (!connection_.IsLost() && !XFilterEvent(&event, None)) Handle(event);
  }
  static bool hasEnded = false;
  if (!connection_.IsLost() || std::exchange(hasEnded, true)) return;  // the end may still ask for input
  fputs("The X server has gone, and this program's windows with it.\n", stderr);
  exit(EXIT_FAILURE);
}

X11Frame* X11Display::FrameOf(Window window) const {
  auto found = frames_.find(window);
  return found == frames_.end() ? nullptr : found->second;
}

Clock::Span X11Display::ToClock(Time time) {
  if (time == CurrentTime) return Clock::Now();
  // Its milliseconds have an epoch of their own. The event that came through fastest tells best where that lies.
  Clock::Span since = std::chrono::milliseconds(static_cast<uint32_t>(time)), epoch = Clock::Now() - since;
  // The server's 32 bits of milliseconds start over after about 49.7 days. The computed epoch then
  // leaps ahead by as much, far more than any delay of an event, and must be taken although it is
  // later.
  bool hasStartedOver = epoch_ && epoch - *epoch_ > std::chrono::hours(24);
  // A delay makes the epoch look later, so the earliest wins. Time 5000 arriving at 105020 gives
  // 100020, then 6000 arriving at 106003 gives 100003, which stays. A later event of time 7000
  // becomes 107003, however late it arrives.
  if (!epoch_ || epoch < *epoch_ || hasStartedOver) epoch_ = epoch;
  return *epoch_ + since;
}

// X reports the modifiers from just before the event, so the press of Shift itself comes without
// kShift here.
uint32_t ToHeld(unsigned state) {
  static constexpr std::pair<unsigned, uint32_t> kMasks[] = {{ShiftMask, Input::kShift},
                                                             {ControlMask, Input::kControl},
                                                             {Mod1Mask, Input::kAlt},
                                                             {Mod4Mask, Input::kSuper},
                                                             {LockMask, Input::kCapsLock}};
  uint32_t held = 0;
  for (auto& [mask, modifier] : kMasks)
    if (state & mask) held |= modifier;
  return held;
}

// Takes pixels on the root window and gives points on the screen, not in the frame. As it notes
// the time for Raise, it is meant for events that come from the user.
Input X11Display::MakeInput(Input::Kind kind, X11Frame* frame, int x, int y, unsigned state, Time time) {
  lastTime_ = time;
  return {.kind = kind, .frame = frame, .x = x / scale_, .y = y / scale_, .held = ToHeld(state), .time = ToClock(time)};
}

// Moves in a row over one frame shrink to the last, so a slow application doesn't lag behind the
// mouse. Only the end of the queue is looked at, so a move before a click stays before it. Without
// a frame, Deliver looks for one.
void X11Display::AddMove(X11Frame* frame, int x, int y, unsigned state, Time time) {
  entered_ = frame;
  if (!queue_.empty() && queue_.back().kind == Input::kMove && queue_.back().frame == frame) queue_.pop_back();
  queue_.push_back(MakeInput(Input::kMove, frame, x, y, state, time));
}

void X11Display::Handle(XEvent& event) {
  // Xlib keeps a copy of the keyboard's layout, which would stay the old one without this.
  if (event.type == MappingNotify) XRefreshKeyboardMapping(&event.xmapping);
  X11Frame* frame = FrameOf(event.xany.window);
  // The clipboard comes first, since its events may belong to windows that aren't frames.
  if (clipboard_.Take(event) || !frame) return;
  switch (event.type) {
    case ButtonPress:
    case ButtonRelease:
      return HandleButton(event.xbutton, frame);
    case MotionNotify:
      return AddMove(frame, event.xmotion.x_root, event.xmotion.y_root, event.xmotion.state, event.xmotion.time);
    case EnterNotify:
    case LeaveNotify:
      // Other modes come from grabs that begin or end, not from a mouse that moved.
      if (event.xcrossing.mode != NotifyNormal) return;
      return AddMove(event.type == EnterNotify ? frame : nullptr, event.xcrossing.x_root, event.xcrossing.y_root,
                     event.xcrossing.state, event.xcrossing.time);
    case KeyPress:
    case KeyRelease: {
      const XKeyEvent& key = event.xkey;
      // Keys go to the active frame even if the server sent them to another of our windows.
      Input input = MakeInput(Input::kKey, active_ ? static_cast<X11Frame*>(active_) : frame, key.x_root, key.y_root,
                              key.state, key.time);
      if (keyboard_.Read(key, input)) queue_.push_back(std::move(input));
      return;
    }
    case FocusIn:
    case FocusOut:
      // Grabs take the focus only for a while, as when a window manager switches windows by
      // keyboard. NotifyPointer means only that the mouse is over the window while no window has
      // the focus itself.
      if (event.xfocus.mode == NotifyGrab || event.xfocus.mode == NotifyUngrab || event.xfocus.detail == NotifyPointer)
        return;
      keyboard_.SetFocus(event.xany.window, event.type == FocusIn);
      // A frame that loses the focus counts only if it is still the active one, so a late FocusOut
      // doesn't undo the activation of another.
      if (event.type == FocusIn)
        SetActive(frame, queue_.end());
      else if (active_ == frame)
        SetActive(nullptr, queue_.end());
      return;
    case UnmapNotify:
      return ReleaseButtons(frame);
    case ConfigureNotify:
      return frame->Placed(event.xconfigure);
    case Expose: {
      const XExposeEvent& part = event.xexpose;
      // Rounds outward to whole points. At a scale of 2, pixels 3 to 6 (x 3, width 4) give left 1
      // and right 8 / 2 = 4, so three points are put, which are pixels 2 to 7. The image has them
      // already, and the application isn't asked to draw.
      int right = part.x + part.width + scale_ - 1, bottom = part.y + part.height + scale_ - 1;
      int left = part.x / scale_, top = part.y / scale_;
      return frame->Put(left, top, right / scale_ - left, bottom / scale_ - top);
    }
    case PropertyNotify:
      if (event.xproperty.atom == connection_.Named("WM_STATE")) frame->CheckCollapsed();
      return;
    case DestroyNotify:  // from outside
      // Our own XDestroyWindow doesn't lead here, as the destructor has taken the window out of
      // frames_ by then.
      return Post({.kind = Input::kCloseBox, .frame = frame});
    case ClientMessage: {
      if (event.xclient.message_type != connection_.Named("WM_PROTOCOLS")) return;
      auto what = static_cast<Atom>(event.xclient.data.l[0]);
      if (what == connection_.Named("WM_DELETE_WINDOW")) return Post({.kind = Input::kCloseBox, .frame = frame});
      if (what != connection_.Named("_NET_WM_PING")) return;
      // The answer to a ping is the same message, sent to the root window. It shows the window
      // manager that the program still responds.
      event.xclient.window = root_;
      XSendEvent(server_, root_, False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    }
  }
}

void X11Display::HandleButton(const XButtonEvent& event, X11Frame* frame) {
  bool isDown = event.type == ButtonPress;
  // Leaves before MakeInput, so that such buttons don't count as something the user did.
  if (event.button > 7) return;
  Input input =
      MakeInput(isDown ? Input::kDown : Input::kUp, frame, event.x_root, event.y_root, event.state, event.time);
  if (event.button >= 4) {  // a step of the wheel
    if (!isDown) return;
    // Buttons 4 and 5 give wheelY 1 and -1, 6 and 7 give wheelX 1 and -1. Each step comes as a
    // press and a release, of which only the press counts.
    input.kind = Input::kWheel;
    (event.button < 6 ? input.wheelY : input.wheelX) = event.button % 2 ? -1 : 1;
  } else {
    // X numbers the middle button 2 and the right one 3. Here the right one is 2 and the middle
    // one 3.
    input.button = event.button == 1 ? 1 : event.button == 2 ? 3 : 2;
  }
  // Wheel steps have changed their kind by now, so they don't get into presses_, where no release
  // would remove them.
  if (input.kind == Input::kDown) presses_.push_back(input);
  if (input.kind == Input::kUp) {
    std::erase_if(presses_, [&](const Input& press) { return press.button == input.button; });
    // The grab that X makes for a pressed button ends by itself, but one that GrabPointer made for
    // it doesn't. Without this, the frame would keep the mouse after the last release. An open
    // popup still needs its grab.
    if (presses_.empty() && popups_.empty()) XUngrabPointer(server_, CurrentTime);
  }
  if (isDown && active_ != frame && frame->CanBeActive() && !HasWindowManager()) {
    frame->Activate();
    SetActive(frame, queue_.end());  // before the click, as a window manager does it
  }
  queue_.push_back(std::move(input));
}

// A window that is no longer shown doesn't hear of it.
void X11Display::ReleaseButtons(const X11Frame* frame) {
  auto isHeldHere = [&](const Input& press) { return press.frame == frame; };
  for (Input release : presses_) {
    release.kind = Input::kUp;
    release.time = {};
    if (isHeldHere(release)) Post(release);
  }
  std::erase_if(presses_, isHeldHere);
}

bool X11Display::Deliver(Input& input) {
  // Relies on the mouse's kinds lying together in Input::Kind, from kDown to kWheel.
  bool isMouse = input.kind >= Input::kDown && input.kind <= Input::kWheel;
  if (input.kind == Input::kMoved || input.kind == Input::kSized) static_cast<X11Frame*>(input.frame)->Adopt();
  if (input.frame) return true;
  // The frame is looked up only now, at delivery. It stays null when the mouse is over none of
  // ours.
  if (isMouse) input.frame = FrameAt(input.x, input.y);
  if (input.kind == Input::kKey || input.kind == Input::kKeyUp || input.kind == Input::kText) input.frame = active_;
  return true;
}

// Takes points on the screen and descends from the root window, one level per round trip. With a
// window manager's frame around ours, the first call finds that frame and the second our window.
// Where nothing lies deeper, child becomes 0, which isn't in frames_, and the result is null.
X11Frame* X11Display::FrameAt(int x, int y) {
  Window window = root_, child = root_;
  int none;
  while (child && !FrameOf(child)) {  // through what the window manager puts around ours
    window = child;
    if (!XTranslateCoordinates(server_, root_, window, x * scale_, y * scale_, &none, &none, &child)) child = 0;
  }
  connection_.KeepAwake();
  return FrameOf(child);
}

// ---- The mouse ----

Display::Pointer X11Display::Mouse() {
  // Over our frames, or with a button down, events keep pointer_ current. Elsewhere no moves reach
  // us, so the server is asked. If the mouse is on another X screen, the last known place stays.
  if (entered_ || pointer_.buttons) return pointer_;
  Window none;
  int x, y, ignored;
  unsigned state;
  if (XQueryPointer(server_, root_, &none, &none, &x, &y, &ignored, &ignored, &state)) {
    pointer_.x = x / scale_;
    pointer_.y = y / scale_;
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
  // True lets our other frames go on getting their own events. Only what happens outside them all
  // goes to the grabber.
  XGrabPointer(server_, static_cast<const X11Frame*>(grabber)->window_, True,
               ButtonPressMask | ButtonReleaseMask | PointerMotionMask, GrabModeAsync, GrabModeAsync, None, None,
               CurrentTime);
  connection_.KeepAwake();
}

void X11Display::ShowPointer() {
  // Indexed by look.shape, so the order must be that of PointerLook's shapes.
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
    // Starts out as zeros, which are transparent. A hidden pointer is one such pixel, as X has no
    // cursor that shows nothing. The vector must outlive copy, which draws into it.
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
    // Lives on the stack and only borrows the pixels, so it must not go to XDestroyImage, which
    // would free both.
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
  // Frames made later take cursor_ in their constructor.
  for (auto& [window, frame] : frames_) XDefineCursor(server_, window, cursor_);
  if (before) XFreeCursor(server_, before);
}

// ---- The screen ----

std::vector<Screen> X11Display::Screens() {
  Window none;
  int x, y;
  unsigned width = 0, height = 0, ignored;
  // The server is asked because the size that Xlib remembers from the start doesn't follow a
  // change of resolution. All monitors together count as one screen.
  XGetGeometry(server_, root_, &none, &x, &y, &width, &height, &ignored, &ignored);
  Box all{0, 0, static_cast<int>(width) / scale_, static_cast<int>(height) / scale_};
  std::vector<long> area =
      connection_.Numbers(root_, "_NET_WORKAREA");  // the current one of several desktops is nearly the same
  // Without a window manager that tells, the whole screen is free for frames.
  if (area.size() < 4) return {{all, all}};
  auto points = [&](long pixels) { return static_cast<int>(pixels) / scale_; };
  return {{all, {points(area[0]), points(area[1]), points(area[2]), points(area[3])}}};
}

Surface X11Display::Snapshot() {
  Box all = Screens()[0].all;
  // May be a little less than the real screen, never more: 1921 pixels at a scale of 2 are 960
  // points and thus 1920 pixels. X refuses to read beyond the root window.
  int width = all.width * scale_, height = all.height * scale_;
  Surface screen(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height));
  XImage* image = XGetImage(server_, root_, 0, 0, width, height, AllPlanes, ZPixmap);
  connection_.KeepAwake();
  // With another layout of pixels, or if the server gives no image, the result stays black. Rows
  // are copied one by one, as the two strides can differ.
  if (image && image->bits_per_pixel == 32) {
    int stride = cairo_image_surface_get_stride(screen.get());
    unsigned char* pixels = cairo_image_surface_get_data(screen.get());
    for (int y = 0; y < height; ++y)
      memcpy(pixels + static_cast<size_t>(y) * stride, image->data + static_cast<size_t>(y) * image->bytes_per_line,
             static_cast<size_t>(width) * 4);
    cairo_surface_mark_dirty(screen.get());
  }
  if (image) XDestroyImage(image);
  // Lets callers measure and draw in points while the surface keeps all its pixels.
  cairo_surface_set_device_scale(screen.get(), scale_, scale_);
  return screen;
}
}  // namespace

// Returns null if no server can be reached or if it lacks a 24-bit TrueColor visual, which the
// frames' windows and the graphics context are made for.
std::unique_ptr<Display> NewX11Display() {
  Server* server = XOpenDisplay(nullptr);
  if (!server) return nullptr;
  XVisualInfo visual;
  if (!XMatchVisualInfo(server, DefaultScreen(server), 24, TrueColor, &visual)) {
    XCloseDisplay(server);
    return nullptr;
  }
  return std::make_unique<X11Display>(server, visual.visual);
}
}  // namespace qz
