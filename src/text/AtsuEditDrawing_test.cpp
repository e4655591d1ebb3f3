/*
 * Checks an editable text field by the pixels it leaves in an off-screen port and by the positions
 * it reports. The fixture joins a 32-bit port with an engine and reduces the picture to one
 * number, so that two ways of reaching the same state can be compared. The central comparison
 * draws a change through DrawChanges, keeps the number, calls a complete Draw and takes the number
 * again. Other tests take a picture while the layout is partly a guess, run Idle until NextIdle
 * stops returning zero, and look again. Idle can put a caret into the port, so HideCaret comes
 * before such comparisons. Random steps use fixed seeds, so a failing round can be repeated.
 */
#include <cairo.h>
#include <gtest/gtest.h>

#include <random>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDraw.h"
#include "text/AtsuEdit.h"

namespace qz {
namespace {
// Top, left, bottom, right: 300 rows high and 400 columns wide. In the port of 320 by 440 that
// leaves a margin of 10 rows and 20 columns on each side.
constexpr Rect kView{10, 20, 310, 420};

// A port with an engine that draws into it. QZ_PICTURES=folder leaves the pictures there.
class DrawnEdits : public testing::Test {
 protected:
  // Both members exist before this body runs. The port is made current first because the engine
  // draws into the current port. An end of -1 in SetFont means up to the end of the text.
  DrawnEdits() {
    SetPort(world.get());
    e.SetBounds(kView);
    e.SetWrapWidth(AtsuEdit::kWrapToBounds);
    e.SetFont(string("DejaVu Sans"), 0, -1);
    e.SetFocus(true);
  }
  // The body runs before the members are destroyed, so the port is no longer the current one when
  // world goes away.
  ~DrawnEdits() override { SetPort(nullptr); }
  // Gives one row of the port as 32-bit pixels without copying: the view is valid only while world
  // lives, and later drawing shows through it. Rows lie rowBytes / 4 pixels apart, which may be
  // more than the width, so the length comes from bounds. v isn't checked and has to be within 0
  // to 319.
  std::u32string_view Row(int v) {
    const PixMap map = GetGWorldPixMap(world.get());
    return {reinterpret_cast<const char32_t*>(map.baseAddr) + v * (map.rowBytes / 4),
            static_cast<size_t>(map.bounds.right - map.bounds.left)};
  }
  // The caret goes first, so that it is neither in the picture nor left behind when the text under
  // it moves. Drawing is then limited to the part of the old clip that FindChanges reports, so a
  // change it fails to report stays visible as stale pixels. The old clip is put back for the next
  // complete Draw.
  void DrawChanges() {  // as a pane does after a key
    const Region clip = GetClip();
    e.HideCaret();
    SetClip(SectRgn(clip, e.FindChanges()));
    e.Draw();
    SetClip(clip);
  }
  // A number that stands for the picture.
  uint64_t Pixels() {
    // Each step is an exclusive or and a multiplication by an odd number modulo 2^64, both of
    // which can be undone, so pictures that differ in a single pixel get different numbers. The
    // order of the pixels counts too. The mask leaves out the top byte, which holds no colour.
    uint64_t sum = 0;
    for (int v = 0; v < 320; ++v)
      for (char32_t pixel : Row(v)) sum = (sum ^ (pixel & 0xFFFFFF)) * 0x100000001B3;
    return sum;
  }
  // Looks for exact matches of the lower 24 bits, so the blended edges of letters don't count as
  // their text colour.
  int64_t Count(uint32_t color) {  // of pixels
    int64_t count = 0;
    for (int v = 0; v < 320; ++v)
      for (char32_t pixel : Row(v)) count += (pixel & 0xFFFFFF) == color;
    return count;
  }
  void Save(const char* name) {
    const char* folder = getenv("QZ_PICTURES");
    if (!folder) return;
    const PixMap map = GetGWorldPixMap(world.get());
    // The surface borrows the port's memory instead of copying it, so it has to be destroyed while
    // the port still exists. A status of 0 is cairo's success.
    cairo_surface_t* surface = cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(map.baseAddr), CAIRO_FORMAT_RGB24, map.bounds.right - map.bounds.left,
        map.bounds.bottom - map.bounds.top, map.rowBytes);
    EXPECT_EQ(cairo_surface_write_to_png(surface, (std::string(folder) + "/" + name + ".png").c_str()), 0);
    cairo_surface_destroy(surface);
  }
  // Declared before the engine, so it is built first and destroyed last.
  GWorld world = NewGWorld(32, {0, 0, 320, 440});
  AtsuEdit e;
};

constexpr char16_t kScripts[] =
    u"Heading\r"
    u"English words that are long enough to need a second line, and עברית between them.\r"
    u"שלום עולם, זה טקסט ארוך שצריך יותר משורה אחת with English inside, כדי לראות.\r"
    u"مرحبا بالعالم، هذا نص عربي.\r"
    u"日本語のテキストは、どこでも改行できます。空白がなくても次の行に続きます。\r"
    u"안녕하세요 세계\r"
    u"Ελληνικά και русский текст 😀 e\u0301\r"
    u"\r"
    u"centred\rat the right";

TEST_F(DrawnEdits, ShowEveryScript) {
  e.InsertUnicodeText(kScripts);
  const auto end = static_cast<int32_t>(e.GetTextLength());
  e.SetIntAttribute(AtsuEdit::kSize, 22, 0, 7);
  e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 0, 7);
  e.SetTextColor({0xC000, 0, 0}, 0, 7);
  e.SetBoolAttribute(AtsuEdit::kUnderline, AtsuEdit::kOn, 24, 30);
  // An empty range aligns the paragraph it stands in. The last paragraph has 12 characters, so end
  // - 15 falls into "centred", which covers end - 20 to end - 13.
  e.SetAlignment(AtsuEdit::Alignment::kRight, end, end);
  e.SetAlignment(AtsuEdit::Alignment::kCenter, end - 15, end - 15);
  e.SetSelection(40, 130);
  e.Draw();
  Save("scripts");
  EXPECT_GT(Count(ToColor(LMGetHiliteRGB())), 5000);
  // Colour channels have 16 bits here and 8 in a pixel: 0xC000 becomes 0xC0.
  EXPECT_GT(Count(0xC00000), 0);
  e.SetFocus(false);
  e.Draw();
  Save("scripts-inactive");
  EXPECT_LT(Count(ToColor(LMGetHiliteRGB())), 3000) << "only an outline";
  e.SetShowInactiveSelection(false);
  e.Draw();
  EXPECT_EQ(Count(ToColor(LMGetHiliteRGB())), 0);

