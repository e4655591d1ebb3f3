// Two quicksorts for whatever can be compared and exchanged by position.
//
// Neither keeps the order of equal items, but both always make the same calls in the same order: where ties end up is
// visible in sorted lists. A comparison that contradicts itself leaves some order, and the sort still ends.
#pragma once
#include <cstdint>
#include <functional>

namespace qz {
class sorterDelegate {
 public:
  virtual bool Compare(int a, int b) = 0;  // whether the item at a must come before the one at b
  virtual void Swap(int a, int b) = 0;     // a and b may be equal

 protected:
  ~sorterDelegate() = default;
};
void sorter(int count, sorterDelegate* delegate);

enum class sortDirection : int32_t { kNone = 0 };  // its other values are the callbacks' own

// Sorts the positions from first to end - 1; nothing without a direction. `compare` answers below, at or above 0.
void orderSorter(int first, int end, const std::function<int(int a, int b, sortDirection)>& compare,
                 const std::function<void(int a, int b, sortDirection)>& swap, sortDirection direction);
}  // namespace qz
