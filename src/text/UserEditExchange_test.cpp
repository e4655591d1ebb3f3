/*
 * Checks what UserEdit gives to the clipboard and to drags, and what it takes from them, on a
 * display that exists only in memory. A field that notes each question about a change stands in
 * for a real one, so a case can compare both the text left behind and what was asked on the way.
 * Texts are written with the selection in brackets, and an empty pair is the caret. Most cases put
 * a text, pass a Scrap to Paste or to a drop, and look at the field again; some then undo, to see
 * that all of it was one step.
 */
#include "text/EditorTest.h"

namespace qz {
namespace {
std::string Utf16(std::string_view text) { return std::string(string(text, kUTF8).GetUTF16String().Bytes()); }
std::string Utf8(std::string_view utf16) { return std::string(string(utf16, kUTF16).GetUTF8String().Bytes()); }

class Exchanges : public testing::Test {
 protected:
  struct Editor : UserEdit {
    bool IsChangeAllowed(uint32_t start, uint32_t count, uint32_t place, const string& text, bool isDrop) override {
      // Noted before the answer, so that refused changes show up too: "2+2 6! " is two units from
      // 2 on, going to 6 by a drop.
      asked +=
          std::to_string(start) + "+" + std::to_string(count) + " " + std::to_string(place) + (isDrop ? "! " : " ");
      return !refuses && UserEdit::IsChangeAllowed(start, count, place, text, isDrop);
    }
    std::string asked{};
    bool refuses = false;
  };
  void SetUp() override { SetDisplay(NewMemoryDisplay(400, 300)); }
  void TearDown() override { SetDisplay(nullptr); }

