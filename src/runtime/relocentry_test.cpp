/*
 * Checks the table of functions that are found by name: the order and parameter words of the fixed
 * part, the functions that its names lead to, and how entries are added. The table belongs to the
 * whole process and has no way to remove an entry, so the tests that call AddRelocEntry run in a
 * child process and judge it by the errors it leaves.
 */
#include "runtime/relocentry.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

#include "platform/symbols.h"
#include "qzruntime/runtime/ObjectModel/RuntimeObjectFoundation.h"
#include "support/InChild.h"

namespace qz {
namespace {
// The fixed entries have the indexes 0 to 732, and added ones follow them.
constexpr int32_t kFixedCount = 733;

// Brings functions of different types to one pointer type for storing and comparing; a call
// through it would need the original type.
template <class Function>
RuntimeFunction Plain(Function* function) {
  return reinterpret_cast<RuntimeFunction>(function);
}

// The low four bits of a word are 5, then come two bits for the result and two for each parameter.
// 0x75 is "4(1)": code 3 for four bytes, then code 1 for one byte. 0xFC5 has code 0 for the result
// and three parameters of four bytes.
TEST(EntryPoints, StandInTheirPublishedOrder) {
  struct {
    int32_t index;
    const char* name;
    uint32_t procedureInformation;
  } cases[] = {{0, "RuntimeReraiseException", 0},    {137, "ctlPosSetter", 0xFC5},
               {527, "RegisterPluginVersion", 0xC5}, {542, "RuntimeGraphicsDrawLine", 0xFFC5},
               {689, "BooleanToVariant", 0x75},      {695, "KOVASetPropValueBoolean", 0},
               {723, "KOVACountClassMethods", 0xF5}, {732, "GetControlBounds", 0x3C5}};
  for (auto& c : cases) {
    const RelocEntry* entry = GetRelocEntry(c.index);
    EXPECT_STREQ(entry->name, c.name);
    EXPECT_EQ(entry->procedureInformation, c.procedureInformation) << c.name;
  }
  int described = 0;
  // A word is zero exactly when the entry was given no sizes, since any sizes set the low bits.
  for (int32_t i = 0; i < kFixedCount; ++i) described += GetRelocEntry(i)->procedureInformation != 0;
  EXPECT_EQ(described, 205);
  EXPECT_EQ(resolveRelocEntry("BooleanToVariant"), GetRelocEntry(689));  // not the first of that name
}

TEST(EntryPoints, LeadToTheFunctionsOfTheirNames) {
  const std::map<std::string, std::string> others = {{"getterWinHWND", "windowHWNDGetter"},
                                                     {"KOVASetPropValueBoolean", "KOVASetPropValueUInt8"},
                                                     {"KOVAGetPropValueBool", "KOVAGetPropValueUInt8"},
                                                     {"GetControlBounds", "PluginGetControlBounds"},
                                                     {"CreateInstance", "RuntimeNewObject"},
                                                     {"pluginObjectType", "PluginGetClassRef"}};
  for (int32_t i = 0; i < kFixedCount; ++i) {
    const RelocEntry* entry = GetRelocEntry(i);
    // A function that isn't built is a weak null, which has no symbol to look up.
    if (!entry->function) continue;
    auto other = others.find(entry->name);
    // Goes from the address back to the symbol's name, so an entry wired to the wrong function
    // shows up even if its own name is right.
    auto found = FindFunction(reinterpret_cast<const void*>(entry->function));
    ASSERT_TRUE(found) << entry->name;
    EXPECT_EQ(found->function, other == others.end() ? entry->name : other->second);
  }
  EXPECT_EQ(resolveRelocEntry("runtimelockobject")->function, Plain(RuntimeLockObject));
  EXPECT_EQ(resolveRelocEntry("CreateInstance")->function, Plain(RuntimeNewObject));
  EXPECT_FALSE(resolveRelocEntry("RuntimeLockObjects"));
}

TEST(EntryPoints, AreAdded) {
  Ended ended = InChild([] {
    int32_t size = GetRelocEntryTableSize();
    std::string name = "Pen.Draw";
    AddRelocEntry(name.c_str(), Plain(RuntimeLockObject));
    // Overwrites the caller's buffer; the entry must still read "Pen.Draw" below, so it needs a
    // copy of its own.
    name = "reused";
    AddRelocEntry("Pen.Lift", Plain(RuntimeUnlockObject));
    // None of these three calls adds anything: the first has no function, and the other two repeat
    // a known name, whatever its case, with the same function. That leaves two new entries from
    // five calls.
    AddRelocEntry("Pen.Drop", nullptr);
    AddRelocEntry("pen.draw", Plain(RuntimeLockObject));
    AddRelocEntry("RuntimeLockObject", Plain(RuntimeLockObject));
    EXPECT_EQ(GetRelocEntryTableSize(), size + 2);
    EXPECT_STREQ(GetRelocEntry(size)->name, "Pen.Draw");
    EXPECT_EQ(GetRelocEntry(size + 1), resolveRelocEntry("PEN.LIFT"));
    EXPECT_EQ(GetRelocEntry(size + 1)->function, Plain(RuntimeUnlockObject));
    EXPECT_FALSE(GetRelocEntry(size + 2));
    EXPECT_FALSE(GetRelocEntry(-1));
  });
  EXPECT_EQ(ended.errors, "");
}

// A known name with a different function is reported and the old function stays, so code that
// already looked the name up and code that does so later agree.
TEST(EntryPoints, KeepTheirFunctions) {
  Ended ended = InChild([] {
    AddRelocEntry("RuntimeLockObject", Plain(RuntimeUnlockObject));
    EXPECT_EQ(resolveRelocEntry("RuntimeLockObject")->function, Plain(RuntimeLockObject));
  });
  EXPECT_NE(ended.errors.find("relocentry:3250"), std::string::npos);
}
}  // namespace
}  // namespace qz
