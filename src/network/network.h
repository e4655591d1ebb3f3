// Sockets and serial ports, as far as the running application asks for them.
#pragma once
#include "platform/clock.h"
#include "qzruntime/abi.h"

namespace qz {
int32_t NetInit();
bool IsNetInitialized();
// The end. NetTerm frees the ports, and hands the system what it takes at once; it answers whether a peer still takes
// more. For that, FinishSending waits some seconds at most.
bool NetTerm();
void FinishSending(void (*prepareToWait)());
void SerialShutdown();  // closes the ports

// For the main loop. Busy code gives time only to sockets without a language object, whatever the last wait has told.
bool NetIdle(bool onlyWithoutControl);
bool SocketsHavePendingData();  // some have work that waits for nothing
bool SocketsTryAgain();         // some try again what found no room, a few times a second
void RunFireSerial();           // the events of serial ports
bool HasSerialControls();

void CloseSocketObject(RuntimeObject* object);  // when it is a socket of any kind

// While the application is stopped in the debugger, language objects hear nothing of their sockets.
void DebuggerSuspendSocketDispatcher();
void DebuggerResumeSocketDispatcher();
bool IsSuspendedForDebugger();
}  // namespace qz
