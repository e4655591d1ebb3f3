// Where the parts of a text begin: its characters, or its fields. Only a walk finds them, from one part to the next.
// Each 128th is noted on the way, so that later ones begin near their aim.
#pragma once
#include <algorithm>
#include <cstdint>
#include <vector>

#include "runtime/HeapAllocator.h"

namespace qz {
struct Place {
  int64_t number;  // of the part, from 0
  size_t begin;    // in bytes
};

class Places {
 public:
  static constexpr int64_t kStep = 128;

  void Note(Place place) try {  // any; those that aren't needed, or find no memory, are passed over
    if (place.number == (std::ssize(begins_) + 1) * kStep) begins_.push_back(static_cast<uint32_t>(place.begin));
  } catch (const std::bad_alloc&) {
  }

  void ForgetFrom(size_t byte) {
    while (!begins_.empty() && begins_.back() >= byte) begins_.pop_back();
  }

  // What is noted behind one place of these and in front of a byte, counted from there.
  Places Part(Place from, size_t end) const {
    Places part;
    for (auto i = static_cast<size_t>(from.number / kStep); i < begins_.size() && begins_[i] < end; ++i)
      part.begins_.push_back(static_cast<uint32_t>(begins_[i] - from.begin));
    return part;
  }

  // The last noted place at or in front of a part, or of a byte.
  Place Before(int64_t number) const { return At(std::min<int64_t>(number / kStep, std::ssize(begins_))); }
  Place BeforeByte(size_t byte) const {
    return At(std::upper_bound(begins_.begin(), begins_.end(), byte) - begins_.begin());
  }

 private:
  Place At(int64_t i) const { return {i * kStep, i ? begins_[static_cast<size_t>(i - 1)] : 0}; }

  std::vector<uint32_t, HeapAllocator<uint32_t>> begins_;  // of the parts 128, 256, ...
};
}  // namespace qz
