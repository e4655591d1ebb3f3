#include "platform/toolbox/AppleEvents.h"

#include <algorithm>
#include <csignal>
#include <deque>
#include <filesystem>

#include "platform/process.h"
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
  static auto& handlers = *new std::vector<Registered>;
  return handlers;
}
std::deque<AppleEvent>& Posted() {
  static auto& posted = *new std::deque<AppleEvent>;
  return posted;
}

volatile sig_atomic_t terminated;

void AskToQuit(int) {
  terminated = 1;
  Wake();
}
}  // namespace

void TakeTerminationSignals() {
  for (int signal : {SIGTERM, SIGINT, SIGHUP}) {
    struct sigaction known;
    bool isFree = sigaction(signal, nullptr, &known) == 0 && known.sa_handler == SIG_DFL;
    if (!isFree) continue;  // the application has its own
    struct sigaction own {};
    own.sa_handler = AskToQuit;
    own.sa_flags = SA_RESTART | static_cast<int>(SA_RESETHAND);
    sigaction(signal, &own, nullptr);
  }
}

void AEInstallEventHandler(OSType eventClass, OSType eventID, AppleEventHandler handler) {
  auto same = [&](const Registered& each) { return each.eventClass == eventClass && each.eventID == eventID; };
  std::erase_if(Handlers(), same);
  Handlers().push_back({eventClass, eventID, handler});
}

void PostAppleEvent(AppleEvent event) {
  Posted().push_back(std::move(event));
  PostEventToQueue(CreateEvent("eppc"_type, 1));
}

static int32_t Answer(const AppleEvent& event) {
  AppleEvent reply{kCore, "ansr"_type, {}};
  for (bool exactly : {true, false})
    for (const Registered& each : std::vector(Handlers())) {
      bool isExact = each.eventClass == event.eventClass && each.eventID == event.eventID;
      bool fits = (each.eventClass == kAny || each.eventClass == event.eventClass) &&
                  (each.eventID == kAny || each.eventID == event.eventID);
      if (isExact != exactly || !fits) continue;
      int32_t answer = each.handler(event, reply);
      if (answer != kEventNotDone) return answer;
    }
  return kEventNotDone;
}

int32_t AEProcessAppleEvent() {
  if (Posted().empty()) return kEventNotDone;
  AppleEvent event = std::move(Posted().front());
  Posted().pop_front();
  int32_t answer = Answer(event);
  if (event.eventClass == kCore && event.eventID == "quit"_type) TakeTerminationSignals();  // it may have been refused
  return answer;
}

void PostLaunchEvent() {
  AEDesc documents{"list"_type, {}, {}};
  char** arguments = *ArgumentValues();
  for (int32_t i = 1; i < *ArgumentCount() && arguments[i]; ++i) {
    std::error_code none;
    auto path = std::filesystem::absolute(arguments[i], none);
    if (std::filesystem::exists(path, none)) documents.items.push_back({kFilePath, path.string(), {}});
  }
  if (documents.items.empty()) return PostAppleEvent({kCore, "oapp"_type, {}});
  PostAppleEvent({kCore, "odoc"_type, {{kDirectParameter, std::move(documents)}}});
}

void PostQuitIfTerminated() {
  if (!terminated) return;
  terminated = 0;
  PostAppleEvent({kCore, "quit"_type, {}});
}
}  // namespace qz
