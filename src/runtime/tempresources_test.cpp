#include "runtime/tempresources.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include <filesystem>

#include "support/InChild.h"

namespace qz {
namespace {
namespace fs = std::filesystem;

TEST(TempResources, LastUntilShutdown) {
  fs::path folder = fs::temp_directory_path() / ("tempresources_test." + std::to_string(getpid()));
  fs::create_directory(folder);
  InChild([&] {
    setenv("TMPDIR", folder.c_str(), 1);
    EXPECT_FALSE(HaveTempResFile());
    UseTempResFile();
    EXPECT_TRUE(HaveTempResFile() && CurrentlyUsingTempResFile());
    fs::path own = *fs::directory_iterator(folder);
    EXPECT_EQ(fs::status(own).permissions(), fs::perms::owner_all);
    EXPECT_TRUE(fs::is_empty(*fs::directory_iterator(own)));

    UseTempResFile(false);
    EXPECT_TRUE(HaveTempResFile() && !CurrentlyUsingTempResFile());
    UseTempResFile();
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    ShutdownTemporaryResources();
    EXPECT_FALSE(HaveTempResFile() || CurrentlyUsingTempResFile());
    EXPECT_TRUE(fs::is_empty(folder));
  });
  fs::remove(folder);
}

TEST(TempResources, GiveUpWithoutAPlace) {
  InChild([] {
    setenv("TMPDIR", "/proc", 1);
    UseTempResFile();
    EXPECT_FALSE(HaveTempResFile() || CurrentlyUsingTempResFile());
  });
}
}  // namespace
}  // namespace qz
