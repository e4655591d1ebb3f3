#include "files/FileIO/DataFile.h"

#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <random>

#include "application/RuntimeMain.h"
#include "files/FileIO/FSSpecs.h"
#include "files/FolderItemImp/filework.h"
#include "platform/locking.h"
#include "platform/saving.h"
#include "runtime/shutdown.h"
#include "support/InChild.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
std::string ReadAll(DataFile& file, uint32_t count = 1 << 20) {
  std::string bytes(count, '\0');
  int32_t actual = -1;
  EXPECT_TRUE(file.ReadData(bytes.data(), count, &actual));
  bytes.resize(static_cast<size_t>(actual));
  return bytes;
}
bool Write(DataFile& file, std::string_view bytes) {
  return file.WriteData(bytes.data(), static_cast<uint32_t>(bytes.size()));
}

// An empty file, open to write.
void Make(DataFile& file, const TestFolder& folder, const std::string& name = "data") {
  ASSERT_TRUE(file.Open(folder.Write(name, ""), Access::kReadWrite));
}

// The same calls on a file and on a plain string: sizes around the buffer's, in any order.
TEST(DataFile, IsWhatAStringWouldBe) {
  TestFolder folder;
  std::minstd_rand random(7);
  for (int round = 0; round < 20; ++round) {
    std::string bytes;
    size_t position = 0;
    DataFile file;
    Make(file, folder);
    for (int step = 0; step < 400; ++step) {
      constexpr uint32_t kSizes[] = {1, 2, 4, 100, 2047, 2048, 2049, 5000, 70000};
      uint32_t size = kSizes[random() % std::size(kSizes)];
      switch (random() % 6) {
        case 0:
        case 1: {
          std::string piece(size, static_cast<char>('a' + random() % 26));
          ASSERT_TRUE(Write(file, piece));
          if (bytes.size() < position + size) bytes.resize(position + size);
          bytes.replace(position, size, piece);
          position += size;
          break;
        }
        case 2:
        case 3: {
          std::string wanted = position < bytes.size() ? bytes.substr(position, size) : "";
          ASSERT_EQ(ReadAll(file, size), wanted) << round << " " << step;
          position += wanted.size();
          break;
        }
        case 4:
          position = random() % (bytes.size() + 1);
          ASSERT_TRUE(file.SeekFromStart(position));
          break;
        case 5:
          if (random() % 8 == 0) {
            bytes.resize(random() % (bytes.size() + 100));
            ASSERT_TRUE(file.SetLength(bytes.size()));
            position = std::min(position, bytes.size());
            ASSERT_TRUE(file.SeekFromStart(position));
          }
      }
      ASSERT_EQ(file.GetLength(), bytes.size());
      ASSERT_EQ(file.GetPosition(), position);
      ASSERT_EQ(file.IsEOF(), position >= bytes.size()) << round << " " << step;
    }
    ASSERT_TRUE(file.Close());
    ASSERT_EQ(folder.Read("data"), bytes);
  }
}

TEST(DataFile, TellsEachFailure) {
  TestFolder folder;
  std::string text = folder.Write("text", "abc");
  mkdir((folder / "folder").c_str(), 0755);
  struct {
    std::string path;
    int32_t error;
  } cases[] = {{folder / "missing", kFileNotFound},
               {text + "/below", kFolderNotFound},
               {folder / "folder", kIsAFolder},
               {folder / std::string(300, 'x'), kBadName}};
  for (auto& each : cases) {
    DataFile file;
    EXPECT_FALSE(file.Open(each.path, Access::kReadWrite)) << each.path;
    EXPECT_EQ(file.lastError(), each.error) << each.path;
  }

  DataFile file;
  ASSERT_TRUE(file.Open(text, Access::kRead));
  EXPECT_FALSE(file.SeekFromStart(4));
  EXPECT_EQ(file.GetPosition(), 0u);
  EXPECT_EQ(file.lastError(), kReadAtEnd);
  EXPECT_FALSE(Write(file, "x"));
  EXPECT_FALSE(file.SetLength(1));
  EXPECT_EQ(file.lastError(), kFileIsLocked) << "it isn't hidden by what callers accept";
  EXPECT_EQ(ReadAll(file), "abc");
  EXPECT_EQ(ReadAll(file), "") << "the end is no failure";

  DataFile broken;  // nothing is at address 0
  ASSERT_TRUE(broken.Open("/proc/self/mem", Access::kRead));
  char bytes[4];
  for (int i = 0; i < 2; ++i) EXPECT_FALSE(broken.ReadData(bytes, 4, nullptr));
  EXPECT_EQ(broken.lastError(), kIOError);
  EXPECT_TRUE(broken.IsEOF()) << "a loop over it must end";
}

