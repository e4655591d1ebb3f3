// A list that knows what its items add up to, before each of them: where the n-th run begins, and which run holds a
// place. Finding, inserting and removing take about as long in a million items as in a thousand; going on from the last
// place asked about takes next to nothing.
//
//   struct Line { int length, height; Size Sums() const; };       Size: has +=, -=, and is zero at first
//   SummedList<Line> lines;
//   auto [index, before] = lines.Find([&](const Size& upTo) { return upTo.height > y; });
//
// Items don't stay where they are: hold none over a change.
#pragma once
#include <algorithm>
#include <cstddef>
#include <iterator>
#include <utility>
#include <vector>

namespace qz {
template <class Item>
class SummedList {
 public:
  using Sums = decltype(std::declval<const Item&>().Sums());
  struct Place {
    size_t index;
    Sums before;
  };

  size_t size() const { return size_; }
  bool empty() const { return size_ == 0; }
  const Sums& total() const { return total_; }

  const Item& operator[](size_t index) const {  // one that is there
    Seek(index);
    return blocks_[near_.block].items[index - near_.index];
  }
  Sums Before(size_t index) const {  // of all items for the list's size
    if (index >= size_) return total_;
    Seek(index);
    Sums sums = near_.before;
    for (size_t i = 0; i < index - near_.index; ++i) sums += blocks_[near_.block].items[i].Sums();
    return sums;
  }

  // The first item for which `reached` is true of the sums up to its end; the list's size when there is none. From that
  // item on it has to be true of all.
  template <class Reached>
  Place Find(Reached reached) const {
    if (empty() || !reached(total_)) return {size_, total_};
    while (near_.block > 0 && reached(near_.before)) StepBack();
    for (;;) {
      Sums after = near_.before;
      after += blocks_[near_.block].sums;
      if (reached(after)) break;
      StepOn();
    }
    const std::vector<Item>& items = blocks_[near_.block].items;
    const bool isBehindFound = found_.index > near_.index && found_.index < near_.index + items.size();
    if (!isBehindFound || reached(found_.before)) found_ = {near_.index, near_.before};
    for (;; ++found_.index) {
      Sums after = found_.before;
      after += items[found_.index - near_.index].Sums();
      if (reached(after)) return found_;
      found_.before = after;
    }
  }

  template <class Change>
  void Update(size_t index, Change change) {  // change(item)
    Seek(index);
    ForgetPlaces();
    Block& block = blocks_[near_.block];
    Item& item = block.items[index - near_.index];
    const Sums old = item.Sums();
    change(item);
    const Sums now = item.Sums();
    for (Sums* sums : {&block.sums, &total_}) {
      *sums += now;
      *sums -= old;
    }
  }

  void Insert(size_t index, Item item) {  // in front of the one at that index; at the end for the list's size
    if (blocks_.empty()) blocks_.emplace_back();
    Seek(index ? index - 1 : 0);
    ForgetPlaces();
    if (blocks_[near_.block].items.size() == kMost) {
      if (index == size_) {
        blocks_.emplace_back();
        StepOn();
      } else {
        Divide(near_.block, kMost / 2);
        Seek(index ? index - 1 : 0);
      }
    }
    Block& block = blocks_[near_.block];
    const Sums sums = item.Sums();
    block.items.insert(block.items.begin() + static_cast<ptrdiff_t>(index - near_.index), std::move(item));
    block.sums += sums;
    total_ += sums;
    ++size_;
  }
  void Append(Item item) { Insert(size_, std::move(item)); }
  // So many, which next() makes one after another.
  template <class Next>
  void InsertAll(size_t index, size_t count, Next next) {
    if (count < kMost / 4) {
      for (; count > 0; --count) Insert(index++, next());
      return;
    }
    ForgetPlaces();
    size_t at = 0;  // the block that they go in front of
    if (index > 0) {
      Seek(index - 1);
      at = near_.block + 1;
      if (const size_t kept = index - near_.index; kept < blocks_[near_.block].items.size()) Divide(near_.block, kept);
    }
    if (size_ == 0) blocks_.clear();
    size_ += count;
    std::vector<Block> added;
    added.reserve(count / (kMost / 2) + 1);
    while (count > 0) {
      Block& block = added.emplace_back();
      const size_t some = std::min<size_t>(count, kMost / 2);
      block.items.reserve(some);
      for (size_t i = 0; i < some; ++i) block.sums += block.items.emplace_back(next()).Sums();
      total_ += block.sums;
      count -= some;
    }
    blocks_.insert(blocks_.begin() + static_cast<ptrdiff_t>(at), std::make_move_iterator(added.begin()),
                   std::make_move_iterator(added.end()));
    near_ = {};
  }

