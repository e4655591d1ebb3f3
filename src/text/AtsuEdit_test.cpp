/*
 * Exercises an AtsuEdit field through its calls and checks text, selection, lines and styles after
 * each change. Most tests share a fixture with one field, which SetText refills; that resets no
 * wrap width, alignment or length limit set earlier in the same test. Fixed cases stand beside
 * random ones, where a plain string, a list of faces, a freshly laid out field or a log of changes
 * tells what the field has to hold. The random generators have fixed seeds, so a failing round
 * fails again on the next run.
 */
#include "text/AtsuEdit.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/toolbox/Fonts.h"
#include "platform/toolbox/QuickDrawText.h"
#include "platform/toolbox/TextEncodingConverter.h"
#include "text/MTStyledText.h"
#include "text/StyledTextImp.h"

namespace qz {
namespace {
string Str(std::string_view text, uint32_t encoding = kUTF8) { return string(text, encoding); }

// gtest makes a new fixture, and with it a new field, for each test, so no text or setting carries
// over from one test to the next.
class Edits : public testing::Test {
 protected:
  // Inserting replaces the selection, so the old text goes first and the caret is put at 0. The
  // count ~0u reaches past any end and means the rest of the text.
  void SetText(std::u16string_view text) {
    e.DeleteText(0, ~0u);
    e.SetSelection(0, 0);
    e.InsertUnicodeText(text);
  }
  std::u16string Text() { return e.GetUnicodeText(0, ~0u); }
  std::pair<uint32_t, uint32_t> Selection() { return {e.SelStart(), e.SelEnd()}; }
  // "Hello|B:World": the runs as objects.
  std::string Runs() {
    std::string all;
    for (int32_t i = 0; i < e.GetStyleCount(); ++i) {
      const Object run = e.GetStyleRun(i);
      const auto* data = Instance<StyleRunData>(run.get());
      all += i ? "|" : "";
      // The faces come in the order B, I, U and are followed by a colon; a plain run shows nothing
      // but its text. Size, colour and font don't appear, so a run that is split for one of these
      // looks like two runs with the same face.
      all += std::string(data->bold ? "B" : "") + (data->italic ? "I" : "") + (data->underline ? "U" : "");
      all += (data->bold || data->italic || data->underline ? ":" : "") + std::string(Bytes(data->text));
    }
    return all;
  }
  AtsuEdit e;
};
using Pair = std::pair<uint32_t, uint32_t>;

TEST_F(Edits, InsertsOverTheSelection) {
  SetText(u"\uFEFFone\r\ntwo\nthree");
  EXPECT_EQ(Text(), u"one\rtwo\nthree") << "CR LF is one mark, LF alone stays";
  // The leading U+FEFF is dropped and CR LF shrinks to one unit: 3 + 1 + 3 + 1 + 5 = 13, with the
  // caret behind the last one.
  EXPECT_EQ(Selection(), Pair(13, 13));
  EXPECT_EQ(e.GetLineCount(), 3);
  // The second argument is the end that moves. The selection is reported as 2 to 9, but the active
  // end stays at 2.
  e.SetSelection(9, 2);
  EXPECT_EQ(Selection(), Pair(2, 9)) << "in order";
  EXPECT_EQ(e.ActiveEnd(), 2u);
  const uint32_t changes = e.TextChangeCount();
  e.InsertUnicodeText(u"X\r\r\nY");
  EXPECT_EQ(Text(), u"onX\r\rYhree");
  // Seven units from 2 on give way to four, because only the CR that stands right before the LF
  // joins with it: X, CR, CR, Y. The caret lands at 2 + 4 = 6.
  EXPECT_EQ(Selection(), Pair(6, 6));
  EXPECT_GT(e.TextChangeCount(), changes);
  e.InsertUnicodeText(u"");
  EXPECT_EQ(Text().size(), 10u);
}

TEST_F(Edits, KeepsTheSelectionOnItsCharacters) {
  // The selection is 4 to 6 each time. What changes before it shifts it: three units out and one
  // in at 0 give 2 to 4, and two units in at 0 give 6 to 8. Text put in at its start or inside it
  // leaves both ends as they are.
  const struct {
    uint32_t start, count;
    const char* text;
    Pair selection;
  } cases[] = {{0, 2, "", {2, 4}},  {5, 1, "", {4, 5}},   {3, 2, "", {3, 4}},   {8, 99, "", {4, 6}},
               {0, 99, "", {0, 0}}, {0, 0, "ab", {6, 8}}, {4, 0, "ab", {4, 6}}, {5, 0, "ab", {4, 6}},
               {0, 3, "a", {2, 4}}, {99, 1, "a", {4, 6}}};
  for (const auto& c : cases) {
    SetText(u"0123456789");
    e.SetSelection(4, 6);
    e.ReplaceText(c.start, c.count, Str(c.text));
    EXPECT_EQ(Selection(), c.selection) << c.start << "+" << c.count << " " << c.text;
  }
}

TEST_F(Edits, NeverPartsACharacter) {
  SetText(u"a😀b");
  // The emoji takes units 1 and 2, so offset 2 lies within it. A caret there goes back to 1, and
  // the selection from 2 to 3 widens to 1 to 3.
  e.SetSelection(2, 2);
  EXPECT_EQ(Selection(), Pair(1, 1));
  e.SetSelection(2, 3);
  EXPECT_EQ(Selection(), Pair(1, 3));
  EXPECT_EQ(e.CharBefore(3), 1u);
  EXPECT_EQ(e.CharBehind(1), 3u);
  // One unit is asked for, but both halves go; half a pair would be left otherwise.
  e.DeleteText(2, 1);
  EXPECT_EQ(Text(), u"ab");
  SetText(u"a😀b");
  // The limit counts characters: two of them are kept here, which are three units.
  e.SetMaxLength(2);
  EXPECT_EQ(Text(), u"a😀");
}

// The places are asked about in any order, while the text changes: each has to be as if counted from the start.
TEST_F(Edits, CountsCharactersAsProgramsDo) {
  const std::u16string pieces[] = {u"a", u"😀", u"é", u"🎉🎉", u"long and plain"};
  std::mt19937 random(7);
  auto below = [&](size_t limit) { return static_cast<uint32_t>(random() % limit); };
  for (int round = 0; round < 2000; ++round) {
    if (round % 3 == 0) {
      // The first round inserts before anything is asked, and each piece has at least one unit.
      // The text is thus never empty below, where below(0) would divide by zero.
      e.SetSelection(below(e.GetTextLength() + 1), below(e.GetTextLength() + 1));
      e.InsertUnicodeText(pieces[below(std::size(pieces))]);
    }
    if (e.GetTextLength() > 200) e.DeleteText(below(100), 100);
    const std::u16string text = Text();
    // CharBefore steps back to the beginning of a character, so the text cut off at this place
    // holds whole characters and can be counted on its own.
    const uint32_t place = e.CharBefore(below(text.size()) + 1);
    const auto number = static_cast<uint32_t>(CountCharacters(text.substr(0, place)));
    ASSERT_EQ(e.OffsetOfCharacter(number), place) << round;
    ASSERT_EQ(e.CharactersBefore(place), number) << round;
    const auto count = static_cast<uint32_t>(CountCharacters(text));
    // Behind the end, each missing character counts as one unit: three characters too many give
    // three units past the size.
    ASSERT_EQ(e.OffsetOfCharacter(count + 3), text.size() + 3);
  }

  SetText(u"\xD83D and 😀");  // what is read in pieces may be cut within a character
  EXPECT_EQ(e.CharactersBefore(1), 1u);
  e.SetSelection(1, 1);
  // The two halves meet and become one character. The offset 1, counted as one character a moment
  // ago, is now inside it, so an answer kept from before the insertion must not be used again.
  e.InsertUnicodeText(u"\xDE00");
  EXPECT_EQ(e.CharactersBefore(0), 0u);
  EXPECT_EQ(e.CharactersBefore(2), 1u);
}

TEST_F(Edits, KeepsEmptyParagraphsBetweenOtherMarks) {
  SetText(u"one\ntwo");
  e.SetSelection(3, 3);
  e.InsertUnicodeText(u"\r");  // as typed into a text with LF
  EXPECT_EQ(e.GetLineCount(), 3);
  // If the text came back with CR LF at this place, setting it would fold both into one mark and
  // leave two lines. Three lines after this round trip mean that the empty paragraph has survived.
  SetText(Text());
  EXPECT_EQ(e.GetLineCount(), 3);
}

TEST_F(Edits, AsksWhetherAChangeIsAllowed) {
  SetText(u"12345");
  EXPECT_TRUE(e.IsChangeAllowed(0, 0, 0, Str("more"), false));
  e.SetMaxLength(6);
  EXPECT_TRUE(e.IsChangeAllowed(0, 0, 0, Str("é"), false)) << "one unit";
  // Five characters and two more exceed the limit of six. Replacing one of the five by the same
  // two gives exactly six and is allowed.
  EXPECT_FALSE(e.IsChangeAllowed(0, 0, 0, Str("ab"), false));
  EXPECT_TRUE(e.IsChangeAllowed(0, 1, 0, Str("ab"), false));
  e.SetReadOnly(true);
  EXPECT_FALSE(e.IsChangeAllowed(0, 1, 0, {}, false));
}

// All changes of text and styles, beside a string and a list with the face of each unit.
TEST_F(Edits, AgreeWithAPlainString) {
  std::mt19937 random(102);
  auto below = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
  std::u16string text;
  std::vector<bool> bold;
  e.SetWrapWidth(60);
  for (int round = 0; round < 3000; ++round) {
    const auto size = static_cast<uint32_t>(text.size());
    // Ranges are short, up to seven units, but each 500th round may take as much as the whole
    // text. A start at the very end is possible, too.
    const uint32_t start = below(size + 1), count = below(round % 500 ? 8 : size + 1),
                   end = std::min(start + count, size);
    const uint32_t action = below(10);
    if (action < 5) {
      std::u16string added;
      // There is no LF among the letters, so no CR LF is folded and the plain string needs no such
      // rule.
      for (uint32_t i = below(round % 20 ? 5 : 60); i > 0; --i) added += u"ab \ré"[below(6) % 5];
      if (below(3) == 0) {
        const AtsuEdit::Part part = e.GetPart(start, end - start);
        e.ReplacePart(start, end - start, part);
        ASSERT_EQ(Text(), text) << "put back what was there";
      }
      e.SetSelection(start, end);
      // This has to be asked before the insertion. New text takes the style of the first unit it
      // replaces, or at a caret what the field would type there.
      const bool style = start < end ? bold[start] : e.GetBoolAttribute(AtsuEdit::kBold, start, start) == AtsuEdit::kOn;
      e.InsertUnicodeText(added);
      // Inserting nothing leaves even a selected range in place, so the string isn't changed
      // either.
      if (!added.empty()) {
        text.replace(start, end - start, added);
        bold.erase(bold.begin() + start, bold.begin() + end);
        bold.insert(bold.begin() + start, added.size(), style);
      }
    } else if (action < 7) {
      e.DeleteText(start, count);
      text.erase(start, count);
      bold.erase(bold.begin() + start, bold.begin() + end);
    } else if (start < end) {
      const bool on = below(2);
      e.SetBoolAttribute(AtsuEdit::kBold, on ? AtsuEdit::kOn : AtsuEdit::kOff, static_cast<int32_t>(start),
                         static_cast<int32_t>(end));
      std::fill(bold.begin() + start, bold.begin() + end, on);
    }
    ASSERT_EQ(e.GetTextLength(), text.size()) << round;
    if (round % 10) continue;
    ASSERT_EQ(Text(), text) << round;
    // Goes from run to run. Each one has to hold the place asked about, and its face has to fit
    // each unit in it, whether or not neighbouring runs were joined.
    for (uint32_t at = 0; at < text.size();) {
      const TextLayout::Run run = e.GetRunStyle(at, false);
      ASSERT_LE(run.range.start, at);
      at = run.range.start + run.range.length;
      for (uint32_t i = run.range.start; i < at; ++i)
        ASSERT_EQ((run.style.face & kBold) != 0, bold[i]) << round << " " << i;
    }
    const uint32_t line = below(static_cast<size_t>(e.GetLineCount())),
                   offset = e.GetCharPosAtLineNum(static_cast<int32_t>(line));
    // The offset where a line begins belongs to that line and not to the end of the one before.
    ASSERT_EQ(e.GetLineNumAtCharPos(offset), static_cast<int32_t>(line)) << round;
    ASSERT_EQ(e.GetLine(offset).start, offset);
    const auto marks = static_cast<int32_t>(std::count(text.begin(), text.end(), u'\r'));
    // Each CR ends a line, and wrapping at 60 can only add more.
    ASSERT_GE(e.GetLineCount(), marks + 1);
    if (round % 100) continue;
    // The field under test has patched its lines over many edits, while this one breaks them from
    // nothing. A difference means that an edit kept a line it should have broken again.
    AtsuEdit fresh;  // of the same text, laid out at once
    fresh.SetWrapWidth(60);
    fresh.ReplacePart(0, 0, e.GetPart(0, ~0u));
    ASSERT_EQ(fresh.GetLineCount(), e.GetLineCount()) << round;
    ASSERT_EQ(fresh.GetMaxScrollPosition(false), e.GetMaxScrollPosition(false)) << round;
    for (uint32_t at = 0; at <= text.size(); at += 7)
      ASSERT_EQ(fresh.GetCharXY(at), e.GetCharXY(at)) << round << " " << at;
  }
}

// Where a field keeps so many characters, each change keeps their count.
TEST_F(Edits, CountCharacters) {
  std::mt19937 random(49);
  auto below = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
  SetText(u"\U0001F600 and \U0001F601");
  for (int round = 0; round < 1000; ++round) {
    const std::u16string text = Text();
    const uint32_t kept = below(text.size() + 2);
    std::u16string_view rest = text;
    auto count = [](std::u16string_view units) {
      uint32_t characters = 0;
      while (!units.empty()) TakeCharacter(units), ++characters;
      return characters;
    };
    while (count(rest) > kept) TakeCharacter(rest);
    // UnitsBefore tells how many units come before the last so many characters. The first text has
    // 9 units and 7 characters; keeping 2 leaves a blank and an emoji, 3 units, so the answer is
    // 6. If more are kept than there are, it is 0.
    ASSERT_EQ(e.UnitsBefore(kept), text.size() - rest.size()) << round;
    const uint32_t start = below(text.size() + 1);
    e.SetSelection(start, start + below(text.size() > 40 ? 30 : 4));
    // The source has 8 units. A cut after 2 or 6 of them falls within an emoji, so single halves
    // get into the text as well.
    e.InsertUnicodeText(std::u16string_view(u"a\U0001F600b\r\U0001F601c").substr(0, below(9)));
  }
}

TEST_F(Edits, GoByWords) {
  SetText(u"one two_3\rlast");
  // The underscore and the digit belong to the word: "two_3" goes from 4 to 9.
  EXPECT_EQ(e.FindWordStart(7), 4u);
  EXPECT_EQ(e.FindWordEnd(5), 9u);
  EXPECT_EQ(e.FindWordEnd(11), 14u);
  EXPECT_EQ(e.FindWordStart(~0u), 0u);
  e.SetPasswordMode(true);
  // With a password, word ends would give away what is hidden, so the whole text counts as one
  // word, across the paragraph mark.
  EXPECT_EQ(e.FindWordStart(7), 0u);
  EXPECT_EQ(e.FindWordEnd(5), 14u);
}

// What a subclass notes of each change is enough to take them all back.
TEST(AtsuEdit, CanBeTakenBack) {
  struct Recorder : AtsuEdit {
    struct Step {
      uint32_t start, count;
      Part before;
    };
    void NoteChange(const Change& change) override {
      // The call comes while the old text is still there, so the part that is about to go can be
      // copied; the new count is known already. Nothing is noted while undoing: a new step could
      // move the vector that the loop below refers into.
      if (!isUndoing) steps.push_back({change.start, change.newCount, GetPart(change.start, change.count)});
    }
    std::vector<Step> steps;
    bool isUndoing = false;
  };
  auto look = [](const AtsuEdit& e) {
    // Text, styles and alignments are put into one value that can be compared. A dash stands for a
    // paragraph without an alignment of its own.
    const AtsuEdit::Part all = e.GetPart(0, ~0u);
    std::string text = FlattenStyleRuns(all.styles);
    for (const auto& [count, alignment] : all.alignments)
      text += std::to_string(count) + (alignment ? "lcr"[static_cast<int>(*alignment)] : '-');
    return std::pair(all.text, text);
  };
  std::mt19937 random(28);
  auto below = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
  Recorder e;
  for (int round = 0; round < 30; ++round) {
    std::vector<decltype(look(e))> looks;
    for (int i = 0; i < 20; ++i) {
      const size_t noted = e.steps.size();
      const auto before = look(e);
      const uint32_t start = below(e.GetTextLength() + 1), end = start + below(12);
      // In one of nine cases the range goes to the end of the text, written as -1.
      const auto from = static_cast<int32_t>(start), to = below(9) ? static_cast<int32_t>(end) : -1;
      switch (below(5)) {
        case 0:
          e.SetIntAttribute(AtsuEdit::kSize, static_cast<int32_t>(9 + below(9)), from, to);
          break;
        case 1:
          e.SetAlignment(static_cast<AtsuEdit::Alignment>(below(3)), from, to);
          break;
        case 2:
          e.DeleteText(start, end - start);
          break;
        default:
          e.SetSelection(start, below(2) ? start : end);
          e.InsertUnicodeText(std::u16string(below(9), u'a') + (below(3) ? u"b" : u"\r\r"));
      }
      ASSERT_LE(e.steps.size(), noted + 1) << "one step each";
      // A call that changed nothing notes no step and must add no look, or the two lists would no
      // longer match while undoing.
      if (e.steps.size() > noted) looks.push_back(before);
    }
    e.isUndoing = true;
    // The newest step goes first, since the start and count of a step are offsets in the text as
    // it was right after that change.
    for (; !looks.empty(); looks.pop_back(), e.steps.pop_back()) {
      const auto& step = e.steps.back();
      e.ReplacePart(step.start, step.count, step.before);
      ASSERT_EQ(look(e), looks.back()) << round;
    }
    e.isUndoing = false;
    // Gives the next round some text to start with. This insertion is noted as well, so the steps
    // are cleared after it.
    e.InsertUnicodeText(u"left\r over ");
    e.steps.clear();
  }
}

TEST_F(Edits, StylesWhatIsTyped) {
  SetText(u"plain ");
  // An empty range at the caret sets the style for what is typed next and leaves the text as it
  // is.
  e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 6, 6);
  EXPECT_EQ(e.GetBoolAttribute(AtsuEdit::kBold, 6, 6), AtsuEdit::kOn);
  e.InsertUnicodeText(u"bo");
  e.InsertUnicodeText(u"ld");
  EXPECT_EQ(Runs(), "plain |B:bold");
  e.SetBoolAttribute(AtsuEdit::kItalic, AtsuEdit::kOn, 10, 10);
  e.SetSelection(0, 0);
  e.SetSelection(10, 10);
  e.InsertUnicodeText(u"!");
  EXPECT_EQ(Runs(), "plain |B:bold!") << "moving the caret forgets the typing style";
  e.SetSelection(6, 11);
  e.InsertUnicodeText(u"B");
  EXPECT_EQ(Runs(), "plain |B:B") << "over a selection: the style at its start";
  e.SetBoolAttribute(AtsuEdit::kItalic, AtsuEdit::kOn, 99, 200);
  EXPECT_EQ(e.GetBoolAttribute(AtsuEdit::kItalic, 0, -1), AtsuEdit::kOff) << "past the end of the text";
  e.SetSelection(7, 7);
  e.InsertUnicodeText(u"\r");
  e.InsertUnicodeText(u"C");
  EXPECT_EQ(Runs(), "plain |B:B\r|B:C") << "runs end with their paragraph";
  e.DeleteText(0, ~0u);
  // In an empty field the font is a property of the field, so setting the selection doesn't
  // discard it as it does a typing style.
  e.SetIntAttribute(AtsuEdit::kSize, 20, 0, -1);
  e.SetSelection(0, 0);
  e.InsertUnicodeText(u"x");
  EXPECT_EQ(e.GetIntAttribute(AtsuEdit::kSize, 0, -1), 20) << "an empty field keeps its font";
}

TEST_F(Edits, TellWhereStylesDisagree) {
  SetText(u"one two");
  e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 0, 3);
  e.SetIntAttribute(AtsuEdit::kSize, 18, 0, 3);
  e.SetTextColor({0xFFFF, 0, 0}, 0, 3);
  e.SetFont(Str("DejaVu Serif"), 0, 3);
  // Each getter has its own sign for a mixed range: kMixed, -1, an empty name, and for colours 0,
  // which is also what black gives.
  EXPECT_EQ(e.GetBoolAttribute(AtsuEdit::kBold, 0, -1), AtsuEdit::kMixed);
  EXPECT_EQ(e.GetIntAttribute(AtsuEdit::kSize, 0, -1), -1);
  EXPECT_EQ(ToColor(e.GetTextColor(0, -1)), 0u);
  EXPECT_TRUE(e.GetFont(0, -1).empty());
  EXPECT_EQ(e.GetBoolAttribute(AtsuEdit::kBold, 1, 3), AtsuEdit::kOn);
  EXPECT_EQ(e.GetIntAttribute(AtsuEdit::kSize, 3, 3), 18) << "at a caret: of what is before it";
  EXPECT_EQ(ToColor(e.GetTextColor(0, 3)), 0xFF0000u);
  EXPECT_EQ(e.GetFont(0, 2).Bytes(), "DejaVu Serif");
  const int32_t size = e.GetIntAttribute(AtsuEdit::kSize, 4, 7);
  e.SetSelection(4, 4);
  e.SetIntAttribute(AtsuEdit::kSize, 30, 4, 4);
  EXPECT_EQ(e.GetIntAttribute(AtsuEdit::kSize, 4, 7), size) << "only what is typed there will be larger";
}

