#include "files/FileIO/CreatedFile.h"

#include <fcntl.h>
#include <grp.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/file.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

#include "application/RuntimeMain.h"
#include "files/FileIO/runFileAccess.h"
#include "files/FolderItem.h"
#include "platform/process.h"
#include "platform/wait.h"
#include "qzruntime/files/FileIO/BinaryStream.h"
#include "qzruntime/files/FileIO/FolderItemSpecs.h"
#include "qzruntime/files/FileIO/TextStreams.h"
#include "qzruntime/files/FileIO/runFolderItem.h"
#include "qzruntime/runtime/ClassLib/RuntimeThread.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "runtime/shutdown.h"
#include "support/InChild.h"
#include "support/TestFolder.h"
#include "support/Threads.h"

namespace qz {
namespace {
constexpr OSType kAny = "????"_type;

bool Write(DataFile& file, std::string_view bytes) {
  return file.WriteData(bytes.data(), static_cast<uint32_t>(bytes.size()));
}
std::string Lines(std::string_view line, int count) {
  std::string lines;
  while (count--) lines.append(line) += '\r';
  return lines;
}

// Runs tests/saving/saver, which is killed before its n-th call that changes the disk; 0: it isn't.
int Save(const std::string& path, const std::string& line, int count, int dyingAt = 0) {
  auto here = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  return InChild([&] {
           if (dyingAt) {
             setenv("LD_PRELOAD", (here / "libdying.so").c_str(), 1);
             setenv("DYING_AT", std::to_string(dyingAt).c_str(), 1);
             setenv("ASAN_OPTIONS", "verify_asan_link_order=0", 1);
           }
           execl((here / "saver").c_str(), "saver", path.c_str(), line.c_str(), std::to_string(count).c_str(), nullptr);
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

// A log is read while its program runs.
TEST(CreatedFile, IsThereBeforeAnybodyLooks) {
  using namespace std::chrono_literals;
  TestFolder folder;
  auto item = Object::Adopt(NewFolderItem(folder / "log"));
  bool stop = false;
  auto thread = NewThread([&] {
    while (!stop) LetThreadsRun(1);
  });
  threadRun(thread.get());
  DataFile pipe;  // nobody writes there
  ASSERT_TRUE(mkfifo((folder / "pipe").c_str(), 0600) == 0 && pipe.Open(folder / "pipe", Access::kRead));
  std::function<void()> looks[] = {[&] { EXPECT_TRUE(fileExistsGetter(item.get(), 0)); },
                                   [&] { WaitUntil(Clock::Now()); },
                                   [&] { SleepUntil(Clock::Now()); },
                                   [&] { LetThreadsRun(10); },
                                   [&] { Object::Adopt(FolderItemOpenTextFile(item.get())); },
                                   [&] { Object::Adopt(folderGetModified(item.get(), 0)); },
                                   [&] { string::Adopt(KOVApathFromFolderItem(item.get())); },
                                   [&] { OpenWithDesktop("about:nothing"); },
                                   [&] { EXPECT_TRUE(pipe.IsEOF()); },
                                   [&] { CreatedFile().Create(folder / "other", kAny, kAny); }};
  for (auto& look : looks) {
    std::string text = "line " + std::to_string(&look - looks);
    auto stream = Object::Adopt(FolderItemCreateTextFile(item.get()));
    ASSERT_TRUE(stream);
    TextOutputStreamWrite(stream.get(), string(text.c_str()).storage());
    EXPECT_EQ(FolderItemGetLastError(item.get(), 0), 0);
    EXPECT_NE(folder.Read("log"), text);
    look();
    EXPECT_EQ(folder.Read("log"), text);
    folder.Write("log", text + "+");  // others may append to it
    TextOutputStreamWrite(stream.get(), string(".").storage());
    TextOutputStreamFlush(stream.get());
    EXPECT_EQ(folder.Read("log"), text + "+.");
  }
  stop = true;
  LetThreadsRun(10);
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

TEST(CreatedFile, ArrivesAtTheEndOfTheProgram) {
  TestFolder folder;
  EXPECT_EQ(InChild([&] {
              static auto* file = new CreatedFile;
              EXPECT_TRUE(file->Create(folder / "report", kAny, kAny) && Write(*file, "new"));
              Shutdown();
            }).status,
            0);
  EXPECT_EQ(folder.Read("report"), "new");
}

// ---- What goes wrong while a program saves ----

constexpr int kKilled = 128 + SIGKILL;

TEST(Saving, LeavesTheOldTextOrTheNewWhenItIsKilled) {
  TestFolder folder;
  for (std::string old : {"", "the old text"}) {
    std::string want = Lines("new", 20'000);
    int n = 0, status = kKilled;
    while (status == kKilled) {
      old.empty() ? void(unlink((folder / "report").c_str())) : void(folder.Write("report", old));
      status = Save(folder / "report", "new", 20'000, ++n);
      std::string found = folder.Read("report");
      ASSERT_TRUE(found == old || found == want) << n << ": " << found.size();
    }
    EXPECT_EQ(status, 0);
    EXPECT_EQ(folder.Read("report"), want);
    EXPECT_GT(n, 10);
  }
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
      bool isSaved = Save(disk + "/report", "new text", 10'000) == 0;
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
      status = Save(disk / "report", "new", 5'000, n);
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
