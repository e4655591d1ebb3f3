/*
 * Joins the language's TCPSocket, UDPSocket, ServerSocket and Datagram classes to the sockets of
 * the library. The class functions list which exported function serves which member; these find
 * the socket in the object's fields and pass the call on, mostly with the object held, since
 * handlers may run meanwhile. In the other direction, the socketFire functions turn reports into
 * events on the object. Port, address and options are stored in the object and reach the socket on
 * Connect or Listen. Constructors create the socket, and EndSocketOf parts the object from it.
 */
#include "network/RuntimeSocketAccessors.h"

#include <algorithm>
#include <utility>

#include "network/RunIPCSocket.h"
#include "network/ServerSocketPackage.h"
#include "network/StreamMembers.h"
#include "network/TCPSocket.h"
#include "network/UDPSocket.h"
#include "qzruntime/network/RunIPCSocket.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/strings/numbertexts.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/Interfaces.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/alert.h"
#include "strings/KOVAstring.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
constexpr char kFile[] = "RuntimeSocketAccessors";

// The shared fields come first, here as in UDPSocketControl, so that Fields() can read port,
// socket and lastError of an object without knowing its class. A field placed before `core` would
// break that.
struct SocketControl {
  SocketCoreControl core;
  stringStorage* address;
};
// Keeps the options as the application set them, also while the socket is closed; Bind hands them
// over once it is open.
struct UDPSocketControl {
  SocketCoreControl core;
  int32_t routerHops;
  uint8_t sendToSelf;
  uint8_t limitsAll;  // the application has set RouterHops, which limits ordinary datagrams too from then on
};
// Only carries data and has no socket. Both texts are references of its own, which the finalizer
// gives back.
struct DatagramObject {
  RuntimeObject object;
  stringStorage *address, *data;
  int32_t port;
};

// These events serve TCP and UDP sockets alike. A ServerSocket has an Error event of its own,
// which brings the code as an argument.
struct SocketCoreEvents {
  Event<void()> DataAvailable{"DataAvailable()"};
  Event<void()> Error{"Error()"};
  Event<void(uint8_t)> SendComplete{"SendComplete(userAborted As Boolean)"};
};
SocketCoreEvents SocketCoreHooks;
struct TCPSocketEvents {
  Event<void()> Connected{"Connected()"};
  Event<uint8_t(int32_t, int32_t)> SendProgress{"SendProgress(bytesSent As Integer, bytesLeft As Integer) As Boolean"};
};
TCPSocketEvents TCPSocketHooks;
struct ServerSocketEvents {
  Event<RuntimeObject*()> AddSocket{"AddSocket() As TCPSocket"};
  Event<void(int32_t)> Error{"Error(ErrorCode As Integer)"};
};
ServerSocketEvents ServerSocketHooks;

// Expects an object that isn't null and whose fields begin with a SocketCoreControl.
SocketCoreControl* Fields(RuntimeObject* object) { return Instance<SocketCoreControl>(object); }

// The socket behind an object, or null.
SocketCore* SocketOf(RuntimeObject* object) {
  if (!object) FailedAssertion(kFile, 0, "ctl");
  return object ? Fields(object)->socket : nullptr;
}
// The casts are unchecked. This one fits objects whose constructor called CreateTCPSocket, which
// are TCPSocket and ServerSocket; the next one fits UDPSocket alone.
TCPSocket* TCPSocketOf(RuntimeObject* object) { return static_cast<TCPSocket*>(SocketOf(object)); }
UDPSocket* UDPSocketOf(RuntimeObject* object) { return static_cast<UDPSocket*>(SocketOf(object)); }
using Members = StreamMembers<TCPSocketOf>;

stringStorage* Labelled(string text, RuntimeObject* encoding) {
  text.Label(GetEncodingFromTEObject(encoding));
  return text.Detach();
}

// The object lives as long as the socket does what it is asked.
template <class Run>
void WhileHeld(RuntimeObject* object, Run run) {
  // Events fired during the call may release the application's last reference. For a null object,
  // or once the socket has ended, `run` isn't called, so its body may rely on both.
  Object held(object);
  if (SocketCore* socket = SocketOf(object)) run(socket);
}