TEST_F(Edits, AlignsParagraphs) {
  SetText(u"a\rb\rc");
  using enum AtsuEdit::Alignment;
  // Alignment belongs to whole paragraphs: the range 2 to 3 centres all of 2 to 4, its mark
  // included.
  e.SetAlignment(kCenter, 2, 3);
  EXPECT_EQ(e.GetAlignment(0, 1), kLeft);
  EXPECT_EQ(e.GetAlignment(2, 4), kCenter);
  EXPECT_EQ(e.GetAlignment(0, -1), kMixed);
  e.SetSelection(3, 3);
  e.InsertUnicodeText(u"\r");
  EXPECT_EQ(e.GetAlignment(4, 4), kCenter) << "a paragraph that is divided";
  e.SetWrapWidth(AtsuEdit::kNoWrap);
  e.SetAlignment(kRight, 0, -1);
  EXPECT_EQ(e.GetPointAtCharPos(1).point.h, 100 - 3) << "shows the right end of the line";
}

TEST_F(Edits, ShowWhatIsTypedAtEitherEnd) {
  using enum AtsuEdit::Alignment;
  for (const auto alignment : {kLeft, kRight}) {
    SetText(u"a line that is far too long for its field");
    e.SetWrapWidth(AtsuEdit::kNoWrap);
    e.SetAlignment(alignment, 0, -1);
    // Going to the end and back again is what could leave the line scrolled too far, with a space
    // before its first letter.
    e.MakeCharPosVisible(e.GetTextLength());
    e.MakeCharPosVisible(0);
    EXPECT_NEAR(e.GetPointAtCharPos(0).point.h, e.Bounds().left, 3) << "no room is left before the line";
    for (uint32_t place = 1; place <= 3; ++place) {
      e.SetSelection(place - 1, place - 1);
      e.InsertUnicodeText(u"m");
      e.MakeCharPosVisible(place);
      EXPECT_GE(e.GetPointAtCharPos(0).point.h, e.Bounds().left) << place;
    }
    // The text before was scrolled sideways; one that fits has to come back to 0.
    SetText(u"short");
    e.MakeCharPosVisible(0);
    EXPECT_EQ(e.ScrollX(), 0);
  }
}

