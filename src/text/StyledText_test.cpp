/*
 * Checks styled text through the runtime's functions: ranges get styles, and the runs are read
 * back as short strings and compared. The fixture makes a fresh object for each test and has
 * helpers that write runs and ranges as such strings. Equal neighbours are joined only on reading,
 * so the order of calls matters: a TextRangeGetter right after a change still shows the runs
 * divided, while Runs and Places ask for the count first and see them joined. The last test
 * compares many random changes with a simple model.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>
#include <vector>

#include "qzruntime/runtime/accessors.h"
#include "qzruntime/text/MTStyledText.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"
#include "text/MTStyledText.h"
#include "text/StyledTextBaseImp.h"

namespace qz {
namespace {
string Str(std::string_view text, uint32_t encoding = kASCII) { return string(text, encoding); }

class StyledTexts : public testing::Test {
 protected:
  void SetText(std::string_view text, uint32_t encoding = kASCII) {
    StyledTextSetter(t, 0, Str(text, encoding).storage());
  }
  std::string Text() { return std::string(string::Adopt(StyledTextGetter(t, 0)).Bytes()); }
  int32_t Count() { return StyledTextRunCountGetter(t, 0); }
  // The object lives on in run_, so the pointer holds only until the next call of Run.
  StyleRunData* Run(int32_t index) {
    run_ = Object::Adopt(StyledTextRunGetter(t, index));
    return Instance<StyleRunData>(run_.get());
  }
  Object NewRun(const char* text) {
    Object run = Object::Adopt(CreateInstance(StyleRunClass()));
    StyleRunMTConstructor(run.get(), string(text).storage());
    return run;
  }
  // "plain|B:bold|I:italic|U:..|12:..": what the runs are.
  std::string Runs() {
    std::string all;
    const int32_t count = Count();
    for (int32_t i = 0; i < count; ++i) {
      StyleRunData* run = Run(i);
      if (i) all += '|';
      if (run->bold) all += 'B';
      if (run->italic) all += 'I';
      if (run->underline) all += 'U';
      if (run->size) all += std::to_string(run->size);
      if (run->bold || run->italic || run->underline || run->size) all += ':';
      all += Bytes(run->text);
    }
    return all;
  }
  // Takes over the reference that it is given. The result is start and length: a range from 5 to 7
  // gives "5+2".
  std::string RangeOf(RuntimeObject* owned) {
    const Object range = Object::Adopt(owned);
    if (!range) return "Nil";
    const int32_t end = RangeEndPosGetter(range.get(), 0);
    // The start is read through the class's first property, so this depends on the order in which
    // TextRangeClass lists them.
    const int32_t start = intGetter(range.get(), TextRangeClass()->properties.front().parameter);
    return std::to_string(start) + "+" + std::to_string(end - start);
  }
  std::string Places() {
    std::string all;
    for (int32_t i = 0, count = Count(); i < count; ++i) all += (i ? " " : "") + RangeOf(TextRangeGetter(t, i));
    return all;
  }

  Object styledText = Object::Adopt(CreateInstance(StyledTextClass()));
  // Borrowed from styledText, which has to be declared before it.
  RuntimeObject* t = styledText.get();

 private:
  Object run_;
};

TEST_F(StyledTexts, BeginEmpty) {
  // A new text has one empty run but no paragraph, so asking for the first paragraph gives null.
  EXPECT_EQ(Count(), 1);
  EXPECT_EQ(Text(), "");
  EXPECT_EQ(StyledTextParagraphCountGetter(t, 0), 0);
  EXPECT_EQ(StyledTextParagraphGetter(t, 0), nullptr);
  EXPECT_EQ(Places(), "0+0");
}

TEST_F(StyledTexts, DivideAndJoinRuns) {
  SetText("0123456789");
  StyledTextSetBold(t, 2, 3, 1);
  EXPECT_EQ(Runs(), "01|B:234|56789");
  // Follows directly on the bold 2 to 4. There are four runs until something reads them, and three
  // afterwards.
  StyledTextSetBold(t, 5, 2, 1);
  EXPECT_EQ(RangeOf(TextRangeGetter(t, 2)), "5+2") << "as they are: joined only when somebody reads";
  EXPECT_EQ(Runs(), "01|B:23456|789");
  EXPECT_EQ(Places(), "0+2 2+5 7+3");
  // Italic reaches over all three runs, but they stay apart, since they still differ in bold.
  StyledTextSetItalic(t, 0, 10, 1);
  EXPECT_EQ(Runs(), "I:01|BI:23456|I:789");
  StyledTextSetBold(t, 0, 10, 0);
  EXPECT_EQ(Runs(), "I:0123456789");
  StyledTextSetSize(t, 4, 0, 12);
  EXPECT_EQ(RangeOf(TextRangeGetter(t, 1)), "4+0");
  EXPECT_EQ(Runs(), "I:0123456789") << "an empty run goes, and the halves are one again";
  EXPECT_EQ(Text(), "0123456789");
  SetText("new");
  EXPECT_EQ(Runs(), "new");
}

TEST_F(StyledTexts, ReadRanges) {
  SetText("0123456789");
  StyledTextSetBold(t, 2, 3, 1);
  StyledTextSetSize(t, 0, 5, 12);
  StyledTextSetSize(t, 5, 5, 14);
  StyledTextSetColor(t, 0, 1, 0xFF8000);
  StyledTextSetFont(t, 0, 5, string("Geneva").storage());
  // Only the spelling differs from the first half, so the whole range still has one font, in the
  // first run's spelling.
  StyledTextSetFont(t, 5, 5, string("GENEVA").storage());
  auto font = [&](int32_t start, int32_t length) {
    return std::string(string::Adopt(StyledTextGetFont(t, start, length)).Bytes());
  };
  EXPECT_EQ(font(0, 10), "Geneva") << "case makes no difference";
  StyledTextSetFont(t, 9, 1, string("Monaco").storage());
  EXPECT_EQ(font(0, 10), "");
  // Where a range has several values, size gives -1 and color 0xFFFFFFFF, but bold is 1 as soon as
  // one character has it. An empty range at 5 answers for the character in front, number 4, which
  // is bold and of size 12. A start behind the end answers for the last run, and a negative start
  // or length gives zeros. Two INT32_MAX would overflow if they were added in 32 bits.
  struct {
    int32_t start, length;
    int bold, size;
    uint32_t color;
  } cases[] = {{0, 10, 1, -1, 0xFFFFFFFF}, {2, 3, 1, 12, 0},
               {5, 5, 0, 14, 0},           {0, 1, 0, 12, 0xFF8000},
               {5, 0, 1, 12, 0},           {-1, 3, 0, 0, 0},
               {2, -1, 0, 0, 0},           {8, 100, 0, 14, 0},
               {100, 1, 0, 14, 0},         {INT32_MAX, INT32_MAX, 0, 14, 0}};
  for (auto& c : cases) {
    EXPECT_EQ(StyledTextGetBold(t, c.start, c.length), c.bold) << c.start << " " << c.length;
    EXPECT_EQ(StyledTextGetSize(t, c.start, c.length), c.size) << c.start << " " << c.length;
    EXPECT_EQ(StyledTextGetColor(t, c.start, c.length), c.color) << c.start << " " << c.length;
  }
}

TEST_F(StyledTexts, ReachPastTheEnd) {
  SetText("0123456789");
  // Reaches from 8 to 13 in a text of 10. The places 10 to 12 become a run with a length but no
  // text, until joining adds them to the run of 89, which then is 8+5.
  StyledTextSetBold(t, 8, 5, 1);
  EXPECT_EQ(RangeOf(TextRangeGetter(t, 2)), "10+3");
  EXPECT_EQ(Runs(), "01234567|B:89");
  EXPECT_EQ(Places(), "0+8 8+5");
  EXPECT_EQ(Text(), "0123456789");
  // Covers 9 and the empty place 10. Places 11 and 12 stay bold without italic, so the last run
  // has a style and no text.
  StyledTextSetItalic(t, 9, 2, 1);
  EXPECT_EQ(Runs(), "01234567|B:8|BI:9|B:") << "no character stands in two runs";
  SetText("0123");
  StyledTextSetBold(t, 5, 5, 1);
  StyledTextSetBold(t, INT32_MAX, INT32_MAX, 1);
  StyledTextSetBold(t, -1, 5, 1);
  StyledTextSetBold(t, 1, -1, 1);
  EXPECT_EQ(Runs(), "0123") << "a range of nothing";
  // 2 + INT32_MAX doesn't fit in 32 bits, yet the range has to reach to the end of the text.
  StyledTextSetBold(t, 2, INT32_MAX, 1);
  EXPECT_EQ(Runs(), "01|B:23");
}

TEST_F(StyledTexts, TakeRunsAsCopies) {
  SetText("old");
  Object run = NewRun("new!");
  Instance<StyleRunData>(run.get())->bold = 1;
  InsertStyledTextRun(t, run.get(), 0);
  // Neither this change nor the next may show: the text has its own copy of the run, and Run gives
  // out a copy too.
  Instance<StyleRunData>(run.get())->bold = 0;
  Run(0)->size = 99;
  EXPECT_EQ(Runs(), "B:new!|old");
  EXPECT_EQ(Places(), "0+4 4+3");
  // The run is no longer bold, so at the end it joins the plain "old" in front of it.
  InsertStyledTextRun(t, run.get(), 2);
  EXPECT_EQ(Runs(), "B:new!|oldnew!") << "the count appends";
  RemoveStyledTextRun(t, 0);
  EXPECT_EQ(Runs(), "oldnew!");
  EXPECT_EQ(Caught([&] { AppendStyledTextRun(t, nullptr); }), "NilObjectException");
  EXPECT_EQ(Caught([&] { InsertStyledTextRun(t, nullptr, 0); }), "NilObjectException");
  for (int32_t index : {-1, 1, INT32_MAX, INT32_MIN}) {
    EXPECT_EQ(Caught([&] { StyledTextRunGetter(t, index); }), "OutOfBoundsException") << index;
    EXPECT_EQ(Caught([&] { TextRangeGetter(t, index); }), "OutOfBoundsException") << index;
    EXPECT_EQ(Caught([&] { RemoveStyledTextRun(t, index); }), "OutOfBoundsException") << index;
    // With one run left, 1 is out of bounds for reading and removing, but inserting there appends.
    // The first index too high for an insertion is 2.
    const int32_t beyond = index == 1 ? 2 : index;
    EXPECT_EQ(Caught([&] { InsertStyledTextRun(t, run.get(), beyond); }), "OutOfBoundsException") << beyond;
  }
  // Now there isn't even an empty run, as a new text has. Setting bold then changes nothing,
  // reading it gives 0, and appending still works.
  RemoveStyledTextRun(t, 0);
  EXPECT_EQ(Count(), 0);
  StyledTextSetBold(t, 0, 1, 1);
  EXPECT_EQ(StyledTextGetBold(t, 0, 1), 0);
  AppendStyledTextRun(t, run.get());
  EXPECT_EQ(Places(), "0+4");
}

// Starts and lengths count characters, not bytes. In the UTF-8 case the first two take 2 + 4 = 6
// bytes, yet the places are 0+2 and 2+1.
TEST_F(StyledTexts, CountCharactersInEveryEncoding) {
  struct {
    std::string_view text;
    uint32_t encoding;
    std::string_view first;  // two characters
  } cases[] = {{"\xC3\xA4\xF0\x9F\x98\x80z", kUTF8, "\xC3\xA4\xF0\x9F\x98\x80"},
               {{"\0a\0b\0c", 6}, kUTF16, {"\0a\0b", 4}},
               {"\x8A\x9A!", kMacRoman, "\x8A\x9A"},
               {"\x82\xA0\x82\xA2z", 0xA01, "\x82\xA0\x82\xA2"}};
  for (auto& c : cases) {
    SetText(c.text, c.encoding);
    StyledTextSetBold(t, 0, 2, 1);
    EXPECT_EQ(Bytes(Run(0)->text), c.first) << c.encoding;
    EXPECT_EQ(Run(0)->text->encoding, c.encoding);
    EXPECT_EQ(Places(), "0+2 2+1") << c.encoding;
    EXPECT_EQ(Text(), c.text) << c.encoding;
  }
}

// Empty paragraphs between others are passed over: a\r\rb has two, at 0 and at 3. A \r\n is one
// ending but two characters, so in a\r\nb\nc the b stands at 3.
TEST_F(StyledTexts, FindParagraphs) {
  struct {
    const char* text;
    int32_t count;
    std::vector<const char*> paragraphs;  // from index -1
  } cases[] = {{"abc\rdef", 2, {"0+0", "0+3", "4+3", "4+3"}},
               {"a\r\rb", 2, {"0+0", "0+1", "3+1"}},
               {"abc\r", 1, {"0+0", "0+3", "0+3"}},
               {"ab\r\r", 1, {"0+0", "0+2", "0+3"}},
               {"\rab", 2, {"0+0", "0+1", "1+2"}},
               {"a\r\nb\nc", 3, {"0+0", "0+1", "3+1", "5+1"}},
               {"a\r\n\r\nb\r\n", 2, {"0+0", "0+1", "5+1", "5+1"}}};
  for (auto& c : cases) {
    SetText(c.text);
    EXPECT_EQ(StyledTextParagraphCountGetter(t, 0), c.count) << c.text;
    // The longer lists also ask behind the last paragraph. There abc\rdef gives its last one
    // again, while ab\r\r gives 0+3, one more than its paragraph 0.
    for (size_t i = 0; i < c.paragraphs.size(); ++i)
      EXPECT_EQ(RangeOf(StyledTextParagraphGetter(t, static_cast<int32_t>(i) - 1)), c.paragraphs[i]) << c.text << i;
  }
}

TEST_F(StyledTexts, AlignRuns) {
  auto alignment = [&](int32_t index) {
    const Object paragraph = Object::Adopt(StyledTextParagraphGetter(t, index));
    return intGetter(paragraph.get(), ParagraphClass()->properties.front().parameter);
  };
  SetText("abc\rdef");
  StyledTextSetAlignment(t, 1, kAlignCenter);
  EXPECT_EQ(alignment(0), kAlignCenter) << "one run reaches over both";
  EXPECT_EQ(alignment(1), kAlignCenter);
  // Alignment belongs to runs. Bold divides the run where the second paragraph begins, so the next
  // alignment reaches that paragraph alone.
  StyledTextSetBold(t, 4, 3, 1);
  StyledTextSetAlignment(t, 1, kAlignRight);
  EXPECT_EQ(alignment(0), kAlignCenter);
  EXPECT_EQ(alignment(1), kAlignRight);
}

TEST_F(StyledTexts, ShowOtherRuns) {
  struct Field : StyledTextBaseImp {
    int changes = 0;
    void StyleRunsChanged() override { ++changes; }
    string Text() override { return StyledTextImp::Text(); }
    void SetText(const string& text) override { StyledTextImp::SetText(text); }
  } field;
  ShowStyledText(t, &field);
  // From here on t works on the runs of field. Setting the text doesn't call StyleRunsChanged, but
  // appending a run does.
  SetText("abc");
  EXPECT_EQ(field.changes, 0);
  EXPECT_EQ(Text(), "abc");
  AppendStyledTextRun(t, NewRun("def").get());
  EXPECT_EQ(Caught([&] { RemoveStyledTextRun(t, 9); }), "OutOfBoundsException");
  EXPECT_EQ(field.changes, 1) << "not for what failed";
  EXPECT_EQ(Runs(), "abcdef");
  // With nothing to show, setters do nothing and getters give an empty text, 0 or null. Even
  // appending null raises no exception, unlike before.
  ShowStyledText(t, nullptr);
  SetText("x");
  StyledTextSetBold(t, 0, 1, 1);
  AppendStyledTextRun(t, nullptr);
  EXPECT_EQ(Text(), "");
  EXPECT_EQ(Count(), 0);
  EXPECT_EQ(StyledTextRunGetter(t, 0), nullptr);
}

// Against a list of characters, each with its style.
TEST_F(StyledTexts, AgreeWithCharacters) {
  // The seed is fixed, so each run of the test makes the same changes and a failing round can be
  // repeated.
  std::mt19937 random(27);
  auto below = [&](size_t count) { return static_cast<int32_t>(random() % count); };
  for (int round = 0; round < 40; ++round) {
    std::string letters(static_cast<size_t>(1 + below(2000)), ' ');
    for (char& letter : letters) letter = static_cast<char>('a' + below(26));
    SetText(letters);
    std::vector<std::pair<bool, int>> styles(letters.size());
    for (int change = 0; change < 600; ++change) {
      // At most 30 characters and never past the end: from the last letter the length is 0 or 1.
      const int32_t start = below(letters.size()), length = below(std::min<size_t>(letters.size() - start, 30) + 1);
      const int size = below(3);
      if (below(2)) {
        StyledTextSetBold(t, start, length, size > 0);
        for (int32_t i = start; i < start + length; ++i) styles[static_cast<size_t>(i)].first = size > 0;
      } else {
        StyledTextSetSize(t, start, length, size);
        for (int32_t i = start; i < start + length; ++i) styles[static_cast<size_t>(i)].second = size;
      }
      // About one change in 20 is followed by a read, so that lookups also happen between changes
      // and not just at the end of the round.
      if (below(20) == 0) {
        const int32_t at = below(letters.size());
        ASSERT_EQ(StyledTextGetSize(t, at, 1), styles[static_cast<size_t>(at)].second);
      }
    }
    // Builds what Runs has to give, with a new run wherever the style differs from the letter
    // before. A plain a, a bold b of size 2 and a plain c make "a|B2:b|c".
    std::string want;
    for (size_t i = 0; i < letters.size(); ++i) {
      if (i && styles[i] != styles[i - 1]) want += '|';
      if (!i || styles[i] != styles[i - 1]) {
        if (styles[i].first) want += 'B';
        if (styles[i].second) want += std::to_string(styles[i].second);
        if (styles[i].first || styles[i].second) want += ':';
      }
      want += letters[i];
    }
    ASSERT_EQ(Runs(), want) << round;
    ASSERT_EQ(Text(), letters);
  }
}
}  // namespace
}  // namespace qz
