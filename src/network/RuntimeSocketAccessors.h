// The socket classes of the language: their records, and the events that sockets tell them.
#pragma once
#include "runtime/ObjectModel/ObjectDefinition.h"

namespace qz {
class SocketCore;

// A SocketCore, TCPSocket, Socket or UDPSocket. It and its socket live and die together.
struct SocketCoreControl {
  RuntimeObject object;
  SocketCore* socket;
  int32_t port;
  int32_t lastError;
  RuntimeObject* networkInterface;
};
struct ServerSocketControl {
  SocketCoreControl core;
  int32_t minimum, maximum;
};

ObjectDefinition* SocketCoreClass();
ObjectDefinition* TCPSocketClass();
ObjectDefinition* OldSocketClass();
ObjectDefinition* UDPSocketClass();
ObjectDefinition* DatagramClassLookup();
ObjectDefinition* ServerSocketClass();

// Each does nothing for null, and where the application has no handler.
void socketFireConnectedEvent(RuntimeObject* control);
void socketFireDataReceivedEvent(RuntimeObject* control);
void socketFireSendCompleteEvent(RuntimeObject* control, bool userAborted);
bool socketFireSendProgressEvent(RuntimeObject* control, int32_t bytesSent, int32_t bytesLeft);  // true: abandon it
void socketFireErrorEvent(RuntimeObject* control);
void ServerSocketFireErrorEvent(RuntimeObject* server, int32_t code);
// A TCPSocket, for the caller. Without one NilObjectException is raised, and the answer is null.
RuntimeObject* ServerSocketFireAddSocketEvent(RuntimeObject* server);
}  // namespace qz