  static std::string Drop(UserEdit& into, uint32_t place, const Scrap& dragged, bool copies, bool styled = false) {
    // Drops are told in places of the mouse, so the offset is turned into the point where its
    // caret would stand.
    const TextPoint point = into.GetCharXY(place);
    into.HandleDragDrop(point.h, point.v, dragged, copies, styled);
    return Shown(into);
  }
  Editor e;
};

TEST_F(Exchanges, OtherProgramsSeeTextsWithTheirLineEnds) {
  Put(e, "Dear [M\xC3\xBCller,\rhello]");
  e.Copy(false);
  EXPECT_EQ(TheDisplay().Clipboard("text/plain"), "M\xC3\xBCller,\nhello");
  EXPECT_EQ(Utf8(CurrentScrap().Get("utxt"_type)), "M\xC3\xBCller,\rhello");
  // The scrap keeps the CR of the field; only the display's "text/plain" above has LF.
  EXPECT_EQ(CurrentScrap().Get("TEXT"_type), "M\x9Fller,\rhello");
  EXPECT_FALSE(CurrentScrap().Has("styl"_type));
  e.SetSelection(3, 3);
  e.Copy(false);
  EXPECT_TRUE(CurrentScrap().Has("utxt"_type)) << "without a selection it stays";

  // LF and CR LF are mixed here. The field already has a CR, so both come in as that.
  TheDisplay().SetClipboard({{"text/plain", "one\ntwo\r\n\xE2\x82\xAC"}});
  EXPECT_TRUE(e.Paste(true));
  EXPECT_EQ(Shown(e), "Deaone\rtwo\r\xE2\x82\xAC[]r M\xC3\xBCller,\rhello");
}

TEST_F(Exchanges, WhatIsAddedStaysWithWhatIsThere) {
  Put(e, "[ours]");
  e.Copy(false);
  PutScrapFlavor("TEST"_type, "1");
  EXPECT_EQ(Utf8(CurrentScrap().Get("utxt"_type)), "ours");

  ClipboardData theirs;  // another program like this one has copied a text
  // The types are the same as ours but the contents aren't, so the types alone can't tell whose
  // text it is.
  for (const std::string& type : TheDisplay().ClipboardTypes()) theirs.emplace_back(type, "theirs");
  TheDisplay().SetClipboard(theirs);
  PutScrapFlavor("TEST"_type, "2");
  EXPECT_FALSE(CurrentScrap().Has("utxt"_type)) << "what was copied long ago doesn't come back";
}

TEST_F(Exchanges, PastesWhatIsAllowed) {
  Scrap both, bytes;
  both.Put("TEXT"_type, "bytes");
  both.Put("utxt"_type, Utf16("wide"));
  bytes.Put("TEXT"_type, "\x8A");
  // With a limit of 6 "wide" just fits: 4 characters less the 2 replaced, plus 4. With 5 it is too
  // long, and MayInsert stops at the limit before the override is asked, so nothing is noted.
  struct {
    const Scrap& scrap;
    int32_t limit;
    bool isReadOnly, refuses, answer;
    const char *text, *asked;
  } cases[] = {
      {both, 0, false, false, true, "awide[]d", "1+2 1 "}, {both, 6, false, false, true, "awide[]d", "1+2 1 "},
      {both, 5, false, false, true, "a[bc]d", ""},         {both, 0, false, true, true, "a[bc]d", "1+2 1 "},
      {both, 0, true, false, false, "a[bc]d", ""},         {bytes, 0, false, false, true, "a\xC3\xA4[]d", "1+2 1 "},
      {{}, 0, false, false, false, "a[bc]d", ""}};
  for (auto& c : cases) {
    e.SetReadOnly(false);
    Put(e, "a[bc]d");
    e.SetMaxLength(c.limit);
    e.SetReadOnly(c.isReadOnly);
    e.refuses = c.refuses;
    e.asked.clear();
    EXPECT_EQ(e.Paste(true, c.scrap), c.answer) << c.text;
    EXPECT_EQ(Shown(e), c.text);
    EXPECT_EQ(e.asked, c.asked) << c.text;
  }
}

TEST_F(Exchanges, ALineHasNoLineEnds) {
  // A text of line ends alone becomes empty: Paste then leaves "old" selected, and a drop leaves
  // the empty field as it is. Spaces at the end are no line ends and stay.
  struct {
    const char *text, *pasted, *dropped;
  } cases[] = {{"secret\n", "secret[]", "[secret]"},
               {"one\r\n\r\n", "one[]", "[one]"},
               {"a\nb\r\nc\r\rd\n", "a b c  d[]", "[a b c  d]"},
               {"\n a \n", "  a []", "[  a ]"},
               {"\r\n", "[old]", "[]"}};
  e.SetOneLine(true);
  for (auto& c : cases)
    for (const OSType flavor : {"utxt"_type, "TEXT"_type}) {
      Scrap scrap;
      // The same ASCII text goes in as UTF-16 or as plain bytes, since both ways lead through
      // OnOneLine.
      scrap.Put(flavor, flavor == "TEXT"_type ? c.text : Utf16(c.text));
      Put(e, "[old]");
      e.Paste(false, scrap);
      EXPECT_EQ(Shown(e), c.pasted);
      Put(e, "[]");
      EXPECT_EQ(Drop(e, 0, scrap, true), c.dropped);
    }
}

TEST_F(Exchanges, StylesComeAlong) {
  Put(e, "a[bc]d");
  // Bold are "c" and "d", but only "bc" is copied: a plain character and a bold one, which land at
  // 2 and 3 of "12bc3".
  e.SetBoolAttribute(AtsuEdit::kBold, AtsuEdit::kOn, 2, 4);
  auto boldness = [](const UserEdit& editor) {
    std::string found;
    for (int32_t i = 0; i < static_cast<int32_t>(editor.GetTextLength()); ++i)
      found += editor.GetBoolAttribute(AtsuEdit::kBold, i, i + 1) == AtsuEdit::kOn ? 'b' : '-';
    return found;
  };
  e.Copy(true);
  const Scrap copied = CurrentScrap();
  Scrap old;  // as programs of earlier days have it
  // Without "ustl" the styles can come from "styl" only.
  for (OSType flavor : {"TEXT"_type, "styl"_type}) old.Put(flavor, copied.Get(flavor));
  for (const Scrap& scrap : {copied, old}) {
    Editor styled, plain;
    for (Editor* each : {&styled, &plain}) Put(*each, "12[]3");
    EXPECT_TRUE(styled.Paste(true, scrap) && plain.Paste(false, scrap));
    EXPECT_EQ(Shown(styled), "12bc[]3");
    EXPECT_EQ(boldness(styled), "---b-");
    EXPECT_EQ(boldness(plain), "-----");
    styled.Undo();
    EXPECT_EQ(Shown(styled), "12[]3") << "text and styles are one step";
    EXPECT_FALSE(styled.CanUndo());
  }
}

TEST_F(Exchanges, DropsMoveTextOrCopyIt) {
  Editor other;
  Put(other, "[xy]");
  // Places 3 and 4 are within the selection or at its end, so nothing is asked. For a text from
  // elsewhere the count is 0, and the start is still that of this field's own selection.
  struct {
    uint32_t place;
    bool isOwn, copies;
    const char *text, *asked;
  } cases[] = {{0, true, false, "[cd]abef", "2+2 0! "},  {6, true, false, "abef[cd]", "2+2 6! "},
               {5, true, false, "abe[cd]f", "2+2 5! "},  {5, true, true, "abcde[cd]f", "2+0 5! "},
               {3, true, true, "ab[cd]ef", ""},          {4, true, false, "ab[cd]ef", ""},
               {3, false, true, "abc[xy]def", "2+0 3! "}};
  for (auto& c : cases) {
    Put(e, "ab[cd]ef");
    e.asked.clear();
    EXPECT_EQ(Drop(e, c.place, (c.isOwn ? e : other).GetSelection(false, true), c.copies), c.text);
    EXPECT_EQ(e.asked, c.asked) << c.text;
    // Drops on the selection itself have left nothing to undo, and the text has to be the first
    // one either way.
    if (e.CanUndo()) e.Undo();
    EXPECT_EQ(Shown(e), "ab[cd]ef");
    EXPECT_FALSE(e.CanUndo()) << "one step";
  }
  EXPECT_EQ(Shown(other), "[xy]");

  Put(e, "ab[cd]ef");
  const Scrap dragged = e.GetSelection(false, true);
  // The drag still has this field's number, but its "cd" is no longer what is selected. So it is
  // copied, and "a" stays.
  e.SetSelection(0, 1);
  EXPECT_EQ(Drop(e, 6, dragged, false), "abcdef[cd]") << "what is selected now was never dragged";
  e.refuses = true;
  EXPECT_EQ(Drop(e, 0, dragged, true), "abcdef[cd]");
}
}  // namespace
}  // namespace qz
