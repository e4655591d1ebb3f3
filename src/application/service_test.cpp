// A service, examples/guestbook.c, started as administrators do.
#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>

#include "files/FolderItem.h"
#include "qzruntime/database/Database.h"
#include "qzruntime/database/KOVADatabase.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "support/Limit.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
class Guestbook {
 public:
  // Under the conditions that `prepare` makes, in which standard output stays open.
  Guestbook(const TestFolder& folder, const std::function<void()>& prepare) {
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../examples/guestbook";
    const std::string book = folder / "book", errors = folder / "errors";
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    process_ = fork();
    if (process_ == 0) {
      dup2(ends[1], STDOUT_FILENO);
      close(ends[0]), close(ends[1]);
      dup2(open(errors.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600), STDERR_FILENO);
      prepare();
      execl(program.c_str(), "guestbook", book.c_str(), "0", nullptr);
      _exit(127);
    }
    close(ends[1]);
    FILE* said = fdopen(ends[0], "r");
    EXPECT_EQ(fscanf(said, "%d entries, port %d", &entries, &port_), 2) << "it didn't begin: " << folder.Read("errors");
    fclose(said);
  }
  ~Guestbook() { EXPECT_EQ(End(SIGTERM), 0); }
  Guestbook(const Guestbook&) = delete;
  Guestbook& operator=(const Guestbook&) = delete;

  std::string Ask(const std::string& request) const {
    const int guest = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in place{};
    place.sin_family = AF_INET;
    place.sin_port = htons(static_cast<uint16_t>(port_));
    place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    std::string answer(1000, '\0');
    const bool isSent = connect(guest, reinterpret_cast<sockaddr*>(&place), sizeof place) == 0 &&
                        send(guest, (request + "\n").data(), request.size() + 1, MSG_NOSIGNAL) > 0;
    const ssize_t count = isSent ? recv(guest, answer.data(), answer.size(), 0) : 0;
    close(guest);
    return answer.substr(0, static_cast<size_t>(std::max<ssize_t>(count, 1)) - 1);
  }
  void Send(int signal) const { kill(process_, signal); }
  int End(int signal) {  // its status, once
    if (!process_) return 0;
    Send(signal);
    int status = 0;
    waitpid(std::exchange(process_, 0), &status, 0);
    return status;
  }
  std::string OpenAs(int descriptor) const {
    std::error_code none;
    return std::filesystem::read_symlink("/proc/" + std::to_string(process_) + "/fd/" + std::to_string(descriptor),
                                         none);
  }

  int entries = -1;

 private:
  pid_t process_;
  int port_ = 0;
};

TEST(Service, KeepsItsDatabaseApartFromClosedDescriptors) {
  TestFolder folder;
  {
    Guestbook book(folder, [] { close(STDIN_FILENO), close(STDERR_FILENO); });
    EXPECT_EQ(book.OpenAs(STDIN_FILENO), "/dev/null");
    EXPECT_EQ(book.OpenAs(STDERR_FILENO), "/dev/null") << "errors would be written there";
    EXPECT_EQ(book.Ask("write Hello!"), "1");
  }
  EXPECT_EQ(Guestbook(folder, [] {}).Ask("read 1"), "Hello!");
}

#ifndef __SANITIZE_ADDRESS__  // which reads /proc, and needs more memory than any limit leaves
TEST(Service, KeepsItsDatabaseWithoutProc) {
  const auto hideProc = [] {
    return unshare(CLONE_NEWNS) == 0 && mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
           mount("none", "/proc", "tmpfs", 0, nullptr) == 0;
  };
  const pid_t trying = fork();
  if (trying == 0) _exit(!hideProc());
  int status = 0;
  waitpid(trying, &status, 0);
  if (status) GTEST_SKIP() << "only root can hide /proc, and not in every container";

  TestFolder folder;
  Guestbook killed(folder, hideProc);
  EXPECT_EQ(killed.Ask("write Hello!"), "1");
  EXPECT_EQ(killed.Ask("write It's me."), "2");
  killed.End(SIGKILL);
  EXPECT_EQ(Guestbook(folder, hideProc).Ask("read 2"), "It's me.");
  EXPECT_EQ(folder.Read("errors"), "");
  EXPECT_EQ(folder.Count(), 2);
}

TEST(Service, ReadsATableLargerThanItsMemory) {
  constexpr int kEntries = 15'000;
  TestFolder folder;
  {
    auto item = Object::Adopt(NewFolderItem(folder / "book")), book = Object::Adopt(newKOVADatabase(item.get()));
    const auto execute = [&](const std::string& statement) {
      databaseSQLExecute(book.get(), string(statement.c_str()).storage());
    };
    execute("CREATE TABLE entries (id INTEGER NOT NULL, words VARCHAR, PRIMARY KEY (id))");
    for (int i = 1; i <= kEntries; ++i)
      execute("INSERT INTO entries (id, words) VALUES (" + std::to_string(i) + ", '" + std::string(900, 'x') + "')");
    databaseClose(book.get());
  }
  Guestbook book(folder, [] {
    const rlimit little{12 << 20, 12 << 20};
    setrlimit(RLIMIT_DATA, &little);
  });
  EXPECT_EQ(book.entries, kEntries);
  EXPECT_EQ(book.Ask("write Hello!"), std::to_string(kEntries + 1));
}
#endif

TEST(Service, OutlivesHangUpsOfOthers) {
  TestFolder folder;
  Guestbook service(folder, [] { setsid(); });
  service.Send(SIGHUP);
  EXPECT_EQ(service.Ask("write Hello!"), "1");
  EXPECT_EQ(service.End(SIGTERM), 0);

  const int terminal = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
  ASSERT_TRUE(grantpt(terminal) == 0 && unlockpt(terminal) == 0);
  const std::string name = ptsname(terminal);
  Guestbook program(folder, [&] {
    setsid();
    open(name.c_str(), O_RDWR);  // which becomes its terminal
  });
  EXPECT_EQ(program.entries, 1);
  EXPECT_EQ(program.End(SIGHUP), 0) << "it ends in order";
  close(terminal);
}
}  // namespace
}  // namespace qz