void EndSocketOf(RuntimeObject* object) {
  // The pointer leaves the object before the socket ends, so code that runs during End finds no
  // socket here, and a second call has nothing left to do.
  if (SocketCore* socket = std::exchange(Fields(object)->socket, nullptr)) socket->End();
  RuntimeUnlockObject(std::exchange(Fields(object)->networkInterface, nullptr));
}

int32_t DebuggerSocketCount() { return CountSocketControls(); }
// The lookup locks the object that it answers, so the caller receives a reference of its own.
RuntimeObject* DebuggerSocketLookup(int32_t, int32_t index) { return RuntimeLockObject(SocketControlAt(index)); }
}  // namespace

// ---- The classes ----

ObjectDefinition* SocketCoreClass() {
  // Names no initializer: each subclass creates the kind of socket that it needs. An object of
  // SocketCore itself therefore has none from here.
  static ObjectDefinition* const definition = Define(
      {.name = "SocketCore",
       .objectSize = sizeof(SocketCoreControl),
       .properties = {Property<SocketPortGetter, SocketPortSetter>("Port As Integer"),
                      Property<socketLocalAddressGetter>("LocalAddress As String"),
                      Property<socketLastErrorCode>("LastErrorCode As Integer"),
                      Property<SocketIsConnected>("IsConnected As Boolean"),
                      Field("NetworkInterface As NetworkInterface", QZ_FIELD(SocketCoreControl, networkInterface)),
                      Property<SocketGetHandle>("Handle As Integer")},
       .methods = {Method<socketClose>("Close()"), Method<socketPoll>("Poll()"), Method<SocketPurge>("Purge()"),
                   Method<SocketConnect>("Connect()")},
       .events = Events(SocketCoreHooks),
       .entryPoints = {Code<DebuggerSocketCount>(), Code<DebuggerSocketLookup>()}});
  return definition;
}

ObjectDefinition* TCPSocketClass() {
  // The fields extend those of SocketCore, so the size covers both. ReadError and WriteError lead
  // to one function, as there is a single lastError for both directions.
  static ObjectDefinition* const definition =
      Define({.name = "TCPSocket",
              .super = SocketCoreClass(),
              .objectSize = sizeof(SocketControl),
              .initializer = Code<RuntimeSocketConstructor>(),
              .finalizer = Code<RuntimeSocketDestructor>(),
              .properties = {Field("Address As String", QZ_FIELD(SocketControl, address)),
                             Property<socketRemoteAddressGetter>("RemoteAddress As String"),
                             Property<socketPPPStatus>("PPPStatus As Integer"),
                             Property<SocketBytesAvailable>("BytesAvailable As Integer"),
                             Property<TCPSocketBytesLeftToSend>("BytesLeftToSend As Integer")},
              .methods = {Method<SocketListen>("Listen()"),
                          Method<socketRead>("Read(byteCount As Integer, encoding As TextEncoding = nil) As String"),
                          Method<SocketReadAll>("ReadAll(encoding As TextEncoding = nil) As String"),
                          Method<SocketWrite>("Write(Text As String)"), Method<socketPPPConnect>("PPPConnect()"),
                          Method<socketPPPDisconnect>("PPPDisconnect()"), Method<SocketDisconnect>("Disconnect()"),
                          Method<socketLookahead>("Lookahead(encoding As TextEncoding = nil) As String"),
                          Method<TCPSocketEof>("EOF() As Boolean"), Method<SocketHasError>("ReadError() As Boolean"),
                          Method<TCPSocketFlush>("Flush()"), Method<SocketHasError>("WriteError() As Boolean")},
              .events = Events(TCPSocketHooks),
              .interfaces = {ReadableInterface(), WriteableInterface()}});
  return definition;
}

ObjectDefinition* OldSocketClass() {  // for older projects
  // Adds a second name and nothing else; all members and the socket itself come from TCPSocket.
  static ObjectDefinition* const definition = Define({.name = "Socket", .super = TCPSocketClass()});
  return definition;
}