TEST_F(Edits, HaveRunsAsObjects) {
  SetText(u"one\rtwo");
  e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 0, 2);
  e.SetTextColor({0x1234, 0x5678, 0x9ABC}, 0, 2);
  EXPECT_EQ(Runs(), "B:on|e\r|two");
  // Each 16-bit part of the colour keeps its high byte: 0x1234 becomes 0x12.
  EXPECT_EQ(Instance<StyleRunData>(e.GetStyleRun(0).get())->color, 0x12569Au);
  EXPECT_FALSE(e.GetStyleRun(3));
  Object run = NewStyleRun();
  auto* data = Instance<StyleRunData>(run.get());
  data->text = Str("é😀").Detach();
  data->italic = 1;
  e.SetSelection(4, 7);
  // The run goes in before run 1, at offset 2. It has three units, two of them for the emoji, so
  // the selection moves from 4 to 7 on to 7 to 10.
  e.InsertStyleRun(*data, 1);
  EXPECT_EQ(Runs(), "B:on|I:é😀|e\r|two");
  EXPECT_EQ(Selection(), Pair(7, 10));
  EXPECT_EQ(e.GetIntAttribute(AtsuEdit::kSize, 2, 5), 13) << "no size: the usual one";
  // A number past the last run appends. Removing with such a number does nothing, as the length of
  // 7 + 3 = 10 shows at the end.
  e.InsertStyleRun(*data, 99);
  e.RemoveStyleRun(1);
  EXPECT_EQ(Runs(), "B:on|e\r|two|I:é😀");
  EXPECT_EQ(Selection(), Pair(4, 7));
  e.RemoveStyleRun(99);
  EXPECT_EQ(e.GetTextLength(), 10u);
}

