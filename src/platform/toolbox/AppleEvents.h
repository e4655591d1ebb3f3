// Requests to applications: "aevt" "oapp" at the start, "odoc" with documents to open, "quit" when the application
// shall end, and whatever else programs ask of each other. Each has parameters by keyword, and gets a reply.
#pragma once
#include <functional>

#include "platform/toolbox/AEDescriptors.h"

namespace qz {
using AppleEvent = AEDesc;  // a record whose attributes are its data; the reply is one too

// The application that an event is for: {0, 2} is this one, any other {1, its process ID}.
struct ProcessSerialNumber {
  uint32_t highLong = 0, lowLong = 2;
  bool operator==(const ProcessSerialNumber&) const = default;
};
// The address is of type "sign", a creator code, or "psn ", a serial number.
AEDesc CreateAddress(ProcessSerialNumber process);
AppleEvent AECreateAppleEvent(OSType eventClass, OSType eventID,
                              const AEDesc& address = CreateAddress(ProcessSerialNumber()));
bool IsAppleEvent(const AEDesc& desc);
OSType EventClassOf(const AppleEvent& event);  // this and the next two: of an event
OSType EventIDOf(const AppleEvent& event);
AEDesc AddressOf(const AppleEvent& event);

// 0, or an error: the event then goes on to the next handler, when it is kAEEventNotHandled.
using AppleEventHandler = int32_t (*)(const AppleEvent& event, AppleEvent& reply);
void AEInstallEventHandler(OSType eventClass, OSType eventID, AppleEventHandler handler);  // "****": any

// To the application's own queue. Whoever waits for the answer gets what the handler answered, and its reply. `waiting`
// is the process that does nothing else until then, if there is one.
using WhenAnswered = std::function<void(int32_t answer, const AppleEvent& reply)>;
void PostAppleEvent(AppleEvent event, WhenAnswered answered = nullptr, int32_t waiting = 0);
int32_t AEProcessAppleEvent();           // the oldest posted one; answers what its handler does
bool AEProcessEventOf(int32_t waiting);  // the oldest of that process; false: there is none

// An event for this application goes straight to its handler. While another one is asked, nothing else runs here but
// the handler of what that one asks in its turn, as it can't answer before. Answers what the handler there does, or an
// error: kAEConnectionInvalid when nobody is there, kAETimeout.
enum AESendMode : int32_t { kAENoReply = 1, kAEWaitReply = 3, kAECanInteract = 0x20, kAECanSwitchLayer = 0x40 };
constexpr int32_t kAEDefaultTimeout = -1, kNoTimeOut = -2;  // instead of ticks; the first is a minute
int32_t AESend(const AppleEvent& event, AppleEvent* reply, int32_t mode, int32_t ticks);

// What the system sends to an application that it starts: "oapp", or "odoc" where its arguments name files.
void PostLaunchEvent();

// From now on the signals that ask a process to end (SIGTERM, SIGINT, SIGHUP) become "quit". Before that is answered, a
// second one ends the process at once.
void TakeTerminationSignals();
void NoteSheetInTheWay();     // of "quit": where it keeps off two signals within ten seconds, the process ends in order
bool IsTerminated();          // by such a signal, which nobody has seen yet
void PostQuitIfTerminated();  // the queue asks for it
bool IsQuitPosted();          // and nobody has answered it yet
}  // namespace qz