ObjectDefinition* UDPSocketClass() {
  // RouterHops and SendToSelf are read straight from the fields, but written through functions,
  // which also pass the new value to the socket.
  static ObjectDefinition* const definition = Define(
      {.name = "UDPSocket",
       .super = SocketCoreClass(),
       .objectSize = sizeof(UDPSocketControl),
       .initializer = Code<RuntimeUDPSocketConstructor>(),
       .finalizer = Code<RuntimeUDPSocketDestructor>(),
       .properties = {Field<UDPSocketRouterHops>("RouterHops As Integer", QZ_FIELD(UDPSocketControl, routerHops)),
                      Field<UDPSocketSetLoopback>("SendToSelf As Boolean", QZ_FIELD(UDPSocketControl, sendToSelf)),
                      Property<PacketsAvailableGetter>("PacketsAvailable As Integer"),
                      Property<UDPSocketGetBroadcast>("BroadcastAddress As String"),
                      Property<UDPSocketPacketsLeftToSend>("PacketsLeftToSend As Integer")},
       .methods = {Method<SocketJoinMulticastGroup>("JoinMulticastGroup(Group As String) As Boolean"),
                   Method<SocketLeaveMulticastGroup>("LeaveMulticastGroup(Group As String)"),
                   Method<UDPSocketWrite>("Write(Address As String, Data As String)"),
                   Method<UDPSocketWriteDatagram>("Write(data As Datagram)"),
                   Method<UDPReadDatagram>("Read(encoding As TextEncoding = nil) As Datagram")}});
  return definition;
}

ObjectDefinition* DatagramClassLookup() {
  static ObjectDefinition* const definition =
      Define({.name = "Datagram",
              .objectSize = sizeof(DatagramObject),
              .finalizer = Code<RuntimeDatagramFinalizer>(),
              .properties = {Field("Address As String", QZ_FIELD(DatagramObject, address)),
                             Field("Data As String", QZ_FIELD(DatagramObject, data)),
                             Field("Port As Integer", QZ_FIELD(DatagramObject, port))}});
  return definition;
}

ObjectDefinition* ServerSocketClass() {
  // Has no superclass, although its fields begin with the same core. So it can use functions such
  // as socketLocalAddressGetter, while ObjectIsa doesn't count it as a SocketCore.
  static ObjectDefinition* const definition =
      Define({.name = "ServerSocket",
              .objectSize = sizeof(ServerSocketControl),
              .initializer = Code<RuntimeServerSocketConstructor>(),
              .finalizer = Code<RuntimeServerSocketDestructor>(),
              .properties = {Property<ServerSocketPortGetter, ServerSocketPortSetter>("Port As Integer"),
                             Field<ServerSocketSetMinSockets>("MinimumSocketsAvailable As Integer",
                                                              QZ_FIELD(ServerSocketControl, minimum)),
                             Field<ServerSocketSetMaxSockets>("MaximumSocketsConnected As Integer",
                                                              QZ_FIELD(ServerSocketControl, maximum)),
                             Property<socketLocalAddressGetter>("LocalAddress As String"),
                             Property<serverSocketIsListening>("IsListening As Boolean"),
                             Field("NetworkInterface As NetworkInterface",
                                   QZ_FIELD(ServerSocketControl, core.networkInterface)),
                             Property<ServerSocketGetHandle>("Handle As Integer")},
              .methods = {Method<ServerSocketListen>("Listen()"), Method<ServerSocketClose>("StopListening()"),
                          Method<ServerSocketGetActiveSockets>("ActiveConnections() As TCPSocket()")},
              .events = Events(ServerSocketHooks)});
  return definition;
}

// The three classes don't derive from each other, so each needs its own test, and an object of
// another class is left alone.
void CloseSocketObject(RuntimeObject* object) {
  if (ObjectIsa(object, SocketCoreClass())) socketClose(object);
  if (ObjectIsa(object, ServerSocketClass())) ServerSocketClose(object);
  if (ObjectIsa(object, IPCSocketClass())) IPCSocketClose(object);
}

