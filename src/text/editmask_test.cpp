#include "text/editmask.h"

#include <gtest/gtest.h>

#include <random>

#include "strings/lettercase.h"
#include "support/Caught.h"
#include "support/Environment.h"
#include "text/EditorTest.h"

namespace qz {
namespace {
string Str(std::string_view text) { return {text, kUTF8}; }

TEST(EditMask, TakesWhatFits) {
  struct {
    const char *mask, *text, *accepted, *literals;  // null: there is a misfit behind what is accepted
  } cases[] = {{"##/##", "", "", ""},
               {"##/##", "1", "1", ""},
               {"##/##", "12", "12", "/"},
               {"##/##", "12/3", "12/3", ""},
               {"##/##", "12//", "12/", nullptr},
               {"##/##", "123", "12", nullptr},
               {"###", "1a2", "1", nullptr},
               {"(###) ###-####", "", "", "("},
               {"(###) ###-####", "(030", "(030", ") "},
               {"(###) ###-####", "030", "", nullptr},
               {">???", "abc", "ABC", ""},
               {">???", "ab1", "AB", nullptr},
               {">AAA", "a-b", "A-B", ""},
               {">", "any length, ä and 12", "ANY LENGTH, Ä AND 12", ""},
               {">A<aaa", "éÉÀ", "Ééà", ""},
               {"?<???\?>?", "ANNAbL", "AnnabL", ""},
               {"99#", "5", "5", ""},
               {"99#", "1234", "123", nullptr},
               {"9a#", "x", "x", ""},
               {"&&&", "aé😀", "aé😀", ""},
               {"&&&", "a\tb", "a", nullptr},
               {"&C\t", "\t", "\t", ""},
               {"\\##", "#1", "#1", ""},
               {"\\##", "11", "", nullptr},
               {"#\\", "1", "1", ""},
               {"#\\", "1\\", "1", nullptr},
               {">#\\", "1a", "1", nullptr},
               {"\\A\\~ ü#", "", "", "A~ ü"},
               {"#,###.##", "1", "1", ","},
               {"#:#", "1", "1", ":"},
               {"##~", "12", "12", ""}};
  const Environment english("LC_ALL", "en_US.UTF-8");
  for (const auto& c : cases) {
    const auto masked = ApplyEditMask(Str(c.text), Str(c.mask));
    ASSERT_TRUE(masked);
    EXPECT_EQ(masked->accepted.Bytes(), c.accepted) << c.mask << " " << c.text;
    EXPECT_EQ(masked->literals.Bytes(), c.literals ? c.literals : "") << c.mask << " " << c.text;
    EXPECT_EQ(masked->fits, c.literals != nullptr) << c.mask << " " << c.text;
  }
  EXPECT_EQ(Caught([] { EXPECT_FALSE(ApplyEditMask("123", "##~")); }), "UnsupportedFormatException");
}

TEST(EditMask, UsesTheSeparatorsOfThePlace) {
  const Environment german("LC_ALL", "de_DE.UTF-8");
  EXPECT_EQ(ApplyEditMask("1", "#,###")->literals.Bytes(), ".");
  EXPECT_TRUE(ApplyEditMask("1.234,5", "#,###.#")->fits);
  EXPECT_FALSE(ApplyEditMask("1,234", "#,###")->fits);
  const Environment czech("LC_ALL", "cs_CZ.UTF-8");  // writes "1. 2."
  const auto date = ApplyEditMask("24", "##/##");
  EXPECT_TRUE(ApplyEditMask(Str("24") + date->literals + Str("12"), "##/##")->fits) << date->literals.Bytes();
}

// ---- In an editor ----

class MaskedEdits : public EditorTest {
 protected:
  void SetUp() override {
    EditorTest::SetUp();
    pane = newEditControl(nullptr, Owner(), 0, {10, 10, 32, 190}, true, kFont);
  }

  std::optional<Misfit> Type(const char* mask, std::string_view text, int32_t limit = 0) {
    return MakeMaskedEdit(*pane, Str(mask), limit, pane->GetSelStart(), pane->GetSelLength(), pane->GetSelStart(),
                          Str(text), false);
  }