TEST(DataFile, RemembersALostWrite) {
  DataFile file;
  ASSERT_TRUE(file.Open("/dev/full", Access::kWrite));
  EXPECT_TRUE(Write(file, "waits in the buffer"));
  EXPECT_FALSE(file.Close());
  EXPECT_EQ(file.lastError(), kDiskFull);
}

// A program that looks at no error still finds each record in its place, and can make room again.
TEST(DataFile, GoesOnAfterALostWrite) {
  TestFolder folder;
  Ended end = InChild([&] {
    rlimit limit{5000, 5000};
    setrlimit(RLIMIT_FSIZE, &limit);
    DataFile file;
    Make(file, folder, "records");
    ASSERT_TRUE(Write(file, std::string(5000, 'a')));
    EXPECT_TRUE(Write(file, "lost"));
    EXPECT_TRUE(file.SeekFromStart(2));
    EXPECT_EQ(file.lastError(), kDiskFull);
    EXPECT_TRUE(Write(file, "b"));
    EXPECT_TRUE(file.SeekFromStart(0));
    EXPECT_EQ(ReadAll(file, 5), "aabaa");
    EXPECT_TRUE(file.SeekFromStart(file.GetLength()));
    EXPECT_EQ(file.GetPosition(), 5000u);
    EXPECT_TRUE(file.SeekFromStart(4000));
    EXPECT_FALSE(Write(file, std::string(3000, 'c')));
    EXPECT_EQ(file.GetPosition(), 4000u) << "where it can be tried again";
    EXPECT_TRUE(Write(file, "lost"));
    EXPECT_TRUE(file.SetLength(3));
    EXPECT_FALSE(file.Close());
  });
  EXPECT_EQ(end.status, 0);
  EXPECT_EQ(folder.Read("records"), "aab");
}

TEST(DataFile, ReachesBehind4GB) {
  TestFolder folder;
  std::string path = folder.Write("sparse", "");
  for (uint64_t place : {uint64_t{INT32_MAX} - 1, uint64_t{UINT32_MAX} - 1}) {
    std::filesystem::resize_file(path, place);
    DataFile file;
    ASSERT_TRUE(file.Open(path, Access::kReadWrite) && file.SeekFromStart(place) && Write(file, "abcd"));
    EXPECT_EQ(file.GetLength(), place + 4);
    ASSERT_TRUE(file.SeekFromStart(place + 1));
    EXPECT_EQ(ReadAll(file, 100), "bcd");
    EXPECT_EQ(file.GetPosition(), place + 4);
  }
}

TEST(DataFile, ReadsWhatHasNoLength) {
  TestFolder folder;
  DataFile process;
  ASSERT_TRUE(process.Open("/proc/self/status", Access::kRead));
  EXPECT_EQ(process.GetLength(), 0u);
  EXPECT_FALSE(process.IsEOF());
  EXPECT_TRUE(ReadAll(process).starts_with("Name:"));
  EXPECT_TRUE(process.IsEOF());

  std::string path = folder.Write("grows", "a");
  DataFile reader;
  ASSERT_TRUE(reader.Open(path, Access::kRead));
  EXPECT_EQ(ReadAll(reader), "a");
  EXPECT_TRUE(reader.IsEOF());
  folder.Write("grows", "ab");
  EXPECT_FALSE(reader.IsEOF());
  EXPECT_EQ(ReadAll(reader), "b");
}

TEST(DataFile, WaitsForNoOtherEndOfAPipe) {
  TestFolder folder;
  ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
  DataFile reader, writer;
  ASSERT_TRUE(reader.Open(folder / "pipe", Access::kRead));
  EXPECT_TRUE(reader.IsEOF());
  ASSERT_TRUE(writer.Open(folder / "pipe", Access::kWrite) && Write(writer, "abc") && writer.Close());
  EXPECT_EQ(ReadAll(reader), "abc");
}

TEST(DataFile, SharesAnOpenFileByItsNumber) {
  TestFolder folder;
  DataFile file;
  Make(file, folder, "shared");
  ASSERT_TRUE(Write(file, "abc"));
  file.FlushToDisk();
  int32_t number = file.GetFileHandle(DataFile::kMacFileRefNum),
          place = file.GetFileHandle(DataFile::kMacFileSpecPointer);
  EXPECT_EQ(file.GetFileHandle(DataFile::kFilePointer), -1);
  {
    DataFile other;
    ASSERT_TRUE(other.OpenFromHandle(place, DataFile::kMacFileSpecPointer));
    EXPECT_EQ(ReadAll(other), "abc");
  }
  DataFile adopted;
  ASSERT_TRUE(adopted.OpenFromHandle(number, DataFile::kMacFileRefNum));
  EXPECT_EQ(ReadAll(adopted), "abc");
  EXPECT_TRUE(adopted.Close());
  EXPECT_FALSE(DataFile().OpenFromHandle(number, DataFile::kMacFileRefNum)) << "it is closed for both";
  EXPECT_TRUE(Write(file, "x"));
  EXPECT_FALSE(file.Close());
  EXPECT_EQ(file.lastError(), kFileNotOpen);
  for (int32_t type : {0, 1, 2, 3, 6}) EXPECT_FALSE(DataFile().OpenFromHandle(place, type)) << type;
}

