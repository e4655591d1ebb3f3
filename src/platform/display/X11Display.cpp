#include "platform/display/X11Display.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "platform/process.h"

namespace qz {
namespace {
std::unique_ptr<Display> Fail(bool isNeeded, const std::string& obstacle) {
  if (isNeeded) EndProcess("This program shows windows, but " + obstacle + ".");
  return nullptr;
}

// Null: no server is there, or it refuses this program. That takes a while and leaves a line on standard error: where
// the display isn't needed, such a server is asked once a minute.
Server* Connect(const char* name, bool isNeeded) {
  using std::chrono::steady_clock;  // the application's clock may stand still
  static auto& refusedAt = *new std::string;
  static steady_clock::time_point asked;
  if (!isNeeded && name == refusedAt && steady_clock::now() < asked + std::chrono::minutes(1)) return nullptr;
  errno = 0;
  Server* server = XOpenDisplay(name);
  const bool isThere = errno != ECONNREFUSED && errno != ENOENT;
  refusedAt = !server && isThere ? name : "";
  asked = steady_clock::now();
  return server;
}
}  // namespace

// ---- Opening and closing ----

X11Display::X11Display(Server* server, Visual* visual)
    : connection_(server),
      server_(server),
      root_(connection_.root),
      keyboard_(connection_, ListenToKeyboard()),
      visual_(visual),
      colors_(XCreateColormap(server, root_, visual, AllocNone)),
      desktop_(ReadDesktopSettings(connection_)),
      scale_(desktop_.Scale()),
      launchID_(std::exchange(LaunchID(), {})) {
  Pixmap sample = XCreatePixmap(server, root_, 1, 1, 24);
  context_ = XCreateGC(server, sample, 0, nullptr);
  XFreePixmap(server, sample);
  XSetGraphicsExposures(server, context_, False);
  XSelectInput(server, root_, PropertyChangeMask | StructureNotifyMask);
  ToClock(connection_.Now());
  if (const size_t at = launchID_.rfind("_TIME"); at != std::string::npos)
    lastTime_ = strtoul(launchID_.c_str() + at + strlen("_TIME"), nullptr, 10);
  ShowPointer();
  FindPens();
}

X11Display::~X11Display() { XFreeGC(server_, context_); }

std::unique_ptr<Frame> X11Display::MakeFrame(const FrameSpec& spec) {
  hasHadFrames_ = true;
  return std::make_unique<X11Frame>(*this, spec);
}

std::unique_ptr<Display> NewX11Display(bool isNeeded) {
  const char* name = getenv("DISPLAY");
  const std::string place = "\"" + std::string(name ? name : "") + "\" (DISPLAY)";
  // A console program may run where the drawing libraries aren't installed: none is called in vain.
  Server* server = name && *name ? Connect(name, isNeeded) : nullptr;
  if (!server) return Fail(isNeeded, "no X server answers at " + place);
  XVisualInfo visual;
  if (!XMatchVisualInfo(server, DefaultScreen(server), 24, TrueColor, &visual)) {
    XCloseDisplay(server);
    return Fail(isNeeded, "the X server at " + place + " has less than 24 bits for a colour");
  }
  return std::make_unique<X11Display>(server, visual.visual);
}

// ---- Events ----

void X11Display::TakeEvents() {
  // Moves come by the thousand, and none makes us ask the server anything: after one, all that is there has been read.
  XEvent event{};
  while (!connection_.IsLost() && (event.type == MotionNotify ? XQLength(server_) : XPending(server_))) {
    XNextEvent(server_, &event);
    const bool isKey = event.type == KeyPress || event.type == KeyRelease;  // whose turn comes in AskMethods
    if (!connection_.IsLost() && (isKey || !keyboard_.Filter(event))) Handle(event);
  }
}

void X11Display::Collect() {
  TakeEvents();
  if (connection_.IsLost()) {
    if (!IsOutlived()) connection_.EndProcess();  // whose end may still ask for input
    return;
  }
  if (alarm_.HasRung()) Ask();
}

// While nobody asks for input, which stays in the queue. Whoever waits may not expect the process to end in there: that
// waits, too.
bool X11Display::AnswerDesktop() {
  TakeEvents();
  if (!queue_.empty()) Wake();
  return !connection_.IsLost();
}

void X11Display::Ask() {
  for (auto& [window, frame] : frames_) frame->AskForPlace();
  Post({.kind = Input::kCall, .call = [this] {
          if (const auto keys = keyboard_.DropReleased()) TellKeysDown(*keys);
        }});
}

X11Frame* X11Display::FrameOf(Window window) const {
  auto found = frames_.find(window);
  return found == frames_.end() ? nullptr : found->second;
}

Clock::Span X11Display::ToClock(Time time) {
  if (time == CurrentTime) return Clock::Now();
  // Its milliseconds have an epoch of their own. The event that came through fastest tells best where that lies.
  Clock::Span since = std::chrono::milliseconds(static_cast<uint32_t>(time)), epoch = Clock::Now() - since;
  bool hasStartedOver = epoch_ && epoch - *epoch_ > std::chrono::hours(24);
  if (!epoch_ || epoch < *epoch_ || hasStartedOver) epoch_ = epoch;
  return *epoch_ + since;
}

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

Input X11Display::MakeInput(Input::Kind kind, X11Frame* frame, int x, int y, unsigned state, Time time) {
  if (kind != Input::kMove) lastTime_ = time;  // it may pass by on its way between other programs
  return {.kind = kind,
          .frame = frame,
          .x = scale_.ToPoints(x),
          .y = scale_.ToPoints(y),
          .held = ToHeld(state),
          .pen = pen_,
          .time = ToClock(time)};
}

void X11Display::AddMove(X11Frame* frame, int x, int y, unsigned state, Time time) {
  entered_ = frame;
  constexpr Time kPause = 20;  // milliseconds; a mouse that goes on moving tells it more often
  if (time - std::exchange(movedAt_, time) > kPause) resumedAt_ = time;
  if (!queue_.empty() && queue_.back().kind == Input::kPen) queue_.pop_back();  // the move tells it as well
  if (!queue_.empty() && queue_.back().kind == Input::kMove && queue_.back().frame == frame) queue_.pop_back();
  queue_.push_back(MakeInput(Input::kMove, frame, x, y, state, time));
}

// Of several moves that wait, the last one tells enough.
void X11Display::AddDrag(Input::Kind what, X11Frame* frame, int x, int y) {
  if (!frame) return;
  if (what == Input::kDrop) hasClicked_ = true, lastTime_ = connection_.Now();
  if (!queue_.empty() && queue_.back().kind == Input::kDragOver && queue_.back().frame == frame) queue_.pop_back();
  Post({.kind = what, .frame = frame, .x = scale_.ToPoints(x), .y = scale_.ToPoints(y)});
}

X11Keyboard::Listener X11Display::ListenToKeyboard() {
  X11Keyboard::Listener listener;
  listener.text = [this](Window window, std::string typed, std::optional<ComposedText> composed) {
    AddText(
        {.kind = Input::kText, .frame = FrameOf(window), .text = std::move(typed), .composed = std::move(composed)});
  };
  listener.key = [this](const XKeyEvent& event) {
    TakeTurn(queue_.insert(BehindAnswers(), MakeKey(event, FrameOf(event.window))), event);
    Wake();
  };
  return listener;
}

Input X11Display::MakeKey(const XKeyEvent& event, X11Frame* frame) {
  Input input = MakeInput(Input::kKey, active_ ? static_cast<X11Frame*>(active_) : frame, event.x_root, event.y_root,
                          event.state, event.time);
  keyboard_.Read(event, input);
  return input;
}

// Whatever else waits in the queue happened after the keys that the methods have had.
std::deque<Input>::iterator X11Display::BehindAnswers() {
  return std::find_if(queue_.begin(), queue_.end(), [](const Input& input) {
    constexpr Input::Kind kAnswers[] = {Input::kKey, Input::kKeyUp, Input::kText, Input::kKeysDown};
    return input.unseen || !std::ranges::count(kAnswers, input.kind);
  });
}

// What an input method types and what it composes then come together: for a moment both would be seen, or neither.
void X11Display::AddText(Input input) {
  if (!input.frame) return;
  const auto place = BehindAnswers();
  Input* last = place == queue_.begin() ? nullptr : &place[-1];
  if (last && last->kind == Input::kText && last->frame == input.frame && (last->text.empty() || input.text.empty())) {
    last->text += input.text;
    if (input.composed) last->composed = std::move(input.composed);
    return;
  }
  input.time = Clock::Now();
  queue_.insert(place, std::move(input));
  Wake();
}

// No method has taken the key.
void X11Display::TakeTurn(std::deque<Input>::iterator key, const XKeyEvent& event) {
  const std::optional<DownKeys> others = keyboard_.FollowLocks(event);
  key->repeated = keyboard_.Repeats(event);
  if (others) queue_.insert(key, {.kind = Input::kKeysDown, .keysDown = *others});
}

void X11Display::AskMethods() {
  while (!queue_.empty() && (queue_.front().unseen || queue_.front().kind == Input::kDown)) {
    keyboard_.HearOfKeys();
    if (BehindAnswers() != queue_.begin() || !queue_.front().unseen) return;
    const auto key = std::static_pointer_cast<const XKeyEvent>(queue_.front().unseen);
    const bool isTaken = keyboard_.Takes(*key);
    const auto at = BehindAnswers();  // it can have typed something at once
    if (!isTaken) {
      at->unseen = nullptr;
      return TakeTurn(at, *key);
    }
    queue_.erase(at);
  }
}

void X11Display::Handle(XEvent& event) {
  if (event.type == GenericEvent) return HandlePen(event.xcookie);
  if (event.type == MappingNotify) XRefreshKeyboardMapping(&event.xmapping);
  if (event.type == KeymapNotify)  // which names no window
    return Post({.kind = Input::kCall, .call = [this, keys = event.xkeymap] { TakeKeysDown(keys); }});
  if (event.xany.window == root_) {  // another resolution, panel or window manager
    screens_.clear();
    hasWindowManager_.reset();
    offered_.reset();
  }
  X11Frame* frame = FrameOf(event.xany.window);
  if (clipboard_.Take(event) || drags_.Take(event)) return;
  if (!frame) return HearOfManager(event);
  switch (event.type) {
    case ButtonPress:
    case ButtonRelease:
      return HandleButton(event.xbutton, frame);
    case MotionNotify:
      return AddMove(frame, event.xmotion.x_root, event.xmotion.y_root, event.xmotion.state, event.xmotion.time);
    case EnterNotify:
    case LeaveNotify:
      if (event.xcrossing.mode != NotifyNormal) return;
      return AddMove(event.type == EnterNotify ? frame : nullptr, event.xcrossing.x_root, event.xcrossing.y_root,
                     event.xcrossing.state, event.xcrossing.time);
    case KeyPress:
    case KeyRelease: {
      // Key 0 stands for a text that Xlib has from an input method. Another program's stands for none.
      if (event.xkey.send_event && !event.xkey.keycode) return;
      Input key = MakeKey(event.xkey, frame);
      key.unseen = std::make_shared<const XKeyEvent>(event.xkey);
      return queue_.push_back(std::move(key));
    }
    case FocusIn:
    case FocusOut:
      if (event.xfocus.mode == NotifyGrab || event.xfocus.mode == NotifyUngrab || event.xfocus.detail == NotifyPointer)
        return;
      Post({.kind = Input::kCall, .frame = frame, .call = [this, frame, hasFocus = event.type == FocusIn] {
              TellKeyboard(frame, hasFocus);
            }});
      if (event.type == FocusIn && active_ != frame)
        SetActive(frame, queue_.end()), frame->activatedAt_ = activeSince_ = Clock::Now();
      else if (event.type == FocusOut && active_ == frame)
        SetActive(nullptr, queue_.end());
      if (event.type == FocusIn) frame->isSentAway_ = false;
      hasLeft_ = !active_ && frame->state_.shown && !frame->waits_ && !frame->isSentAway_, hasClicked_ = false;
      return;
    case UnmapNotify:
      return ReleaseButtons(frame);
    case ReparentNotify:
      frame->hasBorder_ = event.xreparent.parent != root_;
      return;
    case ConfigureNotify:
      return frame->Placed(event.xconfigure);
    case Expose: {
      const XExposeEvent& part = event.xexpose;
      frame->isSeen_ |= !frame->waits_ && part.serial >= frame->mapped_;
      int left = scale_.ToPoints(part.x), top = scale_.ToPoints(part.y);
      return frame->Put({left, top, scale_.ToPoints(part.x + part.width - 1) + 1 - left,
                         scale_.ToPoints(part.y + part.height - 1) + 1 - top});
    }
    case PropertyNotify:
      if (event.xproperty.atom == connection_.Named("WM_STATE") ||
          event.xproperty.atom == connection_.Named("_NET_WM_STATE"))
        frame->FollowState();
      return;
    case DestroyNotify:  // from outside
      return Post({.kind = Input::kCloseBox, .frame = frame});
    case ClientMessage: {
      if (event.xclient.message_type != connection_.Named("WM_PROTOCOLS")) return;
      auto what = static_cast<Atom>(event.xclient.data.l[0]);
      if (what == connection_.Named("WM_DELETE_WINDOW")) return Post({.kind = Input::kCloseBox, .frame = frame});
      if (what == connection_.Named("WM_TAKE_FOCUS")) return RefuseKeys(static_cast<Time>(event.xclient.data.l[1]));
      if (what != connection_.Named("_NET_WM_PING")) return;
      event.xclient.window = root_;
      XSendEvent(server_, root_, False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    }
  }
}

// In its turn: the keys from before belong to the window that they were typed into.
void X11Display::TellKeyboard(X11Frame* frame, bool hasFocus) {
  const Window window = frame->window_;
  keyboard_.HearOfKeys();
  if (!hasFocus && keyboard_.IsComposing(window))  // the pane still has the keys
    AddText({.kind = Input::kText, .frame = frame, .text = keyboard_.EndComposing(window), .composed = ComposedText{}});
  keyboard_.SetFocus(window, hasFocus);
}

// In its turn, too: what methods still have was typed before.
void X11Display::TakeKeysDown(const XKeymapEvent& event) {
  keyboard_.HearOfKeys();
  const DownKeys keys = keyboard_.SetKeysDown(event);
  TellKeysDown(keys);
  if (!keys.empty()) AskLater();  // Xwayland tells nobody of a key that comes up while the keys go to another window
}

void X11Display::TellKeysDown(const DownKeys& keys) {
  queue_.insert(BehindAnswers(), {.kind = Input::kKeysDown, .keysDown = keys});
}

void X11Display::HandleButton(const XButtonEvent& event, X11Frame* frame) {
  bool isDown = event.type == ButtonPress;
  if (event.button > 7) return;
  Input input =
      MakeInput(isDown ? Input::kDown : Input::kUp, frame, event.x_root, event.y_root, event.state, event.time);
  if (event.button >= 4) {  // a step of the wheel
    if (!isDown) return;
    input.kind = Input::kWheel;
    (event.button < 6 ? input.wheelY : input.wheelX) = event.button % 2 ? -1 : 1;
  } else {
    input.button = event.button == 1 ? 1 : event.button == 2 ? 3 : 2;
  }
  constexpr Time kAtOnce = 5;  // milliseconds
  input.comesWithMove = !isDown && getenv("WAYLAND_DISPLAY") && event.time - resumedAt_ < kAtOnce;
  if (input.kind == Input::kDown) presses_.push_back(input), hasClicked_ = true;
  if (input.kind == Input::kUp) {
    std::erase_if(presses_, [&](const Input& press) { return press.button == input.button; });
    if (presses_.empty() && popups_.empty()) GrabPointer();
  }
  if (isDown && active_ != frame && frame->CanBeActive() && !HasWindowManager()) {
    frame->Activate();
    SetActive(frame, queue_.end());  // before the click, as a window manager does it
    input.activates = true;
  }
  // A window manager takes the click first, and hands it on once the window is active. Later clicks are meant for the
  // window, also where the news were read after them.
  if (isDown && frame == active_ && input.time < std::exchange(activeSince_, {})) input.activates = true;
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
  bool isMouse = input.kind >= Input::kDown && input.kind <= Input::kWheel;
  if (input.kind == Input::kMoved || input.kind == Input::kSized)
    return static_cast<X11Frame*>(input.frame)->Adopt(input);
  if (input.frame) return true;
  if (isMouse) input.frame = FrameAt(input.x, input.y);
  if (input.kind == Input::kKey || input.kind == Input::kKeyUp || input.kind == Input::kText) input.frame = active_;
  return true;
}

void X11Display::Ask(Window window, const char* what, const std::vector<long>& details) {
  XEvent wish{};
  wish.xclient.type = ClientMessage;
  wish.xclient.window = window;
  wish.xclient.message_type = connection_.Named(what);
  wish.xclient.format = 32;
  std::ranges::copy(details, wish.xclient.data.l);
  XSendEvent(server_, root_, False, SubstructureNotifyMask | SubstructureRedirectMask, &wish);
}

X11Frame* X11Display::FrontFrame() {
  Window none, *windows = nullptr;
  unsigned count = 0;
  XQueryTree(server_, root_, &none, &none, &windows, &count);  // from the lowest
  X11Frame* front = nullptr;
  for (unsigned i = 0; i < count; ++i)
    if (X11Frame* frame = FrameOf(windows[i]); frame && frame->state_.shown && frame->CanBeActive()) front = frame;
  if (windows) XFree(windows);
  return front;
}

Frame* X11Display::FrameAt(int x, int y) {
  Window window = root_, child = root_;
  int none;
  while (child && !FrameOf(child)) {  // through what the window manager puts around ours
    window = child;
    if (!XTranslateCoordinates(server_, root_, window, scale_.ToPixels(x), scale_.ToPixels(y), &none, &none, &child))
      child = 0;
  }
  connection_.KeepAwake();
  return FrameOf(child);
}
}  // namespace qz