TEST_F(Edits, GiveAndTakeStyleData) {
  SetText(u"one\rtwo");
  e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 1, 3);
  const auto entries = ReadStyleScrap(e.GetTEStyl(0, 4));
  ASSERT_EQ(entries.size(), 4u) << "also for the run that begins where the range ends";
  EXPECT_EQ(entries[3].start, 4);
  EXPECT_GT(entries[0].height, entries[0].ascent);
  const std::string whole = e.GetTEStyl(0, ~0u), flat = e.GetUStyl(0, ~0u);
  for (bool isFlat : {false, true}) {
    SetText(u"one\rtwo");
    // The bold face is taken away first, so that finding it again proves that the style data
    // brought it.
    e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOff, 0, -1);
    isFlat ? e.ApplyUStyl(flat, 0, -1) : e.ApplyTEStyl(whole, 0, -1);
    EXPECT_EQ(Runs(), "o|B:ne|\r|two");
    // The data begins with one plain unit and two bold ones. Applied from 4 on, they reach 4, 5
    // and 6, but the range ends before 6, so the last letter keeps its style.
    e.ApplyUStyl(flat, 4, 6);
    EXPECT_EQ(Runs(), "o|B:ne|\r|t|B:w|o") << "cut to the range";
  }
  e.DeleteText(0, ~0u);
  EXPECT_EQ(e.GetTEStyl(0, 0), std::string(2, '\0'));
  EXPECT_EQ(e.GetUStyl(0, 0), "");
}

