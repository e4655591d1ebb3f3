/*
 * Checks who owns which reference when texts cross the exported functions. It reads refCount
 * directly and wraps returned pointers with string::Adopt, which takes over their reference
 * without adding one.
 */
#include "qzruntime/strings/RuntimeStringFoundation.h"

#include <gtest/gtest.h>

#include "strings/KOVAstring.h"

namespace qz {
namespace {
TEST(RuntimeStrings, CountReferences) {
  stringStorage* text = RuntimeGetStructureContents("a\0b", 3);
  EXPECT_EQ(RuntimeLockString(text), text);
  EXPECT_EQ(text->refCount, 2u);
  RuntimeUnlockString(text);
  // Passing the same text twice must leave its count at 1 and the text alive.
  RuntimeLockUnlockStrings(text, text);
  EXPECT_EQ(text->refCount, 1u);
  stringStorage* other = RuntimeGetStructureContents("c", 1);
  // This gives `text` a second reference and frees `other`, whose only one is released. The two
  // calls that follow bring `text` down to zero.
  RuntimeLockUnlockStrings(text, other);
  EXPECT_EQ(text->refCount, 2u);
  RuntimeUnlockString(text);
  RuntimeLockUnlockStrings(nullptr, text);

  EXPECT_EQ(RuntimeLockString(nullptr), nullptr);
  RuntimeUnlockString(nullptr);
}

TEST(RuntimeStrings, AddBorrowsItsArguments) {
  string a("a"), b("b");
  string sum = string::Adopt(RuntimeAddString(a.storage(), b.storage()));
  EXPECT_EQ(sum.Bytes(), "ab");
  EXPECT_EQ(sum.storage()->refCount, 1u);
  // With one side null the other comes back itself, with a reference added for the caller; the
  // last check shows that they are all given back.
  EXPECT_EQ(string::Adopt(RuntimeAddString(a.storage(), nullptr)).storage(), a.storage());
  EXPECT_EQ(string::Adopt(RuntimeAddString(nullptr, a.storage())).storage(), a.storage());
  EXPECT_EQ(RuntimeAddString(nullptr, nullptr), nullptr);
  EXPECT_EQ(a.storage()->refCount, 1u);
}

TEST(RuntimeStrings, ReadStructures) {
  string contents = string::Adopt(RuntimeGetStructureContents("a\0b", 3));
  EXPECT_EQ(contents.Bytes(), std::string_view("a\0b", 3));
  EXPECT_EQ(contents.Encoding(), kUnknownEncoding);
  EXPECT_EQ(RuntimeGetStructureContents("a", 0), nullptr);
  EXPECT_EQ(RuntimeGetStructureContents("a", -1), nullptr);
}
}  // namespace
}  // namespace qz
