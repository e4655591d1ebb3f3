#include "files/FileIO/ResourceForks.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <csignal>
#include <cstring>

#include "application/RuntimeMain.h"
#include "files/FileIO/AppleDouble.h"
#include "files/FolderItem.h"
#include "platform/process.h"
#include "platform/toolbox/Resources.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "qzruntime/ui/application.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "runtime/shutdown.h"
#include "strings/KOVAstring.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/TestFolder.h"

using namespace std::literals;

namespace qz {
namespace {
string Raw(std::string_view bytes) { return string(bytes, kUnknownEncoding); }
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }

// The calls of compiled code, with C++ texts.
struct Fork {
  explicit Fork(RuntimeObject* owned) : object(Object::Adopt(owned)) {}
  void Add(std::string_view type, int32_t id, std::string_view data, std::string_view name = "") const {
    resourceForkAddResource(object.get(), Raw(data).storage(), Raw(type).storage(), id, Raw(name).storage());
  }
  void Remove(std::string_view type, int32_t id) const {
    resourceForkRemoveResource(object.get(), Raw(type).storage(), id);
  }
  std::string Get(std::string_view type, int32_t id) const {
    return Take(resourceForkGetResource(object.get(), Raw(type).storage(), id));
  }
  std::string GetNamed(std::string_view type, std::string_view name) const {
    return Take(resourceForkGetNamedResource(object.get(), Raw(type).storage(), Raw(name).storage()));
  }
  std::string Type(int32_t index) const { return Take(resourceForkResourceType(object.get(), index)); }
  int32_t Count(std::string_view type) const { return resourceForkResourceCount(object.get(), Raw(type).storage()); }
  int32_t ID(std::string_view type, int32_t index) const {
    return resourceForkResourceID(object.get(), Raw(type).storage(), index);
  }
  std::string Name(std::string_view type, int32_t index) const {
    return Take(resourceForkResourceName(object.get(), Raw(type).storage(), index));
  }
  void Close() const { resourceForkClose(object.get()); }
  Object object;
};
Fork Opened(const std::string& path) { return Fork(OpenResourceFork(path)); }
Fork Created(const std::string& path) { return Fork(CreateResourceFork(path)); }

constexpr struct {
  uint8_t (*get)(RuntimeObject*, stringStorage*, int32_t);
  void (*set)(RuntimeObject*, stringStorage*, int32_t, uint8_t);
  uint8_t bit;
} kAttributes[] = {{resourceForkGetLocked, resourceForkSetLocked, 16},
                   {resourceForkGetProtected, resourceForkSetProtected, 8},
                   {resourceForkGetPreload, resourceForkSetPreload, 4},
                   {resourceForkGetPurgeable, resourceForkSetPurgeable, 32},
                   {resourceForkGetSysHeap, resourceForkSetSysHeap, 64}};

TEST(ResourceFork, FindsAndLists) {
  TestFolder folder;
  Fork fork = Created(folder.Write("a", "data"));
  ASSERT_TRUE(fork.object);
  fork.Add("TEXT", 128, "one", "First");
  fork.Add("TEXT", -5, "two\0"sv);
  fork.Add("ab", 1, "short type");
  EXPECT_EQ(resourceForkTypeCount(fork.object.get(), 0), 2);
  EXPECT_EQ(fork.Type(0) + "|" + fork.Type(1) + "|" + fork.Type(2) + fork.Type(-1), "TEXT|ab\0\0|"s);
  EXPECT_EQ(fork.Get("TEXT", 128), "one");
  EXPECT_EQ(fork.Get("TEXT", -5), "two\0"s);
  EXPECT_EQ(fork.Get("TEXT", 128 + 65536), "");
  EXPECT_EQ(fork.GetNamed("TEXT", "first"), "one");
  EXPECT_EQ(fork.GetNamed("TEXT", ""), "");
  EXPECT_EQ(fork.Count("TEXT"), 2);
  EXPECT_EQ(fork.Count("PICT"), 0);
  EXPECT_EQ(fork.ID("TEXT", 0), -5);
  EXPECT_EQ(fork.ID("TEXT", 1), 128);
  for (int32_t index : {-1, 2, INT32_MIN}) EXPECT_EQ(fork.ID("TEXT", index), 0) << index;
  EXPECT_EQ(fork.Name("TEXT", 1), "First");
  EXPECT_EQ(fork.Name("TEXT", 0), "");

  resourceForkSetProtected(fork.object.get(), Raw("TEXT").storage(), 128, 1);
  fork.Add("TEXT", 128, "new");
  EXPECT_EQ(fork.Get("TEXT", 128), "new");
  EXPECT_EQ(fork.GetNamed("TEXT", "First"), "");
  fork.Remove("TEXT", 128);
  EXPECT_EQ(fork.Count("TEXT"), 1);
  fork.Close();
  EXPECT_EQ(fork.Get("TEXT", -5) + fork.Type(0), "");
  fork.Add("TEXT", 1, "late");
}

TEST(ResourceFork, KeepsAllThroughSaving) {
  TestFolder folder;
  std::string path = folder.Write("a", "data");
  chmod(path.c_str(), 0600);
  Fork fork = Created(path);
  string type = Raw("TEXT");
  int32_t id = 0;
  for (auto& each : kAttributes) {
    fork.Add("TEXT", ++id, "x", "name");
    each.set(fork.object.get(), type.storage(), id, 1);
  }
  fork.Close();
  EXPECT_EQ(folder.Read("a"), "data");
  struct stat companion;
  ASSERT_EQ(stat((folder / "._a").c_str(), &companion), 0);
  EXPECT_EQ(companion.st_mode & 0777, 0600u);  // as the file's: nobody else may read these either
  EXPECT_EQ(ResourceForkLength(path), FindResourceFork(folder.Read("._a"))->size());

  fork = Opened(path);
  ASSERT_TRUE(fork.object);
  for (id = 1; id <= 5; ++id)
    for (int32_t i = 0; i < 5; ++i)
      EXPECT_EQ(kAttributes[i].get(fork.object.get(), type.storage(), id), i == id - 1) << id << " " << i;
  EXPECT_EQ(fork.Name("TEXT", 4), "name");
  resourceForkSetLocked(fork.object.get(), type.storage(), 1, 0);  // alone, it is saved too
  fork.Close();
  EXPECT_EQ(resourceForkGetLocked(Opened(path).object.get(), type.storage(), 1), 0);

  EXPECT_EQ(Created(path).Count("TEXT"), 0);  // in place of what was there
  EXPECT_EQ(Opened(path).Count("TEXT"), 0);
}

// Whoever can't read the file can't read its resources.
TEST(ResourceFork, BelongsToWhoeverHasTheFile) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  const std::string path = folder.Write("a", "");
  ASSERT_EQ(chown(path.c_str(), kUser, kOther) | chmod(path.c_str(), 0640), 0);
  auto own = [&] {
    struct stat file {};
    stat((folder / "._a").c_str(), &file);
    return file;
  };
  Created(path).Close();
  EXPECT_EQ(own().st_uid, kUser);
  EXPECT_EQ(own().st_gid, kOther);
  EXPECT_EQ(own().st_mode & 0777, 0640u);

