#include "runtime/IntegerMap.h"

#include <gtest/gtest.h>

#include <map>
#include <memory>
#include <random>
#include <string>

namespace qz {
namespace {
TEST(IntegerMap, AnswersLikeAnyMap) {
  std::mt19937 random(1);
  IntegerMap<uint16_t> map;
  std::map<uintptr_t, uint16_t> model;
  for (int i = 0; i < 20'000; ++i) {
    // Many keys share a bucket, some are addresses.
    uintptr_t key = random() % 4 * 1024 + random() % 8 + (random() % 2 ? uintptr_t{0x7F00'0000'0000} : 0);
    if (random() % 2) {
      map.Insert(key, static_cast<uint16_t>(i));
      model[key] = static_cast<uint16_t>(i);
    } else {
      map.Remove(key);
      model.erase(key);
    }
    key ^= random() % 8;
    uint16_t value = 0;
    auto known = model.find(key);
    ASSERT_EQ(map.Lookup(key, value), known != model.end());
    ASSERT_EQ(value, known == model.end() ? 0 : known->second);
  }
}

TEST(IntegerMap, ReleasesInOrder) {
  std::string log;
  auto letter = [&](char letter) { return std::shared_ptr<void>(nullptr, [&log, letter](void*) { log += letter; }); };
  {
    IntegerMap<std::shared_ptr<void>> map;
    for (uintptr_t key : {5, 2, 9, 7}) map.Insert(key, letter(static_cast<char>('a' + key)));
    map.Insert(2, letter('x'));
    EXPECT_EQ(log, "c");
    map.Remove(9);
    map.Remove(9);
    EXPECT_EQ(log, "cj");
  }
  EXPECT_EQ(log, "cjfxh");
}
}  // namespace
}  // namespace qz
