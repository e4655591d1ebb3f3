#include "platform/toolbox/Theme.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace qz {
namespace {
TEST(Theme, DrawsAButtonForEachState) {
  constexpr Rect kAround{0, 0, 40, 120}, kButton{8, 10, 32, 110};
  std::set<std::vector<uint32_t>> looks;
  for (auto state : {ThemeButtonState::kNormal, ThemeButtonState::kPressed, ThemeButtonState::kDisabled,
                     ThemeButtonState::kDefault}) {
    GWorld world = NewGWorld(32, kAround);
    SetPort(world.get());
    DrawThemeButton(kButton, "Größe", state);
    PixMap pixels = GetGWorldPixMap(world.get());
    std::vector<uint32_t> look;
    for (int16_t v = 0; v < kAround.bottom; ++v)
      for (int16_t h = 0; h < kAround.right; ++h) {
        uint32_t color = pixels.baseAddr[v * pixels.rowBytes / 4 + h] & 0xFFFFFF;
        look.push_back(color);
        EXPECT_TRUE(color == 0xFFFFFF || PtInRect({v, h}, kButton)) << v << ", " << h;
      }
    EXPECT_GT(std::set(look.begin(), look.end()).size(), 8u) << "the label has smooth edges";
    looks.insert(look);
  }
  EXPECT_EQ(looks.size(), 4u);
}
}  // namespace
}  // namespace qz
