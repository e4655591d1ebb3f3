// Sockets and serial ports, as far as the running application asks for them.
#pragma once

namespace qz {
void NetInit();
void NetTerm();
void SerialShutdown();  // closes the ports

// For the main loop.
void NetIdle(bool fromBusyCode);  // gives the sockets time
bool SocketsHavePendingData();
void RunFireSerial();  // the events of serial ports
bool HasSerialControls();
}  // namespace qz
