// Sockets: a small question and its answer, alone and among idle connections, and much data. The other side is a
// thread that uses the system directly.
#include <arpa/inet.h>
#include <gio/gio.h>
#include <sys/socket.h>
#include <unistd.h>
#include <uv.h>

#include <string>
#include <thread>

#include "application/mainloop.h"
#include "bench.h"
#include "network/RuntimeSocketAccessors.h"
#include "qzruntime/network/RuntimeSocketAccessors.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "ui/eventLayer.h"

namespace {
constexpr size_t kQuestion = 1024;
constexpr int kQuestions = 5000;
constexpr int64_t kMuch = 1'000'000'000;

// The wall-clock time of a single call in nanoseconds, for work that is too long to be repeated
// many times.
template <class Work>
double MeasureOnce(Work work) {
  auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count();
}

// The address of the latest listener. Connect and ConnectUv go wherever it points, so
// BenchQuestions stores and exchanges it to choose the other side.
sockaddr_in here = {};
int Listen() {
  int listener = socket(AF_INET, SOCK_STREAM, 0);
  here.sin_family = AF_INET;
  here.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  // Port 0 lets the system pick a free one; getsockname then writes the chosen port back into
  // `here`.
  here.sin_port = 0;
  bind(listener, reinterpret_cast<sockaddr*>(&here), sizeof here);
  // The idle connections are never accepted and wait in this queue: 500 of ours and 500 of libuv's
  // make 1,000.
  listen(listener, 1000);
  socklen_t size = sizeof here;
  getsockname(listener, reinterpret_cast<sockaddr*>(&here), &size);
  return listener;
}

void Answer(int listener) {  // one client after the other
  // MSG_WAITALL gathers a whole question even if it comes in pieces, so a smaller count means that
  // the client has gone. MSG_NOSIGNAL turns a write to a closed connection into an error where a
  // signal would end the process. The outer loop ends when accept fails, after the listener has
  // been shut down.
  static char bytes[kQuestion];
  for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client))
    while (recv(client, bytes, sizeof bytes, MSG_WAITALL) == sizeof bytes)
      if (send(client, bytes, sizeof bytes, MSG_NOSIGNAL) < 0) break;
}
void SendMuch(int listener) {
  static const std::string block(1 << 20, 'x');
  for (int client; (client = accept(listener, nullptr, nullptr)) >= 0; close(client))
    for (int64_t left = kMuch; left > 0;) {
      // The system may take less than it is offered, so only what was sent is subtracted. If every
      // block goes out whole, the last piece has 707,072 bytes.
      ssize_t sent =
          send(client, block.data(), std::min<size_t>(block.size(), static_cast<size_t>(left)), MSG_NOSIGNAL);
      if (sent < 0) break;
      left -= sent;
    }
}

// ---- Ours ----

int64_t received, wanted;
stringStorage* question;

// An answer may arrive in pieces. After 600 bytes nothing happens; with the other 424 the sum is a
// multiple of 1,024 and the next question goes out. None follows the last answer, and without a
// question the bytes are merely counted.
void TakeAnswer(RuntimeObject* self) {
  stringStorage* answer = SocketReadAll(self, nullptr);
  received += answer->length;
  RuntimeUnlockString(answer);
  if (question && received % kQuestion == 0 && received < wanted) SocketWrite(self, question);
}
void IgnoreError(RuntimeObject*) {}

RuntimeObject* Connect() {
  // Made once and shared by all the sockets. It takes the numbers of interfaces, events and
  // properties from its superclass, and just the first two events get code of their own.
  static RuntimeClass* const itsClass = [] {
    RuntimeClass* super = qz::LookupObjectDefinition(qz::TCPSocketClass());
    RuntimeClass* made = RuntimeNewClass(super, 0, super->interfaceCount, super->eventCount, 0, super->propertyCount);
    made->events[0].code = reinterpret_cast<RuntimeFunction>(TakeAnswer);
    made->events[1].code = reinterpret_cast<RuntimeFunction>(IgnoreError);
    return made;
  }();
  RuntimeObject* socket = RuntimeNewObject(itsClass);
  stringStorage* address = NewText("127.0.0.1");
  // `here` holds the port in network order, whereas this call gets it in the order of the host.
  socketDirectConnect(socket, address, ntohs(here.sin_port));
  RuntimeUnlockString(address);
  while (!SocketIsConnected(socket, 0)) qz::ModalEvents(true);
  return socket;
}
void Release(RuntimeObject* socket) {
  socketClose(socket);
  RuntimeUnlockObject(socket);
}
// Passes events until the bytes have come; TakeAnswer does the counting meanwhile.
void Receive(int64_t bytes) {
  received = 0;
  wanted = bytes;
  while (received < wanted) qz::ModalEvents(true);
}

// ---- The peers ----

uv_tcp_t* ConnectUv(uv_loop_t* loop) {
  auto* socket = new uv_tcp_t;
  uv_tcp_init(loop, socket);
  // libuv uses the request until its callback has run, so it must outlive this call. One is
  // enough, because uv_run completes a connection before the next begins.
  static uv_connect_t request;
  uv_tcp_connect(&request, socket, reinterpret_cast<sockaddr*>(&here), [](uv_connect_t*, int) {});
  uv_run(loop, UV_RUN_ONCE);
  uv_read_start(
      reinterpret_cast<uv_stream_t*>(socket),
      [](uv_handle_t*, size_t, uv_buf_t* buffer) {
        // One buffer serves all sockets, since the bytes are counted and dropped before the next
        // read.
        static char room[65536];
        *buffer = uv_buf_init(room, sizeof room);
      },
      [](uv_stream_t* stream, ssize_t count, const uv_buf_t*) {
        // Zero means that there was nothing to read just now; a negative count is an error or the
        // end.
        if (count <= 0) return;
        received += count;
        if (received % kQuestion || received >= wanted) return;
        static char bytes[kQuestion];
        // Can be used again each time: a complete answer shows that the previous question has gone
        // out in full.
        static uv_write_t request;
        uv_buf_t all = uv_buf_init(bytes, sizeof bytes);
        uv_write(&request, stream, &all, 1, [](uv_write_t*, int) {});
      });
  return socket;
}
// libuv finishes closing in a later turn of the loop, so the memory is freed in the callback, and
// the caller must run the loop once more.
void CloseUv(uv_tcp_t* socket) {
  uv_close(reinterpret_cast<uv_handle_t*>(socket),
           [](uv_handle_t* handle) { delete reinterpret_cast<uv_tcp_t*>(handle); });
}