  void Remove(size_t index, size_t count = 1) {
    while (count) {
      Seek(index);
      ForgetPlaces();
      Block& block = blocks_[near_.block];
      const auto first = block.items.begin() + static_cast<ptrdiff_t>(index - near_.index);
      const size_t removed = std::min(count, static_cast<size_t>(block.items.end() - first));
      const auto last = first + static_cast<ptrdiff_t>(removed);
      for (auto item = first; item != last; ++item) {
        block.sums -= item->Sums();
        total_ -= item->Sums();
      }
      block.items.erase(first, last);
      size_ -= removed;
      count -= removed;
      if (!block.items.empty()) continue;
      blocks_.erase(blocks_.begin() + static_cast<ptrdiff_t>(near_.block));
      if (near_.block == blocks_.size()) near_ = {};
    }
  }

  void Clear() { *this = SummedList(); }

 private:
  static constexpr size_t kMost = 256;
  struct Block {  // never empty, but for the only one
    std::vector<Item> items;
    Sums sums{};
  };
  struct Near {
    size_t block = 0, index = 0;  // index: of the block's first item
    Sums before{};
  };

  void StepBack() const {
    const Block& block = blocks_[--near_.block];
    near_.index -= block.items.size();
    near_.before -= block.sums;
  }
  void StepOn() const {
    const Block& block = blocks_[near_.block++];
    near_.index += block.items.size();
    near_.before += block.sums;
  }
  // Whoever reads here and there, as a sort does, soon finds the blocks in a table.
  void Seek(size_t index) const {
    constexpr size_t kFar = 32 * kMost, kOften = 4;
    if (std::max(index, near_.index) - std::min(index, near_.index) > kFar && ++jumps_ > kOften) {
      if (places_.empty()) {
        for (near_ = {}; near_.block + 1 < blocks_.size(); StepOn()) places_.push_back(near_);
        places_.push_back(near_);
      }
      near_ = *std::prev(std::ranges::upper_bound(places_, index, {}, &Near::index));
      return;
    }
    if (index < near_.index / 2) near_ = {};
    while (index < near_.index) StepBack();
    while (index >= near_.index + blocks_[near_.block].items.size() && near_.block + 1 < blocks_.size()) StepOn();
  }

  void ForgetPlaces() {
    found_ = {};
    places_.clear();
    jumps_ = 0;
  }

  void Divide(size_t at, size_t kept) {
    Block later;
    later.items.reserve(kMost);
    std::vector<Item>& items = blocks_[at].items;
    const auto from = items.begin() + static_cast<ptrdiff_t>(kept);
    later.items.assign(std::make_move_iterator(from), std::make_move_iterator(items.end()));
    items.erase(from, items.end());
    for (const Item& item : later.items) later.sums += item.Sums();
    blocks_[at].sums -= later.sums;
    blocks_.insert(blocks_.begin() + static_cast<ptrdiff_t>(at) + 1, std::move(later));
  }

  std::vector<Block> blocks_;
  size_t size_ = 0;
  Sums total_{};
  mutable Near near_;                 // the block that was asked about last
  mutable Place found_{};             // what was found last, until the next change
  mutable std::vector<Near> places_;  // of all blocks, until the next change; empty: not wanted yet
  mutable size_t jumps_ = 0;          // since the last change
};
}  // namespace qz
