#include "values/MemoryBlock.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "qzruntime/runtime/accessors.h"
#include "qzruntime/strings/encodings.h"
#include "qzruntime/values/MemoryBlock.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Caught.h"

namespace qz {
namespace {
Object New(int32_t size) { return Object::Adopt(newMemoryBlock(size)); }
Object Filled(std::string_view bytes) {
  Object block = New(static_cast<int32_t>(bytes.size()));
  std::copy(bytes.begin(), bytes.end(), BytesOf(block.get()).begin());
  return block;
}
std::string Content(const Object& block) {
  auto bytes = BytesOf(block.get());
  return {bytes.begin(), bytes.end()};
}
void SetLittleEndian(const Object& block) {
  const RuntimePropertyEntry& property = block->runtimeClass->properties[0];
  boolSetter(block.get(), property.parameter, 1);
}
std::string Take(stringStorage* text) { return std::string(string::Adopt(text).Bytes()); }

TEST(MemoryBlock, KeepsNumbersInBothByteOrders) {
  Object block = New(8);
  RuntimeObject* b = block.get();
  memorySetLong(b, 0, 0x01020304);
  EXPECT_EQ(memoryGetByte(b, 0), 1);
  SetLittleEndian(block);
  EXPECT_EQ(memoryGetLong(b, 0), 0x04030201);
  memorySetDouble(b, 0, -1.5);
  EXPECT_EQ(memoryGetDouble(b, 0), -1.5);
  EXPECT_EQ(memoryGetByte(b, 7), 0xBF);
  memorySetSingle(b, 3, 0.1);
  EXPECT_EQ(memoryGetSingle(b, 3), 0.1f);
  memorySetInt8(b, 0, 0xFFF);
  EXPECT_EQ(memoryGetInt8(b, 0), -1);
  EXPECT_EQ(memoryGetUInt8(b, 0), 255u);
  memorySetUInt16(b, 1, 0xFFFE);
  EXPECT_EQ(memoryGetShort(b, 1), -2);
  EXPECT_EQ(memoryGetUShort(b, 1), 0xFFFE);
  memorySetBoolean(b, 0, 7);
  EXPECT_EQ(memoryGetByte(b, 0), 1);
}

TEST(MemoryBlock, StaysInItsBounds) {
  Object block = New(4);
  RuntimeObject* b = block.get();
  for (int32_t offset : {-1, 1, 4, INT32_MAX, INT32_MIN}) {
    EXPECT_EQ(Caught([&] { memoryGetLong(b, offset); }), "OutOfBoundsException") << offset;
    EXPECT_EQ(Caught([&] { memorySetLong(b, offset, 1); }), "OutOfBoundsException") << offset;
  }
  EXPECT_EQ(Caught([&] { memoryGetString(b, 0, -1, nullptr); }), "OutOfBoundsException");
  EXPECT_EQ(Caught([&] { memorySetCString(b, 0, string("four").storage()); }), "OutOfBoundsException");
  EXPECT_EQ(Caught([&] { memorySetColor(b, 2, 24, 0); }), "OutOfBoundsException");
  EXPECT_EQ(Caught([&] { memoryBlockSetSize(b, 0, -3); }), "OutOfBoundsException");
  EXPECT_EQ(Content(block), std::string(4, '\0'));
  Object empty = New(0);
  EXPECT_EQ(Caught([&] { memoryGetByte(empty.get(), 0); }), "OutOfBoundsException");
  EXPECT_EQ(Caught([&] { memorySetString(empty.get(), 0, 0, nullptr); }), "");
  MemoryBlockFromStringOperator(empty.get(), nullptr);
  EXPECT_FALSE(New(-1));
}

TEST(MemoryBlock, KeepsTexts) {
  Object block = New(300);
  RuntimeObject* b = block.get();
  memorySetPString(b, 1, string(std::string(299, 'p'), kASCII).storage());
  EXPECT_EQ(Take(memoryGetPString(b, 1)), std::string(255, 'p'));
  memorySetCString(b, 0, string("text").storage());
  EXPECT_EQ(Take(memoryGetCString(b, 1)), "ext");
  memorySetString(b, 0, 5, string("ab").storage());
  EXPECT_EQ(Content(block).substr(0, 6), std::string("ab\0\0\0p", 6));
  auto utf8 = Object::Adopt(GetEncodingObjectFromCode(kUTF8));
  EXPECT_EQ(string::Adopt(memoryGetString(b, 0, 2, utf8.get())).Encoding(), kUTF8);

  for (bool little : {false, true}) {
    if (little) SetLittleEndian(block);
    memorySetWString(b, 0, string("h\xC3\xA9", kUTF8).storage());
    EXPECT_EQ(memoryGetByte(b, little ? 4 : 7), 0xE9);
    string wide = string::Adopt(memoryGetWString(b, 0));
    EXPECT_EQ(wide.GetUTF8String().Bytes(), "h\xC3\xA9");
  }
  Object full = Filled("no end");
  EXPECT_EQ(Take(memoryGetCString(full.get(), 3)), "end");
}

TEST(MemoryBlock, KeepsColours) {
  Object block = New(4);
  RuntimeObject* b = block.get();
  for (bool little : {false, true}) {
    if (little) SetLittleEndian(block);
    for (int bits : {16, 24, 32}) {
      memorySetColor(b, 0, bits, 0x1F8040);
      EXPECT_EQ(memoryGetColor(b, 0, bits), bits == 16 ? 0x188040u : 0x1F8040u) << bits << little;
    }
    EXPECT_EQ(memoryGetByte(b, 3), little ? 0 : 0x40);
  }
}

TEST(MemoryBlock, ResizesAndCutsPieces) {
  Object block = Filled("0123456789");
  RuntimeObject* b = block.get();
  auto piece = [](RuntimeObject* made) { return made ? Content(Object::Adopt(made)) : "Nil"; };
  EXPECT_EQ(piece(MemoryBlockMidB3(b, -2, 5)), "012");
  EXPECT_EQ(piece(MemoryBlockMidB3(b, 8, INT32_MAX)), "89");
  EXPECT_EQ(piece(MemoryBlockMidB2(b, 10)), "Nil");
  EXPECT_EQ(piece(MemoryBlockLeftB(b, 3)), "012");
  EXPECT_EQ(piece(MemoryBlockRightB(b, 3)), "789");
  EXPECT_EQ(piece(MemoryBlockAddOperator(b, nullptr)), "0123456789");
  memoryBlockSetSize(b, 0, 3);
  memoryBlockSetSize(b, 0, 5);
  EXPECT_EQ(Content(block), std::string("012\0\0", 5));
  memoryBlockSetSize(b, 0, 0);
  EXPECT_EQ(memoryBlockGetSize(b, 0), 0);
}

TEST(MemoryBlock, ComparesContents) {
  Object abc = Filled("abc"), abd = Filled("abd"), ab = Filled("ab"), none = New(0);
  int32_t outside = 0;
  auto over = Object::Adopt(PtrToMemoryBlock(&outside));
  struct {
    RuntimeObject *a, *b;
    int want;
  } cases[] = {{abc.get(), abd.get(), -1}, {abc.get(), ab.get(), 1},  {ab.get(), abc.get(), -1},
               {abc.get(), nullptr, 1},    {nullptr, abc.get(), -1},  {none.get(), nullptr, 0},
               {nullptr, none.get(), 0},   {over.get(), nullptr, -1}, {nullptr, over.get(), -1},
               {nullptr, nullptr, 0},      {abc.get(), abc.get(), 0}};
  for (auto& c : cases) EXPECT_EQ(MemoryBlockCompareOperator(c.a, c.b), c.want) << &c - cases;
}

TEST(MemoryBlock, ReachesOutsideThroughPointers) {
  char outside[] = "outside";
  auto over = Object::Adopt(PtrToMemoryBlock(outside));
  EXPECT_EQ(memoryBlockGetSize(over.get(), 0), -1);
  EXPECT_EQ(Take(memoryGetCString(over.get(), 3)), "side");
  memorySetByte(over.get(), 0, 'O');
  EXPECT_STREQ(outside, "Outside");
  memoryBlockSetSize(over.get(), 0, 0);
  EXPECT_EQ(memoryBlockGetSize(over.get(), 0), -1);
  EXPECT_FALSE(MemoryBlockLeftB(over.get(), 1));

  Object holder = New(8);
  memorySetPtr(holder.get(), 0, over.get());
  auto again = Object::Adopt(memoryGetPtr(holder.get(), 0));
  EXPECT_EQ(memoryBlockGetPtr(again.get()), outside);
  memorySetPtr(holder.get(), 0, nullptr);
  EXPECT_FALSE(memoryGetPtr(holder.get(), 0));
  memoryBlockSetSize(over.get(), 0, 2);
  EXPECT_EQ(Content(over), std::string(2, '\0'));
}

TEST(MemoryBlockMechanism, WritesAndReadsAsAFile) {
  Object block = New(0);
  MemoryBlockMechanism stream;
  EXPECT_EQ(Caught([&] { stream.Open(nullptr); }), "NilObjectException");
  stream.Open(block.get());
  std::string hundred(100, 'x');
  EXPECT_TRUE(stream.WriteData(hundred.data(), 100));
  EXPECT_EQ(memoryBlockGetSize(block.get(), 0), 132);
  EXPECT_EQ(stream.GetLength(), 100u);
  EXPECT_TRUE(stream.SeekFromStart(98));
  char read[10];
  int32_t actual;
  EXPECT_TRUE(stream.ReadData(read, 10, &actual));
  EXPECT_EQ(actual, 2);
  EXPECT_TRUE(stream.IsEOF());
  EXPECT_FALSE(stream.ReadData(read, 1, &actual));
  stream.Close();
  EXPECT_EQ(memoryBlockGetSize(block.get(), 0), 100);
}

TEST(MemoryBlockMechanism, FollowsABlockThatTheApplicationResizes) {
  Object block = Filled("0123456789");
  MemoryBlockMechanism stream;
  stream.Open(block.get());
  stream.SeekFromStart(2);
  EXPECT_FALSE(stream.IsEOF());
  memoryBlockSetSize(block.get(), 0, 2);
  EXPECT_TRUE(stream.IsEOF()) << "a loop over it must end";
  EXPECT_EQ(stream.GetLength(), 2u);
  EXPECT_TRUE(stream.WriteData("ab", 2));
  EXPECT_EQ(stream.GetLength(), 4u);
  memoryBlockSetSize(block.get(), 0, 10);
  stream.SeekFromStart(10);
  memoryBlockSetSize(block.get(), 0, 2);
  std::string added(40, 'x');
  EXPECT_TRUE(stream.WriteData(added.data(), 40));
  stream.Close();
  EXPECT_EQ(Content(block), "01" + std::string(8, '\0') + added);

  stream.Open(block.get());
  memoryBlockSetSize(block.get(), 0, 60);
  stream.Close();
  EXPECT_EQ(memoryBlockGetSize(block.get(), 0), 60) << "only the stream's own spare room goes";
}
}  // namespace
}  // namespace qz
