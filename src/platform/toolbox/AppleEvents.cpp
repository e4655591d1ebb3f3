/*
 * Brings Apple events to the handlers installed for them, and makes events of launch arguments and
 * termination signals. Posted events wait in a queue of their own, while an entry in the general
 * event queue asks for their processing; Process then takes one out, has Answer find a handler,
 * and reports to whoever posted it. AESend goes past that queue: it calls Answer directly for this
 * process, and uses a connection for others. A signal only sets a flag, from which
 * PostQuitIfTerminated later makes a "quit". No lock guards the handlers and the queue, so they
 * belong to one thread.
 */
#include "platform/toolbox/AppleEvents.h"

#include <algorithm>
#include <csignal>
#include <deque>
#include <filesystem>
#include <utility>

#include "platform/process.h"
#include "platform/saving.h"
#include "platform/toolbox/AEConnections.h"
#include "platform/toolbox/Events.h"
#include "platform/wait.h"

namespace qz {
namespace {
constexpr OSType kAny = "****"_type;
constexpr OSType kCore = "aevt"_type;

struct Registered {
  OSType eventClass, eventID;
  AppleEventHandler handler;
};
std::vector<Registered>& Handlers() {
  // Never destroyed, so it can still be used while other static objects are torn down at exit. The
  // same goes for Posted.
  static auto& handlers = *new std::vector<Registered>;
  return handlers;
}
struct PostedEvent {
  AppleEvent event;
  WhenAnswered answered;
  // The number by which AEProcessEventOf finds the event.
  int32_t waiting;
};
std::deque<PostedEvent>& Posted() {
  static auto& posted = *new std::deque<PostedEvent>;
  return posted;
}

// The type that a signal handler may write to.
volatile sig_atomic_t terminated;
bool isSheetInTheWay;  // of the "quit" that is being answered

// Runs in the middle of whatever the signal interrupted, so it must not build or post an event
// itself.
void AskToQuit(int) {
  terminated = 1;
  Wake();
}
}  // namespace

void TakeTerminationSignals() {
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction known;
    // A signal that is ignored, as SIGHUP is under nohup, stays ignored. One whose handler is
    // already AskToQuit is skipped as well, so repeated calls do no harm.
    bool isFree = sigaction(signal, nullptr, &known) == 0 && known.sa_handler == SIG_DFL;
    if (!isFree) continue;  // the application has its own
    struct sigaction own {};
    own.sa_handler = AskToQuit;
    // SA_RESETHAND restores the default with the first signal. Another of the same kind then ends
    // the process at once, until Process calls this function again after a "quit".
    own.sa_flags = SA_RESTART | static_cast<int>(SA_RESETHAND);
    sigaction(signal, &own, nullptr);
  }
}

void AEInstallEventHandler(OSType eventClass, OSType eventID, AppleEventHandler handler) {
  auto same = [&](const Registered& each) { return each.eventClass == eventClass && each.eventID == eventID; };
  // There is one handler for each pair of codes. Its replacement goes to the end, which matters
  // among those with wildcards: Answer tries them in this order.
  std::erase_if(Handlers(), same);
  Handlers().push_back({eventClass, eventID, handler});
}

// An event's attributes: class, ID, and the type and data of its address.
constexpr size_t kAddressAt = 12;

AEDesc CreateAddress(ProcessSerialNumber process) {
  char bytes[8];
  StoreBig<uint32_t>(bytes, process.highLong);
  StoreBig<uint32_t>(bytes + 4, process.lowLong);
  return AECreateDesc("psn "_type, {bytes, sizeof bytes});
}
AppleEvent AECreateAppleEvent(OSType eventClass, OSType eventID, const AEDesc& address) {
  AppleEvent event = AECreateRecord(kCore);
  // The address's data follows these 12 bytes without a length, as it reaches to the end.
  char codes[kAddressAt];
  StoreBig<uint32_t>(codes, eventClass);
  StoreBig<uint32_t>(codes + 4, eventID);
  StoreBig<uint32_t>(codes + 8, address.type);
  event.data.reserve(sizeof codes + address.data.size());
  event.data.append(codes, sizeof codes).append(address.data);
  return event;
}
// Has to hold before EventClassOf, EventIDOf or AddressOf is called, since they read the 12 bytes
// without checking.
bool IsAppleEvent(const AEDesc& desc) {
  return desc.type == kCore && desc.form == AEDesc::kRecord && desc.data.size() >= kAddressAt;
}
OSType EventClassOf(const AppleEvent& event) { return LoadBig<uint32_t>(event.data.data()); }
OSType EventIDOf(const AppleEvent& event) { return LoadBig<uint32_t>(event.data.data() + 4); }
AEDesc AddressOf(const AppleEvent& event) {
  return AECreateDesc(LoadBig<uint32_t>(event.data.data() + 8), std::string_view(event.data).substr(kAddressAt));
}

void PostAppleEvent(AppleEvent event, WhenAnswered answered, int32_t waiting) {
  Posted().push_back({std::move(event), std::move(answered), waiting});
  PostEventToQueue(CreateEvent(kAppleEvent));
}

static AppleEvent EmptyReply() { return AECreateAppleEvent(kCore, "ansr"_type); }

