#include "runtime/sorter.h"

#include <vector>

#include "runtime/alert.h"

namespace qz {
namespace {
struct Range {
  int low, high;
};

// Moves the middle item to where it belongs, and answers that place: smaller items stand before it, others behind.
int Partition(int low, int high, sorterDelegate& items) {
  items.Swap(low, low + (high - low) / 2);
  int last = low;  // the last smaller item
  for (int i = low + 1; i <= high; ++i) {
    if (!items.Compare(i, low)) continue;
    ++last;
    if (i > last) items.Swap(i, last);
  }
  if (last != low) items.Swap(low, last);
  return last;
}

void SortBySelection(int low, int high, sorterDelegate& items) {
  for (int end = high; end > low; --end) {
    int largest = low;
    for (int i = low + 1; i <= end; ++i)
      if (items.Compare(largest, i)) largest = i;
    items.Swap(largest, end);
  }
}
}  // namespace

void sorter(int count, sorterDelegate* delegate) {
  if (!delegate) return FailedAssertion("sorter", 0, "delegate");
  std::vector<Range> pending{{0, count - 1}};
  while (!pending.empty()) {
    auto [low, high] = pending.back();
    pending.pop_back();
    while (high - low > 4) {
      int pivot = Partition(low, high, *delegate);
      pending.push_back({pivot + 1, high});
      high = pivot - 1;
    }
    SortBySelection(low, high, *delegate);
  }
}

void orderSorter(int first, int end, const std::function<int(int a, int b, sortDirection)>& compare,
                 const std::function<void(int a, int b, sortDirection)>& swap, sortDirection direction) {
  if (direction == sortDirection::kNone) return;
  std::vector<Range> pending{{first, end}};
  while (!pending.empty()) {
    auto [low, high] = pending.back();
    pending.pop_back();
    while (low < high) {
      // Items in front of the pivot are compared up to i, those behind it up to j. Where only one side has an item that
      // belongs on the other, the pivot makes room.
      int pivot = low + (high - low) / 2;
      int i = low;
      int j = pivot + 1;
      for (;;) {
        while (i < pivot && compare(i, pivot, direction) <= 0) ++i;
        while (j < high && compare(j, pivot, direction) >= 0) ++j;
        if (i < pivot && j < high) {
          swap(i++, j++, direction);
        } else if (i < pivot) {
          for (int k = i; k < high - 1; ++k) swap(k, k + 1, direction);
          --pivot;
        } else if (j < high) {
          for (int k = j; k > pivot; --k) swap(k, k - 1, direction);
          ++pivot;
          ++j;
        } else {
          break;
        }
      }
      pending.push_back({pivot + 1, high});
      high = pivot;
    }
  }
}
}  // namespace qz
