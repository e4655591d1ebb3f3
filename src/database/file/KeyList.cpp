/*
 * Orders keys by their first 8 bytes as big-endian numbers, which compare as the bytes do. What
 * goes beyond lies in one shared string, where each mark holds its place. Nothing sorts here: the
 * caller must insert at an index that keeps the order, since Find() relies on it. Erased keys
 * leave their rest behind until a later insertion packs the string.
 */
#include "database/file/KeyList.h"

#include <algorithm>

#include "platform/ByteOrder.h"

namespace qz::database {
namespace {
constexpr size_t kBeginning = sizeof(uint64_t);

uint64_t BeginningOf(std::string_view key) {  // zeros behind the end
  if (key.size() >= kBeginning) return LoadBig<uint64_t>(key.data());
  size_t missing = 8 * (kBeginning - key.size());
  // With 6 bytes, `missing` is 16: the second half holds bytes 2 to 5, and the shift puts its
  // bytes 2 and 3 exactly onto those of the first.
  if (key.size() >= 4)  // two halves that overlap
    return uint64_t{LoadBig<uint32_t>(key.data())} << 32 | uint64_t{LoadBig<uint32_t>(key.data() + key.size() - 4)}
                                                               << missing;
  uint64_t beginning = 0;
  for (char byte : key) beginning = beginning << 8 | static_cast<uint8_t>(byte);
  // For an empty key the shift would be by all 64 bits, which is undefined.
  return key.empty() ? 0 : beginning << missing;
}
}  // namespace

std::string_view KeyList::RestOf(const Mark& mark) const {
  return std::string_view(rests_).substr(mark.rest, mark.size - std::min<size_t>(mark.size, kBeginning));
}

std::string KeyList::operator[](size_t i) const {
  char beginning[kBeginning];
  StoreBig<uint64_t>(beginning, marks_[i].beginning);
  return std::string(beginning, std::min<size_t>(marks_[i].size, kBeginning)).append(RestOf(marks_[i]));
}

void KeyList::Clear() {
  marks_.clear();
  rests_.clear();
}

void KeyList::Insert(size_t i, std::string_view key) {
  if (rests_.size() > (1 << 16)) {  // most are of keys that have gone
    std::string kept;
    for (Mark& mark : marks_) {
      std::string_view rest = RestOf(mark);
      // Short keys need a new place too: the old one could lie beyond the packed string, where
      // substr() throws.
      mark.rest = static_cast<uint32_t>(kept.size());
      kept += rest;
    }
    rests_ = std::move(kept);
  }
  marks_.insert(marks_.begin() + static_cast<std::ptrdiff_t>(i),
                {BeginningOf(key), static_cast<uint32_t>(key.size()), static_cast<uint32_t>(rests_.size())});
  if (key.size() > kBeginning) rests_ += key.substr(kBeginning);
}

int KeyList::Compare(size_t i, std::string_view key) const {
  const Mark& mark = marks_[i];
  uint64_t beginning = BeginningOf(key);
  if (mark.beginning != beginning) return mark.beginning < beginning ? -1 : 1;
  if (std::min<size_t>(mark.size, key.size()) >= kBeginning) return RestOf(mark).compare(key.substr(kBeginning));
  // Here the shorter key begins the longer one, so length decides: "a" and "a\0" share a number,
  // and 1 - 2 puts "a" below.
  return static_cast<int>(mark.size) - static_cast<int>(key.size());
}

bool KeyList::IsBehindAll(size_t i, std::string_view beginning) const {
  if (beginning.empty()) return false;
  // With a beginning of 3 bytes, 40 bits drop out of both numbers.
  size_t unused = beginning.size() < kBeginning ? 64 - 8 * beginning.size() : 0;
  uint64_t mine = marks_[i].beginning >> unused, others = BeginningOf(beginning) >> unused;
  if (mine != others || beginning.size() <= kBeginning) return mine > others;
  beginning.remove_prefix(kBeginning);
  return RestOf(marks_[i]).substr(0, beginning.size()) > beginning;
}

// First by the numbers alone, and without a jump that the processor would have to guess.
size_t KeyList::Find(std::string_view key, size_t begin) const {
  uint64_t beginning = BeginningOf(key);
  const Mark *first = marks_.data() + begin, *end = marks_.data() + marks_.size();
  for (auto rest = static_cast<size_t>(end - first), half = rest; rest > 0; rest -= half) {
    // Of 5 marks it looks at the third, and 2 remain, before or behind it.
    half = (rest + 1) / 2;
    first += half & -size_t{first[half - 1].beginning < beginning};
  }
  auto place = [&](const Mark* mark) { return static_cast<size_t>(mark - marks_.data()); };
  auto isBelow = [&](const Mark& mark) { return Compare(place(&mark), key) < 0; };
  // Marks with the same number can still be below by rest or length.
  if (first != end && isBelow(*first)) first = std::partition_point(first, end, isBelow);
  return place(first);
}
}  // namespace qz::database
