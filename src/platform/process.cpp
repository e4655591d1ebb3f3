#include "platform/process.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>

#include "platform/files.h"

namespace qz {
namespace {
// Before anything else, also in other files: what is opened where one of them is closed would take its place, and be
// written to by whoever prints an error.
__attribute__((constructor(101))) void OpenStandardDescriptors() {
  int lowest = 0;
  while (lowest >= 0 && lowest <= STDERR_FILENO) {
    lowest = open("/dev/null", O_RDWR);
    if (lowest < 0) lowest = open("/", O_PATH);  // in a chroot without devices; it can't be written to
  }
  if (lowest >= 0) close(lowest);
}

int32_t argumentCount;
char** argumentValues;

// The C library hands the arguments of main to the initializers of every library.
__attribute__((constructor)) void KeepArguments(int count, char** values) {
  argumentCount = count;
  argumentValues = values;
  ExecutablePath();  // later an update may have replaced the file
}

constexpr int kFailedWrites[] = {SIGPIPE, SIGXFSZ};
void Replace(int number, sighandler_t from, sighandler_t to) {
  struct sigaction now;
  if (sigaction(number, nullptr, &now) == 0 && now.sa_handler == from) signal(number, to);
}
}  // namespace

void IgnoreFailedWrites() {
  for (int number : kFailedWrites) Replace(number, SIG_DFL, SIG_IGN);
}

void OutliveHangUps() {
  const int terminal = open("/dev/tty", O_RDWR | O_NOCTTY | O_CLOEXEC);
  if (terminal < 0) return Replace(SIGHUP, SIG_DFL, [](int) {});  // programs that we start don't inherit a handler
  close(terminal);
}

char*** ArgumentValues() { return &argumentValues; }
int32_t* ArgumentCount() { return &argumentCount; }

// A set-uid program has its owner's rights, but its caller's environment, which chooses what runs from now on. What
// root has started stays as it is: it may work for another user.
static bool GiveRightsBack() {
  const uid_t user = getuid();
  const gid_t group = getgid();
  return !user || (setresgid(group, group, group) == 0 && setresuid(user, user, user) == 0);
}

void OpenWithDesktop(const char* url) {
  SettleFiles(LookAt::kTree);  // it may name one of them, or lead there
  pid_t starter = fork();
  if (starter == 0) {  // its child belongs to nobody here, and leaves nothing behind when it ends
    if (fork() == 0 && GiveRightsBack()) {
      setsid();
      for (int number : kFailedWrites) Replace(number, SIG_IGN, SIG_DFL);
      int nothing = open("/dev/null", O_RDWR);  // who waits for the end of our output mustn't wait for its end
      for (int standard : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) dup2(nothing, standard);
      execlp("xdg-open", "xdg-open", url, nullptr);
    }
    _exit(0);
  }
  if (starter > 0) waitpid(starter, nullptr, 0);
}

static std::optional<ucred> PeerOf(int descriptor) {
  ucred peer;
  socklen_t size = sizeof peer;
  return getsockopt(descriptor, SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 ? std::optional(peer) : std::nullopt;
}
bool IsOfThisUser(int descriptor) {
  auto peer = PeerOf(descriptor);
  return peer && peer->uid == geteuid();
}
int32_t ProcessAtEnd(int descriptor) {
  auto peer = PeerOf(descriptor);
  return peer ? peer->pid : 0;
}

std::string& LaunchID() {
  static auto& kept = *new std::string;
  if (const char* id = getenv("DESKTOP_STARTUP_ID")) kept = id, unsetenv("DESKTOP_STARTUP_ID");
  return kept;
}

const std::string& ExecutablePath() {
  std::error_code none;
  static const auto& path = *new std::string(std::filesystem::read_symlink("/proc/self/exe", none).string());
  return path;
}

void EndProcess(const std::string& reason) {
  fprintf(stderr, "%s\n", reason.c_str());
  closeAll();
  exit(EXIT_FAILURE);
}
}  // namespace qz
