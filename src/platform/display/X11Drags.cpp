/*
 * Speaks the XDND drag protocol for both sides. For our own drags, Over finds the window under the
 * mouse, enters it and tells it places one at a time, while TakeStatus takes each answer and sends
 * on what had to wait, a drop included. For a drag from another program, Take turns its messages
 * into input for the listener, and Answer replies to the source. Both directions keep the last
 * point in place_, so a change to one must mind the other.
 */
#include "platform/display/X11Drags.h"

#include <algorithm>

namespace qz {
namespace {
constexpr long kVersion = 5, kOldest = 3;     // of the protocol
constexpr char kAction[] = "XdndActionCopy";  // whatever is dragged: so nobody deletes anything
constexpr size_t kTypesInMessage = 3;
}  // namespace

void X11Drags::Accept(Window window) {
  connection_.SetNumbers(window, connection_.Named("XdndAware"), XA_ATOM, {kVersion});
}

// The event names the window it is about, but goes to the listener, which differs where a proxy
// listens for that window.
void X11Drags::Send(const Target& to, const char* what, const std::vector<long>& details) {
  XEvent event{};
  event.xclient.type = ClientMessage;
  event.xclient.window = to.window;
  event.xclient.message_type = connection_.Named(what);
  event.xclient.format = 32;
  std::ranges::copy(details, event.xclient.data.l);
  XSendEvent(connection_.server, to.listener, False, NoEventMask, &event);
  connection_.ShowAtOnce();
}

// ---- Ours ----

X11Drags::Target X11Drags::FindTarget(int x, int y) {
  int none;
  // Walks from the root down through the child under the point, until a window announces the
  // protocol or no child is left.
  for (Window window = connection_.root, child = None;; window = child) {
    if (listener_.isOurs(window)) return {};
    // A desktop may let another window listen for the root, which confirms that by naming itself.
    const std::vector<long> proxy = connection_.Numbers(window, "XdndProxy");
    // The proxy must name itself too: a property left behind by a program that has ended would
    // otherwise lead to a dead or reused window.
    const bool hasProxy = !proxy.empty() && connection_.Numbers(static_cast<Window>(proxy[0]), "XdndProxy") == proxy;
    const Window listener = hasProxy ? static_cast<Window>(proxy[0]) : window;
    const std::vector<long> version = connection_.Numbers(listener, "XdndAware");
    const bool isRoot = window == connection_.root;
    const bool goesOn = XTranslateCoordinates(connection_.server, connection_.root, window, x, y, &none, &none, &child);
    connection_.KeepAwake();
    // The root counts only where no window covers it. The lower version is spoken: a target with 4
    // gets 4, one with 7 gets 5.
    if (!version.empty() && version[0] >= kOldest && !(isRoot && child))
      return {window, listener, std::min(version[0], kVersion)};
    if (!goesOn || !child) return {};
  }
}

void X11Drags::Enter(const Target& target) {
  std::vector<long> types;
  for (Atom each : clipboard_.TargetsOf(Exchange::kDrag)) types.push_back(static_cast<long>(each));
  // The full list must be in place before the message, as the target may read it at once. With
  // version 5 and four types the second number is 0x05000001, whose lowest bit points to this
  // list; fewer than three types are filled up with zeros.
  connection_.SetNumbers(connection_.helper, connection_.Named("XdndTypeList"), XA_ATOM, types);
  std::vector<long> details{static_cast<long>(connection_.helper),
                            target.version << 24 | (types.size() > kTypesInMessage)};
  types.resize(kTypesInMessage);
  details.insert(details.end(), types.begin(), types.end());
  target_ = target;
  Send(target_, "XdndEnter", details);
}

bool X11Drags::Over(int x, int y) {
  const long place = static_cast<long>(x & 0xFFFF) << 16 | (y & 0xFFFF);
  if (drops_) Leave();  // to which nobody has answered
  if (place_ == place) return isAccepted_;
  const Target target = FindTarget(x, y);
  // Leave resets place_ and isWaiting_, so the new place is stored only after it, and a new target
  // needn't wait for the old one's answer.
  if (!(target == target_)) {
    Leave();
    if (target.window) Enter(target);
  }
  place_ = place;
  // While an answer is due, only place_ changes; places passed meanwhile are skipped, and
  // TakeStatus sends the newest.
  if (!isWaiting_) TellPlace();
  return isAccepted_;
}

void X11Drags::TellPlace() {
  if (!target_.window || std::exchange(told_, place_) == place_) return;
  isWaiting_ = true;
  Send(target_, "XdndPosition",
       {static_cast<long>(connection_.helper), 0, place_, static_cast<long>(connection_.Now()),
        static_cast<long>(connection_.Named(kAction))});
}

void X11Drags::Leave() {
  if (target_.window) Send(target_, "XdndLeave", {static_cast<long>(connection_.helper)});
  target_ = {};
  told_ = place_ = -1;
  isWaiting_ = isAccepted_ = drops_ = false;
}

// With an answer still due, only drops_ is noted, and TakeStatus calls this again. A target that
// has refused gets a leave instead.
void X11Drags::Drop() {
  drops_ = target_.window;
  if (!drops_ || isWaiting_) return;
  if (!isAccepted_) return Leave();
  Send(target_, "XdndDrop", {static_cast<long>(connection_.helper), 0, static_cast<long>(connection_.Now())});
  // Emptied first, so that Leave only resets the state and sends no XdndLeave after the drop.
  target_ = {};  // which takes the data now
  Leave();
}

void X11Drags::TakeStatus(const XClientMessageEvent& status) {
  if (static_cast<Window>(status.data.l[0]) != target_.window) return;  // the mouse is elsewhere by now
  isWaiting_ = false;
  isAccepted_ = status.data.l[1] & 1;
  // Before the drop: if the mouse has moved since the last message, this waits again, and the drop
  // is held until the final place is answered.
  TellPlace();
  if (drops_) Drop();
}

// ---- Another program's ----

bool X11Drags::IsFromSource(const XClientMessageEvent& message) const {
  return source_.window && static_cast<Window>(message.data.l[0]) == source_.window && message.window == over_;
}

void X11Drags::TakeEnter(const XClientMessageEvent& message) {
  const auto source = static_cast<Window>(message.data.l[0]);
  if (source_.window) listener_.news(Input::kDragLeave, over_, 0, 0);  // the one before has forgotten to tell
  source_ = {source, source, message.data.l[1] >> 24 & 0xFF};
  over_ = message.window;
  std::vector<long> types(message.data.l + 2, message.data.l + 5);
  // The message has room for three types; its lowest bit says that the source's property holds the
  // whole list.
  if (message.data.l[1] & 1) types = connection_.Numbers(source, "XdndTypeList");
  clipboard_.SetDragged({types.begin(), types.end()});
  XSelectInput(connection_.server, source, StructureNotifyMask);  // it may end in the middle of it
}

void X11Drags::Answer(bool takesIt, bool hasDropped) {
  // A drop has already cleared source_, so its answer relies on the pair kept in dropped_. With
  // nothing to answer, nothing is sent.
  if (hasDropped ? dropped_.empty() : !source_.window) return;
  const long action = takesIt ? static_cast<long>(connection_.Named(kAction)) : None;
  constexpr long kTakesIt = 1, kWantsEachMove = 2;  // some programs drop wherever there is any of the two
  if (!hasDropped)
    return Send(source_, "XdndStatus",
                {static_cast<long>(over_), takesIt ? kTakesIt | kWantsEachMove : 0, 0, 0, action});
  const auto [source, window] = dropped_.back();
  dropped_.pop_back();
  Send(source, "XdndFinished", {static_cast<long>(window), takesIt, action});
}

// True means that the event is used up, even if it is ignored, as with a message from a program
// that isn't the current source.
bool X11Drags::Take(const XEvent& event) {
  if (event.type == DestroyNotify && event.xdestroywindow.window == source_.window && source_.window) {
    source_ = {};
    return listener_.news(Input::kDragLeave, over_, 0, 0), true;
  }
  if (event.type != ClientMessage) return false;
  const XClientMessageEvent& message = event.xclient;
  auto is = [&](const char* what) { return message.message_type == connection_.Named(what); };
  if (is("XdndStatus")) return TakeStatus(message), true;
  if (is("XdndFinished")) return true;  // the data stay until the next drag: it may have been the one before
  if (is("XdndEnter")) return TakeEnter(message), true;
  const Input::Kind what = is("XdndPosition") ? Input::kDragOver
                           : is("XdndLeave")  ? Input::kDragLeave
                           : is("XdndDrop")   ? Input::kDrop
                                              : Input::kNothing;
  if (what == Input::kNothing) return false;
  if (!IsFromSource(message)) return true;
  if (what == Input::kDragOver) place_ = message.data.l[2];
  // The time comes third in a drop and fourth in a position; the clipboard gets it before the
  // listener hears and may ask for data.
  if (what != Input::kDragLeave)
    clipboard_.SetDragTime(static_cast<Time>(message.data.l[what == Input::kDrop ? 2 : 3]));
  if (what == Input::kDrop) dropped_.emplace_back(source_, over_);
  // Only after dropped_ has its copy. From here on, the source's end no longer counts as a leave.
  if (what != Input::kDragOver) source_ = {};
  // A drop or leave brings no place, so the last one told is used. The casts restore the sign:
  // 0xFFFB0014 gives x = -5, y = 20.
  listener_.news(what, over_, static_cast<int16_t>(place_ >> 16), static_cast<int16_t>(place_));
  return true;
}
}  // namespace qz