  // One more user may read and write, but the group may not: the mode alone would let it.
  struct Entry {
    uint16_t who, rights;
    uint32_t id;
  };
  const struct {
    uint32_t version = 2;
    Entry entries[5] = {{1, 6, ~0u}, {2, 6, 7}, {4, 0, ~0u}, {16, 6, ~0u}, {32, 0, ~0u}};
  } list;
  constexpr char kList[] = "system.posix_acl_access";
  if (setxattr(path.c_str(), kList, &list, sizeof list, 0) != 0) GTEST_SKIP() << "the disk has no lists";
  ASSERT_EQ(unlink((folder / "._a").c_str()), 0);
  Created(path).Close();
  char copied[sizeof list] = {};
  EXPECT_EQ(getxattr((folder / "._a").c_str(), kList, copied, sizeof copied), ssize_t{sizeof list});
  EXPECT_EQ(memcmp(copied, &list, sizeof list), 0);
  ASSERT_EQ(removexattr(path.c_str(), kList), 0);
  ShareRights(path);
  EXPECT_LT(getxattr((folder / "._a").c_str(), kList, nullptr, 0), 0);
}

// The file's rights may have changed since, by another program.
TEST(ResourceFork, HasTheRightsThatItsFileHasWhenItIsSaved) {
  TestFolder folder;
  const std::string path = folder.Write("a", "");
  for (const bool isNew : {false, true}) {
    chmod(path.c_str(), 0644);
    Created(path).Close();
    const Fork fork = isNew ? Fork(nullptr) : Opened(path);
    chmod(path.c_str(), 0600);
    if (isNew) Created(path).Close();
    if (!isNew) fork.Add("TEXT", 1, "secret"), fork.Close();
    struct stat companion;
    ASSERT_EQ(stat((folder / "._a").c_str(), &companion), 0);
    EXPECT_EQ(companion.st_mode & 0777, 0600u) << isNew;
  }
}

