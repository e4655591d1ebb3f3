/*
 * Checks the atsu text calls from outside, by their return codes and by what they leave in
 * variables, byte blocks or pixels. Drawing tests share a fixture with a white offscreen world as
 * the current port; a helper there reads back where ink landed and wipes it, so one test can draw
 * many times in a row. Tests that draw through a pane's native handle point that pane at the same
 * world. Conversion tests work on byte blocks instead and compare text and style entries, in part
 * by a round trip. Objects from the C-style calls go into owning pointers, so a failed assertion
 * that leaves a test early still frees them.
 */
#include "qzruntime/text/atsuText.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>

#include "graphics/Graphics.h"
#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "strings/KOVAstring.h"
#include "text/StyleData.h"

namespace qz {
namespace {
// One deleter serves four kinds of object: the pointer's type picks the overload, and with it the
// matching dispose call.
struct Dispose {
  void operator()(atsuStyle* style) const { atsuDisposeStyle(style); }
  void operator()(atsuTextLayout* layout) const { atsuDisposeTextLayout(layout); }
  void operator()(atsuHandle* handle) const { atsuDisposeHandle(handle); }
  void operator()(atsuMenu* menu) const { atsuDisposeMenu(menu); }
};
using Style = std::unique_ptr<atsuStyle, Dispose>;
using Layout = std::unique_ptr<atsuTextLayout, Dispose>;
using Block = std::unique_ptr<atsuHandle, Dispose>;

// Hands out the view's own memory under another type, without a copy, so the characters must stay
// alive while the pointer is in use.
const uint16_t* Units(std::u16string_view text) { return reinterpret_cast<const uint16_t*>(text.data()); }
Layout NewLayout(std::u16string_view text, atsuStyle* style = nullptr) {
  return Layout(atsuNewTextLayout(Units(text), 0, static_cast<uint32_t>(text.size()), style));
}

// Where something was drawn: "left,top-right,bottom", in steps of ten points.
class AtsuDrawing : public testing::Test {
 protected:
  AtsuDrawing() { SetPort(world_.get()); }
  // Finds the smallest box around all pixels that are not white, then erases the world so that the
  // next call sees only new ink. The result is empty when nothing was drawn, and a test that
  // expects nothing relies on that.
  std::string Drawn() {
    const PixMap pixels = GetGWorldPixMap(world_.get());
    // The box starts inside out, so the first inked pixel sets all four sides; right stays 0 if
    // there is none.
    int left = 999, top = 999, right = 0, bottom = 0;
    // A pixel takes four bytes, hence rowBytes / 4 to step down a row, and the mask leaves the top
    // byte out of the comparison with white.
    for (int v = 0; v < 300; ++v)
      for (int h = 0; h < 300; ++h)
        if ((pixels.baseAddr[v * pixels.rowBytes / 4 + h] & 0xFFFFFF) != 0xFFFFFF)
          left = std::min(left, h), top = std::min(top, v), right = std::max(right, h), bottom = std::max(bottom, v);
    // EraseRect works on the current port, so a test that has switched ports must set the world
    // again before it calls Drawn.
    EraseRect({0, 0, 300, 300});
    // Rounds to the nearest ten: 148 gives 15 and 102 gives 10. This leaves room for small
    // differences in how glyph edges are drawn.
    auto step = [](int place) { return std::to_string((place + 5) / 10); };
    return right ? step(left) + "," + step(top) + "-" + step(right) + "," + step(bottom) : "";
  }

