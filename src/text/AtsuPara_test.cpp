/*
 * Checks the paragraph's lines, words, carets and drawing, partly against fixed offsets and partly
 * against a second paragraph that takes the same text at once. Set gives a paragraph its text and
 * width, Lines and Runs turn its state into values that can be compared. As the widths of letters
 * depend on the font, heights are compared as multiples of a measured line and places with margins
 * or with each other. The long tests change one paragraph at pseudo-random places, ask about some
 * lines in between, and in the end expect the line starts of a layout made anew.
 */
#include "text/AtsuPara.h"

#include <gtest/gtest.h>

#include "platform/drawing/Port.h"

namespace qz {
namespace {
constexpr std::u16string_view kHebrew = u"\u05D0\u05D1\u05D2 \u05D3\u05D4\u05D5 \u05D6\u05D7\u05D8";

// Deletes with the largest count, which is cut at the end of the text, so a paragraph can be used
// again. The width goes back to kNoWrap unless one is given, but a chosen alignment stays. Widths
// include both margins: 50 leaves 44 pixels for letters.
void Set(AtsuPara& paragraph, std::u16string_view text, int32_t width = AtsuPara::kNoWrap) {
  paragraph.DeleteText(0, ~0u);
  paragraph.InsertUnicodeText(text, 0);
  paragraph.SetWrapWidth(width);
}
// Asks for the count of lines, and so has all of them found. Tests also call it just for that, to
// begin a change with no line unknown.
std::vector<uint32_t> Lines(AtsuPara& paragraph) {  // where they begin
  std::vector<uint32_t> starts;
  for (int32_t line = 0; line < paragraph.GetLineCount(); ++line) starts.push_back(paragraph.GetCharPosAtLineNum(line));
  return starts;
}
std::string Runs(const AtsuPara& paragraph) {  // each as its size and its length
  std::string found;
  // The second condition lets an empty paragraph through once, so that its style shows too, as
  // "8:0 ". Otherwise each step goes on by the length of a run, from one start to the next.
  for (uint32_t at = 0; at < paragraph.GetTextLength() || found.empty();) {
    const TextLayout::Run run = paragraph.GetRunStyle(at);
    found += std::to_string(run.style.size / IntToFixed(1)) + ":" + std::to_string(run.range.length) + " ";
    at += run.range.length;
  }
  return found;
}
// Sizes are fixed-point numbers with 16 bits of fraction: 20 points are 1310720, and Runs divides
// by the same factor to get 20 back.
IntStyleSetter Sized(int points) { return {kSizeTag, points * 65536}; }

TEST(AtsuPara, HasLinesOfOneHeight) {
  AtsuPara paragraph;
  EXPECT_EQ(paragraph.GetLineCount(), 1);
  const int32_t height = paragraph.GetHeight();
  EXPECT_GT(height, 10);
  Set(paragraph, u"one two three\r", 50);
  EXPECT_EQ(Lines(paragraph), (std::vector<uint32_t>{0, 4, 8}));
  EXPECT_EQ(paragraph.GetHeight(), 3 * height);
  EXPECT_EQ(paragraph.GetLineOrigin(2).v - paragraph.GetLineOrigin(0).v, 2 * height);
  EXPECT_EQ(paragraph.GetLineOrigin(0).h, 3);
  EXPECT_EQ(paragraph.GetCharPosAtLineNum(9), 14u);
  EXPECT_EQ(paragraph.GetLineNumAtCharPos(7), 1);
  EXPECT_EQ(paragraph.GetLineNumAtCharPos(8), 2);
  EXPECT_EQ(paragraph.GetLineNumAtCharPos(14), 3);  // behind the mark

  // One letter of 40 points raises all three lines, not just its own. At over three times the
  // usual 12 points each is more than twice as high, hence more than 6 old heights.
  const auto large = Sized(40);
  paragraph.ApplyStyleChange(&large, 0, 1);
  EXPECT_GT(paragraph.GetHeight(), 6 * height);
  paragraph.SetWrapWidth(AtsuPara::kNoWrap);
  EXPECT_EQ(paragraph.GetLineCount(), 1);
  Set(paragraph, std::u16string(20'000, u'w'));  // wider than 16 bits of pixels
  EXPECT_EQ(paragraph.GetLineCount(), 1);
  const Fixed place = paragraph.OffsetToPosition(20'000).lowerX;
  EXPECT_GT(place, IntToFixed(100'000));
  // Caret places count from the line's origin, points from the paragraph's corner: the 3 added is
  // the left margin.
  EXPECT_EQ(paragraph.GetCharPosAtXY(static_cast<int32_t>(place / 65536) + 3, 5), 20'000u);
}

TEST(AtsuPara, DividesAndJoins) {
  AtsuPara paragraph;
  Set(paragraph, u"0123456789");
  const auto large = Sized(20), small = Sized(8);
  // Leaves four runs: [0, 2) at 12 points, [2, 6) at 20, [6, 8) at 12 and [8, 10) at 8. The end of
  // -1 stands for 10, and the empty range at 3 is refused because there is text.
  EXPECT_TRUE(paragraph.ApplyStyleChange(&large, 2, 6));
  EXPECT_FALSE(paragraph.ApplyStyleChange(&small, 3, 3));
  EXPECT_TRUE(paragraph.ApplyStyleChange(&small, 8, -1));
  EXPECT_EQ(Runs(paragraph), "12:2 20:4 12:2 8:2 ");
  EXPECT_EQ(paragraph.GetRunStyle(6).range.start, 6u);
  EXPECT_EQ(paragraph.GetRunStyle(6, true).range.start, 2u);
  EXPECT_EQ(paragraph.Split(0), nullptr);
  paragraph.SetWrapWidth(300);
  paragraph.SetAlignment(TextFlush::kCenter);
  // Cuts through the run of 20 points, so each half keeps two units of it. Merging later puts them
  // side by side again as two runs, "20:2 20:2", since equal neighbours aren't joined.
  const auto later = paragraph.Split(4);
  EXPECT_EQ(Runs(paragraph), "12:2 20:2 ");
  EXPECT_EQ(Runs(*later), "20:2 12:2 8:2 ");
  EXPECT_EQ(later->GetAlignment(), TextFlush::kCenter);
  // The later part has 6 units, so this splits at its end: the new paragraph is empty but keeps
  // the 8 points. There the range from 0 to 0 does change the style, and the typed x takes it.
  const auto last = later->Split(6);
  EXPECT_EQ(Runs(*last), "8:0 ");
  EXPECT_TRUE(last->ApplyStyleChange(&large, 0, 0));
  last->InsertUnicodeText(u"x", 0);
  EXPECT_EQ(Runs(*last), "20:1 ");
  paragraph.Merge(*later);
  EXPECT_EQ(Runs(paragraph), "12:2 20:2 20:2 12:2 8:2 ");
  EXPECT_EQ(paragraph.GetText(), u"0123456789");
}

TEST(AtsuPara, FindsWords) {
  // In the first text foo_bar9 covers [4, 12), so offsets 5 and 9 both give that. At an end of the
  // text the search stops there: offset 7 of "one two" gives 4 and 7. Hebrew counts in the order
  // of the text, not of the screen.
  struct {
    std::u16string_view text;
    uint32_t offset, start, end;
  } cases[] = {
      {u"see foo_bar9 now", 9, 4, 12},
      {u"see foo_bar9 now", 5, 4, 12},
      {u"one two", 7, 4, 7},
      {u"one two", 0, 0, 3},
      {u"\u05D0\u05D1 \u05D2\u05D3", 4, 3, 5},
      {u"\u05D0\u05D1 \u05D2\u05D3", 1, 0, 2},
      {u"", 0, 0, 0},
  };
  for (auto& c : cases) {
    AtsuPara paragraph;
    Set(paragraph, c.text);
    EXPECT_EQ(paragraph.FindWordStart(c.offset), c.start) << c.offset;
    EXPECT_EQ(paragraph.FindWordEnd(c.offset), c.end) << c.offset;
  }
}

// With the arrow keys one comes to each character once, and on each line goes one way.
TEST(AtsuPara, WalksOverItsLines) {
  const std::u16string_view texts[] = {u"one two three four\r",
                                       kHebrew,
                                       u"one \u05D0\u05D1\u05D2 \u05D3\u05D4 two 12 three",
                                       u"\u05D0\u05D1\u05D2 one two \u05D3\u05D4 12 \u05D5",
                                       u"e\u0301e\u0301 \U0001F600 x",
                                       u""};
  for (const std::u16string_view text : texts)
    for (const int32_t width : {AtsuPara::kNoWrap, 60}) {
      AtsuPara paragraph;
      Set(paragraph, text, width);
      SCOPED_TRACE(std::to_string(&text - texts) + " " + std::to_string(width));
      const auto end = static_cast<int32_t>(text.size());
      // Where the text begins at the right, going on means going left. No alignment is chosen
      // here, so the shown one tells the direction.
      const int onwards = paragraph.GetShownAlignment() == TextFlush::kRight ? -1 : 1;
      std::vector<int32_t> visited{0};
      for (int32_t next; (next = paragraph.FindAdjacentChar(static_cast<uint32_t>(visited.back()), onwards)) <= end;) {
        // There are at most length + 1 offsets to visit. More would mean that the walk goes in a
        // circle, and the loop would never end.
        ASSERT_LT(visited.size(), text.size() + 1);
        EXPECT_EQ(paragraph.FindAdjacentChar(static_cast<uint32_t>(next), -onwards), visited.back());
        const auto line = [&](int32_t offset) { return paragraph.GetLineNumAtCharPos(static_cast<uint32_t>(offset)); };
        const auto x = [&](int32_t offset) { return paragraph.OffsetToPosition(static_cast<uint32_t>(offset)).upperX; };
        EXPECT_GE(line(next), line(visited.back()));
        // On a new line the caret may jump back to the other side. Within a line it must move
        // strictly onwards; the factor -1 turns falling places into rising ones.
        EXPECT_TRUE(line(next) != line(visited.back()) || x(next) * onwards > x(visited.back()) * onwards);
        visited.push_back(next);
      }
      EXPECT_EQ(visited.back(), end);
      EXPECT_EQ(paragraph.FindAdjacentChar(text.size(), onwards), end + 1);
      EXPECT_EQ(paragraph.FindAdjacentChar(0, -onwards), -1);
    }
}

TEST(AtsuPara, StandsWhereItsScriptBegins) {
  AtsuPara paragraph;
  Set(paragraph, kHebrew, 200);
  EXPECT_EQ(paragraph.GetShownAlignment(), TextFlush::kRight);
  // The 200 pixels less two margins of 3 leave 194, and the text begins at their right end.
  // Centred, an empty line has its caret at half of that, 97.
  EXPECT_EQ(paragraph.OffsetToPosition(0).upperX, IntToFixed(194));
  paragraph.SetAlignment(TextFlush::kLeft);
  EXPECT_LT(paragraph.OffsetToPosition(0).upperX, IntToFixed(100));
  Set(paragraph, u"", 200);
  EXPECT_EQ(paragraph.OffsetToPosition(0).upperX, 0);
  paragraph.SetAlignment(TextFlush::kCenter);
  EXPECT_EQ(paragraph.OffsetToPosition(0).upperX, IntToFixed(97));

  paragraph.SetAlignment({});
  Set(paragraph, u"ab\u05D0\u05D1", 200);
  TextCaret second;
  // Offset 2 lies between b and the Hebrew. One caret stands behind the b, the other at the right
  // end of the Hebrew, where that begins and where also the caret at the text's end stands.
  const TextCaret first = paragraph.OffsetToPosition(2, &second);
  EXPECT_EQ(second.upperX, paragraph.OffsetToPosition(4).upperX);
  EXPECT_LT(first.upperX, second.upperX);
}

TEST(AtsuPara, FindsWhatIsHit) {
  AtsuPara paragraph;
  Set(paragraph, u"one two\r", 50);
  const int32_t height = paragraph.GetHeight() / 2;
  // The lines are [0, 4) and [4, 8). Right of the first one the answer is 3, before the blank, as
  // 4 would already be on the next line. The top margin of 2 pushes the lines down, so y = height
  // + 1 still hits the first.
  struct {
    int32_t x, y;
    uint32_t offset;
  } cases[] = {{4, 5, 0},          {49, 5, 3},         {4, height + 5, 4}, {49, height + 5, 7},
               {4, 9 * height, 8}, {4, height + 1, 0}, {30, -1, 0}};
  for (auto& c : cases) EXPECT_EQ(paragraph.GetCharPosAtXY(c.x, c.y), c.offset) << c.x << " " << c.y;
  bool leading;
  paragraph.GetCharPosAtXY(4, 5, &leading);
  EXPECT_TRUE(leading);
}

TEST(AtsuPara, ShowsBulletsForAWhile) {
  AtsuPara paragraph;
  Set(paragraph, u"secret\r", 40);
  const std::vector<uint32_t> lines = Lines(paragraph);
  paragraph.TempSwitchPassword(true);
  EXPECT_EQ(paragraph.GetText(), std::u16string(6, AtsuPara::kPasswordChar) + u'\r');
  paragraph.TempSwitchPassword(false);
  EXPECT_EQ(paragraph.GetText(), u"secret\r");
  EXPECT_EQ(Lines(paragraph), lines);
}

// After each change only some lines are looked for again; all must be where they are in a paragraph that is new.
TEST(AtsuPara, KeepsItsLinesRightWhileItChanges) {
  uint32_t random = 7;
  // The seed is fixed, so a failure comes again in the same way. The product wraps at 32 bits, and
  // the division keeps the upper 16, which is enough for this text. The count must not be 0.
  auto any = [&](uint32_t count) { return (random = random * 1664525 + 1013904223) / 65536 % count; };
  AtsuPara paragraph;
  std::u16string text;
  // In each fiftieth word a Hebrew letter takes the place of the blank, so directions mix, and
  // there is no blank to break at.
  for (int i = 0; i < 500; ++i) text += std::u16string(1 + any(9), u'a') + (i % 50 == 20 ? u'\u05D0' : u' ');
  Set(paragraph, text, 150);
  for (int change = 0; change < 300; ++change) {
    const uint32_t at = any(paragraph.GetTextLength());
    const auto size = Sized(static_cast<int>(11 + any(3)));
    const RGBColor red{0xFFFF, 0, 0};
    const ColorStyleSetter color(red);
    switch (any(5)) {
      case 0:
        paragraph.InsertUnicodeText(std::u16string(1 + any(4), u'b'), at);
        break;
      case 1:
        paragraph.InsertUnicodeText(u" ", at);
        break;
      case 2:
        paragraph.DeleteText(at, 1 + any(30));
        break;
      case 3:
        paragraph.ApplyStyleChange(&size, static_cast<int32_t>(at), static_cast<int32_t>(at + any(60)));
        break;
      default:
        paragraph.ApplyStyleChange(&color, static_cast<int32_t>(at), static_cast<int32_t>(at + any(60)));
    }
    // In two of three rounds one offset is looked up, in the others nothing, so the next change
    // often meets lines still unknown from the last one.
    if (any(3)) paragraph.GetLineNumAtCharPos(any(paragraph.GetTextLength()));  // not always all are known again
    if (change % 5) continue;
    AtsuPara fresh;
    // Merge brings the styles along with the text, and sizes matter for the breaks. It leaves the
    // settings, so the width has to be set again.
    fresh.Merge(paragraph);
    fresh.SetWrapWidth(150);
    ASSERT_EQ(Lines(paragraph), Lines(fresh)) << change;
    EXPECT_EQ(paragraph.GetHeight(), fresh.GetHeight());
  }
}

TEST(AtsuPara, LaysOutLongTextsBitByBit) {
  AtsuPara paragraph;
  std::u16string text;
  while (text.size() < 60'000) text += u"some ordinary words, ";
  Set(paragraph, text, 300);
  const int32_t guess = paragraph.EstimateHeight();
  EXPECT_FALSE(paragraph.IsLaidOut());
  EXPECT_EQ(paragraph.GetLineNumAtCharPos(0), 0);
  EXPECT_FALSE(paragraph.IsLaidOut());
  while (!paragraph.LayOutMore(5000)) {
  }
  const int32_t height = paragraph.EstimateHeight();
  EXPECT_NEAR(guess, height, height / 2);
  EXPECT_EQ(paragraph.GetHeight(), height);
  paragraph.ReleaseShapes();
  EXPECT_EQ(paragraph.GetHeight(), height);
}

// A change can give other widths to letters far from it, as when the first one turns the paragraph round: all lines
// have to be where they would be found anew.
TEST(AtsuPara, BreaksAllLinesThatTakeOtherShapes) {
  const std::u16string_view words[] = {u"some ",       u"\u05D0\u05D1 ", u"\u65E5\u672C  ", u"\u0628\u064A\u062A",
                                       u"\u00A0(12) ", u"\U0001F600 ",   u"\u0627\u200D",   u"AVA To "};
  uint32_t random = 11;
  auto any = [&](size_t count) {
    return (random = random * 1664525 + 1013904223) / 256 % static_cast<uint32_t>(count);
  };
  for (int round = 0; round < 300; ++round) {
    AtsuPara paragraph;
    std::u16string text;
    for (const size_t units = 100 + any(450); text.size() < units;) text += words[any(std::size(words))];
    Set(paragraph, text, 150);
    // Each letter goes before the last one, so the paragraph begins with Latin, then Hebrew, then
    // Latin again, and its direction turns each time.
    for (const std::u16string_view first : {u"b", u"\u05D0", u"c"}) {
      Lines(paragraph);
      paragraph.InsertUnicodeText(first, 0);
      const std::vector<uint32_t> lines = Lines(paragraph);
      // The detour over another width makes the old breaks useless, so those at 150 are found
      // without help from them.
      paragraph.SetWrapWidth(200);
      paragraph.SetWrapWidth(150);
      ASSERT_EQ(Lines(paragraph), lines) << round;
    }
  }
}

// Wherever one looks and writes in a long text: in the end all lines are where they are in a paragraph that is new.
TEST(AtsuPara, FindsLinesAnywhereInLongTexts) {
  uint32_t random = 7;
  // Divides by 256 and not by 65536: 24 bits are left, as 16 would never reach offsets behind
  // 65535.
  auto any = [&](uint32_t count) { return (random = random * 1664525 + 1013904223) / 256 % count; };
  std::u16string text;
  while (text.size() < 300'000) text += std::u16string(1 + any(9), static_cast<char16_t>('a' + any(26))) + u' ';
  AtsuPara paragraph;
  Set(paragraph, text, 200);
  // Looks at the end first. A line takes fewer than 100 units here, so its start must lie behind
  // 299,900 while most of the text before it is still a guess.
  const uint32_t last = paragraph.GetCharPosAtLineNum(paragraph.GetLineNumAtCharPos(300'000));
  EXPECT_GT(last, 299'900u);
  EXPECT_FALSE(paragraph.IsLaidOutTo(100'000)) << "not all before it";
  for (int change = 0; change < 200; ++change) {
    const uint32_t at = any(paragraph.GetTextLength());
    const int32_t line = paragraph.GetLineNumAtCharPos(at);
    const uint32_t start = paragraph.GetCharPosAtLineNum(line), end = paragraph.GetCharPosAtLineNum(line + 1);
    ASSERT_TRUE(start <= at && at < end && end - start < 100) << start << " " << at << " " << end;
    if (change % 4 == 0) paragraph.InsertUnicodeText(u"some more ", at);
    // Every other deletion can take up to 19,999 units, and so whole stretches of known and
    // guessed lines at once; the rest take at most 19.
    if (change % 4 == 1) paragraph.DeleteText(at, any(change % 8 == 1 ? 20'000 : 20));
    if (change % 4 == 2) paragraph.LayOutMore(any(3000));
    if (change == 100) paragraph.InsertUnicodeText(text.substr(0, 60'000), at);
  }
  while (!paragraph.LayOutMore(5000)) {
  }
  AtsuPara fresh;
  Set(fresh, paragraph.GetText(), 200);
  EXPECT_EQ(Lines(paragraph), Lines(fresh));

  Set(fresh, u"short", 200);  // and when the long text goes again before anybody asks
  fresh.InsertUnicodeText(text, 0);
  // Up to 9 units of the long text are left before "short", and the next call takes those. No
  // guessed line may remain in the estimate.
  fresh.DeleteText(0, 300'000);
  fresh.DeleteText(0, fresh.GetTextLength() - 5);
  EXPECT_EQ(fresh.EstimateLineCount(), 1);
}

TEST(AtsuPara, DrawsLines) {
  GWorld world = NewGWorld(32, {0, 0, 100, 200});
  SetPort(world.get());
  auto inkRows = [&] {  // the first and the last
    std::pair<int, int> rows{-1, -1};
    for (int v = 0; v < 100; ++v)
      for (int h = 0; h < 200; ++h)
        if ((*world->Direct().At(h, v) & 0xFFFFFF) != 0xFFFFFF) rows = {rows.first < 0 ? v : rows.first, v};
    return rows;
  };
  AtsuPara paragraph;
  Set(paragraph, u"HH HH HH HH", 30);
  const int32_t height = paragraph.GetHeight() / 4;
  int32_t top = 10;
  // The bottom leaves room for the margin, two lines and 3 pixels of the third, which is cut and
  // so not drawn. The result 6 is where that third line begins; top moves by two lines, without
  // the margin.
  EXPECT_EQ(paragraph.DrawText(20, top, 10 + 2 + 2 * height + 3, true), 6u);
  EXPECT_EQ(top, 10 + 2 * height);
  const auto [first, last] = inkRows();
  EXPECT_GE(first, 12);
  EXPECT_LT(last, 12 + 2 * height);
  // Two lines lie above the port. They are passed all the same, so top moves by all four, from -2
  // to 2 heights.
  top = -2 * height;
  EXPECT_EQ(paragraph.DrawText(20, top, 100), 11u);
  EXPECT_EQ(top, 2 * height);

  const Rect selected = GetRegionBounds(paragraph.GetHighlightRgn(1, 7, 20, 10, {0, 0, 100, 200}));
  EXPECT_EQ(selected.top, 12);
  EXPECT_EQ(selected.bottom, 12 + 3 * height);
  EXPECT_EQ(selected.left, 23);
  EXPECT_TRUE(EmptyRgn(paragraph.GetHighlightRgn(1, 7, 20, 10, {90, 0, 100, 200})));
}
}  // namespace
}  // namespace qz
