// A session manager for tests. It writes "at ADDRESS" for SESSION_MANAGER, then what its programs do: "joined", "style
// 3" for their way to be started again, "asks" for the user, "refuses" or "goes on" afterwards, "saved", and "left".
//
// It reads letters: 's' has them save, 'e' ends the session, 'w' does so while another program has the user, 'f'
// without a word to anybody, 'c' cancels, 'd' tells them to end, 'x' ends the manager itself.
#include <X11/ICE/ICElib.h>
#include <X11/SM/SMlib.h>
#include <poll.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

namespace {
// Those that can be told something. Meet adds them; they go when they say goodbye or when main
// finds their connection broken.
std::vector<SmsConn> programs;
// Whether a request to ask the user is granted. Each letter sets it anew.
bool isUserFree;

// Flushed at once, since output to a pipe would otherwise wait in the buffer while the test waits
// for the line.
void Tell(const char* what) { puts(what), fflush(stdout); }

// SMlib calls this for each program that connects. The mask tells which callbacks are filled in,
// so the two must agree; returning 1 accepts the program.
Status Meet(SmsConn program, SmPointer, unsigned long* wanted, SmsCallbacks* calls, char**) {
  *wanted = SmsRegisterClientProcMask | SmsInteractRequestProcMask | SmsInteractDoneProcMask |
            SmsSaveYourselfRequestProcMask | SmsSaveYourselfP2RequestProcMask | SmsSaveYourselfDoneProcMask |
            SmsCloseConnectionProcMask | SmsSetPropertiesProcMask | SmsDeletePropertiesProcMask |
            SmsGetPropertiesProcMask;
  *calls = {};
  // The reply with the new name goes first, as the program waits for it before anything else. The
  // save that follows is a local one without shutdown or questions.
  calls->register_client.callback = [](SmsConn joined, SmPointer, char*) -> Status {
    SmsRegisterClientReply(joined, SmsGenerateClientID(joined));
    SmsSaveYourself(joined, SmSaveLocal, False, SmInteractStyleNone, False);  // each begins so
    return Tell("joined"), 1;
  };
  calls->interact_request.callback = [](SmsConn asking, SmPointer, int) {
    Tell("asks");
    // Without this answer the program keeps waiting, as it would while another one has the user.
    if (isUserFree) SmsInteract(asking);
  };
  calls->interact_done.callback = [](SmsConn, SmPointer, Bool cancels) { Tell(cancels ? "refuses" : "goes on"); };
  // Named in the mask, so there has to be a function, but a program's own wish for a save is left
  // unanswered, like the second phase below.
  calls->save_yourself_request.callback = [](SmsConn, SmPointer, int, Bool, int, Bool, Bool) {};
  calls->save_yourself_phase2_request.callback = [](SmsConn, SmPointer) {};
  // Only reports. What comes after a save, such as 'c' or 'd', is up to the next letter.
  calls->save_yourself_done.callback = [](SmsConn, SmPointer, Bool success) { Tell(success ? "saved" : "not saved"); };
  // Ends the session's part only; the ICE connection below it stays in main's list until reading
  // from it fails.
  calls->close_connection.callback = [](SmsConn leaving, SmPointer, int, char**) {
    std::erase(programs, leaving);
    Tell("left");
  };
  // The hint is a single byte, so the first one of its value is the number: SmRestartNever prints
  // "style 3". Other properties are passed over.
  calls->set_properties.callback = [](SmsConn, SmPointer, int count, SmProp** properties) {
    for (int i = 0; i < count; ++i)
      if (std::string_view(properties[i]->name) == SmRestartStyleHint)
        printf("style %d\n", *static_cast<char*>(properties[i]->vals->value));
    fflush(stdout);
  };
  calls->delete_properties.callback = [](SmsConn, SmPointer, int, char**) {};
  calls->get_properties.callback = [](SmsConn, SmPointer) {};
  programs.push_back(program);
  return 1;
}

void Obey(char letter) {
  // Any letter but 'w' frees the user, even one that has no meaning here. A line break sent after
  // 'w' would do so too.
  isUserFree = letter != 'w';
  // Goes through a copy, so that the loop stays valid should the list change meanwhile.
  for (SmsConn each : std::vector(programs)) {
    if (letter == 's') SmsSaveYourself(each, SmSaveBoth, False, SmInteractStyleAny, False);
    // Both letters send the same; they differ only in whether "asks" is answered later. True
    // stands for the shutdown, which 's' doesn't announce.
    if (letter == 'e' || letter == 'w') SmsSaveYourself(each, SmSaveBoth, True, SmInteractStyleAny, False);
    // The last True asks for haste, and the style forbids questions.
    if (letter == 'f') SmsSaveYourself(each, SmSaveBoth, True, SmInteractStyleNone, True);
    if (letter == 'c') SmsShutdownCancelled(each);
    if (letter == 'd') SmsDie(each);
  }
}
}  // namespace

