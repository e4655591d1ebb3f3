// Two quicksorts: of whatever can be compared and exchanged by position, and of numbers that stand for something.
//
// Neither keeps the order of equal items, but both always make the same calls in the same order: where ties end up is
// visible in sorted lists. A comparison that contradicts itself leaves some order, and the sort still ends.
#pragma once
#include <cstdint>
#include <functional>
#include <span>

namespace qz {
class sorterDelegate {
 public:
  virtual bool Compare(int a, int b) = 0;  // whether the item at a must come before the one at b
  virtual void Swap(int a, int b) = 0;     // a and b may be equal

 protected:
  ~sorterDelegate() = default;
};
void sorter(int count, sorterDelegate* delegate);

// Sorts the items; `compare` answers below, at or above 0. The order of ties is that of sorted lists, and nothing that
// the items stand for has to move meanwhile.
void orderSorter(std::span<int32_t> items, const std::function<int(int32_t a, int32_t b)>& compare);
}  // namespace qz
