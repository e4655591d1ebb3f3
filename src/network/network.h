// Sockets and serial ports, as far as start-up and shutdown ask for them.
#pragma once

namespace qz {
void NetInit();
void NetTerm();
void SerialShutdown();  // closes the ports
}  // namespace qz
