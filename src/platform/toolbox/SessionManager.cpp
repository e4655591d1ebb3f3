#include "platform/toolbox/SessionManager.h"

#include <poll.h>
#include <unistd.h>

#include <array>
#include <cstdlib>
#include <string>
#include <utility>

#include "platform/display/Display.h"
#include "platform/libraries.h"
#include "platform/process.h"
#include "platform/toolbox/AppleEvents.h"
#include "platform/wait.h"

// After all others.
#include <X11/SM/SMlib.h>

namespace qz {
namespace {
// Loaded only where somebody is to be spoken with.
struct SessionLibrary {
  const Library library = FindLibrary("libSM.so.6");  // and with it libICE, which carries the messages
#define QZ_LOADED(name) \
  decltype(::name)* const name = library ? reinterpret_cast<decltype(::name)*>(FindInLibrary(library, #name)) : nullptr
  QZ_LOADED(SmcOpenConnection);
  QZ_LOADED(SmcCloseConnection);
  QZ_LOADED(SmcSetProperties);
  QZ_LOADED(SmcInteractRequest);
  QZ_LOADED(SmcInteractDone);
  QZ_LOADED(SmcSaveYourselfDone);
  QZ_LOADED(SmcGetIceConnection);
  QZ_LOADED(SmcSetErrorHandler);
  QZ_LOADED(IceSetErrorHandler);
  QZ_LOADED(IceSetIOErrorHandler);
  QZ_LOADED(IceConnectionNumber);
  QZ_LOADED(IceProcessMessages);
#undef QZ_LOADED
};
const SessionLibrary& Sm() {
  static const SessionLibrary library;
  return library;
}

class Session {
 public:
  Session(SmcConn connection, bool (*isEnding)())
      : connection_(connection),
        descriptor_(Sm().IceConnectionNumber(Sm().SmcGetIceConnection(connection))),
        isEnding_(isEnding) {
    descriptor_.Want(true, false);
    Describe();
  }
  ~Session() {
    if (mayAsk_) Sm().SmcInteractDone(connection_, False);
    if (isOwed_) Sm().SmcSaveYourselfDone(connection_, True);
    Sm().SmcCloseConnection(connection_, 0, nullptr);
  }
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  static SmcCallbacks Callbacks();
  bool TakeMessages();  // false: the manager has gone
  void AskToQuit();     // if it shall, and may
  void HasAnswered();

 private:
  void Describe();
  void Save(bool endsSession, int mayInteract);

  const SmcConn connection_;
  Watched descriptor_;
  bool (*const isEnding_)();
  bool isOwed_ = false;    // the manager waits until all is saved
  bool mayAsk_ = false;    // the user: one program after the other does
  bool isDying_ = false;   // the session ends whatever is answered, and nobody has been asked
  bool isAsking_ = false;  // the request to quit isn't answered yet
};
Session* session;  // null: there is none

SmcCallbacks Session::Callbacks() {
  SmcCallbacks calls{};
  calls.save_yourself.callback = [](SmcConn, SmPointer, int, Bool endsSession, int mayInteract, Bool) {
    session->Save(endsSession, mayInteract);
  };
  calls.die.callback = [](SmcConn, SmPointer) { session->isDying_ = !session->isAsking_; };
  calls.save_complete.callback = [](SmcConn, SmPointer) {};
  calls.shutdown_cancelled.callback = [](SmcConn connection, SmPointer) {  // by another program, or by this one
    if (std::exchange(session->isOwed_, false)) Sm().SmcSaveYourselfDone(connection, True);
    session->mayAsk_ = false;
  };
  return calls;
}

void Session::Describe() {
  std::string path = ExecutablePath(), user = std::to_string(getuid()), process = std::to_string(getpid());
  char never = SmRestartNever;  // by the next session
  auto value = [](std::string& text) { return SmPropValue{static_cast<int>(text.size()), text.data()}; };
  SmPropValue itsPath = value(path), itsUser = value(user), itsProcess = value(process), itsRestart{1, &never};
  auto property = [](const char* name, const char* type, SmPropValue& only) {
    return SmProp{const_cast<char*>(name), const_cast<char*>(type), 1, &only};
  };
  std::array all = {property(SmProgram, SmARRAY8, itsPath),
                    property(SmCloneCommand, SmLISTofARRAY8, itsPath),
                    property(SmRestartCommand, SmLISTofARRAY8, itsPath),
                    property(SmUserID, SmARRAY8, itsUser),
                    property(SmProcessID, SmARRAY8, itsProcess),
                    property(SmRestartStyleHint, SmCARD8, itsRestart)};
  std::array<SmProp*, all.size()> each;
  for (size_t i = 0; i < all.size(); ++i) each[i] = &all[i];
  Sm().SmcSetProperties(connection_, static_cast<int>(each.size()), each.data());
}

void Session::Save(bool endsSession, int mayInteract) {
  isOwed_ = endsSession && mayInteract == SmInteractStyleAny;
  if (!isOwed_) return Sm().SmcSaveYourselfDone(connection_, True);
  Sm().SmcInteractRequest(
      connection_, SmDialogNormal, [](SmcConn, SmPointer) { session->mayAsk_ = true; }, nullptr);
}

bool Session::TakeMessages() {
  if (!descriptor_.CanRead()) return true;
  const IceConn messages = Sm().SmcGetIceConnection(connection_);
  pollfd waiting{Sm().IceConnectionNumber(messages), POLLIN, 0};
  while (poll(&waiting, 1, 0) > 0)
    if (Sm().IceProcessMessages(messages, nullptr, nullptr) != IceProcessMessagesSuccess) return false;
  return true;
}

void Session::AskToQuit() {
  if (!(mayAsk_ || isDying_) || isAsking_) return;
  if (isEnding_()) return HasAnswered();
  isAsking_ = true;
  isDying_ = false;
  PostAppleEvent(AECreateAppleEvent("aevt"_type, "quit"_type), [](int32_t, const AppleEvent&) {
    if (session) session->HasAnswered();
  });
}

void Session::HasAnswered() {
  isAsking_ = false;
  if (!std::exchange(mayAsk_, false)) return;
  const bool refuses = !isEnding_();
  Sm().SmcInteractDone(connection_, refuses);
  if (refuses && std::exchange(isOwed_, false)) Sm().SmcSaveYourselfDone(connection_, True);
}
}  // namespace

void JoinSession(bool (*isEnding)()) {
  if (session || !getenv("SESSION_MANAGER") || IsDisplayInMemory() || !Sm().SmcOpenConnection) return;
  // The defaults end the process.
  Sm().SmcSetErrorHandler([](SmcConn, Bool, int, unsigned long, int, int, SmPointer) {});
  Sm().IceSetErrorHandler([](IceConn, Bool, int, unsigned long, int, int, IcePointer) {});
  Sm().IceSetIOErrorHandler([](IceConn) {});
  SmcCallbacks calls = Session::Callbacks();
  constexpr unsigned long kAll =
      SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask;
  char *id = nullptr, reason[256];
  SmcConn connection = Sm().SmcOpenConnection(nullptr, nullptr, SmProtoMajor, SmProtoMinor, kAll, &calls, nullptr, &id,
                                              sizeof reason, reason);
  free(id);
  if (connection) session = new Session(connection, isEnding);
}

void FollowSession() {
  if (!session) return;
  if (session->TakeMessages()) return session->AskToQuit();
  LeaveSession();
}

void LeaveSession() { delete std::exchange(session, nullptr); }
}  // namespace qz
