#include "database/file/Sha256.h"

#include <gtest/gtest.h>

namespace qz::database {
TEST(Sha256, IsTheSameByEveryProcessor) {
  struct {
    std::string bytes;
    const char* sum;
  } const cases[] = {
      {"", "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855"},
      {"abc", "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"},
      {std::string(1'000'000, 'a'), "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
  };
  bool couldMix = Sha256::mixesByProcessor;
  for (bool mixes : {couldMix, false}) {
    Sha256::mixesByProcessor = mixes;
    for (auto& each : cases) {
      Sha256 sum;
      for (size_t at = 0; at < each.bytes.size(); at += 100) sum.Add(std::string_view(each.bytes).substr(at, 100));
      std::string found;
      for (char byte : sum.Result())
        for (int digit : {byte >> 4 & 15, byte & 15}) found += "0123456789abcdef"[digit];
      EXPECT_EQ(found, each.sum) << mixes;
    }
  }
  Sha256::mixesByProcessor = couldMix;
}
}  // namespace qz::database
