/*
 * Checks the printer by its pixels: texts with mixed styles and directions are drawn into
 * pictures, whose rows are then compared. CompareBlocks draws a text once as a whole and again in
 * blocks of several heights, while a separate AtsuEdit of the same width tells where the next
 * block has to begin. The other tests look at when EOF turns true, at a very narrow column and at
 * a printer that has no graphics.
 */
#include "text/StyledTextPrinter.h"

#include <gtest/gtest.h>

#include "graphics/RuntimeGraphics.h"
#include "qzruntime/graphics/runPicture.h"
#include "qzruntime/text/StyledTextPrinter.h"
#include "support/Alerts.h"
#include "support/Drawn.h"

namespace qz {
namespace {
constexpr int kWidth = 200, kHeight = 300;

// White paper.
struct Paper {
  Paper() {
    const Rect whole{0, 0, kHeight, kWidth};
    Context().FillRect(whole);
    Context().EraseRect(whole);
  }
  Graphics& Context() const { return *ContextOf(graphics.get()); }
  std::string Rows(int top, int bottom) const {
    // GetPort names no paper, so this one's graphics are selected first; CompareBlocks has two
    // papers at the same time.
    Context().SelectGraphics();
    return Drawn(GetPort(), {ToCoordinate(top), 0, ToCoordinate(bottom), kWidth});
  }
  // Stands before graphics, whose initializer reads it. Both are there when the constructor's body
  // draws.
  Object picture = Object::Adopt(newPicture(kWidth, kHeight, 32));
  Object graphics = Object::Adopt(pictureGraphicsGetter(picture.get(), 0));
};

AtsuEdit::Part Text(std::u16string_view text) {
  AtsuEdit edit;
  edit.SetFont(string("DejaVu Sans"), 0, -1);
  edit.InsertUnicodeText(text);
  edit.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 30, 60);
  // The 24 characters are the heading with its return, which both letters share. Bold begins at
  // 30, inside the second paragraph, so lines differ in height and style.
  edit.SetIntAttribute(AtsuEdit::kSize, 20, 0, 24);
  edit.SetAlignment(AtsuEdit::Alignment::kCenter, 0, 1);
  return edit.GetPart(0, edit.GetTextLength());
}
const std::u16string kLetter =
    u"A heading in the middle\rThis paragraph has several lines, of which some are bold in their beginning, and it "
    u"goes on for quite a while.\r\rAnd a last one, which is short.";
// After its first word, each paragraph has lines that begin in the other direction.
const std::u16string kMixedLetter =
    u"A heading in the middle\r\u05D0\u05D1\u05D2 Debian 12, Debian 13, (Linux), and more of them, or others: Debian "
    u"\u05D3\u05D4\u05D5.\rAnd \u05E9\u05DC\u05D5\u05DD \u05E2\u05D5\u05DC\u05DD 12, "
    u"\u05E9\u05DC\u05D5\u05DD (\u05E2\u05D5\u05DC\u05DD), \u05E9\u05DC\u05D5\u05DD "
    u"\u05E2\u05D5\u05DC\u05DD \u05E2\u05D5\u05DC\u05DD \u05E9\u05DC\u05D5\u05DD, here.\r"
    u"\u0633\u0646\u0629 10-11 12-13 14-15 16-17 18-19 20-21 22-23 24-25 26-27 28-29 30-31.";

// Blocks that follow one another closely make the same picture as a single one.
void CompareBlocks(const AtsuEdit::Part& text) {
  const Paper whole;
  const Object all = NewStyledTextPrinter(whole.graphics.get(), kWidth, text);
  EXPECT_FALSE(styledPrinterEOF(all.get(), 0));
  styledPrinterDrawBlock(all.get(), 0, 0, kHeight);
  EXPECT_TRUE(styledPrinterEOF(all.get(), 0));

  // Never drawn: it only gives the heights of the lines, which the blocks have to follow.
  AtsuEdit edit;
  edit.SetWrapWidth(kWidth);
  edit.ReplacePart(0, 0, text);
  constexpr int kMargin = 2;
  for (const int height : {30, 45, 70, 120}) {
    const Paper paper;
    const Object printer = NewStyledTextPrinter(paper.graphics.get(), kWidth, text);
    int blocks = 0;
    std::optional<AtsuEdit::Line> next = edit.GetLine(0);
    for (int top = 0; !styledPrinterEOF(printer.get(), 0); ++blocks) {
      // A printer that never came to its end would loop forever; this stops it after 20 blocks, or
      // as soon as the lines have run out before the printer has.
      ASSERT_TRUE(next && blocks < 20) << height;
      styledPrinterDrawBlock(printer.get(), 0, top, height);
      for (int room = height - kMargin; next && next->bottom - next->top <= room; next = edit.GetLineBelow(*next)) {
        room -= next->bottom - next->top;
        top += next->bottom - next->top;
      }
    }
    EXPECT_FALSE(next);
    EXPECT_GT(blocks, 1);
    EXPECT_TRUE(paper.Rows(0, kHeight) == whole.Rows(0, kHeight)) << height;
  }
}
TEST(StyledTextPrinter, DrawsInBlocksWhatItDrawsAtOnce) {
  CompareBlocks(Text(kLetter));
  CompareBlocks(Text(kMixedLetter));
}

TEST(StyledTextPrinter, EndsOnce) {
  const Paper paper;
  const std::string blank = paper.Rows(0, kHeight);
  const Object empty = NewStyledTextPrinter(paper.graphics.get(), kWidth, {});
  EXPECT_FALSE(styledPrinterEOF(empty.get(), 0));
  styledPrinterDrawBlock(empty.get(), 0, 0, 100);
  EXPECT_TRUE(styledPrinterEOF(empty.get(), 0));

  const Object printer = NewStyledTextPrinter(paper.graphics.get(), kWidth, Text(kLetter));
  // None of these has room for a line, so nothing may be drawn and no text may be lost.
  for (const int height : {5, 0, -100}) {
    styledPrinterDrawBlock(printer.get(), 0, 0, height);
    EXPECT_FALSE(styledPrinterEOF(printer.get(), 0)) << height;
  }
  EXPECT_EQ(paper.Rows(0, kHeight), blank);
  styledPrinterDrawBlock(printer.get(), 0, 0, 60);
  // The wider wrap applies to what the first block has left over.
  styledPrinterWidthSetter(printer.get(), 0, 10'000);
  styledPrinterDrawBlock(printer.get(), 0, 100, 80);
  EXPECT_TRUE(styledPrinterEOF(printer.get(), 0)) << "each paragraph is one line now";
  const std::string drawn = paper.Rows(0, kHeight);
  EXPECT_NE(drawn, blank);
  styledPrinterDrawBlock(printer.get(), 0, 200, 80);
  EXPECT_EQ(paper.Rows(0, kHeight), drawn);
}

// Cuts the text after nearly every letter, also where its direction changes. The marks that
// RemoveStart puts in must not take up lines of their own.
TEST(StyledTextPrinter, GoesOnInAColumnNarrowerThanALetter) {
  const std::u16string text = u"\u05D0\u05D1\u05D2abc(\u05D3)12";
  AtsuEdit edit;
  edit.InsertUnicodeText(text);
  for (const int lines : {1, 3}) {
    const Paper paper;
    const Object printer = NewStyledTextPrinter(paper.graphics.get(), 5, edit.GetPart(0, edit.GetTextLength()));
    const int32_t height = lines * (edit.GetLine(0).bottom - edit.GetLine(0).top) + 2;
    int blocks = 0;
    for (; !styledPrinterEOF(printer.get(), 0) && blocks < 20; ++blocks)
      styledPrinterDrawBlock(printer.get(), 0, 0, height);
    // The 11 letters divided by the lines of a block, rounded up: 11 blocks for one line, and (11
    // + 2) / 3 = 4 for three.
    EXPECT_EQ(blocks, (11 + lines - 1) / lines) << "a letter in each line";
  }
}

TEST(StyledTextPrinter, DrawsNothingWithoutAGraphics) {
  const Object printer = NewStyledTextPrinter(nullptr, kWidth, Text(kLetter));
  // The block reports and returns before it touches the text, so the printer isn't at its end.
  styledPrinterDrawBlock(printer.get(), 0, 0, 100);
  EXPECT_FALSE(styledPrinterEOF(printer.get(), 0));
  EXPECT_EQ(TakeAlerts().size(), 1u);
}
}  // namespace
}  // namespace qz
