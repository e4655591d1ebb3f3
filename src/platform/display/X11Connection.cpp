#include "platform/display/X11Connection.h"

#include <poll.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "platform/process.h"

// After all others.
#include <X11/Xlibint.h>

namespace qz {
namespace {
// Most errors are no faults: a window that was closed from outside, a selection whose owner ended.
unsigned long lastRefused;
int NoteError(::Display*, XErrorEvent* error) { return lastRefused = error->serial, 0; }
int GoOn(::Display*) { return 0; }  // the default ends the process at once

// When the server has gone, Xlib still collects requests, up to a full buffer: the next one would end the process.
int ForgetLostRequests(::Display* server) {
  if (server->flags & XlibDisplayIOError) server->bufptr = server->buffer;
  return 0;
}
}  // namespace

X11Connection::X11Connection(::Display* server)
    : server(server),
      root(DefaultRootWindow(server)),
      helper(XCreateSimpleWindow(server, root, -10, -10, 1, 1, 0, 0, 0)),
      descriptor_(ConnectionNumber(server)) {
  XSetErrorHandler(NoteError);
  XSetIOErrorHandler(GoOn);
  XSetIOErrorExitHandler(
      server,
      [](::Display*, void* connection) {
        auto& self = *static_cast<X11Connection*>(connection);
        self.isLost_ = true;
        ForgetLostRequests(self.server);
        if (self.endsInXlib_) self.EndProcess();
      },
      this);
  XSetAfterFunction(server, ForgetLostRequests);
  XSelectInput(server, helper, PropertyChangeMask);
  descriptor_.Want(true, false);
}

X11Connection::~X11Connection() { XCloseDisplay(server); }

void X11Connection::EndProcess() {
  static bool hasEnded = false;
  if (std::exchange(hasEnded, true)) return;
  qz::EndProcess("The X server has gone, and this program's windows with it.");
}

bool X11Connection::HasRefused(unsigned long request) {
  XSync(server, False);
  return isLost_ || lastRefused == request;
}

Atom X11Connection::Named(const std::string& name) {
  Atom& atom = atoms_[name];
  if (!atom) atom = XInternAtom(server, name.c_str(), False);
  return atom;
}

std::string X11Connection::Property(Window window, Atom property, bool remove) {
  constexpr long kAll = 1 << 28;  // 1 GB, in units of four bytes
  Atom type;
  int format = 0;
  unsigned long count = 0, more;
  unsigned char* data = nullptr;
  XGetWindowProperty(server, window, property, 0, kAll, remove, AnyPropertyType, &type, &format, &count, &more, &data);
  KeepAwake();
  if (!data) return {};
  std::string all(reinterpret_cast<char*>(data), count * (format == 32 ? sizeof(long) : format / 8));
  XFree(data);
  return all;
}

std::vector<long> X11Connection::Numbers(Window window, Atom property) {
  std::string bytes = Property(window, property);
  std::vector<long> numbers(bytes.size() / sizeof(long));
  if (!numbers.empty()) memcpy(numbers.data(), bytes.data(), numbers.size() * sizeof(long));
  return numbers;
}

void X11Connection::SetBytes(Window window, Atom property, Atom type, std::string_view bytes) {
  XChangeProperty(server, window, property, type, 8, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()));
}

// Xlib takes numbers bit by bit, and would never end when they don't fit into its buffer and the server has gone.
void X11Connection::SetNumbers(Window window, Atom property, Atom type, const std::vector<long>& numbers) {
  XChangeProperty(server, window, property, type, 32, PropModeReplace,
                  reinterpret_cast<const unsigned char*>(numbers.data()), static_cast<int>(numbers.size()));
}

void X11Connection::AwaitInput() {
  constexpr int kMoment = 50;  // milliseconds
  pollfd connection{ConnectionNumber(server), POLLIN, 0};
  poll(&connection, 1, kMoment);
}

bool X11Connection::WaitFor(int type, Window window, XEvent& event) {
  using std::chrono::steady_clock;  // the application's clock may stand still
  const auto end = steady_clock::now() + std::chrono::seconds(1);
  while (!XCheckTypedWindowEvent(server, window, type, &event)) {
    if (isLost_ || steady_clock::now() >= end) return false;
    AwaitInput();
  }
  return true;
}

// A change of a property tells it.
Time X11Connection::Now() {
  const Atom clock = Named("QZ_CLOCK");
  XChangeProperty(server, helper, clock, XA_INTEGER, 8, PropModeAppend, nullptr, 0);
  for (XEvent event; WaitFor(PropertyNotify, helper, event);)
    if (event.xproperty.atom == clock) return KeepAwake(), event.xproperty.time;
  return CurrentTime;
}

void X11Connection::ShowAtOnce() {
  XFlush(server);
  KeepAwake();  // it reads while the server takes nothing
}

constexpr size_t kSoonThrough = 64 << 10;  // bytes

void X11Connection::AwaitSentPixels() {
  if (sentBytes_ < kSoonThrough) return;
  sentBytes_ = 0;
  pollfd connection{ConnectionNumber(server), POLLIN, 0};
  // It reads, too, also while events wait already.
  for (XFlush(server); !isLost_ && LastKnownRequestProcessed(server) < sentUntil_; XFlush(server))
    poll(&connection, 1, -1);
  KeepAwake();
}

// A change of a property tells that the server has come so far.
void X11Connection::CountSentPixels(size_t bytes) {
  sentBytes_ += bytes;
  if (sentBytes_ < kSoonThrough) return;
  sentUntil_ = NextRequest(server);
  XChangeProperty(server, helper, Named("QZ_SENT"), XA_INTEGER, 8, PropModeReplace, nullptr, 0);
}

void X11Connection::KeepAwake() {
  if (XEventsQueued(server, QueuedAlready)) Wake();
}
}  // namespace qz
