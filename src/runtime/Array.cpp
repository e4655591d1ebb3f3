#include "runtime/Array.h"

#include <algorithm>
#include <utility>

#include "runtime/alert.h"
#include "runtime/memory.h"

namespace qz {
bool Array::Resize(int32_t capacity) {
  auto** elements = static_cast<void**>(OSalloclen(capacity * sizeof(void*)));
  if (capacity && !elements) {
    FailedAssertion("Array", 0, "not MemError()");
    return false;
  }
  std::copy_n(elements_, std::min(count_, capacity), elements);
  OSfreelen(elements_, capacity_ * sizeof(void*));
  elements_ = elements;
  capacity_ = capacity;
  return true;
}

void Array::SetCount(int32_t count) {
  count = std::max(count, 0);
  if (!Resize(count)) return;
  if (count > count_) std::fill(elements_ + count_, elements_ + count, nullptr);
  count_ = count;
}

void* Array::GetElement(int32_t i) const {
  if (i >= 0 && i < count_) return elements_[i];
  FailedAssertion("Array", 0, "0");
  return nullptr;
}

void Array::SetElement(int32_t i, void* value) {
  if (i < 0 || i >= count_) return FailedAssertion("Array", 0, "0");
  elements_[i] = value;
}

void Array::InsertItem(int32_t i, void* value) {
  if (i < 0 || i > count_) return FailedAssertion("Array", 0, "0");
  if (count_ == capacity_) {
    if (!Resize(capacity_ + growthStep_)) return;
    growthStep_ = std::min(2 * growthStep_, kLargestGrowthStep);
  }
  std::copy_backward(elements_ + i, elements_ + count_, elements_ + count_ + 1);
  elements_[i] = value;
  ++count_;
}

void Array::RemoveElement(int32_t i) {
  if (i < 0 || i >= count_) return FailedAssertion("Array", 0, "not (idx < 0 || idx >= lCount)");
  std::copy(elements_ + i + 1, elements_ + count_, elements_ + i);
  --count_;
  growthStep_ = kFirstGrowthStep;
}

void Array::SwapElements(int32_t start1, int32_t count1, int32_t start2, int32_t count2) {
  if (start1 > start2) {
    std::swap(start1, start2);
    std::swap(count1, count2);
  }
  if (start1 < 0 || std::min(count1, count2) < 0 || count1 > start2 - start1 || count2 > count_ - start2)
    return FailedAssertion("Array", 0, "0");
  void** run1 = elements_ + start1;
  void** run2 = elements_ + start2;
  if (count1 == count2) {
    std::swap_ranges(run1, run1 + count1, run2);
    return;
  }
  // Turning the whole stretch around puts the runs in their places, each back to front.
  std::reverse(run1, run2 + count2);
  std::reverse(run1, run1 + count2);
  std::reverse(run1 + count2, run2 + count2 - count1);
  std::reverse(run2 + count2 - count1, run2 + count2);
}
}  // namespace qz