  e.SetPasswordMode(true);
  e.SetFocus(true);
  e.SetSelection(3, 40);
  e.Draw();
  Save("password");
  // Password mode changes only what is drawn; the text itself can still be read.
  EXPECT_EQ(e.GetUnicodeText(0, 7), u"Heading");
  const uint64_t bullets = Pixels();
  e.SetSelection(0, 7);
  // "Chapter" is as long as "Heading" and replaces it, so the number of bullets stays. The
  // selection is put back to 3 to 40 as well, since its highlight is part of the picture that is
  // compared.
  e.InsertUnicodeText(u"Chapter");
  e.SetSelection(3, 40);
  e.Draw();
  EXPECT_EQ(Pixels(), bullets) << "nothing is given away";
}

TEST_F(DrawnEdits, FindTheirCarets) {
  e.InsertUnicodeText(u"Some words that take a few lines of this field, one of which\rends early.\r\rLast");
  for (int32_t width : {AtsuEdit::kWrapToBounds, 120, AtsuEdit::kNoWrap})
    for (uint32_t at = 0; at <= e.GetTextLength(); ++at) {
      e.SetWrapWidth(width);
      const TextPoint point = e.GetCharXY(at);
      // The point lies at the lower part of its line, so two rows above it is surely within that
      // line. Going from position to point and back has to give the same position at each width,
      // also at line breaks and in the empty paragraph.
      ASSERT_EQ(e.CharPosAtXY(point.h, point.v - 2), at) << width;
      const AtsuEdit::Line line = e.GetLine(at);
      ASSERT_TRUE(line.top < point.v && point.v <= line.bottom);
      ASSERT_EQ(e.GetLineOrigin(e.GetLineNumAtCharPos(at)).v, point.v);
    }
  // A point below the text gives the end of the text, and ~0u as a position stands for the end
  // too. The first and the last line have no neighbour beyond them.
  EXPECT_EQ(e.CharPosAtXY(0, 5000), e.GetTextLength());
  EXPECT_FALSE(e.GetLineAbove(e.GetLine(3)));
  EXPECT_FALSE(e.GetLineBelow(e.GetLine(~0u)));
  uint32_t at = 0;
  // FindAdjacentChar returns the position it was given when there is nowhere left to go, which
  // ends the loop. This text is plain Latin, so each step is exactly one unit.
  for (uint32_t next; (next = e.FindAdjacentChar(at, 1)) != at; at = next) ASSERT_EQ(next, at + 1);
  EXPECT_EQ(at, e.GetTextLength());

  // Also between paragraphs of two directions one key goes to each place once, and the other one back.
  for (const char16_t* text : {u"ab\rאב\rגד\r\rcd", u"אב\rab\rcd\rגד", u"ab\rאב", u"אב\rab\r"}) {
    e.DeleteText(0, ~0u);
    e.InsertUnicodeText(text);
    // The sign is a direction on the screen, not in the text: when the first paragraph is Hebrew,
    // moving on from its beginning means going left.
    const int32_t onwards = text[0] == 'a' ? 1 : -1;
    uint32_t place = 0, steps = 0;
    // The limit of 50 steps ends the loop if two places keep leading to each other. The first text
    // has 12 units, so 12 steps have to pass through its 13 places, and each step taken the other
    // way has to lead back.
    for (uint32_t next; steps < 50 && (next = e.FindAdjacentChar(place, onwards)) != place; place = next, ++steps)
      EXPECT_EQ(e.FindAdjacentChar(next, -onwards), place);
    EXPECT_EQ(steps, e.GetTextLength());
  }

  // In an empty paragraph it stands where the text would begin.
  e.DeleteText(0, ~0u);
  // The expected values follow from 3 pixels kept free at each side: 200 - 6 leaves 194, so the
  // caret stands at 3 on the left, 3 + 97 in the centre and 3 + 194 on the right.
  e.SetWrapWidth(200);
  const struct {
    AtsuEdit::Alignment alignment;
    int32_t h;
  } cases[] = {
      {AtsuEdit::Alignment::kLeft, 3}, {AtsuEdit::Alignment::kCenter, 3 + 97}, {AtsuEdit::Alignment::kRight, 3 + 194}};
  for (const auto& c : cases) {
    e.SetAlignment(c.alignment, 0, -1);
    // The second argument chooses the horizontal direction.
    e.SetScrollPosition(0, true);
    EXPECT_EQ(e.GetCharXY(0).h, c.h);
    EXPECT_GT(e.GetPointAtCharPos(0).bottom, e.GetPointAtCharPos(0).top + 10);
  }
}

