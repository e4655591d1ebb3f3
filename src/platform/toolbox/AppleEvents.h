// Requests to the application: "aevt" "oapp" at its start, "odoc" with documents to open, "quit" when it shall end.
// Each has parameters by name, and gets a reply.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "platform/toolbox/OSType.h"

namespace qz {
struct AEDesc {
  OSType type = "null"_type;
  std::string data;
  std::vector<AEDesc> items;  // of a list
};
constexpr OSType kDirectParameter = "----"_type;
constexpr OSType kFilePath = "path"_type;  // the type of an AEDesc that holds a path of the system, in UTF-8

struct AppleEvent {
  OSType eventClass = 0;
  OSType eventID = 0;
  std::map<OSType, AEDesc> parameters;
};

// 0, or an error: the event then goes on to the next handler, when it is kEventNotDone.
using AppleEventHandler = int32_t (*)(const AppleEvent& event, AppleEvent& reply);
constexpr int32_t kEventNotDone = -1708;
constexpr int32_t kDescriptorNotFound = -1701;

void AEInstallEventHandler(OSType eventClass, OSType eventID, AppleEventHandler handler);  // "****": any

void PostAppleEvent(AppleEvent event);  // to the application's own queue
int32_t AEProcessAppleEvent();          // the oldest posted one; answers what its handler does

// What the system sends to an application that it starts: "oapp", or "odoc" where its arguments name files.
void PostLaunchEvent();

// From now on the signals that ask a process to end (SIGTERM, SIGINT, SIGHUP) become "quit". Before that is answered, a
// second one ends the process at once.
void TakeTerminationSignals();
void PostQuitIfTerminated();  // the queue asks for it
}  // namespace qz
