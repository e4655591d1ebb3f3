#include "platform/locking.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <list>
#include <vector>

#include "platform/files.h"
#include "platform/saving.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
// Each holder has a lock on the file, which belongs to the user who saves it.
TEST(Locking, PassesOverThoseWhoMayOnlyRead) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  struct {
    const char* name;
    std::vector<uid_t> holders;
    int lock;
    mode_t mode;
    bool isSaved;
  } cases[] = {{"another's", {kOther}, LOCK_EX, 0644, true},
               {"another's, shared", {kOther}, LOCK_SH, 0644, true},
               {"one's own", {kUser}, LOCK_EX, 0644, false},
               {"root's", {0}, LOCK_EX, 0644, false},
               {"one's own among others", {kOther, kUser}, LOCK_SH, 0644, false},
               {"of one who may write", {kOther + 1}, LOCK_EX, 0646, false},
               {"of a group that may", {kOther}, LOCK_EX, 0664, false}};
  for (auto& each : cases) {
    TestFolder folder;
    const std::string path = folder.Write("file", "old");
    ASSERT_EQ(chmod(folder.path().c_str(), 0755) | chmod(path.c_str(), each.mode), 0);
    ASSERT_EQ(chown(path.c_str(), kUser, kOther), 0);
    std::list<UserProcess> holders;
    for (uid_t user : each.holders) holders.emplace_back(user, [&] { flock(open(path.c_str(), O_RDONLY), each.lock); });
    const Ended ended = InChild([&] {
      Become(kUser);
      int32_t error;
      const int replacing = LockToReplace(path);
      EXPECT_EQ(replacing >= 0, each.isSaved) << each.name;
      if (each.lock == LOCK_EX) {
        EXPECT_EQ(OpenLogFork(path, error) != 0, each.isSaved) << each.name;
        EXPECT_EQ(OpenFork(path, Access::kWrite, Sharing::kShared, error) != 0, each.isSaved) << each.name;
      }
      close(replacing);
      EXPECT_FALSE(OpenFork(path, Access::kReadWrite, Sharing::kAlone, error)) << "two could write to a database";
      EXPECT_EQ(error, kFileIsBusy);
    });
    EXPECT_EQ(ended.status, 0) << ended.errors;
  }
}

// A service opened its log as root, locked it and became another user; or the right to write was taken from him since.
TEST(Locking, LosesNothingOfWhatPassedOverProgramsWrite) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  const std::string path = folder.Write("log", "the old text");
  ASSERT_EQ(chmod(folder.path().c_str(), 0777) | chown(path.c_str(), kUser, kUser), 0);
  const int log = open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
  UserProcess service(kOther, [&] { flock(log, LOCK_SH); });
  const Ended ended = InChild([&] {
    Become(kUser);
    const int lock = LockToReplace(path);
    NewFile file(path);
    EXPECT_TRUE(lock >= 0 && !file.Write("saved, ") && !file.TakePlace(lock));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(write(log, "and its next line", 17), 17);
  close(log);
  EXPECT_EQ(folder.Read("log"), "saved, and its next line");
}
// The folder's owner could replace the file, but the new one would be open to whom the old one is.
TEST(NewFile, TakesNoPlaceThatWasPlantedMeanwhile) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  ASSERT_EQ(chown(folder.path().c_str(), kUser, kUser) | chmod(folder.path().c_str(), 01777), 0);
  const std::string path = folder / "page";
  UserProcess other(
      kOther, [] {},
      [&] {
        struct stat sign;
        while (lstat((folder / "sign").c_str(), &sign) != 0) usleep(1000);
        umask(0);
        close(open(path.c_str(), O_WRONLY | O_CREAT, 0666));
      });
  const Ended ended = InChild([&] {
    Become(kUser);
    NewFile file(path);
    ASSERT_EQ(file.Write("secret"), kNoFileError);
    ASSERT_EQ(symlink("ready", (folder / "sign").c_str()), 0);
    while (access(path.c_str(), F_OK) != 0) usleep(1000);
    EXPECT_EQ(file.TakePlace(), kFileIsLocked);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(folder.Read("page"), "");
}
}  // namespace
}  // namespace qz
