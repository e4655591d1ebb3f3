// Requests between applications: building and reading one, and asking another process.
#include <gio/gio.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>

#include "bench.h"
#include "platform/toolbox/Resources.h"
#include "qzruntime/application/RuntimeMain.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "qzruntime/system/AppleEventObject.h"
#include "runtime/ObjectModel/Event.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "ui/application.h"

using qz::operator""_type;

namespace {
constexpr int kParameters = 10;

// Both sides store five integers and five strings under the same ten names and read them back:
// even places in keys hold the numbers, odd ones the texts. Building, reading and releasing all
// count towards the time.
void BenchParameters() {
  std::vector<stringStorage*> keys;
  for (int i = 0; i < kParameters; ++i) keys.push_back(NewText("key" + std::to_string(i), kEncodingASCII));
  stringStorage *code = NewText("Test", kEncodingASCII), *text = NewText("a text of some length", kEncodingASCII);
  auto ours = [&] {
    RuntimeObject* event = newAppleEventObject(code, code, code);
    for (size_t i = 0; i < kParameters; i += 2) {
      appleEventSetIntParam(event, keys[i], 7);
      appleEventSetStringParam(event, keys[i + 1], text);
    }
    for (size_t i = 0; i < kParameters; i += 2) {
      Keep(appleEventGetIntParam(event, keys[i]));
      stringStorage* read = appleEventGetStringParam(event, keys[i + 1]);
      Keep(read);
      // Each read hands back a string that must be unlocked here, or the 20,000 repetitions would
      // pile them up.
      RuntimeUnlockString(read);
    }
    RuntimeUnlockObject(event);
  };
  auto peers = [&] {
    // The characters begin one byte into text. GLib takes what follows as a C string, so this
    // relies on a zero behind the last character.
    auto name = [&](size_t i) { return reinterpret_cast<const char*>(keys[i]->text + 1); };
    GVariantDict dictionary;
    g_variant_dict_init(&dictionary, nullptr);
    for (size_t i = 0; i < kParameters; i += 2) {
      g_variant_dict_insert(&dictionary, name(i), "i", 7);
      g_variant_dict_insert(&dictionary, name(i + 1), "s", "a text of some length");
    }
    // g_variant_dict_end() returns a floating reference; sinking it makes it ours, to be dropped
    // by g_variant_unref() below. It also leaves the dictionary cleared, so that the same variable
    // can be set up again, this time for reading from made.
    GVariant* made = g_variant_ref_sink(g_variant_dict_end(&dictionary));
    g_variant_dict_init(&dictionary, made);
    for (size_t i = 0; i < kParameters; i += 2) {
      int32_t number;
      char* read;
      Keep(g_variant_dict_lookup(&dictionary, name(i), "i", &number));
      Keep(g_variant_dict_lookup(&dictionary, name(i + 1), "s", &read));
      // The format "s" gives a copy of the text, which belongs to the caller.
      g_free(read);
    }
    g_variant_dict_clear(&dictionary);
    g_variant_unref(made);
  };
  Report("build and read an event with ten parameters", Measure(ours, 20'000), "GVariant", Measure(peers, 20'000));
  for (stringStorage* each : keys) RuntimeUnlockString(each);
  RuntimeUnlockString(code), RuntimeUnlockString(text);
}

// ---- Another process ----

int readyEnd;
// Handler of the application's NewDocument and, by way of a lambda, sign of the D-Bus service. The
// single byte is the whole message: whoever waits for it ignores its value.
void TellReady(RuntimeObject*) { (void)!write(readyEnd, "", 1); }
// Tells events apart by the first character of their id alone: "Test" gets the reply 7 that
// BenchRequests checks for, anything that doesn't start with T returns 0 without a reply.
uint8_t AnswerEvent(RuntimeObject*, RuntimeObject* event, stringStorage*, stringStorage* id) {
  if (*reinterpret_cast<const char*>(id->text + 1) != 'T') return 0;
  appleEventReplyIntegerSetter(event, 0, 7);
  return 1;
}
// Body of the first child process. It derives a class from the application's at run time, with as
// many events as its super, puts two handlers into it and enters the event loop.
void RunApplication() {
  qz::ApplicationResources().Put("BNDL"_type, 128, 0, "", "Test");
  RuntimeInit();
  RuntimeInitExternalClasses();
  RuntimeClass* super = qz::LookupObjectDefinition(qz::ApplicationClass());
  RuntimeClass* made = RuntimeNewClass(super, 0, super->interfaceCount, super->eventCount, 0, super->propertyCount);
  // The hook's index is the same in the derived class, because that has the super's event count.
  // The cast drops the handler's signature, so the compiler won't notice parameters that differ
  // from what the runtime passes.
  auto answer = [&](const qz::ObjectHookTemplate& event, auto handler) {
    made->events[event.hook->index].code = reinterpret_cast<RuntimeFunction>(handler);
  };
  answer(qz::ApplicationHooks.NewDocument, TellReady);
  answer(qz::ApplicationHooks.HandleAppleEvent, AnswerEvent);
  RuntimeRegisterAppObject(RuntimeNewObject(made));
  RuntimeRun();
}

// Whatever the call, the answer is 7 in a tuple, as the method's description in RunService
// promises one integer.
void AnswerCall(GDBusConnection*, const char*, const char*, const char*, const char*, GVariant*,
                GDBusMethodInvocation* invocation, void*) {
  g_dbus_method_invocation_return_value(invocation, g_variant_new("(i)", 7));
}
// Used by the service and by the asking side. The address is that of a bus and not of a single
// peer, so the connection must introduce itself there, which the second flag brings about. Null if
// it fails.
GDBusConnection* JoinBus(const char* address) {
  constexpr auto kFlags = static_cast<GDBusConnectionFlags>(G_DBUS_CONNECTION_FLAGS_AUTHENTICATION_CLIENT |
                                                            G_DBUS_CONNECTION_FLAGS_MESSAGE_BUS_CONNECTION);
  return g_dbus_connection_new_for_address_sync(address, kFlags, nullptr, nullptr, nullptr);
}
// Body of the second child. It starts before there is a bus, so it blocks in read() until the
// parent sends the address. Reading one byte less than the zeroed buffer holds keeps the text
// terminated.
void RunService(int addressEnd) {
  char address[1000] = {};
  if (read(addressEnd, address, sizeof address - 1) <= 0) return;
  GDBusConnection* bus = JoinBus(address);
  GDBusNodeInfo* node = g_dbus_node_info_new_for_xml(
      "<node><interface name='bench.Test'><method name='Ask'><arg type='s' direction='in'/>"
      "<arg type='i' direction='out'/></method></interface></node>",
      nullptr);
  GDBusInterfaceVTable table{};
  table.method_call = AnswerCall;
  g_dbus_connection_register_object(bus, "/test", node->interfaces[0], &table, nullptr, nullptr, nullptr);
  // The object is registered before the name is asked for: once the name is acquired and the
  // parent hears of it, calls can already be answered.
  g_bus_own_name_on_connection(
      bus, "bench.Test", G_BUS_NAME_OWNER_FLAGS_NONE, [](GDBusConnection*, const char*, void*) { TellReady(nullptr); },
      nullptr, nullptr, nullptr);
  g_main_loop_run(g_main_loop_new(nullptr, false));
}

// The child never returns into the caller's code. It leaves by _exit(), which neither runs the
// exit handlers inherited from the parent nor writes out its copy of buffered output.
template <class Run>
pid_t Start(Run run) {
  pid_t made = fork();
  if (made == 0) {
    run();
    _exit(0);
  }
  return made;
}

void BenchRequests() {
  constexpr int kRequests = 2000;
  int ready[2], address[2];
  if (pipe(ready) || pipe(address)) return;
  // Must be set before the forks, since the children inherit the value along with the pipe.
  readyEnd = ready[1];
  pid_t application = Start(RunApplication), service = Start([&] { RunService(address[0]); });
  auto await = [&] {
    char byte;
    (void)!read(ready[0], &byte, 1);
  };
  // This byte can only be the application's, as the service still waits for its address. The
  // second await() below is then for the service.
  await();
  stringStorage *code = NewText("Test", kEncodingASCII), *text = NewText("a text of some length", kEncodingASCII);
  double ours = Measure(
      [&] {
        RuntimeObject* event = newAppleEventObject(code, code, code);
        appleEventSetStringParam(event, code, text);
        // A request that fails or brings another number would make the time meaningless, so it
        // ends the program.
        if (!appleEventSend(event) || appleEventReplyIntegerGetter(event, 0) != 7) abort();
        RuntimeUnlockObject(event);
      },
      kRequests);

  GTestDBus* daemon = g_test_dbus_new(G_TEST_DBUS_NONE);
  g_test_dbus_up(daemon);
  const char* name = g_test_dbus_get_bus_address(daemon);
  (void)!write(address[1], name, strlen(name));
  await();
  GDBusConnection* bus = JoinBus(name);
  double peers = Measure(
      [&] {
        GVariant* answer = g_dbus_connection_call_sync(bus, "bench.Test", "/test", "bench.Test", "Ask",
                                                       g_variant_new("(s)", "a text of some length"), nullptr,
                                                       G_DBUS_CALL_FLAGS_NONE, -1, nullptr, nullptr);
        if (!answer) abort();
        g_variant_unref(answer);
      },
      kRequests);
  Report("a request to another process and its reply", ours, "a D-Bus method call", peers);

  // Both children sit in their event loops and wouldn't end by themselves; waitpid() then collects
  // them.
  for (pid_t each : {application, service}) kill(each, SIGKILL), waitpid(each, nullptr, 0);
  g_object_unref(bus);
  g_test_dbus_stop(daemon);
  g_object_unref(daemon);
  for (int each : {ready[0], ready[1], address[0], address[1]}) close(each);
  RuntimeUnlockString(code), RuntimeUnlockString(text);
}
}  // namespace

void BenchAppleEvents() {
  BenchRequests();  // first: its processes must begin before this one has other threads
  BenchParameters();
}
