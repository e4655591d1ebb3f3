/*
 * Tests the two exported comparisons and CompareNames. Tables fix single results, each also with
 * the texts exchanged, where the sign must turn. The other tests check rules: that one order holds
 * for a whole list with mixed labels, that the shortcuts for UTF-8 and ASCII agree with the way
 * through UTF-16, and that names fold ASCII alone.
 */
#include "strings/comparison.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

#include "strings/KOVAstring.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr uint32_t kMacJapanese = 1, kWindowsLatin1 = 0x500;

TEST(StringStrCompare, GoesByItsMode) {
  struct {
    string a, b;
    // The results wanted for mode 0, for mode 1, and for mode 2 and the other numbers.
    int byBytes, mode1, mode2;
  } cases[] = {
      {"", "", 0, 0, 0},
      {"", "a", -1, -1, -1},
      {"abc", "abcd", -1, -1, -1},
      {"abc", "abc", 0, 0, 0},
      {"Z", "a", -1, 1, 1},
      {"a", "A", 1, -1, -1},
      {"ab", "Aa", 1, -1, 1},  // byte by byte the case of the first letter decides, in a dictionary the second letter
      {{"\x8E", kMacRoman}, {"f", kMacRoman}, 1, -1, -1},
      {{"\xC3\xA9", kUTF8}, {"f", kUTF8}, 1, 1, 1},
      {{"a", kUTF8}, {"A", kUTF8}, 1, 1, 1},
      {{"\xC3\xA9", kUTF8}, {"\x8E", kMacRoman}, 1, 0, 0},
      {{"\0b"sv, kUTF16}, {"\1a", kUTF16}, -1, -1, -1},
      {{"\0b"sv, kUTF16}, {"b", kUTF8}, -1, 0, 0},
      {{"\x82\xA0", kMacJapanese}, {"z", kMacJapanese}, 1, 1, 1},
      {{"\xD8\x3D\xDE\x00"sv, kUTF16}, {"\xFF\x21", kUTF16}, -1, -1, -1},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    // 7 and -1 are no modes of their own; they must act as 2 does.
    for (int mode : {0, 1, 2, 7, -1}) {
      int want = mode == 0 ? c.byBytes : mode == 1 ? c.mode1 : c.mode2;
      EXPECT_EQ(StringStrCompare(c.a.storage(), c.b.storage(), mode), want) << mode;
      EXPECT_EQ(StringStrCompare(c.b.storage(), c.a.storage(), mode), -want) << mode;
    }
  }
}

TEST(RuntimeStringCompare, IgnoresCase) {
  struct {
    string a, b;
    int want;
  } cases[] = {
      {"", "", 0},
      {"", "a", -1},
      {"ABC", "abc", 0},
      {"abc", "ABCD", -1},
      {"b", "A", 1},
      {{"\x8E", kMacRoman}, {"\x83", kMacRoman}, 0},
      {{"\x8E", kMacRoman}, {"F", kMacRoman}, -1},
      {{"stra\xC3\x9F", kUTF8}, {"STRA\xC3\x9F", kUTF8}, 0},
      {{"\xC3\xA9", kUTF8}, {"\x83", kMacRoman}, 0},
      {{"\0\xE9"sv, kUTF16}, {"\xC3\x89", kUTF8}, 0},
      {"É", {"\x8E", kMacRoman}, 0},  // a C string is labelled ASCII
      {{"\x82\x60", kMacJapanese}, {"\x82\x81", kMacJapanese}, 0},
      {{"a", kMacJapanese}, {"\x82\xA0", kMacJapanese}, -1},
      {{"Äpfel", kUnknownEncoding}, {"äpfel", kUTF8}, 0},
      {{"Äpfel", kUnknownEncoding}, {"äpfel", kUnknownEncoding}, 0},
      {{"\x80pfel", kUnknownEncoding}, {"äpfel", kUTF8}, 0},
      {{"\x80pfel", kUnknownEncoding}, {"äpfel", kUnknownEncoding}, 0},
      {{"\x80pfel", kUnknownEncoding}, {"\0\xE4\0p"sv, kUTF16}, 1},
      {{"äb", kUnknownEncoding}, {"ÄC", kUTF8}, -1},
      {{"\xE4pfel", kUnknownEncoding}, {"\xE4pfel", kWindowsLatin1}, 0},  // the same bytes
  };
  for (auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    EXPECT_EQ(RuntimeStringCompare(c.a.storage(), c.b.storage()), c.want);
    // Exchanged, a row also tries its unlabelled text on the other side.
    EXPECT_EQ(RuntimeStringCompare(c.b.storage(), c.a.storage()), -c.want);
  }
}

