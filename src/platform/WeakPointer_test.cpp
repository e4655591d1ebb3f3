#include "platform/WeakPointer.h"

#include <gtest/gtest.h>

#include <optional>

namespace qz {
namespace {
struct Target : WeakTarget {
  ~Target() { seenAtItsEnd = *self != nullptr; }
  WeakPointer<Target>* self = nullptr;
  static inline bool seenAtItsEnd;
};
struct Careful : Target {
  ~Careful() { LoseReferences(); }
};

TEST(WeakPointer, ReadsNullOnceItsTargetHasDied) {
  WeakPointer<Target> pointer, never;
  auto live = [&]<class T>(std::optional<T> target) {
    target.emplace();
    pointer = &*target;
    target->self = &pointer;
    WeakPointer<Target> other = pointer;
    EXPECT_EQ(other, &*target);
    EXPECT_FALSE(other.HasDied());
    target.reset();
    EXPECT_EQ(other, nullptr);
    EXPECT_TRUE(other.HasDied());
  };
  live(std::optional<Target>());
  EXPECT_TRUE(Target::seenAtItsEnd);
  live(std::optional<Careful>());
  EXPECT_FALSE(Target::seenAtItsEnd) << "a class can lose its references earlier";
  EXPECT_FALSE(never.HasDied());
}
}  // namespace
}  // namespace qz