  EditControl* pane = nullptr;
};

TEST_F(MaskedEdits, TakeNoTextThatTheyDontTouch) {
  constexpr char kPhone[] = "(###) ###-####";
  struct {
    const char *mask, *before, *typed, *after, *invalid;  // null: there is no misfit
    int position;
    int limit = 0;
  } cases[] = {{"##/##", "[]", "1", "1[]", nullptr, 0},
               {"##/##", "1[]", "2", "12/[]", nullptr, 0},
               {"##/##", "12/[]", "/", "12/[]", nullptr, 0},
               {"99/99/99", "12/[]", "/", "12/[]", nullptr, 0},
               {"##/##", "12/3[]", "/", "12/3[]", "12/3/", 5},
               {kPhone, "(030) []", ")", "(030) []", nullptr, 0},
               {kPhone, "(030) []", " ", "(030) []", nullptr, 0},
               {kPhone, "(030) []", "-", "(030) []", "(030) -", 7},
               {">AA-AA", "AB-[]", "-", "AB-[]", nullptr, 0},
               {"&&-&&", "ab-[]", "-", "ab-[]", nullptr, 0},
               {"+49 ###", "+49 []", "4", "+49 4[]", nullptr, 0},
               {"##-", "12-[]", "-", "12-[]", nullptr, 0},
               {"99/99/99", "1[]", "/", "1/[]", nullptr, 0},
               {"99/99/99", "1/[]", "/", "1//[]", nullptr, 0},
               {"##/##", "12[]", "3", "12[]", "123", 3},
               {"##/##", "12/[]", "34567", "12/34[]", "12/34567", 6},
               {"##/##", "[]2", "1", "1[]2/", nullptr, 0},
               {"##/##", "12/[3]", "4", "12/4[]", nullptr, 0},
               {"###", "1[]2", "a", "1[]2", "1a2", 2},
               {"###", "1[]23", "4", "1[]23", "1423", 4},
               {kPhone, "(0[]30) 123-4567", "x", "(0[]30) 123-4567", "(0x30) 123-4567", 3},
               {kPhone, "([03]0) 123-4567", "x", "([03]0) 123-4567", "(x0) 123-4567", 2},
               {kPhone, "(0[]0) 123-4567", "3", "(03[]0) 123-4567", nullptr, 0},
               {kPhone, "(0[]) 123-4567", "3", "(03[]) 123-4567", nullptr, 0},
               {kPhone, "(0[]) 123-4567", "30", "(030[]) 123-4567", nullptr, 0},
               {kPhone, "([03]0) 123-4567", "4", "(4[]0) 123-4567", nullptr, 0},
               {kPhone, "(0[]) 123-4567", "3x", "(0[]) 123-4567", "(03x) 123-4567", 4},
               {kPhone, "(00) 123-456[]", "7", "(00) 123-456[]", "(00) 123-4567", 4},
               {kPhone, "[(030) 123-4567]", "x", "[(030) 123-4567]", "x", 1},
               {kPhone, "[]", "0", "(0[]", nullptr, 0},
               {kPhone, "[(030) 123-4567]", "040", "(040) []", nullptr, 0},
               {kPhone, "[]", "(", "([]", nullptr, 0},
               {kPhone, "[]", "x", "[]", "x", 1},
               {kPhone, "[]", "04x", "(04[]", "(04x", 4},
               {kPhone, "[]", "0", "[]", "0", 1, 1},
               {"###", "1[23]", "a", "1[23]", "1a", 2},
               {kPhone, "[](", "0", "(0[]", nullptr, 0},
               {kPhone, "[](", "(", "[](", "((", 2},
               {kPhone, "(030[]) ", "1", "(030) 1[]", nullptr, 0},
               {kPhone, "(030[]", "1", "(030[]", "(0301", 5},
               {kPhone, "[]", "0301234567", "(030) 123-4567[]", nullptr, 0},
               {kPhone, "[(040) 555-1212]", "0301234567", "(030) 123-4567[]", nullptr, 0},
               {kPhone, "([]", "(030) 1234567", "(030) 123-4567[]", nullptr, 0},
               {kPhone, "(0[]) 123-4567", "305", "(0[]) 123-4567", "(0305) 123-4567", 5},
               {kPhone, "([]", "030) 123", "(030) 123-[]", nullptr, 0},
               {kPhone, "[]", "03012345678", "(030) 123-4567[]", "(030) 123-45678", 15},
               {kPhone, "[(040) 555-1212]", "03012345678", "[(040) 555-1212]", "(030) 123-45678", 15},
               {kPhone, "[]", "0301234567", "[]", "0301234567", 1, 13},
               {"###", "1[23]", "2a", "1[23]", "12a", 3},
               {"###", "12[3]", "3a", "12[3]", "123a", 4},
               {"####", "1[]23", "45", "1[]23", "14523", 5},
               {">&&&&", "😀[]b", "ä", "😀Ä[]B", nullptr, 0},
               {">", "x[]y", "a\r\nb", "XA\rB[]Y", nullptr, 0},
               {"##-##", "1[]", "2", "12[]", nullptr, 0, 2},
               {"##--##", "1[]", "2", "12-[]", nullptr, 0, 3}};
  const Environment english("LC_ALL", "en_US.UTF-8");
  for (const auto& c : cases) {
    const std::string name = std::string(c.mask) + " " + c.before + " " + c.typed;
    Put(pane, c.before);
    const auto misfit = Type(c.mask, c.typed, c.limit);
    EXPECT_EQ(Shown(pane), c.after) << name;
    ASSERT_EQ(misfit.has_value(), c.invalid != nullptr) << name;
    if (!misfit) continue;
    EXPECT_EQ(misfit->text.Bytes(), c.invalid) << name;
    EXPECT_EQ(misfit->position, c.position) << name;
  }
}

TEST_F(MaskedEdits, AreOneStep) {
  Put(pane, "1[]");
  Type("##/##", "2");
  ASSERT_TRUE(pane->CanUndo());
  pane->EditUndo();
  EXPECT_EQ(Shown(pane), "1[]");
  EXPECT_FALSE(pane->CanUndo());
  Type("##/##", "x");
  EXPECT_FALSE(pane->CanUndo());
  pane->EditRedo();
  EXPECT_EQ(Shown(pane), "12/[]") << "what was refused took nothing back";
}

TEST_F(MaskedEdits, Drop) {
  auto drop = [&](const char* mask, int start, int count, int place, const char* text) {
    return MakeMaskedEdit(*pane, Str(mask), 0, start, count, place, Str(text), true);
  };
  Put(pane, "12[]");
  EXPECT_FALSE(drop("####", 0, 0, 2, "45"));
  EXPECT_EQ(Shown(pane), "12[45]");
  EXPECT_FALSE(drop("####", 2, 2, 0, "45"));
  EXPECT_EQ(Shown(pane), "[45]12");
  EXPECT_FALSE(drop("####", 0, 1, 3, "4"));
  EXPECT_EQ(Shown(pane), "51[4]2");
  Put(pane, "[]");
  EXPECT_FALSE(drop("(###)", 0, 0, 0, "12"));
  EXPECT_EQ(Shown(pane), "([12]");
  Put(pane, "[ab]12");
  EXPECT_TRUE(drop("aa##", 0, 1, 4, "a")) << "moved text isn't cut";
  EXPECT_EQ(Shown(pane), "[ab]12");
}

TEST_F(MaskedEdits, ANewMaskCutsTheText) {
  struct {
    const char *mask, *before, *after;
    int position;  // of the misfit; 0: there is none
  } cases[] = {{"(###)", "[]", "([]", 0},     {"##/##", "1[]2", "1[]2/", 0}, {"##/##", "12[]", "12/[]", 0},
               {"###", "12[]ab", "12[]", 3},  {"###", "12ab[]", "12[]", 3},  {"###", "abc[]", "[]", 1},
               {">???", "a[b]c", "A[]BC", 0}, {"###", "[12]3", "[12]3", 0}};
  const Environment english("LC_ALL", "en_US.UTF-8");
  for (const auto& c : cases) {
    Put(pane, c.before);
    const int32_t caret = pane->GetSelStart();
    const auto misfit = MakeMaskedEdit(*pane, Str(c.mask), 0, 0, 0, caret, {}, false);
    EXPECT_EQ(Shown(pane), c.after) << c.mask << " " << c.before;
    EXPECT_EQ(misfit ? misfit->position : 0, c.position) << c.mask << " " << c.before;
  }
}

// Whatever is typed anywhere: what stood before and behind it is still there, and a text that fits goes on fitting.
TEST_F(MaskedEdits, KeepWhatWasThere) {
  const Environment english("LC_ALL", "en_US.UTF-8");
  std::mt19937 random(142);
  auto pick = [&](std::string_view from, size_t most) {
    std::string text(random() % (most + 1), ' ');
    for (char& c : text) c = from[random() % from.size()];
    return text;
  };
  int taken = 0;
  for (int round = 0; round < 3000; ++round) {
    const std::string mask = pick("####??99aaA&./-(\\>", 10), typed = pick("1234ab-./(", 2) + "7";
    const string fitting = ApplyEditMask(Str(pick("1234ab-./(", 12)), Str(mask))->accepted;
    const bool isWhole = round % 2;
    const std::string text = isWhole ? std::string(fitting.Bytes()) : pick("1234ab-./(", 12);
    const auto start = static_cast<int32_t>(random() % (text.size() + 1));
    const auto end = start + static_cast<int32_t>(random() % (text.size() + 1 - static_cast<size_t>(start)));
    pane->SetText(Str(text));
    pane->SetSelection(start, end);
    const auto misfit = Type(mask.c_str(), typed);
    const string now = Uppercase(pane->GetText(kUTF8)), before = Uppercase(Str(text));
    const std::string_view head = before.Bytes().substr(0, static_cast<size_t>(start)),
                           tail = before.Bytes().substr(static_cast<size_t>(end));
    SCOPED_TRACE(mask + " | " + text + " | " + typed + " | " + std::string(now.Bytes()));
    size_t skipped = 0;  // literals, which the new text stands behind
    while (skipped < tail.size() && now.Bytes().substr(head.size()).starts_with(tail.substr(0, skipped + 1))) ++skipped;
    bool isThere = false;
    for (size_t i = 0; i <= skipped; ++i)
      isThere |= now.Bytes().find(tail.substr(i), head.size() + i) != now.Bytes().npos;
    EXPECT_TRUE(now.Bytes().starts_with(head));
    EXPECT_TRUE(isThere);
    EXPECT_TRUE(!misfit || skipped == tail.size() || now.Bytes() == before.Bytes());
    EXPECT_TRUE(!isWhole || start != end || ApplyEditMask(pane->GetText(kUTF8), Str(mask))->fits);
    taken += !misfit;
  }
  EXPECT_GT(taken, 300);
}
}  // namespace
}  // namespace qz
