/*
 * Drives a UserEdit the way a person would, with keys, clicks and steps back, and compares the
 * text together with its caret and selection. Put writes a marked text into the field and forgets
 * the history, Press sends keys by their names, and Shown gives the field back in the same marks.
 * The tests of the mouse add a helper that works out where to click from the offsets. The last
 * test mixes keys and calls by chance and goes all the way back and forward again, to find states
 * that single cases would miss.
 */
#include "text/UserEdit.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <sstream>

#include "platform/toolbox/Events.h"
#include "platform/toolbox/QuickDrawText.h"
#include "text/StyleData.h"
#include "text/TextUnits.h"

namespace qz {
namespace {
// Texts are written with "|" at the caret. Where something is selected, "|" is its active end and "^" the other one.
class UserEdits : public testing::Test {
 protected:
  void Put(std::string_view marked) {
    std::u16string text(ConvertStringToUnicode(marked, kUTF8).view);
    // Takes a mark out and tells where it was, so the text that is left has only what belongs to
    // it. Without a mark the other value counts.
    auto take = [&](char16_t mark, size_t otherwise) {
      const size_t at = text.find(mark);
      if (at == text.npos) return otherwise;
      text.erase(at, 1);
      return at;
    };
    const size_t other = text.find(u'^');
    size_t active = take(u'|', 0);
    size_t anchor = take(u'^', active);
    // The caret's place was found while "^" was still in the text. In "a^bc|d" it is 4, and 3 once
    // that is gone.
    if (other != text.npos && anchor < active) --active;
    e.DeleteText(0, ~0u);
    e.InsertUnicodeText(text);
    e.SetSelection(static_cast<uint32_t>(anchor), static_cast<uint32_t>(active));
    // Otherwise CanUndo would still find the steps of putting the text here.
    e.ForgetHistory();
  }
  std::string Shown() {
    std::u16string text = e.GetUnicodeText(0, ~0u);
    const uint32_t anchor = e.AnchorEnd(), active = e.ActiveEnd();
    // The mark further behind goes in first, so that it doesn't shift the place of the other. With
    // nothing selected only "|" is written.
    if (anchor > active) text.insert(anchor, 1, u'^');
    text.insert(active, 1, u'|');
    if (anchor < active) text.insert(anchor, 1, u'^');
    return std::string(ConvertUnicodeToString(text, kUTF8).Bytes());
  }
  // "Ctrl+Left a Shift+Home"; false: one of them wasn't for a text.
  bool Press(const std::string& keys) {
    // The numbers are the characters that HandleKey gets for these keys. What isn't named here is
    // sent as its own first character.
    static const std::map<std::string, char32_t> kNames = {
        {"Home", 1}, {"End", 4},     {"BackSpace", 8}, {"Tab", 9},     {"PageUp", 11}, {"PageDown", 12},
        {"Up", 30},  {"Down", 31},   {"Return", 13},   {"Left", 28},   {"Right", 29},  {"Delete", 127},
        {"Help", 5}, {"Escape", 27}, {"F5", 16},       {"Space", ' '}, {"Emoji", U'😀'}};
    std::istringstream words(keys);
    bool areAll = true;
    for (std::string word; words >> word;) {
      int modifiers = 0;
      // Each prefix is looked for once and in this order, so they have to be written so:
      // "Ctrl+Shift+End" works, "Shift+Ctrl+End" would not.
      for (const auto& [name, bit] : {std::pair("Ctrl+", kCommandKey), {"Alt+", kOptionKey}, {"Shift+", kShiftKey}})
        if (word.starts_with(name)) modifiers |= bit, word.erase(0, strlen(name));
      const auto named = kNames.find(word);
      // Every key is sent, also after one that wasn't taken, so the text is that after the whole
      // row.
      areAll &= e.HandleKey(named == kNames.end() ? static_cast<char32_t>(word[0]) : named->second, modifiers);
    }
    return areAll;
  }
  UserEdit e;
};

TEST_F(UserEdits, KeysMoveAndChange) {
  // Some rows hold the rules at their edges. "Left" on a selection only drops it, and on an empty
  // text every key is taken without effect. A family joined from several emoji goes with one
  // BackSpace, but of a Hebrew letter only the last mark goes. Ctrl+BackSpace takes the mark of a
  // paragraph alone, or stops behind it when there is something else to delete.
  const struct {
    const char *before, *keys, *after;
  } cases[] = {
      {"ab|", "c Space d", "abc d|"},
      {"a|\rb", "Right Right", "a\rb|"},
      {"a\r|b", "Left", "a|\rb"},
      {"|", "Left Right Up Down BackSpace Delete", "|"},
      {"a^bc|d", "Left", "a|bcd"},
      {"a|bc^d", "Right", "abc|d"},
      {"a|bc^d", "Down", "abc|d"},
      {"ab|cd", "Shift+Right Shift+Right Shift+Left", "ab^c|d"},
      {"ab|cd", "Shift+Left Shift+Right Shift+Right", "ab^c|d"},
      {"one\rtw|o", "Home", "one\r|two"},
      {"o|ne\rtwo", "End", "one|\rtwo"},
      {"o|ne\rtwo", "Shift+End", "o^ne|\rtwo"},
      {"one\rtw|o", "Ctrl+Home", "|one\rtwo"},
      {"o|ne\rtwo", "Ctrl+Shift+End", "o^ne\rtwo|"},
      {"one two, thr|ee", "Ctrl+Left Ctrl+Left", "one |two, three"},
      {"one| two,  three", "Ctrl+Right Ctrl+Right", "one two,  three|"},
      {"one\r\r|two", "Ctrl+Left Ctrl+Right Ctrl+Right", "one\r\rtwo|"},
      {"a ^bc| d", "Ctrl+Right", "a bc d|"},
      {"one t|wo", "Ctrl+BackSpace", "one |wo"},
      {"one two |", "Ctrl+BackSpace", "one |"},
      {"one\r|two", "Ctrl+BackSpace", "one|two"},
      {"one\r, |two", "Ctrl+BackSpace", "one\r|two"},
      {"one| two", "Ctrl+Delete", "one|"},
      {"one|\rtwo", "Ctrl+Delete", "one|two"},
      {"one| \rtwo", "Ctrl+Delete", "one|\rtwo"},
      {"on|e", "Alt+BackSpace", "on|e"},
      {"a😀|b", "BackSpace", "a|b"},
      {"a|😀b", "Delete Emoji", "a😀|b"},
      {"ae\u0301|b", "BackSpace", "a|b"},
      {"a|e\u0301b", "Delete", "a|b"},
      {"a👨‍👩‍👧❤️|", "BackSpace BackSpace", "a|"},
      {"|👨‍👩‍👧❤️a", "Delete Delete", "|a"},
      {"שָׁ|", "BackSpace", "שָ|"},
      {"|e\u0301x", "Right", "e\u0301|x"},
      {"a^bc|d", "x", "ax|d"},
      {"a^bc|d", "BackSpace", "a|d"},
      {"a|", "Return Tab b", "a\r\tb|"},
  };
  for (const auto& c : cases) {
    Put(c.before);
    EXPECT_TRUE(Press(c.keys));
    EXPECT_EQ(Shown(), c.after) << c.before << ": " << c.keys;
  }
  Put("a|");
  // These have to be left to others, such as menus, and so the text below must be untouched.
  for (const char* key : {"Help", "Escape", "F5", "Ctrl+a", "Alt+f"}) EXPECT_FALSE(Press(key)) << key;
  EXPECT_EQ(Shown(), "a|");
}

TEST_F(UserEdits, KeysGoWhereTheyPoint) {
  // In Hebrew the offsets grow to the left. So "Left" from 0 counts up, and on a selection from 0
  // to 2 it goes to 2, while "Right" goes to 0.
  const struct {
    const char *before, *keys, *after;
  } cases[] = {
      {"שלום|", "Right", "שלו|ם"},
      {"|שלום", "Left Left", "של|ום"},
      {"^של|ום", "Left", "של|ום"},
      {"^של|ום", "Right", "|שלום"},
      {"|שלום עולם", "Ctrl+Left", "שלום| עולם"},
      {"שלום עולם|", "Ctrl+Right", "שלום |עולם"},
  };
  for (const auto& c : cases) {
    Put(c.before);
    Press(c.keys);
    EXPECT_EQ(Shown(), c.after) << c.before << ": " << c.keys;
  }
}

TEST_F(UserEdits, UpAndDownKeepTheColumn) {
  Put("aaaaaaaa|aa\ra\raaaaaaaaaa\r");
  // The middle line has room for one character only. The caret stands at its end for a moment, and
  // the column of 8 comes back on the third line.
  Press("Down Down");
  EXPECT_EQ(Shown(), "aaaaaaaaaa\ra\raaaaaaaa|aa\r");
  // The last line is empty, behind the final CR, and passing through it keeps the column as well.
  Press("Down Up");
  EXPECT_EQ(Shown(), "aaaaaaaaaa\ra\raaaaaaaa|aa\r");
  // Left changes the selection, so the remembered column no longer holds, and Down goes on from
  // column 0.
  Press("Up Left Down");
  EXPECT_EQ(Shown(), "aaaaaaaaaa\ra\r|aaaaaaaaaa\r") << "a step aside begins anew";
  // The third Up finds no line above and goes to the start of the text.
  Press("Up Up Up");
  EXPECT_EQ(Shown(), "|aaaaaaaaaa\ra\raaaaaaaaaa\r");
  // After the empty last line there is nothing below, so the fourth press ends at the end of the
  // text. The anchor stays at 0 throughout.
  Press("Shift+Down Shift+Down Shift+Down Shift+Down");
  EXPECT_EQ(Shown(), "^aaaaaaaaaa\ra\raaaaaaaaaa\r|");
}

TEST_F(UserEdits, PageKeysTakeTheCaretAlong) {
  std::string text = "first|";
  for (int i = 1; i < 40; ++i) text += "\rline";
  Put(text);
  const auto row = [&] { return e.GetLineNumAtCharPos(e.ActiveEnd()); };
  // One line less than fits, as VerticalPlace has it. The division drops a line seen in part,
  // hence the tolerance of one row below.
  const int32_t height = e.GetLine(0).bottom - e.GetLine(0).top, page = 100 / height - 1;
  Press("PageDown");
  EXPECT_NEAR(row(), page, 1);
  EXPECT_GT(e.ScrollY(), 0);
  // Down and up again has to come back to the same row, so both pages are equally long.
  Press("PageDown PageUp");
  EXPECT_NEAR(row(), page, 1);
  Press("PageUp PageUp");
  EXPECT_EQ(row(), 0);
  EXPECT_EQ(e.ScrollY(), 0);
  // Pressing on after the end must neither lose the selection nor scroll the caret out of the
  // field.
  for (int i = 0; i < 20; ++i) Press("Shift+PageDown");
  EXPECT_EQ(e.SelEnd(), e.GetTextLength());
  EXPECT_GE(e.GetCharXY(e.SelEnd()).v, 0);
  EXPECT_LE(e.GetCharXY(e.SelEnd()).v, 100) << "in sight";
}

TEST_F(UserEdits, ReadOnlyTextsScroll) {
  std::string text = "|first";
  for (int i = 1; i < 40; ++i) text += "\rline";
  Put(text);
  e.SetReadOnly(true);
  const std::string before = Shown();
  EXPECT_TRUE(Press("End"));
  EXPECT_EQ(e.ScrollY(), e.GetMaxScrollPosition(false));
  EXPECT_TRUE(Press("PageUp"));
  // A read-only text scrolls by the whole height of 100, without the line that is held back when a
  // caret moves along.
  EXPECT_EQ(e.ScrollY(), e.GetMaxScrollPosition(false) - 100);
  // The second press would go too far and stops at the last position.
  EXPECT_TRUE(Press("PageDown PageDown"));
  EXPECT_EQ(e.ScrollY(), e.GetMaxScrollPosition(false));
  EXPECT_TRUE(Press("Home"));
  EXPECT_EQ(e.ScrollY(), 0);
  for (const char* key : {"a", "Delete", "BackSpace", "Return"}) EXPECT_FALSE(Press(key)) << key;
  EXPECT_EQ(Shown(), before);
  // Only changes are refused; selecting still works.
  Press("Shift+Right");
  EXPECT_TRUE(e.HasSelection());
}

TEST_F(UserEdits, LimitsWhatIsTyped) {
  Put("123|");
  e.SetMaxLength(4);
  // The fifth character is refused, though Press goes on.
  Press("4 5");
  EXPECT_EQ(Shown(), "1234|");
  // The emoji replaces "4". It takes two units in the text but counts as one character, so the
  // limit of 4 is just kept.
  Press("Shift+Left Emoji");
  EXPECT_EQ(Shown(), "123😀|") << "one character";
  Press("5");
  EXPECT_EQ(Shown(), "123😀|");
  e.SetMaxLength(2);
  EXPECT_FALSE(e.CanUndo()) << "it would be too long";
}

// ---- The mouse ----

class ClickedEdits : public UserEdits {
 protected:
  ClickedEdits() {
    // The field is 100 high and 300 wide, so 110 down and 310 across, as used further on, lie
    // beyond its edges.
    e.SetBounds({0, 0, 100, 300});
    e.SetFocus(true);
  }
  TextPoint At(uint32_t offset, int32_t aside = 0) {  // on the line, a little to the right of the caret's place
    const TextPoint point = e.GetCharXY(offset);
    // A TextPoint has the vertical place first. Two less than the caret's place is on the line
    // itself.
    return {point.v - 2, point.h + aside};
  }
  bool Click(uint32_t offset, int modifiers = 0) {
    const TextPoint point = At(offset, 1);
    const bool taken = e.HandleClick(point.h, point.v, modifiers);
    // When HandleClick leaves the press to a possible drag, the button comes up at once, as for a
    // plain click.
    if (!taken) e.EndClick(point.h, point.v);
    return taken;
  }
  void Drag(uint32_t offset) {
    const TextPoint point = At(offset, 1);
    e.HandleDrag(point.h, point.v);
  }
  // Clicks at whichever end the selection doesn't start from, far enough from the last click that
  // the next one isn't counted with it.
  void Wait() { Click(e.SelStart() ? 0 : e.GetTextLength()); }  // the next click is a first one
};

TEST_F(ClickedEdits, SelectByCharactersWordsAndLines) {
  Put("|one two three\rfour five");
  Click(5);
  EXPECT_EQ(Shown(), "one t|wo three\rfour five");
  // The second click in the same place selects the word from 4 to 7, and that is what the drags
  // below stretch.
  Click(5);
  EXPECT_EQ(Shown(), "one ^two| three\rfour five");
  // Dragging goes on by words: a hit within "three" takes it up to 13.
  Drag(9);
  EXPECT_EQ(Shown(), "one ^two three|\rfour five");
  Drag(1);
  EXPECT_EQ(Shown(), "|one two^ three\rfour five") << "the first word stays selected";
  Drag(5);
  EXPECT_EQ(Shown(), "one ^two| three\rfour five");
  // The third click takes the line with its CR, from 0 to 14.
  Click(5);
  EXPECT_EQ(Shown(), "^one two three\r|four five");
  Drag(15);
  EXPECT_EQ(Shown(), "^one two three\rfour five|");
  Click(5);
  EXPECT_EQ(Shown(), "^one two three\r|four five") << "more clicks go on so";
  Wait();
  Click(1);
  Drag(6);
  EXPECT_EQ(Shown(), "o^ne tw|o three\rfour five");
  // With Shift the anchor at 1 stays, whichever side of it is clicked, and no new word or line
  // begins.
  Click(19, kShiftKey);
  EXPECT_EQ(Shown(), "o^ne two three\rfour |five");
  Click(0, kShiftKey);
  EXPECT_EQ(Shown(), "|o^ne two three\rfour five");
}

TEST_F(ClickedEdits, CountTwoClicksOnlyInOnePlace) {
  Put("|one two three");
  Click(1);
  Drag(10);
  EXPECT_EQ(Shown(), "o^ne two th|ree");
  // Offset 5 is within the selection and too far from the first click to count as its second, so
  // the press is left for a drag and EndClick places the caret.
  EXPECT_FALSE(Click(5)) << "the selection may be dragged away at once";
  EXPECT_EQ(Shown(), "one t|wo three");
  const TextPoint point = At(5, 2);  // a hand trembles
  // One to the side and two up from the last click are both less than 4, so it is a double click.
  e.HandleClick(point.h, point.v - 2, 0);
  EXPECT_EQ(Shown(), "one ^two| three");
}

TEST_F(ClickedEdits, OnSelectedTextMayBecomeADrag) {
  Put("one ^two| three");
  const TextPoint inside = At(5), outside = At(9);
  EXPECT_TRUE(e.CouldDrag(inside.h, inside.v));
  EXPECT_FALSE(e.CouldDrag(outside.h, outside.v));
  EXPECT_FALSE(e.HandleClick(inside.h, inside.v, 0));
  EXPECT_EQ(Shown(), "one ^two| three") << "not yet";
  e.EndClick(inside.h, inside.v);
  EXPECT_EQ(Shown(), "one t|wo three");
  e.SetSelection(4, 7);
  // The same place with the same selection, but a password may not be dragged away.
  e.SetPasswordMode(true);
  EXPECT_FALSE(e.CouldDrag(At(5).h, At(5).v));
  e.SetPasswordMode(false);
  e.SetFocus(false);
  // Without the focus the selection is seen only if inactive ones are shown, and what isn't seen
  // can't be taken along.
  e.SetShowInactiveSelection(false);
  EXPECT_FALSE(e.CouldDrag(inside.h, inside.v)) << "nobody sees it";
}

TEST_F(ClickedEdits, ScrollWhileDraggingBeyondAnEdge) {
  std::string text = "|first";
  for (int i = 1; i < 40; ++i) text += "\rline";
  Put(text);
  Click(2);
  // The mouse rests, and each call scrolls on and selects more. The loop ends with the first call
  // that changes nothing.
  while (e.HandleDrag(50, 110)) {
  }
  EXPECT_EQ(e.SelEnd(), e.GetTextLength());
  Put("|a text that is wider than its field, and is seen in parts only");
  Click(2);
  // The same to the right. The height of 95 doesn't matter, as on a single line OnLine puts any
  // place on it.
  while (e.HandleDrag(310, 95)) {
  }
  EXPECT_EQ(e.SelEnd(), e.GetTextLength());
  Put("|short");
  const TextPoint point = At(2);
  e.HandleClick(point.h, 95, 0);
  EXPECT_EQ(Shown(), "sh|ort") << "below the only line";
}

// ---- The way back ----

TEST_F(UserEdits, TypingGoesBackWordByWord) {
  Put("|");
  EXPECT_FALSE(e.CanUndo());
  Press("o n e Space t w o Return t h r e e");
  // From the end backwards, these are the states between the words. A space or a line end goes
  // with the word before it.
  const char* const shown[] = {"one two\rthree|", "one two\r|", "one |", "|"};
  for (const char* text : shown) {
    EXPECT_EQ(Shown(), text);
    e.Undo();
  }
  EXPECT_FALSE(e.CanUndo());
  // The last state undone to was the empty one, so the first Redo leads to "one " and the third to
  // the whole text.
  for (int i = 2; i >= 0; --i) {
    e.Redo();
    EXPECT_EQ(Shown(), shown[i]);
  }
  EXPECT_FALSE(e.CanRedo());
  // The two BackSpaces are one step and the "x" after moving is another, so it takes two calls of
  // Undo to get back.
  Press("BackSpace BackSpace Left x");
  e.Undo();
  EXPECT_EQ(Shown(), "one two\rth|r");
  e.Undo();
  EXPECT_EQ(Shown(), "one two\rthree|");
  // Typing something new drops the way on.
  Press("!");
  EXPECT_FALSE(e.CanRedo());
  e.SetSelection(4, 7);
  // Replacing the selection and typing on are one step, whose undoing selects "two" again.
  Press("x y");
  e.Undo();
  EXPECT_EQ(Shown(), "one ^two|\rthree!") << "with the selection";
  e.SetReadOnly(true);
  EXPECT_FALSE(e.CanUndo());
  e.SetReadOnly(false);
  e.SetPasswordMode(true);
  EXPECT_FALSE(e.CanUndo());
  // Typed while the text is a password, and not to be undone after that mode ends either.
  Press("z");
  e.SetPasswordMode(false);
  EXPECT_FALSE(e.CanUndo()) << "of what was typed unseen";
}

TEST_F(UserEdits, GroupsStepsOfUndo) {
  Put("one| two");
  {
    // All changes up to the end of this block go back at once. The step also keeps the selection
    // from before it and the one from its end, which Redo brings back.
    const UserEdit::Step step(e);
    e.DeleteText(0, 4);
    e.SetSelection(3, 3);
    e.InsertUnicodeText(u" one");
    e.SetSelection(3, 7);
  }
  EXPECT_EQ(Shown(), "two^ one|");
  e.Undo();
  EXPECT_EQ(Shown(), "one| two");
  e.Redo();
  EXPECT_EQ(Shown(), "two^ one|");
  // What a handler makes of a key goes back with the word.
  Put("|");
  // Each key has a step of its own, with the style set in it. They still join, because the keys go
  // on with one word.
  for (const char* key : {"a", "b", "c"}) {
    const UserEdit::Step step(e);
    Press(key);
    e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 0, -1);
  }
  e.Undo();
  EXPECT_EQ(Shown(), "|");
  EXPECT_FALSE(e.CanUndo());
  e.Redo();
  EXPECT_EQ(Shown(), "abc|");
  EXPECT_EQ(e.GetBoolAttribute(AtsuEdit::kBold, 0, -1), AtsuEdit::kOn);
}

TEST(EditHistory, KeepsNoMoreThanFitsIntoMemory) {
  EditHistory history;
  auto add = [&] {
    // 12 << 20 units of two bytes each. Two such steps are kept, and of four only the latest two
    // are left.
    history.Add({.start = 0, .count = 0, .isText = true, .before = {std::u16string(12 << 20, u'x'), {}, {}}}, {});
  };  // 24 MB each
  for (int i = 0; i < 4; ++i) add();
  int steps = 0;
  // Each step taken from the way back is put on the way on, so the loop counts what was kept.
  for (; history.CanUndo(); ++steps) history.Put(history.Take(true), true);
  EXPECT_EQ(steps, 2);
  // One of the two goes back again, so one is left to redo until the next Add drops it.
  history.Put(history.Take(false), false);
  EXPECT_TRUE(history.CanRedo());
  add();
  EXPECT_FALSE(history.CanRedo());
  // Four changes within one step come to 96 MB. As a step can't be kept in part, the whole of it
  // goes.
  history.Open();
  for (int i = 0; i < 4; ++i) add();
  history.Close({});
  EXPECT_FALSE(history.CanUndo()) << "not a part of a step";
  // What was dropped must not keep later steps from being recorded.
  add();
  EXPECT_TRUE(history.CanUndo());
}

// All that keys and a program can do, taken back and done again.
TEST_F(UserEdits, GoBackAndForthThroughEverything) {
  using State = std::tuple<std::u16string, std::string, uint32_t, uint32_t>;
  // Text, styles, alignments and both ends of the selection, in a form that can be compared. An
  // alignment that isn't set is written as "-", apart from the three that are.
  auto state = [&]() -> State {
    const AtsuEdit::Part all = e.GetPart(0, ~0u);
    std::string looks = FlattenStyleRuns(all.styles);
    for (const auto& [count, alignment] : all.alignments)
      looks += std::to_string(count) + (alignment ? "lcr"[static_cast<int>(*alignment)] : '-');
    return {all.text, looks, e.AnchorEnd(), e.ActiveEnd()};
  };
  // A fixed seed gives the same row of events each time, so a failure can be repeated.
  std::mt19937 random(104);
  auto below = [&](size_t count) { return static_cast<uint32_t>(random() % count); };
  const char* const keys[] = {"a",         "b",      "Space",          "Return",      "Emoji",      "BackSpace",
                              "Delete",    "Left",   "Right",          "Up",          "Down",       "Home",
                              "End",       "Tab",    "Shift+Left",     "Shift+Right", "Shift+Up",   "Ctrl+Left",
                              "Ctrl+Home", "PageUp", "Ctrl+BackSpace", "Ctrl+Delete", "Ctrl+Right", "Shift+End"};
  // So narrow that lines wrap, and the keys also meet line ends that are no characters of the
  // text.
  e.SetWrapWidth(60);
  for (int round = 0; round < 40; ++round) {
    const State first = state();
    std::vector<State> seen{first};
    for (int i = 0; i < 60; ++i) {
      // The start may be the end of the text, and the end may lie up to 8 beyond the start, even
      // behind the text.
      const auto from = static_cast<int32_t>(below(e.GetTextLength() + 1)), to = from + static_cast<int32_t>(below(9));
      switch (below(12)) {
        case 0:
          e.SetBoolAttribute(AtsuEdit::kBold, below(2) ? AtsuEdit::kOn : AtsuEdit::kOff, from, to);
          break;
        case 1:
          e.SetAlignment(static_cast<AtsuEdit::Alignment>(below(3)), from, to);
          break;
        case 2:
          e.InsertUnicodeText(u"pasted\rtext");
          break;
        // Nine draws of twelve are keys; the other three are calls a program would make.
        default:
          Press(keys[below(std::size(keys))]);
      }
      seen.push_back(state());
    }
    const State last = state();
    std::vector<State> passed;
    while (e.CanUndo()) {
      passed.push_back(state());
      e.Undo();
      // One Undo may pass over several states, as typing joins, but has to arrive at one that was
      // there.
      ASSERT_NE(std::find(seen.begin(), seen.end(), state()), seen.end()) << round << ": a state that never was";
    }
    // The selection isn't compared with the first, since moving the caret is no step and isn't
    // taken back.
    ASSERT_EQ(std::get<0>(state()), std::get<0>(first)) << round;
    ASSERT_EQ(std::get<1>(state()), std::get<1>(first)) << round;
    // The states were kept on the way back, so they are met again from the last to the first. The
    // check of i fails if there are more steps forward than there were back.
    for (size_t i = passed.size(); e.CanRedo(); --i) {
      e.Redo();
      ASSERT_GT(i, 0u);
      ASSERT_EQ(std::get<0>(state()), std::get<0>(passed[i - 1])) << round;
      ASSERT_EQ(std::get<1>(state()), std::get<1>(passed[i - 1])) << round;
      ASSERT_NE(std::find(seen.begin(), seen.end(), state()), seen.end()) << round << ": a state that never was";
    }
    ASSERT_EQ(std::get<0>(state()), std::get<0>(last));
    ASSERT_EQ(std::get<1>(state()), std::get<1>(last));
    // Keeps the text short for the rounds to come. The deletion comes before ForgetHistory, so
    // that it is no step of the next round.
    if (e.GetTextLength() > 200) e.DeleteText(0, ~0u);
    e.ForgetHistory();
  }
}
}  // namespace
}  // namespace qz
