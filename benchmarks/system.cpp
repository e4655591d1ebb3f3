// What an application asks of its system beside the calls that it could make itself. It runs on an X server and with a
// Secret Service of its own.
#include <fcntl.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <syslog.h>
#include <unistd.h>

#include "bench.h"
#include "platform/display/Display.h"
#include "platform/toolbox/Events.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/system/Keyboard.h"
#include "qzruntime/system/MTKeyChain.h"
#include "qzruntime/system/RunSystem.h"
#include "qzruntime/system/systemlog.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "system/MTKeyChain.h"

// After all others: they define common words as macros.
#include <X11/Xlib.h>
#include <libsecret/secret.h>

namespace {
using namespace qz;

// Puts a window under the pointer and waits until the runtime knows about both, then compares its
// answers about mouse and keyboard with direct questions to the X server. The direct side has a
// connection of its own, and each of its questions waits for the server's reply. The pointer is
// moved to 150, 150, which lies within the frame, and events are handled until that place is seen
// and the process is in front; measuring before would catch the runtime in a passing state.
void BenchInput() {
  ::Display* server = XOpenDisplay(nullptr);
  const Window root = DefaultRootWindow(server);
  auto frame = TheDisplay().MakeFrame({.bounds = {100, 100, 300, 200}});
  frame->Show(true);
  XWarpPointer(server, None, root, 0, 0, 0, 0, 150, 150);
  XSync(server, False);
  while (getMouseX(nullptr, 0) != 150 || !IsFrontProcess()) ReceiveNextEvent(Clock::Now() + std::chrono::seconds(1));

  Report("the mouse's place", Measure([] { Keep(getMouseX(nullptr, 0) + getMouseY(nullptr, 0)); }, 10'000),
         "XQueryPointer",
         Measure(
             [&] {
               Window none;
               int x, y, ignored;
               unsigned state;
               XQueryPointer(server, root, &none, &none, &x, &y, &ignored, &ignored, &state);
               Keep(x + y);
             },
             10'000));
  Report("a key's state", Measure([] { Keep(keyboardAsyncKeyDown(nullptr, 0)); }, 10'000), "XQueryKeymap",
         Measure(
             [&] {
               char keys[32];
               XQueryKeymap(server, keys);
               Keep(keys[4]);
             },
             10'000));
  XCloseDisplay(server);
}

// Somebody reads what is logged, also where the system itself has no log.
void BenchLog() {
  const int reader = socket(AF_UNIX, SOCK_DGRAM, 0);
  const sockaddr_un place{AF_UNIX, "/dev/log"};
  // Fails where the system's own log already has that name. Then the reader gets nothing, and the
  // name must be left alone at the end.
  const bool isOurs = bind(reader, reinterpret_cast<const sockaddr*>(&place), sizeof place) == 0;
  // Takes all waiting lines and stops when there are none, without blocking. If nobody took them,
  // the queue would fill up and hold back the logging.
  const auto drain = [&] {
    char line[1000];
    while (recv(reader, line, sizeof line, MSG_DONTWAIT) > 0) {
    }
  };
  stringStorage* message = NewText("a line of the log", kEncodingASCII);
  // Draining is measured on both sides, so it weighs on both alike.
  const auto measure = [&](auto log) { return Measure([&] { log(), drain(); }, 1000); };
  const double ours = measure([&] { SystemLogger(nullptr, 1006, message); });
  openlog("bench", LOG_PID, LOG_USER);
  Report("a line in the system's log", ours, "syslog", measure([] { syslog(LOG_INFO, "%s", "a line of the log"); }));
  if (isOurs) unlink(place.sun_path);
  close(reader);
}

// An item with a service and an account, the two by which a password is looked up. The caller has
// to release it.
RuntimeObject* NewItem() {
  RuntimeObject* item = CreateInstance(KeyChainItemClass());
  for (auto [code, text] : {std::pair('svce', "mail"), std::pair('acct', "anna")})
    KeyChainItemAttributeSetter(item, code, string(text).storage());
  return item;
}

void BenchPasswords() {
  // Adopt takes over the reference that the call returned, so it is released at the end of the
  // scope.
  const Object keyChain = Object::Adopt(systemGetDefaultKeyChain(nullptr, 0));
  const Object stored = Object::Adopt(NewItem());
  // Must come before the measurement: find reads the length of the password and so needs one to be
  // found.
  KeyChainAddPassword(keyChain.get(), stored.get(), string("swordfish").storage());
  const auto find = [&] {
    RuntimeObject* item = NewItem();
    // Gets the address of item and may put another there, so each round starts with a new one, and
    // what item holds afterwards is released.
    stringStorage* password = KeyChainFindPassword(keyChain.get(), &item);
    Keep(password->length);
    RuntimeUnlockString(password);
    RuntimeUnlockObject(item);
  };
  // The flag leaves the schema's name out of the search, so that items stored under another one
  // match by their attributes.
  const SecretSchema schema{"",
                            SECRET_SCHEMA_DONT_MATCH_NAME,
                            {{"service", SECRET_SCHEMA_ATTRIBUTE_STRING}, {"account", SECRET_SCHEMA_ATTRIBUTE_STRING}},
                            0,
                            {},
                            {},
                            {},
                            {},
                            {},
                            {},
                            {}};
  // The attributes are pairs of name and value, ended by the null pointer. The result belongs to
  // the caller and goes back through libsecret's own function.
  const auto findDirectly = [&] {
    secret_password_free(
        secret_password_lookup_sync(&schema, nullptr, nullptr, "service", "mail", "account", "anna", nullptr));
  };
  Report("finding a password", Measure(find, 300), "libsecret", Measure(findDirectly, 300));
}
}  // namespace

int main() {
  // The runtime and its classes must be set up before the first benchmark uses them.
  RuntimeInit();
  RuntimeInitExternalClasses();
  BenchInput();
  BenchLog();
  BenchPasswords();
}
