/*
 * Checks numbers, names, scripts, widths and tables of fonts against those installed where the
 * tests run, among them DejaVu and NanumGothic. The font table and fontconfig's settings last as
 * long as the process. So the tests that change them do it in a child process, whose exit status
 * and output are looked at afterwards. The others share one table and one current port.
 */
#include "platform/toolbox/Fonts.h"

#include <fontconfig/fontconfig.h>
#include <gtest/gtest.h>

#include "platform/display/Display.h"
#include "platform/drawing/GlyphRuns.h"
#include "platform/toolbox/QuickDrawText.h"
#include "platform/toolbox/Script.h"
#include "support/InChild.h"
#include "support/TestFolder.h"

namespace qz {
namespace {
constexpr uint32_t kRoman = 0, kJapanese = 1, kUnknownEncoding = 0xFFFF;

TEST(Fonts, GoByNumberAndName) {
  struct {
    const char *asked, *name;
    uint32_t script;
  } cases[] = {{"DejaVu Sans", "DejaVu Sans", kRoman},
               {"dejavu SANS", "DejaVu Sans", kRoman},
               {"geneva", "Geneva", kRoman},  // not installed, but others stand in
               {"monospace", "Monospace", kRoman},
               {"Osaka", "Osaka", kJapanese}};
  for (auto& c : cases) {
    const int16_t font = GetFNum(c.asked);
    // An unknown name gives 0, so this also tells that the font was found.
    EXPECT_GT(font, kApplicationFont) << c.asked;
    EXPECT_EQ(GetFontName(font), c.name);
    EXPECT_EQ(FontToScript(font), c.script) << c.asked;
    EXPECT_EQ(FontNameToEncoding(c.asked), c.script) << c.asked;
  }
  EXPECT_GT(GetFNum("나눔고딕"), kApplicationFont);
  EXPECT_EQ(GetFNum("나눔고딕"), GetFNum("NanumGothic"));
  EXPECT_EQ(GetFNum("No Such Font"), 0);
  EXPECT_EQ(GetFontName(999), "");
  EXPECT_EQ(FontNameToEncoding("No Such Font"), kUnknownEncoding);
  EXPECT_EQ(FontNameToEncoding("SmallSystem.UTF8"), kUnknownEncoding);
  EXPECT_EQ(GetFontName(kSystemFont), GetThemeFont(ThemeFont::kSystem).name);

  TextFont(GetFNum("Osaka"));
  EXPECT_EQ(FontScript(), kJapanese);
  TextFont(kSystemFont);
  EXPECT_EQ(FontScript(), kRoman);
}

// "Aa" and "BB" make the same number.
TEST(Fonts, KeepTheirNumbersInFiles) {
  for (int16_t role : {kSystemFont, kApplicationFont}) EXPECT_EQ(StoredFontNumber(role), role);
  EXPECT_EQ(StoredFontNumber(GetFNum("Geneva")), 3);
  // Texts in files hold this number. It must stay the same, whatever is changed in the way numbers
  // are made from names.
  EXPECT_EQ(StoredFontNumber(GetFNum("DejaVu Sans")), 18245);
  EXPECT_EQ(FontOfStoredNumber(18245), GetFNum("DejaVu Sans"));
  // What no font has must come back unchanged, or saving a text again would lose its number.
  for (int16_t missing : {999, -7}) EXPECT_EQ(StoredFontNumber(FontOfStoredNumber(missing)), missing);

  TestFolder folder;
  const Ended ended = InChild([&] {
    FcPattern* wanted = FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, "DejaVu Sans Mono", nullptr);
    FcResult result;
    FcPattern* found = FcFontMatch(nullptr, wanted, &result);
    FcChar8* file;
    FcPatternGetString(found, FC_FILE, 0, &file);
    std::ifstream original(reinterpret_cast<const char*>(file), std::ios::binary);
    const std::string font{std::istreambuf_iterator<char>(original), {}};
    // The new names differ in their last two letters alone: 65 * 31 + 97 and 66 * 31 + 66 are both
    // 2112, so the whole names make the same number too.
    for (const std::string last : {"BB", "Aa"}) {
      std::string renamed = font;
      // The file holds its names with one byte for each letter and with two, the first of them
      // zero. The gap finds the second kind.
      for (const std::string& gap : {std::string(), std::string(1, '\0')}) {
        const std::string from = "M" + gap + "o" + gap + "n" + gap + "o",
                          to = "M" + gap + "o" + gap + last[0] + gap + last[1];
        // Exactly as long as what it replaces, so that the offsets in the file stay right. The new
        // letters don't contain the old ones, so the search comes to an end.
        for (size_t at = 0; (at = renamed.find(from, at)) != renamed.npos;) renamed.replace(at, from.size(), to);
      }
      const std::string path = folder.Write(last + ".ttf", renamed);
      FcConfigAppFontAddFile(nullptr, reinterpret_cast<const FcChar8*>(path.c_str()));
    }
    // The installed fonts may have been read; that of the system is looked up again when the display changes.
    auto systemFont = [](const std::string& family) {
      // prepend_first puts the family ahead of what earlier rules have put in, so the second
      // call's rule wins over the first one's.
      const std::string role =
          "<fontconfig><match><test name='family'><string>system-ui</string></test>"
          "<edit name='family' mode='prepend_first'><string>" +
          family + "</string></edit></match></fontconfig>";
      FcConfigParseAndLoadFromMemory(FcConfigGetCurrent(), reinterpret_cast<const FcChar8*>(role.c_str()), true);
      // The system font is looked up again when the display is a different one. Without this
      // display in between, the second call would still get the first one's family.
      SetDisplay(NewMemoryDisplay(100, 100));
      EXPECT_EQ(GetThemeFont(ThemeFont::kSystem).name, "DejaVu Sans");
      SetDisplay(nullptr);
      EXPECT_EQ(GetThemeFont(ThemeFont::kSystem).name, family);
      return GetFNum(family);
    };
    unsetenv("QZ_DISPLAY");
    // "BB" is added before "Aa" here. The number in files must go to "Aa" all the same, whose name
    // comes first.
    const int16_t second = systemFont("DejaVu Sans MoBB"), first = systemFont("DejaVu Sans MoAa");
    EXPECT_NE(first, 0);
    EXPECT_NE(second, 0);
    EXPECT_NE(first, second);
    EXPECT_EQ(StoredFontNumber(first), StoredFontNumber(second));
    EXPECT_EQ(FontOfStoredNumber(StoredFontNumber(second)), first);
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(Fonts, StandForRoles) {
  const GWorld port = NewGWorld(32, {0, 0, 1, 1});
  SetPort(port.get());
  auto width = [](const char* font) {
    TextFont(GetFNum(font));
    return TextWidth("iW");
  };
  for (auto [role, font] :
       {std::pair("Sans", "DejaVu Sans"), {"Serif", "DejaVu Serif"}, {"Monospace", "DejaVu Sans Mono"}})
    EXPECT_EQ(width(role), width(font)) << role;
  // Without this, the comparisons above would hold even if all roles led to one font.
  EXPECT_NE(width("Serif"), width("Monospace"));
  SetPort(nullptr);
}

TEST(Fonts, FollowTheDisplay) {
  const Ended ended = InChild([] {
    constexpr char kRole[] =
        "<fontconfig><match><test name='family'><string>system-ui</string></test>"
        "<edit name='family' mode='prepend'><string>DejaVu Serif</string></edit></match></fontconfig>";
    FcConfigParseAndLoadFromMemory(FcConfigGetCurrent(), reinterpret_cast<const FcChar8*>(kRole), true);
    unsetenv("QZ_DISPLAY");
    TextSize(20);
    auto widths = [](int16_t font) {
      TextFont(font);
      TextLayout layout;
      layout.SetText(u"Willow");
      layout.SetRunStyle({0, 6}, {.font = font, .size = IntToFixed(20)});
      // Measured by TextWidth and by a layout, as both must follow the display.
      return std::pair(TextWidth("Willow"), layout.GetTypographicBounds({0, 6}).after);
    };
    SetDisplay(NewMemoryDisplay(100, 100));
    EXPECT_EQ(widths(kSystemFont), widths(GetFNum("DejaVu Sans")));
    SetDisplay(nullptr);
    // The same text in the same style has just been measured. This fails if a cache goes by
    // kSystemFont instead of the number of the family behind it.
    EXPECT_EQ(widths(kSystemFont), widths(GetFNum("DejaVu Serif")));
    EXPECT_NE(widths(kSystemFont), widths(GetFNum("DejaVu Sans")));
  });
  EXPECT_EQ(ended.status, 0) << ended.errors;
}

TEST(Fonts, HaveTheLettersOfEachScript) {
  for (std::u16string_view text :
       {u"Hello", u"Καλημέρα", u"Доброе", u"שלום", u"صباح", u"早上好", u"おはよう", u"안녕하세요"}) {
    const TextLayout::Run style{{0, static_cast<uint32_t>(text.size())}, {}};
    // Glyph 0 is a font's sign for a missing character; the shaping puts it in where Pango finds
    // no font that has the letter.
    for (const GlyphRun& run : ShapeText(text, {&style, 1})->runs)
      for (const cairo_glyph_t& glyph : run.glyphs) EXPECT_NE(glyph.index, 0u) << "from " << std::hex << int{text[0]};
  }
}

TEST(Fonts, AreMissedOnlyByWhatWrites) {
  TestFolder folder;
  const std::string none = folder.Write("none", "<fontconfig></fontconfig>");
  const Ended ended = InChild([&] {
    // This configuration names no folders, so fontconfig has no fonts after it starts again.
    setenv("FONTCONFIG_FILE", none.c_str(), 1);
    FcInitReinitialize();
    GWorld world = NewGWorld(32, {0, 0, 10, 10});
    SetPort(world.get());
    // Drawing without text must work without fonts; the process may end no earlier than at the
    // measuring below.
    FillRect({0, 0, 5, 5});
    puts("drawn");
    TextLayout layout;
    layout.SetText(u"new");
    layout.GetTypographicBounds({0, 3});
  });
  EXPECT_EQ(ended.status, 1);
  EXPECT_EQ(ended.output, "drawn\n");
  EXPECT_EQ(ended.errors,
            "This program writes text, but no font is installed. The package fonts-dejavu-core has one.\n");
}

TEST(ATSFontGetTable, ReadsTheFontFile) {
  const int16_t font = GetFNum("DejaVu Sans");
  char version[5] = "....";
  // The whole size comes back, 54 bytes, although there is room for 4.
  EXPECT_EQ(ATSFontGetTable(font, "head"_type, version, 4), 54u);
  EXPECT_EQ(std::string(version, 4), std::string("\0\1\0\0", 4));
  EXPECT_EQ(ATSFontGetTable(font, "none"_type, nullptr, 0), 0u);
  // Geneva has a substitute here, but its table must not be given out as Geneva's.
  EXPECT_EQ(ATSFontGetTable(GetFNum("Geneva"), "head"_type, nullptr, 0), 0u);
}
}  // namespace
}  // namespace qz
