#include "runtime/memory.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <new>
#include <string>
#include <thread>
#include <vector>

#include "qzruntime/runtime/memory.h"
#include "runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "strings/KOVAstring.h"
#include "support/InChild.h"
#include "support/ResidentMemory.h"

namespace qz {
namespace {
TEST(Heap, ServesSmallBlocksBySize) {
  EXPECT_EQ(OSalloclen(0), nullptr);
  OSfreelen(nullptr, 5);
  int32_t before = gTotalAllocLen;
  void* five = OSalloclen(5);
  EXPECT_EQ(gTotalAllocLen, before + 5);
  OSfreelen(five, 5);
  EXPECT_EQ(gTotalAllocLen, before);
  void* eight = OSalloclen(8);
  EXPECT_EQ(eight, five);
  OSfreelen(eight, 8);

  void* largest = OSalloclen(252);
  void* larger = OSalloclen(253);
  EXPECT_EQ(gTotalAllocLen, before + 252);
  OSfreelen(larger, 253);
  OSfreelen(largest, 252);
  EXPECT_EQ(gTotalAllocLen, before);
}

TEST(Heap, BlocksDontOverlap) {
  std::vector<std::pair<char*, size_t>> blocks;
  for (size_t i = 0; i < 2000; ++i) {
    size_t size = 1 + i * 7 % 252;
    char* block = static_cast<char*>(OSalloclen(size));
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 8, 0u);
    memset(block, static_cast<int>(i), size);
    blocks.push_back({block, size});
  }
  for (size_t i = 0; i < blocks.size(); ++i) {
    auto [block, size] = blocks[i];
    EXPECT_EQ(std::string(block, size), std::string(size, static_cast<char>(i)));
    OSfreelen(block, size);
  }
}

#ifndef __SANITIZE_ADDRESS__
// Once the heap has had a very large block, it serves such texts from where small ones lie behind them.
TEST(Heap, GivesBackWhatManyLargeTextsTook) {
  std::vector<string> behind;
  for (int i = 0; i < 3; ++i) OSfree(OSalloc(30'000'000 + i * 1'000'000));
  for (size_t size : {5'000'000, 100'000}) {
    const int64_t before = ResidentMemory();
    std::vector<string> texts;
    for (size_t i = 0; i < 200'000'000 / size; ++i) {
      texts.push_back({std::string(size, 'x'), kUTF8});
      behind.push_back({std::string(20'000, 'x'), kUTF8});
    }
    ASSERT_GT(ResidentMemory() - before, 100);
    texts.clear();
    behind.resize(behind.size() / 2);
    EXPECT_LT(ResidentMemory() - before, 64 + 40) << size << ": 64 MB are kept for the next texts";
  }
}
#endif

std::string log;
struct Cache : purgableObject {
  Cache(char name, size_t bytes, bool agrees = true) : name(name), agrees(agrees) { SetHeldBytes(bytes); }
  bool purge() override {
    log += name;
    if (agrees) {
      UnlinkObject();
      SetHeldBytes(0);
    }
    return agrees;
  }
  char name;
  bool agrees;
};

class Purging : public testing::Test {
 protected:
  Purging() { log.clear(); }
  ~Purging() override { SetPurgeBudget(budget); }
  size_t budget = PurgeBudget();
};

TEST_F(Purging, KeepsTheBudgetOldestFirst) {
  SetPurgeBudget(100);
  Cache a('a', 40), b('b', 40), locked('l', 10, false), c('c', 40);
  locked.LinkObject();
  a.LinkObject();
  b.LinkObject();
  a.MarkUsed();
  EXPECT_EQ(log, "");
  c.LinkObject();  // 130 bytes
  EXPECT_EQ(log, "lb");
  EXPECT_TRUE(a.linked() && c.linked() && !b.linked());
  SetPurgeBudget(0);
  EXPECT_EQ(log, "lblalcl");
  EXPECT_TRUE(locked.linked());
}

TEST_F(Purging, SparesTheObjectInUse) {
  SetPurgeBudget(100);
  Cache large('x', 500);
  large.LinkObject();
  EXPECT_EQ(log, "");
  Cache next('y', 1);
  next.LinkObject();
  EXPECT_EQ(log, "x");
}

// What the system does when it has no more: caches first, one at a time, then the reserve, once.
TEST_F(Purging, GrowsByCachesThenByTheReserve) {
  auto ended = InChild([] {
    InitPurger();
    Cache a('a', 1), b('b', 1);
    a.LinkObject();
    b.LinkObject();
    EXPECT_EQ(gGrowStickRD(1), 1);
    EXPECT_EQ(gGrowStickRD(1), 1);
    EXPECT_EQ(log, "ab");
    gInKnownMemoryAllocator = 1;
    EXPECT_EQ(gGrowStickRD(1), 0);
    EXPECT_FALSE(gLostLastStand);
    gInKnownMemoryAllocator = 0;
    EXPECT_EQ(gGrowStickRD(1), 0);
    EXPECT_TRUE(gLostLastStand);
    EXPECT_EQ(gGrowStickRD(1), 0);
  });
  EXPECT_EQ(ended.status, 0);
}

// As `new` asks when it finds none.
TEST_F(Purging, HelpsWhoeverFindsNoMemory) {
  const auto ended = InChild([] {
    Cache cache('a', 1), changing('b', 1, false);
    InitPurger();
    cache.LinkObject();
    changing.LinkObject();
    std::thread([] { EXPECT_THROW(std::get_new_handler()(), std::bad_alloc); }).join();
    EXPECT_EQ(log, "") << "caches belong to the application's thread";
    std::get_new_handler()();
    EXPECT_EQ(log, "a");
    EXPECT_THROW(std::get_new_handler()(), std::bad_alloc);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(Heap, DumpsTheLiveObjects) {
  static RuntimeClass* dumped = [] {
    RuntimeClass* made = RuntimeNewClass(nullptr, 0, 0, 0, 0, 0);
    made->name = string("Dumped").Detach();
    return made;
  }();
  auto path = std::filesystem::temp_directory_path() / ("dump" + std::to_string(getpid()));
  Object object = Object::Adopt(RuntimeNewObject(dumped));
  debugDumpObjects(string(path.c_str()).storage());
  std::ifstream file(path);
  std::string all{std::istreambuf_iterator<char>(file), {}};
  std::filesystem::remove(path);
  EXPECT_NE(all.find(" used in heap1\r"), all.npos);
  EXPECT_NE(all.find(" objects\rDumped\r"), all.npos) << all;
}

TEST(MemoryPrimitives, MayOverlap) {
  char bytes[] = "abcdefgh";
  umemcpy(bytes + 2, bytes, 5);
  EXPECT_STREQ(bytes, "ababcdeh");
  umemmove(bytes, bytes + 2, 5);
  EXPECT_STREQ(bytes, "abcdedeh");
  umemset(bytes + 1, '-', 2);
  umemzero(bytes + 5, 2);
  umemzero(bytes, -1);
  EXPECT_EQ(std::string(bytes, 8), std::string("a--de\0\0h", 8));
}
}  // namespace
}  // namespace qz