// Unless the file is private.
TEST(ResourceFork, OfAColleagueIsOpenToTheGroupInItsFolder) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  const struct {
    mode_t folder, file, companion;
  } cases[] = {{02775, 0644, 0664}, {02775, 0640, 0660}, {02775, 0600, 0600}, {02755, 0644, 0644}};
  for (auto& each : cases) {
    TestFolder folder;
    const std::string path = folder.Write("a", ""), companion = folder / "._a";
    Created(path).Close();
    ASSERT_EQ(chown(folder.path().c_str(), 0, kOther) | chmod(folder.path().c_str(), each.folder), 0);
    ASSERT_EQ(chown(path.c_str(), kUser, kOther) | chmod(path.c_str(), each.file), 0);
    ASSERT_EQ(chown(companion.c_str(), kOther, kOther) | chmod(companion.c_str(), 0664), 0);
    for (const bool isNew : {false, true}) {
      if (isNew && !(each.folder & S_IWGRP)) continue;
      if (isNew) unlink(companion.c_str());
      const Ended ended = InChild([&] {
        Become(kOther);
        const Fork fork = isNew ? Created(path) : Opened(path);
        fork.Add("TEXT", 1, "one");
        fork.Close();
      });
      EXPECT_EQ(ended.status, 0) << ended.errors;
      struct stat its;
      ASSERT_EQ(stat(companion.c_str(), &its), 0);
      EXPECT_EQ(its.st_uid, kOther);
      EXPECT_EQ(its.st_mode & 0777, each.companion) << isNew;
    }
  }
}

