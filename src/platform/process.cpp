#include "platform/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <optional>

#include "platform/files.h"
#include "platform/saving.h"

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

// In a process of its own, which belongs to nobody here and leaves nothing behind when it ends.
template <class Execute>
static bool Start(Execute execute) {
  SettleFiles(LookAt::kTree);  // it may read them
  int ends[2];                 // where the program tells that it hasn't begun
  if (pipe2(ends, O_CLOEXEC) != 0) return false;
  const pid_t starter = fork();
  if (starter == 0) {
    const pid_t program = fork();
    if (program == 0 && GiveRightsBack()) {
      setsid();
      for (int number : kFailedWrites) Replace(number, SIG_IGN, SIG_DFL);
      int nothing = open("/dev/null", O_RDWR);  // who waits for the end of our output mustn't wait for its end
      for (int standard : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) dup2(nothing, standard);
      close_range(STDERR_FILENO + 1, ~0u, CLOSE_RANGE_CLOEXEC);
      execute();
    }
    if (program <= 0) (void)!write(ends[1], "", 1);
    _exit(0);
  }
  close(ends[1]);
  char failed;
  // Its end is a signal, which may interrupt both.
  const bool hasBegun = starter > 0 && TEMP_FAILURE_RETRY(read(ends[0], &failed, 1)) == 0;
  close(ends[0]);
  if (starter > 0) TEMP_FAILURE_RETRY(waitpid(starter, nullptr, 0));
  return hasBegun;
}

bool OpenWithDesktop(const char* url) {
  return Start([&] { execlp("xdg-open", "xdg-open", url, nullptr); });
}
bool StartProgram(const char* path) {
  return Start([&] { execl(path, path, nullptr); });
}

// A file in memory holds the input: a pipe would be full at some point, and then somebody had to wait.
static int FileWith(std::string_view bytes) {
  const int file = memfd_create("input", MFD_CLOEXEC);
  const bool isWritten = file >= 0 && WriteAt(file, bytes, 0) == kNoFileError;
  if (file >= 0 && !isWritten) close(file);
  return isWritten ? file : -1;
}

StartedProgram::StartedProgram(const std::vector<std::string>& arguments, std::string_view input) {
  int ends[2];
  const int file = FileWith(input);
  if (file < 0) return;
  if (pipe2(ends, O_CLOEXEC) != 0) {
    close(file);
    return;
  }
  posix_spawn_file_actions_t files;
  posix_spawn_file_actions_init(&files);
  posix_spawn_file_actions_adddup2(&files, file, STDIN_FILENO);
  posix_spawn_file_actions_adddup2(&files, ends[1], STDOUT_FILENO);
  posix_spawn_file_actions_addopen(&files, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawnattr_t attributes;
  posix_spawnattr_init(&attributes);
  sigset_t signals;
  sigemptyset(&signals);
  posix_spawnattr_setsigmask(&attributes, &signals);
  for (int number : kFailedWrites) sigaddset(&signals, number);
  posix_spawnattr_setsigdefault(&attributes, &signals);
  const int ownRights = getuid() ? POSIX_SPAWN_RESETIDS : 0;  // as GiveRightsBack
  posix_spawnattr_setflags(&attributes, static_cast<short>(POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | ownRights));
  std::vector<char*> values;
  for (const std::string& each : arguments) values.push_back(const_cast<char*>(each.c_str()));
  values.push_back(nullptr);
  const bool isStarted = posix_spawnp(&id_, values[0], &files, &attributes, values.data(), environ) == 0;
  posix_spawnattr_destroy(&attributes);
  posix_spawn_file_actions_destroy(&files);
  close(file);
  close(ends[1]);
  if (isStarted)
    fcntl(output_ = ends[0], F_SETFL, O_NONBLOCK);
  else
    close(ends[0]);
}

StartedProgram::~StartedProgram() {
  if (output_ < 0) return;
  close(output_);
  if (waitpid(id_, nullptr, WNOHANG) != 0) return;  // it has ended, perhaps long ago
  kill(id_, SIGKILL);
  waitpid(id_, nullptr, 0);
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
