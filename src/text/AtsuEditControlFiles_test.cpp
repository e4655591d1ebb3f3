#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "files/FileIO/ResourceForks.h"
#include "files/FolderItemImp/FolderItemImp.h"
#include "platform/ByteOrder.h"
#include "platform/toolbox/Fonts.h"
#include "qzruntime/files/FileIO/ResourceForks.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"
#include "support/InChild.h"
#include "support/TestFolder.h"
#include "text/EditorTest.h"
#include "text/StyleData.h"

using namespace std::literals;

namespace qz {
namespace {
constexpr uint32_t kMacJapanese = 1;
constexpr char kMark[] = "\xEF\xBB\xBF";
string Str(std::string_view text) { return {text, kUTF8}; }

class StyledFiles : public EditorTest, protected EditControlDelegate {
 protected:
  void SetUp() override {
    EditorTest::SetUp();
    pane = NewPane("System");
    other = NewPane("System");
  }
  EditControl* NewPane(const char* font) {
    fontName = font;
    return newMultiLineStyledEditControl(
        this, Owner(), 0, {10, 10, 100, 200}, true,
        {.name = fontName.storage(), .bold = 0, .italic = 0, .underline = 0, .size = 12}, true, false);
  }
  bool EditControlTextChange(EditControl*) override { return ++changes, false; }

  static std::string BoldText(EditControl& from) {  // the first bold piece, and in brackets what comes before
    const int32_t length = from.CharactersBefore(from.GetTextLength());
    int32_t start = 0, end;
    while (start < length && !from.Styles().GetBoldRange(start, 1, nullptr)) ++start;
    for (end = start; end < length && from.Styles().GetBoldRange(end, 1, nullptr);) ++end;
    from.SetSelection(from.OffsetOfCharacter(start), from.OffsetOfCharacter(end));
    return std::string(from.GetSelText(kUTF8).Bytes());
  }
  void Fill(std::string_view text, std::string_view bold) {
    pane->SetText(Str(text));
    auto count = [](std::string_view part) { return static_cast<int32_t>(CountUTF8(part)); };
    pane->Styles().SetBoldRange(count(text.substr(0, text.find(bold))), count(bold), true);
  }
  static int32_t StartOf(const string& style, size_t entry) { return LoadBig<int32_t>(&style.Bytes()[2 + entry * 20]); }

  FolderItemRef Item(const char* name) const { return FolderItemImp::NewFromSystemPath(folder / name); }
  std::string StyleOf(const char* name) const {
    const Object fork = Object::Adopt(OpenResourceFork(folder / name));
    if (!fork) return {};
    return std::string(string::Adopt(resourceForkGetResource(fork.get(), string("styl").storage(), 128)).Bytes());
  }
  void SetStyleOf(const char* name, std::string_view style) const {
    const Object fork = Object::Adopt(CreateResourceFork(folder / name));
    resourceForkAddResource(fork.get(), string(style, kUnknownEncoding).storage(), string("styl").storage(), 128,
                            nullptr);
    resourceForkClose(fork.get());
  }

