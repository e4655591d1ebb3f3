/*
 * Sets up files, links and listening sockets of several users, then asks IsTrusted and
 * IsTrustedConnection in a child process that has become kUser. The parent judges by the child's
 * exit status and by what it wrote to standard error. Where the process can't play other users,
 * the tests are skipped.
 */
#include "platform/ownership.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include <filesystem>

#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
// Must equal the constant in ownership.cpp, which is hidden there in an unnamed namespace.
constexpr uid_t kUnknown = 65534;

TEST(Ownership, IsAskedOfEverythingOnTheWay) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  chmod(folder.path().c_str(), 0755);
  // The mode is set at the end, since the umask may have taken bits such as the group's right to
  // write from the new folder.
  auto make = [&](const std::string& name, uid_t owner, mode_t mode = 0755) {  // a folder with a file in it
    std::filesystem::create_directory(folder / name);
    folder.Write(name + "/file", "");
    for (const std::string& each : {name, name + "/file"}) ASSERT_EQ(chown((folder / each).c_str(), owner, 0), 0);
    chmod((folder / name).c_str(), mode);
  };
  // lchown, because chown would follow the link and change the owner of its target.
  auto link = [&](const std::string& target, const std::string& name, uid_t owner) {
    std::filesystem::create_symlink(target, folder / name);
    ASSERT_EQ(lchown((folder / name).c_str(), owner, 0), 0);
  };
  make("own", kUser, 0775), make("root's", 0), make("other's", kOther), make("open", 0, 01777), make("team's", 0, 0775);
  make("closed/", 0);
  // An unknown owner counts as much as the folder around him: "open" lets everybody make files and
  // "team's" lets the group, so both are refused. In "closed", with mode 0755, root alone can have
  // made it.
  for (const char* around : {"open", "team's", "closed"}) make(around + std::string("/unknown"), kUnknown);
  link("../other's/file", "own/out", kUser), link("../root's/file", "own/in", kUser);
  link("own", "placed", kOther), link(folder / "own", "whole", kUser), link("circle", "circle", kUser);
  folder.Write("own/theirs", ""), folder.Write("other's/own", "");
  ASSERT_EQ(chown((folder / "own/theirs").c_str(), kOther, 0) | chown((folder / "other's/own").c_str(), kUser, 0), 0);
  // Both files have three links in the end. "notes" may be written to by others, so they could
  // have linked it into "open", and there it is refused; "own" isn't open to all. Nobody else can
  // write to "library", so it passes in "open" too.
  for (auto [name, mode] : {std::pair("notes", 0666), {"library", 0755}}) {
    ASSERT_EQ(chown(folder.Write(name, "").c_str(), kUser, 0) | chmod((folder / name).c_str(), mode), 0);
    for (const char* place : {"open/", "own/"})
      std::filesystem::create_hard_link(folder / name, folder / (place + std::string(name)));
  }

  // A link needs an acceptable owner as well as an acceptable target: "placed" leads to this
  // user's folder, but is another's. Names are resolved one by one, so "nothing/../own" fails at
  // "nothing" before ".." could drop it. "circle" ends when more than 40 links have been followed.
  struct {
    const char* path;
    bool isTrusted;
  } cases[] = {
      {"own/file", true},        {"root's/file", true},     {"other's/file", false},     {"own/theirs", false},
      {"other's/own", false},    {"own/in", true},          {"own/out", false},          {"placed/file", false},
      {"whole/file", true},      {"own/../other's", false}, {"own/.././/root's/", true}, {"own/nothing", false},
      {"nothing/../own", false}, {"circle", false},         {"open/unknown", false},     {"closed/unknown/file", true},
      {"team's/unknown", false}, {"open/notes", false},     {"own/notes", true},         {"open/library", true}};
  const Ended ended = InChild([&] {
    Become(kUser);
    for (auto& each : cases) EXPECT_EQ(IsTrusted(folder / each.path), each.isTrusted) << each.path;
    // Asked a second time in the same process, because TellRefused remembers there what it has
    // told.
    EXPECT_FALSE(IsTrusted(folder / "own/theirs"));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  // The number appears instead of a name where getpwuid finds no account for it.
  const std::string told = folder / "own/theirs" + " belongs to 54322, so it isn't used.\n";
  const size_t first = ended.errors.find(told);
  EXPECT_NE(first, ended.errors.npos) << ended.errors;
  EXPECT_EQ(ended.errors.find(told, first + 1), ended.errors.npos) << "once is enough";
}

// Whether a connection to what another user listens at is trusted.
TEST(Ownership, IsAskedOfConnections) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  for (bool forBoth : {false, true})
    for (bool accepts : {false, true})
      for (uid_t listener : {kUser, kOther, uid_t{0}}) {
        // The IPv4 cases come first in the loop, so they have run before this skips the rest.
        if (forBoth && !std::filesystem::exists("/proc/net/tcp6")) GTEST_SKIP() << "there are no such addresses here";
        int ports[2];
        ASSERT_EQ(pipe(ports), 0);
        int server;
        auto listenThere = [&] {
          server = socket(forBoth ? AF_INET6 : AF_INET, SOCK_STREAM, 0);
          // Without bind, the system chooses a free port on all addresses. The tables then show a
          // listener at address zero, which UserOf accepts besides the exact one.
          listen(server, 1);
          sockaddr_in6 place{};  // the port lies at the same offset in both
          socklen_t size = sizeof place;
          getsockname(server, reinterpret_cast<sockaddr*>(&place), &size);
          (void)!write(ports[1], &place.sin6_port, sizeof place.sin6_port);
        };
        UserProcess other(listener, listenThere, [&] {
          // Once the listening socket is closed, the accepted connection alone can tell the user.
          // Without accept, the connection has no inode in the tables yet, and the listener's user
          // has to be found.
          if (accepts) accept(server, nullptr, nullptr), close(server);
        });
        sockaddr_in place{};
        place.sin_family = AF_INET;
        place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        // Waits until the other process listens. The two bytes are in network order at both ends,
        // so nothing is converted.
        ASSERT_EQ(read(ports[0], &place.sin_port, sizeof place.sin_port), 2);
        close(ports[0]), close(ports[1]);
        const int client = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        ASSERT_EQ(connect(client, reinterpret_cast<sockaddr*>(&place), sizeof place), 0);
        // connect succeeds as soon as the connection is queued, so the other process gets 20 ms to
        // accept it.
        if (accepts) usleep(20000);
        const Ended ended = InChild([&] {
          Become(kUser);
          EXPECT_EQ(IsTrustedConnection(client), listener != kOther) << listener << forBoth << accepts;
        });
        EXPECT_EQ(ended.status, 0) << ended.errors;
        close(client);
      }
}
}  // namespace
}  // namespace qz