  // Depth and size must agree with the four-byte pixels and the limit of 300 in Drawn.
  GWorld world_ = NewGWorld(32, {0, 0, 300, 300});
};

TEST(AtsuAttributes, KnowTheirSizes) {
  const Style style(atsuNewStyle());
  // The 7 is a marker: reading an attribute that was never set reports success, so only the
  // untouched variable shows that nothing was written.
  int32_t size = 7;
  EXPECT_EQ(atsuGetOneAttribute(style.get(), kATSUSizeTag, 4, &size), 0);
  EXPECT_EQ(size, 7) << "never set: the variable stays";
  // Sizes are 16.16 fixed point, so 18 points are 18 << 16. The tag takes exactly four bytes;
  // reading two or setting a short is refused.
  EXPECT_EQ(atsuSetFixedAttribute(style.get(), 18 << 16, kATSUSizeTag), 0);
  EXPECT_EQ(atsuGetOneAttribute(style.get(), kATSUSizeTag, 2, &size), kATSUInvalidSize);
  EXPECT_EQ(atsuGetOneAttribute(style.get(), kATSUSizeTag, 4, &size), 0);
  EXPECT_EQ(size, 18 << 16);
  EXPECT_EQ(atsuSetShortAttribute(style.get(), 18, kATSUSizeTag), kATSUInvalidSize);
  EXPECT_EQ(atsuSetIntAttribute(style.get(), 1, kATSULineWidthTag), kATSUInvalidTag) << "it belongs to layouts";
  EXPECT_EQ(atsuSetIntAttribute(nullptr, 1, kATSUFontTag), kATSUParameterError);
  // The attribute's value is the pointer itself, not the int it points to, so it is read back with
  // the size of a pointer.
  void *own = nullptr, *const pointer = &size;
  EXPECT_EQ(atsuSetPtrAttribute(style.get(), pointer, 70000), 0);
  EXPECT_EQ(atsuGetOneAttribute(style.get(), 70000, sizeof own, &own), 0);
  EXPECT_EQ(own, pointer);

  uint8_t face = 9;
  EXPECT_EQ(atsuGetQDStyleBits(style.get(), &face), 0);
  EXPECT_EQ(face, 0);
  // 0xFF comes back as 0x67, which means that 0x08, 0x10 and also 0x80 are gone.
  EXPECT_EQ(atsuSetQDStyleBits(style.get(), 0xFF), 0);
  EXPECT_EQ(atsuGetQDStyleBits(style.get(), &face), 0);
  EXPECT_EQ(face, 0x67) << "outline and shadow are dropped";

  const Layout layout = NewLayout(u"some words", style.get());
  int32_t ascent = 1, descent = 2;
  // The layout gets 30 and 10 for all its lines, then the line at offset 5 gets an ascent of 50. A
  // value not set for the line falls back to the layout's.
  EXPECT_EQ(atsuSetLayoutLineSpan(layout.get(), 30, 10), 0);
  EXPECT_EQ(atsuSetFixedLineControl(layout.get(), 5, 50, kATSULineAscentTag), 0);
  EXPECT_EQ(atsuGetLineSpan(layout.get(), 5, &ascent, &descent), 0);
  EXPECT_EQ(ascent, 50);
  EXPECT_EQ(descent, 10) << "the layout's";
  EXPECT_EQ(atsuGetLineSpan(layout.get(), 0, &ascent, nullptr), kATSUParameterError);
  EXPECT_EQ(ascent, 30);
}

TEST_F(AtsuDrawing, TakeStylesFromThePort) {
  TextFont(GetFNum("DejaVu Sans"));
  // Size 0 stands for the default and arrives in the style as 12 points.
  TextSize(0);
  TextFace(kBold | kUnderline);
  RGBForeColor({0xFFFF, 0, 0x1234});
  const Style style(atsuNewStyle());
  // Port 0 means the current one. Bold is not kept as a style bit but goes into the choice of the
  // font, so the name found below ends in Bold and just the underline is left in the face.
  ASSERT_EQ(atsuSetStyleFromGrafPtr(style.get(), 0, 1), 0);
  uint8_t face = 0;
  uint32_t font = 0;
  int32_t size = 0;
  RGBColor color{};
  atsuGetQDStyleBits(style.get(), &face);
  atsuGetOneAttribute(style.get(), kATSUFontTag, sizeof font, &font);
  atsuGetOneAttribute(style.get(), kATSUSizeTag, sizeof size, &size);
  atsuGetOneAttribute(style.get(), kATSUColorTag, sizeof color, &color);
  EXPECT_EQ(face, kUnderline) << "the font is bold by itself";
  EXPECT_EQ(size, 12 << 16);
  EXPECT_EQ(color.blue, 0x1234);
  // Going in, -1 accepts any value; coming out, the variables hold what was found. The name is
  // measured by length, not by a closing zero.
  int32_t platform = -1, script = -1, language = -1;
  uint32_t length = 0, index = 0;
  char name[40] = "";
  ASSERT_EQ(atsuFindBestFontName(font, 4, &platform, &script, &language, sizeof name, name, &length, &index), 0);
  EXPECT_EQ(std::string(name, length), "DejaVu Sans Bold");
  EXPECT_EQ(platform, 1);
  // Script still holds the value from the call before, so resetting platform alone makes a request
  // that contradicts itself.
  platform = -1;
  EXPECT_EQ(atsuFindBestFontName(font, 4, &platform, &script, &language, 0, nullptr, nullptr, &index),
            kATSUParameterError)
      << "a script without a platform";
  // Both are open again, so the altered font number is the one thing left to fail.
  platform = script = -1;
  EXPECT_EQ(atsuFindBestFontName(font | 0x7F0000, 4, &platform, &script, &language, 0, nullptr, nullptr, &index),
            kATSUInvalidFont)
      << "the family has no such font";
  EXPECT_EQ(atsuSetStyleFromGrafPtr(style.get(), 12345, 1), kATSUParameterError);
}

TEST_F(AtsuDrawing, FillBoxes) {
  TextFont(GetFNum("DejaVu Sans"));
  TextSize(20);
  const std::u16string words = u"XXXXXXX XXXXXXX XXXXX", kanji(12, u'\u65E5');
  // The sides are top, left, bottom, right: the box spans 50 to 200 across and is 150 wide.
  const atsuRect box{100, 50, 200, 200};
  // An X advances 14 points here, so seven take 98 and two words do not fit in 150: three lines.
  // Flush left they end at 148, flush right they start at 102, centred at 76. Factor 1 << 30 is a
  // full 1.0 and stretches "XXX XXX" to the right edge at 200. In the next case "\r\n" counts as
  // one break, which gives four lines, one of them empty. The kanji run downwards, five to a
  // column 100 high, in three columns from the right edge.
  struct {
    // A reference may bind to the temporary strings below because brace initialization of an
    // aggregate keeps them alive as long as cases; a constructor or a vector would leave it
    // dangling.
    const std::u16string& text;
    int justification, factor, orientation;
    const char* drawn;
  } cases[] = {{words, -2, 0, 0, "5,11-15,17"},
               {words, -1, 0, 0, "10,11-20,17"},
               {words, 1, 0, 0, "8,11-17,17"},
               {words, 0, 0, 0, "5,11-15,17"},
               {u"XXX XXX XXXXXXXXX", -2, 1 << 30, 0, "5,11-20,14"},
               {u"XXX\r\r\nXXX\u2028XXXXXXXXX\r", -2, 0, 0, "5,11-18,19"},
               {kanji, -2, 0, 1, "13,10-19,19"}};
  for (auto& c : cases) {
    EXPECT_EQ(atsuTextBox(Units(c.text), static_cast<uint32_t>(c.text.size()), &box,
                          static_cast<int16_t>(c.justification), c.factor, static_cast<int16_t>(c.orientation), 1),
              0);
    EXPECT_EQ(Drawn(), c.drawn) << c.justification << " " << c.factor << " " << c.orientation;
  }
  // Rotated text and a missing box both count as success but leave no ink. One look at the pixels
  // afterwards covers both calls.
  const Layout layout = NewLayout(words);
  atsuSetFixedLayoutControl(layout.get(), 45 << 16, kATSULineRotationTag);
  EXPECT_EQ(atsuDrawTextInBox(layout.get(), &box), 0);
  EXPECT_EQ(atsuDrawTextInBox(layout.get(), nullptr), 0);
  EXPECT_EQ(Drawn(), "");

  // Offset 8 with length 7 is the second word. Drawing moves the pen along the baseline by the
  // text's advance, 7 times 14, and leaves its height alone.
  MoveTo(30, 50);
  EXPECT_EQ(atsuDrawText(Units(words), 8, 7), 0);
  int16_t h, v;
  atsuGetPen(&h, &v);
  EXPECT_EQ(v, 50);
  EXPECT_EQ(h, 30 + 7 * 14) << "where the text ends";
}

// A pane that draws into the given world and can be hidden by a flag. It borrows the world, which
// must outlive it, and resetting its surface leaves no current port.
struct HidingPane : Pane {
  explicit HidingPane(GWorld& on) : Pane({0, 0, 300, 300}), world(on) {}
  bool IsShown() const override { return isShown; }
  void EstablishDrawingSurface() override { SetPort(world.get()); }
  void ResetDrawingSurface() override { SetPort(nullptr); }
  GWorld& world;
  bool isShown = true;
};

TEST_F(AtsuDrawing, ShowNothingWhereThePaneIsHidden) {
  HidingPane pane(world_);
  Graphics graphics(&pane);
  for (const bool isShown : {true, false}) {
    pane.isShown = isShown;
    EXPECT_EQ(atsuSetPort(graphics.GetNativeHandle(), 30, 50), 0);
    EXPECT_EQ(atsuDrawText(Units(u"XXXXXXX"), 0, 7), 0);
    // The handle may have changed the current port, and Drawn can erase the world only while it is
    // current.
    SetPort(world_.get());
    EXPECT_EQ(Drawn().empty(), !isShown);
  }
}

TEST_F(AtsuDrawing, PutATextAtAPlace) {
  HidingPane pane(world_);
  Graphics graphics(&pane);
  const int32_t port = graphics.GetNativeHandle();
  const Style style(atsuNewStyle());
  EXPECT_EQ(SetATSUIStyleFromPort(port, style.get()), 0);
  // Comes after the style was taken from the port, which would otherwise overwrite the size.
  atsuSetFixedAttribute(style.get(), 40 << 16, kATSUSizeTag);
  const std::u16string text = u"IIHH";
  // A length of zero is a success that draws nothing, not a request for the whole text.
  EXPECT_EQ(RenderUniChars(Units(text), 0, port, nullptr, style.get(), 50, 100), 0);
  EXPECT_EQ(Drawn(), "");
  EXPECT_EQ(RenderUniChars(Units(text), 4, port, nullptr, style.get(), 50, 100), 0);
  // The right edge depends on the port's font, so it is left open here and the whole string serves
  // as the measure for RenderLayout below. The bottom at 100 shows that y is the baseline.
  const std::string whole = Drawn();
  EXPECT_TRUE(whole.starts_with("5,7-") && whole.ends_with(",10")) << whole;
  EXPECT_EQ(RenderUniChars(Units(text), 4, port, nullptr, nullptr, 50, 100), kATSUParameterError);

  // A null layout is created by the first call; the second gives the existing one new text and
  // style. The owner is made after both, since each call receives the pointer's address.
  atsuTextLayout* layout = nullptr;
  EXPECT_EQ(SetLayoutTextAndStyle(&layout, Units(u"i"), 1, style.get()), 0);
  EXPECT_EQ(SetLayoutTextAndStyle(&layout, Units(text), 4, style.get()), 0);
  const Layout owner(layout);
  // ~0u as start means the beginning of the text, and as length everything up to its end.
  EXPECT_EQ(RenderLayout(layout, ~0u, ~0u, port, nullptr, 50, 100), 0);
  EXPECT_EQ(Drawn(), whole);
  int32_t all = 0, first = 0, last = 0, ascent = 0;
  EXPECT_EQ(GetTypographicBounds(layout, ~0u, ~0u, nullptr, &all, &ascent, nullptr), 0);
  EXPECT_EQ(GetTypographicBounds(layout, 0, 2, nullptr, &first, nullptr, nullptr), 0);
  EXPECT_EQ(GetTypographicBounds(layout, 2, ~0u, nullptr, &last, nullptr, nullptr), 0);
  // Bounds are 16.16 fixed, so the two halves may differ from the whole by up to 4 points. "II"
  // must be narrower than "HH", which shows that the range is honoured.
  EXPECT_NEAR(all, first + last, 4 << 16);
  EXPECT_LT(first, last);
  EXPECT_GT(ascent, 30 << 16);
}

TEST(AtsuBytes, BecomeUnits) {
  uint16_t* buffer = nullptr;
  int32_t room = 0;
  // The buffer starts as null and is allocated by the call. Room counts units, not bytes: 600
  // units already need 1200 bytes. The next 700 still fit in 1024, so the same memory is used
  // again.
  EXPECT_EQ(StuffUniChars(std::string(600, 'x').c_str(), 600, &buffer, &room, kASCII), 600);
  EXPECT_EQ(room, 1024);
  const uint16_t* before = buffer;
  EXPECT_EQ(StuffUniChars(std::string(700, 'x').c_str(), 700, &buffer, &room, ~0u), 700);
  EXPECT_EQ(buffer, before);
  EXPECT_EQ(StuffUniChars("x", 1, &buffer, &room, 0x7777), kTextNotConverted);
  // The caller owns the buffer and releases it with free.
  free(buffer);

  struct {
    std::string bytes;
    uint32_t encoding;
    const char* text;
  } cases[] = {{"\021A\t\x01", kMacRoman, "\u2318A\t\u2401"},
               {"Stra\u00DFe\xE2\x82", kUTF8, "Stra\u00DFe"},
               {"\xEF\xBF\xBD", kUTF8, "\uFFFD"},
               {"", kUTF8, ""}};
  for (auto& c : cases) {
    // The two leading underscores must not show up in the result, which proves that the start
    // offset of 2 is respected.
    const std::string all = "__" + c.bytes;
    EXPECT_EQ(string::Adopt(TextToCFStr(all.c_str(), 2, static_cast<int32_t>(c.bytes.size()), c.encoding)).Bytes(),
              c.text);
  }
}

TEST_F(AtsuDrawing, ClonePartsOfLayouts) {
  const std::u16string words = u"one two three four five six";
  const Style bold(atsuNewStyle());
  const Layout layout = NewLayout(words);
  atsuSetQDStyleBits(bold.get(), kBold);
  atsuSetRunStyle(layout.get(), 4, 3, bold.get());
  const atsuRect narrow{0, 0, 100, 70};
  // Drawing in a box 70 wide breaks the text into lines, and the layout keeps the breaks. Without
  // this step the cases that ask for whole lines would have none to widen to.
  atsuDrawTextInBox(layout.get(), &narrow);
  struct {
    int32_t offset, length;
    uint8_t wholeLines;
    uint32_t start, size;
  } cases[] = {{-1, -1, 0, 0, 27}, {4, 3, 0, 4, 3}, {20, 100, 0, 20, 7}, {5, 1, 1, 0, 8}, {9, 1, 1, 8, 11}};
  for (auto& c : cases) {
    atsuTextLayout* made = nullptr;
    EXPECT_EQ(atsuCloneTextLayout(layout.get(), c.offset, c.length, c.wholeLines, &made), 0);
    const Layout clone(made);
    uint32_t start = 0, size = 0;
    atsuGetTextLocation(made, &start, &size);
    EXPECT_EQ(start, c.start) << c.offset;
    EXPECT_EQ(size, c.size) << c.offset;
  }
}

TEST(AtsuLayouts, MeasureRotatedText) {
  const Layout layout = NewLayout(u"measured");
  atsuPoint upright[4], turned[4];
  auto measure = [&](int degrees, atsuPoint* to) {
    atsuSetFixedLayoutControl(layout.get(), degrees * 65536, kATSULineRotationTag);
    EXPECT_EQ(atsuMeasureRotatedTextImage(layout.get(), 0, 8, 100 << 16, 50 << 16, to, to + 1, to + 2, to + 3), 0);
  };
  measure(0, upright);
  EXPECT_EQ(upright[0].x, 100 << 16);
  EXPECT_LT(upright[0].y, 50 << 16);
  const int width = upright[1].x - upright[0].x, height = upright[3].y - upright[0].y;
  // After a quarter turn the corners are named by their place on the page, not in the text: from
  // corner 0 to 1 is now the old height, from 0 to 3 the old width.
  measure(-90, turned);
  EXPECT_EQ(turned[0].y, 50 << 16) << "it runs down";
  EXPECT_EQ(turned[3].y - turned[0].y, width);
  EXPECT_EQ(turned[1].x - turned[0].x, height);
  // At a slant the edge from corner 0 to 1 follows the text again, so its length is the old width,
  // give or take one point. Smaller y is higher up.
  measure(30, turned);
  EXPECT_LT(turned[1].y, turned[0].y) << "it rises";
  EXPECT_NEAR(std::hypot(turned[1].x - turned[0].x, turned[1].y - turned[0].y), width, 65536);
}

struct Converted {
  std::string text;
  std::vector<StyleScrapEntry> entries;
  int32_t status;
};
// Runs one conversion and copies the results out before the blocks are disposed of. Block sizes
// are in bytes, hence twice the number of units, and the outputs start empty because the
// conversion sizes them.
Converted ToScrap(std::u16string_view text, const std::string& runs) {
  const Block from(atsuNewHandle(text.data(), static_cast<uint32_t>(text.size() * 2))),
      styles(atsuNewHandle(runs.data(), static_cast<uint32_t>(runs.size()))), to(atsuNewHandle(nullptr, 0)),
      scrap(atsuNewHandle(nullptr, 0));
  const int32_t status = ATSUConvertToTEStyledText(from.get(), styles.get(), to.get(), scrap.get());
  auto bytes = [](const Block& block) {
    return std::string(static_cast<const char*>(atsuGetHandleBytes(block.get())), atsuGetHandleSize(block.get()));
  };
  return {bytes(to), ReadStyleScrap(bytes(scrap)), status};
}

TEST(AtsuStyleData, FollowsScripts) {
  const TextStyle style{GetFNum("Monaco"), kBold | kExtend, IntToFixed(18), {0xFFFF, 0, 0}};
  // One run covers all five units, yet two entries come out: the text is split where the font has
  // to change, and the second part keeps the face and size.
  const FlatStyleRun runs[] = {{5, style}};
  const Converted mixed = ToScrap(u"abc\u3042\u3044", FlattenStyleRuns(runs));
  EXPECT_EQ(mixed.status, 0);
  EXPECT_EQ(mixed.text, "abc\x82\xA0\x82\xA2");
  ASSERT_EQ(mixed.entries.size(), 2u);
  EXPECT_EQ(GetFontName(mixed.entries[0].style.font), "Monaco");
  EXPECT_EQ(GetFontName(mixed.entries[1].style.font), "Osaka") << "Monaco has no Japanese";
  EXPECT_EQ(mixed.entries[1].start, 3);
  EXPECT_EQ(mixed.entries[1].style.face, style.face);
  EXPECT_EQ(mixed.entries[1].style.size, style.size);
  EXPECT_GT(mixed.entries[0].height, mixed.entries[0].ascent);
  EXPECT_EQ(ToScrap(u"ab", "").entries.size(), 1u) << "plain, without runs";
  // The surrogate pair becomes one question mark and the lone surrogate another. The expected
  // literal is in two pieces because the "a" would otherwise be read as part of the hex escape.
  EXPECT_EQ(ToScrap(u"e\u0301a\U0001F600\xD800", "").text,
            "\x8E"
            "a??")
      << "an accent of its own joins its letter";
  EXPECT_EQ(ToScrap(u"\u1112\u1161\u11AB\u1100\u1173\u11AF", "").text, "\xC7\xD1\xB1\xDB") << "and so does Korean";
}

TEST(AtsuStyleData, ComesBackInEveryScript) {
  const std::u16string text =
      u"Gr\u00FC\u00DFe \u017B\u00F3\u0142w \u041F\u0440\u0438\u0432\u0435\u0442 \u03BA\u03B1\u03BB\u03AE "
      u"\u05E9\u05DC\u05D5\u05DD "
      u"\u0645\u0631\u062D\u0628\u0627 \u0E2A\u0E27\u0E31\u0E2A\u0E14\u0E35 \u65E5\u672C \uD55C\uAE00 \u8BF4";
  // The first run ends after nine units, in the middle of the second word, so a style change falls
  // where the script does not change. The second claims more text than there is and is cut at the
  // end.
  const FlatStyleRun runs[] = {{9, {.size = IntToFixed(10)}}, {999, {.face = kItalic, .size = IntToFixed(20)}}};
  const std::string styles = FlattenStyleRuns(runs);
  const Block from(atsuNewHandle(text.data(), static_cast<uint32_t>(text.size() * 2))),
      flat(atsuNewHandle(styles.data(), static_cast<uint32_t>(styles.size()))), plain(atsuNewHandle(nullptr, 0)),
      scrap(atsuNewHandle(nullptr, 0)), back(atsuNewHandle(nullptr, 0)), flatBack(atsuNewHandle(nullptr, 0));
  ASSERT_EQ(ATSUConvertToTEStyledText(from.get(), flat.get(), plain.get(), scrap.get()), 0);
  ASSERT_EQ(ATSUConvertFromTEStyledText(plain.get(), scrap.get(), back.get(), flatBack.get()), 0);
  EXPECT_EQ(
      std::u16string(static_cast<const char16_t*>(atsuGetHandleBytes(back.get())), atsuGetHandleSize(back.get()) / 2),
      text);
  const auto found = UnflattenStyleRuns(
      {static_cast<const char*>(atsuGetHandleBytes(flatBack.get())), atsuGetHandleSize(flatBack.get())}, 999);
  uint32_t at = 0;
  // Styles are checked by offset, not by number of runs, so it does not matter if the scripts
  // split a run into several.
  for (const FlatStyleRun& run : found) {
    EXPECT_EQ(run.style.face, at < 9 ? 0 : kItalic) << at;
    EXPECT_EQ(run.style.size, IntToFixed(at < 9 ? 10 : 20)) << at;
    at += run.length;
  }
  EXPECT_EQ(at, text.size());

  // The blocks are used a second time: a conversion replaces what they hold instead of adding to
  // it.
  ASSERT_EQ(ATSUConvertToTEStyledText(from.get(), nullptr, plain.get(), nullptr), 0);
  ASSERT_EQ(ATSUConvertFromTEStyledText(plain.get(), nullptr, back.get(), flatBack.get()), 0);
  EXPECT_EQ(atsuGetHandleSize(back.get()), text.size() * 2) << "through UTF-8";
  EXPECT_EQ(ATSUConvertFromTEStyledText(plain.get(), nullptr, back.get(), nullptr), kATSUParameterError);
  EXPECT_EQ(ATSUConvertToTEStyledText(nullptr, nullptr, plain.get(), nullptr), kATSUParameterError);
}

TEST(AtsuStyleData, SaysWhatHasNoRoom) {
  // Text beyond the limit is cut, not refused: the status reports it and the first 32000 bytes are
  // still delivered.
  const Converted longText = ToScrap(std::u16string(40000, u'x'), "");
  EXPECT_EQ(longText.status, kATSUTextTooLong);
  EXPECT_EQ(longText.text.size(), 32000u);
  // The runs are all alike but are not merged, so each needs its own entry. When the entries run
  // out at 1600, the text stops at the same place and no character is left without a style.
  const std::vector<FlatStyleRun> runs(2000, {1, {}});
  const Converted colorful = ToScrap(std::u16string(2000, u'x'), FlattenStyleRuns(runs));
  EXPECT_EQ(colorful.status, kATSUTextTooLong);
  EXPECT_EQ(colorful.entries.size(), 1600u);
  EXPECT_EQ(colorful.text.size(), 1600u);
}

TEST(AtsuFontMenu, LeadsToFonts) {
  const std::unique_ptr<atsuMenu, Dispose> menu(atsuNewMenu(5, "Font"));
  int16_t submenus = 0;
  atsuHandle* cookie = nullptr;
  // Submenu numbers start at 100, and the cookie is what later turns a menu and item back into a
  // font.
  ASSERT_EQ(atsuAppendFontMenu(menu.get(), 100, &submenus, &cookie), 0);
  auto text = [&](int16_t id, int16_t item) {
    return std::string(string::Adopt(atsuGetMenuItemText(menu.get(), id, item)).Bytes());
  };
  EXPECT_GT(submenus, 0);
  int16_t found = 0;
  for (int16_t item = 1; item <= atsuCountMenuItems(menu.get(), 5); ++item) {
    const int16_t submenu = atsuGetSubmenuID(menu.get(), item);
    // An item of the main menu either opens a submenu or stands for a font itself, never both or
    // neither.
    EXPECT_EQ(submenu == 0, atsuGetFontForFontMenuItem(5, item, cookie, nullptr) != 0) << text(5, item);
    if (text(5, item) == "DejaVu Serif") found = submenu;
  }
  ASSERT_GE(found, 100);
  std::string styles;
  for (int16_t item = 1; item <= atsuCountMenuItems(menu.get(), found); ++item) {
    int16_t instance = 0;
    const uint32_t font = atsuGetFontForFontMenuItem(found, item, cookie, &instance);
    EXPECT_EQ(instance, 32767);
    const Style style(atsuNewStyle());
    uint32_t back = 0;
    // Font and instance from the menu must fit a style as they are and come back unchanged.
    EXPECT_EQ(atsuSetStyleFontInstance(style.get(), font, instance), 0);
    EXPECT_EQ(atsuGetStyleFontInstance(style.get(), &back, &instance), 0);
    EXPECT_EQ(back, font);
    styles += text(found, item) + ".";
  }
  EXPECT_EQ(styles, "Bold.Bold Italic.Book.Italic.");
  // The submenu has four items, so item 9 finds no font and gives 0.
  EXPECT_EQ(atsuGetFontForFontMenuItem(found, 9, cookie, nullptr), 0u);
  // Lookups need the cookie, so it goes last; disposing of null is a success too.
  EXPECT_EQ(atsuDisposeFontMenuLookupCookie(cookie), 0);
  EXPECT_EQ(atsuDisposeFontMenuLookupCookie(nullptr), 0);
}
}  // namespace
}  // namespace qz
