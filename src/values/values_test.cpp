// Tests of the small value classes.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "qzruntime/runtime/numbers.h"
#include "qzruntime/values/Bitwise.h"
#include "qzruntime/values/BlowFish.h"
#include "qzruntime/values/Collection.h"
#include "qzruntime/values/MemoryBlock.h"
#include "qzruntime/values/Random.h"
#include "qzruntime/values/colors.h"
#include "runtime/ObjectModel/ObjectDefinitionConverter.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Subclass.h"
#include "values/BlowFish.h"
#include "values/Collection.h"
#include "values/MemoryBlock.h"
#include "values/Random.h"
#include "values/RuntimeArrayFoundation.h"

namespace qz {
namespace {
// Adopt takes over the reference from CreateInstance, so the object goes with its holder.
Object New(ObjectDefinition* definition) { return Object::Adopt(CreateInstance(definition)); }

TEST(Bitwise, ShiftsStayInTheirBits) {
  // Only the low 32 bits move: 1 becomes 2, while bit 32 stays where it is and receives nothing.
  EXPECT_EQ(RuntimeBitwiseShiftLeft(0x100000001, 1, 32), 0x100000002u);
  EXPECT_EQ(RuntimeBitwiseShiftLeft(0x80000000, 1, 32), 0u);
  EXPECT_EQ(RuntimeBitwiseShiftRight(0xFFFFFFFF000000F0, 4, 32), 0xFFFFFFFF0000000Fu);
  EXPECT_EQ(RuntimeBitwiseShiftLeft(1, 63, 64), uint64_t{1} << 63);
  for (auto [shift, bits] : {std::pair(64, 64), {-1, 32}, {0, 0}})
    EXPECT_EQ(RuntimeBitwiseShiftLeft(7, shift, bits), 0u);
  EXPECT_EQ(Caught([] { RuntimeBitwiseShiftLeft(1, 1, 65); }), "UnsupportedFormatException");
  ArrayReference more = NewArray(kElementUInt64, 2);
  Elements<uint64_t>(more.get())[0] = 4, Elements<uint64_t>(more.get())[1] = 1;
  // 3 xor 8 is 11, xor 4 is 15, xor 1 is 14: the array's elements join in after the two operands.
  EXPECT_EQ(RuntimeBitwiseXor(3, 8, more.get()), 14u);
  EXPECT_EQ(RuntimeBitwiseAnd(3, 9, nullptr), 1u);
}

TEST(Colors, ConvertBetweenModels) {
  EXPECT_EQ(RuntimeRGB(300, -5, 128), 0xFF0080u);
  EXPECT_EQ(RuntimeHSV(0.5, 0, 0.5), 0x7F7F7Fu);
  // Hue 1 lies outside the range below 1 and counts as 0, red, as does NaN.
  EXPECT_EQ(RuntimeHSV(1, 1, 1), 0xFF0000u);
  EXPECT_EQ(RuntimeHSV(NAN, 1, 1), 0xFF0000u);
  EXPECT_EQ(RuntimeCMY(0, 0, 0), 0xFFFFFFu);
  EXPECT_EQ(readColorCyan(0x00FFFF), 1);
  EXPECT_DOUBLE_EQ(readColorHue(0x00FF00), 1 / 3.0);
  EXPECT_EQ(readColorHue(0x808080), 0);
  // Steps of 97 check some 173,000 colors; as 97 is odd, the low byte runs through all its values.
  for (uint32_t color = 0; color <= 0xFFFFFF; color += 97) {
    ASSERT_EQ(RuntimeHSV(readColorHue(color), readColorSaturation(color), readColorValue(color)), color);
    ASSERT_EQ(RuntimeCMY(readColorCyan(color), readColorMagenta(color), readColorYellow(color)), color);
  }
  // 1 - 0.8 is a little less than 0.2, so blue is just under 51 and is cut to 50, 0x32. With the
  // hair it would be 51, but that color isn't read as these fractions.
  EXPECT_EQ(RuntimeHSV(0.01, 0.8, 1), 0xFF3F32u) << "cut, as always: no color is read so";
}

TEST(Random, SameSeedGivesTheSameNumbers) {
  Object first = New(RandomClass()), second = New(RandomClass());
  RandomSeedSetter(first.get(), 0, 0);
  // From the seed 0 the table begins 0, 1, 31415822; the first number is entry 24 and entry 0 together.
  double number = RandomNumber(first.get());
  RandomSeedSetter(second.get(), 0, 0);
  EXPECT_EQ(RandomNumber(second.get()), number);
  for (int i = 0; i < 200; ++i) EXPECT_EQ(RandomGaussian(first.get()), RandomGaussian(second.get()));
  // Calling this on one of the two must not move it out of step with the other.
  RandomizeSeed(second.get());
  EXPECT_EQ(RandomNumber(first.get()), RandomNumber(second.get()));
}

TEST(Random, DiffersInEachObject) {
  std::vector<double> numbers;
  // The object is released before the next is made, so a new one may well get the same address and
  // must still differ.
  for (int i = 0; i < 30'000; ++i) numbers.push_back(RandomNumber(New(RandomClass()).get()));
  std::sort(numbers.begin(), numbers.end());
  EXPECT_EQ(std::adjacent_find(numbers.begin(), numbers.end()), numbers.end());
}

double SeedOf(const Object& random) {
  // Reads the seed through the class's property table, which requires it to be the first property.
  const RuntimePropertyEntry& seed = random->runtimeClass->properties[0];
  return reinterpret_cast<double (*)(RuntimeObject*, intptr_t)>(seed.getter)(random.get(), seed.parameter);
}

// Games save the seed alone.
TEST(Random, GoesOnAsItDidForTheSeedsOfPrograms) {
  // The expected values are fixed and compared exactly, as a change in the generator would change
  // what saved seeds bring back. -1 and 4294967295 agree, since they share their 32 bits.
  struct {
    double seed, number;
    int32_t inWideRange;
  } cases[] = {
      {42, 0.71983388, 849'004'550},
      {-1, 0.34492838, 902'986'580},
      {2.5, 0.89820108, 621'171'350},
      {2'147'483'648, 0.0736308, 246'567'530},
      {4'294'967'295, 0.34492838, 902'986'580},
  };
  Object random = New(RandomClass());
  for (auto& c : cases) {
    RandomSeedSetter(random.get(), 0, c.seed);
    EXPECT_EQ(RandomNumber(random.get()), c.number) << c.seed;
    EXPECT_EQ(RandomNumberInRangeMinMax(random.get(), 0, 999'999'999), c.inWideRange) << c.seed;
  }
}

TEST(Random, RepeatsTheRunOfItsOwnSeed) {
  auto run = [](const Object& random) {
    std::vector<double> numbers;
    // The three kinds of draw alternate, so that a difference in how far one moves the generator
    // shows in the next.
    for (int i = 0; i < 20; ++i) {
      numbers.push_back(RandomNumberInRangeMinMax(random.get(), 0, 999'999'999));
      numbers.push_back(RandomNumberLessThan(random.get(), INT32_MAX));
      numbers.push_back(RandomNumber(random.get()));
    }
    return numbers;
  };
  Object first = New(RandomClass()), second = New(RandomClass());
  const double seed = SeedOf(first);
  const std::vector<double> numbers = run(first);
  RandomSeedSetter(second.get(), 0, seed);
  EXPECT_EQ(run(second), numbers);
  // The object's own seed must survive the conversion to Int32, or a program that stores it as
  // Integer couldn't repeat the run.
  RandomSeedSetter(second.get(), 0, RuntimeCvtReal64ToSInt32(seed));
  RandomSeedSetter(first.get(), 0, seed);
  EXPECT_EQ(RandomNumber(second.get()), RandomNumber(first.get())) << "kept in an Integer";
}

TEST(Random, ThrowsAreIndependent) {
  auto roll = [](const Object& random) { return RandomNumberInRangeMinMax(random.get(), 1, 6); };
  Object seeded = New(RandomClass());
  double microseconds = 5e9;  // after an hour and a half
  auto rollSeeded = [&] {
    // Neighbouring seeds, one apart and beyond 32 bits, must still give independent first throws.
    RandomSeedSetter(seeded.get(), 0, ++microseconds);
    return roll(seeded);
  };
  int doubles = 0, seededDoubles = 0, zeros = 0;
  for (int i = 0; i < 10'000; ++i) {
    // Two fair dice agree in one of six throws, so 10,000 / 6 = 1667 are expected, with a
    // deviation of sqrt(10,000 * 1/6 * 5/6) = 37.
    doubles += roll(New(RandomClass())) == roll(New(RandomClass()));
    seededDoubles += rollSeeded() == rollSeeded();
    zeros += RandomNumberInRangeMinMax(New(RandomClass()).get(), 0, 999'999'999) % 10 == 0;
  }
  EXPECT_NEAR(doubles, 1667, 300);  // eight deviations
  EXPECT_NEAR(seededDoubles, 1667, 300);
  EXPECT_NEAR(zeros, 1000, 300);
}

TEST(Random, StaysInItsRangeAndShape) {
  Object random = New(RandomClass());
  RandomSeedSetter(random.get(), 0, 4);
  double sum = 0, squares = 0;
  constexpr int kCount = 100000;
  bool below = false, above = false;
  for (int i = 0; i < kCount; ++i) {
    double number = RandomGaussian(random.get());
    sum += number, squares += number * number;
    // The span of this range doesn't fit an int32_t; the two flags show that numbers from both
    // ends occur.
    int32_t any = RandomNumberInRangeMinMax(random.get(), INT32_MIN, INT32_MAX);
    below |= any<-1000000000, above |= any> 1000000000;
    int32_t die = RandomNumberInRangeMinMax(random.get(), 1, 6);
    ASSERT_TRUE(die >= 1 && die <= 6);
  }
  // With 100,000 numbers the mean deviates by about 0.003 and the mean square by 0.0045, so both
  // limits leave over six deviations.
  EXPECT_NEAR(sum / kCount, 0, 0.02);
  EXPECT_NEAR(squares / kCount, 1, 0.03);
  EXPECT_TRUE(below && above);
  EXPECT_EQ(RandomNumberLessThan(random.get(), 1), 0);
}

TEST(Collection, FindsByPositionAndName) {
  Object collection = New(CollectionClass()), x = New(ObjectClass()), y = New(ObjectClass());
  RuntimeObject* c = collection.get();
  auto item = [&](const char* key) { return Object::Adopt(collectionItem(c, string(key).storage())); };
  EXPECT_EQ(Caught([&] { collectionIdxItem(c, 1); }), "OutOfBoundsException");
  // A missing name gives null or is passed over, while a wrong position raises.
  EXPECT_FALSE(item("a"));
  collectionKeyRemove(c, string("a").storage());
  collectionAdd(c, x.get(), string("a").storage());
  collectionAdd(c, y.get(), string("A").storage());
  collectionAdd(c, nullptr, nullptr);
  // Names ignore case and may repeat: x was added first and is found first, and removing "A" takes
  // only x away.
  EXPECT_EQ(item("A").get(), x.get());
  collectionKeyRemove(c, string("A").storage());
  EXPECT_EQ(item("a").get(), y.get());
  // y and the Nil entry without a name remain; positions close up, so y is now 1.
  EXPECT_EQ(collectionCount(c, 0), 2);
  EXPECT_EQ(Object::Adopt(collectionIdxItem(c, 1)).get(), y.get());
  collectionIdxRemove(c, 1);
  EXPECT_EQ(Caught([&] { collectionIdxRemove(c, 2); }), "OutOfBoundsException");
  collectionAdd(c, x.get(), string("Müller", kUTF8).storage());
  EXPECT_EQ(Object::Adopt(collectionItem(c, string("MÜLLER", kUTF8).storage())).get(), x.get());
}

TEST(ObjectCursor, AsksOnlyForWhatIsNeeded) {
  static int asked;
  static bool fails;
  static RuntimeClass* const itsClass =
      Subclass("TestCursor", ObjectCursorClass(),
               {On(Event<RuntimeObject*()>("NextObject() As Object"), [](RuntimeObject*) -> RuntimeObject* {
                 // The fourth question raises once and takes its count back, so the next try is
                 // again the fourth and succeeds. The fifth gives null, the end.
                 if (++asked == 4 && std::exchange(fails, false))
                   return --asked, RuntimeRaiseException(New(ObjectClass()).get()), nullptr;
                 return asked <= 4 ? CreateInstance(CollectionElementClass()) : nullptr;
               })});
  asked = 0;
  fails = true;
  auto cursor = Object::Adopt(RuntimeNewObject(itsClass));
  auto third = Object::Adopt(objectCursorGetItem(cursor.get(), 3));
  // Item 2 was kept on the way to 3, so nothing more is asked.
  EXPECT_TRUE(Object::Adopt(objectCursorGetItem(cursor.get(), 2)));
  EXPECT_EQ(asked, 3);
  EXPECT_EQ(Caught([&] { objectCursorCountGetter(cursor.get(), 0); }), "Object");
  EXPECT_EQ(objectCursorCountGetter(cursor.get(), 0), 4) << "the exception was no end";
  EXPECT_EQ(Object::Adopt(objectCursorGetItem(cursor.get(), 3)).get(), third.get());
  // The end is already known, so asked stays at 5: four objects and one null.
  EXPECT_FALSE(objectCursorGetItem(cursor.get(), 5));
  EXPECT_EQ(asked, 5);
  EXPECT_EQ(objectCursorCountGetter(New(ObjectCursorClass()).get(), 0), 0);
}

// Its event lets go of the only reference.
TEST(ObjectCursor, MayBeReleasedByItsEvent) {
  static RuntimeObject* cursor;
  static RuntimeClass* const itsClass = Subclass(
      "ReleasedCursor", ObjectCursorClass(), {On(Event<RuntimeObject*()>("NextObject() As Object"), [](RuntimeObject*) {
        // The first question releases the cursor; exchange leaves null for the later ones.
        // objectCursorGetItem has to hold its own reference until it is done.
        RuntimeUnlockObject(std::exchange(cursor, nullptr));
        return CreateInstance(CollectionElementClass());
      })});
  cursor = RuntimeNewObject(itsClass);
  EXPECT_TRUE(Object::Adopt(objectCursorGetItem(cursor, 3)));
}

TEST(Blowfish, GivesThePublishedResults) {
  struct {
    const char* key;
    uint32_t plain[2], secret[2];
  } cases[] = {{"abcdefghijklmnopqrstuvwxyz", {0x424C4F57, 0x46495348}, {0x324ED0FE, 0xF413A203}},
               {"Who is John Galt?", {0xFEDCBA98, 0x76543210}, {0xCC91732B, 0x8022F684}}};
  for (auto& c : cases) {
    // The key is state shared by the two functions below, so it has to be set before them in each
    // case.
    InitializeBlowfish(c.key);
    uint32_t high = c.plain[0], low = c.plain[1];
    Blowfish_encipher(&high, &low);
    EXPECT_EQ(high, c.secret[0]) << c.key;
    EXPECT_EQ(low, c.secret[1]) << c.key;
    Blowfish_decipher(&high, &low);
    EXPECT_EQ(high, c.plain[0]) << c.key;
  }
}

TEST(Blowfish, EnciphersBlocks) {
  Object cipher = New(BlowfishClass());
  BlowfishInitialize(cipher.get(), nullptr);
  EXPECT_EQ(TakeAlerts().size(), 1u);
  // The length is given because the text begins with a zero byte, where a C string would end.
  BlowfishInitialize(cipher.get(), string({"\0x", 2}, kASCII).storage());  // all such keys would be the same one
  EXPECT_EQ(TakeAlerts().size(), 1u);
  auto block = Object::Adopt(newMemoryBlock(16));
  memorySetString(block.get(), 0, 16, string("BLOWFISHBLOWFISH").storage());
  int32_t high = 1, low = 2;
  for (auto change : {BlowfishEncipher, BlowfishDecipher})
    EXPECT_EQ(Caught([&] { change(cipher.get(), &high, &low); }), "UnsupportedFormatException") << "without a key";
  for (auto change : {BlowfishEncipherByBlock, BlowfishDecipherByBlock})
    EXPECT_EQ(Caught([&] { change(cipher.get(), block.get()); }), "UnsupportedFormatException") << "without a key";
  // Calls refused for want of a key must leave numbers and block untouched.
  EXPECT_TRUE(high == 1 && low == 2);
  EXPECT_EQ(string::Adopt(memoryGetString(block.get(), 0, 16, nullptr)).Bytes(), "BLOWFISHBLOWFISH");

  BlowfishInitialize(cipher.get(), string("abcdefghijklmnopqrstuvwxyz").storage());
  BlowfishEncipherByBlock(cipher.get(), block.get());
  // The second block gives the same word as this plain text does alone in the test above, so
  // blocks don't depend on each other.
  EXPECT_EQ(memoryGetUInt32(block.get(), 8), 0x324ED0FEu);
  BlowfishDecipherByBlock(cipher.get(), block.get());
  EXPECT_EQ(string::Adopt(memoryGetString(block.get(), 0, 16, nullptr)).Bytes(), "BLOWFISHBLOWFISH");
  memoryBlockSetSize(block.get(), 0, 12);
  EXPECT_EQ(Caught([&] { BlowfishEncipherByBlock(cipher.get(), block.get()); }), "UnsupportedFormatException");
  BlowfishEncipherByBlock(cipher.get(), nullptr);
}
}  // namespace
}  // namespace qz