// ---- Events ----

void socketFireConnectedEvent(RuntimeObject* control) { TCPSocketHooks.Connected.Fire(control); }
void socketFireDataReceivedEvent(RuntimeObject* control) { SocketCoreHooks.DataAvailable.Fire(control); }
void socketFireSendCompleteEvent(RuntimeObject* control, bool userAborted) {
  SocketCoreHooks.SendComplete.Fire(control, userAborted);
}
bool socketFireSendProgressEvent(RuntimeObject* control, int32_t bytesSent, int32_t bytesLeft) {
  auto answer = TCPSocketHooks.SendProgress.Fire(control, bytesSent, bytesLeft);
  // A handler that raised an exception counts as having answered false, whatever its result holds.
  return !answer.raised && answer.result;
}
void socketFireErrorEvent(RuntimeObject* control) {
  if (!control) return;
  // Copied before the event fires, because LastErrorCode reads the object's field and not the
  // socket. Without a socket the earlier code stays.
  if (SocketCore* socket = Fields(control)->socket) Fields(control)->lastError = socket->GetLastError();
  SocketCoreHooks.Error.Fire(control);
}
void ServerSocketFireErrorEvent(RuntimeObject* server, int32_t code) { ServerSocketHooks.Error.Fire(server, code); }

// Answers null when there is no server or the handler raised an exception, which then stands
// alone. A handler that returned nil without raising goes through RaiseNilObject instead.
RuntimeObject* ServerSocketFireAddSocketEvent(RuntimeObject* server) {
  if (!server) return nullptr;
  auto answer = ServerSocketHooks.AddSocket.Fire(server);
  if (answer.raised) return nullptr;
  if (!answer.result) return RaiseNilObject();
  return answer.result;
}

// ---- All sockets ----

QZ_EXPORT int32_t SocketPortGetter(RuntimeObject* object, intptr_t) {
  SocketCore* socket = SocketOf(object);
  const bool isBound = socket && (socket->IsConnected() || socket->IsListening());
  int32_t bound = isBound ? socket->ActualPortBoundTo() : -1;
  return bound != -1 || !object ? bound : Fields(object)->port;
}
// Only stores the number. A socket that is already open keeps its port, and the next Connect or
// Listen takes the new one.
QZ_EXPORT void SocketPortSetter(RuntimeObject* object, intptr_t, int32_t port) { Fields(object)->port = port; }
QZ_EXPORT stringStorage* socketLocalAddressGetter(RuntimeObject* object, intptr_t) {
  return DottedAddress(GetLocalIPAddress(ChosenInterface(object))).Detach();
}
QZ_EXPORT int32_t socketLastErrorCode(RuntimeObject* object, intptr_t) {
  // Answers the object's own copy, which outlasts the socket.
  return object ? Fields(object)->lastError : 0;
}
QZ_EXPORT uint8_t SocketIsConnected(RuntimeObject* object, intptr_t) {
  // Made over SocketOf rather than TCPSocketOf, so that UDP sockets can use it too.
  return StreamMembers<SocketOf>::IsConnected(object);
}
QZ_EXPORT int32_t SocketGetHandle(RuntimeObject* object, intptr_t) { return StreamMembers<SocketOf>::Handle(object); }
QZ_EXPORT void socketClose(RuntimeObject* object) {
  // Closing may run handlers, hence the hold; Poll and Purge below are called the same way.
  WhileHeld(object, [](SocketCore* socket) { socket->Close(); });
}
QZ_EXPORT void socketPoll(RuntimeObject* object) {
  WhileHeld(object, [](SocketCore* socket) { socket->Poll(); });
}
QZ_EXPORT void SocketPurge(RuntimeObject* object) {
  WhileHeld(object, [](SocketCore* socket) { socket->Purge(); });
}