TEST(DataFile, RefusesASecondOwner) {
  TestFolder folder;
  std::string path = folder.Write("base", "x");
  DataFile reader, owner, second;
  ASSERT_TRUE(reader.Open(path, Access::kRead));
  EXPECT_FALSE(owner.Open(path, Access::kReadWrite, Sharing::kAlone));
  EXPECT_EQ(owner.lastError(), kFileIsBusy);
  reader.Close();
  auto ownsIt = [&] {  // in another process
    return InChild([&] { execlp("flock", "flock", "-n", path.c_str(), "true", nullptr); }).status == 0;
  };
  ASSERT_TRUE(second.Open(path, Access::kReadWrite, Sharing::kAlone));
  EXPECT_FALSE(ownsIt());
  EXPECT_EQ(DeleteItem(path), kFileIsBusy);
  EXPECT_EQ(MoveItem(path, folder / "moved"), kFileIsBusy);
  EXPECT_EQ(MoveItem(folder.Write("other", ""), folder / "moved"), kNoFileError);
  second.Close();
  EXPECT_TRUE(ownsIt());
  DataFile writer;
  ASSERT_TRUE(writer.Open(path, Access::kWrite));
  EXPECT_FALSE(ownsIt());
}

// Another program replaces the file all the time.
TEST(DataFile, OwnsTheFileThatIsThere) {
  TestFolder folder;
  std::string path = folder.Write("base", "x");
  pid_t other = fork();
  if (!other) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    for (;; usleep(100)) {
      NewFile file(path);
      int lock = LockToReplace(path);
      if (lock >= 0) file.TakePlace();
      close(lock);
    }
  }
  int misses = 0;
  for (int i = 0; i < 2000; ++i) {
    DataFile file;
    bool isOpen = file.Open(path, Access::kReadWrite, Sharing::kAlone);
    int fork = file.GetFileHandle(DataFile::kMacFileRefNum);
    misses += !isOpen || !Names(path, DescriptorOf(static_cast<int16_t>(fork)));
  }
  EXPECT_EQ(misses, 0);
  kill(other, SIGKILL);
  waitpid(other, nullptr, 0);
}

TEST(DataFile, LeavesNothingUnwrittenAtTheEnd) {
  TestFolder folder;
  std::string temporary;
  Ended end = InChild([&] {
    setenv("TMPDIR", folder.path().c_str(), 1);
    static auto *file = new DataFile, *scratch = new DataFile;
    Make(*file, folder, "kept");
    Write(*file, "abc");
    ASSERT_TRUE(scratch->OpenTemporary() && Write(*scratch, "gone"));
    Shutdown();
  });
  EXPECT_EQ(end.status, 0);
  EXPECT_EQ(folder.Read("kept"), "abc");
  EXPECT_EQ(folder.Count(), 1);
}

TEST(DataFile, ScramblesWhatItStores) {
  TestFolder folder;
  DataFile file;
  Make(file, folder);
  std::string text(5000, 'q');
  EXPECT_FALSE(file.SetEncryption(true));
  ASSERT_TRUE(Write(file, "short") && Write(file, text));
  file.SetEncryption(false);
  file.SeekFromStart(0);
  EXPECT_NE(ReadAll(file).substr(0, 5), "short");
  file.SetEncryption(true);
  file.SeekFromStart(0);
  EXPECT_EQ(ReadAll(file, 2), "sh");
  EXPECT_EQ(ReadAll(file), "ort" + text);
}

TEST(FSSpec, NamesAnyFile) {
  std::string longName = "/tmp/" + std::string(40, 'x') + "\xC3\xA9" + std::string(200, 'y');
  for (const std::string& path : {std::string("/"), std::string("/etc"), std::string("/tmp/new"), longName,
                                  longName + "z", std::string("/tmp/a #1"), "/tmp/" + std::string(58, 'x') + "#1"}) {
    FSSpec specification = SpecificationOf(path);
    EXPECT_LE(specification.name[0], 63);
    EXPECT_EQ(PathOf(specification), path);
  }
  FSSpec shortened = SpecificationOf(longName);
  std::string other = "/tmp/" + std::string(reinterpret_cast<char*>(shortened.name + 1), shortened.name[0]);
  EXPECT_EQ(PathOf(SpecificationOf(other)), other) << "which a file may be called, too";
  EXPECT_EQ(PathOf(FSSpec{-1, 12345678, {}}), std::nullopt);
}
}  // namespace
}  // namespace qz
