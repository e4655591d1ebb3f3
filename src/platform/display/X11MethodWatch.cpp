#include "platform/display/X11MethodWatch.h"

#include <signal.h>
#include <sys/timerfd.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include <cstdlib>
#include <cstring>
#include <memory>
#include <string_view>

namespace qz {
namespace {
constexpr long kStep = 50'000'000;  // nanoseconds
constexpr int kSteps = 100;         // which only count while this process runs

struct Free {
  void operator()(void* reply) const { free(reply); }
};
template <class Reply>
std::unique_ptr<Reply, Free> Own(Reply* reply) {
  return std::unique_ptr<Reply, Free>(reply);
}

uint32_t Number(unsigned long name) { return static_cast<uint32_t>(name); }  // the server's have 32 bits

void SetTimer(int timer, long step) {
  const itimerspec times{{0, step}, {0, step}};
  timerfd_settime(timer, 0, &times, nullptr);
}
}  // namespace

X11MethodWatch::X11MethodWatch(X11Connection& connection)
    : connection_(connection),
      helper_(Number(connection.helper)),
      methods_(Number(connection.Named("XIM_SERVERS"))),
      connect_(Number(connection.Named("_XIM_XCONNECT"))),
      protocol_(Number(connection.Named("_XIM_PROTOCOL"))),
      languages_(Number(connection.Named("LOCALES"))),
      ways_(Number(connection.Named("TRANSPORT"))),
      own_(xcb_connect(DisplayString(connection.server), nullptr)),
      timer_(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC)) {
  const xcb_setup_t* setup = xcb_get_setup(own_);
  if (!setup) return;  // the server takes no more programs: then nobody watches
  root_ = xcb_setup_roots_iterator(setup).data->root;
  clients_ = ~setup->resource_id_mask;
  nobody_ = xcb_generate_id(own_);
  // Signals are for the application's thread.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  thread_ = std::thread([this] { Run(); });
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

X11MethodWatch::~X11MethodWatch() {
  {
    const std::lock_guard lock(mutex_);
    ends_ = true;
  }
  SetTimer(timer_, 1);
  if (thread_.joinable()) thread_.join();
  close(timer_);
  xcb_disconnect(own_);
}

void X11MethodWatch::Begin(Window method) {
  connection_.EndsInXlib(true);
  const std::lock_guard lock(mutex_);
  isWaiting_ = true, hasRefused_ = false;
  steps_ = 0;
  method_ = Number(method);
  SetTimer(timer_, kStep);
}

bool X11MethodWatch::End() {
  connection_.EndsInXlib(false);
  {
    const std::lock_guard lock(mutex_);
    isWaiting_ = false;
    SetTimer(timer_, 0);
    if (!hasRefused_) return true;
  }
  // The next wait must not find what this one has left.
  const auto isLeft = [](::Display*, XEvent* event, XPointer its) -> Bool {
    const auto& self = *reinterpret_cast<X11MethodWatch*>(its);
    if (event->type == SelectionNotify) return event->xselection.selection == None;
    return event->type == ClientMessage &&
           (event->xclient.message_type == self.connect_ || event->xclient.message_type == self.protocol_);
  };
  XSync(connection_.server, False);
  for (XEvent event; XCheckIfEvent(connection_.server, &event, isLeft, reinterpret_cast<XPointer>(this));) {
  }
  return false;
}

// ---- In the thread ----

void X11MethodWatch::Run() {
  for (uint64_t count; read(timer_, &count, sizeof count) > 0;) {
    const std::lock_guard lock(mutex_);
    if (ends_) return;
    if (!isWaiting_ || (!hasRefused_ && ++steps_ < kSteps && IsThere())) continue;
    hasRefused_ = true;
    Refuse();  // at each step: one function may wait several times
  }
}

// While it is opened, nobody knows which one it will be.
bool X11MethodWatch::IsThere() const {
  if (method_) return Own(xcb_get_geometry_reply(own_, xcb_get_geometry(own_, method_), nullptr)) != nullptr;
  constexpr uint32_t kMost = 1000;
  const auto asked = xcb_get_property(own_, 0, root_, methods_, XCB_ATOM_ATOM, 0, kMost);
  const auto names = Own(xcb_get_property_reply(own_, asked, nullptr));
  if (!names) return false;
  const auto* name = static_cast<const xcb_atom_t*>(xcb_get_property_value(names.get()));
  for (const auto* end = name + names->value_len; name < end; ++name) {
    const auto owner = Own(xcb_get_selection_owner_reply(own_, xcb_get_selection_owner(own_, *name), nullptr));
    if (owner && owner->owner) return true;
  }
  return false;
}

void X11MethodWatch::Refuse() const {
  const auto send = [&](uint32_t window, const auto& event) {
    char bytes[32]{};
    memcpy(bytes, &event, sizeof event);
    xcb_send_event(own_, 0, window, 0, bytes);
  };
  // An answer that lies in a property, which isn't there.
  xcb_client_message_event_t message{.response_type = XCB_CLIENT_MESSAGE,
                                     .format = 32,
                                     .sequence = 0,
                                     .window = helper_,
                                     .type = protocol_,
                                     .data = {}};
  message.data.data32[0] = 4;
  message.data.data32[1] = protocol_;
  send(helper_, message);
  // The method's window: where nobody is, so that the next question fails.
  message.type = connect_;
  message.data.data32[0] = nobody_;
  message.data.data32[1] = 0;
  send(helper_, message);
  // Where the method can be reached, which Xlib asks with a new window: in no language. Once it has heard of a language
  // it couldn't bear a plain no, and gets a way that leads to the window above.
  const auto tree = Own(xcb_query_tree_reply(own_, xcb_query_tree(own_, root_), nullptr));
  const uint32_t* window = tree ? xcb_query_tree_children(tree.get()) : nullptr;
  for (const auto* end = window + (tree ? tree->children_len : 0); window < end; ++window) {
    if ((*window & clients_) != (helper_ & clients_) || *window == helper_) continue;
    const auto size = Own(xcb_get_geometry_reply(own_, xcb_get_geometry(own_, *window), nullptr));
    if (!size || size->width != 1 || size->height != 1) continue;
    const auto set = [&](uint32_t name, std::string_view value) {
      xcb_change_property(own_, XCB_PROP_MODE_REPLACE, *window, name, name, 8, static_cast<uint32_t>(value.size()),
                          value.data());
    };
    set(languages_, "@locale=");
    set(ways_, "@transport=X/");
    xcb_selection_notify_event_t found{};
    found.response_type = XCB_SELECTION_NOTIFY;
    found.requestor = *window;
    found.property = ways_;
    send(*window, found);
  }
  free(xcb_get_input_focus_reply(own_, xcb_get_input_focus(own_), nullptr));  // now all of it is on its way
}
}  // namespace qz
