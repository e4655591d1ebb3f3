#include "runtime/sorter.h"

#include <algorithm>
#include <utility>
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

using Comparison = std::function<int(int32_t a, int32_t b)>;

static void SortByMerging(std::span<int32_t> items, const Comparison& compare) {
  std::vector<int32_t> merged(items.size());
  for (size_t length = 1; length < items.size(); length *= 2) {
    for (size_t start = 0; start < items.size(); start += 2 * length) {
      const size_t middle = std::min(start + length, items.size()), end = std::min(middle + length, items.size());
      for (size_t i = start, j = middle, to = start; to < end; ++to)
        merged[to] = j == end || (i < middle && compare(items[i], items[j]) <= 0) ? items[i++] : items[j++];
    }
    std::copy(merged.begin(), merged.end(), items.begin());
  }
}

void orderSorter(std::span<int32_t> items, const Comparison& given) {
  // Items that rise and then fall have bad pivots. Where that would take minutes, ties end up elsewhere instead.
  const size_t most = std::max<size_t>(5'000'000, 64 * items.size());
  size_t compared = 0;
  const auto compare = [&](int32_t a, int32_t b) { return ++compared, given(a, b); };
  std::vector<int32_t> moved;
  std::vector<Range> pending{{0, static_cast<int>(items.size())}};
  while (!pending.empty()) {
    auto [low, high] = pending.back();
    pending.pop_back();
    while (high - low > 1) {
      if (compared > most) {
        SortByMerging(items.subspan(low, high - low), given);
        break;
      }
      // Items on the wrong sides of the pivot change places, one from each side. Once a side has no more of them, those
      // that are left on the other go behind the whole range, or right in front of the pivot.
      const int middle = low + (high - low) / 2;
      const int32_t pivot = items[middle];
      int i = low;
      int j = middle + 1;
      for (;;) {
        while (i < middle && compare(items[i], pivot) <= 0) ++i;
        while (j < high && compare(items[j], pivot) >= 0) ++j;
        if (i == middle || j == high) break;
        std::swap(items[i++], items[j++]);
      }
      int place = middle;
      moved.clear();
      if (i < middle) {
        moved.push_back(items[i]);
        place = i;
        while (++i < middle)
          if (compare(items[i], pivot) <= 0)
            items[place++] = items[i];
          else
            moved.push_back(items[i]);
        std::copy(items.begin() + middle, items.begin() + high, items.begin() + place);
        std::copy(moved.begin(), moved.end(), items.begin() + high - static_cast<int>(moved.size()));
      } else if (j < high) {
        for (int k = middle + 1; k < j; ++k) moved.push_back(items[k]);
        items[place++] = items[j];
        while (++j < high)
          if (compare(items[j], pivot) < 0)
            items[place++] = items[j];
          else
            moved.push_back(items[j]);
        items[place] = pivot;
        std::copy(moved.begin(), moved.end(), items.begin() + place + 1);
      }
      pending.push_back({place + 1, high});
      high = place;
    }
  }
}
}  // namespace qz