namespace {
void Bind(RuntimeObject* object) {
  auto* fields = Instance<UDPSocketControl>(object);
  UDPSocket* socket = UDPSocketOf(object);
  socket->Open(fields->core.port);
  // The options belong to an open socket, so they follow Open, and are skipped if it failed. They
  // come from the fields, which is why RouterHops and SendToSelf may be set before Connect.
  if (!socket->IsConnected()) return;
  socket->SetMulticastLoopback(fields->sendToSelf);
  socket->SetMulticastTTL(fields->routerHops, fields->limitsAll);
}

// What was told before gets its last turn, as when the main loop had run once more.
TCPSocket* Prepare(RuntimeObject* object) {
  TCPSocket* socket = TCPSocketOf(object);
  // Comes before lastError is cleared: an error still waiting is told in this Poll and writes
  // lastError, and would otherwise pass for one of the new attempt.
  if (socket->HasToldEvents()) socket->Poll();
  Fields(object)->lastError = 0;
  return socket;
}
}  // namespace

QZ_EXPORT void SocketConnect(RuntimeObject* object) {
  WhileHeld(object, [&](SocketCore*) {
    // Has to be asked first, since what follows treats the object as a TCPSocket. For UDP,
    // connecting means no more than binding the port.
    if (ObjectIsa(object, UDPSocketClass())) {
      Fields(object)->lastError = 0;
      return Bind(object);
    }
    string address(Instance<SocketControl>(object)->address);
    // Spares the lookup of the name. Only the local text changes; the Address property keeps
    // "localhost".
    if (address.Compare("localhost") == 0) address = "127.0.0.1";
    // Prepare runs before the arguments are evaluated, so a handler that it sets off can still
    // change the port, whereas the address was read above.
    Prepare(object)->Connect(std::string(address.GetUTF8String().Bytes()), Fields(object)->port);
  });
}

// ---- TCPSocket ----

QZ_EXPORT void SocketListen(RuntimeObject* object) {
  // Takes the same way through Prepare as Connect, so old events are told and the old error is
  // cleared before listening begins.
  WhileHeld(object, [&](SocketCore*) { Prepare(object)->Listen(Fields(object)->port); });
}
QZ_EXPORT stringStorage* socketRead(RuntimeObject* object, int32_t count, RuntimeObject* encoding) {
  return Members::Read(object, count, encoding);
}
QZ_EXPORT stringStorage* SocketReadAll(RuntimeObject* object, RuntimeObject* encoding) {
  // -1 asks for everything that has arrived.
  return socketRead(object, -1, encoding);
}
QZ_EXPORT stringStorage* socketLookahead(RuntimeObject* object, RuntimeObject* encoding) {
  return Members::Lookahead(object, encoding);
}
QZ_EXPORT void SocketWrite(RuntimeObject* object, stringStorage* text) {
  // Members casts to TCPSocket unchecked, so an object of another class has to be turned away
  // here. Nothing is sent then, and no error is told.
  if (ObjectIsa(object, TCPSocketClass())) Members::Write(object, text);
}
QZ_EXPORT void TCPSocketFlush(RuntimeObject* object) {
  WhileHeld(object, [](SocketCore* socket) { static_cast<TCPSocket*>(socket)->Flush(); });
}
QZ_EXPORT void SocketDisconnect(RuntimeObject* object) {
  WhileHeld(object, [&](SocketCore* socket) {
    // Without a connection there is nothing to lose, so no event is fired either.
    if (!socket->IsConnected()) return;
    socket->Close();
    // The order matters: the code is set after Close, so that closing can't replace it, and before
    // the event, which copies it from the socket into lastError.
    socket->SetLastError(kLostConnection);
    socketFireErrorEvent(object);
  });
}
QZ_EXPORT uint8_t TCPSocketEof(RuntimeObject* object) { return Members::IsAtEnd(object); }
// True from the first error until a new Connect or Listen clears the code.
QZ_EXPORT uint8_t SocketHasError(RuntimeObject* object) { return socketLastErrorCode(object, 0) != 0; }
QZ_EXPORT stringStorage* socketRemoteAddressGetter(RuntimeObject* object, intptr_t) {
  Object held(object);
  TCPSocket* socket = TCPSocketOf(object);
  // Null, the empty text of the language, when the socket has ended.
  return socket ? socket->GetRemoteAddress().Detach() : nullptr;
}
QZ_EXPORT int32_t SocketBytesAvailable(RuntimeObject* object, intptr_t) { return Members::BytesAvailable(object); }
QZ_EXPORT int32_t TCPSocketBytesLeftToSend(RuntimeObject* object, intptr_t) { return Members::BytesLeftToSend(object); }
// The PPP members exist for the class table alone: the status is a constant 0, and the two calls
// do nothing.
QZ_EXPORT int32_t socketPPPStatus(RuntimeObject*, intptr_t) { return 0; }
QZ_EXPORT void socketPPPConnect(RuntimeObject*) {}
QZ_EXPORT void socketPPPDisconnect(RuntimeObject*) {}

