#include "platform/toolbox/SessionManager.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <cstdlib>
#include <string>
#include <thread>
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

bool (*isEnding)();              // as JoinSession got it; null: nobody has called it yet
std::atomic<SmcConn> connected;  // by the thread that has asked for it, until somebody follows the session

class Session {
 public:
  explicit Session(SmcConn connection)
      : connection_(connection), descriptor_(Sm().IceConnectionNumber(Sm().SmcGetIceConnection(connection))) {
    descriptor_.Want(true, false);
    Describe();
  }
  ~Session() {
    if (end_ == End::kMayAsk) Sm().SmcInteractDone(connection_, False);
    if (IsOwed()) Sm().SmcSaveYourselfDone(connection_, True);
    Sm().SmcCloseConnection(connection_, 0, nullptr);
  }
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  static SmcCallbacks Callbacks();
  bool TakeMessages();  // false: the manager has gone
  void AskToQuit();     // if it shall, and may
  void HasAnswered();
  bool IsQuitWithdrawn() const { return isAsking_ && (end_ == End::kNone || end_ == End::kWaits); }

 private:
  void Describe();
  void Save(bool endsSession, int mayInteract);
  void Cancel();
  bool IsOwed() const { return end_ == End::kWaits || end_ == End::kMayAsk || end_ == End::kAgreed; }

  const SmcConn connection_;
  Watched descriptor_;
  enum class End {  // of the session. From kWaits to kAgreed its manager waits until all is saved
    kNone,
    kWaits,   // for its turn to ask the user: one program after the other does
    kMayAsk,  // that is, the application to quit
    kAgreed,
    kComes  // whatever is answered
  } end_ = End::kNone;
  bool isAsking_ = false;  // the request to quit isn't answered yet, perhaps from before
};
Session* session;  // null: there is none

SmcCallbacks Session::Callbacks() {
  SmcCallbacks calls{};
  calls.save_yourself.callback = [](SmcConn, SmPointer, int, Bool endsSession, int mayInteract, Bool) {
    session->Save(endsSession, mayInteract);
  };
  calls.die.callback = [](SmcConn, SmPointer) { session->end_ = End::kComes; };
  calls.save_complete.callback = [](SmcConn, SmPointer) {};
  calls.shutdown_cancelled.callback = [](SmcConn, SmPointer) { session->Cancel(); };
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
  if (!endsSession || mayInteract != SmInteractStyleAny) return Sm().SmcSaveYourselfDone(connection_, True);
  end_ = End::kWaits;
  const auto mayAsk = [](SmcConn, SmPointer) {
    if (session->end_ == End::kWaits) session->end_ = End::kMayAsk;
  };
  Sm().SmcInteractRequest(connection_, SmDialogNormal, mayAsk, nullptr);
}

void Session::Cancel() {  // by the user, another program or this one
  if (IsOwed()) Sm().SmcSaveYourselfDone(connection_, True);
  end_ = End::kNone;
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
  if ((end_ != End::kMayAsk && end_ != End::kComes) || isAsking_) return;
  if (isEnding()) return HasAnswered();
  isAsking_ = true;
  PostAppleEvent(AECreateAppleEvent("aevt"_type, "quit"_type), [](int32_t, const AppleEvent&) {
    if (session) session->HasAnswered();
  });
}

void Session::HasAnswered() {
  isAsking_ = false;
  const bool refuses = !isEnding();
  if (end_ == End::kComes) end_ = End::kNone;
  if (end_ != End::kMayAsk) return;
  Sm().SmcInteractDone(connection_, refuses);
  end_ = End::kAgreed;
  if (refuses) Cancel();
}

// On a thread of its own: a manager that hangs never answers.
void Connect(std::string place) {
  SmcCallbacks calls = Session::Callbacks();
  constexpr unsigned long kAll =
      SmcSaveYourselfProcMask | SmcDieProcMask | SmcSaveCompleteProcMask | SmcShutdownCancelledProcMask;
  char *id = nullptr, reason[256];
  connected = Sm().SmcOpenConnection(place.data(), nullptr, SmProtoMajor, SmProtoMinor, kAll, &calls, nullptr, &id,
                                     sizeof reason, reason);
  free(id);
  Wake();
}
}  // namespace

void JoinSession(bool (*hasConsented)()) {
  if (isEnding || !getenv("SESSION_MANAGER") || IsDisplayInMemory() || !Sm().SmcOpenConnection) return;
  // The defaults end the process.
  Sm().SmcSetErrorHandler([](SmcConn, Bool, int, unsigned long, int, int, SmPointer) {});
  Sm().IceSetErrorHandler([](IceConn, Bool, int, unsigned long, int, int, IcePointer) {});
  Sm().IceSetIOErrorHandler([](IceConn) {});
  isEnding = hasConsented;
  sigset_t all, before;  // the signals are for the main thread
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  std::thread(Connect, std::string(getenv("SESSION_MANAGER"))).detach();
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

void FollowSession() {
  if (const SmcConn connection = connected.exchange(nullptr)) session = new Session(connection);
  if (!session) return;
  if (session->TakeMessages()) return session->AskToQuit();
  LeaveSession();
}

void LeaveSession() { delete std::exchange(session, nullptr); }

bool IsQuitWithdrawn() { return session && session->IsQuitWithdrawn(); }
}  // namespace qz