TEST_F(DrawnEdits, BlinkTheCaret) {
  // Time moves only by Advance from here on, so the blinking doesn't depend on how fast the test
  // runs.
  Clock::Test clock(std::chrono::hours(1));
  const auto blink = std::chrono::milliseconds(600);
  e.InsertUnicodeText(u"Hello");
  e.Draw();
  const auto without = Pixels();
  // Draw leaves the caret out; it is the first Idle that shows it. A second Idle at the same
  // moment must not toggle it.
  e.Idle();
  const auto with = Pixels();
  EXPECT_NE(with, without) << "at once after a key";
  e.Idle();
  EXPECT_EQ(Pixels(), with);
  EXPECT_GT(e.NextIdle(), std::chrono::milliseconds(400));
  // Waiting exactly as long as NextIdle says has to be enough for the next change, here for the
  // caret to disappear.
  clock.Advance(e.NextIdle());
  e.Idle();
  EXPECT_EQ(Pixels(), without);
  clock.Advance(blink);
  e.Idle();
  e.SetSelection(2, 2);
  e.Idle();
  EXPECT_NE(Pixels(), with) << "follows the selection";
  e.SetReadOnly(true);
  e.Idle();
  EXPECT_EQ(Pixels(), without);
  // With the field read-only there is no caret to blink, and the longest span says that no call of
  // Idle is needed.
  EXPECT_EQ(e.NextIdle(), Clock::Span::max());
  // The drop caret appears and goes away at once, without Idle, and also in a read-only field. An
  // empty value removes it.
  e.ShowDropCaret(1);
  EXPECT_NE(Pixels(), without);
  e.ShowDropCaret({});
  EXPECT_EQ(Pixels(), without);
}

// Grey and colours, too, and those that the system itself puts behind selected text.
TEST_F(DrawnEdits, StandOutOnEveryBackground) {
  // Adds up the differences of the three channels, from 0 for equal colours to 765 between black
  // and white.
  auto distance = [](uint32_t a, uint32_t b) {
    int all = 0;
    for (int shift : {0, 8, 16})
      all += std::abs(static_cast<int>(a >> shift & 0xFF) - static_cast<int>(b >> shift & 0xFF));
    return all;
  };
  std::vector<uint32_t> backs{ToColor(LMGetHiliteRGB()), 0x1B6ACB, 0x3584E4};
  // Steps of 51 give six values for each channel, from 0 to 255, so 216 colours.
  for (uint32_t red = 0; red < 256; red += 51)
    for (uint32_t green = 0; green < 256; green += 51)
      for (uint32_t blue = 0; blue < 256; blue += 51) backs.push_back(red << 16 | green << 8 | blue);
  // The middle greys are where plain inversion fails: 0x7F7F7F turns into 0x808080, a distance of
  // only 3.
  backs.insert(backs.end(), {0x7F7F7F, 0x808080});
  e.InsertUnicodeText(u"    ");
  for (const uint32_t back : backs) {
    e.SetBackColor(ToRGBColor(back));
    e.SetSelection(0, 0);
    e.Draw();
    const auto without = Pixels();
    const TextPoint caret = e.GetPointAtCharPos(0).point;
    e.ShowCaretSoon();
    e.Idle();
    // The point is in coordinates of the port, so it can index the row directly. Three rows above
    // it the caret is crossed.
    EXPECT_GT(distance(Row(caret.v - 3)[static_cast<size_t>(caret.h)], back), 150) << std::hex << back;
    // Hiding the caret has to restore exactly the pixels that were under it, whatever the
    // background.
    e.HideCaret();
    EXPECT_EQ(Pixels(), without) << std::hex << back;
    e.SetSelection(0, 4);
    e.Draw();
    // The four selected characters are spaces, so the pixel three columns in shows the highlight
    // itself and no ink of a letter.
    EXPECT_GT(distance(Row(caret.v - 3)[static_cast<size_t>(caret.h) + 3], back), 80) << std::hex << back;
  }
  // The four spaces are still selected from the last turn of the loop. With white as the text
  // colour, the highlight has to be far enough from white for letters to be read on it.
  e.SetBackColor(ToRGBColor(0xBBBBBB));
  e.SetPlainColor(ToRGBColor(0xFFFFFF));
  e.Draw();
  const TextPoint start = e.GetPointAtCharPos(0).point;
  EXPECT_GT(distance(Row(start.v - 3)[static_cast<size_t>(start.h) + 3], 0xFFFFFF), 250) << "white letters";
}

// Whatever happens: drawing what has changed leaves the same picture as drawing all.
TEST_F(DrawnEdits, DrawOnlyWhatHasChanged) {
  std::mt19937 random(106);
  // Gives 0 to count - 1, so count must not be 0; this is why the text length gets 1 added, which
  // also lets start be the end of the text.
  auto below = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
  e.InsertUnicodeText(kScripts);
  e.Draw();
  for (int round = 0; round < 300; ++round) {
    const uint32_t start = below(e.GetTextLength() + 1), end = std::min(start + below(20), e.GetTextLength());
    // Six of the eight values have their own case; 6 and 7 both mean typing, which makes it the
    // most frequent step. One in five of those starts a new paragraph.
    switch (below(8)) {
      case 0:
        e.SetScrollPosition(static_cast<int32_t>(below(100)), false);
        break;
      case 1:
        e.SetTextColor(ToRGBColor(below(0xFFFFFF)), static_cast<int32_t>(start), static_cast<int32_t>(end));
        break;
      case 2:
        e.DeleteText(start, end - start);
        break;
      case 3:
        e.SetAlignment(static_cast<AtsuEdit::Alignment>(below(3)), static_cast<int32_t>(start),
                       static_cast<int32_t>(end));
        break;
      case 4:
        e.SetSelection(start, end);
        break;
      case 5:
        // Idle may put the caret into the port here, and DrawChanges then has to remove it without
        // a trace.
        e.SetFocus(below(2));
        e.Idle();
        break;
      default:
        e.SetSelection(start, start);
        e.InsertUnicodeText(below(5) ? u"wör ש" : u"\r");
        e.MakeCharPosVisible(e.ActiveEnd());
    }
    DrawChanges();
    const auto changed = Pixels();
    e.Draw();
    // By now the port holds the complete drawing, and that is what gets saved. It has to happen
    // before the assertion, which leaves the test.
    if (changed != Pixels()) Save("changes");
    ASSERT_EQ(changed, Pixels()) << round;
  }
}

