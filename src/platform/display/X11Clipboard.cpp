/*
 * Exchanges data with other programs through the X server's selections: the clipboard, the primary
 * selection and what is being dragged. On the way out, Set claims a selection and keeps the
 * offers, and Take answers the requests among the server's events, in pieces where the data is
 * large. On the way in, Types asks the owner what it has and Get fetches one of these. Types has
 * to come first, as it notes which target brings the text and renews the limits of time and bytes
 * that the fetches after it share. At the end, HandOver lets a clipboard manager copy what we
 * still offer.
 */
#include "platform/display/X11Clipboard.h"

#include <algorithm>
#include <cstring>

#include "platform/toolbox/TextEncodingConverter.h"

namespace qz {
namespace {
constexpr char kText[] = "text/plain", kTargets[] = "TARGETS", kSeveral[] = "MULTIPLE", kSince[] = "TIMESTAMP";
constexpr const char* kTextTargets[] = {"UTF8_STRING", "text/plain;charset=utf-8", kText};  // the best first
constexpr size_t kPiece = 200'000;   // each server takes that many bytes at once, and larger ones travel no faster
constexpr size_t kMostTypes = 1000;  // of one content
constexpr int kPatience = 5;         // seconds, with a program that has told what it has
constexpr Atom kLatin1 = XA_STRING;  // a text of old programs, which have no other
}  // namespace

// ---- Ours, for the other programs ----

Atom X11Clipboard::Named(Exchange which) {
  return which == Exchange::kPrimary ? XA_PRIMARY
                                     : connection_.Named(which == Exchange::kDrag ? "XdndSelection" : "CLIPBOARD");
}
// Any selection other than the two asked about counts as the clipboard.
Exchange X11Clipboard::WhichIs(Atom selection) {
  for (Exchange which : {Exchange::kPrimary, Exchange::kDrag})
    if (selection == Named(which)) return which;
  return Exchange::kClipboard;
}

// Our one text type is offered under all three of its names, so that each program finds the one it
// knows. Other types go by their own name.
std::vector<Atom> X11Clipboard::TargetsOf(Exchange which) {
  std::vector<Atom> targets;
  for (auto& [type, offered] : data_[which]) {
    if (type != kText) targets.push_back(connection_.Named(type));
    for (const char* name : kTextTargets)
      if (type == kText) targets.push_back(connection_.Named(name));
  }
  return targets;
}

// The server compares the times: a copy that seems older than another program's would be ignored.
void X11Clipboard::Set(Exchange which, ClipboardData data) {
  // Empty data gives the selection up: with None as its owner, the server tells other programs
  // that nobody has it.
  const Window owner = data.empty() ? None : connection_.helper;
  data_[which] = std::move(data);
  since_[which] = connection_.Now();
  XSetSelectionOwner(connection_.server, Named(which), owner, since_[which]);
  connection_.ShowAtOnce();
}

bool X11Clipboard::Take(const XEvent& event) {
  switch (event.type) {
    case SelectionRequest:
      return Answer(event.xselectionrequest), true;
    case SelectionClear:  // which may be older than our last Set
      // The notice may come from before we claimed the selection again. The server is asked who
      // owns it now, and only if that isn't our window does the data go.
      if (XGetSelectionOwner(connection_.server, event.xselectionclear.selection) != connection_.helper)
        data_[WhichIs(event.xselectionclear.selection)].clear();
      return true;
    case PropertyNotify:
      return GoOn(event.xproperty);
    case DestroyNotify:
      // The asking window is gone and will take no more pieces, so its transfers and their bytes
      // are dropped.
      return std::erase_if(transfers_, [&](const Transfer& each) { return each.window == event.xany.window; }) > 0;
  }
  return false;
}

void X11Clipboard::Answer(const XSelectionRequestEvent& request) {
  Atom property = request.property ? request.property : request.target;  // as very old programs ask
  XEvent answer{};
  answer.xselection.type = SelectionNotify;
  answer.xselection.requestor = request.requestor;
  answer.xselection.selection = request.selection;
  answer.xselection.target = request.target;
  // The data is in the property before the notice goes out, as the other program reads it right
  // then. None means a refusal, which is sent too, or the other one would wait in vain.
  answer.xselection.property = Put(request, property) ? property : None;
  answer.xselection.time = request.time;
  // With an event mask of 0 the server sends it to the program that made the window.
  XSendEvent(connection_.server, request.requestor, False, 0, &answer);
}

// Clipboard managers ask like this: a list of types, each with the property for its data.
bool X11Clipboard::PutSeveral(const XSelectionRequestEvent& request, Atom property) {
  std::vector<long> pairs = connection_.Numbers(request.requestor, property);
  // At most 1000 pairs, and a last number without its partner is dropped: 5 numbers become 4.
  pairs.resize(std::min(pairs.size(), 2 * kMostTypes) / 2 * 2);
  for (size_t i = 0; i < pairs.size(); i += 2) {
    XSelectionRequestEvent each = request;
    each.target = static_cast<Atom>(pairs[i]);
    const auto place = static_cast<Atom>(pairs[i + 1]);
    // A list within a list is refused, since it could go on without end. What fails is marked with
    // None in the list that is written back, which is how the other program learns of it, so the
    // answer as a whole still counts as given.
    if (!place || each.target == request.target || !Put(each, place)) pairs[i + 1] = None;
  }
  connection_.SetNumbers(request.requestor, property, connection_.Named("ATOM_PAIR"), pairs);
  return true;
}

bool X11Clipboard::Put(const XSelectionRequestEvent& request, Atom property) {
  std::erase_if(transfers_, [&](const Transfer& each) {  // it has given that one up
    return each.window == request.requestor && each.property == property;
  });
  if (request.target == connection_.Named(kSeveral)) return PutSeveral(request, property);
  if (request.target == connection_.Named(kSince)) {
    const auto since = static_cast<long>(since_[WhichIs(request.selection)]);
    connection_.SetNumbers(request.requestor, property, XA_INTEGER, {since});
    return true;
  }
  const Atom allTargets = connection_.Named(kTargets);
  if (request.target == allTargets) {
    std::vector<long> targets;
    for (const char* each : {kTargets, kSeveral, kSince}) targets.push_back(static_cast<long>(connection_.Named(each)));
    for (Atom each : TargetsOf(WhichIs(request.selection))) targets.push_back(static_cast<long>(each));
    connection_.SetNumbers(request.requestor, property, XA_ATOM, targets);
    return true;
  }
  auto isText = [&](const char* name) { return request.target == connection_.Named(name); };
  const bool wantsText = std::ranges::any_of(kTextTargets, isText);
  for (auto& [type, offered] : data_[WhichIs(request.selection)]) {
    // Any of the text names gets the one text type we hold; everything else must match by name.
    if (wantsText ? type != kText : connection_.Named(type) != request.target) continue;
    // The bytes are made only now, when somebody wants them. Up to 200,000 go into the property at
    // once.
    std::string bytes = offered();
    if (bytes.size() > kPiece)
      StartTransfer({request.requestor, property, request.target, std::move(bytes)});
    else
      connection_.SetBytes(request.requestor, property, request.target, bytes);
    return true;
  }
  return false;
}

// The other program takes each piece away, which asks for the next one. An empty one is the end.
void X11Clipboard::StartTransfer(Transfer transfer) {
  const Atom inPieces = connection_.Named("INCR");
  // Noted before the request goes out, so that a refusal can be told to belong to this very one.
  const unsigned long request = NextRequest(connection_.server);
  XSelectInput(connection_.server, transfer.window, PropertyChangeMask | StructureNotifyMask);
  if (connection_.HasRefused(request)) return;  // it has ended meanwhile, and nothing would tell that any more
  // The number of the request that announces the transfer. GoOn compares it with the events to
  // tell the taking of this announcement from that of something older in the same property.
  transfer.announced = NextRequest(connection_.server);
  connection_.SetNumbers(transfer.window, transfer.property, inPieces, {static_cast<long>(transfer.bytes.size())});
  transfers_.push_back(std::move(transfer));
}

bool X11Clipboard::GoOn(const XPropertyEvent& event) {
  auto found = std::find_if(transfers_.begin(), transfers_.end(), [&](const Transfer& each) {
    return each.window == event.window && each.property == event.atom;
  });
  if (found == transfers_.end()) return false;
  // Our own writing of a piece is reported as well, as a new value, and must not send the next
  // one. Such events are still ours, hence true.
  if (event.state != PropertyDelete || event.serial < found->announced) return true;  // or it took an older piece
  // 450,000 bytes go as 200,000, 200,000, 50,000 and then an empty piece, after which the transfer
  // is forgotten. At the very end substr gives an empty view and doesn't throw.
  std::string_view piece = std::string_view(found->bytes).substr(found->sent, kPiece);
  connection_.SetBytes(found->window, found->property, found->type, piece);
  found->sent += piece.size();
  if (!piece.empty()) return true;
  transfers_.erase(found);
  // One window may have several transfers, for different properties, and they all need its events.
  // So these are turned off only with the last.
  auto isForIt = [&](const Transfer& each) { return each.window == event.window; };
  if (std::none_of(transfers_.begin(), transfers_.end(), isForIt))
    XSelectInput(connection_.server, event.window, NoEventMask);
  return true;
}

// ---- Another program's ----

namespace {
std::string FromLatin1(const std::string& text) {
  constexpr uint32_t kISOLatin1 = 0x201, kUTF8 = 0x08000100;
  std::string converted(LongestConversion(text.size(), kISOLatin1, kUTF8), 0);
  // Cut to what the conversion has really written. If it fails, the text is empty.
  converted.resize(ConvertText(text, kISOLatin1, kUTF8, converted.data(), converted.size()).value_or(0));
  return converted;
}
}  // namespace

// Gives up when the common limit has passed, when the rounds are used up or when the selection has
// no owner any more. Each failure raises unanswered_, and so the next question names another
// property, where a late answer can't disturb it.
bool X11Clipboard::WaitForOwner(Exchange which, int type, XEvent& event, int seconds) {
  if (std::chrono::steady_clock::now() >= end_) return ++unanswered_, false;
  while (!connection_.WaitFor(type, connection_.helper, event))
    if (--seconds <= 0 || !XGetSelectionOwner(connection_.server, Named(which))) return ++unanswered_, false;
  return true;
}

std::optional<std::string> X11Clipboard::Fetch(Exchange which, Atom target) {
  const auto begun = std::chrono::steady_clock::now();
  // The limit holds for all fetches since the last Types together: each takes the time it needed
  // off what is left. Once time or bytes are used up, nothing is asked any more.
  end_ = begun + left_.time;
  auto bytes = left_.bytes && begun < end_ ? FetchAtOnce(which, target) : std::nullopt;
  left_.time -= std::chrono::steady_clock::now() - begun;
  return bytes;
}

std::optional<std::string> X11Clipboard::FetchAtOnce(Exchange which, Atom target) {
  ::Display* server = connection_.server;
  const Time asked = which == Exchange::kDrag && dragTime_ ? dragTime_ : connection_.Now();
  // An answer that comes too late must not get into the next one.
  const std::string place = "QZ_CLIPBOARD_" + std::to_string(unanswered_);
  const Atom property = connection_.Named(place);
  XConvertSelection(server, Named(which), target, property, connection_.helper, asked);
  XEvent event;
  // Refers into the event, which each wait fills anew, so the loop's condition sees the latest
  // answer. It passes over those for another selection, target or property, and those with an
  // earlier time.
  const XSelectionEvent& answer = event.xselection;
  do {  // one that came too late for an earlier question may be there first
    if (!WaitForOwner(which, SelectionNotify, event, target == connection_.Named(kTargets) ? 1 : kPatience))
      return std::nullopt;
  } while (answer.selection != Named(which) || answer.target != target || (answer.time && answer.time < asked) ||
           (answer.property && answer.property != property));
  // The owner has refused: it can't give this target.
  if (!event.xselection.property) return std::nullopt;

  Atom type = None;
  int format;
  unsigned long count, more;
  unsigned char* data = nullptr;
  // A length of 0 reads no data and leaves the property as it is, but tells its type, which is
  // INCR if pieces will follow. Xlib may hand out memory even so, and it has to be freed.
  XGetWindowProperty(server, connection_.helper, property, 0, 0, False, AnyPropertyType, &type, &format, &count, &more,
                     &data);
  if (data) XFree(data);
  // Has to happen before the property is taken away. After that, a notice may be that of the first
  // piece, and with it thrown out FetchPieces would wait for nothing.
  while (XCheckTypedWindowEvent(server, connection_.helper, PropertyNotify, &event)) {  // the next one means a piece
  }
  std::string all = connection_.Property(connection_.helper, place, true);  // taking it away asks for a piece
  return type == connection_.Named("INCR") ? FetchPieces(which, place) : all;
}

std::optional<std::string> X11Clipboard::FetchPieces(Exchange which, const std::string& place) {
  std::string all;
  for (XEvent event; WaitForOwner(which, PropertyNotify, event, kPatience);) {
    // Taking a piece away causes a notice too, with another state, and so do other properties of
    // the window.
    if (event.xproperty.state != PropertyNewValue || event.xproperty.atom != connection_.Named(place)) continue;
    std::string piece = connection_.Property(connection_.helper, place, true);
    if (piece.empty()) return all;
    // The min keeps the unsigned number from wrapping around. Reaching 0 counts as too much, even
    // with a piece that just fits. The owner may go on writing, so the next question needs a new
    // property.
    left_.bytes -= std::min(left_.bytes, piece.size());
    if (!left_.bytes) return ++unanswered_, std::nullopt;
    all += piece;
  }
  return std::nullopt;
}

// Without what belongs to the protocol, and a text once.
std::vector<std::string> X11Clipboard::NamesOf(Exchange which, const std::vector<Atom>& targets) {
  std::vector<std::string> types;
  for (const char* text : kTextTargets) {
    // The names are in order of preference, so the first that the owner has is taken and the
    // others are passed over. Whichever it is, callers see "text/plain", and Get looks up the real
    // target in texts_.
    if (!types.empty() || std::ranges::find(targets, connection_.Named(text)) == targets.end()) continue;
    types.push_back(kText);
    texts_[which] = connection_.Named(text);
  }
  if (types.empty() && std::ranges::find(targets, kLatin1) != targets.end()) {
    types.push_back(kText);
    texts_[which] = kLatin1;
  }
  for (const Atom target : targets) {
    char* name = target ? XGetAtomName(connection_.server, target) : nullptr;
    // A slash marks a media type, which leaves out names such as TARGETS. The text names are left
    // out as well, being counted above.
    if (name && strchr(name, '/') && std::ranges::find(kTextTargets, std::string_view(name)) == std::end(kTextTargets))
      types.push_back(name);
    if (name) XFree(name);
  }
  connection_.KeepAwake();
  return types;
}

void X11Clipboard::SetDragged(std::vector<Atom> targets) {
  // For a drag, Types reads this list and doesn't ask the owner for its targets.
  dragged_ = std::move(targets);
  dragged_.resize(std::min(dragged_.size(), kMostTypes));
}

std::vector<std::string> X11Clipboard::Types(Exchange which) {
  left_ = pasteLimits;
  std::vector<std::string> types;
  // While we hold the data ourselves, the server isn't asked at all.
  for (auto& [type, offered] : data_[which]) types.push_back(type);
  if (!types.empty()) return types;
  if (which == Exchange::kDrag) return NamesOf(which, dragged_);
  const std::string answer = Fetch(which, connection_.Named(kTargets)).value_or("");
  // The answer is read as a row of Atoms: with 8 bytes to an Atom, 24 bytes make 3, and an
  // incomplete one at the end is ignored. They are copied out, as the characters of a string
  // needn't be aligned for an Atom.
  std::vector<Atom> targets(std::min(answer.size() / sizeof(Atom), kMostTypes));
  if (!targets.empty()) memcpy(targets.data(), answer.data(), targets.size() * sizeof(Atom));
  return NamesOf(which, targets);
}

std::optional<std::string> X11Clipboard::Get(Exchange which, const std::string& wanted) {
  for (auto& [type, offered] : data_[which])
    if (type == wanted) return offered();
  // What we hold has no such type. Going on would mean asking ourselves and waiting for an answer
  // that we are too busy to give.
  if (!data_[which].empty()) return std::nullopt;
  const auto text = wanted == kText ? texts_.find(which) : texts_.end();
  std::optional<std::string> bytes = Fetch(which, text != texts_.end() ? text->second : connection_.Named(wanted));
  connection_.KeepAwake();
  // Old programs' text is Latin-1, while callers get UTF-8 like from the other targets.
  if (bytes && text != texts_.end() && text->second == kLatin1) return FromLatin1(*bytes);
  return bytes;
}

// ---- The end ----

// The manager asks for each type as any program does, and then answers.
void X11Clipboard::HandOver() {
  const Atom manager = connection_.Named("CLIPBOARD_MANAGER"), place = connection_.Named("QZ_SAVED_TARGETS");
  if (data_[Exchange::kClipboard].empty() || !XGetSelectionOwner(connection_.server, manager)) return;
  std::vector<long> targets;
  for (Atom each : TargetsOf(Exchange::kClipboard)) targets.push_back(static_cast<long>(each));
  // SAVE_TARGETS takes its list of types from the property named in the request, so it has to be
  // there before the question goes out.
  connection_.SetNumbers(connection_.helper, place, XA_ATOM, targets);
  XConvertSelection(connection_.server, manager, connection_.Named("SAVE_TARGETS"), place, connection_.helper,
                    connection_.Now());
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
  // Only the events that the handing over needs are taken out; others stay in the queue.
  auto isOurs = [](::Display*, XEvent* event, XPointer) -> int {
    return event->type == SelectionRequest || event->type == SelectionNotify || event->type == PropertyNotify ||
           event->type == DestroyNotify;
  };
  // The manager's requests and the pieces of large data go through Take here, as nothing else
  // handles events meanwhile. It ends with the manager's answer, whether that is a yes or a no,
  // with the loss of the connection, or after two seconds.
  while (!connection_.IsLost() && std::chrono::steady_clock::now() < end) {
    XEvent event;
    if (!XCheckIfEvent(connection_.server, &event, isOurs, nullptr))
      connection_.AwaitInput();
    else if (event.type == SelectionNotify && event.xselection.selection == manager)
      return;
    else
      Take(event);
  }
}
}  // namespace qz
