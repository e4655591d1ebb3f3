#include "files/FileIO/CreatedFile.h"

#include <fcntl.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/file.h>
#include <sys/fsuid.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "application/RuntimeMain.h"
#include "files/FileIO/runFileAccess.h"
#include "files/FolderItem.h"
#include "files/FolderItemImp/colonpaths.h"
#include "files/FolderItemImp/filework.h"
#include "platform/process.h"
#include "platform/wait.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/FolderItemSpecs.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "qzruntime/ui/application.h"
#include "runtime/CallApplication.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/shutdown.h"
#include "support/Caught.h"
#include "support/InChild.h"
#include "support/OtherUser.h"
#include "support/Subclass.h"
#include "support/TestFolder.h"
#include "support/Threads.h"
#include "ui/application.h"

namespace qz {
namespace {
using namespace std::chrono_literals;
constexpr OSType kAny = "????"_type;

bool Write(DataFile& file, std::string_view bytes) {
  return file.WriteData(bytes.data(), static_cast<uint32_t>(bytes.size()));
}
std::string Lines(std::string_view line, int count) {
  std::string lines;
  while (count--) lines.append(line) += '\r';
  return lines;
}

struct Circumstances {
  int dyingAt = 0;             // killed before its n-th call that changes the disk; 0: it isn't
  const char* meanwhile = "";  // what else it does
  bool onForeignDisk = false;
};
// Runs tests/saving/saver.
int Save(const std::string& path, const std::string& line, int count, const Circumstances& its = {}) {
  auto here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  return InChild([&] {
           if (its.dyingAt || its.onForeignDisk) {
             setenv("LD_PRELOAD", "$ORIGIN/libdying.so", 1);  // the whole path may have spaces
             setenv("ASAN_OPTIONS", "verify_asan_link_order=0", 1);
           }
           if (its.dyingAt) setenv("DYING_AT", std::to_string(its.dyingAt).c_str(), 1);
           if (its.onForeignDisk) setenv("FOREIGN_DISK", "1", 1);
           execl((here / "saver").c_str(), "saver", path.c_str(), line.c_str(), std::to_string(count).c_str(),
                 its.meanwhile, nullptr);
         })
      .status;
}
TEST(CreatedFile, ReplacesAFileOnlyWithAWholeOne) {
  TestFolder folder;
  std::string path = folder.Write("report", "old");
  chmod(path.c_str(), 0640);
  {
    CreatedFile file;
    ASSERT_TRUE(file.Create(path, "TEXT"_type, kAny));
    ASSERT_TRUE(Write(file, std::string(100'000, 'x')) && file.SetLength(0) && file.SeekFromStart(0));
    ASSERT_TRUE(Write(file, "new"));
    EXPECT_EQ(folder.Read("report"), "old");
    EXPECT_FALSE(file.SeekFromStart(100)) << "a failure, but no lost write";
    ASSERT_TRUE(file.Close());
  }
  EXPECT_EQ(folder.Read("report"), "new");
  struct stat info;
  ASSERT_EQ(stat(path.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0640u);
  {
    CreatedFile file;
    ASSERT_TRUE(file.Create(path, kAny, kAny) && Write(file, "half"));
    EXPECT_FALSE(file.SetLength(uint64_t{1} << 63));
    EXPECT_FALSE(file.Close());
  }
  EXPECT_EQ(folder.Read("report"), "new");
  EXPECT_EQ(folder.Count(), 1) << "nothing else stays";
}

#ifndef __SANITIZE_ADDRESS__  // which reads /proc
TEST(CreatedFile, ArrivesWithoutProc) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can change the root folder";
  TestFolder folder;
  folder.Write("old", "old");
  const Ended ended = InChild([&] {
    ASSERT_EQ(chroot(folder.path().c_str()), 0);
    for (const char* path : {"/old", "/new"}) {
      CreatedFile file;
      EXPECT_TRUE(file.Create(path, kAny, kAny) && Write(file, "text") && file.Close()) << path;
    }
    const auto item = Object::Adopt(NewFolderItem("/new")), copy = Object::Adopt(NewFolderItem("/copy"));
    FolderItemCopyFileTo(item.get(), copy.get());
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
  for (const char* name : {"old", "new", "copy"}) EXPECT_EQ(folder.Read(name), "text") << name;
  EXPECT_EQ(folder.Count(), 3);
}

// Without /proc new files have a name from the beginning, and for a moment no lock.
TEST(CreatedFile, ArrivesWhileAnotherProgramClearsUp) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can change the root folder";
  TestFolder folder;
  folder.Write("old", "");
  const UserProcess other(
      0, [] {},
      [&] {
        for (;;) DeleteItem(folder.path());
      });
  const Ended ended = InChild([&] {
    ASSERT_EQ(chroot(folder.path().c_str()), 0);
    for (int i = 0; i < 500; ++i) {
      CreatedFile file;
      ASSERT_TRUE(file.Create("/new", kAny, kAny) && Write(file, "text") && file.Close())
          << i << ": " << file.lastError();
    }
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}
#endif

// Where everybody may make files, somebody else may have put a link or a file in the way. Whatever the user saves there
// is refused then, by any way to the name.
TEST(CreatedFile, GoesWhereNobodyElseChose) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  enum Kind { kFile, kLink, kLinkToFile, kOwnLinkToLink, kPipe };
  struct {
    Kind kind;
    mode_t folder;
    uid_t folderOwner, owner;
    bool isSaved;
  } cases[] = {{kFile, 01777, 0, kOther, false},
               {kFile, 01777, kUser, kOther, false},
               {kLink, 01777, 0, kOther, false},
               {kLinkToFile, 01777, 0, kOther, false},
               {kOwnLinkToLink, 01777, 0, kOther, false},
               {kPipe, 01777, 0, kOther, false},
               {kFile, 01777, 0, kUser, true},
               {kFile, 01777, 0, 0, true},
               {kFile, 01777, kOther, kOther, true},
               {kLink, 01777, 0, kUser, true},
               {kLinkToFile, 01777, 0, kUser, true},
               {kLink, 01777, 0, 0, true},
               {kOwnLinkToLink, 01777, 0, kUser, true},
               {kFile, 0777, 0, kOther, true},
               {kFile, 01775, kUser, kOther, true},
               {kLink, 0777, 0, kOther, true}};
  for (bool follows : {false, true})
    for (auto& c : cases) {
      SCOPED_TRACE(testing::Message() << &c - cases << (follows ? ", follows" : ""));
      TestFolder folder;
      chmod(folder.path().c_str(), 0755);
      for (const char* each : {"open", "home"}) std::filesystem::create_directory(folder / each);
      const std::string path = folder / "open/notes", home = folder / "home/notes", way = folder / "home/way";
      if (c.kind == kFile) folder.Write("open/notes", "");
      if (c.kind == kPipe) mkfifo(path.c_str(), 0666);
      if (c.kind == kFile || c.kind == kPipe) chmod(path.c_str(), 0666);
      if (c.kind == kLinkToFile) folder.Write("home/notes", "mine");
      if (c.kind != kFile && c.kind != kPipe) std::filesystem::create_symlink(home, path);
      if (c.kind == kOwnLinkToLink) std::filesystem::create_symlink("../open/notes", way);
      for (const std::string& each : {folder / "home", home, way}) (void)!lchown(each.c_str(), kUser, kUser);
      ASSERT_EQ(lchown(path.c_str(), c.owner, c.owner), 0);
      ASSERT_EQ(chown((folder / "open").c_str(), c.folderOwner, kUser) | chmod((folder / "open").c_str(), c.folder), 0);
      const Ended ended = InChild([&] {
        Become(kUser);
        const std::string& named = c.kind == kOwnLinkToLink ? way : path;
        const auto item = Object::Adopt(follows ? RuntimeGetFolderItem(ColonPathOf(named).storage(), kPathTypeAbsolute)
                                                : NewFolderItem(named));
        const auto stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
        EXPECT_EQ(stream.get() != nullptr, c.isSaved);
        EXPECT_EQ(FolderItemGetLastError(item.get(), 0), c.isSaved ? 0 : kAccessDeniedError);
        if (!stream) return;
        TextOutputStreamWrite(stream.get(), string("text").storage());
        TextOutputStreamClose(stream.get());
      });
      EXPECT_EQ(ended.status, 0) << ended.errors;
      const bool isAtHome = c.kind != kFile && c.kind != kPipe;
      EXPECT_EQ(folder.Read(isAtHome          ? "home/notes"
                            : c.kind == kPipe ? "none"
                                              : "open/notes"),
                c.isSaved               ? "text"
                : c.kind == kLinkToFile ? "mine"
                                        : "");
      EXPECT_EQ(std::filesystem::exists(home), c.isSaved ? isAtHome : c.kind == kLinkToFile);
    }
}

// As on a mounted disk, or a server that takes root for nobody.
TEST(CreatedFile, MayBelongToSomebodyElseOnThatDisk) {
  if (!CanPlayUsers()) GTEST_SKIP() << kNoUsers;
  TestFolder folder;
  chmod(folder.path().c_str(), 01777);
  const Ended ended = InChild([&] {
    setfsuid(kOther);
    for (const char* text : {"first", "second"}) {
      const auto item = Object::Adopt(NewFolderItem(folder / "notes"));
      const auto stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
      ASSERT_TRUE(stream.get()) << text;
      TextOutputStreamWrite(stream.get(), string(text).storage());
      TextOutputStreamClose(stream.get());
      EXPECT_EQ(folder.Read("notes"), text);
    }
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

// A file on its way into a folder that others look at.
class Writing {
 public:
  explicit Writing(const TestFolder& folder, const std::string& old = "the old text") : folder_(folder) {
    std::filesystem::create_directory(folder / "inner");
    old.empty() ? void(unlink((folder / "inner/log").c_str())) : void(folder.Write("inner/log", old));
    item = ItemAt("inner/log");
    stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
    Write("line");
  }
  void Write(const char* text) { TextOutputStreamWrite(stream.get(), string(text).storage()); }
  bool IsSeen() const { return folder_.Read("inner/log") == "line"; }
  Object ItemAt(const std::string& name) const { return Object::Adopt(NewFolderItem(folder_ / name)); }

  Object item, stream;

 private:
  const TestFolder& folder_;
};

// Where it replaces an old text, only he who looks at the file itself sees it. A file without one is there for anybody.
TEST(CreatedFile, IsThereBeforeAnybodyLooks) {
  TestFolder folder;
  std::filesystem::create_directory_symlink("inner", folder / "way");
  std::filesystem::create_symlink("way/log", folder / "link");
  folder.Write("other", "text");
  bool stop = false;
  auto thread = NewThread([&] {
    while (!stop) LetThreadsRun(1);
  });
  threadRun(thread.get());
  DataFile pipe;  // nobody writes there
  ASSERT_TRUE(mkfifo((folder / "pipe").c_str(), 0600) == 0 && pipe.Open(folder / "pipe", Access::kRead));
  struct {
    const char* what;
    std::function<void(Writing&)> look;
    bool seesNewText;
  } looks[] = {
      {"whether it exists", [](auto& its) { fileExistsGetter(its.item.get(), 0); }, true},
      {"its length", [](auto& its) { EXPECT_EQ(fileSizeGetter(its.ItemAt("way/log").get(), 0), 4u); }, true},
      {"its date", [](auto& its) { Object::Adopt(folderGetModified(its.ItemAt("inner/log").get(), 0)); }, true},
      {"its text", [](auto& its) { Object::Adopt(FolderItemOpenTextFile(its.ItemAt("link").get())); }, true},
      {"its end", [](auto& its) { Object::Adopt(FolderItemAppendTextFile(its.item.get())); }, true},
      {"a plug-in", [](auto& its) { string::Adopt(KOVApathFromFolderItem(its.item.get())); }, true},
      {"a plug-in, around it", [](auto& its) { string::Adopt(KOVApathFromFolderItem(its.ItemAt("way").get())); }, true},
      {"another program", [](auto&) { OpenWithDesktop("about:nothing"); }, true},
      {"a plug-in, elsewhere", [](auto& its) { string::Adopt(KOVApathFromFolderItem(its.ItemAt("other").get())); },
       false},
      {"the folder", [](auto& its) { EXPECT_EQ(fileCountGetter(its.ItemAt("inner").get(), 0), 1); }, false},
      {"the folder's items", [](auto& its) { Object::Adopt(FolderItemItem(its.ItemAt("inner").get(), 1)); }, false},
      {"another file", [](auto& its) { Object::Adopt(FolderItemOpenTextFile(its.ItemAt("other").get())); }, false},
      {"a new file", [&](auto&) { EXPECT_TRUE(CreatedFile().Create(folder / "new", kAny, kAny)); }, false},
      {"a save elsewhere", [&](auto&) { EXPECT_TRUE(CreatedFile().Create(folder / "other", kAny, kAny)); }, false},
      {"a copy elsewhere", [](auto& its) { FolderItemCopyFileTo(its.ItemAt("other").get(), its.ItemAt("way").get()); },
       false},
      {"other threads", [](auto&) { LetThreadsRun(10); }, false},
      {"events", [](auto&) { WaitUntil(Clock::Now()); }, false},
      {"a short wait", [](auto&) { SleepUntil(Clock::Now() + 1ms); }, false},
      {"a pipe", [&](auto&) { EXPECT_TRUE(pipe.IsEOF()); }, true}};
  for (const char* old : {"the old text", ""})
    for (auto& each : looks) {
      Writing file(folder, old);
      EXPECT_FALSE(file.IsSeen());
      each.look(file);
      EXPECT_EQ(file.IsSeen(), each.seesNewText || !*old) << each.what << (*old ? " sees an old text" : "");
      TextOutputStreamFlush(file.stream.get());
      EXPECT_TRUE(file.IsSeen());
      std::ofstream(folder / "inner/log", std::ios::app) << "+";  // others may append to it
      file.Write(".");
      TextOutputStreamClose(file.stream.get());
      EXPECT_EQ(folder.Read("inner/log"), "line+.") << each.what;
      std::filesystem::remove(folder / "inner/other");
    }
  stop = true;
  LetThreadsRun(10);
}

TEST(CreatedFile, GoesWithTheFolderAroundIt) {
  TestFolder folder;
  {
    Writing file(folder);
    FolderItemCopyFileTo(file.ItemAt("inner").get(), file.ItemAt("copy").get());
    EXPECT_EQ(folder.Read("copy/log"), "line");
  }
  {
    Writing file(folder);
    FolderItemMoveFileTo(file.ItemAt("inner").get(), file.ItemAt("moved").get());
    file.Write("s");
  }
  EXPECT_EQ(folder.Read("moved/log"), "lines");
  {
    Writing file(folder);
    EXPECT_TRUE(ImpOf(file.ItemAt("inner").get())->DeleteFolder());
  }
  EXPECT_FALSE(std::filesystem::exists(folder / "inner"));
}

// A log over an old one must be seen while its program runs.
TEST(CreatedFile, IsALogOnceItIsQuietOrOld) {
  TestFolder folder;
  Clock::Test clock(1h);
  void (*const waits[])(Clock::Span) = {[](Clock::Span time) { WaitUntil(time); }, SleepUntil};
  for (auto wait : waits) {
    Writing file(folder);
    wait(Clock::Now() + 900ms);
    file.Write("");
    file.Write("s");
    wait(Clock::Now() + 900ms);
    EXPECT_EQ(folder.Read("inner/log"), "the old text");
    wait(Clock::Now() + 1h);
    EXPECT_EQ(folder.Read("inner/log"), "lines");
  }
  Writing busy(folder);
  for (int i = 0; i < 120; ++i) {  // there is always something to do
    busy.Write("s");
    clock.Advance(500ms);
    Wake();
    EXPECT_TRUE(WaitUntil(Clock::Now() + 1h));
  }
  busy.Write("s");
  EXPECT_EQ(folder.Read("inner/log"), "the old text");
  SleepUntil(Clock::Now() + 1ms);
  EXPECT_NE(folder.Read("inner/log"), "the old text");

  folder.Write("report", "the old text");
  auto item = busy.ItemAt("report");
  auto empty = Object::Adopt(FolderItemCreateTextFile(item.get()));
  SleepUntil(Clock::Now() + 1h);
  EXPECT_EQ(folder.Read("report"), "the old text") << "nothing was written yet";
}

// Whoever saves again, while a progress bar shows that he does, must not spoil the first save.
TEST(CreatedFile, RefusesWhatIsStillWritten) {
  TestFolder folder;
  Writing file(folder);
  for (const char* path : {"inner/log", "inner/../inner/log"})
    EXPECT_FALSE(Object::Adopt(FolderItemCreateTextFile(file.ItemAt(path).get())));
  EXPECT_EQ(folder.Read("inner/log"), "the old text");
}

TEST(CreatedFile, IsThereForWhoeverGetsItsHandle) {
  TestFolder folder;
  auto item = Object::Adopt(NewFolderItem(folder / "data"));
  auto stream = Object::Adopt(FolderItemCreateBinaryFile(item.get(), nullptr));
  auto other = Object::Adopt(CreateInstance(BinaryStreamClass()));
  BinaryStreamHandleCtor(other.get(), BinaryStreamHandleGetter(stream.get(), 4), 4);
  BinaryStreamWrite(other.get(), string("through the handle").storage());
  BinaryStreamClose(other.get());
  BinaryStreamClose(stream.get());
  EXPECT_EQ(folder.Read("data"), "through the handle");
}

// Several programs find no log, and begin one.
TEST(CreatedFile, JoinsTheLogThatAnotherProgramBegan) {
  TestFolder folder;
  auto item = Object::Adopt(NewFolderItem(folder / "log"));
  auto stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
  TextOutputStreamWrite(stream.get(), string("first ").storage());
  std::ofstream other(folder / "log", std::ios::app);
  other << "other " << std::flush;
  TextOutputStreamFlush(stream.get());
  EXPECT_EQ(folder.Read("log"), "other first ");
  other << "more " << std::flush;
  TextOutputStreamWrite(stream.get(), string("last").storage());
  TextOutputStreamClose(stream.get());
  EXPECT_EQ(TextOutputStreamLastErrorGetter(stream.get(), 0), 0);
  EXPECT_EQ(folder.Read("log"), "other first more last");

  auto shortItem = Object::Adopt(NewFolderItem(folder / "short"));
  auto shortLog = Object::Adopt(FolderItemCreateTextFile(shortItem.get()));
  TextOutputStreamWrite(shortLog.get(), string("first").storage());
  std::ofstream(folder / "short", std::ios::app) << "other ";
  TextOutputStreamClose(shortLog.get());
  EXPECT_EQ(folder.Read("short"), "other first");
}

TEST(CreatedFile, KeepsAFreeNameUntilItFails) {
  TestFolder folder;
  CreatedFile file;
  ASSERT_TRUE(file.Create(folder / "new", kAny, kAny) && Write(file, "x"));
  EXPECT_TRUE(std::filesystem::exists(folder / "new"));
  EXPECT_FALSE(file.SetLength(uint64_t{1} << 63));
  EXPECT_FALSE(file.Close());
  EXPECT_EQ(folder.Count(), 0);
}

TEST(CreatedFile, KeepsWhatTheUserSetForTheOldFile) {
  TestFolder folder;
  std::string path = folder.Write("report", "old");
  FileAttributes old{.type = "ABCD"_type, .isInvisible = true, .hidesExtension = true, .creationDate = 3e9};
  if (!WriteAttributes(path, old)) GTEST_SKIP() << "this disk keeps no attributes";
  CreatedFile file;
  ASSERT_TRUE(file.Create(path, "TEXT"_type, kAny) && Write(file, "new") && file.Close());
  old.type = "TEXT"_type;
  EXPECT_EQ(ReadAttributes(path), old);
}

TEST(CreatedFile, RefusesWhatIsOpen) {
  TestFolder folder;
  std::string path = folder.Write("report", "old");
  auto refuses = [&](const std::string& name) {
    CreatedFile file;
    return !file.Create(folder / name, kAny, kAny) && file.lastError() == kFileIsBusy;
  };
  DataFile reader;
  ASSERT_TRUE(reader.Open(path, Access::kRead));
  EXPECT_TRUE(refuses("report"));
  reader.Close();
  CreatedFile first;
  ASSERT_TRUE(first.Create(folder / "new", kAny, kAny) && Write(first, "first"));
  EXPECT_TRUE(refuses("new"));
  EXPECT_TRUE(first.Close());
  EXPECT_EQ(folder.Read("new"), "first");

  for (auto sharing : {Sharing::kShared, Sharing::kAlone}) {
    DataFile writer;
    ASSERT_TRUE(writer.Open(path, Access::kWrite, sharing));
    EXPECT_NE(Save(path, "from another program", 1), 0);
  }
  CreatedFile late;
  ASSERT_TRUE(late.Create(path, kAny, kAny) && Write(late, "new"));
  int other = open(path.c_str(), O_WRONLY);  // as another program has it
  ASSERT_EQ(flock(other, LOCK_SH), 0);
  EXPECT_FALSE(late.Close());
  EXPECT_EQ(late.lastError(), kFileIsBusy);
  close(other);
  EXPECT_EQ(folder.Read("report"), "old");

  CreatedFile later;
  ASSERT_TRUE(later.Create(path, kAny, kAny) && Write(later, "new"));
  other = open(path.c_str(), O_WRONLY);
  ASSERT_EQ(flock(other, LOCK_SH), 0);
  SettleFiles(LookAt::kFile, path);
  close(other);
  EXPECT_TRUE(later.Close()) << "only a look had failed";
  EXPECT_EQ(folder.Read("report"), "new");
}

// Each of two programs finds the name free. Both save, and the last one stays.
TEST(CreatedFile, IsMadeByTwoAtOnce) {
  TestFolder folder;
  CreatedFile file;
  ASSERT_TRUE(file.Create(folder / "new", kAny, kAny) && Write(file, "first"));
  EXPECT_EQ(Save(folder / "new", "second", 1), 0);
  EXPECT_EQ(folder.Read("new"), "second\r");
  EXPECT_TRUE(file.Close());
  EXPECT_EQ(folder.Read("new"), "first");
}

constexpr uid_t kNobody = 65534;
void BecomeNobody() {  // whom permissions hold back, unlike the superuser
  if (geteuid() == 0 && (setgroups(0, nullptr) || setgid(kNobody) || setuid(kNobody))) abort();
}

TEST(CreatedFile, ReplacesNothingThatItMayNotWrite) {
  TestFolder folder;
  chmod(folder.path().c_str(), 0777);
  std::string path = folder.Write("locked", "old");
  chmod(path.c_str(), 0444);
  ASSERT_TRUE(geteuid() != 0 || chown(path.c_str(), kNobody, kNobody) == 0);
  EXPECT_EQ(InChild([&] {
              BecomeNobody();
              CreatedFile file;
              EXPECT_FALSE(file.Create(path, kAny, kAny));
              EXPECT_EQ(file.lastError(), kFileIsLocked);
            }).status,
            0);
  EXPECT_EQ(folder.Read("locked"), "old");
}

// Another file in its place would be open to other people, or the folder takes none.
TEST(CreatedFile, WritesIntoAFileThatItCannotReplace) {
  if (geteuid() != 0) GTEST_SKIP() << "only the superuser can give files away";
  TestFolder folder;
  struct {
    uid_t user;
    gid_t group;
    mode_t folder;
  } cases[] = {{0, 0, 0777}, {kNobody, 0, 0777}, {kNobody, kNobody, 0755}};
  for (auto& each : cases) {
    chmod(folder.path().c_str(), each.folder);
    std::string path = folder.Write("shared", "the old contents");
    ASSERT_EQ(chown(path.c_str(), each.user, each.group) | chmod(path.c_str(), 0666), 0);
    struct stat before, after;
    ASSERT_EQ(stat(path.c_str(), &before), 0);
    EXPECT_EQ(InChild([&] {
                BecomeNobody();
                CreatedFile file;
                EXPECT_TRUE(file.Create(path, kAny, kAny) && Write(file, "new"));
                EXPECT_EQ(folder.Read("shared"), "the old contents");
                EXPECT_TRUE(file.FlushToDisk());
                EXPECT_EQ(folder.Read("shared"), "new");
                EXPECT_TRUE(Write(file, "er") && file.Close());
              }).status,
              0);
    ASSERT_EQ(stat(path.c_str(), &after), 0);
    EXPECT_EQ(after.st_ino, before.st_ino);
    EXPECT_EQ(folder.Read("shared"), "newer");
    EXPECT_EQ(folder.Count(), 1);
  }
}

TEST(CreatedFile, FollowsLinks) {
  TestFolder folder;
  std::filesystem::create_directory(folder / "inner");
  std::filesystem::create_symlink("inner/text", folder / "link");
  std::filesystem::create_symlink("link", folder / "second link");
  for (const char* text : {"nothing was there", "something was"}) {
    CreatedFile file;
    ASSERT_TRUE(file.Create(folder / "second link", kAny, kAny) && Write(file, text));
    EXPECT_NE(folder.Read("inner/text"), text);
    EXPECT_TRUE(file.Close());
    EXPECT_EQ(folder.Read("inner/text"), text);
    EXPECT_EQ(folder.Count(), 3);
  }
  std::filesystem::create_symlink("circle", folder / "circle");
  EXPECT_FALSE(CreatedFile().Create(folder / "circle", kAny, kAny));
  EXPECT_TRUE(std::filesystem::is_symlink(folder / "circle"));
}

TEST(CreatedFile, WritesToWhatIsNoFile) {
  TestFolder folder;
  CreatedFile device;
  EXPECT_TRUE(device.Create("/dev/null", kAny, kAny) && Write(device, "gone"));
  EXPECT_TRUE(device.Close());

  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  CreatedFile pipe;
  ASSERT_TRUE(pipe.Create(folder / "pipe", kAny, kAny));
  ASSERT_TRUE(Write(pipe, "abc"));
  char bytes[3];
  EXPECT_TRUE(pipe.ReadData(bytes, 3, nullptr));
  EXPECT_EQ(std::string_view(bytes, 3), "abc");
  EXPECT_EQ(folder.Count(), 1);
}

// As /dev/stdout leads to one in `tool | head`. The last reader goes before the pipe is opened, or afterwards.
TEST(CreatedFile, HearsThatNobodyReadsAPipeAnyMore) {
  const Ended ended = InChild([] {
    TestFolder folder;
    const std::string named = folder / "pipe";
    ASSERT_EQ(mkfifo(named.c_str(), 0600), 0);
    IgnoreFailedWrites();
    struct {
      bool isNamed, isRead;
    } cases[] = {{false, false}, {false, true}, {true, true}};
    for (const bool isLog : {false, true})
      for (const auto& [isNamed, isRead] : cases) {
        SCOPED_TRACE(testing::Message() << (isLog ? "log " : "") << (isNamed ? "named " : "")
                                        << (isRead ? "read" : ""));
        int ends[2];
        ASSERT_EQ(pipe2(ends, O_CLOEXEC), 0);
        const std::string path = isNamed ? named : "/proc/self/fd/" + std::to_string(ends[1]);
        if (isNamed) close(std::exchange(ends[0], open(named.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC)));
        if (!isRead) close(ends[0]);
        CreatedFile file;
        ASSERT_TRUE(isLog ? file.OpenLog(path, kAny, kAny) : file.Create(path, kAny, kAny));
        if (isRead) close(ends[0]);
        Write(file, std::string(100'000, 'x'));  // more than a pipe holds
        EXPECT_EQ(file.lastError(), kIOError);
        file.Close();
        close(ends[1]);
      }
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

// As /dev/stdout does where the user sends the output to a file.
TEST(CreatedFile, WritesToTheOpenFileThatALinkNames) {
  TestFolder folder;
  int output = open((folder / "output").c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
  EXPECT_EQ(write(output, "before, ", 8), 8);
  std::filesystem::create_symlink("/proc/self/fd/" + std::to_string(output), folder / "link");
  std::filesystem::create_symlink("link", folder / "second link");
  for (auto begin : {FolderItemCreateTextFile, FolderItemAppendTextFile}) {
    fcntl(output, F_SETFL, 0);
    auto item = Object::Adopt(NewFolderItem(folder / "second link"));
    auto stream = Object::Adopt(begin(item.get()));
    TextOutputStreamWrite(stream.get(), string("new, ").storage());
    TextOutputStreamClose(stream.get());
    EXPECT_EQ(write(output, "after, ", 7), 7);
  }
  close(output);
  EXPECT_EQ(folder.Read("output"), "before, new, after, new, after, ");
  EXPECT_EQ(folder.Count(), 3);
}

// As compiled code saves, without a Close: it leaves that to the end of the function.
void SaveReport(
    const std::string& path, const std::function<void()>& meanwhile, void (*pause)() = [] {}) {
  RuntimeHandler record;
  RuntimeOpenHandler(&record);
  auto item = Object::Adopt(NewFolderItem(path));
  auto stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
  for (const char* piece : {"n", "e", "w"}) {
    TextOutputStreamWrite(stream.get(), string(piece).storage());
    pause();
  }
  meanwhile();
  RuntimeCloseHandler(&record);
  RuntimeReraiseException(record.caught);
  stream = {};
  RuntimeUnlockObject(record.caught);
}

// And as it keeps a log: open for good.
RuntimeObject* openLog;
void WriteLog(const char* text) { TextOutputStreamWrite(openLog, string(text).storage()); }
void BeginLog(const std::string& path) {
  auto item = Object::Adopt(NewFolderItem(path));
  openLog = FolderItemCreateTextFile(item.get());
  WriteLog("new");
}

// What code that was taken away has written is perhaps half a text. But what happens to other code is no reason.
TEST(CreatedFile, KeepsTheOldTextOnlyWhenTheSaveIsCutShort) {
  static auto handle = [](auto run) {  // as the main loop calls a handler
    static std::function<void()> handler;
    handler = run;
    CallApplication(
        +[](RuntimeObject*) { std::exchange(handler, nullptr)(); }, nullptr);
  };
  static auto raise = [] { (void)RaiseNilObject(); };
  static auto quit = [] { MT_ApplicationQuit(0); };
  static auto nothing = [] {};
  static auto giveWay = [] {
    for (RuntimeHandler* record = running.innermost; !record->caught;) LetThreadsRun(1);
  };
  static auto killWhile = [](auto run) {  // the thread that runs it
    auto thread = NewThread(run);
    threadRun(thread.get());
    LetThreadsRun(2);
    ThreadKill(thread.get());
  };
  static auto ignore = [] { SetUnhandledExceptionHook([](RuntimeObject*) {}); };
  static auto answerExceptions = [](uint8_t (*answer)(RuntimeObject*, RuntimeObject*)) {
    auto app = Object::Adopt(
        RuntimeNewObject(Subclass("App", ApplicationClass(), {On(ApplicationHooks.UnhandledException, answer)})));
    RuntimeRegisterAppObject(app.get());
  };
  static std::string report;
  struct {
    const char* what;
    void (*run)(const std::string& path);
    const char* left;
  } cases[] = {
      {"nothing happens", [](auto& path) { SaveReport(path, nothing); }, "new"},
      {"an exception is caught outside", [](auto& path) { Caught([&] { SaveReport(path, raise); }); }, "old"},
      {"nobody catches it", [](auto& path) { ignore(), handle([&] { SaveReport(path, raise); }); }, "old"},
      {"and the program ends", [](auto& path) { handle([&] { SaveReport(path, raise); }); }, "old"},
      {"and the user reads of it",
       [](auto& path) {
         static Clock::Test clock(1h);
         answerExceptions([](RuntimeObject*, RuntimeObject*) -> uint8_t { return SleepUntil(Clock::Now() + 1h), 1; });
         handle([&] { SaveReport(path, raise); });
       },
       "old"},
      {"one came before", [](auto& path) { ignore(), raise(), SaveReport(path, nothing); }, "new"},
      {"the code exits", [](auto& path) { handle([&] { SaveReport(path, [] { exit(0); }); }); }, "new"},
      {"other code exits", [](auto& path) { handle([&] { SaveReport(path, [] { handle([] { exit(0); }); }); }); },
       "old"},
      {"the process lacks something",
       [](auto& path) { handle([&] { SaveReport(path, [] { EndProcess("Nothing works."); }); }); }, "old"},
      {"the code quits", [](auto& path) { handle([&] { SaveReport(path, quit); }); }, "new"},
      {"the user quits", [](auto& path) { handle([&] { SaveReport(path, [] { handle(quit); }); }); }, "old"},
      {"a thread is killed", [](auto& path) { killWhile([&] { SaveReport(path, giveWay); }); }, "old"},
      {"a thread isn't done",
       [](auto& path) {
         auto* thread = new auto(NewThread([&] { SaveReport(path, giveWay); }));
         threadRun(thread->get());
         LetThreadsRun(2);
       },
       "old"},
      {"it was written between sleeps",
       [](auto& path) { handle([&] { SaveReport(path, raise, [] { SleepUntil(Clock::Now() + 50ms); }); }); }, "old"},
      {"the stream outlives code that an exception takes away",
       [](auto& path) { ignore(), handle([&] { BeginLog(path), raise(); }); }, "old"},
      {"and other code goes on writing",
       [](auto& path) { ignore(), handle([&] { BeginLog(path), raise(); }), handle([] { WriteLog("er"); }); }, "newer"},
      {"the unhandled exception is written to it",
       [](auto& path) {
         answerExceptions([](RuntimeObject*, RuntimeObject*) -> uint8_t { return WriteLog("er"), 0; });
         handle([&] { BeginLog(path), raise(); });
       },
       "newer"},
      {"the stream outlives a thread that is killed", [](auto& path) { killWhile([&] { BeginLog(path), giveWay(); }); },
       "old"},
      {"a destructor saves while an exception passes",
       [](auto& path) {
         Caught([&] {
           auto object = NewThread(nothing);
           AtRelease(object.get(), [&] { SaveReport(path, nothing); });
           raise();
         });
       },
       "new"},
      {"other code ends the program by an exception",
       [](auto& path) { handle([&] { BeginLog(path); }), handle(raise); }, "new"},
      {"it tells of the exception that ends the program",
       [](auto& path) {
         report = path;
         answerExceptions([](RuntimeObject*, RuntimeObject*) -> uint8_t { return BeginLog(report), 0; });
         handle(raise);
       },
       "new"},
      {"the main level goes on after an exception", [](auto& path) { ignore(), BeginLog(path), raise(); }, "new"},
      {"a log is looked at after an exception elsewhere",
       [](auto& path) {
         static Clock::Test clock(1h);
         ignore(), raise(), handle([&] { BeginLog(path); });
         SleepUntil(Clock::Now() + 1h);
         _exit(0);
       },
       "new"}};
  for (auto& each : cases) {
    TestFolder folder;
    std::string path = folder.Write("report", "old");
    Ended ended = InChild([&] {
      RuntimeInit();
      each.run(path);
    });
    EXPECT_EQ(folder.Read("report"), each.left) << each.what << ended.errors;
    EXPECT_EQ(folder.Count(), 1);
  }
}

// What the file has at any moment is what a crash leaves.
TEST(CreatedFile, HasTheLinesOfALogWhileTheProgramRuns) {
  TestFolder folder;
  static auto handle = [](void (*handler)(RuntimeObject*)) { CallApplication(handler, nullptr); };
  static auto writeLine = [](const char* line) { TextOutputStreamWriteLine(openLog, string(line).storage()); };
  const auto item = Object::Adopt(NewFolderItem(folder / "log"));
  for (const char* old : {"", "old"})
    for (bool beginsAtOnce : {true, false}) {
      *old ? void(folder.Write("log", old)) : void(std::filesystem::remove(folder / "log"));
      static bool begins;
      static RuntimeObject* place;
      begins = beginsAtOnce, place = item.get();
      handle([](RuntimeObject*) {
        openLog = FolderItemCreateTextFile(place);
        if (begins) writeLine("begun");
      });
      WaitUntil(Clock::Now());  // as between two events
      std::string want = beginsAtOnce ? "begun\r" : "";
      EXPECT_EQ(folder.Read("log"), beginsAtOnce ? want : old) << old;
      handle([](RuntimeObject*) { writeLine("a"), writeLine("b"); });
      EXPECT_EQ(folder.Read("log"), want += "a\rb\r") << old << ", in the midst of a handler";
      handle([](RuntimeObject*) {
        WriteLog("half a line");
        for (int i = 0; i < 20'000; ++i) writeLine("");
        WriteLog("and half another");
      });
      want += "half a line" + std::string(20'000, '\r') + "and half another";
      EXPECT_EQ(fileSizeGetter(item.get(), 0), want.size()) << "the program itself sees all";
      handle([](RuntimeObject*) { WriteLog("."); });
      WaitUntil(Clock::Now());
      EXPECT_TRUE(folder.Read("log") == want + ".") << old;
      RuntimeUnlockObject(std::exchange(openLog, nullptr));
      EXPECT_TRUE(folder.Read("log") == want + ".") << old;
    }
}

// As by the main function of a service, which then waits for its timers.
TEST(CreatedFile, IsALogOfThoseForWhomTheMainLevelWaits) {
  TestFolder folder;
  const auto item = Object::Adopt(NewFolderItem(folder.Write("log", "old")));
  openLog = FolderItemCreateTextFile(item.get());
  WriteLog("begun ");
  EXPECT_EQ(folder.Read("log"), "old");
  CallApplication(
      +[](RuntimeObject*) { WriteLog("timer"); }, nullptr);
  WaitUntil(Clock::Now());
  EXPECT_EQ(folder.Read("log"), "begun timer");
  RuntimeUnlockObject(std::exchange(openLog, nullptr));
}

// Code that works on for seconds without a pause may be no save: what it has to say would be lost with it. But an old
// text would be lost if it is one.
TEST(CreatedFile, TellsWhatBusyCodeDoesWhereNothingWas) {
  TestFolder folder;
  Clock::Test clock(1h);
  for (const char* old : {"old", ""}) {
    const auto item = Object::Adopt(NewFolderItem(*old ? folder.Write("old", old) : folder / "new"));
    const auto stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
    auto write = [&] { TextOutputStreamWriteLine(stream.get(), string("line").storage()); };
    for (int i = 0; i < 2000; ++i) write();
    for (int seconds = 0; seconds < 65; ++seconds) clock.Advance(1s), write();
    std::string want;
    for (int i = 0; i < 2065; ++i) want += "line\r";
    EXPECT_TRUE(folder.Read(*old ? "old" : "new") == (*old ? old : want)) << old;
  }
}

TEST(CreatedFile, ArrivesAtTheEndOfTheProgram) {
  TestFolder folder;
  folder.Write("log", "old");
  EXPECT_EQ(InChild([&] {
              static auto* files = new CreatedFile[2];
              EXPECT_TRUE(files[0].Create(folder / "report", kAny, kAny) && Write(files[0], "new"));
              EXPECT_TRUE(files[1].Create(folder / "log", kAny, kAny) && Write(files[1], "new"));
              Shutdown();
            }).status,
            0);
  EXPECT_EQ(folder.Read("report"), "new");
  EXPECT_EQ(folder.Read("log"), "new");
}

// ---- What goes wrong while a program saves ----

constexpr int kKilled = 128 + SIGKILL;

TEST(Saving, LeavesTheOldTextOrTheNewWhenItIsKilled) {
  struct {
    const char* old;
    Circumstances its;
  } cases[] = {{"", {}},
               {"old", {}},
               {"old", {.meanwhile = "threads"}},
               {"old", {.meanwhile = "events"}},
               {"old", {.meanwhile = "files"}},
               {"old", {.onForeignDisk = true}}};
  const std::string line(300, 'x'), want = Lines(line, 200);
  for (auto& [old, its] : cases) {
    TestFolder folder;
    std::string path = folder / "report";
    int status = kKilled;
    while (status == kKilled) {
      *old ? void(folder.Write("report", old)) : void(unlink(path.c_str()));
      its.dyingAt += *its.meanwhile ? 3 : 1;
      status = Save(path, line, 200, its);
      std::string found = folder.Read("report");
      ASSERT_TRUE(found == old || found == want) << its.meanwhile << its.dyingAt << ": " << found.size();
      for (auto& each : std::filesystem::directory_iterator(folder.path())) {
        std::string name = each.path().filename();
        ASSERT_TRUE(name == "report" || name == "another" || name.starts_with('.')) << name;
      }
    }
    EXPECT_EQ(status, 0);
    EXPECT_EQ(folder.Read("report"), want);
    EXPECT_GT(its.dyingAt, 10);
    EXPECT_EQ(folder.Count(), 1) << "the next save deletes what killed ones left";
  }
}

TEST(Saving, TellsAtOnceThatTheDiskCannotNameTheFile) {
  TestFolder folder;
  EXPECT_EQ(Save(folder / "minutes \"spring\".txt", "text", 1, {.onForeignDisk = true}), kInvalidNameError);
  EXPECT_EQ(Save(folder / "minutes.txt", "text", 1, {.onForeignDisk = true}), 0);
  RuntimeObject* (*const functions[])(RuntimeObject*) = {
      FolderItemCreateTextFile, FolderItemAppendTextFile, FolderItemCreateVirtualVolume,
      [](RuntimeObject* item) { return FolderItemCreateBinaryFile(item, nullptr); }};
  for (auto create : functions) {
    auto item = Object::Adopt(NewFolderItem(folder / std::string(256, 'x')));
    EXPECT_FALSE(Object::Adopt(create(item.get())));
    EXPECT_EQ(FolderItemGetLastError(item.get(), 0), kInvalidNameError);
  }
  EXPECT_EQ(folder.Count(), 1);
}

// Mounts a disk that nobody else sees; where that isn't possible, the process ends.
constexpr int kCannotMount = 77;
void Mount(const std::string& how, const std::string& path) {
  static bool isAlone = unshare(CLONE_NEWNS) == 0 && mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
  std::filesystem::create_directory(path);
  if (!isAlone || system(("mount " + how + " " + path + " 2>/dev/null").c_str()) != 0) exit(kCannotMount);
}

TEST(Saving, LeavesTheOldTextOnAFullDisk) {
  TestFolder folder;
  Ended end = InChild([&] {
    std::string disk = folder / "disk";
    Mount("-t tmpfs -o size=256k none", disk);
    std::string old = Lines("old", 10'000);
    for (int room = 0; room < 200'000; room += 20'000) {
      std::ofstream(disk + "/report") << old;
      std::ofstream(disk + "/other") << std::string(static_cast<size_t>(200'000 - room), 'x');
      const char* meanwhile = room % 40'000 ? "events" : "";
      bool isSaved = Save(disk + "/report", "new text", 10'000, {.meanwhile = meanwhile}) == 0;
      EXPECT_EQ(isSaved, room >= 80'000) << room;
      EXPECT_EQ(folder.Read("disk/report"), isSaved ? Lines("new text", 10'000) : old) << room;
      std::filesystem::remove(disk + "/other");
    }

    DataFile file;
    ASSERT_TRUE(file.Open(disk + "/report", Access::kReadWrite));
    uint64_t length = file.GetLength();
    EXPECT_FALSE(file.SetLength(1 << 30)) << "there is no room for it";
    EXPECT_EQ(file.GetLength(), length);
    std::ofstream(disk + "/other") << std::string(300'000, 'x');
    std::string record(1000, 'r');
    EXPECT_TRUE(file.SeekFromStart(length) && Write(file, record)) << "it waits";
    EXPECT_FALSE(file.FlushToDisk());
    EXPECT_TRUE(file.SeekFromStart(0));
    EXPECT_FALSE(file.FlushToDisk()) << "there was no more place to wait";
    std::filesystem::remove(disk + "/other");
    EXPECT_TRUE(file.SeekFromStart(length) && Write(file, record) && file.FlushToDisk() && file.Close());
    EXPECT_EQ(std::filesystem::file_size(disk + "/report"), length + record.size());
  });
  if (end.status == kCannotMount) GTEST_SKIP() << "no disk can be mounted here";
  EXPECT_EQ(end.status, 0) << end.errors;
}

// A disk whose image can be copied at any moment: that is what a power cut at that moment leaves.
class DiskWithPowerCuts {
 public:
  explicit DiskWithPowerCuts(const TestFolder& folder) : folder_(folder) {
    std::string make = "truncate -s 16M " + image_ + " && mkfs.ext4 -q -F " + image_ + " 2>/dev/null";
    if (system(make.c_str()) != 0) exit(kCannotMount);
    Mount("-o loop " + image_, *this / "");
  }
  std::string operator/(const std::string& name) const { return folder_ / "disk/" + name; }
  std::string ReadAfterPowerCut(const std::string& name) const {
    std::filesystem::copy_file(image_, folder_ / "copy", std::filesystem::copy_options::overwrite_existing);
    Mount("-o loop " + (folder_ / "copy"), folder_ / "later");
    std::string found = folder_.Read("later/" + name);
    EXPECT_EQ(umount((folder_ / "later").c_str()), 0);
    return found;
  }

 private:
  const TestFolder& folder_;
  std::string image_ = folder_ / "image";
};

TEST(Saving, LeavesTheOldTextOrTheNewAfterAPowerCut) {
  TestFolder folder;
  Ended end = InChild([&] {
    DiskWithPowerCuts disk(folder);
    int status = kKilled;
    for (int n = 1; status == kKilled; ++n) {
      ASSERT_EQ(Save(disk / "report", "old", 5'000), 0);
      status = Save(disk / "report", "new", 5'000, {.dyingAt = n});
      // Half a minute later the names are on the disk, but not all contents. So they are after this.
      CreatedFile other;
      ASSERT_TRUE(other.Create(disk / "other", kAny, kAny) && other.FlushToDisk());
      std::string found = disk.ReadAfterPowerCut("report");
      EXPECT_TRUE(found == Lines("old", 5'000) || found == Lines("new", 5'000)) << n << ": " << found.size();
    }
    EXPECT_EQ(status, 0);

    auto item = Object::Adopt(NewFolderItem(folder.Write("moved", "contents")));
    FolderItemMoveFileTo(item.get(), Object::Adopt(NewFolderItem(disk / "moved")).get());
    EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
    EXPECT_FALSE(std::filesystem::exists(folder / "moved"));
    EXPECT_EQ(disk.ReadAfterPowerCut("moved"), "contents");

    CreatedFile log;
    ASSERT_TRUE(log.Create(disk / "log", kAny, kAny) && Write(log, "flushed") && log.FlushToDisk());
    EXPECT_EQ(disk.ReadAfterPowerCut("log"), "flushed");
  });
  if (end.status == kCannotMount) GTEST_SKIP() << "no disk can be mounted here";
  EXPECT_EQ(end.status, 0) << end.errors;
}

// There the new contents go into the old file.
TEST(Saving, LeavesTheOldTextOnAFullDiskWhereTheFolderTakesNoFile) {
  if (geteuid() != 0) GTEST_SKIP() << "only the superuser can give files away";
  TestFolder folder;
  Ended end = InChild([&] {
    DiskWithPowerCuts disk(folder);
    chmod(folder.path().c_str(), 0755);
    std::string old = Lines("old", 250), path = disk / "report";
    std::ofstream(path) << old;
    ASSERT_EQ(chown(path.c_str(), kNobody, kNobody), 0);
    std::ofstream(disk / "other") << std::string(16 << 20, 'x');
    BecomeNobody();
    CreatedFile file;
    EXPECT_TRUE(file.Create(path, kAny, kAny) && Write(file, Lines("new", 400'000)));
    EXPECT_FALSE(file.Close());
    EXPECT_EQ(file.lastError(), kDiskFull);
    EXPECT_TRUE(folder.Read("disk/report") == old);
  });
  if (end.status == kCannotMount) GTEST_SKIP() << "no disk can be mounted here";
  EXPECT_EQ(end.status, 0) << end.errors;
}
}  // namespace
}  // namespace qz
