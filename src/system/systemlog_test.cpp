#include "qzruntime/system/systemlog.h"

#include <fnmatch.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include "strings/KOVAstring.h"
#include "support/Environment.h"
#include "support/InChild.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
void Log(int32_t level, const char* message) { SystemLogger(nullptr, level, string(message).storage()); }

TEST(SystemLog, GoesWhereTheUserLooks) {
  const sockaddr_un log{AF_UNIX, "/dev/log"};
  if (access(log.sun_path, F_OK) == 0) GTEST_SKIP() << "the system's own log takes the lines";

  const TestFolder folder;
  const Environment home("HOME", folder.path().c_str()), settings("XDG_CONFIG_HOME", folder.path().c_str());
  EXPECT_EQ(InChild([] { Log(1003, "failed"); }).errors, "Error: failed\n") << "without a desktop";
  std::filesystem::create_directory(folder / "Desktop");
  InChild([] { Log(1008, "done"), Log(42, "odd"), Log(1000, ""); });
  EXPECT_EQ(folder.Read("Desktop/tests.log"), "Success: done\rUnknown Level: odd\r");
  std::filesystem::remove(folder / "Desktop/tests.log");
  std::filesystem::create_symlink("/dev/full", folder / "Desktop/tests.log");
  EXPECT_EQ(InChild([] { Log(1003, "failed"); }).errors, "Error: failed\n") << "on a full disk";

  const int reader = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
  ASSERT_EQ(bind(reader, reinterpret_cast<const sockaddr*>(&log), sizeof log), 0);
  InChild([] { Log(1003, "failed"), Log(1008, "done: 100 %s"); });
  for (const char* wanted : {"<11>* tests[[]*]: failed", "<14>* tests[[]*]: done: 100 %s"}) {
    char line[200] = "";
    while (recv(reader, line, sizeof line - 1, MSG_DONTWAIT) > 0 && !strstr(line, "tests"))
      memset(line, 0, sizeof line);
    EXPECT_EQ(fnmatch(wanted, line, 0), 0) << line;
  }
  close(reader);
  EXPECT_EQ(InChild([] { Log(1003, "failed"); }).errors, "Error: failed\n") << "nobody reads it any more";
  unlink(log.sun_path);
}
}  // namespace
}  // namespace qz