// What stands in one line can decide on the order and the shapes of what is in the next one.
TEST_F(DrawnEdits, DrawNeighboursOfAChangedLine) {
  const struct {
    const char* name;
    const char16_t *text, *typed;
  } cases[] = {{"where the paragraph begins", u"one, and (then) another one!", u"ש"},
               {"signs between two directions", u"one א 😀 (שלום) א 😀 (שלום)", u"x"},
               {"brackets far apart", u"one א (12 34 56 78 90 12 34 56 78 90 12 34 56 78 90) א", u"x"},
               {"joined letters", u"مرحبيييييييييييييييييييي", u"ا"}};
  for (const auto& c : cases)
    for (const int32_t width : {50, 60, 70, 80}) {
      e.SetWrapWidth(width);
      e.DeleteText(0, ~0u);
      e.InsertUnicodeText(c.text);
      e.SetAlignment(AtsuEdit::Alignment::kLeft, 0, -1);
      // Replaces one character after the other and puts it back. CharBehind steps over a whole
      // character, so the emoji, which takes two units, is replaced as one.
      for (uint32_t place = 0; place < e.GetTextLength(); place = e.CharBehind(place)) {
        // Starts from a complete picture, so that only the replacement below is left for
        // DrawChanges to find.
        e.Draw();
        const std::u16string before = e.GetUnicodeText(place, e.CharBehind(place) - place);
        e.SetSelection(place, e.CharBehind(place));
        e.InsertUnicodeText(c.typed);
        DrawChanges();
        const auto changed = Pixels();
        e.Draw();
        EXPECT_EQ(changed, Pixels()) << c.name << ", " << width << ", " << place;
        // Each typed text is a single unit, so place + 1 selects just that, even where two units
        // were replaced.
        e.SetSelection(place, place + 1);
        e.InsertUnicodeText(before);
      }
    }
}

TEST_F(DrawnEdits, DrawPages) {
  std::u16string text;
  for (int i = 0; i < 60; ++i)
    text += u"Some words that take more than a line of this field, which is not very wide.\r";
  e.InsertUnicodeText(text);
  const int32_t lines = e.GetLineCount();
  int32_t drawn = 0, pages = 0;
  // DrawBlock returns how much of the text fits, and deleting that much brings the next page to
  // the front. It returns 0 when the text is used up; the limit of 100 ends the loop if it
  // doesn't.
  for (uint32_t fitting; (fitting = e.DrawBlock()) > 0 && pages < 100; ++pages) {
    // The number of the line at the first position that didn't fit equals the number of lines
    // drawn.
    drawn += e.GetLineNumAtCharPos(fitting);
    e.DeleteText(0, fitting);
  }
  EXPECT_EQ(e.GetTextLength(), 0u);
  // The text ends with a return, so the count includes an empty last line that isn't drawn.
  EXPECT_EQ(drawn, lines - 1);
  const int32_t height = e.GetLine(0).bottom - e.GetLine(0).top;
  // A division rounded up, with 298 rows to a page. If lines were 15 high, 19 would fit, and 120
  // lines would take (120 + 18) / 19 = 7 pages.
  EXPECT_EQ(pages, (lines - 1 + (298 / height) - 1) / (298 / height));
}