// ---- UDPSocket ----

QZ_EXPORT void UDPSocketRouterHops(RuntimeObject* object, intptr_t, int32_t hops) {
  // Stored as well as applied, since a socket that isn't open yet gets the value from Bind.
  // Nothing here clears limitsAll again, so one assignment, even of the default 1, has a lasting
  // effect.
  Instance<UDPSocketControl>(object)->routerHops = hops;
  Instance<UDPSocketControl>(object)->limitsAll = true;
  WhileHeld(object, [&](SocketCore*) { UDPSocketOf(object)->SetMulticastTTL(hops, true); });
}
QZ_EXPORT void UDPSocketSetLoopback(RuntimeObject* object, intptr_t, uint8_t sendToSelf) {
  // Kept in the field for Bind, and passed on at once for a socket that is already open.
  Instance<UDPSocketControl>(object)->sendToSelf = sendToSelf;
  WhileHeld(object, [&](SocketCore*) { UDPSocketOf(object)->SetMulticastLoopback(sendToSelf); });
}
QZ_EXPORT int32_t PacketsAvailableGetter(RuntimeObject* object, intptr_t) {
  UDPSocket* socket = UDPSocketOf(object);
  // A socket that has ended counts as having no packets, and the same goes for those left to send.
  return socket ? socket->PacketsAvailable() : 0;
}
QZ_EXPORT int32_t UDPSocketPacketsLeftToSend(RuntimeObject* object, intptr_t) {
  UDPSocket* socket = UDPSocketOf(object);
  return socket ? socket->PacketsLeftToSend() : 0;
}
QZ_EXPORT stringStorage* UDPSocketGetBroadcast(RuntimeObject* object, intptr_t) {
  return DottedAddress(GetBroadcastAddress(ChosenInterface(object))).Detach();
}
QZ_EXPORT uint8_t SocketJoinMulticastGroup(RuntimeObject* object, stringStorage* group) {
  Object held(object);
  UDPSocket* socket = UDPSocketOf(object);
  // False also when there is no socket to join with.
  return socket && socket->JoinMulticastGroup(string(group));
}
QZ_EXPORT void SocketLeaveMulticastGroup(RuntimeObject* object, stringStorage* group) {
  WhileHeld(object, [&](SocketCore*) { UDPSocketOf(object)->LeaveMulticastGroup(string(group)); });
}

namespace {
// The port is the datagram's, or that behind a colon in its address, or the socket's own.
void Write(RuntimeObject* object, const string& to, uint32_t port, stringStorage* data) {
  std::string_view address = to.Bytes();
  // 0 means that the caller named no port. With a port given, the address goes on unchanged,
  // colons included.
  if (!port) {
    port = static_cast<uint32_t>(Fields(object)->port);
    size_t colon = address.find(':');
    if (colon != address.npos && address.find(':', colon + 1) == address.npos) {
      double value = StringVal(string(address.substr(colon + 1), kASCII).storage());
      // A number out of range becomes ~0u, which no port can be, rather than being cut to 16 bits:
      // "host:70000" would otherwise go to port 4464.
      port = value >= 0 && value <= 65535 ? static_cast<uint32_t>(value) : ~0u;
      address = address.substr(0, colon);
    }
  }
  // Address and data are copied into the datagram, so it doesn't depend on the texts of the
  // caller.
  WhileHeld(object, [&](SocketCore*) { UDPSocketOf(object)->Send({std::string(address), port, string(data)}); });
}
}  // namespace

