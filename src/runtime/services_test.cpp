/*
 * Checks services that running code calls: finding routines by name, project objects and file
 * resources by number, telling the type of a numeric literal, and opening a URL. Each test builds
 * its own input and compares the answers. Alerts and the project table are global, so a test must
 * use up or clear what it leaves there.
 */
#include "qzruntime/runtime/services.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>

#include "qzruntime/runtime/RunTimer.h"
#include "qzruntime/runtime/RuntimeMain.h"
#include "qzruntime/runtime/entrypoints.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/RunTimer.h"
#include "runtime/fileresources.h"
#include "runtime/intrinsicClass.h"
#include "strings/KOVAstring.h"
#include "support/Alerts.h"
#include "support/Environment.h"

namespace qz {
namespace {
TEST(Services, FindMembersOfClasses) {
  addIntrinsicClass(TimerClass());
  EXPECT_EQ(getPluginRoutineToc("MTimer!Reset"), reinterpret_cast<RuntimeFunction>(RuntimeTimerReset));
  EXPECT_EQ(getPluginRoutineToc("STimer!Mode"), reinterpret_cast<RuntimeFunction>(timerModeSetter));
  EXPECT_FALSE(getPluginRoutineToc("WTimer!Reset"));
  EXPECT_FALSE(getPluginRoutineToc("MNoSuchGlobal"));
  EXPECT_TRUE(TakeAlerts().empty());
  // Unlike the misses above, each of these leaves one alert. Taking the alerts must also empty the
  // list, or the second name would count two.
  for (const char* member : {"XTimer!Mode", "MNoSuchClass!Mode", ""}) {
    EXPECT_FALSE(getPluginRoutineToc(member));
    EXPECT_EQ(TakeAlerts().size(), 1u) << member;
  }
}

TEST(Services, HandOutProjectObjects) {
  static RuntimeClass* const itsClass = NewClass({});
  auto item = Object::Adopt(NewObject(itsClass));
  RuntimeObject* items[] = {nullptr, item.get()};
  // The table is a local array, so the global pointer has to be cleared before the test returns.
  projectObjects = items;
  EXPECT_FALSE(RuntimeProjectObject(0));
  EXPECT_EQ(Object::Adopt(RuntimePictureReference(1)).get(), item.get());
  projectObjects = nullptr;
}

TEST(FileResources, AreLookedUpWithinTheFile) {
  FILE* file = tmpfile();
  //                    two of them   the first     the second: behind the end
  fwrite("........\0\0\0\2\0\0\0\1\0\0\0\x20.data", 1, 25, file);
  fflush(file);
  // The table at 8 holds a count and two offsets, so it ends at 8 + 4 + 2 * 4 = 20. Offset 1
  // counts from there, hence 21; the second item would begin at 20 + 32 = 52, beyond the 25 bytes.
  EXPECT_EQ(FindInTable(fileno(file), 8, 1), 21u);
  for (int32_t index : {0, 2, 3, -1}) EXPECT_FALSE(FindInTable(fileno(file), 8, index)) << index;
  EXPECT_FALSE(FindInTable(fileno(file), 24, 1));
  EXPECT_FALSE(FindFileResource(1));
  fclose(file);
}

TEST(TypeOfNumeric, TellsLiterals) {
  struct {
    const char* text;
    int type;
  } cases[] = {{"12", 1},  {"2147483647", 1}, {"2147483648", 2}, {"1.5", 2},   {"1.", 2}, {".5", 2},    {".", 0},
               {"1e3", 2}, {"&hFF", 1},       {"&hFG", 0},       {"&b102", 0}, {"-1", 0}, {"12abc", 0}, {"", 0}};
  for (auto& c : cases) EXPECT_EQ(RuntimeTypeOfNumeric(string(c.text).storage()), c.type) << c.text;
}

// A program in place of the desktop's writes down what it is asked to open, and where its output goes.
TEST(ShowURL, OpensOnlyWhatHasAScheme) {
  auto folder = std::filesystem::temp_directory_path() / ("qzruntime-url-" + std::to_string(getpid()));
  std::filesystem::create_directory(folder);
  // Inside $(...) the $$ is still the script's own process, so this reads the script's output and
  // not the pipe of the substitution.
  std::ofstream(folder / "xdg-open") << "#!/bin/sh\necho \"$#:$1 $(readlink /proc/$$/fd/1)\" >> "
                                     << (folder / "opened").string() << "\n";
  chmod((folder / "xdg-open").c_str(), 0755);
  {
    Environment path("PATH", (folder.string() + ":/bin:/usr/bin").c_str());
    for (const char* url : {"-x", "/etc/passwd", "$(touch x)", "https://example.org/?a=1&b=$(id) c"})
      GlobalShowURL(string(url).storage());
  }
  std::string opened;
  // The program runs on its own, so its file is awaited for up to 200 * 10 ms = 2 s.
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
