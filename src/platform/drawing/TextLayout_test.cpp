#include "platform/toolbox/TextLayout.h"

#include <gtest/gtest.h>

#include <ctime>
#include <set>

#include "platform/drawing/Port.h"
#include "platform/toolbox/Fonts.h"

namespace qz {
namespace {
const TextStyle kStyle;

uint32_t Size(const TextLayout& layout) { return static_cast<uint32_t>(layout.Text().size()); }
Fixed Width(TextLayout& layout, uint32_t start = 0, uint32_t length = ~0u) {
  return layout.GetTypographicBounds({start, length}).after;
}
Fixed Width(std::u16string_view text) {
  TextLayout layout;
  layout.SetText(text);
  return Width(layout);
}
std::string UTF8(std::u16string_view text) {
  std::string bytes;
  for (char16_t unit : text)
    bytes += unit < 128 ? std::string(1, static_cast<char>(unit)) : "\\" + std::to_string(unit);
  return bytes;
}

TEST(TextLayout, KeepsItsStylesWithTheText) {
  auto runs = [](const TextLayout& layout) {  // each as its font's number and its length
    std::string found;
    for (uint32_t at = 0; at < Size(layout) || found.empty();) {
      const TextLayout::Run& run = layout.GetRunStyle(at);
      EXPECT_EQ(run.range.start, at);
      found += std::to_string(run.style.font) + ":" + std::to_string(run.range.length) + " ";
      at += run.range.length;
    }
    return found;
  };
  auto font = [](int16_t number) {
    TextStyle style;
    style.font = number;
    return style;
  };
  TextLayout layout;
  layout.SetRunStyle({}, font(1));
  EXPECT_EQ(runs(layout), "1:0 ");
  layout.InsertText(0, u"0123456789");
  EXPECT_EQ(runs(layout), "1:10 ");
  layout.SetRunStyle({3, 4}, font(2));
  EXPECT_EQ(runs(layout), "1:3 2:4 1:3 ");
  layout.InsertText(7, u"abc");  // what is typed continues the style before it
  layout.InsertText(0, u"x");
  EXPECT_EQ(runs(layout), "1:4 2:7 1:3 ");
  layout.SetRunStyle({2, 4}, font(3));
  EXPECT_EQ(runs(layout), "1:2 3:4 2:5 1:3 ");
  layout.DeleteText({1, 6});
  EXPECT_EQ(runs(layout), "1:1 2:4 1:3 ");
  EXPECT_EQ(layout.Text(), u"x6abc789");
  layout.SetText(u"four");
  EXPECT_EQ(runs(layout), "1:1 2:3 ");
  layout.DeleteText({0, 100});
  EXPECT_EQ(runs(layout), "1:0 ");
}

TEST(TextLayout, MeasuresTexts) {
  TextLayout layout;
  const TextBounds none = layout.GetTypographicBounds({});
  EXPECT_EQ(none.after, 0);
  EXPECT_GT(none.ascent, none.descent);
  layout.SetText(u"one two");
  const Fixed width = Width(layout);
  EXPECT_EQ(width, Width(layout, 0, 3) + Width(layout, 3, 4));
  EXPECT_EQ(layout.GetTypographicBounds({0, 7}).ascent, none.ascent);

  TextStyle large = kStyle;
  large.size = 2 * kStyle.size;
  layout.SetRunStyle({4, 3}, large);
  EXPECT_GT(Width(layout), width);
  EXPECT_EQ(layout.GetTypographicBounds({0, 4}).ascent, none.ascent);
  EXPECT_GT(layout.GetTypographicBounds({0, 7}).ascent, none.ascent);

  EXPECT_LT(Width(u"AVAVAV"), 3 * (Width(u"A") + Width(u"V")));        // kerning
  EXPECT_EQ(Width(std::u16string(40000, u'n')), 40000 * Width(u"n"));  // beyond 16 bits of points
  EXPECT_EQ(Width(u"e\u0301"), Width(u"\u00E9"));                      // an accent takes no room
  EXPECT_EQ(Width(u"e" + std::u16string(40000, u'\u0301')), Width(u"e"));
  EXPECT_EQ(Width(u"a\r"), Width(u"a"));
  EXPECT_GT(Width(u"\t"), Width(u" "));
  EXPECT_GT(Width(u"\xD800"), 0);  // half a character
}

TEST(TextLayout, BreaksLines) {
  struct {
    std::u16string_view text, fits;  // as wide as the line
    std::vector<uint32_t> ends;
  } cases[] = {
      {u"world hello", u"world", {6, 11}},  // the blank may stand out
      {u"world hello", u"world hell", {6, 11}},
      {u"world hello", u"world hello", {11}},
      {u"wwww", u"www", {3, 4}},
      {u"ww", u"", {1, 2}},
      {u"a\U0001D11E\U0001D11E", u"", {1, 3, 5}},  // two units each
      {u"e\u0301e\u0301", u"", {2, 4}},
      {u"a\r\nb\nc\r", u"wwwwwwwwww", {3, 5, 7}},
      {u"\u65E5\u672C\u8A9E", u"\u65E5\u672C", {2, 3}},
      {u"x ab\u65E5", u"x ab", {4, 5}},
      {u"x, a-b, cd", u"x, a-b, ", {8, 10}},
      {u"\u05D0\u05D1 \u05D2\u05D3", u"\u05D0\u05D1", {3, 5}},
      {u"\u200F\u200Eab", u"", {3, 4}},
      {u"\u200F\u200E\u65E5\u672C", u"", {3, 4}},
      {u"\u200F\u200E\u65E5\u672C\u200F", u"\u65E5", {3, 5}},
  };
  for (auto& c : cases) {
    TextLayout layout;
    layout.SetText(c.text);
    std::vector<uint32_t> ends;
    for (uint32_t start = 0; start < c.text.size(); start = ends.back())
      ends.push_back(layout.BreakLine(start, Width(c.fits)));
    EXPECT_EQ(ends, c.ends) << UTF8(c.text);
  }
}

TEST(TextLayout, KeepsCharactersWhole) {
  TextLayout layout;
  layout.SetText(u"\U0001D11E\U0001D11E");
  const Fixed letter = Width(layout, 0, 2);
  for (Fixed width = 0; width < 2 * letter; width += letter / 8) {
    EXPECT_EQ(layout.BreakLine(0, width), 2u);
    EXPECT_EQ(layout.PositionToOffset({0, 4}, width) % 2, 0u);
  }
  EXPECT_EQ(layout.LeftwardCursorPosition({0, 4}, 3), 2u);
}

TEST(TextLayout, FindsPlacesInEveryDirection) {
  struct {
    std::u16string_view text;
    bool isRightToLeft;
    std::vector<uint32_t> fromTheLeft;  // the carets
  } cases[] = {
      {u"abc", false, {0, 1, 2, 3}},
      {u"\u05D0\u05D1\u05D2", true, {3, 2, 1, 0}},
      {u"ab\u05D0\u05D1cd", false, {0, 1, 2, 3, 4, 5, 6}},
      {u"\u05D0ab", true, {3, 2, 1, 0}},
      {u"e\u0301x", false, {0, 2, 3}},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(UTF8(c.text));
    TextLayout layout;
    layout.SetText(c.text);
    const TextRange all{0, Size(layout)};
    EXPECT_EQ(layout.IsRightToLeft(), c.isRightToLeft);
    uint32_t offset = c.fromTheLeft.front();
    EXPECT_EQ(layout.LeftwardCursorPosition(all, offset), offset);
    std::set<uint32_t> seen;
    for (Fixed x = -1;;) {
      const Fixed place = layout.OffsetToPosition(all, offset).upperX;
      EXPECT_GT(place, x);
      EXPECT_EQ(layout.PositionToOffset(all, place), offset);
      seen.insert(offset);
      x = place;
      const uint32_t next = layout.RightwardCursorPosition(all, offset);
      if (next == offset) break;
      EXPECT_EQ(layout.LeftwardCursorPosition(all, next), offset);
      offset = next;
    }
    EXPECT_EQ(offset, c.fromTheLeft.back());
    EXPECT_EQ(seen, std::set<uint32_t>(c.fromTheLeft.begin(), c.fromTheLeft.end()));
  }
}

TEST(TextLayout, FindsPlacesBesideWhatTakesNoRoom) {
  TextLayout layout;
  layout.SetText(u"\u05D0\u05D1\r");
  for (uint32_t offset : {0, 1})
    EXPECT_EQ(layout.PositionToOffset({0, 3}, layout.OffsetToPosition({0, 3}, offset).upperX), offset);
}

TEST(TextLayout, TellsWhichHalfIsHit) {
  TextLayout layout;
  layout.SetText(u"ww");
  const Fixed letter = Width(u"w");
  bool leading;
  EXPECT_EQ(layout.PositionToOffset({0, 2}, letter / 4, &leading), 0u);
  EXPECT_TRUE(leading);
  EXPECT_EQ(layout.PositionToOffset({0, 2}, letter * 3 / 4, &leading), 1u);
  EXPECT_FALSE(leading);
  EXPECT_EQ(layout.PositionToOffset({0, 2}, letter * 9, &leading), 2u);
  EXPECT_EQ(layout.PositionToOffset({0, 2}, -letter, &leading), 0u);
  EXPECT_EQ(layout.PositionToOffset({1, 1}, 0), 1u);
}

TEST(TextLayout, StepsByWords) {
  TextLayout layout;
  layout.SetText(u"one two");
  EXPECT_EQ(layout.StepOn(1, TextStep::kWord), 3u);
  EXPECT_EQ(layout.StepOn(3, TextStep::kWord), 4u);  // blanks lie between words
  EXPECT_EQ(layout.StepBack(6, TextStep::kWord), 4u);
  EXPECT_EQ(layout.StepBack(0, TextStep::kWord), 0u);
  layout.SetText(u"one \u05D0\u05D1 two");
  EXPECT_EQ(layout.StepOn(7, TextStep::kWord), 10u);

  // What was found out about a text holds for no other.
  TextLayout other;
  other.SetText(u"four or");
  EXPECT_EQ(layout.StepOn(0, TextStep::kWord), 3u);
  EXPECT_EQ(other.StepOn(0, TextStep::kWord), 4u);
  other.InsertText(4, u"s");
  EXPECT_EQ(other.StepOn(0, TextStep::kWord), 5u);
  other.DeleteText({0, 2});
  EXPECT_EQ(other.StepOn(0, TextStep::kWord), 3u);
}

// Two letters make a flag, so only a row's beginning tells where each one ends.
TEST(TextLayout, StepsOverManyFlags) {
  std::u16string flags;
  constexpr uint32_t kCount = 40'000;
  for (uint32_t i = 0; i < kCount; ++i) flags += u"\U0001F1E9\U0001F1EA";
  TextLayout layout;
  layout.SetText(flags);
  const std::clock_t start = std::clock();
  uint32_t steps = 0;
  for (uint32_t at = 0; at < flags.size(); ++steps) at = layout.StepOn(at, TextStep::kWord);
  EXPECT_EQ(steps, kCount);
  EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
}

TEST(TextLayout, HighlightsWhatIsSelected) {
  TextLayout layout;
  layout.SetText(u"ab\u05D0\u05D1cd");
  const Fixed x = IntToFixed(10), y = IntToFixed(50);
  const TextBounds bounds = layout.GetTypographicBounds({0, 6});
  const Rect whole = GetRegionBounds(layout.GetTextHighlight({0, 6}, {0, 99}, x, y));
  EXPECT_EQ(whole.left, 10);
  EXPECT_EQ(whole.right, 10 + bounds.after / 65536);
  EXPECT_EQ(whole.bottom - whole.top, (bounds.ascent + bounds.descent) / 65536);
  const Region parts = layout.GetTextHighlight({0, 6}, {1, 2}, x, y);  // "b" and, further right, the first letter
  const int16_t second = static_cast<int16_t>(10 + Width(layout, 0, 2) / 65536 + 1);
  EXPECT_TRUE(PtInRgn({49, static_cast<int16_t>(second - 3)}, parts));
  EXPECT_FALSE(PtInRgn({49, second}, parts));
  EXPECT_TRUE(EmptyRgn(layout.GetTextHighlight({0, 2}, {2, 2}, x, y)));
}

// A text of several pieces, changed in many places, against one that got the same text at once.
TEST(TextLayout, ShapesLongTextsInPieces) {
  const std::u16string_view words[] = {u"some more ", u"(\u05D0\u05D1) ", u"12 ",          u"\u0633\u0644\u0627\u0645 ",
                                       u"x\u0301 ",   u"\U0001F600",      u"\u65E5\u672C", u"and, "};
  uint32_t random = 1;
  auto any = [&](uint32_t count) { return (random = random * 1664525 + 1013904223) / 65536 % count; };
  for (const bool isMixed : {false, true}) {
    TextLayout layout;
    layout.SetText(u"some words to begin with");
    for (int change = 0; change < 200; ++change) {
      const uint32_t at = layout.StepBack(any(Size(layout)) + 1, TextStep::kWord);
      std::u16string added;
      for (uint32_t i = any(40); i > 0; --i) added += isMixed ? words[any(std::size(words))] : words[any(2) * 7];
      TextStyle style;
      style.size = IntToFixed(static_cast<int>(10 + any(3)));
      if (change % 4 == 1) layout.DeleteText({at, any(200)});
      if (change % 4 == 2) layout.SetRunStyle({at, any(300)}, style);
      layout.InsertText(at, added);
      layout.IsRightToLeft();
      const uint32_t typed = any(Size(layout)) + 1;  // a letter once more, or not
      if (layout.Text()[typed - 1] >= 0xD800) continue;
      if (change % 2)
        layout.InsertText(typed, layout.Text().substr(typed - 1, 1));
      else
        layout.DeleteText({typed - 1, 1});
      if (change % 40 != 39) {
        Width(layout, any(Size(layout)), 100);  // some of it is known at each change
        continue;
      }
      TextLayout fresh;
      fresh.SetText(layout.Text());
      for (uint32_t start = 0; start < Size(layout);) {
        const TextLayout::Run& run = layout.GetRunStyle(start);
        fresh.SetRunStyle(run.range, run.style);
        start += run.range.length;
      }
      EXPECT_EQ(layout.IsRightToLeft(), fresh.IsRightToLeft());
      for (uint32_t start = 0, end; start < Size(layout); start = end) {
        end = layout.BreakLine(start, IntToFixed(300));
        ASSERT_EQ(end, fresh.BreakLine(start, IntToFixed(300)));
        const TextRange line{start, end - start};
        const TextBounds bounds = layout.GetTypographicBounds(line), expected = fresh.GetTypographicBounds(line);
        EXPECT_EQ(bounds.after, expected.after);
        EXPECT_EQ(bounds.ascent, expected.ascent);
        for (uint32_t offset = start; offset < end; offset += 3)
          EXPECT_EQ(layout.OffsetToPosition(line, offset).upperX, fresh.OffsetToPosition(line, offset).upperX);
      }
    }
    layout.ReleaseShapes();
    EXPECT_EQ(Width(layout), Width(layout, 0, 700) + Width(layout, 700));
  }
}

TEST(TextLayout, KeepsLettersJoinedInLongTexts) {
  const std::u16string word = u"(\u0633\u0644\u0627\u0645) ";
  TextLayout layout;
  for (int i = 0; i < 200; ++i) layout.InsertText(0, word);
  EXPECT_EQ(Width(layout), 200 * Width(word));
}

// Of a very long line only what somebody asks about is looked at. It has to be as on a line of its own.
TEST(TextLayout, FindsPlacesOnVeryLongLines) {
  const std::u16string_view words[] = {u"some ",          u"12-3 ",       u"\u05D3\u05D4\u05D5 ",
                                       u"\u05D6\u05D7, ", u"(\u05D0 b) ", u"- "};
  uint32_t random = 3;
  auto any = [&](size_t count) {
    return (random = random * 1664525 + 1013904223) / 256 % static_cast<uint32_t>(count);
  };
  for (const std::u16string_view own : {u"abc", u"\u05D0\u05D1\u05D2"}) {
    std::u16string text;
    std::vector<uint32_t> starts;  // of words in the paragraph's direction
    while (text.size() < 40'000) {
      starts.push_back(static_cast<uint32_t>(text.size()));
      (text += own) += u' ';
      for (uint32_t i = any(60); i > 0; --i) text += words[any(std::size(words))];
    }
    TextLayout layout;
    layout.InsertText(0, text);
    const bool isRightToLeft = layout.IsRightToLeft();
    layout.SetLineFlush(isRightToLeft ? TextFlush::kRight : TextFlush::kLeft, IntToFixed(500));
    const TextRange whole{0, Size(layout)};
    for (int i = 0; i < 100; ++i) {
      const size_t first = any(starts.size() - 4);
      const TextRange line{starts[first], starts[first + 3] + 3 - starts[first]};
      const uint32_t offset = line.start + 1 + any(line.length - 2);
      SCOPED_TRACE(std::to_string(isRightToLeft) + " " + std::to_string(offset));
      const Fixed before = Width(layout, 0, line.start) * (isRightToLeft ? -1 : 1);
      Fixed second, expectedSecond;
      constexpr Fixed far = IntToFixed(3000);
      const Fixed x = layout.OffsetToPosition(whole, offset, &second).upperX - before;
      EXPECT_EQ(x, layout.OffsetToPosition(line, offset, &expectedSecond).upperX);
      EXPECT_EQ(second - before, expectedSecond);
      EXPECT_EQ(layout.PositionToOffset(whole, x + before + 9), layout.PositionToOffset(line, x + 9));
      EXPECT_EQ(layout.LeftwardCursorPosition(whole, offset), layout.LeftwardCursorPosition(line, offset));
      EXPECT_EQ(layout.RightwardCursorPosition(whole, offset), layout.RightwardCursorPosition(line, offset));
      const TextRange selected{offset, std::min<uint32_t>(any(20), line.start + line.length - offset)};
      const auto spans = layout.GetHighlightSpans(whole, selected, {x + before - far, x + before + far});
      const auto expected = layout.GetHighlightSpans(line, selected);
      Fixed width = 0;
      for (const auto& span : spans) width += span.right - span.left;
      for (const auto& span : expected) width -= span.right - span.left;
      EXPECT_EQ(width, 0);
    }
  }
}

// In a long text the directions are found again only around a change.
TEST(TextLayout, KeepsItsDirectionsRightWhileItChanges) {
  const std::u16string_view words[] = {u"some ",
                                       u"words, ",
                                       u"12-3 ",
                                       u"\u05D0\u05D1/ ",
                                       u"\u05D3\u05D4\u05D5 ",
                                       u"\u05D6\u05D7. ",
                                       u"45% ",
                                       u"- ",
                                       u"\u0633\u0644\u0627\u0645 ",
                                       u"(\u05D0\u05D1) ",
                                       u"[\u05D0\u05D1 and (more) \u05D2\u05D3] "};
  uint32_t random = 5;
  auto any = [&](size_t count) {
    return (random = random * 1664525 + 1013904223) / 256 % static_cast<uint32_t>(count);
  };
  auto some = [&](size_t units) {
    std::u16string text;
    while (text.size() < units) text += words[any(std::size(words))];
    return text;
  };
  for (const std::u16string_view first : {u"some ", u"\u05D0\u05D1 ", u"some \u202B "}) {
    TextLayout layout;
    layout.InsertText(0, std::u16string(first) + some(100'000));
    for (int change = 0; change < 60; ++change) {
      const uint32_t at = layout.StepBack(5 + any(Size(layout) - 5), TextStep::kWord);
      change % 3 ? layout.InsertText(at, some(1 + any(30))) : layout.DeleteText({at, any(change % 2 ? 9000 : 30)});
      if (any(3) == 0) continue;
      layout.IsRightToLeft();
      if (any(2)) continue;
      TextLayout fresh;
      fresh.InsertText(0, layout.Text());
      for (uint32_t offset = 0; offset < Size(layout); offset = fresh.GetDirection(offset).end) {
        ASSERT_EQ(layout.GetDirection(offset).level, fresh.GetDirection(offset).level)
            << UTF8(first) << change << " at " << at << ": " << offset;
        ASSERT_EQ(layout.GetDirection(offset).end, fresh.GetDirection(offset).end);
      }
    }
  }
}

struct Drawing : testing::Test {
  Drawing() { SetPort(world.get()); }
  Rect Ink(bool (*isMeant)(uint32_t) = [](uint32_t color) { return color != 0xFFFFFF; }) {
    Rect found{};
    for (int16_t v = 0; v < 60; ++v)
      for (int16_t h = 0; h < 200; ++h)
        if (isMeant(*world->Direct().At(h, v) & 0xFFFFFF)) {
          Rect dot{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
          found = EmptyRect(found) ? dot : GetRegionBounds(UnionRgn(Region(found), Region(dot)));
        }
    return found;
  }
  std::vector<uint32_t> Pixels() {
    std::vector<uint32_t> pixels;
    for (int v = 0; v < 60; ++v)
      for (int h = 0; h < 200; ++h) pixels.push_back(*world->Direct().At(h, v) & 0xFFFFFF);
    return pixels;
  }
  void EraseWorld() {
    cairo_set_source_rgb(world->Painter(), 1, 1, 1);
    cairo_paint(world->Painter());
  }
  GWorld world = NewGWorld(32, {0, 0, 60, 200});
  TextLayout layout;
};

TEST_F(Drawing, PutsTheLineOnItsBaseline) {
  layout.SetText(u"HH HH");
  TextStyle red = kStyle;
  red.color = {0xFFFF, 0, 0};
  layout.SetRunStyle({3, 2}, red);
  layout.DrawText(nullptr, {0, 5}, IntToFixed(20), IntToFixed(40));
  const Rect ink = Ink();
  EXPECT_EQ(ink.bottom, 40);
  EXPECT_NEAR(ink.left, 20, 2);
  EXPECT_NEAR(ink.right, 20 + Width(layout) / 65536, 2);
  const Rect redInk = Ink([](uint32_t color) { return color >> 16 == 0xFF && color != 0xFFFFFF; });
  EXPECT_NEAR(redInk.left, 20 + Width(layout, 0, 3) / 65536, 2);
  EXPECT_EQ(redInk.right, ink.right);
}

TEST_F(Drawing, GoesOnAfterAnImpossibleSize) {
  layout.SetText(u"H");
  TextStyle style;
  style.size = IntToFixed(INT32_MAX);
  layout.SetRunStyle({0, 1}, style);
  layout.DrawText(nullptr, {0, 1}, 0, 0);
  EraseWorld();
  layout.SetRunStyle({0, 1}, kStyle);
  layout.DrawText(nullptr, {0, 1}, IntToFixed(20), IntToFixed(40));
  EXPECT_FALSE(EmptyRect(Ink()));
}

TEST_F(Drawing, StandsUprightInAContext) {
  layout.SetText(u"FL\u05D0");
  layout.DrawText(nullptr, {0, 3}, IntToFixed(20), IntToFixed(40));
  const std::vector<uint32_t> expected = Pixels();
  EraseWorld();
  layout.DrawText(CreateCGContextForPort(world.get()).get(), {0, 3}, IntToFixed(20), IntToFixed(60 - 40));
  EXPECT_TRUE(Pixels() == expected);
}

TEST_F(Drawing, DrawsOneLineOfAParagraph) {
  struct {
    std::u16string_view text;
    TextRange line;
  } cases[] = {{u"MMMM HH", {5, 2}}, {u"\u05D0\u05D0\u05D0\u05D0 \u05D1\u05D1", {5, 2}}, {u"HH MMMM", {0, 3}}};
  for (auto& c : cases) {
    SCOPED_TRACE(UTF8(c.text));
    EraseWorld();
    layout.SetText(c.text);
    layout.DrawText(nullptr, c.line, IntToFixed(20), IntToFixed(40));
    const Rect part = Ink();
    EraseWorld();
    layout.SetText(c.text.substr(c.line.start, c.line.length));
    layout.DrawText(nullptr, {0, c.line.length}, IntToFixed(20), IntToFixed(40));
    EXPECT_EQ(part, Ink());
    EXPECT_FALSE(EmptyRect(part));
  }
}

TEST_F(Drawing, DrawsWhatShowsOfALongLine) {
  struct {
    std::u16string_view word;
    int seen;  // the place on the line that is at the port's left edge
  } cases[] = {{u"some more ", 0},
               {u"some more ", 20'000},
               {u"\u05D0\u05D1\u05D2\u05D3 ", 0},
               {u"\u05D0\u05D1\u05D2\u05D3 ", 20'000}};
  for (auto& c : cases) {
    SCOPED_TRACE(UTF8(c.word));
    EraseWorld();
    std::u16string text;
    while (text.size() < 15'000) text += c.word;
    layout.SetText(text);
    layout.DrawText(nullptr, {0, Size(layout)}, IntToFixed(-c.seen), IntToFixed(40));
    const Rect ink = Ink();
    EXPECT_LT(ink.left, 15);
    EXPECT_GT(ink.right, 185);
  }
}

TEST_F(Drawing, AlignsLines) {
  layout.SetText(u"HH HH");
  const int width = static_cast<int>(Width(layout, 0, 2) / 65536);
  const struct {
    TextFlush flush;
    int left;
  } cases[] = {{TextFlush::kLeft, 10}, {TextFlush::kCenter, 10 + (150 - width) / 2}, {TextFlush::kRight, 160 - width}};
  for (auto& c : cases) {
    EraseWorld();
    layout.SetLineFlush(c.flush, IntToFixed(150));
    layout.DrawText(nullptr, {0, 3}, IntToFixed(10), IntToFixed(40));  // the blank at its end doesn't count
    EXPECT_NEAR(Ink().left, c.left, 2);
    EXPECT_EQ(layout.OffsetToPosition({0, 3}, 0).upperX / 65536, c.left - 10);
  }
}
}  // namespace
}  // namespace qz
