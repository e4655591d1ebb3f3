/*
 * Exercises the arrays mostly the way compiled code does, through the functions in each array's
 * table, and compares the results with the raw buffer that Elements shows. Numeric arrays check
 * values, bounds, growth and failure. Item objects check ownership: their destructor writes to the
 * shared list `destroyed` and then runs the shared hook `whenDestroyed`, so a test sees what was
 * released, in which order, and can use the array in the middle of it. Items empties the list, so
 * expected numbers count from that call; a hook that refers to a test's locals has to be cleared
 * before they go.
 */
#include "values/RuntimeArrayFoundation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <string>
#include <vector>

#include "qzruntime/runtime/numbers.h"
#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "strings/KOVAstring.h"
#include "support/Alerts.h"
#include "support/Caught.h"
#include "support/Memory.h"

namespace qz {
namespace {
constexpr char kOutOfBounds[] = "OutOfBoundsException", kOutOfMemory[] = "OutOfMemoryException";

// Operations as compiled code calls them: Call<RuntimeArrayGetInt32>(array->table->Get, array, 3).
template <class Signature, class... Arguments>
auto Call(RuntimeFunction slot, const ArrayReference& array, Arguments... arguments) {
  // The slot carries no type, so Signature must fit both the element type and the number of
  // dimensions; the compiler can't notice a wrong one. The arguments are converted to the
  // signature's parameter types here.
  return reinterpret_cast<Signature>(slot)(array.get(), arguments...);
}
int32_t Get(const ArrayReference& array, int32_t index) {
  return Call<RuntimeArrayGetInt32>(array->table->Get, array, index);
}
void Set(const ArrayReference& array, int32_t value, int32_t index) {
  Call<RuntimeArraySetInt32>(array->table->Set, array, value, index);
}
void Set(const ArrayReference& array, const Object& value, int32_t index) {
  Call<RuntimeArraySetObject>(array->table->Set, array, value.get(), index);
}
void Insert(const ArrayReference& array, int32_t index, int32_t value) {
  Call<RuntimeArrayInsertInt32>(array->table->Insert, array, index, value);
}
// Takes the last index, not a count: 3 leaves four elements, and -1 or less leaves none.
void Redim(const ArrayReference& array, int32_t bound) { Call<RuntimeArrayRedim>(array->table->Redim, array, bound); }
void Remove(const ArrayReference& array, int32_t index) { array->table->Remove(array.get(), index); }
int32_t UBound(const ArrayReference& array) { return RuntimeUBound(array.get()); }

ArrayReference Numbers(std::vector<int32_t> numbers) {
  ArrayReference made = NewArray(kElementInt32, static_cast<int64_t>(numbers.size()));
  std::copy(numbers.begin(), numbers.end(), Elements<int32_t>(made.get()).begin());
  return made;
}
// Copies the elements, so the result stays valid when the array changes or moves its buffer,
// unlike the span it reads from.
std::vector<int32_t> Contents(const ArrayReference& array) {
  auto elements = Elements<int32_t>(array.get());
  return {elements.begin(), elements.end()};
}

// Objects whose destructors tell their number, and then do what a test wants.
struct Item {
  // Has to come first, since pointers to the object are cast to Item and back.
  RuntimeObject object;
  int32_t number;
};
// In order of destruction, over all tests, until Items or a test clears it.
std::vector<int32_t> destroyed;
// May itself destroy items, and so be entered again before it has returned; hooks that add items
// need a condition that ends this.
std::function<void()> whenDestroyed;

RuntimeClass* ItemClass() {
  static RuntimeClass* const itemClass = [] {
    RuntimeClass* made = NewClass({});
    made->name = string("Item").Detach();
    // Makes room for the number behind the object's own fields; NewItem writes there.
    made->instanceSize = sizeof(Item);
    made->destructor = [](RuntimeObject* self) {
      // Recorded before the hook runs, so the hook can tell from the list's size how many items
      // have gone, the current one included.
      destroyed.push_back(reinterpret_cast<Item*>(self)->number);
      if (whenDestroyed) whenDestroyed();
    };
    return made;
  }();
  return itemClass;
}
Object NewItem(int32_t number) {
  // Adopt takes over the reference that RuntimeNewObject hands out, without counting another. An
  // item therefore dies with its last holder, which the tests of release depend on.
  auto made = Object::Adopt(RuntimeNewObject(ItemClass()));
  reinterpret_cast<Item*>(made.get())->number = number;
  return made;
}
ArrayReference Items(int32_t count) {  // numbered from 0
  ArrayReference made = NewArray(kElementObject);
  // The temporary reference ends with the statement, which leaves the array as the only owner of
  // each item.
  for (int32_t i = 0; i < count; ++i) AppendObject(made.get(), NewItem(i).get());
  destroyed.clear();
  return made;
}
std::vector<int32_t> NumbersOf(const ArrayReference& items) {  // -1 for Nil
  std::vector<int32_t> numbers;
  for (RuntimeObject* item : Elements<RuntimeObject*>(items.get()))
    numbers.push_back(item ? reinterpret_cast<Item*>(item)->number : -1);
  return numbers;
}

// What is stored comes back in the element's width, with any number of dimensions, and leaves its neighbours alone.
#define EXPECT_KEEPS(Type, Stored, value, kept)                                                                  \
  {                                                                                                              \
    SCOPED_TRACE(#Type);                                                                                         \
    auto one = ArrayReference::Adopt(CreateArray(1, kElement##Type, 2));                                         \
    Call<RuntimeArraySet##Type>(one->table->Set, one, value, 1);                                                 \
    EXPECT_EQ(Call<RuntimeArrayGet##Type>(one->table->Get, one, 1), kept);                                       \
    EXPECT_EQ(Call<RuntimeArrayIndexOf##Type>(one->table->IndexOf, one, value, 0), 1);                           \
    Call<RuntimeArrayInsert##Type>(one->table->Insert, one, 3, value);                                           \
    EXPECT_TRUE(                                                                                                 \
        std::ranges::equal(Elements<Stored>(one.get()), std::vector<Stored>{0, Stored(kept), 0, Stored(kept)})); \
    auto two = ArrayReference::Adopt(CreateArray(2, kElement##Type, 2, 3));                                      \
    Call<RuntimeArraySet##Type##2D>(two->table->SetUnchecked, two, value, 1, 2);                                 \
    EXPECT_EQ(Call<RuntimeArrayGet##Type##2D>(two->table->GetUnchecked, two, 1, 2), kept);                       \
    EXPECT_EQ(Elements<Stored>(two.get())[1 + 2 * 3], Stored(kept));                                             \
    auto three = ArrayReference::Adopt(CreateArray(3, kElement##Type, 1, 2, 3));                                 \
    Call<RuntimeArraySet##Type##ND>(three->table->Set, three, value, 1, 2, 3);                                   \
    EXPECT_EQ(Call<RuntimeArrayGet##Type##ND>(three->table->Get, three, 1, 2, 3), kept);                         \
    EXPECT_EQ(Elements<Stored>(three.get())[1 + 2 * 2 + 3 * 6], Stored(kept));                                   \
    EXPECT_EQ(one->table->ElementSize(one.get()), int32_t(sizeof(Stored)));                                      \
  }
TEST(Arrays, KeepNumbersOfEachType) {
  // 0x1FE doesn't fit in 8 bits: its low byte 0xFE reads as -2 when signed and as 254 when
  // unsigned. The macro expects that from Get, and expects IndexOf to find the element when given
  // the wide number. Its offsets follow from the bounds: bounds 2 and 3 make 3 by 4 elements, so
  // (1, 2) lies at 1 + 2 * 3 = 7; bounds 1, 2 and 3 make 24, and (1, 2, 3) lies at 23, the last.
  EXPECT_KEEPS(Int8, int8_t, 0x1FE, -2);
  EXPECT_KEEPS(UInt8, uint8_t, 0x1FEu, 254u);
  EXPECT_KEEPS(Int16, int16_t, 0x1FFFE, -2);
  EXPECT_KEEPS(UInt16, uint16_t, 0x1FFFEu, 65534u);
  EXPECT_KEEPS(Int32, int32_t, -2, -2);
  EXPECT_KEEPS(UInt32, uint32_t, 0xFFFFFFFEu, 0xFFFFFFFEu);
  EXPECT_KEEPS(Int64, int64_t, INT64_MIN, INT64_MIN);
  EXPECT_KEEPS(UInt64, uint64_t, UINT64_MAX, UINT64_MAX);
  // 0.1 is rounded to a float when stored, so what comes back as a double is not 0.1. IndexOf must
  // find it all the same.
  EXPECT_KEEPS(Single, float, 0.1, double(0.1f));
  EXPECT_KEEPS(Double, double, 0.1, 0.1);
}

TEST(Arrays, TellTheirBounds) {
  auto empty = NewArray(kElementInt32);
  EXPECT_EQ(UBound(empty), -1);
  EXPECT_EQ(empty->data, nullptr);

  // Any bound below -1 counts as an empty dimension, so -7 is told as -1 below.
  auto table = ArrayReference::Adopt(CreateArray(2, kElementString, 2, -7));
  EXPECT_EQ(RuntimeUBound2Param(table.get(), 1), 2);
  EXPECT_EQ(RuntimeUBound2Param(table.get(), 2), -1);
  // Dimension -1 is accepted and gives the first dimension's bound here; 0, -2 and anything past
  // the last dimension are refused.
  EXPECT_EQ(RuntimeUBound2Param(table.get(), -1), 2);
  for (int32_t dimension : {0, 3, -2})
    EXPECT_EQ(Caught([&] { RuntimeUBound2Param(table.get(), dimension); }), kOutOfBounds) << dimension;

  // Without dimensions there is still one element, reached with no index at all. Its bound is told
  // as 0, and a Redim without bounds leaves the value alone.
  auto scalar = ArrayReference::Adopt(CreateArray(0, kElementDouble));
  EXPECT_EQ(RuntimeUBound2Param(scalar.get(), -1), 0);
  Call<RuntimeArraySetDoubleND>(scalar->table->Set, scalar, 1.5);
  Call<RuntimeArrayRedimND>(scalar->table->Redim, scalar);
  EXPECT_EQ(Call<RuntimeArrayGetDoubleND>(scalar->table->Get, scalar), 1.5);

  EXPECT_EQ(Caught([] { RuntimeUBound(nullptr); }), "NilObjectException");
  EXPECT_EQ(CreateArray(1, 12, 0), nullptr);
  EXPECT_EQ(TakeAlerts().size(), 1u);
}

TEST(Arrays, RefuseIndexesOutsideTheBounds) {
  auto one = Numbers({1, 2, 3});
  auto two = ArrayReference::Adopt(CreateArray(2, kElementInt32, 1, 2));
  auto three = ArrayReference::Adopt(CreateArray(3, kElementInt32, 1, 2, 0));
  auto empty = NewArray(kElementInt32);
  // Insert may name the place just past the end, so for three elements 4 is the first index
  // refused, while Get, Set and Remove already refuse 3. In `two`, (2, 0) would be offset 2, well
  // within the six elements: each index has to be checked against its own dimension, not just the
  // offset against the buffer.
  std::function<void()> refused[] = {
      [&] { Get(one, 3); },
      [&] { Get(one, -1); },
      [&] { Set(one, 9, 3); },
      [&] { Get(empty, 0); },
      [&] { Get(empty, -1); },
      [&] { Insert(one, 4, 9); },
      [&] { Insert(one, -1, 9); },
      [&] { Remove(one, 3); },
      [&] { Remove(one, -1); },
      [&] { Remove(empty, 0); },
      [&] { Call<RuntimeArrayGetInt322D>(two->table->Get, two, 2, 0); },
      [&] { Call<RuntimeArraySetInt322D>(two->table->Set, two, 9, 0, 3); },
      [&] { Call<RuntimeArrayGetInt32ND>(three->table->Get, three, 0, -1, 0); },
      [&] { Call<RuntimeArraySetInt32ND>(three->table->Set, three, 9, 0, 0, 1); },
  };
  for (auto& each : refused) EXPECT_EQ(Caught(each), kOutOfBounds) << &each - refused;
  // A refused call must leave nothing behind, neither the 9 it was to store nor a changed length.
  EXPECT_EQ(Contents(one), (std::vector{1, 2, 3}));
  EXPECT_EQ(Contents(two), std::vector<int32_t>(6));
}

TEST(Arrays, RefuseMoreThanTheyCanHold) {
  struct {
    int32_t type, first, second;
  } tooLarge[] = {{kElementInt32, 65535, 65535},
                  {kElementUInt8, INT32_MAX, 0},
                  {kElementInt32, 1, INT32_MAX},
                  {kElementDouble, INT32_MAX, INT32_MAX}};
  // The sizes are chosen to slip through narrow arithmetic: 65536 * 65536 is 2^32, which is 0 in
  // 32 bits; INT32_MAX as a bound means 2^31 elements, one more than an int32_t can count; and
  // 2^62 doubles take 2^65 bytes, more than 64 bits can tell.
  for (auto [type, first, second] : tooLarge) {
    EXPECT_EQ(Caught([&] { EXPECT_EQ(CreateArray(2, type, first, second), nullptr); }), kOutOfMemory) << first;
    auto table = ArrayReference::Adopt(CreateArray(2, type, 1, 1));
    EXPECT_EQ(Caught([&] { Call<RuntimeArrayRedim2D>(table->table->Redim, table, first, second); }), kOutOfMemory);
    // After the refused Redim the table must still have its 2 by 2 elements, so the new size has
    // to be judged before the old bounds are replaced.
    EXPECT_EQ(CountElements(table.get()), 4);
  }
  auto numbers = Numbers({1, 2});
  EXPECT_EQ(Caught([&] { Redim(numbers, INT32_MAX); }), kOutOfMemory);
  EXPECT_EQ(Contents(numbers), (std::vector{1, 2}));

  // An empty dimension leaves nothing to hold, whatever the others say.
  auto empty = ArrayReference::Adopt(CreateArray(4, kElementDouble, INT32_MAX, INT32_MAX, INT32_MAX, -1));
  // Multiplied in order, the first three dimensions give 2^93 before the fourth brings the product
  // to 0, so an overflow on the way must not count as too large.
  ASSERT_TRUE(empty);
  EXPECT_EQ(Caught([&] { Call<RuntimeArrayGetDoubleND>(empty->table->Get, empty, 0, 0, 0, 0); }), kOutOfBounds);
}

TEST(Arrays, GrowAheadAndShrinkToFit) {
  auto array = NewArray(kElementInt32);
  std::vector<int32_t> expected;
  for (int32_t i = 0; i < 17; ++i) {
    RuntimeIntArrayAppend(array.get(), i);
    expected.push_back(i);
    // Room is made ahead of need: the first append makes a buffer for 16 numbers, and the 17th, at
    // i = 16, enlarges it to 48.
    EXPECT_EQ(array->bufferLength, i < 16 ? 16 * 4 : 48 * 4);
  }
  Insert(array, 3, 100);
  Remove(array, 0);
  // Of 18 numbers after the insertion, 17 are left by now, so index 16 is the last one. Removing
  // it brings the count to 16, and with it the buffer and the growth step back to 16.
  Remove(array, 16);
  expected.insert(expected.begin() + 3, 100);
  expected.erase(expected.begin());
  expected.pop_back();
  EXPECT_EQ(Contents(array), expected);
  EXPECT_EQ(array->bufferLength, 16 * 4);
  EXPECT_EQ(array->growthStep, 16);

  for (int32_t bound : {99'999, 100'000, 99'999, 15, 15}) Redim(array, bound);  // through large buffers and back
  EXPECT_EQ(Contents(array), expected);
  Redim(array, 17);
  // Elements gained by a larger bound must be zero, even where the buffer has held other numbers
  // before.
  EXPECT_EQ(Get(array, 17), 0);
  Redim(array, -5);
  EXPECT_EQ(UBound(array), -1);
  EXPECT_EQ(array->data, nullptr);
  Insert(array, 0, 7);
  EXPECT_EQ(Contents(array), std::vector{7});
}

TEST(Arrays, KeepIndexesWhenBoundsChange) {
  // Both bounds start at 2 and 3. The pairs enlarge one while shrinking the other, change just
  // one, change neither, or empty a dimension.
  for (auto [first, second] : {std::pair{3, 2}, {1, 5}, {2, 5}, {2, 3}, {0, 0}, {2, 1}, {-1, 2}, {2, -1}}) {
    SCOPED_TRACE(std::to_string(first) + ", " + std::to_string(second));
    auto array = ArrayReference::Adopt(CreateArray(2, kElementObject, 2, 3));
    for (int32_t j = 0; j <= 3; ++j)
      for (int32_t i = 0; i <= 2; ++i)
        Call<RuntimeArraySetObject2D>(array->table->Set, array, NewItem(10 * i + j).get(), i, j);
    // Drops what earlier tests, or the array of the previous pass, left in the list.
    destroyed.clear();
    // A new first bound moves elements within the buffer: with 3 instead of 2, (1, 2) goes from 1
    // + 2 * 3 = 7 to 1 + 2 * 4 = 9. Items must follow their indexes, not their offsets.
    Call<RuntimeArrayRedim2D>(array->table->Redim, array, first, second);
    size_t kept = 0;
    for (int32_t j = 0; j <= second; ++j)
      for (int32_t i = 0; i <= first; ++i) {
        // Get hands out a reference of its own, which Adopt gives back at the end of the pass;
        // otherwise items would outlive their array and be missing from the next count.
        auto object = Object::Adopt(Call<RuntimeArrayGetObject2D>(array->table->Get, array, i, j));
        ASSERT_EQ(object.get() != nullptr, i <= 2 && j <= 3);
        if (!object) continue;
        EXPECT_EQ(reinterpret_cast<Item*>(object.get())->number, 10 * i + j);
        ++kept;
      }
    // Of the twelve items, those outside the new bounds are gone and no others. With bounds 1 and
    // 5, eight are kept and four destroyed.
    EXPECT_EQ(destroyed.size(), 12 - kept);
  }
  auto array = ArrayReference::Adopt(CreateArray(3, kElementInt32, 1, 1, 1));
  Call<RuntimeArraySetInt32ND>(array->table->Set, array, 5, 1, 0, 1);
  Call<RuntimeArrayRedimND>(array->table->Redim, array, 2, 0, 3);
  EXPECT_EQ(Call<RuntimeArrayGetInt32ND>(array->table->Get, array, 1, 0, 1), 5);
  // The new bounds make 3 * 1 * 4 = 12 elements, of which just the 5 isn't zero.
  EXPECT_EQ(std::ranges::count(Elements<int32_t>(array.get()), 0), 11);
}

// Programs do so for each line of a file. It took 20 s for 60,000 when each time all moved into a new block.
TEST(Arrays, GrowByARowWhereTheyAre) {
  constexpr int32_t kFirst = 100, kLines = 2000;
  auto cells = ArrayReference::Adopt(CreateArray(2, kElementInt32, 5, kFirst));
  FailingMemory memory(1);
  // Only the last dimension grows, so a cell keeps its offset, column + line * 6, and nothing has
  // to be rearranged. The same FailingMemory(1) makes other enlargements fail in
  // StayAsTheyWereWithoutMemory; here no step may raise.
  for (int32_t line = kFirst + 1; line < kLines; ++line) {
    ASSERT_EQ(Caught([&] { Call<RuntimeArrayRedim2D>(cells->table->Redim, cells, 5, line); }), "") << line;
    Call<RuntimeArraySetInt322D>(cells->table->Set, cells, line, line % 6, line);
  }
  for (int32_t line = 0; line < kLines; ++line)
    for (int32_t column = 0; column < 6; ++column)
      ASSERT_EQ(Call<RuntimeArrayGetInt322D>(cells->table->Get, cells, column, line),
                line > kFirst && column == line % 6 ? line : 0);
}

TEST(Arrays, ReleaseWhatTheyDropOnce) {
  auto array = Items(6);
  Redim(array, 3);
  EXPECT_EQ(destroyed, (std::vector{4, 5}));
  Remove(array, 1);
  EXPECT_EQ(destroyed, (std::vector{4, 5, 1}));
  auto first = Object::Adopt(RuntimeDirectReadObjectArray(array.get(), 0));
  // Stores an item over itself. The count must end at 2, one for the array and one for `first`,
  // and the item must not be destroyed on the way.
  Set(array, first, 0);
  EXPECT_EQ(first->referenceCount, 2);
  Set(array, Object(), 1);
  EXPECT_EQ(destroyed, (std::vector{4, 5, 1, 2}));
  // Moves references without counting them: when the array goes, item 3 is released once, and item
  // 0 lives on in `first`.
  array->table->Shuffle(array.get());
  array = {};
  EXPECT_EQ(destroyed, (std::vector{4, 5, 1, 2, 3}));
  EXPECT_EQ(first->referenceCount, 1);

  string text("text");
  auto texts = NewArray(kElementString, 1);
  AppendString(texts.get(), text.storage());
  reinterpret_cast<RuntimeArrayCountString>(texts->table->RetainElement)(text.storage());
  // One for `text`, one for the array and one from RetainElement, which is given back next.
  EXPECT_EQ(text.storage()->refCount, 3u);
  reinterpret_cast<RuntimeArrayCountString>(texts->table->ReleaseElement)(text.storage());
  texts = {};
  EXPECT_EQ(text.storage()->refCount, 1u);
}

// A destructor finds the array in its new state, and may change it.
TEST(Arrays, CanBeUsedByDestructors) {
  struct {
    const char* work;
    std::function<void(ArrayReference&)> drop;
    // `seen` is the array as the first destructor finds it, before it appends its 9. `left` has
    // one 9 for each item dropped: Redim to 1 drops items 2 and 3, so it ends with two.
    std::vector<int32_t> seen, left;
  } cases[] = {
      {"Set", [](auto& array) { Set(array, NewItem(7), 1); }, {0, 7, 2, 3}, {0, 7, 2, 3, 9}},
      {"Remove", [](auto& array) { Remove(array, 1); }, {0, 2, 3}, {0, 2, 3, 9}},
      {"Redim", [](auto& array) { Redim(array, 1); }, {0, 1}, {0, 1, 9, 9}},
      {"Redim by one", [](auto& array) { Redim(array, 2); }, {0, 1, 2}, {0, 1, 2, 9}},
  };
  for (auto& c : cases)
    for (bool throughView : {false, true}) {
      SCOPED_TRACE(c.work);
      auto items = Items(4);
      auto array = throughView ? ArrayReference::Adopt(RuntimeCreateArrayCastWrapper(items.get(), ItemClass())) : items;
      std::vector<std::vector<int32_t>> seen;
      whenDestroyed = [&] {
        seen.push_back(NumbersOf(array));
        AppendObject(array.get(), NewItem(9).get());
      };
      c.drop(array);
      // Must come before the array goes, as its remaining items would otherwise run the hook and
      // append to it again.
      whenDestroyed = nullptr;
      ASSERT_FALSE(seen.empty());
      EXPECT_EQ(seen[0], c.seen);
      EXPECT_EQ(NumbersOf(array), c.left);
    }
}

// An assignment may release the old array before its variable has changed.
TEST(Arrays, CanBeUsedWhileTheyAreDestroyed) {
  enum { kOnlyUse, kKeep, kReleaseAgain };
  for (bool throughView : {false, true})
    for (auto work : {kOnlyUse, kKeep, kReleaseAgain}) {
      RuntimeArray* variable = Items(3).Detach();
      if (throughView) {
        // Adopts the only reference and lets it go at the end of the block, so that just the view
        // holds the array and releasing the view destroys both.
        auto items = ArrayReference::Adopt(variable);
        variable = RuntimeCreateArrayCastWrapper(variable, ItemClass());
      }
      ArrayReference kept;
      whenDestroyed = [&] {
        // Ends the chain. Items 0, 1 and 2 each append one 9; when those are destroyed in turn,
        // the list is longer than 3 and nothing more is added.
        if (destroyed.size() > 3 || !variable) return;
        AppendObject(variable, NewItem(9).get());
        if (work == kKeep) kept = ArrayReference(variable);
        // The variable is cleared before the release, so the destructors that run from then on
        // find null and return. That leaves a single 9, the one from item 0.
        if (work == kReleaseAgain) RuntimeUnlockArray(std::exchange(variable, nullptr));
      };
      RuntimeUnlockArray(variable);
      EXPECT_EQ(destroyed, work == kReleaseAgain ? std::vector({0, 1, 2, 9}) : std::vector({0, 1, 2, 9, 9, 9}));
      // A reference taken during the destruction stays usable afterwards, but its array is empty.
      EXPECT_EQ(kept ? UBound(kept) : -1, -1);
    }

  auto scalar = ArrayReference::Adopt(CreateArray(0, kElementObject));
  Call<RuntimeArraySetObjectND>(scalar->table->Set, scalar, NewItem(0).get());
  // Holds the plain pointer, because `scalar` itself is being assigned while this runs. The single
  // element can no longer be read by then, although this array has no bounds that could shrink.
  whenDestroyed = [variable = scalar.get()] {
    auto get = reinterpret_cast<RuntimeArrayGetObjectND>(variable->table->Get);
    EXPECT_EQ(Caught([&] { get(variable); }), kOutOfBounds);
  };
  scalar = {};
  whenDestroyed = nullptr;
}

TEST(Arrays, StayAsTheyWereWithoutMemory) {
  auto table = ArrayReference::Adopt(CreateArray(2, kElementInt64, 9, 9));
  auto list = NewArray(kElementInt64, 30);
  std::function<void()> works[] = {
      [] { EXPECT_FALSE(NewArray(kElementDouble, 99)); },
      [&] { Call<RuntimeArrayRedim2D>(table->table->Redim, table, 19, 9); },
      [&] { Redim(list, 99); },
      [&] { Call<RuntimeArrayInsertInt64>(list->table->Insert, list, 0, 1); },
  };
  for (auto& work : works) {
    // Made anew for each piece of work, so that each meets the failure itself and not what an
    // earlier one left of it.
    FailingMemory memory(1);
    EXPECT_EQ(Caught(work), kOutOfMemory) << &work - works;
    EXPECT_EQ(CountElements(table.get()), 100);
    EXPECT_EQ(CountElements(list.get()), 30);
  }
}

TEST(Arrays, NeedNoMemoryToShrink) {
  auto list = NewArray(kElementInt64, 1000);
  FailingMemory memory(1);
  EXPECT_EQ(Caught([&] { Redim(list, 499); }), "");
  EXPECT_EQ(UBound(list), 499);
}

TEST(Arrays, FindElements) {
  auto numbers = Numbers({5, 7, 5});
  auto find = [&](int32_t start) { return Call<RuntimeArrayIndexOfInt32>(numbers->table->IndexOf, numbers, 5, start); };
  // A start of -1 searches from the beginning; -2 is refused, and so is 3, the first index past
  // the end.
  EXPECT_EQ(find(-1), 0);
  EXPECT_EQ(find(1), 2);
  for (int32_t start : {-2, 3}) EXPECT_EQ(Caught([&] { find(start); }), kOutOfBounds) << start;
  Redim(numbers, -1);
  // In an empty array a start that was refused before is accepted, and the answer is just not
  // found.
  EXPECT_EQ(Caught([&] { EXPECT_EQ(find(3), -1); }), "");

  auto doubles = NewArray(kElementDouble, 2);
  auto findDouble = [&](double value) {
    return Call<RuntimeArrayIndexOfDouble>(doubles->table->IndexOf, doubles, value, 0);
  };
  // Elements are compared as numbers, not as bytes: -0.0 finds the 0.0 that NewArray made, and NaN
  // doesn't even find itself.
  EXPECT_EQ(findDouble(-0.0), 0);
  Elements<double>(doubles.get())[1] = NAN;
  EXPECT_EQ(findDouble(NAN), -1);

  // The array starts with one element that is never written, so the two texts follow at 1 and 2.
  // They are found whatever their case or encoding, but only as a whole.
  auto texts = NewArray(kElementString, 1);
  for (const string& text : {string("ABC"), string("caf\xC3\xA9", kUTF8)}) AppendString(texts.get(), text.storage());
  auto findText = [&](const string& text) {
    return Call<RuntimeArrayIndexOfString>(texts->table->IndexOf, texts, text.storage(), 0);
  };
  EXPECT_EQ(findText(""), 0);
  EXPECT_EQ(findText("abc"), 1);
  EXPECT_EQ(findText(string("CAF\x8E", kMacRoman)), 2);
  EXPECT_EQ(findText(string("CAFÉ", kUTF8)), 2);
  EXPECT_EQ(findText("ab"), -1);

  auto items = Items(3);
  auto second = Object::Adopt(RuntimeDirectReadObjectArray(items.get(), 1));
  EXPECT_EQ(Call<RuntimeArrayIndexOfObject>(items->table->IndexOf, items, second.get(), 0), 1);
  EXPECT_EQ(Call<RuntimeArrayIndexOfObject>(items->table->IndexOf, items, nullptr, 0), -1);
}

TEST(Arrays, ShuffleWholeElements) {
  struct Wide {
    int32_t numbers[3];
    bool operator==(const Wide&) const = default;
  };
  // With a first bound of 0 there are ten elements, but just one place in the first dimension, and
  // the order must stay. With 9 there are a hundred.
  for (int32_t first : {0, 9}) {
    auto array = ArrayReference::Adopt(RuntimeCreateStructureArray(2, sizeof(Wide), first, 9));
    auto elements = Elements<Wide>(array.get());
    // Each element gets three numbers in a row, such as 4, 5, 6, so one put together from parts of
    // two others would fail the permutation check.
    for (int32_t i = 0; auto& element : elements) element = {{i, i + 1, i++ + 2}};
    std::vector<Wide> before(elements.begin(), elements.end());
    array->table->Shuffle(array.get());
    EXPECT_EQ(std::ranges::equal(elements, before), first == 0);  // whose length alone decides
    EXPECT_TRUE(std::ranges::is_permutation(elements, before));
  }
}

// So programs that seed the generator go on with the same numbers.
TEST(Arrays, TakeANumberForEachExchange) {
  auto array = Numbers({1, 2, 3, 4, 5});
  srnd(1);
  array->table->Shuffle(array.get());
  double next = rnd();
  srnd(1);
  // Five elements take four exchanges, hence four numbers; after the same seed the fifth must
  // equal the one drawn after the shuffle.
  for (int i = 0; i < 4; ++i) rnd();
  EXPECT_EQ(rnd(), next);
}

TEST(ArrayViews, TakeOnlyTheirClass) {
  static RuntimeClass* const derived = NewClass({.super = ItemClass()});
  static RuntimeClass* const other = NewClass({});
  EXPECT_EQ(RuntimeCreateArrayCastWrapper(nullptr, other), nullptr);
  auto items = Items(1);
  // Without a class no view is made: the array itself comes back with one more reference, which
  // Adopt gives back. The same goes for a view that is to be wrapped again.
  EXPECT_EQ(ArrayReference::Adopt(RuntimeCreateArrayCastWrapper(items.get(), nullptr)).get(), items.get());
  auto view = ArrayReference::Adopt(RuntimeCreateArrayCastWrapper(items.get(), ItemClass()));
  EXPECT_EQ(ArrayReference::Adopt(RuntimeCreateArrayCastWrapper(view.get(), other)).get(), view.get());
  // One reference is held by `items` and one by the view.
  EXPECT_EQ(items->referenceCount, 2);

  auto ofDerived = Object::Adopt(RuntimeNewObject(derived)), ofOther = Object::Adopt(RuntimeNewObject(other));
  AppendObject(view.get(), ofDerived.get());
  AppendObject(view.get(), nullptr);
  EXPECT_EQ(Caught([&] { AppendObject(view.get(), ofOther.get()); }), "IllegalCastException");
  EXPECT_EQ(Caught([&] { Set(view, ofOther, 0); }), "IllegalCastException");
  EXPECT_EQ(Caught([&] { Set(view, ofDerived, 3); }), kOutOfBounds);
  // Of three appends the derived object and Nil were taken and the other class refused, so with
  // the first item there are three elements, in the view as in the array behind it.
  EXPECT_EQ(UBound(view), 2);
  EXPECT_EQ(UBound(items), 2);
  EXPECT_EQ(Call<RuntimeArrayIndexOfObject>(view->table->IndexOf, view, ofDerived.get(), 0), 1);

  Set(items, ofOther, 0);  // which the view doesn't check when it is read
  EXPECT_EQ(Object::Adopt(RuntimeDirectReadObjectArray(view.get(), 0)).get(), ofOther.get());
  view = {};
  EXPECT_EQ(items->referenceCount, 1);

  auto table = ArrayReference::Adopt(CreateArray(2, kElementObject, 1, 1));
  view = ArrayReference::Adopt(RuntimeCreateArrayCastWrapper(table.get(), ItemClass()));
  Call<RuntimeArraySetObject2D>(view->table->Set, view, ofDerived.get(), 1, 0);
  Call<RuntimeArrayRedim2D>(view->table->Redim, view, 1, 3);
  EXPECT_EQ(Elements<RuntimeObject*>(view.get())[1], ofDerived.get());
  // The Redim went through to the table, which now has 2 * 4 elements.
  EXPECT_EQ(CountElements(table.get()), 8);
}

TEST(StructureArrays, CopyTheirElements) {
  using Name = std::array<char, 12>;
  auto array = ArrayReference::Adopt(RuntimeCreateStructureArray(1, sizeof(Name), 2));
  Name name{"one"}, read{};
  RuntimeDirectWriteStructureArray(array.get(), 1, &name);
  RuntimeDirectReadStructureArray(array.get(), 1, &read);
  EXPECT_EQ(read, name);
  // Get answers an address within the buffer, not a copy, so it holds only until the buffer moves.
  EXPECT_EQ(Call<RuntimeArrayGetStructure>(array->table->Get, array, 1), array->data + sizeof(Name));
  // For structures even GetUnchecked checks the index.
  for (auto slot : {array->table->Get, array->table->GetUnchecked})
    EXPECT_EQ(Caught([&] { Call<RuntimeArrayGetStructure>(slot, array, 3); }), kOutOfBounds);
  RuntimeDirectReadStructureArray(array.get(), 1, nullptr);
  EXPECT_EQ(TakeAlerts().size(), 1u);

  Remove(array, 0);
  EXPECT_EQ(Elements<Name>(array.get())[0], name);
  // An element of the array itself, while the buffer moves and the elements in it.
  for (int32_t i = 0; i < 40; ++i) {
    void* own = Call<RuntimeArrayGetStructure>(array->table->Get, array, i);
    // Before pass i the elements 0 to i hold the name. The insertion at i / 2 shifts the very
    // element `own` points to, and may move the whole buffer, so the array has to secure the
    // contents before it makes room.
    Call<RuntimeArrayInsertStructure>(array->table->Insert, array, i / 2, own);
    ASSERT_EQ(Elements<Name>(array.get())[i / 2], name) << i;
  }
}

TEST(Arrays, TellTheMonitorWhenTheyAreGone) {
  // Static, so that the monitor can reach it without a capture.
  static std::vector<RuntimeArray*> gone;
  gone.clear();
  SetArrayDestructionMonitor([](RuntimeArray* array) { gone.push_back(array); });
  RuntimeArray* array = Items(3).Detach();
  RuntimeArray* view = RuntimeCreateArrayCastWrapper(array, ItemClass());
  // The first array is locked and the second released, and either may be null. With the same array
  // for both the count stays as it was; the next call adds one, which makes three with the view's.
  RuntimeLockUnlockArrays(array, array);
  RuntimeLockUnlockArrays(array, nullptr);
  EXPECT_EQ(array->referenceCount, 3);
  RuntimeUnlockArray(array);
  RuntimeLockUnlockArrays(nullptr, array);
  EXPECT_TRUE(gone.empty());
  // Destroys two items but no array, so the monitor must stay silent.
  reinterpret_cast<RuntimeArrayRedim>(view->table->Redim)(view, 0);
  EXPECT_TRUE(gone.empty());
  RuntimeUnlockArray(view);
  // The view held the last reference to the array, and is reported before it.
  EXPECT_EQ(gone, (std::vector{view, array}));
  // Keeps arrays of later tests from being reported.
  SetArrayDestructionMonitor(nullptr);
}
}  // namespace
}  // namespace qz