static int32_t Answer(const AppleEvent& event, AppleEvent& reply) {
  const OSType eventClass = EventClassOf(event), eventID = EventIDOf(event);
  // Handlers for exactly this class and ID come first, then those with wildcards, and each is
  // tried in one pass only. Each pass walks through a copy of the list, because a handler may
  // install others. One that answers kAEEventNotHandled passes the event on, together with
  // whatever it put into the reply.
  for (bool exactly : {true, false})
    for (const Registered& each : std::vector(Handlers())) {
      bool isExact = each.eventClass == eventClass && each.eventID == eventID;
      bool fits = (each.eventClass == kAny || each.eventClass == eventClass) &&
                  (each.eventID == kAny || each.eventID == eventID);
      if (isExact != exactly || !fits) continue;
      int32_t answer = each.handler(event, reply);
      if (answer != kAEEventNotHandled) return answer;
    }
  return kAEEventNotHandled;
}

static int32_t Process(std::deque<PostedEvent>::iterator posted) {
  // The event leaves the queue before its handler runs. The handler may post or process others,
  // which would make the iterator invalid.
  auto [event, answered, waiting] = std::move(*posted);
  Posted().erase(posted);
  AppleEvent reply = EmptyReply();
  isSheetInTheWay = false;
  int32_t answer = Answer(event, reply);
  if (answered) answered(answer, reply);
  if (EventClassOf(event) == kCore && EventIDOf(event) == "quit"_type) TakeTerminationSignals();  // it may have refused
  return answer;
}
// Nothing may be posted here: AEProcessEventOf takes events out of turn, but leaves their entries
// in the general queue.
int32_t AEProcessAppleEvent() { return Posted().empty() ? kAEEventNotHandled : Process(Posted().begin()); }
bool AEProcessEventOf(int32_t waiting) {
  auto posted = std::ranges::find(Posted(), waiting, &PostedEvent::waiting);
  if (posted == Posted().end()) return false;
  Process(posted);
  return true;
}

int32_t AESend(const AppleEvent& event, AppleEvent* reply, int32_t mode, int32_t ticks) {
  using namespace std::chrono_literals;
  if (!IsAppleEvent(event)) return kAEWrongParameter;
  // A tick is a sixtieth of a second, so 120 ticks are 2 seconds. A negative number means a
  // minute, unless it is kNoTimeOut. The deadline covers connecting and the reply together.
  const Clock::Span patience = ticks < 0 ? 60s : ticks * Clock::Span(1s) / 60;
  const Clock::Span until = ticks == kNoTimeOut ? kForever : Clock::Now() + patience;
  AEConnection connection(AddressOf(event), until);
  if (connection.error()) return connection.error();
  if (!connection.IsToItself()) SettleFiles(LookAt::kTree);  // the event may name them
  AppleEvent received = EmptyReply();
  const bool waits = (mode & kAEWaitReply) != kAENoReply;
  // An event to itself is handled before AESend returns, whatever the mode and the time limit, and
  // ahead of those still posted.
  int32_t answer = connection.IsToItself()
                       ? Answer(AppleEvent(event), received)  // a copy: the handler may change what it was sent
                       : connection.Send(event, waits ? &received : nullptr, until);
  if (reply) *reply = std::move(received);
  return answer;
}

void PostLaunchEvent() {
  AEDesc documents = AECreateList();
  char** arguments = *ArgumentValues();
  for (int32_t i = 1; i < *ArgumentCount() && arguments[i]; ++i) {
    std::error_code none;
    auto path = std::filesystem::absolute(arguments[i], none);
    // Only arguments that name something existing count, so options usually drop out. If none is
    // left, the event is "oapp" instead of "odoc".
    if (std::filesystem::exists(path, none)) AEPutItem(documents, AECreateDesc(kFilePath, path.string()));
  }
  AppleEvent event = AECreateAppleEvent(kCore, documents.items.empty() ? "oapp"_type : "odoc"_type);
  if (!documents.items.empty()) AEPutParam(event, kDirectParameter, std::move(documents));
  PostAppleEvent(std::move(event));
}

void NoteSheetInTheWay() { isSheetInTheWay = true; }

// Whoever sends a second signal may have no other way to the application: its sheet can't be seen, or nobody is there.
static void FollowRefusal() {
  constexpr Clock::Span kInsists = std::chrono::seconds(10);
  static Clock::Span before = -kInsists;
  if (!isSheetInTheWay) return;
  const Clock::Span now = Clock::Now();
  // The first refusal only notes its time, as before starts 10 seconds below zero. With refusals
  // at 5 and 12 seconds the second ends the process; at 5 and 16 it merely counts as a new first
  // one.
  if (now - std::exchange(before, now) < kInsists)
    EndProcess("This program was told twice to end, while a question of its own waited for an answer.");
}

bool IsTerminated() { return terminated; }
void PostQuitIfTerminated() {
  if (!terminated) return;
  // Cleared before posting, so that a signal arriving meanwhile sets it anew and isn't lost.
  terminated = 0;
  PostAppleEvent(AECreateAppleEvent(kCore, "quit"_type), [](int32_t, const AppleEvent&) { FollowRefusal(); });
}
// A "quit" whose handler is running no longer counts, as Process has already taken it out.
bool IsQuitPosted() {
  return std::ranges::any_of(Posted(), [](const PostedEvent& each) {
    return EventClassOf(each.event) == kCore && EventIDOf(each.event) == "quit"_type;
  });
}
}  // namespace qz
