#include "files/FileIO/DataFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <map>
#include <random>

#include "files/FileIO/FSSpecs.h"
#include "runtime/shutdown.h"
#include "support/InChild.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
constexpr OSType kAny = "????"_type;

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

// The same calls on a file and on a plain string: sizes around the buffer's, in any order.
TEST(DataFile, IsWhatAStringWouldBe) {
  TestFolder folder;
  std::minstd_rand random(7);
  for (int round = 0; round < 20; ++round) {
    std::string bytes;
    size_t position = 0;
    DataFile file;
    ASSERT_TRUE(file.Create(folder / "data", kAny, kAny, DataFile::Replace::kAtOnce));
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
  EXPECT_EQ(file.lastError(), kReadAtEnd) << "the first one stays";
  EXPECT_EQ(ReadAll(file), "abc");
  EXPECT_EQ(ReadAll(file), "") << "the end is no failure";
}

TEST(DataFile, RemembersALostWrite) {
  DataFile file;
  ASSERT_TRUE(file.Open("/dev/full", Access::kWrite));
  EXPECT_TRUE(Write(file, "waits in the buffer"));
  EXPECT_FALSE(file.Close());
  EXPECT_EQ(file.lastError(), kDiskFull);
}

TEST(DataFile, ReplacesAFileOnlyWithAWholeOne) {
  TestFolder folder;
  std::string path = folder.Write("report", "old");
  chmod(path.c_str(), 0640);
  {
    DataFile file;
    ASSERT_TRUE(file.Create(path, kAny, kAny, DataFile::Replace::kAtClose));
    ASSERT_TRUE(Write(file, "new"));
    file.FlushToDisk();
    EXPECT_EQ(folder.Read("report"), "old");
    ASSERT_TRUE(file.Close());
  }
  EXPECT_EQ(folder.Read("report"), "new");
  struct stat info;
  ASSERT_EQ(stat(path.c_str(), &info), 0);
  EXPECT_EQ(info.st_mode & 0777, 0640u);

  DataFile writer, second;
  ASSERT_TRUE(writer.Open(path, Access::kRead));
  EXPECT_FALSE(second.Create(path, kAny, kAny, DataFile::Replace::kAtClose));
  EXPECT_EQ(second.lastError(), kFileIsBusy);
  EXPECT_EQ(folder.Count(), 1) << "nothing else stays";
}

TEST(DataFile, ShowsALogWhileItIsWritten) {
  TestFolder folder;
  std::string path = folder.Write("log", "old");
  symlink("log", (folder / "link").c_str());
  DataFile file;
  ASSERT_TRUE(file.Create(path, "TEXT"_type, "ttxt"_type, DataFile::Replace::kAtOnce));
  EXPECT_EQ(folder.Read("log"), "");
  ASSERT_TRUE(Write(file, "first"));
  file.FlushToDisk();
  EXPECT_EQ(folder.Read("link"), "first");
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

TEST(DataFile, SharesAnOpenFileByItsNumber) {
  TestFolder folder;
  DataFile file;
  ASSERT_TRUE(file.Create(folder / "shared", kAny, kAny, DataFile::Replace::kAtOnce));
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
  ASSERT_TRUE(second.Open(path, Access::kReadWrite, Sharing::kAlone));
  Ended other = InChild([&] {  // with the parent's descriptors, but not its list of open files
    execlp("flock", "flock", "-n", path.c_str(), "true", nullptr);
  });
  EXPECT_EQ(other.status, 1);
}

TEST(DataFile, LeavesNothingUnwrittenAtTheEnd) {
  TestFolder folder;
  std::string temporary;
  Ended end = InChild([&] {
    setenv("TMPDIR", folder.path().c_str(), 1);
    static auto *file = new DataFile, *scratch = new DataFile;
    file->Create(folder / "kept", kAny, kAny, DataFile::Replace::kAtOnce);
    Write(*file, "abc");
    ASSERT_TRUE(scratch->CreateTemporaryFile());
    EXPECT_EQ(folder.Count(), 2);
    Shutdown();
  });
  EXPECT_EQ(end.status, 0);
  EXPECT_EQ(folder.Read("kept"), "abc");
  EXPECT_EQ(folder.Count(), 1);
}

TEST(DataFile, ScramblesWhatItStores) {
  TestFolder folder;
  DataFile file;
  ASSERT_TRUE(file.Create(folder / "data", kAny, kAny, DataFile::Replace::kAtOnce));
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
                                  longName + "z", std::string("/tmp/a #1")}) {
    FSSpec specification = SpecificationOf(path);
    EXPECT_LE(specification.name[0], 63);
    EXPECT_EQ(PathOf(specification), path);
  }
  EXPECT_EQ(PathOf(FSSpec{-1, 12345678, {}}), std::nullopt);
}
}  // namespace
}  // namespace qz
