// Keys in their order, byte by byte. The first 8 bytes of each lie side by side as numbers, which decides nearly every
// comparison.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace qz::database {
class KeyList {
 public:
  void Clear();
  void Insert(size_t i, std::string_view key);
  void Erase(size_t i) { marks_.erase(marks_.begin() + static_cast<std::ptrdiff_t>(i)); }

  size_t HeldBytes() const { return marks_.capacity() * sizeof(Mark) + rests_.capacity(); }

  std::string operator[](size_t i) const;
  int Compare(size_t i, std::string_view key) const;             // below, at or above 0
  bool IsBehindAll(size_t i, std::string_view beginning) const;  // keys that begin so
  // The first one from `begin` on that isn't below the key; it can be behind the last.
  size_t Find(std::string_view key, size_t begin) const;

 private:
  struct Mark {
    uint64_t beginning;
    uint32_t size, rest;  // of the key; and where in the rests it goes on
  };
  std::string_view RestOf(const Mark& mark) const;

  std::vector<Mark> marks_;
  std::string rests_;
};
}  // namespace qz::database