// Sorting relies on one order for all texts of a list: each has a place, by which it compares with every other.
void ExpectOneOrder(const std::vector<string>& texts) {
  auto compare = [](const string& a, const string& b) { return RuntimeStringCompare(a.storage(), b.storage()); };
  // A text's place is the number of texts below it, so equal texts share one: "b", "A", "a" have
  // the places 2, 0, 0. If the comparison ran in a circle, some pair would contradict its places.
  std::vector<int> places;
  for (auto& text : texts)
    places.push_back(std::count_if(texts.begin(), texts.end(), [&](auto& other) { return compare(other, text) < 0; }));
  for (size_t a = 0; a < texts.size(); ++a)
    for (size_t b = 0; b < texts.size(); ++b)
      ASSERT_EQ(compare(texts[a], texts[b]), (places[a] > places[b]) - (places[a] < places[b]))
          << texts[a].CString() << " in " << texts[a].Encoding() << ", " << texts[b].CString() << " in "
          << texts[b].Encoding();
}

TEST(RuntimeStringCompare, OrdersMixedLists) {
  constexpr uint32_t kMacCyrillic = 7;
  // Each list is checked by itself; put together, they need not have one order.
  std::vector<string> ascii, unlabelled, unicode, roman;
  // With a signed char, 127 + 1 turns negative and ends the loop, so the bytes are 1 to 127.
  for (char byte = 1; byte > 0; ++byte) {
    string text({&byte, 1}, kASCII);
    for (uint32_t encoding : {kASCII, kMacRoman, kMacCyrillic, kUTF8, kUTF16})
      ascii.push_back(ConvertEncoding(text, encoding));
    for (uint32_t encoding : {kMacRoman, kUTF8, kUnknownEncoding}) unlabelled.push_back({text.Bytes(), encoding});
  }
  // é and É must share a place. U+D7FF and U+E000 lie on either side of the surrogates, and
  // U+10000 is the first character that needs a pair, so a wrong rank for surrogates shows here.
  for (char32_t character : U"aZ_\u00E9\u00C9\u044F\uD7FF\uE000\uFF21\uFF41\uFFFD\U00010000\U0001F600"sv)
    for (uint32_t encoding : {kUTF8, kUTF16})
      unicode.push_back(ConvertEncoding(UnicodeChar(character, kUTF8), encoding));
  for (int byte = 1; byte < 256; ++byte) {
    // The x makes the first bytes equal, so RuntimeStringCompare can't decide by them and has to
    // look further.
    char text[] = {'x', static_cast<char>(byte)};
    roman.push_back({{text, 2}, byte < 128 ? kASCII : kMacRoman});
  }
  for (auto& texts : {ascii, unlabelled, unicode, roman}) ExpectOneOrder(texts);
}

// Most texts are compared in a quicker way; those in UTF-16 never are.
TEST(RuntimeStringCompare, HasOneOrderInBothFormsOfUnicode) {
  // A fixed seed gives the same texts on each run, so a failure can be repeated.
  std::minstd_rand random(1);
  auto makeText = [&](size_t length) {
    string text;
    for (size_t i = 0; i < length; ++i) text += UnicodeChar(U"aAbz_[0\u00E9\u00C9\u20AC"[random() % 10], kUTF8);
    return text;
  };
  for (int i = 0; i < 20'000; ++i) {
    // With 0 to 39 characters in common, the difference can lie within the 32 bytes that
    // CompareSimilar looks at, or beyond them.
    const string beginning = makeText(random() % 40);
    // Odd rounds give b the beginning in capitals. Below, two rounds of three relabel what is
    // ASCII, so pairs with different labels come up, too.
    string a = beginning + makeText(random() % 3),
           b = (i % 2 ? UTF8ToUpper(beginning.Bytes()) : beginning) + makeText(2);
    for (string* text : {&a, &b})
      if (text->ContainsOnlyASCII() && i % 3) *text = string(text->Bytes(), kASCII);
    ASSERT_EQ(RuntimeStringCompare(a.storage(), b.storage()),
              RuntimeStringCompare(a.GetUTF16String().storage(), b.GetUTF16String().storage()))
        << a.CString() << ", " << b.CString();
  }
}

TEST(CompareNames, FoldsOnlyLettersOfASCII) {
  // The third text has capitals in ASCII only; its ü and é stay small, as in the first.
  string small("Menü é", kUTF8), capitals("MENÜ É", kUTF8), sameName("MENü é", kUTF8);
  EXPECT_EQ(CompareTexts(small, capitals), 0);
  EXPECT_NE(CompareNames(small, capitals), 0);
  EXPECT_EQ(CompareNames(small, sameName), 0);
}
}  // namespace
}  // namespace qz
