/*
 * Runs volumes on files kept in memory: a volume writes through a LoggedFile into the contents of
 * a FileLog, which are then measured, compared or copied. A copy taken before Close is a volume
 * that wasn't closed. A log has to outlive its volume, whose destructor closes it.
 */
#include "files/VirtualVolumes/VFSCore.h"

#include <gtest/gtest.h>

#include "support/LoggedFile.h"

namespace qz {
namespace {
std::unique_ptr<VFSVolume> Open(FileLog& log) { return VFSVolume::Open(std::make_unique<LoggedFile>(log), true); }

// A missing file and an empty one both give an empty string.
std::string Read(VFSVolume& volume, uint32_t number, uint32_t count) {
  auto file = volume.OpenFile(number);
  std::string bytes(count, '\0');
  bytes.resize(file ? file->Read(0, bytes.data(), count) : 0);
  return bytes;
}

std::string Long(uint32_t value) {
  std::string bytes(4, '\0');
  StoreBig<uint32_t>(bytes.data(), value);
  return bytes;
}
}  // namespace

TEST(VFSVolume, HasTheFormat) {
  // The length is given because the text has zeros in it: a view of the bare literal would end
  // after 4 bytes.
  constexpr std::string_view kNew(
      "VFSv\0\0\0\3"
      "BlkS\0\0\0\1\0\0\0\0\x40\x44\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
      "\0\0\0\2\0\0\0\0BlkE",
      48);
  FileLog log;
  auto volume = VFSVolume::Create(std::make_unique<LoggedFile>(log));
  EXPECT_EQ(log.contents, kNew);
  FileLog unclosed{.contents = log.contents};  // without a map
  EXPECT_TRUE(Open(unclosed));
  EXPECT_TRUE(volume->Close());
  EXPECT_EQ(log.contents.size(), 1072u);  // the map has a block of its own
  volume = Open(log);

  // 992 bytes fill a block of 1024, with 28 for the header and 4 for the end mark. The file takes
  // 1072 to 2096, and one byte more needs a second block, up to 3120.
  std::string full(992, 'a');
  EXPECT_EQ(volume->CreateFile(full)->number(), 2u);
  volume->FlushToDisk();
  EXPECT_EQ(log.contents.size(), 2096u);
  EXPECT_TRUE(volume->OpenFile(2)->Write(992, "b", 1));
  volume->FlushToDisk();
  EXPECT_EQ(log.contents.size(), 3120u);
  EXPECT_EQ(log.contents.substr(1072 + 20, 8), std::string_view("\x40\xA0\x60\0\0\0\0\0", 8));  // 2096
  EXPECT_EQ(log.contents.substr(2096, 12), "BlkS" + Long(2) + Long(1));
  EXPECT_FALSE(volume->OpenFile(2)->Write(2 * 992 + 1, "c", 1));  // it reaches as far as its blocks

  for (uint32_t version : {0, 1, 2, 3, 4}) {
    FileLog other;
    other.contents = std::string("VFSv") + Long(version) + std::string(kNew.substr(8));
    EXPECT_EQ(Open(other) != nullptr, version <= 3) << version;
  }
}

TEST(VFSVolume, UsesFreeBlocksAgain) {
  FileLog log;
  auto volume = VFSVolume::Create(std::make_unique<LoggedFile>(log));
  std::string big(100'000, 'x');
  for (uint32_t number : {2, 3, 4}) EXPECT_EQ(volume->CreateFile(big)->number(), number);
  auto open = volume->OpenFile(3);
  EXPECT_FALSE(volume->DeleteFile(3));
  open.reset();
  EXPECT_TRUE(volume->DeleteFile(3));
  EXPECT_FALSE(volume->OpenFile(3));
  size_t length = log.contents.size();
  std::string other(100'000, 'y');
  EXPECT_EQ(volume->CreateFile(other)->number(), 5u);
  EXPECT_EQ(log.contents.size(), length);
  // The first pass copies the open volume, the second the closed one. File 6 goes into the copy
  // only, so both expect the same number.
  for (bool isMapStored : {false, true}) {
    FileLog left{.contents = log.contents};
    auto again = Open(left);
    ASSERT_TRUE(again) << isMapStored;
    EXPECT_EQ(Read(*again, 2, 100'000), big);
    EXPECT_EQ(Read(*again, 5, 100'000), other);
    EXPECT_EQ(again->CreateFile("z")->number(), 6u);
    volume->Close();
  }
}

TEST(VFSVolume, TwoWhoHaveAFileOpenSeeWhatEachAdds) {
  FileLog log;
  auto volume = VFSVolume::Create(std::make_unique<LoggedFile>(log));
  auto one = volume->CreateFile(std::string(992, 'a')), two = volume->OpenFile(one->number());
  EXPECT_TRUE(one->Write(992, std::string(992, 'b').data(), 992));
  // Position 1984 is reached only through the block that the other has just added.
  EXPECT_TRUE(two->Write(1984, std::string(992, 'c').data(), 992));
  EXPECT_EQ(Read(*volume, 2, 5000), std::string(992, 'a') + std::string(992, 'b') + std::string(992, 'c'));
}

// Each number that a damaged file could have in place of its own.
TEST(VFSVolume, DamageNeitherHangsNorCrashes) {
  FileLog log;
  auto volume = VFSVolume::Create(std::make_unique<LoggedFile>(log));
  volume->CreateFile(std::string(1984, 'a'));
  volume->CreateFile(std::string(1984, 'b'));
  volume->DeleteFile(2);
  volume->Close();
  std::string sound = log.contents;
  // As the upper half of a double whose lower half is 0, 0x40200000 makes 8, where the first block
  // begins, so a chain can lead back to it.
  const std::string values[] = {Long(0), Long(0x7FF00000), Long(0xFFFFFFFF), Long(1), Long(0x40200000)};
  for (size_t at = 0; at < sound.size(); at += 4) {
    if (sound[at] == 'a' || sound[at] == 'b') continue;  // contents
    for (const std::string& value : values) {
      FileLog damaged{.contents = sound};
      damaged.contents.replace(at, 4, value);
      volume = Open(damaged);
      if (!volume) continue;
      EXPECT_LE(Read(*volume, 3, 100'000).size(), 100'000u);
      // The file is let go at the end of this statement, since DeleteFile refuses one that is
      // open.
      if (auto file = volume->OpenFile(3)) file->Write(1000, sound.data(), 3000);
      volume->DeleteFile(3);
      volume->CreateFile(sound);
      // Closes the volume while its log still exists.
      volume.reset();
    }
  }
}
}  // namespace qz
