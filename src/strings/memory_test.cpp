// What finds no memory raises and answers the empty text: never half a text, and never a crash.
#include "support/Memory.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "qzruntime/strings/RuntimeStringFoundation.h"
#include "qzruntime/strings/StringConversions.h"
#include "qzruntime/strings/basicstr.h"
#include "qzruntime/strings/escapes.h"
#include "qzruntime/strings/fields.h"
#include "qzruntime/strings/lettercase.h"
#include "qzruntime/strings/replacing.h"
#include "strings/KOVAstring.h"
#include "support/Caught.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
// Each case runs once undisturbed for the text it should make, then again and again with
// FailingMemory set to a later failure each time, until a run meets none.
TEST(TextWithoutMemory, RaisesAndIsEmpty) {
  // Too long for the blocks that the heap keeps.
  string roman(std::string(600, 'x') + "\x8E", kMacRoman), utf8(std::string(500, 'y') + "é", kUTF8);
  string fields(std::string(300, 'a') + ",é," + std::string(300, 'b'), kUTF8);
  auto split = [&] { return ArrayReference::Adopt(StringSplit(fields.storage(), string(",").storage())); };
  auto join = [](const ArrayReference& texts) { return StringJoin(texts.get(), string(",").storage()); };
  // UTF-8 fields and one Mac Roman text, so joining them has to convert.
  ArrayReference mixed = split();
  AppendString(mixed.get(), roman.storage());
  struct {
    const char* name;
    std::function<stringStorage*()> make;
  } cases[] = {
      {"join", [&] { return RuntimeAddString(utf8.storage(), utf8.storage()); }},
      {"join and convert", [&] { return RuntimeAddString(roman.storage(), utf8.storage()); }},
      {"append", [&] { return (string(roman) += utf8).Detach(); }},
      {"cut", [&] { return StringDBCSMid3(utf8.storage(), 2, 490); }},
      {"capitals", [&] { return StringUCase(utf8.storage()); }},
      {"title case", [&] { return StringTitleCase(roman.storage()); }},
      {"replace", [&] { return StringReplaceAll(roman.storage(), string("x").storage(), string("zz").storage()); }},
      {"escape", [&] { return EncodeBackslashEscapeString(roman.storage()); }},
      {"read", [&] { return RuntimeGetStructureContents(utf8.CString(), 400); }},
      {"from wide", [&] { return StringFromWString(std::wstring(400, L'é').c_str()); }},
      {"split and join", [&] { return join(split()); }},
      {"join fields and convert", [&] { return join(mixed); }},
      {"find a field", [&] { return StringNthField(fields.storage(), string(",").storage(), 3); }},
  };
  for (auto& c : cases) {
    string whole = string::Adopt(c.make());
    int raised = 0;
    for (int n = 1;; ++n) {
      // Lives outside of the lambda, so it is still empty if making the text is broken off.
      string made;
      FailingMemory memory(n);
      bool hasRaised = !Caught([&] { made = string::Adopt(c.make()); }).empty();
      // A raise must come with the empty text, and no raise with the whole one, so half a text
      // fails either way.
      EXPECT_EQ(made.Bytes(), hasRaised ? "" : whole.Bytes()) << c.name << " " << n;
      raised += hasRaised;
      // Asked only after the comparison, so the run without a failure is checked as well.
      if (!memory.failed()) break;
      // Ends the loop should the failures never stop.
      ASSERT_LT(n, 100);
    }
    // Without this, a case that never met a failure would pass unnoticed.
    EXPECT_GT(raised, 0) << c.name;
  }
}

// What is found out about a long text is remembered where there is room.
TEST(TextWithoutMemory, IsCountedAllTheSame) {
  // "é," is two characters in three bytes, so this makes 300,000 bytes, 200,000 characters and
  // 100,000 commas, hence 100,001 fields.
  std::string bytes;
  for (int i = 0; i < 100'000; ++i) bytes += "é,";
  const string comma(",", kASCII);
  for (int n = 1;; ++n) {
    // A new text each time, so nothing remembered from the last round helps. It is made before the
    // failures begin.
    const string text(bytes, kUTF8);
    FailingMemory memory(n);
    EXPECT_EQ(StringDBCSLen(text.storage()), 200'000) << n;
    EXPECT_EQ(StringCountFields(text.storage(), comma.storage()), 100'001) << n;
    if (!memory.failed()) {
      // At least three rounds must have met a failure, or the counting didn't ask for memory as
      // expected.
      EXPECT_GT(n, 3);
      break;
    }
  }
}
}  // namespace
}  // namespace qz