TEST_F(Edits, ConvertTexts) {
  const struct {
    std::string_view bytes;
    uint32_t encoding;
    // Text of unknown encoding is read as Mac Roman. In UTF-16 the high byte comes first, and an
    // odd byte at the end is dropped.
    std::u16string_view text;
  } cases[] = {{"\x8E", kMacRoman, u"é"},
               {"\x8E", kUnknownEncoding, u"é"},
               {"\xC3\xA9", kUTF8, u"é"},
               {std::string_view("\0A\0", 3), kUTF16, u"A"},
               {std::string_view("\0A\0B", 4), 0x7777, u"AB"}};
  for (const auto& c : cases) {
    SetText(u"");
    e.InsertString(Str(c.bytes, c.encoding));
    EXPECT_EQ(Text(), c.text) << c.encoding;
    e.DeleteText(0, ~0u);
  }
  e.InsertString(Str("a\ré"));
  EXPECT_EQ(e.GetTextString(0, -1, kUTF8).Bytes(), "a\ré");
  EXPECT_EQ(e.GetTextString(0, -1, kUnknownEncoding).Bytes(), "a\r\x8E");
  EXPECT_EQ(e.GetTextString(2, 99, kUTF16).Bytes(), std::string_view("\0\xE9", 2));
  EXPECT_TRUE(e.GetTextString(3, -1, kUTF8).empty());
  // The font decides how plain bytes are read: with this one, the two bytes inserted below are a
  // single letter.
  e.SetFont(Str("System.UTF8"), 0, -1);
  EXPECT_EQ(e.TextEncoding(), kUTF8);
  e.SetSelection(0, 3);
  e.InsertText("\xC3\xA9");
  EXPECT_EQ(Text(), u"é");
}
}  // namespace
}  // namespace qz
