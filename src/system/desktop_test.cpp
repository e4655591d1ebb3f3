#include "qzruntime/system/desktop.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "strings/KOVAstring.h"
#include "support/Environment.h"

namespace qz {
namespace {
// A program in place of the desktop's writes down what it is asked to open, and where its output goes.
TEST(ShowURL, OpensOnlyWhatHasAScheme) {
  auto folder = std::filesystem::temp_directory_path() / ("qzruntime-url-" + std::to_string(getpid()));
  std::filesystem::create_directory(folder);
  std::ofstream(folder / "xdg-open") << "#!/bin/sh\necho \"$#:$1 $(readlink /proc/$$/fd/1)\" >> "
                                     << (folder / "opened").string() << "\n";
  chmod((folder / "xdg-open").c_str(), 0755);
  {
    Environment path("PATH", (folder.string() + ":/bin:/usr/bin").c_str());
    for (const char* url : {"-x", "/etc/passwd", "$(touch x)", "https://example.org/?a=1&b=$(id) c"})
      GlobalShowURL(string(url).storage());
  }
  std::string opened;
  for (int tries = 0; tries < 200 && opened.empty(); ++tries) {
    usleep(10000);
    std::ifstream file(folder / "opened");
    std::getline(file, opened, '\0');
  }
  EXPECT_EQ(opened, "1:https://example.org/?a=1&b=$(id) c /dev/null\n");
  std::filesystem::remove_all(folder);
}
}  // namespace
}  // namespace qz
