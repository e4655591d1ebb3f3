/*
 * Puts the language's IPCSocket class on top of the IPCSocket of the library. The initializer
 * gives each object a socket and an event manager, and the finalizer deletes both. Calls of the
 * application go from the exported functions through SocketOf, or through the stream functions
 * shared with other sockets, to the socket. What the socket reports comes back through the
 * manager, which fires the event on the object. Connect and Listen both pass through Begin, which
 * checks and translates the path first.
 */
#include "network/RunIPCSocket.h"

#include "files/FolderItemImp/FolderItemImp.h"
#include "network/StreamMembers.h"
#include "qzruntime/network/RunIPCSocket.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"
#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/Interfaces.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/alert.h"
#include "strings/TextEncodingUtil.h"

namespace qz {
namespace {
constexpr char kFile[] = "Common/RunIPCSocket";

class IPCSocketEventManager;
// The fields of an object. It owns the manager and the socket, and holds a reference to the path.
// lastError is the code that ReadError and WriteError test; the error callback and the
// LastErrorCode getter write it, and Begin clears it.
struct IPCSocketControl {
  RuntimeObject object;
  IPCSocketEventManager* manager;
  IPCSocket* socket;
  stringStorage* path;
  int32_t lastError;
};

struct IPCSocketEvents {
  Event<void()> Connected{"Connected()"};
  Event<void()> DataAvailable{"DataAvailable()"};
  Event<void()> Error{"Error()"};
};
// One set of hooks serves all objects; Fire is told which of them the event is for.
IPCSocketEvents IPCSocketHooks;

// Ties one socket to one object. The object owns the manager, so the pointer back to it is a plain
// one and holds no reference; a counted one would keep the object alive forever.
class IPCSocketEventManager : public IPCSocketDelegate {
 public:
  explicit IPCSocketEventManager(RuntimeObject* owner) : owner_(owner) {}
  void IPCSocketConnected(IPCSocket*) override { IPCSocketHooks.Connected.Fire(owner_); }
  void IPCSocketDataReceived(IPCSocket*) override { IPCSocketHooks.DataAvailable.Fire(owner_); }
  void IPCSocketError(IPCSocket*, int32_t code) override {
    // Stored before the event fires, so that a handler that asks ReadError or WriteError already
    // gets the new state.
    Instance<IPCSocketControl>(owner_)->lastError = code;
    IPCSocketHooks.Error.Fire(owner_);
  }