  TestFolder folder;
  string fontName;
  EditControl *pane = nullptr, *other = nullptr;
  int changes = 0;
};

TEST_F(StyledFiles, ComeBackAsTheyWere) {
  struct {
    const char *font, *text, *bold;
    std::string bytes;
    int start;  // of the bold text in them
  } cases[] = {{"System", "Café au lait", "lait", "Caf\x8E au lait", 8},
               {"System", "Привет, мир", "мир", kMark + "Привет, мир"s, 14},
               {"System", "\u00D4\u00AA\u00F8 one", "one", kMark + "\u00D4\u00AA\u00F8 one"s, 7},
               {"Osaka", "日本語 text", "text", "\x93\xFA\x96\x7B\x8C\xEA text", 7},
               {"Osaka", "日本語 😀 text", "text", kMark + "日本語 😀 text"s, 15},
               {"System", "one\rtwo\rthree", "two", "one\rtwo\rthree", 4}};
  for (const auto& c : cases) {
    pane = NewPane(c.font);
    other = NewPane(c.font);
    Fill(c.text, c.bold);
    const FolderItemRef item = Item("letter");
    EXPECT_TRUE(pane->saveToFile(*item)) << item->lastErrorCode;
    EXPECT_EQ(folder.Read("letter"), c.bytes);
    const std::vector<StyleScrapEntry> entries = ReadStyleScrap(StyleOf("letter"));
    EXPECT_TRUE(std::any_of(entries.begin(), entries.end(), [&](auto& each) { return each.start == c.start; }))
        << c.text;
    changes = 0;
    EXPECT_TRUE(other->loadFromFile(*item));
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(other->GetText(kUTF8).Bytes(), c.text);
    EXPECT_EQ(BoldText(*other), c.bold);
    EXPECT_EQ(other->GetTextStyle().Bytes(), pane->GetTextStyle().Bytes());
  }
  pane->SetText("");
  const FolderItemRef item = Item("letter");
  EXPECT_TRUE(pane->saveToFile(*item));
  EXPECT_EQ(folder.Count(), 1) << "no styles are left";
  EXPECT_TRUE(other->loadFromFile(*item));
  EXPECT_EQ(other->GetTextLength(), 0);
}

// What somebody types behind a text is saved as the file has it, and everything else stays as it is.
TEST_F(StyledFiles, PlainOnesStayWhatTheyAre) {
  std::string all;
  for (int byte = 1; byte < 256; ++byte)
    if (byte != '\r' && byte != '\n') all += static_cast<char>(byte);
  struct {
    std::string file;
    const char* typed;
    std::string saved;
  } cases[] = {{"Café\n", "Thé\r", "Café\nThé\n"},
               {"", "Thé\r", "Thé\n"},
               {"plain", "Thé\r", "plainThé\n"},
               {"one\r\ntwo", "\rthree", "one\r\ntwo\r\nthree"},
               {"one\rtwo", "\rthree", "one\rtwo\rthree"},
               {"one\r\ntwo\nthree\r", "", "one\r\ntwo\r\nthree\r\n"},
               {"one\n\r\ntwo", "", "one\n\ntwo"},
               {kMark + "日本\n"s, "語", kMark + "日本\n語"s},
               {"Caf\x8E\r", "Thé", "Caf\x8E\rTh\x8E"},
               {"Caf\x8E\r", "語", "Café\r語"},
               {"Caf\xE9\n", "", "Caf\xE9\n"},  // Latin 1, which nobody can tell from Mac Roman
               {all, "", all},
               {"a\0b\r\nc\n"s, "", "a\0b\r\nc\n"s},
               {"a\0b\r\nc\n"s, "\r", "a\0b\r\nc\n\r\n"s},
               {kMark + "\0\r\n\r"s, "", kMark + "\0\r\n\r"s},
               {"\xFF\xFE"
                "a\0\r\0\n\0"s,
                "",
                "\xFF\xFE"
                "a\0\r\0\n\0"s}};
  const FolderItemRef item = Item("notes");
  for (const auto& c : cases)
    for (const bool isStyled : {true, false}) {
      EditControl* field =
          isStyled ? pane : newMultiLineEditControl(this, Owner(), 0, {10, 10, 100, 200}, true, kFont, true, false);
      folder.Write("notes", c.file);
      ASSERT_TRUE(field->loadFromFile(*item));
      field->SetSelection(INT32_MAX, INT32_MAX);
      if (*c.typed) field->SetSelText(Str(c.typed));
      ASSERT_TRUE(field->saveToFile(*item));
      EXPECT_EQ(folder.Read("notes"), c.saved);
      EXPECT_EQ(folder.Count(), 1) << "no styles";
    }
}

// The same for those with styles, which other editors change without knowing of them.
TEST_F(StyledFiles, StyledOnesAreReadAsOtherEditorsLeaveThem) {
  struct {
    std::string file;
    std::string_view shown;
    const char* typed;  // at the end
    std::string saved;
  } cases[] = {{"one two", "one two", "", "one two"},
               {"one two\nCafé\n", "one two\nCafé\n", "", kMark + "one two\nCafé\n"s},
               {"one two\nCafé\n", "one two\nCafé\n", "é\r", kMark + "one two\nCafé\né\n"s},
               {"one two\r\nCafé", "one two\rCafé", "\r", kMark + "one two\r\nCafé\r\n"s},
               {"one two\rCaf\x8E", "one two\rCafé", "\ré", "one two\rCaf\x8E\r\x8E"},
               {"one two\rCaf\x8E", "one two\rCafé", "語", kMark + "one two\rCafé語"s},
               {"one two c\xD5\x8F", "one two c’è", " d’é", "one two c\xD5\x8F d\xD5\x8E"},  // no Armenian letters
               {"one two c’è Վ", "one two c’è Վ", "", kMark + "one two c’è Վ"s},
               {"one two \xC3", "one two √", "©", kMark + "one two √©"s},  // its bytes would read "é"
               {kMark + "one two é\n"s, "one two é\n", "", kMark + "one two é\n"s}};
  const FolderItemRef item = Item("letter");
  for (const auto& c : cases) {
    SCOPED_TRACE(c.saved);
    Fill("one two", "two");
    ASSERT_TRUE(pane->saveToFile(*item));
    const std::string style = StyleOf("letter");
    folder.Write("letter", c.file);
    SetStyleOf("letter", style);
    ASSERT_TRUE(other->loadFromFile(*item));
    EXPECT_EQ(other->GetText(kUTF8).Bytes(), c.shown);
    other->SetSelection(INT32_MAX, INT32_MAX);
    if (*c.typed) other->SetSelText(Str(c.typed));
    ASSERT_TRUE(other->saveToFile(*item));
    EXPECT_EQ(folder.Read("letter"), c.saved);
    ASSERT_TRUE(pane->loadFromFile(*item));
    EXPECT_EQ(pane->GetTextLength(), other->GetTextLength());
    EXPECT_TRUE(BoldText(*pane).starts_with("two"));
  }
}

TEST_F(StyledFiles, WhatTheProgramSetsIsANewText) {
  const FolderItemRef item = Item("notes");
  const std::function<void()> ways[] = {[&] { pane->SetText(Str("é\r")); },
                                        [&] {
                                          pane->SetText({});
                                          pane->SetSelText(Str("é\r"));
                                        },
                                        [&] { pane->SetTextAndStyle(Str("é\r"), {}); },
                                        [&] {
                                          pane->Styles().SetText(Str("é\r"));
                                          pane->setFont(pane->getFont());
                                        }};
  for (const std::string& before : {kMark + "old\r\n"s, "Caf\x8E\r\n"s})
    for (const auto& set : ways) {
      folder.Write("notes", before);
      ASSERT_TRUE(pane->loadFromFile(*item));
      set();
      ASSERT_TRUE(pane->saveToFile(*item));
      EXPECT_EQ(folder.Read("notes"), "é\n") << &set - ways;
    }
}

TEST_F(StyledFiles, StylesAreWhatDiffersFromTheField) {
  const FolderItemRef item = Item("letter");
  auto save = [&](auto&& change) {
    change();
    EXPECT_TRUE(pane->saveToFile(*item));
    return folder.Read("letter") + (folder.Count() > 1 ? " with styles" : "");
  };
  pane->SetText(Str("é one\rtwo"));
  EXPECT_EQ(save([&] { pane->setTextColor({0xFFFF, 0, 0}); }), "é one\ntwo");
  EXPECT_EQ(
      save([&] { pane->setFont({.name = fontName.storage(), .bold = 1, .italic = 0, .underline = 0, .size = 20}); }),
      "é one\ntwo");
  EXPECT_EQ(save([&] { pane->Styles().SetBoldRange(0, 3, false); }), "\x8E one\rtwo with styles");
  EXPECT_EQ(save([&] { pane->Styles().SetBoldRange(0, 3, true); }), "é one\ntwo");

  folder.Write("letter", "é one\ntwo");
  ASSERT_TRUE(pane->loadFromFile(*item));
  EXPECT_EQ(save([&] { pane->Styles().SetItalicRange(0, 9, true); }), kMark + "é one\ntwo with styles"s);
  ASSERT_TRUE(other->loadFromFile(*item));
  EXPECT_EQ(other->GetText(kUTF8).Bytes(), "é one\ntwo");
  other->SetSelection(5, 5);
  other->SetSelText("\r");
  ASSERT_TRUE(other->saveToFile(*item));
  EXPECT_EQ(folder.Read("letter"), kMark + "é one\n\ntwo"s);

  EditControl* plain = newEditControl(this, Owner(), 0, {10, 10, 32, 200}, true, kFont);
  plain->SetText(Str("é"));
  plain->SetSelectionFace(EditControl::kFaceBold, true);
  ASSERT_TRUE(plain->saveToFile(*item));
  EXPECT_EQ(folder.Read("letter"), "é");

  folder.Write("plain", "new");
  pane = NewPane("System");
  for (EditControl* field : {other, plain}) {
    Fill("letter", "letter");
    ASSERT_TRUE(pane->saveToFile(*item));
    ASSERT_TRUE(field->loadFromFile(*item));
    EXPECT_TRUE(field->GetSelectionFace(EditControl::kFaceBold));
    ASSERT_TRUE(field->loadFromFile(*Item("plain")));
    EXPECT_FALSE(field->GetSelectionFace(EditControl::kFaceBold)) << "it doesn't look like the text before";
  }
}

TEST_F(StyledFiles, CopiesOfAPlainTextArePlain) {
  const FolderItemRef item = Item("letter");
  for (const char* font : {"", "System", "No such font"}) {
    pane = NewPane(font);
    for (const bool hadAnother : {false, true}) {
      if (hadAnother) {
        const string another(GetFontFamilies().front(), kUTF8);
        pane->setFont({.name = another.storage(), .bold = 0, .italic = 0, .underline = 0, .size = 12});
        pane->setFont({.name = fontName.storage(), .bold = 0, .italic = 0, .underline = 0, .size = 12});
      }
      pane->SetText(Str("é"));
      pane->EditSelectAll();
      pane->EditCopy();
      pane->SetSelection(1, 1);
      pane->EditPaste();
      ASSERT_TRUE(pane->saveToFile(*item));
      EXPECT_EQ(folder.Read("letter"), "éé") << font;
      EXPECT_EQ(folder.Count(), 1) << font;
    }
  }
}

// Other programs go on reading it, and without the styles it is what it was.
TEST_F(StyledFiles, KeepTheirLineEnds) {
  const FolderItemRef item = Item("letter");
  for (const std::string& text : {"one\r\ntwo é\r\nthree"s, "one\r\ntwo \x8E\r\nthree"s, "one\ntwo é\nthree"s}) {
    const bool isUTF8 = text.find('\x8E') == text.npos;
    folder.Write("letter", text);
    ASSERT_TRUE(pane->loadFromFile(*item));
    pane->Styles().SetBoldRange(10, 5, true);
    ASSERT_TRUE(pane->saveToFile(*item));
    EXPECT_EQ(folder.Read("letter"), (isUTF8 ? kMark : "") + text);
    ASSERT_TRUE(other->loadFromFile(*item));
    EXPECT_EQ(BoldText(*other), "three");
    other->Styles().SetBoldRange(10, 5, false);
    ASSERT_TRUE(other->saveToFile(*item));
    EXPECT_EQ(folder.Read("letter"), text);
    EXPECT_EQ(folder.Count(), 1);
  }
}

TEST_F(StyledFiles, StylesAreStringsToo) {
  pane = NewPane("Osaka");
  other = NewPane("Osaka");
  Fill("日本語 text", "text");
  const string style = pane->GetTextStyle();
  EXPECT_EQ(StartOf(style, 1), 7) << "bytes in the encoding of the font";
  other->SetTextAndStyle(ConvertEncoding(Str("日本語 text"), kMacJapanese), style);
  EXPECT_EQ(BoldText(*other), "text");
  EXPECT_EQ(other->GetSelStart(), 4);
  other->SetTextAndStyle(string("\x93\xFA\x96\x7B\x8C\xEA text", kUnknownEncoding), style);
  EXPECT_EQ(BoldText(*other), "text");
  EXPECT_FALSE(other->CanUndo());
  other->SetTextAndStyle(Str("日本語日本語"), {});
  EXPECT_EQ(other->GetText(kUTF8).Bytes(), "日本語日本語");
  pane->SetText({});
  EXPECT_TRUE(pane->GetTextStyle().empty());
}

TEST_F(StyledFiles, TextAndStyleOfOneFieldFillAnother) {
  for (const char* font : {"System", "Osaka"})
    for (const char* text : {"Déjà vu, à côté, bold", "日本語 😀 text, bold", "Привет\ré, bold", "\rbold"}) {
      pane = NewPane(font);
      other = NewPane(font);
      Fill(text, "bold");
      for (const uint32_t encoding : {kUTF8, kUTF16}) {
        other->SetTextAndStyle(pane->GetText(encoding), pane->GetTextStyle());
        EXPECT_EQ(BoldText(*other), "bold") << font << ": " << text;
      }
    }
}

TEST_F(StyledFiles, FromOtherMachines) {
  Fill("one\rtwo\rthree", "three");
  const std::string style(pane->GetTextStyle().Bytes());
  auto load = [&](std::string_view text, std::string_view styles) {
    folder.Write("letter", text);
    SetStyleOf("letter", styles);
    EXPECT_TRUE(other->loadFromFile(*Item("letter")));
    return std::string(other->GetText(kUTF8).Bytes());
  };
  auto scrap = [](std::initializer_list<int32_t> starts) {  // every second one is bold
    std::vector<StyleScrapEntry> entries;
    for (int32_t start : starts)
      entries.push_back({start, 0, 0, {.font = 3, .face = static_cast<uint8_t>(entries.size() % 2)}});
    return WriteStyleScrap(entries);
  };
  EXPECT_EQ(load("one\r\ntwo\r\nthree", scrap({0, 10})), "one\rtwo\rthree");
  EXPECT_EQ(BoldText(*other), "three") << "each CR LF has become one unit";
  EXPECT_EQ(load("one\r\ntwo", scrap({0, 4, 5})), "one\rtwo");
  load(kMark + "日本 b"s, scrap({0, 7}));
  EXPECT_EQ(BoldText(*other), "b");
  load(kMark + "日本 b"s, scrap({0, 4, 6}));
  EXPECT_EQ(BoldText(*other), "本") << "a place within a character is its start";

  // Cut short, with a count that is too high, places far away or none in order.
  for (const std::string& damaged :
       {style.substr(0, 1), style.substr(0, 25), "\x7F\xFF" + style.substr(2), "\xFF\xFF"s, scrap({0, 2, 0x7FFFFFFF}),
        scrap({-5, 2}), scrap({5, 2, 7}), std::string(500, '\xFF')})
    EXPECT_EQ(load("one two", damaged), "one two");
  load("one two", scrap({0, 4, 0x7FFFFFFF}));
  EXPECT_EQ(BoldText(*other), "two");
  folder.Write("._letter", "no resources at all");
  EXPECT_TRUE(other->loadFromFile(*Item("letter")));
}

TEST_F(StyledFiles, TellWhatFails) {
  Fill("some text", "text");
  const FolderItemRef none = Item("none"), itself = FolderItemImp::NewFromSystemPath(folder.path());
  EXPECT_FALSE(pane->loadFromFile(*none));
  EXPECT_EQ(none->lastErrorCode, kFileNotFoundError);
  EXPECT_FALSE(pane->loadFromFile(*itself));
  EXPECT_NE(itself->lastErrorCode, 0);
  EXPECT_FALSE(pane->saveToFile(*itself));
  EXPECT_NE(itself->lastErrorCode, 0);
  EXPECT_EQ(pane->GetText(kUTF8).Bytes(), "some text");

  // A full disk: the old file stays as it was, with its styles.
  const FolderItemRef item = Item("letter");
  ASSERT_TRUE(pane->saveToFile(*item));
  const std::string style = StyleOf("letter");
  const Ended end = InChild([&] {
    signal(SIGXFSZ, SIG_IGN);
    std::string text;
    for (int i = 0; i < 3000; ++i) text += "word\r";
    Fill(text, "word");
    for (const rlim_t room :
         {10'000, 30'000, 60'000}) {  // for a part of the text, for the text, for part of the styles
      const rlimit full{room, RLIM_INFINITY};
      setrlimit(RLIMIT_FSIZE, &full);
      EXPECT_FALSE(pane->saveToFile(*item));
      EXPECT_EQ(item->lastErrorCode, kNotEnoughMemoryError);
    }
  });
  EXPECT_EQ(end.status, 0);
  EXPECT_EQ(folder.Read("letter"), "some text");
  EXPECT_EQ(StyleOf("letter"), style);
  EXPECT_EQ(folder.Count(), 2);
}
}  // namespace
}  // namespace qz
