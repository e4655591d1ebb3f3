#include "graphics/theme.h"

#include <gtest/gtest.h>

#include <string_view>

#include "platform/toolbox/Resources.h"

namespace qz {
namespace {
using namespace std::literals;

TEST(ThemeColor, ApplicationsBringTheirOwn) {
  EXPECT_EQ(ThemeColor(ThemePart::kFill), 0xDDDDDDu);
  struct {
    std::string_view table;
    uint32_t fill, darkTinge;
  } cases[] = {
      {"\0\0\0\0\0\0\0\1\0\4\x11\x11\x22\x22\x33\x33\0\1\xFF\xFF\0\0\0\0"sv, 0xFF0000, 0x112233},
      {"\0\0\0\0\0\0\xFF\xFF\0\4\x11\x11\x22\x22\x33\x33\0\1\xFF\xFF\0"sv, 0xDDDDDD, 0x112233},  // cut short
      {"\0\0\0\0\0\0\0"sv, 0xDDDDDD, 0xAAAAAA},
  };
  constexpr int16_t kOwnColors = -14336;
  for (auto& c : cases) {
    ApplicationResources().Put("clut"_type, kOwnColors, 0, "", c.table);
    EXPECT_EQ(ThemeColor(ThemePart::kFill), c.fill);
    EXPECT_EQ(ThemeColor(ThemePart::kDarkTinge), c.darkTinge);
  }
  ApplicationResources().Remove("clut"_type, kOwnColors);
}
}  // namespace
}  // namespace qz