 private:
  RuntimeObject* owner_;
};

// Reports a null object as a failed assertion and then answers null, so callers still have to test
// the result.
IPCSocket* SocketOf(RuntimeObject* object) {
  if (!object) FailedAssertion(kFile, 0, "ctl");
  return object ? Instance<IPCSocketControl>(object)->socket : nullptr;
}

using Members = StreamMembers<SocketOf>;

// What begins with the name of a volume is the language's form; all else is the system's, also a name alone.
std::string SystemPathOf(const string& path) {
  const std::string text(ConvertEncoding(path, kUTF8).Bytes());
  const size_t colon = text.find(':');
  // The order of the tests counts: the volume is looked up only once a colon is known to exist
  // behind at least one character. "/tmp/a:b" and "name" stay as they are; "Disk:folder:name" is
  // translated only if "Disk:" yields an item, and otherwise it too is taken as the system's.
  const bool isSystemPath = colon == 0 || colon == text.npos || text.starts_with('/') ||
                            !FolderItemImp::New(string(text.substr(0, colon + 1), kUTF8));
  if (isSystemPath) return text;
  const FolderItemRef item = FolderItemImp::New(string(text, kUTF8));
  return item ? *item->SystemPath() : text + "/nowhere";  // which fails as its folder would, since that isn't there
}

void Begin(RuntimeObject* object, void (IPCSocket::*begin)()) {
  // Beginning can fire events, and a handler may drop the last reference to the object.
  Object held(object);
  IPCSocket* socket = SocketOf(object);
  if (!socket) return;
  auto* fields = Instance<IPCSocketControl>(object);
  if (!Length(fields->path)) {
    // The socket gets the code as well, because the LastErrorCode getter copies the socket's code
    // over lastError; with the event alone it would answer an older one.
    socket->SetLastError(kInvalidStateError);
    return fields->manager->IPCSocketError(socket, kInvalidStateError);
  }
  fields->lastError = 0;
  // The path is translated and set at each start, so a change of Path takes effect with the next
  // Connect or Listen.
  socket->SetPipeName(SystemPathOf(string(fields->path)));
  (socket->*begin)();
}
}  // namespace

ObjectDefinition* IPCSocketClass() {
  // Built at the first call and kept from then on. Each entry pairs a declaration in the language
  // with the function behind it; ReadError and WriteError share one, as the object keeps a single
  // error code.
  static ObjectDefinition* const definition =
      Define({.name = "IPCSocket",
              .objectSize = sizeof(IPCSocketControl),
              .initializer = Code<IPCSocketInitializer>(),
              .finalizer = Code<IPCSocketFinalizer>(),
              .properties = {Field("Path As String", QZ_FIELD(IPCSocketControl, path)),
                             Property<IPCSocketLastErrorGetter>("LastErrorCode As Integer"),
                             Property<IPCSocketIsConnected>("IsConnected As Boolean"),
                             Property<IPCSocketGetHandle>("Handle As Integer"),
                             Property<IPCSocketBytesAvailable>("BytesAvailable As Integer"),
                             Property<IPCSocketBytesLeftToSend>("BytesLeftToSend As Integer")},
              .methods = {Method<IPCSocketConnect>("Connect()"), Method<IPCSocketListen>("Listen()"),
                          Method<IPCSocketRead>("Read(byteCount As Integer, encoding As TextEncoding = nil) As String"),
                          Method<IPCSocketReadAll>("ReadAll(encoding As TextEncoding = nil) As String"),
                          Method<IPCSocketLookahead>("Lookahead(encoding As TextEncoding = nil) As String"),
                          Method<IPCSocketWrite>("Write(Text As String)"), Method<IPCSocketPoll>("Poll()"),
                          Method<IPCSocketFlush>("Flush()"), Method<IPCSocketEOF>("EOF() As Boolean"),
                          Method<IPCSocketHadError>("ReadError() As Boolean"),
                          Method<IPCSocketHadError>("WriteError() As Boolean"), Method<IPCSocketClose>("Close()")},
              .events = Events(IPCSocketHooks),
              .interfaces = {ReadableInterface(), WriteableInterface()}});
  return definition;
}

QZ_EXPORT void IPCSocketConnect(RuntimeObject* object) { Begin(object, &IPCSocket::Connect); }
QZ_EXPORT void IPCSocketListen(RuntimeObject* object) { Begin(object, &IPCSocket::Listen); }

QZ_EXPORT stringStorage* IPCSocketRead(RuntimeObject* object, int32_t count, RuntimeObject* encoding) {
  return Members::Read(object, count, encoding);
}
QZ_EXPORT stringStorage* IPCSocketReadAll(RuntimeObject* object, RuntimeObject* encoding) {
  // A count of -1 stands for everything that has arrived.
  return IPCSocketRead(object, -1, encoding);
}
QZ_EXPORT stringStorage* IPCSocketLookahead(RuntimeObject* object, RuntimeObject* encoding) {
  return Members::Lookahead(object, encoding);
}
QZ_EXPORT void IPCSocketWrite(RuntimeObject* object, stringStorage* text) { Members::Write(object, text); }
QZ_EXPORT void IPCSocketPoll(RuntimeObject* object) {
  // Polling can run handlers, which may let go of the object.
  Object held(object);
  if (IPCSocket* socket = SocketOf(object)) socket->Poll();
}
QZ_EXPORT void IPCSocketFlush(RuntimeObject* object) { IPCSocketPoll(object); }
QZ_EXPORT uint8_t IPCSocketEOF(RuntimeObject* object) { return Members::IsAtEnd(object); }
// Answers false for a null object without an assertion. The code stays until the next Connect or
// Listen clears it or the LastErrorCode getter replaces it.
QZ_EXPORT uint8_t IPCSocketHadError(RuntimeObject* object) {
  return object && Instance<IPCSocketControl>(object)->lastError != 0;
}
QZ_EXPORT void IPCSocketClose(RuntimeObject* object) {
  if (IPCSocket* socket = SocketOf(object)) socket->Close();
}

QZ_EXPORT int32_t IPCSocketLastErrorGetter(RuntimeObject* object, intptr_t) {
  IPCSocket* socket = SocketOf(object);
  // Reading the code also refreshes lastError, so that ReadError and WriteError agree with the
  // number just answered.
  return socket ? Instance<IPCSocketControl>(object)->lastError = socket->GetLastError() : 0;
}
QZ_EXPORT uint8_t IPCSocketIsConnected(RuntimeObject* object, intptr_t) { return Members::IsConnected(object); }
QZ_EXPORT int32_t IPCSocketGetHandle(RuntimeObject* object, intptr_t) { return Members::Handle(object); }
QZ_EXPORT int32_t IPCSocketBytesAvailable(RuntimeObject* object, intptr_t) { return Members::BytesAvailable(object); }
QZ_EXPORT int32_t IPCSocketBytesLeftToSend(RuntimeObject* object, intptr_t) { return Members::BytesLeftToSend(object); }

QZ_EXPORT void IPCSocketInitializer(RuntimeObject* object) {
  auto* fields = Instance<IPCSocketControl>(object);
  // The manager comes first, because the socket takes it as its delegate.
  fields->manager = new IPCSocketEventManager(object);
  fields->socket = new IPCSocket(fields->manager);
}
QZ_EXPORT void IPCSocketFinalizer(RuntimeObject* object) {
  auto* fields = Instance<IPCSocketControl>(object);
  RuntimeUnlockString(fields->path);
  // The socket goes before the manager, since it keeps a plain pointer to it and might still
  // report something while it ends.
  delete fields->socket;
  delete fields->manager;
}
}  // namespace qz
