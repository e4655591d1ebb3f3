/*
 * Checks that keys are equal exactly where texts have the same characters, that the quick ways
 * agree with the full one, and that hashes spread. The helpers KeyOf and AreOneKey do for the
 * tests what a table would do with its keys.
 */
#include "strings/textkey.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

#include "qzruntime/strings/comparison.h"
#include "strings/TextEncodingUtil.h"
#include "strings/unicode.h"

namespace qz {
namespace {
using namespace std::string_view_literals;
constexpr uint32_t kMacJapanese = 1, kWindowsLatin1 = 0x500;

// The quick ways to a key lead to the same one.
TextKey KeyOf(const string& text) {
  const TextKey key(text.storage());
  // A quick way may give no key, but never a different one.
  for (const auto& quick : {QuickKey(text.storage()), ShortKey(text.storage())}) {
    bool isSame = !quick || (quick->hash == key.hash && quick->length == key.length && quick->letters == key.letters);
    EXPECT_TRUE(isSame) << text.CString() << " in " << text.Encoding();
  }
  return key;
}

bool AreOneKey(const string& a, const string& b) {
  TextKey first = KeyOf(a), second = KeyOf(b);
  bool isSame = first.hash == second.hash && first.length == second.length && first.letters == second.letters;
  // Keys that differ settle it. Only where they are the same and the text is longer than 32 bytes
  // are the texts themselves compared.
  return isSame && (first.HoldsAll() || HaveSameLetters(a.storage(), b.storage()));
}

TEST(TextKey, IsOneForTheSameCharacters) {
  const std::string longText = "M\xC3\xBCller & S\xC3\xB6hne, \xC3\x84pfel und Birnen, gegr\xC3\xBCndet 1904";
  const string texts[][5] = {
      {"name", {"NAME", kUTF8}, {"\0n\0A\0m\0e"sv, kUTF16}, {"Name", kUnknownEncoding}, {"name", kMacJapanese}},
      {{"M\xC3\xBCller", kUTF8},
       {"M\x9FLLER", kMacRoman},
       {"m\xDCller", kWindowsLatin1},
       {"M\xC3\xBCller", kUnknownEncoding},
       {"M\x9Fller", kUnknownEncoding}},
      {{longText, kUTF8},
       ConvertEncoding({longText, kUTF8}, kMacRoman),
       ConvertEncoding({longText, kUTF8}, kUTF16),
       UTF8ToUpper(longText),
       {longText, kUnknownEncoding}},
      {"", string(), {}, string("", kUTF16), string("", kUnknownEncoding)},
      {{"\xE3\x81\x82", kUTF8},
       {"\x82\xA0", kMacJapanese},
       {"\x30\x42", kUTF16},
       {"\x30\x42", kUTF16},
       {"\xE3\x81\x82", kASCII}}};
  // Each row holds one text in five forms, and each form meets those of all rows, itself included.
  // The long text has 52 bytes in UTF-8, so its key doesn't hold all of it.
  for (auto& same : texts)
    for (auto& a : same)
      for (auto& others : texts)
        for (auto& b : others)
          EXPECT_EQ(AreOneKey(a, b), &same == &others) << a.CString() << ", " << b.CString() << " in " << b.Encoding();
}

// `=` compares what is in one encoding; there no key may say anything else.
TEST(TextKey, AgreesWithTheLanguage) {
  auto expectAgreement = [](const string& a, const string& b) {
    ASSERT_EQ(AreOneKey(a, b), RuntimeStringCompare(a.storage(), b.storage()) == 0)
        << a.CString() << ", " << b.CString();
  };
  for (uint32_t character = 1; character < 0x11000; ++character) {
    // Surrogates are no characters.
    if ((character & 0xF800) == 0xD800) continue;
    string text = UnicodeChar(character, kUTF8);
    // The flipped bit parts the cases of ASCII letters, but also "@" from "`", which must stay two
    // keys. For a space it gives 0, which is left out.
    for (uint32_t other : {UnicodeCharToUpper(character), UnicodeCharToLower(character), character ^ 0x20})
      if (other) expectAgreement(text, UnicodeChar(other, kUTF8));
  }
  // The lengths lie on both sides of the 32 bytes that a key holds.
  for (size_t length = 1; length < 80; ++length) {
    const std::string text(length, 'q');
    for (size_t i = 0; i < length; ++i)
      for (char other : {'Q', 'r', '\0'}) {
        std::string changed = text;
        changed[i] = other;
        expectAgreement({text, kUTF8}, {changed, kUTF8});
        // Of 40 letters, the last 39 end in the same 32, so the length has to tell them apart.
        expectAgreement({text, kUTF8}, {std::string_view(changed).substr(i), kUTF8});
      }
  }
}

TEST(TextKey, SpreadsTextsThatWereMadeToCollide) {
  std::set<uint32_t> hashes;
  for (int i = 0; i < 1 << 12; ++i) {
    std::string text;
    // A hash that multiplies by 31 and adds the next byte gives 2105 for "AZ" (65 * 31 + 90) as
    // for "B;" (66 * 31 + 59).
    for (int bit = 0; bit < 24; ++bit) text += i >> bit % 12 & 1 ? "AZ" : "B;";
    for (size_t length : {24, 48}) {
      hashes.insert(TextKey(string({text.data(), length}, kUTF8).storage()).hash);
    }
  }
  // There are 8192 texts; 11 may be lost to chance, as the seeds differ in each run.
  EXPECT_GT(hashes.size(), 8180u);
}
}  // namespace
}  // namespace qz