QZ_EXPORT void UDPSocketWrite(RuntimeObject* object, stringStorage* address, stringStorage* data) {
  // The port 0 leaves the choice to the address and then to the socket.
  if (object) Write(object, string(address).GetUTF8String(), 0, data);
}
QZ_EXPORT void UDPSocketWriteDatagram(RuntimeObject* object, RuntimeObject* datagram) {
  if (!object || !datagram) return;
  auto* fields = Instance<DatagramObject>(datagram);
  // A datagram whose Port is 0 counts as having none and is sent like one written with an address
  // alone.
  Write(object, string(fields->address).GetUTF8String(), static_cast<uint32_t>(fields->port), fields->data);
}
// Takes the oldest packet off the socket and wraps it in a new Datagram object. Null means that
// nothing was waiting, so an application can read in a loop until then; a null object gives null
// as well, without the assertion in SocketOf.
QZ_EXPORT RuntimeObject* UDPReadDatagram(RuntimeObject* object, RuntimeObject* encoding) {
  UDPSocket* socket = object ? UDPSocketOf(object) : nullptr;
  std::optional<Datagram> oldest = socket ? socket->Read() : std::nullopt;
  if (!oldest) return nullptr;
  RuntimeObject* made = CreateInstance(DatagramClassLookup());
  if (!made) return nullptr;
  auto* fields = Instance<DatagramObject>(made);
  // Both texts are detached, so the new object owns their references until its finalizer unlocks
  // them.
  fields->address = Labelled(string(oldest->address, kASCII), encoding);
  fields->data = Labelled(std::move(oldest->data), encoding);
  fields->port = static_cast<int32_t>(oldest->port);
  return made;
}

// ---- ServerSocket ----

QZ_EXPORT int32_t ServerSocketPortGetter(RuntimeObject* object, intptr_t parameter) {
  // Works because a ServerSocket's fields begin with the same core as those of the other sockets.
  return SocketPortGetter(object, parameter);
}
QZ_EXPORT void ServerSocketPortSetter(RuntimeObject* object, intptr_t parameter, int32_t port) {
  SocketPortSetter(object, parameter, port);
}
QZ_EXPORT void ServerSocketSetMinSockets(RuntimeObject* object, intptr_t, int32_t count) {
  // Only stores the number, as does the maximum below; no socket is opened or closed by this call.
  Instance<ServerSocketControl>(object)->minimum = count;
}
QZ_EXPORT void ServerSocketSetMaxSockets(RuntimeObject* object, intptr_t, int32_t count) {
  Instance<ServerSocketControl>(object)->maximum = count;
}
QZ_EXPORT uint8_t serverSocketIsListening(RuntimeObject* object, intptr_t) {
  return object && TCPSocketOf(object)->IsListening();
}
QZ_EXPORT int32_t ServerSocketGetHandle(RuntimeObject* object, intptr_t parameter) {
  return SocketGetHandle(object, parameter);
}
QZ_EXPORT void ServerSocketListen(RuntimeObject* object) {
  WhileHeld(object, [&](SocketCore*) { TCPSocketOf(object)->Listen(Fields(object)->port); });
}
QZ_EXPORT void ServerSocketClose(RuntimeObject* object) { socketClose(object); }
QZ_EXPORT RuntimeArray* ServerSocketGetActiveSockets(RuntimeObject* object) {
  ArrayReference found = NewArray(kElementObject);
  TCPSocket* socket = TCPSocketOf(object);
  // Without a server part there are no connections, and the array comes back empty rather than
  // null.
  if (!found || !socket || !socket->Server()) return found.Detach();
  // A snapshot: connections that come or go later don't change the array. It holds the objects of
  // the language that belong to the sockets.
  for (TCPSocket* each : socket->Server()->Connections()) AppendObject(found.get(), each->Control());
  return found.Detach();
}

// ---- Beginning and end ----

