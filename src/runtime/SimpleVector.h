// The library's growing list: elements side by side, positions from 0.
//
//   SimpleVector<string> names;
//   names.Append("Anna");
//   for (const string& name : names) ...
//
// A full list grows by its growth step, or doubles where that is 0, but always by at least 16 elements; removing gives
// room back. A change that finds no memory raises OutOfMemoryException and leaves the list as it was. What is removed
// is released last: that can run application code, which may use the list.
#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <utility>

#include "runtime/ObjectModel/RuntimeExceptionFoundation.h"
#include "runtime/alert.h"
#include "runtime/memory.h"

namespace qz {
template <class T>
class SimpleVector {
 public:
  SimpleVector() = default;
  explicit SimpleVector(uint32_t growthStep) : growthStep_(growthStep) {}
  SimpleVector(const SimpleVector& other) : growthStep_(other.growthStep_) {
    SetCapacity(other.mBufItems);
    if (mBufItems != other.mBufItems) return;
    std::copy(other.begin(), other.end(), mBuf);
    mQtyItems = other.mQtyItems;
  }
  SimpleVector(SimpleVector&& other) noexcept : growthStep_(other.growthStep_) { Swap(other); }
  ~SimpleVector() { Reallocate(0); }
  SimpleVector& operator=(const SimpleVector& other) {
    SimpleVector copy(other);
    if (copy.mBufItems == other.mBufItems) Swap(copy);
    return *this;
  }
  SimpleVector& operator=(SimpleVector&& other) noexcept {
    SimpleVector taken(std::move(other));
    Swap(taken);
    return *this;
  }

  // To read; only the functions below change them. The room behind the last element holds T().
  T* mBuf = nullptr;
  uint32_t mQtyItems = 0;  // how many elements there are
  uint32_t mBufItems = 0;  // how many have room

  bool empty() const { return mQtyItems == 0; }
  T* begin() { return mBuf; }
  T* end() { return mBuf + mQtyItems; }
  const T* begin() const { return mBuf; }
  const T* end() const { return mBuf + mQtyItems; }

  // An element that is there. Checks nothing, as an array, and never makes the list longer: Set does.
  T& operator[](size_t index) { return mBuf[index]; }
  const T& operator[](size_t index) const { return mBuf[index]; }

  // Replaces an element. One behind the last, where there is room, becomes the last.
  void Set(uint32_t index, T value) {
    if (index >= mBufItems) return Report("0");
    mQtyItems = std::max(mQtyItems, index + 1);
    std::swap(mBuf[index], value);
  }

  T* At(uint32_t index) {  // wherever there is room; null beyond
    if (index < mBufItems) return mBuf + index;
    Report("0");
    return nullptr;
  }

  T& Last() {
    if (!empty()) return mBuf[mQtyItems - 1];
    Report("mQtyItems <= mBufItems and mQtyItems > 0");
    static T none;
    return none = T();
  }

  void Append(T value) {
    if (mQtyItems == mBufItems && !Grow()) return;
    mBuf[mQtyItems++] = std::move(value);
  }

  void Insert(T value, uint32_t index) {  // in front of the element at that index
    if (index > mQtyItems) return Report("0");
    if (mQtyItems == mBufItems && !Grow()) return;
    std::move_backward(mBuf + index, end(), end() + 1);
    mBuf[index] = std::move(value);
    ++mQtyItems;
  }

  T Pop() {
    if (!empty()) return std::exchange(mBuf[--mQtyItems], T());
    Report("0");
    return T();
  }

  void RemoveAt(uint32_t index) {
    if (index >= mQtyItems) return Report("0");
    [[maybe_unused]] T removed = std::move(mBuf[index]);
    std::move(mBuf + index + 1, end(), mBuf + index);
    mBuf[--mQtyItems] = T();
    uint64_t step = growthStep_ ? growthStep_ : mQtyItems;
    if (mBufItems - mQtyItems <= 2 * step) return;
    Reallocate(growthStep_ ? (mQtyItems / growthStep_ + 1) * growthStep_ : mQtyItems / 16 * 16 + 16);
  }

  void SetCapacity(uint32_t capacity) {  // drops the elements beyond it
    if (!Reallocate(capacity)) (void)RaiseOutOfMemory();
  }

 private:
  static_assert(alignof(T) <= 8, "blocks of the heap begin at multiples of 8");

  static void Report(const char* condition) { FailedAssertion("Universal/SimpleVector", 0, condition); }

  void Swap(SimpleVector& other) {
    std::swap(growthStep_, other.growthStep_);
    std::swap(mBuf, other.mBuf);
    std::swap(mQtyItems, other.mQtyItems);
    std::swap(mBufItems, other.mBufItems);
  }

  bool Grow() {
    uint64_t capacity = uint64_t{mBufItems} + std::max(growthStep_ ? growthStep_ : mBufItems, 16u);
    if (capacity <= UINT32_MAX && Reallocate(static_cast<uint32_t>(capacity))) return true;
    return RaiseOutOfMemory();
  }

  bool Reallocate(uint32_t capacity) {  // false, and nothing has changed, without memory
    if (capacity == mBufItems) return true;
    auto* buffer = static_cast<T*>(OSalloclen(capacity * sizeof(T)));
    if (capacity && !buffer) return false;
    uint32_t kept = std::min(mQtyItems, capacity);
    std::uninitialized_move_n(mBuf, kept, buffer);
    std::uninitialized_value_construct_n(buffer + kept, capacity - kept);

    T* oldBuffer = std::exchange(mBuf, buffer);
    uint32_t oldCapacity = std::exchange(mBufItems, capacity);
    mQtyItems = kept;
    std::destroy_n(oldBuffer, oldCapacity);
    OSfreelen(oldBuffer, oldCapacity * sizeof(T));
    return true;
  }

  uint32_t growthStep_ = 0;
};
}  // namespace qz