int main() {
  char reason[256] = "";
  int count = 0;
  IceListenObj* places = nullptr;
  char vendor[] = "Test", release[] = "1";
  // The usual handler ends the process when a connection breaks. With this one IceProcessMessages
  // returns an error instead, and the loop drops that program alone.
  IceSetIOErrorHandler([](IceConn) {});
  if (!SmsInitialize(
          vendor, release, Meet, nullptr, [](char*) -> Bool { return True; }, sizeof reason, reason) ||
      !IceListenForConnections(&count, &places, sizeof reason, reason))
    return fprintf(stderr, "%s\n", reason), 1;
  // There are two checks of who may come in: this one for the ICE connection, the one given to
  // SmsInitialize for the session protocol on it. Both say yes.
  for (int i = 0; i < count; ++i) IceSetHostBasedAuthProc(places[i], [](char*) -> Bool { return True; });
  std::string_view place = IceComposeNetworkIdList(count, places);
  // From "local/h:a,unix/h:b" the comma is found at 9, and 10 characters go, which leaves
  // "unix/h:b". If nothing is found, npos + 1 wraps to 0 and the list stays whole.
  place.remove_prefix(place.find(",unix/") + 1);  // the others are tried again for seconds when nobody is there
  printf("at %s\n", std::string(place.substr(0, place.find(','))).c_str());
  fflush(stdout);

  std::vector<IceConn> connections;
  for (;;) {
    // Built anew each round, as connections come and go: first the input, then the places to
    // listen at, then the connections. With two places, waiting[3] belongs to connections[0].
    std::vector<pollfd> waiting{{STDIN_FILENO, POLLIN, 0}};
    for (int i = 0; i < count; ++i) waiting.push_back({IceGetListenConnectionNumber(places[i]), POLLIN, 0});
    for (IceConn each : connections) waiting.push_back({IceConnectionNumber(each), POLLIN, 0});
    poll(waiting.data(), waiting.size(), -1);
    char letter;
    if (waiting[0].revents) {
      // The end of the input counts as 'x', so the manager doesn't outlive its test. The listening
      // places are freed by hand because _exit runs no cleanup; output has already been flushed.
      if (read(STDIN_FILENO, &letter, 1) != 1 || letter == 'x') return IceFreeListenObjs(count, places), _exit(0), 0;
      Obey(letter);
    }
    // Backwards, so that erasing a connection doesn't shift those still to be looked at.
    for (size_t i = waiting.size(); i-- > static_cast<size_t>(count) + 1;) {
      if (!waiting[i].revents) continue;
      const IceConn from = connections[i - static_cast<size_t>(count) - 1];
      // Meet and the callbacks it sets run inside this call.
      if (IceProcessMessages(from, nullptr, nullptr) == IceProcessMessagesSuccess) continue;
      // The program is looked up by its connection, so it has to go before that is closed. One
      // that vanishes without a goodbye prints no "left".
      std::erase_if(programs, [&](SmsConn each) { return SmsGetIceConnection(each) == from; });
      IceCloseConnection(from);
      std::erase(connections, from);
    }
    for (int i = 0; i < count; ++i) {
      IceAcceptStatus status;
      IceConn accepted =
          waiting[static_cast<size_t>(i) + 1].revents ? IceAcceptConnection(places[i], &status) : nullptr;
      // A new connection is pending until both sides have agreed. This stays with it until it is
      // accepted or fails, and nobody else is served meanwhile.
      while (accepted && IceConnectionStatus(accepted) == IceConnectPending)
        IceProcessMessages(accepted, nullptr, nullptr);
      if (accepted) connections.push_back(accepted);
    }
  }
}
