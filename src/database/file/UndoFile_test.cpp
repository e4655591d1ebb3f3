/*
 * Damages a small database as a killed program or a full disk might, and checks that UndoFile
 * brings back the old bytes. The fixture makes a file of 8 blocks with a known content. Overwrite
 * plays the transaction, and ExpectOldDatabase compares the file with that content and wants
 * nothing left beside it. Resource limits take away descriptors or room, which forces the undo
 * data into the database itself or makes them fail.
 */
#include "database/file/UndoFile.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "database/file/format.h"
#include "platform/files.h"
#include "support/InChild.h"
#include "support/Limit.h"
#include "support/TestFolder.h"

namespace qz::database {
namespace {
constexpr uint32_t kBlocks = 8;

struct UndoFiles : testing::Test {
  TestFolder folder;
  std::string old = std::string(OffsetOf(kBlocks), '\0'), header;
  int file = -1, error = 0;

  UndoFiles() {
    // This gives 0 throughout the header, so it has no mark, and no two blocks are alike: one put
    // back in the wrong place would show.
    for (size_t i = 0; i < old.size(); ++i) old[i] = static_cast<char>(i / 100 + i / kBlockSize);
    StoreBig<uint32_t>(old.data() + 12, 0);
    StoreBig<uint32_t>(old.data() + 28, kBlocks);
    header = old.substr(0, kHeaderSize);
    file = open(folder.Write("base", old).c_str(), O_RDWR | O_CLOEXEC);
  }
  ~UndoFiles() override { close(file); }

  void Overwrite(const UndoFile& undo, std::initializer_list<uint32_t> blocks) {
    // The header is marked before any block changes, as a transaction must do it. After an Add,
    // the new mark replaces the last one.
    EXPECT_EQ(WriteAt(file, std::string("\0\0\0\1", 4), 12), 0);
    EXPECT_EQ(WriteAt(file, undo.Mark(), kMarkAt), 0);
    for (uint32_t block : blocks) EXPECT_EQ(WriteAt(file, std::string(kBlockSize, 'x'), OffsetOf(block)), 0);
  }
  void ExpectOldDatabase(const char* where) {
    std::string now = folder.Read("base");
    // PutBack leaves the undo data noted in these bytes, so they can't be compared.
    now.replace(kDoneAt, kDoneSize, old, kDoneAt, kDoneSize);
    EXPECT_TRUE(now == old) << where;
    EXPECT_EQ(folder.Count(), 1) << where;
  }
};
}  // namespace

TEST_F(UndoFiles, PutBackWhatWasOverwritten) {
  InChild([&] {
    for (bool isInside : {false, true}) {
      {
        Limit files(RLIMIT_NOFILE, isInside ? Limit::OpenFiles() : 1000);
        auto undo = UndoFile::Make(file, header, {1, 3, kBlocks}, kBlocks + 2, error);
        ASSERT_TRUE(undo) << error;
        EXPECT_EQ(undo->IsInside(), isInside);
        Overwrite(*undo, {1, 3});
        // Block 3 holds x's by now. Were it saved again, PutBack would bring those back instead of
        // the old bytes.
        ASSERT_EQ(undo->Add({3, 7}), 0);
        Overwrite(*undo, {7});
        ASSERT_EQ(undo->Add({2}), 0);  // not marked: that block stays as it is
      }
      std::string changed = folder.Read("base");
      auto undo = UndoFile::Find(file, std::string_view(changed).substr(kMarkAt, kMarkSize), error);
      ASSERT_TRUE(undo) << error;
      EXPECT_EQ(undo->PutBack(), 0);
      ExpectOldDatabase(isInside ? "inside" : "beside it");
    }
  });
}

TEST_F(UndoFiles, AreCompleteOrAbsent) {
  InChild([&] {
    {
      Limit files(RLIMIT_NOFILE, Limit::OpenFiles());
      EXPECT_FALSE(UndoFile::Make(file, header, {1}, 0, error));
      EXPECT_NE(error, 0);
    }
    ExpectOldDatabase("without a descriptor");
    {
      // An undo file takes 68 bytes and 8,196 for each block: one block fits with 8,264, two need
      // 16,460.
      Limit room(RLIMIT_FSIZE, 10'000);
      EXPECT_FALSE(UndoFile::Make(file, header, {1, 2}, kBlocks, error));
      EXPECT_EQ(error, kDiskFull);
    }
    ExpectOldDatabase("without room");
    {
      Limit files(RLIMIT_NOFILE, Limit::OpenFiles()), room(RLIMIT_FSIZE, old.size() + 10'000);
      EXPECT_FALSE(UndoFile::Make(file, header, {1, 2}, kBlocks, error));
    }
    ExpectOldDatabase("without room inside");

    auto undo = UndoFile::Make(file, header, {1}, 0, error);
    ASSERT_TRUE(undo) << error;
    const std::string mark = undo->Mark(), bytes = folder.Read(".base-undo");
    {
      // With blocks 2 and 3 the file would grow to 24,656 bytes, with 4 as well to 32,852: the
      // addition fails halfway and has to be taken back.
      Limit room(RLIMIT_FSIZE, 30'000);
      EXPECT_EQ(undo->Add({2, 3, 4}), kDiskFull);
    }
    EXPECT_EQ(undo->Mark(), mark);
    EXPECT_EQ(folder.Read(".base-undo"), bytes);
    Overwrite(*undo, {1});
    ASSERT_EQ(undo->Add({2, 3, 4}), 0);
    Overwrite(*undo, {2, 3, 4});
    EXPECT_EQ(undo->PutBack(), 0);
    ExpectOldDatabase("with an addition that failed once");
  });
}

TEST_F(UndoFiles, AreOnlyUsedIntact) {
  auto undo = UndoFile::Make(file, header, {1, 2}, 0, error);
  ASSERT_TRUE(undo) << error;
  Overwrite(*undo, {1, 2});
  const std::string changed = folder.Read("base"), whole = folder.Read(".base-undo");
  // In the header, the count, an old block and the very last byte: the digest covers them all.
  for (size_t at : {size_t{0}, size_t{kHeaderSize}, whole.size() / 2, whole.size() - 1}) {
    std::string damaged = whole;
    ++damaged[at];
    folder.Write(".base-undo", damaged);
    EXPECT_NE(undo->PutBack(), 0) << at;
  }
  folder.Write(".base-undo", whole.substr(0, whole.size() - 1));
  EXPECT_NE(undo->PutBack(), 0);
  EXPECT_TRUE(folder.Read("base") == changed);
  folder.Write(".base-undo", whole + "added since");
  EXPECT_EQ(undo->PutBack(), 0);
  ExpectOldDatabase("in the end");
}
}  // namespace qz::database
