// Sockets and serial ports, as far as the running application asks for them.
#pragma once
#include "qzruntime/abi.h"

namespace qz {
void NetInit();
void NetTerm();
void SerialShutdown();  // closes the ports

// For the main loop.
void NetIdle(bool fromBusyCode);  // gives the sockets time
bool SocketsHavePendingData();
void RunFireSerial();  // the events of serial ports
bool HasSerialControls();

void CloseSocketObject(RuntimeObject* object);  // when it is a socket of any kind
}  // namespace qz