QZ_EXPORT void RuntimeSocketConstructor(RuntimeObject* object) {
  // The object takes the socket over as a plain pointer, and EndSocketOf has to end it. The socket
  // gets the object and no delegate, the reverse of what IPCSocket does.
  Fields(object)->socket = CreateTCPSocket(object, nullptr).release();
}
QZ_EXPORT void RuntimeSocketDestructor(RuntimeObject* object) {
  // The field is null before the socket ends, so nothing that runs meanwhile can meet a text that
  // is already unlocked.
  RuntimeUnlockString(std::exchange(Instance<SocketControl>(object)->address, nullptr));
  EndSocketOf(object);
}
QZ_EXPORT void RuntimeUDPSocketConstructor(RuntimeObject* object) {
  Fields(object)->socket = CreateUDPSocket(object, nullptr).release();
  // The defaults for multicast: one hop, and the sender hears itself. limitsAll isn't set here, so
  // ordinary datagrams keep the system's limit until the application sets RouterHops.
  Instance<UDPSocketControl>(object)->routerHops = 1;
  Instance<UDPSocketControl>(object)->sendToSelf = true;
}
QZ_EXPORT void RuntimeUDPSocketDestructor(RuntimeObject* object) { EndSocketOf(object); }
QZ_EXPORT void RuntimeDatagramFinalizer(RuntimeObject* object) {
  // Gives back the references that UDPReadDatagram or an assignment has left in the fields.
  RuntimeUnlockString(Instance<DatagramObject>(object)->address);
  RuntimeUnlockString(Instance<DatagramObject>(object)->data);
}
QZ_EXPORT void RuntimeServerSocketConstructor(RuntimeObject* object) {
  auto* server = Instance<ServerSocketControl>(object);
  // Lifts both limits to at least 1 and keeps a larger value: 0 becomes 1, and 10 stays 10.
  server->minimum = std::max(server->minimum, 1);
  server->maximum = std::max(server->maximum, 1);
  server->core.socket = CreateTCPSocket(object, nullptr).release();
}
QZ_EXPORT void RuntimeServerSocketDestructor(RuntimeObject* object) { EndSocketOf(object); }
// These three have nothing to do, as the sockets are created by the initializers named in the
// class tables.
QZ_EXPORT void SocketCoreCtor(RuntimeObject*) {}
QZ_EXPORT void TCPSocketCtor(RuntimeObject*) {}
QZ_EXPORT void UDPSocketCtor(RuntimeObject*) {}

// ---- For plug-ins ----

QZ_EXPORT int32_t socketGetEvents(RuntimeObject* object) {
  SocketCore* socket = SocketOf(object);
  return socket ? static_cast<int32_t>(socket->GetEvents()) : 0;
}
QZ_EXPORT void socketDirectConnect(RuntimeObject* object, stringStorage* address, int32_t port) {
  if (!ObjectIsa(object, TCPSocketClass())) return;
  // The new text enters the field, and exchange brings out the old one. Locking the one and
  // unlocking the other leaves the field with one reference; the caller keeps its own.
  RuntimeLockUnlockStrings(address, std::exchange(Instance<SocketControl>(object)->address, address));
  Fields(object)->port = port;
  // Goes on like a Connect of the application, with address and port now in the fields, where the
  // properties show them afterwards.
  SocketConnect(object);
}
QZ_EXPORT void pluginSocketListen(RuntimeObject* object) {
  // An object of another class is passed over, since SocketListen would treat its socket as a
  // TCPSocket.
  if (ObjectIsa(object, TCPSocketClass())) SocketListen(object);
}
QZ_EXPORT stringStorage* pluginSocketRead(RuntimeObject* object, int32_t count) {
  // The calls for plug-ins have no parameter for an encoding and pass null, as the language does
  // when it is left out.
  return socketRead(object, count, nullptr);
}
QZ_EXPORT stringStorage* pluginSocketReadAll(RuntimeObject* object) { return SocketReadAll(object, nullptr); }
QZ_EXPORT stringStorage* pluginSocketLookahead(RuntimeObject* object) { return socketLookahead(object, nullptr); }
}  // namespace qz