TEST(ResourceFork, GoesIntoNoFileThatAnotherUserPlanted) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  chmod(folder.path().c_str(), 01777);
  const std::string path = folder.Write("a", ""), companion = folder / "._a";
  Created(path).Close();  // for its form
  ASSERT_EQ(chown(path.c_str(), kUser, kUser) | chown(companion.c_str(), kOther, kOther), 0);
  chmod(companion.c_str(), 0666);
  const std::string before = folder.Read("._a");
  const Ended ended = InChild([&] {
    Become(kUser);
    EXPECT_FALSE(Created(path).object);
    const auto item = Object::Adopt(NewFolderItem(path));
    const Fork fork(OpenResourceFork(path, item.get()));
    fork.Add("TEXT", 1, "secret");
    fork.Close();
    EXPECT_EQ(ImpOf(item.get())->lastErrorCode, kAccessDeniedError);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  EXPECT_EQ(folder.Read("._a"), before);

  // New ones belong to the file's owner: root learns at once that it can't save them.
  ASSERT_EQ(unlink(companion.c_str()), 0);
  EXPECT_FALSE(Created(path).object);
}

TEST(ResourceFork, NeedsAnAppleDoubleFile) {
  TestFolder folder;
  std::string path = folder.Write("a", "data");
  EXPECT_FALSE(Opened(path).object);
  EXPECT_EQ(ResourceForkLength(path), 0u);
  EXPECT_FALSE(Created(folder / "missing").object);
  folder.Write("._a", "my own notes");  // a file of that name which is something else stays what it is
  EXPECT_FALSE(Opened(path).object);
  EXPECT_FALSE(Created(path).object);
  EXPECT_FALSE(HoldsResources(folder / "._a"));
  DeleteResourceFork(path);
  EXPECT_EQ(folder.Read("._a"), "my own notes");
  std::filesystem::remove(folder / "._a");
  std::filesystem::create_directory(folder / "._a");
  EXPECT_FALSE(Opened(path).object);
  EXPECT_FALSE(Created(path).object);

  Created(folder.Write("b", ""));
  EXPECT_TRUE(HoldsResources(folder / "._b"));
  EXPECT_FALSE(HoldsResources(folder / "b"));
  std::filesystem::remove(folder / "b");
  EXPECT_FALSE(Opened(folder / "b").object);  // they belong to nobody now
  EXPECT_EQ(CompanionOf("a") + CompanionOf("/b/c.d"), "._a/b/._c.d");
}

// Finder information holds offsets from the beginning of the file, so it may not move.
TEST(AppleDouble, KeepsItsOtherEntries) {
  std::string start = "\0\5\x16\7\0\2\0\0"s + std::string(16, '\0');
  std::string last = start + "\0\2"s + "\0\0\0\x09\0\0\0\x32\0\0\0\3"s + "\0\0\0\2\0\0\0\x38\0\0\0\4"s + "INFO..FORK";
  EXPECT_EQ(FindResourceFork(last), "FORK");
  EXPECT_EQ(ReplaceResourceFork(last, "longer").value(),
            start + "\0\2"s + "\0\0\0\x09\0\0\0\x32\0\0\0\3"s + "\0\0\0\2\0\0\0\x38\0\0\0\6"s + "INFO..longer");
  std::string first = start + "\0\2"s + "\0\0\0\2\0\0\0\x32\0\0\0\4"s + "\0\0\0\x09\0\0\0\x36\0\0\0\4"s + "FORKINFO";
  EXPECT_EQ(ReplaceResourceFork(first, "longer").value(),
            start + "\0\2"s + "\0\0\0\2\0\0\0\x3A\0\0\0\6"s + "\0\0\0\x09\0\0\0\x36\0\0\0\4"s + "FORKINFOlonger");
  std::string none = start + "\0\1"s + "\0\0\0\x09\0\0\0\x26\0\0\0\4"s + "INFO";
  EXPECT_EQ(FindResourceFork(none), std::nullopt);
  EXPECT_EQ(ReplaceResourceFork(none, "new").value(),
            start + "\0\2"s + "\0\0\0\x09\0\0\0\x32\0\0\0\4"s + "\0\0\0\2\0\0\0\x36\0\0\0\3"s + "INFOnew");
  for (size_t length = 1; length < last.size(); ++length) {
    EXPECT_EQ(FindResourceFork(last.substr(0, length)), std::nullopt) << length;
    EXPECT_EQ(ReplaceResourceFork(last.substr(0, length), ""), std::nullopt) << length;
  }
}

TEST(ResourceFork, IsSharedByAllWhoOpenIt) {
  TestFolder folder;
  std::string path = folder.Write("a", "");
  Fork first = Created(path), second = Opened(folder.path() + "/./a");
  first.Add("TEXT", 1, "one");
  EXPECT_EQ(second.Get("TEXT", 1), "one");
  first.Close();
  EXPECT_EQ(second.Get("TEXT", 1), "one");
}

// Whoever saves last keeps what the others saved.
TEST(ResourceFork, IsSavedByManyProcesses) {
  TestFolder folder;
  std::string path = folder.Write("a", "");
  Fork fork = Created(path);
  for (int32_t id : {1, 2, 3}) fork.Add("TEXT", id, "old");
  fork.Close();
  fork = Opened(path);
  fork.Add("TEXT", 1, "ours");
  fork.Remove("TEXT", 2);

  std::string companion = folder.Read("._a");
  auto others = ResourceFile::FromBytes(FindResourceFork(companion).value());
  others->Put("TEXT"_type, 1, 0, "", "theirs");
  others->Put("TEXT"_type, 4, 0, "", "theirs");
  others->Remove("TEXT"_type, 3);
  folder.Write("new", ReplaceResourceFork(companion, others->ToBytes().value()).value());
  std::filesystem::rename(folder / "new", folder / "._a");
  fork.Close();
  fork = Opened(path);
  EXPECT_EQ(fork.Count("TEXT"), 2);
  EXPECT_EQ(fork.Get("TEXT", 1) + fork.Get("TEXT", 4), "ourstheirs");
  fork.Close();

  constexpr int kProcesses = 4, kEach = 20;
  for (int process = 0; process < kProcesses; ++process) {
    if (::fork()) continue;
    for (int i = 0; i < kEach; ++i) Opened(path).Add("many", process * kEach + i, "");
    _exit(0);
  }
  while (wait(nullptr) > 0) {
  }
  EXPECT_EQ(Opened(path).Count("many"), kProcesses * kEach);
}

TEST(ResourceFork, FollowsItsFile) {
  TestFolder folder;
  std::string path = folder.Write("a", "");
  Fork fork = Created(path);
  fork.Add("TEXT", 1, "one");
  std::filesystem::rename(path, folder / "b");
  std::filesystem::rename(CompanionOf(path), folder / "._b");
  fork.Close();
  EXPECT_EQ(folder.Count(), 2);
  fork = Opened(folder / "b");
  EXPECT_EQ(fork.Get("TEXT", 1), "one");
  fork.Add("TEXT", 2, "two");
  std::filesystem::remove(folder / "b");
  std::filesystem::remove(folder / "._b");
  fork.Close();
  EXPECT_EQ(folder.Count(), 0);  // what was deleted doesn't come back

  fork = Created(folder.Write("c", ""));
  std::filesystem::rename(folder / "c", folder / "d");
  std::filesystem::rename(folder / "._c", folder / "._d");
  Fork again = Created(folder / "d");
  fork.Add("TEXT", 3, "three");
  EXPECT_EQ(again.Get("TEXT", 3), "three");
}

TEST(ResourceFork, IsSavedWhenTheProgramEnds) {
  TestFolder folder;
  std::string path = folder.Write("a", "");
  InChild([&] {
    static Fork fork = Created(path);
    fork.Add("TEXT", 1, "one");
  });
  EXPECT_EQ(Opened(path).Get("TEXT", 1), "one");
}

TEST(ResourceFork, TellsWhatCannotBeSaved) {
  TestFolder folder;
  std::string path = folder.Write("a", "");
  Created(path).Add("TEXT", 1, "old");
  InChild([&] {
    signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    rlimit full = {1000, limit.rlim_max};
    auto item = Object::Adopt(NewFolderItem(path));
    auto open = [&] { return Fork(OpenResourceFork(path, item.get())); };
    auto error = [&] { return ImpOf(item.get())->lastErrorCode; };
    Fork fork = open();
    fork.Add("TEXT", 1, std::string(5000, 'x'));
    setrlimit(RLIMIT_FSIZE, &full);
    fork.Close();
    EXPECT_EQ(error(), kNotEnoughMemoryError);
    EXPECT_EQ(ResourceFile::FromBytes(*FindResourceFork(folder.Read("._a")))->Find("TEXT"_type, 1)->data, "old");
    EXPECT_EQ(folder.Count(), 2);
    open().Close();
    EXPECT_EQ(error(), kNotEnoughMemoryError);
    setrlimit(RLIMIT_FSIZE, &limit);  // there is room again
    open().Close();
    EXPECT_EQ(error(), 0);
    EXPECT_EQ(open().Get("TEXT", 1).size(), 5000u);
    fork = open();
    fork.Add("TEXT", 2, std::string(5000, 'y'));
    setrlimit(RLIMIT_FSIZE, &full);
    fork.Close();
    setrlimit(RLIMIT_FSIZE, &limit);
    Shutdown();
  });
  EXPECT_EQ(Opened(path).Get("TEXT", 2).size(), 5000u);
}

TEST(ResourceFork, OfALockedFileStaysAsItIs) {
  TestFolder folder;
  const std::string path = folder.Write("a", "");
  Created(path).Add("TEXT", 1, "old");
  const std::string before = folder.Read("._a");
  const auto item = Object::Adopt(NewFolderItem(path));
  auto error = [&] { return ImpOf(item.get())->lastErrorCode; };
  for (bool adds : {true, false}) {
    ASSERT_TRUE(ImpOf(item.get())->SetLocked(true));
    const Fork fork(OpenResourceFork(path, item.get()));
    adds ? fork.Add("TEXT", 1, "new") : fork.Remove("TEXT", 1);
    fork.Close();
    EXPECT_EQ(error(), kAccessDeniedError);
    EXPECT_FALSE(Object::Adopt(CreateResourceFork(path, item.get())));
    EXPECT_EQ(error(), kAccessDeniedError);
    EXPECT_EQ(folder.Read("._a"), before);

    ASSERT_TRUE(ImpOf(item.get())->SetLocked(false));
    const Fork later(OpenResourceFork(path, item.get()));
    later.Add("TEXT", 1, "old");
    later.Close();
    EXPECT_EQ(error(), 0);
  }
}

TEST(ResourceFork, HandsOutNumbers) {
  TestFolder folder;
  Fork fork = Created(folder.Write("a", ""));
  fork.Add("TEXT", 1, "one");
  string type = Raw("TEXT");
  EXPECT_EQ(resourceForkGetHandle(fork.object.get(), type.storage(), 2), 0);
  int32_t handle = resourceForkGetHandle(fork.object.get(), type.storage(), 1);
  ASSERT_TRUE(Handle<Resource>::Find(handle));
  EXPECT_EQ(Handle<Resource>::Find(handle)->data, "one");
  EXPECT_EQ(resourceForkGetHandle(fork.object.get(), type.storage(), 1), handle);
  resourceForkReleaseHandle(fork.object.get(), handle);
  resourceForkReleaseHandle(fork.object.get(), handle);
  EXPECT_FALSE(Handle<Resource>::Find(handle));
  handle = resourceForkGetHandle(fork.object.get(), type.storage(), 1);
  fork.Remove("TEXT", 1);
  EXPECT_FALSE(Handle<Resource>::Find(handle));
}

TEST(ResourceFork, OfTheApplicationShowsAllFiles) {
  InChild([] {
    ApplicationResources().Put("Test"_type, 1, 0, "", "application's");
    TestFolder folder;
    Fork file = Created(folder.Write("a", ""));
    file.Add("Test", 1, "file's");
    file.Add("Test", 2, "two");
    Fork all(appResourceForkGetter(nullptr, 0));
    EXPECT_EQ(all.Get("Test", 1) + all.Get("Test", 2), "application'stwo");
    EXPECT_EQ(all.Count("Test"), 3);
    EXPECT_EQ(all.ID("Test", 2), 2);
    EXPECT_EQ(resourceForkTypeCount(all.object.get(), 0), 1);
    all.Add("Test", 3, "three");
    all.Remove("Test", 1);
    EXPECT_EQ(all.Count("Test"), 3);
    all.Close();
    EXPECT_EQ(all.Get("Test", 1), "application's");
    string type = Raw("Test");
    resourceForkSetLocked(all.object.get(), type.storage(), 1, 1);
    EXPECT_EQ(resourceForkGetLocked(all.object.get(), type.storage(), 1), 1);
    EXPECT_EQ(resourceForkGetLocked(file.object.get(), type.storage(), 1), 0);
  });
}
}  // namespace
}  // namespace qz