// Asks for the next piece of up to 1 MiB itself until `wanted` is reached. After an error there
// are no bytes and the chain stops.
void TakeBytes(GObject* source, GAsyncResult* result, gpointer) {
  GBytes* bytes = g_input_stream_read_bytes_finish(G_INPUT_STREAM(source), result, nullptr);
  if (!bytes) return;
  received += static_cast<int64_t>(g_bytes_get_size(bytes));
  g_bytes_unref(bytes);
  if (received < wanted)
    g_input_stream_read_bytes_async(G_INPUT_STREAM(source), 1 << 20, G_PRIORITY_DEFAULT, nullptr, TakeBytes, nullptr);
}

void BenchQuestions(const char* name, int idle) {
  // Two listeners: nobody accepts on this one, yet the system completes the connections by itself,
  // and so they stay idle. The thread answers on the other.
  int idleListener = Listen();
  sockaddr_in others = here;
  int answers = Listen();
  sockaddr_in answering = here;
  std::thread peer(Answer, answers);
  question = NewText(std::string(kQuestion, '?'));

  here = others;
  std::vector<RuntimeObject*> sockets;
  for (int i = 0; i < idle; ++i) sockets.push_back(Connect());
  uv_loop_t loop;
  uv_loop_init(&loop);
  std::vector<uv_tcp_t*> peers;
  for (int i = 0; i < idle; ++i) peers.push_back(ConnectUv(&loop));
  here = answering;

  double ours = 1e300, theirs = 1e300;
  for (int round = 0; round < 5; ++round) {  // in turns: the machine has other work
    RuntimeObject* socket = Connect();
    ours = std::min(ours, MeasureOnce([&] {
                      SocketWrite(socket, question);
                      Receive(kQuestions * kQuestion);
                    }));
    // Answer serves one client at a time, so this connection must be closed before libuv's can get
    // a reply.
    Release(socket);
    uv_tcp_t* other = ConnectUv(&loop);
    theirs = std::min(theirs, MeasureOnce([&] {
                        static char bytes[kQuestion];
                        uv_buf_t all = uv_buf_init(bytes, sizeof bytes);
                        uv_try_write(reinterpret_cast<uv_stream_t*>(other), &all, 1);
                        // Early enough after the write, because libuv calls back from within
                        // uv_run and nowhere else.
                        received = 0;
                        wanted = kQuestions * kQuestion;
                        while (received < wanted) uv_run(&loop, UV_RUN_ONCE);
                      }));
    CloseUv(other);
    uv_run(&loop, UV_RUN_NOWAIT);
  }
  Report(name, ours / kQuestions, "libuv", theirs / kQuestions);

  for (RuntimeObject* each : sockets) Release(each);
  for (uv_tcp_t* each : peers) CloseUv(each);
  // Runs until the closing callbacks are done; uv_loop_close refuses a loop that still has open
  // handles.
  uv_run(&loop, UV_RUN_DEFAULT);
  uv_loop_close(&loop);
  // Makes the waiting accept fail, which ends the thread. The descriptors are closed after the
  // join, when nobody uses them any more.
  shutdown(answers, SHUT_RDWR);
  peer.join();
  close(answers), close(idleListener);
  // Leaves null behind, so that TakeAnswer sends nothing during BenchMuch.
  RuntimeUnlockString(std::exchange(question, nullptr));
}

void BenchMuch() {
  int listener = Listen();
  std::thread peer(SendMuch, listener);
  double ours = 1e300, theirs = 1e300;
  for (int round = 0; round < 3; ++round) {
    // Connecting is part of the measured time, since the other side starts to send as soon as it
    // has accepted.
    ours = std::min(ours, MeasureOnce([] {
                      RuntimeObject* socket = Connect();
                      Receive(kMuch);
                      Release(socket);
                    }));
    theirs = std::min(theirs, MeasureOnce([] {
                        GSocketClient* client = g_socket_client_new();
                        GSocketConnection* connection = g_socket_client_connect_to_host(
                            client, "127.0.0.1", ntohs(here.sin_port), nullptr, nullptr);
                        received = 0;
                        wanted = kMuch;
                        g_input_stream_read_bytes_async(g_io_stream_get_input_stream(G_IO_STREAM(connection)), 1 << 20,
                                                        G_PRIORITY_DEFAULT, nullptr, TakeBytes, nullptr);
                        while (received < wanted) g_main_context_iteration(nullptr, true);
                        g_object_unref(connection);
                        g_object_unref(client);
                      }));
  }
  shutdown(listener, SHUT_RDWR);
  peer.join();
  close(listener);
  Report("receive 1 GB", ours, "GLib's asynchronous streams", theirs);
}
}  // namespace

void BenchNetwork() {
  // Comes first, since the sockets report their progress through events.
  qz::InstallEventQueue();
  BenchQuestions("a question of 1 KiB and its answer", 0);
  BenchQuestions("the same beside 500 idle connections", 500);
  BenchMuch();
}
