#include "platform/blocks.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <cstring>
#include <random>
#include <set>
#include <vector>

#include "support/ResidentMemory.h"

#ifndef __SANITIZE_ADDRESS__  // there all blocks are the C library's
namespace qz {
namespace {
// Every block keeps what was written into it, whatever others do, and those that are to be cleared are.
TEST(Blocks, BelongToOneOwner) {
  struct Block {
    unsigned char* bytes;
    size_t size;
    unsigned char value;
  };
  std::minstd_rand random(1);
  std::vector<Block> blocks;
  const auto pick = [&](size_t count) { return random() % count; };
  const auto pickSize = [&] { return 1 + pick(pick(4) ? 200'000 : 10'000'000); };
  const auto fill = [&](Block& block) {
    block.value = static_cast<unsigned char>(random());
    memset(block.bytes, block.value, block.size);
  };
  const auto check = [](const Block& block, size_t size) {
    for (size_t i = 0; i < size; i += 1 + i % 1000) ASSERT_EQ(block.bytes[i], block.value) << i << " of " << size;
    ASSERT_EQ(block.bytes[size - 1], block.value);
  };
  for (int step = 0; step < 2000 && !HasFatalFailure(); ++step) {
    const size_t size = pickSize(), i = pick(40);
    if (i >= blocks.size()) {
      const bool isCleared = pick(2);
      Block made{static_cast<unsigned char*>(isCleared ? AllocateClearedBlock(size) : AllocateBlock(size)), size, 0};
      if (isCleared) check(made, size);
      fill(made);
      blocks.push_back(made);
    } else if (pick(3)) {
      check(blocks[i], blocks[i].size);
      FreeBlock(blocks[i].bytes);
      blocks[i] = blocks.back();
      blocks.pop_back();
    } else {
      blocks[i].bytes = static_cast<unsigned char*>(ResizeBlock(blocks[i].bytes, size));
      check(blocks[i], std::min(size, blocks[i].size));
      blocks[i].size = size;
      fill(blocks[i]);
    }
  }
  for (const Block& block : blocks) FreeBlock(block.bytes);
  FreeKeptBlocks();
  EXPECT_FALSE(FreeKeptBlocks());
}

TEST(Blocks, AreUsedAgain) {
  std::set<void*> first, second;
  for (int i = 0; i < 10; ++i) first.insert(AllocateBlock(3'000'000));
  for (void* block : first) FreeBlock(block);
  for (int i = 0; i < 10; ++i) second.insert(AllocateBlock(3'000'000));
  EXPECT_EQ(first, second);
  for (void* block : second) FreeBlock(block);
  // But not those whose pages a program may have protected.
  void* own = AllocateClearedBlock(3'000'000);
  ASSERT_EQ(mprotect(own, 4096, PROT_READ), 0);
  ReturnBlock(own);
  void* next = AllocateClearedBlock(3'000'000);
  memset(next, 1, 3'000'000);
  ReturnBlock(next);
}

// As a list grows, it moves again and again. Nothing stays of the old blocks.
TEST(Blocks, LeaveNothingWhereTheyGrew) {
  const int64_t before = ResidentMemory();
  std::vector<void*> blocks(40), behind;
  for (size_t size = 1000; size < 5'000'000; size *= 2)
    for (void*& block : blocks) {
      block = block ? ResizeBlock(block, size) : AllocateBlock(size);
      memset(block, 1, size);
      behind.push_back(AllocateBlock(1000));
    }
  ASSERT_GT(ResidentMemory() - before, 100);
  for (void* block : blocks) FreeBlock(block);
  EXPECT_LT(ResidentMemory() - before, 64 + 20);
  for (void* block : behind) FreeBlock(block);
}
}  // namespace
}  // namespace qz
#endif
