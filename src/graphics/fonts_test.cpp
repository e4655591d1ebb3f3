#include "graphics/fonts.h"

#include <gtest/gtest.h>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "support/Caught.h"

namespace qz {
namespace {
TEST(LookupFont, KnowsRolesAndNames) {
  const int16_t system = GetFNum(GetThemeFont(ThemeFont::kSystem).name);
  struct {
    const char* name;
    int16_t font;
    int16_t usualSize;
  } cases[] = {
      {"System", system, 13},
      {"sYSTEM.utf8", system, 13},
      {"SmallSystem", system, 11},
      {"System.SystemFont", 0, 13},
      {"System.ApplicationFont", 1, 13},
      {"Geneva", GetFNum("geneva"), 13},
      {"DejaVu Sans Mono", GetFNum("DejaVu Sans Mono"), 13},
      {"No Such Font", 0, 13},
      {"", 0, 13},
  };
  EXPECT_NE(system, 0);
  for (auto& c : cases) {
    EXPECT_EQ(LookupFont(c.name), c.font) << c.name;
    EXPECT_EQ(LookupFontSize(c.name, 0), c.usualSize) << c.name;
    EXPECT_EQ(LookupFontSize(c.name, 9), 9) << c.name;
  }
  string wide = string("Monaco", kUTF8).GetUTF16String();
  EXPECT_EQ(LookupFont(wide), GetFNum("Monaco"));
}

TEST(FontStructure, CopiesWhatDiffers) {
  FontStructure font{}, other{string("Monaco").Detach(), 0, 0, 1, 9};
  EXPECT_TRUE(CopyFont(font, other));
  EXPECT_FALSE(CopyFont(font, other));
  other.italic = 1;
  EXPECT_TRUE(CopyFont(font, other));
  EXPECT_EQ(getMacStyle(font), kItalic | kUnderline);
  SetMacStyle(font, kBold);
  EXPECT_EQ(getMacStyle(font), kBold | kItalic | kUnderline);
  EstablishFont(font);
  EXPECT_EQ(GetPortText(), (PortText{GetFNum("Monaco"), 9, kBold | kItalic | kUnderline, kSrcOr}));
  SetPortText({});
  string::Adopt(font.name), string::Adopt(other.name);
}

TEST(FontList, NamesWhatIsInstalled) {
  const int32_t count = getFontCount();
  ASSERT_GT(count, 0);
  std::string all;
  for (int32_t i = 0; i < count; ++i) {
    string name = string::Adopt(getFontName(i));
    EXPECT_NE(LookupFont(name), 0) << name.CString();
    all += std::string(name.Bytes()) + "/";
  }
  EXPECT_NE(all.find("DejaVu Sans Mono/"), all.npos) << all;
  EXPECT_EQ(Caught([=] { getFontName(count); }), "OutOfBoundsException");
  EXPECT_EQ(Caught([] { getFontName(-1); }), "OutOfBoundsException");
}
}  // namespace
}  // namespace qz