TEST_F(DrawnEdits, ScrollToTheCaret) {
  e.SetWrapWidth(AtsuEdit::kNoWrap);
  e.InsertUnicodeText(std::u16string(20'000, u'm'));
  // The result tells whether it had to scroll, so asking again for a place in sight gives false,
  // as below.
  EXPECT_TRUE(e.MakeCharPosVisible(20'000));
  EXPECT_GT(e.ScrollX(), 100'000) << "far beyond 16 bits";
  // Scrolling to the end of the line leaves 40 columns free beside the caret: 400 - 40 = 360, the
  // column that the next check looks up.
  EXPECT_EQ(e.GetCharXY(20'000).h, 400 - 40);
  EXPECT_EQ(e.CharPosAtXY(360, 5), 20'000u);
  EXPECT_GE(e.GetMaxScrollPosition(true), e.ScrollX() - 40);
  EXPECT_EQ(e.GetLineCount(), 1);
  EXPECT_TRUE(e.MakeCharPosVisible(0));
  EXPECT_EQ(e.ScrollX(), 0);
  EXPECT_FALSE(e.MakeCharPosVisible(0));

  e.DeleteText(0, ~0u);
  e.InsertUnicodeText(u"שלום");
  EXPECT_GT(e.GetCharXY(0).h, 380) << "at the right of the field";
  EXPECT_LT(e.GetCharXY(0).h, 400);
  e.SetWrapWidth(AtsuEdit::kWrapToBounds);
  // Wrapped lines stand within the bounds, so the caret of a Hebrew line begins 3 pixels before
  // the right edge: 400 - 3.
  EXPECT_EQ(e.GetCharXY(0).h, 397);

  std::u16string text;
  for (int i = 0; i < 100; ++i) text += u"line\r";
  e.DeleteText(0, ~0u);
  e.InsertUnicodeText(text);
  // 100 returns make 101 lines, and the scroll range has room for two more, hence 103. With a
  // height of 15 that is 1545 - 300 = 1245, a multiple of 15, so the expected remainder is 0.
  EXPECT_EQ(e.GetMaxScrollPosition(false) % (e.GetLine(0).bottom - e.GetLine(0).top), (103 * 15 - 300) % 15);
  for (int32_t row : {0, 1, 50, 100}) {
    e.SetTopVisibleRow(row);
    EXPECT_EQ(e.GetTopVisibleRow(), row);
  }
  // Rows outside the text are limited to the nearest one: the last of 101 lines is row 100, and
  // the first is row 0.
  e.SetTopVisibleRow(5000);
  EXPECT_EQ(e.GetTopVisibleRow(), 100);
  e.SetTopVisibleRow(-1);
  EXPECT_EQ(e.ScrollY(), 0);
}

TEST_F(DrawnEdits, ShowTheEndOfALogThatNobodyHasSeen) {
  for (int i = 0; i < 1000; ++i) {
    e.InsertUnicodeText(u"Ann: ");
    e.InsertUnicodeText(std::u16string(12, u'm') + u" and so on, in a text that is long enough for a second line\r");
  }
  EXPECT_TRUE(e.MakeCharPosVisible(~0u));
  // Drawing needs the real layout of the lines in sight, which may replace guessed heights. The
  // end has to stay in view nevertheless.
  e.Draw();
  EXPECT_FALSE(e.MakeCharPosVisible(~0u)) << "it still is in sight";
}

// The same within one paragraph: its end is seen before the lines above it are known.
TEST_F(DrawnEdits, KeepTheirPlaceInALongParagraph) {
  std::mt19937 random(108);
  std::u16string text;
  while (text.size() < 400'000) text += std::u16string(1 + random() % 9, text.size() < 200'000 ? u'i' : u'w') + u' ';
  e.InsertUnicodeText(text);
  e.MakeCharPosVisible(e.GetTextLength());
  for (int turn = 0; turn < 200; ++turn) {  // up, as with the wheel
    // Remembers the first line in sight by its position in the text and not by its number, since
    // line numbers can still change while the lines above are being found.
    const uint32_t first = e.GetLine(e.CharPosAtXY(0, 0)).start;
    const int32_t top = e.GetLine(first).top;
    e.SetScrollPosition(e.ScrollY() - 45, false);
    DrawChanges();
    // Scrolling up by 45 has to move the line down by exactly 45, even if ScrollY itself is
    // corrected on the way.
    ASSERT_EQ(e.GetLine(first).top, top + 45) << turn;
  }
  const auto seen = Pixels();
  const int32_t guessed = e.ScrollY();
  // A span of zero means that layout work is waiting. Once it is done, NextIdle speaks only of the
  // caret, and the loop ends.
  for (int turns = 0; e.NextIdle() == Clock::Span{} && turns < 100'000; ++turns) e.Idle();
  // The guess was wrong and has been corrected, yet the picture below must be the same: only the
  // number for the place changes, not what is seen there.
  EXPECT_NE(e.ScrollY(), guessed);
  e.HideCaret();
  e.Draw();
  EXPECT_EQ(Pixels(), seen);
  const uint32_t first = e.CharPosAtXY(0, 0);
  EXPECT_EQ(e.GetLineNumAtCharPos(first), e.GetTopVisibleRow() - (e.GetLine(first).top < 0));
}

// Likewise sideways on a line without end: what stands before the place that is seen is a guess at first.
TEST_F(DrawnEdits, KeepTheirPlaceOnALongLine) {
  std::mt19937 random(109);
  auto below = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
  // The beginning decides the direction of the paragraph: left to right for the first text, right
  // to left for the second. The third begins with a line of its own.
  for (const std::u16string_view own : {u"of ", u"\u05D0\u05D1 ", u"two \r"}) {
    // Only the texts that begin with a word and a space are a single line; the other one also gets
    // a return in the middle.
    const bool isOne = own[own.size() - 1] == ' ';
    std::u16string text(own);
    while (text.size() < 300'000)
      text += below(5) ? std::u16string(1 + below(9), text.size() < 150'000 ? u'i' : u'w') + u' ' : u"\u05D2\u05D3 1 ";
    if (!isOne) text[text.size() / 2] = u'\r';
    e.SetWrapWidth(AtsuEdit::kNoWrap);
    e.DeleteText(0, ~0u);
    e.InsertUnicodeText(text);
    e.SetFocus(true);
    for (int step = 0; step < 150; ++step) {
      SCOPED_TRACE(std::to_string(step));
      const uint32_t place = below(e.GetTextLength());
      // Three of the six values fall to the default, so half of the steps are typing.
      switch (below(6)) {
        case 0:
          e.SetSelection(place, place);
          e.MakeCharPosVisible(place);
          EXPECT_GE(e.GetCharXY(place).h, 0);
          EXPECT_LT(e.GetCharXY(place).h, 400);
          break;
        case 1:
          e.SetScrollPosition(e.ScrollX() + static_cast<int32_t>(below(200)) - 100, true);
          break;
        case 2:
          e.SetSelection(e.ActiveEnd(), std::min(e.ActiveEnd() + below(50), e.GetTextLength()));
          break;
        default:
          e.InsertUnicodeText(below(2) ? u"m" : u"\u05D3 ");
          e.MakeCharPosVisible(e.ActiveEnd());
      }
      DrawChanges();
      const auto seen = Pixels();
      e.Draw();
      ASSERT_EQ(Pixels(), seen);
      e.Idle();
      e.HideCaret();
      const auto after = Pixels();
      // With one line, idle work may change numbers but no pixel. With several, the lines may move
      // against each other, so there the picture only has to match a complete drawing, as checked
      // next.
      ASSERT_TRUE(after == seen || !isOne);
      e.Draw();
      ASSERT_EQ(Pixels(), after);
    }
    while (e.NextIdle() == Clock::Span{}) e.Idle();
  }
}

// Lines that don't wrap stand on the width of the widest one, which comes and goes.
TEST_F(DrawnEdits, AlignLinesWithinWhatThereIsToSee) {
  using enum AtsuEdit::Alignment;
  std::mt19937 random(98);
  auto below = [&](uint32_t count) { return static_cast<uint32_t>(random() % count); };
  const AtsuEdit::Alignment kinds[] = {kCenter, kRight, kLeft};
  // With 0 the whole text is aligned to the right at each step. With 1 to 3, only the paragraph at
  // the selection changes, to one of the first so many kinds: with 2, to the centre or the right.
  for (const size_t several : {0, 1, 2, 3}) {  // alignments in the same text
    e.SetWrapWidth(AtsuEdit::kNoWrap);
    for (int step = 0; step < 300; ++step) {
      SCOPED_TRACE(std::to_string(several) + ", " + std::to_string(step));
      const uint32_t length = e.GetTextLength(), from = below(length + 1);
      // Two steps in three only insert; the others replace a random range in either direction,
      // which can take away the widest line.
      e.SetSelection(from, below(3) ? from : below(length + 1));
      e.InsertUnicodeText(below(3) ? std::u16string(1 + below(80), u'm') : u"\r");
      const auto place = static_cast<int32_t>(e.SelStart());
      e.SetAlignment(several ? kinds[below(several)] : kRight, several ? place : 0, several ? place : -1);
      e.MakeCharPosVisible(e.ActiveEnd());
      DrawChanges();
      const auto seen = Pixels();
      e.Draw();
      ASSERT_EQ(Pixels(), seen);
      const int32_t caret = e.GetCharXY(e.ActiveEnd()).h, most = e.GetMaxScrollPosition(true);
      ASSERT_GE(caret, 0);
      ASSERT_LT(caret, 400);
      ASSERT_LE(e.ScrollX(), most);
      // Collects the outermost caret positions, with the scroll position added so that they don't
      // depend on what is in sight.
      int32_t left = INT32_MAX, right = 0;
      for (uint32_t at = 0; at <= e.GetTextLength(); ++at) {
        const AtsuEdit::Line line = e.GetLine(at);
        const int32_t x = e.GetCharXY(at).h;
        ASSERT_EQ(e.CharPosAtXY(x, (line.top + line.bottom) / 2), at);
        left = std::min(left, x + e.ScrollX());
        right = std::max(right, x + e.ScrollX());
      }
      ASSERT_GE(left, 0);
      ASSERT_LT(right, most + 400);
      // The scroll range may exceed the text only a little: with most at 500, the rightmost caret
      // has to be from 857 to 899. If there is nothing to scroll, only the lower limit of 0
      // remains.
      ASSERT_GE(right, most ? most + 400 - 43 : 0) << "and no further";
    }
    e.DeleteText(0, ~0u);
  }
}

// The lines above the caret can become more while somebody writes at the end.
TEST_F(DrawnEdits, KeepTheCaretInSightInIdleTime) {
  std::u16string text;
  while (text.size() < 100'000) text += u"\u05D0\u05D1\u05D2 (ab) 12, ";
  for (int32_t width = 200; width < 300; width += 7) {
    e.SetWrapWidth(width);
    // Selecting everything makes the insertion replace the previous text, so each width starts
    // without any finished layout.
    e.SetSelection(0, ~0u);
    e.InsertUnicodeText(text);
    e.MakeCharPosVisible(~0u);
    e.Draw();
    // The distance of the last line from the top of the field is what has to stay; ScrollY may
    // change with the lines found above.
    const int32_t top = e.GetLine(~0u).top;
    while (e.NextIdle() == Clock::Span{}) e.Idle();
    EXPECT_EQ(e.GetLine(~0u).top, top) << width;
  }
}

// All lines of a paragraph are as high as its highest letter, which may be found long after the first lines were drawn.
TEST_F(DrawnEdits, ShowWhatIdleTimeFinds) {
  std::u16string text;
  while (text.size() < 100'000) text += u"some words ";
  for (const int32_t width : {AtsuEdit::kWrapToBounds, AtsuEdit::kNoWrap}) {
    e.SetWrapWidth(width);
    e.SetSelection(0, ~0u);
    e.InsertUnicodeText(text + u"\rand more");
    // The large letter stands far behind what the first Draw shows, so only idle time comes across
    // it.
    e.SetIntAttribute(AtsuEdit::kSize, 30, 90'000, 90'001);
    e.SetSelection(0, 0);
    e.MakeCharPosVisible(0);
    e.Draw();
    const auto before = Pixels();
    while (e.NextIdle() == Clock::Span{}) e.Idle();
    e.HideCaret();
    const auto after = Pixels();
    // Idle has to bring the new line height to the screen by itself. The Draw after it then must
    // not change anything.
    EXPECT_NE(after, before) << width;
    e.Draw();
    EXPECT_EQ(Pixels(), after);
  }
}

// Only the paragraphs in sight are laid out at first; the others follow in idle time.
TEST_F(DrawnEdits, KeepTheirPlaceInALongText) {
  std::u16string text;
  for (int i = 0; i < 4000; ++i) {
    // The narrow paragraphs have 87 characters and the others 78, so length says little about the
    // number of lines, and the guessed scroll position is off.
    text += i % 3 ? u"Some words that take more than a line here, because it isn't very wide at all."
                  : u"iiiiiiiiii iiiiiiiiii iiiiiiiiii iiiiiiiiii iiiiiiiiii iiiiiiiiii iiiiiiiiii iiiiiiiiii";
    text += u'\r';
  }
  e.InsertUnicodeText(text);
  e.SetScrollPosition(e.GetMaxScrollPosition(false) / 2, false);
  e.Draw();
  const auto seen = Pixels();
  const int32_t guessed = e.ScrollY();
  int turns = 0;
  for (; e.NextIdle() == Clock::Span{} && turns < 100'000; ++turns) e.Idle();
  EXPECT_GT(turns, 0);
  EXPECT_NE(e.ScrollY(), guessed);
  e.HideCaret();
  e.Draw();
  EXPECT_EQ(Pixels(), seen);
  const int32_t lines = e.GetLineCount(), height = e.GetLine(0).bottom - e.GetLine(0).top;
  // The scroll range is the height of the lines and two more, less the 300 rows of the field.
  EXPECT_EQ(e.GetMaxScrollPosition(false), (lines + 2) * height - 300);
  // Changes all over it, while it is laid out.
  std::mt19937 random(107);
  // Each of the 200 replacements takes away at most 199 characters, so a text of about 328,000
  // can't shrink to 100,000. Every fourth step gives Idle one turn instead of drawing, which mixes
  // edits with unfinished layout.
  for (int i = 0; i < 300; ++i) {
    const auto at = static_cast<uint32_t>(random() % e.GetTextLength());
    if (i % 3) e.ReplaceText(at, random() % 200, string(i % 2 ? "\r" : "some words more"));
    if (i % 3 == 0)
      e.SetIntAttribute(AtsuEdit::kSize, 12, static_cast<int32_t>(at), static_cast<int32_t>(at + random() % 300));
    if (i % 5 == 0) e.SetScrollPosition(static_cast<int32_t>(random() % 60'000), false);
    if (i % 7 == 0) e.SetWrapWidth(i % 2 ? AtsuEdit::kWrapToBounds : 250);
    i % 4 ? DrawChanges() : e.Idle();
  }
  EXPECT_GT(e.GetTextLength(), 100'000u);
  while (e.NextIdle() == Clock::Span{}) e.Idle();
  // An engine that gets the final text in one piece has to arrive at the same lines as the one
  // that was edited during its layout. No font is set here, so the part has to bring the styles
  // along.
  AtsuEdit fresh;
  fresh.SetBounds(e.Bounds());
  fresh.SetWrapWidth(e.WrapWidth());
  fresh.ReplacePart(0, 0, e.GetPart(0, ~0u));
  EXPECT_EQ(fresh.GetLineCount(), e.GetLineCount());
  EXPECT_EQ(fresh.GetMaxScrollPosition(false), e.GetMaxScrollPosition(false));
  // Another width keeps the first line in sight where it is.
  const uint32_t first = e.GetLine(e.CharPosAtXY(0, 0)).start;
  // The field gets 100 columns narrower. Lines break elsewhere, so the check is that the line now
  // on top is the one containing the old first position.
  e.SetBounds({10, 20, 310, 320});
  EXPECT_EQ(e.GetLine(e.CharPosAtXY(0, 0)).start, e.GetLine(first).start);
}
// ---- What is being composed ----

TEST_F(DrawnEdits, ShowComposedTextAsIfItWereTyped) {
  const std::u16string words = u"Some words that take a few lines of this field, one of which\rends early.\r\rLast";
  const std::u16string_view composed[] = {u"x", u"\u65E5\u672C\u8A9E", u"\u05E9\u05DC\u05D5\u05DD",
                                          u"words that are composed for so long that they need another line or two"};
  // The text has 78 characters. 61 and 74 are beginnings of paragraphs, 79 is one past the end,
  // and 5 to 10 is given in both directions, because the active end may be the lower one.
  struct {
    uint32_t anchor, active;
  } places[] = {{0, 0},  {17, 17}, {61, 61}, {74, 74}, {75, 75}, {79, 79},
                {5, 10}, {10, 5},  {50, 70}, {61, 74}, {30, 78}, {0, 79}};
  for (int32_t width : {AtsuEdit::kWrapToBounds, AtsuEdit::kNoWrap}) {
    // The bold piece adds a change of style, which some of the places touch or contain.
    for (const bool isEdited : {false, true}) {
      for (const auto& [anchor, active] : places) {
        SCOPED_TRACE(testing::Message() << width << " " << isEdited << " " << anchor << "-" << active);
        AtsuEdit typed;
        for (AtsuEdit* each : {&e, &typed}) {
          each->SetBounds(kView);
          each->SetWrapWidth(width);
          each->SetFocus(true);
          each->SetSelection(0, ~0u);
          each->InsertUnicodeText(words);
          each->SetFont(string("DejaVu Sans"), 0, -1);
          if (isEdited) each->SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 3, 9);
          each->SetSelection(anchor, active);
        }
        // Composing must not count as a change of the text or the selection, so both counters are
        // compared after it has ended.
        const uint32_t changes = e.TextChangeCount(), selections = e.SelChangeCount();
        e.Draw();
        const uint64_t before = Pixels();
        for (std::u16string_view text : composed) {
          e.Compose({.text = std::u16string(text), .caret = static_cast<uint32_t>(text.size())});
          DrawChanges();
          const uint64_t seen = Pixels();
          const AtsuEdit::CaretPlace caret = e.GetPointAtCharPos(e.ActiveEnd()), end = e.GetPointAtCharPos(~0u);
          const int32_t lines = e.GetLineCount();
          // While the picture already shows the composed text, reading the text and its styles
          // gives what was there before.
          ASSERT_EQ(e.GetUnicodeText(0, ~0u), words);
          ASSERT_EQ(e.GetBoolAttribute(AtsuEdit::kBold, 3, 9), isEdited ? AtsuEdit::kOn : AtsuEdit::kOff);

          typed.SetSelection(anchor, active);
          // Keeps the text with its styles, so that ReplacePart can undo the typing before the
          // next composed text.
          const AtsuEdit::Part part = typed.GetPart(0, ~0u);
          typed.InsertUnicodeText(text);
          typed.Draw();
          ASSERT_EQ(Pixels(), seen);
          ASSERT_EQ(typed.GetPointAtCharPos(typed.ActiveEnd()).point, caret.point);
          ASSERT_EQ(typed.GetPointAtCharPos(~0u).point, end.point);
          ASSERT_EQ(typed.GetLineCount(), lines);
          typed.ReplacePart(0, ~0u, part);
          // Both engines draw into the same port. This brings back the picture of e, since
          // DrawChanges relies on the port showing what e drew last.
          e.Draw();
        }
        // An empty text ends the composing, and the picture from before has to return.
        e.Compose({});
        DrawChanges();
        ASSERT_EQ(Pixels(), before);
        ASSERT_EQ(e.TextChangeCount(), changes);
        ASSERT_EQ(e.SelChangeCount(), selections);
      }
    }
  }
}

// The program does what it likes meanwhile: the text is as if nobody were composing.
TEST_F(DrawnEdits, KeepTheirTextWhileSomebodyComposes) {
  std::mt19937 random(7);
  AtsuEdit plain;
  // Unlike the helpers above, this one includes its end, so below(length) can be the end of the
  // text and below(0) is allowed.
  auto below = [&](uint32_t end) { return static_cast<uint32_t>(random() % (end + 1)); };
  for (int step = 0; step < 3000; ++step) {
    const uint32_t length = plain.GetTextLength(), start = below(length), count = below(std::min(length - start, 12u));
    const uint32_t what = below(5);
    const std::u16string text =
        std::u16string(below(5), static_cast<char16_t>('a' + below(25))) + (below(3) ? u"" : u"\r");
    // Only e composes; the other steps go to both engines alike. The caret can be up to 9 while
    // the text has at most 6 characters, so it may lie past the end.
    if (what < 2) e.Compose({.text = std::u16string(below(6), u'*'), .caret = below(9)});
    for (AtsuEdit* each : {&e, &plain}) {
      if (what == 2) each->SetSelection(start, start + count);
      // The limit keeps the text short, so that random ranges often meet the place where something
      // is composed.
      if (what == 3 && length < 400) each->InsertUnicodeText(text);
      if (what == 4) each->DeleteText(start, count);
      if (what == 5) each->SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, int32_t(start), int32_t(start + count));
    }
    if (step % 3 == 0) DrawChanges();
    const AtsuEdit::Part is = e.GetPart(0, ~0u), wanted = plain.GetPart(0, ~0u);
    ASSERT_EQ(is.text, wanted.text) << step;
    ASSERT_EQ(e.GetStyleCount(), plain.GetStyleCount()) << step;
    ASSERT_EQ(e.SelStart(), plain.SelStart()) << step;
  }
  e.Compose({});
  EXPECT_EQ(e.GetLineCount(), [&] {
    // The second engine gets its size only now and lays out the final text from the beginning, as
    // a measure for the one that was edited and composed in.
    plain.SetBounds(kView);
    plain.SetWrapWidth(AtsuEdit::kWrapToBounds);
    return plain.GetLineCount();
  }());
}

TEST_F(DrawnEdits, UnderlineWhatIsComposed) {
  constexpr uint32_t kGrey = 0x808080;
  e.InsertUnicodeText(u"Before  behind");
  e.SetIntAttribute(AtsuEdit::kSize, 20, 0, -1);
  e.SetSelection(7, 7);
  e.Compose({.text = u"raw and raw text that needs two lines of this view",
             .caret = 3,
             .parts = {{0, 50, ComposedText::kRaw}}});
  e.Draw();
  Save("composed-raw");
  int rows = 0;
  // Row gives pixels with their top byte, so the colour needs it here, unlike in Count. More than
  // 100 grey pixels in a row mean an underline and not the edges of letters; two such rows are one
  // for each line.
  for (int v = 0; v < 320; ++v) rows += std::count(Row(v).begin(), Row(v).end(), 0xFF000000 | kGrey) > 100;
  EXPECT_EQ(rows, 2) << "one piece on each line";

  // Becoming read-only ends the composing, and a new one is refused until the field can be edited
  // again.
  e.SetReadOnly(true);
  EXPECT_FALSE(e.IsComposing());
  e.Compose({.text = u"x"});
  EXPECT_FALSE(e.IsComposing());
  e.SetReadOnly(false);
  // Parts are a start, a length and a look. The fourth begins at 14 with a length of ~0u, and
  // their sum wraps to 13 in 32 bits, so the end has to be limited without that addition. The last
  // part begins past the end, and the caret lies there too.
  const ComposedText parts{.text = u"one two three four",
                           .caret = ~0u,
                           .parts = {{0, 3, ComposedText::kRaw},
                                     {4, 3, ComposedText::kSelectedRaw},
                                     {8, 5, ComposedText::kConverted},
                                     {14, ~0u, ComposedText::kSelectedConverted},
                                     {~0u, ~0u, ComposedText::kRaw}}};  // the method counts wrong
  e.Compose(parts);
  DrawChanges();
  Save("composed-parts");
  EXPECT_GT(Count(kGrey), 0);
  const uint64_t before = Pixels();
  ComposedText other = parts;
  // Only the look of "three" differs while the text stays the same, so FindChanges has to notice a
  // change of looks alone.
  other.parts[2].look = ComposedText::kSelectedConverted;
  e.Compose(other);
  DrawChanges();
  EXPECT_NE(Pixels(), before);
}
}  // namespace
}  // namespace qz
